#include "controls/richtext/richview.h"
#include "core/base/dates.h"
#include "core/facade/errors.h"
#include "core/session/ask.h"
#include "formats/messages/moduledataexchange.h"
#include "frames/patientcards.h"
#include "framework/errors.h"
#include "modules/cases_groups/cases/case_edit.h"
#include "modules/cases_groups/cases/case_mywork.h"
#include "modules/cases_groups/cases/case_overview.h"
#include "modules/cases_groups/cases/case_settings.h"
#include "modules/cases_groups/cases/case_view.h"
#include "tests/support/casebooks.h"
#include "tests/support/copylinks.h"
#include "tests/support/print/testprinter.h"
#include "tests/support/run/answers.h"
#include "tests/support/run/run.h"
#include "tests/support/treelines.h"
#include "tests/support/window/window.h"
#include "tests/support/run/questions.h"

namespace {
const QString knee = "{00000019-0000-4000-8000-000000000001}";
const QString overviewCommand = "miCasePlan;mcOverView;-1:", newCommand = "miCasePlan;mcNew;vsNew:-1:",
    editKnee = "miCasePlan;mcEdit;vsEdit:-1:CaseGUID|" + knee;

QString TextOf(const QWidget &window, const char *name)
{
    return window.findChild<QLineEdit *>(name)->text();
}

void ShowPage(QWidget &editor, int page)
{
    editor.findChild<QTabWidget *>("PageControl1")->setCurrentIndex(page);
}

void Name(const QString &name)
{
    AnswerDialog([=](QWidget &dialog) { QVERIFY(Type(dialog, "edtName", name) && (Trigger(dialog, "btnOk") || Trigger(dialog, "btnOK"))); });
}
}

class TestCases : public QObject {
    Q_OBJECT

private slots:
    void initTestCase() { RegisterModuleDataClass<TZVCaseData>(); }

    void aCaseBeginsWithATemplate()
    {
        CaseBooks desk;
        desk.Show(514);
        auto *const overview = desk.Open<TfrmCaseOverView>(overviewCommand);
        auto *const editor = desk.Open<TfrmCaseEdit>(newCommand);
        QVERIFY(!editor->HasUnsavedChanges());
        QVERIFY(Type(*editor, "cmbCaseTypes", "Ortopedi"));
        QCOMPARE(TextOf(*editor, "edtName"), "Ortopedi");
        ShowPage(*editor, 1);
        QVERIFY(Type(*editor, "cboTemplates", "Knä"));
        Name("Röntgen");
        QVERIFY(Trigger(*editor, "btnNewActivity") && Trigger(*editor, "btnActivityUp") && Trigger(*editor, "btnOccasionDown"));
        QVERIFY(Trigger(*editor, "btnSave"));
        QTRY_COMPARE(TreeLines(overview->TreeList).mid(6),
                     (QStringList{".Ortopedi", "..Kontroll", "...Anteckning", "...Kontakt", "..Första besök", "...Anteckning", "...Röntgen",
                                  "...Kontakt", "Pending", "Ended"}));
        QCOMPARE(overview->TreeList->GetFocusedRow()->GetText(0), "Ortopedi");      // "Set Ended" must not end another one
    }

    void aPlanIsReplacedOnlyWhenTheUserAgrees()
    {
        CaseBooks desk;
        desk.Show(0, 0);
        auto *const editor = desk.Open<TfrmCaseEdit>(editKnee);
        ShowPage(*editor, 1);
        const auto imageOfFirst = [&] { return ListNamed(*editor, "tlOccasion")->GetCell(2, 0)->GetImageIndex(); };
        const int ended = TZVCaseData::StatusImage(caseEnded), active = TZVCaseData::StatusImage(caseActive);
        Answers answers{mrNo, mrYes};
        QVERIFY(Type(*editor, "cboTemplates", "Knä") && imageOfFirst() == ended && !editor->HasUnsavedChanges());
        ShowPage(*editor, 0);
        QVERIFY(Type(*editor, "cmbCaseBook", "Barn") && Type(*editor, "cmbCaseBook", "Allmän"));
        ShowPage(*editor, 1);
        QCOMPARE(imageOfFirst(), ended);
        QVERIFY(Type(*editor, "cboTemplates", "Knä") && imageOfFirst() == active);
        QVERIFY(Type(*editor, "cboTemplates", "Knä"));          // nothing of one's own is lost
        QCOMPARE(answers.texts.size(), 2);
        ShowPage(*editor, 0);                                   // where he would save a case without its plan
        QVERIFY(Type(*editor, "cmbCaseBook", "Barn") && Type(*editor, "cmbCaseBook", "Allmän"));
        QCOMPARE(ListNamed(*editor, "tlOccasion")->GetRowCount(), 2);
    }

    void aCaseStaysWithTheUnitThatPlannedIt()
    {
        CaseBooks desk;
        desk.clinic.Run("UPDATE CasePlan SET UnitID = 4 WHERE CaseId = ?", {knee});
        desk.Show(0, 0);
        auto *const editor = desk.Open<TfrmCaseEdit>(editKnee);
        QVERIFY(Type(*editor, "memComment", "Ringde i dag") && Trigger(*editor, "btnSave"));
        QCOMPARE(desk.clinic.Value("SELECT UnitID FROM CasePlan WHERE Comment = 'Ringde i dag'").toInt(), 4);
    }

    void theLinkedDiagnosisIsTheChosenOne()
    {
        CaseBooks desk;
        desk.clinic.Run("UPDATE DataRow SET PatientID = 519 WHERE DataRowID = 2003");       // he is registered twice
        auto *editor = desk.Open<TfrmCaseEdit>(newCommand);
        QVERIFY(Type(*editor, "cmbCaseTypes", "Ortopedi") && Type(*editor, "edtName", "Tryck"));
        QVERIFY(Type(*editor, "cmbCaseTypes", "Ortopedi"));         // who looks at the types and leaves the same one keeps his name
        QVERIFY(Trigger(*editor, "rdoHealthIssue") && Trigger(*editor, "rdoDiagnose"));
        QVERIFY(Type(*editor, "cmbDiagnoses", "Behandling med blodförtunnande medel"));
        QCOMPARE(TextOf(*editor, "edtText"), "Förmaksflimmer");                 // which that complements
        QVERIFY(Type(*editor, "cmbDiagnoses", "Hypertoni"));
        QVERIFY(Trigger(*editor, "rdoEnded") && Type(*editor, "calTo", "+3") && Trigger(*editor, "btnSave"));
        QCOMPARE(desk.clinic.Value("SELECT DiagnoseDataRowID FROM CasePlan WHERE Name = 'Tryck'").toInt(), 2003);

        // Filling the form is not a user who chooses type and status.
        const QString id = desk.clinic.Value("SELECT CaseId FROM CasePlan WHERE Name = 'Tryck'").toString();
        editor = desk.Open<TfrmCaseEdit>(caseCommand.Text(miCasePlan, mcEdit, vsEdit, id));
        QCOMPARE(TextOf(*editor, "edtName") + TextOf(*editor, "edtCode") + TextOf(*editor, "edtText"), "TryckI10Hypertoni");
        QCOMPARE(TextOf(*editor, "calTo"), DateToDisplayString(false, Today().AddDays(3)));
        QVERIFY(!editor->HasUnsavedChanges() && editor->findChild<QComboBox *>("cmbDiagnoses")->count() > 1);

        QVERIFY(Trigger(*editor, "rdoActive") && TextOf(*editor, "calTo").isEmpty() && Trigger(*editor, "rdoEnded"));
        QCOMPARE(TextOf(*editor, "calTo"), DateToDisplayString(false, Today().AddDays(3)));         // he has only tried another status
        QVERIFY(Trigger(*editor, "rdoActive") && TextOf(*editor, "calTo").isEmpty());
        const QString day = DateToDisplayString(false, Today().AddDays(-3));
        QVERIFY(Type(*editor, "calTo", day) && Trigger(*editor, "rdoEnded"));
        QCOMPARE(TextOf(*editor, "calTo"), day);
        QVERIFY(Trigger(*editor, "rdoActive") && Trigger(*editor, "btnSave"));
        desk.clinic.Run("UPDATE DataRow SET Deleted = 1 WHERE DataRowID = 2003");       // it was another patient's
        editor = desk.Open<TfrmCaseEdit>(caseCommand.Text(miCasePlan, mcEdit, vsEdit, id));
        QCOMPARE(TextOf(*editor, "edtCode") + TextOf(*editor, "edtText"), "");

        desk.clinic.Add(20, {{"Code", "J20.9"}, {"Name", "Akut bronkit"}}, 516);
        PostAppMessage({.number = amDataRowNew, .sender = miDiagnose, .party = desk.active->GetParty()->Key(), .patient = PatientID(516)});
        const auto *const offered = editor->findChild<QComboBox *>("cmbDiagnoses");
        QTRY_VERIFY2(offered->findText("Akut bronkit", Qt::MatchContains) > 0, "whoever finds it missing enters it, and comes back");

        desk.Show(4711);        // his issue began "Hösten 2019"
        editor = desk.Open<TfrmCaseEdit>(newCommand);
        QVERIFY(Trigger(*editor, "rdoHealthIssue") && Type(*editor, "cmbDiagnoses", "Astma"));
        QCOMPARE(TextOf(*editor, "edtText"), "Astma");
    }

    void whatIsTypedIsChosen()
    {
        CaseBooks desk;
        auto *const editor = desk.Open<TfrmCaseEdit>(newCommand);
        auto *const types = editor->findChild<QComboBox *>("cmbCaseTypes"), *const diagnoses = editor->findChild<QComboBox *>("cmbDiagnoses");
        QTest::keyClicks(types, "reh");
        QVERIFY(types->hasFocus());                     // the letters that follow belong there, too
        QTest::keyClick(types, Qt::Key_Tab);
        QCOMPARE(types->currentText() + '|' + TextOf(*editor, "edtName"), "Rehabilitering|Rehabilitering");
        QVERIFY(editor->findChild<QLineEdit *>("edtName")->hasFocus());
        types->setFocus();
        QTest::keyClicks(types, "ort");
        QTest::keyClick(types, Qt::Key_Return);
        QCOMPARE(editor->findChild<QLineEdit *>("edtName")->selectedText(), "Ortopedi");        // or another name would be typed behind it
        for (const auto &[typed, linked] : {std::pair{"Hyperkalemi", ""}, {"Hypertoni", "Hypertoni"}}) {       // he has the second alone
            diagnoses->setFocus();
            QTest::keyClicks(diagnoses, typed);
            QTest::keyClick(diagnoses, Qt::Key_Tab);
            QCOMPARE(TextOf(*editor, "edtText"), linked);
        }
    }

    void everySaveChecksAndNoneDoubles()
    {
        CaseBooks desk;
        desk.Show(0, 0);
        desk.active->GetParty()->workFor = desk.session.user;
        auto *const editor = desk.Open<TfrmCaseEdit>(newCommand);
        Answers answers;
        QVERIFY(Type(*editor, "cmbCaseTypes", "Ortopedi") && Trigger(*editor, "btnDelCareLiable") && !editor->Save());
        SetChoosePatients([] { return QList{PatientID(515), PatientID(516)}; });
        const auto reset = qScopeGuard([] { SetChoosePatients({}); });
        QVERIFY(Trigger(*editor, "btnAddPatient") && !editor->Save());
        QVERIFY(Type(*editor, "cmbCaseBook", "Arkiv") && !editor->Save());
        QCOMPARE(answers.texts, (QStringList{"Select a patient before saving", "Select a casebook before saving", "Select a care provider before saveing"}));

        AnswerDialog([](QWidget &dialog) {
            dialog.findChild<QListWidget *>("lbUsers")->setCurrentRow(1);
            QVERIFY(Trigger(dialog, "btnSelect") && Trigger(dialog, "btnOK"));
        });
        QVERIFY(Trigger(*editor, "btnAddCareliable"));
        QCOMPARE(ErrorOf([&] { editor->Save(); }), erNoWriteAccess);
        QVERIFY(Type(*editor, "cmbCaseBook", "Allmän"));
        ShowPage(*editor, 1);
        QVERIFY(Type(*editor, "cboTemplates", "Knä") && editor->Save() && editor->Save());
        const CaseRows stored = Ask(&ICasePlan::GetPatientCases, PatientID(515), CaseBookID(7));
        QCOMPARE((QList{stored[cpCase].RecordCount(), stored[cpOccasions].RecordCount(), stored[cpCareProviders].RecordCount()}), (QList{1, 2, 1}));
    }

    void inPatientAdministrationTheCasebookIsChosen()
    {
        CaseBooks desk;
        auto party = std::make_unique<TZVParty>();
        desk.session.Open(*party, 515, patientAdministration.value);
        TZVFramesetContainer container(ckPatAdmin);
        container.SetParty(std::move(party));
        container.show();
        container.FirstActivation();
        container.ExecuteCommand(newCommand);
        TZVFrame *const editor = container.GetActiveFrame();
        QVERIFY(editor && Type(*editor, "cmbCaseBook", "Barn") && Type(*editor, "cmbCaseTypes", "Ortopedi") && Trigger(*editor, "btnSave"));
        QCOMPARE(desk.clinic.Value("SELECT JournalTypeID FROM CasePlan WHERE PatientID = 515").toInt(), 9);
    }

    void sentRecordsAreLinked()
    {
        CaseBooks desk;
        desk.Show(514);
        auto *const overview = desk.Open<TfrmCaseOverView>(overviewCommand);
        CopyLinks({{CaseBookID(7), DataRowID(3002), PatientID(514), miWarning}, {CaseBookID(7), DataRowID(2003), PatientID(516), miDiagnose}});
        desk.active->ExecuteCommand("miCasePlan;mcEdit;vsNew:-1:PasteLink");
        TZVFrame *const editor = desk.active->GetActiveFrame();
        QVERIFY(Type(*editor, "cmbCaseTypes", "Ortopedi") && Trigger(*editor, "btnSave"));
        QTRY_VERIFY(Pick(overview->TreeList, "Ortopedi"));
        QCOMPARE(overview->TreeList->GetFocusedRow()->GetCell(2)->GetImageIndex(), 4);
        const Recordset links = Ask(&ICasePlan::GetPatientCases, PatientID(514), CaseBookID(7))[cpLinks];
        QCOMPARE((QList{links.RecordCount(), links.Int("DataRowID")}), (QList{1, 3002}));
    }

    void statusAndDeviation()
    {
        CaseBooks desk;
        desk.Show(514);
        auto *const overview = desk.Open<TfrmCaseOverView>(overviewCommand);
        TZVTreeList *const list = overview->TreeList;
        const auto marks = [&](int column) {
            TZVTreeListRow *const row = list->GetRow(list->FindRow(0, "Kontroll"));
            return QList{row->GetCell(column)->GetImageIndex(), row->GetChild(0)->GetCell(column)->GetImageIndex(),
                         row->GetChild(1)->GetCell(column)->GetImageIndex()};
        };
        QVERIFY(Pick(list, "Kontroll") && Trigger(*overview, "SetEnded") && Trigger(*overview, "btnRemark"));
        QCOMPARE(marks(3), (QList{0, 0, 0}));
        QCOMPARE(marks(1), (QList{2, -1, -1}));
        AnswerDialog([](QWidget &dialog) { QVERIFY(Type(dialog, "memComment", "Uteblev") && Trigger(dialog, "btnOk")); });
        QVERIFY(Trigger(*overview, "btnComment"));
        QCOMPARE(list->GetFocusedRow()->GetText(7), "Uteblev");

        QVERIFY(Pick(list, "Knäbesvär") && Trigger(*overview, "SetEnded"));
        QCOMPARE(list->GetFocusedRow()->GetParent()->GetText(0) + list->GetFocusedRow()->GetText(5), "Ended" + DateToDisplayString(false, Today()));
        QVERIFY(Trigger(*overview, "setActive"));
        QCOMPARE(list->GetFocusedRow()->GetParent()->GetText(0) + list->GetFocusedRow()->GetText(5), "Active");
        desk.clinic.Run("UPDATE CasePlan SET EndDate = ? WHERE CaseId = ?", {Today().AddDays(30), knee});       // as planned
        QVERIFY(Trigger(*overview, "setPending"));
        QCOMPARE(list->GetFocusedRow()->GetParent()->GetText(0) + list->GetFocusedRow()->GetText(5),
                 "Pending" + DateToDisplayString(false, Today().AddDays(30)));

        const auto request = NewZRKModuleDataExchange();
        Pick(list, "Kontroll");
        overview->FillTransferData(request);
        const auto detail = request.Appointment().AppointmentDetail().Items(0);
        QCOMPARE(detail.PlannedProcedures() + '|' + detail.Cause(), "Anteckning, Kontakt|Knäbesvär, Kontroll");
        QCOMPARE(request.Datarow().Items(0).PatientID(), 514);
    }

    void aPlanThatAColleagueHasChangedIsNotMarkedBlindly()
    {
        CaseBooks desk;
        desk.Show(514);
        auto *const overview = desk.Open<TfrmCaseOverView>(overviewCommand);
        CaseRows rows = Ask(&ICasePlan::GetCase, knee);
        Occasions plan = ReadPlans(rows[cpOccasions], rows[cpActivities]).value(knee);
        std::swap(plan[0], plan[1]);
        WritePlan(plan, rows[cpOccasions], rows[cpActivities]);
        Ask(&ICasePlan::SaveCase, rows);
        InstallErrorHandler();
        Answers answers;
        Pick(overview->TreeList, "Kontroll")->SetChecked(true);
        QVERIFY(Trigger(*overview, "btnRemark"));
        QCOMPARE(answers.texts.size(), 1);
        QCOMPARE(Ask(&ICasePlan::GetCase, knee)[cpCase].Int("Version"), 4);
        QTRY_COMPARE(TreeLines(overview->TreeList)[2], "..Kontroll");
        QVERIFY(!overview->TreeList->GetFocusedRow() && !overview->TreeList->GetCheckedCount());       // nor is what stands there now
    }

    void whatACasebookRefusesIsNotRun()
    {
        CaseBooks desk;
        desk.Show(514, 10);
        auto *const overview = desk.Open<TfrmCaseOverView>(overviewCommand);
        QStringList commands;
        overview->owner.executeCommand = [&](QObject *, const QString &text) { commands << text; };
        Answers answers{mrNo, mrYes, mrYes};
        QVERIFY(Pick(overview->TreeList, "Start") && Trigger(*overview, "btnRun") && Trigger(*overview, "btnRun"));
        QVERIFY(Pick(overview->TreeList, "Vaccin") && Trigger(*overview, "btnRun"));
        QVERIFY(Pick(overview->TreeList, "Kontakt") && Trigger(*overview, "btnRun"));
        QCOMPARE(answers.texts.size(), 3);
        QCOMPARE(commands, (QStringList{"MkMacro#miBookMemo;mcNew;-1:#Halt#miContact;mcNew;-1:", "miContact;mcNew;-1:"}));
    }

    void tickedLinesStandForTheirCase()
    {
        CaseBooks desk;
        desk.Show(0, 0);
        TZVFramesetContainer &myWork = *desk.active;
        auto *const unit = desk.Open<TfrmCaseMyWorkOverView>(overviewCommand);
        desk.Show(514);
        auto *const overview = desk.Open<TfrmCaseOverView>(overviewCommand);
        Pick(overview->TreeList, "Kontroll")->SetChecked(true);
        Pick(overview->TreeList, "Knäbesvär")->SetChecked(true);
        QVERIFY(Pick(overview->TreeList, "Första besök") && Trigger(*overview, "btnRemark"));       // the ticks are for what follows
        TestPrinter printer;
        TestPrinter::Confirm();
        overview->Print();
        QCOMPARE(printer.jobs, 1);
        Answers answers{mrOk};
        QVERIFY(Pick(overview->TreeList, "Knäbesvär") && Trigger(*overview, "btnDelete"));
        QCOMPARE(Questions(answers), QStringList{"Do you want to delete 2 registrations?"});
        QVERIFY(answers.texts[0].contains("\r\n\r\nKnäbesvär, "));          // the whole case, not the step that is ticked
        QCOMPARE(TreeLines(overview->TreeList), (QStringList{"Active", "Pending", "Ended"}));
        desk.GoTo(myWork);
        QTRY_VERIFY(!Pick(unit->TreeList, "Knäbesvär"));

        const QString axel = desk.clinic.Value("SELECT CaseId FROM CasePlan WHERE Name = 'Axel'").toString();
        Ask(&ICasePlan::SaveCase, Ask(&ICasePlan::GetCase, axel));          // a colleague
        Answers overtaken{mrOk, mrOk};
        QVERIFY(Pick(unit->TreeList, "Axel") && Trigger(*unit, "btnDelete"));
        QVERIFY(overtaken.texts.value(1).startsWith("Somebody else"));
        QVERIFY(Pick(unit->TreeList, "Axel"));
    }

    void aFormerVersionIsShownAndPrinted()
    {
        CaseBooks desk;
        desk.Show(514);
        auto *const view = desk.Open<TfrmCaseView>("miCasePlan;mcView;vsView:-1:IPGUID|" + knee);
        QVERIFY(view->findChild<TRichView *>()->toPlainText().contains("Träning och kontroll"));
        view->findChild<QAction *>("btnEdit")->trigger();
        QVERIFY(qobject_cast<TfrmCaseEdit *>(desk.active->GetActiveFrame()));

        struct Former : TfrmCaseView { using TfrmCaseView::ShowVersion; };
        auto *const again = desk.Open<TfrmCaseView>(CaseItem{knee}.ViewCommand());
        (again->*&Former::ShowVersion)(1);
        QVERIFY(!Trigger(*again, "btnEdit"));
        TestPrinter printer;
        TestPrinter::Confirm();
        again->Print();
        QVERIFY2(printer.words.contains("Pending") && printer.words.contains("Väntar på första besök.")
                 && printer.words.contains("Version 1 of 3"), qPrintable(printer.words));

        desk.Show(516);
        InstallErrorHandler();
        QVERIFY_THROWS_EXCEPTION(Error, desk.Open<TZVFrame>(editKnee));
    }

    void myWorkFiltersAndPrints()
    {
        CaseBooks desk;
        desk.Show(0, 0);
        auto *const overview = desk.Open<TfrmCaseMyWorkOverView>(overviewCommand);
        const auto filter = [providers = overview->findChild<QComboBox *>("cmbcareliables")](const QString &name) {
            providers->setCurrentText(name);
            emit providers->activated(providers->currentIndex());
        };
        filter("Bo Strand");
        QCOMPARE(TreeLines(overview->TreeList, 3), (QStringList{"Active", ".Rehabilitering", "..Axel", "Pending", "Ended"}));
        TestPrinter printer;
        TestPrinter::Confirm();
        overview->Print();
        QVERIFY(printer.words.contains("19800214-T044 Berg, Anna Samtalsserie Pending"));

        filter("Show all");
        Pick(overview->TreeList, "Knäbesvär")->SetChecked(true);
        Pick(overview->TreeList, "Axel")->SetChecked(true);
        TestPrinter::Confirm();
        overview->Print();
        QCOMPARE(printer.jobs, 3);
        QVERIFY(printer.words.contains("Persson, Karl") && printer.words.contains("Axel") && !printer.words.contains("Knäbesvär"));
    }

    void aCaseBookPrintsItsOwnCasesOnly()
    {
        CaseBooks desk;
        desk.Show(514);
        TestPrinter printer;
        TestPrinter::Confirm();
        desk.Open<TfrmCaseOverView>(overviewCommand)->Print();
        QVERIFY2(printer.words.contains("19800214-T044 Berg, Anna Knäbesvär Active"), qPrintable(printer.words));
        QVERIFY2(!printer.words.contains("Persson") && !printer.words.contains("Samtalsserie"), qPrintable(printer.words));
    }

    void theLongestTextsArePrintedWhole()
    {
        CaseBooks desk;
        const QString name = QString("Smärta āø <b>, ").repeated(6) + "till slut", comment = QString("Träning och kontroll. ").repeated(40) + "Sist.";
        desk.clinic.Run("UPDATE CasePlan SET Name = ?, Comment = ? WHERE CaseId = ?", {name, comment, knee});
        desk.Show(514);
        auto *const overview = desk.Open<TfrmCaseOverView>(overviewCommand);
        TestPrinter printer;
        for (const bool asCard : {false, true}) {
            Pick(overview->TreeList, "till slut")->SetChecked(asCard);
            TestPrinter::Confirm();
            overview->Print();
            QVERIFY2(printer.words.contains(name) && printer.words.contains(comment), qPrintable(printer.words));
        }
    }

    void aTemplateThatAColleagueChangesIsNotChangedByPlace_data()
    {
        QTest::addColumn<QString>("button");
        for (const char *const button : {"btnDeleteOccasion", "btnDeleteActivity", "btnOccasionUp", "btnEditTemplate"})
            QTest::newRow(button) << button;
    }
    void aTemplateThatAColleagueChangesIsNotChangedByPlace()
    {
        QFETCH(QString, button);
        CaseBooks desk({}, "nils");
        desk.Show(514);
        const std::unique_ptr<QWidget> page(desk.active->FindModule(miCasePlan)->CreateModuleFrame(nullptr, TZVOpenModuleCommand("miCasePlan;mcSettings;-1:7")));
        static_cast<TZVSettingsFrame &>(*page).LoadSettings();
        page->show();
        const auto choose = [&] {
            ListNamed(*page, "tlTemplates")->SetSelectedRow(0);
            ListNamed(*page, "tlOccasion")->SetSelectedRow(ListNamed(*page, "tlOccasion")->GetRowCount() - 1);
            ListNamed(*page, "tlActivity")->SetSelectedRow(0);
        };
        choose();
        const auto templates = CoOccasionTemplate::CreateRemote("localhost");
        const Ticket colleague = desk.clinic.Login("nils");
        templates->DeleteActivityTemplate(colleague, 1, 0, 1, 0);
        const auto stored = [&] { return Ask(&IOccasionTemplate::GetTemplates, CaseBookID(7)).Save() + templates->GetTemplate(colleague, 1)[1].Save(); };
        const QByteArray left = stored();
        InstallErrorHandler();
        Answers answers;
        if (button == "btnEditTemplate")
            Name("Höft");
        QVERIFY(Trigger(*page, button.toLatin1()));
        QCOMPARE(answers.texts, QStringList{"The template has been changed by somebody else."});
        QCOMPARE(stored(), left);
        choose();
        QCOMPARE(TreeLines(ListNamed(*page, "tlActivity")), QStringList{"Kontakt"});
        QVERIFY(Trigger(*page, "btnDeleteActivity") && Trigger(*page, "btnDeleteOccasion"));
        QCOMPARE(answers.texts.size(), 1);
    }

    void templatesAreStoredAtOnceAndNeverLost()
    {
        CaseBooks desk({}, "nils");
        desk.Show(514);
        const std::unique_ptr<QWidget> page(desk.active->FindModule(miCasePlan)->CreateModuleFrame(nullptr, TZVOpenModuleCommand("miCasePlan;mcSettings;-1:7")));
        static_cast<TZVSettingsFrame &>(*page).LoadSettings();
        page->show();
        Name("Axel");
        QVERIFY(Trigger(*page, "btnNewTemplate"));
        for (const auto &[button, name] : {std::pair{"btnNewOccasion", "Första besök"}, {"btnNewActivity", "Anteckning"}, {"btnNewOccasion", "Slut"}}) {
            Name(name);
            QVERIFY(Trigger(*page, button));
        }
        QVERIFY(Trigger(*page, "btnOccasionUp") && Trigger(*page, "btnDeleteOccasion"));
        QCOMPARE(TreeLines(ListNamed(*page, "tlTemplates")), (QStringList{"Axel", "Knä"}));
        const auto stored = [] { return Ask(&IOccasionTemplate::GetTemplate, Ask(&IOccasionTemplate::GetTemplates, CaseBookID(7)).Int("OccasionTemplateID")); };
        QCOMPARE(stored()[0].Text("Name") + stored()[1].Text("SortOrderOcc") + stored()[1].Text("Name"), "Första besök0Anteckning");

        InstallErrorHandler();
        Answers answers;
        desk.clinic.Run("UPDATE UserUnit SET AdminLevel = 0 WHERE UserID = 16");
        Name("Mer");
        QVERIFY(Trigger(*page, "btnNewOccasion"));
        QCOMPARE(answers.texts.size(), 1);
        QCOMPARE(TreeLines(ListNamed(*page, "tlOccasion")), QStringList{"Första besök"});

        desk.session.adminLevel = 0;
        const TZVCaseSettingsFrame refused(nullptr);
        QVERIFY(refused.findChild<QLabel *>("Label1")->text().startsWith("You are not authorized") && !ListNamed(refused, "tlTemplates"));
    }
};

TEST_CLASS(TestCases)
#include "cases.moc"
