#pragma once
#include "core/facade/remote.h"

// The international prescriptions, which are written against the drug registers of the clinic.
// [prescription] = [row] and the fields after it as in drfacade.h, Name, Strength, Form, ShortForm, ATC, Dosage, ShortDosage, Package,
//     PackageNum, PrescRegID, DrugID, PackageID, StartDate, EndDate, WhenNecessary, Comment, DiagnoseCode, Diagnose, Reimbursment,
//     Substitute, ExternalPrescription, Iteration, AddressID, OriginDataRowID, ChangesDataRowID, DoseChangedDataRowID, DoseChangedDate,
//     DoseChangedBy
// [article] = PrescItemID, PrescRegID, PrescFormID, Name, Strength, ATC, DDD, Manufacturer, Cost, Package, PackageID, DrugID, Description,
//     InfoURL, Form (the short one), FormSingular, FormPlural
// [item] = ItemID, ListID, ParentItemID, Folder, Name, DrugName, Strength, Form, ShortForm, ATC, Dosage, ShortDosage, WhenNecessary,
//     Substitute, Package, PackageNum, Iteration, TreatmentPeriod, Reimbursment, PrescRegID, Description
// [list] = ListID, Name, UserID (null: a common list), RowVersion
// The object answers IDRMsgOut too.
class IPresc {
public:
    static constexpr char remoteName[] = "IPresc";
    virtual ~IPresc() = default;
    using Diagnoses = std::array<Recordset, 2>;     // as of IDiagnose
    static constexpr int wholeName = 0, partOfName = -1;

    virtual Recordset GetArticle(const Ticket &ticket, int article) = 0;                    // [article]
    virtual Recordset SearchArticlesByATC(const Ticket &ticket, const QString &code, int drugRegister) = 0;     // codes that begin so
    virtual Recordset SearchArticles(const Ticket &ticket, const QString &text, int drugRegister, int match) = 0;
    // PrescItemID, Package: every package of the drug
    virtual Recordset FindTemplateArticle(const Ticket &ticket, const QString &name, const QString &strength, const QString &shortForm,
                                          int drugRegister) = 0;
    virtual Recordset GetPrescRegisters(const Ticket &ticket) = 0;                          // PrescRegID, Name
    virtual Recordset GetPrescForms(const Ticket &ticket) = 0;                              // PrescFormID, Form, FormSingular, FormPlural
    virtual Recordset GetDosageCodes(const Ticket &ticket) = 0;                             // ShortDosage, MaskText

    virtual Recordset NewPrescription(const Ticket &ticket) = 0;                            // [prescription], no rows
    virtual Recordset GetPrescription(const Ticket &ticket, DataRowID row) = 0;
    virtual Recordset GetPrescriptionVersion(const Ticket &ticket, DataRowID row, int version) = 0;
    virtual Recordset GetPrescriptions(const Ticket &ticket, PatientID patient, CaseBookID caseBook) = 0;
    // Neither discontinued nor changed. A prescription that ends today has ended.
    virtual Recordset GetCurrentPrescriptions(const Ticket &ticket, PatientID patient, CaseBookID caseBook, int limit) = 0;
    virtual DataRowID SavePrescription(const Ticket &ticket, const Recordset &prescription) = 0;
    virtual void SignPrescription(const Ticket &ticket, DataRowID row, int version) = 0;
    virtual void CancelPrescription(const Ticket &ticket, DataRowID row, int version, AnyUserID by, DateTime date, const QString &comment) = 0;
    // Stores a new row. Fields that are not written there are copied from the changed one.
    virtual DataRowID ChangeDosage(const Ticket &ticket, const Recordset &prescription, DataRowID changed, int version) = 0;

    virtual Diagnoses GetPatientDiagnoses(const Ticket &ticket, PatientID patient, CaseBookID caseBook, int limit, int chronic) = 0;
    virtual Recordset GetWarnings(const Ticket &ticket, PatientID patient, CaseBookID caseBook) = 0;    // ATCCode, CancelDataRowID, Text, Comment
    virtual Recordset GetAttentions(const Ticket &ticket, PatientID patient, CaseBookID caseBook) = 0;  // the same, Category, DataRowID

    virtual Recordset GetTemplateLists(const Ticket &ticket, UserID user) = 0;              // [list]: common ones, and those of the user
    virtual Recordset GetTemplateList(const Ticket &ticket, int list) = 0;
    virtual Recordset NewTemplateList(const Ticket &ticket) = 0;                            // [list], no rows
    virtual int SaveTemplateList(const Ticket &ticket, const Recordset &list) = 0;
    virtual void DeleteTemplateList(const Ticket &ticket, int list, int version) = 0;       // with its items
    virtual Recordset GetTemplateItems(const Ticket &ticket, const QString &lists) = 0;     // [item] of the lists ",12,13,"
    virtual Recordset GetTemplateItem(const Ticket &ticket, int item) = 0;                  // [item] and the UserID of its list
    virtual Recordset NewTemplateItem(const Ticket &ticket) = 0;                            // [item], no rows
    virtual int SaveTemplateItem(const Ticket &ticket, const Recordset &item) = 0;          // deletes too
    virtual void DeleteTemplateItem(const Ticket &ticket, int item, int version) = 0;       // of its list; with all below it
};

using CoPresc = Remote<IPresc>;
