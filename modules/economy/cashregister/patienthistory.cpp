// What the patient has paid before, and what is still to be paid.
#include "modules/economy/cashregister/patientarea.h"
#include "controls/layout.h"
#include "controls/lists/fillanew.h"
#include "controls/lists/onpicked.h"
#include "controls/previewslide.h"
#include "controls/richtext/richview.h"
#include "core/base/dates.h"
#include "core/facade/economy/ecclient.h"
#include "core/session/registrations.h"
#include "frames/rowstext.h"
#include "modules/economy/cashregister/economy_overview.h"
#include "modules/economy/cashregister/unitchooser.h"
#include "modules/economy/claims/claimhelpers.h"
#include "modules/economy/dialogs/smalldialogs.h"
#include "modules/economy/fees/feedialogs.h"
#include "shell/printing/reportmanager.h"

using namespace ui;

namespace {
enum PreviousColumn { pcStatus, pcDate, pcCompany = 5, pcArticle };
enum PendingColumn { pnDate, pnArticle, pnFee, pnInit, pnCompany };

constexpr const char *corrections[] = {"CancellationTypeID_CanceledBy", "CancellationTypeID_Canceled", "RefundTypeID_RefundedBy", "RefundTypeID_Refunded"};
constexpr const char *correctionMarks[] = {"C", "CT", "R", "RT"};

// The patient's lines of one payment.
struct PaidLines {
    Recordset first;
    QString firstName;
    QList<DateTime> dates;
    Amount fee;
    AddressID company;                  // of an invoice that is not made out to the patient

    QString Name() const { return dates.size() > 1 ? firstName + " (" + QString::number(dates.size()) + ')' : firstName; }
};

std::map<int, PaidLines> LinesByPayment(Recordset rows)
{
    std::map<int, PaidLines> payments;
    for (rows.First(); !rows.Eof(); rows.Next()) {
        PaidLines &lines = payments[rows.Int("TrMainID")];
        if (lines.dates.isEmpty()) {
            lines.first = rows;
            lines.firstName = rows.Text("ArticleName").trimmed();
        }
        lines.dates << rows.Date("ArticleDate").Day();
        lines.fee += rows.Get<Amount>("SubFee");
        lines.company = rows.Get<AddressID>("AddressID");
    }
    return payments;
}

Recordset ShownReceiptList(Recordset payments, const std::map<int, PaidLines> &paid)
{
    using enum FieldType;
    Recordset list({{"TrMainID", Integer}, {"VisitDate", DateTime}, {"SubFee", Currency}, {"SubComp", Currency}, {"PaymentType"}, {"Status"}, {"PayingParty"},
                    {"ArticleName"}, {"EcPaymentType", Integer}, {"AddressID", Integer}, {"HighLiteDate", Boolean}, {"HighLiteArticle", Boolean}});
    for (const char *correction : corrections)
        list.AddField({correction, Integer});
    const auto append = [&](int trMainID, AddressID company) {
        list.Append();
        list.Set("TrMainID", trMainID);
        list.Set("AddressID", company);
        list.Set("PayingParty", company ? "C" : "");
    };
    const auto showCorrections = [&](const Recordset &payment) {
        for (int i = int(std::size(corrections)) - 1; i >= 0; --i)
            if (payment.Int(corrections[i]) > 0) {
                list.Set(corrections[i], payment.Int(corrections[i]));
                list.Set("Status", correctionMarks[i]);
            }
    };
    const QStringList kinds{{}, EcPatientArea::tr("Cash"), EcPatientArea::tr("Inv"), EcPatientArea::tr("Card"), EcPatientArea::tr("InvB")};
    for (payments.First(); !payments.Eof(); payments.Next()) {
        const bool cancels = payments.Int("CancellationTypeID_Canceled") > 0, refunds = payments.Int("RefundTypeID_Refunded") > 0;
        if (cancels && payments.Int("AddressID") > 0)
            continue;
        append(payments.Int("TrMainID"), payments.Get<AddressID>("AddressID"));
        const ::DateTime day = payments.Date("TrDate").Day();
        list.Set("VisitDate", day);
        if (!cancels)
            CopyFieldValues(list, payments, {"SubFee", "SubComp"});
        list.Set("EcPaymentType", payments.Int("EcPaymentType"));
        list.Set("PaymentType", kinds.value(payments.Int("EcPaymentType")));
        showCorrections(payments);
        if (const auto found = paid.find(payments.Int("TrMainID")); found != paid.end()) {
            const PaidLines &lines = found->second;
            list.Set("VisitDate", lines.dates.first());
            list.Set("ArticleName", lines.Name());
            list.Set("HighLiteDate", lines.dates.count(day) != lines.dates.size());
            list.Set("HighLiteArticle", lines.dates.size() > 1);
        }
        if (cancels || refunds)
            list.Set("ArticleName", cancels ? EcPatientArea::tr("Cancellation") : EcPatientArea::tr("Refunding"));
        list.Post();
    }
    for (const auto &[trMainID, lines] : paid)
        if (lines.company) {
            append(trMainID, lines.company);
            list.Set("VisitDate", lines.dates.first());
            list.Set("SubFee", lines.fee);
            list.Set("ArticleName", lines.Name());
            showCorrections(lines.first);
            list.Post();
        }
    list.SetSort("VisitDate DESC, TrMainID DESC");
    return list;
}

QWidget *ListPage(QWidget *list, QWidget *strip, const Item &buttons)
{
    auto *const page = new QWidget;
    buttons.layout->setContentsMargins(8, 8, 8, 8);
    auto *const patient = MakeField<QLabel>("LabelWhose");      // the page hides his card
    patient->setFont(TextFont(TextStyle::Bold));
    patient->setContentsMargins(8, 4, 8, 4);
    QVBoxLayout *const all = strip ? areas(patient, list, strip, buttons) : areas(patient, list, buttons);
    all->setStretch(1, 1);
    page->setLayout(all);
    return page;
}
}

void EcPatientArea::RefreshPage()
{
    if (currentWidget() == previousPage_)
        BuildPreviousRegistrations();
    else if (currentWidget() == pendingPage_)
        LoadPendingArticles();
    else if (currentWidget() == presetPage_)
        ShowPresets();
}

QWidget *EcPatientArea::PreviousPage()
{
    cxGridPrevRegistrations = new DataGrid("cxGridPrevRegistrations", {
        {"Status", {}, 24}, {"VisitDate", tr("Date"), 64}, {"SubFee", tr("Fee"), 62}, {"SubComp", tr("Reimb."), 62}, {"PaymentType", tr("Type"), 32},
        {"PayingParty", tr("Company"), 30}, {"ArticleName", tr("Article"), 0}});
    on(cxGridPrevRegistrations->SubTreeList, &TZVCustomcxTreeList::RowDblClick, this, [this] {
        const Recordset payment = cxGridPrevRegistrations->Current();
        if (const auto company = payment.Get<AddressID>("AddressID"))
            frame_->OpenCompanyInvoice(payment.Int("TrMainID"), company);
        else
            ViewPayment();
    });
    return ListPage(cxGridPrevRegistrations, nullptr, row(Button("ButtonShowReceipt", tr("View payment"), [this] { ViewPayment(); }),
                                                          Button("ButtonPrintPaymentList", tr("Print list"), [this] { PrintPaymentList(); })));
}

void EcPatientArea::BuildPreviousRegistrations()
{
    const int current = cxGridPrevRegistrations->HasRecords() ? cxGridPrevRegistrations->Current().Int("TrMainID") : 0;
    cxGridPrevRegistrations->Show(ADOShownReceiptList = {});        // nothing of another patient stays when the server fails
    EnableButtons({"ButtonShowReceipt", "ButtonPrintPaymentList"}, false);
    if (!session_.payment.patientID)
        return;
    ADOShownReceiptList = ShownReceiptList(Ask(&IEcClient::GetPatientPayments, session_.ecModuleID, session_.payment.patientID),
                                           LinesByPayment(Ask(&IEcClient::GetPatientPaymentArticles, session_.ecModuleID, session_.payment.patientID)));
    cxGridPrevRegistrations->Show(ADOShownReceiptList);
    cxGridPrevRegistrations->Locate("TrMainID", current);
    const QColor highLight = Look().warning;
    for (int i = 0; i < cxGridPrevRegistrations->GetRowCount(); ++i) {
        TZVTreeListRow *const row = cxGridPrevRegistrations->GetRow(i);
        ADOShownReceiptList.MoveTo(row->GetData());
        row->GetCell(pcStatus)->GetFont().bold = row->GetCell(pcCompany)->GetFont().bold = true;
        if (ADOShownReceiptList.Bool("HighLiteDate"))
            row->GetCell(pcDate)->GetFont().color = highLight;
        if (ADOShownReceiptList.Bool("HighLiteArticle"))
            row->GetCell(pcArticle)->GetFont().color = highLight;
    }
    EnableButtons({"ButtonShowReceipt", "ButtonPrintPaymentList"}, !ADOShownReceiptList.IsEmpty());
}

void EcPatientArea::ViewPayment()
{
    ShowTransaction(cxGridPrevRegistrations->Current().Int("TrMainID"), frame_->GetParty(), session_.ecCashRegName, Handlers(), &settings_);
}

ReceiptHandlers EcPatientArea::Handlers()
{
    return {
        .OnRefund = [this](int trMainID, int ecPaymentType, PatientID patient) {
            const bool done = RefundPayment(trMainID, ecPaymentType, patient, session_, frame_->GetParty());
            if (done)
                PaymentCorrected();
            return done;
        },
        .OnCancel = [this](int trMainID, int ecCashRegID, int trSessionID, PatientID patient) {
            const bool done = CancelPayment(ecCashRegID, trSessionID, trMainID, patient, session_, frame_->GetParty(),
                                            settings_.AllowCancelationInClosedSession());
            if (done)
                PaymentCorrected();
            return done;
        },
        .OnViewClaim = [this](int trArticleClaimID) { frame_->ExecuteCommand(BuildClaimViewCommand(trArticleClaimID)); }};
}

// It is stored: a list that cannot be read again must not make it look undone.
void EcPatientArea::PaymentCorrected()
{
    guarded(this, [this] {
        frame_->PaymentCorrected();
        ReloadPayments();
        units_->FollowAgreements();         // its claims have used up nothing of them
    });
}

void EcPatientArea::ReloadPayments()
{
    if (currentWidget() == previousPage_)
        BuildPreviousRegistrations();
}

void EcPatientArea::PrintPaymentList()
{
    const PatientID patient = session_.payment.patientID;
    TFormEcPrintPayments dialog(ADOShownReceiptList);
    if (dialog.ShowModal() != mrOk)
        return;
    const Recordset payments = dialog.Checked();
    if (payments.IsEmpty())
        return;
    TZVReportManager manager(frame_->GetParty(), "Economy_PatientPaymentList");
    manager.SetPatientID(patient);
    manager.AddMainDataSet("PaymentList", payments);
    manager.Execute();
}

QWidget *EcPatientArea::PendingPage()
{
    TZVTreeList *const list = ZVTreeListPendingArticle;
    list->setObjectName("ZVTreeListPendingArticle");
    list->SetOptions(tgoChecked);
    list->AddColumn(tr("Date"), 82);
    list->AddColumn(tr("Article"), 80).SetAutoWidth(true);
    list->AddColumn(tr("Fee"), 62).SetAlignment(1);
    list->AddColumn(tr("Init"), 26);
    list->AddColumn(tr("Company"), 15);
    list->SubTreeList->SetSortByHeader(false);
    list->SubTreeList->SetIncSearch(1);         // or Enter takes what is pending when the number of another article was typed
    RichViewPreviewPendingArticle = new TRichView;
    RichViewPreviewPendingArticle->setObjectName("RichViewPreviewPendingArticle");
    ZVPreViewSlidePendingArticle = new TZVPreViewSlide(RichViewPreviewPendingArticle);
    ZVPreViewSlidePendingArticle->setObjectName("ZVPreViewSlidePendingArticle");
    OnPicked(list, this, [this] {
        if (AddPendingToPayment())          // else it would go on as if the article was in it
            frame_->RegisterNewPayment(false);
    });
    on(list->SubTreeList, &TZVCustomcxTreeList::FocusedNodeChanged, this, &EcPatientArea::ShowPendingPreview);
    on(ZVPreViewSlidePendingArticle, &TZVPreViewSlide::ChangeState, this, &EcPatientArea::ShowPendingPreview);
    return ListPage(list, ZVPreViewSlidePendingArticle,
                    column(row(Button("ButtonAddToPayment", tr("Add to payment"), [this] { AddPendingToPayment(); })),
                           row(Button("ButtonDelete", tr("Delete"), [this] { DeletePendingArticles(); }),
                               Button("ButtonEditPendArtDate", tr("Edit date"), [this] { EditPendingDate(); }))));
}

void EcPatientArea::LoadPendingArticles()
{
    const auto show = qScopeGuard([this] { guarded(this, [this] { ShowPendingArticles(); }); });
    ADOPendingArticle.Close();          // nothing of another patient stays when the server fails
    if (session_.payment.patientID)
        ADOPendingArticle = Ask(&IEcClient::GetPendingArticles, session_.ecModuleID, session_.payment.patientID);
}

void EcPatientArea::ShowPendingArticles()
{
    TZVTreeList *const list = ZVTreeListPendingArticle;
    const bool isFirst = !list->HasRecords();
    FillAnew(*list, TagOf, [&] {
        list->Clear();
        Recordset rows = ADOPendingArticle;
        for (rows.First(); !rows.Eof(); rows.Next()) {
            TZVTreeListRow *const row = list->AddRow(0, false, DateToDisplayString(false, rows.Date("ArticleDate")));
            row->SetTag(rows.Int("TrArticleID"));
            row->GetCell(pnArticle)->SetText(QString(rows.Text("EcArticleCode").trimmed() + ' ' + rows.Text("ArticleName")).trimmed());
            row->GetCell(pnFee)->SetText(MoneyText(rows.Get<Amount>("SubFee")));
            row->GetCell(pnInit)->SetText(rows.Text("OwnedByInit"));
            // Also what a company was to pay, though usually the patient does: he must not be asked for it unawares.
            const EcArticle *const article = catalogue_.Article(rows.Int("EcArticleID"));
            row->GetCell(pnCompany)->SetText(rows.Int("AddressID") > 0 || (article && article->payingPart == ppOther) ? "C" : "");
        }
        MarkPendingInPayment();
    });
    if (isFirst)
        list->SelectFirstRow();
    if (list->HasRecords() && currentWidget() == pendingPage_)
        list->setFocus();
    ZVPreViewSlidePendingArticle->PreViewButton->SetMiniMized(false);
    EnableButtons({"ButtonAddToPayment", "ButtonDelete", "ButtonEditPendArtDate"}, list->HasRecords());
}

void EcPatientArea::MarkPendingInPayment()
{
    TArticleArray *const payment = frame_->CurrentPayment();
    for (int i = 0; i < ZVTreeListPendingArticle->GetRowCount(); ++i) {
        TZVTreeListRow *const row = ZVTreeListPendingArticle->GetRow(i);
        const bool taken = payment && payment->FindArticle(row->GetTag());
        if (taken)
            row->SetChecked(false);
        row->SetCanCheck(!taken);
        row->GetFont().color = taken ? Look().quiet : QColor();
    }
}

void EcPatientArea::ShowPendingPreview()
{
    RichViewPreviewPendingArticle->Clear();
    const TZVTreeListRow *const row = ZVTreeListPendingArticle->GetFocusedRow();
    Recordset line = ADOPendingArticle;
    if (!row || !line.IsOpen() || !line.Locate("TrArticleID", row->GetTag()))
        return;
    const bool claimed = IsSwePrivate(settings_);
    const RichTable table = RichViewPreviewPendingArticle->Writer().AddTable(claimed ? 4 : 3, 3);
    table.SetWidths(QTextLength::PercentageLength, {55, 18, 27});
    table.SetSpacing(0, 0);
    const auto amount = [&](int at, const QString &label, Amount value) {
        table.Cell(at, 1).AddText(label, rtText, rpDefault);
        table.Cell(at, 2).AddText(MoneyText(value), rtText, rpRightAlign);
    };
    table.Cell(0, 0).AddText(row->GetText(pnArticle), rtTitle10Bold, rpDefault);
    table.Cell(1, 0).AddText(line.Text("EcUnitName").trimmed(), rtText, rpDefault);
    amount(1, tr("Fee:"), line.Get<Amount>("SubFee"));
    if (const QString owner = line.Text("OwnedByName").trimmed(); !owner.isEmpty())
        table.Cell(2, 0).AddText(tr("Care prov") + ": " + owner, rtText, rpDefault);
    if (claimed) {
        amount(2, tr("Reimb:"), line.Get<Amount>("SubComp"));
        amount(3, tr("Claim:"), line.Get<Amount>("SubComp") - line.Get<Amount>("SubFee"));
    }
}

// The ticked rows, else the selected one; never one that is in the new payment.
std::vector<TZVTreeListRow *> EcPatientArea::ChosenPending() const
{
    std::vector<TZVTreeListRow *> rows = ZVTreeListPendingArticle->GetCheckedRows();
    if (rows.empty() && ZVTreeListPendingArticle->GetFocusedRow())
        rows = {ZVTreeListPendingArticle->GetFocusedRow()};
    TArticleArray *const payment = frame_->CurrentPayment();
    std::erase_if(rows, [&](const TZVTreeListRow *row) { return payment && payment->FindArticle(row->GetTag()); });
    return rows;
}

bool EcPatientArea::AddPendingToPayment()
{
    const TZVTreeList &list = *ZVTreeListPendingArticle;
    if (currentWidget() != pendingPage_ || (!list.GetFocusedRow() && !list.GetCheckedCount()))      // a colleague may have taken the chosen one
        return false;
    std::vector<std::pair<int, int>> lines;
    for (const TZVTreeListRow *const row : ChosenPending())
        lines.emplace_back(row->GetTag(), row->GetText(pnCompany).isEmpty() ? ppPatient : ppOther);
    bool areAdded = true;
    for (const auto &[trArticleID, payingPart] : lines)
        areAdded &= frame_->AddPendingArticle(trArticleID, payingPart);
    ZVTreeListPendingArticle->Clear();      // it begins anew with what is left
    setCurrentWidget(patientPage_);
    return areAdded;
}

void EcPatientArea::DeletePendingArticles()
{
    QList<int> lines;
    for (const TZVTreeListRow *const row : ChosenPending())
        lines << row->GetTag();
    const QString caption = tr("Delete pending article");
    const QString question = tr("Do you want to delete selected article(s)?") + "\r\n\r\n"
                             + TextOfRows(*ZVTreeListPendingArticle, [&](const TZVTreeListRow &row) { return lines.contains(row.GetTag()); });
    if (lines.isEmpty() || MessageDlgCaption(caption, question, mtConfirmation, mbYes | mbNo, {}, mbNo) != mrYes)
        return;
    int deleted = 0;
    const auto reload = qScopeGuard([&] {
        guarded(this, [&] {
            LoadPendingArticles();
            if (deleted == lines.size())
                ZVTreeListPendingArticle->GoOn();
        });
    });
    for (const int line : lines) {
        ADOPendingArticle.Locate("TrArticleID", line);
        CheckSamePerson(session_.payment.patientID, ADOPendingArticle.Get<PatientID>("PatientID"));
        Recordset deletion = Ask(&IEcClient::NewTrArticleDeletion);
        deletion.Append();
        deletion.Set("TrArticleID", line);
        deletion.Set("DeletedBy", FrameData()->user.userDataID);
        deletion.Set("DeletedDate", Now());
        deletion.Post();
        deleted += TellIfOvertaken(caption, [&] { Ask(&IEcClient::SaveTrArticleDeletion, deletion); });
    }
}

void EcPatientArea::EditPendingDate()
{
    const TZVTreeListRow *const row = ZVTreeListPendingArticle->GetFocusedRow();
    if (!row || !ADOPendingArticle.Locate("TrArticleID", row->GetTag()))
        return;
    const int trArticleID = row->GetTag();
    TFormVisitdate dialog(ADOPendingArticle.IsNull("ArticleDate") ? Today() : ADOPendingArticle.Date("ArticleDate"));
    if (dialog.ShowModal() == mrOk) {
        Recordset line = Ask(&IEcClient::GetTrArticle, trArticleID);
        CheckSamePerson(session_.payment.patientID, line.Get<PatientID>("PatientID"));
        line.Set("ArticleDate", dialog.GetDate());
        line.Post();
        if (TellIfOvertaken(dialog.windowTitle(), [&] { Ask(&IEcClient::SaveTrArticle, line); }) && frame_->CurrentPayment())
            if (TTrArticle *const taken = frame_->CurrentPayment()->FindArticle(trArticleID))
                taken->articleDate = dialog.GetDate();          // its receipt is printed from there
        LoadPendingArticles();
    }
    ZVTreeListPendingArticle->setFocus();
}
