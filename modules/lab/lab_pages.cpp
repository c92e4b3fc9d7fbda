#include "modules/lab/lab_pages.h"
#include "controls/fields/monthcalendar.h"
#include "controls/fields/termeditors.h"
#include "controls/lists/datecells.h"
#include "core/base/dates.h"
#include "core/session/ask.h"
#include "frames/addresses/addressformlist.h"

using namespace ui;

namespace {
enum { mcolMedication, mcolDosage, mcolStart, mcolEnd };

DateTime DateOf(const TZVTreeListRow *row, int column)
{
    DateTime date;
    return TryParseDate(row->GetText(column), date) ? date : EmptyDate;
}
}

TZVTreeList *FramedList(const char *name)
{
    auto *const list = new TZVTreeList;
    list->setObjectName(name);
    list->SubTreeList->setFrameShape(QFrame::StyledPanel);
    list->SubTreeList->SetSortByHeader(false);
    list->SubTreeList->setUniformRowHeights(false);         // "antibodies against ..." what stands at the end of a long name
    return list;
}

QWidget *TabPage(QLayout *contents)
{
    auto *const page = new QWidget;
    page->setLayout(contents);
    contents->setContentsMargins(8, 8, 8, 8);
    return page;
}

QFormLayout *CompactForm(Items rows)
{
    auto *const form = new QFormLayout;
    for (const Item &row : rows) {
        auto *const caption = new QLabel(row.caption);
        caption->setBuddy(row.widget ? row.widget : row.layout->itemAt(0)->widget());
        row.widget ? form->addRow(caption, row.widget) : form->addRow(caption, row.layout);
    }
    return form;
}

QLabel *OneLine(const char *name)
{
    auto *const label = MakeField<QLabel>(name);
    label->setWordWrap(false);
    label->setMinimumWidth(1);
    return label;
}

Item TwoLines(const Item &memo)
{
    memo.widget->setFixedHeight(2 * 24);
    memo.widget->setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Fixed);
    return memo;
}

void OnKeys(const TZVTreeList *list, const QList<int> &keys, std::function<void()> handler)
{
    on(list->SubTreeList, &TZVCustomcxTreeList::KeyDown, list->SubTreeList, [=](QKeyEvent *key) {
        if (!keys.contains(key->key()) || key->modifiers() & ~Qt::KeypadModifier)
            return;
        key->accept();
        handler();
    });
}

// The list then takes them as typed on after Enter, which means another cell.
void HoldCells(const TZVTreeList &list)
{
    emit list.SubTreeList->itemDelegate()->closeEditor(nullptr, QAbstractItemDelegate::NoHint);
}

QString CostText(Amount cost)
{
    return cost > Amount() ? MoneyText(cost) : QString();
}

void NeedDay(const TZVDropDownMonthCalendar *day, QWidget *time)
{
    const auto follow = [=] { time->setEnabled(!day->IsDateEmpty()); };
    on(day, &QLineEdit::textChanged, time, follow);
    follow();
}

LabUserBox::LabUserBox(const char *name)
{
    setObjectName(name);
    setMaxVisibleItems(20);
    setSizeAdjustPolicy(AdjustToMinimumContentsLengthWithIcon);
    setMinimumContentsLength(16);
    setSizePolicy(QSizePolicy::Fixed, QSizePolicy::Fixed);
}

void LabUserBox::LoadUsers(const TZVParty &party)
{
    clear();
    for (Recordset users = Ask(&ILab::GetLabUsers, FrameData()->unitID, party.GetCaseBookID()); !users.Eof(); users.Next())
        if (users.Bool("Active"))
            addItem(users.Text("Name"), users.Int("UserID"));
    setCurrentIndex(findData(party.workFor.userID.value));
}

void LabUserBox::SelectUser(UserDataID user)
{
    const TZVPerson person = FrameData()->GetUser(user);
    if (person.userID && findData(person.userID.value) < 0)
        addItem(person.name, person.userID.value);
    setCurrentIndex(findData(person.userID.value));
}

UserDataID LabUserBox::GetUser() const
{
    return currentIndex() < 0 ? UserDataID() : FrameData()->GetUserByUserID(UserID(currentData().toInt())).userDataID;
}

LabMedicationGrid::LabMedicationGrid(const QString &startCaption, const QString &endCaption)
{
    setObjectName("AdvGrMedi");
    SubTreeList->setFrameShape(QFrame::StyledPanel);
    SubTreeList->SetSortByHeader(false);
    AddColumn(tr("Medicin"), 120).SetAutoWidth(true).SetInput(CellInput::OfLength(100));
    AddColumn(tr("Dosage"), 80).SetInput(CellInput::OfLength(100));
    AddColumn(startCaption, 81).SetInput(CellInput::Date);
    AddColumn(endCaption, 81).SetInput(CellInput::Date);
    Show({});
    OnKeys(this, {Qt::Key_Down}, [this] {
        const int next = GetSelectedRow() + 1, column = SubTreeList->currentIndex().column();
        if (next == GetRowCount())
            AddRow();
        SetSelectedRow(next);
        SubTreeList->setCurrentIndex(SubTreeList->currentIndex().siblingAtColumn(std::max(0, column)));
    });
    SetOnPaste([this] {
        QKeyEvent press(QEvent::KeyPress, Qt::Key_V, Qt::ControlModifier);
        if (EditCell(GetFocusedRow(), std::max(0, SubTreeList->currentIndex().column())))
            if (QWidget *const cell = SubTreeList->indexWidget(SubTreeList->currentIndex()))
                QApplication::sendEvent(cell, &press);
    });
}

void LabMedicationGrid::Show(const std::vector<LabMedication> &medication)
{
    Clear();
    for (const LabMedication &one : medication) {
        TZVTreeListRow *const row = AddRow(0, false, one.medication);
        row->GetCell(mcolDosage)->SetText(one.dosage);
        row->GetCell(mcolStart)->SetText(DateToDisplayString(false, one.startDate));
        row->GetCell(mcolEnd)->SetText(DateToDisplayString(false, one.endDate));
    }
    if (medication.empty())
        AddRow();
    SelectFirstRow();
}

std::vector<LabMedication> LabMedicationGrid::Read() const
{
    std::vector<LabMedication> medication;
    for (const TZVTreeListRow *row = GetRow(0); row; row = row->GetNext()) {
        const LabMedication one{row->GetText(mcolMedication), row->GetText(mcolDosage), DateOf(row, mcolStart), DateOf(row, mcolEnd), row->GetIndex() + 1};
        if (!(one.medication + one.dosage).isEmpty() || !one.startDate.IsEmpty() || !one.endDate.IsEmpty())
            medication.push_back(one);
    }
    return medication;
}

bool LabMedicationGrid::CheckDates()
{
    for (TZVTreeListRow *row = GetRow(0); row; row = row->GetNext()) {
        if (!CheckDateCell(*this, row, mcolStart) || !CheckDateCell(*this, row, mcolEnd))
            return false;
        const DateTime end = DateOf(row, mcolEnd);
        if (!end.IsEmpty() && end < DateOf(row, mcolStart)
            && MessageDlgCaption(tr("Medication"), tr("End date i earlier than start date") + ".\n" + tr("Do You wish to continue?"), mtConfirmation,
                                 mbYes | mbNo, {}, mbNo) != mrYes) {
            SetSelectedRow(row->GetIndex());
            BringToFront(this);
            return false;
        }
    }
    return true;
}

LabCopyToPage::LabCopyToPage() : btnCopyToAddr(button("btnCopyToAddr", tr("Address..."))), btnCopyToRem(button("btnCopyToRem", tr("Remove")))
{
    using C = LabCopyTo;
    cxtlCopyTo->AddColumn(tr("Name"), 100).SetAutoWidth(true);
    setLayout(column(cxtlCopyTo, row(btnCopyToAddr, btnCopyToRem),
                     CompactForm({bind_("edtCTName", tr("Name:"), &C::name), bind_("edtCTReceiver", tr("Receiver:"), &C::receiver),
                                  bind_("edtCTAddr1", tr("Address 1:"), &C::address1), bind_("edtCTAddr2", tr("Address 2:"), &C::address2),
                                  bind_("edtCTZip", tr("Zip:"), &C::zipCode, Wide::Code), bind_("edtCTCity", tr("City:"), &C::city)})));
    layout()->setContentsMargins(8, 8, 8, 8);
    bind_.OnChanged(this, [this] { StoreCurrent(); });
    on(cxtlCopyTo->SubTreeList, &TZVCustomcxTreeList::FocusedNodeChanged, this, [this] { ShowCurrent(); });
    on(btnCopyToAddr, &QPushButton::clicked, this, &LabCopyToPage::btnCopyToAddrClick);
    on(btnCopyToRem, &QPushButton::clicked, this, &LabCopyToPage::btnCopyToRemClick);
    OnKeys(cxtlCopyTo, {Qt::Key_Delete}, [this] { btnCopyToRem->click(); });
    OnKeys(cxtlCopyTo, {Qt::Key_Down}, [this] {
        if (const int next = cxtlCopyTo->GetSelectedRow() + 1; next < cxtlCopyTo->GetRowCount())
            return cxtlCopyTo->SetSelectedRow(next);
        Append({});
        bind_.FieldOf(&C::name)->setFocus();
    });
    ShowCurrent();
}

void LabCopyToPage::Show(const Recordset &receivers)
{
    bind_.ApplySizes(receivers);
    cxtlCopyTo->Clear();
    receivers_ = FromRows<LabCopyTo>(receivers);
    for (const LabCopyTo &one : receivers_)
        cxtlCopyTo->AddRow(0, false, one.name);
    cxtlCopyTo->SelectFirstRow();
    ShowCurrent();
}

std::vector<LabCopyTo> LabCopyToPage::Read() const
{
    std::vector<LabCopyTo> written = receivers_;
    std::erase_if(written, [](const LabCopyTo &one) {
        return (one.name + one.receiver + one.address1 + one.address2 + one.zipCode + one.city).trimmed().isEmpty();
    });
    return written;
}

void LabCopyToPage::Append(LabCopyTo receiver)
{
    receiver.sortOrder = int(receivers_.size());
    receivers_.push_back(receiver);
    cxtlCopyTo->SetSelectedRow(cxtlCopyTo->AddRow(0, false, receiver.name)->GetIndex());
}

void LabCopyToPage::ShowCurrent()
{
    const int current = cxtlCopyTo->GetSelectedRow();
    btnCopyToRem->setEnabled(!receivers_.empty());
    if (!storing_)
        bind_.Show(current >= 0 && current < int(receivers_.size()) ? receivers_[current] : LabCopyTo());
}

// At each key, so that no change of rows has anything to carry over.
void LabCopyToPage::StoreCurrent()
{
    const QScopedValueRollback storing(storing_, true);
    if (cxtlCopyTo->GetSelectedRow() < 0)
        Append({});
    LabCopyTo &current = receivers_[cxtlCopyTo->GetSelectedRow()];
    bind_.Read(current);
    cxtlCopyTo->GetFocusedRow()->GetCell(0)->SetText(current.name);
    emit Modified();
}

void LabCopyToPage::btnCopyToAddrClick()
{
    TZVAddressFormList dialog(this);
    if (dialog.ShowModal() != mrOk)
        return;
    const auto field = [&](const char *name) { return dialog.GetAddressField(dialog.ChosenAddressID, name); };
    Append({field("Name"), dialog.GetPersonField(dialog.ChosenPersonID, "Name"), field("Address1"), field("Address2"), field("ZipCode"), field("City"),
            dialog.ChosenAddressID});
    emit Modified();
}

void LabCopyToPage::btnCopyToRemClick()
{
    const int current = cxtlCopyTo->GetSelectedRow();
    if (current < 0)
        return;
    receivers_.erase(receivers_.begin() + current);
    cxtlCopyTo->DeleteRow(current);
    cxtlCopyTo->SetSelectedRow(std::max(0, current - 1));
    if (receivers_.empty())
        btnCopyToAddr->setFocus();
    ShowCurrent();
    emit Modified();
}

#include "moc_lab_pages.cpp"
