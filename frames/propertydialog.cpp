#include "frames/propertydialog.h"
#include "controls/layout.h"

TfrmProperty::TfrmProperty(QWidget *owner) : TZVStoredPosForm(owner, "frmProperty"), lvProperties_(new QTreeWidget)
{
    lvProperties_->setObjectName("lvProperties");
    lvProperties_->setHeaderLabels({tr("Name"), tr("Value")});
    lvProperties_->setRootIsDecorated(false);
    lvProperties_->setAllColumnsShowFocus(true);
    QPushButton *const btnClose = ui::button("btnClose", tr("Close"));
    btnClose->setDefault(true);
    on(btnClose, &QPushButton::clicked, this, &QDialog::reject);
    setLayout(ui::column(lvProperties_, ui::buttons(btnClose)));
    resize(400, 300);
}

void TfrmProperty::SetProperties(const QStringList &lines)
{
    lvProperties_->clear();
    for (const QString &line : lines) {
        const qsizetype equals = line.indexOf('=');
        new QTreeWidgetItem(lvProperties_, equals < 0 ? QStringList{line} : QStringList{line.left(equals), line.mid(equals + 1)});
    }
    lvProperties_->resizeColumnToContents(0);
}

#include "moc_propertydialog.cpp"
