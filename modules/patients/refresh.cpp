#include "modules/patients/refresh.h"
#include "controls/imagelists.h"
#include "controls/layout.h"
#include "controls/paint.h"
#include "core/base/dates.h"
#include "core/session/colours.h"
#include "frames/addresses/selectzip.h"
#include "modules/patients/patientfacade.h"
#include "modules/patients/personal_page.h"

namespace {
enum Kind { Plain, YesNo, Date, Sex, FirstName, LastName, NameMark, Doctor, Unit, Comment };

QString XMLDate(DateTime date) { return date.IsEmpty() ? QString() : DateTimeToXMLDate(date); }

// As the user reads it.
QString Shown(int kind, const QString &raw)
{
    switch (kind) {
    case YesNo: return raw.isEmpty() ? QString() : XMLValue<bool>(raw) ? TRefreshUserData::tr("Yes") : TRefreshUserData::tr("No");
    case Date: return DateToDisplayString(false, DayFromXML(raw));
    case Sex: return raw == "M" ? TRefreshUserData::tr("Male") : raw == "F" ? TRefreshUserData::tr("Female") : QString();
    case FirstName: return SplitName(raw).second;
    case LastName: return SplitName(raw).first;
    case Doctor: return FrameData()->GetUserByUserID(UserID(raw.toInt())).name;
    case Unit: return FrameData()->GetUnit(UnitID(raw.toInt())).name;
    default: return raw;
    }
}

QString TextOf(const TXMLNode &node, const QString &element)
{
    return node && node.HasChild(element) ? node.Child(element).NodeText() : QString();
}

QString TermName(const Recordset &row, const char *field)
{
    return FrameData()->GetTerm(row.Get<TermID>(field)).termName;
}

// Fields that stand in the document under their own names.
void Write(const TXMLNode &node, const Recordset &row, const QStringList &fields)
{
    for (const QString &field : fields)
        node.Child(field).SetNodeText(row.Fields()[row.Field(field)].type == FieldType::Boolean ? XMLText(row.Bool(field))
                                      : row.Fields()[row.Field(field)].type == FieldType::DateTime ? XMLDate(row.Date(field)) : row.Text(field));
}

// A card has no town beside its postal code, and the former town does not belong to a new one.
void CompletePlace(const TXMLNode &offered, const TXMLNode &stored)
{
    TZVSelectZip place{.ZipCode = TextOf(offered, "ZipCode")};
    if (place.ZipCode.isEmpty() || offered.HasChild("City") || QString(place.ZipCode).remove(' ') == TextOf(stored, "ZipCode").remove(' '))
        return;
    place.Lookup();
    for (const auto &[element, text] : {std::pair("City", place.City), {"District", place.District}, {"State", place.State}, {"CityCode", place.CityCode},
                                        {"DistrictCode", place.DistrictCode}, {"StateCode", place.StateCode}})
        offered.Child(element).SetNodeText(text);
}

PatientAttributes::TXMLPatientAttributes StoredDocument(PatientID id)
{
    const auto document = NewPatientAttributes();
    const PatientAttributes::TXMLPatient patient = document.Patient();
    const Recordset row = LoadPatientRecord(id);
    Write(patient, row, {"Title", "Name", "CodeNumber", "BirthDate", "Sex", "PhoneNumber", "MobilePhone", "Email", "WorkPhone",
                         "BirthPlace", "Deceased", "DeceasedDate",
                         "Comment", "InterpreterNeeded"});
    patient.SetNameMark(row.Text("NMark"));
    patient.SetMartialStatus(TermName(row, "MartialStatusID"));
    patient.SetLanguage(TermName(row, "LanguageID"));
    patient.SetNationality(TermName(row, "NationalityID"));
    patient.SetFamilyDoctorStatus(TermName(row, "FDStatus"));
    patient.SetFamilyDoctorChanged(XMLDate(row.Date("FDChanged")));
    patient.Child("InternalFDUserID").SetNodeText(row.Text("FDUserID"));
    patient.Child("InternalFDUnitID").SetNodeText(row.Text("FDUnitID"));

    const QStringList place{"CareOf", "Address1", "Address2", "ZipCode", "City", "Country", "State"};
    Recordset addresses = LoadPatientAddresses(id);
    if (addresses.Locate("Domiciled", true))
        Write(patient.Address(), addresses, place + QStringList{"District", "CityCode", "StateCode", "DistrictCode"});
    Recordset relatives = LoadRelatives(id);
    for (relatives.First(); !relatives.Eof(); relatives.Next()) {
        const PatientAttributes::TXMLRelative relative = patient.Relative().Add();
        relative.Child("InternalRelativeID").SetNodeText(relatives.Text("RelativeID"));
        Write(relative, relatives, {"Name", "BirthDate", "CodeNumber", "Profession", "PhoneNumber", "MobilePhone", "Email", "WorkPhone",
                                    "Deceased", "DeceasedDate", "BirthPlace"});
        relative.SetRelativeType(TermName(relatives, "RelativeTypeID"));
        relative.SetLanguage(TermName(relatives, "LanguageID"));
        Write(relative.Address(), relatives, place);
    }
    Recordset systems = GetCodeTermList(), codes = GetPatientCodeList(id);
    for (systems.First(); !systems.Eof(); systems.Next()) {
        const PatientAttributes::TXMLCode code = patient.Code().Add();
        code.SetName(systems.Text("TermName"));
        if (codes.Locate("TermID", systems.Value("TermID")))
            code.SetValue(codes.Text("Code"));
    }
    return document;
}
}

// One compared value.
struct TRefreshUserData::Row {
    TZVTreeListRow *line;
    QString label, element;
    int kind;
    QString stored, offered;
    Target target;
    bool isUnknown = false;             // a term or code system that this clinic does not have
    bool isSilent = false;              // the other system tells nothing of it

    bool Differs() const { return !isSilent && !isUnknown && Shown(kind, stored) != Shown(kind, offered) && !(kind == Comment && stored.endsWith(offered)); }
};

// A relative of the other system, and the stored one that he is; without one he is new.
struct TRefreshUserData::Match {
    TZVTreeListRow *heading;
    PatientAttributes::TXMLRelative offered;
    TXMLNode stored;
    std::vector<Row *> rows;
};

PatientAttributes::TXMLPatientAttributes GetPatientAttributesFromServer(const QString &codeNumber)
{
    const QString text = codeNumber.isEmpty() ? QString() : Ask(&IGetPatient::GetOnlineRegisterPatient, codeNumber);
    return text.isEmpty() ? PatientAttributes::TXMLPatientAttributes() : GetPatientAttributes(LoadXMLText(text));
}

TZVPerson PersonIn(const PatientAttributes::TXMLPatientAttributes &data)
{
    TZVPerson person;
    person.name = TextOf(data.Patient(), "Name");
    person.codeNumber = TextOf(data.Patient(), "CodeNumber");
    person.birthDate = DayFromXML(TextOf(data.Patient(), "BirthDate"));
    person.sex = TextOf(data.Patient(), "Sex");
    return person;
}

void AddInternalFamilyDoctorIDs(const PatientAttributes::TXMLPatientAttributes &data)
{
    const PatientAttributes::TXMLPatient patient = data.Patient();
    const auto add = [&](auto find, const char *system, const char *code, const char *internal) {
        if (!patient.HasChild(code))
            return;
        if (const auto id = Ask(find, TextOf(patient, system), TextOf(patient, code)))
            patient.Child(internal).SetNodeText(QString::number(id.value));
    };
    add(&IEditPatient::FindFamilyDoctorUser, "FamilyDoctorCodeSystem", "FamilyDoctorCode", "InternalFDUserID");
    add(&IEditPatient::FindFamilyDoctorUnit, "FamilyDoctorUnitCodeSystem", "FamilyDoctorUnitCode", "InternalFDUnitID");
}

TRefreshUserData::TRefreshUserData(QWidget *owner, PatientID patient, const PatientAttributes::TXMLPatientAttributes &outside)
    : TZVStoredPosForm(owner, "frmRefreshUserData"), outside_(outside), merged_(StoredDocument(patient)), TreeList(new TZVTreeList)
{
    using namespace ui;
    setWindowTitle(tr("Update Patient data"));
    TreeList->setObjectName("TreeList");
    TreeList->AddColumn(tr("Type"), 150);
    TreeList->AddColumn({}, 24).SetImages(&ImageModule2().PatientAttributes_Actions16);
    TreeList->AddColumn(tr("Current patient value"), 180);
    TreeList->AddColumn(tr("Values from online register"), 180).SetAutoWidth(true);
    TreeList->SetOptions(tgoChecked);
    TreeList->SubTreeList->setProperty("blankTicks", true);
    TreeList->SubTreeList->SetSortByHeader(false);
    TreeList->SubTreeList->viewport()->installEventFilter(this);
    QPushButton *const btnUpdate = button("btnUpdate", tr("Update")), *const btnUncheckAll = button("btnUncheckAll", tr("Uncheck all")),
                *const btnCheckAll = button("btnCheckAll", tr("Check all"));
    auto *const sides = new QHBoxLayout;
    sides->addLayout(column(TreeList), 1);
    sides->addLayout(column(btnUpdate, btnUncheckAll, btnCheckAll, stretch()));
    setLayout(column(sides, ButtonRow({.helpName = nullptr})));
    on(btnUpdate, &QPushButton::clicked, this, &TRefreshUserData::Update);
    on(btnUncheckAll, &QPushButton::clicked, this, [this] { Tick(false); });
    on(btnCheckAll, &QPushButton::clicked, this, [this] { Tick(true); });
    on(TreeList->SubTreeList, &TZVCustomcxTreeList::RowDblClick, this, [](TZVTreeListRow *row) {
        if (row->GetCanCheck())
            row->SetChecked(!row->GetChecked());
    });
    on(TreeList->SubTreeList, &TZVCustomcxTreeList::ContextPopup, this, &TRefreshUserData::ShowMenu);
    if (!PositionRestored())
        resize(860, 600);
    if (!outside_)
        return;
    OKButton()->setEnabled(false);                           // what is ticked counts only after "Update"
    const UpdateLock lock(TreeList);
    AddInternalFamilyDoctorIDs(outside_);
    AddPatientRows();
    AddCodeRows();
    AddRelativeRows();
    TreeList->FullExpand();
}

TRefreshUserData::~TRefreshUserData() = default;

TZVTreeListRow *TRefreshUserData::Heading(int level, const QString &text)
{
    TZVTreeListRow *const row = TreeList->AddRow(level, true, text);
    row->SetRowKind(rkGroup);
    return row;
}

// Nothing when the other system does not tell this.
TRefreshUserData::Row *TRefreshUserData::AddRow(int level, const QString &label, const TXMLNode &outside, const char *element, const Target &target, int kind)
{
    const bool always = kind == FirstName || kind == LastName || kind == NameMark || kind == Doctor || kind == Unit;
    if (!always && (!outside || !outside.HasChild(element)))
        return nullptr;
    rows_.push_back(std::make_unique<Row>(Row{TreeList->AddRow(level, false, label), label, element, kind, TextOf(target(false), element),
                                              TextOf(outside, element), target}));
    // A date or sex that cannot be read says nothing either.
    const QString &offered = rows_.back()->offered;
    rows_.back()->isSilent = !outside.HasChild(element) || ((kind == Date || kind == Sex) && !offered.isEmpty() && Shown(kind, offered).isEmpty());
    ShowRow(*rows_.back());
    return rows_.back().get();
}

void TRefreshUserData::ShowRow(Row &row)
{
    row.line->GetCell(1)->SetImageIndex(row.isUnknown ? 4 : -1);
    row.line->GetCell(2)->SetText(Shown(row.kind, row.stored));
    row.line->GetCell(3)->SetText(Shown(row.kind, row.offered));
    row.line->SetCanCheck(!row.isUnknown && !row.isSilent);      // there is nothing to take over
    row.line->SetChecked(row.Differs());
    // What will change stored data stands out from what comes with a new relative.
    const TZVTreeListRow *const heading = row.line->GetParent();
    const auto relative = std::ranges::find(matches_, heading, &Match::heading);
    const bool isStored = relative == matches_.end() ? row.kind != FirstName && row.kind != NameMark && row.kind != Comment
                                                     : TextOf((*relative)->stored, "InternalRelativeID").toInt() > 0;
    for (const int column : {0, 2, 3})
        row.line->GetCell(column)->GetFont().color = row.Differs() && isStored ? FrameData()->Colors().Div().GetHighLightTextColor() : QColor();
}

void TRefreshUserData::AddPatientRows()
{
    const PatientAttributes::TXMLPatient offered = outside_.Patient();
    const Target patient = [this](bool) { return merged_.Patient(); };
    const Target address = [this](bool create) { return create || merged_.Patient().HasChild("Address") ? merged_.Patient().Address() : TXMLNode(); };
    const auto unlessKnown = [this](Row *row, const Recordset &terms) {
        if (!row || row->offered.isEmpty() || Recordset(terms).Locate("TermName", row->offered))
            return;
        row->isUnknown = true;
        ShowRow(*row);
    };
    Heading(0, tr("Patient data"));
    AddRow(1, tr("Title: "), offered, "Title", patient);
    AddRow(1, tr("Name:"), offered, "Name", patient, FirstName);
    AddRow(1, tr("Family name:"), offered, "Name", patient, LastName);
    AddRow(1, tr("Name mark:"), offered, "NameMark", patient, NameMark);
    AddRow(1, tr("Gender:"), offered, "Sex", patient, Sex);
    if (offered.HasChild("Address"))
        CompletePlace(offered.Address(), address(false));
    const std::pair<QString, const char *> places[] = {{tr("Care of:"), "CareOf"}, {tr("Address 1:"), "Address1"},
                                                       {tr("Address 2:"), "Address2"}, {tr("Zipcode:"), "ZipCode"},
        {tr("City:"), "City"}, {tr("Citycode:"), "CityCode"}, {tr("District:"), "District"}, {tr("Districtcode:"), "DistrictCode"}, {tr("State:"), "State"},
        {tr("Statecode:"), "StateCode"}, {tr("Country:"), "Country"}};
    for (const auto &[label, element] : places)
        AddRow(1, label, offered.HasChild("Address") ? offered.Address() : TXMLNode(), element, address);
    const std::pair<QString, const char *> phones[] = {{tr("BirthPlace:"), "BirthPlace"}, {tr("Phone number:"), "PhoneNumber"},
                                                       {tr("Mobile phone:"), "MobilePhone"},
        {tr("Work phone:"), "WorkPhone"}, {tr("Email:"), "Email"}};
    for (const auto &[label, element] : phones)
        AddRow(1, label, offered, element, patient);
    AddRow(1, tr("Deceased"), offered, "Deceased", patient, YesNo);
    AddRow(1, tr("DeceasedDate"), offered, "DeceasedDate", patient, Date);
    // A system that says nothing of a family doctor does not say that there is none.
    AddRow(1, tr("Family doctor:"), offered, "InternalFDUserID", patient, Doctor)->isSilent = TextOf(offered, "FamilyDoctorCode").isEmpty();
    ShowRow(*rows_.back());
    AddRow(1, tr("Unit:"), offered, "InternalFDUnitID", patient, Unit)->isSilent = TextOf(offered, "FamilyDoctorUnitCode").isEmpty();
    ShowRow(*rows_.back());
    unlessKnown(AddRow(1, tr("Status:"), offered, "FamilyDoctorStatus", patient), GetFamilyDoctorStatusList());
    AddRow(1, tr("Date:"), offered, "FamilyDoctorChanged", patient, Date);
    unlessKnown(AddRow(1, tr("Nationality:"), offered, "Nationality", patient), LoadNationalities());
    unlessKnown(AddRow(1, tr("Language:"), offered, "Language", patient), LoadLanguages());
    unlessKnown(AddRow(1, tr("Marital status:"), offered, "MartialStatus", patient), GetMaritalStatusList());
    AddRow(1, tr("Interpreter needed:"), offered, "InterpreterNeeded", patient, YesNo);
    AddRow(1, tr("Comment:"), offered, "Comment", patient, Comment);
}

void TRefreshUserData::AddCodeRows()
{
    const auto codes = outside_.Patient().Code();
    if (codes.Count())
        Heading(0, tr("Patient codes:"));
    for (const PatientAttributes::TXMLCode code : codes) {
        TXMLNode stored;
        for (const PatientAttributes::TXMLCode known : merged_.Patient().Code())
            if (!stored && known.Name() == code.Name())
                stored = known;
        if (Row *const row = AddRow(1, code.Name(), code, "Value", [stored](bool) { return stored; }); row && !stored) {
            row->isUnknown = true;
            ShowRow(*row);
        }
    }
}

void TRefreshUserData::AddRelativeRows()
{
    const auto relatives = outside_.Patient().Relative();
    if (relatives.Count())
        Heading(0, tr("Relative data"));
    for (const PatientAttributes::TXMLRelative relative : relatives) {
        matches_.push_back(std::make_unique<Match>(Match{Heading(1, {}), relative, {}, {}}));
        Match &match = *matches_.back();
        const Target self = [this, &match](bool create) {
            if (create && !match.stored) {
                match.stored = merged_.Patient().Relative().Add();
                match.stored.Child("InternalRelativeID").SetNodeText(QString::number(--newRelatives_));
            }
            return match.stored;
        };
        const Target address = [self](bool create) {
            const TXMLNode stored = self(create);
            return stored && (create || stored.HasChild("Address")) ? stored.Child("Address") : TXMLNode();
        };
        const auto add = [&](const QString &label, const TXMLNode &from, const char *element, const Target &target, int kind = Plain) {
            if (Row *const row = AddRow(2, label, from, element, target, kind))
                match.rows.push_back(row);
        };
        const std::tuple<QString, const char *, int> own[] = {{tr("Relative type:"), "RelativeType", Plain}, {tr("Name:"), "Name", Plain},
                                                              {tr("BirthDate:"), "BirthDate", Date},
            {tr("Relative ID:"), "CodeNumber", Plain}, {tr("Profession:"), "Profession", Plain}, {tr("Phone number:"), "PhoneNumber", Plain},
            {tr("Mobile phone:"), "MobilePhone", Plain}, {tr("Email:"), "Email", Plain}, {tr("Work phone:"), "WorkPhone", Plain},
            {tr("Language"), "Language", Plain},
            {tr("Deceased"), "Deceased", YesNo}, {tr("DeceasedDate"), "DeceasedDate", Date}};
        for (const auto &[label, element, kind] : own)
            add(label, relative, element, self, kind);
        const std::pair<QString, const char *> places[] = {{tr("CareOf:"), "CareOf"}, {tr("Address 1:"), "Address1"},
                                                           {tr("Address 2:"), "Address2"}, {tr("ZipCode:"), "ZipCode"},
            {tr("City:"), "City"}, {tr("Country:"), "Country"}, {tr("State:"), "State"}};
        for (const auto &[label, element] : places)
            add(label, relative.HasChild("Address") ? relative.Address() : TXMLNode(), element, address);
        TXMLNode same;
        for (const PatientAttributes::TXMLRelative known : merged_.Patient().Relative())
            if (const QString number = TextOf(known, "CodeNumber"); !number.isEmpty() && number == TextOf(relative, "CodeNumber"))
                same = known;
        Assign(match, same);
    }
}

void TRefreshUserData::Assign(Match &match, const TXMLNode &stored)
{
    match.stored = stored;
    match.heading->GetCell(0)->SetText(TextOf(match.offered, "RelativeType") + " - " + (stored ? tr("Match with: ") + TextOf(stored, "Name") : tr("No match")));
    for (Row *const row : match.rows) {
        row->stored = TextOf(row->target(false), row->element);
        ShowRow(*row);
    }
}

TRefreshUserData::Row *TRefreshUserData::RowOf(const TZVTreeListRow *line) const
{
    const auto found = std::find_if(rows_.begin(), rows_.end(), [&](const auto &row) { return row->line == line; });
    return found == rows_.end() ? nullptr : found->get();
}

void TRefreshUserData::Tick(bool on)
{
    for (const auto &row : rows_)
        row->line->SetChecked(on && row->line->GetCanCheck());
}

void TRefreshUserData::Update()
{
    QString lastName, firstName;
    bool isRenamed = false;
    for (const auto &row : rows_) {
        const bool isName = row->kind == FirstName || row->kind == LastName;
        if (row->line->GetChecked()) {
            row->stored = row->kind == Comment && !row->stored.isEmpty() ? row->stored.endsWith(row->offered) ? row->stored : row->stored + ' ' + row->offered : row->offered;
            isRenamed |= isName;
            if (!isName)
                row->target(true).Child(row->element).SetNodeText(row->stored);
        }
        if (row->kind == FirstName)
            firstName = Shown(FirstName, row->stored);
        else if (row->kind == LastName)
            lastName = Shown(LastName, row->stored);
    }
    if (isRenamed)
        merged_.Patient().SetName(lastName.isEmpty() || firstName.isEmpty() ? lastName + firstName : lastName + ", " + firstName);
    for (const auto &row : rows_)
        ShowRow(*row);
    updated_ = true;
    OKButton()->setEnabled(true);
}

// The user may know better which of the stored relatives is meant.
void TRefreshUserData::ShowMenu(const QPoint &at)
{
    const Row *const row = RowOf(TreeList->GetFocusedRow());
    const auto match = std::find_if(matches_.begin(), matches_.end(), [&](const auto &known) { return std::find(known->rows.begin(), known->rows.end(), row) != known->rows.end(); });
    if (!row || updated_ || match == matches_.end())
        return;
    QMenu menu;
    on(menu.addAction(tr("[none]")), &QAction::triggered, this, [&] { Assign(**match, {}); });
    for (const PatientAttributes::TXMLRelative known : merged_.Patient().Relative()) {
        QAction *const choice = menu.addAction(TextOf(known, "RelativeType") + ':' + TextOf(known, "Name"));
        choice->setEnabled(std::none_of(matches_.begin(), matches_.end(), [&](const auto &other) { return other->stored == known; }));
        on(choice, &QAction::triggered, this, [this, match, known] { Assign(**match, known); });
    }
    menu.exec(TreeList->SubTreeList->viewport()->mapToGlobal(at));
}

bool TRefreshUserData::eventFilter(QObject *viewport, QEvent *event)
{
    if (event->type() != QEvent::ToolTip)
        return false;
    const auto *const help = static_cast<QHelpEvent *>(event);
    const QModelIndex cell = TreeList->SubTreeList->indexAt(help->pos());
    const Row *const row = cell.isValid() ? RowOf(static_cast<TZVTreeListRow *>(cell.internalPointer())) : nullptr;
    if (!row || !row->isUnknown || cell.column() != 1)
        return false;
    const QString hint = row->element == "Value" ? tr("The codesystem \"%1\" des not exist. Add it to ZRKadmin.").arg(row->label)
                                                 : tr("The term \"%1\" does not exist. Add it to ZRKadmin.").arg(row->offered);
    QToolTip::showText(help->globalPos(), HintText(hint), TreeList);
    return true;
}

#include "moc_refresh.cpp"
