#include "modules/lab/order/order_analyses.h"
#include "controls/fields/termeditors.h"
#include "controls/imagelists.h"
#include "controls/lists/datecells.h"
#include "controls/secondclick.h"

using namespace ui;

namespace {
enum { colMarker, colAnalysis, colSpecimen, colLocation };
enum { colName, colValue };
constexpr int asksForInfo = 23;                         // in Common_Images16

std::optional<double> NumberOf(QString text)            // a catalogue writes its limits with a point or a comma
{
    bool isNumber = false;
    const double number = text.replace(',', '.').toDouble(&isNumber);
    return isNumber ? std::optional(number) : std::nullopt;
}

bool IsOutOfRange(const TZVAddInfoType &info, const QString &text)
{
    const auto value = NumberOf(text), low = NumberOf(info.limitLow), high = NumberOf(info.limitHigh);
    return info.GetKind() == TZVAddInfoType::Number && value && ((low && value < low) || (high && value > high));
}

CellInput InputFor(const TZVAddInfoType &info)
{
    CellInput input = CellInput::OfLength(100);
    switch (info.GetKind()) {
    case TZVAddInfoType::YesNo: return CellInput::OneOf({"", TZVAddInfoType::tr("Yes"), TZVAddInfoType::tr("No")});
    case TZVAddInfoType::Choice: return CellInput::OneOf(info.items);
    case TZVAddInfoType::Date: return CellInput::Date;
    case TZVAddInfoType::Number: input.kind = CellInput::Number; break;
    default: break;
    }
    return input;
}
}

LabOrderedPage::LabOrderedPage(const LabCatalog &catalog)
    : catalog_(catalog), lblItemCost(OneLine("lblItemCost")), lblTotal(OneLine("lblTotal"))
{
    cxTlOrderItem->AddColumn({}, 26).SetImages(&ImageModule2().Common_Images16);
    cxTlOrderItem->AddColumn(tr("Analysis"), 100).SetAutoWidth(true);
    cxTlOrderItem->AddColumn(tr("Specimen"), 90);
    cxTlOrderItem->AddColumn(tr("Location"), 110).SetInput(CellInput::SingleValue);
    cxTlOrderItem->OnCanEdit = [this](const TZVTreeListRow *row, int, CellInput &input) {
        const TAnaCataRec *const offered = catalog_.Find(row->GetText(colAnalysis));
        input.values = QStringList{""} + (offered ? offered->locations : QStringList());
        return input.values.size() > 1 || !row->GetText(colLocation).isEmpty();
    };
    setLayout(column(cxTlOrderItem, CompactForm({CaptionedField(lblItemCost, tr("Cost:")), CaptionedField(lblTotal, tr("Total:"))})));
    layout()->setContentsMargins(8, 8, 8, 8);
    setFocusProxy(cxTlOrderItem);
    on(cxTlOrderItem, &TZVTreeList::Modified, this, &LabOrderedPage::Modified);
    on(cxTlOrderItem, &TZVTreeList::CellEdited, this, [this](TZVTreeListRow *row) { UpdateLocationCode(row); });
    on(cxTlOrderItem->SubTreeList, &TZVCustomcxTreeList::FocusedNodeChanged, this, [this] { ShowCosts(); });
    OnKeys(cxTlOrderItem, {Qt::Key_Delete}, [this] {
        RemoveAnalysis();
        HoldCells(*cxTlOrderItem);
    });
}

void LabOrderedPage::Show(const std::vector<OrderedAnalysis> &analyses)
{
    cxTlOrderItem->Clear();
    analyses_.clear();
    for (const OrderedAnalysis &one : analyses)
        AddRow(one);
    cxTlOrderItem->SelectFirstRow();
    ShowCosts();
}

void LabOrderedPage::AddRow(const OrderedAnalysis &analysis)
{
    analyses_.push_back(analysis);
    TZVTreeListRow *const row = cxTlOrderItem->AddRow();
    if (const TAnaCataRec *const offered = catalog_.Find(analysis.analysis); offered && !offered->infoTypes.isEmpty())
        row->GetCell(colMarker)->SetImageIndex(asksForInfo);
    row->GetCell(colAnalysis)->SetText(analysis.analysis);
    row->GetCell(colSpecimen)->SetText(analysis.specimen);
    row->GetCell(colLocation)->SetText(analysis.location);
}

void LabOrderedPage::AddAnalysis(const TAnaCataRec &offered)
{
    AddRow({.analysis = offered.analysis, .specimen = offered.specimen, .specimenCode = offered.specimenCode, .externalCode = offered.externalCode,
            .cost = offered.cost});
    cxTlOrderItem->SetSelectedRow(int(analyses_.size()) - 1);
    ShowCosts();
    emit Modified();
}

void LabOrderedPage::RemoveAnalysis()
{
    cxTlOrderItem->CancelCell();
    const int current = cxTlOrderItem->GetSelectedRow();
    if (current < 0)
        return;
    const QString name = analyses_[current].analysis;
    analyses_.erase(analyses_.begin() + current);
    cxTlOrderItem->DeleteRow(current);
    cxTlOrderItem->SetSelectedRow(std::max(0, current - 1));
    ShowCosts();
    if (!std::ranges::count(analyses_, name, &OrderedAnalysis::analysis))
        emit Gone(name);
    emit Modified();
}

void LabOrderedPage::UpdateLocationCode(const TZVTreeListRow *row)
{
    OrderedAnalysis &analysis = analyses_[row->GetIndex()];
    const TAnaCataRec *const offered = catalog_.Find(analysis.analysis);
    analysis.location = row->GetText(colLocation);
    analysis.locationCode = offered ? offered->locationCodes.value(offered->locations.indexOf(analysis.location)) : QString();
}

void LabOrderedPage::ShowCosts()
{
    const int current = cxTlOrderItem->GetSelectedRow();
    Amount total;
    for (const OrderedAnalysis &one : analyses_)
        total += one.cost;
    lblTotal->setText(CostText(total));
    lblItemCost->setText(current >= 0 && current < int(analyses_.size()) ? CostText(analyses_[current].cost) : QString());
}

LabAddInfoPage::LabAddInfoPage(const LabCatalog &catalog)
    : catalog_(catalog), lblInfoName(OneLine("lblInfoName")), lblInfoCode(OneLine("lblInfoCode")),
      lblInfoUnit(OneLine("lblInfoUnit")), lblInfoRange(OneLine("lblInfoRange"))
{
    QPushButton *const btnDeleteAddInfo = button("btnDeleteAddInfo", tr("Delete"));
    StrGrAddInfo->AddColumn(tr("Additional info"), 180).SetAutoWidth(true);
    StrGrAddInfo->AddColumn(tr("Value"), 140).SetInput(CellInput::Text);
    StrGrAddInfo->OnCanEdit = [this](const TZVTreeListRow *row, int, CellInput &input) {
        input = InputFor(rows_[row->GetIndex()]);
        return true;
    };
    StrGrAddInfo->SubTreeList->viewport()->installEventFilter(this);
    setLayout(column(StrGrAddInfo, row(btnDeleteAddInfo),
                     CompactForm({CaptionedField(lblInfoName, tr("Name:")), CaptionedField(lblInfoCode, tr("Code:")),
                                  CaptionedField(lblInfoUnit, tr("Unit:")), CaptionedField(lblInfoRange, tr("Range:"))})));
    layout()->setContentsMargins(8, 8, 8, 8);
    setFocusProxy(StrGrAddInfo);
    on(StrGrAddInfo, &TZVTreeList::Modified, this, &LabAddInfoPage::Modified);
    on(StrGrAddInfo, &TZVTreeList::CellEdited, this, [this](TZVTreeListRow *row) { TakeValue(row); });
    on(StrGrAddInfo->SubTreeList, &TZVCustomcxTreeList::FocusedNodeChanged, this, [this] { ShowAddInfoDetails(); });
    on(btnDeleteAddInfo, &QPushButton::clicked, this, [this] {
        StrGrAddInfo->CancelCell();
        if (StrGrAddInfo->GetSelectedRow() < 0)
            return;
        rows_.erase(rows_.begin() + StrGrAddInfo->GetSelectedRow());
        SecondClickGuard::CommandDone();
        StrGrAddInfo->setFocus();
        ShowRows();
        emit Modified();
    });
}

void LabAddInfoPage::Show(const std::vector<TZVAddInfoType> &stored)
{
    StrGrAddInfo->CancelCell();
    rows_ = stored;
    ShowRows();
}

void LabAddInfoPage::TieToCatalog(const std::vector<OrderedAnalysis> &selected)
{
    for (TZVAddInfoType &row : rows_) {
        for (const TZVAddInfoType &type : catalog_.infoTypes)
            if (row.items.isEmpty() && type.Asks(row))
                row.items = type.items;
        if (!row.items.isEmpty() && !row.value.isEmpty() && !row.items.contains(row.value))
            row.items.prepend(row.value);
        for (const OrderedAnalysis &one : selected)
            if (const TAnaCataRec *const offered = catalog_.Find(one.analysis))
                for (const int type : offered->infoTypes)
                    if (catalog_.infoTypes[type].Asks(row) && !row.analyses.contains(one.analysis))
                        row.analyses << one.analysis;
    }
    ShowRows();
}

void LabAddInfoPage::AddInfoTypesForAnalysis(const TAnaCataRec &analysis)
{
    StrGrAddInfo->CommitCell();
    for (const int place : analysis.infoTypes) {
        const TZVAddInfoType &type = catalog_.infoTypes[place];
        auto row = std::ranges::find_if(rows_, std::bind_front(&TZVAddInfoType::Asks, &type));      // nobody is asked the same twice
        if (row == rows_.end())
            row = rows_.insert(row, type);
        if (!row->analyses.contains(analysis.analysis))
            row->analyses << analysis.analysis;
    }
    ShowRows();
}

void LabAddInfoPage::RemoveAnalysisFromAddInfo(const QString &analysis)
{
    StrGrAddInfo->CommitCell();
    std::erase_if(rows_, [&](const TZVAddInfoType &row) { return row.analyses == QStringList{analysis}; });
    for (TZVAddInfoType &row : rows_)
        row.analyses.removeAll(analysis);
    ShowRows();
}

bool LabAddInfoPage::CheckDates()
{
    for (int row = 0; row < int(rows_.size()); ++row)
        if (rows_[row].GetKind() == TZVAddInfoType::Date && !CheckDateCell(*StrGrAddInfo, StrGrAddInfo->GetRow(row), colValue))
            return false;
    return true;
}

void LabAddInfoPage::ShowRows()
{
    const int current = StrGrAddInfo->GetSelectedRow();
    StrGrAddInfo->Clear();
    for (const TZVAddInfoType &info : rows_)
        StrGrAddInfo->AddRow(0, false, info.Title(rows_))->GetCell(colValue)->SetText(info.DisplayValue());
    StrGrAddInfo->SetSelectedRow(std::max(0, std::min(current, int(rows_.size()) - 1)));
    ShowAddInfoDetails();
    emit RowsChanged();
}

void LabAddInfoPage::ShowAddInfoDetails()
{
    const int current = StrGrAddInfo->GetSelectedRow();
    const TZVAddInfoType info = current >= 0 && current < int(rows_.size()) ? rows_[current] : TZVAddInfoType();
    lblInfoName->setText(info.name);
    lblInfoCode->setText(info.code);
    lblInfoUnit->setText(info.limitUnit);
    lblInfoRange->setText(JoinFilled({info.limitLow.trimmed(), info.limitHigh}, " - "));
}

void LabAddInfoPage::TakeValue(TZVTreeListRow *row)
{
    TZVAddInfoType &info = rows_[row->GetIndex()];
    if (!IsOutOfRange(info, row->GetText(colValue))
        || MessageDlgHelp(tr("Stated value is out of range. Do you want to proceed?"), mtConfirmation, mbYes | mbNo, {}, mbNo) == mrYes)
        info.SetDisplayValue(row->GetText(colValue));
    row->GetCell(colValue)->SetText(info.DisplayValue());
}

// The hint of a row tells which analyses ask for it.
bool LabAddInfoPage::eventFilter(QObject *object, QEvent *event)
{
    const auto *const hint = event->type() == QEvent::ToolTip ? static_cast<QHelpEvent *>(event) : nullptr;
    const QModelIndex cell = hint ? StrGrAddInfo->SubTreeList->indexAt(hint->pos()) : QModelIndex();
    if (cell.column() != colName)
        return QWidget::eventFilter(object, event);
    const TZVAddInfoType &info = rows_[cell.row()];
    QToolTip::showText(hint->globalPos(), Qt::convertFromPlainText(info.name + '\n' + info.analyses.join('\n')), StrGrAddInfo);
    return true;
}

#include "moc_order_analyses.cpp"
