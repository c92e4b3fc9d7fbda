#include "core/facade/address.h"
#include "core/facade/drfacade.h"
#include "core/facade/editpatient.h"
#include "core/facade/frameset.h"
#include "core/facade/sessionfacade.h"
#include "core/facade/planner/tmclient.h"
#include "core/facade/adminterm.h"
#include "core/facade/termcache.h"
#include "core/facade/warning.h"
#include "server/numbers.h"
#include "server/people.h"
#include "tests/support/clinic/sampleclinic.h"
#include "tests/support/run/run.h"

namespace {
constexpr char skeleton[] = "{FB2CF37D-31F2-42D0-8963-94E0F3C546B7}";
const PatientID per(4711);

QString List(const Recordset &rows, const char *field)
{
    QStringList list;
    for (int row = 0; row < rows.RowCount(); ++row)
        list << rows.ValueAt(row, rows.Field(QString(field))).toString();
    return list.join(", ");
}

Recordset OfUnit4(bool isPrivate)
{
    Recordset views({{"UnitID", FieldType::Integer}, {"Private", FieldType::Boolean}});
    views.AddRow({4, isPrivate});
    views.First();
    return views;
}

DataRowID HideAtUnit4(SampleClinic &clinic, DataRowID id)
{
    clinic.Run("UPDATE DataRow SET UnitID = 4, OwnerID = 18, Private = 1 WHERE DataRowID = ?", {id});
    return id;
}

DataRowID Write(const Ticket &ticket, int casebook, int unit, bool isPrivate)
{
    const auto facade = CreateDataRowFacade(skeleton, "localhost");
    Recordset row = facade->NewDataRow(ticket, per, CaseBookID(casebook), UnitID(unit));
    row.Set("Name", "Note");
    row.Set("Private", isPrivate);
    row.Post();
    return facade->SaveDataRows(ticket, row);
}
}

class TestFrameSet : public QObject {
    Q_OBJECT

private slots:
    void whatHasOneNameIsToldApart()
    {
        SampleClinic clinic;
        const Ticket bo = clinic.Login("bo");
        clinic.Run("UPDATE UserData SET Name = 'Bo strand' WHERE UserID = 18");
        clinic.Run("UPDATE Address SET Name = 'Apoteket Norr' WHERE AddressID = 8");
        clinic.Run("UPDATE Unit SET Name = 'Norra enheten' WHERE UnitID = 4");
        QCOMPARE(List(CoFrameSet::CreateRemote("localhost")->GetUnitUsers(bo, UnitID(4)), "Name"),
                 "Bo strand, OS, Läkare, Bo Strand, BS, Sjuksköterska, Maria Falk");
        QCOMPARE(List(CoAddress::CreateRemote("localhost")->GetReceivers(bo, "ZRKPrescriptionDk"), "Name"),
                 "Apoteket Norr, Norra torget 2, Norrstad, Apoteket Norr, Södra torget 9, Söderby");
        for (const Recordset &units : {CoSessionFacade::CreateRemote("localhost")->GetUnits(bo), CoTmClient::CreateRemote("localhost")->GetUnits(bo),
                                       CoEditPatient::CreateRemote("localhost")->GetUnits(bo)})
            QCOMPARE(List(units, "Name"), "Norra enheten, Norra vägen 3, Norrstad, Norra enheten, Södra torget 4, Söderby");
    }
    void aClosedCasebookTypeIsNotReadable()
    {
        SampleClinic clinic;
        Call call(clinic.store, clinic.Open(), 0);
        Recordset all = JournalTypesOfUnit(call.store, call.unit), readable = ReadableJournalTypes(call.store, call.unit);
        QVERIFY(all.Locate("Name", "Psykiatri") && !readable.Locate("Name", "Psykiatri"));
        QCOMPARE(readable.RecordCount(), all.RecordCount() - 1);
    }

    void userWorksForThoseWhoLetHim_data()
    {
        QTest::addColumn<QString>("user");
        QTest::addColumn<int>("casebook");
        QTest::addColumn<QString>("names");
        QTest::newRow("himself") << "anna" << 7 << "Anna Berg";
        QTest::newRow("only for others") << "anna" << 13 << "Bo Strand";
        QTest::newRow("only for himself") << "bo" << 13 << "Bo Strand";
        QTest::newRow("nobody") << "karin" << 13 << "";
        QTest::newRow("read only") << "anna" << 12 << "";
        QTest::newRow("secretary") << "siv" << 9 << "Anna Berg, Karin Ek, Siv Norén";
        QTest::newRow("My work") << "siv" << 0 << "Anna Berg, Karin Ek, Siv Norén";
        QTest::newRow("patient administration") << "anna" << -100 << "Anna Berg, Bo Strand";
    }
    void userWorksForThoseWhoLetHim()
    {
        QFETCH(QString, user);
        QFETCH(int, casebook);
        SampleClinic clinic;
        QTEST(List(CoFrameSet::CreateRemote("localhost")->GetWorkForUsersInUnit(clinic.Login(user), UnitID(3), CaseBookID(casebook)), "Name"), "names");
    }

    void listsAreThoseOfTheUnit()
    {
        SampleClinic clinic;
        const Ticket bo = clinic.Login("bo"), anna = clinic.Login("anna");
        const auto frameSet = CoFrameSet::CreateRemote("localhost");
        const Recordset types = frameSet->GetJournalTypes(bo, UnitID(3));
        QCOMPARE(List(types, "Name"), "Akut, Allmän, Arkiv, Barn, Omvårdnad, Psykiatri, Samtal");
        QCOMPARE(List(types, "AccessType"), "3, 3, 1, 3, 2, 0, 3");
        QCOMPARE(frameSet->GetJournalTypeAccess(bo, UnitID(4), CaseBookID(9)), 1);
        QCOMPARE(frameSet->GetJournalTypeAccess(bo, UnitID(4), patientAdministration), 3);
        QCOMPARE(ErrorOf([&] { frameSet->GetJournalTypeAccess(anna, UnitID(4), CaseBookID(9)); }), 121);
        QCOMPARE(List(frameSet->GetUnitUsers(anna, UnitID(4)), "Name"), "Bo Strand, Maria Falk, Olof Ström");
        QCOMPARE(frameSet->GetNewestUser(anna, UserID(14)).Text("Name"), "Karin Ek");
        QCOMPARE(frameSet->GetUser(anna, UserDataID(100014)).Text("Name"), "Karin Lund");
        QCOMPARE(List(frameSet->GetUserTermCodes(anna, UserDataID(100012)), "Code"), "9000012, 12345678901");
        // The address where he can be reached now comes before the one where he is registered.
        QCOMPARE(frameSet->GetPatient(anna, PatientID(516)).Text("Address1"), "Hamngatan 41");
        clinic.Run("UPDATE PatientAddress SET Active = 1 - Active WHERE PatientID = 516");
        QCOMPARE(frameSet->GetPatient(anna, PatientID(516)).Text("Address1"), "Strandstugan 3");
        QCOMPARE(frameSet->GetPatient(anna, per).Text("Address1"), "Skolgatan 7");
        QVERIFY(frameSet->GetPatient(anna, PatientID(1)).IsEmpty());
    }

    void privateEntriesOpenOnlyWithAReason()
    {
        SampleClinic clinic;
        const Ticket anna = clinic.Login("anna");
        const auto frameSet = CoFrameSet::CreateRemote("localhost");
        const auto seen = [&] { return CreateDataRowFacade(skeleton, "localhost")->GetDataRows(anna, CaseBookID(7), per).RecordCount(); };
        QCOMPARE(frameSet->OpenCasebook(anna, per, CaseBookID(7)), std::pair(false, true));
        QCOMPARE(seen(), 0);
        QCOMPARE(ErrorOf([&] { frameSet->GetDataRowVersions(anna, DataRowID(1)); }), 15);
        QCOMPARE(List(frameSet->GetPartyUnitsForMenu(anna, per, CaseBookID(7)), "UnitID"), "4");
        QCOMPARE(List(frameSet->GetPartyUnits(anna, per, CaseBookID(7)), "UnitID"), "");

        Recordset wanted = OfUnit4(true);
        const auto open = [&] { return ErrorOf([&] { frameSet->SaveUnitViews(anna, per, CaseBookID(7), wanted); }); };
        QCOMPARE(open(), 15);
        frameSet->SaveUnitPrivateReason(clinic.Login("karin"), per, CaseBookID(7), "C", "hers");
        frameSet->SaveUnitPrivateReason(anna, per, CaseBookID(9), "C", "another casebook");
        QCOMPARE(open(), 15);
        frameSet->SaveUnitPrivateReason(anna, per, CaseBookID(7), "E", "unconscious");
        SetNow(Now().AddMinutes(50));
        QCOMPARE(open(), -1);
        QCOMPARE(open(), -1);           // open already: noted once
        QCOMPARE(seen(), 1);
        QCOMPARE(frameSet->GetDataRowVersions(anna, DataRowID(1)).RecordCount(), 1);
        QCOMPARE(List(frameSet->GetDataRowSignatures(anna, DataRowID(1)), "Kind"), "S");
        clinic.store.Begin(false);
        const Recordset log = clinic.store.Read("SELECT UnitID, PrivateAccessType, Description FROM UnitAccessLog WHERE UnitID IS NOT NULL");
        clinic.store.Rollback();
        QCOMPARE(log.RecordCount(), 1);
        QCOMPARE(log.Text("PrivateAccessType") + log.Text("Description"), "Eunconscious");

        frameSet->CloseCasebook(anna, per, CaseBookID(7));
        QCOMPARE(seen(), 0);
        frameSet->OpenCasebook(anna, per, CaseBookID(7));
        QCOMPARE(seen(), 0);
        QCOMPARE(open(), -1);           // noted again
        QCOMPARE(clinic.Value("SELECT COUNT(*) FROM UnitAccessLog WHERE UnitID IS NOT NULL").toInt(), 2);
        wanted.Delete();
        QCOMPARE(open(), -1);
        QCOMPARE(seen(), 0);
    }

    void entriesOfAPrivateCasebookAreOpenedByUnit()
    {
        SampleClinic clinic;
        const Ticket anna = clinic.Login("anna"), olof = clinic.Login("olof");
        const auto frameSet = CoFrameSet::CreateRemote("localhost");
        const DataRowID row = Write(olof, 10, 4, false);
        QCOMPARE(frameSet->OpenCasebook(anna, per, CaseBookID(10)), std::pair(true, true));         // private in casebook 7
        QCOMPARE(ErrorOf([&] { frameSet->GetDataRowVersions(anna, row); }), 15);
        frameSet->SaveUnitViews(anna, per, CaseBookID(10), OfUnit4(false));
        QCOMPARE(ErrorOf([&] { frameSet->GetDataRowVersions(anna, row); }), -1);
        frameSet->CloseCasebook(anna, per, CaseBookID(10));
        QVERIFY(!clinic.Value("SELECT 1 FROM CasebookAccess WHERE CloseDateTime IS NULL").isValid());
        QCOMPARE(ErrorOf([&] { frameSet->OpenCasebook(anna, per, CaseBookID(11)); }), 15);
    }

    // A casebook lists what stands in the others, so it tells that something is missing there, and opens it.
    void whatIsHiddenInAnotherCasebookIsToldAndOpenedHere()
    {
        SampleClinic clinic;
        const Ticket anna = clinic.Login("anna");
        const auto frameSet = CoFrameSet::CreateRemote("localhost");
        const PatientID maria(515);
        const CaseBookID general(7);
        const auto warnings = [&] { return CoWarning::CreateRemote("localhost")->GetWarningCount(anna, maria, general); };
        HideAtUnit4(clinic, clinic.Add(rcWarning, {{"Text", "Latex"}}, 515, 23));
        QCOMPARE(frameSet->OpenCasebook(anna, maria, general), std::pair(false, true));
        QCOMPARE(List(frameSet->GetPartyUnitsForMenu(anna, maria, general), "UnitID"), "4");
        QCOMPARE(warnings(), 0);
        frameSet->SaveUnitPrivateReason(anna, maria, general, "E", "unconscious");
        frameSet->SaveUnitViews(anna, maria, general, OfUnit4(true));
        QCOMPARE(warnings(), 1);
        clinic.Run("UPDATE UnitJournalType SET AccessType = 0 WHERE UnitID = 3 AND JournalTypeID = 23");     // what he may not read he does not hear of
        QCOMPARE(frameSet->OpenCasebook(anna, maria, general), std::pair(false, false));
    }

    // Karl Persson is registered twice (516 and 519). His warnings stand in both casebooks, his notes in one.
    void aPrivateWarningOpensInBothCasebooksOfWhoIsRegisteredTwice_data()
    {
        QTest::addColumn<int>("written");
        QTest::addColumn<int>("opened");
        QTest::newRow("main registration") << 519 << 516;
        QTest::newRow("double") << 516 << 519;
    }
    void aPrivateWarningOpensInBothCasebooksOfWhoIsRegisteredTwice()
    {
        QFETCH(int, written);
        QFETCH(int, opened);
        SampleClinic clinic;
        const Ticket anna = clinic.Login("anna");
        const auto frameSet = CoFrameSet::CreateRemote("localhost");
        const PatientID here(opened);
        const CaseBookID general(7);
        const DataRowID note = HideAtUnit4(clinic, clinic.Add(rcSkeleton, {{"Name", "Note"}}, written));
        QVERIFY(!frameSet->OpenCasebook(anna, here, general).second);
        const DataRowID warning = HideAtUnit4(clinic, clinic.Add(rcWarning, {{"Text", "Latex"}}, written));
        const auto warnings = [&] { return CoWarning::CreateRemote("localhost")->GetWarningCount(anna, here, general); };
        QVERIFY(frameSet->OpenCasebook(anna, here, general).second);
        QCOMPARE(List(frameSet->GetPartyUnitsForMenu(anna, here, general), "UnitID"), "4");
        QCOMPARE(warnings(), 0);
        frameSet->SaveUnitPrivateReason(anna, here, general, "C", {});
        frameSet->SaveUnitViews(anna, here, general, OfUnit4(true));
        QCOMPARE(warnings(), 1);
        QCOMPARE(ErrorOf([&] { frameSet->GetDataRowVersions(anna, warning); }), -1);
        QCOMPARE(ErrorOf([&] { frameSet->GetDataRowVersions(anna, note); }), 15);
        CoEditPatient::CreateRemote("localhost")->RemoveDoubleRegistration(anna, PatientID(519));
        QCOMPARE(ErrorOf([&] { frameSet->GetDataRowVersions(anna, warning); }), 15);        // they are two men after all
    }

    void aPrivateWarningStaysOpenUntilTheLastCasebookOfThePersonCloses_data()
    {
        QTest::addColumn<int>("opened");
        QTest::addColumn<int>("other");
        QTest::newRow("opened in the main registration") << 516 << 519;
        QTest::newRow("opened in the double") << 519 << 516;
    }
    void aPrivateWarningStaysOpenUntilTheLastCasebookOfThePersonCloses()
    {
        QFETCH(int, opened);
        QFETCH(int, other);
        SampleClinic clinic;
        const Ticket anna = clinic.Login("anna"), atAnotherDesk = clinic.Login("anna");
        const auto frameSet = CoFrameSet::CreateRemote("localhost");
        const PatientID here(opened), there(other);
        const CaseBookID general(7);
        HideAtUnit4(clinic, clinic.Add(rcWarning, {{"Text", "Latex"}}, opened));
        const DataRowID note = HideAtUnit4(clinic, clinic.Add(rcSkeleton, {{"Name", "Note"}}, opened));
        const auto warnings = [&](const Ticket &ticket, PatientID patient) {
            return CoWarning::CreateRemote("localhost")->GetWarningCount(ticket, patient, general);
        };
        const auto readsNote = [&] { return ErrorOf([&] { frameSet->GetDataRowVersions(anna, note); }) == -1; };
        frameSet->OpenCasebook(anna, here, general);
        frameSet->OpenCasebook(anna, there, general);
        frameSet->OpenCasebook(atAnotherDesk, there, general);
        frameSet->SaveUnitPrivateReason(anna, here, general, "C", {});
        frameSet->SaveUnitViews(anna, here, general, OfUnit4(true));
        QVERIFY(readsNote());

        frameSet->CloseCasebook(anna, here, general);
        QCOMPARE(warnings(anna, there), 1);
        QCOMPARE(warnings(atAnotherDesk, there), 0);
        QVERIFY(!readsNote());
        frameSet->OpenCasebook(anna, here, general);
        QCOMPARE(warnings(anna, there), 1);
        QVERIFY(!readsNote());          // the next reading of the notes is asked for and logged again
        frameSet->SaveUnitViews(anna, here, general, OfUnit4(true));
        QVERIFY(readsNote());
        QCOMPARE(clinic.Value("SELECT COUNT(*) FROM UnitAccessLog WHERE UnitID = 4").toInt(), 2);

        // Opened in both, it closes when she takes the unit away in the one that is left.
        frameSet->SaveUnitPrivateReason(anna, there, general, "C", {});
        frameSet->SaveUnitViews(anna, there, general, OfUnit4(true));
        frameSet->CloseCasebook(anna, here, general);
        QCOMPARE(warnings(anna, there), 1);
        Recordset none = OfUnit4(true);
        none.Delete();
        frameSet->SaveUnitViews(anna, there, general, none);
        QCOMPARE(warnings(anna, there), 0);

        frameSet->OpenCasebook(anna, here, general);
        frameSet->SaveUnitViews(anna, here, general, OfUnit4(true));
        frameSet->CloseCasebook(anna, here, general);
        frameSet->CloseCasebook(anna, there, general);
        frameSet->OpenCasebook(anna, there, general);
        QCOMPARE(warnings(anna, there), 0);

        // Separated while only the other one is open, they are two men, and none of the first one's casebooks is.
        frameSet->OpenCasebook(anna, here, general);
        frameSet->SaveUnitViews(anna, here, general, OfUnit4(true));
        frameSet->CloseCasebook(anna, here, general);
        CoEditPatient::CreateRemote("localhost")->RemoveDoubleRegistration(anna, PatientID(519));
        frameSet->OpenCasebook(anna, here, general);
        QCOMPARE(warnings(anna, here), 0);
    }

    void settingsBranchesHaveOwners_data()
    {
        QTest::addColumn<QString>("user");
        QTest::addColumn<QString>("branch");
        QTest::addColumn<int>("owner");
        QTest::addColumn<int>("load");
        QTest::addColumn<int>("save");
        QTest::newRow("own") << "anna" << "dbUser" << 12 << -1 << -1;
        QTest::newRow("by user data id") << "anna" << "dbUser" << 100012 << -1 << -1;
        QTest::newRow("colleague's") << "anna" << "dbUser" << 13 << -1 << 49;
        QTest::newRow("of another unit") << "anna" << "dbUser" << 18 << 49 << 49;
        QTest::newRow("shared") << "anna" << "dbCommonLinks" << 0 << -1 << 197;
        QTest::newRow("shared, unit administrator") << "nils" << "dbCommonLinks" << 0 << -1 << -1;
        QTest::newRow("common") << "nils" << "dbCommon" << 0 << -1 << 197;
        QTest::newRow("common, system administrator") << "admin" << "dbCommon" << 0 << -1 << -1;
        QTest::newRow("a user's without user") << "admin" << "dbUser" << 0 << 49 << 49;
    }
    void settingsBranchesHaveOwners()
    {
        QFETCH(QString, user);
        QFETCH(QString, branch);
        QFETCH(int, owner);
        SampleClinic clinic;
        clinic.Run("DELETE FROM SettingBranch");
        const Ticket ticket = clinic.Login(user);
        const auto frameSet = CoFrameSet::CreateRemote("localhost");
        const AnyUserID id = owner > 100000 ? AnyUserID(UserDataID(owner)) : AnyUserID(UserID(owner));
        const int saved = ErrorOf([&] { frameSet->SaveBranch(ticket, branch, id, "x"); });
        QTEST(saved, "save");
        QTEST(ErrorOf([&] { QCOMPARE(frameSet->LoadBranch(ticket, branch, id).Bytes("Setting"), saved == -1 ? "x" : ""); }), "load");
    }

    void correctionsAreTheUsersOwn()
    {
        SampleClinic clinic;
        const Ticket anna = clinic.Login("anna"), bo = clinic.Login("bo");
        const auto frameSet = CoFrameSet::CreateRemote("localhost");
        Recordset entries = frameSet->GetAutoCorrection(anna);
        QCOMPARE(List(entries, "KeySequence"), "ua, pat");
        entries.Delete();
        entries.Append();
        entries.Set("KeySequence", "rtg");
        entries.Set("Substitute", "röntgen");
        entries.Post();
        QCOMPARE(frameSet->SaveAutoCorrection(anna, entries), 2);
        QCOMPARE(List(frameSet->GetAutoCorrection(anna), "KeySequence"), "pat, rtg");
        Recordset annas = frameSet->GetAutoCorrection(anna);
        annas.Set("KeySequence", "x");
        annas.Post();
        QCOMPARE(ErrorOf([&] { frameSet->SaveAutoCorrection(bo, annas); }), 1);
    }

    void termsKeepTheirOrderAndInactiveOnesTheirNames()
    {
        SampleClinic clinic;
        const Ticket anna = clinic.Login("anna");
        const Recordset terms = CoAdminTerm::CreateRemote("localhost")->GetTermsOfGroup(anna, 3);
        QCOMPARE(List(terms, "TermName"), "Svensk, Dansk, Lettisk, Jugoslavisk");
        QCOMPARE(List(terms, "Active"), "true, true, true, false");
        const auto cache = CoTermCache::CreateRemote("localhost");
        QCOMPARE(cache->GetTerm(anna, TermID(309)).Text("TermName"), "Jugoslavisk");
        QCOMPARE(List(cache->GetTermsByType(anna, 2), "TermID"), "701, 801, 802, 901, 902, 903, 1001, 1002, 1003");
    }
};

TEST_CLASS(TestFrameSet)
#include "frameset.moc"
