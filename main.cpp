#include "controls/style.h"
#include "core/base/guarded.h"
#include "core/session/colours.h"
#include "framework/desktopsession.h"
#include "framework/errors.h"
#include "modules/journal/journal_data.h"
#include "modules/patients/container_data.h"
#include "modules/patients/patients_data.h"
#include "modules/diagnosis/diagnosis_data.h"
#include "modules/warning/warning_data.h"
#include "server/server.h"
#include "shell/insconnect.h"
#include "shell/messages.h"
#include "shell/registerpatient.h"
#include "shell/session.h"
#include "shell/window.h"
#include <arpa/inet.h>
#include <netinet/in.h>
#include <sys/syscall.h>
#include <unistd.h>

// Without a display the window is shown over VNC, and Qt's VNC would listen on all addresses without a password. It stays on this
// computer.
extern "C" __attribute__((visibility("default"))) int bind(int fd, const sockaddr *address, socklen_t size) noexcept
{
    sockaddr_in6 local;
    if (address->sa_family == AF_INET6 && size >= sizeof local && qgetenv("QT_QPA_PLATFORM").startsWith("vnc")) {
        memcpy(&local, address, sizeof local);
        if (IN6_IS_ADDR_UNSPECIFIED(&local.sin6_addr)) {
            inet_pton(AF_INET6, "::ffff:127.0.0.1", &local.sin6_addr);
            return int(syscall(SYS_bind, fd, &local, sizeof local));
        }
    }
    return int(syscall(SYS_bind, fd, address, size));
}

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

// Every module of the program, one line each: RegisterModuleDataClass<TZVWarningData>(); Lists and menus show them in this order.
static void RegisterModules()
{
    RegisterModuleDataClass<TZVPatientattributes2Data>();
    RegisterModuleDataClass<TZVPatientPropertyData>();
    TRegNewPatient::dialog = RegisterNewPatient;
    RegisterModuleDataClass<TZVDiagnoseData>();
    TUpdatePatient::dialog = UpdatePatient;
    RegisterModuleDataClass<TZVWarningData>();
    RegisterModuleDataClass<TZVJournalData>();
}

int main(int argc, char **argv)
{
    Application app(argc, argv);
    app.setQuitOnLastWindowClosed(false);       // the main window is hidden while a login is shown
    InstallErrorHandler();
    TZVFramesetColor::desktop = app.palette();
    SetLook(MakeScheme(csZRK, app.palette()));
    RegisterModules();
    const SingleInstance instance;
    if (instance.IsAnotherRunning())
        return 0;
    Server server;
    TfrmMain main;
    main.messages->SetIntegrationLink(std::make_unique<TZVINSConnect>(main));
    QMetaObject::invokeMethod(&main, [&] { guarded(&main, [&] { main.session->Start(); }); }, Qt::QueuedConnection);
    return app.exec();
}
