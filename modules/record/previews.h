#pragma once
#include "controls/richtext/richpreview.h"

class TZVdaModule;
class TZVParty;

QString ModuleText(const TZVParty &party, int module);      // its caption, or that it is not available there

// The preview that a module makes of one of its records; the caller owns it. None without the module, or when it makes no previews.
// Throws what the server says: erNoReadAccess for a record that may not be read.
TfrmPreViewRich *PreviewOf(TZVdaModule *module, DataRowID id);
TfrmPreViewRich *CreateNoAccessPreview(const QString &caption);        // stands in the place of such a record

// Rows for the previews of tasks, mails, appointments and cases. With "link" the label opens the patient's casebook or the record; the
// preview's OnJump has to execute the command.
void AddPatientLinkRow(TfrmPreViewRich &preview, PatientID patient, bool link, const QString &text);
void AddPersonLine(TfrmPreViewRich &preview, PatientID patient, bool link);                 // number and name
void AddPatientLines(TfrmPreViewRich &preview, const Recordset &patients, bool link);       // PatientID; with a telephone number

// The records that are linked to the owner (PatientID), each in the preview of its own module. Attachments: ModuleID, JournalTypeID,
// DataRowID.
//     AddAttachmentLinks(preview, ImageModule2().Common_Images16.Get(1), links, GetParty()->GetModules(), true, task);
void AddAttachmentLinks(TfrmPreViewRich &preview, const QIcon &picture, const Recordset &attachments, const QList<TZVdaModule *> &modules,
                        bool link, const Recordset &owner);
