#include "frames/web/webview.h"
#include "controls/secondclick.h"
#include "tests/support/casebookpaper.h"
#include "tests/support/run/answers.h"
#include "tests/support/run/run.h"
#include "tests/support/window/window.h"
#include <QPrintPreviewWidget>
#include <QPrinter>
#include <QTcpServer>
#include <QTcpSocket>
#include <sys/resource.h>

namespace {
// Answers each path with a page that names it, and tells by a script that scripts run.
struct Site : QTcpServer {
    QStringList asked;

    Site()
    {
        listen(QHostAddress::LocalHost);
        connect(this, &QTcpServer::newConnection, this, [this] {
            QTcpSocket *const socket = nextPendingConnection();
            connect(socket, &QTcpSocket::readyRead, this, [=, this] {
                const QByteArray request = socket->readAll(), path = request.split(' ').value(1);
                asked << path;
                const QByteArray page = path == "/window" ? Link("target='_blank' href='/next'") + "<script>window.open('/unasked')</script>"
                                      : path == "/form" ? QByteArray("<input style='position: fixed; inset: 0'><script>onbeforeunload = () => 'Stay'</script>")
                                      : path == "/question" ? QByteArray("<script>setTimeout(() => document.title = confirm('Send?'), 500)</script>")
                                      : path == "/endless" ? "<a download='a.txt' href='/file'>File</a>"
                                                               "<script>setInterval(() => document.links[0].click(), 200)</script>"
                                      : path.startsWith("/download") ? Link("download='../answer.txt' href='/file" + path.mid(9) + '\'') : QByteArray();
                if (path == "/file-slow") {
                    socket->write("HTTP/1.0 200 OK\r\n\r\n" + QByteArray(10000, 'x'));
                    return QTimer::singleShot(3000, socket, &QTcpSocket::disconnectFromHost);
                }
                if (path == "/file-broken")
                    socket->write("HTTP/1.0 200 OK\r\nContent-Length: 1000\r\n\r\nHalf of it");
                else if (!page.isEmpty())
                    socket->write("HTTP/1.0 200 OK\r\nContent-Type: text/html\r\n\r\n" + page);
                else
                    socket->write("HTTP/1.0 200 OK\r\nContent-Type: text/html\r\nSet-Cookie: seen=1; Max-Age=999\r\n\r\n<title>Page " + path + "</title>" + path
                              + (request.contains("seen=1") ? " again" : "") + "<script>alert('Hello'); document.write(' scripted')</script>");
                socket->disconnectFromHost();
            });
        });
    }
    static QByteArray Link(const QByteArray &what) { return "<a style='position: fixed; inset: 0; display: block' " + what + ">Link</a>"; }
    QString Address(const char *path) const { return QString("http://127.0.0.1:%1%2").arg(serverPort()).arg(path); }
};

// The engine drops a click on a page that it has not painted yet.
bool ClickUntil(const WebView &view, const std::function<bool()> &done)
{
    for (int tries = 0; tries < 30; ++tries) {
        QTest::mouseClick(view.focusProxy()->focusProxy(), Qt::LeftButton, {}, {100, 100});      // that is the engine's own widget
        if (QTest::qWaitFor(done, 2000))
            return true;
    }
    return false;
}

// A page that is red, and then draws 27 forms, each of which draws the next one as often as is said.
QByteArray RedPdf(int times)
{
    const auto stream = [](const QByteArray &head, const QByteArray &drawn) {
        return "<<" + head + "/Length " + QByteArray::number(drawn.size()) + ">>stream\n" + drawn + "\nendstream";
    };
    QByteArrayList objects{"<</Type/Catalog/Pages 2 0 R>>", "<</Type/Pages/Kids[3 0 R]/Count 1>>",
                           "<</Type/Page/Parent 2 0 R/MediaBox[0 0 600 800]/Contents 4 0 R/Resources<</XObject<</F 5 0 R>>>>>>",
                           stream("", "1 0 0 rg 0 0 600 800 re f /F Do")};
    for (int form = 5; form < 32; ++form)
        objects << stream("/Type/XObject/Subtype/Form/BBox[0 0 600 800]/Resources<</XObject<</F " + QByteArray::number(form + 1) + " 0 R>>>>",
                          QByteArray("/F Do ").repeated(times));
    objects << stream("/Type/XObject/Subtype/Form/BBox[0 0 600 800]", "0 0 1 1 re f");
    QByteArray file = "%PDF-1.4\n", places;
    for (qsizetype i = 0; i < objects.size(); ++i) {
        places += QByteArray::number(file.size()).rightJustified(10, '0') + " 00000 n \n";
        file += QByteArray::number(i + 1) + " 0 obj\n" + objects[i] + "\nendobj\n";
    }
    const QByteArray count = QByteArray::number(objects.size() + 1), table = QByteArray::number(file.size());
    return file + "xref\n0 " + count + "\n0000000000 65535 f \n" + places + "trailer <</Size " + count + "/Root 1 0 R>>\nstartxref\n" + table + "\n%%EOF\n";
}

int ScrolledTo(const WebView &view)
{
    for (const QObject *const child : view.findChildren<QObject *>())
        if (child->inherits("QWebEnginePage"))
            return child->property("scrollPosition").toPoint().y();
    return -1;
}
}

class TestWebView : public QObject {
    Q_OBJECT

private slots:
    void withoutTheEngineItSaysSo()
    {
        qputenv("QTWEBENGINEPROCESS_PATH", "/nowhere");
        const auto restore = qScopeGuard([] { qunsetenv("QTWEBENGINEPROCESS_PATH"); });
        WebView view(WebView::Network);
        view.Navigate(QUrl("https://example.org/"));
        const auto *const button = view.findChild<QPushButton *>("btnBrowser");
        QVERIFY(button && !button->isHidden() && !view.IsBusy());
        QPrinter printer;
        QVERIFY_THROWS_EXCEPTION(std::runtime_error, view.PrintTo(printer, "Intyg"));
    }

    void aTextRunsAndFetchesNothing()
    {
        Site site;
        WebView view;
        view.show();
        view.ShowHtml("The text before");
        view.ShowHtml(QString("<meta charset='iso-8859-1'><link rel='stylesheet' href='%1'><meta http-equiv='refresh' content='0; url=%1'>Jānis på ön"
                              "<img src='%1'><iframe src='%1'></iframe><script>document.write('scripted')</script>").arg(site.Address("/spy")));
        QCOMPARE(view.GetText().trimmed(), "Jānis på ön");
        QTest::qWait(500);                              // the time that the refresh would need
        QCOMPARE(view.GetText().trimmed(), "Jānis på ön");
        QCOMPARE(site.asked, QStringList());
    }

    void aPdfThatIsNeverDrawnEndsWithItsView()
    {
        auto view = std::make_unique<WebView>();
        view->resize(600, 400);
        view->show();
        view->ShowPdf(RedPdf(1));
        QTRY_COMPARE_WITH_TIMEOUT(view->grab().toImage().pixelColor(300, 200), QColor(Qt::red), 30000);
        view->ShowPdf(RedPdf(2));
        QTRY_VERIFY_WITH_TIMEOUT(view->grab().toImage().pixelColor(300, 200) != QColor(Qt::red), 30000);
        QTest::qWait(1000);
        QElapsedTimer time;
        time.start();
        view.reset();
        QVERIFY2(time.elapsed() < 1000, qPrintable(QString::number(time.elapsed())));
    }

    // A small PDF file can ask for all that the computer has.
    void theEngineHasLimitedMemory()
    {
        WebView view;
        view.ShowHtml("Text");
        QCOMPARE(view.GetText().trimmed(), "Text");
        qint64 process = 0;
        for (const QObject *const part : view.findChildren<QObject *>())
            process = std::max(process, part->property("renderProcessPid").toLongLong());
        rlimit engine{}, own{};
        QVERIFY(process && !prlimit(pid_t(process), RLIMIT_DATA, nullptr, &engine) && !getrlimit(RLIMIT_DATA, &own));
        QVERIFY(engine.rlim_cur < own.rlim_cur);
    }

    void escFromWithinTheTextReachesTheFrameOnce()
    {
        struct Frame : QWidget {
            int escapes = 0;
            void keyPressEvent(QKeyEvent *event) override { escapes += event->key() == Qt::Key_Escape; }
        } frame;
        auto *const view = new WebView(WebView::Nothing, &frame);
        view->resize(400, 300);
        frame.show();
        view->ShowHtml("<p>Intyg</p>");
        QVERIFY(QTest::qWaitForWindowActive(&frame));
        view->setFocus();
        QTRY_VERIFY(view->isAncestorOf(QApplication::focusWidget()));
        for (int times : {1, 2}) {
            QTest::keyClick(frame.windowHandle(), Qt::Key_Escape);
            QCOMPARE(frame.escapes, times);
        }
    }

    void aTextThatChangesBehindAQuestionKeepsTheFocus()
    {
        QWidget frame;
        frame.setLayout(new QVBoxLayout);
        auto *const view = new WebView;
        frame.layout()->addWidget(view);
        frame.layout()->addWidget(new QPushButton("3 Patients"));
        frame.resize(400, 300);
        frame.show();
        view->ShowHtml("Version 1");
        QVERIFY(QTest::qWaitForWindowActive(&frame));
        view->setFocus();
        QCOMPARE(view->GetText().trimmed(), "Version 1");
        QTRY_VERIFY(view->isAncestorOf(QApplication::focusWidget()));
        view->ShowHtml("Version 2");
        QDialog question(&frame);
        question.setLayout(new QVBoxLayout);
        question.layout()->addWidget(new QPushButton("OK"));
        connect(view, &WebView::DocumentComplete, &question, [&] { QTimer::singleShot(200, &question, &QDialog::accept); });
        question.exec();
        frame.activateWindow();
        QTRY_VERIFY(QApplication::focusWidget());
        QVERIFY(view->isAncestorOf(QApplication::focusWidget()));
    }

    void aLongTextOpensAtItsAnchor()
    {
        WebView view;
        view.resize(600, 400);
        view.show();
        const QString gap = "<div style='height: 2000px'></div>";
        view.ShowHtml("<body style='margin: 0'><!--" + QString(3'000'000, 'x') + "-->" + gap + "<a name=\"it's\"></a>" + gap
                      + "<div id='pregnancy'>Graviditet</div>" + gap, "pregnancy");
        QCOMPARE(view.GetText().trimmed(), "Graviditet");
        QTRY_COMPARE_WITH_TIMEOUT(ScrolledTo(view), 4000, 30000);
        view.ScrollToAnchor("it's");
        view.ScrollToAnchor("Pregnancy");
        QTRY_COMPARE_WITH_TIMEOUT(ScrolledTo(view), 2000, 30000);
    }

    void aBrowserGoesBackAndForgetsWhenClosed()
    {
        Site site;
        {
            WebView view(WebView::Scripts | WebView::Network), tab(WebView::Network);
            QSignalSpy titles(&view, &WebView::TitleChange), complete(&view, &WebView::DocumentComplete);
            view.Navigate(site.Address("/one"));
            QCOMPARE(view.GetText(), "/one scripted");
            QVERIFY(titles.last()[0] == "Page /one" && !view.CanGoBack() && !view.IsBusy());
            view.Navigate(site.Address("/two"));
            QCOMPARE(view.GetText(), "/two again scripted");
            QVERIFY(view.CanGoBack());
            view.GoBack();
            QTRY_COMPARE_WITH_TIMEOUT(complete.size(), 3, 30000);
            QCOMPARE(complete.last(), QVariantList({QUrl(site.Address("/one")), true}));
            tab.Navigate(site.Address("/three"));
            QCOMPARE(tab.GetText(), "/three again");
        }
        WebView later(WebView::Network);
        later.Navigate(site.Address("/four"));
        QCOMPARE(later.GetText(), "/four");
    }

    void onlyAClickOpensWindows()
    {
        Site site;
        WebView view(WebView::Scripts | WebView::Network);
        QSignalSpy windows(&view, &WebView::NewWindow);
        view.resize(600, 400);
        view.show();
        view.Navigate(site.Address("/window"));
        view.GetText();
        QTest::qWait(200);                              // the page's own script has had its time
        QCOMPARE(windows.size(), 0);
        QVERIFY(ClickUntil(view, [&] { return !windows.isEmpty(); }));
        QCOMPARE(windows[0][0], QUrl(site.Address("/next")));
    }

    void aDownloadGoesWhereTheUserSaysOrHeHears()
    {
        Site site;
        QTemporaryDir folder;
        Answers answers;
        QString chosen;
        QTimer chooser;
        connect(&chooser, &QTimer::timeout, &chooser, [&] {
            auto *const dialog = qobject_cast<QFileDialog *>(QApplication::activeModalWidget());
            if (!dialog)
                return;
            if (chosen.isEmpty())
                return dialog->reject();                // a second click was not needed
            ChooseFile(*dialog, std::exchange(chosen, {}));
        });
        chooser.start(50);
        for (const auto &[page, name] : {std::pair("/download", "svar.txt"), {"/download-slow", "sen.txt"}, {"/download-broken", "halv.txt"}}) {
            {
                WebView view(WebView::Scripts | WebView::Network);
                view.resize(600, 400);
                view.show();
                view.Navigate(site.Address(page));
                view.GetText();
                chosen = folder.filePath(name);
                QVERIFY(ClickUntil(view, [&] { return chosen.isEmpty(); }));
            }
            QTRY_VERIFY_WITH_TIMEOUT(QFile::exists(folder.filePath(name)) || !answers.texts.isEmpty(), 30000);
        }
        QCOMPARE(QDir(folder.path()).entryList(QDir::Files), QStringList({"sen.txt", "svar.txt"}));
        QCOMPARE(answers.texts.size(), 1);
        QVERIFY(answers.texts[0].contains("halv.txt"));
    }

    void aPageThatOffersFilesWithoutEndIsRefusedOnce()
    {
        Site site;
        int dialogs = 0;
        QTimer chooser;
        connect(&chooser, &QTimer::timeout, &chooser, [&] {
            if (auto *const dialog = qobject_cast<QFileDialog *>(QApplication::activeModalWidget())) {
                ++dialogs;
                dialog->reject();
            }
        });
        chooser.start(50);
        WebView view(WebView::Scripts | WebView::Network);
        view.show();
        view.Navigate(site.Address("/endless"));
        QTRY_VERIFY_WITH_TIMEOUT(dialogs, 20000);
        QTest::qWait(3000);
        QVERIFY2(dialogs <= 3, qPrintable(QString::number(dialogs)));
    }

    void aFormInWhichSomethingWasTypedCanBeLeft()
    {
        Site site;
        bool isAsked = false;
        QTimer leaver;
        connect(&leaver, &QTimer::timeout, &leaver, [&] {
            if (auto *const dialog = qobject_cast<QMessageBox *>(QApplication::activeModalWidget())) {
                isAsked = true;
                dialog->button(QMessageBox::Ok)->click();
            }
        });
        leaver.start(50);
        WebView view(WebView::Scripts | WebView::Network);
        view.resize(600, 400);
        view.show();
        for (int tries = 0; tries < 20 && !isAsked; ++tries) {
            view.Navigate(site.Address("/form"));
            view.GetText();
            QTest::qWait(500 * (tries + 1));            // the engine drops a click on a page that it has not painted yet
            site.asked.clear();
            QTest::mouseClick(view.focusProxy()->focusProxy(), Qt::LeftButton, {}, {100, 100});
            QTest::qWait(200);
            view.Navigate(site.Address("/next"));
            QTRY_VERIFY(site.asked.contains("/next"));
        }
        QVERIFY(isAsked);
    }

    void whoWritesDoesNotAnswerThePage()
    {
        const SecondClickGuard guard;
        Site site;
        for (const char *const page : {"/question", "/endless"}) {
            WebView view(WebView::Scripts | WebView::Network);
            view.Silent = false;
            view.show();
            view.Navigate(site.Address(page));
            QPointer<QWidget> dialog;
            int unread = 0;
            QTimer fingers;
            connect(&fingers, &QTimer::timeout, &view, [&] {
                if (QWidget *const now = QApplication::activeModalWidget(); now != dialog) {
                    dialog = now;
                    unread = 0;
                }
                if (dialog && ++unread > 5)
                    static_cast<QDialog &>(*dialog).reject();
                else if (QWindow *const window = QGuiApplication::focusWindow())
                    QTest::keyClick(window, Qt::Key_Return);
            });
            fingers.start(50);
            QTRY_VERIFY2_WITH_TIMEOUT(unread > 5, page, 10000);
        }
    }

    void paperCanHaveAHeadThatTheScreenHasNot()
    {
        QTemporaryDir folder;
        WebView view;
        view.ShowHtml("<p>Intyg</p>");
        for (const auto &[html, text] : {std::pair("", "Intyg"), {"<p>Patient: Per</p><p>Intyg</p>", "Patient: Per Intyg"}}) {
            QPrinter printer;
            printer.setOutputFileName(folder.filePath("paper.pdf"));
            view.PrintTo(printer, html);
            QCOMPARE(CaseBookPaper::TextOf(printer.outputFileName()).simplified(), text);
        }
        QCOMPARE(view.GetText(), "Intyg");
    }

    void aPageThatNeverLoadsIsPrintedAsItStands()
    {
        Site site;
        QTcpServer silent;
        QVERIFY(silent.listen(QHostAddress::LocalHost));
        WebView view(WebView::Network);
        view.Navigate(site.Address("/former"));
        const QString former = view.GetText();
        view.Navigate(QString("http://127.0.0.1:%1").arg(silent.serverPort()));
        QTRY_VERIFY(silent.hasPendingConnections());
        QTemporaryDir folder;
        QPrinter printer;
        printer.setOutputFileName(folder.filePath("paper.pdf"));
        view.PrintTo(printer);
        QCOMPARE(CaseBookPaper::TextOf(printer.outputFileName()).simplified(), former);
    }

    void thePreviewHasAllPages()
    {
        WebView view;
        view.ShowHtml(QString("<p style='break-after: page'>Ett</p>").repeated(6) + "<p>Två</p>");
        int pages = 0;
        QTimer closer, painter;
        connect(&closer, &QTimer::timeout, &closer, [&] {
            QWidget *const dialog = QApplication::activeModalWidget();
            auto *const preview = dialog && dialog->isVisible() ? dialog->findChild<QPrintPreviewWidget *>() : nullptr;
            if (!preview || !(pages = preview->pageCount()))
                return;
            // While the pages are made anew those from before are gone, and the window may be painted.
            connect(&painter, &QTimer::timeout, preview, [=] {
                QPixmapCache::clear();
                preview->findChild<QAbstractScrollArea *>()->viewport()->repaint();
            });
            painter.start(0);
            preview->setLandscapeOrientation();
            dialog->close();
        });
        closer.start(50);
        view.PrintPreview();
        QCOMPARE(pages, 7);
    }
};

TEST_CLASS(TestWebView)
#include "webview.moc"
