#pragma once
#include "controls/lists/treelist.h"
#include "frames/editframe.h"
#include "framework/ofmodule.h"
#include "modules/national_billing/talon/talon_data.h"

class TfrmTalonEdit : public OfModule<TZVTalonData, EditFrame> {
    Q_OBJECT

public:
    explicit TfrmTalonEdit(QWidget *parent);

    void InitFrame() override;
    void PrivateUpdate(int value) override;
    void SetHasFocus(bool on) override;

protected:
    void FillChoices() override;
    Recordsets NewRows() override;
    Recordsets LoadRows() override;
    void ShowRows() override;
    bool MayBeSaved() override { return ValidateTalon(); }
    void WriteRows(Recordsets &copies) override;
    std::optional<RowKey> StoreRows(const Recordsets &copies) override;
    void Announce(bool isNew) override;

private:
    struct CodeField {
        QComboBox *box;
        const char *field;
    };
    struct Contacts {
        QSpinBox *total, *emergency;
    };

    QWidget *GeneralPage();
    QWidget *AdditionalPage();
    QComboBox *CodeBox(const char *name, const INameValue &codes, const QString &hint);
    QPushButton *Button(const char *name, const QString &caption, std::function<void()> click);
    QList<CodeField> CodeFields() const;        // in the order in which they are checked

    void PrepareNewTalon();
    void LoadTalon();
    PatientID PatientOfTalon() const;
    bool LoadPatientAttributes();               // false when they are those that were shown already
    void ShowTerritory(const QString &territory, const QStringList &groups);
    bool IsTodayCounted() const;
    void CountContact();
    TZVTreeListRow *AddDiagnosis(const QString &code, const QString &name, bool isMain = false, bool complication = false);
    void AddManipulation(const QString &code, int count);
    void AddDiagnosesFromMessage(TModuleID sender, const QString &xml);
    void FindPatientDiagnosis();
    void SelectManipulations();
    void RemoveRow(TZVTreeList *list);
    bool ValidateTalon();
    bool Refuse(QWidget *field, const QString &why);

    QTabWidget *pages_;
    QLabel *number_;
    QComboBox *ComboKPV_KODS, *ComboEpisode, *ComboPayer, *ComboInsurance, *ComboTerritory, *ComboSpecialityCode, *ComboUnitType;
    QComboBox *ComboSender, *ComboSpecialityCodeSender;
    TZVDropDownMonthCalendar *DateTalonStart, *DateTalonEnd;
    QLabel *groupNames_;
    TZVTreeList *cxTLDia, *cxTLMani;
    QPushButton *ButtonNewDiagnose;
    std::array<Contacts, 3> contacts_;          // by TalonContactType
    QButtonGroup *referral_;
    QLineEdit *EditCodeSender, *EditUnitCodeSender;
    QPlainTextEdit *comment_;

    TZVTalonSettings settings_;                 // of the user for whom the party works
    QList<TTalonReferral> senders_;
    QStringList attributes_, groups_;           // the patient's, as last read; no attributes when he has none
};
