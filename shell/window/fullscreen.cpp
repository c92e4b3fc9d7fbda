#include "shell/window/fullscreen.h"
#include "controls/layout.h"
#include "controls/style.h"
#include "framework/container.h"
#include "shell/window/containers.h"
#include "shell/window/window.h"

TfrmCloseFullScreen::TfrmCloseFullScreen(TfrmMain &main)
    : TZVStoredPosForm(&main, "frmCloseFullScreen"), main_(main), lblName_(ui::title({})), PopupMenu1_(new QMenu(this))
{
    helpContext = HelpContext(19);
    useStoredSize = false;
    setWindowFlags(Qt::Tool | Qt::CustomizeWindowHint | Qt::WindowTitleHint | Qt::WindowStaysOnTopHint);
    lblName_->setObjectName("lblName");
    auto *const Button1 = ui::button("Button1", tr("Close full screen"));
    auto *const Image1 = new QToolButton;
    Image1->setObjectName("Image1");
    Image1->setMenu(PopupMenu1_);
    Image1->setPopupMode(QToolButton::InstantPopup);
    Image1->setAccessibleName(tr("Switch to"));
    setLayout(ui::row(lblName_, Button1, Image1));
    layout()->setContentsMargins(8, 4, 8, 4);
    layout()->setSizeConstraint(QLayout::SetFixedSize);
    on(Button1, &QPushButton::clicked, this, &TfrmCloseFullScreen::reject);
    on(PopupMenu1_, &QMenu::aboutToShow, this, &TfrmCloseFullScreen::RefreshMenu);
}

// The card with the patient is hidden now, and there may be no title bar either.
void TfrmCloseFullScreen::ShowName()
{
    lblName_->setText(main_.form.lblContainerName->text());
    adjustSize();
    EnsureFormOnScreen(this);           // a long name pushes the button off it
}

void TfrmCloseFullScreen::reject()
{
    main_.fullScreen->Leave();
}

void TfrmCloseFullScreen::RefreshMenu()
{
    PopupMenu1_->clear();
    const TZVTabPanel &workspaces = *main_.form.TabPanel;
    const auto add = [this](const char *name, const QString &text, bool isShown) {
        QAction *const entry = PopupMenu1_->addAction(text);
        entry->setObjectName(name);
        entry->setCheckable(true);
        entry->setChecked(isShown);
        return entry;
    };
    for (int i = 0; i < 2; ++i) {
        TZVTab *const tab = workspaces.Tabs.GetItem(i);
        QAction *const entry = add(i ? "muCasebook" : "muMyWork", tab->text(), i == workspaces.GetTabIndex());
        entry->setEnabled(tab->GetVisible());
        on(entry, &QAction::triggered, tab, &QAbstractButton::click);
    }
    PopupMenu1_->addSeparator();
    QTabWidget *const pages = main_.GetActiveContainer() ? main_.GetActiveContainer()->GetTabControl() : nullptr;
    for (int i = 0; pages && i < pages->count(); ++i)
        on(add("", pages->tabText(i), i == pages->currentIndex()), &QAction::triggered, pages, [=] { pages->setCurrentIndex(i); });
}

FullScreen::FullScreen(TfrmMain &main) : main_(main)
{
    tmrFullScreen_.setInterval(200);
    on(&tmrFullScreen_, &QTimer::timeout, this, &FullScreen::ShowMenuBar);
}

void FullScreen::Toggle()
{
    MainForm &form = main_.form;
    on_ = !on_;
    main_.setUpdatesEnabled(false);
    const auto shown = qScopeGuard([this] { main_.setUpdatesEnabled(true); });
    if (on_ && !main_.isMaximized())
        main_.showMaximized();
    for (QWidget *const part : std::initializer_list<QWidget *>{form.TabPanel, form.pnlContainerInfo, form.ControlBar_Top, main_.statusBar()})
        part->setVisible(!on_);
    if (on_)
        navigatorWasFixed_ = form.SlidNavigator->GetPanelState() == spFixed;
    form.SlidNavigator->SetPanelState(!on_ && navigatorWasFixed_ ? spFixed : spSlide);
    for (TZVFramesetContainer *const container : main_.containers->GetContainers())
        container->SetHideCaptions(on_);
    if (on_ && !form_) {
        form_ = new TfrmCloseFullScreen(main_);
        if (!form_->PositionRestored())
            form_->move(main_.mapToGlobal(QPoint(main_.width() - 400, main_.height() - 80)));
    }
    main_.UpdateCaption();
    form_->setVisible(on_);
    if (on_) {
        tmrFullScreen_.start();
        main_.activateWindow();
    } else {
        tmrFullScreen_.stop();
        SaveFormPosition(form_);
    }
    ShowMenuBar();
    main_.UpdateActions();
}

// Without height it still hears Alt and its letters.
void FullScreen::ShowMenuBar()
{
    if (on_ && QApplication::activePopupWidget())
        return;                         // one of its menus may be open
    QMenuBar &bar = *main_.menuBar();
    const bool isShown = bar.maximumHeight() > 0;
    const QPoint mouse = main_.mapFromGlobal(QCursor::pos());
    const bool isWanted = !on_ || (mouse.x() >= 0 && mouse.x() < main_.width() && mouse.y() < (isShown ? 50 : 5));
    if (isWanted != isShown)
        bar.setMaximumHeight(isWanted ? QWIDGETSIZE_MAX : 0);
}

#include "moc_fullscreen.cpp"
