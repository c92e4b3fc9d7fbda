#pragma once
#include "modules/prescriptions/swedish/silsample.h"

// The service of zrk-sil on a port of the test's own. Between two calls the test may change what it knows.
class SilThread {
public:
    SilThread()
    {
        QSemaphore listens;
        thread_.reset(QThread::create([this, &listens] {
            QEventLoop loop;
            SoapService service(sil::Namespaces());
            data.OfferAt(service);
            service.OnCall = [this](const SoapValue &call) {
                calls << call.name;
                if (OnCall)
                    OnCall(call);
            };
            service.Listen(0);
            address = QString("http://127.0.0.1:%1/axis/services/SilDB2").arg(service.Port());
            QTimer::singleShot(0, &loop, [&listens] { listens.release(); });
            loop.exec();
        }));
        thread_->start();
        listens.acquire();
    }
    ~SilThread() { Stop(); }

    void Stop()
    {
        thread_->quit();
        thread_->wait();
    }

    SilSample data;
    QString address;
    QStringList calls;
    std::function<void(const SoapValue &call)> OnCall;      // runs in the service's thread, and may throw a SoapFault

private:
    std::unique_ptr<QThread> thread_;
};
