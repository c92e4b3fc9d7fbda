#include "modules/child_health/development/agesteps.h"
#include "core/session/framedata.h"
#include "framework/modulesettings.h"

namespace {
constexpr struct {
    const char *element, *caption;
} categories[] = {{"", ""}, {"ThickMovement", "Grovmotorik"}, {"FineMovement", "Finmotorik"}, {"CommunicationAndPlay", "Kommunikation och lek"},
                  {"SenceDevelopment", "Kognitiv utveckling"}, {"Language", "Språk"}, {"Audio", "Hörsel"}, {"Vision", "Syn"}, {"RU", "R/U"}};

// Every step ends with the same six rows.
QList<AgeStepRow> WithSenses(const QList<AgeStepRow> &milestones)
{
    return milestones + QList<AgeStepRow>{
        {dcLanguage, "Språk", "Spr", "chkSprRemark"},
        {dcAudio, "Höger", "HorsHo", "chkHorsRemarkHo"},
        {dcAudio, "Vänster", "HorsVa", "chkHorsRemarkVa"},
        {dcVision, "Höger", "SynHo", "chkSynRemarkHo"},
        {dcVision, "Vänster", "SynVa", "chkSynRemarkVa"},
        {dcRU, "R/U", "Ru", "chkRuRemark"}};
}
}

const AgeStep *FindAgeStep(int examType)
{
    static const AgeStep steps[ageStepCount] = {
        {"4 veckor", "TZVCDFourWeeks", "FourWeekValues", WithSenses({
            {dcThickMovement, "Symmetrisk spontanmotorik", "GrovSym", "chkGrovSymRemark"},
            {dcCommunicationAndPlay, "Fixerar", "KomFix", "chkKomRemarkFix"},
            {dcCommunicationAndPlay, "Följer bollen med blicken", "KomFol", "chkKomRemarkFol"}})},
        {"6-8 veckor", "TZVCDSixEightWeeks", "SixEightWeekValues", WithSenses({
            {dcThickMovement, "Håller upp huvudet i bukläge", "GrovHall", "chkGrovHallRemark"},
            {dcThickMovement, "Öppnar händerna", "GrovOpp", "chkGrovRemarkOpp"},
            {dcCommunicationAndPlay, "Svarsleende", "KomLe", "chkKomRemarkLe"},
            {dcCommunicationAndPlay, "Svarsljud", "KomLju", "chkKomRemarkLju"}})},
        {"6 månader", "TZVCDSixMonths", "SixMonthWeekValues", WithSenses({
            {dcThickMovement, "Vänder runt", "GrovVan", "chkGrovVanRemark"},
            {dcThickMovement, "Drar sig upp mot sittande", "GrovDra", "chkGrovRemarkDra"},
            {dcFineMovement, "Flyttar föremål mellan händerna", "FinFly", "chkFinRemarkFly"},
            {dcCommunicationAndPlay, "Tittar efter tappad leksak", "KomTit", "chkKomRemarkTit"},
            {dcCommunicationAndPlay, "Jollrar nyanserat", "KomJol", "chkKomRemarkJol"}})},
        {"8 månader", "TZVCDEightMonths", "EightMonthValues", WithSenses({})},
        {"10 månader", "TZVCDTenMonths", "TenMonthValues", WithSenses({
            {dcThickMovement, "Reser sig, går utmed (möbler)", "GrovRes", "chkGrovRemarkRes"},
            {dcFineMovement, "Pincettgrepp", "FinPin", "chkFinRemarkPin"},
            {dcCommunicationAndPlay, "Förstår enstaka ord", "KomFor", "chkKomRemarkFor"},
            {dcCommunicationAndPlay, "Leker tittut", "KomLek", "chkKomRemarkLek"},
            {dcCommunicationAndPlay, "Slår två klossar mot varandra", "KomSla", "chkKomRemarkSla"}})},
        {"18 månader", "TZVCDEighteenMonths", "EighteenMonthValues", WithSenses({
            {dcThickMovement, "Går säkert utan stöd", "GrovGar", "chkGrovGarRemark"},
            {dcFineMovement, "Bygger torn av 2-3 klossar", "FinByg", "chkFinRemarkByg"},
            {dcFineMovement, "Klotterritar", "FinKlo", "chkFinRemarkKlo"},
            {dcCommunicationAndPlay, "Talar 8-10 ord", "KomTal", "chkKomRemarkTal"},
            {dcCommunicationAndPlay, "Förstår fler än 8-10 ord", "KomFor", "chkKomRemarkFor"},
            {dcCommunicationAndPlay, "Gömmalek", "KomGom", "chkKomRemarkGom"},
            {dcSenceDevelopment, "Pekar ut kroppsdelar", "KogPek", "chkKogRemarkPek"},
            {dcSenceDevelopment, "Hämtar föremål på uppmaning", "KogHam", "chkKogRemarkHam"}})},
        {"2,5-3 år", "TZVCDTwoThreeYears", "TwoThreeYearValues", WithSenses({
            {dcThickMovement, "Hoppar på hela fotsulan", "GrovHop", "chkGrovRemarkHop"},
            {dcThickMovement, "Sparkar boll", "GrovSpa", "chkGrovRemarkSpa"},
            {dcFineMovement, "Cirkelklotter", "FinCir", "chkFinRemarkCir"},
            {dcCommunicationAndPlay, "Talar 2-3 ordsatser", "KomTal", "chkKomRemarkTal"},
            {dcCommunicationAndPlay, "Lyssnar gärna på sagor", "KomLys", "chkKomRemarkLys"},
            {dcCommunicationAndPlay, "Enkla rollekar", "KomEnk", "chkKomRemarkEnk"},
            {dcSenceDevelopment, "Benämner och använder föremål", "KogBen", "chkKogRemarkBen"}})},
        {"4 år", "TZVCDFourYears", "FourYearValues", WithSenses({
            {dcThickMovement, "Går balansgång", "GrovGar", "chkGrovGarRemark"},
            {dcFineMovement, "Ritar huvudfoting", "FinRit", "chkFinRemarkRit"},
            {dcFineMovement, "Trär pärlor på tråd", "FinTra", "chkFinRemarkTra"},
            {dcFineMovement, "Imiterar kors", "FinImi", "chkFinRemarkImi"},
            {dcCommunicationAndPlay, "Förstår flerledade instruktioner", "KomFor", "chkKomRemarkFor"},
            {dcCommunicationAndPlay, "Samleker", "KomSam", "chkKomRemarkSam"},
            {dcSenceDevelopment, "Kan färger", "KogKan", "chkKogRemarkKan"},
            {dcSenceDevelopment, "Räknar 3 föremål", "KogRak", "chkKogRemarkRak"}})},
        {"5-6 år", "TZVCDFiveSixYears", "FiveSixYearValues", WithSenses({
            {dcThickMovement, "Står på ett ben 10-20 sekunder", "GrovSta", "chkGrovRemarkSta"},
            {dcThickMovement, "Hoppar på ett ben", "GrovHop", "chkGrovRemarkHop"},
            {dcFineMovement, "Klipper cirkel", "FinKli", "chkFinRemarkKli"},
            {dcFineMovement, "Kopierar geometriska figurer", "FinKop", "chkFinRemarkKop"},
            {dcCommunicationAndPlay, "Lyssnar och förstår berättelser utan bilder", "KomLys", "chkKomRemarkLys"},
            {dcCommunicationAndPlay, "Berättar begripligt", "KomBer", "chkKomRemarkBer"},
            {dcCommunicationAndPlay, "Leker med jämnåriga", "KomLek", "chkKomRemarkLek"},
            {dcSenceDevelopment, "Räknar 10 fingrar", "KogRak", "chkKogRemarkRak"},
            {dcSenceDevelopment, "Ritar människor med 5 detaljer", "KogRit", "chkKogRemarkRit"},
            {dcSenceDevelopment, "Väntar på sin tur", "KogVan", "chkKogRemarkVan"}})},
    };
    return examType >= 1 && examType <= ageStepCount ? &steps[examType - 1] : nullptr;
}

QString GetExamTypeName(int examType)
{
    const AgeStep *const step = FindAgeStep(examType);
    return step ? step->name : QString();
}

QString GetCategoryCaption(int category)
{
    return category > dcNone && category <= dcRU ? categories[category].caption : "";
}

DevelopmentCategory CategoryFromElementName(const QString &name)
{
    for (int category = dcThickMovement; category <= dcRU; ++category)
        if (name == categories[category].element)
            return DevelopmentCategory(category);
    return dcNone;
}

QStringList AnswersOf(DevelopmentCategory category)
{
    return category == dcRU ? QStringList{"", "R", "U"} : category >= dcLanguage ? QStringList{"", "0", "X"} : QStringList{"", "+", "-", "M"};
}

ChildDevelopmentXML::TXMLDevelopmentItemList ItemsOf(const TXMLChildDevelopmentXSD &document, DevelopmentCategory category)
{
    return {document, categories[category].element};
}

QList<ExaminationItem> ReadItems(const TXMLChildDevelopmentXSD &document)
{
    QList<ExaminationItem> items;
    int places[dcRU + 1] = {};
    for (const TXMLNode node : document.ChildNodes()) {
        if (!node.IsElement())
            continue;
        const DevelopmentCategory category = CategoryFromElementName(node.NodeName());
        const auto item = node.As<ChildDevelopmentXML::TXMLDevelopmentItem>();
        items << (category ? ExaminationItem{category, places[category]++, item.Name(), item.Value(), item.Comment(), item.Remark()} : ExaminationItem());
    }
    return items;
}

QList<ExaminationItem> ItemsOfRows(const AgeStep &step, const TXMLChildDevelopmentXSD &document)
{
    const QList<ExaminationItem> stored = ReadItems(document);
    QList<ExaminationItem> items;
    int places[dcRU + 1] = {};
    for (const AgeStepRow &row : step.rows) {
        const int place = places[row.category]++;
        const auto item = std::ranges::find_if(stored, [&](const ExaminationItem &one) { return one.category == row.category && one.place == place; });
        items << (item == stored.end() ? ExaminationItem{row.category, place} : *item);
    }
    return items;
}

TChildDevSettingValuesArray TZVChildDevelopmentSettings::GetValues(const AgeStep &step) const
{
    TZVVarArray stored;
    ReadStrings(step.settingsValue, stored);
    TChildDevSettingValuesArray values;
    for (const QVariant &value : stored)
        values << value.toInt();
    return values;
}

void TZVChildDevelopmentSettings::SetValues(const AgeStep &step, const TChildDevSettingValuesArray &values) const
{
    WriteStrings(step.settingsValue, TZVVarArray(values.begin(), values.end()));
}

TRegItem *GetChildDevelopSettingsNode()
{
    return ModuleSettings(miChildDevelop).GetNode();
}
