#include "modules/patients/patients_mini.h"
#include "controls/imagefile.h"
#include "controls/layout.h"
#include "controls/richtext/richview.h"
#include "core/base/msgdialogs.h"
#include "core/session/party.h"
#include "frames/casebookcommands.h"
#include "modules/patients/patientfacade.h"
#include "modules/patients/patients_data.h"

QWidget *MakePatientMini(QWidget *parent, const QString &option)
{
    if (option == "1")
        return new TfrmPatientAttributes2MiniRelatives(parent);
    if (option == "4")
        return new TfrmPatientAttributes2MiniPictures(parent);
    if (option == "5")
        return new TfrmPatientAttributes2MiniComment(parent);
    return new TfrmPatientAttributes2Mini(parent, option);
}

static void OpenPatientInfo(TZVMiniFrame &mini)
{
    mini.ExecuteCommand(OpenFrameText(miPatAttribContainer, mcOverView));
}

TfrmPatientAttributes2Mini::TfrmPatientAttributes2Mini(QWidget *parent, const QString &option)
    : GridMini(parent, option == "2" ? tr("Family doctor") : option == "3" ? tr("Patient codes") : tr("Patient attributes")),
      update_(option == "2" ? puFamilyDoctor : option == "3" ? puCodes : puPatient)
{
    helpContext = 104015;
}

void TfrmPatientAttributes2Mini::Activate() { OpenPatientInfo(*this); }

void TfrmPatientAttributes2Mini::Notify(int message, TModuleID sender, int value)
{
    GridMini::Notify(message, sender, value);
    if (message == amPrivateUpdate && (value == update_ || (update_ == puPatient && value == puAddresses)))
        ShowSoon();
}

QList<MiniGroup> TfrmPatientAttributes2Mini::Load(int)
{
    switch (update_) {
    case puFamilyDoctor: return {{.widths = {80, 250}, .rows = FamilyDoctor()}};
    case puCodes: return {{.widths = {180, 150}, .rows = Codes()}};
    default: return {{.widths = {110, 250}, .rows = AddressAndPhones()}};
    }
}

QList<QStringList> TfrmPatientAttributes2Mini::AddressAndPhones() const
{
    const PatientID id = GetParty()->GetPatient().patientID;
    const Recordset patient = LoadPatientRecord(id);
    Recordset addresses = LoadPatientAddresses(id);
    QList<QStringList> rows;
    const auto add = [&](const QString &caption) {
        QString label = caption;
        for (const QString &line : {addresses.Text("CareOf"), addresses.Text("Address1"), addresses.Text("Address2"),
                                    addresses.Text("ZipCode") + ' ' + addresses.Text("City")})
            if (!line.trimmed().isEmpty())
                rows << QStringList{std::exchange(label, {}), line.trimmed()};
    };
    const bool active = addresses.Locate("Active", true), elsewhere = active && addresses.Int("AddressType") != 0;
    const QString phone = elsewhere ? addresses.Text("PhoneNumber") : patient.Text("PhoneNumber");
    if (!active)
        rows << QStringList{{}, tr("No active adress registered!")};
    else if (addresses.Locate("AddressType", 0))
        add(tr("Address"));
    if (elsewhere && addresses.Locate("Active", true))
        add(tr("Temporary address"));
    for (const auto &[caption, text] : {std::pair(tr("Phone"), phone), {tr("Mobilephone"), patient.Text("MobilePhone")},
                                        {tr("Work phone"), patient.Text("WorkPhone")},
                                        {tr("E-mail"), patient.Text("Email")}})
        if (!text.trimmed().isEmpty())
            rows << QStringList{caption, text.trimmed()};
    return rows;
}

QList<QStringList> TfrmPatientAttributes2Mini::FamilyDoctor() const
{
    TZVFrameData &session = *FrameData();
    const TZVPatient &patient = GetParty()->GetPatient();
    const Recordset row = LoadPatientRecord(patient.patientID);
    if (row.IsNull("FDUserID") && row.IsNull("FDUnitID"))
        return {};
    const TZVPerson &doctor = session.GetUserByUserID(row.Get<UserID>("FDUserID"));
    return {{tr("Family doctor"), (doctor.title + ' ' + doctor.name).trimmed()},
            {{}, (session.GetTerm(row.Get<TermID>("FDStatus")).termName + ' ' + session.GetUnit(row.Get<UnitID>("FDUnitID")).name).trimmed()}};
}

QList<QStringList> TfrmPatientAttributes2Mini::Codes() const
{
    QList<QStringList> rows;
    Recordset codes = GetPatientCodeList(GetParty()->GetPatient().patientID);
    for (codes.First(); !codes.Eof(); codes.Next())
        rows << QStringList{codes.Text("TermName"), codes.Text("Code")};
    return rows;
}

TfrmPatientAttributes2MiniComment::TfrmPatientAttributes2MiniComment(QWidget *parent) : TextMini(parent, tr("Patient comments"))
{
    helpContext = 104016;
}

void TfrmPatientAttributes2MiniComment::Activate() { OpenPatientInfo(*this); }

void TfrmPatientAttributes2MiniComment::Notify(int message, TModuleID sender, int value)
{
    TextMini::Notify(message, sender, value);
    if (message == amPrivateUpdate && value == puComment)
        ShowSoon();
}

QList<MiniText> TfrmPatientAttributes2MiniComment::Load()
{
    const QString comment = LoadPatientRecord(GetParty()->GetPatient().patientID).Text("Comment");
    return comment.isEmpty() ? QList<MiniText>() : QList<MiniText>{{{}, QString(comment).replace("\r\n", " ")}};
}

TfrmPatientAttributes2MiniPictures::TfrmPatientAttributes2MiniPictures(QWidget *parent) : MiniBase(parent, tr("Picture")), image_(new QLabel(this))
{
    helpContext = 104017;
    image_->setAlignment(Qt::AlignCenter);
}

void TfrmPatientAttributes2MiniPictures::Activate() { OpenPatientInfo(*this); }

void TfrmPatientAttributes2MiniPictures::Notify(int message, TModuleID sender, int value)
{
    MiniBase::Notify(message, sender, value);
    if (message == amPrivateUpdate && value == puPicture)
        ShowSoon();
}

void TfrmPatientAttributes2MiniPictures::Show()
{
    photo_ = QPixmap::fromImage(PictureOf(Ask(&IEditPatient::GetPatientPhoto, GetParty()->GetPatient().patientID).Bytes("Photo")));
    Fit();
}

void TfrmPatientAttributes2MiniPictures::Fit()
{
    image_->setGeometry(rect().adjusted(4, 4, -4, -4));
    image_->setPixmap(photo_.isNull() ? QPixmap() : photo_.scaled(image_->size(), Qt::KeepAspectRatio, Qt::SmoothTransformation));
}

void TfrmPatientAttributes2MiniPictures::resizeEvent(QResizeEvent *)
{
    Fit();
}

TfrmPatientAttributes2MiniRelatives::TfrmPatientAttributes2MiniRelatives(QWidget *parent) : OfModule(parent, tr("Relatives")), RichView1(new TRichView)
{
    helpContext = 104018;
    setLayout(ui::areas(RichView1));
    RichView1->setObjectName("RichView1");
    RichView1->setVerticalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
    RichView1->setHorizontalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
    on(RichView1, &TRichView::Jump, this, [this](int patient, const QString &doubt) {
        if (doubt.isEmpty() || MessageDlgHelp(doubt, mtConfirmation, mbYes | mbNo, {}, mbNo) == mrYes)
            ExecuteCommand(OpenCaseBookCommand(PatientID(patient)));
    });
}

void TfrmPatientAttributes2MiniRelatives::Activate() { OpenPatientInfo(*this); }

void TfrmPatientAttributes2MiniRelatives::Notify(int message, TModuleID sender, int value)
{
    MiniBase::Notify(message, sender, value);
    if (message == amPrivateUpdate && value == puRelatives)
        ShowSoon();
}

void TfrmPatientAttributes2MiniRelatives::Show()
{
    struct Line {
        QString type, text;
        PatientID patient;                              // the relative whose name it is
        QString doubt;
    };
    std::vector<Line> lines;
    auto &module = Module();
    Recordset relatives = LoadRelatives(GetParty()->GetPatient().patientID);
    for (relatives.First(); !relatives.Eof(); relatives.Next()) {
        if (relatives.Bool("Deceased"))
            continue;
        const QString type = FrameData()->GetTerm(relatives.Get<TermID>("RelativeTypeID")).termName, custodian = relatives.Bool("Custodian")
            ? '(' + tr("Custodian") + ')' : QString();
        const PatientID patient = module.FindPatientIDByCodeNumber(relatives.Text("CodeNumber"));
        lines.push_back({(type + "   " + custodian).trimmed(), relatives.Text("Name"), patient, patient ? module.DoubtAbout(relatives, patient) : QString()});
        for (const auto &[field, kind] : {std::pair("PhoneNumber", tr("Home")), {"MobilePhone", tr("Mobile")}, {"WorkPhone", tr("Work")}})
            if (!relatives.Text(field).isEmpty())
                lines.push_back({{}, relatives.Text(field) + "  (" + kind + ')', {}, {}});
    }
    RichView1->Clear();
    if (lines.empty())
        return;
    const int lineHeight = QFontMetrics(RichView1->Document().Sheet().Font(rtText)).height(), fit = std::max(1, (height() - 8) / lineHeight);
    const bool cut = int(lines.size()) > fit;
    if (cut)
        lines.resize(size_t(fit - 1));
    if (!lines.empty()) {
        const RichTable table = RichView1->Writer().AddTable(int(lines.size()), 2);
        table.SetSpacing(0, 0);
        for (int row = 0; row < int(lines.size()); ++row) {
            const Line &line = lines[size_t(row)];
            table.Cell(row, 0).AddText(line.type, rtText, rpDefault);
            table.Cell(row, 1).AddText(line.text, line.patient ? rtLink : rtText, rpDefault, line.patient.value, line.doubt);
        }
    }
    if (cut)
        RichView1->Writer().AddText(tr("more..."), rtText, rpDefault);
    RichView1->moveCursor(QTextCursor::Start);
}

#include "moc_patients_mini.cpp"
