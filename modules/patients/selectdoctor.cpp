#include "modules/patients/selectdoctor.h"
#include "controls/fields/choicebox.h"
#include "controls/layout.h"
#include "modules/patients/patientfacade.h"

TSelectUnitAndUser::TSelectUnitAndUser(QWidget *owner, UserID user, UnitID unit)
    : TZVStoredPosForm(owner, "SelectUnitAndUser"), ComboBoxUnit(new ChoiceBox), ComboBoxUser(new ChoiceBox), lblAddress_(new QLabel), LabelTitle(new QLabel),
      units_(GetUnitList()), user_(user)
{
    using namespace ui;
    setWindowTitle(tr("Familydoctor"));
    helpContext = HelpContext(LookupHelpID("TSelectUnitAndUser"));
    ComboBoxUnit->setObjectName("ComboBoxUnit");
    ComboBoxUser->setObjectName("ComboBoxUser");
    QPushButton *const btnDelete = button("btnDelete", tr("&Delete"));
    grpUser_ = group(tr("U&ser"), line(tr("Name:"), ComboBoxUser), line(tr("Title:"), LabelTitle));
    setLayout(column(group(tr("&Unit"), line(tr("Name:"), ComboBoxUnit), line(tr("Address:"), lblAddress_)), grpUser_, ButtonRow({.beforeHelp = {btnDelete}})));
    for (units_.First(); !units_.Eof(); units_.Next())
        ComboBoxUnit->addItem(units_.Text("Name"), units_.Int("UnitID"));
    ComboBoxUnit->setCurrentIndex(unit ? ComboBoxUnit->findData(unit.value) : -1);
    ShowUnit();
    on(ComboBoxUnit, &QComboBox::currentIndexChanged, this, &TSelectUnitAndUser::ShowUnit);
    on(ComboBoxUser, &QComboBox::currentIndexChanged, this, [this] {
        user_ = GetUserID();
        LabelTitle->setText(users_.Locate("UserID", user_) ? users_.Text("Title") : QString());
    });
    on(btnDelete, &QPushButton::clicked, this, [this] { done(Deleted); });
    ComboBoxUnit->setFocus();
}

void TSelectUnitAndUser::ShowUnit()
{
    const QSignalBlocker quiet(ComboBoxUser);           // who was chosen is back when the arrow keys only passed another unit
    const bool chosen = ComboBoxUnit->currentIndex() >= 0 && units_.Locate("UnitID", GetUnitID());
    OKButton()->setEnabled(chosen);
    grpUser_->setEnabled(chosen);
    ComboBoxUser->clear();
    LabelTitle->clear();
    lblAddress_->clear();
    if (!chosen)
        return;
    QStringList address{units_.Text("Address1"), units_.Text("Address2"), units_.Text("ZipCode") + ' ' + units_.Text("City")};
    address.removeAll(QString());
    lblAddress_->setText(address.join('\n'));
    users_ = GetUnitUserList(GetUnitID());
    users_.SetFilter("Active = True");
    users_.SetFiltered(true);
    ComboBoxUser->addItem(tr("(No user)"), 0);
    for (users_.First(); !users_.Eof(); users_.Next())
        ComboBoxUser->addItem(users_.Text("Name"), users_.Int("UserID"));
    ComboBoxUser->setCurrentIndex(std::max(0, ComboBoxUser->findData(user_.value)));
    LabelTitle->setText(users_.Locate("UserID", GetUserID()) ? users_.Text("Title") : QString());
}

#include "moc_selectdoctor.cpp"
