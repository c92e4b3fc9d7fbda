#pragma once
#include "modules/prescriptions/swedish/prescription_line.h"

class ClassMark;
class PrescribingChecks;
class TZVPrescriptionInteraction;
class TZVTreeList;
class TZVTreeListRow;

// What the lines of one form ask.
struct DrugLineServices {
    SilClient sil;
    TZVPrescriptionInteraction *interaction;
    PrescribingChecks *checks;
    Recordset dosageCodes;
};

// A drug of SIL with its packages. A classified one goes on the special form.
class TZVPrescriptionDrug : public TZVPrescriptionBase {
    Q_OBJECT

public:
    TZVPrescriptionDrug(const LineSetup &setup, const DrugLineServices &services, const sil::Drug &silDrug, const QString &nplID);

    void FillNew(const QString &preselectedNplPackID, const std::optional<TZVPrescTemplate> &from);
    void LoadStoredDrug(const StoredLine &stored);

    QString DisplayName() const override { return drug.DisplayName(); }
    bool MayBePrescribed() const override;
    void AfterLoad() override;
    void FocusFirstField() override;
    Amount GetLineCost() const override;
    bool HasInteraction() const override;
    void CheckInteractions() override;
    void ShowCautions(PatientCautions &cautions) override;
    TZVPrescTemplate FillTemplate() const override;

private:
    QStringList AtcCodes() const override { return atcCodes_; }
    Faults FindFaults() const override;
    Faults FormFaults() const;
    Faults DispensingFaults() const;
    bool IsSpecial() const override { return LineType == ltDrugX; }
    std::vector<PrescPackage> Packages(int sortOrder) const override;
    QDate DispenseBefore() const override;
    void PrintAmount(Recordset &row) const override;
    void MakePackageList();
    void ReadSil();
    TZVTreeListRow *AddArticleRow(const sil::DrugArticle &article);
    void ShowStoredPackage(const PrescPackage &package);
    void CalculatePeriod();
    void FollowPackages();
    bool HasCalculatedEnd() const;
    void SetRecepieStatus();

    const sil::Drug silDrug;
    const DrugLineServices services_;
    const QString nplID_;
    QStringList atcCodes_;
    QList<sil::DrugArticle> articles_;          // one for each row of the package list
    DateTime calculatedEnd_;                    // which the prescriber has not typed
    QDate formerEnd_;                           // which stood there before

    QLabel *const Label7, *const ImagePrescriptionRequired, *const ImageNarcotica;
    ClassMark *const sbInter, *const sbPregnant, *const sbBreastFeed;
    TZVTreeList *const TreeListArticle;
    QCheckBox *const cbCalculatePeriod;
    TZVDropDownMonthCalendar *const CalendarDispense;
};
