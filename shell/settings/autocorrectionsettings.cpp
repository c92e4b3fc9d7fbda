#include "shell/settings/autocorrectionsettings.h"
#include "controls/lists/treelist.h"
#include "controls/style.h"
#include "core/base/text.h"
#include "core/facade/frameset.h"
#include "core/session/framedata.h"
#include "shell/settings/registerexport.h"
#include "shell/settings/registerimport.h"

namespace {
void Warn(const QString &text)
{
    MessageDlgHelp(text, mtWarning, mbOK, HelpContext(), mbOK);
}

void WarnOfEmptySubstitute()
{
    Warn(TZVAutoCorrEdit::tr("Empty \"Replace with\" not allowed"));
}

void WarnOfSameKey(const QString &key)
{
    Warn(TZVAutoCorrEdit::tr("You can not have the same shortstring twice. '%s'\r\nPlease correct this before saving").replace("%s", key));
}

QCollator WithoutCase()
{
    QCollator collator;
    collator.setCaseSensitivity(Qt::CaseInsensitive);
    return collator;
}
}

TZVAutoCorrEdit::TZVAutoCorrEdit(QWidget *owner) : TZVStoredPosForm(owner, "ZVAutoCorrEdit")
{
    using namespace ui;
    setWindowTitle(tr("Replace with"));
    helpContext = HelpContext(27);
    Edit1 = new QLineEdit;
    Edit1->setObjectName("Edit1");
    auto *Memo1 = new QPlainTextEdit;
    Memo1->setObjectName("Memo1");
    Memo1->setTabChangesFocus(true);
    setLayout(column(bind_(Edit1, tr("Text:"), &AutoCorrectionEntry::key), bind_(Memo1, tr("Replace with:"), &AutoCorrectionEntry::substitute),
                     ButtonRow({.onOK = [this] { return KeyIsUnique(); }})));
    OKButton()->setEnabled(false);

    bind_.OnChanged(this, &TZVAutoCorrEdit::FieldsChanged);
}

void TZVAutoCorrEdit::SetEntry(const AutoCorrectionEntry &entry)
{
    entry_ = entry;
    bind_.Show(entry_);
    FieldsChanged();
}

AutoCorrectionEntry TZVAutoCorrEdit::GetEntry()
{
    bind_.Read(entry_);
    entry_.substitute.replace("\r\n", "\n").replace('\n', "\r\n");
    return entry_;
}

void TZVAutoCorrEdit::FieldsChanged()
{
    const AutoCorrectionEntry entry = GetEntry();
    OKButton()->setEnabled(!entry.key.isEmpty() && !entry.substitute.isEmpty());
}

bool TZVAutoCorrEdit::KeyIsUnique()
{
    const QString typed = GetEntry().key;
    const QCollator collator = WithoutCase();
    if (std::none_of(listKeys.begin(), listKeys.end(), [&](const QString &key) { return collator.compare(key, typed) == 0; }))
        return true;
    Edit1->setFocus();
    WarnOfSameKey(typed);
    return false;
}

TZVAutoCorrectionSettingsFrame::TZVAutoCorrectionSettingsFrame(QWidget *parent) : TZVSettingsFrame(parent)
{
    using namespace ui;
    setWindowTitle(tr("Auto correction"));
    helpContext = 27;
    grid_ = new TZVTreeList;
    grid_->setObjectName("grdAutoCorr");
    grid_->AddColumn(tr("Text"), 120);
    grid_->AddColumn(tr("Replace with"), 200).SetAutoWidth(true).SetSingleLine(true);
    xDBMemo1 = new QPlainTextEdit;
    xDBMemo1->setObjectName("xDBMemo1");
    xDBMemo1->setReadOnly(true);
    xDBMemo1->setLineWrapMode(QPlainTextEdit::NoWrap);
    QPushButton *btnAddAutoCorr = button("btnAddAutoCorr", tr("&New..."));
    btnEdit = button("btnEdit", tr("Edit..."));
    btnRemoveAutoCorr = button("btnRemoveAutoCorr", tr("&Delete"));
    QPushButton *btnExport = button("btnExport", tr("Export...")), *btnImport = button("btnImport", tr("Import..."));
    setLayout(row(column(grid_, xDBMemo1), column(btnAddAutoCorr, btnEdit, btnRemoveAutoCorr, btnExport, btnImport, stretch())));

    on(grid_->SubTreeList, &TZVCustomcxTreeList::FocusedNodeChanged, this, &TZVAutoCorrectionSettingsFrame::EntrySelected);
    on(btnAddAutoCorr, &QPushButton::clicked, this, [this] { EditEntry(true); });
    on(btnEdit, &QPushButton::clicked, this, [this] { EditEntry(false); });
    on(btnRemoveAutoCorr, &QPushButton::clicked, this, &TZVAutoCorrectionSettingsFrame::Delete);
    on(btnExport, &QPushButton::clicked, this, &TZVAutoCorrectionSettingsFrame::Export);
    on(btnImport, &QPushButton::clicked, this, &TZVAutoCorrectionSettingsFrame::Import);
}

QIcon TZVAutoCorrectionSettingsFrame::GetImage() const
{
    return Icon("spellcheck");
}

void TZVAutoCorrectionSettingsFrame::LoadSettings()
{
    if (!IsLoaded())
        LoadEntries();
    TZVSettingsFrame::LoadSettings();
}

void TZVAutoCorrectionSettingsFrame::LoadEntries()
{
    entries_ = CoFrameSet::CreateRemote(FrameData()->host)->GetAutoCorrection(FrameData()->ticket);
    ShowEntries();
}

// The number of a row in the list is its place in the records, which stays the same until they change and are shown again.
void TZVAutoCorrectionSettingsFrame::ShowEntries(const QString &selected)
{
    {
        const UpdateLock lock(grid_);
        grid_->Clear();
        for (entries_.First(); !entries_.Eof(); entries_.Next()) {
            TZVTreeListRow *row = grid_->AddRow(0, false, entries_.Text("KeySequence"));
            row->GetCell(1)->SetText(entries_.Text("Substitute"));
            row->SetData(entries_.RecNo());
        }
        grid_->SortBy(0);           // the list forgot its order when it was emptied
    }
    grid_->SetSelectedRow(std::max(0, selected.isNull() ? 0 : grid_->FindRow(0, selected)));
    EntrySelected();
}

bool TZVAutoCorrectionSettingsFrame::GoToSelected()
{
    const TZVTreeListRow *row = grid_->GetFocusedRow();
    if (row)
        entries_.MoveTo(row->GetData());
    return row;
}

void TZVAutoCorrectionSettingsFrame::EntrySelected()
{
    const bool any = GoToSelected();
    xDBMemo1->setPlainText(any ? entries_.Text("Substitute") : QString());
    btnEdit->setEnabled(any);
    btnRemoveAutoCorr->setEnabled(any);
}

QStringList TZVAutoCorrectionSettingsFrame::FillKeyList(const QString &exclude) const
{
    QStringList keys;
    Recordset rows = entries_;
    for (rows.First(); !rows.Eof(); rows.Next())
        if (exclude.isNull() || rows.Text("KeySequence") != exclude)
            keys << rows.Text("KeySequence");
    return keys;
}

void TZVAutoCorrectionSettingsFrame::EditEntry(bool isNew)
{
    if (!isNew && !GoToSelected())
        return;
    TZVAutoCorrEdit dialog(this);
    dialog.listKeys = FillKeyList(isNew ? QString() : entries_.Text("KeySequence"));
    if (!isNew)
        dialog.SetEntry({entries_.Text("KeySequence"), entries_.Text("Substitute")});
    if (dialog.ShowModal() != mrOk)
        return;
    const AutoCorrectionEntry entry = dialog.GetEntry();
    if (entry.key.trimmed().isEmpty() || entry.substitute.trimmed().isEmpty())
        return WarnOfEmptySubstitute();
    if (isNew) {
        entries_.Append();
        entries_.Set("UserID", FrameData()->user.userID);
    } else {
        entries_.Edit();
    }
    entries_.Set("KeySequence", entry.key);
    entries_.Set("Substitute", entry.substitute);
    entries_.Post();
    SetModified();
    ShowEntries(entry.key);
}

void TZVAutoCorrectionSettingsFrame::Delete()
{
    const int place = grid_->GetSelectedRow();
    if (GoToSelected())
        entries_.Delete();
    SetModified();
    ShowEntries();
    grid_->SetSelectedRow(std::min(place, grid_->GetRowCount() - 1));       // the next one, as the user reads on from there
}

bool TZVAutoCorrectionSettingsFrame::ValidateSettings()
{
    if (!IsModified())
        return true;
    const QCollator collator = WithoutCase();
    std::vector<std::pair<QString, QString>> entries;
    Recordset rows = entries_;
    for (rows.First(); !rows.Eof(); rows.Next())
        entries.emplace_back(rows.Text("KeySequence"), rows.Text("Substitute"));
    // As the comparison below: otherwise the same two need not be neighbours.
    std::sort(entries.begin(), entries.end(), [&](const auto &a, const auto &b) { return collator.compare(a.first, b.first) > 0; });
    QString previous;
    for (const auto &[key, substitute] : entries) {
        if (substitute.isEmpty())
            return WarnOfEmptySubstitute(), false;
        if (key.isEmpty())
            return Warn(tr("You can not have an empty shortstring.\r\nPlease correct this before saving")), false;
        if (collator.compare(key, previous) == 0)
            return WarnOfSameKey(previous), false;
        previous = key;
    }
    return true;
}

void TZVAutoCorrectionSettingsFrame::SaveSettings()
{
    if (IsModified() && ValidateSettings())
        SaveEntries();
}

void TZVAutoCorrectionSettingsFrame::SaveEntries()
{
    for (entries_.First(); !entries_.Eof(); entries_.Next()) {
        entries_.Edit();
        entries_.Set("UserID", FrameData()->user.userID);
        entries_.Post();
    }
    CoFrameSet::CreateRemote(FrameData()->host)->SaveAutoCorrection(FrameData()->ticket, entries_);
    SetModified(false);
    LoadEntries();              // a second save then knows the new ones by their numbers
    if (FrameData()->autoCorrection)
        FrameData()->autoCorrection->LoadFromDataSet(entries_);
}

void TZVAutoCorrectionSettingsFrame::Export()
{
    bool confirmed;
    const QString name = QInputDialog::getText(this, tr("Export auto corrections"), tr("Register name:"), QLineEdit::Normal,
                                               tr("Auto corrections"), &confirmed);
    if (!confirmed || name.isEmpty())
        return;
    const auto root = NewZRKData();
    const auto element = root.Data().RegAutoCorrection().Add();
    element.SetName(name);
    Recordset rows = entries_;
    for (rows.First(); !rows.Eof(); rows.Next()) {
        const auto item = element.AutoCorrectionItem().Add();
        item.SetKeySequence(rows.Text("KeySequence"));
        item.SetSubstitute(rows.Text("Substitute"));
    }
    SaveRegisterDocument(root, name);
}

void TZVAutoCorrectionSettingsFrame::Import()
{
    TZVRegImport dialog(this);
    dialog.SetResourceFolder(QCoreApplication::applicationDirPath() + '/');
    dialog.SetRegisters({TZVRegisterImport::RegisterKind("RegAutoCorrection")});
    dialog.SetSingleSelection(true);
    dialog.onGetCaption = [](const TXMLNode &element, int) {
        return tr("Auto correction register: ") + element.As<ZRKData::TXMLRegAutoCorrection>().Name();
    };
    dialog.onImport = [this](const TXMLNode &element, int) { ImportRegister(element.As<ZRKData::TXMLRegAutoCorrection>()); };
    dialog.ShowModal();
}

void TZVAutoCorrectionSettingsFrame::ImportRegister(const ZRKData::TXMLRegAutoCorrection &element)
{
    const auto shown = qScopeGuard([this] { ShowEntries(); });      // also after an item that cannot be read: those before it are taken
    for (const auto &item : element.AutoCorrectionItem()) {
        const QString key = item.KeySequence(), substitute = NormalizeLineBreaks(item.Substitute());
        if (entries_.Locate("KeySequence", key, true)) {
            const TModalResult answer = MessageDlgCaption(tr("Duplicate found"), tr("Auto correction: %s already exist. Do you want to replace it ?").replace("%s", key),
                                                          mtConfirmation, mbYes | mbNo | mbCancel, HelpContext(), mbYes);
            if (answer == mrCancel)
                break;
            if (answer != mrYes)
                continue;
            entries_.Edit();
        } else {
            entries_.Append();
        }
        entries_.Set("UserID", FrameData()->user.userID);
        entries_.Set("KeySequence", key);
        entries_.Set("Substitute", substitute);
        entries_.Post();
        SetModified();
    }
}
