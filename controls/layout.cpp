#include "controls/layout.h"
#include "controls/autocorrection.h"
#include "controls/fields/choicebox.h"
#include "controls/fields/numberfield.h"
#include "controls/fields/monthcalendar.h"
#include "controls/intoview.h"
#include "controls/lists/rowmodel.h"
#include "controls/pickpage.h"
#include "controls/richtext/columns.h"
#include "controls/richtext/copiedtext.h"
#include "controls/style.h"
#include "core/base/amount.h"

void ScrollTo(QWidget *field)
{
    for (QWidget *above = field->parentWidget(); above && !above->isWindow(); above = above->parentWidget())
        if (auto *const page = qobject_cast<QScrollArea *>(above); page && (field->height() <= page->viewport()->height() || field->visibleRegion().isEmpty())) {
            page->ensureWidgetVisible(field);
            // Of a text, Qt shows the line of the caret only, and those below it would be written unseen.
            const int top = field->mapTo(page->widget(), QPoint()).y();
            const auto [first, last] = std::minmax({top, top + field->height() - page->viewport()->height()});
            page->verticalScrollBar()->setValue(std::clamp(page->verticalScrollBar()->value(), first, last));
        }
}

void ScrollAfterAlt(QWidget *around)
{
    on(qApp, &QApplication::focusChanged, around, [around](QWidget *before, QWidget *now) {
        if (now && QApplication::keyboardModifiers() & Qt::AltModifier && around->isVisible() && around->isAncestorOf(before) && around->isAncestorOf(now)
            && now->visibleRegion().isEmpty())
            ScrollTo(now);
    });
}

namespace ui {
namespace {
constexpr int between = 6, beside = 8, label = 12, groups = 16, pageWidth = 760, widestCaption = 200;

// The first widget that can be typed into; a caption's Alt letter leads there.
QWidget *FirstField(const Item &item)
{
    if (item.widget)
        return item.widget;
    QWidget *first = nullptr;
    for (int i = 0; item.layout && i < item.layout->count(); ++i) {
        QLayoutItem *inner = item.layout->itemAt(i);
        QWidget *widget = inner->layout() ? FirstField(inner->layout()) : inner->widget();
        if (widget && widget->focusPolicy() != Qt::NoFocus)
            return widget;
        first = first ? first : widget;
    }
    return first;
}

// Shows and hides a caption with its field.
class Caption : public QLabel {
public:
    Caption(const QString &text, const Item &item) : QLabel(text)
    {
        setTextFormat(Qt::PlainText);
        if (QWidget *field = FirstField(item)) {
            setBuddy(field);
            if (field->isHidden() && field->testAttribute(Qt::WA_WState_ExplicitShowHide))
                hide();
            field->installEventFilter(this);
            if (qobject_cast<QLabel *>(field))      // a text that is only shown matters more than its caption
                setForegroundRole(QPalette::PlaceholderText);
        }
    }
    bool eventFilter(QObject *field, QEvent *event) override
    {
        if (field == buddy() && (event->type() == QEvent::ShowToParent || event->type() == QEvent::HideToParent))
            setVisible(event->type() == QEvent::ShowToParent);
        return false;
    }
};

void CollectForms(QLayout *layout, QList<QFormLayout *> &forms)
{
    if (auto *form = qobject_cast<QFormLayout *>(layout))
        forms << form;
    for (int i = 0; layout && i < layout->count(); ++i) {
        QLayoutItem *item = layout->itemAt(i);
        if (item->layout())
            CollectForms(item->layout(), forms);
        else if (auto *group = qobject_cast<QGroupBox *>(item->widget()))
            CollectForms(group->layout(), forms);
    }
}

void AlignCaptions(QLayout *layout)
{
    QList<QFormLayout *> forms;
    CollectForms(layout, forms);
    QList<QWidget *> captions;
    int width = 0;
    for (QFormLayout *form : forms)
        for (int row = 0; row < form->rowCount(); ++row)
            if (QLayoutItem *item = form->itemAt(row, QFormLayout::LabelRole); item && item->widget()) {
                captions << item->widget();
                // Captions in other languages can be twice as long; the longest take two lines.
                if (auto *caption = qobject_cast<QLabel *>(item->widget()); caption && caption->sizeHint().width() > widestCaption)
                    caption->setWordWrap(true);
                width = std::max(width, std::min(widestCaption, item->widget()->sizeHint().width()));
            }
    for (QWidget *caption : captions)
        caption->setFixedWidth(width);
    for (QFormLayout *form : forms)
        form->setHorizontalSpacing(width || !form->rowCount() ? label : 0);     // an empty one gets its rows later
}

// Room in a row, so that the next widget begins where it does in the other rows of the form. It is measured when the form is laid out, since
// drop-down lists grow when they are filled.
class Indent : public QSpacerItem {
public:
    using Peers = QList<const Indent *>;
    Indent(QBoxLayout *row, int place, const std::shared_ptr<Peers> &peers) : QSpacerItem(0, 0), row_(row), peers_(peers)
    {
        *peers << this;
        row->insertSpacerItem(place, this);
    }
    ~Indent() override { peers_->removeOne(this); }
    QSize sizeHint() const override { return {std::ranges::max(*peers_, {}, &Indent::Before)->Before() - Before(), 0}; }
    QSize maximumSize() const override { return {sizeHint().width(), QLAYOUTSIZE_MAX}; }

private:
    int Before() const
    {
        int width = 0;
        for (int i = 0; row_->itemAt(i) && row_->itemAt(i) != this; ++i) {
            const QLayoutItem *const item = row_->itemAt(i);
            const bool grows = row_->stretch(i) && item->maximumSize().width() < pageWidth;
            width += (grows ? item->maximumSize() : item->sizeHint()).width() + (item->isEmpty() ? 0 : beside);
        }
        return width;
    }
    QBoxLayout *const row_;
    const std::shared_ptr<Peers> peers_;
};

void AlignSecondFields(QFormLayout *form)
{
    const auto captions = std::make_shared<Indent::Peers>(), fields = std::make_shared<Indent::Peers>();
    for (int row = 0; row < form->rowCount(); ++row) {
        QLayoutItem *const item = form->itemAt(row, QFormLayout::FieldRole);
        auto *const box = qobject_cast<QHBoxLayout *>(item ? item->layout() : nullptr);
        for (int i = 0; box && i < box->count(); ++i) {
            if (box->stretch(i) && box->itemAt(i)->maximumSize().width() > pageWidth)
                break;                  // this field takes the spare width
            if (i && dynamic_cast<Caption *>(box->itemAt(i)->widget())) {
                new Indent(box, i, captions);
                new Indent(box, i + 2, fields);
                break;
            }
        }
    }
}

// A list among fields gets an edge, which also shows that the list has the focus. A list that fills an area has none.
void GiveEdge(QWidget *widget)
{
    if (auto *const list = qobject_cast<TZVCustomTreeList *>(widget))
        list->SubTreeList->setFrameShape(QFrame::StyledPanel);
    else if (widget && widget->layout() && widget->layout()->count() == 1)      // a frame that only holds a list
        GiveEdge(widget->layout()->itemAt(0)->widget());
}

void Add(QBoxLayout *box, const Item &item)
{
    if (item.widget) {
        // Left to itself a box puts a narrow field into the middle.
        const bool narrow = item.widget->maximumWidth() < QWIDGETSIZE_MAX && box->direction() == QBoxLayout::TopToBottom;
        const bool grows = box->direction() == QBoxLayout::LeftToRight && item.widget->sizePolicy().horizontalPolicy() & QSizePolicy::ExpandFlag;
        box->addWidget(item.widget, grows ? 1000 : 0, narrow ? Qt::AlignLeft : Qt::Alignment());     // to its full width, before the stretch at the end
    } else if (item.layout) {
        box->addLayout(item.layout);
    } else {
        box->addStretch(1);
    }
}

QString Prefix(const QString &name)
{
    const auto capital = std::find_if(name.begin(), name.end(), [](QChar c) { return c.isUpper(); });
    return name.left(capital - name.begin());
}
}

void AddRow(QFormLayout *form, const Item &item)
{
    QWidget *caption = item.caption.isEmpty() ? new QWidget : new Caption(item.caption, item);      // an empty one keeps ticks in line with the fields
    GiveEdge(item.widget);
    if (item.widget)
        form->addRow(caption, item.widget);
    else if (item.layout)
        form->addRow(caption, item.layout);
}

Item::Item(const QString &text)
{
    auto *paragraph = new QLabel(text);
    paragraph->setTextFormat(Qt::PlainText);
    paragraph->setWordWrap(true);
    widget = paragraph;
}

Item::operator QLayout *() const
{
    return layout && caption.isEmpty() ? layout : MakeColumn({*this});
}

QVBoxLayout *MakeColumn(Items items)
{
    auto *box = new QVBoxLayout;
    box->setSpacing(between);
    QFormLayout *form = nullptr;
    QList<QFormLayout *> forms;
    for (const Item &item : items) {
        const bool group = qobject_cast<QGroupBox *>(item.widget);
        if (group && box->count())
            box->addSpacing(groups - between);
        const QWidget *first = item.isRow ? item.layout->itemAt(0)->widget() : item.widget;
        const bool choice = qobject_cast<const QCheckBox *>(first) || qobject_cast<const QRadioButton *>(first);
        if (!item.caption.isEmpty() || choice || (form && (item.isRow || qobject_cast<QAbstractButton *>(item.widget)))) {
            if (!form)
                box->addLayout(forms.emplace_back(form = MakeForm({})));
            AddRow(form, item);
        } else {
            form = nullptr;
            GiveEdge(item.widget);
            Add(box, item);
        }
    }
    for (QFormLayout *own : forms)
        AlignSecondFields(own);
    AlignCaptions(box);
    return box;
}

QVBoxLayout *MakeAreas(Items items)
{
    auto *box = new QVBoxLayout;
    box->setContentsMargins(0, 0, 0, 0);
    box->setSpacing(0);
    for (const Item &item : items)
        Add(box, item);
    return box;
}

QFormLayout *MakeForm(Items items)
{
    auto *form = new QFormLayout;
    form->setHorizontalSpacing(label);
    form->setVerticalSpacing(between);
    for (const Item &item : items)
        AddRow(form, item);
    AlignSecondFields(form);
    return form;
}

Item MakeRow(Items items)
{
    auto *box = new QHBoxLayout;
    box->setSpacing(beside);        // inside a form Qt gives none when the form's two spacings differ
    Item row = box;
    row.isRow = true;
    bool wide = false;
    for (const Item &item : items) {
        if (&item == items.begin())
            row.caption = item.caption;
        else if (!item.caption.isEmpty())
            box->addWidget(new Caption(item.caption, item));
        GiveEdge(item.widget);
        Add(box, item);
        wide |= !item.widget || (item.widget->sizePolicy().horizontalPolicy() & QSizePolicy::ExpandFlag && item.widget->maximumWidth() == QWIDGETSIZE_MAX);
    }
    if (!wide)
        box->addStretch(1);
    return row;
}

QGroupBox *MakeGroup(const QString &title, Items items)
{
    auto *group = new QGroupBox(title);
    auto *box = MakeColumn(items);
    box->setContentsMargins(0, 0, 0, 0);
    group->setLayout(box);
    return group;
}

namespace {
// In a frame the page is white and inset; in a dialog it begins at the left edge of the title.
class Page : public QScrollArea {
public:
    int widest = pageWidth;

    Page() { ScrollAfterAlt(this); }

protected:
    void showEvent(QShowEvent *event) override
    {
        const bool dialog = qobject_cast<QDialog *>(window());
        viewport()->setBackgroundRole(dialog ? QPalette::Window : QPalette::Base);
        widget()->layout()->setContentsMargins(dialog ? beside : groups, dialog ? beside : groups, groups, dialog ? 0 : groups);
        FitWidth();
        QScrollArea::showEvent(event);
    }
    bool eventFilter(QObject *object, QEvent *event) override
    {
        if (object == widget() && event->type() == QEvent::LayoutRequest)
            FitWidth();
        return QScrollArea::eventFilter(object, event);
    }

private:
    void FitWidth() { widget()->setMaximumWidth(std::max(widest + 2 * groups, widget()->minimumSizeHint().width())); }       // captions are not cut
};
}

QScrollArea *MakePage(Items items)
{
    auto *content = new QWidget;
    auto *box = MakeColumn(items);
    content->setLayout(box);
    box->invalidate();              // widgets without a parent do not count
    if (!(box->expandingDirections() & Qt::Vertical))
        box->addStretch(1);
    auto *page = new Page;
    page->setFrameShape(QFrame::NoFrame);
    page->setWidgetResizable(true);
    page->setWidget(content);
    const auto inside = content->findChildren<QWidget *>();
    if (std::any_of(inside.begin(), inside.end(), [](QWidget *w) { return w->focusPolicy() & Qt::TabFocus; }))
        page->setFocusPolicy(Qt::NoFocus);      // a page of values only is scrolled by the arrow keys
    return page;
}

QScrollArea *ForPicking(QScrollArea *page)
{
    static_cast<Page *>(page)->widest = 1280;
    for (QPlainTextEdit *memo : page->findChildren<QPlainTextEdit *>())
        if (memo->maximumHeight() == QWIDGETSIZE_MAX) {
            memo->setMaximumHeight(96);
            memo->setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Maximum);
        }
    return page;
}

QHBoxLayout *MakeButtons(Items items)
{
    auto *box = new QHBoxLayout;
    box->setContentsMargins(0, groups - between, 0, 0);
    box->setSpacing(beside);
    box->addStretch(1);
    for (const Item &item : items)
        Add(box, item);
    return box;
}

QToolBar *toolBar(const QList<Tool> &tools)
{
    auto *bar = new QToolBar;
    bar->setToolButtonStyle(Qt::ToolButtonTextBesideIcon);
    if (auto *const rest = bar->findChild<QWidget *>("qt_toolbar_ext_button"))        // leads to the tools that have no room
        rest->setFocusPolicy(Qt::TabFocus);
    for (const Tool &tool : tools)
        AddTool(bar, tool);
    return bar;
}

void AddTool(QToolBar *bar, const Tool &tool, QAction *before)
{
    if (QAction *action = tool.action) {
        if (!action->parent())
            action->setParent(bar);
        bar->insertAction(before, action);
        // Left to itself a tool button drops the dots and the Alt letter of its action, and without a letter or another key only a mouse reaches it.
        auto keep = [bar, action] {
            if (!action->text().isEmpty() && action->iconText() != action->text())
                action->setIconText(action->text());
            const bool hasKey = !action->shortcut().isEmpty() || !QKeySequence::mnemonic(action->text()).isEmpty();
            if (QWidget *const button = bar->widgetForAction(action))
                button->setFocusPolicy(hasKey ? Qt::NoFocus : Qt::TabFocus);
        };
        keep();
        on(action, &QAction::changed, bar, keep);
    } else if (tool.widget) {
        bar->insertWidget(before, tool.widget);
        if (qobject_cast<QAbstractButton *>(tool.widget))
            tool.widget->setFocusPolicy(Qt::TabFocus);      // after a click on "Draft" a blank typed into the note would untick it
    } else {
        bar->insertSeparator(before);
    }
}

QAction *action(const char *name, const QString &caption, const char *icon)
{
    auto *action = new QAction(caption);
    action->setObjectName(name);
    if (icon)
        action->setIcon(Icon(icon));
    return action;
}

QPushButton *button(const char *name, const QString &caption)
{
    auto *button = new QPushButton(caption);
    button->setObjectName(name);
    button->setAutoDefault(true);       // Enter presses it outside of dialogs, too
    return button;
}

QLabel *title(const QString &text)
{
    auto *title = new QLabel(text);
    title->setTextFormat(Qt::PlainText);
    title->setFont(TextFont(TextStyle::Title));
    return title;
}

QLabel *CaptionOf(const QWidget *field)
{
    for (const QWidget *above = field->parentWidget(); above; above = above->parentWidget())
        for (QLabel *caption : above->findChildren<QLabel *>())
            if (caption->buddy() == field)
                return caption;
    return nullptr;
}

Item above(const QString &caption, QWidget *widget)
{
    auto *small = new Caption(caption, widget);
    small->setFont(TextFont(TextStyle::Small));
    small->setForegroundRole(QPalette::PlaceholderText);
    small->setSizePolicy(QSizePolicy::Preferred, QSizePolicy::Maximum);         // spare height is the widget's
    auto *box = new QVBoxLayout;
    box->setSpacing(0);
    GiveEdge(widget);
    box->addWidget(small);
    box->addWidget(widget);
    return box;
}

QWidget *MakeField(const char *name, const QString &caption, QMetaType type, Wide width)
{
    const QString kind = Prefix(name);
    auto is = [&](std::initializer_list<const char *> kinds) { return std::find(kinds.begin(), kinds.end(), kind) != kinds.end(); };
    QWidget *field = nullptr;
    Wide usual = Wide::Page;
    if (is({"lbl", "lb"})) {
        auto *text = new QLabel;
        text->setTextFormat(Qt::PlainText);
        text->setTextInteractionFlags(Qt::TextSelectableByMouse);
        text->setWordWrap(true);
        text->setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Preferred);
        field = text;
    } else if (is({"rb", "rdo", "rbtn", "rdb"})) {
        field = new QRadioButton(caption);
    } else if (type.id() == QMetaType::Bool || is({"chk"})) {
        field = new QCheckBox(caption);
    } else if (type.id() == QMetaType::QDate) {
        auto *date = new TZVDropDownMonthCalendar;
        date->SetAllowEmpty(true);
        field = date;
        usual = Wide::Date;
    } else if (type == QMetaType::fromType<Amount>()) {
        auto *edit = new QLineEdit;
        SetMask(edit, amountMask);
        edit->setAlignment(Qt::AlignRight);
        field = edit;
        usual = Wide::Date;
    } else if (is({"mem"})) {
        auto *memo = new PlainMemo;
        memo->setTabChangesFocus(true);
        UseAutoCorrection(memo);
        field = memo;
    } else if (is({"cmb", "cbx", "cbo", "cb", "cbox"})) {
        field = new ChoiceBox;
        usual = Wide::Choice;
    } else if (is({"spn", "se", "sp"})) {
        if (type.id() == QMetaType::Double)
            field = new NumberBox<QDoubleSpinBox>;
        else
            field = new NumberBox<QSpinBox>;
        usual = Wide::Number;
    } else {
        auto *edit = new PlainLine;
        const bool whole = type.id() == QMetaType::Int, number = whole || type.id() == QMetaType::Double;
        if (number)
            SetMask(edit, whole ? "-?\\d{0,9}" : "-?\\d*[.,]?\\d*");
        else if (width == Wide::Number || width == Wide::Code)
            new TypedField(edit, [] { return QString(); });     // any text will do, but a click selects it
        field = edit;
        usual = number ? Wide::Number : Wide::Name;
    }
    field->setObjectName(name);
    const int pixels = int(width == Wide::Usual ? usual : width);
    if (qobject_cast<QComboBox *>(field))
        field->setMinimumWidth(pixels);
    else if (pixels < QWIDGETSIZE_MAX)
        field->setMaximumWidth(pixels);
    return field;
}

template<class W> W *MakeField(const char *name, const QString &caption, Wide width)
{
    using std::is_same_v;
    const char *const kind = is_same_v<W, QLabel> ? "lbl" : is_same_v<W, QPlainTextEdit> ? "mem" : std::derived_from<W, QComboBox> ? "cmb"
                             : is_same_v<W, QCheckBox> ? "chk" : is_same_v<W, QRadioButton> ? "rdo"
                             : std::derived_from<W, QAbstractSpinBox> ? "spn" : "edt";
    const QMetaType type(is_same_v<W, TZVDropDownMonthCalendar> ? QMetaType::QDate : is_same_v<W, QDoubleSpinBox> ? QMetaType::Double : QMetaType::QString);
    QWidget *const field = MakeField(kind, caption, type, width);
    field->setObjectName(name);
    return static_cast<W *>(field);
}

template QLabel *MakeField(const char *, const QString &, Wide);
template QLineEdit *MakeField(const char *, const QString &, Wide);
template QPlainTextEdit *MakeField(const char *, const QString &, Wide);
template QComboBox *MakeField(const char *, const QString &, Wide);
template ChoiceBox *MakeField(const char *, const QString &, Wide);
template QCheckBox *MakeField(const char *, const QString &, Wide);
template QRadioButton *MakeField(const char *, const QString &, Wide);
template QSpinBox *MakeField(const char *, const QString &, Wide);
template QDoubleSpinBox *MakeField(const char *, const QString &, Wide);
template TZVDropDownMonthCalendar *MakeField(const char *, const QString &, Wide);

QLabel *AddValue(QFormLayout *form, const char *name, const QString &caption, const QString &text)
{
    if (text.trimmed().isEmpty())
        return nullptr;
    QLabel *const value = MakeField<QLabel>(name);
    SetFieldValue(value, text);
    AddRow(form, line(caption, value));
    value->setAlignment(Qt::AlignTop);          // caption and value begin in one line, however long the value is
    if (auto *const label = qobject_cast<QLabel *>(form->itemAt(form->rowCount() - 1, QFormLayout::LabelRole)->widget()))
        label->setAlignment(Qt::AlignTop);
    return value;
}

Item CaptionedField(QWidget *field, const QString &caption)
{
    Item item = field;
    if (auto *choice = qobject_cast<QComboBox *>(field); choice && !choice->minimumWidth())
        choice->setMinimumWidth(int(Wide::Choice));         // grows with its longest entry
    if (!qobject_cast<QAbstractButton *>(field))
        item.caption = caption;
    return item;
}

QVariant FieldValue(const QWidget *field, QMetaType type)
{
    if (type.id() == QMetaType::QColor)
        return field->property("color");
    if (const auto *choice = qobject_cast<const QComboBox *>(field)) {
        const int index = choice->isEditable() ? choice->findText(choice->currentText()) : choice->currentIndex();
        const QVariant data = choice->itemData(index);
        if (type.id() == QMetaType::QString)
            return data.typeId() == QMetaType::QString ? data : choice->currentText();
        return index < 0 ? QVariant() : data.isValid() ? data.toInt() : index;
    }
    if (const auto *edit = qobject_cast<const QLineEdit *>(field)) {
        QString text = edit->text();
        if (type.id() == QMetaType::QString)
            return text;
        if (const auto *date = qobject_cast<const TZVDropDownMonthCalendar *>(edit))    // while a date is half typed, the last whole one counts
            return text.isEmpty() || date->GetDate().IsEmpty() ? QVariant() : date->GetDate().ToQDate();
        if (type == QMetaType::fromType<Amount>()) {
            const std::optional<Amount> amount = ReadAmount(text);
            return amount ? QVariant::fromValue(*amount) : QVariant();
        }
        return text.isEmpty() ? QVariant() : type.id() == QMetaType::Int ? QVariant(text.toInt()) : QVariant(text.replace(',', '.').toDouble());
    }
    if (const auto *memo = qobject_cast<const QPlainTextEdit *>(field))
        return memo->toPlainText().replace('\n', "\r\n");      // as records, printouts and messages have it
    return field->metaObject()->userProperty().read(field);
}

QString FieldText(const QWidget *field)
{
    return FieldValue(field, QMetaType::fromType<QString>()).toString();
}

void SetFieldValue(QWidget *field, const QVariant &value)
{
    if (auto *label = qobject_cast<QLabel *>(field)) {
        label->setText(BlanksForTabs(ShownText(value), label->font()));
    } else if (value.typeId() == QMetaType::QColor) {
        field->setProperty("color", value);
    } else if (auto *choice = qobject_cast<QComboBox *>(field)) {
        int index = value.isValid() ? choice->findData(value) : -1;
        if (index < 0 && value.typeId() == QMetaType::QString)
            index = choice->findText(value.toString(), Qt::MatchExactly | Qt::MatchCaseSensitive);
        else if (index < 0 && value.isValid() && !choice->itemData(0).isValid())
            index = value.toInt();
        choice->setCurrentIndex(index);
        if (index < 0 && choice->isEditable())
            choice->setEditText(value.toString());
        else if (value.typeId() == QMetaType::QString)
            choice->setPlaceholderText(value.toString());       // a stored choice that is no longer offered is still shown
    } else if (auto *date = qobject_cast<TZVDropDownMonthCalendar *>(field)) {
        date->SetDate(DateTime(value.toDate()));
    } else if (auto *edit = qobject_cast<QLineEdit *>(field)) {
        const QString text = value.metaType() == QMetaType::fromType<Amount>() ? AmountEditText(value.value<Amount>()) : ShownText(value);
        if (edit->text() == text)
            return;                                     // the user's caret stays
        edit->setText(text);
        edit->setCursorPosition(0);
    } else if (auto *number = qobject_cast<QSpinBox *>(field)) {
        number->setRange(std::min(number->minimum(), value.toInt()), std::max(number->maximum(), value.toInt()));
        number->setValue(value.toInt());
    } else if (auto *fraction = qobject_cast<QDoubleSpinBox *>(field)) {
        const double exact = value.toDouble();
        fraction->setRange(std::min(fraction->minimum(), exact), std::max(fraction->maximum(), exact));
        while (fraction->decimals() < 6 && std::abs(exact - std::round(exact * std::pow(10, fraction->decimals())) / std::pow(10, fraction->decimals())) > 1e-9)
            fraction->setDecimals(fraction->decimals() + 1);    // a dose of 0.125 is not 0.13
        fraction->setValue(exact);
    } else {
        field->metaObject()->userProperty().write(field, value);
    }
}

void SetFieldSize(QWidget *field, const Recordset &rows, const QString &name)
{
    if (const FieldDef column = rows.Fields().value(rows.FindField(name)); column.type == FieldType::String && column.size > 0)
        SetFieldSize(field, column.size);
}

bool Refuse(QWidget *field, const QString &why, TMsgDlgType type)
{
    const QPointer<QWidget> stays(field);
    MessageDlgDefault(why, type, mbOK);
    if (stays)
        Refuse(field);
    return false;
}

void Refuse(QWidget *field)
{
    field->setProperty("fault", true);
    field->setFocus();
    field->update();
    ScrollTo(field);
    auto *changes = new Changes;
    changes->setParent(field);
    changes->Watch(field);
    on(changes, &Changes::Changed, changes, [field, changes] {
        field->setProperty("fault", false);
        field->update();
        changes->deleteLater();
    });
}

void Changes::Watch(QWidget *field)
{
    if (auto *choice = qobject_cast<QComboBox *>(field)) {
        // Two entries can have the same text, such as namesakes. Own words were told when they were typed: Qt looks up their entry only when they are left.
        on(choice, &QComboBox::currentIndexChanged, this, [=, this, former = choice->itemText(choice->currentIndex())](int index) mutable {
            const QString text = choice->itemText(index);
            if (std::exchange(former, text) == text || !choice->isEditable())
                emit Changed();
        });
        connect(choice, &QComboBox::editTextChanged, this, &Changes::Changed);
    } else if (const QMetaProperty value = field->metaObject()->userProperty(); value.hasNotifySignal()) {
        connect(field, value.notifySignal(), this, QMetaMethod::fromSignal(&Changes::Changed));
    } else if (qobject_cast<QAbstractSpinBox *>(field)) {       // a number field of our own
        connect(field->findChild<QLineEdit *>(), &QLineEdit::textChanged, this, &Changes::Changed);
    }
}
}
