#include "controls/fields/typedfield.h"
#include "controls/fields/choicebox.h"
#include "core/base/error.h"
#include "core/base/guarded.h"
#include "core/base/msgdialogs.h"

namespace {
QLineEdit *EditOf(QWidget *field)
{
    auto *const edit = qobject_cast<QLineEdit *>(field);
    return edit ? edit : field->findChild<QLineEdit *>();
}

class FieldGuard : public QObject {
public:
    using QObject::QObject;

    bool eventFilter(QObject *object, QEvent *event) override
    {
        if (SelectsAll(object, event))
            return true;
        QWidget *const form = FormThatGoesOn(object, event);
        bool goesOn = true;
        if (form)
            guarded(form, [&] { goesOn = TypedField::Check(form); });
        if (!goesOn)
            event->accept();
        return !goesOn;
    }

private:
    static bool IsTypedAnew(const QObject *field)
    {
        const auto isAnew = [](const TypedField *typed) { return !typed->IsText(); };
        return field && std::ranges::any_of(field->findChildren<TypedField *>(QString(), Qt::FindDirectChildrenOnly), isAnew);
    }
    // A user who turns to a number or a date means to type another one. Qt selects it for Tab only. The press that gives the focus sets the
    // cursor afterwards, so the release selects, unless something was marked by then. In a half-typed text the user goes on typing.
    bool SelectsAll(QObject *object, const QEvent *event)
    {
        if (event->type() == QEvent::FocusIn && IsTypedAnew(object)) {
            const Qt::FocusReason reason = static_cast<const QFocusEvent *>(event)->reason();
            QLineEdit *const edit = EditOf(static_cast<QWidget *>(object));
            clicked_ = reason == Qt::MouseFocusReason ? edit : nullptr;
            if (reason == Qt::OtherFocusReason && !edit->isModified())
                edit->selectAll();
        }
        // Qt would select the minutes only, and 11:30 typed there make 10:11:30.
        if (event->type() == QEvent::MouseButtonDblClick && qobject_cast<QLineEdit *>(object) && (IsTypedAnew(object) || IsTypedAnew(object->parent()))) {
            clicked_ = static_cast<QLineEdit *>(object);
            clicked_->deselect();
            return true;
        }
        if (event->type() != QEvent::MouseButtonRelease || !object->isWidgetType())
            return false;
        const QPointer<QLineEdit> edit = std::exchange(clicked_, nullptr);
        if (!edit || edit != object || edit->hasSelectedText() || static_cast<const QMouseEvent *>(event)->button() != Qt::LeftButton)
            return false;
        edit->selectAll();
        return true;                                    // else the selected text would be what the middle button pastes
    }
    static QWidget *FormThatGoesOn(QObject *object, const QEvent *event)
    {
        const QEvent::Type type = event->type();
        if (type != QEvent::KeyPress && type != QEvent::MouseButtonPress && type != QEvent::MouseButtonDblClick && type != QEvent::Shortcut)
            return nullptr;
        const int key = type == QEvent::KeyPress ? static_cast<const QKeyEvent *>(event)->key() : 0;
        const bool isEnter = key == Qt::Key_Return || key == Qt::Key_Enter;
        if (isEnter && (qobject_cast<QDialog *>(object) || object->inherits("TZVfrmPopUp")))        // for its default button
            return static_cast<QWidget *>(object);
        static const QRegularExpression leaves("cancel|close|help", QRegularExpression::CaseInsensitiveOption);
        QWidget *form = qobject_cast<QPushButton *>(object);
        if (!form || !form->isEnabled() || (type == QEvent::KeyPress && !isEnter && key != Qt::Key_Space) || form->objectName().contains(leaves))
            return nullptr;
        while (!form->isWindow() && !form->inherits("TZVFrame"))
            form = form->parentWidget();
        return form;
    }

    QPointer<QLineEdit> clicked_;
};

class RowGuard : public QObject {
public:
    explicit RowGuard(QWidget *fields) : QObject(fields), fields_(fields) {}

    bool eventFilter(QObject *, QEvent *event) override
    {
        const auto *const press = event->type() == QEvent::KeyPress ? static_cast<QKeyEvent *>(event) : nullptr;
        const bool isArrow = press && press->key() >= Qt::Key_Home && press->key() <= Qt::Key_PageDown;
        const bool isLetter = press && !press->text().isEmpty() && press->text().front().isPrint();       // finds the row that begins so
        bool goesOn = true;
        if (event->type() == QEvent::MouseButtonPress || isArrow || isLetter)
            guarded(fields_, [&] { goesOn = TypedField::Check(fields_); });
        return !goesOn;
    }

private:
    QWidget *const fields_;
};

void BringTabsToFront(QWidget *field, const QWidget *form)
{
    for (QWidget *above = field; above != form; above = above->parentWidget())
        if (auto *const tabs = qobject_cast<QTabWidget *>(above); tabs && !tabs->property("onlyShownPage").toBool())
            for (int i = 0; i < tabs->count(); ++i)
                if (tabs->widget(i)->isAncestorOf(field))
                    tabs->setCurrentIndex(i);
}
}

TypedField::TypedField(QWidget *field, std::function<QString()> take, std::function<void()> settle, bool isText)
    : QObject(field), take_(std::move(take)), settle_(std::move(settle)), isText_(isText)
{
    static QPointer<FieldGuard> guard;
    if (!guard)
        qApp->installEventFilter(guard = new FieldGuard(qApp));
}

void TypedField::Mark(QWidget *field, bool isFaulty)
{
    if (field->property("fault").toBool() == isFaulty)
        return;
    field->setProperty("fault", isFaulty);
    field->update();
}

QString TypedField::FindFault(QWidget *form)
{
    for (const TypedField *const typed : form->findChildren<TypedField *>()) {
        auto *const field = static_cast<QWidget *>(typed->parent());
        const QString why = field->isEnabled() && field->window() == form->window() ? typed->take_() : QString();
        if (why.isEmpty())
            continue;
        BringTabsToFront(field, form);
        if (field != form && !field->isVisibleTo(form))
            continue;
        field->setFocus(Qt::TabFocusReason);
        if (typed->IsText())
            EditOf(field)->end(false);
        else
            EditOf(field)->selectAll();                 // what is typed now takes its place
        return why;
    }
    return {};
}

bool TypedField::Check(QWidget *form)
{
    const QString why = FindFault(form);
    if (why.isEmpty())
        return true;
    const QPointer<QWidget> window = form->window();
    MessageDlgDefault(why, mtError, mbOK);
    if (window)
        window->activateWindow();       // a drop-down does not get the keys back by itself
    return false;
}

void TypedField::KeepRow(QAbstractItemView *list, QWidget *fields)
{
    auto *const guard = new RowGuard(fields);
    list->installEventFilter(guard);
    list->viewport()->installEventFilter(guard);
}

void TypedField::Settle(QWidget *form)
{
    QWidget *const field = form->focusWidget();
    if (auto *const choice = qobject_cast<ChoiceBox *>(field))
        choice->Settle();
    if (const auto *const typed = field ? field->findChild<TypedField *>({}, Qt::FindDirectChildrenOnly) : nullptr; typed && typed->settle_)
        typed->settle_();
}

void TypedField::Require(QWidget *form)
{
    Settle(form);
    if (const QString why = FindFault(form); !why.isEmpty())
        throw Error(why);
}

#include "moc_typedfield.cpp"
