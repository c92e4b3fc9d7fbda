#include "core/base/clinicclock.h"
#include "tests/support/pharmacy.h"
#include "tests/support/run/run.h"

// Somebody prescribes two drugs, changes dosages and corrects forms, while the message folder falls silent and the pharmacy refuses. Whoever then does word for
// word what "To send" says gives each drug once, and none is forgotten.
//     ZRK_STORIES=1000 ./test wordforword      tells so many more; a failure names the shortest one
namespace {
class Story : Pharmacy {
public:
    explicit Story(int seed) : dice_(seed)
    {
        Take(0, "1x3");
        Take(1, "1x1");
        Try("prescribes both", [&] { Prescribe('E', {0, 1}); });
        for (int step = 0; step < 6; ++step)
            TakeStep();
        if (network.IsSilent())
            network.SetSilent(false);
        Look();
    }
    ~Story() { QFile::remove(copy.Name()); }            // a thousand of them would fill the disk

    QStringList steps;

    QString Wrong()
    {
        MakeCalls();
        std::array<qsizetype, 2> wanted;
        for (const int drug : {0, 1})
            wanted[drug] = (GivenBy(drug, Dosage(drug)) << written_[drug].last() << std::ranges::max(written_[drug])).size();
        if (!FollowToSend())
            return "It never ends";
        for (const int drug : {0, 1})
            if (const qsizetype given = GivenBy(drug, Dosage(drug)).size(); given > wanted[drug] || GivenBy(drug).isEmpty())
                return QString("%1 is given %2 times in place of %3").arg(names[drug]).arg(given).arg(wanted[drug]);
        return {};
    }

private:
    static constexpr const char *names[] = {"Dolprov", "Lipiprov"};

    int Throw(int sides) { return dice_.bounded(sides); }
    void Try(const QString &step, const std::function<void()> &act)
    {
        steps << step;
        try {
            act();
        } catch (const Error &refused) {
            steps.last() += " (" + refused.Text() + ")";
        }
        SetNow(Now().AddMinutes(1));
    }
    void Look() { messages->GetInbox(anna, Now(), Now(), "UPR"); }         // which reads what the pharmacies have fetched and answered

    void Prescribe(char way, const QList<int> &which, DataRowID changed = {})
    {
        QList<DataRowID> told;
        for (const int drug : which)
            told << taken[drug];
        Write(changed, way, told);
        forms_[form] = {way, which};
        for (const int drug : which)
            written_[drug] << form.value;
        if (way == 'E')
            Send();
    }
    void TakeStep()
    {
        const int drug = Throw(2);
        const QString name = names[drug], dosage = QString("1x%1").arg(1 + Throw(3));
        const QList<int> which = Throw(2) ? QList{0, 1} : QList{drug};
        const QString these = which.size() == 2 ? "both" : name;
        switch (Throw(11)) {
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
        default:
            const auto any = std::next(forms_.begin(), Throw(int(forms_.size())));
            const auto &[way, its] = any->second;
            return Try(QString("corrects form %1").arg(std::distance(forms_.begin(), any)), [&, way = way, its = its] { Prescribe(way, its, any->first); });
        }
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

    // He sends what can leave. What has gone out in another prescription he does not give again. What is still to be sent of a form that stays he prescribes anew.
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
            const Recordset sent = sender->GetSentVersions(anna, form);
            const QString open = sent.Text("Open");
            QList<int> named;
            for (const int drug : {0, 1})
                if (open.contains(names[drug]))
                    named << drug;
            if (sent.Text("Refusal").isEmpty() && sent.Text("SentSince").isEmpty())
                Try("sends from the list: " + open, [&] { SendAsked(); });
            else if (!named.isEmpty())
                Try("prescribes what is still to be sent: " + open, [&] { Prescribe('E', named); });
            else
                settled << form;
        }
        return false;
    }

    QString Dosage(int drug) const { return drugs->GetPrescription(anna, taken[drug]).Text("Dosage"); }
    // The forms by which the patient gets the drug, or will; a former dosage only a call can stop, as he is told elsewhere
    QSet<int> GivenBy(int drug, const QString &dosage = {})
    {
        QSet<int> forms;
        store.Begin(false);
        for (Recordset rows = store.Read("SELECT l.DataRowID, l.Dosage FROM PrescSVFormLine l "
                                         "JOIN SentVersion s ON s.DataRowID = l.DataRowID AND s.Version = l.Version JOIN MessageOut m ON m.MsgOutID = s.MsgOutID "
                                         "WHERE l.Name = ? AND m.AppAckError = 0 AND (m.AckRecv IS NOT NULL OR m.Canceled = 0) "
                                         "UNION SELECT l.DataRowID, l.Dosage FROM PrescSVFormLine l "
                                         "JOIN PrescSVForm f ON f.DataRowID = l.DataRowID AND f.Version = l.Version "
                                         "LEFT JOIN Telephoned c ON c.DataRowID = l.DataRowID AND c.Version = l.Version AND c.ToldID = l.PrescDataRowID "
                                         "WHERE l.Name = ? AND (f.DeliveryType = 'P' OR c.CallID > 0)", {names[drug], names[drug]}); !rows.Eof(); rows.Next())
            if (dosage.isEmpty() || rows.Text(1) == dosage)
                forms << rows.Int(0);
        store.Rollback();
        return forms;
    }

    QRandomGenerator dice_;
    QByteArray fetched_;
    std::map<DataRowID, std::pair<char, QList<int>>> forms_;            // how, and with which drugs
    std::array<QList<int>, 2> written_;         // the forms with each drug, an old one once more when it was corrected
};
}

class TestWordForWord : public QObject {
    Q_OBJECT

private slots:
    void whoDoesWhatIsSaidGivesEachDrugOnce()
    {
        QList<int> seeds{1, 81, 85, 86, 174, 259, 286, 335, 359, 390, 869};            // each has found a fault
        for (int more = 0; more < qEnvironmentVariableIntValue("ZRK_STORIES"); ++more)
            seeds << 1000 + more;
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
