#include "modules/journal/yellownote_overview.h"
#include "controls/imagelists.h"
#include "core/base/dates.h"

QList<Column<YellowNote>> TfrmYellowNoteOverView::Columns()
{
    using N = YellowNote;
    return {{"CreatedDate", tr("Date"), 130, &N::createdDate, [](const N &note) { return DateTimeToShortString(note.createdDate); }},
            Column<N>("CreatedBy", tr("Init"), 30, &N::createdBy, [](const N &note) { return FrameData()->GetUser(note.createdBy).initial; }).ByText(),
            Column<N>("JournalTypeID", {}, 30, &N::caseBookID,
                      [](const N &) { return QString(); }).Images(&ImageModule2().Common_Images16,
                                                                  [](const N &note) { return note.IsForUnit() ? 6 : 4; }),
            Column<N>("Text", tr("Text"), 100, &N::text, [](const N &note) { return note.text.simplified(); }).AutoWidth()};
}

TfrmYellowNoteOverView::TfrmYellowNoteOverView(QWidget *parent, TZVYellowNoteData &notes)
    : ListOf(parent, tr("Yellow note"), Columns(), &YellowNote::id), notes_(notes)
{
    helpContext = 106001;
    SetCanPrint(true);
    AddTool("btnNew", tr("&New"), "new", [this] { OpenFrame(mcEdit, vsNew); });
    AddTool(ttEdit, WithCurrent([this](const YellowNote &note) { OpenRow(mcEdit, vsEdit, note); }));
    AddTool(ttView, WithCurrent([this](const YellowNote &note) { OpenRow(mcEdit, vsView, note); }));
    AddTool("btnPopUp", tr("Popup..."), "yellownote", [this] { OpenFrame(mcPopUp, vsNone, DataRowID(-1), "ForcePopUp"); });
    AddTool(ttDelete, [this] { Delete(); });
    AddSettingsTool();
}

void TfrmYellowNoteOverView::UpdateButtons()
{
    ListOf::UpdateButtons();
    Tool("btnPopUp")->setEnabled(TreeList->GetRowCount());
}

// One's own note is opened to go on writing.
void TfrmYellowNoteOverView::Open(const YellowNote &note)
{
    const bool isOwn = FrameData()->GetCurrentUserDataID(note.createdBy) == FrameData()->GetCurrentUserDataID(FrameData()->user.userDataID);
    OpenRow(mcEdit, isOwn ? vsEdit : vsView, note);
}

void TfrmYellowNoteOverView::DeleteRows(const std::vector<YellowNote> &notes)
{
    notes_.DeleteNotes(notes);
    for (const YellowNote &note : notes)
        PostDataRowDeleted(DataRowID(note.id));
}

TfrmYellowNoteEdit::TfrmYellowNoteEdit(QWidget *parent, TZVYellowNoteData &notes)
    : EditFrame(parent, {tr("New yellow note"), tr("Edit yellow note"), tr("View yellow note")}), notes_(notes), preview_(new TfrmPreViewRich),
      memText(static_cast<QPlainTextEdit *>(ui::MakeField("memText", {}, QMetaType::fromType<QString>()))), rdoUnit(new QRadioButton(tr("This unit"))),
      rdoJournal(new QRadioButton(tr("This casebook")))
{
    using namespace ui;
    helpContext = 106002;
    owner = RowOwner::Person;
    SetCanPrint(true);
    rdoUnit->setObjectName("rdoUnit");
    rdoJournal->setObjectName("rdoJournal");
    rdoUnit->setIcon(ImageModule2().Common_Images16.Get(6));
    rdoJournal->setIcon(ImageModule2().Common_Images16.Get(4));
    rdoUnit->setChecked(true);
    SetForm(page(memText, group(tr("Show this yellow note for users of"), rdoUnit, rdoJournal)), page(preview_));
    OfferEdit(tr("Edit"));
    on(memText, &QPlainTextEdit::textChanged, this, [this] { DataChanged(); });
    on(rdoUnit, &QRadioButton::toggled, this, [this] { DataChanged(); });
}

void TfrmYellowNoteEdit::LoadUserSettings(TRegItem *node)
{
    EditFrame::LoadUserSettings(node);
    (TZVCustomSettings(node).Read<YellowNoteSettings>().defaultNewUnit ? rdoJournal : rdoUnit)->setChecked(true);
}

// The text ends with a line that says who writes, and when.
void TfrmYellowNoteEdit::ShowRows()
{
    if (IsView())
        return notes_.FillPreview(*preview_, key.Number());
    QString text;
    if (!IsNew()) {
        const auto note = FromRow<YellowNote>(rows.first());
        text = note.text + "\n\n";
        (note.IsForUnit() ? rdoUnit : rdoJournal)->setChecked(true);
    }
    if (GetParty()->GetContainerKind() == ckPatAdmin) {
        rdoJournal->setEnabled(false);
        rdoUnit->setChecked(true);
    }
    memText->setPlainText(text + DateTimeToXMLDate(Today()) + "  " + FrameData()->user.initial + '\n');
    memText->moveCursor(QTextCursor::End);
}

void TfrmYellowNoteEdit::WriteRows(Recordsets &copies)
{
    Recordset &note = copies.first();
    note.Set("Text", ui::FieldValue(memText, QMetaType::fromType<QString>()));
    note.Clear(rdoUnit->isChecked() ? "JournalTypeID" : "UnitID");
    if (rdoUnit->isChecked())
        note.Set("UnitID", FrameData()->unitID);
    else
        note.Set("JournalTypeID", GetParty()->GetCaseBookID());
}

void TfrmYellowNoteEdit::Print()
{
    notes_.PrintNotes("YellowNote_Card1", false, IsView() ? notes_.GetNote(key.Number()) : rows.first());
}

#include "moc_yellownote_overview.cpp"
