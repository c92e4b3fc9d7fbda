#pragma once
#include "frames/outputs.h"
#include "modules/prescriptions/medicationmodule.h"

// What the user hears of some drugs after he has changed, prescribed or deleted them, in one text: what can still be dispensed, what became of the messages, and
// whether the patient gets the drugs as he takes them now.
class DrugNews {
public:
    explicit DrugNews(MedicationModule &module) : module_(module) {}

    void AddChanged(const PrescEntry &drug);            // on the medication list, also discontinued or deleted there
    void AddDeleted(const RecordRows &form);
    void AddUnsent(const Sent &own) { waits_ << own.GoesOn(); }         // another amount, or a comment

    struct Drug : PrescEntry {          // as the list had it before
        bool wasCalledBack;             // its last message, already
        bool isChanged;                 // the patient takes it otherwise now
    };
    // By this record, of which the user has heard what became of it. None: several that were written at once.
    void AddPrescribed(const Drug &drug, DataRowID record, const Sent &own);

    void Show() const;

private:
    void AddPresent(const Recordset &sentDrug);
    void AddWaiting(const Recordset &sentDrug);         // what is still to be sent of it, and of the drugs beside it

    MedicationModule &module_;
    FormerDrugs former_;
    QStringList mayStillLeave_, calledBack_, printed_, missing_, given_, waits_;
};
