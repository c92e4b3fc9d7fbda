#include "controls/addresscards.h"
#include "controls/paint.h"
#include "controls/style.h"
#include "core/base/dates.h"
#include "core/base/error.h"
#include "core/base/guarded.h"

namespace {
// A value that leads somewhere.
class LinkButton : public QAbstractButton {
public:
    explicit LinkButton(const QString &text)
    {
        setText(text);
        setCursor(Qt::PointingHandCursor);
        setSizePolicy(QSizePolicy::Maximum, QSizePolicy::Fixed);
    }
    QSize sizeHint() const override { return fontMetrics().size(Qt::TextSingleLine, text()) + QSize(1 + 2 * side, 0); }

private:
    static constexpr int side = 3;                      // between focus frame and text
    void keyPressEvent(QKeyEvent *event) override
    {
        if (event->key() == Qt::Key_Return || event->key() == Qt::Key_Enter)
            click();
        else
            QAbstractButton::keyPressEvent(event);
    }
    void paintEvent(QPaintEvent *) override
    {
        QPainter painter(this);
        QFont font = this->font();
        font.setUnderline(underMouse());
        painter.setFont(font);
        painter.setPen(Look().accent);
        const QString shown = fontMetrics().elidedText(text(), Qt::ElideRight, width() - side);
        painter.drawText(rect().adjusted(side, 0, 0, 0), Qt::AlignLeft | Qt::AlignVCenter, shown);
        setToolTip(shown == text() ? QString() : "<qt>" + text().toHtmlEscaped());
        if (hasFocus())
            PaintBox(&painter, rect(), {}, Look().accent, 3, 1.5);
    }
};

std::function<void(PatientID)> &ShowInformation()
{
    static std::function<void(PatientID)> show;
    return show;
}

QLabel *Picture(const QIcon &icon, const QString &hint = {})
{
    auto *label = new QLabel;
    label->setPixmap(icon.pixmap(16));
    label->setToolTip(hint.toHtmlEscaped());
    label->setAccessibleName(hint);
    return label;
}
}

TZVCustomAddressCard::TZVCustomAddressCard(QWidget *parent) : QWidget(parent)
{
    auto *box = new QVBoxLayout(this);
    box->setContentsMargins(0, 0, 0, 0);
    setSizePolicy(QSizePolicy::Preferred, QSizePolicy::Maximum);
}

void TZVCustomAddressCard::SetItems(const QStringList &items)
{
    items_.clear();
    for (const QString &item : items)
        items_ << AddressCardItem{.name = item.section('=', 0, 0), .value = item.section('=', 1)};
    Show();
}

AddressCardItem &TZVCustomAddressCard::Item(int index)
{
    return items_[index];
}

AddressCardItem &TZVCustomAddressCard::Item(const QString &name)
{
    const auto found = std::ranges::find(items_, name, &AddressCardItem::name);
    if (found == items_.end())
        throw Error("The card has no item " + name);
    return *found;
}

QString TZVCustomAddressCard::GetValue(const QString &name) const
{
    const auto found = std::ranges::find(items_, name, &AddressCardItem::name);
    return found == items_.end() ? QString() : found->value;
}

void TZVCustomAddressCard::SetValue(const QString &name, const QString &value)
{
    Item(name).value = value;
    Show();
}

void TZVCustomAddressCard::SetCaption(const QString &name, const QString &caption)
{
    Item(name).caption = caption;
    Show();
}

void TZVCustomAddressCard::SetHideEmptyItems(bool on)
{
    hideEmpty_ = on;
    Show();
}

void TZVCustomAddressCard::EndUpdate()
{
    --updates_;
    Show();
}

void TZVCustomAddressCard::Clear()
{
    for (AddressCardItem &item : items_) {
        item.value.clear();
        item.image = {};
        item.marks.clear();
    }
    Show();
}

QWidget *TZVCustomAddressCard::MakeValue(const AddressCardItem &item)
{
    auto *line = new QWidget;
    auto *row = new QHBoxLayout(line);
    row->setContentsMargins(0, 0, 0, 0);
    row->setSpacing(6);
    if (!item.image.isNull())
        row->addWidget(Picture(item.image));
    if (item.clickable && !item.value.isEmpty()) {
        auto *link = new LinkButton(item.value);
        link->setObjectName(item.name);
        row->addWidget(link);
        on(link, &QAbstractButton::clicked, this, [this, item] { emit ItemClick(item); });
    } else {
        auto *text = new QLabel(item.value);
        text->setObjectName(item.name);
        text->setTextFormat(Qt::PlainText);
        text->setTextInteractionFlags(Qt::TextSelectableByMouse);
        text->setWordWrap(true);
        if (item.color.isValid()) {
            QPalette palette = text->palette();
            palette.setColor(QPalette::WindowText, item.color);
            text->setPalette(palette);
        }
        row->addWidget(text, item.marks.isEmpty());
    }
    for (const auto &[icon, what] : item.marks) {
        QLabel *mark = icon.isNull() ? new QLabel(what) : Picture(icon, what);
        mark->setTextFormat(Qt::PlainText);
        mark->setFont(TextFont(TextStyle::Bold));
        row->addWidget(mark);
    }
    row->addStretch(item.clickable || !item.marks.isEmpty());
    return line;
}

void TZVCustomAddressCard::Show()
{
    if (updates_ > 0)
        return;
    if (lines_) {
        lines_->hide();                                 // or a layout that has just taken them would still show them, as a window of their own
        lines_->setParent(nullptr);
        lines_->deleteLater();                          // not deleted at once: this may run in the click on one of the lines
    }
    lines_ = new QWidget;
    auto *grid = new QGridLayout(lines_);
    grid->setContentsMargins(0, 0, 0, 0);
    grid->setHorizontalSpacing(12);
    grid->setVerticalSpacing(2);
    grid->setColumnStretch(1, 1);
    for (AddressCardItem item : items_) {
        const int row = grid->rowCount();
        if (onCustomDrawItem_)
            onCustomDrawItem_(item);
        if (item.name.isEmpty()) {
            grid->setRowMinimumHeight(row, 8);
            continue;
        }
        if (hideEmpty_ && item.value.isEmpty())
            continue;
        QWidget *value = MakeValue(item);
        const bool hidden = item.name.startsWith('_');
        if (const QString caption = item.caption.isNull() ? item.name : item.caption; !hidden) {
            auto *label = new QLabel(caption);
            label->setTextFormat(Qt::PlainText);
            label->setForegroundRole(QPalette::PlaceholderText);
            grid->addWidget(label, row, 0, Qt::AlignTop);
        }
        grid->addWidget(value, row, hidden ? 0 : 1, 1, hidden ? 2 : 1);
    }
    layout()->addWidget(lines_);
}

void TZVAddressCard::SetOnCustomDrawItem(std::function<void(AddressCardItem &item)> handler)
{
    onCustomDrawItem_ = std::move(handler);
    BeginUpdate();
    EndUpdate();
}

TZVPatientAddressCard::TZVPatientAddressCard(QWidget *parent) : TZVCustomAddressCard(parent)
{
    BeginUpdate();
    SetItems({"Codenumber=", "Name=", "Address1=", "ZipCity=", "Phone=", "Mobile="});
    SetCaption("Codenumber", tr("Code number:"));
    SetCaption("Name", tr("Name:"));
    SetCaption("Address1", tr("Address:"));
    SetCaption("ZipCity", "");
    SetCaption("Phone", tr("Phone:"));
    SetCaption("Mobile", tr("Mobile:"));
    EndUpdate();
}

void TZVPatientAddressCard::Clear()
{
    patient_ = PatientID(-1);
    TZVCustomAddressCard::Clear();
}

void InitPatientCard(TZVPatientAddressCard *card)
{
    card->BeginUpdate();
    card->Item("Name").clickable = true;
    card->EndUpdate();
    on(card, &TZVCustomAddressCard::ItemClick, card, [card] {
        if (card->GetPatientID() && ShowInformation())
            ShowInformation()(card->GetPatientID());
    });
}

void FillPatientCard(TZVPatientAddressCard *card, const TZVPatient &patient)
{
    card->BeginUpdate();
    card->Clear();
    if (patient) {
        card->patient_ = patient.patientID;
        AddressCardItem &name = card->Item("Name"), &number = card->Item("Codenumber"), &phone = card->Item("Phone"), &mobile = card->Item("Mobile");
        name.value = patient.name;
        name.image = patient.sex == "M" ? Icon("male") : patient.sex == "F" ? Icon("female") : QIcon();
        if (patient.deceased)
            name.marks << std::pair(QIcon(), TZVPatientAddressCard::tr("Deceased %1").arg(DateToDisplayString(false, patient.deceasedDate)).trimmed());
        if (patient.interpreterNeeded)
            name.marks << std::pair(Icon("interpreter"), TZVPatientAddressCard::tr("Needs an interpreter"));
        if (patient.isPrivate)
            name.marks << std::pair(Icon("lock"), TZVPatientAddressCard::tr("Private"));
        number.value = patient.GetCodeNumberText();
        card->Item("Address1").value = patient.address1;
        card->Item("ZipCity").value = (patient.zipCode + ' ' + patient.city).trimmed();
        phone.value = patient.homePhone;
        mobile.value = patient.mobilePhone;
        if (!phone.value.isEmpty())
            phone.image = Icon("phone");
        if (!mobile.value.isEmpty())
            mobile.image = Icon("mobile");
    }
    card->EndUpdate();
}

void SetShowPatientInformation(std::function<void(PatientID patient)> show)
{
    ShowInformation() = std::move(show);
}

TZVUserCard::TZVUserCard(QWidget *parent) : TZVCustomAddressCard(parent)
{
    BeginUpdate();
    SetItems({"_Name=", "Title=", "_Unit=", "Address=", "Phone="});
    SetCaption("Title", tr("Title:"));
    SetCaption("Address", tr("Address:"));
    SetCaption("Phone", tr("Phone:"));
    SetHideEmptyItems(true);
    EndUpdate();
}
