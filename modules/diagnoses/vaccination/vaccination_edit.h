#pragma once
#include "controls/fields/numberfield.h"
#include "modules/diagnoses/vaccination/vaccination_data.h"
#include "modules/record/cautions.h"
#include "modules/record/recordedit.h"
#include "modules/record/warnsinboth.h"

class TZVImageViewList;
class TZVPreViewSlide;

// An entry of the vaccine register: what is usual for a vaccine.
struct Vaccine {
    QString name, disease, description, quantity, manufacturer, atc, infoURL;
    TermID administration, location;

    static constexpr auto Fields()
    {
        return std::tuple{Field{"Name", &Vaccine::name}, Field{"Disease", &Vaccine::disease}, Field{"Description", &Vaccine::description},
                          Field{"Quantity", &Vaccine::quantity}, Field{"AdministrationID", &Vaccine::administration}, Field{"LocationID", &Vaccine::location},
                          Field{"Manufacturer", &Vaccine::manufacturer}, Field{"ATC", &Vaccine::atc}, Field{"InfoURL", &Vaccine::infoURL}};
    }
};

// Empty, "-" for a dose without number, or 1 to 19.
class DoseEdit : public NumberBox<QSpinBox> {
public:
    DoseEdit();
    std::optional<int> Dose() const { return value() < 0 ? std::nullopt : std::optional(value()); }
    void SetDose(std::optional<int> dose);

protected:
    QString textFromValue(int value) const override { return value < 0 ? QString() : value ? QString::number(value) : "-"; }
    int valueFromText(const QString &text) const override { return text.isEmpty() ? -1 : text.toInt(); }
    QValidator::State Read(QString &text, int &) const override;
};

// A new registration has a row for each vaccine of the register, with what is usual for it. Those that are ticked are stored.
class TfrmVaccinationEdit : public WarnsInBoth<RecordEdit<TZVVaccinationData>> {
    Q_OBJECT

public:
    explicit TfrmVaccinationEdit(QWidget *parent);

    bool Save() override;
    void LoadUserSettings(TRegItem *settings) override;
    void SaveUserSettings(TRegItem *settings) override;
    void Notify(int message, TModuleID sender, int value) override;

protected:
    void FillChoices() override;
    void Prepare(RecordRows &opened) override;
    void ShowInList(TZVTreeListRow &row) const override;
    void ShowRecord() override;
    void StoreInputs() override;
    void UpdateButtons() override;
    bool IsBlank() const override { return false; }
    DataRowID StoreRows() override;

private:
    QWidget *MakeVaccines();
    QWidget *MakeInformation();
    Vaccine InRegister(const QString &name) const;
    void ShowConcerns();
    QStringList OnlyTyped() const;              // vaccines at which something was written, and that are not ticked

    std::vector<Vaccine> vaccines_;
    std::vector<Vaccination> usual_;            // what the rows of a new registration begin with
    QHash<TermID, QString> terms_;
    PatientCautions cautions_;
    QSet<QString> given_;                       // the vaccines that are ticked
    TZVImageViewList *const concerns_;          // shown when the patient has a warning or attention on the vaccine in focus or a ticked one
    QAction *sbWarning, *sbAttention;
    TZVTreeList *TreeList;
    TZVPreViewSlide *VaccinePreViewSlide;
    QLabel *lblPreViewVaccine, *HyperLink, *lblDescriptionText;
    DoseEdit *edtDose;
    QComboBox *cmbAdmin, *cmbLocation, *edtBatch;
    QCheckBox *chkCounterYes, *chkCounterNo;
};
