#pragma once
#include "core/base/recordset.h"
#include "frames/addresses/addresslist.h"

class TZVAddressPropFrame;

// Lets the user choose an address of the address book, or a person there. It also reads single fields of addresses and persons, also
// without being shown.
//     TZVAddressFormList dialog(this);
//     if (dialog.ShowModal() == mrOk)
//         edtName->setText(dialog.GetAddressField(dialog.ChosenAddressID, "Name"));
class TZVAddressFormList : public TZVStoredPosForm {
    Q_OBJECT

public:
    explicit TZVAddressFormList(QWidget *owner = nullptr);

    // Before it is shown: only these addresses, unless the user wants to see all
    QList<AddressID> AddressFilter;
    QString FilterCaption;

    AddressID ChosenAddressID;                          // after OK
    int ChosenPersonID = -1;                            // -1: the address itself

    QString GetAddressField(AddressID address, const char *field);         // empty for an unknown address
    QString GetPersonField(int person, const char *field);

protected:
    void showEvent(QShowEvent *event) override;

private:
    void ShowAddress(AddressID address);
    void EditAddress(AddressID address);
    bool Choose();

    TZVAddressListFrame *const list_;
    QAction *btnEdit;
    QMap<QByteArray, QLabel *> values_;                 // of the selected address, by field
    Recordset address_, person_;                        // the last one of each that was read
};

// Edits an address in a dialog, or makes a new one.
class TZVAddressFormEdit : public TZVStoredPosForm {
    Q_OBJECT

public:
    TZVAddressFormEdit(QWidget *owner, AddressID address, int group = -1, int person = -1);     // the group is proposed for a new one

    bool InitDialog();                                  // before it is shown; false: there is no such address, and the user was told

private:
    TZVAddressPropFrame *const frame_;
};
