#pragma once
#include "controls/previewslide.h"
#include "frames/reloader.h"
#include "frames/slideframe.h"
#include "framework/customsettings.h"
#include "framework/settingsframe.h"
#include "modules/measurements/valuegrid.h"

class TZVDropDownMonthCalendar;

// The settings that the status table and the time series have alike.
class OverTimeSettings : public TZVCustomSettings {
public:
    explicit OverTimeSettings(TModuleID module);

    int GetGridStartFrom() const { return ReadInteger("GridStartFrom", 12); }           // months back; 0: all
    void SetGridStartFrom(int months) const { WriteInteger("GridStartFrom", months); }
    QList<int> GetTemplatesPrechoosen(CaseBookID caseBook) const;
    void SetTemplatesPrechoosen(CaseBookID caseBook, const QList<int> &ids) const;
};

// Templates with a tick each.
class TemplateTicks : public QListWidget {
public:
    explicit TemplateTicks(const char *name);
    void Add(const QString &name, int id, bool isTicked);
    QList<std::pair<int, QString>> Ticked() const;
};

// A table of values over time, with the templates and the dates to choose beside it and a preview below.
class OverTimeFrame : public TZVSlideFrame {
    Q_OBJECT

public:
    ValueGrid *const StrGrid;
    TZVPreViewSlide *const ZVPreViewSlide1;

    void InitFrame() override;
    void Refresh() override;
    void Notify(int message, TModuleID sender, int value) override;
    void WorkForChanged() override { UpdateToolBar(); }
    void TogglePreView() override { ZVPreViewSlide1->PreViewButton->SetMiniMized(IsPreViewOpen()); }
    void LoadLocalSettings(TRegItem *settings) override;
    void SaveLocalSettings(TRegItem *settings) override;

protected:
    OverTimeFrame(QWidget *parent, const QString &caption, const char *close, const char *ticks, int nameWidth);
    void OfferSettings();
    void ShowSelection(QLayout *more);                  // templates, dates, these, and "Update"

    TemplateTicks *const templates;
    TZVDropDownMonthCalendar *const ZVDropDownFrom, *const ZVDropDownTo;
    DateTime From() const;                              // no date: no limit
    DateTime To() const;
    QTimer Timer1;                                      // the preview waits until the selection rests

    virtual void FillTemplateList(const QList<int> &prechosen) = 0;
    virtual ValueTable BuildTable() = 0;
    virtual void UpdateToolBar() = 0;
    virtual QWidget *MakePreview(const ValueTable::Value &value) = 0;

private:
    OverTimeFrame(QWidget *parent, const QString &caption, const char *close, const char *ticks, int nameWidth, QWidget *previews);
    bool IsPreViewOpen() const { return !ZVPreViewSlide1->PreViewButton->GetMiniMized(); }
    void ShowPreview();

    QWidget *const previews_;
    QPointer<QWidget> preview_;
    Reloader reloader_{this, Events(), [this] { Refresh(); }};
};

// The templates that are ticked in advance, casebook by casebook, and how far back the table begins.
class OverTimeSettingsFrame : public TZVSettingsFrame {
    Q_OBJECT

public:
    void LoadSettings() override;
    void SaveSettings() override;
    void CancelSettings() override {}

protected:
    OverTimeSettingsFrame(QWidget *parent, TModuleID module, const QString &caption);

    virtual Recordset GetCaseBooks() = 0;
    virtual void AddTemplates(CaseBookID caseBook, const QList<int> &prechosen) = 0;

    const OverTimeSettings stored;
    QComboBox *const cbxCaseBookNames;
    TemplateTicks *const GroupChkListBox;
    QSpinBox *const spStart;

private:
    void ShowTemplates();               // the ticks of the casebook that was shown are kept first

    CaseBookID shown_{-1};
    bool ticksChanged_ = false;
};
