#pragma once
#include "core/session/framedata.h"

class TZVDropDownMonthCalendar;
class TZVTimePicker;

// Lets the user choose the documentation date and the person he documents for. Stands in a dialog or a pop-up form and closes it with
// OK or Cancel. Everything is set before Init.
class TfrmGetDate_WokFor : public QWidget {
    Q_OBJECT
public:
    explicit TfrmGetDate_WokFor(QWidget *parent = nullptr);

    void SetFrameData(TZVFrameData *session) { session_ = session; }
    void SetCaseBookID(CaseBookID id) { caseBook_ = id; }       // whose rules tell for whom the user may document
    void SetPatientID(PatientID id) { patient_ = id; }
    void SetWorkForUser(UserDataID id) { workFor_ = id; }
    void SetDateTime(DateTime date);
    void SetUseTime(bool on);
    void SetPatientPrivate(bool on);
    void SetPrivateOption(int containerKind);           // only a casebook (2) has private entries
    void SetOKOnly(bool cancelAllowed);
    void SetMode(int mode);                             // 1 opening a casebook or "My work", 2 changing an open one, 3 without further choices
    void SetMessage(const QString &text);
    void Init();

    DateTime GetDateTime() const;                       // the day alone unless time is used
    DateTime GetChosen() const;                         // as TZVParty::SetDate takes it
    bool GetUseTime() const;
    bool GetPatientPrivate() const;
    bool GetDefaultInNew() const;                       // new containers begin with this choice
    UserDataID GetWorkForUser() const;                  // -1 for none

private:
    void Accept();
    TZVFrameData *session_ = nullptr;
    CaseBookID caseBook_;
    PatientID patient_;
    UserDataID workFor_;
    const DateTime opened_ = Now();
    QLabel *message_;
    TZVDropDownMonthCalendar *date_;
    TZVTimePicker *time_;
    QCheckBox *useTime_, *private_, *defaultInNew_, *ask_;
    QListWidget *persons_;
    QPushButton *ok_, *cancel_;
};
