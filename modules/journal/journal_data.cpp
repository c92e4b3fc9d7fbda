#include "modules/journal/journal_data.h"
#include "controls/navigator.h"
#include "controls/style.h"
#include "core/base/compress.h"
#include "core/base/clinicforms.h"
#include "core/facade/errors.h"
#include "core/facade/journal.h"
#include "core/session/ask.h"
#include "core/session/together.h"
#include "core/session/userrights.h"
#include "framework/captions.h"
#include "modules/journal/datarowprivacy_overview.h"
#include "modules/journal/journal_mini.h"
#include "modules/journal/journal_overview.h"
#include "modules/journal/journal_settings.h"
#include "shell/printing/reportmanager.h"

namespace {
// A text says "6/3/2024" as the desk does that has written it first, and where another order holds that is another day.
QString Desk() { return QLocale().name() + ' ' + RegionalFormats().shortDate; }
}

TZVJournalData::TZVJournalData(QObject *container) : TZVdaModule(container, module), rows(std::make_shared<TZVDataRowList>())
{
    SetCaption(tr("Casebook"));
    SetImage(Icon("journal"));
    SetMessageFlags(hfOthersSigned | hfOthersUpdated | hfOthersNew | hfOthersDeleted | hfCaseBookModules | hfWhileInactive);
    viewAction_ = AddAction("act07ViewJournal", "catOverView", tr("Chronological records"), tr("Chronological records overview"),
                            Icon("journal"), [this] { OpenFrame(mcOverView); });
    AddAction("act44SendTo", "catSendTo", tr("Chronological records"), tr("Chronological records filtered overview"), Icon("journal"),
              [this] { OpenFrame(mcOverView, vsNone, DataRowID(-1), "Filter:" + SentLinks()); });
    MainMenu->mnuVisa->addAction(viewAction_);
}

QWidget *TZVJournalData::CreateFrame(QWidget *parent, const TZVOpenModuleCommand &command, QObject *)
{
    switch (command.GetFrameKind()) {
    case mcMini: return new TfrmJournalMini(parent);
    case mcSettings: return new TZVJournalSettingsFrame(parent);
    case mcOverView:
        LoadJournal(false);
        return new TfrmJournalOverView(parent, *this);
    case mcCustom1:
        LoadJournal(false);
        return new TfrmDataRowPrivacyOverView(parent, *this);
    default: return nullptr;
    }
}

void TZVJournalData::AddNavigatorNode(TZVCustomTreeNavigator &navigator)
{
    TZVNavigatorItem *const item = navigator.AddModuleItem(ngCasebook, GetModuleID(), nullptr, -1, viewAction_, tr("Chronological"));
    if (!item)
        return;
    for (const TZVdaModule *other : GetParty()->GetFrameData()->GetFirstContainerModules())
        if (IsCaseBookModule(other->GetModuleID()))
            item->AddLinkedModule(other->GetModuleID());
}

void TZVJournalData::GetModuleCommands(int, CaseBookID, TZVOpenModuleCommandList &commands)
{
    AddModuleMenuCommand(commands, tr("Overview"), mcOverView);
}

// Read when it is needed first: most casebooks are opened for something else.
Recordset TZVJournalData::Modules()
{
    const TZVFrameData &session = *GetParty()->GetFrameData();
    if (!modules_.IsOpen())
        modules_ = CoJournal::CreateRemote(session.host)->GetJournalModules(session.ticket, GetParty()->GetCaseBookID());
    return modules_;
}

QList<std::pair<int, QString>> TZVJournalData::GetModuleList()
{
    QList<std::pair<int, QString>> list;
    Recordset modules = Modules();
    for (modules.First(); !modules.Eof(); modules.Next())
        if (const int id = modules.Int("ModuleID"); id && IsCaseBookModule(id) && TZVUserRights::Instance()->IsModuleAllowed(id))
            list << std::pair(id, CaseBookModuleNames(id));
    return list;
}

// The old rows stay until the new ones are there: after a failure the user still has what he was reading.
void TZVJournalData::LoadJournal(bool force)
{
    if (!force && !stale_ && !rows->empty())
        return;
    stale_ = true;                      // also when this fails: the next time it is tried again
    const TZVFrameData &session = *GetParty()->GetFrameData();
    static_cast<std::vector<DataRowPtr> &>(*rows) =
        MakeRows(CoJournal::CreateRemote(session.host)->GetJournal(session.ticket, GetParty()->GetPatient().patientID, GetParty()->GetCaseBookID(), Desk()), force);
    loaded_ = true;
    stale_ = false;
}

bool TZVJournalData::IsOwn(const JournalRow &row) const { return row.patientID == GetParty()->GetPatient().patientID; }

std::vector<DataRowPtr> TZVJournalData::MakeRows(const Recordset &entries, bool force)
{
    TZVFrameData &session = *GetParty()->GetFrameData();
    QHash<int, int> order;
    Recordset modules = Modules();
    for (modules.First(); !modules.Eof(); modules.Next())
        order[modules.Int("ModuleID")] = modules.Int("Sortorder");
    batch_ = entries.RecordCount() > 9 ? 10 : 1;

    std::vector<DataRowPtr> made;
    for (const JournalRow &entry : FromRows<JournalRow>(entries)) {
        const auto row = std::make_shared<TZVDataRow>(entry);
        row->data.clear();
        row->sortOrder = order.value(row->moduleID);
        row->unitName = session.GetUnit(row->unitID).name;
        row->ownedByName = session.GetUser(row->ownedBy).name;
        row->ownedByTitle = session.GetUser(row->ownedBy).title;
        if (!IsOwn(*row))
            row->importedFrom = tr("Double registered") + (row->importedFrom.isEmpty() ? QString() : ". " + row->importedFrom);
        TZVdaModule *const module = GetParty()->FindModule(row->moduleID);
        if (module) {
            row->onLoadData = [this, module](TZVDataRow &row) { WriteContent(row, *module); };
            row->onDataLoaded = [this](TZVDataRow &row) { KeepContent(row); };
        }
        if (!(force && module) && !entry.data.isEmpty())        // nobody here could write it anew
            try {
                row->LoadFromStream(Inflate(entry.data));
                static const QByteArray tab("\0\t", 2);
                if (entry.outdated && module && std::ranges::any_of(row->GetItems(), [](const TZVDataRowItem &item) { return item.data.contains(tab); }))
                    row->ClearData();
            } catch (const ConvertError &) {
                // Damaged on its way: the module writes it again.
            }
        made.push_back(row);
    }
    return made;
}

void TZVJournalData::KeepError()
{
    try {
        throw;
    } catch (const FacadeError &error) {
        if (error.Number() == erInvalidTicket || error.Number() == erSessionEnded)       // the session has ended, and with it everything else
            throw;
    } catch (...) {
    }
    if (!error_)
        error_ = std::current_exception();
}

// On a server each record by itself takes some trips through the network, and a casebook that nobody has read yet has thousands. So the next ones
// of the same module are written with it. What fails there is tried again alone.
bool TZVJournalData::WriteWithNext(TZVDataRow &row, TZVdaModule &module)
{
    constexpr int together = 20;
    std::vector<DataRowPtr> next;
    QList<DataRowID> ids{row.id};
    const auto own = std::ranges::find(*rows, &row, &DataRowPtr::get);
    for (auto other = own; other != rows->end() && ids.size() < together; ++other)
        if (other != own && (*other)->moduleID == row.moduleID && !(*other)->IsLoaded()) {
            next.push_back(*other);
            ids << (*other)->id;
        }
    if (next.empty())
        return false;
    try {
        const Together click;
        Ask(&IJournal::ReadAhead, ids);
        module.GetDataRowPreview(row);
        for (const DataRowPtr &other : next) {
            other->ClearData();
            module.GetDataRowPreview(*other);
        }
    } catch (...) {
        row.ClearData();
        return false;
    }
    for (const DataRowPtr &other : next) {
        other->SetLoaded();
        KeepContent(*other);
    }
    return true;
}

void TZVJournalData::WriteContent(TZVDataRow &row, TZVdaModule &module)
{
    if (WriteWithNext(row, module))
        return;
    try {
        module.GetDataRowPreview(row);
    } catch (...) {
        KeepError();
        row.ClearData();            // half a record would pass for the whole, and without any text it would not be there
        row.AddText(module.GetCaption(), false, tr("This could not be read."));
        failed_.push_back(row.id);
    }
}

// Others need not have the content written again. An empty one is not sent: it would stand for the record with everybody.
void TZVJournalData::KeepContent(TZVDataRow &row)
{
    if (row.deleted || row.GetItems().empty() || CouldNotBeRead(row.id))
        return;
    if (!cache_.IsOpen())
        cache_ = Recordset(QList<FieldDef>{{"DataRowID", FieldType::Integer}, {"Version", FieldType::Integer}, {"Data", FieldType::Blob}});
    cache_.AddRow({row.id.value, row.version, Deflate(row.SaveToStream())});
    if (cache_.RecordCount() < batch_ || error_)
        return;
    const TZVFrameData &session = *GetParty()->GetFrameData();
    try {
        CoJournal::CreateRemote(session.host)->SaveJournalCache(session.ticket, Desk(), cache_);
        cache_.Close();
    } catch (...) {
        KeepError();
    }
}

void TZVJournalData::PassError()
{
    for (const DataRowID id : std::exchange(failed_, {}))
        if (const DataRowPtr row = rows->FindDataRow(id))
            row->ClearData();       // the next time it is tried again
    if (const std::exception_ptr error = std::exchange(error_, nullptr))
        std::rethrow_exception(error);
}

void TZVJournalData::DataRowUpdated(TModuleID sender, DataRowID id)
{
    const DataRowPtr row = rows->FindDataRow(id);
    if (!row)
        return DataRowNew(sender);      // a colleague has written it
    const TZVFrameData &session = *GetParty()->GetFrameData();
    Recordset now;
    try {
        now = CoJournal::CreateRemote(session.host)->GetJournalRow(session.ticket, id);
    } catch (const FacadeError &error) {
        if (error.Number() != erNoReadAccess)
            throw;
        return UpdateAllDataRows();     // somebody has made it private to another unit
    }
    if (now.RecordCount() != 1)
        return;
    row->SetDeleted(now.Bool("Deleted"));
    row->dataDate = now.Date("DataDate");
    row->ownedBy = now.Get<UserDataID>("OwnedBy");
    row->signedBy = now.Get<UserDataID>("SignedBy");
    row->signedDate = now.Date("SignedDate");
    row->version = now.Int("LastVersion");
    row->firstSignedVersion = now.Int("FirstSignedVersion");
    row->draft = now.Bool("Draft");
    row->useTime = now.Bool("UseTime");
    row->isPrivate = now.Bool("Private");
    const TZVPerson &owner = GetParty()->GetFrameData()->GetUser(row->ownedBy);
    row->ownedByName = owner.name;
    row->ownedByTitle = owner.title;
    PostPrivateUpdate(0);
}

void TZVJournalData::DataRowDeleted(TModuleID, DataRowID id)
{
    if (const DataRowPtr row = rows->FindDataRow(id)) {
        row->SetDeleted(true);
        PostPrivateUpdate(0);
    }
}

void TZVJournalData::DataRowNew(TModuleID)
{
    if (!loaded_ || stale_)
        return PostPrivateUpdate(1);
    DataRowID highest;
    for (const DataRowPtr &row : *rows)
        highest = std::max(highest, row->id);
    const TZVFrameData &session = *GetParty()->GetFrameData();
    const std::vector<DataRowPtr> added =
        MakeRows(CoJournal::CreateRemote(session.host)->GetNewJournalRows(session.ticket, GetParty()->GetPatient().patientID,
                                                                          GetParty()->GetCaseBookID(), highest, Desk()), false);
    rows->insert(rows->end(), added.begin(), added.end());
    PostPrivateUpdate(0);
}

// Other units' entries may no longer be read: nothing of them stays here.
void TZVJournalData::UpdateAllDataRows()
{
    TZVdaModule::UpdateAllDataRows();
    stale_ = true;
    PostPrivateUpdate(1);
    rows->clear();
}

void TZVJournalData::ReloadIfStale()
{
    if (!loaded_ || !stale_)
        return;
    LoadJournal(false);
    PostPrivateUpdate(0);
}

void TZVJournalData::Reload()
{
    stale_ = true;
    ReloadIfStale();
}

// On paper a text has the dates of the clinic's country. Where this desk has others it is written anew, and not kept for the next reader.
std::vector<TZVDataRowItem> TZVJournalData::ItemsForPaper(TZVDataRow &row)
{
    TZVdaModule *const module = GetParty()->FindModule(row.moduleID);
    const QString desk = Desk();
    const ClinicForms forms;
    if (!module || Desk() == desk)
        return row.GetItems();
    TZVDataRow paper{static_cast<const JournalRow &>(row)};
    module->GetDataRowPreview(paper);
    paper.SetLoaded();
    return paper.GetItems();
}

void TZVJournalData::PrintJournal(TfrmJournalOverView &view)
{
    ReloadIfStale();                                // paper does not say that something could not be read
    Recordset printed{QList<FieldDef>()};
    TZVReportManager::AddJournalFieldDefs(printed);
    for (const FieldDef &field : QList<FieldDef>{{"UnitId", FieldType::Integer}, {"Keyword", FieldType::String, 50},
                                                 {"SubKeyword", FieldType::Boolean}, {"Journal", FieldType::Blob}})
        printed.AddField(field);
    TZVReportManager manager(GetParty(), "Journal_List1");
    view.FillPrintDataSet(printed, manager);
    printed.First();
    manager.AddMainDataSet("Casebook", printed);
    Recordset selection(QList<FieldDef>{{"Remark", FieldType::Memo}});
    selection.AddRow({view.FilterRemark()});        // or the pages would pass for the whole casebook
    selection.First();
    manager.AddXDataset("Selection", selection);
    manager.Execute();
}

#include "moc_journal_data.cpp"
