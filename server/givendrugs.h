#pragma once
#include "server/ledger.h"

// What the pharmacies have of a drug, or may get, beside one record: for who writes, sends or telephones that, by what he may read.
class GivenDrugs {
public:
    using IsSeen = std::function<bool(DataRowID record)>;          // the caller may read it

    GivenDrugs(const Ledger &ledger, const IsSeen &isSeen, DataRowID beside = {}) : ledger_(ledger), isSeen_(isSeen), beside_(beside) {}

    struct Fate {
        TakenDrug former;               // as the pharmacy has it and goes on with it, when the patient takes it otherwise now
        bool isToBeCorrected = false;   // by a message that waits
        bool isGivenOut = false;        // he has it as he takes it, and nothing newer of it is still to leave
        bool mayStillLeave = false, isCalledBack = false;
        bool isOnPaper = false;         // still valid, though he was last given it otherwise, or is to be
        bool mayBeTelephoned = false;   // as he takes it no more: the list of what is to be telephoned knows
    };
    Fate FateOf(int drug) const;
    QString Former(int drug) const;     // with the dosage, since the pharmacy can have the drug in two, and with the pharmacy, where the record has left that
    // When the drug was last given as he takes it, for who writes a new record. That takes the place of what has not left yet, or is to be telephoned, but of no correction.
    DateTime LastGiven(int drug) const;

    // Of the record itself
    DateTime GivenBeside(int drug) const;               // when a later one has last given the drug, too. What is still to leave is asked about then
    int VersionThere(int drug) const;   // by which its receiver has the drug as the patient takes it, or will; none: 0
    QStringList Former() const;         // of its drugs
    bool IsNeeded(const Ledger::Line &line) const;      // he takes the drug, and no later record gives it to him
    bool CanBePutRight() const;         // it leaves once new dosages are typed there, and what he takes no more, or gets by another one, is deleted

private:
    std::vector<Ledger::Giving> Others(int drug) const; // as he takes it, or perhaps
    // What a pharmacy has last got of it: by another record, if he takes it otherwise now, or by this one, if that goes to somebody else.
    const Ledger::Giving *FormerThere(int drug) const;

    const Ledger &ledger_;
    const IsSeen isSeen_;
    const DataRowID beside_;
};
