#include "core/base/compress.h"
#include "core/base/moduleid.h"
#include "core/facade/drmsgout.h"
#include "core/facade/journalexport.h"
#include "core/facade/prescriptions/prescsvwatch.h"
#include "formats/messages/zrkmessage.h"
#include "server/areas/prescriptions/prescriptions.h"
#include "tests/support/clinic/operations.h"
#include "tests/support/clinic/twoworkstations.h"
#include "tests/support/run/run.h"

namespace {
constexpr PatientID karl(516);
constexpr CaseBookID general(7);

std::shared_ptr<IPrescSV> Drugs() { return CoPrescSV::CreateRemote("localhost"); }

QString Column(Recordset rows, const char *field)
{
    QStringList texts;
    for (; !rows.Eof(); rows.Next())
        texts << rows.Text(field);
    return texts.join('|');
}

DataRowID ChangeDose(const Ticket &ticket, int of, const char *dosage, int patient = karl.value, int version = 1)
{
    Recordset entry = Drugs()->NewPrescription(ticket);
    entry.Append();
    for (const auto &[field, value] : QVariantMap{{"PatientID", patient}, {"JournalTypeID", 7}, {"UnitID", 3}, {"Name", "Warprov"},
                                                  {"ShortDosage", dosage}}.toStdMap())
        entry.Set(field, value);
    entry.Set("DataDate", Today());
    entry.Post();
    return Drugs()->SaveDoseChange(ticket, entry, DataRowID(of), version);
}

Operations All()
{
    using P = IPrescSV;
    using A = IAidProv;
    using W = IPrescSVWatch;
    Operations all;
    all.Add<P>(miPrescription, &P::GetSilSettings, &P::NewPrescription, &P::GetPrescription, &P::GetPrescriptionVersion, &P::GetPrescriptionList,
               &P::GetCurrentPrescriptions, &P::GetPrescriptionForms, &P::SavePrescription, &P::DiscontinuePrescription, &P::SaveDoseChange,
               &P::SignPrescription, &P::GetWarningATCCodes, &P::GetAttentionATCCodes, &P::GetDosageCodes, &P::NewPrescriptionForm,
               &P::GetPrescriptionForm, &P::GetPrescriptionFormVersion, &P::SavePrescriptionForm, &P::IsPrescription, &P::GetDosageHistory,
               &P::GetFormsOfPrescription, &P::GetPatientAttributes, &P::SavePatientAttributes, &P::GetSendSettings,
               &P::NewTemplateItem, &P::GetTemplateItem, &P::GetTemplateListItems, &P::SaveTemplateItem, &P::GetTemplateLists,
               &P::DeleteTemplateItem, &P::NewTemplateList, &P::GetTemplateList, &P::SaveTemplateList, &P::DeleteTemplateList, &P::CheckPassword,
               &P::GetLoginNames, &P::NeedMaySign, &IDRMsgOut::SendVersion);
    all.Add<A>(miAidProvisions, &A::GetAid, &A::NewAid, &A::GetAidList, &A::SaveAid, &A::SignAid, &A::GetAidVersion, &A::GetAidMiniList,
               &A::SearchArticlesByName, &A::SearchArticlesByArticleNo, &A::SearchArticlesByGroupCode, &A::GetRegisters, &A::GetPatientInfo,
               &A::GetSendSettings, &IDRMsgOut::SendVersion);
    all.Add<W>(miPrescWatch, &W::GetPrescription, &W::GetPharmacyCounts, &W::SignPrescription, &W::SetPrescriptionReady, &W::GetWatchList,
               &W::GetAidPrescription, &W::SetAidPrescriptionReady, &W::GetStoppedDrugs);
    return all;
}
}

class TestPrescriptionServer : public QObject {
    Q_OBJECT

private slots:
    void rights()
    {
        QCOMPARE(UnguardedOperations(All), "");
        QCOMPARE(LeakingOperations(All, [](SampleClinic &clinic) {
            return AddHiddenRecords(clinic, {rcPrescSV, rcPrescSVForm, rcAidProv}, {{"Name", "Hemligprov"}, {"DeliveryType", "T"}, {"RegType", "A"}}, true);
        }), "");
    }

    void oneDosageIsCurrent()
    {
        SampleClinic clinic;
        const Ticket anna = clinic.Login("anna");
        const auto current = [&] { return Column(Drugs()->GetCurrentPrescriptions(anna, karl, general), "ShortDosage"); };
        const auto remove = [&](DataRowID id) {
            Recordset entry = Drugs()->GetPrescription(anna, id);
            entry.Delete();
            Drugs()->SavePrescription(anna, entry);
        };
        QCOMPARE(current(), "1x3|1+0+0");
        QCOMPARE(ErrorOf([&] { ChangeDose(anna, 1101, "9", 514); }), erWrongLinkedDataRow);
        QCOMPARE(ErrorOf([&] { ChangeDose(anna, 1101, "9", karl.value, 0); }), erModifyNotLastVersion);     // it was corrected since
        const DataRowID second = ChangeDose(anna, 1101, "2+0+0"), third = ChangeDose(anna, second.value, "3+0+0");
        QCOMPARE(current(), "3+0+0|1x3");
        QCOMPARE(ErrorOf([&] { ChangeDose(anna, 1101, "9"); }), erModifyNotLastVersion);
        QCOMPARE(Column(Drugs()->GetDosageHistory(anna, karl, general, third), "ShortDosage"), "3+0+0|2+0+0|1+0+0");
        remove(second);
        QCOMPARE(current(), "3+0+0|1x3");
        remove(third);
        QCOMPARE(current(), "1x3|1+0+0");
        Drugs()->DiscontinuePrescription(anna, DataRowID(1101), 1, UserID(12), Today(), "Blödning");
        QCOMPARE(ErrorOf([&] { ChangeDose(anna, 1101, "9"); }), erDrugCanceled);

        for (const auto &[days, listed] : {std::pair(0, "1x3"), {-1, ""}}) {
            Recordset entry = Drugs()->GetPrescription(anna, DataRowID(1102));
            entry.Set("EndDate", Today().AddDays(days));
            entry.Post();
            Drugs()->SavePrescription(anna, entry);
            QCOMPARE(current(), listed);
        }
    }

    void nobodyEndsADrugThatHeMayNotChange()
    {
        SampleClinic clinic;
        const Ticket anna = clinic.Open(), olof = clinic.Open(18, 4);
        for (const DataRowID hidden : AddHiddenRecords(clinic, {rcPrescSV}, {{"Name", "Litium"}}))
            clinic.Add(rcPrescSV, {{"Name", "Alvedon"}, {"ChangesDataRowID", hidden.value}});
        QCOMPARE(Column(Drugs()->GetCurrentPrescriptions(olof, PatientID(4711), general), "Name").count("Litium"), 2);
        QCOMPARE(Column(Drugs()->GetCurrentPrescriptions(anna, PatientID(4711), general), "Name"), "Alvedon|Alvedon");
    }

    // He learns that it is taken in another dosage, and is warned of what does not go with it.
    void aDrugStaysOnTheListOfWhoMayNotReadItsNewDosage()
    {
        SampleClinic clinic;
        const Ticket anna = clinic.Open(), olof = clinic.Open(18, 4);
        clinic.Run("UPDATE DataRow SET Private = ? WHERE DataRowID = ?", {true, ChangeDose(anna, 1101, "2+0+0")});
        const Recordset read = Drugs()->GetCurrentPrescriptions(olof, karl, general);
        QCOMPARE(Column(read, "ShortDosage") + '/' + Column(read, "DoseChangedDate"), "1x3|1+0+0/|" + Today().ToQDate().toString(Qt::ISODate));
        QCOMPARE(Column(Drugs()->GetCurrentPrescriptions(anna, karl, general), "ShortDosage"), "2+0+0|1x3");
    }

    void aDrugThatOtherUnitsMayNotReadStaysHiddenInItsNewDosage()
    {
        SampleClinic clinic;
        const Ticket anna = clinic.Open(), olof = clinic.Open(18, 4);
        clinic.Run("UPDATE DataRow SET Private = ? WHERE DataRowID = ?", {true, 1101});
        ChangeDose(anna, 1101, "2+0+0");
        QCOMPARE(Column(Drugs()->GetCurrentPrescriptions(olof, karl, general), "ShortDosage"), "1x3");
        QCOMPARE(Column(Drugs()->GetCurrentPrescriptions(anna, karl, general), "ShortDosage"), "2+0+0|1x3");
    }

    // Nor is it there twice, or when it is no longer taken.
    void aDrugGoesWithTheLastOfItsDosages()
    {
        SampleClinic clinic;
        const Ticket anna = clinic.Open(), olof = clinic.Open(18, 4);
        const auto read = [&] { return Column(Drugs()->GetCurrentPrescriptions(olof, karl, general), "ShortDosage"); };
        const DataRowID second = ChangeDose(anna, 1101, "2+0+0"), third = ChangeDose(anna, second.value, "3+0+0");
        clinic.Run("UPDATE DataRow SET Private = ? WHERE DataRowID = ?", {true, second});
        QCOMPARE(read(), "3+0+0|1x3");
        clinic.Run("UPDATE DataRow SET Private = ? WHERE DataRowID = ?", {true, third});
        QCOMPARE(read(), "1x3|1+0+0");
        clinic.Run("UPDATE PrescSV SET EndDate = ? WHERE DataRowID = ?", {"2001-01-01", second});
        QCOMPARE(read(), "1x3|1+0+0");
        clinic.Run("UPDATE PrescSV SET EndDate = ? WHERE DataRowID = ?", {"2001-01-01", third});
        QCOMPARE(read(), "1x3");
        clinic.Run("UPDATE PrescSV SET EndDate = NULL WHERE DataRowID = ?", {third});
        QCOMPARE(read(), "1x3|1+0+0");
        Drugs()->DiscontinuePrescription(anna, third, 1, UserID(12), Today(), "Frisk");
        QCOMPARE(read(), "1x3");
    }

    void ofTwoWhoChangeADoseAtOnceOneIsRefused()
    {
        SampleClinic clinic;
        const Ticket anna = clinic.Login("anna");
        Recordset entry = Drugs()->NewPrescription(anna);
        entry.Append();
        for (const auto &[field, value] : QVariantMap{{"PatientID", karl.value}, {"JournalTypeID", 7}, {"UnitID", 3}, {"ShortDosage", "2+0+0"}}.toStdMap())
            entry.Set(field, value);
        entry.Set("DataDate", Today());
        entry.Post();
        int error = -1;
        if (!WhileAnotherWrites(clinic, anna, miPrescription, [&](Call &call) { SaveDoseChange(call, clinic.server.Class(rcPrescSV), entry, DataRowID(1101), 1); },
                                [&] { error = ErrorOf([&] { ChangeDose(anna, 1101, "3+0+0"); }); }))
            return;
        QCOMPARE(error, erModifyNotLastVersion);
        QCOMPARE(Column(Drugs()->GetCurrentPrescriptions(anna, karl, general), "ShortDosage"), "2+0+0|1x3");
    }

    void aChangedFormKeepsItsTagAndItsFormerLines()
    {
        SampleClinic clinic;
        const Ticket anna = clinic.Login("anna");
        auto [head, lines, packages] = Drugs()->GetPrescriptionForm(anna, DataRowID(1104));
        const QString tag = head.Text("Tag");
        QCOMPARE(tag.size(), 36);
        head.Clear("Tag");
        head.Post();
        DeleteAllRecords(lines);
        DeleteAllRecords(packages);
        for (Recordset *rows : {&lines, &packages}) {
            rows->Append();
            rows->Set("SortOrder", 1);
            rows->Set(rows == &lines ? "Name" : "Package", "Ny");
            rows->Post();
        }
        Drugs()->SavePrescriptionForm(anna, head, lines, packages);
        const auto now = Drugs()->GetPrescriptionForm(anna, DataRowID(1104));
        QCOMPARE(now[0].Text("Tag"), tag);
        QCOMPARE(Column(now[1], "Name") + Column(now[2], "Package"), "NyNy");
        QCOMPARE(Column(Drugs()->GetPrescriptionFormVersion(anna, DataRowID(1104), 1)[1], "Name"), "Warprov|Dolprov");
    }

    void aCopyOfTheCasebookKeepsTheChain()
    {
        const QString sent = [] {
            SampleClinic sender;
            const Ticket anna = sender.Login("anna");
            ChangeDose(anna, 1101, "2+0+0");
            sender.Run("UPDATE PrescSVForm SET DeliveryType = 'T'");
            const int message = CoJournalExport::CreateRemote("localhost")->SendCaseBook(anna, general, karl, "<i>1</i><i>28</i>",
                                                                                         AddressID(5), -1, UnitID(3), {});
            return sender.Value("SELECT Msg FROM MessageOut WHERE MsgOutID = ?", {message}).toString();
        }();
        SampleClinic clinic;
        const Ticket anna = clinic.Login("anna");
        const auto copies = CoJournalExport::CreateRemote("localhost");
        const auto body = GetZRKMessage(LoadXMLText(sent)).Body();
        clinic.Run("UPDATE DataRow SET Deleted = 1 WHERE PatientID = 516");
        copies->ImportCasebook(anna, QString::fromLatin1(Inflate(QByteArray::fromBase64(body.ZRKCasebook().Data().toLatin1()))), UnitID(3),
                               general, karl, "City");

        const Recordset current = Drugs()->GetCurrentPrescriptions(anna, karl, general);
        QCOMPARE(Column(current, "ShortDosage"), "2+0+0|1x3");
        QCOMPARE(Column(Drugs()->GetDosageHistory(anna, karl, general, current.Get<DataRowID>("DataRowID")), "ShortDosage"), "2+0+0|1+0+0");
        QVERIFY(current.Int("OriginDataRowID") != 1101);
        QCOMPARE(Column(Drugs()->GetFormsOfPrescription(anna, karl, general, current.Get<DataRowID>("OriginDataRowID")), "Iteration"), "3");
        QCOMPARE(Column(Drugs()->GetPrescriptionForms(anna, karl, general, 0)[1], "Package"), "100 st|20 st");
        QCOMPARE(CoAidProv::CreateRemote("localhost")->GetAidList(anna, karl, general).RecordCount(), 2);
        QVERIFY(CoPrescSVWatch::CreateRemote("localhost")->GetWatchList(anna, UnitID(3)).IsEmpty());
    }

    void templatesAreTheirOwners()
    {
        SampleClinic clinic;
        const Ticket anna = clinic.Login("anna"), siv = clinic.Login("siv"), admin = clinic.Login("admin");
        const auto saveList = [](const Ticket &ticket, int user) {
            Recordset list = Drugs()->NewTemplateList(ticket);
            list.Append();
            list.Set("Name", "Sommar");
            SetFieldAsVariant(list, "UserID", user, !user);
            list.Post();
            return Drugs()->SaveTemplateList(ticket, list);
        };
        const int own = saveList(siv, 15);
        QCOMPARE(ErrorOf([&] { saveList(siv, 12); }), erWrongUser);
        QCOMPARE(ErrorOf([&] { saveList(siv, 0); }), erAdminRightsRequired);
        QCOMPARE(ErrorOf([&] { Drugs()->DeleteTemplateList(anna, own, 0); }), erWrongUser);
        QVERIFY(Drugs()->GetTemplateList(anna, own).IsEmpty());
        Recordset item = Drugs()->GetTemplateItem(siv, 2);
        item.Set("ListID", own);
        item.Post();
        QCOMPARE(ErrorOf([&] { Drugs()->SaveTemplateItem(siv, item); }), erAdminRightsRequired);
        QCOMPARE(Drugs()->GetTemplateListItems(siv, ",1,0) OR (1=1,").RecordCount(), 2);
        Drugs()->DeleteTemplateItem(admin, 1, 0);
        QVERIFY(Drugs()->GetTemplateListItems(siv, ",1,").IsEmpty());
    }

    void onlyTheOwnPasswordCounts()
    {
        SampleClinic clinic;
        const Ticket anna = clinic.Login("anna");
        QVERIFY(Drugs()->CheckPassword(anna, "Anna", "prova"));
        QVERIFY(!Drugs()->CheckPassword(anna, "bo", "prova"));
        clinic.Run("UPDATE UserAccount SET Failures = 4 WHERE UserID = 12");
        QVERIFY(!Drugs()->CheckPassword(anna, "anna", "fel"));
        QVERIFY(!Drugs()->CheckPassword(anna, "anna", "prova"));        // locked
    }

    void articlesAreFoundByTheirBeginning()
    {
        SampleClinic clinic;
        const Ticket anna = clinic.Login("anna");
        const auto aids = CoAidProv::CreateRemote("localhost");
        for (const auto &[text, found] : {std::pair("KOMP%", "300001"), {"komp", ""}, {"k_mp%", ""}, {"%steril%", ""}, {"Gluten%", ""}})
            QCOMPARE(Column(aids->SearchArticlesByName(anna, 1, text), "ArticleNo"), found);
        QCOMPARE(Column(aids->SearchArticlesByGroupCode(anna, 1, "y92%"), "ArticleNo"), "300001|300002");
        QCOMPARE(Column(aids->SearchArticlesByArticleNo(anna, 2, "400002%"), "Name"), "Sondnäring");
    }
};

TEST_CLASS(TestPrescriptionServer)
#include "prescriptions.moc"
