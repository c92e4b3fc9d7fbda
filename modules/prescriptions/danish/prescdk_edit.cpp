#include "modules/prescriptions/danish/prescdk_edit.h"
#include "controls/fields/monthcalendar.h"
#include "controls/uihelpers.h"
#include "modules/prescriptions/dosagefields.h"
#include "modules/prescriptions/printdialog.h"

using namespace ui;

TfrmPrescriptionDkEdit::TfrmPrescriptionDkEdit(QWidget *parent) : OfModule(parent, tr("New Prescription (DK)"), tr("Pharmacy:"))
{
    helpContext = 27002;
    editCaption = tr("Edit Prescription (DK)");
    closesWithoutDrug = true;
    refusalKind = mtError;
    sentNoticeKind = mtWarning;
    AddTool("btnPrescribe", tr("Prescribe"), "prescription", [this] { search_->Prescribe(); });
    AddTool("btnFree", tr("Precscribe Free"), "new", [this] {
        if (CheckFreeAllowed())
            AddNewLine(std::make_unique<TZVPrescriptionDkFree>(loNew, StartDate(loNew)));
    });
    AddLineTools();
    AddTool("btnPatInfo", tr("Patient info..."), "patientdata", [this] { Module().EditPrescDkPatientInfo(this); });
    AddTool("btnQVRVersion", tr("QVR Version"), "info", [this] { ShowQvrInfo(*services_.database); });
    for (const char *const tool : {"btnFass", "btnInter"})
        Tool(tool)->setVisible(!IsLimitedMode());
}

bool TfrmPrescriptionDkEdit::MakePages()
{
    const DrugDatabase database = ConnectQvr();
    if (!database)
        return false;
    services_ = {database, new TZVPrescriptionDkInteraction(database, [this] { return DrugList(); })};
    pnlContainer->addWidget(services_.interaction);
    pnlContainer->addWidget(fass_ = new TZVPrescriptionDkFass(database));
    AddSearch(search_ = new TZVPrescriptionDkSearch(database));
    on(search_, &TZVPrescriptionDkSearch::DrugChosen, this, &TfrmPrescriptionDkEdit::AddDrugFromSearch);
    return true;
}

void TfrmPrescriptionDkEdit::TakeSettings()
{
    const auto settings = TZVPrescriptionDkSettings::Load();
    cbShowPSettings->setChecked(settings.showPrinterSettings);
    cmbOutput->setCurrentIndex(std::clamp(settings.outputType, 0, cmbOutput->count() - 1));
}

// A stored set keeps what it said.
void TfrmPrescriptionDkEdit::TakePatientDefaults()
{
    if (!IsNew())
        return;
    const Busy busy(this);
    const Recordset info = Module().GetPatientInfoData();
    ProposeInfo(info.Text("Information"));
    ShowPharmacy(info.Get<AddressID>("AddressID"));
}

void TfrmPrescriptionDkEdit::UpdateButtons()
{
    FormEditor::UpdateButtons();
    if (search_ && !qobject_cast<FormLine *>(pnlContainer->currentWidget()))
        for (const char *const tool : {"btnSave", "btnSign", "btnDelete"})
            Tool(tool)->setEnabled(false);
}

// Lines

void TfrmPrescriptionDkEdit::ShowFormHead(const Recordset &head)
{
    delivery_ = {head.Get<AddressID>("AddressID"), head.Text("DeliveryCode"), head.Text("DeliveryLocationType"), head.Text("DeliveryLocation"),
                 head.Bool("DoseSchemeCopy")};
    ShowPharmacy(delivery_.receiver);
}

std::unique_ptr<FormLine> TfrmPrescriptionDkEdit::MakeStoredLine(const StoredLine &stored, PrescLineOrigin origin)
{
    if (stored.drug.drugID.isEmpty()) {
        auto line = std::make_unique<TZVPrescriptionDkFree>(origin, StartDate(origin));
        line->LoadFreeFromRecord(stored);
        return line;
    }
    std::optional<qvr::Drug> drug;
    try {
        drug = services_.database->getDrugByDrugId(stored.drug.drugID);
    } catch (const qvr::DrugNotFound &) {       // the user is told its name instead
    }
    if (!drug)
        return nullptr;
    auto line = std::make_unique<TZVPrescriptionDkDrug>(origin, StartDate(origin), services_, *drug);
    line->LoadFromRecord(stored);
    return line;
}

void TfrmPrescriptionDkEdit::AddDrugFromSearch(const QString &drugID, const QString &articleNo)
{
    const std::optional<qvr::Drug> drug = services_.database->getDrugByDrugId(drugID);
    if (!drug)
        throw Error(tr("DrugId '%1' not found!").arg(drugID));
    auto line = std::make_unique<TZVPrescriptionDkDrug>(loNew, StartDate(loNew), services_, *drug);
    line->NewFromDrug(articleNo);
    AddNewLine(std::move(line));
}

// Pages

TZVInteractionList TfrmPrescriptionDkEdit::ReadTaken()
{
    TZVInteractionList drugs;
    for (const PrescEntry &entry : KnownOfRows<PrescEntry>(Module().OfPatient(&IPrescDk::GetCurrentPrescriptions)))
        if (!entry.drugID.isEmpty())
            drugs.Add(entry.drugID, entry.name, entry.atcCode);
    return drugs;
}

QString TfrmPrescriptionDkEdit::DrugInFront() const
{
    const QWidget *const page = pnlContainer->currentWidget();
    if (!Tool("btnFass")->isVisible())          // limited mode: the marks of a line lead nowhere
        return {};
    if (page == search_)
        return search_->FocusedDrugID();
    if (page == fass_ || page == services_.interaction)
        return pageDrug_;
    return FocusedLine() ? FocusedLine()->Drug().drugID : QString();
}

void TfrmPrescriptionDkEdit::ShowFass(const QString &anchor)
{
    const QString drugID = DrugInFront();
    if (drugID.isEmpty() || !fass_->Load(drugID, anchor))
        return;
    pageDrug_ = drugID;
    ShowPage(fass_);
}

void TfrmPrescriptionDkEdit::ShowInteractions(bool ofThisPatient)
{
    const QString drugID = DrugInFront();
    if (drugID.isEmpty())
        return;
    services_.interaction->Check(drugID, ofThisPatient);
    pageDrug_ = drugID;
    ShowPage(services_.interaction);
}

// Paper and message

QList<const TZVPrescriptionDkBase *> TfrmPrescriptionDkEdit::FormLines() const
{
    QList<const TZVPrescriptionDkBase *> lines;
    for (const FormLine *const line : LinesOnForm())
        lines << static_cast<const TZVPrescriptionDkBase *>(line);
    return lines;
}

void TfrmPrescriptionDkEdit::Print()
{
    if (Output() == outPrinter && ValidateLines() && !LinesOnForm().isEmpty() && PrintForm() && HasUnsavedChanges())
        TellNotSaved();
}

// Narcotics, dose-dispensed drugs and all others do not share a page.
Recordset TfrmPrescriptionDkEdit::PrintRows() const
{
    constexpr int rowsOfPage = 3;
    Recordset rows = PrescDkPrintRows();
    for (const int group : {0, 1, 2}) {
        for (const TZVPrescriptionDkBase *const line : FormLines())
            if (group == (line->IsNarcotic() ? 0 : line->IsDosdispense() ? 1 : 2))
                line->AddPrintRow(rows);
        if (group < 2)
            PadPrintRows(rows, (rowsOfPage - rows.RecordCount() % rowsOfPage) % rowsOfPage);
    }
    for (rows.First(); !rows.Eof(); rows.Next()) {
        rows.Set("FormPage", (rows.RecNo() - 1) / rowsOfPage + 1);
        rows.Post();
    }
    return rows;
}

bool TfrmPrescriptionDkEdit::PrintForm()
{
    TZVFormPrescDkPrint dialog(this, GetParty(), Prescriber(), EditInfo->text());
    dialog.lines = PrintRows();
    return PrintBy(dialog);
}

bool TfrmPrescriptionDkEdit::ChooseReceiver()
{
    if (!ValidatePrescriptionDk(FrameData()->unitID, Prescriber().userDataID))
        return false;
    TZVPrescDkSend::Request request{.comment = EditInfo->text(), .delivery = delivery_};
    for (const TZVPrescriptionDkBase *const line : FormLines()) {
        request.names << line->DisplayName();
        request.hasDosdispense |= line->IsDosdispense();
    }
    if (MaySendFor(Prescriber().userDataID))
        request.printReminder = [this] {
            Recordset rows = PrescDkPrintRows();
            for (const FormLine *const line : LinesOnForm())
                line->AddPrintRow(rows);
            rows.First();
            return MayGiveOut() && PrintReminder(GetParty(), Prescriber().userDataID, "PrescriptionDk_Reminder", rows);
        };
    TZVPrescDkSend dialog(this, GetParty()->GetPatient().patientID, request);
    if (dialog.ShowModal() != mrOk)
        return false;
    if (dialog.Delivery() != delivery_)
        DataChanged();
    delivery_ = dialog.Delivery();
    ShowPharmacy(delivery_.receiver);
    EditInfo->setText(dialog.Comment());
    return true;
}

void TfrmPrescriptionDkEdit::WriteFormHead(Recordset &head) const
{
    if (const auto version = services_.database->getQVRVersion())
        head.Set("LmsDbVersion", version->VersionLMS);
    const bool sends = outputs_->Sends();
    if (!sends && !IsNew())
        return;
    const DkDelivery delivery = sends ? delivery_ : DkDelivery();
    SetFieldAsVariant(head, "AddressID", delivery.receiver.value, !sends);
    SetFieldAsString(head, "DeliveryCode", delivery.code, true);
    SetFieldAsString(head, "DeliveryLocationType", delivery.locationType, true);
    SetFieldAsString(head, "DeliveryLocation", delivery.location, true);
    head.Set("DoseSchemeCopy", delivery.doseSchemeCopy);
}

// Dose change

TfrmPrescriptionDkDoseChange::TfrmPrescriptionDkDoseChange(QWidget *parent)
    : OfModule(parent, 27009), cmbDosage(new PatternBox("cmbDosage")), CalendarFrom(MakeField<TZVDropDownMonthCalendar>("CalendarFrom")),
      CalendarTo(MakeField<TZVDropDownMonthCalendar>("CalendarTo"))
{
    SetPage(page(line(tr("Prescription:"), lblName),
                 line(tr("Dosage:"), cmbDosage),
                 line(tr("Treatment periode:"), CalendarFrom, CalendarTo),
                 line(tr("Comment:"), memComment)));
    new DosageLine(cmbDosage->lineEdit());
    // Without another dosage there is nothing to save.
    on(cmbDosage, &QComboBox::editTextChanged, this, [this](const QString &text) {
        if (IsIdle())
            text.trimmed().compare(former.Text("Dosage").trimmed(), Qt::CaseInsensitive) ? DataChanged() : DataSaved();
    });
}

QWidget *TfrmPrescriptionDkDoseChange::ShowDrug()
{
    const auto entry = KnownOfRow<PrescEntry>(former);
    if (const DrugDatabase database = entry.drugID.isEmpty() ? nullptr : ConnectQvr())
        cmbDosage->Offer(database->getDosagePattern(entry.drugID));
    lblName->setText(entry.DisplayName());
    cmbDosage->Show(entry.dosage);
    // A drug that has ended stays on the list. With the new dosage it is taken up again, and was not taken between.
    const QDate day = GetParty()->GetDate().ToQDate();
    const bool hasEnded = entry.endDate.isValid() && entry.endDate < day;
    CalendarFrom->SetDate(hasEnded ? day : entry.startDate);
    CalendarTo->SetDate(hasEnded ? QDate() : entry.endDate);
    return cmbDosage;
}

bool TfrmPrescriptionDkDoseChange::WriteDosage(Recordset &entry)
{
    if (EndsBeforeStart(CalendarFrom, CalendarTo))
        return Refuse(CalendarTo, tr("Invalid treatement period."));
    cmbDosage->Write(entry, "Dosage");
    entry.Set("StartDate", DateOrEmpty(CalendarFrom));
    entry.Set("EndDate", DateOrEmpty(CalendarTo));
    return true;
}

#include "moc_prescdk_edit.cpp"
