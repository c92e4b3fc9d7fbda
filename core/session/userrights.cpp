#include "core/session/userrights.h"
#include "core/base/moduleid.h"
#include "core/facade/sessionfacade.h"

namespace {
TZVUserRights *instance = nullptr;

QSet<int> Modules(Recordset rows)
{
    QSet<int> modules;
    for (rows.First(); !rows.Eof(); rows.Next())
        modules << rows.Int("ModuleID");
    return modules;
}
}

TZVUserRights::TZVUserRights()
{
    instance = this;
}

TZVUserRights::~TZVUserRights()
{
    if (instance == this)
        instance = nullptr;
}

TZVUserRights *TZVUserRights::Instance()
{
    return instance;
}

void TZVUserRights::Clear()
{
    loaded_ = false;
    host_.clear();
    sessionText_.clear();
    ticket_ = {};
    modules_.clear();
    caseBookModules_.clear();
}

void TZVUserRights::Load(const QString &host, const Ticket &ticket, const QString &sessionText)
{
    Clear();
    modules_ = Modules(CoSessionFacade::CreateRemote(host)->GetModuleRights(ticket));
    host_ = host;
    ticket_ = ticket;
    sessionText_ = sessionText;
    loaded_ = true;
}

bool TZVUserRights::IsModuleAllowedForCaseBookType(CaseBookID type, int module)
{
    if (!loaded_)
        return false;
    if (type == myWork || !IsCaseBookModule(module))
        return true;
    if (!caseBookModules_.contains(type))
        caseBookModules_.insert(type, Modules(CoSessionFacade::CreateRemote(host_)->GetJournalTypeModules(ticket_, type)));
    const QSet<int> &modules = caseBookModules_[type];
    return modules.isEmpty() || modules.contains(module);
}

bool TZVUserRights::GetInfoValue(const QString &key, QString &text) const
{
    text.clear();
    for (const QString &line : sessionText_.split('\n')) {
        if (line.startsWith(key) && line.mid(key.size(), 1) == "=") {
            text = line.mid(key.size() + 1).remove('\r');
            return true;
        }
    }
    return false;
}
