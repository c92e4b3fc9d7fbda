#include "modules/economy/summations/summation_view.h"
#include "controls/layout.h"
#include "core/base/dates.h"
#include "core/base/savefile.h"
#include "core/facade/economy/ecclient.h"
#include "core/session/ask.h"
#include "modules/economy/ansitext.h"
#include "modules/economy/session/economyfunctions.h"

namespace {
enum { deposit = 3, deficit = 4, surplus = 5 };

QString Money(Amount amount)
{
    return MoneyText(amount, 2);
}
}

TfrmEcPeriodSummationView::TfrmEcPeriodSummationView(QWidget *parent)
    : EconomyFrame(parent, tr("Period summation"), 113014), RichViewSummationHeader(FiguresView("RichViewSummationHeader")), list_(new TZVTreeList)
{
    list_->setObjectName("ZVTreeList1");
    SetContents(ui::areas(RichViewSummationHeader, list_));
    AddTool("btnCreateFiles", tr("Create file(s)"), "export", [this] { RunFileExports(id_); });
    AddTool("btnViewFile", tr("&View file"), "view", [this] { ViewFile(); });
    OnChoose(list_, [this] { OpenSessionReport(list_->GetFocusedRow()); });
}

bool TfrmEcPeriodSummationView::Begin()
{
    id_ = Param("TrSummationID").toInt();
    summation_ = Ask(&IEcClient::GetSummation, id_);
    if (summation_.IsEmpty())
        return false;
    // The command that follows a plug-in's answer has the numbers alone.
    session.ecModuleID = summation_.Int("EcModuleID");
    session.ecModuleName = Ask(&IEcClient::GetEcModule, session.ecModuleID).Text("Name");
    Recordset types = Ask(&IEcClient::GetSummationTypes, session.ecModuleID);
    typeName_ = types.Locate("EcSummationTypeID", summation_.Int("EcSummationTypeID")) ? types.Text("Name") : Param("EcSummationTypeName");
    setWindowTitle(QString("%1 (%2)").arg(tr("Period summation")).arg(id_));
    const WaitCursor wait;
    Load();
    return true;
}

bool TfrmEcPeriodSummationView::MatchesCommand(const TZVModuleParamCommand &command)
{
    if (command.params.GetValue("Name").trimmed() != "PeriodSummationView" || command.params.GetValue("TrSummationID").trimmed() != QString::number(id_))
        return false;
    const WaitCursor wait;
    ShowHeader();
    return true;
}

void TfrmEcPeriodSummationView::Load()
{
    Tool("btnCreateFiles")->setVisible(!Ask(&IEcClient::GetFileExports, session.ecModuleID).IsEmpty());
    ShowHeader();
    FillSessionTree(list_, id_, 0, 0, {}, false, {}, summation_.Int("EcSummationTypeID"));
}

// What lay in the boxes when the first session of each began.
Amount TfrmEcPeriodSummationView::OpeningBalance() const
{
    Amount balance;
    const int only = summation_.Int("EcCashRegID");
    for (Recordset registers = Ask(&IEcClient::GetCashRegisters, session.ecModuleID); !registers.Eof(); registers.Next()) {
        if (only > 0 && only != registers.Int("EcCashRegID"))
            continue;
        const Recordset before = Ask(&IEcClient::GetSummationOpeningSession, registers.Int("EcCashRegID"), id_, summation_.Int("EcSummationTypeID"));
        if (before.RecordCount() == 1)
            balance += SumCashRegisterEvents(Ask(&IEcClient::GetSessionEvents, before.Int("TrSessionID")));
    }
    return balance;
}

void TfrmEcPeriodSummationView::ShowHeader()
{
    Recordset totals = Ask(&IEcClient::GetSummationPaymentTotals, id_);
    const auto total = [&](EcPaymentKind kind, const char *field) { return totals.Locate("EcPaymentType", int(kind)) ? totals.Get<Amount>(field) : Amount(); };
    const Recordset refunds = Ask(&IEcClient::GetSummationRefundTotals, id_);
    Amount deposits, difference;
    for (Recordset events = Ask(&IEcClient::GetSummationCashEvents, id_); !events.Eof(); events.Next())
        if (const int type = events.Int("EventType"); type == deposit)
            deposits += events.Get<Amount>("Amount");
        else if (type == deficit || type == surplus)
            difference += events.Get<Amount>("Amount");
    const Amount opening = OpeningBalance(), cash = total(pkCash, "SubFee");

    const RichTable table = NewFigures(*RichViewSummationHeader);
    AddFigureHeading(table, 0, 0, tr("Summation info"));
    ShowInfo(table.Cell(1, 0));
    AddFigureHeading(table, 0, 1, tr("Cash"));
    AddFigureLines(table.Cell(1, 1), {{tr("Opening cash balance:"), Money(opening), rtEconomyItalic},
                                      {},
                                      {tr("Cash registrations:"), Money(cash)},
                                      {tr("Deposits:"), Money(deposits)},
                                      {tr("Corrected difference:"), Money(difference)},
                                      {},
                                      {tr("Closing cash balance:"), Money(opening + cash + deposits + difference), rtEconomyItalic},
                                      {},
                                      {tr("Refunded:"), Money(refunds.Get<Amount>("rSubFee"))},
                                      {tr("No of cancellations:"), QLocale().toString(refunds.Int("cCount"))}});
    AddFigureHeading(table, 0, 2, tr("Non cash"));
    AddFigureLines(table.Cell(1, 2), {{tr("Card registrations:"), Money(total(pkCard, "SubFee"))},
                                      {tr("Invoice total:"), Money(total(pkInvoice, "SubFee"))},
                                      {tr("Invoice basis total:"), Money(total(pkInvoiceBasis, "SubFee"))},
                                      {},
                                      {tr("VAT"), {}, rtTitle10Bold},
                                      {tr("Cash and card payments:"), Money(total(pkCash, "SubTax") + total(pkCard, "SubTax"))},
                                      {tr("Invoices:"), Money(total(pkInvoice, "SubTax"))},
                                      {tr("Refunds:"), Money(refunds.Get<Amount>("rSubTax"))}});
    RichViewSummationHeader->moveCursor(QTextCursor::Start);
}

void TfrmEcPeriodSummationView::ShowInfo(RichWriter cell)
{
    QStringList lines{QString("# %1, %2").arg(id_).arg(typeName_), session.ecModuleName, DateToDisplayString(false, summation_.Date("Created")),
                      GetUserName(summation_.Get<UserDataID>("CreatedBy")), {}, tr("Comment:"), summation_.Text("Comment"), tr("Created export files:")};
    Recordset files = Ask(&IEcClient::GetSummationExportLogs, id_);
    Tool("btnCreateFiles")->setEnabled(files.IsEmpty());
    if (files.IsEmpty())
        lines << tr("No files created");
    for (; !files.Eof(); files.Next())
        lines << files.Text("Description");
    cell.AddText(lines.join('\n'));
}

void TfrmEcPeriodSummationView::ViewFile()
{
    Recordset file = Ask(&IEcClient::GetSummationExportLogs, id_);
    if (file.RecordCount() != 1) {
        TFormSelectEconomySelectTrFileExport dialog(file);
        if (dialog.ShowModal() != mrOk)
            return;
        file = dialog.Current();
    }
    if (file.Int("TrFileExportLogID") > 0)
        Open("ExportFileView", {{"TrFileExportLogID", file.Text("TrFileExportLogID")}, {"EcSummationTypeName", typeName_},
                                {"TrSummationID", QString::number(id_)}});
}

TFormSelectEconomySelectTrFileExport::TFormSelectEconomySelectTrFileExport(const Recordset &files)
    : EcSelectForm("FormSelectEconomySelectTrFileExport", tr("Select file to view"), 113047, tr("Select file:"), {{"Description", tr("File"), 0}}, files)
{
}

TfrmEcExportFileView::TfrmEcExportFileView(QWidget *parent)
    : EconomyFrame(parent, tr("File"), 113046), LabelDescr(ui::MakeField<QLabel>("LabelDescr")), LabelCreated(ui::MakeField<QLabel>("LabelCreated")),
      LabelCreatedBy(ui::MakeField<QLabel>("LabelCreatedBy")), LabelSummation(ui::MakeField<QLabel>("LabelSummation")), Memo1(new QPlainTextEdit)
{
    using namespace ui;
    Memo1->setObjectName("Memo1");
    Memo1->setLineWrapMode(QPlainTextEdit::NoWrap);
    Memo1->setFont(TdmRichViewStyle::RVStyle().Font(rtMonoSpace));      // such files have their fields at fixed places
    auto *const head = new QWidget;
    head->setLayout(column(line(tr("File:"), LabelDescr), line(tr("Created:"), LabelCreated), line(tr("Created by:"), LabelCreatedBy),
                           line(tr("Summation:"), LabelSummation)));
    SetContents(areas(head, Memo1));
    AddTool("ToolButtonsSaveAsFile", tr("Save as &file"), "save", [this] { SaveAsFile(); });
}

bool TfrmEcExportFileView::Begin()
{
    Load();
    setWindowTitle(tr("Period summation: %1 File: %2").arg(Param("TrSummationID"), LabelDescr->text()));
    return true;
}

void TfrmEcExportFileView::Load()
{
    const Recordset file = Ask(&IEcClient::GetExportLog, Param("TrFileExportLogID").toInt());
    const DateTime created = file.Date("Created");
    LabelDescr->setText(file.Text("Description"));
    LabelCreated->setText(DateToDisplayString(created != created.Day(), created));
    LabelCreatedBy->setText(GetUserName(file.Get<UserDataID>("CreatedBy")));
    LabelSummation->setText(Param("EcSummationTypeName") + " , # " + Param("TrSummationID"));
    if (!Memo1->document()->isModified())       // the stored text never changes; what the user has typed would only be lost
        Memo1->setPlainText(file.Text("ExportFile"));
}

void TfrmEcExportFileView::SaveAsFile()
{
    const QString name = QFileDialog::getSaveFileName(this);
    if (name.isEmpty())
        return;
    QString text;
    for (QTextBlock line = Memo1->document()->begin(); line.isValid(); line = line.next())
        if (line.next().isValid() || !line.text().isEmpty())
            text += line.text() + "\r\n";
    SaveFile(name, ToAnsiOrMark(text));
}

#include "moc_summation_view.cpp"
