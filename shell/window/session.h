#pragma once
#include "core/base/messages.h"
#include "core/session/settings.h"
#include "framework/desktopsession.h"
#include "framework/userpresence.h"

class TfrmMain;
class TZVFramesetContainer;

// The session of the logged-in user, from the login to the logout, and the settings that he brings.
class MainSession : public QObject {
    Q_OBJECT

public:
    explicit MainSession(TfrmMain &main);

    void Start();                                       // of the program: shows the window after the login, or ends
    void StartSession(const TUserRec &user, int adminLevel);        // after a login: opens "My work", or goes on with what is open
    void ChangeUser();
    void Logout();
    DesktopEnd::Answer EndWithDesktop();
    void SetupSession();                                // settings, tool bars and menus of the user
    void StoreSettings();                               // not only at logout: a computer that fails takes nothing along
    void ShowUnit();
    void ShowPatientsAsStored();                        // above the open casebooks, after a colleague's change
    void OnSessionEnded();                              // by the server: the same user logs in again and goes on

    QTimer tmrNotify;                                   // each minute the modules have their turn

private:
    void ShowMain();
    bool Try(const std::function<void()> &turn);
    void Watch();
    void GiveModulesTheirTurn();
    void ReloadLists();
    void NoteOpenCasebooks();
    void PassOnChangesOfOthers(const TZVFramesetContainer &container);
    bool Login(const QString &message, bool reLogin, bool forceDialog);
    void LoadSettings();
    void SaveUserSettings();
    void TerminateSession();

    TfrmMain &main_;
    const UserPresence user_;
    bool loggingInAgain_ = false;
    DateTime day_ = Today();                            // of what the lists show; none when they may lack what was saved here, or could not be read

    struct Heard {
        DateTime asked;
        QHash<DataRowID, int> states;
    };
    std::map<PartyKey, Heard> heard_;                   // of the casebooks that are open: what was passed on
};
