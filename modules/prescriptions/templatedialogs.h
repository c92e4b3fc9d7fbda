#pragma once
#include "framework/storedposform.h"
#include "modules/prescriptions/templates.h"

class TZVTreeList;
class TZVTreeListRow;

// The two links below a drug line.
class TZVFrameManageTemplate : public QWidget {
    Q_OBJECT

public:
    TZVFrameManageTemplate();
    void SetTemplate(int itemID, bool isCommon);        // that the line was made from

signals:
    void StoreTemplate(int itemID);                     // -1: as a new one

private:
    QLabel *const lblUpdateDrugTemplate;
    int itemID_ = 0;
};

class TZVFormPrescEditTemplate : public TZVStoredPosForm {
    Q_OBJECT

public:
    TZVFormPrescEditTemplate(QWidget *owner, const QString &prompt, const QString &name);
    QString Name() const { return edtName->text(); }

private:
    QLineEdit *const edtName;
};

// A drug line that is kept to be prescribed again, with its name and place. None when the template has been deleted.
template<class T> std::optional<T> ReadTemplate(const Recordset &item)
{
    if (item.RecordCount() != 1)
        return {};
    auto line = FromRow<T>(item);
    line.itemID = item.Int("ItemID");
    line.parentItemID = item.Int("ParentItemID");
    line.isCommon = !item.Int("UserID");
    line.name = item.Text("Name");
    line.iteration = std::max(1, line.iteration);
    return line;
}

// "Manage drug templates": lists and groups at the left, the templates of one of them at the right.
class ManageTemplatesDialog : public TZVStoredPosForm {
    Q_OBJECT

public:
    // The template of a drug line, which the user may store.
    struct Offered {
        QString name;
        int itemID = 0, parentItemID = 0;               // of the one that the line was made from
        std::function<void(Recordset &item)> write;     // all but its name and place

        template<class T> static std::optional<Offered> Of(const std::optional<T> &line)
        {
            return line ? std::optional(Offered{line->name, line->itemID, line->parentItemID, [line](Recordset &item) { line->WriteTo(item); }})
                        : std::nullopt;
        }
    };

    // Stores the line over that template once the user has said so; without one all are shown. True when the templates have changed.
    bool Manage(int itemID);
    void setVisible(bool visible) override;

protected:
    ManageTemplatesDialog(QWidget *owner, const char *name, const TemplateServer &server, const std::optional<Offered> &offered);

    // Without these the three entries of the menu are off.
    std::function<void(const TemplateList &list)> exportList;
    std::function<void(UserID owner)> importLists;      // none: as common lists
    void Changed(int listID = 0, int itemID = 0);       // reads all again, and focuses this list or group

    const TemplateServer server;
    bool allMayAdd = false;                             // a common list, which he then sees until the dialog is closed

private:
    struct Place {
        int listID = 0, itemID = 0;                     // no item: the list itself
        QString name;
        bool isOwn = false;
        int version = 0;                                // of the list
    };
    void Load(int listID, int itemID);
    void AddGroups(TZVTreeListRow *node, const Place &place);
    std::optional<Place> Focused() const;
    void ShowFolder();
    QString AskName(const QString &title, const QString &proposed, bool ofList);
    void NewList(bool isCommon);
    void NewGroup();
    void EditFolder();
    void DeleteFolder();
    void EditTemplate();
    void DeleteTemplate();
    void SaveNewTemplate();
    void StoreTemplate(int itemID);                     // over that one, or as a new one in the focused group
    void MoveDragged(const Place &to);
    void Rename(int itemID, const QString &name);

    std::optional<Offered> offered_;
    TZVTreeList *const TreeListFolder, *const TreeListItem;
    QAction *tbSaveItem, *miNewCommonList, *miNewGroup, *miEdit, *miDelete, *miExport, *miImportPrivate, *miImportCommon;
    std::vector<TemplateItem> items_;
    QList<int> dragged_, madeLists_;
    bool changed_ = false;
};
