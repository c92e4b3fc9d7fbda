#pragma once
#include "controls/lists/rowmodel.h"
#include "framework/storedposform.h"
#include "modules/national_billing/bills/economydk_data.h"

// Asks for the day on which bills count as completed: it decides which collective bill takes them.
class TfrmEconomyDk_Bill_Complete : public TZVStoredPosForm {
    Q_OBJECT

public:
    TfrmEconomyDk_Bill_Complete(QWidget *owner, DateTime earliest, DateTime date);
    DateTime GetDate() const;           // empty: the bills are not completed

private:
    bool Check();

    const DateTime earliest_;
    TZVDropDownMonthCalendar *const edtDate;
    bool wasNoDate_ = false;            // what was typed last
};

// Forms the claim of a week or a month, and opens it to be sent.
class TfrmEconomyDkModal_Collective_Bill : public TZVStoredPosForm {
    Q_OBJECT

public:
    TfrmEconomyDkModal_Collective_Bill(QWidget *owner, TZVEconomyDkData &module, int agreement);

private:
    void AgreementChanged();
    void ShowPeriod();
    bool Create();

    TZVEconomyDkData &module_;
    bool monthly_ = false;
    QComboBox *const cbxAgreement, *const cbxMonth;
    QSpinBox *const spnYear, *const spnWeek;
    QLabel *const lblWeekDates;
};

// Chooses one of the patient's referrals for a bill.
class TfrmEconomyDkBillReferrals : public TZVStoredPosForm {
    Q_OBJECT

public:
    TfrmEconomyDkBillReferrals(QWidget *owner, int agreement, PatientID patient, int current);
    std::optional<DkReferral> GetReferral() const;      // none when he has none

private:
    TZVTreeList *const TreeList;
    RowModel<DkReferral> rows_;
};

// Which of a patient's uncompleted bills an appointment goes on.
class TfrmEconomyDk_Choose_Bill : public TZVStoredPosForm {
    Q_OBJECT

public:
    TfrmEconomyDk_Choose_Bill(QWidget *owner, std::vector<DkBill> bills, DateTime visit);
    int GetBillID() const;              // or TZVEconomyDkData::newBill

private:
    static QList<Column<DkBill>> Columns();

    TZVTreeList *const TreeList;
    RowModel<DkBill> rows_;
};


// Columns that several lists have.
QList<Column<DkReferral>> ReferralColumns(bool withPatient);
Column<DkBill> BillDateColumn(int width);
Column<DkBill> BillTimeColumn(int width);
Column<DkBill> CareProviderColumn(int width);
Column<DkBill> BillReferralColumn();

// A picture of EconomyDk_Images, by which the column sorts.
template<class R> Column<R> StateColumn(const QString &name, std::function<int(const R &)> image)
{
    Column<R> column = Column<R>(name, {}, 23, &R::id, [image](const R &row) { return QString::number(image(row)); }).ByText().Images(&EconomyDk_Images(), image);
    column.text = [](const R &) { return QString(); };
    return column;
}
