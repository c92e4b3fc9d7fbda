#include "controls/fields/monthcalendar.h"
#include "controls/fields/timepicker.h"
#include "core/base/clinicclock.h"
#include "core/facade/editpatient.h"
#include "frames/patientcards.h"
#include "modules/planner/controls/dayplanner.h"
#include "modules/planner/editor/repeatdialog.h"
#include "tests/modules/planner/bookingdesk.h"
#include "tests/support/run/run.h"

using namespace booking;

namespace {
QList<DateTime> Starts(Recordset rows)
{
    QList<DateTime> starts;
    for (; !rows.Eof(); rows.Next())
        starts << rows.Date("AppStart");
    return starts;
}

void ShowPage(QWidget &editor, const char *page)
{
    editor.findChild<QTabWidget *>("PageControl1")->setCurrentWidget(editor.findChild<QWidget *>(page));
}

bool AddMondaysAndThursdays(QWidget &editor)
{
    AnswerDialog([](QWidget &dialog) {
        Type(dialog, "cxComboBox1", "Weekly");
        for (const int day : {0, 3})
            dialog.findChild<QListWidget *>("cxCheckListBox1")->item(day)->setCheckState(Qt::Checked);
        Type(dialog, "cxSpinEdit1", "3");
        Trigger(dialog, "btnAddAppointments");
        if (!Trigger(dialog, "btnOK"))
            dialog.close();
    });
    return Trigger(editor, "CheckBox2") && Trigger(editor, "btnAddSequence");
}

QStringList BookSeries(Desk &desk)
{
    TfrmplannerEdit *const editor = desk.New(desk.Request(June(19, 15)));
    QStringList ids;
    if (AddMondaysAndThursdays(*editor) && Trigger(*editor, "btnSave"))
        for (Recordset rows = desk.Booked(); !rows.Eof(); rows.Next())
            ids << rows.Text("TmItemID");
    return ids;
}

// As Karl's place on the waiting list sends it.
Desk::Exchange FromPlace(Desk &desk, DateTime start)
{
    const auto request = desk.Request(start, {}, {});
    request.Appointment().AppointmentDetail().Clear();
    TZVplannerData::FillWaitingTransfer(karlsPlace, request);
    request.Appointment().AppointmentDetail().Items(0).SetStartTime(DateTimeToXML(start));
    return request;
}

void SetMobile(const Desk &desk, const QString &phone)
{
    const auto patients = CoEditPatient::CreateRemote("localhost");
    Recordset patient = patients->GetPatient(desk.session.ticket, PatientID(karl));
    patient.Set("MobilePhone", phone);
    patient.Post();
    patients->SavePatient(desk.session.ticket, patient);
}
}

class TestAppointmentEdit : public QObject {
    Q_OBJECT

private slots:
    void everyOtherStaysSoWhenTheRepeatTypeChanges()
    {
        TRepeatDialog dialog(nullptr);
        QVERIFY(Type(dialog, "cxComboBox2", "Every other Day") && Type(dialog, "cxComboBox1", "Weekly"));
        QCOMPARE(dialog.findChild<QComboBox *>("cxComboBox2")->currentText(), "Every other");
    }

    void aNewOneTakesItsSlotAndHoldsIt()
    {
        Desk desk;
        TfrmplannerEdit *const editor = desk.New(desk.Request(June(17, 10, 5)));
        QVERIFY(editor && !editor->HasUnsavedChanges());
        QCOMPARE(editor->findChild<QComboBox *>("cxColorComboBox1")->currentText(), "Besök");
        const auto pending = [] { return GetAppointments(anna, June(17), June(17)).Locate("Pending", true); };
        QVERIFY(pending());

        // Untouched, it takes the next request whole: patient, room and time.
        QCOMPARE(desk.New(desk.Request(June(19, 14), {room1, anna}, {per})), editor);
        QVERIFY(!pending());
        Answers none;
        QVERIFY(Type(*editor, "MemoWhy", "Ont i <knät>"));
        QVERIFY(Trigger(*editor, "btnSave"));
        QCOMPARE(none.texts, QStringList());
        Recordset rows = desk.Booked();
        QCOMPARE(Starts(rows), (QList{June(19, 14), June(19, 14)}));
        QCOMPARE(rows.Int("UserID"), anna);
        QCOMPARE(rows.Text("Why"), "Ont i <knät>");
        QCOMPARE(GetAppointmentPatientID(rows.Text("TmItemID")), PatientID(per));
        rows.Next();
        QVERIFY(rows.IsNull("UserID") && rows.Int("TmResourceID") == 12 && !rows.IsNull("TmItemLinkID"));
        QCOMPARE(desk.clinic.Value("SELECT COUNT(*) FROM TmReservation").toInt(), 0);

        QVERIFY(Trigger(*desk.New(desk.Request(June(17, 10, 5))), "btnAvbryt"));
        QTRY_VERIFY(!pending());
    }

    void timesStayWithinTheDay_data()
    {
        QTest::addColumn<QTime>("from");
        QTest::addColumn<QString>("field");
        QTest::addColumn<QString>("typed");
        QTest::addColumn<QTime>("start");
        QTest::addColumn<int>("minutes");
        QTest::newRow("slot") << QTime(10, 7) << "MemoWhy" << "x" << QTime(10, 0) << 15;
        QTest::newRow("typed time") << QTime(14, 0) << "DateTimePicker1" << "1440" << QTime(14, 40) << 30;
        QTest::newRow("one minute") << QTime(14, 0) << "DateTimePicker1" << "14:01" << QTime(14, 1) << 30;
        QTest::newRow("too short") << QTime(14, 0) << "cxMeDuration" << "00:02" << QTime(14, 0) << 5;
        QTest::newRow("digits alone") << QTime(14, 0) << "cxMeDuration" << "0145" << QTime(14, 0) << 105;
        QTest::newRow("too long") << QTime(22, 10) << "cxMeDuration" << "03:00" << QTime(22, 10) << 110;
    }
    void timesStayWithinTheDay()
    {
        QFETCH(QTime, from);
        QFETCH(QString, field);
        QFETCH(QString, typed);
        Desk desk;
        TfrmplannerEdit *const editor = desk.New(desk.Request(June(19, from.hour(), from.minute())));
        QVERIFY(Type(*editor, qPrintable(field), typed));
        QVERIFY(Trigger(*editor, "btnSave"));
        const Recordset row = desk.Booked();
        QTEST(row.Date("AppStart").ToQTime(), "start");
        QTEST(DiffMinutes(row.Date("AppStop"), row.Date("AppStart")), "minutes");
    }

    // The patient has been told another time than the one from before.
    void whatIsNoTimeIsRefusedAndStays()
    {
        Desk desk;
        TfrmplannerEdit *const editor = desk.New(desk.Request(June(19, 15)));
        const auto stored = [&] { return desk.clinic.Value("SELECT COUNT(*) FROM TmItem").toInt(); };
        const int before = stored();
        for (const auto &[field, typed, after] : {std::tuple("DateTimePicker1", "15:3015:00", "15:3015:00"), {"AppDate", "2024-06-31", "2024-06-31"},
                                                  {"cxMeDuration", "4", "4"}, {"DateTimePicker1", "23:55", "23:55"}}) {
            QVERIFY(Type(*editor, field, typed));
            QVERIFY(Type(*editor, "cxColorComboBox1", "Besök"));             // shows the whole appointment anew
            QVERIFY_THROWS_EXCEPTION(Error, editor->Save());
            auto *const widget = editor->findChild<QWidget *>(field);
            auto *const edit = qobject_cast<QLineEdit *>(widget) ? static_cast<QLineEdit *>(widget) : widget->findChild<QLineEdit *>();
            QCOMPARE(std::pair(edit->text(), edit->selectedText()), std::pair(QString(after), QString(after)));       // the next one takes its place
            QCOMPARE(stored(), before);
            QVERIFY(Type(*editor, field, QString(field) == "AppDate" ? "2024-06-19" : QString(field) == "cxMeDuration" ? "00:30" : "15:00"));
        }
        QVERIFY(Type(*editor, "DateTimePicker1", "15:30") && editor->Save());
        QCOMPARE(desk.Booked().Date("AppStart"), June(19, 15, 30));
    }

    void whoPointsAtAFreePlaceInTheWeekGetsIt()
    {
        Desk desk;
        TfrmplannerEdit *editor = desk.New(desk.Request(June(19, 15)));
        TSPDayPlanner *week = editor->findChild<TSPDayPlanner *>("WeekPlanner");
        const auto at = [&](int day, int hour, int minute = 0) { return week->CellRect(day - 17, week->RowOf({hour, minute})).center(); };
        const auto drag = [&](QPoint from, QPoint to) {
            QTest::mousePress(week->viewport(), Qt::LeftButton, {}, from);
            QMouseEvent move(QEvent::MouseMove, to, week->viewport()->mapToGlobal(to), Qt::NoButton, Qt::LeftButton, {});
            QApplication::sendEvent(week->viewport(), &move);
            QTest::mouseRelease(week->viewport(), Qt::LeftButton, {}, to);
        };
        const auto shown = [&] { return editor->findChild<QLineEdit *>("AppDate")->text() + ' ' + editor->findChild<QAbstractSpinBox *>("cxMeDuration")->text(); };
        week->SetTopRow(week->RowOf({12, 0}));
        constexpr int glance = 400;
        QTest::qWait(glance);
        Answers answers{mrOk, mrNo, mrYes};

        const QString before = shown();
        drag(at(20, 14), at(21, 14));                   // refused
        QCOMPARE(answers.texts.size(), 1);
        drag({week->width() / 2, 3}, at(20, 14));       // from the names of the days
        drag(at(19, 13), at(19, 13));                   // somebody else's time
        QTest::mouseClick(week->viewport(), Qt::RightButton, {}, at(20, 14));
        QTest::keyClick(week, Qt::Key_Right);
        QCOMPARE(shown(), before);
        QVERIFY(!week->HasCellSelection() && week->SelectedCount() == 1 && week->SelectedItem()->StartTime() == June(19, 15));     // nothing else looks chosen
        drag(at(20, 14), at(20, 14));
        QCOMPARE(shown(), DateToDisplayString(false, June(20)) + " 00:30");
        drag(at(21, 14), at(21, 14, 40));
        QVERIFY(Trigger(*editor, "btnSave"));
        const Recordset booked = desk.Booked();
        QCOMPARE(booked.Date("AppStart"), June(21, 14));
        QCOMPARE(booked.Date("AppStop"), June(21, 15));

        // Who has been told a time is not moved by a click alone.
        editor = desk.Edit(booked.Text("TmItemID"));
        week = editor->findChild<TSPDayPlanner *>("WeekPlanner");
        week->SetTopRow(week->RowOf({12, 0}));
        QTest::qWait(glance);
        drag(at(20, 14), at(20, 14));
        QVERIFY(!editor->HasUnsavedChanges());
        drag(at(20, 14), at(20, 14));
        QCOMPARE(answers.texts.filter("Do you want to change this appointment?").size(), 2);
        QVERIFY(Trigger(*editor, "btnSave"));
        QCOMPARE(desk.Booked().Date("AppStart"), June(20, 14));
    }

    void whoLeavesAFieldByAClickPointsAtNoTime()
    {
        Desk desk;
        TfrmplannerEdit *const editor = desk.New(desk.Request(June(19, 15)));
        auto *const week = editor->findChild<TSPDayPlanner *>("WeekPlanner");
        auto *const date = editor->findChild<TZVDropDownMonthCalendar *>("AppDate");
        auto *const time = editor->findChild<TZVTimePicker *>("DateTimePicker1");
        const auto clickInWeek = [&] { QTest::mouseClick(week->viewport(), Qt::LeftButton, {}, week->CellRect(4, week->TopRow() + 2).center()); };
        QTest::qWait(400);

        date->DropDown();
        clickInWeek();          // only closes the calendar
        QCOMPARE(date->GetDate(), June(19));
        QTest::qWait(400);

        time->setFocus();
        time->lineEdit()->selectAll();
        QTest::keyClicks(time->lineEdit(), "06:00");
        clickInWeek();          // the week scrolls away under the mouse
        QCOMPARE(time->GetTime(), QTime(6, 0));
        QCOMPARE(date->GetDate(), June(19));
    }

    void theAppointmentIsMarkedInTheWeekOfEachParticipant()
    {
        Desk desk;
        TfrmplannerEdit *const editor = desk.New(desk.Request(June(19, 15), {anna, room1}));
        for (const int participant : {1, 0}) {
            editor->findChild<QListWidget *>("lstbResources")->setCurrentRow(participant);
            QCOMPARE(editor->findChild<TSPDayPlanner *>("WeekPlanner")->SelectedCount(), 1);
        }
    }

    void takenTimeIsAskedFor()
    {
        Desk desk;
        {
            Answers answers{mrCancel};
            QVERIFY(!desk.New(desk.Request(June(19, 13))));
            QVERIFY(answers.texts.value(0).startsWith("The selected time is overlapping"));
        }
        Answers answers{mrCancel};
        TfrmplannerEdit *const editor = desk.New(desk.Request(June(18, 9), {bo, room1}));
        QVERIFY(editor && !editor->Save());
        QCOMPARE(answers.texts.size(), 1);
        QVERIFY(answers.texts[0].contains("Rum 1"));
        QVERIFY(desk.Booked().IsEmpty());
    }

    void aTimeGivenTwiceIsAskedForOnce()
    {
        Desk desk;
        Answers answers{mrOk, mrCancel};
        QVERIFY(Trigger(*desk.New(desk.Request(June(18, 9), {bo, room1})), "btnSave"));
        QCOMPARE(answers.texts.size(), 1);

        TfrmplannerEdit *const editor = desk.Edit(desk.Booked().Text("TmItemID"));
        QVERIFY(Type(*editor, "MemoWhy", "Hosta") && editor->Save());
        QCOMPARE(answers.texts.size(), 1);
        QVERIFY(Type(*editor, "DateTimePicker1", "09:05") && !editor->Save());
        QCOMPARE(answers.texts.size(), 2);
    }

    void aSeriesIsStoredOnceAndChangedAsOne()
    {
        Desk desk;
        TfrmplannerEdit *editor = desk.New(desk.Request(June(19, 15)));
        QVERIFY(AddMondaysAndThursdays(*editor));
        {
            Answers refused;
            QVERIFY(Trigger(*editor, "CheckBox2"));
            QVERIFY(refused.texts.value(0).startsWith("You Can not revert"));
        }
        // The server fails in the middle; the second try goes on from there.
        desk.clinic.Run("CREATE TRIGGER Fails BEFORE INSERT ON TmItem WHEN (SELECT COUNT(*) FROM TmItem WHERE TmItemSerialID IS NOT NULL) = 2 "
                        "BEGIN SELECT RAISE(ABORT, 'full'); END");
        QVERIFY_THROWS_EXCEPTION(std::exception, editor->Save());
        desk.clinic.Run("DROP TRIGGER Fails");
        Answers none;
        QVERIFY(Trigger(*editor, "btnSave"));
        QCOMPARE(none.texts, QStringList());
        QCOMPARE(Starts(desk.Booked()), (QList{June(19, 15), June(20, 15), June(24, 15), June(27, 15)}));
        QCOMPARE(GetSerialAppointments(desk.Booked().Text("TmItemSerialID")).RecordCount(), 4);

        // The first one is past by now and keeps its text; the last is removed; the reception's mark stays.
        const QString first = desk.Booked().Text("TmItemID");
        Recordset second = desk.Booked();
        second.Next();
        SetNow(June(20));
        desk.clinic.Run("UPDATE Session SET LastUse = ?", {UtcNow()});
        editor = desk.Edit(second.Text("TmItemID"));
        QCOMPARE(desk.Edit(first), editor);
        SetAppointmentArrived(second.Text("TmItemID"), true);
        QVERIFY(Type(*editor, "MemoTodo", "Prov"));
        auto *const series = editor->findChild<TZVTreeList *>("cxTreeList2");
        series->SetSelectedRow(0);
        QVERIFY(Trigger(*editor, "Remove"));
        TypeCell(series, 0, 4, "00:45");
        QVERIFY(Trigger(*editor, "btnSave"));
        QStringList stored;
        for (Recordset rows = desk.Booked(); !rows.Eof(); rows.Next())
            stored << QString("%1 %2 %3").arg(rows.Text("Todo")).arg(rows.Bool("Arrived")).arg(DiffMinutes(rows.Date("AppStop"), rows.Date("AppStart")));
        QCOMPARE(stored, (QStringList{" 0 30", "Prov 1 30", "Prov 0 45"}));

        // For another day he is expected anew, also when he had cancelled, and what he was told is no longer so.
        desk.clinic.Run("UPDATE TmItem SET Notified = 1 WHERE TmItemID = ?", {second.Text("TmItemID")});
        CancelAppointment(second.Text("TmItemID"), 13001);
        editor = desk.Edit(second.Text("TmItemID"));
        TypeCell(editor->findChild<TZVTreeList *>("cxTreeList2"), 1, 2, DateToDisplayString(false, June(21)));
        Answers again{mrYes};
        QVERIFY(Trigger(*editor, "btnSave"));
        QVERIFY(GetAppointment(second.Text("TmItemID")).items.Date("AppStart") == June(21, 15));
        for (const char *mark : {"Arrived", "Notified", "CancelType"})
            QVERIFY2(!GetAppointment(second.Text("TmItemID")).items.Bool(mark), mark);
    }

    void aDateTakesTheTypeThatWasChosenAmongTwoOfOneName()
    {
        Desk desk;
        desk.clinic.Run("UPDATE TmCode SET Name = 'Telefon'");
        TfrmplannerEdit *const editor = desk.Edit(karls);
        editor->findChild<QCheckBox *>("CheckBox2")->click();
        auto *const series = editor->findChild<TZVTreeList *>("cxTreeList2");
        series->EditCell(series->GetRow(0), 5);
        series->SubTreeList->findChild<QComboBox *>()->setCurrentIndex(3);
        series->CommitCell();
        QVERIFY(Trigger(*editor, "btnSave"));
        QCOMPARE(GetAppointment(karls).items.Int("TmCodeID"), 3);
    }

    void aCancelledDateOfASeriesStaysAsItIs()
    {
        Desk desk;
        const QStringList ids = BookSeries(desk);
        CancelAppointment(ids[1], 13001);
        const auto addRoom = [](TfrmplannerEdit &editor) {
            AnswerDialog([](QWidget &dialog) {
                auto *const offered = dialog.findChild<QListWidget *>("cxLstAvailResources");
                offered->setCurrentItem(offered->findItems("Rum 1", Qt::MatchExactly).value(0));
                Trigger(dialog, "btnSelect");
                static_cast<QDialog &>(dialog).accept();
            });
            return Trigger(editor, "btnAddResource");
        };
        const auto withRoom = [&] {
            QList<int> days;
            for (Recordset rows = desk.Booked(); !rows.Eof(); rows.Next())
                if (!rows.IsNull("TmResourceID"))
                    days << rows.Date("AppStart").ToQDate().day();
            return days;
        };
        const auto tick = [](TfrmplannerEdit &editor, int row) {
            auto *const list = editor.findChild<TZVTreeList *>("cxTreeList2")->SubTreeList;
            QTest::mouseClick(list->viewport(), Qt::LeftButton, {}, list->visualRect(list->model()->index(row, 1)).center());
        };
        TfrmplannerEdit *editor = desk.Edit(ids[3]);
        {
            Answers none;
            QVERIFY(addRoom(*editor) && Trigger(*editor, "btnSave"));
            QCOMPARE(none.texts, QStringList());
        }
        QCOMPARE(withRoom(), (QList{19, 24, 27}));

        // Ticked, it is asked for; "No" leaves this date out, and no other.
        for (const TModalResult answer : {mrNo, mrYes}) {
            desk.clinic.Run("UPDATE TmItem SET Deleted = 1 WHERE TmResourceID = 12");
            editor = desk.Edit(ids[3]);
            tick(*editor, 2);
            Answers asked{answer};
            QVERIFY(addRoom(*editor) && Trigger(*editor, "btnSave"));
            QCOMPARE(asked.texts.filter("Do you want to book it again?").size(), 1);
            QCOMPARE(withRoom(), answer == mrNo ? (QList{19, 24, 27}) : (QList{19, 20, 24, 27}));
            QCOMPARE(GetAppointment(ids[1]).items.IsNull("CancelType"), answer == mrYes);
        }
    }

    void aDateThatWasUntickedStaysSoWhenItIsLookedAt()
    {
        Desk desk;
        TfrmplannerEdit *const editor = desk.Edit(BookSeries(desk).first());
        auto *const series = editor->findChild<TZVTreeList *>("cxTreeList2");
        const TZVCustomcxTreeList *const list = series->SubTreeList;
        QTest::mouseClick(list->viewport(), Qt::LeftButton, {}, list->visualRect(list->model()->index(1, 1)).center());
        for (const int row : {1, 0, 3})
            series->SetSelectedRow(row);
        QVERIFY(Type(*editor, "MemoTodo", "Prov") && Trigger(*editor, "btnSave"));
        QStringList stored;
        for (Recordset rows = desk.Booked(); !rows.Eof(); rows.Next())
            stored << rows.Text("Todo");
        QCOMPARE(stored, (QStringList{"Prov", "Prov", "", "Prov"}));
    }

    void whatAColleagueChangedMeanwhileIsNotLostUnasked()
    {
        Desk desk;
        const QStringList ids = BookSeries(desk);
        QCOMPARE(ids.size(), 4);
        const auto change = [](const QString &id, const char *field, auto value) {
            PlannerRows rows = GetAppointment(id);
            rows.items.Set(field, value);
            rows.items.Post();
            SaveAppointment(rows);
        };

        // Here the last is made longer; there the first is moved, the second deleted and the card of the last printed.
        TfrmplannerEdit *editor = desk.Edit(ids[3]);
        TypeCell(editor->findChild<TZVTreeList *>("cxTreeList2"), 0, 4, "00:45");
        change(ids[0], "AppStart", June(19, 14));
        change(ids[1], "Deleted", true);
        change(ids[3], "Notified", true);
        Answers answers{mrCancel, mrOk};
        QVERIFY(Trigger(*editor, "btnSave"));
        QCOMPARE(answers.texts, QStringList());
        QCOMPARE(Starts(desk.Booked()), (QList{June(19, 14), June(24, 15), June(27, 15)}));
        QVERIFY(GetAppointment(ids[3]).items.Bool("Notified") && GetAppointment(ids[3]).items.Date("AppStop") == June(27, 15, 45));

        // Who cancels while his appointment is being moved does not come after all unasked.
        editor = desk.Edit(ids[3]);
        TypeCell(editor->findChild<TZVTreeList *>("cxTreeList2"), 0, 2, DateToDisplayString(false, June(21)));
        change(ids[3], "CancelType", 13001);
        {
            Answers asked{mrNo, mrYes};
            QVERIFY(!editor->Save() && editor->findChild<QWidget *>("lblCanceled")->isVisible());
            QVERIFY2(asked.texts.value(0).endsWith("is canceled. Do you want to book it again?"), qPrintable(asked.texts.join('|')));
            QCOMPARE(GetAppointment(ids[3]).items.Date("AppStart"), June(27, 15));
            QVERIFY(Trigger(*editor, "btnSave"));
        }
        QCOMPARE(GetAppointment(ids[3]).items.Date("AppStart"), June(21, 15));
        QVERIFY(GetAppointment(ids[3]).items.IsNull("CancelType"));

        editor = desk.Edit(karls);
        QVERIFY(Type(*editor, "MemoWhy", "Kontroll"));
        change(karls, "AppStart", June(27, 10));
        QVERIFY(!editor->Save());
        QVERIFY(answers.texts.value(0).contains("has been changed by Anna Berg"));
        QCOMPARE(GetAppointment(karls).items.Date("AppStart"), June(27, 10));
        QVERIFY(editor->Save());
        QCOMPARE(GetAppointment(karls).items.Text("Why"), "Kontroll");

        // Also not what changes while a question stands here.
        QVERIFY(Type(*editor, "DateTimePicker1", "13:00"));
        const Answerer before = SetAnswerer([&](const Question &) {
            change(karls, "Todo", "Prov");
            return mrOk;
        });
        const auto restore = qScopeGuard([&] { SetAnswerer(before); });
        QVERIFY_THROWS_EXCEPTION(std::exception, editor->Save());
        QCOMPARE(GetAppointment(karls).items.Text("Todo"), "Prov");
    }

    void anAppointmentSentToANewOneStaysWhereItIs()
    {
        Desk desk;
        const auto sent = desk.work.GetParty()->WriteExchangeParty();
        QVERIFY(TZVplannerData::FillAppointmentTransfer(persInRoom, sent));
        Answers overlaps{mrOk, mrOk};
        TfrmplannerEdit *const editor = desk.New(sent, ":PasteLink");
        QCOMPARE(editor->windowTitle(), "New appointment");
        QVERIFY(desk.New(sent, ":PasteLink") != editor);         // its time and reason would be lost there
        QVERIFY(Type(*editor, "DateTimePicker1", "15:00") && Trigger(*editor, "btnSave"));
        QCOMPARE(Starts(desk.Booked()), (QList{June(18, 15), June(18, 15)}));
        QCOMPARE(GetAppointmentPatientID(desk.Booked().Text("TmItemID")), PatientID(per));
        QCOMPARE(Starts(ParticipantRows(GetAppointment(persInRoom).items)), (QList{June(18, 9), June(18, 9)}));
    }

    void aFailedTakeOverLeavesNothingToSave()
    {
        Desk desk;
        const QPointer editor = desk.New(desk.Request(June(19, 15)));
        desk.clinic.Run("CREATE TRIGGER Fails BEFORE INSERT ON TmReservation BEGIN SELECT RAISE(ABORT, 'full'); END");
        TZVModuleParamCmdExchange next("vsNew:-1:EditType|ePlannerItem");
        next.SetExchangeXML(desk.Request(June(20, 15), {anna}, {per}));
        QVERIFY_THROWS_EXCEPTION(std::exception, editor->MatchesCommand(next));
        QVERIFY(!editor->Save() && desk.Booked().IsEmpty());
        QTRY_VERIFY(!editor || !desk.work.GetFrames().contains(editor.data()));
    }

    void aDayWithoutATimeIsNotMidnight()
    {
        Desk desk;
        const Desk::Exchange request = desk.Request(June(19), {bo});
        request.Appointment().AppointmentDetail().Items(0).SetEndTime({});
        QVERIFY(Trigger(*desk.New(request), "btnSave"));
        QCOMPARE(desk.Booked().Date("AppStart"), June(19, 8));
    }

    void anEventOfTheWholeDay()
    {
        Desk desk;
        TfrmplannerEdit *editor = desk.New(desk.Request(June(19, 14), {anna}, {}));
        QVERIFY(Trigger(*editor, "cboxAllDay") && Type(*editor, "CxEditAllDayCaption", "Kurs") && Trigger(*editor, "btnSave"));
        const Recordset event = desk.Booked();
        QVERIFY(IsAllDay(event.Date("AppStart"), event.Date("AppStop")) && event.Text("Description") == "Kurs");
        editor = desk.Edit(event.Text("TmItemID"));
        QVERIFY(Trigger(*editor, "cboxAllDay") && Trigger(*editor, "btnSave"));
        QCOMPARE(desk.Booked().Date("AppStart"), June(19, 12));
        QCOMPARE(desk.Booked().Date("AppStop"), June(19, 13));
    }

    void aRemovedParticipantIsFreeAgain()
    {
        Desk desk;
        TfrmplannerEdit *const editor = desk.Edit(persInRoom);
        auto *const resources = editor->findChild<QListWidget *>("lstbResources");
        QCOMPARE(resources->count(), 2);
        resources->setCurrentItem(resources->findItems("Rum 1", Qt::MatchExactly).value(0));
        QVERIFY(Trigger(*editor, "btnRemoveResource"));
        QVERIFY(Trigger(*editor, "btnSave"));
        QCOMPARE(desk.Booked().RecordCount(), 1);
        QCOMPARE(desk.Booked().Int("UserID"), anna);
        QVERIFY(GetAppointments(room1, June(18), June(18)).IsEmpty());
    }

    void aReplacementKeepsTheAppointment()
    {
        Desk desk;
        CancelAppointment(karls, 13002);        // Anna is ill
        Answers answers{mrYes};
        TfrmplannerEdit *const editor = desk.Edit(karls);
        QVERIFY(Trigger(*editor, "btnRemoveResource"));
        AnswerDialog([](QWidget &dialog) {
            auto *const offered = dialog.findChild<QListWidget *>("cxLstAvailResources");
            offered->setCurrentItem(offered->findItems("Karin Ek", Qt::MatchExactly).value(0));
            Trigger(dialog, "btnSelect");
            static_cast<QDialog &>(dialog).accept();
        });
        QVERIFY(Trigger(*editor, "btnAddResource") && Trigger(*editor, "btnSave"));
        const Recordset booked = desk.Booked();
        QCOMPARE(booked.RecordCount(), 1);
        QCOMPARE(booked.Int("UserID"), 14);
        QCOMPARE(booked.Text("TmItemID"), karls);
        QVERIFY(booked.IsNull("CancelType"));
    }

    void aLaterStartFitsWithAShorterDuration()
    {
        Desk desk;
        TfrmplannerEdit *const editor = desk.New(desk.Request(June(19, 15), {bo}, {}));
        QCOMPARE(editor->focusWidget()->objectName(), "btnAddPatient");
        const QWidget *const time = editor->findChild<QWidget *>("DateTimePicker1");
        const Answers told;
        QVERIFY(Type(*editor, "DateTimePicker1", "23:45\n") && time->property("fault").toBool());
        QCOMPARE(told.texts, QStringList{"An appointment of 00:30 that begins at 23:45 would end on another day."});
        QVERIFY(Type(*editor, "cxMeDuration", "00:15\n") && !time->property("fault").toBool());
        QVERIFY(Trigger(*editor, "btnSave"));
        QCOMPARE(desk.Booked().Date("AppStart"), June(19, 23, 45));
    }

    void aCancelledTimeIsFree()
    {
        Desk desk;
        CancelAppointment(karls, 13001);
        TfrmplannerEdit *const editor = desk.New(desk.Request(June(27, 14), {anna}, {maria}));
        auto *const week = editor->findChild<TSPDayPlanner *>("WeekPlanner");
        week->SetTopRow(week->RowOf(QTime(10, 0)));
        QTest::qWait(350);          // the week has just moved there
        QTest::mouseClick(week->viewport(), Qt::LeftButton, {}, week->CellRect(3, week->RowOf(QTime(11, 0))).center());
        Answers none;
        QVERIFY(Trigger(*editor, "btnSave"));
        QCOMPARE(none.texts, QStringList());
        QCOMPARE(Starts(desk.Booked()), (QList{June(27, 11), June(27, 11)}));
    }

    void aRoomNoLongerOfferedStaysBooked()
    {
        Desk desk;
        desk.clinic.Run("UPDATE TmResource SET Active = ?", {false});
        TfrmplannerEdit *const editor = desk.Edit(persInRoom);
        editor->findChild<QPlainTextEdit *>("MemoWhy")->setPlainText("Hosta");
        QVERIFY(Trigger(*editor, "btnSave"));
        const Recordset booked = desk.Booked();
        QCOMPARE(booked.RecordCount(), 2);
        QCOMPARE(booked.Text("Why"), "Hosta");
    }

    void aReminderCountsCalendarDays()
    {
        Desk desk;
        const DateTime start(QDate(2024, 7, 1), QTime(7, 0));
        TfrmplannerEdit *const editor = desk.New(desk.Request(start));
        ShowPage(*editor, "tsSMSReminder");
        auto *const list = editor->findChild<TZVTreeList *>("cxTreeList1");
        QVERIFY(list->isVisible() && list->GetRow(0)->GetTicked(0));
        TypeCell(list, 0, 2, "070-174 06 05");
        TypeCell(list, 0, 3, DateToDisplayString(false, June(29)));
        QVERIFY(Trigger(*editor, "btnSave"));
        const QString id = desk.Booked().Text("TmItemID");
        const Recordset reminder = GetAppointment(id).patients;
        QCOMPARE(reminder.Text("SMSPhoneNumber"), "070-174 06 05");
        QVERIFY(reminder.Date("SMSNotifyDate") >= June(29, 11) && reminder.Date("SMSNotifyDate") < June(29, 12));

        // Another text is no reason for another message.
        const QVariant messages = desk.clinic.Value("SELECT COUNT(*) FROM MessageOut");
        QVERIFY(Type(*desk.Edit(id), "MemoWhy", "Kontroll") && Trigger(*desk.work.GetActiveFrame(), "btnSave"));
        QCOMPARE(desk.clinic.Value("SELECT COUNT(*) FROM MessageOut"), messages);

        TSPPlanItem *const item = TZVplannerData::GetPlannerSource()->FindItemByID(id);
        item->MoveBy(1);
        TZVplannerData::SaveChangedItem(item);
        QCOMPARE(GetAppointment(id).patients.Date("SMSNotifyDate").Day(), June(30));

        TfrmplannerEdit *const again = desk.Edit(id);
        for (const DateTime day : {Today(), start.AddDays(7)})      // a wrong day first, for which it is too late
            QVERIFY(Type(*again, "AppDate", DateToDisplayString(false, day)));
        QVERIFY(Trigger(*again, "btnSave"));
        QCOMPARE(GetAppointment(id).patients.Text("SMSReminderID"), reminder.Text("SMSReminderID"));
    }

    void aReminderComesWithATimeThatLeavesRoomForIt()
    {
        Desk desk;
        for (const bool unticked : {false, true}) {
            TfrmplannerEdit *const editor = desk.New(desk.Request(Now().AddMinutes(10)));      // "New appointment" begins today
            ShowPage(*editor, "tsSMSReminder");
            auto *const list = editor->findChild<TZVTreeList *>("cxTreeList1");
            const auto goTo = [&](int day) {
                Type(*editor, "AppDate", DateToDisplayString(false, June(day)));
                return list->GetRow(0)->GetTicked(0);
            };
            QVERIFY(!list->GetRow(0)->GetTicked(0) && goTo(26));
            if (unticked) {
                QTest::mouseClick(list->SubTreeList->viewport(), Qt::LeftButton, {},
                                  list->SubTreeList->visualRect(list->SubTreeList->model()->index(0, 0)).center());
                QVERIFY(!list->GetRow(0)->GetTicked(0) && !goTo(28));
            }
            QVERIFY(Trigger(*editor, "btnSave"));
            QCOMPARE(GetAppointment(desk.Booked().Text("TmItemID")).patients.IsNull("SMSReminderID"), unticked);
            desk.clinic.Run("UPDATE TmItem SET Deleted = ?", {true});
        }
    }

    void aReminderThatWasTooLateComesWithTheNextTime_data()
    {
        QTest::addColumn<QString>("road");
        QTest::addColumn<bool>("unticked");
        for (const QString road : {"edited", "pasted", "dragged"})
            for (const bool unticked : {false, true})
                QTest::addRow("%s, %s", qPrintable(road), unticked ? "unticked" : "wanted") << road << unticked;
    }
    void aReminderThatWasTooLateComesWithTheNextTime()
    {
        QFETCH(const QString, road);
        QFETCH(const bool, unticked);
        Desk desk;
        TfrmplannerEdit *editor = desk.New(desk.Request(June(15, 11)));        // today
        if (unticked) {
            ShowPage(*editor, "tsSMSReminder");
            auto *const list = editor->findChild<TZVTreeList *>("cxTreeList1");
            QVERIFY(Type(*editor, "AppDate", DateToDisplayString(false, June(26))) && list->GetRow(0)->GetTicked(0));
            QTest::mouseClick(list->SubTreeList->viewport(), Qt::LeftButton, {},
                              list->SubTreeList->visualRect(list->SubTreeList->model()->index(0, 0)).center());
            QVERIFY(Type(*editor, "AppDate", DateToDisplayString(false, June(15))));
        }
        QVERIFY(Trigger(*editor, "btnSave"));
        const QString id = desk.Booked().Text("TmItemID");
        const QVariant messages = desk.clinic.Value("SELECT COUNT(*) FROM MessageOut");
        const auto moveTo = [&](DateTime start) {
            TSPPlanItem *const item = TZVplannerData::GetPlannerSource()->FindItemByID(id);
            if (road == "edited") {
                editor = desk.Edit(id);
                QVERIFY(Type(*editor, "AppDate", DateToDisplayString(false, start)) && Trigger(*editor, "btnSave"));
            } else if (road == "pasted") {
                const auto cut = desk.Module().FillAppointmentRequest(item, "ClipBoardCut");
                const AppointmentDetail detail = cut.Appointment().AppointmentDetail().Items(0);
                detail.SetStartTime(DateTimeToXML(start));
                detail.SetEndTime(DateTimeToXML(start.AddMinutes(30)));
                QVERIFY(TZVplannerData::SaveTransferAppointments(cut));
            } else {
                item->SetTimes(start, start.AddMinutes(30));
                TZVplannerData::SaveChangedItem(item);
            }
        };
        TZVplannerData::ReloadRows(desk.Booked());
        moveTo(June(15, 11, 30));
        QCOMPARE(desk.clinic.Value("SELECT COUNT(*) FROM MessageOut"), messages);
        TZVplannerData::ReloadRows(desk.Booked());
        moveTo(June(26, 11));
        const Recordset patient = GetAppointment(id).patients;
        QCOMPARE(patient.Date("SMSNotifyDate").Day() == June(25) && !patient.IsNull("SMSReminderID"), !unticked);
        QCOMPARE(desk.clinic.Value("SELECT COUNT(*) FROM MessageOut").toInt(), messages.toInt() + !unticked);
    }

    void anotherNumberKeepsTheTicksOfASeries()
    {
        Desk desk;
        const auto request = desk.Request(June(26, 11));
        const AppointmentDetail today = request.Appointment().AppointmentDetail().Add();
        today.SetStartTime(DateTimeToXML(June(15, 11)));
        today.SetEndTime(DateTimeToXML(June(15, 11, 30)));
        AddDetailResource(today, anna);
        today.Patient().Add().SetID(karl);
        TfrmplannerEdit *const editor = desk.New(request);
        ShowPage(*editor, "tsSMSReminder");
        auto *const list = editor->findChild<TZVTreeList *>("cxTreeList1");
        QVERIFY(!list->GetRow(0)->GetTicked(0));        // too late for today's
        TypeCell(list, 0, 2, "070-174 06 09");
        QVERIFY(Trigger(*editor, "btnSave"));
        QStringList reminded;
        for (Recordset rows = desk.Booked(); !rows.Eof(); rows.Next()) {
            const Recordset patient = GetAppointment(rows.Text("TmItemID")).patients;
            reminded << patient.Text("SMSPhoneNumber") + (patient.IsNull("SMSNotifyDate") ? " not yet" : "");
        }
        QCOMPARE(reminded, (QStringList{"070-174 06 09 not yet", "070-174 06 09"}));
    }

    void aReminderGoesToTheTelephoneThatHeHasNow()
    {
        Desk desk;
        const auto change = [&](const QString &phone) { SetMobile(desk, phone); };
        const auto reminded = [&] { return GetAppointment(desk.Booked().Text("TmItemID")).patients.Text("SMSPhoneNumber"); };
        TfrmplannerEdit *editor = desk.New(desk.Request(June(26, 15)));
        change("070-174 06 05");
        QVERIFY(Type(*editor, "MemoWhy", "Hosta") && Trigger(*editor, "btnSave"));
        QCOMPARE(reminded(), "070-174 06 05");
        editor = desk.Edit(desk.Booked().Text("TmItemID"));
        change("070-174 06 06");
        Answers none;
        QVERIFY(Type(*editor, "MemoWhy", "Feber") && Trigger(*editor, "btnSave"));
        QCOMPARE(none.texts, QStringList());
        QCOMPARE(reminded(), "070-174 06 06");

        // He has been reminded at the former one, and comes another day.
        desk.clinic.Run("UPDATE TmItemPatient SET SMSNotifyDate = ? WHERE SMSPhoneNumber = ?", {June(1, 11), "070-174 06 06"});
        editor = desk.Edit(desk.Booked().Text("TmItemID"));
        change("070-174 06 07");
        QVERIFY(Type(*editor, "MemoWhy", "Hosta") && Trigger(*editor, "btnSave"));
        QCOMPARE(none.texts, QStringList());
        change("");
        change("070-174 06 08");
        editor = desk.Edit(desk.Booked().Text("TmItemID"));
        QVERIFY(Type(*editor, "AppDate", "2024-06-27") && Trigger(*editor, "btnSave"));
        QCOMPARE(reminded(), "070-174 06 08");

        constexpr int karlsDouble = 519;       // his former registration
        desk.clinic.Run("UPDATE Patient SET MobilePhone = '070-174 06 01' WHERE PatientID = ?", {karlsDouble});
        QVERIFY(Trigger(*desk.New(desk.Request(June(25, 15), {anna}, {karlsDouble})), "btnSave"));
        QCOMPARE(reminded(), "070-174 06 08");
    }

    void whoIsTickedWithoutATelephoneIsToldOf()
    {
        Desk desk;
        const auto change = [&](const QString &phone) { SetMobile(desk, phone); };
        const auto tick = [](TfrmplannerEdit *editor) {
            ShowPage(*editor, "tsSMSReminder");
            auto *const list = editor->findChild<TZVTreeList *>("cxTreeList1");
            QTest::mouseClick(list->SubTreeList->viewport(), Qt::LeftButton, {},
                              list->SubTreeList->visualRect(list->SubTreeList->model()->index(0, 0)).center());
            return list->GetRow(0)->GetTicked(0) ? list->GetRow(0)->GetText(2) : "unticked";
        };
        const auto reminder = [&] { return GetAppointment(desk.Booked().Text("TmItemID")).patients; };
        change("");
        TfrmplannerEdit *editor = desk.New(desk.Request(June(26, 15)));
        QCOMPARE(tick(editor), "");
        {
            Answers answers{mrCancel};
            Trigger(*editor, "btnSave");
            QVERIFY2(answers.texts.value(0).startsWith("There is no cellphone number registered for "), qPrintable(answers.texts.join('|')));
            QVERIFY(desk.Booked().IsEmpty());
        }
        Answers answers{mrOk};
        QVERIFY(Trigger(*editor, "btnSave"));
        QVERIFY(reminder().IsNull("SMSNotifyDate"));

        change("070-174 06 05");
        editor = desk.Edit(desk.Booked().Text("TmItemID"));
        QCOMPARE(tick(editor), "070-174 06 05");
        QVERIFY(Trigger(*editor, "btnSave"));
        QCOMPARE(answers.texts.size(), 1);
        QVERIFY(!reminder().IsNull("SMSNotifyDate"));
        QCOMPARE(reminder().Text("SMSPhoneNumber"), "070-174 06 05");
    }

    void theSearchOffersFreeSlots()
    {
        Desk desk;
        TfrmplannerEdit *const editor = desk.New(desk.Request(June(17, 14), {anna, room1}));
        ShowPage(*editor, "tsSearch");
        QVERIFY(!Trigger(*editor, "btnSearch"));
        QVERIFY(Type(*editor, "cxMeDuration", "00:15\n") && Type(*editor, "cxColorComboBox1", "Besök") && Trigger(*editor, "btnSearch"));
        auto *const list = editor->findChild<TZVTreeList *>("ListView1");
        QCOMPARE(list->GetRowCount(), 15);
        const QString last = list->GetRow(14)->GetText(1);
        QVERIFY(Trigger(*editor, "btnFindAvalibleTimeSlots") && Trigger(*editor, "btnBackInSearchList"));
        QCOMPARE(list->GetRow(14)->GetText(1), last);
        list->SetSelectedRow(2);        // on Tuesday 08:00 is taken, and 09:00 to 09:30
        QTest::keyClick(list->SubTreeList, Qt::Key_Down);
        QCOMPARE(list->GetRowCount(), 15);
        QVERIFY(Trigger(*editor, "btnSave"));
        QCOMPARE(desk.Booked().Date("AppStart"), June(18, 9, 30));
    }

    void aPlaceIsBookedWithItsAppointment()
    {
        Desk desk;
        const auto request = FromPlace(desk, June(19, 23, 50));
        Answers answers{mrOk};
        TfrmplannerEdit *const editor = desk.New(request);
        QVERIFY(answers.texts.value(0).startsWith("This patient is set up to have an appointment before"));
        desk.Show(per);         // "My work" hears of it also when it is not shown
        QVERIFY(editor->Save());
        QTRY_VERIFY(GetWaitingItem(karlsPlace).items.Bool("Booked"));
        const Recordset row = desk.Booked();
        QCOMPARE(row.Date("AppStop"), June(20));
        QCOMPARE(GetWaitingItem(karlsPlace).items.Text("TmItemID"), row.Text("TmItemID"));
        QCOMPARE(GetWaitingItem(karlsPlace).items.Int("TmWItemVersion"), 2);

        // Another desk still has him in its list.
        desk.Show(0, 0);
        Answers again{mrOk, mrOk, mrCancel};
        TfrmplannerEdit *const second = desk.New(request);
        QVERIFY(second != editor && !second->Save());
        QVERIFY(again.texts.value(2).contains("already booked"));       // after the overlap: meanwhile another desk can book
        QCOMPARE(desk.Booked().RecordCount(), 1);
    }

    void ofTwoDesksThatBookAPlaceOneIsFirst()
    {
        Desk desk;
        const auto request = FromPlace(desk, June(18, 9));
        Answers overlaps{mrOk};
        TfrmplannerEdit *const editor = desk.New(request);
        const Answerer before = SetAnswerer([](const Question &) {
            BookPlace(karlsPlace, karls);       // there, while the question about the overlap stands here
            return mrOk;
        });
        const auto restore = qScopeGuard([&] { SetAnswerer(before); });
        QVERIFY_THROWS_EXCEPTION(std::exception, editor->Save());
        QVERIFY(desk.Booked().IsEmpty());
        QCOMPARE(GetWaitingItem(karlsPlace).items.Text("TmItemID"), karls);
    }

    void aSeriesIsBookedFromItsPlace()
    {
        Desk desk;
        const auto request = FromPlace(desk, June(19, 15));
        Answers due{mrOk};
        TfrmplannerEdit *const editor = desk.New(request);
        QVERIFY(AddMondaysAndThursdays(*editor));
        // The server fails in the middle; the place that is booked by then is their own.
        desk.clinic.Run("CREATE TRIGGER Fails BEFORE INSERT ON TmItem WHEN (SELECT COUNT(*) FROM TmItem WHERE TmItemSerialID IS NOT NULL) = 2 "
                        "BEGIN SELECT RAISE(ABORT, 'full'); END");
        QVERIFY_THROWS_EXCEPTION(std::exception, editor->Save());
        desk.clinic.Run("DROP TRIGGER Fails");
        due.texts.clear();
        QVERIFY(Trigger(*editor, "btnSave"));
        QCOMPARE(due.texts, QStringList());
        Recordset booked = desk.Booked();
        QCOMPARE(booked.RecordCount(), 4);
        booked.Last();
        QCOMPARE(GetWaitingItem(karlsPlace).items.Text("TmItemID"), booked.Text("TmItemID"));
    }

    void aSeriesHoldsItsPlaceToTheLast()
    {
        Desk desk;
        const QStringList ids = BookSeries(desk);
        QCOMPARE(ids.size(), 4);
        BookPlace(karlsPlace, ids.last());
        TfrmplannerEdit *const editor = desk.Edit(ids.first());
        for (auto *const rows = editor->findChild<TZVTreeList *>("cxTreeList2"); rows->GetRowCount() > 1;) {
            rows->SetSelectedRow(0);        // the latest
            QVERIFY(Trigger(*editor, "Remove"));
        }
        QVERIFY(Trigger(*editor, "btnSave"));
        QCOMPARE(Starts(desk.Booked()), QList{June(19, 15)});
        QVERIFY(GetWaitingItem(karlsPlace).items.Bool("Booked"));
        TZVplannerData::DeleteAppointment(ids.first());
        QVERIFY(!GetWaitingItem(karlsPlace).items.Bool("Booked"));
    }

    void aVisitThatIsReplacedByASeriesGoesWithItsSaving()
    {
        Desk desk;
        BookPlace(karlsPlace, karls);
        TfrmplannerEdit *const editor = desk.Edit(karls);
        QVERIFY(AddMondaysAndThursdays(*editor));
        auto *const series = editor->findChild<TZVTreeList *>("cxTreeList2");
        series->SetSelectedRow(series->GetRowCount() - 1);
        QVERIFY(Trigger(*editor, "Remove"));
        desk.clinic.Run("CREATE TRIGGER Fails BEFORE INSERT ON TmItem BEGIN SELECT RAISE(ABORT, 'full'); END");
        QVERIFY_THROWS_EXCEPTION(std::exception, editor->Save());
        desk.clinic.Run("DROP TRIGGER Fails");
        QVERIFY(!GetAppointment(karls).items.Bool("Deleted"));
        QVERIFY(Trigger(*editor, "btnSave"));
        QVERIFY(GetAppointment(karls).items.Bool("Deleted"));
        QVERIFY(desk.Booked().Locate("TmItemID", GetWaitingItem(karlsPlace).items.Text("TmItemID")));
        QVERIFY(GetWaitingItem(karlsPlace).items.Bool("Booked"));
    }

    void whoIsLeftOutGoesOnWaiting()
    {
        Desk desk;
        const auto request = FromPlace(desk, June(19, 15));
        Answers due{mrOk};
        TfrmplannerEdit *const editor = desk.New(request);
        editor->findChild<QListWidget *>("lbPatients")->setCurrentRow(0);
        SetChoosePatients([] { return QList{PatientID(maria)}; });
        const auto restore = qScopeGuard([] { SetChoosePatients({}); });
        auto &cards = *editor->findChild<TfrmPatientCards *>();
        QVERIFY(Trigger(cards, "btnRemove") && Trigger(cards, "btnAddPatient") && Trigger(*editor, "btnSave"));
        QTest::qWait(50);
        QCOMPARE(GetAppointmentPatientID(desk.Booked().Text("TmItemID")), PatientID(maria));
        QVERIFY(!GetWaitingItem(karlsPlace).items.Bool("Booked"));
    }

    void whoGetsTheTimeOfAnotherHasNotBeenTold()
    {
        Desk desk;
        desk.clinic.Run("UPDATE TmItem SET Notified = 1 WHERE TmItemID = ?", {karls});
        TfrmplannerEdit *const editor = desk.Edit(karls);
        editor->findChild<QListWidget *>("lbPatients")->setCurrentRow(0);
        SetChoosePatients([] { return QList{PatientID(maria)}; });
        const auto restore = qScopeGuard([] { SetChoosePatients({}); });
        auto &cards = *editor->findChild<TfrmPatientCards *>();
        QVERIFY(Trigger(cards, "btnRemove") && Trigger(cards, "btnAddPatient"));
        QVERIFY(!editor->findChild<QCheckBox *>("cboxNotified")->isChecked());
        const Answers answers{mrOk, mrOk};
        QVERIFY(editor->Save());
        QCOMPARE(GetAppointmentPatientID(karls), PatientID(maria));
        QVERIFY(!GetAppointment(karls).items.Bool("Notified"));
    }

    void sentRecordsStayWithTheirPatient()
    {
        Desk desk;
        const auto send = [&](int patient) {
            TZVDataRowLinkList links;
            const DataRowID row = desk.clinic.Add(220, {{"Name", "Eksem"}}, patient);
            *links.AddLink() = {.caseBookID = CaseBookID(7), .dataRowID = row, .patientID = PatientID(patient), .moduleID = miHealthIssue};
            const auto sent = desk.work.GetParty()->WriteExchangeParty();
            WriteLinks(sent, links);
            return std::pair{desk.New(sent, ":PasteLink"), row};
        };
        SetNow(June(15, 8, 25));
        Answers overlaps{mrOk, mrOk};       // the second editor's, and its reservation
        const auto [pers, row] = send(per);
        QCOMPARE(send(per).first, pers);
        QVERIFY(send(karl).first != pers);
        QVERIFY(pers->Save());
        const PlannerRows stored = GetAppointment(desk.Booked().Text("TmItemID"));
        QVERIFY(stored.patients.RecordCount() == 1 && stored.patients.Int("PatientID") == per);
        QVERIFY(stored.links.RecordCount() == 2 && Recordset(stored.links).Locate("DataRowID", row));
    }

    void rules_data()
    {
        QTest::addColumn<RepeatRule>("rule");
        QTest::addColumn<QString>("dates");
        const QDate wednesday(2024, 6, 19);
        QTest::newRow("every other day") << RepeatRule{RepeatRule::Daily, 2, {}, wednesday, {}, 3} << "240619 240621 240623";
        QTest::newRow("no day") << RepeatRule{RepeatRule::Weekly, 1, {}, wednesday, {}, 3} << "";
        QTest::newRow("last Fridays") << RepeatRule{RepeatRule::MonthlyByDay, 1, {32}, wednesday, QDate(2024, 8, 29)} << "240628 240726";
        QTest::newRow("by date, each once") << RepeatRule{RepeatRule::MonthlyByDay, 1, {4, 25, 32}, wednesday, {}, 3} << "240628 240705 240726";
        QTest::newRow("leap day") << RepeatRule{RepeatRule::Yearly, 2, {}, QDate(2024, 2, 29), {}, 3} << "240229 260228 280229";
    }
    void rules()
    {
        QFETCH(RepeatRule, rule);
        QStringList dates;
        for (const QDate day : rule.Dates())
            dates << day.toString("yyMMdd");
        QTEST(dates.join(' '), "dates");
    }
};

TEST_CLASS(TestAppointmentEdit)
#include "appointmentedit.moc"
