#include "modules/sickleave/swedish/sicklist_edit.h"
#include "controls/fields/typedfield.h"
#include "framework/modulesettings.h"
#include "modules/record/printedrows.h"
#include "modules/record/privacy.h"

namespace {
// The level that ended last goes on from the next day.
void ContinuePeriods(Certificate &certificate)
{
    const auto last = std::ranges::max_element(certificate.periods, {}, [](const Certificate::Period &period) { return CertificateDate(period.to); });
    const DateTime end = CertificateDate(last->to);
    certificate.periods = {};
    last->from = CertificateDate(end.AddDays(1));
}

Recordset FormFields(const Certificate &c)
{
    QList<FieldDef> fields;
    QVariantList values;
    const auto add = [&](const QString &name, FieldType type, const QVariant &value, int size = 0) {
        fields << FieldDef{name, type, size};
        values << value;
    };
    for (const auto &[name, text] : {std::pair("Diagnosis", c.diagnosis), {"Anamnes", c.anamnesis}, {"Status", c.status}, {"Begransning", c.limitation},
                                     {"ArbetsUppgifter", c.workTasks}, {"Workcapacity", c.workCapacity}, {"Ovrigt", c.other}})
        add(name, FieldType::Memo, text);
    for (const auto &[name, number] : {std::pair("Rehab", c.rehab), {"ArbetsStatus", c.workStatus}, {"Prognos", c.prognosis}, {"Resor", c.travel},
                                       {"KontaktFK", c.contact}})
        add(name, FieldType::Integer, number);
    add("Sml", FieldType::Boolean, c.sml);
    add("CompanyHealthCare", FieldType::Boolean, c.companyHealthCare);
    add("DiagnosisCode", FieldType::String, c.diagnosisCode, 10);
    for (int i = 0; const QString &date : c.sources)
        add(QString("StatusDate%1").arg(++i), FieldType::String, date, 11);
    for (int i = 0; const Certificate::Measure &measure : c.measures) {
        add(QString("Foreskrift%1").arg(++i), FieldType::Boolean, measure.checked);
        add(QString("ForeskriftText%1").arg(i), FieldType::String, measure.text, 100);
    }
    for (int i = 0; const Certificate::Period &period : c.periods) {
        add(QString("Nedsatt%1From").arg(sickLeavePercents[i]), FieldType::String, period.from, 11);
        add(QString("Nedsatt%1Tom").arg(sickLeavePercents[i++]), FieldType::String, period.to, 11);
    }
    Recordset row(fields);
    row.AddRow(values);
    return row;
}
}

TfrmSickListEdit2007::TfrmSickListEdit2007(QWidget *parent)
    : RecordEdit(parent, tr("New Sickleave (SV)"), tr("Edit Sickleave (SV)")), outputs_(new Outputs(*this, *frmNotatInfo1, tr("Send")))
{
    helpContext = 14002;
    SetForm(form_);
    ToolBar()->addSeparator();
    ui::AddTool(ToolBar(), outputs_->cbSend);
    outputs_->cbSend->setEnabled(false);
    form_->documentationDate = [this] { return GetParty()->GetDate(); };
    on(form_, &CertificateForm::Changed, this, [this] { DataChanged(); });
    on(outputs_->cbSend, &QCheckBox::clicked, this, [this](bool ticked) {
        if (IsNew())                    // who corrects an old certificate says nothing about the next ones
            ModuleSettings(miSickList).WriteBool("SendToOutBox", ticked);
    });
}

void TfrmSickListEdit2007::LoadUserSettings(TRegItem *settings)
{
    RecordEdit::LoadUserSettings(settings);
    settings_ = TZVCustomSettings(settings).Read<TZVSickListSettings>();
}

void TfrmSickListEdit2007::InitFrame()
{
    SetCanPrint(true);
    RecordEdit::InitFrame();
    form_->imageFK->setPixmap(Module().GetImage().pixmap(24));
    outputs_->cbSend->setEnabled(!Module().MessageAddresses().IsEmpty());
    outputs_->Propose(outputs_->cbSend, outputs_->cbSend->isEnabled() && settings_.sendToOutBox);
    UpdateButtons();
    form_->FocusFirst();
    outputs_->ShowStored(tr("This sickleave has been sent."));
    if (IsExtension())
        Extend();
}

void TfrmSickListEdit2007::Extend()
{
    const RecordRows earlier = Module().GetRow(dataRowID);
    Module().CheckPatient(earlier);
    setWindowTitle(tr("Extend Sickleave (SV)"));
    TfrmExtendSettings dialog(this);
    dialog.SetCopyFlags(settings_.settingsExtend);
    if (earlier.IsEmpty() || dialog.ShowModal() != mrOk)
        return CloseFrame();
    OfferPrivate(*this, earlier.Bool("Private"));
    const auto stored = FromRow<SickList>(earlier);
    Certificate certificate = ReadOrLock(stored, CertificateFlags(dialog.GetCopyFlags()));
    ContinuePeriods(certificate);
    form_->Show(certificate, stored.comment);
    UpdateButtons();
}

Certificate TfrmSickListEdit2007::ReadOrLock(const SickList &stored, const CertificateFlags &items)
{
    Certificate certificate;
    try {
        ReadCertificateXML(stored.xmlData, certificate, items);
    } catch (const Error &error) {
        isLocked_ = true;
        MessageDlgDefault(error.Text(), mtError, mbOK);
    }
    return certificate;
}

void TfrmSickListEdit2007::Prepare(RecordRows &opened)
{
    const auto stored = FromRow<SickList>(opened);
    form_->Show(IsNew() ? Certificate() : ReadOrLock(stored, CertificateFlags()), stored.comment);
}

void TfrmSickListEdit2007::UpdateButtons()
{
    RecordEdit::UpdateButtons();
    if (!isLocked_)
        return;
    for (const char *const tool : {"btnSave", "btnSign"})
        Tool(tool)->setEnabled(false);
    for (int page = 0; page < form_->count(); ++page)
        static_cast<QScrollArea *>(form_->widget(page))->widget()->setEnabled(false);
    frmNotatInfo1->setEnabled(false);
    SetCanPrint(false);
}

bool TfrmSickListEdit2007::ValidateCertificate()
{
    return !isLocked_ && TypedField::Check(this) && form_->ValidateCertificate(CertificateFlags(settings_.mandatory), outputs_->Sends());
}

bool TfrmSickListEdit2007::Save()
{
    if (!ValidateCertificate())
        return false;
    outputs_->AskAgain(tr("Would you like to send modified sickleave?"), tr("Do you wish to resend this version ?"));
    return RecordEdit::Save();
}

void TfrmSickListEdit2007::StoreInputs()
{
    const Certificate certificate = form_->Get();
    if (IsNew())
        record.type = IsExtension() ? "F" : "I";
    record.certificateVersion = "2007_1";
    record.diagnosis = certificate.diagnosis.isEmpty() && certificate.sml ? form_->SmlCaption() : certificate.diagnosis;
    record.diagnosisCode = certificate.diagnosisCode;
    for (int i = 0; const Certificate::Period &period : certificate.periods)
        record.SetPeriod(sickLeavePercents[i++], CertificateDate(period.from), CertificateDate(period.to));
    record.xmlData = BuildCertificateXML(certificate);
    LoadCertificateXML(record.xmlData);         // a text that nobody could read again is not stored
    record.comment = form_->GetComment();
    Store();
}

// What is on the screen, saved or not: the doctor signs the paper.
void TfrmSickListEdit2007::Print()
{
    if (!ValidateCertificate())
        return;
    WriteHeads();               // whoever prints an earlier certificate again did not issue it today
    TZVReportManager manager(GetParty(), "SickList_Form1");
    manager.careliableID = rows.Get<UserDataID>("OwnedBy");
    manager.unitID = rows.Get<UnitID>("UnitID");
    Recordset head = rows.Clone();
    if (!IsNew()) {                 // it may have been changed or deleted at another desk since
        head.Edit();
        CopyFieldValues(head, Module().GetRow(dataRowID), {"LastVersion", "Deleted"});
        head.Post();
    }
    const Recordset printed = PrintedRows(manager, FormFields(form_->Get()), head);
    manager.AddXDataset("sida1", printed);
    manager.Execute();
}

#include "moc_sicklist_edit.cpp"
