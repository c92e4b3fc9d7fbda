#pragma once
#include "core/base/datetime.h"
#include "framework/modulecommand.h"

// For whom and for which day the casebook is opened: "WorkFor:100012:46000:Show#".
class TZVWorkForCommand {
public:
    void SetUserID(UserDataID user) { user_ = user; }
    UserDataID GetUserID() const { return user_; }              // -1 when not given
    void SetDate(DateTime date) { date_ = date.Value() == 0 ? EmptyDate : date; }    // 0 too is none
    DateTime GetDate() const { return date_; }                  // no date when not given
    void SetShow(bool show) { show_ = show; }                   // ask the user, or only confirm
    bool GetShow() const { return show_; }

    bool IsSet() const { return user_ || !date_.IsEmpty(); }
    QString GetText() const;                                    // empty unless set
    void SetText(const QString &text);

private:
    UserDataID user_{-1};
    DateTime date_;
    bool show_ = false;
};

// Opens a casebook, or switches to it: "Journal:" casebook type ":" patient "#". Each number has two older names besides its own.
class TZVOpenJournalCommand {
public:
    TZVOpenJournalCommand() = default;
    TZVOpenJournalCommand(CaseBookID type, PatientID patient) : type_(type), patient_(patient) {}

    TZVWorkForCommand workFor;

    void SetJournalTypeID(CaseBookID type) { type_ = type; }            // -1: the user is asked
    void SetPartyID(CaseBookID type) { SetJournalTypeID(type); }
    void SetCaseBookNumber(CaseBookID type) { SetJournalTypeID(type); }
    void SetPatientID(PatientID patient) { patient_ = patient; codeNumber_.clear(); }
    void SetCaseBookID(PatientID patient) { SetPatientID(patient); }
    void SetPatientNumber(PatientID patient) { SetPatientID(patient); }
    void SetCodeNumber(const QString &codeNumber) { codeNumber_ = codeNumber; patient_.reset(); }
    void SetShowPopUps(bool show) { showPopUps_ = show; }
    void SetRunMacro(bool run) { runMacro_ = run; }

    CaseBookID GetJournalTypeID() const { return type_.value_or(CaseBookID(-1)); }
    PatientID GetPatientID() const { return patient_.value_or(PatientID(-1)); }
    QString GetCodeNumber() const { return codeNumber_; }
    bool GetShowPopUps() const { return showPopUps_; }
    bool GetRunMacro() const { return runMacro_; }

    bool IsSet() const { return type_ && (patient_ || !codeNumber_.isEmpty()); }
    QString GetText() const;                                    // empty unless set
    QString TakeFrom(const QString &text);                      // reads the part at the beginning; the answer is what follows it

private:
    std::optional<CaseBookID> type_;
    std::optional<PatientID> patient_;
    QString codeNumber_;
    bool showPopUps_ = true;
    bool runMacro_ = false;
};

// One step: closes the frame it comes from, opens a casebook, opens a module there; each part only when it is set.
class TZVMacroCommand {
public:
    explicit TZVMacroCommand(const TZVOpenJournalCommand &journal = {}, const TZVOpenModuleCommand &module = TZVOpenModuleCommand())
        : journal(journal), module(module) {}
    explicit TZVMacroCommand(const QString &text) { SetText(text); }

    TZVOpenJournalCommand journal;
    TZVOpenModuleCommand module;

    void SetCloseFirst(bool close) { closeFirst_ = close; }
    QString GetModuleText() const;                              // as read: it may be several steps with a TZVMacroHeader

    QString GetText() const;
    void SetText(const QString &text);

private:
    bool closeFirst_ = false;
    QString read_, readAs_;
};

// What a running macro tells of itself before its first step.
struct TZVMacroHeader {
    QString name, id;
    int startIndex = 0;                 // the steps before it are skipped

    QString GetText(bool withStart = false) const;      // each entry with its "#"
    bool Take(const QString &step);     // reads the step when it is one of these entries
};

// A macro of several steps.
class TZVMacroListCommand {
public:
    TZVMacroListCommand() = default;
    explicit TZVMacroListCommand(const QString &text) { SetText(text); }

    TZVOpenJournalCommand journal;      // stands in the place of "MkMacro#" when it is set

    void Add(const QString &step) { steps_ << step; }
    void Delete(int index) { steps_.removeAt(index); }
    void Move(int from, int to) { steps_.move(from, to); }
    int Count() const { return int(steps_.size()); }
    QString GetStep(int index) const { return steps_.value(index); }
    void SetHaltBetweenSteps(bool halt) { halt_ = halt; }
    bool GetHaltBetweenSteps() const { return halt_; }
    void SetJournalTypeID(CaseBookID type) { journal.SetJournalTypeID(type); }
    void SetPatientID(PatientID patient) { journal.SetPatientID(patient); }

    QString GetText() const;
    void SetText(const QString &text);

private:
    QStringList steps_;
    bool halt_ = false;
};
