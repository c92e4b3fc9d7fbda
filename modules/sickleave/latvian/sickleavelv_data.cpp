#include "modules/sickleave/latvian/sickleavelv_data.h"
#include "controls/navigator.h"
#include "controls/richtext/richpreview.h"
#include "controls/style.h"
#include "core/base/clinicforms.h"
#include "core/facade/errors.h"
#include "core/facade/sickleavelv.h"
#include "modules/record/ownrecords.h"
#include "modules/record/printedrows.h"
#include "modules/sickleave/latvian/sickleavelv_edit.h"
#include "modules/sickleave/latvian/sickleavelv_overview.h"

QString SickLeaveSheet::PeriodText() const
{
    return DateToDisplayString(false, start) + " - " + DateToDisplayString(false, end);
}

// The forms have always been printed with these spellings.
QString FormatLatvianDate(DateTime date, LatvianCase form)
{
    static const QStringList months[] = {
        {"janvara", "februara", "marta", "aprila", "maija", "junija", "julija", "augusta", "septembra", "oktobra", "novembra", "decembra"},
        {"janvarim", "februarim", "martam", "aprilim", "maijam", "junijam", "julijam", "augustam", "septembrim", "oktobrim", "novembrim", "decembrim"}};
    static const QStringList days[] = {
        {"pirma", "otra", "treša", "ceturta", "piekta", "sesta", "septita", "astota", "devita", "desmita", "vienpadsmita", "divpadsmita",
         "trispadsmita", "cetrpadsmita", "piecpadsmita", "sešpadsmita", "septinpadsmita", "astonpadsmita", "devinpadsmita", "divdesmita", "trisdesmita"},
        {"pirmajam", "otrajam", "trešajam", "ceturtajam", "piektajam", "sestajam", "septitajam", "astotajam", "devitajam", "desmitajam",
         "vienpadsmitajam", "divpadsmitajam", "trispadsmitajam", "cetrpadmitajam", "piecpadsmitajam", "sešpadsmitajam", "septinpadsmitajam",
         "astonpadsmitajam", "devinpadsmitajam", "divdesmitajam", "trisdesmitajam"}};
    if (date.IsEmpty())
        return {};
    const QDate d = date.ToQDate();
    const QStringList &words = days[int(form)];
    const QString day = d.day() <= 20 ? words[d.day() - 1] : d.day() == 30 ? words.last() : (d.day() < 30 ? "divdesmit " : "trisdesmit ") + words[d.day() % 10 - 1];
    return QString("%1 g. %2 %3").arg(d.year()).arg(day, months[int(form)][d.month() - 1]);
}

TZVSickLeaveLvData::TZVSickLeaveLvData(QObject *container)
    : RecordModule(container, module, {.name = "SickLeaveLv",
                                       .records = RecordsOf(&ISickLeaveLv::NewSickLeave, &ISickLeaveLv::GetSickLeaves,
                                                            &ISickLeaveLv::GetSickLeaveVersion, &ISickLeaveLv::SignSickLeave),
                                       .icon = "sickleave", .caption = tr("SickLeave (LV)"), .newHint = tr("New sickleave (LV)"),
                                       .overview = tr("Sickleave (LV)"), .overviewHint = tr("Sickleave overview (LV)"),
                                       .overviewFrame = Make<TfrmSickLeaveLvOverView>, .editFrame = Make<TfrmSickLeaveLvEdit>,
                                       .viewFrame = Make<TfrmSickLeaveLvView>, .miniFrame = Make<TfrmSickLeaveLvMini>,
                                       .settingsFrame = Make<TZVSickLeaveLvSettingsFrame>}),
      userAction_(AddAction("act0BViewSickLeaveLv", "catOverView", Info().overview, Info().overviewHint, Icon("sickleave"), [this] { OpenFrame(mcOverView); }))
{
    newAction->setText(tr("Sickleave (LV)"));
}

QString TZVSickLeaveLvData::CauseText(int cause)
{
    return QStringList{tr("Tuberculosis"), tr("Accident at work"), tr("Car accident"), tr("Quarantine"), tr("Prosthetic care"), tr("Rehabilitation"),
                       tr("Professional disability"), tr("Other"), tr("Outpatient childcare"), tr("Inpatient childcare"), tr("Pregnancy"),
                       tr("Delivery")}.value(cause - 1);
}

QString TZVSickLeaveLvData::WorkStatusText(int status)
{
    return QStringList{tr("Go to work"), tr("Disability continues"), tr("Cannot decide")}.value(status - 1);
}

QWidget *TZVSickLeaveLvData::CreateFrame(QWidget *parent, const TZVOpenModuleCommand &command, QObject *target)
{
    const int container = GetParty() ? GetParty()->GetContainerKind() : 0;
    const TModuleClass kind = command.GetFrameKind();
    if (container == ckMyWork && kind == mcOverView)
        return new TfrmSickLeaveLvOverViewUser(parent);
    if (container != ckCaseBook && (kind == mcOverView || kind == mcNew || kind == mcEdit))
        return nullptr;
    return RecordModule::CreateFrame(parent, command, target);
}

QList<QAction *> TZVSickLeaveLvData::GetActionManager(int containerKind)
{
    using Actions = QList<QAction *>;
    return containerKind == ckMyWork ? Actions{userAction_} : containerKind == ckCaseBook ? Actions{newAction, overviewAction} : Actions();
}

ModuleMenu *TZVSickLeaveLvData::GetMainMenu(int containerKind)
{
    if (containerKind == ckMyWork) {
        MainMenu->mnuCreate->removeAction(newAction);
        MainMenu->mnuVisa->removeAction(overviewAction);
        MainMenu->mnuVisa->addAction(userAction_);
    }
    return containerKind == ckPatAdmin ? nullptr : MainMenu;
}

void TZVSickLeaveLvData::AddNavigatorNode(TZVCustomTreeNavigator &navigator)
{
    if (GetParty()->GetContainerKind() == ckMyWork)
        navigator.AddModuleItem(ngAdministration, GetModuleID(), nullptr, -1, userAction_);
    else if (GetParty()->GetContainerKind() == ckCaseBook)
        RecordModule::AddNavigatorNode(navigator);
}

void TZVSickLeaveLvData::GetModuleCommands(int containerKind, CaseBookID caseBook, TZVOpenModuleCommandList &commands)
{
    if (containerKind == ckMyWork)
        AddModuleMenuCommand(commands, TZVdaModule::tr("Overview"), mcOverView);
    else
        RecordModule::GetModuleCommands(containerKind, caseBook, commands);
}

void TZVSickLeaveLvData::GetMiniOptions(int containerKind, TMiniInfo &info)
{
    info.visible = containerKind == ckCaseBook;
    if (info.visible)
        info.options = {"1;"};
}

QList<DataRowID> TZVSickLeaveLvData::SaveSheets(const RecordRows &rows, const QList<int> &employers, DataRowID extended)
{
    try {
        return Ask(&ISickLeaveLv::SaveSickLeave, rows, employers, extended, 0);
    } catch (const FacadeError &error) {
        if (error.Number() != erSequenceNotStated)
            throw;
    }
    bool isGiven = false, isNumber = false;
    const int sequence = QInputDialog::getText(QApplication::activeWindow(), tr("Sequence Nr"), tr("Enter your new sequence number."),
                                               QLineEdit::Normal, "0", &isGiven).toInt(&isNumber);
    if (isGiven && !isNumber)
        MessageDlgDefault(tr("Only numbers allowed."), mtWarning, mbOK);
    if (!isGiven || sequence <= 0)
        throw NumberWithheld();
    return Ask(&ISickLeaveLv::SaveSickLeave, rows, employers, extended, sequence);
}

std::vector<SickLeaveSheet> TZVSickLeaveLvData::Chain(const SickLeaveSheet &sheet) const
{
    std::vector<SickLeaveSheet> chain = Read(Ask(&ISickLeaveLv::GetSickLeaveChain, sheet.patientID, sheet.caseBookID, sheet.origin));
    std::erase_if(chain, [&](const SickLeaveSheet &other) { return other.id == sheet.id || other.start >= sheet.start; });
    std::ranges::sort(chain, {}, [](const SickLeaveSheet &s) { return std::pair(s.start, s.id.value); });
    chain.push_back(sheet);                     // in the version that was asked for, and also when it is deleted
    return chain;
}

QStringList TZVSickLeaveLvData::EarlierPeriods(const SickLeaveSheet &sheet) const
{
    QStringList periods;
    for (const SickLeaveSheet &one : Chain(sheet))
        periods.prepend(one.PeriodText());
    return periods.mid(1);
}

void TZVSickLeaveLvData::Preview(const SickLeaveSheet &sheet, TfrmDataRowPreViewRich &preview)
{
    QStringList form{sheet.formType, QString::number(sheet.sequence)};
    if (sheet.extension)
        form << tr("Extension");
    if (!sheet.extensionType.isEmpty())
        form << tr("Continuation") << sheet.extensionType;
    preview.AddTextRow(tr("Lapa:"), (form.join(", ") + ' ' + sheet.extensionSeqID).trimmed());
    preview.AddTextRow(tr("Startdate:"), DateToDisplayString(false, sheet.start));
    preview.AddTextRow(tr("Enddate:"), DateToDisplayString(false, sheet.end));
    AddUnlessEmpty(preview, tr("Employer:"), sheet.employerName);
    AddUnlessEmpty(preview, tr("Workstatus:"), WorkStatusText(sheet.workStatus));
    AddUnlessEmpty(preview, tr("Cause:"), CauseText(sheet.cause));
    AddUnlessEmpty(preview, tr("Child:"), sheet.childCodeNumber.trimmed() + ' ' + sheet.childName.trimmed());
    AddUnlessEmpty(preview, tr("Diagnose1:"), sheet.preliminaryCode + ' ' + sheet.preliminaryDiagnose);
    AddUnlessEmpty(preview, tr("Diagnose2:"), sheet.secondaryCode + ' ' + sheet.secondaryDiagnose);
}

void TZVSickLeaveLvData::AddFullPreview(const SickLeaveSheet &sheet, TfrmDataRowPreViewRich &preview) const
{
    AddUnlessEmpty(preview, tr("Forward:"), DateToDisplayString(false, sheet.forwardDate) + ' ' + sheet.forwardTo.trimmed());
    for (const QString &period : EarlierPeriods(sheet))
        preview.AddTextRow(tr("Previous"), period);
}

void TZVSickLeaveLvData::Entry(const SickLeaveSheet &sheet, IDataRow &entry)
{
    entry.AddText(tr("SickLeave (LV)"), false,
                  QString("%1 %2 %3, %4").arg(tr("Lapa:"), sheet.formType).arg(sheet.sequence).arg(WorkStatusText(sheet.workStatus))
                                                   + (sheet.extension ? tr("Continuation") : QString()));
    entry.AddText(tr("Period"), true, sheet.PeriodText());
    if (!sheet.comment.isEmpty())
        entry.AddText(tr("Comment"), true, sheet.comment);
    for (const QString &period : EarlierPeriods(sheet))
        entry.AddText(tr("Previous"), true, period);
}

bool TZVSickLeaveLvData::PrintSickLeave(const RecordRows &record, const QString &employer, bool direct)
{
    const auto sheet = FromRow<SickLeaveSheet>(record);
    Recordset row;
    CopyFieldDefs(row, record, {"FormType", "Extension", "ExtensionSeqID", "ExtensionType", "Sequence", "WorkStatus", "CauseOfDisability",
                                "FirstDisabilityDate", "ChildName", "ChildCodeNumber", "PreliminaryCode", "PreliminaryDiagnose", "SecondaryCode",
                                "SecondaryDiagnose", "Comment"});
    QVariantList values;
    for (const FieldDef &field : row.Fields())
        values << record.Value(field.name);
    const auto text = [&](const QString &name, int size, const QString &value) {
        row.AddField({name, FieldType::String, size});
        values << value;
    };
    const auto day = [&](const QString &name, DateTime value) {
        row.AddField({name, FieldType::DateTime});
        values << (value.IsEmpty() ? QVariant() : QVariant::fromValue(value));
    };
    text("WorkStatusText", 50, WorkStatusText(sheet.workStatus));
    text("CauseOfDisabilityText", 50, CauseText(sheet.cause));
    // The form has lines for three periods.
    std::vector<SickLeaveSheet> periods = Chain(sheet);
    if (periods.size() > 3)
        periods = {sheet};
    periods.resize(3);
    for (int i = 0; const QString line : {"", "2", "3"}) {
        day("StartDate" + line, periods[i].start);
        day("EndDate" + line, periods[i].end);
        text("EndDateText" + line, 100, FormatLatvianDate(periods[i++].end, LatvianCase::Until));
    }
    day("GotoWorkDate", sheet.end.AddDays(1));
    text("GotoWorkDateText", 100, FormatLatvianDate(sheet.end.AddDays(1), LatvianCase::From));
    text("Referral", 220, (DateOnPaper(false, sheet.forwardDate) + ' ' + sheet.forwardTo).trimmed());
    text("Employer", 100, employer);
    row.AddRow(values);

    TZVReportManager manager(GetParty(), PrintoutOf(sheet.formType == "A"));
    const Recordset printed = PrintedRows(manager, row, record);
    manager.SetPatientID(sheet.patientID);
    manager.careliableID = sheet.ownedBy;       // a colleague who prints it again did not issue it
    manager.unitID = sheet.unitID;
    manager.SetKeepLastReport(true);
    manager.SetDirectPrint(direct);
    manager.AddMainDataSet("SickLeaveLv", printed);
    return manager.Execute();
}

#include "moc_sickleavelv_data.cpp"
