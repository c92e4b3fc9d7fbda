#include "core/facade/intsrv.h"
#include "tests/support/clinic/sampleclinic.h"
#include "tests/support/run/run.h"

class TestIntSrv : public QObject {
    Q_OBJECT

private slots:
    void whatTemplatesAreFilledWith()
    {
        SampleClinic clinic;
        const auto facade = CoIntSrv::CreateRemote("localhost");
        const Ticket anna = clinic.Login("anna");
        QCOMPARE(facade->GetExtModule(anna, 2).Text("ClassID"), "{A2252C08-AE4D-4482-9552-67EAC8C69E75}");
        QVERIFY(facade->GetExtModule(anna, 99).IsEmpty());
        QCOMPARE(facade->GetPatient(anna, PatientID(4712)).Text("MartialStatus"), "Gift");
        QCOMPARE(facade->GetPatientActiveAddress(anna, PatientID(4712)).Text("City"), "Västerby");
        clinic.Run("UPDATE PatientAddress SET Active = 0 WHERE PatientID = 4712");
        const Recordset none = facade->GetPatientActiveAddress(anna, PatientID(4712));
        QVERIFY(none.RecordCount() == 1 && none.Text("City").isEmpty());
        QCOMPARE(ErrorOf([&] { facade->GetExtModule(Ticket("x"), 2); }), 12);
    }

    void sendsMessagesInTheUsersOwnName()
    {
        SampleClinic clinic;
        const auto facade = CoIntSrv::CreateRemote("localhost");
        const Ticket anna = clinic.Login("anna");
        const QString body = "<Body>\n <ZRKDocument/>\n</Body>";
        const int id = facade->SendMessage(anna, body, AddressID(1), UnitID(3), UserID(12));
        QVERIFY(clinic.Value("SELECT Msg FROM MessageOut WHERE MsgOutID = ?", {id}).toString().contains("<ZRKDocument"));
        QCOMPARE(ErrorOf([&] { facade->SendMessage(anna, body, AddressID(4), UnitID(3), UserID(12)); }), 153);
        QCOMPARE(ErrorOf([&] { facade->SendMessage(anna, body, AddressID(1), UnitID(3), UserID(13)); }), 49);
        QCOMPARE(ErrorOf([&] { facade->SendMessage(anna, "<ZRKDocument/>", AddressID(1), UnitID(3), UserID(12)); }), 163);
    }
};

TEST_CLASS(TestIntSrv)
#include "intsrv.moc"
