#include "modules/lab/radiology/radiologyorder_edit.h"
#include "controls/basics.h"
#include "controls/fields/choicebox.h"
#include "controls/fields/searchfield.h"
#include "controls/fields/termeditors.h"
#include "controls/lists/onpicked.h"
#include "controls/lists/selectfound.h"
#include "controls/pickpage.h"
#include "core/facade/document.h"
#include "core/facade/errors.h"
#include "core/session/ask.h"
#include "framework/errors.h"

using namespace ui;

namespace {
enum { colName, colCode, colLocation };

TZVTreeList *MakeCatalogueList(const char *name)
{
    auto *const list = new TZVTreeList;
    list->setObjectName(name);
    list->AddColumn({}, 120).SetAutoWidth(true);
    list->SubTreeList->setHeaderHidden(true);
    return list;
}

// The order can still be written by hand.
void Quietly(const std::function<void()> &read)
{
    try {
        read();
    } catch (const std::exception &error) {
        const auto *const refusal = dynamic_cast<const FacadeError *>(&error);
        TZVError::WriteLog("A radiology catalogue could not be read" + (refusal ? ": error " + QString::number(refusal->Number()) : QString()));
    }
}
}

TZVRadiologyOrder1::TZVRadiologyOrder1(QWidget *owner, TZVParty *party) : StructuredEditor(owner, party, "ZRKRadiologyOrder"), PageControl(new QTabWidget)
{
    const auto filling = Filling();
    PageControl->setObjectName("PageControl");
    PageControl->setDocumentMode(true);
    PageControl->addTab(MakeOrderPage(), tr("Radi&ology order"));
    PageControl->addTab(MakeInfoPage(), tr("Add&itional info"));
    setLayout(areas(PageControl));
    setFocusProxy(ComboLists);
    cxTotalCost->setVisible(Editor().GetDocumentState() != vsEdit);         // costs are not stored
    LoadCatalogues();
}

QWidget *TZVRadiologyOrder1::MakeOrderPage()
{
    ComboLists = MakeField<QComboBox>("ComboLists", {}, Wide::LongChoice);
    EditFilter = MakeField<QLineEdit>("EditFilter", {}, Wide::Page);
    cxTreeExam1 = MakeCatalogueList("cxTreeExam1");
    cxTreeExam2 = MakeCatalogueList("cxTreeExam2");
    auto *const flat = new QWidget;
    flat->setLayout(column(line(tr("Filter:"), EditFilter), cxTreeExam1));
    flat->layout()->setContentsMargins(6, 6, 6, 6);
    PageExaminations = new QTabWidget;
    PageExaminations->setObjectName("PageExaminations");
    PageExaminations->addTab(flat, tr("E&xaminations"));
    PageExaminations->addTab(cxTreeExam2, tr("Categori&zed examinations"));
    lblCost = MakeField<QLabel>("lblCost");
    memDescription = MakeField<QPlainTextEdit>("memDescription");
    memDescription->setReadOnly(true);
    memDescription->setFixedHeight(2 * memDescription->fontMetrics().lineSpacing() + 12);
    HyperLbl = new TZVHyperLinkLabel;
    HyperLbl->setObjectName("HyperLbl");
    HyperLbl->setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Preferred);
    HyperLbl->setMinimumWidth(int(Wide::Code));
    sbtnAddExamFromList = button("sbtnAddExamFromList", ">>");
    sbtnAddExamFromList->setMaximumWidth(40);

    cxTLExam = new TZVTreeList;
    cxTLExam->setObjectName("cxTLExam");
    cxTLExam->SubTreeList->SetSortByHeader(false);
    cxTLExam->SubTreeList->setUniformRowHeights(false);         // "right" and "left" stand at the end of a long name
    cxTLExam->AddColumn(tr("Name"), 90).SetAutoWidth(true).SetInput(CellInput::Text);
    cxTLExam->AddColumn(tr("Code"), 56).SetInput(CellInput::Text);
    cxTLExam->AddColumn(tr("Location"), 70).SetInput(CellInput::OneOf(LocationTexts()));
    cxTLExam->OnCanEdit = [this](const TZVTreeListRow *, int column, CellInput &) { return column == colLocation || !isReadOnly_; };
    cxTLExam->setMinimumWidth(230);
    ButtonExamNew = button("ButtonExamNew", tr("New"));
    ButtonExamRemove = button("ButtonExamRemove", tr("Remove"));
    cxTotalCost = MakeField<QLabel>("cxTotalCost");
    for (QLabel *const amount : {lblCost, cxTotalCost})
        amount->setWordWrap(false);

    MemoAnamnesis = MakeField<QPlainTextEdit>("MemoAnamnesis");
    MemoQuestion = MakeField<QPlainTextEdit>("MemoQuestion");
    MemoPreviousExam = MakeField<QPlainTextEdit>("MemoPreviousExam");
    for (QPlainTextEdit *const memo : {MemoAnamnesis, MemoQuestion, MemoPreviousExam})
        memo->setFixedHeight(2 * memo->fontMetrics().lineSpacing() + 12);
    ShareHeight({PageExaminations, cxTLExam}, 8);
    CheckPreliminaryWanted = MakeField<QCheckBox>("CheckPreliminaryWanted", tr("Preliminar&y result"));
    CheckImagesWanted = MakeField<QCheckBox>("CheckImagesWanted", tr("Images &wanted"));
    CheckUrgent = MakeField<QCheckBox>("CheckUrgent", tr("&Urgent"));
    Watch({MemoAnamnesis, MemoQuestion, MemoPreviousExam, CheckPreliminaryWanted, CheckImagesWanted, CheckUrgent});

    on(ChoiceBox::Of(ComboLists), &ChoiceBox::Settled, this, [this] {
        if (MayDeleteExaminations())
            return CatalogueChanged();
        ComboLists->setCurrentIndex(catalogue_);
    });
    new SearchField(EditFilter);
    on(EditFilter, &QLineEdit::textChanged, this, [this] { FilterExaminations(); });
    on(PageExaminations, &QTabWidget::currentChanged, this, [this] {
        ShowDetails();
        ShownList()->setFocus();
    });
    for (TZVTreeList *const list : {cxTreeExam1, cxTreeExam2}) {
        on(list->SubTreeList, &TZVCustomcxTreeList::FocusedNodeChanged, this, [this] { ShowDetails(); });
        OnPicked(list, this, [this] { AddFocused(); });
    }
    on(cxTreeExam2->SubTreeList, &TZVCustomcxTreeList::Expanding, this, [this](TZVTreeListRow *folder, bool &) {
        if (!folder->GetChildCount())
            LoadFolderItems(folder);
    });
    on(HyperLbl, &TZVHyperLinkLabel::Click, this, [this] { OpenLink(*HyperLbl); });
    on(sbtnAddExamFromList, &QPushButton::clicked, this, &TZVRadiologyOrder1::AddFocused);
    on(cxTLExam, &TZVTreeList::Modified, this, [this] { SetModified(); });
    on(ButtonExamNew, &QPushButton::clicked, this, [this] {
        AppendExamination({});
        ExaminationsChanged();
        cxTLExam->EditCell(cxTLExam->GetFocusedRow(), colName);
    });
    on(ButtonExamRemove, &QPushButton::clicked, this, [this] {
        cxTLExam->CancelCell();
        if (cxTLExam->GetSelectedRow() >= 0)
            cxTLExam->DeleteRow(cxTLExam->GetSelectedRow());
        ExaminationsChanged();
    });

    auto *const lists = new QHBoxLayout;
    lists->setSpacing(8);
    auto *const catalogue = new QWidget;                // its captions are not as wide as those of the page
    catalogue->setLayout(column(PageExaminations, row(line(tr("Cost:"), lblCost), line(tr("Info:"), HyperLbl)), line(tr("Description:"), memDescription)));
    catalogue->layout()->setContentsMargins({});
    lists->addWidget(catalogue, 1);
    lists->addWidget(sbtnAddExamFromList);
    lists->addLayout(column(above(tr("Se&lected examinations:"), cxTLExam), row(ButtonExamNew, ButtonExamRemove), line(tr("Total cost:"), cxTotalCost)), 1);
    return ForPicking(page(line(tr("&Catalog:"), ComboLists), lists, line(tr("Ana&mnesis:"), MemoAnamnesis), line(tr("&Question at issue:"), MemoQuestion),
                           line(tr("&Previous examination:"), MemoPreviousExam), row(CheckPreliminaryWanted, CheckImagesWanted, CheckUrgent)));
}

void TZVRadiologyOrder1::LoadCatalogues()
{
    ComboLists->clear();
    ComboLists->addItem(tr("[None]"));
    readOnlyCatalogues_.clear();
    Quietly([this] {
        for (Recordset each = Ask(&IDocument::GetRadiologyCatalogues, Editor().GetAddressID()); !each.Eof(); each.Next()) {
            ComboLists->addItem(each.Text("Name"), each.Int("CatID"));
            if (each.Bool("ReadOnlyItems"))
                readOnlyCatalogues_ << each.Int("CatID");
        }
    });
    ComboLists->setCurrentIndex(ComboLists->count() > 1 && Editor().GetDocumentState() == vsNew);
    CatalogueChanged();
}

bool TZVRadiologyOrder1::MayDeleteExaminations() const
{
    return !cxTLExam->GetRowCount()
        || MessageDlgCaption(tr("Change catalog"), tr("All examinations will be deleted. Continue?"), mtConfirmation, mbYes | mbNo, {}, mbNo) == mrYes;
}

void TZVRadiologyOrder1::CatalogueChanged()
{
    catalogue_ = ComboLists->currentIndex();
    const QVariant catalogue = ComboLists->currentData();
    const bool hadExaminations = cxTLExam->GetRowCount();
    cxTLExam->CancelCell();
    for (TZVTreeList *const list : {cxTLExam, cxTreeExam1, cxTreeExam2})
        list->Clear();
    items_.clear();
    isReadOnly_ = catalogue.isValid() && readOnlyCatalogues_.contains(catalogue.toInt());
    ButtonExamNew->setEnabled(!isReadOnly_);
    if (catalogue.isValid())
        Quietly([&] {
            Recordset rows = Ask(&IDocument::GetCatalogueItems, catalogue.toInt());
            for (rows.SetSort("Folder DESC, Name ASC"); !rows.Eof(); rows.Next())
                items_ << FromRow<RadiologyItem>(rows);
            const QList<RadiologyItem> read = items_;
            for (RadiologyItem &item : items_)          // "Brain" of the X-rays is not that of the tomographies
                if (const auto folder = std::ranges::find(read, item.parent, &RadiologyItem::id); !item.folder && folder != read.end()
                    && std::ranges::count_if(read, [&](const RadiologyItem &other) { return !other.folder && other.name == item.name; }) > 1)
                    item.name += ", " + folder->name;
        });
    FilterExaminations();
    LoadFolderItems(nullptr);
    cxTreeExam2->SetSelectedRow(0);
    ShowDetails();
    hadExaminations ? ExaminationsChanged() : UpdateTotalCost();
    if (!IsFilling() && ShownList()->GetRowCount())
        ShownList()->setFocus();
}

void TZVRadiologyOrder1::FilterExaminations()
{
    const QString sought = EditFilter->text().trimmed();
    {
        const UpdateLock lock(cxTreeExam1);
        cxTreeExam1->Clear();
        for (int place = 0; place < items_.size(); ++place)
            if (!items_[place].folder && items_[place].name.contains(sought, Qt::CaseInsensitive))
                cxTreeExam1->AddRow(0, false, items_[place].name)->SetData(place);
    }
    SelectFound(*cxTreeExam1, sought);
    ShowDetails();
}

void TZVRadiologyOrder1::LoadFolderItems(TZVTreeListRow *folder)
{
    const int parent = folder ? items_[folder->GetData()].id : 0;
    for (int place = 0; place < items_.size(); ++place)
        if (const RadiologyItem &item = items_[place]; item.parent == parent) {
            TZVTreeListRow *const row = folder ? folder->AddChild(item.name) : cxTreeExam2->AddRow(0, false, item.name);
            row->SetData(place);
            row->SetHasChildren(item.folder);
        }
}

TZVTreeList *TZVRadiologyOrder1::ShownList() const
{
    return PageExaminations->currentIndex() ? cxTreeExam2 : cxTreeExam1;
}

// None for a folder.
const RadiologyItem *TZVRadiologyOrder1::FocusedItem() const
{
    const TZVTreeListRow *const row = ShownList()->GetFocusedRow();
    const int place = row ? row->GetData() : -1;
    return place >= 0 && place < items_.size() && !items_[place].folder ? &items_[place] : nullptr;
}

void TZVRadiologyOrder1::ShowDetails()
{
    const RadiologyItem item = FocusedItem() ? *FocusedItem() : RadiologyItem();
    sbtnAddExamFromList->setEnabled(FocusedItem());
    lblCost->setText(item.price ? MoneyText(*item.price) : QString());
    memDescription->setPlainText(item.description);
    HyperLbl->SetHtmlATag(item.infoURL);
    HyperLbl->setEnabled(!item.infoURL.isEmpty());
}

void TZVRadiologyOrder1::AddFocused()
{
    if (!FocusedItem())
        return;
    const RadiologyItem item = *FocusedItem();
    AppendExamination(item);
    cxTLExam->setFocus();
    ExaminationsChanged();
    if (item.requiredLengthWeight && !(fetched_ & pvLengthWeight))
        FetchPatientValues(pvLengthWeight);
    if (item.requiredCreatinin && !(fetched_ & pvCreatinin))
        FetchPatientValues(pvCreatinin);
}

void TZVRadiologyOrder1::AppendExamination(const RadiologyItem &item)
{
    EditFilter->setModified(false);                     // also when he writes by hand what he has not found
    TZVTreeListRow *const row = cxTLExam->AddRow(0, false, item.name);
    row->GetCell(colCode)->SetText(item.code);
    row->GetCell(colLocation)->SetText(LocationCodeToText(item.location));
    row->SetObject(item);
    cxTLExam->SetSelectedRow(row->GetIndex());
}

QList<RadiologyItem> TZVRadiologyOrder1::Examinations() const
{
    cxTLExam->CommitCell();
    QList<RadiologyItem> all;
    for (const TZVTreeListRow *row = cxTLExam->GetRow(0); row; row = row->GetNext()) {
        RadiologyItem &item = all.emplace_back(std::any_cast<RadiologyItem>(row->GetObject()));
        item.name = row->GetText(colName);
        item.code = row->GetText(colCode);
        item.location = LocationTextToCode(row->GetText(colLocation));
    }
    return all;
}

void TZVRadiologyOrder1::ExaminationsChanged()
{
    UpdateTotalCost();
    SetModified();
}

void TZVRadiologyOrder1::UpdateTotalCost()
{
    Amount total;
    for (const RadiologyItem &item : Examinations())
        total += item.price.value_or(Amount());
    cxTotalCost->setText(MoneyText(total));
    ButtonExamRemove->setEnabled(cxTLExam->GetRowCount());
}

bool TZVRadiologyOrder1::CanSend() const
{
    return StructuredEditor::CanSend() && cxTLExam->GetRowCount();
}

QList<AddressID> TZVRadiologyOrder1::GetAllowedAddressIDs() const
{
    QList<AddressID> addresses;
    for (Recordset each = Ask(&IDocument::GetRadiologyAddresses); !each.Eof(); each.Next())
        addresses << each.Get<AddressID>("AddressId");
    return addresses;
}

bool TZVRadiologyOrder1::CanChangeAddress(AddressID address)
{
    const TViewState state = Editor().GetDocumentState();
    if (state == vsEdit && Editor().GetAddressID().value <= 0)          // saved without one, it could never be sent
        return address.value > 0 && MayDeleteExaminations();
    if (state == vsEdit)
        MessageDlgDefault(tr("Changing Address is not allowed in edit mode"), mtInformation, mbOK);
    else if (state == vsNew && IsModified())
        MessageDlgDefault(tr("Order is edited, changing address not allowed"), mtInformation, mbOK);
    return state == vsNew && !IsModified();
}

void TZVRadiologyOrder1::AddressChanged(AddressID address, const Recordset &addressRow, const Recordset &personRow)
{
    {
        const auto filling = Filling();
        LoadCatalogues();
    }
    StructuredEditor::AddressChanged(address, addressRow, personRow);
    cxTreeExam1->setFocus();
}

void TZVRadiologyOrder1::SetAddressText(const QString &text)
{
    PageControl->setTabText(0, WithAddress(tr("Radi&ology order"), QString(text).replace('&', "&&")));
}

#include "moc_radiologyorder_edit.cpp"
