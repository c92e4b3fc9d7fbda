#include "modules/economy/dialogs/selectdialogs.h"
#include "controls/layout.h"

EcSelectForm::EcSelectForm(const char *name, const QString &caption, int help, const QString &prompt, const QList<DataGrid::GridColumn> &columns,
                           const Recordset &rows)
    : TZVStoredPosForm(nullptr, name), grid_(new DataGrid("cxGrid1", columns))
{
    setWindowTitle(caption);
    helpContext = HelpContext(help);
    setLayout(ui::column(ui::above(prompt, grid_), ButtonRow({.onOK = [this] { return grid_->GetFocusedRow() != nullptr; }})));
    grid_->Offer(rows);
    grid_->OnChoose(this, [this] { accept(); });
    resize(460, 320);
}

TFormOpenCashRegister::TFormOpenCashRegister(const Recordset &rows)
    : EcSelectForm("FormOpenCashRegister", tr("Open cash register"), 113024, tr("Select cash register:"),
                   {{"EcCashRegID", {}, 40}, {"EcCashRegName", tr("Cash register"), 0}, {"EcModuleName", tr("Module"), 0}}, rows)
{
}

TFormSelectEcModule::TFormSelectEcModule(const Recordset &rows)
    : EcSelectForm("FormSelectEcModule", tr("Select module"), 113029, tr("Select module:"), {{"EcModuleID", "#", 40}, {"EcModuleName", tr("Module"), 0}}, rows)
{
}

TFormSelectEcSummationType::TFormSelectEcSummationType(const Recordset &rows)
    : EcSelectForm("FormSelectEcSummationType", tr("Select summationtype"), 113048, tr("Select type:"),
                   {{"Name", tr("Summation type"), 160}, {"Description", {}, 0}}, rows)
{
}

static QString AgreementName(const Recordset &agreement)
{
    return agreement.Text("Name") + (agreement.Bool("Active") ? QString() : " (" + TFormSelectEcContract::tr("not active") + ')');
}

TFormSelectEcContract::TFormSelectEcContract(const Recordset &rows)
    : EcSelectForm("FormSelectEcContract", tr("Select agreement"), 113028, tr("Select agreement:"),
                   {{"EcModuleID", tr("ID"), 40}, {"AgreementCode", tr("Code"), 70}, {"Name", {}, 0, AgreementName}}, rows)
{
}

TFormSelectRelative::TFormSelectRelative(const Recordset &rows)
    : EcSelectForm("FormSelectRelative", tr("Relative"), 113058, tr("Select relative:"), {{"Name", {}, 0}}, rows)
{
}

bool SelectEcContract(const Recordset &agreements, int &ecContractID)
{
    if (agreements.IsEmpty()) {
        MessageDlgCaption(TFormSelectEcContract::tr("Select agreement"), TFormSelectEcContract::tr("No active agreements found."), mtError, mbOK, {}, mbOK);
        return false;
    }
    TFormSelectEcContract dialog(agreements);
    if (dialog.ShowModal() != mrOk)
        return false;
    ecContractID = dialog.Current().Int("EcContractID");
    return true;
}

TFormCancelAndRefundType::TFormCancelAndRefundType(const QString &caption, const Recordset &types)
    : TZVStoredPosForm(nullptr, "FormCancelAndRefundType"), grid_(new DataGrid("cxGrid1", {{"TermName", {}, 0}})),
      cxMemoComment(ui::MakeField<QPlainTextEdit>("cxMemoComment"))
{
    setWindowTitle(caption);
    helpContext = HelpContext(113027);
    QPushButton *const noPrint = ui::button("ButtonNoPrintOut", tr("&No print out"));
    setLayout(ui::column(ui::above(caption, grid_), ui::above(tr("Comment:"), cxMemoComment), ButtonRow({.onOK = [this] { return HasChosen(); }, .first = {noPrint}})));
    on(noPrint, &QPushButton::clicked, this, [this] {
        NoPrintOut = HasChosen();
        if (NoPrintOut)
            accept();
    });
    grid_->SortBy(0, Qt::DescendingOrder);
    grid_->Offer(types);
    if (types.RecordCount() == 1)
        cxMemoComment->setFocus();
    resize(440, 380);
}

bool TFormCancelAndRefundType::HasChosen() const
{
    return grid_->GetFocusedRow() || ui::Refuse(grid_, windowTitle(), mtInformation);
}

#include "moc_selectdialogs.cpp"
