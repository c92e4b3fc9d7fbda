#include "modules/drawing_dictation/dictation/dictate_edit.h"
#include "modules/drawing_dictation/dictation/dictate_overview.h"
#include "modules/drawing_dictation/dictation/dictate_view.h"
#include "controls/richtext/richpreview.h"
#include "core/facade/drfacade.h"
#include "modules/record/previews.h"
#include "shell/window/framesetsettings.h"
#include "shell/window/session.h"
#include "shell/window/toolbars.h"
#include "tests/support/print/testprinter.h"
#include "tests/support/run/run.h"
#include "tests/support/window/mainwindow.h"

namespace {
constexpr int bytesASecond = 32000;

// A dictation system that records a tone, and like a real one writes it only when the file is closed.
class Tone : public IZRKDictationServer {
public:
    static inline Tone *instance = nullptr;
    int breaks = 0;                     // in which nothing would be heard
    Tone() { instance = this; }

    void Speak(int seconds)
    {
        spoken_ += QByteArray(seconds * bytesASecond, '~');
        host_->Modified(true);
    }
    QString Tape() const                // as the user finds it in the tool bar
    {
        return !controls_->isVisible() ? "hidden" : QString::number(Seconds()) + (mayRecord_ ? " to record" : " to play");
    }

    int GetName(QString &name) override { return name = "Tone", 0; }
    int SetHost(IDictationHost *host) override { return host_ = host, 0; }
    int OpenFile(const QString &name, bool mayRecord, int &) override { return file_ = name, mayRecord_ = mayRecord, 0; }
    int CloseFile(int &) override
    {
        ++breaks;
        if (QFile file(file_); !spoken_.isEmpty() && file.open(QIODevice::Append))
            file.write(std::exchange(spoken_, {}));
        return file_.clear(), 0;
    }
    int CanRecord(bool &can) override { return can = true, 0; }
    int Record() override { return 0; }
    int Play() override { return 0; }
    int Stop() override { return 0; }
    int Initialize(int &) override
    {
        QWidget *panel = nullptr;
        host_->GetParentWindow(panel);
        panel->layout()->addWidget(controls_ = new QLabel("Tone"));
        return 0;
    }
    int GetPosition(int &position) override { return position = 0; }
    int SetPosition(int) override { return 0; }
    int GetLength(int &seconds) override { return seconds = Seconds(), 0; }

private:
    int Seconds() const { return int((QFileInfo(file_).size() + spoken_.size()) / bytesASecond); }
    IDictationHost *host_ = nullptr;
    QPointer<QWidget> controls_;
    QString file_;
    QByteArray spoken_;
    bool mayRecord_ = false;
};

const char karl[] = "Journal:7:516#", maria[] = "Journal:7:515#", overview[] = "miDictate;mcOverView;-1:", dictate[] = "miDictate;mcNew;vsNew:-1:";

// One message leads to the next, and a busy machine may come to only one of them in a given time.
void Settle()
{
    for (int round = 0; round < 10; ++round)
        QTest::qWait(2);
    QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
}

struct Dictating : MainWindow {
    explicit Dictating(const QString &user = "anna", const QString &system = "Tone") : MainWindow(user)
    {
        TZVDictateData::Settings().WriteString("DictationServerName", system);
    }
    void Open(const QString &command)
    {
        if (command.startsWith("Journal:"))
            MainWindow::Open(command);
        else
            window.GetActiveContainer()->ExecuteCommand(command);
    }
    template<class Frame> Frame *Front()
    {
        Settle();
        Frame *frame = nullptr;
        (void)QTest::qWaitFor([&] { return (frame = qobject_cast<Frame *>(window.GetActiveContainer()->GetActiveFrame())) != nullptr; });
        return frame;
    }
    template<class Frame> Frame *Show(const QString &command) { return Open(command), Front<Frame>(); }
    int Patient() { return window.GetActiveContainer()->GetParty()->GetPatient().patientID.value; }
    QString Newest(const char *fields)
    {
        return clinic.Value(QString("SELECT %1 FROM Dictation d LEFT JOIN Recording s ON s.RecordingID = d.RecordingID "
                                    "ORDER BY d.DataRowID DESC, d.Version DESC").arg(fields)).toString();
    }
};

// Of the test's own, without a device.
class SoundService {
public:
    SoundService()
    {
        qputenv("PULSE_SERVER", "unix:" + folder_.filePath("socket").toLocal8Bit());
        service_.start("pulseaudio", {"-n", "--daemonize=no", "--exit-idle-time=-1", "--load=module-null-sink", "--load=module-native-protocol-unix auth-anonymous=1 socket="
                                      + folder_.filePath("socket")});
        if (!QTest::qWaitFor([&] { return QFile::exists(folder_.filePath("socket")); }, 30'000))
            qFatal("no sound service: %s", service_.readAllStandardError().constData());
    }
    ~SoundService()
    {
        service_.terminate();
        service_.waitForFinished();
    }
    static void Control(const QStringList &command) { QCOMPARE(QProcess::execute("pactl", command), 0); }

private:
    QTemporaryDir folder_;
    QProcess service_;
};

// Selects the dictation of that length and answers its heading.
QString Select(TfrmDictateOverView &list, const QString &length)
{
    int row = -1;                       // a busy computer needs longer for the list
    (void)QTest::qWaitFor([&] { return (row = list.TreeList->FindRow(3, length)) >= 0; });
    list.TreeList->SetSelectedRow(row);
    emit list.TreeList->SubTreeList->SelectRow();
    return row < 0 ? QString() : list.TreeList->GetRow(row)->GetParent()->GetText(0);
}
}

class TestDictations : public QObject {
    Q_OBJECT

private slots:
    void initTestCase() { RegisterModuleDataClass<TZVDictateData>(); }
    void init()
    {
        TzvDictationClient::installed = [] {
            DictationServers servers;
            servers.push_back(std::make_unique<Tone>());
            return servers;
        };
    }
    void cleanup() { TzvDictationClient::End(); }

    // The first test: the program asks for sound services only once.
    void anUnpluggedMicrophoneEndsTheRecording()
    {
        SoundService sound;
        sound.Control({"load-module", "module-sine-source", "source_name=headset"});
        TzvDictationClient::installed = EnumDictationServers;
        Dictating client("anna", "Recorder");
        client.Show<TfrmDictateEdit>(QString(karl) + dictate);
        const auto *const time = client.window.findChild<QLabel *>("lblTime");
        QString length = "Recording 00:00";
        const auto goesOn = [&] { return QTest::qWaitFor([&] { return time->text() > length; }, 20'000); };
        QVERIFY(Trigger(client.window, "btnRecord"));
        QVERIFY2(goesOn(), qPrintable(time->text()));
        length = time->text();
        sound.Control({"unload-module", "module-sine-source"});
        QTRY_COMPARE(time->text(), "No microphone");
        sound.Control({"load-module", "module-sine-source", "source_name=headset"});
        QVERIFY(Trigger(client.window, "btnRecord"));
        QVERIFY2(goesOn(), qPrintable(time->text()));

        // A second one takes over when it is plugged in. The first must not do so unseen when it is gone.
        length = time->text();
        QProcess second;
        second.start("pactl", {"load-module", "module-sine-source", "source_name=second"});
        QVERIFY(second.waitForFinished());
        sound.Control({"set-default-source", "second"});
        QVERIFY2(goesOn(), qPrintable(time->text()));
        sound.Control({"unload-module", second.readAll().trimmed()});
        QTRY_COMPARE(time->text(), "No microphone");

        // The service can give each program another one. The recorder must not change over to it and back all the time: half would be lost.
        sound.Control({"load-module", "module-sine-source", "source_name=other"});
        sound.Control({"set-default-source", "headset"});
        qputenv("PULSE_SOURCE", "other");
        const auto release = qScopeGuard([] { qunsetenv("PULSE_SOURCE"); });
        const auto recording = [] {
            QProcess list;
            list.start("pactl", {"list", "short", "source-outputs"});
            return list.waitForFinished() ? list.readAll() : QByteArray();
        };
        QVERIFY(Trigger(client.window, "btnRecord"));
        const QByteArray first = recording();
        QTest::qWait(500);
        QVERIFY(!first.isEmpty());
        QCOMPARE(recording(), first);

        // Behind the login nobody hears the patient's name. There are three seconds to play.
        QVERIFY(Trigger(client.window, "btnStop") && Trigger(client.window, "btnPlay"));
        const auto isSilent = [&] { return !client.window.findChild<QToolButton *>("btnPlay")->isChecked(); };
        QVERIFY(!QTest::qWaitFor(isSilent, 500));
        client->hide();
        QVERIFY(QTest::qWaitFor(isSilent, 1000));
    }

    void aDraftIsContinuedAndCompleted()
    {
        Dictating client;
        auto *const list = client.Show<TfrmDictateOverView>(QString(karl) + overview);
        auto *editor = client.Show<TfrmDictateEdit>(dictate);
        QVERIFY(!Trigger(*editor, "btnSave") && Type(*editor, "ComboBox1", "Besök"));
        QCOMPARE(editor->findChild<QListWidget *>()->item(2)->text(), "  Blodtryck");
        QCOMPARE(Tone::instance->Tape(), "0 to record");
        Tone::instance->Speak(65);
        {
            Answers answers;
            client.Open(maria);
            QVERIFY(answers.texts.value(0).startsWith("One can not change active casebook while dictating."));
            QCOMPARE(client.Patient(), 516);
        }
        client.Open(overview);
        Select(*list, "00:35");
        QCOMPARE(Tone::instance->Tape(), "65 to record");
        client->GetActiveContainer()->ShowFrame(editor);
        QVERIFY(Trigger(*editor, "btnSaveAsDraft"));
        Settle();
        QCOMPARE(Select(*list, "01:05"), "Dictation started");
        QVERIFY(Trigger(*list, "btnUse"));
        editor = client.Front<TfrmDictateEdit>();
        QCOMPARE(editor->windowTitle(), "Work with this dictation");
        Tone::instance->Speak(10);
        QVERIFY(Trigger(*editor, "btnSave"));
        Settle();
        QCOMPARE(Select(*list, "01:15"), "Dictation completed");
        QCOMPARE(Tone::instance->Tape(), "75 to play");
        const Recordset counts = Ask(&IDictate::GetDictationCounts, UnitID(3), "F");
        QCOMPARE(counts.Text("Journalname") + counts.Text("CountByJournal"), "Allmän2");
    }

    void whoIsDictatingCanLeaveTheProgram()
    {
        Dictating client;
        QVERIFY(Type(*client.Show<TfrmDictateEdit>(QString(karl) + dictate), "ComboBox1", "Besök"));
        Tone::instance->Speak(65);
        const Answers answers{mrYes};
        QVERIFY2(client->close(), qPrintable(answers.texts.join('|')));
    }

    void aFailedSaveLosesNoSound()
    {
        Dictating client;
        auto *const editor = client.Show<TfrmDictateEdit>(QString(karl) + dictate);
        Tone::instance->Speak(3720);
        client.clinic.Run("UPDATE UnitJournalType SET AccessType = 1 WHERE JournalTypeID = 7");
        Answers answers;
        QVERIFY(Trigger(*editor, "btnSaveAsDraft"));
        Settle();
        QCOMPARE(answers.texts.size(), 1);
        QCOMPARE(Tone::instance->Tape(), "3720 to record");
        client.clinic.Run("UPDATE UnitJournalType SET AccessType = 3 WHERE JournalTypeID = 7");
        Tone::instance->Speak(5);
        QVERIFY(editor->Save() && editor->Save());
        QCOMPARE(client.Newest("d.Status || d.Version || ' ' || d.Duration || ' ' || (LENGTH(s.Audio) / 32000)"), "F2 3725 3725");
        QCOMPARE(DictationLengthText(3725), "62:05");
        QVERIFY(client.Show<TfrmDictateEdit>(dictate));
        Tone::instance->Speak(0);       // into a microphone that is not there
        answers.texts.clear();
        QVERIFY(Trigger(*client.Front<TfrmDictateEdit>(), "btnSave"));
        QVERIFY(answers.texts.value(0).startsWith("Nothing has been recorded."));
        QCOMPARE(Tone::instance->Tape(), "0 to record");
    }

    // Whoever dictates for longer than a session lasts touches no key, and goes on speaking while he is asked for his password.
    void aSessionThatEndsBreaksOffNoDictation()
    {
        Dictating client;
        auto *const editor = client.Show<TfrmDictateEdit>(QString(karl) + dictate);
        Tone::instance->Speak(600);
        const int breaks = Tone::instance->breaks;
        AnswerDialog([](QWidget &login) {
            Tone::instance->Speak(20);
            Type(login, "edtUser", "anna");
            Type(login, "edtPassword", "prova");
            Trigger(login, "btnOK");
        });
        SetNow(Now().AddMinutes(62));
        emit client->session->tmrNotify.timeout({});
        QTRY_VERIFY(client->isVisible() && client->IsLoggedIn());
        Settle();
        QCOMPARE(Tone::instance->breaks, breaks);
        Tone::instance->Speak(100);
        QVERIFY(Trigger(*editor, "btnSave"));
        Settle();
        QCOMPARE(client.Newest("d.Status || d.Version || ' ' || d.Duration || ' ' || (LENGTH(s.Audio) / 32000)"), "F1 720 720");
    }

    void aCommentSendsNothingBackToTheSecretaries()
    {
        Dictating client;
        for (const auto &[before, after] : {std::pair("X", "X"), {"T", "T"}, {"D", "F"}}) {
            client.clinic.Run("UPDATE Dictation SET Status = ? WHERE DataRowID = 2111", {before});
            auto *const editor = client.Show<TfrmDictateEdit>(QString(karl) + "miDictate;mcEdit;vsEdit:2111:");
            QVERIFY(Type(*editor, "Memo1", QString("Ring ") + before) && Trigger(*editor, "btnSave"));
            Settle();
            const auto stored = FromRow<Dictation>(client.clinic.Load(rcDictation, DataRowID(2111)));
            QCOMPARE(stored.status + ' ' + stored.comment, QString(after) + " Ring " + before);
        }
    }

    void soundIsNotLostToAColleagueWhoWasFaster_data()
    {
        QTest::addColumn<QString>("change");
        QTest::addColumn<QString>("stored");
        QTest::newRow("the secretary has begun") << "T" << "F3 40";
        QTest::newRow("the secretary is done") << "X" << "X2 35";
        QTest::newRow("a colleague has written") << "Comment" << "F2 35";
        QTest::newRow("a colleague has deleted it") << "" << "F1 35";
    }
    void soundIsNotLostToAColleagueWhoWasFaster()
    {
        QFETCH(QString, change);
        Dictating client;
        auto *const editor = client.Show<TfrmDictateEdit>(QString(karl) + "miDictate;mcEdit;vsEdit:2111:");
        Tone::instance->Speak(5);
        const auto other = CreateDataRowFacade(IDictate::classID, "localhost");
        const Ticket siv = client.clinic.Login("siv");
        Recordset row = other->GetDataRow(siv, DataRowID(2111));
        if (change.isEmpty()) {
            row.Delete();
        } else {
            row.Set(change.size() == 1 ? "Status" : "Comment", change);
            row.Post();
        }
        other->SaveDataRows(siv, row);
        Answers answers;
        QVERIFY(Trigger(*editor, "btnSave"));
        Settle();
        const auto newest = FromRow<Dictation>(client.clinic.Load(rcDictation, DataRowID(2111)));
        QTEST(QString("%1%2 %3").arg(newest.status).arg(newest.version).arg(newest.duration), "stored");
        const bool isApart = change != "T";
        QCOMPARE(answers.texts.size(), isApart);
        if (isApart)
            QCOMPARE(client.Newest("d.Status || d.Version || ' ' || d.Duration || ' ' || (LENGTH(s.Audio) / 32000)"), "F1 40 40");
        QCOMPARE(client.Newest("d.Instruction").contains("00:35 that has been transcribed"), change == "X");
    }

    void aViewLeadsOnToDictatingAndToTranscribing()
    {
        Dictating client;
        std::optional<Answers> answers(std::in_place, std::initializer_list<TModalResult>{mrOk});
        QVERIFY(Trigger(*client.Show<TfrmDictateView>(QString(karl) + "miDictate;mcView;vsView:2112:"), "btnAssignToMySelf"));
        Settle();
        auto *const editor = client.Front<TfrmDictateEdit>();
        QVERIFY(editor);
        QCOMPARE(editor->windowTitle(), "Work with this dictation");
        QCOMPARE(Tone::instance->Tape(), "20 to record");
        editor->CloseFrame();
        Settle();
        answers.reset();

        auto *const view = client.Show<TfrmDictateView>("miDictate;mcView;vsView:2111:");
        AnswerDialog([](QWidget &dialog) { QTest::keyClick(&dialog, Qt::Key_Return); });
        QVERIFY(Trigger(*view, "btnAssignToMySelf"));
        Settle();
        QCOMPARE(client.Front<TfrmDictateView>()->windowTitle(), "Work with dictation - Transcription");
        QCOMPARE(Tone::instance->Tape(), "35 to play");
    }

    void myWorkSignsAndDeletesForAnyPatient()
    {
        Dictating client;
        auto *const list = client.Show<TfrmDictateOverView>(overview);
        Answers answers{mrOk};
        Select(*list, "00:35");
        QVERIFY(Trigger(*list, "btnSign"));
        Settle();
        QCOMPARE(client.clinic.Value("SELECT FirstSignedVersion FROM DataRow WHERE DataRowID = 2111").toInt(), 1);
        Select(*list, "00:06");
        QVERIFY(Trigger(*list, "btnDelete"));
        Settle();
        QCOMPARE(list->TreeList->FindRow(3, "00:06"), -1);
        QVERIFY(Tone::instance->Tape() != "6 to play");
    }

    void anotherDictationTakesTheEditorsPlace()
    {
        Dictating client;
        auto *const editor = client.Show<TfrmDictateEdit>(QString(karl) + "miDictate;mcEdit;vsEdit:2111:");
        Tone::instance->Speak(2);
        Answers answers{mrAbort, mrYes};
        QCOMPARE(client.Show<TfrmDictateEdit>(dictate), editor);
        QCOMPARE(Tone::instance->Tape(), "37 to record");
        client.Open(dictate);
        Settle();
        QCOMPARE(client.Front<TfrmDictateEdit>()->windowTitle(), "New dictation");
        QCOMPARE(answers.texts.size(), 2);
        QCOMPARE(client->GetActiveContainer()->GetFrames().count(editor), 0);
        QCOMPARE(Tone::instance->Tape(), "0 to record");
        QCOMPARE(client.clinic.Load(rcDictation, DataRowID(2111)).Int("Duration"), 37);
    }

    void theRecorderHasTheSoundOfThePatientInFront()
    {
        Dictating client;
        Select(*client.Show<TfrmDictateOverView>(QString(karl) + overview), "00:35");
        QCOMPARE(Tone::instance->Tape(), "35 to play");
        const auto tapeAfter = [&](const QString &command) { return client.Open(command), Settle(), Tone::instance->Tape(); };
        QCOMPARE(tapeAfter(maria), "hidden");
        QCOMPARE(tapeAfter("miDictate;mcView;vsView:2113:"), "6 to play");
        QCOMPARE(tapeAfter(karl), "35 to play");
        client->toolBars->LoadToolbars();
        client->settings->RefreshActionState(false);
        QCOMPARE(tapeAfter(karl), "35 to play");
        QCOMPARE(tapeAfter("Journal:10:515#"), "hidden");           // a casebook without dictations
        QVERIFY(!TzvDictationClient::Instance().GetCurrentTape());
        QCOMPARE(tapeAfter(karl), "35 to play");
        QVERIFY(client->containers->CloseContainer(client->GetActiveIndex()));
        QCOMPARE(tapeAfter(maria), "6 to play");
    }

    void theSecretaryTranscribes()
    {
        Dictating client("siv");
        auto *const list = client.Show<TfrmDictateOverView>(overview);
        QCOMPARE(Select(*list, "00:04"), "");
        Select(*list, "00:20");
        client.clinic.Run("UPDATE DataRow SET Private = 1 WHERE DataRowID = 2111");
        Answers answers{mrCancel, mrYes};
        QVERIFY(Trigger(*list, "btnUse"));
        Settle();
        QVERIFY(answers.texts.value(0).contains("Karin Ek has started the dictation."));
        QCOMPARE(client.Patient(), 0);

        client.Open(QString(karl) + "miDictate;mcView;vsView:2111:");      // a plain view does not take the work
        client->SwitchToContainer(0);
        Settle();
        Select(*list, "00:35");
        AnswerDialog([](QWidget &dialog) { QTest::keyClick(&dialog, Qt::Key_Return); });
        QVERIFY(Trigger(*list, "btnUse"));
        Settle();
        auto *const view = client.Front<TfrmDictateView>();
        QCOMPARE(view->GetParty()->workFor.name, "Anna Berg");
        QVERIFY(answers.texts.size() == 2 && answers.texts[1].startsWith("This dictation is private"));
        QVERIFY(view->GetParty()->isPrivate && client->form.imgPrivate->isVisible());
        QVERIFY(view->findChild<TRichView *>()->toPlainText().contains("Transcription started"));
        QCOMPARE(Tone::instance->Tape(), "35 to play");
        const QString command = OpenFrameText(miDictate, mcView, vsView, DataRowID(2111), "UpdateStatus|2:InMyWorkFlow|-1");
        const QPointer<TZVFramesetContainer> caseBook = client->GetActiveContainer();
        caseBook->GetParty()->SetDateChosen(true);                          // for what she has transcribed
        QVERIFY(Trigger(*view, "btnEndTranscription"));
        Settle();
        QCOMPARE(caseBook->GetParty()->workFor.name, "Siv Norén");         // her own note of a telephone call became the doctor's, of the dictation's day
        QVERIFY(caseBook->GetParty()->GetDate().Day() == Today() && !caseBook->GetParty()->GetDateChosen());
        client.Open(command);           // as saved work brings it back
        client->SwitchToContainer(0);
        Settle();
        QCOMPARE(list->TreeList->FindRow(3, "00:35"), -1);
        const std::unique_ptr<TfrmPreViewRich> preview(PreviewOf(list->GetDataModule(), DataRowID(2111)));
        QVERIFY(preview->RichView1->toPlainText().contains("00:00:35"));
    }

    void savedWorkTakesOnlyWhatIsStillHers_data()
    {
        QTest::addColumn<QString>("status");
        QTest::addColumn<QString>("title");
        QTest::newRow("hers") << "T" << "Work with dictation - Transcription";
        QTest::newRow("given back with a question") << "D" << "View dictate";
        QTest::newRow("completed anew") << "F" << "View dictate";
        QTest::newRow("transcribed since") << "X" << "View dictate";
    }
    void savedWorkTakesOnlyWhatIsStillHers()
    {
        QFETCH(QString, status);
        Dictating client("siv");
        const QString command = OpenFrameText(miDictate, mcView, vsView, DataRowID(2111), "UpdateStatus|2:InMyWorkFlow|-1:Version|1");
        client.Show<TfrmDictateView>(karl + command)->CloseFrame();
        Settle();
        QCOMPARE(client.clinic.Load(rcDictation, DataRowID(2111)).Text("Status"), "T");
        Recordset row = client.clinic.Load(rcDictation, DataRowID(2111));
        row.Set("Status", status);
        row.Post();
        CreateDataRowFacade(IDictate::classID, "localhost")->SaveDataRows(client->frameData->ticket, row);
        auto *const view = client.Show<TfrmDictateView>(karl + command);
        QTEST(view->windowTitle(), "title");
        QCOMPARE(client.clinic.Load(rcDictation, DataRowID(2111)).Text("Status"), status);
    }

    void whatTheDoctorAddsIsNotTakenForTranscribed()
    {
        Dictating client("siv");
        auto *const list = client.Show<TfrmDictateOverView>(overview);
        Select(*list, "00:35");
        AnswerDialog([](QWidget &dialog) { QTest::keyClick(&dialog, Qt::Key_Return); });
        QVERIFY(Trigger(*list, "btnUse"));
        Settle();
        auto *const view = client.Front<TfrmDictateView>();
        const Ticket anna = client.clinic.Login("anna");
        const auto dictations = CoDictate::CreateRemote("localhost");
        Recordset row = CreateDataRowFacade(IDictate::classID, "localhost")->GetDataRow(anna, DataRowID(2111)), sound = dictations->NewAudio(anna);
        row.Set("Status", "F");
        row.Post();
        sound.Append();
        sound.Set("Audio", QVariant(QByteArray(40 * bytesASecond, '~')));
        sound.Post();
        dictations->SaveDictation(anna, row, sound);
        emit client->session->tmrNotify.timeout({});        // it asks for colleagues' changes
        Settle();
        QCOMPARE(Tone::instance->Tape(), "35 to play");
        Answers answers;
        QVERIFY(Trigger(*view, "btnEndTranscription"));
        Settle();
        QVERIFY2(answers.texts.value(0).startsWith("Somebody else has changed this"), qPrintable(answers.texts.join('|')));
        QCOMPARE(client.clinic.Load(rcDictation, DataRowID(2111)).Text("Status"), "F");
        // Opened again, it is the longer one that she hears and completes.
        client->SwitchToContainer(0);
        client.Open(overview);
        Select(*list, "00:40");
        QVERIFY(Trigger(*list, "btnUse"));
        Settle();
        QCOMPARE(client.Front<TfrmDictateView>(), view);
        QCOMPARE(Tone::instance->Tape(), "40 to play");
        QCOMPARE(client.clinic.Load(rcDictation, DataRowID(2111)).Text("Status"), "T");
        // It was another patient's.
        row = CreateDataRowFacade(IDictate::classID, "localhost")->GetDataRow(anna, DataRowID(2111));
        row.Delete();
        CreateDataRowFacade(IDictate::classID, "localhost")->SaveDataRows(anna, row);
        emit client->session->tmrNotify.timeout({});
        Settle();
        QVERIFY(view->findChild<TfrmDataRowPreViewRich *>()->RichView1->toPlainText().contains("Deleted"));
    }

    void twoWhoTakeOneAtTheSameMomentHearOfEachOther()
    {
        Dictating client("siv");
        auto *const list = client.Show<TfrmDictateOverView>(overview);
        Select(*list, "00:35");
        AnswerDialog([&](QWidget &dialog) {
            const auto other = CreateDataRowFacade(IDictate::classID, "localhost");
            const Ticket karin = client.clinic.Login("karin");
            Recordset row = other->GetDataRow(karin, DataRowID(2111));
            row.Set("Status", "T");
            row.Post();
            other->SaveDataRows(karin, row);
            QTest::keyClick(&dialog, Qt::Key_Return);
        });
        Answers answers{mrCancel};
        QVERIFY(Trigger(*list, "btnUse"));
        Settle();
        QCOMPARE(answers.texts.size(), 1);
        QVERIFY2(answers.texts[0].contains("Karin Ek has already started to transcribe"), qPrintable(answers.texts[0]));
        QVERIFY(!qobject_cast<TfrmDictateView *>(client->GetActiveContainer()->GetActiveFrame()));
        QCOMPARE(client.clinic.Load(rcDictation, DataRowID(2111)).Int("Version"), 2);
    }

    void karinIsNotAskedAboutHerOwnUnderHerFormerName()
    {
        Dictating client("karin");
        client.clinic.Run("UPDATE DataRowVersion SET CreatedBy = 100014 WHERE DataRowID = 2112");
        auto *const list = client.Show<TfrmDictateOverView>(QString(karl) + overview);
        Select(*list, "00:20");
        Answers answers;
        QVERIFY(Trigger(*list, "btnUse") && client.Front<TfrmDictateEdit>());
        QCOMPARE(answers.texts, QStringList());
    }

    void withoutASystemLengthAndTemplateStay()
    {
        Dictating client("anna", TzvDictationClient::NoServerName());
        TzvDictationClient::installed = []() -> DictationServers { throw std::logic_error("Nobody asked for one"); };
        client.clinic.Run("DELETE FROM JournalTypeDictationTemplate WHERE TemplateID = 1");
        auto *const editor = client.Show<TfrmDictateEdit>(QString(karl) + "miDictate;mcEdit;vsEdit:2111:");
        QVERIFY(Type(*editor, "Memo1", " Ny ") && editor->Save());
        const auto stored = FromRow<Dictation>(client.clinic.Load(rcDictation, DataRowID(2111)));
        QCOMPARE(QString("%1 %2 %3 %4 %5").arg(stored.comment,
                                               stored.name).arg(stored.templateID).arg(stored.duration).arg(stored.recordingID),
                                               "Ny Besök 1 35 1");
        auto *const silent = client.Show<TfrmDictateEdit>(dictate);
        Answers answers{mrNo, mrYes};
        QVERIFY(Type(*silent, "ComboBox1", "Telefonkontakt") && Trigger(*silent, "btnSign"));
        QCOMPARE(answers.texts.size(), 1);
        QCOMPARE(client.Front<TfrmDictateEdit>(), silent);
        QVERIFY(silent->Save());
        QCOMPARE(answers.texts.size(), 2);
        client.Open(maria);
        QCOMPARE(client.Patient(), 515);
    }

    void theRecorderReadsWhatItIsGiven_data()
    {
        QFile sample(QCoreApplication::applicationDirPath() + "/dictation-4.wav");
        QVERIFY(sample.open(QIODevice::ReadOnly));
        const QByteArray wave = sample.readAll();
        QTest::addColumn<QByteArray>("sound");
        QTest::addColumn<QString>("shown");
        QTest::newRow("whole") << wave << "00:00 / 00:04";
        QTest::newRow("empty") << QByteArray() << "00:00 / 00:00";
        QTest::newRow("cut short") << wave.left(2 * bytesASecond) << "00:00 / 00:02";
        QTest::newRow("no channels") << QByteArray(wave).replace(22, 2, QByteArray(2, 0)) << "Unknown sound format";
        QTest::newRow("a chunk without end") << QByteArray(wave).replace(16, 4, QByteArray(4, '\xff')) << "Unknown sound format";
    }
    void theRecorderReadsWhatItIsGiven()
    {
        QFETCH(QByteArray, sound);
        TzvDictationClient::installed = EnumDictationServers;
        Dictating client("anna", "Recorder");
        client.clinic.Run("UPDATE Recording SET Audio = ?", {sound});
        client.Show<TfrmDictateView>(QString(karl) + "miDictate;mcView;vsView:2111:");
        QTEST(client.window.findChild<QLabel *>("lblTime")->text(), "shown");
        QVERIFY(!Trigger(client.window, "btnRecord"));
    }

    void printouts()
    {
        Dictating client;
        TestPrinter printer;
        for (const auto &[command, words] : {std::pair<QString, QString>(overview, "19510630-T055 Persson, Karl Allmän Besök High 00:35"),
                                             {QString(karl) + overview, "Telefonkontakt Normal 00:20 Dictation started"},
                                             {"miDictate;mcView;vsView:2111:", "Skrivs före helgen"}}) {
            TZVFrame *const frame = client.Show<TZVFrame>(command);
            TestPrinter::Confirm();
            frame->Print();
            QVERIFY2(printer.words.contains(words), qPrintable(printer.words));
        }
    }
};

TEST_CLASS(TestDictations)
#include "dictations.moc"
