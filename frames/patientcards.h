#pragma once
#include "core/base/ids.h"

class TZVPatientAddressCard;

// The patients of an appointment or of a place on a waiting list, with a card of the selected one, or of the only one.
class TfrmPatientCards : public QWidget {
    Q_OBJECT

public:
    explicit TfrmPatientCards(QWidget *parent = nullptr);

    void SetEditable(bool on);                          // at first off
    void SetCanAdd(bool on);                            // at first on
    void UpdateButtons();

    // Without a name it is looked up. Answers the patient's place in the list; -1 when the patient is listed already or unknown.
    int AddPatient(PatientID patient, const QString &name = {});
    void Clear();
    void BeginSilent() { ++silent_; }                   // adds without a word about the deceased, and without showing anybody
    void EndSilent();

    int Count() const;
    bool HasSeveralPatients() const { return Count() > 1; }
    PatientID GetPatientID(int index = -1) const;       // -1: the selected one; without one -1
    QString GetPatientName(int index = -1) const;
    int IndexOfPatient(PatientID patient) const;

signals:
    void OnPatientAdded(PatientID patient);             // by the user
    void OnPatientRemoved(PatientID patient);           // before the patient is removed, and with -1 afterwards
    void OnPatientShown(PatientID patient);             // -1: nobody is selected
    void OnPatientClicked(PatientID patient);           // a click on the patient who is selected already
    void OnEntryDropped(PatientID patient);             // by Clear

private:
    void btnAddPatientClick();
    void btnRemoveClick();
    void ShowSelected();
    QListWidgetItem *Item(int index) const;

    QListWidget *lbPatients_;
    QPushButton *btnAddPatient_, *btnRemove_;
    TZVPatientAddressCard *card_;
    int silent_ = 0;
    bool editable_ = false, canAdd_ = true;
};

// How the user chooses patients, without a casebook; the shell knows how.
void SetChoosePatients(std::function<QList<PatientID>()> choose);
QList<PatientID> ChoosePatients();                      // empty when the user cancels
PatientID ChoosePatient();                              // the first, when the user takes several; none when he cancels
