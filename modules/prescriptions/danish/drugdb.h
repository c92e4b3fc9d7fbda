#pragma once
#include "modules/prescriptions/soap.h"

// What the Danish prescriptions know of drugs, whichever source it comes from. The web service leaves some of it out.
namespace qvr {

struct QVRVersion {
    QString VersionId, VersionQVR, VersionLMS, VersionEuro, VersionHK;
    SOAP_TYPE_AS("QVRversion", "VersionID, VersionQVR, VersionLMS, VersionEuro, VersionHK", VersionId, VersionQVR, VersionLMS, VersionEuro, VersionHK)
};

struct Drug {
    QString QVRDrugId, TradeName, CompanyName, AtcCode;
    float StrengthNumeric = 0;
    QString StrengthUnit, StrengthText;
    bool Substitution = false;
    QString FormTextShort, FormText;
    bool Narcotic = false, WarningTraffic = false, WarningLactation = false, WarningPregnancy = false, Interaction = false;
    bool PrescNotNeeded = false, DosDispensable = false;
    QString DeliveryCode;
    bool EuroMedic = false, BenefitClause = false;
    SOAP_TYPE_AS("Drug", "QVRDrugID, TradeName, ATCCode, FormTextShort, FormText, StrengthNumeric, StrengthUnit, StrengthText, DosDispensable, Narcotic, "
                         "WarningTraffic, WarningLactation, WarningPregnancy, Interaction, EuroMedic, PrescNotNeeded, BenefitClause, CompanyName",
                 QVRDrugId, TradeName, AtcCode, FormTextShort, FormText, StrengthNumeric, StrengthUnit, StrengthText, DosDispensable, Narcotic,
                 WarningTraffic, WarningLactation, WarningPregnancy, Interaction, EuroMedic, PrescNotNeeded, BenefitClause, CompanyName)
};

struct Article {
    QString QVRDrugId;
    int ArticleNo = 0;
    float PackageSizeNumeric = 0;
    QString PackageSizeUnit, PackageSizeText, PackageText, PriceGroup;
    float PriceTotal = 0, PriceUnit = 0, PriceDDD = 0, PriceCheapest = 0;
    SOAP_TYPE_AS("Article", "QVRDrugID, ArticleNo, PackageSizeNumeric, PackageSizeUnit, PackageSizeText, PackageText, PriceGroup, PriceTotal, PriceUnit, "
                            "PriceDDD, PriceCheapest",
                 QVRDrugId, ArticleNo, PackageSizeNumeric, PackageSizeUnit, PackageSizeText, PackageText, PriceGroup, PriceTotal, PriceUnit,
                 PriceDDD, PriceCheapest)
};

struct DosagePattern {
    int DosageId = 0;
    QString DosageText, DosageTextShort;
    int SortOrder = 0;
    SOAP_TYPE_AS("DosagePattern", "DosageID, DosageText, SortOrder", DosageId, DosageText, SortOrder)
};

struct IndicationPattern {
    int IndicationId = 0;
    QString IndicationText;
    int SortOrder = 0;
    SOAP_TYPE_AS("IndicationPattern", "IndicationID, IndicationText, SortOrder", IndicationId, IndicationText, SortOrder)
};

struct FassText {
    QString FassTextId, TradeName, CompanyName, FormText, AtcCode, Characteristic;
    bool IsPrescriptionRequired = false;
    QString Text;                       // HTML
};

struct DrugInteraction {
    int InteractionId = 0;
    QStringList DrugIds;
    int DocClassification = 0;
    QString SevClassification;
};

struct InteractionSection {
    QString Sectiontitle, SectionText;
};

struct ShortInteraction {
    int InteractionId = 0;
    QList<InteractionSection> Sections;
};

struct Atc {
    QString AtcCode, Text;
};

// The service's way to say so; the workbook answers nothing.
class DrugNotFound : public Error {
public:
    using Error::Error;
};

inline bool IsSameID(const QString &a, const QString &b) { return !a.compare(b, Qt::CaseInsensitive); }

}

// A source tells the user of its own failures, and then answers nothing. A search by id also finds the longer ids that begin with it.
class qvrWebSoap {
public:
    virtual ~qvrWebSoap() = default;

    virtual std::optional<qvr::QVRVersion> getQVRVersion() = 0;
    virtual QList<qvr::Drug> getDrugsByTradeName(const QString &sTradeName) = 0;
    virtual QList<qvr::Drug> getDrugsByAtcCode(const QString &sAtcCode) = 0;
    virtual std::optional<qvr::Drug> getDrugByDrugId(const QString &sDrugId) = 0;           // of this very id
    virtual QList<qvr::Article> getArticlesByTradeName(const QString &sTradeName) = 0;
    virtual QList<qvr::Article> getArticlesByAtcCode(const QString &sAtcCode) = 0;
    virtual QList<qvr::Article> getArticlesByQVRDrugID(const QString &sDrugId) = 0;
    virtual QList<qvr::DosagePattern> getDosagePattern(const QString &sDrugId) = 0;
    virtual QList<qvr::IndicationPattern> getIndicationPattern(const QString &sDrugId) = 0;
    virtual QList<qvr::Drug> getDrugsByDrugIdList(const QStringList &aDrugId) = 0;

    // The service has none of these, the workbook only a sample text.
    virtual QList<qvr::FassText> getFassTextsByDrugId(const QString &sDrugId) { return {}; }
    virtual QList<qvr::Drug> getDrugsGenericBySubstance(const QString &sDrugId) { return {}; }
    virtual QList<qvr::Drug> getDrugsGenericByStrength(const QString &sDrugId) { return {}; }
    virtual QList<qvr::DrugInteraction> getInteractionsByDrugIdAgainstList(const QString &sDrugId, const QStringList &aDrugId) { return {}; }
    virtual QList<qvr::DrugInteraction> getInteractionsByDrugIdAgainstAll(const QString &sDrugId, const QString &sSevCls) { return {}; }
    virtual QList<qvr::ShortInteraction> getShortInteractionsByInteractionIdList(const QList<int> &aInteractionId) { return {}; }
    virtual QList<qvr::Atc> getAtcsByDrugId(const QString &sDrugId) { return {}; }
    virtual QList<qvr::Atc> getAtcsByAtcCode(const QString &sAtc) { return {}; }

    QList<qvr::Article> PackagesOf(const QString &drugID)       // and of no other drug
    {
        QList<qvr::Article> articles = getArticlesByQVRDrugID(drugID);
        articles.removeIf([&](const qvr::Article &article) { return !qvr::IsSameID(article.QVRDrugId, drugID); });
        return articles;
    }
};

using DrugDatabase = std::shared_ptr<qvrWebSoap>;

DrugDatabase MakeQVRObj(const QString &url);            // the web service; a wrong address shows at the first call
DrugDatabase MakeQVRDummy(const QString &fileName);     // the workbook; without such a file "QVR.xls" beside the program
