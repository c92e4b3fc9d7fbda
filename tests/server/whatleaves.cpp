#include "core/facade/communication.h"
#include "core/facade/document.h"
#include "core/facade/drmsgout.h"
#include "core/facade/prescriptions/presc.h"
#include "core/facade/prescriptions/prescdk.h"
#include "core/facade/prescriptions/prescsvwatch.h"
#include "core/facade/together.h"
#include "tests/support/messagefolders.h"
#include "tests/support/run/run.h"
#ifndef Q_MOC_RUN
#include <future>
#endif

// What waits in the outbox says what the casebook says. Drugs are prescribed, corrected, stopped and sent in orders that nobody has thought of, at two
// desks, and the test keeps an account of its own: which prescriptions the pharmacies find in the message folder, and which wait on "To send".
//     ZRK_STORIES=1000 ./test whatleaves       that many for each country; a failure names the shortest one
//     ZRK_STORY=417 ./test whatleaves          this one alone
namespace {
constexpr PatientID maria(515);
constexpr CaseBookID general(7);
constexpr UnitID north(3);
constexpr UserID annaID(12);

using Form = std::array<Recordset, 3>;

// A medication list, and the forms on which its drugs are sent; without forms each entry is sent by itself.
struct MedicationCalls {
    std::function<Recordset(const Ticket &by, DataRowID id)> entry;             // {}: a new one
    std::function<DataRowID(const Ticket &by, const Recordset &entry)> save;
    std::function<DataRowID(const Ticket &by, const Recordset &entry, DataRowID former, int version)> changeDosage;
    std::function<void(const Ticket &by, DataRowID id, int version)> stop;
    std::function<Form(const Ticket &by, DataRowID id)> form = {};
    std::function<DataRowID(const Ticket &by, const Form &form)> saveForm = {};
};

template<class Interface> MedicationCalls ListOf(const QString &desk, auto changeDosage, auto stop)
{
    const auto server = Remote<Interface>::CreateRemote(desk);
    return {[=](const Ticket &by, DataRowID id) { return id ? server->GetPrescription(by, id) : server->NewPrescription(by); },
            [=](const Ticket &by, const Recordset &entry) { return server->SavePrescription(by, entry); },
            [=](const Ticket &by, const Recordset &entry, DataRowID former, int version) { return (*server.*changeDosage)(by, entry, former, version); },
            [=](const Ticket &by, DataRowID id, int version) { (*server.*stop)(by, id, version, annaID, Today(), {}); }};
}

struct Country {
    const char *name, *message, *byHand;                // on Paper, to be Telephoned, or that is Done
    MedicationCalls (*calls)(const QString &desk);
};
const Country countries[] = {
    {"Sweden", "ZRKPrescriptionSv", "PTD", [](const QString &desk) {
        MedicationCalls calls = ListOf<IPrescSV>(desk, &IPrescSV::SaveDoseChange, &IPrescSV::DiscontinuePrescription);
        const auto server = CoPrescSV::CreateRemote(desk);
        calls.form = [=](const Ticket &by, DataRowID id) { return id ? server->GetPrescriptionForm(by, id) : server->NewPrescriptionForm(by); };
        calls.saveForm = [=](const Ticket &by, const Form &form) { return server->SavePrescriptionForm(by, form[0], form[1], form[2]); };
        return calls;
    }},
    {"Denmark", "ZRKPrescriptionDk", "P", [](const QString &desk) {
        MedicationCalls calls = ListOf<IPrescDk>(desk, &IPrescDk::ChangeDosage, &IPrescDk::DiscontinuePrescription);
        const auto server = CoPrescDk::CreateRemote(desk);
        calls.form = [=](const Ticket &by, DataRowID id) { return id ? server->GetPrescriptionSet(by, id) : server->NewPrescriptionSet(by); };
        calls.saveForm = [=](const Ticket &by, const Form &form) { return server->SavePrescriptionSet(by, form[0], form[1], form[2]); };
        return calls;
    }},
    {"elsewhere", "ZRKPrescriptionInt", "", [](const QString &desk) { return ListOf<IPresc>(desk, &IPresc::ChangeDosage, &IPresc::CancelPrescription); }},
};

struct Desk {
    explicit Desk(const Country &country, const QString &name) : drugs(country.calls(name)), messages(CoCommunication::CreateRemote(name)),
        sender(std::dynamic_pointer_cast<IDRMsgOut>(CoDocument::CreateRemote(name))), click(CoTogether::CreateRemote(name)),
        calls(CoPrescSVWatch::CreateRemote(name)) {}

    const MedicationCalls drugs;
    const std::shared_ptr<ICommunication> messages;
    const std::shared_ptr<IDRMsgOut> sender;
    const std::shared_ptr<ITogether> click;
    const std::shared_ptr<IPrescSVWatch> calls;
};

struct Clinic : SampleClinic {
    static constexpr char second[] = "the second desk";

    Clinic() { server.Use(second, copy.Open()); }
    ~Clinic() { server.Use(second, nullptr); }

    const MessageFolders network{*this};
    const Ticket anna = Login("anna"), karin = Login("karin"), siv = Login("siv");          // Karin signs for Anna, Siv only writes for her
};

// Somebody has asked for something to be sent, or a message of it was called back or refused.
struct Request {
    bool isToSend = false;
    int after = 0;                      // what later ones tell is told
    DateTime asked = {};                // the last time
    QString askedAs = {};
};

// One entry of the medication list. A new dosage is an entry of its own.
struct Entry {
    DataRowID id;
    int drug = 0, dose = 1, former = -1;
    enum { Listed, Stopped, Deleted } state = Listed;
    Request request = {};               // of a drug that is sent by itself, in this dosage, when it got a new one
};

// A form, or a drug that is sent by itself, in its present dosage.
struct Letter : Request {
    DataRowID id;
    QList<int> lines;                   // the entries that it tells
    enum State { Rests, Waits, Deleted } state = Rests;
    QMap<int, int> corrected = {};      // the last message of all then, by entry
    int rewritten = -1;                 // and when the form was written
    QString written = {}, text = {};    // what the form says; what the pharmacy reads
    int message = 0;                    // the last one
    bool isCanceled = false, isSame = false;            // it says what it said when it was canceled
    bool mayBeHeld = false;             // who has sent it was told so
    int since = 0;                      // the last message of all when it was written or sent
    char byHand = 0;                    // of Country::byHand
    QMap<int, int> doses = {};          // that the form says, by entry
    DataRowID call = {};                // when it was telephoned: all records with lower numbers were there,
    QList<int> readOut = {};            // and these entries were read out
    QMap<int, DateTime> begun = {};     // since when it says so, by entry
    DateTime sent = {}, made = {};      // the last time; the first one
    bool hasFile = false, hasLeft = false;              // the last message
};

struct Arrival {
    int letter = 0, message = 0;
    QString id, pharmacy;
    QStringList says;                   // each drug
    DateTime heard = {};
};

// What must be true.
struct Account {
    std::vector<Entry> entries;
    std::vector<Letter> letters;
    std::vector<Letter> calls = {};     // forms that were written anew since, as they were telephoned
    QMap<int, QList<int>> told;         // the entries, by message
    QMap<int, int> senders;             // the letters, by message
    QMap<int, AddressID> pharmacies;    // by message
    QList<Arrival> arrived;             // and not refused

    bool IsTaken(int entry) const
    {
        return entries[entry].state == Entry::Listed
            && std::ranges::none_of(entries, [&](const Entry &next) { return next.former == entry && next.state != Entry::Deleted; });
    }
    QList<int> Taken(const QList<int> &of) const
    {
        QList<int> taken;
        std::ranges::copy_if(of, std::back_inserter(taken), [this](int entry) { return IsTaken(entry); });
        return taken;
    }
    QList<int> Dosages(int entry) const
    {
        QList<int> all;
        for (int other = 0; other < int(entries.size()); ++other)
            if (entries[other].drug == entries[entry].drug)
                all << other;
        return all;
    }
    DataRowID Newest() const
    {
        DataRowID newest;
        for (const Entry &each : entries)
            newest = std::max(newest, each.id);
        for (const std::vector<Letter> &all : {letters, calls})
            for (const Letter &each : all)
                newest = std::max({newest, each.id, each.call});
        return newest;
    }
    // When it tells the drug: an old form can be written anew in a newer dosage.
    std::pair<DataRowID, DataRowID> Time(const Letter &letter, const QList<int> &tells, int line, bool isWritten = false) const
    {
        DataRowID time = isWritten ? letter.id : std::max(letter.id, letter.call);
        for (const int entry : tells)
            if (entries[entry].drug == entries[line].drug)
                time = std::max(time, entries[entry].id);
        return {time, letter.id};
    }
    bool IsTakenSo(const Letter &form, int line) const
    {
        return std::ranges::any_of(Taken(Dosages(line)), [&](int now) { return entries[now].dose == form.doses[line]; });
    }
    // On paper or by telephone: any drug of a form. Once that is deleted a call takes back what was telephoned.
    bool IsByHand(const std::function<bool(const Letter &form, int line)> &that, bool untilTheCall = false) const
    {
        const auto is = [&](const Letter &each) {
            return each.byHand && (each.state != Letter::Deleted || (untilTheCall && each.byHand == 'D'))
                && std::ranges::any_of(each.call ? each.readOut : each.lines, [&](int line) { return that(each, line); });
        };
        return std::ranges::any_of(letters, is) || std::ranges::any_of(calls, is);
    }
    // What the patient takes otherwise now is not read out, and what was written later and has left, or is to leave, takes its place. So does what was heard later to
    // have left.
    bool IsReadOut(const Letter &form, int line) const
    {
        const auto isLater = [&](const Letter &each, int message) {
            return IsOfSameDrug(message, {line}) && Time(each, told[message], line) > Time(form, form.lines, line);
        };
        return IsTakenSo(form, line)
            && std::ranges::none_of(arrived, [&](const Arrival &each) {
                   return (isLater(letters[each.letter], each.message)
                           || (each.heard > form.begun[line] && IsOfSameDrug(each.message, {line}) && !IsCorrection(each.message, each.message - 1)))
                          && IsTaken(each.says, line);
               })
            && std::ranges::none_of(letters, [&](const Letter &each) { return each.state == Letter::Waits && isLater(each, each.message); })
            && !IsByHand([&](const Letter &each, int other) {
                   return each.id != form.id && entries[other].drug == entries[line].drug && Time(each, each.lines, line) > Time(form, form.lines, line)
                          && IsTakenSo(each, other);
               });
    }
    bool IsGivenByHand(const QList<int> &any, const Letter &since, const std::function<bool(const Letter &form, int line)> &that = {}) const
    {
        return IsByHand([&](const Letter &each, int line) {
            return any.contains(line) && (!that || that(each, line)) && Time(each, each.lines, line) > Time(since, since.lines, line, true)
                   && (each.byHand != 'T' || IsReadOut(each, line));
        });
    }
    int Last() const { return told.isEmpty() ? 0 : told.lastKey(); }
    // The pharmacy had the letter already then.
    bool IsCorrection(int message, int then) const
    {
        return std::ranges::any_of(arrived, [&](const Arrival &each) {
            return each.letter == senders[message] && each.message <= then && pharmacies[each.message] == pharmacies[message];
        });
    }
    bool IsTaken(const QStringList &says, int line) const
    {
        return std::ranges::any_of(Taken(Dosages(line)), [&](int now) { return says.contains(QString("drug %1 x%2").arg(entries[now].drug).arg(entries[now].dose)); });
    }
    // The drug of this line, in place of the letter, by a message after this one that has arrived or is to leave. What a pharmacy has of the letter no other one
    // corrects. But a form that says any drug otherwise than the patient takes it now stays here, and all that is told as he takes it is told, by itself long ago, too.
    bool IsTold(int line, int after, const Letter &letter, bool isThere = false) const
    {
        const bool stays = !letter.doses.isEmpty() && std::ranges::any_of(letter.lines, [&](int each) { return !IsTakenSo(letter, each); });
        const auto tells = [&](const auto &each, bool isTaken) {
            const bool isOwn = letters[senders[each.message]].id == letter.id, isKnown = stays && isTaken;
            return IsOfSameDrug(each.message, {line}) && (each.message > after || (isOwn && isKnown && isThere && !IsReplaced(each.message)))
                && (isOwn || isKnown || !(isThere || IsCorrection(each.message, after)));
        };
        return IsGivenByHand(Dosages(line), letter, [&](const Letter &each, int other) { return !isThere || (stays && IsTakenSo(each, other)); })
            || std::ranges::any_of(arrived, [&](const Arrival &each) {
                   const bool isTakenBack = letter.doses.isEmpty() && entries[told[each.message].first()].state == Entry::Deleted;       // by a call
                   return !isTakenBack && tells(each, IsTaken(each.says, line));
               })
            || std::ranges::any_of(letters, [&](const Letter &each) { return each.state == Letter::Waits && tells(each, true); });
    }
    bool IsReplaced(int message) const
    {
        return std::ranges::any_of(arrived, [&](const Arrival &next) {
            return next.letter == senders[message] && next.message > message && pharmacies[next.message] == pharmacies[message];
        });
    }
    bool IsOfSameDrug(int message, const QList<int> &as) const
    {
        return std::ranges::any_of(told[message], [&](int entry) {
            return std::ranges::any_of(as, [&](int other) { return entries[entry].drug == entries[other].drug; });
        });
    }
    // What the letter has still to tell: drugs, in the dosage that they have now
    QList<int> Open(const Letter &letter) const
    {
        const bool isThere = std::ranges::any_of(arrived, [&](const Arrival &each) {
            return each.message <= letter.after && letters[each.letter].id == letter.id;
        });
        QList<int> open;
        for (const int line : letter.lines)
            if (!IsTold(line, letter.after, letter, isThere))
                for (const int taken : Taken(Dosages(line)))
                    if (!open.contains(taken))
                        open << taken;
        return open;
    }
    // Another one tells it, or gives it by hand, since the letter came back, or since somebody asked for it; or has arrived since all the same.
    bool HasArrivedSince(const Letter &letter, int taken, bool untilTheCall = false) const
    {
        const bool isBack = letter.message && letter.state != Letter::Waits && !letter.hasLeft;
        const auto isLater = [&](int message) { return message > (isBack ? letter.message : letter.after); };
        const auto isSince = [&](const DateTime &time) { return isBack ? time >= letter.sent : time > letter.asked; };
        return (isBack || letter.isToSend)
            && (IsByHand([&](const Letter &each, int line) {
                    return each.id != letter.id && entries[line].drug == entries[taken].drug && IsTakenSo(each, line) && isSince(each.begun[line])
                        && (each.byHand != 'T' || IsReadOut(each, line));
                }, untilTheCall)
                || std::ranges::any_of(arrived, [&](const Arrival &each) {
                    return &letters[each.letter] != &letter && IsTaken(each.says, taken) && !IsCorrection(each.message, each.message - 1)
                        && (isLater(each.message) || isSince(each.heard));
                })
                || std::ranges::any_of(letters, [&](const Letter &each) {
                       return &each != &letter && each.state == Letter::Waits && isLater(each.message) && IsOfSameDrug(each.message, {taken})
                           && !IsCorrection(each.message, each.message - 1);
                   }));
    }
    // By that form, as the patient takes it
    bool HasSo(AddressID pharmacy, int form, int taken) const
    {
        const auto last = std::find_if(arrived.rbegin(), arrived.rend(), [&](const Arrival &each) { return each.letter == form && pharmacies[each.message] == pharmacy; });
        return last != arrived.rend() && IsTaken(last->says, taken);
    }
    // A form that says a drug otherwise than the patient takes it, or gives one twice
    bool IsRefused(const Letter &form) const
    {
        const bool isNowhere = form.state != Letter::Waits && std::ranges::none_of(arrived, [&](const Arrival &each) { return &letters[each.letter] == &form; });
        return std::ranges::any_of(form.lines, [&](int line) { return !IsTakenSo(form, line) || (isNowhere && IsTold(line, form.after, form)); });
    }
    bool IsToSend(const Letter &letter) const
    {
        const bool isRefused = !letter.doses.isEmpty() && IsRefused(letter);
        return letter.isToSend && letter.state != Letter::Deleted
            && std::ranges::any_of(Open(letter), [&](int taken) { return !isRefused || !HasArrivedSince(letter, taken); });
    }
    // What somebody asks for that no pharmacy has may leave otherwise, or has done so since it was written, as far as messages tell that.
    void Ask(int place, bool isAlone, const QString &as)
    {
        Letter &letter = letters[place];
        const int before = letter.isToSend ? letter.after : -1;
        const auto isIts = [&](const Arrival &each) { return each.letter == place; };
        const bool mayLeaveAgain = isAlone || letter.state == Letter::Waits || std::ranges::any_of(arrived, isIts);
        if (mayLeaveAgain || !letter.isToSend)
            letter.after = Last();
        for (auto each = senders.cbegin(); !mayLeaveAgain && !letter.isToSend && each != senders.cend(); ++each)
            if (each.value() == place || (each.value() > place && IsOfSameDrug(each.key(), letter.lines)))
                letter.after = std::min(letter.after, each.key() - 1);
        letter.isToSend = true;
        if (letter.after != before || letter.askedAs != as)
            std::tie(letter.asked, letter.askedAs) = std::tuple(mayLeaveAgain ? Now() : letter.made, as);
    }
    static void PutBack(Request &letter, int after)
    {
        if (!letter.isToSend)
            letter.asked = Now();
        if (!letter.isToSend || letter.after < after)
            letter.isToSend = true, letter.after = after;
    }
    // What no pharmacy has got, in the dosage that it told and in all later ones
    void PutBackUnsent(Letter &letter, int message)
    {
        if (!letter.doses.isEmpty() || letter.lines.first() >= told[message].first())
            PutBack(letter, message - 1);
        PutBack(entries[told[message].first()].request, message - 1);
        PutBackLater(told[message].first(), message - 1);
    }
    void PutBackLater(int entry, int after)
    {
        for (const int dosage : Dosages(entry))
            if (dosage > entry)
                PutBack(entries[dosage].request, after);
    }
    // The letters that wait with these entries are still to be sent, as long as the patient takes something of it that nobody else tells. What is sent anew
    // leaves corrections alone.
    void CallBack(const QList<int> &changed, const Letter *anew = nullptr)
    {
        for (Letter &letter : letters) {
            const QList<int> its = letter.state == Letter::Waits ? letter.lines + told[letter.message] : letter.lines;       // a form can tell a newer dosage that says the same
            const auto isLater = [&](int line) { return anew && anew->byHand && Time(letter, its, line) > Time(*anew, anew->lines, line); };
            if (&letter == anew || letter.state == Letter::Deleted || std::ranges::none_of(its, [&](int line) { return changed.contains(line) && !isLater(line); })
                || (anew && letter.state == Letter::Waits && IsCorrection(letter.message, letter.message - 1)))
                continue;
            letter.isSame = false;
            if (letter.state == Letter::Waits) {
                letter.state = Letter::Rests;
                PutBack(letter, letter.message - 1);
            }
        }
    }
};

struct Wrong {
    QString text;
};

class Story {
public:
    Story(Clinic &clinic, const Country &country, quint32 seed)
        : clinic_(clinic), country_(country), dice_(seed), desks_{Desk(country, "localhost"), Desk(country, Clinic::second)} {}

    QStringList steps;

    // Throws as soon as the folder or the list is not as it must be.
    void Tell()
    {
        for (int step = 0; step < 14; ++step)
            TakeStep();
        if (clinic_.network.IsSilent())
            TurnFolder();
        for (const int letter : LettersThat([this](const Letter &each) { return now_.IsToSend(each) && !each.byHand; }))
            if (now_.IsToSend(now_.letters[letter])) {                  // not told by the former one
                Send(letter, clinic_.anna);
                Check();
            }
        while (Fetch())
            Check();
    }

    // The pharmacy refuses a drug before or after its dosage is changed. Then that is taken back, or the drug is stopped.
    void TellOfRefused(bool refusesFirst, bool isStopped)
    {
        const auto then = [this](auto &&step) {
            step();
            Check();
        };
        const auto refuse = [this] { Refuse(now_.arrived.takeFirst()); };
        isBroken_ = true;               // by Anna
        then([this] { Prescribe(0); });
        then([this] { Send(0, clinic_.anna); });
        then([this] { Fetch(); });
        if (refusesFirst)
            then(refuse);
        then([this] { ChangeDosage(0); });
        if (!refusesFirst)
            then(refuse);
        const QList<int> listed = LettersThat([this](const Letter &letter) { return now_.IsToSend(letter); });
        if (listed != QList<int>{0})
            throw Wrong{"It is not to be sent"};
        then([&] { isStopped ? Stop(1) : Delete(1); });
    }

    // The pharmacy has a drug, and a new dosage of it still waits when it is taken back.
    void TellOfTakenBack(bool isSent)
    {
        isBroken_ = true;               // by Anna
        Prescribe(0);
        Send(0, clinic_.anna);
        Fetch();
        Check();
        ChangeDosage(0);
        const int renewed = int(now_.letters.size()) - 1;
        Send(renewed, isSent ? clinic_.anna : clinic_.siv);
        Check();
        Delete(1);
        Check();
    }

    // The dosage is changed, and sent, while nobody sees that the pharmacy gets the former one.
    void TellOfHeld()
    {
        isBroken_ = true;               // by Anna
        Prescribe(0);
        Send(0, clinic_.anna);
        Check();
        TurnFolder();
        ChangeDosage(0);
        Send(int(now_.letters.size()) - 1, clinic_.anna);
        Fetch();
        TurnFolder();
    }

    // One of two colleagues sends a drug, and the other one changes it at the same moment. The second still has on the screen what stood there before.
    enum Meanwhile { Corrects, ChangesDosage, Stops, Deletes };
    void TellOfTwo(Meanwhile change, bool sendsFirst)
    {
        Prescribe(0);
        const auto send = [this] { Send(0, clinic_.anna); };
        const auto act = [&] {
            constexpr void (Story::*acts[])(int) = {&Story::Correct, &Story::ChangeDosage, &Story::Stop, &Story::Delete};
            isBroken_ = true;           // by Anna, whose click it is
            (this->*acts[change])(0);
        };
        const Account before = now_;
        std::promise<void> written;
        std::atomic isOver = false;
        auto first = std::async(std::launch::async, [&] {
            clinic_.server.Use("the third desk", clinic_.copy.Open());
            const auto close = qScopeGuard([&] { clinic_.server.Use("the third desk", nullptr); });
            Desk third(country_, "the third desk");
            desk_ = &third;
            third.click->Begin(clinic_.anna);
            sendsFirst ? send() : act();
            written.set_value();
            Store &own = clinic_.server.StoreOf("the third desk");
            while (!isOver && !own.Value("SELECT 1 FROM pg_locks WHERE NOT granted AND pg_backend_pid() = ANY(pg_blocking_pids(pid))").isValid())
                QThread::msleep(10);
            third.click->Commit(clinic_.anna);
        });
        bool isRefused = false;
        Account afterFirst;
        {
            const QScopeGuard end([&] { isOver = true; });
            if (written.get_future().wait_for(std::chrono::seconds(10)) != std::future_status::ready)
                throw Wrong{"The first one waits"};
            afterFirst = std::exchange(now_, before);
            desk_ = desks_;
            try {
                sendsFirst ? act() : send();
            } catch (const Error &) {
                steps.last() += ", and is refused";
                isRefused = true;
            }
        }
        first.get();
        Account &sent = sendsFirst ? afterFirst : now_, &changed = sendsFirst ? now_ : afterFirst;
        if (isRefused) {
            now_ = afterFirst;          // but the sender had asked for it before; a drug that is sent by itself goes on in its new dosage without that
            now_.letters[0].isToSend = !sendsFirst && (desk_->drugs.form || change == Corrects);
        } else {
            std::copy(changed.letters.begin() + 1, changed.letters.end(), std::back_inserter(sent.letters));
            sent.entries = changed.entries;
            sent.CallBack({0});
            std::tie(sent.letters[0].id, sent.letters[0].lines) = std::tuple(changed.letters[0].id, changed.letters[0].lines);
            if (changed.letters[0].state == Letter::Deleted)
                sent.letters[0].state = Letter::Deleted;
            now_ = Account(sent);
        }
        Check();
        while (Fetch())
            Check();
    }

private:
    int Any(const QList<int> &list) { return list[dice_.bounded(int(list.size()))]; }
    const Ticket &By()
    {
        const int who = dice_.bounded(6);
        return isBroken_ || who < 3 ? clinic_.anna : who == 3 ? clinic_.karin : clinic_.siv;
    }
    QList<int> LettersThat(const std::function<bool(const Letter &letter)> &are) const
    {
        QList<int> found;
        for (size_t letter = 0; letter < now_.letters.size(); ++letter)
            if (are(now_.letters[letter]))
                found << int(letter);
        return found;
    }

    void TakeStep()
    {
        desk_ = &desks_[dice_.bounded(2)];
        QList<int> all(now_.entries.size());
        std::iota(all.begin(), all.end(), 0);
        const QList<int> taken = now_.Taken(all);
        const QList<int> written = LettersThat([&](const Letter &letter) { return letter.state != Letter::Deleted && !LinesOf(letter).isEmpty(); });
        QList<int> sendable = written;
        sendable.removeIf([&](int letter) { return now_.letters[letter].byHand; });
        const QList<int> waiting = LettersThat([this](const Letter &letter) { return letter.state == Letter::Waits || now_.IsToSend(letter); });
        const QList<int> canceled = LettersThat([](const Letter &letter) { return letter.isCanceled && letter.state == Letter::Rests; });
        const QList<int> toTelephone = LettersThat([](const Letter &letter) { return letter.byHand == 'T' && letter.state != Letter::Deleted; });
        const QList<int> telephoned = LettersThat([&](const Letter &letter) { return letter.byHand == 'D' && written.contains(int(&letter - now_.letters.data())); });
        const int kind = dice_.bounded(20);
        byHand_ = *country_.byHand && !dice_.bounded(4) ? country_.byHand[dice_.bounded(int(strlen(country_.byHand)))] : 0;
        const bool isSilent = clinic_.network.IsSilent();
        if (!dice_.bounded(8))
            TurnFolder();
        else if (taken.isEmpty() || kind == 0)
            Click(&Story::Prescribe);
        else if (kind < 3)
            Click(&Story::Correct, Any(taken));
        else if (kind < 5)
            Click(&Story::ChangeDosage, Any(taken));
        else if (kind == 5)
            Click(&Story::Stop, Any(taken));
        else if (kind == 6)
            Click(&Story::Delete, Any(taken));
        else if (kind == 7 && desk_->drugs.form && !written.isEmpty())
            Click(dice_.bounded(2) ? &Story::EditForm : &Story::DeleteForm, Any(written));
        else if (kind > 7 && kind < 11 && !toTelephone.isEmpty())
            Click(&Story::Telephone, Any(toTelephone));
        else if (kind > 10 && kind < 13 && !telephoned.isEmpty())
            Click(&Story::EditForm, Any(telephoned));
        else if (kind == 14 && !waiting.isEmpty())
            CancelAndRefuse(Any(waiting));
        else if (kind > 14 && kind < 17 && !canceled.isEmpty() && !isSilent)
            Restore(Any(canceled));
        else if (kind == 17 && !now_.arrived.isEmpty() && !isSilent)
            Refuse(now_.arrived.takeAt(dice_.bounded(int(now_.arrived.size()))));
        else if (kind > (isSilent ? 14 : 17))
            Fetch();
        else if (!sendable.isEmpty())
            Send(Any(sendable), By());
        Check();
    }

    // Now and then the line breaks in the middle: then nothing has happened.
    void Click(void (Story::*step)(int), int what = 0)
    {
        isBroken_ = !dice_.bounded(8);
        if (!isBroken_)
            return (this->*step)(what);
        const Account before = now_;
        desk_->click->Begin(clinic_.anna);
        const auto end = qScopeGuard([&] {
            desk_->click->GiveUp(clinic_.anna);
            isBroken_ = false;
        });
        (this->*step)(what);
        steps.last() += ", but the line breaks";
        now_ = before;
    }

    QString Says(const QList<int> &lines) const
    {
        QStringList told;
        for (const int line : lines)
            told << QString("drug %1 x%2").arg(now_.entries[line].drug).arg(now_.entries[line].dose);
        return told.join(", ");
    }

    // The medication list

    static void Fill(Recordset &row, const QVariantMap &fields)
    {
        row.Edit();
        for (auto field = fields.begin(); field != fields.end(); ++field)
            row.Set(field.key(), field.value());
        row.Post();
    }
    static void Begin(Recordset &row)
    {
        row.Append();
        row.Set("DataDate", Today());
        Fill(row, {{"PatientID", maria.value}, {"JournalTypeID", general.value}, {"UnitID", north.value}, {"OwnedBy", 100000 + annaID.value}});
    }
    QVariantMap Drug(int entry) const
    {
        return {{"Name", QString("drug %1").arg(now_.entries[entry].drug)}, {"Dosage", QString("x%1").arg(now_.entries[entry].dose)}};
    }
    int AddEntry(const Entry &entry)
    {
        now_.entries.push_back(entry);
        return int(now_.entries.size()) - 1;
    }
    // What is new can be sent: with some of the other drugs where there are forms.
    void AddLetter(const Ticket &by, int entry)
    {
        const DataRowID id = desk_->drugs.form ? DataRowID() : now_.entries[entry].id;
        now_.letters.push_back({.id = id, .lines = {entry}, .since = now_.Last(), .byHand = byHand_, .made = Now()});
        if (!desk_->drugs.form)
            return;
        QList<int> lines{entry};
        for (int i = 0; i < 2; ++i)
            if (const int other = dice_.bounded(2 * int(now_.entries.size())); other < entry && now_.IsTaken(other) && !lines.contains(other))
                lines << other;
        WriteForm(by, now_.letters.back(), lines);
    }
    void Prescribe(int)
    {
        const Ticket &by = By();
        const int entry = AddEntry({.drug = int(now_.entries.size()) + 1});
        steps << "prescribe " + Says({entry});
        Recordset row = desk_->drugs.entry(by, {});
        Begin(row);
        Fill(row, Drug(entry));
        now_.entries[entry].id = desk_->drugs.save(by, row);
        AddLetter(by, entry);
    }
    void Correct(int entry)
    {
        const Ticket &by = By();
        ++now_.entries[entry].dose;
        steps << "correct it to " + Says({entry});
        Recordset row = desk_->drugs.entry(by, now_.entries[entry].id);
        Fill(row, Drug(entry));
        desk_->drugs.save(by, row);
        now_.CallBack({entry});
        for (Letter &letter : now_.letters)
            if (letter.lines.contains(entry))
                letter.corrected[entry] = now_.Last();
    }
    void ChangeDosage(int former)
    {
        const Ticket &by = By();
        const Entry before = now_.entries[former];
        const bool isTakenBack = before.former >= 0 && dice_.bounded(2);
        const int entry = AddEntry({.drug = before.drug, .dose = isTakenBack ? now_.entries[before.former].dose : before.dose + dice_.bounded(2), .former = former});
        steps << "change the dosage to " + Says({entry});
        Recordset row = desk_->drugs.entry(by, {});
        Begin(row);
        Fill(row, Drug(entry));
        now_.entries[entry].id = desk_->drugs.changeDosage(by, row, before.id, Version(by, former));
        now_.CallBack({former});
        if (desk_->drugs.form)
            return AddLetter(by, entry);
        for (const Letter &letter : now_.letters)
            if (letter.id == before.id)
                now_.entries[former].request = letter;
        GoOnIn(entry, former);
    }
    // A drug that is sent by itself
    void GoOnIn(int entry, int former)
    {
        for (Letter &letter : now_.letters)
            if (letter.id == now_.entries[former].id)
                std::tie(letter.id, letter.lines) = std::tuple(now_.entries[entry].id, QList{entry});
    }
    int Version(const Ticket &by, int entry) { return desk_->drugs.entry(by, now_.entries[entry].id).Int("Version"); }
    void Stop(int entry)
    {
        const Ticket &by = By();
        steps << "stop " + Says({entry});
        desk_->drugs.stop(by, now_.entries[entry].id, Version(by, entry));
        now_.entries[entry].state = Entry::Stopped;
        now_.CallBack({entry});
    }
    void Delete(int entry)
    {
        const Ticket &by = By();
        steps << "delete " + Says({entry});
        Recordset row = desk_->drugs.entry(by, now_.entries[entry].id);
        row.Delete();
        desk_->drugs.save(by, row);
        now_.entries[entry].state = Entry::Deleted;
        now_.CallBack({entry});
        if (const int former = now_.entries[entry].former; former >= 0) {
            for (Letter &letter : now_.letters)
                if (letter.id == now_.entries[entry].id)
                    static_cast<Request &>(letter) = now_.entries[former].request;
            return GoOnIn(former, entry);
        }
        for (Letter &letter : now_.letters)
            if (letter.id == now_.entries[entry].id)
                letter.state = Letter::Deleted;
    }

    // Forms

    void WriteForm(const Ticket &by, Letter &letter, const QList<int> &lines)
    {
        Form form = desk_->drugs.form(by, letter.id);
        if (!letter.id)
            Begin(form[0]);
        if (letter.id && letter.byHand == 'D') {        // the pharmacy has to hear of the change
            now_.calls.push_back(letter);
            letter.byHand = 'T', letter.call = {};
        }
        const bool isCall = letter.byHand == 'T' || letter.byHand == 'D';
        Fill(form[0], {{"DeliveryType", isCall ? "T" : letter.byHand ? "P" : "E"}});
        if (isCall)
            Fill(form[0], {{"Done", letter.byHand == 'D'}});
        DeleteAllRecords(form[1]);
        for (const int line : lines) {
            form[1].Append();
            form[1].Set("SortOrder", lines.indexOf(line) + 1);
            form[1].Set("PrescDataRowID", now_.entries[line].id);
            Fill(form[1], Drug(line));
        }
        letter.id = desk_->drugs.saveForm(by, form);
        letter.lines = lines;
        const QMap<int, DateTime> before = std::exchange(letter.begun, {});
        for (const int line : lines) {
            letter.begun[line] = before.contains(line) && letter.doses[line] == now_.entries[line].dose ? before[line] : Now();
            letter.doses[line] = now_.entries[line].dose;
        }
        letter.written = Says(lines);
        letter.isSame = false;
        letter.rewritten = now_.Last();
        if (letter.state == Letter::Waits) {
            letter.state = Letter::Rests;
            now_.PutBack(letter, letter.message - 1);
        }
        if (letter.byHand) {
            letter.isToSend = false;
            now_.CallBack(lines, &letter);
        }
    }
    // As somebody sees it who opens it: without what has to be taken off.
    QList<int> LinesOf(const Letter &letter) const { return now_.IsToSend(letter) ? now_.Open(letter) : now_.Taken(letter.lines); }
    void EditForm(int place)
    {
        Letter &letter = now_.letters[place];
        QList<int> lines = LinesOf(letter);
        if (lines.size() > 1 && dice_.bounded(2))
            lines.removeAt(dice_.bounded(int(lines.size())));       // the patient takes it, but need not fetch it now
        if (const int other = dice_.bounded(2 * int(now_.entries.size())); other < int(now_.entries.size()) && now_.IsTaken(other) && !lines.contains(other))
            lines << other;
        steps << QString("write form %1 anew: %2").arg(place).arg(Says(lines));
        WriteForm(By(), letter, lines);
    }
    void DeleteForm(int place)
    {
        const Ticket &by = By();
        steps << QString("delete form %1").arg(place);
        Form form = desk_->drugs.form(by, now_.letters[place].id);
        form[0].Delete();
        desk_->drugs.saveForm(by, form);
        now_.letters[place].state = Letter::Deleted;
        for (Letter &former : now_.calls)
            if (former.id == now_.letters[place].id)
                former.state = Letter::Deleted;
    }

    // What the list has read out then has left, whatever becomes of it there.
    void Telephone(int place)
    {
        Letter &letter = now_.letters[place];
        letter.readOut.clear();
        for (const int line : letter.lines)
            if (now_.IsReadOut(letter, line))
                letter.readOut << line;
        const QList<int> drugs = AllDosages(letter.readOut);
        for (Letter &former : now_.calls)
            if (former.id == letter.id)
                for (QList<int> *const lines : {&former.lines, &former.readOut})
                    lines->removeIf([&](int line) { return drugs.contains(line); });
        steps << QString("telephone form %1: %2").arg(place).arg(Says(letter.readOut));
        desk_->calls->SetPrescriptionReady(By(), letter.id);
        if (letter.readOut.size() < letter.lines.size())
            now_.Ask(place, false, "Not telephoned");
        letter.byHand = 'D';
        letter.call = DataRowID(now_.Newest().value + 1);
    }

    // The outbox

    void Send(int place, const Ticket &by)
    {
        Letter &letter = now_.letters[place];
        const QList<int> lines = LinesOf(letter);
        const bool isQueued = now_.IsToSend(letter), isOwners = by != clinic_.siv;
        if (!isOwners && (letter.state != Letter::Rests || isQueued))
            return;
        letter.text = QString("%1: %2").arg(place).arg(Says(lines));
        steps << (isOwners ? isQueued ? "send from the list " : "send " : "the secretary sends ") + letter.text;
        if (desk_->drugs.form && letter.written != Says(lines))
            WriteForm(by, letter, lines);
        const AddressID pharmacy(7 + dice_.bounded(2));
        const bool hasLeft = HasLeftElsewhere(letter, lines, pharmacy), wasCanceled = letter.isCanceled;
        const auto hasComeSince = [&] {
            return std::ranges::any_of(lines, [&](int line) { return now_.HasArrivedSince(letter, line, true) && !now_.HasSo(pharmacy, place, line); });
        };
        const bool leavesTwice = hasLeft || (isQueued && hasComeSince());
        if (isOwners && !desk_->drugs.form && !isQueued && !MaySendAgain(letter, hasLeft))
            return;
        const auto message = NewZRKMessage();
        message.Body().Child(country_.message).Child("Name").SetNodeText(letter.text);
        const int version = desk_->drugs.form ? desk_->drugs.form(by, letter.id)[0].Int("Version") : Version(by, lines.first());
        const auto ask = [&](const QString &as) {
            desk_->sender->SetToSend(by, letter.id, as);
            now_.Ask(place, !desk_->drugs.form, as);
        };
        if (isOwners && !isQueued)
            ask("Not sent yet");
        const int known = desk_->sender->GetSentVersions(by, letter.id).lastLeft;
        const auto send = [&] {
            letter.message = desk_->sender->SendVersion(by, letter.id, version, message.XML(), pharmacy, north, maria, annaID, 0, isOwners ? known : -1);
        };
        letter.isCanceled = false;
        try {
            if (!isOwners) {
                if (ErrorOf(send) != erMustBeSentByOwner)
                    throw Wrong{"it was not refused"};
                return ask("Prescription");
            }
            send();
        } catch (const Error &error) {
            const auto isTold = [&](int line) { return now_.IsTold(line, 0, letter); };
            const auto isThere = [&](const Arrival &each) {             // by a dosage that was deleted since
                return !desk_->drugs.form && now_.IsOfSameDrug(each.message, lines) && now_.IsTaken(each.says, lines.first());
            };
            if (!error.Text().contains("already in another prescription")
                || (!hasComeSince() && std::ranges::none_of(lines, isTold) && std::ranges::none_of(now_.arrived, isThere)))
                throw;
            steps.last() += ", but the pharmacy has it";
            letter.isCanceled = wasCanceled;
            return;
        }
        if (leavesTwice && desk_->drugs.form)
            throw Wrong{"A drug leaves twice"};
        if (!letter.message)
            throw Error("it no longer stands on the list as it was");
        letter.state = Letter::Waits;
        letter.isToSend = letter.hasLeft = false;
        letter.hasFile = !clinic_.network.IsSilent();
        letter.sent = Now();
        letter.mayBeHeld = desk_->sender->GetSentVersions(by, letter.id).mayBeHeld;
        now_.told[letter.message] = lines;
        now_.senders[letter.message] = place;
        now_.pharmacies[letter.message] = pharmacy;
        letter.since = letter.message;
        if (!now_.IsCorrection(letter.message, letter.message))
            now_.CallBack(lines, &letter);
    }
    QList<int> AllDosages(const QList<int> &lines) const
    {
        QList<int> all;
        for (const int line : lines)
            all << now_.Dosages(line);
        return all;
    }
    bool HasLeftElsewhere(const Letter &letter, const QList<int> &lines, AddressID pharmacy) const
    {
        const auto isIts = [&](int message) { return &now_.letters[now_.senders[message]] == &letter && now_.pharmacies[message] == pharmacy; };
        if (desk_->drugs.form && ((letter.state == Letter::Waits && isIts(letter.message))
                                  || std::ranges::any_of(now_.arrived, isIts, &Arrival::message)))
            return false;               // a correction takes the place of what the pharmacy has
        return now_.IsGivenByHand(AllDosages(lines), letter) || std::ranges::any_of(now_.arrived, [&](const Arrival &arrival) {
            return arrival.message > letter.since && &now_.letters[arrival.letter] != &letter
                && (letter.message || &now_.letters[arrival.letter] > &letter)        // else the user has asked for it with the former one before him
                && !now_.IsCorrection(arrival.message, letter.since)
                && std::ranges::any_of(AllDosages(lines), [&](int dosage) { return now_.told[arrival.message].contains(dosage); });
        });
    }
    // Who is told that the pharmacy has a drug by another letter says yes or no. Nobody else gives it to the patient twice.
    bool MaySendAgain(const Letter &letter, bool hasLeft)
    {
        const bool isAsked = !desk_->sender->GetSentVersions(clinic_.anna, letter.id).sentSince.isEmpty();
        if (hasLeft && !isAsked)
            throw Wrong{"A drug leaves twice, and nobody is asked"};
        const bool isMeant = !isAsked || dice_.bounded(2);
        if (!isMeant)
            steps.last() += ", but the pharmacy has it";
        return isMeant;
    }
    void Cancel(int place)
    {
        Letter &letter = now_.letters[place];
        const bool isWaiting = letter.state == Letter::Waits, isInOutbox = isWaiting && dice_.bounded(2);
        steps << (isInOutbox ? "cancel " : "take the tick \"Send\" away from ") + QString("%1: %2").arg(place).arg(Says(letter.lines));
        isInOutbox ? desk_->messages->CancelOutMessage(clinic_.anna, letter.message) : desk_->sender->SetToSend(clinic_.anna, letter.id, {});
        letter.state = Letter::Rests;
        if (!isInOutbox && now_.IsToSend(letter))       // also what the waiting message has hidden
            letter.isToSend = false;
        letter.isCanceled |= isWaiting;
        letter.isSame |= isWaiting;
    }
    // The pharmacy may refuse then, or before, what it has got earlier.
    void CancelAndRefuse(int place)
    {
        const QList<int> told = now_.told[now_.letters[place].message];
        const auto isFormer = [&](const Arrival &arrival) {
            return std::ranges::any_of(now_.told[arrival.message], [&](int entry) { return told.contains(entry); });
        };
        const auto former = std::ranges::find_if(now_.arrived, isFormer);
        const bool isRefused = former != now_.arrived.end() && !clinic_.network.IsSilent(), isRefusedFirst = dice_.bounded(2);
        const auto refuse = [&](bool now) {
            if (isRefused && now) {
                Refuse(now_.arrived.takeAt(former - now_.arrived.begin()));
                Check();
            }
        };
        refuse(isRefusedFirst);
        Cancel(place);
        Check();
        refuse(!isRefusedFirst);
    }
    // What was changed or sent anew since may be refused.
    void Restore(int place)
    {
        Letter &letter = now_.letters[place];
        steps << "restore " + letter.text;
        try {
            desk_->messages->RestoreOutMessage(clinic_.anna, letter.message);
            now_.PutBackUnsent(letter, letter.message);
            letter.isCanceled = false;
        } catch (const Error &error) {
            if (letter.isSame)
                throw Wrong{error.Text()};
        }
    }
    bool Fetch()
    {
        const QByteArray bytes = clinic_.network.Fetch();
        if (bytes.isEmpty())
            return false;
        const auto message = GetZRKMessage(LoadXMLBytes(bytes));
        const int place = TextOf(message).section(':', 0, 0).toInt();
        steps << "the pharmacy gets " + TextOf(message);
        const QString id = message.Envelope().Message().ID();
        const Arrival arrival{place, clinic_.Value("SELECT MsgOutID FROM MessageOut WHERE MsgID = ?", {id}).toInt(), id, message.Envelope().ToSystem().ID(),
                              TextOf(message).section(": ", 1).split(", "), Now()};
        clinic_.network.IsSilent() ? unheard_ << arrival : now_.arrived << arrival;
        if (!clinic_.network.IsSilent())
            std::tie(now_.letters[place].state, now_.letters[place].hasLeft) = std::tuple(Letter::Rests, true);
        return true;
    }
    // Until the folder answers again nobody knows what the pharmacy has got meanwhile.
    void TurnFolder()
    {
        const bool answers = clinic_.network.IsSilent();
        steps << (answers ? "the folder answers" : "the folder falls silent");
        clinic_.network.SetSilent(!answers);
        QList<Arrival> heard = std::exchange(unheard_, {});
        for (Arrival &arrival : heard)
            arrival.heard = Now();
        now_.arrived += heard;
        for (const Arrival &arrival : heard) {
            Letter &letter = now_.letters[arrival.letter];
            letter.hasLeft |= letter.message == arrival.message;
            if (letter.state != Letter::Deleted && letter.message == arrival.message)
                letter.state = Letter::Rests, letter.isCanceled = false;
            const QList<int> told = now_.told[arrival.message];
            const bool isCorrected = letter.rewritten >= arrival.message || std::ranges::any_of(told, [&](int entry) {
                const QList<int> taken = now_.Taken(now_.Dosages(entry));
                const bool isOther = desk_->drugs.form ? std::ranges::none_of(taken, [&](int now) { return arrival.says.contains(Says({now})); })
                                                       : letter.corrected.value(entry, -1) >= arrival.message || !taken.contains(entry);
                return !taken.isEmpty() && isOther && !now_.IsTold(entry, arrival.message, letter, bool(desk_->drugs.form));
            });
            if (isCorrected) {
                if (desk_->drugs.form || letter.lines.first() >= told.first())          // else the dosage was deleted that has left
                    now_.PutBack(letter, arrival.message);
                if (letter.corrected.value(told.first(), -1) >= arrival.message)
                    now_.PutBack(now_.entries[told.first()].request, arrival.message);
                now_.PutBackLater(told.first(), arrival.message);
            }
            for (Letter &next : now_.letters) {         // what has taken its place does not leave unasked
                const bool isIts = &next == &letter, isSame = isIts && (desk_->drugs.form || now_.told[next.message] == told);         // a new dosage is another record
                if (next.state == Letter::Waits && next.message > arrival.message
                    && (isSame || (now_.IsOfSameDrug(next.message, told) && (isIts || !now_.IsCorrection(next.message, arrival.message))
                                   && !now_.IsCorrection(arrival.message, arrival.message - 1)))) {
                    if (!next.mayBeHeld)
                        throw Wrong{"Who has sent " + next.text + " believes that it leaves"};
                    next.state = Letter::Rests;
                    now_.PutBackUnsent(next, next.message);
                }
            }
        }
        Check();
    }
    void Refuse(const Arrival &arrival)
    {
        Letter &letter = now_.letters[arrival.letter];
        steps << "the pharmacy refuses " + letter.text;
        const QString refusal = "<Error>true</Error><OrgMessageID>" + arrival.id + "</OrgMessageID>";
        clinic_.network.Deliver(MessageFolders::Message("ZRKReceipt", refusal, {}, arrival.pharmacy));
        letter.hasLeft &= letter.message != arrival.message;
        now_.PutBackUnsent(letter, arrival.message);
    }

    QString TextOf(const ZRKMessage::TXMLZRKMessage &message) const { return message.Body().Child(country_.message).Child("Name").NodeText(); }
    QStringList Folder() const
    {
        QStringList texts;
        for (const QFileInfo &found : clinic_.network.Out().entryInfoList({"*.xml"}, QDir::Files))
            if (QFile file(found.filePath()); file.open(QFile::ReadOnly))
                texts << TextOf(GetZRKMessage(LoadXMLBytes(file.readAll())));
        texts.sort();
        return texts;
    }
    void Check()
    {
        QStringList waiting, listed;
        for (const Letter &letter : now_.letters)
            if (letter.state == Letter::Waits)
                waiting << letter.text;
        waiting.sort();
        // The files come and go soon after the click.
        for (const QDeadlineTimer patience(10000);; QThread::msleep(5)) {
            desk_->messages->GetOutboxSummary(clinic_.anna);
            if (Folder() == waiting || clinic_.network.IsSilent())
                break;
            if (patience.hasExpired())
                throw Wrong{"There waits \"" + Folder().join("\", \"") + "\" and not \"" + waiting.join("\", \"") + '"'};
        }
        if (!clinic_.network.IsSilent())
            for (Letter &letter : now_.letters)
                letter.hasFile = letter.state == Letter::Waits;
        Recordset list = desk_->messages->GetOwnRowsToSend(clinic_.anna);
        SetNow(DateTime(Now().Value() + 1 / 86400.0));
        for (size_t place = 0; place < now_.letters.size(); ++place) {
            const Letter &letter = now_.letters[place];
            if (const bool isListed = list.Locate("DataRowID", letter.id.value); isListed != now_.IsToSend(letter))
                throw Wrong{QString("%1 %2 on \"To send\"").arg(place).arg(isListed ? "stands" : "is missing")};
            if (letter.byHand != 'T' || letter.state == Letter::Deleted)
                continue;
            Recordset notes = desk_->calls->GetStoppedDrugs(clinic_.anna, letter.id);
            for (const int line : letter.lines)
                if (const bool isReadOut = !notes.Locate("DataRowID", now_.entries[line].id.value) || notes.Bool("IsReadOut");
                    isReadOut != now_.IsReadOut(letter, line))
                    throw Wrong{QString("%1 of form %2 is%3 read out").arg(Says({line})).arg(place).arg(isReadOut ? "" : " not")};
        }
    }

    Clinic &clinic_;
    const Country &country_;
    QRandomGenerator dice_;
    Desk desks_[2], *desk_ = desks_;
    bool isBroken_ = false;
    char byHand_ = 0;                   // the next form
    QList<Arrival> unheard_;
    Account now_;
};
}

class TestWhatLeaves : public QObject {
    Q_OBJECT

private slots:
    void ofTwoWhoSendAndChangeADrugAtOnceNeitherIsForgotten()
    {
        if (qgetenv("ZRK_TEST_STORE") != "postgres")
            return;                     // the other store lets one write at a time
        QStringList faults;
        auto clinic = std::make_unique<Clinic>();
        for (const Country &country : countries)
            for (const auto change : {Story::Corrects, Story::ChangesDosage, Story::Stops, Story::Deletes})
                for (const bool sendsFirst : {true, false}) {
                    Story story(*clinic, country, 1);
                    try {
                        story.TellOfTwo(change, sendsFirst);
                    } catch (const Wrong &error) {
                        clinic.reset();
                        clinic = std::make_unique<Clinic>();
                        faults << country.name + (": " + story.steps.join(", ")) + ": " + error.text;
                    }
                }
        QVERIFY2(faults.isEmpty(), qPrintable(faults.join('\n')));
    }

    void whatWasRefusedIsStillToBeSentInAnotherDosage()
    {
        QStringList faults;
        Clinic clinic;
        for (const Country &country : countries)
            for (const bool refusesFirst : {true, false})
                for (const bool isStopped : {true, false}) {
                    Story story(clinic, country, 1);
                    try {
                        story.TellOfRefused(refusesFirst, isStopped);
                    } catch (const Wrong &error) {
                        faults << country.name + (": " + story.steps.join(", ")) + ": " + error.text;
                    }
                }
        QVERIFY2(faults.isEmpty(), qPrintable(faults.join('\n')));
    }

    void aNewDosageDoesNotLeaveUnaskedWhenTheFormerOneHas()
    {
        QStringList faults;
        for (const Country &country : countries)
            for (const auto &tell : std::initializer_list<std::function<void(Story &)>>{
                     &Story::TellOfHeld, [](Story &story) { story.TellOfTakenBack(true); }, [](Story &story) { story.TellOfTakenBack(false); }}) {
                Clinic clinic;
                Story story(clinic, country, 1);
                try {
                    tell(story);
                } catch (const Wrong &error) {
                    faults << country.name + (": " + story.steps.join(", ")) + ": " + error.text;
                }
            }
        QVERIFY2(faults.isEmpty(), qPrintable(faults.join('\n')));
    }

    void stories_data()
    {
        QTest::addColumn<int>("country");
        for (const Country &country : countries)
            QTest::newRow(country.name) << int(&country - countries);
    }
    void stories()
    {
        QFETCH(int, country);
        const int only = qEnvironmentVariableIntValue("ZRK_STORY"), usual = qgetenv("ZRK_TEST_STORE") == "postgres" ? 4 : 12;
        const int last = std::max(usual, qEnvironmentVariableIntValue("ZRK_STORIES"));
        std::unique_ptr<Clinic> clinic;
        QStringList shortest;
        int wrong = 0, told = 0;
        for (int seed = only ? only : 1; seed <= (only ? only : last) && wrong < 5; ++seed, ++told) {
            if (!clinic || told % 10 == 0) {
                clinic.reset();
                clinic = std::make_unique<Clinic>();
            }
            Story story(*clinic, countries[country], quint32(seed));
            QString fault;
            try {
                story.Tell();
                continue;
            } catch (const Wrong &error) {
                fault = error.text;
            } catch (const Error &error) {
                fault = error.Text();
            }
            ++wrong;
            clinic.reset();
            const QStringList steps = QStringList{QString("ZRK_STORY=%1").arg(seed)} + story.steps + QStringList{fault};
            if (shortest.isEmpty() || steps.size() < shortest.size())
                shortest = steps;
        }
        QVERIFY2(!wrong, qPrintable(QString("%1 of %2 stories end wrongly. The shortest: ").arg(wrong).arg(told) + shortest.join("\n    ")));
    }
};

TEST_CLASS(TestWhatLeaves)
#include "whatleaves.moc"
