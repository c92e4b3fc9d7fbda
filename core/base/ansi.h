#pragma once

// Older formats hold texts in the workstation's 8-bit code page, Windows-1252 unless set. All 256 bytes come back as they were.
void SetAnsiCodePage(const QByteArray &name);           // throws ConvertError for one that is not known
QByteArray ToAnsi(const QString &text);                 // throws ConvertError for a character that the code page does not have
QString FromAnsi(const QByteArray &bytes);
