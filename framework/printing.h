#pragma once
#include "core/base/recordset.h"

class TZVParty;

// What a module gives to the printing service. The report item stands for the printouts that a clinic has for it; the user chooses one.
struct PrintJob {
    struct DataSet {
        QString name;                   // by which the printouts know it
        Recordset rows;
    };

    const TZVParty *party = nullptr;
    QString reportItem;                 // "Warning_Card1"
    DataSet main;
    Recordset records;                  // casebook records, row by row those of the main rows: their date, owner, unit and signature are added
    DataSet related;                    // rows below the main ones, tied to them by these fields
    QString masterFields;
    QList<DataSet> further;
    bool direct = false;                // on the printout and printer chosen last, without asking
    bool keepLast = false;              // the choice is for all that follows directly
    QWidget *options = nullptr;         // of the module's own, shown in the print dialog
};

// Set by the shell; as long as there is none, frames cannot print. The answer is false when the user has cancelled.
inline std::function<bool(const PrintJob &job)> PrintService;
