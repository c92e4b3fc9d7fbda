#include "controls/lists/treelist.h"
#include "core/facade/frameset.h"
#include "core/facade/levels.h"
#include "core/facade/prescriptions/prescsv.h"
#include "core/session/together.h"
#include "frames/drugnews.h"
#include "frames/rowcommand.h"
#include "modules/prescriptions/formeditor.h"

namespace {
// The server takes no new record for a colleague who has left or works elsewhere.
bool MayWriteFor(const TZVParty &party, UserID colleague)
{
    const UnitID unit = FrameData()->unitID;
    return party.workFor.userID == colleague
           || (party.accessLevel == alAll ? Ask(&IFrameSet::GetUnitUsers, unit) : Ask(&IFrameSet::GetWorkForUsersInUnit, unit, party.GetCaseBookID()))
                  .Locate("UserID", colleague);
}
}

bool FormEditor::Save()
{
    if (missingDrug_)           // saving would delete the lines that are not here
        SayDrugNotFound(*missingDrug_);
    return !missingDrug_ && DrugsEditor::Save();
}

// What is taken off stays on the medication list in the new dosage, which nobody sends now. What is changed on paper, or for the telephone, calls back newer messages.
QList<PrescFormLine> FormEditor::TakenOff() const
{
    if (IsNew() || !Module().IsForm(stored_))
        return {};
    const bool staysHere = !outputs_->Sends();
    QList<PrescFormLine> drugs;
    for (const PrescFormLine &line : KnownOfRows<PrescFormLine>(stored_.children[0]))
        if (line.entry && std::ranges::none_of(lines_, [&](const DrugLine *each) { return each->Listed.id == line.entry && !(staysHere && IsTyped(*each)); }))
            drugs << line;
    return drugs;
}

// Its paper tells how long the patient takes what it says. The end may have moved since, and a dosage that is typed here goes on until that of the former one.
bool FormEditor::ValidateLines()
{
    const bool mayBePrinted = !IsNew() && (Output() == outPrinter || Output() == outElectronic);            // which has a reminder
    const PrescEntries list = mayBePrinted ? Module().ReadList() : PrescEntries();
    for (FormLine *const line : mayBePrinted ? Lines() : QList<FormLine *>()) {
        const std::optional<PrescEntry> taken = Module().TakenOf(list, line->Listed);
        const PrescEntry &said = taken && (IsTyped(*line) || taken->IsTakenLike(line->Listed)) ? *taken : line->Listed;
        line->Period = {said.startDate, said.endDate};
    }
    return DrugsEditor::ValidateLines();
}

// False: the user has given up, and nothing is stored.
bool FormEditor::AskForOutput()
{
    const bool hasForm = !LinesOnForm().isEmpty();
    AskToSend(hasForm && Output() == outElectronic);
    const bool sends = outputs_->Sends(), prints = hasForm && Output() == outPrinter && WantsPaper();
    if (IsSigning() && (prints || sends))
        Ask(&IPrescSV::NeedMaySign, GetParty()->workFor.userID);
    if ((prints && !PrintForm()) || (sends && !ChooseReceiver()))
        return false;
    // What is typed is for the list, too, when the form stays here: "2 a day" of 1 mg must not get beside 50 mg unseen.
    return prints || MayGoOnWith(lines_, sends || (hasForm && Output() == outTelephone));
}

// What is typed here gets onto the medication list first. But a drug that another form has told leaves in no dosage.
QString FormEditor::Refusal(const Sent &sent) const
{
    bool isElsewhere = false, isOutdated = false;
    for (const DrugLine *const line : lines_)
        for (const Sent::Line &told : sent.lines)
            if (told.entry == line->Listed.id) {
                isElsewhere |= told.isInAnother;
                isOutdated |= told.isOutdated && !IsTyped(*line);
            }
    const QString way = sent.canBePutRight ? DrugNews::HowItLeaves() : isElsewhere ? tr("Correct the other one if the pharmacy has to know of the change.") : QString();
    return isElsewhere || isOutdated ? (sent.refusal + "\r\n" + way).trimmed() : QString();
}

bool FormEditor::GivesMore(const DrugLine &line, int version) const
{
    using Amounts = QMap<QString, int>;                 // of each package of the drug, or how often it is dispensed
    const auto amounts = [](const RecordRows &form) {
        QList<Amounts> all;
        for (const PrescFormLine &each : KnownOfRows<PrescFormLine>(form.children[0])) {
            Amounts given;
            for (const PrescPackage &package : KnownOfRows<PrescPackage>(form.children[1]))
                if (package.sortOrder == each.sortOrder)
                    given[each.DisplayName() + package.package] += each.iteration * std::max(package.quantity, 1);
            all << (given.isEmpty() ? Amounts{{each.DisplayName() + each.quantityText, each.iteration}} : given);
        }
        return all;
    };
    if (!version)
        return true;
    RecordRows typed = MakeForm();
    static_cast<const FormLine &>(line).WritePrescriptionLine(typed.children[0], typed.children[1], line.Listed.id);
    const Amounts now = amounts(typed)[0];
    return std::ranges::none_of(amounts(Module().GetForm(dataRowID, version)), [&](const Amounts &there) {
        return std::ranges::all_of(now.keys(), [&](const QString &package) { return now[package] <= there.value(package); });
    });
}

RecordRows FormEditor::MakeForm() const
{
    if (IsNew() ? LinesOnForm().isEmpty() : !Module().IsForm(stored_))
        return {};
    // On the version that was opened: the server refuses it when somebody else has stored a newer one.
    RecordRows form(stored_.Clone(), {stored_.children[0].Clone(), stored_.children[1].Clone()});
    WriteRowHead(form);
    if (IsNew())
        form.Set("DeliveryType", OutputTypeToDeliveryType(Output()));
    SetFieldAsString(form, "PrescribersComment", EditInfo->text(), true);
    WriteFormHead(form);
    form.Post();
    for (Recordset &rows : form.children)
        DeleteAllRecords(rows);
    return form;
}

DataRowID FormEditor::StoreForm(RecordRows &form, const QList<DataRowID> &entries) const
{
    if (!Module().IsForm(form))
        return {};
    for (int i = 0; i < entries.size(); ++i)
        if (const FormLine &line = *Lines()[i]; line.OnForm())
            line.WritePrescriptionLine(form.children[0], form.children[1], entries[i]);
    return Module().SaveRows(form);
}

// What cannot leave is stored all the same, and whoever saves again changes that.
void FormEditor::GoOnWith(DataRowID form, const QList<DataRowID> &entries)
{
    const RecordRows stored = form ? Module().GetForm(form, -1) : IsNew() ? stored_ : Module().GetRow(dataRowID);
    Together::Then([=, this] {
        const bool wasNew = IsNew();
        for (int i = int(lines_.size()) - 1; i >= 0; --i)
            if (FormLine &line = *Lines()[i]; line.OnForm())
                line.GoOnAsStored(entries[i], Told(line));
            else if (wasNew)            // the form does not have it
                RemoveLine(i);
        if (wasNew && form)
            GoOnAsEditor(*this, form, {nullptr, "Edit"});
        if (!IsNew()) {
            EditStored(stored);
            cmbOutput->setEnabled(false);
        }
        if (!wasNew && !form)
            lines_[0]->Listed = KnownOfRow<PrescEntry>(stored);
        if (wasNew) {
            lines_.isEmpty() ? ShowPage(searchPage) : FocusLine(std::max(TreeListDrugArt->GetSelectedRow(), 0));
            StoredNew();
        }
        wasNew ? PostDataRowNew() : PostDataRowUpdated(dataRowID);
    });
}

DrugsEditor::ListChange FormEditor::ChangeOfList(const DrugLine &line) const
{
    if (line.Origin == loFormLine || (line.Origin == loCopiedCurrent && !line.IsBeside))
        return ChangeOfDosage(line);
    Recordset entry = line.Origin == loEntry ? stored_.Clone() : blank_.Clone();
    WriteRowHead(entry);
    line.WriteMedicationEntry(entry);
    return {entry};
}

// The medication list has to say what the pharmacy is told, also when the dosage or the end is changed on a renewal, or the dosage on a
// form that was written before. What was corrected on the list meanwhile stays, unless something is typed here.
DrugsEditor::ListChange FormEditor::ChangeOfDosage(const DrugLine &line) const
{
    const bool isRenewal = line.Origin == loCopiedCurrent;
    const Recordset written = Written(line);
    const auto told = KnownOfRow<PrescEntry>(written);
    const std::optional<PrescEntry> &entry = line.Taken;
    if (!entry)
        return {{}, line.Listed.id};
    // A renewal shows the day on which a drug is to begin. Whoever puts an earlier one there has it taken from then.
    const bool beginsEarlier = isRenewal && entry->startDate > GetParty()->GetDate().ToQDate() && written.Date("StartDate").ToQDate() < entry->startDate;
    const bool endsOtherwise = isRenewal && written.Date("EndDate").ToQDate() != line.Listed.endDate;
    QStringList fields;
    if (IsTyped(line) && !told.IsSameDrug(*entry))
        fields << "Name" << "Strength" << "Form" << "ATCCode";
    if (IsTyped(line) && !IsSameDose(told.Taken(), entry->Taken()))
        fields << "Dosage" << "ShortDosage" << "DosageCode" << "WhenNecessary";
    const bool isTyped = !fields.isEmpty();
    if (!isTyped && !endsOtherwise && !beginsEarlier)           // a form that is corrected to the dosage that is taken now belongs to that
        return {{}, entry->IsTakenLike(told) ? entry->id : line.Listed.id};
    if (told.indication != line.Listed.indication)
        fields << "Indication" << "IndicationCode";
    if (told.comment != line.Listed.comment)
        fields << "Comment";
    const bool isFromHere = entry->id == line.Listed.id && entry->IsTakenLike(line.Listed);         // else the patient may take what was written on the list since
    Recordset changed = isFromHere && IsUntold(*entry) ? Recordset(Module().GetRow(entry->id, entry->version)) : blank_.Clone();
    WriteRowHead(changed);
    // A secretary who corrects a doctor's form does not become responsible for the drug: the doctor has to find it among what he is to sign.
    if (const TZVPerson &prescriber = Prescriber(); !changed.Int("DataRowID") && MayWriteFor(*GetParty(), prescriber.userID))
        changed.Set("OwnedBy", prescriber.userDataID);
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

// A form that could not leave: nobody has taken the dosage with which it has put its drug on the list, and that is corrected, not replaced.
bool FormEditor::IsUntold(const PrescEntry &entry) const
{
    if (IsNew() || Output() != outElectronic || outputs_->OutBox().state != Sent::never || entry.dataDate.Day() != stored_.Date("DataDate").Day())
        return false;
    const auto forms = KnownOfRows<PrescFormLine>(Module().GetFormsOfPrescription(entry.origin));
    return std::ranges::all_of(forms, [this](const PrescFormLine &line) { return line.id == dataRowID; });
}
