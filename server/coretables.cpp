#include "server/server.h"

// The tables that more than one area uses.
namespace {
constexpr TableColumn patientID = Ref(Int("PatientID"), "Patient");
constexpr TableColumn casebookID = Ref(Int("JournalTypeID"), "JournalType");
constexpr TableColumn dataRowID = Ref(Int("DataRowID"), "DataRow");
constexpr TableColumn userID = Ref(Int("UserID"), "UserAccount");
constexpr TableColumn unitID = Ref(Int("UnitID"), "Unit");
constexpr TableColumn termID = Ref(Int("TermID"), "Term");
constexpr TableColumn addressID = Ref(Int("AddressID"), "Address");
constexpr TableColumn createdBy = Int("CreatedBy");

constexpr Table storeTables[] = {
    {"NextID", {Key(Text("Name", 40)), Int("Value")}},
    {"SchemaStep", {Key(Text("Area", 40)), Key(Int("Step")), Time("Done")}},
    {"SystemSetting", {Key(Text("Name", 50)), Blob("Setting")}},
    {"ErrorReport", {Key(Int("ErrorReportID")), Time("Created"), OrNull(createdBy), Memo("Report")}},
    {"Session",
     {Key(Int("SessionID")), Text("TicketHash", 64), userID, Ref(Int("UserDataID"), "UserData"), OrNull(unitID), Text("Program", 30),
      Text("ProgramVersion", 20), Text("Workstation", 100), Time("Started"), Time("LastUse"), Time("Ended"), Int("HeardMail")},
     {"unique TicketHash", "LastUse WHERE Ended IS NULL"}, true},
    {"UnitView", {Key(Ref(Int("SessionID"), "Session")), Key(patientID), Key(casebookID), Key(unitID), Key(Bool("Private")), Int("AccessID")}},
};

constexpr Table userTables[] = {
    {"UserAccount",
     {Key(Int("UserID"), 1000), Text("LoginName", 100), Text("LoginFold", 100), Text("SSOName", 100), Text("PasswordHash", 200), Time("PasswordSet"),
      Time("LockedUntil"), Int("Failures"), Bool("MustChange"), Bool("SystemAdmin"), Bool("Active"), Ref(Int("UserDataID"), "UserData")},
     {"unique LoginFold"}},
    {"UserData",
     {Key(Int("UserDataID"), 101000), userID, Text("Name", 50), Text("Initial", 5), Text("Title", 50), Text("Sex", 1), Text("CodeNumber", 16),
      Text("CodeNumberType", 8), Text("PhoneNumber", 50), Text("MobilePhone", 50), Text("Pager", 50), Text("Email", 100), Time("Created"),
      OrNull(createdBy)},
     {"UserID"}},
    {"Unit",
     {Key(Int("UnitID")), Text("Name", 50), Text("Eid", 50), Text("Address1", 50), Text("Address2", 50), Text("ZipCode", 10), Text("City", 50),
      Text("State", 50), Text("Country", 50), Text("PhoneNumber", 50), Text("FaxNumber", 50), Text("Email", 100), Text("HomePage", 100),
      Bool("Active"), Memo("AuthentTicket")}},
    {"UserUnit", {Key(userID), Key(unitID), Int("AdminLevel")}},
    {"UserModule", {Key(userID), Key(Int("ModuleID"))}},
    {"JournalType",
     {Key(Int("JournalTypeID")), Text("Name", 50), Bool("UseTime"), Bool("UnitPrivate"), Bool("PredefinedKeywordsOnly"), Bool("CheckContact"),
      Bool("Active")}},
    {"JournalTypeModule", {Key(casebookID), Key(Int("ModuleID")), Int("Sortorder")}},
    {"UnitJournalType", {Key(unitID), Key(casebookID), Int("AccessType")}},
    // Casebook 0 stands for every type.
    {"WorkFor", {Key(userID), Key(unitID), Key(Int("JournalTypeID")), Key(Ref(Int("WorkForID"), "UserAccount"))}},
    {"SignFor", {Key(userID), Key(Ref(Int("SignForID"), "UserAccount")), Key(Text("Kind", 1)), Day("FromDate"), Day("ToDate")}},
};

constexpr Table termTables[] = {
    {"Term",
     {Key(Int("TermID"), 100000), Text("TermName", 100), Memo("Description"), Int("TermType"), Text("InputType", 10), Text("RegExp", 250),
      Text("Unit", 50), Int("DataType")}},
    {"TermUsage", {Key(Int("TermUsageID")), Text("Name", 50), OrNull(Int("ModuleID"))}},
    {"TermUse", {Key(Ref(Int("TermUsageID"), "TermUsage")), Key(termID), Int("SortOrder"), Bool("Active")}},
    {"TermValue", {Key(termID), Key(Ref(Int("ValueTermID"), "Term")), Int("SortOrder")}},
    {"Code", {Key(Text("OwnerKind", 1)), Key(Int("OwnerID")), Key(termID), Text("Code", 50)}, {}, true},
};

constexpr Table settingTables[] = {
    // User 0 stands for the branches that all share.
    {"SettingBranch", {Key(Text("Branch", 50)), Key(Int("UserID")), Blob("Setting"), Time("Modified"), OrNull(Int("ModifiedBy"))}},
    {"AutoCorrection", {Key(Int("AutoCorrectionID")), userID, Text("KeySequence", 30), Memo("Substitute")}, {"UserID"}},
};

constexpr Table patientTables[] = {
    {"Patient",
     {Key(Int("PatientID")), Text("Name", 250), Text("NameFold", 250), Text("NMark", 2), Text("Title", 50), Text("Sex", 1),
      Text("CodeNumberType", 8), Text("CodeNumber", 16), Text("CodeNumberKey", 16), Day("BirthDate"), Text("PhoneNumber", 50), Text("WorkPhone", 50),
      Text("BirthPlace", 50), Text("MobilePhone", 100), Text("Email", 100), Bool("Deceased"), Day("DeceasedDate"), Bool("Private"),
      Ref(OrNull(Int("FDUserID")), "UserAccount"), Ref(OrNull(Int("FDUnitID")), "Unit"), Ref(OrNull(Int("FDStatus")), "Term"), Day("FDChanged"),
      Ref(OrNull(Int("NationalityID")), "Term"), Ref(OrNull(Int("MartialStatusID")), "Term"), Ref(OrNull(Int("LanguageID")), "Term"),
      Bool("InterpreterNeeded"), Memo("Comment"), Ref(OrNull(Int("MasterPatientID")), "Patient"), Time("Created"), OrNull(createdBy),
      Int("RowVersion")},
     {"NameFold", "CodeNumberKey", "BirthDate", "MasterPatientID"}},
    {"PatientPhoto", {Key(patientID), Blob("Photo")}},
    {"PatientAddress",
     {Key(Int("PatientAddressID")), patientID, Int("AddressType"), Bool("Active"), Bool("Domiciled"), Text("CareOf", 50), Text("Address1", 50),
      Text("Address2", 50), Text("ZipCode", 10), Text("City", 50), Text("District", 50), Text("State", 50), Text("Country", 50),
      Text("PhoneNumber", 50), Text("CityCode", 20), Text("DistrictCode", 20), Text("StateCode", 20)},
     {"PatientID"}},
    {"PatientRelative",
     {Key(Int("RelativeID")), patientID, Ref(OrNull(Int("RelativeTypeID")), "Term"), Ref(OrNull(Int("LanguageID")), "Term"), Text("Name", 250),
      Text("CodeNumber", 16), Day("BirthDate"), Day("DeceasedDate"), Bool("Deceased"), Bool("Custodian"), Text("CareOf", 50), Text("Address1", 50),
      Text("Address2", 50), Text("ZipCode", 10), Text("City", 50), Text("State", 50), Text("Country", 50), Text("PhoneNumber", 50),
      Text("WorkPhone", 50), Text("Profession", 50), Text("BirthPlace", 50), Text("MobilePhone", 100), Text("Email", 100)},
     {"PatientID"}},
    {"PatientEmployer",
     {Key(Int("PatientEmployerID")), patientID, Ref(Int("EmployerID"), "Address"), Text("Profession", 50), Text("WorkPhone", 50), Text("HiredNr", 50),
      Day("HiredFrom"), Day("HiredTo"), Bool("MainEmployer")},
     {"PatientID"}},
    {"CodeNumberType", {Key(Int("CodeNumberTypeID")), Text("Name", 50), Bool("SearchOnly"), Memo("Definition")}},
    {"CodeNumberHistory",
     {Key(Int("CodeNumberHistoryID")), patientID, Text("CodeNumber", 16), Text("CodeNumberKey", 16), Time("Created")},
     {"PatientID", "CodeNumberKey"}},
    {"RecentPatient", {Key(unitID), Key(patientID), Time("Created")}, {"UnitID, Created"}},
    {"OnlineRegister", {Key(Text("CodeNumberKey", 16)), Memo("Document")}, {}, true},
    {"ZipCode",
     {Key(Int("ZipCodeID")), Text("ZipCode", 10), Text("City", 50), Text("District", 50), Text("State", 50), Text("CityCode", 20),
      Text("DistrictCode", 20), Text("StateCode", 20)},
     {"ZipCode"}},
};

constexpr Table addressTables[] = {
    {"Address",
     {Key(Int("AddressID")), Text("Name", 100), Text("NameFold", 100), Text("Address1", 50), Text("Address2", 50), Text("ZipCode", 10),
      Text("City", 50), Text("District", 50), Text("State", 50), Text("Country", 50), Text("PhoneNumber", 50), Text("FaxNumber", 50),
      Text("Email", 100), Text("HomePage", 100), Text("EID", 50), Bool("Active"), Memo("Comment"), Ref(OrNull(Int("UserCodeSysID")), "Term"),
      Int("RowVersion")},
     {"NameFold", "EID", "unique EID WHERE EID <> ''"}},
    {"AddressPerson",
     {Key(Int("PersonID")), addressID, Text("Name", 100), Text("Title", 50), Text("PhoneNumber", 50), Text("MobilePhone", 50), Text("Pager", 50),
      Text("EID", 50), Text("Email", 100), Memo("Comment"), Bool("Active")},
     {"AddressID"}},
    {"AddressGroup", {Key(Int("AddrGrpID")), Text("GroupName", 50), OrNull(unitID), OrNull(userID)}},
    {"AddressGroupMember", {Key(Ref(Int("AddrGrpID"), "AddressGroup")), Key(addressID)}},
    {"MessageType", {Key(Text("MsgType", 50)), Bool("Active")}},
    {"AddressMessageType", {Key(addressID), Key(Ref(Text("MsgType", 50), "MessageType")), Bool("ReceiptWanted")}},
    {"AddressUsage", {Key(addressID), Key(Int("AddressUsageID"))}},
};

constexpr Table dataRowTables[] = {
    {"DataRow",
     {Key(Int("DataRowID")), Int("RecordClass"), Int("ModuleID"), patientID, casebookID, unitID, Int("LastVersion"), Int("FirstSignedVersion"),
      Bool("Private"), Bool("Deleted"), OrNull(Int("DeletedBy")), Time("DeletedDate"), Ref(OrNull(Int("CancelDataRowID")), "DataRow"),
      Ref(OrNull(Int("CancelsDataRowID")), "DataRow"), OrNull(Int("CanceledBy")), Time("CanceledDate"), Ref(Int("OwnerID"), "UserAccount"),
      Int("SignState"), Bool("Countersigned"), Memo("ImportedFrom"), Time("PrivateChanged"), Bool("Unfinished")},
     {"PatientID, RecordClass", "OwnerID, SignState, Countersigned", "UnitID, SignState", "UnitID, RecordClass", "RecordClass, UnitID WHERE Unfinished = 1",
      "CancelsDataRowID WHERE CancelsDataRowID IS NOT NULL"}},
    {"DataRowVersion",
     {Key(dataRowID), Key(Int("Version")), Time("Created"), createdBy, Time("DataDate"), Bool("UseTime"), Bool("Draft"), Int("OwnedBy"),
      OrNull(Int("SignedBy")), Time("SignedDate")},
     {"DataDate", "Created"}},
    {"DataRowSignature", {Key(dataRowID), Key(Int("Version")), Key(Int("SignedBy")), Time("SignedDate"), Text("Kind", 1)}},
    {"DataRowLink",
     {Key(Text("OwnerKind", 1)), Key(Text("OwnerKey", 38)), Key(Int("OwnerVersion")), Key(Int("LinkNo")), OrNull(casebookID), OrNull(dataRowID)},
     {"DataRowID"}},
    {"JournalCache", {Key(dataRowID), Key(Text("Desk", 40)), Int("Version"), Blob("Data"), Int("Form")}},
    {"DocWatch", {Key(dataRowID), OrNull(userID), Day("WatchFrom"), Day("DoneBefore"), Memo("Comment")}},
};

constexpr Table logTables[] = {
    {"CasebookAccess",
     {Key(Int("AccessID")), Ref(Int("SessionID"), "Session"), patientID, casebookID, unitID, createdBy, Time("AccessDateTime"), Time("CloseDateTime")},
     {"PatientID", "CloseDateTime WHERE CloseDateTime IS NULL"}},
    {"UnitAccessLog",
     {Key(Int("UnitAccessID")), Time("Created"), createdBy, patientID, casebookID, OrNull(unitID), Bool("Private"), Text("PrivateAccessType", 1),
      Memo("Description")},
     {"PatientID"}},
    {"PrintoutLog",
     {Key(Int("PrintoutID")), Time("Created"), createdBy, unitID, Text("ReportName", 100), Text("ReportDefName", 100), OrNull(patientID),
      OrNull(casebookID)},
     {"PatientID", "UnitID, Created"}},
    {"CasebookExport",
     {Key(Int("ExportID")), Time("Exported"), createdBy, unitID, patientID, casebookID, Text("ExportedTo", 100), Memo("Comment")},
     {"PatientID"}},
    {"CasebookImport",
     {Key(Int("ImportID")), Time("Imported"), createdBy, unitID, patientID, casebookID, Text("ImportedFrom", 100)},
     {"PatientID"}},
};

constexpr Table messageTables[] = {
    {"MessageOut",
     {Key(Int("MsgOutID")), Guid("MsgID"), Text("MsgType", 50), Time("Created"), createdBy, unitID, OrNull(patientID), OrNull(userID),
      Ref(OrNull(Int("ToAddressID")), "Address"), Ref(OrNull(Int("ToPersonID")), "AddressPerson"), Text("AddressName", 100), Memo("Msg"),
      Bool("AppAckWanted"), Bool("AppAckError"), Bool("Canceled"), Time("AckRecv"), Time("AppAckRecv"),
      Ref(OrNull(Int("AppAckID")), "MessageIn"), Guid("FileID")},
     {"UnitID, Created", "MsgID", "UnitID, AckRecv, Canceled", "MsgOutID WHERE AckRecv IS NULL AND (Canceled = 0 OR FileID IS NOT NULL)"}},
    {"MessageOutLog",
     {Key(Int("MsgOutLogID")), Ref(Int("MsgOutID"), "MessageOut"), createdBy, Time("Created"), Text("Code", 4), Memo("Comment")},
     {"MsgOutID"}},
    {"MessageOutEvent",
     {Key(Int("MsgOutEventID")), Ref(Int("MsgOutID"), "MessageOut"), Time("Created"), Text("Code", 20), Memo("Error")},
     {"MsgOutID"}},
    {"MessageIn",
     {Key(Int("MsgInID")), Text("MsgID", 50), unitID, Time("Created"), Text("Status", 1), Text("MsgType", 50), Memo("Msg"), Text("FromEID", 50),
      Text("ToEID", 50), Ref(OrNull(Int("FromAddressID")), "Address"), Text("FromSystemName", 100), Text("ReceiverName", 100), Memo("Comment"),
      Text("File", 300)},
     {"UnitID, Status, Created", "MsgID, FromEID, UnitID"}, true},
    {"MessageInLog",
     {Key(Int("MsgInLogID")), Ref(Int("MsgInID"), "MessageIn"), OrNull(createdBy), Time("Created"), Text("Code", 4), Memo("Comment")},
     {"MsgInID", "Comment WHERE Code = 'DRID'"}},
    {"SentVersion", {Key(dataRowID), Key(Int("Version")), Key(Ref(Int("MsgOutID"), "MessageOut")), Time("MsgCreated")}, {"MsgOutID"}},
    // The messages that tell a record. Of a form they tell the drugs, which are records of the medication list; below 0 one that is on no list, by its form.
    // What went on paper is gone from here: nobody is to be told it any more.
    {"Tells", {Key(Int("ToldID")), Key(Ref(Int("MsgOutID"), "MessageOut"))}, {"MsgOutID"}},
    // The drugs of a form that somebody has telephoned, as this version has them. CallID is above the numbers of all records that there were then; 0: the drug was
    // not read out.
    {"Telephoned", {Key(dataRowID), Key(Int("Version")), Key(Int("ToldID")), Int("CallID"), OrNull(Time("Created"))}},
    // What somebody wants to be sent, or what came back, as long as no message after AfterMsgOutID tells it: server/ledger.h.
    // What only follows from other records hides a row and deletes none. A drug that is sent by itself stands there with each dosage that is to be sent.
    {"ToSend", {Key(dataRowID), Text("Description", 250), Time("Created"), createdBy, OrNull(Int("AfterMsgOutID"))}},
};
}

void AddCoreTables(Server &server)
{
    for (const std::span<const Table> tables : {std::span<const Table>(storeTables), std::span<const Table>(userTables), std::span<const Table>(termTables),
                                                std::span<const Table>(settingTables), std::span<const Table>(patientTables),
                                                std::span<const Table>(addressTables), std::span<const Table>(dataRowTables),
                                                std::span<const Table>(logTables), std::span<const Table>(messageTables)})
        server.Add(tables);
}
