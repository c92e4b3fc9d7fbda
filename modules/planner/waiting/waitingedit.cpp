#include "modules/planner/waiting/waitingedit.h"
#include "controls/fields/monthcalendar.h"
#include "controls/fields/choicebox.h"
#include "controls/pane.h"
#include "frames/attatchments.h"
#include "frames/patientcards.h"
#include "framework/customsettings.h"
#include "modules/planner/data/plannercalls.h"
#include "modules/planner/patient/bookingrows.h"
#include "modules/planner/patient/patientbookings.h"
#include "modules/planner/waiting/waitingplace.h"

namespace {
using P = WaitingPlace;
enum { placeRow, patientRows, linkRows };
constexpr int usualMinutes = 20, usualDays = 30, minutesOfDay = 1440;
}

TfrmPlanerWaitEdit::TfrmPlanerWaitEdit(QWidget *parent)
    : OfModule(parent, {tr("New place on waitinglist"), tr("Edit place on waitinglist")}, editPlaceCommand), frmPatientCards1(new TfrmPatientCards),
      cmbWaitList(new ChoiceBox), cmbCategory(ui::MakeField<QComboBox>("cmbCategory", {}, ui::Wide::LongChoice)),
      chkCalled(ui::MakeField<QCheckBox>("chkCalled", tr("Called"))), chkDuration(ui::MakeField<QCheckBox>("chkDuration", tr("Duration"))),
      edtDuration(ui::MakeField<QSpinBox>("edtDuration")), lblTimeLink(ui::button("lblTimeLink", tr("View Appointment"))),
      frmAttatchments1(new TfrmAttatchments), pnlPatName(ui::title({})), overview_(new TPlannerPatientOverViewFrame)
{
    helpContext = 116002;
    cmbWaitList->setObjectName("cmbWaitList");
    cmbWaitList->setMinimumWidth(int(ui::Wide::LongChoice));
    SetCanPasteLink(true);
    SetForm(MakeForm());
    OfferVersion();
    VersionInfo->SetFieldNames("TmWItemVersion", "CreatedBy", "Created");
    for (const auto member : {&P::bookFrom, &P::bookBefore})
        bind.FieldOf<TZVDropDownMonthCalendar>(member)->SetAllowEmpty(false);
    bind.FieldOf(&P::called)->setEnabled(false);
    cmbCategory->setEnabled(false);
    chkDuration->setChecked(true);
    edtDuration->setRange(1, minutesOfDay);
    edtDuration->setSingleStep(5);
    edtDuration->setAccessibleName(tr("Duration"));
    edtDuration->setValue(usualMinutes);
    overview_->SetPreviewVisible(true);

    ConnectPatients();
    on(ChoiceBox::Of(cmbWaitList), &ChoiceBox::Settled, this, &TfrmPlanerWaitEdit::ListChosen);
    on(cmbCategory, &QComboBox::currentIndexChanged, this, &TfrmPlanerWaitEdit::DataChanged);
    on(edtDuration, &QSpinBox::valueChanged, this, &TfrmPlanerWaitEdit::DataChanged);
    on(chkCalled, &QCheckBox::toggled, this, [this](bool called) {
        auto *const date = bind.FieldOf<TZVDropDownMonthCalendar>(&P::called);
        date->setEnabled(called);
        if (IsIdle() && called && date->IsDateEmpty())
            date->SetDate(Today());
        DataChanged();
    });
    // The call led to the appointment that he no longer has. The list hides whoever was called.
    on(bind.FieldOf<QCheckBox>(&P::booked), &QCheckBox::toggled, this, [this](bool booked) {
        if (IsIdle() && !booked)
            SetCalled(EmptyDate);
    });
    on(chkDuration, &QCheckBox::toggled, this, [this](bool hasDuration) {
        edtDuration->setEnabled(hasDuration);
        edtDuration->setValue(edtDuration->value());        // shows it again: the tick may only have been tried
        if (!hasDuration)
            edtDuration->clear();
        DataChanged();
    });
    on(lblTimeLink, &QPushButton::clicked, this, [this] { Module().ShowAppointment(this, rows[placeRow].Text("TmItemID")); });
}

QWidget *TfrmPlanerWaitEdit::MakeForm()
{
    using namespace ui;
    frmPatientCards1->setObjectName("frmPatientCards1");
    frmPatientCards1->SetEditable(true);
    frmPatientCards1->setFixedHeight(7 * fontMetrics().height());       // that of the card; its list would take the room of the texts
    frmAttatchments1->setObjectName("frmAttatchments1");
    frmAttatchments1->Tree->SetKeepCaseBooks(false);
    pnlPatName->setObjectName("pnlPatName");
    pnlPatName->setTextFormat(Qt::PlainText);

    const auto priority = [this](const char *name, const QString &caption, const QString &letter) { return bind(name, caption, &P::priority, letter); };
    auto *const tabs = new QTabWidget;
    tabs->setObjectName("TabControl1");
    QScrollArea *const left = page(
        frmPatientCards1, line(tr("Waitinglist:"), cmbWaitList), line(tr("Category:"), cmbCategory),
        line(tr("Priority"), priority("rdoPriHigh", tr("1. High"), "H"), priority("rdoPriNormal", tr("2. Normal"), "N"),
             priority("rdoPriLow", tr("3. Low"), "L")),
        row(bind("drDateWaitSince", tr("Waited since:"), &P::waitedSince), bind("chkBooked", tr("Booked"), &P::booked), lblTimeLink),
        row(bind("drDateBookFrom", tr("Call/reserve from:"), &P::bookFrom), chkCalled, bind("drDateCalled", {}, &P::called)),
        row(bind("drDateBookBefore", tr("Book before:"), &P::bookBefore), chkDuration, edtDuration, new QLabel(tr("minutes"))), tabs);
    auto *const texts = new QGridLayout;        // the two share what height is left
    for (int index = 0; const auto &[name, caption, member] : {std::tuple{"memCause", tr("Cause:"), &P::why},
                                                               {"memTreatment", tr("Planned treatment:"), &P::todo}}) {
        bind(name, caption, member);
        auto *const label = new QLabel(caption);
        label->setBuddy(bind.FieldOf(member));
        texts->addWidget(label, index, 0, Qt::AlignTop);
        texts->addWidget(bind.FieldOf(member), index, 1);
        texts->setRowStretch(index++, 1);
    }
    tabs->addTab(pane(texts), tr("Information"));
    tabs->addTab(pane(column(frmAttatchments1)), tr("Linked attachments"));
    tabs->setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Expanding);
    for (QWidget *const field : std::initializer_list<QWidget *>{bind.FieldOf(&P::why), bind.FieldOf(&P::todo), frmAttatchments1->Tree}) {
        field->setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Ignored);
        field->setMinimumHeight(2 * fontMetrics().height());
    }

    auto *const halves = new QSplitter;
    halves->setChildrenCollapsible(false);
    halves->addWidget(left);
    // Its edge would cut the patient's number. Lists cut no number.
    left->setMinimumWidth(left->widget()->minimumSizeHint().width() + 2 * style()->pixelMetric(QStyle::PM_ScrollBarExtent));
    halves->addWidget(pane(column(pnlPatName, overview_)));
    halves->setSizes({600, 400});
    return halves;
}

void TfrmPlanerWaitEdit::ConnectPatients()
{
    on(frmPatientCards1, &TfrmPatientCards::OnPatientShown, this, &TfrmPlanerWaitEdit::PatientShown);
    on(frmPatientCards1, &TfrmPatientCards::OnPatientAdded, this, [this] {
        SetCalled(EmptyDate);           // only the others were
        DataChanged();
    });
    on(frmPatientCards1, &TfrmPatientCards::OnPatientRemoved, this, [this] {
        frmAttatchments1->ClearLinks();
        DataChanged();
    });
    on(frmAttatchments1, &TfrmAttatchments::OnOpenLink, this, [this](const QString &command) { ExecuteCommand(command); });
    on(frmAttatchments1, &TfrmAttatchments::OnLinksPasted, this, [this] { AddPatient(frmAttatchments1->patientID); });
    on(frmAttatchments1, &TfrmAttatchments::OnLinksChanged, this, [this] {
        DataChanged();
        auto *const paste = frmAttatchments1->findChild<QPushButton *>("btnPaste");
        (!HasLinks() && paste->isEnabled() ? static_cast<QWidget *>(paste) : frmAttatchments1)->setFocus();
    });
}

void TfrmPlanerWaitEdit::LoadLocalSettings(TRegItem *settings)
{
    overview_->SetPreviewOpen(!TZVCustomSettings(settings).ReadBool(GetViewName() + "PreView", true));
}

void TfrmPlanerWaitEdit::SaveLocalSettings(TRegItem *settings)
{
    WriteFlag(TZVCustomSettings(settings), GetViewName() + "PreView", !overview_->IsPreviewOpen());
}

void TfrmPlanerWaitEdit::FillChoices()
{
    for (const TZVplannerData::WaitList &list : TZVplannerData::GetWaitLists())
        cmbWaitList->addItem(list.name, list.id);
    if (!cmbWaitList->count())
        MessageDlgDefault(tr("You dont have access to any waitlists, so you can´t make new!"), mtInformation, mbOK);
    overview_->SetParty(GetParty());
    overview_->SetDataModule(&Module());
}

Recordsets TfrmPlanerWaitEdit::NewRows()
{
    if (!cmbWaitList->count())
        return {};
    auto [place, patients, links] = NewWaitingItem();
    const int named = Command().params.GetValue("WLstID").toInt();
    place.Append();
    ToRow(P{.priority = "N", .waitedSince = Today(), .bookFrom = Today(), .bookBefore = Today().AddDays(usualDays)}, place);
    place.Set("TmWaitListID", !named && cmbWaitList->count() == 1 ? cmbWaitList->itemData(0).toInt() : named);
    place.Set("Duration", usualMinutes);
    return {place, patients, links};
}

Recordsets TfrmPlanerWaitEdit::LoadRows()
{
    if (!cmbWaitList->count())
        return {};
    const auto [place, patients, links] = GetWaitingItem(key.Text());
    return {place, patients, links};
}

void TfrmPlanerWaitEdit::ShowRows()
{
    OfModule::ShowRows();
    const Recordset place = rows[placeRow];
    cmbWaitList->setCurrentIndex(cmbWaitList->findData(place.Int("TmWaitListID")));
    ApplyWaitListChange();
    // One that the list no longer offers is not lost by saving.
    if (const TermID category = place.Get<TermID>("CategoryID"); category && cmbCategory->findData(category.value) < 0)
        cmbCategory->addItem(FrameData()->GetTerm(category).termName, category.value);
    cmbCategory->setCurrentIndex(cmbCategory->findData(place.Int("CategoryID")));
    chkCalled->setChecked(!place.IsNull("Called"));
    chkDuration->setChecked(!place.IsNull("Duration"));
    if (const int minutes = place.Int("Duration"); minutes > 0) {
        edtDuration->setMaximum(std::max(minutes, minutesOfDay));
        edtDuration->setValue(minutes);
    }
    bind.FieldOf(&P::booked)->setVisible(!IsNew());
    lblTimeLink->setVisible(place.Bool("Booked") && IsPlannerID(place.Text("TmItemID")));

    if (IsNew())
        AddPatient(PatientID(Command().params.GetValue("PatID").toInt()));
    for (Recordset patient = rows[patientRows]; !patient.Eof(); patient.Next())
        AddPatient(patient.Get<PatientID>("PatientID"));
    UpdateButtons();
    for (Recordset link = rows[linkRows]; !link.Eof(); link.Next())
        frmAttatchments1->Tree->AddLink({.caseBookID = link.Get<CaseBookID>("JournalTypeID"),
                                         .dataRowID = DataRowID(link.IsNull("DataRowID") ? -1 : link.Int("DataRowID")),
                                         .patientID = frmAttatchments1->patientID, .moduleID = IntToModuleID(link.Int("ModuleID"))});
}

void TfrmPlanerWaitEdit::ListChosen()
{
    if (!IsNew() && MessageDlgHelp(tr("Do you want to move this waitinglist entry to another list?"), mtInformation, mbYes | mbNo, {}, mbNo) != mrYes)
        return cmbWaitList->setCurrentIndex(listIndex_);
    ApplyWaitListChange();
    if (!IsNew()) {
        // Nobody has called him for the list to which he is moved, and it hides whoever was called.
        const Busy busy(this);
        const Recordset place = rows[placeRow];
        SetCalled(cmbWaitList->currentData().toInt() == place.Int("TmWaitListID") ? place.Date("Called") : EmptyDate);
        cmbCategory->setCurrentIndex(std::max(0, cmbCategory->findData(place.Int("CategoryID"))));
    }
    DataChanged();
}

void TfrmPlanerWaitEdit::SetCalled(DateTime day)
{
    chkCalled->setChecked(!day.IsEmpty());
    bind.FieldOf<TZVDropDownMonthCalendar>(&P::called)->SetDate(day);
}

void TfrmPlanerWaitEdit::ApplyWaitListChange()
{
    listIndex_ = cmbWaitList->currentIndex();
    cmbCategory->clear();
    cmbCategory->setEnabled(listIndex_ >= 0);
    cmbCategory->addItem(QString(), 0);
    if (listIndex_ >= 0)
        for (Recordset term = Ask(&ITmWaitList::GetCategories, cmbWaitList->currentData().toInt()); !term.Eof(); term.Next())
            cmbCategory->addItem(term.Text("TermName"), term.Int("TermID"));
}

bool TfrmPlanerWaitEdit::HasLinks() const
{
    return frmAttatchments1->Tree->GetNodeCount() > 0;
}

void TfrmPlanerWaitEdit::AddPatient(PatientID patient)
{
    frmPatientCards1->AddPatient(patient);
    DataChanged();
}

void TfrmPlanerWaitEdit::PatientShown(PatientID patient)
{
    pnlPatName->setText(frmPatientCards1->GetPatientName());
    overview_->SetPatientID(patient);
    if (patient)
        overview_->LoadData();
}

void TfrmPlanerWaitEdit::NewLinks()
{
    frmAttatchments1->UpdateButtons();
}

void TfrmPlanerWaitEdit::PasteLinks(const TZVDataRowLinkList &links)
{
    auto *const cause = bind.FieldOf<QPlainTextEdit>(&P::why);
    if (frmAttatchments1->PasteLinks(links) && cause->toPlainText().isEmpty())
        cause->setPlainText(links.description);
}

void TfrmPlanerWaitEdit::UpdateButtons()
{
    const int patients = frmPatientCards1->Count();
    OfModule::UpdateButtons();
    // Linked records are those of one patient.
    frmAttatchments1->patientID = patients == 1 ? frmPatientCards1->GetPatientID(0) : PatientID(-1);
    if (patients != 1)
        frmAttatchments1->ClearLinks();
    frmAttatchments1->SetReadOnly(patients > 1);
    frmPatientCards1->SetCanAdd(!HasLinks());
    Tool("btnSave")->setEnabled(patients && VersionInfo->CanEdit());
}

bool TfrmPlanerWaitEdit::MatchesCommand(const TZVModuleParamCommand &command)
{
    if (!editPlaceCommand.IsFor(command))
        return false;
    if (!IsNew() || command.GetViewState() != vsNew)
        return !IsNew() && command.GetViewState() != vsNew && editPlaceCommand.KeyOf(command) == key;
    const PatientID patient(command.params.GetValue("PatID").toInt());
    const bool hasLinks = command.GetParamText().contains("PasteLink");
    const int list = command.params.GetValue("WLstID").toInt();
    const bool fits = !patient || !frmPatientCards1->Count() || (frmPatientCards1->Count() == 1 && frmPatientCards1->GetPatientID(0) == patient);
    // What is written here is about its patient and list: another one gets an editor of his own, and so do links that cannot be added.
    if (!fits || (list && list != cmbWaitList->currentData().toInt()) || (hasLinks ? !patient && frmPatientCards1->Count() : HasLinks()))
        return false;
    if (patient)
        AddPatient(patient);
    if (hasLinks)
        PasteLinks(command.GetLinks());
    return true;
}

bool TfrmPlanerWaitEdit::MayBeSaved()
{
    if (!frmPatientCards1->Count())
        return ui::Refuse(frmPatientCards1->findChild<QPushButton *>("btnAddPatient"), tr("Patient is Missing"), mtInformation);
    if (cmbWaitList->currentIndex() < 0)
        return ui::Refuse(cmbWaitList, tr("Waitinglist is missing"), mtInformation);
    if (const P place = Edited(); place.bookBefore.Day() < place.bookFrom.Day())
        return bind.Refuse(&P::bookBefore, tr("Book before has to be larger then call/reserve from."), mtInformation);
    return true;
}

void TfrmPlanerWaitEdit::WriteRows(Recordsets &copies)
{
    OfModule::WriteRows(copies);
    Recordset &place = copies[placeRow], &patients = copies[patientRows], &links = copies[linkRows];
    place.Set("TmWaitListID", cmbWaitList->currentData());
    SetFieldAsVariant(place, "CategoryID", cmbCategory->currentData(), cmbCategory->currentData().toInt() <= 0);
    SetFieldAsVariant(place, "Duration", edtDuration->value(), !chkDuration->isChecked());
    if (!chkCalled->isChecked())
        place.Clear("Called");      // the grey date stands there only in case that the tick comes back
    const TZVPerson first = FrameData()->LoadPerson(frmPatientCards1->GetPatientID(0));
    place.Set("Description", ' ' + (frmPatientCards1->HasSeveralPatients() ? tr("Multiple patients") : first.GetCodeNumberText() + ' ' + first.name));

    DeleteAllRecords(patients);
    for (int i = 0; i < frmPatientCards1->Count(); ++i) {
        patients.Append();
        patients.Set("PatientID", frmPatientCards1->GetPatientID(i));
        patients.Post();
    }
    DeleteAllRecords(links);
    for (int index = -1; frmAttatchments1->NextLinkIndex(index);)
        if (const DataRowID record = frmAttatchments1->Tree->GetNodeInfo(index).dataRowID) {
            links.Append();
            links.Set("DataRowID", record);
            links.Post();
        }
}

std::optional<RowKey> TfrmPlanerWaitEdit::StoreRows(const Recordsets &copies)
{
    return RowKey(SaveWaitingItem({copies[placeRow], copies[patientRows], copies[linkRows]}));
}

void TfrmPlanerWaitEdit::Announce(bool isNew)
{
    const QString before = rows[placeRow].Text("TmWaitListID"), now = cmbWaitList->currentData().toString();
    if (!isNew && before != now)
        Events().PostString(PlaceNotice(false, before, key.Text()));
    Events().PostString(PlaceNotice(isNew, now, key.Text()));
    PostDataRowNew();
}

#include "moc_waitingedit.cpp"
