#pragma once

class QPrinter;
class QWebEngineView;

// A web page in a frame. The browser engine starts when the first page is shown. Nothing of what it shows is written to the disk, and
// its cookies go with the last view. A faulty certificate is never accepted.
//
//     auto *view = new WebView;                                       // a text of ours or of a register: it runs and fetches nothing
//     view->ShowHtml(monograph, "pregnancy");
//     auto *browser = new WebView(WebView::Scripts | WebView::Network);
//     browser->Navigate(QUrl::fromUserInput(address));
class WebView : public QWidget {
    Q_OBJECT

public:
    enum Allowed { Nothing = 0, Scripts = 1, Network = 2 };

    explicit WebView(int allowed = Nothing, QWidget *parent = nullptr);
    ~WebView() override;

    bool Silent = true;                                 // the page's own messages and questions are not shown

    // All of them return at once; DocumentComplete follows. Where the engine cannot run, the view says so in place of the page.
    void ShowHtml(const QString &html, const QString &anchor = {});     // of any size
    void ShowPdf(const QByteArray &content);            // drawn in a process of its own: a file that never ends, or takes all memory, ends with the view
    void Navigate(const QUrl &address);                 // needs Network
    void ScrollToAnchor(const QString &id);             // an element's id or name, also while the page loads; an unknown one does nothing

    void GoBack();
    void GoForward();
    void Stop();
    void Refresh();
    bool CanGoBack() const;
    bool CanGoForward() const;
    bool IsBusy() const { return busy_; }
    QString GetText();                                  // the words of the page; waits until it is loaded

    // What is shown, or else the given text, which the screen never shows: a page with a head for the paper. They return when all is
    // printed, and throw when that fails.
    void Print(const QString &html = {});               // asks for the printer
    void PrintPreview();
    void PrintTo(QPrinter &printer, const QString &html = {});

signals:
    void TitleChange(const QString &title);
    void StatusTextChange(const QString &text);         // the link under the mouse
    void ProgressChange(int percent);
    void CommandStateChange();                          // CanGoBack, CanGoForward or IsBusy may answer otherwise now
    void DocumentComplete(const QUrl &address, bool loaded);
    void NewWindow(const QUrl &address);                // the user has clicked a link that wants one; nothing opens by itself

private:
    QWebEngineView *Start(const QUrl &address);         // none where the engine cannot run
    void SayUnavailable(const QUrl &address);
    void ScrollNow();

    const int allowed_;
    QWebEngineView *view_ = nullptr;
    QWidget *notice_ = nullptr;
    QString anchor_;
    bool busy_ = false;
};
