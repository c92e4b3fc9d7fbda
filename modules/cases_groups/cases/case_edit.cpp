#include "modules/cases_groups/cases/case_edit.h"
#include "controls/addresscards.h"
#include "controls/fields/monthcalendar.h"
#include "controls/secondclick.h"
#include "core/base/dates.h"
#include "core/facade/healthissue.h"
#include "core/session/ask.h"
#include "frames/attatchments.h"
#include "frames/framediagnosis.h"
#include "frames/patientcards.h"
#include "modules/cases_groups/cases/case_dialogs.h"
#include "modules/cases_groups/formparts.h"

TfrmCaseEdit::TfrmCaseEdit(QWidget *parent)
    : EditOf(parent, {tr("New Case"), tr("Edit Case"), tr("Edit Case")}, caseCommand), PageControl1(new QTabWidget), frmAttatchments1(new TfrmAttatchments),
      PatientCard1(new TZVPatientAddressCard)
{
    helpContext = 124002;
    takesEveryNew = true;
    SetCanPasteLink(true);
    OfferVersion();
    SetMessageFlags(hfOthersUpdated | hfOthersNew | hfOthersDeleted | hfCaseBookModules);
    PageControl1->setObjectName("PageControl1");
    PageControl1->setDocumentMode(true);
    frmAttatchments1->setObjectName("frmAttatchments1");
    PageControl1->addTab(CasePage(), tr("Case"));
    QWidget *const planPage = PlanPage();
    PageControl1->addTab(planPage, tr("Plan"));
    PageControl1->addTab(ui::page(frmAttatchments1), tr("Linked attachments"));
    SetForm(PageControl1);

    on(PageControl1, &QTabWidget::currentChanged, this, [this, planPage] {
        if (PageControl1->currentWidget() == planPage)
            plan_->SetPlan(plan_->Plan(), 0);
    });
    on(frmAttatchments1, &TfrmAttatchments::OnOpenLink, this, [this](const QString &command) { ExecuteCommand(command); });
    on(frmAttatchments1, &TfrmAttatchments::OnLinksChanged, this, &TfrmCaseEdit::DataChanged);
    on(frmAttatchments1, &TfrmAttatchments::OnLinksPasted, this, [this] {
        if (!patient_)
            SetPatient(frmAttatchments1->patientID);
        DataChanged();
    });
}

QWidget *TfrmCaseEdit::CasePage()
{
    using namespace ui;
    lbCareLiables_ = new QListWidget;
    lbCareLiables_->setObjectName("lbCareLiables");
    btnAddCareliable_ = MakeButton("btnAddCareliable", tr("&Add..."), this, [this] { SelectCareProviders(); });
    btnDelCareLiable_ = MakeButton("btnDelCareLiable", tr("&Delete"), this, [this] { DeleteCareProvider(); });
    btnAddPatient_ = MakeButton("btnAddPatient", tr("Add..."), this, [this] {
        if (const PatientID chosen = ChoosePatient())
            SetPatient(chosen);
        (patient_ ? btnRemove_ : btnAddPatient_)->setFocus();
    });
    btnRemove_ = MakeButton("btnRemove", tr("Delete"), this, [this] {
        frmAttatchments1->ClearLinks();
        SetPatient(PatientID(-1));
        btnAddPatient_->setFocus();
    });
    btnClear_ = MakeButton("btnClear", tr("Clear"), this, [this] { ShowLinked({}); });
    rdoDiagnose_ = MakeField<QRadioButton>("rdoDiagnose", tr("Diagnose"));
    rdoHealthIssue_ = MakeField<QRadioButton>("rdoHealthIssue", tr("Health issue"));
    auto *const rdoGrpDiagnose = new QButtonGroup(this);
    rdoGrpDiagnose->addButton(rdoDiagnose_);
    rdoGrpDiagnose->addButton(rdoHealthIssue_);
    cmbDiagnoses_ = new DiagnosisCombo;
    cmbDiagnoses_->setObjectName("cmbDiagnoses");
    cmbDiagnoses_->setEditable(false);
    edtCode_ = MakeField<QLineEdit>("edtCode", {}, Wide::Code);
    edtText_ = MakeField<QLineEdit>("edtText", {}, Wide::Page);
    for (QLineEdit *const shown : {edtCode_, edtText_}) {
        shown->setReadOnly(true);
        shown->setFocusPolicy(Qt::ClickFocus);
    }
    PatientCard1->setObjectName("PatientCard1");
    PatientCard1->SetHideEmptyItems(true);
    PatientCard1->setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Preferred);
    InitPatientCard(PatientCard1);

    const auto status = [this](const char *name, int value) { return bind(name, TZVCaseData::StatusText(value), &Case::status, value); };
    const Item ended = status("rdoEnded", caseEnded);
    Item providers = WithButtons(lbCareLiables_, {btnAddCareliable_, btnDelCareLiable_});
    providers.caption = tr("Care providers(s):");
    QWidget *const form = page(
        row(bind("cmbCaseBook", tr("Casebook:"), &Case::caseBookID, Wide::LongChoice), bind("cmbCaseTypes", tr("Case types:"), &Case::type, Wide::LongChoice)),
        bind("edtName", tr("Name:"), &Case::name),
        line(tr("Status"), status("rdoActive", caseActive), status("rdoPending", casePending), ended),
        row(bind("calFrom", tr("From:"), &Case::startDate), bind("calTo", tr("To:"), &Case::endDate)),
        providers,
        line(tr("Patient:"), PatientCard1, column(btnAddPatient_, btnRemove_, stretch())),
        row(rdoDiagnose_, rdoHealthIssue_), row(cmbDiagnoses_, btnClear_),
        line(tr("Code:"), edtCode_), line(tr("Text:"), edtText_),
        bind("memComment", tr("Comment:"), &Case::comment));

    auto *const calTo = bind.FieldOf<TZVDropDownMonthCalendar>(&Case::endDate);
    auto *const cmbCaseTypes = bind.FieldOf<ChoiceBox>(&Case::type);
    auto *const edtName = bind.FieldOf<QLineEdit>(&Case::name);
    bind.FieldOf<TZVDropDownMonthCalendar>(&Case::startDate)->SetAllowEmpty(false);
    calTo->installEventFilter(this);
    on(static_cast<QRadioButton *>(ended.widget), &QRadioButton::toggled, this, [this, calTo](bool isEnded) {
        if (!IsIdle())
            return;
        const auto stored = FromRow<Case>(rows[cpCase]);
        if (!isEnded)
            calTo->Clear();             // a case that is opened again has not ended
        else if (Edited().endDate == stored.endDate || calTo->IsDateEmpty())        // who has typed a day means it
            calTo->SetDate(stored.status == caseEnded ? stored.endDate : Today());
    });
    on(cmbCaseTypes, &ChoiceBox::Settled, this, [=] { edtName->setText(cmbCaseTypes->currentText()); });
    on(cmbCaseTypes, &ChoiceBox::Picked, this, [edtName] { edtName->setFocus(Qt::TabFocusReason); });
    on(bind.FieldOf<ChoiceBox>(&Case::caseBookID), &ChoiceBox::Settled, this, &TfrmCaseEdit::LoadTemplates);
    on(rdoGrpDiagnose, &QButtonGroup::buttonToggled, this, [this](QAbstractButton *, bool isOn) {
        if (!isOn || !IsIdle())
            return;
        ShowLinked({});
        ShowDiagnosisPicker();
    });
    on(cmbDiagnoses_, &ChoiceBox::Picked, this, &TfrmCaseEdit::TakePicked);
    return form;
}

QWidget *TfrmCaseEdit::PlanPage()
{
    using namespace ui;
    const auto steps = [](const char *name, const char *what) { return new CaseStepList(name, what, CaseStepList::CaseSteps, tr("New..."), tr("Edit...")); };
    cboTemplates_ = MakeField<QComboBox>("cboTemplates", {}, Wide::LongChoice);
    plan_ = new CasePlanLists(this, steps("tlOccasion", "Occasion"), steps("tlActivity", "Activity"));
    plan_->editOccasion = [this](CaseStep &step) { return TZVNewOccasion(this).Edit(step); };
    plan_->editActivity = [this](CaseStep &step) { return TZVActivity(this, GetParty()->GetCaseBookID()).Edit(step); };
    plan_->onChange = [this](const CasePlanLists::Change &) { DataChanged(); };
    on(ChoiceBox::Of(cboTemplates_), &ChoiceBox::Picked, this, &TfrmCaseEdit::ApplyTemplate);
    return page(line(tr("Template:"), cboTemplates_), group(tr("&Occasion"), plan_->tlOccasion), group(tr("&Activity"), plan_->tlActivity));
}

bool TfrmCaseEdit::IsIn(ContainerKind kind) const
{
    return GetParty()->GetContainerKind() == kind;
}

void TfrmCaseEdit::FillChoices()
{
    FillChoice(bind.FieldOf<QComboBox>(&Case::type), Ask(&ICasePlan::GetCaseTypes), "TermName", "TermID");
    FillChoice(bind.FieldOf<QComboBox>(&Case::caseBookID), Ask(&IOccasionTemplate::GetTemplateJournalTypes, FrameData()->unitID, FrameData()->user.userID),
               "Name", "JournalTypeID");
}

Recordsets TfrmCaseEdit::NewRows()
{
    CaseRows made = Ask(&ICasePlan::GetNewCase);
    made[cpCase].Append();
    made[cpCase].Set("StartDate", Today());
    made[cpCase].Set("UnitID", FrameData()->unitID);
    made[cpCase].Set("PatientID", GetParty()->GetPatient().patientID);
    if (IsIn(ckCaseBook))
        made[cpCase].Set("JournalTypeID", GetParty()->GetCaseBookID());
    return {made.begin(), made.end()};
}

Recordsets TfrmCaseEdit::LoadRows()
{
    const CaseRows stored = Ask(&ICasePlan::GetCase, key.Text());
    return {stored.begin(), stored.end()};
}

void TfrmCaseEdit::ShowRows()
{
    const auto shown = FromRow<Case>(rows[cpCase]);
    auto *const cmbCaseBook = bind.FieldOf<QComboBox>(&Case::caseBookID), *const cmbCaseTypes = bind.FieldOf<QComboBox>(&Case::type);
    // What is not offered any more stays with the case that has it.
    if (shown.type && cmbCaseTypes->findData(shown.type.value) < 0)
        cmbCaseTypes->addItem(FrameData()->GetTerm(shown.type).termName, shown.type.value);
    if (shown.caseBookID && cmbCaseBook->findData(shown.caseBookID.value) < 0)
        cmbCaseBook->addItem(FrameData()->GetCaseBookName(shown.caseBookID), shown.caseBookID.value);
    EditOf::ShowRows();
    SetPatient(shown.patientID);
    plan_->SetPlan(ReadPlans(rows[cpOccasions], rows[cpActivities]).value(shown.id));
    LoadTemplates();

    for (Recordset provider = rows[cpCareProviders]; !provider.Eof(); provider.Next()) {
        const TZVPerson &user = FrameData()->GetUser(provider.Get<UserDataID>("UserDataID"));
        AddCareProvider(user.name, user.userID);
    }
    if (const TZVPerson &user = FrameData()->user; IsNew() && GetParty()->workFor.userID == user.userID)
        AddCareProvider(user.name, user.userID);
    for (Recordset link = rows[cpLinks]; !link.Eof(); link.Next())
        frmAttatchments1->Tree->AddLink({.caseBookID = link.Get<CaseBookID>("JournalTypeID"), .dataRowID = link.Get<DataRowID>("DataRowID"),
                                         .patientID = patient_, .moduleID = IntToModuleID(link.Int("ModuleID"))});

    (shown.healthIssue ? rdoHealthIssue_ : rdoDiagnose_)->setChecked(true);
    if (shown.healthIssue) {
        ShowLinked(shown.healthIssue, {}, Ask(&ICasePlan::GetHealthIssue, shown.healthIssue).Text("Name"));
    } else if (shown.diagnosis) {
        const Recordset diagnosis = Ask(&ICasePlan::GetDiagnosis, shown.diagnosis);
        ShowLinked(shown.diagnosis, diagnosis.Text("Code"), diagnosis.Text("Name"));
    }
    for (QWidget *const part : std::initializer_list<QWidget *>{rdoDiagnose_, rdoHealthIssue_, cmbDiagnoses_, btnClear_})
        part->setEnabled(IsIn(ckCaseBook));
    cmbCaseBook->setEnabled(!IsIn(ckCaseBook));
    if (IsIn(ckCaseBook))
        guarded(this, [this] { ShowDiagnosisPicker(); });       // who may not read health issues can still change the rest
    (IsIn(ckCaseBook) ? cmbCaseTypes : cmbCaseBook)->setFocus();
}

void TfrmCaseEdit::UpdateButtons()
{
    EditOf::UpdateButtons();
    frmAttatchments1->UpdateButtons();
    btnDelCareLiable_->setEnabled(lbCareLiables_->count());
    for (QPushButton *const button : {btnAddPatient_, btnRemove_})
        button->setVisible(IsIn(ckMyWork));
    btnAddPatient_->setEnabled(!patient_ && !frmAttatchments1->Tree->GetNodeCount());
    btnRemove_->setEnabled(patient_ && IsNew());                // the versions of a case are all about one patient
}

bool TfrmCaseEdit::eventFilter(QObject *object, QEvent *event)
{
    if (event->type() == QEvent::FocusOut && object->objectName() == "calTo")
        if (const auto reason = static_cast<QFocusEvent *>(event)->reason(); reason != Qt::PopupFocusReason && reason != Qt::ActiveWindowFocusReason)
            QMetaObject::invokeMethod(this, [this] { guarded(this, [this] { CheckDates(); }); }, Qt::QueuedConnection);     // when the field has read its text
    return EditOf::eventFilter(object, event);
}

void TfrmCaseEdit::CheckDates()
{
    auto *const calTo = bind.FieldOf<TZVDropDownMonthCalendar>(&Case::endDate);
    if (!isVisible() || calTo->IsDateEmpty() || bind.FieldOf<TZVDropDownMonthCalendar>(&Case::startDate)->GetDate() <= calTo->GetDate())
        return;
    calTo->Clear();
    MessageDlgDefault(tr("To date cant be earlier then from date"), mtInformation, mbOK);
}

void TfrmCaseEdit::LoadTemplates()
{
    cboTemplates_->clear();
    if (const CaseBookID caseBook = Edited().caseBookID)
        FillChoice(cboTemplates_, Ask(&IOccasionTemplate::GetTemplates, caseBook), "Name", "OccasionTemplateID");
}

void TfrmCaseEdit::ApplyTemplate()
{
    // What somebody has planned and noted is not to be had again.
    if (plan_->Plan() != untouched_
        && MessageDlgHelp(tr("The case has a plan already. Do you want to replace all its occasions by those of the template?"),
                          mtConfirmation, mbYes | mbNo, {}, mbNo) != mrYes)
        return LoadTemplates();
    const auto [occasions, activities] = Ask(&IOccasionTemplate::GetTemplate, ChosenNumber(cboTemplates_));
    plan_->SetPlan(untouched_ = ReadPlans(occasions, activities).value({}), 0);
    DataChanged();
}

void TfrmCaseEdit::SetPatient(PatientID patient)
{
    FillPatientCard(PatientCard1, patient ? FrameData()->LoadPatient(patient) : TZVPatient());
    frmAttatchments1->patientID = patient_ = patient ? patient : PatientID(-1);
    DataChanged();
}

void TfrmCaseEdit::PasteLinks(const TZVDataRowLinkList &links)
{
    EditOf::PasteLinks(links);
    frmAttatchments1->PasteLinks(links);
}

void TfrmCaseEdit::AddCareProvider(const QString &name, UserID user)
{
    (new QListWidgetItem(name, lbCareLiables_))->setData(Qt::UserRole, user.value);
    lbCareLiables_->setCurrentRow(0);
}

QList<std::pair<QString, UserID>> TfrmCaseEdit::CareProviders() const
{
    QList<std::pair<QString, UserID>> users;
    for (int i = 0; i < lbCareLiables_->count(); ++i)
        users.emplace_back(lbCareLiables_->item(i)->text(), UserID(lbCareLiables_->item(i)->data(Qt::UserRole).toInt()));
    return users;
}

void TfrmCaseEdit::SelectCareProviders()
{
    AddUsersDialog dialog(this, CareProviders(), true, tr("Select user"));
    if (dialog.ShowModal() != mrOk)
        return;
    lbCareLiables_->clear();
    for (const TZVSelectItem &user : dialog.GetSelectedUsers())
        AddCareProvider(user.name, UserID(user.value));
    DataChanged();
}

void TfrmCaseEdit::DeleteCareProvider()
{
    const int place = lbCareLiables_->currentRow();
    delete lbCareLiables_->takeItem(place);
    SecondClickGuard::CommandDone();
    lbCareLiables_->setCurrentRow(std::min(place, lbCareLiables_->count() - 1));
    btnAddCareliable_->setFocus();
    DataChanged();
}

// Who finds the diagnosis missing enters it, and comes back to the case.
void TfrmCaseEdit::Notify(int message, TModuleID sender, int value)
{
    EditOf::Notify(message, sender, value);
    if ((sender == miDiagnose || sender == miHealthIssue) && IsIn(ckCaseBook)
        && (message == amDataRowNew || message == amDataRowUpdated || message == amDataRowDeleted))
        ShowDiagnosisPicker();
}

void TfrmCaseEdit::ShowDiagnosisPicker()
{
    cmbDiagnoses_->Clear();
    if (rdoDiagnose_->isChecked())
        return cmbDiagnoses_->Load(PatientDiagnoses::Of(*GetParty(), &ICasePlan::GetPatientDiagnoses), tr("[Choose from patient diagnoses]"));
    cmbDiagnoses_->AddItem({.caption = tr("[Choose from patient Health issues]"), .kind = TPatDiaRec::Prompt});
    for (Recordset issue = AskOfPatient(*GetParty(), &IHealthIssue::GetPatientHealthIssues); !issue.Eof(); issue.Next())
        cmbDiagnoses_->AddItem({.date = issue.Text("StartDate").trimmed(), .name = issue.Text("Name").trimmed(),
                                .id = issue.Get<DataRowID>("DataRowID")});
}

void TfrmCaseEdit::TakePicked()
{
    const QList<TPatDiaRec> offered = cmbDiagnoses_->Items();
    if (const DataRowID picked = offered.value(cmbDiagnoses_->currentIndex()).id) {
        const auto diagnosis = std::ranges::find(offered, picked, &TPatDiaRec::id);         // a complement is stored with it, and has no number of its own
        ShowLinked(picked, diagnosis->code, diagnosis->name);
    }
    cmbDiagnoses_->setCurrentIndex(0);
}

void TfrmCaseEdit::ShowLinked(DataRowID id, const QString &code, const QString &text)
{
    linked_ = id;
    ui::SetFieldValue(edtCode_, code);
    ui::SetFieldValue(edtText_, text);
    DataChanged();
}

bool TfrmCaseEdit::MayBeSaved()
{
    const Case edited = Edited();
    const auto refuse = [this](QWidget *field, const QString &why) {
        PageControl1->setCurrentIndex(0);
        return ui::Refuse(field, why, mtInformation);
    };
    if (!patient_)
        return refuse(btnAddPatient_, tr("Select a patient before saving"));
    if (!edited.caseBookID)
        return refuse(bind.FieldOf(&Case::caseBookID), tr("Select a casebook before saving"));
    if (!edited.type)
        return refuse(bind.FieldOf(&Case::type), tr("Select a casetype before saving"));
    if (edited.name.isEmpty())
        return refuse(bind.FieldOf(&Case::name), tr("Select a casename before saving"));
    return lbCareLiables_->count() || refuse(btnAddCareliable_, tr("Select a care provider before saveing"));
}

void TfrmCaseEdit::WriteRows(Recordsets &copies)
{
    Case edited = Edited();
    edited.patientID = patient_;
    edited.diagnosis = rdoDiagnose_->isChecked() ? linked_ : DataRowID();
    edited.healthIssue = rdoHealthIssue_->isChecked() ? linked_ : DataRowID();
    Recordset &row = copies[cpCase];
    ToRow(edited, row);
    row.Set("CreatedBy", GetParty()->workFor.userDataID);
    row.Set("Created", GetParty()->GetDate());
    WritePlan(plan_->Plan(), copies[cpOccasions], copies[cpActivities]);

    Recordset &providers = copies[cpCareProviders];
    DeleteAllRecords(providers);
    for (const auto &[name, user] : CareProviders()) {
        providers.Append();
        providers.Set("UserDataID", FrameData()->GetUserByUserID(user).userDataID);
    }

    // A casebook is no link of its own here; one that was stored as such stays as long as it is shown.
    Recordset &links = copies[cpLinks], stored = rows[cpLinks];
    DeleteAllRecords(links);
    for (int index = -1; frmAttatchments1->NextLinkIndex(index);) {
        const TZVAttatchmentTree::NodeInfo node = frmAttatchments1->Tree->GetNodeInfo(index);
        if (!node.dataRowID && !stored.Locate("JournalTypeID;DataRowID", QVariantList{node.caseBookID.value, QVariant()}))
            continue;
        links.Append();
        links.Set("JournalTypeID", node.caseBookID);
        SetFieldAsVariant(links, "DataRowID", node.dataRowID.value, !node.dataRowID);
    }
}

std::optional<RowKey> TfrmCaseEdit::StoreRows(const Recordsets &copies)
{
    return RowKey(Ask(&ICasePlan::SaveCase, {copies[0], copies[1], copies[2], copies[3], copies[4]}));
}

#include "moc_case_edit.cpp"
