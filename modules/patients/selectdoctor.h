#pragma once
#include "core/base/ids.h"
#include "core/base/recordset.h"
#include "framework/storedposform.h"

// Chooses the family doctor: a unit and, if he is known, one of its users.
class TSelectUnitAndUser : public TZVStoredPosForm {
    Q_OBJECT

public:
    enum { Deleted = 5 };                               // the result when the patient is to have none

    TSelectUnitAndUser(QWidget *owner, UserID user, UnitID unit);
    UnitID GetUnitID() const { return UnitID(ComboBoxUnit->currentData().toInt()); }
    UserID GetUserID() const { return UserID(ComboBoxUser->currentData().toInt()); }

private:
    void ShowUnit();

    QComboBox *const ComboBoxUnit, *const ComboBoxUser;
    QLabel *const lblAddress_, *const LabelTitle;
    QGroupBox *grpUser_;
    Recordset units_, users_;
    UserID user_;
};
