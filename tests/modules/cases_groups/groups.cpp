#include "controls/fields/monthcalendar.h"
#include "controls/fields/timepicker.h"
#include "controls/richtext/richview.h"
#include "core/base/clinicclock.h"
#include "core/base/dates.h"
#include "core/facade/errors.h"
#include "core/session/ask.h"
#include "framework/errors.h"
#include "frames/patientcards.h"
#include "modules/cases_groups/groups/groups_appedit.h"
#include "modules/cases_groups/groups/groups_edit.h"
#include "modules/cases_groups/groups/groups_overview.h"
#include "modules/cases_groups/groups/groups_presence.h"
#include "modules/cases_groups/groups/groups_view.h"
#include "modules/cases_groups/procedures/measure_data.h"
#include "modules/cases_groups/procedures/measure_picker.h"
#include "tests/support/casebooks.h"
#include "tests/support/print/testprinter.h"
#include "tests/support/refusals.h"
#include "tests/support/run/answers.h"
#include "tests/support/run/run.h"
#include "tests/support/treelines.h"
#include "tests/support/window/window.h"

namespace {
DateTime June(int day, int hour = 0, int minute = 0)
{
    return DateTime(QDate(2024, 6, day), QTime(hour, minute));
}

QString Day(int day) { return DateToDisplayString(false, June(day)); }

struct MyWork : CaseBooks {
    MyWork()
    {
        Show(0, 0);
        active->GetParty()->workFor = FrameData()->user;
    }
    TfrmGroupsOverView *Overview() { return Open<TfrmGroupsOverView>("miGroups;mcOverView;-1:"); }
    TfrmGroupsAppEdit *NewMeeting() { return Open<TfrmGroupsAppEdit>(meetingCommand.Text(miGroups, mcNew, vsNew, 1)); }
    TfrmGroupsPresDataEdit *Attendance(int meeting = 1) { return Open<TfrmGroupsPresDataEdit>(presenceCommand.Text(miGroups, mcNew, vsNew, meeting)); }
    int Count(const QString &rows) { return clinic.Value("SELECT COUNT(*) FROM " + rows + Store::allRows).toInt(); }
};

void SelectUser(const QString &name)
{
    AnswerDialog([=](QWidget &dialog) {
        auto *const users = dialog.findChild<QListWidget *>("lbUsers");
        users->setCurrentItem(users->findItems(name, Qt::MatchContains).value(0));
        QVERIFY(Trigger(dialog, "btnSelect") && Trigger(dialog, "btnOK"));
    });
}

void Repeat(QWidget &editor, const QString &interval, int count)
{
    AnswerDialog([=](QWidget &dialog) {
        dialog.findChild<QSpinBox *>("spRepeats")->setValue(count);
        QVERIFY(Type(dialog, "cbType", interval) && Trigger(dialog, "btnAdd") && Trigger(dialog, "btnAdd") && Trigger(dialog, "btnOK"));
    });
    QVERIFY(Trigger(editor, "btnRepeat"));
}

void AddEntries(QWidget &editor)
{
    AnswerDialog([](QWidget &dialog) { QVERIFY(Type(dialog, "memComment", "I grupp") && Trigger(dialog, "btnOK")); });
    QVERIFY(Trigger(editor, "btnOpenData"));
    AnswerDialog([](QWidget &dialog) { QVERIFY(Type(dialog, "edtMSeek", "T11") && Trigger(dialog, "btnSeek") && Trigger(dialog, "btnAdd")); });
    QVERIFY(Type(editor, "cbxDataMod", "Procedure") && Trigger(editor, "btnOpenData"));
}
}

class TestGroups : public QObject {
    Q_OBJECT

private slots:
    void initTestCase()
    {
        RegisterModuleDataClass<TZVGroupsData>();
        RegisterModuleDataClass<TZVMeasureData>();
    }

    void aGroupIsCreatedOnce()
    {
        MyWork desk;
        TfrmGroupsOverView *const overview = desk.Overview();
        QVERIFY(Trigger(*overview, "btnNewGroup"));
        TZVFrame *const editor = desk.active->GetActiveFrame();
        const auto reset = qScopeGuard([] { SetChoosePatients({}); });
        for (const int patient : {515, 516, 515}) {
            SetChoosePatients([=] { return QList{PatientID(patient), PatientID(520)}; });
            QVERIFY(Trigger(*editor, "btnPatients"));
        }
        SelectUser("Bo Strand");
        QVERIFY(Trigger(*editor, "btnUsers"));
        Answers answers;
        QVERIFY(!editor->Save());
        QCOMPARE(answers.texts, QStringList{"Group name can not be empty"});
        QVERIFY(Type(*editor, "edtGroupName", "Promenad") && Type(*editor, "dpStartDate", Day(10)) && editor->Save());
        QVERIFY(Type(*editor, "memGroupComm", "Ute") && Trigger(*editor, "btnSave"));
        // "New appointment" must not invite the members of another one.
        QTRY_VERIFY(overview->TreeList->GetFocusedRow()->GetParent() && overview->TreeList->GetFocusedRow()->GetParent()->GetText(0).startsWith("Promenad"));
        QTRY_VERIFY(Pick(overview->TreeList, "Members", Pick(overview->TreeList, "Promenad")) && Pick(overview->TreeList, "Promenad"));
        QCOMPARE(TreeLines(overview->TreeList, 1).mid(0, 7).replaceInStrings(QRegularExpression("^Smärtskola.*"), "Smärtskola"),
                 (QStringList{"Promenad - [No category] - " + Day(10), ".Members", "..Bo Strand", "..19940107-T066, Nilsson, Maria",
                              "..19510630-T055, Persson, Karl",
                              ".Appointments", "Smärtskola"}));
        QCOMPARE(desk.Count("GrGroup WHERE Name = 'Promenad' AND CategoryId IS NULL AND JournalTypeId IS NULL AND ContactTypeId IS NULL"), 1);
    }

    void theContactTypeGoesWithItsCasebook()
    {
        MyWork desk;
        auto *const editor = desk.Open<TfrmGroupsEdit>(groupCommand.Text(miGroups, mcEdit, vsEdit, 1));
        editor->findChild<QTabWidget *>()->setCurrentIndex(1);
        QCOMPARE(editor->findChild<QLabel *>("lblContact")->text(), "Besök");
        QVERIFY(!editor->HasUnsavedChanges() && Type(*editor, "cbxCaseBookNames", "[None]") && !Trigger(*editor, "btnContact") && Trigger(*editor, "btnSave"));
        QCOMPARE(desk.Count("GrGroup WHERE GrGroupId = 1 AND JournalTypeId IS NULL AND ContactTypeId IS NULL AND CategoryId = 19101"), 1);
        QCOMPARE(desk.Count("GrGroupPatient WHERE GrGroupId = 1"), 3);
    }

    void categoriesAndAPatientsGroups()
    {
        MyWork desk;
        TfrmGroupsOverView *overview = desk.Overview();
        const auto headings = [&] { return TreeLines(overview->TreeList).filter(QRegularExpression("^(?!\\.*(Members|Appointments|$))")).replaceInStrings(QRegularExpression(" - .*"), ""); };
        overview->findChild<QRadioButton *>("rbCategory")->click();
        QCOMPARE(headings(), (QStringList{"Smärta", ".Smärtskola", "[No category]", ".Vattengympa", "Finished", ".Smärta", "..Ryggskola"}));
        desk.Show(515);
        overview = desk.Overview();
        QCOMPARE(headings(), (QStringList{"Smärtskola", "Finished", ".Ryggskola"}));
        QVERIFY(!Trigger(*overview, "btnDelete") && Trigger(*overview, "btnView"));
        QVERIFY(desk.active->GetActiveFrame()->findChild<TRichView *>()->toPlainText().contains("Persson, Karl"));
        desk.Show(519);                         // his other registration
        overview = desk.Overview();
        QVERIFY2(headings().contains("Smärtskola"), qPrintable(headings().join('|')));
    }

    // It may be about any of the patients.
    void whatIsNotedForAllStandsInNobodysCasebook()
    {
        MyWork desk;
        desk.clinic.Run("UPDATE GrGroup SET Comment = 'Karl har alkoholproblem'");
        desk.clinic.Run("UPDATE TmItem SET Todo = 'Karl har alkoholproblem'");
        for (const bool isMyWork : {true, false}) {
            if (!isMyWork)
                desk.Show(515);
            for (const RowCommand &command : {groupCommand, meetingCommand}) {
                const QString text = desk.Open<TfrmGroupsView>(command.Text(miGroups, mcView, vsView, 2))->findChild<TRichView *>()->toPlainText();
                QVERIFY2(!text.isEmpty() && text.contains("alkohol") == isMyWork, qPrintable(text));
            }
        }
    }

    void aMeetingIsBookedOnEachDate()
    {
        MyWork desk;
        SetNow(June(15, 10, 34));
        desk.clinic.Run("UPDATE Session SET LastUse = ?", {UtcNow()});
        TfrmGroupsAppEdit *const editor = desk.NewMeeting();
        QVERIFY(editor->BuildBookingQuery().startsWith("<GrAppointments><User><ID>12</ID><Occasion><AppStart>2024-06-15T10:40:00.000</AppStart><Duration>60</Duration>"));
        Repeat(*editor, "Weekly", 3);
        TZVTreeList *const dates = ListNamed(*editor, "cxRepeats");
        QCOMPARE(dates->GetRowCount(), 4);
        QVERIFY(Type(*editor, "edtAppDescr", "Start"));
        dates->SetSelectedRow(1);
        QVERIFY(Trigger(*editor, "btnSave"));
        QCOMPARE(desk.Count("TmItem WHERE GrAppointmentID > 2 AND UserID = 12"), 4);
        QCOMPARE(desk.Count("TmItem WHERE GrAppointmentID > 2 AND Description = 'Start'"), 2);
        QCOMPARE(desk.clinic.Value("SELECT COUNT(DISTINCT TmItemLinkID) FROM TmItem WHERE GrAppointmentID > 2").toInt(), 4);     // one goes without the others
        const GroupMeeting first = GroupMeeting::Read(desk.clinic.Value("SELECT MIN(GrAppointmentId) FROM GrAppointment WHERE GrAppointmentId > 2").toInt());
        QCOMPARE(first.start.ToQTime(), QTime(10, 40, 0, 1));
        QCOMPARE((QList{first.minutes, first.rows[2].RecordCount()}), (QList{60, 3}));
    }

    void monthsStayCut()
    {
        MyWork desk;
        TfrmGroupsAppEdit *const editor = desk.NewMeeting();
        editor->findChild<TZVDropDownMonthCalendar *>("dpStartDate")->SetDate(DateTime(QDate(2025, 1, 31)));
        Repeat(*editor, "Monthly", 2);
        QCOMPARE(TreeLines(ListNamed(*editor, "cxRepeats")).last(), DateToDisplayString(false, DateTime(QDate(2025, 3, 28))));
    }

    void whoIsTakenIsMarked()
    {
        MyWork desk;
        TfrmGroupsAppEdit *const editor = desk.NewMeeting();
        editor->findChild<QSpinBox *>("spDuration")->setValue(10);
        for (const auto &[time, image] : {std::pair{"13:10", 60}, {"13:30", 60}, {"13:35", 18}}) {
            QVERIFY(Type(*editor, "tpStartTime", time));
            QCOMPARE(Pick(ListNamed(*editor, "cxMembers"), "Anna Berg")->GetCell(0)->GetImageIndex(), image);
        }
        for (const char *const user : {"Anna Berg", "Bo Strand"})
            QVERIFY(Pick(ListNamed(*editor, "cxMembers"), user) && Trigger(*editor, "btnRemove"));
        Answers answers;
        QVERIFY(Trigger(*editor, "btnSave"));
        QCOMPARE(answers.texts, QStringList{"At least one User/Res. must participate !"});
        QCOMPARE(desk.Count("GrAppointment"), 2);
    }

    void aTakenTimeIsAskedFor()
    {
        MyWork desk;
        TfrmGroupsAppEdit *const editor = desk.NewMeeting();
        QVERIFY(Type(*editor, "tpStartTime", "11:00"));
        const auto mark = [&] { return Pick(ListNamed(*editor, "cxMembers"), "Anna Berg")->GetCell(0)->GetImageIndex(); };
        QCOMPARE(mark(), 18);
        desk.clinic.Run("UPDATE TmItem SET AppStart = ?, AppStop = ? WHERE TmItemID = '{0000000A-0000-4000-8000-000000000005}'",
                        {June(15, 11, 30), June(15, 12)});
        Answers answers{mrCancel, mrOk};
        QVERIFY(!editor->Save());
        QCOMPARE(answers.texts, QStringList{"This appointment is overlapping with another appointment for user/resource Anna Berg. Save anyway?"});
        QCOMPARE(mark(), 60);
        QCOMPARE(desk.Count("GrAppointment"), 2);
        QVERIFY(editor->Save());
        QCOMPARE(desk.Count("GrAppointment"), 3);

        // Whatever else changes, the time stays his.
        auto *const again = desk.Open<TfrmGroupsAppEdit>(meetingCommand.Text(miGroups, mcEdit, vsEdit, desk.clinic.Value("SELECT MAX(GrAppointmentId) FROM GrAppointment").toInt()));
        QVERIFY(Type(*again, "edtAppDescr", "Start") && again->Save());
        QCOMPARE(answers.texts.size(), 2);
    }

    void twoDatesOfAMeetingMayOverlap()
    {
        MyWork desk;
        TfrmGroupsAppEdit *const editor = desk.NewMeeting();
        QVERIFY(Type(*editor, "tpStartTime", "18:00"));
        Repeat(*editor, "Daily", 1);
        ListNamed(*editor, "cxRepeats")->SetSelectedRow(1);
        editor->findChild<TZVDropDownMonthCalendar *>("dpStartDate")->SetDate(June(15));
        QVERIFY(Type(*editor, "tpStartTime", "18:30"));
        Answers answers{mrCancel, mrOk, mrOk};
        QVERIFY(!editor->Save() && desk.Count("GrAppointment") == 2);
        QVERIFY(editor->Save());
        QCOMPARE(answers.texts.size(), 3);          // about Anna Berg, then about her and Bo Strand
        QCOMPARE(desk.Count("TmItem WHERE GrAppointmentID > 2 AND UserID = 12"), 2);
    }

    void aSeriesIsBookedWholeOrNotAtAll()
    {
        MyWork desk;
        TfrmGroupsAppEdit *const editor = desk.NewMeeting();
        QVERIFY(Type(*editor, "tpStartTime", "18:00"));
        Repeat(*editor, "Daily", 2);
        QCOMPARE(StoredInPart(desk.clinic, [&] { return editor->Save(); }), "");
        QCOMPARE(desk.Count("GrAppointment"), 5);
        QVERIFY(!desk.active->GetActiveFrame());
    }

    void whoIsChosenAgainKeepsHisRow()
    {
        MyWork desk;
        desk.clinic.Run("UPDATE TmResource SET Active = 0 WHERE Name = 'Rum 2'");       // the meeting goes on naming it
        auto *const editor = desk.Open<TfrmGroupsAppEdit>(meetingCommand.Text(miGroups, mcEdit, vsEdit, 1));
        TZVTreeList *const members = ListNamed(*editor, "cxMembers");
        QCOMPARE(Pick(members, "Rum 2")->GetCell(0)->GetImageIndex(), 6);         // its own booking is no mark
        QVERIFY(Trigger(*editor, "btnRemove") && Pick(members, "Bo Strand") && Trigger(*editor, "btnRemove"));
        SelectUser("Rum 1");
        QVERIFY(Trigger(*editor, "btnUsers"));
        AnswerDialog([](QWidget &dialog) {
            QCOMPARE(TreeLines(ListNamed(dialog, "cxTLGroups")), QStringList{"Vattengympa - [No category] - 2024-05-06"});
            QVERIFY(Trigger(dialog, "btnOK"));
        });
        QVERIFY(Trigger(*editor, "btnAddGroup") && Trigger(*editor, "btnSave"));
        const GroupMeeting stored = GroupMeeting::Read(1);
        QCOMPARE(stored.OtherNames(), QStringList{"Vattengympa"});
        QCOMPARE(stored.rows[2].RecordCount(), 4);
        QCOMPARE(desk.Count("TmItem WHERE GrAppointmentID = 1 AND UserID = 13"), 1);
        QCOMPARE(desk.Count("TmItem WHERE GrAppointmentID = 1 AND Deleted = 0 AND (UserID = 13 OR TmResourceID = 12)"), 2);
        QCOMPARE(stored.rows[1].RecordCount(), 2);
    }

    // Whoever has left, or a room that is closed since, took part all the same.
    void aMeetingOfFormerDaysCanBeDescribed()
    {
        MyWork desk;
        TfrmGroupsAppEdit *editor = desk.NewMeeting();
        SelectUser("Rum 1");
        QVERIFY(Type(*editor, "tpStartTime", "18:00") && Trigger(*editor, "btnUsers") && Trigger(*editor, "btnSave"));
        const int meeting = desk.clinic.Value("SELECT MAX(GrAppointmentId) FROM GrAppointment").toInt();
        QVERIFY(desk.Count("TmItem WHERE GrAppointmentID > 2 AND (UserID = 13 OR TmResourceID = 12)") == 2);
        desk.clinic.Run("UPDATE UserAccount SET Active = 0 WHERE UserID = 13");
        desk.clinic.Run("UPDATE TmResource SET Active = 0 WHERE TmResourceID = 12");
        editor = desk.Open<TfrmGroupsAppEdit>(meetingCommand.Text(miGroups, mcEdit, vsEdit, meeting));
        QVERIFY(Type(*editor, "edtAppDescr", "Vattengympa") && editor->Save());
        QCOMPARE(GroupMeeting::Read(meeting).description, "Vattengympa");
    }

    void attendanceWritesIntoTheMarkedCasebooksOnce()
    {
        MyWork desk;
        TfrmGroupsPresDataEdit *editor = desk.Attendance();
        TZVTreeList *members = ListNamed(*editor, "cxMembers");
        QVERIFY(Trigger(*editor, "btnMarkAllAtt") && Trigger(*editor, "btnMarkAllData"));
        Pick(members, "Nilsson")->SetTicked(1, false);
        Pick(members, "Persson")->SetTicked(0, false);
        AddEntries(*editor);
        desk.active->GetParty()->workFor = FrameData()->GetUserByUserID(UserID(13));        // Bo has led the meeting, Anna writes for him
        QCOMPARE(TreeLines(ListNamed(*editor, "cxData")), (QStringList{"Contact", ".Besök", "..I grupp", "Procedure", ".Knäträning i grupp"}));

        QCOMPARE(StoredInPart(desk.clinic, [&] { return editor->Save(); }), "");

        editor = desk.Attendance();
        members = ListNamed(*editor, "cxMembers");
        QCOMPARE(TreeLines(members, 2), (QStringList{"Bo Strand", "19800214-T044, Berg, Anna", ".Contact", ".Procedure", "19940107-T066, Nilsson, Maria",
                                                     "19510630-T055, Persson, Karl", ".Contact", ".Procedure"}));
        QVERIFY(Pick(members, "Nilsson")->GetTicked(0) && !Pick(members, "Persson")->GetTicked(0) && Pick(members, "Bo Strand")->GetTicked(0));
        const Recordset contact = desk.clinic.Load(rcContact, DataRowID(Pick(members, "Contact")->GetData()));
        QCOMPARE(contact.Text("Comment") + contact.Text("OwnedBy") + contact.Text("TermID"), "I grupp1000131201");
        QVERIFY(contact.Date("DataDate") == June(13) && contact.IsNull("SignedBy"));
        editor->TogglePreView();
        const DataRowID procedure(Pick(members, "Procedure")->GetData());
        QVERIFY(editor->findChild<TRichView *>()->toPlainText().contains("T11"));

        desk.Show(514);         // who did not take part after all
        Answers answers{mrOk};
        auto *const view = desk.Open<TfrmMeasureView>(OpenFrameText(miMeasure, mcView, vsView, procedure));
        QVERIFY(view && Trigger(*view, "btnDelete"));
        QCOMPARE(desk.clinic.Value("SELECT PatientID FROM DataRow WHERE ModuleID = 7 AND Deleted = 0").toInt(), 516);
    }

    void theTicksOfAColleagueStay()
    {
        MyWork desk;
        const auto save = [](const QList<PatientID> &patients, const QList<UserID> &users) { Ask(&IGroup::SaveAttendance, 1, patients, users); };
        save({PatientID(514)}, {UserID(13)});
        TfrmGroupsPresDataEdit *const editor = desk.Attendance();
        Pick(ListNamed(*editor, "cxMembers"), "Berg, Anna")->SetTicked(0, false);
        Pick(ListNamed(*editor, "cxMembers"), "Persson")->SetTicked(0, true);
        save({PatientID(514), PatientID(515)}, {});
        QVERIFY(editor->Save());
        const auto [patients, users] = Ask(&IGroup::GetAttendance, 1);
        QVERIFY(patients.RecordCount() == 2 && patients.Int("PatientId") == 515 && users.IsEmpty());
    }

    // "Mark all" would write a visit into his casebook.
    void whoHasDiedIsMarkedInTheAttendance()
    {
        MyWork desk;
        desk.clinic.Run("UPDATE Patient SET Deceased = ? WHERE PatientID = 516", {true});
        QVERIFY(Texts(ListNamed(*desk.Attendance(), "cxMembers"), 2).join('|').contains("Persson, Karl [Deceased]"));
    }

    void entriesForNobodyAreNotDropped()
    {
        MyWork desk;
        TfrmGroupsPresDataEdit *const editor = desk.Attendance();
        QVERIFY(Trigger(*editor, "btnMarkAllAtt"));
        AddEntries(*editor);
        Answers answers{mrOk, mrNo, mrYes};
        QVERIFY(!editor->Save());
        QVERIFY(answers.texts.value(0).startsWith("No patient is ticked"));
        QCOMPARE(desk.Count("GrAttendancePatient"), 0);
        Pick(ListNamed(*editor, "cxMembers"), "Persson")->SetTicked(1, true);

        Recordset contact = Ask(&IGroup::NewContacts);          // of Bo, who leads the group too
        contact.AddRow({516, 7, 3, QVariant::fromValue(June(13)), false, 100012, 100012, {}, false, "Besök", "", 1201});
        Ask(&IGroup::SaveContacts, contact, 1, Ask(&IGroup::GetAppointmentData, 1));
        QVERIFY(!editor->Save());
        QVERIFY(answers.texts.value(1).startsWith("Contact from this") && answers.texts[1].endsWith("\r\n\r\n19510630-T055, Persson, Karl"));
        QVERIFY(Pick(ListNamed(*editor, "cxMembers"), "Contact") && editor->Save());
        QCOMPARE(answers.texts.size(), 3);
        QCOMPARE(desk.Count("GrAppointmentEntry"), 3);
    }

    void aMeetingToComeHasNoAttendance()
    {
        MyWork desk;
        QVERIFY_THROWS_EXCEPTION(Error, desk.Attendance(2));
        desk.clinic.Run("UPDATE TmItem SET AppStart = ?, AppStop = ? WHERE GrAppointmentID = 2", {Now().AddMinutes(30), Now().AddMinutes(60)});
        QVERIFY(desk.Attendance(2));

        Ask(&IGroup::SaveAttendance, 1, QList{PatientID(515)}, QList<UserID>());
        auto *const editor = desk.Open<TfrmGroupsAppEdit>(meetingCommand.Text(miGroups, mcEdit, vsEdit, 1));
        Answers answers;
        QVERIFY(Type(*editor, "dpStartDate", Day(20)) && !editor->Save());
        QVERIFY(answers.texts.value(0).startsWith("Attendance is registered"));
        desk.clinic.Run("DELETE FROM GrAppointmentPatient WHERE PatientId = 515");      // who is not listed cannot be unmarked
        QVERIFY(editor->Save());
    }

    void entriesAreForTheMeetingAsItIsNow()
    {
        MyWork desk;
        TfrmGroupsPresDataEdit *const attendance = desk.Attendance();
        QVERIFY(Trigger(*attendance, "btnMarkAllData"));
        AddEntries(*attendance);
        auto *const editor = desk.Open<TfrmGroupsAppEdit>(meetingCommand.Text(miGroups, mcEdit, vsEdit, 1));
        QVERIFY(Type(*editor, "dpStartDate", Day(12)) && Pick(ListNamed(*editor, "cxMembers"), "Persson") && Trigger(*editor, "btnRemove") && editor->Save());
        Answers answers;
        QVERIFY(!attendance->Save() && attendance->findChild<QLabel *>("lblAppo")->text().contains(Day(12)) && !attendance->Save());
        QVERIFY(answers.texts.value(1).startsWith("19510630-T055, Persson, Karl has been taken off"));
        Pick(ListNamed(*attendance, "cxMembers"), "Persson")->SetTicked(1, false);
        QVERIFY(attendance->Save());
        QCOMPARE(desk.Count("GrAppointmentEntry"), 4);
        const DataRowID contact(desk.clinic.Value(QString("SELECT MIN(DataRowID) FROM GrAppointmentEntry") + Store::allRows).toInt());
        QCOMPARE(desk.clinic.Load(rcContact, contact).Date("DataDate"), June(12));
    }

    void whatAMeetingHasWrittenStaysAndIsTold()
    {
        MyWork desk;
        Ask(&IGroup::SaveAttendance, 1, QList{PatientID(515), PatientID(516)}, QList<UserID>());
        Recordset contact = Ask(&IGroup::NewContacts);
        contact.AddRow({516, 7, 3, QVariant::fromValue(June(13)), false, 100012, 100012, {}, false, "Besök", "", 1201});
        Ask(&IGroup::SaveContacts, contact, 1, Ask(&IGroup::GetAppointmentData, 1));
        Answers answers{mrCancel, mrOk, mrOk, mrCancel, mrOk};
        TfrmGroupsPresDataEdit *const attendance = desk.Attendance();
        QVERIFY(Trigger(*attendance, "btnUnMarkAll") && !attendance->Save() && attendance->Save());

        const auto edit = [&] { return desk.Open<TfrmGroupsAppEdit>(meetingCommand.Text(miGroups, mcEdit, vsEdit, 1)); };
        TfrmGroupsAppEdit *editor = edit();
        QVERIFY(Type(*editor, "tpStartTime", "15:00") && editor->Save());      // the entries are of the day
        QCOMPARE(answers.texts.size(), 2);
        editor = edit();
        QVERIFY(Type(*editor, "dpStartDate", Day(14)) && editor->Save());
        editor = edit();
        QVERIFY(Pick(ListNamed(*editor, "cxMembers"), "Persson") && Trigger(*editor, "btnRemove") && !editor->Save());
        TfrmGroupsOverView *const overview = desk.Overview();
        QVERIFY(Pick(overview->TreeList, Day(14), Pick(overview->TreeList, "Appointments")) && Trigger(*overview, "btnDelete"));
        QCOMPARE(answers.texts.size(), 5);
        for (const QString &text : answers.texts)
            QVERIFY2(text.endsWith("\r\n\r\n19510630-T055, Persson, Karl"), qPrintable(text));
    }

    void aCommentLineStandsForItsEntry()
    {
        MyWork desk;
        TfrmGroupsPresDataEdit *const editor = desk.Attendance();
        AddEntries(*editor);
        TZVTreeList *const data = ListNamed(*editor, "cxData");
        AnswerDialog([](QWidget &dialog) { QVERIFY(Type(dialog, "memComment", "") && Trigger(dialog, "btnOK")); });
        QVERIFY(Pick(data, "I grupp") && Trigger(*editor, "btnEdit"));
        QVERIFY(Pick(data, "Knäträning") && Trigger(*editor, "btnDelete"));
        QCOMPARE(TreeLines(data), (QStringList{"Contact", ".Besök"}));
    }

    void proceduresAreFound_data()
    {
        QTest::addColumn<QString>("text");
        QTest::addColumn<QStringList>("found");
        QTest::newRow("code") << "t1" << QStringList{"Axelträning i grupp", "Knäträning i grupp"};
        QTest::newRow("code and name") << "T1 knä" << QStringList{"Knäträning i grupp"};
        QTest::newRow("name") << "träning i" << QStringList{"Axelträning i grupp", "Knäträning i grupp"};
        QTest::newRow("nothing") << "zzz" << QStringList{"None found"};
        QTest::newRow("nothing of that name") << "T1 zzz" << QStringList{"None found"};
    }
    void proceduresAreFound()
    {
        QFETCH(QString, text);
        QFETCH(QStringList, found);
        MyWork desk;
        TZVGroupMeasure dialog(nullptr, CaseBookID(7), {}, {});
        QVERIFY(Type(dialog, "edtMSeek", text) && Trigger(dialog, "btnSeek"));
        QCOMPARE(TreeLines(ListNamed(dialog, "cxgMeasure")), found);
        QCOMPARE(dialog.OKButton()->isEnabled(), found[0] != "None found");
    }

    void aNewCommentKeepsTheProcedure()
    {
        MyWork desk;
        TZVGroupMeasure dialog(nullptr, CaseBookID(7), {"T11", "Knäträning i grupp", 1}, {});
        QVERIFY(!dialog.OKButton()->isEnabled() && Type(dialog, "memComment", "Gick bra") && dialog.OKButton()->isEnabled());
        QVERIFY(Type(dialog, "edtMSeek", "zzz"));
        QCOMPARE(dialog.findChild<QPlainTextEdit *>("memMeasureFullName")->toPlainText(), "Knäträning i grupp");       // what OK takes can be seen
        QVERIFY(Trigger(dialog, "btnSeek"));
        QCOMPARE(dialog.Chosen().code, "T11");
        dialog.findChild<QTabWidget *>()->setCurrentIndex(1);
        QVERIFY(Pick(ListNamed(dialog, "cxtlMeasureFolder"), "Information"));
        QCOMPARE(dialog.Chosen().code, "T11");
        QVERIFY(Pick(ListNamed(dialog, "cxtlMeasureFolder"), "Smärtinformation"));
        QCOMPARE(dialog.Chosen().code, "I01");
    }

    void deletingAsksAboutTheOtherGroups()
    {
        MyWork desk;
        TfrmGroupsOverView *const overview = desk.Overview();
        TZVTreeList *const list = overview->TreeList;
        Answers answers{mrOk, mrOk, mrCancel, mrOk};
        QVERIFY(Pick(list, "Smärtskola") && Trigger(*overview, "btnDelete"));
        QVERIFY(Pick(list, Day(20), Pick(list, "Appointments", Pick(list, "Vattengympa"))) && Trigger(*overview, "btnDelete"));
        QCOMPARE(answers.texts.mid(0, 2), (QStringList{"Do you want to delete selected group?", "Please remove all appointments first."}));
        QVERIFY(answers.texts[2].startsWith("This appointment was created by:\r\n\"Smärtskola\"."));
        QVERIFY(GroupMeeting::Read(2).id && Trigger(*overview, "btnDelete") && !GroupMeeting::Read(2).id);
    }

    void whatAColleagueHasChangedIsNotDeletedUnseen()
    {
        MyWork desk;
        GroupRows group = Ask(&IGroup::NewGroup);
        group[0].Append();
        group[0].Set("Name", "Promenad");
        group[0].Set("UnitId", FrameData()->unitID);
        group[0].Set("StartDate", June(1));
        const int id = Ask(&IGroup::SaveGroup, group);
        TfrmGroupsOverView *const overview = desk.Overview();
        const auto *const meeting = Pick(overview->TreeList, Day(20), Pick(overview->TreeList, "Appointments", Pick(overview->TreeList, "Vattengympa")));
        QVERIFY(meeting);
        group = Ask(&IGroup::GetGroup, id);
        group[0].Set("Comment", "Fler kommer");
        Ask(&IGroup::SaveGroup, group);
        desk.clinic.Run("UPDATE TmItem SET AppStart = ? WHERE GrAppointmentID = 2", {June(21, 9)});
        InstallErrorHandler();
        Answers answers{mrOk, mrOk, mrOk};
        QVERIFY(Trigger(*overview, "btnDelete") && Pick(overview->TreeList, "Promenad") && Trigger(*overview, "btnDelete"));
        QCOMPARE(answers.texts.filter("Somebody else").size(), 2);
        QTRY_VERIFY(Pick(overview->TreeList, Day(21), Pick(overview->TreeList, "Appointments", Pick(overview->TreeList, "Vattengympa"))));
        QVERIFY(GroupMeeting::Read(2).id && !Ask(&IGroup::GetGroup, id)[0].Bool("Deleted"));

        QVERIFY(Pick(overview->TreeList, "Promenad"));
        Ask(&IGroup::SaveGroup, Ask(&IGroup::GetGroup, id));
        overview->Refresh();
        QVERIFY(!Trigger(*overview, "btnDelete"));
    }

    void cardsArePrintedForTheTicked()
    {
        MyWork desk;
        desk.clinic.Run("UPDATE TmItem SET Todo = 'Karl har alkoholproblem' WHERE GrAppointmentID = 2");
        TestPrinter printer;
        const auto print = [](int offered) {
            AnswerDialog([=](QWidget &dialog) {
                const int rows = ListNamed(dialog, "cxMembers")->GetRowCount();
                Trigger(dialog, "btnMarkAll");
                TestPrinter::Confirm();
                QVERIFY(Type(dialog, "memComm", "Välkommen") && Trigger(dialog, "btnOK") && rows == offered);
            });
        };
        print(3);
        desk.Open<TZVFrame>("miGroups;mcCustom1;2:");
        QCOMPARE(printer.jobs, 3);
        for (const QString &text : QStringList{"Persson, Karl", Day(20), TimeToShortString(June(20, 14)), "90 min", "Smärtskola", "Välkommen"})
            QVERIFY2(printer.words.contains(text), qPrintable(printer.words));
        QVERIFY(!printer.words.contains("alkohol"));            // that is for colleagues

        desk.Show(519);                         // the other registration of Karl Persson
        print(1);
        desk.Open<TZVFrame>("miGroups;mcCustom1;2:");
        QVERIFY2(printer.jobs == 4 && printer.words.contains("Persson, Karl"), qPrintable(printer.words));
        desk.clinic.Run("INSERT INTO GrAppointmentPatient (GrAppointmentId, PatientId) VALUES (2, 519)");
        print(1);
        desk.Open<TZVFrame>("miGroups;mcCustom1;2:");
        QVERIFY2(printer.jobs == 5 && printer.words.contains("Persson, Karl"), qPrintable(printer.words));
        desk.Show(515);
        print(1);
        desk.Open<TZVFrame>("miGroups;mcCustom1;2:");
        QVERIFY(printer.jobs == 6 && printer.words.contains("Nilsson, Maria"));
        desk.clinic.Run("UPDATE Patient SET Deceased = 1 WHERE PatientID = 515");
        Answers answers;
        AnswerDialog([](QWidget &dialog) { QVERIFY(Trigger(dialog, "btnOK")); });
        desk.Open<TZVFrame>("miGroups;mcCustom1;2:");
        desk.Show(520);
        desk.Open<TZVFrame>("miGroups;mcCustom1;2:");
        QCOMPARE(answers.texts, QStringList({"You can't send an appointment card to Nilsson, Maria. The patient is registered as deceased.",
                                             "Patient is not a participant of this appointment"}));
        QCOMPARE(printer.jobs, 6);
    }
};

TEST_CLASS(TestGroups)
#include "groups.moc"
