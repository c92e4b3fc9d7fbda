#pragma once

// Numbers that stand in the store and in casebooks sent to other clinics: they never change.

// DataRow.RecordClass: the module's number x 10, plus 1, 2, ... for further classes of a module.
enum RecordClassNumber : int {
    rcSkeleton = 0,
    rcPrescSV = 10, rcPrescSVForm = 11, rcDiagnosis = 20, rcWarning = 30, rcLabOrder = 40, rcLabResult = 41, rcCaseBookMemo = 50,
    rcContact = 60, rcMeasure = 70, rcDocument = 80, rcAttention = 90, rcSummary = 100, rcSymbol = 110, rcDictation = 120,
    rcMeasurement = 130, rcSickList = 140, rcGrowth = 150, rcPresc = 160, rcDrawing = 170, rcVaccination = 180, rcStatusCheck = 200,
    rcHealthIssue = 220, rcMedicalAdvice = 240, rcChildDevelopment = 250, rcHeredity = 260, rcPrescDk = 270, rcPrescDkSet = 271,
    rcAidProv = 280, rcSickLeaveLv = 290, rcNutrition = 300,
};

// DataRow.SignState, of the newest version.
enum TSignState : int { ssNotNeeded = 0, ssWaiting = 1, ssDraft = 2, ssSigned = 3 };

// DataRowLink.OwnerKind
enum LinkKind : char { lkNone = 0, lkToDo = 'T', lkMail = 'M', lkAppointment = 'A', lkWaitingPlace = 'W', lkCase = 'C' };
