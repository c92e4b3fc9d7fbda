#pragma once
#include "modules/prescriptions/templates.h"

class TZVTreeList;
class TZVTreeListRow;

// The page "Drug templates" of a drug search: the templates of one list, flat or in their groups.
class TemplatePicker : public QWidget {
    Q_OBJECT

public:
    // Name, drug name, strength, form and dosage are its first columns; the owner adds his own and fills them.
    TemplatePicker(const TemplateServer &server, int chosenList, bool showsGroups);

    TZVTreeList *const cxTreeListTemplate;
    std::function<void(const Recordset &items)> OnLoad;         // before the rows are made
    std::function<void(TZVTreeListRow &row, const Recordset &item)> OnFillRow;

    void LoadTemplates();
    bool IsLoaded() const { return isLoaded_; }
    void ReloadTemplates();                             // the lists too
    int ChosenList() const;                             // -1: none
    bool ShowsGroups() const { return cbShowTemplateTree->isChecked(); }
    Recordset FocusedTemplate() const;                  // on its row; closed for a group or nothing
    QList<int> TakeChosen();                            // in the order in which they were selected; throws when one is not as it is listed

signals:
    void Chosen();
    void FocusMoved();

private:
    void LoadTemplateGroups(int chosenList);
    void AddItems(TZVTreeListRow *parent, int parentItemID);
    void SelectionChanged();

    const TemplateServer server_;
    QCheckBox *const cbShowTemplateTree;
    QComboBox *const cmbTemplateGroupCx;
    Recordset rows_;
    std::vector<TemplateItem> items_;                   // the same
    QList<int> selected_;
    bool isLoaded_ = false;
};
