#include "core/facade/address.h"
#include "tests/support/clinic/sampleclinic.h"
#include "tests/support/run/run.h"

class TestAddressBook : public QObject {
    Q_OBJECT

    static Recordset Changed(Recordset rows, const char *field, const QVariant &value)
    {
        rows.Edit();
        value.isValid() ? rows.Set(field, value) : rows.Clear(field);
        rows.Post();
        return rows;
    }

private slots:
    void theElectronicIdentityIsUniqueAndGuarded()
    {
        SampleClinic clinic;
        const Ticket anna = clinic.Login("anna"), nils = clinic.Login("nils");
        const auto book = CoAddress::CreateRemote("localhost");
        const auto save = [&](const Ticket &ticket, int id, const char *field, const QVariant &value) {
            return ErrorOf([&] { book->SaveAddress(ticket, Changed(book->GetAddress(ticket, AddressID(id)), field, value)); });
        };
        QCOMPARE(save(anna, 2, "EID", "ZRK-1"), 88);
        QCOMPARE(save(anna, 2, "EID", "NEW"), 197);
        QCOMPARE(save(anna, 2, "EID", {}), 197);
        QCOMPARE(save(anna, 7, "UserCodeSysID", 802), 197);
        QCOMPARE(save(anna, 2, "EID", "ZRK-2"), -1);            // written again, not changed
        QCOMPARE(save(anna, 4, "EID", "ZRK-4"), -1);            // had none yet
        QCOMPARE(save(nils, 2, "EID", "NEW"), -1);
        QCOMPARE(save(nils, 3, "EID", {}), -1);
        QCOMPARE(save(nils, 21, "EID", {}), -1);                // any number of addresses has none
        QCOMPARE(book->GetAddressByEID(anna, "NEW").Get<AddressID>("AddressID"), AddressID(2));
        QVERIFY(book->GetAddressByEID(anna, "").IsEmpty());
    }

    void deletedAddressesStayWhereRecordsNameThem()
    {
        SampleClinic clinic;
        const Ticket nils = clinic.Login("nils");
        const auto book = CoAddress::CreateRemote("localhost");
        clinic.Run("INSERT INTO Address (AddressID, Name, Active) VALUES (99, 'Ny klinik', 1)");
        clinic.Run("INSERT INTO AddressPerson (PersonID, AddressID, Name, Active) VALUES (99, 99, 'Ny kollega', 1)");
        clinic.Run("INSERT INTO AddressGroupMember (AddrGrpID, AddressID) VALUES (2, 99)");
        for (const int id : {99, 21}) {         // a neighbour clinic with a person; a patient's employer
            Recordset address = book->GetAddress(nils, AddressID(id));
            address.Delete();
            book->SaveAddress(nils, address);
        }
        QVERIFY(book->GetAddress(nils, AddressID(99)).IsEmpty());
        QVERIFY(book->GetPerson(nils, 99).IsEmpty());
        QVERIFY(!book->GetAddress(nils, AddressID(21)).Bool("Active"));
        QCOMPARE(book->GetAddressList(nils, 0, false).RecordCount() + 1, book->GetAddressList(nils, 0, true).RecordCount());
    }

    void groupsBelongToSomebody_data()
    {
        QTest::addColumn<QString>("user");
        QTest::addColumn<int>("systemGroup");
        QTest::addColumn<int>("unitGroup");
        QTest::addColumn<int>("othersGroup");
        QTest::newRow("user") << "bo" << 71 << 73 << 74;
        QTest::newRow("unit administrator") << "nils" << 71 << -1 << 74;
        QTest::newRow("system administrator") << "admin" << -1 << -1 << 74;
    }
    void groupsBelongToSomebody()
    {
        QFETCH(QString, user);
        SampleClinic clinic;
        const auto book = CoAddress::CreateRemote("localhost");
        const auto group = [&](const Ticket &ticket, int unit, int owner) {
            Recordset rows = Changed(book->GetGroups(ticket), "GroupName", "New");
            rows.Set("UnitID", unit);
            rows.Set("UserID", owner);
            rows.Post();
            return book->SaveGroup(ticket, rows);
        };
        const int annas = group(clinic.Login("anna"), 0, 12);
        const Ticket ticket = clinic.Login(user);
        const auto add = [&](int id) { return ErrorOf([&] { book->AddAddressToGroup(ticket, id, AddressID(2)); }); };
        QTEST(add(1), "systemGroup");
        QTEST(add(2), "unitGroup");
        QTEST(add(annas), "othersGroup");
        QCOMPARE(ErrorOf([&] { book->GetGroupAddresses(ticket, annas, true); }), 49);
        QCOMPARE(ErrorOf([&] { group(ticket, 3, 12); }), 70);
        QCOMPARE(ErrorOf([&] { group(ticket, 4, 0); }), 73);
        QCOMPARE(ErrorOf([&] { group(ticket, 0, 12); }), 72);
        QCOMPARE(ErrorOf([&] { book->SaveGroup(ticket, Changed(book->GetGroup(clinic.Login("anna"), annas), "GroupName", "Mine")); }), 72);
    }

    void aGroupWithAddressesStays()
    {
        SampleClinic clinic;
        const Ticket nils = clinic.Login("nils");
        const auto book = CoAddress::CreateRemote("localhost");
        Recordset group = book->GetUnitGroups(nils, UnitID(3));
        group.Delete();
        QCOMPARE(ErrorOf([&] { book->SaveGroup(nils, group); }), 1);
        for (const int address : {1, 5, 6, 6})
            book->RemoveAddressFromGroup(nils, 2, AddressID(address));
        QCOMPARE(ErrorOf([&] { book->SaveGroup(nils, group); }), -1);
        QVERIFY(book->GetUnitGroups(nils, UnitID(3)).IsEmpty());
    }

    void usersAddWhatAMessageBringsAndTakeNothingAway()
    {
        SampleClinic clinic;
        const Ticket anna = clinic.Login("anna"), nils = clinic.Login("nils");
        const auto book = CoAddress::CreateRemote("localhost");
        Recordset types = book->GetAddressMessageTypes(anna, AddressID(2));
        types.Append();
        types.Set("AddressID", 2);
        types.Set("MsgType", "ZRKDocument");
        types.Post();
        book->SaveAddressMessageTypes(anna, types);
        types = book->GetAddressMessageTypes(anna, AddressID(2));
        QCOMPARE(types.RecordCount(), 2);
        types.Delete();
        QCOMPARE(ErrorOf([&] { book->SaveAddressMessageTypes(anna, types); }), 197);
        QCOMPARE(ErrorOf([&] { book->SaveAddressMessageTypes(nils, types); }), -1);
        QCOMPARE(ErrorOf([&] { book->AddAddressUsage(anna, AddressID(2), 5, true); }), 197);
        book->AddAddressUsage(nils, AddressID(2), 5, true);
        book->RemoveAddressUsage(nils, AddressID(2), 0);
        QCOMPARE(book->GetAddressUsages(anna, AddressID(2)).Int("AddressUsageID"), 5);
    }

    void similarAddressesAreNoticed_data()
    {
        QTest::addColumn<QStringList>("typed");         // name, two lines, phone
        QTest::addColumn<int>("found");
        QTest::newRow("name") << QStringList{" north  LAB", "", "", ""} << 2;
        QTest::newRow("phone") << QStringList{"New", "", "", "08-465 004 73"} << 3;
        QTest::newRow("lines") << QStringList{"New", "Norra vägen 20", "", ""} << 2;
        QTest::newRow("nothing typed") << QStringList{"New", "", "", ""} << 0;
    }
    void similarAddressesAreNoticed()
    {
        QFETCH(QStringList, typed);
        SampleClinic clinic;
        const Recordset found = CoAddress::CreateRemote("localhost")->FindSimilarAddresses(clinic.Login("anna"), typed[0], typed[1], typed[2], typed[3]);
        QTEST(found.Int("AddressID"), "found");
        QVERIFY(found.RecordCount() < 2);
    }
};

TEST_CLASS(TestAddressBook)
#include "addressbook.moc"
