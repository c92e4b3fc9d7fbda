#include "modules/measurements/statuscheck/status_overview.h"
#include "controls/recordheader.h"
#include "core/facade/statuscheck.h"

namespace {
void Offer(QComboBox *box, Recordset rows, const char *name, const char *id)
{
    box->clear();
    for (; !rows.Eof(); rows.Next())
        box->addItem(rows.Text(name), rows.Int(id));
    box->setCurrentIndex(-1);
}

// A template that has been renamed is still the same, and one from another clinic has only its name.
bool IsOf(const StatusCheck &check, TermID form, const QString &name)
{
    return check.form == form || check.formName == name;
}
}

TfrmStatusOverView::TfrmStatusOverView(QWidget *parent)
    : RecordOverview(parent, tr("Status check")), chkItemFilter(ui::MakeField<QCheckBox>("chkItemFilter", tr("Group by item"))),
      chkShowNoValue(ui::MakeField<QCheckBox>("chkShowNoValue", tr("Show items with no value"))), cmbTemplates(ui::MakeField<QComboBox>("cmbTemplates")),
      tlItemFilter(new TZVTreeList)
{
    using namespace ui;
    helpContext = 20001;
    SetColumns({DateColumn(tr("Date"), 120), {"SectionName", tr("Template"), 140, &StatusCheck::formName}, InitColumn(), SignColumn(),
                Column<StatusCheck>("Comment", tr("Comment"), 160, &StatusCheck::comment,
                                    [](const StatusCheck &check) { return check.comment.simplified(); }).AutoWidth()});
    Rows->group = &StatusCheck::heading;
    AddTool("btnTable", tr("&Table"), "timeseries", [this] { OpenFrame(mcCustom1, vsCustom1); }, ttNone, "btnDelete");
    Tool("btnSettings")->setText(tr("Settings..."));            // Alt+T opens the table
    Tool("btnSettings")->disconnect(this);
    on(Tool("btnSettings"), &QAction::triggered, this, [this] { ShowSettings(QString::number(GetParty()->GetCaseBookID().value)); });

    tlItemFilter->setObjectName("tlItemFilter");
    tlItemFilter->AddColumn({}, 100).SetAutoWidth(true);
    tlItemFilter->SubTreeList->setHeaderHidden(true);
    tlItemFilter->SubTreeList->SetIncSearch(0);
    tlItemFilter->setSizePolicy(QSizePolicy::Ignored, QSizePolicy::Expanding);
    SetHidesRows(chkShowNoValue, false);
    order = oldestFirst;
    const Item orders = DateOrder("rdoDescending", "rdoAscending");
    QPushButton *const btnUpdate = button("btnUpdate", tr("Update"));
    ShowSlidePanel(column(title(tr("Selection")), chkItemFilter, chkShowNoValue, above(tr("Template:"), cmbTemplates), above(tr("Item:"), tlItemFilter), orders,
                          row(btnUpdate)));
    const auto offerGrouping = [this, orders](bool isOn) {
        for (QWidget *const field : QList<QWidget *>{chkShowNoValue, cmbTemplates, tlItemFilter})
            field->setEnabled(isOn);
        orders.widget->setEnabled(!isOn);
        if (!isOn)
            cmbTemplates->setCurrentIndex(-1);
    };
    offerGrouping(false);
    on(chkItemFilter, &QCheckBox::toggled, this, offerGrouping);
    on(cmbTemplates, &QComboBox::currentIndexChanged, this, &TfrmStatusOverView::FillItemFilter);
    on(btnUpdate, &QPushButton::clicked, this, [this] {
        isGrouped_ = true;
        Refresh();
        TreeList->setFocus();
    });
}

void TfrmStatusOverView::InitFrame()
{
    Offer(cmbTemplates, Ask(&IStatusCheck::GetTemplates, GetParty()->GetCaseBookID()), "TermName", "TermID");
    RecordOverview::InitFrame();
}

void TfrmStatusOverView::FillItemFilter()
{
    tlItemFilter->Clear();
    if (cmbTemplates->currentIndex() < 0)
        return;
    Recordset items = Ask(&IStatusCheck::GetTemplateItems, TermID(cmbTemplates->currentData().toInt()));
    items.SetSort("TermName ASC");
    for (QSet<int> listed; !items.Eof(); listed << items.Int("TermID"), items.Next())
        if (!listed.contains(items.Int("TermID")))
            tlItemFilter->AddRow(0, false, items.Text("TermName"))->SetTag(items.Int("TermID"));
}

void TfrmStatusOverView::Fill()
{
    Rows->headings.clear();
    TreeList->SubTreeList->WhyEmpty = {};
    if (isGrouped_ && chkItemFilter->isChecked() && tlItemFilter->GetFocusedRow())
        Rows->Load(Grouped());
    else
        RecordOverview::Fill();
}

std::vector<StatusCheck> TfrmStatusOverView::Grouped()
{
    const QString name = tlItemFilter->GetFocusedRow()->GetText(0);
    const TzvTerm &item = FrameData()->GetTerm(TermID(tlItemFilter->GetFocusedRow()->GetTag()));
    const bool isChoice = item.inputType == TermInput::SingleValue;
    if (item.inputType == TermInput::MultipleValues) {
        TreeList->SubTreeList->WhyEmpty = [] { return tr("The values of this item cannot be grouped."); };
        return {};
    }
    if (isChoice)
        for (const QString &value : item.GetValueStrings())
            Rows->headings.push_back({name + "   " + value, true, chkShowNoValue->isChecked()});
    std::vector<StatusCheck> checks;
    QHash<QString, int> repeats;
    for (const StatusValue &value : Module().GetValues()) {
        if (value.term != item.termID || !IsOf(value, TermID(cmbTemplates->currentData().toInt()), cmbTemplates->currentText())
            || (isChoice && !item.HasValue(value.value)))
            continue;
        // Each typed value has a heading of its own; the list tells headings apart by their texts, also by signs without width.
        const QString typed = value.value.simplified();
        checks.emplace_back(value).heading = isChoice ? name + "   " + value.value : name + " - " + typed + QString(repeats[typed]++, QChar(0x200B));
    }
    return checks;
}

void TfrmStatusOverView::UpdateButtons()
{
    RecordOverview::UpdateButtons();
    Tool("btnTable")->setEnabled(TreeList->GetRowCount());
}

void TfrmStatusOverView::Print()
{
    const QList<DataRow> ticked = CheckedRows();
    PrintCards(int(ticked.size()),
               [&](int i, bool direct) { return Module().PrintStatusChecks("Status_Card1", {Module().GetRow(ticked[i].id)}, direct); },
               [this] {
        QList<RecordRows> checks;
        for (const StatusCheck &check : Module().Read(Module().GetRows()))
            checks << Module().GetRow(check.id);
        Module().PrintStatusChecks("Status_List1", checks, false);
    });
}

void TfrmStatusView::Print()
{
    static_cast<TZVStatusData &>(Module()).PrintStatusChecks("Status_Card1", {Module().GetRow(dataRowID, frmNotatInfo1->GetVersion())}, false);
}

QList<MiniGroup> TfrmStatusMini1::Load(int)
{
    const auto mini = StatusMiniParams::Split(MiniOption());
    if (mini.option != "1" && mini.option != "2")
        return {};
    setWindowTitle(mini.formName + (mini.option == "2" ? ' ' + tr("Remarks only") : QString()));
    std::vector<StatusCheck> checks = Module().Read(Module().GetRows());
    std::erase_if(checks, [&](const StatusCheck &check) { return !IsOf(check, mini.form, mini.formName); });
    if (checks.empty())
        return {};
    const StatusCheck newest = Module().Read(Module().GetRow(checks[0].id)).at(0);
    MiniGroup group{.widths = {70, 100, 120}};
    for (const StatusItem &item : newest.items) {
        if (mini.option == "2" && !item.isRemark)
            continue;
        group.rows << QStringList{group.rows.isEmpty() ? ShownText(newest.dataDate.ToQDate()) : QString(), (item.isRemark ? "*" : "") + item.name, item.value};
        if (item.isRemark)
            group.Cell(1).font.color = group.Cell(2).font.color = Look().warning;
    }
    return {group};
}

TfrmStatusCheck_MiniDia::TfrmStatusCheck_MiniDia(QWidget *owner)
    : TZVStoredPosForm(owner, "frmStatusCheck_MiniDia"), cmbCaseBook(ui::MakeField<QComboBox>("cmbCaseBook", {}, ui::Wide::LongChoice)),
      cmbTemplate(ui::MakeField<QComboBox>("cmbTemplate", {}, ui::Wide::LongChoice))
{
    using namespace ui;
    setWindowTitle(tr("Status check"));
    setLayout(column(tr("Choose casebook and status check template that you want to create a minimodule for."), line(tr("Casebook:"), cmbCaseBook),
                     line(tr("Template:"), cmbTemplate),
                     ButtonRow({.okCaption = tr("&OK"), .cancelCaption = tr("&Cancel"), .okName = "btnOk", .helpName = nullptr})));
    Offer(cmbCaseBook, Ask(&IStatusCheck::GetCaseBookTypes, FrameData()->unitID), "Name", "JournalTypeID");
    OKButton()->setEnabled(false);
    on(cmbCaseBook, &QComboBox::currentIndexChanged, this, [this] {
        const StatusMiniParams before = Chosen();
        Offer(cmbTemplate, Ask(&IStatusCheck::GetTemplates, before.caseBook), "TermName", "TermID");
        cmbTemplate->setCurrentIndex(cmbTemplate->findData(before.form.value));
    });
    on(cmbTemplate, &QComboBox::currentIndexChanged, this, [this](int index) { OKButton()->setEnabled(index >= 0); });
}

StatusMiniParams TfrmStatusCheck_MiniDia::Chosen() const
{
    return {TermID(cmbTemplate->currentData().toInt()), {}, cmbTemplate->currentText(), CaseBookID(cmbCaseBook->currentData().toInt())};
}

#include "moc_status_overview.cpp"
