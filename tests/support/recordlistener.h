#pragma once
#include "framework/messagehub.h"

// What others hear of a module's records: "message value" for each.
class RecordListener : public ModuleListener {
public:
    RecordListener(TZVParty *party, TModuleID module) : party_(party) { Events().SetModuleID(module); }
    void Notify(int message, TModuleID, int value) override { heard << QString("%1 %2").arg(message).arg(value); }
    bool IsActive() const override { return true; }
    QStringList heard;

protected:
    TZVParty *OwnParty() const override { return party_; }

private:
    TZVParty *party_;
};
