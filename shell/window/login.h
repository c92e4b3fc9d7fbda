#pragma once
#include "core/session/settings.h"

// Logs in: as the user of the operating system where his settings say so, else with the login dialog. The message tells why the user
// has to log in again; then his login name is given. False: he gave up.
bool DoLogin(const QString &message, bool reLogin, bool forceDialog, TUserRec &user, int &adminLevel);

// Shown while a login without dialog is going on.
void CreateSplashScreen();
void FreeSplashScreen();
