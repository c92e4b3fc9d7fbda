#include "modules/prescriptions/formeditor.h"
#include "controls/lists/treelist.h"
#include "controls/recordheader.h"
#include "frames/addresses/addressformlist.h"
#include "modules/prescriptions/cautions.h"
#include "modules/prescriptions/dose.h"
#include "modules/prescriptions/interactionpage.h"

using namespace ui;

FormEditor::FormEditor(QWidget *parent, const QString &caption, const QString &pharmacyCaption)
    : OfModule(parent, caption)
{
    SetMessageFlags(hfOthersUpdated | hfOthersNew | hfOthersDeleted | hfCaseBookModules);
    SetPanel(column(group(tr("&Prescribed medicine"),
                          TreeListDrugArt,
                          line(tr("Cost:"), cxCurrencyAmount),
                          above(tr("Information:"), EditInfo),
                          above(pharmacyCaption, lblPharmacy),
                          above(tr("Prescription form output:"), cmbOutput),
                          areas(cbShowPSettings))));
    AddTool(ttSign, [this] { Sign(); });
    ToolBar()->addSeparator();
    AddTool("btnSearch", tr("See&k"), "find", [this] { ShowPage(searchPage); });

    on(cmbOutput, &QComboBox::currentIndexChanged, this, &FormEditor::cmbOutputChange);
}

void FormEditor::AddLineTools()
{
    AddTool("btnFass", tr("&FASS"), "document", [this] { ShowFass({}); });
    AddTool("btnInter", tr("&Interaction"), "interaction", [this] { ShowInteractions(false); });
    AddTool("btnDelete", tr("Delete"), "delete", [this] { DeleteLine(); });
    ToolBar()->addSeparator();
}

void FormEditor::InitFrame()
{
    if (viewState != vsEdit)
        viewState = vsNew;
    // Also a form that does not open takes them: else they would turn up in the next one.
    const TCopyPrescList copies = IsNew() ? std::exchange(Module().CopyList, {}) : TCopyPrescList();
    const int chosenLine = std::exchange(Module().ChosenLine, 0);
    if (!MakePages())
        return CloseFrame();
    EditFrameBase::InitFrame();
    frmNotatInfo1->SetParty(GetParty());
    FillOutputs(true);
    TakeSettings();
    cmbOutputChange();
    TakePatientDefaults();
    ShowCost();
    if (!IsNew())
        return LoadForEditing(chosenLine);
    frmNotatInfo1->hide();
    ShowPage(searchPage);
    if (TZVModuleParamCommand(GetCommandParams()).GetParamText() == "NewFormCopy")
        NewFormCopy(copies);
}

void FormEditor::PrivateUpdate(int value)
{
    EditFrameBase::PrivateUpdate(value);
    if (value == puPatientInfo && searchPage)
        TakePatientDefaults();
}

void FormEditor::ShowPharmacy(AddressID pharmacy)
{
    lblPharmacy->setText(pharmacy ? TZVAddressFormList(this).GetAddressField(pharmacy, "Name") : QString());
    lblPharmacy->setToolTip(lblPharmacy->text().toHtmlEscaped());
}

bool FormEditor::MatchesCommand(const TZVModuleParamCommand &command)
{
    if (command.GetViewState() != vsNew) {
        const bool isShown = EditFrameBase::MatchesCommand(command);
        if (isShown)
            FocusStoredLine(std::exchange(Module().ChosenLine, 0));
        return isShown;
    }
    if (!IsNew() || !searchPage || command.GetParamText() == "DoseCh")
        return false;
    NewFormCopy(std::exchange(Module().CopyList, {}));
    return true;
}

void FormEditor::Notify(int message, TModuleID sender, int value)
{
    EditFrameBase::Notify(message, sender, value);
    if (!cautions || (message != amDataRowUpdated && message != amDataRowNew && message != amDataRowDeleted))
        return;
    if (sender == miWarning) {
        cautions->Forget();
        for (FormLine *const line : lines_)
            line->ShowWarningButton();
        ShowLineList();
    } else if (sender == miAttention) {
        cautions->Forget();
        for (FormLine *const line : lines_) {
            line->ShowBreastFeeding();
            line->ShowPregnancy();
            line->ShowAttentionButton();
        }
    }
}

void FormEditor::LoadForEditing(int chosenLine)
{
    stored_ = Module().GetRow(dataRowID);
    if (stored_.IsEmpty())
        return CloseFrame();
    Module().CheckPatient(stored_);
    setWindowTitle(editCaption);
    for (const char *const tool : {"btnSearch", "btnPrescribe", "btnFree"})
        Tool(tool)->setVisible(false);
    frmNotatInfo1->LoadFromRecordset(stored_);
    UpdateButtons();
    const bool isForm = Module().IsForm(stored_);
    cxCurrencyAmount->hide();
    if (isForm) {
        const Busy busy(this);
        cmbOutput->setCurrentIndex(std::max(0, cmbOutput->findData(int(DeliveryTypeToOutputType(stored_.Text("DeliveryType"))))));
        cmbOutput->setEnabled(false);
        SetFieldValue(EditInfo, stored_.Text("PrescribersComment"));
        ShowFormHead(stored_);
        sentState_ = CheckSentVersion(dataRowID, stored_.Int("Version"), *MsgOut());
    } else {
        for (QWidget *const field : QWidgetList{EditInfo, lblPharmacy, cmbOutput, cbShowPSettings})
            field->hide();
    }
    if (sentState_ == snThisVersion)
        MessageDlgDefault(tr("This prescriptionset has been sent."), sentNoticeKind, mbOK);
    if (!LoadLines(stored_, -1, isForm ? loFormLine : loEntry) && closesWithoutDrug)
        return CloseFrame();
    LinesChanged();
    FocusLine(lines_.size() - 1);
    FocusStoredLine(chosenLine);
}

// What is typed at once would else go to another drug of the form.
void FormEditor::FocusStoredLine(int sortOrder)
{
    if (sortOrder <= 0 || !Module().IsForm(stored_))
        return;
    const auto stored = KnownOfRows<PrescFormLine>(stored_.children[0]);
    const auto chosen = std::ranges::find(stored, sortOrder, &PrescFormLine::sortOrder) - stored.begin();
    if (chosen < lines_.size())
        FocusLine(int(chosen));
}

void FormEditor::NewFormCopy(const TCopyPrescList &copies)
{
    cautions->Forget();
    guarded(this, [&] {         // those before a failure stay, and are checked like all others
        for (const auto &[id, sortOrder, kind] : copies) {
            const RecordRows record = Module().GetRow(id);
            Module().CheckPatient(record);
            if (record.IsEmpty())
                continue;
            const PrescLineOrigin origin = Module().IsForm(record) ? loCopiedLine : kind == "A" ? loCopiedCurrent : loCopiedExpired;
            if (!IsOutOfDate(record, origin) && !LoadLines(record, sortOrder, origin))
                break;
        }
    });
    missingDrug_.reset();
    if (copies.isEmpty() || lines_.isEmpty())
        return;
    DataChanged();
    FocusLine(lines_.size() - 1);
    LinesChanged();
}

// By another workstation, or on another page: the drug must not go on by what was read before.
bool FormEditor::IsOutOfDate(const RecordRows &record, PrescLineOrigin origin, const QString &dosage)
{
    const auto holds = [&](const PrescEntry &entry) {
        const bool needTold = !entry.whenNecessary || MentionsNeed(dosage);
        return !entry.IsStopped() && (dosage.isEmpty() || (needTold && MedicationModule::HasDosage(entry, dosage)));
    };
    if (!record.Bool("Deleted") && (origin != loCopiedCurrent || holds(KnownOfRow<PrescEntry>(record))))
        return false;
    const auto known = KnownOfRow<PrescEntry>(Module().IsForm(record) ? record.children[0] : record);
    const bool isHidden = std::ranges::any_of(KnownOfRows<PrescEntry>(Module().GetRows()), [&](const PrescEntry &listed) {
        return listed.id == known.id && listed.IsStopped() && !listed.IsOver();       // the list offers no other row of it
    });
    MessageDlgDefault(isHidden ? tr("%1 has another dosage now, which you may not read. Ask %2.").arg(known.name, FrameData()->GetUser(known.doseChangedBy).name)
                               : tr("%1 has been changed since the list was read. Choose it again.").arg(known.name),
                      mtWarning, mbOK);
    PostDataRowUpdated(record.Get<DataRowID>("DataRowID"));
    return true;
}

bool FormEditor::LoadLines(const RecordRows &record, int sortOrder, PrescLineOrigin origin)
{
    QList<StoredLine> all;
    if (!Module().IsForm(record)) {
        const auto entry = KnownOfRow<PrescEntry>(record);
        all << StoredLine{record, entry, entry};
    } else {
        const auto entries = KnownOfRows<PrescEntry>(Module().GetRows());
        Recordset row = record.children[0];
        for (row.First(); !row.Eof(); row.Next()) {
            const auto line = KnownOfRow<PrescFormLine>(row);
            const auto entry = std::ranges::find(entries, line.entry, &PrescEntry::id);
            auto packages = KnownOfRows<PrescPackage>(record.children[1]);
            std::erase_if(packages, [&](const PrescPackage &package) { return package.sortOrder != line.sortOrder; });
            if (sortOrder <= 0 || line.sortOrder == sortOrder)
                all << StoredLine{row, line, entry != entries.end() ? *entry : PrescEntry(), line, packages};
        }
    }
    for (const StoredLine &stored : all) {
        if (origin == loCopiedLine && IsFormer(stored.line.entry, stored.drug.WrittenDosage()) && !MayPrescribeFormer(stored.drug.name))
            continue;
        missingDrug_ = stored.drug.name;
        std::unique_ptr<FormLine> line = MakeStoredLine(stored, origin);
        if (!line) {
            SayDrugNotFound(stored.drug.name);
            return false;
        }
        if (IsNew() && !line->MayBeCopied())
            continue;
        if (line->IsFreeText() && IsNew())
            GiveUpElectronic(stored.drug.name);
        AddLine(std::move(line));
    }
    missingDrug_.reset();
    return true;
}

// The list of forms does not show whether a drug was stopped or deleted since, or is taken in another dosage. Nor does the list of drugs
// when another unit keeps it private.
bool FormEditor::IsFormer(DataRowID id, const QString &dosage) const
{
    const auto entries = KnownOfRows<PrescEntry>(Module().GetRows());
    const auto own = std::ranges::find(entries, id, &PrescEntry::id);
    return id && (own == entries.end() || std::ranges::none_of(entries, [&](const PrescEntry &entry) {
        return entry.origin == own->origin && !entry.IsStopped() && MedicationModule::HasDosage(entry, dosage);
    }));
}

QDate FormEditor::StartDate(PrescLineOrigin origin) const
{
    return (origin == loFormLine ? stored_.Date("DataDate") : GetParty()->GetDate()).ToQDate();
}

void FormEditor::SayDrugNotFound(const QString &name)
{
    MessageDlgDefault(tr("Drug %1 not found.").arg(name), mtError, mbOK);
}

// Only a line that is filled to the end gets here: one at which the drug service has failed leaves nothing behind.
void FormEditor::AddLine(std::unique_ptr<FormLine> made)
{
    made->AfterLoad();
    FormLine *const line = made.release();
    pnlContainer->addWidget(line);
    lines_ << line;
    TreeListDrugArt->AddRow();
    line->SetOutputType(Output());
    line->Ready = true;
    on(line, &FormLine::Modified, this, [this] { DataChanged(); });
    on(line, &FormLine::LinesChanged, this, &FormEditor::ShowCost);
    on(line, &FormLine::NameChanged, this, &FormEditor::ShowLineList);
    on(line, &FormLine::ShowInteractions, this, [this] { ShowInteractions(true); });
    on(line, &FormLine::ShowFass, this, &FormEditor::ShowFass);
    on(line, &FormLine::OpenOverview, this, [this](TModuleID module) { ExecuteCommand(OpenFrameText(module, mcOverView)); });
    ShowLineList();
    OfferOutputs();
}

void FormEditor::AddNewLine(std::unique_ptr<FormLine> line)
{
    // A drug that could not be checked against the others is not added: it would look as if nothing spoke against it.
    line->CheckInteractions();
    AddLine(std::move(line));
    DataChanged();
    FocusLine(lines_.size() - 1);
    lines_.last()->FocusFirstField();
    LinesChanged();
}

bool FormEditor::CheckFreeAllowed()
{
    const bool isAllowed = Output() != outElectronic || lines_.isEmpty();
    if (!isAllowed)
        MessageDlgDefault(tr("Wrong type of prescription form output."), refusalKind, mbOK);
    return isAllowed;
}

void FormEditor::DeleteLine()
{
    FormLine *const line = FocusedLine();
    if (!line)
        return;
    const int index = lines_.indexOf(line);
    if (!line->Drug().drugID.isEmpty())
        DrugList().Remove(line->Drug().drugID);
    if (line->IsEntryNew)
        entriesOfDeletedLines_ << line->MedicationEntryID;
    {
        const Busy busy(this);
        TreeListDrugArt->setFocus();
        TreeListDrugArt->DeleteRow(index);
        delete lines_.takeAt(index);
    }
    OfferOutputs();
    if (lines_.isEmpty()) {
        ShowPage(searchPage);
        if (storedForm_ || !entriesOfDeletedLines_.isEmpty())
            StoreNew();         // takes back what a save had stored before it failed
        DataSaved();
    } else {
        FocusLine(std::max(0, index - 1));
    }
    LinesChanged();
}

void FormEditor::LinesChanged()
{
    ShowCost();
    for (FormLine *const line : lines_)
        line->CheckInteractions();
    ShowLineList();
}

void FormEditor::ShowLineList()
{
    for (int i = 0; i < lines_.size(); ++i)
        ShowInList(i, lines_[i]->DisplayName().isEmpty() ? tr("[New]") : lines_[i]->DisplayName(), lines_[i]->HasWarning(), lines_[i]->HasInteraction());
}

void FormEditor::ShowCost()
{
    Amount cost;
    for (const FormLine *const line : lines_)
        cost += line->GetLineCost();
    cxCurrencyAmount->setText(MoneyText(cost));
}

FormLine *FormEditor::FocusedLine() const
{
    return lines_.value(TreeListDrugArt->GetSelectedRow());
}

QList<FormLine *> FormEditor::LinesOnForm() const
{
    QList<FormLine *> onForm = lines_;
    onForm.removeIf([](const FormLine *line) { return !line->OnForm(); });
    return onForm;
}

void FormEditor::OfferOutputs()
{
    if (!IsNew())
        return;
    {
        const QSignalBlocker quiet(cmbOutput);
        const int output = std::max(0, cmbOutput->currentIndex());
        FillOutputs(std::ranges::none_of(lines_, &FormLine::IsFreeText));
        cmbOutput->setCurrentIndex(std::min(output, cmbOutput->count() - 1));
    }
    cmbOutputChange();
}

void FormEditor::GiveUpElectronic(const QString &freeTextDrug)
{
    if (Output() != outElectronic)
        return;
    MessageDlgDefault(tr("Selected form output can not be used for prescription: %1").arg(freeTextDrug), refusalKind, mbOK);
    cmbOutput->setCurrentIndex(outNone);
}

void FormEditor::cmbOutputChange()
{
    for (FormLine *const line : lines_)
        line->SetOutputType(Output());
    SetCanPrint(Output() == outPrinter);
}

#include "moc_formeditor.cpp"
