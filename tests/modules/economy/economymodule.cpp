#include "controls/lists/minigrids.h"
#include "core/base/dates.h"
#include "frames/patientstyles.h"
#include "framework/macrocommand.h"
#include "framework/miniframe.h"
#include "modules/economy/module/pendingarticles.h"
#include "modules/economy/settings/economy_settings.h"
#include "tests/modules/economy/registerdesk.h"
#include "tests/support/run/run.h"

namespace {
QStringList Entries(const QMenu *menu)
{
    QStringList entries;
    for (const QAction *const action : menu->actions())
        if (action->isVisible())
            entries << action->text() + (action->menu() && action->text() != "Economy" ? ": " + Entries(action->menu()).join(", ") : QString());
    return entries;
}
}

class TestEconomyModule : public QObject {
    Q_OBJECT

private slots:
    void theMenusOfferTheUsersRegisters_data()
    {
        QTest::addColumn<QString>("user");
        QTest::addColumn<QStringList>("entries");
        QTest::newRow("one") << "siv" << QStringList{"Economy", "Cash register"};
        QTest::newRow("two") << "anna" << QStringList{"Economy", "Cash register: Kassa 1 (Kassan), Kassa 2 (Kassan)"};
        QTest::newRow("agreements") << "karin" << QStringList{"Economy",
                                                              "Claim/Reimbursement: Claim basis in progress, Claim list, Claim basis - log",
                                                              "Cash register"};
    }
    void theMenusOfferTheUsersRegisters()
    {
        QFETCH(QString, user);
        RegisterDesk desk(user);
        QTEST(Entries(desk.desk.Show(0, 0).FindModule(miEconomy)->GetMainMenu(ckMyWork)->mnuVisa), "entries");
    }

    void aCasebookSendsItsPatientToTheRegister()
    {
        RegisterDesk anna("anna");
        TZVdaModule &module = *anna.desk.Show(516).FindModule(miEconomy);
        module.GetMainMenu(ckCaseBook);
        QStringList opened;
        module.owner.executeCommand = [&](QObject *, const QString &text) {
            const TZVMacroCommand step(text);
            QCOMPARE(step.journal.GetJournalTypeID(), myWork);
            opened << step.module.param.params.GetValue("EcCashRegID") + '/' + step.module.param.params.GetValue("EcPatientID");
        };
        for (const char *action : {"act0FNewPaymentDefault", "actNewPaymentDyn1", "act0BOpenCashRegDefault"})
            module.findChild<QAction *>(action)->trigger();
        QCOMPARE(opened, QStringList({"1/516", "2/516", "1/"}));
    }

    void thePlannersPatientOpensTheRegister()
    {
        RegisterDesk siv;
        TZVdaModule &module = *siv.desk.Show(0, 0).FindModule(miEconomy);
        QStringList opened;
        module.owner.executeCommand = [&](QObject *, const QString &text) {
            const TZVParamList params = TZVMacroCommand(text).module.param.params;
            opened << params.GetValue("EcCashRegName") + '/' + params.GetValue("EcPatientID");
        };
        const Answers told;
        for (const char *change : {"UPDATE EcCashReg SET Name = 'Kassa A' WHERE EcCashRegID = 1", "DELETE FROM EcCashRegUser"}) {
            siv.desk.clinic.Run(change);
            siv.desk.active->ExecuteCommand("miEconomy;mcOverView;-1:ModuleOrigin|116:PatientID|516");
        }
        QCOMPARE(opened, QStringList{"Kassa A/516"});
        QCOMPARE(told.texts, QStringList{"No cash registers available on current unit or to current user"});
    }

    void miniAndOverviewShowThePatientsStatus()
    {
        RegisterDesk anna("anna");
        anna.desk.clinic.Run("INSERT INTO PatientPayingParty (PatientID, AddressID, RelativeID) VALUES (516, 21, 6)");
        TZVdaModule &module = *anna.desk.Show(516).FindModule(miEconomy);
        const std::unique_ptr<QWidget> mini(module.CreateModuleFrame(nullptr, TZVOpenModuleCommand(miEconomy, mcMini)));
        mini->resize(300, 100);
        static_cast<TZVMiniFrame &>(*mini).LoadData();
        auto &grid = *mini->findChild<TZVMiniStringGrid *>();
        QCOMPARE(grid.GetColCount(), 2);
        QCOMPARE(QStringList({grid.GetText(0, 0), grid.GetText(1, 0), grid.GetText(0, 1), grid.GetText(1, 1)}),
                 QStringList({"Frikort", "Valid to: " + DateToDisplayString(false, QDate(2024, 12, 31)), "Personalrabatt", "Valid to: Not limited"}));

        TRichView overview(nullptr, &PatientStyleSheet());
        module.CreateModuleFrame(nullptr, TZVOpenModuleCommand(miEconomy, mcPatientPreView), &overview);
        QVERIFY(overview.toPlainText().simplified().contains("Not limited Optional payer Company: Byggbolaget Relative: Persson, Ulla"));
    }

    void pendingArticlesLeadToTheRegister()
    {
        RegisterDesk siv;
        siv.desk.Show(0, 0);
        auto *const list = siv.desk.Open<TfrmEconomyPendingArticleOverview>(EconomyCommand("PendingArticle"));
        QCOMPARE(siv.Texts("TreeList", 2), QStringList({"", "1", "2"}));
        QString opened;
        list->owner.executeCommand = [&](QObject *, const QString &text) { opened += TZVMacroCommand(text).module.param.params.GetValue("EcPatientID"); };
        for (const int row : {0, 1}) {
            list->TreeList->SetSelectedRow(row);
            QVERIFY(Trigger(*list, "btnGotoCashRegister"));
        }
        QCOMPARE(opened, "515");
        QCOMPARE(list->windowTitle(), "Patients having pending articles (Kassan/Kassa 1)");
    }

    void anIncompleteExportFileIsNotStored()
    {
        RegisterDesk siv;
        siv.desk.Show(0, 0);
        Answers answers;
        siv.desk.active->ExecuteCommand("miEconomy;mcNew;-1:");
        siv.desk.active->ExecuteCommand("miEconomy;mcNew;-1:TRSUMMATIONID|10000:ECFILEEXPORTID|1:ECFILEEXPORTDESCR|Fil:MSG|ready");
        QCOMPARE(answers.texts.size(), 1);
        QVERIFY(answers.texts[0].startsWith("Wrong or incomplete parameters.\r\n\r\nTrSummationID = 10000") && answers.texts[0].endsWith("exists = 0"));
        QCOMPARE(siv.Count("TrFileExportLog"), 0);
    }

    void whatIsNotShownIsNotMandatory()
    {
        RegisterDesk siv;
        for (const char *setting : {"CareLiableIsMandatory", "ZRKUnitIsMandatory", "ResetAndPopZRKUnit"})
            siv.Set(setting);
        siv.Set("DiagnosisRequiredLevel", "2");
        const IXMLEcModuleCommonSettings stored = LoadEcModuleCommonSettings(1), unknown = LoadEcModuleCommonSettings(99);
        QVERIFY(stored.CareLiableIsMandatory() && !stored.ZRKUnitIsMandatory() && !stored.ResetAndPopZRKUnit() && !stored.DiagnosisRequiredLevel());
        QVERIFY(!stored.ShowSearcCodeInArticleList() && unknown.ShowSearcCodeInArticleList() && unknown.ShowFeeInArticleList());
        QCOMPARE(unknown.ApplicationType() + unknown.EcUnitCaption(), "STANDARDCash register unit");
        siv.Set("ShowLiable", "<");
        QVERIFY_THROWS_EXCEPTION(Error, LoadEcModuleCommonSettings(1));
    }

    void eachModuleKeepsItsOwnSettings()
    {
        RegisterDesk siv;
        siv.desk.clinic.Run("INSERT INTO EcCashRegUser (EcCashRegID, UserID) VALUES (3, 15)");
        TZVEconomySettingsFrame page;
        page.parameters = "-1:ReqAdminLevel|2:EcModuleID|2";
        page.LoadSettings();
        QVERIFY(Trigger(page, "chkNoPrintOutAsDefault") && Type(page, "cmbEcModule", "Kassan") && Type(page, "cmbOpenPatientDialogueOnReset", "No"));
        page.ShowPage(1);
        QVERIFY(!Trigger(page, "chkConfigureMode"));
        page.SaveSettings();
        const TZVEconomySettings first = TZVEconomySettings::Load(1), second = TZVEconomySettings::Load(2);
        QVERIFY(!first.noPrintOutAsDefault && second.noPrintOutAsDefault);
        QCOMPARE(std::pair(first.openPatientDialogueOnReset, second.openPatientDialogueOnReset), std::pair(2, 0));
    }
};

TEST_CLASS(TestEconomyModule)
#include "economymodule.moc"
