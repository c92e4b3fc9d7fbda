#include "controls/fields/monthcalendar.h"
#include "controls/fields/termeditors.h"
#include "controls/fields/typedfield.h"
#include "controls/lists/treelist.h"
#include "controls/recordheader.h"
#include "core/facade/errors.h"
#include "core/session/together.h"
#include "frames/rowcommand.h"
#include "modules/documents/document_edit.h"
#include "modules/record/privacy.h"

namespace {
bool Agrees(const QString &caption, const QString &question, TMsgDlgButton refusal = mbNo)
{
    return MessageDlgCaption(caption, question, mtConfirmation, mbYes | refusal, {}, refusal) == mrYes;
}
}

void TfrmDocumentEdit::ContentChanged()
{
    if (!IsIdle())
        return;
    DataChanged();
    ApplySendRule();
}

void TfrmDocumentEdit::ApplySendRule()
{
    if (!Header())
        return;
    ShowRecipient();
    if (!IsIdle())                      // half loaded it cannot be sent
        return;
    bool canSend = false;
    if (!cbDraft->isChecked() && Header()->cbxOut->isChecked())
        for (const Node &node : nodes_)
            if (node.frame->Active)
                canSend = node.frame->CanSend();
    QCheckBox *const cbSend = outputs_->cbSend;
    cbSend->setEnabled(canSend);        // the tick stays: he wants it sent, and may choose another receiver
    if (canSend && IsNew() && std::exchange(settings_.saveSend, false))        // the default, once
        outputs_->Propose(cbSend, true);
    for (const Node &node : nodes_)
        node.frame->SendCheckChanged(!IsSendChecked());
}

bool TfrmDocumentEdit::CheckFrames()
{
    for (size_t place = 0; place < nodes_.size(); ++place) {
        QString message = tr("Save not allowed, data is missing");
        if (TDocFrame &frame = *nodes_[place].frame; !TypedField::Check(&frame)) {      // also in one that is not shown
            const QPointer<QWidget> field = frame.focusWidget();
            FocusNode(int(place));
            if (field)
                field->setFocus();
            return false;
        }
        if (bool show = true; !nodes_[place].frame->CanSave(message, show)) {
            if (show)
                MessageDlgDefault(message, mtError, mbOK);
            FocusNode(int(place));
            return false;
        }
    }
    return true;
}

void TfrmDocumentEdit::Sign()
{
    if (!IsNew() && !HasUnsavedChanges()) {         // else the save does so
        if (!CheckFrames())
            return;
        RenewForms(true);
    }
    SignAndClose([this] { Module().SignRow(dataRowID, frmNotatInfo1->GetVersion()); });
}

// What is signed, sent or printed says what the screen says: names and addresses as they are today. But what was signed stays as it was signed.
void TfrmDocumentEdit::RenewForms(bool isToBeSigned)
{
    if (IsNew() || rows_.Head().signedBy)
        return;
    for (const Node &node : nodes_)
        if (auto *const form = qobject_cast<TFormInput *>(node.frame.get()); form && ((isToBeSigned && form->NamesSigner()) || form->IsOutdated()))
            form->SetModified();
}

Recordset TfrmDocumentEdit::DocumentRow() const
{
    Recordset row = IsNew() ? Recordset(rows_.document.Fields()) : rows_.document.Clone();
    WriteHead(*this, *frmNotatInfo1, IsSigning(), row);
    if (IsNew())
        SetFieldAsVariant(row, "ParentDataRowID", parent_.value, !parent_);
    // Only what differs is written: an answer that has come meanwhile keeps its marks, and a document that is only sent or
    // tracked keeps its version and its signature.
    if (row.Bool("Draft") != cbDraft->isChecked())
        row.Set("Draft", cbDraft->isChecked());
    auto document = FromRow<Document>(row);
    Header()->Read(document);
    document.docType = docType_;
    if (IsNew() && document.direction == "O")
        document.messageReference = reference_;         // whoever sends it later must not take the first document for its question
    ToRow(document, row);
    row.Post();
    return row;
}

void TfrmDocumentEdit::WriteAttachments(Recordset &attachments)
{
    int order = 0;
    for (attachments.First(); !attachments.Eof(); attachments.Next())
        order = std::max(order, attachments.Int("SortOrder"));
    for (const int id : deleted_)
        if (attachments.Locate("DocAttachmentID", id))
            attachments.Delete();
    for (const Node &node : nodes_) {
        if (node.type.isEmpty())
            continue;
        const auto *const form = qobject_cast<TFormInput *>(node.frame.get());
        if (form)
            node.frame->UpdateContent();
        const bool isStored = node.id && attachments.Locate("DocAttachmentID", node.id);
        const bool hasNewContent = IsCopy() || (node.frame->IsModified() && !(isStored && node.type == "O"));
        if (isStored && node.isRenamed) {
            attachments.Set("AttachmentName", node.name);
            attachments.Post();
        }
        if (!hasNewContent)
            continue;
        QString data;
        const QByteArray content = node.frame->SaveToStreamWithData(data);
        if (content.isEmpty()) {
            // An image or form that cannot be written has not been emptied by the user, as a text has.
            const bool isFault = form || (isStored && node.type == "I");
            MessageDlgDefault(isFault ? tr("Stream is empty") : tr("Can not save empty attachment"), mtError, mbOK);
            if (isStored && !isFault)
                attachments.Delete();
            if (isStored || !form)
                continue;
        }
        if (!isStored) {
            attachments.Append();
            attachments.Set("SortOrder", ++order);
            attachments.Set("AttachmentName", node.name);
            attachments.Set("AttachmentType", node.type);
        }
        attachments.Set("Attachment", QVariant(content));
        attachments.Set("Extension", node.frame->GetExtension());
        SetFieldAsVariant(attachments, "AttachmentData", data, data.isEmpty());
        if (form)
            attachments.Set("DocFormID", form->FormID);
        attachments.Post();
    }
}

bool TfrmDocumentEdit::Save()
{
    CommitOpenCells(this);
    if (!Header() || !CheckFrames())    // also when the casebook is closed and asks whether to save
        return false;
    if (!outputs_->MayLeaveAgain(tr("This document has been sent."), [this](const Sent &sent) { return Header()->Tells(sent); }))
        return false;
    if (Header()->cbDocHeadID->currentIndex() < 0) {
        MessageDlgDefault(tr("No document headers available"), mtError, mbOK);
        return false;
    }
    if (Header()->OughtToBeAddressed() && !Agrees(tr("Address"), tr("This document ought to be addressed") + ".\r\n" + tr("Save anyway?"), mbCancel))
        return false;
    EditFrameBase::Save();
    const bool isNew = IsNew(), isFinished = !isNew && rows_.document.Bool("Draft");
    if (isFinished || IsSigning() || IsSendChecked() || outputs_->Prints())
        RenewForms(IsSigning());
    if (IsAsStored())
        return GiveOutAsStored([this] { return Module().GetRow(dataRowID); });
    const bool isRedirected = !isNew && !cbDraft->isChecked() && !outputs_->cbSend->isEnabled() && outputs_->OutBox().IsToLeave();
    const DataRowID parent = parent_;

    const Recordset document = DocumentRow();
    Recordset attachments = rows_.attachments.Clone(), address = rows_.address.Clone(), person = rows_.person.Clone();
    DataRowID id;
    {
        const Busy busy(this);
        FillDocumentInfo();
        WriteAttachments(attachments);
        // A letter went to whom it names, whatever the address book says of him by now: only who writes or sends it anew addresses it as today.
        if (isNew || isFinished || attachments.HasChanges() || IsSendChecked() || outputs_->Prints() || Recipient() != recipient_)
            Header()->WriteAddress(address, person);
        Together together;
        id = StoreToSend([&] { return Ask(&IDocument::SaveDocument, document, attachments, address, person); });
        Header()->Watch->SaveWatch(id);
        if (parent)
            Ask(&IDocument::MarkAnswered, parent, id, isNew && !IsCopy());
        together.Commit();
    }
    GoOnWithStored(id);
    if (isNew && parent)
        PostPrivateUpdate(id.value);
    isNew ? PostDataRowNew(id) : PostDataRowUpdated(id);
    if (isRedirected)
        outputs_->TellWhatIsCalledBack();
    else if (!cbDraft->isChecked() && (isNew || outputs_->cbSend->isChecked() || (isFinished && !outputs_->OutBox().waitsFor)))
        outputs_->TellIfUnsent();       // who sends what waits is told by the next lines
    return GiveOut();
}

void TfrmDocumentEdit::GoOnWithStored(DataRowID id)
{
    GoOnAsEditor(*this, id);
    DataSaved();
    const int focused = Focused();
    bool isRead = false;                // what was half read would be stored over the whole
    guarded(this, [&] { LoadDocument(), isRead = true; });
    if (!isRead) {
        viewState = vsView;             // closes without a question: what is still to leave stands on "To send"
        return CloseFrame();
    }
    ShowRecipient();
    const Busy busy(this);              // a form that is shown again says that it has changed, and what is ticked is still to leave
    FocusNode(focused < int(nodes_.size()) ? focused : 0);
}

void TfrmDocumentEdit::Delete()
{
    const int place = Focused();
    if (!Agrees({}, (place ? tr("Do you want to delete attachment") : tr("Do you want to delete the document")) + ' ' + nodes_[place].name + " ?"))
        return;
    if (place) {
        {
            const Busy busy(this);
            const Node gone = std::move(nodes_[place]);
            nodes_.erase(nodes_.begin() + place);
            cxTLDoc->DeleteRow(place);
            if (gone.id)
                deleted_ << gone.id;
            Header()->Active |= gone.frame->Active;
            --attachmentCount_;
        }
        FocusNode(place - 1);
        return ContentChanged();
    }
    if (!IsNew()) {
        const auto deletes = Module().AskToDelete({{dataRowID, nodes_[0].name}});
        if (!deletes)
            return;
        try {
            deletes(dataRowID, rows_.document.Int("Version"));
        } catch (const FacadeError &error) {
            if (error.Number() != erHasLinkedDocuments)
                throw;
            MessageDlgDefault(tr("Cannot delete document ,\r\nthere are linked documents."), mtError, mbOK);
            return;
        }
        PostDataRowUpdated(dataRowID);
    }
    DataSaved();
    outputs_->Propose(outputs_->cbSend, false);
    CloseFrame();
}
