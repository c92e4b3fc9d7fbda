#include "core/base/datetime.h"
#include "core/bus/bus.h"
#include "formats/xml/cardreaderdk.h"

namespace {
enum { dialogIsOpen = 2, macroRuns = 6 };       // the client's answers that only mean "not now"

TXMLCardReaderDk CardOf(const QStringList &values)
{
    if (values.isEmpty()) {
        QFile input;
        input.open(stdin, QIODevice::ReadOnly);
        return GetXMLRoot<TXMLCardReaderDk>(LoadXMLBytes(input.readAll()), "CardReaderDk");
    }
    const auto card = NewXMLRoot<TXMLCardReaderDk>("CardReaderDk");
    card.SetCodeNumber(values[0]);
    card.SetName(values[2]);
    card.SetLastName(values[1]);
    card.SetAddress(values.value(3));
    card.SetZipCode(values.value(4));
    card.SetCardRegistered(Now().ToQDateTime().toString("yyyy-MM-dd hh:mm"));       // the client reads this form under any regional settings
    return card;
}
}

// Hands a health card to the running client. The program of a real reader calls it.
int main(int argc, char **argv)
{
    QCoreApplication app(argc, argv);
    const QStringList values = app.arguments().mid(1);
    if (!values.isEmpty() && (values.size() < 3 || values.size() > 5)) {
        fputs("zrk-readcard NUMBER LAST-NAME FIRST-NAMES [ADDRESS [ZIP-CODE]]\nzrk-readcard < CardReaderDk.xml\n", stderr);
        return 2;
    }
    try {
        const QString command = CardReaderCommand(CardOf(values));
        BusConnection connection;
        int answer;
        while ((answer = connection.Call(bus::hub, bus::server, "Execute", {command}).toInt()) == dialogIsOpen || answer == macroRuns)
            QThread::sleep(1);
        if (answer)
            throw Error(QString("The card was not logged (%1): no client runs, or its user may not use the card reader.").arg(answer));
        return 0;
    } catch (const Error &error) {
        fprintf(stderr, "zrk-readcard: %s\n", error.what());
        return 1;
    }
}
