#pragma once
#include "core/session/party.h"

class TfrmGetDate_WokFor;
class TfrmMain;
class TZVEditDropDown;
class TZVMacroCommand;
class TZVWorkForCommand;

// For which day and for whom the user documents, in each container. Records written there are dated and owned so.
class WorkForChoice : public QObject {
    Q_OBJECT

public:
    explicit WorkForChoice(TfrmMain &main) : main_(main) {}

    bool IsDefault() const { return isDefault_ && !IsOfFormerDay(); }       // new casebooks begin with the date of "My work"
    void ForgetDefault() { isDefault_ = false; }            // it was the choice of who logged in before
    // "My work", and each casebook whose time follows the clock, goes on with the new day. Another day, chosen on purpose, stays until the
    // session ends: who writes up yesterday's notes goes on after midnight.
    void FollowToday(bool isNewSession = false);
    void SelectDate(bool cancelAllowed = true);             // in the shown container

    void AddDropDown(QToolBar *bar);                        // the same choice in a tool bar
    void UpdateDropDown();                                  // shows what is not as usual

    // What a command asks for. False: the user refuses, or may not document for that person.
    bool ChooseForNew(TZVParty &party, const TZVMacroCommand &command);
    bool ApplyWorkFor(int index, TZVMacroCommand &command);         // to an open container
    // Asks before it happens by itself. What the command does not name is as in the given party.
    bool ConfirmWorkForChange(const TZVParty &usual, TZVMacroCommand &command, bool isOpen);
    static void Complete(TZVWorkForCommand &workFor, const TZVParty &usual);
    void NoteFormer(TZVParty &party);                       // before what a dictation asks for

private:
    bool IsOfFormerDay() const;                             // "My work": of a day that was today when it was set
    bool Choose(TZVParty &party, const TZVMacroCommand *command, bool isOpen, bool cancelAllowed, std::function<void(const TfrmGetDate_WokFor &)> take);
    void Fill(TfrmGetDate_WokFor &frame, const TZVParty &party, const TZVWorkForCommand *workFor);
    void TakeChoice(TZVParty &party, const TfrmGetDate_WokFor &frame, DateTime confirmed = {});     // the day that the dialog has asked for
    QString Question(const TZVMacroCommand &command, bool isOpen) const;
    bool IsSame(const TZVParty &party, const TZVWorkForCommand &workFor) const;
    void SetContainerDate(TZVParty &party, bool useTime, DateTime date);
    void SetContainerWorkFor(TZVParty &party, UserDataID user);

    TfrmMain &main_;
    QPointer<TZVEditDropDown> dropDown_;
    bool isDefault_ = false;
};
