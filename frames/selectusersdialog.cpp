#include "frames/selectusersdialog.h"
#include "controls/layout.h"

TfrmSelectUsers::TfrmSelectUsers(QWidget *owner)
    : TZVStoredPosForm(owner, "frmSelectUsers"), frame_(new TframeSelectUsers)
{
    using namespace ui;
    setWindowTitle(tr("Select users"));
    helpContext = HelpContext(frame_->helpContext);
    useStoredSize = false;                              // the width depends on the lists that the caller asks for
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
