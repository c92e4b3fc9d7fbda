#include "controls/fields/monthcalendar.h"
#include "frames/addresses/addresslist.h"
#include "frames/patientcards.h"
#include "framework/errors.h"
#include "modules/child_health/childcare/childcare_edit.h"
#include "modules/child_health/childcare/childcare_overview.h"
#include "modules/child_health/childcare/childcare_overview_user.h"
#include "modules/child_health/childcare/childcare_plugin.h"
#include "modules/child_health/childcare/childcare_view.h"
#include "tests/modules/child_health/childdesk.h"
#include "tests/support/casebookcopy.h"
#include "tests/support/casebookpaper.h"
#include "tests/support/treelines.h"
#include "tests/support/run/questions.h"

namespace {
const QString overview = "miChildCare;mcOverView;-1:", newCentre = "miChildCare;mcNew;vsNew:-1:", newPeriod = "miChildCare;mcCustom2;vsNew:-1:";

QString TextIn(const QWidget &frame, const char *name) { return frame.findChild<QLineEdit *>(name)->text(); }

void Leave(QWidget &frame, const char *name)
{
    QFocusEvent out(QEvent::FocusOut, Qt::TabFocusReason);
    QApplication::sendEvent(frame.findChild<QWidget *>(name), &out);
    QApplication::processEvents();
}

void TickAll(TZVTreeList *list)
{
    for (TZVTreeListRow *row = list->GetRow(0); row; row = row->GetNext())
        row->SetChecked(row->GetCanCheck());
}

bool AddPeriod(ChildDesk &desk, const char *from, const char *to)
{
    auto &edit = *desk.Open<TfrmChildCareCareEdit>(newPeriod);
    return Type(edit, "ddcalRegistered", from) && Type(edit, "ddcalDischarged", to) && Type(edit, "cboSchool", "Förskolan Solen") && Trigger(edit, "btnSave");
}
}

class TestChildCare : public QObject {
    Q_OBJECT

private slots:
    void oneAdmissionWithItsFindingsAndDischarge()
    {
        ChildDesk desk;
        auto &module = static_cast<TZVChildCareData &>(*desk.active->FindModule(miChildCare));
        const auto open = [&] {
            module.findChild<QAction *>("act07NewChildHealthCare")->trigger();
            return desk.Front<TfrmChildCareAdmitEdit>();
        };
        const auto stored = [] { return Ask(&IChildCare::GetPatientAdmissions, PatientID(ChildDesk::lisa)); };
        auto *edit = open();
        QVERIFY(!IsToolOn(*edit, "btnSave") && !Type(*edit, "cboSchool", "Norra skolan") && Trigger(*edit, "rdgOAERightNo") && Trigger(*edit, "btnSave"));
        QCOMPARE(MiniLines(*desk.Mini("miChildCare;mcMini;MMChildCareAdmit")), "OAE right ear u:a No");
        QVERIFY(!module.NewMenu()->actions().first()->isEnabled());
        TfrmPreViewRich preview;
        module.ShowRecord(preview, admissionKind, stored().Text("CCAdmittedID"), false);
        const QString shown = preview.RichView1->toPlainText();
        QVERIFY2(shown.contains("OAE-test right ear:") && !shown.contains("Foster child:"), qPrintable(shown));         // nobody has been asked

        edit = open();
        QCOMPARE(edit->windowTitle(), "Edit child health care");
        QVERIFY(Trigger(*edit, "chkDischarge") && Type(*edit, "cboSchool", "Norra skolan") && !Trigger(*edit, "Button1"));
        QCOMPARE(TextIn(*edit, "ddcalDischarged"), "2024-06-15");
        QVERIFY(Type(*edit, "ddcalDischarged", ""));
        Leave(*edit, "ddcalDischarged");
        QCOMPARE(TextIn(*edit, "ddcalDischarged"), "2024-06-15");
        {
            const Answers answers;
            QVERIFY(Type(*edit, "ddcalDischarged", "2024-06-14") && Trigger(*edit, "btnSave") && edit->HasUnsavedChanges());      // registered on the 15th
            QCOMPARE(answers.texts, QStringList("Start date can not be later then end date"));
        }
        QVERIFY(Type(*edit, "ddcalDischarged", "2024-06-20") && Trigger(*edit, "chkDischarge") && Trigger(*edit, "chkDischarge"));       // by mistake
        QCOMPARE(TextIn(*edit, "ddcalDischarged") + edit->findChild<QComboBox *>("cboSchool")->currentText(), "2024-06-20Norra skolan");
        QVERIFY(Type(*edit, "ddcalDischarged", "") && Type(*edit, "txtChildOrder", "12") && edit->Save());
        QCOMPARE(stored().Text("EndDate") + ' ' + stored().Text("SchoolAddressID") + ' ' + stored().Text("ChildInOrder"), "2024-06-15 6 12");
        QCOMPARE(open(), edit);
        QVERIFY(Trigger(*edit, "chkDischarge") && Trigger(*edit, "rdgOAERightUnknown") && Trigger(*edit, "btnSave"));
        QVERIFY(stored().RecordCount() == 1 && stored().IsNull("EndDate") && stored().IsNull("SchoolAddressID") && stored().IsNull("OAERightEarUA"));
    }

    void aRefusedRegistrationIsNotLost()
    {
        ChildDesk desk;
        auto *const edit = desk.Open<TfrmChildCareEdit>(newCentre);
        const Answers answers{mrOk, mrCancel};
        QVERIFY(!Trigger(*edit, "btnPatient") && Type(*edit, "cboChildCareCenter", "BVC Norr") && Trigger(*edit, "btnSave") && Trigger(*edit, "btnAvbryt"));
        QCOMPARE(answers.texts.size(), 2);
        QCOMPARE(answers.texts.first(), "Start/end date overlapps a previous child care center registration");
        QVERIFY(desk.Front<TfrmChildCareEdit>() == edit && IsToolOn(*edit, "btnSave"));

        desk.Show(ChildDesk::hugo, 9);
        auto *const closed = desk.Open<TfrmChildCareEdit>("miChildCare;mcEdit;vsEdit:-1:CCGUID|{22000000-0000-0000-0000-000000000002}");
        QCOMPARE(ChoiceText(*closed, "cboChildCareCenter"), "BVC Söder");
        QVERIFY(!closed->HasUnsavedChanges());

        // Who was slower than a colleague is told what to do.
        Ask(&IChildCare::ChangeResponsible, 0, QStringList("{22000000-0000-0000-0000-000000000002}"));
        InstallErrorHandler();
        QVERIFY(Type(*closed, "memInfoComment", "Flyttar") && Trigger(*closed, "btnSave") && closed->HasUnsavedChanges());
        QVERIFY2(answers.texts.last().startsWith("Somebody else has changed this"), qPrintable(answers.texts.last()));
    }

    void aPassedCentreTakesNoResponsibleAway()
    {
        ChildDesk desk;
        desk.clinic.Run("INSERT INTO AddressUsage (AddressID, AddressUsageID) VALUES (2201, 3)");
        auto *const edit = desk.Open<TfrmChildCareEdit>("miChildCare;mcEdit;vsEdit:-1:CCGUID|{22000000-0000-0000-0000-000000000001}");
        QVERIFY(Type(*edit, "cboResponsible", "Bo Lind") && Type(*edit, "cboChildCareCenter", "BVC Söder"));
        QCOMPARE(ChoiceText(*edit, "cboResponsible"), "");
        QVERIFY(Type(*edit, "cboChildCareCenter", "BVC Norr"));
        QCOMPARE(ChoiceText(*edit, "cboResponsible"), "Bo Lind");
    }

    void aColleagueHasAdmittedTheChildMeanwhile()
    {
        ChildDesk desk;
        desk.active->FindModule(miChildCare)->findChild<QAction *>("act07NewChildHealthCare")->trigger();
        auto *const edit = desk.Front<TfrmChildCareAdmitEdit>();
        const auto admit = [](int ended) {
            Recordset row = Ask(&IChildCare::NewAdmission);
            row.Append();
            row.Set("PatientID", ChildDesk::lisa);
            row.Set("StartDate", Today().AddDays(-ended));
            if (ended)
                row.Set("EndDate", Today());
            row.Post();
            return Ask(&IChildCare::SaveAdmission, row);
        };
        admit(10);                              // she was here before
        const QString other = admit(0);
        const Answers answers;
        QVERIFY(Type(*edit, "memInfoComment", "Inflyttad") && Trigger(*edit, "btnSave") && edit->HasUnsavedChanges());
        QCOMPARE(answers.texts, QStringList("The child is already registered to child health care. Open that registration."));
        QCOMPARE(Ask(&IChildCare::GetPatientAdmissions, PatientID(ChildDesk::lisa)).RecordCount(), 2);
        Ask(&IChildCare::DeleteAdmission, other, 1);
        QVERIFY(edit->Save());
    }

    void aPeriodHasOneAddress()
    {
        ChildDesk desk;
        auto *edit = desk.Open<TfrmChildCareCareEdit>(newPeriod);
        const Answers answers;
        QVERIFY(Type(*edit, "memInfoComment", "Halvtid") && Trigger(*edit, "btnSave") && Trigger(*edit, "chkDischarge"));
        QVERIFY(Type(*edit, "txtName", "Mormor") && Type(*edit, "txtCity", "Riga"));
        for (const auto &[zipCode, city] : {std::pair("LV-1010", "Riga"), {"111 11", "Norrstad"}}) {      // the first is not in the register
            QVERIFY(Type(*edit, "txtZipCodeOther", zipCode));
            Leave(*edit, "txtZipCodeOther");
            QCOMPARE(TextIn(*edit, "txtCity"), city);
        }
        QVERIFY(Type(*edit, "ddcalDischarged", "2024-06-14") && Trigger(*edit, "btnSave") && Type(*edit, "ddcalDischarged", "2024-06-15")
                && Trigger(*edit, "btnSave"));
        QCOMPARE(answers.texts,
                 (QStringList{"You have to enter address information or choose an address from the listbox.",
                              "Start date can not be later then end date"}));

        auto *const list = desk.Open<TfrmChildCareOverView>(overview);
        QVERIFY(Pick(list->TreeList, "Mormor") && !IsToolOn(*list, "btnExport") && Trigger(*list, "btnEdit"));
        edit = desk.Front<TfrmChildCareCareEdit>();
        QVERIFY(Trigger(*edit, "chkDischarge") && Type(*edit, "cboSchool", "Förskolan Solen") && Trigger(*edit, "btnSave"));
        QVERIFY(Ask(&IChildCare::GetPatientChildCarePeriods, PatientID(ChildDesk::lisa)).IsNull("Name"));
        QVERIFY(Trigger(*desk.Open<TfrmChildCareOverView>(overview), "btnView"));
        auto *const view = desk.Front<TfrmChildCareCareView>();
        QVERIFY(PreviewWords(*view).contains("Cared at: Förskolan Solen Address 1: Solgatan 5") && IsToolOn(*view, "btnEdit"));
        ChooseFirstVersion(*view);
        QVERIFY(PreviewWords(*view).contains("Cared at: Mormor ZipCode: 111 11 City: Norrstad") && !IsToolOn(*view, "btnEdit"));
    }

    void aClosedPlaceLeavesNothingChosen()
    {
        ChildDesk desk(ChildDesk::lisa, "nils");
        auto *const edit = desk.Open<TfrmChildCareCareEdit>(newPeriod);
        AnswerDialog([](QWidget &book) {
            Type(book, "edtSearch", "North Lab");
            book.findChild<TZVAddressListFrame *>()->TreeList->SetSelectedRow(0);
            Trigger(book, "btnOK");
        });
        QVERIFY(Trigger(*edit, "Button1") && IsToolOn(*edit, "btnSave"));
        QCOMPARE(ChoiceText(*edit, "cboSchool"), "North Lab");
        const Answers answers{mrYes};
        QVERIFY(Trigger(*edit, "Button2") && !edit->Save());
        QCOMPARE(ChoiceText(*edit, "cboSchool"), "");
    }

    void theOverviewPartsWhatHoldsToday()
    {
        ChildDesk desk(ChildDesk::hugo);
        QVERIFY(AddPeriod(desk, "2024-01-08", "2024-06-15") && AddPeriod(desk, "2024-06-16", "2024-12-20") && AddPeriod(desk, "2023-01-09", "2024-06-14"));
        auto *const list = desk.Open<TfrmChildCareOverView>(overview);
        QCOMPARE(TreeLines(list->TreeList).join('|'), "Current|.Child care centre|..2024-03-01|.Child health care|..2022-01-10|.Child care|..2024-01-08|"
                                                      "Previous/Future|.Child care centre|..2022-01-10|.Child health care|.Child care|..2024-06-16|..2023-01-09");
        list->findChild<QRadioButton *>("rbDateAsc")->setChecked(true);
        QVERIFY(TreeLines(list->TreeList).join('|').endsWith("..2023-01-09|..2024-06-16"));
        TestPrinter printer;
        TestPrinter::Confirm();
        list->Print();
        QVERIFY2(printer.words.contains("2022-01-10 2024-02-29 BVC Söder") && printer.words.contains("2024-12-20 Förskolan Solen")
                     && printer.words.contains("From To Comment 2022-01-10"), qPrintable(printer.words));

        QCOMPARE(MiniLines(*desk.Mini("miChildCare;mcMini;MMChildCareCenter")), "* 2024-03-01 BVC Norr|2022-01-10 - 2024-02-29 BVC Söder");
        const auto mini = desk.Mini("miChildCare;mcMini;MMChildCare");
        QVERIFY(MiniLines(*mini).contains("|* 2024-01-08 - 2024-06-15"));
        const Answers answers{mrOk};
        QVERIFY(Pick(list->TreeList, "2024-01-08") && Trigger(*list, "btnDelete"));
        QTRY_COMPARE(MiniLines(*mini), "2024-06-16 - 2024-12-20 Förskolan Solen|2023-01-09 - 2024-06-14 Förskolan Solen");
    }

    void myWorkListsTheChildrenOfACentre()
    {
        ChildDesk desk(0);
        auto *const edit = desk.Open<TfrmChildCareEdit>(newCentre);
        SetChoosePatients([] { return QList{PatientID(4711)}; });
        QVERIFY(Type(*edit, "cboChildCareCenter", "BVC Norr") && !IsToolOn(*edit, "btnSave") && !Trigger(*edit, "ButtonNew"));
        QVERIFY(Trigger(*edit, "btnPatient") && Trigger(*edit, "btnSave"));
        QCOMPARE(desk.clinic.Value("SELECT ChildCareCentralID FROM CentreRegistration WHERE PatientID = 4711").toInt(), 5);

        desk.clinic.Run("UPDATE Patient SET BirthDate = NULL WHERE PatientID = 512");           // no years leave her out
        auto *const list = desk.Open<TfrmChildCareOverViewUser>(overview);
        QCOMPARE(TreeLines(list->TreeList, 1).join('|'), "BVC Norr|.Ek, Hugo|.Ek, Lisa");       // Per is too old
        QVERIFY(!Type(*list, "cbSelectUnit", "BVC Söder") && Type(*list, "cbSelectCareliable", "Eva Lund") && Type(*list, "ddSelectDate", "2024-02-15"));
        QVERIFY(Type(*list, "cbSelectUnit", "BVC Söder") && Trigger(*list, "ButtonUpdate"));
        QCOMPARE(TreeLines(list->TreeList, 1).join('|'), "BVC Söder|.Ek, Hugo");
        QVERIFY(Type(*list, "ddSelectDate", "2024-06-15"));
        AnswerDialog([](QWidget &dialog) {
            QVERIFY(Type(dialog, "cbSelectCareliable", "Eva Lund") && !Trigger(dialog, "btnOK"));
            TZVTreeList *const children = ListNamed(dialog, "TreeList");
            for (int row = 0; row < children->GetRowCount(); ++row) {
                children->SetSelectedRow(row);
                QTest::keyClick(children->SubTreeList, Qt::Key_Space);
            }
            Type(dialog, "cbSelectCareliableTo", "Bo Lind");
            Trigger(dialog, "btnOK");
        });
        QVERIFY(Trigger(*list, "btnResponsibles"));
        QCOMPARE(TreeLines(list->TreeList, 2).join('|'), "BVC Norr|.Bo Lind|.Bo Lind");
        desk.clinic.Run("UPDATE AddressPerson SET Active = 0 WHERE Name = 'Eva Lund'");
        AnswerDialog([](QWidget &dialog) {
            const bool hasChildren = Type(dialog, "cbSelectCareliable", "Eva Lund"), getsSome = Type(dialog, "cbSelectCareliableTo", "Eva Lund");
            Trigger(dialog, "btnCancel");
            QVERIFY(hasChildren && !getsSome);
        });
        QVERIFY(Trigger(*list, "btnResponsibles"));

        TestPrinter printer;
        TestPrinter::Confirm();
        list->Print();
        QVERIFY2(printer.words.contains("Born from: 2017-06-15 BVC Norr 2024-06-15, Born 2017-06-15 - 2024-06-15") && printer.words.contains("Ek, Lisa Bo Lind 2023-01-09")
                 && !printer.words.contains("Holm, Per"), qPrintable(printer.words));
        QVERIFY(Pick(list->TreeList, "Ek, Lisa") && Trigger(*list, "btnView"));
        QVERIFY(PreviewWords(*desk.Front<TfrmChildCareView>()).contains("Ek, Lisa From 2023-01-09"));
        TestPrinter::Confirm();
        desk.Front<TfrmChildCareView>()->Print();
        QVERIFY2(printer.words.contains("Ek, Lisa Child care centre BVC Norr") && !printer.words.contains("Version"), qPrintable(printer.words));
        ChooseFirstVersion(*desk.Front<TfrmChildCareView>());
        TestPrinter::Confirm();
        desk.Front<TfrmChildCareView>()->Print();
        QVERIFY2(printer.words.contains("Version 1 of 2"), qPrintable(printer.words));

        desk.Open<TfrmChildCareOverViewUser>(overview);
        QVERIFY(Pick(list->TreeList, "Ek, Hugo"));
        desk.clinic.Run("UPDATE CentreRegistration SET Deleted = 1 WHERE PatientID = 513");
        AnswerDialog([](QWidget &dialog) { static_cast<QDialog &>(dialog).reject(); });
        QVERIFY(Trigger(*list, "btnExport"));
        QVERIFY(list->TreeList->HasRecords() && !list->TreeList->GetFocusedRow());      // or his sister's casebook goes to the receiver
        desk.clinic.Run("UPDATE CentreRegistration SET Deleted = 0 WHERE PatientID = 513");
        list->Refresh();
        QVERIFY(Pick(list->TreeList, "Ek, Lisa"));
        TickAll(list->TreeList);
        CopyCaseBook("BVC Norr");
        QVERIFY(Trigger(*list, "btnExport") && !list->TreeList->GetCheckedCount());     // or the next receiver would get them too
        QCOMPARE(desk.clinic.Value("SELECT COUNT(*) FROM MessageOut WHERE MsgType = 'ZRKCasebook' AND PatientID IN (512, 513)").toInt(), 2);
        QVERIFY(Pick(list->TreeList, "Ek, Lisa (left today)") && Pick(list->TreeList, "Ek, Hugo (left today)"));
        TickAll(list->TreeList);
        const CaseBookPaper paper;
        AnswerDialog([](QWidget &dialog) {
            dialog.findChild<QListWidget *>("lstCaseBook")->setCurrentRow(0);
            Trigger(dialog, "btnOK");
        });
        QVERIFY(Trigger(*list, "btnPrintCasebook"));
        QVERIFY2(paper.Files().size() == 1 && paper.Text().contains("T022") && paper.Text().contains("T033"), qPrintable(paper.Text()));
        desk.clinic.Run("DELETE FROM ExternalPrintout WHERE TypeOfPrintout = 1");
        const Answers answers{mrOk, mrOk};
        QVERIFY(Trigger(*list, "btnPrintCasebook") && Trigger(*list, "btnDelete") && !list->TreeList->HasRecords());
        QCOMPARE(Questions(answers), (QStringList{"BVC-printout is not installed.", "Do you want to delete 2 registrations?"}));
    }

    void aCentreChosenAtAnotherDeskStays()
    {
        ChildDesk desk(0);
        auto *const list = desk.Open<TfrmChildCareOverViewUser>(overview);
        const TZVCustomSettings chosen(FrameData()->settings.get(), ModuleSettingsPath(miChildCare));
        chosen.WriteInteger("ChildCareCenterOverview", 6);          // as it is stored by now
        QVERIFY(Trigger(*list, "btnAvbryt"));
        QCOMPARE(chosen.ReadInteger("ChildCareCenterOverview", 0), 6);
    }

    void aChildIsFoundByItsCentre()
    {
        const ChildDesk desk(0);
        auto page = std::make_unique<TfrmChildCarePlugIn>(nullptr);
        int confirmations = 0;
        connect(page.get(), &TZVGetPatientFrame::OnChange, this, [&, shown = page.get()] { confirmations += shown->IsConfirmed(); });
        page->show();
        page->Activate();
        TZVTreeList *const list = ListNamed(*page, "TreeList");
        QVERIFY(Type(*page, "cmbChildCentre", "BVC Norr") && Pick(list, "Ek, Hugo") && page->IsSelectionValid());
        QVERIFY(Trigger(*page, "rdoGirls") && !page->IsSelectionValid() && Type(*page, "EditBirthYear", "2022\n"));
        QCOMPARE(TreeLines(list, 2).join('|'), "BVC Norr|.Ek, Lisa");
        emit list->SubTreeList->RowDblClick(Pick(list, "BVC Norr"));
        QVERIFY(Pick(list, "Ek, Lisa") && !confirmations);
        emit list->SubTreeList->RowDblClick(list->GetFocusedRow());
        QVERIFY(confirmations == 1 && page->GetPatientIDs() == QList{PatientID(ChildDesk::lisa)});
        const Answers answers;
        QVERIFY(Type(*page, "EditBirthYear", "2014\n") && Type(*page, "EditBirthYear", "2020\n"));
        QCOMPARE(answers.texts, QStringList("Only children between 0 and 10 years"));

        page.reset();
        page = std::make_unique<TfrmChildCarePlugIn>(nullptr);
        page->Activate();
        QCOMPARE(TreeLines(ListNamed(*page, "TreeList"), 2).join('|'), "BVC Norr|.Ek, Hugo");
    }
};

TEST_CLASS(TestChildCare)
#include "childcare.moc"
