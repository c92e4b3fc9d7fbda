#include "modules/prescriptions/formeditor.h"
#include "controls/lists/treelist.h"

using namespace ui;

FormEditor::FormEditor(QWidget *parent, const QString &caption, const QString &pharmacyCaption)
    : WithForm(parent, caption), lblUnknown_(MakeField<QLabel>("lblUnknown"))
{
    newTools = QStringList{"btnSearch", "btnPrescribe", "btnFree"};
    SetPanel(column(group(tr("&Prescribed medicine"),
                          TreeListDrugArt,
                          above(tr("Not compared with:"), lblUnknown_),
                          line(tr("Cost:"), cxCurrencyAmount),
                          above(tr("Information:"), EditInfo),
                          above(pharmacyCaption, lblPharmacy),
                          above(tr("Prescription form output:"), cmbOutput),
                          areas(cbShowPSettings))));
    lblUnknown_->setWordWrap(true);
    lblUnknown_->hide();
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

void FormEditor::Begin()
{
    FillOutputs(true);
    TakeSettings();
    cmbOutputChange();
    TakePatientDefaults();
    if (IsNew())
        stored_ = Module().GetForm({}, -1);
}

void FormEditor::PrivateUpdate(int value)
{
    DrugsEditor::PrivateUpdate(value);
    if (value == puPatientInfo && searchPage)
        TakePatientDefaults();
}

void FormEditor::ShowHead()
{
    if (Module().IsForm(stored_)) {
        cmbOutput->setCurrentIndex(std::max(0, cmbOutput->findData(int(DeliveryTypeToOutputType(stored_.Text("DeliveryType"))))));
        cmbOutput->setEnabled(false);
        SetFieldValue(EditInfo, stored_.Text("PrescribersComment"));
        ShowFormHead(stored_);
    } else {
        for (QWidget *const field : QWidgetList{EditInfo, lblPharmacy, cmbOutput, cbShowPSettings})
            field->hide();
    }
}

void FormEditor::AddStoredLines()
{
    const bool isForm = Module().IsForm(stored_);
    if (isForm)
        for (const Sent::Line &line : ShowSent(sentNoticeKind).lines)
            needed_ << (line.isNeeded ? line.entry : DataRowID());
    if (!LoadLines(stored_, -1, isForm ? loFormLine : loEntry) && closesWithoutDrug)
        CloseFrame();
}

void FormEditor::AddCopy(const RecordRows &record, const TPrescCopyRec &copy)
{
    const PrescLineOrigin origin = Module().IsForm(record) ? loCopiedLine : copy.kind == "A" ? loCopiedCurrent : loCopiedExpired;
    const auto entry = KnownOfRow<PrescEntry>(Module().IsForm(record) ? record.children[0] : record);
    if (record.Bool("Deleted") || (origin == loCopiedCurrent && entry.IsStopped()))
        return TellMovedOn(entry, Module().LastOf(Module().ReadList(), entry.id).value_or(entry));      // the list was not up to date
    const auto done = qScopeGuard([this] { missingDrug_.reset(); });           // the form has no such line
    LoadLines(record, copy.sortOrder, origin);
}

bool FormEditor::LoadLines(const RecordRows &record, int sortOrder, PrescLineOrigin origin)
{
    const PrescEntries list = origin == loEntry || origin == loCopiedCurrent ? PrescEntries() : Module().ReadList();
    QList<StoredLine> all;
    if (!Module().IsForm(record)) {
        const auto entry = KnownOfRow<PrescEntry>(record);
        all << StoredLine{record, entry, entry};
    } else {
        Recordset row = record.children[0];
        for (row.First(); !row.Eof(); row.Next()) {
            const auto line = KnownOfRow<PrescFormLine>(row);
            auto packages = KnownOfRows<PrescPackage>(record.children[1]);
            std::erase_if(packages, [&](const PrescPackage &package) { return package.sortOrder != line.sortOrder; });
            PrescEntry entry{DataRow{.id = line.entry}, TakenDrug{line}};
            if (sortOrder <= 0 || line.sortOrder == sortOrder)
                all << StoredLine{row, line, FindIn(list, line.entry, &PrescEntry::id).value_or(entry), line, packages};
        }
    }
    for (StoredLine &stored : all) {
        const bool isLine = origin == loCopiedLine;
        const std::optional<PrescEntry> taken = isLine || origin == loCopiedExpired ? TakenInstead(list, stored.entry, stored.drug) : std::nullopt;
        const std::optional<PrescEntry> last = isLine && !taken ? Module().TakenOf(list, stored.entry) : taken;  // an end that has passed is no reason to ask
        const bool isSaidNow = last && last->dosage.simplified() == stored.drug.dosage.simplified();       // then the tick alone may have been put right
        stored.whenNecessary = isSaidNow ? last->whenNecessary
                                         : Module().WasTakenWhenNecessary(stored.entry.id, stored.drug.dosage);
        const bool isFormer = last ? !last->IsSameDrug(stored.drug) || !IsSameDose(last->Taken(), {stored.drug.dosage, {}, stored.whenNecessary})
                                   : isLine && stored.line.entry;
        if (const auto now = Module().LastOf(list, stored.entry.id); IsNew() && !taken && now && now->GoesOnHidden()) {
            TellMovedOn(stored.entry, now);             // a new entry would be a second one
            continue;
        }
        const QString told = stored.drug.DisplayName();
        if (isFormer && !MayPrescribeFormer(told, taken, {stored.drug, stored.whenNecessary}))
            continue;
        if (taken) {                    // with a second entry the patient would take it twice
            stored.entry = *taken;
            stored.listed = Module().GetRow(taken->id);
        }
        missingDrug_ = told;
        std::unique_ptr<FormLine> line = MakeStoredLine(stored, taken ? loCopiedCurrent : origin);
        if (!line) {
            SayDrugNotFound(told);
            if (IsNew())                // the patient goes on with the others
                continue;
            return false;
        }
        if (IsNew() && !line->MayBePrescribed())
            continue;
        if (line->IsFreeText() && IsNew())
            TellNotElectronic(told);
        AddLine(std::move(line));
    }
    missingDrug_.reset();
    return true;
}

// The drug may have been prescribed anew since, and goes on in an entry of its own.
std::optional<PrescEntry> FormEditor::TakenInstead(const PrescEntries &list, const PrescEntry &former, const PrescDrug &written) const
{
    std::optional<PrescEntry> taken = Module().TakenOf(list, former);
    if (taken && Module().IsCurrent(*taken))
        return taken;
    taken.reset();
    for (const PrescEntry &entry : list)
        if (!entry.IsStopped() && Module().IsCurrent(entry) && entry.IsSameDrug(written) && (!taken || entry.Says(written.dosage)))
            taken = entry;
    return taken;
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
    made->SetOutputType(Output());
    on(made.get(), &FormLine::ShowInteractions, this, [this] { ShowInteractions(true); });
    on(made.get(), &FormLine::ShowFass, this, &FormEditor::ShowFass);
    DrugsEditor::AddLine(std::move(made));
    OfferOutputs();
}

void FormEditor::AddNewLine(std::unique_ptr<FormLine> line)
{
    // A drug that could not be checked against the others is not added: it would look as if nothing spoke against it.
    line->CheckInteractions();
    cautions.Forget();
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

void FormEditor::UpdateButtons()
{
    DrugsEditor::UpdateButtons();
    if (const FormLine *const line = FocusedLine(); line && !IsNew())
        Tool("btnDelete")->setEnabled(LineCount() > 1 && Output() == outElectronic && !needed_.contains(line->Listed.id));
}

void FormEditor::DeleteLine()
{
    DrugsEditor::DeleteLine();
    OfferOutputs();
}

TZVInteractionList FormEditor::DrugList()
{
    if (!taken_)
        taken_ = ReadTaken();
    TZVInteractionList drugs = *taken_;
    for (const FormLine *const line : Lines())
        drugs.Add(line->Drug().drugID, line->Drug().name, line->Drug().atcCode);
    return drugs;
}

void FormEditor::LinesChanged()
{
    const WaitCursor wait;
    taken_.reset();
    const auto show = qScopeGuard([this] { ShowSummary(); });          // also what was found before the drug service failed
    for (FormLine *const line : Lines())
        line->CheckInteractions();
}

void FormEditor::ShowSummary()
{
    DrugsEditor::ShowSummary();
    QStringList unknown;
    for (const InteractionDrug &drug : taken_.value_or(TZVInteractionList()))
        unknown << (drug.drugID.isEmpty() ? drug.name : QString());
    for (const FormLine *const line : Lines())
        unknown << line->NotCompared();
    unknown.removeAll({});
    unknown.removeDuplicates();
    lblUnknown_->setText(unknown.join('\n'));
    lblUnknown_->setHidden(unknown.isEmpty());
}

QList<FormLine *> FormEditor::LinesOnForm() const
{
    QList<FormLine *> onForm = Lines();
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
        FillOutputs(std::ranges::none_of(Lines(), &FormLine::IsFreeText));
        cmbOutput->setCurrentIndex(output < cmbOutput->count() ? output : outPrinter);      // the telephone would wait for somebody to call
    }
    cmbOutputChange();
}

void FormEditor::TellNotElectronic(const QString &freeTextDrug)
{
    if (Output() == outElectronic)
        MessageDlgDefault(tr("Selected form output can not be used for prescription: %1").arg(freeTextDrug), refusalKind, mbOK);
}

void FormEditor::cmbOutputChange()
{
    for (FormLine *const line : Lines())
        line->SetOutputType(Output());
    SetCanPrint(Output() == outPrinter);
}

#include "moc_formeditor.cpp"
