#include "modules/diagnoses/healthissue/healthissue_overview.h"
#include "core/base/dates.h"
#include "core/facade/healthissue.h"

TfrmHealthIssuesOverView::TfrmHealthIssuesOverView(QWidget *parent) : RecordOverview(parent, tr("Health issue"))
{
    using H = HealthIssue;
    helpContext = 22007;
    SetColumns({DateColumn(tr("DataDate"), 100),
                {"Register", tr("Register"), 80, &H::registerName},
                {"Name", tr("Name"), 100, &H::name},
                {"IssueTypeText", tr("Issue type"), 80, &H::issueTypeText},
                {"StartDate", tr("Debut"), 80, &H::startDate},
                {"EndDate", tr("Ended"), 80, &H::endDate},
                Column<H>("HPrivate", {}, 27, &H::isPublic,
                          [](const H &) { return QString(); }).Images(&ImageModule2().Common_Images16,
                                                                      [](const H &h) { return h.isPublic && h.IsCurrent() ? 22 : -1; }),
                InitColumn(30),
                SignColumn(30),
                Column<H>("Comment", tr("Comment"), 100, &H::comment).AutoWidth()});
    TreeList->SubTreeList->setUniformRowHeights(false);         // what the patient does not tolerate can stand at the end
    TreeList->GetColumn(TreeList->GetColCount() - 1)->SetSingleLine(true);
    const QString current = tr("Current health issues"), previous = tr("Previous health issues");
    Rows->group = [=, this](const H &issue) { return !issue.IsCurrent() ? previous : IsOwn(issue) ? current : doubleRegistered; };
    Rows->headings = {{current, true, true}, {doubleRegistered}, {previous, false, true}};
    OfferDiscontinue("btnDiscontinue");
    ShowSlidePanel(ui::column(DateOrder("rdoDescending", "rdoAscending"), ui::stretch()));
}

DiscontinueForm TfrmHealthIssuesOverView::Discontinuing(const RecordRows &record)
{
    const HealthIssue issue = Module().Read(record).front();
    return {.name = "frmHealthIssues", .caption = tr("Health issue discontinue form"),
            .rows = {{tr("Register:"), issue.registerName}, {tr("Health issue:"), issue.name}, {tr("Debut:"), issue.startDate}},
            .endDate = issue.endDate.isEmpty() ? DateTimeToXMLDate(Today()) : issue.endDate, .helpContext = 22008};
}

QList<MiniGroup> TfrmHealthIssuesMini::Load(int limit)
{
    const TZVFrameData &session = *GetParty()->GetFrameData();
    MiniGroup group{.widths = {70, 90, 100}};
    if (GetParty()->GetContainerKind() == ckMyWork) {
        SetAllowsNew(false);
        group.widths << 100 << 100;
        for (const auto &issue : FromRows<TrackedHealthIssue>(Ask(&IHealthIssue::GetLatestUnitHealthIssues, session.unitID, limit)))
            group.rows << QStringList{ShownText(issue.dataDate.ToQDate()), issue.PersonID(), issue.patientName, issue.registerName, issue.name};
    } else {
        for (const HealthIssue &issue : Module().Read(Module().OfPatient(&IHealthIssue::GetLatestPatientHealthIssues, 0)))
            group.rows << QStringList{ShownText(issue.dataDate.ToQDate()), issue.registerName, issue.name};
    }
    return WithWholeTexts({group});
}

#include "moc_healthissue_overview.cpp"
