#include "allmodules.h"
#include "controls/layout.h"
#include "core/base/resources.h"
#include "framework/module.h"
#include "framework/modulesettings.h"
#include "server/loader.h"
#include "tests/support/prescint.h"
#include "tests/support/prescribingdk.h"
#include "tests/support/refusals.h"
#include "tests/support/run/run.h"
#include "tests/support/samplesil.h"
#include "tests/support/window/mainwindow.h"

// A save that fails, wherever it does, has stored nothing, or all: then the editor knows it. From the program's own list of modules: a new one
// cannot be forgotten here.
class TestRefusedSaves : public QObject {
    Q_OBJECT

    QStringList faults_, tried_;
    QTimer closer_;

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

    static void TypeEverywhere(TZVFramesetContainer &container)
    {
        QApplication::processEvents();
        if (TZVFrame *const frame = container.GetActiveFrame())
            for (const QString &name : TextFields(*frame))
                Type(*frame, qPrintable(name), "7");
    }

    // First the last change of a save is refused. Then the connection breaks before its first call, before the second, and so on.
    void Try(MainWindow &client, Refusals &refusals, const QString &what, const std::function<void()> &open)
    {
        TZVFramesetContainer &container = *client->GetActiveContainer();
        Answers answers;
        QPointer<TZVFrame> frame;
        const auto close = [&] {
            container.AbortMacro();
            container.CloseAllPages();
            QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
        };
        const auto mayBeSaved = [&] {
            const QAction *const save = frame && container.GetActiveFrame() == frame ? frame->findChild<QAction *>("btnSave") : nullptr;
            return save && save->isEnabled();
        };
        const auto fill = [&] {
            close();
            guarded(nullptr, open);
            frame = container.GetActiveFrame();
            refusals.Kept();
            refusals.At(Refusals::never);
            return mayBeSaved();
        };
        const auto save = [&] {
            frame->findChild<QAction *>("btnSave")->trigger();
            QApplication::processEvents();
        };
        const auto closed = qScopeGuard(close);
        QString whole;
        int writes = 0;
        for (int i = 0; i < 2; ++i) {                   // the first registration is another than the next
            if (!fill())
                return;
            save();
            writes = refusals.Written();
            whole = refusals.Kept();
        }
        if (whole.isEmpty() || !fill())
            return;
        tried_ << what;
        for (int call = 0;; ++call) {
            const auto fault = [&](const QString &text) { faults_ << QString("%1, call %2: %3").arg(what).arg(call).arg(text); };
            const QString typed = Texts(*frame);
            answers.texts.clear();
            bool isRefused = true;
            if (!call) {
                refusals.At(writes);
                save();
                refusals.At(Refusals::never);
            } else {
                const BrokenLine line(call);
                save();
                isRefused = line.HasBroken();
            }
            const QString kept = refusals.Kept();
            if (!isRefused) {
                if (kept != whole)
                    fault("at last \"" + kept + "\" was stored, not \"" + whole + '"');
                return;
            }
            if (!answers.texts.join(' ').contains("refused"))
                fault("the user is not told");
            if (kept.isEmpty()) {
                if (mayBeSaved() && frame->HasUnsavedChanges() && Texts(*frame) == typed)
                    continue;
                fault("what was typed is lost");
            } else {
                if (mayBeSaved())
                    save();
                if (mayBeSaved())
                    fault("it is stored, and cannot be saved");
                QStringList changes = (kept + ", " + refusals.Kept()).split(", ", Qt::SkipEmptyParts);
                changes.sort();
                if (changes.join(", ") != whole)
                    fault("\"" + kept + "\" was stored, and then \"" + changes.join(", ") + "\", not \"" + whole + '"');
            }
            if (!fill())
                return fault("it does not open again");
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
    void initTestCase()
    {
        RegisterModules();
        connect(&closer_, &QTimer::timeout, [] {
            if (auto *const dialog = qobject_cast<QDialog *>(QApplication::activeModalWidget()))
                dialog->done(QDialog::Rejected);
        });
        closer_.start(5);
    }
    void init()
    {
        faults_.clear();
        tried_.clear();
    }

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
        if (!command.isEmpty())
            client.Open(command);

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
                        Try(client, refusals, name + ' ' + action->text(), [&] {
                            action->trigger();
                            TypeEverywhere(container);
                        });
            if (const DataRowID newest(clinic.Value("SELECT MAX(DataRowID) FROM DataRow WHERE PatientID = ? AND JournalTypeID = ? "
                                                    "AND UnitID = ? AND ModuleID = ?",
                                                    {party.GetPatient().patientID, party.GetCaseBookID(), FrameData()->unitID,
                                                     int(module->GetModuleID())}).toInt()); newest)
                Try(client, refusals, name + " stored", [&] {
                    container.ExecuteCommand(OpenFrameText(module->GetModuleID(), mcEdit, vsEdit, newest));
                    TypeEverywhere(container);
                });
        }
        QVERIFY2(faults_.isEmpty(), qPrintable('\n' + faults_.join('\n')));
        QVERIFY2(tried_.size() >= atLeast, qPrintable(tried_.join('\n')));
    }

    // These begin with a search, so there is nothing to save before a drug is chosen.
    void neitherDoPrescribers_data()
    {
        QTest::addColumn<QString>("command");
        QTest::addColumn<std::function<bool(QWidget &)>>("prescribe");
        const auto add = [](const char *name, const char *command, std::function<bool(QWidget &form)> prescribe) { QTest::newRow(name) << command << prescribe; };
        add("Swedish", newPrescription, [](QWidget &form) { return Prescribe(form, "Dolprov") && Type(form, "cmbOutput", "None"); });
        add("Danish", newPrescriptionDk, [](QWidget &form) { return PrescribeDk(form, "pen") && Type(form, "cmbOutput", "None"); });
        add("international", newPrescInt, [](QWidget &form) { return PrescribeArticle(form, "Kardprov") && Trigger(form, "cbPrint"); });
        add("international, sent", newPrescInt, [](QWidget &form) {
            const bool isFilled = PrescribeArticle(form, "Kardprov") && Trigger(form, "cbPrint") && Type(form, "ComboAddress", "Apoteket Norr");
            return isFilled && (form.findChild<QCheckBox *>("cbSend")->isChecked() || Trigger(form, "cbSend"));        // as in the last one
        });
        add("aid", "miAidProvisions;mcNew;vsNew:-1:A", [](QWidget &form) {
            Trigger(form, "btnSearch");
            return Type(form, "edtSearch", "komp") && Trigger(form, "btnSearchDrug") && Trigger(form, "btnPrescribe");
        });
    }
    void neitherDoPrescribers()
    {
        QFETCH(QString, command);
        QFETCH(std::function<bool(QWidget &)>, prescribe);
        MainWindow client;
        const SampleSil sil(client.clinic);
        Refusals refusals(client.clinic);
        client.Open("Journal:7:4712#");
        TZVFramesetContainer &container = *client->GetActiveContainer();
        Try(client, refusals, QTest::currentDataTag(), [&] {
            ModuleSettings(miPrescription).WriteInteger("LastPrescriptionPatID", -1);        // else it asks whether the next patient was forgotten
            ModuleSettings(miPresc).WriteBool("RemindNoDiagnosis", false);
            container.ExecuteCommand(command);
            QApplication::processEvents();
            if (TZVFrame *const form = container.GetActiveFrame(); !form || !prescribe(*form))
                faults_ << "no drug is prescribed";
        });
        QVERIFY2(faults_.isEmpty(), qPrintable('\n' + faults_.join('\n')));
        QCOMPARE(tried_.size(), 1);
    }
};

TEST_CLASS(TestRefusedSaves)
#include "refusedsaves.moc"
