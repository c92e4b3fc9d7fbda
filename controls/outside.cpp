#include "controls/outside.h"
#include "controls/secondclick.h"

void WaitFor(const QString &waiting, const std::function<void()> &work)
{
    constexpr int patience = 2000;
    const QPointer thread = QThread::create(work);
    QObject::connect(thread, &QThread::finished, thread, &QObject::deleteLater);
    thread->start();
    if (thread->wait(patience))
        return;
    const SecondClickGuard::Unasked unasked(true);      // the dialog takes the beginning of "1x3", and the rest would be the dosage
    const QPointer dialog = new QProgressDialog(waiting, QCoreApplication::translate("Outside", "Cancel"), 0, 0, QApplication::activeWindow());
    QObject::connect(thread, &QObject::destroyed, dialog, &QDialog::accept);
    dialog->findChild<QPushButton *>()->setAutoDefault(false);         // where nothing happens Enter is pressed once more
    dialog->setWindowModality(Qt::ApplicationModal);
    dialog->exec();
    delete dialog;                      // unless the window in front has closed by itself, and taken it along
    if (!thread)
        return;
    thread->quit();                     // ends a call over the network
    throw Error(QCoreApplication::translate("Outside", "There was no answer."));
}
