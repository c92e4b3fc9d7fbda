#include "controls/fields/searchfield.h"
#include "controls/imagelists.h"
#include "controls/lists/fillanew.h"
#include "controls/lists/onpicked.h"
#include "controls/lists/selectfound.h"
#include "controls/secondclick.h"
#include "core/base/msgdialogs.h"
#include "core/facade/diagnose.h"
#include "framework/customsettings.h"
#include "modules/diagnoses/diagnosis/diagnosis_edit.h"

// The left half of the editor: where diagnoses are looked for.

namespace {
enum { ClosedFolder = 0, OpenFolder = 4, Item = 3 };            // of Diagnose_EditImage16
}

QWidget *TfrmDiagnoseNew::MakeSources()
{
    using namespace ui;
    cbDiagnoseLists = MakeField<QComboBox>("cbDiagnoseLists");
    edtDiaSeek = MakeField<QLineEdit>("edtDiaSeek");
    btnDiaSeek = button("btnDiaSeek", tr("Find"));
    cbxFulltextSearch = MakeField<QCheckBox>("cbxFulltextSearch", tr("Freetext search"));
    cxDiaSeek = new TZVTreeList;
    cxDiaSeek->setObjectName("cxDiaSeek");
    found_ = std::make_unique<RowModel<RegisterEntry>>(cxDiaSeek, QList<Column<RegisterEntry>>{{"Code", tr("Code"), 75, &RegisterEntry::code},
                                                                                               Column<RegisterEntry>("Name", tr("Diagnosis"), 150, &RegisterEntry::name).AutoWidth()},
                                                       &RegisterEntry::itemID);
    cxtlDiaFolders = MakeTree("cxtlDiaFolders");
    cxDiaLincs = MakeTree("cxDiaLincs");
    pgcDiagnose = new QTabWidget;
    pgcDiagnose->setObjectName("pgcDiagnose");
    const auto page = [this](const char *name, const QString &caption, QLayout *contents) {
        auto *const page = new QWidget;
        page->setObjectName(name);
        page->setLayout(contents);
        pgcDiagnose->addTab(page, caption);
    };
    page("ttSeek", tr("&Find"), column(row(edtDiaSeek, btnDiaSeek), cbxFulltextSearch, cxDiaSeek));
    page("ttfolders", tr("&Register"), column(cxtlDiaFolders));
    page("ttLincs", tr("Co&mplementary-diagnoses"), column(cxDiaLincs));
    memDiagnoseFullName = MakeField<QPlainTextEdit>("memDiagnoseFullName");
    memDiagnoseFullName->setReadOnly(true);
    memDiagnoseFullName->setFixedHeight(44);
    btnAdd = button("btnAdd", tr("&Add"));
    btnLink = button("btnLink", tr("Complement"));

    ListTimer.setInterval(500);
    ListTimer.setSingleShot(true);
    on(cbDiagnoseLists, &QComboBox::currentIndexChanged, this, [this] {
        if (IsIdle() && !ListTimer.isActive())          // whoever goes through the lists with the arrow keys does not wait for each
            ListTimer.start();
    });
    on(&ListTimer, &QTimer::timeout, this, [this] {
        preselectedList_ = cbDiagnoseLists->currentData().toInt();
        LoadListFolders();
        UpdateSource();
    });
    on(pgcDiagnose, &QTabWidget::currentChanged, this, &TfrmDiagnoseNew::UpdateSourcePage);
    new SearchField(edtDiaSeek);
    on(edtDiaSeek, &QLineEdit::textChanged, this, [this] {
        FindAnew(*cxDiaSeek, [] {});                    // or "Add" would take the former diagnosis
        UpdateSource();
    });
    on(edtDiaSeek, &QLineEdit::returnPressed, btnDiaSeek, &QPushButton::click);
    on(btnDiaSeek, &QPushButton::clicked, this, &TfrmDiagnoseNew::FindDiagnoses);
    on(qApp, &QApplication::focusChanged, this, &TfrmDiagnoseNew::UpdateSource);
    on(btnAdd, &QPushButton::clicked, this, [this] { AddChosenDiagnosis(false); });
    on(btnLink, &QPushButton::clicked, this, [this] { AddChosenDiagnosis(true); });
    for (TZVTreeList *const list : {cxDiaSeek, cxtlDiaFolders, cxDiaLincs}) {
        QPushButton *const take = list == cxDiaLincs ? btnLink : btnAdd;
        on(list->SubTreeList, &TZVCustomcxTreeList::FocusedNodeChanged, this, &TfrmDiagnoseNew::UpdateSource);
        OnPicked(list, this, [take] { take->click(); });
    }
    // After a search the list has the keyboard. What is typed next is another diagnosis, and Enter would add the one that was found again.
    on(cxDiaSeek->SubTreeList, &TZVCustomcxTreeList::KeyDown, this, [this](QKeyEvent *key) {
        if (key->text().isEmpty() || !key->text()[0].isLetterOrNumber() || key->modifiers() & (Qt::ControlModifier | Qt::AltModifier))
            return;
        edtDiaSeek->setFocus();
        edtDiaSeek->selectAll();
        QApplication::sendEvent(edtDiaSeek, key);
    });
    auto *const sources = new QWidget;
    sources->setLayout(column(group(tr("Diagnoses:"), line(tr("R&egister:"), cbDiagnoseLists), pgcDiagnose), memDiagnoseFullName, row(btnAdd, btnLink)));
    return sources;
}

TZVTreeList *TfrmDiagnoseNew::MakeTree(const char *name)
{
    auto *const tree = new TZVTreeList;
    tree->setObjectName(name);
    tree->SetImages(&ZVImageModule().Diagnose_EditImage16);
    tree->SubTreeList->SetSortByHeader(false);
    tree->AddColumn(tr("Code"), 100);
    tree->AddColumn(tr("Diagnosis"), 150).SetAutoWidth(true);
    on(tree->SubTreeList, &TZVCustomcxTreeList::Expanding, this, [this, tree](TZVTreeListRow *row, bool &) {
        if (row->GetChildCount())
            return;
        const WaitCursor wait;
        const int folder = std::any_cast<const RegisterEntry &>(row->GetObject()).folderID;
        AddFolderNodes(tree, row, Ask(&IDiagnose::GetSubFolders, folder));
        AddItemNodes(tree, row, Ask(&IDiagnose::GetFolderItems, folder));
    });
    on(tree->SubTreeList, &TZVCustomcxTreeList::Expanded, this, [tree](TZVTreeListRow *row) {
        row->GetCell(0)->SetImageIndex(OpenFolder);
        tree->SetSelectedRow(row->GetIndex() + 1);      // what has just opened comes into view
        tree->SetSelectedRow(row->GetIndex());
    });
    on(tree->SubTreeList, &TZVCustomcxTreeList::Collapsed, this, [](TZVTreeListRow *row) { row->GetCell(0)->SetImageIndex(ClosedFolder); });
    return tree;
}

void TfrmDiagnoseNew::LoadUserSettings(TRegItem *settings)
{
    RecordEdit::LoadUserSettings(settings);
    const TZVCustomSettings node(settings);
    settings_ = node.Read<TZVDiagnoseSettings>();
    preselectedList_ = node.ReadInteger(QString("ListPrechoosen%1").arg(GetParty()->GetCaseBookID().value), -1);
}

void TfrmDiagnoseNew::SaveUserSettings(TRegItem *settings)
{
    RecordEdit::SaveUserSettings(settings);
    if (preselectedList_ > 0)
        TZVCustomSettings(settings).WriteInteger(QString("ListPrechoosen%1").arg(GetParty()->GetCaseBookID().value), preselectedList_);
}

void TfrmDiagnoseNew::FillChoices()
{
    cbxFulltextSearch->setChecked(settings_.fullTextDefault);
    LoadDiagnoseLists();
    pgcDiagnose->setEnabled(cbDiagnoseLists->count());
    LoadListFolders();
    pgcDiagnose->setCurrentIndex(settings_.newDiagnoseTab == Register || !cbDiagnoseLists->count() ? Register : Find);
    UpdateSourcePage();
}

void TfrmDiagnoseNew::LoadDiagnoseLists()
{
    cbDiagnoseLists->clear();
    for (Recordset lists = Ask(&IDiagnose::GetDiagnoseLists, GetParty()->GetCaseBookID()); !lists.Eof(); lists.Next())
        if (lists.Bool("Active"))
            cbDiagnoseLists->addItem(lists.Text("Name").trimmed(), lists.Int("DiaListID"));
    cbDiagnoseLists->setCurrentIndex(std::max(0, cbDiagnoseLists->findData(preselectedList_)));
}

void TfrmDiagnoseNew::LoadListFolders()
{
    const UpdateLock lock(cxtlDiaFolders);
    cxtlDiaFolders->Clear();
    if (const int list = cbDiagnoseLists->currentData().toInt())
        AddFolderNodes(cxtlDiaFolders, nullptr, Ask(&IDiagnose::GetListFolders, list));
    cxtlDiaFolders->setEnabled(cxtlDiaFolders->GetRowCount());
    cxtlDiaFolders->SetSelectedRow(0);
}

void TfrmDiagnoseNew::AddFolderNodes(TZVTreeList *tree, TZVTreeListRow *parent, const Recordset &folders)
{
    for (RegisterEntry &folder : FromRows<RegisterEntry>(folders)) {
        TZVTreeListRow &row = parent ? *parent->AddChild(folder.code) : *tree->AddRow(0, false, folder.code);
        row.GetCell(1)->SetText(folder.name);
        row.GetCell(0)->SetImageIndex(ClosedFolder);
        row.SetHasChildren(true);
        row.SetObject(std::move(folder));
    }
}

void TfrmDiagnoseNew::AddItemNodes(TZVTreeList *tree, TZVTreeListRow *parent, const Recordset &items)
{
    for (RegisterEntry &item : FromRows<RegisterEntry>(items)) {
        TZVTreeListRow &row = parent ? *parent->AddChild(item.code) : *tree->AddRow(0, false, item.code);
        row.GetCell(1)->SetText(item.name);
        row.GetCell(0)->SetImageIndex(Item);
        row.SetObject(std::move(item));
    }
}

void TfrmDiagnoseNew::LoadComplementTree()
{
    const int item = record.itemID;
    if (item == std::exchange(complementsOf_, item))
        return;
    const UpdateLock lock(cxDiaLincs);
    cxDiaLincs->Clear();
    if (item) {
        AddFolderNodes(cxDiaLincs, nullptr, Ask(&IDiagnose::GetLinkFolders, item));
        AddItemNodes(cxDiaLincs, nullptr, Ask(&IDiagnose::GetLinkItems, item));
    }
    cxDiaLincs->setEnabled(cxDiaLincs->GetRowCount());
    cxDiaLincs->SetSelectedRow(0);
}

// "J06 akut" is a code and the beginning of a name; everything else is a code or, when there is none like it, a name.
void TfrmDiagnoseNew::FindDiagnoses()
{
    const WaitCursor wait;
    const int list = cbDiagnoseLists->currentData().toInt();
    const bool anywhere = cbxFulltextSearch->isChecked();
    const QString text = edtDiaSeek->text().simplified(), code = text.section(' ', 0, 0), name = text.section(' ', 1);
    const auto find = [&](const QString &code, const QString &name) {
        return FromRows<RegisterEntry>(Ask(&IDiagnose::FindDiagnoseItems, list, code, name, anywhere ? -1 : 0));
    };
    bool any = false;
    FindAnew(*cxDiaSeek, [&] {
        std::vector<RegisterEntry> found = find(code, {});
        if (found.empty())
            found = find({}, text);
        else
            std::erase_if(found, [&](const RegisterEntry &item) {
                return anywhere ? !item.name.contains(name, Qt::CaseInsensitive) : !item.name.startsWith(name, Qt::CaseInsensitive);
            });
        any = !found.empty();
        if (!any)
            found.emplace_back().name = tr("None found");
        found_->Load(std::move(found));
    });
    SelectFound(*cxDiaSeek, text, {0, 1});
    if (any)
        cxDiaSeek->setFocus();
    UpdateSource();
}

const RegisterEntry *TfrmDiagnoseNew::Source() const
{
    if (pgcDiagnose->currentIndex() == Find)
        return found_->Current();
    const TZVTreeListRow *const row = (pgcDiagnose->currentIndex() == Register ? cxtlDiaFolders : cxDiaLincs)->GetFocusedRow();
    return row ? std::any_cast<RegisterEntry>(&row->GetObject()) : nullptr;
}

void TfrmDiagnoseNew::UpdateSourcePage()
{
    const int page = pgcDiagnose->currentIndex();
    if (page == Complements)
        LoadComplementTree();
    QWidget *const first = page == Find ? static_cast<QWidget *>(edtDiaSeek) : page == Register ? cxtlDiaFolders : cxDiaLincs;
    if (first->isEnabled())
        first->setFocus();
    UpdateSource();
}

void TfrmDiagnoseNew::UpdateSource()
{
    const RegisterEntry *const source = Source();
    const int page = pgcDiagnose->currentIndex();
    const bool isItem = source && source->itemID;
    memDiagnoseFullName->setPlainText(source && (isItem || source->folderID) ? source->name : QString());
    btnDiaSeek->setEnabled(!edtDiaSeek->text().isEmpty());
    btnDiaSeek->setDefault(btnDiaSeek->isEnabled() && edtDiaSeek->hasFocus());
    btnAdd->setDefault(isItem && (cxDiaSeek->SubTreeList->hasFocus() || cxtlDiaFolders->SubTreeList->hasFocus()));
    btnAdd->setVisible(IsNew());
    btnAdd->setEnabled(IsNew() && isItem && page != Complements);       // a hidden button is still clicked by Enter and a double click in the list
    // L takes its own complements only.
    btnLink->setEnabled(isItem && !rows.IsEmpty() && (page == Complements || (!ShownComplement() && (record.forceLink == "A" || record.forceLink == "N"))));
}

bool TfrmDiagnoseNew::CheckSex(const QString &sex) const
{
    const QString of = sex.trimmed().left(1), patient = GetParty()->GetPatient().sex.trimmed().left(1);
    const auto isSex = [](const QString &text) { return text == "M" || text == "F"; };
    if (!isSex(of) || !isSex(patient) || of == patient)
        return true;
    const QString text = tr("This diagnosis is gender-specific for ") + (of == "M" ? tr("males") : tr("females")) + ".\r\n" + tr("The patient is ")
                         + (patient == "M" ? tr("male") : tr("female")) + ".\r\n" + tr("Do you wish to continue ?");
    return MessageDlgCaption(tr("Gender-specific diagnosis"), text, mtWarning, mbYes | mbNo, {}, mbNo) == mrYes;
}

void TfrmDiagnoseNew::AddChosenDiagnosis(bool asComplement)
{
    const RegisterEntry *const focused = Source();
    if (!focused || !focused->itemID || !CheckSex(focused->sex))
        return;
    const RegisterEntry source = *focused;
    if (asComplement) {
        AddComplement({source.code, source.name});
    } else {
        ChosenDiagnosis chosen;
        chosen.code = source.code;
        chosen.name = source.name;
        chosen.listID = source.listID;
        chosen.itemID = source.itemID;
        chosen.isContact = true;
        chosen.forceLink = source.forceLink;
        Add(chosen);
    }
    edtDiaSeek->setModified(false);
    SecondClickGuard::RowAdded();
    if (settings_.toComment && pgcDiagnose->currentIndex() != Complements)
        memComment->setFocus();
}
