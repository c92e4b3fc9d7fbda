#include "allmodules.h"
#include "frames/casebookexport.h"
#include "modules/cases_groups/cardreader/cardreader_data.h"
#include "modules/cases_groups/cases/case_data.h"
#include "modules/cases_groups/groups/groups_data.h"
#include "modules/cases_groups/procedures/measure_data.h"
#include "modules/child_health/childcare/childcare_data.h"
#include "modules/child_health/development/childdevelop_data.h"
#include "modules/communication/messages/communication_data.h"
#include "modules/communication/mail/mail_data.h"
#include "modules/communication/messagetest/msgtest_data.h"
#include "modules/communication/patientoverview/cps_data.h"
#include "modules/communication/sms/sms_data.h"
#include "modules/diagnoses/attention/attention_data.h"
#include "modules/diagnoses/diagnosis/diagnosis_data.h"
#include "modules/diagnoses/healthissue/healthissue_data.h"
#include "modules/diagnoses/heredity/heredity_data.h"
#include "modules/diagnoses/medicaladvice/medicaladvice_data.h"
#include "modules/diagnoses/summary/summary_data.h"
#include "modules/diagnoses/symbol/symbol_data.h"
#include "modules/drawing_dictation/drawing/draw_data.h"
#include "modules/diagnoses/vaccination/vaccination_data.h"
#include "modules/diagnoses/warning/warning_data.h"
#include "modules/documents/docform.h"
#include "modules/documents/document_data.h"
#include "modules/drawing_dictation/dictation/dictate_data.h"
#include "modules/economy/module/economy_data.h"
#include "modules/economy/module/economyza_data.h"
#include "modules/journal/bookmemo_data.h"
#include "modules/journal/journal_data.h"
#include "modules/journal/journalaccesslog.h"
#include "modules/journal/yellownote_data.h"
#include "modules/lab/lab_data.h"
#include "modules/lab/radiology/kinds.h"
#include "modules/national_billing/talon/talon_data.h"
#include "modules/national_billing/bills/economydk_data.h"
#include "modules/measurements/nutrition/nutrition_data.h"
#include "modules/measurements/statuscheck/status_data.h"
#include "modules/measurements/timeseries/timeserie_data.h"
#include "modules/patients/address/address_data.h"
#include "modules/patients/contact/contact_data.h"
#include "modules/patients/container_data.h"
#include "modules/patients/patients_data.h"
#include "modules/planner/planner_data.h"
#include "modules/prescriptions/aids/aid_data.h"
#include "modules/prescriptions/danish/prescdk_data.h"
#include "modules/prescriptions/international/presc_data.h"
#include "modules/prescriptions/swedish/prescription_data.h"
#include "modules/prescriptions/swedish/prescwatch.h"
#include "modules/reports/reportplugin_data.h"
#include "modules/school_health/absence/absence_data.h"
#include "modules/school_health/classes/classadmin_data.h"
#include "modules/sickleave/latvian/sickleavelv_data.h"
#include "modules/sickleave/swedish/sicklist_data.h"
#include "modules/worklists/attestation/attestation_data.h"
#include "modules/worklists/drafts/draft_data.h"
#include "modules/worklists/todo/todo_data.h"
#include "modules/worklists/tracking/docwatch_data.h"
#include "modules/worklists/webbrowser/webbrowser_data.h"
#include "shell/overviews/overviewmodule.h"
#include "shell/patients/registerpatient.h"
#include "shell/window/actions.h"

// Every module of the program, one line each. Lists and menus show them in this order.
void RegisterModules()
{
    RegisterModuleDataClass<TZVOverWiev>();
    RegisterModuleDataClass<TZVPatientattributes2Data>();
    RegisterModuleDataClass<TZVPatientPropertyData>();
    RegisterModuleDataClass<TZVKontaktData>();
    RegisterModuleDataClass<TZVDiagnoseData>();
    RegisterModuleDataClass<TZVPrescData>();
    RegisterModuleDataClass<TZVPrescriptionData>();
    RegisterModuleDataClass<TZVPrescriptionDkData>();
    RegisterModuleDataClass<TZVAidData>();
    RegisterModuleDataClass<TZVPrescWatchData>();
    RegisterModuleDataClass<TZVWarningData>();
    RegisterModuleDataClass<TZVAttentionData>();
    RegisterModuleDataClass<TZVLabData>();
    RegisterModuleDataClass<TZVHealthIssuesData>();
    RegisterModuleDataClass<TZVMedicalAdviceData>();
    RegisterModuleDataClass<TZVVaccinationData>();
    RegisterModuleDataClass<TZVStatusData>();
    RegisterModuleDataClass<TZVTimeSerieData>();
    RegisterModuleDataClass<TZVNutritionData>();
    RegisterModuleDataClass<TZVSickListData>();
    RegisterModuleDataClass<TZVSickLeaveLvData>();
    RegisterModuleDataClass<TZVTalonData>();
    RegisterModuleDataClass<TZVSummaryData>();
    RegisterModuleDataClass<TZVHeredityData>();
    RegisterModuleDataClass<TZVChildDevelopData>();
    RegisterModuleDataClass<TZVChildCareData>();
    RegisterModuleDataClass<TZVSymbolData>();
    RegisterModuleDataClass<TZVMeasureData>();
    RegisterModuleDataClass<TZVDrawData>();
    RegisterModuleDataClass<TZVDocumentData>();
    RegisterModuleDataClass<TZVJournalData>();
    RegisterModuleDataClass<TZVJournalAccessLogData>();
    RegisterModuleDataClass<TZVYellowNoteData>();
    RegisterModuleDataClass<TZVBookMemoData>();
    RegisterModuleDataClass<TZVDictateData>();
    RegisterModuleDataClass<TZVReportPluginData>();
    RegisterModuleDataClass<TZVCaseData>();
    RegisterModuleDataClass<TZVGroupsData>();
    RegisterModuleDataClass<TZVCardReaderData>();
    RegisterModuleDataClass<TZVAddressData>();
    RegisterModuleDataClass<TZVClassAdminData>();
    RegisterModuleDataClass<TZVAbsenceData>();
    RegisterModuleDataClass<TZVCommunicationData>();
    RegisterModuleDataClass<TZVplannerData>();
    RegisterModuleDataClass<TZVEconomyData>();
    RegisterModuleDataClass<TZVEconomyZAData>();
    RegisterModuleDataClass<TZVEconomyDkData>();
    RegisterModuleDataClass<TZVToDoData>();
    RegisterModuleDataClass<TZVMailData>();
    RegisterModuleDataClass<TZVSMSData>();
    RegisterModuleDataClass<TZVcpsData>();
    if (TZVMSGTestData::IsWanted())
        RegisterModuleDataClass<TZVMSGTestData>();
    RegisterModuleDataClass<TZVAttestationData>();
    RegisterModuleDataClass<TZVDraftData>();
    RegisterModuleDataClass<TZVDocWatchData>();
    RegisterModuleDataClass<TZVWebBrowserData>();
}

// Dialogs of modules that the main window opens.
void ConnectDialogs()
{
    TRegNewPatient::dialog = RegisterNewPatient;
    TUpdatePatient::dialog = UpdatePatient;
    FormInputHook = ShowFormInTestWindow;
    TZVDocumentData::StructuredKinds = RadiologyAndReferralKinds<StructuredKind>();
    MainActions::sendCaseBook = [](PatientID patient) {
        TZVExport dialog(QApplication::activeWindow());
        dialog.SetExportFields({{.patientID = patient}});
        dialog.ShowModal();
    };
}
