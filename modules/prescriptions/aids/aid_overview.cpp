#include "modules/prescriptions/aids/aid_overview.h"
#include "modules/prescriptions/swedish/prescription_common.h"

TfrmAidOverView::TfrmAidOverView(QWidget *parent) : LinesOverview(parent, tr("Aid/provisions (SV)"))
{
    using namespace ui;
    using R = AidListRow;
    helpContext = 28000;
    delete Tool("btnNew");
    AddTool("btnNewAid", tr("&New aid"), "aid", [this] { OpenFrame(mcNew, vsNew, DataRowID(-1), "A"); }, ttNew, "btnEdit")->setIcon(Icon("aid", "newoverlay"));
    AddTool("btnNewProv", tr("New provisions"), "provision", [this] { OpenFrame(mcNew, vsNew, DataRowID(-1), "P"); }, ttNew, "btnEdit")
        ->setIcon(Icon("provision", "newoverlay"));
    AddTool("btnCopy", tr("Copy"), "copy", [this] { Copy(); }, ttNewFromSelected, "btnSign");
    AddTool("btnPatInfo", tr("Patient info..."), "patientdata", [this] { Module().OpenPatientInfo(); });

    SetColumns({DateColumn(110),
                {"Name", tr("Article name"), 170, &R::name},
                {"Characteristic", tr("Characteristic"), 100, &R::characteristic},
                {"Size", tr("Size/Amount"), 80, &R::size},
                Column<R>("Register", tr("Register"), 95, &R::registerID,
                          [this](const R &row) { return row.sil ? "SIL" : registers_.value(row.registerID); }).ByText(),
                InitColumn(),
                SignColumn(),
                Column<R>("Comment", tr("Comment"), 130, &R::comment).AutoWidth()});
    TreeList->SubTreeList->setUniformRowHeights(false);         // "right" and "left" stand at the end of a long name
    TreeList->GetColumn(TreeList->GetColCount() - 1)->SetSingleLine(true);
    const QStringList groups{tr("Current aid"), tr("Previous aid (Older than 1 year)"), tr("Current provisions"),
                             tr("Previous provisions (Older than 1 year)")};
    for (int i = 0; i < groups.size(); ++i)
        Rows->headings.push_back({groups[i], i % 2 == 0, true});
    Rows->group = [groups](const R &row) { return groups[(row.regType == "A" ? 0 : 2) + TZVAidData::IsPrevious(row.dataDate)]; };
    OfferPrintouts("AidProv_List1", "AidProv_List2");
}

void TfrmAidOverView::InitFrame()
{
    for (Recordset registers = Ask(&IAidProv::GetRegisters); !registers.Eof(); registers.Next())
        registers_[registers.Int("AidProvRegID")] = registers.Text("Name");
    LinesOverview::InitFrame();
}

void TfrmAidOverView::ShowRows(const RecordRows &articles)
{
    Recordset sorted = articles;
    sorted.SetSort(order + ", DataRowID, SortOrder");
    std::vector<AidListRow> rows = FromRows<AidListRow>(sorted);
    for (size_t i = 1; i < rows.size(); ++i)
        rows[i].isFirst = rows[i].id != rows[i - 1].id;
    Rows->Load(std::move(rows));
}

void TfrmAidOverView::UpdateButtons()
{
    LinesOverview::UpdateButtons();
    if (!CurrentRow() && !TreeList->GetCheckedCount())
        Tool("btnCopy")->setEnabled(false);
}

void TfrmAidOverView::Edit()
{
    const AidListRow *const row = Rows->Current();
    if (!row)
        return;
    Module().ChosenLine = row->sortOrder;
    OpenFrame(mcEdit, vsEdit, row->id, row->regType);
}

// Aids and provisions go into a form each.
void TfrmAidOverView::Copy()
{
    TZVAidData &module = Module();
    module.CopyList.clear();
    std::map<QString, QString> commands;
    for (const auto &[kind, command] : {std::pair("A", "NewCopyAid"), {"P", "NewCopyProv"}}) {
        std::vector<const AidListRow *> rows = Rows->Chosen();
        std::erase_if(rows, [&](const AidListRow *row) { return row->regType != kind; });
        if (rows.empty())
            continue;
        if (std::ranges::any_of(rows, [&](const AidListRow *row) { return row->sil != rows[0]->sil || row->registerID != rows[0]->registerID; })) {
            MessageDlgDefault(tr("You can not copy prescriptions from different registers."), mtError, mbOK);
            continue;
        }
        for (const AidListRow *const row : rows)
            module.CopyList << TPrescCopyRec{row->id, row->sortOrder, kind};
        commands[kind] = command;
    }
    for (const auto &[kind, command] : commands) {
        module.OpenFrame(mcNew, vsNew, DataRowID(-1), command);
        for (TZVTreeListRow *const row : TreeList->GetCheckedRows())
            if (Rows->Get(row)->regType == kind)
                row->SetChecked(false);
    }
}

void TfrmAidOverView::Print()
{
    Module().PrintArticles(cbxPrints->currentData().toString());
}

TfrmAidView::TfrmAidView(QWidget *parent) : RecordView(parent, tr("View Aid/Provisions (SV)"))
{
    helpContext = 28002;
}

void TfrmAidView::InitFrame()
{
    RecordView::InitFrame();
    SetCanPrint(false);
}

QList<MiniGroup> TfrmAidMini::Load(int limit)
{
    if (RegType().isEmpty())
        return {};
    setWindowTitle(RegType() == "A" ? tr("Aid") : tr("Provisions"));
    MiniGroup group{.widths = {70, 350}};
    int last = 0;
    for (Recordset rows = Module().OfPatient(&IAidProv::GetAidMiniList, limit); !rows.Eof(); rows.Next()) {
        if (rows.Text("RegType") != RegType())
            continue;
        const bool isFirst = std::exchange(last, rows.Int("DataRowID")) != rows.Int("DataRowID");
        group.rows << QStringList{isFirst ? ShownText(rows.Date("DataDate").ToQDate()) : QString(),
                                  KnownOfRow<TZVArticle>(rows).FullName() + ' ' + rows.Text("Size")};
    }
    return {group};
}

TZVAidSettingsFrame::TZVAidSettingsFrame(QWidget *parent) : RecordSettings(parent, tr("Aid/Provisions (SV)"))
{
    using namespace ui;
    helpContext = 28003;
    auto *const cmbOutPut = MakeField<QComboBox>("cmbOutPut", {}, Wide::LongChoice);
    FillOutputTypeCombo(cmbOutPut, 1);
    bind(cmbOutPut, {}, &TZVAidSettings::outputType);
    setLayout(column(tr("To edit settings for e-prescription, please select Prescription (SV) settings."),
                     group(tr("Default output"), row(cmbOutPut, stretch()),
                           bind("cbShowPSettings", tr("Show printer settings"), &TZVAidSettings::showPrinterSettings)),
                     stretch()));
}

#include "moc_aid_overview.cpp"
