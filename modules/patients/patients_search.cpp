#include "modules/patients/patients_search.h"
#include "controls/fields/numberfield.h"
#include "controls/imagelists.h"
#include "controls/lists/fillanew.h"
#include "controls/previewslide.h"
#include "controls/richtext/richpreview.h"
#include "core/session/likeness.h"
#include "core/session/party.h"
#include "framework/modulesettings.h"
#include "modules/patients/birthdateedit.h"
#include "modules/patients/patientfacade.h"
#include "modules/patients/patients_data.h"
#include "modules/patients/patients_settings.h"
#include "modules/patients/refresh.h"
#include "shell/patients/patientpreview.h"
#include "shell/patients/registerpatient.h"

namespace {
TzvPatRec RecordOf(const TZVPerson &person)
{
    return {.ID = person.patientID, .caption = person.GetCodeNumberText(), .name = person.name};
}

TzvPatList OpenPatients()
{
    TzvPatList open;
    for (IFramesetContainer *const container : FrameData()->GetContainers().mid(1)) {
        const TZVParty &party = *container->GetParty();
        TzvPatRec record = RecordOf(party.GetPatient());
        record.State = container->HasUnsavedChanges() ? risEditing : risOpen;
        record.caseBookID = party.GetCaseBookID();
        record.text = record.caseBookID == patientAdministration ? "< " + TfrmPatientattributesGetPatient::tr("Patientadministration") + " >"
                                                                 : FrameData()->GetCaseBookName(record.caseBookID);
        open.push_back(record);
    }
    return open;
}

// By number, else by name and birth date, else the first of all.
Recordset SearchPatientList(const QString &codeNumber, const QString &name, DateTime birthDate, int limit)
{
    const WaitCursor wait;
    if (!codeNumber.isEmpty())
        return FindPatientsByCodeNumber(codeNumber);
    if (!name.isEmpty() || !birthDate.IsEmpty())
        return Ask(&IGetPatient::SearchPatients, name, birthDate, limit);
    return Ask(&IEditPatient::GetPatientList);
}

void AddFound(Recordset &list, const Recordset &patient)
{
    QVariantList row;
    for (const FieldDef &field : list.Fields())
        row << patient.Value(field.name);
    list.AddRow(row);
}
}

TzvPatList FillPatList(Recordset rows)
{
    TzvPatList list;
    for (rows.First(); !rows.Eof(); rows.Next()) {
        TzvPatRec record = RecordOf(TZVPerson::FromRow(rows));
        if (rows.Bool("DoubleReg"))
            record.State = risDoubleReg;
        if (rows.HasField(u"Created")) {
            const DateTime created = rows.Date("Created");
            record.text = created.Day() == Today() ? TimeToShortString(created) : DateToDisplayString(false, created);
        }
        list.push_back(record);
    }
    return list;
}

TfrmPatientattributesGetPatient::TfrmPatientattributesGetPatient(QWidget *parent)
    : OfModule(parent), edtIDcode(new QLineEdit), edtName(new QLineEdit), spinhits(new QLineEdit("0")), edtBirthDate(new BirthDateEdit("edtBirthDate")),
      ImageViewer(new QLabel), btnSearch(ui::button("btnSearch", tr("&Search"))), btnRegNewPat(ui::button("btnRegNewPat", tr("&Register new"))),
      btnRefresh(ui::button("btnRefresh", tr("Refresh"))), rdoPrevPatients(new QRadioButton(tr("Pr&evious patients"))),
      rdoOpenPatients(new QRadioButton(tr("&Open casebooks"))), TreeList(new TZVTreeList), preview_(new TfrmPreViewRich),
      slide_(new TZVPreViewSlide(ScrollPreview(preview_)))
{
    using namespace ui;
    setWindowTitle(tr("&Patient"));
    helpContext = 104001;
    const std::pair<QWidget *, const char *> names[] = {{edtIDcode, "edtIDcode"}, {edtName, "edtName"}, {spinhits, "spinhits"}, {ImageViewer, "ImageViewer"},
                                                        {rdoPrevPatients, "rdoPrevPatients"}, {rdoOpenPatients, "rdoOpenPatients"}, {TreeList, "TreeList"}};
    for (const auto &[widget, name] : names)
        widget->setObjectName(name);
    edtIDcode->setMaximumWidth(int(Wide::Choice));
    edtName->setMaximumWidth(int(Wide::Name));
    spinhits->setMaximumWidth(int(Wide::Number));
    SetMask(spinhits, "\\d{0,4}");
    grpPatient_ = group(tr("Patient"), line(tr("Patient &ID:"), edtIDcode, ImageViewer), line(tr("&Date of birth:"), edtBirthDate),
                        line(tr("&Name:"), edtName, btnSearch, btnRegNewPat));
    grpList_ = group(tr("&List of patients"), row(rdoPrevPatients, rdoOpenPatients), line(tr("Max number of rows:"), spinhits, btnRefresh), TreeList, slide_);
    setLayout(column(grpPatient_, grpList_));
    slide_->SetAutoHeight(40, 80);      // as on the pages beside it: the telephone number is in sight
    btnSearch->setEnabled(false);
    btnRegNewPat->setEnabled(false);
    btnRefresh->setEnabled(false);
    TreeList->SetImages(&ImageModule2().PatientList16);
    rows_ = std::make_unique<RowModel<TzvPatRec>>(TreeList, QList<Column<TzvPatRec>>{
        Column<TzvPatRec>("state", {}, 35, &TzvPatRec::State,
                          [](const TzvPatRec &) { return QString(); }).Images(&ImageModule2().PatientList16,
                                                                              [](const TzvPatRec &r) { return int(r.State); }),
        {"caption", tr("PatientID"), 100, &TzvPatRec::caption},
        Column<TzvPatRec>("name", tr("Name"), 129, &TzvPatRec::name).AutoWidth(),
        {"text", tr("Casebook"), 100, &TzvPatRec::text}}, &TzvPatRec::ID);

    for (QLineEdit *const field : {edtIDcode, static_cast<QLineEdit *>(edtBirthDate), edtName}) {
        field->installEventFilter(this);
        on(field, &QLineEdit::textEdited, this, [this] {
            patientData = {};           // what another system knows belongs to the patient it has named, and to nobody else
            SetMode(mode_);
        });
    }
    on(btnSearch, &QPushButton::clicked, this, &TfrmPatientattributesGetPatient::FindPatients);
    on(btnRefresh, &QPushButton::clicked, this, &TfrmPatientattributesGetPatient::FindPatients);
    on(btnRegNewPat, &QPushButton::clicked, this, [this] { Register(DescribedPatient()); });
    on(rdoPrevPatients, &QRadioButton::clicked, this, [this] {
        ProposeCaseBook(CaseBookID(-1));
        ShowPreviousPatients();
        Changed();
    });
    on(rdoOpenPatients, &QRadioButton::clicked, this, &TfrmPatientattributesGetPatient::ShowOpenPatients);
    for (QRadioButton *const choice : {rdoPrevPatients, rdoOpenPatients})
        choice->installEventFilter(this);
    const TZVCustomcxTreeList *const list = TreeList->SubTreeList;
    on(list, &TZVCustomcxTreeList::ColumnHeaderClick, this, [list] { list->selectionModel()->clear(); });
    on(list, &TZVCustomcxTreeList::Enter, this, [this] { SetEnterSearches(false); });
    on(list, &TZVCustomcxTreeList::KeyDown, this, &TfrmPatientattributesGetPatient::SearchAnew);
    on(list, &TZVCustomcxTreeList::FocusedNodeChanged, this, &TfrmPatientattributesGetPatient::ReadRow);
    on(list, &TZVCustomcxTreeList::RowDblClick, this, [this] { SetConfirmed(IsSelectionValid()); });
    TreeList->SubTreeList->SetSelectRowTimer(true);
    on(list, &TZVCustomcxTreeList::SelectRow, this, &TfrmPatientattributesGetPatient::FillPreview);
    on(slide_, &TZVPreViewSlide::ChangeState, this, &TfrmPatientattributesGetPatient::FillPreview);
}

TfrmPatientattributesGetPatient::~TfrmPatientattributesGetPatient()
{
    if (IsActivated())
        guarded(nullptr, [this] { TfrmPatientattributesGetPatient::Deactivate(); });
}

void TfrmPatientattributesGetPatient::Activate()
{
    const bool first = !IsActivated();
    TZVGetPatientFrame::Activate();
    if (!first)
        return;
    const auto settings = ModuleSettings(miPatAttributes).Read<TZVPatientAttribSettings>();
    spinhits->setText(QString::number(settings.defaultSearchNumber));
    slide_->PreViewButton->SetMiniMized(settings.preView);
    openPatients_ = OpenPatients();
    openPatients_.empty() ? ShowPreviousPatients() : ShowOpenPatients();
    QLineEdit *const fields[] = {edtIDcode, edtBirthDate, edtName};
    fields[qBound(0, settings.defaultFocus, 2)]->setFocus();
    UpdateSearchState();
}

void TfrmPatientattributesGetPatient::Deactivate()
{
    if (!FrameData())
        return;
    auto settings = ModuleSettings(miPatAttributes).Read<TZVPatientAttribSettings>();
    settings.preView = slide_->PreViewButton->GetMiniMized();
    ModuleSettings(miPatAttributes).Write(settings);
}

void TfrmPatientattributesGetPatient::Search()
{
    if (patientData)
        TakePatientData();
    else
        edtIDcode->setText(searchText);
    if (mode_ == ByCodeNumber)
        edtIDcode->setFocus();
    UpdateSearchState();
    if (btnSearch->isEnabled())
        FindPatients();
}

// A number that can be used decides what is searched for, else the birth date, else the name.
void TfrmPatientattributesGetPatient::TakePatientData()
{
    const PatientAttributes::TXMLPatient patient = patientData.Patient();
    QString cleaned;
    if (Module().CodeNumbers.MatchKind(patient.CodeNumber(), cleaned))
        edtIDcode->setText(patient.CodeNumber());
    edtBirthDate->SetDate(DayFromXML(patient.BirthDate()));
    edtName->setText(patient.Name());
    QLineEdit *const field = !edtIDcode->text().isEmpty() ? edtIDcode : !edtBirthDate->IsBlank() ? edtBirthDate : edtName;
    field->setFocus();
    mode_ = field == edtIDcode ? ByCodeNumber : ByName;
}

bool TfrmPatientattributesGetPatient::eventFilter(QObject *field, QEvent *event)
{
    // Who chooses a list by its letter goes on in it.
    if (auto *const choice = qobject_cast<QRadioButton *>(field)) {
        if (event->type() != QEvent::Shortcut || static_cast<QShortcutEvent *>(event)->isAmbiguous())
            return false;
        choice->click();
        TreeList->SubTreeList->setFocus();
        TreeList->SelectFirstRow();
        return true;
    }
    if (event->type() == QEvent::FocusIn)
        guarded(this, [&] { SetMode(field == edtIDcode ? ByCodeNumber : ByName); });
    const int key = event->type() == QEvent::KeyPress ? static_cast<QKeyEvent *>(event)->key() : 0;
    QLineEdit *const typed = field == edtIDcode ? edtIDcode : edtBirthDate;
    if ((key != Qt::Key_Return && key != Qt::Key_Enter) || btnSearch->isEnabled() || searched_ || typed->text().trimmed().isEmpty())
        return false;
    QString fault = typed == edtIDcode ? tr("Invalid patient ID") : tr("Invalide birthdate");
    if (typed == edtIDcode && !typed->text().contains(QRegularExpression("\\d")))
        fault += "\r\n" + tr("A name is typed at \"Name:\".");
    MessageDlgDefault(fault, mtError, mbOK);
    ui::Refuse(typed);
    edtIDcode->setToolTip(Module().CodeNumbers.Hint());
    return true;
}

// Who searches again has chosen nobody.
void TfrmPatientattributesGetPatient::SetMode(Mode mode)
{
    mode_ = mode;
    searched_ = false;
    TreeList->SubTreeList->selectionModel()->clear();
    SetEnterSearches(true);
    UpdateSearchState();
}

// After a search the list has the keyboard. What is typed or pasted next is meant for another patient, and Enter would take the one who was found.
void TfrmPatientattributesGetPatient::SearchAnew(QKeyEvent *event)
{
    const bool isPaste = event->matches(QKeySequence::Paste);
    const QString typed = isPaste ? QGuiApplication::clipboard()->text().trimmed() : event->text();
    if (typed.isEmpty() || !typed[0].isLetterOrNumber() || (!isPaste && event->modifiers() & (Qt::ControlModifier | Qt::AltModifier)))
        return;
    QLineEdit *const field = typed[0].isDigit() ? edtIDcode : edtName;
    if (field == edtName)
        edtBirthDate->SetDate({});      // the former patient's
    field->setFocus();
    field->selectAll();
    QApplication::sendEvent(field, event);
}

// Otherwise Enter in a search field would take the patient that it has just found.
void TfrmPatientattributesGetPatient::SetEnterSearches(bool on)
{
    if (on && !btnSearch->isDefault())
        for (QPushButton *const button : window()->findChildren<QPushButton *>())
            if (button->isDefault())
                usualDefault_ = button;
    if (on)
        btnSearch->setDefault(true);
    else if (usualDefault_)
        usualDefault_->setDefault(true);
}

void TfrmPatientattributesGetPatient::UpdateSearchState()
{
    QString cleaned;
    const auto *const kind = mode_ == ByCodeNumber ? Module().CodeNumbers.MatchKind(edtIDcode->text(), cleaned) : nullptr;
    grpPatient_->setTitle(kind ? tr("Patient - Search for %1").arg(kind->Name) : tr("Patient"));
    ImageViewer->setPixmap(Icon(kind ? "codenumberkind" : "codenumber").pixmap(16));
    ImageViewer->setVisible(mode_ == ByCodeNumber && !edtIDcode->text().isEmpty());
    const bool canSearch = mode_ == ByCodeNumber ? kind != nullptr : edtBirthDate->IsBlank() ? !edtName->text().trimmed().isEmpty() : !edtBirthDate->GetDate().IsEmpty();
    btnSearch->setEnabled(canSearch && !searched_);
    for (QLineEdit *const field : {edtIDcode, static_cast<QLineEdit *>(edtBirthDate), edtName})        // quiet: not searched for
        ui::CaptionOf(field)->setForegroundRole((field == edtIDcode) == (mode_ == ByCodeNumber) ? QPalette::WindowText : QPalette::PlaceholderText);
    const bool ownList = rdoPrevPatients->isChecked() || rdoOpenPatients->isChecked();
    spinhits->setEnabled(!ownList);
    btnRefresh->setEnabled(!ownList);
}

void TfrmPatientattributesGetPatient::ShowList(const QString &lastColumn, const std::function<TzvPatList()> &read)
{
    grpList_->setTitle(tr("&List of patients"));
    TreeList->GetColumn(3)->SetCaption(lastColumn);
    FindAnew(*TreeList, [&] { rows_->Load(read()); });
    TreeList->FitColumns();
}

void TfrmPatientattributesGetPatient::ShowOpenPatients()
{
    rdoOpenPatients->setChecked(true);
    ShowList(tr("Casebook"), [this] { return openPatients_; });
    UpdateSearchState();
}

void TfrmPatientattributesGetPatient::ShowPreviousPatients()
{
    rdoPrevPatients->setChecked(true);
    ShowList(tr("Date"), [this] {
        if (!previousPatients_)
            previousPatients_ = FillPatList(LoadRecentPatients());
        return *previousPatients_;
    });
    UpdateSearchState();
}

void TfrmPatientattributesGetPatient::FindPatients()
{
    if (mode_ == ByCodeNumber ? edtIDcode->text().trimmed().isEmpty() : edtName->text().trimmed().isEmpty() && edtBirthDate->IsBlank())
        return;
    QString codeNumber;
    if (mode_ == ByCodeNumber)
        Module().CodeNumbers.MatchKind(edtIDcode->text(), codeNumber);
    const DateTime birthDate = mode_ == ByCodeNumber ? EmptyDate : edtBirthDate->GetDate();
    const QString name = mode_ == ByName ? edtName->text().trimmed() : QString();
    if (spinhits->text().isEmpty())
        spinhits->setText("50");
    const int limit = spinhits->text().toInt();
    for (QRadioButton *const choice : {rdoPrevPatients, rdoOpenPatients}) {
        choice->setAutoExclusive(false);
        choice->setChecked(false);
        choice->setAutoExclusive(true);
    }
    searched_ = false;
    btnRegNewPat->setEnabled(false);                    // nobody knows yet whether the patient is here
    UpdateSearchState();
    Recordset found;
    std::optional<TZVPatientList::Offer> others;
    ShowList({}, [&] {
        found = !patientData || !codeNumber.isEmpty() ? SearchPatientList(codeNumber, name, birthDate, limit)
              : WithNamesakes(birthDate.IsEmpty() ? LoadPatientsByBirthDate({}) : SearchPatientList({}, {}, birthDate, limit));
        if (found.IsEmpty() && !codeNumber.isEmpty())
            others = FindOthers(codeNumber);
        TzvPatList list = FillPatList(found);
        for (TzvPatRec &record : list)
            if (record.State == risNormal && std::ranges::count(openPatients_, record.ID, &TzvPatRec::ID))
                record.State = risOpen;
        return list;
    });
    const int count = found.RecordCount(), total = qMax(count, found.Int("TotalNumberOfPatients"));
    grpList_->setTitle("  " + tr("List of patients - %1 patients rendered of total %2").arg(count).arg(total) + "  ");
    searched_ = true;
    btnRegNewPat->setEnabled(mode_ != ByCodeNumber || (!codeNumber.isEmpty() && !count));
    UpdateSearchState();
    if (count) {
        TreeList->setFocus();
        TreeList->SubTreeList->setFocus();
        if (total > count)                      // somebody who is not listed may be meant
            rows_->Select({});
        else if (patientData || count > 1)      // of several only who is named: Enter pressed twice would open the casebook of the first
            rows_->Select(FindNamed(PersonIn(DescribedPatient()), found));
        else if (GetCaseBookID() != CaseBookID(-1))
            TreeList->SelectFirstRow();
    } else {
        // Not "Register new": Enter pressed on and on would register a mistyped name, or somebody who is here under another one.
        (mode_ == ByCodeNumber ? edtIDcode : edtName)->setFocus();
        if (others)
            OfferOthers(*others);
    }
}

// The birth date in a message may be wrong, so those with its name follow those who were born on that day. These come first: a common name would
// hide who is registered under another one.
Recordset TfrmPatientattributesGetPatient::WithNamesakes(Recordset born) const
{
    TZVPerson named;
    named.name = edtName->text().simplified();
    const bool isSurnameOnly = !named.name.contains(' ');
    if (!patientData || named.name.isEmpty() || (isSurnameOnly && !born.IsEmpty()))
        return born;
    const DateTime day = born.Date("BirthDate");
    const int limit = spinhits->text().toInt();
    int total = born.Int("TotalNumberOfPatients");
    for (Recordset namesake = FindNamesakes(named); !namesake.Eof(); namesake.Next())
        if (day.IsEmpty() || namesake.Date("BirthDate") != day) {
            ++total;
            if (!limit || born.RecordCount() < limit)
                AddFound(born, namesake);
        }
    born.First();
    if (total)
        born.Set("TotalNumberOfPatients", total);
    return born;
}

std::optional<TZVPatientList::Offer> TfrmPatientattributesGetPatient::FindOthers(const QString &codeNumber) const
{
    // The number in a message may be mistyped, or the other clinic's own. Birth date and name beside it find the patient all the same.
    const TZVPerson named = patientData ? PersonIn(patientData) : TZVPerson();
    const Recordset former = LoadPatientsByCodeNumberHistory(codeNumber);
    TZVPatientList::Offer offer{.searchParameter = codeNumber, .patients = LoadPatientsByBirthDate(named.birthDate),
                                .withRegister = IsOnlineRegisterEnabled(),
                                .choosesCaseBook = choosesCaseBook, .caseBookID = initialCaseBookID};
    // A short number fits the rules of more than one century.
    const auto tells = [&](TPatCodeNumber::Kind &kind) {
        QString cleaned;
        DateTime birthDate;
        if (!kind.Rule.Match(codeNumber, cleaned) || !kind.Rule.GetBirthDate(cleaned, birthDate) || birthDate.IsEmpty())
            return false;
        offer.patients = LoadPatientsByBirthDate(birthDate);
        return !offer.patients.IsEmpty() || offer.withRegister;
    };
    const bool isTold = !offer.patients.IsEmpty() || std::ranges::any_of(Module().CodeNumbers.Kinds(), tells);
    offer.patients = WithNamesakes(offer.patients);
    if (!former.IsEmpty()) {
        Recordset others = MayBeMeant(named, offer.patients);
        offer.patients = former.Clone();
        for (; !others.Eof(); others.Next())
            if (!offer.patients.Locate("PatientID", others.Get<PatientID>("PatientID")))
                AddFound(offer.patients, others);
        offer.patients.First();
        offer.former = former.RecordCount();
        offer.caption = tr("&List of patients - (%1) patients has previously been identified by this Patient ID").arg(offer.former);
        if (const int more = offer.patients.RecordCount() - offer.former)
            offer.caption += ". " + tr("(%1) others may be meant, too").arg(more);
    } else if (!offer.patients.IsEmpty()) {
        offer.caption = (patientData ? tr("&List of patients - No patient was found. (%1) patients has the birth date or the name of the patient you searched for")
                                     : tr("&List of patients - No patient was found. (%1) patients has the same birth date as the patient you searched for"))
                            .arg(offer.patients.Int("TotalNumberOfPatients"));
    } else if (!isTold) {
        return {};
    }
    offer.choosesFirst = !patientData;
    offer.proposed = FindNamed(named, offer.patients, former);
    return offer;
}

void TfrmPatientattributesGetPatient::OfferOthers(TZVPatientList::Offer offer)
{
    if (offer.withRegister)
        offer.registerPatient = GetPatientAttributesFromServer(offer.searchParameter);
    TZVPatientList dialog(this, offer);
    switch (dialog.exec()) {
    case TZVPatientList::PatientChosen: {
        TzvPatList chosen = FillPatList(offer.patients);
        std::erase_if(chosen, [&](const TzvPatRec &record) { return record.ID != dialog.GetPatientID(); });
        if (choosesCaseBook)
            ProposeCaseBook(dialog.GetCaseBookID());
        ShowList({}, [&] { return chosen; });
        TreeList->SelectFirstRow();
        SetConfirmed(true);
        break;
    }
    case TZVPatientList::RegisterNew: Register(DescribedPatient()); break;
    case TZVPatientList::RegisterEntry: Register(offer.registerPatient); break;
    }
}

PatientAttributes::TXMLPatientAttributes TfrmPatientattributesGetPatient::DescribedPatient() const
{
    if (patientData)
        return patientData;
    const auto data = NewPatientAttributes();
    if (mode_ == ByCodeNumber) {
        data.Patient().SetCodeNumber(edtIDcode->text().trimmed());
        return data;
    }
    if (!edtName->text().trimmed().isEmpty())
        data.Patient().SetName(edtName->text().trimmed());
    if (const DateTime birthDate = edtBirthDate->GetDate(); !birthDate.IsEmpty())
        data.Patient().SetBirthDate(DateTimeToXMLDate(birthDate));
    return data;
}

void TfrmPatientattributesGetPatient::Register(const PatientAttributes::TXMLPatientAttributes &data)
{
    TRegNewPatient registration;
    registration.SetPatientData(data);
    if (!registration.Execute())
        return;
    for (QLineEdit *const field : {edtIDcode, static_cast<QLineEdit *>(edtBirthDate), edtName})
        field->clear();
    patientData = {};
    btnRegNewPat->setEnabled(false);
    ShowList({}, [&] { return TzvPatList{RecordOf(FrameData()->LoadPerson(registration.patientID))}; });
    TreeList->SubTreeList->setFocus();
    TreeList->SelectFirstRow();
    UpdateSearchState();
}

void TfrmPatientattributesGetPatient::ReadRow()
{
    const TzvPatRec *const chosen = rows_->Current();
    if (chosen && rdoOpenPatients->isChecked() && chosen->caseBookID != GetCaseBookID())
        ProposeCaseBook(chosen->caseBookID);
    SetPatientIDs({chosen ? chosen->ID : PatientID(-1)});
}

void TfrmPatientattributesGetPatient::ShowPreview()
{
    slide_->PreViewButton->SetMiniMized(!slide_->PreViewButton->GetMiniMized());
}

void TfrmPatientattributesGetPatient::FillPreview()
{
    const TzvPatRec *const chosen = rows_->Current();
    if (!chosen || slide_->PreViewButton->GetMiniMized())
        preview_->ClearPreview();
    else
        FillPatientPreview(*preview_, chosen->ID);
}

bool TfrmPatientattributesGetPatient::IsSelectionValid() const
{
    return rows_->Current() && rows_->Current()->ID;
}

int TfrmPatientattributesGetPatient::GetPatientStatus(PatientID) const
{
    return rows_->Current() ? rows_->Current()->State : risNormal;
}

QString TfrmPatientattributesGetPatient::GetPatientText(PatientID) const
{
    return rows_->Current() ? rows_->Current()->name : QString();
}

#include "moc_patients_search.cpp"
