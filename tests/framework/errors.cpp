#include "framework/errors.h"
#include "core/base/datetime.h"
#include "core/base/files.h"
#include "core/base/guarded.h"
#include "core/base/messages.h"
#include "core/facade/errors.h"
#include "core/session/framedata.h"
#include "tests/core/session/fakeserver.h"
#include "tests/support/run/answers.h"
#include "tests/support/run/run.h"

namespace {
struct ReportServer : FakeSessionFacade {
    QStringList reports;
    int failAt = -1;

    void SaveErrorReport(const Ticket &, const QString &text) override
    {
        if (reports.size() == failAt)
            throw FacadeError(2, "Not connected");
        reports << text;
    }
};

QByteArray Content(const QString &name)
{
    QFile file(name);
    return file.open(QIODevice::ReadOnly) ? file.readAll() : QByteArray();
}

class FailingPainter : public QWidget {
    void paintEvent(QPaintEvent *) override { guarded(this, [] { throw std::runtime_error("painting"); }); }
};
}

class TestErrors : public QObject {
    Q_OBJECT

    std::unique_ptr<TZVFrameData> session_;
    const QString log_ = GetUserDataFolder() + "Log/ERR_localhost.log";

    static void Throw(auto error)
    {
        guarded(nullptr, [&] { throw error; });
    }

private slots:
    void init()
    {
        session_ = std::make_unique<TZVFrameData>();
        session_->host = "localhost";
        session_->ticket = Ticket("secret");
        session_->user.name = "Berg, Anna";
        session_->user.userDataID = UserDataID(100012);
        QFile::remove(log_);
        InstallErrorHandler();
    }
    void cleanup()
    {
        session_.reset();
        SetErrorHandler({});
    }

    void refusalsAreTold_data()
    {
        QTest::addColumn<int>("number");
        QTest::addColumn<bool>("report");
        for (const int number : {7, 8, 10, 11, 15, 16, 17, 49, 121, 132, 133, 197})
            QTest::addRow("%d", number) << number << false;
        QTest::newRow("80") << 80 << true;
        QTest::newRow("a text that has no number") << 0 << true;
    }
    void refusalsAreTold()
    {
        QFETCH(int, number);
        Answers answers;
        Throw(ServerError(ErrorNumber(number)));
        const bool isOvertaken = number == 10 || number == 132 || number == 133;
        const QString text = isOvertaken ? "Somebody else has changed this since" : number == 8 ? "You may not sign this for who is responsible."
                             : number == 15 ? "You dont have read access" : ServerErrorText(number);
        QCOMPARE(answers.texts.size(), 1);
        QVERIFY2(answers.texts[0].startsWith(text) && answers.texts[0].endsWith(number ? " ErrCode=" + QString::number(number) : text), qPrintable(answers.texts[0]));
        QTEST(QFileInfo::exists(log_), "report");
    }

    void oneLoginHoweverManyCallsFail()
    {
        Answers answers;
        int logins = 0;
        const auto connection = connect(AppMessages::Instance(), &AppMessages::Received, this,
                                        [&](const AppMessage &m) { logins += m.number == amSessionEnded; });
        Throw(FacadeError(13, "a"));
        Throw(FacadeError(12, "b"));
        Throw(FacadeError(13, "c"));
        QVERIFY(session_->ticket.IsEmpty());
        QTRY_COMPARE(logins, 1);
        QTest::qWait(20);
        QCOMPARE(logins, 1);
        QVERIFY(answers.texts.isEmpty());
        disconnect(connection);
    }

    void logHoldsNothingOfThePatient()
    {
        Answers answers;
        Throw(Error("Anna Berg 19121212-1212 is deceased"));
        Throw(std::runtime_error("19121212-1212"));
        QCOMPARE(answers.texts.size(), 2);
        QCOMPARE(answers.texts.first(), "Anna Berg 19121212-1212 is deceased");
        QVERIFY(!answers.texts.last().contains("1212"));
        const QByteArray log = Content(log_);
        QVERIFY(log.contains("-Customer info-") && log.contains("UserDataID=100012") && log.contains("Error=std::runtime_error"));
        for (const char *secret : {"secret", "Berg", "1212-1212"})
            QVERIFY2(!log.contains(secret), secret);
        QCOMPARE(QFile::permissions(log_) & (QFile::ReadGroup | QFile::ReadOther), QFile::Permissions());
    }

    void messageIsNotRepeatedBehindItself()
    {
        int boxes = 0;
        const Answerer before = SetAnswerer([&](const Question &) {
            ++boxes;
            Throw(FacadeError(15, "No"));
            return mrOk;
        });
        Throw(FacadeError(15, "No"));
        QCOMPARE(boxes, 1);
        Throw(FacadeError(15, "No"));
        QCOMPARE(boxes, 2);
        SetAnswerer(before);
    }

    void failedPaintingIsToldOnce()
    {
        Answers answers;
        FailingPainter widget;
        widget.show();
        QTRY_COMPARE(answers.texts.size(), 1);
        widget.repaint();
        QTest::qWait(20);
        QCOMPARE(answers.texts.size(), 1);
    }

    void reportsWaitForTheServer()
    {
        const auto server = std::make_shared<ReportServer>();
        CoSessionFacade::Provide([&](const QString &) { return server; });
        TZVError::WriteLog("first\nline");
        TZVError::WriteLog("second");
        server->failAt = 1;
        SendStoredErrorReports();
        QVERIFY(QFileInfo::exists(log_));
        server->failAt = -1;
        server->reports.clear();
        SendStoredErrorReports();
        QCOMPARE(server->reports.size(), 2);
        QVERIFY(server->reports.first().endsWith("\nfirst\nline"));
        QVERIFY(!QFileInfo::exists(log_));
        SendStoredErrorReports();
        QCOMPARE(server->reports.size(), 2);
        CoSessionFacade::Provide({});
    }

    void numbers()
    {
        int number = 0;
        QVERIFY(TZVError::IsServerErrorCode(0x80040200u + 15, number) && number == 15);
        QVERIFY(!TZVError::IsServerErrorCode(0x80040200u + 80, number) && number == 80);
        QVERIFY(TZVError::IsServerErrorCode(0x80040E38u, number));
    }

    void picturesOfTheLibrary()
    {
        QCOMPARE(LoadBitmapFromLibrary("Zrkresource.dll", "ZRKTool2").size(), QSize(454, 308));
        QVERIFY(!LoadBitmapFromLibrary("Zrkresource.dll", "ZRKHideScreen").isNull());
        QVERIFY(LoadBitmapFromLibrary("Zrkresource.dll", "None").isNull());
        QVERIFY(LoadBitmapFromLibrary("/nowhere/Zrkresource.dll", "ZRKTool2").isNull());
    }

    void debugLogOnlyWhileSwitchedOn()
    {
        const QString name = GetCommonDataFolder() + "ZRKForms.txt";
        WriteDebugLog("ZRKForms.txt", "off", true);
        QVERIFY(!QFileInfo::exists(name));
        session_->logCommands = true;
        WriteDebugLog("ZRKForms.txt", "Journal:5:CoNr19121212-1212#miPlanner;mcNew;vsNew:-1:ExcXMLStr|<a¤20b>:EditType|x", true);
        WriteDebugLog("ZRKForms.txt", "second", true);
        const QByteArray log = Content(name);
        QVERIFY(log.startsWith("\xEF\xBB\xBF") && log.count("\xEF\xBB\xBF") == 1);
        QVERIFY(log.contains("\tJournal:5:CoNr...#miPlanner;mcNew;vsNew:-1:ExcXMLStr|...:EditType|x\n"));
        QVERIFY(log.endsWith("\tsecond\n"));
        QCOMPARE(QFile::permissions(name) & (QFile::ReadGroup | QFile::ReadOther), QFile::Permissions());
    }
};

TEST_CLASS(TestErrors)
#include "errors.moc"
