#include "core/session/links.h"
#include "core/session/framedata.h"
#include "formats/messages/moduledataexchange.h"

QString GetLinkText(const TZVDataRowLink &link)
{
    return link.text.isEmpty() ? link.moduleCaption : link.text;
}

PatientID TZVDataRowLinkList::GetPatient() const
{
    const auto isOfFirst = [this](const TZVDataRowLink &link) { return link.patientID == first().patientID; };
    return isEmpty() || !std::ranges::all_of(*this, isOfFirst) ? PatientID(-1) : first().patientID;
}

void WriteLinks(const ModuleDataExchange::TXMLZRKModuleDataExchange &document, const TZVDataRowLinkList &links)
{
    document.SetSourceModuleID(ModuleIDToInt(links.moduleID));
    document.Message().SetSubject(links.subject);
    document.Message().SetText(links.description);
    for (const TZVDataRowLink &link : links) {
        const auto row = document.Datarow().Add();
        row.SetRowID(link.dataRowID.value);
        row.SetPatientID(link.patientID.value);
        row.SetJournalID(link.caseBookID.value);
        row.SetModuleID(ModuleIDToInt(link.moduleID));
        row.SetCaption(GetLinkText(link));
    }
}

TZVDataRowLinkList ReadLinks(const ModuleDataExchange::TXMLZRKModuleDataExchange &document)
{
    // a copied case has a patient, and neither record nor casebook
    const auto number = [](const TXMLNode &node, const char *name) { return node.HasChild(name) ? XMLValue<int>(node.Child(name).NodeText()) : -1; };
    TZVDataRowLinkList links;
    links.moduleID = IntToModuleID(number(document, "SourceModuleID"));
    links.subject = document.Message().Subject();
    links.description = document.Message().Text();
    for (const auto row : document.Datarow())
        links << TZVDataRowLink{.caseBookID = CaseBookID(number(row, "JournalID")), .dataRowID = DataRowID(number(row, "RowID")),
                                .patientID = PatientID(number(row, "PatientID")), .moduleID = IntToModuleID(number(row, "ModuleID")), .text = row.Caption()};
    return links;
}

TZVDataRowLinkList CopiedLinks()
{
    try {
        return TZVFrameData::HasExchangeOnClipboard() ? ReadLinks(TZVFrameData::GetExchangeFromClipboard()) : TZVDataRowLinkList();
    } catch (const std::exception &) {
        return {};                      // another program has copied a text in this format
    }
}
