#pragma once
#include "framework/storedposform.h"
#include "modules/economy/dialogs/datagrid.h"

// One row of a list that the caller has read:
//     TFormOpenCashRegister dialog(rows);
//     if (dialog.ShowModal() == mrOk)
//         id = dialog.Current().Int("EcCashRegID");
class EcSelectForm : public TZVStoredPosForm {
    Q_OBJECT

public:
    Recordset Current() const { return grid_->Current(); }

protected:
    EcSelectForm(const char *name, const QString &caption, int help, const QString &prompt, const QList<DataGrid::GridColumn> &columns,
                 const Recordset &rows);

private:
    DataGrid *const grid_;
};

class TFormOpenCashRegister : public EcSelectForm {
    Q_OBJECT
public:
    explicit TFormOpenCashRegister(const Recordset &rows);      // EcCashRegID, EcCashRegName, EcModuleName
};

class TFormSelectEcModule : public EcSelectForm {
    Q_OBJECT
public:
    explicit TFormSelectEcModule(const Recordset &rows);        // EcModuleID, EcModuleName
};

class TFormSelectEcSummationType : public EcSelectForm {
    Q_OBJECT
public:
    explicit TFormSelectEcSummationType(const Recordset &rows); // Name, Description
};

class TFormSelectEcContract : public EcSelectForm {
    Q_OBJECT
public:
    explicit TFormSelectEcContract(const Recordset &rows);
};

class TFormSelectRelative : public EcSelectForm {
    Q_OBJECT
public:
    explicit TFormSelectRelative(const Recordset &rows);        // Name
};

// False also when there is none; the user was told.
bool SelectEcContract(const Recordset &agreements, int &ecContractID);

// Why a payment is refunded or cancelled.
class TFormCancelAndRefundType : public TZVStoredPosForm {
    Q_OBJECT

public:
    TFormCancelAndRefundType(const QString &caption, const Recordset &types);    // TermID, TermName

    bool NoPrintOut = false;
    Recordset Current() const { return grid_->Current(); }
    QString Comment() const { return cxMemoComment->toPlainText(); }

private:
    bool HasChosen() const;
    DataGrid *const grid_;
    QPlainTextEdit *const cxMemoComment;
};
