#pragma once
#include "modules/prescriptions/formeditor.h"
#include "modules/prescriptions/swedish/pharmacyform.h"
#include "modules/prescriptions/swedish/prescription_checks.h"
#include "modules/prescriptions/swedish/prescription_data.h"
#include "modules/prescriptions/swedish/prescription_drug.h"
#include "modules/prescriptions/swedish/prescription_search.h"

class TZVPrescriptionFass;

// The Swedish form. Paper and message are in prescription_save.cpp.
class TfrmPrescriptionEdit : public OfModule<TZVPrescriptionData, PharmacyForm<FormEditor>> {
    Q_OBJECT

public:
    explicit TfrmPrescriptionEdit(QWidget *parent = nullptr);
    ~TfrmPrescriptionEdit() override { DeletePages(); }

    void SaveUserSettings(TRegItem *settings) override;

private:
    bool MakePages() override;
    void FillOutputs(bool withElectronic) override { FillOutputTypeCombo(cmbOutput, withElectronic ? 1 : 2); }
    void TakeSettings() override;
    void TakePatientDefaults() override;
    void ShowFormHead(const Recordset &head) override;
    std::unique_ptr<FormLine> MakeStoredLine(const StoredLine &stored, PrescLineOrigin origin) override;

    // Lines
    template<class Line> std::unique_ptr<Line> MakeLine(PrescLineType type, PrescLineOrigin origin, const auto &...more)
    {
        auto line = std::make_unique<Line>(LineSetup{type, origin, StartDate(origin)}, more...);
        on(line.get(), &Line::StoreTemplate, this, [this, line = line.get()](int itemID) { ManageTemplates(line, itemID); });
        return line;
    }
    std::unique_ptr<TZVPrescriptionDrug> MakeDrugLine(const sil::Drug &drug, const QString &nplID, PrescLineOrigin origin);
    bool HasRoom();
    void AddDrug(const ChosenDrug &chosen, const std::optional<TZVPrescTemplate> &from = {});
    void AddTemplate(int itemID);
    void miFreeDrugClick(PrescLineType type);

    // Pages and templates
    TZVInteractionList ReadTaken() override;
    ChosenDrug DrugInFront() const;
    void ShowFass(const QString &anchor) override;
    void ShowInteractions(bool ofThisPatient) override;
    void ManageTemplates(TZVPrescriptionBase *line, int itemID);

    // Saving
    Recordset PrintRows() const override;
    SendRequest LinesToSend() const override;
    void StoredNew() override;
    bool SendStored() override { return SendPrescriptionMessage(dataRowID); }

    QAction *PanelApoDosImage;
    TZVPrescriptionSearch *search_ = nullptr;
    TZVPrescriptionFass *fass_ = nullptr;

    std::unique_ptr<PrescribingChecks> checks_;
    DrugLineServices services_{};
    ChosenDrug pageDrug_;                               // whose FASS text or interactions are shown
};
