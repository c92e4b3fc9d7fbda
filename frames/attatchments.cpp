#include "frames/attatchments.h"
#include "controls/layout.h"
#include "controls/secondclick.h"
#include "core/session/framedata.h"
#include "framework/macrocommand.h"

TfrmAttatchments::TfrmAttatchments(QWidget *parent)
    : QWidget(parent), Tree(new TZVAttatchmentTree), btnOpen_(ui::button("btnOpen", tr("Open"))), btnPaste_(ui::button("btnPaste", tr("Paste"))),
      btnDelete_(ui::button("btnDelete", tr("Delete")))
{
    Tree->setObjectName("tvAttatchments");
    Tree->setAccessibleName(tr("Linked attachments"));
    Tree->setExpandsOnDoubleClick(false);               // a double click opens the record
    QVBoxLayout *const all = ui::column(Tree, ui::row(btnOpen_, btnPaste_, btnDelete_));
    all->setContentsMargins(0, 0, 0, 0);
    setLayout(all);
    setFocusProxy(Tree);
    for (QPushButton *const tool : {btnOpen_, btnPaste_, btnDelete_})
        tool->setFocusPolicy(Qt::TabFocus);             // a click leaves the focus in the text: with the focus here the next blank would paste again
    on(Tree, &QTreeWidget::itemSelectionChanged, this, &TfrmAttatchments::UpdateButtons);
    on(Tree, &QTreeWidget::itemActivated, this, &TfrmAttatchments::btnOpenClick);
    on(btnOpen_, &QPushButton::clicked, this, &TfrmAttatchments::btnOpenClick);
    on(btnPaste_, &QPushButton::clicked, this, &TfrmAttatchments::btnPasteClick);
    on(btnDelete_, &QPushButton::clicked, this, &TfrmAttatchments::btnDeleteClick);
    UpdateButtons();
}

void TfrmAttatchments::SetViewState(TViewState state)
{
    viewState_ = state;
    UpdateButtons();
}

void TfrmAttatchments::SetReadOnly(bool on)
{
    readOnly_ = on;
    UpdateButtons();
}

void TfrmAttatchments::UpdateButtons()
{
    if (updates_)
        return;
    const bool selected = Tree->GetSelectedIndex() >= 0;
    btnOpen_->setEnabled(selected);
    btnDelete_->setEnabled(selected && !IsReadOnly());
    btnPaste_->setEnabled(!IsReadOnly() && !CopiedLinks().isEmpty());
}

void TfrmAttatchments::btnPasteClick()
{
    PasteLinks(CopiedLinks());
}

bool TfrmAttatchments::PasteLinks(const TZVDataRowLinkList &links)
{
    if (IsReadOnly())
        return links.isEmpty();
    bool pasted = false, refused = false;
    if (!patientID)
        patientID = links.GetPatient();
    for (const TZVDataRowLink &link : links) {
        // Only records of this patient are taken, and none without a patient.
        const bool fits = patientID && link.patientID == patientID;
        (fits ? pasted : refused) = true;
        if (fits && (link.dataRowID || link.caseBookID || link.caseBookID == patientAdministration))      // a copied message names only the patient
            Tree->AddLink(link);
    }
    if (refused)
        QApplication::beep();
    UpdateButtons();
    if (pasted)
        emit OnLinksPasted();
    return pasted || !patientID || links.isEmpty();
}

void TfrmAttatchments::ClearLinks()
{
    const QSignalBlocker quiet(Tree);
    Tree->clear();
    UpdateButtons();
}

bool TfrmAttatchments::NextLinkIndex(int &index) const
{
    while (++index < Tree->GetNodeCount())
        if (Tree->GetNodeInfo(index).isLink)
            return true;
    return false;
}

void TfrmAttatchments::BeginUpdate()
{
    if (!updates_++)
        Tree->setUpdatesEnabled(false);
}

void TfrmAttatchments::EndUpdate()
{
    if (--updates_ > 0)
        return;
    Tree->setUpdatesEnabled(true);
    UpdateButtons();
}

void TfrmAttatchments::btnOpenClick()
{
    const TZVAttatchmentTree::NodeInfo node = Tree->GetNodeInfo(Tree->GetSelectedIndex());
    if (node.kind == TZVAttatchmentTree::NoNode)
        return;
    TZVMacroCommand command({node.caseBookID, node.patientID ? node.patientID : patientID});         // a stored link names only the record
    if (node.kind == TZVAttatchmentTree::DataRowNode) {
        command.module = TZVOpenModuleCommand(node.moduleID, mcView);
        command.module.param.SetViewState(vsView);
        command.module.param.SetDataRowID(node.dataRowID);
    }
    emit OnOpenLink(command.GetText());
}

void TfrmAttatchments::btnDeleteClick()
{
    Tree->DeleteNode(Tree->GetSelectedIndex());
    SecondClickGuard::CommandDone();
    UpdateButtons();
    Tree->setFocus();
    emit OnLinksChanged();
}

#include "moc_attatchments.cpp"
