#include "modules/prescriptions/international/presc_edit.h"
#include "controls/recordheader.h"
#include "core/facade/address.h"
#include "core/session/together.h"
#include "formats/messages/modulemessage.h"
#include "frames/rowcommand.h"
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

// Another maker's can read the same. Then the numbers tell which it was, unless the register has new ones.
int FindItem(const PrescInt &former)
{
    int item = -1;
    for (Recordset found = Ask(&IPresc::SearchArticles, former.name, former.prescRegID, IPresc::wholeName); !found.Eof(); found.Next())
        if (found.Text("Strength") == former.strength && (former.shortForm.isEmpty() || found.Text("Form") == former.shortForm)
            && found.Text("Package") == former.package
            && (item < 0 || (found.Text("DrugID") == former.drugID && found.Text("PackageID") == former.packageID)))
            item = found.Int("PrescItemID");
    return item;
}
}

TfrmPrescEdit::TfrmPrescEdit(QWidget *parent)
    : OfModule(parent, tr("New prescription"), tr("Send"), tr("Print")), ComboAddress(MakeField<QComboBox>("ComboAddress")),
      CheckRememberPrinter(MakeField<QCheckBox>("CheckRememberPrinter", tr("Remember printer")))
{
    helpContext = 16002;
    editCaption = tr("Edit prescription");
    newTools = QStringList{"btnSearch", "btnPrescribe", "btnDelete", "btnNew", "btnSeparator2"};
    unprinted = "Comment";
    SetCanPrint(true);
    SetMessageFlags(hfOthersUpdated | hfOthersNew | hfOthersDeleted | hfAnyParty | hfCaseBookModules);
    ComboAddress->setSizeAdjustPolicy(QComboBox::AdjustToMinimumContentsLengthWithIcon);
    // "Print" and "Send" stand beside the pharmacy: a narrow window would cut them off the tool bar, and Save would still obey them.
    SetPanel(column(group(tr("&Prescribed medicine"),
                          TreeListDrugArt,
                          line(tr("Cost:"), cxCurrencyAmount),
                          above(tr("Pharmacy (electronic)"), ComboAddress),
                          areas(outputs_->cbSend), areas(outputs_->cbPrint), areas(CheckRememberPrinter))));

    AddTool("btnNew", tr("&New"), "new", [this] { AddArticleLine({}); });
    AddTool("btnSearch", tr("&Register-search"), "find", [this] { ShowPage(search_); });
    AddTool("btnPrescribe", tr("&Prescribe"), "prescription", [this] { search_->Prescribe(); });
    AddTool("btnDelete", tr("&Delete"), "delete", [this] { DeleteLine(); });
    ToolBar()->addSeparator();
    AddTool("btnTemplates", tr("Drug templates..."), "template", [this] { ManageTemplate(nullptr, -1); });

    on(outputs_->cbSend, &QCheckBox::clicked, this, [this](bool ticked) {
        if (IsNew())
            ModuleSettings(miPresc).WriteBool("SaveSend", ticked);
    });
    on(ComboAddress, &QComboBox::currentIndexChanged, this, [this] {
        // Of two pharmacies with one name only the address behind it tells which one gets the prescription.
        constexpr int most = 400;           // the drug beside it needs the rest
        ComboAddress->setMinimumWidth(std::min(most, ComboAddress->fontMetrics().horizontalAdvance(ComboAddress->currentText()) + 32));
        ShowSummary();
        if (!IsNew())
            DataChanged();
    });
}

bool TfrmPrescEdit::MakePages()
{
    context_.party = GetParty();
    context_.settings = TZVPrescSettings::Load();
    context_.dosageCodes = Ask(&IPresc::GetDosageCodes);
    context_.forms = FromRows<PreparationForm>(Ask(&IPresc::GetPrescForms));
    context_.diagnoses = PatientDiagnoses::Of(*GetParty(), &IPresc::GetPatientDiagnoses);
    if (!IsNew())
        return true;
    AddSearch(search_ = new TZVPrescSearch);
    on(search_, &TZVPrescSearch::OnDrugSelected, this, &TfrmPrescEdit::AddArticleLine);
    on(search_, &TZVPrescSearch::TemplateChosen, this, &TfrmPrescEdit::AddTemplateLine);
    on(search_, &TZVPrescSearch::OnInfoJump, this, [this](const QString &address, const QString &caption) {
        TZVURLMacroCommand command;
        command.URL = address;
        command.Caption = caption;
        ExecuteCommand(command.GetCommandText());
    });
    return true;
}

void TfrmPrescEdit::Begin()
{
    CheckRememberPrinter->setChecked(context_.settings.rememberPrinter);
    const bool hasPrintouts = TZVReportManager::HasPrintouts("Presc_Drug");
    outputs_->cbPrint->setVisible(hasPrintouts);
    const Busy busy(this);
    ComboAddress->addItem(tr("[None]"), 0);
    for (Recordset addresses = Ask(&IAddress::GetReceivers, "ZRKPrescriptionInt"); !addresses.Eof(); addresses.Next())
        if (!addresses.Text("EID").isEmpty())
            ComboAddress->addItem(addresses.Text("Name"), addresses.Int("AddressID"));
    ComboAddress->setCurrentIndex(0);
    if (!IsNew())
        return;
    outputs_->cbPrint->setChecked(hasPrintouts && context_.settings.savePrint);
    outputs_->cbSend->setChecked(context_.settings.saveSend);
    ComboAddress->setCurrentIndex(std::max(0, ComboAddress->findData(context_.settings.lastAddressID.value)));
}

void TfrmPrescEdit::BeginNew()
{
    context_.settings.useSearchFrame ? ShowPage(search_) : AddArticleLine({});
}

void TfrmPrescEdit::ShowHead()
{
    const auto address = stored_.Get<AddressID>("AddressID");
    if (address && ComboAddress->findData(address.value) < 0)                   // it takes no prescriptions any more
        ComboAddress->addItem(Ask(&IAddress::GetAddress, address).Text("Called"), address.value);
    ComboAddress->setCurrentIndex(ComboAddress->findData(address.value));
}

void TfrmPrescEdit::AddStoredLines()
{
    AddLine([this](Line &line) { line.LoadStored(stored_); });
    outputs_->ShowStored(tr("This prescription has been sent."));
}

// Settings and messages

void TfrmPrescEdit::SaveUserSettings(TRegItem *node)
{
    auto settings = TZVCustomSettings(node).Read<TZVPrescSettings>();
    if (search_) {                      // who corrects an old prescription says nothing about the next ones
        settings.lastRegisterID = search_->RegisterID();
        search_->SaveTemplateChoice(settings);
        settings.lastAddressID = Pharmacy();
    }
    settings.rememberPrinter = CheckRememberPrinter->isChecked();
    TZVCustomSettings(node).Write(settings);
}

void TfrmPrescEdit::PrivateUpdate(int)
{
    context_.settings = TZVPrescSettings::Load();
    for (Line *const line : Lines())
        line->ApplySettings();
}

void TfrmPrescEdit::Notify(int message, TModuleID sender, int value)
{
    DrugsEditor::Notify(message, sender, value);
    if (sender != miDiagnose || (message != amDataRowUpdated && message != amDataRowNew && message != amDataRowDeleted))
        return;
    context_.diagnoses = PatientDiagnoses::Of(*GetParty(), &IPresc::GetPatientDiagnoses);
    for (Line *const line : Lines())
        line->FillDiagnoses(message == amDataRowNew);           // a colleague's comes as a change: it is not what this drug is for
}

// Lines

void TfrmPrescEdit::AddLine(const std::function<void(Line &line)> &load)
{
    cautions.Forget();
    auto made = std::make_unique<Line>(context_);
    load(*made);
    on(made.get(), &Line::OnStoreTemplate, this, [this, line = made.get()](int itemID) { ManageTemplate(line, itemID); });
    DrugsEditor::AddLine(std::move(made));
    if (IsNew() && !lines_.last()->DisplayName().isEmpty())
        DataChanged();
    FocusLine(int(lines_.size()) - 1);
    lines_.last()->FocusFirstField();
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

void TfrmPrescEdit::AddCopy(const RecordRows &record, const TPrescCopyRec &)
{
    const auto former = FromRow<PrescInt>(record);
    const auto entry = KnownOfRow<PrescEntry>(record);
    if (const auto now = Module().LastOf(Module().ReadList(), entry.id); now && now->GoesOnHidden())
        return TellMovedOn(entry, now);
    const QString told = (former.name + ' ' + former.strength + ' ' + former.form).simplified();
    // The list may be out of date: another workstation sends it no message.
    if (entry.IsStopped() && !MayPrescribeFormer(told))
        return;
    const auto article = ArticleOf(former.prescRegID ? FindItem(former) : -1);
    if (former.prescRegID && !article
        && MessageDlgDefault(told + "\r\n"
                                 + tr("Drug with same strength and package not found in the systems register of drugs. Drug-information will be "
                                      "copied from previous prescription. Do you want to go on and make a new copy?"),
                             mtConfirmation, mbYes | mbNo) != mrYes)
        return;
    AddLine([&](Line &line) {
        line.LoadRenewal(record, article);
        if (const std::optional<PrescEntry> taken = Module().TakenOf(Module().ReadList(), entry); taken && taken->IsCurrent()) {      // maybe in another dosage
            line.Listed = *taken;
            line.Origin = loCopiedCurrent;
        }
    });
}

void TfrmPrescEdit::ShowSummary()
{
    DrugsEditor::ShowSummary();
    outputs_->cbPrint->setEnabled(!std::ranges::all_of(Lines(), &Line::IsExternal));
    const bool canSend = outputs_->cbPrint->isEnabled() && Pharmacy().value > 0;
    if (IsNew() && canSend != outputs_->cbSend->isEnabled())        // a tick would say that it leaves; a stored one keeps what was clicked
        outputs_->cbSend->setChecked(canSend && TZVPrescSettings::Load().saveSend);
    outputs_->cbSend->setEnabled(canSend);
    ProposePaper();
    UpdateButtons();
}

void TfrmPrescEdit::DataChanged()
{
    DrugsEditor::DataChanged();
    ProposePaper();
}

void TfrmPrescEdit::ProposePaper()
{
    if (IsIdle() && HasPaper() && outputs_->IsProposed(outputs_->cbPrint))
        outputs_->Propose(outputs_->cbPrint, !IsPrinted());
}

void TfrmPrescEdit::ManageTemplate(Line *line, int itemID)
{
    if (line && !line->Commit())
        return;
    if (TZVFormManageTemplateInt(this, line ? std::optional(line->FillTemplate()) : std::nullopt).Manage(itemID) && search_)
        search_->ReloadTemplates();
}

// Saving

bool TfrmPrescEdit::AskForOutput()
{
    ProposePaper();                     // it names the prescriber, who may have been chosen just now
    outputs_->AskAgain(tr("Would you like to send modified prescription?"), tr("Do you wish to resend this version?"));
    for (const Line *const line : outputs_->Sends() ? Lines() : QList<Line *>()) {
        const PrescInt drug = line->Drug();
        const QStringList untold = line->IsExternal() ? QStringList() : Untold(line->DisplayName(), drug.startDate, drug.dosage + drug.shortDosage);
        if (!untold.isEmpty() && !Agrees(*line, [&] { return IsOnPurpose(untold + QStringList(tr("Do you want to save all the same?"))); }))
            return false;
    }
    return IsNew() || MayGoOnWith(lines_, false);
}

// There is no form to keep what the list leaves out, such as another package.
bool TfrmPrescEdit::AreAlike(const DrugLine &a, const DrugLine &b) const
{
    return HasSameFields(FromRow<PrescInt>(Written(a)), FromRow<PrescInt>(Written(b)));
}

DrugsEditor::ListChange TfrmPrescEdit::ChangeOfList(const DrugLine &line) const
{
    Recordset row = IsNew() ? blank_.Clone() : stored_.Clone();
    WriteRowHead(row);
    line.WriteMedicationEntry(row);
    SetFieldAsVariant(row, "AddressID", Pharmacy().value, !Pharmacy());
    row.Post();
    if (!IsNew())
        return {row, dataRowID};
    const std::optional<PrescEntry> former = line.Origin == loCopiedCurrent && !line.IsBeside ? line.Taken : std::nullopt;
    return former && former->IsCurrent() ? ListChange{row, former->id, former->version} : ListChange{row};
}

QList<DataRowID> TfrmPrescEdit::RecordsToSend(DataRowID, const QList<DataRowID> &entries) const
{
    QList<DataRowID> records;
    for (int i = 0; i < entries.size(); ++i)
        if (!Lines()[i]->IsExternal())
            records << entries[i];
    return records;
}

void TfrmPrescEdit::GoOnWith(DataRowID, const QList<DataRowID> &entries)
{
    QList<RecordRows> rows;
    for (const DataRowID entry : entries)
        rows << Module().GetRow(entry);
    Together::Then([=, this] {
        const bool wasNew = IsNew();
        for (int i = int(rows.size()) - 1; i >= 0; --i)
            if (entries.indexOf(entries[i]) < i)
                RemoveLine(i);          // the same drug once more
            else
                Lines()[i]->GoOnWith(rows[i]);
        if (lines_.size() == 1) {
            GoOnAsEditor(*this, entries[0], {nullptr, "Edit"});
            EditStored(rows[0]);
        }
        if (wasNew)
            Announce();
    });
}

// The form can go on with one record only. Paper for several is tried again at once, or left to the editor of each.
bool TfrmPrescEdit::GiveOutStored()
{
    if (!IsNew())
        return GiveOut();
    do
        guarded(this, [this] { GiveOut(); });
    while (outputs_->Prints() && MessageDlgDefault(tr("The prescriptions are stored, but have not been printed. Do you want to try again? Otherwise edit each of them "
                                                      "later, and tick \"Print\" there."), mtWarning, mbYes | mbNo) == mrYes);
    CloseFrame();
    return true;
}

// What cannot leave holds up neither the other drugs nor the paper: since the save it stands on "To send".
bool TfrmPrescEdit::SendStored()
{
    if (!IsNew())
        return DrugsEditor::SendStored();
    bool haveLeft = true;
    std::exception_ptr fault;           // the first is told
    for (const Line *const line : Lines())
        try {
            FocusLine(int(lines_.indexOf(line)));       // what is told is about the drug that is seen
            const QueuedSending sending{line->Listed.id, line->Listed.version, 0, false};
            haveLeft &= line->IsExternal() || Module().ProcessDataRow(line->Listed.id);
        } catch (...) {
            fault = fault ? fault : std::current_exception();
        }
    if (fault)
        HandleError(this, fault);
    if (fault || !haveLeft)
        MessageDlgDefault(tr("What has not been sent waits on the \"To send\" list."), mtInformation, mbOK);
    return true;
}

void TfrmPrescEdit::Announce()
{
    const auto message = GetParty()->WriteModuleMessageHeader();
    message.Header().SetSigned(IsSigning());
    for (const Line *const line : Lines()) {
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
    if (!PrintStored())
        return;
    TakePrinted();
    outputs_->Propose(outputs_->cbPrint, false);        // a second form could be dispensed, too
    if (IsEdited())
        TellNotSaved();
}

// Many print what waits because it waits. When it leaves at last, the patient can fetch it a second time.
bool TfrmPrescEdit::PrintStored()
{
    if (!PrintForm())
        return false;
    const QCheckBox &send = *outputs_->cbSend;          // off without a pharmacy; not ticked when it has just been sent, as he wanted it beside the paper
    if (IsAsStored() && outputs_->OutBox().IsToLeave()
        && (!send.isEnabled()
            || (send.isChecked()
                && MessageDlgDefault(tr("The patient has this on paper now, and it is still to be sent as well. Do you want to call that back?"),
                                     mtConfirmation, mbYes | mbNo) == mrYes))) {
        outputs_->Queue(dataRowID, false);
        outputs_->Propose(outputs_->cbSend, false);
        outputs_->TellWhatIsCalledBack(true);
    }
    return true;
}

Recordset TfrmPrescEdit::PrintRows() const
{
    using enum FieldType;
    Recordset rows(QList<FieldDef>{
        {"Name", String, 50}, {"Strength", String, 52}, {"Form", String, 80}, {"ShortForm", String, 20}, {"ATCcode", String, 23},
        {"DrugID", String, 20}, {"Dosage", Memo}, {"ShortDosage", String, 20}, {"PackageID", String, 20}, {"Package", String, 50},
        {"PackageNum", Integer}, {"StartDate", DateTime}, {"EndDate", DateTime}, {"AmountTreatment", String, 50}, {"WhenNecessary", Boolean},
        {"Comment", Memo}, {"DiagnoseCode", String, 10}, {"Diagnose", String, 500}, {"Iteration", Integer}, {"Substitute", Boolean},
        {"Reimbursment", Integer}});
    const auto day = [](QDate date) { return date.isValid() ? QVariant::fromValue(::DateTime(date)) : QVariant(); };
    for (const Line *const line : Lines()) {
        if (line->IsExternal())
            continue;
        const PrescInt d = line->Drug();
        rows.AddRow({d.name, d.strength, d.form, d.shortForm, d.atc, d.drugID, d.dosage, d.shortDosage, d.packageID, d.package, d.packageNum,
                     day(d.startDate), day(d.endDate), line->AmountTreatment(), d.whenNecessary, d.comment, d.diagnoseCode, d.diagnose,
                     d.iteration, d.substitute, d.reimbursment});
    }
    rows.First();
    return rows;
}

bool TfrmPrescEdit::PrintForm()
{
    QList<DrugLine *> printed;
    for (int index = 0; index < lines_.size(); ++index) {
        if (Lines()[index]->IsExternal())
            continue;
        FocusLine(index);                // its question is about the drug that is seen
        if (!lines_[index]->Commit())
            return false;
        printed << lines_[index];
    }
    if (printed.isEmpty() || !MayGoOnWith(printed, true))
        return false;
    const Recordset rows = PrintRows();
    TZVReportManager manager(GetParty(), "Presc_Drug");
    manager.careliableID = Prescriber().userDataID;
    manager.AddMainDataSet("Prescription", rows);
    if (!CheckRememberPrinter->isChecked())
        return manager.Execute();
    const auto usual = TZVppPrintDialog::KeepLastPrinter();
    // In the next room another one is at hand.
    const TZVCustomSettings here(FrameData()->settings.get(), LocalSettingsPath(miPresc));
    manager.SetPrinterName(here.ReadString("LastPrinter", {}));
    if (!manager.Execute())
        return false;
    here.WriteString("LastPrinter", TZVppPrintDialog::GetLastPrinterName());
    return true;
}

#include "moc_presc_edit.cpp"
