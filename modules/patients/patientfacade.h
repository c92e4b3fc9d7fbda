#pragma once
#include "core/facade/editpatient.h"
#include "core/facade/getpatient.h"
#include "core/session/ask.h"

// A patient's data
inline Recordset LoadPatientRecord(PatientID id) { return Ask(&IEditPatient::GetPatient, id); }
inline Recordset LoadPatientAddresses(PatientID id) { return Ask(&IEditPatient::GetPatientAddresses, id); }
inline Recordset LoadRelatives(PatientID id) { return Ask(&IEditPatient::GetRelatives, id); }
inline Recordset LoadEmployer(PatientID id) { return Ask(&IEditPatient::GetEmployers, id); }
inline Recordset GetPatientCodeList(PatientID id) { return Ask(&IEditPatient::GetPatientCodes, id); }
inline Recordset GetCodeNumberHistoryList(PatientID id) { return Ask(&IEditPatient::GetCodeNumberHistory, id); }
inline Recordset GetDoubleRegistration(PatientID id) { return Ask(&IEditPatient::GetDoubleRegistration, id); }
inline Recordset GetDoubleRegisteredList(PatientID id) { return Ask(&IEditPatient::GetDoubleRegistered, id); }

// The day that another system tells; none when it cannot be read.
inline DateTime DayFromXML(const QString &text) { return DateTime(QDate::fromString(text.left(10), Qt::ISODate)); }

// Terms, code systems, units and users to choose from
inline Recordset GetTitleList() { return Ask(&IEditPatient::GetTitles); }
inline Recordset GetMaritalStatusList() { return Ask(&IEditPatient::GetMaritalStatuses); }
inline Recordset LoadNationalities() { return Ask(&IEditPatient::GetNationalities); }
inline Recordset LoadLanguages() { return Ask(&IEditPatient::GetLanguages); }
inline Recordset GetFamilyDoctorStatusList() { return Ask(&IEditPatient::GetFamilyDoctorStatuses); }
inline Recordset LoadRelativeTypes() { return Ask(&IEditPatient::GetRelativeTypes); }
inline Recordset GetCodeTermList() { return Ask(&IEditPatient::GetCodeTerms); }
inline Recordset GetUnitList() { return Ask(&IEditPatient::GetUnits); }
inline Recordset GetUnitUserList(UnitID id) { return Ask(&IEditPatient::GetUnitUsers, id); }

// Finding patients
inline Recordset LoadRecentPatients() { return Ask(&IGetPatient::GetRecentPatients, 20, FrameData()->unitID); }
inline Recordset LoadPatientsByCodeNumberHistory(const QString &codeNumber) { return Ask(&IGetPatient::FindPatientsByCodeNumberHistory, codeNumber); }
inline Recordset LoadPatientsByBirthDate(DateTime date) { return Ask(&IGetPatient::FindPatientsByBirthDate, date); }
inline Recordset FindPatientsByCodeNumber(const QString &codeNumber) { return Ask(&IGetPatient::FindPatientByCodeNumber, codeNumber); }
inline Recordset LoadUnitJournalTypes() { return Ask(&IGetPatient::GetPatientJournalTypes, FrameData()->unitID); }
inline Recordset LoadCodeNumberTypes() { return Ask(&IGetPatient::GetCodeNumberTypes); }
inline bool IsOnlineRegisterEnabled() { return Ask(&IGetPatient::IsOnlineRegisterEnabled); }
