#include "core/base/moduleid.h"
#include "core/facade/dictate.h"
#include "core/facade/drfacade.h"
#include "core/facade/journalexport.h"
#include "tests/support/clinic/operations.h"
#include "tests/support/run/run.h"
#include "tests/support/sentcasebook.h"

namespace {
using D = IDictate;

Operations Dictations()
{
    Operations all;
    all.Add<D>(miDictate, &D::GetPatientDictations, &D::GetUnitDictations, &D::SaveDictation, &D::NewAudio, &D::GetAudio, &D::GetTemplates,
               &D::GetTemplateTerms, &D::CountDictations, &D::GetJournalTypes, &D::GetDictationCounts);
    all.AddDataRows(miDictate, D::classID);
    return all;
}

std::shared_ptr<D> Dictate() { return CoDictate::CreateRemote("localhost"); }
std::shared_ptr<IDRFacade> Rows() { return CreateDataRowFacade(D::classID, "localhost"); }

QByteArray SoundOf(const Ticket &ticket, const Recordset &row)
{
    return Dictate()->GetAudio(ticket, row.Get<DataRowID>("DataRowID"), row.Int("RecordingID")).Bytes("Audio");
}
}

class TestDictationServer : public QObject {
    Q_OBJECT

private slots:
    void rights()
    {
        QCOMPARE(UnguardedOperations(Dictations), "");
        QCOMPARE(LeakingOperations(Dictations, [](SampleClinic &clinic) { return AddHiddenRecords(clinic, {rcDictation}, {{"Status", "P"}}); }), "");
    }

    void eachVersionKeepsItsSoundAndNobodyGetsAnothers()
    {
        SampleClinic clinic;
        const Ticket anna = clinic.Open();
        const DataRowID karls(2111), marias(2113);
        const Recordset first = Rows()->GetDataRow(anna, karls);
        Recordset audio = Dictate()->NewAudio(anna);
        audio.Set("Audio", QVariant(QByteArray("new")));
        audio.Post();
        Dictate()->SaveDictation(anna, first, audio);
        QCOMPARE(SoundOf(anna, Rows()->GetDataRow(anna, karls)), "new");
        QVERIFY(SoundOf(anna, Rows()->GetDataRowVersion(anna, karls, 1)).startsWith("RIFF"));
        QCOMPARE(ErrorOf([&] { Dictate()->SaveDictation(anna, first, audio); }), erModifyNotLastVersion);
        QCOMPARE(clinic.Value("SELECT COUNT(*) FROM Recording").toInt(), 5);

        Recordset other = Rows()->GetDataRow(anna, marias);
        other.Set("RecordingID", 1);
        other.Post();
        QCOMPARE(SoundOf(anna, other), "");
        QCOMPARE(ErrorOf([&] { Rows()->SaveDataRows(anna, other); }), erNoReadAccess);
        clinic.Run("UPDATE DataRow SET Private = 1 WHERE DataRowID = 2111");
        QCOMPARE(ErrorOf([&] { SoundOf(clinic.Login("bo", 4), first); }), erNoReadAccess);
    }

    void aCopyOfTheCasebookHasTheSameSound()
    {
        const auto copies = [] { return CoJournalExport::CreateRemote("localhost"); };
        const auto sounds = [](const Ticket &ticket, int patient) {
            QList<QByteArray> all;
            for (Recordset rows = Dictate()->GetPatientDictations(ticket, PatientID(patient), CaseBookID(7), 0); !rows.Eof(); rows.Next())
                all << QCryptographicHash::hash(SoundOf(ticket, rows), QCryptographicHash::Md5);
            return all;
        };
        QString copy;
        QList<QByteArray> sent;
        {
            SampleClinic here;
            copy = SentCaseBook(here, copies()->SendCaseBook(here.Open(), CaseBookID(7), PatientID(516), "<i>12</i>", AddressID(1), -1, UnitID(3), {}));
            sent = sounds(here.Open(), 516);
        }
        SampleClinic there;
        there.Run("UPDATE DataRow SET Deleted = 1 WHERE PatientID = 516");
        there.Run("UPDATE Recording SET Audio = ?", {QByteArray("somebody else")});
        copies()->ImportCasebook(there.Open(), copy, UnitID(3), CaseBookID(7), PatientID(516), "Norra enheten");
        QCOMPARE(sent.size(), 2);
        QCOMPARE(sounds(there.Open(), 516), sent);
        QVERIFY(!Dictate()->GetUnitDictations(there.Open(), UnitID(3)).Locate("PatientID", 516));      // that clinic writes them down
        Recordset more = Rows()->GetDataRow(there.Open(), DataRowID(there.Value("SELECT MAX(DataRowID) FROM Dictation").toInt()));
        Recordset audio = Dictate()->NewAudio(there.Open());
        audio.Set("Audio", QVariant(QByteArray("and more")));
        audio.Post();
        Dictate()->SaveDictation(there.Open(), more, audio);
        QVERIFY(Dictate()->GetUnitDictations(there.Open(), UnitID(3)).Locate("PatientID", 516));       // but not what is added here
    }
};

TEST_CLASS(TestDictationServer)
#include "dictationserver.moc"
