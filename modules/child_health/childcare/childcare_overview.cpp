#include "modules/child_health/childcare/childcare_overview.h"
#include "controls/layout.h"
#include "frames/casebookexport.h"
#include "modules/child_health/childcare/centres.h"

QList<Column<ChildCareLine>> TfrmChildCareOverView::Columns()
{
    using R = ChildCareLine;
    return {{"StartDate", tr("From"), 130, &R::start}, {"EndDate", tr("To"), 80, &R::end}, {"Place", tr("Child care centre"), 150, &R::place},
            Column<R>("Comment", tr("Comment"), 100, &R::comment).AutoWidth()};
}

QList<std::pair<const ChildCareKind *, QString>> TfrmChildCareOverView::Kinds()
{
    return {{&centreRegistrationKind, tr("Child care centre")}, {&admissionKind, tr("Child health care")}, {&carePeriodKind, tr("Child care")}};
}

TfrmChildCareOverView::TfrmChildCareOverView(QWidget *parent)
    : OfModule(parent, tr("Child care"), Columns(), &ChildCareLine::id, childCareCommand),
      rbDateAsc(ui::MakeField<QRadioButton>("rbDateAsc", tr("Date ascending")))
{
    helpContext = 123008;
    SetCanPrint(true);
    TreeList->SetOptions(0);
    Rows.group = &ChildCareLine::heading;
    for (const bool isCurrent : {true, false})
        for (const auto &[kind, caption] : Kinds())
            Rows.headings.push_back({Branch(isCurrent) + '\n' + caption, isCurrent, true});

    AddTool(ttNew, [] {});              // it drops down the kinds
    AddTool(ttEdit, WithCurrent([this](const ChildCareLine &row) { ExecuteCommand(row.kind->Command(vsEdit, row.id)); }));
    AddTool(ttView, [this] { View(); });
    AddTool(ttDelete, [this] { Delete(); });
    AddTool("btnExport", tr("Send casebook..."), "sendcasebook", WithCurrent([this](const ChildCareLine &row) { Export(row); }));

    auto *const rbDateDesc = ui::MakeField<QRadioButton>("rbDateDesc", tr("Date descending"));
    rbDateDesc->setChecked(true);
    ShowSlidePanel(ui::column(ui::group(tr("Sort order"), rbDateDesc, rbDateAsc), ui::stretch()));
    on(rbDateAsc, &QRadioButton::toggled, this, [this] { Refresh(); });
}

void TfrmChildCareOverView::InitFrame()
{
    auto *const button = static_cast<QToolButton *>(ToolBar()->widgetForAction(Tool("btnNew")));
    button->setMenu(Module().NewMenu());
    button->setPopupMode(QToolButton::InstantPopup);
    OfModule::InitFrame();
}

std::vector<ChildCareLine> TfrmChildCareOverView::Load()
{
    std::vector<ChildCareLine> lines;
    const QDate today = Today().ToQDate();
    for (const auto &[kind, caption] : Kinds()) {
        Recordset row = Ask(kind->ofPatient, GetParty()->GetPatient().patientID);
        for (row.SetSort(rbDateAsc->isChecked() ? "StartDate ASC, EndDate ASC" : "StartDate DESC, EndDate DESC"); !row.Eof(); row.Next()) {
            const QDate start = row.Date("StartDate").ToQDate(), end = row.Date("EndDate").ToQDate();
            lines.push_back({kind, row.Text(kind->key), Branch(start <= today && (end.isNull() || today <= end)) + '\n' + caption, kind->PlaceOf(row),
                             InOneLine(row.Text(kind->comment)), start, end, row.Int("Version")});
        }
    }
    return lines;
}

void TfrmChildCareOverView::UpdateButtons()
{
    OfModule::UpdateButtons();
    Tool("btnExport")->setEnabled(Current() && Current()->kind == &centreRegistrationKind);
}

void TfrmChildCareOverView::DeleteRows(const std::vector<ChildCareLine> &rows)
{
    const auto tell = qScopeGuard([this] { PostDataRowUpdated(DataRowID(-1)); });       // also of those before a refusal
    for (const ChildCareLine &row : rows)
        Ask(row.kind->remove, row.id, row.version);
}

void TfrmChildCareOverView::Export(const ChildCareLine &row)
{
    TZVExport dialog(this);
    dialog.SetExportKind('C');
    dialog.SetExportFields({{GetParty()->GetPatient().patientID, QUuid::fromString(row.id)}});
    ChangeRow([&] {
        const bool isSent = dialog.ShowModal() == mrOk;
        PostDataRowUpdated(DataRowID(-1));      // the copy ends the registration
        return isSent;
    });
}

#include "moc_childcare_overview.cpp"
