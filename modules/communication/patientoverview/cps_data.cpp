#include "modules/communication/patientoverview/cps_data.h"
#include "controls/layout.h"
#include "core/facade/cps.h"
#include "core/session/ask.h"
#include "core/session/servicelink.h"
#include "frames/web/webview.h"
#include "modules/communication/emptysettings.h"

TZVcpsData::TZVcpsData(QObject *container) : TZVdaModule(container, module)
{
    SetCaption(tr("Patient overview"));
    SetImage(Icon("web"));
    MainMenu->mnuVisa->addAction(
        AddAction("act07Viewcps", "catOverView", tr("CPS patient overview"), tr("CPS patient overview"), Icon("web"), [this] { OpenFrame(mcOverView); }));
}

ModuleMenu *TZVcpsData::GetMainMenu(int)
{
    return Ask(&ICPS::GetServiceURL).isEmpty() ? nullptr : MainMenu;
}

QString TZVcpsData::BuildPatientOverviewURL() const
{
    const TZVPatient &patient = GetParty()->GetPatient();
    if (patient.codeNumberType != "C") {                // the text that stands for none would ask for somebody else
        MessageDlgDefault(tr("The patient has no patient ID."), mtInformation, mbOK);
        return {};
    }
    const QByteArray ticket = UnitAuthentTicket();
    if (ticket.isEmpty()) {
        MessageDlgDefault(tr("No authentication ticket is available, action will be aborted"), mtWarning, mbOK);
        return {};
    }
    const TZVUnit &unit = FrameData()->GetUnit(FrameData()->unitID);
    const TZVPerson &user = FrameData()->user;
    const QString info = InfoElement("PatientId", patient.codeNumber) + InfoElement("UnitId", unit.eid) + InfoElement("UnitName", unit.name)
        + InfoElement("UserName", user.name) + InfoElement("UserId", QString::number(user.userID.value))
        + InfoElement("UserIdType", "docId") + "<Qualification/>";
    return Ask(&ICPS::GetServiceURL) + "?UnitId=" + unit.eid + "&Info=" + InfoToken(info, ticket) + "&Name=&Client=ZRK&DecryptMethod=Ticket";
}

QWidget *TZVcpsData::CreateFrame(QWidget *parent, const TZVOpenModuleCommand &command, QObject *)
{
    switch (command.GetFrameKind()) {
    case mcMini: return new TfrmcpsMini(parent);
    case mcSettings: return new EmptySettingsPage(parent, tr("CPS"));
    case mcOverView: return new TfrmcpsOverView(parent);
    default: return nullptr;
    }
}

TfrmcpsOverView::TfrmcpsOverView(QWidget *parent) : OfModule(parent), WebBrowser1(new WebView(WebView::Scripts | WebView::Network))
{
    setWindowTitle(tr("Patient overview"));
    helpContext = 118001;
    SetCanSplit(false);
    WebBrowser1->setObjectName("WebBrowser1");
    WebBrowser1->Silent = false;
    QAction *const btnAvbryt = ui::action("btnAvbryt", tr("Close"), "close");
    setLayout(ui::areas(ui::toolBar({btnAvbryt}), WebBrowser1));
    on(btnAvbryt, &QAction::triggered, this, &TfrmcpsOverView::CloseFrame);
}

void TfrmcpsOverView::InitFrame()
{
    OfModule::InitFrame();
    if (const QString address = Module().BuildPatientOverviewURL(); !address.isEmpty())
        WebBrowser1->Navigate(QUrl(address));
}

#include "moc_cps_data.cpp"
