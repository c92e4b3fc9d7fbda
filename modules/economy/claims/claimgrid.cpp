#include "modules/economy/claims/claimgrid.h"
#include "controls/fields/termeditors.h"
#include "controls/lists/fillanew.h"
#include "controls/lists/rowmodel.h"
#include "core/base/dates.h"
#include "core/session/framedata.h"
#include "modules/economy/session/economyfunctions.h"

struct ClaimGrid::Description {
    Column<EcClaim> column;
    std::function<bool(const EcClaim &)> tick = {};
};

const ClaimGrid::Description &ClaimGrid::Describe(Kind kind)
{
    using C = EcClaim;
    using Col = Column<C>;
    const auto ticked = [](const QString &caption, const std::function<bool(const C &)> &tick) {
        return Description{Col({}, caption, 24, &C::id, [tick](const C &c) { return tick(c) ? tr("Yes") : tr("No"); }).ByText(), tick};
    };
    const auto day = [](const QString &caption, DateTime C::*member) {
        return Col({}, caption, 66, member, [member](const C &c) { return DateToDisplayString(false, c.*member); });
    };
    const auto money = [](const QString &caption, Amount C::*member, std::optional<bool> ackumulate = {}) {
        return Col({}, caption, 56, member, [=](const C &c) { return ackumulate.value_or(c.ackumulate) == c.ackumulate ? NumberText(c.*member) : QString(); });
    };
    static const Description all[] = {
        ticked(tr("Canc"), &C::cancelled),
        {Col({}, tr("Claim ID"), 40, &C::id)},
        ticked(tr("Prel"), &C::IsUnconfirmed),
        {Col({}, tr("Resp. care provider"), 80, &C::ownedBy, [](const C &c) { return GetUserName(c.ownedBy); }).ByText()},
        {Col({}, tr("Specialty"), 76, &C::ecUnitName, [](const C &c) { return QString("%1 (%2)").arg(c.ecUnitName, QString::number(c.ecUnitID)); })},
        {Col({}, tr("Art no"), 36, &C::articleCode)},
        {Col({}, tr("Article"), 80, &C::articleName)},
        {Col({}, tr("Ver"), 20, &C::version)},
        {Col({}, tr("Lvl"), 20, &C::level)},
        {money(tr("Ack"), &C::reimbursement, true)},
        {money(tr("No ack"), &C::reimbursement, false)},
        ticked(tr("Net reimbursement"), &C::net),
        {money(tr("Fee"), &C::fee)},
        {money(tr("Claim"), &C::claimed)},
        {Col({}, tr("U"), 26, &C::units)},
        {day(tr("Paym date"), &C::paid)},
        {Col({}, tr("Payment"), 40, &C::number)},
        {Col({}, tr("Patient"), 110, &C::patientName)},
        {Col({}, tr("Code number"), 82, &C::codeNumber)},
        {day(tr("Created"), &C::created)},
        ticked(tr("Dia"), [](const C &c) { return !c.diagnoseCode.isEmpty() && !c.diagnosisGone; }),
    };
    return all[kind];
}

ClaimGrid::ClaimGrid(const QList<Shown> &columns)
{
    setObjectName("cxGrid1TableViewClaims");
    for (const auto &[kind, caption] : columns) {
        const Description &description = Describe(kind);
        kinds_ << kind;
        TZVTreeListColumn &column = AddColumn(caption.isEmpty() ? description.column.caption : caption, description.column.width);
        column.SetAlignment(description.column.alignment);
        if (description.tick)
            column.SetInput(CellInput::Tick);
    }
    SetReadOnly(true);
    OnCanEdit = [](const TZVTreeListRow *row, int, CellInput &) { return row->GetData() >= 0; };

    // The list's own sorting would take the sums away from their groups.
    SubTreeList->SetSortByHeader(false);
    QHeaderView *const header = SubTreeList->header();
    on(SubTreeList, &TZVCustomcxTreeList::ColumnHeaderClick, this, [this, header](int column) {
        descending_ = std::exchange(order_, kinds_[column]) == kinds_[column] && !descending_;
        Fill();
        header->setSortIndicatorShown(true);
        header->setSortIndicator(column, descending_ ? Qt::DescendingOrder : Qt::AscendingOrder);
    });
    header->setContextMenuPolicy(Qt::CustomContextMenu);
    on(header, &QWidget::customContextMenuRequested, this, &ClaimGrid::OfferGrouping);
}

void ClaimGrid::OfferGrouping(QPoint at)
{
    QMenu menu(this);
    if (const int column = SubTreeList->header()->logicalIndexAt(at); column >= 0)
        on(menu.addAction(tr("Group by this column")), &QAction::triggered, this, [this, column] { GroupBy(kinds_[column]); });
    if (group_)
        on(menu.addAction(tr("Remove grouping")), &QAction::triggered, this, [this] { GroupBy({}); });
    menu.exec(SubTreeList->header()->mapToGlobal(at));
}

void ClaimGrid::Show(EcClaims claims)
{
    const bool wasEmpty = !HasRecords();
    claims_ = std::move(claims);
    Fill();
    if (wasEmpty)
        SelectFirstRow();
}

std::optional<EcClaim> ClaimGrid::Current() const
{
    const TZVTreeListRow *const row = GetFocusedRow();
    return row && row->GetData() >= 0 ? std::optional(claims_[row->GetData()]) : std::nullopt;
}

void ClaimGrid::SetVisible(Kind kind, bool on)
{
    GetColumn(int(kinds_.indexOf(kind)))->SetVisible(on);
}

void ClaimGrid::GroupBy(std::optional<Kind> kind)
{
    group_ = kind;
    GetColumn(0)->SetWidth(Describe(kinds_[0]).column.width + (kind ? 30 : 0));     // the rows of a group are indented
    Fill();
}

void ClaimGrid::Fill()
{
    std::vector<const EcClaim *> claims;
    for (const EcClaim &claim : claims_)
        claims.push_back(&claim);
    const auto sort = [&](Kind kind) {
        const std::vector<const EcClaim *> before = claims;
        std::ranges::transform(Describe(kind).column.order(before), claims.begin(), [&](int place) { return before[place]; });
    };
    if (order_)
        sort(*order_);
    if (descending_)
        std::ranges::reverse(claims);
    if (group_)
        sort(*group_);
    QStringList groups;
    QHash<QString, std::vector<const EcClaim *>> members;
    for (const EcClaim *const claim : claims) {
        // A sum is that of one person, not of all who share the name.
        const QString apart = group_ == Owner ? FrameData()->GetUser(claim->ownedBy).initial : group_ == Patient ? claim->codeNumber : QString();
        const QString group = group_ ? (Describe(*group_).column.text(*claim) + "  " + apart).trimmed() : QString();
        if (!members.contains(group))
            groups << group;
        members[group].push_back(claim);
    }

    FillAnew(*this, TagOf, [&] {
        const UpdateLock lock(this);
        Clear();
        for (const QString &group : groups) {
            TZVTreeListRow *const heading = group_ ? AddRow(0, true, GetColumn(int(kinds_.indexOf(*group_)))->GetCaption() + ": " + group) : nullptr;
            TClaimTotals totals;
            for (const EcClaim *const claim : members[group]) {
                TZVTreeListRow *const row = heading ? heading->AddChild() : AddRow();
                row->SetData(int(claim - claims_.data()));
                row->SetTag(claim->cancelled ? -claim->id : claim->id);      // the new version may stand beside it
                for (int column = 0; column < kinds_.size(); ++column)
                    if (const Description &shown = Describe(kinds_[column]); shown.tick)
                        row->SetTicked(column, shown.tick(*claim));
                    else
                        row->GetCell(column)->SetText(shown.column.text(*claim));
                AddClaimToTotals(*claim, totals);
            }
            if (heading) {
                heading->SetRowKind(rkGroup);
                AddSums(totals);
            }
        }
    });
}

// Beside the heading and not below it, so that they also show while the group is closed.
void ClaimGrid::AddSums(const TClaimTotals &totals)
{
    TZVTreeListRow *const row = AddRow();
    row->GetFont().bold = true;
    const std::pair<Kind, QString> sums[] = {{Article, QString::number(totals.claimCount)}, {Ack, NumberText(totals.ackumulatedReimb)},
                                             {NoAck, NumberText(totals.notAckumulatedReimb)}, {Fee, NumberText(totals.fee)},
                                             {Claimed, NumberText(totals.claimTotal)}};
    for (const auto &[kind, text] : sums)
        row->GetCell(int(kinds_.indexOf(kind)))->SetText(text);
}

#include "moc_claimgrid.cpp"
