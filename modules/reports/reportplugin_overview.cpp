#include "modules/reports/reportplugin_overview.h"
#include "controls/imagelists.h"
#include "controls/layout.h"
#include "controls/lists/onpicked.h"
#include "core/base/msgdialogs.h"
#include "core/facade/levels.h"
#include "core/facade/reportplugin.h"
#include "core/session/framedata.h"
#include "frames/casebookcommands.h"
#include "frames/patientcards.h"
#include "modules/reports/reportplugin_data.h"

constexpr char loadFromFile[] = "-1";       // in place of a report's id: an author tries his library

TfrmReportPluginOverView::TfrmReportPluginOverView(QWidget *parent) : TZVToolFrame(parent), TreeList(new TZVTreeList)
{
    using namespace ui;
    setWindowTitle(tr("Report"));
    helpContext = 117001;
    SetCanRefresh(true);
    TreeList->setObjectName("TreeList");
    TreeList->AddColumn(tr("Name"), 200);
    TreeList->AddColumn(tr("Description"), 300).SetSingleLine(true).SetAutoWidth(true);
    TreeList->AddColumn("PluginReportID", 100).SetVisible(false);
    QAction *const btnAvbryt = action("btnAvbryt", tr("Close"), "close"), *const btnSettings = action("btnSettings", tr("Se&ttings..."), "settings");
    btnView_ = action("btnView", tr("&Open/Run"), "play");
    setLayout(areas(toolBar({btnAvbryt, btnView_, btnSettings}), TreeList));
    on(btnAvbryt, &QAction::triggered, this, &TfrmReportPluginOverView::CloseFrame);
    on(btnView_, &QAction::triggered, this, &TfrmReportPluginOverView::Open);
    on(btnSettings, &QAction::triggered, this, [this] { ShowSettings(); });
    OnPicked(TreeList, this, [this] { Open(); });
}

void TfrmReportPluginOverView::InitFrame()
{
    TZVToolFrame::InitFrame();
    Refresh();
    TreeList->SelectFirstRow();
    TreeList->setFocus();
}

void TfrmReportPluginOverView::Refresh()
{
    TZVToolFrame::Refresh();
    const Busy busy(this);
    const WaitCursor wait;
    Recordset reports = TZVReportPluginData::GetPluginReports();
    const QString selected = TreeList->GetFocusedRow() ? TreeList->GetFocusedRow()->GetText(2) : QString();
    const UpdateLock lock(TreeList);
    TreeList->Clear();
    const auto add = [this](const QString &name, const QString &description, const QString &id) {
        TZVTreeListRow *const row = TreeList->AddRow(0, false, name);
        row->GetCell(1)->SetText(description);
        row->GetCell(2)->SetText(id);
    };
    for (; !reports.Eof(); reports.Next())
        add(reports.Text("Name"), reports.Text("Description"), reports.Text("PluginReportID"));
    if (FrameData()->debug)
        add("---LOAD FROM FILE---", "---DEBUG STATE---", loadFromFile);
    TreeList->SetSelectedRow(TreeList->FindRow(2, selected));
    btnView_->setEnabled(!reports.IsEmpty() && IsHubConnected());
}

void TfrmReportPluginOverView::Open()
{
    const TZVTreeListRow *const row = TreeList->GetFocusedRow();
    if (!row || !IsHubConnected())
        return;
    TZVParamList parameters;
    parameters.SetValue("DllID", row->GetText(2));
    OpenFrame(mcEdit, vsEdit, DataRowID(-1), parameters.GetText());
}

TZVReportPluginSettingsFrame::TZVReportPluginSettingsFrame(QWidget *parent)
    : TZVSettingsFrame(parent), ZVTreeListPatient(new TZVTreeList), btnAdd_(ui::button("btnAdd", tr("&Add..."))),
      btnDelete_(ui::button("btnDelete", tr("&Delete"))),
      btnOpen_(ui::button("btnOpen", tr("&Open...")))
{
    using namespace ui;
    setWindowTitle(tr("Reports"));
    helpContext = 17006;
    ZVTreeListPatient->setObjectName("ZVTreeListPatient");
    ZVTreeListPatient->SetImages(&ImageModule2().Common_Images16);
    ZVTreeListPatient->AddColumn({}, 20);
    ZVTreeListPatient->AddColumn(tr("PatientID"), 100);
    ZVTreeListPatient->AddColumn(tr("Name"), 245).SetSingleLine(true).SetAutoWidth(true);
    setLayout(column(tr("Test patients. Add fictitious patients that will be excluded from reports:"), ZVTreeListPatient,
                     row(btnAdd_, btnDelete_, btnOpen_, stretch())));
    on(btnAdd_, &QPushButton::clicked, this, &TZVReportPluginSettingsFrame::Add);
    on(btnDelete_, &QPushButton::clicked, this, &TZVReportPluginSettingsFrame::Delete);
    on(btnOpen_, &QPushButton::clicked, this, &TZVReportPluginSettingsFrame::Open);
    on(ZVTreeListPatient->SubTreeList, &TZVCustomcxTreeList::FocusedNodeChanged, this, &TZVReportPluginSettingsFrame::UpdateButtons);
}

void TZVReportPluginSettingsFrame::LoadSettings()
{
    if (!IsLoaded()) {
        Recordset patients = CoReportPlugin::CreateRemote(FrameData()->host)->GetTestPatients(FrameData()->ticket);
        patients.SetSort("BirthDate,Name");
        const UpdateLock lock(ZVTreeListPatient);
        for (; !patients.Eof(); patients.Next())
            AddRow(TZVPerson::FromRow(patients));
    }
    ZVTreeListPatient->SelectFirstRow();
    UpdateButtons();
    TZVSettingsFrame::LoadSettings();
}

void TZVReportPluginSettingsFrame::AddRow(const TZVPerson &patient)
{
    TZVTreeListRow *const row = ZVTreeListPatient->AddRow();
    row->GetCell(0)->SetImageIndex(patient.sex == "M" ? 32 : patient.sex == "F" ? 33 : -1);
    row->GetCell(1)->SetText(patient.GetCodeNumberText());
    row->GetCell(2)->SetText(patient.name);
    row->SetData(patient.patientID.value);
}

PatientID TZVReportPluginSettingsFrame::GetPatientID() const
{
    const TZVTreeListRow *const row = ZVTreeListPatient->GetFocusedRow();
    return row ? PatientID(row->GetData()) : PatientID();
}

void TZVReportPluginSettingsFrame::UpdateButtons()
{
    const bool mayChange = FrameData()->adminLevel >= adLocal;
    btnAdd_->setEnabled(mayChange);
    btnDelete_->setEnabled(mayChange && GetPatientID());
    btnOpen_->setEnabled(bool(GetPatientID()));
}

void TZVReportPluginSettingsFrame::Add()
{
    const PatientID id = ChoosePatient();
    if (!id)
        return;
    for (int i = 0; i < ZVTreeListPatient->GetRowCount(); ++i)
        if (ZVTreeListPatient->GetRow(i)->GetData() == id.value) {
            MessageDlgDefault(tr("This patient is already a testpatient."), mtInformation, mbOK);
            return;
        }
    CoReportPlugin::CreateRemote(FrameData()->host)->AddTestPatient(FrameData()->ticket, id);
    AddRow(FrameData()->LoadPerson(id));
    ZVTreeListPatient->SetSelectedRow(ZVTreeListPatient->GetRowCount() - 1);
    ZVTreeListPatient->setFocus();
}

void TZVReportPluginSettingsFrame::Delete()
{
    CoReportPlugin::CreateRemote(FrameData()->host)->DeleteTestPatient(FrameData()->ticket, GetPatientID());
    ZVTreeListPatient->DeleteRow(ZVTreeListPatient->GetSelectedRow());
    UpdateButtons();
}

void TZVReportPluginSettingsFrame::Open()
{
    FrameData()->ExecuteCommand(OpenCaseBookCommand(GetPatientID()));
    ZVTreeListPatient->setFocus();
}

#include "moc_reportplugin_overview.cpp"
