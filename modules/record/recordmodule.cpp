#include "modules/record/recordmodule.h"
#include "controls/lists/rowmodel.h"
#include "controls/modulebar.h"
#include "controls/navigator.h"
#include "controls/richtext/richpreview.h"
#include "controls/style.h"
#include "core/base/clinicforms.h"
#include "core/base/msgdialogs.h"
#include "core/facade/communication.h"
#include "core/session/together.h"
#include "frames/editframebase.h"
#include "modules/record/printedrows.h"

namespace {
// The fields of a record that are not common to all records.
QStringList OwnFields(const Recordset &rows)
{
    static const QSet<QString> common{"datarowid", "version", "firstsignedversion", "patientid", "journaltypeid", "unitid", "ownedby", "signedby",
                                      "signeddate", "datadate", "usetime", "private", "draft", "deleted", "created", "createdby",
                                      "canceldatarowid", "canceledby", "canceleddate", "importedfrom", "lastversion"};
    QStringList names;
    for (const FieldDef &field : rows.Fields())
        if (!common.contains(field.name.toLower()))
            names << field.name;
    return names;
}
}

RecordModuleBase::RecordModuleBase(QObject *container, const ModuleInfo &module, const RecordModuleInfo &info) : TZVdaModule(container, module), info_(info)
{
    SetCaption(info.caption);
    SetImage(Icon(info.icon));
    if (info.newFrame)
        newAction = AddAction(info.newAction, "catNew", info.caption, info.newHint, Icon(info.icon, "newoverlay"), [this] { OpenFrame(mcNew, vsNew); });
    if (info.overviewFrame)
        overviewAction = AddAction(info.overviewAction, "catOverView", info.overview, info.overviewHint, Icon(info.icon), [this] { OpenFrame(mcOverView); });
    newMenu = AddToMenu(MainMenu->mnuCreate, info.newMenu, newAction);
    overviewMenu = AddToMenu(MainMenu->mnuVisa, info.overviewMenu, overviewAction);
    facade_.SetClassID(info.classID);
}

QMenu *RecordModuleBase::AddToMenu(QMenu *menu, const QString &subMenu, QAction *action)
{
    QMenu *const place = subMenu.isEmpty() ? menu : menu->addMenu(Icon(info_.icon), subMenu);
    if (action)
        place->addAction(action);
    if (info_.category)
        for (QAction *const entry : menu->actions())
            MoveMenuItemToCategory(entry, *info_.category);
    return place;
}

QWidget *RecordModuleBase::CreateFrame(QWidget *parent, const TZVOpenModuleCommand &command, QObject *)
{
    auto make = [parent](MakeFrame frame) { return frame ? frame(parent) : nullptr; };
    switch (command.GetFrameKind()) {
    case mcMini: return make(info_.miniFrame);
    case mcSettings: return make(info_.settingsFrame);
    case mcOverView: return make(info_.overviewFrame);
    case mcNew: return make(info_.newFrame);
    case mcEdit: return make(info_.editFrame);
    case mcView: return make(info_.viewFrame);
    case mcPreView: {
        auto preview = std::make_unique<TfrmDataRowPreViewRich>(parent);
        FillPreview(*preview, command.param.GetDataRowID());
        return preview.release();
    }
    default: return nullptr;
    }
}

void RecordModuleBase::AddNavigatorNode(TZVCustomTreeNavigator &navigator)
{
    if (overviewAction)
        navigator.AddModuleItem(ngCasebook, GetModuleID(), newAction, -1, overviewAction);
}

void RecordModuleBase::GetModuleCommands(int, CaseBookID, TZVOpenModuleCommandList &commands)
{
    if (overviewAction)
        AddModuleMenuCommand(commands, TZVdaModule::tr("Overview"), mcOverView);
    if (newAction)
        AddModuleMenuCommand(commands, TZVdaModule::tr("New"), mcNew);
}

void RecordModuleBase::OfferBarButton(const QString &actionName)
{
    barAction_ = actionName.isEmpty() ? overviewAction : AddAction(actionName, "catOverView", info_.caption, info_.overviewHint,
                                                                   Icon(info_.icon), [this] { OpenFrame(mcOverView); });
}

void RecordModuleBase::AttachModuleBar(TZVImageViewList *bar)
{
    TZVdaModule::AttachModuleBar(bar);
    if (!barAction_ || !bar)
        return;
    bar->AddActionButton(GetModuleID(), true, barAction_);         // it goes only when the server says that there are none
    bar->SetButtonVisible(GetModuleID(), HasCurrentRecords());
}

void RecordModuleBase::Notify(int message, TModuleID sender, int value)
{
    TZVdaModule::Notify(message, sender, value);
    const bool changed = message == amDataRowNew || message == amDataRowUpdated || message == amDataRowDeleted || message == amDataRowsChanged;
    if (!changed || !barAction_ || !ModuleBar())
        return;
    ModuleBar()->SetButtonVisible(GetModuleID(), true);
    ModuleBar()->SetButtonVisible(GetModuleID(), HasCurrentRecords());
}

void RecordModuleBase::GetDataRowPreview(IDataRow &row)
{
    const WaitCursor wait;
    const RecordRows record = GetRow(row.GetDataRowID());
    if (record.RecordCount() == 1)
        WriteEntry(record, row);
}

RecordRows RecordModuleBase::NewRow()
{
    if (info_.records.none) {
        RecordRows rows = info_.records.none();
        rows.Append();
        WriteHead(rows);
        rows.Post();
        return rows;
    }
    facade_.SetParty(GetParty());
    return facade_.NewDataRow();
}

RecordRows RecordModuleBase::GetRows()
{
    if (info_.records.all)
        return info_.records.all(*GetParty());
    facade_.SetParty(GetParty());
    return facade_.GetDataRows();
}

RecordRows RecordModuleBase::GetRow(DataRowID id, int version)
{
    if (info_.records.one)
        return info_.records.one(id, version);
    facade_.SetParty(GetParty());
    return version == -1 ? facade_.GetDataRow(id) : facade_.GetDataRowVersion(id, version);
}

DataRowID RecordModuleBase::SaveRows(const RecordRows &rows)
{
    if (info_.records.save)
        return info_.records.save(rows);
    facade_.SetParty(GetParty());
    return facade_.SaveDataRows(rows);
}

void RecordModuleBase::SignRow(DataRowID id, int version)
{
    if (info_.records.sign)
        return info_.records.sign(id, version);
    facade_.SetParty(GetParty());
    facade_.SignDataRow(id, version);
}

void RecordModuleBase::DeleteRow(DataRowID id, int version)
{
    RecordRows record = GetRow(id, version);
    DeleteAllRecords(record);
    SaveRows(record);
}

std::function<void(DataRowID, int)> RecordModuleBase::AskToDelete(const QList<std::pair<DataRowID, QString>> &records)
{
    QHash<int, bool> isWrong;           // by message
    QHash<DataRowID, bool> isAnothers;
    for (const auto &[id, caption] : records) {
        const auto [message, sender, others] = Ask(&ICommunication::GetOrigin, id);
        if (message && !isWrong.contains(message)) {
            QString question = tr("This came by message from %1. Did it stand at the wrong patient?\r\nWith \"Yes\" the message waits in the inbox again.").arg(sender);
            if (others)
                question += "\r\n" + tr("It also brought other records (%1). They stand here until they are deleted, too.").arg(others);
            const TModalResult answer = MessageDlgHelp(question + "\r\n\r\n" + caption, mtConfirmation, mbYes | mbNo | mbCancel, {}, mbCancel);
            if (answer != mrYes && answer != mrNo)
                return {};
            isWrong[message] = answer == mrYes;
        }
        isAnothers[id] = isWrong.value(message);
    }
    return [this, isAnothers](DataRowID id, int version) {
        if (!isAnothers.value(id))
            return DeleteRow(id, version);
        Together together;
        DeleteRow(id, version);
        Ask(&ICommunication::ReturnMessage, id);
        together.Commit();
        PostAppMessage({.number = amPrivateUpdate, .sender = miCommunication});
    };
}

void RecordModuleBase::DiscontinueRow(DataRowID, int, const QString &, const QString &)
{
    throw std::logic_error("This module does not discontinue records");
}

void RecordModuleBase::WriteHead(Recordset &row) const
{
    const TZVParty &party = *GetParty();
    row.Set("PatientID", party.GetPatient().patientID);
    row.Set("JournalTypeID", party.GetCaseBookID());
    row.Set("UnitID", party.GetFrameData()->unitID);
    row.Set("OwnedBy", party.workFor.userDataID);
    row.Set("DataDate", party.GetDate());
    row.Set("UseTime", party.GetUseTime());
    if (party.isPrivate || party.GetPatient().isPrivate)
        row.Set("Private", party.isPrivate);
    else
        row.Clear("Private");           // the server sets it, since the patient may have asked for privacy after the casebook was opened
}

void RecordModuleBase::CopyRecord(RecordRows &to, const RecordRows &from) const
{
    to.Edit();
    CopyFieldValues(to, from, OwnFields(from));
    to.Post();
    to.children = from.children;        // the server stores the children of a new record as new ones
}

// A link or a typed command can name any record.
void RecordModuleBase::CheckPatient(const Recordset &record) const
{
    CheckPatientOfRow(*GetParty(), record);
}

RecordRows RecordModuleBase::FillPreview(TfrmDataRowPreViewRich &preview, DataRowID id, int version)
{
    const WaitCursor wait;
    const RecordRows record = GetRow(id, version);
    preview.BeginUpdate();
    preview.SetImage(Icon(info_.icon));
    preview.SetCaption(info_.caption);
    preview.LoadDataRowInfo(record);
    if (!record.IsEmpty())
        WritePreview(record, preview);
    preview.EndUpdate();
    return record;
}

void RecordModuleBase::AddUnlessEmpty(TfrmDataRowPreViewRich &preview, const QString &label, const QString &text)
{
    if (!text.trimmed().isEmpty())
        preview.AddTextRow(label, text);
}

QString RecordModuleBase::DiscontinuedText(const DataRow &row) const
{
    return tr("%1 by %2").arg(ShownText(QVariant::fromValue(row.canceledDate)), GetParty()->GetFrameData()->GetUser(row.canceledBy).name);
}

Recordset RecordModuleBase::PrintFields(const RecordRows &records) const
{
    QStringList names = OwnFields(records);
    if (records.HasField(u"CanceledDate"))
        names << "CanceledDate";
    Recordset fields;
    CopyFieldDefs(fields, records, names);
    Recordset walk = records;
    for (walk.First(); !walk.Eof(); walk.Next()) {
        fields.Append();
        CopyFieldValues(fields, walk, names);
        fields.Post();
    }
    return fields;
}

bool RecordModuleBase::PrintCard(const RecordRows &record, bool direct, const QString &reportItem)
{
    return PrintRows(record, reportItem.isEmpty() ? info_.card : reportItem, true, direct);
}

bool RecordModuleBase::PrintList(const RecordRows &rows, const QString &reportItem)
{
    return PrintRows(rows, reportItem.isEmpty() ? info_.list : reportItem, false, false);
}

Recordset PrintedRows(const TZVReportManager &manager, Recordset fields, Recordset records)
{
    Recordset printed{QList<FieldDef>()};
    TZVReportManager::AddJournalFieldDefs(printed);
    QStringList names;
    for (const FieldDef &field : fields.Fields()) {
        printed.AddField(field);
        names << field.name;
    }
    fields.First();
    for (records.First(); !records.Eof(); records.Next(), fields.Next()) {
        printed.Append();
        CopyFieldValues(printed, fields, names);
        printed.Post();
        manager.FillJournalFields(printed, records);
    }
    printed.First();
    return printed;
}

bool RecordModuleBase::PrintRows(const RecordRows &rows, const QString &reportItem, bool isCard, bool direct)
{
    TZVReportManager manager(GetParty(), reportItem);
    std::optional<ClinicForms> forms(std::in_place);        // for dates within texts
    Recordset printed = PrintedRows(manager, PrintFields(rows), rows);
    forms.reset();
    manager.AddMainDataSet(info_.dataSet, printed);
    manager.SetDirectPrint(direct);
    manager.SetKeepLastReport(isCard);                              // further cards follow the first
    if (isCard && !rows.IsEmpty())
        manager.SetPatientID(rows.Get<PatientID>("PatientID"));     // "My work" has none
    AddPrintData(manager, rows);
    const std::unique_ptr<QWidget> options = isCard ? nullptr : PrintOptions(printed);
    manager.SetOwnerFrame(options.get());
    return manager.Execute();
}

#include "moc_recordmodule.cpp"
