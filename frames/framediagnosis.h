#pragma once
#include "controls/fields/choicebox.h"
#include "core/session/ask.h"
#include "framework/storedposform.h"

class TZVTreeList;
class TZVTreeListRow;

// A patient's diagnoses (DataDate, Code, Name, DataRowID) and the further rows of each (Code, Name, DataRowID).
struct PatientDiagnoses {
    Recordset contact, contactSub, chronic, chronicSub;

    // The latest of the party's patient, from an operation like that of IDiagnose: PatientDiagnoses::Of(party, &IDocument::GetPatientDiagnoses)
    template<class I> static PatientDiagnoses Of(const TZVParty &party, std::array<Recordset, 2> (I::*ask)(const Ticket &, PatientID, CaseBookID, int, int))
    {
        constexpr int limit = 100, ofContacts = 0, chronicOnes = -1;
        const auto contact = AskOfPatient(party, ask, limit, ofContacts), chronic = AskOfPatient(party, ask, limit, chronicOnes);
        return {contact[0], contact[1], chronic[0], chronic[1]};
    }
};

struct TPatDiaRec {
    enum Kind { SubDiagnosis = -1, Diagnosis, Heading, Prompt };

    QString date, code, name;
    QString caption;                                    // of the prompt and the headings, which have nothing else
    Kind kind = Diagnosis;
    DataRowID id;                                       // of the diagnosis, also in its further rows
};

// The drop-down of all who choose one of them: a prompt, the chronic diagnoses, those of contacts. Any text can be typed.
class DiagnosisCombo : public ChoiceBox {
    Q_OBJECT

public:
    explicit DiagnosisCombo(QWidget *parent = nullptr);

    bool NoDateInCombo = false;
    bool ShowCode = false;                              // "J45 - Astma" as the text of an item; set it before loading

    // Appends; the text in the box stays, and no signal is sent.
    void Load(const PatientDiagnoses &diagnoses, const QString &prompt = tr("[Choose from patient´s diagnoses]"));
    void AddItem(const TPatDiaRec &item);
    void Clear() { items_.clear(), clear(); }
    const QList<TPatDiaRec> &Items() const { return items_; }

private:
    void AddSection(const QString &heading, Recordset diagnoses, Recordset further);
    QList<TPatDiaRec> items_;
};

// To be called with each letter of a code: the name of a diagnosis that was offered or stored does not stay beside another code. It stays
// while the code can still become its own (J2), or is more exact (J20.9). What the user writes himself stays beside any.
void ClearNameOfAnother(QLineEdit *name, const QString &code, const QList<TPatDiaRec> &known);
bool IsNameOfAnother(const QString &name, const QString &code, const QList<TPatDiaRec> &known);
void ClearNamesOfOthers(TZVTreeList *list, int codes, int names);      // in the cells of these columns
bool HasLostName(const TZVTreeListRow &row, int names);                 // there, and nobody has written another

// Code and text of a diagnosis, chosen among the patient's. Whoever lets the user type, or shows a stored diagnosis, uses the two fields.
class TFrameDiagnosis : public QWidget {
    Q_OBJECT

public:
    explicit TFrameDiagnosis(QWidget *parent = nullptr);

    QLineEdit *const EditDiagnosisCode;
    DiagnosisCombo *const ComboDiagnosis;

    void LoadDiagnoses(const PatientDiagnoses &diagnoses) { ComboDiagnosis->Load(diagnoses); }
    void SetNoDateInCombo(bool on) { ComboDiagnosis->NoDateInCombo = on; }
    QString GetDiagnosisCode() const { return Choice().code; }          // of the chosen entry, whatever is typed
    QString GetDiagnosisText() const { return Choice().name; }

signals:
    void Chosen();                                      // both fields show the choice by now

private:
    TPatDiaRec Choice() const { return ComboDiagnosis->Items().value(ComboDiagnosis->currentIndex()); }
    void Choose();
};

// "Patients diagnosis". After OK the frame has the choice; it is empty when that was the prompt or a heading.
class TFormGetPatDia : public TZVStoredPosForm {
    Q_OBJECT

public:
    explicit TFormGetPatDia(QWidget *owner = nullptr);

    TFrameDiagnosis *const FrameDiagnosis1;

    void LoadDiagnoses(const PatientDiagnoses &diagnoses) { FrameDiagnosis1->LoadDiagnoses(diagnoses); }
};
