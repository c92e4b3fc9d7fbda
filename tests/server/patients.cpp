#include "core/facade/editpatient.h"
#include "core/facade/getpatient.h"
#include "tests/support/clinic/sampleclinic.h"
#include "tests/support/run/run.h"

namespace {
QString Ids(const Recordset &rows)
{
    QStringList ids;
    for (int row = 0; row < rows.RowCount(); ++row)
        ids << rows.ValueAt(row, rows.Field(u"PatientID")).toString();
    return ids.join(' ');
}
}

class TestPatients : public QObject {
    Q_OBJECT

private slots:
    void areFoundByName_data()
    {
        QTest::addColumn<QString>("name");
        QTest::addColumn<DateTime>("born");
        QTest::addColumn<QString>("ids");
        const DateTime any = EmptyDate;
        QTest::newRow("begins so") << "Holm, P" << any << "4711 4712";
        QTest::newRow("no blank after the comma") << " holm,p" << any << "4711 4712";
        QTest::newRow("no comma") << "Holm P" << any << "4711 4712";
        QTest::newRow("two given names") << "holm per e" << any << "4712";
        QTest::newRow("given name alone") << "Per" << any << "516 519";          // Persson, not Per
        QTest::newRow("foreign letters") << "OZOLS, JĀ" << any << "517";
        QTest::newRow("typed without accents") << "ozols, janis" << any << "517";
        QTest::newRow("no pattern") << "%" << any << "";
        QTest::newRow("born that day") << "" << DateTime(QDate(1951, 6, 30)) << "516 519";
        QTest::newRow("both") << "Persson, K" << DateTime(QDate(1951, 6, 30)) << "516 519";
    }
    void areFoundByName()
    {
        QFETCH(QString, name);
        QFETCH(DateTime, born);
        SampleClinic clinic;
        const auto found = CoGetPatient::CreateRemote("localhost")->SearchPatients(clinic.Login("anna"), name, born, 0);
        QTEST(Ids(found), "ids");
    }

    void aLimitStillTellsHowMany()
    {
        SampleClinic clinic;
        const Ticket ticket = clinic.Login("anna");
        const Recordset some = CoGetPatient::CreateRemote("localhost")->SearchPatients(ticket, "Provsson", EmptyDate, 50);
        QCOMPARE(some.RecordCount(), 50);
        QCOMPARE(some.Int("TotalNumberOfPatients"), 120);
        QCOMPARE(Ids(CoGetPatient::CreateRemote("localhost")->FindPatientsByBirthDate(ticket, DateTime(QDate(1951, 6, 30)))), "516 519");
        QCOMPARE(Ids(CoGetPatient::CreateRemote("localhost")->FindPatientsByBirthDate(ticket, EmptyDate)), "");
    }

    void codeNumbersMatchHoweverTheyAreWritten()
    {
        SampleClinic clinic;
        const Ticket ticket = clinic.Login("anna");
        const auto facade = CoGetPatient::CreateRemote("localhost");
        QCOMPARE(Ids(facade->FindPatientByCodeNumber(ticket, "20130512-t011 ")), "4711");
        QCOMPARE(Ids(facade->FindPatientByCodeNumber(ticket, "xxxxxxxxxxxxxxxx")), "");         // stands for none
        QCOMPARE(Ids(facade->FindPatientByCodeNumber(ticket, "")), "");
        QCOMPARE(Ids(facade->FindPatientsByCodeNumberHistory(ticket, "20000101-T128")), "521 520");
        QVERIFY(facade->IsOnlineRegisterEnabled(ticket));
        QVERIFY(facade->GetOnlineRegisterPatient(ticket, "19880817-T152").contains("Sjö, Elsa"));
        QCOMPARE(facade->GetOnlineRegisterPatient(ticket, "19880817T999"), "");
    }

    void onlySoundPatientsAreSaved_data()
    {
        QTest::addColumn<QVariantMap>("changes");
        QTest::addColumn<int>("error");
        QTest::addColumn<QString>("formerNumber");
        const auto date = [](int y, int m, int d) { return QVariant::fromValue(DateTime(QDate(y, m, d))); };
        const QString former = "19800214T044";
        QTest::newRow("phone") << QVariantMap{{"PhoneNumber", "1"}} << -1 << "";
        QTest::newRow("number") << QVariantMap{{"CodeNumber", "19800214T064"}} << -1 << former;
        QTest::newRow("month 13") << QVariantMap{{"CodeNumber", "19801314T044"}} << 79 << "";
        QTest::newRow("another patient's number") << QVariantMap{{"CodeNumber", "20130512-t011"}} << 79 << "";
        QTest::newRow("old number") << QVariantMap{{"CodeNumber", "G12345"}} << 79 << "";
        QTest::newRow("unknown type") << QVariantMap{{"CodeNumberType", "FEL"}} << 78 << "";
        QTest::newRow("no number") << QVariantMap{{"CodeNumberType", "B"}, {"CodeNumber", "xxxxxxxxxxxxxxxx"}} << -1 << former;
        QTest::newRow("neither number nor date") << QVariantMap{{"CodeNumberType", "B"}, {"BirthDate", {}}} << 23 << "";
        QTest::newRow("no name") << QVariantMap{{"Name", " "}} << 24 << "";
        QTest::newRow("too old") << QVariantMap{{"BirthDate", date(1752, 12, 31)}} << 81 << "";
    }
    void onlySoundPatientsAreSaved()
    {
        QFETCH(QVariantMap, changes);
        SampleClinic clinic;
        const Ticket ticket = clinic.Login("anna");
        const auto facade = CoEditPatient::CreateRemote("localhost");
        Recordset patient = facade->GetPatient(ticket, PatientID(514));
        patient.Edit();
        for (auto change = changes.begin(); change != changes.end(); ++change)
            change->isValid() ? patient.Set(change.key(), *change) : patient.Clear(change.key());
        patient.Post();
        QTEST(ErrorOf([&] { QCOMPARE(facade->SavePatient(ticket, patient), PatientID(514)); }), "error");
        QTEST(facade->GetCodeNumberHistory(ticket, PatientID(514)).Text("CodeNumber"), "formerNumber");
    }

    void theSecondToSaveAPatientIsTold()
    {
        SampleClinic clinic;
        const Ticket anna = clinic.Login("anna"), siv = clinic.Login("siv");
        const auto facade = CoEditPatient::CreateRemote("localhost");
        Recordset hers = facade->GetPatient(anna, PatientID(514)), his = facade->GetPatient(siv, PatientID(514));
        for (Recordset *rows : {&hers, &his}) {
            rows->Edit();
            rows->Set("Comment", rows == &hers ? "hers" : "his");
            rows->Post();
        }
        facade->SavePatient(anna, hers);
        try {
            facade->SavePatient(siv, his);
            QFAIL("saved over hers");
        } catch (const FacadeError &e) {
            QVERIFY(e.IsRowChanged());
        }
        QCOMPARE(facade->GetPatient(anna, PatientID(514)).Text("Comment"), "hers");
    }

    void aNewPatientIsFoundAtOnce()
    {
        SampleClinic clinic;
        const Ticket ticket = clinic.Login("siv");
        const auto facade = CoEditPatient::CreateRemote("localhost");
        Recordset patient = facade->GetPatient(ticket, PatientID());
        patient.Edit();
        patient.Set("Name", "Sjö, Elsa");
        patient.Set("CodeNumberType", "C");
        patient.Set("CodeNumber", "19880817T152");
        patient.Set("BirthDate", DateTime(QDate(1988, 8, 17)));
        patient.Set("FDUserID", 0);             // none
        patient.Post();
        const PatientID id = facade->SavePatient(ticket, patient);
        QVERIFY(id.value >= 10000);
        QCOMPARE(facade->FindPatientID(ticket, "19880817-T152").Get<PatientID>("PatientID"), id);
        QVERIFY(facade->GetPatient(ticket, id).IsNull("FDUserID"));
        QCOMPARE(facade->GetPatientSummary(ticket, id).Text("Name"), "Sjö, Elsa");          // without any address
    }

    void oneActiveAddressOneMainEmployer()
    {
        SampleClinic clinic;
        const Ticket ticket = clinic.Login("anna");
        const auto facade = CoEditPatient::CreateRemote("localhost");
        const auto second = [&](Recordset rows, const char *flag, const char *more, int value) {
            rows.Append();
            rows.Set("PatientID", rows.ValueAt(0, rows.Field(u"PatientID")));
            rows.Set(flag, true);
            rows.Set(more, value);
            rows.Post();
            return rows;
        };
        const PatientID karl(516), janis(517);
        QCOMPARE(ErrorOf([&] { facade->SavePatientAddresses(ticket, second(facade->GetPatientAddresses(ticket, karl), "Active", "AddressType", 1)); }), 188);
        QCOMPARE(ErrorOf([&] { facade->SavePatientAddresses(ticket, second(facade->GetPatientAddresses(ticket, karl), "Domiciled", "AddressType", 1)); }), 189);
        QCOMPARE(ErrorOf([&] { facade->SaveEmployers(ticket, second(facade->GetEmployers(ticket, janis), "MainEmployer", "EmployerID", 1)); }), 190);
        // The former one gives way in the same save, whatever the order of the rows.
        Recordset addresses = second(facade->GetPatientAddresses(ticket, karl), "Active", "AddressType", 1);
        addresses.Locate("PatientAddressID", 5);
        addresses.Set("Active", false);
        addresses.Post();
        facade->SavePatientAddresses(ticket, addresses);
        QCOMPARE(facade->GetPatientAddresses(ticket, karl).RecordCount(), 3);
        QCOMPARE(facade->GetPatientSummary(ticket, karl).Int("AddressType"), 1);
        Recordset both = facade->GetPatientSummaries(ticket, {PatientID(4711), karl});
        QVERIFY(both.Locate("PatientID", karl.value) && both.Int("AddressType") == 1 && both.Locate("PatientID", 4711));
    }

    void rowsOfAnotherPatientStayHis()
    {
        SampleClinic clinic;
        const Ticket ticket = clinic.Login("anna");
        const auto facade = CoEditPatient::CreateRemote("localhost");
        Recordset relatives = facade->GetRelatives(ticket, PatientID(512));
        relatives.Set("PatientID", 4711);
        relatives.Set("Name", "Ek, Jon");
        relatives.Post();
        QCOMPARE(ErrorOf([&] { facade->SaveRelatives(ticket, relatives); }), 1);
        QCOMPARE(facade->GetRelatives(ticket, PatientID(512)).RecordCount(), 3);
        relatives.Next();
        relatives.Set("Name", "Ek, Jon");
        relatives.Post();
        QCOMPARE(ErrorOf([&] { facade->SaveRelatives(ticket, relatives); }), 22);
    }

    void codesAndPhotosComeAndGo()
    {
        SampleClinic clinic;
        const Ticket ticket = clinic.Login("anna");
        const auto facade = CoEditPatient::CreateRemote("localhost");
        const PatientID lisa(512), per(4711);
        Recordset codes = facade->GetPatientCodes(ticket, per);
        QCOMPARE(codes.Text("Code"), "K4711-1");
        codes.Set("Code", " 7");
        codes.Post();
        facade->SavePatientCodes(ticket, codes);
        QCOMPARE(facade->GetPatientCodes(ticket, per).Text("Code"), " 7");
        codes = facade->GetPatientCodes(ticket, per);
        codes.Delete();
        facade->SavePatientCodes(ticket, codes);
        QVERIFY(facade->GetPatientCodes(ticket, per).IsEmpty());

        const QByteArray picture = facade->GetPatientPhoto(ticket, per).Bytes("Photo");
        QVERIFY(!QImage::fromData(picture).isNull());
        Recordset photo = facade->GetPatientPhoto(ticket, lisa);
        QCOMPARE(photo.RecordCount(), 1);
        for (const QByteArray &wanted : {picture, QByteArray()}) {
            photo.Set("Photo", QVariant(wanted));
            photo.Post();
            facade->SavePatientPhoto(ticket, photo);
            QCOMPARE(facade->GetPatient(ticket, lisa).Bytes("Photo"), wanted);
        }
    }

    void whatWasChangedOfAPatientIsStoredTogetherOrNotAtAll()
    {
        SampleClinic clinic;
        const Ticket anna = clinic.Login("anna"), siv = clinic.Login("siv");
        const auto facade = CoEditPatient::CreateRemote("localhost");
        const PatientID lisa(512), karl(516);
        const auto renamed = [](Recordset rows, const char *name) {
            rows.Set("Name", name);
            rows.Post();
            return rows;
        };
        const Recordset seen = facade->GetRelatives(anna, lisa);
        IEditPatient::Changes changes{.patient = renamed(facade->GetPatient(anna, lisa), "Ek, Elisabet")};
        changes.relatives = {renamed(seen.Clone(), "Ek, Jon"), seen.Save()};
        facade->SaveRelatives(siv, renamed(facade->GetRelatives(siv, lisa), "Ek, Johannes"));
        QVERIFY_THROWS_EXCEPTION(FacadeError, facade->SavePatientChanges(anna, lisa, changes));
        QCOMPARE(facade->GetPatient(anna, lisa).Text("Name"), "Ek, Lisa");
        changes.relatives.seen = facade->GetRelatives(anna, lisa).Save();
        QCOMPARE(facade->SavePatientChanges(anna, lisa, changes), lisa);
        QCOMPARE(facade->GetPatient(anna, lisa).Text("Name"), "Ek, Elisabet");

        IEditPatient::Changes more{.patient = facade->GetPatient(anna, PatientID()), .codes = facade->GetPatientCodes(anna, PatientID())};
        more.patient.Set("CodeNumberType", "B");
        more.patient.Set("BirthDate", DateTime(QDate(1988, 8, 17)));
        more.patient = renamed(more.patient, "Sjö, Elsa");
        more.codes.Set("TermID", facade->GetCodeTerms(anna).Int("TermID"));
        more.codes.Set("Code", "K1");
        more.codes.Post();
        more.relatives.rows = renamed(facade->GetRelatives(anna, PatientID()), "Sjö, Ulf");
        more.photo = "picture";
        more.master = lisa;
        const PatientID elsa = facade->SavePatientChanges(anna, {}, more);
        QCOMPARE(facade->GetRelatives(anna, elsa).Text("Name") + facade->GetPatientCodes(anna, elsa).Text("Code"), "Sjö, UlfK1");
        QCOMPARE(facade->GetPatient(anna, elsa).Bytes("Photo"), "picture");
        QCOMPARE(Ids(facade->GetDoubleRegistered(anna, lisa)), QString::number(elsa.value));
        QCOMPARE(ErrorOf([&] { facade->SavePatientChanges(anna, karl, {.patient = renamed(facade->GetPatient(anna, lisa), "Persson, Karl")}); }),
                 erMultiplePatients);
    }

    void doubleRegistrationsHaveOneMaster()
    {
        SampleClinic clinic;
        const Ticket ticket = clinic.Login("anna");
        const auto facade = CoEditPatient::CreateRemote("localhost");
        const PatientID karl(516), karlsDouble(519), olle(518), lisa(512);
        const auto set = [&](PatientID master, PatientID patient) { return ErrorOf([&] { facade->SetDoubleRegistration(ticket, master, patient); }); };
        QCOMPARE(set(karlsDouble, olle), 83);          // who is a double himself
        QCOMPARE(set(olle, karl), 84);          // Karl has one
        QCOMPARE(set(olle, olle), 83);
        QCOMPARE(set(lisa, karlsDouble), -1);          // the new master replaces the former
        QCOMPARE(facade->GetDoubleRegistration(ticket, karlsDouble).Get<PatientID>("PatientID"), lisa);
        QVERIFY(facade->GetDoubleRegistered(ticket, karl).IsEmpty());
        facade->RemoveDoubleRegistration(ticket, karlsDouble);
        QVERIFY(!facade->GetPatient(ticket, karlsDouble).Bool("DoubleReg"));
    }

    void notesOfOnePersonArePrivateInAllRegistrations()
    {
        SampleClinic clinic;
        const Ticket ticket = clinic.Login("anna");
        const auto facade = CoEditPatient::CreateRemote("localhost");
        const PatientID karl(516), karlsDouble(519);
        const auto isPrivate = [&](PatientID patient) { return facade->GetPatient(ticket, patient).Bool("Private"); };
        const auto save = [&](PatientID patient, const char *field, const QVariant &value) {
            Recordset row = facade->GetPatient(ticket, patient);
            row.Set(field, value);
            facade->SavePatient(ticket, row);
        };
        clinic.Run("UPDATE Patient SET Private = 1 WHERE PatientID = 519");         // before they were linked
        QVERIFY(isPrivate(karl));
        save(karl, "Comment", "Sover gott");
        QVERIFY(isPrivate(karlsDouble));
        save(karl, "Private", false);
        QVERIFY(!isPrivate(karl) && !isPrivate(karlsDouble));
        save(karlsDouble, "Private", true);
        facade->RemoveDoubleRegistration(ticket, karlsDouble);
        QVERIFY(isPrivate(karl) && isPrivate(karlsDouble));
    }

    void aDeathIsCorrectedAndTakenBackInAnyRegistration()
    {
        SampleClinic clinic;
        const Ticket ticket = clinic.Login("anna");
        const auto facade = CoEditPatient::CreateRemote("localhost");
        const PatientID karl(516), karlsDouble(519);
        const DateTime first(QDate(2024, 6, 1)), second(QDate(2024, 6, 2));
        const auto save = [&](PatientID patient, bool isDead, DateTime day) {
            Recordset row = facade->GetPatient(ticket, patient);
            row.Set("Deceased", isDead);
            row.Set("DeceasedDate", day);
            row.Post();
            facade->SavePatient(ticket, row);
        };
        const auto shown = [&] {
            QStringList days;
            for (const PatientID patient : {karl, karlsDouble})
                days << (facade->GetPatient(ticket, patient).Bool("Deceased") ? facade->GetPatient(ticket, patient).Date("DeceasedDate").ToQDate().toString("d") : "-");
            return days.join(' ');
        };
        save(karlsDouble, true, first);
        QCOMPARE(shown(), "1 1");
        save(karl, true, second);
        QCOMPARE(shown(), "2 2");
        save(karl, false, EmptyDate);
        QCOMPARE(shown(), "- -");
        facade->RemoveDoubleRegistration(ticket, karlsDouble);
        QCOMPARE(shown(), "- -");
        save(karlsDouble, true, first);                // they are two men after all
        QCOMPARE(shown(), "- 1");
    }

    void recentPatientsAreThoseOfTheUnit()
    {
        SampleClinic clinic;
        const Ticket ticket = clinic.Login("anna");
        const auto facade = CoGetPatient::CreateRemote("localhost");
        facade->AddRecentPatient(ticket, PatientID(512), UnitID(3));
        const Recordset recent = facade->GetRecentPatients(ticket, 3, UnitID(3));
        QCOMPARE(Ids(recent), "512 4711 514");
        QCOMPARE(recent.Date("Created"), Now());
        QCOMPARE(ErrorOf([&] { facade->GetRecentPatients(ticket, 3, UnitID(4)); }), 121);
    }
};

TEST_CLASS(TestPatients)
#include "patients.moc"
