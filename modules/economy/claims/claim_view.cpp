#include "modules/economy/claims/claim_view.h"
#include "controls/layout.h"
#include "controls/versioninfo.h"
#include "core/base/convert.h"
#include "core/base/dates.h"
#include "core/facade/economy/ecclient.h"
#include "core/session/ask.h"
#include "core/session/codenumber.h"
#include "modules/economy/session/economyfunctions.h"

TfrmEcClaimView::TfrmEcClaimView(QWidget *parent)
    : EconomyFrame(parent, tr("Claim"), 113005), RichViewMain(new TRichView), frmVersionInfo1(new TfrmVersionInfo)
{
    RichViewMain->setObjectName("RichViewMain");
    RichViewMain->setFrameShape(QFrame::NoFrame);
    frmVersionInfo1->setObjectName("frmVersionInfo1");
    SetContents(ui::areas(RichViewMain, frmVersionInfo1));
    AddTool("btnEdit", tr("Edit claim"), "edit", [this] { OpenEditor(EditClaimCommand(claim_, session.ecModuleID)); });
    frmVersionInfo1->SetShowButton(true);
    frmVersionInfo1->OnNeedVersonRecord = [this] { return Ask(&IEcClient::GetTrArticleClaimVersions, claim_.id); };
    frmVersionInfo1->SetonVerChange([this](int version) {
        claim_.version = version;
        Refresh();
    });
    on(frmVersionInfo1, &TfrmVersionInfo::Click, this, [this] { setFocus(); });
}

bool TfrmEcClaimView::Begin()
{
    claim_.id = Param("TrArticleClaimID").toInt();
    claim_.version = Param("Version").toInt();
    if (claim_.version < 1)
        claim_.version = Ask(&IEcClient::GetTrArticleClaimHead, claim_.id).Int("LastVersion");
    setWindowTitle(tr("Claim") + " - " + QString::number(claim_.id));
    Load();
    return claim_.id > 0;
}

void TfrmEcClaimView::Load()
{
    const Recordset row = Ask(&IEcClient::GetTrArticleClaimVersion, claim_.id, claim_.version);
    claim_ = FromRow<EcClaim>(row);
    session.ecModuleID = row.Int("EcModuleID");
    RichViewMain->Clear();
    if (row.IsEmpty())
        return;
    ShowGeneral(row);
    ShowArticle();
    ShowItems();
    frmVersionInfo1->ShowVersion(row);
    Tool("btnEdit")->setEnabled(frmVersionInfo1->CanEdit() && !claim_.cancelled);
}

RichTable TfrmEcClaimView::AddSection(const QString &heading, const QString &third, const QList<QStringList> &rows)
{
    const RichTable table = RichViewMain->Writer().AddTable(int(rows.size()) + 1, 3);
    table.SetWidths(QTextLength::FixedLength, {160, 280, 160});
    table.SetSpacing(2, 0);
    for (int column = 0; const QString &text : {heading, QString(), third})
        AddFigureHeading(table, 0, column++, text);
    for (int row = 0; row < rows.size(); ++row)
        for (int column = 0; column < rows[row].size(); ++column)
            table.Cell(row + 1, column).AddText(rows[row][column]);
    return table;
}

void TfrmEcClaimView::ShowGeneral(const Recordset &row)
{
    QList<QStringList> rows{{tr("Agreement:"), Param("AgreementName")}};
    if (Param("AgreementID").toInt() > 0)
        rows.append({tr("AgreementID:"), Param("AgreementID")});
    if (!Param("AgreementCode").isEmpty())
        rows.append({tr("Agreement code:"), Param("AgreementCode")});
    rows += QList<QStringList>{{tr("Created:"), DateTimeToShortString(claim_.created)},
                               {tr("Created by:"), GetUserName(row.Get<UserDataID>("CreatedBy"))},
                               {tr("Visit date:"), DateToDisplayString(false, claim_.visitDate)},
                               {tr("Resp. care provider:"), GetUserName(claim_.ownedBy)}};
    if (const auto named = row.Get<PatientID>("ClaimedPatientID")) {
        const Recordset patient = Ask(&IEcClient::GetPatient, named);
        rows.append({tr("Patient:"), FormatCodeNumber(patient.Text("CodeNumber"), patient.Text("CodeNumberType"), patient.Date("BirthDate"))
                     + '\n' + patient.Text("Name")});
    }
    const QString confirmation = !claim_.confirmedBy ? tr("not confirmed")
                                                     : QStringList{tr("confirmed by:"), GetUserName(claim_.confirmedBy),
                                                                   DateTimeToShortString(row.Date("Confirmed"))}.join('\n');
    rows.append({tr("Preliminary:"), claim_.preliminary ? tr("Yes") + ", " + confirmation : tr("No")});
    const RichTable table = AddSection(tr("General"), tr("Original payment"), rows);
    if (claim_.cancelled)
        table.Cell(0, 1).AddText(tr("Canceled"), rtTitle10Bold, -1);

    const Recordset payment = Ask(&IEcClient::GetTransaction, Ask(&IEcClient::GetTrArticle, row.Int("OriginalTrArticleID")).Int("TrMainID"));
    const QStringList lines{Ask(&IEcClient::GetEcModule, payment.Int("EcModuleID")).Text("Name"),
                            Ask(&IEcClient::GetCashRegister, payment.Int("EcCashRegID")).Text("Name"),
                            "# " + payment.Text("Number"), MoneyText(payment.Get<Amount>("SubFee"), 2), tr("Session: ") + ' ' + payment.Text("TrSessionID"),
                            DateToDisplayString(false, payment.Date("TrDate"))};
    for (int line = 1; const QString &text : lines)
        table.Cell(line++, 2).AddText(text);
}

void TfrmEcClaimView::ShowArticle()
{
    const QString units = claim_.units > 0 ? QString(" (%1 %2)").arg(VarToText(claim_.units), tr("Units")) : QString();
    AddSection(tr("Claim article"), {}, {{tr("Article:"), claim_.articleName},
                                         {tr("Article code:"), claim_.articleCode},
                                         {tr("Total reimb amount:"), FixedText(claim_.reimbursement) + units},
                                         {tr("Claimed amount:"), FixedText(claim_.claimed)},
                                         {tr("Reimb. level:"), QString::number(claim_.level)}});
}

void TfrmEcClaimView::ShowItems()
{
    Recordset codes = Ask(&IEcClient::GetTrArticleItemCodes, claim_.trArticleID);
    QList<QStringList> rows;
    for (Recordset items = Ask(&IEcClient::GetTrArticleItems, claim_.trArticleID); !items.Eof(); items.Next())
        rows.append({items.Text("EcItemTypeName"), items.Text("Name"), codes.Locate("EcItemID", items.Int("EcItemID")) ? codes.Text("CodeValue") : QString()});
    AddSection(tr("Items"), codes.IsEmpty() ? QString() : tr("Item code"), rows);
}

#include "moc_claim_view.cpp"
