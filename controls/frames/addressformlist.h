#pragma once
#include "core/base/ids.h"
#include "core/base/recordset.h"
#include "framework/storedposform.h"

// Lets the user choose an address of the address book. It also reads single fields of addresses and persons, also without being shown.
//     TZVAddressFormList dialog(this);
//     if (dialog.ShowModal() == mrOk)
//         edtName->setText(dialog.GetAddressField(dialog.ChosenAddressID, "Name"));
class TZVAddressFormList : public TZVStoredPosForm {
    Q_OBJECT

public:
    explicit TZVAddressFormList(QWidget *owner = nullptr);

    AddressID ChosenAddressID;                          // after OK
    int ChosenPersonID = -1;                            // -1: the address itself

    QString GetAddressField(AddressID address, const char *field);         // empty for an unknown address
    QString GetPersonField(int person, const char *field);

protected:
    void showEvent(QShowEvent *event) override;

private:
    void Search();
    Recordset addresses_, address_, person_;            // the register, and the last one of each that was read
};
