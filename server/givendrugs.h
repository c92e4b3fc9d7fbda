#pragma once
#include "core/facade/drmsgout.h"
#include "server/ledger.h"

// What the pharmacies have of a drug, or may get, beside one record: for who writes, sends or telephones that, by what he may read.
class GivenDrugs {
public:
    GivenDrugs(const Ledger &ledger, const QSet<DataRowID> &seen, DataRowID beside = {}) : ledger_(ledger), seen_(seen), beside_(beside) {}
    static QSet<DataRowID> SeenBy(Call &call, const Ledger &ledger, DataRowID beside = {});         // the other records, and new dosages, that he may read, by one statement for all

    // What can be dispensed otherwise, and what became of the messages
    SentDrug FateOf(int drug, bool isChanged) const;    // he takes it otherwise since then, or no more
    QString GivenSo(int drug, DataRowID except = {}) const;             // as he takes it, by whatever other record, and when: "Dolprov 500 mg (2024-05-06, Apoteket Norr)"
    // When the drug was last given as he takes it, for who writes a new record. That takes the place of what has not left yet, or is to be telephoned, but of no correction.
    DateTime LastGiven(int drug) const;

    // Of the record itself
    DateTime GivenBeside(int drug) const;               // when a later one has last given the drug, too. What is still to leave is asked about then
    QStringList StillOpen() const;      // what it still has to bring
    QStringList GivenAnyway() const;    // what it asks for in a dosage that was given up, while he has the present one
    int VersionThere(int drug) const;   // by which its receiver has the drug as the patient takes it, or will; none: 0
    FormerDrugs FormerOfAll() const;         // of its drugs, and of those that were taken off it when it moved
    bool IsNeeded(const Ledger::Line &line) const;      // he takes the drug, and no later record gives it to him
    QStringList Lost() const;           // drugs that it has brought, but has no more, and that he takes, but has got by no later one yet
    bool CanBePutRight() const;         // it leaves once new dosages are typed there, and what he takes no more, or gets by another one, is deleted

private:
    bool Sees(DataRowID record) const { return record == beside_ || seen_.contains(record); }
    bool IsLater(const Ledger::Giving &giving, const Ledger::Time &time) const;         // by another record that still stands
    std::vector<Ledger::Giving> Others(int drug) const; // as he takes it
    // It can be dispensed beside what he takes. A record that moves to another pharmacy leaves its drugs at the first: whoever sends it reads so then, and once more
    // when the patient takes the drug otherwise. Who renews what the last record gave has read of the others, unless the dosage was changed since.
    bool IsFormer(const Ledger::Giving &giving, bool isChanged) const;
    bool HasBeenTold(const Ledger::Giving &other) const;
    bool MayBeTelephoned(const Ledger::Giving &giving, bool isChanged) const;
    FormerDrugs FormerOf(const std::function<bool(const Ledger::Giving &)> &that, bool isChanged) const;
    QString AsThere(const Ledger::Giving &giving, const QString &when) const;

    const Ledger &ledger_;
    const QSet<DataRowID> seen_;
    const DataRowID beside_;
};

Sent SentOf(Call &call, const Ledger &ledger, const QSet<DataRowID> &seen, DataRowID record, int version = 0);
SentDrug FindSentDrug(Call &call, DataRowID drug, DataRowID beside, bool isChanged);           // GetSentDrug of IDRMsgOut
