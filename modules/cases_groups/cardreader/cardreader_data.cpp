#include "modules/cases_groups/cardreader/cardreader_data.h"
#include "controls/navigator.h"
#include "controls/style.h"
#include "core/base/dates.h"
#include "core/facade/cardreaderlogg.h"
#include "core/facade/getpatient.h"
#include "core/session/ask.h"
#include "core/session/codenumber.h"
#include "formats/messages/moduledataexchange.h"
#include "formats/xml/cardreaderdk.h"
#include "modules/cases_groups/cardreader/cardreader_overview.h"

namespace {
enum { cardWasRead = 1, patientWasBooked = -45 };       // what the lists are told
}

TZVCardReaderData::TZVCardReaderData(QObject *container) : TZVdaModule(container, module)
{
    SetCaption(tr("CardReader Dk"));
    SetImage(Icon("cardreader"));
    act0BViewCardReader = AddAction("act0BViewCardReader", "catOverView", tr("CardReader"), tr("CardReader"), Icon("cardreader"),
                                    [this] { OpenFrame(mcOverView); });
    MainMenu->mnuVisa->addAction(act0BViewCardReader);
    SetMessageFlags(hfOthersUpdated | hfOthersNew | hfWhileInactive);
    Events().SetOnNewWithData([this](TModuleID sender, const QString &text) {
        try {
            if (sender == miPlanner)
                OnPlannerBooking(text);
        } catch (const std::exception &) {
            QApplication::beep();
        }
    });
}

void TZVCardReaderData::HandleCardRead(const QString &cardText)
{
    const TXMLCardReaderDk card = GetCardReaderDk(cardText);
    card.OwnerDocument().SetEncoding("UTF-8");
    TCodeNumberHandler number = GetCodeNumberHandler();
    number.SetCodeNumber(card.CodeNumber());
    QString shownName = number.GetDisplayText();
    if (card.CardType() == "0" || card.Name() == "%")
        card.SetName({});
    else
        shownName += ' ' + card.LastName() + ", " + card.Name();
    DateTime readAt;
    if (!TryParseDateTime(card.CardRegistered(), readAt))
        readAt = Now();                 // the patient stands there, whatever the reader's clock says
    const Recordset found = Ask(&IGetPatient::FindPatientByCodeNumber, card.CodeNumber());
    const PatientID patient = found.RecordCount() == 1 ? found.Get<PatientID>("PatientID") : PatientID(-1);

    Recordset read = Ask(&ICardReaderLoggDk::NewCardReaderLogg);
    read.Append();
    read.Set("Created", readAt);
    patient ? read.Set("PatientID", patient) : read.Set("PatientName", shownName);
    read.Set("XmlData", card.OwnerDocument().XML());
    read.Set("UnitID", FrameData()->unitID);
    read.Post();
    Ask(&ICardReaderLoggDk::SaveCardReaderLogg, read);
    PostPrivateUpdate(cardWasRead);

    const auto news = GetParty()->WriteExchangeParty();
    news.SetSourceModuleID(miCardReader);
    news.Appointment().AppointmentDetail().Add().Patient().Add().SetID(patient.value);
    Events().PostNewWithData(news.OwnerDocument().XML());
}

void TZVCardReaderData::OnPlannerBooking(const QString &text)
{
    const auto reply = GetZRKModuleDataExchange(LoadXMLText(text));
    const int id = reply.RequestIdent().toInt();
    if (id <= 0 || reply.RequestModuleID() != miCardReader || !reply.Appointment().AppointmentDetail().Count())
        return;
    Recordset read = Ask(&ICardReaderLoggDk::GetCardReaderLogg, id);
    bool isHis = false;
    for (const auto patient : reply.Appointment().AppointmentDetail().Items(0).Patient())
        isHis |= !read.IsNull("PatientID") && patient.ID() == read.Int("PatientID");
    if (!isHis || read.Bool("Booked"))
        return;
    read.Set("Booked", true);
    read.Post();
    Ask(&ICardReaderLoggDk::SaveCardReaderLogg, read);
    PostPrivateUpdate(patientWasBooked);
}

QWidget *TZVCardReaderData::CreateFrame(QWidget *parent, const TZVOpenModuleCommand &command, QObject *)
{
    switch (command.GetFrameKind()) {
    case mcSettings: return new TZVCardReaderSettingsFrame(parent);
    case mcOverView: return new TfrmCardReaderOverView(parent);
    case mcPatientCard: HandleCardRead(command.param.params.GetValue("CARD_XML")); return nullptr;
    default: return nullptr;
    }
}

void TZVCardReaderData::AddNavigatorNode(TZVCustomTreeNavigator &navigator)
{
    navigator.AddModuleItem(ngAdministration, GetModuleID(), nullptr, -1, act0BViewCardReader);
}

void TZVCardReaderData::GetModuleCommands(int, CaseBookID, TZVOpenModuleCommandList &commands)
{
    AddModuleMenuCommand(commands, TZVdaModule::tr("Overview"), mcOverView);
}

TZVCardReaderSettingsFrame::TZVCardReaderSettingsFrame(QWidget *parent) : RecordSettings(parent, tr("CardReader"))
{
    using namespace ui;
    using S = TZVCardReaderDkSettings;
    helpContext = 127001;
    setLayout(column(group(tr("Expand on startup"), bind("CheckExpand1", tr("Waiting"), &S::waiting),
                           bind("CheckExpand2", tr("Patient not found"), &S::notFound),
                           bind("CheckExpand3", tr("Handled"), &S::handled), bind("CheckExpand4", tr("Booked"), &S::booked),
                           bind("CheckExpand5", tr("Arrived"), &S::arrived)),
                     stretch()));
}

#include "moc_cardreader_data.cpp"
