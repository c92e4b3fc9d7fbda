#include "controls/fields/monthcalendar.h"
#include "controls/fields/timepicker.h"
#include "controls/lists/minigrids.h"
#include "controls/richtext/richpreview.h"
#include "core/base/clinicclock.h"
#include "framework/miniframe.h"
#include "modules/planner/patient/patientbookings.h"
#include "modules/planner/patient/patientoverview.h"
#include "modules/planner/reception/appointmentview.h"
#include "modules/planner/reception/reception.h"
#include "modules/planner/settings/plannersettingspage.h"
#include "tests/modules/planner/bookingdesk.h"
#include "tests/modules/planner/chooseversion.h"
#include "tests/support/print/testprinter.h"
#include "tests/support/run/run.h"
#include "tests/support/run/questions.h"
#include "tests/support/treelines.h"

using namespace booking;

namespace {
void ChooseReason(QString *above = nullptr)
{
    AnswerDialog([above](QWidget &dialog) {
        if (const auto *const appointments = dialog.findChild<QPlainTextEdit *>(); above && appointments)
            *above = appointments->toPlainText();
        dialog.findChild<QListWidget *>()->setCurrentRow(0);
        static_cast<QDialog &>(dialog).accept();
    });
}

TfrmplannerReception *Reception(Desk &desk, int day)
{
    auto *const reception = desk.Open<TfrmplannerReception>("miPlanner;mcOverView;-1:OverViewType|Reception");
    reception->ToggleSlidePanel();
    reception->findChild<TZVDropDownMonthCalendar *>()->SetDate(June(day));
    Trigger(*reception, "btnUpdate");
    return reception;
}

QString MiniText(TZVdaModule &module, const QString &option)
{
    const std::unique_ptr<QWidget> mini(module.CreateModuleFrame(nullptr, TZVOpenModuleCommand(miPlanner, mcMini, TZVModuleParamCommand(option))));
    mini->resize(350, 120);
    static_cast<TZVMiniFrame *>(mini.get())->LoadData();
    QStringList texts;
    for (TZVCustomColorGrid *const grid : mini->findChildren<TZVCustomColorGrid *>())
        for (int row = 0; row < grid->GetRowCount(); ++row)
            for (int column = 0; column < grid->GetColCount(); ++column)
                texts << grid->GetCell(column, row)->GetText();
    return texts.join(' ').simplified();
}

// As a colleague does it.
void GiveKarlsTimeTo(int patient)
{
    PlannerRows rows = GetAppointment(karls);
    rows.patients.Set("PatientID", patient);
    rows.patients.Post();
    rows.items.Set("Why", "Ombokad");
    rows.items.Post();
    SaveAppointment(rows);
}

int Cancelled(Desk &desk) { return desk.clinic.Value("SELECT COUNT(*) FROM TmItem WHERE CancelType IS NOT NULL").toInt(); }
}

class TestReception : public QObject {
    Q_OBJECT

private slots:
    void nobodyTelephonesTheDead()
    {
        Desk desk;
        desk.clinic.Run("UPDATE Patient SET Deceased = 1 WHERE PatientID = ?", {per});
        auto *const reception = Reception(desk, 18);
        QCOMPARE(Texts(reception->TreeList, 5)[1], "Holm, Per,  20130512-T011, Decesed");
        TZVPlannerSettings settings = TZVplannerData::GetPlannerSettings();
        settings.patCodeDisplay = pcPhoneNumber;
        settings.Save();
        reception->Refresh();
        QCOMPARE(Texts(reception->TreeList, 5)[1], "Holm, Per,  Decesed");
        TfrmPreViewRich preview;
        desk.Module().ShowAppointmentPreview(preview, persInRoom);
        const QString text = preview.RichView1->toPlainText();
        QVERIFY2(text.contains("Decesed") && !text.contains("08-465"), qPrintable(text));
    }

    void tickedPatientsArriveAndAreCancelledWithAllWhoTakePart()
    {
        Desk desk;
        auto *const reception = Reception(desk, 18);
        TZVTreeList *const list = reception->TreeList;
        QCOMPARE(Texts(list, 7), QStringList({"Anna Berg", "Anna Berg, Rum 1", "Anna Berg"}));
        const QStringList times = Texts(list, 0);
        list->SetSelectedRow(0);
        list->GetRow(0)->SetChecked(true);
        list->GetRow(1)->SetChecked(true);
        QVERIFY(Trigger(*reception, "btnArrived") && Trigger(*reception, "rdoStatus") && Trigger(*reception, "btnUpdate"));
        QCOMPARE(Texts(list, 0), QStringList({"Arrived", times[0], times[1], "Not arrived", times[2], "Cancelled"}));
        TfrmPreViewRich preview;
        desk.Module().ShowAppointmentPreview(preview, persInRoom);
        QVERIFY(preview.RichView1->toPlainText().contains("Siv Norén"));        // has booked it; Anna saw him arrive

        // What has been done with the ticked ones is not done to them again.
        QCOMPARE(list->GetCheckedCount(), 0);
        list->GetRow(1)->SetChecked(true);
        list->GetRow(2)->SetChecked(true);
        list->SetSelectedRow(4);
        QString told;
        ChooseReason(&told);
        QVERIFY(Trigger(*reception, "btnCancel"));
        QCOMPARE(Cancelled(desk), 3);
        // Not the selected one.
        QVERIFY2(told.contains(times[0]) && told.contains(times[1]) && !told.contains(times[2]), qPrintable(told));
        list->FullExpand();
        list->SetSelectedRow(list->FindRow(0, times[1]));
        Answers answers{mrYes};
        QVERIFY(Trigger(*reception, "btnCancel"));
        QCOMPARE(answers.texts, QStringList{"Do you want to uncancel this appointment for Anna Berg, Rum 1?"});
        QCOMPARE(Cancelled(desk), 1);

        desk.clinic.Run("UPDATE Patient SET InterpreterNeeded = 1 WHERE Name = 'Holm, Per'");
        TestPrinter printer;
        TestPrinter::Confirm();
        reception->Print();
        QVERIFY(printer.words.contains("Interpreter needed Yes") && !printer.words.contains("Only app. with patients"));    // it has the others, too
        QVERIFY(printer.words.contains("Holm, Per") && printer.words.contains("Cancelled") && printer.words.contains("Rum 1"));
    }

    void whoHasArrivedIsWhoseCaseBookOpensNext()
    {
        Desk desk;
        auto *const reception = Reception(desk, 18);
        TZVTreeList *const list = reception->TreeList;
        QVERIFY(Trigger(*reception, "rdoStatus") && Trigger(*reception, "btnUpdate"));
        list->SetSelectedRow(list->FindRow(7, "Anna Berg, Rum 1"));
        QVERIFY(Trigger(*reception, "btnArrived"));
        QVERIFY(list->GetFocusedRow());
        QCOMPARE(list->GetFocusedRow()->GetText(7), "Anna Berg, Rum 1");
        QCOMPARE(list->GetFocusedRow()->GetParent()->GetText(0), "Arrived");
    }

    void aSecondTryTakesOnlyWhatWasRefused()
    {
        for (const int selected : {0, 1}) {
            Desk desk;
            const QString cancelled = "AppStart > ? AND AppStart < ? AND CancelType IS NOT NULL";
            desk.clinic.Run("UPDATE TmItem SET CancelType = 13001 WHERE AppStart > ? AND AppStart < ?", {June(18), June(19)});
            auto *const reception = Reception(desk, 18);
            TZVTreeList *const list = reception->TreeList;
            QCOMPARE(Texts(list, 7), QStringList({"Anna Berg", "Anna Berg, Rum 1", "Anna Berg"}));
            const DateTime start = GetAppointment(persInRoom).items.Date("AppStart");
            desk.Module().SaveTransferAppointments(desk.Request(start, {anna}, {maria}));        // his time has been given away
            list->GetRow(0)->SetChecked(true);
            list->GetRow(1)->SetChecked(true);
            list->SetSelectedRow(selected);
            for (const TModalResult goesOn : {mrCancel, mrOk}) {
                const Answers answers{mrYes, goesOn};
                QVERIFY(Trigger(*reception, "btnCancel"));
                QCOMPARE(answers.texts.size(), 2);
                QVERIFY2(answers.texts[1].startsWith("This appointment is overlapping"), qPrintable(answers.texts[1]));
                QStringList left;
                for (const TZVTreeListRow *const row : list->GetCheckedRows())
                    left << row->GetText(7);
                QCOMPARE(left, goesOn == mrOk ? QStringList() : QStringList("Anna Berg, Rum 1"));
                QCOMPARE(desk.clinic.Value("SELECT COUNT(*) FROM TmItem WHERE " + cancelled, {June(18), June(19)}).toInt(), goesOn == mrOk ? 1 : 3);
            }
        }
    }

    // The question itself names neither patient nor time.
    void theMarkedRowIsTheOneThatIsAskedAbout()
    {
        Desk desk;
        desk.clinic.Run("UPDATE TmItem SET CancelType = 13001 WHERE AppStart > ? AND AppStart < ?", {June(18), June(19)});
        TfrmplannerReception *const reception = Reception(desk, 18);
        TZVTreeList *const list = reception->TreeList;
        const QStringList times = Texts(list, 0);
        for (const int row : {1, 2}) {
            desk.Module().SaveTransferAppointments(desk.Request(June(18).AddMinutes(60 * times[row].left(2).toInt() + times[row].right(2).toInt()), {anna}, {maria}));
            list->GetRow(row)->SetChecked(true);
        }
        list->GetRow(0)->SetChecked(true);
        list->SetSelectedRow(2);
        QStringList marked;
        const Answerer before = SetAnswerer([&](const Question &question) {
            marked << list->GetFocusedRow()->GetText(0);
            return question.text.startsWith("Do you want") ? mrYes : mrCancel;
        });
        const auto restore = qScopeGuard([&] { SetAnswerer(before); });
        QVERIFY(Trigger(*reception, "btnCancel"));
        QCOMPARE(marked, QStringList({times[2], times[1], times[2]}));
        QCOMPARE(list->GetCheckedCount(), 2);
        QVERIFY(list->GetFocusedRow()->GetChecked());
    }

    // His patients come all the same.
    void theSelectionKeepsAColleagueWhoHasLeft()
    {
        Desk desk;
        desk.Module().SaveTransferAppointments(desk.Request(June(18, 11), {bo}, {maria}));
        desk.clinic.Run("UPDATE UserAccount SET Active = 0 WHERE UserID = ?", {bo});
        TfrmplannerReception *const reception = Reception(desk, 18);
        QVERIFY(Trigger(*reception, "rdoSelectUser"));
        for (QListWidgetItem *const user : reception->findChild<QListWidget *>("chkListUsers")->findItems("*", Qt::MatchWildcard))
            user->setCheckState(Qt::Checked);
        QVERIFY(Trigger(*reception, "btnUpdate"));
        QVERIFY2(Texts(reception->TreeList, 7).contains("Bo Strand"), qPrintable(Texts(reception->TreeList, 7).join(", ")));
    }

    void ofTwoDoctorsOfOneNameTheDeskReadsWhoExpectsThePatient()
    {
        Desk desk;
        desk.clinic.Run("UPDATE UserData SET Name = 'Anna Berg' WHERE Name = 'Bo Strand'");
        desk.Module().SaveTransferAppointments(desk.Request(June(18, 11), {bo}, {maria}));
        const QStringList expecting = Texts(Reception(desk, 18)->TreeList, 7);
        QVERIFY2(expecting.contains("Anna Berg, AB") && expecting.contains("Anna Berg, BS"), qPrintable(expecting.join('|')));
    }

    void aSelectionKeptFromYesterdayIsTold()
    {
        Desk desk;
        TfrmplannerReception *reception = Reception(desk, 18);
        QCOMPARE(reception->findChild<QLabel *>("lblSelection")->text(), "Date: 2024-06-18");       // another day than today
        QVERIFY(Trigger(*reception, "rdoSelTimeType"));
        QListWidgetItem *const type = reception->findChild<QListWidget *>("chkLstTimeType")->item(0);
        const QString told = "Selected time type(s): " + type->text();
        type->setCheckState(Qt::Checked);
        const QPointer<QObject> closed = reception;
        reception->CloseFrame();
        QTRY_VERIFY(!closed);
        reception = Reception(desk, 18);
        QVERIFY(!reception->findChild<QLabel *>("lblSelection")->isHidden());
        QCOMPARE(reception->findChild<QLabel *>("lblSelection")->text(), told);
        TestPrinter printer;
        TestPrinter::Confirm();
        reception->Print();
        QVERIFY2(printer.words.contains(told), qPrintable(printer.words));
    }

    void whoComesToAGroupIsExpected()
    {
        Desk desk;
        auto *const reception = Reception(desk, 20);
        const int row = reception->TreeList->FindRow(5, "3 Patients");
        QVERIFY(row >= 0);
        reception->TreeList->SetSelectedRow(row);
        QString shown;
        reception->owner.executeCommand = [&](QObject *, const QString &command) { shown = command; };
        for (const char *const name : {"btnArrived", "btnCancel", "btnDelete", "btnOpenCaseBook"})
            QVERIFY(!Trigger(*reception, name));            // these are the group's
        QVERIFY(Trigger(*reception, "btnView"));
        QCOMPARE(shown, "miGroups;mcView;vsView:2:Appoints|True");
        desk.clinic.Run("INSERT INTO UserModule (UserID, ModuleID) VALUES (?, ?)", {anna, int(miPlanner)});
        TZVUserRights::Instance()->Load(FrameData()->host, FrameData()->ticket, {});
        QVERIFY(Trigger(*reception, "btnView"));
        QVERIFY2(shown.startsWith("miPlanner;mcView;"), qPrintable(shown));          // who may not use the groups
        const Answers told;
        QVERIFY(Trigger(*reception, "btnEdit"));
        QVERIFY(told.texts.value(0).contains("no access to the groups") && shown.startsWith("miPlanner;mcView;"));
        desk.clinic.Run("DELETE FROM UserModule WHERE UserID = ?", {anna});
        TZVUserRights::Instance()->Load(FrameData()->host, FrameData()->ticket, {});
        desk.clinic.Run("DELETE FROM GrAppointmentPatient WHERE GrAppointmentId = 2 AND PatientId <> ?", {karl});
        reception->Refresh();
        reception->TreeList->SetSelectedRow(reception->TreeList->FindRow(5, "Persson, Karl,  19510630-T055"));
        reception->TogglePreView();
        const QString comment = "Ta med bekväma kläder.";       // for those who work with the meeting, and about whomever of the group
        const auto preview = [](const QWidget *frame) { return frame->findChild<TRichView *>()->toPlainText(); };
        QVERIFY2(preview(reception).contains(comment), qPrintable(preview(reception)));

        desk.Show(karl);
        auto *const casebook = desk.Open<TfrmplannerPatientOverview>("miPlanner;mcOverView;-1:");
        TZVTreeList *const list = casebook->List->ZVTreeList1;
        list->SetSelectedRow(list->FindRow(4, "Group Meeting, Norra enheten, Bo Strand"));
        casebook->owner.executeCommand = reception->owner.executeCommand;
        QVERIFY(!Trigger(*casebook, "btnCancel") && !Trigger(*casebook, "btnDelete") && Trigger(*casebook, "btnPrintAppointmentCard"));
        QCOMPARE(shown, "miGroups;mcCustom1;2:");
        TestPrinter printer;
        TestPrinter::Confirm();
        casebook->Print();
        QVERIFY2(printer.words.count("Group Meeting") == 1 && !printer.words.contains(comment), qPrintable(printer.words));
        casebook->TogglePreView();
        QVERIFY2(preview(casebook).contains("Bo Strand") && !(preview(casebook) + Texts(list, 5).join('|')).contains(comment), qPrintable(preview(casebook)));
        desk.clinic.Run("UPDATE TmItem SET Deleted = 1 WHERE GrAppointmentID = 2 AND UserID = ?", {bo});      // somebody else leads it
        QVERIFY(Ask(&ITmClient::GetPatientAppointments, PatientID(karl), false, 0, false).Locate("GrAppointmentID", 2));
        QVERIFY(!Ask(&ITmClient::GetPatientAppointments, PatientID(karl), false, 0, true).Locate("GrAppointmentID", 2));
        desk.clinic.Run("UPDATE TmItem SET Deleted = 0, UnitID = 4 WHERE GrAppointmentID = 2 AND UserID = ?", {bo});       // from the other unit
        QVERIFY(Ask(&ITmClient::GetPatientAppointments, PatientID(karl), false, 0, false).Locate("GrAppointmentID", 2));
    }

    void aListLeftOpenShowsTheNewDay()
    {
        Desk desk;
        auto *const reception = desk.Open<TfrmplannerReception>("miPlanner;mcOverView;-1:OverViewType|Reception");
        const QStringList before = Texts(reception->TreeList, 7);
        SetNow(June(18, 8));
        desk.clinic.Run("UPDATE Session SET LastUse = ?", {UtcNow()});
        reception->Refresh();
        QCOMPARE(Texts(reception->TreeList, 7), QStringList({"Anna Berg", "Anna Berg, Rum 1", "Anna Berg"}));
        QVERIFY(before != Texts(reception->TreeList, 7));

        // Opening the casebook of who has cancelled does not mark him as arrived.
        const auto isExpected = [&] { return static_cast<IPlannerFrame *>(reception)->GetSelectedAppointment().expected; };
        QVERIFY(!isExpected());         // yesterday's chosen one has no successor
        reception->TreeList->SelectFirstRow();
        QVERIFY(isExpected());
        desk.clinic.Run("UPDATE TmItem SET CancelType = 13001");
        reception->Refresh();
        QVERIFY(!isExpected());
    }

    void whatTheEditorHasChangedIsShown()
    {
        Desk desk;
        auto *const reception = Reception(desk, 18);
        TfrmplannerEdit *const editor = desk.Edit(persInRoom);
        QVERIFY(Type(*editor, "DateTimePicker1", "16:35"));
        QVERIFY(Trigger(*editor, "btnSave"));
        QTRY_VERIFY(Texts(reception->TreeList, 0).contains("16:35"));
    }

    void aMeetingIsChangedByItsGroup()
    {
        Desk desk;
        auto *const reception = Reception(desk, 20);
        QVERIFY(Trigger(*reception, "cBoxShowOnlyWithPat") && Trigger(*reception, "btnUpdate"));
        TZVTreeList *const list = reception->TreeList;
        list->SetSelectedRow(list->FindRow(7, "Bo Strand, Rum 2"));
        QVERIFY(!Trigger(*reception, "btnDelete") && !Trigger(*reception, "btnCancel"));
        Answers answers;
        QVERIFY(Trigger(*reception, "btnEdit"));
        QCOMPARE(desk.work.GetActiveFrame(), reception);        // the groups are not enabled here

        for (int i = 0; i < list->GetRowCount(); ++i)
            list->GetRow(i)->SetChecked(true);
        list->SetSelectedRow(0);
        Answers sure{mrOk};
        QVERIFY(Trigger(*reception, "btnDelete"));
        QCOMPARE(Texts(list, 7), QStringList{"Bo Strand, Rum 2"});
    }

    void aTickedPrivateAppointmentDoesNotStopTheOthers()
    {
        Desk desk;
        auto *const reception = Reception(desk, 17);
        QVERIFY(Trigger(*reception, "cBoxShowOnlyWithPat") && Trigger(*reception, "btnUpdate"));
        TZVTreeList *const list = reception->TreeList;
        const auto withAllTicked = [&](const char *button) {
            for (int i = 0; i < list->GetRowCount(); ++i)
                list->GetRow(i)->SetChecked(true);
            list->SetSelectedRow(0);
            return Trigger(*reception, button);
        };
        const auto count = [&](const QString &condition) { return desk.clinic.Value("SELECT COUNT(*) FROM TmItem WHERE " + condition).toInt(); };
        const int arrived = count("Arrived"), cancelled = Cancelled(desk), readable = list->GetRowCount() - 1;
        QVERIFY(withAllTicked("btnArrived"));
        QCOMPARE_GE(count("Arrived"), arrived + readable);
        ChooseReason();
        QVERIFY(withAllTicked("btnCancel"));
        QCOMPARE_GE(Cancelled(desk), cancelled + readable);
        Answers answers{mrOk};
        QVERIFY(withAllTicked("btnDelete"));
        QCOMPARE(Texts(list, 7), QStringList{"Karin Ek"});
    }

    void whatAColleagueHasMovedIsLeftAlone()
    {
        for (const char *const button : {"btnArrived", "btnCancel", "btnDelete"}) {
            Desk desk;
            TfrmplannerReception *const reception = Reception(desk, 18);
            desk.clinic.Run("UPDATE TmItem SET AppStart = ?, AppStop = ? WHERE TmItemLinkID IS NOT NULL", {June(25, 9), June(25, 10)});
            for (int i = 0; i < 3; ++i)
                reception->TreeList->GetRow(i)->SetChecked(true);
            reception->TreeList->SetSelectedRow(0);
            if (button == QString("btnCancel"))
                ChooseReason();
            Answers answers{mrOk};
            QVERIFY(Trigger(*reception, button));
            QCOMPARE(answers.texts.filter("has been changed by").size(), 1);
            const auto changed = [&] {
                const QString count = "SELECT COUNT(*) FROM TmItem WHERE (Arrived = 1 OR Deleted = 1 OR CancelType IS NOT NULL) AND TmItemLinkID IS ";
                return std::pair{desk.clinic.Value(count + "NULL").toInt(), desk.clinic.Value(count + "NOT NULL").toInt()};
            };
            if (button == QString("btnDelete")) {
                QCOMPARE(changed(), std::pair(2, 0));
                continue;
            }
            // Pressed again, the button does it to the others, and does not take it back.
            QCOMPARE(changed(), std::pair(0, 0));
            QCOMPARE(reception->TreeList->GetCheckedCount(), 2);
            if (button == QString("btnCancel"))
                ChooseReason();
            QVERIFY(Trigger(*reception, button));
            QCOMPARE(changed(), std::pair(2, 0));
        }
    }

    void whoComesNextDoesNotArriveForWhoWasMoved()
    {
        Desk desk;
        TfrmplannerReception *const reception = Reception(desk, 18);
        reception->TreeList->SetSelectedRow(1);
        desk.clinic.Run("UPDATE TmItem SET AppStart = ?, AppStop = ? WHERE TmItemLinkID IS NOT NULL", {June(25, 9), June(25, 10)});
        Answers answers{mrOk};
        QVERIFY(Trigger(*reception, "btnDelete"));
        QVERIFY(answers.texts.last().contains("has been changed by") && reception->TreeList->GetRowCount() == 2);
        QVERIFY(!Trigger(*reception, "btnArrived"));
    }

    void ofEachWhomAColleagueHasChangedTheUserIsTold()
    {
        Desk desk;
        TfrmplannerReception *const reception = Reception(desk, 18);
        for (int i = 0; i < 3; ++i)
            reception->TreeList->GetRow(i)->SetChecked(true);
        reception->TreeList->SetSelectedRow(0);
        desk.clinic.Run("UPDATE TmItem SET AppStart = ?, AppStop = ? WHERE TmItemLinkID IS NULL AND AppStart > ? AND AppStart < ?",
                        {June(18, 17), June(18, 18), June(18, 7), June(18, 17)});
        Answers answers;
        QVERIFY(Trigger(*reception, "btnArrived"));
        QCOMPARE(answers.texts.filter("has been changed by").size(), 2);
    }

    void whoIsTakenForAbsentDoesNotArriveUnseen()
    {
        Desk desk;
        TfrmplannerReception *const reception = Reception(desk, 18);
        QVERIFY(Trigger(*reception, "rdoStatus") && Trigger(*reception, "btnUpdate"));
        reception->TreeList->SetSelectedRow(reception->TreeList->FindRow(7, "Anna Berg, Rum 1"));
        SetCancelType(persInRoom, 13001);           // at the other desk
        Answers answers;
        QVERIFY(Trigger(*reception, "btnArrived"));
        QCOMPARE(answers.texts.filter("has been changed by").size(), 1);
        QVERIFY(!GetAppointment(persInRoom).items.Bool("Arrived"));
    }

    // What only adds a comment does not refuse it, nor does what the user wants himself.
    void whoHasArrivedMeanwhileIsNotCancelledUnseen()
    {
        for (const auto &[button, arrives, isDone] : {std::tuple("btnCancel", true, false), {"btnDelete", true, false}, {"btnArrived", true, true}, {"btnCancel", false, true}}) {
            Desk desk;
            TfrmplannerReception *const reception = Reception(desk, 18);
            reception->TreeList->SetSelectedRow(1);
            const auto change = [arrives] {         // at the other desk
                PlannerRows rows = GetAppointment(persInRoom);
                arrives ? rows.items.Set("Arrived", true) : rows.items.Set("Why", "Ringer igen");
                rows.items.Post();
                SaveAppointment(rows);
            };
            const bool isCancelling = button == QString("btnCancel");
            if (isCancelling)
                AnswerDialog([&](QWidget &dialog) {
                    change();
                    dialog.findChild<QListWidget *>()->setCurrentRow(0);
                    static_cast<QDialog &>(dialog).accept();
                });
            else
                change();
            Answers answers{mrOk};
            QVERIFY(Trigger(*reception, button));
            QCOMPARE(answers.texts.filter("has been changed by").size(), isDone ? 0 : 1);
            const Recordset stored = GetAppointment(persInRoom).items;
            QCOMPARE(!stored.IsNull("CancelType"), isCancelling && isDone);
            QVERIFY(!stored.Bool("Deleted") && stored.Bool("Arrived") == arrives);
        }
    }

    void whoGotACancelledTimeIsNotExpectedUnseen()
    {
        Desk desk;
        SetCancelType(karls, 13001);
        const Recordset shown = GetAppointment(karls).items;
        GiveKarlsTimeTo(maria);
        Answers answers;
        QVERIFY(TZVplannerData::GetAsShown(karls, shown.Int("TmItemVersion"), ResourceKeyOf(shown), shown.Date("AppStart")).IsEmpty());
    }

    void whoGotTheTimeOfAnotherPatientKeepsIt()
    {
        for (const char *const button : {"btnDelete", "btnCancel"}) {
            Desk desk;
            desk.Show(karl);
            auto *const casebook = desk.Open<TfrmplannerPatientOverview>("miPlanner;mcOverView;-1:");
            for (int row = 0; casebook->List->GetSelectedItem().id != karls && row < 20; ++row)
                casebook->List->ZVTreeList1->SetSelectedRow(row);
            GiveKarlsTimeTo(maria);
            if (button == QString("btnCancel"))
                ChooseReason();
            Answers answers{mrOk};
            QVERIFY(Trigger(*casebook, button));
            QCOMPARE(answers.texts.filter("has been changed by").size(), 1);
            const Recordset stored = GetAppointment(karls).items;
            QVERIFY(!stored.Bool("Deleted") && stored.IsNull("CancelType"));
            QCOMPARE(casebook->List->GetSelectedItem().when, "");       // or a second click takes Karl's next one
        }
    }

    void aCasebookIsThatOfWhoIsListed()
    {
        Desk desk;
        auto *const reception = Reception(desk, 27);
        reception->TreeList->SetSelectedRow(reception->TreeList->FindRow(5, "Persson, Karl,  19510630-T055"));
        GiveKarlsTimeTo(maria);
        QString opened;
        reception->owner.executeCommand = [&](QObject *, const QString &command) { opened = command; };
        QVERIFY(Trigger(*reception, "btnOpenCaseBook"));
        QVERIFY2(opened.startsWith("Journal:-1:516"), qPrintable(opened));
        // Nor is the new one chosen when the list is read again.
        const auto row = [&] { return reception->TreeList->FindRow(5, "Persson, Karl,  19510630-T055"); };
        GiveKarlsTimeTo(karl);
        reception->Refresh();
        reception->TreeList->SetSelectedRow(row());
        reception->TreeList->GetRow(row())->SetChecked(true);
        reception->Refresh();
        QVERIFY(reception->TreeList->GetFocusedRow() && reception->TreeList->GetCheckedCount() == 1);
        GiveKarlsTimeTo(maria);
        reception->Refresh();
        QVERIFY(!reception->TreeList->GetFocusedRow() && !reception->TreeList->GetCheckedCount());
    }

    void ofTwinsTheUserChoosesWhoIsMeant()
    {
        Desk desk;
        desk.clinic.Run("INSERT INTO TmItemPatient (TmItemID, TmItemVersion, PatientID) SELECT TmItemID, TmItemVersion, ? FROM TmItemPatient WHERE TmItemID = ?",
                        {maria, karls});
        TZVPlannerSettings settings = TZVplannerData::GetPlannerSettings();
        settings.macroModuleID = miEconomy;
        settings.Save();
        auto *const reception = Reception(desk, 27);
        reception->TreeList->SetSelectedRow(reception->TreeList->FindRow(5, "2 Patients; Nilsson, Maria,  19940107-T066; Persson, Karl,  19510630-T055"));
        QString opened;
        reception->owner.executeCommand = desk.Module().owner.executeCommand = [&](QObject *, const QString &command) { opened = command; };
        for (const char *const button : {"btnOpenCaseBook", "btnMacroRun"}) {
            opened.clear();
            QVERIFY(Trigger(*reception, button));
            QVERIFY2(opened.startsWith("miPlanner;mcView;"), qPrintable(button + opened));           // which names them
        }
        TestPrinter printer;
        TestPrinter::Confirm();
        reception->Print();
        QVERIFY2(printer.words.contains("Nilsson, Maria") && printer.words.contains("Persson, Karl"), qPrintable(printer.words));
    }

    void choicesNarrowTheDayAndAreKept()
    {
        Desk desk;
        auto *reception = Reception(desk, 17);
        QCOMPARE(reception->TreeList->GetRowCount(), 2);        // not Karin's private one
        QVERIFY(Trigger(*reception, "rdoSelTimeType") && Trigger(*reception, "btnUpdate"));
        QCOMPARE(reception->TreeList->GetRowCount(), 0);
        reception->findChild<QListWidget *>("chkLstTimeType")->findItems("Återbesök", Qt::MatchExactly)[0]->setCheckState(Qt::Checked);
        const QPointer<QObject> closed = reception;
        reception->CloseFrame();
        QTRY_VERIFY(!closed);
        reception = desk.Open<TfrmplannerReception>("miPlanner;mcOverView;-1:OverViewType|Reception");
        QCOMPARE(Texts(reception->TreeList, 0), QStringList{TimeToShortString(June(15, 13))});
    }

    void aCasebookShowsCancelsAndDeletesTheWholeLink()
    {
        Desk desk;
        desk.Show(per);
        auto *const overview = desk.Open<TfrmplannerPatientOverview>("miPlanner;mcOverView;-1:");
        TZVTreeList *const list = overview->List->ZVTreeList1;
        const QString description = "Besök, Norra enheten, Anna Berg";
        QCOMPARE(Texts(list, 4).count(description), 1);
        QCOMPARE(list->GetRowCount(), 10);
        ChooseReason();
        QVERIFY(Trigger(*overview, "btnCancel"));
        QVERIFY(list->GetFocusedRow()->GetFont().strikeOut);
        QCOMPARE(Cancelled(desk), 2);
        Answers answers{mrYes, mrOk};
        QVERIFY(Trigger(*overview, "btnCancel") && Trigger(*overview, "btnDelete"));
        QCOMPARE(Questions(answers), QStringList({"Do you want to uncancel this appointment for Anna Berg?", "Do you want to delete selected registration?"}));
        QCOMPARE(desk.clinic.Value("SELECT COUNT(*) FROM TmItem WHERE Deleted = 1"), 2);

        QVERIFY(!Texts(list, 4).contains(description));
        list->SetSelectedRow(list->FindRow(0, "Deleted"));
        QTest::keyClick(list->SubTreeList, Qt::Key_Right);
        QTRY_VERIFY(Texts(list, 4).contains(description));
        list->SetSelectedRow(list->FindRow(4, description));
        QVERIFY(!Trigger(*overview, "btnEdit") && !Trigger(*overview, "btnCancel") && !Trigger(*overview, "btnDelete"));
    }

    // The rows of before would pass for all that is booked.
    void aCasebookTellsThatItsTimesCouldNotBeRead()
    {
        Desk desk;
        desk.Show(per);
        auto *const overview = desk.Open<TfrmplannerPatientOverview>("miPlanner;mcOverView;-1:");
        const auto *const told = overview->findChild<QLabel *>("lblSelection");
        desk.clinic.Run("ALTER TABLE TmItemPatient RENAME TO Away");
        QVERIFY_THROWS_EXCEPTION(Error, overview->Refresh());
        QVERIFY(!told->isHidden() && told->text() == "This could not be read.");
        desk.clinic.Run("ALTER TABLE Away RENAME TO TmItemPatient");
        overview->Refresh();
        QVERIFY(told->isHidden());
    }

    void whoeverCallsOffAllHisTimesHasNoneLeft()
    {
        Desk desk;
        desk.clinic.Run("UPDATE TmItemPatient SET PatientID = ? WHERE PatientID = ?", {karl, per});
        desk.Show(karl);
        auto *const overview = desk.Open<TfrmplannerPatientOverview>("miPlanner;mcOverView;-1:");
        TZVTreeList *const list = overview->List->ZVTreeList1;
        int ticked = 0, cancelled = 0;
        for (int i = 0; i < list->GetRowCount(); ++i)
            if (list->GetRow(i)->GetCanCheck()) {
                list->GetRow(i)->SetChecked(true);
                ++ticked;
            }
        ChooseReason();
        QVERIFY(Trigger(*overview, "btnCancel"));
        for (int i = 0; i < list->GetRowCount(); ++i)
            cancelled += list->GetRow(i)->GetFont().strikeOut;
        QVERIFY(cancelled > 1);
        QCOMPARE(cancelled, ticked - 1);            // he keeps his place on a waiting list
        QCOMPARE(list->GetCheckedCount(), 0);
    }

    void whoeverLosesATimeIsNamedBefore()
    {
        Desk desk;
        PlannerRows rows = GetAppointment(karls);
        rows.patients.Append();
        rows.patients.Set("PatientID", maria);
        rows.patients.Post();
        SaveAppointment(rows);
        desk.Show(karl);
        auto *const overview = desk.Open<TfrmplannerPatientOverview>("miPlanner;mcOverView;-1:");
        TZVTreeList *const list = overview->List->ZVTreeList1;
        const auto select = [&](const QString &id) {
            for (int row = 0; overview->List->GetSelectedItem().id != id && row < 20; ++row)
                list->SetSelectedRow(row);
        };
        select(karls);
        list->GetFocusedRow()->SetChecked(true);
        const QString when = overview->List->GetSelectedItem().when;
        select(karlsPlace);
        Answers answers{mrCancel};
        QVERIFY(Trigger(*overview, "btnDelete"));
        QCOMPARE(Questions(answers), QStringList("Do you want to delete 1 registrations?"));
        const auto tells = [&](const QString &text) {
            return text.contains(when) && text.contains("Nilsson, Maria") && !text.contains("Sjukgymnastik");
        };
        QVERIFY2(tells(answers.texts[0]), qPrintable(answers.texts[0]));
        QVERIFY(!GetAppointment(karls).items.Bool("Deleted"));

        list->GetFocusedRow()->SetChecked(true);        // a place on a waiting list is not cancelled
        select(karls);
        QString told;
        ChooseReason(&told);
        QVERIFY(Trigger(*overview, "btnCancel"));
        QVERIFY2(tells(told), qPrintable(told));
        QVERIFY(!GetAppointment(karls).items.IsNull("CancelType"));
    }

    void nothingIsChosenInPlaceOfABookedPlace()
    {
        Desk desk;
        desk.Show(karl);
        auto &list = *desk.Open<TfrmplannerPatientOverview>("miPlanner;mcOverView;-1:")->List;
        list.ZVTreeList1->SetSelectedRow(list.ZVTreeList1->FindRow(1, "Sjukgymnastik"));
        QCOMPARE(list.GetSelectedItem().id, karlsPlace);
        BookPlace(karlsPlace, karls);
        for (int again = 0; again < 2; ++again) {
            list.RefreshData();
            QCOMPARE(list.GetSelectedItem().when, "");
        }
    }

    void thePatientsListIsPrinted()
    {
        Desk desk;
        desk.Show(karl);
        for (const char *const table : {"TmItem", "TmWItem"})
            desk.clinic.Run(QString("UPDATE %1 SET Why = 'Maria är rädd', Todo = 'Skild från Karl'").arg(table));
        TestPrinter printer;
        auto *const overview = desk.Open<TfrmplannerPatientOverview>("miPlanner;mcOverView;-1:");
        TestPrinter::Confirm();
        overview->Print();
        QVERIFY(printer.words.contains("Anna Berg, Läkare") && printer.words.contains("Sjukgymnastik"));
        QVERIFY2(!printer.words.contains("rädd") && !printer.words.contains("Skild"), qPrintable(printer.words));      // of who comes together each gets a list
        DeleteAppointment(karls);
        TestPrinter::Confirm();
        overview->Print();
        QVERIFY(printer.jobs == 2 && printer.words.contains("Sjukgymnastik"));      // also for somebody who only waits
    }

    void anOlderVersionIsNotEdited()
    {
        Desk desk;
        SetAppointmentArrived(karls, true);
        auto *const view = desk.Open<TfrmPlannerAppointmentView>(TZVplannerData::AppointmentViewText(karls));
        for (const int version : {1, 2}) {
            ChooseVersion(*view, version);
            QTRY_COMPARE(view->findChild<QAction *>("btnEdit")->isEnabled(), version == 2);
        }
    }

    void minis()
    {
        Desk desk;
        SetNow(June(15, 8, 15));
        const QString today = MiniText(desk.Module(), "MMUserDay");
        QVERIFY2(today.startsWith(TimeToShortString(June(15, 13)).simplified()) && today.count("Provsson") == 1, qPrintable(today));
        const auto course = desk.Request(AllDayTimes(June(15)).first, {anna}, {});
        const AppointmentDetail event = course.Appointment().AppointmentDetail().Items(0);
        event.SetAllDayEvent(true);
        event.SetEndTime(DateTimeToXML(AllDayTimes(June(15)).second));
        event.SetCause("Kurs");
        TZVplannerData::SaveTransferAppointments(course);
        TZVplannerData::ReloadRows(desk.Booked());
        QVERIFY(MiniText(desk.Module(), "MMUserDay").startsWith("All Day Kurs"));
        QCOMPARE(MiniText(desk.Module(), "MMWLWork"), "To call/book Due Operation 0 0 Sjukgymnastik 4 1");
        QVERIFY(MiniText(*desk.Show(karl).FindModule(miPlanner), "MMPatient").endsWith("Norra enheten, Anna Berg Sjukgymnastik (Knä)"));
    }

    void viewsAreRenamedAndDeletedWithoutLosingOtherChoices()
    {
        Desk desk;
        for (const char *name : {"Team", "Week"})
            TZVplannerData::SaveStoredView({.name = name, .resources = {{UnitID(3), 12}}});
        QVERIFY(!MiniText(desk.Module(), "MMUserDay").contains("years"));
        TZVplannerSettingsFrame page(nullptr);
        page.LoadSettings();
        page.findChild<TZVTimePicker *>("cxTimeEdit2")->SetTime({7, 30});
        page.findChild<QCheckBox *>("cboxShowPatAge")->click();
        auto *const views = page.findChild<QListWidget *>("ListView1");
        Answers answers;
        for (const char *name : {"team", " "})
            views->item(1)->setText(name);
        QTRY_COMPARE(answers.texts.size(), 2);
        QCOMPARE(views->item(1)->text(), "Week");
        views->item(1)->setText("Mine");
        views->setCurrentRow(0);
        page.ShowPage(2);
        QVERIFY(Trigger(page, "btnDelete"));
        QVERIFY(TZVplannerData::GetStoredViews().size() == 1 && TZVplannerData::FindStoredView("Mine"));
        page.SaveSettings();
        QCOMPARE(TZVplannerData::GetPlannerSettings().workDayStart, 450);
        QVERIFY(MiniText(desk.Module(), "MMUserDay").contains("years"));        // also of appointments that were read before
    }
};

TEST_CLASS(TestReception)
#include "reception.moc"
