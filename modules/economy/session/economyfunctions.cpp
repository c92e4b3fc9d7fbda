#include "modules/economy/session/economyfunctions.h"
#include "controls/lists/treelist.h"
#include "core/base/clinicforms.h"
#include "core/base/msgdialogs.h"
#include "core/facade/address.h"
#include "core/facade/economy/ecadmin.h"
#include "core/facade/economy/ecclient.h"
#include "core/facade/errors.h"
#include "core/facade/frameset.h"
#include "core/session/ask.h"
#include "core/session/registrations.h"
#include "modules/economy/session/selecteditem.h"

namespace {
constexpr int changeEvents = 100;       // events above it count the change, those below it the takings

Amount SumEvents(Recordset events, bool (*counts)(int type))
{
    Amount sum;
    for (events.First(); !events.Eof(); events.Next())
        if (counts(events.Int("EventType")))
            sum += events.Get<Amount>("Amount");
    return sum;
}

EcArticleSums ReadSums(const Recordset &row)
{
    return {row.Get<Amount>("SubFee"), row.Get<Amount>("SubTax"), row.Int("TrArticleCount"), row.Int("TrMainCount")};
}
}

QString PaymentKindName(int kind)
{
    switch (kind) {
    case pkCash: return QObject::tr("Cash");
    case pkInvoice: return QObject::tr("Invoice");
    case pkCard: return QObject::tr("Card");
    case pkInvoiceBasis: return QObject::tr("Invoice basis");
    }
    return {};
}

QString SessionEventText(int eventType)
{
    const QMap<int, QString> texts{
        {1, QObject::tr("Opening cash register ")}, {2, QObject::tr("Balance from previous session")},
        {3, QObject::tr("Cash removal for deposit")}, {4, QObject::tr("Cash deficit")}, {5, QObject::tr("Cash surplus")},
        {6, QObject::tr("Close session")}, {7, QObject::tr("Cash register closed")}, {8, QObject::tr("Session log on for user")},
        {101, QObject::tr("Start up change")}, {102, QObject::tr("Log on change amount for")},
        {103, QObject::tr("Alter cash register change amount")}, {104, QObject::tr("Alter cash register change amount")},
        {105, QObject::tr("Alter personal change amount")}, {106, QObject::tr("Alter personal change amount")}};
    return texts.value(eventType);
}

Amount GetVatPart(Amount amount, double taxPercentage)
{
    return amount * (taxPercentage / (taxPercentage + 100));
}

Amount SumCashRegisterEvents(Recordset events)
{
    return SumEvents(std::move(events), [](int type) { return type < changeEvents; });
}

Amount SumChangeEvents(Recordset events)
{
    return SumEvents(std::move(events), [](int type) { return type > changeEvents; });
}

QString GetUserName(UserDataID user)
{
    return user ? FrameData()->GetUser(user).name : QString();
}

void CopyDataSetStructure(const Recordset &source, Recordset &dest)
{
    dest = Recordset(dest.Fields() + source.Fields());
}

QString ExtractTaggedText(const QString &text, const QString &opening, const QString &closing)
{
    const qsizetype start = text.indexOf(opening, 0, Qt::CaseInsensitive), end = text.indexOf(closing, 0, Qt::CaseInsensitive);
    if (opening.isEmpty() || closing.isEmpty() || start < 0 || end <= start + opening.size())
        return {};
    return text.first(end).sliced(start + opening.size());
}

int GetCurrentReimbursementLevel(const Recordset &agreement, Amount &accumulated)
{
    accumulated = agreement.Get<Amount>("AckReimbursement") + agreement.Get<Amount>("InitialReimbursement");
    if (const int level = agreement.Int("CurrentReimbLevel"); agreement.Bool("ManualLevelShift"))
        return level >= 1 && level <= 3 ? level : 1;
    const auto exceeds = [&](const char *field) {
        const Amount limit = agreement.Get<Amount>(field);
        return limit > Amount() && accumulated > limit;
    };
    return exceeds("ReimbursementLimit2") ? 3 : exceeds("ReimbursementLimit1") ? 2 : 1;
}

void TellTableEmpty(const QString &table, const QString &caption)
{
    MessageDlgCaption(caption.isEmpty() ? QObject::tr("Cash register") : caption,
                      QObject::tr("Configuration not completed. Table %1 is empty.").arg(table), mtError, mbOK, {}, mbOK);
}

Amount GetSessionFeeSum(int trSessionID, int mode, UserID user, const TNodeArticleArray &articles)
{
    return ReadSessionArticleSums(trSessionID, mode, user, articles).subFee;
}

EcArticleSums ReadSessionArticleSums(int trSessionID, int mode, UserID user, const TNodeArticleArray &articles)
{
    return trSessionID > 0 ? ReadSums(Ask(&IEcClient::GetSessionArticleSums, trSessionID, mode, user, articles)) : EcArticleSums();
}

EcArticleSums ReadPeriodArticleSums(const TNodeArticleArray &articles, DateTime from, DateTime to)
{
    return ReadSums(Ask(&IEcClient::GetPeriodArticleSums, from, to, 0, {}, articles));
}

void FillSessionTree(TZVTreeList *list, int trSummationID, int ecModuleID, int ecCashRegID, DateTime fromDate, bool unsummed, DateTime toDate,
                     int ecSummationTypeID)
{
    const UpdateLock lock(list);
    list->Clear();
    if (!list->GetColCount()) {
        list->AddColumn(QObject::tr("Session ID"), 60);
        list->AddColumn(QObject::tr("Start"), 132);
        list->AddColumn(QObject::tr("Stop"), 132);
        list->AddColumn(QObject::tr("Diff"), 80).SetAlignment(1);
        list->AddColumn(QObject::tr("Closed by"), 120).SetAutoWidth(true);
        list->AddColumn({}, 0).SetVisible(false);
        list->AddColumn({}, 0).SetVisible(false);
    }
    const bool waiting = unsummed && ecModuleID > 0;
    if (trSummationID < 1 && ecModuleID < 1)
        return;
    Recordset sessions = waiting             ? Ask(&IEcClient::GetUnsummedSessions, ecModuleID, ecSummationTypeID)
                         : trSummationID < 1 ? Ask(&IEcClient::GetSessionsFrom, ecModuleID, fromDate)
                                             : Ask(&IEcClient::GetSummationSessions, trSummationID);
    QHash<int, TZVTreeListRow *> registers;
    for (; !sessions.Eof(); sessions.Next()) {
        const int cashReg = sessions.Int("EcCashRegID");
        const DateTime stop = sessions.Date("Stop");
        if (stop.IsEmpty() || (!toDate.IsEmpty() && stop.Day() > toDate) || (waiting && ecCashRegID > 0 && cashReg != ecCashRegID))
            continue;
        TZVTreeListRow *&heading = registers[cashReg];
        if (!heading) {
            heading = list->AddRow(0, unsummed || cashReg == ecCashRegID, sessions.Text("EcCashRegName"));
            heading->SetRowKind(rkGroup);
            heading->GetCell(stcCashRegID)->SetText(QString::number(cashReg));
        }
        TZVTreeListRow *const row = heading->AddChild(sessions.Text("TrSessionID"));
        const auto closedBy = sessions.Get<UserID>("ClosedByID");
        row->GetCell(stcStart)->SetText(DateTimeToShortString(sessions.Date("Start")));
        row->GetCell(stcStop)->SetText(DateTimeToShortString(stop));
        row->GetCell(stcDiff)->SetText(MoneyText(sessions.Get<Amount>("Diff")));
        row->GetCell(stcClosedBy)->SetText(closedBy ? FrameData()->GetUserByUserID(closedBy).name : QString());
        row->GetCell(stcCashRegID)->SetText(QString::number(cashReg));
        row->GetCell(stcCashRegName)->SetText(sessions.Text("EcCashRegName"));
    }
}

Recordset TPayingParty::Rows() const
{
    Recordset rows(QList<FieldDef>{});
    for (const char *field : {"PartyType", "Name", "Address1", "Address2", "CareOf", "ZipCode", "City", "State", "Country"})
        rows.AddField({field, FieldType::String, field == QByteArray("ZipCode") ? 10 : 50});
    rows.AddRow({partyType, name, address1, address2, careOf, zipCode, city, state, country});
    rows.First();
    return rows;
}

Recordset ReadRelative(PatientID patient, int relative)
{
    Recordset rows = Ask(&IEcClient::GetPatientRelatives, patient);
    rows.SetOnFilterRecord([relative](const Recordset &row) { return row.Int("RelativeID") == relative; });
    rows.SetFiltered(true);
    return rows;
}

TPayingParty PayingPartyOf(const QString &partyType, const Recordset &row)
{
    return {partyType, row.Text("Name"), row.Text("Address1"), row.Text("Address2"), row.Text("ZipCode"), row.Text("City"), row.Text("State"),
            row.Text("Country"), row.HasField(u"CareOf") ? row.Text("CareOf") : QString()};
}

TPayingParty FillPayingParty(PatientID patient, AddressID address, int relative)
{
    if (address)
        return PayingPartyOf(QObject::tr("Company/Organisation"), Ask(&IAddress::GetAddress, address));
    TPayingParty payer = PayingPartyOf(QObject::tr("Patient"), Ask(&IFrameSet::GetPatient, MainRegistration(patient)));
    if (relative > 0) {
        const QString name = payer.name;
        payer = PayingPartyOf(QObject::tr("Relative"), ReadRelative(patient, relative));
        payer.careOf = payer.name + (payer.careOf.trimmed().isEmpty() ? QString() : ", " + QObject::tr("C/O") + ' ' + payer.careOf);
        payer.name = name;
    } else if (payer.country == FrameData()->GetUnit(FrameData()->unitID).country) {
        payer.country.clear();
    }
    return payer;
}

TEcItemTypeNameArr LoadItemTypes(int ecModuleID, Recordset &itemTypes)
{
    itemTypes = Ask(&IEcAdmin::GetItemTypes, ecModuleID);
    TEcItemTypeNameArr steps;
    for (Recordset rows = itemTypes; !rows.Eof(); rows.Next())
        if (rows.IsNull("Type") && rows.Bool("Active"))
            steps.append({rows.Int("EcItemTypeID"), rows.Text("Name")});
    if (steps.isEmpty())
        TellTableEmpty("ADOItemType", QObject::tr("Cash register: "));
    return steps;
}

Recordset GetPatientItemRegistrations(PatientID patient)
{
    Recordset all(QList<FieldDef>{{"EcModuleID", FieldType::Integer}, {"EcModuleName", FieldType::String, 50}, {"Data", FieldType::String, 50},
                                  {"ValidTo", FieldType::DateTime}, {"EcItemName", FieldType::String, 50}});
    for (Recordset modules = Ask(&IEcClient::GetEcModules); !modules.Eof(); modules.Next())
        for (Recordset rows = Ask(&IEcClient::GetPatientFeeCategories, patient, modules.Int("EcModuleID")); !rows.Eof(); rows.Next())
            all.AddRow({modules.Value("EcModuleID"), modules.Value("Name"), rows.Value("Data"), rows.Value("ValidTo"), rows.Value("EcItemName")});
    all.First();
    return all;
}

QString FormatItemFunctionValue(int funcID, const QString &funcValue)
{
    if (funcID == ifKilometres)
        return QObject::tr("%1 km").arg(funcValue.trimmed());
    if (funcID != ifFreePass)
        return {};
    // The number of the pass is typed, and may hold the marks itself: the last ones count.
    static const QRegularExpression form("^N:(.*)TY:(\\d*)(?:TM:(\\d*))?(?:TD: *(\\d{0,2}))?");
    const QRegularExpressionMatch parts = form.match(funcValue);
    const QDate end(parts.captured(2).toInt(), parts.captured(3).toInt(), parts.captured(4).toInt());
    return end.isValid() ? parts.captured(1) + ' ' + QObject::tr("To:") + ' ' + DateOnPaper(false, end) : parts.captured(1);
}

bool TellIfOvertaken(const QString &caption, const std::function<void()> &work)
{
    try {
        work();
        return true;
    } catch (const FacadeError &error) {
        const int number = error.Number();
        if (!(number >= erCashSessionOpen && number <= erPaymentUnchangeable) && !(number >= erClaimNotLastVersion && number <= erClaimPaymentCanceled))
            throw;
        MessageDlgCaption(caption, QObject::tr("Somebody else has changed this in the meantime.") + "\n\n" + error.Text(), mtInformation, mbOK, {}, mbOK);
        return false;
    }
}
