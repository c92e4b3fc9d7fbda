#include "controls/fields/monthcalendar.h"
#include "controls/slidepanel.h"
#include "frames/listframe.h"
#include "tests/clinic/visitor.h"
#include "tests/support/print/testprinter.h"
#include "tests/support/refusals.h"

// A choice in the panel of a list is kept from yesterday or from another patient, and the panel is mostly closed: whoever is not listed "has no
// appointment". So each is told above the list. They are tried from the program's own list of modules: a new one cannot be forgotten here.
class TestToldChoices : public QObject {
    Q_OBJECT

    const QSet<QString> inTitle{"cmbWaitinglist", "cboSchoolYear", "cboSchool"};

    static QString Told(const TZVFrame &frame)
    {
        const auto *const line = frame.findChild<QLabel *>("lblSelection");
        return line->isHidden() ? QString() : line->text();
    }

    // Radio buttons that choose more than an order or a look
    static bool HidesRows(const QRadioButton &button)
    {
        return QStringList{"rdoGirls", "rdoBoys", "rdoHidePublic", "rdoHidePrivate", "rdoSelTimeType", "rdoSelectUnit", "rdoSelectUser", "rdoSignV", "rdoStatusV",
                           "rdoViewSent", "RadioButtonPeriod"}.contains(button.objectName());
    }

    // Answers what was chosen; nothing when the field has no other choice, or hides no rows.
    static QString Choose(QWidget *field)
    {
        if (auto *const box = qobject_cast<QComboBox *>(field)) {
            const int before = box->currentIndex();
            box->setCurrentIndex(box->count() - 1);
            emit box->activated(box->currentIndex());
            return box->count() < 2 || box->currentIndex() == before ? QString() : box->currentText();
        }
        if (auto *const date = qobject_cast<TZVDropDownMonthCalendar *>(field)) {
            date->SetDate(Today().AddDays(-3));
            return date->text();
        }
        if (auto *const list = qobject_cast<QListWidget *>(field); list && list->count()) {
            QListWidgetItem *const line = list->item(list->count() - 1);
            const bool hasTicks = line->data(Qt::CheckStateRole).isValid(), isChosen = hasTicks ? line->checkState() == Qt::Checked : line->isSelected();
            hasTicks ? line->setCheckState(Qt::Checked) : line->setSelected(true);
            return isChosen ? QString() : line->text();
        }
        if (auto *const line = qobject_cast<QLineEdit *>(field); line && !line->isReadOnly() && !line->parent()->inherits("QComboBox")
                                                                 && !line->parent()->inherits("QAbstractSpinBox")) {
            line->setText("12");
            return line->text();
        }
        auto *const button = qobject_cast<QAbstractButton *>(field);
        const auto *const radio = qobject_cast<QRadioButton *>(field);
        if (!button || button->isChecked() || !(radio || qobject_cast<QCheckBox *>(field)))
            return {};
        button->click();
        return radio && !HidesRows(*radio) ? QString() : button->text().remove('&');
    }

    static void Update(const QWidget &panel)
    {
        for (QPushButton *const button : panel.findChildren<QPushButton *>())
            if (button->text().remove('&') == "Update")
                button->click();
    }

    // The rows of before, or none, would pass for what there is.
    static bool TellsWhenUnread(TZVSlideFrame &frame)
    {
        for (const QListWidget *const templates : frame.findChildren<QListWidget *>())      // a table reads nothing without one
            if (templates->count())
                templates->item(0)->setCheckState(Qt::Checked);
        const BrokenLine line(1);
        Update(*frame.ZVSlidePanel);
        guarded(nullptr, [&] { frame.Refresh(); });
        return !line.HasBroken() || Told(frame) == "This could not be read.";
    }

    void TryAll(TZVSlideFrame &frame, QStringList &untold) const
    {
        const QSet<QString> hideNothing{"cbxPrints", "CheckLapaSort", "cbxGroup", frame.inherits("TfrmEconomyDkPatientBills") ? "cbxAgreement" : "",
                                        "CheckBoxFilter", "cbDate", "cbTextFilter", "cbModuleFilter",       // their fields do
                                        "GroupChkListBox", "chkGrpTemplates",       // the headings in the table
                                        "cmbColMode", "cmbPrintOuts", frame.inherits("TfrmStatusTable") ? "cmbView" : ""};
        const QSet<QString> showMore{"chkbxShowAll", "chkShowProcessed", "chkShowRejected", "chkShowCalled", "CheckBoxShowDeleted", "chkShowDone", "chkShowSend",
                                     "chkShowNoValue", "cbDeleted"};
        const QWidget &panel = *frame.ZVSlidePanel->SlideScrollBox->widget();
        QSet<QWidget *> tried;
        const auto next = [&]() -> QWidget * {          // one choice can bring others
            for (QWidget *const field : panel.findChildren<QWidget *>())
                if (field->isVisibleTo(&panel) && field->isEnabledTo(&panel) && !tried.contains(field))
                    return field;
            return nullptr;
        };
        while (QWidget *const field = next()) {
            tried << field;
            const QString text = Choose(field);
            if (text.isEmpty() || hideNothing.contains(field->objectName()))
                continue;
            Update(panel);
            if (!Told(frame).contains(text))
                frame.Refresh();
            const QString told = inTitle.contains(field->objectName()) ? frame.windowTitle() + Told(frame) : Told(frame);
            if (told.contains(text) == showMore.contains(field->objectName()))
                untold << QString("%1 %2: \"%3\" in \"%4\"").arg(frame.metaObject()->className(), field->objectName(), text, Told(frame));
            if (auto *const box = qobject_cast<QComboBox *>(field)) {
                box->setCurrentIndex(0);
                emit box->activated(0);
            }
        }
    }

    static QString Printed(Visitor &user, TZVFrame &frame)
    {
        TestPrinter printer;
        printer.askUser = true;
        user.takes = Visitor::FirstRow;
        guarded(nullptr, [&] { frame.Print(); });
        user.takes = Visitor::Nothing;
        return printer.words;
    }

    // Each page that opens from a menu, in "My work" and in two casebooks
    static void VisitAll(const std::function<void(Visitor &user, TZVSlideFrame &frame, const QString &name)> &look)
    {
        QSet<QString> seen;
        for (const int patient : {0, patientWithHistory, patientOfChildCare}) {
            Visitor user("anna", patient);
            const auto lookOnce = [&](TZVFrame &shown) {
                auto *const frame = qobject_cast<TZVSlideFrame *>(&shown);
                const QString name = QString(shown.metaObject()->className()) + (patient ? " of a patient" : "");
                if (!frame || frame->ZVSlidePanel->isHidden() || seen.contains(name))
                    return;
                seen << name;
                look(user, *frame, name);
            };
            for (TZVdaModule *const module : user.Modules())
                if (const ModuleMenu *const menus = module->GetMainMenu(user.container->GetKind()))
                    for (const QPointer<QAction> &action : Visitor::Entries(menus->mnuVisa))
                        if (action && action->isEnabled() && action->isVisible() && !action->isSeparator())
                            user.Try(action->text(), [&] { user.Choose(action); }, lookOnce);
            user.Try("Casebook entries", [&] { user.container->ExecuteCommand("miJournal;mcCustom1;"); }, lookOnce);
        }
    }

private slots:
    void initTestCase() { RegisterModules(); }

    void standAboveTheirList()
    {
        // The appointment book names above its columns whom it shows. The panel of the cash register, and of the reports made there, only chooses columns; a
        // filter stands beside the payments. Graphs, classes that are edited and the address book have their choices in sight, and no panel to close.
        const QSet<QString> noLists{"TfrmplannerOverView", "TfrmeconomyOverView"};
        QStringList untold, unread, proposed;
        int count = 0;
        VisitAll([&](Visitor &, TZVSlideFrame &frame, const QString &name) {
            if (noLists.contains(frame.metaObject()->className()))
                return;
            ++count;
            if (!Told(frame).isEmpty())
                proposed << name + ": " + Told(frame);
            TryAll(frame, untold);
            if (!TellsWhenUnread(frame))
                unread << name;
        });
        QVERIFY2(unread.isEmpty(), qPrintable(unread.join('\n')));
        QVERIFY2(untold.isEmpty(), qPrintable(untold.join('\n')));
        // What stands there always is overlooked, but for whose records they are, for tables that are still empty, and for values that begin a year ago: what
        // was measured before would pass for never measured.
        QCOMPARE(proposed.join('\n'), "TfrmSickLeaveLvOverViewUser: Show mine\nTfrmDocWatchOverView: Responsible for tracking: Anna Berg\n"
                                      "TfrmStatusTable of a patient: Templates: -; From: 2023-06-15\n"
                                      "TfrmTimeSerieOverView of a patient: Templates: -; From: 2023-06-15");
        QVERIFY2(count > 60, qPrintable(QString::number(count)));
    }

    // Who gets the paper does not see the panel: he would believe that there is nothing else, or nothing newer.
    void standOnPaper()
    {
        const QSet<QString> printAll{"TfrmCaseMyWorkOverView", "TfrmDictateOverView", "TfrmDocumentOverView", "TfrmplannerPatientOverview",
                                     "TfrmplannerWaitingList", "TfrmStatusOverView", "TfrmToDoOverView"};
        QStringList wrong;
        int narrowed = 0;
        VisitAll([&](Visitor &user, TZVSlideFrame &frame, const QString &name) {
            const QWidget &panel = *frame.ZVSlidePanel->SlideScrollBox->widget();
            for (const QListWidget *const templates : frame.findChildren<QListWidget *>())      // a table is empty without one
                if (templates->count() && templates->item(0)->data(Qt::CheckStateRole).isValid())
                    templates->item(0)->setCheckState(Qt::Checked);
            const auto choose = [&](bool ofTitle) {
                for (QWidget *const field : panel.findChildren<QWidget *>())
                    if (field->isVisibleTo(&panel) && field->isEnabledTo(&panel) && inTitle.contains(field->objectName()) == ofTitle)
                        Choose(field);
                Update(panel);
            };
            choose(true);
            const QString all = frame.CanPrint() ? Printed(user, frame) : QString();
            if (all.isEmpty())
                return;
            choose(false);
            frame.Refresh();
            const QString told = Told(frame), printed = Printed(user, frame);
            if (told.isEmpty())
                return;
            ++narrowed;
            const auto isPrinted = [&](const QString &choice) { return printed.contains(choice) == (choice != "Changes since last pupil import"); };
            if (printAll.contains(frame.metaObject()->className()) ? printed != all : !std::ranges::all_of(told.split("; "), isPrinted))
                wrong << QString("%1: \"%2\" in \"%3\"").arg(name, told, printed);
        });
        QVERIFY2(wrong.isEmpty(), qPrintable(wrong.join('\n')));
        QVERIFY2(narrowed > 20, qPrintable(QString::number(narrowed)));
    }
};

TEST_CLASS(TestToldChoices)
#include "toldchoices.moc"
