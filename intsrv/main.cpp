#include "core/facade/presence.h"
#include "framework/busprogram.h"
#include "intsrv/hub.h"
#include "server/server.h"

int main(int argc, char **argv)
{
    return RunBusProgram(argc, argv, bus::hub, [](bool show) {
        Server server;
        lastUse = [] { return EmptyDate; };         // a program that asks all day must not keep the casebook of an absent user on the screen
        TMainForm form(show);
        form.setVisible(show);
        return QApplication::exec();
    });
}
