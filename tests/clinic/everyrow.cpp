#include "controls/richtext/richpreview.h"
#include "frames/listframe.h"
#include "modules/cases_groups/groups/groups_data.h"
#include "modules/economy/claims/claimhelpers.h"
#include "modules/economy/module/economy_data.h"
#include "modules/national_billing/bills/economydk_utils.h"
#include "tests/clinic/visitor.h"
#include "tests/support/clinic/cashier.h"

// The lists of all modules open what stands in their last row; from "My work" it can open in the casebook of a patient.
class TestEveryRow : public QObject {
    Q_OBJECT

    static bool ChooseLastRow(const TZVFrame &frame)
    {
        bool hasRows = false;
        for (TZVTreeList *const list : frame.findChildren<TZVTreeList *>()) {
            list->FullExpand();
            int last = list->GetRowCount() - 1;
            while (last > 0 && list->GetRow(last)->GetRowKind() == rkGroup)
                --last;
            list->SetSelectedRow(last);
            hasRows = hasRows || last >= 0;
        }
        QApplication::processEvents();
        return hasRows;
    }

    static bool ShowsPreview(ListFrame &frame)
    {
        frame.ZVPreViewSlide1->PreViewButton->SetMiniMized(false);
        QApplication::processEvents();
        const auto *const preview = frame.findChild<TfrmPreViewRich *>();
        const TZVTreeListRow *const row = frame.TreeList->GetFocusedRow();
        return !preview || !preview->isVisibleTo(&frame) || !row || row->GetRowKind() == rkGroup || !preview->RichView1->toPlainText().trimmed().isEmpty();
    }

    // A refusal will do, silence will not.
    static void OpenLastRow(Visitor &user, const QPointer<QAction> &entry, const QString &what)
    {
        QStringList buttons{"btnView", "btnEdit"};
        while (entry && !buttons.isEmpty())
            user.Try(what, [&] {
                user.Choose(entry);
                TZVFrame *const frame = user.Frames().value(0);
                if (!frame || !ChooseLastRow(*frame))
                    return buttons.clear();
                if (auto *const list = qobject_cast<ListFrame *>(frame); list && !ShowsPreview(*list))
                    user.faults << what + ": an empty preview";
                const int asked = user.asked;
                const auto isAnswered = [&] { return user.asked != asked || user.Frames().size() > 1; };
                while (!buttons.isEmpty()) {
                    user.doing = what + ' ' + buttons.first();
                    if (!Trigger(*frame, buttons.takeFirst().toLatin1()))
                        continue;
                    for (int round = 0; round < 20 && !isAnswered(); ++round)
                        QApplication::processEvents();
                    if (!isAnswered())
                        user.faults << user.doing + ": nothing opens";
                    return;
                }
            });
    }

private slots:
    void initTestCase() { RegisterModules(); }

    void opens_data()
    {
        QTest::addColumn<QString>("login");
        QTest::addColumn<int>("patient");
        for (const int patient : {0, patientWithHistory, patientOfChildCare, 516, 517, 4711})
            QTest::addRow("anna %d", patient) << "anna" << patient;
        for (const int patient : {0, patientWithHistory})
            QTest::addRow("olof %d", patient) << "olof" << patient;
    }
    void opens()
    {
        QFETCH(QString, login);
        QFETCH(int, patient);
        Visitor user(login, patient);
        Cashier(user.clinic, "siv", 1).Summation();
        user.CloseAll();
        for (TZVdaModule *const module : user.Modules())
            if (const ModuleMenu *const menus = module->GetMainMenu(user.container->GetKind()))
                for (const QPointer<QAction> &entry : Visitor::Entries(menus->mnuVisa))
                    if (entry)
                        OpenLastRow(user, entry, ModuleIDToName(module->GetModuleID()) + ' ' + entry->text());
        QVERIFY2(user.faults.isEmpty(), qPrintable('\n' + user.faults.join('\n')));
        QVERIFY(user.opened > 0);
    }

    // What no list of the sample clinic shows
    void others()
    {
        Visitor user("anna", 0);
        const Cashier siv(user.clinic, "siv", 1);
        siv.ec->SaveExportFile(siv.ticket, 1, siv.Summation(), "Bokföring", "1;2");
        const QString article = "Module|Articles:" + ArticleKeyText({2101, "000", "SPC", "58"});
        user.CloseAll();
        for (const QString &command : {
                 presenceCommand.Text(miGroups, mcNew, vsNew, 1),
                 EconomyCommand("ExportFileView", {{"TrFileExportLogID", "10000"}}, mcOverView, vsView),
                 EconomyCommand("SessionReport", {{"EcModuleID", "1"}, {"EcCashRegID", "1"}, {"SessionID", "1"}}, mcOverView, vsView),
                 BuildClaimViewCommand(1, 1),
                 OpenFrameText(miEconomyDk, mcView, vsView, DataRowID(-1), article),
                 OpenFrameText(miEconomyDk, mcEdit, vsEdit, DataRowID(-1), article),
                 OpenFrameText(miEconomyDk, mcView, vsView, DataRowID(1), "Module|Invoices"),
                 OpenFrameText(miEconomyDk, mcView, vsView, DataRowID(1), "Module|CollectiveBills"),
                 OpenFrameText(miReport, mcEdit, vsEdit, DataRowID(-1), "DllID|{5E0C1F4A-7C0B-4B0E-9B53-1D5B2C9A2401}"),
             })
            if (const int asked = user.asked; !user.Try(command, [&] { user.container->ExecuteCommand(command); }) || user.asked != asked)
                user.faults << command + ": no page opens";
        QVERIFY2(user.faults.isEmpty(), qPrintable('\n' + user.faults.join('\n')));
    }
};

TEST_CLASS(TestEveryRow)
#include "everyrow.moc"
