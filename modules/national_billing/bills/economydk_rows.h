#pragma once
#include "core/base/amount.h"

// The rows of the Danish economy server. They are read with FromRow and FromRows and written with ToRow; what stands in a base struct
// is read where the recordset has it, and never written.

// Stored as one less, and unknown as null.
enum PatientCardStatus { pcsUnknown, pcsRegistered, pcsOutOfOrder, pcsUnreadable, pcsForgotten, pcsNoCard, pcsTelephone, pcsHomeVisit };
QString PatientCardStatusText(PatientCardStatus status);
// The program sets these itself, from a card read or from an article; the user chooses among the others.
constexpr bool IsSetByProgram(PatientCardStatus status) { return status == pcsRegistered || status == pcsTelephone || status == pcsHomeVisit; }
PatientCardStatus ArticleCategoryCode(const QString &category);         // "H" and "T"; else unknown

inline QString BoolToJN(bool yes) { return yes ? "J" : "N"; }
inline bool IsJ(const QString &flag) { return flag.startsWith('J'); }

QString SpecialityText(const QString &type, const QString &nr);         // "58" for the type "SPC", else "ALM-80"
QString SpecialityTypeOfText(const QString &text);                      // both take a list item too: "ALM-80, Almen praksis"
QString SpecialityNrOfText(const QString &text);

// The patient of a row in a list.
struct DkListedPatient {
    QString name, nameMark, title, sex, codeNumber, codeNumberType;
    DateTime birthDate;

    QString DisplayCodeID() const;
    static constexpr auto CommonFields()
    {
        using P = DkListedPatient;
        return std::tuple{Field{"Name", &P::name}, Field{"NMark", &P::nameMark}, Field{"Title", &P::title}, Field{"Sex", &P::sex},
                          Field{"CodeNumber", &P::codeNumber}, Field{"CodeNumberType", &P::codeNumberType}, Field{"BirthDate", &P::birthDate}};
    }
};

// What the server tells of a bill: the three "toBe" in lists only, the groups in lists and in the bills of a collective bill.
struct DkBillState : DkListedPatient {
    int invoiceID = 0, collectiveBillID = 0, lastArticleID = 0;
    bool toBeCompleted = false, toBeInvoiced = false, toBeCollectivelyBilled = false;
    QString patientGroup, healthInsuranceGroup;

    bool IsInvoiced() const { return invoiceID > 0; }
    bool IsCollectivelyBilled() const { return collectiveBillID > 0; }
    bool IsLocked() const { return IsInvoiced() || IsCollectivelyBilled(); }        // neither edited nor deleted
    static constexpr auto CommonFields()
    {
        using S = DkBillState;
        return std::tuple_cat(DkListedPatient::CommonFields(), std::tuple{
            Field{"InvoiceID", &S::invoiceID}, Field{"EDkCollectiveBillID", &S::collectiveBillID}, Field{"LastArticleID", &S::lastArticleID},
            Field{"ToBeCompleted", &S::toBeCompleted},
            Field{"ToBeInvoiced", &S::toBeInvoiced}, Field{"ToBeCollectivelyBilled", &S::toBeCollectivelyBilled},
            Field{"PatientGroup", &S::patientGroup}, Field{"HealthInsuranceGroup", &S::healthInsuranceGroup}});
    }
};

struct DkBill : DkBillState {
    int id = 0, agreementID = 0, referralID = 0;
    PatientID patientID;
    UserDataID responsible, closedBy, createdBy;
    DateTime billDate, referralDate, closed, printed, created;
    QString inconvenienceCode, specialityType, specialityNr, statisticValue, referralType, referralAgreementNr;
    std::optional<int> storedCardStatus;

    QString Speciality() const { return SpecialityText(specialityType, specialityNr); }
    PatientCardStatus CardStatus() const;
    void SetCardStatus(PatientCardStatus status);
    bool HasReferral() const { return !referralDate.IsEmpty(); }
    void ClearReferral();
    static constexpr auto Fields()
    {
        using B = DkBill;
        return std::tuple{
            Field{"EDkBillID", &B::id}, Field{"PatientID", &B::patientID}, Field{"AgreementID", &B::agreementID},
            Field{"Responsible", &B::responsible}, Field{"BillDate", &B::billDate}, Field{"InconvenienceCode", &B::inconvenienceCode},
            Field{"SpecialityType", &B::specialityType}, Field{"SpecialityNr", &B::specialityNr}, Field{"StatisticValue", &B::statisticValue},
            Field{"PatientCardStatus", &B::storedCardStatus}, Field{"ReferralID", &B::referralID}, Field{"ReferralDate", &B::referralDate},
            Field{"ReferralType", &B::referralType}, Field{"ReferralAgreementNr", &B::referralAgreementNr}, Field{"Closed", &B::closed},
            Field{"ClosedBy", &B::closedBy}, Field{"Printed", &B::printed}, Field{"Created", &B::created}, Field{"CreatedBy", &B::createdBy}};
    }
};

struct DkLineKeys {
    int id = 0, billID = 0;
    int invoiceID = 0;                  // in the lines of invoices
    static constexpr auto CommonFields()
    {
        using K = DkLineKeys;
        return std::tuple{Field{"EDkPatientArticleID", &K::id}, Field{"EDkBillID", &K::billID}, Field{"EDkInvoiceID", &K::invoiceID}};
    }
};

// A line of a bill. No amount is not the same as 0.
struct DkPatientArticle : DkLineKeys {
    int sortOrder = 0, articleNr = 0;
    QString articleCode, articleText, articleGroup, articleCategory, patientCardCategory, inconvenienceCode;
    QString specialityTypeCollectiveBill, specialityNrCollectiveBill;
    bool mainArticle = false, hasOwnDay = false;        // another than the bill had; not stored
    DateTime dataDate, created;
    double quantity = 0, taxPercentage = 0;
    std::optional<Amount> reimbursement, patientFee, benefitValue;
    Amount alternativeFee, otherFee;                    // the second: the alternative one if the benefit changes; not stored
    UserDataID responsible, createdBy;

    Amount Fee() const { return alternativeFee ? alternativeFee : patientFee.value_or(Amount()); }      // both: of one piece
    Amount FeeWithTax() const { return Fee() * (1 + taxPercentage / 100); }
    Amount OfAll(Amount one) const { return RoundMoney(one * quantity); }       // as the line shows it: a total adds up these
    static constexpr auto Fields()
    {
        using L = DkPatientArticle;
        return std::tuple{
            Field{"SortOrder", &L::sortOrder}, Field{"ArticleNr", &L::articleNr}, Field{"ArticleCode", &L::articleCode},
            Field{"ArticleText", &L::articleText}, Field{"ArticleGroup", &L::articleGroup}, Field{"ArticleCategory", &L::articleCategory},
            Field{"PatientCardCategory", &L::patientCardCategory}, Field{"InconvenienceCode", &L::inconvenienceCode},
            Field{"MainArticle", &L::mainArticle}, Field{"DataDate", &L::dataDate}, Field{"Quantity", &L::quantity},
            Field{"TaxPercentage", &L::taxPercentage}, Field{"Reimbursement", &L::reimbursement}, Field{"PatientFee", &L::patientFee},
            Field{"BenefitValue", &L::benefitValue}, Field{"AlternativeFee", &L::alternativeFee}, Field{"Responsible", &L::responsible},
            Field{"SpecialityTypeCollectiveBill", &L::specialityTypeCollectiveBill},
            Field{"SpecialityNrCollectiveBill", &L::specialityNrCollectiveBill}, Field{"Created", &L::created}, Field{"CreatedBy", &L::createdBy}};
    }
};

// What tells one article from another.
struct DkArticleKey {
    int nr = -1;
    QString inconvenienceCode, specialityType, specialityNr;

    bool operator==(const DkArticleKey &) const = default;
};

struct DkArticle {
    int nr = 0;
    QString inconvenienceCode, specialityType, specialityNr, group, category, patientCardCategory;
    QString mainArticle, local;         // "J" or "N"
    std::optional<Amount> reimbursementBase, patientFee;
    double reimbursementFactor = 0, taxPercentage = 0;
    QString specialityTypeCollectiveBill, specialityNrCollectiveBill;

    DkArticleKey Key() const { return {nr, inconvenienceCode, specialityType, specialityNr}; }
    std::optional<Amount> PriceWithFactor() const;
    static constexpr auto Fields()
    {
        using A = DkArticle;
        return std::tuple{
            Field{"ArticleNr", &A::nr}, Field{"InconvenienceCode", &A::inconvenienceCode}, Field{"SpecialityType", &A::specialityType},
            Field{"SpecialityNr", &A::specialityNr}, Field{"ArticleGroup", &A::group}, Field{"ArticleCategory", &A::category},
            Field{"PatientCardCategory", &A::patientCardCategory}, Field{"MainArticle", &A::mainArticle}, Field{"Local", &A::local},
            Field{"ReimbursementBase", &A::reimbursementBase}, Field{"PatientFee", &A::patientFee},
            Field{"ReimbursementFactor", &A::reimbursementFactor}, Field{"TaxPercentage", &A::taxPercentage},
            Field{"SpecialityTypeCollectiveBill", &A::specialityTypeCollectiveBill}, Field{"SpecialityNrCollectiveBill", &A::specialityNrCollectiveBill}};
    }
};

struct DkArticleCode {
    int nr = 0;
    QString inconvenienceCode, specialityType, specialityNr, code, text;

    static constexpr auto Fields()
    {
        using C = DkArticleCode;
        return std::tuple{Field{"ArticleNr", &C::nr}, Field{"InconvenienceCode", &C::inconvenienceCode}, Field{"SpecialityType", &C::specialityType},
                          Field{"SpecialityNr", &C::specialityNr}, Field{"ArticleCode", &C::code}, Field{"ArticleText", &C::text}};
    }
};

struct DkAgreement {
    int id = 0, creditorNumber = 0;
    QString shortName, name, agreementNr, accountNr, paymentNr, invoiceType, organizationType, organizationNumber, defaultInconvenienceCode;
    AddressID addressID;
    UnitID unitID;
    bool collectiveBillMonthly = false, showBenefit = false, showDate = false, showReferral = false, autoComplete = false;

    QString DisplayName() const { return shortName.isEmpty() ? name : shortName; }
    // For paper and messages, which have room for ten letters. Where an agreement is chosen, two regions would be the same "Region S...".
    QString CutName() const { return DisplayName().size() > 10 ? DisplayName().left(8) + "..." : DisplayName(); }
    QString Speciality() const;         // its first one, asked of the server; empty without any
    static constexpr auto Fields()
    {
        using A = DkAgreement;
        return std::tuple{
            Field{"AgreementID", &A::id}, Field{"ShortName", &A::shortName}, Field{"Name", &A::name}, Field{"AgreementNr", &A::agreementNr},
            Field{"AccountNr", &A::accountNr}, Field{"PaymentNr", &A::paymentNr}, Field{"CreditorNumber", &A::creditorNumber},
            Field{"InvoiceType", &A::invoiceType}, Field{"OrganizationType", &A::organizationType},
            Field{"OrganizationNumber", &A::organizationNumber}, Field{"AddressID", &A::addressID}, Field{"UnitID", &A::unitID},
            Field{"DefaultInconvienienceCode", &A::defaultInconvenienceCode}, Field{"CollectiveBillMonthly", &A::collectiveBillMonthly},
            Field{"ShowBenefit", &A::showBenefit}, Field{"ShowDate", &A::showDate}, Field{"ShowReferral", &A::showReferral},
            Field{"AutoComplete", &A::autoComplete}};
    }
};
using DkAgreements = QMap<int, DkAgreement>;        // by id

struct DkUser {
    UserDataID userDataID;
    UserID userID;
    QString name, initial;

    static constexpr auto Fields()
    {
        return std::tuple{Field{"UserDataID", &DkUser::userDataID}, Field{"UserID", &DkUser::userID}, Field{"Name", &DkUser::name}, Field{"Initial", &DkUser::initial}};
    }
};

struct DkInvoice : DkListedPatient {
    int id = 0, nr = 0, agreementID = 0, respite = 0, batchID = 0;
    PatientID patientID;
    AddressID addressID;
    UserDataID responsible, createdBy;
    DateTime invoiceDate, printDate, sentDate, created;
    bool answerLost = false;            // a new one that may be stored already

    static constexpr auto Fields()
    {
        using I = DkInvoice;
        return std::tuple{
            Field{"EDkInvoiceID", &I::id}, Field{"InvoiceNr", &I::nr}, Field{"AgreementID", &I::agreementID}, Field{"PatientID", &I::patientID},
            Field{"Responsible", &I::responsible}, Field{"Respite", &I::respite}, Field{"AddressID", &I::addressID}, Field{"BatchID", &I::batchID},
            Field{"InvoiceDate", &I::invoiceDate}, Field{"PrintDate", &I::printDate}, Field{"SentDate", &I::sentDate},
            Field{"Created", &I::created}, Field{"CreatedBy", &I::createdBy}};
    }
};

struct DkCollectiveBill {
    int id = 0, agreementID = 0;
    int msgOutID = 0;                   // none: not sent
    DateTime fromDate, toDate, created;
    UserDataID createdBy;

    static constexpr auto Fields()
    {
        using C = DkCollectiveBill;
        return std::tuple{Field{"EDkCollectiveBillID", &C::id}, Field{"AgreementID", &C::agreementID}, Field{"FromDate", &C::fromDate},
                          Field{"ToDate", &C::toDate}, Field{"MsgOutID", &C::msgOutID}, Field{"Created", &C::created}, Field{"CreatedBy", &C::createdBy}};
    }
};

struct DkReferralFacts : DkListedPatient {
    QString type, typeDescription;
    int billCount = 0;

    static constexpr auto CommonFields()
    {
        using F = DkReferralFacts;
        return std::tuple_cat(DkListedPatient::CommonFields(), std::tuple{
            Field{"ReferralType", &F::type}, Field{"ReferralTypeDescription", &F::typeDescription}, Field{"ReferralBillCount", &F::billCount}});
    }
};

struct DkReferral : DkReferralFacts {
    int id = 0, agreementID = 0, typeID = 0;
    PatientID patientID;
    QString typeText, agreementNr, careliable, specialityType, specialityNr, summary;       // the last five: of who referred
    DateTime received, referralDate, created;
    UserDataID createdBy;

    QString Speciality() const { return SpecialityText(specialityType, specialityNr); }
    static constexpr auto Fields()
    {
        using R = DkReferral;
        return std::tuple{
            Field{"ReferralID", &R::id}, Field{"PatientID", &R::patientID}, Field{"AgreementID", &R::agreementID}, Field{"ReferralTypeID", &R::typeID},
            Field{"ReferralTypeText", &R::typeText}, Field{"Received", &R::received}, Field{"ReferralDate", &R::referralDate},
            Field{"AgreementNr", &R::agreementNr}, Field{"Careliable", &R::careliable}, Field{"SpecialityType", &R::specialityType},
            Field{"SpecialityNr", &R::specialityNr}, Field{"Summary", &R::summary}, Field{"Created", &R::created}, Field{"CreatedBy", &R::createdBy}};
    }
};

struct DkReferralType {
    int id = 0;
    QString type, description;

    static constexpr auto Fields()
    {
        using T = DkReferralType;
        return std::tuple{Field{"ReferralTypeID", &T::id}, Field{"ReferralType", &T::type}, Field{"Description", &T::description}};
    }
};

struct DkPatientTexts {
    QString patientGroupDescription, healthInsuranceGroupDescription, agreementShortName, agreementName;

    QString AgreementName() const { return agreementShortName.isEmpty() ? agreementName : agreementShortName; }
    static constexpr auto CommonFields()
    {
        using T = DkPatientTexts;
        return std::tuple{Field{"PatientGroupDescription", &T::patientGroupDescription}, Field{"ShortName", &T::agreementShortName},
                          Field{"HealthInsuranceGroupDescription", &T::healthInsuranceGroupDescription}, Field{"Name", &T::agreementName}};
    }
};

struct DkPatientData : DkPatientTexts {
    PatientID patientID;
    QString patientGroup, healthInsuranceGroup, billStatisticValue;
    int agreementID = 0;

    static constexpr auto Fields()
    {
        using D = DkPatientData;
        return std::tuple{Field{"PatientID", &D::patientID}, Field{"PatientGroup", &D::patientGroup}, Field{"HealthInsuranceGroup", &D::healthInsuranceGroup},
                          Field{"AgreementID", &D::agreementID}, Field{"BillStatisticValue", &D::billStatisticValue}};
    }
};

struct DkPayment : DkListedPatient {
    int id = 0, agreementID = 0, typeID = 0, invoiceID = 0, billID = 0;
    QString typeDescription;
    Amount amount;
    DateTime paymentDate, created;
    UserDataID createdBy;
};
