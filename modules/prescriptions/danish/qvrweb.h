#pragma once
#include "modules/prescriptions/soap.h"

class qvrWebSoap;
class SoapService;

// What the Danish drug service sends, in the order in which it travels.
namespace qvrweb {

struct QVRversion {
    QString VersionID, VersionQVR, VersionLMS, VersionEuro, VersionHK;
    SOAP_TYPE(QVRversion, VersionID, VersionQVR, VersionLMS, VersionEuro, VersionHK)
};

struct Drug {
    QString QVRDrugID, TradeName, ATCCode, TradeID, PaID, FormID, FormTextShort, FormText;
    float StrengthNumeric = 0;
    QString StrengthUnit, StrengthText, DeliveryCode;
    bool DosDispensable = false;
    int MaxNumberPresc = 0, MaxNumberDelivery = 0;
    bool Narcotic = false, WarningTraffic = false, WarningLactation = false, WarningPregnancy = false, Interaction = false;
    bool EuroMedic = false, PrescNotNeeded = false, BenefitClause = false;
    QString CompanyName;
    SOAP_TYPE(Drug, QVRDrugID, TradeName, ATCCode, TradeID, PaID, FormID, FormTextShort, FormText, StrengthNumeric, StrengthUnit, StrengthText,
              DeliveryCode, DosDispensable, MaxNumberPresc, MaxNumberDelivery, Narcotic, WarningTraffic, WarningLactation, WarningPregnancy,
              Interaction, EuroMedic, PrescNotNeeded, BenefitClause, CompanyName)
};

struct Article {
    QString QVRDrugID;
    int ArticleNo = 0;
    float PackageSizeNumeric = 0;
    QString PackageSizeUnit, PackageSizeText, PackageText, PriceGroup;
    float PriceTotal = 0, PriceUnit = 0, PriceDDD = 0, PriceCheapest = 0;
    QString PictureURL;
    SOAP_TYPE(Article, QVRDrugID, ArticleNo, PackageSizeNumeric, PackageSizeUnit, PackageSizeText, PackageText, PriceGroup, PriceTotal, PriceUnit,
              PriceDDD, PriceCheapest, PictureURL)
};

struct DosagePattern {
    QString QVRDrugID;
    int DosageID = 0;
    QString DosageText, DosageTextShort;
    int SortOrder = 0;
    SOAP_TYPE(DosagePattern, QVRDrugID, DosageID, DosageText, DosageTextShort, SortOrder)
};

struct IndicationPattern {
    QString QVRDrugID;
    int IndicationID = 0;
    QString IndicationText;
    int SortOrder = 0;
    SOAP_TYPE(IndicationPattern, QVRDrugID, IndicationID, IndicationText, SortOrder)
};

constexpr char endpointPath[] = "/wsqvr/qvrweb.asmx";
SoapNamespaces Namespaces();

// The service of the sample clinic: it answers from that source, which it goes on reading.
void OfferAt(SoapService &service, qvrWebSoap &source);

}
