#pragma once
#include "core/base/datetime.h"
#include "core/facade/types.h"

enum TSettingDataType { sdString = 1, sdInteger, sdBinary, sdKey };
using TZVVarArray = QVariantList;

// A node of the settings tree. Paths are names joined by "\", read without regard to case; empty parts are skipped.
class TRegItem {
public:
    explicit TRegItem(const QString &name, TSettingDataType type = sdKey) : name_(name), type_(type) {}
    TRegItem(const TRegItem &) = delete;
    TRegItem &operator=(const TRegItem &) = delete;

    const QString &Name() const { return name_; }
    const QVariant &Value() const { return value_; }
    TSettingDataType DataType() const { return type_; }
    TRegItem *Parent() const { return parent_; }
    DateTime TimeStamp() const { return timeStamp_; }   // of the last change
    bool IsModified() const { return modified_; }

    TRegItem *FindItem(const QString &path);            // nullptr when a part is missing
    const TRegItem *FindItem(const QString &path) const { return const_cast<TRegItem *>(this)->FindItem(path); }
    bool TryFindItem(const QString &path, TRegItem *&item) { return (item = FindItem(path)); }
    // Creates what is missing when asked to; afterwards the flag tells whether it did. In the last name "[]" becomes the next free index.
    TRegItem *GetItem(const QString &path, bool &create);
    TRegItem *GetItem(const QString &path);             // creates it
    int Count() const { return int(children_.size()); }
    TRegItem *GetChild(int index) const { return children_.at(size_t(index)).get(); }
    void DeleteItem(const QString &path);

    // Only a real change marks the item and all above it: a marked branch is written at logout.
    void SetValue(const QVariant &value);
    void SetDataType(TSettingDataType type);
    void SetModified(bool modified) { modified_ = modified; }

    QString GetValueAsString() const;                   // empty for binary values and keys
    std::unique_ptr<TRegItem> CloneItem(const QString &path = {}) const;        // a new key when there is none

    bool ReadValueList(const QString &path, TZVVarArray &values) const;         // a text, parted at ";"
    QList<int> ReadValueList(const QString &path, const QString &standard) const;       // the same as numbers
    void WriteValueList(const QString &path, const TZVVarArray &values);

    // The form in which branches are stored. Reading throws SettingsError for what is none.
    QByteArray SaveXML() const;
    static std::unique_ptr<TRegItem> LoadXML(const QByteArray &xml);
    // Makes in a tree the changes that were made here since it was read. What others have stored meanwhile stays.
    void ApplyChangesTo(TRegItem &other) const;
    void ChangesAreStored();
    void TakeValues(const TRegItem &stored);            // newer ones, into the same nodes; what was changed here stays
    TRegItem *Attach(std::unique_ptr<TRegItem> branch); // below a root; changes nothing in it

private:
    TRegItem *Child(QStringView name) const;
    void Changed();
    bool HasChanges() const;
    bool HasValue() const;                              // itself or below

    QString name_;
    QVariant value_;
    TSettingDataType type_;
    TRegItem *parent_ = nullptr;
    DateTime timeStamp_;
    bool modified_ = false;
    // What differs from the store. A copy keeps this, but not the mark.
    bool changed_ = false;
    QStringList deleted_;
    std::vector<std::unique_ptr<TRegItem>> children_;
};

// A stored branch that cannot be read. It is never overwritten.
class SettingsError : public Error {
public:
    using Error::Error;
};

// Booleans stand there as 1, 0, "-1", "0", "True" and "False".
bool SettingToBool(const QVariant &value, bool standard);

// What a login gives. The ticket has no text form, so the record cannot be printed with it.
struct TUserRec {
    QString host;
    Ticket ticket;
    AnyUserID userID;               // at login the user data id
    UnitID unitID;
    QString sessionText;            // lines of a key, one separator character and a value
    QString loginName;              // empty after single sign-on
};

// Where the branches of the tree lie: "db..." on the server, the others in files of the user or of this computer.
class TZVSettings {
public:
    TZVSettings();
    void SetUserRec(const TUserRec &user) { user_ = user; }
    TRegItem *GetRoot() { return root_.get(); }

    void SetLoginName(const QString &name);             // reads that branch before there is a session
    // Belongs to this object. A damaged branch is reported to the error handler and is empty here: the user can work without it.
    TRegItem *LoadAll();
    std::unique_ptr<TRegItem> LoadItem(const QString &path, bool wrap);         // wrap: under a root, so that paths begin with the branch
    void SaveAll(TRegItem &root);                       // every changed branch, whatever happens to the others; then throws the first error
    void SaveDbItemByName(TRegItem &item);              // marked or not

private:
    std::unique_ptr<TRegItem> LoadBranch(const QString &name) const;    // nullptr: nothing stored yet
    void SaveBranch(TRegItem &branch) const;

    TUserRec user_;
    std::unique_ptr<TRegItem> root_;
};

std::unique_ptr<TRegItem> LoadSettingsForUser(const TUserRec &user, const QString &path, bool root);
