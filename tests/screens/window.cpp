#include "core/session/party.h"
#include "framework/login.h"
#include "shell/window/closecasebook.h"
#include "shell/window/help.h"
#include "shell/window/tools.h"
#include "shell/window/unitviews.h"
#include "tests/screens/screens.h"
#include "tests/support/window/mainwindow.h"

namespace {
// The dialog, with the main window behind it.
template<class Make> std::function<QWidget *()> OverClient(Make make)
{
    struct Keeper : QObject { MainWindow client; };
    return [make] {
        auto *const keeper = new Keeper;
        for (const char *const command : {"Journal:7:4711#", "Journal:9:4711#"})
            keeper->client.Open(command);
        QWidget *const dialog = make(keeper->client);
        dialog->setParent(nullptr, dialog->windowFlags());          // it would go with the client that goes with it
        keeper->setParent(dialog);
        return dialog;
    };
}

class Window : public QWidget {
public:
    explicit Window(MainWindow &client)
    {
        client->GetActiveContainer()->GetParty()->SetDate(DateTime(QDate(2024, 6, 7)));
        client->UpdateCaption();
        (new QVBoxLayout(this))->addWidget(&client.window);
        layout()->setContentsMargins(0, 0, 0, 0);
    }
    ~Window() override { findChild<TfrmMain *>()->setParent(nullptr); }         // its keeper deletes it
};

const Screen window("window", OverClient([](MainWindow &client) { return new Window(client); }), {1024, 700});
const Screen closing("closecasebook", OverClient([](MainWindow &client) {
    return new TfrmVerifyMultiClose(nullptr, client->containers->GetContainers(), {1, 2}, 2);
}));
const Screen login("login", InCaseBook([](OpenCaseBook &) { return new TfrmLogin; }));
const Screen reason("unitprivate", [] { return new TfrmUnitPrivate; });
const Screen tools("configtools", [] { return new TfrmConfigTools(nullptr); });
const Screen help("help", [] {
    auto *const window = new TfrmHelp(nullptr);
    window->ShowPage(2);
    return window;
});
}
