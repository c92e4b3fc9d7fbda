#pragma once
#include "framework/settingsframe.h"
#include "framework/toolframe.h"

class TZVTreeList;

class TfrmReportPluginOverView : public TZVToolFrame {
    Q_OBJECT

public:
    explicit TfrmReportPluginOverView(QWidget *parent);

    void InitFrame() override;
    void Refresh() override;

private:
    void Open();

    TZVTreeList *const TreeList;
    QAction *btnView_;
};

// Fictitious patients, whom reports leave out. The list is the server's: each change is sent at once.
class TZVReportPluginSettingsFrame : public TZVSettingsFrame {
    Q_OBJECT

public:
    explicit TZVReportPluginSettingsFrame(QWidget *parent);

    void LoadSettings() override;
    void SaveSettings() override {}
    void CancelSettings() override {}

private:
    void AddRow(const struct TZVPerson &patient);
    PatientID GetPatientID() const;
    void UpdateButtons();
    void Add();
    void Delete();
    void Open();

    TZVTreeList *const ZVTreeListPatient;
    QPushButton *const btnAdd_, *const btnDelete_, *const btnOpen_;
};
