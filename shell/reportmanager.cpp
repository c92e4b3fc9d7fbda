#include "shell/reportmanager.h"
#include "core/base/dates.h"
#include "core/base/msgdialogs.h"
#include "core/facade/report.h"
#include "reports/printdialog.h"
#include "reports/zvreport.h"
#include "shell/reportdialogs.h"

namespace {
int lastReportDef = -1;     // that any manager has run: it is printed again without a question where a module asks for that
}

TZVReportManager::TZVReportManager(TZVParty *party, const QString &reportName) : party(party), reportName(reportName)
{
    TZVppPrintDialog::ClearRequests();
}

TZVReportManager::~TZVReportManager() = default;

namespace {
void CheckName(const QString &name, const char *operation)
{
    if (name.isEmpty())
        MessageDlgDefault(QString("%1: \"DataSet.Name\" not assigned").arg(operation), mtError, mbOK);
}
}

void TZVReportManager::AddMainDataSet(const QString &name, const Recordset &rows)
{
    CheckName(name, "AddMainDataSet");
    main_ = {name, &rows};
}

void TZVReportManager::AddRelaDataset(const QString &name, const Recordset &rows)
{
    CheckName(name, "AddRelaDataset");
    related_ = {name, &rows};
}

void TZVReportManager::AddXDataset(const QString &name, const Recordset &rows)
{
    CheckName(name, "AddXDataset");
    extra_ << DataSet{name, &rows};
}

void TZVReportManager::AddJournalFieldDefs(Recordset &rows)
{
    for (const FieldDef &field : QList<FieldDef>{
             {"JournalTypeName", FieldType::String, 50}, {"OwnedByName", FieldType::String, 50}, {"SignedByName", FieldType::String, 50},
             {"OwnedByInit", FieldType::String, 5}, {"SignedByInit", FieldType::String, 5}, {"UnitName", FieldType::String, 50},
             {"DataDate", FieldType::DateTime}, {"SignedDate", FieldType::DateTime}, {"OwnedBy", FieldType::Integer},
             {"SignedBy", FieldType::Integer}, {"DataRowId", FieldType::Integer}, {"Version", FieldType::Integer}, {"Private", FieldType::Boolean},
             {"UseTime", FieldType::Boolean}, {"DateTimeString", FieldType::String, 20}})
        rows.AddField(field);
}

void TZVReportManager::FillJournalFields(Recordset &row, const Recordset &source) const
{
    TZVFrameData &session = *party->GetFrameData();
    const auto nameOf = [](const TZVPerson &person) {
        const QString title = person.title.trimmed();
        return title.isEmpty() ? person.name : person.name + ", " + title;
    };
    const TZVPerson &owner = session.GetUser(source.Get<UserDataID>("OwnedBy")), &signer = session.GetUser(source.Get<UserDataID>("SignedBy"));
    row.Edit();
    row.Set("JournalTypeName", session.GetCaseBookName(source.Get<CaseBookID>("JournalTypeID")));
    row.Set("UnitName", session.GetUnit(source.Get<UnitID>("UnitID")).name);
    row.Set("OwnedByName", nameOf(owner));
    row.Set("SignedByName", nameOf(signer));
    row.Set("OwnedByInit", owner.initial.trimmed());
    row.Set("SignedByInit", signer.initial.trimmed());
    CopyFieldValues(row, source, {"DataDate", "SignedDate", "OwnedBy", "SignedBy", "DataRowId", "Version", "Private", "UseTime"});
    row.Set("DateTimeString", DateToDisplayString(source.Bool("UseTime"), source.Date("DataDate")));
    row.Post();
}

bool TZVReportManager::Execute()
{
    if (!keepLastReport_)
        lastReportDef = -1;
    if (reportName.isEmpty() || !party)
        return false;
    const TZVFrameData &session = *party->GetFrameData();
    const auto facade = CoReport::CreateRemote(session.host);
    if (facade->GetReportItem(session.ticket, reportName).IsEmpty()) {
        MessageDlgDefault(tr("No data in report item"), mtError, mbOK);
        return false;
    }
    QList<std::pair<int, QString>> printouts;
    for (Recordset rows = facade->GetReportDefs(session.ticket, reportName); !rows.Eof(); rows.Next())
        if (rows.Bool("Active"))
            printouts << std::pair(rows.Int("ReportDefID"), rows.Text("Name"));
    if (printouts.isEmpty()) {
        MessageDlgDefault(tr("No printouts defined"), mtError, mbOK);
        return false;
    }

    Run run = Run::Missing;
    const bool again = directPrint_ && std::ranges::any_of(printouts, [](const auto &one) { return one.first == lastReportDef; });
    if (again || (!directPrint_ && printouts.size() == 1)) {
        run = RunReportDef(again ? lastReportDef : printouts.first().first);
    } else {
        TZVReportDialog dialog;
        dialog.SetDesignVisible(false);
        for (const auto &[id, name] : printouts)
            dialog.AddReport(id, name);
        dialog.SetPrintHandler([&](int id, const QString &) { run = RunReportDef(id); });
        dialog.ShowModal();
    }
    return run == Run::Printed && !TZVppPrintDialog::GetCancelled();
}

bool TZVReportManager::PrintReportDef(int reportDef, const QString &name)
{
    reportName = name;
    const Run run = RunReportDef(reportDef);
    if (run == Run::Missing)
        MessageDlgDefault(tr("No printouts defined"), mtError, mbOK);
    return run == Run::Printed;
}

TZVReportManager::Run TZVReportManager::RunReportDef(int reportDef)
{
    lastReportDef = reportDef;
    const TZVFrameData &session = *party->GetFrameData();
    const auto facade = CoReport::CreateRemote(session.host);
    const Recordset item = facade->GetReportItem(session.ticket, reportName), definition = facade->GetReportDef(session.ticket, reportDef);
    if (item.IsEmpty() || definition.IsEmpty())
        return Run::Missing;

    TZVReport report(pageRequest_);
    if (main_.rows)
        report.AddPipeline(*main_.rows, "MainDataSet", true, main_.name);
    if (related_.rows)
        report.AddPipeline(*related_.rows, "XtraDataSet", false, related_.name);
    if (main_.rows && related_.rows && !masterFields_.isEmpty())
        report.LinkDetail(masterFields_);
    for (int i = 0; i < extra_.size(); ++i)
        report.AddPipeline(*extra_[i].rows, QString("XData%1").arg(i), false, extra_[i].name);
    AddPipelines(report, item);
    if (const QByteArray text = definition.Bytes("Template"); !text.isEmpty())
        report.LoadTemplate(text);

    TZVppPrintDialog::SetOptionsFrame(options_);
    report.SetPrinterName(printerName_);
    report.SetDirectPrint(directPrint_);
    report.party = party;
    report.patientID = patientID_;
    report.reportName = reportName;
    report.definitionName = definition.Text("Name");
    const bool printed = report.Print();
    notFound_ = report.GetReport().NotFound();
    return printed ? Run::Printed : Run::Stopped;
}
