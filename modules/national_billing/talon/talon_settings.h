#pragma once
#include "frames/patientpropertyframe.h"
#include "frames/shownrows.h"
#include "framework/settingsframe.h"
#include "modules/national_billing/talon/talon_dialogs.h"

class TZVTalonSettingsFrame : public TZVSettingsFrame {
    Q_OBJECT

public:
    explicit TZVTalonSettingsFrame(QWidget *parent);

    QString GetPageCaption(int index) const override { return QStringList{tr("Client"), tr("Report"), tr("Referral")}.value(index); }
    void ShowPage(int index) override { pages_->setCurrentIndex(index); }
    void LoadSettings() override;
    void SaveSettings() override;
    void CancelSettings() override {}

private:
    QLayout *ClientPage();
    QLayout *ReportPage();
    QLayout *ReferralPage();
    void ShowReferral(const TTalonReferral &referral);
    void EditReferral(std::optional<int> place);        // behind the last one for a new one; none ends the editing
    void ReferralFieldsValid();
    void SaveReferral();
    void DeleteReferral();

    QStackedWidget *const pages_;
    QComboBox *ComboEpisode, *ComboKPV_KODS, *ComboSpecialityCode, *ComboUnitType, *ComboUserCode, *ComboUnitCode, *referralSpeciality_;
    QLineEdit *EditUserSerie, *alias_, *referralCode_, *referralUnit_;
    QCheckBox *autoPopup_;
    TalonContactChoice *contactType_;
    QRadioButton *toFile_, *toOutbox_;
    QGroupBox *administrator_;
    QListWidget *ListReferral;
    QPushButton *ButtonSaveReferral;
    QList<TTalonReferral> referrals_;
    std::optional<int> edited_;
};

// What every new Talon of a patient begins with.
class TfrmTalonPatientAttributes : public TZVPatientPropertyFrame {
    Q_OBJECT

public:
    explicit TfrmTalonPatientAttributes(QWidget *parent);

    void Activate() override;
    void Revert() override;
    void Save() override;

private:
    QListWidget *const groups_;
    QComboBox *const ComboPayer, *const ComboInsurance, *const ComboTerritory;
    ShownRows shown_;
};
