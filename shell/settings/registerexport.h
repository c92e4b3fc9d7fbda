#pragma once
#include "formats/registers/zrkdata.h"

// Asks for the file and saves the document there; when it exists, the user may replace it or add the registers to it.
void SaveRegisterDocument(const ZRKData::TXMLZRKData &root, const QString &fileName);       // the proposed name, without ".xml"

// Adds all registers of the document to those in the file. On failure the file stays as it was.
void AppendRegisterDocument(const QString &fileName, const ZRKData::TXMLZRKData &root);
