#include "modules/lab/order/order_overview.h"
#include "controls/richtext/richpreview.h"
#include "modules/lab/lab_codes.h"
#include "modules/lab/result/result_view.h"

namespace {
using Order = ListedLabOrder;

QList<Column<Order>> OrderColumns(std::function<int(const Order &)> signImage)
{
    using List = TfrmLabOrderOverView;
    const auto none = [](const Order &) { return QString(); };
    const ImageList *const images = &ImageModule2().Common_Images16;
    return {{"DataDate", List::tr("Date"), 80, &Order::dataDate, [](const Order &o) { return ShownText(o.dataDate.ToQDate()); }},
            Column<Order>("Priority", List::tr("Prio"), 30, &Order::priority, none)
                .Images(images, [](const Order &o) { return o.priority == CoExamCodes::urgent ? lpUrgent : -1; }),
            {"AddressName", List::tr("Order to"), 170, &Order::addressName},
            Column<Order>("ResultCount", List::tr("Res"), 30, &Order::resultCount, none)
                .Images(images, [](const Order &o) { return o.resultCount ? lpAnswered : -1; }),
            Column<Order>("OwnedBy", List::tr("Init"), 30, &Order::ownedBy, [](const Order &o) { return InitialsOf(o.ownedBy); }).ByText(),
            Column<Order>("Sign", List::tr("Sign"), 30, &Order::signedBy, none).Images(&ImageModule2().Common_Sign14, std::move(signImage)),
            Column<Order>("Comment", List::tr("Comment"), 200, &Order::comment, [](const Order &o) { return o.comment.simplified(); }).AutoWidth()};
}

int SignedImage(const Order &order)
{
    constexpr int neverSigned = 3;
    const int state = GetSignStateImageIndex(order.version, order.firstSignedVersion, order.signedBy.value, false);
    return state == neverSigned ? -1 : state;
}
}

TfrmLabOrderOverView::TfrmLabOrderOverView(QWidget *parent) : RecordOverview(parent, tr("Lab orders"))
{
    helpContext = 4001;
    SetColumns(OrderColumns([this](const ListedLabOrder &row) { return SignImage(row); }));
    ShowSlidePanel(ui::column(DateOrder("rdoDateDesc", "rdoDateAscending"), ui::stretch()));

    OfferResultModes(ToolBar(), AddTool("btnNewResult", tr("New res&ult"), "labresult", [] {}, ttNew, "btnDelete"), "mitSimple", "mitFull",
                     [this](const QString &mode) {
        OpenFrame(mcNew, vsNew, DataRowID(-1), mode + QString(":DataRowId|%1").arg(Current() ? Current()->id.value : -1));
    });
}

void TfrmLabOrderOverView::Print()
{
    const QList<DataRow> ticked = CheckedRows();
    PrintCards(int(ticked.size()), [&](int i, bool direct) { return Module().PrintLabOrder(Module().GetRow(ticked[i].id), direct); }, [this] {
        RecordRows all = LoadRows();
        all.SetSort(order);
        Module().PrintOrderList(all);
    });
}

TZVOrderLinc::TZVOrderLinc(QWidget *owner, TZVLabData &lab)
    : TZVStoredPosForm(owner, "ZVOrderLinc"), lab_(lab), preview_(new TfrmDataRowPreViewRich), ZVPreViewSlide1(new TZVPreViewSlide(ScrollPreview(preview_))),
      orders_(TreeList, OrderColumns(SignedImage), &Order::id)
{
    setWindowTitle(tr("Link to order"));
    helpContext = HelpContext(4011);
    TreeList->setObjectName("TreeList");
    TreeList->SubTreeList->setFrameShape(QFrame::StyledPanel);
    ZVPreViewSlide1->setObjectName("ZVPreViewSlide1");
    auto *const list = new QWidget;
    list->setLayout(ui::areas(TreeList, ZVPreViewSlide1));
    setLayout(ui::column(list, ButtonRow({.onOK = [this] {
        if (const Order *const order = orders_.Current())
            SelectedOrderID = order->id;
        return true;
    }, .okName = "btnOk"})));
    resize(620, 420);
    ZVPreViewSlide1->SetAutoHeight(50, 80);

    orders_.look = [caseBook = lab.GetParty()->GetCaseBookID()](const Order &order, TZVTreeListRow &row) { row.SetEnabled(order.caseBookID == caseBook); };
    orders_.Load(FromRows<Order>(lab.GetRows()));
    TreeList->SelectFirstRow();
    TreeList->SubTreeList->SetSelectRowTimer(true);
    on(TreeList->SubTreeList, &TZVCustomcxTreeList::SelectRow, this, &TZVOrderLinc::UpdatePreview);
    on(ZVPreViewSlide1, &TZVPreViewSlide::ChangeState, this, &TZVOrderLinc::UpdatePreview);
    on(TreeList->SubTreeList, &TZVCustomcxTreeList::KeyDown, this, [](QKeyEvent *key) {
        if (key->key() == Qt::Key_Return || key->key() == Qt::Key_Enter)
            key->accept();                              // a link is made by OK alone
    });
    ZVPreViewSlide1->PreViewButton->SetMiniMized(false);        // only their analyses tell two orders of one day apart
}

void TZVOrderLinc::UpdatePreview()
{
    if (const Order *const order = orders_.Current(); order && !ZVPreViewSlide1->PreViewButton->GetMiniMized())
        lab_.FillPreview(*preview_, order->id);
    else
        preview_->ClearPreview();
}

#include "moc_order_overview.cpp"
