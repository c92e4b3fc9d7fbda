#pragma once
#include "frames/addresses/addressgroup.h"
#include "frames/rowspage.h"
#include "frames/shownrows.h"

class TZVCodesGrid;

struct Address {
    QString name, address1, address2, zipCode, city, district, state, country, phoneNumber, faxNumber, email, homePage;
    QString eid;                                        // by which messages find it; no two addresses share one
    QString comment;
    TermID userCodeSystem;                              // by which it knows the clinic's users
    bool active = true;

    static constexpr auto Fields()
    {
        using A = Address;
        return std::tuple{Field{"Name", &A::name}, Field{"Address1", &A::address1}, Field{"Address2", &A::address2}, Field{"ZipCode", &A::zipCode}, Field{"City", &A::city},
                          Field{"District", &A::district}, Field{"State", &A::state}, Field{"Country", &A::country}, Field{"PhoneNumber", &A::phoneNumber},
                          Field{"FaxNumber", &A::faxNumber}, Field{"Email", &A::email}, Field{"HomePage", &A::homePage}, Field{"EID", &A::eid},
                          Field{"Comment", &A::comment}, Field{"UserCodeSysID", &A::userCodeSystem}, Field{"Active", &A::active}};
    }
};

struct AddressPerson : EditedRow {
    QString name, title, phoneNumber, mobilePhone, pager, email, eid, comment;
    bool active = true;

    static constexpr auto Fields()
    {
        using P = AddressPerson;
        return std::tuple{Field{"Name", &P::name}, Field{"Title", &P::title}, Field{"PhoneNumber", &P::phoneNumber}, Field{"MobilePhone", &P::mobilePhone},
                          Field{"Pager", &P::pager}, Field{"Email", &P::email}, Field{"EID", &P::eid}, Field{"Comment", &P::comment}, Field{"Active", &P::active}};
    }
};

class TZVAddressPage : public TZVModuleFrame {
    Q_OBJECT

signals:
    void OnModified();                                  // by the user

protected:
    TZVAddressPage(QWidget *parent, const QString &caption, int help) : TZVModuleFrame(parent)
    {
        setWindowTitle(caption);
        helpContext = help;
    }
    bool Changed()
    {
        if (IsIdle())
            emit OnModified();
        return IsIdle();
    }
};

// The contact persons of an address.
class TZVAddressPersons : public RowsPage<AddressPerson, TZVAddressPage> {
    Q_OBJECT

public:
    TZVAddressPersons();

    void Load(AddressID address);
    void NeedUnchanged(AddressID address) const;        // where the user has changed some: one row would tell of two people
    void Store(AddressID address);
    bool CheckPersonName();                             // else shows the person without a name
    void Enter();                                       // where the keyboard begins

protected:
    void RowShown() override;

private:
    QPushButton *const btnNew, *const btnDelete;
    QGroupBox *grpPerson_;
    ShownRows shown_;
};

// Edits an address of the address book: itself, its persons, its codes, the messages it takes and what it is used for.
class TZVAddressPropFrame : public TZVAddressPage {
    Q_OBJECT

public:
    explicit TZVAddressPropFrame(QWidget *parent = nullptr);

    // Before LoadAddress
    AddressID addressID;                                // none: a new one
    int groupID = -1;                                   // proposed for a new one
    int personID = -1;                                  // the person whose page is shown first

    bool LoadAddress();                                 // false: there is none, and the user was told
    AddressID SaveAddressData();                        // none when it was refused. What is stored is not stored again by the next try
    void Enter();                                       // on the page that is shown

signals:
    void OnContextChange(int help);

private:
    QWidget *MakeAddressPage();
    QWidget *MakeSettingsPage();
    void LoadRow();
    void LoadCodes();
    void LoadMessageTypes();
    void SaveMessageTypes();
    void UpdateReceipt();
    bool CheckDuplicates();
    bool StoreAddress();

    Bind<Address> bind_;
    Recordset row_;
    Address address_;
    QTabWidget *const pages_;
    TZVAddressGroup *const groups_;
    TZVAddressPersons *const persons_;
    TZVCodesGrid *const sgCodes;
    QListWidget *const lstMessageTypes, *const lstUsages;
    QCheckBox *const chkReceipt;
    bool joinsGroup_ = false, messageTypesChanged_ = false;
};

// Shows addresses like the new one: mrYes stores it all the same.
class TZVAddressDuplicate : public TZVStoredPosForm {
    Q_OBJECT

public:
    TZVAddressDuplicate(QWidget *owner, Recordset similar);
};
