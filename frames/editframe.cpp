#include "frames/editframe.h"
#include "core/session/party.h"
#include "frames/attatchments.h"
#include "framework/module.h"

namespace {
bool AsksForLinks(const TZVModuleParamCommand &command)
{
    return command.GetParamText().contains("PasteLink");
}
}

EditFrame::EditFrame(QWidget *parent, const Captions &captions, const RowCommand &command)
    : EditFrameBase(parent, captions.create), rowCommand(command), VersionInfo(new TfrmVersionInfo(this)), captions_(captions), pages_(new QStackedWidget(this))
{
    VersionInfo->setObjectName("VersionInfo");
    VersionInfo->SetShowButton(false);
    VersionInfo->hide();
    on(VersionInfo, &TfrmVersionInfo::Click, this, [this] { setFocus(); });
}

void EditFrame::SetForm(QWidget *form, QWidget *view)
{
    pages_->addWidget(form);
    if (view)
        pages_->addWidget(view);
    SetPage(pages_);
    layout()->addWidget(VersionInfo);
}

void EditFrame::OfferEdit(const QString &caption)
{
    edit_ = AddTool("btnEdit", caption, "edit", [this] { Edit(); }, ttEdit);
}

void EditFrame::InitFrame()
{
    EditFrameBase::InitFrame();
    key = rowCommand.KeyOf(Command());
    if (viewState == vsNone)
        viewState = key.IsEmpty() ? vsNew : frameKind == mcView ? vsView : vsEdit;
    if (IsNew()) {                      // a macro that keeps this page is for other patients
        commandText = key.IsEmpty() ? rowCommand.Text(GetModuleID(), frameKind, vsNew) : QString();
        key = {};                       // the key was that of the copied row, or of the patient
    }
    if (IsView()) {
        Tool("btnAvbryt")->setText(tr("Close"));
        pages_->setCurrentIndex(pages_->count() - 1);
    }
    {
        const Busy busy(this);
        FillChoices();
        if (!Read())
            return CloseFrame();
        ShowRows();
    }
    if (IsNew() && AsksForLinks(Command()))
        PasteLinks(Command().GetLinks());
    UpdateButtons();
    if (!HasFocusedField())
        FocusFirstField();
}

bool EditFrame::Read()
{
    Recordsets read = IsNew() ? NewRows() : LoadRows();
    if (read.isEmpty() || !read.first().IsOpen() || (!IsNew() && read.first().IsEmpty()))
        return false;
    if (read.first().IsEmpty())
        read.first().Append();
    for (Recordset &one : read)
        one.Post();
    CheckPatientOfRow(*GetParty(), read.first(), owner);
    rows = read;
    if (IsNew())
        return true;
    setWindowTitle(IsView() ? captions_.view : captions_.edit);
    if (hasVersion_) {
        VersionInfo->ShowVersion(rows.first());
        VersionInfo->show();
    }
    return true;
}

void EditFrame::UpdateButtons()
{
    GetParty()->UpdateEditToolBarEx(ToolBar(), HasUnsavedChanges(), VersionInfo->CanEdit(), GetModuleID(), viewState);
    if (edit_) {
        edit_->setVisible(IsView());
        Tool("btnSave")->setVisible(!IsView());
    }
}

void EditFrame::DataChanged()
{
    if (IsIdle() && !rows.isEmpty() && VersionInfo->CanEdit())
        EditFrameBase::DataChanged();
}

void EditFrame::Edit()
{
    ReplaceFrame(*this, rowCommand.Text(GetModuleID(), mcEdit, vsEdit, key));
}

// In "My work" records that are sent about another patient open an editor of their own, so that they are not taken for this patient's. What is written
// before a patient is chosen may be about anybody.
bool EditFrame::MatchesCommand(const TZVModuleParamCommand &command)
{
    const auto *const attachments = findChild<TfrmAttatchments *>();
    if (attachments && AsksForLinks(command) && GetParty()->GetContainerKind() == ckMyWork
        && (attachments->patientID ? attachments->patientID != command.GetLinks().GetPatient() : HasUnsavedChanges()))
        return false;
    if (!takesEveryNew || !IsNew() || !rowCommand.IsFor(command) || (command.GetViewState() != vsNew && !AsksForLinks(command))) {
        const bool isShown = EditFrameBase::MatchesCommand(command);
        if (!isShown || !IsView())
            return isShown;
        CloseFrame();                   // a new frame opens in its place, with the row as it is now
        return false;
    }
    if (AsksForLinks(command))
        PasteLinks(command.GetLinks());
    return true;
}

bool EditFrame::Save()
{
    EditFrameBase::Save();
    if (rows.isEmpty() || IsView() || !VersionInfo->CanEdit() || !MayBeSaved())
        return false;
    CheckPatientOfRow(*GetParty(), rows.first(), owner);       // a colleague may have removed a wrong link between registrations
    Recordsets copies;
    for (const Recordset &read : std::as_const(rows))
        copies << read.Clone();
    WriteRows(copies);
    for (Recordset &copy : copies)
        copy.Post();
    const std::optional<RowKey> stored = StoreRows(copies);
    if (!stored)
        return false;

    // The row is stored. Whatever fails from here on, the editor must not store it a second time.
    const bool isNew = IsNew(), goesOn = !stored->IsEmpty();
    if (goesOn) {
        key = *stored;
        GoOnAsEditor(*this, key, rowCommand);
        SelectStoredRow(*this, rowCommand, key);
    }
    guarded(this, [&] { Announce(isNew); });
    bool isRead = false;
    if (goesOn)
        guarded(this, [&] {
            const Busy busy(this);
            isRead = Read();
        });
    DataSaved();
    if (!isRead) {
        CloseFrame();
        viewState = vsView;             // until it is gone
    }
    return true;
}

void EditFrame::Announce(bool isNew)
{
    if (isNew)
        PostDataRowNew(DataRowID(key.Number()));
    else
        PostDataRowUpdated(DataRowID(key.Number()));
}

#include "moc_editframe.cpp"
