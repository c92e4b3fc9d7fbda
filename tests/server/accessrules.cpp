#include "core/base/moduleid.h"
#include "core/facade/address.h"
#include "core/facade/planner/adminpla.h"
#include "core/facade/adminterm.h"
#include "core/facade/adminznx.h"
#include "core/facade/prescriptions/atccode.h"
#include "core/facade/attention.h"
#include "core/facade/casebookmemo.h"
#include "core/facade/contact.h"
#include "core/facade/diagnose.h"
#include "core/facade/document.h"
#include "core/facade/editpatient.h"
#include "core/facade/externalprintout.h"
#include "core/facade/frameset.h"
#include "core/facade/getpatient.h"
#include "core/facade/healthissue.h"
#include "core/facade/heredity.h"
#include "core/facade/intsrv.h"
#include "core/facade/journal.h"
#include "core/facade/journalaccesslog.h"
#include "core/facade/journalexport.h"
#include "core/facade/medicaladvice.h"
#include "core/facade/note.h"
#include "core/facade/overview.h"
#include "core/facade/report.h"
#include "core/facade/reportplugin.h"
#include "core/facade/sessionfacade.h"
#include "core/facade/symbol.h"
#include "core/facade/termcache.h"
#include "core/facade/vaccination.h"
#include "core/facade/warning.h"
#include "core/facade/drfacade.h"
#include "server/datarows.h"
#include "tests/support/clinic/operations.h"
#include "tests/support/run/run.h"

// What somebody with a valid login, few rights and a client of his own gets from the server.
namespace {
const PatientID per(4711);
const UserID anna(12), olof(18);

// Every operation that takes a ticket. The other areas list theirs in files of their own.
Operations CoreOperations()
{
    Operations all;
    all.Add<IAddress>(0, &IAddress::GetAddresses, &IAddress::GetAddress, &IAddress::GetAddressByEID, &IAddress::SaveAddress, &IAddress::FindSimilarAddresses,
        &IAddress::GetAddressList, &IAddress::GetPersons, &IAddress::GetPerson, &IAddress::GetChildAddresses, &IAddress::SavePersons, &IAddress::GetGroups,
        &IAddress::GetGroup, &IAddress::GetSystemGroups, &IAddress::GetUnitGroups, &IAddress::GetUserGroups, &IAddress::SaveGroup,
        &IAddress::GetGroupAddresses, &IAddress::AddAddressToGroup, &IAddress::RemoveAddressFromGroup, &IAddress::GetAddressCodeTerms,
        &IAddress::GetAddressCodes, &IAddress::SaveAddressCodes, &IAddress::GetCodeSystems, &IAddress::GetMessageTypes, &IAddress::GetAddressMessageTypes,
        &IAddress::GetReceivers, &IAddress::SaveAddressMessageTypes, &IAddress::GetAddressUsages, &IAddress::AddAddressUsage, &IAddress::RemoveAddressUsage);
    all.Add<IAdminPLA>(0, &IAdminPLA::GetServices);
    all.Add<IAdminTerm>(0, &IAdminTerm::GetTermsOfGroup);
    all.Add<IAdminZNX>(0, &IAdminZNX::GetInterchangeAuthentication);
    all.Add<IATCCode>(0, &IATCCode::GetATCCode, &IATCCode::GetATCCodes);
    all.Add<IAttention>(miAttention, &IAttention::GetAttentionCount, &IAttention::CancelAttention);
    all.Add<ICaseBookMemo>(miBookMemo, &ICaseBookMemo::GetTemplates, &ICaseBookMemo::GetTemplateTerms, &ICaseBookMemo::GetAvailableKeywords,
        &ICaseBookMemo::GetCaseBookNote, &ICaseBookMemo::GetNewCaseBookNote, &ICaseBookMemo::GetCaseBookNotes, &ICaseBookMemo::SaveCaseBookNote,
        &ICaseBookMemo::SignCaseBookNote, &ICaseBookMemo::GetCaseBookNoteVersion, &ICaseBookMemo::GetPredefinedKeywordsOnly,
        &ICaseBookMemo::GetLatestCaseBookNotes, &ICaseBookMemo::GetCaseBookKeywords);
    all.Add<IContact>(miContact, &IContact::GetContacts, &IContact::GetContactTypes, &IContact::GetContactCount, &IContact::GetCheckContact);
    all.Add<IDiagnose>(miDiagnose, &IDiagnose::NewDiagnosis, &IDiagnose::SaveDiagnosis, &IDiagnose::GetDiagnoses, &IDiagnose::GetDiagnosis,
        &IDiagnose::SignDiagnosis, &IDiagnose::GetDiagnosisVersion, &IDiagnose::GetDiagnoseList, &IDiagnose::GetDiagnoseLists, &IDiagnose::GetListFolders,
        &IDiagnose::GetSubFolders, &IDiagnose::GetFolderItems, &IDiagnose::FindDiagnoseItems, &IDiagnose::GetLinkFolders, &IDiagnose::GetLinkItems,
        &IDiagnose::DiscontinueDiagnosis, &IDiagnose::GetDiagnoseItem, &IDiagnose::GetPatientDiagnoses);
    all.Add<IDocument>(0, &IDocument::SavePrintoutLog);
    all.Add<IEditPatient>(0, &IEditPatient::GetPatient, &IEditPatient::SavePatient, &IEditPatient::SavePatientChanges,
        &IEditPatient::GetPatientList, &IEditPatient::GetPatientSummary,
        &IEditPatient::GetPatientSummaries, &IEditPatient::FindPatientID, &IEditPatient::GetPatientPhoto, &IEditPatient::SavePatientPhoto,
        &IEditPatient::GetPatientAddresses, &IEditPatient::SavePatientAddresses, &IEditPatient::GetRelatives, &IEditPatient::SaveRelatives,
        &IEditPatient::GetEmployers, &IEditPatient::SaveEmployers, &IEditPatient::GetPatientCodes, &IEditPatient::SavePatientCodes,
        &IEditPatient::GetCodeNumberHistory, &IEditPatient::GetDoubleRegistration, &IEditPatient::GetDoubleRegistered, &IEditPatient::SetDoubleRegistration,
        &IEditPatient::RemoveDoubleRegistration, &IEditPatient::GetTitles, &IEditPatient::GetMaritalStatuses, &IEditPatient::GetNationalities,
        &IEditPatient::GetLanguages, &IEditPatient::GetFamilyDoctorStatuses, &IEditPatient::GetRelativeTypes, &IEditPatient::GetCodeTerms,
        &IEditPatient::GetCodeNumberTypes, &IEditPatient::GetUnits, &IEditPatient::GetUnitUsers, &IEditPatient::GetUser, &IEditPatient::GetCityByZipCode,
        &IEditPatient::FindFamilyDoctorUser, &IEditPatient::FindFamilyDoctorUnit);
    all.Add<IFrameSet>(0, &IFrameSet::GetJournalTypes, &IFrameSet::GetJournalTypeAccess, &IFrameSet::GetWorkForUsersInUnit, &IFrameSet::GetUnitUsers,
        &IFrameSet::GetUnitTermCodes, &IFrameSet::GetUserTermCodes, &IFrameSet::GetPartyUnits, &IFrameSet::GetPartyUnitsForMenu,
        &IFrameSet::SaveUnitPrivateReason, &IFrameSet::GetPhoto, &IFrameSet::GetSetting, &IFrameSet::GetAutoCorrection, &IFrameSet::SaveAutoCorrection,
        &IFrameSet::GetUser, &IFrameSet::GetNewestUser, &IFrameSet::GetColleagues, &IFrameSet::GetUnit, &IFrameSet::GetPerson,
        &IFrameSet::GetPatient, &IFrameSet::GetJournalTypeInfo,
        &IFrameSet::OpenCasebook, &IFrameSet::SaveUnitViews, &IFrameSet::CloseCasebook, &IFrameSet::LoadBranch, &IFrameSet::SaveBranch,
        &IFrameSet::GetDataRowVersions, &IFrameSet::GetDataRowSignatures);
    all.Add<IGetPatient>(0, &IGetPatient::GetUnits, &IGetPatient::GetPatientJournalTypes, &IGetPatient::GetCodeNumberTypes,
        &IGetPatient::FindPatientByCodeNumber, &IGetPatient::FindPatientsByCodeNumberHistory, &IGetPatient::FindPatientsByBirthDate,
        &IGetPatient::SearchPatients, &IGetPatient::GetRecentPatients, &IGetPatient::AddRecentPatient, &IGetPatient::IsPatientNamed,
        &IGetPatient::IsOnlineRegisterEnabled, &IGetPatient::GetOnlineRegisterPatient);
    all.Add<IHealthIssue>(miHealthIssue, &IHealthIssue::NewHealthIssue, &IHealthIssue::GetLatestPatientHealthIssues, &IHealthIssue::DiscontinueHealthIssue,
        &IHealthIssue::GetTrackingHealthIssues, &IHealthIssue::GetHealthIssue, &IHealthIssue::GetIssueTypes, &IHealthIssue::GetClasses,
        &IHealthIssue::GetSchoolYears, &IHealthIssue::GetSchools, &IHealthIssue::GetLatestUnitHealthIssues, &IHealthIssue::GetPatientHealthIssues);
    all.Add<IAdminHealthIssues>(miHealthIssue, &IAdminHealthIssues::GetRegisters, &IAdminHealthIssues::GetRegisterItems);
    all.Add<IHeredity>(miHeredity, &IHeredity::GetLatestHeredity);
    all.Add<IIntSrv>(0, &IIntSrv::GetExtModule, &IIntSrv::GetPatient, &IIntSrv::GetUnit, &IIntSrv::GetUser, &IIntSrv::GetPatientCodeTerms,
        &IIntSrv::GetPatientCodes, &IIntSrv::GetUserCodeTerms, &IIntSrv::GetUserCodes, &IIntSrv::GetPatientActiveAddress, &IIntSrv::GetUnitCodeTerms,
        &IIntSrv::GetUnitCodes, &IIntSrv::SendMessage);
    all.Add<IJournal>(miJournal, &IJournal::GetJournal, &IJournal::GetJournalModules, &IJournal::GetJournalRow, &IJournal::GetNewJournalRows,
        &IJournal::HasRecordsElsewhere, &IJournal::SaveJournalCache, &IJournal::ReadAhead, &IJournal::GetEntryDates, &IJournal::GetNewEntryDates, &IJournal::SetPrivate);
    all.Add<IJournal>(0, &IJournal::GetChangesOfOthers);
    all.Add<IJournalExport>(0, &IJournalExport::GetAddress, &IJournalExport::GetPerson, &IJournalExport::GetAddressMessageTypes,
        &IJournalExport::CountPrivateEntries, &IJournalExport::SendCaseBook, &IJournalExport::PrintCaseBooks, &IJournalExport::ImportCasebook,
        &IExternalPrintout::GetExternalPrintouts);
    all.Add<IJournalAccessLog>(miJournalAccessLog, &IJournalAccessLog::GetAccessLog, &IJournalAccessLog::GetPrintouts, &IJournalAccessLog::GetExportLog,
        &IJournalAccessLog::GetImportLog, &IJournalAccessLog::GetConsentLog, &IJournalAccessLog::GetUnitAccessLog, &IJournalAccessLog::GetUnitPrintouts);
    all.Add<IMedicalAdvice>(miMedicalAdvice, &IMedicalAdvice::NewMedicalAdvice, &IMedicalAdvice::GetMedicalAdvices, &IMedicalAdvice::GetMedicalAdvice,
        &IMedicalAdvice::GetMedicalAdviceVersion, &IMedicalAdvice::SaveMedicalAdvice, &IMedicalAdvice::SignMedicalAdvice, &IMedicalAdvice::GetGivenByTerms,
        &IMedicalAdvice::GetGivenToTerms, &IMedicalAdvice::GetPatientGivenBy, &IMedicalAdvice::GetPatientGivenTo, &IMedicalAdvice::GetPatientHealthIssues,
        &IMedicalAdvice::GetLatestMedicalAdvices);
    all.Add<INote>(miYellowNote, &INote::NewNote, &INote::GetNote, &INote::GetNotes, &INote::SaveNotes, &INote::GetNoteCount);
    all.Add<IOverview>(miOverView, &IOverview::GetJournalTypes, &IOverview::GetUnits);
    all.Add<IReport>(0, &IReport::GetReportItem, &IReport::GetReportDefs, &IReport::GetReportDef, &IReport::NewReportDef, &IReport::SaveReportDef,
        &IReport::GetReportDefByGUID, &IReport::SaveReportDefByGUID, &IReport::GetForms, &IReport::GetForm, &IReport::NewForm, &IReport::SaveForm,
        &IReport::GetPatient, &IReport::GetPatientAddress, &IReport::GetPatientWarnings, &IReport::GetPatientAttentions, &IReport::GetUser,
        &IReport::GetUnit, &IReport::GetPatientCodeTerms, &IReport::GetUserCodeTerms, &IReport::GetUnitCodeTerms, &IReport::GetAddressCodeTerms,
        &IReport::GetPatientCodes, &IReport::GetUserCodes, &IReport::GetUnitCodes, &IReport::GetAddressCodes);
    all.Add<IReportPlugin>(miReport, &IReportPlugin::GetReports, &IReportPlugin::GetReport, &IReportPlugin::ExecuteQuery, &IReportPlugin::GetTestPatients,
        &IReportPlugin::AddTestPatient, &IReportPlugin::DeleteTestPatient, &IReportPlugin::SaveCustomSetting);
    all.Add<ISessionFacade>(Call::session, &ISessionFacade::Logout, &ISessionFacade::Watch, &ISessionFacade::GetSessionText, &ISessionFacade::GetUnits,
        &ISessionFacade::SelectUnit, &ISessionFacade::GetModuleRights, &ISessionFacade::GetJournalTypeModules, &ISessionFacade::SaveErrorReport);
    all.Add<ISymbol>(miSymbol, &ISymbol::GetSymbolList, &ISymbol::GetPatientSymbols);
    all.Add<ITermCache>(0, &ITermCache::GetTerm, &ITermCache::GetTermsByType, &ITermCache::GetTermsByModule, &ITermCache::GetTermValues);
    all.Add<IVaccination>(miVaccination, &IVaccination::NewVaccination, &IVaccination::GetPatientVaccinations, &IVaccination::GetVaccines,
        &IVaccination::GetAdministrationTerms, &IVaccination::GetLocationTerms, &IVaccination::GetAttentions, &IVaccination::GetWarnings);
    all.Add<IWarning>(miWarning, &IWarning::GetWarningCount, &IWarning::CancelWarning, &IWarning::GetLatestWarnings);
    for (const auto &[module, classID] : {std::pair(miWarning, "{91E21717-56A3-4135-8498-ED7F69027940}"),
                                          {miAttention, "{BA162160-93A3-4CCB-ADE3-242C6A1FD128}"},
                                          {miSummary, "{17991670-FC8A-4C3D-9427-7C16F07744B0}"}, {miSymbol, "{7C81BDF2-747D-4543-94D3-FEBB6DEAD0E4}"},
                                          {miVaccination, "{3206AF82-7033-4199-8553-9D1DC7205E22}"}, {miHealthIssue, "{5A37C0A4-FE1C-4EE1-AA9F-D103BD92A25C}"},
                                          {miHeredity, "{5290F602-7BA9-41CA-BDC0-4F40664FEF1D}"}})
        all.AddDataRows(module, classID);
    return all;
}

void Append(Recordset &rows, const Recordset &more)
{
    QVariantList values;
    for (int field = 0; field < more.FieldCount(); ++field)
        values << more.ValueAt(0, field);
    rows.AddRow(values);
}

// The first row as a client of somebody's own could hold it: with fields that it was not given, or other values in them.
Recordset With(const Recordset &rows, const QList<std::pair<QString, QVariant>> &more)
{
    QList<FieldDef> fields = rows.Fields();
    for (const auto &[name, value] : more)
        if (rows.FindField(name) < 0)
            fields << FieldDef{name, name.endsWith("ID") ? FieldType::Integer : FieldType::String, 50};
    Recordset forged(fields);
    QVariantList values(fields.size());
    for (int field = 0; field < rows.FieldCount(); ++field)
        values[field] = rows.ValueAt(0, field);
    for (const auto &[name, value] : more)
        values[forged.FindField(name)] = value;
    forged.AddRow(values);
    forged.First();
    return forged;
}
}

class TestAccessRules : public QObject {
    Q_OBJECT

private slots:
    void everyOperationAsksWhoCalls() { QCOMPARE(UnguardedOperations(CoreOperations), ""); }

    void aRightThatIsTakenAwayIsGoneAtOnce()
    {
        SampleClinic clinic;
        const auto notes = CoCaseBookMemo::CreateRemote("localhost");
        const Ticket ticket = clinic.Open(13, 4);
        const auto read = [&] { return ErrorOf([&] { notes->GetCaseBookNote(ticket, DataRowID(708)); }); };
        const auto list = [&] { return ErrorOf([&] { notes->GetCaseBookNotes(ticket, PatientID(4711), CaseBookID(7)); }); };
        QCOMPARE(std::pair(read(), list()), std::pair(-1, -1));
        for (const auto &[statement, error] : {std::pair("UPDATE UnitJournalType SET AccessType = 0 WHERE UnitID = 4 AND JournalTypeID = 7", 15),
                                               {"INSERT INTO UserModule (UserID, ModuleID) VALUES (13, 2)", 7},
                                               {"DELETE FROM UserUnit WHERE UserID = 13 AND UnitID = 4", 121},
                                               {"UPDATE UserAccount SET Active = 0 WHERE UserID = 13", 13}}) {
            clinic.Run(statement);
            QCOMPARE(std::pair(read(), list()), std::pair(error, error));
        }
    }

    void hiddenRecordsShowNowhere()
    {
        const auto hide = [](SampleClinic &clinic) {
            return AddHiddenRecords(clinic, {rcSkeleton, rcDiagnosis, rcWarning, rcCaseBookMemo, rcContact, rcAttention, rcSummary, rcSymbol, rcVaccination,
                                             rcHealthIssue, rcMedicalAdvice, rcHeredity},
                                    {{"Name", "Hidden"}, {"Text", "Hidden"}, {"ATCCode", "N02"}, {"Category", "P"}, {"TermID", 1101}}, true);
        };
        QCOMPARE(LeakingOperations(CoreOperations, hide), "");
    }

    void forgedRowsAreRefused_data()
    {
        QTest::addColumn<std::function<void(const Ticket &)>>("attempt");
        QTest::addColumn<int>("error");
        const auto row = [](const char *name, int error, const std::function<void(const Ticket &)> &attempt) { QTest::newRow(name) << attempt << error; };
        row("an EID beside a deleted address", 197, [](const Ticket &ticket) {
            const auto book = CoAddress::CreateRemote("localhost");
            Recordset rows = book->GetAddress(ticket, AddressID(2));
            Append(rows, book->GetAddress(ticket, AddressID(23)));
            rows.First();
            rows.Set("EID", "NEW");
            rows.Post();
            rows.Last();
            rows.Delete();
            book->SaveAddress(ticket, rows);
        });
        row("a laboratory deleted with its use", 197, [](const Ticket &ticket) {
            const auto book = CoAddress::CreateRemote("localhost");
            Recordset rows = book->GetAddress(ticket, AddressID(4));
            rows.Delete();
            book->SaveAddress(ticket, rows);
        });
        row("a unit's note also for a casebook", 44, [](const Ticket &ticket) {
            const auto notes = CoNote::CreateRemote("localhost");
            Recordset rows = With(notes->GetNote(ticket, "1"), {{"UnitID", QVariant()}});
            rows.Set("JournalTypeID", 7);
            rows.Post();
            notes->SaveNotes(ticket, rows);
        });
        row("advice about somebody else's issue", 47, [](const Ticket &ticket) {
            const auto server = CoMedicalAdvice::CreateRemote("localhost");
            auto [advice, to, by] = server->GetMedicalAdvice(ticket, DataRowID(1511));
            advice.Set("HealthIssuesDataRowID", 1501);
            advice.Post();
            server->SaveMedicalAdvice(ticket, advice, to, by);
        });
        row("discontinued in a stranger's name", 17, [](const Ticket &ticket) {
            CoWarning::CreateRemote("localhost")->CancelWarning(ticket, DataRowID(3004), 1, olof, Now(), "Over");
        });
    }
    void forgedRowsAreRefused()
    {
        QFETCH(std::function<void(const Ticket &)>, attempt);
        SampleClinic clinic;
        QTEST(ErrorOf([&] { attempt(clinic.Open()); }), "error");
    }

    void patientsAreFoundUnderTheirOwnNames()
    {
        SampleClinic clinic;
        const Ticket ticket = clinic.Open();
        const auto server = CoEditPatient::CreateRemote("localhost");
        Recordset rows = With(server->GetPatient(ticket, per), {{"MasterPatientID", QVariant()}, {"NameFold", QVariant()}, {"CodeNumberKey", QVariant()}});
        rows.Set("MasterPatientID", 514);
        rows.Set("NameFold", "berg, anna");
        rows.Set("CodeNumberKey", "19800214T044");
        rows.Set("PhoneNumber", "1");
        rows.Post();
        server->SavePatient(ticket, rows);
        const Recordset saved = server->GetPatient(ticket, per);
        QCOMPARE(saved.Text("PhoneNumber"), "1");
        QVERIFY(!saved.Bool("DoubleReg"));
        const auto search = CoGetPatient::CreateRemote("localhost");
        QCOMPARE(search->SearchPatients(ticket, "Berg, Anna", EmptyDate, 0).RecordCount(), 1);
        QCOMPARE(search->FindPatientByCodeNumber(ticket, "19800214T044").Get<PatientID>("PatientID"), PatientID(514));
    }

    // Who has discontinued a record of another unit owns the row that tells of it, and no way into the record.
    void theEndOfARecordOpensNothing()
    {
        SampleClinic clinic;
        const Ticket north = clinic.Open(), south = clinic.Open(18, 4);
        const auto warnings = CreateDataRowFacade("{91E21717-56A3-4135-8498-ED7F69027940}", "localhost");
        Recordset row = warnings->NewDataRow(south, per, CaseBookID(7), UnitID(4));
        row.Set("Text", "Penicillin");
        row.Post();
        const DataRowID record = warnings->SaveDataRows(south, row);
        CoWarning::CreateRemote("localhost")->CancelWarning(north, record, 1, anna, Now(), "Over");
        const DataRowID end(clinic.Value("SELECT CancelDataRowID FROM DataRow WHERE DataRowID = ?", {record}).toInt());
        row = warnings->GetDataRow(south, record);
        row.Set("Private", true);
        row.Post();
        warnings->SaveDataRows(south, row);
        QCOMPARE(clinic.Value("SELECT Private FROM DataRow WHERE DataRowID = ?", {end}).toInt(), 1);
        QCOMPARE(ErrorOf([&] { CoJournal::CreateRemote("localhost")->SetPrivate(north, {end}, false); }), 15);
        QCOMPARE(ErrorOf([&] { warnings->GetDataRow(north, end); }), 15);
    }
};

TEST_CLASS(TestAccessRules)
#include "accessrules.moc"
