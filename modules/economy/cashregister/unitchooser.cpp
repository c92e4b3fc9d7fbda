#include "modules/economy/cashregister/unitchooser.h"
#include "controls/fields/choicebox.h"
#include "controls/layout.h"
#include "controls/style.h"
#include "core/facade/economy/ecclient.h"
#include "core/session/ask.h"
#include "frames/addresses/addressformlist.h"
#include "modules/economy/dialogs/selectdialogs.h"
#include "modules/economy/dialogs/whoandwhere.h"
#include "modules/economy/session/economyfunctions.h"
#include "modules/economy/session/ecsession.h"

using namespace ui;

namespace {
const Amount nearLimit(50000);

// An empty entry, then those of the cash-register unit. The only one is taken where one must be chosen.
void FillChooser(QComboBox *chooser, Recordset rows, const char *key, int ecUnitID, int wanted, bool mandatory)
{
    chooser->clear();
    chooser->addItem(QString(), 0);
    for (rows.First(); !rows.Eof(); rows.Next())
        if (rows.Int("EcUnitID") == ecUnitID)
            chooser->addItem(rows.Text("Name"), rows.Int(key));
    const int found = std::max(0, chooser->findData(wanted));
    chooser->setCurrentIndex(!found && mandatory && chooser->count() == 2 ? 1 : found);
}
}

EcUnitChooser::EcUnitChooser(const TThisEcSession &session, const IXMLEcModuleCommonSettings &settings)
    : cxComboBoxLiable(MakeField<QComboBox>("cxComboBoxLiable")), ComboBoxZRKUnit(MakeField<QComboBox>("ComboBoxZRKUnit")),
      cxComboBoxEcUnit(MakeField<QComboBox>("cxComboBoxEcUnit")), LabelSelectedContract(MakeField<QLabel>("LabelSelectedContract")), session_(session),
      settings_(settings)
{
    QVBoxLayout *const all = column(line(tr("Cash register unit"), cxComboBoxEcUnit), line(tr("Resp. care pro&vider:"), cxComboBoxLiable),
                                    line(tr("ZRK U&nit:"), ComboBoxZRKUnit));
    all->setContentsMargins(0, 0, 0, 0);
    setLayout(all);
    LabelSelectedContract->setParent(this);
    for (QComboBox *const chooser : {cxComboBoxEcUnit, cxComboBoxLiable, ComboBoxZRKUnit}) {
        chooser->setSizeAdjustPolicy(QComboBox::AdjustToMinimumContentsLengthWithIcon);
        chooser->setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Fixed);
        chooser->installEventFilter(this);
        if (chooser != cxComboBoxEcUnit)
            chooser->view()->installEventFilter(this);
    }
    for (QHBoxLayout *const row : all->findChildren<QHBoxLayout *>())
        row->setStretch(0, 1000);
    on(cxComboBoxEcUnit, &QComboBox::currentIndexChanged, this, [this] { ApplyEcUnit(); });
    on(cxComboBoxLiable, &QComboBox::currentIndexChanged, this, [this] { chosen_ = UserID(cxComboBoxLiable->currentData().toInt()); });
    on(ComboBoxZRKUnit, &QComboBox::currentIndexChanged, this, [this] { chosenUnit_ = CurrentOrganisationalUnit(); });
    on(new QShortcut(Qt::ALT | Qt::Key_1, this), &QShortcut::activated, this, [this] { cxComboBoxEcUnit->setFocus(Qt::ShortcutFocusReason); });
}

bool EcUnitChooser::eventFilter(QObject *object, QEvent *event)
{
    auto *const chooser = qobject_cast<QComboBox *>(object);
    if (!chooser && event->type() == QEvent::Hide && isVisible())
        QTimer::singleShot(0, this, &EcUnitChooser::Done);
    if (!chooser || event->type() != QEvent::FocusIn || chooser->count() < 2 || (chooser == cxComboBoxEcUnit && session_.claimEditMode))
        return false;
    // A click opens the list by itself, and the focus that comes back from a list or a dialog must not open it again. Nor does Save that leads
    // back to a slip: once the list closes, the focus goes on to the articles.
    if (ChoiceBox::Of(chooser)->IsUnknown())
        return false;
    const Qt::FocusReason reason = static_cast<QFocusEvent *>(event)->reason();
    if (reason == Qt::TabFocusReason || reason == Qt::BacktabFocusReason || reason == Qt::ShortcutFocusReason)
        QTimer::singleShot(0, chooser, [chooser] {
            if (chooser->hasFocus())
                chooser->showPopup();
        });
    return false;
}

bool EcUnitChooser::LoadAgreements()
{
    ADOEcContract = Ask(&IEcClient::GetEcContracts, session_.ecModuleID, false);
    if (ADOEcContract.IsEmpty())
        TellTableEmpty("ADOEcContract");
    return !ADOEcContract.IsEmpty();
}

bool EcUnitChooser::Load()
{
    if (IsSwePrivate(settings_) && !LoadAgreements())
        return false;
    ADOEcUnit = session_.claimEditMode ? Recordset() : Ask(&IEcClient::GetCashRegisterEcUnits, session_.ecCashRegID);
    if (ADOEcUnit.IsEmpty())
        ADOEcUnit = Ask(&IEcClient::GetModuleEcUnits, session_.ecModuleID);
    if (ADOEcUnit.IsEmpty()) {
        MessageDlgDefault(tr("Cash register units not found!"), mtWarning, mbOK);
        return false;
    }
    // All is read before anything is changed: when the connection is lost in between, the chosen unit stays.
    ADOEcUnitOwner = Ask(&IEcClient::GetEcUnitOwners, session_.ecModuleID);
    ADOEcUnitUnit = Ask(&IEcClient::GetEcUnitUnits, session_.ecModuleID);
    Recordset levels = Ask(&IEcClient::GetPriceLevels, session_.ecModuleID);
    all_.clear();
    for (ADOEcUnit.First(); !ADOEcUnit.Eof(); ADOEcUnit.Next()) {
        const QString name = ADOEcUnit.Text("EcUnitName"), agreementName = ADOEcUnit.Text("EcContractName").trimmed();
        TEcUnitComboListObejct unit{.text = agreementName.isEmpty() ? name : name.trimmed() + " - " + agreementName, .ecUnitID = ADOEcUnit.Int("EcUnitID"),
                                    .ecCategoryID = ADOEcUnit.Int("EcCategoryID"), .extFilterValue = ADOEcUnit.Text("ExtFilterValue")};
        if (IsSwePrivate(settings_))
            unit.ecContractID = ADOEcUnit.Int("EcContractID");
        if (const Recordset agreement = Agreement(unit.ecContractID); agreement.IsOpen())
            unit.currentReimbLevel = agreement.Int("CurrentReimbLevel");
        if (levels.Locate("EcPriceLevelID", ADOEcUnit.Int("EcPriceLevelID")) && levels.Bool("Active"))
            unit.compUnitPrice = levels.Get<Amount>("CompUnitPrice");
        all_ << unit;
    }
    ShowUnits(all_, 0);
    return true;
}

void EcUnitChooser::ShowUnits(const QList<TEcUnitComboListObejct> &units, int ecUnitID)
{
    const QSignalBlocker quiet(cxComboBoxEcUnit);
    units_ = units;
    cxComboBoxEcUnit->clear();
    for (const TEcUnitComboListObejct &unit : units)
        cxComboBoxEcUnit->addItem(unit.text, unit.ecUnitID);
    cxComboBoxEcUnit->setCurrentIndex(std::max(0, cxComboBoxEcUnit->findData(ecUnitID)));
}

bool EcUnitChooser::KeepAgreement(int ecContractID, int level, int ecUnitID, UserID careProvider)
{
    if (!Load())
        return false;
    // Its own unit may have another agreement by now.
    if (const auto own = std::ranges::find(all_, ecUnitID, &TEcUnitComboListObejct::ecUnitID); own != all_.end() && own->ecContractID != ecContractID) {
        const Recordset agreement = Agreement(ecContractID);
        own->text = EcUnitName(ecUnitID).trimmed() + " - " + agreement.Text("Name").trimmed();
        own->ecContractID = agreement.Int("EcContractID");
    }
    all_.removeIf([&](const TEcUnitComboListObejct &unit) { return unit.ecContractID != ecContractID; });
    for (TEcUnitComboListObejct &unit : all_)
        unit.currentReimbLevel = level;
    ShowUnits(all_, ecUnitID);
    if (!all_.isEmpty())
        ApplyEcUnit(careProvider);
    return !all_.isEmpty();
}

void EcUnitChooser::ApplyLayout()
{
    CaptionOf(cxComboBoxEcUnit)->setText(FormatCashRegisterUnitName(settings_.EcUnitCaption()).replace('&', "&&") + ':');
    cxComboBoxLiable->setVisible(settings_.ShowLiable());
    ComboBoxZRKUnit->setVisible(settings_.ShowZRKUnit());
    LabelSelectedContract->setVisible(IsSwePrivate(settings_));
}

bool EcUnitChooser::TakeStartFocus()
{
    const bool takes = settings_.OpenEcUnitCombo() && cxComboBoxEcUnit->count() > 1;
    if (takes)
        cxComboBoxEcUnit->setFocus(Qt::ShortcutFocusReason);
    return takes;
}

void EcUnitChooser::ApplyEcUnit(std::optional<UserID> careProvider, UnitID unit)
{
    const QSignalBlocker quiet(cxComboBoxLiable);       // a unit that is only passed takes neither him nor the clinic's unit away
    chosen_ = careProvider.value_or(chosen_);
    UserID wanted = careProvider.value_or(UserID());
    if (!wanted && settings_.SetUserAsLiableIfInList())
        wanted = liableUserID;
    if (!unit)
        unit = settings_.ResetAndPopZRKUnit() ? FrameData()->unitID : chosenUnit_;
    const int ecUnitID = CurrentEcUnit().ecUnitID;
    FillChooser(cxComboBoxLiable, ADOEcUnitOwner, "UserID", ecUnitID, wanted.value, settings_.CareLiableIsMandatory());
    if (!careProvider && cxComboBoxLiable->findData(chosen_.value) > 0)
        SelectCareProvider(chosen_);
    FillChooser(ComboBoxZRKUnit, ADOEcUnitUnit, "UnitID", ecUnitID, unit.value, settings_.ZRKUnitIsMandatory());
    chosenUnit_ = unit;
    if (IsSwePrivate(settings_))
        ShowAgreement();
    emit Applied();
}

void EcUnitChooser::ShowAgreement()
{
    const Recordset agreement = Agreement(CurrentEcUnit().ecContractID);
    QString text = tr("No agreement");
    QColor signal;
    if (agreement.IsOpen()) {
        text = agreement.Text("Name").trimmed();
        if (const auto address = agreement.Get<AddressID>("AddressID"))
            if (const QString name = TZVAddressFormList(this).GetAddressField(address, "Name").trimmed(); !name.isEmpty())
                text += " (" + name + ')';
        const int level = CurrentEcUnit().currentReimbLevel;       // of a claim that is edited: its own, whatever is left
        text += "   " + tr("Reimb level") + ": " + QString::number(level);
        const Amount first = agreement.Get<Amount>("ReimbursementLimit1"), second = agreement.Get<Amount>("ReimbursementLimit2");
        const Amount limit = level == 1 && first > Amount() ? first : level == 1 || level == 2 ? second : Amount();
        const bool isNew = !session_.claimEditMode;
        if (isNew && limit > Amount()) {
            const Amount left = limit - agreement.Get<Amount>("InitialReimbursement") - agreement.Get<Amount>("AckReimbursement");
            text += "  " + tr("Amount left to limit") + ": " + MoneyText(left, 2);
            signal = left < Amount() ? Look().warning : left && left < nearLimit ? QColorConstants::Svg::navy : QColor();
        } else if (isNew && level != 3) {
            text += "  " + tr("No limit");
        }
    }
    QPalette colours;
    if (signal.isValid())
        colours.setColor(QPalette::WindowText, signal);
    LabelSelectedContract->setPalette(colours);
    LabelSelectedContract->setFont(TextFont(signal.isValid() ? TextStyle::Bold : TextStyle::Normal));
    LabelSelectedContract->setText(tr("Agreement") + ": " + text);
}

void EcUnitChooser::SelectCareProvider(UserID user)
{
    cxComboBoxLiable->setCurrentIndex(std::max(0, cxComboBoxLiable->findData(user.value)));
    chosen_ = user;
}

void EcUnitChooser::UpdateReimbursementLevels(Recordset levels)
{
    if (levels.IsEmpty() || session_.claimEditMode)            // a claim keeps its own
        return;
    LoadAgreements();
    for (QList<TEcUnitComboListObejct> *const units : {&all_, &units_})
        for (TEcUnitComboListObejct &unit : *units)
            if (levels.Locate("EcContractID", unit.ecContractID))
                unit.currentReimbLevel = levels.Int("CurrentReimbLevel");
    ApplyEcUnit();
}

void EcUnitChooser::FollowAgreements()
{
    const QList<TEcUnitComboListObejct> before = all_;
    const int ecUnitID = CurrentEcUnit().ecUnitID;
    QSet<int> shown;
    for (const TEcUnitComboListObejct &unit : std::as_const(units_))
        shown << unit.ecUnitID;
    if (session_.claimEditMode || !Load())
        return;
    QList<TEcUnitComboListObejct> units = all_;
    if (FollowsAddress())               // those of the agreement that was chosen
        units.removeIf([&](const TEcUnitComboListObejct &unit) { return !shown.contains(unit.ecUnitID); });
    ShowUnits(units.isEmpty() ? all_ : units, ecUnitID);
    if (all_ != before)
        ApplyEcUnit(UserID(cxComboBoxLiable->currentData().toInt()), CurrentOrganisationalUnit());
    else if (IsSwePrivate(settings_))
        ShowAgreement();
}

bool EcUnitChooser::FollowsAddress() const
{
    return IsSwePrivate(settings_) && settings_.SetEcContractByAddressID() == 1;
}

void EcUnitChooser::SelectAgreement()
{
    const Recordset agreements = Ask(&IEcClient::GetEcContracts, session_.ecModuleID, true);
    if (int chosen = 0; SelectEcContract(agreements, chosen) && chosen > 0 && chosen != CurrentEcUnit().ecContractID)
        ApplyAgreementUnits(chosen);
}

void EcUnitChooser::ApplyAgreementOfAddress(AddressID address)
{
    if (!FollowsAddress())
        return;
    const Recordset agreements = address ? Ask(&IEcClient::GetModuleEcContractsByAddress, session_.ecModuleID, address) : Recordset();
    int chosen = agreements.RecordCount() == 1 ? agreements.Int("EcContractID") : 0;
    if (agreements.RecordCount() > 1)
        SelectEcContract(agreements, chosen);
    ApplyAgreementUnits(chosen);
}

void EcUnitChooser::ApplyAgreementUnits(int ecContractID)
{
    if (FollowsAddress())
        RebuildEcUnitList(ecContractID > 0 ? Ask(&IEcClient::GetContractEcUnits, ecContractID) : Recordset());
}

void EcUnitChooser::RebuildEcUnitList(Recordset ofAgreement)
{
    QList<TEcUnitComboListObejct> units, without;
    for (const TEcUnitComboListObejct &unit : std::as_const(all_))
        if (ofAgreement.IsOpen() && ofAgreement.Locate("EcUnitID", unit.ecUnitID))
            units << unit;
        else if (!Agreement(unit.ecContractID).IsOpen())
            without << unit;
    units << without;
    ShowUnits(units.isEmpty() ? all_ : units, CurrentEcUnit().ecUnitID);
    ApplyEcUnit();
}

bool EcUnitChooser::AskWhoAndWhere()
{
    Recordset ecUnits({{"EcUnitName", FieldType::String, 50}, {"EcUnitID", FieldType::Integer}});
    for (const TEcUnitComboListObejct &unit : std::as_const(units_))
        ecUnits.AddRow({unit.text, unit.ecUnitID});
    const std::optional<WhoAndWhere> chosen = SelectWhoAndWhere(settings_, ecUnits, ADOEcUnitOwner, ADOEcUnitUnit, liableUserID);
    if (chosen) {
        ShowUnits(units_, chosen->ecUnitID);
        ApplyEcUnit(chosen->careProvider, chosen->unit);
    }
    return chosen.has_value();
}

UserDataID EcUnitChooser::CurrentCareProvider() const
{
    const UserID user(cxComboBoxLiable->currentData().toInt());
    return user ? FrameData()->GetUserByUserID(user).userDataID : UserDataID();
}

QString EcUnitChooser::EcUnitName(int ecUnitID) const
{
    Recordset units = ADOEcUnit;
    return units.IsOpen() && units.Locate("EcUnitID", ecUnitID) ? units.Text("EcUnitName") : QString();
}

Recordset EcUnitChooser::Agreement(int ecContractID) const
{
    Recordset agreements = ADOEcContract;
    const bool isKnown = agreements.IsOpen() && agreements.Locate("EcContractID", ecContractID);
    return isKnown && (session_.claimEditMode || agreements.Bool("Active")) ? agreements : Recordset();
}

bool EcUnitChooser::OffersArticle(const QString &extFilterValue, int compLevel) const
{
    if (units_.isEmpty())
        return true;
    const TEcUnitComboListObejct &unit = units_[std::max(0, cxComboBoxEcUnit->currentIndex())];
    const QStringView wanted = QStringView(unit.extFilterValue).trimmed();
    return (wanted.isEmpty() || wanted.compare(QStringView(extFilterValue).trimmed(), Qt::CaseInsensitive) == 0)
        && (unit.currentReimbLevel < 1 || unit.currentReimbLevel == compLevel);
}

#include "moc_unitchooser.cpp"
