#include "core/facade/prescriptions/aidprov.h"
#include "core/facade/prescriptions/prescsv.h"
#include "core/session/ask.h"
#include "formats/messages/zrkmessage.h"
#include "modules/prescriptions/swedish/prescription_common.h"
#include "modules/prescriptions/swedish/prescription_send.h"
#include "modules/prescriptions/swedish/prescription_settings.h"
#include "modules/record/sending.h"

namespace {
struct Texts {
    Q_DECLARE_TR_FUNCTIONS(AidUtils)
};
using ZRKMessage::TXMLItem;

// The electronic prescription of one stored form or aid prescription.
class PrescriptionMessage {
public:
    PrescriptionMessage(const Recordset &head, const QString &comment, const Recordset &patient)
        : head_(head), language_(patient.Text("Language").trimmed())
    {
        const auto body = message_.Body().ZRKPrescriptionSv();
        const auto owner = head.Get<UserDataID>("OwnedBy");
        const auto unit = head.Get<UnitID>("UnitID");
        const Recordset codes = Ask(&IPrescSV::GetSendSettings, FrameData()->GetUser(owner).userID, unit);
        const auto settings = TZVPrescriptionSettings::Of(owner, unit);
        body.SetOurRef(head.Text("DataRowID"));
        body.SetOurRefVer(head.Text("Version"));
        body.SetPrescriptionSetID(head.Text("Tag"));
        if (!comment.isEmpty())
            body.SetPrescribersComment(comment.left(35));
        if (const QString location = head.Text("DeliveryLocation"); !location.isEmpty())
            body.SetDeliveryLocation(location);
        if (IsInPharmacyList(codes.Text("DelegatePharmacyList"), head.Get<AddressID>("AddressID")))
            body.SetDeliveryLocationType("MAI");
        if (const int amount = head.Int("Fee"); amount > 0) {
            const auto fee = body.Fee();
            if (const bool bank = settings.accountType == atBankGiro; bank || settings.accountType == atPlusGiro) {
                fee.PaymentAccount().SetType(bank ? "BGI" : "PGI");
                fee.PaymentAccount().SetValue(codes.Text(bank ? "BankGiroCode" : "PlusGiroCode"));
            }
            fee.SetAmount(amount);
            fee.SetAmountUnit("SEK");
            fee.SetType("ARV");
        }
        body.Prescriber().SetWorkPlaceCode(codes.Text("WorkPlaceCode"));
        body.Prescriber().SetCode(codes.Text("PrescriberCode"));
        body.Prescriber().SetType(settings.prescriberType);
    }

    TXMLItem AddItem(const QString &instruction) const
    {
        const TXMLItem item = message_.Body().ZRKPrescriptionSv().Item().Add();
        if (!language_.isEmpty())
            item.SetLanguageOfLabel(language_);
        item.SetInstructionForUse(instruction);
        return item;
    }

    template<class Interface> bool Send(const QString &title) const
    {
        return SendCommunicationMessage(dynamic_cast<IDRMsgOut &>(*Remote<Interface>::CreateRemote(FrameData()->host)), head_, message_.XML(),
                                        head_.Get<AddressID>("AddressID"), title);
    }

private:
    const Recordset head_;
    const QString language_;
    const ZRKMessage::TXMLZRKMessage message_ = NewZRKMessage();
};

void AddPackage(const TXMLItem &item, bool benefit, const QString &articleNo, int quantity)
{
    const auto package = item.Package().Add();
    package.SetBenefit(benefit ? "R" : "U");
    package.SetProductID(articleNo);
    package.SetProductIdType("NVN");
    package.SetQuantity(quantity);
}

// Lines and articles name only their dispensings differently.
void EndItem(const TXMLItem &item, const Recordset &row, int dispensings, int interval, const QString &period)
{
    item.Iteration().SetDispensingRepeat(dispensings);
    if (interval > 0)
        item.Iteration().SetTimeInterval(interval);
    if (const PeriodUnit unit = PeriodUnitOf(period))
        item.Iteration().SetTimeUnit(unit == perDay ? "Dg" : unit == perWeek ? "V" : "Mn");
    if (row.Bool("Substitute"))
        item.SubstitutionType().Add("EBY");
    if (row.HasField(u"StartPackage") && row.Bool("StartPackage"))
        item.SubstitutionType().Add("PRO");
    if (!row.IsNull("DispenseBefore"))
        item.SetDispenseBefore(row.Date("DispenseBefore").ToQDate().toString(Qt::ISODate));
    if (!row.IsNull("ValidPeriod"))
        item.SetValidPeriod(row.Date("ValidPeriod").ToQDate().toString(Qt::ISODate));
}

bool HasArticles(const Recordset &articles)
{
    if (articles.IsEmpty())
        MessageDlgDefault(Texts::tr("No article found"), mtError, mbOK);
    return !articles.IsEmpty();
}
}

bool SendPrescriptionMessage(DataRowID form)
{
    auto [head, lines, packageRows] = Ask(&IPrescSV::GetPrescriptionForm, form);
    if (!HasArticles(packageRows))
        return false;
    const PrescriptionMessage message(head, head.Text("PrescribersComment"), Ask(&IPrescSV::GetPatientAttributes, head.Get<PatientID>("PatientID")));
    const auto packages = FromRows<PrescPackage>(packageRows);
    for (; !lines.Eof(); lines.Next()) {
        const TXMLItem item = message.AddItem(DosageInOneLine(KnownOfRow<PrescFormLine>(lines).dosage));
        for (const PrescPackage &package : packages)
            if (package.sortOrder == lines.Int("SortOrder"))
                AddPackage(item, package.benefit, package.articleNo, std::max(package.quantity, 1));
        EndItem(item, lines, lines.Int("Iteration"), lines.Int("IterationInterval"), lines.Text("IterationIntervalPeriod"));
    }
    return message.Send<IPrescSV>(Texts::tr("Prescription form"));
}

bool SendAidMessage(DataRowID aid)
{
    auto [head, articles] = Ask(&IAidProv::GetAid, aid);
    if (!HasArticles(articles))
        return false;
    const PrescriptionMessage message(head, head.Text("Comment"), Ask(&IAidProv::GetPatientInfo, head.Get<PatientID>("PatientID")));
    const SilClient sil = head.Bool("SIL") ? ConnectSil(true) : nullptr;
    if (head.Bool("SIL") && !sil)
        return false;
    for (; !articles.Eof(); articles.Next()) {
        const bool isAlcohol = GetAssortmentCodeByArticleNo(sil, articles.Text("ArticleNo")) == "26";
        const TXMLItem item = message.AddItem(isAlcohol ? articles.Text("DD") : ".");
        AddPackage(item, articles.Bool("Benefit"), articles.Text("ArticleNo"), articles.Int("Quantity"));
        EndItem(item, articles, articles.Int("Dispenses"), articles.Int("Interval"), articles.Text("IntervalPeriod"));
    }
    return message.Send<IAidProv>(Texts::tr("Aid / Provision form"));
}
