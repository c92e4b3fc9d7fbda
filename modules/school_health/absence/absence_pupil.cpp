#include "modules/school_health/absence/absence_pupil.h"
#include "framework/customsettings.h"

using namespace school;

namespace {
constexpr char yearSetting[] = "SchoolYearAbsencePatientOverview";
}

QList<Column<PupilAbsence>> TfrmPupilAbsencePatientOverView::Columns()
{
    using A = PupilAbsence;
    return {{"from", tr("From"), 130, &A::start}, {"to", tr("To"), 90, &A::end}, {"hours", tr("Hours"), 40, &A::hours}, {"cause", tr("Cause"), 100, &A::cause},
            {"reportedBy", tr("Reported by"), 120, &A::reportedBy},
            Column<A>("comment", tr("Comment"), 100, &A::comment, [](const A &absence) { return absence.comment.simplified(); }).AutoWidth()};
}

TfrmPupilAbsencePatientOverView::TfrmPupilAbsencePatientOverView(QWidget *parent)
    : OfModule(parent, tr("Absence"), Columns(), &PupilAbsence::id), cboSchoolYear(Choice("cboSchoolYear")),
      btnDateDesc(ui::MakeField<QRadioButton>("btnDateDesc", tr("Date descending")))
{
    using namespace ui;
    helpContext = 122003;
    SetCanPrint(true);
    SetMessageFlags(hfAnyParty);
    AddTool("btnAdd", tr("&New"), "new", [this] { OpenFrame(mcNew, vsNew); });
    AddTool(ttEdit, WithCurrent([this](const PupilAbsence &absence) { OpenRow(mcEdit, vsEdit, absence); }));
    AddTool(ttView, [this] { View(); });
    AddTool(ttDelete, [this] { Delete(); });
    disconnect(TreeList->SubTreeList, &TZVCustomcxTreeList::RowDblClick, this, nullptr);
    on(TreeList->SubTreeList, &TZVCustomcxTreeList::RowDblClick, this, [this] {
        if (Current() && Current()->said)
            View();
    });
    Rows.group = [](const PupilAbsence &absence) {
        return absence.start > Today() ? tr("Future") : absence.end.IsEmpty() || absence.end >= Today() ? tr("Current") : tr("Previous");
    };

    auto *const ascending = MakeField<QRadioButton>("btnDateAsc", tr("Date ascending"));
    ascending->setChecked(true);
    ShowSlidePanel(column(group(tr("Selection"), above(tr("School year:"), cboSchoolYear)), group(tr("Sort order"), btnDateDesc, ascending), stretch()));
    on(btnDateDesc, &QRadioButton::toggled, this, [this] { Refresh(); });
    on(cboSchoolYear, &QComboBox::activated, this, [this] {
        year_ = cboSchoolYear->currentText();
        Refresh();
    });
}

void TfrmPupilAbsencePatientOverView::LoadUserSettings(TRegItem *settings)
{
    year_ = TZVCustomSettings(settings).ReadString(yearSetting, {});
}

void TfrmPupilAbsencePatientOverView::SaveUserSettings(TRegItem *settings)
{
    TZVCustomSettings(settings).WriteString(yearSetting, year_);
}

// The years are listed anew each time: the pupil may just have got his first absence of one.
Recordset TfrmPupilAbsencePatientOverView::AbsencesOfYear()
{
    Recordset absences = Ask(&IAbsence::GetPatientAbsences, GetParty()->GetPatient().patientID);
    QStringList years;
    for (; !absences.Eof(); absences.Next())
        years << absences.Text("SchoolYear");
    years.removeDuplicates();
    if (!years.contains(year_))
        year_ = years.value(0);
    cboSchoolYear->clear();
    for (const QString &year : std::as_const(years))
        cboSchoolYear->addItem(year, year);         // with a value, since the first does not stand for all
    cboSchoolYear->setCurrentIndex(int(years.indexOf(year_)));

    absences.SetOnFilterRecord([year = year_](const Recordset &one) { return one.Text("SchoolYear") == year; });
    absences.SetFiltered(true);
    absences.SetSort(btnDateDesc->isChecked() ? "StartDate Desc" : "StartDate Asc");
    return absences;
}

std::vector<PupilAbsence> TfrmPupilAbsencePatientOverView::Load()
{
    std::vector<PupilAbsence> absences = FromRows<PupilAbsence>(AbsencesOfYear());
    Rows.headings.clear();
    for (const QString &heading : {tr("Current"), tr("Future"), tr("Previous")})
        Rows.headings.push_back({.group = heading, .always = !absences.empty()});
    return absences;
}

void TfrmPupilAbsencePatientOverView::UpdateButtons()
{
    const bool isOwn = Current() && Current()->said;
    Tool("btnView")->setEnabled(Current());
    Tool("btnEdit")->setEnabled(isOwn);
    Tool("btnDelete")->setEnabled(isOwn || TreeList->GetCheckedCount());
}

void TfrmPupilAbsencePatientOverView::DeleteRows(const std::vector<PupilAbsence> &absences)
{
    const auto tell = qScopeGuard([this] { PostDataRowDeleted({}); });
    for (const PupilAbsence &absence : absences)
        if (absence.said)
            TZVAbsenceData::DeleteAbsence(absence.id, absence.version);
        else
            MessageDlgDefault(tr("Imported abscense can not be deleted"), mtConfirmation, mbOK);
}

TfrmAbsenceMini::TfrmAbsenceMini(QWidget *parent) : GridMini(parent, tr("Absence"))
{
    SetMessageFlags(hfAnyParty);
    SetAllowsNew(true);
}

QList<MiniGroup> TfrmAbsenceMini::Load(int)
{
    MiniGroup group{.widths = {165, 150}};
    for (Recordset one = Ask(&IAbsence::GetPatientAbsenceDates, GetParty()->GetPatient().patientID); !one.Eof(); one.Next()) {
        const bool isCurrent = Holds(one, Today());
        group.rows.append({(isCurrent ? '*' : ' ') + PeriodText(one), one.Text("CauseText")});
        if (isCurrent)
            group.SetFont(HighLightFont());
    }
    return {group};
}

TfrmAbsenceMiniYear::TfrmAbsenceMiniYear(QWidget *parent) : GridMini(parent, tr("Absence by school year"))
{
    SetMessageFlags(hfAnyParty);
}

QList<MiniGroup> TfrmAbsenceMiniYear::Load(int)
{
    MiniGroup group{.widths = {300}};
    for (Recordset year = Ask(&IAbsence::GetAbsenceBySchoolYear, GetParty()->GetPatient().patientID); !year.Eof(); year.Next())
        group.rows << QStringList(tr("%1  %2 days").arg(year.Text("Name"), year.Text("Count"))
                                  + (year.IsNull("Hours") ? QString() : tr(", %1 hours").arg(year.Text("Hours"))));
    return {group};
}

#include "moc_absence_pupil.cpp"
