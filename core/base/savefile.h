#pragma once

// The whole file, or Error and what stood there before.
void SaveFile(const QString &fileName, const QByteArray &bytes);

// The same for a file that was written piece by piece. Answers why it failed, else nothing.
QString PutInPlace(QSaveFile &file);
