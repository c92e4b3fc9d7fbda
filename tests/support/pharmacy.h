#pragma once
#include "core/facade/communication.h"
#include "core/facade/document.h"
#include "core/facade/drmsgout.h"
#include "core/facade/prescriptions/prescsvwatch.h"
#include "tests/support/messagefolders.h"

inline constexpr PatientID maria(515);
inline constexpr CaseBookID general(7);
inline constexpr UnitID north(3);

// Writes forms with Dolprov and Lipiprov for Maria, each in the dosage that she takes now, and sends them.
struct Pharmacy : SampleClinic {
    const MessageFolders network{*this};
    const Ticket anna = Login("anna");
    const std::shared_ptr<IPrescSV> drugs = CoPrescSV::CreateRemote("localhost");
    const std::shared_ptr<IPrescSVWatch> calls = CoPrescSVWatch::CreateRemote("localhost");
    const std::shared_ptr<ICommunication> messages = CoCommunication::CreateRemote("localhost");
    const std::shared_ptr<IDRMsgOut> sender = std::dynamic_pointer_cast<IDRMsgOut>(CoDocument::CreateRemote("localhost"));
    std::array<DataRowID, 2> taken;
    DataRowID former, form;             // the newest one
    AddressID pharmacy{7};
    int message = 0;

    void Begin(Recordset &row) const
    {
        row.Append();
        for (const auto &[field, value] : QVariantMap{{"PatientID", maria.value}, {"JournalTypeID", general.value}, {"UnitID", north.value}}.toStdMap())
            row.Set(field, value);
        row.Set("DataDate", Today());
    }
    void Take(int drug, const QString &dosage, const QString &strength = {})
    {
        Recordset entry = drugs->NewPrescription(anna);
        Begin(entry);
        entry.Set("Name", drug ? "Lipiprov" : "Dolprov");
        entry.Set("Dosage", dosage);
        entry.Set("Strength", strength);
        entry.Post();
        former = taken[drug];
        taken[drug] = former ? drugs->SaveDoseChange(anna, entry, former, 1) : drugs->SavePrescription(anna, entry);
    }
    void Write(DataRowID changed, char way) { Write(changed, way, {taken[0], taken[1]}); }
    void Write(DataRowID changed, char way, const QList<DataRowID> &told)
    {
        IPrescSV::Form written = drugs->GetPrescriptionForm(anna, changed);
        if (!changed)
            Begin(written[0]);
        else
            written[0].Edit();
        written[0].Set("DeliveryType", QString(way));
        written[0].Set("AddressID", pharmacy);
        written[0].Set("Done", false);
        written[0].Post();
        DeleteAllRecords(written[1]);
        for (const DataRowID drug : told) {
            written[1].Append();
            written[1].Set("SortOrder", told.indexOf(drug) + 1);
            written[1].Set("ValidPeriod", Today().AddDays(300));
            if (drug) {
                written[1].Set("PrescDataRowID", drug);
                CopyFieldValues(written[1], drugs->GetPrescription(anna, drug), {"Name", "Strength", "Dosage"});
            } else {                    // one that stands on no list
                written[1].Set("Name", "Salvprov");
            }
            written[1].Post();
        }
        form = drugs->SavePrescriptionForm(anna, written[0], written[1], written[2]);
    }
    void Ask(const QString &as) { sender->SetToSend(anna, form, as); }
    void Send()
    {
        Ask("Not sent yet");
        SendAsked(sender->GetSentVersions(anna, form).sentSince);
    }
    // "again": the drugs that the patient has got meanwhile, and gets once more
    void SendAsked(const QString &again = {})
    {
        const auto text = NewZRKMessage();
        text.Body().Child("ZRKPrescriptionSv").Child("Name").SetNodeText("Dolprov");
        const int version = drugs->GetPrescriptionForm(anna, form)[0].Int("Version");
        message = std::max(message, sender->SendVersion(anna, form, version, text.XML(), pharmacy, north, maria, UserID(12), 0, message, again));
    }
};
