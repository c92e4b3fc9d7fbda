#pragma once
#include "framework/miniframe.h"
#include "framework/ofmodule.h"
#include "framework/toolframe.h"
#include "modules/worklists/webbrowser/webbrowser_data.h"

class WebView;

class TfrmWebBrowserOverView : public OfModule<TZVWebBrowserData, TZVToolFrame> {
    Q_OBJECT

public:
    explicit TfrmWebBrowserOverView(QWidget *parent);

    void InitFrame() override;
    void Print() override;
    bool MatchesCommand(const TZVModuleParamCommand &command) override;

private:
    void Load(const QString &url);
    void ShowTitle(const QString &pageTitle);
    void UpdateButtons();
    void btnFavoritesClick();

    WebView *const WebBrowser1;
    QWidget *const pnlUrl;
    QLineEdit *const edtURL;
    QLabel *const pnlCaption, *const pnlStatus;
    QProgressBar *const Gauge1;
    QAction *const btnBack, *const btnNext, *const btnStop, *const btnFavorites;
    QString caption_;
    QString address_;                   // what was asked for, until it is loaded; then what is shown
    bool isKiosk_ = false;
};

// One of the user's links, or what an external module has to show of the patient.
class TfrmWebBrowserMini : public TZVMiniFrame {
    Q_OBJECT

public:
    explicit TfrmWebBrowserMini(QWidget *parent);

    void LoadData() override;
    void Activate() override;
    void ProcessQueuedMessages() override;

private:
    void AskExtModule();

    WebView *const WebBrowser1;
    QString url_;
    int extModule_ = 0;
    bool hasToAsk_ = false;
    QDeadlineTimer sameClick_{0};
};
