#include "core/facade/getpatient.h"
#include "tests/support/clinic/sampleclinic.h"
#include "tests/support/run/run.h"

namespace {
// Twenty fields with those that all records have.
constexpr TableColumn columns[] = {Text("Text", 40)};
constexpr RecordClass finding{29, "Finding", "", erDiagnosisCanceled, columns};
}

class BenchServer : public QObject {
    Q_OBJECT

    std::unique_ptr<SampleClinic> clinic_;
    Ticket anna_;

private slots:
    void initTestCase()
    {
        clinic_ = std::make_unique<SampleClinic>([](Server &server) { server.Add(finding); });
        anna_ = clinic_->Open();
        Call call(clinic_->store, anna_, 2, Call::Write);
        DataRows records(call);
        Recordset rows = records.New(finding, PatientID(514), CaseBookID(7), UnitID(3));
        for (int i = 0; i < 10000; ++i) {
            if (i)
                rows.Append();
            rows.Set("PatientID", 514);
            rows.Set("JournalTypeID", 7);
            rows.Set("UnitID", 3);
            rows.Set("Text", QString("Text %1 of many").arg(i));
            rows.Set("DataDate", DateTime(40000 + i * 7919 % 10000 + 0.5));
            rows.Post();
        }
        records.Save(finding, rows);
        call.Commit();
        clinic_->store.Begin(true);
        for (int i = 0; i < 300000; ++i) {
            const QString number = QString("19%1T%2").arg(i / 1000, 6, 10, QChar('0')).arg(i % 1000, 3, 10, QChar('0'));
            clinic_->store.Insert("Patient", {{"PatientID", 100000 + i}, {"Name", QString("Name%1, Given").arg(i * 7919 % 300000)},
                                              {"CodeNumber", number}, {"CodeNumberKey", number}});
        }
        clinic_->store.Commit();
    }

    void listTenThousandRecords()
    {
        QBENCHMARK {
            Call call(clinic_->store, anna_, 2);
            QCOMPARE(DataRows(call).List(finding, PatientID(514), CaseBookID(7)).RecordCount(), 10000);
        }
    }

    // Each is a call of its own, and stays when the power fails.
    void saveAThousandVersions()
    {
        Recordset rows;
        {
            Call call(clinic_->store, anna_, 2, Call::Write);
            DataRows records(call);
            const DataRowID id = records.Save(finding, records.New(finding, PatientID(4711), CaseBookID(7), UnitID(3)));
            rows = records.Get(finding, id);
            call.Commit();
        }
        QBENCHMARK {
            for (int i = 0; i < 1000; ++i) {
                rows.Edit();
                rows.Set("Text", QString::number(i));
                rows.Post();
                Call call(clinic_->store, anna_, 2, Call::Write);
                DataRows(call).Save(finding, rows);
                call.Commit();
                const int version = rows.Int("Version") + 1;
                rows.Edit();
                rows.Set("Version", version);
                rows.Post();
            }
        }
    }

    void findOneOf300000Patients()
    {
        const auto patients = CoGetPatient::CreateRemote("localhost");
        QBENCHMARK { QCOMPARE(patients->FindPatientByCodeNumber(anna_, "19000077-T123").Int("PatientID"), 177123); }
    }

    // At most 200 ms, also when a third of them fit.
    void searchNamesOf300000Patients()
    {
        const auto patients = CoGetPatient::CreateRemote("localhost");
        QBENCHMARK { QCOMPARE(patients->SearchPatients(anna_, "name1", EmptyDate, 50).RecordCount(), 50); }
    }

    void cleanupTestCase() { clinic_.reset(); }
};

TEST_CLASS(BenchServer)
#include "server.moc"
