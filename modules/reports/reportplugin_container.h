#pragma once
#include "framework/storedposform.h"
#include "framework/toolframe.h"
#include "shell/printing/reportloader.h"

class TZVReportManager;

// Shows the form of a report and makes the report from what was filled in.
class TfrmReportPluginContainerV2 : public TZVToolFrame {
    Q_OBJECT

public:
    explicit TfrmReportPluginContainerV2(QWidget *parent);

    void InitFrame() override;
    void Print() override { Run(rmPrint); }

private:
    enum RunMode { rmPrint, rmDesign, rmView };
    void Run(RunMode mode);
    bool GetMainRecords(const QString &query, const QString &parameters, Recordset &rows);
    std::vector<std::pair<QString, Recordset>> GetXRecords();
    void LoadFromFile();
    void ShowForm(int form);
    void UpdateButtons();
    void Log(const QString &text) const;

    QAction *btnClose_, *btnRun_, *btnEdit_, *btnLoad_, *btnDllInfo_;
    QUuid reportGUID_;
    QString name_;
    int runParam_ = 0;
    bool fileMode_ = false, ready_ = false;
    std::unique_ptr<TZVReportLoader> loader_;
};

// Which form of a library that the user has chosen himself.
class TfrmRunParam : public TZVStoredPosForm {
    Q_OBJECT

public:
    TfrmRunParam(QWidget *owner, const QList<NamedValue> &forms);
    int chosen = 0;
};
