// How articles become lines of the new payment.
#include "controls/fields/typedfield.h"
#include "controls/layout.h"
#include "controls/secondclick.h"
#include "core/session/framedata.h"
#include "modules/economy/cashregister/economy_overview.h"
#include "modules/economy/cashregister/patientarea.h"
#include "modules/economy/cashregister/unitchooser.h"
#include "modules/economy/dialogs/smalldialogs.h"

namespace {
bool RefuseLine(const QString &caption, const QString &why)
{
    MessageDlgCaption(caption, why, mtError, mbOK, {}, mbOK);
    return false;
}
}

QWidget *TfrmeconomyOverView::PaymentSummary()
{
    cxGridNewReceipt->setObjectName("cxGridNewReceipt");
    LabelNewReceiptTotal = ui::title({});
    LabelNewReceiptTotal->setObjectName("LabelNewReceiptTotal");
    LabelNewReceiptTotal->setTextFormat(Qt::PlainText);
    LabelNewReceiptTotal->setBuddy(cxGridNewReceipt->SubTreeList);
    LabelSums = ui::MakeField<QLabel>("LabelSums");
    LabelSums->setAlignment(Qt::AlignRight | Qt::AlignVCenter);
    ButtonRegister = ui::button("ButtonRegister", tr("&Register"));
    QPushButton *const clear = ui::button("ButtonClearArticles", tr("Clear")), *const remove = ui::button("ButtonDeleteArticle", tr("Delete"));
    const auto deleteLine = [this] {
        const int place = cxGridNewReceipt->GetSelectedRow();
        if (const TTrArticle *const current = lines_.Current())
            RemoveLines([index = current->articleIndex](const TTrArticle &line) { return line.articleIndex == index; });
        cxGridNewReceipt->SetSelectedRow(std::min(place, cxGridNewReceipt->GetRowCount() - 1));      // as in other lists, and not the newest one
        SecondClickGuard::CommandDone();
    };
    on(ButtonRegister, &QPushButton::clicked, this, [this] { RegisterNewPayment(true); });
    on(clear, &QPushButton::clicked, this, [this] { RemoveLines([](const TTrArticle &) { return true; }); });
    on(remove, &QPushButton::clicked, this, deleteLine);
    on(cxGridNewReceipt->SubTreeList, &TZVCustomcxTreeList::KeyDown, this, [deleteLine](QKeyEvent *event) {
        if (event->key() == Qt::Key_Delete) {
            event->accept();
            deleteLine();
        }
    });
    auto *const panel = new QWidget;
    panel->setObjectName("PanelPaymentSummary");
    panel->setLayout(ui::column(ui::row(LabelNewReceiptTotal, LabelSums), cxGridNewReceipt, ui::buttons(ButtonRegister, clear, remove)));
    panel->layout()->setContentsMargins(8, 8, 8, 8);
    return panel;
}

TArticleArray &TfrmeconomyOverView::NewPayment()
{
    if (!articleArray_) {
        articleArray_ = std::make_unique<TArticleArray>();
        articleArray_->OnClaimSaved = [this](const Recordset &level) {
            // What is used up here is no colleague's change: the other payer's part, and a group's next member, are claimed as they were chosen.
            for (const TTrArticle &line : articleArray_->articles)
                if (line.agreementLevel && line.ecContractID == level.Int("EcContractID"))
                    *line.agreementLevel = level.Int("CurrentReimbLevel");
            guarded(this, [&] { units_->UpdateReimbursementLevels(level); });
        };
        articleArray_->itemTypeNames = catalogue_.steps;
        articleArray_->ecContractID = units_->CurrentEcUnit().ecContractID;
        articleArray_->lastPatient = session_.payment.patientID;
    }
    articleArray_->patientID = session_.payment.patientID;
    return *articleArray_;
}

void TfrmeconomyOverView::UpdateNewPaymentPanel()
{
    std::vector<TTrArticle> lines;
    if (articleArray_)
        lines.assign(articleArray_->articles.rbegin(), articleArray_->articles.rend());     // the newest stands on top
    Amount fee, compensation;
    for (const TTrArticle &line : lines) {
        fee += line.fee;
        compensation += line.compensation;
    }
    lines_.Load(std::move(lines));
    cxGridNewReceipt->SelectFirstRow();
    LabelSums->setText(tr("Fee") + ": " + MoneyText(fee) + (IsSwePrivate(settings_) ? "    " + tr("Reimb.") + ": " + MoneyText(compensation) : QString()));
    PanelPaymentSummary->setVisible(articleArray_ && !session_.claimEditMode);
    patient_->ButtonGroupRegistration->setEnabled(articleArray_ && !options_.configureMode);
    patient_->MarkPendingInPayment();
    // What is still to be paid is asked about before the frame closes, like an editor's record.
    const bool isUnpaid = articleArray_ && !session_.claimEditMode && !options_.configureMode;
    viewState = isUnpaid ? vsNew : vsNone;
    isUnpaid ? DataChanged() : DataSaved();
}

void TfrmeconomyOverView::RemoveLines(const std::function<bool(const TTrArticle &)> &which)
{
    if (!articleArray_ || !articleArray_->articles.remove_if(which))
        return;
    if (articleArray_->Count())
        return UpdateNewPaymentPanel();
    DiscardNewPayment();
    FocusStartControl();
}

// The fees of the moment hold for each payment, however long the register has been open.
void TfrmeconomyOverView::ReadCatalogue()
{
    if (!opened_ || articleArray_ || !articles_->choice.items.isEmpty())
        return;
    const WaitCursor wait;
    guarded(this, [this] {
        if (catalogue_.LoadAgain())
            FindFeeArticles();
        articles_->ShowCatalogue();
    });
}

void TfrmeconomyOverView::FollowPatient()
{
    ReadCatalogue();
    if (!articleArray_ || articleArray_->patientID == session_.payment.patientID)
        return;
    const bool hadPatient = bool(std::exchange(articleArray_->patientID, session_.payment.patientID));
    if (session_.payment.patientID)
        articleArray_->lastPatient = session_.payment.patientID;
    LeavePatient(hadPatient);
}

// The articles stay for whoever pays next. What was the patient's own does not: his pending lines, his free pass, his diagnosis.
void TfrmeconomyOverView::LeavePatient(bool hadPatient)
{
    if (hadPatient) {
        articleArray_->diagnoseCode = articleArray_->diagnoseName = QString();
        for (TTrArticle &line : articleArray_->articles)
            line.diagnoseCode = line.diagnoseName = QString();
    }
    guarded(this, [this] { AskWhichLinesAreStored(); });
    RemoveLines([hadPatient](const TTrArticle &line) {
        return line.trArticleID || (hadPatient && std::ranges::count(line.mainItems, int(ifFreePass), &TSelectedItem::primaryFunction) > 0);
    });
}

void TfrmeconomyOverView::DiscardNewPayment()
{
    articleArray_.reset();
    UpdateNewPaymentPanel();
}

void TfrmeconomyOverView::DropNewPayment()
{
    DiscardNewPayment();
    Escape();
}

bool TfrmeconomyOverView::CheckResponsible()
{
    const bool needsCareProvider = settings_.CareLiableIsMandatory() || (settings_.EcContractLiableIsMandatory() && units_->CurrentEcUnit().ecContractID > 0);
    bool ok = true;
    if (needsCareProvider && !units_->CurrentCareProvider())
        ok = RefuseLine(tr("New payment"), tr("Responsible care provider not selected"));
    if (settings_.ZRKUnitIsMandatory() && !units_->CurrentOrganisationalUnit())
        ok = RefuseLine(tr("New payment"), tr("ZRK unit not selected"));
    return ok;
}

bool TfrmeconomyOverView::ConfirmNoPatient()
{
    return MessageDlgCaption(tr("New payment"), tr("No patient selected. Do you want to continue?"), mtConfirmation, mbYes | mbNo, {}, mbYes) == mrYes;
}

// Tells of everything that stands in the way.
bool TfrmeconomyOverView::MayAdd(const EcArticle &article)
{
    if (!TypedField::Check(units_))         // the line would be without the care provider who was meant
        return false;
    const int agreement = units_->CurrentEcUnit().ecContractID;
    bool ok = true;
    if (session_.claimEditMode) {
        if (claim_.modified)
            ok = RefuseLine(tr("Edit of claim"), tr("You can only make one claim modification at the time"));
        if (!article.compLevel)
            ok = RefuseLine(tr("Edit of claim"), tr("Selected articles reimbursement level has not been decided!"));
        if (!agreement || agreement != claim_.ecContractID)
            ok = RefuseLine(tr("Edit of claim"), tr("You can not alter agreement between versions"));
    }
    ok &= CheckResponsible();
    if (!session_.payment.patientID && !articleArray_)
        ok &= ConfirmNoPatient();
    return ok;
}

// A calculated fee is taken off what one funder pays.
bool TfrmeconomyOverView::IsOfSameAgreement(int ecContractID)
{
    return settings_.EcFeeCalculate() != 1 || !articleArray_ || articleArray_->ecContractID == ecContractID
        || RefuseLine(tr("New payment"), tr("You can not add articles to different agreement within the same payment."));
}

bool TfrmeconomyOverView::ChooseItemsOf(const EcArticle &article)
{
    for (const int id : article.itemIDs) {
        if (articles_->choice.Has(id))
            continue;
        const EcItem *const item = catalogue_.Item(id);
        if (!item)
            MessageDlgDefault(tr("Item not found in item list"), mtWarning, mbOK);
        if (!item || !articles_->choice.AddSelectedItem(*item, units_->CurrentEcUnit().compUnitPrice))
            return false;
    }
    return true;
}

EcArticlePanel::Added TfrmeconomyOverView::AddArticle(const EcArticle &listed, bool keepChoice)
{
    ReadCatalogue();
    const EcArticle *const now = catalogue_.Article(listed.ecArticleID);
    const EcArticle article = now ? *now : EcArticle();
    if (!now)
        MessageDlgDefault(tr("Error. Article not found"), mtError, mbOK);
    else if (article.name != listed.name)       // whoever loads a list of articles can give their numbers to others
        MessageDlgDefault(tr("%1 has been changed since the list was read. Choose it again.").arg(listed.name), mtWarning, mbOK);
    if (!now || article.name != listed.name || !MayAdd(article) || !IsOfSameAgreement(units_->CurrentEcUnit().ecContractID))
        return EcArticlePanel::Refused;
    const bool wasChoosing = !articles_->choice.items.isEmpty();
    if (!ChooseItemsOf(article)) {
        Escape();
        return EcArticlePanel::Refused;
    }
    if (article.itemIDs.size() < catalogue_.steps.size() && articles_->choice.NextStep() < catalogue_.steps.size()) {
        articles_->AskForItems(article.ecArticleID);
        return EcArticlePanel::NeedsItems;
    }
    const bool added = AddLine(article, article.payingPart, units_->CurrentEcUnit().ecContractID);
    if (!keepChoice)
        wasChoosing ? Escape() : articles_->ResetItemSelection();
    return added ? EcArticlePanel::Done : EcArticlePanel::Refused;
}

// With the items that it has, and no others.
bool TfrmeconomyOverView::AddWholeArticle(const EcArticle &article, int payingPart, int ecContractID)
{
    articles_->ResetSelectionAndSearch();
    const auto reset = qScopeGuard([this] { articles_->ResetItemSelection(); });
    return MayAdd(article) && ChooseItemsOf(article) && AddLine(article, payingPart, ecContractID);
}

// All of it or nothing: half a combined article would be paid as if it were whole.
bool TfrmeconomyOverView::AddStructureArticle(const EcStructureArticle &combined)
{
    ReadCatalogue();
    if (!IsOfSameAgreement(units_->CurrentEcUnit().ecContractID))
        return false;
    const int before = articleArray_ ? articleArray_->lastArticleIndex : 0;
    for (const int part : {ppPatient, ppOther})
        for (const EcStructureArticle::Line &line : combined.lines) {
            if (line.payingPart != part)
                continue;
            const EcArticle *const article = catalogue_.Article(line.ecArticleID);
            if (!article)
                MessageDlgDefault(tr("Error. Article not found"), mtError, mbOK);
            if (!article || !AddWholeArticle(*article, part, part == ppPatient ? units_->CurrentEcUnit().ecContractID : 0)) {
                RemoveLinesAfter(before);
                return false;
            }
            articleArray_->fromStructureArticle = true;
        }
    return !combined.lines.isEmpty();
}

// A line whose fee was worked out or typed. A calculated one has the VAT of its rule, and is claimed like the lines it was worked out from.
bool TfrmeconomyOverView::AddFeeArticle(int ecArticleID, const QString &name, Amount fee, double vatRate, int payingPart)
{
    const EcArticle &listed = *catalogue_.Article(ecArticleID);
    const EcItem *const listedItem = catalogue_.Item(listed.itemIDs.first());
    const bool isCalculated = ecArticleID == feeCalcArticleID_;
    EcArticle article{.ecArticleID = ecArticleID, .name = name, .taxPercentage = vatRate};
    if (isCalculated)
        article.compLevel = units_->CurrentEcUnit().currentReimbLevel;
    articles_->ResetSelectionAndSearch();
    const auto reset = qScopeGuard([this] { articles_->ResetItemSelection(); });
    const TSelectedItem item{.ecItemID = listedItem->ecItemID, .ecItemName = isCalculated ? name : listedItem->ecItemName,
                             .ecItemTypeID = listedItem->ecItemTypeID, .fee = fee};
    int agreement = 0;
    for (const TTrArticle &line : NewPayment().articles)
        agreement = std::max(agreement, line.ecContractID);
    return MayAdd(article) && articles_->choice.AddSelectedItem(item, {}) && AddLine(article, payingPart, agreement);
}

// Of the article and the items that are chosen.
bool TfrmeconomyOverView::AddLine(const EcArticle &article, int payingPart, int ecContractID)
{
    TTrArticle line;
    line.SetCodeFlags(session_.cashRegisterCodes);
    line.ecModuleID = session_.ecModuleID;
    line.taxPercentage = article.taxPercentage;
    line.SetItems(articles_->choice.items, articles_->choice.subItems);
    if (session_.claimEditMode && line.fee.Rounded(2) != claim_.fee.Rounded(2))
        return RefuseLine(tr("Edit of claim"), tr("Patient fee can not bee changed within a claim. Cancel the related payment if you want to change the fee."));
    line.itemCodeSource = catalogue_.itemCodes;
    line.articleName = article.name.left(TTrArticle::nameSize);
    line.ecArticleID = article.ecArticleID;
    line.ecArticleCode = article.ecArticleCode;
    line.account = article.account;
    line.ecUnitID = units_->CurrentEcUnit().ecUnitID;
    line.ecUnitName = units_->CurrentEcUnit().text.left(TTrArticle::nameSize);
    line.statusEcItemTypeID = catalogue_.statusItemTypeID;
    line.ownedBy = units_->CurrentCareProvider();
    line.createdBy = FrameData()->user.userDataID;
    line.created = Now();
    line.articleDate = session_.GetVisitDate();
    line.unitID = units_->CurrentOrganisationalUnit();
    line.payingPart = payingPart;
    line.party = GetParty();

    if (IsSwePrivate(settings_) && article.compLevel) {
        line.trArticleClaimID = claim_.trArticleClaimID;
        line.claimVersion = claim_.version;
        line.editedArticleClaim = session_.claimEditMode;
        SetClaimData(line, article, ecContractID);
        if (ecContractID > 0 && !line.ecContractID) {
            RefuseLine(tr("New claim basis"), tr("Referenced agreement is not active"));
            if (session_.claimEditMode)
                return false;           // without its agreement it would be no version of the claim
        }
    }
    if (settings_.AddDiagnosisToArticle() > 0)
        SelectDiagnosis(line);
    NewPayment().AddArticle(line);
    articleArray_->fromStructureArticle = false;
    if (settings_.AddDiagnosisToArticle() == 2) {
        articleArray_->diagnoseCode = line.diagnoseCode;
        articleArray_->diagnoseName = line.diagnoseName;
    }
    UpdateNewPaymentPanel();
    return true;
}

void TfrmeconomyOverView::SetClaimData(TTrArticle &line, const EcArticle &article, int ecContractID) const
{
    // A calculated fee is taken off the claims of its payment, also when their agreement has ended since.
    const bool isCalculatedFee = article.ecArticleID == feeCalcArticleID_;
    const Recordset agreement = isCalculatedFee ? Ask(&IEcClient::GetEcContract, ecContractID) : units_->Agreement(ecContractID);
    if (agreement.IsEmpty())
        return;
    line.ecContractID = ecContractID;
    line.reimbursementLevel = session_.claimEditMode ? units_->CurrentEcUnit().currentReimbLevel : agreement.Int("CurrentReimbLevel");
    if (!isCalculatedFee)
        line.agreementLevel = std::make_shared<int>(line.reimbursementLevel);
    line.preliminary = articles_->IsPreliminaryClaim();
    line.ackumulate = article.ackumulate;
    line.netCompensation = article.netCompensation;
}

void TfrmeconomyOverView::SelectDiagnosis(TTrArticle &line)
{
    if (articleArray_ && !articleArray_->diagnoseCode.isEmpty()) {
        line.diagnoseCode = articleArray_->diagnoseCode;
        line.diagnoseName = articleArray_->diagnoseName;
        return;
    }
    const TZVCustomSettings node = TZVEconomySettings::Node(session_.ecModuleID);
    const QString shortList = node.ReadString("DiagnoseList", {});
    TFormEcSelectDiagnose dialog;
    dialog.SetShortList(shortList);
    if (dialog.ShowModal() != mrOk)
        return;
    line.diagnoseCode = dialog.EditDiagnosisCode->text().trimmed();
    line.diagnoseName = dialog.EditDiagnoseText->text().trimmed();
    if (dialog.GetShortList() != shortList)
        node.WriteString("DiagnoseList", dialog.GetShortList());
}

bool TfrmeconomyOverView::AddPendingArticle(int trArticleID, int payingPart)
{
    if (articleArray_ && articleArray_->FindArticle(trArticleID))
        return true;
    TTrArticle line = TTrArticle::CreateStored(trArticleID, payingPart);
    line.patientInfo.clear();
    line.party = GetParty();
    // The funder is that of the day when it was registered, whichever unit is chosen now.
    const int agreement = line.trArticleClaimID ? Ask(&IEcClient::GetTrArticleClaimHead, line.trArticleClaimID).Int("EcContractID") : 0;
    if (agreement || line.compensation) {
        if (!IsOfSameAgreement(agreement))
            return false;
        NewPayment().ecContractID = line.ecContractID = agreement;
    }
    NewPayment().AddArticle(line);
    UpdateNewPaymentPanel();
    return true;
}
