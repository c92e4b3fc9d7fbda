#include "modules/national_billing/talon/talon_overview.h"
#include "controls/fields/monthcalendar.h"
#include "controls/layout.h"
#include "core/base/dates.h"
#include "core/session/registrations.h"
#include "framework/macrocommand.h"
#include "modules/national_billing/talon/talon_dialogs.h"
#include "shell/definedmacros.h"

using namespace ui;

TalonList::TalonList(QWidget *parent, bool ofUnit) : OfModule(parent, tr("Talon"), Columns(ofUnit), &ListedTalon::id, talonCommand, "btnCancel")
{
    helpContext = 130001;
    ReloadAlsoOn(amPrivateUpdate);
}

QList<Column<ListedTalon>> TalonList::Columns(bool ofUnit)
{
    using T = ListedTalon;
    using C = Column<T>;
    QList<C> columns{{"Created", tr("Date"), 95, &T::created, [](const T &t) { return DateToDisplayString(false, t.created); }},
                     {"Version", tr("Ver"), 30, &T::version},
                     {"StartDate", tr("Start date"), 70, &T::start},
                     {"EndDate", tr("End date"), 70, &T::end},
                     {"DiagnoseCode", tr("Diagnosis"), 50, &T::diagnoseCode}, TalonOwnerColumn()};
    if (ofUnit)
        columns << C("Patient", tr("Patient"), 200, &T::patientName, [](const T &t) { return t.NumberText() + ' ' + t.patientName; })
                << C("Age", tr("Age"), 50, &T::birthDate, [](const T &t) { return t.birthDate.IsEmpty() ? QString() : FormatAgeBetween(t.birthDate, Today()); })
                << C("CreatedBy", tr("Created by"), 30, &T::createdBy, [](const T &t) { return FrameData()->GetUser(t.createdBy).initial; }).ByText();
    return columns << C("Comment", tr("Comment"), 100, &T::comment, [](const T &t) { return t.comment.simplified(); }).AutoWidth();
}

void TalonList::DeleteRows(const std::vector<ListedTalon> &talons)
{
    const auto announce = qScopeGuard(&TZVTalonData::AnnounceChange);       // also those that went before a refusal
    TZVTalonData::Unrefused([&] {
        for (const ListedTalon &talon : talons) {
            CheckSamePerson(*GetParty(), talon.patientID);
            const ToldAgency told(talon.id);
            Ask(&ITalonLv::DeleteTalon, talon.id);
            told.Tell();
        }
    });
}

TfrmTalonOverView::TfrmTalonOverView(QWidget *parent) : TalonList(parent, false)
{
    const QString open = tr("Open"), closed = tr("Closed"), sent = tr("Sent");
    Rows.group = [=, this](const ListedTalon &talon) {
        return (talon.patientID == GetParty()->GetPatient().patientID ? QString() : tr("Double registered") + '\n')
               + (talon.IsOpen() ? open : talon.IsReported() ? sent : closed);
    };
    Rows.headings = {{open, true, true}, {closed, true, true}, {sent, true, true}};
    AddTool(ttNew, [this] { Module().NewTalon(); });
    AddTool(ttEdit, WithCurrent([this](const ListedTalon &talon) { ExecuteCommand(TZVTalonData::EditCommand(talon.id)); }));
    AddTool(ttView, [this] { View(); });
    AddTool(ttDelete, [this] { Delete(); });
    ToolBar()->addSeparator();
    AddTool("btnPatInfo", tr("Patient info..."), "patientdata", [this] {
        const ListedTalon *const talon = Current();
        Module().OpenPatientInfo(talon ? talon->patientID : GetParty()->GetPatient().patientID);
    });
    AddSettingsTool();
}

TfrmTalonOverViewUser::TfrmTalonOverViewUser(QWidget *parent) : TalonList(parent, true)
{
    AddTool(ttView, [this] { View(); });
    AddTool(ttDelete, [this] { Delete(); });
    ToolBar()->addSeparator();
    AddTool("btnCloseSelected", tr("Close selected"), "done", [this] { CloseTalons(); });
    AddTool("btnSend", tr("Send selected"), "outbox", [this] { SendTalons(); });
    AddTool("btnMarkAll", tr("Mark all"), "selectall", [this] { Mark(true); });
    AddTool("btnUnmarkAll", tr("Unmark all"), "remove", [this] { Mark(false); });
    ToolBar()->addSeparator();
    AddTool("btnPatInfo", tr("Patient info..."), "patientdata", WithCurrent([this](const ListedTalon &talon) {
        TZVViewPatientInfoMacroCommand command;
        command.patientID = talon.patientID;
        ExecuteCommand(command.GetCommandText());
    }));
    AddSettingsTool();

    auto *const rdoDescending = MakeField<QRadioButton>("rdoDescending", tr("Date descending"));
    rdoAscending = MakeField<QRadioButton>("rdoAscending", tr("Date ascending"));
    auto *const rdoViewStandard = MakeField<QRadioButton>("rdoViewStandard", tr("Current"));
    rdoViewSent = MakeField<QRadioButton>("rdoViewSent", tr("Sent talons"));
    SetHidesRows(rdoViewSent, true);
    DateFrom = MakeField<TZVDropDownMonthCalendar>("DateFrom");
    DateTo = MakeField<TZVDropDownMonthCalendar>("DateTo");
    ShowSlidePanel(column(group(tr("Sort order"), rdoDescending, rdoAscending),
                          group(tr("View"), rdoViewStandard, rdoViewSent, above(tr("From:"), DateFrom), above(tr("To:"), DateTo)), stretch()));
    rdoDescending->setChecked(true);
    rdoViewStandard->setChecked(true);
    for (const auto &[field, day] : {std::pair(DateFrom, Today().AddDays(-30)), {DateTo, Today()}}) {
        field->SetAllowEmpty(false);
        field->SetDate(day);
        field->setEnabled(false);
        on(rdoViewSent, &QRadioButton::toggled, field, &QWidget::setEnabled);
        on(field, &TZVDropDownMonthCalendar::EditValueChanged, this, [this] { Refresh(); });
    }
    for (QRadioButton *const choice : {rdoAscending, rdoViewSent})
        on(choice, &QRadioButton::toggled, this, [this] { Refresh(); });

    // Ticked Talons are closed or sent together, so they are of one group.
    TreeList->SubTreeList->OnCanCheck = [this](TZVTreeListRow *row, bool &allow) {
        allow = row->GetChecked()
                || std::ranges::all_of(TreeList->GetCheckedRows(), [&](const TZVTreeListRow *ticked) { return ticked->GetParent() == row->GetParent(); });
    };
    on(TreeList->SubTreeList, &TZVCustomcxTreeList::RowCheck, this, [this](TZVTreeListRow *row) {
        if (TreeList->GetSelectedRows().size() < 2)     // several are being ticked by the keyboard
            TreeList->SetSelectedRow(row->GetIndex());
    });
}

// The heading under which "My work" has a Talon that is to be reported
static QString HeadingOf(const ListedTalon &talon)
{
    if (!talon.IsOpen())
        return TalonList::tr("Closed");
    return talon.IsOverdue() ? TalonList::tr("Passed 30 days") : TalonList::tr("Open");
}

std::vector<ListedTalon> TfrmTalonOverViewUser::Load()
{
    const bool isSent = rdoViewSent->isChecked();
    const UnitID unit = FrameData()->unitID;
    std::vector<ListedTalon> talons = FromRows<ListedTalon>(isSent ? Ask(&ITalonLv::GetSentTalons, unit, DateFrom->GetDate(), DateTo->GetDate())
                                                                   : Ask(&ITalonLv::GetCurrentTalons, unit));
    if (rdoAscending->isChecked())
        std::ranges::reverse(talons);
    Rows.group = {};
    Rows.headings.clear();
    if (!isSent) {
        Rows.group = HeadingOf;
        Rows.headings = {{tr("Open"), true, true}, {tr("Passed 30 days"), true, true}, {tr("Closed"), true, true}};
    }
    return talons;
}

void TfrmTalonOverViewUser::UpdateButtons()
{
    TalonList::UpdateButtons();
    const ListedTalon *const talon = Current();
    const bool isSent = rdoViewSent->isChecked();
    Tool("btnSend")->setEnabled(talon && !talon->IsOpen());
    Tool("btnSend")->setText(isSent ? tr("Resend selected") : tr("Send selected"));
    Tool("btnCloseSelected")->setEnabled(talon && talon->IsOpen() && !isSent);
    Tool("btnPatInfo")->setEnabled(talon);
}

void TfrmTalonOverViewUser::Mark(bool all)
{
    const TZVTreeListRow *const focused = TreeList->GetFocusedRow();
    if (all && !focused)
        return;
    const TZVTreeListRow *const heading = !all ? nullptr : focused->GetRowKind() == rkGroup ? focused : focused->GetParent();
    const UpdateLock lock(TreeList);
    for (int i = 0; TZVTreeListRow *const row = TreeList->GetRow(i); ++i)
        row->SetChecked(all && row->GetCanCheck() && row->GetParent() == heading);
}

void TfrmTalonOverViewUser::CloseTalons()
{
    const std::vector<ListedTalon> talons = ChosenRows();
    if (talons.empty() || !Confirm(tr("Do you want to close selected registration?"), tr("Do you want to close %s registrations?")))
        return;
    QStringList ids;
    for (const ListedTalon &talon : talons)
        ids << talon.id;
    if (TZVTalonData::Unrefused([&] { Ask(&ITalonLv::CloseTalons, ids); })) {
        Mark(false);
        KeepSelected(talons);
    }
    TZVTalonData::AnnounceChange();
}

void TfrmTalonOverViewUser::SendTalons()
{
    const QStringList talons = report_.CheckProviderCodes(ChosenRows());
    const QString question = TreeList->GetCheckedCount() ? tr("Do you want to send %s registrations?").replace("%s", QString::number(talons.size()))
                                                         : tr("Do you want to send selected registration?");
    if (talons.isEmpty() || MessageDlgDefault(question, mtConfirmation, mbOK | mbCancel) != mrOk || !report_.AskDestination(this))
        return;
    const AnyUserID sender = GetParty()->workFor ? GetParty()->workFor.userID : FrameData()->user.userID;
    bool isOutdated = false;
    if (TZVTalonData::Unrefused([&] { isOutdated = !report_.Send(talons, sender, rdoViewSent->isChecked()); }) && !isOutdated)
        Mark(false);
    if (isOutdated)
        MessageDlgDefault(tr("A colleague has reported or changed Talons of this list meanwhile. Nothing was sent."), mtWarning, mbOK);
    TZVTalonData::AnnounceChange();
}

TfrmTalonView::TfrmTalonView(QWidget *parent) : ViewFrame(parent, tr("View Talon"), talonCommand)
{
    helpContext = 130001;
    owner = RowOwner::Person;
    OfferVersions([this] { return Ask(&ITalonLv::GetTalonVersions, key.Text()); });
}

// "My work" has no card that tells whose it is.
Recordset TfrmTalonView::ShowRow(int version)
{
    return shown_ = TZVTalonData::BuildTalonPreview(*PreView, key.Text(), version, !GetParty()->GetPatient().patientID);
}

// The view may stand in "My work"; a Talon is written in a casebook of its patient.
void TfrmTalonView::Edit()
{
    const PatientID here = GetParty()->GetPatient().patientID;
    TZVOpenJournalCommand journal(shown_.Get<CaseBookID>("JournalTypeID"), here ? here : MainRegistration(shown_.Get<PatientID>("PatientID")));
    journal.SetShowPopUps(false);
    TZVMacroCommand step(journal, TZVOpenModuleCommand(TZVTalonData::EditCommand(key.Text())));
    step.SetCloseFirst(true);
    ExecuteCommand(step.GetText());
}

QList<MiniGroup> TfrmTalonMini::Load(int)
{
    MiniGroup group{.widths = {70, 70, 100}};
    for (const ListedTalon &talon : TZVTalonData::TalonsOf(GetParty()->GetPatient().patientID))
        if (!talon.IsReported())
            group.rows << QStringList{DateToDisplayString(false, talon.start), DateToDisplayString(false, talon.end), talon.diagnoseCode};
    return {group};
}

QList<MiniGroup> TfrmTalonMiniUser::Load(int)
{
    const auto talons = FromRows<ListedTalon>(Ask(&ITalonLv::GetCurrentTalons, FrameData()->unitID));
    MiniGroup group{.widths = {120, 100}};
    for (const QString &heading : {tr("Open"), tr("Passed 30 days"), tr("Closed")})
        group.rows << QStringList{heading, QString::number(std::ranges::count(talons, heading, HeadingOf))};
    return {group};
}

#include "moc_talon_overview.cpp"
