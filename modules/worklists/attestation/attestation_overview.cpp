#include "modules/worklists/attestation/attestation_overview.h"
#include "controls/layout.h"
#include "controls/lists/rowmodel.h"
#include "controls/secondclick.h"
#include "core/facade/attestation.h"
#include "core/facade/errors.h"
#include "core/session/ask.h"
#include "frames/rowstext.h"
#include "modules/record/previews.h"
#include "modules/worklists/common.h"

namespace {
// The next row beside it, else the one before; of an only child, that of its heading.
TZVTreeListRow *Neighbour(const TZVTreeList &list, TZVTreeListRow *row)
{
    for (; row; row = row->GetParent()) {
        TZVTreeListRow *before = nullptr;
        bool isPast = false;
        for (TZVTreeListRow *other = row->GetParent() ? row->GetParent()->GetNext() : list.GetRow(0); other && other->GetLevel() >= row->GetLevel();
             other = other->GetNext()) {
            if (other->GetParent() != row->GetParent())
                continue;
            if (isPast)
                return other;
            (other == row ? void(isPast = true) : void(before = other));
        }
        if (before)
            return before;
    }
    return nullptr;
}

// Documents are also signed in their tracking list. The numbers of tasks, mails and the like are not those of records.
bool SpeaksOfRecords(TModuleID sender)
{
    return IsCaseBookModule(sender) || sender == miDocWatch;
}
}

TfrmAttestationOverView::TfrmAttestationOverView(QWidget *parent)
    : WaitingRecordsFrame(parent, tr("Attestations"),
                          {.personCaption = tr("Created by"), .person = &WaitingRecord::createdBy, .runsDefaultMacro = true, .previewsPatients = true}),
      cmbSignFor(MakeFilterBox("cmbSignFor", {tr("Sign my own"), tr("Contrasign for"), tr("Sign for others")})),
      cmbSignForName(MakeFilterBox("cmbSignForName")),
      cmbCreatedBy(MakeFilterBox("cmbCreatedBy", {tr("All"), tr("Me"), tr("Other")})), cmbInfoType(MakeFilterBox("cmbInfoType"))
{
    using namespace ui;
    helpContext = 102001;
    SetMessageFlags(hfOthersNew | hfOthersSigned | hfOthersUpdated | hfOthersDeleted | hfAnyParty);
    AddTool(ttSign, [this] { btnSignClick(); });
    AddTool("btnSignAll", tr("Sign &all"), "signlist", [this] { btnSignAllClick(); });
    AddOpenTool();
    ShowSlidePanel(column(group(tr("Sign"), cmbSignFor, above(tr("Sign for:"), cmbSignForName)),
                          group(tr("Selection"), above(tr("Created by:"), cmbCreatedBy), above(tr("Casebook type:"), cmbJournalSelect),
                                above(tr("Patient:"), cmbPatientSelect), above(tr("Module/Type of info"), cmbInfoType)),
                          SortOrder(), stretch()));
    TreeList->SubTreeList->WhyEmpty = [this] {
        return cmbSignFor->currentIndex() ? QString()
                                          : tr("Your own records stand here. Those that you may sign for others are chosen at the right, in \"Sign\".");
    };
    EnableWithCaption(cmbSignForName, false);
    on(cmbSignFor, &QComboBox::currentIndexChanged, this, [this](int index) {
        EnableWithCaption(cmbSignForName, index > 0);
        cmbCreatedBy->setEnabled(index == 0);
        TreeList->Clear();              // they are not to be signed in this way, also when the others cannot be read
        Refresh();
    });
    on(cmbCreatedBy, &QComboBox::currentIndexChanged, this, [this](int index) {
        setWindowTitle(tr("Attestations") + (index == byAnybody ? QString() : '-' + (index == byMe ? tr("Records created by me") : tr("Records created by others"))));
        Reload();
    });
    for (QComboBox *const box : {cmbSignForName, cmbInfoType})
        on(box, &QComboBox::currentIndexChanged, this, [this] { Reload(); });
}

void TfrmAttestationOverView::Refresh()
{
    {
        const Busy busy(this);
        for (QComboBox *const box : {cmbJournalSelect, cmbPatientSelect, cmbSignForName, cmbInfoType})
            box->setCurrentIndex(0);
    }
    Reload();
}

void TfrmAttestationOverView::Fill()
{
    const int signFor = cmbSignFor->currentIndex();
    auto records = FromRows<WaitingRecord>(Ask(signFor == 0   ? &IAttestation::GetOwnRecordsToSign
                                               : signFor == 1 ? &IAttestation::GetRecordsToCountersign
                                                              : &IAttestation::GetRecordsToSignForOthers));
    QMap<int, QString> modules;
    for (const WaitingRecord &record : records)
        if (!modules.contains(record.module))
            modules[record.module] = ModuleText(*GetParty(), record.module);
    FillFilter(cmbInfoType, tr("All"), modules);
    waiting_ = records;
    CountCaseBooks(waiting_);
    FilterByPersons(records, cmbSignForName, cmbCreatedBy);
    if (const int module = ChosenNumber(cmbInfoType))
        std::erase_if(records, [module](const WaitingRecord &record) { return record.module != module; });
    Show(std::move(records));
}

// A record that was changed from here is listed anew: its former version cannot be signed any more.
void TfrmAttestationOverView::Notify(int message, TModuleID sender, int value)
{
    TZVSlideFrame::Notify(message, sender, value);
    // A list that stood still while its user wrote, or over night, would tell him that nothing more waits.
    if (message == amDataRowsChanged || (message == amDataRowNew && SpeaksOfRecords(sender)))
        return Reload();
    if (!SpeaksOfRecords(sender))
        return;
    const bool isGone = message == amDataRowSigned || message == amDataRowDeleted;
    TZVTreeListRow *const row = isGone || message == amDataRowUpdated ? FindRow(DataRowID(value)) : nullptr;
    if (!row || !IsIdle())
        return;
    if (!isGone)
        return Reload();
    Remove(row, false);         // who signs in the casebook has not read the next one
    UpdateButtons();
    UpdatePreView();
}

void TfrmAttestationOverView::UpdateButtons()
{
    WaitingRecordsFrame::UpdateButtons();
    const TZVTreeListRow *const row = TreeList->GetFocusedRow();
    Tool("btnSignAll")->setEnabled(FirstOf(row) && !RecordOf(row));
}

void TfrmAttestationOverView::btnSignClick()
{
    const std::vector<TZVTreeListRow *> ticked = TreeList->GetCheckedRows();
    Sign(ticked.empty() ? std::vector{TreeList->GetFocusedRow()} : ticked);
}

void TfrmAttestationOverView::btnSignAllClick()
{
    const TZVTreeListRow *const heading = TreeList->GetFocusedRow();
    std::vector<TZVTreeListRow *> rows;
    for (int i = 0; heading && i < heading->GetChildCount(); ++i)
        rows.push_back(heading->GetChild(i));
    Sign(rows);
}

// From the bottom up. What a colleague has changed stays and is listed anew: who has read it can sign it then.
void TfrmAttestationOverView::Sign(const std::vector<TZVTreeListRow *> &rows)
{
    bool isRefused = true;
    const auto tell = qScopeGuard([&] {
        SecondClickGuard::CommandDone();
        TreeList->SubTreeList->ResetSelectRow();
        TreeList->setFocus();
        PostPrivateUpdate(-1);
        guarded(this, [&] {
            if (isRefused)
                return Reload();
            UpdateButtons();
            UpdatePreView();
        });
    });
    const WaitCursor wait;
    const Busy busy(this);
    const UpdateLock lock(TreeList);
    std::set<const TZVTreeListRow *> changed;           // with their headings
    for (auto row = rows.rbegin(); row != rows.rend(); ++row)
        if (const WaitingRecord *const record = RecordOf(*row); record && (*row)->GetEnabled()) {
            try {
                Ask(&IAttestation::Sign, record->id, record->version);
            } catch (const FacadeError &refusal) {
                if (refusal.Number() != erSignNotLastVersion)
                    throw;
                changed.insert({*row, (*row)->GetParent()});
                continue;
            }
            PostSigned(*this, record->module, *record);
            Remove(*row, true);
        }
    if (!changed.empty())
        throw Error(tr("Somebody else has changed this since it was shown to you, so it was not signed. Read it first.") + "\r\n\r\n"
                    + TextOfRows(*TreeList, [&](const TZVTreeListRow &one) { return changed.contains(&one); }));
    isRefused = false;
}

// With the headings that have nothing else below them. The keyboard may go on from the neighbour.
void TfrmAttestationOverView::Remove(TZVTreeListRow *row, bool goesOn)
{
    std::erase_if(waiting_, [signedOne = RecordOf(row)->id](const WaitingRecord &record) { return record.id == signedOne; });
    CountCaseBooks(waiting_);
    while (row->GetParent() && row->GetParent()->GetChildCount() == 1)
        row = row->GetParent();
    bool hasFocus = false;
    for (const TZVTreeListRow *focused = TreeList->GetFocusedRow(); focused; focused = focused->GetParent())
        hasFocus |= focused == row;
    TZVTreeListRow *next = goesOn && hasFocus ? Neighbour(*TreeList, row) : nullptr;
    TreeList->DeleteRow(row->GetIndex());
    if (!next)
        return;
    TreeList->FullExpand(next);
    if (next->GetChildCount() && next->GetChild(0)->GetChildCount())
        next = next->GetChild(0);
    TreeList->SetSelectedRow(next->GetIndex());
}

#include "moc_attestation_overview.cpp"
