#include "controls/style.h"
#include "core/bus/registration.h"
#include "core/session/codepage.h"
#include "framework/display.h"
#include "framework/errors.h"
#include "intsrv/hub.h"
#include "server/server.h"

int main(int argc, char **argv)
{
    try {
        if (HandleRegistration(argc, argv, bus::hub))
            return 0;
        PrepareDisplay();
        QApplication app(argc, argv);
        app.setQuitOnLastWindowClosed(false);
        InstallErrorHandler();
        SetLook(MakeScheme(csZRK, app.palette()));
        ApplyCodePageSetting();
        const bool show = app.arguments().mid(1) == QStringList("-s");
        Server server;
        TMainForm form(show);
        form.setVisible(show);
        return app.exec();
    } catch (const std::exception &e) {
        fprintf(stderr, "ZRKIntSrv: %s\n", e.what());
        return 1;
    }
}
