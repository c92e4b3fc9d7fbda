#include "modules/diagnoses/summary/summary_edit.h"
#include "core/base/msgdialogs.h"

TfrmSummaryEdit::TfrmSummaryEdit(QWidget *parent) : RecordEdit(parent, tr("New summary"), tr("Edit summary"))
{
    helpContext = 10002;
    SetForm(ui::page(bind(ui::MakeField<QPlainTextEdit>("EdtText"), {}, &Summary::text)));
}

// Two summaries would contradict each other: the unit goes on with the one it has.
bool TfrmSummaryEdit::IsFirst()
{
    for (const Summary &summary : FromRows<Summary>(Module().GetRows()))
        if (Module().IsOfUnit(summary)) {
            const QString told = GetParty()->isPrivate && !summary.isPrivate ? "\r\n\r\n" + tr("It is not private to the patient.") : QString();
            if (MessageDlgCaption(tr("New summary"), tr("Summary already exists for current casebook type. Would you like to edit it?") + told,
                                  mtInformation, mbYes | mbNo, {}, mbYes) == mrYes)
                OpenFrame(mcEdit, vsEdit, summary.id);          // the editor that is open already, if there is one
            return false;
        }
    return true;
}

void TfrmSummaryEdit::InitFrame()
{
    if (viewState != vsEdit && !IsFirst())
        return CloseFrame();
    RecordEdit::InitFrame();
}

// A colleague may have begun one since. What was written here stays beside that.
bool TfrmSummaryEdit::MayBeSaved()
{
    return RecordEdit::MayBeSaved() && (!IsNew() || IsFirst());
}

// A changed summary is of the day and the person of the last change.
void TfrmSummaryEdit::Prepare(RecordRows &opened)
{
    if (IsNew() || !frmNotatInfo1->IsLatestVersion())
        return;
    opened.Set("DataDate", GetParty()->GetDate());
    opened.Set("UseTime", GetParty()->GetUseTime());
    opened.Set("OwnedBy", GetParty()->workFor.userDataID);
    opened.Post();
    frmNotatInfo1->LoadFromRecordset(opened);
}

#include "moc_summary_edit.cpp"
