#include "modules/national_billing/talon/talon_settings.h"
#include "controls/fields/numberfield.h"
#include "controls/layout.h"
#include "core/facade/frameset.h"
#include "core/facade/levels.h"

using namespace ui;

namespace {
QLineEdit *MakeDigitsField(const char *name, int digits)
{
    auto *const field = MakeField<QLineEdit>(name, {}, Wide::Choice);
    SetMask(field, QString("[0-9]{0,%1}").arg(digits));
    return field;
}

void FillCodeSystems(QComboBox *box, Recordset codes, int chosen)
{
    for (; !codes.Eof(); codes.Next())
        box->addItem(FrameData()->GetTerm(codes.Get<TermID>("TermID")).termName, codes.Int("TermID"));
    box->setCurrentIndex(box->findData(chosen));
}
}

TZVTalonSettingsFrame::TZVTalonSettingsFrame(QWidget *parent) : TZVSettingsFrame(parent), pages_(new QStackedWidget)
{
    setWindowTitle(tr("Talon"));
    helpContext = 130006;
    for (QLayout *const fields : {ClientPage(), ReportPage(), ReferralPage()}) {
        auto *const subPage = new QWidget;
        subPage->setLayout(fields);
        pages_->addWidget(subPage);
    }
    subPages = pages_->count();
    setLayout(areas(pages_));
    auto *const changes = new Changes;
    changes->setParent(this);
    for (QWidget *const field : QWidgetList{ComboEpisode, ComboKPV_KODS, ComboSpecialityCode, EditUserSerie, ComboUnitType, autoPopup_, toFile_, toOutbox_,
                                            ComboUserCode, ComboUnitCode})
        changes->Watch(field);
    for (QAbstractButton *const choice : contactType_->buttons())
        changes->Watch(choice);
    on(changes, &Changes::Changed, this, [this] { SetModified(); });
}

QLayout *TZVTalonSettingsFrame::ClientPage()
{
    ComboEpisode = MakeCodeBox("ComboEpisode", CoTalonCodes::EpisodeCodes());
    ComboKPV_KODS = MakeCodeBox("ComboKPV_KODS", CoTalonCodes::AssistanceTypeCodes());
    ComboSpecialityCode = MakeCodeBox("ComboSpecialityCode", CoTalonCodes::SpecialityCodes());
    EditUserSerie = MakeField<QLineEdit>("EditUserSerie", {}, Wide::Number);
    SetFieldSize(EditUserSerie, 2);
    ComboUnitType = MakeCodeBox("ComboUnitType", CoTalonCodes::UnitTypeCodes());
    autoPopup_ = MakeField<QCheckBox>("chkAutoPopup", tr("Show Talon dialog"));
    contactType_ = new TalonContactChoice(this);
    return column(line(tr("Episode code:"), ComboEpisode), line(tr("KPV_KODS:"), ComboKPV_KODS), line(tr("Speciality code:"), ComboSpecialityCode),
                  line(tr("Serie:"), EditUserSerie), line(tr("Unit type:"), ComboUnitType), autoPopup_,
                  contactType_->MakeGroup(tr("Default contact type")), stretch());
}

QLayout *TZVTalonSettingsFrame::ReportPage()
{
    toFile_ = MakeField<QRadioButton>("RadioToFile", tr("Save to file"));
    toOutbox_ = MakeField<QRadioButton>("RadioToOutbox", tr("Add to outbox"));
    ComboUserCode = MakeField<QComboBox>("ComboUserCode", {}, Wide::LongChoice);
    ComboUnitCode = MakeField<QComboBox>("ComboUnitCode", {}, Wide::LongChoice);
    administrator_ = group(tr("Administrator setttings"), line(tr("User code system:"), ComboUserCode), line(tr("Unit code system:"), ComboUnitCode));
    return column(group(tr("Default report  choice:"), toFile_, toOutbox_), administrator_, stretch());
}

QLayout *TZVTalonSettingsFrame::ReferralPage()
{
    ListReferral = new QListWidget;
    ListReferral->setObjectName("ListReferral");
    QPushButton *const edit = button("ButtonEditReferral", tr("Edit")), *const remove = button("ButtonDeleteReferral", tr("Delete"));
    QPushButton *const add = button("ButtonNewReferral", tr("New"));
    alias_ = MakeField<QLineEdit>("EditAlias", {}, Wide::Name);
    referralCode_ = MakeDigitsField("EditReferralCode", TTalonReferral::codeLength);
    referralSpeciality_ = MakeCodeBox("ComboReferralSpeciality", CoTalonCodes::SpecialityCodes(), true);
    referralUnit_ = MakeDigitsField("EditReferralUnit", TTalonReferral::unitCodeLength);
    ButtonSaveReferral = button("ButtonSaveReferral", tr("OK"));
    EditReferral({});

    on(ListReferral, &QListWidget::currentRowChanged, this, [this](int place) {
        EditReferral({});
        ShowReferral(referrals_.value(place));
    });
    on(add, &QPushButton::clicked, this, [this] { EditReferral(int(referrals_.size())); });
    on(edit, &QPushButton::clicked, this, [this] {
        if (ListReferral->currentRow() >= 0)
            EditReferral(ListReferral->currentRow());
    });
    on(remove, &QPushButton::clicked, this, [this] { DeleteReferral(); });
    on(ButtonSaveReferral, &QPushButton::clicked, this, [this] { SaveReferral(); });
    for (QLineEdit *const field : {alias_, referralCode_, referralUnit_})
        on(field, &QLineEdit::textChanged, this, [this] { ReferralFieldsValid(); });
    on(referralSpeciality_, &QComboBox::currentIndexChanged, this, [this] { ReferralFieldsValid(); });
    return column(ListReferral, row(edit, remove, add, stretch()),
                  group(tr("Referral properties"), line(tr("Alias:"), alias_), line(tr("User code:"), referralCode_),
                        line(tr("Speciality code:"), referralSpeciality_), line(tr("Unit code:"), referralUnit_), row(ButtonSaveReferral, stretch())));
}

void TZVTalonSettingsFrame::ShowReferral(const TTalonReferral &referral)
{
    alias_->setText(referral.alias);
    referralCode_->setText(referral.code);
    referralUnit_->setText(referral.unitCode);
    ChooseCode(referralSpeciality_, referral.specialityCode);
}

void TZVTalonSettingsFrame::EditReferral(std::optional<int> place)
{
    edited_ = place;
    for (QWidget *const field : QWidgetList{alias_, referralCode_, referralSpeciality_, referralUnit_})
        field->setEnabled(place.has_value());
    if (place)
        alias_->setFocus();
    ReferralFieldsValid();
}

void TZVTalonSettingsFrame::ReferralFieldsValid()
{
    ButtonSaveReferral->setEnabled(edited_ && !alias_->text().trimmed().isEmpty() && referralCode_->text().size() == TTalonReferral::codeLength
                                   && referralUnit_->text().size() == TTalonReferral::unitCodeLength && referralSpeciality_->currentIndex() > 0);
}

void TZVTalonSettingsFrame::SaveReferral()
{
    const TTalonReferral typed{referralCode_->text(), referralUnit_->text(), ChosenCode(referralSpeciality_), alias_->text().trimmed()};
    if (*edited_ < referrals_.size()) {
        referrals_[*edited_] = typed;
        ListReferral->item(*edited_)->setText(typed.alias);
    } else if (ListReferral->findItems(typed.alias, Qt::MatchFixedString).isEmpty()) {
        referrals_ << typed;
        ListReferral->addItem(typed.alias);
        ListReferral->setCurrentRow(ListReferral->count() - 1);
    } else {
        Refuse(alias_, tr("Name %s already exist").replace("%s", alias_->text()), mtWarning);
        return;
    }
    EditReferral({});
    SetModified();
}

void TZVTalonSettingsFrame::DeleteReferral()
{
    const int place = ListReferral->currentRow();
    if (place < 0)
        return;
    delete ListReferral->takeItem(place);
    referrals_.removeAt(place);
    EditReferral({});
    ShowReferral(referrals_.value(ListReferral->currentRow()));
    SetModified();
}

void TZVTalonSettingsFrame::LoadSettings()
{
    if (IsLoaded())
        return;
    const Recordset systems = Ask(&ITalonLv::GetReportSettings);
    FillCodeSystems(ComboUnitCode, Ask(&IFrameSet::GetUnitTermCodes, FrameData()->unitID), systems.Int("ReportUnitCodeSys"));
    FillCodeSystems(ComboUserCode, Ask(&IFrameSet::GetUserTermCodes, FrameData()->user.userID), systems.Int("ReportUserCodeSys"));
    administrator_->setEnabled(FrameData()->adminLevel >= adSystem);

    const auto settings = TZVTalonSettings::Load();
    ComboEpisode->setCurrentIndex(settings.careReason);
    ComboKPV_KODS->setCurrentIndex(settings.careType);
    ComboSpecialityCode->setCurrentIndex(settings.specCode);
    ComboUnitType->setCurrentIndex(settings.unitType);
    EditUserSerie->setText(settings.userSerie);
    autoPopup_->setChecked(settings.autoPopup);
    contactType_->Choose(settings.contactType);
    (settings.sendByZNX ? toOutbox_ : toFile_)->setChecked(true);
    referrals_ = TTalonReferral::Load(*TZVTalonSettings::OwnNode());
    for (const TTalonReferral &referral : std::as_const(referrals_))
        ListReferral->addItem(referral.alias);
    TZVSettingsFrame::LoadSettings();
}

void TZVTalonSettingsFrame::SaveSettings()
{
    if (!IsModified())
        return;
    auto settings = TZVTalonSettings::Load();
    settings.careReason = ComboEpisode->currentIndex();
    settings.careType = ComboKPV_KODS->currentIndex();
    settings.specCode = ComboSpecialityCode->currentIndex();
    settings.unitType = ComboUnitType->currentIndex();
    settings.userSerie = EditUserSerie->text();
    settings.autoPopup = autoPopup_->isChecked();
    settings.contactType = contactType_->checkedId();
    settings.sendByZNX = toOutbox_->isChecked();
    settings.Save();
    TTalonReferral::Save(*TZVTalonSettings::OwnNode(), referrals_);
    PostPrivateUpdate(tuSettings);

    // The code systems hold for the whole unit. An administrator is offered only those in which he has a code himself.
    Recordset systems = Ask(&ITalonLv::GetReportSettings);
    const auto take = [&](const QComboBox *box, const char *field, const QString &missing) {
        if (box->currentIndex() < 0)
            MessageDlgDefault(missing, mtWarning, mbOK);
        else if (box->isEnabled())
            systems.Set(field, box->currentData());
    };
    take(ComboUserCode, "ReportUserCodeSys", tr("Usercode is missing. Contact your administrator."));
    take(ComboUnitCode, "ReportUnitCodeSys", tr("Unitcode is missing. Contact your administrator."));
    systems.Post();
    if (FrameData()->adminLevel >= adSystem)
        Ask(&ITalonLv::SaveReportSettings, systems);
    SetModified(false);
}

TfrmTalonPatientAttributes::TfrmTalonPatientAttributes(QWidget *parent)
    : TZVPatientPropertyFrame(parent), groups_(new QListWidget), ComboPayer(MakeCodeBox("ComboPayer", CoTalonCodes::PayerCodes())),
      ComboInsurance(MakeCodeBox("ComboInsurance", CoTalonCodes::InsurerCodes())), ComboTerritory(MakeCodeBox("ComboTerritory", CoTalonCodes::TerritoryCodes()))
{
    setWindowTitle(tr("Talon"));
    helpContext = 130002;
    groups_->setObjectName("ListPatientGroups");
    setLayout(areas(page(group(tr("General information"), line(tr("Paying party:"), ComboPayer), line(tr("Insurance coding:"), ComboInsurance),
                               line(tr("Territory code:"), ComboTerritory)),
                         line(tr("Patient groups:"), groups_))));
    ApplyPayerRule(ComboPayer, ComboInsurance);
    for (QComboBox *const box : {ComboPayer, ComboInsurance, ComboTerritory})
        on(box, &QComboBox::currentIndexChanged, this, [this] { SetModified(); });
    on(groups_, &QListWidget::itemChanged, this, [this] { SetModified(); });
}

void TfrmTalonPatientAttributes::Activate()
{
    if (!IsShown())
        Revert();
    TZVPatientPropertyFrame::Activate();
}

void TfrmTalonPatientAttributes::Revert()
{
    const QStringList codes = CoTalonCodes::PatientGroupCodes().GetValues(), names = CoTalonCodes::PatientGroupCodes().GetNames();
    {
        const Busy busy(this);
        const Recordset stored = Ask(&ITalonLv::GetPatientAttributes, GetPatientID());
        shown_ = stored;
        ChooseCode(ComboPayer, stored.Text("PayerCode"));
        ChooseCode(ComboInsurance, ComboInsurance->isEnabled() ? stored.Text("InsurerCode") : QString());
        ChooseCode(ComboTerritory, stored.Text("DistrictCode"));
        const QStringList own = PatientGroupsOf(stored.Text("PatientGroup"));
        groups_->clear();
        for (qsizetype i = 0; i < codes.size(); ++i) {
            auto *const item = new QListWidgetItem(names[i], groups_);
            item->setData(Qt::UserRole, codes[i]);
            item->setToolTip(names[i].toHtmlEscaped());
            item->setCheckState(own.contains(codes[i]) ? Qt::Checked : Qt::Unchecked);
        }
    }
    if (IsModified())
        SetModified(false);
}

void TfrmTalonPatientAttributes::Save()
{
    if (!IsModified())
        return;
    QString groups;
    for (int i = 0; i < groups_->count(); ++i)
        if (groups_->item(i)->checkState() == Qt::Checked)
            groups += groups_->item(i)->data(Qt::UserRole).toString() + ", ";
    Recordset attributes = Ask(&ITalonLv::GetPatientAttributes, GetPatientID());
    shown_.NeedUnchanged(attributes);
    attributes.Edit();
    attributes.Set("PatientID", GetPatientID());
    attributes.Set("PayerCode", ChosenCode(ComboPayer));
    attributes.Set("InsurerCode", ComboInsurance->itemData(ComboInsurance->isEnabled() ? ComboInsurance->currentIndex() : 0));
    attributes.Set("DistrictCode", ChosenCode(ComboTerritory));
    if (groups_->count())               // without the list nobody has chosen to take them away
        attributes.Set("PatientGroup", groups);
    attributes.Post();
    Ask(&ITalonLv::SavePatientAttributes, attributes);
    shown_ = Ask(&ITalonLv::GetPatientAttributes, GetPatientID());
    SetModified(false);
    PostModuleMessage(tuPatientAttributes);
}

#include "moc_talon_settings.cpp"
