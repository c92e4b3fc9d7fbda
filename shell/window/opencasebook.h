#pragma once
#include "core/session/party.h"
#include "framework/macrostore.h"

class TfrmMain;
class TZVMacroCommand;

// Opens a further casebook: whose and which, what the user may do in it, for whom and for which day he documents there.
class CasebookOpener {
    Q_DECLARE_TR_FUNCTIONS(TfrmMain)

public:
    explicit CasebookOpener(TfrmMain &main) : main_(main) {}

    // "Private:1" before the steps of saved work: what is written there is private to the patient, whatever holds for him otherwise.
    static constexpr char privateStep[] = "Private:";

    // True when the casebook is shown, be it a new or an open one. The macro is what should run in it, or empty.
    bool OpenCasebook(TZVMacroCommand &command, QString &macro);
    bool CanDocumentFor(AnyUserID user, CaseBookID caseBook);

    int GetAccessLevel(CaseBookID caseBook);            // of the session's unit: 0 none (the user is told), 1 read, 2 for some persons, 3 all

private:
    bool ChooseAndOpen(TZVMacroCommand &command, QString &macro);
    // Settles for whom and when the user documents there, and what he may do. False: it is not to be opened.
    bool SelectCasebook(TZVParty &party, const TZVMacroCommand &command);
    bool OpenPartyContainer(TZVMacroCommand &command, CaseBookID caseBook, PatientID patient);

    TfrmMain &main_;
};
