#include "modules/economy/fees/feedialogs.h"
#include "controls/fields/termeditors.h"
#include "controls/layout.h"
#include "controls/lists/datecells.h"
#include "controls/lists/rowmodel.h"
#include "core/base/clinicforms.h"
#include "core/base/rowvalues.h"
#include "modules/economy/fees/foxexp.h"
#include "modules/economy/session/economyfunctions.h"

using namespace ui;

namespace {
enum RebateColumn { rcName, rcData, rcValidTo, rcNew, rcCreatedBy, rcCreated };
}

CalculatedFee CalculateFee(const Recordset &rule, Amount totalFee, Amount totalReimb)
{
    const ClinicForms forms;
    TFoxExp formula;
    formula.AddVariable("TotalReimb", {}, totalReimb.ToDouble());
    formula.AddVariable("TotalFee", {}, totalFee.ToDouble());
    for (const QString &line : rule.Text("ExprVar").split(QRegularExpression("[\r\n]+")))
        if (line.contains('='))
            formula.AddVariable(line.section('=', 0, 0), {}, line.section('=', 1));
    CalculatedFee result{rule.Int("EcFeeCalculateID"), rule.Text("Name"), Amount(formula.EvalFloat(rule.Text("Expr").remove("\r\n"))), {}, rule.Double("VAT")};
    if (result.vatRate > 0) {
        if (!rule.Bool("FeeIncludesVAT"))
            result.fee = result.fee * (1 + result.vatRate / 100);
        result.vat = GetVatPart(result.fee, result.vatRate);
    }
    return result;
}

TFormFeeCalculate::TFormFeeCalculate(Recordset rules, Amount totalFee, Amount totalReimb)
    : TZVStoredPosForm(nullptr, "FormFeeCalculate"),
      grid_(new DataGrid("cxGrid1", {{"Name", tr("Description"), 0}, {"Fee", tr("Fee"), 100}, {"VAT", tr("VAT"), 90},
                                     {"Rate", {}, 60, [](const Recordset &row) { return row.Double("Rate") > 0 ? row.Text("Rate") + " %" : QString(); }}}))
{
    setWindowTitle(tr("Fee calculation"));
    helpContext = HelpContext(113050);
    QPushButton *const skip = button("ButtonSkip", tr("&Skip"));
    setLayout(column(above(tr("Select fee category:"), grid_), ButtonRow({.onOK = [this] { return grid_->GetFocusedRow() != nullptr; }, .beforeHelp = {skip}})));
    Recordset fees({{"EcFeeCalculateID", FieldType::Integer}, {"Name"}, {"Fee", FieldType::Currency}, {"VAT", FieldType::Currency},
                    {"Rate", FieldType::Double}});
    for (rules.First(); !rules.Eof(); rules.Next()) {
        const CalculatedFee fee = CalculateFee(rules, totalFee, totalReimb);
        fees.AddRow({fee.ecFeeCalculateID, fee.name, fee.fee.ToDouble(), fee.vat.ToDouble(), fee.vatRate});
    }
    grid_->Show(fees);
    grid_->OnChoose(this, [this] { accept(); });
    on(skip, &QPushButton::clicked, this, [this] { done(mrSkip); });
    resize(500, 300);
}

CalculatedFee TFormFeeCalculate::Current() const
{
    const Recordset row = grid_->Current();
    return {row.Int("EcFeeCalculateID"), row.Text("Name"), row.Get<Amount>("Fee"), row.Get<Amount>("VAT"), row.Double("Rate")};
}

TFormEditPatientRebate::TFormEditPatientRebate(const Recordset &rows) : TZVStoredPosForm(nullptr, "FormEditPatientRebate"), list_(new TZVTreeList), rows_(rows)
{
    setWindowTitle(tr("Edit patient fee categories"));
    helpContext = HelpContext(113053);
    list_->setObjectName("cxGrid1");
    list_->AddColumn(tr("Name"), 130).SetAutoWidth(true);
    list_->AddColumn(tr("Number/Text"), 100).SetInput(CellInput::OfLength(50));
    list_->AddColumn(tr("Valid to"), 90).SetInput(CellInput::Date);
    list_->AddColumn(tr("Issued here"), 80).SetInput(CellInput::Tick);
    list_->AddColumn(tr("Created by"), 100);
    list_->AddColumn({}, 100);
    for (rows_.First(); !rows_.Eof(); rows_.Next()) {
        TZVTreeListRow *const row = list_->AddRow(0, false, rows_.Text("EcItemName"));
        row->SetTag(rows_.RecNo());
        row->GetCell(rcData)->SetText(rows_.Text("Data"));
        row->GetCell(rcValidTo)->SetText(DateToDisplayString(false, rows_.Date("ValidTo")));
        row->SetTicked(rcNew, rows_.Bool("New"));
        row->GetCell(rcCreatedBy)->SetText(rows_.Text("CreatedByName"));
        row->GetCell(rcCreated)->SetText(ShownText(rows_.Value("Created")));
    }
    list_->SelectFirstRow();
    setLayout(column(above(tr("Fee categories:"), list_), ButtonRow({.onOK = [this] { return Store(); }})));
    resize(860, 280);
}

bool TFormEditPatientRebate::Store()
{
    for (int i = 0; i < list_->GetRowCount(); ++i)
        if (!CheckDateCell(*list_, list_->GetRow(i), rcValidTo))
            return false;
    for (int i = 0; i < list_->GetRowCount(); ++i) {
        const TZVTreeListRow *const row = list_->GetRow(i);
        DateTime end;
        TryParseDate(row->GetText(rcValidTo), end);
        rows_.MoveTo(row->GetTag());
        if (row->GetText(rcData) != rows_.Text("Data"))
            rows_.Set("Data", row->GetText(rcData));
        if (end != rows_.Date("ValidTo"))
            rows_.Set("ValidTo", end);
        if (row->GetTicked(rcNew) != rows_.Bool("New"))
            rows_.Set("New", row->GetTicked(rcNew));
        if (rows_.IsEditing())
            rows_.Post();
    }
    return true;
}

TFormEcPrintPayments::TFormEcPrintPayments(Recordset payments)
    : TZVStoredPosForm(nullptr, "FormEcPrintPayments"),
      grid_(new DataGrid("cxGrid1", {{"VisitDate", tr("Visit date"), 120}, {"ArticleName", tr("Article"), 0}, {"Fee", tr("Fee"), 100},
                                     {"PaymentType", tr("Type"), 100}, {"Status", tr("Status"), 90}}))
{
    setWindowTitle(tr("Print previous payments"));
    helpContext = HelpContext(113054);
    Recordset list({{"VisitDate", FieldType::DateTime}, {"PaymentType", FieldType::String, 50}, {"ArticleName", FieldType::String, 50},
                    {"Fee", FieldType::Currency}, {"Status", FieldType::String, 50}});
    for (payments.First(); !payments.Eof(); payments.Next())
        if (!payments.Int("CancellationTypeID_Canceled") && !payments.Int("RefundTypeID_Refunded"))
            list.AddRow({payments.Value("VisitDate"), payments.Int("AddressID") ? tr("Company") : PaymentKindName(payments.Int("EcPaymentType")),
                         payments.Text("ArticleName"), payments.Value("SubFee"),
                         payments.Int("CancellationTypeID_CanceledBy") > 0 ? tr("Cancelled") : payments.Int("RefundTypeID_RefundedBy") > 0 ? tr("Refunded") : QString()});
    grid_->SetOptions(tgoChecked);
    grid_->SubTreeList->setProperty("blankTicks", true);
    grid_->SubTreeList->SetSortByHeader(false);
    grid_->Show(list);
    QPushButton *const all = button("ButtonSelectAll", tr("&Select all"));
    all->setProperty("selects", true);
    const auto toggle = [this, all] {
        const bool on = all->property("selects").toBool();
        for (int i = 0; i < grid_->GetRowCount(); ++i)
            grid_->GetRow(i)->SetChecked(on);
        all->setProperty("selects", !on);
        all->setText(on ? tr("Deselect all") : tr("Select all"));
    };
    toggle();
    on(all, &QPushButton::clicked, this, toggle);
    setLayout(column(above(tr("Select payments to print"), grid_), ButtonRow({.first = {all}})));
    resize(660, 380);
}

Recordset TFormEcPrintPayments::Checked() const
{
    Recordset checked(grid_->Current().Fields());
    for (const TZVTreeListRow *const row : grid_->GetCheckedRows())
        checked.AddRow(ValuesOfRow(grid_->At(row)));
    return checked;
}

#include "moc_feedialogs.cpp"
