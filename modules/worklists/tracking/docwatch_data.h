#pragma once
#include "frames/minis.h"
#include "modules/worklists/worklistmodule.h"

class TZVDocWatchData : public WorkListModule {
    Q_OBJECT

public:
    static constexpr ModuleInfo module{miDocWatch, mfMini | mfMyWork};
    explicit TZVDocWatchData(QObject *container);
    QWidget *CreateFrame(QWidget *parent, const TZVOpenModuleCommand &command, QObject *target) override;
    void GetMiniOptions(int containerKind, TMiniInfo &info) override;
};

// How many documents the user has to track and sign ("Watch"), or how many of the unit's are outstanding ("Status").
class TfrmDocWatchMini : public GridMini {
    Q_OBJECT

public:
    explicit TfrmDocWatchMini(QWidget *parent);

    void LoadData() override;
    void Activate() override;
    void Notify(int message, TModuleID sender, int value) override;

protected:
    QList<MiniGroup> Load(int) override { return {MiniOption() == "Status" ? StatusCounts() : TrackingCounts()}; }

private:
    static MiniGroup TrackingCounts();
    static MiniGroup StatusCounts();
};
