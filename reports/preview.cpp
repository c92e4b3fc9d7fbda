#include "reports/preview.h"
#include "controls/layout.h"

TZVPreview::TZVPreview(QWidget *parent) : QWidget(parent), viewer_(new TppViewer)
{
    QToolBar *tbPreview = MakeViewerBar(viewer_, tr("Pageheight (H)"), tr("Pagewidth (B)"));
    tbPreview->setObjectName("tbPreview");
    auto *btnClose = ui::button("btnClose", tr("Close")), *btnHelp = ui::button("btnHelp", tr("Help"));
    btnClose->setToolTip(tr("Close (Esc)"));
    for (QPushButton *button : {btnClose, btnHelp}) {
        button->setAutoDefault(false);
        tbPreview->addWidget(button);
    }
    setLayout(ui::areas(tbPreview, viewer_));
    setFocusProxy(viewer_);
    on(btnClose, &QPushButton::clicked, this, [this] { window()->close(); });
    on(btnHelp, &QPushButton::clicked, this, [] { ShowHelpTopic(HelpContext(104)); });
}

bool TZVPreview::KeyDown(int key, Qt::KeyboardModifiers modifiers)
{
    if (key != Qt::Key_Space)
        return viewer_->KeyDown(key, modifiers);
    window()->setWindowState(window()->windowState() ^ Qt::WindowMaximized);
    return true;
}

TfrmPreviewContainer::TfrmPreviewContainer(QWidget *owner) : TZVStoredPosForm(owner, "frmPreviewContainer"), ZVPreview1(new TZVPreview)
{
    setWindowTitle(tr("Preview"));
    helpContext = HelpContext(104);
    setLayout(ui::areas(ZVPreview1));
    ZVPreview1->setFocus();
    for (QWidget *widget : findChildren<QWidget *>())
        widget->installEventFilter(this);
    if (!PositionRestored()) {
        const QSize room = screen()->availableGeometry().size();
        const int height = room.height() - 50, page = qCeil(210 / 25.4 * logicalDpiX()) + 48;      // with the ground around it and the scroll bar
        resize(std::min(std::max({height * 10 / 11, page, ZVPreview1->sizeHint().width()}), room.width()), height);
    }
}

// Wide paper, or a window that the user has made narrow: the right edge of a page has the patient's number.
void TfrmPreviewContainer::showEvent(QShowEvent *event)
{
    TZVStoredPosForm::showEvent(event);
    if (auto *viewer = findChild<TppViewer *>(); viewer->horizontalScrollBar()->maximum() > logicalDpiX() / 2)     // more than the margin is hidden
        viewer->SetZoomSetting(TppViewer::zsPageWidth);
}

// The keys turn pages wherever the focus is.
bool TfrmPreviewContainer::eventFilter(QObject *watched, QEvent *event)
{
    if (event->type() == QEvent::KeyPress) {
        const auto *key = static_cast<QKeyEvent *>(event);
        bool handled = false;
        guarded(this, [&] { handled = ZVPreview1->KeyDown(key->key(), key->modifiers()); });
        if (handled)
            return true;
    }
    return TZVStoredPosForm::eventFilter(watched, event);
}
