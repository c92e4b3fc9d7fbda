#include "core/base/moduleid.h"
#include "core/facade/absence.h"
#include "core/facade/address.h"
#include "core/facade/healthissue.h"
#include "core/facade/journalexport.h"
#include "core/facade/report.h"
#include "server/areas/school/schools.h"
#include "tests/support/clinic/operations.h"
#include "tests/support/clinic/rows.h"
#include "tests/support/run/run.h"

namespace {
constexpr PatientID per{4711};
constexpr SchoolYearID year{1};
constexpr SchoolClassID classA{1}, classB{2};
constexpr AddressID north{6}, south{2301};

QVariant On(int y, int m, int d) { return QVariant::fromValue(DateTime(QDate(y, m, d))); }

Recordset Deleted(Recordset row) { return row.Delete(), row; }

QString Texts(Recordset rows, const QStringList &fields)
{
    QStringList lines;
    for (rows.First(); !rows.Eof(); rows.Next()) {
        QStringList cells;
        for (const QString &field : fields)
            cells << rows.Text(field);
        lines << cells.join(' ');
    }
    return lines.join('|');
}

struct Nurse {
    SampleClinic clinic;
    const Ticket t = clinic.Login("lena");
    const std::shared_ptr<IClassAdmin> admin = CoClassAdmin::CreateRemote("localhost");
    const std::shared_ptr<IAbsence> absence = CoAbsence::CreateRemote("localhost");

    int AddYear(const QString &name, const QVariant &start, const QVariant &end)
    {
        return ErrorOf([&] { admin->SaveSchoolYear(t, With(admin->NewSchoolYear(t), {{"Name", name}, {"StartDate", start}, {"EndDate", end}})); });
    }
    int Attend(PatientID pupil, int schoolClass, const QVariant &start, const QVariant &end)
    {
        const QVariantMap fields{{"PatientID", pupil.value}, {"ClassID", schoolClass}, {"StartDate", start}, {"EndDate", end}};
        return ErrorOf([&] { admin->SaveSchoolTransfer(t, With(admin->NewSchoolAttendance(t), fields)); });
    }
};

Operations School()
{
    using A = IClassAdmin;
    Operations all;
    all.Add<A>(miClassAdmin, &A::GetSchools, &A::GetUnitSchools, &A::GetSchool, &A::SetSchoolActive, &A::GetSchoolPersons, &A::GetSchoolYears,
        &A::GetSchoolYear, &A::NewSchoolYear, &A::SaveSchoolYear, &A::DeleteSchoolYear, &A::CopyClassStructure, &A::GetSchoolClasses, &A::GetClass,
        &A::NewClass, &A::SaveClass, &A::DeleteClass, &A::GetClassPupils, &A::GetNumberOfPupils, &A::ResetImportChanges, &A::GetAttendancesOfPupil,
        &A::GetPupilAttendance, &A::GetSchoolAttendanceSummary, &A::GetPupilSchoolHistory, &A::NewSchoolAttendance, &A::SaveSchoolTransfer,
        &A::DeleteSchoolAttendance, &A::GetPupilPatientData, &A::GetContactPerson, &A::SaveContactPerson, &A::DeleteContactPerson,
        &A::GetContactPersonPupils, &A::GetPupilMentors, &A::GetPupilMentor, &A::NewPupilMentor, &A::SavePupilMentor, &A::DeletePupilMentor,
        &A::GetClassNotes, &A::GetClassNote, &A::GetClassNoteVersions, &A::NewClassNote, &A::SaveClassNote, &A::DeleteClassNote,
        &A::GetSchoolNoteHeadings, &A::GetSchoolNoteHeading, &A::NewSchoolNoteHeading, &A::SaveSchoolNoteHeading, &A::GetSchoolNoteHeadingTypes,
        &A::GetSchoolNotes, &A::GetSchoolNote, &A::NewSchoolNote, &A::SaveSchoolNote, &A::GetSchoolNoteStatistics);
    all.Add<A>(0, &A::GetClassMembers, &A::GetClasses);
    all.Add<IReport>(0, &IReport::GetPatientSchoolAttendance);
    all.Add<IAdminSchoolImportPlugin>(miClassAdmin, &IAdminSchoolImportPlugin::GetImportPlugins);
    all.Add<IJournalExport>(miClassAdmin, &IJournalExport::GetSchoolAttendance, &IJournalExport::SaveSchoolAttendance);
    all.Add<IAbsence>(miAbsence, &IAbsence::GetAbsence, &IAbsence::NewAbsence, &IAbsence::SaveAbsence, &IAbsence::DeleteAbsence,
        &IAbsence::GetAbsencesByStartDate, &IAbsence::GetCauses, &IAbsence::GetReporters, &IAbsence::GetSchoolAbsenceClasses,
        &IAbsence::GetClassAbsences, &IAbsence::GetPatientAbsences, &IAbsence::GetPatientAbsenceDates, &IAbsence::GetAbsenceBySchoolYear);
    return all;
}
}

class TestSchoolRules : public QObject {
    Q_OBJECT

private slots:
    void everyOperationIsGuarded() { QCOMPARE(UnguardedOperations(School), ""); }

    void absenceReadsAttendancesButChangesNone()
    {
        Nurse n;
        n.clinic.Run("INSERT INTO UserModule (UserID, ModuleID) VALUES (17, ?)", {int(miAbsence)});
        QCOMPARE(n.admin->GetAttendancesOfPupil(n.t, per, {}).RecordCount(), 1);
        QCOMPARE(Texts(n.admin->GetSchoolClasses(n.t, year, north, false), {"Name"}), "5A|5B");
        QCOMPARE(ErrorOf([&] { n.admin->SaveSchoolTransfer(n.t, With(n.admin->GetPupilAttendance(n.t, 1), {{"Grade", "6"}})); }), erInsufficientRights);
    }

    void aSchoolWithClassesStaysOne()
    {
        Nurse n;
        const Ticket nils = n.clinic.Login("nils");
        QCOMPARE(ErrorOf([&] { n.admin->SetSchoolActive(n.t, south, true); }), erAdminRightsRequired);
        n.admin->SetSchoolActive(nils, south, true);
        QCOMPARE(Texts(n.admin->GetUnitSchools(n.t, UnitID(3)), {"Name"}), "Norra skolan|Södra skolan");
        QCOMPARE(ErrorOf([&] { n.admin->SetSchoolActive(nils, north, false); }), erSchoolInUse);
        QCOMPARE(ErrorOf([&] { CoAddress::CreateRemote("localhost")->RemoveAddressUsage(nils, north, 2); }), erSchoolInUse);
        n.admin->SetSchoolActive(nils, south, false);
        QCOMPARE(Texts(n.admin->GetSchools(n.t), {"Name"}), "Norra skolan");
    }

    void yearsAndClassesExistOnce()
    {
        Nurse n;
        QCOMPARE(n.AddYear("2023/2024", On(2024, 8, 19), On(2025, 8, 15)), erSchoolYearExists);
        QCOMPARE(n.AddYear("Nästa", On(2024, 8, 16), On(2025, 8, 15)), erSchoolYearsOverlap);
        QCOMPARE(n.AddYear("Nästa", On(2024, 8, 17), On(2025, 8, 15)), -1);
        const SchoolYearID next(n.clinic.Value("SELECT MAX(SchoolYearID) FROM SchoolYear").toInt());
        for (int twice = 0; twice < 2; ++twice)
            n.admin->CopyClassStructure(n.t, year, next, 0);
        QCOMPARE(Texts(n.admin->GetSchoolClasses(n.t, next, {}, false), {"Name"}), "5A|5B");
        QCOMPARE(ErrorOf([&] { n.admin->SaveClass(n.t, With(n.admin->GetClass(n.t, classB), {{"Name", "5A "}})); }), erClassExists);
        QCOMPARE(ErrorOf([&] { n.admin->DeleteSchoolYear(n.t, Deleted(n.admin->GetSchoolYear(n.t, next))); }), erNoRecordAffected);
    }

    void aPupilIsInOneClassADay()
    {
        Nurse n;
        QCOMPARE(n.Attend(per, 2, On(2024, 8, 16), On(2024, 8, 16)), erAttendancesOverlap);
        QCOMPARE(n.Attend(per, 2, On(2023, 8, 21), On(2023, 8, 21)), -1);
        QCOMPARE(n.Attend(PatientID(707), 2, On(2024, 6, 2), On(2024, 6, 1)), erNoRecordAffected);
        QCOMPARE(ErrorOf([&] { n.admin->SaveSchoolTransfer(n.t, With(n.admin->GetPupilAttendance(n.t, 2), {{"PatientID", 707}, {"Grade", "6"}})); }), erNoRecordAffected);
        QCOMPARE(Texts(n.admin->GetSchoolClasses(n.t, year, north, true), {"Name"}), "5B");
        n.admin->SaveSchoolTransfer(n.t, With(n.admin->GetPupilAttendance(n.t, 2), {{"Grade", "6"}}));
        QCOMPARE(Texts(n.admin->GetClassPupils(n.t, classA, Now(), true), {"Name"}), "Provsson, Adam");
        n.admin->ResetImportChanges(n.t, classA, north, year);
        QCOMPARE(Texts(n.admin->GetSchoolClasses(n.t, year, north, true), {"Name"}), "5B");
        const auto count = [&](int days) { return n.admin->GetNumberOfPupils(n.t, {}, north, year, Now().AddDays(days), false).Int(0); };
        QCOMPARE(count(0), 4);
        // Who looks at the class before its year or after it sees all who will come, or those who stayed.
        n.clinic.Run("UPDATE SchoolAttendance SET EndDate = ? WHERE PatientID = 705", {DateTime(QDate(2024, 5, 31))});
        QCOMPARE(QList({count(-400), count(0), count(400)}), QList({4, 3, 3}));
        n.clinic.Run("UPDATE Patient SET Deceased = 1 WHERE PatientID = 705");
        QVERIFY(Texts(n.admin->GetClassPupils(n.t, classA, Now().AddDays(-400), false), {"Name"}).contains("Provsson, Nora [Deceased]"));
    }

    void twoWorkstationsDoNotBothPlaceAPupil()
    {
        Nurse n;
        const auto into = [&](int schoolClass) {
            return With(n.admin->NewSchoolAttendance(n.t), {{"PatientID", 707}, {"ClassID", schoolClass}, {"StartDate", On(2024, 6, 15)},
                                                            {"EndDate", On(2024, 8, 16)}});
        };
        const Recordset mine = into(1), hers = into(2);
        const Ticket anna = n.clinic.Open();
        QSemaphore connected, go;
        int error = 0;
        const std::unique_ptr<QThread> second(QThread::create([&] {
            const std::unique_ptr<Store> store = n.clinic.copy.Open();
            connected.release();
            go.acquire();
            error = ErrorOf([&] {
                Call call(*store, anna, miClassAdmin, Call::Write);
                SaveAttendances(call, hers);
                call.Commit();
            });
        }));
        second->start();
        connected.acquire();
        Call call(n.clinic.store, n.t, miClassAdmin, Call::Write);
        SaveAttendances(call, mine);
        go.release();
        second->wait(500);
        call.Commit();
        second->wait();
        QCOMPARE(error, erAttendancesOverlap);
    }

    void whatIsInUseIsNotDeleted()
    {
        Nurse n;
        const auto deleteB = [&] { return ErrorOf([&] { n.admin->DeleteClass(n.t, Deleted(n.admin->GetClass(n.t, classB))); }); };
        QCOMPARE(ErrorOf([&] { n.admin->DeleteSchoolAttendance(n.t, Deleted(n.admin->GetPupilAttendance(n.t, 1))); }), erNoRecordAffected);
        QCOMPARE(deleteB(), erNoRecordAffected);
        n.admin->DeleteContactPerson(n.t, Deleted(n.admin->GetContactPerson(n.t, classB, 4)));
        n.admin->SaveClassNote(n.t, With(n.admin->NewClassNote(n.t), {{"ClassID", 2}, {"Note", "Löss"}}));
        QCOMPARE(deleteB(), erNoRecordAffected);

        const QString note = n.admin->GetClassNotes(n.t, classB).Text("NoteID");
        const Recordset stale = With(n.admin->GetClassNote(n.t, note, 0), {{"Note", "Sent"}});
        n.admin->SaveClassNote(n.t, With(n.admin->GetClassNote(n.t, note, 0), {{"Note", "Först"}}));
        QCOMPARE(ErrorOf([&] { n.admin->SaveClassNote(n.t, stale); }), erModifyNotLastVersion);
        QCOMPARE(ErrorOf([&] { n.admin->DeleteClassNote(n.t, note, 1); }), erDeleteNotLastVersion);
        n.admin->DeleteClassNote(n.t, note, 2);
        QCOMPARE(deleteB(), -1);
    }

    void activitiesSumTheirNotes()
    {
        Nurse n;
        const int activity = n.admin->SaveSchoolNoteHeading(n.t,
                                                            With(n.admin->NewSchoolNoteHeading(n.t),
                                                                 {{"SchoolID", 6}, {"SchoolYearID", 1}, {"Heading", "Syn"}}));
        for (const Ticket &who : {n.t, n.clinic.Login("anna")})
            n.admin->SaveSchoolNote(who, With(n.admin->NewSchoolNote(who), {{"SchoolNoteHeadingID", activity}, {"Hours", 1}, {"Minutes", 40}}));
        const QStringList fields{"Heading", "NrOfNotes", "NrOfHours", "NrOfMinutes", "Red", "NrOfHoursByMe", "NrOfMinutesByMe"};
        QCOMPARE(Texts(n.admin->GetSchoolNoteStatistics(n.t, UnitID(3)), fields), "Syn 2 3 20 1 1 40");
        n.admin->SaveSchoolNoteHeading(n.t, Deleted(n.admin->GetSchoolNoteHeading(n.t, activity)));
        QVERIFY(n.admin->GetSchoolNotes(n.t, activity).IsEmpty());
    }

    void anAbsenceStaysWithItsPupil()
    {
        Nurse n;
        const auto save = [&](const Recordset &row) { return ErrorOf([&] { n.absence->SaveAbsence(n.t, row); }); };
        QCOMPARE(save(With(n.absence->GetAbsence(n.t, 1), {{"SAID", 2}})), erNoRecordAffected);
        QCOMPARE(save(With(n.absence->GetAbsence(n.t, 4), {{"SAID", 1}})), erNoRecordAffected);
        QCOMPARE(save(Deleted(n.absence->GetAbsence(n.t, 4))), erNoRecordAffected);
        QCOMPARE(save(With(n.absence->NewAbsence(n.t), {{"SAID", 1}, {"StartDate", On(2024, 6, 10)}})), erNoRecordAffected);
        QCOMPARE(save(With(n.absence->NewAbsence(n.t), {{"SAID", 2}, {"PatientID", 4711}, {"StartDate", On(2024, 6, 20)}, {"ReportedBy", 23202}})), -1);
        QCOMPARE(Texts(n.absence->GetPatientAbsences(n.t, PatientID(602)), {"ReportedByText", "Class"}), "Lärare 5A");

        // within an open one
        QCOMPARE(save(With(n.absence->NewAbsence(n.t), {{"SAID", 3}, {"StartDate", On(2024, 6, 12)}, {"EndDate", On(2024, 6, 13)}})), -1);
        QCOMPARE(save(With(n.absence->NewAbsence(n.t), {{"SAID", 3}, {"StartDate", On(2024, 6, 14)}, {"EndDate", On(2024, 6, 14)}, {"Hours", 4}})), -1);
        const auto sum = [&](int pupil) { return Texts(n.absence->GetAbsenceBySchoolYear(n.t, PatientID(pupil)), {"Name", "Count", "Hours"}); };
        QCOMPARE(QStringList({sum(4711), sum(705), sum(602)}), QStringList({"2023/2024 0 12", "2023/2024 5 ", "2023/2024 0 "}));
        QCOMPARE(Texts(n.absence->GetClassAbsences(n.t, classA, Now()), {"Name"}), "Provsson, Nora");
        QCOMPARE(Texts(n.absence->GetSchoolAbsenceClasses(n.t, north, Now()), {"ClassName"}), "5A");
        QVERIFY(n.absence->GetSchoolAbsenceClasses(n.t, north, Now().AddDays(-6)).IsEmpty());

        n.admin->SaveSchoolTransfer(n.t, With(n.admin->GetPupilAttendance(n.t, 2), {{"EndDate", On(2024, 6, 15)}}));
        QCOMPARE(n.Attend(PatientID(602), 2, On(2024, 6, 16), On(2024, 8, 16)), -1);
        QCOMPARE(Texts(n.absence->GetClassAbsences(n.t, classB, Now().AddDays(5)), {"Name"}), "Provsson, Adam");
        n.admin->SaveSchoolTransfer(n.t, With(n.admin->GetPupilAttendance(n.t, 3), {{"EndDate", On(2024, 6, 15)}}));     // she moves while she is away
        QCOMPARE(n.Attend(PatientID(705), 2, On(2024, 6, 16), On(2024, 8, 16)), -1);
        for (const auto &[day, schoolClass, name] : {std::tuple{0, classA, "5A"}, {1, classB, "5B"}}) {
            QCOMPARE(Texts(n.absence->GetClassAbsences(n.t, schoolClass, Now().AddDays(day)), {"Name", "Class"}), QString("Provsson, Nora ") + name);
            QCOMPARE(Texts(n.absence->GetSchoolAbsenceClasses(n.t, north, Now().AddDays(day)), {"ClassName"}), name);
        }
        Recordset periods = n.admin->GetAttendancesOfPupil(n.t, PatientID(602), {});        // the move was a mistake
        QVERIFY(periods.Locate("ClassID", 2));
        periods.Delete();
        QVERIFY(periods.Locate("ClassID", 1));
        n.admin->SaveSchoolTransfer(n.t, With(periods, {{"EndDate", On(2024, 8, 16)}}));
        QVERIFY(Texts(n.absence->GetClassAbsences(n.t, classA, Now().AddDays(5)), {"Name"}).contains("Provsson, Adam"));
        for (const char *const ended : {"SchoolAttendance", "SchoolYear"}) {         // she has left, or the year is shorter than planned
            const QString set = QString("UPDATE %1 SET EndDate = ?").arg(ended);
            n.clinic.Run(set, {DateTime(QDate(2024, 6, 14))});
            QCOMPARE(sum(705), "2023/2024 5 ");
            n.clinic.Run(set, {DateTime(QDate(2024, 8, 16))});
        }
    }

    void hoursWithoutAnEndAreOfOneDay()         // as they come from a file
    {
        Nurse n;
        const auto june = [](int day) { return DateTime(QDate(2024, 6, day)); };
        n.clinic.Run("UPDATE SchoolAbsence SET StartDate = ?, EndDate = NULL, Hours = 2 WHERE SAID IS NOT NULL", {june(13)});
        const auto away = [&](int day) {
            return n.absence->GetSchoolAbsenceClasses(n.t, north, june(day)).RecordCount() + n.absence->GetClassAbsences(n.t, classA, june(day)).RecordCount();
        };
        QCOMPARE((QList{away(12), away(13), away(14)}), (QList{0, 4, 0}));
        for (const Recordset &shown : {n.absence->GetPatientAbsences(n.t, per), n.absence->GetPatientAbsenceDates(n.t, per), n.absence->GetAbsence(n.t, 1)})
            QCOMPARE(shown.Date("EndDate"), june(13));
    }

    void aHealthIssueFollowsTheClassOfEachYear()
    {
        Nurse n;
        n.admin->SaveSchoolTransfer(n.t, With(n.admin->GetPupilAttendance(n.t, 1), {{"EndDate", On(2024, 6, 15)}}));
        QCOMPARE(n.Attend(per, 2, On(2024, 6, 16), On(2024, 8, 16)), -1);
        QCOMPARE(n.AddYear("Nästa", On(2024, 8, 17), On(2025, 8, 15)), -1);
        const QVariant next = n.clinic.Value("SELECT MAX(SchoolYearID) FROM SchoolYear");
        const SchoolClassID six = n.admin->SaveClass(n.t, With(n.admin->NewClass(n.t), {{"Name", "6B"}, {"AddressID", 6}, {"SchoolYearID", next}}));
        QCOMPARE(n.Attend(per, six.value, On(2024, 8, 17), On(2025, 8, 15)), -1);
        const auto tracked = [&] {
            Recordset rows = CoHealthIssue::CreateRemote("localhost")->GetTrackingHealthIssues(n.t, UnitID(3));
            rows.SetSort("ClassName");
            return Texts(rows, {"Name", "ClassName"});
        };
        QCOMPARE(tracked(), "Astma 5A|Astma 6B");           // he moves tomorrow
        n.clinic.Run("UPDATE SchoolAttendance SET StartDate = ? WHERE ClassID = 2", {DateTime(QDate(2024, 6, 15))});
        QCOMPARE(tracked(), "Astma 5B|Astma 6B");
        n.clinic.Run("DELETE FROM UnitSchool");
        QCOMPARE(tracked(), "Astma 5B");
    }
};

TEST_CLASS(TestSchoolRules)
#include "schoolrules.moc"
