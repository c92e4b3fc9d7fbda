#include "frames/atcpicker.h"
#include "controls/layout.h"
#include "controls/lists/fillanew.h"
#include "controls/lists/rowmodel.h"
#include "controls/lists/selectfound.h"
#include "core/base/record.h"
#include "core/facade/prescriptions/atccode.h"
#include "core/session/framedata.h"

namespace {
struct AtcCode {
    QString code, description, group;
    int number = 0;                 // in the register
    static constexpr auto Fields() { return std::tuple{Field{"AtcCode", &AtcCode::code}, Field{"Description", &AtcCode::description}}; }
};
}

struct TfrmATC::List {
    List(TZVTreeList *list, const QList<Column<AtcCode>> &columns) : rows(list, columns, &AtcCode::number) {}
    std::vector<AtcCode> all;
    RowModel<AtcCode> rows;
};

TfrmATC::TfrmATC(QWidget *owner) : TZVStoredPosForm(owner, "frmATC"), pages_(new QTabWidget), found_(new TZVTreeList), register_(new TZVTreeList)
{
    using namespace ui;
    setWindowTitle(tr("ATC-codes"));
    helpContext = HelpContext(17);
    edtCode_ = static_cast<QLineEdit *>(MakeField("edtCode", {}, QMetaType::fromType<QString>(), Wide::Code));
    edtDesc_ = static_cast<QLineEdit *>(MakeField("edtDesc", {}, QMetaType::fromType<QString>()));
    found_->setObjectName("ZVDBGrid1");
    register_->setObjectName("ZVTreeList1");
    auto *const search = new QWidget, *const tree = new QWidget;
    search->setLayout(column(row(line(tr("&Code:"), edtCode_), line(tr("&Description:"), edtDesc_)), found_));
    tree->setLayout(column(register_));
    pages_->addTab(search, tr("&Search"));
    pages_->addTab(tree, tr("ATC &register"));
    setLayout(column(pages_, ButtonRow({.onOK = [this] { return Choose(); }})));
    if (!PositionRestored())
        resize(720, 480);

    list_ = std::make_unique<List>(found_, QList<Column<AtcCode>>{{"AtcCode", tr("ATC-code"), 70, &AtcCode::code},
                                                                  Column<AtcCode>("Description", tr("Description"), 170, &AtcCode::description).AutoWidth(),
                                                                  {"Group", tr("Group"), 150, &AtcCode::group}});
    register_->AddColumn(tr("ATC-code"), 130);
    register_->AddColumn(tr("Description"), 200).SetAutoWidth(true);
    on(edtCode_, &QLineEdit::textChanged, this, &TfrmATC::Search);
    on(edtDesc_, &QLineEdit::textChanged, this, &TfrmATC::Search);
    on(register_->SubTreeList, &TZVCustomcxTreeList::Expanding, this, &TfrmATC::LoadLevel);
    on(pages_, &QTabWidget::currentChanged, this, [this](int page) { OKButton()->setEnabled(page == 1 || found_->GetRowCount()); });
    for (TZVTreeList *const list : {found_, register_})
        on(list->SubTreeList, &TZVCustomcxTreeList::RowDblClick, OKButton(), &QPushButton::click);
}

TfrmATC::~TfrmATC() = default;

void TfrmATC::showEvent(QShowEvent *event)
{
    TZVStoredPosForm::showEvent(event);
    if (!std::exchange(isLoaded_, true))
        guarded(this, [this] { Load(); });
}

void TfrmATC::Load()
{
    const WaitCursor wait;
    FindAnew(*found_, [this] { list_->all = FromRows<AtcCode>(CoATCCode::CreateRemote(host_)->GetATCCodes(ticket_, 0)); });
    AtcCode group;                  // "Sulfonamides" are diuretics in one, and antibiotics in another
    for (int i = 0; AtcCode &atc : list_->all) {
        if (atc.code.size() == 1)
            group = atc;
        if (atc.code.startsWith(group.code))
            atc.group = group.description;
        atc.number = i++;
    }
    Search();
    LoadLevel(nullptr);
    edtCode_->setFocus();
}

void TfrmATC::Search()
{
    const QString code = edtCode_->text().trimmed(), description = edtDesc_->text().trimmed();
    std::vector<AtcCode> found;
    std::copy_if(list_->all.begin(), list_->all.end(), std::back_inserter(found), [&](const AtcCode &atc) {
        return atc.code.startsWith(code, Qt::CaseInsensitive) && atc.description.contains(description, Qt::CaseInsensitive);
    });
    const bool isWholeName = std::ranges::any_of(found, [&](const AtcCode &atc) { return !atc.description.compare(description, Qt::CaseInsensitive); });
    list_->rows.Load(std::move(found));
    // A group stands before what belongs to it. A warning for "penicillin" means all of them, not the first group that begins so.
    SelectFound(*found_, isWholeName ? description : QString(), {1});
    OKButton()->setEnabled(pages_->currentIndex() == 1 || found_->GetRowCount());
}

void TfrmATC::LoadLevel(TZVTreeListRow *row)
{
    if (row && row->GetChildCount())
        return;
    const std::vector<AtcCode> codes = FromRows<AtcCode>(CoATCCode::CreateRemote(host_)->GetATCCode(ticket_, row ? row->GetText(0) : QString()));
    const UpdateLock lock(register_);
    for (const AtcCode &atc : codes) {
        TZVTreeListRow *const below = row ? row->AddChild(atc.code) : register_->AddRow(0, false, atc.code);
        below->GetCell(1)->SetText(atc.description);
        below->SetHasChildren(atc.code.size() < 7);
    }
    if (row)
        row->SetHasChildren(!codes.empty());
}

bool TfrmATC::Choose()
{
    const TZVTreeListRow *const row = (pages_->currentIndex() == 1 ? register_ : found_)->GetFocusedRow();
    if (!row)
        return false;
    code_ = row->GetText(0).trimmed();
    description_ = row->GetText(1).trimmed();
    return true;
}

#include "moc_atcpicker.cpp"
