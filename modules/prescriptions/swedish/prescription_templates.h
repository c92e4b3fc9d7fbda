#pragma once
#include "formats/registers/prescriptions.h"
#include "modules/prescriptions/templatedialogs.h"

// A package of a template.
struct TemplateArticle {
    QString nplPackID;
    std::optional<int> quantity;
    QString package, articleNo;
};

// A drug line that is kept to be prescribed again.
struct TZVPrescTemplate {
    int itemID = 0, parentItemID = 0;
    bool isCommon = false;
    QString name, nplID, drugID, drugName, strength, form, dosage, shortDosage, atcCode, iterationIntervalPeriod, strengthText, quantityText,
        description;
    bool whenNecessary = false, startPackage = false, substitute = false;
    int iteration = 1, iterationInterval = 0;
    QList<TemplateArticle> articles;

    static std::optional<TZVPrescTemplate> Load(int itemID);
    void WriteTo(Recordset &item) const;                // all but its name and place

    static constexpr auto Fields()
    {
        using R = TZVPrescTemplate;
        return std::tuple{
            Field{"NplID", &R::nplID}, Field{"DrugID", &R::drugID}, Field{"DrugName", &R::drugName}, Field{"Strength", &R::strength},
            Field{"Form", &R::form}, Field{"Dosage", &R::dosage}, Field{"ShortDosage", &R::shortDosage},
            Field{"WhenNecessary", &R::whenNecessary}, Field{"AtcCode", &R::atcCode}, Field{"StartPackage", &R::startPackage},
            Field{"Substitute", &R::substitute}, Field{"Iteration", &R::iteration}, Field{"IterationInterval", &R::iterationInterval},
            Field{"IterationIntervalPeriod", &R::iterationIntervalPeriod}, Field{"StrengthText", &R::strengthText},
            Field{"QuantityText", &R::quantityText}, Field{"Description", &R::description}};
    }
};

TemplateServer SwedishTemplates();

// A list with its groups and templates, as a register file has it. An imported list takes the place of the owner's list of that name.
void ExportTemplateList(const TemplateList &list, const ZRKData::TXMLRegPrSvTemplate &to);
void ImportTemplateList(const ZRKData::TXMLRegPrSvTemplate &from, UserID owner);

class TZVFormManageTemplate : public ManageTemplatesDialog {
    Q_OBJECT

public:
    explicit TZVFormManageTemplate(QWidget *owner, const std::optional<TZVPrescTemplate> &toStore = {});

private:
    void Import(UserID owner);
};
