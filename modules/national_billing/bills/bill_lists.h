#pragma once
#include "modules/national_billing/bills/agreementlist.h"

class DkCheckList;

// Bills, and how far each has come with the patient and with the health insurance.
class TfrmEconomyDkBills : public DkAgreementList<DkBill> {
    Q_OBJECT

public:
    void InitFrame() override;
    void PrivateUpdate(int value) override;
    void LoadLocalSettings(TRegItem *settings) override;
    void SaveLocalSettings(TRegItem *settings) override;
    QString GetViewName() const override { return viewName_; }

protected:
    enum { colPatientId = 2, colPatientName, colInvoicing = 7, colClaim, colReferral, colCard, colFiller = 12 };
    TfrmEconomyDkBills(QWidget *parent, const QString &viewName, QWidget *states = nullptr);

    virtual Recordset GetBillList() const = 0;
    virtual QString GetReportName() const = 0;
    virtual QString GetListTitle() const { return {}; }

    std::pair<DateTime, DateTime> DateRange() const;
    void RefreshSoon(bool focus);       // when the user has stopped changing the selection

    QWidget *const grpDateSelection;
    TZVDropDownMonthCalendar *const edtFrom, *const edtTo;

private:
    enum DateSelection { dsInterval, dsMonth, dsWeek };
    static QList<Column<DkBill>> Columns(TfrmEconomyDkBills *frame);
    void AddTools();
    void ShowDateSelection();
    void CardWasRead(const QString &news);

    std::vector<DkBill> Load() override;
    void Preview(const DkBill &bill) override;
    void DeleteRows(const std::vector<DkBill> &bills) override;
    bool PrintCard(const DkBill &bill, bool direct) override;
    void PrintList() override;
    void UpdateButtons() override;
    void AgreementChanged() override;

    void Complete();
    void SetCardStatus(PatientCardStatus status);
    template<class Dialog> void Invoice();
    void ChangeBills(const std::vector<DkBill> &bills, const std::function<void()> &change);

    const QString viewName_;
    QComboBox *const cbxDateSelection, *const cbxMonth;
    QSpinBox *const spnYear, *const spnWeek;
    QLabel *const lblWeekDates;
    QTimer selecting_;
    bool canValidate_ = false, focusAfterSelecting_ = false;
};

class TfrmEconomyDkPatientBills : public TfrmEconomyDkBills {
    Q_OBJECT

public:
    explicit TfrmEconomyDkPatientBills(QWidget *parent);

private:
    Recordset GetBillList() const override;
    QString GetReportName() const override { return "EconomyDk_Bill_List_Patient"; }
};

class TfrmEconomyDkMyWorkBills : public TfrmEconomyDkBills {
    Q_OBJECT

public:
    explicit TfrmEconomyDkMyWorkBills(QWidget *parent);

private:
    Recordset GetBillList() const override;
    QString GetReportName() const override { return "EconomyDk_Bill_List_MyWork"; }
    QString GetListTitle() const override;
    int Statuses() const;

    DkCheckList *const clbBillSelection;
};
