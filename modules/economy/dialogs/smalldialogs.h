#pragma once
#include "controls/fields/monthcalendar.h"
#include "controls/lists/treelist.h"
#include "core/base/ids.h"
#include "frames/framediagnosis.h"

class TFormHotKeys : public TZVStoredPosForm {
    Q_OBJECT
public:
    TFormHotKeys();
};

class TFormVisitdate : public TZVStoredPosForm {
    Q_OBJECT

public:
    explicit TFormVisitdate(DateTime date);
    DateTime GetDate() const { return calendar_->GetDate(); }

private:
    TZVMonthCalendar *const calendar_;
};

// The patients who all get the same payment.
class TFormGroupRegistration : public TZVStoredPosForm {
    Q_OBJECT

public:
    struct Member {
        PatientID patientID;
        QString name;
        DateTime visitDate;
    };
    TFormGroupRegistration(QWidget *owner, DateTime visitDate);

    void AddPatient(PatientID patient);
    const std::vector<Member> &Members() const { return members_; }     // after OK

private:
    bool Check();
    const DateTime visitDate_;          // of whom is added
    TZVTreeList *const list_;
    std::vector<Member> members_;
};

// Whether a card payment is paid back to the card or in cash.
class TFormRefundType : public TZVStoredPosForm {
    Q_OBJECT

public:
    TFormRefundType();
    int RefundKind = 0;                                 // the kind of payment; 0: the dialog was closed without a choice
};

struct SessionReportOptions {
    bool print = true, showSummary = true, showEvents = false, showByItem = false, showByArticle = false;
};

class TFormCloseSessionConfirm : public TZVStoredPosForm {
    Q_OBJECT

public:
    TFormCloseSessionConfirm();
    SessionReportOptions Options() const;

private:
    QCheckBox *const print_, *const byArticle_, *const events_, *const byItem_, *const summary_;
};

// Borrows the item tree of a report while the user ticks what the report covers; the tree goes back, hidden, with the dialog.
class TFormEditItemReport : public TZVStoredPosForm {
    Q_OBJECT

public:
    explicit TFormEditItemReport(TZVTreeList *itemTree);
    ~TFormEditItemReport() override;
    void reject() override;                             // the ticks are as before

    QCheckBox *const CheckBoxFilterPaymentList;

private:
    const QPointer<TZVTreeList> tree_;
    const QPointer<QWidget> home_;
    std::vector<TZVTreeListRow *> ticked_;
};

// A diagnosis for an article line, typed or taken from the user's short list.
class TFormEcSelectDiagnose : public TZVStoredPosForm {
    Q_OBJECT

public:
    explicit TFormEcSelectDiagnose(const TPatDiaRec &stored = {});

    QLineEdit *const EditDiagnosisCode, *const EditDiagnoseText;
    void SetShortList(const QString &lines);            // "J45.1. Asthma"
    QString GetShortList() const;

protected:
    void changeEvent(QEvent *event) override;
    bool eventFilter(QObject *object, QEvent *event) override;

private:
    void SaveToShortList();
    QComboBox *const cxComboBoxShortList;
    QCheckBox *const CheckBoxSave;
    bool activated_ = false;
};

// The user's printer for a kind of payment on this computer; empty when none is chosen. With 'ask' the user chooses the printers of all kinds first.
QString SelectPrinter(int ecPaymentType, bool ask);
