#pragma once

// Names that several modules show; none is compared with stored data.
QString CaseBookModuleNames(int module);                // throws Error for a number that is no casebook module
QString MessageTypeCaption(const QString &type);        // an unknown type in brackets
QString AddressUsageName(int usage);                    // throws Error for an unknown usage
QString WarningTypeCaption(QChar letter);               // empty for an unknown letter
