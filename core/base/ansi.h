#pragma once

// Older formats hold texts in the workstation's 8-bit code page. All 256 bytes come back as they were.
QByteArray AnsiCodePageOf(QLocale::Language language);
void SetAnsiCodePage(const QByteArray &name);           // at first that of the system's language; throws ConvertError for an unknown one
QByteArray ToAnsi(const QString &text);                 // throws ConvertError for a character that the code page does not have
QByteArray NamesToAnsi(const QString &text);           // the same, but a letter that is missing there is written without its accent
QString FromAnsi(const QByteArray &bytes);
