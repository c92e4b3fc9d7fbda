#pragma once
#include "framework/module.h"
#include "modules/measurements/overtime.h"

enum { tsAllAnalyses = -100, tsAdHocLab = -200, tsAdHocMeasurement = -300 };       // groups without a stored template
enum TTimeSerieColumns { tscAll, tscDate, tscTime };

class TZVTimeSerieSettings : public OverTimeSettings {
public:
    TZVTimeSerieSettings() : OverTimeSettings(miTimeSerie) {}

    int GetDefaColMode() const { return std::clamp(ReadInteger("DefaColMode", tscDate), 0, 2); }
    void SetDefaColMode(int mode) const { WriteInteger("DefaColMode", mode); }
    int GetDefaPrintOut() const { return std::clamp(ReadInteger("DefaPrintOut", 0), 0, 1); }
    void SetDefaPrintOut(int layout) const { WriteInteger("DefaPrintOut", layout); }
};

// Shows what other modules have recorded; it has no records of its own.
class TZVTimeSerieData : public TZVdaModule {
    Q_OBJECT

public:
    static constexpr ModuleInfo module{miTimeSerie, mfSettings | mfCaseBook};
    static constexpr TModuleID sources[] = {miLab, miBookMemo, miMeasurement, miGrowth};
    explicit TZVTimeSerieData(QObject *container);

    static QString FixDecimalSeparator(QString text);
    static void AddTemplates(TemplateTicks &list, CaseBookID caseBook, const QList<int> &prechosen);
    static QComboBox *ColumnModes(const char *name);
    static QComboBox *PrintLayouts(const char *name);

    QWidget *CreateFrame(QWidget *parent, const TZVOpenModuleCommand &command, QObject *target) override;
    void GetModuleCommands(int containerKind, CaseBookID caseBook, TZVOpenModuleCommandList &commands) override;
    void AddNavigatorNode(TZVCustomTreeNavigator &navigator) override;

private:
    QAction *const act07ViewTimeSerie;
};

class TZVTimeSerieSettingsFrame : public OverTimeSettingsFrame {
    Q_OBJECT

public:
    explicit TZVTimeSerieSettingsFrame(QWidget *parent);

    void SaveSettings() override;

protected:
    Recordset GetCaseBooks() override;
    void AddTemplates(CaseBookID caseBook, const QList<int> &prechosen) override { TZVTimeSerieData::AddTemplates(*GroupChkListBox, caseBook, prechosen); }

private:
    QComboBox *const cmbColMode, *const cmbPrintOut;
};
