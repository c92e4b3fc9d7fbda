#include "modules/national_billing/bills/bill_lines.h"
#include "controls/fields/termeditors.h"
#include "controls/fields/timepicker.h"
#include "controls/lists/celltext.h"
#include "controls/lists/rowmodel.h"
#include "core/base/dates.h"
#include "modules/national_billing/bills/economydk_utils.h"

namespace {
QString MoneyCell(std::optional<Amount> amount)
{
    return amount ? MoneyText(*amount) : QString();
}

std::optional<Amount> UnlessZero(Amount amount, bool evenZero = false)
{
    return amount || evenZero ? std::optional(amount) : std::nullopt;
}

// What is stored and summed is what the cells show.
void RoundAmounts(DkPatientArticle &line)
{
    for (std::optional<Amount> *amount : {&line.reimbursement, &line.patientFee, &line.benefitValue})
        if (*amount)
            *amount = RoundMoney(**amount);
    line.alternativeFee = RoundMoney(line.alternativeFee);
}

bool IsReimbursed(const DkPatientArticle &line)
{
    return bool(line.reimbursement.value_or(Amount()));
}

bool HasBenefit(const DkPatientArticle &line)
{
    return IsReimbursed(line) || line.benefitValue.value_or(Amount()) != line.patientFee.value_or(Amount());
}

// Without the benefit the patient also pays what the insurance would have paid.
void ApplyBenefit(DkPatientArticle &line, bool on)
{
    const Amount whole = line.reimbursement.value_or(Amount()) + line.patientFee.value_or(Amount());
    line.reimbursement = on ? UnlessZero(whole - line.benefitValue.value_or(Amount())) : std::nullopt;
    line.patientFee = on ? line.benefitValue : UnlessZero(whole);
    std::swap(line.alternativeFee, line.otherFee);          // the tick may come back
}

DateTime ThisMinute()
{
    const DateTime now = Now();
    return DateTime(now.ToQDate(), QTime(now.ToQTime().hour(), now.ToQTime().minute()));
}

// Its entries stand in the columns of the grid above it.
class ArticleMenu : public QMenu {
public:
    ArticleMenu(QWidget *owner, const QList<int> &widths) : QMenu(owner), widths_(widths)
    {
        setObjectName("ppmArticles");
        setAttribute(Qt::WA_DeleteOnClose);
        setMinimumWidth(std::accumulate(widths.begin(), widths.end(), 0));
    }
    QAction *AddCells(const QStringList &cells)
    {
        QAction *const action = addAction(" ");
        action->setData(cells);
        return action;
    }

private:
    void paintEvent(QPaintEvent *event) override
    {
        QMenu::paintEvent(event);
        QPainter painter(this);
        painter.setPen(Look().text);
        for (QAction *const action : actions()) {
            QRect cell = actionGeometry(action);
            if (!cell.intersects(event->rect()))
                continue;
            const QStringList cells = action->data().toStringList();
            for (int column = 0, left = 0; column < cells.size(); left += widths_[column++]) {
                cell.setRect(left + 4, cell.top(), widths_[column] - 10, cell.height());
                const bool isNumber = column == DkBillLines::clNo || column >= DkBillLines::clReimbursement;
                if (column == DkBillLines::clText)      // over the cells that a line gets only when it is added
                    cell.setWidth(std::accumulate(&widths_[column], &widths_[DkBillLines::clReimbursement], -10));
                PaintCellText(&painter, this, cell, isNumber ? Qt::AlignRight : Qt::AlignLeft, cells[column]);
            }
        }
    }
    const QList<int> widths_;
};
}

DkBillLines::DkBillLines(std::function<Head()> head) : sgArticles(new CheckedGrid), head_(std::move(head)), sgTotal(ui::title({}))
{
    sgArticles->setObjectName("sgArticles");
    sgArticles->AddColumn(tr("No"), 40).SetAlignment(1).SetInput(CellInput::OfLength(7));
    sgArticles->AddColumn(tr("Code"), 48).SetInput(CellInput::OfLength(8));
    sgArticles->AddColumn(tr("Text"), 100).SetAutoWidth(true).SetInput(CellInput::OfLength(33));
    sgArticles->AddColumn(tr("Benefit"), 40).SetAlignment(2).SetInput(CellInput::Tick);
    sgArticles->AddColumn(tr("Date"), 68).SetInput(CellInput::Date);
    sgArticles->AddColumn(tr("Time"), 44).SetInput(CellInput::Time);
    sgArticles->AddColumn(tr("Quantity"), 48).SetAlignment(1).SetInput(CellInput::Masked("\\d{0,4}"));
    sgArticles->AddColumn(tr("Reimbursement"), 68).SetAlignment(1);
    sgArticles->AddColumn(tr("PatientFee"), 68).SetAlignment(1);
    sgArticles->AddColumn(tr("AlternativeFee"), 68).SetInput(CellInput::Amount);
    sgArticles->AddColumn(tr("IncludingTax"), 68).SetAlignment(1);
    sgArticles->AddColumn(tr("Sign"), 36).SetInput(CellInput::SingleValue);
    sgArticles->OnCanEdit = [this](const TZVTreeListRow *row, int column, CellInput &input) { return MayEdit(row->GetIndex(), column, input); };
    sgArticles->OnValidate = [this](int row, int column, const QString &text) { return Validate(row, column, text); };
    sgArticles->OnDeleteRow = [this](int row) { Delete(row); };
    // The list would open the first cell of the row that takes a text: an amount typed over another one became the quantity.
    on(sgArticles->SubTreeList, &TZVCustomcxTreeList::KeyDown, this, [this](QKeyEvent *key) {
        CellInput input;
        const int row = sgArticles->GetSelectedRow();
        if (row >= Count() || key->text().isEmpty() || !key->text()[0].isPrint())
            return;
        const bool ticks = key->key() == Qt::Key_Space && sgArticles->GetColumn(clBenefit)->GetVisible() && MayEdit(row, clBenefit, input);
        if (!ticks && !MayEdit(row, sgArticles->SubTreeList->currentIndex().column(), input))
            key->accept();
    });
    sgArticles->SubTreeList->setFrameShape(QFrame::StyledPanel);
    sgArticles->setMinimumHeight(150);
    on(sgArticles, &TZVTreeList::Modified, this, [this] {
        if (sgArticles->GetSelectedRow() < Count())     // what is being searched for is not part of the bill yet
            emit Changed();
    });
    sgTotal->setObjectName("sgTotal");
    setLayout(ui::areas(sgArticles, ui::buttons(ui::title(tr("Total")), sgTotal)));
    setFocusProxy(sgArticles);
}

void DkBillLines::SetLines(std::vector<DkPatientArticle> lines)
{
    sgArticles->CancelCell();
    if (users_.empty())
        users_ = TEconomyDk::GetUnitUsers(FrameData()->unitID);
    lines_ = std::move(lines);
    std::ranges::for_each(lines_, RoundAmounts);
    Show();
    GoToEntryRow();
}

// An article that has another day than the bill keeps it, also while the bill passes that day.
void DkBillLines::MoveDay(DateTime from, DateTime to)
{
    for (DkPatientArticle &line : lines_) {
        line.hasOwnDay |= line.dataDate.Day() != from;
        if (from != to && !line.hasOwnDay) {
            line.dataDate = DateTime(to.ToQDate(), line.dataDate.ToQTime());
            if (to == Today())
                line.dataDate = std::min(line.dataDate, ThisMinute());
        }
    }
    Show();
}

void DkBillLines::GoToEntryRow()
{
    sgArticles->GoTo(Count(), clNo);
}

void DkBillLines::ShowColumnsOf(const DkAgreement &agreement)
{
    sgArticles->GetColumn(clBenefit)->SetVisible(agreement.showBenefit);
    sgArticles->GetColumn(clDate)->SetVisible(agreement.showDate);
    sgArticles->GetColumn(clTime)->SetVisible(agreement.showDate);
    sgArticles->FitColumns();
}

DkBillLines::Sums DkBillLines::Totals() const
{
    Sums sums;
    for (const DkPatientArticle &line : lines_) {
        if (line.reimbursement)
            sums.reimbursement = sums.reimbursement.value_or(Amount()) + line.OfAll(*line.reimbursement);
        if (line.patientFee)
            sums.patientFee = sums.patientFee.value_or(Amount()) + line.OfAll(*line.patientFee);
        sums.excludingTax += line.OfAll(line.Fee());
        sums.includingTax += line.OfAll(line.FeeWithTax());
    }
    return sums;
}

PatientCardStatus DkBillLines::CardStatus() const
{
    for (const DkPatientArticle &line : lines_)
        if (const PatientCardStatus status = ArticleCategoryCode(line.patientCardCategory); status != pcsUnknown)
            return status;
    return pcsUnknown;
}

// The rows are written over, not made anew: one of their cells may still be open.
void DkBillLines::Show()
{
    while (sgArticles->GetRowCount() > Count() + 2)
        sgArticles->DeleteRow(0);
    while (sgArticles->GetRowCount() < Count() + 2)
        sgArticles->AddRow();
    const auto write = [this](int index, const QStringList &cells) {
        TZVTreeListRow *const row = sgArticles->GetRow(index);
        for (int column = clNo; column <= clSign; ++column)
            row->GetCell(column)->SetText(cells.value(column, ""));
        row->GetFont().bold = index > Count();
        row->SetColor(index > Count() ? Look().heading : QColor());
    };
    for (int index = 0; const DkPatientArticle &line : lines_)
        write(index++, {QString::number(line.articleNr), line.articleCode, line.articleText, HasBenefit(line) ? TickText(IsReimbursed(line)) : "",
                        DateToDisplayString(false, line.dataDate), TimeToShortString(line.dataDate), ShownText(line.quantity),
                        MoneyCell(line.reimbursement), MoneyCell(line.patientFee), MoneyCell(UnlessZero(line.alternativeFee)),
                        MoneyCell(UnlessZero(line.FeeWithTax(), line.patientFee.has_value())), FrameData()->GetUser(line.responsible).initial});
    write(Count(), {});
    const Sums sums = Totals();
    QStringList footer(clSign + 1, "");
    footer[clNo] = tr("Sum");
    footer[clReimbursement] = MoneyCell(sums.reimbursement);
    footer[clPatientFee] = MoneyCell(sums.patientFee);
    footer[clAlternativeFee] = sums.excludingTax == sums.patientFee.value_or(Amount()) ? "" : MoneyText(sums.excludingTax);
    footer[clIncludingTax] = MoneyCell(UnlessZero(sums.includingTax, sums.patientFee.has_value()));
    write(Count() + 1, footer);
    sgTotal->setText(MoneyText(sums.excludingTax + sums.reimbursement.value_or(Amount())));
}

// Who did it comes first. Colleagues with the same initials are told apart by their names.
QList<std::pair<QString, UserDataID>> DkBillLines::Signers(const DkPatientArticle &line) const
{
    const TZVPerson &present = FrameData()->GetUser(line.responsible);
    QList<std::pair<QString, UserDataID>> signers{{present.initial, line.responsible}};
    for (const DkUser &user : users_) {
        const bool isTaken = std::ranges::any_of(signers, [&](const auto &signer) { return signer.first == user.initial; });
        if (user.userID != present.userID)
            signers.emplaceBack(isTaken ? user.initial + ", " + user.name : user.initial, user.userDataID);
    }
    return signers;
}

bool DkBillLines::MayEdit(int row, int column, CellInput &input) const
{
    if (row < 0 || row >= Count() || column <= clText)
        return row == Count() && column <= clText;
    const DkPatientArticle &line = lines_[row];
    if (column == clSign)
        for (const auto &signer : Signers(line))
            input.values << signer.first;
    switch (column) {
    case clBenefit:
        return HasBenefit(line);
    case clAlternativeFee:
        return line.patientFee.has_value();
    default:
        return column <= clQuantity || column == clSign;
    }
}

bool DkBillLines::Validate(int row, int column, const QString &text)
{
    if (row >= Count())
        return LookUp(column, text.trimmed());
    const DkPatientArticle before = lines_[row];
    auto refused = qScopeGuard([&] { lines_[row] = before; });      // also when its sums are too large to be counted
    if (!Change(lines_[row], column, text))
        return false;
    Totals();
    refused.dismiss();
    Show();
    emit Changed();
    return true;
}

bool DkBillLines::Change(DkPatientArticle &line, int column, const QString &text) const
{
    switch (column) {
    case clBenefit:
        ApplyBenefit(line, IsTickText(text));
        return true;
    case clDate:
    case clTime: {
        DateTime day = line.dataDate.Day();
        QTime time = line.dataDate.ToQTime();
        if (!(column == clDate ? TryParseDate(text, day) : TZVTimePicker::TryReadTyped(text, time)))
            return false;
        if (DateTime(day.ToQDate(), time) > Now())
            throw Error(tr("Date and time in the future is not allowed"));
        line.dataDate = DateTime(day.ToQDate(), time);
        line.hasOwnDay = false;         // until the bill moves and it has another one
        return true;
    }
    case clQuantity:
        line.quantity = ReadAmount(text).value_or(Amount()).ToDouble();
        return line.quantity > 0;
    case clAlternativeFee:
        line.alternativeFee = RoundMoney(ReadAmount(text).value_or(Amount()));
        return text.isEmpty() || ReadAmount(text);
    default:
        for (const auto &[name, user] : Signers(line))
            if (name == text)
                return line.responsible = user, true;
        return false;
    }
}

bool DkBillLines::LookUp(int column, QString text)
{
    if (text.isEmpty())
        return Show(), true;
    const Head head = head_();
    if (head.inconvenienceCode.isEmpty())
        throw Error(tr("InconvienienceCode is missing"));
    if (!head.responsible)
        throw Error(tr("User is missing."));
    if (column == clText && !HasWildcard(text))
        text += '%';
    std::vector<DkPatientArticle> found = column == clNo     ? TEconomyDk::FindArticlesByNr(text, head.inconvenienceCode, head.speciality)
                                          : column == clCode ? TEconomyDk::FindArticlesByCode(text, head.inconvenienceCode, head.speciality)
                                                             : TEconomyDk::FindArticlesByText(text, head.inconvenienceCode, head.speciality);
    if (found.empty()) {
        MessageDlgDefault(tr("No such ArticleCode or ArticleNr"), mtInformation, mbOK);
        return false;
    }
    if (found.size() > 1 || HasWildcard(text)) {
        // Enter takes the first one, so a text that was typed whole goes before those that only begin so.
        std::ranges::stable_partition(found, [&](const DkPatientArticle &line) { return !text.compare(line.articleText + '%', Qt::CaseInsensitive); });
        sgArticles->Afterwards([this, found] { OfferChoice(found); });
        return false;
    }
    Add(found.front());
    sgArticles->Afterwards([this] { GoToEntryRow(); });
    return true;
}

void DkBillLines::OfferChoice(const std::vector<DkPatientArticle> &found)
{
    GoToEntryRow();
    const TZVCustomcxTreeList *const grid = sgArticles->SubTreeList;
    QList<int> widths;
    for (int column = clNo; column <= clPatientFee; ++column)
        widths << grid->columnWidth(column);
    auto *const menu = new ArticleMenu(this, widths);
    for (const DkPatientArticle &line : found) {
        const QAction *const item = menu->AddCells({QString::number(line.articleNr), line.articleCode, line.articleText, {}, {}, {}, {},
                                                    MoneyCell(line.reimbursement), MoneyCell(line.patientFee)});
        on(item, &QAction::triggered, this, [this, line] {
            Add(line);
            setFocus();
            GoToEntryRow();
        });
    }
    menu->popup(grid->viewport()->mapToGlobal(grid->visualRect(grid->currentIndex()).bottomLeft()));
    menu->setActiveAction(menu->actions().first());
}

void DkBillLines::Add(DkPatientArticle line)
{
    const Head head = head_();
    line.dataDate = head.billDate.Day() == Today() ? ThisMinute() : head.billDate;
    line.quantity = 1;
    line.responsible = head.responsible;
    line.benefitValue = line.patientFee;
    line.created = Now();
    line.createdBy = FrameData()->user.userDataID;
    RoundAmounts(line);
    lines_.push_back(line);
    Show();
    emit Added();
    emit Changed();
}

void DkBillLines::Delete(int row)
{
    if (row >= Count() || MessageDlgDefault(tr("Delete row with code %s?").replace("%s", lines_[row].articleCode), mtConfirmation, mbYes | mbNo) != mrYes)
        return;
    lines_.erase(lines_.begin() + row);
    Show();
    sgArticles->GoTo(row, clNo);
    emit Changed();
    emit Deleted();
}

#include "moc_bill_lines.cpp"
