#include "modules/planner/waiting/waitingview.h"
#include "modules/planner/data/plannercalls.h"
#include "modules/planner/patient/bookingrows.h"
#include "modules/planner/waiting/waitingplace.h"

TfrmPlannerWaitingView::TfrmPlannerWaitingView(QWidget *parent) : OfModule(parent, tr("View place on waitinglist"), editPlaceCommand)
{
    helpContext = 116014;
    SetCanPrint(true);
    AddTool("btnBook", tr("&Book"), "planner", [this] { ExecuteCommand(BookPlaceCommand(*GetParty(), key.Text())); });
    AddTool("btnCall", tr("&Call"), "mail", [this] { Call(); });
    VersionInfo->SetFieldNames("TmWItemVersion", "CreatedBy", "Created");
    OfferVersions([this] { return Ask(&ITmWaitList::GetWaitingItemVersions, key.Text()); });
}

Recordset TfrmPlannerWaitingView::ShowRow(int version)
{
    return shown_ = IsPlannerID(key.Text()) ? Module().ShowWaitingItemPreview(*PreView, key.Text(), true, version) : Recordset();
}

void TfrmPlannerWaitingView::UpdateButtons()
{
    OfModule::UpdateButtons();
    const bool editable = !shown_.IsEmpty() && VersionInfo->CanEdit();
    Tool("btnBook")->setEnabled(editable);
    Tool("btnCall")->setEnabled(editable && shown_.IsNull("Called"));
    SetCanCopyLink(editable);
}

void TfrmPlannerWaitingView::Call()
{
    const bool called = CallPlace(Module(), key.Text(), shown_.Int("TmWItemVersion"));
    ShowVersion(-1);
    if (called)
        Events().PostString(PlaceNotice(false, shown_.Text("TmWaitListID"), key.Text()));
}

void TfrmPlannerWaitingView::Print()
{
    PrintPlace(Module(), key.Text());
}

void TfrmPlannerWaitingView::GetDataRowLinks(TZVDataRowLinkList &links)
{
    if (shown_.IsEmpty())
        return;
    links.subject = shown_.Text("Description");
    if (const TermID category = shown_.Get<TermID>("CategoryID"))
        links.description = PlaceLinkText(category, shown_.Date("BookBefore"));
    TZVplannerData::GetAppointmentLinks(key.Text(), links, true);
}

#include "moc_waitingview.cpp"
