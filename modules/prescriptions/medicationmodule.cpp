#include "modules/prescriptions/medicationmodule.h"
#include "controls/navigator.h"
#include "controls/style.h"
#include "modules/prescriptions/dose.h"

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

std::optional<PrescEntry> MedicationModule::Entry(DataRowID id)
{
    const auto entries = KnownOfRows<PrescEntry>(GetRows());
    const auto found = std::ranges::find(entries, id, &PrescEntry::id);
    return found == entries.end() ? std::nullopt : std::optional(*found);
}

bool MedicationModule::AreDrugsStillTaken(const RecordRows &form)
{
    for (const PrescFormLine &line : KnownOfRows<PrescFormLine>(form.children[0])) {
        const auto entry = line.entry ? KnownOfRow<PrescEntry>(GetRow(line.entry)) : PrescEntry();
        if (form.Bool("Deleted") || entry.deleted || entry.IsStopped() || (line.entry && !entry.Says(line.WrittenDosage())))
            return RefuseToSend(line.name);
    }
    return true;
}

void MedicationModule::PrintPrescriptions(const QString &reportItem, bool currentOnly)
{
    using enum FieldType;
    TZVReportManager manager(GetParty(), reportItem);
    Recordset rows{QList<FieldDef>()}, comment(QList<FieldDef>{{"Comment", Memo}}), source = GetRows();
    TZVReportManager::AddJournalFieldDefs(rows);
    QStringList copied;
    for (const FieldDef &field : QList<FieldDef>{
             {"Name", String, 150}, {"StrengthStr", String, 52}, {"Form", String, 200}, {"FormCode", String, 10}, {"Dosage", Memo},
             {"ShortDosage", String, 20}, {"StartDate", DateTime}, {"EndDate", DateTime}, {"WhenNecessary", Boolean}, {"ATCCode", String, 23},
             {"Comment", Memo}, {"Canceledby", Integer}, {"CanceledByName", String, 50}, {"CanceledDate", DateTime}, {"DoseChangedBy", Integer},
             {"DoseChangedByName", String, 50}, {"DoseChangedDate", DateTime}, {"Sort", Integer}, {"Indication", String, 250},
             {"ExternalPrescription", Boolean}, {"Dosdispense", Boolean}}) {
        rows.AddField(field);
        if (source.HasField(field.name))
            copied << field.name;
    }
    for (source.First(); !source.Eof(); source.Next()) {
        const auto entry = KnownOfRow<PrescEntry>(source);
        rows.Append();
        CopyFieldValues(rows, source, copied);
        rows.Set("StrengthStr", StrengthText(entry.strength, entry.strengthUnit, entry.strengthNum));
        WritePrintedState(rows, entry);
        rows.Post();
        manager.FillJournalFields(rows, source);
    }
    if (currentOnly) {
        const std::optional<QString> text = AskPrintComment();
        if (!text)
            return;
        comment.AddRow({*text});
        comment.First();
        manager.AddXDataset("Comment", comment);
        rows.SetFilter("Sort < 4");
        rows.SetFiltered(true);
    }
    rows.SetSort("Sort ASC, DataDate DESC");
    manager.AddMainDataSet("Prescriptions", rows);
    manager.Execute();
}

#include "moc_medicationmodule.cpp"
