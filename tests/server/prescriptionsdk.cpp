#include "core/base/compress.h"
#include "core/base/moduleid.h"
#include "core/facade/drmsgout.h"
#include "core/facade/journalexport.h"
#include "core/facade/prescriptions/prescdk.h"
#include "formats/messages/zrkmessage.h"
#include "server/numbers.h"
#include "tests/support/clinic/operations.h"
#include "tests/support/run/run.h"

namespace {
constexpr PatientID per(4712);
constexpr CaseBookID general(7);

std::shared_ptr<IPrescDk> Drugs() { return CoPrescDk::CreateRemote("localhost"); }

QString Column(Recordset rows, const char *field)
{
    QStringList texts;
    for (; !rows.Eof(); rows.Next())
        texts << rows.Text(field);
    return texts.join('|');
}

void AddRow(Recordset &rows, PatientID patient)
{
    rows.Append();
    for (const auto &[field, value] : {std::pair("PatientID", patient.value), {"JournalTypeID", 7}, {"UnitID", 3}})
        rows.Set(field, value);
    rows.Set("DataDate", Today());
    rows.Post();
}

Operations All()
{
    using P = IPrescDk;
    Operations all;
    all.Add<P>(miPrescriptionDk, &P::GetQvrSettings, &P::NewPrescription, &P::GetPrescription, &P::GetPrescriptionVersion, &P::GetPrescriptions,
               &P::GetCurrentPrescriptions, &P::SavePrescription, &P::DiscontinuePrescription, &P::ChangeDosage, &P::SignPrescription,
               &P::IsPrescription, &P::GetDoseChanges, &P::GetWarnings, &P::GetAttentions, &P::NewPrescriptionSet, &P::GetPrescriptionSet,
               &P::GetPrescriptionFormVersion, &P::GetPrescriptionSets, &P::SavePrescriptionSet, &P::GetFormsOfPrescription,
               &P::GetPatientPrescriptionInfo, &P::SavePatientInfo, &P::GetSendSettings, &IDRMsgOut::SendVersion);
    return all;
}
}

class TestDanishPrescriptionServer : public QObject {
    Q_OBJECT

private slots:
    void rights()
    {
        QCOMPARE(UnguardedOperations(All), "");
        QCOMPARE(LeakingOperations(All, [](SampleClinic &clinic) {
            return AddHiddenRecords(clinic, {rcPrescDk, rcPrescDkSet}, {{"Name", "Hemligprov"}, {"DeliveryType", "P"}}, true);
        }), "");
    }

    void refusals()
    {
        SampleClinic clinic;
        const Ticket anna = clinic.Login("anna");
        Recordset entry = Drugs()->NewPrescription(anna);
        AddRow(entry, per);
        QCOMPARE(ErrorOf([&] { Drugs()->ChangeDosage(anna, entry, DataRowID(1202), 1); }), erModifyNotLastVersion);
        QCOMPARE(ErrorOf([&] { Drugs()->ChangeDosage(anna, entry, DataRowID(1205), 1); }), erPrescriptionCanceled);
        const int version = Drugs()->GetPrescription(anna, DataRowID(1202)).Int("Version");
        const auto owner = Drugs()->GetPrescription(anna, DataRowID(1202)).Get<UserDataID>("OwnedBy");
        QCOMPARE(ErrorOf([&] { Drugs()->DiscontinuePrescription(anna, DataRowID(1202), version, owner, Today(), {}); }), erModifyNotLastVersion);
        AddRow(entry, per);
        QCOMPARE(ErrorOf([&] { Drugs()->SavePrescription(anna, entry); }), erMultiplePrescriptions);

        auto [set, lines, packages] = Drugs()->NewPrescriptionSet(anna);
        AddRow(set, PatientID(514));
        lines.Append();
        lines.Set("SortOrder", 1);
        lines.Set("PrescDataRowID", 1204);
        lines.Post();
        QCOMPARE(ErrorOf([&] { Drugs()->SavePrescriptionSet(anna, set, lines, packages); }), erWrongLinkedDataRow);
        AddRow(set, PatientID(514));
        QCOMPARE(ErrorOf([&] { Drugs()->SavePrescriptionSet(anna, set, lines, packages); }), erMultiplePrescriptionForms);
    }

    void aCopyOfTheCasebookKeepsTheChain()
    {
        const QString sent = [] {
            SampleClinic sender;
            const int message = CoJournalExport::CreateRemote("localhost")->SendCaseBook(sender.Login("anna"), general, per, "<i>27</i>", AddressID(5), -1,
                                                                                         UnitID(3), {});
            return sender.Value("SELECT Msg FROM MessageOut WHERE MsgOutID = ?", {message}).toString();
        }();
        SampleClinic clinic;
        const Ticket anna = clinic.Login("anna");
        const QByteArray data = GetZRKMessage(LoadXMLText(sent)).Body().ZRKCasebook().Data().toLatin1();
        clinic.Run("UPDATE DataRow SET Deleted = 1 WHERE PatientID = 4712");
        CoJournalExport::CreateRemote("localhost")->ImportCasebook(anna, QString::fromLatin1(Inflate(QByteArray::fromBase64(data))),
                                                                   UnitID(3), general, per, "City");

        Recordset current = Drugs()->GetCurrentPrescriptions(anna, per, general);
        QCOMPARE(Column(current, "Name"), "Dolprov|Lugnprov");
        current.Last();
        QVERIFY(current.Int("OriginDataRowID") != 1201);
        QCOMPARE(Column(Drugs()->GetDoseChanges(anna, per, general, current.Get<DataRowID>("DataRowID")), "DosageCode"), "101|102|103");
        QCOMPARE(Column(Drugs()->GetFormsOfPrescription(anna, per, general, current.Get<DataRowID>("OriginDataRowID")), "Iteration"), "3");
        QCOMPARE(Column(Drugs()->GetPrescriptionSets(anna, per, general)[1], "Package"), "100 stk.");
    }
};

TEST_CLASS(TestDanishPrescriptionServer)
#include "prescriptionsdk.moc"
