#pragma once
#include "core/facade/remote.h"

// [drug] = Name, StrengthNum, StrengthUnit, Strength, Form, FormCode, Dosage, ShortDosage, ATCCode, Comment, DrugID, NplID
// [entry] = [row] and the fields after it as in drfacade.h, [drug], StartDate, EndDate, WhenNecessary, ExternalPrescription,
//     OriginDataRowID, ChangesDataRowID, DoseChangedDataRowID, DoseChangedDate, DoseChangedBy
// [form] = [row], DeliveryType, PrescribersComment, AddressID, DeliveryLocation, Fee, Tag, Done
// [line] = DataRowID, Version, SortOrder, [drug], PrescDataRowID, Iteration, IterationInterval, IterationIntervalPeriod, Substitute,
//     StartPackage, ValidPeriod, DispenseBefore, StrengthText, QuantityText, FormType, FormRenew
// [package] = DataRowID, Version, PackageNo, SortOrder (of its line), ArticleNo, NplPackID, Package, Quantity, Benefit
// [send settings] = PrescriberCode, WorkPlaceCode, BankGiroCode, PlusGiroCode, CentralPharmacyList, DelegatePharmacyList,
//     PasswordRequired; no row for a unit that has none
// [item] = ItemID, ListID, ParentItemID, Folder, Name, NplID, DrugID, DrugName, Strength, Form, Dosage, ShortDosage, WhenNecessary,
//     AtcCode, StartPackage, Substitute, Iteration, IterationInterval, IterationIntervalPeriod, StrengthText, QuantityText, Article,
//     Description
// [list] = ListID, Name, UserID (null: a common list), RowVersion
// The object answers IDRMsgOut too.
class IPrescSV {
public:
    static constexpr char remoteName[] = "IPrescSV";
    virtual ~IPrescSV() = default;
    using Form = std::array<Recordset, 3>;          // [form], [line], [package]
    using Lines = std::array<Recordset, 2>;         // [row] and [line], [package]

    virtual Recordset GetSilSettings(const Ticket &ticket) = 0;                             // URLList, Randomize

    virtual Recordset NewPrescription(const Ticket &ticket) = 0;                            // [entry], no rows
    virtual Recordset GetPrescription(const Ticket &ticket, DataRowID row) = 0;
    virtual Recordset GetPrescriptionVersion(const Ticket &ticket, DataRowID row, int version) = 0;
    virtual Recordset GetPrescriptionList(const Ticket &ticket, PatientID patient, CaseBookID caseBook) = 0;
    // Neither discontinued nor changed, and no end date before today
    virtual Recordset GetCurrentPrescriptions(const Ticket &ticket, PatientID patient, CaseBookID caseBook) = 0;
    virtual Lines GetPrescriptionForms(const Ticket &ticket, PatientID patient, CaseBookID caseBook, int limit) = 0;       // of lines
    virtual DataRowID SavePrescription(const Ticket &ticket, const Recordset &entry) = 0;
    virtual void DiscontinuePrescription(const Ticket &ticket, DataRowID row, int version, AnyUserID by, DateTime date,
                                         const QString &comment) = 0;
    virtual DataRowID SaveDoseChange(const Ticket &ticket, const Recordset &entry, DataRowID changed, int version) = 0;     // a new entry
    virtual void SignPrescription(const Ticket &ticket, DataRowID row, int version) = 0;    // entries and forms
    virtual Recordset GetWarningATCCodes(const Ticket &ticket, PatientID patient, CaseBookID caseBook) = 0;     // ATCCode, CancelDataRowID, Text, Comment
    virtual Recordset GetAttentionATCCodes(const Ticket &ticket, PatientID patient, CaseBookID caseBook) = 0;   // the same, Category, DataRowID
    virtual Recordset GetDosageCodes(const Ticket &ticket) = 0;                             // ShortDosage, MaskText

    virtual Form NewPrescriptionForm(const Ticket &ticket) = 0;                             // no rows
    virtual Form GetPrescriptionForm(const Ticket &ticket, DataRowID row) = 0;
    virtual Form GetPrescriptionFormVersion(const Ticket &ticket, DataRowID row, int version) = 0;
    // The lines and packages that are sent, and not deleted, are those of the new version.
    virtual DataRowID SavePrescriptionForm(const Ticket &ticket, const Recordset &form, const Recordset &lines,
                                           const Recordset &packages) = 0;
    virtual bool IsPrescription(const Ticket &ticket, DataRowID row) = 0;                   // an entry; else a form
    // DataRowID, DataDate, OwnedBy, Dosage, DoseChangedDataRowID: the entries of the same origin
    virtual Recordset GetDosageHistory(const Ticket &ticket, PatientID patient, CaseBookID caseBook, DataRowID row) = 0;
    // DataDate, OwnedBy, DeliveryType, Dosage, Iteration, IterationInterval, IterationIntervalPeriod: the lines written from entries of that
    // origin, the newest first
    virtual Recordset GetFormsOfPrescription(const Ticket &ticket, PatientID patient, CaseBookID caseBook, DataRowID origin) = 0;

    // PatientID, ApoDos, DeliveryLocation, Information, Language, PharmacyID; no row until some were saved
    virtual Recordset GetPatientAttributes(const Ticket &ticket, PatientID patient) = 0;
    virtual void SavePatientAttributes(const Ticket &ticket, const Recordset &attributes) = 0;
    virtual Recordset GetSendSettings(const Ticket &ticket, UserID user, UnitID unit) = 0;  // [send settings]

    virtual Recordset NewTemplateItem(const Ticket &ticket) = 0;                            // [item], no rows
    virtual Recordset GetTemplateItem(const Ticket &ticket, int item) = 0;                  // [item] and the UserID of its list
    virtual Recordset GetTemplateListItems(const Ticket &ticket, const QString &lists) = 0; // [item] of the lists ",12,13,"
    virtual int SaveTemplateItem(const Ticket &ticket, const Recordset &item) = 0;
    virtual Recordset GetTemplateLists(const Ticket &ticket, UserID user) = 0;              // [list]: common ones, and those of the user
    virtual void DeleteTemplateItem(const Ticket &ticket, int item, int version) = 0;       // of its list; with all below it
    virtual Recordset NewTemplateList(const Ticket &ticket) = 0;                            // [list], no rows
    virtual Recordset GetTemplateList(const Ticket &ticket, int list) = 0;
    virtual int SaveTemplateList(const Ticket &ticket, const Recordset &list) = 0;
    virtual void DeleteTemplateList(const Ticket &ticket, int list, int version) = 0;       // with its items

    // Of the session's own user only. A wrong one counts as a failed login.
    virtual bool CheckPassword(const Ticket &ticket, const QString &userName, const QString &password) = 0;
    virtual Recordset GetLoginNames(const Ticket &ticket) = 0;                              // LoginName, SSOName of that user
    // To be called before a prescription is printed or sent: erMayNotSign when the caller may not sign for this prescriber.
    virtual void NeedMaySign(const Ticket &ticket, AnyUserID prescriber) = 0;
};

using CoPrescSV = Remote<IPrescSV>;
