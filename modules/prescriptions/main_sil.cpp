#include "modules/prescriptions/danish/drugdb.h"
#include "modules/prescriptions/danish/qvrweb.h"
#include "modules/prescriptions/swedish/silsample.h"
#include <csignal>
#include <sys/prctl.h>

// zrk-sil [PORT]: the Swedish and the Danish drug service of the sample clinic. It ends with the program that has started it.
int main(int argc, char *argv[])
{
    prctl(PR_SET_PDEATHSIG, SIGTERM);
    const QCoreApplication application(argc, argv);
    bool isNumber = true;
    const int port = argc > 1 ? QString(argv[1]).toUShort(&isNumber) : defaultSilPort;
    if (!isNumber) {
        qCritical("Usage: zrk-sil [PORT]");
        return 2;
    }
    const SilSample sample;
    SoapService service(sil::Namespaces());
    sample.OfferAt(service);
    const DrugDatabase workbook = MakeQVRDummy({});
    SoapService danish(qvrweb::Namespaces());
    qvrweb::OfferAt(danish, *workbook);
    service.Mount(qvrweb::endpointPath, &danish);
    // Several sample clinics on one computer share the port: the next one takes over when the first ends.
    while (!service.Listen(port))
        QThread::sleep(1);
    QTextStream(stdout) << "The sample drug service answers on 127.0.0.1:" << service.Port() << Qt::endl;
    return application.exec();
}
