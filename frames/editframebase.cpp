#include "frames/editframebase.h"
#include "controls/layout.h"
#include "core/base/recordset.h"
#include "core/session/party.h"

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
    if (Save())
        CloseFrame();
}

void EditFrameBase::SignAndClose(const std::function<void()> &signStored)
{
    if (IsNew() || HasUnsavedChanges() || !signStored) {            // without it only a save will do
        const QScopedValueRollback signing(signing_, true);         // a later save without it does not sign
        if (!Save())
            return;
    } else {
        signStored();
        PostDataRowSigned(dataRowID);
    }
    CloseFrame();
}

void EditFrameBase::DataChanged()
{
    TZVSlideFrame::DataChanged();
    UpdateButtons();
}

void EditFrameBase::DataSaved()
{
    TZVSlideFrame::DataSaved();
    UpdateButtons();
}

void CheckPatientOfRow(const TZVParty &party, const Recordset &row)
{
    const PatientID own = party.GetPatient().patientID, named = row.HasField(u"PatientID") ? row.Get<PatientID>("PatientID") : PatientID();
    if (own && named && named != own)
        throw Error(EditFrameBase::tr("This record belongs to another patient."));
}

#include "moc_editframebase.cpp"
