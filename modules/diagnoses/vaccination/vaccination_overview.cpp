#include "modules/diagnoses/vaccination/vaccination_overview.h"
#include "core/facade/vaccination.h"
#include "framework/storefrom.h"
#include "modules/diagnoses/vaccination/vaccination_reaction.h"

TfrmVaccinationOverView::TfrmVaccinationOverView(QWidget *parent) : RecordOverview(parent, tr("Vaccinations"))
{
    using V = Vaccination;
    helpContext = 18001;
    const ImageList *const marks = &ZVImageModule().Vaccination_Action16;
    const auto none = [](const V &) { return QString(); };
    SetColumns({DateColumn(tr("Date"), 100),
                {"Name", tr("Vaccine"), 130, &V::name},
                {"Disease", tr("Against disease"), 110, &V::disease, [](const V &v) { return Listed(v.disease); }},
                {"Iteration", tr("Dose no"), 50, &V::iteration, &V::Dose},
                Column<V>("CounterIndication", tr("Contraindication"), 40, &V::counterIndication,
                          none).Images(marks, [](const V &v) { return v.IsContraindicated() ? 2 : -1; }),
                Column<V>("SideEffect", tr("Adverse reaction"), 40, &V::sideEffectReported,
                          none).Images(marks, [](const V &v) { return v.HasSideEffect() ? 3 : -1; }),
                {"Quantity", tr("Quantity"), 50, &V::quantity},
                {"Administration", tr("Administration"), 75, &V::administration},
                {"Location", tr("Location"), 75, &V::location},
                InitColumn(30),
                SignColumn(30),
                Column<V>("Comment", tr("Comment"), 155, &V::comment).AutoWidth()});
    TreeList->SubTreeList->setUniformRowHeights(false);         // two vaccines of a disease differ in their last words
    TreeList->GetColumn(TreeList->GetColCount() - 1)->SetSingleLine(true);
    const QString notTaken = tr("Not taken");
    Rows->group = [=, this](const V &vaccination) { return vaccination.notTaken ? notTaken : IsOwn(vaccination) ? QString() : doubleRegistered; };
    Rows->headings = {{doubleRegistered}, {notTaken, true, true}};
    AddTool("btnAdverse", tr("Adverse reaction..."), "warning", [this] { ReportReaction(); }, ttDiscontinue, "btnDelete");
    ShowSlidePanel(ui::column(
        ui::group(tr("Sort order date"), Order("rdoDescending", tr("Date descending"), "DataDate DESC"),
                  Order("rdoAscending", tr("Date ascending"), "DataDate ASC")),
        ui::group(tr("Sort order vaccine"), Order("rdoVaccineDesc", tr("Vaccine, date descending"), "Name DESC, DataDate DESC"),
                  Order("rdoVaccineAsc", tr("Vaccine, date ascending"), "Name ASC, DataDate ASC")),
        ui::stretch()));
}

// A reaction becomes part of the record, so it is reported where the record can be changed.
void TfrmVaccinationOverView::UpdateButtons()
{
    RecordOverview::UpdateButtons();
    if (const Vaccination *const current = Current(); current && !IsInCaseBook(*current))
        Tool("btnAdverse")->setEnabled(false);
}

void TfrmVaccinationOverView::ReportReaction()
{
    const Vaccination *const current = Current();
    if (!current)
        return;
    const DataRowID id = current->id;           // the list may be loaded again behind the dialog
    RecordRows rows = Module().GetRow(id);
    auto vaccination = FromRow<Vaccination>(rows);
    TfrmReaction dialog(this, vaccination);
    const auto store = [&] {
        const auto [isActive, reported, comment] = dialog.GetReaction();
        vaccination.sideEffectComment = isActive ? comment : "";
        vaccination.sideEffectReported = !isActive ? EmptyDate : reported.IsEmpty() ? GetParty()->GetDate() : reported;
        ToRow(vaccination, rows);
        rows.Post();
        Module().SaveRows(rows);
    };
    if (!StoreFrom(dialog, store))
        return;
    PostDataRowUpdated(id);
    Refresh();
}

QList<MiniGroup> TfrmVaccinationMini::Load(int)
{
    MiniGroup group{.widths = {70, 270}};
    for (const Vaccination &vaccination : FromRows<Vaccination>(Module().OfPatient(&IVaccination::GetPatientVaccinations, 0)))
        group.rows << QStringList{ShownText(vaccination.dataDate.ToQDate()), vaccination.name + " (" + Listed(vaccination.disease) + ')'};
    return WithWholeTexts({group});
}

#include "moc_vaccination_overview.cpp"
