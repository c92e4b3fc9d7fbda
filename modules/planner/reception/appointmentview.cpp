#include "modules/planner/reception/appointmentview.h"
#include "modules/planner/data/plannercalls.h"
#include "modules/planner/data/plannersource.h"
#include "modules/planner/patient/bookingrows.h"

TfrmPlannerAppointmentView::TfrmPlannerAppointmentView(QWidget *parent) : OfModule(parent, tr("View appointment"), viewAppointmentCommand)
{
    helpContext = 116013;
    SetCanPrint(true);
    SetCanRefresh(true);
    SetCanCopyLink(true);
    SetMessageFlags(hfAnyParty);
    AddTool("btnPrintAppointmentCard", tr("Appointment card"), "print", [this] { Module().PrintAppointmentCard(key.Text()); });
    VersionInfo->SetFieldNames("TmItemVersion", "CreatedBy", "Created");
    OfferVersions([this] { return Ask(&ITmClient::GetAppointmentVersions, key.Text()); });
    Events().SetOnReceiveString([this](TModuleID, const QString &text) {
        if (text.contains("Update;APPOINTMENT_GUID") && text.contains(key.Text(), Qt::CaseInsensitive))
            Refresh();
    });
}

Recordset TfrmPlannerAppointmentView::ShowRow(int version)
{
    version_ = version;
    return IsPlannerID(key.Text()) ? Module().ShowAppointmentPreview(*PreView, key.Text(), pmMarkShown, version) : Recordset();
}

void TfrmPlannerAppointmentView::GetDataRowLinks(TZVDataRowLinkList &links)
{
    if (const TSPPlanItem *const item = TZVplannerData::GetPlannerSource()->FindItemByID(key.Text())) {
        links.subject = item->title;
        links.description = item->details;
    }
    TZVplannerData::GetAppointmentLinks(key.Text(), links);
}

#include "moc_appointmentview.cpp"
