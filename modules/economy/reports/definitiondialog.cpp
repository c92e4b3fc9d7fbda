#include "modules/economy/reports/definitiondialog.h"
#include "controls/fields/termeditors.h"
#include "controls/layout.h"
#include "controls/lists/treelist.h"
#include "core/facade/economy/ecreport.h"
#include "core/session/ask.h"

using namespace ui;

namespace {
enum { colDescription, colOrder };
constexpr int nameLength = 50;

template<class Item> void RemoveIf(const TXMLList<Item> &list, const std::function<bool(const std::type_identity_t<Item> &)> &which)
{
    for (int i = list.Count() - 1; i >= 0; --i)
        if (which(list.Items(i)))
            list.Delete(i);
}

int Highest(const IXMLConditionTypeList &conditions, int (IXMLConditionType::*number)() const)
{
    int highest = 0;
    for (const IXMLConditionType &condition : conditions)
        highest = std::max(highest, (condition.*number)());
    return highest;
}

QLayout *Flush(QLayout *layout)
{
    layout->setContentsMargins(0, 0, 0, 0);
    return layout;
}
}

Recordset ReadEcReport(int ecReportID)
{
    const Recordset row = Ask(&IEcReport::GetReport, ecReportID);
    if (row.IsEmpty())
        throw Error(TFormEconomyReportDef::tr("The report/list has been deleted by another user."));
    return row;
}

TFrameListHead::TFrameListHead(const IXMLEcReport &report, const Recordset &stored, int type, const Recordset &states)
    : EditName(MakeField<QLineEdit>(type == ertList ? "EditListName" : "EditReportName", {}, Wide::LongChoice)),
      ComboBoxPrintDef(MakeField<QComboBox>("ComboBoxPrintDef", {}, Wide::LongChoice)), report_(report), states_(states),
      ListBoxStates(new EcIdList("ListBoxStates", 3)), CheckBoxExclude(MakeField<QCheckBox>("CheckBoxExclude", tr("Exclude")))
{
    QPushButton *const select = button("ButtonSelectState", tr("Select state"));
    setLayout(Flush(column(line(type == ertList ? tr("List name:") : tr("Report name:"), EditName),
                           line(type == ertList ? tr("Print definition(article view):") : tr("Print definition:"), ComboBoxPrintDef),
                           row(select, CheckBoxExclude), ListBoxStates)));
    SetFieldSize(EditName, nameLength);
    SetFieldValue(EditName, stored.Text("Name"));
    FillPrintDefinitions(ComboBoxPrintDef, type);
    SelectPrintDefinition(ComboBoxPrintDef, stored.Int("ReportDefID"));
    const QStringList included = ValuesOf(report.ReportCond().IncludeState()), excluded = ValuesOf(report.ReportCond().ExcludeState());
    CheckBoxExclude->setChecked(included.isEmpty() && !excluded.isEmpty());
    ListBoxStates->addItems(CheckBoxExclude->isChecked() ? excluded : included);
    on(select, &QPushButton::clicked, this, &TFrameListHead::SelectStates);
    on(CheckBoxExclude, &QCheckBox::toggled, this, &TFrameListHead::StoreStates);
}

void TFrameListHead::SelectStates()
{
    if (states_.IsEmpty()) {
        MessageDlgCaption(tr("Select states"), tr("No states available in state list"), mtError, mbOK, {}, mbOK);
        return;
    }
    TFormSelectStates picker(states_, ListBoxStates->Texts());
    if (picker.ShowModal() != mrOk)
        return;
    ListBoxStates->Set(picker.ListBoxSelected->All());
    StoreStates();
}

void TFrameListHead::StoreStates()
{
    QStringList states;
    for (const QString &state : ListBoxStates->Texts())
        states << state.toUpper();
    const bool exclude = CheckBoxExclude->isChecked();
    SetValues(report_.ReportCond().IncludeState(), exclude ? QStringList() : states);
    SetValues(report_.ReportCond().ExcludeState(), exclude ? states : QStringList());
}

TFrameConditionList::TFrameConditionList(const IXMLEcReport &report, TFrameCondition *editor, TFrameReportDefOutput *output)
    : report_(report), editor_(editor), output_(output), PageControl1(new QTabWidget), grids_{MakeGrid("cxGridRows"), MakeGrid("cxGridColumns")}
{
    PageControl1->setObjectName("PageControl1");
    PageControl1->setUsesScrollButtons(false);
    PageControl1->addTab(grids_[RowPage], tr("Row condtions"));
    PageControl1->addTab(grids_[ColumnPage], tr("Column conditions"));
    auto *const hint = new QWidget;
    hint->setLayout(column(tr("Set output type for each cell."), stretch()));
    PageControl1->addTab(hint, tr("Report output"));
    QPushButton *const add = button("ButtonNew", tr("New")), *const remove = button("ButtonDelete", tr("Delete"));
    setLayout(Flush(column(PageControl1, row(add, remove))));
    on(add, &QPushButton::clicked, this, &TFrameConditionList::NewCondition);
    on(remove, &QPushButton::clicked, this, &TFrameConditionList::DeleteCondition);
    on(PageControl1, &QTabWidget::currentChanged, this, &TFrameConditionList::ChangePage);
    for (const int page : {RowPage, ColumnPage}) {
        FillGrid(page, 0);
        on(grids_[page]->SubTreeList, &TZVCustomcxTreeList::FocusedNodeChanged, this, &TFrameConditionList::ShowFocused);
    }
    ShowPage();
}

TZVTreeList *TFrameConditionList::MakeGrid(const char *name)
{
    auto *const grid = new TZVTreeList;
    grid->setObjectName(name);
    grid->AddColumn(tr("Description"), 160).SetAutoWidth(true).SetInput(CellInput::OfLength(nameLength));
    grid->AddColumn(tr("Order"), 60).SetAlignment(1).SetInput(CellInput::Masked("\\d{1,6}"));
    grid->SubTreeList->SetSortByHeader(false);
    on(grid, &TZVTreeList::CellEdited, this, [this, grid](TZVTreeListRow *row, int column) {
        const IXMLConditionType condition = FindEcReportCondition(report_, row->GetTag());
        if (column == colDescription)
            return condition.SetName(row->GetText(column));
        condition.SetSortOrder(row->GetText(column).toInt());
        grid->SortBy(colOrder);
    });
    return grid;
}

void TFrameConditionList::FillGrid(int page, int focusID)
{
    TZVTreeList *const grid = grids_[page];
    grid->Clear();
    int focus = 0;
    for (const IXMLConditionType &condition : SortedConditions(report_, Conditions(page))) {
        TZVTreeListRow *const row = grid->AddRow(0, false, condition.Name());
        row->GetCell(colOrder)->SetText(QString::number(condition.SortOrder()));
        row->SetTag(condition.ID());
        if (condition.ID() == focusID)
            focus = row->GetIndex();
    }
    grid->SetSelectedRow(focus);
}

void TFrameConditionList::ChangePage(int page)
{
    CommitOpenCells(this);
    if (page_ == OutputPage) {
        const QSignalBlocker quiet(PageControl1);
        PageControl1->setCurrentIndex(OutputPage);
        if (!output_->StoreOutput())
            return;
        PageControl1->setCurrentIndex(page);
    }
    page_ = page;
    ShowPage();
}

void TFrameConditionList::ShowPage()
{
    if (page_ == OutputPage)
        output_->LoadOutput();
    if (auto *const stack = qobject_cast<QStackedWidget *>(editor_->parentWidget()))
        stack->setCurrentWidget(page_ == OutputPage ? static_cast<QWidget *>(output_) : editor_);
    ShowFocused();
}

void TFrameConditionList::ShowFocused()
{
    const TZVTreeListRow *const row = page_ == OutputPage ? nullptr : grids_[page_]->GetFocusedRow();
    editor_->LoadCondition(row ? FindEcReportCondition(report_, row->GetTag()) : IXMLConditionType());
}

bool TFrameConditionList::StoreOutput()
{
    return page_ != OutputPage || output_->StoreOutput();
}

void TFrameConditionList::NewCondition()
{
    if (page_ == OutputPage)
        return;
    CommitOpenCells(this);
    const int id = 1 + std::max(Highest(report_.RowCond(), &IXMLConditionType::ID), Highest(report_.ColCond(), &IXMLConditionType::ID));
    const int order = 1 + Highest(Conditions(page_), &IXMLConditionType::SortOrder);
    InitEcReportCondition(Conditions(page_).Add(), order, id, false);
    FillGrid(page_, id);
    ShowFocused();
    grids_[page_]->setFocus();
}

void TFrameConditionList::DeleteCondition()
{
    if (page_ == OutputPage)
        return;
    CommitOpenCells(this);
    const bool rows = page_ == RowPage;
    if (MessageDlgCaption(rows ? tr("Delete report row") : tr("Delete column"),
                          rows ? tr("Do you want to delete selected report row?") : tr("Do you want to delete selected column row?"), mtConfirmation,
                          mbOK | mbCancel, {}, mbOK) != mrOk || !grids_[page_]->GetFocusedRow())
        return;
    const int id = grids_[page_]->GetFocusedRow()->GetTag();
    editor_->LoadCondition({});         // it would store into what is gone
    RemoveIf(Conditions(page_), [&](const IXMLConditionType &condition) { return condition.ID() == id; });
    RemoveIf(report_.OutputCell(), [&](const IXMLOutputCell &cell) { return (rows ? cell.Row() : cell.Col()) == id; });
    FillGrid(page_, 0);
    ShowFocused();
}

TFormEconomyReportDef::TFormEconomyReportDef() : EcReportForm("FormEconomyReportDef", tr("Report definition")) {}

void TFormEconomyReportDef::Setup(int ecModuleID, int type, int ecReportID, Recordset *instant)
{
    ecModuleID_ = ecModuleID, type_ = type, instant_ = instant;
    const Recordset items = Ask(&IEcReport::GetItems, ecModuleID), articles = Ask(&IEcReport::GetArticles, ecModuleID),
                    itemTypes = Ask(&IEcReport::GetItemTypes, ecModuleID);
    stored_ = instant && !instant->IsEmpty() ? *instant : ecReportID ? ReadEcReport(ecReportID) : Ask(&IEcReport::NewReport);
    if (stored_.IsEmpty()) {
        report_ = EconomyReportXML::NewEcReport();
        InitEcReportCondition(report_.RowCond().Add(), 1, 1, false);
        InitEcReportCondition(report_.ColCond().Add(), 1, 2, type == ertList);
    } else {
        report_ = EconomyReportXML::GetEcReport(LoadXMLText(stored_.Text("ReportDef")));
        UpgradeEcReportIDs(report_);
    }
    if (items.IsEmpty() || articles.IsEmpty() || itemTypes.IsEmpty())
        MessageDlgDefault(tr("Configuration not complete!"), mtWarning, mbOK);

    auto *const sides = new QHBoxLayout;
    auto *const left = new QVBoxLayout;
    auto *const client = new QStackedWidget;
    client->addWidget(editor_ = new TFrameCondition(itemTypes, articles, items));
    if (!instant)
        left->addWidget(head_ = new TFrameListHead(report_, stored_, type, Ask(&IEcReport::GetStates)));
    if (type == ertReport) {
        auto *const output = new TFrameReportDefOutput(report_, items);
        client->addWidget(output);
        left->addWidget(conditions_ = new TFrameConditionList(report_, editor_, output), 1);
    } else {
        left->addStretch();
        editor_->LoadCondition(report_.RowCond().Count() ? report_.RowCond().Items(0) : IXMLConditionType());
    }
    sides->setSpacing(instant ? 0 : 16);
    sides->addLayout(left);
    sides->addWidget(client, 1);
    setLayout(column(sides, ButtonRow([this] { return ButtonOKClick(); })));
    resize(instant ? 560 : 960, sizeHint().height());
    if (instant)
        ButtonOKClick();
    else
        head_->EditName->setFocus();
}

bool TFormEconomyReportDef::ButtonOKClick()
{
    if (head_ && head_->EditName->text().trimmed().isEmpty())
        return Refuse(head_->EditName, tr("Report/list name must not be empty."), mtWarning);
    editor_->StoreCondition();
    if (conditions_ && !conditions_->StoreOutput())
        return false;
    Recordset row = stored_.Clone();
    if (row.IsEmpty()) {
        row.Append();
        row.Set("EcModuleID", ecModuleID_);
    }
    if (head_) {
        const int printout = head_->ComboBoxPrintDef->currentData().toInt();
        row.Set("Name", head_->EditName->text());
        SetFieldAsVariant(row, "ReportDefID", printout, printout == 0);
    }
    row.Set("Type", type_);
    row.Set("Active", true);
    row.Set("ReportDef", report_.OwnerDocument().XML());
    row.Post();
    if (instant_) {
        *instant_ = row;
        return true;
    }
    try {
        Ask(&IEcReport::SaveReports, row);
    } catch (const FacadeError &error) {
        if (!error.IsRowChanged())
            throw;
        row.Set("EcReportID", 0);           // neither the colleague's work is lost nor that in the dialog
        row.Post();
        Ask(&IEcReport::SaveReports, row);
        MessageDlgDefault(tr("A colleague has changed this definition meanwhile.\r\nYours is stored as a new one."), mtInformation, mbOK);
    }
    return true;
}

#include "moc_definitiondialog.cpp"
