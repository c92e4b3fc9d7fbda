#pragma once
#include "modules/economy/accounting/sessionlist.h"
#include "modules/economy/economyframe.h"

class TEcReport;

// A frame of the reports: what it shows is read once, and no message changes it.
class EcReportFrame : public EconomyFrame {
    Q_OBJECT

public:
    void DataRowUpdated(TModuleID, DataRowID) override {}
    void DataRowSigned(TModuleID, DataRowID) override {}
    void DataRowNew(TModuleID) override {}
    QMenu *GetPopupMenu(QWidget *) override { return list_ && list_->isVisible() ? list_->PopupMenu : nullptr; }

protected:
    EcReportFrame(QWidget *parent, const QString &caption, int help);
    void Load() override {}
    void MakeSessionList();             // with its options in the slide panel; a cancellation from it enables Refresh

    QVBoxLayout *const client_;
    TFrameSessionList *list_ = nullptr;
};

// "Reports" and "Instant report".
class TfrmEcCustReport : public EcReportFrame {
    Q_OBJECT

public:
    explicit TfrmEcCustReport(QWidget *parent = nullptr);

private:
    bool Begin() override;
};

// One result: a report as a grid, a list or a company's invoice as its articles, or the automatic report of a period.
class TfrmEcReportDisplay : public EcReportFrame {
    Q_OBJECT

public:
    explicit TfrmEcReportDisplay(QWidget *parent = nullptr);
    ~TfrmEcReportDisplay() override;

    void Print() override;
    bool MatchesCommand(const TZVModuleParamCommand &command) override;

private:
    bool Begin() override;
    void Load() override;
    void ShowGrid();
    void ShowList(const SessionListQuery &query);
    void ShowAutoReport();

    std::shared_ptr<const TEcReport> report_;
    int index_ = -1;
};
