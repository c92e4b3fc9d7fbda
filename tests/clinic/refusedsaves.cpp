#include "allmodules.h"
#include "controls/layout.h"
#include "core/base/resources.h"
#include "framework/module.h"
#include "server/loader.h"
#include "tests/support/refusals.h"
#include "tests/support/run/run.h"
#include "tests/support/window/mainwindow.h"

// The store takes all that an editor writes but the last row. From the program's own list of modules: a new one cannot be forgotten here.
class TestRefusedSaves : public QObject {
    Q_OBJECT

    QStringList faults_, tried_;

    static QStringList TextFields(const QWidget &frame)
    {
        QStringList names;
        for (const QWidget *const field : frame.findChildren<QWidget *>())
            if ((qobject_cast<const QPlainTextEdit *>(field) || qobject_cast<const QTextEdit *>(field)
                 || field->metaObject()->className() == QByteArray("QLineEdit"))
                && !field->objectName().isEmpty() && !field->objectName().startsWith("qt_") && field->isVisibleTo(&frame))
                names << field->objectName();
        return names;
    }
    static QString Texts(const QWidget &frame)
    {
        QStringList texts;
        for (const QString &name : TextFields(frame))
            texts << name + '=' + ui::FieldText(frame.findChild<QWidget *>(name));
        return texts.join(", ");
    }

    void Try(MainWindow &client, Refusals &refusals, const QString &what, const std::function<void()> &open)
    {
        TZVFramesetContainer &container = *client->GetActiveContainer();
        Answers answers;
        QString whole;
        int writes = 0;
        for (const bool isRefused : {false, false, true}) {       // the first registration is another than the next
            guarded(nullptr, open);
            QApplication::processEvents();
            const QPointer<TZVFrame> frame = container.GetActiveFrame();
            if (frame)
                for (const QString &name : TextFields(*frame))
                    Type(*frame, qPrintable(name), "7");
            QAction *const save = frame ? frame->findChild<QAction *>("btnSave") : nullptr;
            refusals.Kept();
            if (save && save->isEnabled() && !isRefused) {
                refusals.At(Refusals::never);
                save->trigger();
                QApplication::processEvents();
                writes = refusals.Written();
                whole = refusals.Kept();
            } else if (save && save->isEnabled() && !whole.isEmpty()) {
                const QString typed = Texts(*frame);
                refusals.At(writes);
                answers.texts.clear();
                save->trigger();
                QApplication::processEvents();
                refusals.At(Refusals::never);
                tried_ << what;
                if (!answers.texts.join(' ').contains("refused"))
                    faults_ << what + ": the user is not told";
                if (const QString kept = refusals.Kept(); !kept.isEmpty())
                    faults_ << what + ": stored in part: " + kept;
                if (!frame || container.GetActiveFrame() != frame || !frame->HasUnsavedChanges() || Texts(*frame) != typed) {
                    faults_ << what + ": what was typed is lost";
                } else {
                    save->trigger();
                    QApplication::processEvents();
                    if (const QString kept = refusals.Kept(); kept != whole)
                        faults_ << what + ": the second time \"" + kept + "\" was stored, not \"" + whole + '"';
                }
            }
            container.AbortMacro();
            container.CloseAllPages();
            QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
        }
    }

    static QList<QPointer<QAction>> Entries(const QMenu *menu)
    {
        QList<QPointer<QAction>> entries;
        for (QAction *const action : menu->actions())
            entries += action->menu() ? Entries(action->menu()) : QList{QPointer(action)};
        return entries;
    }

private slots:
    void initTestCase() { RegisterModules(); }

    void loseNothingAndStoreOnce_data()
    {
        QTest::addColumn<QString>("command");
        QTest::addColumn<int>("atLeast");
        QTest::newRow("my work") << "" << 4;
        QTest::newRow("casebook") << "Journal:7:530#" << 20;
    }
    void loseNothingAndStoreOnce()
    {
        QFETCH(QString, command);
        QFETCH(int, atLeast);
        MainWindow client;
        SampleClinic &clinic = client.clinic;
        const DateTime now = Now();
        LoadFiles(clinic.server, clinic.store, {ResourceFile("sample/30-history.json")});
        SetNow(now);
        Refusals refusals(clinic);
        QTimer closer;
        connect(&closer, &QTimer::timeout, [] {
            if (auto *const dialog = qobject_cast<QDialog *>(QApplication::activeModalWidget()))
                dialog->done(QDialog::Rejected);
        });
        closer.start(5);
        if (!command.isEmpty())
            client.Open(command);
        faults_.clear();
        tried_.clear();

        TZVFramesetContainer &container = *client->GetActiveContainer();
        container.CloseAllPages();
        const TZVParty &party = *container.GetParty();
        for (TZVdaModule *const module : container.GetDataModules()) {
            if (!module->TakesPart())
                continue;
            const QString name = ModuleIDToName(module->GetModuleID());
            if (const ModuleMenu *const menus = module->GetMainMenu(container.GetKind()))
                for (const QPointer<QAction> &action : Entries(menus->mnuCreate))
                    if (action && action->isEnabled() && action->isVisible())
                        Try(client, refusals, name + ' ' + action->text(), [&] { action->trigger(); });
            if (const DataRowID newest(clinic.Value("SELECT MAX(DataRowID) FROM DataRow WHERE PatientID = ? AND JournalTypeID = ? "
                                                    "AND UnitID = ? AND ModuleID = ?",
                                                    {party.GetPatient().patientID, party.GetCaseBookID(), FrameData()->unitID,
                                                     int(module->GetModuleID())}).toInt()); newest)
                Try(client, refusals, name + " stored", [&] { container.ExecuteCommand(OpenFrameText(module->GetModuleID(), mcEdit, vsEdit, newest)); });
        }
        QVERIFY2(faults_.isEmpty(), qPrintable('\n' + faults_.join('\n')));
        QVERIFY2(tried_.size() >= atLeast, qPrintable(tried_.join('\n')));
    }
};

TEST_CLASS(TestRefusedSaves)
#include "refusedsaves.moc"
