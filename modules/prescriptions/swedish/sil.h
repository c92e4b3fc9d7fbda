#pragma once
#include "modules/prescriptions/swedish/sil_types.h"

// A refusal with the service's own error number.
class SilException : public SoapFault {
public:
    SilException(int errorCode, const QString &errorMsg);
    int errorCode;
    QString errorMsg;
};

namespace sil {

SoapNamespaces Namespaces();

// The SIL drug service at one address: sil->getDrugByDrugId(id, true, region). Calls throw SoapTransportError, SoapFault or SilException.
// After the key of a drug or an article stand "only what is on the market" and the region of the recommendations, -1 for none.
class SilDB2 : public SoapClient {
    template<class T> using One = std::optional<T>;
    template<class T> using Many = QList<T>;
    using Text = QString;
    using Texts = QStringList;

public:
    explicit SilDB2(const QString &address);

#define SIL_OPERATION(name, ...) const SoapOperation<__VA_ARGS__> name{this, #name};
    SIL_OPERATION(getApiVersion, One<ApiVersion>)
    SIL_OPERATION(getDataVersions, Many<DataVersion>)
    SIL_OPERATION(getAtcsByAtcCode, Many<Atc>, Text)
    SIL_OPERATION(getAtcsByAtcCodeList, Many<Atc>, Texts)
    SIL_OPERATION(getAtcsByTextSv, Many<Atc>, Text)
    SIL_OPERATION(getAtcsByLevel, Many<Atc>, int)
    SIL_OPERATION(getAtcsByAtcCodeAndLevelInterval, Many<Atc>, Text, int, int)
    SIL_OPERATION(getAtcsByTextSvAndLevelInterval, Many<Atc>, Text, int, int)
    SIL_OPERATION(getAtcNarrowersByAtcCode, Many<Atc>, Text)
    SIL_OPERATION(getAtcWiderByAtcCode, One<Atc>, Text)
    SIL_OPERATION(getAtcsByDrugId, Many<Atc>, Text)
    SIL_OPERATION(getDrugAtcCodesByDrugIdList, Many<DrugAtcCode>, Texts)
    SIL_OPERATION(getAtcCodeDrugsByAtcCodeList, Many<AtcCodeDrug>, Texts)
    SIL_OPERATION(getLactationGroupInfosByGroup, Many<LactationGroupInfo>, Text)
    SIL_OPERATION(getLactationGroupInfos, Many<LactationGroupInfo>)
    SIL_OPERATION(getPregnancyCategoryInfosByCategory, Many<PregnancyCategoryInfo>, Text)
    SIL_OPERATION(getPregnancyCategoryInfos, Many<PregnancyCategoryInfo>)
    SIL_OPERATION(getValidRegions, Many<Region>)
    SIL_OPERATION(getRecommendedListsByRegionId, Many<RecommendedList>, int)
    SIL_OPERATION(getRecommendedLists, Many<RecommendedList>)
    SIL_OPERATION(getRecommendationsByNplPackIdListRegionId, Many<Recommendation>, Texts, int)
    SIL_OPERATION(getRecommendationsByTherapyGroupIndicationNameRegionId, Many<Recommendation>, Text, Text, int)
    SIL_OPERATION(getDrugIdsHasAntiRecommendedArticleByDrugIdListRegionId, Texts, Texts, int)
    SIL_OPERATION(getNplIdsHasAntiRecommendedArticleByNplIdListRegionId, Texts, Texts, int)
    SIL_OPERATION(getDrugFormByDrugFormCode, One<DrugForm>, Text)
    SIL_OPERATION(getDrugForms, Many<DrugForm>)
    SIL_OPERATION(getFassTextHeadsByDrugId, Many<FassTextHead>, Text)
    SIL_OPERATION(getFassTextsByDrugId, Many<FassText>, Text)
    SIL_OPERATION(getFassTextByFassTextId, One<FassText>, int)
    SIL_OPERATION(getHeadLineInfos, Many<HeadLineInfo>)
    SIL_OPERATION(getFassDocsByDrugId, Many<FassDoc>, Text)
    SIL_OPERATION(getFassDocByNplId, One<FassDoc>, Text)
    SIL_OPERATION(getNoneDrugArticlesByArticleName, Many<NoneDrugArticle>, Text, bool)
    SIL_OPERATION(getNoneDrugArticlesByArticleGroupCode, Many<NoneDrugArticle>, Text, bool)
    SIL_OPERATION(getNoneDrugArticlesByArticleNoList, Many<NoneDrugArticle>, Texts, bool)
    SIL_OPERATION(getNoneDrugArticleComplementsByArticleNoList, Many<NoneDrugArticleComplement>, Texts, bool)
    SIL_OPERATION(getNoneDrugArticleSpecIdsByArticleNoList, Many<NoneDrugArticleSpecId>, Texts, bool)
    SIL_OPERATION(getNoneDrugArticleArticleNosBySpecIdList, Many<IdPairs>, Texts, bool)
    SIL_OPERATION(getDrugArticleByNplPackId, One<DrugArticle>, Text, bool, int)
    SIL_OPERATION(getDrugArticlesByDistributedDrugTradeName, Many<DrugArticle>, Text, bool, int)
    SIL_OPERATION(getDrugArticlesByDrugId, Many<DrugArticle>, Text, bool, int)
    SIL_OPERATION(getDrugArticlesByNplId, Many<DrugArticle>, Text, bool, int)
    SIL_OPERATION(getDrugArticlesByNplPackIdList, Many<DrugArticle>, Texts, bool, int)
    SIL_OPERATION(getDrugArticlesByDrugIdList, Many<DrugArticle>, Texts, bool, int)
    SIL_OPERATION(getDrugArticlesByNplIdList, Many<DrugArticle>, Texts, bool, int)
    SIL_OPERATION(getHistoricalArticleNosByNplPackId, Texts, Text)
    SIL_OPERATION(getNplPackIdsByDateAdded, Texts, Text)
    SIL_OPERATION(getStoragesByNplPackId, Many<Storage>, Text)
    SIL_OPERATION(getStoragesByNplPackIdList, Many<Storage>, Texts)
    SIL_OPERATION(getDistributedDrugByNplId, One<DistributedDrug>, Text, bool, int)
    SIL_OPERATION(getDistributedDrugsByDrugId, Many<DistributedDrug>, Text, bool, int)
    SIL_OPERATION(getDistributedDrugsByDistributedDrugTradeName, Many<DistributedDrug>, Text, bool, int)
    SIL_OPERATION(getDistributedDrugsByDrugIdList, Many<DistributedDrug>, Texts, bool, int)
    SIL_OPERATION(getDistributedDrugsByNplIdList, Many<DistributedDrug>, Texts, bool, int)
    SIL_OPERATION(getDistributedDrugHistoricalNamesByNplId, Texts, Text)
    SIL_OPERATION(getNplIdsByDistributedDrugHistoricalName, Texts, Text)
    SIL_OPERATION(getDistributedDrugContentsByNplIdList, Many<DistributedDrugContent>, Texts)
    SIL_OPERATION(getDistDrugContentsByNplIdList, Many<DistDrugContent>, Texts)
    SIL_OPERATION(getDrugByDrugId, One<Drug>, Text, bool, int)
    SIL_OPERATION(getDrugsByDistributedDrugTradeName, Many<Drug>, Text, bool, int)
    SIL_OPERATION(getDrugsByAtcCode, Many<Drug>, Text, bool, int)
    SIL_OPERATION(getDrugsBySubstanceGroupId, Many<Drug>, int, bool, int)
    SIL_OPERATION(getDrugsByPharmaceuticalFormGroupId, Many<Drug>, int, bool, int)
    SIL_OPERATION(getDrugsByStrengthGroupId, Many<Drug>, int, bool, int)
    SIL_OPERATION(getDrugsByDrugIdList, Many<Drug>, Texts, bool, int)
    SIL_OPERATION(getDrugIdsByNplIdList, Many<IdPair>, Texts)
    SIL_OPERATION(getInteractionsByDrugIdAgainstAll, Many<DrugInteraction>, Text, Text)
    SIL_OPERATION(getInteractionsByDrugIdAgainstList, Many<DrugInteraction>, Text, Texts)
    SIL_OPERATION(getInteractionsByDrugIdAgainstListSevClassification, Many<DrugInteraction>, Text, Texts, Text)
    SIL_OPERATION(getInteractionsWithinDrugIdList, Many<DrugInteraction>, Texts)
    SIL_OPERATION(getInteractionsWithinDrugIdListSevClassification, Many<DrugInteraction>, Texts, Text)
    SIL_OPERATION(getShortInteractionsByInteractionIdList, Many<ShortInteraction>, QList<int>)
    SIL_OPERATION(getCompleteInteractionByInteractionId, One<CompleteInteraction>, int)
#define SIL_CODE_TABLE(Type, getAll) SIL_OPERATION(getAll, Many<Type>) SIL_OPERATION(get##Type##ByCode, One<Type>, Text)
    SIL_CODE_TABLES(SIL_CODE_TABLE)
#undef SIL_CODE_TABLE
    SIL_OPERATION(getSubstanceGroups, Many<SubstanceGroup>)
    SIL_OPERATION(getSubstanceGroupBySubstanceGroupId, One<SubstanceGroup>, int)
    SIL_OPERATION(getStrengthGroups, Many<StrengthGroup>)
    SIL_OPERATION(getStrengthGroupByStrengthGroupId, One<StrengthGroup>, int)
    SIL_OPERATION(getPharmaceuticalFormGroups, Many<PharmaceuticalFormGroup>)
    SIL_OPERATION(getPharmaceuticalFormGroupByPharmaceuticalFormGroupId, One<PharmaceuticalFormGroup>, int)
    SIL_OPERATION(getNplPackIdsByArticleNoList, Many<IdPair>, Texts)
    SIL_OPERATION(getNplIdsBySemanoList, Many<IdPairs>, Texts)
    SIL_OPERATION(getDrugIdsBySemanoList, Many<IdPairs>, Texts)
    SIL_OPERATION(getSemanosByDrugIdList, Many<IdPairs>, Texts)
    SIL_OPERATION(getSemanosByNplIdList, Many<IdPairs>, Texts)
    SIL_OPERATION(getFormIdsByNplIdList, Many<IdPair>, Texts)
    SIL_OPERATION(getArticleIdsByNplPackIdList, Many<IdPair>, Texts)
    SIL_OPERATION(getSuperDrugsByDistributedDrugTradeName, Many<SuperDrug>, Text, bool, int)
    SIL_OPERATION(getSuperDrugsByDrugIdList, Many<SuperDrug>, Texts, bool, int)
    SIL_OPERATION(getSuperDrugsByNplIdList, Many<SuperDrug>, Texts, bool, int)
    SIL_OPERATION(getSuperDrugsByAtcCodeList, Many<SuperDrug>, Texts, bool, int)
    SIL_OPERATION(getSuperDrugsByAtcTextSv, Many<SuperDrug>, Text, bool, int)
#undef SIL_OPERATION

private:
    [[noreturn]] void Raise(const SoapFault &fault) const override;
};

}

using sil::SilDB2;
using SilClient = std::shared_ptr<SilDB2>;

// An empty address is that of zrk-sil on this computer. A description is never fetched: the operations above are the description.
SilClient GetSilDB2(bool useDescription, const QString &address);
inline constexpr int defaultSilPort = 18711;
