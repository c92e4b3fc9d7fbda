#pragma once
#include "core/session/links.h"

// The records that are linked to what is edited, below the casebooks that hold them. Nodes are counted in the order of the tree; their
// numbers hold as long as nothing is added or removed.
class TZVAttatchmentTree : public QTreeWidget {
    Q_OBJECT
public:
    enum NodeKind { NoNode, CaseBookNode, DataRowNode };
    struct NodeInfo {
        NodeKind kind = NoNode;
        CaseBookID caseBookID;
        DataRowID dataRowID;                            // 0 on a casebook
        TModuleID moduleID = miNone;
        PatientID patientID;
        bool isLink = false;                            // a record, or a casebook that is linked itself
    };

    explicit TZVAttatchmentTree(QWidget *parent = nullptr);

    void AddLink(const TZVDataRowLink &link);           // nothing twice; a link without record is the casebook itself
    void DeleteNode(int index);                         // with what stands below it
    NodeInfo GetNodeInfo(int index) const;              // NoNode for a number outside the tree
    int GetSelectedIndex() const;                       // -1 for none
    int GetNodeCount() const;
    // A casebook stays when its last link is deleted; at first on.
    void SetKeepCaseBooks(bool on) { keepCaseBooks_ = on; }

private:
    QTreeWidgetItem *Node(int index) const;
    bool keepCaseBooks_ = true;
};
