#pragma once

// A list as it leaves the program: the captions, then a line for each row. A cell is a text, a number, an Amount, a DateTime or null.
using ExportTable = std::vector<QVariantList>;

QByteArray TableAsText(const ExportTable &table);       // in columns, in the workstation's code page; "?" for what that does not have
QByteArray TableAsExcel(const ExportTable &table);      // one sheet; throws Error when it has no room for the rows
