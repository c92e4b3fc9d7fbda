#include "modules/reports/reportplugin_view.h"
#include "controls/layout.h"
#include "core/base/files.h"
#include "core/base/msgdialogs.h"
#include "reports/printdialog.h"
#include "reports/viewer.h"
#include "reports/zvreport.h"

TRpPlugInView::TRpPlugInView(QWidget *parent) : QWidget(parent), viewer_(new TppViewer)
{
    QToolBar *const tbPreview = MakeViewerBar(viewer_, tr("Page height (H)"), tr("Page width (B)"));
    tbPreview->setObjectName("tbPreview");
    setLayout(ui::areas(tbPreview, viewer_));
    setFocusProxy(viewer_);
}

void TRpPlugInView::ShowArchive(const QString &fileName)
{
    reader_.SetArchiveFileName(fileName);
    viewer_->SetReport(&reader_);
}

void TRpPlugInView::Print()
{
    TZVppPrintDialog::SetHidePreview(true);
    reader_.allowPrintToFile = true;
    CallWithMaskedFPU([this] { reader_.Print(); });
}

TfrmReportPluginView::TfrmReportPluginView(QWidget *parent) : TZVToolFrame(parent), view_(new TRpPlugInView)
{
    setWindowTitle(tr("View report"));
    helpContext = 117004;
    QAction *const btnClose = ui::action("btnClose", tr("Close"), "close");
    setLayout(ui::areas(ui::toolBar({btnClose}), view_));
    on(btnClose, &QAction::triggered, this, &TfrmReportPluginView::CloseFrame);
}

TfrmReportPluginView::~TfrmReportPluginView()
{
    delete view_;
    QFile::remove(archiveFile_);
}

void TfrmReportPluginView::InitFrame()
{
    TZVToolFrame::InitFrame();
    commandText.clear();                // the file goes with the frame, so no layout can open it again
    const TZVModuleParamCommand command(GetCommandParams());
    viewState = command.GetViewState();
    const QString fileName = command.params.GetValue("RepFile");
    setWindowTitle(command.params.GetValue("RepName") + tr(" Report"));
    templateName_ = command.params.GetValue("RepTemplName");
    // Macros and outside programs can send this command too, with any file of the user.
    if (!IsOwnTempFile(fileName, "rep")) {
        MessageDlgDefault(tr("Cant find report at: ") + fileName, mtInformation, mbOK);
        return;
    }
    archiveFile_ = fileName;
    SetCanPrint(GetFileSizeOf(fileName) > 0);
    if (CanPrint())
        view_->ShowArchive(fileName);
    else
        MessageDlgDefault(tr("No report was generated!"), mtInformation, mbOK);
    view_->setFocus();
}

void TfrmReportPluginView::Print()
{
    view_->Print();
    LogPrintout(GetParty(), "ReportPlugin", templateName_);
}

#include "moc_reportplugin_view.cpp"
