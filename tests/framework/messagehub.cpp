#include "controls/secondclick.h"
#include "core/base/guarded.h"
#include "core/session/party.h"
#include "framework/messagehub.h"
#include "tests/support/run/run.h"
#include "tests/support/run/typist.h"

namespace {
// Two casebooks of one patient, and one of another.
TZVParty &Party(int number)
{
    static TZVParty parties[3];
    return parties[number];
}

// Writes down what it hears.
class Listener : public ModuleListener {
public:
    Listener(TModuleID module, int party, bool active = true) : active(active), party_(Party(party)) { Events().SetModuleID(module); }

    bool active;
    QStringList heard;
    std::function<void()> react;

    bool IsActive() const override { return active; }
    void DataRowUpdated(TModuleID, DataRowID id) override { Hear("updated", id.value); }
    void DataRowSigned(TModuleID, DataRowID id) override { Hear("signed", id.value); }
    void DataRowDeleted(TModuleID, DataRowID id) override { Hear("deleted", id.value); }
    void DataRowNew(TModuleID sender) override { Hear("new", sender); }
    void PrivateUpdate(int value) override { Hear("private", value); }
    void PrivateUpdateAllParties(int value) override { Hear("private all", value); }
    void UpdateAllDataRows() override { Hear("all", 0); }

    QStringList Take()
    {
        QCoreApplication::processEvents();
        return std::exchange(heard, {});
    }

protected:
    TZVParty *OwnParty() const override { return &party_; }

private:
    void Hear(const char *what, int value)
    {
        heard << QString("%1 %2").arg(what).arg(value);
        if (react)
            react();
    }
    TZVParty &party_;
};
}

class TestMessageHub : public QObject {
    Q_OBJECT

private slots:
    void filter_data()
    {
        QTest::addColumn<int>("sender");
        QTest::addColumn<int>("party");
        QTest::addColumn<int>("flags");
        QTest::addColumn<QStringList>("heard");
        const QStringList all{"new 0", "updated 5", "signed 5", "deleted 5"}, none;
        QTest::newRow("own module, own party") << int(miWarning) << 1 << 0 << all;
        QTest::newRow("own module, other party") << int(miWarning) << 2 << 0 << none;
        QTest::newRow("own module, any party") << int(miWarning) << 2 << int(hfAnyParty) << all;
        QTest::newRow("own module, although only others are named") << int(miWarning) << 1 << int(hfNotCaseBookModules) << all;
        QTest::newRow("other module") << int(miLab) << 1 << 0 << none;
        QTest::newRow("other module, 380 of other party") << int(miLab) << 2 << 380 << all;
        QTest::newRow("office module, 380") << int(miPlanner) << 1 << 380 << none;
        QTest::newRow("other module, 248") << int(miLab) << 1 << 248 << none;
        QTest::newRow("office module, 248") << int(miPlanner) << 1 << 248 << QStringList{"new 0", "updated 5", "deleted 5"};
    }
    void filter()
    {
        QFETCH(int, sender);
        QFETCH(int, party);
        QFETCH(int, flags);
        QFETCH(QStringList, heard);
        Listener listener(miWarning, 1), poster(TModuleID(sender), party);
        listener.SetMessageFlags(flags);
        poster.PostDataRowNew();
        poster.PostDataRowUpdated(DataRowID(5));
        poster.PostDataRowSigned(DataRowID(5));
        poster.PostDataRowDeleted(DataRowID(5));
        heard.replaceInStrings("new 0", QString("new %1").arg(sender));
        QCOMPARE(listener.Take(), heard);
        QCOMPARE(poster.Take(), QStringList());     // its own posts
    }

    void whoWritesDoesNotAnswerTheDialogThatAMessageBrings()
    {
        const SecondClickGuard guard;
        Listener listener(miWarning, 1), poster(miWarning, 1);
        Typist typist;
        listener.react = [&] {
            QDialog dialog;
            QLineEdit field(&dialog);
            QTimer::singleShot(0, &dialog, [&] {
                QVERIFY(QTest::qWaitForWindowActive(&dialog));
                typist.Pause(0);
                QTest::keyClick(dialog.windowHandle(), Qt::Key_A);
                dialog.reject();
            });
            dialog.exec();
            listener.heard << field.text();
        };
        QStringList heard;
        do {
            poster.PostDataRowNew();
            heard = listener.Take();
        } while (typist.WasLate());
        QCOMPARE(heard, QStringList({"new 3", ""}));
    }

    void aHiddenListenerHearsLaterAndOnce()
    {
        Listener hidden(miWarning, 1, false), poster(miWarning, 1);
        poster.Events().Post(amDataRowsChanged);
        for (int i = 0; i < 3; ++i)
            poster.PostDataRowUpdated(DataRowID(7));
        poster.PostDataRowNew();
        QCOMPARE(hidden.Take(), QStringList());
        hidden.active = true;
        hidden.ProcessQueuedMessages();
        QCOMPARE(hidden.Take(), QStringList({"updated 7", "new 3", "all 0"}));

        // Whoever has read everything anew drops the rest; what waits comes before what is posted now.
        hidden.active = false;
        poster.PostDataRowUpdated(DataRowID(1));
        poster.PostDataRowUpdated(DataRowID(2));
        QCOMPARE(hidden.Take(), QStringList());
        hidden.active = true;
        hidden.react = [&] { hidden.FlushMessageQueue(); };
        poster.PostDataRowUpdated(DataRowID(3));
        QCOMPARE(hidden.Take(), QStringList({"updated 1", "updated 3"}));
    }

    void privateMessagesStayInTheModule()
    {
        Listener same(miWarning, 1), otherParty(miWarning, 2), otherModule(miLab, 1), poster(miWarning, 1);
        otherModule.SetMessageFlags(0x1FFC & ~hfWhileInactive);
        poster.PostPrivateUpdate(8);
        poster.PostPrivateUpdateAllParties(9);
        PostAppMessage({.number = amPrivateUpdate, .sender = miWarning, .value = 10});      // as a settings page does
        QCOMPARE(same.Take(), QStringList({"private 8", "private all 9", "private 10"}));
        QCOMPARE(otherParty.Take(), QStringList({"private all 9", "private 10"}));
        QCOMPARE(otherModule.Take(), QStringList());
    }

    void anExceptionKeepsNothingFromOthers()
    {
        int errors = 0;
        SetErrorHandler([&](QObject *, std::exception_ptr) { ++errors; });
        Listener failing(miWarning, 1), other(miWarning, 1), poster(miWarning, 1);
        failing.react = [] { throw std::runtime_error("broken"); };
        poster.PostDataRowUpdated(DataRowID(1));
        poster.PostDataRowUpdated(DataRowID(2));
        QCOMPARE(other.Take(), QStringList({"updated 1", "updated 2"}));
        QCOMPARE(failing.Take(), QStringList({"updated 1", "updated 2"}));
        SetErrorHandler({});
        QCOMPARE(errors, 2);
    }

    void aListenerMayGoWhileItHears()
    {
        auto going = std::make_unique<Listener>(miWarning, 1, false);
        Listener poster(miWarning, 1);
        poster.PostDataRowUpdated(DataRowID(1));
        poster.PostDataRowUpdated(DataRowID(2));
        going->Take();
        going->active = true;
        going->react = [&] { going.reset(); };
        going->ProcessQueuedMessages();
        QVERIFY(!going);
    }

    void payloadsReachTheirReadersAndGo()
    {
        const size_t before = MsgList().Nodes().size();
        const auto shellHasRead = [] { MsgList().Release(MsgList().Nodes().back().number); };     // the main window is one more reader
        QStringList texts;
        Listener reader(miContact, 1), other(miContact, 2), poster(miDiagnose, 1);
        auto goes = std::make_unique<Listener>(miContact, 1, false);
        reader.SetMessageFlags(hfOthersNew);
        for (Listener *listener : {&reader, &other, goes.get()})
            listener->Events().SetOnNewWithData([&, listener](TModuleID sender, const QString &text) {
                texts << QString("%1 %2 %3").arg(listener == &reader).arg(sender).arg(text);
            });
        poster.Events().PostNewWithData("<Diagnose/>");
        shellHasRead();
        // Lists hear of the row although it was announced with its data only.
        QCOMPARE(reader.Take(), QStringList("new 2"));
        QCOMPARE(texts, QStringList("1 2 <Diagnose/>"));
        QCOMPARE(MsgList().Nodes().size(), before + 1);
        goes.reset();
        QCOMPARE(MsgList().Nodes().size(), before);

        poster.Events().PostString("nobody listens");
        shellHasRead();
        QCOMPARE(MsgList().Nodes().size(), before);

        reader.Events().SetOnReceiveObject([](TModuleID, QObject *object) { object->setObjectName("answer"); });
        const auto question = std::make_shared<QObject>();
        poster.Events().PostObject(question, false);
        QCOMPARE(question->objectName(), "answer");
    }

    void manyListeners()
    {
        std::vector<std::unique_ptr<Listener>> listeners;
        for (int i = 0; i < 200; ++i)
            listeners.push_back(std::make_unique<Listener>(miWarning, 1));
        Listener poster(miWarning, 1);
        QElapsedTimer timer;
        timer.start();
        for (int i = 0; i < 100; ++i)
            poster.PostDataRowUpdated(DataRowID(i));
        QCoreApplication::processEvents();
        QCOMPARE(listeners.back()->Take().size(), 100);
        qInfo("one message to 200 listeners: %.3f ms", double(timer.nsecsElapsed()) / 1e8);
    }
};

TEST_CLASS(TestMessageHub)
#include "messagehub.moc"
