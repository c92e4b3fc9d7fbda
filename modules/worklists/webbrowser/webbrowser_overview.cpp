#include "modules/worklists/webbrowser/webbrowser_overview.h"
#include "controls/layout.h"
#include "core/base/convert.h"
#include "core/session/party.h"
#include "frames/web/webview.h"
#include "framework/storefrom.h"
#include "modules/worklists/webbrowser/webbrowser_settings.h"
#include "shell/link/insconnect.h"

namespace {
const QString blankPage = "about:blank";
const QString furtherTab = "FurtherTab";        // a parameter: the page itself has asked for a window

// What a page writes of itself is shown as it stands, and never widens the frame.
QLabel *PlainLabel(const char *name)
{
    auto *const label = new QLabel;
    label->setObjectName(name);
    label->setTextFormat(Qt::PlainText);
    label->setSizePolicy(QSizePolicy::Ignored, QSizePolicy::Preferred);
    return label;
}
}

TfrmWebBrowserOverView::TfrmWebBrowserOverView(QWidget *parent)
    : OfModule(parent), WebBrowser1(new WebView(WebView::Scripts | WebView::Network)), pnlUrl(new QWidget),
      edtURL(ui::MakeField<QLineEdit>("edtURL", {}, ui::Wide::Page)), pnlCaption(PlainLabel("pnlCaption")),
      pnlStatus(PlainLabel("pnlStatus")), Gauge1(new QProgressBar),
      btnBack(ui::action("btnBack", tr("Back"), "previous")), btnNext(ui::action("btnNext", tr("Forward"), "next")),
      btnStop(ui::action("btnStop", tr("Stop"), "stop")),
      btnFavorites(ui::action("btnFavorites", tr("Save link..."), "link"))
{
    using namespace ui;
    setWindowTitle(tr("Webbrowser"));
    helpContext = 105001;
    SetCanPrint(true);
    SetCanSplit(false);
    WebBrowser1->setObjectName("WebBrowser1");
    pnlUrl->setObjectName("pnlUrl");
    btnFavorites->setToolTip(tr("Save link"));
    Gauge1->setTextVisible(false);
    Gauge1->setMaximumSize(300, 12);
    QAction *const btnAvbryt = action("btnAvbryt", tr("Close"), "close"), *const btnRefresh = action("btnRefresh", tr("Refresh"), "refresh"),
            *const btnSettings = action("btnSettings", tr("Settings..."), "settings");
    QPushButton *const btnGo = button("btnGo", tr("Go"));
    pnlUrl->setLayout(column(pnlCaption, line(tr("Address:"), edtURL, btnGo)));
    pnlUrl->layout()->setContentsMargins(8, 4, 8, 4);
    auto *const status = new QHBoxLayout;
    status->addWidget(pnlStatus, 1);
    status->addWidget(Gauge1);
    setLayout(areas(toolBar({btnAvbryt, nullptr, btnBack, btnNext, btnStop, btnRefresh, nullptr, btnFavorites, btnSettings}), pnlUrl, WebBrowser1, status));
    setFocusProxy(WebBrowser1);

    on(btnAvbryt, &QAction::triggered, this, &TZVFrame::CloseFrame);
    on(btnBack, &QAction::triggered, WebBrowser1, &WebView::GoBack);
    on(btnNext, &QAction::triggered, WebBrowser1, &WebView::GoForward);
    on(btnStop, &QAction::triggered, WebBrowser1, &WebView::Stop);
    on(btnRefresh, &QAction::triggered, WebBrowser1, &WebView::Refresh);
    on(btnFavorites, &QAction::triggered, this, &TfrmWebBrowserOverView::btnFavoritesClick);
    on(btnSettings, &QAction::triggered, this, [this] { ShowSettings(); });
    const auto go = [this] { Load(edtURL->text() == tr("Loading...") ? address_ : edtURL->text()); };
    on(edtURL, &QLineEdit::returnPressed, this, go);
    on(btnGo, &QPushButton::clicked, this, go);
    on(WebBrowser1, &WebView::TitleChange, this, &TfrmWebBrowserOverView::ShowTitle);
    on(WebBrowser1, &WebView::StatusTextChange, this, [this](const QString &text) { pnlStatus->setText("  " + text); });
    on(WebBrowser1, &WebView::ProgressChange, Gauge1, &QProgressBar::setValue);
    on(WebBrowser1, &WebView::CommandStateChange, this, &TfrmWebBrowserOverView::UpdateButtons);
    on(WebBrowser1, &WebView::DocumentComplete, this, [this](const QUrl &address, bool loaded) {
        if (loaded || (!address.isEmpty() && address.toString() != blankPage))
            address_ = address.toString();
        if (edtURL->isModified() && edtURL->hasFocus())        // the next address is being typed
            return;
        edtURL->setText(address_);
        edtURL->setCursorPosition(0);
    });
    on(WebBrowser1, &WebView::NewWindow, this, [this](const QUrl &address) {
        TZVOpenModuleCommand command(commandText);
        command.param.SetViewState(vsView);                 // whoever is shown there comes into no macro
        command.param.params.Remove("ca");
        command.param.params.SetValue("url", address.toString());
        command.param.params.SetValue(furtherTab, "1");
        ExecuteCommand(command.GetText());
    });
    UpdateButtons();
}

void TfrmWebBrowserOverView::InitFrame()
{
    OfModule::InitFrame();
    const TZVParamList params = TZVModuleParamCommand(GetCommandParams()).params;
    const QString switches = params.GetValue("pa");
    caption_ = params.GetValue("ca");
    isKiosk_ = switches.contains("-k");
    pnlUrl->setVisible(!isKiosk_);
    btnFavorites->setVisible(!isKiosk_);
    WebBrowser1->Silent = !switches.contains("-s");        // "-n" asks for what always holds: no history is kept
    const bool isMyWork = GetParty()->GetContainerKind() == ckMyWork;
    edtURL->setEnabled(isMyWork);
    btnFavorites->setEnabled(isMyWork);
    Load(params.GetValue("url"));
    ShowTitle({});
}

void TfrmWebBrowserOverView::Load(const QString &url)
{
    address_ = url.trimmed().isEmpty() ? blankPage : url.trimmed();
    edtURL->setText(address_ == blankPage ? blankPage : tr("Loading..."));
    WebBrowser1->Navigate(QUrl::fromUserInput(address_));
}

bool TfrmWebBrowserOverView::MatchesCommand(const TZVModuleParamCommand &command)
{
    const auto settings = TZVWebBrowserSettings::Load();
    const QString url = command.params.GetValue("url");
    if (settings.defaultBrowser || command.params.Has(furtherTab) || !command.params.GetValue("ExtID").isEmpty())
        return false;
    if (!settings.newTab || address_ == blankPage)
        Load(url);
    else if (address_ != url)
        return false;
    caption_ = command.params.GetValue("ca");
    ShowTitle({});
    return true;
}

void TfrmWebBrowserOverView::ShowTitle(const QString &pageTitle)
{
    const QString name = caption_.isEmpty() ? tr("Webbrowser") : caption_;
    setWindowTitle(name);
    if (!pageTitle.isEmpty() || pnlCaption->text().isEmpty())
        pnlCaption->setText(name + (pageTitle.isEmpty() ? QString() : " - " + pageTitle));
}

void TfrmWebBrowserOverView::UpdateButtons()
{
    btnBack->setEnabled(WebBrowser1->CanGoBack());
    btnNext->setEnabled(WebBrowser1->CanGoForward());
    btnStop->setEnabled(WebBrowser1->IsBusy());
    Gauge1->setVisible(WebBrowser1->IsBusy());
}

void TfrmWebBrowserOverView::Print()
{
    WebBrowser1->PrintPreview();
}

void TfrmWebBrowserOverView::btnFavoritesClick()
{
    Recordset links = TZVWebBrowserData::GetWebAddresses();
    TfrmAddURL dialog(this, links, {windowTitle(), edtURL->text() == tr("Loading...") ? address_ : edtURL->text()});
    StoreFrom(dialog, [&] {
        if (PutWebLink(links = TZVWebBrowserData::GetWebAddresses(), dialog.Link()))
            Module().SaveWebAddresses(links);
    });
}

TfrmWebBrowserMini::TfrmWebBrowserMini(QWidget *parent) : TZVMiniFrame(parent), WebBrowser1(new WebView(WebView::Scripts | WebView::Network))
{
    setWindowTitle(tr("Webbrowser"));
    WebBrowser1->setObjectName("WebBrowser1");
    setLayout(ui::areas(WebBrowser1));
}

void TfrmWebBrowserMini::LoadData()
{
    hasToAsk_ = MiniOption().startsWith("Ext");
    if (hasToAsk_) {
        extModule_ = VarToInt(MiniOption().mid(3));
        return AskExtModule();
    }
    url_ = DecodeCommandText(MiniOption());
    WebBrowser1->Navigate(QUrl::fromUserInput(url_));
}

void TfrmWebBrowserMini::ProcessQueuedMessages()
{
    TZVMiniFrame::ProcessQueuedMessages();
    AskExtModule();
}

// The hub answers for the patient in front, so a mini of another casebook waits until its own is there.
void TfrmWebBrowserMini::AskExtModule()
{
    const IFramesetContainer *const front = FrameData()->GetActiveContainer();
    if (!hasToAsk_ || !TZVINSConnect::Instance() || !front || front->GetParty() != GetParty())
        return;
    hasToAsk_ = false;
    TZVINSConnect::Instance()->GetExtMiniModuleString(extModule_, this, [this, front](const QString &text) {
        hasToAsk_ = FrameData()->GetActiveContainer() != front;
        if (!hasToAsk_)
            WebBrowser1->Navigate(QUrl::fromUserInput(url_ = text));
    });
}

// A double click on the head comes as two clicks, and must not run a program twice.
void TfrmWebBrowserMini::Activate()
{
    if (!sameClick_.hasExpired())
        return;
    sameClick_.setRemainingTime(QApplication::doubleClickInterval());
    if (extModule_ > 0)
        TZVWebBrowserData::RunExtModule(extModule_);
    else
        ExecuteCommand(TZVWebBrowserData::PageCommand(url_));
}

#include "moc_webbrowser_overview.cpp"
