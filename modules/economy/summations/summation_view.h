#pragma once
#include "core/base/amount.h"
#include "modules/economy/dialogs/selectdialogs.h"
#include "modules/economy/economyframe.h"

// One summation: its figures, its sessions and the files that were made of it.
class TfrmEcPeriodSummationView : public EconomyFrame {
    Q_OBJECT

public:
    explicit TfrmEcPeriodSummationView(QWidget *parent = nullptr);

    bool MatchesCommand(const TZVModuleParamCommand &command) override;

private:
    bool Begin() override;
    void Load() override;
    void ShowHeader();
    void ShowInfo(RichWriter cell);
    Amount OpeningBalance() const;
    void ViewFile();

    TRichView *const RichViewSummationHeader;
    TZVTreeList *const list_;
    Recordset summation_;
    int id_ = 0;
    QString typeName_;
};

class TFormSelectEconomySelectTrFileExport : public EcSelectForm {
    Q_OBJECT

public:
    explicit TFormSelectEconomySelectTrFileExport(const Recordset &files);
};

// The text of an export file. What is changed here goes into the saved file, and never back to the server.
class TfrmEcExportFileView : public EconomyFrame {
    Q_OBJECT

public:
    explicit TfrmEcExportFileView(QWidget *parent = nullptr);

private:
    bool Begin() override;
    void Load() override;
    void SaveAsFile();

    QLabel *const LabelDescr, *const LabelCreated, *const LabelCreatedBy, *const LabelSummation;
    QPlainTextEdit *const Memo1;
};
