#include "shell/window/closecasebook.h"
#include "controls/layout.h"
#include "controls/style.h"
#include "core/session/party.h"
#include "framework/container.h"

TfrmVerifyMultiClose::TfrmVerifyMultiClose(QWidget *owner, const QList<TZVFramesetContainer *> &containers, const QList<int> &indexes, int active)
    : TZVStoredPosForm(owner, "frmVerifyMultiClose"), chkCaseBook(new QListWidget)
{
    using namespace ui;
    helpContext = HelpContext(14);
    setWindowTitle(tr("Close casebook"));
    chkCaseBook->setObjectName("chkCaseBook");
    for (const int index : indexes) {
        const TZVParty &party = *containers[index]->GetParty();
        auto *const line = new QListWidgetItem(party.IsEditing() ? Icon("casebook", "dot") : Icon("casebook"),
                                               party.GetFrameData()->GetCaseBookName(party.GetCaseBookID()), chkCaseBook);
        line->setData(Qt::UserRole, index);
        line->setCheckState(index == active ? Qt::Checked : Qt::Unchecked);
    }
    chkCaseBook->setCurrentRow(0);
    QPushButton *const btnNo = button("btnNo", tr("Close selec&ted")), *const btnYes = button("btnYes", tr("Close &all"));
    setLayout(column(tr("These casebooks are open for this patient. Which one(s) do you want to close?"), chkCaseBook,
                     ButtonRow({.okName = nullptr, .first = {btnNo, btnYes}})));
    // Who does not look types the next patient's number, Enter, and then his note: into the casebook that stays open.
    for (QPushButton *const one : findChildren<QPushButton *>())
        one->setAutoDefault(false);
    on(btnNo, &QPushButton::clicked, this, [this] { done(GetSelectedContainers().isEmpty() ? mrCancel : mrNo); });
    on(btnYes, &QPushButton::clicked, this, [this] { done(mrYes); });
}

QList<int> TfrmVerifyMultiClose::GetSelectedContainers() const
{
    QList<int> indexes;
    for (int i = 0; i < chkCaseBook->count(); ++i)
        if (chkCaseBook->item(i)->checkState() == Qt::Checked)
            indexes << chkCaseBook->item(i)->data(Qt::UserRole).toInt();
    return indexes;
}

#include "moc_closecasebook.cpp"
