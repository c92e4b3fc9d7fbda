#include "controls/popup.h"
#include "core/facade/classadmin.h"
#include "core/facade/journalexport.h"
#include "frames/casebookexport.h"
#include "tests/support/casebookcopy.h"
#include "tests/support/casebookpaper.h"
#include "tests/support/casebooks.h"
#include "tests/support/clinic/sampleclinic.h"
#include "tests/support/run/run.h"
#include "tests/support/sentcasebook.h"

namespace {
// The real server, but one that can refuse.
struct School : IJournalExport {
    std::shared_ptr<IJournalExport> server;
    bool refuses = false;                                       // to send
    int privateEntries = 0;
    QList<bool> sentPrivate;

    Recordset GetSchoolAttendance(const Ticket &t, int id) override { return server->GetSchoolAttendance(t, id); }
    void SaveSchoolAttendance(const Ticket &t, const Recordset &row) override { server->SaveSchoolAttendance(t, row); }
    Recordset GetChildCareRegistration(const Ticket &t, const QUuid &id) override { return server->GetChildCareRegistration(t, id); }
    void SaveChildCareRegistration(const Ticket &t, const Recordset &row) override { server->SaveChildCareRegistration(t, row); }
    Recordset GetChildHealthCare(const Ticket &t, PatientID id) override { return server->GetChildHealthCare(t, id); }
    void SaveChildHealthCare(const Ticket &t, const Recordset &row) override { server->SaveChildHealthCare(t, row); }

    Recordset GetAddress(const Ticket &t, AddressID id) override { return server->GetAddress(t, id); }
    Recordset GetPerson(const Ticket &t, int id) override { return server->GetPerson(t, id); }
    Recordset GetAddressMessageTypes(const Ticket &t, AddressID id) override { return server->GetAddressMessageTypes(t, id); }
    int CountPrivateEntries(const Ticket &, CaseBookID, PatientID, const QString &) override { return privateEntries; }
    bool LeavesRecordsOut(const Ticket &t, CaseBookID c, PatientID p, const QString &m) override { return server->LeavesRecordsOut(t, c, p, m); }
    int SendCaseBook(const Ticket &t, CaseBookID c, PatientID p, const QString &m, AddressID a, int person, UnitID u, const QString &comment,
                     bool withPrivate) override
    {
        if (refuses)
            throw FacadeError(135, "refused");
        sentPrivate << withPrivate;
        return server->SendCaseBook(t, c, p, m, a, person, u, comment, withPrivate);
    }
    Recordset PrintCaseBooks(const Ticket &t, CaseBookID c, const QList<PatientID> &p, const QString &m, const QString &to,
                             const QString &comment, const QList<PatientID> &withPrivate) override
    {
        return server->PrintCaseBooks(t, c, p, m, to, comment, withPrivate);
    }
    void ImportCasebook(const Ticket &, const QString &, UnitID, CaseBookID, PatientID, const QString &, int) override {}
};

struct Vaccinations : TZVdaModule {
    static constexpr ModuleInfo module{miVaccination, mfCaseBook};
    explicit Vaccinations(QObject *container) : TZVdaModule(container, module) {}
};

struct Desk {
    SampleClinic clinic;
    SampleSession session;
    std::shared_ptr<School> school = std::make_shared<School>();

    Desk() : session(clinic)
    {
        school->server = CoJournalExport::CreateRemote("localhost");
        CoJournalExport::Provide([school = school](const QString &) { return school; });
    }
    TModalResult Export(char kind, const TDynExportFieldsArray &patients, const char *address, const std::function<void(QWidget &)> &use)
    {
        TZVExport dialog;
        dialog.SetExportKind(kind);
        dialog.SetExportFields(patients);
        CopyCaseBook(address, use);
        return dialog.ShowModal();
    }
};
}

class TestCasebookExport : public QObject {
    Q_OBJECT

private slots:
    void someAddressesOnlyGetPaper()
    {
        Desk desk;
        CaseBookPaper paper;
        const TDynExportFieldsArray per{{.patientID = PatientID(4711)}};
        QCOMPARE(desk.Export('P', per, "North Lab", [](QWidget &window) {
            QVERIFY(!Trigger(window, "btnSend") && Type(window, "memComment", "Polisen frågar") && Trigger(window, "btnPrint"));
        }), mrOk);
        QCOMPARE(paper.Files().size(), 1);
        QVERIFY2(paper.Text().contains("North Lab") && !paper.Text().contains("Polisen"), qPrintable(paper.Text()));       // that is for the log
        QCOMPARE(desk.clinic.Value("SELECT ExportedTo FROM CasebookExport WHERE PatientID = 4711 AND Comment = 'Polisen frågar'").toString(), "North Lab");
        QCOMPARE(desk.Export('P', per, "BVC Norr", [](QWidget &window) {
            QVERIFY(!Type(window, "edtName", "X") && Type(window, "memComment", "Flyttar") && Trigger(window, "btnSend"));
        }), mrOk);
        QCOMPARE(desk.clinic.Value("SELECT MsgType FROM MessageOut WHERE PatientID = 4711 AND ToAddressID = 5").toString(), "ZRKCasebook");
        QCOMPARE(desk.clinic.Value("SELECT ExportedTo FROM CasebookExport WHERE PatientID = 4711 AND Comment = 'Flyttar'").toString(), "BVC Norr");

        QCOMPARE(desk.Export('P', {{.patientID = PatientID(603)}}, "BVC Norr", [](QWidget &window) { QVERIFY(Trigger(window, "btnSend")); }), mrOk);
        QVERIFY(SentCaseBook(desk.clinic, desk.clinic.Value("SELECT MAX(MsgOutID) FROM MessageOut").toInt()).contains("<Weight>"));

        // Another's library runs with the user's rights: nobody on this computer has allowed it.
        desk.clinic.Run("UPDATE ExternalPrintout SET EXE = CAST('x' AS BLOB) WHERE TypeOfPrintout = 2");
        Answers answers;
        QCOMPARE(desk.Export('P', per, "BVC Norr", [](QWidget &window) { QVERIFY(Trigger(window, "btnPrint") && window.isVisible()); }), mrCancel);
        QCOMPARE(answers.texts, QStringList("The printout cannot be used on this computer."));
    }

    void privateEntriesAreSentOnlyAfterAYes()
    {
        Desk desk;
        desk.school->privateEntries = 2;
        const Answers answers{mrYes, mrNo, mrCancel};
        desk.Export('P', {{.patientID = PatientID(4711)}, {.patientID = PatientID(512)}, {.patientID = PatientID(513)}}, "BVC Norr",
                    [](QWidget &window) {
                        QVERIFY(Trigger(window, "btnSend") && window.isVisible());
                        QVERIFY2(!window.windowTitle().contains("Holm, Per"), qPrintable(window.windowTitle()));        // his has gone
                    });
        QCOMPARE(answers.texts.value(1), "Private entries in the casebook of 20221120-T022 Ek, Lisa, 2022-11-20, Female: 2.\nDo you want to send them too?");
        QCOMPARE(desk.school->sentPrivate, (QList{true, false}));
    }

    void itSaysWhoseCasebookIsSent()
    {
        Desk desk;
        for (const int others : {0, 2}) {
            QString title;
            desk.Export('S', TDynExportFieldsArray(1 + others, {.patientID = PatientID(516)}), "BVC Norr", [&](QWidget &dialog) { title = dialog.windowTitle(); });
            QVERIFY2(title.endsWith(others ? "19510630-T055 and 2 more" : "Persson, Karl  19510630-T055"), qPrintable(title));
        }
    }

    // Whoever had chosen the wrong casebook first sent the whole of the right one.
    void anotherCasebookLeavesWithTheChosenModulesOnly()
    {
        RegisterModuleDataClass<Vaccinations>();
        CaseBooks desk;
        desk.Show(0, 0);
        TZVExport dialog;
        dialog.show();
        QVERIFY(Type(dialog, "cmbCaseBook", "Allmän"));
        dialog.findChild<QListWidget *>("lstModules")->item(0)->setCheckState(Qt::Checked);
        const auto *const modules = dialog.findChild<TZVEditDropDown *>("ddModules");
        const QString chosen = modules->text();
        for (const char *const caseBook : {"Samtal", "Barn"}) {         // the first has no such module, and is not sent whole either
            QVERIFY(Type(dialog, "cmbCaseBook", caseBook));
            QCOMPARE(modules->text(), chosen);
        }
    }

    void itSaysBeforehandWhatEnds()
    {
        for (const auto &[kind, ends] : {std::pair('P', "selected casebook."), {'S', "end their school attendance today"},
                                         {'C', "end their registration at the centre today"}}) {
            TZVExport dialog;
            dialog.SetExportKind(kind);
            const QString told = dialog.findChild<QLabel *>("lblPurpose")->text();
            QVERIFY2(told.contains(ends) && told.contains("ends nothing") == (kind != 'P'), qPrintable(told));
        }
    }

    void aPupilEndsHisSchoolOnlyWithTheCopy()
    {
        Desk desk;
        desk.clinic.Run("UPDATE SchoolAttendance SET EndDate = ? WHERE SAID = 3", {DateTime(QDate(2024, 1, 10))});
        const auto ends = [&] {
            QStringList days;
            for (const int id : {1, 2, 3})
                days << CoClassAdmin::CreateRemote("localhost")->GetPupilAttendance(desk.session.ticket, id).Date("EndDate").ToQDate().toString("MMdd");
            return days.join('|');
        };
        const QString before = "0816|0816|0110";
        const TDynExportFieldsArray pupils{{.patientID = PatientID(4711), .attendanceID = 1},
                                           {.patientID = PatientID(602), .attendanceID = 2},
                                           {.patientID = PatientID(705), .attendanceID = 3}};
        SetErrorHandler([](QObject *, std::exception_ptr) {});
        desk.school->refuses = true;
        QCOMPARE(desk.Export('S', pupils, "Norra skolan", [](QWidget &window) { QVERIFY(Trigger(window, "btnSend") && window.isVisible()); }), mrCancel);
        SetErrorHandler({});
        QCOMPARE(ends(), before);

        CaseBookPaper::SetDocuments("/proc/nowhere");
        {
            Answers answers;
            QCOMPARE(desk.Export('S', pupils, "Norra skolan", [](QWidget &window) { QVERIFY(Trigger(window, "btnPrint")); }), mrCancel);
            QCOMPARE(answers.texts, QStringList("The casebook was not printed."));
        }
        QCOMPARE(ends(), before);

        desk.school->refuses = false;
        QCOMPARE(desk.Export('S', pupils, "Norra skolan", [](QWidget &window) { QVERIFY(Trigger(window, "btnSend")); }), mrOk);
        QCOMPARE(ends(), "0615|0615|0110");
        QCOMPARE(desk.clinic.Value("SELECT COUNT(*) FROM CasebookExport WHERE ExportedTo = 'Norra skolan'").toInt(), 5);       // the printout got two
        Answers answers;
        QCOMPARE(desk.Export('S', {{.patientID = PatientID(4711)}}, "Norra skolan", [](QWidget &window) { QVERIFY(Trigger(window, "btnSend")); }), mrOk);
        QCOMPARE(answers.texts, QStringList("The selected pupil does not have an school attendance."));

        desk.clinic.Run("UPDATE SchoolAttendance SET EndDate = ? WHERE SAID = 2", {DateTime(QDate(2024, 8, 16))});
        const CaseBookPaper paper;
        QCOMPARE(desk.Export('S', {pupils[1], pupils[2]}, "Norra skolan", [](QWidget &window) { QVERIFY(Trigger(window, "btnPrint")); }), mrOk);
        QCOMPARE(ends(), "0615|0615|0110");
        QCOMPARE(paper.Files().size(), 1);
        QCOMPARE(answers.texts.last(), "The casebook was not printed.\nProvsson, Nora");       // she had left already

        desk.clinic.Run("UPDATE SchoolAttendance SET StartDate = ?, EndDate = ? WHERE SAID = 2", {DateTime(QDate(2024, 7, 1)), DateTime(QDate(2024, 8, 16))});
        QCOMPARE(desk.Export('S', {pupils[1]}, "Norra skolan", [](QWidget &window) { QVERIFY(Trigger(window, "btnSend")); }), mrOk);
        QCOMPARE(ends(), "0615|0701|0110");         // he has not begun yet
    }

    void aChildGetsItsNewSchool()
    {
        Desk desk;
        const QUuid lisa("{22000000-0000-0000-0000-000000000001}"), hugoBefore("{22000000-0000-0000-0000-000000000002}"),
            hugo("{22000000-0000-0000-0000-000000000003}");
        const auto ends = [&] {
            QStringList all;
            for (const QUuid &id : {lisa, hugoBefore, hugo})
                all << desk.school->GetChildCareRegistration(desk.session.ticket, id).Date("EndDate").ToQDate().toString("MMdd");
            const Recordset admission = desk.school->GetChildHealthCare(desk.session.ticket, PatientID(513));
            return (all << admission.Date("EndDate").ToQDate().toString("MMdd") << admission.Text("SchoolAddressID")).join('|');
        };
        const auto press = [](const char *button) { return [=](QWidget &window) { QVERIFY(Trigger(window, "chkEndHealthCare") && Trigger(window, button)); }; };
        const TDynExportFieldsArray ofHugo{{PatientID(513), hugo}};
        SetErrorHandler([](QObject *, std::exception_ptr) {});
        desk.school->refuses = true;
        QCOMPARE(desk.Export('C', ofHugo, "Norra skolan", press("btnSend")), mrCancel);
        SetErrorHandler({});
        CaseBookPaper::SetDocuments("/proc/nowhere");
        const Answers answers;
        QCOMPARE(desk.Export('C', ofHugo, "Norra skolan", press("btnPrint")), mrCancel);
        QCOMPARE(ends(), "|0229|||");

        desk.school->refuses = false;
        QCOMPARE(desk.Export('C', ofHugo, "Norra skolan", press("btnSend")), mrOk);
        QCOMPARE(ends(), "|0229|0615|0615|6");
        const CaseBookPaper paper;
        QCOMPARE(desk.Export('C', {{PatientID(512), lisa}, {PatientID(513), hugoBefore}}, "BVC Norr", press("btnPrint")), mrOk);
        QCOMPARE(ends(), "0615|0229|0615|0615|6");
        QCOMPARE(paper.Files().size(), 1);

        desk.clinic.Run("UPDATE CentreRegistration SET StartDate = ?, EndDate = NULL WHERE CCItemID = ?", {DateTime(QDate(2024, 8, 20)), lisa.toString()});
        QCOMPARE(desk.Export('C', {{PatientID(512), lisa}}, "BVC Norr", press("btnSend")), mrOk);
        QVERIFY(ends().startsWith("0820|"));

        // Nobody could file the copy of a newborn, and here she would be off the list.
        desk.clinic.Run("UPDATE CentreRegistration SET EndDate = NULL WHERE CCItemID = ?", {lisa.toString()});
        desk.clinic.Run("UPDATE Patient SET CodeNumberType = 'B' WHERE PatientID = 512");
        const Answers no{mrNo};
        QCOMPARE(desk.Export('C', {{PatientID(512), lisa}}, "BVC Norr",
                             [](QWidget &window) { QVERIFY(Trigger(window, "btnSend") && window.isVisible()); }), mrCancel);
        QVERIFY(no.texts.value(0).contains("Ek, Lisa, 2022-11-20, Female has no patient ID") && ends().startsWith('|'));
    }
};

TEST_CLASS(TestCasebookExport)
#include "casebookexport.moc"
