#include "core/base/moduleid.h"
#include "core/facade/drmsgout.h"
#include "core/facade/journalexport.h"
#include "core/facade/prescriptions/presc.h"
#include "tests/support/clinic/operations.h"
#include "tests/support/run/run.h"
#include "tests/support/sentcasebook.h"

namespace {
constexpr PatientID janis(517);
constexpr CaseBookID general(7);

std::shared_ptr<IPresc> Drugs() { return CoPresc::CreateRemote("localhost"); }

QString Column(Recordset rows, const char *field)
{
    QStringList texts;
    for (; !rows.Eof(); rows.Next())
        texts << rows.Text(field);
    return texts.join('|');
}

Recordset With(Recordset rows, const QVariantMap &fields)
{
    rows.Edit();
    for (const auto &[field, value] : fields.toStdMap())
        rows.Set(field, value);
    rows.Post();
    return rows;
}

DataRowID ChangeDose(const Ticket &ticket, int of, int patient = janis.value)
{
    return Drugs()->ChangeDosage(ticket, With(Drugs()->NewPrescription(ticket), {{"PatientID", patient}, {"JournalTypeID", 7}, {"UnitID", 3},
                                              {"DataDate", QVariant::fromValue(Today())}, {"ShortDosage", "9x9"}, {"Comment", ""}}), DataRowID(of), 1);
}

Operations All()
{
    using P = IPresc;
    Operations all;
    all.Add<P>(miPresc, &P::GetArticle, &P::SearchArticlesByATC, &P::SearchArticles, &P::FindTemplateArticle, &P::GetPrescRegisters,
               &P::GetPrescForms, &P::GetDosageCodes, &P::NewPrescription, &P::GetPrescription, &P::GetPrescriptionVersion, &P::GetPrescriptions,
               &P::GetCurrentPrescriptions, &P::SavePrescription, &P::SignPrescription, &P::CancelPrescription, &P::ChangeDosage,
               &P::GetPatientDiagnoses, &P::GetWarnings, &P::GetAttentions, &P::GetTemplateLists,
               &P::GetTemplateList, &P::NewTemplateList, &P::SaveTemplateList, &P::DeleteTemplateList, &P::GetTemplateItems, &P::GetTemplateItem,
               &P::NewTemplateItem, &P::SaveTemplateItem, &P::DeleteTemplateItem, &IDRMsgOut::SendVersion);
    return all;
}
}

class TestPrescIntServer : public QObject {
    Q_OBJECT

private slots:
    void rights()
    {
        QCOMPARE(UnguardedOperations(All), "");
        QCOMPARE(LeakingOperations(All, [](SampleClinic &clinic) { return AddHiddenRecords(clinic, {rcPresc}, {{"Name", "Hemligprov"}}, true); }), "");
    }

    // It is on paper then, as in the other countries.
    void whoeverMayPrescribeADrugTakesItOffTheListOfTheDoctor()
    {
        SampleClinic clinic;
        const auto sender = std::dynamic_pointer_cast<IDRMsgOut>(Drugs());
        const Ticket anna = clinic.Login("anna");
        const auto waits = [&] { return bool(sender->GetSentVersions(anna, DataRowID(1251)).waitsFor); };
        sender->SetToSend(anna, DataRowID(1251), "Not sent yet");
        clinic.Run("INSERT INTO UserModule (UserID, ModuleID) VALUES (13, ?)", {miDiagnose});
        QCOMPARE(ErrorOf([&] { sender->SetToSend(clinic.Login("bo"), DataRowID(1251), {}); }), erMustBeSentByOwner);
        QVERIFY(waits());
        sender->SetToSend(clinic.Login("siv"), DataRowID(1251), {});
        QVERIFY(!waits());
    }

    void searching()
    {
        SampleClinic clinic;
        const Ticket anna = clinic.Login("anna");
        const auto named = [&](const char *text, int match, int in = 1) { return Column(Drugs()->SearchArticles(anna, text, in, match), "Name"); };
        QCOMPARE(named("ÖGON", IPresc::partOfName), "Ögonprov");
        QCOMPARE(named("ardp", IPresc::partOfName), "Kardprov");
        QCOMPARE(QString(named("ardp", IPresc::wholeName) + named("%", IPresc::partOfName) + named("Kardprov", IPresc::wholeName, 2)), "");
        QCOMPARE(Column(Drugs()->SearchArticlesByATC(anna, "c09aa", 1), "Name"), "Kardprov|Tensprov");
        QCOMPARE(Column(Drugs()->FindTemplateArticle(anna, "Dolprov", "500 mg", "tabl", 1), "Package"), "20 tabletter|100 tabletter");
        QVERIFY(Drugs()->FindTemplateArticle(anna, "Dolprov", "500 mg", "kaps", 1).IsEmpty());
    }

    void oneDosageIsCurrent()
    {
        SampleClinic clinic;
        const Ticket anna = clinic.Login("anna");
        const auto newest = [&] { return Column(Drugs()->GetCurrentPrescriptions(anna, janis, general, 2), "DataRowID"); };
        const auto cancel = [&](int id) { return ErrorOf([&] { Drugs()->CancelPrescription(anna, DataRowID(id), 1, UserID(12), Today(), {}); }); };
        QCOMPARE(ErrorOf([&] { ChangeDose(anna, 1251, 514); }), erWrongLinkedDataRow);
        const DataRowID next = ChangeDose(anna, 1251);
        const Recordset row = Drugs()->GetPrescription(anna, next);
        QCOMPARE((QStringList{row.Text("Name"), row.Text("PrescRegID"), row.Text("DrugID"), row.Text("DiagnoseCode"),
                              row.Text("ShortDosage"), row.Text("Comment")}),
                 (QStringList{"Kardprov", "1", "D101", "I10", "9x9", ""}));
        QCOMPARE(newest(), QString("%1|1252").arg(next.value));
        QCOMPARE(ErrorOf([&] { ChangeDose(anna, 1251); }), erModifyNotLastVersion);
        QCOMPARE(cancel(1251), erModifyNotLastVersion);
        QCOMPARE(cancel(next.value), -1);
        QCOMPARE(cancel(next.value), erPrescriptionCanceled);
        QCOMPARE(ErrorOf([&] { ChangeDose(anna, next.value); }), erPrescriptionCanceled);
        for (const auto &[days, listed] : {std::pair(1, "1252|1253"), {0, "1253|1254"}}) {
            Drugs()->SavePrescription(anna, With(Drugs()->GetPrescription(anna, DataRowID(1252)), {{"EndDate", QVariant::fromValue(Today().AddDays(days))}}));
            QCOMPARE(newest(), listed);
        }
    }

    void theDosagesOfBeforeAreOneDrug()
    {
        SampleClinic clinic;
        const Ticket anna = clinic.Login("anna");
        ChangeDose(anna, ChangeDose(anna, 1251).value);
        const auto origins = [&] { return clinic.Value("SELECT COUNT(*) FROM Presc WHERE OriginDataRowID = CASE WHEN ShortDosage = '9x9' THEN 1251 ELSE DataRowID END").toInt(); };
        const int all = origins();
        clinic.Run("UPDATE Presc SET OriginDataRowID = NULL");
        clinic.Run("DELETE FROM SchemaStep WHERE Area = 'Presc'");
        clinic.copy.Open();
        QVERIFY(all > 3 && origins() == all && all == clinic.Value("SELECT COUNT(*) FROM Presc").toInt());
    }

    void aCopyOfTheCasebookHasTheSameCurrentOnes()
    {
        QString sent, current;
        {
            SampleClinic sender;
            const Ticket anna = sender.Login("anna");
            ChangeDose(anna, 1255);
            current = Column(Drugs()->GetCurrentPrescriptions(anna, janis, general, 0), "ShortDosage");
            sent = SentCaseBook(sender,
                                CoJournalExport::CreateRemote("localhost")->SendCaseBook(anna, general, janis, "<i>16</i>", AddressID(5), -1,
                                                                                         UnitID(3), {}));
        }
        SampleClinic clinic;
        const Ticket anna = clinic.Login("anna");
        clinic.Run("UPDATE DataRow SET Deleted = 1 WHERE PatientID = 517");
        CoJournalExport::CreateRemote("localhost")->ImportCasebook(anna, sent, UnitID(3), general, janis, "City");
        const Recordset imported = Drugs()->GetCurrentPrescriptions(anna, janis, general, 0);
        QCOMPARE(Column(imported, "ShortDosage"), current);
        QCOMPARE(Column(imported, "PrescRegID"), "|||||||");
    }

    void allAddCommonTemplatesAndAdministratorsChangeThem()
    {
        SampleClinic clinic;
        const Ticket anna = clinic.Login("anna"), siv = clinic.Login("siv"), admin = clinic.Login("admin");
        const auto add = [&](int list) { return Drugs()->SaveTemplateItem(siv, With(Drugs()->NewTemplateItem(siv), {{"ListID", list}, {"Name", "Ny"}})); };
        const int common = Drugs()->SaveTemplateList(siv, With(Drugs()->NewTemplateList(siv), {{"Name", "Allas"}})), item = add(common);
        QCOMPARE(ErrorOf([&] { add(1); }), erWrongUser);
        QCOMPARE(ErrorOf([&] { Drugs()->SaveTemplateItem(anna, With(Drugs()->GetTemplateItem(anna, item), {{"ListID", 1}})); }), erAdminRightsRequired);
        QCOMPARE(ErrorOf([&] { Drugs()->SaveTemplateList(siv, With(Drugs()->GetTemplateList(siv, common), {{"Name", "Min"}})); }), erAdminRightsRequired);
        QCOMPARE(ErrorOf([&] { Drugs()->DeleteTemplateItem(siv, item, 0); }), erAdminRightsRequired);
        QCOMPARE(ErrorOf([&] { Drugs()->DeleteTemplateList(admin, 1, 0); }), erWrongUser);
        QCOMPARE(Column(Drugs()->GetTemplateItems(siv, ",1,2,x' OR 1=1,"), "ItemID"), "3|4");
        Drugs()->DeleteTemplateItem(admin, 3, 0);
        QVERIFY(Drugs()->GetTemplateItems(siv, ",2,").IsEmpty());
    }
};

TEST_CLASS(TestPrescIntServer)
#include "prescint.moc"
