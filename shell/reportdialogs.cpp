#include "shell/reportdialogs.h"
#include "controls/layout.h"

TZVReportDialog::TZVReportDialog() : TZVStoredPosForm(nullptr, "ReportDialog"), lbReportList_(new QListWidget)
{
    setWindowTitle(tr("Print"));
    helpContext = HelpContext(103);
    lbReportList_->setObjectName("lbReportList");
    auto *btnPrint = ui::button("btnPrint", tr("&Print")), *btnClose = ui::button("btnClose", tr("Close")), *btnHelp = ui::button("btnHelp", tr("Help"));
    btnDesign_ = ui::button("btnDesign", tr("&Design"));
    btnPrint->setDefault(true);
    setLayout(ui::column(lbReportList_, ui::buttons(btnPrint, btnDesign_, btnClose, btnHelp)));
    on(btnPrint, &QPushButton::clicked, this, [this] {
        if (const QListWidgetItem *item = lbReportList_->currentItem(); item && print_)
            print_(item->data(Qt::UserRole).toInt(), item->text());
        done(mrOk);
    });
    on(lbReportList_, &QListWidget::itemDoubleClicked, btnPrint, &QPushButton::click);
    on(btnDesign_, &QPushButton::clicked, this, [this] { done(mrYes); });
    on(btnClose, &QPushButton::clicked, this, &QDialog::reject);
    on(btnHelp, &QPushButton::clicked, this, &TZVStoredPosForm::ShowHelp);
}

void TZVReportDialog::AddReport(int reportDef, const QString &name)
{
    auto *item = new QListWidgetItem(name, lbReportList_);
    item->setData(Qt::UserRole, reportDef);
    if (lbReportList_->count() == 1)
        lbReportList_->setCurrentRow(0);
}
