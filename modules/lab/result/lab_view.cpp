#include "modules/lab/result/lab_view.h"
#include "controls/pickpage.h"
#include "controls/recordheader.h"
#include "controls/richtext/richpreview.h"
#include "core/base/dates.h"
#include "core/facade/errors.h"
#include "frames/rowcommand.h"
#include "modules/lab/order/order_overview.h"
#include "modules/lab/result/result_view.h"
#include "modules/record/privacy.h"

TfrmLabView::TfrmLabView(QWidget *parent) : OfModule(parent), cxTLViews(new TZVTreeList), frmNotatInfo1(new TfrmNotatInfo), shown_(ui::areas())
{
    setWindowTitle(tr("View lab"));
    helpContext = 4004;
    SetCanPrint(true);
    SetWorkSpace(ui::toolBar({}), ui::ForPicking(ui::page(shown_, ui::stretch())));
    frmNotatInfo1->setObjectName("frmNotatInfo1");
    layout()->addWidget(frmNotatInfo1);
    AddTool("btnClose", tr("Close"), "close", [this] { CloseFrame(); });
    ToolBar()->addSeparator();
    AddTool(ttSign, [this] { Sign(); });
    AddTool(ttEdit, [this] { Edit({}); });
    OfferResultModes(ToolBar(), AddTool("btnEditResult", tr("Ed&it"), "edit", [] {}, ttEdit), "mitSimple", "mitFull",
                     [this](const QString &mode) { Edit(mode); });
    OfferResultModes(ToolBar(), AddTool("btnNewResult", tr("&New result"), "labresult", [] {}, ttNew), "mitNewSimple", "mitNewFull",
                     [this](const QString &mode) { NewResult(mode); });
    AddTool("btnLinc", tr("&Link to order..."), "link", [this] { Link(); }, ttEdit);
    AddTool("btnRemove", tr("&Remove from tracking"), "tracking", [this] { RemoveFromWatch(); }, ttEdit);
    AddTool("btnTimeSerie", tr("Timeserie"), "timeseries", [this] { OpenTimeSerie(*this, AnalysisNamesXml(FocusedID())); })->setVisible(false);

    cxTLViews->setObjectName("cxTLViews");
    cxTLViews->AddColumn({}, 120).SetAutoWidth(true);
    cxTLViews->SubTreeList->setHeaderHidden(true);
    ShowSlidePanel(ui::areas(cxTLViews));
    ZVSlidePanel->SetCaption(tr("Order and results"));
    ZVSlidePanel->SetOpenWidth(200);
    ZVSlidePanel->SetPanelState(spFixed);
    setFocusProxy(cxTLViews);
    on(cxTLViews->SubTreeList, &TZVCustomcxTreeList::FocusedNodeChanged, this, [this] { ApplyFocused(); });
    frmNotatInfo1->SetOnVersionChange([this] {
        if (Focused())
            ShowEntry(cxTLViews->GetSelectedRow(), FocusedID(), !Focused()->result, frmNotatInfo1->GetVersion());
        ApplyFocused();
    });
}

void TfrmLabView::InitFrame()
{
    TZVSlideFrame::InitFrame();
    frmNotatInfo1->SetParty(GetParty());
    frmNotatInfo1->SetEditMode(false);
    Load();
}

// None when one of the two is deleted, or the order is not for this user to read.
DataRowID TfrmLabView::OrderOf(DataRowID id)
{
    if (!Ask(&ILab::IsLabResult, id))
        return id;
    const auto order = Ask(&ILab::GetResultOrder, id).Get<DataRowID>("OrderDataRowID");
    if (!order || Ask(&ILab::GetLabResultById, id)[0].Bool("Deleted"))
        return {};
    try {
        return Ask(&ILab::GetLabOrder, order)[0].Bool("Deleted") ? DataRowID() : order;
    } catch (const FacadeError &error) {
        if (error.Number() != erNoReadAccess)
            throw;
        return {};
    }
}

// What was there keeps its page, so whoever reads goes on, and the former version that the user has chosen.
void TfrmLabView::Load()
{
    {
        const Busy busy(this);
        const DataRowID order = OrderOf(dataRowID);
        cxTLViews->Clear();
        std::vector<Entry> before = std::exchange(entries_, {});
        const auto show = [&](DataRowID id, bool isOrder) {
            Entry &entry = entries_.emplace_back();
            cxTLViews->AddRow();
            int version = -1;
            if (const auto shown = std::ranges::find(before, id, &Entry::ID); shown != before.end()) {
                entry = std::move(*shown);
                before.erase(shown);
                if (entry.rows.Int("Version") < entry.rows.Int("LastVersion"))
                    version = entry.rows.Int("Version");
            }
            ShowEntry(int(entries_.size()) - 1, id, isOrder, version);
        };
        show(order ? order : dataRowID, bool(order));
        if (order && !entries_.front().rows.Bool("Deleted"))
            for (Recordset each = Ask(&ILab::GetOrderResults, order); !each.Eof(); each.Next())
                show(each.Get<DataRowID>("DataRowID"), false);
        const auto opened = std::ranges::find(entries_, dataRowID, &Entry::ID);
        cxTLViews->SetSelectedRow(int(opened - entries_.begin()));
    }
    ApplyFocused();
}

void TfrmLabView::ShowEntry(int place, DataRowID id, bool isOrder, int version)
{
    Entry &entry = entries_[place];
    const bool isNew = !entry.shown;
    if (isOrder) {
        const RecordRows rows = FromLabRows(Ask(&ILab::GetLabOrderVersion, id, version));
        Module().CheckPatient(rows);
        entry.rows = rows;
        if (isNew)
            entry.shown = std::make_unique<TfrmDataRowPreViewRich>();
        if (!rows.IsEmpty()) {
            auto &preview = static_cast<TfrmDataRowPreViewRich &>(*entry.shown);
            preview.BeginUpdate();
            preview.LoadDataRowInfo(rows);
            Module().LoadOrderPreview(LabOrder::Read(rows), preview, true);
            preview.SetImage(Icon("laborder"));
            preview.SetCaption(tr("View lab order"));
            preview.EndUpdate();
        }
    } else {
        if (isNew)
            entry.shown.reset(entry.result = new TViewResult(GetParty(), id, version));
        else
            entry.result->Show(id, version);
        Module().CheckPatient(entry.result->Head());        // that of his other registration is only printed here
        entry.rows = entry.result->Head();
    }
    if (isNew) {
        entry.shown->hide();
        shown_->addWidget(entry.shown.get());
    }
    cxTLViews->GetCell(0, place)->SetText(entry.rows.IsEmpty() ? QString() : isOrder ? tr("Order")
                                              : tr("Result") + " - " + DateToDisplayString(false, entry.rows.Date("DataDate")));
}

const TfrmLabView::Entry *TfrmLabView::Focused() const
{
    const int place = cxTLViews->GetSelectedRow();
    return place >= 0 && place < int(entries_.size()) && !entries_[place].rows.IsEmpty() ? &entries_[place] : nullptr;
}

void TfrmLabView::ApplyFocused()
{
    if (!IsIdle())
        return;
    const Entry *const focused = Focused();
    for (const Entry &entry : entries_)
        entry.shown->setVisible(&entry == focused);
    if (focused)
        frmNotatInfo1->LoadFromRecordset(focused->rows);
    const bool isResult = focused && focused->result, isOrder = focused && !isResult;
    Tool("btnSign")->setVisible(focused);
    for (const char *const tool : {"btnEdit", "btnNewResult"})
        Tool(tool)->setVisible(isOrder);
    for (const char *const tool : {"btnEditResult", "btnLinc"})
        Tool(tool)->setVisible(isResult);
    Tool("btnTimeSerie")->setVisible(isResult && HasTimeSerie());
    Tool("btnRemove")->setVisible(isOrder && focused->rows.Bool("ToBeWatched") && frmNotatInfo1->IsLatestVersion());
    UpdateToolBar();
}

void TfrmLabView::UpdateToolBar()
{
    GetParty()->UpdateNoteToolBar(ToolBar(), frmNotatInfo1, GetModuleID(), viewState, false);
    SetCanCopyLink(Focused() && frmNotatInfo1->IsLatestVersion());
}

void TfrmLabView::Notify(int message, TModuleID sender, int value)
{
    TZVSlideFrame::Notify(message, sender, value);
    if ((message == amDataRowUpdated || message == amDataRowSigned || message == amDataRowDeleted) && Focused() && IsIdle()) {
        dataRowID = FocusedID();
        ReadAgain(*this, [this] { Load(); });
    }
}

void TfrmLabView::Refresh()
{
    frmNotatInfo1->ForgetRead();
    entries_.clear();
    dataRowID = TZVModuleParamCommand(GetCommandParams()).GetDataRowID();       // another of its results may have been chosen since
    Load();
}

void TfrmLabView::UpdateRichView(TModuleID sender)
{
    TZVSlideFrame::UpdateRichView(sender);
    for (TRichView *const text : findChildren<TRichView *>())
        text->Format();
}

void TfrmLabView::Sign()
{
    const DataRowID id = FocusedID();
    frmNotatInfo1->Sign([&](int version) { Module().SignRow(id, version); });
    PostDataRowSigned(id);
    CloseFrame();
}

void TfrmLabView::Edit(const QString &parameters)
{
    ReplaceFrame(*this, OpenFrameText(miLab, mcEdit, vsEdit, FocusedID(), parameters));
}

void TfrmLabView::NewResult(const QString &parameters)
{
    TZVParamList all(parameters);
    all.SetValue("DataRowId", QString::number(FocusedID().value));
    ReplaceFrame(*this, OpenFrameText(miLab, mcNew, vsNew, DataRowID(-1), all.GetText()));
}

void TfrmLabView::Link()
{
    const DataRowID result = FocusedID();
    const QString question = tr("The result is already linked.") + "\r\n" + tr("Do You wish to continue?");
    if (Focused()->result->Result().orderID && MessageDlgCaption(tr("Link to order"), question, mtConfirmation, mbYes | mbNo, {}, mbNo) != mrYes)
        return;
    TZVOrderLinc dialog(this, Module());
    if (dialog.ShowModal() == mrOk && dialog.SelectedOrderID.value >= 0)
        Ask(&ILab::LinkResultToOrder, dialog.SelectedOrderID, result);
    dataRowID = result;
    PostDataRowUpdated(dialog.SelectedOrderID);
    Load();
}

void TfrmLabView::RemoveFromWatch()
{
    dataRowID = FocusedID();
    Ask(&ILab::RemoveFromWatch, dataRowID, Focused()->rows.Int("Version"), false);
    PostDataRowUpdated(dataRowID);
    Load();
}

void TfrmLabView::Print()
{
    const Entry *const entry = Focused();
    if (!entry)
        return;
    // Read again: the paper says when a colleague has changed it meanwhile, and the list may be loaded anew behind the print dialog.
    const DataRowID id = FocusedID();
    const int version = entry->rows.Int("Version");
    if (entry->result)
        TViewResult(GetParty(), id, version).Print(false);
    else
        Module().PrintLabOrder(FromLabRows(Ask(&ILab::GetLabOrderVersion, id, version)));
}

void TfrmLabView::GetDataRowLinks(TZVDataRowLinkList &links)
{
    TZVSlideFrame::GetDataRowLinks(links);
    *links.AddLink() = {frmNotatInfo1->GetCaseBookID(), frmNotatInfo1->GetDataRowID(), GetParty()->GetPatient().patientID, GetModuleID()};
}

#include "moc_lab_view.cpp"
