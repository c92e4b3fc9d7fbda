#pragma once
#include "modules/record/recordmodule.h"

// A record of the skeleton module: a complete module to begin a new one with.
struct XXXX : DataRow {
    QString name;
    bool active = false;

    static constexpr auto Fields() { return std::tuple{Field{"Name", &XXXX::name}, Field{"Active", &XXXX::active}}; }
};

// No container creates it, since it has no number; a module built on it gives number and class id.
class TZVXXXXData : public RecordModule<XXXX> {
    Q_OBJECT

public:
    static constexpr ModuleInfo module{miNone, mfMini | mfSettings | mfCaseBook};
    explicit TZVXXXXData(QObject *container, const ModuleInfo &info = module, const char *classID = "");
    QWidget *CreateFrame(QWidget *parent, const TZVOpenModuleCommand &command, QObject *target) override;

protected:
    void Preview(const XXXX &record, TfrmDataRowPreViewRich &preview) override;
};
