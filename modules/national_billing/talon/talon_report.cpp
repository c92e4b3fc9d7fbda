#include "modules/national_billing/talon/talon_report.h"
#include "controls/layout.h"
#include "core/base/dates.h"
#include "core/base/text.h"
#include "core/facade/address.h"
#include "core/session/systemsetting.h"
#include "core/session/together.h"
#include "frames/rowfilters.h"

namespace {
// Visits the rows that have a value in one field. They are grouped once for all Talons.
auto RowsBy(Recordset rows, const char *field)
{
    QHash<QString, QList<int>> places;
    for (rows.First(); !rows.Eof(); rows.Next())
        places[rows.Text(field)] << rows.RecNo();
    return [=](const QString &value, const std::function<void(const Recordset &)> &visit) mutable {
        for (const int place : places.value(value)) {
            rows.MoveTo(place);
            visit(rows);
        }
    };
}

QString AgencyHost()
{
    const QString host = SystemSettingValue("Talon", "NamespaceHost");
    return host.isEmpty() ? "localhost" : host;
}
}

// An element comes into being where it is first written: this is the order of the file.
void FillAccountingDocuments(const TalonXML::TXMLAccounting_documents_list &list, const std::array<Recordset, 5> &data,
                             const QHash<UserDataID, QString> &userCodes, const QString &unitCode)
{
    auto manipulations = RowsBy(data[1], "TalonID"), groups = RowsBy(data[2], "TalonID"), diagnoses = RowsBy(data[3], "TalonID");
    auto patients = RowsBy(data[4], "PatientID");
    Recordset talon = data[0];
    for (talon.First(); !talon.Eof(); talon.Next()) {
        const QString id = talon.Text("TalonID");
        const auto document = list.Add();
        document.Settalon_series(talon.Text("Serie"));
        document.Settalon_number(talon.Text("Number"));
        const auto day = [&](const char *field) { return talon.Date(field).ToQDate().toString("dd.MM.yyyy"); };     // as Latvian desks write it
        document.Setstart_date(day("StartDate"));
        document.Setend_date(day("EndDate"));
        document.Setpayer_code(talon.Text("PayerCode"));
        if (!talon.IsNull("InsurerCode"))
            document.Setinsurerer_code(talon.Text("InsurerCode"));
        document.Setepisode_type(talon.Text("EpisodeType"));
        document.Setassistance_type(talon.Text("AssistanceType"));
        document.Setforward_type(talon.Text("ForwardType"));

        const auto visits = document.visits();
        visits.Setinstitution_all(talon.Int("VisitAll"));
        visits.Setinstitution_primary(talon.Int("VisitPrimary"));
        visits.Sethome_by_patient_all(talon.Int("VisitPatientAll"));
        visits.Sethome_by_patient_primary(talon.Int("VisitPatientPrimary"));
        visits.Sethome_by_doctor_all(talon.Int("VisitDoctorAll"));
        visits.Sethome_by_doctor_primary(talon.Int("VisitDoctorPrimary"));

        if (talon.Text("ForwardType").toInt() > 0) {
            const auto sender = document.sender_data();
            sender.Setsender_doctor_person_code(talon.Text("SubstituteCode"));
            sender.Setsender_doctor_speciality_code(talon.Text("SubstituteSpecialityCode"));
            sender.Setsender_institution_code(talon.Text("SubstituteUnitCode"));
        }
        const auto provider = document.provider_data();
        provider.Setprovider_doctor_person_code(userCodes.value(talon.Get<UserDataID>("OwnedBy")));
        provider.Setprovider_doctor_speciality_code(talon.Text("SpecialityCode"));
        provider.Setprovider_institution_code(unitCode);
        provider.Setprovider_structural_unit_type(talon.Text("UnitType"));
        if (!talon.IsNull("SubstituteCode"))
            document.Setsubstitute_person_code(talon.Text("SubstituteCode"));

        const auto patient = document.patient_data();
        patients(talon.Text("PatientID"), [&](const Recordset &row) {
            const QString name = row.Text("Name");
            const qsizetype comma = name.indexOf(',');
            patient.Setpatient_name(name.mid(comma + 1));
            patient.Setpatient_surname(comma < 0 ? QString() : name.left(comma));
            if (row.Text("CodeNumberType") == "C")
                patient.Setpatient_person_code(row.Text("CodeNumber"));
            patient.Setpatient_sex_code(row.Text("Sex") == "M" ? "1" : "2");
        });
        patient.Setpatient_atvk_code(talon.Text("TerritoryCode"));
        groups(id, [&](const Recordset &row) { patient.patient_groups().Add(row.Text("Code")); });

        const auto addDiagnosis = [&](const char *type, bool complication, const QString &code) {
            const auto entry = document.diagnosis().Add();
            entry.Settype(type);
            entry.Setcomplication(complication);
            entry.SetNodeText(code);
        };
        addDiagnosis("1", talon.Bool("Complication"), talon.Text("DiagnoseCode"));
        diagnoses(id, [&](const Recordset &row) { addDiagnosis("2", row.Bool("Complication"), row.Text("Code")); });
        manipulations(id, [&](const Recordset &row) {
            const auto entry = document.manipulations_list().Add();
            entry.SetNodeText(row.Text("Code"));
            entry.Setcount(row.Int("Count"));
        });
    }
}

TalonReport::TalonReport()
{
    const auto settings = TZVTalonSettings::Load();
    ReportToFile = !settings.sendByZNX;
    ReportPath = settings.initFolder;
    ReportAddressID = settings.initAddrID;
}

QStringList TalonReport::CheckProviderCodes(const std::vector<ListedTalon> &talons)
{
    const Recordset systems = Ask(&ITalonLv::GetReportSettings);
    const auto codeIn = [&](Recordset codes, const char *system) { return codes.Locate("TermID", systems.Int(system)) ? codes.Text("Code") : QString(); };
    const auto refuse = [](QString refusal, int length, const QString &whose) {
        MessageDlgDefault(refusal.replace("%d", QString::number(length)).replace("%s", whose), mtWarning, mbOK);
    };
    CareProviderUnitCode = codeIn(Ask(&IFrameSet::GetUnitTermCodes, FrameData()->unitID), "ReportUnitCodeSys");
    if (CareProviderUnitCode.size() != TTalonReferral::unitCodeLength) {
        refuse(tr("Care provider unitcode: \"%s\" is not valid. %d digits required."), TTalonReferral::unitCodeLength, CareProviderUnitCode);
        return {};
    }
    CareProviderUserCodes.clear();
    QStringList valid, without, sexless;
    for (const ListedTalon &talon : talons) {
        if (!CareProviderUserCodes.contains(talon.ownedBy))
            CareProviderUserCodes[talon.ownedBy] = codeIn(Ask(&IFrameSet::GetUserTermCodes, talon.ownedBy), "ReportUserCodeSys");
        if (talon.sex != "M" && talon.sex != "F")           // numbers of Latvia do not tell it, and the report would say "female"
            sexless << talon.NumberText() + ' ' + talon.patientName;
        else if (CareProviderUserCodes[talon.ownedBy].size() == TTalonReferral::codeLength)
            valid << talon.id;
        else if (const QString name = FrameData()->GetUser(talon.ownedBy).name; !without.contains(name))
            without << name;
    }
    sexless.removeDuplicates();
    if (!sexless.isEmpty())
        MessageDlgDefault(tr("Neither male nor female is ticked for these patients, so their Talons are not sent:\r\n%1").arg(sexless.join("\r\n")),
                          mtWarning, mbOK);
    if (!without.isEmpty())
        refuse(tr("These colleagues have no care provider usercode of %d digits, so their Talons are not sent:\r\n%s"), TTalonReferral::codeLength,
               without.join("\r\n"));
    return valid;
}

bool TalonReport::AskDestination(QWidget *owner)
{
    TFormReportOptions dialog(owner);
    (ReportToFile ? dialog.RadioToFile : dialog.RadioToOutbox)->setChecked(true);
    dialog.SetPath(ReportPath);
    dialog.ComboAddress->setCurrentIndex(dialog.ComboAddress->findData(ReportAddressID.value));
    if (dialog.ShowModal() != mrOk)
        return false;
    auto settings = TZVTalonSettings::Load();
    if ((ReportToFile = dialog.RadioToFile->isChecked()))
        settings.initFolder = ReportPath = dialog.EditPath->text();
    else
        settings.initAddrID = ReportAddressID = AddressID(dialog.ComboAddress->currentData().toInt());
    settings.Save();
    return true;
}

bool TalonReport::Send(const QStringList &talons, AnyUserID sender, bool again) const
{
    const WaitCursor wait;
    const auto report = NewAccountingDocumentsList(AgencyHost());
    const auto read = [&] { return Ask(&ITalonLv::GetTalonReportData, talons); };          // refuses open ones
    const auto statesOf = [](Recordset talons) {
        QStringList states;
        for (talons.First(); !talons.Eof(); talons.Next())
            states << talons.Text("Version") + talons.Text("Status");
        return states;
    };
    const std::array<Recordset, 5> data = read();
    if (Recordset talon = data[0]; !again && talon.Locate("Status", "R"))
        return false;
    FillAccountingDocuments(report, data, CareProviderUserCodes, CareProviderUnitCode);
    if (ReportToFile)
        report.OwnerDocument().SaveToFile(ReportPath);
    Together together;                  // Talons that left without being marked would be reported once more
    const int messageID = ReportToFile ? 0 : Ask(&ITalonLv::SendReport, Base64EncodeAnsi(report.OwnerDocument().Bytes()), ReportAddressID, sender);
    if (messageID && statesOf(read()[0]) != statesOf(data[0]))          // a colleague may have been faster; another one waits from here on
        return false;
    Ask(&ITalonLv::MarkTalonsReported, talons, messageID);
    together.Commit();
    return true;
}

TFormReportOptions::TFormReportOptions(QWidget *owner)
    : TZVStoredPosForm(owner, "FormReportOptions"), RadioToFile(ui::MakeField<QRadioButton>("RadioToFile", tr("Save to file"))),
      RadioToOutbox(ui::MakeField<QRadioButton>("RadioToOutbox", tr("Add to outbox"))), EditPath(ui::MakeField<QLineEdit>("EditPath")),
      ComboAddress(ui::MakeField<QComboBox>("ComboAddress", {}, ui::Wide::Name))
{
    using namespace ui;
    setWindowTitle(tr("Report talon"));
    helpContext = HelpContext(130001);
    useStoredSize = false;
    EditPath->setMinimumWidth(EditPath->fontMetrics().averageCharWidth() * 56);
    QPushButton *const ButtonBrowse = button("ButtonBrowse", "...");
    setLayout(column(row(RadioToFile, RadioToOutbox, stretch()), line(tr("Path:"), EditPath, ButtonBrowse), line(tr("Address:"), ComboAddress), stretch(),
                     ButtonRow({.onOK = [this] { return Check(); }, .okName = "ButtonOK", .cancelName = "ButtonCancel", .helpName = nullptr})));
    on(ButtonBrowse, &QPushButton::clicked, this, [this] { Browse(); });
    on(RadioToFile, &QRadioButton::toggled, this, [=, this](bool toFile) {
        EnableWithCaption(EditPath, toFile);
        ButtonBrowse->setEnabled(toFile);
        EnableWithCaption(ComboAddress, !toFile);
    });
    RadioToFile->setChecked(true);
    for (Recordset addresses = Ask(&IAddress::GetReceivers, "ZRKTalonLvReport"); !addresses.Eof(); addresses.Next())
        if (!addresses.Text("EID").isEmpty())
            ComboAddress->addItem(addresses.Text("Name"), addresses.Int("AddressID"));
}

// The setting follows the user to other computers, which may not have that folder.
void TFormReportOptions::SetPath(const QString &path)
{
    const QFileInfo last(path);
    const QDir folder = last.isAbsolute() && last.dir().exists() ? last.dir() : QDir::home();
    EditPath->setText(folder.filePath("apans_" + Now().ToQDateTime().toString("ddMMyyyy_HHmmss") + ".xml"));
}

void TFormReportOptions::Browse()
{
    QFileDialog dialog(this, {}, EditPath->text(), tr("XML files") + " (*.xml)");
    dialog.setAcceptMode(QFileDialog::AcceptSave);
    dialog.setDefaultSuffix("xml");
    if (dialog.exec())
        EditPath->setText(dialog.selectedFiles().value(0));
}

bool TFormReportOptions::Check()
{
    if (RadioToOutbox->isChecked() && ComboAddress->currentIndex() < 0)
        return ui::Refuse(ComboAddress, tr("No address selected."));
    return !QFileInfo(EditPath->text()).isFile() || MessageDlgHelp(tr("File already exists. Overwrite?"), mtWarning, mbYes | mbNo, {}, mbNo) != mrNo;
}

#include "moc_talon_report.cpp"
