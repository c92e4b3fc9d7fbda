#pragma once
#include "modules/economy/reports/conditioneditor.h"

class TZVTreeList;

// Name, printout and states of a report or a list.
class TFrameListHead : public QWidget {
    Q_OBJECT

public:
    TFrameListHead(const IXMLEcReport &report, const Recordset &stored, int type, const Recordset &states);

    QLineEdit *const EditName;
    QComboBox *const ComboBoxPrintDef;

private:
    void SelectStates();
    void StoreStates();

    const IXMLEcReport report_;
    const Recordset states_;
    EcIdList *const ListBoxStates;
    QCheckBox *const CheckBoxExclude;
};

// The rows and columns of a report. What is changed goes straight into the document.
class TFrameConditionList : public QWidget {
    Q_OBJECT

public:
    TFrameConditionList(const IXMLEcReport &report, TFrameCondition *editor, TFrameReportDefOutput *output);

    bool StoreOutput();                 // where its page is open

private:
    enum Page { RowPage, ColumnPage, OutputPage };
    IXMLConditionTypeList Conditions(int page) const { return page == RowPage ? report_.RowCond() : report_.ColCond(); }
    TZVTreeList *MakeGrid(const char *name);
    void FillGrid(int page, int focusID);
    void ChangePage(int page);
    void ShowPage();
    void ShowFocused();
    void NewCondition();
    void DeleteCondition();

    const IXMLEcReport report_;
    TFrameCondition *const editor_;
    TFrameReportDefOutput *const output_;
    QTabWidget *const PageControl1;
    const std::array<TZVTreeList *, 2> grids_;
    int page_ = RowPage;
};

class TFormEconomyReportDef : public EcReportForm {
    Q_OBJECT

public:
    TFormEconomyReportDef();

    // Without ecReportID a new one. The definition of the instant report is not stored but kept in that recordset, which has one from here on.
    void Setup(int ecModuleID, int type, int ecReportID, Recordset *instant = nullptr);

private:
    bool ButtonOKClick();

    int ecModuleID_ = 0, type_ = ertReport;
    Recordset *instant_ = nullptr;
    Recordset stored_;                  // as it was read; no rows for a new one
    IXMLEcReport report_;
    TFrameCondition *editor_ = nullptr;
    TFrameListHead *head_ = nullptr;
    TFrameConditionList *conditions_ = nullptr;
};

Recordset ReadEcReport(int ecReportID);         // throws when a colleague has deleted it
