#pragma once

class WebView;

// The product text of a drug. It comes from outside, so it runs and fetches nothing.
class TZVPrescriptionFass : public QWidget {
    Q_OBJECT

public:
    explicit TZVPrescriptionFass(std::function<QString(const QString &id)> fetch);

    // Before the page is shown. A text is fetched once; when that fails, the page has what it had.
    void LoadDocument(const QString &id, const QString &anchor = {});

private:
    const std::function<QString(const QString &)> fetch_;
    WebView *const WebBrowser1;
    QString loadedID_;
};
