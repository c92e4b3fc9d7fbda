#pragma once
#include "frames/minis.h"
#include "modules/record/waitingrecords.h"
#include "modules/worklists/worklistmodule.h"

class TZVDraftData : public WorkListModule {
    Q_OBJECT

public:
    static constexpr ModuleInfo module{miDraft, mfMini | mfMyWork};
    explicit TZVDraftData(QObject *container);
    QWidget *CreateFrame(QWidget *parent, const TZVOpenModuleCommand &command, QObject *target) override;
};

// The drafts of the unit. They are changed and removed in their casebooks.
class TfrmDraftOverView : public WaitingRecordsFrame {
    Q_OBJECT

public:
    explicit TfrmDraftOverView(QWidget *parent);
    void Notify(int message, TModuleID sender, int value) override;

protected:
    void Fill() override;
};

class TfrmDraftMini : public GridMini {
    Q_OBJECT

public:
    explicit TfrmDraftMini(QWidget *parent);

protected:
    QList<MiniGroup> Load(int limit) override;
};
