#include "modules/economy/reports/reportrun.h"
#include "controls/fields/monthcalendar.h"
#include "controls/layout.h"
#include "controls/pane.h"
#include "core/session/ask.h"
#include "modules/economy/dialogs/datagrid.h"
#include "modules/economy/reports/definitiondialog.h"
#include "modules/economy/session/ecsession.h"

using namespace ui;

namespace {
constexpr int leastPrintColumns = 9, criterionWidth = 190;

QPushButton *Command(QObject *owner, const char *name, const QString &caption, const std::function<void()> &handler)
{
    QPushButton *const made = button(name, caption);
    on(made, &QPushButton::clicked, owner, [handler] { handler(); });
    return made;
}

void TellResult(const QString &text)
{
    MessageDlgCaption(TFrameReport::tr("Report result"), text, mtError, mbOK, {}, mbOK);
}
}

EcReportPrintData::EcReportPrintData(const TEcReport &report)
{
    using enum FieldType;
    const int columns = int(report.ColumnNames().size());
    QList<FieldDef> itemFields{{"Row_Description", String, 50}}, nameFields;
    QVariantList names;
    for (int column = 0; column < std::max(columns, leastPrintColumns); ++column) {
        const QString field = "Result_Column" + QString::number(column);
        itemFields.append({field, Double});
        nameFields.append({field, String, 50});
        names << report.ColumnNames().value(column);
    }
    items = Recordset(itemFields);
    columnNames = Recordset(nameFields);
    columnNames.AddRow(names);
    cells = Recordset({{"Row_Description", String, 50}, {"Column_Name", String, 50}, {"Column_Index", Integer}, {"Result", Double}});
    for (int row = 0; const QString &name : report.RowNames()) {
        QVariantList values(itemFields.size());
        values[0] = name;
        for (int column = 0; column < columns; ++column)
            if (const TOutPutCell &cell = report.Output(row, column); cell.HasOutput()) {
                values[column + 1] = cell.GetValue();
                cells.AddRow({name, names[column], column, cell.GetValue()});
            }
        items.AddRow(values);
        ++row;
    }
    head = Recordset({{"ReportName", String, 50}, {"SessionID", Integer}, {"DateFrom", DateTime}, {"DateTo", DateTime}, {"CashRegisters", String, 500},
                      {"CashRegUnits", String, 500}, {"ResponsibleCareProviders", String, 500}, {"Cashiers", String, 500}, {"States", String, 500},
                      {"Cities", String, 500}, {"Companies", String, 500}, {"ZRKUnits", String, 500}, {"Refunded", Boolean}});
    const auto day = [](::DateTime date) { return date.IsEmpty() ? QVariant() : QVariant::fromValue(date); };
    const EcReportHeader &texts = report.header;
    head.AddRow({texts.reportName, report.SessionID(), day(report.From()), day(report.To()), texts.cashRegisters, texts.cashRegUnits,
                 texts.responsibleCareProviders, texts.cashiers, texts.states, QString(), texts.companies, texts.units, false});
    for (Recordset *const rows : {&items, &head, &columnNames, &cells})
        rows->First();
}

TFrameReport::TFrameReport(const TThisEcSession &session, const QString &ecUnitCaption, bool instant)
    : ecModuleID_(session.ecModuleID), ecModuleName_(session.ecModuleName), ecUnitCaption_(ecUnitCaption), instant_(instant),
      trSessionID_(instant ? 0 : session.trSessionID), ListBoxCashReg(new EcIdList("ListBoxCashReg", 3)), ListBoxEcUnit(new EcIdList("ListBoxEcUnit", 3)),
      ListBoxCashier(new EcIdList("ListBoxCashier", 3)), ListBoxCareProvider(new EcIdList("ListBoxCareProvider", 3)),
      ListBoxCompany(new EcIdList("ListBoxCompany", 3)), ListBoxZRKUnit(new EcIdList("ListBoxZRKUnit", 3)),
      DateFrom(MakeField<TZVDropDownMonthCalendar>("DateFrom")), DateTo(MakeField<TZVDropDownMonthCalendar>("DateTo")),
      LabelSessionID(MakeField<QLabel>("LabelSessionID")), CheckBoxPerEcUnit(MakeField<QCheckBox>("CheckBoxPerEcUnit", tr("Per cash register unit"))),
      ComboBoxPrintDef(MakeField<QComboBox>("ComboBoxPrintDef", {}, Wide::LongChoice))
{
    setObjectName("FrameReport");
    QWidget *const left = instant ? InstantPanel() : StoredReports();
    auto *const sides = new QHBoxLayout(this);
    sides->setContentsMargins(0, 0, 0, 0);
    sides->addWidget(left, 2);
    sides->addWidget(page(Conditions(), stretch()), 3);
    setBackgroundRole(QPalette::Base);
    setAutoFillBackground(true);

    EcIdList::Entries registers = CashRegisters();
    if (!instant && session.ecCashRegID > 0)
        registers.removeIf([&](const auto &entry) { return entry.second != session.ecCashRegID; });
    ListBoxCashReg->Set(registers);
    LabelSessionID->setText(tr("Reports Session ID:") + ' ' + QString::number(trSessionID_));
    LabelSessionID->setVisible(trSessionID_ > 0);
    for (TZVDropDownMonthCalendar *const date : {DateFrom, DateTo})
        date->SetDate(trSessionID_ > 0 ? EmptyDate : Today());
    DateFrom->installEventFilter(this);
    CheckBoxPerEcUnit->setVisible(!instant);
    ComboBoxPrintDef->setEnabled(!instant);
    if (instant) {
        OutputChanged();
        setFocusProxy(outputs_[ListAll]);
    } else {
        FillPrintDefinitions(ComboBoxPrintDef, Type());
        LoadReportList();
        setFocusProxy(grids_[0]);
    }
}

QWidget *TFrameReport::StoredReports()
{
    PageControl1 = new QTabWidget;
    PageControl1->setObjectName("PageControl1");
    for (const bool list : {false, true}) {
        DataGrid *const grid = grids_[list] = new DataGrid(list ? "cxGridLists" : "cxGridReports", {{"Name", tr("Name"), 0}});
        const auto edit = [this, grid] {
            if (const int id = grid->Current().Int("EcReportID"); id > 0)
                Edit(id);
        };
        const Item commands = row(Command(this, list ? "ButtonRunList" : "ButtonRunReport", tr("Run"), [this] { Run(); }),
                                  Command(this, list ? "ButtonNewList" : "ButtonNewReport", list ? tr("New list") : tr("New report"), [this] { Edit(0); }),
                                  Command(this, list ? "ButtonEditList" : "ButtonEditReport", tr("Edit"), edit),
                                  Command(this, list ? "ButtonDeleteList" : "ButtonDeleteReport", list ? tr("Delete list") : tr("Delete report"), [this] { Delete(); }));
        QVBoxLayout *const sheet = column(grid, commands);
        sheet->setStretch(0, 1);
        PageControl1->addTab(pane(sheet, 8), list ? tr("Lists") : tr("Reports"));
        on(grid->SubTreeList, &TZVCustomcxTreeList::FocusedNodeChanged, this, &TFrameReport::ShowPrintDefinition);
    }
    on(PageControl1, &QTabWidget::currentChanged, this, [this] {
        FillPrintDefinitions(ComboBoxPrintDef, Type());
        ShowPrintDefinition();
    });
    return pane(areas(PageControl1), 16);
}

QWidget *TFrameReport::InstantPanel()
{
    outputs_ = {MakeField<QRadioButton>("RadioButtonListResult", tr("List condition result")), MakeField<QRadioButton>("RadioButtonSum", tr("Calculated sum")),
                MakeField<QRadioButton>("RadioButtonListAll", tr("List all within period")),
                MakeField<QRadioButton>("RadioButtonAutoReport", tr("Auto report"))};
    sums_ = {MakeField<QLabel>("LabelCount"), MakeField<QLabel>("LabelFee"), MakeField<QLabel>("LabelComp"), MakeField<QLabel>("LabelTax")};
    outputs_[ListAll]->setChecked(true);
    for (QRadioButton *const output : outputs_)
        on(output, &QRadioButton::clicked, this, &TFrameReport::OutputChanged);
    QPushButton *const edit = criteria_.emplace_back(Command(this, "ButtonEditCondition", tr("Edit condition"), [this] {
        TFormEconomyReportDef dialog;
        dialog.Setup(ecModuleID_, ertList, 0, &instantDefinition_);
        if (dialog.ShowModal() == mrOk)
            OutputChanged();
    }));
    return page(group(tr("Output option"), outputs_[0], outputs_[1], outputs_[2], outputs_[3],
                      row(Command(this, "ButtonRunInstant", tr("Run"), [this] { RunInstant(); }), edit), line(tr("Count:"), sums_[0]),
                      line(tr("Fee:"), sums_[1]),
                      line(tr("Reimbursement:"), sums_[2]), line(tr("VAT:"), sums_[3])), stretch());
}

QWidget *TFrameReport::Conditions()
{
    const QString unit = ecUnitCaption_.toLower();
    auto *const upper = new QVBoxLayout, *const lower = new QVBoxLayout;
    upper->addLayout(Criterion("ButtonSelectCashReg", tr("Select cash register"), ListBoxCashReg, [this] {
        SelectItems(ListBoxCashReg, tr("Select cash registers"), tr("Cash registers"), tr("Selected cash registers"), CashRegisters());
    }));
    upper->addLayout(Criterion("ButtonSelectEcUnits", tr("Select %1").arg(unit), ListBoxEcUnit, [this, unit] {
        SelectItems(ListBoxEcUnit, tr("Select %1").arg(unit), tr("%1 list").arg(ecUnitCaption_), tr("Selected %1(s)").arg(unit),
                    EcIdList::Read(Ask(&IEcReport::GetCashRegisterUnits, ecModuleID_), "EcUnitName", "EcUnitID"));
    }));
    upper->addWidget(CheckBoxPerEcUnit);
    lower->addLayout(form(line(tr("Print definition:"), ComboBoxPrintDef)));
    lower->addLayout(Criterion("ButtonSelectCashier", tr("Select cashier"), ListBoxCashier, [this] { SelectUsers(ListBoxCashier, tr("Select cashier")); }));
    lower->addLayout(Criterion("ButtonSelectCareProvider", tr("Select resp care provider"), ListBoxCareProvider,
                               [this] { SelectUsers(ListBoxCareProvider, tr("Select care provider")); }));
    lower->addLayout(Criterion("ButtonAddCompany", tr("Add company"), ListBoxCompany, [this] { AddCompany(); },
                               Command(this, "ButtonDeleteCompany", tr("Delete"), [this] { ListBoxCompany->RemoveCurrent(); })));
    lower->addLayout(Criterion("ButtonSelectZRKUnit", tr("Select ZRK unit"), ListBoxZRKUnit, [this] {
        SelectItems(ListBoxZRKUnit, tr("Selected ZRK units"), tr("ZRK units"), tr("Selected ZRK units"),
                    EcIdList::Read(Ask(&IEcReport::GetUnits), "Name", "UnitID"));
    }));
    QWidget *const further = pane(lower, 0);
    QPushButton *const more = button("ButtonMore", tr("More >>"));
    on(more, &QPushButton::clicked, this, [further, more] {
        further->setVisible(further->isHidden());
        more->setText(further->isHidden() ? tr("More >>") : tr("<< Less"));
    });
    upper->addLayout(row(more));
    upper->addWidget(further);
    upper->insertWidget(0, LabelSessionID);
    upper->insertLayout(0, form(line(tr("From:"), DateFrom), line(tr("To:"), DateTo)));
    QGroupBox *const conditions = group(tr("Conditions"), upper);
    further->hide();
    return conditions;
}

QLayout *TFrameReport::Criterion(const char *name, const QString &caption, EcIdList *list, const std::function<void()> &choose, QPushButton *second)
{
    auto *const commands = new QVBoxLayout;
    for (QPushButton *const one : {Command(this, name, caption, choose), second})
        if (one) {
            one->setMinimumWidth(criterionWidth);
            commands->addWidget(criteria_.emplace_back(one), 0, Qt::AlignTop);
        }
    auto *const beside = new QHBoxLayout;
    beside->addLayout(commands);
    beside->addWidget(list, 1);
    return beside;
}

void TFrameReport::SelectItems(EcIdList *list, const QString &caption, const QString &allLabel, const QString &selectedLabel, const EcIdList::Entries &all)
{
    if (TFormSelectItems picker(caption, allLabel, selectedLabel, all, list->All()); picker.ShowModal() == mrOk)
        list->Set(picker.ListBoxSelected->All());
}

void TFrameReport::SelectUsers(EcIdList *list, const QString &caption)
{
    if (TFormSelectUsers picker(caption, tr("Selected persons"), Ask(&IEcReport::GetUnits), list->All()); picker.ShowModal() == mrOk)
        list->Set(picker.ListBoxSelected->All());
}

void TFrameReport::AddCompany()
{
    if (const auto [company, name] = OnSelectCompany(); company.value > 0 && !ListBoxCompany->Ids().contains(company.value))
        ListBoxCompany->Add(name, company.value);
}

EcIdList::Entries TFrameReport::CashRegisters() const
{
    Recordset rows = Ask(&IEcReport::GetCashRegisters, FrameData()->user.userID);
    rows.SetFilter(QString("EcModuleID = %1").arg(ecModuleID_));
    rows.SetFiltered(true);
    return EcIdList::Read(rows, "EcCashRegName", "EcCashRegID");
}

bool TFrameReport::eventFilter(QObject *object, QEvent *event)
{
    if (event->type() == QEvent::FocusOut)
        TakeFromDate();
    return QWidget::eventFilter(object, event);
}

void TFrameReport::TakeFromDate()
{
    if (DateFrom->IsDateEmpty())
        return;
    trSessionID_ = 0;
    LabelSessionID->hide();
    if (DateTo->IsDateEmpty() || DateFrom->GetDate() > DateTo->GetDate())
        DateTo->SetDate(DateFrom->GetDate());
}

// A mistyped day must not give the figures of another period.
bool TFrameReport::CheckPeriod()
{
    if (trSessionID_ > 0)
        TakeFromDate();
    for (TZVDropDownMonthCalendar *const date : {DateFrom, DateTo})
        if (trSessionID_ < 1 && date->IsDateEmpty())
            return Refuse(date, tr("Enter a valid date."));
    return true;
}

int TFrameReport::Type() const
{
    return !instant_ && PageControl1->currentIndex() == 0 ? ertReport : ertList;
}

void TFrameReport::LoadReportList()
{
    Recordset rows = Ask(&IEcReport::GetReportList, ecModuleID_);
    for (const int type : {ertReport, ertList}) {
        rows.SetFilter(QString("Type = %1").arg(type));
        rows.SetFiltered(true);
        grids_[type - ertReport]->Show(rows);
    }
    ShowPrintDefinition();
}

void TFrameReport::ShowPrintDefinition()
{
    SelectPrintDefinition(ComboBoxPrintDef, Grid()->GetFocusedRow() ? Grid()->Current().Int("ReportDefID") : 0);
}

void TFrameReport::Edit(int ecReportID)
{
    TFormEconomyReportDef dialog;
    dialog.Setup(ecModuleID_, Type(), ecReportID);
    if (dialog.ShowModal() != mrOk)
        return;
    LoadReportList();
    if (!Grid()->Locate("EcReportID", ecReportID)) {
        int newest = 0;
        for (int row = 0; row < Grid()->GetRowCount(); ++row)
            newest = std::max(newest, Grid()->At(Grid()->GetRow(row)).Int("EcReportID"));
        Grid()->Locate("EcReportID", newest);
    }
    ShowPrintDefinition();
}

void TFrameReport::Delete()
{
    const int id = Grid()->Current().Int("EcReportID");
    if (id <= 0 || MessageDlgCaption(tr("Delete report/list"), tr("Do you want to delete selected report/list?"), mtConfirmation,
                                     mbYes | mbNo, {}, mbNo) != mrYes)
        return;
    if (Recordset row = Ask(&IEcReport::GetReport, id); !row.IsEmpty()) {
        row.Delete();
        Ask(&IEcReport::SaveReports, row);
    }
    LoadReportList();
}

void TFrameReport::Run()
{
    const int id = Grid()->Current().Int("EcReportID");
    if (id <= 0 || !CheckPeriod())
        return;
    const Recordset definition = ReadEcReport(id);
    const EcIdList::Entries units = ListBoxEcUnit->All();
    if (!CheckBoxPerEcUnit->isChecked() || units.size() < 2)
        return RunDefinition(definition);
    const auto putBack = qScopeGuard([&] { ListBoxEcUnit->Set(units); });
    for (const auto &unit : units) {
        ListBoxEcUnit->Set({unit});
        RunDefinition(definition);
    }
}

void TFrameReport::RunInstant()
{
    if (!CheckPeriod())
        return;
    if (IsOutput(AutoReport))
        return OnAutoReport(DateTo->GetDate(), DateFrom->GetDate());
    OutputChanged();        // the sums of the run before must not stand for one that finds nothing
    if (instantDefinition_.IsEmpty())
        TFormEconomyReportDef().Setup(ecModuleID_, ertList, 0, &instantDefinition_);
    RunDefinition(instantDefinition_);
}

void TFrameReport::RunDefinition(const Recordset &definition)
{
    std::optional<WaitCursor> wait(std::in_place);
    if (ListBoxCashReg->count() == 0)
        ListBoxCashReg->Set(CashRegisters());
    const auto report = std::make_shared<TEcReport>(
        LoadXMLText(definition.Text("ReportDef")), ecModuleID_,
        EcReportSelection{.cashRegisters = ListBoxCashReg->Ids(), .ecUnits = ListBoxEcUnit->Ids(), .cashiers = ListBoxCashier->Ids(),
                          .careProviders = ListBoxCareProvider->Ids(), .companies = ListBoxCompany->Ids(), .units = ListBoxZRKUnit->Ids()});
    report->reportDefID = ComboBoxPrintDef->currentData().toInt();
    report->header = Header(definition.Text("Name"));
    bool found = true;
    if (trSessionID_ > 0)
        found = report->RunSession(trSessionID_) > 0;
    else if (IsOutput(ListAll))
        report->SetPeriod(DateFrom->GetDate(), DateTo->GetDate());
    else
        found = report->RunPeriod(DateFrom->GetDate(), DateTo->GetDate()) > 0;
    wait.reset();

    if (!instant_ && (!report->Matrix()->GetRowCount() || !report->Matrix()->GetColCount()))
        return TellResult(tr("Report columns and/or rows are not defined"));
    if (!found)
        return TellResult(tr("No items found!"));
    if (IsOutput(Sum)) {
        const TArticleItem &total = report->Matrix()->GetCell(0, 0).GetTotal();
        for (int i = 0; const QString &text : {QString::number(total.count), MoneyText(total.fee, 2), MoneyText(total.comp, 2), MoneyText(total.tax, 2)})
            sums_[i++]->setText(text);
        return;
    }
    OnShowResult(Type(), RegisterEcReport(report));
    if (Type() == ertReport)
        OnPrintReport(report->reportDefID, EcReportPrintData(*report));
}

EcReportHeader TFrameReport::Header(const QString &reportName) const
{
    // A list of everything follows no selection, and must not claim to.
    const auto text = [this](const EcIdList *list, const QString &all) { return list->count() && !IsOutput(ListAll) ? list->Texts().join(", ") : all; };
    return {text(ListBoxCashReg, tr("All cash registers")), text(ListBoxEcUnit, tr("All %1(s)").arg(ecUnitCaption_.toLower())),
            text(ListBoxCareProvider, tr("All responsible care providers")), text(ListBoxCashier, tr("All cashiers")), tr("All states"),
            text(ListBoxCompany, tr("Any company/no company")), text(ListBoxZRKUnit, {}), reportName, ecModuleName_};
}

void TFrameReport::OutputChanged()
{
    for (QLabel *const sum : sums_)
        sum->clear();
    for (QPushButton *const criterion : std::as_const(criteria_))
        criterion->setEnabled(!IsOutput(ListAll) && !IsOutput(AutoReport));
}

#include "moc_reportrun.cpp"
