// How the new payment is paid: payer by payer, or by each member of a group.
#include "core/facade/economy/ecclient.h"
#include "core/session/ask.h"
#include "frames/addresses/addressformlist.h"
#include "modules/economy/cashregister/economy_overview.h"
#include "modules/economy/cashregister/patientarea.h"
#include "modules/economy/cashregister/unitchooser.h"
#include "modules/economy/dialogs/smalldialogs.h"
#include "modules/economy/fees/feedialogs.h"
#include "modules/economy/session/trmain.h"

void TfrmeconomyOverView::RegisterNewPayment(bool fromItemChoice)
{
    if (options_.configureMode || !articleArray_)
        return;
    // One that was begun for a patient would be nobody's, unasked.
    if (!session_.payment.patientID && articleArray_->lastPatient && !ConfirmNoPatient())
        return;
    bool registered = false;
    PartResult result = Registered;
    for (const int part : {ppPatient, ppOther}) {
        if (result != Registered || !articleArray_ || !articleArray_->HasPayingPart(part))
            continue;
        result = RegisterPart(part);
        if (result == Registered) {
            guarded(this, [this] {          // with the passes that were entered for it
                if (!session_.payment.patientID)
                    return;
                session_.payment.patientRebates = Ask(&IEcClient::GetRebateStatus, session_.ecModuleID, session_.payment.patientID);
                patient_->ListPatientStatus();
            });
            // At once: whatever happens to the other payer's part, these lines must not be paid again.
            RemoveLines([part](const TTrArticle &line) { return line.payingPart == part; });
            registered = true;
            patient_->RefreshPage();
        } else if (result == Cancelled && (part == ppPatient || fromItemChoice)) {
            settings_.ShowItemList() && !registered ? articles_->StepBack() : articles_->ResetSelectionAndSearch();
        }
    }
    if (result == Cancelled)
        return;
    if (registered) {
        patient_->patientDialogPending = true;
        patient_->whoAndWhereDone = false;
        if (settings_.ClosePatientAfterPayment() && session_.payment.patientID)
            patient_->ClearPatient(true);
    }
    DropNewPayment();
}

bool TfrmeconomyOverView::Save()
{
    PageControl1->setCurrentIndex(NewPaymentPage);
    if (!owner.close)           // he left the register closed and gave up what was collected
        return true;
    RegisterNewPayment(true);
    return !articleArray_;
}

TfrmeconomyOverView::PartResult TfrmeconomyOverView::RegisterPart(int payingPart)
{
    NewPayment().addressID = {};
    if (session_.claimEditMode)
        return SaveClaimVersion();
    // A pending article that waits for a company says itself for which.
    if (const auto &lines = articleArray_->articles; payingPart == ppOther && !session_.Company().addressID)
        if (const auto line = std::ranges::find_if(lines, [](const TTrArticle &one) { return one.payingPart == ppOther && one.addressID; });
            line != lines.end())
            patient_->ChooseCompany(line->addressID);
    if (payingPart == ppOther && articleArray_->fromStructureArticle && settings_.AutoSaveOthersPartOfStrArticle()) {
        if (!session_.Company().addressID)
            SelectCompanyForPayment();
        if (session_.Company().addressID) {
            if (TellIfOvertaken(tr("New payment"),
                                [&] { articleArray_->SaveArticles(settings_.PrintSaveOnlyArticle(), ppOther, session_.Company().addressID); }))
                return Registered;
            RemoveLinesPaidElsewhere();
            return Cancelled;
        }
    }

    const int before = articleArray_->lastArticleIndex;
    RemoveLinesAfter(before);           // what a lost connection has left of the last attempt
    const bool fromStructure = articleArray_->fromStructureArticle;
    PartResult result = Cancelled;
    const auto tidy = qScopeGuard([&] {
        if (articleArray_)
            articleArray_->fromStructureArticle = fromStructure;
        if (result != Registered)
            guarded(this, [&] { RemoveLinesAfter(before); });
    });
    if (settings_.EcFeeCalculate() == 1 && payingPart == ppPatient && !FeeCalculation(payingPart))
        return Cancelled;
    if (!TellIfOvertaken(tr("New payment"), [&] { result = AskAndStore(payingPart, before); }))
        RemoveLinesPaidElsewhere();
    return result;
}

TfrmeconomyOverView::PartResult TfrmeconomyOverView::SaveClaimVersion()
{
    TTrArticle &line = articleArray_->articles.front();
    const auto dropped = qScopeGuard([this] { DiscardNewPayment(); });     // also after an error: nobody would see the line
    if (MessageDlgCaption(tr("Save new version of claim"), tr("Do you want to save new version of current claim?"), mtConfirmation,
                          mbOK | mbCancel, {}, mbOK) == mrOk
        && TellIfOvertaken(tr("Edit of claim"), [&] { line.SaveClaimVersion(settings_.PrintSaveOnlyArticle(), articleArray_->patientID); })) {
        claim_.modified = true;
        claim_.trArticleClaimID = 0;
        ShowClaim(tr("New version saved"), line, line.GetClaimAmount());
    }
    return Dropped;
}

TfrmeconomyOverView::PartResult TfrmeconomyOverView::AskAndStore(int payingPart, int lastOwnLine)
{
    const EcArticle *const editableFee = catalogue_.Article(editableFeeArticleID_);
    TFormPaymentType dialog(this);
    dialog.OnGetCompany = [this] { return SelectCompanyForPayment(); };
    dialog.OnGetArticle = [this](int ecArticleID) { return ArticleAmounts(ecArticleID); };
    dialog.OnGetRelative = [this] {
        patient_->SelectRelative();
        return session_.payment.relative.name;
    };
    dialog.Setup(*articleArray_, payingPart, options_.noPrintOutAsDefault, settings_.EnableCompanyInvoiceFromCashreg(),
                 editableFee ? editableFee->name : QString(), settings_, catalogue_.paymentTypes, session_);
    Terms terms;
    if (const TModalResult answer = AskPaymentType(dialog, terms); answer != mrOk)
        return answer == mrAbort ? Dropped : Cancelled;
    if (terms.type.type < 0 || terms.type.type > pkInvoiceBasis || terms.type.ecPaymentTypeID < 1) {
        MessageDlgDefault(tr("Errouneous paymenttype: ") + terms.type.name, mtWarning, mbOK);
        return Cancelled;
    }

    const bool saveOnly = terms.mode == TFormPaymentType::SaveOnly;
    if (!saveOnly) {
        if (!OpenSessionIfClosed())
            return Cancelled;
        if (const EcArticle *const charge = catalogue_.Article(terms.type.ecArticleID); charge && !charge->itemIDs.isEmpty()) {
            EcArticle unclaimed = *charge;
            unclaimed.compLevel.reset();
            if (!AddWholeArticle(unclaimed, payingPart, 0))
                return Cancelled;
        }
    }
    if (saveOnly && !terms.company) {
        RemoveLinesAfter(lastOwnLine);      // the fee is worked out when they are paid; that of a company's invoice never again
    } else if (const std::optional<Amount> total = dialog.AdjustedFee(); editableFee && total) {
        // The VAT changes with the fees in which it is. Where nothing was to be paid, the article of the adjustment tells it.
        const Amount fee = articleArray_->Sum(&TTrArticle::fee, payingPart), vat = articleArray_->Sum(&TTrArticle::tax, payingPart);
        const double vatRate = fee > vat ? 100 * vat.ToDouble() / (fee - vat).ToDouble() : editableFee->taxPercentage;
        if (!AddFeeArticle(editableFeeArticleID_, editableFee->name, *total - fee, vatRate, payingPart))
            return Cancelled;
    }
    return Store(session_, terms, payingPart) ? Registered : Cancelled;
}

// Where the items name the payment type, a Yes is enough.
TModalResult TfrmeconomyOverView::AskPaymentType(TFormPaymentType &dialog, Terms &terms)
{
    if (articleArray_->DeterminePaymentType(catalogue_.paymentTypes) && dialog.SelectPaymentType(articleArray_->paymentTypeID)) {
        const TModalResult answer = MessageDlgCaption(tr("Confirm payment"), tr("Do you want to confirm payment with payment type %1 ?").arg(dialog.Current().name.trimmed()),
                                                      mtConfirmation, mbYes | mbNo | mbCancel, {}, mbYes);
        if (answer != mrNo) {
            terms = TermsOf(dialog, session_);
            terms.mode = articleArray_->receiptRequired ? TFormPaymentType::Register : TFormPaymentType::RegisterWithoutPrinting;
            return answer == mrYes ? mrOk : answer;
        }
    }
    const TModalResult answer = dialog.ShowModal();
    terms = TermsOf(dialog, session_);
    if (answer == mrOk && terms.mode == TFormPaymentType::Register)
        SelectPrinter(terms.type.type, dialog.CheckBoxShowPrinterSettings->isChecked());
    return answer;
}

TfrmeconomyOverView::Terms TfrmeconomyOverView::TermsOf(const TFormPaymentType &dialog, const TThisEcSession &session)
{
    return {dialog.Current(), dialog.RegisterMode, dialog.RadioButtonPayingParty->isChecked() ? session.Company().addressID : AddressID(),
            dialog.RadioButtonRelative->isChecked() ? session.payment.relative.id : 0};
}

// False when the payment was refused with a message.
bool TfrmeconomyOverView::Store(const TThisEcSession &session, const Terms &terms, int payingPart)
{
    articleArray_->patientID = session.payment.patientID;
    for (TTrArticle &line : articleArray_->articles)            // whoever is chosen only after the articles is meant for them, too
        if (!line.stored && !line.ownedBy && line.ecUnitID == units_->CurrentEcUnit().ecUnitID)     // each unit has persons of its own
            line.ownedBy = units_->CurrentCareProvider();
    if (terms.mode == TFormPaymentType::SaveOnly) {
        articleArray_->SaveArticles(settings_.PrintSaveOnlyArticle(), payingPart, terms.company);
        return true;
    }
    const auto payment = TTrMain::CreatePayment(session, FrameData()->user.userDataID, terms.company, terms.relativeID, terms.type.ecPaymentTypeID,
                                                terms.type.type, articleArray_.get(), GetParty(),
                                                terms.mode == TFormPaymentType::Register ? terms.type.reportDefID : noPrintOut,
                                                terms.type.name);
    return payment->Save(payingPart) > 0;
}

// False when the user does not want to go on.
bool TfrmeconomyOverView::FeeCalculation(int payingPart)
{
    if (payingPart != ppPatient)
        return false;
    TFormFeeCalculate dialog(ADOEcFeeCalculate, articleArray_->Sum(&TTrArticle::fee, payingPart), articleArray_->Sum(&TTrArticle::compensation, payingPart));
    if (const TModalResult answer = dialog.ShowModal(); answer != mrOk)
        return answer == TFormFeeCalculate::mrSkip;
    const CalculatedFee chosen = dialog.Current();
    return AddFeeArticle(feeCalcArticleID_, '"' + chosen.name + '"', chosen.fee, chosen.vatRate, payingPart);
}

// The lines behind that one belonged to an attempt that came to nothing. The next attempt adds its own.
void TfrmeconomyOverView::RemoveLinesAfter(int lastArticleIndex)
{
    RemoveLines([&](const TTrArticle &line) {
        if (line.articleIndex > lastArticleIndex && line.stored)
            toDelete_ << line.trArticleID;
        return line.articleIndex > lastArticleIndex;
    });
    while (!toDelete_.isEmpty()) {
        TellIfOvertaken(tr("New payment"), [this] { DeleteStoredArticles({toDelete_.first()}); });
        toDelete_.removeFirst();
    }
}

// A line has its id before it is stored. When its attempt failed, or the answer was lost, only the server knows whether it was.
void TfrmeconomyOverView::AskWhichLinesAreStored()
{
    for (TTrArticle &line : articleArray_->articles)
        if (!line.stored && line.trArticleID) {
            const Recordset row = Ask(&IEcClient::GetTrArticle, line.trArticleID);
            line.stored = !row.IsEmpty();
            line.trArticleID = row.Int("TrArticleID");
            line.trArticleClaimID = row.Int("TrArticleClaimID");
        }
}

// A colleague may have paid or deleted a pending article that stands here too. Or the last attempt stored them, and its answer was lost.
void TfrmeconomyOverView::RemoveLinesPaidElsewhere()
{
    if (!articleArray_)
        return;
    AskWhichLinesAreStored();
    RemoveLines([](const TTrArticle &line) {
        const Recordset row = line.stored ? Ask(&IEcClient::GetTrArticle, line.trArticleID) : Recordset();
        const auto waitsForCompany = [&] { return row.Int("AddressID") > 0 && !line.addressID; };
        return line.stored && (row.Int("TrMainID") > 0 || row.Int("DeletedBy") > 0 || waitsForCompany());
    });
    session_.IsSessionStillOpen();
    ShowCaption();
    patient_->RefreshPage();
    units_->FollowAgreements();             // the articles are those of its level
}

TFormPaymentType::ArticlePrice TfrmeconomyOverView::ArticleAmounts(int ecArticleID) const
{
    const EcArticle *const article = catalogue_.Article(ecArticleID);
    if (!article)
        return {};
    return {article->fee, article->compensation, GetVatPart(article->fee, article->taxPercentage).Rounded(2), article->name, article->ecArticleCode};
}

QString TfrmeconomyOverView::SelectCompanyForPayment()
{
    patient_->ChooseCompany();
    return session_.Company().name;
}

void TfrmeconomyOverView::ButtonGroupRegistrationClick()
{
    if (articleArray_->HasPayingPart(ppPatient) && articleArray_->HasPayingPart(ppOther)) {
        MessageDlgCaption(tr("New payment"), tr("Combined articles with another paying party can not be part of group registration."),
                          mtInformation, mbOK, {}, mbOK);
        return;
    }
    // The group pays a copy. Until it has, the patient keeps what was collected.
    auto collected = std::make_unique<TArticleArray>(*articleArray_);
    const auto keep = qScopeGuard([&] {
        if (!collected)
            return;
        articleArray_ = std::move(collected);
        UpdateNewPaymentPanel();
    });
    if (session_.payment.patientID)
        LeavePatient(true);
    if (!articleArray_)
        return void(MessageDlgCaption(tr("Group registration"), tr("These articles are the patient's own. No group can pay them."), mtInformation, mbOK, {}, mbOK));
    const PartResult result = RegisterGroup(collected->articles);
    if (result == Cancelled)
        return;
    collected.reset();
    DropNewPayment();
    if (result == Dropped)
        return;
    patient_->ClearPatient(true);
    patient_->whoAndWhereDone = false;
}

// Of an earlier attempt. What waits there, or was deleted with it, becomes part of this one.
static bool IsPaidUnderItsID(TTrArticle &line)
{
    if (!line.trArticleID)
        return false;
    const Recordset row = Ask(&IEcClient::GetTrArticle, line.trArticleID);
    bool isUndone = false;
    if (row.Int("TrMainID") > 0) {
        const Recordset payment = Ask(&IEcClient::GetTransaction, row.Int("TrMainID"));
        isUndone = payment.Int("CancellationTypeID_CanceledBy") > 0 || payment.Int("RefundTypeID_RefundedBy") > 0;
    }
    if (row.Int("DeletedBy") > 0 || isUndone)
        line.trArticleID = 0;
    else if (!row.IsEmpty())
        line.stored = true;
    line.trArticleClaimID = line.stored ? row.Int("TrArticleClaimID") : 0;
    return row.Int("TrMainID") > 0 && !isUndone;
}

TfrmeconomyOverView::PartResult TfrmeconomyOverView::RegisterGroup(std::list<TTrArticle> &collected)
{
    TFormGroupRegistration group(this, session_.GetVisitDate());
    if (group.ShowModal() != mrOk)
        return Cancelled;
    const int part = articleArray_->HasPayingPart(ppPatient) ? ppPatient : ppOther, before = articleArray_->lastArticleIndex;
    if (settings_.EcFeeCalculate() == 1 && !FeeCalculation(part))
        return Cancelled;
    TThisEcSession session = session_;
    session.payment = {};               // nor is it paid by his company
    TFormPaymentType dialog(this);
    dialog.HideRelative();
    dialog.OnGetCompany = [&] {
        if (TZVAddressFormList addresses(&dialog); addresses.ShowModal() == mrOk)
            session.SetPayingParty(addresses.ChosenAddressID, false);
        return session.Company().name;
    };
    dialog.Setup(*articleArray_, part, false, settings_.EnableCompanyInvoiceFromCashreg(), {}, settings_, catalogue_.paymentTypes, session);
    if (const TModalResult answer = dialog.ShowModal(); answer != mrOk)
        return answer == mrAbort ? Dropped : Cancelled;
    const Terms terms = TermsOf(dialog, session);
    if (terms.mode != TFormPaymentType::SaveOnly && !OpenSessionIfClosed())
        return Cancelled;
    if (terms.mode == TFormPaymentType::SaveOnly && !terms.company)
        RemoveLinesAfter(before);

    // Each member gets lines of his own, made from these.
    const std::list<TTrArticle> pattern = articleArray_->articles;
    QStringList registered, registeredBefore, leftOut;
    std::pair<int, QDate> current;
    bool complete = false;
    guarded(this, [&] {
        complete = TellIfOvertaken(tr("Group registration"), [&] {
            for (const TFormGroupRegistration::Member &member : group.Members()) {
                current = {member.patientID.value, member.visitDate.ToQDate()};
                articleArray_->articles = pattern;
                articleArray_->addressID = {};
                for (TTrArticle &line : articleArray_->articles) {
                    line.articleDate = member.visitDate.Day();
                    line.created = Now();
                    line.stored = false;        // also when an attempt without patient had stored it
                    const auto sent = line.groupLines.find(current);
                    line.trArticleID = sent == line.groupLines.end() ? 0 : sent->second;
                    line.trArticleClaimID = 0;
                }
                // The answer to his payment may have been lost.
                auto &lines = articleArray_->articles;
                for (auto line = lines.begin(); line != lines.end();)
                    line = IsPaidUnderItsID(*line) ? lines.erase(line) : std::next(line);
                if (std::ranges::none_of(lines, [=](const TTrArticle &line) { return line.articleIndex <= before; })) {
                    registeredBefore << member.name;
                    continue;
                }
                TThisEcSession own = session_;
                own.LoadPatient(member.patientID, settings_.PatientCodesRequired());
                (own.payment.patientID && Store(own, terms, part) ? registered : leftOut) << member.name;
            }
        });
    });
    const auto tell = [](const QString &text, const QStringList &names) {
        if (!names.isEmpty())
            MessageDlgCaption(tr("Group registration"), text + "\n\n" + names.join('\n'), mtWarning, mbOK, {}, mbOK);
    };
    tell(tr("These patients were not registered:"), leftOut);
    tell(tr("These patients were registered before the interruption:"), registeredBefore);
    if (complete)
        return Registered;

    tell(tr("The registration was interrupted. These patients are already registered:"), registered);
    for (const TTrArticle &line : articleArray_->articles)
        if (const auto own = std::ranges::find(collected, line.articleIndex, &TTrArticle::articleIndex); own != collected.end())
            own->groupLines[current] = line.trArticleID;
    QList<int> unpaid;
    for (const TTrArticle &line : articleArray_->articles)
        if (line.stored && Ask(&IEcClient::GetTrArticle, line.trArticleID).Int("TrMainID") < 1)
            unpaid << line.trArticleID;
    DeleteStoredArticles(unpaid);
    return Cancelled;
}
