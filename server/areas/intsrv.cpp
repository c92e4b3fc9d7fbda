#include "core/facade/intsrv.h"
#include "core/facade/report.h"
#include "formats/messages/zrkmessage.h"
#include "server/msgout.h"

namespace {
constexpr Table tables[] = {
    {"ExtModule",
     {Key(Int("ExtModuleID")), Text("Name", 50), Guid("ClassID"), Memo("Template"), Bool("Casebook"), Bool("Mywork"), Bool("Minimodule"), Bool("SendTo")}},
    {"ExtModuleUnit", {Key(Ref(Int("ExtModuleID"), "ExtModule")), Key(Ref(Int("UnitID"), "Unit"))}},        // a module without a row: all units
};

// Templates can tell what every printout can tell.
class IntSrvServer : public IIntSrv {
public:
    IntSrvServer(Store &store, std::shared_ptr<IReport> printouts) : store(store), printouts_(std::move(printouts)) {}

    Recordset GetExtModule(const Ticket &ticket, int extModule) override
    {
        Call call(store, ticket, 0);
        return store.Read("SELECT ClassID, Template FROM ExtModule WHERE ExtModuleID = ?", {extModule});
    }
    Recordset GetPatient(const Ticket &ticket, PatientID patient) override { return printouts_->GetPatient(ticket, patient); }
    Recordset GetUnit(const Ticket &ticket, UnitID unit) override { return printouts_->GetUnit(ticket, unit); }
    Recordset GetUser(const Ticket &ticket, AnyUserID user) override { return printouts_->GetUser(ticket, user); }
    Recordset GetPatientCodeTerms(const Ticket &ticket) override { return printouts_->GetPatientCodeTerms(ticket); }
    Recordset GetPatientCodes(const Ticket &ticket, PatientID patient) override { return printouts_->GetPatientCodes(ticket, patient); }
    Recordset GetUserCodeTerms(const Ticket &ticket) override { return printouts_->GetUserCodeTerms(ticket); }
    Recordset GetUserCodes(const Ticket &ticket, AnyUserID user) override { return printouts_->GetUserCodes(ticket, user); }
    Recordset GetPatientActiveAddress(const Ticket &ticket, PatientID patient) override
    {
        Recordset address = printouts_->GetPatientAddress(ticket, patient);
        if (address.IsEmpty())
            address.AddRow(QVariantList(address.FieldCount()));
        return address;
    }
    Recordset GetUnitCodeTerms(const Ticket &ticket) override { return printouts_->GetUnitCodeTerms(ticket); }
    Recordset GetUnitCodes(const Ticket &ticket, UnitID unit) override { return printouts_->GetUnitCodes(ticket, unit); }

    int SendMessage(const Ticket &ticket, const QString &body, AddressID address, UnitID unit, AnyUserID user) override
    {
        Call call(store, ticket, 0, Call::Write);
        const auto message = NewZRKMessage();
        const TXMLNode sent = LoadXMLText(body).DocumentElement();
        if (sent.NodeName() != "Body")
            throw ServerError(erMessageTypeNotFound);
        for (const TXMLNode &node : sent.ChildNodes())
            message.Body().ChildNodes().Append(node);
        if (call.User(user) != call.user)
            throw ServerError(erWrongUser);
        const int id = CreateMessage(call, {MessageBody(message.XML()), unit, address, user});
        call.Commit();
        return id;
    }

private:
    Store &store;
    const std::shared_ptr<IReport> printouts_;
};
}

void AddIntSrv(Server &server)
{
    server.Add(tables);
    CoIntSrv::Provide([&server](const QString &host) { return std::make_shared<IntSrvServer>(server.StoreOf(host), CoReport::CreateRemote(host)); });
}
