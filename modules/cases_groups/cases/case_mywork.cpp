#include "modules/cases_groups/cases/case_mywork.h"
#include "core/session/ask.h"
#include "core/session/codenumber.h"
#include "framework/macrocommand.h"
#include "modules/cases_groups/formparts.h"

TfrmCaseMyWorkOverView::TfrmCaseMyWorkOverView(QWidget *parent)
    : OfModule(parent, tr("Case"), Columns(), &ListedCase::id, caseCommand, "btnCancel"), cmbcareliables(ui::MakeField<QComboBox>("cmbcareliables")),
      cmbCaseTypes(ui::MakeField<QComboBox>("cmbCaseTypes"))
{
    using namespace ui;
    helpContext = 124005;
    SetCanPrint(true);
    SetMessageFlags(hfAnyParty);
    TreeList->GetColumn(TreeList->GetColCount() - 1)->SetSingleLine(true);
    for (const int status : {caseActive, casePending, caseEnded})
        Rows.headings.push_back({TZVCaseData::StatusText(status), status == caseActive, true});
    Rows.group = [](const ListedCase &row) {
        return TZVCaseData::StatusText(row.status == caseDeviation ? caseActive : row.status) + '\n' + FrameData()->GetTerm(row.type).termName;
    };

    AddTool(ttNew, [this] { OpenFrame(mcNew, vsNew); });
    AddTool(ttEdit, WithCurrent([this](const ListedCase &row) { OpenRow(mcEdit, vsEdit, row); }));
    AddTool(ttView, [this] { View(); });
    AddTool(ttDelete, [this] { Delete(); });
    AddTool("btnOpenCasebook", tr("Open casebook"), "casebook", WithCurrent([this](const ListedCase &row) { OpenItsCaseBook(row); }), ttView);
    AddSettingsTool()->setText(tr("Settings..."));
    ShowSlidePanel(column(group(tr("Selection"), above(tr("Care provider:"), cmbcareliables), above(tr("Case type:"), cmbCaseTypes)), stretch()));
    for (QComboBox *const filter : {cmbcareliables, cmbCaseTypes}) {
        filter->addItem(tr("Show all"), 0);
        on(filter, &QComboBox::activated, this, [this] { Refresh(); });
    }
}

QList<Column<ListedCase>> TfrmCaseMyWorkOverView::Columns()
{
    using C = ListedCase;
    return {Column<C>("type", tr("Case types"), 70, &C::type, [](const C &) { return QString(); }),
            {"patient", tr("Patient ID"), 90, &C::codeNumber, [](const C &row) { return FormatCodeNumber(row.codeNumber, row.codeNumberType, row.birthDate); }},
            {"patientName", tr("Name"), 105, &C::patientName},
            {"name", tr("Case name"), 70, &C::name},
            {"started", tr("Started"), 70, &C::startDate},
            {"ended", tr("Ended"), 70, &C::endDate},
            {"provider", tr("Care provider"), 90, &C::careliable, [](const C &row) { return row.careliable.left(row.careliable.size() - 1); }},
            Column<C>("casebook", tr("Casebook"), 70, &C::caseBookID, [](const C &row) { return FrameData()->GetCaseBookName(row.caseBookID); }).ByText(),
            Column<C>("comment", tr("Comment"), 70, &C::comment).AutoWidth()};
}

void TfrmCaseMyWorkOverView::InitFrame()
{
    FillChoice(cmbcareliables, Ask(&ICasePlan::GetCareProviders, FrameData()->unitID), "Name", "UserID");
    FillChoice(cmbCaseTypes, Ask(&ICasePlan::GetCaseTypes), "TermName", "TermID");
    OfModule::InitFrame();
}

std::vector<ListedCase> TfrmCaseMyWorkOverView::Load()
{
    const UnitID unit = FrameData()->unitID;
    const UserID provider(ChosenNumber(cmbcareliables));
    auto cases = FromRows<ListedCase>(provider ? Ask(&ICasePlan::GetUnitCasesOfCareProvider, unit, 0, provider) : Ask(&ICasePlan::GetUnitCases, unit, 0));
    if (const TermID type{ChosenNumber(cmbCaseTypes)})
        std::erase_if(cases, [&](const ListedCase &row) { return row.type != type; });
    std::ranges::stable_sort(cases, {}, [](const ListedCase &row) { return std::tuple(!row.type, row.type, row.startDate); });
    return cases;
}

void TfrmCaseMyWorkOverView::DeleteRows(const std::vector<ListedCase> &rows)
{
    for (const ListedCase &row : rows)
        TZVCaseData::DeleteCase(row.id, row.version, *this);
}

void TfrmCaseMyWorkOverView::OpenItsCaseBook(const ListedCase &row)
{
    TZVOpenJournalCommand journal(row.caseBookID, row.patientID);
    journal.SetShowPopUps(false);
    journal.SetRunMacro(true);
    ExecuteCommand(TZVMacroCommand(journal).GetText());
}

#include "moc_case_mywork.cpp"
