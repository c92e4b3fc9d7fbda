#include "controls/fields/choicebox.h"
#include "controls/fields/monthcalendar.h"
#include "controls/fields/timepicker.h"
#include "controls/fields/typedfield.h"
#include "controls/layout.h"
#include "controls/lists/treelist.h"
#include "core/base/dates.h"
#include "framework/settingsdialog.h"
#include "tests/clinic/visitor.h"
#include "tests/support/run/answers.h"

namespace {
enum Road { Tab, BackTab, Click, Letter, Opening, DoubleClick };        // the last on dates and times only
enum Way { GoOn, Enter, ClickBeside, Save };        // Save leaves the focus in the field

struct Step {
    QString field, typed;
    Road road;
    Way way;
    bool isSlow = false;            // looks up after the first letter
};

// What is meant to be otherwise: another text stands in the field when the user has typed into "by", which can be the field itself, or has saved.
const struct {
    const char *form, *field, *by, *reason;
} exceptions[] = {
    {"Case$", "calTo", ".*", "a case does not end before it begins: its end is asked for anew, when the field is left"},
    {"Case$", "cmbDiagnoses", "cmbDiagnoses", "the chosen diagnosis stands below, and the list is back at its prompt"},
    {"Case$", "edtName", "cmbCaseTypes", "the case type names the case"},
    {"Child care centre|Reports|Instant report", ".*Date.*", ".*Date.*", "a period does not end before it begins: the other day goes along"},
    {"Nutrition$", ".*Date", ".*", "the same, when the field is left"},
    {"Sickleave \\(LV\\)", "Date.*", "Date.*", "the sheet begins with its first period"},
    {"Document$", "edtDocName|edtAttaName", "edtDocName|edtAttaName", "the only attachment has the name of the document"},
    {"Order$", "cmbSel.*|edtFind", "cmbLab", "each laboratory has analyses of its own"},
    {"miPlanner Templates", "ComboBox1", "ComboBox1", "offers the months around the chosen one"},
    {"Kassa", "cxComboBoxLiable", "cxComboBoxEcUnit", "each unit of the cash register has persons of its own"},
    {"Bill \\(DK\\)", "sgArticles/.*", "sgArticles/.*", "a search in the register, which has no such article"},
    {"miLab", "cmbLab", "Save", "a record belongs to a laboratory, whichever of its catalogues it was picked from"},
    {"miLab Result", "AdvStringGrid1/./5", "AdvStringGrid1/./5", "shows a mark, or nothing for \"No\""},
    {"miLab", "edtLID", "View", "the laboratory's own number of the request is no result"},
    {"miEconomy settings", ".*", "cmbEcModule", "each cash register has settings of its own"},
    {"miEconomy settings", "cmbEcModule", "Save", "the same: it chooses whose are shown"},
    {"SMS$", "EditPhoneNumber", "ComboBoxNumber", "the number that was chosen"},
    {"Yellow note", "memText", "Save", "whoever opens it again goes on below the day and his initials"},
    {"miWebBrowser", "edtURL", "edtURL", "Enter opens the page, which shows its own address"},
};
constexpr char noEntry[] = "qx";
bool IsSlip(const Step &step) { return step.typed.endsWith(noEntry); }
bool IsCell(const QString &field) { return field.contains('/'); }          // "list/row/column"
bool IsMeantSo(const QString &form, const QString &field, const QString &by)
{
    const auto fits = [](const QString &text, const char *mask) { return QRegularExpression(QRegularExpression::anchoredPattern(mask)).match(text).hasMatch(); };
    return std::ranges::any_of(exceptions, [&](const auto &one) {
        return form.contains(QRegularExpression(one.form)) && fits(field, one.field) && fits(by, one.by);
    });
}

QString ValueOf(const QWidget &field)
{
    if (const auto *const choice = qobject_cast<const QComboBox *>(&field))
        return choice->currentText();
    if (const auto *const memo = qobject_cast<const QPlainTextEdit *>(&field))
        return memo->toPlainText();
    return field.property("text").toString();
}

// The longest text that it takes; 0: any
int SizeOf(const QWidget &field)
{
    const auto *const choice = qobject_cast<const QComboBox *>(&field);
    const auto *const edit = choice ? choice->lineEdit() : qobject_cast<const QLineEdit *>(&field);
    return edit && !edit->isReadOnly() ? edit->property("fieldSize").toInt() : 0;
}

bool IsMoment(const QWidget &field)
{
    return qobject_cast<const TZVDropDownMonthCalendar *>(&field) || qobject_cast<const TZVTimePicker *>(&field);
}

bool IsNumber(const QWidget &field) { return field.property("minimum").isValid(); }

// What the field takes: an entry or what is none, a day, a number, a word.
QString TextFor(const QWidget &field, QRandomGenerator &random)
{
    const auto upTo = [&](int most) { return most > 0 ? random.bounded(most + 1) : 0; };
    const QString word = "Ord" + QString::number(10 + upTo(89));
    if (const auto *const date = qobject_cast<const TZVDropDownMonthCalendar *>(&field)) {
        const QDate day = std::clamp(Today().ToQDate().addDays(-upTo(6)), date->GetCalendar()->minimumDate(), date->GetCalendar()->maximumDate());
        return DateToDisplayString(false, DateTime(day));
    }
    if (qobject_cast<const TZVTimePicker *>(&field))
        return QString::asprintf("%02d:%02d", 8 + upTo(7), 5 * upTo(11));
    if (const auto *const choice = qobject_cast<const QComboBox *>(&field); choice && !choice->isEditable()) {
        QStringList entries;
        for (int i = 0; i < choice->count(); ++i)
            if (const QString entry = choice->itemText(i); (!choice->itemData(i).isValid() || choice->findData(choice->itemData(i)) == i)        // slategrey is slategray
                && QRegularExpression("^[!-~][ -~]*$").match(entry).hasMatch())         // QTest knows the keys of English letters only
                entries << entry;
        const QString entry = entries.value(upTo(int(entries.size()) - 1));
        return entry.isEmpty() || upTo(3) ? entry : entry.left(1) + noEntry;
    }
    if (IsNumber(field)) {
        const int least = int(std::ceil(field.property("minimum").toDouble())), most = std::min(99, field.property("maximum").toInt());
        return QString::number(least + upTo(most - least));
    }
    if (field.inherits("QAbstractSpinBox"))
        return QString::asprintf("00:%02d", 15 + 5 * upTo(8));
    const auto *const edit = qobject_cast<const QLineEdit *>(&field);
    if (!edit || (!edit->validator() && edit->inputMask().isEmpty()))
        return SizeOf(field) ? word.left(SizeOf(field)) : word;
    for (QString text : {QString::number(1 + upTo(8)), QString("12"), QString("J45"), QString("10:30"), QString("A")})
        if (int at = 0; !edit->validator() || edit->validator()->validate(text, at) == QValidator::Acceptable)
            return text;
    return {};
}

// A form and what can be typed into there.
class Form {
public:
    explicit Form(QWidget &frame) : frame_(frame)
    {
        frame.activateWindow();
        QMap<QString, int> names;
        for (QWidget *const field : frame.findChildren<QWidget *>()) {
            const QWidget *const above = field->parentWidget();
            const bool isField = qobject_cast<QLineEdit *>(field) || qobject_cast<QPlainTextEdit *>(field) || qobject_cast<QAbstractSpinBox *>(field)
                || qobject_cast<QComboBox *>(field);
            const bool isPart = qobject_cast<const QComboBox *>(above) || qobject_cast<const QAbstractSpinBox *>(above)
                || qobject_cast<const QAbstractItemView *>(above->parentWidget());
            if (const QString name = field->objectName(); isField && !isPart && field->window() == frame.window())
                fields_ << std::pair(name + (names[name]++ ? '#' + QString::number(names[name]) : QString()), QPointer(field));
        }
    }
    // The field with this name; for a cell, the list in which it stands.
    QWidget *Field(const QString &name) const
    {
        if (IsCell(name))
            return frame_.findChild<TZVTreeList *>(name.section('/', 0, 0));
        const auto known = std::ranges::find(fields_, name, &std::pair<QString, QPointer<QWidget>>::first);
        return known == fields_.end() ? nullptr : known->second.data();
    }
    QString Text(const QString &name) const
    {
        const QWidget *const field = Field(name);
        const auto *const list = IsCell(name) ? static_cast<const TZVTreeList *>(field) : nullptr;
        const TZVTreeListCell *const cell = list ? list->GetCell(name.section('/', 2, 2).toInt(), name.section('/', 1, 1).toInt()) : nullptr;
        return cell ? cell->GetText() : field && !list ? ValueOf(*field) : QString();
    }
    // Of the first rows, and what can be typed there
    QList<std::pair<QString, QString>> Cells(QRandomGenerator &random) const
    {
        QList<std::pair<QString, QString>> cells;
        for (TZVTreeList *const list : frame_.findChildren<TZVTreeList *>()) {
            if (list->objectName().isEmpty() || list->window() != frame_.window())
                continue;
            BringToFront(*list);
            for (int row = 0; list->isVisible() && row < std::min(2, list->GetRowCount()); ++row)
                for (int column = 0; column < list->GetColCount(); ++column) {
                    const QString name = QString("%1/%2/%3").arg(list->objectName()).arg(row).arg(column);
                    if (const QWidget *const cell = Open(name))
                        if (const QString text = TextFor(*cell, random); !text.isEmpty())
                            cells << std::pair(name, text);
                    list->CancelCell();
                }
        }
        return cells;
    }
    QWidget *Open(const QString &cell) const
    {
        auto *const list = static_cast<TZVTreeList *>(Field(cell));
        TZVTreeListRow *const row = list ? list->GetRow(cell.section('/', 1, 1).toInt()) : nullptr;
        return row && list->EditCell(row, cell.section('/', 2, 2).toInt()) ? OpenCell(*list) : nullptr;
    }
    bool IsOpen(const QString &cell) const { return OpenCell(*static_cast<TZVTreeList *>(Field(cell))); }
    QStringList Names() const
    {
        QStringList names;
        for (const auto &[name, field] : fields_)
            if (field && CanType(*field))
                names << name;
        return names;
    }
    QString NameOf(const QWidget *field) const
    {
        const auto known = std::ranges::find(fields_, field, [](const auto &one) { return one.second.data(); });
        return known == fields_.end() ? QString() : known->first;
    }
    bool CanType(QWidget &field) const
    {
        BringToFront(field);
        const auto *const edit = field.findChild<QLineEdit *>();
        return field.isVisible() && field.isEnabled() && !field.property("readOnly").toBool() && !(edit && edit->isReadOnly()) && field.focusPolicy() & Qt::TabFocus;
    }
    // The user turns to its page and scrolls.
    void BringToFront(QWidget &field) const
    {
        if (auto *const pages = frame_.findChild<QTreeWidget *>("treeSettings"))
            for (QTreeWidgetItemIterator page(pages); *page && !field.isVisibleTo(&frame_); ++page)
                pages->setCurrentItem(*page);
        for (QWidget *above = field.parentWidget(); above && above != frame_.parentWidget(); above = above->parentWidget()) {
            auto *const tabs = qobject_cast<QTabWidget *>(above);
            for (int i = 0; tabs && i < tabs->count(); ++i)
                if (tabs->widget(i)->isAncestorOf(&field) && tabs->isTabVisible(i) && tabs->isTabEnabled(i) && tabs->currentIndex() != i)
                    tabs->setCurrentIndex(i);
            if (auto *const page = qobject_cast<QScrollArea *>(above))
                page->ensureWidgetVisible(&field);
        }
    }
    const QWidget *Beside(const QWidget &field) const
    {
        for (const auto &[name, other] : fields_)
            if (other && other != &field && !qobject_cast<QComboBox *>(other) && other->isEnabled() && !other->visibleRegion().isEmpty())
                return other;
        return nullptr;
    }

    static QWidget *OpenCell(const TZVTreeList &list) { return list.SubTreeList->indexWidget(list.SubTreeList->currentIndex()); }

private:
    QWidget &frame_;
    QList<std::pair<QString, QPointer<QWidget>>> fields_;
};

bool Holds(const QWidget &field, const QString &value, const Step &step, const QString &before)
{
    if (IsCell(step.field))                             // an amount gets its decimals
        return value == (IsSlip(step) ? before : step.typed) || (!value.isEmpty() && QLocale().toDouble(value) == QLocale().toDouble(step.typed));
    if (const auto *const choice = qobject_cast<const QComboBox *>(&field); choice && !choice->isEditable())
        return value == (choice->findText(step.typed) >= 0 ? step.typed : before);
    if (IsNumber(field))
        return QLocale().toDouble(value) == QLocale().toDouble(step.typed);
    // A text is gone on with, where the cursor is.
    const bool isSelected = !qobject_cast<const QPlainTextEdit *>(&field) && step.road != Click;
    return isSelected ? value == step.typed : value.contains(step.typed);
}

// An open list, or the field with the focus
QWidget *Keys()
{
    QWidget *const popUp = QApplication::activePopupWidget();
    return popUp ? popUp : QApplication::focusWidget();
}
void Press(int key, Qt::KeyboardModifiers held = {})
{
    const QPointer window = Keys() ? Keys()->window()->windowHandle() : nullptr;
    if (window)
        QTest::keyPress(window, Qt::Key(key), held);
    if (window)                                 // the letter may have closed it
        QTest::keyRelease(window, Qt::Key(key), held);
}
void Press(const QString &text, bool isSlow = false)
{
    for (const QChar letter : text) {
        if (const QWidget *const keys = Keys())
            QTest::keyClick(keys->window()->windowHandle(), letter.toLatin1());
        if (std::exchange(isSlow, false))
            QTest::qWait(1200);
    }
}
bool PressLetterOf(const QString &caption)
{
    const QKeySequence letter = QKeySequence::mnemonic(caption);
    const bool isKnown = !letter.isEmpty() && letter[0].key() <= Qt::Key_Z;
    if (isKnown)
        Press(letter[0].key(), Qt::AltModifier);
    return isKnown;
}
void ClickOn(const QWidget &field, bool twice = false)
{
    QWidget *const window = field.window();
    const QPoint place = field.mapTo(window, field.rect().center());
    twice ? QTest::mouseDClick(window->windowHandle(), Qt::LeftButton, {}, place) : QTest::mouseClick(window->windowHandle(), Qt::LeftButton, {}, place);
}

bool Go(const Form &form, QWidget &field, Road road)
{
    const auto neighbour = [&](auto next) {
        QWidget *widget = (field.*next)();
        while (widget != &field && !(widget->focusPolicy() & Qt::TabFocus && widget->isEnabled() && widget->isVisible() && !widget->focusProxy()))
            widget = (widget->*next)();
        return widget;
    };
    const QLabel *const caption = ui::CaptionOf(&field);
    if (road != Opening) {
        form.BringToFront(field);
        neighbour(road == BackTab ? &QWidget::nextInFocusChain : &QWidget::previousInFocusChain)->setFocus();
        form.BringToFront(field);               // the other one may have scrolled it away
        QApplication::processEvents();
    }
    if (road == Tab)
        Press(Qt::Key_Tab);
    else if (road == BackTab)
        Press(Qt::Key_Backtab, Qt::ShiftModifier);
    else if (road == Click || road == DoubleClick)
        ClickOn(field, road == DoubleClick);
    else if (road == Letter && (!caption || !PressLetterOf(caption->text())))
        return false;
    QApplication::processEvents();
    const QWidget *keys = Keys();
    if (keys && !keys->isVisible())
        return false;                           // a closed list, from which only a real display takes the focus
    while (keys && keys != &field)
        keys = keys->parentWidget();            // also of its open list
    return keys;
}

bool GoToCell(const Form &form, const QString &cell, Road road)
{
    auto *const list = static_cast<TZVTreeList *>(form.Field(cell));
    form.BringToFront(*list);
    if (!form.Open(cell))
        return false;
    list->CancelCell();
    const TZVCustomcxTreeList *const grid = list->SubTreeList;
    if (road == Click)
        QTest::mouseClick(grid->window()->windowHandle(), Qt::LeftButton, {},
                          grid->viewport()->mapTo(grid->window(), grid->visualRect(grid->currentIndex()).center()));
    return true;
}

void GoOnBy(Way way, const Form &form, const QWidget &field)
{
    const QWidget *const popUp = QApplication::activePopupWidget(), *const beside = form.Beside(field);
    if (way == GoOn)
        Press(Qt::Key_Tab);
    else if (way == Enter && !qobject_cast<const QPlainTextEdit *>(&field))
        Press(Qt::Key_Return);
    else if (way == ClickBeside && beside && !(popUp && popUp->frameGeometry().contains(beside->mapToGlobal(beside->rect().center()))))
        ClickOn(*beside);
    else if (way == ClickBeside)                // the open list covers all
        Press(Qt::Key_Tab);
    for (int times = 0; QApplication::activePopupWidget(); ++times)
        times < 5 ? Press(Qt::Key_Escape) : QApplication::activePopupWidget()->hide();
    QApplication::processEvents();
}

// Answers whether the word still stood there.
bool GivesUpSlip(const Form &form, const QString &field)
{
    auto *const list = IsCell(field) ? static_cast<TZVTreeList *>(form.Field(field)) : nullptr;
    auto *const choice = qobject_cast<ChoiceBox *>(list ? Form::OpenCell(*list) : form.Field(field));
    const bool isThere = choice && choice->IsUnknown();
    if (list)
        list->CancelCell();
    if (!list && isThere) {
        choice->clearFocus();
        choice->setFocus();                     // marks it
        QTest::keyClick(choice, Qt::Key_Backspace);
    }
    return isThere;
}

QString Told(const QList<Step> &steps)
{
    static const char *const roads[] = {"Tab", "Shift+Tab", "a click", "its letter", "opening", "a double click"}, *const ways[] = {"Tab", "Enter", "a click beside", "Save"};
    QStringList lines;
    for (const Step &step : steps)
        lines << QString("    %1, reached by %2: \"%3\"%4, then %5").arg(step.field, roads[step.road], step.typed, step.isSlow ? " slowly" : "", ways[step.way]);
    return lines.join('\n');
}

// What the user reads on the page
QString TextsOf(const QWidget &page)
{
    QStringList texts;
    for (const QWidget *const part : page.findChildren<QWidget *>()) {
        if (const auto *const text = qobject_cast<const QTextEdit *>(part))
            texts << text->toPlainText();
        else
            texts << ValueOf(*part);
        if (const auto *const list = qobject_cast<const TZVCustomTreeList *>(part))
            for (int row = 0; row < list->GetRowCount(); ++row)
                for (int column = 0; column < list->GetColCount(); ++column)
                    texts << list->GetRow(row)->GetText(column);
    }
    return texts.join('\n');
}
}

// What is typed into a field is what it holds, what is stored and what is shown again, however the user came there and went on. The program's own
// list of modules names the forms: a new one cannot be forgotten here. The user wanders at random; ZRK_SEEDS=20 lets him take twenty ways.
class TestEveryField : public QObject {
    Q_OBJECT

    using Opener = std::function<QWidget *()>;
    int typed_ = 0, pasted_ = 0;
    QSet<QString> stored_;
    QPointer<QWidget> frame_;           // that was opened last

    // Answers what goes wrong first, or nothing.
    QString Run(Visitor &user, const QString &what, const Opener &open, const QList<Step> &steps)
    {
        user.CloseAll();
        const QPointer<QWidget> frame = frame_ = open();
        if (!frame)
            return {};
        const Form form(*frame);
        QString slip;                               // the field in which a word stands that is no entry
        QMap<QString, QString> held;
        for (const Step &step : steps) {
            const QPointer<QWidget> field = frame ? form.Field(step.field) : nullptr;
            user.doing = what + ": " + step.field;
            if (field && !QApplication::activeWindow())
                field->activateWindow();        // after a question, as a real display does
            if (!field || (step.road != Opening && !IsCell(step.field) && !form.CanType(*field)))
                continue;
            const QString before = form.Text(step.field);
            if (!(IsCell(step.field) ? GoToCell(form, step.field, step.road) : Go(form, *field, step.road)))
                continue;
            ++typed_;
            if (auto *const edit = qobject_cast<QLineEdit *>(field); edit && !edit->hasSelectedText() && SizeOf(*field) && edit->text().size() + step.typed.size() > SizeOf(*field))
                edit->selectAll();              // there is no room for both
            Press(step.typed, step.isSlow && (IsCell(step.field) || qobject_cast<ChoiceBox *>(field)));
            slip = IsSlip(step) ? step.field : QString();
            if (step.way == Save)
                break;
            GoOnBy(step.way, form, *field);
            if (const QString left = std::exchange(slip, {}); !left.isEmpty() && field && !GivesUpSlip(form, left))
                return QString("%1 has forgotten \"%2\"").arg(step.field, step.typed);
            if (IsCell(step.field) && step.way == Enter && form.IsOpen(step.field))
                Press(Qt::Key_Tab);             // Enter has begun a line, or closed a list without a choice
            if (!frame || !field)
                continue;
            if (const QString now = form.Text(step.field); !Holds(*field, now, step, before) && !IsMeantSo(what, step.field, step.field))
                return QString("%1 holds \"%2\", not \"%3\"").arg(step.field, now, step.typed);
            held[step.field] = form.Text(step.field);
            for (auto one = held.begin(); one != held.end(); ++one)
                if (const QWidget *const other = form.Field(one.key()); other && other->isEnabled() && form.Text(one.key()) != *one) {
                    if (!IsMeantSo(what, one.key(), step.field))
                        return QString("%1 no longer holds \"%2\", but \"%3\"").arg(one.key(), *one, form.Text(one.key()));
                    *one = form.Text(one.key());
                }
        }
        if (!frame || steps.isEmpty() || steps.last().way != Save)
            return {};
        auto *const editor = qobject_cast<TZVFrame *>(frame);
        return editor ? FindLost(user, what, *editor, form, steps, slip) : FindForgotten(what, *frame, open, form, steps, slip);
    }

    static QString Difference(const QString &what, const QMap<QString, QString> &held, QWidget &again)
    {
        const Form stored(again);
        for (auto one = held.begin(); one != held.end(); ++one)
            if (QWidget *const field = stored.Field(one.key())) {
                stored.BringToFront(*field);
                const bool isThere = IsCell(one.key()) ? TextsOf(again).contains(*one) : stored.Text(one.key()) == *one;
                if (!isThere && !IsMeantSo(what, one.key(), "Save"))
                    return QString("%1 was stored as \"%2\", not \"%3\"").arg(one.key(), stored.Text(one.key()), *one);
            }
        return {};
    }

    // Settings are saved by OK.
    QString FindForgotten(const QString &what, const QWidget &dialog, const Opener &open, const Form &form, const QList<Step> &steps, const QString &slip)
    {
        ClickOn(*dialog.findChild<QPushButton *>("btnOK"));
        if (dialog.isVisible())
            return {};                          // refused, and the user was told why
        if (!slip.isEmpty())
            return slip + " was saved in spite of a slip";
        QMap<QString, QString> held;
        for (const Step &step : steps)
            held[step.field] = form.Text(step.field);
        stored_ << what;
        return Difference(what, held, *open());
    }

    // Saves and reads again.
    QString FindLost(Visitor &user, const QString &what, TZVFrame &frame, const Form &form, const QList<Step> &steps, const QString &slip)
    {
        QAction *const save = frame.findChild<QAction *>("btnSave");
        if (!save || !save->isEnabled() || !save->isVisible())
            return {};
        frame.owner.close = [] {};              // it stays, to tell what it has stored
        const QStringList before = user.faults;
        const auto press = [save] {
            if (const QWidget *const popUp = QApplication::activePopupWidget())
                Press(qobject_cast<const QMenu *>(popUp) ? Qt::Key_Escape : Qt::Key_Return);
            if (!PressLetterOf(save->text()))
                save->trigger();
            QApplication::processEvents();
        };
        const auto isSaved = [&frame] { return !frame.HasUnsavedChanges() && frame.viewState == vsEdit; };
        const bool hasChanges = !isSaved();
        press();
        if (!slip.isEmpty()) {
            if ((hasChanges && isSaved()) || !GivesUpSlip(form, slip))
                return slip + " was saved in spite of a slip";
            user.faults = before;
            press();
        }
        if (!isSaved()) {
            user.faults = before;               // refused, and the user was told what is missing
            return {};
        }
        QMap<QString, QString> held;
        for (const QString &name : form.Names())
            held[name] = form.Text(name);
        for (const Step &step : steps)
            if (IsCell(step.field))
                held[step.field] = form.Text(step.field);
        const QString id = frame.dataRowID.value > 0 ? OpenFrameText(frame.GetModuleID(), mcEdit, vsEdit, frame.dataRowID) : frame.commandText;
        const auto reopen = [&](const QString &command) {
            user.CloseAll();
            user.container->ExecuteCommand(command);
            QApplication::processEvents();
            return user.Frames().value(0);
        };
        if (const TZVFrame *const view = reopen(QString(id).replace("mcEdit;vsEdit", "mcView;vsView"))) {
            const QString shown = TextsOf(*view);
            for (auto one = held.begin(); one != held.end(); ++one)
                if (one->startsWith("Ord") && !shown.contains(*one) && !IsMeantSo(what, one.key(), "View"))
                    return QString("%1 \"%2\" is missing in the view").arg(one.key(), *one);
        }
        if (TZVFrame *const again = reopen(id)) {
            stored_ << what;
            return Difference(what, held, *again);
        }
        return {};
    }

    // Tells the shortest steps that go wrong.
    void Try(Visitor &user, const QString &what, const Opener &open, QList<Step> steps)
    {
        QString fault = Run(user, what, open, steps);
        if (fault.isEmpty())
            return;
        for (qsizetype size = steps.size() / 2; size; size /= 2)
            for (qsizetype from = 0; from + size <= steps.size();) {
                QList<Step> fewer = steps;
                fewer.remove(from, size);
                if (const QString same = Run(user, what, open, fewer); same.isEmpty()) {
                    from += size;
                } else {
                    steps = fewer;
                    fault = same;
                }
            }
        user.faults << what + ": " + fault + '\n' + Told(steps);
    }

    // A text without its end can say the opposite.
    void PasteTooMuch(Visitor &user, const QString &what, const Opener &open)
    {
        user.CloseAll();
        const QPointer<QWidget> frame = open();
        if (!frame)
            return;
        const Form form(*frame);
        for (const QString &name : form.Names()) {
            const QPointer<QWidget> field = frame ? form.Field(name) : nullptr;
            const int size = field ? SizeOf(*field) : 0;
            if (!size || !form.CanType(*field) || !Go(form, *field, Tab))
                continue;
            ++pasted_;
            const QString words = QString("x").repeated(size) + '!';
            QGuiApplication::clipboard()->setText(words);
            Press(Qt::Key_A, Qt::ControlModifier);
            Press(Qt::Key_V, Qt::ControlModifier);
            Answers answers;
            if (!frame || !field || ValueOf(*field) != words)
                user.faults << what + ": " + name + " does not hold what was pasted";
            else if (TypedField::Check(frame) || !answers.texts.last().contains(QString::number(size)))
                user.faults << what + ": Save goes on with what is too long for " + name;
            Press(Qt::Key_A, Qt::ControlModifier);
            Press(Qt::Key_Delete);
        }
    }

    // A tick that is taken back at once, set or taken away, was a slip.
    void SlipAtBoxes(Visitor &user, const QString &what, const Opener &open, QRandomGenerator &random)
    {
        user.CloseAll();
        const QPointer<QWidget> frame = open();
        if (!frame)
            return;
        const Form form(*frame);
        const auto fill = [&] {
            QMap<QString, QString> texts;
            for (const QString &name : form.Names())
                if (QWidget *const field = form.Field(name); form.Text(name).isEmpty() && !qobject_cast<QComboBox *>(field) && !IsNumber(*field))
                    ui::SetFieldValue(field, IsMoment(*field) ? QVariant(Today().ToQDate()) : TextFor(*field, random));
            for (const QString &name : form.Names())
                texts[name] = form.Text(name);
            return texts;
        };
        for (const QPointer<QCheckBox> box : frame->findChildren<QCheckBox *>()) {
            if (!frame || !box || !box->isEnabled() || !form.CanType(*box))
                continue;
            for (int turn = 0; turn < 2 && box; ++turn) {
                const QMap<QString, QString> held = fill();
                for (int click = 0; click < 2 && box; ++click)
                    box->click();
                for (auto one = held.begin(); frame && one != held.end(); ++one)
                    if (form.Text(one.key()) != *one && !IsMeantSo(what, one.key(), box->objectName()))
                        user.faults << QString("%1: %2 takes \"%3\" away from %4").arg(what, box->objectName(), *one, one.key());
                if (box)
                    box->click();
            }
        }
    }

    void Wander(Visitor &user, const QString &what, const Opener &open, QRandomGenerator &random)
    {
        PasteTooMuch(user, what, open);
        SlipAtBoxes(user, what, open, random);
        user.doing = what;
        user.CloseAll();
        QWidget *const frame = open();
        if (!frame)
            return;
        const Form form(*frame);
        const bool isDialog = frame->isWindow();
        QList<Step> all, once;
        if (const QString first = form.NameOf(QApplication::focusWidget()); !first.isEmpty())
            once << Step{first, TextFor(*form.Field(first), random), Opening, GoOn};
        for (const QString &name : form.Names()) {
            for (const Road road : {Tab, BackTab, Click, Letter, DoubleClick})
                if (const QString text = TextFor(*form.Field(name), random); !text.isEmpty() && (road != DoubleClick || IsMoment(*form.Field(name))))
                    all << Step{name, text, road, Way(random.bounded(isDialog ? Enter : Save)), !random.bounded(60)};       // there Enter means OK
            if (!all.isEmpty() && all.last().field == name)
                once << all.last();
            if (!once.isEmpty())
                once.last().road = once.last().road == Letter ? Road(random.bounded(Letter)) : once.last().road;
        }
        std::shuffle(all.begin(), all.end(), random);
        Try(user, what, open, all);
        if (once.isEmpty())
            return;
        Run(user, what, open, once);                    // a choice can fill the lists
        const auto slip = std::ranges::find_if(once, IsSlip);
        const Step last = once.takeAt(slip == once.end() ? once.size() - 1 : slip - once.begin());
        if (frame_)
            for (const auto &[cell, text] : Form(*frame_).Cells(random))
                once << Step{cell, text, random.bounded(2) ? Tab : Click, Way(random.bounded(isDialog ? Enter : Save)), !random.bounded(60)};
        if (!once.isEmpty() && IsCell(once.last().field) && random.bounded(2))
            once.last().way = Save;                     // with the cell still open
        else
            once << Step{last.field, last.typed, last.road, Save};
        Try(user, what, open, once);
    }

private slots:
    void initTestCase() { RegisterModules(); }

    void keepsWhatIsTyped_data()
    {
        QTest::addColumn<int>("seed");
        for (int seed = 1; seed <= std::max(1, qEnvironmentVariableIntValue("ZRK_SEEDS")); ++seed)
            QTest::addRow("seed %d", seed) << seed;
    }
    void keepsWhatIsTyped()
    {
        QFETCH(int, seed);
        const int patient = PatientOfTest();
        Visitor user("anna", patient);
        QRandomGenerator random(seed);
        typed_ = pasted_ = 0;
        stored_.clear();
        for (TZVdaModule *const module : user.Modules()) {
            const ModuleMenu *const menus = module->GetMainMenu(user.container->GetKind());
            const auto entries = [&] { return menus ? Visitor::Entries(menus->mnuCreate) + Visitor::Entries(menus->mnuVisa) : QList<QPointer<QAction>>(); };
            for (int i = 0; i < entries().size(); ++i)
                if (const QPointer<QAction> entry = entries()[i]; entry && entry->isEnabled() && entry->isVisible() && !entry->isSeparator())
                    Wander(user, ModuleIDToName(module->GetModuleID()) + ' ' + entry->text(), [&]() -> QWidget * {
                        if (const QPointer<QAction> again = entries().value(i))
                            user.Choose(again);
                        return user.Frames().value(0);
                    }, random);
            if (QPointer<TfrmSettings> settings; !patient && module->GetModuleFlags() & mfSettings) {
                Wander(user, ModuleIDToName(module->GetModuleID()) + " settings", [&]() -> QWidget * {
                    delete settings;
                    settings = new TfrmSettings;
                    settings->AddModulePages({module});
                    settings->show();
                    return settings;
                }, random);
                delete settings;
            }
        }
        QVERIFY2(user.faults.isEmpty(), qPrintable('\n' + user.faults.join('\n')));
        QVERIFY2(pasted_ > 10, qPrintable(QString::number(pasted_)));
        QVERIFY2(typed_ > 400 && stored_.size() >= (patient ? 6 : 2), qPrintable(QString("%1 typed, stored: ").arg(typed_) + stored_.values().join(", ")));
    }
};

TEST_CLASS(TestEveryField)
#include "everyfield.moc"
