#pragma once

// As in ansi.h, for formats whose code page is the same on every workstation: "WINDOWS-1252".
QByteArray ToAnsi(const QString &text, const QByteArray &codePage);
QString FromAnsi(const QByteArray &bytes, const QByteArray &codePage);
