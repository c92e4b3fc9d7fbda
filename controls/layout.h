#pragma once
#include "core/base/datetime.h"
#include "core/base/guarded.h"
#include "core/base/msgdialogs.h"

class Recordset;
class TZVDropDownMonthCalendar;

// Layouts that read like the form on the screen. They set margins, spacing, heights, label widths and fonts; a form gives texts,
// order and field widths.
//
//     setLayout(areas(                                        // edge to edge: tool bars, pages, lists, the record header
//         toolBar({btnSave, nullptr, btnPrint}),
//         page(                                               // white, scrolls, begins at the left edge
//             group(tr("Diagnosis"),
//                 bind_("edtCode", tr("&Code:"), &Diagnosis::code, Wide::Code),
//                 row(bind_("cmbKind", tr("&Kind:"), &Diagnosis::kind), btnRegister),
//                 bind_("chkChronic", tr("C&hronic"), &Diagnosis::chronic)),
//             bind_("memNote", tr("&Note:"), &Diagnosis::note))));
//
// A dialog is a column (with the margin of a dialog) that ends with buttons(...). Create widgets without a parent: then the tab
// order follows the text.
namespace ui {

enum class Wide { Usual, Number = 64, Code = 90, Date = 112, Choice = 150, LongChoice = 200, Name = 320, Page = QWIDGETSIZE_MAX };

// One thing in a layout: a widget, a layout, a text or a stretch. With a caption it is a row of a form.
struct Item {
    QString caption;
    QWidget *widget = nullptr;
    QLayout *layout = nullptr;
    bool isRow = false;

    Item() = default;                               // a stretch
    Item(QWidget *w) : widget(w) {}
    Item(QLayout *l) : layout(l) {}
    Item(const QString &text);                      // a paragraph
    operator QLayout *() const;                     // for setLayout(row(...))
};
using Items = std::initializer_list<Item>;

QVBoxLayout *MakeColumn(Items items);
QVBoxLayout *MakeAreas(Items items);
QFormLayout *MakeForm(Items items);
void AddRow(QFormLayout *form, const Item &item);           // for rows whose number is not known beforehand
Item MakeRow(Items items);
QGroupBox *MakeGroup(const QString &title, Items items);
QScrollArea *MakePage(Items items);
QHBoxLayout *MakeButtons(Items items);

// Below each other. Items with a caption that follow each other become one form; all forms share one label width.
template<class... T> QVBoxLayout *column(const T &...items) { return MakeColumn({Item(items)...}); }
template<class... T> QVBoxLayout *areas(const T &...items) { return MakeAreas({Item(items)...}); }
template<class... T> QScrollArea *page(const T &...items) { return MakePage({Item(items)...}); }
// Captions left, fields right. What has no caption (a check box) stands below the fields.
template<class... T> QFormLayout *form(const T &...items) { return MakeForm({Item(items)...}); }
// Beside each other. In a form the first caption is that of the row.
template<class... T> Item row(const T &...items) { return MakeRow({Item(items)...}); }
// A bold heading with a line over a form.
template<class... T> QGroupBox *group(const QString &title, const T &...items) { return MakeGroup(title, {Item(items)...}); }
// A field with its caption in front; further widgets stand behind it.
template<class... T> Item line(const QString &caption, const T &...items)
{
    Item line = row(items...);
    line.caption = caption;
    return line;
}
// At the lower right of a dialog, in the order given: OK, Cancel, Help.
template<class... T> QHBoxLayout *buttons(const T &...items) { return MakeButtons({Item(items)...}); }
inline Item stretch() { return {}; }

// An action or a widget; nullptr is a separator.
struct Tool {
    QAction *action = nullptr;
    QWidget *widget = nullptr;
    Tool(std::nullptr_t) {}
    Tool(QAction *a) : action(a) {}
    Tool(QWidget *w) : widget(w) {}
};
QToolBar *toolBar(const QList<Tool> &tools);
void AddTool(QToolBar *bar, const Tool &tool, QAction *before = nullptr);
QAction *action(const char *name, const QString &caption, const char *icon = nullptr);      // without a parent: the tool bar takes it
QPushButton *button(const char *name, const QString &caption);

QLabel *title(const QString &text);                         // of a page, bold
QLabel *CaptionOf(const QWidget *field);                    // the label in front of it; it shows and hides with the field
Item above(const QString &caption, QWidget *widget);        // a small quiet caption over a value

// The widget that a component name asks for: "edtCode" an edit, "memNote" a memo, "lblUnit" a text that can be copied, "chk", "rdo"
// or "rb", "cmb" ("cbx", "cbo", "cb"), "spn" ("se", "sp"). Dates and truth values have their own whatever the name is.
QWidget *MakeField(const char *name, const QString &caption, QMetaType type, Wide width = Wide::Usual);
// The same by its class, whatever its name: MakeField<QLabel>("lblUnit"), MakeField<QCheckBox>("chkYes", tr("Yes")). There are QLabel,
// QLineEdit, QPlainTextEdit, QComboBox, QCheckBox, QRadioButton, QSpinBox, QDoubleSpinBox and TZVDropDownMonthCalendar.
template<class W> W *MakeField(const char *name, const QString &caption = {}, Wide width = Wide::Usual);
QLabel *AddValue(QFormLayout *form, const char *name, const QString &caption, const QString &text);      // no row for an empty text
Item CaptionedField(QWidget *field, const QString &caption);                // the caption of a check box stands on it
QVariant FieldValue(const QWidget *field, QMetaType type);                  // invalid for an empty field
QString FieldText(const QWidget *field);                                    // as a record stores it
void SetFieldValue(QWidget *field, const QVariant &value);
void SetFieldSize(QWidget *field, int size);                                // the longest text it lets in; a longer stored text stays whole
void SetFieldSize(QWidget *field, const Recordset &rows, const QString &name);      // that of a text field of the recordset

void Refuse(QWidget *field);                                                // focus and a warning edge, until it is changed
bool Refuse(QWidget *field, const QString &why, TMsgDlgType type = mtError);        // says why first; false, for "return Refuse(...)"

class Changes : public QObject {
    Q_OBJECT
public:
    void Watch(QWidget *field);
signals:
    void Changed();
};
}

namespace detail {
// What a field shows of a member: numbers, ids and enums as int, a moment as its day.
template<class T> struct Shown {
    using Type = std::conditional_t<std::is_enum_v<T> || requires(T id) { id.value; }, int, T>;
    static QVariant From(const T &value)
    {
        if constexpr (requires { value.value; })
            return value.value;
        else
            return QVariant::fromValue(Type(value));
    }
    static T To(const QVariant &value) { return T(value.value<Type>()); }
};
template<> struct Shown<DateTime> {
    using Type = QDate;
    static QVariant From(DateTime value) { return value.IsEmpty() ? QVariant() : value.ToQDate(); }
    static DateTime To(const QVariant &value) { return DateTime(value.toDate()); }
};
template<class T> struct Shown<std::optional<T>> {
    using Type = typename Shown<T>::Type;
    static QVariant From(const std::optional<T> &value) { return value ? Shown<T>::From(*value) : QVariant(); }
    static std::optional<T> To(const QVariant &value) { return value.isValid() ? std::optional(Shown<T>::To(value)) : std::nullopt; }
};
}

// Ties the members of a record to the fields of a form. Called, it makes the field: bind_("edtCode", tr("&Code:"), &Diagnosis::code).
// Many widgets cannot hold every value (a line edit cuts, a number is rounded), so only what the user changed is read back.
template<class R> class Bind {
public:
    template<class T, class Base> requires std::derived_from<R, Base>
    ui::Item operator()(const char *name, const QString &caption, T Base::*member, ui::Wide width = ui::Wide::Usual)
    {
        return (*this)(ui::MakeField(name, caption, QMetaType::fromType<typename detail::Shown<T>::Type>(), width), caption, member);
    }

    // A field that the form has made itself.
    template<class T, class Base> requires std::derived_from<R, Base>
    ui::Item operator()(QWidget *field, const QString &caption, T Base::*member)
    {
        using Shown = detail::Shown<T>;
        const auto state = std::make_shared<State<T>>();
        fields_.push_back({
            PlaceOf(member), field,
            [=, field = QPointer(field)](const R &record) {
                if (!field)
                    return;
                ui::SetFieldValue(field, Shown::From(record.*member));
                *state = {record.*member, ui::FieldValue(field, type<T>), false};
            },
            [=, field = QPointer(field)](R &record) {
                if (!field || qobject_cast<QLabel *>(field))
                    return;
                const QVariant now = ui::FieldValue(field, type<T>);
                // Typed and taken back again: the record gets what it had, not what the widget made of it.
                if (now != state->answer)
                    record.*member = Shown::To(now), state->touched = true;
                else if (state->touched)
                    record.*member = state->value;
            }});
        changes_->Watch(field);
        return ui::CaptionedField(field, caption);
    }

    // A radio button that stands for one value of the member.
    template<class T, class Base> requires std::derived_from<R, Base>
    ui::Item operator()(const char *name, const QString &caption, T Base::*member, std::type_identity_t<T> value)
    {
        auto *button = new QRadioButton(caption);
        button->setObjectName(name);
        auto *&group = groups_[PlaceOf(member)];
        if (!group)
            group = new QButtonGroup(changes_.get());
        group->addButton(button);
        const auto shown = std::make_shared<bool>();
        const auto touched = std::make_shared<bool>();
        fields_.push_back({
            PlaceOf(member), button,
            [=, button = QPointer(button), group = QPointer(group)](const R &record) {
                if (!button)
                    return;
                group->setExclusive(false);         // else the last button stays down for a value without a button
                button->setChecked(*shown = record.*member == value);
                group->setExclusive(true);
                *touched = false;
            },
            [=, button = QPointer(button)](R &record) {
                if (!button)
                    return;
                *touched |= button->isChecked() != *shown;
                if (*touched && button->isChecked())
                    record.*member = value;
            }});
        changes_->Watch(button);
        return button;
    }

    void Show(const R &record)
    {
        const QSignalBlocker quiet(changes_.get());
        for (const auto &field : fields_)
            field.show(record);
    }
    void Read(R &record)
    {
        for (const auto &field : fields_)
            field.read(record);
    }

    // The field of a member, the first of several: FieldOf(&Diagnosis::code), FieldOf<QComboBox>(&Diagnosis::kind).
    template<class W = QWidget, class T, class Base> requires std::derived_from<R, Base>
    W *FieldOf(T Base::*member) const
    {
        for (const BoundField &field : fields_)
            if (W *const widget = field.place == PlaceOf(member) ? dynamic_cast<W *>(field.widget.data()) : nullptr)
                return widget;
        throw std::logic_error("The form has no such field for this member");
    }
    // Says why, marks the field and answers false: return bind_.Refuse(&Diagnosis::code, tr("A code is needed."));
    template<class T, class Base> requires std::derived_from<R, Base>
    bool Refuse(T Base::*member, const QString &why, TMsgDlgType kind = mtError) const
    {
        return ui::Refuse(FieldOf(member), why, kind);
    }
    // No field lets in more than the recordset holds of its member. For a record with Fields().
    void ApplySizes(const Recordset &rows) const
    {
        const auto apply = [&](const char *name, std::ptrdiff_t place) {
            for (const BoundField &field : fields_)
                if (field.place == place && field.widget)
                    ui::SetFieldSize(field.widget, rows, name);
        };
        std::apply([&](const auto &...columns) { (apply(columns.name, PlaceOf(columns.member)), ...); }, R::Fields());
    }

    // The handler runs at each change by the user or by code, but not for Show.
    template<class Receiver, class F> void OnChanged(Receiver *receiver, F handler)
    {
        on(changes_.get(), &ui::Changes::Changed, receiver, handler);
    }

private:
    template<class T> struct State {
        T value{};              // of the record that was shown
        QVariant answer;        // what the widget made of it
        bool touched = false;
    };
    struct BoundField {
        std::ptrdiff_t place;
        QPointer<QWidget> widget;
        std::function<void(const R &)> show;
        std::function<void(R &)> read;
    };
    // Tells members apart, whatever their types are.
    template<class T, class Base> static std::ptrdiff_t PlaceOf(T Base::*member)
    {
        static const R sample{};
        return reinterpret_cast<const char *>(&(sample.*member)) - reinterpret_cast<const char *>(&sample);
    }
    template<class T> static constexpr QMetaType type = QMetaType::fromType<typename detail::Shown<T>::Type>();

    std::vector<BoundField> fields_;
    std::map<std::ptrdiff_t, QButtonGroup *> groups_;
    std::unique_ptr<ui::Changes> changes_ = std::make_unique<ui::Changes>();
};
