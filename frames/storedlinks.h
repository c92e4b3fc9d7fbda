#pragma once
#include "core/base/recordset.h"

class TfrmAttatchments;
class TZVDataRowLinkList;

// The links of a task or a mail as the server keeps them: JournalTypeID, DataRowID (null: the casebook), ModuleID.
void ShowStoredLinks(TfrmAttatchments &frame, Recordset links);             // after the frame has its patient
void WriteStoredLinks(const TfrmAttatchments &frame, Recordset &links);     // as new rows, in place of the former
// And what was written about them, where nothing stands yet. The words about another patient do not belong here, as little as his links.
void PasteLinksWithTexts(const TZVDataRowLinkList &links, TfrmAttatchments &frame, QLineEdit *subject, QPlainTextEdit *text);
// For "Copy link" and "Send to": the patient, then what is linked.
void AddStoredLinks(TZVDataRowLinkList &list, PatientID patient, Recordset links);
void AddShownLinks(TZVDataRowLinkList &list, const TfrmAttatchments &frame);
