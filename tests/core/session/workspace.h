#pragma once
#include "core/session/party.h"

struct FakeContainer : IFramesetContainer {
    TZVParty party;
    int kind = 2;
    QStringList commands;

    int GetKind() const override { return kind; }
    TZVParty *GetParty() const override { return const_cast<TZVParty *>(&party); }
    const QList<TZVdaModule *> &GetDataModules() override { static const QList<TZVdaModule *> none; return none; }
    TZVdaModule *FindModule(int) override { return nullptr; }
    QString GetModuleCaption(int module) override { return QString::number(module); }
    int GetModuleFlags(int) override { return 0; }
    QString GetCommandCaption(const QString &) override { return {}; }
    void ExecuteCommand(const QString &text) override { commands << text; }
    bool HasUnsavedChanges() const override { return false; }
    void ChooseDate() override {}
};
