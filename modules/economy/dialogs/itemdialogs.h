#pragma once
#include "controls/fields/monthcalendar.h"
#include "framework/storedposform.h"
#include "modules/economy/dialogs/amountedit.h"
#include "modules/economy/dialogs/datagrid.h"
#include "modules/economy/session/selecteditem.h"

// What the items of an article ask for while it is chosen.

// Holds the register's item list where that has no place in the frame. The register lends it and closes the dialog.
class TFormSelectArticleItems : public TZVStoredPosForm {
    Q_OBJECT

public:
    explicit TFormSelectArticleItems(QWidget *owner);
    QVBoxLayout *const ClientPanel;
};

class TFormFreePass : public TZVStoredPosForm {
    Q_OBJECT

public:
    TFormFreePass(const QString &caption, const QString &options, DateTime visit = Today());    // the parameter of the item's function

    QLineEdit *const EditNumber;
    TZVDropDownMonthCalendar *const CalendarFrom, *const CalendarTo;    // the day of the visit, and empty
    AmountEdit *const EditRemainingFee, *const EditLimit, *const EditAckumulated;
    QCheckBox *const CheckBoxIssueNew;
    Amount fee;                                         // of the visit without the pass
    bool IsLimitReached() const { return !EditLimit->Value() || EditRemainingFee->Value() <= fee; }      // by this visit; without a limit always

private:
    void Setup(const QString &options);
    bool Check();
    const DateTime visit_;
    QChar numberMode_, toDateMode_;
};

class TFormFreeFeeAndText : public TZVStoredPosForm {
    Q_OBJECT

public:
    TFormFreeFeeAndText(const QString &itemName, Amount fee);           // the name is the caption, and the text to begin with

    QLineEdit *const EditText;
    AmountEdit *const EditAmount;
};

class TFormDeduction : public TZVStoredPosForm {
    Q_OBJECT

public:
    explicit TFormDeduction(const QString &caption);
    AmountEdit *const EditDeduction;
};

// False when the user cancels; the results then stay as they were.
bool ShowKmReimbursementDialog(const QString &caption, Amount threshold, Amount perKilometre, Amount &reimbursement, int &kilometres);
bool ShowTravelReimbursementDialog(const QString &caption, Amount threshold, Amount &reimbursement);

// Lets the user choose one (mode 1) or several (mode 2) items of a type for the last of the main items. They are appended to the
// sub-items, a replacing one with the difference as its fee, and the totals of that main item rise by what they add.
bool SelectSubItems(int subEcItemTypeID, int ecItemID, const QString &ecItemName, int mode, TArrSelectedItem &mainItems,
                    TArrSelectedItem &subItems, Recordset itemTypes, Recordset items);

class TFormNewEcArticle : public TZVStoredPosForm {
    Q_OBJECT

public:
    TFormNewEcArticle(const Recordset &items, double taxPercentage);    // EcItemTypeName, EcItemName, Fee

    struct Article {
        QString name, shortName, ecArticleCode, account;
        double taxPercentage = 0;
        bool addToCategory = false;
    };
    Article Result() const;                             // trimmed

private:
    QLineEdit *const EditName, *const EditShortName, *const EditTax, *const EditArticleCode, *const EditAccount;
    QCheckBox *const CheckBoxAddToCategory;
};
