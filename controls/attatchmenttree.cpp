#include "controls/attatchmenttree.h"
#include "controls/style.h"
#include "core/session/framedata.h"

namespace {
class LinkNode : public QTreeWidgetItem {
public:
    LinkNode(const TZVDataRowLink &link, TZVAttatchmentTree::NodeKind kind, const QString &text, const char *icon)
        : QTreeWidgetItem({text}), link(link), kind(kind)
    {
        setIcon(0, Icon(icon));
    }
    const TZVDataRowLink link;
    const TZVAttatchmentTree::NodeKind kind;
};

LinkNode *Find(QTreeWidgetItem *parent, const TZVDataRowLink &link, bool caseBook)
{
    for (int i = 0; i < parent->childCount(); ++i) {
        auto *node = static_cast<LinkNode *>(parent->child(i));
        if (node->link.caseBookID == link.caseBookID && (caseBook || node->link.dataRowID == link.dataRowID))
            return node;
    }
    return nullptr;
}
}

TZVAttatchmentTree::TZVAttatchmentTree(QWidget *parent) : QTreeWidget(parent)
{
    setHeaderHidden(true);
    setUniformRowHeights(true);
}

void TZVAttatchmentTree::AddLink(const TZVDataRowLink &link)
{
    TZVFrameData *session = FrameData();
    LinkNode *caseBook = Find(invisibleRootItem(), link, true);
    if (!caseBook) {
        caseBook = new LinkNode(link, CaseBookNode, session ? session->GetCaseBookName(link.caseBookID) : QString(), "casebook");
        addTopLevelItem(caseBook);
    }
    if (!link.dataRowID || Find(caseBook, link, false))
        return;
    QString text = GetLinkText(link);
    if (text.isEmpty() && session)
        text = session->GetModuleCaption(link.moduleID);
    caseBook->addChild(new LinkNode(link, DataRowNode, text, "clip"));
    caseBook->setExpanded(true);
}

QTreeWidgetItem *TZVAttatchmentTree::Node(int index) const
{
    QTreeWidgetItemIterator node(const_cast<TZVAttatchmentTree *>(this));
    while (*node && index-- > 0)
        ++node;
    return index < -1 ? nullptr : *node;
}

void TZVAttatchmentTree::DeleteNode(int index)
{
    QTreeWidgetItem *node = Node(index);
    QTreeWidgetItem *caseBook = node ? node->parent() : nullptr;
    delete node;
    if (caseBook && caseBook->childCount() == 0 && !keepCaseBooks_)
        delete caseBook;
}

TZVAttatchmentTree::NodeInfo TZVAttatchmentTree::GetNodeInfo(int index) const
{
    const auto *node = static_cast<LinkNode *>(Node(index));
    if (!node)
        return {};
    const bool isRow = node->kind == DataRowNode;
    return {node->kind, node->link.caseBookID, isRow ? node->link.dataRowID : DataRowID(), node->link.moduleID, node->link.patientID,
            isRow || node->childCount() == 0};
}

int TZVAttatchmentTree::GetSelectedIndex() const
{
    int index = 0;
    for (QTreeWidgetItemIterator node(const_cast<TZVAttatchmentTree *>(this)); *node; ++node, ++index)
        if ((*node)->isSelected())
            return index;
    return -1;
}

int TZVAttatchmentTree::GetNodeCount() const
{
    int count = 0;
    for (QTreeWidgetItemIterator node(const_cast<TZVAttatchmentTree *>(this)); *node; ++node)
        ++count;
    return count;
}
