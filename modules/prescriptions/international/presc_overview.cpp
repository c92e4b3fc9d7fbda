#include "modules/prescriptions/international/presc_overview.h"
#include "core/base/text.h"
#include "core/session/registrations.h"
#include "frames/rowcommand.h"
#include "framework/storefrom.h"
#include "modules/prescriptions/common.h"
#include "modules/prescriptions/international/presc_settings.h"

namespace {
enum OverviewColumn { colDosage = 2, colTo = 4, colAmount = 6, colReimbursment, colStatus = 11 };
constexpr int externalImage = 6;

QString NameAndStrength(const PrescInt &drug) { return drug.name + ", " + drug.strength; }
}

TfrmPrescOverView::TfrmPrescOverView(QWidget *parent)
    : RecordOverview(parent, tr("Prescriptions")), cbxPrints(ui::MakeField<QComboBox>("cbxPrints"))
{
    using namespace ui;
    using R = PrescInt;
    helpContext = 16001;
    const auto openEditor = [this](TViewState state, const char *which) {
        if (const DataRow *const row = CurrentRow())
            OpenFrame(mcEdit, state, row->id, which);
    };
    Tool("btnEdit")->disconnect(this);          // the module has two editors, and must be told which
    on(Tool("btnEdit"), &QAction::triggered, this, [=, this] {
        // Another workstation tells this list nothing, and the editor does not show that a drug was stopped: what is typed there would be lost.
        if (Current() && !Current()->IsFormer() && FromRow<R>(Module().GetRow(Current()->id)).IsFormer()) {
            ReloadSoon();
            throw Error(tr("%1 has been changed since the list was read. Choose it again.").arg(Current()->name));
        }
        openEditor(vsEdit, "Edit");
    });
    AddTool("btnRenNew", tr("New copy..."), "repeat", [this] { Renew(); }, ttNewFromSelected, "btnSign");
    AddTool("btnDoseCh", tr("&Change dosage..."), "replace", [=] { openEditor(vsNew, "DoseCh"); }, ttNewFromSelected, "btnSign");
    AddTool("btnDiscont", tr("D&iscontinue..."), "discontinue", [this] { DiscontinueDrug(); }, ttDiscontinue, "btnSign");
    AddTool("btnGraph", tr("Grap&h"), "chart", [this] { OpenFrame(mcOverView, vsView, DataRowID(-1), "graph"); }, ttNone, "btnSign");

    cbxPrints->addItem(tr("All prescriptions"), "Presc_List1");
    cbxPrints->addItem(tr("Current prescriptions"), "Presc_List2");
    cbxPrints->setCurrentIndex(0);
    ShowSlidePanel(column(DateOrder("rdoDescending", "rdoAscending"), group(tr("Printouts"), cbxPrints), stretch()));

    SetColumns({DateColumn(tr("Date"), 110),
                Column<R>("Name", tr("Medicine name, Strength"), 130, &R::name, NameAndStrength).AutoWidth(),
                Column<R>("ShortDosage", tr("Dosage"), 130, &R::shortDosage,
                          [](const R &r) { return DosageInList(r.shortDosage, r.dosage, r.whenNecessary); }).ByText().AutoWidth(),
                {"StartDate", tr("From"), 65, &R::startDate},
                {"EndDate", tr("To"), 65, &R::endDate},
                {"DiagnoseCode", tr("Diagnose"), 50, &R::diagnoseCode},
                Column<R>("Amount", tr("Amount"), 50, &R::package, AmountText).ByText(),
                {"Reimbursment", "%", 25, &R::reimbursment, [](const R &r) { return r.reimbursment ? QString::number(r.reimbursment) : QString(); }},
                Column<R>("External", {}, 28, &R::external, [](const R &) { return QString(); })
                    .Images(&ImageModule2().Common_Images16, [](const R &r) { return r.external ? externalImage : -1; }),
                InitColumn(26),
                SignColumn(28),
                Column<R>("Comment", tr("Status/Comment"), 130, &R::comment, StatusText).ByText().AutoWidth()});
    TreeList->GetColumn(colStatus)->SetSingleLine(true);

    const QString expired = tr("Expired");
    Rows->group = [=, this](const R &drug) {
        return drug.IsExpired() ? expired + '\n' + TZVPrescData::KindText(drug.Kind()) : IsOwn(drug) ? TZVPrescData::KindText(drug.Kind()) : doubleRegistered;
    };
    Rows->replacedBy = [](const PrescInt &drug) { return drug.doseChangedRow ? RowKey(drug.doseChangedRow) : RowKey(); };
    const auto addKinds = [this](const QString &above) {
        for (const PrescKind kind : {pkContinuous, pkWhenNecessary, pkTemporary})
            Rows->headings.push_back({above + TZVPrescData::KindText(kind), true, true});
    };
    addKinds({});
    Rows->headings.push_back({doubleRegistered});
    Rows->headings.push_back({expired, false, true});
    addKinds(expired + '\n');
}

QString TfrmPrescOverView::AmountText(const PrescInt &drug)
{
    const int units = ExtractLeadingNumber(drug.package);
    return (units > 0 ? QString::number(units) : QString()) + (drug.packageNum > 1 ? QString("x%1").arg(drug.packageNum) : QString());
}

QString TfrmPrescOverView::StatusText(const PrescInt &drug)
{
    const auto note = [](const QString &what, DateTime date, UserDataID user) {
        return date.IsEmpty() ? QString() : QString("%1 %2 %3 %4/").arg(what, ShownText(date.ToQDate()), tr("by"), InitialsOf(user));
    };
    return note(tr("Discontinued"), drug.canceledDate, drug.canceledBy) + note(tr("Dosage changed"), drug.doseChangedDate, drug.doseChangedBy)
           + drug.comment;
}

void TfrmPrescOverView::Look(const PrescInt &drug, TZVTreeListRow &row)
{
    if (drug.IsDoseChanged())
        for (const int column : {colDosage, colTo})
            row.GetCell(column)->GetFont().strikeOut = true;
}

void TfrmPrescOverView::LoadUserSettings(TRegItem *node)
{
    RecordOverview::LoadUserSettings(node);
    const auto settings = TZVCustomSettings(node).Read<TZVPrescSettings>();
    TreeList->GetColumn(colAmount)->SetVisible(settings.amountShow);
    TreeList->GetColumn(colReimbursment)->SetVisible(settings.reimbursmentShow);
    TreeList->FitColumns();
}

void TfrmPrescOverView::PrivateUpdate(int)
{
    LoadUserSettings(FrameData()->settings->GetItem(ModuleSettingsPath(miPresc)));
    Refresh();
}

void TfrmPrescOverView::UpdateButtons()
{
    RecordOverview::UpdateButtons();
    Tool("btnGraph")->setEnabled(!Rows->Records().empty());
    if (!Current() || Current()->IsExpired())
        for (const char *const name : {"btnDiscont", "btnDoseCh"})
            Tool(name)->setEnabled(false);
}

void TfrmPrescOverView::Renew()
{
    Module().RenewList.clear();
    for (const DataRow &row : ChosenRows())
        Module().RenewList << row.id;
    TreeList->UncheckAll();
    OpenFrame(mcNew, vsNew, DataRowID(-1), "Renew");
}

void TfrmPrescOverView::DiscontinueDrug()
{
    if (!Current())
        return;
    const DataRow row = *Current();             // the list may be loaded again behind the dialog
    if (!MayStopBefore(GetParty()->GetDate().ToQDate()))
        return;
    TZVFormPrescCancelDrug dialog(this, Module().GetRow(row.id));
    const auto store = [&] {
        CheckSamePerson(*GetParty(), row.patientID);
        Module().DiscontinueRow(row.id, row.version, dialog.GetComment(), {});
    };
    if (!StoreFrom(dialog, store))
        return ReloadSoon();
    PostDataRowNew();                           // first: who hears of a new row takes it for a current one
    PostDataRowUpdated(row.id);
    Refresh();
}

void TfrmPrescOverView::Print()
{
    if (TreeList->GetCheckedCount())
        RecordOverview::Print();
    else
        Module().PrintPrescriptions(cbxPrints->currentData().toString(), Module().GetRows());
}

TZVFormPrescCancelDrug::TZVFormPrescCancelDrug(QWidget *owner, const Recordset &record)
    : TZVFormCancelDrug(owner, record, NameAndStrength(FromRow<PrescInt>(record)), record.Text("Dosage"), record.Text("StartDate"), 16009)
{
    // Here the reason is typed on the line of the prompt.
    auto *const memCancelComm = findChild<QPlainTextEdit *>();
    memCancelComm->textCursor().deletePreviousChar();
    memCancelComm->document()->clearUndoRedoStacks();
    memCancelComm->document()->setModified(false);
}

TfrmPrescView::TfrmPrescView(QWidget *parent) : RecordView(parent, tr("View prescription"))
{
    helpContext = 16004;
    QAction *const edit = findChild<QAction *>("btnEdit");
    edit->disconnect(this);
    on(edit, &QAction::triggered, this, [this] { ReplaceFrame(*this, OpenFrameText(GetModuleID(), mcEdit, vsEdit, dataRowID, "Edit")); });
}

void TfrmPrescView::ShowVersion(int version)
{
    const QScopedValueRollback inView(static_cast<TZVPrescData &>(Module()).previewTellsExternal, true);
    RecordView::ShowVersion(version);
}

TfrmPrescGraphView::TfrmPrescGraphView(QWidget *parent)
    : MedicationGraph(parent, tr("Prescriptions, graph"), 16008, {.from = tr("from"), .endsTodayIsOver = true, .hasSettingsButton = false})
{
}

std::vector<GraphEntry> TfrmPrescGraphView::Load()
{
    std::vector<GraphEntry> entries;
    for (const PrescInt &d : FromRows<PrescInt>(AskOfPatient(*GetParty(), &IPresc::GetPrescriptions)))
        entries.push_back({d.name, d.form + ", " + d.strength, DosageInList(d.shortDosage, d.dosage, d.whenNecessary), d.dataDate.ToQDate(), d.startDate,
                           d.endDate, d.canceledDate.ToQDate(), d.doseChangedDate.ToQDate(), d.whenNecessary});
    return entries;
}

QList<MiniGroup> TfrmPrescMini::Load(int limit)
{
    MiniGroup group{.widths = {70, 350}};
    for (const PrescInt &drug : FromRows<PrescInt>(Module().OfPatient(&IPresc::GetCurrentPrescriptions, limit)))
        group.rows << QStringList{ShownText(drug.dataDate.ToQDate()),
                                  (drug.name + ' ' + drug.strength).trimmed() + ", "
                                      + (drug.IsDoseChanged() ? tr("Dosage changed") : DosageInMini(drug.dosage, drug.startDate, drug.whenNecessary))};
    return {group};
}

#include "moc_presc_overview.cpp"
