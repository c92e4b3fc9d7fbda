#pragma once
#include "core/facade/externalprintout.h"

class CheckedLibrary;

// The library with which the clinic prints whole casebooks (plugins/README.md).
class CaseBookPrintout {
    Q_DECLARE_TR_FUNCTIONS(CaseBookPrintout)

public:
    enum State {
        NotInstalled,           // the clinic has none of the type, or several
        Refused,                // this computer does not allow it, or cannot load it
        NoEntry,
        Ready,
    };
    struct Order {
        QList<PatientID> patients;
        CaseBookID caseBook;
        QString receiver;
        QString modules;        // "<i>8</i><i>2</i>"
        QString comment;
    };

    explicit CaseBookPrintout(TypeOfPrintout type);     // finds and loads it

    State GetState() const { return state_; }
    // Asks about private entries, enters the copy into the log of each casebook, and then prints. False when the user cancels, or has
    // been told that the library printed nothing.
    bool Run(const Order &order) const;

private:
    State state_ = NotInstalled;
    std::shared_ptr<const CheckedLibrary> library_;
};

// "Print casebook..." of the lists of pupils (tpSchool) and of children (tpChildCare): says so when no printout is installed, asks for the
// casebook, and prints those of all patients in one run.
void PrintCaseBooks(QWidget *owner, TypeOfPrintout type, const QList<PatientID> &patients);
