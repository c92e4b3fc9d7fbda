#include "allmodules.h"
#include "framework/modulesettings.h"
#include "tests/support/casebooks.h"
#include "tests/support/print/testprinter.h"
#include "tests/support/run/answers.h"
#include "tests/support/run/run.h"
#include "tests/support/samplesil.h"
#include "tests/support/window/window.h"

namespace {
// Says OK to every dialog: office, printer, password, pharmacy.
class Agreeing : QTimer {
public:
    Agreeing()
    {
        connect(this, &QTimer::timeout, this, [] {
            QWidget *const dialog = QApplication::activeModalWidget();
            if (!dialog || dialog->objectName() == "frmContactNew")
                return;
            if (auto *const offices = dialog->findChild<QListWidget *>("lbAddress"))
                offices->setCurrentRow(0);
            Type(*dialog, "EditPassword", "prova");
            if (!Trigger(*dialog, "btnPrint"))
                QApplication::postEvent(dialog, new QKeyEvent(QEvent::KeyPress, Qt::Key_Return, {}));       // it may open another
        });
        start(10);
    }
};

struct Case {
    const char *name;
    int record;                         // stored, neither signed nor sent
    QString edit;
    std::function<void(CaseBooks &desk)> proposes;      // what ticks the form when it opens
    const char *tick = "cbSend";
};
}

// What can be seen ticked in an editor leaves by Save and by Sign, once, or stays ticked.
class TestStillToGoOut : public QObject {
    Q_OBJECT

private slots:
    void initTestCase() { RegisterModules(); }

    void whatIsTickedIsCarriedOut_data()
    {
        QTest::addColumn<Case>("editor");
        const auto waits = [](int record) {
            return [record](CaseBooks &desk) { desk.clinic.Run("INSERT INTO ToSend (DataRowID, Description, Created, CreatedBy) VALUES (?, '', ?, 100012)", {record, Now()}); };
        };
        for (const Case &editor : std::initializer_list<Case>{
                 {"certificate", 1803, "miSickList;mcEdit;vsEdit:1803:", [](CaseBooks &) { ModuleSettings(miSickList).WriteBool("SendToOutBox", true); }},
                 {"lab order", 1005, "miLab;mcEdit;vsEdit:1005:", waits(1005)},
                 {"document", 904, "miDocument;mcEdit;vsEdit:904:", waits(904)}})
            QTest::newRow(editor.name) << editor;
    }
    void whatIsTickedIsCarriedOut()
    {
        QFETCH(Case, editor);
        for (const char *const step : {"tick, Save", "tick, Sign", "ticked from the start, Sign", "refused, tried again"}) {
            CaseBooks desk;
            const SampleSil sil(desk.clinic);
            TestPrinter printer;
            const Agreeing agreeing;
            Answers answers;
            const QString name = QString("%1: %2").arg(editor.name, step);
            const auto gone = [&] { return desk.clinic.Value("SELECT COUNT(*) FROM SentVersion WHERE DataRowID = ?", {editor.record}).toInt() + printer.jobs; };
            const auto stored = [&](const char *field) {
                return desk.clinic.Value(QString("SELECT %1 FROM DataRow WHERE DataRowID = ?").arg(field), {editor.record}).toInt();
            };
            desk.clinic.Run("UPDATE DataRow SET SignState = 1 WHERE DataRowID = ?", {editor.record});
            const int version = stored("LastVersion");
            const bool isTicked = name.contains("from the start"), signs = name.endsWith("Sign"), isRefused = name.contains("refused");
            if (isTicked)
                editor.proposes(desk);
            desk.Show(stored("PatientID"));
            const QPointer frame = desk.Open<TZVFrame>(editor.edit);
            QVERIFY2(frame && !frame->HasUnsavedChanges(), qPrintable(name));
            QCOMPARE(frame->findChild<QCheckBox *>(editor.tick)->isChecked(), isTicked);
            QVERIFY2(isTicked || Trigger(*frame, editor.tick), qPrintable(name));
            const char *const button = signs ? "btnSign" : "btnSave";
            if (isRefused) {
                desk.clinic.Run("CREATE TRIGGER Fails BEFORE INSERT ON MessageOut BEGIN SELECT RAISE(ABORT, 'full'); END");
                QVERIFY2(Trigger(*frame, button) && frame && frame->HasUnsavedChanges() && !gone(), qPrintable(name));
                desk.clinic.Run("DROP TRIGGER Fails");
            }
            QVERIFY2(Trigger(*frame, button), qPrintable(name));
            QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
            QVERIFY2(gone() == 1 && !frame, qPrintable(name + QString(" %1 ").arg(gone()) + answers.texts.join('|')));
            QVERIFY2(stored("LastVersion") == version && (stored("SignState") == 3) == signs, qPrintable(name));
        }
    }
};

TEST_CLASS(TestStillToGoOut)
#include "stilltogoout.moc"
