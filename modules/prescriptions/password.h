#pragma once
#include "framework/storedposform.h"

// Before prescriptions leave the workstation the user shows that it is still he who sits there.
class TZVCheckPassword : public TZVStoredPosForm {
    Q_OBJECT

public:
    explicit TZVCheckPassword(QWidget *owner);

private:
    bool Confirm();

    QString systemName_;                // of his account on this computer
    QLineEdit *EditUserName, *EditPassword;
};

// Asks the operating system; a domain may stand before a "\". Never throws.
bool ValidateLoginPassword(const QString &loginName, const QString &password);
