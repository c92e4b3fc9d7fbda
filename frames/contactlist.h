#pragma once
#include "controls/lists/treelist.h"
#include "core/base/ids.h"
#include "core/base/recordset.h"

// Lets the user choose the type of a contact; the casebook's favourites stand first.
class TZvFrameContacts : public QWidget {
    Q_OBJECT

public:
    explicit TZvFrameContacts(QWidget *parent = nullptr);

    void SetDataSet(const Recordset &types) { types_ = types; }         // TermID, TermName, Description, Favorite
    void FillList(TermID stored = {}, const QString &name = {});        // the stored one is there too, when it is not offered any more
    TermID GetSelectedTermID() const;                   // none for a heading
    QString GetSelectedName() const;
    bool SelectTerm(TermID id);                         // false, and nothing is selected, when it is not in the list

    TZVTreeList *const cxTLContacts;
    QCheckBox *const cbxRemember;

private:
    Recordset types_;
};
