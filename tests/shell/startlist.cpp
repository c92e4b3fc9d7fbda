#include "core/base/clinicclock.h"
#include "shell/window/startlist.h"
#include "shell/window/workfor.h"
#include "core/base/files.h"
#include "tests/shell/note.h"
#include "tests/support/run/run.h"

namespace {
class KeysSeen : public QObject {
public:
    explicit KeysSeen(std::function<void()> tell) : tell_(std::move(tell)) { qApp->installEventFilter(this); }

private:
    bool eventFilter(QObject *object, QEvent *event) override
    {
        if (event->type() == QEvent::KeyPress && object->isWindowType())
            tell_();
        return false;
    }

    const std::function<void()> tell_;
};

// Its pages wait for another program, as reports and web pages do.
class WaitingModule : public NoteModule {
public:
    static constexpr ModuleInfo module{miWarning, mfCaseBook | mfMyWork};
    explicit WaitingModule(QObject *container) : NoteModule(container, module) {}
    QWidget *CreateFrame(QWidget *parent, const TZVOpenModuleCommand &command, QObject *sender) override
    {
        QEventLoop loop;
        QTimer::singleShot(50, &loop, &QEventLoop::quit);
        loop.exec();
        return NoteModule::CreateFrame(parent, command, sender);
    }
};
}

class TestStartList : public QObject {
    Q_OBJECT

private:
    static QString FileName(const QString &name) { return GetUserDataFolder() + name; }
    static QByteArray Read(const QString &name)
    {
        QFile file(FileName(name));
        return file.open(QIODevice::ReadOnly) ? file.readAll() : QByteArray();
    }
    static void Write(const QString &name, const QByteArray &text)
    {
        QDir().mkpath(GetUserDataFolder());
        QFile file(FileName(name));
        QVERIFY(file.open(QIODevice::WriteOnly));
        file.write(text);
    }

private slots:
    void initTestCase()
    {
        RegisterModuleDataClass<NoteModule>();
        RegisterModuleDataClass<WaitingModule>();
    }
    void cleanup()
    {
        QFile::remove(FileName("auto.run"));
        QFile::remove(FileName("debug.txt"));
    }

    void workGoesOnTheNextDay()
    {
        {
            MainWindow client;
            client.Open("Journal:7:4711#miDiagnose;mcOverView;-1:");
            QTRY_COMPARE(client->GetActiveContainer()->PageCount(), 1);
            client.Open("Journal:7:4711#miDiagnose;mcNew;vsNew:-1:");
            QTRY_COMPARE(client->GetActiveContainer()->PageCount(), 2);
            NoteFrame::In(client)->edit->setPlainText("Half");
            Answers answers{mrCancel, mrYes};
            Trigger(client.window, "act01SaveJob");
            QVERIFY(client->isVisible() && !QFile::exists(FileName("auto.run")));
            Trigger(client.window, "act01SaveJob");
            QVERIFY(!client->isVisible());
        }
        QCOMPARE(Read("auto.run"), "\xEF\xBB\xBF" "AutoRun:12:3\r\nJournal:0:0#NoPopUp#\r\nJournal:7:4711#NoPopUp#miDiagnose;mcOverView;-1:\r\n");
        {
            MainWindow bo("bo");
            QTest::qWait(350);
            QCOMPARE(bo->containers->Count(), 1);
            QVERIFY(QFile::exists(FileName("auto.run")));
        }
        MainWindow anna;
        QTRY_COMPARE(anna->windowTitle(), "ZRK:Anna Berg  Holm, Per");
        QTRY_COMPARE(anna->GetActiveContainer()->PageCount(), 1);
        QVERIFY(!QFile::exists(FileName("auto.run")));
    }

    // Siv writes down what Anna has dictated the week before.
    void theDayThePersonAndPrivateComeBack()
    {
        {
            MainWindow client("siv");
            AnswerDialog([](QWidget &dialog) {
                dialog.findChild<QCheckBox *>("chkPrivate")->setChecked(true);
                Trigger(dialog, "btnOk");
            });
            client.Open("Journal:7:4711#WorkFor:100012:45450:Show#miDiagnose;mcOverView;-1:");
            client.Open("Journal:7:516#");
            client->GetActiveContainer()->GetParty()->isPrivate = true;
            Trigger(client.window, "act01SaveJob");
        }
        bool isPrivate = false;
        AnswerDialog([&](QWidget &dialog) {
            isPrivate = dialog.findChild<QCheckBox *>("chkPrivate")->isChecked();
            Trigger(dialog, "btnOk");
        });
        MainWindow client("siv");
        QTRY_COMPARE(client->containers->Count(), 3);
        QVERIFY(isPrivate);
        for (const auto &[index, expected] : {std::pair(1, "2024-06-07 Anna Berg 1 1"), {2, "2024-06-15 Siv Norén 1 0"}}) {
            const TZVFramesetContainer &container = *client->GetContainer(index);
            const TZVParty &party = *container.GetParty();
            QTRY_COMPARE(QString("%1 %2 %3 %4").arg(party.GetDate().ToQDate().toString(Qt::ISODate),
                                                    party.workFor.name).arg(party.isPrivate).arg(container.PageCount()), expected);
        }
    }

    void aDayThatNobodyChoseDoesNotComeBack()
    {
        const DateTime opened = Now();
        const auto backToToday = qScopeGuard([&] { SetNow(opened); });
        {
            MainWindow client;
            client.Open("Journal:-100:516#");
            client.Open("Journal:7:4711#");
            SetNow(opened.AddDays(1));                      // left open over night
            client.clinic.Run("UPDATE Session SET LastUse = ?", {UtcNow()});
            Trigger(client.window, "act01SaveJob");
        }
        SetNow(opened.AddDays(2));
        bool asked = false;
        AnswerDialog([&](QWidget &dialog) {
            asked = true;
            dialog.close();
        });
        MainWindow client;
        QTRY_COMPARE(client->containers->Count(), 3);
        QVERIFY(!asked);
        QDialog(&client.window).exec();                 // the answer that was not needed
        for (const int index : {1, 2})
            QCOMPARE(client->GetContainer(index)->GetParty()->GetDate().Day(), Today());
    }

    void yesterdayComesBackWhenItWasKept()
    {
        MainWindow client;
        client.Open("Journal:7:4711#");
        SetNow(Now().AddDays(1));
        client.clinic.Run("UPDATE Session SET LastUse = ?", {UtcNow()});
        AnswerDialog([](QWidget &dialog) { Trigger(dialog, "btnOk"); });
        client->workFor->SelectDate();
        Trigger(client.window, "act01SaveJob");
        QVERIFY2(Read("auto.run").contains("\nJournal:7:4711#WorkFor:100012:45458:Show#"), Read("auto.run"));
    }

    void readsItsLines_data()
    {
        QTest::addColumn<QByteArray>("text");
        QTest::addColumn<int>("opened");
        QTest::addColumn<bool>("isLeft");
        QTest::newRow("without guard") << QByteArray("Journal:7:4711#\nJournal:9:4711#") << 2 << true;
        QTest::newRow("comment") << QByteArray("-Journal:7:4711#\njournal:9:4711#") << 1 << true;
        QTest::newRow("unknown line") << QByteArray("Journal:7:4711#\nwhat:1\nJournal:9:4711#") << 1 << true;
        QTest::newRow("no unit") << QByteArray("AutoRun:12\nJournal:7:4711#") << 0 << true;
        QTest::newRow("other unit") << QByteArray("AutoRun:12:4\nJournal:7:4711#") << 0 << true;
        QTest::newRow("no number") << QByteArray("AutoRun:anna:3\nJournal:7:4711#") << 0 << true;
        QTest::newRow("own") << QByteArray("autorun:12:3\r\nJournal:7:4711#\r\n") << 1 << false;
        QTest::newRow("empty") << QByteArray() << 0 << true;
    }
    void readsItsLines()
    {
        QFETCH(QByteArray, text);
        QFETCH(int, opened);
        QFETCH(bool, isLeft);
        Write("auto.run", text);
        Write("debug.txt", "Journal:7:516#");
        Answers answers;
        MainWindow client;
        QVERIFY(!client->frameData->debug);
        QTest::qWait(350);
        QTRY_COMPARE(client->containers->Count(), opened + 1);
        QCOMPARE(QFile::exists(FileName("auto.run")), isLeft);
        QCOMPARE(answers.texts.size(), text.contains("anna"));
    }

    void aDialogKeepsItsCasebook()
    {
        Write("auto.run", "Journal:7:4711#\nJournal:7:516#");
        QDialog dialog;
        dialog.setModal(true);
        dialog.show();
        MainWindow client;
        QTest::qWait(350);
        QCOMPARE(client->containers->Count(), 1);
        dialog.close();
        QTRY_COMPARE(client->containers->Count(), 3);
    }

    // "Do you want what you write now in this casebook to be private?" means the one that can be seen.
    void whatAPageAsksIsAboutThePatientInFront()
    {
        Write("auto.run", "Journal:7:4711#miDiagnose;mcOverView;-1:#Journal:7:1#\nJournal:7:516#");
        PatientID asked;
        AnswerDialog([&](QWidget &dialog) {
            asked = FrameData()->GetActiveContainer()->GetParty()->GetPatient().patientID;
            for (QWidget *const window : QApplication::topLevelWidgets())
                if (auto *const main = qobject_cast<TfrmMain *>(window))
                    main->ExecuteCommandText("Journal:9:4711#");        // from another program, for the patient who comes next
            dialog.close();
        });
        MainWindow client;
        QTRY_COMPARE(client->containers->Count(), 4);
        QCOMPARE(asked, PatientID(4711));
        QCOMPARE(client->GetActiveContainer()->GetParty()->GetCaseBookID(), CaseBookID(9));
    }

    void opensWhileAPageOfMyWorkWaits()
    {
        MainWindow client;
        Write("auto.run", "AutoRun:12:3\nJournal:7:4711#");
        client->startList->Load();
        client->GetMyWorkContainer()->StartMacroSteps({"miWarning;mcOverView;-1:", "miDiagnose;mcOverView;-1:"});
        client->startList->Begin();
        QTRY_COMPARE(client->containers->Count(), 2);
        QTRY_COMPARE(client->GetMyWorkContainer()->PageCount(), 2);
    }

    // Who finds his next patient at once writes in that casebook, and not in one that opens by itself after it.
    void noKeyComesBetweenTheCasebooks()
    {
        Write("auto.run", "Journal:7:4711#\nJournal:7:516#\nJournal:9:4711#");
        QSet<int> open;
        QTimer fingers;
        MainWindow client;
        connect(&fingers, &QTimer::timeout, this, [&] { qt_handleKeyEvent(client->windowHandle(), QEvent::KeyPress, Qt::Key_F3, {}, {}); });
        const KeysSeen keys([&] { open << client->containers->Count(); });
        fingers.start(1);
        QTest::qWait(500);
        QCOMPARE(open, QSet{4});
    }

    void supportSwitchesOnTheCommandLog()
    {
        Write("debug.txt", "Login;x\r\nDebugLogon\r\nJournal:7:4711#\r\nDEBUGMENUON");
        MainWindow client;
        QVERIFY(client->frameData->debug);
        QVERIFY(client->frameData->logCommands);
        QTRY_COMPARE(client->containers->Count(), 2);
        QVERIFY(QFile::exists(FileName("debug.txt")));
    }
};

TEST_CLASS(TestStartList)
#include "startlist.moc"
