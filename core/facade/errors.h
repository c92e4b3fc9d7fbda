#pragma once
#include "core/facade/types.h"

// Why the server refuses: if (error.Number() == erNoReadAccess). Other programs know the numbers, so they stay what they are.
// The numbers that have no name here repeat the text of another one, or belong to nothing that the server does.
enum ErrorNumber : int {
    // The call, the session, rights
    erUndefined = 0, erNoRecordAffected = 1, erNotConnected = 2, erNotEnoughParameters = 3, erUserIDNotFound = 4,
    erUserDataIDNotFound = 5, erInsufficientRights = 7, erInvalidTicket = 12, erSessionEnded = 13, erWrongLogin = 25,
    erUnitNotFound = 34, erUserNotFound = 35, erUserNotOnUnit = 37, erWrongUser = 49, erInvalidDate = 81, erWrongPassword = 99,
    erNoAccessToUnit = 121, erVersionsDiffer = 126, erFieldMissing = 180, erMustChangePassword = 192, erPasswordExpired = 193,
    erPasswordTooWeak = 194, erAdminRightsRequired = 197,

    // Records of a casebook, and links to them
    erMayNotSign = 8, erDataRowNotFound = 9, erSignNotLastVersion = 10, erVersionNotFound = 11, erNoReadAccess = 15,
    erNoWriteAccess = 16, erOwnerNoWriteAccess = 17, erUnitChanged = 18, erCaseBookChanged = 19, erPatientChanged = 20,
    erDataRowDeleted = 21, erWrongLinkedDataRow = 47, erWrongLinkedCaseBook = 48, erPatientMissing = 53, erDeleteNotLastVersion = 132,
    erModifyNotLastVersion = 133,

    // Discontinued twice
    erWarningCanceled = 38, erDrugCanceled = 42, erPrescriptionCanceled = 46, erDiagnosisCanceled = 60, erAttentionCanceled = 61,
    erHealthIssueCanceled = 144,

    // Several in one save, where an operation takes one
    erMultiplePatients = 22, erMultipleUsers = 36, erMultipleKeywords = 39, erMultipleNotes = 40, erMultipleDrugs = 41,
    erMultipleRecords = 45, erMultipleMails = 57, erMultipleDiagnoses = 59, erMultipleSummaries = 63, erMultipleDocuments = 77,
    erMultipleTrMains = 85, erMultipleTrArticles = 86, erMultipleEcArticles = 87, erMultipleTrSessions = 90, erMultipleTmPeriods = 95,
    erMultipleDrawings = 96, erMultipleWaitingItems = 97, erMultipleMeasurements = 100, erMultipleLabResults = 104,
    erMultipleAddresses = 108, erMultipleLabOrders = 109, erMultiplePersons = 117, erMultipleDrawTemplates = 120,
    erMultipleStatusChecks = 130, erMultipleAccidents = 143, erMultiplePrescriptions = 149, erMultiplePrescriptionForms = 150,
    erMultipleAids = 167, erMultipleGroups = 198,

    // Patients
    erBirthDateRequired = 23, erNameRequired = 24, erInvalidCodeNumberType = 78, erInvalidCodeNumber = 79, erMasterHasMaster = 83,
    erDoubleHasDoubles = 84, erNoPersonProvider = 166, erNoOutsideDatabase = 175, erOneActiveAddress = 188, erOneDomicileAddress = 189,
    erOneMainEmployer = 190,

    // Address book
    erGroupOfUserAndUnit = 70, erMayNotChangeSystemGroup = 71, erOthersGroup = 72, erMayNotChangeUnitGroup = 73,
    erOthersGroupAddresses = 74, erInvalidAddressEID = 88, erInvalidUnitEID = 89, erAddressRequired = 107,

    // Electronic messages, sent and received
    erUnitHasNoEID = 134, erMessageTypeInactive = 135, erMustBeSentByOwner = 136, erAddressHasNoEID = 153, erMessageTypeNotTaken = 154,
    erMessageNotLabResult = 155, erYourRefMissing = 156, erYourRefNotInteger = 157, erYourRefNotFound = 158, erOtherUnitInMessage = 159,
    erOtherPatientInMessage = 160, erMessageTypeNotFound = 163, erMessageNotDocument = 182,

    // Mail, SMS, patient overview
    erNewMailNotSupported = 54, erMailPatientMissing = 55, erMailReceiverRequired = 56, erReadDateNotEmpty = 58,
    erCPSTicketUnreadable = 161, erCPSMessageUnreadable = 162, erNoAddressForReminder = 164, erOthersSMS = 195, erNoAddressForSMS = 196,
    erNoAddressForPatientOverview = 209,

    // Diagnoses, warnings, summaries, yellow notes, reports, web links
    erDiaItemNotFound = 26, erDiaFolderNotFound = 27, erNeitherUnitNorCaseBook = 43, erBothUnitAndCaseBook = 44,
    erTextOrATCCodeRequired = 62, erSecondSummary = 64, erOthersWebAddress = 75, erNoAccessToReport = 118,

    // Documents, drawings, status checks, lab, prescriptions
    erDrawImageRequired = 52, erTermMissing = 66, erHasLinkedDocuments = 80, erResultGroupRequired = 105, erResultItemRequired = 106,
    erOrderItemRequired = 125, erStatusItemRequired = 131, erNoBackgroundImage = 137, erShortDosageExists = 148,

    // Sick leave
    erCapacityStartMissing = 111, erCapacityEndMissing = 112, erCapacityPeriodMissing = 113, erFormTypeMissing = 168,
    erInvalidDateInterval = 169, erSequenceMissing = 170, erOriginMissing = 171, erSequenceNotStated = 172,

    // Planner, waiting lists, groups
    erMayNotReadAppointment = 101, erMayNotReadWaitingItem = 114, erMayNotSaveWaitingItem = 115, erMayNotSaveAppointment = 116,
    erNoAccessToPlanner = 127, erResourceNotFound = 165, erAppointmentRequired = 199, erGroupRequired = 200,
    erCreatorGroupMissing = 201,

    // School and child care
    erAttendancesOverlap = 138, erClassExists = 139, erSchoolYearExists = 140, erSchoolYearsOverlap = 141, erSchoolInUse = 142,
    erRegistrationsOverlap = 151, erStartAfterEnd = 152,

    // Cash register
    erCashSessionOpen = 91, erCashSessionClosed = 92, erPaymentUnchangeable = 93, erCashSessionNotFound = 94, erOtherCashRegister = 128,
    erSummationNotSavable = 129, erSeveralContracts = 174, erClaimNotLastVersion = 176, erClaimReported = 177,
    erClaimPaymentCanceled = 178, erArticleExists = 181, erPatientDeceased = 202, erPatientDoubleRegistered = 203,

    // National billing
    erReferralHasBills = 183, erNumberNotStated = 184, erDiagnosisRequired = 185, erWrongNumberOfMainDiagnoses = 186,
    erOthersTalon = 187, erEndDateRequired = 191,
};

// The texts of the server's error numbers; null where a number has none.
extern const std::array<const char *, 210> ServerErrorTexts;
QString ServerErrorText(int number);                                    // "Error undefined" for a number without a text

// throw ServerError(erNoReadAccess);    The detail takes the place of "%s".
FacadeError ServerError(ErrorNumber number, const QString &detail = {});
