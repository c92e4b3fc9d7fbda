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
    void ApplySizes() override;
    void StoreInputs() override;
    DataRowID StoreRows() override;
    void Sign() override;
    bool PrintStored() override;
    bool eventFilter(QObject *object, QEvent *event) override;

private:
    enum Form { formA = 1, formB };
    enum Reize { firstSickLeave = 1, continuation };

    QWidget *MakeForm();
    void ConnectRules();
    void ShowSheet(const SickLeaveSheet &sheet);
    void Extend();
    void FormChanged();
    void EnableContinuation(bool on);
    void AllowOpenEnd();
    DateTime GivenDate(const TZVDropDownMonthCalendar *field, DateTime otherwise) const;
    void UpdateDateRanges();
    bool DatesAreLinked() const;
    QList<int> BoldDays(DateTime from, int month) const;
    void CopyDiagnosis();
    void SearchChild();
    std::optional<QList<int>> SelectEmployers();        // no list: he has none
    bool TakeTypedDates();
    bool Validate(bool lacksEmployer);
    QList<DataRowID> AlikeForOthers() const;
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
    std::optional<SickLeaveSheet> extended_;
    std::map<const QObject *, DateTime> givenDates_;    // stored or entered, while the limits may let in only the nearest day
    std::pair<DateTime, DateTime> refusedPeriod_;       // by now the user has seen that it is another one than he gave
    std::pair<QString, QString> copiedDiagnosis_;
    QList<int> employers_;                              // of the save that is under way
    struct Copy {
        int stored = 1, onPaper = 0;                    // versions: the last one from here, and the printed one
    };
    std::map<DataRowID, Copy> others_;                  // a new sheet's, for the other employers
    bool formBWasChosen_ = false;
};
