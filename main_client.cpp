#include "allmodules.h"
#include "controls/secondclick.h"
#include "controls/style.h"
#include "core/base/guarded.h"
#include "core/base/msgdialogs.h"
#include "core/session/codepage.h"
#include "core/session/colours.h"
#include "framework/desktopsession.h"
#include "framework/display.h"
#include "framework/errors.h"
#include "server/server.h"
#include "server/storecheck.h"
#include "shell/link/insconnect.h"
#include "shell/window/messages.h"
#include "shell/window/session.h"
#include "shell/window/window.h"

namespace {
// Handlers are connected with on(), which catches what they throw; this is the net below, for events.
class Application : public QApplication {
public:
    using QApplication::QApplication;
    bool notify(QObject *receiver, QEvent *event) override
    {
        const QPointer<QObject> alive = receiver;
        try {
            return QApplication::notify(receiver, event);
        } catch (...) {
            HandleError(alive, std::current_exception());
            return false;
        }
    }
};
}

int main(int argc, char **argv)
{
    PrepareDisplay();
    Application app(argc, argv);
    app.setQuitOnLastWindowClosed(false);       // the main window is hidden while a login is shown
    app.setKeyboardInputInterval(1000);         // a word that is typed slowly is one in each list, as in a TZVTreeList
    InstallErrorHandler();
    const SecondClickGuard secondClicks;
    TZVFramesetColor::desktop = app.palette();
    SetLook(MakeScheme(csZRK, app.palette()));
    app.setWindowIcon(Icon("zrk"));
    app.setDesktopFileName("zrk");
    ApplyCodePageSetting();
    RegisterModules();
    ConnectDialogs();
    const SingleInstance instance;
    if (instance.IsAnotherRunning())
        return 0;
    Server server;
    TfrmMain main;
    main.messages->SetIntegrationLink(std::make_unique<TZVINSConnect>(main));
    const DesktopEnd desktopEnd([&main] { return main.session->EndWithDesktop(); });
    StoreCheck check;
    QMetaObject::invokeMethod(&main, [&] {
        guarded(&main, [&] { main.session->Start(); });
        if (main.frameData && main.frameData->host == "localhost")
            check.Begin([] {
                MessageDlgDefault(QCoreApplication::translate("Store", "The file that holds the records is damaged. Tell your administrator before you go on: "
                                                                       "what is written now can be lost, and a backup of today has the same damage."), mtWarning, mbOK);
            });
    }, Qt::QueuedConnection);
    return app.exec();
}
