#include "core/base/moduleid.h"
#include "core/facade/childcare.h"
#include "core/facade/childdevelopment.h"
#include "core/facade/journalexport.h"
#include "tests/support/clinic/cashier.h"
#include "tests/support/clinic/operations.h"
#include "tests/support/run/run.h"

namespace {
const QString lisa = "{22000000-0000-0000-0000-000000000001}", hugoBefore = "{22000000-0000-0000-0000-000000000002}";
const AddressID north(5), south(2201);

DateTime On(const char *day) { return DateTime(QDate::fromString(day, Qt::ISODate)); }

Operations Examinations()
{
    using I = IChildDevelopment;
    Operations all;
    all.Add<I>(miChildDevelop, &I::GetChildDevelopment, &I::NewChildDevelopment, &I::GetChildDevelopments, &I::GetChildDevelopmentVersion,
               &I::SaveChildDevelopment, &I::SignChildDevelopment);
    return all;
}

Operations ChildCare()
{
    using I = IChildCare;
    Operations all;
    all.Add<I>(miChildCare, &I::NewCentreRegistration, &I::GetCentreRegistration, &I::GetCentreRegistrationVersion, &I::GetCentreRegistrationVersions,
               &I::GetPatientCentreRegistrations, &I::SaveCentreRegistration, &I::DeleteChildCareCentreRegistration, &I::ChangeResponsible,
               &I::GetCentreChildren, &I::GetResponsibleChildren, &I::GetCentreResponsibles, &I::GetChildDetails, &I::NewAdmission, &I::GetAdmission,
               &I::GetAdmissionVersion, &I::GetAdmissionVersions, &I::GetPatientAdmissions, &I::SaveAdmission, &I::DeleteAdmission,
               &I::NewChildCarePeriod, &I::GetChildCarePeriod, &I::GetChildCarePeriodVersion, &I::GetChildCarePeriodVersions,
               &I::GetPatientChildCarePeriods, &I::SaveChildCarePeriod, &I::DeleteChildCarePeriod, &I::GetAllCentres, &I::GetUnitCentres,
               &I::GetAllChildCarePlaces, &I::GetAllSchools, &I::GetSchool, &I::SetCentreActive, &I::SetChildCarePlaceActive, &I::SetSchoolActive);
    all.Add<IJournalExport>(miChildCare, &IJournalExport::GetChildCareRegistration, &IJournalExport::SaveChildCareRegistration,
                            &IJournalExport::GetChildHealthCare, &IJournalExport::SaveChildHealthCare);
    return all;
}

QString Names(Recordset rows, const char *more = nullptr)
{
    QStringList names;
    for (rows.First(); !rows.Eof(); rows.Next())
        names << rows.Text("Name") + (more ? '=' + rows.Value(more).toString() : QString());
    return names.join('|');
}

struct Centre {
    SampleClinic clinic;
    const Ticket lena = clinic.Login("lena");
    const std::shared_ptr<IChildCare> care = CoChildCare::CreateRemote("localhost");
};
}

class TestChildRules : public QObject {
    Q_OBJECT

private slots:
    void everyOperationAsksForItsModule()
    {
        QCOMPARE(UnguardedOperations(Examinations), "");
        QCOMPARE(UnguardedOperations(ChildCare), "");
    }
    void hiddenExaminationsStayHidden()
    {
        QCOMPARE(LeakingOperations(Examinations, [](SampleClinic &clinic) { return AddHiddenRecords(clinic, {rcChildDevelopment}, {{"ExamType", 1}}); }), "");
    }

    void aChildIsAtOneCentreAtATime_data()
    {
        QTest::addColumn<QByteArray>("start");
        QTest::addColumn<QByteArray>("end");
        QTest::addColumn<int>("error");
        const auto row = [](const char *name, QByteArray start, QByteArray end, int error) { QTest::newRow(name) << start << end << error; };
        row("ends on the day the first begins", "2021-01-01", "2022-01-10", -1);
        row("ends a day later", "2021-01-01", "2022-01-11", erRegistrationsOverlap);
        row("between the two", "2024-02-29", "2024-03-01", -1);
        row("one day inside", "2023-05-05", "2023-05-05", erRegistrationsOverlap);
        row("open", "2021-01-01", "", erRegistrationsOverlap);
        row("during the open one", "2030-01-01", "2030-02-01", erRegistrationsOverlap);
        row("backwards", "2021-01-02", "2021-01-01", erStartAfterEnd);
    }
    void aChildIsAtOneCentreAtATime()
    {
        QFETCH(QByteArray, start);
        QFETCH(QByteArray, end);
        QFETCH(int, error);
        Centre c;
        Recordset row = c.care->NewCentreRegistration(c.lena);
        AddRow(row, {{"PatientID", 513}, {"ChildCareCentralID", 5}});
        row.Set("StartDate", On(start));
        row.Set("EndDate", On(end));
        row.Post();
        QCOMPARE(ErrorOf([&] { c.care->SaveCentreRegistration(c.lena, row); }), error);
        QCOMPARE(c.care->GetPatientCentreRegistrations(c.lena, PatientID(513)).RecordCount(), error < 0 ? 3 : 2);
    }

    void theLastDayCountsAndResponsiblesChangeTogether()
    {
        Centre c;
        QCOMPARE(Names(c.care->GetCentreChildren(c.lena, north, Now()), "UserStr"), "Ek, Hugo=Eva Lund |Ek, Lisa=Eva Lund ");
        QCOMPARE(Names(c.care->GetResponsibleChildren(c.lena, 0, south, On("2024-02-29").AddMinutes(900))), "Ek, Hugo");
        QCOMPARE(Names(c.care->GetCentreChildren(c.lena, south, On("2024-03-01"))), "");
        QCOMPARE(c.care->GetChildDetails(c.lena, PatientID(512)).Text("Name"), "Ek, Lisa");

        c.clinic.Run("UPDATE Patient SET Deceased = 1 WHERE PatientID = 513");
        QCOMPARE(Names(c.care->GetCentreChildren(c.lena, north, Now())), "Ek, Hugo [Deceased]|Ek, Lisa");

        Recordset stale = c.care->GetCentreRegistration(c.lena, lisa);
        c.care->DeleteChildCareCentreRegistration(c.lena, hugoBefore, 1);
        QVERIFY(c.care->GetCentreRegistration(c.lena, hugoBefore).Bool("Deleted"));
        QCOMPARE(ErrorOf([&] { c.care->ChangeResponsible(c.lena, 3, {lisa, hugoBefore}); }), erDataRowDeleted);
        QCOMPARE(Names(c.care->GetResponsibleChildren(c.lena, 3, north, Now())), "");
        c.care->ChangeResponsible(c.lena, 0, {lisa});
        QCOMPARE(Names(c.care->GetResponsibleChildren(c.lena, 0, north, Now())), "Ek, Lisa");
        QCOMPARE(c.care->GetCentreRegistrationVersion(c.lena, lisa, 1).Int("PersonID"), 2);
        stale.Set("Comment", "Sent");
        stale.Post();
        QCOMPARE(ErrorOf([&] { c.care->SaveCentreRegistration(c.lena, stale); }), erModifyNotLastVersion);
    }

    void administratorsKeepTheLists()
    {
        Centre c;
        const Ticket nils = c.clinic.Login("nils");
        for (const auto set : {&IChildCare::SetCentreActive, &IChildCare::SetSchoolActive, &IChildCare::SetChildCarePlaceActive})
            QCOMPARE(ErrorOf([&] { (*c.care.*set)(c.lena, south, true); }), erAdminRightsRequired);
        QCOMPARE(Names(c.care->GetAllCentres(c.lena), "Active"), "BVC Norr=true|BVC Söder=false");
        c.care->SetCentreActive(nils, north, true);
        QCOMPARE(Names(c.care->GetUnitCentres(c.lena, UnitID(3))), "");
        c.clinic.Run("INSERT INTO UnitCentre (UnitID, AddressID) VALUES (3, 5)");
        c.care->SetCentreActive(nils, south, true);
        QCOMPARE(Names(c.care->GetUnitCentres(c.lena, UnitID(3)), "Active"), "BVC Norr=true|BVC Söder=true");
        c.care->SetChildCarePlaceActive(nils, AddressID(2202), false);
        QCOMPARE(Names(c.care->GetAllChildCarePlaces(c.lena)), "");
        c.care->SetSchoolActive(nils, south, true);
        QCOMPARE(Names(c.care->GetAllSchools(c.lena), "SchoolActive"), "BVC Söder=true|Norra skolan=true");
    }
};

TEST_CLASS(TestChildRules)
#include "childrules.moc"
