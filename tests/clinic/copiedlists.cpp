#include "allmodules.h"
#include "core/base/resources.h"
#include "core/facade/journalexport.h"
#include "core/session/ask.h"
#include "frames/listframe.h"
#include "framework/module.h"
#include "server/loader.h"
#include "tests/support/run/run.h"
#include "tests/support/sentcasebook.h"
#include "tests/support/window/mainwindow.h"

class TestCopiedLists : public QObject {
    Q_OBJECT

    // How many rows each list of a module has that belong to this casebook.
    static QMap<QString, int> Listed(MainWindow &client, int caseBook)
    {
        QMap<QString, int> counts;
        client.Open(QString("Journal:%1:530#").arg(caseBook));
        TZVFramesetContainer &container = *client->GetActiveContainer();
        container.CloseAllPages();
        for (TZVdaModule *const module : container.GetDataModules()) {
            const ModuleMenu *const menus = IsCaseBookModule(module->GetModuleID()) ? module->GetMainMenu(container.GetKind()) : nullptr;
            if (!menus || !module->TakesPart())
                continue;
            container.ExecuteCommand(OpenFrameText(module->GetModuleID(), mcOverView, vsNone));
            QApplication::processEvents();
            if (auto *const frame = qobject_cast<ListFrame *>(container.GetActiveFrame())) {
                frame->TreeList->FullExpand();
                int &count = counts[ModuleIDToName(module->GetModuleID())];
                for (int i = 0; i < frame->TreeList->GetRowCount(); ++i)
                    count += frame->TreeList->GetRow(i)->GetRowKind() != rkGroup && frame->TreeList->GetRow(i)->GetEnabled();
            }
            container.CloseAllPages();
        }
        return counts;
    }

private slots:
    void initTestCase() { RegisterModules(); }

    // A list that is grouped by a register of the clinic must not leave out what came from another.
    void whatAnotherClinicCallsOtherwiseIsListed()
    {
        MainWindow client;
        const Answers answers;
        const DateTime now = Now();
        LoadFiles(client.clinic.server, client.clinic.store, {ResourceFile("sample/30-history.json")});
        SetNow(now);
        const QMap<QString, int> sent = Listed(client, 7);
        QString modules;
        for (int module = 1; module < 100; ++module)
            modules += QString("<i>%1</i>").arg(module);
        const int message = Ask(&IJournalExport::SendCaseBook, CaseBookID(7), PatientID(530), modules, AddressID(5), -1, UnitID(3), QString(), true);
        const QString copy = SentCaseBook(client.clinic, message);
        client.clinic.Run("UPDATE StoreName SET Store = 'there'");
        client.clinic.Run("UPDATE Term SET TermName = 'Other ' || TermName");
        client.clinic.Run("UPDATE DataRow SET Deleted = 1 WHERE PatientID = 530 AND JournalTypeID = 9");
        Ask(&IJournalExport::ImportCasebook, copy, UnitID(3), CaseBookID(9), PatientID(530), QString("BVC Norr"), 0);
        QVERIFY(std::ranges::count_if(sent, [](int count) { return count > 0; }) > 15);
        QCOMPARE(Listed(client, 9), sent);
    }
};

TEST_CLASS(TestCopiedLists)
#include "copiedlists.moc"
