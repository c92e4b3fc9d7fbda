#include "controls/style.h"
#include "core/bus/registration.h"
#include "core/session/codepage.h"
#include "extcommon/extcommon.h"
#include "framework/display.h"
#include "framework/errors.h"

int main(int argc, char **argv)
{
    try {
        if (HandleRegistration(argc, argv, ServiceOfClass("{A2252C08-AE4D-4482-9552-67EAC8C69E75}")))
            return 0;
        PrepareDisplay();
        QApplication app(argc, argv);
        app.setQuitOnLastWindowClosed(false);
        InstallErrorHandler();
        SetLook(MakeScheme(csZRK, app.palette()));
        ApplyCodePageSetting();
        const bool show = app.arguments().mid(1) == QStringList("-s");
        TfrmExtCommon form(show);
        form.setVisible(show);
        return app.exec();
    } catch (const std::exception &e) {
        fprintf(stderr, "ZRKExtCommon: %s\n", e.what());
        return 1;
    }
}
