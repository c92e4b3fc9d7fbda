#pragma once
#include "modules/prescriptions/medicationmodule.h"

// Where drugs are prescribed on forms, with the operations that the interfaces of these countries have alike.
template<class Interface> class FormModule : public MedicationModule {
public:
    Recordset NewEntry() override { return Ask(&Interface::NewPrescription); }
    RecordRows GetForm(DataRowID id, int version) override
    {
        const auto [head, lines, packages] = Ask(&Interface::GetPrescriptionFormVersion, id, version);
        return {head, {lines, packages}};
    }
    RecordRows GetRow(DataRowID id, int version = -1) override
    {
        const RecordRows entry = Ask(&Interface::GetPrescriptionVersion, id, version);
        return entry.IsEmpty() ? GetForm(id, version) : entry;
    }
    void SignRow(DataRowID id, int version) override { Ask(&Interface::SignPrescription, id, version); }
    void DiscontinueRow(DataRowID id, int version, const QString &comment, const QString &) override
    {
        Ask(&Interface::DiscontinuePrescription, id, version, GetParty()->workFor.userID, GetParty()->GetDate(), comment);
    }

protected:
    using MedicationModule::MedicationModule;

private:
    Recordset GetFormsOfPrescription(DataRowID origin) override { return OfPatient(&Interface::GetFormsOfPrescription, origin); }
};
