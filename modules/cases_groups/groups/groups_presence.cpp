#include "modules/cases_groups/groups/groups_presence.h"
#include "controls/fields/termeditors.h"
#include "controls/imagelists.h"
#include "controls/pane.h"
#include "controls/secondclick.h"
#include "core/base/dates.h"
#include "core/session/ask.h"
#include "core/session/settings.h"
#include "core/session/together.h"
#include "frames/contactlist.h"
#include "modules/cases_groups/formparts.h"
#include "modules/cases_groups/procedures/measure_picker.h"
#include "modules/record/previews.h"

using namespace ui;

namespace {
enum { colPresence, colData, colName };
}

TfrmGroupsPresDataEdit::TfrmGroupsPresDataEdit(QWidget *parent)
    : EditFrame(parent, {tr("Attendance"), tr("Presence"), tr("Presence")}, presenceCommand), cxMembers(new TZVTreeList), cxData(MakePlainList("cxData")),
      lblAppo(MakeField<QLabel>("lblAppo")), lblCaseBookName(MakeField<QLabel>("lblCaseBookName")), cbxDataMod(MakeField<QComboBox>("cbxDataMod")),
      previews_(pane(areas())), ZVPreViewSlide1(new TZVPreViewSlide(ScrollPreview(previews_)))
{
    helpContext = 133005;
    ZVPreViewSlide1->setObjectName("ZVPreViewSlide1");
    SetForm(pane(areas(page(lblAppo, ParticipantsBox(), DataBox()), ZVPreViewSlide1)));
    on(ZVPreViewSlide1, &TZVPreViewSlide::ChangeState, this, [this] { UpdatePreview(); });
}

QWidget *TfrmGroupsPresDataEdit::ParticipantsBox()
{
    cxMembers->setObjectName("cxMembers");
    cxMembers->SetImages(&ImageModule2().Common_Images16);
    cxMembers->SetOptions(tgoKeepOpen);
    cxMembers->AddColumn(tr("Attendance"), 80).SetInput(CellInput::Tick);
    cxMembers->AddColumn(tr("Data"), 50).SetInput(CellInput::Tick);
    cxMembers->AddColumn(tr("Name"), 200).SetAutoWidth(true);
    cxMembers->setMinimumHeight(9 * fontMetrics().height());
    cxMembers->SubTreeList->SetSortByHeader(false);
    cxMembers->SubTreeList->setFrameShape(QFrame::StyledPanel);
    cxMembers->OnCanEdit = [this](const TZVTreeListRow *row, int column, CellInput &) {
        return !row->GetParent() && (column == colPresence || members_.value(row->GetData()).kind == GroupMember::Patient);
    };
    on(cxMembers, &TZVTreeList::Modified, this, [this] { DataChanged(); });
    on(cxMembers->SubTreeList, &TZVCustomcxTreeList::FocusedNodeChanged, this, [this] { UpdatePreview(); });
    QGroupBox *const box = group(tr("Participants:"), WithButtons(cxMembers, {
        MakeButton("btnMarkAllAtt", tr("Mark all, att."), this, [this] { Mark({colPresence}, true); }),
        MakeButton("btnMarkAllData", tr("Mark all, data"), this, [this] { Mark({colData}, true); }),
        MakeButton("btnUnMarkAll", tr("Unmark all"), this, [this] { Mark({colPresence, colData}, false); })}));
    box->setSizePolicy(QSizePolicy::Preferred, QSizePolicy::Expanding);
    return box;
}

QWidget *TfrmGroupsPresDataEdit::DataBox()
{
    for (const int module : {miContact, miMeasure})
        cbxDataMod->addItem(GetDataCaption(module), module);
    cxData->SetOptions(tgoKeepOpen);
    cxData->setMinimumHeight(5 * fontMetrics().height());
    btnOpenData = MakeButton("btnOpenData", tr("Open"), this, [this] { EditEntry(TModuleID(ChosenNumber(cbxDataMod)), -1); });
    btnEdit = MakeButton("btnEdit", tr("Edit"), this, [this] { EditEntry(entries_[FocusedEntry()].module, FocusedEntry()); });
    btnDelete = MakeButton("btnDelete", tr("Delete"), this, [this] { DeleteEntries(); });
    on(cxData->SubTreeList, &TZVCustomcxTreeList::FocusedNodeChanged, this, [this] { UpdateButtons(); });
    return group(tr("Data"), line(tr("Casebook:"), lblCaseBookName), line(tr("Data:"), cbxDataMod, btnOpenData), WithButtons(cxData, {btnEdit, btnDelete}));
}

GroupMeeting TfrmGroupsPresDataEdit::ReadMeeting() const
{
    const GroupMeeting meeting = GroupMeeting::Read(dataRowID.value);
    if (meeting.start.Day() > Today())
        throw Error(tr("Attendance can be registered from the day of the appointment."));
    return meeting;
}

Recordsets TfrmGroupsPresDataEdit::LoadRows()
{
    meeting_ = ReadMeeting();
    return meeting_->id ? Recordsets(meeting_->rows.begin(), meeting_->rows.end()) : Recordsets();
}

void TfrmGroupsPresDataEdit::ShowRows()
{
    LoadCaseBook();
    lblAppo->setText(TZVGroupsData::AppointmentLabel(*meeting_));
    auto [patients, users] = Ask(&IGroup::GetAttendance, meeting_->id);
    members_ = meeting_->Members({});
    for (int place = 0; const GroupMember &member : std::as_const(members_)) {
        TZVTreeListRow *const row = cxMembers->AddRow(0, true);
        row->SetData(place++);
        row->GetCell(colName)->SetText(member.name);
        row->GetCell(colName)->SetImageIndex(member.kind);
        row->SetTag(member.kind == GroupMember::Patient ? patients.Locate("PatientId", member.id) : users.Locate("UserId", member.id));
        row->SetTicked(colPresence, row->GetTag());
    }
    ShowWritten();
    cxMembers->SetSelectedRow(0);
    cxMembers->setFocus();
}

void TfrmGroupsPresDataEdit::LoadCaseBook()
{
    const auto group = FromRow<TreatmentGroup>(Ask(&IGroup::GetGroup, meeting_->creator)[0]);
    Recordset types = Ask(&IGroup::GetUserCaseBookTypes, GetParty()->workFor.userID, FrameData()->user.userID, FrameData()->unitID);
    if (!group.caseBookID || !types.Locate("JournalTypeId", group.caseBookID))
        return lblCaseBookName->setText(tr("[None]"));
    lblCaseBookName->setText(types.Text("Name"));
    caseBook_ = group.caseBookID;
    useTime_ = types.Bool("UseTime");
    usualContact_ = group.contactType;
}

void TfrmGroupsPresDataEdit::ShowWritten()
{
    const Recordset written = Ask(&IGroup::GetAppointmentData, meeting_->id);
    const UpdateLock lock(cxMembers);
    for (int i = cxMembers->GetRowCount() - 1; i >= 0; --i)
        if (cxMembers->GetRow(i)->GetParent())
            cxMembers->DeleteRow(i);
    for (int i = int(members_.size()) - 1; i >= 0; --i)
        for (Recordset entry = written; members_[i].kind == GroupMember::Patient && !entry.Eof(); entry.Next())
            if (entry.Int("PatientId") == members_[i].id) {
                TZVTreeListRow *const row = cxMembers->GetRow(i)->AddChild();
                row->GetCell(colName)->SetText(GetDataCaption(entry.Int("ModuleId")));
                row->SetTag(entry.Int("ModuleId"));
                row->SetData(entry.Int("DataRowId"));
            }
}

void TfrmGroupsPresDataEdit::Mark(std::initializer_list<int> columns, bool on)
{
    for (TZVTreeListRow *row = cxMembers->GetRow(0); row; row = row->GetNext())
        for (const int column : columns)
            if (CellInput tick(CellInput::Tick); cxMembers->OnCanEdit(row, column, tick))
                row->SetTicked(column, on);
    DataChanged();
}

QList<PatientID> TfrmGroupsPresDataEdit::MarkedForData() const
{
    QList<PatientID> patients;
    for (const TZVTreeListRow *row = cxMembers->GetRow(0); row; row = row->GetNext())
        if (!row->GetParent() && row->GetTicked(colData) && members_[row->GetData()].kind == GroupMember::Patient)
            patients << PatientID(members_[row->GetData()].id);
    return patients;
}

// What is stored now with the ticks that were changed here: those of a colleague who had the same meeting open stay.
template<class ID> QList<ID> TfrmGroupsPresDataEdit::Attending(GroupMember::Kind kind, Recordset stored) const
{
    QList<ID> ids;
    for (stored.First(); !stored.Eof(); stored.Next())
        ids << ID(stored.Int(0));
    for (const TZVTreeListRow *row = cxMembers->GetRow(0); row; row = row->GetNext()) {
        if (row->GetParent() || members_[row->GetData()].kind != kind || row->GetTicked(colPresence) == bool(row->GetTag()))
            continue;
        const ID id(members_[row->GetData()].id);
        ids.removeAll(id);
        if (row->GetTicked(colPresence))
            ids << id;
    }
    return ids;
}

void TfrmGroupsPresDataEdit::UpdatePreview()
{
    delete previews_->findChild<TfrmPreViewRich *>({}, Qt::FindDirectChildrenOnly);
    const TZVTreeListRow *const row = cxMembers->GetFocusedRow();
    if (ZVPreViewSlide1->PreViewButton->GetMiniMized() || !row || !row->GetParent())
        return;
    if (TfrmPreViewRich *const preview = PreviewOf(GetParty()->FindModule(row->GetTag()), DataRowID(row->GetData())))
        static_cast<QBoxLayout *>(previews_->layout())->addWidget(preview, 0, Qt::AlignTop);
}

void TfrmGroupsPresDataEdit::TogglePreView()
{
    ZVPreViewSlide1->PreViewButton->SetMiniMized(!ZVPreViewSlide1->PreViewButton->GetMiniMized());
}

void TfrmGroupsPresDataEdit::LoadLocalSettings(TRegItem *settings)
{
    EditFrame::LoadLocalSettings(settings);
    ZVPreViewSlide1->LoadState(settings);
}

void TfrmGroupsPresDataEdit::SaveLocalSettings(TRegItem *settings)
{
    EditFrame::SaveLocalSettings(settings);
    ZVPreViewSlide1->SaveState(settings);
}

void TfrmGroupsPresDataEdit::UpdateButtons()
{
    EditFrame::UpdateButtons();
    for (QWidget *const part : std::initializer_list<QWidget *>{cbxDataMod, btnOpenData, cxData})
        part->setEnabled(bool(caseBook_));
    btnEdit->setEnabled(FocusedEntry() >= 0);
    btnDelete->setEnabled(cxData->GetFocusedRow());
}

QString TfrmGroupsPresDataEdit::GetDataCaption(int module)
{
    return module == miContact ? tr("Contact") : module == miMeasure ? tr("Procedure") : QString();
}

void TfrmGroupsPresDataEdit::ShowData(int focus)
{
    {
        const UpdateLock lock(cxData);
        cxData->Clear();
        QHash<int, TZVTreeListRow *> headers;
        TZVTreeListRow *focused = nullptr;
        for (int place = 0; const TZVDataRec &entry : entries_) {
            TZVTreeListRow *&header = headers[entry.module];
            if (!header) {
                header = cxData->AddRow(0, true, GetDataCaption(entry.module));
                header->SetRowKind(rkGroup);
                header->SetTag(entry.module);
            }
            TZVTreeListRow *const row = header->AddChild(entry.name);
            row->SetData(place);
            row->SetExpanded(true);
            if (!entry.comment.isEmpty())
                row->AddChild(entry.comment)->SetData(place);
            focused = place++ == focus ? row : focused;
        }
        cxData->SetSelectedRow(focused ? focused->GetIndex() : 0);
    }
    UpdateButtons();
}

int TfrmGroupsPresDataEdit::FocusedEntry() const
{
    return cxData->GetFocusedRow() ? cxData->GetFocusedRow()->GetData() : -1;
}

void TfrmGroupsPresDataEdit::EditEntry(TModuleID module, int place)
{
    TZVDataRec entry = place < 0 ? TZVDataRec{.module = module, .contactType = usualContact_} : entries_[place];
    if (!(module == miContact ? EditContact(entry) : EditProcedure(entry)))
        return;
    (place < 0 ? entries_.emplace_back() : entries_[place]) = entry;
    ShowData(place < 0 ? int(entries_.size()) - 1 : place);
    DataChanged();
}

bool TfrmGroupsPresDataEdit::EditContact(TZVDataRec &entry)
{
    TZVGroupContact dialog(this, caseBook_, entry.contactType);
    SetFieldValue(dialog.memComment, entry.comment);
    if (dialog.ShowModal() != mrOk)
        return false;
    entry.contactType = dialog.ZvFrameContacts1->GetSelectedTermID();
    entry.name = dialog.ZvFrameContacts1->GetSelectedName();
    entry.comment = FieldText(dialog.memComment);
    return bool(entry.contactType);
}

bool TfrmGroupsPresDataEdit::EditProcedure(TZVDataRec &entry)
{
    TZVGroupMeasure dialog(this, caseBook_, {entry.code, entry.name, entry.measureListID}, entry.comment);
    if (dialog.ShowModal() != mrOk)
        return false;
    const MeasureChoice chosen = dialog.Chosen();
    entry = {.module = miMeasure, .name = chosen.name, .comment = dialog.Comment(), .code = chosen.code, .measureListID = chosen.listID};
    return !entry.name.isEmpty();
}

void TfrmGroupsPresDataEdit::DeleteEntries()
{
    const TZVTreeListRow *const row = cxData->GetFocusedRow();
    if (FocusedEntry() >= 0) {
        entries_.erase(entries_.begin() + FocusedEntry());
    } else {
        if (row->GetChildCount() > 1 && MessageDlgDefault(tr("All %1-data will be deleted.").arg(row->GetText(0)), mtConfirmation, mbOK | mbCancel) != mrOk)
            return;
        std::erase_if(entries_, [module = row->GetTag()](const TZVDataRec &entry) { return entry.module == module; });
    }
    SecondClickGuard::CommandDone();
    ShowData(-1);
    if (entries_.empty())
        cbxDataMod->setFocus();
    DataChanged();
}

bool TfrmGroupsPresDataEdit::MayBeSaved()
{
    // Entries get the day of the meeting, and only those who take part get any.
    const GroupMeeting now = ReadMeeting();
    if (now.id && DiffMinutes(now.start, meeting_->start)) {
        meeting_ = now;
        lblAppo->setText(TZVGroupsData::AppointmentLabel(now));
        return Refuse(cxMembers, tr("The appointment has been moved meanwhile. Its new time stands above.\nSave again if this is right."), mtInformation);
    }
    const GroupMembers present = now.Members({});
    for (const TZVTreeListRow *row = cxMembers->GetRow(0); row && now.id; row = row->GetNext())
        if (const GroupMember member = members_.value(row->GetData()); !row->GetParent() && (row->GetTicked(colPresence) || row->GetTicked(colData))
            && std::ranges::none_of(present, [&](const GroupMember &one) { return one.Is(member); }))
            return Refuse(cxMembers, tr("%1 has been taken off this appointment meanwhile. Clear the ticks there.").arg(member.name), mtInformation);
    // They would be gone with the editor.
    if (!entries_.empty() && MarkedForData().isEmpty())
        return Refuse(cxMembers, tr("No patient is ticked under \"Data\".\nTick those who are to get the entries, or delete the entries."), mtInformation);
    written_ = Ask(&IGroup::GetAppointmentData, meeting_->id);
    if (!AgreesToAnother(miContact) || !AgreesToAnother(miMeasure))
        return false;
    GroupMembers absent;
    for (const TZVTreeListRow *row = cxMembers->GetRow(0); row; row = row->GetNext())
        if (!row->GetParent() && row->GetTag() && !row->GetTicked(colPresence) && members_[row->GetData()].kind == GroupMember::Patient)
            absent << members_[row->GetData()];
    const QString stays = StaysWritten(meeting_->id, absent);
    return stays.isEmpty() || MessageDlgDefault(stays, mtWarning, mbOK | mbCancel) == mrOk;
}

// Two who lead a group would write the same visit into all its casebooks.
bool TfrmGroupsPresDataEdit::AgreesToAnother(TModuleID module)
{
    if (std::ranges::none_of(entries_, [=](const TZVDataRec &entry) { return entry.module == module; }))
        return true;
    const QList<PatientID> marked = MarkedForData();
    QStringList names;
    for (const GroupMember &member : std::as_const(members_))
        if (member.kind == GroupMember::Patient && marked.contains(PatientID(member.id))
            && written_.Locate("PatientId;ModuleId", QVariantList{member.id, int(module)}))
            names << member.name;
    if (names.isEmpty())
        return true;
    ShowWritten();
    const QString question = tr("%1 from this appointment is already written for these patients. Do you want to write another one?");
    return MessageDlgHelp(question.arg(GetDataCaption(module)) + "\r\n\r\n" + names.join("\r\n"), mtConfirmation, mbYes | mbNo, {}, mbNo) == mrYes;
}

void TfrmGroupsPresDataEdit::SaveData(TModuleID module)
{
    const bool isContact = module == miContact;
    Recordset records = isContact ? Ask(&IGroup::NewContacts) : Ask(&IGroup::NewMeasures);
    for (const TZVDataRec &entry : entries_)
        for (const PatientID patient : entry.module == module ? MarkedForData() : QList<PatientID>()) {
            records.Append();
            records.Set("PatientID", patient);
            records.Set("Private", FrameData()->LoadPatient(patient).isPrivate);
            records.Set("UnitID", FrameData()->unitID);
            records.Set("JournalTypeID", caseBook_);
            records.Set("UseTime", useTime_);
            records.Set("DataDate", useTime_ ? meeting_->start : meeting_->start.Day());
            records.Set("OwnedBy", GetParty()->workFor.userDataID);
            records.Set("Name", entry.name);
            records.Set("Comment", entry.comment);
            if (isContact) {
                records.Set("TermID", entry.contactType);
            } else {
                SetFieldAsString(records, "Code", entry.code, true);
                records.Set("MeasureListId", entry.measureListID);
            }
            records.Post();
        }
    if (!records.IsEmpty())
        Ask(isContact ? &IGroup::SaveContacts : &IGroup::SaveMeasures, records, meeting_->id, written_);
}

std::optional<RowKey> TfrmGroupsPresDataEdit::StoreRows(const Recordsets &)
{
    const WaitCursor wait;
    Together together;
    const auto [patients, users] = Ask(&IGroup::GetAttendance, meeting_->id);
    Ask(&IGroup::SaveAttendance, meeting_->id, Attending<PatientID>(GroupMember::Patient, patients), Attending<UserID>(GroupMember::User, users));
    SaveData(miContact);
    SaveData(miMeasure);
    together.Commit();
    return RowKey();
}

void TfrmGroupsPresDataEdit::Announce(bool isNew)
{
    isNew ? PostDataRowNew() : PostDataRowUpdated({});
    PostPrivateUpdateAllParties(-1);
    if (!entries_.empty())
        PostAppMessage({.number = amDataRowsChanged, .sender = miAll});     // the casebooks of these patients may be open
}

#include "moc_groups_presence.cpp"
