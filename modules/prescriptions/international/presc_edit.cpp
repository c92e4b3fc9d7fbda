#include "modules/prescriptions/international/presc_edit.h"
#include "controls/recordheader.h"
#include "core/facade/address.h"
#include "formats/messages/modulemessage.h"
#include "modules/prescriptions/international/presc_search.h"
#include "modules/prescriptions/printdialog.h"
#include "reports/printdialog.h"
#include "shell/definedmacros.h"

using namespace ui;

namespace {
std::optional<PrescArticle> ArticleOf(int prescItemID)
{
    if (prescItemID <= 0)
        return {};
    const Recordset article = Ask(&IPresc::GetArticle, prescItemID);
    if (article.IsEmpty())
        throw Error(TfrmPrescEdit::tr("The drug is no longer in the register."));
    return FromRow<PrescArticle>(article);
}

SentVersion GetSendState(const Recordset &row)
{
    return CheckSentVersion(row.Get<DataRowID>("DataRowID"), row.Int("Version"), dynamic_cast<IDRMsgOut &>(*CoPresc::CreateRemote(FrameData()->host)));
}

void SaveToRecordset(const PrescInt &drug, Recordset &row)
{
    ToRow(drug, row);
    for (const char *const text : {"Strength", "ATC", "ShortForm", "Form", "Dosage", "ShortDosage", "Package", "Comment", "DiagnoseCode", "Diagnose"})
        if (row.Text(text).isEmpty() && !row.IsNull(text))
            row.Clear(text);
    for (const char *const number : {"PackageNum", "Reimbursment", "AddressID"})
        if (!row.Int(number) && !row.IsNull(number))
            row.Clear(number);
}
}

TfrmPrescEdit::TfrmPrescEdit(QWidget *parent)
    : OfModule(parent, tr("New prescription")), ComboAddress(MakeField<QComboBox>("ComboAddress")), cbPrint(MakeField<QCheckBox>("cbPrint", tr("Print"))),
      cbSend(MakeField<QCheckBox>("cbSend", tr("Send"))), CheckRememberPrinter(MakeField<QCheckBox>("CheckRememberPrinter", tr("Remember printer")))
{
    helpContext = 16002;
    SetCanPrint(true);
    SetMessageFlags(hfOthersUpdated | hfOthersNew | hfOthersDeleted | hfAnyParty | hfCaseBookModules);
    ComboAddress->setSizeAdjustPolicy(QComboBox::AdjustToMinimumContentsLengthWithIcon);
    // "Print" and "Send" stand beside the pharmacy: a narrow window would cut them off the tool bar, and Save would still obey them.
    SetPanel(column(group(tr("&Prescribed medicine"),
                          TreeListDrugArt,
                          line(tr("Cost:"), cxCurrencyAmount),
                          above(tr("Pharmacy (electronic)"), ComboAddress),
                          areas(cbSend), areas(cbPrint), areas(CheckRememberPrinter))));

    AddTool(ttSign, [this] { SignAndClose([this] { Module().SignRow(dataRowID, frmNotatInfo1->GetVersion()); }); });
    ToolBar()->addSeparator()->setObjectName("btnSeparator2");
    AddTool("btnNew", tr("&New"), "new", [this] { AddArticleLine({}); });
    AddTool("btnSearch", tr("&Register-search"), "find", [this] { ShowPage(search_); });
    AddTool("btnPrescribe", tr("&Prescribe"), "prescription", [this] { search_->Prescribe(); });
    AddTool("btnDelete", tr("&Delete"), "delete", [this] { DeleteLine(); });
    ToolBar()->addSeparator();
    AddTool("btnTemplates", tr("Drug templates..."), "template", [this] { ManageTemplate(nullptr, -1); });

    on(ComboAddress, &QComboBox::currentIndexChanged, this, [this] {
        UpdatePrintSend();
        if (!IsNew())
            DataChanged();
    });
    for (QCheckBox *const way : {cbSend, cbPrint})          // only a save sends and prints
        on(way, &QCheckBox::toggled, this, [this] {
            if (!IsNew())
                DataChanged();
        });
    context_.cautions = std::make_unique<PatientCautions>([this] { return Module().OfPatient(&IPresc::GetWarnings); },
                                                          [this] { return Module().OfPatient(&IPresc::GetAttentions); }, nullptr);
}

void TfrmPrescEdit::InitFrame()
{
    if (viewState != vsEdit)
        viewState = vsNew;
    context_.party = GetParty();
    context_.settings = TZVPrescSettings::Load();
    context_.dosageCodes = Ask(&IPresc::GetDosageCodes);
    context_.forms = FromRows<PreparationForm>(Ask(&IPresc::GetPrescForms));
    context_.diagnoses = PatientDiagnoses::Of(*GetParty(), &IPresc::GetPatientDiagnoses);
    if (IsNew())
        MakeSearch();
    EditFrameBase::InitFrame();
    frmNotatInfo1->SetParty(GetParty());
    CheckRememberPrinter->setChecked(context_.settings.rememberPrinter);
    LoadAddresses();
    if (!IsNew())
        return LoadForEdit();

    frmNotatInfo1->hide();
    cbPrint->setChecked(context_.settings.savePrint);
    cbSend->setChecked(context_.settings.saveSend);
    ComboAddress->setCurrentIndex(std::max(0, ComboAddress->findData(context_.settings.lastAddressID.value)));
    ShowSummary();
    if (TZVModuleParamCommand(GetCommandParams()).GetParamText() == "Renew" && (AddRenewals() || !lines_.isEmpty()))
        return;
    context_.settings.useSearchFrame ? ShowPage(search_) : AddArticleLine({});
}

void TfrmPrescEdit::MakeSearch()
{
    pnlContainer->addWidget(searchPage = search_ = new TZVPrescSearch);
    on(search_, &TZVPrescSearch::OnDrugSelected, this, &TfrmPrescEdit::AddArticleLine);
    on(search_, &TZVPrescSearch::OnTemplateSelected, this, &TfrmPrescEdit::AddTemplateLine);
    on(search_, &TZVPrescSearch::SelectionChanged, this, [this] { UpdateButtons(); });
    on(search_, &TZVPrescSearch::OnInfoJump, this, [this](const QString &address, const QString &caption) {
        TZVURLMacroCommand command;
        command.URL = address;
        command.Caption = caption;
        ExecuteCommand(command.GetCommandText());
    });
}

bool TfrmPrescEdit::CanPrescribe() const
{
    return search_->CanPrescribe();
}

void TfrmPrescEdit::FocusPage(QWidget *)
{
    search_->FocusFirstField();
}

void TfrmPrescEdit::LoadAddresses()
{
    const Busy busy(this);
    ComboAddress->addItem(tr("[None]"), 0);
    for (Recordset addresses = Ask(&IPresc::GetMessageTypeAddresses, "ZRKPrescriptionInt"); !addresses.Eof(); addresses.Next())
        if (!addresses.Text("EID").isEmpty())
            ComboAddress->addItem(addresses.Text("Name"), addresses.Int("AddressID"));
    ComboAddress->setCurrentIndex(0);
}

void TfrmPrescEdit::LoadForEdit()
{
    const Recordset row = Module().GetRow(dataRowID);
    if (row.IsEmpty())
        return CloseFrame();
    Module().CheckPatient(row);
    const auto drug = FromRow<PrescInt>(row);
    dataRowID = drug.id;
    openedVersion_ = drug.version;
    {
        const Busy busy(this);
        setWindowTitle(tr("Edit prescription"));
        for (const char *const name : {"btnSearch", "btnPrescribe", "btnDelete", "btnNew", "btnSeparator2"})
            ToolBar()->findChild<QAction *>(name)->setVisible(false);
        cxCurrencyAmount->hide();
        frmNotatInfo1->LoadFromRecordset(row);
        if (drug.addressID && ComboAddress->findData(drug.addressID.value) < 0)         // it takes no prescriptions any more
            ComboAddress->addItem(Ask(&IAddress::GetAddress, drug.addressID).Text("Name"), drug.addressID.value);
        ComboAddress->setCurrentIndex(ComboAddress->findData(drug.addressID.value));
        AddLine([&](Line &line) {
            line.LoadStored(drug);
            line.storedID = drug.id;
            line.storedRow = row;
        });
    }
    if ((sendState_ = GetSendState(row)) == snThisVersion)
        MessageDlgDefault(tr("This prescription has been sent."), mtWarning, mbOK);
}

bool TfrmPrescEdit::MatchesCommand(const TZVModuleParamCommand &command)
{
    if (command.GetViewState() != vsNew)
        return EditFrameBase::MatchesCommand(command);
    if (!IsNew() || command.GetParamText() == "DoseCh")
        return false;
    if (command.GetParamText() == "Renew")
        AddRenewals();
    return true;
}

// Settings and messages

void TfrmPrescEdit::LoadLocalSettings(TRegItem *settings)
{
    if (search_)
        search_->LoadPreviewSettings(settings);
}

void TfrmPrescEdit::SaveLocalSettings(TRegItem *settings)
{
    if (search_)
        search_->SavePreviewSettings(settings);
}

void TfrmPrescEdit::SaveUserSettings(TRegItem *)
{
    if (search_)
        search_->SaveSettings();
    auto settings = TZVPrescSettings::Load();
    settings.rememberPrinter = CheckRememberPrinter->isChecked();
    if (IsNew()) {                      // else correcting an old prescription would keep the next ones from being sent
        settings.lastAddressID = Pharmacy();
        settings.saveSend = cbSend->isChecked();
    }
    settings.Save();
}

void TfrmPrescEdit::PrivateUpdate(int)
{
    context_.settings = TZVPrescSettings::Load();
    for (Line *const line : lines_)
        line->ApplySettings();
}

void TfrmPrescEdit::Notify(int message, TModuleID sender, int value)
{
    EditFrameBase::Notify(message, sender, value);
    if (message != amDataRowUpdated && message != amDataRowNew && message != amDataRowDeleted)
        return;
    if (sender == miDiagnose) {
        context_.diagnoses = PatientDiagnoses::Of(*GetParty(), &IPresc::GetPatientDiagnoses);
        for (Line *const line : lines_)
            line->FillDiagnoses(message == amDataRowNew);       // a colleague's comes as a change: it is not what this drug is for
    } else if (sender == miWarning || sender == miAttention) {
        context_.cautions->Forget();
        for (Line *const line : lines_)
            line->UpdateWarnings();
    }
}

// Lines

void TfrmPrescEdit::AddLine(const std::function<void(Line &line)> &load)
{
    context_.cautions->Forget();
    auto made = std::make_unique<Line>(context_);
    load(*made);
    Line *const line = made.release();
    pnlContainer->addWidget(line);
    lines_ << line;
    TreeListDrugArt->AddRow();
    on(line, &Line::OnDataChanged, this, [this] { DataChanged(); });
    on(line, &Line::OnSummaryChanged, this, &TfrmPrescEdit::ShowSummary);
    on(line, &Line::OnOpenOverview, this, [this](TModuleID module) { ExecuteCommand(OpenFrameText(module, mcOverView)); });
    on(line, &Line::OnStoreTemplate, this, [this, line](int itemID) { ManageTemplate(line, itemID); });
    if (std::ranges::any_of(lines_, &Line::HasName))
        DataChanged();
    ShowSummary();
    FocusLine(int(lines_.size()) - 1);
    line->FocusFirstField();
}

void TfrmPrescEdit::AddArticleLine(const std::optional<PrescArticle> &article)
{
    AddLine([&](Line &line) { line.LoadNew(article); });
}

void TfrmPrescEdit::AddTemplateLine(int itemID)
{
    const auto from = TZVPrescTemplateInt::Load(itemID);
    if (!from)
        return;
    const auto article = ArticleOf(from->FindArticle());
    if (article || MessageDlgDefault(tr("Template not found in register. Continue as free ordination?"), mtConfirmation, mbYes | mbNo) == mrYes)
        AddLine([&](Line &line) { line.LoadNew(article, from); });
}

bool TfrmPrescEdit::AddRenewals()
{
    for (const DataRowID id : std::exchange(Module().RenewList, {})) {
        const Recordset row = Module().GetRow(id);
        if (row.IsEmpty())
            continue;
        Module().CheckPatient(row);
        const auto former = FromRow<PrescInt>(row);
        // The list may be out of date: another workstation sends it no message.
        if (former.IsFormer() && !MayPrescribeFormer(former.name))
            return false;
        const auto article = ArticleOf(former.prescRegID ? FindPrescItemID(former.name, former.strength, former.package, former.prescRegID) : -1);
        if (former.prescRegID && !article
            && MessageDlgDefault(tr("Drug with same strength and package not found in the systems register of drugs. Drug-information will be "
                                    "copied from previous prescription. Do you want to go on and make a new copy?"),
                                 mtConfirmation, mbYes | mbNo) != mrYes)
            return false;
        AddLine([&](Line &line) { line.LoadRenewal(former, article); });
    }
    return true;
}

TZVPrescDrug *TfrmPrescEdit::FocusedLine() const
{
    return lines_.value(TreeListDrugArt->GetSelectedRow());
}

void TfrmPrescEdit::DeleteLine()
{
    Line *const line = FocusedLine();
    if (!line)
        return;
    const int index = int(lines_.indexOf(line));
    // Stored by a save that failed later on. What the pharmacy has got stays in the casebook.
    if (line->storedID && GetSendState(Module().GetRow(line->storedID)) == snNever) {
        Module().DeleteRow(line->storedID);
        PostDataRowDeleted(line->storedID);
    }
    {
        const Busy busy(this);
        lines_.removeAt(index);
        line->disconnect(this);
        TreeListDrugArt->DeleteRow(index);
        pnlContainer->removeWidget(line);
        delete line;
    }
    ShowSummary();
    if (!lines_.isEmpty())
        return FocusLine(std::max(index - 1, 0));
    DataSaved();
    ShowPage(search_);
}

void TfrmPrescEdit::ShowSummary()
{
    Amount cost;
    for (int index = 0; const Line *const line : lines_) {
        ShowInList(index++, line->Caption(), line->HasWarning());
        cost += line->GetCost();
    }
    cxCurrencyAmount->setText(MoneyText(cost));
    UpdatePrintSend();
    UpdateButtons();
}

void TfrmPrescEdit::UpdatePrintSend()
{
    cbPrint->setEnabled(!std::ranges::all_of(lines_, &Line::IsExternal));
    cbSend->setEnabled(cbPrint->isEnabled() && Pharmacy().value > 0);
}

void TfrmPrescEdit::ManageTemplate(Line *line, int itemID)
{
    if (line && !line->Commit())
        return;
    const auto toStore = line ? std::optional(line->FillTemplate()) : std::nullopt;
    TZVFormManageTemplateInt dialog(this, toStore);
    if (itemID < 1)
        dialog.ShowModal();
    else if (MessageDlgDefault(tr("Would you like to update template:") + "\r\n" + toStore->name, mtConfirmation, mbYes | mbNo) == mrYes)
        dialog.StoreTemplate(itemID);
    if (search_ && (itemID > 0 || dialog.IsChanged()))
        search_->ReloadTemplates();
}

// Saving

bool TfrmPrescEdit::ValidateLines()
{
    for (int index = 0; index < lines_.size(); ++index) {
        FocusLine(index);                // its question is about the drug that is seen
        if (!lines_[index]->Validate() || (IsNew() && !MayPrescribe(*lines_[index])))
            return false;
    }
    return !lines_.isEmpty();
}

bool TfrmPrescEdit::MayPrescribe(const Line &line) const
{
    const PrescInt opened = line.Drug();
    if (!opened.id || (IsNew() && opened.IsFormer()))       // nothing is renewed, or it was asked before
        return true;
    const std::vector<PrescInt> listed = FromRows<PrescInt>(Module().GetRows());
    const auto now = std::ranges::find(listed, opened.id, &PrescInt::id);
    if (now == listed.end() || now->IsFormer())             // deleted, or another unit keeps it private now
        return MayPrescribeFormer(line.Caption());
    const bool isCorrected = IsNew() && now->version != opened.version && now->dosage != Module().GetRow(opened.id, opened.version).Text("Dosage")
                             && now->dosage.simplified() != opened.dosage.simplified();         // what is typed here
    return !isCorrected || MayPrescribeFormer(line.Caption());
}

bool TfrmPrescEdit::Save()
{
    if (!ValidateLines())
        return false;
    // What is typed here would not be seen.
    if (!IsNew() && !lines_[0]->Drug().IsDoseChanged() && FromRow<PrescInt>(Module().GetRow(dataRowID)).IsDoseChanged()) {
        MessageDlgDefault(tr("%1 has another dosage now. Change that one.").arg(lines_[0]->Caption()), mtWarning, mbOK);
        return false;
    }
    EditFrameBase::Save();
    const bool sends = cbSend->isEnabled() && cbSend->isChecked() && IsToBeSent();
    if (!IsNew() && lines_[0]->Drug().dosage.simplified() != Module().GetRow(dataRowID).Text("Dosage").simplified()
        && !(lines_[0]->Drug().IsDoseChanged() ? MayCorrectFormerDosage(lines_[0]->Caption())
                                               : sends || sendState_ == snNever || MayDifferFromPharmacy({lines_[0]->Caption()})))
        return false;
    // The lists show what a save has stored before it failed.
    auto halfWay = qScopeGuard([this] {
        for (const Line *const line : lines_)
            if (line->storedID)
                PostDataRowUpdated(line->storedID);
    });
    for (Line *const line : lines_)
        Store(*line);
    if (sends)
        Send();
    if (cbPrint->isChecked())
        PrintForm();
    halfWay.dismiss();
    Announce();
    DataSaved();
    return true;
}

void TfrmPrescEdit::Store(Line &line)
{
    PrescInt drug = line.Drug();
    drug.addressID = Pharmacy();
    if (line.storedID && !line.storedRow.IsOpen())
        line.storedRow = Module().GetRow(line.storedID);
    // At a second attempt: a new version of what has not changed would go to the pharmacy once more.
    const bool isOpenedVersion = !IsNew() && line.storedRow.Int("Version") == openedVersion_;
    if (line.storedID && !isOpenedVersion && HasSameFields(drug, FromRow<PrescInt>(line.storedRow)) && !frmNotatInfo1->GetChanged()) {
        if (IsSigning() && line.storedRow.IsNull("SignedBy")) {
            Module().SignRow(line.storedID, line.storedRow.Int("Version"));
            line.storedRow.Close();
        }
        return;
    }

    Recordset row = line.storedID ? line.storedRow.Clone() : Recordset(Module().NewRow());
    row.First();
    row.Edit();
    if (IsSigning())
        row.Set("SignedBy", GetParty()->workFor.userDataID);
    else
        row.Clear("SignedBy");
    if (frmNotatInfo1->GetChanged()) {
        row.Set("OwnedBy", frmNotatInfo1->GetLiableID());
        row.Set("DataDate", frmNotatInfo1->GetDataDate());
        row.Set("UseTime", frmNotatInfo1->GetUseTime());
    }
    SaveToRecordset(drug, row);
    if (IsNew() && drug.isPrivate && drug.unitID == FrameData()->unitID)        // the renewal would tell other units of it
        row.Set("Private", true);
    row.Post();
    line.storedID = Module().SaveRows(row);
    line.storedRow.Close();
    line.storedRow = Module().GetRow(line.storedID);
    if (!IsNew())
        frmNotatInfo1->LoadFromRecordset(line.storedRow);
}

bool TfrmPrescEdit::IsToBeSent()
{
    const QString question = sendState_ == snThisVersion ? tr("Would you like to send modified prescription?")
                                                         : tr("Previous version has been sent.") + "\r\n" + tr("Do you wish to resend this version?");
    return sendState_ == snNever || MessageDlgDefault(question, mtConfirmation, mbYes | mbNo) == mrYes;
}

void TfrmPrescEdit::Send()
{
    for (const Line *const line : lines_)
        if (!line->IsExternal() && GetSendState(Module().GetRow(line->storedID)) != snThisVersion)
            Module().ProcessDataRow(line->storedID);
}

void TfrmPrescEdit::Announce()
{
    if (!IsNew()) {
        PostDataRowUpdated(dataRowID);
        if (const auto cancelRow = lines_[0]->storedRow.IsOpen() ? lines_[0]->storedRow.Get<DataRowID>("CancelDataRowID") : DataRowID())
            PostDataRowUpdated(cancelRow);
        return;
    }
    const auto message = GetParty()->WriteModuleMessageHeader();
    message.Header().SetSigned(IsSigning());
    for (const Line *const line : lines_) {
        const PrescInt drug = line->Drug();
        const auto entry = message.Module().Prescription().Add();
        entry.SetName(drug.name);
        entry.SetStrength(drug.strength);
        entry.SetForm(drug.form);
        entry.SetAtcCode(drug.atc);
        entry.SetDosage(drug.dosage);
        entry.SetStartDate(ShownText(drug.startDate));
        entry.SetEndDate(ShownText(drug.endDate));
        entry.SetQuantity(drug.packageNum);
        entry.SetPackage(drug.package);
        entry.SetComment(drug.comment);
        entry.SetDiagnoseCode(drug.diagnoseCode);
        entry.SetExternal(drug.external);
        if (!drug.drugID.isEmpty())
            entry.SetDrugID(drug.drugID);
        if (!drug.packageID.isEmpty())
            entry.SetPackageID(drug.packageID);
    }
    Events().PostNewWithData(message.OwnerDocument().XML());
}

void TfrmPrescEdit::Print()
{
    if (PrintForm() && HasUnsavedChanges())
        TellNotSaved();
}

bool TfrmPrescEdit::PrintForm()
{
    using enum FieldType;
    Recordset rows(QList<FieldDef>{
        {"Name", String, 50}, {"Strength", String, 52}, {"Form", String, 80}, {"ShortForm", String, 20}, {"ATCcode", String, 23},
        {"DrugID", String, 20}, {"Dosage", Memo}, {"ShortDosage", String, 20}, {"PackageID", String, 20}, {"Package", String, 50},
        {"PackageNum", Integer}, {"StartDate", DateTime}, {"EndDate", DateTime}, {"AmountTreatment", String, 50}, {"WhenNecessary", Boolean},
        {"Comment", Memo}, {"DiagnoseCode", String, 10}, {"Diagnose", String, 500}, {"Iteration", Integer}, {"Substitute", Boolean},
        {"Reimbursment", Integer}});
    const auto day = [](QDate date) { return date.isValid() ? QVariant::fromValue(::DateTime(date)) : QVariant(); };
    for (int index = 0; index < lines_.size(); ++index) {
        Line *const line = lines_[index];
        if (line->IsExternal())
            continue;
        FocusLine(index);                // its question is about the drug that is seen
        if (!line->Commit())
            return false;
        const PrescInt d = line->Drug();
        if (!(IsNew() && line->storedID) && !MayPrescribe(*line))           // saving has asked already
            return false;
        rows.AddRow({d.name, d.strength, d.form, d.shortForm, d.atc, d.drugID, d.dosage, d.shortDosage, d.packageID, d.package, d.packageNum,
                     day(d.startDate), day(d.endDate), line->AmountTreatment(), d.whenNecessary, d.comment, d.diagnoseCode, d.diagnose,
                     d.iteration, d.substitute, d.reimbursment});
    }
    if (rows.IsEmpty())
        return false;
    rows.First();
    TZVReportManager manager(GetParty(), "Presc_Drug");
    manager.careliableID = Prescriber().userDataID;
    manager.AddMainDataSet("Prescription", rows);
    if (!CheckRememberPrinter->isChecked())
        return manager.Execute();
    // Prescriptions have a printer of their own; other printouts go on with theirs.
    const auto restore = qScopeGuard([usual = TZVppPrintDialog::GetLastPrinterName()] { TZVppPrintDialog::SetLastPrinterName(usual); });
    manager.SetPrinterName(TZVPrescSettings::Load().lastPrinter);
    if (!manager.Execute())
        return false;
    auto settings = TZVPrescSettings::Load();
    settings.lastPrinter = TZVppPrintDialog::GetLastPrinterName();
    settings.Save();
    return true;
}

#include "moc_presc_edit.cpp"
