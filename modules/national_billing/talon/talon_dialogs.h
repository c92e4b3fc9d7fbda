#pragma once
#include "controls/lists/rowmodel.h"
#include "framework/storedposform.h"
#include "modules/national_billing/talon/talon_data.h"

Column<ListedTalon> TalonOwnerColumn();

// The three kinds of contact as radio buttons, each under its TalonContactType.
class TalonContactChoice : public QButtonGroup {
    Q_OBJECT

public:
    explicit TalonContactChoice(QObject *parent) : QButtonGroup(parent) {}
    QGroupBox *MakeGroup(const QString &title);
    void Choose(int type);
};

// Offered after a record was written: does the visit begin a Talon (mrOk) or continue the chosen one (mrYes)?
class TFormTalonPopup : public TZVStoredPosForm {
    Q_OBJECT

public:
    TFormTalonPopup(QWidget *owner, std::vector<ListedTalon> talons, int contactType);

    const ListedTalon *Chosen() const { return rows_.Current(); }
    TalonContact Contact() const { return {contactType_->checkedId(), emergency_->isChecked()}; }

private:
    TZVTreeList *const list_;
    RowModel<ListedTalon> rows_;
    QCheckBox *const emergency_;
    TalonContactChoice *const contactType_;
};

class TFormSelectManipulations : public TZVStoredPosForm {
    Q_OBJECT

public:
    explicit TFormSelectManipulations(QWidget *owner);

    TZVTreeList *const lvManipulations;         // code and description; the ticked ones are meant

private:
    void Filter();
    QLineEdit *const EditCode;
    QLabel *const count_;
};
