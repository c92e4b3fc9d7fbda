#include "modules/sickleave/swedish/sicklist_data.h"
#include "controls/richtext/richpreview.h"
#include "controls/secondclick.h"
#include "core/base/dates.h"
#include "core/base/text.h"
#include "core/facade/address.h"
#include "core/facade/sicklist.h"
#include "modules/record/ownrecords.h"
#include "modules/record/sending.h"
#include "modules/sickleave/swedish/sicklist_dialogs.h"
#include "modules/sickleave/swedish/sicklist_edit.h"
#include "modules/sickleave/swedish/sicklist_overview.h"
#include "modules/sickleave/swedish/sicklist_view.h"

namespace {
constexpr std::array periodMembers{std::pair{&SickList::start25, &SickList::end25}, std::pair{&SickList::start50, &SickList::end50},
                                   std::pair{&SickList::start75, &SickList::end75}, std::pair{&SickList::start100, &SickList::end100}};
}

QString SickList::Period::Text() const
{
    return DateToDisplayString(false, start) + " - " + DateToDisplayString(false, end);
}

QList<SickList::Period> SickList::Periods() const
{
    QList<Period> periods;
    for (int i = 0; const auto &[start, end] : periodMembers)
        if (const int percent = sickLeavePercents[i++]; !(this->*start).IsEmpty() && !(this->*end).IsEmpty())
            periods << Period{percent, this->*start, this->*end};
    return periods;
}

void SickList::SetPeriod(int percent, DateTime start, DateTime end)
{
    const auto &members = periodMembers[percent / 25 - 1];
    this->*members.first = start;
    this->*members.second = end;
}

TZVSickListData::TZVSickListData(QObject *container)
    : RecordModule(container, module, {.name = "SickList",
                                       .records = RecordsOf(&ISickList::NewSickList, &ISickList::GetSickLists, &ISickList::GetSickListVersion,
                                                            &ISickList::SignSickList, &ISickList::SaveSickList),
                                       .icon = "sickleave", .dataSet = "SickLeave (SV)", .caption = tr("Sickleave (SV)"),
                                       .newHint = tr("Sicklist"), .overview = tr("Sickleave (SV)"), .overviewHint = tr("Sicklist"),
                                       .overviewFrame = Make<TfrmSickListOverView>, .editFrame = Make<TfrmSickListEdit2007>,
                                       .viewFrame = Make<TfrmSickListView>, .miniFrame = Make<TfrmSickListMini>,
                                       .settingsFrame = Make<TZVSickListSettingsFrame>})
{
}

Recordset TZVSickListData::MessageAddresses() const
{
    return Ask(&IAddress::GetReceivers, "ZRKSickLeaveSv");
}

bool TZVSickListData::ProcessDataRow(DataRowID id)
{
    const RecordRows rows = GetRow(id);
    if (rows.IsEmpty())
        return false;
    const auto stored = FromRow<SickList>(rows);
    Recordset addresses = MessageAddresses();
    addresses.SetFilter("EID <> null");
    addresses.SetFiltered(true);
    addresses.First();
    if (addresses.IsEmpty()) {
        MessageDlgDefault(tr("AddressID not found. Unable to send."), mtError, mbOK);
        return false;
    }
    auto address = addresses.Get<AddressID>("AddressID");
    if (addresses.RecordCount() > 1) {
        TFormSickListSelectAddress dialog(QApplication::activeWindow());
        dialog.FillAddresses(addresses);
        const SecondClickGuard::Unasked unasked;        // a word would choose one, and Enter send the certificate there
        if (dialog.ShowModal() != mrOk) {
            MessageDlgDefault(tr("Address not selected. Unable to send."), mtError, mbOK);
            return false;
        }
        address = dialog.GetAddressID();
    }
    Certificate certificate;
    ReadCertificateXML(stored.xmlData, certificate);
    return SendCommunicationMessage(dynamic_cast<IDRMsgOut &>(*CoSickList::CreateRemote(FrameData()->host)), rows,
                                    CertificateMessage(certificate, id.value, stored.version), address, tr("Sickleave to"));
}

void TZVSickListData::Preview(const SickList &certificate, TfrmDataRowPreViewRich &preview)
{
    preview.AddTextRow(tr("Diagnos"), certificate.diagnosisCode + ' ' + certificate.diagnosis);
    for (const SickList::Period &period : certificate.Periods())
        preview.AddTextRow(tr("Nedsatt %1%").arg(period.percent), period.Text());
    AddUnlessEmpty(preview, tr("Comment"), ReplaceLineBreaks(certificate.comment, " "));
}

void TZVSickListData::Entry(const SickList &certificate, IDataRow &entry)
{
    entry.AddText(tr("Sickleave (SV)"), false, certificate.diagnosisCode + ' ' + certificate.diagnosis);
    for (const SickList::Period &period : certificate.Periods())
        entry.AddText(QString::number(period.percent) + '%', true, period.Text());
    if (!certificate.comment.isEmpty())
        entry.AddText(tr("Kommentar"), true, certificate.comment);
}

Recordset TZVSickListData::PrintFields(const RecordRows &records) const
{
    using S = SickList;
    const auto day = [](const char *name, DateTime S::*member) {
        return PrintField<S>{name, FieldType::DateTime, 0,
                             [member](const S &s) { return (s.*member).IsEmpty() ? QVariant() : QVariant::fromValue(s.*member); }};
    };
    return PrintTable<S>(Read(records), {day("StartDate25", &S::start25), day("StartDate50", &S::start50), day("StartDate75", &S::start75),
                                         day("StartDate100", &S::start100), day("EndDate25", &S::end25), day("EndDate50", &S::end50),
                                         day("EndDate75", &S::end75), day("EndDate100", &S::end100),
                                         {"Diagnosis", FieldType::String, 250, [](const S &s) { return s.diagnosis; }},
                                         {"DiagnosisCode", FieldType::String, 10, [](const S &s) { return s.diagnosisCode; }}});
}

#include "moc_sicklist_data.cpp"
