#include "modules/national_billing/bills/dkpatientdata.h"
#include "controls/richtext/richview.h"
#include "frames/patientcards.h"
#include "frames/patientstyles.h"
#include "framework/modulecommand.h"
#include "modules/national_billing/bills/economydk_utils.h"

TfrmEconomyDkPatientAttributes::TfrmEconomyDkPatientAttributes(QWidget *parent, bool inDialog)
    : TZVPatientPropertyFrame(parent), cbxPatientGroup(ui::MakeField<QComboBox>("cbxPatientGroup", {}, ui::Wide::LongChoice)),
      cbxHealthInsuranceGroup(ui::MakeField<QComboBox>("cbxHealthInsuranceGroup", {}, ui::Wide::LongChoice)),
      cbxAgreement(ui::MakeField<QComboBox>("cbxAgreement", {}, ui::Wide::LongChoice)),
      edtBillStatisticValue(ui::MakeField<QLineEdit>("edtBillStatisticValue", {}, ui::Wide::Code))
{
    setWindowTitle(tr("Economy (Dk)"));
    helpContext = 125106;
    ui::SetFieldSize(edtBillStatisticValue, 6);
    QLayout *const fields = ui::column(ui::line(tr("&Patientgroup"), cbxPatientGroup), ui::line(tr("Health&insurancegroup"), cbxHealthInsuranceGroup),
                                       ui::line(tr("&Agreement"), cbxAgreement), ui::line(tr("&Bill statistic value"), edtBillStatisticValue));
    setLayout(inDialog ? ui::areas(fields) : ui::areas(ui::page(fields)));
    cbxAgreement->installEventFilter(this);
    on(cbxAgreement, &QComboBox::currentIndexChanged, this, [this] { agreementChosen_ = true; });
    for (const QComboBox *const combo : {cbxPatientGroup, cbxHealthInsuranceGroup, cbxAgreement})
        on(combo, &QComboBox::currentIndexChanged, this, [this] { SetModified(); });
    on(edtBillStatisticValue, &QLineEdit::textChanged, this, [this] { SetModified(); });
}

bool TfrmEconomyDkPatientAttributes::eventFilter(QObject *object, QEvent *event)
{
    if (event->type() != QEvent::KeyPress || static_cast<QKeyEvent *>(event)->key() != Qt::Key_Delete)
        return TZVPatientPropertyFrame::eventFilter(object, event);
    cbxAgreement->setCurrentIndex(-1);
    return true;
}

void TfrmEconomyDkPatientAttributes::Activate()
{
    if (!IsShown())
        Revert();
    TZVPatientPropertyFrame::Activate();
}

void TfrmEconomyDkPatientAttributes::Revert()
{
    {
        const Busy busy(this);
        FillPatientGroupCombo(cbxPatientGroup);
        FillHealthInsuranceGroupCombo(cbxHealthInsuranceGroup);
        FillAgreementCombo(cbxAgreement);
        const Recordset stored = Ask(&IEDkClient::GetPatientData, GetPatientID());
        shown_ = stored;
        const auto data = FromRow<DkPatientData>(stored);
        SelectCode(cbxPatientGroup, data.patientGroup);
        SelectCode(cbxHealthInsuranceGroup, data.healthInsuranceGroup);
        SelectAgreement(cbxAgreement, data.agreementID);
        ui::SetFieldValue(edtBillStatisticValue, data.billStatisticValue);
    }
    agreementChosen_ = false;
    SetModified(false);
}

bool TfrmEconomyDkPatientAttributes::Check()
{
    const auto refuse = [this](QWidget *field, const QString &why) {
        ShowTab(0);
        return ui::Refuse(field, why);
    };
    if (cbxPatientGroup->currentIndex() < 0)
        return refuse(cbxPatientGroup, tr("You must choose a ") + tr("PatientGroup"));
    if (cbxHealthInsuranceGroup->currentIndex() < 0)
        return refuse(cbxHealthInsuranceGroup, tr("You must choose a ") + tr("HealtInsuranceGroup"));
    const qsizetype length = edtBillStatisticValue->text().size();
    return length == 0 || length == 6 || refuse(edtBillStatisticValue, tr("Statistic value must be empty or 6 characters"));
}

void TfrmEconomyDkPatientAttributes::Save()
{
    if (IsModified() && Check())
        Store();
}

void TfrmEconomyDkPatientAttributes::Store()
{
    Recordset row = Ask(&IEDkClient::GetPatientData, GetPatientID());
    shown_.NeedUnchanged(row);
    row.Edit();
    auto data = FromRow<DkPatientData>(row);
    data.patientID = GetPatientID();
    data.patientGroup = SelectedCode(cbxPatientGroup);
    data.healthInsuranceGroup = SelectedCode(cbxHealthInsuranceGroup);
    data.billStatisticValue = edtBillStatisticValue->text();
    ToRow(data, row);
    if (const std::optional<DkAgreement> agreement = GetAgreementRow(cbxAgreement); agreementChosen_)
        agreement ? row.Set("AgreementID", agreement->id) : row.Clear("AgreementID");
    row.Post();
    Ask(&IEDkClient::SavePatientData, row);
    shown_ = Ask(&IEDkClient::GetPatientData, GetPatientID());
    SetModified(false);
}

TfrmEconomyDkPatientData::TfrmEconomyDkPatientData(QWidget *owner, TZVdaModule *module, PatientID patient) : TZVStoredPosForm(owner, "frmEconomyDkPatientData")
{
    auto *const page = new TfrmEconomyDkPatientAttributes(nullptr, true);
    page->setObjectName("framePatientAttrib");
    page->SetDataModule(module);
    page->SetPatientID(patient);
    setWindowTitle(page->windowTitle());
    helpContext = HelpContext(page->helpContext);
    setLayout(ui::column(page, ButtonRow({.onOK = [page] { return page->Check() && (page->Store(), true); }})));
    page->Activate();
}

void AddPatientEconomySummary(TRichView &view, PatientID patient)
{
    using Page = TfrmEconomyDkPatientAttributes;
    const auto data = FromRow<DkPatientData>(Ask(&IEDkClient::GetPatientData, patient));
    QStringList texts{data.patientGroupDescription, data.healthInsuranceGroupDescription, data.AgreementName()};
    texts.removeIf([](const QString &text) { return text.isEmpty(); });
    if (!data.billStatisticValue.isEmpty())
        texts << Page::tr("Bill Statistic Value :") + data.billStatisticValue;
    if (texts.isEmpty())
        return;
    view.Writer().AddText(Page::tr("Economy (Dk)"), ptHeading, ppHeading);
    for (const QString &text : texts)
        view.Writer().AddText(text, ptText, ppLine);
}

// A casebook then refuses a command that names somebody else: his bill must not become that of its own patient.
PatientID PatientOfNewRow(const TZVParty &party, const TZVModuleParamCommand &command)
{
    if (const PatientID named(command.params.GetValue("Patient").toInt()); named)
        return named;
    return party.GetPatient().patientID ? party.GetPatient().patientID : ChoosePatient();
}

bool AsksForPatient(const TZVParty &party, const TZVModuleParamCommand &command)
{
    return command.GetViewState() == vsNew && !PatientID(command.params.GetValue("Patient").toInt()) && !party.GetPatient().patientID;
}

#include "moc_dkpatientdata.cpp"
