#pragma once
#include "modules/prescriptions/soap.h"

// What the SIL drug service sends. Members stand in their order on the wire.
namespace sil {

struct ApiVersion {
    int build{}, major{}, minor{};
    SOAP_TYPE(ApiVersion, build, major, minor)
};

struct DataVersion {
    int dataVersionId{};
    QString dataVersionType, version;
    SOAP_TYPE(DataVersion, dataVersionId, dataVersionType, version)
};

struct Atc {
    QString atcCode;
    int lev{};
    QString textSv;
    SOAP_TYPE(Atc, atcCode, lev, textSv)
};

struct DrugAtcCode {
    QStringList atcCodes;
    QString drugId;
    SOAP_TYPE(DrugAtcCode, atcCodes, drugId)
};

struct AtcCodeDrug {
    QString atcCode;
    QStringList drugIds;
    SOAP_TYPE(AtcCodeDrug, atcCode, drugIds)
};

struct LactationGroupInfo {
    QString lactGroup;
    int seriousnessLevel{};
    QString text;
    SOAP_TYPE(LactationGroupInfo, lactGroup, seriousnessLevel, text)
};

struct PregnancyCategoryInfo {
    QString category;
    int seriousnessLevel{};
    QString text;
    SOAP_TYPE(PregnancyCategoryInfo, category, seriousnessLevel, text)
};

struct Region {
    int regionId{};
    QString regionName;
    SOAP_TYPE(Region, regionId, regionName)
};

struct RecommendedList {
    QString listName, responsibleUnit, validFrom, validTo;
    SOAP_TYPE(RecommendedList, listName, responsibleUnit, validFrom, validTo)
};

struct Indication {
    int indicationLevel{};
    QString indicationName;
    SOAP_TYPE(Indication, indicationLevel, indicationName)
};

struct Recommendation {
    QString alternativeAtcCode, comment;
    QList<Indication> indications;
    QString listName, nplPackId, preferredOrder, therapyGroup;
    SOAP_TYPE(Recommendation, alternativeAtcCode, comment, indications, listName, nplPackId, preferredOrder, therapyGroup)
};

struct Dosage {
    QString administration, dosageUnit, dosageUnitIndefinite, dosageUnitPlural;
    SOAP_TYPE(Dosage, administration, dosageUnit, dosageUnitIndefinite, dosageUnitPlural)
};

struct DrugForm {
    QList<Dosage> dosages;
    QString drugFormCode, drugFormGroupNameSv, drugFormTextSv;
    SOAP_TYPE(DrugForm, dosages, drugFormCode, drugFormGroupNameSv, drugFormTextSv)
};

struct FassTextHead {
    QString atcCode, characteristic, drugForm;
    int fassTextId{};
    QString fileId, headLines;
    bool isOriginalText{}, isPrescriptionRequired{};
    QString lactationGroup, manufacturerCompanyName;
    int narcoticClassification{};
    QString pregnancyCategory, tradeName;
    SOAP_TYPE(FassTextHead, atcCode, characteristic, drugForm, fassTextId, fileId, headLines, isOriginalText, isPrescriptionRequired,
              lactationGroup, manufacturerCompanyName, narcoticClassification, pregnancyCategory, tradeName)
};

struct FassText : FassTextHead {
    QString text;
    SOAP_TYPE(FassText, atcCode, characteristic, drugForm, fassTextId, fileId, headLines, isOriginalText, isPrescriptionRequired,
              lactationGroup, manufacturerCompanyName, narcoticClassification, pregnancyCategory, text, tradeName)
};

struct HeadLineInfo {
    QString anchorName, description, headLine;
    int headLineOrder{};
    SOAP_TYPE(HeadLineInfo, anchorName, description, headLine, headLineOrder)
};

struct FassDoc {
    QString XHtml, nplId;
    SOAP_TYPE(FassDoc, XHtml, nplId)
};

struct NoneDrugArticle {
    QString articleGroupCode, articleName, articleNo, assortmentCode, companySupplierName, expirationDate;
    bool isStopped{};
    QString packDescription;
    float sellingPrice{}, sizeNum{};
    QString sizeText, sizeUnit, strengthText;
    SOAP_TYPE(NoneDrugArticle, articleGroupCode, articleName, articleNo, assortmentCode, companySupplierName, expirationDate, isStopped,
              packDescription, sellingPrice, sizeNum, sizeText, sizeUnit, strengthText)
};

struct NoneDrugArticleComplement {
    QString articleNo, controlCode, expirationDate;
    bool isDiscounted{}, isPrescriptionRequired{};
    SOAP_TYPE(NoneDrugArticleComplement, articleNo, controlCode, expirationDate, isDiscounted, isPrescriptionRequired)
};

struct NoneDrugArticleSpecId {
    QString articleNo, expirationDate, specId;
    SOAP_TYPE(NoneDrugArticleSpecId, articleNo, expirationDate, specId)
};

struct IdPairs {
    QString insertedId;
    QStringList returnedIds;
    SOAP_TYPE(IdPairs, insertedId, returnedIds)
};

struct IdPair {
    QString insertedId, returnedId;
    SOAP_TYPE(IdPair, insertedId, returnedId)
};

struct DrugArticle {
    QString articleNo, availableDate, availableFlag, barcodeSingleDose;
    float dddPerPackage{};
    QString distributedTradeName, drugId, eanCode;
    bool isAntiRecommended{}, isRecommended{};
    float lfnPriceAupExclMoms{}, lfnPriceAupPrescription{};
    QString nplId, nplPackId;
    float nplPriceAupInclMoms{}, nplPriceAupPrescription{};
    QString otcFlag, outOfStockFlag, packSizeAlphanumeric;
    int packSizeMultiplier1{}, packSizeMultiplier2{};
    float packSizeNumeric{};
    QString packSizeNumericUnit, packSizeText, packageNoteInd, packageNoteLfn, packageText, packageTypeInnerCode;
    QStringList prescriberCodes;
    QString productNoteApo, productPropertyApo;
    QStringList salesRestrictionCodes;
    QString silDeviationCode, withdrawalDate;
    SOAP_TYPE(DrugArticle, articleNo, availableDate, availableFlag, barcodeSingleDose, dddPerPackage, distributedTradeName, drugId,
              eanCode, isAntiRecommended, isRecommended, lfnPriceAupExclMoms, lfnPriceAupPrescription, nplId, nplPackId,
              nplPriceAupInclMoms, nplPriceAupPrescription, otcFlag, outOfStockFlag, packSizeAlphanumeric, packSizeMultiplier1,
              packSizeMultiplier2, packSizeNumeric, packSizeNumericUnit, packSizeText, packageNoteInd, packageNoteLfn, packageText,
              packageTypeInnerCode, prescriberCodes, productNoteApo, productPropertyApo, salesRestrictionCodes, silDeviationCode,
              withdrawalDate)
};

struct Storage {
    QString nplPackId, packConditionCode;
    int shelfLife{};
    QString shelfLifeUnitCode, storageConditionCode, storageTempCode;
    SOAP_TYPE(Storage, nplPackId, packConditionCode, shelfLife, shelfLifeUnitCode, storageConditionCode, storageTempCode)
};

struct DistributedDrug {
    QString approvalDate, availableDate, availableFlag, containsLactosFlag, containsLatexFlag, dosdispFlag;
    int dosdispLife{};
    QString dosdispLifeUnit, drugFormCode, drugFormTextSv, drugId, exportedFromCountryCode;
    bool hasRecommendedArticle{};
    QString interchangeableFlag, localRepresentative, marketingAuthHolder, nplId, parallelImportDeviation, parimpOriginalId,
        procStatusIndCode, productNoteInd, salesstoppedFlag, silDeviationCode;
    float strengthNumeric{};
    QString strengthNumericUnit, strengthText, tradeName, withdrawalDate;
    SOAP_TYPE(DistributedDrug, approvalDate, availableDate, availableFlag, containsLactosFlag, containsLatexFlag, dosdispFlag,
              dosdispLife, dosdispLifeUnit, drugFormCode, drugFormTextSv, drugId, exportedFromCountryCode, hasRecommendedArticle,
              interchangeableFlag, localRepresentative, marketingAuthHolder, nplId, parallelImportDeviation, parimpOriginalId,
              procStatusIndCode, productNoteInd, salesstoppedFlag, silDeviationCode, strengthNumeric, strengthNumericUnit, strengthText,
              tradeName, withdrawalDate)
};

struct Ingredient {
    QString alternativeQuantityUnitCode, constituent, ingredientRoleCode;
    float quantity{}, quantityMax{};
    QString quantityUnitCode;
    SOAP_TYPE(Ingredient, alternativeQuantityUnitCode, constituent, ingredientRoleCode, quantity, quantityMax, quantityUnitCode)
};

struct DistributedDrugContent {
    QString compRefQuantityCode;
    float compTotWeightVol{};
    QString compTotWeightVolUnitCode, description;
    QList<Ingredient> ingredients;
    QString nplId;
    SOAP_TYPE(DistributedDrugContent, compRefQuantityCode, compTotWeightVol, compTotWeightVolUnitCode, description, ingredients, nplId)
};

struct Ingred {
    QString alternativeQuantityUnitCode, constituent, ingredientRoleCode, nplSubstanceId;
    SoapDecimal quantity, quantityMax;
    QString quantityUnitCode;
    SOAP_TYPE(Ingred, alternativeQuantityUnitCode, constituent, ingredientRoleCode, nplSubstanceId, quantity, quantityMax,
              quantityUnitCode)
};

struct DistDrugContent {
    QString compRefQuantityCode;
    SoapDecimal compTotWeightVol;
    QString compTotWeightVolUnitCode, description;
    QList<Ingred> ingreds;
    QString nplId;
    SOAP_TYPE(DistDrugContent, compRefQuantityCode, compTotWeightVol, compTotWeightVolUnitCode, description, ingreds, nplId)
};

struct Drug {
    QString controlClassCode, drugClassificationCode, drugFormCode, drugFormTextSv, drugId;
    bool hasRecommendedArticle{};
    int interactionStatus{};
    QString interchangeableFlag, lactationGroup;
    int pharmaceuticalFormGroupId{};
    QString pharmaceuticalFormGroupName, pregnancyCategory;
    QStringList prescriberCodes;
    QString prescriptionCode, productTypeCode;
    QStringList routeOfAdministrationCodes;
    QString silDeviationCode;
    int strengthGroupId{};
    QString strengthGroupName;
    float strengthNumeric{};
    QString strengthNumericUnit, strengthText;
    int substanceGroupId{};
    QString substanceGroupName, tradeName, withdrawalDate;
    SOAP_TYPE(Drug, controlClassCode, drugClassificationCode, drugFormCode, drugFormTextSv, drugId, hasRecommendedArticle,
              interactionStatus, interchangeableFlag, lactationGroup, pharmaceuticalFormGroupId, pharmaceuticalFormGroupName,
              pregnancyCategory, prescriberCodes, prescriptionCode, productTypeCode, routeOfAdministrationCodes, silDeviationCode,
              strengthGroupId, strengthGroupName, strengthNumeric, strengthNumericUnit, strengthText, substanceGroupId,
              substanceGroupName, tradeName, withdrawalDate)
};

struct DrugInteraction {
    int docClassification{};
    QStringList drugIds;
    int interactionId{};
    QString sevClassification;
    SOAP_TYPE(DrugInteraction, docClassification, drugIds, interactionId, sevClassification)
};

struct InteractionSection {
    QString sectionText, sectionTitle;
    SOAP_TYPE(InteractionSection, sectionText, sectionTitle)
};

struct ShortInteraction {
    int interactionId{};
    QList<InteractionSection> sections;
    SOAP_TYPE(ShortInteraction, interactionId, sections)
};

struct InteractingPart {
    QStringList drugIds;
    QString name_;
    SOAP_TYPE(InteractingPart, drugIds, name_)
};

struct Reference {
    int pubMedId{};
    QString text;
    SOAP_TYPE(Reference, pubMedId, text)
};

struct CompleteInteraction {
    QList<InteractingPart> interactingParts;
    int interactionId{};
    QList<Reference> references;
    QList<InteractionSection> sections;
    SOAP_TYPE(CompleteInteraction, interactingParts, interactionId, references, sections)
};

struct SubstanceGroup {
    int substanceGroupId{};
    QString substanceGroupName;
    SOAP_TYPE(SubstanceGroup, substanceGroupId, substanceGroupName)
};

struct StrengthGroup {
    int strengthGroupId{};
    QString strengthGroupName;
    SOAP_TYPE(StrengthGroup, strengthGroupId, strengthGroupName)
};

struct PharmaceuticalFormGroup {
    int pharmaceuticalFormGroupId{};
    QString pharmaceuticalFormGroupName;
    SOAP_TYPE(PharmaceuticalFormGroup, pharmaceuticalFormGroupId, pharmaceuticalFormGroupName)
};

struct SuperDrug {
    QList<Atc> atcs;
    QList<DistributedDrug> distributedDrugs;
    Drug drug;
    SOAP_TYPE(SuperDrug, atcs, distributedDrugs, drug)
};

// The code tables, each with the operation that answers it whole; "get...ByCode" answers one row.
#define SIL_CODE_TABLES(TABLE) \
    TABLE(DrugClassification, getDrugClassifications) \
    TABLE(ControlClass, getControlClasses) \
    TABLE(RouteOfAdministration, getRouteOfAdministrations) \
    TABLE(Prescriber, getPrescribers) \
    TABLE(ProductType, getProductTypes) \
    TABLE(Prescription, getPrescriptions) \
    TABLE(StrengthNumericUnit, getStrengthNumericUnits) \
    TABLE(OrganizationRole, getOrganizationRoles) \
    TABLE(ProcStatus, getProcStatuses) \
    TABLE(Country, getCountries) \
    TABLE(DosdispLifeUnit, getDosdispLifeUnits) \
    TABLE(PackageTypeInner, getPackageTypeInners) \
    TABLE(PackCondition, getPackConditions) \
    TABLE(StorageTemp, getStorageTemps) \
    TABLE(SalesRestriction, getSalesRestrictions) \
    TABLE(PackSizeNumericUnit, getPackSizeNumericUnits) \
    TABLE(ShelfLifeUnit, getShelfLifeUnits) \
    TABLE(StorageCondition, getStorageConditions) \
    TABLE(IngredientRole, getIngredientRoles) \
    TABLE(QuantityUnit, getQuantityUnits) \
    TABLE(AlternativeQuantityUnit, getAlternativeQuantityUnits) \
    TABLE(CompTotWeightVolUnit, getCompTotWeightVolUnits) \
    TABLE(CompRefQuantity, getCompRefQuantities) \
    TABLE(SilDeviation, getSilDeviations)
#define SIL_CODE_TABLE(Type, getAll) \
    struct Type { \
        QString code, textEn, textSv; \
        SOAP_TYPE(Type, code, textEn, textSv) \
    };
SIL_CODE_TABLES(SIL_CODE_TABLE)
#undef SIL_CODE_TABLE

}
