#include "allmodules.h"
#include "frames/outputs.h"
#include "framework/modulesettings.h"
#include "modules/prescriptions/swedish/prescription_settings.h"
#include "tests/support/casebooks.h"
#include "tests/support/messagefolders.h"
#include "tests/support/print/testprinter.h"
#include "tests/support/refusals.h"
#include "tests/support/run/answers.h"
#include "tests/support/run/run.h"
#include "tests/support/samplesil.h"
#include "tests/support/window/window.h"

namespace {
// Says OK to every dialog: office, printer, password, pharmacy.
class Agreeing : QTimer {
public:
    bool givesUp = false;               // Esc in place of OK

    Agreeing()
    {
        connect(this, &QTimer::timeout, this, [this] {
            QWidget *const dialog = QApplication::activeModalWidget();
            if (!dialog)
                return;
            if (givesUp)
                return QApplication::postEvent(dialog, new QKeyEvent(QEvent::KeyPress, Qt::Key_Escape, {}));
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
    const char *tick;                   // "EditInfo" where the way stands in a list: there a change is what Save takes
    std::function<void(CaseBooks &desk)> proposes = {};         // ticks the form when it opens
};

// The message network is full, or the printer has no paper.
class Refusal {
public:
    explicit Refusal(SampleClinic &clinic) : clinic_(clinic)
    {
        clinic_.Run("CREATE TRIGGER Fails BEFORE INSERT ON MessageOut BEGIN SELECT RAISE(ABORT, 'full'); END");
        Printers().print = [](const TppPrinterSetup &, const std::vector<Page> &) { throw Error("Out of paper"); };
    }
    ~Refusal()
    {
        clinic_.Run("DROP TRIGGER Fails");
        Printers().print = works_;
    }

private:
    SampleClinic &clinic_;
    const decltype(PrinterDoor::print) works_ = Printers().print;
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
                 {"certificate", 1803, "miSickList;mcEdit;vsEdit:1803:", "cbSend",
                  [](CaseBooks &) { ModuleSettings(miSickList).WriteBool("SendToOutBox", true); }},
                 {"sheet", 1814, "miSickLeaveLv;mcEdit;vsEdit:1814:", "cbPrint"},
                 {"lab order, sent", 1005, "miLab;mcEdit;vsEdit:1005:", "cbSend", waits(1005)},
                 {"lab order, printed", 1005, "miLab;mcEdit;vsEdit:1005:", "cbPrint"},
                 {"document", 904, "miDocument;mcEdit;vsEdit:904:", "cbSend", waits(904)},
                 {"prescription", 1104, "miPrescription;mcEdit;vsEdit:1104:Edit", "EditInfo", waits(1104)},
                 {"international prescription, sent", 1251, "miPresc;mcEdit;vsEdit:1251:Edit", "cbSend", waits(1251)},
                 {"international prescription, printed", 1251, "miPresc;mcEdit;vsEdit:1251:Edit", "cbPrint"},
                 {"aid", 1105, "miAidProvisions;mcEdit;vsEdit:1105:A", "EditInfo", waits(1105)}})
            QTest::newRow(editor.name) << editor;
    }
    void whatIsTickedIsCarriedOut()
    {
        QFETCH(Case, editor);
        for (const char *const step : {"printing given up, tried again", "tick, Save", "tick, Sign", "ticked from the start, Sign", "refused, tried again", "ticked from the start, refused"}) {
            CaseBooks desk;
            const SampleSil sil(desk.clinic);
            TestPrinter printer;
            Agreeing agreeing;
            Answers answers{mrYes, mrYes};
            const QString name = QString("%1: %2").arg(editor.name, step);
            const auto gone = [&] { return desk.clinic.Value("SELECT COUNT(*) FROM SentVersion WHERE DataRowID = ?", {editor.record}).toInt() + printer.jobs; };
            const auto stored = [&](const char *field) {
                return desk.clinic.Value(QString("SELECT %1 FROM DataRow WHERE DataRowID = ?").arg(field), {editor.record}).toInt();
            };
            desk.clinic.Run("UPDATE DataRow SET SignState = 1 WHERE DataRowID = ?", {editor.record});
            desk.clinic.Run("DELETE FROM DataRowSignature WHERE DataRowID = ?", {editor.record});
            const int version = stored("LastVersion");
            const bool isTicked = name.contains("from the start"), signs = name.endsWith("Sign"), isRefused = name.contains("refused");
            const bool isGivenUp = name.contains("given up");
            const bool isInList = editor.tick == QByteArray("EditInfo");
            if ((isTicked && !editor.proposes) || (isGivenUp && editor.tick != QByteArray("cbPrint")))
                continue;
            if (isTicked)
                editor.proposes(desk);
            for (const char *const form : {"PrescSVForm", "AidProv"})
                desk.clinic.Run(QString("UPDATE %1 SET DeliveryType = 'E', AddressID = 7").arg(form));
            desk.clinic.Run("UPDATE Presc SET AddressID = 7");
            auto prescriber = TZVPrescriptionSettings::Load();
            prescriber.prescriberType = "LAK";
            prescriber.Save();
            desk.Show(stored("PatientID"));
            const QPointer frame = desk.Open<TZVFrame>(editor.edit);
            QVERIFY2(frame && !frame->HasUnsavedChanges(), qPrintable(name));
            QVERIFY2(isInList || frame->findChild<QCheckBox *>(editor.tick)->isChecked() == isTicked, qPrintable(name));
            QVERIFY2(isTicked || (isInList ? Type(*frame, editor.tick, "Ring") : Trigger(*frame, editor.tick)), qPrintable(name));
            const char *const button = signs ? "btnSign" : "btnSave";
            if (isRefused) {
                const Refusal refusal(desk.clinic);
                QVERIFY2(Trigger(*frame, button) && frame && frame->HasUnsavedChanges() && !gone(), qPrintable(name));
            }
            if (isGivenUp) {
                const QScopedValueRollback esc(agreeing.givesUp, true);
                QVERIFY2(Trigger(*frame, button) && frame && frame->HasUnsavedChanges() && !gone(), qPrintable(name));
            }
            QVERIFY2(Trigger(*frame, button), qPrintable(name));
            QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
            QVERIFY2(gone() == 1 && !frame, qPrintable(name + QString(" %1 ").arg(gone()) + answers.texts.join('|')));
            QVERIFY2((isInList || stored("LastVersion") == version) && (stored("SignState") == 3) == signs, qPrintable(name));
        }
    }

    // A corrected prescription that waits to leave would stay here for good.
    void closingAsksWhenTheLineBreaksBehindTheSave()
    {
        for (const auto &[record, edit] : {std::pair(1104, "miPrescription;mcEdit;vsEdit:1104:Edit"), {1105, "miAidProvisions;mcEdit;vsEdit:1105:A"}}) {
            CaseBooks desk;
            const SampleSil sil(desk.clinic);
            Agreeing agreeing;
            const Answers answers;
            for (const char *const form : {"PrescSVForm", "AidProv"})
                desk.clinic.Run(QString("UPDATE %1 SET DeliveryType = 'E', AddressID = 7").arg(form));
            desk.clinic.Run("INSERT INTO ToSend (DataRowID, Description, Created, CreatedBy) VALUES (?, '', ?, 100012)", {record, Now()});
            auto prescriber = TZVPrescriptionSettings::Load();
            prescriber.prescriberType = "LAK";
            prescriber.Save();
            const auto stored = [&](const char *field) { return desk.clinic.Value(QString("SELECT %1 FROM DataRow WHERE DataRowID = ?").arg(field), {record}).toInt(); };
            const int version = stored("LastVersion");
            desk.Show(stored("PatientID"));
            const QPointer frame = desk.Open<TZVFrame>(edit);
            QVERIFY2(frame && Type(*frame, "EditInfo", "Ring"), edit);
            for (int call = 1; stored("LastVersion") == version; ++call) {
                const BrokenLine line(call);
                QTimer givesUp;
                connect(&givesUp, &QTimer::timeout, [&] { agreeing.givesUp = line.HasBroken(); });
                givesUp.start(1);
                QVERIFY2(Trigger(*frame, "btnSave") && frame && frame->HasUnsavedChanges(), qPrintable(QString("%1 call %2").arg(edit).arg(call)));
            }
            agreeing.givesUp = false;
            QVERIFY2(Trigger(*frame, "btnSave"), edit);
            QCOMPARE(desk.clinic.Value("SELECT COUNT(*) FROM SentVersion WHERE DataRowID = ?", {record}).toInt(), 1);
            QCOMPARE(stored("LastVersion"), version + 1);
        }
    }

    // Else each save would leave the editor open, and closing would ask about paper that can never come.
    void whereTheClinicHasNoPrintoutNothingIsTicked()
    {
        for (const char *const editor : {"miLab;mcNew;vsNew:-1:", "miSickLeaveLv;mcNew;vsNew:-1:", "miPresc;mcNew;vsNew:-1:"})
            for (const bool hasPrintout : {true, false}) {
                CaseBooks desk;
                ModuleSettings(miLab).WriteBool("SavePrint", true);
                if (!hasPrintout)
                    desk.clinic.Run("UPDATE ReportDef SET Active = 0");
                desk.Show(517);
                TZVFrame &frame = *desk.Open<TZVFrame>(editor);
                QVERIFY2(frame.findChild<QCheckBox *>("cbPrint")->isChecked() == hasPrintout && (hasPrintout || !Trigger(frame, "cbPrint")), editor);
            }
    }

    // The form says that it does not leave, and so it must not.
    void whatIsNoLongerTickedIsCalledBack()
    {
        struct Meanwhile {
            const char *what, *told;
        };
        const Meanwhile all[] = {{"nothing", "Nothing of this is sent: what still waited is called back."}, {"fetched", "The receiver has got this already."},
                                 {"silent", "The message folder does not answer."}, {"colleague", ""}};
        for (const auto &[record, edit] : {std::pair(1803, "miSickList;mcEdit;vsEdit:1803:"), {1005, "miLab;mcEdit;vsEdit:1005:"},
                                           {904, "miDocument;mcEdit;vsEdit:904:"}, {1251, "miPresc;mcEdit;vsEdit:1251:Edit"}})
            for (const auto &[what, told] : all) {
                CaseBooks desk;
                const MessageFolders folders(desk.clinic);
                const Agreeing agreeing;
                Answers answers;
                const QString name = QString("%1 %2").arg(edit, what), meanwhile = what;
                const auto stored = [&](const char *field) { return desk.clinic.Value(QString("SELECT %1 FROM DataRow WHERE DataRowID = ?").arg(field), {record}).toInt(); };
                desk.clinic.Run("UPDATE Presc SET AddressID = 7");
                desk.Show(stored("PatientID"));
                const int version = stored("LastVersion");
                QPointer frame = desk.Open<TZVFrame>(edit);
                QVERIFY2(Trigger(*frame, "cbSend") && Trigger(*frame, "btnSave") && folders.Waiting() == 1, qPrintable(name));
                if (meanwhile == "colleague")
                    desk.session.ticket = desk.clinic.Login("siv");
                frame = desk.Open<TZVFrame>(edit);
                QVERIFY2(frame->findChild<QCheckBox *>("cbSend")->isChecked() && !Trigger(*frame, "btnSave") && Trigger(*frame, "cbSend"), qPrintable(name));
                if (meanwhile == "colleague") {
                    QVERIFY2(!frame->HasUnsavedChanges() && !Trigger(*frame, "btnSave") && folders.Waiting() == 1, qPrintable(name));
                    continue;
                }
                answers.texts.clear();
                frame->CloseFrame();
                QCOMPARE(answers.texts, QStringList{"What is to be called back has not been done yet. Do you want to close without it?"});
                QVERIFY2(meanwhile != "fetched" || !folders.Fetch().isEmpty(), qPrintable(name));
                QVERIFY2(meanwhile != "silent" || folders.SetSilent(true), qPrintable(name));
                QVERIFY2(Trigger(*frame, "btnSave"), qPrintable(name));
                QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
                QVERIFY2(!frame && answers.texts.size() == 2 && answers.texts[1].startsWith(told), qPrintable(name + answers.texts.join('|')));
                QVERIFY2(meanwhile != "silent" || folders.SetSilent(false), qPrintable(name));
                const Sent sent = GetSent(DataRowID(record));
                QVERIFY2(!folders.Waiting() && !sent.waitsFor && sent.hasLeft == (meanwhile == "fetched") && stored("LastVersion") == version, qPrintable(name));
            }
    }

    void whatAColleagueHasSentLeavesAgainOnlyWhenAsked()
    {
        for (const auto &[record, edit] : {std::pair(1803, "miSickList;mcEdit;vsEdit:1803:"), {1005, "miLab;mcEdit;vsEdit:1005:"}, {904, "miDocument;mcEdit;vsEdit:904:"}}) {
            CaseBooks desk;
            const Agreeing agreeing;
            Answers answers;
            const auto sent = [&] { return desk.clinic.Value("SELECT COUNT(*) FROM MessageOut").toInt(); };
            const int before = sent(), patient = desk.clinic.Value("SELECT PatientID FROM DataRow WHERE DataRowID = ?", {record}).toInt();
            std::vector<QPointer<TZVFrame>> editors;
            for (int i = 0; i < 2; ++i) {
                desk.Show(patient);
                editors.emplace_back(desk.Open<TZVFrame>(edit));
                QVERIFY2(Trigger(*editors.back(), "cbSend"), edit);
            }
            for (const QPointer<TZVFrame> &editor : editors)
                QVERIFY2(Trigger(*editor, "btnSave"), edit);
            QVERIFY2(sent() == before + 1 && answers.texts.size() == 1, qPrintable(edit + answers.texts.join('|')));
        }
    }
};

TEST_CLASS(TestStillToGoOut)
#include "stilltogoout.moc"
