#include "frames/storedlinks.h"
#include "core/session/framedata.h"
#include "frames/attatchments.h"

namespace {
void AddLink(TZVDataRowLinkList &list, PatientID patient, CaseBookID caseBook, DataRowID row = {}, TModuleID module = miNone)
{
    *list.AddLink() = row ? TZVDataRowLink{caseBook, row, patient, module, FrameData()->GetModuleCaption(module)}
                          : TZVDataRowLink{.caseBookID = caseBook, .patientID = patient};
}
}

void ShowStoredLinks(TfrmAttatchments &frame, Recordset links)
{
    for (links.First(); !links.Eof(); links.Next())
        frame.Tree->AddLink({links.Get<CaseBookID>("JournalTypeID"), links.Get<DataRowID>("DataRowID"), frame.patientID, IntToModuleID(links.Int("ModuleID"))});
}

void WriteStoredLinks(const TfrmAttatchments &frame, Recordset &links)
{
    DeleteAllRecords(links);
    for (int index = -1; frame.NextLinkIndex(index);) {
        const auto link = frame.Tree->GetNodeInfo(index);
        links.Append();
        links.Set("JournalTypeID", link.caseBookID);
        if (link.dataRowID)
            links.Set("DataRowID", link.dataRowID);
        links.Post();
    }
}

void PasteLinksWithTexts(const TZVDataRowLinkList &links, TfrmAttatchments &frame, QLineEdit *subject, QPlainTextEdit *text)
{
    if (!frame.PasteLinks(links))
        return;
    if (subject->text().isEmpty())
        subject->setText(links.subject);
    if (text->document()->isEmpty())
        text->setPlainText(links.description);
}

void AddStoredLinks(TZVDataRowLinkList &list, PatientID patient, Recordset links)
{
    if (patient)
        AddLink(list, patient, myWork);
    for (links.First(); !links.Eof(); links.Next())
        AddLink(list, patient ? patient : PatientID(-1), links.Get<CaseBookID>("JournalTypeID"), links.Get<DataRowID>("DataRowID"),
                IntToModuleID(links.Int("ModuleID")));
}

void AddShownLinks(TZVDataRowLinkList &list, const TfrmAttatchments &frame)
{
    if (!frame.patientID)
        return;
    AddLink(list, frame.patientID, myWork);
    for (int index = -1; frame.NextLinkIndex(index);) {
        const auto link = frame.Tree->GetNodeInfo(index);
        AddLink(list, frame.patientID, link.caseBookID, link.dataRowID, link.moduleID);
    }
}
