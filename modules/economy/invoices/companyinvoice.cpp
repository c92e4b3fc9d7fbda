#include "modules/economy/invoices/companyinvoice.h"
#include "controls/layout.h"
#include "controls/lists/fillanew.h"
#include "core/base/dates.h"
#include "core/facade/economy/ecclient.h"
#include "core/facade/economy/ecreport.h"
#include "core/session/ask.h"
#include "frames/addresses/addressformlist.h"
#include "frames/rowstext.h"
#include "modules/economy/dialogs/paymenttype.h"
#include "modules/economy/session/corrections.h"
#include "modules/economy/session/trmain.h"

namespace {
enum { colNumber, colStatus, colDate, colInit, colAmount, colCode, colArticle, colPatient };

QString Initials(const Recordset &row, const char *field)
{
    return FrameData()->GetUser(row.Get<UserDataID>(field)).initial;
}

void ShowLine(TZVTreeListRow *row, const Recordset &line, const QString &article, const char *patientName)
{
    row->GetCell(colDate)->SetText(DateToDisplayString(false, line.Date("ArticleDate")));
    row->GetCell(colInit)->SetText(Initials(line, "CreatedBy"));
    row->GetCell(colCode)->SetText(line.Text("EcArticleCode"));
    row->GetCell(colArticle)->SetText(article);
    row->GetCell(colPatient)->SetText(QString(line.Text("CodeNumber") + "  " + line.Text(patientName)).trimmed());
}

TZVTreeListRow *AddHeading(TZVTreeList *list, const QString &caption)
{
    TZVTreeListRow *const heading = list->AddRow(0, list->GetRowCount() == 0, caption);
    heading->SetRowKind(rkGroup);
    return heading;
}
}

TfrmEconomyCompanyInvoice::TfrmEconomyCompanyInvoice(QWidget *parent)
    : EconomyFrame(parent, tr("Company invoice"), 113006), ZVTreeList1(new TZVTreeList),
      showDeleted_(ui::MakeField<QCheckBox>("CheckBoxShowDeleted", tr("Show deleted articles"))),
      descending_(ui::MakeField<QRadioButton>("RadioButtonDescending", tr("Date descending"))), invoiceMenu_(new QMenu(this)), articleMenu_(new QMenu(this))
{
    ZVTreeList1->setObjectName("ZVTreeList1");
    ZVTreeList1->SetOptions(tgoChecked);
    ZVTreeList1->SubTreeList->SetMultiSelect(true);
    ZVTreeList1->SubTreeList->SetSortByHeader(false);
    ZVTreeList1->AddColumn(tr("No"), 70);
    ZVTreeList1->AddColumn(tr("Status"), 80);
    ZVTreeList1->AddColumn(tr("Date"), 68);
    ZVTreeList1->AddColumn(tr("Init"), 32);
    ZVTreeList1->AddColumn(tr("Amount"), 72).SetAlignment(1);
    ZVTreeList1->AddColumn(tr("Article no"), 50);
    ZVTreeList1->AddColumn(tr("Article"), 170);
    ZVTreeList1->AddColumn(tr("Patient"), 150).SetAutoWidth(true);
    SetContents(ui::areas(ZVTreeList1));
    LoadOnReturn();         // at the cash register further articles are saved for this company: its next invoice must have them too

    AddTool("btnNewInvoice", tr("New invoice"), "new", [this] { NewInvoice(); });
    AddTool("btnView", tr("View"), "view", [this] { ViewPayment(); });
    AddTool("btnSelectAll", tr("Select all pending"), "selectall", [this] { SelectAllPending(); });
    AddTool("btnDelete", tr("Delete article"), "delete", [this] { DeleteArticles(); });
    AddTool("btnPrintArticle", tr("Print article"), "print", [this] { PrintArticle(); });
    AddTool("btnOpenCompany", tr("Open &company"), "company", [this] {
        ChooseCompany();
        Refresh();
    });
    AddTool("btnInvoiceReport", tr("View invoice report"), "report", [this] { OpenInvoiceReport(Focused().trMainID, Focused().number); });
    on(invoiceMenu_->addAction(tr("View payment")), &QAction::triggered, this, &TfrmEconomyCompanyInvoice::ViewPayment);
    on(articleMenu_->addAction(tr("Delete")), &QAction::triggered, this, &TfrmEconomyCompanyInvoice::DeleteArticles);

    auto *const ascending = ui::MakeField<QRadioButton>("RadioButtonAscending", tr("Date ascending"));
    ascending->setChecked(true);
    SetHidesRows(showDeleted_, false);
    ShowSlidePanel(ui::column(showDeleted_, ui::group(tr("Sort order"), ascending, descending_), UpdateButton(), ui::stretch()));
    on(descending_, &QRadioButton::toggled, this, &EconomyFrame::Refresh);

    OnChoose(ZVTreeList1, [this] { ViewPayment(); });
    on(ZVTreeList1->SubTreeList, &TZVCustomcxTreeList::FocusedNodeChanged, this, &TfrmEconomyCompanyInvoice::UpdateButtons);
    on(ZVTreeList1->SubTreeList, &TZVCustomcxTreeList::RowCheck, this, &TfrmEconomyCompanyInvoice::UpdateButtons);
}

bool TfrmEconomyCompanyInvoice::Begin()
{
    const QString moduleName = session.ecModuleName;
    session.LoadFromCommand(TZVModuleParamCommand(GetCommandParams()));
    session.ecModuleName = moduleName;
    if (!NeedModule())
        return false;
    session.SetPayingParty(AddressID(Param("AddressID").toInt()), false);
    if (!session.company.addressID && !ChooseCompany())
        return false;
    ShowCaption();
    settings_ = LoadEcModuleCommonSettings(session.ecModuleID);
    const WaitCursor wait;
    Load();
    FocusInvoice(Param("TrMainID").toInt());
    return true;
}

bool TfrmEconomyCompanyInvoice::MatchesCommand(const TZVModuleParamCommand &command)
{
    for (const char *const name : {"EcModuleID", "Name", "AddressID"})
        if (command.params.GetValue(name).trimmed() != Param(name))
            return false;
    if (const AddressID asked(Param("AddressID").toInt()); asked && asked != session.company.addressID)     // the user has gone on to another company
        return false;
    Refresh();
    FocusInvoice(command.params.GetValue("TrMainID").toInt());
    return true;
}

void TfrmEconomyCompanyInvoice::ShowCaption()
{
    setWindowTitle(tr("Company invoice - ") + session.company.name + " - " + session.ecModuleName.trimmed()
                   + (session.ecCashRegID > 0 ? "/ " + session.ecCashRegName.trimmed() : QString()));
}

void TfrmEconomyCompanyInvoice::Load()
{
    const bool isFirst = !ZVTreeList1->GetRowCount(), hadTicks = ZVTreeList1->GetCheckedCount();
    const auto keyOf = [](const TZVTreeListRow &row) {
        const Entry entry = Of(&row);
        return entry == Entry() ? RowKey() : RowKey(QString("%1 %2 %3").arg(entry.trArticleID).arg(entry.trMainID).arg(entry.pending));
    };
    FillAnew(*ZVTreeList1, keyOf, [this] {
        const UpdateLock lock(ZVTreeList1);
        ZVTreeList1->Clear();
        const Recordset articles = Ask(&IEcClient::GetCompanyPendingArticles, session.ecModuleID, session.company.addressID);
        AddArticles(articles, false);
        AddInvoices();
        if (showDeleted_->isChecked())
            AddArticles(articles, true);
    });
    if (isFirst)
        ZVTreeList1->SelectFirstRow();
    // A colleague may have billed what was chosen: no other article takes its place.
    if (hadTicks && !ZVTreeList1->GetCheckedCount())
        ZVTreeList1->SetSelectedRow(0);
    UpdateButtons();
}

void TfrmEconomyCompanyInvoice::AddArticles(Recordset articles, bool deleted)
{
    TZVTreeListRow *heading = nullptr;
    for (articles.First(); !articles.Eof(); articles.Next()) {
        if (articles.IsNull("DeletedBy") == deleted)
            continue;
        if (!heading)
            heading = AddHeading(ZVTreeList1, deleted ? tr("Deleted invoice articles") : tr("Pending invoice articles"));
        TZVTreeListRow *const row = heading->AddChild();
        row->SetObject(Entry{.trArticleID = articles.Int("TrArticleID"), .pending = !deleted});
        row->SetCanCheck(!deleted);
        ShowLine(row, articles, articles.Text("ArticleName"), "Name");
        row->GetCell(colAmount)->SetText(MoneyText(articles.Get<Amount>("SubFee"), 2));
        if (deleted)
            row->GetCell(colStatus)->SetText(tr("Deleted by") + ' ' + Initials(articles, "DeletedBy"));
    }
}

void TfrmEconomyCompanyInvoice::AddInvoices()
{
    Recordset invoices = Ask(&IEcClient::GetCompanyInvoices, session.ecModuleID, session.company.addressID, QDate(1980, 1, 1), QDate(2100, 1, 1));
    if (invoices.IsEmpty())
        return;
    invoices.SetSort(descending_->isChecked() ? "TrDate DESC, TrMainID DESC" : "TrDate ASC, TrMainID ASC");
    const std::pair<const char *, QString> states[] = {{"CancellationTypeID_Canceled", tr("Cancelling")}, {"CancellationTypeID_CanceledBy", tr("Cancelled")},
                                                       {"RefundTypeID_Refunded", tr("Refunding")}, {"RefundTypeID_RefundedBy", tr("Refunded")}};
    TZVTreeListRow *const heading = AddHeading(ZVTreeList1, tr("Invoices"));
    QHash<int, TZVTreeListRow *> rows;
    for (; !invoices.Eof(); invoices.Next()) {
        TZVTreeListRow *const row = rows[invoices.Int("TrMainID")] = heading->AddChild(invoices.Text("Number"));
        row->SetObject(Entry{.trMainID = invoices.Int("TrMainID"), .number = invoices.Int("Number")});
        row->SetCanCheck(false);
        if (const auto state = std::ranges::find_if(states, [&](const auto &one) { return invoices.Int(one.first) > 0; }); state != std::end(states))
            row->GetCell(colStatus)->SetText(state->second);
        row->GetCell(colDate)->SetText(DateToDisplayString(false, invoices.Date("TrDate")));
        row->GetCell(colInit)->SetText(Initials(invoices, "CreatedBy"));
        row->GetCell(colAmount)->SetText(MoneyText(invoices.Get<Amount>("SubFee"), 2));
    }
    // The lines of all invoices in one call: a company has thousands of them.
    for (Recordset lines = Ask(&IEcReport::GetPaymentLists, rows.keys())[1]; !lines.Eof(); lines.Next()) {
        TZVTreeListRow *const row = rows[lines.Int("TrMainID")]->AddChild();
        row->SetCanCheck(false);
        ShowLine(row, lines, lines.Text("ArticleName") + ' ' + MoneyText(lines.Get<Amount>("SubFee"), 2), "PatientName");
    }
}

void TfrmEconomyCompanyInvoice::FocusInvoice(int trMainID)
{
    for (TZVTreeListRow *row = ZVTreeList1->GetRow(0); row && trMainID > 0; row = row->GetNext())
        if (Of(row).trMainID == trMainID) {
            ZVTreeList1->GetRow(0)->SetExpanded(false);
            row->GetParent()->SetExpanded(true);
            row->SetExpanded(true);
            ZVTreeList1->ExpandRows();
            return ZVTreeList1->SetSelectedRow(row->GetIndex());
        }
}

TfrmEconomyCompanyInvoice::Entry TfrmEconomyCompanyInvoice::Of(const TZVTreeListRow *row)
{
    const Entry *const entry = row ? std::any_cast<Entry>(&row->GetObject()) : nullptr;
    return entry ? *entry : Entry();
}

std::vector<TZVTreeListRow *> TfrmEconomyCompanyInvoice::ChosenArticles() const
{
    const std::vector<TZVTreeListRow *> checked = ZVTreeList1->GetCheckedRows();
    return checked.empty() && Focused().pending ? std::vector{ZVTreeList1->GetFocusedRow()} : checked;
}

void TfrmEconomyCompanyInvoice::UpdateButtons()
{
    for (const char *const name : {"btnNewInvoice", "btnDelete"})
        Tool(name)->setEnabled(!ChosenArticles().empty());
    for (const char *const name : {"btnView", "btnInvoiceReport"})
        Tool(name)->setEnabled(Focused().trMainID > 0);
    Tool("btnPrintArticle")->setEnabled(Focused().trArticleID > 0 && !ZVTreeList1->GetCheckedCount());
}

QMenu *TfrmEconomyCompanyInvoice::GetPopupMenu(QWidget *)
{
    return Focused().trMainID > 0 ? invoiceMenu_ : Focused().pending ? articleMenu_ : nullptr;
}

bool TfrmEconomyCompanyInvoice::ChooseCompany()
{
    if (TZVAddressFormList dialog(this); dialog.ShowModal() == mrOk) {
        session.SetPayingParty(dialog.ChosenAddressID, false);
        ShowCaption();
    }
    return bool(session.company.addressID);
}

void TfrmEconomyCompanyInvoice::SelectAllPending()
{
    std::vector<TZVTreeListRow *> pending;
    for (TZVTreeListRow *row = ZVTreeList1->GetRow(0); row; row = row->GetNext())
        if (Of(row).pending)
            pending.push_back(row);
    const bool check = !std::ranges::all_of(pending, &TZVTreeListRow::GetChecked);
    for (TZVTreeListRow *const row : pending)
        row->SetChecked(check);
    UpdateButtons();
}

void TfrmEconomyCompanyInvoice::DeleteArticles()
{
    QList<int> chosen;
    for (const TZVTreeListRow *const row : ChosenArticles())
        chosen << Of(row).trArticleID;
    const QString question = tr("Do you want to delete selected article(s)?") + "\r\n\r\n"
                             + TextOfRows(*ZVTreeList1, [&](const TZVTreeListRow &row) { return chosen.contains(Of(&row).trArticleID); });
    if (chosen.isEmpty() || MessageDlgCaption(tr("Delete article"), question, mtConfirmation, mbYes | mbNo, {}, mbNo) != mrYes)
        return;
    TellIfOvertaken(tr("Delete article"), [&] { DeleteStoredArticles(chosen); });
    Refresh();
}

void TfrmEconomyCompanyInvoice::NewInvoice()
{
    // Taken before any question: the list may be loaded again behind a dialog.
    TArticleArray articles;
    for (const TZVTreeListRow *const row : ChosenArticles())
        articles.AddStoredArticle(Of(row).trArticleID, ppOther).patientInfo = row->GetText(colPatient);
    if (session.ecCashRegID < 1 && !SelectCashRegister(session))
        return CloseFrame();
    if (Recordset all; itemTypes_.isEmpty() && (itemTypes_ = LoadItemTypes(session.ecModuleID, all)).isEmpty())
        return CloseFrame();
    session.OpenSession();
    ShowCaption();
    if (!articles.Count())
        return Tell(tr("Company invoice"), tr("Mark articles to include in registration."));
    articles.itemTypeNames = itemTypes_;

    TFormPaymentType dialog(this);
    dialog.InvoiceMode = true;
    dialog.Setup(articles, ppOther, false, true, {}, settings_, Ask(&IEcClient::GetPaymentTypes, session.ecModuleID, true), session);
    if (dialog.ShowModal() != mrOk)
        return;
    const TFormPaymentType::PaymentType type = dialog.Current();
    const auto invoice = TTrMain::CreatePayment(session, FrameData()->user.userDataID, session.company.addressID, 0, type.ecPaymentTypeID,
                                                type.type, &articles, GetParty(),
                                                dialog.RegisterMode == TFormPaymentType::RegisterWithoutPrinting
                                                ? noPrintOut : type.reportDefID, type.name);
    int id = 0;
    TellIfOvertaken(tr("Company invoice"), [&] { id = invoice->Save(ppOther); });
    Refresh();
    if (id > 0 && Confirm(tr("Company invoice report"), tr("Do you want to view/print invoice report")))
        OpenInvoiceReport(id, invoice->number);
}

void TfrmEconomyCompanyInvoice::ViewPayment()
{
    const int id = Focused().trMainID;
    if (id < 1)
        return;
    bool changed = false;
    ReceiptHandlers handlers;
    handlers.OnCancel = [&](int trMainID, int cashReg, int trSessionID, PatientID patient) {
        return changed = CancelPayment(cashReg, trSessionID, trMainID, patient, session, GetParty(), settings_.AllowCancelationInClosedSession());
    };
    handlers.OnRefund = [&](int trMainID, int paymentType, PatientID patient) {
        if (session.ecCashRegID < 1 && !SelectCashRegister(session))
            return false;
        ShowCaption();
        return changed = RefundPayment(trMainID, paymentType, patient, session, GetParty());
    };
    ShowTransaction(id, GetParty(), {}, handlers);
    if (changed) {
        Refresh();
        FocusInvoice(id);
    }
}

void TfrmEconomyCompanyInvoice::PrintArticle()
{
    if (Focused().trArticleID < 1)
        return;
    TTrArticle article = TTrArticle::CreateStored(Focused().trArticleID, ppOther);
    article.party = GetParty();
    article.PrintSingleArticle();
}

void TfrmEconomyCompanyInvoice::OpenInvoiceReport(int trMainID, int number)
{
    if (trMainID > 0)
        Open("EcReportDisplay", {{"AddressID", QString::number(session.company.addressID.value)}, {"TrMainID", QString::number(trMainID)},
                                 {"AddressName", session.company.name}, {"Number", QString::number(number)}});
}

#include "moc_companyinvoice.cpp"
