#pragma once

// What becomes of finished texts, in which values are still guarded, and the files that templates read.

QString FileNameOf(const QString &text);                // a value cannot lead into another folder
QString AddressOf(const QString &text);                 // a value cannot add parameters to a web address
QStringList CommandLineOf(const QString &text);         // a value stays within its argument

// Lines end as on Windows. False when the folder is not there and cannot be made; throws when the file cannot be written.
bool WriteTextFile(const QString &fileName, const QString &text, bool append = false);
void OpenFile(const QString &name, const QString &parameters);      // starts a program, or the one that is meant for the document

// Nothing when the section or the key is missing.
std::optional<QString> ReadIniFile(const QString &fileName, const QString &section, const QString &key);
// "LAB;Url;none" of a template; tells the user when the file is missing.
QString ReadIniString(const QString &fileName, const QString &section, const QString &key, const QString &standard);
QString ReadRegistryString(const QString &keyPath, const QString &valueName);
