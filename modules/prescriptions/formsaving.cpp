#include "controls/recordheader.h"
#include "core/facade/prescriptions/prescsv.h"
#include "core/session/together.h"
#include "frames/rowcommand.h"
#include "modules/prescriptions/formeditor.h"
#include "modules/prescriptions/printdialog.h"

bool FormEditor::Save()
{
    if (missingDrug_) {         // saving would delete the lines that are not here
        SayDrugNotFound(*missingDrug_);
        return false;
    }
    if (!ValidateLines() || !std::ranges::all_of(lines_, [this](const DrugLine *line) { return MayReplaceDosage(*line); }))
        return false;
    DrugsEditor::Save();                // may ask for day and prescriber, which paper and pharmacy have to learn as well
    if (!AskForOutput())
        return false;
    if (outputs_->Sends() && SaysMoreThanStored())
        DataChanged();
    if (IsAsStored() && (IsSigning() || outputs_->Sends()))
        return GiveOutAsStored([this] { return Module().GetRow(dataRowID); });
    const auto [form, entries] = StoreAfterPrinting(IsPrinted(), [this] { return Store(); });
    if (IsNew()) {
        PostDataRowNew();
        StoredNew();
    } else {
        PostDataRowUpdated(dataRowID);
    }
    GoOnWith(form, entries);
    DataSaved();
    return GiveOut();
}

bool FormEditor::SendStored()
{
    return SendForm(dataRowID) || WaitsToBeSent(dataRowID);
}

// The new dosage of a renewal takes the place of the former one on the medication list.
bool FormEditor::MayReplaceDosage(const DrugLine &line)
{
    if (line.Origin != loCopiedCurrent)
        return true;
    const Recordset written = Written(line);
    const QDate start = written.Date("StartDate").ToQDate();
    if (start <= Today().ToQDate() || IsSameDose(DoseOf(written), line.Listed.Taken()))
        return true;
    FocusLine(int(lines_.indexOf(&line)));          // the question is about the drug that is seen
    return MayStartLater(start, line.Listed.startDate);
}

// False: the user has given up, and nothing is stored.
bool FormEditor::AskForOutput()
{
    const bool hasForm = !LinesOnForm().isEmpty();
    const bool isLeftBehind = IsAsStored() && outputs_->IsProposed(outputs_->cbSend);       // it is signed only
    outputs_->cbSend->setChecked(hasForm && Output() == outElectronic && (!isLeftBehind || WantsToSendNow()));
    outputs_->AskAgain(tr("Would you like to send modified prescriptions ?"),
                       tr("Previous version has been sent.") + "\r\n" + tr("Do you wish to resend this version ?"));
    const bool sends = outputs_->Sends();
    const bool prints = hasForm && Output() == outPrinter && !IsPrinted()
                        && (IsNew() || MessageDlgDefault(tr("Would you like to print modified prescriptions ?"), mtConfirmation, mbYes | mbNo) == mrYes);
    const bool staysAsItWas = hasForm && !IsNew() && ((Output() == outPrinter && !prints && !IsPrinted()) || (Output() == outElectronic && !sends));
    const bool isEntry = !IsNew() && !Module().IsForm(stored_);
    if ((staysAsItWas && !MayDifferFromForm()) || (isEntry && !MayLeaveFormBehind()))
        return false;
    if (IsSigning() && (prints || sends))
        Ask(&IPrescSV::NeedMaySign, GetParty()->workFor.userID);
    isReceiverChosen = false;
    if ((prints && !PrintNow()) || (sends && !(isReceiverChosen = ChooseReceiver())))
        return false;
    return (!sends && (!hasForm || Output() != outTelephone)) || MayGiveOut();
}

// The medication list takes over a changed dosage, also when the pharmacy is not told of it.
bool FormEditor::MayDifferFromForm()
{
    QStringList changed;
    for (const FormLine *const line : LinesOnForm())
        if (!IsSameDose(DoseOf(Written(*line)), line->Listed.Taken()))
            changed << line->DisplayName();
    return changed.isEmpty() || MayDifferFromPharmacy(changed);
}

// Who corrects a dosage on the list alone may believe that the pharmacy learns of it.
bool FormEditor::MayLeaveFormBehind()
{
    const DrugLine &line = *lines_[0];
    const PrescEntry &entry = line.Listed;
    if (IsSameDose(DoseOf(Written(line)), entry.Taken()))
        return true;
    if (!entry.doseChangedDate.IsEmpty())
        return MayCorrectFormerDosage(line.DisplayName());
    const Recordset forms = Module().GetFormsOfPrescription(entry.origin);
    const bool isGivenOut = !forms.IsEmpty() && DeliveryTypeToOutputType(forms.Text("DeliveryType")) != outNone && entry.Says(forms.Text("Dosage"));
    return !isGivenOut || !entry.IsCurrent() || MayDifferFromPharmacy({line.DisplayName()});
}

// Colleagues go on working while printer and pharmacy are chosen. A form that is corrected gives out all its drugs once more, also those
// that were stopped or got another dosage since it was written.
bool FormEditor::MayGiveOut()
{
    const auto movedOn = std::ranges::find_if(lines_, [this](const DrugLine *line) { return HasMovedOn(*line); });
    if (movedOn != lines_.end()) {
        FocusLine(int(movedOn - lines_.begin()));           // it is the one to be deleted here
        return MayGoOnWith(**movedOn);
    }
    return IsNew() || std::ranges::all_of(LinesOnForm(), [this](const FormLine *line) {
        const Dose dose = DoseOf(Written(*line));
        if (!IsFormer(line->Listed.id, dose.words))
            return true;
        // Another one that is typed here the list takes over, as long as the drug is taken.
        const std::optional<PrescEntry> entry = Module().Entry(line->Listed.id);
        return (!IsSameDose(dose, line->Listed.Taken()) && entry && !entry->IsStopped()) || MayPrescribeFormer(line->DisplayName());
    });
}

// All is made before: a drug service may be asked for it, and nobody else can save while the transaction stands.
std::pair<DataRowID, QList<DataRowID>> FormEditor::Store()
{
    const WaitCursor wait;
    QList<ListChange> changes;
    for (const FormLine *const line : Lines()) {
        ListChange change = ChangeOfList(*line);
        const bool isKnown = change.entry && std::ranges::count(changes, change.entry, &ListChange::entry);
        if (isKnown)                    // the same drug stands on the form twice
            change.row.Close();
        changes << change;
    }
    RecordRows form;
    if (IsNew() ? !LinesOnForm().isEmpty() : Module().IsForm(stored_)) {
        // On the version that was opened: the server refuses it when somebody else has stored a newer one.
        form = {stored_.Clone(), {stored_.children[0].Clone(), stored_.children[1].Clone()}};
        WriteRowHead(form);
        if (IsNew())
            form.Set("DeliveryType", OutputTypeToDeliveryType(Output()));
        SetFieldAsString(form, "PrescribersComment", EditInfo->text(), true);
        WriteFormHead(form);
        form.Post();
        for (Recordset &rows : form.children)
            DeleteAllRecords(rows);
    }

    QList<DataRowID> entries;
    DataRowID id;
    Together together;
    for (int i = 0; i < changes.size(); ++i) {
        entries << StoreChange(changes[i]);
        if (const FormLine &line = *Lines()[i]; line.OnForm())
            line.WritePrescriptionLine(form.children[0], form.children[1], entries[i]);
    }
    if (Module().IsForm(form))
        id = Module().SaveRows(form);
    together.Commit();
    return {id, entries};
}

// What cannot leave is stored all the same, and whoever saves again changes that.
void FormEditor::GoOnWith(DataRowID form, const QList<DataRowID> &entries)
{
    for (int i = int(lines_.size()) - 1; i >= 0; --i) {
        FormLine &line = *Lines()[i];
        if (line.OnForm()) {
            line.GoOnAsStored(entries[i], DoseOf(Written(line)));
        } else if (IsNew()) {           // the form does not have it
            FocusLine(i);
            DeleteLine();
        }
    }
    if (!IsNew()) {
        frmNotatInfo1->LoadFromRecordset(stored_ = Module().GetRow(dataRowID));
        if (!Module().IsForm(stored_))
            lines_[0]->Listed = KnownOfRow<PrescEntry>(stored_);
    } else if (form) {
        GoOnAsEditor(*this, form, {nullptr, "Edit"});
        EditStored(Module().GetForm(form, -1));
    }
}

DrugsEditor::ListChange FormEditor::ChangeOfList(const FormLine &line) const
{
    if (line.Origin == loFormLine || line.Origin == loCopiedCurrent)
        return ChangeOfDosage(line);
    Recordset entry = line.Origin == loEntry ? stored_.Clone() : blank_.Clone();
    WriteRowHead(entry);
    line.WriteMedicationEntry(entry);
    return {entry};
}

// The medication list has to say what the pharmacy is told, also when the dosage or the end is changed on a renewal, or the dosage on a
// form that was written before. An entry that was corrected meanwhile keeps its dosage, unless another one is typed here.
DrugsEditor::ListChange FormEditor::ChangeOfDosage(const FormLine &line) const
{
    const bool isRenewal = line.Origin == loCopiedCurrent;
    const Recordset written = Written(line);
    const std::optional<PrescEntry> entry = Module().Entry(line.Listed.id);
    if (!entry || entry->IsStopped())
        return {{}, line.Listed.id};
    // A renewal shows the day on which a drug is to begin. Whoever puts an earlier one there has it taken from then.
    const bool beginsEarlier = isRenewal && entry->startDate > GetParty()->GetDate().ToQDate() && written.Date("StartDate").ToQDate() < entry->startDate;
    const bool endsOtherwise = isRenewal && written.Date("EndDate").ToQDate() != line.Listed.endDate;
    const bool isTyped = !IsSameDose(DoseOf(written), line.Listed.Taken());
    const bool isCorrected = !isTyped && !IsSameDose(entry->Taken(), line.Listed.Taken());
    if (isCorrected || ((!isTyped || IsSameDose(DoseOf(written), entry->Taken())) && !endsOtherwise && !beginsEarlier))
        return {{}, line.Listed.id};
    Recordset changed = blank_.Clone();
    WriteRowHead(changed);
    QStringList fields{"Dosage", "ShortDosage", "DosageCode", "WhenNecessary"};
    if (isRenewal) {
        fields << "EndDate" << "PrescStatus" << "Dosdispense";
        const bool isTakenUpAgain = line.Listed.endDate.isValid() && line.Listed.endDate < Today().ToQDate();      // it was not taken between
        if (isTakenUpAgain || beginsEarlier || (isTyped && written.Date("StartDate") > Today()))
            fields << "StartDate";
    }
    fields.removeIf([&](const QString &field) { return !changed.HasField(field); });
    CopyFieldValues(changed, written, fields);
    changed.Post();
    return {changed, entry->id, entry->version};
}
