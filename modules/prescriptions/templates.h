#pragma once
#include "core/base/record.h"
#include "core/session/ask.h"

// Drug templates stand in groups, in lists that are a user's own or everybody's.

struct TemplateList {
    int listID = 0;
    QString name;
    UserID userID;                      // none: a common list
    int version = 0;

    static constexpr auto Fields()
    {
        return std::tuple{Field{"ListID", &TemplateList::listID}, Field{"Name", &TemplateList::name}, Field{"UserID", &TemplateList::userID},
                          Field{"RowVersion", &TemplateList::version}};
    }
};

// A group, or what every country's template says of its drug.
struct TemplateItem {
    int itemID = 0, listID = 0, parentItemID = 0;
    bool folder = false;
    QString name, drugName, strength, form, dosage;

    static constexpr auto Fields()
    {
        using R = TemplateItem;
        return std::tuple{Field{"ItemID", &R::itemID}, Field{"ListID", &R::listID}, Field{"ParentItemID", &R::parentItemID},
                          Field{"Folder", &R::folder}, Field{"Name", &R::name}, Field{"DrugName", &R::drugName},
                          Field{"Strength", &R::strength}, Field{"Form", &R::form}, Field{"Dosage", &R::dosage}};
    }
};

// Pictures of Common_Images16
enum TemplateImage { tiGroup = 4, tiCommonList = 16, tiPrivateList = 18, tiOpenGroup = 19 };

// Where a country's templates are kept.
struct TemplateServer {
    std::function<Recordset(UserID)> lists;
    std::function<Recordset(const QString &listIDs)> items;
    std::function<Recordset(int id)> list, item;        // an id below 1: the fields for a new one
    std::function<int(const Recordset &)> saveList, saveItem;
    std::function<void(int id, int version)> deleteList, deleteItem;        // the version of the list

    template<class I> static TemplateServer Of(Recordset (I::*getItems)(const Ticket &, const QString &))
    {
        return {[](UserID user) { return Ask(&I::GetTemplateLists, user); },
                [=](const QString &ids) { return Ask(getItems, ids); },
                [](int id) { return id > 0 ? Ask(&I::GetTemplateList, id) : Ask(&I::NewTemplateList); },
                [](int id) { return id > 0 ? Ask(&I::GetTemplateItem, id) : Ask(&I::NewTemplateItem); },
                [](const Recordset &rows) { return Ask(&I::SaveTemplateList, rows); },
                [](const Recordset &rows) { return Ask(&I::SaveTemplateItem, rows); },
                [](int id, int version) { Ask(&I::DeleteTemplateList, id, version); },
                [](int id, int version) { Ask(&I::DeleteTemplateItem, id, version); }};
    }

    std::vector<TemplateList> ListsOfUser() const;      // who is logged in: his own first, then the common ones
    int AddList(const QString &name, UserID owner) const;
    Recordset NewItem(int listID, int parentItemID) const;      // one row, to be filled and saved
};
