#pragma once

// The whole file, or Error and what stood there before.
void SaveFile(const QString &fileName, const QByteArray &bytes);
