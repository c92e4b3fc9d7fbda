#pragma once
#include "core/facade/sessionfacade.h"
#include "core/session/person.h"
#include "framework/customsettings.h"
#include "framework/storedposform.h"

// Logs in and lets the user choose the unit to work at. Closed with OK there is a session with a unit; closed otherwise there is none.
class TfrmLogin : public TZVStoredPosForm {
    Q_OBJECT

public:
    explicit TfrmLogin(QWidget *owner = nullptr);

    // Before it is shown
    void SetMessage(const QString &text);               // why the user has to log in
    void SetReLogin(const QString &userName);           // open casebooks wait: only the same user may go on, at the same unit and server

    // After OK
    Ticket GetTicket() const { return ticket_; }
    QString GetHost() const { return host_; }
    QString GetUserName() const;
    QString GetUnitName() const { return units_.Text("Name"); }
    UnitID GetUnitID() const { return units_.Get<UnitID>("UnitID"); }

    void accept() override;
    void reject() override;

private:
    void OfferUnits();
    void LoadSampleUsers();
    void FillInSampleUser(QTreeWidgetItem *item);
    void LogIn();
    QString ChangePassword(ISessionFacade &server, const QString &password, QString reason);
    QString AskNewPassword(const QString &reason);
    bool ChooseUnit();
    void Refuse(const QString &text, QWidget *field);
    void Discard();
    void StoreLogin();

    TZVSettings store_;
    TZVLogInSettings settings_;
    Ticket ticket_;
    QString host_;                                      // where the ticket is valid
    Recordset units_;                                   // of the user; the current row is the chosen one
    bool reLogin_ = false;

    QLabel *lblMessage;
    QLineEdit *edtSite, *edtUser, *edtPassword;
    QComboBox *cmbUnit;
    QGroupBox *grpSampleUsers;
    QTreeWidget *lvSampleUsers;
};

QString GetWindowsLogonName();                          // workstation, backslash, user of the operating system
bool FindLoginUnit(const QString &host, const Ticket &ticket, const QString &unitName, UnitID &unit);
void LoadLoginUser(const QString &host, const Ticket &ticket, UnitID unit, int &adminLevel, TZVPerson &person);
void LogoutSession(const QString &host, Ticket &ticket);        // whatever the server says
