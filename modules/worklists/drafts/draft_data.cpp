#include "modules/worklists/drafts/draft_data.h"
#include "controls/layout.h"
#include "core/facade/attestation.h"
#include "core/session/ask.h"

TZVDraftData::TZVDraftData(QObject *container) : WorkListModule(container, module, {tr("Draft"), "draft", "act0BViewDraft", tr("Draft"), tr("Draft")}) {}

QWidget *TZVDraftData::CreateFrame(QWidget *parent, const TZVOpenModuleCommand &command, QObject *)
{
    switch (command.GetFrameKind()) {
    case mcMini: return new TfrmDraftMini(parent);
    case mcOverView: return new TfrmDraftOverView(parent);
    default: return nullptr;
    }
}

TfrmDraftOverView::TfrmDraftOverView(QWidget *parent)
    : WaitingRecordsFrame(parent, tr("Draft"), {.personCaption = tr("Owned by"), .person = &WaitingRecord::ownedBy,
                                                .headingForEachTime = true, .previewsPatients = true})
{
    using namespace ui;
    helpContext = 129001;
    SetMessageFlags(hfCaseBookRows);
    AddOpenTool();
    ShowSlidePanel(column(group(tr("Selection"), above(tr("Casebook type:"), cmbJournalSelect), above(tr("Patient:"), cmbPatientSelect)),
                          SortOrder(), stretch()));
}

void TfrmDraftOverView::Fill()
{
    auto drafts = FromRows<WaitingRecord>(Ask(&IDraft::GetDrafts, FrameData()->unitID));
    CountCaseBooks(drafts);
    Show(std::move(drafts));
}

void TfrmDraftOverView::Notify(int message, TModuleID sender, int value)
{
    TZVSlideFrame::Notify(message, sender, value);
    if ((message != amDataRowUpdated && message != amDataRowDeleted) || FindRow(DataRowID(value)))
        ReloadSoon();
}

TfrmDraftMini::TfrmDraftMini(QWidget *parent) : GridMini(parent, tr("Draft"))
{
    SetMessageFlags(hfCaseBookRows);
}

QList<MiniGroup> TfrmDraftMini::Load(int)
{
    const UnitID unit = FrameData()->unitID;
    const QString written = tr("Drafts written by me"), mine = tr("My draft records");
    const int captionWidth = std::max(fontMetrics().horizontalAdvance(written), fontMetrics().horizontalAdvance(mine)) + 20;
    return {{.widths = {captionWidth, 20},
             .rows = {{written, Ask(&IDraft::GetWrittenDraftCount, unit, FrameData()->user.userDataID).Text("DraftCount")},
                      {mine, Ask(&IDraft::GetMyDraftCount, unit).Text("DraftCount")}}}};
}

#include "moc_draft_data.cpp"
