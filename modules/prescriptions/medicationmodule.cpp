#include "modules/prescriptions/medicationmodule.h"
#include "controls/lists/rowmodel.h"
#include "controls/navigator.h"
#include "controls/style.h"
#include "core/base/clinicforms.h"
#include "core/facade/errors.h"
#include "frames/drugnews.h"
#include "modules/prescriptions/dialogs.h"
#include "modules/record/cautions.h"
#include "modules/record/printedrows.h"

MedicationModule::MedicationModule(QObject *container, const ModuleInfo &module, const RecordModuleInfo &info, MakeFrame doseChangeFrame)
    : RecordModuleBase(container, module, info), doseChangeFrame_(doseChangeFrame)
{
}

void MedicationModule::OfferGraph(const char *action, const QString &hint, MakeFrame frame, TModuleClass kind, TViewState state,
                                  const QString &parameter)
{
    graphFrame_ = frame;
    graphKind_ = kind;
    graphParameter_ = parameter;
    graphState_ = state;
    overviewMenu->addAction(AddAction(action, "catOverView", tr("Graph"), hint, Icon("chart"), [this] { OpenGraph(); }));
}

QWidget *MedicationModule::CreateFrame(QWidget *parent, const TZVOpenModuleCommand &command, QObject *target)
{
    const QString parameters = command.param.GetParamText();
    const TModuleClass kind = command.GetFrameKind();
    if (kind == graphKind_ && (kind != mcOverView || parameters == graphParameter_))
        return graphFrame_(parent);
    if (kind == mcEdit && parameters != "Edit")
        return parameters == "DoseCh" ? doseChangeFrame_(parent) : nullptr;
    return RecordModuleBase::CreateFrame(parent, command, target);
}

void MedicationModule::GetModuleCommands(int containerKind, CaseBookID caseBook, TZVOpenModuleCommandList &commands)
{
    RecordModuleBase::GetModuleCommands(containerKind, caseBook, commands);
    commands.GetItem(AddModuleMenuCommand(commands, tr("Graph"), graphKind_)).command.param.SetParamText(graphParameter_);
}

QString MedicationModule::GetCaption(const QString &commandText) const
{
    const bool isGraph = !commandText.isEmpty() && TZVOpenModuleCommand(commandText).param.GetParamText() == graphParameter_;
    return isGraph ? Info().caption + '-' + tr("Graph") : Info().caption;
}

void MedicationModule::AddNavigatorNode(TZVCustomTreeNavigator &navigator)
{
    navigator.AddModuleItem(ngCasebook, GetModuleID(), newAction, 0, overviewAction, Info().caption);
}

// The list lacks what was deleted, or what another unit keeps private: its former dosages tell of it.
std::optional<PrescEntry> MedicationModule::LastOf(const PrescEntries &list, DataRowID entry)
{
    std::optional<PrescEntry> last;
    for (auto next = FindIn(list, entry, &PrescEntry::id); next; next = FindIn(list, next->doseChangedRow, &PrescEntry::id))
        last = next;
    const auto known = last || !entry ? PrescEntries() : KnownOfRows<PrescEntry>(GetDosageHistory(entry));
    return known.empty() ? last : std::ranges::max(known, {}, &PrescEntry::id);
}

// A user who copies a form or a former dosage does not see whether its drug was stopped since, or is taken in another dosage. Nor does the list of drugs
// show it when another unit keeps it private.
std::optional<PrescEntry> MedicationModule::TakenOf(const PrescEntries &list, const PrescEntry &opened)
{
    const std::optional<PrescEntry> taken = LastOf(list, opened.id);
    if (taken && !taken->IsStopped())
        return taken;
    // Behind a dosage that another unit keeps private only the origin leads on, and to the former one when it was deleted: that may be taken again. Alone it
    // would not do: another unit's dosage can go on beside the new one.
    const auto isTaken = [](const PrescEntry &entry) { return !entry.IsStopped(); };
    const DataRowID origin = taken ? taken->origin : opened.origin;
    return origin ? FindIn(list, true, [&](const PrescEntry &entry) { return entry.origin == origin && isTaken(entry); }) : std::nullopt;
}

std::optional<PrescEntry> MedicationModule::Readable(DataRowID entry, int version)
{
    try {
        return entry && version ? std::optional(KnownOfRow<PrescEntry>(GetRow(entry, version))) : std::nullopt;
    } catch (const FacadeError &error) {
        if (error.Number() != erNoReadAccess)
            throw;
        return {};
    }
}

// A form has no tick, and some older ones lack the words: its entry knows it, which may have been corrected or deleted since.
bool MedicationModule::WasTakenWhenNecessary(DataRowID id, const QString &dosage)
{
    for (auto entry = Readable(id); entry; entry = Readable(id, entry->version - 1))
        if (entry->Says(dosage))
            return entry->whenNecessary;
    return IsOnlyWhenNeeded(dosage);
}

QString MedicationModule::HasMovedOn(const QString &drug, const PrescEntry &now)
{
    if (now.GoesOnHidden())
        return tr("%1 has another dosage now, which you may not read. Ask %2.").arg(drug, FrameData()->GetUser(now.doseChangedBy).name);
    return (now.deleted ? tr("This dosage of %1 has been deleted since the list was read.")          // the patient may take another one
            : now.IsDiscontinued() ? tr("%1 has been discontinued since the list was read.")
                                   : tr("%1 has been changed since the list was read. Choose it again.")).arg(drug);
}

bool MedicationModule::MayLeaveTwice(const QString &drugs)
{
    return IsOnPurpose({tr("Already in another prescription: %1.").arg(drugs), tr("Do you want to prescribe that again?")});
}

// While the message folder was silent the pharmacy may have got the former prescription. What is refused the server does not send.
bool MedicationModule::MayLeaveTwice(const Sent &sent)
{
    return !sent.refusal.isEmpty() || sent.sentSince.isEmpty() || MayLeaveTwice(sent.sentSince);
}

// "To send" has none of the editor's marks, and what that asks it has asked who wrote, maybe a secretary, and maybe long ago.
bool MedicationModule::MayLeaveUnopened(DataRowID id)
{
    const RecordRows record = GetRow(id);
    const auto ofPatient = [&](auto read) { return [=, this] { return (this->*read)(record.Get<PatientID>("PatientID"), record.Get<CaseBookID>("JournalTypeID")); }; };
    PatientCautions cautions(ofPatient(&MedicationModule::GetWarnings), ofPatient(&MedicationModule::GetAttentions));
    QStringList objections;
    if (cautions.IsPregnantSince(id))
        objections << tr("The patient is pregnant or breast-feeding. That has been recorded since the prescription was written.");
    Recordset drugs = IsForm(record) ? record.children[0] : record;
    for (drugs.First(); !drugs.Eof(); drugs.Next()) {
        const auto drug = KnownOfRow<PrescEntry>(drugs);
        const QString name = drug.DisplayName();
        const auto taken = IsForm(record) ? Readable(drugs.Get<DataRowID>("PrescDataRowID")) : drug;
        objections << cautions.ObjectionsTo(name, drugs.Text(drugs.HasField(u"ATC") ? "ATC" : "ATCCode").split(','));
        if (taken && taken->endDate.isValid() && taken->endDate < Today().ToQDate() && !IsCurrent(*taken))
            objections << tr("The treatment with %1 ended %2.").arg(name, ShownText(taken->endDate));
        objections << Untold(name, taken ? taken->startDate : QDate(), drug.dosage);
    }
    return objections.isEmpty() || IsOnPurpose(objections + QStringList(tr("Do you want to send the prescription all the same?")));
}

// In the editor he hears of the former prescription, but not on "To send".
bool MedicationModule::ProcessDataRow(DataRowID id)
{
    const QueuedSending *const queued = QueuedSending::current;
    if (!queued || !queued->isFromList)
        return SendRow(id);
    const Sent before = GetSent(id);
    if (!MayLeaveTwice(before)) {
        if (const QString rest = DrugNews::WhoSends(before); !rest.isEmpty())
            MessageDlgDefault(rest, mtWarning, mbOK);
        return false;
    }
    if (!MayLeaveUnopened(id))
        return false;
    queued->again = before.sentSince;
    if (!SendRow(id))
        return false;
    DrugNews news;
    if (const Sent sent = GetSent(id, queued->version); sent.state == Sent::thisVersion)
        news.AddFormer(sent.former);
    news.Show();
    return true;
}

Recordset MedicationModule::PrintFields(const RecordRows &entries) const
{
    const ClinicForms forms;
    using enum FieldType;
    Recordset fields{QList<FieldDef>()}, source = entries;
    QStringList copied;
    for (const FieldDef &field : QList<FieldDef>{
             {"Name", String, 150}, {"StrengthStr", String, 52}, {"Form", String, 200}, {"FormCode", String, 10}, {"Dosage", Memo},
             {"ShortDosage", String, 20}, {"StartDate", DateTime}, {"EndDate", DateTime}, {"WhenNecessary", Boolean}, {"ATCCode", String, 23},
             {"Comment", Memo}, {"Canceledby", Integer}, {"CanceledByName", String, 50}, {"CanceledDate", DateTime}, {"DoseChangedBy", Integer},
             {"DoseChangedByName", String, 50}, {"DoseChangedDate", DateTime}, {"Sort", Integer}, {"Indication", String, 250},
             {"ExternalPrescription", Boolean}, {"Dosdispense", Boolean}}) {
        fields.AddField(field);
        if (source.HasField(field.name))
            copied << field.name;
    }
    for (source.First(); !source.Eof(); source.Next()) {
        const auto entry = KnownOfRow<PrescEntry>(source);
        fields.Append();
        CopyFieldValues(fields, source, copied);
        fields.Set("StrengthStr", StrengthText(entry.strength, entry.strengthUnit, entry.strengthNum));
        WritePrintedState(fields, entry);
        fields.Post();
    }
    return fields;
}

void MedicationModule::PrintPrescriptions(const QString &reportItem, bool currentOnly)
{
    TZVReportManager manager(GetParty(), reportItem);
    const RecordRows entries = GetRows();
    Recordset rows = PrintedRows(manager, PrintFields(entries), entries), comment(QList<FieldDef>{{"Comment", FieldType::Memo}});
    if (currentOnly) {
        TZVFormPrComm dialog(QApplication::activeWindow(), commentHelp);
        const bool isWritten = dialog.ShowModal() == mrOk;
        if (!isWritten && !printsWithoutComment)
            return;
        comment.AddRow({isWritten ? dialog.GetComment() : QString()});
        comment.First();
        manager.AddXDataset(commentDataSet, comment);
        rows.SetFilter("Sort < 4");
        rows.SetFiltered(true);
    }
    rows.SetSort("Sort ASC");
    manager.AddMainDataSet("Prescriptions", rows);
    manager.Execute();
}

#include "moc_medicationmodule.cpp"
