#include "core/facade/drfacade.h"
#include "tests/support/clinic/sampleclinic.h"
#include "tests/support/run/run.h"

namespace {
const QString skeletonClass = "{FB2CF37D-31F2-42D0-8963-94E0F3C546B7}";

Recordset NewSkeleton(IDRFacade &facade, const Ticket &ticket, const QString &name)
{
    Recordset rows = facade.NewDataRow(ticket, PatientID(514), CaseBookID(7), UnitID(3));
    rows.Edit();
    rows.Set("Name", name);
    rows.Post();
    return rows;
}

// This test program once more, in the part of "work", on the store of that name. What it prints arrives at stdout.
class Other : public QProcess {
public:
    Other(const QString &work, const QString &store)
    {
        QProcessEnvironment environment = QProcessEnvironment::systemEnvironment();
        environment.insert("ZRK_TEST_WORK", work);
        environment.insert("ZRK_TEST_NAME", store);
        setProcessEnvironment(environment);
        start(QCoreApplication::applicationFilePath(), {"twoprograms", "theOtherProgram"});
    }
    ~Other() override { waitForFinished(); }
    QString WaitFor(const QByteArray &beginning)
    {
        while (canReadLine() || waitForReadyRead(20000))
            while (canReadLine())
                if (const QByteArray line = readLine(); line.startsWith(beginning))
                    return line.mid(beginning.size()).trimmed();
        return {};
    }
};

void Say(const QString &text)
{
    printf("\n%s\n", qPrintable(text));
    fflush(stdout);
}
}

class TestTwoPrograms : public QObject {
    Q_OBJECT

private slots:
    void theOtherProgram()
    {
        const QString work = qEnvironmentVariable("ZRK_TEST_WORK"), name = qEnvironmentVariable("ZRK_TEST_NAME");
        if (work.isEmpty())
            return;
        SetNow(DateTime(QDate(2024, 6, 15), QTime(8, 6)));      // or it would end the clinic's sessions
        Server server;
        server.Use("localhost", OpenTestStore(name, server.Tables()));
        if (work == "start")
            return Say("opened");
        const Ticket ticket = OpenSession(server.StoreOf("localhost"), UserID(14), UnitID(3));
        const auto facade = CreateDataRowFacade(skeletonClass, "localhost");
        if (work == "save")
            for (int i = 0;; ++i)
                Say(QString("saved %1").arg(facade->SaveDataRows(ticket, NewSkeleton(*facade, ticket, QString::number(i))).value));
        const DataRowID id(work.toInt());
        Recordset rows = facade->GetDataRow(ticket, id);
        rows.Edit();
        rows.Set("Name", "From the other program");
        rows.Post();
        facade->SaveDataRows(ticket, rows);
        Say("changed");
    }

    void theSecondToSaveIsRefused()
    {
        SampleClinic clinic;
        const Ticket anna = clinic.Open();
        const auto facade = CreateDataRowFacade(skeletonClass, "localhost");
        const DataRowID id = facade->SaveDataRows(anna, NewSkeleton(*facade, anna, "First"));
        Recordset rows = facade->GetDataRow(anna, id);
        Other other(QString::number(id.value), clinic.copy.Name());
        QVERIFY(!other.WaitFor("changed").isNull());
        rows.Edit();
        rows.Set("Name", "Mine");
        rows.Post();
        QCOMPARE(ErrorOf([&] { facade->SaveDataRows(anna, rows); }), 133);
        QCOMPARE(rows.Text("Name"), "Mine");
        QCOMPARE(facade->GetDataRow(anna, id).Text("Name"), "From the other program");
    }

    void whatWasReportedSavedIsThere()
    {
        SampleClinic clinic;
        const Ticket anna = clinic.Open();
        QString last;
        {
            Other other("save", clinic.copy.Name());
            for (int i = 0; i < 200; ++i)
                last = other.WaitFor("saved ");
            other.kill();
            other.waitForFinished();
            for (QString more; !(more = other.WaitFor("saved ")).isEmpty();)
                last = more;
        }
        QVERIFY(last.toInt() >= 10199);
        Recordset rows = CreateDataRowFacade(skeletonClass, "localhost")->GetDataRows(anna, CaseBookID(7), PatientID(514));
        QVERIFY(rows.Locate("DataRowID", last.toInt()));
        rows.SetSort("DataRowID");
        rows.First();
        for (int i = 0; i < rows.RecordCount(); ++i, rows.Next())
            QCOMPARE(rows.Text("Name"), QString::number(i));
        clinic.store.Begin(false);      // nothing half written either
        QVERIFY(!clinic.store.Value("SELECT 1 FROM DataRow r WHERE NOT EXISTS (SELECT 1 FROM DataRowVersion v WHERE v.DataRowID = r.DataRowID)").isValid());
        QVERIFY(!clinic.store.Value("SELECT 1 FROM DataRow r WHERE r.PatientID = 514 AND r.RecordClass = 0 "
                                    "AND NOT EXISTS (SELECT 1 FROM Skeleton s WHERE s.DataRowID = r.DataRowID)").isValid());
        clinic.store.Rollback();
    }

    void programsStartTogetherOnAnEmptyStore()
    {
        const Server server;
        const StoreCopy empty(server.Tables());
        std::list<Other> programs;
        for (int i = 0; i < 6; ++i)
            programs.emplace_back("start", empty.Name());
        for (Other &program : programs)
            QVERIFY(!program.WaitFor("opened").isNull());
    }
};

TEST_CLASS(TestTwoPrograms)
#include "twoprograms.moc"
