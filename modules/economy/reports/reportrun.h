#pragma once
#include "modules/economy/reports/reportevaluation.h"
#include "modules/economy/reports/reportpickers.h"

class DataGrid;
class TThisEcSession;
class TZVDropDownMonthCalendar;

// The rows of "Economy_Report". Nine result columns are always there, so that one printout serves all reports that have no more.
struct EcReportPrintData {
    explicit EcReportPrintData(const TEcReport &report);

    Recordset items, head, columnNames;
    Recordset cells;                    // one row for each figure: by these a printout can show any number of columns
};

// Chooses, edits and runs the reports and lists of an economy module, or its instant report.
class TFrameReport : public QWidget {
    Q_OBJECT

public:
    // The session names the module; its cash register and its session, where it has them, are the first selection.
    TFrameReport(const TThisEcSession &session, const QString &ecUnitCaption, bool instant);

    // All four are needed.
    std::function<void(int type, int index)> OnShowResult;
    std::function<void(DateTime to, DateTime from)> OnAutoReport;
    std::function<void(int reportDefID, const EcReportPrintData &data)> OnPrintReport;
    std::function<std::pair<AddressID, QString>()> OnSelectCompany;

protected:
    bool eventFilter(QObject *object, QEvent *event) override;

private:
    enum InstantOutput { ListResult, Sum, ListAll, AutoReport };

    QWidget *StoredReports();
    QWidget *InstantPanel();
    QWidget *Conditions();
    QLayout *Criterion(const char *name, const QString &caption, EcIdList *list, const std::function<void()> &choose, QPushButton *second = nullptr);
    void SelectItems(EcIdList *list, const QString &caption, const QString &allLabel, const QString &selectedLabel, const EcIdList::Entries &all);
    void SelectUsers(EcIdList *list, const QString &caption);
    void AddCompany();
    EcIdList::Entries CashRegisters() const;
    void TakeFromDate();
    bool CheckPeriod();

    int Type() const;
    DataGrid *Grid() const { return grids_[Type() - ertReport]; }
    void LoadReportList();
    void ShowPrintDefinition();
    void Edit(int ecReportID);
    void Delete();
    void Run();
    void RunInstant();
    void RunDefinition(const Recordset &definition);
    EcReportHeader Header(const QString &reportName) const;
    bool IsOutput(InstantOutput output) const { return instant_ && outputs_[output]->isChecked(); }
    void OutputChanged();

    const int ecModuleID_;
    const QString ecModuleName_, ecUnitCaption_;
    const bool instant_;
    int trSessionID_;
    Recordset instantDefinition_;

    EcIdList *const ListBoxCashReg, *const ListBoxEcUnit, *const ListBoxCashier, *const ListBoxCareProvider, *const ListBoxCompany, *const ListBoxZRKUnit;
    TZVDropDownMonthCalendar *const DateFrom, *const DateTo;
    QLabel *const LabelSessionID;
    QCheckBox *const CheckBoxPerEcUnit;
    QComboBox *const ComboBoxPrintDef;
    QTabWidget *PageControl1 = nullptr;
    std::array<DataGrid *, 2> grids_{};
    std::array<QRadioButton *, 4> outputs_{};
    std::array<QLabel *, 4> sums_{};
    QList<QPushButton *> criteria_;
};
