#include "frames/editframebase.h"
#include "controls/fields/searchfield.h"
#include "controls/layout.h"
#include "controls/recordheader.h"
#include "core/base/recordset.h"
#include "core/facade/errors.h"
#include "core/session/registrations.h"
#include "core/session/together.h"
#include "frames/outputs.h"
#include "framework/module.h"

EditFrameBase::EditFrameBase(QWidget *parent, const QString &caption) : TZVSlideFrame(parent)
{
    setWindowTitle(caption);
}

void EditFrameBase::SetPage(QWidget *page)
{
    page_ = page;
    SetWorkSpace(ui::toolBar({}), page);
    AddTool("btnAvbryt", tr("Cancel"), "close", [this] { CloseFrame(); });
    ToolBar()->addSeparator();
    AddTool("btnSave", tr("&Save"), "save", [this] { SaveAndClose(); }, ttSave);
}

void EditFrameBase::InitFrame()
{
    TZVSlideFrame::InitFrame();
    if (frameKind == mcNew && viewState == vsNone)
        viewState = vsNew;
}

void EditFrameBase::FocusFirstField(QWidget *from)
{
    for (QWidget *field = (from ? from : page_)->nextInFocusChain(); field != page_; field = field->nextInFocusChain())
        if (page_->isAncestorOf(field) && field->focusPolicy() & Qt::TabFocus && field->isEnabled() && field->isVisibleTo(this))
            return field->setFocus();
}

void EditFrameBase::SaveAndClose()
{
    if (SaveUnlessOvertaken())
        CloseFrame();
}

void EditFrameBase::SignAndClose(const std::function<void()> &signStored)
{
    if (IsNew() || IsEdited() || IsToGoOut() || !signStored) {          // without signStored_ only a save can sign
        const QScopedValueRollback signing(signStored_, &signStored);   // so that a later save does not sign
        if (!SaveUnlessOvertaken())
            return;
    } else if (!SearchField::MayBeLeft(this)) {
        return;
    } else {
        signStored();
        PostDataRowSigned(dataRowID);
    }
    CloseFrame();
}

DataRowID EditFrameBase::StoreToSend(const std::function<DataRowID()> &store)
{
    if (!outputs_ || !outputs_->Sends())
        return store();
    Together together;
    const DataRowID stored = store();
    outputs_->Queue(stored);
    together.Commit();
    return stored;
}

bool EditFrameBase::GiveOutAsStored(const std::function<Recordset()> &readNewest)
{
    if (IsSigning()) {
        (*signStored_)();
        PostDataRowSigned(dataRowID);
    }
    const Recordset newest = readNewest();
    if (newest.IsEmpty() || newest.Int("Version") != outputs_->header.GetVersion())
        throw ServerError(erModifyNotLastVersion);      // what a colleague has written meanwhile does not leave unseen
    outputs_->header.LoadFromRecordset(newest);         // the record is signed now, also if sending fails
    StoreToSend([this] { return dataRowID; });
    return GiveOut();
}

bool EditFrameBase::GiveOut()
{
    return !outputs_ || outputs_->CarryOut();
}

bool EditFrameBase::SendStored()
{
    return GetDataModule()->ProcessDataRow(dataRowID);
}

bool EditFrameBase::IsToGoOut() const
{
    return IsStored() && outputs_ && (outputs_->Prints() || outputs_->Sends() || outputs_->CallsBack());
}

QString EditFrameBase::LeftToDo() const
{
    return IsStored() && outputs_ ? outputs_->LeftToDo() : QString();
}

void EditFrameBase::OutputsChanged()
{
    NotifyOwner(nfContainer | nfMainWindow, nkStates);
    UpdateButtons();
}

// A tick for sending or printing can be saved alone. It is no change of the record, which only the owner could sign.
void EditFrameBase::UpdateNoteButtons(TfrmNotatInfo &header)
{
    if (!GetParty())
        return;
    const auto update = [&](bool modified) {
        GetParty()->UpdateNoteToolBar(ToolBar(), IsNew() ? nullptr : &header, GetModuleID(), viewState, modified);
    };
    update(IsEdited());
    if (IsEdited() || !IsToGoOut())
        return;
    const bool maySign = Tool("btnSign")->isEnabled();
    update(true);
    if (!IsNew())
        Tool("btnSign")->setEnabled(maySign);
}

void EditFrameBase::DataChanged()
{
    TZVSlideFrame::DataChanged();
    UpdateButtons();
}

void EditFrameBase::DataSaved()
{
    // What was to go out with the changes is no longer a mere proposal: closing asks about it, also when the connection breaks now.
    if (outputs_)
        for (const QCheckBox *const tick : {outputs_->cbSend, outputs_->cbPrint})
            if (Outputs::IsOn(tick))
                outputs_->touched_ << tick;
    TZVSlideFrame::DataSaved();
    UpdateButtons();
}

void CheckPatientOfRow(const TZVParty &party, const Recordset &row, RowOwner owner)
{
    const PatientID named = row.HasField(u"PatientID") ? row.Get<PatientID>("PatientID") : PatientID();
    if (named && owner != RowOwner::Anybody)
        CheckSamePerson(party, named, owner == RowOwner::Person);
}

#include "moc_editframebase.cpp"
