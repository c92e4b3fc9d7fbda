#include "frames/web/webview.h"
#include "controls/layout.h"
#include "controls/secondclick.h"
#include "core/base/error.h"
#include "core/base/msgdialogs.h"
#include <QPrintDialog>
#include <QPrintPreviewDialog>
#include <QPrinter>
#include <QQuickWindow>
#include <QWebEngineDownloadRequest>
#include <QWebEngineHistory>
#include <QWebEngineLoadingInfo>
#include <QWebEngineNewWindowRequest>
#include <QWebEngineProfile>
#include <QWebEngineScript>
#include <QWebEngineSettings>
#include <QWebEngineUrlRequestInterceptor>
#include <QWebEngineUrlRequestJob>
#include <QWebEngineUrlScheme>
#include <QWebEngineUrlSchemeHandler>
#include <QWebEngineView>
#include <sys/resource.h>
#include <unistd.h>

namespace {
// The scheme of addresses under which texts are given to the engine, since setHtml takes at most 2 MB.
constexpr char textScheme[] = "zrk-text";
constexpr char pdfEnding[] = ".pdf";

// Whether the engine can be used. It ends the whole program when its helper is missing, or has to run as root.
bool CanRun()
{
    const QString helper = qEnvironmentVariable("QTWEBENGINEPROCESS_PATH", QLibraryInfo::path(QLibraryInfo::LibraryExecutablesPath) + "/QtWebEngineProcess");
    const bool unconfined = qgetenv("QTWEBENGINE_CHROMIUM_FLAGS").contains("--no-sandbox") || qEnvironmentVariableIsSet("QTWEBENGINE_DISABLE_SANDBOX");
    return QFileInfo(helper).isExecutable() && (geteuid() != 0 || unconfined);
}

// Shared by all views that are open, so that a login on a web site holds in other tabs, too.
class Profile : public QWebEngineUrlSchemeHandler {
public:
    static std::shared_ptr<Profile> Get()
    {
        [[maybe_unused]] static const bool prepared = [] {
            QWebEngineUrlScheme scheme(textScheme);
            scheme.setSyntax(QWebEngineUrlScheme::Syntax::Host);
            QWebEngineUrlScheme::registerScheme(scheme);
            // Thin clients have no OpenGL, and with it Qt makes the main window anew for the first page.
            QQuickWindow::setGraphicsApi(QSGRendererInterface::Software);
            return true;
        }();
        static std::weak_ptr<Profile> living;
        std::shared_ptr<Profile> profile = living.lock();
        if (!profile) {
            // The processes of the engine inherit the limit. A PDF file of 5 KB can otherwise take all memory of the computer within seconds.
            constexpr rlim_t mostMemory = 3'000'000'000;        // with less than 1.2 GB it does not even start
            QFile sizes("/proc/self/statm");
            const rlim_t used = sizes.open(QFile::ReadOnly) ? sizes.readAll().split(' ').value(5).toULongLong() * rlim_t(sysconf(_SC_PAGESIZE)) : 0;
            rlimit own;
            getrlimit(RLIMIT_DATA, &own);
            const rlimit limited{std::min(own.rlim_cur, used + mostMemory), own.rlim_max};
            setrlimit(RLIMIT_DATA, &limited);
            living = profile = std::make_shared<Profile>();
            setrlimit(RLIMIT_DATA, &own);
        }
        return profile;
    }

    Profile()
    {
        engine.installUrlSchemeHandler(textScheme, this);
        on(&engine, &QWebEngineProfile::downloadRequested, this, &Profile::Save);
        on(qApp, &QCoreApplication::aboutToQuit, this, [this] { kept_.reset(); });
    }

    // When a connection breaks the engine begins anew and asks once more: the user has chosen the file already.
    void Save(QWebEngineDownloadRequest *download)
    {
        kept_ = Get();
        const quint32 id = download->id();
        if (!files_.contains(id) && !IsPestering()) {
            ++asking_;
            const SecondClickGuard::Unasked unasked;    // Enter would store the file
            files_[id] = QFileDialog::getSaveFileName(QApplication::activeWindow(), {},
                                                      QDir(download->downloadDirectory()).filePath(download->downloadFileName()));
            --asking_;
            if (files_[id].isEmpty())
                refused_.start();
        }
        const QFileInfo file(files_[id]);
        if (file.fileName().isEmpty())
            return Finish(id);
        on(download, &QWebEngineDownloadRequest::stateChanged, this, [=, this](QWebEngineDownloadRequest::DownloadState state) {
            if (state == QWebEngineDownloadRequest::DownloadInProgress)
                return;
            const QString reason = download->interruptReasonString();
            Finish(id);
            if (state == QWebEngineDownloadRequest::DownloadInterrupted)
                MessageDlgDefault(WebView::tr("The file %1 was not saved: %2").arg(file.filePath(), reason), mtError, mbOK);
        }, Qt::QueuedConnection);       // later, since the engine would wait for the handler
        download->setDownloadDirectory(file.path());
        download->setDownloadFileName(file.fileName());
        download->accept();
    }

    // A page can offer files without end, and nobody gets past the dialogs to close it: after "Cancel" it is heard again when it has been silent.
    bool IsPestering()
    {
        constexpr int mostDialogs = 3, silence = 1000;
        const bool is = asking_ >= mostDialogs || (refused_.isValid() && refused_.elapsed() < silence);
        if (is)
            refused_.start();
        return is;
    }

    void Finish(quint32 download)
    {
        QMetaObject::invokeMethod(this, [=, this] {
            files_.remove(download);
            if (files_.isEmpty())
                kept_.reset();
        }, Qt::QueuedConnection);
    }

    void requestStarted(QWebEngineUrlRequestJob *job) override
    {
        const auto text = texts.constFind(job->requestUrl().adjusted(QUrl::RemoveFragment));
        if (text == texts.cend())
            return job->fail(QWebEngineUrlRequestJob::UrlNotFound);
        auto *const content = new QBuffer(job);
        content->setData(*text);
        job->reply(job->requestUrl().path().endsWith(pdfEnding) ? "application/pdf" : "text/html", content);
    }

    QHash<QUrl, QByteArray> texts;                      // under addresses that no other page can guess
    QWebEngineProfile engine;                           // without a name it stores nothing on the disk

private:
    QHash<quint32, QString> files_;                     // that are being downloaded
    int asking_ = 0;
    QElapsedTimer refused_;
    std::shared_ptr<Profile> kept_;                     // keeps the profile until the downloads have ended, also after the page was closed
};

bool IsLocal(const QUrl &address)
{
    return address.scheme() == textScheme || address.scheme() == "data" || address.scheme() == "about";
}

class NoNetwork : public QWebEngineUrlRequestInterceptor {
public:
    using QWebEngineUrlRequestInterceptor::QWebEngineUrlRequestInterceptor;
    void interceptRequest(QWebEngineUrlRequestInfo &request) override { request.block(!IsLocal(request.requestUrl())); }
};

class Page : public QWebEnginePage {
public:
    Page(Profile &profile, int allowed, const bool &silent) : QWebEnginePage(&profile.engine), profile_(profile), allowed_(allowed), silent_(silent)
    {
        settings()->setAttribute(QWebEngineSettings::JavascriptEnabled, allowed & WebView::Scripts);
        settings()->setAttribute(QWebEngineSettings::FocusOnNavigationEnabled, false);
        settings()->setAttribute(QWebEngineSettings::LocalContentCanAccessFileUrls, false);
        if (allowed & WebView::Network)
            return;
        settings()->setUnknownUrlSchemePolicy(QWebEngineSettings::DisallowUnknownUrlSchemes);
        setUrlRequestInterceptor(new NoNetwork(this));
    }
    ~Page() override { profile_.texts.remove(address_); }

    void Show(const QByteArray &content, bool isPdf)
    {
        profile_.texts.remove(address_);
        address_.setPath('/' + QUuid::createUuid().toString(QUuid::WithoutBraces) + (isPdf ? pdfEnding : ""));
        profile_.texts[address_] = content;
        settings()->setAttribute(QWebEngineSettings::PluginsEnabled, isPdf);
        load(isPdf ? QUrl(address_.toString() + "#toolbar=0&navpanes=0&view=FitH") : address_);
    }

protected:
    // A link in a text must not put an error page in the place of the text.
    bool acceptNavigationRequest(const QUrl &address, NavigationType, bool) override
    {
        return allowed_ & WebView::Network || address.matches(address_, QUrl::RemoveFragment);
    }
    void javaScriptAlert(const QUrl &origin, const QString &text) override
    {
        if (!silent_)
            QWebEnginePage::javaScriptAlert(origin, text);
    }
    bool javaScriptConfirm(const QUrl &origin, const QString &text) override
    {
        // The engine's own question, when a page in which something was typed is left: "No" would keep the user there.
        const bool isLeaving = text == QCoreApplication::translate("QWebEnginePage", "Are you sure you want to leave this page? "
                                                                                     "Changes that you made may not be saved.");
        const SecondClickGuard::Unasked unasked;        // "OK" loses what was typed there
        return (isLeaving || !silent_) && QWebEnginePage::javaScriptConfirm(origin, text);
    }
    bool javaScriptPrompt(const QUrl &origin, const QString &text, const QString &preset, QString *answer) override
    {
        return !silent_ && QWebEnginePage::javaScriptPrompt(origin, text, preset, answer);
    }
    void javaScriptConsoleMessage(JavaScriptConsoleMessageLevel, const QString &, int, const QString &) override {}     // these can name a patient

private:
    Profile &profile_;
    const int allowed_;
    const bool &silent_;
    // All texts of a page have one host: for another one the engine makes a new widget, and behind a question that loses the focus.
    QUrl address_{QString("%1://%2/").arg(textScheme, QUuid::createUuid().toString(QUuid::WithoutBraces))};
};

// Deletes the page before its profile, as the engine requires.
class Engine : public QWebEngineView {
public:
    Engine(int allowed, const bool &silent) : profile_(Profile::Get()), page_(std::make_unique<Page>(*profile_, allowed, silent))
    {
        page_->setParent(this);
        setPage(page_.get());
        if (allowed & WebView::Network)
            return;
        setAcceptDrops(false);
        setContextMenuPolicy(Qt::ActionsContextMenu);
        addActions({pageAction(QWebEnginePage::Copy), pageAction(QWebEnginePage::SelectAll)});
    }
    void Show(const QString &html) { page_->Show("\xEF\xBB\xBF" + html.toUtf8(), false); }       // the mark holds, whatever encoding the text itself names
    void ShowPdf(const QByteArray &content) { page_->Show(content, true); }

private:
    const std::shared_ptr<Profile> profile_;
    const std::unique_ptr<Page> page_;
};

// Starts something and waits for the signal that tells how it went.
template<class... T> bool Await(QWebEngineView &view, void (QWebEngineView::*finished)(T...), const std::function<void()> &start)
{
    QEventLoop loop;
    QObject::connect(&view, finished, &loop, [&](T... values) { loop.exit(std::get<bool>(std::tuple(values...))); }, Qt::QueuedConnection);
    QObject::connect(&view, &QWebEngineView::renderProcessTerminated, &loop, &QEventLoop::quit);
    QObject::connect(&view, &QObject::destroyed, &loop, &QEventLoop::quit);
    start();
    return loop.exec(QEventLoop::ExcludeUserInputEvents) == 1;
}
}

WebView::WebView(int allowed, QWidget *parent) : QWidget(parent), allowed_(allowed)
{
    setLayout(ui::areas());
    setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Expanding);
    setBackgroundRole(QPalette::Base);
    setAutoFillBackground(true);
    if (allowed & Network)              // web pages get Esc themselves; closing the view would lose what was typed there
        return;
    auto *const escape = new QShortcut(Qt::Key_Escape, this);           // a shortcut, since the engine does not pass the key on
    escape->setContext(Qt::WidgetWithChildrenShortcut);
    on(escape, &QShortcut::activated, this, [this, escape = QPointer(escape)] {
        escape->setEnabled(false);          // Qt looks for shortcuts again when a key is sent, and would come back here without end
        QKeyEvent key(QEvent::KeyPress, Qt::Key_Escape, Qt::NoModifier);
        QCoreApplication::sendEvent(this, &key);
        if (escape)
            escape->setEnabled(true);
    });
}

WebView::~WebView()
{
    if (!view_)
        return;
    view_->disconnect(this);
    view_->page()->disconnect(this);
    delete view_;
}

QWebEngineView *WebView::Start(const QUrl &address)
{
    if (notice_) {
        notice_->hide();
        std::exchange(notice_, nullptr)->deleteLater();
    }
    if (!view_ && !CanRun()) {
        SayUnavailable(address);
        QMetaObject::invokeMethod(this, [=, this] { emit DocumentComplete(address, false); }, Qt::QueuedConnection);
        return nullptr;
    }
    busy_ = true;
    anchor_.clear();
    if (view_) {
        view_->show();
        return view_;
    }
    view_ = new Engine(allowed_, Silent);
    layout()->addWidget(view_);
    setFocusProxy(view_);
    QWebEnginePage *const page = view_->page();
    on(page, &QWebEnginePage::titleChanged, this, &WebView::TitleChange);
    on(page, &QWebEnginePage::linkHovered, this, &WebView::StatusTextChange);
    on(page, &QWebEnginePage::loadProgress, this, &WebView::ProgressChange);
    on(page, &QWebEnginePage::urlChanged, this, &WebView::CommandStateChange);
    on(page, &QWebEnginePage::loadingChanged, this, [this](const QWebEngineLoadingInfo &load) {
        // A text that was stopped because the next one was loaded is no failure of the next.
        if (load.status() == QWebEngineLoadingInfo::LoadStoppedStatus && load.url().scheme() == textScheme && load.url() != view_->page()->requestedUrl())
            return;
        busy_ = load.status() == QWebEngineLoadingInfo::LoadStartedStatus;
        emit CommandStateChange();
        if (busy_)
            return;
        const bool loaded = load.status() == QWebEngineLoadingInfo::LoadSucceededStatus;
        if (loaded)
            ScrollNow();
        emit DocumentComplete(view_->url(), loaded);
    });
    on(page, &QWebEnginePage::newWindowRequested, this, [this](QWebEngineNewWindowRequest &request) {
        if (request.isUserInitiated() && allowed_ & Network)
            emit NewWindow(request.requestedUrl());
    });
    on(page, &QWebEnginePage::renderProcessTerminated, this, [this](QWebEnginePage::RenderProcessTerminationStatus status) {
        if (status == QWebEnginePage::NormalTerminationStatus)
            return;
        busy_ = false;
        view_->hide();
        SayUnavailable(view_->page()->requestedUrl());
        emit CommandStateChange();
    });
    return view_;
}

void WebView::SayUnavailable(const QUrl &address)
{
    using namespace ui;
    delete notice_;
    QPushButton *const btnBrowser = button("btnBrowser", tr("Open in the system's browser"));
    layout()->addWidget(notice_ = new QWidget);
    notice_->setLayout(column(tr("The page cannot be shown on this computer."), row(btnBrowser), stretch()));
    btnBrowser->setVisible(address.scheme() == "http" || address.scheme() == "https");
    on(btnBrowser, &QPushButton::clicked, this, [address] {
        if (!QDesktopServices::openUrl(address))
            MessageDlgDefault(tr("The system's browser cannot be started."), mtError, mbOK);
    });
}

void WebView::ShowHtml(const QString &html, const QString &anchor)
{
    if (QWebEngineView *const view = Start({})) {
        anchor_ = anchor;
        static_cast<Engine *>(view)->Show(html);
    }
}

void WebView::ShowPdf(const QByteArray &content)
{
    if (QWebEngineView *const view = Start({}))
        static_cast<Engine *>(view)->ShowPdf(content);
}

void WebView::Navigate(const QUrl &address)
{
    Q_ASSERT(allowed_ & Network);
    if (QWebEngineView *const view = Start(address))
        view->load(address.isValid() ? address : QUrl("about:blank"));
}

void WebView::ScrollToAnchor(const QString &id)
{
    anchor_ = id;
    if (view_ && !busy_)
        ScrollNow();
}

// A script of ours runs apart from the page, also when the page's own may not.
void WebView::ScrollNow()
{
    if (anchor_.isEmpty())
        return;
    const QString id = QString::fromUtf8(QJsonDocument(QJsonArray{std::exchange(anchor_, {})}).toJson(QJsonDocument::Compact)) + "[0]";
    view_->page()->runJavaScript(QString("(document.getElementById(%1) || document.getElementsByName(%1)[0])?.scrollIntoView()").arg(id),
                                 QWebEngineScript::ApplicationWorld);
}

void WebView::GoBack()
{
    if (view_)
        view_->back();
}

void WebView::GoForward()
{
    if (view_)
        view_->forward();
}

void WebView::Stop()
{
    if (view_)
        view_->stop();
}

void WebView::Refresh()
{
    if (view_)
        Start(view_->url())->reload();
}

bool WebView::CanGoBack() const { return view_ && view_->history()->canGoBack(); }
bool WebView::CanGoForward() const { return view_ && view_->history()->canGoForward(); }

QString WebView::GetText()
{
    const QPointer<QWebEngineView> view = notice_ ? nullptr : view_;
    if (!view || (busy_ && !Await(*view, &QWebEngineView::loadFinished, [] {})) || !view)
        return {};
    QString text;
    QEventLoop loop;
    view->page()->toPlainText([&](const QString &words) {       // always called, at the latest when the page is deleted
        text = words;
        QMetaObject::invokeMethod(&loop, &QEventLoop::quit, Qt::QueuedConnection);
    });
    loop.exec(QEventLoop::ExcludeUserInputEvents);
    return text;
}

void WebView::Print(const QString &html)
{
    const QPointer alive = this;
    QPrinter printer(QPrinter::HighResolution);
    if (QPrintDialog(&printer, window()).exec() == QDialog::Accepted && alive)
        PrintTo(printer, html);
}

void WebView::PrintPreview()
{
    QPrinter printer;
    printer.setResolution(200);                         // low, since all pages are kept as pictures
    QPrintPreviewDialog preview(&printer, window());
    on(&preview, &QPrintPreviewDialog::paintRequested, this, [&](QPrinter *pages) {
        preview.setUpdatesEnabled(false);               // the former pages stay on the screen until the first new one is there
        const auto made = qScopeGuard([&] { preview.setUpdatesEnabled(true); });
        PrintTo(*pages);
    });
    preview.exec();
}

void WebView::PrintTo(QPrinter &printer, const QString &html)
{
    static constexpr bool silent = true;
    const Error failure(tr("The page was not printed."));
    if (html.isEmpty() ? !view_ || notice_ : !CanRun())
        throw failure;
    const std::unique_ptr<Engine> second = html.isEmpty() ? nullptr : std::make_unique<Engine>(allowed_, silent);
    const QPointer<QWebEngineView> view = second ? second.get() : view_;
    // A page of the network may never be whole: the paper says what the screen says.
    if ((second || (busy_ && !(allowed_ & Network))) && !Await(*view, &QWebEngineView::loadFinished, [&] { if (second) second->Show(html); }))
        throw failure;
    if (!view)
        throw failure;
    // A printer gets pictures of the pages; a file keeps their text.
    const bool toFile = !printer.outputFileName().isEmpty() && printer.paintEngine()->type() == QPaintEngine::Pdf;
    if (toFile ? !Await(*view, &QWebEngineView::pdfPrintingFinished,
                        [&] { view->printToPdf(printer.outputFileName(), printer.pageLayout(), printer.pageRanges()); })
               : !Await(*view, &QWebEngineView::printFinished, [&] { view->print(&printer); }))
        throw failure;
}

#include "moc_webview.cpp"
