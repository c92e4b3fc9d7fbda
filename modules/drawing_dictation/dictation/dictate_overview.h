#pragma once
#include "framework/settingsframe.h"
#include "modules/drawing_dictation/dictation/dictate_data.h"
#include "modules/record/recordmini.h"
#include "modules/record/recordoverview.h"

// The dictations of the patient or, in "My work", those of the unit that wait for somebody. The selected one is in the recorder.
class TfrmDictateOverView : public RecordOverview<TZVDictateData> {
    Q_OBJECT

public:
    explicit TfrmDictateOverView(QWidget *parent, bool ofUnit = false);

    void PrivateUpdate(int) override { TakeRecorder(); }
    void LoadUserSettings(TRegItem *settings) override;
    void SaveUserSettings(TRegItem *settings) override;
    void BeforeClose() override;
    void Print() override;

protected:
    RecordRows LoadRows() override;
    void ShowRows(const RecordRows &rows) override;
    bool IsInCaseBook(const DataRow &row) const override { return ofUnit_ || RecordOverview::IsInCaseBook(row); }
    void UpdateButtons() override;
    void UpdatePreView() override;
    void View() override;

private:
    QList<Column<Dictation>> Columns() const;
    QString ExpandedOption(int status) const { return QString("OverviewExpState_%1%2").arg(ofUnit_ ? "User_" : "Jrn_").arg(status); }
    void OpenDictationsCaseBook();
    void TakeRecorder();

    const bool ofUnit_;
    QCheckBox *const chkbxShowAll;
    QComboBox *const ComboBox1;
    TzvDictationTape tape_{true};
};

class TfrmDictateMini : public RecordMini<TZVDictateData> {
    Q_OBJECT

public:
    explicit TfrmDictateMini(QWidget *parent);

protected:
    QList<MiniGroup> Load(int limit) override;
};

class TZVDictateSettingsFrame : public TZVSettingsFrame {
    Q_OBJECT

public:
    explicit TZVDictateSettingsFrame(QWidget *parent);

    void LoadSettings() override;
    void SaveSettings() override;
    void CancelSettings() override {}

private:
    QCheckBox *const cboxRemeberTemplateType;
    QFormLayout *const choices_;
    QGroupBox *const radgrpDictServers;
    QButtonGroup *const systems_;
    QStringList names_;                 // by the numbers of their buttons
    bool isSystemChanged_ = false;
};
