#pragma once
#include "core/base/recordset.h"
#include "frames/addresses/addresslist.h"
#include "modules/record/recordsettings.h"

// The groups of the address book are changed at once, whatever happens to the rest of the dialog.
class TZVAddressSettingsFrame : public RecordSettings<TZVAddressSettings> {
    Q_OBJECT

public:
    static constexpr int groupsChanged = 1;             // what the module's frames are told

    explicit TZVAddressSettingsFrame(QWidget *parent);
    void LoadSettings() override;

private:
    void SettingsGroupChanged();
    void NewGroup();
    void EditGroup();
    void DeleteGroup();
    QString AskName(const QString &title, const QString &name = {});        // empty: cancelled
    void StoreGroup(const Recordset &group);

    TZVAddressGroup *const groups_;
    QPushButton *const btnEdit, *const btnDelete;
};
