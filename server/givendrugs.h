#pragma once
#include "server/ledger.h"

// What the pharmacies have of a drug, or may get, beside one record: for who writes, sends or telephones that, by what he may read.
class GivenDrugs {
public:
    using IsSeen = std::function<bool(DataRowID record)>;          // the caller may read it

    GivenDrugs(const Ledger &ledger, const IsSeen &isSeen, DataRowID beside = {}) : ledger_(ledger), isSeen_(isSeen), beside_(beside) {}

    struct Fate {
        // As pharmacies have it and go on with it: otherwise than the patient takes it now, or by a record that has moved, or was deleted. Says which one is to be
        // called, and the dosage, since it can have the drug in two.
        QStringList former;
        QStringList toBeCorrected;      // the same, by a message that waits
        QStringList onPaper;            // likewise
        QStringList toTelephone;        // likewise: the list of what is to be telephoned knows
        bool isGivenOut = false;        // he has it as he takes it, and nothing newer of it is still to leave
        bool mayStillLeave = false, isCalledBack = false;
    };
    Fate FateOf(int drug, bool isChanged = false) const;        // he takes it otherwise since then, or no more
    QString GivenSo(int drug) const;    // as he takes it, by whatever record, and when: "Dolprov 500 mg (2024-05-06, Apoteket Norr)"
    // When the drug was last given as he takes it, for who writes a new record. That takes the place of what has not left yet, or is to be telephoned, but of no correction.
    DateTime LastGiven(int drug) const;

    // Of the record itself
    DateTime GivenBeside(int drug) const;               // when a later one has last given the drug, too. What is still to leave is asked about then
    QStringList GivenAnyway() const;    // what it asks for in a dosage that was given up, while he has the present one
    int VersionThere(int drug) const;   // by which its receiver has the drug as the patient takes it, or will; none: 0
    QStringList Former(bool isToBeCorrected = false) const;             // of its drugs, and of those that were taken off it when it moved
    bool IsNeeded(const Ledger::Line &line) const;      // he takes the drug, and no later record gives it to him
    QStringList Lost() const;           // drugs that it has brought, but has no more, and that he takes, but has got by no later one yet
    bool CanBePutRight() const;         // it leaves once new dosages are typed there, and what he takes no more, or gets by another one, is deleted

private:
    bool IsLater(const Ledger::Giving &giving, const Ledger::Time &time) const;         // by another record that still stands
    std::vector<Ledger::Giving> Others(int drug) const; // as he takes it
    // It can be dispensed beside what he takes. A record that moves to another pharmacy leaves its drugs at the first: whoever sends it reads so then, and once more
    // when the patient takes the drug otherwise. Who renews what the last record gave has read of the others, unless the dosage was changed since.
    bool IsFormer(const Ledger::Giving &giving, bool isChanged = false) const;
    QStringList Told(const std::function<bool(const Ledger::Giving &)> &that) const;        // the newest first: he may have called for the others
    QString AsThere(const Ledger::Giving &giving, const QString &when) const;

    const Ledger &ledger_;
    const IsSeen isSeen_;
    const DataRowID beside_;
};
