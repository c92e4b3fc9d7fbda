#pragma once
#include "core/facade/remote.h"

// What a child was fed, period by period. Records are read and written through IDRFacade.
class INutrition {
public:
    static constexpr char remoteName[] = "INutrition";
    virtual ~INutrition() = default;

    virtual Recordset GetPatientNutrition(const Ticket &ticket, PatientID patient, CaseBookID caseBook) = 0;
};

using CoNutrition = Remote<INutrition>;
