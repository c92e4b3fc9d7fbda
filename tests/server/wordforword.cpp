#include "core/base/clinicclock.h"
#include "tests/support/pharmacy.h"
#include "tests/support/run/run.h"

// Somebody prescribes two drugs, changes dosages and corrects forms, while the message folder falls silent and the pharmacy refuses. Whoever then does word for
// word what "To send" says gives each drug once, none is forgotten, and he is asked before one leaves again. So is whoever prescribes it again, and nobody in vain.
//     ZRK_STORIES=1000 ./test wordforword      tells so many more; a failure names the shortest one
namespace {
class Story : Pharmacy {
public:
    explicit Story(int seed) : dice_(seed), kinds_(seed < 1000 ? 11 : seed < 6000 ? 17 : 18)
    {
        Take(0, "1x3");
        Take(1, "1x1");
        Try("prescribes both", [&] { Prescribe('E', {0, 1}); });
        for (int step = 0; step < (kinds_ < 18 ? 6 : 9); ++step)
            TakeStep();
        if (network.IsSilent())
            network.SetSilent(false);
        Look();
    }
    ~Story() { QFile::remove(copy.Name()); }            // a thousand of them would fill the disk

    QStringList steps;

    QString Wrong()
    {
        agreesAlways_ = true;
        MakeCalls();
        std::array<qsizetype, 2> wanted;
        for (const int drug : {0, 1}) {
            QSet<int> forms = GivenBy(drug, Dosage(drug));
            if (!written_[drug].isEmpty() && !isStopped_[drug])
                forms << written_[drug].last().first.value << std::ranges::max(written_[drug]).first.value;
            wanted[drug] = forms.size();
        }
        if (!FollowToSend())
            return "It never ends";
        LetAllLeave();                  // a correction can take a drug off that another form has left to it
        if (!FollowToSend())
            return "It never ends";
        if (!misled_.isEmpty())
            return misled_.join(", ");
        if (!unasked_.isEmpty())
            return unasked_.join(", ") + " is given again, and nobody is asked";
        for (const int drug : {0, 1}) {
            const bool isWanted = !isStopped_[drug] && std::ranges::any_of(written_[drug], [this](const auto &each) { return !givenUp_.contains(each.first); });
            if (const qsizetype given = GivenBy(drug, Dosage(drug)).size(); given > wanted[drug] || (isWanted && GivenBy(drug).isEmpty()))
                return QString("%1 is given %2 times in place of %3").arg(names[drug]).arg(given).arg(wanted[drug]);
        }
        return {};
    }

private:
    static constexpr const char *names[] = {"Dolprov", "Lipiprov"};
    using Written = std::pair<DataRowID, QString>;
    struct Given {
        DataRowID form;
        QString dosage;
        int pharmacy;                   // 0: on paper, or by telephone

        bool operator==(const Given &) const = default;
        friend size_t qHash(const Given &given, size_t seed) { return qHashMulti(seed, given.form.value, given.dosage, given.pharmacy); }
    };
    using Gifts = std::array<QSet<Given>, 2>;           // of each drug
    struct Question {
        int drug;
        bool isAsked;
        bool isGivenAnew;               // what corrects a form at the pharmacy gives only what it says otherwise
        QSet<Given> known;              // what gave it already when he wrote the form, or yesterday
    };

    int Throw(int sides) { return dice_.bounded(sides); }
    void Try(const QString &step, const std::function<void()> &act)
    {
        steps << step;
        try {
            act();
        } catch (const Error &refused) {
            steps.last() += " (" + refused.Text() + ")";
        }
        const Gifts now = Gives(), left = Gives(true);
        for (auto &[id, known] : knows_)
            for (const int drug : {0, 1})
                known[drug] &= now[drug] + left[drug];          // what is given up, and given once more, is new
        for (const int drug : {0, 1})
            CompareWhatIsNamed(drug, left[drug]);
        SetNow(Now().AddMinutes(1));
    }
    // Who changes a dosage reads in which others the patient can still get the drug.
    void CompareWhatIsNamed(int drug, const QSet<Given> &left)
    {
        QSet<QString> there, named;
        for (const Given &each : left)
            if (each.dosage.size() == 3)                // the sample patients have others
                there << each.dosage;
        const auto add = [](QSet<QString> &dosages, const QString &text) {
            for (const QRegularExpressionMatch &dosage : QRegularExpression("\\dx\\d").globalMatch(text))
                dosages << dosage.captured();
        };
        add(there, Value("SELECT GROUP_CONCAT(l.Dosage, ' ') FROM PrescSVFormLine l JOIN PrescSVForm f ON f.DataRowID = l.DataRowID AND f.Version = l.Version "
                         "JOIN DataRow r ON r.DataRowID = l.DataRowID WHERE f.DeliveryType = 'P' AND r.Deleted = 0 AND l.Name = ?", {names[drug]}).toString());
        const SentDrug sent = sender->GetSentDrug(anna, taken[drug]);
        for (const QStringList &former : {sent.former.there, sent.former.toBeCorrected, sent.former.onPaper})
            add(named, former.join(' '));
        if (!isStopped_[drug])
            there.remove(Dosage(drug)), named.remove(Dosage(drug));
        if (named != there)
            misled_ << QString("Step %1 names %2 in %3 dosages in place of %4").arg(steps.size()).arg(names[drug]).arg(named.size()).arg(there.size());
    }
    void LetAllLeave()
    {
        do
            Look();
        while (!network.Fetch().isEmpty());
    }
    void Sleep()
    {
        network.SetSilent(false);
        LetAllLeave();
        knows_[{}] = Gives(true);
        SetNow(Now().AddDays(1));
        Run("UPDATE Session SET LastUse = ?", {UtcNow()});
    }
    void Look() { messages->GetInbox(anna, Now(), Now(), "UPR"); }         // which reads what the pharmacies have fetched and answered

    void Stop(int drug)
    {
        drugs->DiscontinuePrescription(anna, taken[drug], 1, UserID(12), Today(), {});
        isStopped_[drug] = true;
    }
    void Prescribe(char way, QList<int> which, DataRowID changed = {}, bool isLater = false)
    {
        which.removeIf([this](int drug) { return isStopped_[drug]; });
        if (which.isEmpty())
            return;
        QList<Question> questions;
        for (const int drug : which)
            if (!changed || (way != 'T' && DrugsOf(changed).contains(drug)))            // who telephones reads it on his list, and no editor adds a drug to a form
                questions << AskAbout(drug, way, changed);
        if (std::ranges::any_of(questions, &Question::isAsked)) {
            const bool agrees = agreesAlways_ || kinds_ < 18 || Throw(2);
            steps.last() += agrees ? " (asked: Yes)" : " (asked: No)";
            if (!agrees) {
                questions.removeIf([](const Question &each) { return !each.isAsked; });
                return Judge(questions, changed);
            }
        }
        QList<DataRowID> told;
        for (const int drug : which)
            told << taken[drug];
        Write(changed, way, told);
        forms_[form] = way;
        givenUp_.remove(form);
        for (const int drug : {0, 1})
            if (const Written says(form, Dosage(drug)); !which.contains(drug) || !written_[drug].contains(says)) {
                TakeOff(drug, form);
                if (which.contains(drug))
                    written_[drug] << says;
            }
        knows_[form] = Gives(true);     // what waits can still give way to it
        if (isLater)
            return Ask("Prescription");
        QString since;
        if (way == 'E') {
            Ask("Not sent yet");
            since = sender->GetSentVersions(anna, form).sentSince;
            SendAsked(since);
        }
        for (Question &each : questions)
            each.isAsked |= since.contains(names[each.drug]);
        Judge(questions, form);
        knows_[form] = Gives();
    }
    // As the editor does before a drug goes out: does he want to prescribe again what another prescription has given?
    Question AskAbout(int drug, char way, DataRowID changed)
    {
        const QString dosage = Dosage(drug);
        const bool isTyped = !written_[drug].contains(Written(changed, dosage));
        const SentDrug sent = sender->GetSentDrug(anna, taken[drug], changed);
        const DateTime beside = sent.versionThere ? DateTime() : sent.givenBeside;       // the amount is always the same
        return {drug, beside > (changed ? DateTime() : Today()), way == 'P' || !Gives()[drug].contains({changed, dosage, pharmacy.value}),
                changed && isTyped ? QSet<Given>() : knows_[changed][drug]};
    }
    void Judge(const QList<Question> &questions, DataRowID own)
    {
        for (const auto &[drug, isAsked, isGivenAnew, known] : questions) {
            const bool isBeside = std::ranges::any_of(Gives()[drug] - known, [&](const Given &each) { return each.form != own && each.dosage == Dosage(drug); });
            if (isAsked ? !isBeside : isBeside && isGivenAnew)
                misled_ << QString(isAsked ? "Step %1 asks in vain about %2" : "Step %1 gives %2 twice, and nobody asks").arg(steps.size()).arg(names[drug]);
        }
    }
    void TakeStep()
    {
        const int drug = Throw(2);
        const QString name = names[drug], dosage = QString("1x%1").arg(1 + Throw(3));
        const QList<int> which = Throw(2) ? QList{0, 1} : QList{drug};
        const QString these = which.size() == 2 ? "both" : name;
        const int kind = Throw(kinds_);
        switch (kind) {
        case 0: return Try("the folder falls silent, or answers", [&] { network.SetSilent(!network.IsSilent()), Look(); });
        case 1:
        case 2:
        case 3: return Try("the pharmacy fetches", [&] { fetched_ = network.Fetch(), Look(); });
        case 4: return Try("the pharmacy refuses that", [&] { Refuse(); });
        case 5:
        case 6: return Try(name + " now " + dosage, [&] { Take(drug, dosage); });
        case 7: return Try("prescribes anew: " + these, [&] { Prescribe('E', which); });
        case 8: return Try("by telephone, or on paper: " + these, [&] { Prescribe(Throw(2) ? 'T' : 'P', which); });
        case 9: return Try("makes the calls", [&] { MakeCalls(); });
        case 12: return Try(name + " is stopped", [&] { Stop(drug); });
        case 13: return Try("the next pharmacy", [&] { pharmacy = AddressID(15 - pharmacy.value); });
        case 14: return Try("cancels what he has sent last", [&] { Cancel(); });
        case 15: return Try("prescribes, to be sent later: " + these, [&] { Prescribe('E', which, {}, true); });
        case 17: return Try("the next day", [&] { Sleep(); });
        }
        if (forms_.empty())
            return;
        const auto any = std::next(forms_.begin(), Throw(int(forms_.size())));
        const auto [id, way] = *any;
        const QString place = QString::number(std::distance(forms_.begin(), any));
        if (kind == 10)
            Try("corrects form " + place, [&] { Prescribe(way, DrugsOf(id), id); });
        else if (kind == 11)
            Try("corrects form " + place + ", now with " + these, [&] { Prescribe(way, which, id); });
        else
            Try("deletes form " + place, [&] { Delete(id); });
    }
    QList<int> DrugsOf(DataRowID id) const
    {
        QList<int> drugs{0, 1};
        drugs.removeIf([&](int drug) { return std::ranges::find(written_[drug], id, &Written::first) == written_[drug].end(); });
        return drugs;
    }
    void TakeOff(int drug, DataRowID from) { written_[drug].removeIf([=](const Written &each) { return each.first == from; }); }
    void Delete(DataRowID id)
    {
        IPrescSV::Form written = drugs->GetPrescriptionForm(anna, id);
        written[0].Delete();
        drugs->SavePrescriptionForm(anna, written[0], written[1], written[2]);
        for (const int drug : {0, 1})
            TakeOff(drug, id);
        forms_.erase(id);
    }
    void Cancel()
    {
        messages->CancelOutMessage(anna, message);
        givenUp_ << DataRowID(Value("SELECT DataRowID FROM SentVersion WHERE MsgOutID = ?", {message}).toInt());
    }
    void MakeCalls()
    {
        for (Recordset waiting = calls->GetWatchList(anna, north); !waiting.Eof(); waiting.Next())
            calls->SetPrescriptionReady(anna, waiting.Get<DataRowID>("DataRowID"));
    }
    void Refuse()
    {
        if (fetched_.isEmpty())
            return;
        const auto sent = GetZRKMessage(LoadXMLBytes(std::exchange(fetched_, {}))).Envelope();
        const QString refusal = "<Error>true</Error><OrgMessageID>" + sent.Message().ID() + "</OrgMessageID>";
        network.Deliver(MessageFolders::Message("ZRKReceipt", refusal, {}, sent.ToSystem().ID()));
        Look();
    }

    // He sends what can leave. What has gone out in another prescription he does not give again. What is still to be sent of a form that stays he prescribes anew,
    // unless the pharmacy has that form: there he types the new dosage, or deletes what another prescription gives so.
    bool FollowToSend()
    {
        QSet<DataRowID> settled;
        for (int turn = 0; turn < 8; ++turn) {
            Recordset rows = messages->GetOwnRowsToSend(anna);
            while (!rows.Eof() && settled.contains(rows.Get<DataRowID>("DataRowID")))
                rows.Next();
            if (rows.Eof())
                return true;
            form = rows.Get<DataRowID>("DataRowID");
            const Sent sent = sender->GetSentVersions(anna, form);
            const QString open = sent.open;
            QList<int> named;
            for (const int drug : {0, 1})
                if (open.contains(names[drug]))
                    named << drug;
            const int before = message;
            if (sent.refusal.isEmpty() && sent.sentSince.isEmpty()) {
                QStringList twice;
                for (const int drug : named)
                    if (IsGivenSince(drug))
                        twice << names[drug];
                Try("sends from the list: " + open, [&] { SendAsked(); });
                if (message > before)
                    unasked_ << twice;
            } else if (!named.isEmpty() && sent.canBePutRight && sent.lastLeft) {
                QList<int> kept = DrugsOf(form);
                kept.removeIf([&](int drug) {
                    const QSet<int> given = GivenBy(drug, Dosage(drug));
                    return !given.isEmpty() && !given.contains(form.value);
                });
                Try("types the new dosage on the form, or deletes the drug: " + open, [&] { Prescribe('E', kept, form); });
            } else if (const QString given = sent.given; !(open + given).isEmpty()) {
                for (const int drug : {0, 1})
                    if (const bool isGiven = given.contains(names[drug]); (isGiven || named.contains(drug)) && isGiven != IsGivenAsBefore(drug))
                        misled_ << QString("%1 is %2prescribed already").arg(names[drug], isGiven ? "not " : "");
                Try("prescribes what is still to be sent: " + open, [&] { Prescribe('E', named); });
            }
            if (message == before)
                settled << form;
        }
        return false;
    }

    // By a form that says it so since this one was written
    bool IsGivenSince(int drug)
    {
        const QSet<int> given = GivenBy(drug, Dosage(drug));
        const QList<Written> &all = written_[drug];
        return !given.contains(form.value) && std::any_of(std::ranges::find(all, form, &Written::first), all.end(), [&](const Written &each) {
            return each.second == Dosage(drug) && given.contains(each.first.value);
        });
    }
    // By any form that stands, while this one says a dosage which he has given up
    bool IsGivenAsBefore(int drug)
    {
        return !written_[drug].contains(Written(form, Dosage(drug)))
            && std::ranges::any_of(GivenBy(drug, Dosage(drug)), [this](int each) { return each != form.value && forms_.contains(DataRowID(each)); });
    }
    QString Dosage(int drug) const { return drugs->GetPrescription(anna, taken[drug]).Text("Dosage"); }
    // The forms by which the patient gets the drug, or will; a former dosage only a call can stop, as he is told elsewhere
    QSet<int> GivenBy(int drug, const QString &dosage = {})
    {
        QSet<int> forms;
        const Gifts gives = Gives();
        for (const Given &each : gives[drug])
            if (dosage.isEmpty() || each.dosage == dosage)
                forms << each.form.value;
        return forms;
    }
    // When all has left, and the calls are made; or what has left by now
    Gifts Gives(bool hasLeft = false)
    {
        Gifts gives;
        const auto add = [&](const Recordset &line, DataRowID form, int receiver) { gives[line.Text("Name") == names[1]] << Given{form, line.Text("Dosage"), receiver}; };
        store.Begin(false);
        for (Recordset rows = store.Read("SELECT l.Name, l.Dosage, l.DataRowID, m.ToAddressID FROM PrescSVFormLine l "
                                         "JOIN SentVersion s ON s.DataRowID = l.DataRowID AND s.Version = l.Version JOIN MessageOut m ON m.MsgOutID = s.MsgOutID "
                                         "WHERE m.MsgOutID IN (SELECT MAX(n.MsgOutID) FROM SentVersion o JOIN MessageOut n ON n.MsgOutID = o.MsgOutID "
                                         "WHERE n.AppAckError = 0 AND (n.AckRecv IS NOT NULL OR n.Canceled < ?) GROUP BY o.DataRowID, n.ToAddressID) "
                                         "UNION SELECT l.Name, l.Dosage, l.DataRowID, 0 FROM PrescSVFormLine l "
                                         "JOIN PrescSVForm f ON f.DataRowID = l.DataRowID AND f.Version = l.Version "
                                         "JOIN DataRow r ON r.DataRowID = l.DataRowID AND r.LastVersion = l.Version WHERE f.DeliveryType = 'P' AND r.Deleted = 0 "
                                         "UNION SELECT l.Name, l.Dosage, l.DataRowID, 0 FROM PrescSVFormLine l "
                                         "JOIN Telephoned c ON c.DataRowID = l.DataRowID AND c.Version = l.Version AND c.ToldID = l.PrescDataRowID "
                                         "WHERE c.CallID IN (SELECT MAX(d.CallID) FROM Telephoned d JOIN PrescSVFormLine n ON n.DataRowID = d.DataRowID "
                                         "AND n.Version = d.Version AND n.PrescDataRowID = d.ToldID WHERE d.CallID > 0 GROUP BY d.DataRowID, n.Name)",
                                         {!hasLeft}); !rows.Eof(); rows.Next())
            add(rows, rows.Get<DataRowID>(2), rows.Int(3));
        store.Rollback();
        for (Recordset waiting = calls->GetWatchList(anna, north); !hasLeft && !waiting.Eof(); waiting.Next()) {
            const auto id = waiting.Get<DataRowID>("DataRowID");
            Recordset notes = calls->GetStoppedDrugs(anna, id);
            for (Recordset line = calls->GetPrescription(anna, id)[1]; !line.Eof(); line.Next())
                if (!notes.Locate("DataRowID", line.Int("PrescDataRowID")) || notes.Bool("IsReadOut"))
                    add(line, id, 0);
        }
        return gives;
    }

    QRandomGenerator dice_;
    const int kinds_;                   // of steps. The first stories were told when he knew fewer
    QByteArray fetched_;
    std::map<DataRowID, char> forms_;           // how
    std::array<QList<Written>, 2> written_;     // the forms that say each drug, and its dosage; the last one that was written so last
    QSet<DataRowID> givenUp_;
    std::array<bool, 2> isStopped_{};
    std::map<DataRowID, Gifts> knows_;  // who writes, or corrects, a form: what he knows to be given; none: a new one
    bool agreesAlways_ = false;
    QStringList misled_;                // by the question before a drug goes out, or because nobody asked
    QStringList unasked_;               // drugs that "To send" has given again without a question
};
}

class TestWordForWord : public QObject {
    Q_OBJECT

private slots:
    void whoDoesWhatIsSaidGivesEachDrugOnce()
    {
        QList<int> seeds{1, 81, 85, 86, 174, 259, 286, 335, 359, 390, 869, 3809, 4806, 5440, 6777, 11511, 12491, 206039, 506041};            // each has found a fault
        for (int more = 0; more < qEnvironmentVariableIntValue("ZRK_STORIES"); ++more)
            seeds << 6000 + more;
        QStringList shortest;
        for (const int seed : std::as_const(seeds)) {
            Story story(seed);
            if (const QString wrong = story.Wrong(); !wrong.isEmpty() && (shortest.isEmpty() || story.steps.size() < shortest.size()))
                shortest = QStringList{QString("%1: %2").arg(seed).arg(wrong)} + story.steps;
        }
        QVERIFY2(shortest.isEmpty(), qPrintable(shortest.join("\n    ")));
    }
};

TEST_CLASS(TestWordForWord)
#include "wordforword.moc"
