#pragma once
#include "framework/storedposform.h"

// Asks the operating system; a domain may stand before a "\". Never throws.
bool ValidateLoginPassword(const QString &loginName, const QString &password);

// Before prescriptions leave the workstation the user shows that it is still he who sits there.
class TZVCheckPassword : public TZVStoredPosForm {
    Q_OBJECT

public:
    using SystemCheck = bool (*)(const QString &loginName, const QString &password);
    explicit TZVCheckPassword(QWidget *owner, SystemCheck system = ValidateLoginPassword);

private:
    bool Confirm();

    const SystemCheck system_;
    bool hasSingleSignOn_;
    QString systemName_;                // of his account on this computer
    QLineEdit *EditUserName, *EditPassword;
};
