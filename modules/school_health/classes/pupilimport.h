#pragma once
#include "core/facade/types.h"

// What the importer "CSV" does with a file of lines "class;code number;grade": each pupil is in that class of the unit's school from
// today to the end of the school year, and leaves the class he was in. A line that cannot be followed changes nothing.
struct PupilImport {
    Q_DECLARE_TR_FUNCTIONS(PupilImport)

public:
    int placed = 0;
    QStringList refused;                // line and reason

    static PupilImport Run(const QString &host, const Ticket &ticket, const QString &text);
};
