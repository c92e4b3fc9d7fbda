#pragma once
#include "controls/lists/treelist.h"
#include "core/session/person.h"
#include "formats/xml/patientattributes.h"
#include "framework/storedposform.h"

// What the population register knows of a code number; none when it knows nobody.
PatientAttributes::TXMLPatientAttributes GetPatientAttributesFromServer(const QString &codeNumber);

TZVPerson PersonIn(const PatientAttributes::TXMLPatientAttributes &data);      // whom the other system names

// Finds the users and units whose codes another system names as the patient's family doctor, for the pages that are filled from it.
void AddInternalFamilyDoctorIDs(const PatientAttributes::TXMLPatientAttributes &data);

// Shows what is stored of a patient beside what another system tells of him, and merges what the user has ticked. It stores nothing
// itself: after OK the property pages take the merged document over.
class TRefreshUserData : public TZVStoredPosForm {
    Q_OBJECT

public:
    TRefreshUserData(QWidget *owner, PatientID patient, const PatientAttributes::TXMLPatientAttributes &outside);
    ~TRefreshUserData() override;

    PatientAttributes::TXMLPatientAttributes GetPatientAttributes() const { return merged_; }

protected:
    bool eventFilter(QObject *viewport, QEvent *event) override;

private:
    struct Row;
    struct Match;
    using Target = std::function<TXMLNode(bool create)>;        // the stored element that a row belongs to

    TZVTreeListRow *Heading(int level, const QString &text);
    Row *AddRow(int level, const QString &label, const TXMLNode &outside, const char *element, const Target &target, int kind = 0);
    void AddPatientRows();
    void AddCodeRows();
    void AddRelativeRows();
    void Assign(Match &match, const TXMLNode &stored);
    void ShowRow(Row &row);
    void Tick(bool on);
    void Update();
    void ShowMenu(const QPoint &at);
    Row *RowOf(const TZVTreeListRow *line) const;

    const PatientAttributes::TXMLPatientAttributes outside_, merged_;
    TZVTreeList *const TreeList;
    std::vector<std::unique_ptr<Row>> rows_;
    std::vector<std::unique_ptr<Match>> matches_;
    int newRelatives_ = 0;
    bool updated_ = false;
};
