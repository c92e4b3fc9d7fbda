#include "modules/documents/docform.h"
#include "controls/autocorrection.h"
#include "controls/fields/monthcalendar.h"
#include "controls/fields/numberfield.h"
#include "controls/fields/typedfield.h"
#include "controls/layout.h"
#include "controls/richtext/columns.h"
#include "core/base/dates.h"
#include "core/base/files.h"
#include "core/facade/document.h"
#include "reports/zvline.h"
#include "reports/zvreport.h"

namespace {
constexpr HelpContext formHelp(8011);
constexpr int pageMargin = 16, bandGap = 5;

QRect ScreenBox(const TppComponent &component)
{
    const QRectF box = component.Box();
    return QRectF(box.topLeft() / unitsPerPixel, box.size() / unitsPerPixel).toRect();
}

Qt::Alignment AlignmentOf(const TppTextual &text)
{
    return text.textAlignment == TppTextual::taRight ? Qt::AlignRight : text.textAlignment == TppTextual::taCenter ? Qt::AlignHCenter : Qt::AlignLeft;
}

// The one place where a form on the screen has fonts and colours: they are those of the paper.
void TakeLook(QWidget *widget, const TppTextual &text)
{
    QFont font = text.Font();
    font.setPixelSize(std::max(1, qRound(text.fontSize * unitsPerPoint / unitsPerPixel)));
    widget->setFont(font);
    QPalette colors = widget->palette();
    for (const QPalette::ColorRole role : {QPalette::Text, QPalette::WindowText})
        colors.setColor(role, text.fontColor);
    for (const QPalette::ColorRole role : {QPalette::Base, QPalette::Window})
        colors.setColor(role, text.color);
    widget->setPalette(colors);
}

// A memo whose lines are worked out when it prints would lose what was typed into it.
bool IsWorkedOut(const TppComponent &component)
{
    return qobject_cast<const TppDBMemo *>(&component) || component.formulas.contains("Lines");
}

// The tabs are not the pages of the paper.
bool IsPageNumber(const TppComponent &component)
{
    const auto *const variable = qobject_cast<const TppVariable *>(&component);
    return (variable ? variable->formula.text : component.formulas.value("Lines")).contains("PAGE()", Qt::CaseInsensitive);
}

// It has no caption to draw the focus around.
class FormCheckBox : public QCheckBox {
public:
    FormCheckBox()
    {
        QPalette colors = palette();
        colors.setColor(QPalette::WindowText, Qt::red);
        setPalette(colors);
    }

protected:
    bool event(QEvent *event) override
    {
        if (event->type() == QEvent::FocusIn || event->type() == QEvent::FocusOut) {
            setText(event->type() == QEvent::FocusIn ? "I" : "");
            resize(sizeHint().width(), height());
        }
        return QCheckBox::event(event);
    }
};

// Shapes and pictures, as the engine paints them.
class Drawing : public QWidget {
public:
    explicit Drawing(const TppComponent &component) : isBarCode_(qobject_cast<const TppCustomBarCode *>(&component))
    {
        setAttribute(Qt::WA_TransparentForMouseEvents);
        if (!isBarCode_)
            component.Draw(page_, QRectF({}, component.Size()));
    }

protected:
    void paintEvent(QPaintEvent *) override
    {
        QPainter painter(this);
        if (isBarCode_) {
            painter.fillRect(rect(), Qt::lightGray);
            painter.drawLine(rect().topLeft(), rect().bottomRight());
            painter.drawLine(rect().bottomLeft(), rect().topRight());
            return;
        }
        painter.setRenderHints(QPainter::Antialiasing | QPainter::SmoothPixmapTransform);
        painter.scale(1 / unitsPerPixel, 1 / unitsPerPixel);
        page_.Paint(painter);
    }

private:
    const bool isBarCode_;
    Page page_;
};

// Hidden again whatever happens meanwhile.
auto WithPipelines(TZVReport &report)
{
    report.SetPipelinesFlag(true);
    return qScopeGuard([&report] { report.SetPipelinesFlag(false); });
}
}

TZVDiagnosPicker::TZVDiagnosPicker()
{
    // The arrow keys pass the headings, and "Chronic diagnoses" is not what the patient has.
    on(this, &QComboBox::activated, this, [this](int index) {
        if (Items().value(index).kind > TPatDiaRec::Diagnosis)
            clearEditText();
    });
}

void TZVDiagnosPicker::LoadDiagnoses(const TZVParty *party)
{
    if (party)
        Load(PatientDiagnoses::Of(*party, &IDocument::GetPatientDiagnoses));
}

TZVFixMemo::TZVFixMemo(QWidget *parent) : PlainMemo(parent)
{
    setTabChangesFocus(true);
    setVerticalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
    document()->setDocumentMargin(2);
    UseAutoCorrection(this);
    on(document(), &QTextDocument::contentsChange, this, [this](int place, int removed, int added) { last_ = {place, removed, added}; });
    on(this, &QPlainTextEdit::textChanged, this, &TZVFixMemo::LimitLines);
}

void TZVFixMemo::Load(const QString &text)
{
    const QScopedValueRollback loading(limiting_, true);
    setPlainText(text);
    loadedLines_ = int(LineStarts().size());
}

// The editor itself lays out only what it has shown. A break at the very end begins no line.
QList<int> TZVFixMemo::LineStarts() const
{
    QList<int> starts;
    QTextOption wrapping = document()->defaultTextOption();
    wrapping.setWrapMode(wordWrapMode());
    for (QTextBlock block = document()->begin(); block.isValid() && (block.next().isValid() || block.length() > 1); block = block.next()) {
        QTextLayout layout(block.text(), font());
        layout.setTextOption(wrapping);
        layout.beginLayout();
        for (QTextLine line = layout.createLine(); line.isValid(); line = layout.createLine()) {
            line.setLineWidth(width() - 2 * (frameWidth() + document()->documentMargin()));
            starts << block.position() + line.textStart();
        }
    }
    return starts;
}

void TZVFixMemo::LimitLines()
{
    if (limiting_)
        return;
    const QScopedValueRollback limiting(limiting_, true);
    const int most = std::max({1, (height() - 6) / fontMetrics().height(), loadedLines_});
    const QList<int> starts = LineStarts();
    if (starts.size() < most)
        return;
    QTextCursor cursor(document());
    cursor.movePosition(QTextCursor::End);
    // What is written before the end must not push the end out: it goes itself.
    if (const Change last = last_; starts.size() > most && last.place + last.added < cursor.position()) {
        if (last.removed) {
            undo();
        } else {
            cursor.setPosition(last.place);
            cursor.setPosition(last.place + last.added, QTextCursor::KeepAnchor);
            cursor.joinPreviousEditBlock();
            cursor.removeSelectedText();
            cursor.endEditBlock();
        }
        MessageDlgDefault(tr("All of the text does not fit into the memo"), mtInformation, mbOK);
        return;
    }
    cursor.joinPreviousEditBlock();
    if (starts.size() > most) {
        cursor.setPosition(starts[most], QTextCursor::KeepAnchor);
        cursor.removeSelectedText();
    }
    const bool isNextLine = cursor.atBlockStart();       // what is typed next would join the last line: 10 and 5 become 105
    if (isNextLine)
        cursor.deletePreviousChar();
    cursor.endEditBlock();
    if (isNextLine || starts.size() > most)
        MessageDlgDefault(tr("All of the text does not fit into the memo"), mtInformation, mbOK);
}

TfrZVDocForm::TfrZVDocForm(TZVReport &report, const TZVParty *party, const QString &values, QWidget *parent)
    : QWidget(parent), report_(report), party_(party), PageControl1(new QTabWidget)
{
    PageControl1->setObjectName("PageControl1");
    setLayout(ui::areas(PageControl1));
    if (!values.trimmed().isEmpty())
        stored_ = GetAttachmentData(LoadXMLText(values));
    const auto hide = WithPipelines(report_);
    report_.GetReport().Start();
    BuildPage(report_.GetReport(), pageCount_++);
    for (const TppBand *band : report_.GetReport().Parts<TppBand>())
        for (const TppSubReport *subReport : band->Parts<TppSubReport>())
            BuildPage(*subReport, pageCount_++);
    RefreshDataFields();
    for (const Control &input : inputs_)
        Changes.Watch(input.widget);
}

// A clinic can give two fields of its form one name. Each has an entry, in the order of the page.
std::optional<QString> TfrZVDocForm::GetStoredValue(const QString &name, int page, qsizetype namesakesBefore) const
{
    if (stored_ && page < stored_->Count())
        for (const auto entry : stored_->Items(page).AsList())
            if (entry.Name() == name && !namesakesBefore--)
                return entry.Value();
    return std::nullopt;
}

void TfrZVDocForm::BuildPage(const TppComponent &report, int page)
{
    auto sheet = std::make_unique<QWidget>();
    QList<Control> inputs;
    int offset = pageMargin;
    QList<TppBand *> bands = report.Parts<TppBand>();
    std::ranges::stable_partition(bands, [](const TppBand *band) { return band->kind != TppBand::bkFooter; });
    for (const TppBand *band : bands) {
        int height = ScreenBox(*band).height();
        for (TppComponent *component : band->Parts<TppComponent>()) {
            QRect place = ScreenBox(*component);
            const QString name = component->GetUserName();
            const auto namesakes = std::ranges::count(inputs, name, [](const Control &input) { return input.component->GetUserName(); });
            QWidget *widget = MakeInput(*component, GetStoredValue(name, page, namesakes), place);
            if (widget)
                inputs << Control{component, widget, page};
            else if (!(widget = MakeShown(*component)))
                continue;
            widget->setParent(sheet.get());
            widget->setObjectName(component->objectName());
            widget->setToolTip(component->property("Hint").toString());
            widget->setGeometry(place.translated(pageMargin, offset));
            widget->setVisible(component->visible);
            if (band->height <= 0)
                height = std::max(height, place.bottom());
        }
        offset += height + bandGap;
    }
    if (sheet->children().isEmpty())
        return;
    inputs_ << inputs;
    std::ranges::stable_sort(inputs, {}, [](const Control &input) { return input.component->tag; });
    for (const Control &input : inputs)
        input.widget->raise();          // a frame that is drawn around it must not hide it
    const QRect all = sheet->childrenRect();
    sheet->resize(all.right() + pageMargin, all.bottom() + pageMargin);
    auto *const scroll = new QScrollArea;
    scroll->setFrameShape(QFrame::NoFrame);
    scroll->setBackgroundRole(QPalette::Base);
    scroll->setFocusPolicy(Qt::NoFocus);
    scroll->setWidget(sheet.release());
    scroll->viewport()->installEventFilter(this);
    PageControl1->addTab(scroll, tr("Page %s").replace("%s", QString::number(PageControl1->count() + 1)));
    for (int i = 1; i < inputs.size(); ++i)
        setTabOrder(inputs[i - 1].widget, inputs[i].widget);
    if (!focusProxy() && !inputs.isEmpty())
        setFocusProxy(inputs.first().widget);
}

QWidget *TfrZVDocForm::MakeInput(TppComponent &component, const std::optional<QString> &stored, QRect &place)
{
    if (const auto *const box = qobject_cast<TmyCheckBox *>(&component)) {
        auto *const check = new FormCheckBox;
        check->setChecked(stored == "True" || (stored != "False" && box->checked));
        const QSize size = check->sizeHint();
        place = {QPoint(place.left(), place.center().y() - size.height() / 2), size};
        return check;
    }
    auto *const text = qobject_cast<TppTextual *>(&component);
    if (!text || IsWorkedOut(component))
        return nullptr;
    if (qobject_cast<TppMemo *>(text)) {
        auto *const fixed = qobject_cast<TZVppFixMemo *>(text) ? new TZVFixMemo : nullptr;
        QPlainTextEdit *const memo = fixed ? fixed : ui::MakeField<QPlainTextEdit>("mem");
        TakeLook(memo, *text);
        memo->setFixedSize(place.size());
        QTextOption option = memo->document()->defaultTextOption();
        option.setAlignment(AlignmentOf(*text));
        memo->document()->setDefaultTextOption(option);
        const QString lines = stored.value_or(text->GetText());
        fixed ? fixed->Load(lines) : memo->setPlainText(lines);
        return memo;
    }
    if (const auto *const field = qobject_cast<TZVppEdit *>(text)) {
        auto *const edit = new PlainLine;
        edit->setText(stored.value_or(text->GetText()));
        TakeLook(edit, *text);
        edit->setAlignment(AlignmentOf(*text) | Qt::AlignVCenter);
        if (!field->mask.trimmed().isEmpty())
            ui::SetMask(edit, field->mask);
        place.setHeight(place.height() * 13 / 10);
        return edit;
    }
    if (qobject_cast<TZVppDate *>(text)) {
        auto *const date = new TZVDropDownMonthCalendar;
        TakeLook(date, *text);
        date->SetAllowEmpty(true);
        const QString day = stored.value_or(QString()).trimmed();
        date->SetDate(day.isEmpty() ? EmptyDate : XMLToDateTime(day).Day());
        place.setSize({place.width() * 15 / 10, place.height() * 13 / 10});
        return date;
    }
    if (const auto *const field = qobject_cast<TZVppDiagnose *>(text)) {
        auto picker = std::make_unique<TZVDiagnosPicker>();
        TakeLook(picker.get(), *text);
        picker->ShowCode = field->showCode;
        picker->LoadDiagnoses(party_);
        picker->setEditText(stored.value_or(QString()));
        return picker.release();
    }
    return nullptr;
}

QWidget *TfrZVDocForm::MakeShown(TppComponent &component)
{
    if (const auto *const text = qobject_cast<TppTextual *>(&component)) {
        if (IsPageNumber(component))
            return nullptr;
        const auto *const line = qobject_cast<const TppCustomText *>(text);
        auto *const label = new QLabel;
        TakeLook(label, *text);
        label->setTextFormat(Qt::PlainText);
        label->setAlignment(AlignmentOf(*text) | Qt::AlignTop);
        label->setWordWrap(!line || (line->wordWrap && !line->autoSize));
        label->setAutoFillBackground(!text->transparent && text->color != Qt::white);
        dataFields_ << Control{&component, label, 0};
        return label;
    }
    if (qobject_cast<TmyDBCheckBox *>(&component)) {
        auto *const check = new QCheckBox;
        check->setEnabled(false);
        dataFields_ << Control{&component, check, 0};
        return check;
    }
    if (const auto *const line = qobject_cast<TppLine *>(&component)) {
        auto *const drawn = new TZVLine;
        drawn->SetPen(QPen(line->penColor));
        drawn->SetPosition(line->position);
        drawn->SetStyle(line->style);
        drawn->SetWeight(line->weight);
        return drawn;
    }
    for (const QMetaObject *kind : {&TppShape::staticMetaObject, &TppImage::staticMetaObject, &TppCustomRichText::staticMetaObject,
                                    &TppCustomBarCode::staticMetaObject})
        if (kind->cast(&component))
            return new Drawing(component);
    return nullptr;
}

void TfrZVDocForm::RefreshDataFields()
{
    TppReport &report = report_.GetReport();
    report.Start();
    for (const auto &[component, widget, page] : dataFields_) {
        report.ApplyFormulas(*component);
        if (auto *const label = qobject_cast<QLabel *>(widget)) {
            label->setText(BlanksForTabs(static_cast<TppTextual *>(component)->GetText(), label->font()));
            if (const auto *const line = qobject_cast<TppCustomText *>(component); line && (line->autoSize || line->width <= 0))
                label->adjustSize();
        } else {
            static_cast<QCheckBox *>(widget)->setChecked(static_cast<TmyDBCheckBox *>(component)->GetChecked());
        }
    }
}

QString TfrZVDocForm::DataTexts() const
{
    QStringList texts;
    for (const auto &[component, widget, page] : dataFields_) {
        const auto *const label = qobject_cast<const QLabel *>(widget);
        texts << (label ? label->text() : QString::number(static_cast<const QCheckBox *>(widget)->isChecked()));
    }
    return texts.join('\n');
}

void TfrZVDocForm::BeginAnew()
{
    for (const auto &[component, widget, page] : inputs_)
        if (const auto *const box = qobject_cast<TmyCheckBox *>(component))
            static_cast<QCheckBox *>(widget)->setChecked(box->checked);
        else if (auto *const date = qobject_cast<TZVDropDownMonthCalendar *>(widget))
            date->SetDate(EmptyDate);
}

QString TfrZVDocForm::SaveValues()
{
    TypedField::Require(this);
    const auto values = NewAttachmentData();
    values.OwnerDocument().SetEncoding("UTF-8");
    for (int page = 0; page < pageCount_; ++page)
        values.Add();
    for (const auto &[component, widget, page] : inputs_) {
        QString value;
        if (auto *const box = qobject_cast<TmyCheckBox *>(component)) {
            box->checked = static_cast<QCheckBox *>(widget)->isChecked();
            value = box->checked ? "True" : "False";
        } else if (const auto *const date = qobject_cast<TZVDropDownMonthCalendar *>(widget)) {
            auto *const field = static_cast<TZVppDate *>(component);
            field->SetText({});
            field->day = date->IsDateEmpty() ? EmptyDate : date->GetDate();
            value = date->IsDateEmpty() ? QString() : DateTimeToXML(date->GetDate());
        } else {
            const auto *const picker = qobject_cast<QComboBox *>(widget);
            value = picker ? picker->currentText() : ui::FieldText(widget);
            static_cast<TppTextual *>(component)->SetText(value);
        }
        const auto entry = values.Items(page).Add();        // also of an empty one, or the template's own text would stand there again
        entry.SetName(component->GetUserName());
        entry.SetValue(value);
    }
    return values.OwnerDocument().XML();
}

void TfrZVDocForm::PrintForm()
{
    const auto hide = WithPipelines(report_);
    SaveValues();
    report_.Print();
}

QByteArray TfrZVDocForm::Archive()
{
    const auto hide = WithPipelines(report_);
    const TZVTempFile file("raf");
    TppReport &report = report_.GetReport();
    const QScopedValueRollback device(report.device, TppProducer::ArchiveFile);
    const QScopedValueRollback name(report.fileName, file.GetFileName());
    const QScopedValueRollback allPages(report.pageRequest, {});        // whichever were printed last
    if (!report.Print())
        throw Error(tr("The form was not saved."));
    QBuffer pages;
    pages.open(QIODevice::WriteOnly);
    file.SaveToStream(pages);
    return pages.data();
}

bool TfrZVDocForm::eventFilter(QObject *object, QEvent *event)
{
    if (event->type() != QEvent::Wheel)
        return false;
    QScrollBar *const bar = static_cast<QScrollArea *>(object->parent())->verticalScrollBar();
    bar->setValue(bar->value() - static_cast<QWheelEvent *>(event)->angleDelta().y() / 5);
    return true;
}

void ShowFormInTestWindow(QDialog &window, TZVReport &report)
{
    using namespace ui;
    auto *const form = new TfrZVDocForm(report, nullptr, {});
    QAction *const close = action("btnClose", TfrZVDocForm::tr("Close"), "close"), *const print = action("btnPrint", TfrZVDocForm::tr("Print"), "print");
    QAction *const help = action("btnHelp", TfrZVDocForm::tr("Help"), "help");
    window.setLayout(areas(toolBar({close, nullptr, print, help}), form));
    on(close, &QAction::triggered, &window, [&window] { window.close(); });
    on(print, &QAction::triggered, form, [form] { form->PrintForm(); });
    on(help, &QAction::triggered, form, [] { ShowHelpTopic(formHelp); });
    form->setFocus();
}

#include "moc_docform.cpp"
