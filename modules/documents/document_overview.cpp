#include "modules/documents/document_overview.h"
#include "controls/fields/monthcalendar.h"
#include "controls/richtext/richpreview.h"
#include "controls/uihelpers.h"
#include "core/facade/errors.h"
#include "frames/docwatch.h"
#include "modules/documents/document_dialogs.h"
#include "modules/documents/document_multiview.h"
#include "modules/documents/document_settings.h"

namespace {
enum { colIcon = 1, colAddress = 3, colInit, colSign, colComment, colDocument };
constexpr int trackingImage = 22;

QString Number(DataRowID id) { return id ? QString::number(id.value) : QString(); }
QString DateOf(const DataRow &document) { return ShownText(document.dataDate.ToQDate()); }
}

QString ListedDocument::AddressText() const
{
    QStringList names{addressName.trimmed(), personName.trimmed()};
    names.removeAll(QString());
    const bool hasDirection = !names.isEmpty() && (direction == "I" || direction == "O");
    return (hasDirection ? AddressCaption(direction) + ' ' : QString()) + names.join(", ");
}

std::vector<std::vector<int>> PlacesByUnit(const std::vector<ListedDocument> &documents)
{
    std::vector<std::vector<int>> units;
    for (int place = 0; place < int(documents.size()); ++place) {
        if (!place || documents[place].unitID != documents[place - 1].unitID)
            units.emplace_back();
        units.back().push_back(place);
    }
    std::ranges::stable_partition(units, [&](const std::vector<int> &unit) { return documents[unit.front()].unitID == FrameData()->unitID; });
    return units;
}

TZVTreeListRow *AddUnitRow(TZVTreeList &list, UnitID unit)
{
    TZVTreeListRow *const row = list.AddRow(0, unit == FrameData()->unitID, FrameData()->GetUnit(unit).name);
    row->SetRowKind(rkGroup);
    return row;
}

TfrmDocumentOverView::TfrmDocumentOverView(QWidget *parent) : OfModule(parent, tr("Documents"))
{
    helpContext = 8001;
    TreeList->SetColCount(colDocument + 1);
    TreeList->GetColumn(colIcon)->SetWidth(27).SetImages(&ImageModule2().Common_Images16);
    TreeList->GetColumn(colAddress)->SetCaption(tr("Address")).SetWidth(160);
    TreeList->GetColumn(colInit)->SetCaption(tr("Init")).SetWidth(28);
    TreeList->GetColumn(colSign)->SetCaption(tr("Sign")).SetWidth(32).SetImages(&ImageModule2().Common_Sign14);
    TreeList->GetColumn(colComment)->SetCaption(tr("Comment")).SetWidth(70).SetAutoWidth(true).SetSingleLine(true);
    TreeList->GetColumn(colDocument)->SetVisible(false);
    TreeList->SubTreeList->SetSelectRowKeyColumn(colDocument);
    TreeList->SubTreeList->setUniformRowHeights(false);         // the names of a hospital's clinics differ in their last words
    TreeList->SubTreeList->SetSortByHeader(false);      // an answer would leave its question
    on(TreeList->SubTreeList, &TZVCustomcxTreeList::Expanding, this, [this](TZVTreeListRow *row, bool &) { LoadAttachments(row); });
    SetupTools();
    SetupPanel();
}

void TfrmDocumentOverView::SetupTools()
{
    const auto replace = [this](const char *name, const std::function<void()> &execute) {
        disconnect(Tool(name), &QAction::triggered, this, nullptr);
        on(Tool(name), &QAction::triggered, this, execute);
    };
    const auto dropDown = [this](QAction *tool, QMenu *menu, const char *name) {
        menu->setObjectName(name);
        tool->setMenu(menu);
        static_cast<QToolButton *>(ToolBar()->widgetForAction(tool))->setPopupMode(QToolButton::InstantPopup);
    };
    replace("btnNew", [this] { New(); });
    replace("btnEdit", [this] { Open(mcEdit, vsEdit); });
    dropDown(AddTool("btnNewOther", tr("&New"), "new", [] {}, ttNew, "btnEdit"), PopupNew, "PopupNew");
    AddTool("btnWatch", tr("&Tracking..."), "tracking", [this] { Track(); }, ttEdit, "btnDelete");
    Tool("btnSettings")->setText(tr("Settings..."));            // Alt+T tracks
    AddTool("btnNewFrom", tr("New copy"), "copy", [this] { NewCopy(); }, ttNew, "btnDelete");
    dropDown(AddTool("btnChHeading", tr("Change headline"), "folderopen", [] {}, ttEdit, "btnDelete"), PopMHeading, "PopMHeading");
    AddTool("btnLincDoc", tr("&Link..."), "link", [this] { Link(); }, ttEdit, "btnDelete");
    AddTool("btnMultiView", tr("&Multi view..."), "picture", [this] { MultiView(); }, ttNone, "btnDelete");
}

void TfrmDocumentOverView::SetupPanel()
{
    using namespace ui;
    const auto choice = [this](const char *name, const QString &caption) {
        auto *const button = MakeField<QRadioButton>(name, caption);
        on(button, &QRadioButton::toggled, this, [this](bool checked) {
            order = rdoDescending->isChecked() ? "UnitID, DataDate DESC" : "UnitID, DataDate ASC";
            if (!checked || !IsIdle())
                return;
            from_ = to_ = EmptyDate;
            earliest_ = latest_ = Today();
            Refresh();
        });
        return button;
    };
    const auto filter = [this](const char *name, const QString &caption) {
        auto *const box = MakeField<QCheckBox>(name, caption);
        on(box, &QCheckBox::toggled, this, [this] { Refresh(); });
        return box;
    };
    views_->addButton(choice("rdoHeadingView", tr("By headline")), TZVDocumentSettings::byHeadline);
    views_->addButton(choice("rdoDateView", tr("By date")), TZVDocumentSettings::byDate);
    views_->addButton(choice("rdoNoHeader", tr("No headline")), TZVDocumentSettings::noHeadline);
    rdoDescending = choice("rdoDescending", tr("Date descending"));
    rdoAscending = choice("rdoAscending", tr("Date ascending"));
    cbxHideOut = filter("cbxHideOut", tr("Hide outgoing"));
    cbxHideIncoming = filter("cbxHideIncoming", tr("Hide incoming"));
    cbxHideNoDir = filter("cbxHideNoDir", tr("Hide no direction"));
    CalFrom = MakeField<TZVDropDownMonthCalendar>("CalFrom");
    CalTo = MakeField<TZVDropDownMonthCalendar>("CalTo");
    QPushButton *const update = button("btnUpd", tr("&Update"));
    ShowSlidePanel(column(group(tr("View"), views_->button(0), views_->button(1), views_->button(2)),
                          group(tr("Sort order"), rdoDescending, rdoAscending),
                          group(tr("Filter"), cbxHideOut, cbxHideIncoming, cbxHideNoDir),
                          group(tr("Date"), line(tr("From:"), CalFrom), line(tr("To:"), CalTo), row(update)), stretch()));
    on(update, &QPushButton::clicked, this, [this] {
        from_ = DateOrEmpty(CalFrom);
        to_ = DateOrEmpty(CalTo);
        earliest_ = latest_ = Today();
        Refresh();
    });
}

void TfrmDocumentOverView::LoadUserSettings(TRegItem *node)
{
    const Busy busy(this);
    const auto settings = TZVCustomSettings(node).Read<TZVDocumentSettings>();
    (settings.sortOrder ? rdoDescending : rdoAscending)->setChecked(true);
    views_->button(views_->button(settings.viewMode) ? settings.viewMode : TZVDocumentSettings::byHeadline)->setChecked(true);
    nodesToExpand_ = settings.nodesToExp;
}

void TfrmDocumentOverView::SaveUserSettings(TRegItem *node)
{
    auto settings = TZVCustomSettings(node).Read<TZVDocumentSettings>();
    settings.sortOrder = rdoDescending->isChecked();
    settings.viewMode = views_->checkedId();
    TZVCustomSettings(node).Write(settings);
}

void TfrmDocumentOverView::InitFrame()
{
    on(PopupNew->addAction(tr("Document")), &QAction::triggered, this, [this] { New(); });
    PopupNew->addSeparator();
    const qsizetype always = PopupNew->actions().size();
    Module().FillAnswerMenu(*PopupNew, [this](int docType) {
        if (const ListedDocument *const document = CurrentRow())
            Module().OpenNewLinkedDocument(document->id, docType, BuildDocumentData(Ask(&IDocument::GetDocumentInfo, document->id)));
    });
    QAction *const other = PopupNew->addAction(tr("Linked document..."));
    other->setObjectName("mitNewOther");
    on(other, &QAction::triggered, this, [this] {
        if (const ListedDocument *const document = CurrentRow())
            Module().ChooseLinkedDocument(this, document->id, DateOf(*document) + ' ' + document->name);
    });
    linkedItems_ = PopupNew->actions().mid(always);
    linkedItems_.removeIf([](const QAction *item) { return !item->isEnabled(); });
    RecordOverviewBase::InitFrame();
}

bool TfrmDocumentOverView::IsByDate() const
{
    return views_->checkedId() == TZVDocumentSettings::byDate;
}

const ListedDocument *TfrmDocumentOverView::RecordOf(const TZVTreeListRow *row) const
{
    return row && row->GetRowKind() != rkGroup ? &documents_[row->GetData()] : nullptr;
}

// The tag of a row is its attachment.
bool TfrmDocumentOverView::IsOnAttachment() const
{
    return TreeList->GetFocusedRow() && TreeList->GetFocusedRow()->GetTag();
}

QString TfrmDocumentOverView::CaptionOf(const DataRow &row) const
{
    const QString name = std::ranges::find(documents_, row.id, &DataRow::id)->name;
    return name.trimmed().isEmpty() ? ShownText(row.dataDate.ToQDate()) : name;         // a document that came by message may have none
}

// Answers come first: their question cannot be deleted before them.
QList<DataRow> TfrmDocumentOverView::ChosenRows() const
{
    QList<DataRow> rows = RecordOverviewBase::ChosenRows();
    std::ranges::stable_partition(rows, [this](const DataRow &row) { return bool(std::ranges::find(documents_, row.id, &DataRow::id)->parent); });
    return rows;
}

void TfrmDocumentOverView::SetupColumns()
{
    TreeList->GetColumn(NameColumn())->SetCaption(tr("Documents")).SetWidth(IsByDate() ? 146 : 180);
    TreeList->GetColumn(DateColumn())->SetCaption(tr("Date")).SetWidth(IsByDate() ? 130 : 70);
    Tool("btnChHeading")->setVisible(views_->checkedId() == TZVDocumentSettings::byHeadline);
    Tool("btnLincDoc")->setVisible(!IsByDate());
    Tool("btnNewOther")->setVisible(!IsByDate());
    Tool("btnNew")->setVisible(IsByDate());
}

bool TfrmDocumentOverView::Passes(const ListedDocument &document) const
{
    const QCheckBox *const hide = document.direction == "O" ? cbxHideOut : document.direction == "I" ? cbxHideIncoming : cbxHideNoDir;
    return !hide->isChecked() && (from_.IsEmpty() || document.dataDate >= from_.AddDays(-1)) && (to_.IsEmpty() || document.dataDate <= to_.AddDays(1));
}

void TfrmDocumentOverView::ShowRows(const RecordRows &rows)
{
    Recordset headlines = Ask(&IDocument::GetDocumentTypes);
    const QString focusedDocument = CurrentRow() ? Number(CurrentRow()->id) : QString();
    previewed_ = {};
    {
        const UpdateLock lock(TreeList);
        TreeList->Clear();
        documents_ = FromRows<ListedDocument>(rows);
        SetupColumns();
        QHash<int, QList<int>> linked;
        for (int place = 0; place < int(documents_.size()); ++place)
            linked[documents_[place].parent.value] << place;
        const auto addWithLinked = [&](TZVTreeListRow *group, const std::vector<int> &places) {
            for (const int place : places) {
                AddDocumentRow(group, place, false);
                for (const int below : IsByDate() ? QList<int>() : linked.value(documents_[place].id.value))
                    AddDocumentRow(group, below, true);
            }
        };
        for (std::vector<int> places : PlacesByUnit(documents_)) {
            const UnitID unitID = documents_[places.front()].unitID;
            // A question stays as long as one of its answers does.
            std::erase_if(places, [&](int place) {
                const auto passes = [this](int one) { return Passes(documents_[one]); };
                return IsByDate() ? !passes(place)
                                  : documents_[place].parent || !(passes(place) || std::ranges::any_of(linked.value(documents_[place].id.value), passes));
            });
            if (IsByDate() && places.empty())
                continue;
            TZVTreeListRow *const unit = AddUnitRow(*TreeList, unitID);
            if (views_->checkedId() != TZVDocumentSettings::byHeadline) {
                addWithLinked(unit, places);
                continue;
            }
            std::map<int, std::vector<int>> byHeadline;
            for (const int place : places)
                byHeadline[documents_[place].heading.value].push_back(place);
            for (const auto &[heading, own] : byHeadline)
                if (!headlines.Locate("TermID", heading))           // a document from another clinic, which has headlines of its own
                    addWithLinked(unit, own);
            for (headlines.First(); !headlines.Eof(); headlines.Next())
                if (const auto found = byHeadline.find(headlines.Int("TermID")); found != byHeadline.end()) {
                    const QString name = headlines.Text("TermName");
                    TZVTreeListRow *const headline = unit->AddChild(headlines.Bool("Active") ? name : '[' + name + ']');
                    headline->SetRowKind(rkGroup);
                    headline->SetExpanded(true);
                    addWithLinked(headline, found->second);
                }
        }
        int left = nodesToExpand_;
        for (TZVTreeListRow *row = TreeList->GetRow(0); row && left; row = row->GetNext())
            if (RecordOf(row) && !row->GetTag()) {
                LoadAttachments(row);
                row->SetExpanded(true);
                --left;
            }
    }
    if (!focusedDocument.isEmpty())
        TreeList->SetSelectedRow(TreeList->FindRow(colDocument, focusedDocument));
    TreeList->FitColumns();
    ShowDates();

    for (QAction *const item : PopMHeading->actions()) {        // one of them may be what led here
        PopMHeading->removeAction(item);
        item->deleteLater();
    }
    for (headlines.First(); !headlines.Eof(); headlines.Next())
        on(PopMHeading->addAction(headlines.Text("TermName").replace("&", "&&")), &QAction::triggered, this,
           [this, id = headlines.Get<TermID>("TermID")] { ChangeHeading(id); });
}

// Those that were chosen, else those of the documents.
void TfrmDocumentOverView::ShowDates()
{
    for (const auto &[field, chosen, listed] : {std::tuple(CalFrom, from_, earliest_), {CalTo, to_, latest_}}) {
        field->SetDate(chosen.IsEmpty() ? listed : chosen);
        if (chosen.IsEmpty())
            Propose(field);
    }
}

void TfrmDocumentOverView::AddDocumentRow(TZVTreeListRow *group, int place, bool indented)
{
    const ListedDocument &document = documents_[place];
    TZVTreeListRow *const row = group->AddChild();
    row->SetData(place);
    row->SetEnabled(IsInCaseBook(document));
    row->SetHasChildren(true);
    if (!document.watchFrom.IsEmpty()) {
        row->GetCell(colIcon)->SetImageIndex(trackingImage);
        if (!document.doneBefore.IsEmpty() && document.doneBefore < Today())
            row->GetFont().color = Look().warning;
    }
    row->GetCell(NameColumn())->SetText((indented ? "   " : "") + Document::Title(document.name, document.type));
    if (!indented && !IsByDate())
        row->GetCell(NameColumn())->GetFont().bold = true;
    row->GetCell(DateColumn())->SetText(DateOf(document));
    row->GetCell(colAddress)->SetText(document.AddressText());
    row->GetCell(colInit)->SetText(InitialsOf(document.ownedBy));
    row->GetCell(colSign)->SetImageIndex(SignImage(document));
    row->GetCell(colComment)->SetText(InOneLine(document.comment));
    row->GetCell(colDocument)->SetText(Number(document.id));
    if (!document.dataDate.IsEmpty()) {
        earliest_ = std::min(earliest_, document.dataDate.Day());
        latest_ = std::max(latest_, document.dataDate.Day());
    }
}

void TfrmDocumentOverView::LoadAttachments(TZVTreeListRow *row)
{
    if (const ListedDocument *const document = RecordOf(row); document && !row->GetChildCount() && row->HasChildren())
        AddAttachmentRows(DocumentRows(Ask(&IDocument::GetDocumentInfo, document->id)).attachments, row);
}

void TfrmDocumentOverView::AddAttachmentRows(Recordset attachments, TZVTreeListRow *row)
{
    if (row->GetChildCount() || row->GetTag())
        return;
    for (attachments.First(); !attachments.Eof(); attachments.Next()) {
        TZVTreeListRow *const below = row->AddChild();
        below->SetData(row->GetData());
        below->SetTag(attachments.Int("DocAttachmentID"));
        below->SetCanCheck(false);
        below->SetEnabled(row->GetEnabled());
        below->GetCell(NameColumn())->SetText(attachments.Text("AttachmentName"));
        below->GetCell(DateColumn())->SetText(AttachmentKindText(attachments.Text("AttachmentType")));
        below->GetCell(colDocument)->SetText(row->GetText(colDocument));
    }
    row->SetHasChildren(false);
}

void TfrmDocumentOverView::UpdateButtons()
{
    if (!GetParty() || !IsIdle())
        return;
    RecordOverviewBase::UpdateButtons();
    const ListedDocument *const document = CurrentRow();
    const bool isDocument = document && !IsOnAttachment();
    const bool takesLinks = isDocument && !IsByDate() && !document->parent && IsInCaseBook(*document);
    const auto onlyIf = [this](bool allowed, std::initializer_list<const char *> names) {
        for (const char *name : names)
            Tool(name)->setEnabled(allowed && Tool(name)->isEnabled());
    };
    onlyIf(isDocument, {"btnSign", "btnNewFrom", "btnDelete"});
    onlyIf(takesLinks, {"btnChHeading", "btnLincDoc"});
    onlyIf(takesLinks || (document && document->type.trimmed().isEmpty()), {"btnWatch"});
    for (QAction *const item : linkedItems_)
        item->setEnabled(takesLinks);
}

void TfrmDocumentOverView::UpdatePreView()
{
    const ListedDocument *const document = CurrentRow();
    if (document && IsPreViewOpen() && document->id == previewed_)
        return;
    previewed_ = {};
    PreView->ClearPreview();
    if (!document || !IsPreViewOpen())
        return;
    const WaitCursor wait;
    const DocumentRows rows = Ask(&IDocument::GetDocumentInfo, document->id);
    PreView->BeginUpdate();
    const auto end = qScopeGuard([this] { PreView->EndUpdate(); });
    PreView->SetImage(Icon("document"));
    PreView->SetCaption(tr("Document overview"));
    PreView->LoadDataRowInfo(rows.document);
    AddDocumentPreviewRows(*PreView, rows, DocumentPreview::List, IsByDate());
    AddAttachmentRows(rows.attachments, TreeList->GetFocusedRow());
    previewed_ = document->id;
}

void TfrmDocumentOverView::Open(TModuleClass kind, TViewState state)
{
    const ListedDocument *const document = CurrentRow();
    if (!document)
        return;
    TZVParamList params;
    params.Add("AId", QString::number(TreeList->GetFocusedRow()->GetTag()));
    if (kind == mcEdit)
        params.Add("PId", Number(document->parent));
    OpenFrame(kind, state, document->id, params.GetText());
}

void TfrmDocumentOverView::New()
{
    TZVParamList params;
    if (const ListedDocument *const document = CurrentRow()) {
        const TZVTreeListRow &row = *TreeList->GetFocusedRow();
        params.Add("PId", Number(document->parent));
        params.Add("DId", IsOnAttachment() ? QString() : Number(document->id));
        params.Add("DName", row.GetText(DateColumn()) + ' ' + row.GetText(NameColumn()).trimmed());
    }
    OpenFrame(mcNew, vsNew, DataRowID(-1), params.GetText());
}

void TfrmDocumentOverView::NewCopy()
{
    const ListedDocument *const document = CurrentRow();
    if (!document)
        return;
    TZVParamList params;
    params.Add("DId", Number(document->parent));
    OpenFrame(mcNew, vsNew, document->id, params.GetText());
}

void TfrmDocumentOverView::ChangeHeading(TermID heading)
{
    ChangeRows([&] {
        for (const DataRow &row : ChosenRows())
            Ask(&IDocument::SetHeading, row.id, heading);
    });
}

void TfrmDocumentOverView::Link()
{
    const ListedDocument *const parent = CurrentRow();
    if (!parent)
        return;
    TZVDocLinc dialog(this, parent->id, parent->name);
    for (const TZVTreeListRow *row = TreeList->GetRow(0); row; row = row->GetNext())
        if (const ListedDocument *const document = RecordOf(row); !document)
            dialog.AddGroup(row->GetText(0));
        else if (!row->GetTag())
            dialog.AddDocument(document->id, DateOf(*document), row->GetText(NameColumn()), row->GetText(colAddress));
    dialog.ShowModal();
    Refresh();
}

void TfrmDocumentOverView::Track()
{
    if (const ListedDocument *const document = CurrentRow();
        document && TDocWatchForm(this, *GetParty(), document->id, document->caseBookID).ShowModal() == mrOk)
        Refresh();
}

void TfrmDocumentOverView::MultiView()
{
    QList<DataRowID> ticked;
    for (const TZVTreeListRow *const row : TreeList->GetCheckedRows())
        ticked << RecordOf(row)->id;
    TZVDocMulti dialog(this, *GetParty(), ticked);
    TreeList->UncheckAll();
    dialog.ShowModal();
}

void TfrmDocumentOverView::Print()
{
    TZVReportManager manager(GetParty(), "Document_List1");
    Recordset source = LoadRows(), documents{QList<FieldDef>()};
    TZVReportManager::AddJournalFieldDefs(documents);
    const QStringList fields{"DocName", "Direction", "Comment", "AddressName", "PersonName", "WatchFrom", "DoneBefore"};
    for (const QString &name : fields)
        documents.AddField(source.Fields()[source.Field(name)]);
    for (; !source.Eof(); source.Next()) {
        documents.Append();
        CopyFieldValues(documents, source, fields);
        documents.Post();
        manager.FillJournalFields(documents, source);
    }
    Recordset attachments(QList<FieldDef>{{"AttachmentName", FieldType::String, 50}, {"AttachmentType", FieldType::String, 1},
                                          {"AttachmentTypeName", FieldType::String, 25}, {"DataRowId", FieldType::Integer}});
    for (Recordset each = Module().OfPatient(&IDocument::GetAttachmentList); !each.Eof(); each.Next())
        attachments.AddRow({each.Value("AttachmentName"), each.Value("AttachmentType"), AttachmentKindText(each.Text("AttachmentType")),
                            each.Value("DataRowID")});

    TfrDocPrOptions options(documents);
    manager.SetOwnerFrame(&options);
    manager.AddMainDataSet("Documents", documents);
    manager.AddRelaDataset("Attachments", attachments);
    manager.SetMasterFields("DataRowId");
    manager.Execute();
}

QList<MiniGroup> TfrmDocumentMini::Load(int limit)
{
    MiniGroup group{.widths = {70, 200, 30}};
    for (Recordset rows = Module().OfPatient(&IDocument::GetLatestDocuments, limit); !rows.Eof(); rows.Next())
        group.rows << QStringList{ShownText(rows.Date("DataDate").ToQDate()), Document::Title(rows.Text("DocName"), rows.Text("Type")), InitialsOf(rows.Get<UserDataID>("OwnedBy"))};
    return {group};
}

#include "moc_document_overview.cpp"
