#pragma once
#include "frames/minis.h"
#include "framework/ofmodule.h"
#include "framework/toolframe.h"

class WebView;

// Opens the page of an outside service that shows the patient across care givers.
class TZVcpsData : public TZVdaModule {
    Q_OBJECT

public:
    static constexpr ModuleInfo module{miCPS, mfCaseBook};
    explicit TZVcpsData(QObject *container);

    QString BuildPatientOverviewURL() const;            // empty when the unit has no ticket or the patient no number, and the user was told

    QWidget *CreateFrame(QWidget *parent, const TZVOpenModuleCommand &command, QObject *target) override;
    ModuleMenu *GetMainMenu(int containerKind) override;
    void GetModuleCommands(int, CaseBookID, TZVOpenModuleCommandList &commands) override { AddModuleMenuCommand(commands, tr("Overview"), mcOverView); }
};

class TfrmcpsOverView : public OfModule<TZVcpsData, TZVToolFrame> {
    Q_OBJECT

public:
    explicit TfrmcpsOverView(QWidget *parent);
    void InitFrame() override;

private:
    WebView *const WebBrowser1;
};

// Shows nothing; a click on its head opens the page.
class TfrmcpsMini : public GridMini {
public:
    explicit TfrmcpsMini(QWidget *parent) : GridMini(parent, TZVcpsData::tr("CPS")) {}

protected:
    QList<MiniGroup> Load(int) override { return {}; }
};
