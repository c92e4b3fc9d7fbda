#include "framework/busprogram.h"
#include "intsrv/hub.h"
#include "server/server.h"

int main(int argc, char **argv)
{
    return RunBusProgram(argc, argv, bus::hub, [](bool show) {
        Server server;
        TMainForm form(show);
        form.setVisible(show);
        return QApplication::exec();
    });
}
