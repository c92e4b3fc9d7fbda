#pragma once
#include "core/facade/editpatient.h"
#include "core/session/ask.h"
#include "core/session/party.h"

// Of a patient who is registered twice, the registration with the present number and address, to which letters go. Otherwise the patient.
inline PatientID MainRegistration(PatientID patient)
{
    const Recordset master = Ask(&IEditPatient::GetDoubleRegistration, patient);
    return master.IsEmpty() ? patient : master.Get<PatientID>("PatientID");
}

// Whether two patients are one person who is registered twice, or the same patient.
inline bool IsSamePerson(PatientID one, PatientID other)
{
    return one == other || MainRegistration(one) == MainRegistration(other);
}

// Whether what is written for the other one can stand in this patient's casebook. The server is not asked: a list that is read again for nothing does no harm.
inline bool MayConcern(const TZVPatient &patient, PatientID other)
{
    return other == patient.patientID || patient.registrations > patient.patientID.value;
}

// What whoever wants to open a record of the patient's other registration is told: it is worked on in the casebook there.
inline QString OtherRegistration(PatientID other)
{
    const TZVPerson person = FrameData()->LoadPerson(other);
    return QCoreApplication::translate("EditFrameBase", "Double registered:") + ' ' + person.GetCodeNumberText() + ' ' + person.name;
}

// Right before a record of a list is changed: a colleague may have removed a wrong link since the list was read.
inline void CheckSamePerson(PatientID own, PatientID owner, bool underEitherNumber = true)
{
    if (!own || owner == own)
        return;
    if (!IsSamePerson(owner, own))
        throw Error(QCoreApplication::translate("EditFrameBase", "This record belongs to another patient."));
    if (!underEitherNumber)
        throw Error(OtherRegistration(owner));
}
inline void CheckSamePerson(const TZVParty &party, PatientID owner, bool underEitherNumber = true)
{
    CheckSamePerson(party.GetPatient().patientID, owner, underEitherNumber);
}
