#include "modules/prescriptions/swedish/silsample.h"

using namespace sil;

namespace {
struct SamplePackage {
    int times;
    float size, price;
    enum Mark { Plain, Recommended, AdvisedAgainst, Restricted, NoBenefit } mark = Plain;
};
struct SampleDrug {
    const char *name, *strength, *form, *atc, *substance, *pregnancy, *lactation;
    QList<SamplePackage> packages;
    const char *classification = "-", *controlClass = "0";
};
struct SampleArticle {
    const char *name, *group, *assortment, *size;
    float price;
    const char *control = "";
};

// Their places give the numbers that stored prescriptions hold: new ones go to the end.
const QList<SampleDrug> sampleDrugs{
    {"Dolprov", "500 mg", "TAB", "N02BE01", "dolamol", "B:3", "II", {{0, 20, 25}, {2, 30, 60}}},
    {"Penprov", "800 mg", "TAB", "J01CE02", "penamin", "A", "II", {{0, 30, 95, SamplePackage::Recommended}}},
    {"Warprov", "2,5 mg", "TAB", "B01AA03", "warolin", "D", "II", {{0, 100, 120}}},
    {"Sovprov", "5 mg", "TAB", "N05CF02", "sovidem", "C", "III", {{0, 30, 70}}, "2", "2"},
    {"Febriprov", "500 mg", "TAB", "N02BE01", "dolamol", "A", "II", {{0, 20, 22.5, SamplePackage::NoBenefit}, {0, 100, 64}}},
    {"Febriprov", "1 g", "TAB", "N02BE01", "dolamol", "A", "II", {{0, 50, 78}}},
    {"Barnprov", "24 mg/ml", "LSN", "N02BE01", "dolamol", "A", "II", {{0, 100, 55}, {2, 500, 310}}},
    {"Morprov", "10 mg", "TAB", "N02AA01", "morolin", "C", "III", {{0, 25, 88}, {0, 100, 190}}, "1", "1"},
    {"Lugnprov", "5 mg", "TAB", "N05BA01", "lugnazem", "C", "IVb", {{0, 25, 61}}, "4", "4"},
    {"Kardprov", "10 mg", "TAB", "C09AA02", "kardapril", "D", "II", {{0, 100, 74, SamplePackage::Recommended}}},
    {"Tensprov", "10 mg", "TAB", "C09AA02", "kardapril", "D", "II", {{0, 28, 52, SamplePackage::AdvisedAgainst}, {0, 98, 139}}},
    {"Betaprov", "50 mg", "TAB", "C07AB02", "betanol", "C", "II", {{0, 100, 83}}},
    {"Lipiprov", "20 mg", "TAB", "C10AA01", "lipistat", "B:3", "IVa", {{0, 30, 210, SamplePackage::Restricted}, {0, 100, 1234.56}}},
    {"Magprov", "20 mg", "KAP", "A02BC01", "magazol", "A", "I", {{0, 14, 48}, {0, 56, 92, SamplePackage::Recommended}}},
    {"Glukoprov", "500 mg", "TAB", "A10BA02", "glukamin", "B:1", "II", {{0, 100, 69}}},
    {"Tyroprov", "50 mikrogram", "TAB", "H03AA01", "tyrolin", "A", "II", {{0, 100, 58}}},
    {"Ledprov", "400 mg", "TAB", "M01AE01 M02AA13", "ledofen", "C", "II", {{0, 30, 44}, {0, 100, 97}}},
    {"Allerprov", "10 mg", "TAB", "R06AE07", "allerizin", "B:2", "IVa", {{0, 30, 49}}},
    {"Hostprov", "2 mg/ml", "LSN", "R05FA02", "hostamin", "B:2", "III", {{0, 250, 105, SamplePackage::NoBenefit}}, "5", "5"},
    {"Hudprov", "1 %", "KRM", "D07AA02", "hudison", "A", "I", {{0, 20, 46}, {0, 100, 112}}},
    {"Akneprov", "20 mg", "KAP", "D10BA01", "aknetin", "D", "III", {{0, 30, 340}}, "9", ""},
    {"Doxiprov", "100 mg", "TAB", "J01AA02", "doxalin", "D", "II", {{0, 10, 66}}}};

const QList<SampleArticle> sampleArticles{
    {"Kompress", "Y92AA01", "22", "50 st", 45},
    {"Näringsdryck", "Y93AA01", "24", "4x200 ml", 89},
    {"Provsprit", "Y94AA01", "26", "1000 ml", 150, "09"},
    {"Teststickor", "Y92BB01", "22", "50 st", 210},
    {"Lansetter", "Y92BB02", "22", "200 st", 95},
    {"Pennkanyler", "Y92BC01", "22", "100 st", 120},
    {"Stomipåse", "Y92CA01", "22", "30 st", 640},
    {"Glutenfri mjölmix", "Y93AB01", "24", "1000 g", 52},
    {"Sondnäring", "Y93AC01", "24", "8x500 ml", 410},
    {"Provspritgel", "Y94AA02", "26", "600 ml", 75}};

const char *const sampleAtcs =
    "A02 Medel vid syrarelaterade symtom|A02BC01 Magazol|A10 Diabetesmedel|A10BA02 Glukamin|B01 Antikoagulantia|B01AA03 Warolin|"
    "C07 Betablockerare|C07AB02 Betanol|C09 Medel mot högt blodtryck|C09AA02 Kardapril|C10 Blodfettsänkande medel|C10AA01 Lipistat|"
    "D07 Kortison för huden|D07AA02 Hudison|D10 Medel mot akne|D10BA01 Aknetin|H03 Sköldkörtelmedel|H03AA01 Tyrolin|J01 Antibiotika|"
    "J01AA02 Doxalin|J01CE02 Penamin|M01 Inflammationshämmande medel|M01AE01 Ledofen|M02 Medel vid ledsmärta|M02AA13 Ledofen, utvärtes|"
    "N02 Smärtstillande medel|N02AA01 Morolin|N02BE01 Dolamol|N05 Lugnande medel|N05BA01 Lugnazem|N05CF02 Sovidem|R05 Medel mot hosta|"
    "R05FA02 Hostamin|R06 Medel vid allergi|R06AE07 Allerizin";

const QList<PregnancyCategoryInfo> pregnancyInfos{
    {"A", 0, "A: Inga kända risker."}, {"B:1", 1, "B:1: Liten erfarenhet, inga fynd hos djur."},
    {"B:2", 1, "B:2: Liten erfarenhet, ofullständiga djurstudier."}, {"B:3", 2, "B:3: Liten erfarenhet, fynd hos djur."},
    {"C", 2, "C: Kan påverka fostret."}, {"D", 3, "D: Kan skada fostret."}};
const QList<LactationGroupInfo> lactationInfos{
    {"I", 0, "I: Går inte över i mjölken."}, {"II", 1, "II: Går över i mjölken, påverkan är osannolik."},
    {"III", 3, "III: Går över i mjölken och kan påverka barnet."}, {"IVa", 2, "IVa: Okänt om det går över i mjölken."},
    {"IVb", 2, "IVb: Uppgifterna räcker inte för en bedömning."}};
const QList<ControlClass> controlClasses{
    {"0", "Not controlled", "Ej narkotika"}, {"1", "Class II", "Narkotika, klass II"}, {"2", "Class IV", "Narkotika, klass IV"},
    {"3", "Class III", "Narkotika, klass III"}, {"4", "Habit-forming", "Beroendeframkallande"}, {"5", "Use with care", "Iakttag försiktighet"}};
const QList<Prescription> prescriptionCodes{{"0", "Over the counter", "Receptfritt"}, {"1", "Prescription only", "Receptbelagt"}};

bool Matches(const QString &text, const QString &pattern)
{
    return pattern.endsWith('%') ? text.startsWith(pattern.chopped(1), Qt::CaseInsensitive) : !text.compare(pattern, Qt::CaseInsensitive);
}

template<class T, class F> QList<T> Where(const QList<T> &all, F fits)
{
    QList<T> found;
    std::ranges::copy_if(all, std::back_inserter(found), fits);
    return found;
}

template<class T, class Key> std::optional<T> One(const QList<T> &all, Key T::*member, const Key &key)
{
    const auto found = std::ranges::find(all, key, member);
    return found == all.end() ? std::nullopt : std::optional(*found);
}

template<class T, class Key> auto OneBy(const QList<T> &all, Key T::*member)
{
    return [&all, member](Key key) { return One(all, member, key); };
}

template<class T, class Key> auto By(const QList<T> &all, Key T::*member)
{
    return [&all, member](Key key) { return Where(all, [&](const T &item) { return item.*member == key; }); };
}

template<class T> auto ByList(const QList<T> &all, QString T::*member)
{
    return [&all, member](QStringList keys) {
        const QSet<QString> wanted(keys.begin(), keys.end());
        return Where(all, [&](const T &item) { return wanted.contains(item.*member); });
    };
}

template<class T> auto ByPattern(const QList<T> &all, QString T::*member)
{
    return [&all, member](QString pattern) { return Where(all, [&](const T &item) { return Matches(item.*member, pattern); }); };
}

QString FassPage(const Drug &drug)
{
    const QString usual = "Texten hör till provkliniken. Läkemedlet är påhittat och finns inte på något apotek.";
    const QList<std::array<QString, 3>> sections{
        {"indication", "Indikationer", usual}, {"contraindication", "Kontraindikationer", usual}, {"dosage", "Dosering", usual},
        {"caution", "Varningar och försiktighet", usual}, {"interaction", "Interaktioner", usual},
        {"pregnancy", "Graviditet", One(pregnancyInfos, &PregnancyCategoryInfo::category, drug.pregnancyCategory).value_or(PregnancyCategoryInfo()).text},
        {"breastfeeding", "Amning", One(lactationInfos, &LactationGroupInfo::lactGroup, drug.lactationGroup).value_or(LactationGroupInfo()).text},
        {"driving", "Trafik", usual}, {"side-effects", "Biverkningar", usual}, {"overdosage", "Överdosering", usual},
        {"pharmacodynamic", "Farmakodynamik", usual}, {"pharmacokinetic", "Farmakokinetik", usual}, {"composition", "Innehåll", usual},
        {"storage", "Hållbarhet och förvaring", usual}, {"packages", "Förpackningar", usual}};
    QString page = QString("<html xmlns=\"http://www.w3.org/1999/xhtml\"><body style=\"font-family: sans-serif\"><h1>%1 %2</h1><p>%3</p>")
                       .arg(drug.tradeName, drug.strengthText, drug.drugFormTextSv);
    for (const auto &[anchor, heading, text] : sections)
        page += QString("<h2><a id=\"%1\" name=\"%1\"></a>%2</h2><p>%3</p>").arg(anchor, heading, text);
    return page + "</body></html>";
}
}

SilSample::SilSample()
{
    forms = {{{{"oralt", "tablett", "en tablett", "tabletter"}}, "TAB", "Tabletter", "Tablett"},
             {{{"oralt", "kapsel", "en kapsel", "kapslar"}}, "KAP", "Kapslar", "Kapsel, hård"},
             {{{"oralt", "ml", "en ml", "ml"}}, "LSN", "Lösningar", "Oral lösning"},
             {{}, "KRM", "Krämer", "Kräm"}};
    for (const QString &line : QString(sampleAtcs).split('|'))
        atcs << Atc{line.section(' ', 0, 0), line.indexOf(' ') == 3 ? 2 : 5, line.section(' ', 1)};
    const auto interaction = [this](const char *severity, int documentation, QStringList drugIds, const char *effect, const char *advice) {
        interactions << Interaction{{documentation, drugIds, int(interactions.size()) + 1, severity}, effect, advice};
    };
    interaction("D", 3, {"D003", "D001"}, "Effekten av Warprov kan öka, med risk för blödning.", "Kombinationen bör undvikas.");
    interaction("D", 4, {"D003", "D002"}, "Effekten av Warprov kan öka kraftigt.", "Kombinationen bör undvikas. Välj ett annat medel.");
    interaction("C", 4, {"D003", "D004"}, "Effekten av Warprov kan minska.", "Följ provsvaren och anpassa dosen.");
    interaction("B", 2, {"D003", "D014"}, "Halten av Warprov kan stiga något.", "Betydelsen är oklar.");
    interaction("C", 2, {"D008", "D009"}, "Medlen förstärker varandras dämpande verkan.", "Ge lägsta möjliga dos.");
    interaction("C", 3, {"D010", "D017"}, "Blodtrycket sänks mindre.", "Följ blodtrycket.");

    QStringList groups;
    const auto groupID = [&](const QString &name) {
        if (!groups.contains(name))
            groups << name;
        return int(groups.indexOf(name)) + 1;
    };
    for (const SampleDrug &sample : sampleDrugs) {
        const QString number = QString("%1").arg(drugs.size() + 1, 3, 10, QChar('0')), strength = sample.strength, substance = sample.substance;
        const QString form = One(forms, &DrugForm::drugFormCode, QString(sample.form))->drugFormTextSv;
        const bool isShared = std::ranges::count(sampleDrugs, substance, [](const SampleDrug &other) { return QString(other.substance); }) > 1;
        const bool interacts = std::ranges::any_of(interactions, [&](const Interaction &known) { return known.head.drugIds.contains('D' + number); });
        const Drug &drug = drugs.emplace_back(Drug{
            .controlClassCode = sample.controlClass, .drugClassificationCode = sample.classification, .drugFormCode = sample.form,
            .drugFormTextSv = form, .drugId = 'D' + number,
            .hasRecommendedArticle = std::ranges::count(sample.packages, SamplePackage::Recommended, &SamplePackage::mark) > 0,
            .interactionStatus = interacts, .interchangeableFlag = isShared ? "Y" : "N", .lactationGroup = sample.lactation,
            .pharmaceuticalFormGroupId = groupID(substance + form), .pregnancyCategory = sample.pregnancy, .prescriptionCode = "1",
            .strengthGroupId = groupID(substance + form + strength), .strengthNumeric = strength.section(' ', 0, 0).replace(',', '.').toFloat(),
            .strengthNumericUnit = strength.section(' ', 1), .strengthText = strength, .substanceGroupId = groupID(substance),
            .substanceGroupName = substance, .tradeName = sample.name});
        atcCodes[drug.drugId] = QString(sample.atc).split(' ');
        products << DistributedDrug{
            .drugFormCode = sample.form, .drugFormTextSv = form, .drugId = drug.drugId, .hasRecommendedArticle = drug.hasRecommendedArticle,
            .interchangeableFlag = drug.interchangeableFlag, .marketingAuthHolder = drugs.size() % 2 ? "Provfarma AB" : "Nordprov AB",
            .nplId = 'N' + number, .strengthNumeric = drug.strengthNumeric, .strengthNumericUnit = drug.strengthNumericUnit,
            .strengthText = strength, .tradeName = sample.name};
        const QString unit = drug.drugFormCode == "LSN" ? "ml" : drug.drugFormCode == "KRM" ? "g" : "st";
        for (int place = 1; const SamplePackage &package : sample.packages) {
            const QString code = number + QString::number(place++);
            const float amount = std::max(1, package.times) * package.size;
            packages << DrugArticle{
                .articleNo = "10" + code, .dddPerPackage = amount / 2, .distributedTradeName = sample.name, .drugId = drug.drugId,
                .isAntiRecommended = package.mark == SamplePackage::AdvisedAgainst, .isRecommended = package.mark == SamplePackage::Recommended,
                .lfnPriceAupPrescription = package.mark == SamplePackage::NoBenefit ? 0 : package.price, .nplId = 'N' + number,
                .nplPackId = 'P' + code, .nplPriceAupPrescription = package.price, .packSizeMultiplier1 = package.times,
                .packSizeNumeric = package.size, .packSizeNumericUnit = unit,
                .packageNoteLfn = package.mark == SamplePackage::Restricted ? "Ingår i förmånen bara när annan behandling har prövats." : "",
                .packageText = QString("%1, %2 %3").arg(unit == "st" ? "Blister" : unit == "g" ? "Tub" : "Flaska").arg(amount).arg(unit)};
        }
    }
    for (const SampleArticle &sample : sampleArticles) {
        const QString number = QString::number(200001 + articles.size()), size = sample.size;
        articles << NoneDrugArticle{.articleGroupCode = sample.group, .articleName = sample.name, .articleNo = number,
                                    .assortmentCode = sample.assortment, .companySupplierName = "Provvård AB",
                                    .packDescription = "Förpackning om " + size, .sellingPrice = sample.price,
                                    .sizeNum = size.section(' ', 0, 0).section('x', -1).toFloat(), .sizeText = size, .sizeUnit = size.section(' ', 1)};
        complements << NoneDrugArticleComplement{.articleNo = number, .controlCode = sample.control, .isDiscounted = true};
    }
}

void SilSample::OfferAt(SoapService &service) const
{
    const auto interactionsOf = [this](const QString &drugId, const std::function<bool(const DrugInteraction &, const QString &other)> &fits) {
        QList<DrugInteraction> found;
        for (const auto &[head, effect, advice] : interactions)
            if (const qsizetype place = head.drugIds.indexOf(drugId); place >= 0 && fits(head, head.drugIds[1 - place]))
                found << head;
        return found;
    };
    service.Offer("getApiVersion", [this] { return version; });
    service.Offer("getDataVersions", [] { return QList<DataVersion>{{1, "Provdata", "2024.1"}, {2, "Provtexter", "2024.1"}}; });
    service.Offer("getAtcsByAtcCode", ByPattern(atcs, &Atc::atcCode));
    service.Offer("getAtcsByDrugId", [this](QString id) { return ByList(atcs, &Atc::atcCode)(atcCodes.value(id)); });
    service.Offer("getLactationGroupInfos", [] { return lactationInfos; });
    service.Offer("getPregnancyCategoryInfos", [] { return pregnancyInfos; });
    service.Offer("getValidRegions", [] { return QList<Region>{{1, "Region Norr"}, {2, "Region Söder"}}; });
    service.Offer("getDrugFormByDrugFormCode", OneBy(forms, &DrugForm::drugFormCode));
    service.Offer("getFassDocByNplId", [this](QString nplId) {
        const auto drug = One(drugs, &Drug::drugId, One(products, &DistributedDrug::nplId, nplId).value_or(DistributedDrug()).drugId);
        return drug ? std::optional(FassDoc{FassPage(*drug), nplId}) : std::nullopt;
    });
    service.Offer("getNoneDrugArticlesByArticleName", ByPattern(articles, &NoneDrugArticle::articleName));
    service.Offer("getNoneDrugArticlesByArticleGroupCode", ByPattern(articles, &NoneDrugArticle::articleGroupCode));
    service.Offer("getNoneDrugArticlesByArticleNoList", ByList(articles, &NoneDrugArticle::articleNo));
    service.Offer("getNoneDrugArticleComplementsByArticleNoList", ByList(complements, &NoneDrugArticleComplement::articleNo));
    service.Offer("getDrugArticlesByDistributedDrugTradeName", ByPattern(packages, &DrugArticle::distributedTradeName));
    service.Offer("getDrugArticlesByNplId", By(packages, &DrugArticle::nplId));
    service.Offer("getDistributedDrugByNplId", OneBy(products, &DistributedDrug::nplId));
    service.Offer("getDistributedDrugsByDrugId", By(products, &DistributedDrug::drugId));
    service.Offer("getDistributedDrugsByDrugIdList", ByList(products, &DistributedDrug::drugId));
    service.Offer("getDistributedDrugsByNplIdList", ByList(products, &DistributedDrug::nplId));
    service.Offer("getDrugByDrugId", OneBy(drugs, &Drug::drugId));
    service.Offer("getDrugsByDistributedDrugTradeName", ByPattern(drugs, &Drug::tradeName));
    service.Offer("getDrugsByAtcCode", [this](QString pattern) {
        return Where(drugs, [&](const Drug &drug) {
            return std::ranges::any_of(atcCodes.value(drug.drugId), [&](const QString &code) { return Matches(code, pattern); });
        });
    });
    service.Offer("getDrugsBySubstanceGroupId", By(drugs, &Drug::substanceGroupId));
    service.Offer("getDrugsByPharmaceuticalFormGroupId", By(drugs, &Drug::pharmaceuticalFormGroupId));
    service.Offer("getDrugsByStrengthGroupId", By(drugs, &Drug::strengthGroupId));
    service.Offer("getDrugsByDrugIdList", ByList(drugs, &Drug::drugId));
    service.Offer("getInteractionsByDrugIdAgainstAll", [=](QString id, QString severity) {
        return interactionsOf(id, [&](const DrugInteraction &known, const QString &) { return known.sevClassification == severity; });
    });
    service.Offer("getInteractionsByDrugIdAgainstList", [=](QString id, QStringList others) {
        return interactionsOf(id, [&](const DrugInteraction &, const QString &other) { return others.contains(other); });
    });
    service.Offer("getShortInteractionsByInteractionIdList", [this](QList<int> ids) {
        QList<ShortInteraction> found;
        for (const auto &[head, effect, advice] : interactions)
            if (ids.contains(head.interactionId))
                found << ShortInteraction{head.interactionId, {{effect, "Medicinsk konsekvens"}, {advice, "Rekommendation"}}};
        return found;
    });
    service.Offer("getControlClassByCode", OneBy(controlClasses, &ControlClass::code));
    service.Offer("getPrescriptionByCode", OneBy(prescriptionCodes, &Prescription::code));
}
