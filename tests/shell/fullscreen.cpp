#include "core/base/clinicclock.h"
#include "shell/window/actions.h"
#include "shell/window/fullscreen.h"
#include "tests/shell/note.h"
#include "tests/support/run/answers.h"
#include "tests/support/run/run.h"

namespace {
struct TickingModule : NoteModule {
    static constexpr ModuleInfo module{miToDo, mfCaseBook | mfMyWork};
    explicit TickingModule(QObject *container) : NoteModule(container, module) {}
    void TimerTick() override
    {
        ticked << GetParty()->GetPatient().patientID.value;
        if (GetParty()->GetPatient().patientID == fails)
            throw FacadeError(error, "Not now");
    }
    static inline QList<int> ticked;
    static inline PatientID fails{-1};
    static inline int error = 0;
};
}

class TestFullscreen : public QObject {
    Q_OBJECT

private slots:
    void initTestCase()
    {
        RegisterModuleDataClass<NoteModule>();
        RegisterModuleDataClass<TickingModule>();
    }

    void onlyThePagesAreLeft()
    {
        MainWindow client;
        client.Open("Journal:7:4711#miDiagnose;mcNew;vsNew:-1:");
        QTRY_COMPARE(client->GetActiveContainer()->PageCount(), 1);
        client.Open("Journal:7:4711#miDiagnose;mcOverView;-1:");
        QTRY_COMPARE(client->GetActiveContainer()->PageCount(), 2);
        const MainForm &form = client->form;
        const QList<QWidget *> others{form.ControlBar_Top, form.TabPanel, form.pnlContainerInfo, client->statusBar()};
        const auto shown = [&] { return std::ranges::count_if(others, &QWidget::isVisible); };
        const int width = form.SlidNavigator->width();

        QVERIFY(Trigger(client.window, "act03TogleFullScreen"));
        QCOMPARE(shown(), 0);
        QCOMPARE(form.SlidNavigator->GetPanelState(), spSlide);
        auto *const floating = client.window.findChild<TfrmCloseFullScreen *>();
        QVERIFY(floating->isVisible());
        QCOMPARE(floating->findChild<QLabel *>("lblName")->text(), "Holm, Per");        // nothing else says it now

        auto *const menu = floating->findChild<QMenu *>();
        const auto entries = [&] {
            emit menu->aboutToShow();
            QStringList texts;
            for (const QAction *const entry : menu->actions())
                if (!entry->isSeparator())
                    texts << (entry->isChecked() ? "*" : "") + entry->text();
            return texts;
        };
        QCOMPARE(entries().mid(0, 2), QStringList({"My work", "*Casebook"}));
        QCOMPARE(entries().size(), 4);
        menu->actions().at(3)->trigger();
        QCOMPARE(client->GetActiveContainer()->GetTabControl()->currentIndex(), 0);
        QVERIFY(Trigger(*floating, "muMyWork"));
        QCOMPARE(client->GetActiveIndex(), 0);
        QCOMPARE(floating->findChild<QLabel *>("lblName")->text(), "Anna Berg");
        QCOMPARE(entries(), QStringList({"*My work", "Casebook"}));
        QCOMPARE(shown(), 0);

        // Whatever was done with the navigator meanwhile.
        QVERIFY(Trigger(client.window, "act03NavigatorOnOff"));
        QVERIFY(Trigger(client.window, "act03NavigatorOnOff"));
        QVERIFY(Trigger(*floating, "Button1"));
        QCOMPARE(shown(), 4);
        QVERIFY(!floating->isVisible());
        QCOMPARE(form.SlidNavigator->GetPanelState(), spFixed);
        QTRY_COMPARE(form.SlidNavigator->width(), width);

        QVERIFY(Trigger(client.window, "act03TogleFullScreen"));
        QVERIFY(Trigger(client.window, "act01HideWorkSpace"));
        QVERIFY(!floating->isVisible());
    }

    void everyModuleHasItsTurn()
    {
        MainWindow client;
        client.Open("Journal:7:4711#");
        client.Open("Journal:7:516#");
        const auto tick = [&] {
            TickingModule::ticked.clear();
            client->session->tmrNotify.start(1);
            return QTest::qWaitFor([&] { return !TickingModule::ticked.isEmpty(); });
        };
        Answers answers;
        TickingModule::fails = PatientID(4711);
        TickingModule::error = 80;
        QVERIFY(tick());
        QCOMPARE(TickingModule::ticked.mid(0, 3), QList<int>({0, 4711, 516}));
        QCOMPARE(answers.texts, QStringList());             // it would come back every minute
        const DateTime opened = Now();
        SetNow(opened.AddDays(1));
        client.clinic.Run("UPDATE Session SET LastUse = ?", {UtcNow()});           // somebody has worked on over midnight
        QVERIFY(tick());
        QTRY_VERIFY(client->form.lblContainerText->text().endsWith("[2024-06-15]"));
        SetNow(opened);

        bool asked = false;
        AnswerDialog([&](QWidget &dialog) {
            client->session->tmrNotify.setInterval(60000);
            asked = true;
            Type(dialog, "edtUser", "anna");
            Type(dialog, "edtPassword", "prova");
            Trigger(dialog, "btnOK");
        });
        TickingModule::error = 13;
        QVERIFY(tick());
        QCOMPARE(TickingModule::ticked, QList<int>({0, 4711}));
        QTRY_VERIFY(asked && client->isVisible());
        TickingModule::fails = PatientID(-1);
    }

    void notifications()
    {
        MainWindow client;
        const auto window = [&] { return client.window.findChild<QWidget *>("frmNotification"); };
        client->frameData->ShowNotification("Svar från lab", "Journal:7:4711#");
        QVERIFY(window() && window()->isVisible());
        QVERIFY(Trigger(*window(), "btnOpen"));
        QTRY_COMPARE(client->windowTitle(), "ZRK:Anna Berg  Holm, Per");
        QTRY_VERIFY(!window());
        client->frameData->ShowNotification("Nytt meddelande");
        QVERIFY(!Trigger(*window(), "btnOpen"));
        client->session->tmrNotify.start(1);
        QTRY_VERIFY(!window());
    }
};

TEST_CLASS(TestFullscreen)
#include "fullscreen.moc"
