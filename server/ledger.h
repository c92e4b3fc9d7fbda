#pragma once
#include "core/facade/prescriptions/drug.h"
#include "server/call.h"

// A prescription leaves as the medication list has its drugs, or not at all. What is asked for stays on "To send" until something later gives the drug as it is taken.
// Whoever makes the list and what is out there differ reads what can still be dispensed.
//
// The rest says what that means when messages cross, clocks differ and forms are corrected. A ledger tells of some records what is still to be sent, and what their
// receivers have. It shows one moment: whoever has written something makes a new one.
//
// A MESSAGE brings one record, such as a form, to one receiver, and TELLS the drugs on its LINES, by their ENTRIES in the medication list. A new dosage is a new
// entry; a drug has the number of its first one.
//     Message 5 brings form 20 with the entries 11 and 12. Entry 23 is a new dosage of 11: its drug is 11 still, and that line of form 20 is OUTDATED.
// The international list has no forms: there an entry is sent ALONE, and the next one takes its place, until that is deleted.
//
// On "To send" stands what somebody wants to be sent, what was refused, or called back for something newer, and what a call did not read
// out. What he cancels himself does not, nor a form that had left before a drug changed. A drug there is OPEN until something later has TOLD it: a message, or a
// form that gives it BY HAND, printed or telephoned. But what CORRECTS a record that its receiver has takes the place of that one alone, and nothing else takes
// its place, since the patient can fetch both. Then the drug stays open, but has COME SINCE: who sends more of it is asked.
//     Form 30 with 23 and 12 is to be sent. Then form 20 is corrected to 23, too, and sent: both stay open, but drug 11 has come since, 12 before.
//
// The clocks of the desks differ, so numbers tell what is LATER. Messages have their own. Records, entries and calls share theirs: a form that is written anew
// is as late as the entry that it tells now, and one that was telephoned as its call.
class Ledger {
public:
    enum State {
        Waits, MayStillLeave, CalledBack, HasCome, Refused,                         // a message. What was canceled may still leave while its folder is silent
        OnPaper = 'P', ToTelephone = 'T', Telephoned = 'D', PerhapsSent = 'E'       // a form without one. The last: by another program, or by nobody
    };
    // What a record says of a drug
    struct Prescribed {
        int entry = 0;                  // the newest one, where it has the drug twice
        TakenDrug words = {};
        bool isTaken = false;           // by the patient, so, now
        bool hasExpired = false;        // nobody dispenses it any more
        QString amount = {}, terms = {};        // how much a form gives, and where; what else it says of it, such as until when it is dispensed

        bool SaysLike(const Prescribed &other) const { return std::tie(amount, terms) == std::tie(other.amount, other.terms); }
    };
    struct Message {
        int id = 0;
        DataRowID record;
        int version = 0;                // of the record
        UserDataID by;
        AddressID receiver;
        QString receiverName;
        DateTime created, left;
        State state = Waits;
        QHash<int, Prescribed> tells = {};      // each drug, by its number

        bool Counts() const { return state == Waits || state == HasCome; }
        bool IsCanceled() const { return state == MayStillLeave || state == CalledBack; }
    };
    struct Line : Prescribed {          // of a record that is no prescription: itself
        DataRowID record;
        int drug = 0;
        TakenDrug now = {};             // as the patient takes it
        QList<int> present = {};        // the entries of that
        bool isOutdated = false;        // the patient takes it otherwise, or no more
        bool isDiscontinued = false;    // false: deleted, if he takes it no more
        QString byHand = {};            // on paper ("P"), or to be telephoned ("T")
    };
    struct Record {
        int version = 0;
        bool isAlone = false, isDeleted = false;
        bool isWanted = false;          // by somebody, or it came back. "To send" shows it while a drug of it is open
        int after = 0;                  // the last message before that: later ones tell it. Asking again moves it only if the record is sent or alone. Unknown: INT_MAX
        DateTime knowsUntil;            // when it was written, or asked for after it was sent: what had left by then is no news
        bool isForTelephone = false;
        AddressID receiver = {};        // to whom somebody sends it at this moment; else it corrects what anybody has
        QList<Line> lines = {};
    };
    struct Time {
        int drug = 0;                   // the highest number of record, entry and call
        int record = 0;                 // of record and call: it tells two old forms with one new entry apart

        Time(DataRowID id, int entry, int call = 0) : drug(std::max({id.value, entry, call})), record(std::max(id.value, call)) {}
        auto operator<=>(const Time &) const = default;
    };
    // A drug as one message, or one form by hand, gives it
    struct Giving : Prescribed {
        int drug = 0;
        DataRowID record;
        Time time;
        State state = Waits;
        const Message *message = nullptr;
        bool isNewest = true;           // false: telephoned before its form was written anew
        const Message *first = nullptr; // since which the receiver has the drug so, and as much, by this record: later ones corrected something else
        DateTime since = {};            // when that left, or the form began to say the drug so
        DateTime given = {};            // when somebody sent that, or wrote the paper, maybe anew
        QString pharmacy = {};
        const Message *correction = nullptr;    // that still waits

        bool IsNewSince(int sent, DateTime then) const { return (first && first->id > sent) || since > then; }
    };

    Ledger(Store &store, const QList<DataRowID> &about);
    Ledger(Store &store, int message);                  // of its record
    Q_DISABLE_COPY_MOVE(Ledger)

    // What it is about
    QHash<DataRowID, Record> records;
    // Of these records, and of all others that have ever told one of their drugs; in the order made
    std::vector<Message> messages;
    // By hand, and by each message, also when called back or refused; by their time. What the record has corrected at its receiver since is missing: only
    // "messages" tell of that.
    std::vector<Giving> givings;
    // Of forms that were corrected since: no rule counts on them, but the patient has them in hand.
    std::vector<Giving> formerPapers;

    const Message *Last(const std::function<bool(const Message &)> &that) const;
    const Message *Sent(DataRowID id, int before = INT_MAX) const { return Last([=](const auto &each) { return each.record == id && each.id < before && each.Counts(); }); }
    const Message *Find(int message) const { return Last([=](const Message &each) { return each.id == message; }); }        // none: it tells no record
    const Giving *LastOf(int drug, const std::function<bool(const Giving &)> &that) const;
    int DrugOf(int entry) const { return drugs_.value(entry, entry); }
    QList<int> Dosages(DataRowID record) const { return IsAlone(record) ? drugs_.keys(DrugOf(record.value)) : QList{record.value}; }            // a form: itself
    bool IsAlone(DataRowID record) const { return records.value(record).isAlone; }
    bool Has(DataRowID record, int drug) const;         // as it stands now
    bool GoesOn(int drug) const { return goesOn_.contains(drug); }          // his treatment is not over, and he gets the drug here
    Prescribed TakenNow(int drug) const { return goesOn_.value(drug); }
    DataRowID Present(DataRowID record) const;          // itself, or the entry that the patient takes now; none: deleted
    QStringList Names(DataRowID record, const std::function<QString(const Line &line)> &nameOf) const;          // each once

    // "To send"
    bool IsToSend(DataRowID record) const;              // not for what has come since when refused
    int WrittenAfter(DataRowID record) const;           // the last message before it was asked for; else before one told its drugs, for it or a later record
    // Why a prescription is not sent as it stands
    QString Refusal(DataRowID record) const;
    // The drugs that another record has told since, also when that still waits: the patient would get them twice.
    QStringList InAnother(DataRowID record) const;
    bool IsInAnother(const Line &line) const;
    // The drugs of which it gives more, though another record has told them since it came back, or was asked for.
    QStringList GivesAgain(DataRowID record) const;
    // To be sent, but for what another one has told since, and what the receiver has so. Where it says a dosage that was given up, he can have the present one
    // anyway: that can still be renewed.
    bool IsStillOpen(const Line &line) const { return IsLeft(line) && !IsGivenAnyway(line); }
    bool IsGivenAnyway(const Line &line) const { return IsLeft(line) && line.isOutdated && GivenSo(line.drug); }

    // The outbox
    bool Replaces(const Message &next, const Message &former) const;    // so only one of them is to leave
    bool IsGivenByHand(const Message &message) const;   // a drug of it, in a later form
    // Its record was written anew, or says a drug otherwise than he takes it now, and nothing has told that since.
    bool IsOutdated(const Message &message) const;

    // What the receivers have
    bool Counts(const Giving &giving) const;            // it is given, or will be
    bool IsWithdrawn(const Giving &giving) const { return withdrawn_.contains(giving.record); }
    bool Gives(const Giving &giving) const { return giving.isTaken && !giving.hasExpired && Counts(giving); }     // as he takes it
    bool IsCorrection(const Message &message) const { return IsThere(message.record, message.id - 1, message.receiver); }
    const Giving *GivenSo(int drug, DataRowID except = {}) const;       // the last one as he takes it; none: it is missing
    bool IsReadOut(const Giving &form) const;           // in the call: as the patient takes it, and nothing later gives it so

private:
    bool IsOpen(const Line &line) const;                // asked for, or it came back, and nothing has told it since
    bool IsLeft(const Line &line) const { return IsOpen(line) && !HasComeSince(line) && !IsGiven(line, true); }
    bool IsTold(const Line &line, int after) const;     // by a message after that one, or by hand in a later record
    bool HasComeSince(const Line &line, bool untilTheCall = false) const;           // then also by what was deleted
    bool IsGiven(const Line &line, bool onItsTerms) const;          // by its record already
    // By a message up to that one; with the receiver, or any; the drug, or anything
    bool IsThere(DataRowID record, int until, AddressID receiver = {}, int drug = 0) const;

    void ReadDrugs(Store &store, const struct MedicationList &list, const SqlValue &these);
    void ReadWhatWasSent(Store &store, const struct MedicationList &list);
    Prescribed ReadLine(const TakenDrug &drug, int entry, const Recordset &row, const struct MedicationList &list, DateTime given) const;

    QSet<DataRowID> withdrawn_;         // deleted: the receiver has it until somebody calls
    QHash<int, int> drugs_;             // by entry
    QHash<int, Prescribed> goesOn_;
    QMultiHash<int, TakenDrug> taken_;  // by drug, in all words that the list has had for it: older ones leave out "when necessary"
};
