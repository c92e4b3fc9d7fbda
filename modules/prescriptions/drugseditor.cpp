#include "modules/prescriptions/drugseditor.h"
#include "controls/fields/termeditors.h"
#include "controls/lists/treelist.h"
#include "controls/recordheader.h"
#include "core/session/together.h"
#include "modules/prescriptions/cautions.h"
#include "modules/prescriptions/drugsearch.h"
#include "modules/prescriptions/printdialog.h"

DrugsEditor::DrugsEditor(QWidget *parent, const QString &caption, const QString &send, const QString &print)
    : LinesEditorOf(parent, caption, send, print)
{
    SetMessageFlags(hfOthersUpdated | hfOthersNew | hfOthersDeleted | hfCaseBookModules);
}

// Opening

void DrugsEditor::InitFrame()
{
    if (viewState != vsEdit)
        viewState = vsNew;
    // Also an editor that does not open takes them: else they would turn up in the next one.
    const TCopyPrescList copies = IsNew() ? Module().TakeCopies() : TCopyPrescList();
    const int chosenLine = std::exchange(Module().ChosenLine, 0);
    if (!MakePages())
        return CloseFrame();
    EditFrameBase::InitFrame();
    frmNotatInfo1->SetParty(GetParty());
    blank_ = Module().NewEntry();
    Begin();
    ShowSummary();
    if (!IsNew()) {
        const RecordRows stored = Module().GetRow(dataRowID);
        if (stored.IsEmpty())
            return CloseFrame();
        EditStored(stored);
        {
            const Busy busy(this);
            ShowHead();
        }
        AddStoredLines();
        LinesChanged();
        FocusLine(int(lines_.size()) - 1);
        TreeListDrugArt->setFocus();
        BeginStored(chosenLine);
        return UpdateButtons();
    }
    frmNotatInfo1->hide();
    const bool isCopy = !TZVModuleParamCommand(GetCommandParams()).GetParamText().isEmpty();
    if (isCopy)
        AddCopies(copies);
    if (lines_.isEmpty() && (!isCopy || !copies.isEmpty()))
        BeginNew();
}

void DrugsEditor::AddSearch(DrugSearch *search)
{
    pnlContainer->addWidget(searchPage = drugSearch_ = search);
    on(search, &DrugSearch::SelectionChanged, this, [this] { UpdateButtons(); });
}

bool DrugsEditor::CanPrescribe() const
{
    return drugSearch_->CanPrescribe();
}

void DrugsEditor::FocusPage(QWidget *page)
{
    page == searchPage ? drugSearch_->FocusFirstField() : page->setFocus(Qt::TabFocusReason);
}

void DrugsEditor::LoadLocalSettings(TRegItem *settings)
{
    if (drugSearch_)
        drugSearch_->LoadLocalSettings(settings);
}

void DrugsEditor::SaveLocalSettings(TRegItem *settings)
{
    if (drugSearch_)
        drugSearch_->SaveLocalSettings(settings);
}

bool DrugsEditor::MatchesCommand(const TZVModuleParamCommand &command)
{
    if (command.GetViewState() != vsNew)
        return LinesEditorOf::MatchesCommand(command);
    if (!IsNew() || !searchPage || command.GetParamText() == "DoseCh")
        return false;
    AddCopies(Module().TakeCopies());
    return true;
}

void DrugsEditor::EditStored(const RecordRows &stored)
{
    Module().CheckPatient(stored);
    dataRowID = stored.Get<DataRowID>("DataRowID");         // asked for by the row that discontinued it, it has another
    ShowStored(stored, editCaption);
}

void DrugsEditor::AddCopies(const TCopyPrescList &copies)
{
    const int before = int(lines_.size());
    cautions->Forget();
    bool isWhole = false;
    guarded(this, [&] {
        for (const TPrescCopyRec &copy : copies) {
            const RecordRows record = Module().GetRow(copy.dataRowID);
            Module().CheckPatient(record);
            if (!record.IsEmpty() && !AddCopy(record, copy))
                break;
        }
        isWhole = true;
    });
    if (!isWhole) {                     // nobody counts which of five drugs are missing
        while (lines_.size() > before)
            RemoveLine(int(lines_.size()) - 1);
        ShowSummary();
    }
    if (lines_.size() == before)
        return;
    LinesChanged();
    DataChanged();
    FocusLine(int(lines_.size()) - 1);
    TreeListDrugArt->setFocus();        // a quantity that is typed at once must not get into the dosage
}

// Lines

void DrugsEditor::AddLine(std::unique_ptr<DrugLine> made)
{
    made->Ready = true;
    on(made.get(), &DrugLine::OpenOverview, this, [this](TModuleID module) { ExecuteCommand(OpenFrameText(module, mcOverView)); });
    LinesEditorOf::AddLine(made.release());
}

void DrugsEditor::Notify(int message, TModuleID sender, int value)
{
    EditFrameBase::Notify(message, sender, value);
    const bool isRow = message == amDataRowUpdated || message == amDataRowNew || message == amDataRowDeleted;
    const bool isCaution = isRow && (sender == miWarning || sender == miAttention);
    if (!cautions || !(isCaution || message == amDataRowsChanged))          // the patient may have got another registration with its warnings and drugs
        return;
    cautions->Forget();
    for (DrugLine *const line : lines_)
        line->ShowCautions();
    ShowSummary();                      // they are our own: the drug service may be slow, or down
    if (!isCaution)
        LinesChanged();
}

bool DrugsEditor::MayBeSaved(DrugLine &line)
{
    return line.Validate(refusalKind) && MayGoOnWith({&line}, InWork);
}

// What is asked about a drug of the medication list before it is stored or given out follows from where its line comes from, how its entry was when it was
// opened, how the drug is taken now, what stands in the fields, and where that goes.
bool DrugsEditor::MayGoOnWith(const QList<DrugLine *> &lines, Place place)
{
    const bool hasForm = Module().IsForm(stored_);
    QStringList notTold;
    QList<std::tuple<QString, std::optional<PrescEntry>, PrescEntry>> former;       // the name, what ends then, and what comes in its place
    for (DrugLine *const line : lines) {
        const PrescEntry &opened = line->Listed, told = Told(*line);
        const std::optional<PrescEntry> taken = opened.id ? TakenOf(opened.id) : std::nullopt;
        if (place == InWork || line->Origin == loFormLine)          // of a form he is asked last
            line->Taken = taken;
        const bool isTyped = IsTyped(*line), goesOn = taken && taken->id == opened.id, isCorrected = place == StaysHere && isTyped;
        bool hasMovedOn = false, isFormer = false, isNotTold = false, isReplaced = false;
        switch (line->Origin) {
        case loEntry:                   // one that was stopped when it was opened is changed on purpose
            hasMovedOn = place == InWork && !goesOn && !opened.IsStopped();
            isFormer = place == Leaves && !(goesOn && taken->IsTakenLike(opened));
            isReplaced = isCorrected && !opened.doseChangedDate.IsEmpty();
            isNotTold = isCorrected;
            break;
        case loCopiedCurrent:           // would give out the former dosage. A user who writes no form sees it as a new one, and can mean it so
            isFormer = place != StaysHere && !(goesOn && taken->IsTakenLike(opened)) && !(taken && !hasForm && taken->IsTakenLike(told));
            hasMovedOn = isFormer && hasForm;
            break;
        case loFormLine:                // what is typed here the list takes over, which may say otherwise now than the form. What is sent as it was the server refuses
            isFormer = opened.id && (isTyped ? place != InWork : place == Leaves && !outputs_->Sends())
                       && !(taken && (taken->IsTakenLike(told) || (isTyped && taken->IsTakenLike(opened))));
            isNotTold = isCorrected;
            break;
        default: break;                 // new to the list
        }
        if (hasMovedOn) {
            FocusLine(int(lines_.indexOf(line)));       // it is the one to be deleted here
            return TellMovedOn(opened, true), false;
        }
        if (isReplaced)
            return IsOnPurpose({tr("This dosage of %1 has been replaced by another one, which stays as it is.").arg(line->DisplayName()),
                                tr("Do you want to correct the former one?")});
        if (isNotTold && (line->Origin == loFormLine ? IsGivenOut() || (taken && Module().IsGivenOut(*taken)) : !outputs_->Sends() && Module().IsGivenOut(opened)))
            notTold << line->DisplayName();
        if (isFormer)
            former << std::tuple(line->DisplayName(), line->Origin == loFormLine && isTyped ? taken : std::nullopt, told);
    }
    // A user who corrects a dosage on the list, or on a form that stays here, may believe that the pharmacy learns of it.
    return (notTold.isEmpty()
            || IsOnPurpose(QStringList{tr("The strength or dosage has been changed, but the prescription for the pharmacy has the former one:")} + notTold
                           << tr("Do you want to save all the same?")))
           && std::ranges::all_of(former, [](const auto &drug) { return std::apply(MayPrescribeFormer, drug); });
}

void DrugsEditor::TellMovedOn(const PrescEntry &entry, bool isHere)
{
    const std::optional<PrescEntry> now = Module().Entry(entry.id);
    const bool isHidden = now && now->IsStopped() && !now->IsOver();           // the list offers no other row of it
    MessageDlgDefault(!now && isHere ? tr("%1 is no longer on the medication list. Delete it here, or choose the drug anew.").arg(entry.name + ' ' + entry.strength)
                      : isHidden ? tr("%1 has another dosage now, which you may not read. Ask %2.").arg(entry.name, FrameData()->GetUser(now->doseChangedBy).name)
                                 : Module().HasMovedOn(entry.name, now.value_or(entry)),
                      mtWarning, mbOK);
    PostDataRowUpdated(entry.id);
}

// A user who copies a form or a former dosage does not see whether its drug was stopped since, or is taken in another dosage. Nor does the list of drugs
// show it when another unit keeps it private.
std::optional<PrescEntry> DrugsEditor::TakenOf(DataRowID id) const
{
    auto entries = KnownOfRows<PrescEntry>(Module().GetRows());
    const auto find = [&](DataRowID entry) { return std::ranges::find(entries, entry, &PrescEntry::id); };
    auto taken = find(id);
    for (auto next = taken; next != entries.end(); next = find(next->doseChangedRow))
        taken = next;
    // Behind a dosage that another unit keeps private only the origin leads on. Alone it would not do: another unit's dosage can go on beside the new one.
    if (taken != entries.end() && taken->IsStopped())
        taken = std::ranges::find_if(entries, [&](const PrescEntry &entry) { return entry.origin && entry.origin == taken->origin && !entry.IsStopped(); });
    else if (id && taken == entries.end()) {        // it was deleted, and the former dosage may be taken again
        entries = KnownOfRows<PrescEntry>(Module().GetDosageHistory(id));
        taken = std::ranges::find_if_not(entries, &PrescEntry::IsStopped);
    }
    return taken == entries.end() ? std::nullopt : std::optional(*taken);
}

// Saving

bool DrugsEditor::Save()
{
    if (!ValidateLines())
        return false;
    const std::optional<Renewals> beside = TakenBeside();
    if (!beside || !std::ranges::all_of(lines_, [&](const DrugLine *line) { return beside->contains(line) || MayReplaceDosage(*line); }))
        return false;
    OfModule::Save();                   // may ask for day and prescriber, which paper and pharmacy have to learn as well
    if (!AskForOutput())
        return false;
    if (outputs_->Sends() && SaysMoreThanStored())
        DataChanged();
    const bool isStored = IsAsStored();
    QList<Former> former;
    for (const DrugLine *const line : IsNew() || outputs_->Sends() ? lines_ : QList<DrugLine *>())
        if (line->Listed.id && !beside->contains(line) && TakenOf(line->Listed.id))
            former << Former(line->Listed, Module().GetSentDrug(line->Listed.id, dataRowID));
    QList<PrescEntry> corrected;
    for (const DrugLine *const line : lines_)
        if (line->Origin == loEntry && IsTyped(*line) && !outputs_->Sends() && !outputs_->OutBox().IsToLeave() && !Module().IsGivenOut(line->Listed))
            corrected << line->Listed;
    if (!isStored) {
        StoreAfterPrinting(IsPrinted(), [&] { Store(*beside); });
        DataSaved();
    }
    const bool hasGoneOut = isStored ? GiveOutAsStored([this] { return Module().GetRow(dataRowID); }) : GiveOutStored();
    for (const PrescEntry &drug : corrected)    // a call would stop the right prescription when only a slip was put right
        if (const std::optional<PrescEntry> now = Module().Entry(drug.id); !now || !now->IsSameDrug(drug) || !Module().IsGivenOut(*now))
            Module().TellPharmacyHas(drug);
    TellOfFormer(former);
    return hasGoneOut;
}

// A drug that is prescribed anew takes the prescription with it that still waits, and the other drugs of that are still to be sent. What the pharmacy has it
// dispenses beside the new one.
void DrugsEditor::TellOfFormer(const QList<Former> &drugs) const
{
    const Sent own = drugs.isEmpty() ? Sent() : outputs_->OutBox();
    QStringList told, rest;
    for (const auto &[drug, before] : drugs) {
        const Recordset sent = Module().GetSentDrug(drug.id, Module().IsForm(stored_) ? dataRowID : DataRowID());
        const std::optional<PrescEntry> now = TakenOf(drug.id);
        const TakenDrug given = before.IsNull("Dosage") ? TakenDrug(drug) : KnownOfRow<TakenDrug>(before);
        const bool isAsThere = now && now->IsSameDrug(given) && now->Says(given.dosage);
        const bool hasWaited = !before.IsEmpty() && before.IsNull("Dosage") && !before.Int("WaitsFor") && !before.Bool("CalledBack");
        const QString waits = (hasWaited && (!own.waitsFor || sent.Bool("CalledBack"))) || own.state == Sent::thisVersion ? Module().WhoSends(sent) : QString();
        QString text;
        if (before.Bool("HasLeft") && !isAsThere)
            text = PharmacyGoesOnWith(given.DisplayName());
        else if (sent.Bool("MayStillLeave") && !own.mayBeHeld)      // else he has heard that the new one waits if the former one has left
            text = tr("The message folder does not answer. The former prescription of %1 is called back as soon as it does, unless it has been sent already: "
                      "look into the outbox later.");
        else if (hasWaited && !waits.isEmpty())
            text = tr("The former prescription of %1 does not leave any more.");
        told << text.replace("%1", given.DisplayName());
        rest << waits;
    }
    told << rest;
    told.removeDuplicates();
    told.removeAll(QString());
    if (!told.isEmpty())
        MessageDlgDefault(told.join("\r\n"), mtWarning, mbOK);
}

// With both on the medication list the patient would take the drug twice. A user who renews it twice and not alike has to say that he does.
std::optional<DrugsEditor::Renewals> DrugsEditor::TakenBeside()
{
    Renewals beside;
    QStringList former;
    const auto isOther = [this](const DrugLine &line) {         // or the former one put right
        return Module().IsForm(stored_) ? !TextsStartAlike(Told(line).name.toLower(), line.Listed.name.toLower()) : !Told(line).IsTakenLike(*line.Taken);
    };
    for (const DrugLine *const line : lines_)
        if (const auto &entry = line->Taken; line->Origin == loCopiedCurrent && entry && entry->IsCurrent() && isOther(*line)) {
            former << entry->name + ' ' + entry->strength + ", " + DosageInOneLine(entry->dosage);
            beside << line;
        }
    former.removeDuplicates();
    const QString ending = tr("On the medication list stands already:") + "\r\n" + former.join("\r\n") + "\r\n" + tr("Does the new prescription take its place?");
    const TModalResult answer = former.isEmpty() ? mrYes : MessageDlgDefault(ending, mtConfirmation, mbYes | mbNo | mbCancel);
    if (answer == mrYes)
        beside.clear();
    else if (answer != mrNo)
        return {};

    QList<DataRowID> taken;         // one may have been renewed in its former dosage, too
    for (const DrugLine *const line : lines_) {
        taken << (line->Origin == loCopiedCurrent && !beside.contains(line) ? TakenOf(line->Listed.id).value_or(line->Listed).id : DataRowID());
        const DrugLine &first = *lines_[taken.indexOf(taken.last())];
        if (!taken.last() || AreAlike(*line, first))
            continue;
        FocusLine(int(lines_.indexOf(line)));
        QStringList question{tr("The same drug stands here twice:")};
        for (const PrescEntry &drug : {Told(first), Told(*line)})
            question << drug.name + ' ' + drug.strength + ", " + DosageInOneLine(drug.dosage);
        if (!IsOnPurpose(question << tr("Does the patient take both?")))
            return {};
        beside << line;
    }
    return beside;
}

// The new dosage of a renewal takes the place of the former one on the medication list.
bool DrugsEditor::MayReplaceDosage(const DrugLine &line)
{
    const ListChange change = line.Origin == loCopiedCurrent ? ChangeOfList(line, false) : ListChange();
    const QDate start = change.row.IsOpen() && change.entry ? change.row.Date("StartDate").ToQDate() : QDate();
    if (!start.isValid() || start <= Today().ToQDate())
        return true;
    FocusLine(int(lines_.indexOf(&line)));          // the question is about the drug that is seen
    return MayStartLater(start, line.Listed.startDate);
}

// All is made before: a drug service may be asked for it, and nobody else can save while the transaction stands.
void DrugsEditor::Store(const Renewals &takenBeside)
{
    const WaitCursor wait;
    QList<ListChange> changes;
    for (const DrugLine *const line : lines_)
        changes << ChangeOfList(*line, takenBeside.contains(line));
    RecordRows form = MakeForm();
    QList<DataRowID> entries;
    Together together;
    for (const ListChange &change : changes) {
        const auto first = std::ranges::find(changes, change.entry, &ListChange::entry) - changes.begin();
        entries << (change.entry && first < entries.size() ? entries[first] : StoreChange(change));        // the same drug can stand here twice
    }
    const DataRowID stored = StoreForm(form, entries);
    for (const DataRowID record : outputs_->Sends() ? RecordsToSend(stored, entries) : QList<DataRowID>())
        outputs_->Queue(record);
    GoOnWith(stored, entries);
    together.Commit();
}

DataRowID DrugsEditor::StoreChange(const ListChange &change)
{
    if (!change.row.IsOpen())
        return change.entry;
    if (change.entry)
        Together::Then([this, former = change.entry] { PostDataRowUpdated(former); });      // lists and casebook have to show the former entry as changed
    return change.IsReplacing() ? Module().SaveDoseChange(change.row, change.entry, change.version) : Module().SaveRows(change.row);
}

Recordset DrugsEditor::Written(const DrugLine &line) const
{
    Recordset entry = blank_.Clone();
    entry.Append();
    line.WriteMedicationEntry(entry);
    return entry;
}

bool DrugsEditor::SaysMoreThanStored() const
{
    return std::ranges::any_of(lines_, [this](const DrugLine *line) {
        return Told(*line).dosage.simplified() != line->Listed.dosage.simplified();
    });
}

#include "moc_drugseditor.cpp"
