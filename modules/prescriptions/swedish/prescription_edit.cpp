#include "modules/prescriptions/swedish/prescription_edit.h"
#include "controls/imagelists.h"
#include "controls/lists/treelist.h"
#include "controls/recordheader.h"
#include "frames/addressformlist.h"
#include "modules/prescriptions/fasspage.h"
#include "modules/prescriptions/swedish/prescription_free.h"
#include "modules/prescriptions/swedish/prescription_interaction.h"
#include "modules/prescriptions/swedish/prescription_settings.h"

using namespace ui;

namespace {
constexpr int mostLines = 99, interactionImage = 1;
enum OutputMode { withElectronic = 1, withoutElectronic = 2 };
}

TfrmPrescriptionEdit::TfrmPrescriptionEdit(QWidget *parent)
    : OfModule(parent, tr("New Prescription")), pnlContainer(new QStackedWidget), TreeListDrugArt(new TZVTreeList),
      EditInfo(MakeField<QLineEdit>("EditInfo")), cxCurrencyAmount(MakeField<QLineEdit>("cxCurrencyAmount")),
      lblPharmacy(MakeField<QLabel>("lblPharmacy")), cmbOutput(MakeField<QComboBox>("cmbOutput")),
      cbShowPSettings(MakeField<QCheckBox>("cbShowPSettings", tr("Show printer settings"))), frmNotatInfo1(new TfrmNotatInfo)
{
    using Grid = TZVCustomcxTreeList;
    helpContext = 1002;
    SetMessageFlags(hfOthersUpdated | hfOthersNew | hfOthersDeleted | hfCaseBookModules);
    pnlContainer->setObjectName("pnlContainer");
    pnlContainer->setSizePolicy(QSizePolicy::Ignored, QSizePolicy::Ignored);
    pnlContainer->addWidget(new QWidget);               // in front when there is nothing to show
    TreeListDrugArt->setObjectName("TreeListDrugArt");
    TreeListDrugArt->AddColumn({}, 100).SetAutoWidth(true).SetImages(&ImageModule2().Prescription_EditImages12);
    TreeListDrugArt->SubTreeList->setHeaderHidden(true);
    cxCurrencyAmount->setReadOnly(true);
    cxCurrencyAmount->setFocusPolicy(Qt::ClickFocus);
    cxCurrencyAmount->setAlignment(Qt::AlignRight);
    FillOutputTypeCombo(cmbOutput, withElectronic);
    frmNotatInfo1->setObjectName("frmNotatInfo1");
    frmNotatInfo1->SetOnChange([this] { DataChanged(); });

    auto *const pnlDrugs = new QWidget, *const pnlBack = new QWidget;
    pnlDrugs->setLayout(column(group(tr("&Prescribed medicine"),
                                     TreeListDrugArt,
                                     line(tr("Cost:"), cxCurrencyAmount),
                                     above(tr("Information:"), EditInfo),
                                     above(tr("Lokal pharmacy:"), lblPharmacy),
                                     above(tr("Prescription form output:"), cmbOutput),
                                     areas(cbShowPSettings))));
    pnlDrugs->setFixedWidth(std::max(240, pnlDrugs->minimumSizeHint().width()));
    auto *const halves = new QHBoxLayout(pnlBack);
    halves->setContentsMargins(0, 0, 0, 0);
    halves->setSpacing(0);
    halves->addWidget(pnlContainer, 1);
    halves->addWidget(pnlDrugs);
    SetPage(pnlBack);
    layout()->addWidget(frmNotatInfo1);
    MakeTools();

    const auto showFocused = [this] {
        if (Line *const line = FocusedLine(); line && IsIdle())
            ShowPage(line);
    };
    on(TreeListDrugArt->SubTreeList, &Grid::Enter, this, showFocused);
    on(TreeListDrugArt->SubTreeList, &Grid::FocusedNodeChanged, this, showFocused);
    on(TreeListDrugArt->SubTreeList, &Grid::KeyDown, this, [this](QKeyEvent *key) {
        if (key->key() != Qt::Key_Delete || !IsNew())
            return;
        key->accept();
        btnDeleteClick();
    });
    on(cmbOutput, &QComboBox::currentIndexChanged, this, &TfrmPrescriptionEdit::cmbOutputChange);
    on(EditInfo, &QLineEdit::textChanged, this, [this] {
        if (!lines_.isEmpty())
            DataChanged();
    });
}

// The pages ask the checks, also while they lose the focus.
TfrmPrescriptionEdit::~TfrmPrescriptionEdit()
{
    BeginBusy();
    TreeListDrugArt->SubTreeList->disconnect(this);
    for (QObject *const page : pnlContainer->children())
        page->disconnect(this);
    delete pnlContainer;
}

void TfrmPrescriptionEdit::MakeTools()
{
    AddTool(ttSign, [this] { Sign(); });
    ToolBar()->addSeparator();
    AddTool("btnSearch", tr("See&k"), "find", [this] { ShowPage(search_); });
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
    AddTool("btnFass", tr("&FASS"), "document", [this] { ShowFass(); });
    AddTool("btnInter", tr("&Interaction"), "interaction", [this] { ShowInteractions(false); });
    AddTool("btnDelete", tr("Delete"), "delete", [this] { btnDeleteClick(); });
    ToolBar()->addSeparator();
    PanelApoDosImage = TZVPrescriptionData::AddApoDosIndicator(ToolBar());
    AddTool("btnPatInfo", tr("Patient info..."), "patientdata", [this] { Module().OpenPatientInfo(); });
    AddTool("btnTemplates", tr("Drug templates..."), "template", [this] { ManageTemplates(); });
    AddTool("btnSilVersion", tr("SIL Version"), "info", [this] { ShowSilInfo(*services_.sil); });
}

void TfrmPrescriptionEdit::MakePages(const SilClient &sil)
{
    checks_ = std::make_unique<PrescribingChecks>(*GetParty(), sil);
    services_ = {sil, new TZVPrescriptionInteraction(sil, Module().OfPatient(&IPrescSV::GetCurrentPrescriptions)), checks_.get(),
                 Ask(&IPrescSV::GetDosageCodes)};
    pnlContainer->addWidget(services_.interaction);
    pnlContainer->addWidget(fass_ = new TZVPrescriptionFass([sil](const QString &nplID) {
        return sil->getFassDocByNplId(nplID).value_or(sil::FassDoc()).XHtml;
    }));
    pnlContainer->addWidget(search_ = new TZVPrescriptionSearch(sil, *checks_));
    on(search_, &TZVPrescriptionSearch::DrugChosen, this, [this](const ChosenDrug &drug) {
        if (HasRoom())
            AddDrug(drug);
    });
    on(search_, &TZVPrescriptionSearch::TemplateChosen, this, &TfrmPrescriptionEdit::AddTemplate);
    on(search_, &TZVPrescriptionSearch::SelectionChanged, this, [this] { UpdateButtons(); });
}

void TfrmPrescriptionEdit::InitFrame()
{
    if (viewState != vsEdit)
        viewState = vsNew;
    // Also a form that does not open takes them: else they would turn up in the next one.
    const TCopyPrescList copies = IsNew() ? std::exchange(Module().CopyList, {}) : TCopyPrescList();
    const SilClient sil = ConnectSil(true);
    if (!sil)
        return CloseFrame();
    Module().LoadPatientInfo(true);
    if (IsNew() && Module().ApoDos()
        && MessageDlgDefault(tr("Patient is a regisitred Apodos patient. Despite this, do you want to continue ?"), mtWarning, mbYes | mbNo) != mrYes)
        return CloseFrame();
    MakePages(sil);
    EditFrameBase::InitFrame();
    frmNotatInfo1->SetParty(GetParty());

    const auto settings = TZVPrescriptionSettings::Load();
    checkCurrentPrescriptions_ = settings.checkCurrentPrescriptions;
    cbShowPSettings->setChecked(settings.showPrinterSettings);
    cmbOutput->setCurrentIndex(std::clamp<int>(settings.outputType, outNone, outElectronic));
    cmbOutputChange();
    TakePatientDefaults();
    ShowCost();
    if (!IsNew())
        return LoadForEditing();
    frmNotatInfo1->hide();
    ShowPage(search_);
    if (TZVModuleParamCommand(GetCommandParams()).GetParamText() == "NewFormCopy")
        NewFormCopy(copies);
}

bool TfrmPrescriptionEdit::MatchesCommand(const TZVModuleParamCommand &command)
{
    if (command.GetViewState() != vsNew)
        return EditFrameBase::MatchesCommand(command);
    if (!IsNew() || !search_ || command.GetParamText() == "DoseCh")
        return false;
    NewFormCopy(std::exchange(Module().CopyList, {}));
    return true;
}

void TfrmPrescriptionEdit::UpdateButtons()
{
    if (!search_)
        return;
    GetParty()->UpdateNoteToolBar(ToolBar(), IsNew() ? nullptr : frmNotatInfo1, GetModuleID(), viewState, HasUnsavedChanges());
    const bool searches = pnlContainer->currentWidget() == search_;
    Tool("btnSearch")->setEnabled(!searches);
    Tool("btnPrescribe")->setEnabled(searches && search_->CanPrescribe());
    Tool("btnDelete")->setEnabled(IsNew() && !lines_.isEmpty());
}

void TfrmPrescriptionEdit::LoadLocalSettings(TRegItem *settings)
{
    search_->LoadLocalSettings(settings);
}

void TfrmPrescriptionEdit::SaveLocalSettings(TRegItem *settings)
{
    search_->SaveLocalSettings(settings);
}

void TfrmPrescriptionEdit::SaveUserSettings(TRegItem *)
{
    search_->SaveSearchSettings();
}

void TfrmPrescriptionEdit::PrivateUpdate(int value)
{
    EditFrameBase::PrivateUpdate(value);
    if (value != puPatientInfo)
        return;
    Module().LoadPatientInfo(true);
    TakePatientDefaults();
}

// A stored form keeps where it went and what it said. The language is not stored with it, and its reprint needs it.
void TfrmPrescriptionEdit::TakePatientDefaults()
{
    const Busy busy(this);
    const PrescPatientInfo &info = Module().PatientInfo();
    Module().UpdateApoDosIndicator(PanelApoDosImage);
    labelLanguage_ = info.language;
    if (!IsNew())
        return;
    SetTelephonePharmacy(info.pharmacyID);
    EditInfo->setText(info.information);
    deliveryLocation_ = info.deliveryLocation;
}

void TfrmPrescriptionEdit::SetTelephonePharmacy(AddressID pharmacy)
{
    telephonePharmacy_ = pharmacy;
    lblPharmacy->setText(pharmacy ? TZVAddressFormList(this).GetAddressField(pharmacy, "Name") : QString());
    lblPharmacy->setToolTip(lblPharmacy->text().toHtmlEscaped());
}

void TfrmPrescriptionEdit::Notify(int message, TModuleID sender, int value)
{
    EditFrameBase::Notify(message, sender, value);
    if (!checks_ || (message != amDataRowUpdated && message != amDataRowNew && message != amDataRowDeleted))
        return;
    if (sender == miWarning) {
        checks_->ForgetWarnings();
        for (Line *const line : lines_)
            line->ShowWarningButton();
    } else if (sender == miAttention) {
        checks_->ForgetAttentions();
        for (Line *const line : lines_) {
            line->ShowBreastFeeding();
            line->ShowPregnancy();
            line->ShowAttentionButton();
        }
    }
}

// Stored records

void TfrmPrescriptionEdit::LoadForEditing()
{
    stored_ = Module().GetRow(dataRowID);
    if (stored_.IsEmpty())
        return CloseFrame();
    Module().CheckPatient(stored_);
    setWindowTitle(tr("Edit Prescription"));
    for (const char *const tool : {"btnSearch", "btnPrescribe", "btnFree"})
        Tool(tool)->setVisible(false);
    frmNotatInfo1->LoadFromRecordset(stored_);
    UpdateButtons();
    const bool isForm = Module().IsForm(stored_);
    cxCurrencyAmount->hide();
    if (isForm) {
        const Busy busy(this);
        const auto form = FromRow<PrescForm>(stored_);
        cmbOutput->setCurrentIndex(DeliveryTypeToOutputType(form.deliveryType));
        cmbOutput->setEnabled(false);
        SetFieldValue(EditInfo, form.prescribersComment);
        if (Output() == outTelephone)
            SetTelephonePharmacy(form.addressID);
        deliveryLocation_ = form.deliveryLocation;
        sentState_ = CheckSentVersion(dataRowID, form.version, dynamic_cast<IDRMsgOut &>(*CoPrescSV::CreateRemote(FrameData()->host)));
    } else {
        for (QWidget *const field : QWidgetList{EditInfo, lblPharmacy, cmbOutput, cbShowPSettings})
            field->hide();
    }
    if (sentState_ == snThisVersion)
        MessageDlgDefault(tr("This prescriptionset has been sent."), mtInformation, mbOK);
    LoadLines(stored_, -1, isForm ? loFormLine : loEntry);
    LinesChanged();
    FocusLine(lines_.size() - 1);
}

void TfrmPrescriptionEdit::NewFormCopy(const TCopyPrescList &copies)
{
    guarded(this, [&] {         // those before a failure stay, and are checked like all others
        for (const auto &[id, sortOrder, kind] : copies) {
            const RecordRows record = Module().GetRow(id);
            Module().CheckPatient(record);
            if (!record.IsEmpty() && !LoadLines(record, sortOrder, Module().IsForm(record) ? loCopiedLine : kind == "A" ? loCopiedCurrent : loCopiedExpired))
                break;
        }
    });
    missingDrug_.reset();
    if (copies.isEmpty() || lines_.isEmpty())
        return;
    DataChanged();
    FocusLine(lines_.size() - 1);
    LinesChanged();
}

bool TfrmPrescriptionEdit::LoadLines(const RecordRows &record, int sortOrder, PrescLineOrigin origin)
{
    QList<StoredLine> all;
    if (Module().IsForm(record)) {
        for (const PrescFormLine &line : FromRows<PrescFormLine>(record.children[0])) {
            auto packages = FromRows<PrescPackage>(record.children[1]);
            std::erase_if(packages, [&](const PrescPackage &package) { return package.sortOrder != line.sortOrder; });
            if (sortOrder <= 0 || line.sortOrder == sortOrder)
                all << StoredLine{line, {}, line, packages};
        }
    } else {
        const auto entry = FromRow<PrescEntry>(record);
        all << StoredLine{entry, entry};
    }
    for (const StoredLine &stored : all) {
        missingDrug_ = stored.drug.name;
        if (stored.drug.nplID.isEmpty()) {
            const PrescLineType type = stored.packages.size() == 1 ? FreeLineTypeOf(stored.packages[0].articleNo) : ltFree;
            if (type == ltFree && IsNew())
                GiveUpElectronic(stored.drug.name);
            auto line = std::make_unique<TZVPrescriptionFree>(Setup(type, origin));
            line->LoadStored(stored);
            AddLine(std::move(line));
            continue;
        }
        std::optional<WaitCursor> wait(std::in_place);
        const auto product = services_.sil->getDistributedDrugByNplId(stored.drug.nplID, IsNew(), -1);
        const auto drug = product ? services_.sil->getDrugByDrugId(product->drugId, false, -1) : std::nullopt;
        if (!drug) {
            wait.reset();
            SayDrugNotFound(stored.drug.name);
            return false;
        }
        auto line = MakeDrugLine(*drug, product->nplId, origin);
        line->LoadStoredDrug(stored);
        AddLine(std::move(line));
    }
    missingDrug_.reset();
    return true;
}

void TfrmPrescriptionEdit::SayDrugNotFound(const QString &name)
{
    MessageDlgDefault(tr("Drug %1 not found.").arg(name), mtError, mbOK);
}

// Lines

LineSetup TfrmPrescriptionEdit::Setup(PrescLineType type, PrescLineOrigin origin) const
{
    return {type, origin, (origin == loFormLine ? stored_.Date("DataDate") : GetParty()->GetDate()).ToQDate()};
}

std::unique_ptr<TZVPrescriptionDrug> TfrmPrescriptionEdit::MakeDrugLine(const sil::Drug &drug, const QString &nplID, PrescLineOrigin origin)
{
    auto line = drug.drugClassificationCode == "-" ? std::make_unique<TZVPrescriptionDrug>(Setup(ltDrug, origin), services_, drug, nplID)
                                                   : std::make_unique<TZVPrescriptionDrugX>(Setup(ltDrugX, origin), services_, drug, nplID);
    on(line.get(), &TZVPrescriptionDrug::ShowInteractions, this, [this] { ShowInteractions(true); });
    on(line.get(), &TZVPrescriptionDrug::ShowFass, this, &TfrmPrescriptionEdit::ShowFass);
    on(line.get(), &TZVPrescriptionDrug::OpenOverview, this, [this](TModuleID module) { ExecuteCommand(OpenFrameText(module, mcOverView)); });
    return line;
}

// Only a line that is filled to the end gets here: one at which SIL has failed leaves nothing behind.
void TfrmPrescriptionEdit::AddLine(std::unique_ptr<Line> made)
{
    made->AfterLoad();
    Line *const line = made.release();
    pnlContainer->addWidget(line);
    lines_ << line;
    TreeListDrugArt->AddRow();
    line->SetOutputType(Output());
    line->Ready = true;
    on(line, &Line::Modified, this, [this] { DataChanged(); });
    on(line, &Line::LinesChanged, this, &TfrmPrescriptionEdit::ShowCost);
    on(line, &Line::NameChanged, this, &TfrmPrescriptionEdit::ShowLineList);
    on(line, &Line::StoreTemplate, this, [this, line](int itemID) { StoreTemplate(*line, itemID); });
    ShowLineList();
    OfferOutputs();
}

void TfrmPrescriptionEdit::AddNewLine(std::unique_ptr<Line> line)
{
    // A drug that could not be checked against the others is not added: it would look as if nothing spoke against it.
    line->CheckInteractions();
    AddLine(std::move(line));
    DataChanged();
    FocusLine(lines_.size() - 1);
    lines_.last()->FocusFirstField();
    LinesChanged();
}

bool TfrmPrescriptionEdit::HasRoom()
{
    if (lines_.size() >= mostLines)
        MessageDlgDefault(tr("Maximum number of prescription in one prescriptionset is 99."), mtWarning, mbOK);
    return lines_.size() < mostLines;
}

void TfrmPrescriptionEdit::AddDrug(const ChosenDrug &chosen, const std::optional<TZVPrescTemplate> &from)
{
    const auto drug = services_.sil->getDrugByDrugId(chosen.drugID, from.has_value(), -1);
    if (!drug && from)
        MessageDlgDefault(tr("Can not find drug: %1 in SIL database.").arg(from->drugName), mtError, mbOK);
    if (!drug || !checks_->MayPrescribe(chosen.drugID, checkCurrentPrescriptions_ ? &services_.interaction->DrugList() : nullptr))
        return;
    const WaitCursor wait;
    auto line = MakeDrugLine(*drug, chosen.nplID, loNew);
    line->FillNew(chosen.nplPackID, from);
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
        GiveUpElectronic(from->name);
    auto line = std::make_unique<TZVPrescriptionFree>(Setup(type, loNew));
    line->FillNew(*from);
    AddNewLine(std::move(line));
}

void TfrmPrescriptionEdit::miFreeDrugClick(PrescLineType type)
{
    if (type == ltFree && Output() == outElectronic && !lines_.isEmpty())
        MessageDlgDefault(tr("Wrong type of prescription form output."), mtWarning, mbOK);
    else
        AddNewLine(std::make_unique<TZVPrescriptionFree>(Setup(type, loNew)));
}

void TfrmPrescriptionEdit::btnDeleteClick()
{
    Line *const line = FocusedLine();
    if (!line)
        return;
    const int index = lines_.indexOf(line);
    if (line->LineType == ltDrug || line->LineType == ltDrugX)
        services_.interaction->DrugList().Remove(line->Drug().drugID);
    if (line->Origin != loCopiedCurrent && line->MedicationEntryID)
        entriesOfDeletedLines_ << line->MedicationEntryID;
    {
        const Busy busy(this);
        TreeListDrugArt->setFocus();
        TreeListDrugArt->DeleteRow(index);
        delete lines_.takeAt(index);
    }
    OfferOutputs();
    if (lines_.isEmpty()) {
        ShowPage(search_);
        DataSaved();
    } else {
        FocusLine(std::max(0, index - 1));
    }
    LinesChanged();
}

void TfrmPrescriptionEdit::LinesChanged()
{
    ShowCost();
    for (Line *const line : lines_)
        line->CheckInteractions();
    ShowLineList();
}

void TfrmPrescriptionEdit::ShowLineList()
{
    for (int i = 0; i < lines_.size(); ++i) {
        TZVTreeListCell &cell = *TreeListDrugArt->GetCell(0, i);
        cell.SetText(lines_[i]->DisplayName().isEmpty() ? tr("[New]") : lines_[i]->DisplayName());
        cell.SetImageIndex(lines_[i]->HasInteraction() ? interactionImage : -1);
    }
}

void TfrmPrescriptionEdit::ShowCost()
{
    Amount cost;
    for (const Line *const line : lines_)
        cost += line->GetLineCost();
    cxCurrencyAmount->setText(MoneyText(cost));
}

TZVPrescriptionBase *TfrmPrescriptionEdit::FocusedLine() const
{
    return lines_.value(TreeListDrugArt->GetSelectedRow());
}

QList<TZVPrescriptionBase *> TfrmPrescriptionEdit::LinesOnForm() const
{
    QList<Line *> onForm = lines_;
    onForm.removeIf([](const Line *line) { return !line->OnForm(); });
    return onForm;
}

void TfrmPrescriptionEdit::FocusLine(int index)
{
    TreeListDrugArt->SetSelectedRow(index);
    if (Line *const line = lines_.value(index))
        ShowPage(line);
}

// Output

// A drug in free text has no number by which a pharmacy's program could know it.
void TfrmPrescriptionEdit::OfferOutputs()
{
    if (!IsNew())
        return;
    {
        const QSignalBlocker quiet(cmbOutput);
        const int output = Output();
        FillOutputTypeCombo(cmbOutput, std::ranges::count(lines_, ltFree, &Line::LineType) ? withoutElectronic : withElectronic);
        cmbOutput->setCurrentIndex(std::min(output, cmbOutput->count() - 1));
    }
    cmbOutputChange();
}

void TfrmPrescriptionEdit::GiveUpElectronic(const QString &freeTextDrug)
{
    if (Output() != outElectronic)
        return;
    MessageDlgDefault(tr("Selected form output can not be used for prescription: %1").arg(freeTextDrug), mtWarning, mbOK);
    cmbOutput->setCurrentIndex(outNone);
}

void TfrmPrescriptionEdit::cmbOutputChange()
{
    for (Line *const line : lines_)
        line->SetOutputType(Output());
    SetCanPrint(Output() == outPrinter);
}

// Pages

void TfrmPrescriptionEdit::ShowPage(QWidget *page)
{
    // The focus of a page that goes would pass on to the list, and that brings its own line to the front.
    if (page != pnlContainer->currentWidget() && pnlContainer->isAncestorOf(focusWidget()))
        setFocus();
    pnlContainer->setCurrentWidget(page);
    if (page == search_)
        search_->FocusFirstField();
    else if (page == fass_ || page == services_.interaction)
        page->setFocus();
    UpdateButtons();
}

ChosenDrug TfrmPrescriptionEdit::DrugInFront() const
{
    const QWidget *const page = pnlContainer->currentWidget();
    if (page == search_)
        return search_->GetSelected();
    if (page == fass_ || page == services_.interaction)
        return pageDrug_;
    const Line *const line = FocusedLine();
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
    using Page = TZVPrescriptionInteraction;
    const ChosenDrug drug = DrugInFront();
    if (drug.drugID.isEmpty() || !services_.interaction->Check(drug.drugID, ofThisPatient ? Page::AgainstList : Page::AgainstAll))
        return;
    pageDrug_ = drug;
    ShowPage(services_.interaction);
}

// Templates

void TfrmPrescriptionEdit::StoreTemplate(Line &line, int itemID)
{
    if (!line.Commit())
        return;
    const TZVPrescTemplate made = line.FillTemplate();
    if (itemID < 1)
        return ManageTemplates(made);
    if (MessageDlgDefault(tr("Would you like to update template:") + "\r\n" + made.name, mtConfirmation, mbYes | mbNo) != mrYes)
        return;
    TZVFormManageTemplate(this, made).StoreTemplate(itemID);
    search_->ReloadTemplates();
}

void TfrmPrescriptionEdit::ManageTemplates(const std::optional<TZVPrescTemplate> &toStore)
{
    TZVFormManageTemplate dialog(this, toStore);
    dialog.ShowModal();
    if (dialog.IsChanged())
        search_->ReloadTemplates();
}

#include "moc_prescription_edit.cpp"
