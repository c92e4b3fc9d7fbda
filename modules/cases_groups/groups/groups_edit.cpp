#include "modules/cases_groups/groups/groups_edit.h"
#include "controls/fields/choicebox.h"
#include "controls/pane.h"
#include "core/session/ask.h"
#include "frames/contactlist.h"
#include "modules/cases_groups/formparts.h"

using G = TreatmentGroup;

TfrmGroupsEdit::TfrmGroupsEdit(QWidget *parent)
    : EditOf(parent, {tr("New group"), tr("Edit group"), tr("Edit group")}, groupCommand), lblContact(ui::MakeField<QLabel>("lblContact"))
{
    using namespace ui;
    helpContext = 133002;
    btnRemove_ = MakeButton("btnRemove", tr("Remove"), this, [this] {
        members_.RemoveFocused();
        DataChanged();
    });
    btnContact_ = MakeButton("btnContact", tr("Contact"), this, [this] { SelectContact(); });
    btnClearContact_ = MakeButton("btnClearContact", tr("Clear contact"), this, [this] {
        SetContactType({});
        btnContact_->setFocus();
    });
    const auto addPatient = [this] {
        if (members_.AddChosenPatient())
            DataChanged();
    };
    auto *const pages = new QTabWidget;
    pages->setObjectName("PageControl1");
    QWidget *const form = page(bind("edtGroupName", tr("Group name:"), &G::name),
                               row(bind("dpStartDate", tr("Start date:"), &G::startDate), bind("dpEndDate", tr("End date:"), &G::endDate)),
                               bind("cbCategory", tr("Category:"), &G::category, Wide::LongChoice), bind("memGroupComm", tr("Comment:"), &G::comment), pages);
    LimitToLines(bind.FieldOf(&G::comment), 4);
    pages->addTab(pane(column(WithButtons(members_.cxMembers, {MakeButton("btnPatients", tr("Patients"), this, addPatient),
                                                               MakeButton("btnUsers", tr("Users"), this, [this] { SelectUsers(); }), btnRemove_}))),
                  tr("Members"));
    pages->addTab(pane(column(bind("cbxCaseBookNames", tr("Casebook:"), &G::caseBookID, Wide::LongChoice), row(btnContact_, btnClearContact_, lblContact),
                              stretch())), tr("Data"));
    SetForm(form);

    on(members_.cxMembers->SubTreeList, &TZVCustomcxTreeList::FocusedNodeChanged, this, [this] { UpdateButtons(); });
    on(bind.FieldOf<ChoiceBox>(&G::caseBookID), &ChoiceBox::Settled, this, [this] { SetContactType({}); });      // each casebook has its own
}

void TfrmGroupsEdit::FillChoices()
{
    auto *const cbCategory = bind.FieldOf<QComboBox>(&G::category), *const cbxCaseBookNames = bind.FieldOf<QComboBox>(&G::caseBookID);
    cbCategory->addItem(QString(), 0);
    FillChoice(cbCategory, Ask(&IGroup::GetCategories), "TermName", "TermId");
    cbxCaseBookNames->addItem(tr("[None]"), 0);
    FillChoice(cbxCaseBookNames, Ask(&IGroup::GetUnitCaseBookTypes, FrameData()->unitID), "Name", "JournalTypeId");
}

Recordsets TfrmGroupsEdit::NewRows()
{
    GroupRows made = Ask(&IGroup::NewGroup);
    made[0].Append();
    made[0].Set("UnitId", FrameData()->unitID);
    return {made.begin(), made.end()};
}

Recordsets TfrmGroupsEdit::LoadRows()
{
    const GroupRows stored = Ask(&IGroup::GetGroup, key.Number());
    return {stored.begin(), stored.end()};
}

void TfrmGroupsEdit::ShowRows()
{
    EditOf::ShowRows();
    const auto group = FromRow<G>(rows[0]);
    members_.Show(MembersOf({rows[0], rows[1], rows[2]}, group.id));
    SetContactType(group.contactType);
}

void TfrmGroupsEdit::UpdateButtons()
{
    EditOf::UpdateButtons();
    btnRemove_->setEnabled(members_.cxMembers->GetFocusedRow());
    btnContact_->setEnabled(!rows.isEmpty() && Edited().caseBookID);
    btnClearContact_->setEnabled(bool(contactType_));
}

void TfrmGroupsEdit::SelectUsers()
{
    AddUsersDialog dialog(this, members_.Users(), false, tr("&Selected users:"));
    if (dialog.ShowModal() != mrOk)
        return;
    GroupMembers members = members_.OfKind(GroupMember::Patient);
    for (const TZVSelectItem &user : dialog.GetSelectedUsers())
        members.prepend({GroupMember::User, user.value, user.name});
    members_.Show(members);
    DataChanged();
}

void TfrmGroupsEdit::SelectContact()
{
    TZVGroupContact dialog(this, Edited().caseBookID, contactType_);
    dialog.memComment->setEnabled(false);
    if (dialog.ShowModal() == mrOk)
        SetContactType(dialog.ZvFrameContacts1->GetSelectedTermID());
}

void TfrmGroupsEdit::SetContactType(TermID type)
{
    contactType_ = type;
    lblContact->setText(FrameData()->GetTerm(type).termName);
    DataChanged();
}

bool TfrmGroupsEdit::MayBeSaved()
{
    return !Edited().name.isEmpty() || bind.Refuse(&G::name, tr("Group name can not be empty"));
}

void TfrmGroupsEdit::WriteRows(Recordsets &copies)
{
    G group = Edited();
    group.contactType = contactType_;
    ToRow(group, copies[0]);
    if (group.comment.isEmpty())
        copies[0].Clear("Comment");
    DeleteAllRecords(copies[1]);
    DeleteAllRecords(copies[2]);
    for (const GroupMember &member : members_.All()) {
        const bool isPatient = member.kind == GroupMember::Patient;
        Recordset &list = copies[isPatient ? 1 : 2];
        list.Append();
        list.Set(isPatient ? "PatientId" : "UserId", member.id);
    }
}

std::optional<RowKey> TfrmGroupsEdit::StoreRows(const Recordsets &copies)
{
    return RowKey(Ask(&IGroup::SaveGroup, {copies[0], copies[1], copies[2]}));
}

void TfrmGroupsEdit::Announce(bool isNew)
{
    EditOf::Announce(isNew);
    PostPrivateUpdateAllParties(-1);
}

#include "moc_groups_edit.cpp"
