#pragma once
#include "core/base/datetime.h"
#include "framework/storedposform.h"

class TZVTimePicker;

// "Reason for cancellation"
class TfrmCancelList : public TZVStoredPosForm {
    Q_OBJECT

public:
    explicit TfrmCancelList(QWidget *owner, const QString &appointments = {});       // named above the reasons
    int GetReasonID() const;            // -1 without one

private:
    QListWidget *const lstTerm;
};

// One block of slots for a single day.
class TFormTemplateOverride : public TZVStoredPosForm {
    Q_OBJECT

public:
    static constexpr int emptyDay = 5;  // what "Set to empty day" ends it with

    explicit TFormTemplateOverride(QWidget *owner);

    QComboBox *const cxColorComboBox1;  // the types; the caller fills it

    void SetHeaderRow(const QString &text) { lblHeaderRow->setText(text); }
    void SetStart(DateTime start);
    void SetSlotDuration(int minutes);
    void SetSlotCount(int count);
    void SelectType(int code) { cxColorComboBox1->setCurrentIndex(cxColorComboBox1->findData(code)); }
    DateTime GetStartTime() const { return start_; }
    DateTime GetEndTime() const { return start_.AddMinutes(duration_ * count_); }
    int GetSlotDuration() const { return duration_; }
    int GetSlotCount() const { return count_; }

private:
    void FieldChanged();
    void ShowBlock();

    QLabel *const lblHeaderRow, *const lblHeaderDate;
    TZVTimePicker *const StartTimePicker, *const EndTimePicker;
    QSpinBox *const SpinEditSlotDuration, *const SpinEditSlotCount;
    DateTime start_ = Today();
    int duration_ = 5, count_ = 1;
    bool showing_ = false;
};

// Ends with mrAbort when the user will not overwrite the view of that name.
class TSaveNamedPlannerViewDlg : public TZVStoredPosForm {
    Q_OBJECT

public:
    explicit TSaveNamedPlannerViewDlg(QWidget *owner);
    void AddName(const QString &name);
    QString GetName() const { return ZVComboBox1->currentText().trimmed(); }

private:
    QComboBox *const ZVComboBox1;
};
