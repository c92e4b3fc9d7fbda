#include "shell/printing/reportmanager.h"
#include "controls/imagelists.h"
#include "core/base/clinicforms.h"
#include "core/base/msgdialogs.h"
#include "core/facade/levels.h"
#include "core/facade/report.h"
#include "frames/selection.h"
#include "reports/printdialog.h"
#include "reports/zvreport.h"
#include "shell/printing/reportdialogs.h"

namespace {
int lastReportDef = -1;     // that any manager has run: it is printed again without a question where a module asks for that
}

TZVReportManager::TZVReportManager(TZVParty *party, const QString &reportName) : party(party), reportName(reportName)
{
    TZVppPrintDialog::ClearCancelled();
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

void TZVReportManager::SetOwnerFrame(QWidget *options)
{
    options_ = options;
    if (options)
        ProposeDatesAndTicks(*options);
}

void TZVReportManager::AddJournalFieldDefs(Recordset &rows)
{
    for (const FieldDef &field : QList<FieldDef>{
             {"JournalTypeName", FieldType::String, 50}, {"OwnedByName", FieldType::String, 50}, {"SignedByName", FieldType::String, 50},
             {"OwnedByInit", FieldType::String, 5}, {"SignedByInit", FieldType::String, 5}, {"UnitName", FieldType::String, 50},
             {"DataDate", FieldType::DateTime}, {"SignedDate", FieldType::DateTime}, {"OwnedBy", FieldType::Integer},
             {"SignedBy", FieldType::Integer}, {"DataRowId", FieldType::Integer}, {"Version", FieldType::Integer}, {"Private", FieldType::Boolean},
             {"UseTime", FieldType::Boolean}, {"DateTimeString", FieldType::String, 20}, {"SignText", FieldType::Memo},
             {"RecordState", FieldType::Memo}, {"ClinicState", FieldType::Memo}})
        rows.AddField(field);
}

void TZVReportManager::FillJournalFields(Recordset &row, const Recordset &source) const
{
    const ClinicForms forms;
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

    // Not every list that the server gives has all of these.
    const auto number = [&](const char *field) { return source.HasField(QString(field)) ? source.Int(field) : 0; };
    const auto done = [&](const QString &what, const char *date, bool withTime, int by) {
        const QString day = source.HasField(QString(date)) ? DateToDisplayString(withTime, source.Date(date)) : QString();
        const QString text = (what + ' ' + day).trimmed();
        return by > 0 ? tr("%1 by %2").arg(text, nameOf(session.GetUser(UserDataID(by)))) : text;
    };
    const int version = std::max(1, number("Version")), signedBy = number("SignedBy");
    const int firstSigned = number("FirstSignedVersion") ? number("FirstSignedVersion") : signedBy > 0 ? version : 0;
    const QString sign = SignStateText(GetSignStateImageIndex(version, firstSigned > version ? 0 : firstSigned, signedBy, false));
    const QString origin = source.HasField(u"ImportedFrom") ? source.Text("ImportedFrom") : QString();
    row.Set("SignText", (signedBy > 0 ? done(sign, "SignedDate", true, signedBy) : sign) + (origin.isEmpty() ? QString() : ". " + origin));
    const bool discontinued = number("CancelDataRowID") > 0 || number("CanceledBy") > 0;
    QStringList state;
    if (number("Deleted"))
        state << tr("Deleted");
    else if (discontinued)
        state << done(tr("Discontinued"), "CanceledDate", false, number("CanceledBy"));
    if (number("Draft"))
        state << tr("Draft");
    if (number("LastVersion") > version)        // on paper it would pass for what holds now
        state << tr("Version %1 of %2").arg(version).arg(number("LastVersion"));
    row.Set("RecordState", state.join(", "));
    if (number("Private"))
        state << tr("Private");
    row.Set("ClinicState", state.join(", "));
    row.Post();
}

bool TZVReportManager::HasPrintouts(const QString &reportName)
{
    return CoReport::CreateRemote(FrameData()->host)->GetReportDefs(FrameData()->ticket, reportName).Locate("Active", true);
}

bool TZVReportManager::Execute()
{
    if (!keepLastReport_)
        lastReportDef = -1;
    if (reportName.isEmpty() || !party)
        return false;
    TZVppPrintDialog::ClearDesignRequest();
    const TZVFrameData &session = *party->GetFrameData();
    const auto facade = CoReport::CreateRemote(session.host);
    const bool canDesign = session.adminLevel == adSystem;
    if (facade->GetReportItem(session.ticket, reportName).IsEmpty()) {
        MessageDlgDefault(tr("No data in report item"), mtError, mbOK);
        return false;
    }
    const Recordset all = facade->GetReportDefs(session.ticket, reportName);
    QList<std::pair<int, QString>> printouts;
    for (Recordset rows = all; !rows.Eof(); rows.Next())
        if (rows.Bool("Active"))
            printouts << std::pair(rows.Int("ReportDefID"), rows.Text("Name"));
    if (canDesign && all.IsEmpty()) {
        AdministerReportDefs();
        return false;
    }
    if (!canDesign && printouts.isEmpty()) {
        MessageDlgDefault(tr("No printouts defined"), mtError, mbOK);
        return false;
    }

    Run run = Run::Missing;
    bool design = false;
    const bool again = directPrint_ && std::ranges::any_of(printouts, [](const auto &one) { return one.first == lastReportDef; });
    if (again || (!directPrint_ && printouts.size() == 1)) {
        run = RunReportDef(again ? lastReportDef : printouts.first().first, {}, false, nullptr);
    } else {
        TZVReportDialog dialog;
        dialog.SetDesignVisible(canDesign);
        for (const auto &[id, name] : printouts)
            dialog.AddReport(id, name);
        dialog.SetPrintHandler([&](int id, const QString &) { run = RunReportDef(id, {}, false, nullptr); });
        design = dialog.ShowModal() == mrYes;
    }
    if (design || TZVppPrintDialog::GetDesignRequested())
        AdministerReportDefs();
    return run == Run::Printed && !TZVppPrintDialog::GetCancelled();
}

void TZVReportManager::AdministerReportDefs()
{
    TZVReportAdminDialog(*party, TZVReportAdminDialog::Printouts, reportName, [this](int id, const QString &caption, bool hideDesign, QByteArray *designed) {
        RunReportDef(id, caption, hideDesign, designed);
    }).ShowModal();
}

bool TZVReportManager::PrintReportDef(int reportDef, const QString &name)
{
    reportName = name;
    const Run run = RunReportDef(reportDef, {}, true, nullptr);
    if (run == Run::Missing)
        MessageDlgDefault(tr("No printouts defined"), mtError, mbOK);
    return run == Run::Printed;
}

std::unique_ptr<TZVReport> TZVReportManager::MakeReport(const Recordset &item, const QByteArray &text)
{
    auto report = std::make_unique<TZVReport>(pageRequest_);
    report->SetPrinterName(printerName_);
    report->party = party;
    report->patientID = patientID_;
    report->reportName = reportName;
    report->GetReport().Selection = [told = ToldOnPaper(), options = options_] {
        const QString chosen = options ? SelectionIn(*options) : QString();
        return told + (told.isEmpty() || chosen.isEmpty() ? "" : "; ") + chosen;
    };
    if (main_.rows)
        report->AddPipeline(*main_.rows, "MainDataSet", true, main_.name);
    if (related_.rows)
        report->AddPipeline(*related_.rows, "XtraDataSet", false, related_.name);
    if (main_.rows && related_.rows && !masterFields_.isEmpty())
        report->LinkDetail(masterFields_);
    for (int i = 0; i < extra_.size(); ++i)
        report->AddPipeline(*extra_[i].rows, QString("XData%1").arg(i), false, extra_[i].name);
    AddPipelines(*report, item.Bool("PatientPipe"), item.Bool("CareliablePipe"), item.Bool("UserPipe"), item.Bool("UnitPipe"));
    if (!text.isEmpty())
        report->LoadTemplate(text);
    return report;
}

// Prints, or hands back what became of the template in the designer. Number 0 is a new printout.
TZVReportManager::Run TZVReportManager::RunReportDef(int reportDef, const QString &caption, bool hideDesign, QByteArray *designed)
{
    lastReportDef = reportDef;
    const TZVFrameData &session = *party->GetFrameData();
    const auto facade = CoReport::CreateRemote(session.host);
    const Recordset item = facade->GetReportItem(session.ticket, reportName), definition = facade->GetReportDef(session.ticket, reportDef);
    if (item.IsEmpty() || (definition.IsEmpty() && !(designed && reportDef == 0)))
        return Run::Missing;
    const QByteArray text = definition.Bytes("Template");
    const std::unique_ptr<TZVReport> report = MakeReport(item, text);
    if (designed) {
        const QByteArray before = report->SaveTemplate();
        report->Design(caption);
        *designed = report->SaveTemplate();
        if (*designed == before && !text.isEmpty())
            *designed = text;           // who has only looked at it still gets what a newer version mends
        return Run::Stopped;
    }
    TZVppPrintDialog::SetOptionsFrame(options_);
    TZVppPrintDialog::SetShowDesign(session.adminLevel == adSystem && !hideDesign);
    // A list for others does not say which records are private. Nobody has chosen them one by one, as he does a letter: so he must hear of them.
    static const QRegularExpression ofMany("_(List|Grid|Graph)");
    if (reportName.contains(ofMany) && main_.rows && main_.rows->HasField(u"Private") && !report->SaveTemplate().contains("ClinicState"))
        TZVppPrintDialog::SetMayPrint([this] {
            return !Recordset(*main_.rows).Locate("Private", true)
                   || MessageDlgHelp(tr("There are private records on this paper, and it does not say which. Do you want to print it?"),
                                     mtConfirmation, mbYes | mbNo, {}, mbNo) == mrYes;
        });
    report->SetDirectPrint(directPrint_);
    report->definitionName = definition.Text("Name");
    return report->Print() ? Run::Printed : Run::Stopped;
}

bool TZVReportManager::RunReportByGUID(const QString &guid, const QString &itemName, GUIDMode mode, const QString &fileName,
                                       const QString &caption, const QString &templateName)
{
    const TZVFrameData &session = *party->GetFrameData();
    const auto facade = CoReport::CreateRemote(session.host);
    const Recordset item = facade->GetReportItem(session.ticket, itemName);
    Recordset definition = facade->GetReportDefByGUID(session.ticket, guid, templateName);
    if (item.IsEmpty() || definition.IsEmpty())
        return false;
    if (mode == gmArchive && fileName.isEmpty()) {
        MessageDlgDefault(tr("Filename is empty"), mtError, mbOK);
        return false;
    }
    const std::unique_ptr<TZVReport> report = MakeReport(item, definition.Bytes("Template"));
    TppReport &pages = report->GetReport();
    bool done = false;
    if (mode == gmArchive) {
        pages.device = TppProducer::ArchiveFile;
        pages.fileName = fileName;
        done = pages.Print();
    } else if (mode == gmDesign) {
        report->Design(caption);
        const QByteArray designed = report->SaveTemplate();
        done = SaveDesigned(this, designed, [&] {
            definition.Edit();
            definition.Set("Template", QVariant(designed));
            definition.Post();
            const auto server = CoReport::CreateRemote(session.host);
            try {
                server->SaveReportDefByGUID(session.ticket, definition);
            } catch (const FacadeError &error) {    // hours of work on both sides: whoever is second is told, and asked once more
                if (error.IsRowChanged())
                    definition = server->GetReportDefByGUID(session.ticket, guid, templateName);
                throw;
            }
        });
    } else {
        TZVppPrintDialog::SetOptionsFrame(options_);
        pages.allowPrintToArchive = allowPrintToArchive;
        report->reportName = itemName;
        report->definitionName = caption;
        done = report->Print();
    }
    return done;
}

// Forms of documents

void TZVReportManager::EditPrintouts()
{
    TZVReportAdminDialog(*party, TZVReportAdminDialog::Forms, {}, [this](int id, const QString &caption, bool, QByteArray *designed) { DesignPrintout(id, caption, designed); }).ShowModal();
}

// With the form's template; an empty one for number 0 and for a form that nobody has drawn yet.
std::unique_ptr<TZVReport> TZVReportManager::MakeFormReport(int form)
{
    const TZVFrameData &session = *party->GetFrameData();
    const Recordset row = CoReport::CreateRemote(session.host)->GetForm(session.ticket, form);
    if (form && row.IsEmpty())
        return nullptr;
    auto report = std::make_unique<TZVReport>(pageRequest_);
    report->RegisterOwnComponents();
    AddPipelines(*report, true, true, true, true);
    for (int i = 0; i < extra_.size(); ++i)
        report->AddPipeline(*extra_[i].rows, QString("XData%1").arg(i), false, extra_[i].name);
    formName = row.Text("FormName");
    if (const QByteArray text = row.Bytes("Form"); !text.isEmpty())
        report->LoadTemplate(text);
    return report;
}

std::unique_ptr<TZVReport> TZVReportManager::CreateFormReport(int form)
{
    std::unique_ptr<TZVReport> report = MakeFormReport(form);
    return report && report->GetReport().Parts<TppBand>().isEmpty() ? nullptr : std::move(report);
}

void TZVReportManager::DesignPrintout(int form, const QString &caption, QByteArray *designed)
{
    const std::unique_ptr<TZVReport> report = MakeFormReport(form);
    if (!report)
        return;
    if (designed) {
        report->Design(caption);
        *designed = report->SaveTemplate();
        return;
    }
    TZVStoredPosForm window(nullptr, "FormInPut");
    window.setWindowTitle(formName);
    if (!window.PositionRestored()) {
        const int height = window.screen()->availableGeometry().height() - 50;
        window.resize(height * 10 / 12, height);
    }
    if (FormInputHook)
        FormInputHook(window, *report);
    window.ShowModal();
}
