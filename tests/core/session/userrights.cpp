#include "core/session/userrights.h"
#include "tests/core/session/fakeserver.h"
#include "tests/support/run/run.h"

namespace {
struct Server : FakeSessionFacade {
    QList<int> modules, caseBookModules;
    bool fails = false;
    int asked = 0;

    Recordset Rows(const QList<int> &numbers)
    {
        if (fails)
            throw FacadeError(2, "Not connected");
        Recordset rows({{"ModuleID", FieldType::Integer}});
        for (const int number : numbers)
            rows.AddRow({number});
        return rows;
    }
    Recordset GetModuleRights(const Ticket &) override { return Rows(modules); }
    Recordset GetJournalTypeModules(const Ticket &, CaseBookID) override { return ++asked, Rows(caseBookModules); }
};
}

class TestUserRights : public QObject {
    Q_OBJECT

    std::shared_ptr<Server> server_;

private slots:
    void init()
    {
        server_ = std::make_shared<Server>();
        CoSessionFacade::Provide([this](const QString &) { return server_; });
    }
    void cleanup() { CoSessionFacade::Provide({}); }

    void nothingIsAllowedBeforeTheServerAnswered()
    {
        TZVUserRights rights;
        const auto allowed = [&] { return rights.IsModuleAllowed(2) || rights.IsModuleAllowedForCaseBookType(myWork, 2); };
        QVERIFY(!allowed());
        rights.Load("host", Ticket("t"), "");
        QVERIFY(allowed());
        server_->fails = true;
        QVERIFY_THROWS_EXCEPTION(FacadeError, rights.Load("host", Ticket("t"), ""));
        QVERIFY(!allowed());
    }

    void casebookTypesHaveModulesOfTheirOwn()
    {
        TZVUserRights rights;
        server_->modules = {2, 4, 116};
        server_->caseBookModules = {4};
        rights.Load("host", Ticket("t"), "");
        QVERIFY(rights.IsModuleAllowed(2) && !rights.IsModuleAllowed(3));
        QVERIFY(!rights.IsModuleAllowedForCaseBookType(CaseBookID(5), 2));
        QVERIFY(rights.IsModuleAllowedForCaseBookType(CaseBookID(5), 4));
        QVERIFY(rights.IsModuleAllowedForCaseBookType(CaseBookID(5), 116));
        QCOMPARE(server_->asked, 1);
        rights.Load("host", Ticket("t"), "");
        rights.IsModuleAllowedForCaseBookType(CaseBookID(5), 4);
        QCOMPARE(server_->asked, 2);
    }

    void customerIsFoundAtLineStarts()
    {
        TZVUserRights rights;
        rights.Load("host", Ticket("t"), "Note=CustomerID=1\r\nCustomerIDs=2\r\nCustomerID=Vård = 3\r\n");
        QString text;
        QVERIFY(rights.GetInfoValue("CustomerID", text));
        QCOMPARE(text, "Vård = 3");
        QVERIFY(!rights.GetInfoValue("CustomerName", text));
        QCOMPARE(text, "");
    }
};

TEST_CLASS(TestUserRights)
#include "userrights.moc"
