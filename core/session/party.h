#pragma once
#include "core/base/messages.h"
#include "core/session/framedata.h"

namespace ModuleMessage { class TXMLZRKModuleMessage; }

// For whom, by whom and in which casebook a container's records are written. Its frames hold a reference and hand it on; there is no
// "current patient" besides.
class TZVParty {
public:
    TZVParty();
    TZVParty(const TZVParty &) = delete;
    TZVParty &operator=(const TZVParty &) = delete;

    PartyKey Key() const { return key_; }               // how messages name it

    TZVPerson workFor;                                  // the person who is liable for new rows
    std::function<void()> endTranscription;             // goes back to the person and date before it
    bool isPrivate = false;                             // new rows are private to the patient
    bool canNew = true;
    int accessLevel = 0;                                // 0 to 3, of the casebook for the unit
    int rule123 = 0;
    QList<UnitID> units, privateUnits;                  // other units whose entries, or private entries, are shown
    bool reasonGiven = false;                           // for opening private entries
    QString lastComment;
    QString reasonKind;                                 // "E" emergency, "C" consent

    void SetFrameData(TZVFrameData *session) { session_ = session; }
    TZVFrameData *GetFrameData() const { return session_; }
    void SetContainer(IFramesetContainer *container) { container_ = container; }
    IFramesetContainer *GetContainer() const { return container_; }
    void SetCaseBookID(CaseBookID id) { caseBookID_ = id; }
    CaseBookID GetCaseBookID() const { return caseBookID_; }
    // A party keeps its patient for life, since open editors write for that patient. Newer data of the same patient is taken; another one throws.
    void SetPatient(const TZVPatient &patient);
    const TZVPatient &GetPatient() const { return patient_; }

    QDate dated = Today().ToQDate();                    // when somebody has last chosen the date
    void SetDate(DateTime date);                        // today alone: the time follows the clock
    DateTime GetDate() const;                           // the day alone unless time is used
    DateTime GetChosenDate() const { return IsTimeSet() ? date_ : GetDate().Day(); }        // as SetDate takes it
    bool IsTimeSet() const { return useTime_ && !date_.IsEmpty(); }
    void SetUseTime(bool on) { useTime_ = on; }
    bool GetUseTime() const { return useTime_; }
    void SetDateChosen(bool on) { dateChosen_ = on; }
    bool GetDateChosen() const { return dateChosen_; }
    void SetCanEdit(bool on) { canEdit_ = on; }
    bool GetCanEdit() const { return canEdit_; }
    void CheckDateChoice();                             // before a new row is saved: the user may still have to choose its date

    int GetContainerKind() const;                       // 0 without a container
    const TZVPerson &GetCurrentUser() const;
    QList<TZVdaModule *> GetModules() const;
    TZVdaModule *FindModule(int module) const;
    bool IsEditing() const;

    void UpdateOverViewToolBar(QWidget *toolBar, bool rowEnabled, int module, int dataRowID) const;     // -1: no row selected
    void UpdateEditToolBar(QWidget *toolBar, bool allowed, int module, TViewState state, bool modified) const;
    void UpdateEditToolBarEx(QWidget *toolBar, bool modified, bool allowed, int module, TViewState state) const
    {
        UpdateEditToolBar(toolBar, allowed, module, state, modified);
    }
    void UpdateNoteToolBar(QWidget *toolBar, IRecordHeader *header, int module, TViewState state, bool modified) const;

    // New documents with the patient and casebook of this party; the caller adds the records.
    ModuleDataExchange::TXMLZRKModuleDataExchange WriteExchangeParty() const;
    ModuleMessage::TXMLZRKModuleMessage WriteModuleMessageHeader() const;

private:
    const PartyKey key_;
    TZVFrameData *session_ = nullptr;
    IFramesetContainer *container_ = nullptr;
    CaseBookID caseBookID_;
    TZVPatient patient_;
    DateTime date_;                                     // none: that of 'dated', with the present time
    bool useTime_ = false, dateChosen_ = false, canEdit_ = true;
};
