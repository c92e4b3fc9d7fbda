#pragma once
#include "modules/prescriptions/swedish/prescription_common.h"
#include "tests/support/clinic/sampleclinic.h"
#include "tests/support/silthread.h"

// Makes it the drug service of the clinic: SampleSil sil(desk.clinic);
class SampleSil : public SilThread {
public:
    explicit SampleSil(SampleClinic &clinic)
    {
        clinic.Run("UPDATE DrugService SET URLList = ? WHERE Name = 'SIL'", {address});
        ForgetSilUrls();
    }
    ~SampleSil() { ForgetSilUrls(); }
};
