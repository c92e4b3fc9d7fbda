#include "modules/school_health/classes/pupil_overview.h"
#include "frames/casebookexport.h"
#include "frames/casebookprintout.h"

namespace {
bool IsPrevious(const PupilPeriod &period) { return !period.end.IsEmpty() && period.end < Today(); }
bool IsCurrent(const PupilPeriod &period) { return period.start <= Today() && !IsPrevious(period); }

// Imported periods have no number.
RowKey KeyOfPeriod(const PupilPeriod &period) { return period.said ? RowKey(period.said) : RowKey(QString("%1 %2").arg(period.start.Value()).arg(period.className)); }
}

QList<Column<PupilPeriod>> TfrmPupilOverview::Columns()
{
    using P = PupilPeriod;
    return {{"from", tr("From"), 100, &P::start}, {"to", tr("To"), 90, &P::end}, {"class", tr("Class"), 100, &P::className},
            {"grade", tr("Grade"), 50, &P::grade}, {"school", tr("School"), 200, &P::school}, Column<P>("city", tr("City"), 200, &P::district).AutoWidth()};
}

TfrmPupilOverview::TfrmPupilOverview(QWidget *parent)
    : OfModule(parent, tr("School attendance"), Columns(), KeyOfPeriod), rdoDescending(ui::MakeField<QRadioButton>("rdoDescending", tr("Date descending")))
{
    using namespace ui;
    helpContext = 121003;
    SetCanPrint(true);
    SetMessageFlags(hfAnyParty);
    ReloadAlsoOn(amText);
    TreeList->SetOptions(0);
    disconnect(TreeList->SubTreeList, &TZVCustomcxTreeList::RowDblClick, this, nullptr);
    AddTool("btnSendCaseBook", tr("Send casebook..."), "sendcasebook", WithCurrent([this](const PupilPeriod &period) { SendCaseBook(period); }));
    AddTool("btnPrintCasebook", tr("&Print Casebook..."), "print", [this] { PrintCaseBooks(this, tpSchool, {GetParty()->GetPatient().patientID}); });
    Rows.group = [](const PupilPeriod &period) { return IsCurrent(period) ? tr("Current") : IsPrevious(period) ? tr("Previous") : tr("Future"); };
    for (const QString &heading : {tr("Current"), tr("Future"), tr("Previous")})
        Rows.headings.push_back({.group = heading, .always = true});

    auto *const ascending = MakeField<QRadioButton>("rdoAscending", tr("Date ascending"));
    ascending->setChecked(true);
    ShowSlidePanel(column(group(tr("Sort order"), ascending, rdoDescending), stretch()));
    on(rdoDescending, &QRadioButton::toggled, this, [this] { Refresh(); });
}

std::vector<PupilPeriod> TfrmPupilOverview::Load()
{
    Recordset history = Ask(&IClassAdmin::GetPupilSchoolHistory, GetParty()->GetPatient().patientID);
    history.SetSort(rdoDescending->isChecked() ? "StartDate Desc" : "StartDate Asc");
    std::vector<PupilPeriod> periods;
    for (const PupilPeriod &period : FromRows<PupilPeriod>(history))
        if (!IsCurrent(period) || std::ranges::none_of(periods, IsCurrent))
            periods.push_back(period);
    return periods;
}

void TfrmPupilOverview::UpdateButtons()
{
    Tool("btnSendCaseBook")->setEnabled(Current() && IsCurrent(*Current()));
}

void TfrmPupilOverview::SendCaseBook(const PupilPeriod &period)
{
    TZVExport dialog(this);
    dialog.SetExportKind('S');
    dialog.SetExportFields({{.patientID = GetParty()->GetPatient().patientID, .attendanceID = period.said}});
    if (dialog.ShowModal() != mrOk)
        return;
    Refresh();
    PostDataRowUpdated({});
}

#include "moc_pupil_overview.cpp"
