#include "core/session/framedata.h"
#include "core/facade/frameset.h"
#include "core/facade/levels.h"
#include "core/facade/termcache.h"
#include "core/session/colours.h"
#include "core/session/party.h"

namespace {
TZVFrameData *current = nullptr;
int waiting = 0;
bool ownCursor = false;

TzvTerm TermFromRow(const Recordset &row)
{
    static const QHash<QString, TermInput> inputs{{"T", TermInput::Text}, {"R", TermInput::Mask}, {"M", TermInput::MultipleValues},
                                                  {"S", TermInput::SingleValue}, {"N", TermInput::Number}, {"D", TermInput::Date}};
    TzvTerm term;
    term.termID = row.Get<TermID>("TermID");
    term.termName = row.Text("TermName");
    term.description = row.Text("Description");
    term.regExp = row.Text("RegExp");
    term.unit = row.Text("Unit");
    term.dataType = row.Text("DataType");
    term.inputType = inputs.value(row.Text("InputType").left(1), TermInput::None);
    term.loadValues = [id = term.termID] {
        QList<TermValue> values;
        if (!current)
            return values;
        Recordset rows = CoTermCache::CreateRemote(current->host)->GetTermValues(current->ticket, id);
        for (rows.First(); !rows.Eof(); rows.Next())
            values << TermValue{rows.Get<TermID>("TermID"), rows.Text("TermName")};
        return values;
    };
    return term;
}
}

TZVFrameData *FrameData()
{
    return current;
}

TZVFrameData::TZVFrameData() : colors_(std::make_unique<TZVFramesetColor>())
{
    current = this;
}

TZVFrameData::~TZVFrameData()
{
    if (current == this)
        current = nullptr;
}

void TZVFrameData::FillUserRec(TUserRec &record) const
{
    record.host = host;
    record.ticket = ticket;
    record.userID = user.userDataID;
    record.unitID = unitID;
    record.sessionText = sessionText;
}

void TZVFrameData::LoadAutoCorrection()
{
    if (autoCorrection)
        autoCorrection->LoadFromDataSet(CoFrameSet::CreateRemote(host)->GetAutoCorrection(ticket));
}

QList<IFramesetContainer *> TZVFrameData::GetContainers() const
{
    return onGetContainers_ ? onGetContainers_() : QList<IFramesetContainer *>();
}

int TZVFrameData::GetActiveContainerIndex() const
{
    return onGetActive_ ? onGetActive_() : -1;
}

int TZVFrameData::GetDefaultContainerIndex() const
{
    return onGetDefault_ ? onGetDefault_() : -1;
}

IFramesetContainer *TZVFrameData::GetActiveContainer() const
{
    return GetContainers().value(GetActiveContainerIndex());
}

IFramesetContainer *TZVFrameData::GetMyWork() const
{
    return GetContainers().value(0);
}

CaseBookID TZVFrameData::GetActiveCaseBookID() const
{
    const IFramesetContainer *const active = GetActiveContainer();
    return active ? active->GetParty()->GetCaseBookID() : CaseBookID();
}

QList<TZVdaModule *> TZVFrameData::GetActiveModules() const
{
    IFramesetContainer *const active = GetActiveContainer();
    return active ? active->GetDataModules() : QList<TZVdaModule *>();
}

QList<TZVdaModule *> TZVFrameData::GetFirstContainerModules() const
{
    IFramesetContainer *const first = GetMyWork();
    return first ? first->GetDataModules() : QList<TZVdaModule *>();
}

TZVdaModule *TZVFrameData::FindModule(int module, bool inMyWork) const
{
    IFramesetContainer *const container = inMyWork ? GetMyWork() : GetActiveContainer();
    return container ? container->FindModule(module) : nullptr;
}

QString TZVFrameData::GetModuleCaption(int module) const
{
    IFramesetContainer *const first = GetMyWork();
    return first ? first->GetModuleCaption(module) : QString();
}

int TZVFrameData::GetModuleFlags(int module) const
{
    IFramesetContainer *const first = GetMyWork();
    return first ? first->GetModuleFlags(module) : 0;
}

QString TZVFrameData::GetCommandCaption(const QString &command) const
{
    IFramesetContainer *const first = GetMyWork();
    return first ? first->GetCommandCaption(command) : QString();
}

void TZVFrameData::ExecuteCommand(const QString &text) const
{
    if (IFramesetContainer *const active = GetActiveContainer())
        active->ExecuteCommand(text);
}

QList<TZVPerson> TZVFrameData::GetOpenPatients() const
{
    QList<TZVPerson> patients;
    for (const IFramesetContainer *container : GetContainers()) {
        const TZVPerson &patient = container->GetParty()->GetPatient();
        if (patient && std::none_of(patients.begin(), patients.end(), [&](const TZVPerson &p) { return p.IsSamePerson(patient); }))
            patients << patient;
    }
    return patients;
}

const TZVPerson &TZVFrameData::GetUser(UserDataID id)
{
    static const TZVPerson nobody;
    if (!id)
        return nobody;
    if (users_.empty())         // all colleagues are read at once, since lists name them most
        for (Recordset all = CoFrameSet::CreateRemote(host)->GetColleagues(ticket, unitID); !all.Eof(); all.Next()) {
            const TZVPerson colleague = TZVPerson::FromRow(all);
            users_.emplace(colleague.userDataID, colleague);
        }
    auto found = users_.find(id);
    if (found == users_.end())
        found = users_.emplace(id, TZVPerson::FromRow(CoFrameSet::CreateRemote(host)->GetUser(ticket, id))).first;
    return found->second;
}

const TZVPerson &TZVFrameData::GetUserByUserID(UserID id)
{
    if (!id)
        return GetUser({});
    if (id == user.userID)
        return user;                // the logged-in user, known since the login
    auto found = newest_.find(id);
    if (found == newest_.end()) {
        const TZVPerson newest = TZVPerson::FromRow(CoFrameSet::CreateRemote(host)->GetNewestUser(ticket, id));
        if (!users_.empty())                // otherwise the colleagues are read as well
            users_.emplace(newest.userDataID, newest);
        found = newest_.emplace(id, newest.userDataID).first;
    }
    return GetUser(found->second);
}

UserDataID TZVFrameData::GetCurrentUserDataID(UserDataID id)
{
    return GetUserByUserID(GetUser(id).userID).userDataID;
}

const TZVUnit &TZVFrameData::GetUnit(UnitID id)
{
    static const TZVUnit none;
    if (!id)
        return none;
    auto found = units_.find(id);
    if (found == units_.end())
        found = units_.emplace(id, TZVUnit::FromRow(CoFrameSet::CreateRemote(host)->GetUnit(ticket, id))).first;
    return found->second;
}

void TZVFrameData::AddTerms(Recordset rows)
{
    for (rows.First(); !rows.Eof(); rows.Next())
        terms_.try_emplace(rows.Get<TermID>("TermID"), TermFromRow(rows));
}

const TzvTerm &TZVFrameData::GetTerm(TermID id)
{
    static const TzvTerm none;
    if (!id)
        return none;
    if (!terms_.contains(id))
        AddTerms(CoTermCache::CreateRemote(host)->GetTerm(ticket, id));
    return terms_.try_emplace(id).first->second;
}

void TZVFrameData::LoadModuleTerms(int termType, int module)
{
    const auto remote = CoTermCache::CreateRemote(host);
    if (!loadedTermTypes_.contains(termType)) {
        AddTerms(remote->GetTermsByType(ticket, termType));
        loadedTermTypes_.insert(termType);
    }
    if (!loadedTermModules_.contains(module)) {
        AddTerms(remote->GetTermsByModule(ticket, module));
        loadedTermModules_.insert(module);
    }
}

const TZVFrameData::CaseBook &TZVFrameData::GetCaseBook(CaseBookID id)
{
    if (!caseBooks_.contains(id)) {     // also finds a casebook type that was added after the login
        Recordset rows = CoFrameSet::CreateRemote(host)->GetJournalTypeInfo(ticket);
        for (rows.First(); !rows.Eof(); rows.Next())
            caseBooks_[rows.Get<CaseBookID>("JournalTypeID")] = {rows.Text("Name"), rows.Bool("UseTime"), rows.Bool("UnitPrivate")};
        caseBooks_[patientAdministration].name = QCoreApplication::translate("TZVFrameData", "Patientadministration");
    }
    return caseBooks_[id];
}

QString TZVFrameData::GetCaseBookName(CaseBookID id) { return GetCaseBook(id).name; }
bool TZVFrameData::GetCaseBookUseTime(CaseBookID id) { return GetCaseBook(id).useTime; }
bool TZVFrameData::GetCaseBookUnitPrivate(CaseBookID id) { return GetCaseBook(id).unitPrivate; }

int TZVFrameData::GetCaseBookAccess(CaseBookID id)
{
    if (id == patientAdministration)
        return 1;
    auto found = access_.find(unitID);
    if (found == access_.end()) {
        std::map<CaseBookID, int> levels;
        Recordset rows = CoFrameSet::CreateRemote(host)->GetJournalTypes(ticket, unitID);
        for (rows.First(); !rows.Eof(); rows.Next())
            levels[rows.Get<CaseBookID>("JournalTypeID")] = rows.IsNull("AccessType") ? alNone : rows.Int("AccessType");
        found = access_.emplace(unitID, std::move(levels)).first;
    }
    // The list lacks casebook types that are no longer used, but whose records can still be read.
    auto level = found->second.find(id);
    if (level == found->second.end())
        level = found->second.emplace(id, CoFrameSet::CreateRemote(host)->GetJournalTypeAccess(ticket, unitID, id)).first;
    switch (level->second) {
    case alRead: return 4;
    case alChange: return 4 | 8;
    case alAll: return 4 | 8 | 16 | 32;
    default: return noReadAccess;
    }
}

TZVPerson TZVFrameData::LoadPerson(PatientID id) const
{
    return TZVPerson::FromRow(CoFrameSet::CreateRemote(host)->GetPerson(ticket, id));
}

TZVPatient TZVFrameData::LoadPatient(PatientID id) const
{
    return TZVPatient::FromRow(CoFrameSet::CreateRemote(host)->GetPatient(ticket, id));
}

void TZVFrameData::BeginWait()
{
    if (waiting++ == 0 && !QGuiApplication::overrideCursor()) {
        QGuiApplication::setOverrideCursor(Qt::WaitCursor);
        ownCursor = true;
    }
}

void TZVFrameData::EndWait()
{
    if (waiting > 0 && --waiting == 0)
        ResetWait();
}

void TZVFrameData::ResetWait()
{
    waiting = 0;
    if (std::exchange(ownCursor, false))
        QGuiApplication::restoreOverrideCursor();
}

void TZVFrameData::ShowNotification(const QString &text, const QString &command) const
{
    if (onNotification)
        onNotification(text, command);
}
