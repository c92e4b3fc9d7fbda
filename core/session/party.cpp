#include "core/session/party.h"
#include "core/session/newrecords.h"
#include "core/session/toolbuttons.h"
#include "core/session/userrights.h"

namespace {
int lastParty = 0;
}

TZVParty::TZVParty() : key_(++lastParty) {}

void TZVParty::SetPatient(const TZVPatient &patient)
{
    if (patient_ && !patient_.IsSamePerson(patient))
        throw Error(QCoreApplication::translate("TZVParty", "This casebook belongs to another patient."));
    patient_ = patient;
}

void TZVParty::SetDate(DateTime date)
{
    date_ = date == Today() ? EmptyDate : date;
    dated = Today().ToQDate();
}

DateTime TZVParty::GetDate() const
{
    if (!useTime_)
        return date_.IsEmpty() ? DateTime(dated) : date_.Day();
    const DateTime now = Now();
    return date_.IsEmpty() ? DateTime(now.ToQDate(), QTime(now.ToQTime().hour(), now.ToQTime().minute())) : date_;
}

void TZVParty::CheckDateChoice()
{
    if (useTime_ && !dateChosen_ && GetContainerKind() == 2)
        container_->ChooseDate();
}

int TZVParty::GetContainerKind() const
{
    return container_ ? container_->GetKind() : 0;
}

const TZVPerson &TZVParty::GetCurrentUser() const
{
    static const TZVPerson nobody;
    return session_ ? session_->user : nobody;
}

QList<TZVdaModule *> TZVParty::GetModules() const
{
    return container_ ? container_->GetDataModules() : QList<TZVdaModule *>();
}

TZVdaModule *TZVParty::FindModule(int module) const
{
    return container_ ? container_->FindModule(module) : nullptr;
}

bool TZVParty::IsEditing() const
{
    return container_ && container_->HasUnsavedChanges();
}

bool MayCreate(const TZVParty &party, int module)
{
    TZVUserRights *const rights = TZVUserRights::Instance();
    if (module == miCasePlan || module == miTalon)          // belong to a casebook, too, or to patient administration
        return party.canNew;
    return !IsCaseBookModule(module)
        || (party.canNew && party.GetCaseBookID() != patientAdministration && rights && rights->IsModuleAllowedForCaseBookType(party.GetCaseBookID(), module));
}

void TZVParty::UpdateOverViewToolBar(QWidget *toolBar, bool rowEnabled, int module, int dataRowID) const
{
    TZVUserRights *const rights = TZVUserRights::Instance();
    const bool isFree = !IsCaseBookModule(module);
    TToolBarFlags flags;
    flags.setFlag(tbfRowSelected, dataRowID >= 0);
    flags.setFlag(tbfNoModuleRight, !rights || !rights->IsModuleAllowedForCaseBookType(caseBookID_, module));
    flags.setFlag(tbfCanNew, canNew || isFree);
    flags.setFlag(tbfCanEdit, rowEnabled && (canEdit_ || isFree));
    UpdateOverViewButtons(toolBar, flags);
}

void TZVParty::UpdateEditToolBar(QWidget *toolBar, bool allowed, int module, TViewState state, bool modified) const
{
    const bool isFree = !IsCaseBookModule(module);
    TToolBarFlags flags;
    flags.setFlag(tbfModified, modified);
    flags.setFlag(tbfCanEdit, allowed && (state == vsView || (state == vsEdit && (canEdit_ || isFree))));
    flags.setFlag(tbfNewMode, state == vsNew);
    flags.setFlag(tbfCanNew, state == vsNew && (canNew || isFree));
    UpdateEditButtons(toolBar, flags);
}

void TZVParty::UpdateNoteToolBar(QWidget *toolBar, IRecordHeader *header, int module, TViewState state, bool modified) const
{
    TToolBarFlags flags;
    flags.setFlag(tbfModified, modified);
    if (header) {
        if (state == vsView || state == vsEdit)
            header->SetEditMode(state == vsEdit);
        const bool sameCaseBook = header->GetCaseBookID() == caseBookID_, latest = header->IsLatestVersion() && !header->IsDeleted();
        TZVUserRights *const rights = TZVUserRights::Instance();        // a copy would be written to the end, and then refused
        flags.setFlag(tbfCanNew, canNew && (!rights || rights->IsModuleAllowedForCaseBookType(caseBookID_, module)));
        flags.setFlag(tbfSameCaseBook, sameCaseBook);
        flags.setFlag(tbfLatestVersion, latest);
        flags.setFlag(tbfCanEdit, latest && sameCaseBook && canEdit_);
        flags.setFlag(tbfOwnRecord, header->GetLiableID() && header->GetLiableID() == workFor.userDataID);
    }
    bool allowed = canEdit_ && (state == vsView || state == vsEdit);
    if (state == vsNew) {
        allowed = canNew || !IsCaseBookModule(module);
        flags |= TToolBarFlags(tbfNewMode) | tbfSameCaseBook;
    }
    UpdateNoteButtons(toolBar, allowed, flags);
}
