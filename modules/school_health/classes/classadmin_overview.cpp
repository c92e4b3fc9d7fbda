#include "modules/school_health/classes/classadmin_overview.h"
#include "controls/fields/dayfield.h"
#include "controls/fields/monthcalendar.h"
#include "controls/imagelists.h"
#include "controls/richtext/richpreview.h"
#include "core/base/checkedprogram.h"
#include "frames/casebookprintout.h"
#include "framework/modulesettings.h"
#include "modules/school_health/classes/schoolnotes.h"

using namespace school;

namespace {
enum { colKey, colGrade, colImage, colName, colInitial, colVersion };
enum { imageNote = 2, imageContact, imageGirl, imageBoy };
enum { byName = 1, byNumber, byGrade };

struct TZVClassAdminSettings {
    int year = 0, school = 0, schoolClass = 0, gender = 0, order = 0;

    static constexpr auto Fields()
    {
        using S = TZVClassAdminSettings;
        return std::tuple{Field{"SchoolYearOverview", &S::year}, Field{"SchoolOverview", &S::school}, Field{"SchoolClassOverview", &S::schoolClass},
                          Field{"GenderOverview", &S::gender}, Field{"SortOrderOverview", &S::order}};
    }
};
}

TfrmClassAdminOverView::TfrmClassAdminOverView(QWidget *parent)
    : OfModule(parent, tr("School classes"), new TfrmPreViewRich), ddSelectDate(ui::DayField("ddSelectDate")),
      cboSchoolYear(Choice("cboSchoolYear")), cboSchool(Choice("cboSchool")), cboClass(Choice("cboClass")), rdoKon(new GenderChoice),
      chkNew(ui::MakeField<QCheckBox>("chkNew", tr("Changes since last pupil import"))), lblNUmberOfPupils(ui::MakeField<QLabel>("lblNUmberOfPupils"))
{
    using namespace ui;
    helpContext = 121001;
    SetCanPrint(true);
    AddTool("btnAddNotes", tr("&New"), "new", [this] { OpenNote(mcCustom1, vsNew); });
    AddTool("btnEditNote", tr("&Edit"), "edit", [this] { OpenNote(mcCustom1, vsEdit); });
    AddTool("btnView", tr("&View"), "view", [this] { OpenNote(mcView, vsView); });
    AddTool("btnDeleteNote", tr("&Delete"), "delete", [this] { DeleteNote(); });
    AddTool("btnNew", tr("&Admin"), "school", [this] { Administer(); });
    AddTool("btnOpenJournal", tr("&Open casebook..."), "casebook", [this] { View(); });
    AddTool("btnPrintCasebook", tr("Print casebook..."), "print", [this] {
        QList<PatientID> pupils;
        for (const TExportFields &pupil : ChosenPupils())
            pupils << pupil.patientID;
        PrintCaseBooks(this, tpSchool, pupils);
    });
    AddTool("btnImport", tr("Import"), "import", [this] { Import(); });
    AddTool("btnSendCaseBook", tr("Send casebook..."), "sendcasebook", [this] { SendCaseBooks(); });
    AddTool("btnResetChanges", tr("Reset changes"), "undo", [this] { ResetChanges(); });
    AddTool("btnSchoolNote", tr("School activities"), "note", [this] { ShowActivities(); });

    TreeList->AddColumn({}, 200);
    TreeList->AddColumn({}, 36);
    TreeList->AddColumn({}, 24).SetImages(&ZVImageModule().ClassAdmin_ActionIcon16);
    TreeList->AddColumn(tr("Name"), 200).SetAutoWidth(true);
    TreeList->AddColumn(tr("Init"), 40);
    TreeList->AddColumn(tr("Ver"), 30).SetAlignment(1);
    TreeList->SubTreeList->SetSortByHeader(false);
    TreeList->SubTreeList->SetIncSearch(colKey);
    on(TreeList->SubTreeList, &TZVCustomcxTreeList::Expanding, this, [this](TZVTreeListRow *row) { ExpandGroup(row); });

    order_.addButton(MakeField<QRadioButton>("btnName", tr("Na&me")), byName);
    order_.addButton(MakeField<QRadioButton>("btnBirthdate", tr("Patient &ID")), byNumber);
    order_.addButton(MakeField<QRadioButton>("btnGrade", tr("&Grade")), byGrade);
    order_.button(byName)->setChecked(true);
    ShowSlidePanel(column(group(tr("Selection"), above(tr("View Date:"), ddSelectDate), above(tr("School year:"), cboSchoolYear),
                                above(tr("School:"), cboSchool), above(tr("Class:"), cboClass), chkNew),
                          group(tr("Count"), above(tr("N&umber of pupils:"), lblNUmberOfPupils)), rdoKon,
                          group(tr("Sort order"), order_.button(byName), order_.button(byNumber), order_.button(byGrade)), stretch()));
    static_cast<QBoxLayout *>(rdoKon->layout())->setDirection(QBoxLayout::LeftToRight);        // or "Grade" is below the edge of a small screen
    ZVSlidePanel->SetOpenWidth(260);
    for (QComboBox *const inTitle : {cboSchoolYear, cboSchool})
        SetHidesRows(inTitle, false);

    TreeList->SubTreeList->WhyEmpty = [this] { return HasChoice(cboSchoolYear) ? WhatToChoose(cboSchool) : tr("Choose a school year at the right, in \"Selection\"."); };
    const auto anew = [this] { LoadClasses(), Refresh(); };
    on(cboSchoolYear, &QComboBox::activated, this, anew);
    on(cboSchool, &QComboBox::activated, this, anew);
    on(ddSelectDate, &TZVDropDownMonthCalendar::EditValueChanged, this, anew);
    const auto refresh = [this] { Refresh(); };
    on(cboClass, &QComboBox::activated, this, refresh);
    on(chkNew, &QCheckBox::clicked, this, refresh);
    on(rdoKon, &GenderChoice::Click, this, refresh);
    on(&order_, &QButtonGroup::idClicked, this, refresh);
}

void TfrmClassAdminOverView::InitFrame()
{
    const auto stored = ModuleSettings(miClassAdmin).Read<TZVClassAdminSettings>();
    LoadChoices(SchoolYearID(stored.year), AddressID(stored.school), SchoolClassID(stored.schoolClass));
    rdoKon->SetIndex(stored.gender);
    if (QAbstractButton *const order = order_.button(stored.order))
        order->setChecked(true);
    ListFrame::InitFrame();
}

void TfrmClassAdminOverView::SaveUserSettings(TRegItem *settings)
{
    TZVCustomSettings(settings).Write(
        TZVClassAdminSettings{StoredChoice(cboSchoolYear), StoredChoice(cboSchool), StoredChoice(cboClass), rdoKon->GetIndex(), order_.checkedId()});
}

void TfrmClassAdminOverView::LoadChoices(SchoolYearID year, AddressID school, SchoolClassID schoolClass)
{
    FillChoice(cboSchoolYear, Ask(&IClassAdmin::GetSchoolYears), "SchoolYearID");
    FillSchools(cboSchool, SchoolsOfSession());
    Choose(cboSchoolYear, year.value);
    Choose(cboSchool, school.value);
    LoadClasses();
    Choose(cboClass, schoolClass.value);
}

void TfrmClassAdminOverView::LoadClasses()
{
    FillClasses(cboClass, Year(), School(), tr("All classes"));
    setWindowTitle(tr("School classes") + (cboClass->count() ? "  " + cboSchool->currentText() + ' ' + cboSchoolYear->currentText() : QString()));
}

// The number is that of a class with a new note; without one the administration may have changed anything.
void TfrmClassAdminOverView::DataRowUpdated(TModuleID, DataRowID id)
{
    toOpen_ = SchoolClassID(id.value);
    if (!id)
        LoadChoices(Year(), School(), Class());
}

TfrmClassAdminOverView::Node TfrmClassAdminOverView::NodeOf(const TZVTreeListRow *row)
{
    const Node *const node = row ? std::any_cast<Node>(&row->GetObject()) : nullptr;
    return node ? *node : Node();
}

RowKey TfrmClassAdminOverView::KeyOf(const TZVTreeListRow &row) const
{
    const Node node = NodeOf(&row);
    return node.note.isEmpty() ? RowKey(QString("%1 %2 %3").arg(node.kind).arg(node.schoolClass.value).arg(node.id)) : RowKey(node.note).At(node.id);
}

void TfrmClassAdminOverView::Fill()
{
    const Node before = Current();
    if (!toOpen_)
        toOpen_ = before.schoolClass;
    LoadTree();
    // Of the class that is open, which has only now been read. Not in place of a note or pupil that a colleague has deleted: "Delete" asks
    // nothing, and would take another note, and "Print casebook..." another pupil.
    if (before.note.isEmpty() && !before.pupil)
        TreeList->SelectFirstRow();
}

void TfrmClassAdminOverView::LoadTree()
{
    const UpdateLock lock(TreeList);
    TreeList->Clear();
    lblNUmberOfPupils->clear();
    if (!Year() || !School())
        return;
    if (!HasChoice(cboClass))
        cboClass->setCurrentIndex(0);
    Recordset classes = Ask(&IClassAdmin::GetSchoolClasses, Year(), School(), chkNew->isChecked());
    SchoolClassID toOpen = std::exchange(toOpen_, {});
    if (Class() || !classes.Locate("ClassID", toOpen))
        toOpen = {};
    for (classes.First(); !classes.Eof(); classes.Next()) {
        const auto id = classes.Get<SchoolClassID>("ClassID");
        if (Class() && id != Class())
            continue;
        if (!toOpen)
            toOpen = id;
        TZVTreeListRow *const top = TreeList->AddRow(0, id == toOpen, classes.Text("Name"));
        top->SetRowKind(rkGroup);
        top->SetObject(Node{Node::Class, id});
        for (const auto &[kind, caption] : {std::pair(Node::Contacts, tr("Contact persons")), {Node::Notes, tr("Notes")}, {Node::Pupils, tr("Pupils")}}) {
            TZVTreeListRow *const group = top->AddChild(caption);
            group->SetRowKind(rkGroup);
            group->SetObject(Node{kind, id});
            group->SetHasChildren(true);
            group->SetExpanded(id == toOpen);
        }
        if (id == toOpen) {
            top->SetExpanded(true);
            TreeList->SetSelectedRow(top->GetIndex());
        }
    }
    UpdatePupilCount();
}

void TfrmClassAdminOverView::ExpandGroup(TZVTreeListRow *group)
{
    const Node node = NodeOf(group);
    if (group->GetChildCount())
        return;
    if (node.kind == Node::Pupils)
        LoadPupils(group, node.schoolClass);
    if (node.kind == Node::Contacts)
        for (Recordset person = Ask(&IClassAdmin::GetClassMembers, node.schoolClass); !person.Eof(); person.Next()) {
            TZVTreeListRow *const row = group->AddChild(person.Text("Description"));
            row->SetObject(Node{Node::Contact, node.schoolClass, person.Int("PersonID")});
            row->GetCell(colImage)->SetImageIndex(imageContact);
            row->GetCell(colName)->SetText(person.Text("Name") + (person.Text("Title").isEmpty() ? QString() : " (" + person.Text("Title") + ')'));
        }
    if (node.kind == Node::Notes)
        for (Recordset note = Ask(&IClassAdmin::GetClassNotes, node.schoolClass); !note.Eof(); note.Next()) {
            TZVTreeListRow *const row = group->AddChild(DayText(note.Date("Created")));
            row->SetObject(Node{Node::Note, node.schoolClass, note.Int("Version"), note.Text("NoteID")});
            row->GetCell(colImage)->SetImageIndex(imageNote);
            for (const auto &[column, field] : {std::pair(colName, "Title"), {colInitial, "Initial"}, {colVersion, "Version"}})
                row->GetCell(column)->SetText(note.Text(field));
        }
}

void TfrmClassAdminOverView::LoadPupils(TZVTreeListRow *group, SchoolClassID schoolClass)
{
    Recordset pupil = Ask(&IClassAdmin::GetClassPupils, schoolClass, ddSelectDate->GetDate(), chkNew->isChecked());
    pupil.SetSort(order_.checkedId() == byNumber ? "CodeNumber" : order_.checkedId() == byGrade ? "Grade ASC,Name ASC" : "Name ASC");
    for (; !pupil.Eof(); pupil.Next()) {
        const QString sex = pupil.Text("Sex").trimmed();
        if (!rdoKon->Shows(sex))
            continue;
        TZVTreeListRow *const row = group->AddChild(CodeNumberText(pupil));
        row->SetObject(Node{Node::Pupil, schoolClass, pupil.Int("SAID"), {}, pupil.Get<PatientID>("PatientID")});
        const QString name = pupil.Text("Name");
        row->GetCell(colName)->SetText(pupil.Date("EndDate").Day() == Today() ? tr("%1 (left today)").arg(name) : name);     // from tomorrow he is not listed
        if (SexImage(sex) >= 0) {
            row->GetCell(colGrade)->SetText(pupil.Text("Grade"));
            row->GetCell(colImage)->SetImageIndex(sex == "M" ? imageBoy : imageGirl);
        }
    }
}

void TfrmClassAdminOverView::UpdatePupilCount()
{
    const int count = Ask(&IClassAdmin::GetNumberOfPupils, Class(), School(), Year(), ddSelectDate->GetDate(), chkNew->isChecked()).Int("NumberOfPupils");
    lblNUmberOfPupils->setText(count ? QString::number(count) : QString());
}

TDynExportFieldsArray TfrmClassAdminOverView::ChosenPupils() const
{
    TDynExportFieldsArray pupils;
    for (const TZVTreeListRow *const row : TreeList->GetCheckedCount() ? TreeList->GetCheckedRows() : std::vector{TreeList->GetFocusedRow()})
        if (const Node node = NodeOf(row); node.kind == Node::Pupil)
            pupils.append({.patientID = node.pupil, .attendanceID = node.id});
    return pupils;
}

void TfrmClassAdminOverView::UpdateButtons()
{
    const Node::Kind kind = Current().kind;
    Tool("btnAddNotes")->setEnabled(kind == Node::Note || kind == Node::Notes);
    for (const char *const name : {"btnEditNote", "btnView", "btnDeleteNote"})
        Tool(name)->setEnabled(kind == Node::Note);
    Tool("btnOpenJournal")->setEnabled(kind == Node::Pupil);
    for (const char *const name : {"btnPrintCasebook", "btnSendCaseBook"})
        Tool(name)->setEnabled(kind == Node::Pupil && !ChosenPupils().isEmpty());
    Tool("btnResetChanges")->setVisible(chkNew->isChecked());
    Tool("btnSchoolNote")->setEnabled(Year() && School());
}

void TfrmClassAdminOverView::UpdatePreView()
{
    TfrmPreViewRich &preview = *RichPreView();
    const Node node = IsPreViewOpen() ? Current() : Node();
    if (node.kind == Node::Pupil) {
        TZVClassAdminData::PreviewPupil(preview, node.id);
    } else if (node.kind == Node::Note) {
        TZVClassAdminData::PreviewClassNote(preview, node.note, node.id);
    } else if (node.kind == Node::Contact) {
        TZVClassAdminData::PreviewContactPerson(preview, node.id, node.schoolClass);
    } else {
        preview.ClearPreview();
    }
}

void TfrmClassAdminOverView::Print()
{
    SetHidesRows(chkNew, false);            // on paper are all pupils
    const auto told = TellOnPaper(*ZVSlidePanel->SlideScrollBox);
    SetHidesRows(chkNew, true);
    if (Year() && School())
        Module().PrintClassList("ClassAdmin_List1", ddSelectDate->GetDate(), Class(), Year(), School(), rdoKon);
}

void TfrmClassAdminOverView::OpenNote(TModuleClass kind, TViewState state)
{
    const Node node = Current();
    OpenFrame(kind, state, DataRowID(-1), ClassNoteParams{School(), Year(), node.schoolClass, state == vsNew ? QString() : node.note, node.id}.Text());
}

void TfrmClassAdminOverView::DeleteNote()
{
    const Node note = Current();
    auto reload = qScopeGuard([this] { guarded(this, [this] { Refresh(); }); });        // a refusal shows what a colleague has written
    Ask(&IClassAdmin::DeleteClassNote, note.note, note.id);
    reload.dismiss();
    const int row = TreeList->GetSelectedRow();
    TreeList->DeleteRow(row);
    TreeList->SetSelectedRow(row - 1);
    TreeList->SubTreeList->ResetSelectRow();
    UpdatePreView();
    UpdateButtons();
}

void TfrmClassAdminOverView::Administer()
{
    TZVParamList params;
    for (const int id : {School().value, Year().value, Current().schoolClass.value})
        if (id > 0)
            params.AddRaw(QString::number(id));
    OpenFrame(mcNew, vsNew, DataRowID(-1), params.GetText());
}

void TfrmClassAdminOverView::Import()
{
    TframeFormat format(this);
    if (format.ShowModal() != mrOk || format.SelectedFormat().isEmpty())
        return;
    Recordset importers = Ask(&IAdminSchoolImportPlugin::GetImportPlugins);
    // Every user of the computer can read a command line, but not the variables of another's process.
    const QMap<QString, QString> variables{{"ZRK_TICKET", QString::fromLatin1(FrameData()->ticket.Secret())}};
    if (!importers.Locate("Description", format.SelectedFormat()) || !StartCheckedProgram(importers.Bytes("EXE"),
                                                                                          {"N", "N", "N", FrameData()->host, "-"},
                                                                                          variables))
        Tell(tr("Import file is not installed"));
}

void TfrmClassAdminOverView::SendCaseBooks()
{
    TZVExport dialog(this);
    dialog.SetExportKind('S');
    dialog.SetExportFields(ChosenPupils());
    dialog.ShowModal();
    for (TZVTreeListRow *const row : TreeList->GetCheckedRows())
        if (const Node node = NodeOf(row); node.kind == Node::Pupil && !dialog.IsLeft(node.pupil))
            row->SetChecked(false);
    Refresh();                      // attendances have ended, also after Cancel some may have
    PostDataRowUpdated({});
}

void TfrmClassAdminOverView::ResetChanges()
{
    const WaitCursor wait;
    Ask(&IClassAdmin::ResetImportChanges, Class(), School(), Year());
    Refresh();
}

void TfrmClassAdminOverView::ShowActivities()
{
    TSchoolNotes dialog(this, School(), Year());
    dialog.setWindowTitle(tr("Activities on %1 during school year %2").arg(cboSchool->currentText(), cboSchoolYear->currentText()));
    dialog.ShowModal();
    PostDataRowNew();
}

TframeFormat::TframeFormat(QWidget *owner) : TZVStoredPosForm(owner, "frameFormat"), cboFormat(Choice("cboFormat", ui::Wide::LongChoice))
{
    using namespace ui;
    setWindowTitle(tr("Import format"));
    helpContext = HelpContext(121005);
    for (Recordset importer = Ask(&IAdminSchoolImportPlugin::GetImportPlugins); !importer.Eof(); importer.Next())
        cboFormat->addItem(importer.Text("Description"));
    cboFormat->setCurrentIndex(0);
    setLayout(column(line(tr("Import format:"), cboFormat), ButtonRow({.okName = "btnOk"})));
}

#include "moc_classadmin_overview.cpp"
