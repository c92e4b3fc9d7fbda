#include "modules/national_billing/bills/bill_edit.h"
#include "controls/addresscards.h"
#include "controls/fields/choicebox.h"
#include "controls/fields/monthcalendar.h"
#include "controls/fields/timepicker.h"
#include "controls/fields/typedfield.h"
#include "controls/pickpage.h"
#include "core/base/dates.h"
#include "core/facade/errors.h"
#include "core/session/registrations.h"
#include "modules/national_billing/bills/bill_dialogs.h"
#include "modules/national_billing/bills/bill_lines.h"
#include "modules/national_billing/bills/dkpatientdata.h"
#include "modules/national_billing/bills/dkprint.h"
#include "modules/national_billing/bills/invoice_dialogs.h"

namespace {
enum { hcEditBill = 125006, hcNewBill, hcViewBill };

void Tell(const QString &error)
{
    MessageDlgDefault(error, mtError, mbOK);
}
}

TfrmEconomyDkEditBill::TfrmEconomyDkEditBill(QWidget *parent)
    : OfModule(parent, {tr("New Bill (DK)"), tr("Edit Bill (DK)"), tr("View Bill (DK)")}),
      cbxAgreement(ui::MakeField<QComboBox>("cbxAgreement", {}, ui::Wide::LongChoice)), cbxUser(ui::MakeField<QComboBox>("cbxUser", {}, ui::Wide::LongChoice)),
      cbxInconvienienceCode(ui::MakeField<QComboBox>("cbxInconvienienceCode", {}, ui::Wide::LongChoice)),
      edtDate(ui::MakeField<TZVDropDownMonthCalendar>("edtDate")), edtTime(new TZVTimePicker),
      edtSpeciality(ui::MakeField<QLineEdit>("edtSpeciality", {}, ui::Wide::Code)),
      edtStatisticValue(ui::MakeField<QLineEdit>("edtStatisticValue", {}, ui::Wide::Code)), PatientAddressCard(new TZVPatientAddressCard),
      PatientDataCard(new TZVAddressCard), ReferralCard(new TZVAddressCard), ppmPatientCard(new QMenu(this)), lines_(new DkBillLines([this] {
          return DkBillLines::Head{SelectedCode(cbxInconvienienceCode), edtSpeciality->text(),
                                   GetAgreementUserRow(cbxUser).value_or(DkUser()).userDataID, BillDate()};
      }))
{
    owner = RowOwner::Person;
    edtTime->setObjectName("edtTime");
    edtDate->SetAllowEmpty(false);
    edtSpeciality->setReadOnly(true);
    edtSpeciality->setFocusPolicy(Qt::ClickFocus);
    ui::SetFieldSize(edtStatisticValue, 6);
    PatientAddressCard->setObjectName("PatientAddressCard");
    InitPatientCard(PatientAddressCard);
    PatientDataCard->setObjectName("PatientDataCard");
    PatientDataCard->SetItems({"PatientGroup=", "HI_Group=", "AgreementName=", "", "BillStatisticValue=", "", "PatientCardStatus="});
    PatientDataCard->SetHideEmptyItems(true);
    PatientDataCard->SetCaption("PatientGroup", tr("Patientgroup"));
    PatientDataCard->SetCaption("HI_Group", tr("Healthinsurancegroup"));
    PatientDataCard->SetCaption("AgreementName", tr("Agreement"));
    PatientDataCard->SetCaption("BillStatisticValue", "");
    PatientDataCard->SetCaption("PatientCardStatus", tr("PatientCard"));
    ReferralCard->setObjectName("ReferralCard");
    ReferralCard->SetItems({"ReferralDateAndCareliable=", "ReferralType=", "", "ReferralBillCount="});
    ReferralCard->Item(0).clickable = true;
    ReferralCard->SetCaption("ReferralDateAndCareliable", tr("Referral"));
    ReferralCard->SetCaption("ReferralType", tr("Type"));
    ReferralCard->SetCaption("ReferralBillCount", "");

    auto *const cards = new QHBoxLayout;
    for (QWidget *const card : std::initializer_list<QWidget *>{PatientAddressCard, PatientDataCard, ReferralCard})
        cards->addWidget(card, 1, Qt::AlignTop);
    QScrollArea *const page = ui::ForPicking(ui::page(
        cards,
        ui::group(tr("Bill (DK)"),
                  ui::row(ui::CaptionedField(cbxAgreement, tr("&Agreement")), ui::CaptionedField(edtSpeciality, tr("Speciality"))),
                  ui::row(ui::CaptionedField(cbxUser, tr("&User")), ui::CaptionedField(edtStatisticValue, tr("Statistic &value"))),
                  ui::row(ui::CaptionedField(cbxInconvienienceCode, tr("&InconvenienceCode")), ui::CaptionedField(edtDate, tr("Da&te")), edtTime)),
        lines_));
    SetForm(page);
    AddTools();

    SetMessageFlags(hfOthersUpdated | hfOthersNew | hfAnyParty);        // cards are read in "My work"
    Events().SetOnNewWithData([this](TModuleID sender, const QString &payload) {
        if (sender == miCardReader)
            CardRead(payload);
    });
    on(ChoiceBox::Of(cbxAgreement), &ChoiceBox::Settled, this, &TfrmEconomyDkEditBill::cbxAgreementChange);
    on(ChoiceBox::Of(cbxInconvienienceCode), &ChoiceBox::Settled, this, &TfrmEconomyDkEditBill::cbxInconvienienceCodeChange);
    const auto changed = [this] { DataChanged(); };
    on(cbxUser, &QComboBox::currentIndexChanged, this, changed);
    on(edtDate, &QLineEdit::textChanged, this, changed);
    on(edtDate, &TZVDropDownMonthCalendar::EditValueChanged, this, [this] {
        const DateTime day = edtDate->GetDate(), before = bill_.billDate;
        bill_.billDate = DateTime(day.ToQDate(), before.ToQTime());
        lines_->MoveDay(before.Day(), day);
    });
    on(edtTime, &TZVTimePicker::Change, this, changed);
    on(edtStatisticValue, &QLineEdit::textChanged, this, changed);
    on(lines_, &DkBillLines::Changed, this, changed);
    on(lines_, &DkBillLines::Added, this, [this] {
        if (lines_->CardStatus() != pcsUnknown)
            SetCardStatus(lines_->CardStatus());
    });
    on(lines_, &DkBillLines::Deleted, this, [this] {
        if (bill_.CardStatus() != pcsTelephone && bill_.CardStatus() != pcsHomeVisit)
            return;
        SetCardStatus(lines_->CardStatus());
        RegisterCardIfRead();
    });
    on(PatientDataCard, &TZVAddressCard::ItemClick, this,
       [this] { ppmPatientCard->popup(PatientDataCard->mapToGlobal(PatientDataCard->rect().bottomLeft())); });
    on(ReferralCard, &TZVAddressCard::ItemClick, this, [this] { OpenFrame(mcView, vsView, DataRowID(bill_.referralID), "Module|Referrals"); });
}

void TfrmEconomyDkEditBill::AddTools()
{
    AddTool("btnEdit", tr("Edit"), "edit", [this] { Edit(); }, ttEdit, "btnSave");
    AddTool("btnComplete", tr("Complete"), "done", [this] {
        completing_ = true;
        SaveAndClose();
    });
    ToolBar()->addSeparator();
    AddTool("btnReferral", tr("Referral..."), "document", [this] { btnReferralClick(); });
    AddTool("btnPatientData", tr("Patientdata..."), "patientdata", [this] { btnPatientDataClick(); });
    AddTool("btnSendInvoice", tr("Send invoice..."), "outbox", [this] { btnSendInvoiceClick(); });
    ppmPatientCard->setObjectName("ppmPatientCard");
    FillPatientCardMenu(ppmPatientCard, [this](PatientCardStatus status) { ChooseCardStatus(status); });
    QAction *const card = AddTool("btnPatientCard", tr("PatientCard"), "cardreader", [] {});
    card->setMenu(ppmPatientCard);
    qobject_cast<QToolButton *>(ToolBar()->widgetForAction(card))->setPopupMode(QToolButton::InstantPopup);
}

// Opening

void TfrmEconomyDkEditBill::InitFrame()
{
    rowCommand.parameters = "Module|" + Command().params.GetValue("Module");
    if (IsNew() || frameKind == mcNew)
        patient_ = PatientOfNewRow(*GetParty(), Command());
    EditFrame::InitFrame();
    if (rows.isEmpty() || IsView())
        return;
    if (IsNew() && cbxAgreement->currentIndex() < 0)
        cbxAgreement->setFocus();
    else if (IsNew() && cbxUser->currentIndex() < 0)
        cbxUser->setFocus();
    else if (IsNew() && !edtStatisticValue->isHidden())
        edtStatisticValue->setFocus();
    else
        lines_->setFocus();
}

bool TfrmEconomyDkEditBill::MatchesCommand(const TZVModuleParamCommand &command)
{
    return !AsksForPatient(*GetParty(), command) && OfModule::MatchesCommand(command);
}

void TfrmEconomyDkEditBill::FillChoices()
{
    FillInconvenienceCodeCombo(cbxInconvienienceCode);
    FillAgreementCombo(cbxAgreement);
}

Recordsets TfrmEconomyDkEditBill::NewRows()
{
    if (!patient_)
        return {};
    Recordset bill = Ask(&IEDkClient::NewBill);
    bill.Append();
    bill.Set("PatientID", patient_);
    bill.Set("Created", Now());
    bill.Set("BillDate", Now());
    bill.Set("CreatedBy", FrameData()->user.userDataID);
    return {bill, Ask(&IEDkClient::NewPatientArticles)};
}

Recordsets TfrmEconomyDkEditBill::LoadRows()
{
    return {Ask(&IEDkClient::GetBill, key.Number()), Ask(&IEDkClient::GetPatientArticles, key.Number())};
}

void TfrmEconomyDkEditBill::ShowRows()
{
    bill_ = FromRow<DkBill>(rows[0]);
    if (bill_.IsLocked())               // the appointment book offers every bill that is not completed
        viewState = vsView;
    helpContext = IsNew() ? hcNewBill : IsView() ? hcViewBill : hcEditBill;
    if (!IsNew())
        setWindowTitle(IsView() ? tr("View Bill (DK)") : tr("Edit Bill (DK)"));
    FillPatientCard(PatientAddressCard, FrameData()->LoadPatient(MainRegistration(bill_.patientID)));      // whom the claim names
    LoadPatientData();
    edtDate->SetDate(bill_.billDate.Day());
    edtTime->SetTime(bill_.billDate.ToQTime());
    lines_->SetLines(FromRows<DkPatientArticle>(rows[1]));
    IsNew() ? BeginBill() : ShowBill();
    SetCardStatus(bill_.CardStatus());
    ShowReferral();
    for (QWidget *const field : std::initializer_list<QWidget *>{cbxAgreement, cbxUser, cbxInconvienienceCode, edtDate, edtTime, edtStatisticValue})
        field->setEnabled(!IsView());
    lines_->sgArticles->SetReadOnly(IsView());
}

void TfrmEconomyDkEditBill::BeginBill()
{
    ShowStatisticValue(patientData_.billStatisticValue);
    RegisterCardIfRead();
    if (!SelectAgreement(cbxAgreement, patientData_.agreementID)) {
        if (patientData_.agreementID > 0)
            MessageDlgDefault(tr("Could not set patients agreement"), mtInformation, mbOK);
        if (!SelectAgreement(cbxAgreement, Command().params.GetValue("AgreementId").toInt()))
            SelectDefaultAgreement(cbxAgreement);
    }
    cbxAgreementChange();
}

void TfrmEconomyDkEditBill::ShowBill()
{
    ShowStatisticValue(bill_.statisticValue);
    edtSpeciality->setText(bill_.Speciality());
    if (!SelectCode(cbxInconvienienceCode, bill_.inconvenienceCode))
        Tell(tr("No such InconvienienceCode"));
    if (!SelectAgreement(cbxAgreement, bill_.agreementID))
        return Tell(tr("No such Agreement"));
    ApplyAgreement(*GetAgreementRow(cbxAgreement));
    if (!SelectAgreementUser(cbxUser, FrameData()->GetUser(bill_.responsible).userID))
        Tell(tr("No such User"));
}

void TfrmEconomyDkEditBill::Edit()
{
    // It may have been on the screen for long, and its card status has been stored since it was read.
    const Recordsets read = LoadRows();
    if (read[0].IsEmpty())
        return CloseFrame();
    rows = read;
    if (!FromRow<DkBill>(rows[0]).IsLocked()) {
        GoOnAsEditor(*this, key, rowCommand);
        Tool("btnEdit")->setVisible(false);
    }
    {
        const Busy busy(this);
        ShowRows();
    }
    DataSaved();
    lines_->setFocus();
}

void TfrmEconomyDkEditBill::UpdateButtons()
{
    EditFrame::UpdateButtons();
    const std::optional<DkAgreement> agreement = GetAgreementRow(cbxAgreement);
    const bool ready = !IsView() && agreement && cbxUser->currentIndex() >= 0 && cbxInconvienienceCode->currentIndex() >= 0 && !lines_->Lines().empty();
    const DkBillLines::Sums sums = lines_->Totals();
    const bool saves = ready && Tool("btnSave")->isEnabled();
    Tool("btnEdit")->setEnabled(IsView() && !bill_.IsLocked());
    Tool("btnSave")->setEnabled(saves);
    Tool("btnComplete")->setVisible(!agreement || !agreement->autoComplete);
    Tool("btnComplete")->setEnabled(saves && sums.reimbursement);
    Tool("btnSendInvoice")->setEnabled(ready && (sums.patientFee.value_or(Amount()) || sums.excludingTax));
    Tool("btnReferral")->setVisible(!agreement || agreement->showReferral);
    Tool("btnReferral")->setEnabled(!IsView() && agreement);
    Tool("btnPatientCard")->setEnabled(!IsSetByProgram(bill_.CardStatus()));
}

// The head

void TfrmEconomyDkEditBill::cbxAgreementChange()
{
    const std::optional<DkAgreement> agreement = GetAgreementRow(cbxAgreement);
    if (!agreement || agreement->id == bill_.agreementID)
        return;
    auto takeBack = qScopeGuard([this] { SelectAgreement(cbxAgreement, bill_.agreementID); });
    SelectAgreement(cbxAgreement, bill_.agreementID);
    const QString usual = GetAgreementRow(cbxAgreement).value_or(DkAgreement()).defaultInconvenienceCode;
    const QString code = bill_.inconvenienceCode == usual ? agreement->defaultInconvenienceCode : bill_.inconvenienceCode;     // an evening stays one
    SelectAgreement(cbxAgreement, agreement->id);
    const QString speciality = agreement->Speciality();
    if (speciality.isEmpty())
        return Tell(tr("Agreement has no Speciality"));
    // The articles stand under speciality and code.
    if ((speciality != edtSpeciality->text() || code != bill_.inconvenienceCode) && !ClearLines())
        return;
    bill_.agreementID = agreement->id;
    edtSpeciality->setText(speciality);
    bill_.ClearReferral();
    ShowReferral();
    SelectCode(cbxInconvienienceCode, code);
    bill_.inconvenienceCode = SelectedCode(cbxInconvienienceCode);
    if (const std::optional<DkUser> user = GetAgreementUserRow(cbxUser))
        userID_ = user->userID;
    ApplyAgreement(*agreement);
    SelectAgreementUser(cbxUser, userID_ ? userID_ : GetParty()->GetCurrentUser().userID);
    DataChanged();
}

void TfrmEconomyDkEditBill::ApplyAgreement(const DkAgreement &agreement)
{
    lines_->ShowColumnsOf(agreement);
    FillAgreementUserCombo(cbxUser, agreement.id);
}

void TfrmEconomyDkEditBill::cbxInconvienienceCodeChange()
{
    if (!ClearLines())
        return void(SelectCode(cbxInconvienienceCode, bill_.inconvenienceCode));
    bill_.inconvenienceCode = SelectedCode(cbxInconvienienceCode);
    DataChanged();
}

bool TfrmEconomyDkEditBill::ClearLines()
{
    if (lines_->Lines().empty())
        return true;
    if (MessageDlgHelp(tr("All articles will be deleted if you proceed with this change!") + "\r\n" + tr("Do you want to continue?"), mtConfirmation,
                       mbYes | mbNo, {}, mbNo) != mrYes)
        return false;
    lines_->SetLines({});
    emit lines_->Deleted();             // a telephone call that is gone says nothing about the card any more
    return true;
}

// The card

void TfrmEconomyDkEditBill::SetCardStatus(PatientCardStatus status)
{
    const bool differs = status != bill_.CardStatus();
    if (differs)
        bill_.SetCardStatus(status);
    AddressCardItem &item = PatientDataCard->Item("PatientCardStatus");
    item.image = EconomyDk_Images().Get(PatientCardImage(status));
    item.clickable = !IsSetByProgram(status);
    PatientDataCard->SetValue(item.name, PatientCardStatusText(status));
    if (differs && !IsView())
        DataChanged();
    UpdateButtons();
}

void TfrmEconomyDkEditBill::ChooseCardStatus(PatientCardStatus status)
{
    if (IsSetByProgram(bill_.CardStatus()))             // the card was read while the menu was open
        return;
    if (IsView()) {
        CheckSamePerson(*GetParty(), bill_.patientID);
        if (!UnlessOvertaken([&] { TEconomyDk::ChangeBill(key.Number(), [&](DkBill &bill) { bill.SetCardStatus(status); }); }))
            return;
        Module().PostPrivateUpdate(dpBills);
    }
    SetCardStatus(status);
}

void TfrmEconomyDkEditBill::RegisterCardIfRead()
{
    if (!IsSetByProgram(bill_.CardStatus()) && Ask(&IEDkClient::CheckPatientDate, bill_.patientID, bill_.created))
        ChooseCardStatus(pcsRegistered);
}

void TfrmEconomyDkEditBill::CardRead(const QString &payload)
{
    if (!rows.isEmpty() && PatientOfCardRead(payload) == bill_.patientID)
        RegisterCardIfRead();
}

// Patient data and referral

void TfrmEconomyDkEditBill::LoadPatientData()
{
    patientData_ = FromRow<DkPatientData>(Ask(&IEDkClient::GetPatientData, bill_.patientID));
    PatientDataCard->BeginUpdate();
    PatientDataCard->SetValue("PatientGroup", patientData_.patientGroupDescription);
    PatientDataCard->SetValue("HI_Group", patientData_.healthInsuranceGroupDescription);
    PatientDataCard->SetValue("AgreementName", patientData_.AgreementName());
    PatientDataCard->SetValue("BillStatisticValue",
                              patientData_.billStatisticValue.isEmpty() ? QString() : tr("Statistic : ") + patientData_.billStatisticValue);
    PatientDataCard->EndUpdate();
}

void TfrmEconomyDkEditBill::ShowStatisticValue(const QString &value)
{
    ui::SetFieldValue(edtStatisticValue, value);
    edtStatisticValue->setVisible(!value.isEmpty());
}

void TfrmEconomyDkEditBill::btnPatientDataClick()
{
    CheckSamePerson(*GetParty(), bill_.patientID);
    if (TfrmEconomyDkPatientData(this, GetDataModule(), bill_.patientID).ShowModal() != mrOk)
        return;
    const QString before = patientData_.billStatisticValue;
    LoadPatientData();
    if (!IsView() && patientData_.billStatisticValue != before)         // else the bill has its own
        ShowStatisticValue(patientData_.billStatisticValue);
}

void TfrmEconomyDkEditBill::ShowReferral()
{
    ReferralCard->setVisible(bill_.HasReferral());
    if (!bill_.HasReferral())
        return;
    const auto referral = FromRow<DkReferral>(Ask(&IEDkClient::GetReferral, bill_.referralID));
    ReferralCard->SetValue("ReferralDateAndCareliable", (DateToDisplayString(false, referral.referralDate) + "  " + referral.careliable).trimmed());
    ReferralCard->SetValue("ReferralType", referral.type + ", " + referral.typeDescription);
    ReferralCard->SetValue("ReferralBillCount", tr("ReferralBillCount : ") + QString::number(referral.billCount));
}

void TfrmEconomyDkEditBill::btnReferralClick()
{
    TfrmEconomyDkBillReferrals dialog(this, bill_.agreementID, bill_.patientID, bill_.referralID);
    const std::optional<DkReferral> referral = dialog.ShowModal() == mrOk ? dialog.GetReferral() : std::nullopt;
    if (!referral)
        return;
    bill_.referralID = referral->id;
    bill_.referralDate = referral->referralDate;
    bill_.referralType = referral->type.left(1);
    bill_.referralAgreementNr = referral->agreementNr;
    ShowReferral();
    DataChanged();
}

// Saving

DateTime TfrmEconomyDkEditBill::BillDate() const
{
    const QTime time = edtTime->GetTime();
    return DateTime(edtDate->GetDate().ToQDate(), QTime(time.hour(), time.minute()));
}

DkBill TfrmEconomyDkEditBill::Edited() const
{
    const DkBill stored = FromRow<DkBill>(rows[0]);
    DkBill bill = bill_;
    bill.id = stored.id;
    bill.billDate = BillDate();
    bill.specialityType = SpecialityTypeOfText(edtSpeciality->text());
    bill.specialityNr = SpecialityNrOfText(edtSpeciality->text());
    bill.responsible = GetAgreementUserRow(cbxUser).value_or(DkUser()).userDataID;
    bill.statisticValue = edtStatisticValue->text();
    bill.closed = closed_.value_or(stored.closed);
    bill.closedBy = !closed_ ? stored.closedBy : closed_->IsEmpty() ? UserDataID() : FrameData()->user.userDataID;
    return bill;
}

bool TfrmEconomyDkEditBill::Validate()
{
    // Closing the casebook saves without the button, which is off while one of the first four is missing.
    if (cbxAgreement->currentIndex() < 0)
        return ui::Refuse(cbxAgreement, tr("Agreement is missing"));
    if (cbxUser->currentIndex() < 0)
        return ui::Refuse(cbxUser, tr("User is missing."));
    if (cbxInconvienienceCode->currentIndex() < 0)
        return ui::Refuse(cbxInconvienienceCode, tr("InconvienienceCode is missing"));
    if (lines_->Lines().empty())
        return ui::Refuse(lines_, tr("No Articles"));
    const DkBill bill = Edited();
    if (bill.billDate > Now())
        return ui::Refuse(edtDate, tr("Date and time in the future is not allowed"));
    if (!bill.statisticValue.isEmpty() && bill.statisticValue.size() != 6)
        return ui::Refuse(edtStatisticValue, tr("Statistic value must be empty or 6 characters"));
    return Module().GetEconomyDk().ValidateBill(bill, lines_->Lines());
}

bool TfrmEconomyDkEditBill::Save()
{
    const auto done = qScopeGuard([this] {
        completing_ = false;
        closed_.reset();
    });
    return lines_->sgArticles->Commit() && EditFrame::Save();
}

// It has its number before it is stored. When the answer to that was lost, the next save goes on with the stored bill and makes no second one.
bool TfrmEconomyDkEditBill::NumberNewBill()
{
    return UnlessOvertaken([this] {
        const int number = rows[0].Int("EDkBillID");
        if (!number) {
            rows[0].Edit();
            rows[0].Set("EDkBillID", Ask(&IEDkClient::ReserveBill));
            return rows[0].Post();
        }
        const Recordset stored = Ask(&IEDkClient::GetBill, number);
        if (stored.IsEmpty())
            return;
        const Recordset lines = Ask(&IEDkClient::GetPatientArticles, number);
        for (const DkPatientArticle &line : FromRows<DkPatientArticle>(lines))
            if (line.createdBy != FrameData()->user.userDataID)         // a colleague has corrected it meanwhile
                throw ServerError(erNoRecordAffected, "EDkBill");
        rows = {stored, lines};
    });
}

bool TfrmEconomyDkEditBill::MayBeSaved()
{
    if ((!isValidated_ && !Validate()) || (IsNew() && !NumberNewBill()))
        return false;
    if (GetAgreementRow(cbxAgreement)->autoComplete) {
        closed_ = Edited().billDate;
    } else if (completing_) {
        const DateTime earliest = LatestArticleDate(lines_->Lines());
        QWidget *const sending = QApplication::activeModalWidget();
        TfrmEconomyDk_Bill_Complete dialog(sending ? sending : this, earliest, std::max(earliest, Edited().closed.Day()));
        if (dialog.ShowModal() != mrOk)
            return false;
        closed_ = dialog.GetDate();
    }
    return true;
}

void TfrmEconomyDkEditBill::WriteRows(Recordsets &copies)
{
    ToRow(Edited(), copies[0]);
    Recordset &stored = copies[1];
    // All lines are written anew, so the server refuses whoever saves second. Cell by cell, his quantity could land on a colleague's article.
    DeleteAllRecords(stored);
    for (int place = 0; DkPatientArticle line : lines_->Lines()) {
        line.sortOrder = place++;
        stored.Append();
        ToRow(line, stored);
        stored.Post();
    }
}

std::optional<RowKey> TfrmEconomyDkEditBill::StoreRows(const Recordsets &copies)
{
    int id = 0;
    UnlessOvertaken([&] { id = Ask(&IEDkClient::SaveBill, copies[0], copies[1]); });
    return id > 0 ? std::optional<RowKey>(id) : std::nullopt;
}

void TfrmEconomyDkEditBill::Announce(bool)
{
    Module().PostPrivateUpdate(dpBills);
}

void TfrmEconomyDkEditBill::btnSendInvoiceClick()
{
    if (!TypedField::Check(this) || !lines_->sgArticles->Commit() || !Validate())
        return;
    TfrmEconomyDk_Send_Invoice dialog(this, Module(), QList<int>(), bill_.agreementID, bill_.patientID);
    dialog.OnBeforeSave = [this](QList<int> &bills) {
        completing_ = true;
        if (Save())
            bills << key.Number();
    };
    TModalResult answer;
    {
        const QScopedValueRollback once(isValidated_, true);        // a warning is answered once
        answer = dialog.ShowModal();
    }
    if (answer == mrOk || dialog.HasBills())
        CloseFrame();
}

#include "moc_bill_edit.cpp"
