#include "modules/child_health/childcare/childcare_overview_user.h"
#include "controls/fields/dayfield.h"
#include "controls/fields/monthcalendar.h"
#include "controls/layout.h"
#include "core/base/clinicforms.h"
#include "frames/casebookexport.h"
#include "frames/casebookprintout.h"
#include "framework/modulesettings.h"

using namespace ui;

namespace {
constexpr int yearsListed = 7;

QComboBox *NameList(const char *name) { return MakeField<QComboBox>(name, {}, Wide::LongChoice); }
}

QList<Column<CentreChild>> TfrmChildCareOverViewUser::Columns()
{
    using R = CentreChild;
    // From tomorrow the list has it no more.
    const auto name = [](const R &child) { return child.end.Day() == Today() ? tr("%1 (left today)").arg(child.name) : child.name; };
    return {{"CodeNumber", tr("Patient ID"), 140, &R::codeNumber, &R::Number}, {"Name", tr("Name"), 210, &R::name, name},
            {"UserStr", tr("Responsible"), 100, &R::userStr, &R::Responsible},
            Column<R>("Comment", tr("Comment"), 70, &R::comment, [](const R &child) { return InOneLine(child.comment); }).AutoWidth()};
}

TfrmChildCareOverViewUser::TfrmChildCareOverViewUser(QWidget *parent)
    : OfModule(parent, tr("Child care centre"), Columns(), &CentreChild::id, childCareCommand), cbSelectUnit(NameList("cbSelectUnit")),
      cbSelectCareliable(NameList("cbSelectCareliable")), ddSelectDate(DayField("ddSelectDate")),
      ddFromBirthDate(DayField("ddFromBirthDate", Today().AddMonths(-12 * yearsListed))), ddToBirthDate(DayField("ddToBirthDate"))
{
    helpContext = 123001;
    ddFromBirthDate->setAccessibleName(tr("Born from"));
    ddToBirthDate->setAccessibleName(tr("Born until"));
    SetCanPrint(true);
    SetMessageFlags(hfAnyParty);
    ReloadAlsoOn(amPrivateUpdate);
    Rows.group = &CentreChild::centre;
    TreeList->SubTreeList->SetIncSearch(0);

    Tool("btnAvbryt")->disconnect(this);
    on(Tool("btnAvbryt"), &QAction::triggered, this, [this] {
        if (ChosenAddress(cbSelectUnit))
            settings_.Store([this](TRegItem *node) { TZVCustomSettings(node).Write(Choice()); });
        CloseFrame();
    });
    AddTool(ttNew, [this] { OpenFrame(mcNew, vsNew); });
    AddTool(ttEdit, WithCurrent([this](const CentreChild &child) { OpenRow(mcEdit, vsEdit, child); }));
    AddTool(ttView, [this] { View(); });
    AddTool(ttDelete, [this] { Delete(); });
    AddTool("btnOpenCaseBook", tr("&Open casebook..."), "casebook", WithCurrent([this](const CentreChild &child) { OpenCaseBook(child.patientID); }), ttEdit);
    AddTool("btnPrintCasebook", tr("Print case&book..."), "print", [this] { PrintCaseBook(); }, ttEdit);
    AddTool("btnExport", tr("Send casebook..."), "sendcasebook", [this] { Export(); }, ttEdit);
    AddTool("btnResponsibles", tr("Change Responsibles"), "user", [this] { ChangeResponsibles(); });

    QPushButton *const update = button("ButtonUpdate", tr("Update"));
    ShowSlidePanel(column(above(tr("&Child care center:"), cbSelectUnit), above(tr("&Responsible:"), cbSelectCareliable), line(tr("Date:"), ddSelectDate),
                          group(tr("BirthYear"), line(tr("Fro&m:"), ddFromBirthDate), line(tr("To:"), ddToBirthDate)), row(update), stretch()));
    ZVSlidePanel->SetPanelState(spFixed);
    on(update, &QPushButton::clicked, this, [this] { Refresh(); });
    on(cbSelectUnit, &QComboBox::activated, this, [this] {
        FillResponsibles(cbSelectCareliable, ChosenAddress(cbSelectUnit), {tr("[All Responsibles]")}, ChosenNumber(cbSelectCareliable));
    });
    on(ddSelectDate, &TZVDropDownMonthCalendar::EditValueChanged, this, [this] {
        if (IsIdle() && !ddSelectDate->IsDateEmpty())
            ShowCentres(Choice());
    });
    // Not at each key: half a date would drag the other end along.
    for (const auto &[field, other] : {std::pair(ddFromBirthDate, ddToBirthDate), {ddToBirthDate, ddFromBirthDate}}) {
        const auto follow = [=, this] {
            if (ddToBirthDate->GetDate() < ddFromBirthDate->GetDate())
                other->SetDate(field->GetDate());
        };
        on(field, &QLineEdit::editingFinished, this, follow);
        on(field, &TZVDropDownMonthCalendar::PopUpClose, this, follow);
    }
}

void TfrmChildCareOverViewUser::InitFrame()
{
    ShowCentres(ModuleSettings(miChildCare).Read<TZVChildCareSettings>());
    settings_.Begin(ModuleSettingsPath(miChildCare), [this](TRegItem *node) { TZVCustomSettings(node).Write(Choice()); });
    OfModule::InitFrame();
}

void TfrmChildCareOverViewUser::ShowCentres(const TZVChildCareSettings &chosen)
{
    FillCentres(cbSelectUnit, ddSelectDate->GetDate(), chosen.centre);
    FillResponsibles(cbSelectCareliable, ChosenAddress(cbSelectUnit), {tr("[All Responsibles]")}, chosen.responsible);
}

void TfrmChildCareOverViewUser::Notify(int message, TModuleID sender, int value)
{
    centresMayDiffer_ |= sender == GetModuleID() && (message == amDataRowNew || message == amDataRowUpdated);
    OfModule::Notify(message, sender, value);
}

std::vector<CentreChild> TfrmChildCareOverViewUser::Load()
{
    if (std::exchange(centresMayDiffer_, false))
        ShowCentres(Choice());
    return FromRows<CentreChild>(ShownChildren());
}

Recordset TfrmChildCareOverViewUser::ShownChildren() const
{
    Recordset children = ChildrenOfCentre(Choice().centre, Choice().responsible, ddSelectDate->GetDate());
    children.SetOnFilterRecord([from = ddFromBirthDate->GetDate(), to = ddToBirthDate->GetDate()](const Recordset &child) {
        const DateTime born = child.Date("BirthDate");
        return born.IsEmpty() || (from <= born && born.Day() <= to);
    });
    children.SetFiltered(true);
    return children;
}

void TfrmChildCareOverViewUser::DeleteRows(const std::vector<CentreChild> &children)
{
    const auto tell = qScopeGuard([this] { PostDataRowUpdated(DataRowID(-1)); });       // also of those before a refusal
    for (const CentreChild &child : children)
        Ask(&IChildCare::DeleteChildCareCentreRegistration, child.id, child.version);
}

void TfrmChildCareOverViewUser::Print()
{
    const auto told = ReadForPaper();
    const auto day = [](const auto &field) { return DateOnPaper(false, field.GetDate()); };
    if (Choice().centre)
        Module().PrintChildList(ShownChildren(), day(*ddSelectDate) + ", " + tr("Born %1 - %2").arg(day(*ddFromBirthDate), day(*ddToBirthDate)));
}

void TfrmChildCareOverViewUser::PrintCaseBook()
{
    QList<PatientID> patients;
    for (const CentreChild &child : ChosenRows())
        patients << child.patientID;
    PrintCaseBooks(this, tpChildCare, patients);
}

void TfrmChildCareOverViewUser::Export()
{
    TDynExportFieldsArray children;
    for (const CentreChild &child : ChosenRows())
        children << TExportFields{child.patientID, QUuid::fromString(child.id)};
    if (children.isEmpty())
        return;
    TZVExport dialog(this);
    dialog.SetExportKind('C');
    dialog.SetExportFields(children);
    ChangeRow([&] {
        const bool isSent = dialog.ShowModal() == mrOk;
        for (TZVTreeListRow *const row : TreeList->GetCheckedRows())
            if (const CentreChild *const child = Rows.Get(row); child && !dialog.IsLeft(child->patientID))
                row->SetChecked(false);
        PostDataRowUpdated(DataRowID(-1));      // the copy ends the registrations, also after Cancel some may have gone
        return isSent;
    });
}

void TfrmChildCareOverViewUser::ChangeResponsibles()
{
    ChangeRow([this] { return TZVResponsible(this, Choice().responsible, Choice().centre).ShowModal() == mrOk; });
}

TZVResponsible::TZVResponsible(QWidget *owner, int responsible, AddressID centre)
    : TZVStoredPosForm(owner, "frmResponsibles"), cbSelectUnit(NameList("cbSelectUnit")), cbSelectCareliable(NameList("cbSelectCareliable")),
      cbSelectCareliableTo(NameList("cbSelectCareliableTo")), TreeList(new TZVTreeList),
      children_(TreeList, {{"CodeNumber", tr("Patient ID"), 140, &CentreChild::codeNumber, &CentreChild::Number},
                           Column<CentreChild>("Name", tr("Name"), 150, &CentreChild::name).AutoWidth(),
                           {"UserStr", tr("Responsible"), 150, &CentreChild::userStr, &CentreChild::Responsible}}, &CentreChild::id)
{
    setWindowTitle(tr("Change responsible"));
    helpContext = HelpContext(123013);
    TreeList->setObjectName("TreeList");
    TreeList->SetOptions(tgoChecked);
    TreeList->SubTreeList->setFrameShape(QFrame::StyledPanel);
    auto *const list = new QVBoxLayout;
    list->addWidget(TreeList);
    setLayout(column(line(tr("Child care center:"), cbSelectUnit), line(tr("Responsible:"), cbSelectCareliable), list,
                     line(tr("Change responsible to:"), cbSelectCareliableTo), ButtonRow({.onOK = [this] { return Store(); }})));
    on(cbSelectUnit, &QComboBox::activated, this, [this] { ShowResponsibles(0); });
    on(cbSelectCareliable, &QComboBox::activated, this, [this] { ShowChildren(); });
    on(TreeList->SubTreeList, &TZVCustomcxTreeList::RowCheck, this, [this] { OKButton()->setEnabled(TreeList->GetCheckedCount()); });
    FillCentres(cbSelectUnit, Now(), centre);
    ShowResponsibles(responsible);
    if (!PositionRestored())
        resize(620, 431);
}

void TZVResponsible::ShowResponsibles(int chosen)
{
    FillResponsibles(cbSelectCareliable, ChosenAddress(cbSelectUnit), {tr("[All Responsibles]"), tr("[No responsible]")}, chosen);
    FillResponsibles(cbSelectCareliableTo, ChosenAddress(cbSelectUnit), {tr("[No responsible]")}, 0, false);
    ShowChildren();
}

void TZVResponsible::ShowChildren()
{
    const AddressID centre = ChosenAddress(cbSelectUnit);
    TreeList->Clear();
    children_.Load(FromRows<CentreChild>(cbSelectCareliable->currentIndex() > 0
                                             ? Ask(&IChildCare::GetResponsibleChildren, ChosenNumber(cbSelectCareliable), centre, Now())
                                             : Ask(&IChildCare::GetCentreChildren, centre, Now())));
    OKButton()->setEnabled(false);      // before the first tick it would close as if all the children had been moved
}

bool TZVResponsible::Store()
{
    QStringList ids;
    for (const CentreChild *const child : children_.Checked())
        ids << child->id;
    if (!ids.isEmpty())
        Ask(&IChildCare::ChangeResponsible, ChosenNumber(cbSelectCareliableTo), ids);
    return true;
}

#include "moc_childcare_overview_user.cpp"
