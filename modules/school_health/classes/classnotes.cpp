#include "modules/school_health/classes/classnotes.h"

using namespace school;

TfrmEditNotes::TfrmEditNotes(QWidget *parent)
    : EditFrame(parent, {tr("New class note"), tr("Edit class note"), tr("Class note")}), cboSchool(Choice("cboSchool", ui::Wide::Name)),
      cboSchoolYear(Choice("cboSchoolYear", ui::Wide::LongChoice)), cboClass(Choice("cboClass", ui::Wide::LongChoice)),
      txtHeading(ui::MakeField<QLineEdit>("txtHeading")), txtNote(ui::MakeField<QPlainTextEdit>("txtNote"))
{
    using namespace ui;
    helpContext = 121007;
    SetFieldSize(txtHeading, 50);
    SetForm(page(line(tr("School:"), cboSchool), line(tr("Schoolyear:"), cboSchoolYear), line(tr("Class:"), cboClass),
                 line(tr("Heading:"), txtHeading), line(tr("Note:"), txtNote)));
    OfferVersion();
    for (QComboBox *const choice : {cboSchool, cboSchoolYear})
        on(choice, &QComboBox::activated, this, [this] { LoadClasses(), UpdateButtons(); });
    on(cboClass, &QComboBox::activated, this, [this] { UpdateButtons(); });
    on(txtHeading, &QLineEdit::textChanged, this, [this] { DataChanged(); });
    on(txtNote, &QPlainTextEdit::textChanged, this, [this] { DataChanged(); });
}

void TfrmEditNotes::FillChoices()
{
    params_ = ClassNoteParams::Of(Command().params);
    FillChoice(cboSchoolYear, Ask(&IClassAdmin::GetSchoolYears), "SchoolYearID");
    FillSchools(cboSchool, Ask(&IClassAdmin::GetSchools));
    Choose(cboSchoolYear, params_.year.value);
    if (params_.schoolClass)
        Choose(cboSchool, params_.school.value);
    LoadClasses();
    Choose(cboClass, params_.schoolClass.value);
}

void TfrmEditNotes::LoadClasses()
{
    FillClasses(cboClass, Chosen<SchoolYearID>(cboSchoolYear), Chosen<AddressID>(cboSchool));
}

void TfrmEditNotes::ShowRows()
{
    ui::SetFieldValue(txtHeading, rows.first().Text("Title"));
    ui::SetFieldValue(txtNote, rows.first().Text("Note"));
    for (QComboBox *const choice : {cboSchool, cboSchoolYear, cboClass})
        choice->setEnabled(IsNew());
    if (HasChoice(cboClass))
        txtHeading->setFocus();
}

void TfrmEditNotes::UpdateButtons()
{
    EditFrame::UpdateButtons();
    if (!HasChoice(cboClass))
        Tool("btnSave")->setEnabled(false);
}

bool TfrmEditNotes::MayBeSaved()
{
    if (txtNote->toPlainText().isEmpty())
        return ui::Refuse(txtNote, tr("Please enter a note."), mtConfirmation);
    return HasChoice(cboClass) || ui::Refuse(cboClass, tr("Please choose a class."), mtInformation);
}

void TfrmEditNotes::WriteRows(Recordsets &copies)
{
    Recordset &note = copies.first();
    note.Set("Note", txtNote->toPlainText());
    note.Set("Title", txtHeading->text());
    if (IsNew())
        note.Set("ClassID", Chosen(cboClass));
}

std::optional<RowKey> TfrmEditNotes::StoreRows(const Recordsets &copies)
{
    if (!Ask(&IClassAdmin::SaveClassNote, copies.first()))
        return std::nullopt;
    SelectStoredRow(*this, rowCommand, copies.first().Text("NoteID"));
    return RowKey();            // of a new one the server does not tell the key, so the frame cannot go on with what it has stored
}

TfrmClassAdminView::TfrmClassAdminView(QWidget *parent) : ViewFrame(parent, tr("Class administration"))
{
    helpContext = 121007;
    OfferVersions([this] { return Ask(&IClassAdmin::GetClassNoteVersions, params_.note); });
}

void TfrmClassAdminView::InitFrame()
{
    TZVSlideFrame::InitFrame();
    const TZVModuleParamCommand command(GetCommandParams());
    params_ = ClassNoteParams::Of(command.params);
    if (viewState == vsView && !params_.note.isEmpty())
        return ShowVersion(params_.version);

    VersionInfo->hide();
    Tool("btnEdit")->setVisible(false);
    if (viewState != vsView)
        return;
    const int attendance = command.GetDataRowID().value;
    CheckPatientOfRow(*GetParty(), Ask(&IClassAdmin::GetPupilAttendance, attendance));
    setWindowTitle(tr("School attendance"));
    helpContext = 121003;
    TZVClassAdminData::PreviewSchoolAttendance(*PreView, attendance);
}

void TfrmClassAdminView::Edit()
{
    params_.version = VersionInfo->GetVersion();
    OpenFrame(mcCustom1, vsEdit, DataRowID(-1), params_.Text());
}

#include "moc_classnotes.cpp"
