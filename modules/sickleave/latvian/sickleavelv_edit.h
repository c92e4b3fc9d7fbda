#pragma once
#include "controls/fields/monthcalendar.h"
#include "frames/framediagnosis.h"
#include "frames/outputs.h"
#include "modules/record/recordedit.h"
#include "modules/sickleave/choices.h"
#include "modules/sickleave/latvian/sickleavelv_data.h"

class TfrmSickLeaveLvEdit : public RecordEdit<TZVSickLeaveLvData> {
    Q_OBJECT

public:
    explicit TfrmSickLeaveLvEdit(QWidget *parent);

    void InitFrame() override;
    void LoadUserSettings(TRegItem *settings) override;
    bool Save() override;

protected:
    void FillChoices() override;
    void Prepare(RecordRows &opened) override;          // shows it: the form holds more than the row can
    // 'record' stays what the sheet began with; the days of a new one are those that the form proposes, until the user gives his.
    void ShowRecord() override {}
    void ApplySizes() override;
    void StoreInputs() override;
    DataRowID StoreRows() override;
    bool PrintStored() override;

private:
    enum Form { formA = 1, formB };
    enum Reize { firstSickLeave = 1, continuation };

    QWidget *MakeForm();
    void ConnectRules();
    void ShowSheet();
    void Extend();
    void FormChanged();
    void EnableContinuation(bool on);
    void AllowOpenEnd();
    void UpdateDateRanges();
    bool DatesAreLinked() const;
    QList<int> BoldDays(DateTime from, int month) const;
    void CopyDiagnosis();
    void SearchChild();
    std::optional<QList<int>> SelectEmployers();        // no list: he has none
    bool Validate(bool lacksEmployer);
    bool SaveForEach(const QList<int> &employers);
    bool IsExtension() const { return IsNew() && record.extension; }
    bool IsFormA() const { return forms_->checkedId() == formA; }

    NumberedChoices *const forms_ = new NumberedChoices(this), *const reize_ = new NumberedChoices(this);
    NumberedChoices *const status_ = new NumberedChoices(this), *const reasons_ = new NumberedChoices(this);
    Outputs *const outputs_;
    QLabel *LabelRecnoValue;
    QLineEdit *cxMaskRegNumber, *cxTextChildName, *cxMaskChildNumber;
    QComboBox *cxComboContinueLapa;
    QPushButton *ButtonGetChild;
    TFrameDiagnosis *FrameDiagnosis1, *FrameDiagnosis2;
    TZVDropDownMonthCalendar *DateFirstDay, *DateStartDate, *DateEndDate, *DateForwardDate;
    QGroupBox *GroupReferral;
    QPlainTextEdit *cxMemoForward, *cxMemoComment;
    ui::Changes changes_;

    TZVSickLeaveLvSettings settings_;
    std::pair<QString, QString> copiedDiagnosis_;
};
