#include "shell/window/login.h"
#include "core/base/guarded.h"
#include "core/base/version.h"
#include "core/facade/sessionfacade.h"
#include "framework/errors.h"
#include "framework/login.h"

namespace {
QPointer<QSplashScreen> splashScreen;

class TZVMainLogin {
public:
    TUserRec user;
    int adminLevel = 0;

    bool Execute(const QString &message, bool reLogin, bool forceDialog)
    {
        TZVSettings store;
        TZVLogInSettings settings;
        guarded(nullptr, [&] {
            store.SetLoginName(TZVLogInSettings::path);
            settings = TZVCustomSettings(store.GetRoot(), TZVLogInSettings::path).Read<TZVLogInSettings>();
        });
        if (settings.silent && settings.winLogin && !forceDialog) {
            CreateSplashScreen();
            if (LoginSingleSignOn(settings))
                return true;
            return LoginWithDialog({}, reLogin);
        }
        return LoginWithDialog(message, reLogin);
    }

private:
    // Whatever fails on the way, the dialog is next.
    bool LoginSingleSignOn(const TZVLogInSettings &settings)
    {
        Ticket ticket;
        try {
            ticket = CoSessionFacade::CreateRemote(settings.site)->Login(GetWindowsLogonName(), {}, "ZRKClient", GetExeFileVersion().section('.', 0, 1));
            if (ticket.IsEmpty())
                return false;
            if (FindLoginUnit(settings.site, ticket, settings.unit, user.unitID)) {
                Take(settings.site, ticket);
                return true;
            }
        } catch (const std::exception &) {
        }
        if (!ticket.IsEmpty())
            LogoutSession(settings.site, ticket);
        return false;
    }

    bool LoginWithDialog(const QString &message, bool reLogin)
    {
        FreeSplashScreen();
        TfrmLogin dialog;
        if (!message.isEmpty())
            dialog.SetMessage(message);
        if (reLogin)
            dialog.SetReLogin(user.loginName);
        if (dialog.ShowModal() != mrOk)
            return false;
        user.unitID = dialog.GetUnitID();
        user.loginName = dialog.GetUserName();
        Take(dialog.GetHost(), dialog.GetTicket());
        return true;
    }

    void Take(const QString &host, const Ticket &ticket)
    {
        TZVPerson person;
        LoadLoginUser(host, ticket, user.unitID, adminLevel, person);
        user.host = host;
        user.ticket = ticket;
        user.userID = person.userDataID;
        try {
            user.sessionText = CoSessionFacade::CreateRemote(host)->GetSessionText(ticket);
        } catch (const std::exception &) {
            // It only tells the customer's name.
        }
    }
};
}

bool DoLogin(const QString &message, bool reLogin, bool forceDialog, TUserRec &user, int &adminLevel)
{
    TZVMainLogin login{user};
    if (!login.Execute(message, reLogin, forceDialog))
        return false;
    user = login.user;
    adminLevel = login.adminLevel;
    return true;
}

void CreateSplashScreen()
{
    if (splashScreen)
        return;
    splashScreen = new QSplashScreen(LoadBitmapFromLibrary("Zrkresource.dll", "ZRKTool2"), Qt::WindowStaysOnTopHint);
    splashScreen->show();
    splashScreen->repaint();
}

void FreeSplashScreen()
{
    delete splashScreen;
}
