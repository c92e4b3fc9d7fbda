#include "modules/diagnoses/healthissue/healthissue_tracking.h"
#include "core/facade/healthissue.h"
#include "frames/casebookcommands.h"
#include "framework/customsettings.h"

TfrmHealthIssueTrackingOverView::TfrmHealthIssueTrackingOverView(QWidget *parent) : RecordOverview(parent, tr("Health issue tracking")), lblCount(new QLabel)
{
    using namespace ui;
    using T = TrackedHealthIssue;
    helpContext = 22001;
    SetMessageFlags(hfAnyParty);                        // health issues are written in casebooks
    for (const char *const tool : {"btnNew", "btnEdit", "btnDelete"})
        delete Tool(tool);
    AddTool("btnOpen", tr("&Open casebook..."), "casebook", [this] { OpenCaseBook(); });
    SetColumns({DateColumn(tr("Date"), 80),
                {"CodeNumber", tr("Person ID"), 100, &T::codeNumber, [](const T &issue) { return issue.PersonID(); }},
                {"ClassName", tr("Class"), 50, &T::className},
                {"PatientName", tr("Name"), 100, &T::patientName},
                {"Register", tr("Register"), 80, &T::registerName},
                {"Name", tr("Health issue"), 100, &T::name},
                {"StartDate", tr("Debut"), 80, &T::startDate},
                InitColumn(30),
                SignColumn(30),
                Column<T>("Comment", tr("Comment"), 100, &T::comment).AutoWidth()});
    TreeList->SubTreeList->SetIncSearch(3);

    // What one choice changes in the others; then the list is read again.
    const auto choice = [this](const char *name, std::function<void()> follow = {}) {
        auto *const box = MakeField<QComboBox>(name);
        on(box, &QComboBox::currentIndexChanged, this, [this, follow = std::move(follow)] {
            if (!IsIdle())
                return;
            if (const Busy busy(this); follow)
                follow();
            Refresh();
        });
        return box;
    };
    cboSchoolYear = choice("cboSchoolYear", [this] {
        cboSchool->setCurrentIndex(-1);
        LoadClasses();
    });
    cboSchool = choice("cboSchool", [this] { LoadClasses(); });
    cboClass = choice("cboClass");
    cmbRegister = choice("cmbRegister", [this] { LoadHealthIssues(); });
    cmbHealthIssue = choice("cmbHealthIssue");
    schools_ = group(tr("Selection"), above(tr("School &year:"), cboSchoolYear), above(tr("&School:"), cboSchool), above(tr("&Class:"), cboClass));
    issues_ = group(tr("Health issue sort"), above(tr("Register:"), cmbRegister), above(tr("Health issue:"), cmbHealthIssue));
    rdoClass = Order("rdoClass", tr("Class"), "ClassName");
    lblCount->setObjectName("lblCount");
    TreeList->SubTreeList->WhyEmpty = [this] {
        return !isSchool_ ? QString() : cboSchoolYear->currentIndex() < 0 ? tr("Choose a school year at the right, in \"Selection\".")
               : cboSchool->currentIndex() < 0 ? tr("Choose a school at the right, in \"Selection\".") : QString();
    };
    ShowSlidePanel(column(schools_, issues_,
                          group(tr("Sort order"), Order("rdoDescending", tr("Date descending"), "DataDate DESC"),
                                Order("rdoAscending", tr("Date ascending"), "DataDate ASC"),
                                Order("rdoName", tr("Name"), "PatientName"), Order("rdoBirth", tr("Person ID"), "CodeNumber"), rdoClass),
                          group(tr("Health issue count"), lblCount), stretch()));
}

void TfrmHealthIssueTrackingOverView::LoadUserSettings(TRegItem *settings)
{
    RecordOverview::LoadUserSettings(settings);
    const auto stored = TZVCustomSettings(settings).Read<TZVHealthIssueSettings>();
    const Busy busy(this);
    cboSchoolYear->setCurrentIndex(cboSchoolYear->findData(stored.schoolYear));
    cboSchool->setCurrentIndex(cboSchoolYear->currentIndex() < 0 ? -1 : cboSchool->findData(stored.school));
    LoadClasses();
    cboClass->setCurrentIndex(cboClass->findData(stored.schoolClass));
}

void TfrmHealthIssueTrackingOverView::SaveUserSettings(TRegItem *settings)
{
    RecordOverview::SaveUserSettings(settings);
    if (!isSchool_)
        return;
    const TZVCustomSettings node(settings);
    auto stored = node.Read<TZVHealthIssueSettings>();
    stored.schoolYear = cboSchoolYear->currentData().toInt();
    stored.school = cboSchool->currentData().toInt();
    stored.schoolClass = cboClass->currentData().toInt();
    node.Write(stored);
}

static void AddItems(QComboBox *box, Recordset rows, const char *key, bool activeOnly = false)
{
    for (; !rows.Eof(); rows.Next())
        if (!activeOnly || rows.Bool("Active"))
            box->addItem(rows.Text("Name"), rows.Int(key));
}

void TfrmHealthIssueTrackingOverView::InitFrame()
{
    const TZVFrameData &session = *GetParty()->GetFrameData();
    const Recordset schools = Ask(&IHealthIssue::GetSchools, session.unitID);
    isSchool_ = !schools.IsEmpty();
    {
        const Busy busy(this);
        cmbRegister->addItem(tr("Show All"), 0);
        AddItems(cmbRegister, Ask(&IAdminHealthIssues::GetRegisters, GetParty()->GetCaseBookID()), "HealthIssuesListID");
        LoadHealthIssues();
        AddItems(cboSchool, schools, "AddressID", true);
        if (isSchool_)
            AddItems(cboSchoolYear, Ask(&IHealthIssue::GetSchoolYears), "SchoolYearID");
        for (QComboBox *const box : {cboSchoolYear, cboSchool})
            box->setCurrentIndex(-1);
    }
    schools_->setVisible(isSchool_);
    rdoClass->setVisible(isSchool_);
    TreeList->GetColumn(2)->SetVisible(isSchool_);
    if (!isSchool_)
        issues_->setTitle(tr("Selection"));
    RecordOverview::InitFrame();
}

void TfrmHealthIssueTrackingOverView::LoadClasses()
{
    cboClass->clear();
    if (cboSchoolYear->currentIndex() < 0 || cboSchool->currentIndex() < 0)
        return;
    cboClass->addItem(tr("Show All"), 0);
    AddItems(cboClass, Ask(&IHealthIssue::GetClasses, cboSchoolYear->currentData().toInt(), AddressID(cboSchool->currentData().toInt())), "ClassID");
}

void TfrmHealthIssueTrackingOverView::LoadHealthIssues()
{
    const int chosen = cmbRegister->currentData().toInt();
    cmbHealthIssue->clear();
    cmbHealthIssue->addItem(tr("Show All"), 0);
    cmbHealthIssue->setEnabled(chosen);
    if (chosen)
        AddItems(cmbHealthIssue, Ask(&IAdminHealthIssues::GetRegisterItems, chosen), "HealthIssuesItemID", true);
}

RecordRows TfrmHealthIssueTrackingOverView::LoadRows()
{
    QStringList conditions;
    for (const auto &[field, box] : {std::pair("ClassID", cboClass), {"SchoolYearID", cboSchoolYear}, {"AddressID", cboSchool}})
        if (const int id = box->currentData().toInt())
            conditions << QString("%1 = %2").arg(field).arg(id);
    for (const auto &[field, box] : {std::pair("ListName", cmbRegister), {"Name", cmbHealthIssue}})
        if (box->currentData().toInt())
            conditions << field + QString(" = ") + FilterValue(box->currentText());
    RecordRows rows = Ask(&IHealthIssue::GetTrackingHealthIssues, FrameData()->unitID);
    rows.SetFilter(conditions.join(" AND "));
    rows.SetFiltered(true);
    return rows;
}

// School health sees nobody before it has said whose.
void TfrmHealthIssueTrackingOverView::Fill()
{
    if (isSchool_ && cboClass->count() < 2)
        Rows->Load({});
    else
        RecordOverview::Fill();
    lblCount->setText(QString::number(Rows->Records().size()));
}

void TfrmHealthIssueTrackingOverView::UpdateButtons()
{
    RecordOverview::UpdateButtons();
    for (const char *const tool : {"btnSign", "btnOpen"})
        Tool(tool)->setEnabled(Current());
}

void TfrmHealthIssueTrackingOverView::View()
{
    if (const TrackedHealthIssue *const issue = Current())
        ExecuteCommand(OpenRecordCommand(issue->patientID, issue->caseBookID, GetModuleID(), issue->id));
}

void TfrmHealthIssueTrackingOverView::OpenCaseBook()
{
    if (const TrackedHealthIssue *const issue = Current())
        ListFrame::OpenCaseBook(issue->patientID);
}

void TfrmHealthIssueTrackingOverView::Print()
{
    const QList<DataRow> ticked = CheckedRows();
    if (ticked.isEmpty()) {
        const auto told = ReadForPaper();
        Module().PrintList(LoadRows(), "HealthIssueTracking_List1");
        return;
    }
    const RecordRows rows = LoadRows();
    for (qsizetype i = 0; i < ticked.size(); ++i) {
        RecordRows card = rows;
        card.SetOnFilterRecord([id = ticked[i].id](const Recordset &row) { return row.Get<DataRowID>("DataRowID") == id; });
        if (!Module().PrintCard(card, i > 0, "HealthIssueTracking_Card1"))
            return;
    }
}

#include "moc_healthissue_tracking.cpp"
