#pragma once
#include "core/facade/types.h"

// What happens with errors that no frame answers itself, and the program's logs. No log holds the session ticket, names or code
// numbers: the text of an error can name a patient, so only its kind and number are written.
class TZVError {
    Q_DECLARE_TR_FUNCTIONS(TZVError)

public:
    // The number is set always; true for those that the server gives in the course of its work.
    static bool IsServerErrorCode(unsigned code, int &number);
    // True when the error was answered here: a refusal with its text, the end of the session with a new login.
    static bool HandleServerError(const std::exception &error);
    static void GetErrorInfoText(QString &text);
    static void WriteLog(const QString &text);          // one report in the error log of this server
};

// From now on TZVError answers all that handlers and events throw.
void InstallErrorHandler();

// The handler runs after the user was told that the server did not answer, and has all that is shown read again: it may be older, or lack what could not
// be read. With "mayBeSaved" he is to look whether something was stored.
void SetOnAnswerLost(std::function<void(bool mayBeSaved)> handler);

void SendStoredErrorReports();                          // at session set-up; what cannot be sent stays in the log

// Only while the session's command log is on, or before there is a session. A name without folder lies in the common data folder.
void WriteDebugLog(const QString &fileName, const QString &text, bool append);

// A picture of the resource library in the folder of the given file, or in that of the program; empty when there is none.
QPixmap LoadBitmapFromLibrary(const QString &library, const QString &name);
