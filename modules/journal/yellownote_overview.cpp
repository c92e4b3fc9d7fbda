#include "modules/journal/yellownote_overview.h"
#include "controls/imagelists.h"
#include "controls/layout.h"
#include "controls/richtext/richpreview.h"
#include "core/base/dates.h"
#include "core/base/msgdialogs.h"
#include "core/session/party.h"
#include "framework/macrocommand.h"
#include "modules/record/recordedit.h"

QList<Column<YellowNote>> TfrmYellowNoteOverView::Columns()
{
    using N = YellowNote;
    return {{"CreatedDate", tr("Date"), 130, &N::createdDate, [](const N &note) { return DateTimeToShortString(note.createdDate); }},
            Column<N>("CreatedBy", tr("Init"), 30, &N::createdBy, [](const N &note) { return FrameData()->GetUser(note.createdBy).initial; }).ByText(),
            Column<N>("JournalTypeID", {}, 30, &N::caseBookID, [](const N &) { return QString(); }).Images(&ImageModule2().Common_Images16, [](const N &note) { return note.IsForUnit() ? 6 : 4; }),
            Column<N>("Text", tr("Text"), 100, &N::text, [](const N &note) { return note.text.simplified(); }).AutoWidth()};
}

TfrmYellowNoteOverView::TfrmYellowNoteOverView(QWidget *parent, TZVYellowNoteData &notes) : TfrmYellowNoteOverView(parent, notes, new TfrmPreViewRich) {}

TfrmYellowNoteOverView::TfrmYellowNoteOverView(QWidget *parent, TZVYellowNoteData &notes, TfrmPreViewRich *preview)
    : ListFrame(parent, tr("Yellow note"), ScrollPreview(preview)), notes_(notes), preview_(preview), rows_(TreeList, Columns(), &YellowNote::id)
{
    helpContext = 106001;
    SetCanPrint(true);
    AddTool("btnNew", tr("&New"), "new", [this] { OpenFrame(mcEdit, vsNew); });
    AddTool("btnEdit", tr("&Edit"), "edit", [this] { Open(vsEdit); }, ttEdit);
    AddTool("btnView", tr("&View"), "view", [this] { Open(vsView); }, ttView);
    AddTool("btnPopUp", tr("Popup..."), "yellownote", [this] { OpenFrame(mcPopUp, vsNone, DataRowID(-1), "ForcePopUp"); });
    AddTool("btnDelete", tr("&Delete"), "delete", [this] { Delete(); }, ttDelete);
    AddTool("btnSettings", tr("Se&ttings..."), "settings", [this] { ShowSettings(); });
}

void TfrmYellowNoteOverView::Fill()
{
    rows_.Load(FromRows<YellowNote>(notes_.GetNotes()));
}

void TfrmYellowNoteOverView::UpdateButtons()
{
    if (!GetParty())
        return;
    const YellowNote *const note = rows_.Current();
    GetParty()->UpdateOverViewToolBar(ToolBar(), note, GetModuleID(), note ? note->id : -1);
    Tool("btnPopUp")->setEnabled(TreeList->GetRowCount());
}

void TfrmYellowNoteOverView::UpdatePreView()
{
    if (const YellowNote *const note = rows_.Current(); note && !ZVPreViewSlide1->PreViewButton->GetMiniMized())
        notes_.FillPreview(*preview_, note->id);
    else
        preview_->ClearPreview();
}

void TfrmYellowNoteOverView::UpdateRichView(TModuleID sender)
{
    ListFrame::UpdateRichView(sender);
    preview_->RichView1->Format();
}

void TfrmYellowNoteOverView::Open(TViewState state)
{
    if (const YellowNote *const note = rows_.Current())
        OpenFrame(mcEdit, state, DataRowID(note->id));
}

// One's own note is opened to go on writing.
void TfrmYellowNoteOverView::View()
{
    if (const YellowNote *const note = rows_.Current())
        Open(FrameData()->GetCurrentUserDataID(note->createdBy) == FrameData()->GetCurrentUserDataID(FrameData()->user.userDataID) ? vsEdit : vsView);
}

void TfrmYellowNoteOverView::Delete()
{
    QList<int> ids;
    for (const YellowNote *const note : rows_.Checked())
        ids << note->id;
    const QString question = ids.isEmpty() ? tr("Do you want to delete selected registration?") : tr("Do you want to delete %s registrations?").replace("%s", QString::number(ids.size()));
    if (const YellowNote *const note = rows_.Current(); note && ids.isEmpty())
        ids << note->id;
    if (ids.isEmpty() || MessageDlgHelp(question, mtConfirmation, mbOK | mbCancel, {}, mbCancel) != mrOk)
        return;
    notes_.DeleteNotes(ids);
    for (const int id : ids)
        PostDataRowDeleted(DataRowID(id));
    Refresh();
}

void TfrmYellowNoteOverView::Print()
{
    const std::vector<const YellowNote *> checked = rows_.Checked();
    if (checked.empty())
        notes_.PrintNotes("YellowNote_List1", false, notes_.GetNotes());
    for (size_t i = 0; i < checked.size(); ++i)
        if (!notes_.PrintNotes("YellowNote_Card1", i > 0, notes_.GetNote(checked[i]->id)))
            return;
}

TfrmYellowNoteEdit::TfrmYellowNoteEdit(QWidget *parent, TZVYellowNoteData &notes)
    : TZVToolFrame(parent), notes_(notes), btnSave(ui::action("btnSave", tr("&Save"), "save")), btnEdit(ui::action("btnEdit", tr("Edit"), "edit")), pages_(new QStackedWidget),
      preview_(new TfrmPreViewRich), memText(static_cast<QPlainTextEdit *>(ui::MakeField("memText", {}, QMetaType::fromType<QString>()))), rdoUnit(new QRadioButton(tr("This unit"))),
      rdoJournal(new QRadioButton(tr("This casebook")))
{
    using namespace ui;
    setWindowTitle(tr("New yellow note"));
    helpContext = 106002;
    SetCanPrint(true);
    SetToolTag(btnSave, ttSave);
    QAction *const cancel = action("btnAvbryt", tr("Cancel"), "close");
    rdoUnit->setObjectName("rdoUnit");
    rdoJournal->setObjectName("rdoJournal");
    rdoUnit->setIcon(ImageModule2().Common_Images16.Get(6));
    rdoJournal->setIcon(ImageModule2().Common_Images16.Get(4));
    rdoUnit->setChecked(true);
    pages_->addWidget(page(memText, group(tr("Show this yellow note for users of"), rdoUnit, rdoJournal)));
    pages_->addWidget(page(preview_));
    setLayout(areas(toolBar({cancel, nullptr, btnSave, btnEdit}), pages_));
    on(cancel, &QAction::triggered, this, &TfrmYellowNoteEdit::CloseFrame);
    on(btnSave, &QAction::triggered, this, [this] {
        if (Save())
            CloseFrame();
    });
    on(btnEdit, &QAction::triggered, this, [this] {
        TZVMacroCommand step(OpenFrameText(GetModuleID(), mcEdit, vsEdit, dataRowID));
        step.SetCloseFirst(true);
        ExecuteCommand(this, step.GetText());
    });
    on(memText, &QPlainTextEdit::textChanged, this, [this] { DataChanged(); });
    on(rdoUnit, &QRadioButton::toggled, this, [this] { DataChanged(); });
}

void TfrmYellowNoteEdit::LoadUserSettings(TRegItem *node)
{
    TZVToolFrame::LoadUserSettings(node);
    const Busy busy(this);
    (TZVCustomSettings(node).Read<YellowNoteSettings>().defaultNewUnit ? rdoJournal : rdoUnit)->setChecked(true);
}

void TfrmYellowNoteEdit::InitFrame()
{
    TZVToolFrame::InitFrame();
    if (viewState == vsNone)
        viewState = vsNew;
    const bool isView = viewState == vsView;
    pages_->setCurrentIndex(isView);
    btnSave->setVisible(!isView);
    btnEdit->setVisible(isView);
    if (isView) {
        findChild<QAction *>("btnAvbryt")->setText(tr("Close"));
        setWindowTitle(tr("View yellow note"));
        notes_.FillPreview(*preview_, dataRowID.value);
    } else {
        ShowNote();
    }
    UpdateButtons();
}

// The text ends with a line that says who writes, and when.
void TfrmYellowNoteEdit::ShowNote()
{
    const Busy busy(this);
    QString text;
    if (viewState == vsEdit) {
        note_ = notes_.GetNote(dataRowID.value);
        if (note_.IsEmpty())
            return CloseFrame();
        const auto note = FromRow<YellowNote>(note_);
        text = note.text + "\n\n";
        (note.IsForUnit() ? rdoUnit : rdoJournal)->setChecked(true);
        setWindowTitle(tr("Edit yellow note"));
    } else {
        note_ = notes_.NewNote();
    }
    if (GetParty()->GetContainerKind() == ckPatAdmin) {
        rdoJournal->setEnabled(false);
        rdoUnit->setChecked(true);
    }
    memText->setPlainText(text + DateToDisplayString(false, Today()) + "  " + FrameData()->user.initial + '\n');
    memText->moveCursor(QTextCursor::End);
    memText->setFocus();
}

void TfrmYellowNoteEdit::UpdateButtons()
{
    GetParty()->UpdateEditToolBarEx(ToolBar(), HasUnsavedChanges(), true, GetModuleID(), viewState);
}

void TfrmYellowNoteEdit::DataChanged()
{
    TZVToolFrame::DataChanged();
    if (IsIdle())
        UpdateButtons();
}

void TfrmYellowNoteEdit::DataSaved()
{
    TZVToolFrame::DataSaved();
    UpdateButtons();
}

bool TfrmYellowNoteEdit::Save()
{
    TZVToolFrame::Save();
    note_.Edit();
    note_.Set("Text", ui::FieldValue(memText, QMetaType::fromType<QString>()));
    note_.Clear(rdoUnit->isChecked() ? "JournalTypeID" : "UnitID");
    if (rdoUnit->isChecked())
        note_.Set("UnitID", FrameData()->unitID);
    else
        note_.Set("JournalTypeID", GetParty()->GetCaseBookID());
    note_.Post();
    const DataRowID id(notes_.SaveNotes(note_));
    DataSaved();
    if (viewState == vsNew)
        PostDataRowNew(id);
    else
        PostDataRowUpdated(id);
    GoOnAsEditor(*this, id);
    note_ = notes_.GetNote(id.value);
    return true;
}

void TfrmYellowNoteEdit::Print()
{
    notes_.PrintNotes("YellowNote_Card1", false, viewState == vsView ? notes_.GetNote(dataRowID.value) : note_);
}

#include "moc_yellownote_overview.cpp"
