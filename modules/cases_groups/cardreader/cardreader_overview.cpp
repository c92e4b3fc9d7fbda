#include "modules/cases_groups/cardreader/cardreader_overview.h"
#include "controls/fields/monthcalendar.h"
#include "controls/lists/listdrag.h"
#include "core/base/dates.h"
#include "core/facade/cardreaderlogg.h"
#include "core/facade/getpatient.h"
#include "core/session/ask.h"
#include "core/session/likeness.h"
#include "formats/xml/cardreaderdk.h"
#include "modules/cases_groups/cardreader/cardreader_data.h"
#include "shell/patients/registerpatient.h"

TfrmCardReaderOverView::TfrmCardReaderOverView(QWidget *parent)
    : ListOf(parent, tr("CardReader Dk"), Columns(), &CardRead::id, {}, "btnCancel"),
      ddcalSelectedDate(ui::MakeField<TZVDropDownMonthCalendar>("ddcalSelectedDate"))
{
    helpContext = 127001;
    ReloadAlsoOn(amPrivateUpdate);
    SetMessageFlags(hfOthersUpdated | hfOthersNew | hfOthersDeleted | hfAnyParty | hfNotCaseBookModules);       // appointments that are taken back
    TreeList->SetOptions(0);
    TreeList->SubTreeList->SetMultiSelect(false);
    TreeList->SetOnCopy([this] { ClipboardCopy(); });
    CarryDragObjects(TreeList, [this] { return DragObject(); });
    ZVPreViewSlide1->PreViewButton->hide();
    ZVPreViewSlide1->hide();
    Rows.group = [](const CardRead &read) {
        return !read.patientID ? tr("Patient not found") : read.handledBy ? tr("Handled") : read.arrived ? tr("Arrived") : read.booked ? tr("Booked") : tr("Waiting");
    };

    AddTool(ttDelete, [this] { Delete(); });
    AddTool("btnBook", tr("&Book"), "planner", WithHolder([this](const CardRead &read) { Book(read); }));
    AddTool("btnHandle", tr("Handle"), "done", WithCurrent([this](const CardRead &read) { Handle(read); }));
    AddTool("btnCaseBook", tr("Open casebook"), "casebook", WithHolder([this](const CardRead &read) { OpenCaseBook(read.patientID); }));
    AddTool("btnPatientEdit", tr("Edit patient"), "patientdata", WithCurrent([this](const CardRead &read) {
        TUpdatePatient update;
        update.patientID = read.patientID;
        update.SetPatientData(FillPatientFromCard(read));
        update.Execute();
    }));
    AddTool("btnPatientAdd", tr("Add patient"), "add", WithCurrent([this](const CardRead &read) {
        TRegNewPatient registration;
        registration.SetPatientData(FillPatientFromCard(read));
        registration.Execute();
    }));
    AddSettingsTool();

    ddcalSelectedDate->SetAllowEmpty(false);
    ddcalSelectedDate->SetDate(Today());
    ddcalSelectedDate->GetCalendar()->SetWeekNumbers(true);
    ShowSlidePanel(ui::column(ui::group(tr("Select date"), ddcalSelectedDate), ui::stretch()));
    on(ddcalSelectedDate, &TZVDropDownMonthCalendar::EditValueChanged, this, [this] { Refresh(); });
}

QList<Column<CardRead>> TfrmCardReaderOverView::Columns()
{
    using R = CardRead;
    const auto patient = [](const R &read) {
        if (!read.patientID)
            return read.cardName;
        TCodeNumberHandler number = GetCodeNumberHandler();
        number.SetCodeNumber(read.codeNumber);
        return number.GetDisplayText() + ' ' + read.name;
    };
    return {{"date", tr("Date"), 150, &R::created},
            Column<R>("patient", tr("Patient"), 250, &R::name, patient).ByText(),
            Column<R>("handledBy", tr("Handled by"), 250, &R::handledBy,
                      [](const R &read) { return FrameData()->GetUser(read.handledBy).name; }).ByText().AutoWidth()};
}

void TfrmCardReaderOverView::LoadUserSettings(TRegItem *settings)
{
    ListOf::LoadUserSettings(settings);
    const auto open = TZVCustomSettings(settings).Read<TZVCardReaderDkSettings>();
    Rows.headings = {{tr("Waiting"), open.waiting, true}, {tr("Patient not found"), open.notFound, true}, {tr("Handled"), open.handled, true},
                     {tr("Booked"), open.booked, true}, {tr("Arrived"), open.arrived, true}};
}

std::vector<CardRead> TfrmCardReaderOverView::Load()
{
    return FromRows<CardRead>(Ask(&ICardReaderLoggDk::GetCardReaderLoggs, FrameData()->unitID, ddcalSelectedDate->GetDate()));
}

void TfrmCardReaderOverView::UpdateButtons()
{
    ListOf::UpdateButtons();
    const CardRead *const read = Current();
    const bool isKnown = read && read->patientID, waits = isKnown && !read->handledBy && !read->booked && !read->arrived;
    Tool("btnHandle")->setEnabled(waits);
    Tool("btnBook")->setEnabled(waits);
    Tool("btnCaseBook")->setEnabled(isKnown);
    Tool("btnPatientEdit")->setEnabled(isKnown);
    Tool("btnPatientAdd")->setEnabled(read && !isKnown);
}

TZVFrame::Exchange TfrmCardReaderOverView::BuildExchange(const CardRead &read, const QString &type) const
{
    const Exchange document = GetParty()->WriteExchangeParty();
    document.SetSourceModuleID(miCardReader);
    document.SetType(type);
    if (type == "Request")
        document.SetRequestModuleID(miCardReader);
    document.SetRequestIdent(QString::number(read.id));
    document.Appointment().Unit().SetID(FrameData()->unitID.value);
    const auto detail = document.Appointment().AppointmentDetail().Add();
    detail.SetID("NewAppointment");
    detail.SetStartTime(DateTimeToXML(Today().AddMinutes(DiffMinutes(Now(), Today()))));
    detail.SetDueAfterTime(DateTimeToXML(Today()));
    detail.SetDueBeforeTime(DateTimeToXML(DateTime(Today().ToQDate(), QTime(23, 59, 59))));
    detail.SetCause(tr("Booking from Cardreader"));
    detail.SetArrived(true);
    if (read.patientID)
        detail.Patient().Add().SetID(read.patientID.value);
    return document;
}

void TfrmCardReaderOverView::ClipboardCopy()
{
    WithHolder([this](const CardRead &read) { TZVFrameData::CopyExchangeToClipboard(BuildExchange(read, "ClipBoardCopy")); })();
}

// Nobody can answer a question while he drags. So a patient who would be asked about stays here, and is booked by the button.
std::optional<TzvDragObject> TfrmCardReaderOverView::DragObject() const
{
    if (!Current())
        return {};
    const TZVPerson holder = HolderOf(*Current());
    if (const PatientID patient = Current()->patientID; patient && !Ask(&IGetPatient::IsPatientNamed, holder.name, holder.codeNumber, {}, {}, {}, patient).first)
        return {};
    TzvDragObject object{.rowID = Current()->id, .moduleID = miCardReader};
    object.SetExchangeNode(BuildExchange(*Current(), "Request"));
    return object;
}

void TfrmCardReaderOverView::Book(const CardRead &read)
{
    TZVModuleParamCmdExchange param;
    param.SetViewState(vsNew);
    param.params.Add("EditType", "ePlannerItem");
    param.SetExchangeXML(BuildExchange(read, "Request"));
    ExecuteCommand(TZVOpenModuleCommand(miPlanner, mcNew, param).GetText());
}

Recordset TfrmCardReaderOverView::Stored(const CardRead &read)
{
    const Recordset row = Ask(&ICardReaderLoggDk::GetCardReaderLogg, read.id);
    if (row.IsEmpty()) {
        MessageDlgDefault(tr("Record not found"), mtError, mbOK);
        Refresh();
    }
    return row;
}

TZVPerson TfrmCardReaderOverView::HolderOf(const CardRead &read)
{
    const TXMLCardReaderDk card = GetCardReaderDk(read.card);
    TZVPerson holder;
    if (!card.Name().isEmpty() && !card.LastName().isEmpty())
        holder.name = card.LastName() + ", " + card.Name();
    holder.codeNumber = card.CodeNumber();
    return holder;
}

std::function<void()> TfrmCardReaderOverView::WithHolder(std::function<void(const CardRead &)> work)
{
    return WithCurrent([work = std::move(work)](const CardRead &read) {
        if (!read.patientID || IsTakenFor(HolderOf(read), read.patientID, tr("The card is that of %1.\nThe patient here is %2.\nIs this the same person?")))
            work(read);
    });
}

void TfrmCardReaderOverView::Handle(const CardRead &read)
{
    Recordset row = Stored(read);
    if (row.IsEmpty())
        return;
    row.Set("HandledBy", FrameData()->user.userDataID);
    row.Post();
    ChangeRows([&] { Ask(&ICardReaderLoggDk::SaveCardReaderLogg, row); });
}

void TfrmCardReaderOverView::DeleteRows(const std::vector<CardRead> &rows)
{
    for (const CardRead &read : rows)
        if (Recordset row = Ask(&ICardReaderLoggDk::GetCardReaderLogg, read.id); !row.IsEmpty()) {
            row.Delete();
            Ask(&ICardReaderLoggDk::SaveCardReaderLogg, row);
            PostDataRowDeleted(DataRowID(read.id));
        }
}

// Only what the card holds: the update would erase the stored value of all that is handed over empty.
PatientAttributes::TXMLPatientAttributes TfrmCardReaderOverView::FillPatientFromCard(const CardRead &read)
{
    const auto document = NewPatientAttributes();
    const Recordset row = Stored(read);
    if (row.IsEmpty())
        return document;
    const TXMLCardReaderDk card = GetCardReaderDk(row.Text("XmlData"));
    const PatientAttributes::TXMLPatient patient = document.Patient();
    patient.SetName(card.LastName() + ", " + card.Name());
    patient.SetCodeNumber(card.CodeNumber());
    if (!card.Address().isEmpty())
        patient.Address().SetAddress1(card.Address());
    if (!card.ZipCode().isEmpty())
        patient.Address().SetZipCode(card.ZipCode());
    if (!read.patientID) {
        patient.SetComment(tr("Patient registered from Cardreader"));
        return document;
    }
    // Name and name mark are always compared.
    const TZVPatient stored = FrameData()->LoadPatient(read.patientID);
    patient.SetNameMark(stored.nameMark);
    if (card.Name().isEmpty() || card.LastName().isEmpty())
        patient.SetName(stored.name);
    return document;
}

#include "moc_cardreader_overview.cpp"
