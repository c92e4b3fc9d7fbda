#include "modules/documents/document_view.h"
#include "controls/layout.h"
#include "controls/lists/treelist.h"
#include "controls/recordheader.h"
#include "controls/richtext/richpreview.h"
#include "controls/slidepanel.h"
#include "core/base/clinicforms.h"
#include "core/session/toolbuttons.h"
#include "frames/docwatch.h"
#include "framework/macrocommand.h"
#include "modules/documents/docframes.h"
#include "modules/documents/document_settings.h"
#include "modules/record/privacy.h"

namespace {
Recordset PrintRow(const DocumentRows &rows, TZVParty *party)
{
    const Document document = rows.Head();
    QStringList attachments;
    for (Recordset each = rows.attachments; !each.Eof(); each.Next())
        attachments << each.Text("AttachmentName");
    Recordset row = PrepareDocumentPrintDataSet();
    const ClinicForms forms;
    const std::pair<const char *, QVariant> values[] = {
        {"DocName", document.Title()}, {"Dir", AddressCaption(document.direction)}, {"comm", document.comment}, {"DocWatch", TrackingText(rows.tracking)},
        {"PName", rows.person.Text("Name").trimmed()}, {"PTitle", rows.person.Text("Title")}, {"AddressId", rows.address.Int("AddressID")},
        {"AddrName", rows.address.Text("Name")}, {"Address1", rows.address.Text("Address1")}, {"Address2", rows.address.Text("Address2")},
        {"ZipCode", rows.address.Text("ZipCode")}, {"City", rows.address.Text("City")}, {"Evaluated", EvaluationText(document.validated)},
        {"EvalPrio", document.IsEvaluated() && document.validated != "A" ? PriorityText(document.priority) : QString()},
        {"EvalComment", document.evaluationComment}, {"Confirmed", document.confirmed}, {"Answered", document.answered},
        {"ToBeEvaluated", document.toBeValidated}, {"ToBeConfirmed", document.toBeConfirmed}, {"ToBeAnswered", document.toBeAnswered},
        {"Attachments", attachments.join('\n')}, {"UnitID", rows.document.Value("UnitID")}};
    for (const auto &[name, value] : values)
        row.Set(name, value);
    row.Post();
    TZVReportManager(party).FillJournalFields(row, rows.document);
    return row;
}
}

TfrmDocumentView::TfrmDocumentView(QWidget *parent)
    : OfModule(parent), cxTLDoc(new TZVTreeList), scrWorkSpace(new DocWorkSpace), frmNotatInfo1(new TfrmNotatInfo), ZVSlidePanel1(new TZVSlidePanel),
      PopupNew(new QMenu(this))
{
    using namespace ui;
    setWindowTitle(tr("View document"));
    helpContext = 8004;
    SetCanPrint(true);
    const auto tool = [this](const char *name, const QString &caption, const char *icon, ToolTag tag, const std::function<void()> &execute) {
        QAction *const button = action(name, caption, icon);
        SetToolTag(button, tag);
        on(button, &QAction::triggered, this, execute);
        return button;
    };
    QAction *const sign = tool("btnSign", tr("Si&gn"), "sign", ttSign, [this] {
        const DataRowID id = Selected().id;
        frmNotatInfo1->Sign([&](int version) { Module().SignRow(id, version); });
        PostDataRowSigned(id);
        CloseFrame();
    });
    QAction *const edit = tool("btnEdit", tr("&Edit"), "edit", ttEdit, [this] {
        TZVMacroCommand step(OpenFrameText(GetModuleID(), mcEdit, vsEdit, Selected().id));
        step.SetCloseFirst(true);
        ExecuteCommand(step.GetText());
    });
    btnWatch = tool("btnWatch", tr("&Tracking..."), "tracking", ttEdit, [this] {
        if (const Document document = Selected(); TDocWatchForm(this, *GetParty(), document.id, document.caseBookID).ShowModal() == mrOk)
            VersionChanged();
    });
    QAction *const newDocument = tool("btnNewDoc", tr("New"), "new", ttNew, [] {});
    PopupNew->setObjectName("PopupNew");
    newDocument->setMenu(PopupNew);
    QToolBar *const bar = toolBar({tool("btnClose", tr("Close"), "close", ttNone, [this] { CloseFrame(); }), nullptr, sign, edit, btnWatch, newDocument});
    static_cast<QToolButton *>(bar->widgetForAction(newDocument))->setPopupMode(QToolButton::InstantPopup);

    cxTLDoc->setObjectName("cxTLDoc");
    cxTLDoc->AddColumn({}, 120).SetAutoWidth(true);
    cxTLDoc->SubTreeList->setHeaderHidden(true);
    ZVSlidePanel1->SetCaption(tr("Linked documents and attachments:"));
    ZVSlidePanel1->SetOpenWidth(280);
    ZVSlidePanel1->SetContents(areas(cxTLDoc));
    auto *const beside = new QHBoxLayout;
    beside->setSpacing(0);
    beside->addWidget(scrWorkSpace, 1);
    beside->addWidget(ZVSlidePanel1);
    QVBoxLayout *const all = areas(bar, beside, frmNotatInfo1);
    all->setStretchFactor(beside, 1);
    setLayout(all);
    setFocusProxy(cxTLDoc);
    on(cxTLDoc->SubTreeList, &TZVCustomcxTreeList::FocusedNodeChanged, this, [this] { ShowSelectedFrame(); });
    frmNotatInfo1->SetOnVersionChange([this] { VersionChanged(); });
}

void TfrmDocumentView::InitFrame()
{
    TZVToolFrame::InitFrame();
    frmNotatInfo1->SetParty(GetParty());
    frmNotatInfo1->SetEditMode(false);
    Refresh();

    Module().FillAnswerMenu(*PopupNew, [this](int docType) {
        expectsNew_ = true;
        Module().OpenNewLinkedDocument(Question().Head().id, docType, BuildDocumentData(Question()));
    });
    QAction *const other = PopupNew->addAction(tr("Linked document..."));
    other->setObjectName("mitNewOther");
    on(other, &QAction::triggered, this, [this] {
        expectsNew_ = true;
        Module().ChooseLinkedDocument(this, Root().id, documents_.front().rows.document.Text("DataDate") + ' ' + Root().name);
    });
}

// With all that is linked to it; a deleted one alone. After a message a former version that the user has chosen stays.
void TfrmDocumentView::LoadDocumentTree(DataRowID opened, bool again)
{
    const Busy busy(this);
    const DocumentRows own = again ? DocumentRows(Ask(&IDocument::GetDocumentInfo, opened)) : Ask(&IDocument::GetDocument, opened);
    if (own.document.IsEmpty())
        throw Error(tr("The document was not found."));
    Module().CheckPatient(own.document);
    const Document document = own.Head();
    const auto read = [&](DataRowID id) -> DocumentRows {
        const auto shown = std::ranges::find(documents_, id, [](const Shown &one) { return one.rows.Head().id; });
        if (!again || shown == documents_.end())
            return id == document.id ? own : DocumentRows(Ask(&IDocument::GetDocument, id));
        const DocumentRows newest = id == document.id ? own : DocumentRows(Ask(&IDocument::GetDocumentInfo, id));
        const int version = shown->rows.Head().version;
        if (version == newest.Head().version)
            return newest;
        if (version < shown->rows.document.Int("LastVersion"))
            return Ask(&IDocument::GetDocumentVersion, id, version);
        return Ask(&IDocument::GetDocument, id);
    };
    QList<DocumentRows> all{read(document.parent && !document.deleted ? document.parent : document.id)};
    if (!document.deleted)
        for (Recordset linked = Ask(&IDocument::GetLinkedDocuments, all.first().Head().id); !linked.Eof(); linked.Next())
            all << read(linked.Get<DataRowID>("DataRowID"));
    ShowDocuments(all);
}

// What was there in the same version keeps its pages, so whoever reads a long text reads on.
// The data of a document's node is its place among the documents, that of an attachment's node its place among the frames.
void TfrmDocumentView::ShowDocuments(const QList<DocumentRows> &all)
{
    std::deque<Shown> before = std::exchange(documents_, {});
    cxTLDoc->Clear();
    for (const DocumentRows &rows : all) {
        const auto version = [](const DocumentRows &rows) { return std::pair(rows.Head().id, rows.Head().version); };
        const auto same = std::ranges::find(before, version(rows), [&](const Shown &shown) { return version(shown.rows); });
        Shown &shown = documents_.emplace_back();
        shown.rows = rows;
        if (same == before.end())
            MakeFrames(shown);
        else
            shown.frames = std::move(same->frames);
        ShowHeader(shown);

        TZVTreeListRow *const node = cxTLDoc->AddRow(0, true, rows.Head().Title());
        node->SetData(int(documents_.size()) - 1);
        node->GetFont().bold = true;
        int place = 0;
        for (Recordset each = rows.attachments; !each.Eof(); each.Next())
            if (shown.frames[++place]) {
                TZVTreeListRow *const child = node->AddChild(each.Text("AttachmentName"));
                child->SetData(place);
                child->SetTag(each.Int("DocAttachmentID"));
            }
    }
    cxTLDoc->FullExpand();
}

void TfrmDocumentView::MakeFrames(Shown &shown)
{
    const auto add = [&](TDocFrame *frame) {
        shown.frames.emplace_back(frame);
        if (!frame)
            return;
        frame->FirstShowDone = true;    // the focus stays in the tree
        scrWorkSpace->Add(frame);
    };
    add(new TfrViewheader(this));
    for (Recordset each = shown.rows.attachments; !each.Eof(); each.Next()) {
        TDocFrame *const frame = MakeAttachmentFrame(each);
        add(frame);
        // One that is damaged does not keep the others from being read.
        if (frame)
            guarded(this, [&] { frame->LoadFromStreamWithData(each.Bytes("Attachment"), each.Text(each.Text("AttachmentType") == "T" ? "Extension" : "AttachmentData")); });
    }
}

void TfrmDocumentView::ShowHeader(const Shown &shown)
{
    TfrmDataRowPreViewRich &preview = *static_cast<TfrViewheader &>(*shown.frames.front()).PreView;
    preview.BeginUpdate();
    preview.SetImage(Icon("document"));
    preview.SetCaption(tr("Document view"));
    preview.LoadDataRowInfo(shown.rows.document);
    AddDocumentPreviewRows(preview, shown.rows, DocumentPreview::Record);
    preview.EndUpdate();
}

TDocFrame *TfrmDocumentView::MakeAttachmentFrame(const Recordset &attachment)
{
    const QString kind = attachment.Text("AttachmentType"), name = attachment.Text("AttachmentName");
    if (kind == "T") {
        auto *const text = new TZVDocText(this);
        text->SetTextName(name);
        return text;
    }
    if (kind == "I") {
        auto *const image = new TZVDocImage(this, imStoredImage, TZVDocumentSettings::Load().Ink());
        image->Image->edtAttaName->setText(name);
        return image;
    }
    if (kind == "O")
        return new TZVDocFile(this, GetParty());
    if (kind == "F")
        return new TDocViewFrm(this, GetParty(), name);
    const StructuredKind *const structured = kind == "E" ? TZVDocumentData::FindStructuredKind(attachment.Text("Extension")) : nullptr;
    return structured && structured->view ? structured->view(this, GetParty()) : nullptr;
}

void TfrmDocumentView::SelectNode(DataRowID document, int attachment)
{
    const TZVTreeListRow *found = cxTLDoc->GetRow(0);
    for (const TZVTreeListRow *node = found; node; node = node->GetNext())
        if (node->GetParent() ? node->GetTag() == attachment && node->GetParent() == found : documents_[node->GetData()].rows.Head().id == document)
            found = node;
    cxTLDoc->SetSelectedRow(found->GetIndex());
    ShowSelectedFrame();
}

TZVTreeListRow *TfrmDocumentView::DocumentNode() const
{
    TZVTreeListRow *const node = cxTLDoc->GetFocusedRow();
    return node && node->GetParent() ? node->GetParent() : node;
}

Document TfrmDocumentView::Selected() const
{
    return DocumentNode() ? documents_[DocumentNode()->GetData()].rows.Head() : Document();
}

// What an answer is written to: the question that is shown. One that another clinic sends back about our referral, or a second referral that was
// linked to the first, has an answer of its own; taken for that of the first document, it would take that one off the list of unanswered ones.
const DocumentRows &TfrmDocumentView::Question() const
{
    const Document shown = Selected();
    const bool asks = shown.direction == "I" && shown.type.trimmed().isEmpty() && (shown.toBeAnswered || shown.toBeConfirmed);
    return documents_[asks ? DocumentNode()->GetData() : 0].rows;
}

TDocFrame *TfrmDocumentView::SelectedFrame() const
{
    const TZVTreeListRow *const node = cxTLDoc->GetFocusedRow();
    return node ? documents_[DocumentNode()->GetData()].frames[node->GetParent() ? node->GetData() : 0].get() : nullptr;
}

void TfrmDocumentView::ShowSelectedFrame()
{
    if (!IsIdle() || !DocumentNode())
        return;
    scrWorkSpace->Show(SelectedFrame());
    setFocusProxy(ZVSlidePanel1->GetPanelState() == spFixed ? static_cast<QWidget *>(cxTLDoc) : SelectedFrame());
    frmNotatInfo1->LoadFromRecordset(documents_[DocumentNode()->GetData()].rows.document);
    UpdateToolBar();
}

void TfrmDocumentView::VersionChanged()
{
    ReadOn(0, [this](DataRowID id) {
        const Busy busy(this);
        QList<DocumentRows> all;
        for (const Shown &shown : documents_)
            all << shown.rows;
        all[DocumentNode()->GetData()] = frmNotatInfo1->IsLatestVersion() ? DocumentRows(Ask(&IDocument::GetDocument, id))
                                                                          : Ask(&IDocument::GetDocumentVersion, id, frmNotatInfo1->GetVersion());
        ShowDocuments(all);
    });
}

void TfrmDocumentView::ReadOn(int attachment, const std::function<void(DataRowID chosen)> &load)
{
    const DataRowID chosen = Selected().id;
    const auto isReading = [this] { return scrWorkSpace->isAncestorOf(window()->focusWidget()); };
    const bool wasReading = isReading();
    load(chosen);
    SelectNode(chosen, attachment);
    if (wasReading && !isReading())             // the page that had the focus was made anew
        SelectedFrame()->setFocus();
}

void TfrmDocumentView::UpdateToolBar()
{
    if (!DocumentNode())
        return;
    GetParty()->UpdateNoteToolBar(ToolBar(), frmNotatInfo1, GetModuleID(), viewState, HasUnsavedChanges());
    btnWatch->setEnabled(btnWatch->isEnabled() && DocumentNode() == cxTLDoc->GetFocusedRow() && Selected().type.trimmed().isEmpty());
    SetCanCopyLink(frmNotatInfo1->IsLatestVersion());
}

// The editor tells which document it has stored.
void TfrmDocumentView::PrivateUpdate(int saved)
{
    if (saved <= 0 || !std::exchange(expectsNew_, false))
        return;
    LoadDocumentTree(Selected().id, true);
    SelectNode(DataRowID(saved));
}

void TfrmDocumentView::Refresh()
{
    frmNotatInfo1->ForgetRead();
    LoadDocumentTree(dataRowID);
    SelectNode(dataRowID, TZVModuleParamCommand(GetCommandParams()).params.GetValue("AId").trimmed().toInt());
    if (const TZVTreeListRow *const node = cxTLDoc->GetFocusedRow(); node->GetChildCount() && TZVDocumentSettings::Load().focusFirstAtta)
        cxTLDoc->SetSelectedRow(node->GetChild(0)->GetIndex());
    setFocus();
}

// Whatever document it was: it may have been linked to these.
void TfrmDocumentView::DataRowUpdated(TModuleID sender, DataRowID id)
{
    TZVToolFrame::DataRowUpdated(sender, id);
    const TZVTreeListRow *const node = cxTLDoc->GetFocusedRow();
    if (isPrinting_ || !IsIdle() || !node)
        return;
    const int attachment = node->GetParent() ? node->GetTag() : 0;
    ReadAgain(*this, [&] { ReadOn(attachment, [this](DataRowID chosen) { LoadDocumentTree(chosen, true); }); });
}

void TfrmDocumentView::Print()
{
    TDocFrame *const frame = SelectedFrame();
    if (!frame)
        return;
    const QScopedValueRollback printing(isPrinting_, true);
    // It may have been changed, signed or deleted at another desk since: on paper it would pass for what holds now.
    const Document shown = Selected();
    DocumentRows stored = Ask(&IDocument::GetDocumentInfo, shown.id);
    if (stored.Head().version != shown.version)
        stored = Ask(&IDocument::GetDocumentVersion, shown.id, shown.version);
    frame->DocumentInfo = PrintRow(stored, GetParty());
    PrintDocFrame(*frame, GetParty());
}

void TfrmDocumentView::GetDataRowLinks(TZVDataRowLinkList &links)
{
    TZVToolFrame::GetDataRowLinks(links);
    const Document document = Selected();
    *links.AddLink() = {.caseBookID = document.caseBookID, .dataRowID = document.id, .patientID = document.patientID, .moduleID = GetModuleID()};
}

void TfrmDocumentView::ToggleSlidePanel()
{
    ZVSlidePanel1->SetPanelState(ZVSlidePanel1->GetPanelState() == spFixed ? spSlide : spFixed);
}

void TfrmDocumentView::LoadUserSettings(TRegItem *node)
{
    ZVSlidePanel1->SetPanelState(TZVCustomSettings(node).Read<TZVDocumentSettings>().viewSlide ? spFixed : spSlide);
}

void TfrmDocumentView::SaveUserSettings(TRegItem *node)
{
    auto settings = TZVCustomSettings(node).Read<TZVDocumentSettings>();
    settings.viewSlide = ZVSlidePanel1->GetPanelState() == spFixed;
    TZVCustomSettings(node).Write(settings);
}

#include "moc_document_view.cpp"
