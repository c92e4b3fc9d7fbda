#include "modules/prescriptions/drugseditor.h"
#include "controls/lists/treelist.h"
#include "controls/recordheader.h"
#include "core/session/together.h"
#include "frames/drugnews.h"
#include "modules/prescriptions/drugsearch.h"
#include "modules/prescriptions/printdialog.h"

DrugsEditor::DrugsEditor(QWidget *parent, const QString &caption, const QString &send, const QString &print)
    : WarnsInBoth(parent, caption, send, print),
      cautions([this] { return Module().GetWarnings(GetParty()->GetPatient().patientID, GetParty()->GetCaseBookID()); },
               [this] { return Module().GetAttentions(GetParty()->GetPatient().patientID, GetParty()->GetCaseBookID()); },
               [this] { return IsFertileAgeWoman(GetParty()->GetPatient().sex, GetParty()->GetPatient().birthDate); })
{
    SetMessageFlags(hfOthersUpdated | hfOthersNew | hfOthersDeleted | hfCaseBookModules);
}

// Opening

void DrugsEditor::InitFrame()
{
    if (viewState != vsEdit)
        viewState = vsNew;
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
    AddCopies();
    if (lines_.isEmpty())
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
    AddCopies();
    return true;
}

void DrugsEditor::EditStored(const RecordRows &stored)
{
    Module().CheckPatient(stored);
    dataRowID = stored.Get<DataRowID>("DataRowID");         // asked for by the row that discontinued it, it has another
    ShowStored(stored, editCaption);
}

void DrugsEditor::AddCopies()
{
    const int before = int(lines_.size());
    cautions.Forget();
    TCopyPrescList &copies = Module().CopyList;
    guarded(this, [&] {
        for (const TPrescCopyRec &copy : TCopyPrescList(copies)) {
            const RecordRows record = Module().GetRow(copy.dataRowID);
            Module().CheckPatient(record);
            if (!record.IsEmpty())
                AddCopy(record, copy);
        }
        if (lines_.size() > before)
            LinesChanged();             // what could not be checked against the others would look as if nothing spoke against it
        copies.clear();
    });
    if (!copies.isEmpty()) {            // nobody counts which of five drugs are missing
        while (lines_.size() > before)
            RemoveLine(int(lines_.size()) - 1);
        ShowSummary();
    }
    if (lines_.size() == before)
        return;
    DataChanged();
    FocusLine(int(lines_.size()) - 1);
    TreeListDrugArt->setFocus();        // a quantity that is typed at once must not get into the dosage
}

// Lines

void DrugsEditor::AddLine(std::unique_ptr<DrugLine> made)
{
    if (made->Origin == loCopiedCurrent)
        made->KnowsUntil = Today();     // what was given today nobody renews: a colleague was faster
    made->Ready = true;
    made->ShowCautions(cautions);
    on(made.get(), &DrugLine::SummaryChanged, this, [this, line = made.get()] { line->ShowCautions(cautions); });
    on(made.get(), &DrugLine::OpenOverview, this, [this](TModuleID module) { ExecuteCommand(OpenFrameText(module, mcOverView)); });
    LinesEditorOf::AddLine(made.release());
}

void DrugsEditor::Notify(int message, TModuleID sender, int value)
{
    EditFrameBase::Notify(message, sender, value);
    const bool isRow = message == amDataRowUpdated || message == amDataRowNew || message == amDataRowDeleted;
    const bool isCaution = isRow && (sender == miWarning || sender == miAttention);
    if (!isCaution && message != amDataRowsChanged)         // the patient may have got another registration with its warnings and drugs
        return;
    cautions.Forget();
    for (DrugLine *const line : lines_)
        line->ShowCautions(cautions);
    ShowSummary();                      // they are our own: the drug service may be slow, or down
    if (!isCaution)
        LinesChanged();
}

// What is asked about a drug of the medication list before it is stored or given out follows from where its line comes from, how its entry was when it was
// opened, how the drug is taken now, what stands in the fields, and whether that leaves or stays here.
DrugsEditor::Question DrugsEditor::QuestionAbout(const DrugLine &line, bool leaves) const
{
    const PrescEntry &opened = line.Listed;
    const auto isTaken = [&](const PrescEntry &drug) { return line.Taken && line.Taken->IsTakenLike(drug); };
    switch (line.Origin) {
    case loEntry:                       // one that was stopped when it was opened is changed on purpose
        if (leaves)
            return isTaken(opened) ? noQuestion : prescribesFormer;
        if (!opened.IsStopped() && line.Taken.value_or(PrescEntry()).id != opened.id)
            return hasMovedOn;
        return IsTyped(line) && !opened.doseChangedDate.IsEmpty() ? correctsFormer : noQuestion;
    case loCopiedCurrent:               // would give out the former dosage, or what has ended
        if (Module().IsForm(stored_))
            return isTaken(opened) && line.Taken->endDate == opened.endDate ? noQuestion : hasMovedOn;
        return isTaken(opened) || isTaken(Told(line)) ? noQuestion : prescribesFormer;          // he sees it as a new one, and can mean it so
    case loFormLine:                    // what is typed here the list takes over, which may say otherwise now. What is sent as it was the server refuses
        if (!opened.id || isTaken(opened) || isTaken(Told(line)) || !(IsTyped(line) || (leaves && !outputs_->Sends())))
            return noQuestion;
        if (stored_.Text("DeliveryType") != "T")
            return prescribesFormer;
        // Nobody reads out to the pharmacy what the list does not have. A drug that was discontinued must not keep him from correcting the others.
        return line.Taken ? (IsTyped(line) ? prescribesFormer : hasMovedOn) : IsTyped(line) ? hasMovedOn : noQuestion;
    default:
        return noQuestion;              // new to the list
    }
}

bool DrugsEditor::MayGoOnWith(const QList<DrugLine *> &lines, bool leaves)
{
    const bool isListed = std::ranges::any_of(lines, [](const DrugLine *line) { return bool(line->Listed.id); });
    const PrescEntries list = isListed ? Module().ReadList() : PrescEntries();
    QList<std::pair<const DrugLine *, QString>> former;         // and what is known of its present dosage
    for (DrugLine *const line : lines) {
        const std::optional<PrescEntry> &taken = line->Taken = Module().TakenOf(list, line->Listed);
        const Question question = QuestionAbout(*line, leaves);
        const std::optional<PrescEntry> now = Module().LastOf(list, line->Listed.id);
        const bool wouldBeSecond = question == prescribesFormer && line->Origin != loFormLine && now && now->GoesOnHidden();
        if (question == hasMovedOn || wouldBeSecond) {
            FocusLine(int(lines_.indexOf(line)));       // it is the one to be deleted here
            return TellMovedOn(line->Listed, now ? now : taken), false;         // he may take a former dosage again
        }
        if (question == correctsFormer)
            return IsOnPurpose({tr("This dosage of %1 has been replaced by another one, which stays as it is.").arg(line->DisplayName()),
                                tr("Do you want to correct the former one?")});
        if (question == prescribesFormer)
            former.emplaceBack(line, now && now->GoesOnHidden() ? Module().HasMovedOn(line->Listed.DisplayName(), *now) : QString());
    }
    return (!leaves || MayLeaveTwice(lines)) && std::ranges::all_of(former, [&](const auto &asked) {
        const auto &[line, why] = asked;
        return Agrees(*line, [&] {
            return MayPrescribeFormer(line->DisplayName(), line->Origin == loFormLine && IsTyped(*line) ? line->Taken : std::nullopt, Told(*line), why);
        });
    });
}

// When another prescription has gone out with its drug, where this one gives it once more.
DateTime DrugsEditor::GivenBeside(const DrugLine &line) const
{
    // Who telephones sees on his list what a newer one has.
    const bool isAsked = line.Origin == loCopiedCurrent || (line.Origin == loFormLine && stored_.Text("DeliveryType") != "T");
    if (!isAsked || !line.Taken || !line.Taken->IsTakenLike(Told(line)))
        return {};
    // Nothing tells that a drug without a form was printed, but whoever renews it writes a new entry.
    if (!Module().IsForm(stored_) && line.Taken->id != line.Listed.id && line.Taken->IsTakenLike(line.Listed))
        return Now();
    const SentDrug sent = GetSentDrug(line.Taken->id, dataRowID);
    return GivesMore(line, sent.versionThere) ? sent.givenBeside : DateTime();
}

bool DrugsEditor::MayLeaveTwice(const QList<DrugLine *> &lines)
{
    QStringList drugs;
    QList<std::pair<DrugLine *, DateTime>> since;
    for (DrugLine *const line : lines)
        if (const DateTime given = GivenBeside(*line); given > line->KnowsUntil) {
            drugs << line->DisplayName();
            since.emplaceBack(line, given);
        }
    if (!drugs.isEmpty() && !MedicationModule::MayLeaveTwice(drugs.join(", ")))
        return false;
    for (const auto &[line, given] : since) {
        line->KnowsUntil = given;
        if (!Module().IsForm(stored_))
            line->Listed = *line->Taken;
    }
    return true;
}

// A question is about the drug that is seen, and so is "Delete" after a No. But who agrees goes on with his own one: he would type its dosage for the other.
bool DrugsEditor::Agrees(const DrugLine &line, const std::function<bool()> &ask)
{
    const int inFront = TreeListDrugArt->GetSelectedRow();
    FocusLine(int(lines_.indexOf(&line)));
    const bool agrees = ask();
    if (agrees)
        FocusLine(inFront);
    return agrees;
}

void DrugsEditor::TellMovedOn(const PrescEntry &opened, const std::optional<PrescEntry> &now)
{
    MessageDlgDefault(!now ? tr("%1 is no longer on the medication list. Delete it here, or choose the drug anew.").arg(opened.DisplayName())
                      : !IsNew() && Module().IsForm(stored_) && !now->IsDiscontinued() && !now->GoesOnHidden()            // here nobody can choose it
                          ? tr("%1 has another form, strength or dosage now. Type that here, or use \"New form/Copy\" on the medication list.").arg(opened.DisplayName())
                          : Module().HasMovedOn(opened.DisplayName(), *now),
                      mtWarning, mbOK);
    PostDataRowUpdated(opened.id);
}

// Saving

bool DrugsEditor::Save()
{
    if (!ValidateLines() || !MayTakePlace() || !std::ranges::all_of(lines_, [this](const DrugLine *line) { return MayReplaceDosage(*line); }))
        return false;
    OfModule::Save();                   // may ask for day and prescriber, which paper and pharmacy have to learn as well
    const bool isAsked = outputs_->Sends();
    if (!AskForOutput())
        return false;
    const auto isStoredSo = [this](const DrugLine *line) { return Told(*line).dosage.simplified() == line->Listed.dosage.simplified(); };
    if (outputs_->Sends() && !std::ranges::all_of(lines_, isStoredSo))
        DataChanged();                  // older records leave out a "when necessary" that is shown here: it has to leave, too
    const bool isStored = IsAsStored(), isPaperAlone = outputs_->Prints() && !(outputs_->cbSend->isEnabled() && outputs_->cbSend->isChecked());
    DrugNews told;
    for (const PrescFormLine &drug : TakenOff())
        told.WillPrescribe(drug.entry, drug.DisplayName(), dataRowID, std::ranges::any_of(lines_, [&](const DrugLine *line) { return line->Listed.id == drug.entry; }));
    for (const DrugLine *const line : IsNew() || outputs_->Sends() ? lines_ : QList<DrugLine *>())
        if (line->Taken && !line->IsBeside)
            told.WillPrescribe(line->Listed.id, line->Listed.DisplayName(), dataRowID, !Told(*line).IsTakenLike(*line->Taken));
    const PrescEntry opened = lines_[0]->Listed;        // an entry stands alone
    const bool isCorrected = lines_[0]->Origin == loEntry && !isStored && !outputs_->Sends() && !outputs_->OutBox().IsToLeave(), isTyped = IsTyped(*lines_[0]);
    if (!isStored) {
        StoreAfterPrinting(IsPrinted(), [this] { Store(); });
        DataSaved();
    }
    const Sent stored = outputs_->Sends() ? GetSent(dataRowID) : Sent();         // only what is stored tells it of the drugs and dosages that leave
    if (!Module().MayLeaveTwice(stored))
        outputs_->Propose(outputs_->cbSend, false);
    outputs_->again = stored.sentSince;
    const bool hasGoneOut = isStored ? GiveOutAsStored([this] { return Module().GetRow(dataRowID); }) : GiveOutStored();
    for (const DrugLine *const line : isPaperAlone && !outputs_->Prints() ? lines_ : QList<DrugLine *>())
        if (GetSent(line->Listed.id).IsToLeave())               // the patient has it on paper now
            outputs_->Queue(line->Listed.id, false);
    if (isCorrected && isTyped)
        told.AddChanged(opened.id, opened.DisplayName());
    else if (isCorrected && !isAsked)
        told.AddUnsent(outputs_->OutBox());
    told.AddPrescribed(dataRowID);
    told.Show();
    return hasGoneOut;
}

// With both on the medication list the patient would take the drug twice. A user who renews it twice and not alike has to say that he does.
bool DrugsEditor::MayTakePlace()
{
    QStringList former;
    const auto isOther = [this](const DrugLine &line) {         // or the former one put right
        return Module().IsForm(stored_) ? !TextsStartAlike(Told(line).name, line.Listed.name) : !Told(line).IsTakenLike(*line.Taken);
    };
    for (DrugLine *const line : lines_) {
        const std::optional<PrescEntry> &entry = line->Taken;
        line->IsBeside = line->Origin == loCopiedCurrent && entry && entry->IsCurrent() && isOther(*line);
        if (line->IsBeside)
            former << entry->DisplayName() + ", " + DosageInOneLine(entry->dosage);
    }
    former.removeDuplicates();
    const QString ending = tr("On the medication list stands already:") + "\r\n" + former.join("\r\n") + "\r\n" + tr("Does the new prescription take its place?");
    const TModalResult answer = former.isEmpty() ? mrYes : MessageDlgDefault(ending, mtConfirmation, mbYes | mbNo | mbCancel);
    if (answer != mrYes && answer != mrNo)
        return false;

    QList<DataRowID> taken;         // one may have been renewed in its former dosage, too
    for (DrugLine *const line : lines_) {
        line->IsBeside &= answer == mrNo;
        taken << (line->Origin == loCopiedCurrent && !line->IsBeside ? line->Taken.value_or(line->Listed).id : DataRowID());
        const DrugLine &first = *lines_[taken.indexOf(taken.last())];
        if (!taken.last() || AreAlike(*line, first))
            continue;
        QStringList question{tr("The same drug stands here twice:")};
        for (const PrescEntry &drug : {Told(first), Told(*line)})
            question << drug.DisplayName() + ", " + DosageInOneLine(drug.dosage);
        question << tr("Does the patient take both?");
        if (!Agrees(*line, [&] { return IsOnPurpose(question); }))
            return false;
        line->IsBeside = true;
    }
    return true;
}

// The new dosage of a renewal takes the place of the former one on the medication list.
bool DrugsEditor::MayReplaceDosage(const DrugLine &line)
{
    const ListChange change = line.Origin == loCopiedCurrent ? ChangeOfList(line) : ListChange();
    const QDate start = change.row.IsOpen() && change.entry ? change.row.Date("StartDate").ToQDate() : QDate();
    return !start.isValid() || start <= Today().ToQDate() || Agrees(line, [&] { return MayStartLater(start, line.Listed.startDate); });
}

// All is made before: a drug service may be asked for it, and nobody else can save while the transaction stands.
void DrugsEditor::Store()
{
    const WaitCursor wait;
    QList<ListChange> changes;
    for (const DrugLine *const line : lines_)
        changes << ChangeOfList(*line);
    RecordRows form = MakeForm();
    QList<DataRowID> entries;
    Together together;
    for (const ListChange &change : changes) {
        const auto first = std::ranges::find(changes, change.entry, &ListChange::entry) - changes.begin();
        entries << (change.entry && first < entries.size() ? entries[first] : StoreChange(change));        // the same drug can stand here twice
    }
    const DataRowID stored = StoreForm(form, entries);
    for (const DataRowID record : outputs_->Sends() || (IsNew() && !stored && IsPrinted()) ? RecordsToSend(stored, entries) : QList<DataRowID>())
        outputs_->Queue(record, outputs_->Sends());
    GoOnWith(stored, entries);
    together.Commit();
}

DataRowID DrugsEditor::StoreChange(const ListChange &change)
{
    if (!change.row.IsOpen())
        return change.entry;
    if (change.entry)
        Together::Then([this, former = change.entry] { PostDataRowUpdated(former); });      // lists and casebook have to show the former entry as changed
    return change.entry && !change.row.Int("DataRowID") ? Module().SaveDoseChange(change.row, change.entry, change.version) : Module().SaveRows(change.row);
}

Recordset DrugsEditor::Written(const DrugLine &line) const
{
    Recordset entry = blank_.Clone();
    entry.Append();
    line.WriteMedicationEntry(entry);
    return entry;
}

#include "moc_drugseditor.cpp"
