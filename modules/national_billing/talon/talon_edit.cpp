#include "modules/national_billing/talon/talon_edit.h"
#include "controls/fields/choicebox.h"
#include "controls/fields/monthcalendar.h"
#include "controls/fields/termeditors.h"
#include "controls/uihelpers.h"
#include "core/base/dates.h"
#include "core/facade/errors.h"
#include "formats/messages/modulemessage.h"
#include "frames/framediagnosis.h"
#include "frames/rowfilters.h"
#include "modules/national_billing/talon/talon_dialogs.h"

using namespace ui;

namespace {
enum { dcMain, dcComplication, dcCode, dcName };
enum { mcCount, mcCode, mcName };
enum { rsTalon, rsManipulations, rsGroups, rsDiagnoses };
constexpr int noReferral = 0;
constexpr const char *totalFields[] = {"VisitAll", "VisitPatientAll", "VisitDoctorAll"};
constexpr const char *emergencyFields[] = {"VisitPrimary", "VisitPatientPrimary", "VisitDoctorPrimary"};

TZVTreeList *MakeList(const char *name)
{
    auto *const list = new TZVTreeList;
    list->setObjectName(name);
    list->SubTreeList->SetSortByHeader(false);
    list->setFixedHeight(list->fontMetrics().height() * 6);
    return list;
}
}

TfrmTalonEdit::TfrmTalonEdit(QWidget *parent) : OfModule(parent, {tr("New Talon"), tr("Edit Talon"), tr("Edit Talon")}, talonCommand), pages_(new QTabWidget)
{
    helpContext = 130002;
    owner = RowOwner::Person;
    pages_->setDocumentMode(true);
    pages_->addTab(GeneralPage(), tr("General info"));
    pages_->addTab(AdditionalPage(), tr("Additional info"));
    SetForm(pages_);
    OfferVersion();
    ToolBar()->addSeparator();
    AddTool("btnPatInfo", tr("Patient info..."), "patientdata", [this] { Module().OpenPatientInfo(PatientOfTalon()); });

    auto *const changes = new Changes;
    changes->setParent(this);
    for (const CodeField &code : CodeFields())
        changes->Watch(code.box);
    for (const Contacts &kind : contacts_)
        changes->Watch(kind.total), changes->Watch(kind.emergency);
    for (QAbstractButton *const choice : referral_->buttons())
        changes->Watch(choice);
    for (QWidget *const field : QWidgetList{DateTalonStart, DateTalonEnd, EditCodeSender, ComboSpecialityCodeSender, EditUnitCodeSender, comment_})
        changes->Watch(field);
    on(changes, &Changes::Changed, this, &TfrmTalonEdit::DataChanged);
    for (TZVTreeList *const list : {cxTLDia, cxTLMani})
        on(list, &TZVTreeList::Modified, this, &TfrmTalonEdit::DataChanged);
    Events().SetOnNewWithData([this](TModuleID sender, const QString &xml) { AddDiagnosesFromMessage(sender, xml); });
}

QComboBox *TfrmTalonEdit::CodeBox(const char *name, const INameValue &codes, const QString &hint)
{
    QComboBox *const box = MakeCodeBox(name, codes);
    box->setToolTip(hint);
    return box;
}

QPushButton *TfrmTalonEdit::Button(const char *name, const QString &caption, std::function<void()> click)
{
    QPushButton *const made = button(name, caption);
    on(made, &QPushButton::clicked, this, [click] { click(); });
    return made;
}

QWidget *TfrmTalonEdit::GeneralPage()
{
    number_ = MakeField<QLabel>("lblNumber");
    ComboKPV_KODS = CodeBox("ComboKPV_KODS", CoTalonCodes::AssistanceTypeCodes(), tr("KPV_KODS"));
    ComboEpisode = CodeBox("ComboEpisode", CoTalonCodes::EpisodeCodes(), tr("Episode code"));
    DateTalonStart = MakeField<TZVDropDownMonthCalendar>("DateTalonStart");
    DateTalonStart->SetAllowEmpty(false);
    DateTalonEnd = MakeField<TZVDropDownMonthCalendar>("DateTalonEnd");
    DateTalonEnd->SetAllowEmpty(true);
    groupNames_ = MakeField<QLabel>("lblPatientGroups");

    cxTLDia = MakeList("cxTLDia");
    cxTLDia->AddColumn(tr("Main"), 40).SetInput(CellInput::Tick);
    cxTLDia->AddColumn(tr("Complication"), 40).SetInput(CellInput::Tick);
    cxTLDia->AddColumn(tr("Code"), 70).SetInput(CellInput::OfLength(10));
    cxTLDia->AddColumn(tr("Name"), 150).SetAutoWidth(true).SetInput(CellInput::OfLength(500));
    ClearNamesOfOthers(cxTLDia, dcCode, dcName);
    ButtonNewDiagnose = Button("ButtonNewDiagnose", tr("New"), [this] { ExecuteCommand(OpenFrameText(miDiagnose, mcNew, vsNew)); });
    QPushButton *const add = Button("ButtonAddDiagnose", tr("Add"), [this] { cxTLDia->EditCell(AddDiagnosis({}, {}), dcCode); });
    QPushButton *const remove = Button("ButtonDelDiagnose", tr("Remove"), [this] { RemoveRow(cxTLDia); });
    QPushButton *const find = Button("ButtonFindDiagnose", tr("Find"), [this] { FindPatientDiagnosis(); });

    cxTLMani = MakeList("cxTLMani");
    cxTLMani->AddColumn(tr("Count"), 50).SetAlignment(1).SetInput(CellInput::Masked("[1-9]\\d{0,2}"));
    cxTLMani->AddColumn(tr("Code"), 70);
    cxTLMani->AddColumn(tr("Name"), 150).SetAutoWidth(true);
    QPushButton *const addManipulation = Button("ButtonAddManiList", tr("Add"), [this] { SelectManipulations(); });
    QPushButton *const removeManipulation = Button("ButtonDelMani", tr("Remove"), [this] { RemoveRow(cxTLMani); });

    auto *const grid = new QGridLayout;
    grid->addWidget(new QLabel(tr("Total")), 0, 1);
    grid->addWidget(new QLabel(tr("Emergency")), 0, 2);
    grid->setRowStretch(4, 1);
    for (int type = 0; const QString &caption : {tr("in health care institution"), tr("home call"), tr("home call/done by medical reasons")}) {
        const QByteArray number = QByteArray::number(type);
        contacts_[type] = {MakeField<QSpinBox>("cxSpinContactType" + number), MakeField<QSpinBox>("cxSpinEmergency" + number)};
        grid->addWidget(new QLabel(caption), type + 1, 0);
        for (int column = 1; QSpinBox *const count : {contacts_[type].total, contacts_[type].emergency}) {
            count->setRange(0, 999);
            count->setAccessibleName(caption);
            grid->addWidget(count, type + 1, column++);
        }
        ++type;
    }

    QGroupBox *const manipulations = group(tr("Manipulations"), column(cxTLMani, row(addManipulation, removeManipulation, stretch())));
    manipulations->setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Preferred);
    QWidget *const general = page(
        line(tr("Number:"), number_), line(tr("KPV_KODS:"), ComboKPV_KODS), line(tr("Episode code:"), ComboEpisode),
        row(line(tr("Episode start date:"), DateTalonStart), line(tr("Episode end date:"), DateTalonEnd)),
        line(tr("Patient groups:"), groupNames_),
        group(tr("Diagnosis"), column(cxTLDia, row(ButtonNewDiagnose, add, remove, find, stretch()))),
        row(manipulations, group(tr("Contacts"), grid)), stretch());
    general->setObjectName("TabGeneral");
    return general;
}

QWidget *TfrmTalonEdit::AdditionalPage()
{
    ComboPayer = CodeBox("ComboPayer", CoTalonCodes::PayerCodes(), tr("Paying party"));
    ComboInsurance = CodeBox("ComboInsurance", CoTalonCodes::InsurerCodes(), tr("Insurance"));
    ComboTerritory = CodeBox("ComboTerritory", CoTalonCodes::TerritoryCodes(), tr("Territory code"));
    ComboSpecialityCode = CodeBox("ComboSpecialityCode", CoTalonCodes::SpecialityCodes(), tr("Speciality code"));
    ComboUnitType = CodeBox("ComboUnitType", CoTalonCodes::UnitTypeCodes(), tr("Unit type"));
    ApplyPayerRule(ComboPayer, ComboInsurance);
    referral_ = new QButtonGroup(this);
    const auto choice = [this](int type, const char *name, const QString &caption) {
        referral_->addButton(MakeField<QRadioButton>(name, caption), type);
        return referral_->button(type);
    };
    const Item kinds = row(choice(noReferral, "RadioNone", tr("None")), choice(1, "RadioOtherExamination", tr("Other examination")),
                           choice(2, "RadioSpecialist", tr("Specialist")), choice(3, "RadioHospital", tr("Hospital")), stretch());
    ComboSender = MakeField<QComboBox>("ComboSender", {}, Wide::Name);
    EditCodeSender = MakeField<QLineEdit>("EditCodeSender", {}, Wide::Choice);
    SetFieldSize(EditCodeSender, TTalonReferral::codeLength);
    ComboSpecialityCodeSender = MakeCodeBox("ComboSpecialityCodeSender", CoTalonCodes::SpecialityCodes(), true);
    EditUnitCodeSender = MakeField<QLineEdit>("EditUnitCodeSender", {}, Wide::Choice);
    SetFieldSize(EditUnitCodeSender, TTalonReferral::unitCodeLength);
    comment_ = MakeField<QPlainTextEdit>("memComment");
    on(ChoiceBox::Of(ComboSender), &ChoiceBox::Picked, this, [this] {
        const TTalonReferral sender = senders_.value(ComboSender->currentIndex());
        EditCodeSender->setText(sender.code);
        EditUnitCodeSender->setText(sender.unitCode);
        ChooseCode(ComboSpecialityCodeSender, sender.specialityCode);
    });

    const auto enable = [this] {                // what is written without a kind of referral would not be stored
        for (QWidget *const field : QWidgetList{ComboSender, EditCodeSender, ComboSpecialityCodeSender, EditUnitCodeSender})
            EnableWithCaption(field, referral_->checkedId() > noReferral);
    };
    on(referral_, &QButtonGroup::idToggled, this, enable);

    QWidget *const additional = page(
        group(tr("General information"), line(tr("Paying party:"), ComboPayer), line(tr("Insurance coding:"), ComboInsurance),
              line(tr("Territory code:"), ComboTerritory)),
        group(tr("Health care resource"), line(tr("Speciality code:"), ComboSpecialityCode), line(tr("Unit type:"), ComboUnitType)),
        group(tr("Referral"), kinds, line(tr("Alias:"), ComboSender), line(tr("Physician code:"), EditCodeSender),
              line(tr("Speciality code:"), ComboSpecialityCodeSender), line(tr("Unit code:"), EditUnitCodeSender)),
        line(tr("Comment:"), comment_));
    additional->setObjectName("TabAdditional");
    return additional;
}

QList<TfrmTalonEdit::CodeField> TfrmTalonEdit::CodeFields() const
{
    return {{ComboPayer, "PayerCode"}, {ComboInsurance, "InsurerCode"}, {ComboTerritory, "TerritoryCode"}, {ComboSpecialityCode, "SpecialityCode"},
            {ComboUnitType, "UnitType"}, {ComboEpisode, "EpisodeType"}, {ComboKPV_KODS, "AssistanceType"}};
}

void TfrmTalonEdit::InitFrame()
{
    OfModule::InitFrame();
    if (rows.isEmpty())
        return;
    SetMessageFlags(hfOthersNew | hfCaseBookModules | hfWhileInactive);
    CountContact();
    ComboKPV_KODS->setFocus();
    const QString question = tr("Patientinfo missing. Do you want to enter patient information now?");
    // The page is opened once this frame has its place, or it would lie behind it.
    if (attributes_.isEmpty() && MessageDlgHelp(question, mtConfirmation, mbYes | mbNo, {}, mbYes) == mrYes)
        QMetaObject::invokeMethod(this, [this] { guarded(this, [this] { Module().OpenPatientInfo(PatientOfTalon()); }); }, Qt::QueuedConnection);
}

void TfrmTalonEdit::FillChoices()
{
    settings_ = TZVTalonSettings::Of(GetParty()->workFor.userID);
    senders_ = TTalonReferral::Load(*TZVTalonSettings::OwnNode());
    for (const TTalonReferral &sender : std::as_const(senders_))
        ComboSender->addItem(sender.alias);
    ComboSender->setCurrentIndex(-1);
}

// A Talon stays with the registration under which it was begun, whichever casebook of the patient is open.
PatientID TfrmTalonEdit::PatientOfTalon() const
{
    return IsNew() ? GetParty()->GetPatient().patientID : rows[rsTalon].Get<PatientID>("PatientID");
}

bool TfrmTalonEdit::LoadPatientAttributes()
{
    const Recordset stored = Ask(&ITalonLv::GetPatientAttributes, PatientOfTalon());
    const QStringList read{stored.Text("PayerCode"), stored.Text("InsurerCode"), stored.Text("DistrictCode"), stored.Text("PatientGroup")};
    if (stored.IsEmpty() || attributes_ == read)
        return false;
    const bool isPaidOtherwise = std::exchange(attributes_, read).mid(0, 2) != read.mid(0, 2);       // else who was chosen pays for this visit
    if (isPaidOtherwise)
        ChooseCode(ComboPayer, stored.Text("PayerCode"));
    if (isPaidOtherwise && ComboInsurance->isEnabled())
        ChooseCode(ComboInsurance, stored.Text("InsurerCode"));
    ShowTerritory(stored.Text("DistrictCode"), PatientGroupsOf(stored.Text("PatientGroup")));
    return true;
}

void TfrmTalonEdit::ShowTerritory(const QString &territory, const QStringList &groups)
{
    ChooseCode(ComboTerritory, territory);
    QStringList names;
    groups_.clear();
    for (const QString &code : CoTalonCodes::PatientGroupCodes().GetValues())
        if (groups.contains(code)) {
            groups_ << code;
            names << CoTalonCodes::PatientGroupCodes().GetNameOfValue(code);
        }
    SetFieldValue(groupNames_, names.join('\n'));
}

// The editors of all patients hear of a saved page; one of another patient keeps what was chosen in it.
void TfrmTalonEdit::PrivateUpdate(int value)
{
    if (value == tuPatientAttributes && !rows.isEmpty() && LoadPatientAttributes())
        DataChanged();
}

void TfrmTalonEdit::SetHasFocus(bool on)
{
    OfModule::SetHasFocus(on);
    if (on)
        Module().WorkOn(this);
}

Recordsets TfrmTalonEdit::NewRows()
{
    const ITalonLv::Rows made = Ask(&ITalonLv::NewTalon);
    return {made.begin(), made.end()};
}

Recordsets TfrmTalonEdit::LoadRows()
{
    const ITalonLv::Rows read = Ask(&ITalonLv::GetTalon, key.Text(), FrameData()->unitID);
    return {read.begin(), read.end()};
}

void TfrmTalonEdit::ShowRows()
{
    if (!LoadPatientAttributes() && !IsNew()) {
        QStringList groups;
        for (Recordset stored = rows[rsGroups]; !stored.Eof(); stored.Next())
            groups << stored.Text("Code").trimmed();
        ShowTerritory(rows[rsTalon].Text("TerritoryCode"), groups);
    }
    number_->setVisible(!IsNew());
    if (IsNew())
        PrepareNewTalon();
    else
        LoadTalon();
}

void TfrmTalonEdit::PrepareNewTalon()
{
    DateTalonStart->SetDate(GetParty()->GetDate().Day());
    ComboKPV_KODS->setCurrentIndex(settings_.careType);
    ComboEpisode->setCurrentIndex(settings_.careReason);
    ComboSpecialityCode->setCurrentIndex(settings_.specCode);
    ComboUnitType->setCurrentIndex(settings_.unitType);
    referral_->button(noReferral)->setChecked(true);
    Recordset known = AskOfPatient(*GetParty(), &ITalonLv::GetPatientDiagnoses, 0, 0)[0];
    for (known.SetSort("MainDia DESC, Created DESC"); !known.Eof(); known.Next())
        if (known.Date("DataDate").Day() == GetParty()->GetDate().Day() && cxTLDia->FindRow(dcCode, known.Text("Code")) < 0)
            AddDiagnosis(known.Text("Code"), known.Text("Name"), known.Bool("MainDia"));
}

void TfrmTalonEdit::LoadTalon()
{
    const Recordset &talon = rows[rsTalon];
    number_->setText(talon.Text("Serie") + ' ' + talon.Text("Number"));
    DateTalonStart->SetDate(talon.Date("StartDate"));
    DateTalonEnd->SetDate(talon.Date("EndDate"));
    for (const auto &[box, field] : CodeFields())
        if (box != ComboTerritory && box->isEnabled())      // where the patient lives now, as his groups
            ChooseCode(box, talon.Text(field));
    AddDiagnosis(talon.Text("DiagnoseCode"), talon.Text("Diagnose"), true, talon.Bool("Complication"));
    for (Recordset further = rows[rsDiagnoses]; !further.Eof(); further.Next())
        AddDiagnosis(further.Text("Code"), further.Text("Name"), false, further.Bool("Complication"));
    for (Recordset done = rows[rsManipulations]; !done.Eof(); done.Next())
        AddManipulation(done.Text("Code"), done.Int("Count"));
    for (size_t type = 0; type < contacts_.size(); ++type) {
        contacts_[type].total->setValue(talon.Int(totalFields[type]));
        contacts_[type].emergency->setValue(talon.Int(emergencyFields[type]));
    }
    const int forwardType = talon.Text("ForwardType").toInt();
    if (QAbstractButton *const choice = referral_->button(forwardType))
        choice->setChecked(true);
    if (forwardType != noReferral) {
        EditCodeSender->setText(talon.Text("SubstituteCode"));
        ChooseCode(ComboSpecialityCodeSender, talon.Text("SubstituteSpecialityCode"));
        EditUnitCodeSender->setText(talon.Text("SubstituteUnitCode"));
    }
    SetFieldValue(comment_, talon.Text("Comment"));
}

// Who sees the patient after a colleague is asked to continue the Talon, too. A day has one visit.
bool TfrmTalonEdit::IsTodayCounted() const
{
    const auto visits = [](const Recordset &talon) {
        return std::accumulate(std::begin(totalFields), std::end(totalFields), 0, [&](int sum, const char *field) { return sum + talon.Int(field); });
    };
    int before = 1;             // the newest version of the days before
    for (Recordset version = Ask(&ITalonLv::GetTalonVersions, key.Text()); !version.Eof(); version.Next())
        if (version.Date("Created") < Today())
            before = std::max(before, version.Int("Version"));
    return visits(rows[rsTalon]) > visits(Ask(&ITalonLv::GetTalonVersion, key.Text(), before, FrameData()->unitID)[rsTalon]);
}

// The visit for which the Talon was opened. That of its first day is counted already.
void TfrmTalonEdit::CountContact()
{
    const TZVParamList params = Command().params;
    DateTime start;
    const bool continues = params.GetValue("Continue") == "Continue" && TryParseDate(params.GetValue("StartDate"), start)
                           && start.Day() != GetParty()->GetDate().Day() && !(GetParty()->GetDate().Day() == Today() && IsTodayCounted());
    const uint type = params.GetValue("ContactType").toUInt();
    if ((!IsNew() && !continues) || type >= contacts_.size())
        return;
    std::optional<Busy> untouched;
    if (IsNew())
        untouched.emplace(this);
    contacts_[type].total->setValue(contacts_[type].total->value() + 1);
    if (SettingToBool(params.GetValue("Emergency"), false))
        contacts_[type].emergency->setValue(contacts_[type].emergency->value() + 1);
}

TZVTreeListRow *TfrmTalonEdit::AddDiagnosis(const QString &code, const QString &name, bool isMain, bool complication)
{
    cxTLDia->CommitCell();
    TZVTreeListRow *const added = cxTLDia->AddRow();
    added->SetTicked(dcMain, isMain);
    added->SetTicked(dcComplication, complication);
    added->GetCell(dcCode)->SetText(code);
    added->GetCell(dcName)->SetText(name);
    DataChanged();
    return added;
}

void TfrmTalonEdit::AddManipulation(const QString &code, int count)
{
    cxTLMani->CommitCell();
    TZVTreeListRow *listed = cxTLMani->GetRow(cxTLMani->FindRow(mcCode, code));
    if (!listed) {
        listed = cxTLMani->AddRow();
        listed->GetCell(mcCode)->SetText(code);
        listed->GetCell(mcName)->SetText(CoTalonCodes::ManipulationCodes().GetNameOfValue(code));
    }
    listed->GetCell(mcCount)->SetText(QString::number(listed->GetText(mcCount).toInt() + count));
    DataChanged();
}

// A diagnosis that is both chronic and of this contact comes twice; the entry of the contact tells whether it is the main one.
void TfrmTalonEdit::AddDiagnosesFromMessage(TModuleID sender, const QString &xml)
{
    if (sender != miDiagnose || !Module().WorksOn(this))
        return;
    const auto message = GetXMLRoot<ModuleMessage::TXMLZRKModuleMessage>(LoadXMLText(xml), "ZRKModuleMessage");
    for (const ModuleMessage::TXMLDiagnose entry : message.Module().Diagnose())
        if (!(entry.ChronicDiagnose() && entry.ContactDiagnose()) && cxTLDia->FindRow(dcCode, entry.Code()) < 0)
            AddDiagnosis(entry.Code(), entry.Name(), entry.DiagnoseType() == "M");
}

void TfrmTalonEdit::FindPatientDiagnosis()
{
    TFormGetPatDia dialog(this);
    dialog.FrameDiagnosis1->SetNoDateInCombo(true);
    dialog.LoadDiagnoses(PatientDiagnoses::Of(*GetParty(), &ITalonLv::GetPatientDiagnoses));
    if (dialog.ShowModal() != mrOk)
        return;
    cxTLDia->SetSelectedRow(AddDiagnosis(dialog.FrameDiagnosis1->GetDiagnosisCode(), dialog.FrameDiagnosis1->GetDiagnosisText())->GetIndex());
    cxTLDia->setFocus();
}

void TfrmTalonEdit::SelectManipulations()
{
    TFormSelectManipulations dialog(this);
    if (dialog.ShowModal() == mrOk)
        for (const TZVTreeListRow *const ticked : dialog.lvManipulations->GetCheckedRows())
            AddManipulation(ticked->GetText(0), 1);
}

void TfrmTalonEdit::RemoveRow(TZVTreeList *list)
{
    if (list->GetSelectedRow() < 0)
        return;
    list->CancelCell();
    list->DeleteRow(list->GetSelectedRow());
    DataChanged();
}

bool TfrmTalonEdit::Refuse(QWidget *field, const QString &why)
{
    pages_->setCurrentIndex(pages_->widget(0)->isAncestorOf(field) ? 0 : 1);
    return ui::Refuse(field, why, mtWarning);
}

bool TfrmTalonEdit::ValidateTalon()
{
    if (referral_->checkedId() > noReferral) {
        if (EditCodeSender->text().trimmed().size() != TTalonReferral::codeLength)
            return Refuse(EditCodeSender, tr("Senders person code not valid. Must be 11 characters."));
        if (EditUnitCodeSender->text().trimmed().size() != TTalonReferral::unitCodeLength)
            return Refuse(EditUnitCodeSender, tr("Senders unit code not valid. Must be 9 characters."));
        if (ComboSpecialityCodeSender->currentIndex() <= 0)
            return Refuse(ComboSpecialityCodeSender, tr("Senders speciality code not selected"));
    }
    for (const CodeField &code : CodeFields())
        if (code.box->isEnabled() && code.box->currentIndex() <= 0)
            return Refuse(code.box, tr("Mandatory field %s is missing").replace("%s", code.box->toolTip()));

    int mains = 0, visits = 0;
    for (int i = 0; i < cxTLDia->GetRowCount(); ++i)
        mains += cxTLDia->GetRow(i)->GetTicked(dcMain);
    if (!mains)
        return Refuse(ButtonNewDiagnose, cxTLDia->GetRowCount() ? tr("Main Diagnois is missing") : tr("Mandatory field Diagnois is missing"));
    if (mains > 1)
        return Refuse(cxTLDia, tr("Only one Main Diagnois allowed"));

    if (!DateTalonEnd->IsDateEmpty() && DateTalonEnd->GetDate() < DateTalonStart->GetDate())
        return Refuse(DateTalonEnd, tr("The Talon ends before it begins."));
    for (const Contacts &kind : contacts_)
        visits += kind.total->value();
    const DateTime end = DateTalonEnd->IsDateEmpty() ? Today() : DateTalonEnd->GetDate();
    if (visits > DateTalonStart->GetDate().ToQDate().daysTo(end.ToQDate()) + 1)
        return Refuse(contacts_[tctInstitution].total, tr("Too many contacts. Only one per day allowed"));
    return true;
}

void TfrmTalonEdit::WriteRows(Recordsets &copies)
{
    Recordset &talon = copies[rsTalon];
    if (IsNew()) {
        talon.Set("PatientID", GetParty()->GetPatient().patientID);
        talon.Set("JournalTypeID", GetParty()->GetCaseBookID());
        talon.Set("UnitID", FrameData()->unitID);
        talon.Set("OwnedBy", GetParty()->workFor.userDataID);
        talon.Set("Serie", TZVTalonSettings::Of(GetParty()->workFor.userID).userSerie);
    }
    talon.Set("StartDate", DateTalonStart->GetDate());
    // Closing a Talon makes no new version: an editor that was open meanwhile must not open it again.
    if (const DateTime end = DateOrEmpty(DateTalonEnd); end != talon.Date("EndDate"))
        talon.Set("EndDate", end);
    for (const auto &[box, field] : CodeFields())
        SetFieldAsString(talon, field, box->isEnabled() ? ChosenCode(box) : QString(), true);
    for (size_t type = 0; type < contacts_.size(); ++type) {
        talon.Set(totalFields[type], contacts_[type].total->value());
        talon.Set(emergencyFields[type], contacts_[type].emergency->value());
    }
    const int forwardType = std::max(referral_->checkedId(), noReferral);
    talon.Set("ForwardType", QString::number(forwardType));
    for (const auto &[field, text] : {std::pair("SubstituteCode", EditCodeSender->text()), {"SubstituteUnitCode", EditUnitCodeSender->text()},
                                      {"SubstituteSpecialityCode", ChosenCode(ComboSpecialityCodeSender)}})
        SetFieldAsString(talon, field, forwardType == noReferral ? QString() : text, true);
    talon.Set("Comment", FieldText(comment_));

    for (const int below : {rsManipulations, rsGroups, rsDiagnoses})
        copies[below] = Recordset(copies[below].Fields());
    const auto append = [&](int below, const QVariantMap &fields) {
        copies[below].Append();
        for (auto field = fields.begin(); field != fields.end(); ++field)
            copies[below].Set(field.key(), field.value());
        copies[below].Post();
    };
    for (int i = 0; const TZVTreeListRow *const done = cxTLMani->GetRow(i); ++i)
        append(rsManipulations, {{"Code", done->GetText(mcCode)}, {"Count", std::max(1, done->GetText(mcCount).toInt())}});
    for (const QString &code : std::as_const(groups_))
        append(rsGroups, {{"Code", code}});
    for (int i = 0; const TZVTreeListRow *const diagnosis = cxTLDia->GetRow(i); ++i)
        if (diagnosis->GetTicked(dcMain)) {
            talon.Set("DiagnoseCode", diagnosis->GetText(dcCode));
            talon.Set("Diagnose", diagnosis->GetText(dcName));
            talon.Set("Complication", diagnosis->GetTicked(dcComplication));
        } else {
            append(rsDiagnoses, {{"Code", diagnosis->GetText(dcCode)}, {"Name", diagnosis->GetText(dcName)},
                                 {"Complication", diagnosis->GetTicked(dcComplication)}});
        }
}

std::optional<RowKey> TfrmTalonEdit::StoreRows(const Recordsets &copies)
{
    std::optional<RowKey> stored;
    const auto save = [&](int serialNumber) {
        TZVTalonData::Unrefused([&] {
            const ToldAgency told(key.Text());
            stored = RowKey(Ask(&ITalonLv::SaveTalon, copies[rsTalon], copies[rsManipulations], copies[rsGroups], copies[rsDiagnoses], serialNumber));
            guarded(this, [&] { told.Tell(); });
        });
        return stored;
    };
    try {
        return save(0);
    } catch (const FacadeError &error) {
        if (error.Number() != erNumberNotStated)
            throw;
    }
    bool isGiven = false, isNumber = false;
    const int serialNumber = QInputDialog::getText(this, tr("Serial Number"), tr("Enter your new serial number."), QLineEdit::Normal, "0",
                                                   &isGiven).toInt(&isNumber);
    if (isGiven && !isNumber)
        MessageDlgDefault(tr("Only numbers allowed."), mtWarning, mbOK);
    return isGiven && serialNumber > 0 ? save(serialNumber) : std::nullopt;
}

void TfrmTalonEdit::Announce(bool isNew)
{
    OfModule::Announce(isNew);
    TZVTalonData::AnnounceChange();
}

#include "moc_talon_edit.cpp"
