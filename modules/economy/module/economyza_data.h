#pragma once
#include "framework/module.h"

// For clinics whose economy is kept by a program of another maker: it hears the user's requests through the integration server.
class TZVEconomyZAData : public TZVdaModule {
    Q_OBJECT

public:
    static constexpr ModuleInfo module{miEconomyZA, mfMyWork | mfCaseBook};
    explicit TZVEconomyZAData(QObject *container);

    QWidget *CreateFrame(QWidget *parent, const TZVOpenModuleCommand &command, QObject *target) override;
    QList<QAction *> GetActionManager(int containerKind) override;
    ModuleMenu *GetMainMenu(int containerKind) override;
    void AddNavigatorNode(TZVCustomTreeNavigator &navigator) override;
    void GetModuleCommands(int, CaseBookID, TZVOpenModuleCommandList &) override {}
    void VisualPartyChanged() override;

private:
    enum Request { PatientShown, OpenPatient, Bill, Overview };
    void Send(Request request, const QStringList &fields) const;
    void SendBill() const;
    QString PatientText() const;

    ModuleMenu *const MainMenuMyWork;
    QList<QAction *> ActionManagerPatient, ActionManagerMyWork;
    QAction *overview_;
};
