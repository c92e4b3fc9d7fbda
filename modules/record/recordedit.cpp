#include "modules/record/recordedit.h"
#include "controls/fields/searchfield.h"
#include "controls/lists/onpicked.h"
#include "controls/pickpage.h"
#include "controls/secondclick.h"
#include "frames/rowcommand.h"
#include "modules/record/privacy.h"

RecordEditBase::RecordEditBase(QWidget *parent, const QString &newCaption, const QString &editCaption)
    : EditFrameBase(parent, newCaption), frmNotatInfo1(new TfrmNotatInfo), newCaption_(newCaption), editCaption_(editCaption)
{
    frmNotatInfo1->setObjectName("frmNotatInfo1");
    frmNotatInfo1->SetEditMode(true);
    frmNotatInfo1->SetOnChange([this] { DataChanged(); });
    frmNotatInfo1->SetOnVersionChange([this] { LoadRecord(frmNotatInfo1->GetVersion()); });
}

void RecordEditBase::SetForm(QWidget *page, const QList<QAction *> &tools)
{
    SetPage(page);
    AddTool(ttSign, [this] { Sign(); });
    for (QAction *const tool : tools)
        ui::AddTool(ToolBar(), tool);
    layout()->addWidget(frmNotatInfo1);
}

void RecordEditBase::InitFrame()
{
    EditFrameBase::InitFrame();
    frmNotatInfo1->SetParty(GetParty());
    {
        const Busy busy(this);
        FillChoices();
    }
    if (viewState == vsEdit)
        LoadRecord(-1);
    else if (IsNew()) {
        StartNew();
        TakeRepeated();
    }
    if (!HasFocusedField())
        FocusFirstField(source_ && !IsNew() ? details_ : source_ && source_->GetRowCount() ? source_ : nullptr);
}

void RecordEditBase::StartNew()
{
    EndPrivate(*this);
    rows = Module().NewRow();
    if (picksRecords)
        DeleteAllRecords(rows);
    Prepare(rows);
    setWindowTitle(newCaption_);
    frmNotatInfo1->hide();
    ShowAll();
}

void RecordEditBase::LoadRecord(int version)
{
    const RecordRows record = Module().GetRow(dataRowID, version);
    if (record.IsEmpty())
        return CloseFrame();
    Module().CheckPatient(record);
    rows = record;
    setWindowTitle(editCaption_);
    frmNotatInfo1->LoadFromRecordset(rows);
    Prepare(rows);
    ShowAll();
}

void RecordEditBase::ShowAll()
{
    const int shown = rows.RecNo();
    {
        const Busy busy(this);
        ApplySizes();
        if (newRecords_)
            newRecords_->setVisible(IsNew());
        if (list_) {
            const UpdateLock lock(list_);
            list_->Clear();
            for (rows.First(); !rows.Eof(); rows.Next())
                ShowInList(*list_->AddRow(0, true));
        }
    }
    ShowRecordNo(shown);
}

void RecordEditBase::UpdateButtons()
{
    UpdateNoteButtons(*frmNotatInfo1);
    if (!source_)
        return;
    source_->setEnabled(IsNew());
    add_->setEnabled(IsNew() && source_->GetFocusedRow());
    remove_->setEnabled(IsNew() && !rows.IsEmpty());
    details_->setEnabled(!rows.IsEmpty());
}

void RecordEditBase::RecordChanged()
{
    if (TZVTreeListRow *const row = ListRow())
        ShowInList(*row);
    DataChanged();
}

// Several new records

TZVTreeList *RecordEditBase::MakeList(const char *name)
{
    list_ = new TZVTreeList;
    list_->setObjectName(name);
    list_->SubTreeList->SetSortByHeader(false);         // rows keep the order of the recordset
    list_->SubTreeList->setFrameShape(QFrame::StyledPanel);
    TypedField::KeepRow(list_->SubTreeList, this);
    on(list_->SubTreeList, &TZVCustomcxTreeList::FocusedNodeChanged, this, [this](TZVTreeListRow *row) {
        if (!row || !IsIdle())
            return;
        int number = 0;
        for (int i = 0; i <= row->GetIndex(); ++i)
            number += !list_->GetRow(i)->GetParent();       // rows below a record are parts of it
        rows.MoveTo(number);
        ShowCurrent();
    });
    return list_;
}

TZVTreeListRow *RecordEditBase::ListRow() const
{
    TZVTreeListRow *row = list_ ? list_->GetRow(0) : nullptr;
    for (int number = rows.RecNo(); row && (row->GetParent() || --number); row = row->GetNext());
    return row;
}

QWidget *RecordEditBase::MakeNewRecords(TZVTreeList *list, const char *btnNew, const char *btnDelete)
{
    using namespace ui;
    newRecords_ = new QWidget;
    auto *const add = button(btnNew, tr("&New")), *const remove = button(btnDelete, tr("D&elete"));
    list->setFixedHeight(6 * 24);
    QLayout *const layout = column(list_, row(add, remove));
    layout->setContentsMargins(0, 0, 0, 0);
    newRecords_->setLayout(layout);
    newRecords_->setFocusProxy(list_);
    newRecords_->setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Fixed);
    on(add, &QPushButton::clicked, this, [this] {
        if (IsBlank())
            return;
        AddRecord();
        FocusFirstField();
    });
    on(remove, &QPushButton::clicked, this, [this] {
        RemoveRecord();
        ShowRecordNo(1);
    });
    return newRecords_;
}

QScrollArea *RecordEditBase::Halves(QWidget *left, QWidget *right)
{
    left->layout()->setContentsMargins(0, 0, 8, 0);
    right->layout()->setContentsMargins(0, 0, 0, 0);
    for (QWidget *const half : {left, right})
        half->setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Expanding);
    return ui::ForPicking(ui::page(ui::row(left, right)));
}

TZVTreeList *RecordEditBase::SourceList(const char *name)
{
    source_ = new TZVTreeList;
    source_->setObjectName(name);
    source_->AddColumn(tr("Name"), 100).SetAutoWidth(true);
    source_->SubTreeList->SetIncSearch(0);
    return source_;
}

void RecordEditBase::MakePickForm(QLayout *offered, const ui::Item &picked, QPushButton *remove, QLayout *details,
                                  std::function<void(const TZVTreeListRow &)> pick)
{
    using namespace ui;
    picksRecords = true;
    add_ = button("btnAdd", tr("&Add"));
    remove_ = remove;
    details_ = new QWidget;
    details_->setLayout(details);
    details->setContentsMargins(0, 0, 0, 0);
    auto *const left = new QWidget, *const right = new QWidget;
    left->setLayout(column(offered, row(add_)));
    offered->setContentsMargins(0, 0, 0, 0);
    right->setLayout(column(picked, row(remove), details_));
    SetForm(Halves(left, right));
    list_->setMinimumHeight(5 * 20);
    for (const TZVTreeList *const list : {source_, list_})
        list->SubTreeList->setHeaderHidden(true);
    OnPicked(source_, this, [this] { add_->click(); });
    on(list_->SubTreeList, &TZVCustomcxTreeList::KeyDown, this, [remove](QKeyEvent *key) {
        if (key->key() != Qt::Key_Delete)
            return;
        key->accept();
        remove->click();
    });
    on(source_->SubTreeList, &TZVCustomcxTreeList::FocusedNodeChanged, this, [this] { UpdateButtons(); });
    on(add_, &QPushButton::clicked, this, [this, pick = std::move(pick)] {
        if (const TZVTreeListRow *const row = source_->GetFocusedRow(); row && TypedField::Check(details_)) {     // a double click comes here too
            pick(*row);
            SecondClickGuard::RowAdded();
        }
    });
    on(remove, &QPushButton::clicked, this, [this] {
        RemoveRecord();
        if (rows.IsEmpty())
            source_->setFocus();
        else
            ShowRecordNo(rows.RecordCount());
    });
}

void RecordEditBase::AddRecord()
{
    rows.Append();
    Module().WriteHead(rows);
    rows.Post();
    ShowAll();
}

void RecordEditBase::RemoveRecord()
{
    if (rows.IsEmpty() || !IsNew())
        return;
    rows.Delete();
    SecondClickGuard::CommandDone();
    if (!rows.IsEmpty()) {
        ShowAll();
        return DataChanged();
    }
    StartNew();
    DataSaved();
}

void RecordEditBase::ShowRecordNo(int number)
{
    rows.MoveTo(number);
    if (const TZVTreeListRow *const row = ListRow()) {
        const Busy busy(this);
        list_->SetSelectedRow(row->GetIndex());
    }
    ShowCurrent();
}

void RecordEditBase::ShowCurrent()
{
    {
        const Busy busy(this);
        ShowRecord();
    }
    UpdateButtons();
}

bool RecordEditBase::MatchesCommand(const TZVModuleParamCommand &command)
{
    if (command.GetViewState() != vsNew || Module().RepeatList.isEmpty())
        return EditFrameBase::MatchesCommand(command);
    // Copies are added to an open editor for new records, unless it takes a single record and something is written there.
    if (!IsNew() || (!list_ && !IsBlank()))
        return false;
    TakeRepeated();
    return true;
}

void RecordEditBase::TakeRepeated()
{
    const QList<DataRowID> repeated = std::exchange(Module().RepeatList, {});
    if (repeated.isEmpty())
        return;
    RecordRows before(rows.Clone());
    for (const Recordset &below : std::as_const(rows.children))
        before.children << below.Clone();
    const bool wasChanged = HasUnsavedChanges();
    try {
        bool isPrivate = false;
        for (const DataRowID id : repeated) {
            const RecordRows source = Module().GetRow(id);
            Module().CheckPatient(source);
            if (source.IsEmpty())
                continue;
            AddCopy(source);
            isPrivate |= source.Bool("Private");
        }
        OfferPrivate(*this, isPrivate);
    } catch (...) {                     // they are still ticked: the next try would bring those twice that had come
        rows = before;
        if (!wasChanged)
            DataSaved();
        ShowAll();
        throw;
    }
}

void RecordEditBase::AddCopy(const RecordRows &source)
{
    if (rows.IsEmpty() || !IsBlank()) {
        if (!list_)
            return;
        AddRecord();
    }
    Module().CopyRecord(rows, source);
    ShowAll();
    DataChanged();
}

// Saving

void RecordEditBase::WriteHeads()
{
    const int shown = rows.RecNo();
    for (rows.First(); !rows.Eof(); rows.Next()) {
        rows.Clear("SignedBy");                         // also when a Sign that failed has left it
        WriteHead(*this, *frmNotatInfo1, IsSigning(), rows);
        rows.Post();
    }
    rows.MoveTo(shown);
}

bool RecordEditBase::Save()
{
    EditFrameBase::Save();
    if (!SearchField::MayBeLeft(this))
        return false;
    if (IsAsStored())
        return GiveOutAsStored([this] { return Module().GetRow(dataRowID); });
    if (!rows.IsEmpty())
        StoreInputs();
    int shown = rows.RecNo();
    if (IsNew() && list_) {                             // a new record that was begun and left blank is none
        for (int number = rows.RecordCount(); number > 0; --number) {
            rows.MoveTo(number);
            if (!IsBlank())
                continue;
            rows.Delete();
            shown -= number < shown;
        }
        ShowAll();
    }
    for (int number = 1; number <= rows.RecordCount(); ++number) {
        ShowRecordNo(number);
        if (!MayBeSaved())
            return false;
    }
    if (shown = std::min(shown, rows.RecordCount()); shown != rows.RecNo())
        ShowRecordNo(shown);
    WriteHeads();
    const bool isNew = IsNew();
    const int count = rows.RecordCount();
    const DataRowID cancelRow = !isNew && rows.HasField(u"CancelDataRowID") ? rows.Get<DataRowID>("CancelDataRowID") : DataRowID();
    const DataRowID id = count ? StoreToSend([this] { return StoreRows(); }) : DataRowID();
    DataSaved();
    if (isNew && count) {
        Announce(id);
    } else if (!isNew) {
        PostDataRowUpdated(dataRowID);
        if (cancelRow)
            PostDataRowUpdated(cancelRow);
    }
    const DataRowID stored = isNew ? id : dataRowID;
    GoOnWith(isNew && count != 1 ? DataRowID() : stored);
    if (count)
        Stored(stored);
    return GiveOut();
}

// After saving: shows the stored record, or a new one when several were saved.
void RecordEditBase::GoOnWith(DataRowID id)
{
    bool isShown = false;
    guarded(this, [&] {
        if (id) {
            GoOnAsEditor(*this, id);
            LoadRecord(-1);
        } else {
            StartNew();
        }
        isShown = true;
    });
    if (!isShown)
        CloseFrame();
}

void RecordEditBase::Sign()
{
    SignAndClose([this] { Module().SignRow(dataRowID, frmNotatInfo1->GetVersion()); });
}

#include "moc_recordedit.cpp"
