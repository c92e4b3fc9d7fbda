#include "controls/fields/monthcalendar.h"
#include "core/base/clinicclock.h"
#include "core/base/resources.h"
#include "core/facade/communication.h"
#include "core/facade/economy/edkclient.h"
#include "modules/economy/cashregister/patientarea.h"
#include "modules/economy/session/corrections.h"
#include "modules/economy/session/ecsession.h"
#include "tests/modules/economy/ledgerdesk.h"
#include "tests/support/run/run.h"
#include <random>

namespace {
// What an auditor writes down beside the program: who paid what at which register, and what the funder owes for it now.
struct Visit {
    int agreement = 1, level = 1, claim = 0, payment = 0, cashReg = 3;
    PatientID patient;
    Amount fee, reimbursement;
    bool isConfirmed = true, isPaid = true, isClaimed = true;
    int waiting = 0;                    // its line, while it is neither paid nor claimed
    Amount billed = {};                 // by all claim bases together

    Amount Owed() const { return isClaimed ? reimbursement - fee : Amount(); }
};

// A Danish bill. One that is completed late has the day of the visit as the day of its completion.
struct DanishVisit {
    int bill;
    DateTime day, closed = {};
    bool isClaimed = false;
};

// Days at two registers that claim from the same funder, whose agreement is renewed now and then. Each check answers what differs from the ledger.
class Days : public LedgerDesk {
public:
    explicit Days(uint seed) : LedgerDesk("karin"), random_(seed)
    {
        desk.clinic.Run("INSERT INTO EcCashReg (EcCashRegID, EcModuleID, Name) VALUES (4, 2, 'Avtalskassa 2')");
        desk.clinic.Run("INSERT INTO EcCashRegUser (EcCashRegID, UserID) VALUES (4, 14)");
        for (const char *const statement : {
                 "INSERT INTO EcItem (EcItemID, EcItemTypeID, EcItemName, Compensation, CompLevel, Ackumulate, Active) VALUES "
                 "(31, 3, 'Nybesök', 4000000, 2, 1, 1), (32, 3, 'Återbesök', 2500000, 2, 1, 1)",
                 "INSERT INTO EcArticle (EcArticleID, EcModuleID, Name, Active) VALUES (311, 2, 'Nybesök', 1), (312, 2, 'Återbesök', 1)",
                 "INSERT INTO EcArticleItem (EcArticleID, EcItemID, SortOrder) VALUES (311, 31, 1), (312, 32, 1)"})
            desk.clinic.Run(statement);
        desk.clinic.Run("UPDATE EcContract SET ReimbursementLimit1 = ?, ReimbursementLimit2 = 0", {(begunWith + limit).Count()});
        const QJsonObject model = QJsonDocument::fromJson(Contents(ResourceFile("clinic/cashregister.json"))).object();
        for (const QJsonValue &report : model["rows"]["EcReport"].toArray())
            if (report["Name"].toString() == "Intäkter")
                desk.clinic.Run("INSERT INTO EcReport (EcReportID, EcModuleID, Name, Type, Active, ReportDef) VALUES (2, 2, 'Intäkter', 1, 1, ?)",
                                {report["ReportDef"].toString()});
        calculatesFee_ = seed % 2;
        Set("EcFeeCalculate", calculatesFee_ ? "1" : "0", 2);
        Set("AddDiagnosisToArticle", "0", 2);
        desk.clinic.Run("INSERT INTO EcSummationType (EcSummationTypeID, EcModuleID, Name, Mode, Active) VALUES (2, 2, 'Dag', 0, 1)");
        for (const int cashReg : {3, 4})
            cashiers_.emplace(cashReg, Cashier(desk.clinic, "karin", cashReg));
        desk.clinic.Run("UPDATE EDkCollectiveBill SET MsgOutID = NULL");           // the former program has claimed its bill
    }

    void Work()
    {
        SetNow(Now().AddDays(1));
        desk.clinic.Run("UPDATE Session SET LastUse = ?", {UtcNow()});
        today_.clear();
        for (auto &[cashReg, cashier] : cashiers_)
            if (cashReg == 3 || Any(2)) {       // the other one is not needed every day
                cashier.Open();
                today_[cashReg] = {};
            }
        for (int step = 0; step < 12; ++step)
            switch (Any(9)) {
            case 0: Cancel(); break;
            case 1: Refund(); break;
            case 2: case 3: Correct(); break;
            case 4: SaveOnly(); break;
            case 5: PayWaiting(); break;
            case 6: Any(3) ? void() : RenewAgreement(); break;
            default: Pay();
            }
        TreatDanishPatient();
        CompleteDanishBills();
    }

    QString Close()
    {
        QStringList wrong;
        for (const auto &[cashReg, today] : today_) {
            const Cashier &cashier = cashiers_.at(cashReg);
            cashier.Close();
            balance_ += today.cash;
            Recordset events = cashier.ec->GetSessionEvents(cashier.ticket, cashier.session);
            events.Locate("EventType", 6);
            wrong << Difference(QString("cash of register %1").arg(cashReg), events.Get<Amount>("Amount"), today.cash);
            const QString paper = Closing(cashReg, cashier.session);
            for (const auto &[figure, ought] : {std::pair("New cash payments:", today.cash), {"Refunded", today.refunded},
                                                {"No of cancellations", Amount(today.cancellations)}})
                wrong << Difference(QString("%1 of register %2").arg(figure).arg(cashReg), Printed(paper, figure), ought);
            closings_.push_back({cashReg, cashier.session, paper});
        }
        return Text(wrong);
    }

    // Whoever prints an old closing once more gets what was signed.
    QString PrintClosingsAgain()
    {
        QStringList changed;
        for (const auto &[cashReg, session, paper] : closings_)
            if (const QString now = Closing(cashReg, session); now != paper)
                changed << now + " instead of " + paper;
        return Text(changed);
    }

    // The income of each day so far, printed once more: a day that is over stays as it was, and all together are what the clinic has taken.
    QString PrintIncome()
    {
        QStringList wrong;
        Amount sum;
        incomes_.emplace_back(Today(), QString());
        for (auto &[day, paper] : incomes_) {
            const QString now = Income(day);
            if (paper.isEmpty())
                paper = now;
            if (now != paper)
                wrong << QString("income of %1: %2, not %3").arg(day.ToQDate().toString(Qt::ISODate), now, paper);
            sum += ReadAmount(now.section(' ', 1, 1)).value_or(Amount(-1));
        }
        return Text(wrong << Difference("income", sum, balance_));
    }

    QString Sum()
    {
        const int summation = cashiers_.at(3).Summation(Today(), 2);
        EconomyFrame *const view = Show("PeriodSummationView", {{"TrSummationID", QString::number(summation)}});
        const QString paper = Figures(view);
        view->CloseFrame();
        const Amount before = std::exchange(summedBalance_, balance_);
        return Text({Difference("opening cash", Printed(paper, "Opening cash balance:"), before),
                     Difference("closing cash", Printed(paper, "Closing cash balance:"), balance_)});
    }

    // The Danish bills that were completed until yesterday. Some of their claims are called back.
    QString ClaimDanishBills()
    {
        const auto dk = CoEDkClient::CreateRemote("localhost");
        const DateTime yesterday = Today().AddDays(-1);
        const int claim = dk->CreateCollectiveBill(anna_, yesterday.AddDays(-1), yesterday, 1);
        std::set<int> claimed, ought;
        QString body;
        for (Recordset bills = dk->GetCollectiveBillData(anna_, claim)[0]; !bills.Eof(); bills.Next()) {
            claimed.insert(bills.Int("EDkBillID"));
            body += QString("<Bill><BillNo>%1</BillNo></Bill>").arg(bills.Int("EDkBillID"));
        }
        bool isCalledBack = false;
        if (!claimed.empty()) {
            const int message = dk->SendMessage(anna_, QString("<ZRKMessage><Body><ZRKEconomyDkCollectiveBill>%1</ZRKEconomyDkCollectiveBill></Body></ZRKMessage>").arg(body),
                                                AddressID(2601), UnitID(3), {}, UserDataID(100012), 0, {});
            isCalledBack = !Any(3);
            if (isCalledBack)
                CoCommunication::CreateRemote("localhost")->CancelOutMessage(anna_, message);
        }
        for (DanishVisit &visit : danishVisits_)
            if (!visit.isClaimed && !visit.closed.IsEmpty() && visit.closed.Day() <= yesterday) {
                visit.isClaimed = !isCalledBack;
                ought.insert(visit.bill);
            }
        const auto list = [](const std::set<int> &bills) {
            QStringList numbers;
            for (const int bill : bills)
                numbers << QString::number(bill);
            return numbers.join(' ');
        };
        return claimed == ought ? QString() : QString("Danish bills %1, not %2").arg(list(claimed), list(ought));
    }

    // A basis of all that is confirmed, as the funder gets it: the file and the paper.
    QString Bill()
    {
        QStringList wrong;
        for (int agreement = 1; agreement <= agreement_; ++agreement)
            wrong << Bill(agreement);
        return Text(wrong);
    }

    // All claims since the first day, as the paper of the list adds them up.
    QString ListClaims()
    {
        QStringList wrong;
        for (int agreement = 1; agreement <= agreement_; ++agreement) {
            QPointer<EconomyFrame> list = Show("ClaimList", {{"EcModuleID", "2"}, {"EcContractID", QString::number(agreement)}});
            list->Print();
            list->CloseFrame();
            Amount owed;
            for (const Visit &visit : visits_)
                owed += visit.agreement == agreement ? visit.Owed() : Amount();
            wrong << Difference(QString("claim list of agreement %1").arg(agreement), Printed(printer.words, "Claim total"), owed);
        }
        return Text(wrong);
    }

private:
    QString Bill(int agreement)
    {
        const int basis = cashiers_.at(3).ClaimBasis(agreement);
        const std::map<int, Amount> inFile = basis ? ClaimsInFile(basis) : std::map<int, Amount>();
        QStringList wrong;
        Amount total;
        for (Visit &visit : visits_) {
            if (visit.agreement != agreement)
                continue;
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
        const qint64 counted = desk.clinic.Value("SELECT InitialReimbursement + AckReimbursement FROM EcContract WHERE EcContractID = ?", {agreement}).toLongLong();
        wrong << Difference(QString("used up of agreement %1").arg(agreement), Amount::FromCount(counted), Used(agreement));
        return Text(wrong);
    }
    Amount Used(int agreement) const
    {
        Amount used = agreement == 1 ? begunWith - Amount(800 + 500) : Amount();        // the sample clinic has not counted its first visits
        for (const Visit &visit : visits_)
            used += visit.agreement == agreement && (visit.isClaimed || visit.waiting) ? visit.reimbursement : Amount();
        return used;
    }
    int Level() const { return Used(agreement_) > (agreement_ == 1 ? begunWith + limit : limit) ? 2 : 1; }
    static Amount Price(bool isNew, int level) { return Amount((isNew ? 800 : 500) / level); }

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

    int AnyOpenRegister() { return today_.size() == 2 ? 3 + Any(2) : 3; }

    void Pay()
    {
        std::vector<Visit> visits;
        for (int count = 1 + Any(2); count; --count)
            visits.push_back({.fee = Amount(100 * Any(2)), .reimbursement = AnyReimbursement(), .isConfirmed = Any(3) > 0});
        Pay(PatientID(515 + Any(3)), visits);
    }
    void Pay(PatientID patient, const std::vector<Visit> &visits)
    {
        const Cashier &cashier = cashiers_.at(AnyOpenRegister());
        QList<int> lines;
        const size_t first = visits_.size();
        for (const Visit &paid : visits) {
            const auto [line, claim, level] = cashier.Claim(patient, paid.fee.ToDouble(), paid.reimbursement.ToDouble(), 0, !paid.isConfirmed, agreement_);
            lines << line;
            visits_.push_back({.agreement = agreement_, .claim = claim, .cashReg = cashier.cashReg, .patient = patient, .fee = paid.fee,
                               .reimbursement = paid.reimbursement, .isConfirmed = paid.isConfirmed});
            today_[cashier.cashReg].cash += paid.fee;
        }
        const int payment = cashier.Pay(lines, patient);
        for (size_t line = first; line < visits_.size(); ++line)
            visits_[line].payment = payment;
    }
    // In the client, but for the claims of a fee, whose articles it does not have.
    void Correct()
    {
        Visit *const visit = AnyVisit(&Visit::isClaimed);
        if (!visit)
            return;
        if (visit->fee) {
            visit->reimbursement = AnyReimbursement();
            visit->isConfirmed = Any(3) > 0;
            cashiers_.at(3).Claim(visit->patient, visit->fee.ToDouble(), visit->reimbursement.ToDouble(), visit->claim, !visit->isConfirmed, visit->agreement);
            return;
        }
        const bool isNew = Any(2);
        visit->reimbursement = Price(isNew, visit->level);
        visit->isConfirmed = true;
        EconomyFrame *const claims = Show("ClaimList", {{"EcModuleID", "2"}, {"EcContractID", QString::number(visit->agreement)}});
        Select(*ListOf(claims), [&](const TZVTreeListRow &row) { return row.GetTag() == visit->claim; });
        Trigger(*claims, "btnEdit");
        claims->CloseFrame();
        auto *const correction = Front<TfrmeconomyOverView>();
        auto *const articles = correction->findChild<TZVTreeList *>("cxGridArticle");
        const Answers save{mrOk};
        Select(*articles, [&](const TZVTreeListRow &row) { return row.GetText(2) == (isNew ? "Nybesök" : "Återbesök"); });
        QTest::keyClick(articles->SubTreeList, Qt::Key_Insert);
        if (save.texts != QStringList{"Do you want to save new version of current claim?"})
            QTest::qFail(qPrintable("The claim was not corrected: " + save.texts.join('|')), __FILE__, __LINE__);
        correction->CloseFrame();
        QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);       // or the next articles are looked for in its list
    }
    static void Select(TZVTreeList &list, const std::function<bool(const TZVTreeListRow &)> &is)
    {
        for (int row = 0; row < list.GetRowCount(); ++row)
            if (is(*list.GetRow(row)))
                return list.SetSelectedRow(row);
        QTest::qFail("It is not listed", __FILE__, __LINE__);
    }

    // The register stays open all the time, also while the agreement is renewed.
    bool Register(const Step &how)
    {
        Expect(calculatesFee_ ? QList<Step>{OK, how} : QList<Step>{how});
        return Trigger(*frame, "ButtonRegister");
    }
    int Newest(const char *id, const char *table) { return desk.clinic.Value(QString("SELECT MAX(%1) FROM %2").arg(id, table)).toInt(); }
    void SaveOnly()
    {
        const PatientID patient(515 + Any(3));
        const bool isNew = Any(2);
        const int level = Level();
        Open(patient.value, 3);
        const auto save = [&] {
            const Answers told;
            Key("cxGridArticle", 2, isNew ? "Nybesök" : "Återbesök", Qt::Key_Insert);
            return Register(Press("ButtonSave")) && told.texts.isEmpty();
        };
        // When the agreement was renewed after the patient came, they are chosen once more.
        if (!save() && !(Trigger(*frame, "ButtonClearArticles") && save()))
            QTest::qFail("It was not saved", __FILE__, __LINE__);
        visits_.push_back({.agreement = agreement_, .level = level, .claim = Newest("TrArticleClaimID", "TrArticleClaim"), .patient = patient,
                           .reimbursement = Price(isNew, level), .isPaid = false, .isClaimed = false, .waiting = Newest("TrArticleID", "TrArticle")});
    }
    void PayWaiting()
    {
        const auto visit = std::ranges::find_if(visits_, &Visit::waiting);
        if (visit == visits_.end())
            return;
        if (!Any(4)) {
            cashiers_.at(3).Delete(std::exchange(visit->waiting, 0));
            return;
        }
        Open(visit->patient.value, 3);
        auto *const patient = frame->findChild<EcPatientArea *>();
        TZVTreeList &waiting = *patient->ZVTreeListPendingArticle;
        patient->setCurrentWidget(waiting.parentWidget());
        Select(waiting, [&](const TZVTreeListRow &row) { return row.GetTag() == visit->waiting; });
        if (!patient->AddPendingToPayment() || !Register(Press("ButtonNoPrint")))
            QTest::qFail("It was not paid", __FILE__, __LINE__);
        visit->waiting = 0;
        visit->isPaid = visit->isClaimed = true;
        visit->payment = Newest("TrMainID", "TrMain");
        if (!calculatesFee_)
            return;
        const Amount fee(visit->reimbursement > Amount(600) ? 100 : 50);        // a line of its own, taken off the same agreement
        today_[3].cash += fee;
        visits_.push_back({.agreement = visit->agreement, .claim = Newest("TrArticleClaimID", "TrArticleClaim"), .payment = visit->payment,
                           .patient = visit->patient, .fee = fee});
    }
    void RenewAgreement()
    {
        desk.clinic.Run("UPDATE EcContract SET Active = 0");
        desk.clinic.Run("INSERT INTO EcContract (EcContractID, EcModuleID, Name, AddressID, CurrentReimbLevel, ReimbursementLimit1, Active) "
                        "VALUES (?, 2, 'Region Norr', 10, 1, ?, 1)", {++agreement_, limit.Count()});
        desk.clinic.Run("UPDATE EcUnit SET EcContractID = ? WHERE EcUnitID = 3", {agreement_});
    }

    void Cancel()
    {
        if (const Visit *const visit = AnyVisit(&Visit::isPaid); visit && today_.contains(visit->cashReg)) {
            cashiers_.at(visit->cashReg).Cancel(visit->payment);
            ++today_[visit->cashReg].cancellations;
            GiveBack(visit->payment, visit->cashReg);
        }
    }
    void Refund()
    {
        const Visit *const visit = AnyVisit(&Visit::isPaid);
        if (!visit)
            return;
        const int cashReg = AnyOpenRegister();
        TThisEcSession session;
        SelectCashRegister(session, cashReg);
        const Answers asked;
        Expect({[&](QWidget &dialog) {
            Trigger(dialog, "ButtonNoPrintOut");
            ListOf(&dialog)->SelectFirstRow();
            Trigger(dialog, "ButtonNoPrintOut");
        }});
        if (!RefundPayment(visit->payment, pkCash, visit->patient, session, nullptr) || asked.texts != QStringList{"Select refund type"})
            QTest::qFail("It was not refunded as it ought to be", __FILE__, __LINE__);
        const PatientID patient = visit->patient;
        std::vector<Visit> visits;
        for (const Visit &line : visits_)
            if (line.payment == visit->payment)
                visits.push_back(line);
        today_[cashReg].refunded += GiveBack(visit->payment, cashReg);
        if (Any(2))             // only the way of payment was wrong: the patient was there
            Pay(patient, visits);
    }
    Amount GiveBack(int payment, int cashReg)
    {
        Amount fees;
        for (Visit &visit : visits_)
            if (visit.payment == payment) {
                visit.isPaid = false;
                visit.isClaimed = false;
                fees += visit.fee;
            }
        today_[cashReg].cash -= fees;
        return fees;
    }

    void TreatDanishPatient()
    {
        const auto dk = CoEDkClient::CreateRemote("localhost");
        Recordset lines = dk->NewPatientArticles(anna_);
        AddRow(lines, {{"ArticleNr", 2101}, {"Quantity", 1}, {"Reimbursement", 120}, {"Responsible", 100012}});
        const Recordset bill = With(dk->NewBill(anna_), {{"PatientID", 4711}, {"AgreementID", 1}, {"Responsible", 100012},
                                                       {"BillDate", QVariant::fromValue(Today())}});
        danishVisits_.push_back({.bill = dk->SaveBill(anna_, bill, lines), .day = Today()});
    }
    void CompleteDanishBills()
    {
        const auto dk = CoEDkClient::CreateRemote("localhost");
        for (DanishVisit &visit : danishVisits_)
            if (visit.closed.IsEmpty() && !Any(3)) {
                visit.closed = visit.day;
                dk->SaveBill(anna_, With(dk->GetBill(anna_, visit.bill), {{"Closed", QVariant::fromValue(visit.closed)}}), {});
            }
    }

    // The standard report of a session.
    QString Closing(int cashReg, int session)
    {
        EconomyFrame *const report = Show("SessionReport", {{"EcModuleID", "2"}, {"EcCashRegID", QString::number(cashReg)}, {"EcCashRegName", "Avtalskassa"},
                                                            {"SessionID", QString::number(session)}});
        Expect({OK});
        Trigger(*report, "ButtonStandardReport");
        report->CloseFrame();
        return printer.words;
    }
    static Amount Printed(const QString &paper, const QString &figure)
    {
        const QString number = QRegularExpression(QRegularExpression::escape(figure) + "[^\\d-]*(-?\\d[\\d ]*,\\d\\d)").match(paper).captured(1);
        return ReadAmount(QString(number).remove(' ')).value_or(Amount(-1));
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
        basis_->CloseFrame();
        return Printed(printer.words, "Claim total");
    }

    // Number, fee and VAT of the cash payments
    QString Income(DateTime day)
    {
        const Answers told;
        const QPointer report = Show("CustReports", {{"EcModuleID", "2"}});
        for (const char *const name : {"DateFrom", "DateTo"})
            report->findChild<TZVDropDownMonthCalendar *>(name)->SetDate(day);
        report->findChild<TZVTreeList *>("cxGridReports")->SelectFirstRow();
        printer.words.clear();
        Trigger(*report, "ButtonRunReport");
        Front<EconomyFrame>()->CloseFrame();
        if (report)
            report->CloseFrame();
        return told.texts.isEmpty() ? printer.words.section("Kontant ", 1).section(" Kort", 0, 0) : "0 0 0";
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

    const Amount begunWith = Amount(30000 + 25000), limit = Amount(3000);      // of an agreement, until it pays less for a visit
    std::mt19937 random_;
    int agreement_ = 1;                 // the newest one
    bool calculatesFee_ = false;
    std::map<int, Cashier> cashiers_;
    struct Session {
        Amount cash, refunded;
        int cancellations = 0;
    };
    std::map<int, Session> today_;      // by register, of those that are open
    Amount balance_, summedBalance_;    // in all boxes: now, and when they were last summed up
    struct SignedClosing {
        int cashReg, session;
        QString paper;
    };
    std::vector<SignedClosing> closings_;
    std::vector<std::pair<DateTime, QString>> incomes_;
    std::vector<Visit> visits_{{.claim = 1, .payment = 5, .patient = PatientID(516), .reimbursement = Amount(800)},
                               {.claim = 2, .payment = 6, .patient = PatientID(515), .reimbursement = Amount(500)}};
    QPointer<EconomyFrame> basis_;
    const Ticket anna_ = desk.clinic.Login("anna", 3);
    std::vector<DanishVisit> danishVisits_{{.bill = 1, .day = QDate(2024, 6, 3), .closed = QDate(2024, 6, 3)},
                                           {.bill = 2, .day = QDate(2024, 6, 5), .closed = QDate(2024, 6, 5)},
                                           {.bill = 3, .day = QDate(2024, 6, 6), .closed = QDate(2024, 6, 6)}};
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
            QCOMPARE(days.PrintIncome(), "");
            QCOMPARE(days.ListClaims(), "");
            QCOMPARE(day % 2 ? days.Sum() + days.ClaimDanishBills() : "", "");
        }
        QCOMPARE(days.PrintClosingsAgain(), "");
    }
};

TEST_CLASS(TestRandomDays)
#include "randomdays.moc"
