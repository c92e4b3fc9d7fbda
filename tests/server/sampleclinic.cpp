#include "tests/support/clinic/sampleclinic.h"
#include "core/session/codenumber.h"
#include "tests/support/run/run.h"

// What all other tests stand on.
class TestSampleClinic : public QObject {
    Q_OBJECT

private slots:
    void aSessionIsThatOfAClient()
    {
        SampleClinic clinic;
        SampleSession session(clinic, "bo", 4);
        QVERIFY(FrameData() == &session);
        QCOMPARE(session.user.name + session.unitName, "Bo StrandSödra enheten");
        QVERIFY(session.rights.IsModuleAllowed(1));
        TZVParty party;
        session.Open(party, 516, 9);
        QCOMPARE(party.GetPatient().surname, "Persson");
        QCOMPARE(party.accessLevel, 1);
        QCOMPARE(party.GetDate(), DateTime(QDate(2024, 6, 15)));
    }

    void recordsAreAddedAndRead()
    {
        SampleClinic clinic;
        const DataRowID id = clinic.Add(0, {{"Name", "A note"}, {"SignedBy", 12}}, 514, 9);
        QCOMPARE(clinic.Load(0, id).Text("Name"), "A note");
        QCOMPARE(clinic.Load(0, id).Date("SignedDate"), Now());
        QCOMPARE(clinic.Value("SELECT PatientID FROM DataRow WHERE DataRowID = ?", {id}).toInt(), 514);
    }

    void theSettingsNameCodeSystemsThatAreThere()
    {
        SampleClinic clinic;
        Call call(clinic.store, clinic.Open(), 0);
        const QHash<QString, QString> setting = SystemSetting(call.store, "Server");
        const auto code = [&](const char *kind, int owner, const char *key) {
            return call.store.Value("SELECT Code FROM Code WHERE OwnerKind = ? AND OwnerID = ? AND TermID = ?", {kind, owner, setting[key].toInt()}).toString();
        };
        QCOMPARE(code("U", 12, "PrescriberCodeID"), "9000012");
        QCOMPARE(code("N", 3, "WorkPlaceCodeID"), "900003");
    }

    void codeNumbersOfTheSampleFollowItsRules()
    {
        SampleClinic clinic;
        SampleSession session(clinic);
        clinic.store.Begin(false);
        Recordset patients = clinic.store.Read("SELECT Name, CodeNumber, Sex, BirthDate FROM Patient WHERE CodeNumberType = 'C'");
        clinic.store.Rollback();
        QVERIFY(patients.RecordCount() > 120);
        for (patients.First(); !patients.Eof(); patients.Next()) {
            TCodeNumberHandler number;
            QVERIFY2(number.SetCodeNumber(patients.Text("CodeNumber")), qPrintable(patients.Text("Name")));
            QCOMPARE(number.GetCodeNumber(), patients.Text("CodeNumber"));
        }
        QCOMPARE(FormatCodeNumber("20130512T011", "C", EmptyDate), "20130512-T011");
    }
};

TEST_CLASS(TestSampleClinic)
#include "sampleclinic.moc"
