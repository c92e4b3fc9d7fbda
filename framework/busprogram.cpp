#include "framework/busprogram.h"
#include "controls/style.h"
#include "core/bus/registration.h"
#include "core/session/codepage.h"
#include "framework/display.h"
#include "framework/errors.h"

int RunBusProgram(int argc, char **argv, const QString &name, const std::function<int(bool show)> &run)
{
    try {
        if (HandleRegistration(argc, argv, name))
            return 0;
        PrepareDisplay();
        QApplication app(argc, argv);
        app.setQuitOnLastWindowClosed(false);
        InstallErrorHandler();
        SetLook(MakeScheme(csZRK, app.palette()));
        ApplyCodePageSetting();
        return run(app.arguments().mid(1) == QStringList("-s"));
    } catch (const std::exception &e) {
        fprintf(stderr, "%s: %s\n", program_invocation_short_name, e.what());
        return 1;
    }
}
