#include "modules/prescriptions/aids/aid_edit.h"
#include "controls/fields/typedfield.h"
#include "controls/previewslide.h"
#include "controls/recordheader.h"
#include "core/facade/prescriptions/prescsv.h"
#include "core/session/together.h"
#include "frames/rowcommand.h"
#include "framework/modulesettings.h"
#include "modules/prescriptions/aids/aid_search.h"
#include "modules/prescriptions/printdialog.h"
#include "modules/prescriptions/swedish/prescription_pages.h"
#include "modules/record/ownrecords.h"
#include "modules/record/privacy.h"

TfrmAidEdit::TfrmAidEdit(QWidget *parent) : PharmacyForm(parent, tr("New Aid"))
{
    using namespace ui;
    helpContext = 28001;
    reminder = "AidProv_Reminder";
    newTools = QStringList{"btnSearch", "btnPrescribe", "btnFree", "btnDelete"};
    pnlContainer->addWidget(searchPage = search_ = new TZVAidSearch);
    TreeListDrugArt->setObjectName("TreeListArt");
    TreeListDrugArt->setMinimumWidth(264);              // articles have longer names than drugs
    FillOutputTypeCombo(cmbOutput, 1);
    SetPanel(column(above(tr("&Articles"), TreeListDrugArt), above(tr("Information:"), EditInfo), above(tr("Cost:"), cxCurrencyAmount),
                    above(tr("Pharmacy:"), lblPharmacy), above(tr("Output:"), cmbOutput), cbShowPSettings));

    AddTool("btnSearch", tr("See&k"), "find", [this] { ShowPage(search_); });
    AddTool("btnPrescribe", tr("Prescribe"), "add", [this] { search_->Choose(); });
    AddTool("btnFree", tr("Prescribe free"), "edit", [this] { AddNewLine({}); });
    AddTool("btnDelete", tr("Delete"), "delete", [this] { DeleteLine(); });
    AddTool("btnSilVersion", tr("SIL Version"), "info", [this] { ShowSilInfo(*sil_); });
    AddTool("btnPatInfo", tr("Patient info..."), "patientdata", [this] { Module().OpenPatientInfo(); });

    on(search_, &TZVAidSearch::OnArticleChosen, this, [this](const TZVArticle &article) { AddNewLine(article); });
    on(search_, &TZVAidSearch::FocusedArticleChanged, this, [this] { UpdateButtons(); });
    on(cmbOutput, &QComboBox::currentIndexChanged, this, [this] { UpdateButtons(); });
}

void TfrmAidEdit::SaveUserSettings(TRegItem *settings)
{
    OfModule::SaveUserSettings(settings);
    if (!remembersRegister_)
        return;
    const TZVCustomSettings node(settings);
    auto stored = node.Read<TZVAidSettings>();
    (provisions_ ? stored.provisionRegister : stored.aidRegister) = search_->GetSelectedRegisterID();
    node.Write(stored);
}

void TfrmAidEdit::LoadLocalSettings(TRegItem *settings)
{
    OfModule::LoadLocalSettings(settings);
    search_->PreViewSlide->LoadState(settings, "SearchPreview");
}

void TfrmAidEdit::SaveLocalSettings(TRegItem *settings)
{
    OfModule::SaveLocalSettings(settings);
    search_->PreViewSlide->SaveState(settings, "SearchPreview");
}

void TfrmAidEdit::InitFrame()
{
    OfModule::InitFrame();
    const int chosenLine = std::exchange(Module().ChosenLine, 0);
    const QString kind = TZVModuleParamCommand(GetCommandParams()).GetParamText();
    if (!QStringList{"A", "P", "NewCopyAid", "NewCopyProv"}.contains(kind))
        return CloseFrame();
    provisions_ = kind == "P" || kind == "NewCopyProv";
    frmNotatInfo1->SetParty(GetParty());
    sil_ = ConnectSil(false);
    Tool("btnSilVersion")->setVisible(bool(sil_));
    const auto settings = ModuleSettings(miAidProvisions).Read<TZVAidSettings>();
    cmbOutput->setCurrentIndex(std::clamp(settings.outputType, 0, cmbOutput->count() - 1));
    cbShowPSettings->setChecked(settings.showPrinterSettings);
    if (!IsNew())
        return LoadPrescription(chosenLine);
    setWindowTitle(provisions_ ? tr("New Provisions") : tr("New Aid"));
    search_->LoadRegisters(provisions_, sil_);
    const int remembered = provisions_ ? settings.provisionRegister : settings.aidRegister;
    search_->SelectRegister(remembered < 0, remembered);
    TakePatientInfo();
    LinesChanged();
    ShowPage(search_);
    if (kind.size() > 1)
        LoadCopyList();
    remembersRegister_ = kind.size() == 1;
}

void TfrmAidEdit::UpdateButtons()
{
    OfModule::UpdateButtons();
    const bool isFree = !lines_.isEmpty() && !registerID_;
    if (isFree)
        Tool("btnSearch")->setEnabled(false);
    Tool("btnFree")->setEnabled(lines_.isEmpty() || isFree);
    search_->SetRegisterEnabled(lines_.isEmpty());
    SetCanPrint(Output() == outPrinter);
}

void TfrmAidEdit::TakePatientInfo()
{
    const Recordset info = Ask(&IAidProv::GetPatientInfo, GetParty()->GetPatient().patientID);
    ShowPharmacy(telephonePharmacy_ = info.Get<AddressID>("PharmacyID"));
    ProposeInfo(info.Text("Information"));
    deliveryLocation_ = info.Text("DeliveryLocation");
}

// A stored prescription keeps what it was written with.
void TfrmAidEdit::PrivateUpdate(int value)
{
    if (value == puPatientInfo && IsNew())
        TakePatientInfo();
}

void TfrmAidEdit::EditStored(const RecordRows &stored)
{
    provisions_ = stored.Text("RegType") != "A";
    ShowStored(stored, provisions_ ? tr("Edit Provisions") : tr("Edit Aid"));
    cmbOutput->setEnabled(false);
}

void TfrmAidEdit::LoadPrescription(int chosenLine)
{
    const RecordRows stored = Module().GetRow(dataRowID);
    Module().CheckPatient(stored);
    search_->setEnabled(false);
    if (stored.children[0].IsEmpty()) {
        MessageDlgDefault(tr("Edit, No articles found."), mtError, mbOK);
        return CloseFrame();
    }
    {
        const Busy busy(this);
        EditStored(stored);
        cmbOutput->setCurrentIndex(DeliveryTypeToOutputType(stored.Text("DeliveryType")));
        EditInfo->setText(stored.Text("Comment"));
        if (Output() == outTelephone)
            ShowPharmacy(telephonePharmacy_ = stored.Get<AddressID>("AddressID"));
        deliveryLocation_ = stored.Text("DeliveryLocation");
        registerID_ = stored.Bool("SIL") ? -1 : stored.Int("AidProvRegID");
        // All or none: Save stores the lines that are there.
        auto failed = qScopeGuard([this] { stored_ = {}; });
        for (const TZVArticle &article : FromRows<TZVArticle>(stored.children[0]))
            AddLine(article, true);
        failed.dismiss();
    }
    ShowSent(mtWarning);
    BeginLine(int(lines_.size()) - 1);
    BeginStored(chosenLine);
}

bool TfrmAidEdit::MatchesCommand(const TZVModuleParamCommand &command)
{
    if (command.GetViewState() != vsNew || command.GetParamText() != (provisions_ ? "NewCopyProv" : "NewCopyAid") || !IsNew())
        return WithForm::MatchesCommand(command);
    LoadCopyList();
    return true;
}

void TfrmAidEdit::LoadCopyList()
{
    TCopyPrescList own, &all = Module().CopyList;
    std::ranges::copy_if(all, std::back_inserter(own), [this](const TPrescCopyRec &copy) { return copy.kind == RegType(); });
    all.removeIf([this](const TPrescCopyRec &copy) { return copy.kind == RegType(); });
    // Asked first: when a later one is refused, those before it stand in the form.
    OfferPrivate(*this, std::ranges::any_of(own, [this](const TPrescCopyRec &copy) { return Module().GetRow(copy.dataRowID).Bool("Private"); }));
    const auto nothingCopied = qScopeGuard([this] {
        if (lines_.isEmpty())
            EndPrivate(*this);
    });
    const qsizetype before = lines_.size();
    try {
        for (const TPrescCopyRec &copy : own)
            if (!CopyPrescription(copy))
                break;
    } catch (...) {
        while (lines_.size() > before) {        // nobody counts which are missing
            FocusLine(int(lines_.size()) - 1);
            DeleteLine();
        }
        throw;
    }
}

bool TfrmAidEdit::CopyPrescription(const TPrescCopyRec &copy)
{
    const auto refuse = [](const QString &why, TMsgDlgType type = mtError) { return MessageDlgDefault(why, type, mbOK), false; };
    const RecordRows source = Module().GetRow(copy.dataRowID);
    Module().CheckPatient(source);
    const bool isSil = source.Bool("SIL");
    const int local = source.Int("AidProvRegID");
    for (TZVArticle article : FromRows<TZVArticle>(source.children[0])) {
        if (copy.sortOrder > 0 && article.sortOrder != copy.sortOrder)
            continue;
        if (lines_.isEmpty() && (isSil || local > 0) && !search_->SelectRegister(isSil, local))
            return refuse(tr("Article-register not present anymore."));
        if (!lines_.isEmpty() && (isSil ? registerID_ >= 0 : registerID_ != local))
            return refuse(tr("Wrong type of article-register selected."), mtWarning);
        // Only the register knows what it costs now.
        if (isSil) {
            const auto offered = sil_->getNoneDrugArticlesByArticleNoList({article.articleNo}, true);
            if (offered.isEmpty()) {
                refuse(tr("Article %s not found.").replace("%s", article.articleNo));
                return refuse(tr("Can not find article %s in SIL database").replace("%s", article.name));
            }
            article.price = Amount(StrengthOf(offered[0].sellingPrice));
            article.package = offered[0].packDescription;
        } else if (const Recordset offered = Ask(&IAidProv::SearchArticlesByArticleNo, local, article.articleNo); !offered.IsEmpty()) {
            article.price = offered.Get<Amount>("Price");
            article.package = offered.Text("Description");
        }
        article.registerID = isSil ? search_->GetSelectedRegisterID() : local;
        article.dispenseBefore = article.validPeriod = {};
        AddNewLine(article);
    }
    return true;
}

void TfrmAidEdit::AddLine(TZVArticle article, bool isStored)
{
    if (registerID_ < 0 && article.assortmentCode.isEmpty())
        article.assortmentCode = GetAssortmentCodeByArticleNo(sil_, article.articleNo);
    PaperFormType paper = provisions_ ? pfProvision : article.assortmentCode == "26" ? pfAidAlc : pfAid;
    if (paper == pfAidAlc && !isStored)
        article.validPeriod = GetParty()->GetDate().ToQDate().addYears(1);
    if (paper == pfAidAlc && sil_ && sil_->getNoneDrugArticleComplementsByArticleNoList({article.articleNo}, false).value(0).controlCode == "09")
        paper = pfAidAlcX;
    WithForm::AddLine(new TZVAid(article, paper, !registerID_));
    LinesChanged();
}

void TfrmAidEdit::AddNewLine(TZVArticle article)
{
    registerID_ = article.registerID;
    article.quantity = std::max(article.quantity, 1);
    article.dispenses = std::max(article.dispenses, 1);
    AddLine(article, false);
    DataChanged();
    BeginLine(int(lines_.size()) - 1);
}

void TfrmAidEdit::LinesChanged()
{
    ShowSummary();
    // The pharmacy's system knows SIL's articles only.
    const bool maySend = !IsNew() || lines_.isEmpty() || registerID_ < 0;
    if (const int chosen = Output(); maySend != (cmbOutput->count() > outElectronic)) {
        FillOutputTypeCombo(cmbOutput, maySend ? 1 : 2);
        cmbOutput->setCurrentIndex(chosen < cmbOutput->count() ? chosen : outPrinter);      // the telephone would wait for somebody to call
    }
    UpdateButtons();
}

bool TfrmAidEdit::CanPrescribe() const
{
    return search_->HasArticle();
}

void TfrmAidEdit::BeginLine(int index)
{
    FocusLine(index);
    lines_[index]->setFocus();
    if (auto *const quantity = qobject_cast<QSpinBox *>(lines_[index]->focusProxy()))
        quantity->selectAll();          // a 3 typed before its 1 would order 31
}

bool TfrmAidEdit::MayBeSaved(TZVAid &line)
{
    const bool isValid = line.Validate(Output(), GetParty()->GetDate().ToQDate());
    if (!isValid)
        BeginLine(int(lines_.indexOf(&line)));
    return isValid;
}

Recordset TfrmAidEdit::PrintRows() const
{
    Recordset rows = TZVAid::PrintRows();
    for (const TZVAid *const line : lines_)
        line->StorePrintRow(rows);
    rows.First();
    return rows;
}

SendRequest TfrmAidEdit::LinesToSend() const
{
    SendRequest request;
    for (const TZVAid *const line : lines_)
        request.names << line->DisplayName();
    return request;
}

// False: the user gave up, and nothing is stored.
bool TfrmAidEdit::AskForOutput()
{
    if (IsSigning())
        Ask(&IPrescSV::NeedMaySign, GetParty()->workFor.userID);
    AskToSend(Output() == outElectronic);
    if (outputs_->Sends())
        return ChooseReceiver();
    return Output() != outPrinter || !WantsPaper() || PrintForm();
}

// Answers it as it is stored: read before the commit, so that the editor always knows what it has stored.
RecordRows TfrmAidEdit::Store()
{
    const RecordRows before = IsNew() ? JoinRows(Ask(&IAidProv::NewAid)) : stored_;
    Recordset head = before.Clone(), articles = before.children[0].Clone();
    WriteHead(*this, *frmNotatInfo1, IsSigning(), head);
    if (IsNew()) {
        head.Set("RegType", RegType());
        SetFieldAsVariant(head, "AidProvRegID", registerID_, registerID_ <= 0);
        head.Set("SIL", registerID_ < 0);
        head.Set("DeliveryType", OutputTypeToDeliveryType(Output()));
    }
    SetFieldAsString(head, "Comment", EditInfo->text(), true);
    WriteFormHead(head);
    head.Post();
    DeleteAllRecords(articles);
    for (int i = 0; i < lines_.size(); ++i) {
        TZVArticle article = lines_[i]->Article();
        article.sortOrder = i + 1;
        articles.Append();
        ToRow(article, articles);
        articles.Post();
    }
    Together together;
    const RecordRows stored = Module().GetRow(StoreToSend([&] { return Module().SaveRows({head, {articles}}); }));
    together.Commit();
    return stored;
}

bool TfrmAidEdit::Save()
{
    OfModule::Save();
    if ((!IsNew() && stored_.IsEmpty()) || !ValidateLines())
        return false;
    if (!AskForOutput())
        return false;
    if (IsAsStored())
        return GiveOutAsStored([this] { return Module().GetRow(dataRowID); });
    const bool wasNew = IsNew();
    const RecordRows stored = StoreAfterPrinting(IsPrinted(), [this] { return Store(); });
    GoOnAsEditor(*this, stored.Get<DataRowID>("DataRowID"), {nullptr, RegType()});
    EditStored(stored);
    FocusLine(std::max(TreeListDrugArt->GetSelectedRow(), 0));
    DataSaved();
    wasNew ? PostDataRowNew(dataRowID) : PostDataRowUpdated(dataRowID);
    return GiveOut();
}

bool TfrmAidEdit::SendStored()
{
    return SendAidMessage(dataRowID);
}

#include "moc_aid_edit.cpp"
