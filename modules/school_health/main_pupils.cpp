#include "controls/style.h"
#include "core/base/msgdialogs.h"
#include "framework/display.h"
#include "modules/school_health/classes/pupilimport.h"
#include "server/server.h"

// The importer "CSV", as an example for those of other makers: zrk-pupils N N N HOST -, with the session ticket in ZRK_TICKET.
int main(int argc, char **argv)
{
    PrepareDisplay();
    QApplication app(argc, argv);
    app.setQuitOnLastWindowClosed(false);
    SetLook(MakeScheme(csZRK, app.palette()));
    const Ticket ticket(qgetenv("ZRK_TICKET"));
    qunsetenv("ZRK_TICKET");
    if (app.arguments().size() != 6 || ticket.IsEmpty()) {
        fprintf(stderr, "zrk-pupils is started by \"Import\" in the client's list of school classes.\n");
        return 2;
    }
    QFile file(QFileDialog::getOpenFileName(nullptr, PupilImport::tr("Import pupils"), QDir::homePath(),
                                            PupilImport::tr("Pupils (*.csv *.txt);;All files (*)")));
    if (file.fileName().isEmpty())
        return 0;
    try {
        if (!file.open(QFile::ReadOnly))
            throw Error(file.errorString());
        Server server;
        const PupilImport done = PupilImport::Run(app.arguments()[4], ticket, QTextStream(&file).readAll());
        QString text = PupilImport::tr("Pupils placed: %1. Lines refused: %2.").arg(done.placed).arg(done.refused.size());
        for (const QString &line : done.refused.mid(0, 20))
            text += '\n' + line;
        MessageDlgDefault(text, done.refused.isEmpty() ? mtInformation : mtWarning, mbOK);
        return done.refused.isEmpty() ? 0 : 1;
    } catch (const std::exception &e) {
        MessageDlgDefault(QString::fromUtf8(e.what()), mtError, mbOK);
        return 1;
    }
}
