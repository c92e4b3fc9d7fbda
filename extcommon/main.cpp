#include "core/bus/registration.h"
#include "extcommon/extcommon.h"
#include "framework/busprogram.h"

int main(int argc, char **argv)
{
    return RunBusProgram(argc, argv, ServiceOfClass("{A2252C08-AE4D-4482-9552-67EAC8C69E75}"), [](bool show) {
        TfrmExtCommon form(show);
        form.setVisible(show);
        return QApplication::exec();
    });
}
