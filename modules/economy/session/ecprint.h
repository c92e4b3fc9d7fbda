#pragma once
#include "shell/printing/reportmanager.h"

// Prints about the patient of a payment. Where there is none, the patient of the casebook that the register stands in must not be
// named on the paper.
class EcReportManager : public TZVReportManager {
public:
    EcReportManager(TZVParty *party, const QString &reportName, PatientID patient) : TZVReportManager(party, reportName)
    {
        nobody_.SetFrameData(FrameData());
        if (party)
            nobody_.workFor = party->workFor;
        if (!party || !patient)
            this->party = &nobody_;
        SetPatientID(patient);
    }

private:
    TZVParty nobody_;
};
