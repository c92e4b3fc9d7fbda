#include "core/base/moduleid.h"
#include "core/facade/cardreaderlogg.h"
#include "core/facade/caseplan.h"
#include "core/facade/group.h"
#include "tests/support/clinic/operations.h"
#include "tests/support/clinic/rows.h"
#include "tests/support/run/run.h"

namespace {
const UnitID north(3);
const QString knee = "{00000019-0000-4000-8000-000000000001}", talks = "{00000019-0000-4000-8000-000000000002}";

Operations All()
{
    using C = ICasePlan;
    using T = IOccasionTemplate;
    using G = IGroup;
    using R = ICardReaderLoggDk;
    Operations all;
    all.Add<C>(miCasePlan, &C::GetCase, &C::GetCaseVersion, &C::GetNewCase, &C::SaveCase, &C::GetCaseTypes, &C::GetPatientDiagnoses, &C::GetUnitCases,
               &C::GetUnitCasesOfCareProvider, &C::GetDiagnosis, &C::GetHealthIssue, &C::GetCareProviders, &C::GetCaseVersions, &C::GetPatientCaseCounts,
               &C::GetUnitCaseCounts, &C::GetPatientCases);
    all.Add<T>(0, &T::GetTemplateJournalTypes, &T::GetTemplates, &T::GetTemplate, &T::GetNewTemplate, &T::SaveTemplate, &T::DeleteTemplate,
               &T::DeleteOccasionTemplate, &T::DeleteActivityTemplate);
    all.Add<G>(miGroups, &G::NewGroup, &G::GetGroup, &G::GetGroups, &G::GetFinishedGroups, &G::GetPatientGroups, &G::SaveGroup, &G::GetCategories,
               &G::GetContactTypes, &G::GetUnitCaseBookTypes, &G::GetResources, &G::NewGrAppointment, &G::GetAppointment, &G::SaveGrAppointment, &G::GetOverlaps,
               &G::DeleteAppointment, &G::GetGroupAppointments, &G::GetPatientAppointments, &G::GetUserAppointments, &G::GetBookedAppointments,
               &G::GetAttendance, &G::SaveAttendance, &G::GetUserCaseBookTypes, &G::GetAppointmentData, &G::NewContacts, &G::NewMeasures,
               &G::SaveContacts, &G::SaveMeasures, &G::GetMeasureLists, &G::GetMeasureFolders, &G::SearchMeasures);
    all.Add<R>(miCardReader, &R::NewCardReaderLogg, &R::GetCardReaderLogg, &R::GetCardReaderLoggs, &R::SaveCardReaderLogg);
    all.AddDataRows(miMeasure, measureClassID);
    return all;
}

QString Texts(Recordset rows, const QStringList &fields)
{
    QStringList all;
    for (rows.First(); !rows.Eof(); rows.Next()) {
        QStringList values;
        for (const QString &field : fields)
            values << rows.Text(field);
        all << values.join(' ');
    }
    return all.join('|');
}

void Change(Recordset &row, const char *field, const QVariant &value)
{
    row.Set(field, value);
    row.Post();
}

QVariant June(int day, int hour = 0)
{
    return QVariant::fromValue(DateTime(QDate(2024, 6, day), QTime(hour, 0)));
}

struct Clinic : SampleClinic {
    Clinic() { Run("DELETE FROM UserModule WHERE UserID = 18"); }       // Olof, of the other unit, may use all modules here
    const Ticket anna = Login("anna"), nils = Login("nils"), olof = Login("olof");
    const std::shared_ptr<ICasePlan> cases = CoCasePlan::CreateRemote("localhost");
    const std::shared_ptr<IOccasionTemplate> templates = CoOccasionTemplate::CreateRemote("localhost");
    const std::shared_ptr<IGroup> groups = CoGroup::CreateRemote("localhost");
    const std::shared_ptr<ICardReaderLoggDk> reads = CoCardReaderLoggDk::CreateRemote("localhost");
};
}

class TestCasesGroupsServer : public QObject {
    Q_OBJECT

private slots:
    void everyOperationAsksWhoCalls()
    {
        QCOMPARE(UnguardedOperations(All), "");
        QCOMPARE(LeakingOperations(All, [](SampleClinic &clinic) { return AddHiddenRecords(clinic, {rcDiagnosis, rcHealthIssue, rcMeasure}, {{"Name", "Hemligt"}}); }), "");
    }

    void aCaseIsSeenLikeARecord()
    {
        Clinic c;
        QCOMPARE(c.cases->GetCase(c.olof, knee)[cpCase].Text("Name"), "Knäbesvär");
        // "Samtal" is private to the unit that wrote in it.
        QCOMPARE(ErrorOf([&] { c.cases->GetCase(c.olof, talks); }), erNoReadAccess);
        QCOMPARE(ErrorOf([&] { c.cases->GetCaseVersions(c.olof, talks); }), erNoReadAccess);
        for (const Recordset &part : c.cases->GetPatientCases(c.olof, PatientID(514), CaseBookID(10)))
            QVERIFY(part.IsEmpty());
        QVERIFY(c.cases->GetPatientCaseCounts(c.olof, PatientID(514), CaseBookID(10)).IsEmpty());
        QCOMPARE(ErrorOf([&] { c.cases->GetUnitCases(c.olof, north, 0); }), erNoAccessToUnit);
        CaseRows stolen = c.cases->GetCase(c.anna, talks);
        Change(stolen[cpCase], "JournalTypeID", 7);
        QCOMPARE(ErrorOf([&] { c.cases->SaveCase(c.olof, stolen); }), erNoReadAccess);

        QCOMPARE(Texts(c.cases->GetUnitCaseCounts(c.anna, north), {"Name", "NrOfCase"}), "Ortopedi 1|Rehabilitering 2");
        QCOMPARE(Texts(c.cases->GetCareProviders(c.anna, north), {"Name"}), "Anna Berg|Bo Strand");
        c.Run("UPDATE UserData SET Name = 'Bo Strand' WHERE UserID = 12");
        QCOMPARE(Texts(c.cases->GetCareProviders(c.anna, north), {"Name"}), "Bo Strand, AB, Läkare|Bo Strand, BS, Sjuksköterska");
        QCOMPARE(Texts(c.cases->GetUnitCasesOfCareProvider(c.anna, north, 0, UserID(13)), {"Name", "Careliable"}), "Axel Bo Strand ");
        c.Run("UPDATE UnitJournalType SET AccessType = 0 WHERE UnitID = 3 AND JournalTypeID = 10");
        QCOMPARE(Texts(c.cases->GetUnitCases(c.anna, north, 0), {"Name"}), "Knäbesvär|Axel");
    }

    void aCaseIsSavedOnlyWhereItBelongs_data()
    {
        QTest::addColumn<QString>("field");
        QTest::addColumn<int>("value");
        QTest::addColumn<int>("error");
        QTest::newRow("read-only casebook") << "JournalTypeID" << 12 << int(erNoWriteAccess);
        QTest::newRow("only for others there") << "JournalTypeID" << 13 << int(erOwnerNoWriteAccess);
        QTest::newRow("another unit") << "UnitID" << 4 << int(erNoAccessToUnit);
        QTest::newRow("another patient") << "PatientID" << 516 << int(erPatientChanged);
        QTest::newRow("his diagnosis") << "DiagnoseDataRowID" << 2003 << int(erWrongLinkedDataRow);
        QTest::newRow("stale") << "Version" << 2 << int(erModifyNotLastVersion);
    }
    void aCaseIsSavedOnlyWhereItBelongs()
    {
        QFETCH(QString, field);
        QFETCH(int, value);
        QFETCH(int, error);
        Clinic c;
        CaseRows plan = c.cases->GetCase(c.anna, knee);
        Change(plan[cpCase], field.toLatin1(), value);
        QCOMPARE(ErrorOf([&] { c.cases->SaveCase(c.anna, plan); }), error);
        QCOMPARE(Texts(c.cases->GetCaseVersions(c.anna, knee), {"Version"}), "1|2|3");
    }

    void aDeletedCaseLeavesTheLists()
    {
        Clinic c;
        CaseRows plan = c.cases->GetCase(c.anna, knee);
        Change(plan[cpCase], "Deleted", true);
        c.cases->SaveCase(c.nils, plan);
        QVERIFY(c.cases->GetPatientCases(c.anna, PatientID(514), CaseBookID(7))[cpActivities].IsEmpty());
        plan = c.cases->GetCase(c.anna, knee);
        QCOMPARE(Texts(plan[cpCase], {"Version", "CreatedBy"}), "4 100016");
        QCOMPARE(ErrorOf([&] { c.cases->SaveCase(c.anna, plan); }), erDataRowDeleted);
    }

    void templatesAreRenumberedByAdministrators()
    {
        Clinic c;
        QCOMPARE(ErrorOf([&] { c.templates->DeleteTemplate(c.anna, 1, 0); }), erAdminRightsRequired);
        QCOMPARE(ErrorOf([&] { c.templates->DeleteOccasionTemplate(c.anna, 1, 0, 0); }), erAdminRightsRequired);
        c.templates->DeleteActivityTemplate(c.nils, 1, 0, 1, 0);
        QCOMPARE(Texts(c.templates->GetTemplate(c.anna, 1)[1], {"SortOrderOcc", "SortOrder", "Name"}), "0 0 Anteckning|0 1 Kontakt|1 0 Kontakt");
        c.templates->DeleteOccasionTemplate(c.nils, 1, 1, 0);
        const auto [occasions, activities] = c.templates->GetTemplate(c.anna, 1);
        QCOMPARE(Texts(occasions, {"SortOrder", "Name"}), "0 Kontroll");
        QCOMPARE(Texts(activities, {"SortOrderOcc", "SortOrder", "Name"}), "0 0 Kontakt");
    }

    void groupsAndCardsStayWithTheirUnit()
    {
        Clinic c;
        GroupRows group = c.groups->GetGroup(c.anna, 3);
        Change(group[0], "UnitId", 4);
        const MeetingRows meeting = c.groups->GetAppointment(c.anna, 1);
        Recordset read = c.reads->GetCardReaderLogg(c.anna, 1);
        Change(read, "Booked", true);
        const std::function<void()> attempts[] = {
            [&] { c.groups->GetGroup(c.olof, 1); }, [&] { c.groups->SaveGroup(c.olof, group); }, [&] { c.groups->GetAppointment(c.olof, 1); },
            [&] { c.groups->GetGroupAppointments(c.olof, 1); }, [&] { c.groups->SaveGrAppointment(c.olof, meeting, 1, {}); },
            [&] { c.groups->DeleteAppointment(c.olof, 1); }, [&] { c.groups->GetAttendance(c.olof, 1); }, [&] { c.groups->SaveAttendance(c.olof, 1, {}, {}); },
            [&] { c.groups->GetAppointmentData(c.olof, 1); }, [&] { c.groups->SaveContacts(c.olof, c.groups->NewContacts(c.olof), 1, {}); },
            [&] { c.reads->GetCardReaderLogg(c.olof, 1); }, [&] { c.reads->SaveCardReaderLogg(c.olof, read); }};
        for (const auto &attempt : attempts)
            QCOMPARE(ErrorOf(attempt), erNoAccessToUnit);
        Change(read, "UnitID", 4);
        QCOMPARE(ErrorOf([&] { c.reads->SaveCardReaderLogg(c.olof, read); }), erNoRecordAffected);
        // Nils has no appointment book.
        QCOMPARE(ErrorOf([&] { c.groups->DeleteAppointment(c.nils, 1); }), erMayNotSaveAppointment);
    }

    void aGroupGoesOnlyWithoutMeetings()
    {
        Clinic c;
        QCOMPARE(Texts(c.groups->GetGroups(c.anna, north, June(28, 15).value<DateTime>())[0], {"Name"}), "Smärtskola|Vattengympa");
        QCOMPARE(Texts(c.groups->GetFinishedGroups(c.anna, north, June(29).value<DateTime>())[0], {"Name"}), "Ryggskola|Smärtskola");
        QCOMPARE(Texts(c.groups->GetPatientAppointments(c.anna, PatientID(514), north), {"Name"}), "Smärtskola");
        QCOMPARE(c.groups->GetUserAppointments(c.anna, UserID(13), north).RecordCount(), 1);
        GroupRows group = c.groups->GetGroup(c.anna, 2);
        Change(group[0], "Deleted", true);
        QCOMPARE(ErrorOf([&] { c.groups->SaveGroup(c.anna, group); }), erNoRecordAffected);
        c.groups->DeleteAppointment(c.anna, 2);
        QCOMPARE(c.Value("SELECT COUNT(*) FROM TmItem WHERE GrAppointmentID = 2 AND Deleted = 0").toInt(), 0);
        c.groups->SaveGroup(c.anna, group);
        QCOMPARE(Texts(c.groups->GetGroups(c.anna, north, Now())[0], {"Name"}), "Smärtskola");
        QCOMPARE(Texts(c.groups->GetPatientGroups(c.anna, north, PatientID(520))[0], {"Name"}), "Vattengympa");
    }

    void aColleaguesChangeIsNotUndone()
    {
        Clinic c;
        GroupRows mine = c.groups->GetGroup(c.anna, 1), his = c.groups->GetGroup(c.nils, 1);
        AddRow(his[1], {{"PatientId", 520}});
        c.groups->SaveGroup(c.nils, his);
        QVERIFY_THROWS_EXCEPTION(FacadeError, c.groups->SaveGroup(c.anna, mine));
        QCOMPARE(c.groups->GetGroup(c.anna, 1)[1].RecordCount(), 4);

        const MeetingRows meeting = c.groups->GetAppointment(c.anna, 2);
        QCOMPARE(ErrorOf([&] { c.groups->SaveGrAppointment(c.anna, meeting, 2, {}); }), erCreatorGroupMissing);
        QCOMPARE(c.groups->SaveGrAppointment(c.anna, meeting, 1, {}), 2);
        QCOMPARE(ErrorOf([&] { c.groups->SaveGrAppointment(c.anna, meeting, 1, {}); }), erModifyNotLastVersion);

        MeetingRows both = c.groups->GetAppointment(c.anna, 2);
        both[1].Append();
        CopyFieldValues(both[1], meeting[1], {"UserId", "TMResourceId", "UnitId", "AppStart", "AppStop"});
        both[1].Set("GrAppointmentId", 1);
        both[1].Post();
        c.Run("UPDATE GrAppointment SET CreatorGrGroupId = 3 WHERE GrAppointmentId = 1");
        QCOMPARE(ErrorOf([&] { c.groups->SaveGrAppointment(c.anna, both, 1, {QString()}); }), erCreatorGroupMissing);
    }

    void theBooksTellWhoIsTaken()
    {
        Clinic c;
        const auto taken = [&](const QString &kind, const QString &start, int minutes) {
            return c.groups->GetBookedAppointments(c.anna, QString("<GrAppointments><%1><ID>13</ID><Occasion><AppStart>2024-06-20T%2:00.000</AppStart>"
                                                                   "<Duration>%3</Duration></Occasion></%1></GrAppointments>").arg(kind, start).arg(minutes));
        };
        QCOMPARE(Texts(taken("Resource", "14:30", 10), {"GrAppointmentId", "TMResourceID"}), "2 13");
        QCOMPARE(Texts(taken("User", "15:30", 10), {"GrAppointmentId", "UserID"}), "2 13");
        QVERIFY(taken("User", "15:31", 10).IsEmpty());
        c.Run("UPDATE TmItem SET CancelType = 0 WHERE GrAppointmentID = 2");
        QVERIFY(taken("Resource", "14:30", 10).IsEmpty());
    }

    void entriesAreWrittenForAllOrNone()
    {
        Clinic c;
        Recordset entries = c.groups->NewMeasures(c.anna);
        for (const auto [patient, caseBook] : {std::pair{514, 7}, {515, 12}})
            AddRow(entries, {{"PatientID", patient}, {"JournalTypeID", caseBook}, {"UnitID", 3}, {"DataDate", June(13)}, {"Name", "Träning"}});
        const Recordset none = c.groups->GetAppointmentData(c.anna, 1);
        QCOMPARE(ErrorOf([&] { c.groups->SaveMeasures(c.anna, entries, 1, none); }), erNoWriteAccess);
        QVERIFY(c.groups->GetAppointmentData(c.anna, 1).IsEmpty());
        Change(entries, "JournalTypeID", 7);
        c.groups->SaveMeasures(c.anna, entries, 1, none);
        QVERIFY_THROWS_EXCEPTION(FacadeError, c.groups->SaveMeasures(c.anna, entries, 1, none));    // who saw none writes none beside them
        QCOMPARE(Texts(c.groups->GetAppointmentData(c.anna, 1), {"PatientId", "ModuleId"}), "514 7|515 7");
        c.groups->SaveMeasures(c.anna, entries, 1, c.groups->GetAppointmentData(c.anna, 1));
        QCOMPARE(c.groups->GetAppointmentData(c.anna, 1).RecordCount(), 4);
        QCOMPARE(Texts(c.groups->GetUserCaseBookTypes(c.anna, UserID(12), {}, north), {"Name"}), "Akut|Allmän|Barn|Samtal");
    }

    void aCardHasArrivedWithItsAppointment()
    {
        Clinic c;
        Recordset read = c.reads->NewCardReaderLogg(c.anna);
        AddRow(read, {{"Created", June(27, 10)}, {"UnitID", 3}, {"PatientID", 516}});
        const int id = c.reads->SaveCardReaderLogg(c.anna, read);
        QVERIFY(!c.reads->GetCardReaderLogg(c.anna, id).Bool("Arrived"));
        c.Run("UPDATE TmItem SET Arrived = 1 WHERE TmItemID = '{0000000A-0000-4000-8000-000000000005}'");
        read = c.reads->GetCardReaderLoggs(c.anna, north, June(27).value<DateTime>());
        QCOMPARE(read.RecordCount(), 2);
        QVERIFY(read.Bool("Arrived") && read.Text("Name") == "Persson, Karl");

        // He has left, and comes again for the next one.
        c.Run("UPDATE TmItemPatient SET PatientID = 516 WHERE TmItemID = '{0000000A-0000-4000-8000-000000001272}'");
        read = c.reads->NewCardReaderLogg(c.anna);
        AddRow(read, {{"Created", June(27, 13)}, {"UnitID", 3}, {"PatientID", 516}});
        c.reads->SaveCardReaderLogg(c.anna, read);
        QCOMPARE(Texts(c.reads->GetCardReaderLoggs(c.anna, north, June(27).value<DateTime>()), {"PatientID", "Arrived"}), "516 False|516 True|667 False");
    }

    void aCardIsBookedWhileItsAppointmentStands()
    {
        for (const auto &[change, stands] : {std::pair{"Arrived = 1", true}, {"Deleted = 1", false}, {"CancelType = 1", false},
                                             {"AppStart = '2024-06-28T10:00:00.000'", true}, {"Created = '2024-06-26T10:00:00.000'", false}}) {
            Clinic c;
            c.Run("UPDATE TmItem SET Created = '2024-06-27T10:05:00.000' WHERE TmItemID = '{0000000A-0000-4000-8000-000000000005}'");
            Recordset read = c.reads->NewCardReaderLogg(c.anna);
            AddRow(read, {{"Created", June(27, 10)}, {"UnitID", 3}, {"PatientID", 516}});
            const int id = c.reads->SaveCardReaderLogg(c.anna, read);
            read = c.reads->GetCardReaderLogg(c.anna, id);
            Change(read, "Booked", true);
            c.reads->SaveCardReaderLogg(c.anna, read);
            const auto isBooked = [&] { return c.reads->GetCardReaderLogg(c.anna, id).Bool("Booked"); };
            QVERIFY(isBooked());
            c.Run(QString("UPDATE TmItem SET %1 WHERE TmItemID = '{0000000A-0000-4000-8000-000000000005}'").arg(change));
            QVERIFY2(isBooked() == stands, change);
        }
    }
};

TEST_CLASS(TestCasesGroupsServer)
#include "casesgroupsserver.moc"
