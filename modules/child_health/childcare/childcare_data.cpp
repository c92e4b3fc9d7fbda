#include "modules/child_health/childcare/childcare_data.h"
#include "controls/navigator.h"
#include "controls/richtext/richpreview.h"
#include "modules/child_health/childcare/childcare_edit.h"
#include "modules/child_health/childcare/childcare_overview.h"
#include "modules/child_health/childcare/childcare_overview_user.h"
#include "modules/child_health/childcare/childcare_plugin.h"
#include "modules/child_health/childcare/childcare_view.h"
#include "shell/printing/reportmanager.h"

const ChildCareKind centreRegistrationKind{
    "CCItemID", "Comment", mcEdit, mcView, &IChildCare::NewCentreRegistration, &IChildCare::GetCentreRegistration,
    &IChildCare::GetCentreRegistrationVersion, &IChildCare::GetCentreRegistrationVersions, &IChildCare::GetPatientCentreRegistrations,
    &IChildCare::SaveCentreRegistration, &IChildCare::DeleteChildCareCentreRegistration};
const ChildCareKind admissionKind{
    "CCAdmittedID", "AdmitComment", mcCustom1, mcCustom1, &IChildCare::NewAdmission, &IChildCare::GetAdmission, &IChildCare::GetAdmissionVersion,
    &IChildCare::GetAdmissionVersions, &IChildCare::GetPatientAdmissions, &IChildCare::SaveAdmission, &IChildCare::DeleteAdmission};
const ChildCareKind carePeriodKind{
    "CCChildCareID", "Comment", mcCustom2, mcCustom2, &IChildCare::NewChildCarePeriod, &IChildCare::GetChildCarePeriod,
    &IChildCare::GetChildCarePeriodVersion, &IChildCare::GetChildCarePeriodVersions, &IChildCare::GetPatientChildCarePeriods,
    &IChildCare::SaveChildCarePeriod, &IChildCare::DeleteChildCarePeriod};

QString ChildCareKind::PlaceOf(const Recordset &row) const
{
    if (this == &carePeriodKind)
        return row.Text(row.IsNull("ChildCareName") ? "Name" : "ChildCareName");
    return this == &centreRegistrationKind ? row.Text("ChildCareCentralName") : QString();
}

QString ChildCareKind::Command(TViewState state, const RowKey &id) const
{
    return childCareCommand.Text(miChildCare, state == vsView ? viewKind : editKind, state, id);
}

namespace {
const QString centreMini = "MMChildCareCenter", careMini = "MMChildCare", admitMini = "MMChildCareAdmit";

bool HasPatient(int containerKind) { return containerKind == ckCaseBook || containerKind == ckPatAdmin; }

void AddUnlessEmpty(TfrmPreViewRich &preview, const QString &label, const QString &text)
{
    if (!text.isEmpty())
        preview.AddTextRow(label, text);
}

// Every printed row has its period and its comment after these fields.
Recordset PeriodDataSet(const QList<FieldDef> &fields)
{
    return Recordset(fields + QList<FieldDef>{{"StartDate", FieldType::DateTime}, {"EndDate", FieldType::DateTime}, {"Comment", FieldType::Memo}});
}

void AddPeriod(Recordset &printed, const QVariantList &values, const Recordset &row, const ChildCareKind &kind = centreRegistrationKind)
{
    printed.AddRow(values + QVariantList{row.Value("StartDate"), row.Value("EndDate"), row.Text(kind.comment)});
    printed.First();
}
}

TZVChildCareData::TZVChildCareData(QObject *container) : TZVdaModule(container, module), MainMenuJournal(new ModuleMenu(this)), PopupNavigatorMenu(new QMenu)
{
    SetCaption(tr("Child health care"));
    const auto overview = [this] { OpenFrame(mcOverView); };
    viewChildCare_ = AddAction("act07ViewChildCare", "catOverView", tr("Child health care"), tr("Overview of child health care"), Icon("childcare"), overview);
    viewCentre_ = AddAction("act0BViewChildCareCentre", "catOverView", tr("Child care centre"), tr("Overview of child cares centres"),
                            Icon("childcentre"), overview);
    newCentre_ = AddAction("act0FNewChildCareCentre", "catNew", tr("Child care centre"), tr("New child care centre"), Icon("childcentre", "newoverlay"),
                           [this] { OpenFrame(mcNew, vsNew); });
    QAction *const healthCare = AddAction("act07NewChildHealthCare", "catNew", tr("Registration to child health care"), tr("Registration to child health care"),
                                          Icon("childdevelop", "newoverlay"), [this] { NewHealthCare(); });
    QAction *const care = AddAction("act07NewChildCareCare", "catNew", tr("Child care"), tr("New child care"), Icon("childcare", "newoverlay"),
                                    [this] { OpenFrame(mcCustom2, vsNew); });
    ofPatient_ = {viewChildCare_, healthCare, care, newCentre_};

    MainMenu->mnuCreate->addAction(newCentre_);
    MainMenu->mnuVisa->addAction(viewCentre_);
    QMenu *const kinds = MainMenuJournal->mnuCreate->addMenu(Icon("childcare"), tr("Child health care"));
    kinds->menuAction()->setObjectName("act00ChildCare");
    kinds->addActions({healthCare, newCentre_, care});
    MainMenuJournal->mnuVisa->addAction(viewChildCare_);
    // An entry of its own: while this one is grey, that of the main menu opens the child's registration.
    popUpHealthCare_ = PopupNavigatorMenu->addAction(healthCare->icon(), healthCare->text());
    on(popUpHealthCare_, &QAction::triggered, this, [this] { NewHealthCare(); });
    PopupNavigatorMenu->addActions({newCentre_, care});
    on(PopupNavigatorMenu.get(), &QMenu::aboutToShow, this, [this] { UpdateNewActions(); });
}

QWidget *TZVChildCareData::CreateFrame(QWidget *parent, const TZVOpenModuleCommand &command, QObject *)
{
    const bool hasPatient = GetParty() && HasPatient(GetParty()->GetContainerKind());
    const TViewState state = command.param.GetViewState();
    const bool edits = state == vsNew || state == vsEdit;
    switch (command.GetFrameKind()) {
    case mcMini: {
        const QString key = hasPatient ? command.param.GetText() : QString();
        if (key == centreMini)
            return new TfrmChildCareChildCareCenter(parent);
        if (key == careMini)
            return new TfrmChildCareChildCare(parent);
        return key == admitMini ? new TfrmChildCareAdmint_Mini(parent) : nullptr;
    }
    case mcOverView:
        if (hasPatient)
            return new TfrmChildCareOverView(parent);
        return new TfrmChildCareOverViewUser(parent);
    case mcNew: case mcEdit: return new TfrmChildCareEdit(parent);
    case mcView: return new TfrmChildCareView(parent);
    case mcCustom1:
        if (edits)
            return new TfrmChildCareAdmitEdit(parent);
        return state == vsView ? new TfrmChildCareAdmitView(parent) : nullptr;
    case mcCustom2:
        if (edits)
            return new TfrmChildCareCareEdit(parent);
        return state == vsView ? new TfrmChildCareCareView(parent) : nullptr;
    case mcGetPatient: return new TfrmChildCarePlugIn(parent);
    case mcPreView: {
        auto preview = std::make_unique<TfrmPreViewRich>(parent);
        ShowRecord(*preview, centreRegistrationKind, childCareCommand.KeyOf(command.param).Text(), false);
        return preview.release();
    }
    default: return nullptr;
    }
}

QString TZVChildCareData::GetCaption(const QString &commandText) const
{
    if (commandText.isEmpty())
        return TZVdaModule::GetCaption();
    const QString suffix = TZVOpenModuleCommand(commandText).param.GetParamText();
    const QStringList known{tr(" child care centre"), tr(" child health care"), tr(" child care")};
    return TZVdaModule::GetCaption() + '-' + (known.contains(suffix) ? suffix : QString());
}

QIcon TZVChildCareData::GetImage(const QString &parameters) const
{
    return Icon(parameters == centreMini ? "childcentre" : parameters == admitMini ? "childdevelop" : "childcare");
}

void TZVChildCareData::GetMiniOptions(int containerKind, TMiniInfo &info)
{
    if (containerKind == ckMyWork)
        info.visible = false;
    else if (HasPatient(containerKind))
        info.options = {centreMini + ';' + tr("Child care center"), careMini + ';' + tr("Child care"), admitMini + ';' + tr("Child health care")};
}

QList<QAction *> TZVChildCareData::GetActionManager(int containerKind)
{
    return containerKind == ckMyWork ? QList{viewCentre_, newCentre_} : HasPatient(containerKind) ? ofPatient_ : QList<QAction *>();
}

ModuleMenu *TZVChildCareData::GetMainMenu(int containerKind)
{
    return containerKind == ckMyWork ? MainMenu : HasPatient(containerKind) ? MainMenuJournal : nullptr;
}

void TZVChildCareData::AddNavigatorNode(TZVCustomTreeNavigator &navigator)
{
    if (GetParty()->GetContainerKind() == ckMyWork)
        navigator.AddModuleItem(ngAdministration, GetModuleID(), newCentre_, 0, viewCentre_);
    else
        navigator.AddModuleItem(ngPatient, GetModuleID(), nullptr, 0, viewChildCare_);
}

QMenu *TZVChildCareData::GetNavigatorPopupMenu(const TZVNavigatorItem &, bool &)
{
    return HasPatient(GetParty()->GetContainerKind()) ? NewMenu() : nullptr;
}

QMenu *TZVChildCareData::NewMenu()
{
    UpdateNewActions();
    return PopupNavigatorMenu.get();
}

void TZVChildCareData::GetModuleCommands(int containerKind, CaseBookID, TZVOpenModuleCommandList &commands)
{
    const bool hasPatient = HasPatient(containerKind);
    if (!hasPatient && containerKind != ckMyWork)
        return;
    AddModuleMenuCommand(commands, tr("Overview") + (hasPatient ? tr(" child health care") : tr(" child care centre")), mcOverView);
    AddModuleMenuCommand(commands, tr("New") + tr(" child care centre"), mcNew, vsNew);
    if (!hasPatient)
        return;
    AddModuleMenuCommand(commands, tr("New") + tr(" child health care"), mcCustom1, vsNew);
    AddModuleMenuCommand(commands, tr("New") + tr(" child care"), mcCustom2, vsNew);
}

void TZVChildCareData::UpdateNewActions()
{
    if (GetParty()->GetContainerKind() == ckCaseBook)
        popUpHealthCare_->setEnabled(Ask(&IChildCare::GetPatientAdmissions, GetParty()->GetPatient().patientID).IsEmpty());
}

void TZVChildCareData::NewHealthCare()
{
    const Recordset admissions = Ask(&IChildCare::GetPatientAdmissions, GetParty()->GetPatient().patientID);
    ExecuteCommand(admissions.RecordCount() == 1 ? admissionKind.Command(vsEdit, admissions.Text("CCAdmittedID")) : admissionKind.Command(vsNew));
}

// Previews

Recordset TZVChildCareData::ShowRecord(TfrmPreViewRich &preview, const ChildCareKind &kind, const QString &id, bool withChild, int version)
{
    const WaitCursor wait;
    const Recordset row = kind.Read(id, version);
    const bool isCentre = &kind == &centreRegistrationKind, isAdmission = &kind == &admissionKind;
    const bool tellsChild = isCentre && withChild && GetParty()->GetContainerKind() == ckMyWork && !row.IsEmpty();
    const TZVPerson child = tellsChild ? FrameData()->LoadPerson(row.Get<PatientID>("PatientID")) : TZVPerson();
    preview.BeginUpdate();
    preview.Head->SetCols(1);
    preview.Head->SetImage(GetImage());
    preview.Head->GetColumn(0)->SetCaption(isCentre ? tr("Child care centre") : isAdmission ? tr("Child health care") : tr("Child care"));
    preview.Deleted = row.Bool("Deleted");
    if (child)
        preview.AddTextRow(tr("Child"), child.GetCodeNumberText() + ' ' + child.name);
    preview.AddTextRow(tr("From"), row.Text("StartDate"));
    AddUnlessEmpty(preview, tr("To"), row.Text("EndDate"));
    if (isCentre)
        ShowCentreRegistration(preview, row);
    else if (isAdmission)
        ShowAdmission(preview, row);
    else
        ShowChildCarePeriod(preview, row);
    AddUnlessEmpty(preview, tr("Comment"), row.Text(kind.comment));
    preview.EndUpdate();
    return row;
}

void TZVChildCareData::ShowCentreRegistration(TfrmPreViewRich &preview, const Recordset &row)
{
    AddUnlessEmpty(preview, tr("Child care centre"), row.Text("ChildCareCentralName"));
}

void TZVChildCareData::ShowAdmission(TfrmPreViewRich &preview, const Recordset &row)
{
    for (const auto &[label, field] : {std::pair(tr("Neonatalperiod u.a:"), "NeonatalperionUA"), {tr("Neonatal ward:"), "NeonatalWard"},
                                       {tr("OAE-test right ear:"), "OAERightEarUA"}, {tr("OAE-test left ear:"), "OAELeftEarUA"}})
        if (!row.IsNull(field))
            preview.AddTextRow(label, row.Bool(field) ? tr("Yes") : tr("No"));
    for (const auto &[label, field] : {std::pair(tr("Foster child:"), "FosterChild"), {tr("Adopted child:"), "AdoptedChild"}})
        if (row.Bool(field))                    // an empty tick is no answer
            preview.AddTextRow(label, tr("Yes"));
    AddUnlessEmpty(preview, tr("PKU date:"), row.Text("PKUDate"));
    AddUnlessEmpty(preview, tr("Child in order:"), row.Text("ChildInOrder"));
}

void TZVChildCareData::ShowChildCarePeriod(TfrmPreViewRich &preview, const Recordset &row)
{
    const QString ofPlace = row.IsNull("ChildCareName") ? "" : "ChildCareName";
    preview.AddTextRow(tr("Cared at:"), carePeriodKind.PlaceOf(row));
    for (const auto &[label, field] : {std::pair(tr("Address 1:"), "Address1"), {tr("Address 2:"), "Address2"}, {tr("ZipCode:"), "ZipCode"},
                                       {tr("City:"), "City"}})
        AddUnlessEmpty(preview, label, row.Text(QString(ofPlace + field)));
}

// Printouts

void TZVChildCareData::PrintCentreRegistration(const QString &id, int version)
{
    const Recordset row = centreRegistrationKind.Read(id, version);
    const TZVPerson child = FrameData()->LoadPerson(row.Get<PatientID>("PatientID"));
    Recordset printed = PeriodDataSet({{"PatientName", FieldType::String, 50}, {"CodeNumber", FieldType::String, 50},
                                       {"ChildCareCentralName", FieldType::String, 100}, {"RecordState", FieldType::Memo}});
    // On paper a former version would pass for what holds now.
    const Recordset newest = centreRegistrationKind.Read(id, -1);
    QStringList state;
    if (newest.Bool("Deleted"))
        state << tr("Deleted");
    if (row.Int("Version") != newest.Int("Version"))
        state << tr("Version %1 of %2").arg(row.Int("Version")).arg(newest.Int("Version"));
    AddPeriod(printed, {child.name, child.GetCodeNumberText(), row.Text("ChildCareCentralName"), state.join(", ")}, row);
    TZVReportManager manager(GetParty(), "ChildCare_Card_MyWork");
    manager.SetPatientID(child.patientID);
    manager.AddMainDataSet("ChildCare", printed);
    manager.Execute();
}

void TZVChildCareData::PrintChildList(Recordset children, const QString &selection)
{
    Recordset printed = PeriodDataSet({{"PatientName", FieldType::String, 50}, {"CodeNumber", FieldType::String, 50},
                                       {"ChildCareCentralName", FieldType::String, 100}, {"ResponsibleName", FieldType::String, 50},
                                       {"Selection", FieldType::String, 50}});
    for (; !children.Eof(); children.Next())
        AddPeriod(printed, {children.Text("Name"), FromRow<CentreChild>(children).Number(), children.Text("ChildCareCentralName"),
                            children.Text("UserStr"), selection}, children);
    TZVReportManager manager(GetParty(), "ChildCare_List_MyWork");
    manager.AddMainDataSet("ChildCare", printed);
    manager.Execute();
}

void TZVChildCareData::PrintPatientChildCare(PatientID patient)
{
    const auto rowsOf = [patient](const ChildCareKind &kind, const char *place) {
        Recordset printed = place ? PeriodDataSet({{place, FieldType::String, 100}}) : PeriodDataSet({});
        for (Recordset row = Ask(kind.ofPatient, patient); !row.Eof(); row.Next())
            AddPeriod(printed, place ? QVariantList{kind.PlaceOf(row)} : QVariantList(), row, kind);
        return printed;
    };
    const Recordset centres = rowsOf(centreRegistrationKind, "ChildCareCentralName"), periods = rowsOf(carePeriodKind, "ChildCareName"),
                    admissions = rowsOf(admissionKind, nullptr);
    TZVReportManager manager(GetParty(), "ChildCare_List_PatAdm");
    manager.AddXDataset("ChildCareCentre", centres);
    manager.AddXDataset("ChildCare", periods);
    manager.AddXDataset("ChildHealthCare", admissions);
    manager.Execute();
}

#include "moc_childcare_data.cpp"
