#include "frames/patientcards.h"
#include "controls/addresscards.h"
#include "controls/layout.h"
#include "core/base/msgdialogs.h"
#include "core/session/framedata.h"

namespace {
// A list in which a click beside the entries does not change the selection.
class PatientList : public QListWidget {
public:
    std::function<void()> clickedAgain;

private:
    void mousePressEvent(QMouseEvent *event) override
    {
        const QListWidgetItem *const item = itemAt(event->pos());
        if (!item)
            return;
        const bool again = item->isSelected();
        QListWidget::mousePressEvent(event);
        if (again)
            clickedAgain();
    }
};

PatientID IdOf(const QListWidgetItem *item)
{
    return PatientID(item ? item->data(Qt::UserRole).toInt() : -1);
}

std::function<QList<PatientID>()> &PatientChooser()
{
    static std::function<QList<PatientID>()> choose;
    return choose;
}
}

void SetChoosePatients(std::function<QList<PatientID>()> choose)
{
    PatientChooser() = std::move(choose);
}

QList<PatientID> ChoosePatients()
{
    return PatientChooser() ? PatientChooser()() : QList<PatientID>();
}

PatientID ChoosePatient()
{
    return ChoosePatients().value(0);
}

TfrmPatientCards::TfrmPatientCards(QWidget *parent)
    : QWidget(parent), btnAddPatient_(ui::button("btnAddPatient", tr("Add"))), btnRemove_(ui::button("btnRemove", tr("Remove"))),
      card_(new TZVPatientAddressCard)
{
    auto *const list = new PatientList;
    lbPatients_ = list;
    list->setObjectName("lbPatients");
    list->setAccessibleName(tr("Patients"));
    list->clickedAgain = [this] { guarded(this, [this] { emit OnPatientClicked(GetPatientID()); }); };
    InitPatientCard(card_);
    auto *const all = new QHBoxLayout(this);
    all->setContentsMargins(0, 0, 0, 0);
    all->setSpacing(16);
    all->addLayout(ui::column(list, ui::row(btnAddPatient_, btnRemove_)), 1);
    all->addWidget(card_, 1, Qt::AlignTop);
    setFocusProxy(list);
    on(list, &QListWidget::itemSelectionChanged, this, &TfrmPatientCards::ShowSelected);
    on(btnAddPatient_, &QPushButton::clicked, this, &TfrmPatientCards::btnAddPatientClick);
    on(btnRemove_, &QPushButton::clicked, this, &TfrmPatientCards::btnRemoveClick);
    UpdateButtons();
}

void TfrmPatientCards::SetEditable(bool on)
{
    editable_ = on;
    UpdateButtons();
}

void TfrmPatientCards::SetCanAdd(bool on)
{
    canAdd_ = on;
    UpdateButtons();
}

void TfrmPatientCards::UpdateButtons()
{
    btnAddPatient_->setEnabled(editable_ && canAdd_);
    btnRemove_->setEnabled(editable_ && GetPatientID());
}

int TfrmPatientCards::AddPatient(PatientID patient, const QString &name)
{
    if (!patient || IndexOfPatient(patient) >= 0)
        return -1;
    const TZVPerson person = silent_ && !name.isEmpty() ? TZVPerson{.patientID = patient} : FrameData()->LoadPerson(patient);
    if (!person)
        return -1;
    auto *const item = new QListWidgetItem(name.isEmpty() ? person.name : name, lbPatients_);
    item->setData(Qt::UserRole, patient.value);
    const int index = lbPatients_->row(item);
    if (!silent_) {
        lbPatients_->setCurrentItem(item);
        if (person.deceased)
            MessageDlgDefault(tr("%1 is deceased.").arg(person.name), mtWarning, mbOK);
    }
    return index;
}

void TfrmPatientCards::Clear()
{
    QList<PatientID> dropped;
    for (int i = 0; i < Count(); ++i)
        dropped << GetPatientID(i);
    lbPatients_->clear();
    for (const PatientID patient : dropped)
        emit OnEntryDropped(patient);
    emit OnPatientRemoved(PatientID(-1));
    ShowSelected();
}

void TfrmPatientCards::EndSilent()
{
    if (--silent_ > 0)
        return;
    {
        const QSignalBlocker quiet(lbPatients_);
        lbPatients_->clearSelection();
    }
    ShowSelected();
}

int TfrmPatientCards::Count() const
{
    return lbPatients_->count();
}

QListWidgetItem *TfrmPatientCards::Item(int index) const
{
    return index < 0 ? lbPatients_->selectedItems().value(0) : lbPatients_->item(index);
}

PatientID TfrmPatientCards::GetPatientID(int index) const
{
    return IdOf(Item(index));
}

QString TfrmPatientCards::GetPatientName(int index) const
{
    const QListWidgetItem *const item = Item(index);
    return item ? item->text() : QString();
}

int TfrmPatientCards::IndexOfPatient(PatientID patient) const
{
    for (int i = 0; i < Count(); ++i)
        if (GetPatientID(i) == patient)
            return i;
    return -1;
}

void TfrmPatientCards::ShowSelected()
{
    if (silent_)
        return;
    const PatientID shown = GetPatientID(Count() == 1 ? 0 : -1);        // two patients can have one name
    FillPatientCard(card_, shown ? FrameData()->LoadPatient(shown) : TZVPatient());
    UpdateButtons();
    emit OnPatientShown(GetPatientID());
}

void TfrmPatientCards::btnAddPatientClick()
{
    if (!PatientChooser())
        return;
    for (const PatientID patient : ChoosePatients())
        if (AddPatient(patient) >= 0)
            emit OnPatientAdded(patient);
}

void TfrmPatientCards::btnRemoveClick()
{
    const PatientID patient = GetPatientID();
    emit OnPatientRemoved(patient);
    BeginSilent();
    delete lbPatients_->takeItem(IndexOfPatient(patient));
    emit OnPatientRemoved(PatientID(-1));
    EndSilent();
    lbPatients_->setFocus();            // the button is off now
}

#include "moc_patientcards.cpp"
