#include "modules/national_billing/bills/dkreferrals.h"
#include "controls/addresscards.h"
#include "controls/fields/monthcalendar.h"
#include "modules/national_billing/bills/bill_dialogs.h"
#include "modules/national_billing/bills/dkpatientdata.h"
#include "modules/national_billing/bills/dkpreviews.h"
#include "modules/national_billing/bills/dkprint.h"

namespace {
enum { hcReferrals = 125012, hcEditReferral, hcNewReferral, hcViewReferral };
const char referralsModule[] = "Module|Referrals";
const char describedType[] = "9";       // its kind is told in words
constexpr int typeTextSize = 350;
}

TfrmEconomyDkMyWorkReferrals::TfrmEconomyDkMyWorkReferrals(QWidget *parent)
    : DkAgreementList(parent, tr("Referrals (DK)"), ReferralColumns(true), &DkReferral::id, "Referrals", dpReferrals),
      edtFrom(ui::MakeField<TZVDropDownMonthCalendar>("edtFrom")), edtTo(ui::MakeField<TZVDropDownMonthCalendar>("edtTo"))
{
    helpContext = hcReferrals;
    AddTool(ttNew, [this] { OpenFrame(mcNew, vsNew, DataRowID(-1), referralsModule); });
    AddTool(ttEdit, WithCurrent([this](const DkReferral &row) { OpenRow(mcEdit, vsEdit, row); }));
    AddTool(ttView, [this] { View(); });
    AddTool(ttDelete, [this] { Delete(); });
    AddSettingsTool();
    edtFrom->SetDate(Today().AddMonths(-2));
    edtTo->SetDate(Today());
    edtFrom->SetAllowEmpty(false);
    edtTo->SetAllowEmpty(false);
    ShowSlidePanel(ui::column(ui::group(tr("Selection"), ui::line(tr("From"), edtFrom), ui::line(tr("To"), edtTo), AgreementLine(),
                                        SpecialityLine(), btnUpdate),
                              ui::stretch()));
}

void TfrmEconomyDkMyWorkReferrals::FillAgreements()
{
    DkAgreementList::FillAgreements();
    if (cbxAgreement->currentIndex() < 0 && cbxAgreement->count())
        cbxAgreement->setCurrentIndex(0);
}

void TfrmEconomyDkMyWorkReferrals::Fill()
{
    if (AgreementID())
        DkAgreementList::Fill();
}

std::vector<DkReferral> TfrmEconomyDkMyWorkReferrals::Load()
{
    return FromRows<DkReferral>(TEconomyDk::GetReferralList({}, AgreementID(), edtFrom->GetDate(), edtTo->GetDate()));
}

void TfrmEconomyDkMyWorkReferrals::Preview(const DkReferral &row)
{
    ShowReferralPreview(*PreView, row.id, dpList);
}

void TfrmEconomyDkMyWorkReferrals::DeleteRows(const std::vector<DkReferral> &rows)
{
    QList<int> ids;
    for (const DkReferral &row : rows)
        ids << row.id;
    if (!TEconomyDk::DeleteReferrals(ids))
        throw Error(tr("Can not delete referral because it is referenced by one or more bills"));
    for (const int id : ids)
        PostDataRowDeleted(DataRowID(id));
}

void TfrmEconomyDkMyWorkReferrals::Print()
{
    const char *const report = "EconomyDk_Referral_List_MyWork";
    if (TreeList->GetCheckedCount()) {
        PrintReferralList(GetParty(), report, CheckedRows());
    } else if (AgreementID()) {
        const auto told = ReadForPaper();
        PrintReferralList(GetParty(), report, Rows.Records());
    }
}

// Editor

TfrmEconomyDkEditReferral::TfrmEconomyDkEditReferral(QWidget *parent)
    : EditOf(parent, {tr("New Referral (DK)"), tr("Edit Referral (DK)"), tr("View Referral (DK)")}, {nullptr, referralsModule}),
      cbxAgreement(ui::MakeField<QComboBox>("cbxAgreement", {}, ui::Wide::LongChoice)),
      cbxReferralType(ui::MakeField<QComboBox>("cbxReferralType", {}, ui::Wide::LongChoice)),
      cbxSpeciality(ui::MakeField<QComboBox>("cbxSpeciality", {}, ui::Wide::LongChoice)),
      edtSpeciality(ui::MakeField<QLineEdit>("edtSpeciality", {}, ui::Wide::Code)), PatientAddressCard(new TZVPatientAddressCard)
{
    using R = DkReferral;
    owner = RowOwner::Person;
    edtSpeciality->setReadOnly(true);
    edtSpeciality->setFocusPolicy(Qt::ClickFocus);
    PatientAddressCard->setObjectName("PatientAddressCard");
    InitPatientCard(PatientAddressCard);
    SetForm(ui::page(
        PatientAddressCard,
        ui::group(tr("Referred to"),
                  bind("edtReceived", tr("&Received"), &R::received),
                  ui::row(ui::CaptionedField(cbxAgreement, tr("&Agreement")), ui::CaptionedField(edtSpeciality, tr("Speciality"))),
                  ui::line(tr("&Type"), cbxReferralType),
                  bind("memReferralTypeText", tr("Short &description"), &R::typeText)),
        ui::group(tr("Referred from"),
                  bind("edtReferralDate", tr("Referra&ldate"), &R::referralDate),
                  bind("edtCareliable", tr("&Care provider:"), &R::careliable),
                  bind("edtAgreementNr", tr("&Id"), &R::agreementNr, ui::Wide::LongChoice),
                  ui::line(tr("S&peciality"), cbxSpeciality),
                  bind("memSummary", tr("Su&mmary"), &R::summary))));
    on(cbxAgreement, &QComboBox::currentIndexChanged, this, [this] {
        ShowAgreement();
        DataChanged();
    });
    on(cbxReferralType, &QComboBox::currentIndexChanged, this, [this] {
        typeID_ = GetReferralTypeRow(cbxReferralType).value_or(DkReferralType()).id;
        ShowType();
        DataChanged();
    });
    on(cbxSpeciality, &QComboBox::currentIndexChanged, this, [this] { DataChanged(); });
}

void TfrmEconomyDkEditReferral::InitFrame()
{
    const bool isNew = IsNew() || frameKind == mcNew;
    helpContext = isNew ? hcNewReferral : hcEditReferral;
    if (isNew)
        patient_ = PatientOfNewRow(*GetParty(), Command());
    EditOf::InitFrame();
    if (!rows.isEmpty())
        (!isNew ? bind.FieldOf(&DkReferral::received) : cbxAgreement->currentIndex() < 0 ? cbxAgreement : cbxReferralType)->setFocus();
}

bool TfrmEconomyDkEditReferral::MatchesCommand(const TZVModuleParamCommand &command)
{
    return !AsksForPatient(*GetParty(), command) && EditOf::MatchesCommand(command);
}

void TfrmEconomyDkEditReferral::FillChoices()
{
    FillAgreementCombo(cbxAgreement);
    FillSpecialityCombo(cbxSpeciality, false);
}

Recordsets TfrmEconomyDkEditReferral::NewRows()
{
    if (!patient_)
        return {};
    Recordset row = Ask(&IEDkClient::NewReferral);
    row.Append();
    row.Set("PatientID", patient_);
    row.Set("Received", Today());
    row.Set("ReferralDate", Today());
    return {row};
}

void TfrmEconomyDkEditReferral::ShowRows()
{
    EditOf::ShowRows();
    const auto referral = FromRow<DkReferral>(rows.first());
    FillPatientCard(PatientAddressCard, FrameData()->LoadPatient(referral.patientID));
    IsNew() ? SelectDefaultAgreement(cbxAgreement) : void(SelectAgreement(cbxAgreement, referral.agreementID));
    SelectSpeciality(cbxSpeciality, referral.Speciality());
    typeID_ = referral.typeID;
    ShowAgreement();
}

void TfrmEconomyDkEditReferral::ShowAgreement()
{
    const std::optional<DkAgreement> agreement = GetAgreementRow(cbxAgreement);
    edtSpeciality->setText(agreement ? agreement->Speciality() : QString());
    FillReferralTypeCombo(cbxReferralType, edtSpeciality->text());
    SelectReferralType(cbxReferralType, typeID_);
    ShowType();
}

void TfrmEconomyDkEditReferral::ShowType()
{
    bind.FieldOf(&DkReferral::typeText)->setVisible(GetReferralTypeRow(cbxReferralType).value_or(DkReferralType()).type == describedType);
}

std::pair<QWidget *, QString> TfrmEconomyDkEditReferral::FindFault()
{
    using R = DkReferral;
    const R referral = Edited();
    if (referral.received.IsEmpty() || referral.received.Day() > Today())
        return {bind.FieldOf(&R::received), tr("The day on which it was received is missing or in the future.")};
    if (cbxAgreement->currentIndex() < 0)
        return {cbxAgreement, tr("Agreement is missing")};
    if (cbxReferralType->currentIndex() < 0)
        return {cbxReferralType, tr("Type is missing")};
    if (!bind.FieldOf(&R::typeText)->isHidden() && referral.typeText.trimmed().isEmpty())
        return {bind.FieldOf(&R::typeText), tr("Short description is missing")};
    if (referral.referralDate.IsEmpty() || referral.received.Day() < referral.referralDate.Day())
        return {bind.FieldOf(&R::referralDate), tr("The referral's date is missing or later than the day on which it was received.")};
    if (referral.agreementNr.trimmed().isEmpty())
        return {bind.FieldOf(&R::agreementNr), tr("Id is missing")};
    return {};
}

void TfrmEconomyDkEditReferral::UpdateButtons()
{
    EditOf::UpdateButtons();
    if (rows.isEmpty() || FindFault().first)
        Tool("btnSave")->setEnabled(false);
}

// Closing the casebook saves without the button.
bool TfrmEconomyDkEditReferral::MayBeSaved()
{
    if (const auto [field, why] = FindFault(); field)
        return ui::Refuse(field, why);
    return bind.FieldOf(&DkReferral::typeText)->isHidden() || Edited().typeText.size() <= typeTextSize
        || bind.Refuse(&DkReferral::typeText, tr("The short description has room for %1 characters.").arg(typeTextSize));
}

void TfrmEconomyDkEditReferral::WriteRows(Recordsets &copies)
{
    DkReferral referral = Edited();
    if (IsNew()) {
        referral.created = Now();
        referral.createdBy = FrameData()->user.userDataID;
    }
    referral.agreementID = GetAgreementRow(cbxAgreement)->id;
    referral.typeID = typeID_;
    if (bind.FieldOf(&DkReferral::typeText)->isHidden())
        referral.typeText.clear();
    if (cbxSpeciality->currentIndex() >= 0) {
        referral.specialityType = SelectedSpecialityType(cbxSpeciality);
        referral.specialityNr = SelectedSpecialityNr(cbxSpeciality);
    }
    ToRow(referral, copies.first());
}

std::optional<RowKey> TfrmEconomyDkEditReferral::StoreRows(const Recordsets &copies)
{
    return RowKey(Ask(&IEDkClient::SaveReferral, copies.first()));
}

// View

TfrmEconomyDkViewReferral::TfrmEconomyDkViewReferral(QWidget *parent) : ViewFrame(parent, tr("View Referral (DK)"), {nullptr, referralsModule})
{
    helpContext = hcViewReferral;
    owner = RowOwner::Person;
}

Recordset TfrmEconomyDkViewReferral::ShowRow(int)
{
    ShowReferralPreview(*PreView, key.Number(), dpView);
    return Ask(&IEDkClient::GetReferral, key.Number());
}

#include "moc_dkreferrals.cpp"
