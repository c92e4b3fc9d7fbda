#include "frames/selectusersdialog.h"
#include "controls/layout.h"

TfrmSelectUsers::TfrmSelectUsers(QWidget *owner)
    : TZVStoredPosForm(owner, "frmSelectUsers"), frame_(new TframeSelectUsers)
{
    using namespace ui;
    setWindowTitle(tr("Select users"));
    helpContext = HelpContext(frame_->helpContext);
    useStoredSize = false;                              // it is as wide as the lists that its caller wants
    setLayout(column(frame_, ButtonRow({.okCaption = tr("&OK")})));
}

void TfrmSelectUsers::SetEditable(bool on)
{
    frame_->SetEditable(on);
    OKButton()->setEnabled(on);
}

void TfrmSelectUsers::showEvent(QShowEvent *event)
{
    if (!event->spontaneous())
        guarded(this, [this] { frame_->Prepare(); });
    TZVStoredPosForm::showEvent(event);
}

#include "moc_selectusersdialog.cpp"
