#pragma once
#include "core/facade/remote.h"

// The diagnoses of a patient, and the registers from which they are chosen: lists with folders in folders and items in them.
// A diagnosis can have complements, further codes that belong to it.
// [diagnosis] = [row] and the fields after it as in drfacade.h, Code, Name, Comment, DiaListID, DiaItemID, ChronicDia, ChronicYear, MainDia, SecDia
// [complement] = DataRowID, Version, ComplementNo, Code, Name
// [list] = DiaListID, Name, Active
// [folder] = DiaFolderID, DiaListID, ParentFolderID, Code, Name, Description
// [item] = DiaItemID, DiaListID, DiaFolderID, Code, Name, Sex, Description, ForceLink
class IDiagnose {
public:
    static constexpr char remoteName[] = "IDiagnose";
    virtual ~IDiagnose() = default;
    using Diagnoses = std::array<Recordset, 2>;                                                             // [diagnosis], [complement]

    virtual Diagnoses NewDiagnosis(const Ticket &ticket) = 0;                                               // no rows
    virtual DataRowID SaveDiagnosis(const Ticket &ticket, const Recordset &diagnosis, const Recordset &complements) = 0;      // one, or deletes several
    virtual Diagnoses GetDiagnoses(const Ticket &ticket, PatientID patient, CaseBookID caseBook) = 0;
    virtual Diagnoses GetDiagnosis(const Ticket &ticket, DataRowID row) = 0;
    virtual void SignDiagnosis(const Ticket &ticket, DataRowID row, int version) = 0;
    virtual Diagnoses GetDiagnosisVersion(const Ticket &ticket, DataRowID row, int version) = 0;
    virtual Recordset GetDiagnoseList(const Ticket &ticket, int list) = 0;                                  // [list]
    virtual Recordset GetDiagnoseLists(const Ticket &ticket, CaseBookID caseBook) = 0;                      // [list]; inactive ones too
    virtual Recordset GetListFolders(const Ticket &ticket, int list) = 0;                                   // [folder]; the top ones
    virtual Recordset GetSubFolders(const Ticket &ticket, int folder) = 0;                                  // [folder]
    virtual Recordset GetFolderItems(const Ticket &ticket, int folder) = 0;                                 // [item]
    // The code begins with the one text; the name begins with the other, or with -1 contains it. An empty text does not narrow, two find nothing.
    virtual Recordset FindDiagnoseItems(const Ticket &ticket, int list, const QString &code, const QString &name, int freeText) = 0;       // [item]
    virtual Recordset GetLinkFolders(const Ticket &ticket, int item) = 0;                                   // Name, Code, DiaFolderID, Description
    virtual Recordset GetLinkItems(const Ticket &ticket, int item) = 0;                                     // Name, LinkDiaItemID, Code, Description, Sex
    virtual void DiscontinueDiagnosis(const Ticket &ticket, DataRowID row, int version, AnyUserID by, DateTime date, const QString &comment) = 0;
    virtual Recordset GetDiagnoseItem(const Ticket &ticket, int item) = 0;                                  // [item]
    virtual Diagnoses GetPatientDiagnoses(const Ticket &ticket, PatientID patient, CaseBookID caseBook, int limit, int chronic) = 0;      // 0 contact, -1 chronic; current ones
};

using CoDiagnose = Remote<IDiagnose>;
