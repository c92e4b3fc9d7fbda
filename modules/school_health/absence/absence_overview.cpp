#include "modules/school_health/absence/absence_overview.h"
#include "controls/fields/dayfield.h"
#include "controls/fields/monthcalendar.h"
#include "controls/richtext/richpreview.h"
#include "framework/modulesettings.h"

using namespace school;

namespace {
struct TZVPupilAbsenceSettings {
    int school = 0, schoolClass = 0;

    static constexpr auto Fields()
    {
        return std::tuple{Field{"SchoolAbsenceOverview", &TZVPupilAbsenceSettings::school},
                          Field{"SchoolClassAbsenceOverview", &TZVPupilAbsenceSettings::schoolClass}};
    }
};
}

// A row's data is its absence, its tag the pupil; the tag of a heading is the class.
TfrmPupilAbsenceOverView::TfrmPupilAbsenceOverView(QWidget *parent)
    : OfModule(parent, tr("Current Absence"), new TfrmPreViewRich), cboSchool(Choice("cboSchool")), cboClass(Choice("cboClass")),
      cboDatumFom(ui::DayField("cboDatumFom")), btnBirthdate(ui::MakeField<QRadioButton>("btnBirthdate", tr("PatientID")))
{
    using namespace ui;
    helpContext = 122001;
    SetCanPrint(true);
    SetMessageFlags(hfAnyParty);
    AddTool("btnAdd", tr("&New"), "new", [this] { OpenFrame(mcNew, vsNew); });
    AddTool(ttEdit, [this] { Open(mcEdit, vsEdit); });
    AddTool(ttView, [this] { View(); });
    AddTool(ttDelete, [this] { Delete(); });
    AddTool("btnOpenJournal", tr("&Open casebook..."), "casebook", [this] { OpenCaseBook(PatientID(TreeList->GetFocusedRow()->GetTag())); });

    for (const auto &[caption, width] : {std::pair(tr("Patient ID"), 145), {tr("Name"), 130}, {tr("From"), 75}, {tr("To"), 75}})
        TreeList->AddColumn(caption, width);
    TreeList->AddColumn(tr("Hours"), 40).SetAlignment(1);
    TreeList->AddColumn(tr("Cause:"), 65);
    TreeList->AddColumn(tr("Reported by:"), 100);
    TreeList->AddColumn(tr("Comment"), 70).SetSingleLine(true).SetAutoWidth(true);
    TreeList->SubTreeList->SetSortByHeader(false);
    on(TreeList->SubTreeList, &TZVCustomcxTreeList::Expanding, this, [this](TZVTreeListRow *row) { LoadAbsences(row); });

    auto *const byName = MakeField<QRadioButton>("btnName", tr("Name"));
    byName->setChecked(true);
    ShowSlidePanel(column(group(tr("Selection"), above(tr("School:"), cboSchool), above(tr("Date:"), cboDatumFom), above(tr("Class:"), cboClass)),
                          group(tr("Sort by"), btnBirthdate, byName), stretch()));
    TreeList->SubTreeList->WhyEmpty = [this] { return WhatToChoose(cboSchool); };
    const auto anew = [this] { LoadClasses(), Refresh(); };
    on(cboSchool, &QComboBox::activated, this, anew);
    on(cboDatumFom, &TZVDropDownMonthCalendar::EditValueChanged, this, anew);
    on(cboClass, &QComboBox::activated, this, [this] { Refresh(); });
    on(btnBirthdate, &QRadioButton::toggled, this, [this] { Refresh(); });
}

void TfrmPupilAbsenceOverView::InitFrame()
{
    const auto stored = ModuleSettings(miAbsence).Read<TZVPupilAbsenceSettings>();
    FillSchools(cboSchool, SchoolsOfSession());
    Choose(cboSchool, stored.school);
    LoadClasses();
    Choose(cboClass, stored.schoolClass);
    ListFrame::InitFrame();
}

void TfrmPupilAbsenceOverView::SaveUserSettings(TRegItem *settings)
{
    TZVCustomSettings(settings).Write(TZVPupilAbsenceSettings{StoredChoice(cboSchool), StoredChoice(cboClass)});
}

void TfrmPupilAbsenceOverView::DataRowUpdated(TModuleID, DataRowID id)
{
    toOpen_ = Ask(&IClassAdmin::GetPupilAttendance, Ask(&IAbsence::GetAbsence, id.value).Int("SAID")).Get<SchoolClassID>("ClassID");
}

// Those of the school year that the day is in.
void TfrmPupilAbsenceOverView::LoadClasses()
{
    SchoolYearID year;
    for (Recordset one = Ask(&IClassAdmin::GetSchoolYears); !one.Eof(); one.Next())
        if (Holds(one, cboDatumFom->GetDate()))
            year = one.Get<SchoolYearID>("SchoolYearID");
    FillClasses(cboClass, year, Chosen<AddressID>(cboSchool), tr("All classes"));
}

void TfrmPupilAbsenceOverView::Fill()
{
    const TZVTreeListRow *const chosen = TreeList->GetFocusedRow();
    const bool isFirst = !chosen;
    if (chosen && !toOpen_)
        toOpen_ = SchoolClassID((GetSelectedAbsenceID() > 0 ? chosen->GetParent() : chosen)->GetTag());
    LoadClassRows();
    if (isFirst)                        // later not another pupil's: the next "Delete" would mean his
        TreeList->SelectFirstRow();     // of the class that is open, which has only now been read
}

void TfrmPupilAbsenceOverView::LoadClassRows()
{
    const UpdateLock lock(TreeList);
    TreeList->Clear();
    const int toOpen = std::exchange(toOpen_, {}).value;
    if (!cboClass->count())
        return;
    TZVTreeListRow *open = nullptr;
    for (Recordset one = Ask(&IAbsence::GetSchoolAbsenceClasses, Chosen<AddressID>(cboSchool), cboDatumFom->GetDate()); !one.Eof(); one.Next()) {
        if (Chosen(cboClass) && one.Int("ClassID") != Chosen(cboClass))
            continue;
        TZVTreeListRow *const row = TreeList->AddRow(0, false, one.Text("ClassName"));
        row->SetRowKind(rkGroup);
        row->SetTag(one.Int("ClassID"));
        row->SetHasChildren(true);
        if (!open || row->GetTag() == toOpen)
            open = row;
    }
    if (open) {
        open->SetExpanded(true);
        TreeList->SetSelectedRow(open->GetIndex());
    }
}

void TfrmPupilAbsenceOverView::LoadAbsences(TZVTreeListRow *schoolClass)
{
    if (schoolClass->GetChildCount())
        return;
    Recordset absence = Ask(&IAbsence::GetClassAbsences, SchoolClassID(schoolClass->GetTag()), cboDatumFom->GetDate());
    for (absence.SetSort(btnBirthdate->isChecked() ? "CodeNumber" : "Name"); !absence.Eof(); absence.Next()) {
        TZVTreeListRow *const row = schoolClass->AddChild(CodeNumberText(absence));
        row->SetData(absence.Int("SchoolAbsenceID"));
        versions_[row->GetData()] = absence.Int("RowVersion");
        row->SetTag(absence.Int("PatientID"));
        int column = 1;
        for (const char *const field : {"Name", "StartDate", "EndDate", "Hours", "CauseText", "ReportedByText", "Comment"})
            row->GetCell(column++)->SetText(absence.Text(field));
    }
}

int TfrmPupilAbsenceOverView::GetSelectedAbsenceID() const
{
    return TreeList->GetFocusedRow() ? TreeList->GetFocusedRow()->GetData() : -1;
}

QList<int> TfrmPupilAbsenceOverView::TickedAbsences() const
{
    QList<int> ids;
    for (const TZVTreeListRow *const row : TreeList->GetCheckedRows())
        ids << row->GetData();
    return ids;
}

void TfrmPupilAbsenceOverView::UpdateButtons()
{
    for (const char *const name : {"btnEdit", "btnView", "btnOpenJournal"})
        Tool(name)->setEnabled(GetSelectedAbsenceID() > 0);
    Tool("btnDelete")->setEnabled(GetSelectedAbsenceID() > 0 || TreeList->GetCheckedCount());
}

void TfrmPupilAbsenceOverView::UpdatePreView()
{
    if (IsPreViewOpen() && GetSelectedAbsenceID() > 0)
        TZVAbsenceData::FillPreview(*RichPreView(), GetSelectedAbsenceID());
    else
        RichPreView()->ClearPreview();
}

void TfrmPupilAbsenceOverView::Open(TModuleClass kind, TViewState state)
{
    if (GetSelectedAbsenceID() > 0)
        OpenFrame(kind, state, DataRowID(GetSelectedAbsenceID()));
}

void TfrmPupilAbsenceOverView::Delete()
{
    const QList<int> ids = TreeList->GetCheckedCount() ? TickedAbsences() : QList{GetSelectedAbsenceID()};
    if (!ConfirmDelete())
        return;
    const auto tell = qScopeGuard([this] { PostDataRowDeleted({}); });
    ChangeRows([&] {
        for (const int id : ids)
            TZVAbsenceData::DeleteAbsence(id, versions_.value(id));
    });
}

void TfrmPupilAbsenceOverView::Print()
{
    const QList<int> ids = TickedAbsences();
    const auto card = [&](int index, bool direct) { return Module().PrintSchoolAbsence("Absence_Card1_MyWork", {Ask(&IAbsence::GetAbsence, ids[index])}, direct); };
    PrintCards(int(ids.size()), card, [this] { PrintList(); });
}

void TfrmPupilAbsenceOverView::PrintList()
{
    if (!HasChoice(cboClass))
        return void(Tell(tr("Before printing, please pick a schoolyear,school and a class(or all classes)")));
    QList<Recordset> classes;
    const auto told = TellOnPaper(*ZVSlidePanel->SlideScrollBox);      // each class is read below
    for (int index = 1; index < cboClass->count(); ++index)
        if (!Chosen(cboClass) || index == cboClass->currentIndex())
            classes << Ask(&IAbsence::GetClassAbsences, SchoolClassID(cboClass->itemData(index).toInt()), cboDatumFom->GetDate());
    Module().PrintSchoolAbsence("Absence_List1_MyWork", classes, false, cboDatumFom->GetDate());
}

#include "moc_absence_overview.cpp"
