#include "modules/communication/sms/sms_overview.h"
#include "controls/fields/monthcalendar.h"
#include "controls/layout.h"
#include "core/base/dates.h"
#include "core/session/ask.h"

namespace {
QString DayText(const SMSRow &sms) { return DateToDisplayString(false, sms.created); }
QString TimeText(const SMSRow &sms) { return QLocale().toString(sms.created.ToQTime(), RegionalFormats().longTime); }
}

QList<Column<SMSRow>> TfrmSMSOverView::Columns()
{
    using S = SMSRow;
    return {Column<S>("Date", tr("Date"), 110, &S::created, DayText),
            Column<S>("Time", tr("Time"), 60, &S::created, TimeText),
            Column<S>("PhoneNumber", tr("Phone number"), 100, &S::phoneNumber),
            Column<S>("To", tr("To"), 120, &S::description, TZVSMSData::ReceiverText).ByText(),
            Column<S>("Patient", tr("Patient"), 200, &S::patientName, TZVSMSData::FormatPatientText),
            Column<S>("Comment", tr("Comment"), 90, &S::comment,
                      [](const S &sms) { return QString(sms.comment).remove('\r').replace('\n', ' '); }).AutoWidth()};
}

TfrmSMSOverView::TfrmSMSOverView(QWidget *parent, bool isMyWork)
    : OfModule(parent, tr("SMS"), Columns(), &SMSRow::id, smsCommand, "btnCancel"),
      RBtnDescending(ui::MakeField<QRadioButton>("RBtnDescending", tr("Date descending"))),
      CheckBoxFilter(ui::MakeField<QCheckBox>("CheckBoxFilter", tr("Filter by date"))),
      CalendarFromDate(ui::MakeField<TZVDropDownMonthCalendar>("CalendarFromDate")),
      CalendarToDate(ui::MakeField<TZVDropDownMonthCalendar>("CalendarToDate"))
{
    using namespace ui;
    helpContext = 132001;
    SetMessageFlags(hfAnyParty);
    ReloadAlsoOn(amText);
    ReloadAlsoOn(amPrivateUpdate);          // one was canceled or restored in the outbox
    AddTool(ttNew, [this] { OpenFrame(mcNew, vsNew); });
    AddTool(ttEdit, WithCurrent([this](const SMSRow &sms) { OpenRow(mcEdit, vsEdit, sms); }));
    AddTool("btnCopy", tr("&Copy"), "copy", WithCurrent([this](const SMSRow &sms) { ExecuteCommand(smsCopyCommand.Text(miSMS, mcNew, vsNew, sms.id)); }));
    AddTool(ttView, [this] { View(); });
    AddTool(ttDelete, [this] { Delete(); });
    AddTool("btnOpenCasebook", tr("Open Casebook"), "casebook", WithCurrent([this](const SMSRow &sms) { OpenCaseBook(sms.patientID); }));
    Rows.headings = {{tr("Not sent"), true, true}, {tr("Sent"), true, true}};       // below those of ten years nobody would see what has not left
    Rows.group = [](const SMSRow &sms) { return sms.sent ? tr("Sent") : tr("Not sent"); };

    SetHidesRows(CheckBoxFilter, false);        // the dates do
    RBtnDescending->setChecked(true);
    QPushButton *const ButtonUpdate = button("ButtonUpdate", tr("Update"));
    QGroupBox *const filter = group(tr("Filter"), CheckBoxFilter, above(tr("From date:"), CalendarFromDate),
                                    above(tr("To date:"), CalendarToDate), row(ButtonUpdate));
    ShowSlidePanel(column(group(tr("Sort order"), RBtnDescending, MakeField<QRadioButton>("RBtnAscending", tr("Date ascending"))), filter, stretch()));
    filter->setVisible(isMyWork);
    for (const auto &[own, other] : {std::pair{CalendarFromDate, CalendarToDate}, {CalendarToDate, CalendarFromDate}}) {
        own->SetAllowEmpty(false);
        own->SetDate(Today());
        own->setEnabled(false);
        on(CheckBoxFilter, &QCheckBox::toggled, own, [own](bool isOn) { own->setEnabled(isOn); });
        on(own, &TZVDropDownMonthCalendar::EditValueChanged, this, [=, this] {
            if (CalendarFromDate->GetDate() > CalendarToDate->GetDate() && !CalendarToDate->GetDate().IsEmpty())
                other->SetDate(own->GetDate());
        });
    }
    on(RBtnDescending, &QRadioButton::toggled, this, [this] { Refresh(); });
    on(ButtonUpdate, &QPushButton::clicked, this, [this] { Refresh(); });
}

std::vector<SMSRow> TfrmSMSOverView::Load()
{
    std::vector<SMSRow> rows = FromRows<SMSRow>(
        !Module().IsMyWork()          ? Ask(&ISMS::GetPatientSMSList, Module().Patient(), 0)
        : CheckBoxFilter->isChecked() ? Ask(&ISMS::GetSMSListByDate, CalendarFromDate->GetDate(),
                                            DateTime(CalendarToDate->GetDate().ToQDate(), QTime(23, 59, 59, 999)))
                                      : Ask(&ISMS::GetSMSList, 0));
    if (!RBtnDescending->isChecked())
        std::ranges::reverse(rows);
    return rows;
}

void TfrmSMSOverView::UpdateButtons()
{
    OfModule::UpdateButtons();
    Tool("btnEdit")->setEnabled(Current() && !Current()->sent);
    Tool("btnCopy")->setEnabled(Current() && Current()->sent);
    Tool("btnOpenCasebook")->setEnabled(Current() && Module().IsMyWork());
}

void TfrmSMSOverView::DeleteRows(const std::vector<SMSRow> &rows)
{
    const auto tell = qScopeGuard([this] { Events().PostString({}); });       // also of those before a colleague's, which stays
    for (const SMSRow &sms : rows) {
        Recordset stored = Ask(&ISMS::GetSMS, sms.id);
        DeleteAllRecords(stored);
        Ask(&ISMS::SaveSMS, stored, ISMS::Keep);
    }
}

TfrmSMSView::TfrmSMSView(QWidget *parent) : ViewFrame(parent, tr("View SMS"), smsCommand)
{
    helpContext = 132003;
    SetCanCopyLink(true);
    AddTool("btnCopy", tr("&Copy"), "copy", [this] { ReplaceFrame(*this, smsCopyCommand.Text(miSMS, mcNew, vsNew, key)); });
}

Recordset TfrmSMSView::ShowRow(int)
{
    const Recordset row = TZVSMSData::FillPreview(*PreView, key.Text());
    sms_ = FromRow<SMSRow>(row);
    return row;
}

void TfrmSMSView::UpdateButtons()
{
    Tool("btnEdit")->setEnabled(!sms_.sent);
    Tool("btnCopy")->setEnabled(sms_.sent);
}

// An SMS is no record of a casebook: all that a link can name is its patient.
void TfrmSMSView::GetDataRowLinks(TZVDataRowLinkList &links)
{
    if (sms_.patientID)
        *links.AddLink() = {.caseBookID = myWork, .patientID = sms_.patientID};
}

TfrmSMSMini::TfrmSMSMini(QWidget *parent) : OfModule(parent, tr("SMS"))
{
    SetAllowsNew(true);
    SetMessageFlags(hfAnyParty | hfOthersNew);
    ReloadAlsoOn(amText);
}

QList<MiniGroup> TfrmSMSMini::Load(int limit)
{
    const bool isMyWork = Module().IsMyWork();
    MiniGroup group{.widths = {76, 60, 150}};
    if (isMyWork)
        group.widths << 230;
    for (const SMSRow &sms : FromRows<SMSRow>(isMyWork ? Ask(&ISMS::GetSMSList, limit) : Ask(&ISMS::GetPatientSMSList, Module().Patient(), limit))) {
        group.rows << QStringList{DayText(sms), TimeText(sms), (sms.sent ? tr("to") : tr("not sent to")) + ' ' + TZVSMSData::ReceiverText(sms)};
        if (isMyWork && sms.patientID)
            group.rows.last() << tr("regarding") + ' ' + TZVSMSData::FormatPatientText(sms);
    }
    return {group};
}

#include "moc_sms_overview.cpp"
