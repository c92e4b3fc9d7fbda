#include "shell/patients/openpatients.h"
#include "core/base/messages.h"
#include "core/facade/editpatient.h"
#include "core/session/ask.h"

namespace {
auto DataOf(const TZVPatient &p)
{
    return std::tie(p.name, p.nameMark, p.title, p.sex, p.codeNumber, p.codeNumberType, p.birthDate, p.deceased, p.deceasedDate,
                    p.isPrivate, p.doubleReg, p.registrations, p.interpreterNeeded, p.homePhone, p.workPhone, p.mobilePhone, p.email,
                    p.address1, p.address2, p.zipCode, p.city, p.district, p.state, p.cityCode, p.districtCode, p.stateCode, p.country,
                    p.familyDoctor, p.familyDoctorUnit, p.familyDoctorStatus);
}
}

void ReadOpenPatients(bool changedByOthers)
{
    QList<TZVParty *> open;
    QList<PatientID> patients;
    for (IFramesetContainer *const container : FrameData()->GetContainers())
        if (TZVParty *const party = container->GetParty(); party->GetPatient()) {
            open << party;
            patients << party->GetPatient().patientID;
        }
    if (open.isEmpty())
        return;
    Recordset rows = Ask(&IEditPatient::GetPatientSummaries, patients);
    bool isLinkedAnew = false;
    for (TZVParty *const party : open) {
        const TZVPatient &before = party->GetPatient();
        if (!rows.Locate("PatientID", before.patientID.value))
            continue;
        const TZVPatient now = TZVPatient::FromRow(rows);
        isLinkedAnew |= now.registrations != before.registrations;
        if (DataOf(now) == DataOf(before))
            continue;
        // What was chosen for this casebook by hand stays; and a note that was begun as private is not opened to others by a colleague.
        if (now.isPrivate != before.isPrivate && (now.isPrivate || !changedByOthers || !party->IsEditing()))
            party->isPrivate = now.isPrivate;
        party->SetPatient(now);
        for (const TModuleID shown : {miPatAttributes, miPatAttribContainer})       // on the overview, and on a page of its own
            PostAppMessage({.number = amDataRowUpdated, .sender = shown, .party = party->Key(), .patient = now.patientID,
                            .from = AppMessages::Instance()});
    }
    if (isLinkedAnew)                                   // lists and warning signs tell of the other registration, too
        PostAppMessage({.number = amDataRowsChanged, .sender = miAll});
}
