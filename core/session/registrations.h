#pragma once
#include "core/facade/editpatient.h"
#include "core/session/ask.h"

// Whether two patients are one person who is registered twice, or the same patient.
inline bool IsSamePerson(PatientID one, PatientID other)
{
    const auto masterOf = [](PatientID id) {
        const Recordset master = Ask(&IEditPatient::GetDoubleRegistration, id);
        return master.IsEmpty() ? id : master.Get<PatientID>("PatientID");
    };
    return one == other || masterOf(one) == masterOf(other);
}
