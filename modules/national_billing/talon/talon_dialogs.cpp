#include "modules/national_billing/talon/talon_dialogs.h"
#include "controls/fields/numberfield.h"
#include "controls/layout.h"
#include "modules/record/recordoverview.h"

using namespace ui;

QGroupBox *TalonContactChoice::MakeGroup(const QString &title)
{
    addButton(MakeField<QRadioButton>("rdoInstitution", tr("In health care institution")), tctInstitution);
    addButton(MakeField<QRadioButton>("rdoHomeCall", tr("Home call")), tctHomeCall);
    addButton(MakeField<QRadioButton>("rdoMedicalHomeCall", tr("Home call / done by medical reason")), tctMedicalHomeCall);
    Choose(tctInstitution);
    return ui::group(title, button(tctInstitution), button(tctHomeCall), button(tctMedicalHomeCall));
}

void TalonContactChoice::Choose(int type)
{
    if (QAbstractButton *const choice = button(type))
        choice->setChecked(true);
}

// Two doctors can have one open for the patient on the same day: the visit would count for the colleague.
Column<ListedTalon> TalonOwnerColumn()
{
    return Column<ListedTalon>("OwnedBy", TFormTalonPopup::tr("Init"), 40, &ListedTalon::ownedBy, [](const ListedTalon &talon) { return InitialsOf(talon.ownedBy); }).ByText();
}

TFormTalonPopup::TFormTalonPopup(QWidget *owner, std::vector<ListedTalon> talons, int contactType)
    : TZVStoredPosForm(owner, "FormTalonPopup"), list_(new TZVTreeList),
      rows_(list_, {{"StartDate", tr("Start date"), 94, &ListedTalon::start}, TalonOwnerColumn(),
                    Column<ListedTalon>("DiagnoseCode", tr("Diagnosis"), 150, &ListedTalon::diagnoseCode).AutoWidth()}, &ListedTalon::id),
      emergency_(MakeField<QCheckBox>("chkEmergency", tr("&Emergency"))), contactType_(new TalonContactChoice(this))
{
    setWindowTitle(tr("Talon"));
    list_->setObjectName("TreeList");
    QPushButton *const btnContinue = button("btnContinue", tr("&Continue"));
    const auto mayBegin = [this] { return TZVTalonData::ConfirmAnother(list_->GetRowCount()); };
    setLayout(column(tr("Open talons"), list_, emergency_, contactType_->MakeGroup(tr("Contact type")),
                     ButtonRow({.onOK = mayBegin, .okCaption = tr("&New"), .okName = "btnNew", .helpName = nullptr, .first = {btnContinue}})));
    if (!PositionRestored())
        resize(460, 420);
    contactType_->Choose(contactType);
    std::erase_if(talons, [](const ListedTalon &talon) { return !talon.IsOpen() || talon.IsOverdue(); });     // that one ended before this visit
    const bool hasOpen = !talons.empty();
    rows_.Load(std::move(talons));
    list_->SelectFirstRow();
    list_->setEnabled(hasOpen);
    btnContinue->setEnabled(hasOpen);
    (hasOpen ? btnContinue : OKButton())->setDefault(true);
    if (hasOpen)
        list_->setFocus();
    on(btnContinue, &QPushButton::clicked, this, [this] {
        if (Chosen())
            done(mrYes);
    });
}

TFormSelectManipulations::TFormSelectManipulations(QWidget *owner)
    : TZVStoredPosForm(owner, "FormSelectManipulations"), lvManipulations(new TZVTreeList), EditCode(MakeField<QLineEdit>("EditCode", {}, Wide::Code)),
      count_(MakeField<QLabel>("lblCount"))
{
    setWindowTitle(tr("Select manipulations"));
    SetMask(EditCode, "[0-9]{0,5}");
    lvManipulations->setObjectName("lvManipulations");
    lvManipulations->SetOptions(tgoChecked);
    lvManipulations->SubTreeList->SetMultiSelect(true);
    lvManipulations->SubTreeList->setProperty("blankTicks", true);
    lvManipulations->AddColumn(tr("Code"), 80);
    lvManipulations->AddColumn(tr("Description"), 200).SetAutoWidth(true);
    setLayout(column(line(tr("Code:"), EditCode), lvManipulations, count_, ButtonRow({.helpName = nullptr})));
    if (!PositionRestored())
        resize(520, 480);
    Filter();
    on(EditCode, &QLineEdit::textChanged, this, [this] { Filter(); });
    on(lvManipulations->SubTreeList, &TZVCustomcxTreeList::KeyDown, this, [this](QKeyEvent *key) {
        if (key->key() == Qt::Key_Return || key->key() == Qt::Key_Enter) {
            key->accept();
            OKButton()->click();
        }
    });
}

void TFormSelectManipulations::Filter()
{
    const QStringList codes = CoTalonCodes::ManipulationCodes().GetValues(), names = CoTalonCodes::ManipulationCodes().GetNames();
    const UpdateLock lock(lvManipulations);
    QSet<QString> ticked;                       // these stay, whichever is looked for next
    for (const TZVTreeListRow *const row : lvManipulations->GetCheckedRows())
        ticked << row->GetText(0);
    lvManipulations->Clear();
    for (const bool isSought : {true, false}) {
        for (qsizetype i = 0; i < codes.size(); ++i)
            if (codes[i].startsWith(EditCode->text()) == isSought && (isSought || ticked.contains(codes[i]))) {
                TZVTreeListRow *const row = lvManipulations->AddRow(0, false, codes[i]);
                row->GetCell(1)->SetText(names[i]);
                row->SetChecked(ticked.contains(codes[i]));
            }
        if (isSought) {                         // a blank ticks what was found, and does not untick the others when nothing was
            count_->setText(tr("Selectable manipulations: %d").replace("%d", QString::number(lvManipulations->GetRowCount())));
            lvManipulations->SelectFirstRow();
        }
    }
}

#include "moc_talon_dialogs.cpp"
