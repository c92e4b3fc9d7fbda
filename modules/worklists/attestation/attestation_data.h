#pragma once
#include "frames/minis.h"
#include "modules/worklists/worklistmodule.h"

class TZVAttestationData : public WorkListModule {
    Q_OBJECT

public:
    static constexpr ModuleInfo module{miAttestation, mfMini | mfMyWork};
    explicit TZVAttestationData(QObject *container);
    QWidget *CreateFrame(QWidget *parent, const TZVOpenModuleCommand &command, QObject *target) override;
    QSize GetMiniSize(const QString &) const override { return {380, 265}; }
};

// How many records wait: the user's own by casebook type, those of others by person.
class TfrmAttestationMini : public GridMini {
    Q_OBJECT

public:
    explicit TfrmAttestationMini(QWidget *parent);

protected:
    QList<MiniGroup> Load(int limit) override;
    std::vector<int> Share(int lines, const std::vector<int> &rows) const override;

private:
    bool hasOwn_ = false;
};
