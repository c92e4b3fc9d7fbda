#include "modules/planner/planner_data.h"
#include "controls/imagelists.h"
#include "controls/richtext/laidoutonce.h"
#include "controls/style.h"
#include "core/base/dates.h"
#include "framework/container.h"
#include "framework/macrocommand.h"
#include "modules/planner/data/plannercalls.h"
#include "modules/planner/data/plannersettings.h"
#include "modules/planner/data/plannersource.h"
#include "modules/planner/data/unitscache.h"
#include "modules/planner/planner_exchange.h"
#include "modules/record/previews.h"

namespace {
const QString viewJump = "ViewItem:", focusJump = "FocusPlannerItem:";
constexpr int highImage = 2, lowImage = 3;

// Begins a preview anew and shows it at the end, also when the server fails in between.
class Filling {
public:
    Filling(TfrmPreViewRich &preview, const Recordset &item, const char *icon, int columns) : preview_(preview)
    {
        preview.BeginUpdate();
        preview.ClearPreview();
        preview.Links.clear();
        preview.Deleted = item.Bool("Deleted");
        preview.Head->SetCols(columns);
        preview.Head->SetImage(Icon(icon));
    }
    ~Filling() { preview_.EndUpdate(); }
    Q_DISABLE_COPY_MOVE(Filling)

    void Head(int column, const QString &text) const { preview_.Head->GetColumn(column)->SetCaption(text); }
    void Row(const QString &label, const QString &text) const
    {
        if (!text.isEmpty())
            preview_.AddTextRow(label, text);
    }

private:
    TfrmPreViewRich &preview_;
};

QString DurationText(const Recordset &item)
{
    const int minutes = DiffMinutes(item.Date("AppStop"), item.Date("AppStart"));
    return TZVplannerData::tr("Duration") + QString::asprintf(" : %02d:%02d", minutes / 60, minutes % 60);
}

QString PatientLine(const TZVPatient &patient, bool reminded)
{
    QStringList parts{patient.GetCodeNumberText() + ' ' + patient.name};
    if (patient.deceased)       // as in the lists, in place of the number to call
        return parts.first() + "    " + TZVplannerData::tr("Decesed");
    if (!patient.homePhone.isEmpty())
        parts << TZVplannerData::tr("Phone") + " : " + patient.homePhone;
    else if (!patient.mobilePhone.isEmpty())
        parts << TZVplannerData::tr("Mobile") + " : " + patient.mobilePhone;
    if (reminded)
        parts << TZVplannerData::tr("SMS reminder");
    return parts.join("    ");
}
}

Recordset TZVplannerData::ShowAppointmentPreview(TfrmPreViewRich &preview, const QString &id, PreviewMode mode, int version)
{
    const WaitCursor wait;
    preview.ClearPreview();             // should the reading fail, what stands there is another patient's
    auto [item, patients, links] = GetAppointment(id, version);
    if (item.IsEmpty())
        return {};
    const Filling show(preview, item, "planner", 4);
    preview.OnJump = [self = QPointer(this), &preview](TRichView *, int tag, const QString &text) {
        if (self)
            self->PreviewLinkClicked(preview, tag, text);
    };
    const bool allDay = IsAllDay(item.Date("AppStart"), item.Date("AppStop"));
    if (allDay) {
        show.Head(0, tr("All day event"));
        show.Head(1, item.Text("Description"));
    }
    const TZVPerson &creator = CreatorOf(Ask(&ITmClient::GetAppointmentVersions, id));         // who has booked it, not who saw the patient arrive
    show.Head(2, creator.initial);
    show.Row(tr("Location"), FrameData()->GetUnit(item.Get<UnitID>("UnitID")).name);
    show.Row(tr("Created by"), creator.name);

    QStringList users, rooms;
    for (Recordset rows = ParticipantRows(item); !rows.Eof(); rows.Next())
        if (!rows.IsNull("UserID")) {
            const TZVPerson &user = FrameData()->GetUserByUserID(rows.Get<UserID>("UserID"));
            users << (user.name + ' ' + user.title).trimmed();
        } else if (const TzvPlannerResource *const room = GetUnitsCache()->FindBooked(rows.Get<UnitID>("UnitID"), ResourceKeyOf(rows))) {
            rooms << room->name;
        }
    show.Row(tr("Participant"), users.join('\n'));
    show.Row(tr("Resources"), rooms.join("; "));

    const TzvSlotCode *const code = GetSlotCode(item.Int("TmCodeID"));
    const QString codeText = code ? code->name + " -- " : QString();
    for (Recordset rows = patients; !rows.Eof(); rows.Next()) {
        const TZVPatient patient = FrameData()->LoadPatient(rows.Get<PatientID>("PatientID"));
        show.Head(0, codeText + (rows.RecordCount() == 1 ? GetPatientText(patient) : QString::number(rows.RecordCount()) + ' ' + tr("Patients")));
        AddPatientLinkRow(preview, patient.patientID, IsMyWork(), PatientLine(patient, !rows.Text("MsgID").isEmpty()));
    }
    if (!patients.IsEmpty())
        item.Bool("Arrived") ? show.Row(" ", tr("Arrived")) : show.Row(tr("Notified"), item.Bool("Notified") ? tr("Yes") : tr("No"));

    // The series tells of today's appointments; what is deleted or was changed since has its own time.
    const bool inSeries = !allDay && IsPlannerID(item.Text("TmItemSerialID")) && !item.Bool("Deleted");
    if (!allDay && (!inSeries || version >= 0))
        show.Row(tr("Time"), DateTimeToShortString(item.Date("AppStart")) + "  " + DurationText(item));
    if (inSeries)
        BuildSequenceTable(preview, item, mode);
    show.Row(tr("Reason"), item.Text("Why"));
    // Of a group's meeting it may be about any of the patients: it is for those who work with the meeting, and not for the casebook of each.
    if (item.IsNull("GrAppointmentID") || (mode != pmOfPatient && IsMyWork()))
        show.Row(tr("To do"), item.Text("Todo"));
    show.Row(tr("Canceled"), TermName(item, "CancelType"));
    AddAttachmentLinks(preview, ImageModule2().Common_Images16.Get(piAttachment), links, GetParty()->GetModules(), true, patients);
    return item;
}

void TZVplannerData::BuildSequenceTable(TfrmPreViewRich &preview, const Recordset &shown, PreviewMode mode)
{
    const int key = ResourceKeyOf(shown);
    std::vector<Recordset> members;
    for (Recordset series = GetSerialAppointments(shown.Text("TmItemSerialID")); series.IsOpen() && !series.Eof(); series.Next()) {
        Recordset rows = series.IsNull("TmItemID") ? GetLinkedAppointments(series.Text("TmItemLinkID")) : GetAppointment(series.Text("TmItemID")).items;
        if (rows.IsEmpty() || rows.Bool("Deleted"))
            continue;
        while (ResourceKeyOf(rows) != key && rows.RecNo() < rows.RecordCount())
            rows.Next();
        members.push_back(std::move(rows));
    }
    if (members.empty())
        return;
    const RichTable table = preview.AddTableRow(tr("Time")).AddTable(int(members.size()), 4);
    const LaidOutOnce once(table.Table()->document());
    table.SetWidths(QTextLength::FixedLength, {20, 0, 0, 0});
    table.SetSpacing(2, 0);
    const auto tagFor = [&](const QString &command) {
        const int tag = int(preview.Links.size()) + 1;
        preview.Links[tag] = command;
        return tag;
    };
    for (int row = 0; const Recordset &member : members) {
        const QString id = member.Text("TmItemID");
        const bool elsewhere = !member.IsNull("TmItemLinkID") && ResourceKeyOf(member) != key;
        if (mode == pmFocusIcons && !elsewhere)
            table.Cell(row, 0).AddPicture(Icon("planner").pixmap(16).toImage(), rpSequence, tagFor(focusJump + id));
        const bool plain = mode == pmMarkShown ? id == shown.Text("TmItemID") : mode == pmFocusIcons && elsewhere;
        table.Cell(row, 1).AddText(DateTimeToShortString(member.Date("AppStart")), plain ? rtText : rtLink, rpSequence, tagFor(viewJump + id));
        table.Cell(row, 2).AddText(' ' + GetPlannerSource()->SlotCodeName(member.Int("TmCodeID")), rtText, rpSequence);
        table.Cell(row++, 3).AddText(DurationText(member) + (member.IsNull("CancelType") ? QString() : "  " + tr("Canceled")), rtText, rpSequence);
    }
}

void TZVplannerData::PreviewLinkClicked(TfrmPreViewRich &preview, int tag, const QString &jumpText)
{
    const auto *const container = dynamic_cast<TZVFramesetContainer *>(GetParty()->GetContainer());
    TZVFrame *const frame = container ? container->GetActiveFrame() : nullptr;
    auto *const planner = dynamic_cast<IPlannerFrame *>(frame);
    const QString command = jumpText.isEmpty() ? preview.Links.value(tag) : jumpText;       // a copy: the preview may be filled anew
    if (jumpText.isEmpty()) {
        if (command.startsWith(viewJump)) {
            ShowAppointment(frame, command.mid(viewJump.size()));
        } else if (command.startsWith(focusJump) && planner) {
            const QString id = command.mid(focusJump.size());
            if (!GetPlannerSource()->FindItemByID(id))
                ReloadRows(GetAppointment(id).items);
            if (TSPPlanItem *const item = GetPlannerSource()->FindItemByID(id))
                planner->FocusPlanItem(item);
        }
        return;
    }
    if (frame && command.contains("Journal") && GetPlannerSettings().patArrivedOnOpenCaseBook) {
        IPlannerFrame::Selected selected;
        if (planner)
            selected = planner->GetSelectedAppointment();
        else if (const QString id = TZVModuleParamCommand(frame->GetCommandParams()).params.GetValue("TmAppointmentID"); frame->frameKind == mcView)
            if (const TSPPlanItem *const item = GetPlannerSource()->FindItemByID(id))
                selected = {item->id, item->linkID, item->IsExpected()};
        // Not who has got the time since the preview was read: he is still to come.
        if (selected.expected && GetAppointment(selected.itemID).patients.Locate("PatientID", TZVMacroCommand(command).journal.GetPatientID())) {
            IsPlannerID(selected.linkID) ? SetLinkedItemsArrived(selected.linkID, true) : SetItemArrived(selected.itemID, true);
            PostDataRowNew();
        }
    }
    ExecuteCommand(frame, command);
}

Recordset TZVplannerData::ShowWaitingItemPreview(TfrmPreViewRich &preview, const QString &id, bool withLinks, int version)
{
    const WaitCursor wait;
    preview.ClearPreview();
    const auto [place, patients, links] = GetWaitingItem(id, version);
    if (place.IsEmpty())
        return {};
    const Filling show(preview, place, "waitinglist", 3);
    preview.OnJump = [self = QPointer(this), &preview](TRichView *, int, const QString &command) {
        if (self)
            self->ExecuteCommand(&preview, QString(command));
    };
    show.Head(0, place.Text("Description"));
    show.Head(2, CreatorOf(Ask(&ITmWaitList::GetWaitingItemVersions, id)).initial);
    show.Row(tr("Waitinglist"), GetWaitListName(place.Int("TmWaitListID")));
    show.Row(tr("Patient(s)"), QString::number(patients.RecordCount()));
    AddPatientLines(preview, patients, withLinks);
    show.Row(tr("Waited since"), DateToDisplayString(false, place.Date("WaitedSince")));
    show.Row(tr("Call/book from"), DateToDisplayString(false, place.Date("BookFrom")));
    show.Row(tr("Book before"), DateToDisplayString(false, place.Date("BookBefore")));
    show.Row(tr("Duration"), place.Text("Duration"));
    show.Row(tr("Category"), TermName(place, "CategoryID"));
    const ImageList &images = ImageModule2().Common_Images16;
    if (const QString priority = place.Text("Priority"); priority != "N")
        preview.AddGraphicRow(tr("Priority"), CopyImageToPicture(images, priority == "H" ? highImage : priority == "L" ? lowImage : -1));

    QStringList status;
    if (place.Bool("Booked"))
        status << tr("Booked");
    if (!place.IsNull("Called"))
        status << tr("Called") + "   " + place.Text("Called");
    if (!place.Bool("Booked"))
        show.Row(tr("Status"), status.join('/'));
    else if (IsPlannerID(place.Text("TmItemID")))
        preview.AddTextRow(tr("Status"), status.join('/'), AppointmentViewText(place.Text("TmItemID")), 1);
    show.Row(tr("Reason"), place.Text("Why"));
    show.Row(tr("To do"), place.Text("Todo"));
    AddAttachmentLinks(preview, images.Get(piAttachment), links, GetParty()->GetModules(), withLinks, patients);
    return place;
}
