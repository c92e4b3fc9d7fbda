#pragma once
#include "core/facade/sessionfacade.h"
#include "framework/container.h"
#include "framework/errors.h"
#include "shell/window/containers.h"
#include "shell/window/session.h"
#include "shell/window/window.h"
#include "tests/support/clinic/sampleclinic.h"
#include "tests/support/run/answers.h"
#include "tests/support/window/window.h"

// The client's main window on the sample clinic, with a user logged in. Modules are there as far as the test has registered them.
//     MainWindow client("anna");
//     client.Open("Journal:7:4711#");
//     QCOMPARE(client->windowTitle(), "ZRK:Anna Berg  Holm, Per");
class MainWindow {
public:
    explicit MainWindow(const QString &user = "anna", const std::function<void(Server &server)> &more = {}) : clinic(more)
    {
        InstallErrorHandler();
        QObject::connect(&closing_, &QTimer::timeout, &window, [this] {
            auto *const dialog = qobject_cast<QDialog *>(QApplication::activeModalWidget());
            if (dialog && !popUps && window.GetActiveContainer() && !window.GetActiveContainer()->isVisibleTo(&window))
                dialog->reject();
        });
        closing_.start(5);
        window.resize(1280, 800);
        LogIn(user);
        window.show();
        window.activateWindow();
        FinishMacro();
    }
    // What the login dialog does, without a password.
    void LogIn(const QString &user)
    {
        TUserRec record;
        record.host = "localhost";
        record.ticket = clinic.Login(user);
        const auto server = CoSessionFacade::CreateRemote(record.host);
        record.unitID = server->GetUnits(record.ticket).Get<UnitID>("UnitID");
        const auto [level, person] = server->SelectUnit(record.ticket, record.unitID);
        record.userID = person.Get<UserDataID>("UserDataID");
        record.sessionText = server->GetSessionText(record.ticket);
        window.session->StartSession(record, level);
    }

    TfrmMain *operator->() { return &window; }
    // Runs a command text and all that follows from it.
    void Open(const QString &command)
    {
        window.ExecuteCommandText(command);
        FinishMacro();
    }

    bool popUps = false;        // leave to the test what modules tell of a patient before his casebook is shown
    SampleClinic clinic;
    TfrmMain window;

private:
    // What opens by itself with a unit or a casebook, unless it halts.
    void FinishMacro()
    {
        for (int round = 0; round == 0 || (round < 20 && !window.GetActiveContainer()->GetMacroSteps().isEmpty()); ++round)
            QApplication::processEvents();
    }

    QTimer closing_;
};
