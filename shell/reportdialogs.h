#pragma once
#include "framework/storedposform.h"

// The "Print" list: which of a report item's printouts.
class TZVReportDialog : public TZVStoredPosForm {
    Q_OBJECT

public:
    TZVReportDialog();
    void AddReport(int reportDef, const QString &name);
    void SetDesignVisible(bool on) { btnDesign_->setVisible(on); }
    void SetPrintHandler(std::function<void(int reportDef, const QString &name)> handler) { print_ = std::move(handler); }      // the dialog is still open

private:
    std::function<void(int, const QString &)> print_;
    QListWidget *lbReportList_;
    QPushButton *btnDesign_;
};
