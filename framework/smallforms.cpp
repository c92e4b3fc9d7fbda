#include "framework/smallforms.h"
#include "controls/layout.h"
#include "core/base/version.h"

namespace {
QPointer<TDimmerForm> dimmer;
}

TModalResult TZVMsgBox::ShowModal() const
{
    return MessageDlgCaption(tr("Open casebook"), text, mtConfirmation, mbOK | mbCancel, HelpContext(), mbOK);
}

// A child of the main window. As a window of its own it would hide everything on desktops without transparency.
TDimmerForm::TDimmerForm(QWidget *mainForm) : QWidget(mainForm)
{
    setAttribute(Qt::WA_TransparentForMouseEvents);
    setFocusPolicy(Qt::NoFocus);
    hide();
    dimmer = this;
}

TDimmerForm *TDimmerForm::Instance()
{
    return dimmer;
}

void TDimmerForm::ShowOverMainForm()
{
    // No window is active for a moment when one dialog follows another.
    if (alpha_ == 0 || (QApplication::activeWindow() && !parentWidget()->isActiveWindow()))
        return;
    setGeometry(parentWidget()->rect() | QRect({}, screen()->size()));          // after the login the window still grows
    raise();
    show();
}

void TDimmerForm::paintEvent(QPaintEvent *)
{
    QPainter(this).fillRect(rect(), QColor(0, 0, 0, alpha_));
}

TfrmFrameInterface::TfrmFrameInterface(QWidget *owner, const QString &name, const QString &caption) : TZVStoredPosForm(owner, name)
{
    setWindowTitle(caption);
}

void TfrmFrameInterface::SetFrame(QWidget *frame)
{
    setLayout(ui::areas(frame));
    if (QWidget *const chosen = frame->focusWidget())       // the field that the frame has chosen for the focus; otherwise the first field gets it
        chosen->setFocus();
}

void TAboutBox::ShowModal()
{
    MessageDlgCaption(tr("About ZRK"), "ZRK\n" + GetExeFileVersion(), mtCustom, mbOK, HelpContext(), mbOK);
}

TDebugMenu::TDebugMenu(QWidget *owner) : TZVStoredPosForm(owner, "DebugMenu"), menu_(new QMenuBar)
{
    setLayout(ui::areas(menu_, ui::stretch()));
}
