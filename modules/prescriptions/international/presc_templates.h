#pragma once
#include "core/facade/prescriptions/presc.h"
#include "modules/prescriptions/international/presc_record.h"
#include "modules/prescriptions/templatedialogs.h"

// A drug line that is kept to be prescribed again.
struct TZVPrescTemplateInt : PrescDrugText {
    int itemID = 0, parentItemID = 0;
    bool isCommon = false;
    QString name, drugName, description, packageID;
    int treatmentPeriod = 0;            // days

    static std::optional<TZVPrescTemplateInt> Load(int itemID) { return ReadTemplate<TZVPrescTemplateInt>(Ask(&IPresc::GetTemplateItem, itemID)); }
    void WriteTo(Recordset &item) const { ToRow(*this, item); }
    int FindArticle() const;            // its package in the register; -1 for none

    // All but its name and place
    static constexpr auto Fields()
    {
        using R = TZVPrescTemplateInt;
        return std::tuple_cat(PrescDrugText::Fields(), std::tuple{Field{"DrugName", &R::drugName}, Field{"Description", &R::description},
                                                                  Field{"TreatmentPeriod", &R::treatmentPeriod}, Field{"PackageID", &R::packageID}});
    }
};

TemplateServer InternationalTemplates();

using TZVFrameManageTemplateInt = TZVFrameManageTemplate;

class TZVFormManageTemplateInt : public ManageTemplatesDialog {
public:
    explicit TZVFormManageTemplateInt(QWidget *owner, const std::optional<TZVPrescTemplateInt> &toStore = {});
};
