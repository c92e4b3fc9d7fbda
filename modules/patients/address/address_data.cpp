#include "modules/patients/address/address_data.h"
#include "controls/navigator.h"
#include "controls/richtext/richpreview.h"
#include "controls/sethead.h"
#include "controls/style.h"
#include "core/facade/address.h"
#include "core/session/framedata.h"
#include "modules/patients/address/address_overview.h"
#include "modules/patients/address/address_settings.h"
#include "shell/printing/reportmanager.h"

TZVAddressData::TZVAddressData(QObject *container) : TZVdaModule(container, module)
{
    SetCaption(tr("Addresses"));
    SetImage(Icon("address"));
    newAction_ = AddAction("act0BNewAddress", "catNew", tr("Address"), tr("New address"), Icon("address", "newoverlay"), [this] { OpenFrame(mcNew, vsNew); });
    viewAction_ = AddAction("act0BViewAddress", "catOverView", tr("Addresses"), tr("Addresses overview"), Icon("address"), [this] { OpenFrame(mcOverView); });
    MainMenu->mnuCreate->addAction(newAction_);
    MainMenu->mnuVisa->addAction(viewAction_);
}

QWidget *TZVAddressData::CreateFrame(QWidget *parent, const TZVOpenModuleCommand &command, QObject *)
{
    switch (command.GetFrameKind()) {
    case mcSettings: return new TZVAddressSettingsFrame(parent);
    case mcOverView: return new TfrmAddressOverview(parent);
    case mcNew: case mcEdit: case mcView: return new TfrmAddressEdit(parent);
    case mcPreView: {
        auto preview = std::make_unique<TfrmPreViewRich>(parent);
        FillAddressPreview(*preview, AddressID(command.param.GetDataRowID().value));
        return preview.release();
    }
    default: return nullptr;
    }
}

void TZVAddressData::AddNavigatorNode(TZVCustomTreeNavigator &navigator)
{
    navigator.AddModuleItem(ngAdministration, GetModuleID(), newAction_, 0, viewAction_);
}

void TZVAddressData::FillAddressPreview(TfrmPreViewRich &preview, AddressID address, int person) const
{
    if (!address)
        return;
    const WaitCursor wait;
    const auto book = CoAddress::CreateRemote(FrameData()->host);
    const Recordset row = book->GetAddress(FrameData()->ticket, address);
    const auto lines = [](const Recordset &from, const QStringList &fields) {
        QStringList texts;
        for (const QString &field : fields)
            if (const QString text = from.Text(field); !text.trimmed().isEmpty())
                texts << text;
        return '\n' + texts.join('\n');
    };
    preview.BeginUpdate();
    preview.ClearPreview();
    SetHead(*preview.Head, GetImage(), {GetCaption(), row.Text("Name"), {}});
    preview.SetTextRow(0, tr("Address:"), QStringList{row.Text("Address1"), row.Text("Address2"), row.Text("ZipCode") + "   " + row.Text("City")}.join('\n')
                                              + lines(row, {"PhoneNumber", "FaxNumber", "Email", "HomePage"}));
    if (person >= 0) {
        const Recordset contact = book->GetPerson(FrameData()->ticket, person);
        preview.SetTextRow(1, tr("Person:"),
                           contact.Text("Name") + ",  " + contact.Text("Title") + lines(contact,
                                                                                        {"PhoneNumber", "MobilePhone", "Email", "Pager"}));
    }
    preview.EndUpdate();
}

bool TZVAddressData::PrintAddressCard(AddressID address, int person) const
{
    const auto book = CoAddress::CreateRemote(FrameData()->host);
    const Recordset row = book->GetAddress(FrameData()->ticket, address);
    const Recordset contact = person > 0 ? book->GetPerson(FrameData()->ticket, person) : book->GetPersons(FrameData()->ticket);
    TZVReportManager manager(GetParty(), "Address_Card1");
    manager.SetAddressID(address);
    manager.AddMainDataSet("Address", row);
    manager.AddRelaDataset("Person", contact);
    manager.SetMasterFields("AddressID");
    return manager.Execute();
}

#include "moc_address_data.cpp"
