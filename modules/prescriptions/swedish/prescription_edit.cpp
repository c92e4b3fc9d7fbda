#include "modules/prescriptions/swedish/prescription_edit.h"
#include "framework/customsettings.h"
#include "modules/prescriptions/fasspage.h"
#include "modules/prescriptions/swedish/prescription_free.h"
#include "modules/prescriptions/swedish/prescription_interaction.h"
#include "modules/prescriptions/swedish/prescription_settings.h"

using namespace ui;

static constexpr int mostLines = 99;

TfrmPrescriptionEdit::TfrmPrescriptionEdit(QWidget *parent) : OfModule(parent, tr("New Prescription"), tr("Lokal pharmacy:"))
{
    helpContext = 1002;
    editCaption = tr("Edit Prescription");
    AddTool("btnPrescribe", tr("Prescribe"), "prescription", [this] { search_->Prescribe(); });
    auto *const pmFreeDrug = new QMenu(this);
    for (const auto &[name, caption, type] : {std::tuple{"miFreeDrug", tr("Free text drug"), ltFree}, {"miExtempore", tr("Extempore drug"), ltExtempore},
                                              {"miLicenceDrug", tr("Licence drug"), ltLicence}}) {
        QAction *const item = pmFreeDrug->addAction(caption);
        item->setObjectName(name);
        on(item, &QAction::triggered, this, [this, type] { miFreeDrugClick(type); });
    }
    QAction *const btnFree = AddTool("btnFree", tr("New other"), "new", [] {});
    btnFree->setMenu(pmFreeDrug);
    static_cast<QToolButton *>(ToolBar()->widgetForAction(btnFree))->setPopupMode(QToolButton::InstantPopup);
    AddLineTools();
    PanelApoDosImage = TZVPrescriptionData::AddApoDosIndicator(ToolBar());
    AddTool("btnPatInfo", tr("Patient info..."), "patientdata", [this] { Module().OpenPatientInfo(); });
    AddTool("btnTemplates", tr("Drug templates..."), "template", [this] { ManageTemplates(nullptr, -1); });
    AddTool("btnSilVersion", tr("SIL Version"), "info", [this] { ShowSilInfo(*services_.sil); });
}

bool TfrmPrescriptionEdit::MakePages()
{
    const SilClient sil = ConnectSil(true);
    if (!sil)
        return false;
    if (IsNew() && Module().PatientInfo().apoDos
        && MessageDlgDefault(tr("Patient is a regisitred Apodos patient. Despite this, do you want to continue ?"), mtWarning, mbYes | mbNo) != mrYes)
        return false;
    checks_ = std::make_unique<PrescribingChecks>(cautions, sil);
    services_ = {sil, new TZVPrescriptionInteraction(sil, [this] { return DrugList(); }), checks_.get(),
                 Ask(&IPrescSV::GetDosageCodes)};
    pnlContainer->addWidget(services_.interaction);
    pnlContainer->addWidget(fass_ = new TZVPrescriptionFass([sil](const QString &nplID) {
        return sil->getFassDocByNplId(nplID).value_or(sil::FassDoc()).XHtml;
    }));
    AddSearch(search_ = new TZVPrescriptionSearch(sil, *checks_));
    on(search_, &TZVPrescriptionSearch::DrugChosen, this, [this](const ChosenDrug &drug) {
        if (HasRoom())
            AddDrug(drug);
    });
    on(search_, &TZVPrescriptionSearch::TemplateChosen, this, &TfrmPrescriptionEdit::AddTemplate);
    return true;
}

void TfrmPrescriptionEdit::TakeSettings()
{
    const auto settings = TZVPrescriptionSettings::Load();
    cbShowPSettings->setChecked(settings.showPrinterSettings);
    cmbOutput->setCurrentIndex(std::clamp<int>(settings.outputType, outNone, outElectronic));
}

void TfrmPrescriptionEdit::SaveUserSettings(TRegItem *node)
{
    auto settings = TZVCustomSettings(node).Read<TZVPrescriptionSettings>();
    search_->SaveTemplateChoice(settings);
    TZVCustomSettings(node).Write(settings);
}

// A stored form keeps where it went and what it said. The language is not stored with it, and its reprint needs it.
void TfrmPrescriptionEdit::TakePatientDefaults()
{
    const Busy busy(this);
    const PrescPatientInfo info = Module().PatientInfo();
    PanelApoDosImage->setVisible(info.apoDos);
    labelLanguage_ = info.language;
    if (!IsNew())
        return;
    ShowPharmacy(telephonePharmacy_ = info.pharmacyID);
    ProposeInfo(info.information);
    deliveryLocation_ = info.deliveryLocation;
}

// Stored records

void TfrmPrescriptionEdit::ShowFormHead(const Recordset &head)
{
    if (Output() == outTelephone)
        ShowPharmacy(telephonePharmacy_ = head.Get<AddressID>("AddressID"));
    deliveryLocation_ = head.Text("DeliveryLocation");
}

std::unique_ptr<FormLine> TfrmPrescriptionEdit::MakeStoredLine(const StoredLine &stored, PrescLineOrigin origin)
{
    if (stored.drug.nplID.isEmpty()) {
        auto line = MakeLine<TZVPrescriptionFree>(stored.packages.size() == 1 ? FreeLineTypeOf(stored.packages[0].articleNo) : ltFree, origin);
        line->LoadStored(stored);
        return line;
    }
    const WaitCursor wait;
    const auto product = services_.sil->getDistributedDrugByNplId(stored.drug.nplID, IsNew(), -1);
    const auto drug = product ? services_.sil->getDrugByDrugId(product->drugId, false, -1) : std::nullopt;
    if (!drug)
        return nullptr;
    auto line = MakeDrugLine(*drug, product->nplId, origin);
    line->LoadStoredDrug(stored);
    return line;
}

// Lines

std::unique_ptr<TZVPrescriptionDrug> TfrmPrescriptionEdit::MakeDrugLine(const sil::Drug &drug, const QString &nplID, PrescLineOrigin origin)
{
    return MakeLine<TZVPrescriptionDrug>(drug.drugClassificationCode == "-" ? ltDrug : ltDrugX, origin, services_, drug, nplID);
}

bool TfrmPrescriptionEdit::HasRoom()
{
    if (LineCount() >= mostLines)
        MessageDlgDefault(tr("Maximum number of prescription in one prescriptionset is 99."), mtWarning, mbOK);
    return LineCount() < mostLines;
}

void TfrmPrescriptionEdit::AddDrug(const ChosenDrug &chosen, const std::optional<TZVPrescTemplate> &from)
{
    const auto drug = services_.sil->getDrugByDrugId(chosen.drugID, from.has_value(), -1);
    if (!drug && from)
        MessageDlgDefault(tr("Can not find drug: %1 in SIL database.").arg(from->drugName), mtError, mbOK);
    if (!drug)
        return;
    auto line = MakeDrugLine(*drug, chosen.nplID, loNew);
    line->FillNew(chosen.nplPackID, from);
    if (!line->MayBePrescribed())
        return;
    const WaitCursor wait;
    AddNewLine(std::move(line));
}

void TfrmPrescriptionEdit::AddTemplate(int itemID)
{
    const std::optional<TZVPrescTemplate> from = HasRoom() ? TZVPrescTemplate::Load(itemID) : std::nullopt;
    if (!from)
        return;
    if (!from->drugID.isEmpty())
        return AddDrug({from->drugID, from->nplID}, from);
    PrescLineType type = ltFree;
    for (const TemplateArticle &article : from->articles)
        if (FreeLineTypeOf(article.articleNo) != ltFree)
            type = FreeLineTypeOf(article.articleNo);
    if (type == ltFree)
        TellNotElectronic(from->name);
    auto line = MakeLine<TZVPrescriptionFree>(type, loNew);
    line->FillNew(*from);
    AddNewLine(std::move(line));
}

void TfrmPrescriptionEdit::miFreeDrugClick(PrescLineType type)
{
    if (type != ltFree || CheckFreeAllowed())
        AddNewLine(MakeLine<TZVPrescriptionFree>(type, loNew));
}

// Pages

TZVInteractionList TfrmPrescriptionEdit::ReadTaken()
{
    TZVInteractionList drugs;
    Recordset taken = Module().OfPatient(&IPrescSV::GetCurrentPrescriptions);
    QStringList nplIDs;
    for (; !taken.Eof(); taken.Next())
        nplIDs << taken.Text("NplID");
    for (const sil::DistributedDrug &drug : nplIDs.isEmpty() ? QList<sil::DistributedDrug>() : services_.sil->getDistributedDrugsByNplIdList(nplIDs, false, -1)) {
        drugs.Add(drug.drugId, drug.tradeName, taken.Locate("NplID", drug.nplId) ? taken.Text("AtcCode") : QString());
        nplIDs.removeAll(drug.nplId);
    }
    for (taken.First(); !taken.Eof(); taken.Next())
        if (nplIDs.contains(taken.Text("NplID")))
            drugs.Add({}, taken.Text("Name"), taken.Text("AtcCode"));
    return drugs;
}

ChosenDrug TfrmPrescriptionEdit::DrugInFront() const
{
    const QWidget *const page = pnlContainer->currentWidget();
    if (page == search_)
        return search_->GetSelected();
    if (page == fass_ || page == services_.interaction)
        return pageDrug_;
    const FormLine *const line = FocusedLine();
    return line ? ChosenDrug{line->Drug().drugID, line->Drug().nplID} : ChosenDrug();
}

void TfrmPrescriptionEdit::ShowFass(const QString &anchor)
{
    const ChosenDrug drug = DrugInFront();
    if (drug.nplID.isEmpty())
        return;
    fass_->LoadDocument(drug.nplID, anchor);
    pageDrug_ = drug;
    ShowPage(fass_);
}

void TfrmPrescriptionEdit::ShowInteractions(bool ofThisPatient)
{
    const ChosenDrug drug = DrugInFront();
    if (drug.drugID.isEmpty() || !services_.interaction->Check(drug.drugID, ofThisPatient))
        return;
    pageDrug_ = drug;
    ShowPage(services_.interaction);
}

// Templates

void TfrmPrescriptionEdit::ManageTemplates(TZVPrescriptionBase *line, int itemID)
{
    if (line && !line->Commit())
        return;
    if (TZVFormManageTemplate(this, line ? std::optional(line->FillTemplate()) : std::nullopt).Manage(itemID))
        search_->ReloadTemplates();
}

#include "moc_prescription_edit.cpp"
