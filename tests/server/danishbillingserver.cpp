#include "core/base/moduleid.h"
#include "core/facade/communication.h"
#include "core/facade/economy/edkclient.h"
#include "tests/support/clinic/operations.h"
#include "tests/support/clinic/rows.h"
#include "tests/support/clinic/twoworkstations.h"
#include "tests/support/messagefolders.h"
#include "tests/support/run/run.h"

namespace {
constexpr PatientID per(4711), maria(515);
constexpr AddressID region(2601);
constexpr UserDataID annasData(100012);
constexpr IEDkClient::BillStatusFilter everyBill{1, 1, 1, 1, 1};
const DateTime monday(QDate(2024, 6, 3)), sunday(QDate(2024, 6, 9));

std::shared_ptr<IEDkClient> Dk() { return CoEDkClient::CreateRemote("localhost"); }

QString Column(Recordset rows, const char *field)
{
    QStringList texts;
    for (; !rows.Eof(); rows.Next())
        texts << rows.Text(field);
    return texts.join('|');
}

Recordset Deleted(Recordset rows)
{
    DeleteAllRecords(rows);
    return rows;
}

int Invoice(const Ticket &ticket, PatientID patient, const QList<int> &bills)
{
    Recordset listed = Dk()->NewInvoiceBills(ticket);
    for (const int bill : bills) {
        listed.Append();
        listed.Set("EDkBillID", bill);
        listed.Post();
    }
    return Dk()->SaveInvoice(ticket, With(Dk()->NewInvoice(ticket), {{"AgreementID", 1}, {"PatientID", patient.value}, {"Responsible", annasData.value},
                                                                     {"InvoiceDate", QVariant::fromValue(Today())}}), listed);
}

int Send(const Ticket &ticket, const QString &type, const QList<int> &bills, PatientID patient = {}, DateTime lastSent = {})
{
    QString body;
    for (const int bill : bills)
        body += QString("<Bill><BillNo>%1</BillNo></Bill>").arg(bill);
    return Dk()->SendMessage(ticket, QString("<ZRKMessage><Body><%1>%2</%1></Body></ZRKMessage>").arg(type, body), region, UnitID(3), patient, annasData, 0,
                             lastSent);
}

int Claim(const Ticket &ticket, const QList<int> &bills) { return Send(ticket, "ZRKEconomyDkCollectiveBill", bills); }

Operations All()
{
    using E = IEDkClient;
    Operations all;
    all.Add<E>(miEconomyDk, &E::GetBill, &E::NewBill, &E::ReserveBill, &E::SaveBill, &E::GetBillList, &E::GetPatientArticles, &E::NewPatientArticles, &E::CheckPatientDate,
               &E::GetArticle, &E::GetArticleCode, &E::NewArticles, &E::NewArticleCodes, &E::SaveArticles, &E::SaveArticleCodes, &E::SearchArticles,
               &E::FindArticlesByCode, &E::FindArticlesByNr, &E::FindArticlesByText, &E::GetArticleGroups, &E::GetArticleCategoryCount,
               &E::GetInconvenienceCodes, &E::GetSpecialities, &E::GetAgreementSpecialities, &E::GetAgreements, &E::GetUserAgreements,
               &E::GetAgreementUsers, &E::GetAgreementCodeSystems, &E::GetInvoice, &E::NewInvoice, &E::NewInvoiceBills, &E::SaveInvoice,
               &E::GetInvoiceList, &E::GetInvoiceListByBillNr, &E::GetInvoiceListByInvoiceNr, &E::GetInvoicesData, &E::CreateInvoiceBatch,
               &E::CreateCollectiveBill, &E::GetCollectiveBill, &E::GetCollectiveBills, &E::GetCollectiveBillData, &E::SendMessage, &E::GetReferral,
               &E::NewReferral, &E::SaveReferral, &E::GetReferralList, &E::GetReferralTypes, &E::GetPatientData, &E::SavePatientData,
               &E::GetPatientGroups, &E::GetHealthInsuranceGroups, &E::GetAddressPersons, &E::GetValidationDll);
    return all;
}
}

class TestDanishBillingServer : public QObject {
    Q_OBJECT

private slots:
    void rights() { QCOMPARE(UnguardedOperations(All), ""); }

    void anotherUnitSeesAndChangesNothing()
    {
        SampleClinic clinic;
        const Ticket anna = clinic.Open(), south = clinic.Open(13, 4);
        for (const Recordset &rows :
             {Dk()->GetBill(south, 1), Dk()->GetBillList(south, 1, per, {}, Now(), everyBill), Dk()->GetPatientArticles(south, 1), Dk()->GetAgreements(south),
              Dk()->GetUserAgreements(south, UserID(13)), Dk()->GetInvoice(south, 1), Dk()->GetInvoiceList(south, 1, {}, {}, 0, {}, Now(), {1, 1, 1}),
              Dk()->GetInvoiceListByBillNr(south, 1, "6"), Dk()->GetInvoicesData(south, "(1)")[0], Dk()->GetInvoicesData(south, "(1)")[1],
              Dk()->GetCollectiveBills(south, 1, {}, Now()), Dk()->GetCollectiveBillData(south, 1)[0], Dk()->GetCollectiveBillData(south, 1)[1],
              Dk()->GetReferral(south, 1), Dk()->GetReferralList(south, per, 1, {}, Now())})
            QCOMPARE(rows.RecordCount(), 0);
        QCOMPARE(ErrorOf([&] { Dk()->SaveBill(south, Deleted(Dk()->GetBill(anna, 4)), {}); }), erNoRecordAffected);
        QCOMPARE(ErrorOf([&] { Dk()->SaveBill(south, Dk()->GetBill(anna, 4), Deleted(Dk()->GetPatientArticles(anna, 4))); }), erNoRecordAffected);
        QCOMPARE(ErrorOf([&] { Dk()->SaveReferral(south, With(Dk()->GetReferral(anna, 1), {{"Summary", "x"}})); }), erNoAccessToUnit);
        QCOMPARE(ErrorOf([&] { Dk()->CreateInvoiceBatch(south, Today(), monday, sunday, 1, annasData); }), erNoAccessToUnit);
        QCOMPARE(ErrorOf([&] { Dk()->CreateCollectiveBill(south, monday, sunday, 1); }), erNoAccessToUnit);
        QCOMPARE(ErrorOf([&] { Invoice(south, per, {4}); }), erNoAccessToUnit);
    }

    void billsAreListedByState()
    {
        SampleClinic clinic;
        const Ticket anna = clinic.Open();
        const int empty = Dk()->SaveBill(anna, With(Dk()->NewBill(anna), {{"PatientID", per.value}, {"AgreementID", 1}, {"Responsible", annasData.value},
                                                                          {"BillDate", QVariant::fromValue(Today())}, {"EDkCollectiveBillID", 1}}), {});
        const auto listed = [&](IEDkClient::BillStatusFilter wanted) { return Column(Dk()->GetBillList(anna, 1, {}, {}, Now(), wanted), "EDkBillID"); };
        QCOMPARE(listed({1, 0, 0, 0, 0}), "4|5");
        QCOMPARE(listed({0, 1, 0, 0, 0}), "1|2|3|4|5");
        QCOMPARE(listed({0, 0, 1, 0, 0}), "1|2|3");
        QCOMPARE(listed({0, 0, 0, 1, 1}), "6");
        QCOMPARE(listed({}), "");
        QCOMPARE(listed(everyBill), "6|1|2|3|4|5|" + QString::number(empty));
        QCOMPARE(Column(Dk()->GetBillList(anna, 0, per, {}, Now(), everyBill), "PatientCardStatus"), "0||||");         // registered, unknown
        // A period narrows only what is done with.
        QCOMPARE(Column(Dk()->GetBillList(anna, 1, {}, Now().AddDays(-1), Now(), everyBill), "EDkBillID"), "1|2|3|4|5|" + QString::number(empty));

        // A reimbursement of 0 is claimed, none is not; an alternative fee alone is invoiced.
        Dk()->SaveBill(anna, Dk()->GetBill(anna, 4), With(Dk()->GetPatientArticles(anna, 4), {{"Reimbursement", 0}, {"PatientFee", 0}}));
        Recordset line = With(Dk()->GetPatientArticles(anna, 5), {{"PatientFee", 0}, {"AlternativeFee", 50}});
        line.Clear("Reimbursement");
        line.Post();
        Dk()->SaveBill(anna, Dk()->GetBill(anna, 5), line);
        QCOMPARE(listed({1, 0, 0, 0, 0}), "4");
        QCOMPARE(listed({0, 1, 0, 0, 0}), "1|2|3|5");
    }

    void whoIsRegisteredTwiceHasTheBillsAndInvoicesOfBoth()
    {
        SampleClinic clinic;
        const Ticket anna = clinic.Open();
        Invoice(anna, maria, {3});
        const auto listed = [&](PatientID patient) {
            return Column(Dk()->GetBillList(anna, 1, patient, {}, Now(), everyBill), "EDkBillID") + ' '
                 + Column(Dk()->GetInvoiceList(anna, 1, patient, {}, 0, {}, Now(), {1, 1, 1}), "InvoiceNr");
        };
        QCOMPARE(listed(per) + '/' + listed(maria), "1|2|4|5 /3 2");
        clinic.Run("UPDATE Patient SET MasterPatientID = ? WHERE PatientID = ?", {per, maria});
        QCOMPARE(listed(per) + '/' + listed(maria), "1|2|3|4|5 2/1|2|3|4|5 2");
    }

    void claimsAndInvoicesNameWhoHeIsKnownToBe()
    {
        SampleClinic clinic;
        const Ticket anna = clinic.Open();
        clinic.Run("UPDATE Patient SET MasterPatientID = ? WHERE PatientID = ?", {per, maria});
        const int invoice = Invoice(anna, maria, {3});
        QCOMPARE(Column(Dk()->GetInvoicesData(anna, QString("(%1)").arg(invoice))[0], "CodeNumber"), "20130512T011");
        const Recordset claimed = Dk()->GetCollectiveBillData(anna, Dk()->CreateCollectiveBill(anna, monday, sunday, 1))[0];
        QCOMPARE(Column(claimed, "Name") + ' ' + Column(claimed, "PatientID"), "Holm, Per|Holm, Per|Holm, Per 4711|4711|515");
        QCOMPARE(Column(claimed, "HealthInsuranceGroup"), "1|1|");          // as its own registration has it
        const int message = Send(anna, "ZRKEconomyDkInvoice", {3}, maria);
        clinic.Run("UPDATE Patient SET MasterPatientID = NULL WHERE PatientID = ?", {maria});
        const QString sent = CoCommunication::CreateRemote("localhost")->GetOutMessage(anna, message)[0].Text("Msg");
        QVERIFY2(sent.contains("20130512T011") && !sent.contains("Nilsson"), qPrintable(sent));
    }

    void whatIsInvoicedOrClaimedStays()
    {
        SampleClinic clinic;
        const Ticket anna = clinic.Open();
        const auto change = [&](int bill, const QVariantMap &fields) { return ErrorOf([&] { Dk()->SaveBill(anna, With(Dk()->GetBill(anna, bill), fields), {}); }); };
        const Recordset invoice = Dk()->GetInvoice(anna, Invoice(anna, per, {4}));
        QCOMPARE(invoice.Text("InvoiceNr") + '/' + invoice.Text("Respite"), "2/30");
        QCOMPARE(ErrorOf([&] { Invoice(anna, per, {5, 4}); }), erNoRecordAffected);
        QCOMPARE(ErrorOf([&] { Invoice(anna, per, {5, 3}); }), erMultiplePatients);
        QCOMPARE(ErrorOf([&] { Dk()->SaveBill(anna, Dk()->GetBill(anna, 4), With(Dk()->GetPatientArticles(anna, 4), {{"Quantity", 2}})); }),
                 erNoRecordAffected);
        QCOMPARE(ErrorOf([&] { Dk()->SaveBill(anna, Deleted(Dk()->GetBillList(anna, 1, per, {}, Now(), everyBill)), {}); }), erNoRecordAffected);
        QCOMPARE(change(4, {{"AgreementID", 2}}), erNoRecordAffected);
        QCOMPARE(change(6, {{"Closed", QVariant::fromValue(Today())}}), erNoRecordAffected);
        QCOMPARE(change(5, {{"PatientID", maria.value}}), erPatientChanged);
        QCOMPARE(change(3, {{"ReferralID", 1}}), erPatientChanged);
        QCOMPARE(change(4, {{"Closed", QVariant::fromValue(Today())}, {"ClosedBy", 12}, {"PatientCardStatus", 3}}), -1);
        QCOMPARE(change(6, {{"EDkCollectiveBillID", 0}}), -1);
        QCOMPARE(Dk()->GetBill(anna, 6).Int("EDkCollectiveBillID"), 1);
        Dk()->SaveInvoice(anna, With(invoice, {{"InvoiceNr", 1}, {"PatientID", maria.value}, {"AddressID", region.value}}), {});
        QCOMPARE(Column(Dk()->GetInvoiceList(anna, 1, per, region, 0, {}, Now(), {1, 0, 0}), "InvoiceNr"), "2");
        QCOMPARE(clinic.Value("SELECT COUNT(*) FROM EDkPatientArticle").toInt(), 6);

        QCOMPARE(ErrorOf([&] { Dk()->SaveReferral(anna, Deleted(Dk()->GetReferral(anna, 1))); }), erReferralHasBills);
        QCOMPARE(Column(Dk()->GetArticleCategoryCount(anna, 1, 4), "ArticleCount"), "1");
        QCOMPARE(Column(Dk()->GetArticleCategoryCount(anna, 1, 5), "ArticleCount"), "");
        Dk()->SaveReferral(anna, With(Dk()->GetReferral(anna, 1), {{"ReferralDate", QVariant::fromValue(monday)}, {"ReferralTypeID", 2},
                                                                   {"AgreementNr", "080999"}}));
        const Recordset referred = Dk()->GetBill(anna, 5);
        QCOMPARE(referred.Text("ReferralType") + ' ' + referred.Text("ReferralAgreementNr"), "9 080999");
        QCOMPARE(referred.Date("ReferralDate"), monday);
        Dk()->SaveBill(anna, Deleted(Dk()->GetBill(anna, 5)), {});
        Dk()->SaveReferral(anna, Deleted(Dk()->GetReferralList(anna, per, 1, {}, Now())));
        QVERIFY(Dk()->GetReferral(anna, 1).IsEmpty());
    }

    void linesThatAColleagueHasReplacedAreGone()
    {
        SampleClinic clinic;
        const Ticket anna = clinic.Open();
        const Recordset first = Deleted(Dk()->GetPatientArticles(anna, 4)), second = Deleted(Dk()->GetPatientArticles(anna, 4));
        Dk()->SaveBill(anna, Dk()->GetBill(anna, 4), first);
        QCOMPARE(ErrorOf([&] { Dk()->SaveBill(anna, Dk()->GetBill(anna, 4), second); }), erNoRecordAffected);
    }

    void aBatchHasAnInvoiceForEachPatient()
    {
        SampleClinic clinic;
        const Ticket anna = clinic.Open();
        const Recordset made = Dk()->CreateInvoiceBatch(anna, Today(), monday, monday.AddDays(3), 1, annasData);       // the last day counts whole
        QCOMPARE(Column(made, "Name") + ' ' + Column(made, "InvoiceNr"), "Holm, Per|Nilsson, Maria 2|3");
        QCOMPARE(Column(Dk()->GetInvoicesData(anna, '(' + Column(made, "EDkInvoiceID").replace('|', ',') + ')')[1], "EDkBillID"), "1|2|3");
        QVERIFY(Dk()->CreateInvoiceBatch(anna, Today(), monday, sunday, 1, annasData).IsEmpty());
        for (const char *const hostile : {"(1) OR 1=1", "(1,x)", "1", "(1,)", "("})
            QCOMPARE(ErrorOf([&] { Dk()->GetInvoicesData(anna, hostile); }), erNotEnoughParameters);

        Dk()->SavePatientData(anna, With(Dk()->GetPatientData(anna, maria), {{"PatientID", maria.value}, {"HealthInsuranceGroup", "2"}}));
        const auto listed = [&](int group2, IEDkClient::InvoiceStatusFilter wanted) {
            return Column(Dk()->GetInvoiceList(anna, 1, {}, {}, group2, {}, Now(), wanted), "InvoiceNr");
        };
        QCOMPARE(listed(1, {1, 1, 1}), "3");
        QCOMPARE(listed(-1, {1, 1, 1}), "1|2");
        QCOMPARE(listed(0, {0, 1, 0}), "1");
        QCOMPARE(Column(Dk()->GetInvoiceListByBillNr(anna, 1, "2"), "InvoiceNr"), "2");
        QCOMPARE(Column(Dk()->GetInvoiceListByInvoiceNr(anna, 1, "3"), "Name"), "Nilsson, Maria");

        const Ticket siv = clinic.Login("siv");         // sends Anna's
        QCOMPARE(ErrorOf([&] { Send(siv, "ZRKEconomyDkInvoice", {3}, per); }), erOtherPatientInMessage);
        QCOMPARE(ErrorOf([&] { Send(siv, "ZRKEconomyDkInvoice", {4}, per); }), erNoRecordAffected);
        QVERIFY(Send(siv, "ZRKEconomyDkInvoice", {3}, maria) > 0);
        clinic.Run("INSERT INTO AddressMessageType (AddressID, MsgType) VALUES (2601, 'ZRKDocument')");
        QCOMPARE(ErrorOf([&] { Send(siv, "ZRKDocument", {3}, maria); }), erMessageTypeNotFound);
        const Recordset codes = Dk()->GetAgreementCodeSystems(anna, region, region);
        QCOMPARE(codes.Text("OrganizationTypeCodeSys") + ' ' + codes.Text("OrganizationNrCodeSys"), "Region 26010001");
    }

    void aClaimIsSentOnce()
    {
        SampleClinic clinic;
        const Ticket anna = clinic.Open();
        // The day of completion decides, not that of the visit.
        Dk()->SaveBill(anna, With(Dk()->GetBill(anna, 2), {{"Closed", QVariant::fromValue(sunday.AddDays(1))}}), {});
        const int claim = Dk()->CreateCollectiveBill(anna, monday, sunday, 1);
        const auto [bills, lines, counts] = Dk()->GetCollectiveBillData(anna, claim);
        QCOMPARE(Column(bills, "HealthInsuranceGroup") + ' ' + Column(lines, "EDkBillID") + ' ' + Column(counts, "ArticleCount"), "1| 1|3 1|1");
        for (const QList<int> &others : QList<QList<int>>{{}, {1}, {1, 2, 3}, {1, 3, 3}, {6}})
            QCOMPARE(ErrorOf([&] { Claim(anna, others); }), erNoRecordAffected);
        const int message = Claim(anna, {3, 1});
        QCOMPARE(Dk()->GetCollectiveBill(anna, claim).Int("MsgOutID"), message);
        QCOMPARE(ErrorOf([&] { Claim(anna, {1, 3}); }), erNoRecordAffected);
        QVERIFY(Dk()->GetCollectiveBillData(anna, Dk()->CreateCollectiveBill(anna, monday, sunday, 1))[0].IsEmpty());
        QCOMPARE(Dk()->GetCollectiveBills(anna, 1, {}, Now()).RecordCount(), 3);
    }

    // Bill 6 was loaded with the collective bill of a former program, of which no message tells. So the first claim of the agreement is made here.
    void aClaimTakesAllThatIsLeftAndNothingOfAFormerProgram_data()
    {
        QTest::addColumn<QStringList>("ends");
        QTest::addColumn<QStringList>("claims");        // of one week after the other
        QTest::newRow("sent") << QStringList{"", "", ""} << QStringList{"1|2|3", "4|5", ""};
        QTest::newRow("called back") << QStringList{"called back", "", ""} << QStringList{"1|2|3", "1|2|3|4|5", ""};
        QTest::newRow("refused twice") << QStringList{"refused", "refused", ""} << QStringList{"1|2|3", "1|2|3|4|5", "1|2|3|4|5"};
    }
    void aClaimTakesAllThatIsLeftAndNothingOfAFormerProgram()
    {
        QFETCH(QStringList, ends);
        QFETCH(QStringList, claims);
        SampleClinic clinic;
        const MessageFolders network(clinic);
        clinic.Run("UPDATE EDkCollectiveBill SET MsgOutID = NULL");
        const Ticket anna = clinic.Open();
        const auto outbox = CoCommunication::CreateRemote("localhost");
        const auto complete = [&](int bill, DateTime day) { Dk()->SaveBill(anna, With(Dk()->GetBill(anna, bill), {{"Closed", QVariant::fromValue(day)}}), {}); };
        // The wrong week was chosen, and had no bills.
        const int empty = Dk()->CreateCollectiveBill(anna, monday.AddDays(-28), sunday.AddDays(-28), 1);
        for (int week = 0; week < 3; ++week) {
            const int claim = Dk()->CreateCollectiveBill(anna, monday.AddDays(7 * week), sunday.AddDays(7 * week), 1);
            const QString bills = Column(Dk()->GetCollectiveBillData(anna, claim)[0], "EDkBillID");
            QCOMPARE(bills, claims[week]);
            if (!week) {
                complete(4, monday);                    // late
                complete(5, monday.AddDays(7));
            }
            if (bills.isEmpty())
                continue;
            QList<int> numbers;
            for (const QString &bill : bills.split('|'))
                numbers << bill.toInt();
            const int message = Claim(anna, numbers);
            if (ends[week] == "called back") {
                outbox->CancelOutMessage(anna, message);
            } else if (ends[week] == "refused") {
                const auto sent = GetZRKMessage(LoadXMLText(outbox->GetOutMessage(anna, message)[0].Text("Msg"))).Envelope();
                network.Deliver(MessageFolders::Message("ZRKReceipt", QString("<Error>true</Error><OrgMessageID>%1</OrgMessageID>").arg(sent.Message().ID()), {},
                                                        sent.ToSystem().ID()));
                outbox->GetInboxSummary(anna);
            }
        }
        QVERIFY(Dk()->GetCollectiveBill(anna, empty).IsEmpty());
        QCOMPARE(Column(Dk()->GetCollectiveBillData(anna, 1)[0], "EDkBillID"), "6");
    }

    void aClaimThatWasCanceledOrRefusedIsMadeAnew()
    {
        SampleClinic clinic;
        const MessageFolders network(clinic);
        const Ticket anna = clinic.Open();
        const auto outbox = CoCommunication::CreateRemote("localhost");
        const auto claimed = [&] { return Column(Dk()->GetBillList(anna, 1, {}, {}, Now(), {0, 0, 0, 0, 1}), "EDkBillID"); };
        const auto claim = [&] {
            Dk()->CreateCollectiveBill(anna, monday, sunday, 1);
            return Claim(anna, {1, 2, 3});
        };
        Dk()->SaveBill(anna, With(Dk()->GetBill(anna, 1), {{"ReferralID", 1}, {"ReferralAgreementNr", "080111"}}), {});
        const int canceled = claim();
        QCOMPARE(claimed(), "6|1|2|3");
        Dk()->SaveReferral(anna, With(Dk()->GetReferral(anna, 1), {{"AgreementNr", "080999"}}));
        QCOMPARE(Dk()->GetBill(anna, 1).Text("ReferralAgreementNr"), "080111");                 // what the region has got
        outbox->CancelOutMessage(anna, canceled);
        QCOMPARE(claimed(), "6");
        QCOMPARE(Dk()->GetBill(anna, 1).Text("ReferralAgreementNr"), "080999");
        QVERIFY_THROWS_EXCEPTION(Error, outbox->RestoreOutMessage(anna, canceled));
        Dk()->SaveBill(anna, Dk()->GetBill(anna, 3), With(Dk()->GetPatientArticles(anna, 3), {{"Quantity", 2}}));

        const auto sent = GetZRKMessage(LoadXMLText(outbox->GetOutMessage(anna, claim())[0].Text("Msg"))).Envelope();
        for (const bool refused : {false, true}) {
            QCOMPARE(claimed(), "6|1|2|3");
            network.Deliver(MessageFolders::Message("ZRKReceipt", QString("<Error>%1</Error><OrgMessageID>%2</OrgMessageID>").arg(refused ? "true" : "false", sent.Message().ID()),
                                                    {}, sent.ToSystem().ID()));
            outbox->GetInboxSummary(anna);
        }
        QCOMPARE(claimed(), "6");
    }

    void anInvoiceThatNeverArrivedIsStillToBeSent()
    {
        SampleClinic clinic;
        const MessageFolders network(clinic);
        const Ticket anna = clinic.Open();
        const auto outbox = CoCommunication::CreateRemote("localhost");
        Invoice(anna, per, {1});
        const int invoice = Invoice(anna, maria, {3});
        const auto send = [&](int bill, PatientID patient) { return Send(anna, "ZRKEconomyDkInvoice", {bill}, patient); };
        const auto toBeHandled = [&] { return Column(Dk()->GetInvoiceList(anna, 1, {}, {}, 0, {}, Now(), {1, 0, 0}), "EDkInvoiceID"); };
        send(1, per);
        const int message = send(3, maria);
        QCOMPARE(toBeHandled(), "");
        outbox->CancelOutMessage(anna, message);
        QCOMPARE(toBeHandled(), QString::number(invoice));
        outbox->RestoreOutMessage(anna, message);
        QCOMPARE(toBeHandled(), "");

        const auto sent = GetZRKMessage(LoadXMLText(outbox->GetOutMessage(anna, message)[0].Text("Msg"))).Envelope();
        network.Deliver(MessageFolders::Message("ZRKReceipt",
                                                QString("<Error>true</Error><OrgMessageID>%1</OrgMessageID>").arg(sent.Message().ID()), {},
                                                sent.ToSystem().ID()));
        outbox->GetInboxSummary(anna);
        QCOMPARE(toBeHandled(), QString::number(invoice));

        // Who has sent it anew does not send it twice.
        const int canceled = send(3, maria);
        outbox->CancelOutMessage(anna, canceled);
        send(3, maria);
        QVERIFY_THROWS_EXCEPTION(Error, outbox->RestoreOutMessage(anna, canceled));
        QCOMPARE(clinic.Value("SELECT Canceled FROM MessageOut WHERE MsgOutID = ?", {canceled}).toInt(), 1);
    }

    // The payer would get it twice: a colleague has it open, too, or the answer to its first sending was lost.
    void anInvoiceIsSentAnewOnlyByWhoKnowsThatItWasSent()
    {
        SampleClinic clinic;
        const MessageFolders network(clinic);
        const Ticket anna = clinic.Open();
        const int invoice = Invoice(anna, maria, {3});
        const auto seen = [&] { return Dk()->GetInvoice(anna, invoice).Date("SentDate"); };
        const auto send = [&](DateTime lastSent) { return Send(anna, "ZRKEconomyDkInvoice", {3}, maria, lastSent); };
        const int message = send(seen());
        QVERIFY_THROWS_EXCEPTION(FacadeError, send({}));
        SetNow(Now().AddMinutes(1));
        const DateTime first = seen();
        send(first);
        QVERIFY_THROWS_EXCEPTION(FacadeError, send(first));
        QCOMPARE(clinic.Value("SELECT COUNT(*) FROM MessageOut WHERE MsgType = 'ZRKEconomyDkInvoice'").toInt(), 2);
        QVERIFY(Dk()->GetInvoice(anna, invoice).Int("MsgOutID") > message);
    }

    void articles()
    {
        SampleClinic clinic;
        const Ticket anna = clinic.Open(), nils = clinic.Login("nils");
        const QVariantMap key{{"ArticleNr", 4500}, {"InconvenienceCode", "000"}, {"SpecialityType", "SPC"}, {"SpecialityNr", "58"}};
        const auto article = [&](const char *local) { return With(With(Dk()->NewArticles(anna), key), {{"Local", local}}); };
        const auto code = [&](const char *text) { return With(With(Dk()->NewArticleCodes(anna), key), {{"ArticleCode", text}, {"ArticleText", "Ørelæge"}}); };
        QCOMPARE(ErrorOf([&] { Dk()->SaveArticles(anna, article("N")); }), erAdminRightsRequired);
        Dk()->SaveArticles(anna, article("J"));
        QCOMPARE(ErrorOf([&] { Dk()->SaveArticles(anna, article("J")); }), erArticleExists);
        Dk()->SaveArticleCodes(anna, code("A\\B"));
        QCOMPARE(ErrorOf([&] { Dk()->SaveArticleCodes(anna, code("MERE")); }), erAdminRightsRequired);
        Dk()->SaveArticleCodes(nils, code("MERE"));

        const auto found = [&](auto find, const char *pattern) {
            const auto [articles, codes] = (*Dk().*find)(anna, pattern, "000", "58", "SPC");
            return Column(articles, "ArticleNr") + ' ' + Column(codes, "ArticleCode");
        };
        QCOMPARE(found(&IEDkClient::FindArticlesByNr, "21"), " ");
        QCOMPARE(found(&IEDkClient::FindArticlesByNr, "2_01"), "2101|2301|2501 KON|TLF|BLOD");
        QCOMPARE(found(&IEDkClient::FindArticlesByNr, "02101"), "2101 KON");
        QCOMPARE(found(&IEDkClient::FindArticlesByCode, "a\\b"), "4500 A\\B");
        QCOMPARE(found(&IEDkClient::FindArticlesByText, "øRE%"), "4500 A\\B|MERE");
        QCOMPARE(Column(Dk()->SearchArticles(anna, "SPC", "58", "kon%"), "ArticleNr"), "2101|2102");
        QCOMPARE(Column(Dk()->GetSpecialities(anna, -1), "SpecialityNr") + ' ' + Column(Dk()->GetSpecialities(anna, 0), "SpecialityNr"), "58|60 58|60|80");

        const auto stored = [&] { return Dk()->GetArticle(anna, 4500, "000", "58", "SPC"); };
        QCOMPARE(ErrorOf([&] { Dk()->SaveArticles(anna, With(stored(), {{"PatientFee", 1}})); }), erAdminRightsRequired);
        QCOMPARE(ErrorOf([&] { Dk()->SaveArticles(anna, Deleted(stored())); }), erAdminRightsRequired);
        Dk()->SaveArticles(nils, Deleted(stored()));
        QVERIFY(Dk()->GetArticleCode(anna, 4500, "000", "58", "SPC").IsEmpty());
    }

    // The colleague has begun and written, and commits only when this workstation waits for him.
    void twoWorkstationsInOneMoment()
    {
        if (qgetenv("ZRK_TEST_STORE") != "postgres")
            QSKIP("One file has one writer at a time");
        SampleClinic clinic;
        const Ticket anna = clinic.Open();
        const auto meanwhile = [&](const QStringList &statements, const std::function<void()> &work) {
            WhileAnotherWrites(clinic, anna, 0, [&](Call &call) {
                call.Alone("Billing");
                for (const QString &statement : statements)
                    call.store.Run(statement);
            }, work);
        };
        Recordset made;
        meanwhile({"UPDATE EDkAgreement SET LastInvoiceNr = 2 WHERE AgreementID = 1",
                   "INSERT INTO EDkInvoice (EDkInvoiceID, InvoiceNr, AgreementID, PatientID, Responsible) VALUES (2, 2, 1, 4711, 100012)",
                   "INSERT INTO EDkInvoiceBill (EDkBillID, EDkInvoiceID) VALUES (1, 2), (2, 2)"},
                  [&] { made = Dk()->CreateInvoiceBatch(anna, Today(), monday, sunday, 1, annasData); });
        QCOMPARE(Column(made, "Name") + ' ' + Column(made, "InvoiceNr"), "Nilsson, Maria 3");

        int claim = 0, refusal = -1;
        meanwhile({"UPDATE EDkBill SET EDkCollectiveBillID = 1 WHERE EDkBillID = 1"}, [&] { claim = Dk()->CreateCollectiveBill(anna, monday, sunday, 1); });
        QCOMPARE(Column(Dk()->GetCollectiveBillData(anna, claim)[0], "EDkBillID"), "2|3");
        meanwhile({"UPDATE EDkCollectiveBill SET MsgOutID = 2601 WHERE MsgOutID IS NULL"}, [&] { refusal = ErrorOf([&] { Claim(anna, {2, 3}); }); });
        QCOMPARE(refusal, erNoRecordAffected);
        QCOMPARE(clinic.Value("SELECT COUNT(*) FROM MessageOut WHERE MsgType = 'ZRKEconomyDkCollectiveBill'").toInt(), 1);
    }
};

TEST_CLASS(TestDanishBillingServer)
#include "danishbillingserver.moc"
