#pragma once

// Starts a program of another maker, which comes out of the clinic's store, in the folder of our programs and without waiting for it.
// Like a CheckedLibrary it must be listed in plugins.sha256: false when it is not. Throws Error when it cannot be started.
bool StartCheckedProgram(const QByteArray &content, const QStringList &arguments, const QMap<QString, QString> &variables);
