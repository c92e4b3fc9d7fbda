#pragma once
#include "core/base/guarded.h"
#include "tests/support/window/mainwindow.h"

// The server refuses the next call: the login comes over what is open.
inline void EndSession(MainWindow &client)
{
    client.clinic.Run("UPDATE Session SET Ended = ? WHERE Ended IS NULL", {Now()});
    guarded(&client.window, [&] { client->frameData->LoadPatient(PatientID(514)); });
}

inline void LogIn(QWidget &dialog, const QString &user)
{
    Type(dialog, "edtUser", user);
    Type(dialog, "edtPassword", "prova");
    Trigger(dialog, "btnOK");
}
