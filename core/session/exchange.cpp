#include "core/base/dates.h"
#include "core/base/momenttext.h"
#include "core/session/party.h"
#include "formats/messages/moduledataexchange.h"
#include "formats/messages/modulemessage.h"

namespace {
template<class Node> void WriteUser(const Node &node, const TZVPerson &user)
{
    node.SetID(user.userID.value);
    node.SetName(user.name);
    node.SetTitle(user.title);
}
}

ModuleDataExchange::TXMLZRKModuleDataExchange TZVParty::WriteExchangeParty() const
{
    const auto document = NewZRKModuleDataExchange();
    document.OwnerDocument().SetEncoding("UTF-8");
    document.SetRequestIdent({});
    document.SetRequestModuleID(-1);
    const auto party = document.Party();
    party.SetDataDate(DateTimeToXML(GetDate()));
    WriteUser(party.CareLiable(), workFor);
    WriteUser(party.User(), GetCurrentUser());
    party.Unit().SetID(session_ ? session_->unitID.value : 0);
    party.Unit().SetName(session_ ? session_->unitName : QString());
    if (GetContainerKind() >= 2) {
        party.Patient().SetID(patient_.patientID.value);
        party.Patient().SetName(patient_.name);
        party.Patient().SetCodeNumber(patient_.codeNumber);
    }
    return document;
}

ModuleMessage::TXMLZRKModuleMessage TZVParty::WriteModuleMessageHeader() const
{
    const auto document = NewZRKModuleMessage();
    document.OwnerDocument().SetEncoding("UTF-8");
    const auto header = document.Header();
    header.SetCreated(MomentText(Now()));
    header.SetDataDate(MomentText(GetDate()));
    WriteUser(header.OwnedBy(), workFor);
    WriteUser(header.CreatedBy(), GetCurrentUser());
    const auto patient = header.Patient();
    patient.SetID(patient_.patientID.value);
    patient.SetName(patient_.name);
    patient.SetCodeNumber(patient_.codeNumber);
    patient.SetBirthDate(patient_.GetBirthDateText());
    patient.SetTitle(patient_.title);
    header.JournalType().SetID(caseBookID_.value);
    header.JournalType().SetName(session_ ? session_->GetCaseBookName(caseBookID_) : QString());
    header.Unit().SetID(session_ ? session_->unitID.value : 0);
    header.Unit().SetName(session_ ? session_->unitName : QString());
    header.SetSigned(false);
    return document;
}

QString TZVFrameData::GetExchangeClipboardFormat()
{
    return "CF_ZV_XML_EXCHANGE";
}

void TZVFrameData::CopyExchangeToClipboard(const ModuleDataExchange::TXMLZRKModuleDataExchange &document)
{
    QClipboard *const clipboard = QGuiApplication::clipboard();
    const QMimeData *const present = clipboard->mimeData();
    auto *const data = new QMimeData;
    for (const QString &format : present ? present->formats() : QStringList())
        data->setData(format, present->data(format));
    if (present && present->hasImage())
        data->setImageData(present->imageData());
    data->setData(GetExchangeClipboardFormat(), document.OwnerDocument().XML().toUtf8());
    clipboard->setMimeData(data);
}

bool TZVFrameData::HasExchangeOnClipboard()
{
    const QMimeData *const data = QGuiApplication::clipboard()->mimeData();
    return data && data->hasFormat(GetExchangeClipboardFormat());
}

ModuleDataExchange::TXMLZRKModuleDataExchange TZVFrameData::GetExchangeFromClipboard()
{
    const QMimeData *const data = QGuiApplication::clipboard()->mimeData();
    const QByteArray xml = data ? data->data(GetExchangeClipboardFormat()) : QByteArray();
    return GetZRKModuleDataExchange(LoadXMLText(QString::fromUtf8(xml)));
}
