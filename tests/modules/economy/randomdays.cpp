#include "core/base/clinicclock.h"
#include "modules/economy/session/corrections.h"
#include "modules/economy/session/ecsession.h"
#include "tests/modules/economy/ledgerdesk.h"
#include "tests/support/run/run.h"
#include <random>

namespace {
// What an auditor writes down beside the program: who paid what at which register, and what the funder owes for it now.
struct Visit {
    int claim, payment, cashReg;
    PatientID patient;
    Amount fee, reimbursement;
    bool isConfirmed = true, isPaid = true, isClaimed = true;
    Amount billed = {};                 // by all claim bases together

    Amount Owed() const { return isClaimed ? reimbursement - fee : Amount(); }
};

// Days at two registers that claim from the same funder. Each check answers what differs from the ledger.
class Days : public LedgerDesk {
public:
    explicit Days(uint seed) : LedgerDesk("karin"), random_(seed)
    {
        desk.clinic.Run("INSERT INTO EcCashReg (EcCashRegID, EcModuleID, Name) VALUES (4, 2, 'Avtalskassa 2')");
        desk.clinic.Run("INSERT INTO EcCashRegUser (EcCashRegID, UserID) VALUES (4, 14)");
        for (const int cashReg : {3, 4})
            cashiers_.emplace(cashReg, Cashier(desk.clinic, "karin", cashReg));
    }

    void Work()
    {
        SetNow(Now().AddDays(1));
        desk.clinic.Run("UPDATE Session SET LastUse = ?", {UtcNow()});
        cash_.clear();
        for (auto &[cashReg, cashier] : cashiers_)
            cashier.Open();
        for (int step = 0; step < 12; ++step)
            switch (Any(6)) {
            case 0: Cancel(); break;
            case 1: Refund(); break;
            case 2: case 3: Correct(); break;
            default: Pay();
            }
    }

    QString Close()
    {
        QStringList wrong;
        for (const auto &[cashReg, cashier] : cashiers_) {
            cashier.Close();
            Recordset events = cashier.ec->GetSessionEvents(cashier.ticket, cashier.session);
            events.Locate("EventType", 6);
            wrong << Difference(QString("cash of register %1").arg(cashReg), events.Get<Amount>("Amount"), cash_[cashReg]);
        }
        return Text(wrong);
    }

    // A basis of all that is confirmed, as the funder gets it: the file and the paper.
    QString Bill()
    {
        const int basis = cashiers_.at(3).ClaimBasis();
        const std::map<int, Amount> inFile = basis ? ClaimsInFile(basis) : std::map<int, Amount>();
        QStringList wrong;
        Amount total;
        for (Visit &visit : visits_) {
            const Amount before = visit.billed;
            if (visit.isConfirmed || !visit.isClaimed)
                visit.billed = visit.Owed();
            total += visit.billed - before;
            const auto found = inFile.find(visit.claim);
            wrong << Difference(QString("claim %1 in basis %2").arg(visit.claim).arg(basis), found == inFile.end() ? Amount() : found->second,
                                visit.billed - before);
        }
        if (basis)
            wrong << Difference(QString("paper of basis %1").arg(basis), TotalOnPaper(), total);
        Amount used(25000 - 800 - 500);         // the sample clinic has not counted its first visits
        for (const Visit &visit : visits_)
            used += visit.isClaimed ? visit.reimbursement : Amount();
        wrong << Difference("used up of the agreement", Amount::FromCount(desk.clinic.Value("SELECT AckReimbursement FROM EcContract").toLongLong()), used);
        return Text(wrong);
    }

    // All claims since the first day, as the paper of the list adds them up.
    QString ListClaims()
    {
        QPointer<EconomyFrame> list = Show("ClaimList", {{"EcModuleID", "2"}, {"EcContractID", "1"}});
        list->Print();
        const QString sum = QRegularExpression("Claim total (-?\\d[\\d ]*,\\d\\d)").match(printer.words).captured(1);
        list->CloseFrame();
        Amount owed;
        for (const Visit &visit : visits_)
            owed += visit.Owed();
        return Difference("claim list", ReadAmount(QString(sum).remove(' ')).value_or(Amount()), owed);
    }

private:
    int Any(int count) { return int(random_() % uint(count)); }
    Amount AnyReimbursement() { return Amount(400 + 50 * Any(10)); }
    Visit *AnyVisit(bool Visit::*has)
    {
        std::vector<Visit *> found;
        for (Visit &visit : visits_)
            if (visit.*has)
                found.push_back(&visit);
        return found.empty() ? nullptr : found[Any(int(found.size()))];
    }

    void Pay()
    {
        const Cashier &cashier = cashiers_.at(3 + Any(2));
        const PatientID patient(515 + Any(3));
        QList<int> lines;
        const size_t first = visits_.size();
        for (int count = 1 + Any(2); count; --count) {
            Visit visit{.cashReg = cashier.cashReg, .patient = patient, .fee = Amount(100 * Any(2)), .reimbursement = AnyReimbursement(),
                        .isConfirmed = Any(3) > 0};
            const auto [line, claim, level] = cashier.Claim(patient, visit.fee.ToDouble(), visit.reimbursement.ToDouble(), 0, !visit.isConfirmed);
            lines << line;
            visit.claim = claim;
            visits_.push_back(visit);
            cash_[cashier.cashReg] += visit.fee;
        }
        const int payment = cashier.Pay(lines, patient);
        for (size_t line = first; line < visits_.size(); ++line)
            visits_[line].payment = payment;
    }
    void Correct()
    {
        if (Visit *const visit = AnyVisit(&Visit::isClaimed)) {
            visit->reimbursement = AnyReimbursement();
            visit->isConfirmed = Any(3) > 0;
            cashiers_.at(3).Claim(visit->patient, visit->fee.ToDouble(), visit->reimbursement.ToDouble(), visit->claim, !visit->isConfirmed);
        }
    }
    void Cancel()
    {
        if (const Visit *const visit = AnyVisit(&Visit::isPaid)) {
            cashiers_.at(visit->cashReg).Cancel(visit->payment);
            GiveBack(visit->payment, visit->cashReg, false);
        }
    }
    void Refund()
    {
        const Visit *const visit = AnyVisit(&Visit::isPaid);
        if (!visit)
            return;
        const int cashReg = 3 + Any(2);
        TThisEcSession session;
        SelectCashRegister(session, cashReg);
        const bool tookPlace = Any(2);
        const Answers whether{tookPlace ? mrYes : mrNo};
        Expect({Press("ButtonNoPrintOut")});
        if (!RefundPayment(visit->payment, pkCash, visit->patient, session, nullptr)
            || whether.texts != QStringList{"Did the visit take place? Yes: it is still claimed from Region Norr."})
            QTest::qFail("It was not refunded as it ought to be", __FILE__, __LINE__);
        GiveBack(visit->payment, cashReg, tookPlace);
    }
    void GiveBack(int payment, int cashReg, bool tookPlace)
    {
        for (Visit &visit : visits_)
            if (visit.payment == payment) {
                visit.isPaid = false;
                visit.isClaimed = tookPlace;
                cash_[cashReg] -= visit.fee;
            }
    }

    std::map<int, Amount> ClaimsInFile(int basis)
    {
        basis_ = Show("ClaimBasisView", {{"EcModuleID", "2"}, {"TrClaimBasisID", QString::number(basis)}});
        const QTemporaryDir folder;
        Expect({SaveAs(folder.filePath("basis"))});
        Trigger(*basis_, "btnExportXML");
        static const QRegularExpression element("<ClaimID>(\\d+)</ClaimID>.*?<Claim>([^<]+)</Claim>");
        std::map<int, Amount> claims;
        for (const QRegularExpressionMatch &claim : element.globalMatch(QString::fromUtf8(Contents(folder.filePath("basis.xml")))))
            claims[claim.captured(1).toInt()] += ReadAmount(claim.captured(2)).value();
        return claims;
    }
    Amount TotalOnPaper()
    {
        Expect({OK});
        basis_->Print();
        static const QRegularExpression sum("(?:Claim total|Retroactive cancellation Claim [^:]+:) (-?\\d[\\d ]*,\\d\\d)");
        Amount total;
        for (const QRegularExpressionMatch &found : sum.globalMatch(printer.words))
            total += ReadAmount(found.captured(1).remove(' ')).value();
        basis_->CloseFrame();
        return total;
    }

    static QString Difference(const QString &what, Amount is, Amount ought)
    {
        return is == ought ? QString() : QString("%1: %2, not %3").arg(what, FixedText(is), FixedText(ought));
    }
    static QString Text(QStringList lines)
    {
        lines.removeAll({});
        return lines.join('\n');
    }

    std::mt19937 random_;
    std::map<int, Cashier> cashiers_;
    std::map<int, Amount> cash_;        // taken today, by register
    std::vector<Visit> visits_{{.claim = 1, .payment = 5, .cashReg = 3, .patient = PatientID(516), .reimbursement = Amount(800)},
                               {.claim = 2, .payment = 6, .cashReg = 3, .patient = PatientID(515), .reimbursement = Amount(500)}};
    QPointer<EconomyFrame> basis_;
};
}

class TestRandomDays : public QObject {
    Q_OBJECT
private slots:
    void allPapersAndFilesAgreeWithTheLedger_data()
    {
        QTest::addColumn<uint>("seed");
        for (uint seed = 1; seed <= 3; ++seed)
            QTest::newRow(qPrintable(QString("clinic %1").arg(seed))) << seed;
    }
    void allPapersAndFilesAgreeWithTheLedger()
    {
        QFETCH(uint, seed);
        Days days(seed);
        for (int day = 0; day < 6; ++day) {
            days.Work();
            QCOMPARE(days.Bill(), "");
            QCOMPARE(days.Close(), "");
            QCOMPARE(days.ListClaims(), "");
        }
    }
};

TEST_CLASS(TestRandomDays)
#include "randomdays.moc"
