#include "controls/fields/termeditors.h"
#include "controls/lists/treelist.h"
#include "controls/recordheader.h"
#include "core/facade/prescriptions/prescsv.h"
#include "modules/prescriptions/dose.h"
#include "modules/prescriptions/formeditor.h"
#include "modules/prescriptions/printdialog.h"

bool FormEditor::Save()
{
    if (missingDrug_) {         // saving would delete the lines that are not here
        SayDrugNotFound(*missingDrug_);
        return false;
    }
    if (lines_.isEmpty() || !ValidateLines() || !std::ranges::all_of(lines_, [this](const FormLine *line) { return MayReplaceDosage(*line); }))
        return false;
    EditFrameBase::Save();              // may ask for day and prescriber, which paper and pharmacy have to learn as well
    const bool hasForm = !LinesOnForm().isEmpty();
    const bool prints = hasForm && Output() == outPrinter && !IsPrinted()
                        && (IsNew() || MessageDlgDefault(tr("Would you like to print modified prescriptions ?"), mtConfirmation, mbYes | mbNo) == mrYes);
    const bool sends = hasForm && Output() == outElectronic && IsToBeSent();
    const bool staysAsItWas = hasForm && !IsNew() && ((Output() == outPrinter && !prints && !IsPrinted()) || (Output() == outElectronic && !sends));
    const bool isEntry = !IsNew() && !Module().IsForm(stored_);
    if ((staysAsItWas && !MayDifferFromForm()) || (isEntry && !MayLeaveFormBehind()))
        return false;
    isReceiverChosen = false;
    if (IsSigning() && (prints || sends))
        Ask(&IPrescSV::NeedMaySign, GetParty()->workFor.userID);
    if ((prints && !PrintNow()) || (sends && !(isReceiverChosen = ChooseReceiver())))
        return false;
    if ((sends || (hasForm && Output() == outTelephone)) && !MayGiveOut())
        return false;

    if (sends)
        DataChanged();                  // what cannot be sent stays unsaved
    {
        // The lists learn of it also when only a part was stored, or the sending fails.
        const auto announce = qScopeGuard([this] {
            if (!IsNew())
                PostDataRowUpdated(dataRowID);
            else if (storedForm_ || std::ranges::any_of(lines_, &FormLine::IsEntryNew))
                PostDataRowNew();
        });
        StoreAfterPrinting(IsPrinted(), [this] { IsNew() ? StoreNew() : StoreChanged(); });
        if (sends)
            SendForm(IsNew() ? storedForm_ : dataRowID);
    }
    DataSaved();
    return true;
}

void FormEditor::Sign()
{
    if (FormLine *const line = FocusedLine(); line && !line->Commit())
        return;
    const bool isStored = !IsNew() && !HasUnsavedChanges() && Module().IsForm(stored_);
    if (isStored && Output() == outElectronic && !CheckSentVersion(dataRowID, frmNotatInfo1->GetVersion(), *MsgOut()) && WantsToSendNow())
        return SignAndClose({});        // only a save sends
    SignAndClose([this] { Module().SignRow(dataRowID, frmNotatInfo1->GetVersion()); });
}

// Each line is in front while its faults are told.
bool FormEditor::ValidateLines()
{
    const int focused = TreeListDrugArt->GetSelectedRow();
    CommitOpenCells(this);
    for (int i = 0; i < lines_.size(); ++i) {
        FocusLine(i);
        if (!lines_[i]->Commit() || !lines_[i]->Validate(refusalKind) || HasMovedOn(*lines_[i]))
            return false;
    }
    FocusLine(focused);
    return true;
}

// A renewal would give out the former dosage, and what is typed into the former entry would not be seen. One that was stopped when it was
// opened is changed on purpose.
bool FormEditor::HasMovedOn(const FormLine &line)
{
    const bool isEntry = line.Origin == loEntry && !KnownOfRow<PrescEntry>(stored_).IsStopped();
    if (line.Origin == loCopiedCurrent && !Recordset(Module().GetRows()).Locate("DataRowID", line.MedicationEntryID)) {
        // Deleted, or another unit keeps it private now: it cannot be read, and the list has it no longer.
        MessageDlgDefault(tr("%1 is no longer on the medication list. Delete it here, or choose the drug anew.").arg(line.DisplayName()), mtWarning, mbOK);
        PostDataRowUpdated(line.MedicationEntryID);
        return true;
    }
    return isEntry ? IsOutOfDate(Module().GetRow(dataRowID), loCopiedCurrent)
                   : line.Origin == loCopiedCurrent && IsOutOfDate(Module().GetRow(line.MedicationEntryID), loCopiedCurrent, line.ListedDosage);
}

// The new dosage of a renewal takes the place of the former one on the medication list.
bool FormEditor::MayReplaceDosage(const FormLine &line)
{
    if (line.Origin != loCopiedCurrent)
        return true;
    const Recordset written = WrittenEntry(line);
    const QDate start = written.Date("StartDate").ToQDate();
    if (start <= Today().ToQDate() || written.Text("Dosage").simplified() == line.ListedDosage.simplified())
        return true;
    FocusLine(int(lines_.indexOf(&line)));          // the question is about the drug that is seen
    return MayStartLater(start, Module().GetRow(line.MedicationEntryID).Date("StartDate").ToQDate());
}

bool FormEditor::IsToBeSent()
{
    return sentState_ == snNever
           || MessageDlgDefault(sentState_ == snThisVersion ? tr("Would you like to send modified prescriptions ?")
                                                            : tr("Previous version has been sent.") + "\r\n" + tr("Do you wish to resend this version ?"),
                                mtConfirmation, mbYes | mbNo) == mrYes;
}

// The medication list takes over a changed dosage, also when the pharmacy is not told of it.
bool FormEditor::MayDifferFromForm()
{
    QStringList changed;
    for (const FormLine *const line : LinesOnForm())
        if (WrittenEntry(*line).Text("Dosage").simplified() != line->ListedDosage.simplified())
            changed << line->DisplayName();
    return changed.isEmpty() || MayDifferFromPharmacy(changed);
}

// Who corrects a dosage on the list alone may believe that the pharmacy learns of it.
bool FormEditor::MayLeaveFormBehind()
{
    const auto entry = KnownOfRow<PrescEntry>(stored_);
    if (!entry.doseChangedDate.IsEmpty())
        return IsListed(entry, WrittenEntry(*lines_[0])) || MayCorrectFormerDosage(lines_[0]->DisplayName());
    const Recordset forms = Module().GetFormsOfPrescription(entry.origin);
    const bool isGivenOut = !forms.IsEmpty() && DeliveryTypeToOutputType(forms.Text("DeliveryType")) != outNone
                            && MedicationModule::HasDosage(entry, forms.Text("Dosage"));
    return !isGivenOut || !entry.IsCurrent() || IsListed(entry, WrittenEntry(*lines_[0])) || MayDifferFromPharmacy({lines_[0]->DisplayName()});
}

// Colleagues go on working while printer and pharmacy are chosen. A form that is corrected gives out all its drugs once more, also those
// that were stopped or got another dosage since it was written.
bool FormEditor::MayGiveOut()
{
    const auto movedOn = std::ranges::find_if(lines_, [this](const FormLine *line) { return HasMovedOn(*line); });
    if (movedOn != lines_.end()) {
        FocusLine(int(movedOn - lines_.begin()));           // it is the one to be deleted here
        return false;
    }
    return IsNew() || std::ranges::all_of(LinesOnForm(), [this](const FormLine *line) {
        const QString dosage = WrittenEntry(*line).Text("Dosage");
        if (!IsFormer(line->MedicationEntryID, dosage))
            return true;
        // Another one that is typed here the list takes over, as long as the drug is taken.
        const bool isTyped = dosage.simplified() != line->ListedDosage.simplified();
        const bool isTaken = std::ranges::any_of(KnownOfRows<PrescEntry>(Module().GetRows()), [line](const PrescEntry &entry) {
            return entry.id == line->MedicationEntryID && !entry.IsStopped();
        });
        return (isTyped && isTaken) || MayPrescribeFormer(line->DisplayName());
    });
}

bool FormEditor::IsListed(const PrescEntry &entry, const Recordset &written)
{
    const auto next = KnownOfRow<PrescEntry>(written);
    return next.whenNecessary == entry.whenNecessary && MedicationModule::HasDosage(entry, next.WrittenDosage());
}

Recordset FormEditor::WrittenEntry(const FormLine &line) const
{
    Recordset entry = Module().NewEntry();
    entry.Append();
    line.WriteMedicationEntry(entry);
    return entry;
}

void FormEditor::WriteRowHead(Recordset &row) const
{
    if (row.IsEmpty()) {
        row.Append();
        Module().WriteHead(row);
    } else if (!IsNew() && frmNotatInfo1->GetChanged()) {
        row.Set("OwnedBy", frmNotatInfo1->GetLiableID());
        row.Set("DataDate", frmNotatInfo1->GetDataDate());
        row.Set("UseTime", frmNotatInfo1->GetUseTime());
    }
    SetFieldAsVariant(row, "SignedBy", GetParty()->workFor.userDataID.value, !IsSigning());
}

void FormEditor::StoreNew()
{
    const WaitCursor wait;
    for (FormLine *const line : lines_) {
        if (line->Origin == loCopiedCurrent) {
            ChangeDosage(*line);
            continue;
        }
        Recordset entry = line->IsEntryNew ? Recordset(Module().GetRow(line->MedicationEntryID)) : Module().NewEntry();
        WriteRowHead(entry);
        line->WriteMedicationEntry(entry);
        line->MedicationEntryID = Module().SaveRows(entry);
        line->IsEntryNew = true;
    }
    if (!LinesOnForm().isEmpty()) {
        RecordRows form = storedForm_ ? Module().GetRow(storedForm_) : Module().NewForm();
        WriteRowHead(form);
        form.Set("DeliveryType", OutputTypeToDeliveryType(Output()));
        storedForm_ = StoreForm(form, form.children[0], form.children[1]);
    } else if (storedForm_) {
        Module().DeleteRow(storedForm_);
        PostDataRowDeleted(std::exchange(storedForm_, {}));
    }
    while (!entriesOfDeletedLines_.isEmpty()) {
        Module().DeleteRow(entriesOfDeletedLines_.last());
        PostDataRowDeleted(entriesOfDeletedLines_.takeLast());
    }
    StoredNew();
}

// On the version that was opened: the server refuses it when somebody else has stored a newer one.
void FormEditor::StoreChanged()
{
    Recordset head = stored_.Clone();
    WriteRowHead(head);
    if (Module().IsForm(stored_)) {
        for (FormLine *const line : lines_)
            ChangeDosage(*line);
        StoreForm(head, stored_.children[0].Clone(), stored_.children[1].Clone());
    } else {
        lines_[0]->WriteMedicationEntry(head);
        Module().SaveRows(head);
    }
    stored_ = Module().GetRow(dataRowID);
    frmNotatInfo1->LoadFromRecordset(stored_);
}

// The medication list has to say what the pharmacy is told, also when the dosage or the end is changed on a renewal, or the dosage on a
// form that was written before. An entry that was corrected meanwhile keeps its dosage, unless another one is typed here.
void FormEditor::ChangeDosage(FormLine &line)
{
    const Recordset written = WrittenEntry(line);
    const QDate end = line.Origin == loCopiedCurrent ? written.Date("EndDate").ToQDate() : line.ListedEnd;
    Recordset entries = Module().GetRows();
    if (!entries.Locate("DataRowID", line.MedicationEntryID))
        return;
    const auto entry = KnownOfRow<PrescEntry>(entries);
    // A renewal shows the day on which a drug is to begin. Whoever puts an earlier one there has it taken from then.
    const bool beginsEarlier = line.Origin == loCopiedCurrent && entry.startDate > GetParty()->GetDate().ToQDate()
                               && written.Date("StartDate").ToQDate() < entry.startDate;
    const bool isTyped = written.Text("Dosage").simplified() != line.ListedDosage.simplified();
    const bool isCorrected = !isTyped && !MedicationModule::HasDosage(entry, line.ListedDosage);
    if (entry.IsStopped() || isCorrected || ((!isTyped || IsListed(entry, written)) && end == line.ListedEnd && !beginsEarlier))
        return;
    Recordset changed = Module().NewEntry();
    WriteRowHead(changed);
    QStringList fields{"Dosage", "ShortDosage", "DosageCode"};
    if (line.Origin == loCopiedCurrent) {
        fields << "EndDate" << "PrescStatus" << "Dosdispense";
        const bool isTakenUpAgain = line.ListedEnd.isValid() && line.ListedEnd < Today().ToQDate();        // it was not taken between
        if (isTakenUpAgain || beginsEarlier || (isTyped && written.Date("StartDate") > Today()))
            fields << "StartDate";
    }
    if (changed.HasField(u"WhenNecessary") && MentionsNeed(line.ListedDosage) && !written.Bool("WhenNecessary"))
        fields << "WhenNecessary";
    for (const QString &field : fields)
        if (changed.HasField(field))
            CopyFieldValues(changed, written, {field});
    changed.Post();
    line.MedicationEntryID = Module().SaveDoseChange(changed, entry.id, entries.Int("Version"));
    PostDataRowUpdated(entry.id);           // where the former dosage is read, it has to stand as changed
    line.ListedDosage = written.Text("Dosage");
    line.ListedEnd = end;
    line.IsEntryNew = true;
}

DataRowID FormEditor::StoreForm(Recordset &head, Recordset lines, Recordset packages)
{
    SetFieldAsString(head, "PrescribersComment", EditInfo->text(), true);
    WriteFormHead(head);
    head.Post();
    DeleteAllRecords(lines);
    DeleteAllRecords(packages);
    for (const FormLine *const line : LinesOnForm())
        line->WritePrescriptionLine(lines, packages);
    return Module().SaveRows({head, {lines, packages}});
}
