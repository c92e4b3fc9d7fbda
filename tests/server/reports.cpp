#include "core/base/resources.h"
#include "core/base/templatefile.h"
#include "core/facade/document.h"
#include "core/facade/report.h"
#include "server/areas/reports.h"
#include "server/loader.h"
#include "tests/support/clinic/sampleclinic.h"
#include "tests/support/run/run.h"

class TestReports : public QObject {
    Q_OBJECT

    static int Count(SampleClinic &clinic, const QString &select)
    {
        clinic.store.Begin(false);
        const int count = clinic.store.Value(select).toInt();
        clinic.store.Rollback();
        return count;
    }

private slots:
    void administratorsChangePrintouts()
    {
        SampleClinic clinic;
        const auto facade = CoReport::CreateRemote("localhost");
        const Ticket admin = clinic.Login("admin"), anna = clinic.Login("anna"), nils = clinic.Login("nils");
        QCOMPARE(facade->GetReportItem(anna, "xxxx_LIST1").Text("ReportName"), "XXXX_List1");
        QVERIFY(facade->GetReportItem(anna, "xxxx_LIST1").Bool("PatientPipe") && !facade->GetReportItem(anna, "xxxx_LIST1").Bool("CareliablePipe"));
        const int shipped = facade->GetReportDefs(anna, "XXXX_List1").Int("ReportDefID");
        const QString shippedName = facade->GetReportDefs(anna, "XXXX_List1").Text("Name");

        Recordset copy = facade->NewReportDef(admin);
        copy.Append();
        copy.Set("ReportName", "XXXX_list1");
        copy.Set("Name", "Kort lista");
        copy.Set("Active", true);
        copy.Set("Template", facade->GetReportDef(admin, shipped).Value("Template"));
        copy.Post();
        QCOMPARE(ErrorOf([&] { facade->SaveReportDef(anna, copy); }), 197);
        QCOMPARE(ErrorOf([&] { facade->SaveReportDef(nils, copy); }), 197);
        facade->SaveReportDef(admin, copy);
        const Recordset both = facade->GetReportDefs(anna, "XXXX_List1");
        QCOMPARE(both.RecordCount(), 2);
        QCOMPARE(both.Text("Name"), "Kort lista");
        QCOMPARE(both.Date("Modified"), Now());

        Recordset old = facade->GetReportDef(admin, shipped);
        old.Delete();
        facade->SaveReportDef(admin, old);
        QCOMPARE(facade->GetReportDefs(anna, "XXXX_List1").RecordCount(), 1);
        ShipReports(clinic.store);      // what an administrator has deleted does not come back while there is another one
        QCOMPARE(facade->GetReportDefs(anna, "XXXX_List1").RecordCount(), 1);
        Recordset last = facade->GetReportDef(admin, facade->GetReportDefs(anna, "XXXX_List1").Int("ReportDefID"));
        last.Delete();
        facade->SaveReportDef(admin, last);
        const int forms = Count(clinic, "SELECT COUNT(*) FROM DocForm"), items = Count(clinic, "SELECT COUNT(*) FROM ReportItem");
        ShipReports(clinic.store);
        QCOMPARE(facade->GetReportDefs(anna, "XXXX_List1").Text("Name"), shippedName);
        QCOMPARE(Count(clinic, "SELECT COUNT(*) FROM DocForm"), forms);
        QCOMPARE(Count(clinic, "SELECT COUNT(*) FROM ReportItem"), items);
        copy.Set("ReportName", "Nothing_List1");
        copy.Post();
        QCOMPARE(ErrorOf([&] { facade->SaveReportDef(admin, copy); }), 118);
    }

    void aNewerVersionRenewsWhatNobodyHasDesigned()
    {
        SampleClinic clinic;
        const auto templates = [&] {
            QMap<int, QByteArray> all;
            clinic.store.Begin(false);
            for (Recordset rows = clinic.store.Read("SELECT ReportDefID, Template FROM ReportDef"); !rows.Eof(); rows.Next())
                all[rows.Int("ReportDefID")] = rows.Bytes("Template");
            clinic.store.Rollback();
            return all;
        };
        const auto idOf = [&](const char *name) { return clinic.Value("SELECT ReportDefID FROM ReportDef WHERE Name = ?", {name}).toInt(); };
        QMap<int, QByteArray> expected = templates();
        QVERIFY(expected.size() > 100);
        const int designed = idOf("Warnings"), renamed = idOf("Economy report, one figure a line"), deleted = idOf("Attentions");
        clinic.store.Begin(true);
        for (auto one = expected.begin(); one != expected.end(); ++one) {
            const QByteArray older = one.key() == designed ? *one = WriteTemplate(ReadTemplate(*one)) : *one + "\n";
            clinic.store.Run("UPDATE ReportDef SET Template = ? WHERE ReportDefID = ?", {older, one.key()});
        }
        clinic.store.Commit();
        clinic.Run("UPDATE ReportDef SET Name = 'Our figures', Active = 0 WHERE ReportDefID = ?", {renamed});
        clinic.Run("UPDATE ReportItem SET UnitPipe = 0 WHERE ReportName = 'Economy_Report'");
        const int cases = idOf("Cases");        // it had another name in the earlier version
        clinic.Run("UPDATE ReportDef SET Name = 'Cases of the unit', Template = ? WHERE ReportDefID = ?",
                   {QByteArray(expected[cases]).replace("'Cases'", "'Cases of the unit'"), cases});
        clinic.Run("DELETE FROM ReportDef WHERE ReportDefID = ?", {deleted});
        expected.remove(deleted);
        LoadFiles(clinic.server, clinic.store, {ResourceFile("clinic/printouts.json")});
        QCOMPARE(templates(), expected);
        QCOMPARE(idOf("Cases"), cases);
        QCOMPARE(clinic.Value("SELECT Active FROM ReportDef WHERE Name = 'Our figures'").toInt(), 0);
        QCOMPARE(clinic.Value("SELECT UnitPipe FROM ReportItem WHERE ReportName = 'Economy_Report'").toInt(), 1);
    }

    void formsAndPluginTemplates()
    {
        SampleClinic clinic;
        const auto facade = CoReport::CreateRemote("localhost");
        const Ticket admin = clinic.Login("admin"), anna = clinic.Login("anna"), nils = clinic.Login("nils");
        const int before = facade->GetForms(anna).RecordCount();
        Recordset form = facade->NewForm(admin);
        form.Append();
        form.Set("FormName", "Aaa");
        form.Post();
        QCOMPARE(ErrorOf([&] { facade->SaveForm(anna, form); }), 197);
        facade->SaveForm(admin, form);
        form = facade->GetForms(anna);
        QCOMPARE(form.RecordCount(), before + 1);
        form = facade->GetForm(admin, form.Int("DocFormID"));
        form.Delete();
        facade->SaveForm(admin, form);
        QCOMPARE(facade->GetForms(anna).RecordCount(), before);

        const QString id = "{0B1C7A52-3D54-4C62-9C0E-5A5E3F0F2C11}";
        QVERIFY(facade->GetReportDefByGUID(anna, id, "Main").IsEmpty());
        clinic.store.Begin(true);
        clinic.store.Insert("PluginReport", {{"PluginReportID", id}, {"Name", "Patients"}});
        clinic.store.Commit();
        Recordset main = facade->GetReportDefByGUID(anna, id.toLower(), "Main");
        QCOMPARE(main.RecordCount(), 1);
        QVERIFY(main.Bytes("Template").isEmpty());
        main.Set("Template", QVariant(QByteArray("one")));
        main.Post();
        QCOMPARE(ErrorOf([&] { facade->SaveReportDefByGUID(anna, main); }), 197);
        facade->SaveReportDefByGUID(nils, main);
        QCOMPARE(facade->GetReportDefByGUID(anna, id, "Main").Bytes("Template"), "one");
        QVERIFY(facade->GetReportDefByGUID(anna, id, "Other").Bytes("Template").isEmpty());
        main.Set("Template", QVariant(QByteArray("two")));          // on the form that had none
        main.Post();
        QVERIFY_THROWS_EXCEPTION(FacadeError, facade->SaveReportDefByGUID(nils, main));
        main = facade->GetReportDefByGUID(nils, id, "Main");
        main.Set("Template", QVariant(QByteArray("three")));
        main.Post();
        facade->SaveReportDefByGUID(nils, main);
        QCOMPARE(facade->GetReportDefByGUID(anna, id, "Main").Bytes("Template"), "three");
    }

    void whatEveryPrintoutCanTell()
    {
        SampleClinic clinic;
        const auto facade = CoReport::CreateRemote("localhost");
        const Ticket anna = clinic.Login("anna");
        const Recordset karl = facade->GetPatient(anna, PatientID(516));
        QCOMPARE(karl.Text("Name"), "Persson, Karl");
        QVERIFY(karl.HasField(u"MartialStatus") && karl.HasField(u"Nationality") && karl.HasField(u"Language"));
        QCOMPARE(karl.Text("DisplayCodeNumber"), "");
        QCOMPARE(facade->GetUser(anna, UserID(12)).Text("Name"), "Anna Berg");
        QCOMPARE(facade->GetUnit(anna, UnitID(3)).Text("Name"), "Norra enheten");
        Recordset warnings = facade->GetPatientWarnings(anna, PatientID(514), CaseBookID(7));
        QVERIFY(warnings.Locate("Text", "Penicillin"));
        QCOMPARE(warnings.Text("ATCCode"), "J01CE");
        QVERIFY(facade->GetUnitCodeTerms(anna).Locate("TermID", 901));
        Recordset codes = facade->GetUnitCodes(anna, UnitID(3));
        QVERIFY(codes.Locate("TermID", 901));
        QCOMPARE(codes.Text("Code"), "0000000000031");
        QCOMPARE(facade->GetUserCodes(anna, UserDataID(100012)).RecordCount(), 2);
    }

    void printoutsAreLogged()
    {
        SampleClinic clinic;
        const auto facade = CoDocument::CreateRemote("localhost");
        const Ticket anna = clinic.Login("anna");
        facade->SavePrintoutLog(anna, UnitID(3), "Warning_List1", "Warnings", PatientID(516), CaseBookID(7));
        facade->SavePrintoutLog(anna, UnitID(3), "Mail_List1", "Messages", PatientID(), CaseBookID());
        QCOMPARE(ErrorOf([&] { facade->SavePrintoutLog(anna, UnitID(4), "Warning_List1", "Warnings", PatientID(516), CaseBookID(7)); }), 121);
        QCOMPARE(Count(clinic, "SELECT COUNT(*) FROM PrintoutLog WHERE PatientID = 516 AND JournalTypeID = 7 AND CreatedBy = 100012 AND UnitID = 3"), 1);
        QCOMPARE(Count(clinic, "SELECT COUNT(*) FROM PrintoutLog WHERE PatientID IS NULL AND JournalTypeID IS NULL"), 1);
    }
};

TEST_CLASS(TestReports)
#include "reports.moc"
