#include "modules/patients/contact/contact_overview.h"
#include "core/base/dates.h"
#include "core/facade/contact.h"

static QString DayOf(const Contact &contact) { return DateToDisplayString(contact.useTime, contact.dataDate); }
static QString UnitOf(const Contact &contact) { return FrameData()->GetUnit(contact.unitID).name; }

TfrmKontaktOverView::TfrmKontaktOverView(QWidget *parent) : RecordOverview(parent, tr("Contacts"))
{
    helpContext = 6001;
    SetColumns({{"DataDate", tr("Date"), 130, &Contact::dataDate, DayOf},
                {"Name", tr("Contact type"), 150, &Contact::name},
                Column<Contact>("UnitID", tr("Unit"), 150, &Contact::unitID, UnitOf).ByText(),
                InitColumn(),
                SignColumn(),
                Column<Contact>("Comment", tr("Comment"), 200, &Contact::comment,
                                [](const Contact &c) { return QString(c.comment).remove('\r').replace('\n', ' '); }).AutoWidth()});
    printsInOrder = true;
    ShowSlidePanel(ui::column(DateOrder("rdoDescending", "rdoAscending")));
}

QList<MiniGroup> TfrmKontaktMini::Load(int limit)
{
    const Recordset rows = Module().OfPatient(&IContact::GetContacts, limit);
    MiniGroup group{.widths = {110, 100, 170, 30}};
    for (const Contact &contact : FromRows<Contact>(rows))
        group.rows << QStringList{DayOf(contact), contact.name, UnitOf(contact), InitialsOf(contact.ownedBy)};
    return {group};
}

TZVKontaktSettingsFrame::TZVKontaktSettingsFrame(QWidget *parent) : RecordSettings(parent, tr("Contact"))
{
    helpContext = 6005;
    setLayout(ui::column(ui::group(tr("Contact check"), bind("chkContact", tr("Show contact reminder when saving new medical record"),
                                                             &TZVContactSettings::checkContactNewData)), ui::stretch()));
}

#include "moc_contact_overview.cpp"
