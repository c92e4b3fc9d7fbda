#include "modules/drawing_dictation/dictation/dictate_view.h"
#include "controls/layout.h"
#include "controls/recordheader.h"
#include "core/session/toolbuttons.h"
#include "frames/rowcommand.h"
#include "framework/container.h"
#include "modules/record/privacy.h"

namespace {
// The command may be an old one, from work that was saved at the last exit. What has been transcribed since then stays so.
bool IsAsInCommand(const Dictation &now, const TZVModuleParamCommand &command)
{
    return now.version == command.params.GetValue("Version").toInt();
}
}

TfrmDictateView::TfrmDictateView(QWidget *parent)
    : RecordView(parent, tr("View dictate")), btnAssignToMySelf(ui::action("btnAssignToMySelf", tr("&Transcribe"), "dictation")),
      btnEndTranscription(ui::action("btnEndTranscription", tr("&Transcription completed"), "done"))
{
    helpContext = 12004;
    SetToolTag(btnAssignToMySelf, ttEdit);
    for (QAction *const tool : {btnAssignToMySelf, btnEndTranscription})
        ui::AddTool(ToolBar(), tool);
    on(btnAssignToMySelf, &QAction::triggered, this, [this] {
        Module().WorkWithDictation(this, dataRowID);
        CloseFrame();
    });
    on(btnEndTranscription, &QAction::triggered, this, [this] { EndTranscription(); });
}

void TfrmDictateView::InitFrame()
{
    if (IsTranscribing() && MayTakeUp()) {
        setWindowTitle(tr("Work with dictation - Transcription"));
        const TZVParamList params = TZVModuleParamCommand(GetCommandParams()).params;
        bool isNumber = false;
        const QString status = StatusIndexToCode(params.GetValue("UpdateStatus").toInt(&isNumber));
        if (!isNumber || status.isEmpty())
            throw Error(tr("The command names no status for the dictation."));
        const RecordRows row = Module().GetRow(dataRowID);
        // A colleague may have begun while the casebook was being opened.
        if (const auto now = FromRow<Dictation>(row); StatusCodeToIndex(now.status) == dsTranscribing && now.version != params.GetValue("Version").toInt()
                                                      && !TZVDictateData::MayTake(now))
            return CloseFrame();
        // What she writes takes its mark from the casebook; the padlock beside the name then shows it.
        if (StoreStatus(row, status) && row.Bool("Private") && !GetParty()->isPrivate
            && MessageDlgDefault(tr("This dictation is private to the patient.\r\n"
                                    "Do you want what you write now in this casebook to be private, too?\r\n\r\n"
                                    "Other units then see none of your new entries, not even a warning, until you untick "
                                    "\"Private to the patient\" under \"Select date/care provider...\"."),
                                 mtConfirmation, mbYes | mbNo) == mrYes) {
            GetParty()->isPrivate = true;
            NotifyOwner(nfMainWindow, nkCaption);
        }
    }
    RecordView::InitFrame();
}

// Saved work brings the command back. What was given back or added to since is only shown: she takes it again by the button.
bool TfrmDictateView::MayTakeUp()
{
    const TZVModuleParamCommand command(GetCommandParams());
    const auto now = FromRow<Dictation>(Module().GetRow(dataRowID));
    if (StatusCodeToIndex(now.status) == dsTranscribing || IsAsInCommand(now, command))
        return true;
    const TZVOpenModuleCommand view(OpenFrameText(GetModuleID(), mcView, vsView, dataRowID));
    commandText = view.GetText();
    SetCommandParams(view.param.GetText());
    return false;
}

// A completed dictation is on no list. So the note that was written from it is saved before, or it would be lost with nobody missing it.
void TfrmDictateView::EndTranscription()
{
    auto *const caseBook = dynamic_cast<TZVFramesetContainer *>(GetParty()->GetContainer());
    const bool isCancelled = caseBook && caseBook->AskSaveEditingFrames();
    if (caseBook && caseBook->HasUnsavedChanges()) {
        if (!isCancelled)
            MessageDlgDefault(tr("The dictation is not completed yet, because what you have written is not saved."), mtInformation, mbOK);
        return;
    }
    if (StatusCodeToIndex(shown_.Text("Status")) != dsTranscribed && !StoreStatus(shown_.Clone(), StatusIndexToCode(dsTranscribed)))
        return;
    // What the secretary writes next is neither the doctor's nor of the day of his dictation.
    const auto isAnother = [this](TZVFrame *frame) {
        const auto *const view = qobject_cast<TfrmDictateView *>(frame);
        return view && view != this && view->IsTranscribing();
    };
    if (caseBook && GetParty()->endTranscription && std::ranges::none_of(caseBook->GetFrames(), isAnother))
        std::exchange(GetParty()->endTranscription, {})();
    CloseFrame();
}

bool TfrmDictateView::StoreStatus(RecordRows row, const QString &status)
{
    Module().CheckPatient(row);
    if (row.IsEmpty())
        return false;
    row.First();
    row.Set("Status", status);
    row.Post();
    Module().SaveRows(row);
    PostDataRowUpdated(dataRowID);
    return true;
}

void TfrmDictateView::ShowVersion(int version)
{
    const RecordRows row = Module().GetRow(dataRowID, version);
    if (row.IsEmpty())
        return CloseFrame();
    Module().CheckPatient(row);
    shown_ = row;
    TZVDictateData::ShowDictation(*PreView, row);
    frmNotatInfo1->LoadFromRecordset(row);
    UpdateButtons();
    TakeRecorder();
}

void TfrmDictateView::UpdateButtons()
{
    RecordView::UpdateButtons();
    const QString use = DictationUseCaption(shown_.IsOpen() ? shown_.Text("Status") : QString());
    for (const char *name : {"btnEdit", "btnSign"})
        findChild<QAction *>(name)->setVisible(!IsTranscribing());
    btnEndTranscription->setVisible(IsTranscribing());
    btnAssignToMySelf->setVisible(!IsTranscribing() && !use.isEmpty());
    if (!use.isEmpty())
        btnAssignToMySelf->setText(use);
}

void TfrmDictateView::TakeRecorder()
{
    if (HasFocus() && !shown_.IsEmpty())
        Module().Insert(tape_, FromRow<Dictation>(shown_));
}

void TfrmDictateView::BeforeClose()
{
    RecordView::BeforeClose();
    guarded(this, [this] { TakeRecorder(); });
}

// The recording that the secretary is listening to stays. Else "Transcription completed" would be true of what the doctor has added meanwhile,
// and nobody would write it down. But one that is deleted, another patient's perhaps, is no longer to be transcribed.
void TfrmDictateView::DataRowUpdated(TModuleID sender, DataRowID id)
{
    ReadAgain(*this, [&] {
        const RecordRows now = IsTranscribing() && id == dataRowID && !shown_.IsEmpty() ? Module().GetRow(id) : RecordRows();
        if (now.IsEmpty() || now.Bool("Deleted") || now.Int("RecordingID") == shown_.Int("RecordingID"))
            RecordView::DataRowUpdated(sender, id);
    });
}

bool TfrmDictateView::MatchesCommand(const TZVModuleParamCommand &command)
{
    const TViewState state = command.GetViewState();
    const auto later = [this](std::function<void()> work) {
        QMetaObject::invokeMethod(this, [this, work = std::move(work)] { guarded(this, work); }, Qt::QueuedConnection);
    };
    if (state == vsEdit || state == vsNew) {
        later([this, editor = OpenFrameText(GetModuleID(), mcEdit, state, command.GetDataRowID())] { ReplaceFrame(*this, editor); });
        return true;
    }
    if (state != vsView || command.GetDataRowID() != dataRowID || (!IsTranscribing() && IsInMyWorkFlow(command)))
        return false;
    if (IsInMyWorkFlow(command))        // the doctor has added to it and completed it anew, or a colleague has transcribed it
        later([this, command] {
            const RecordRows row = Module().GetRow(dataRowID);
            const auto now = FromRow<Dictation>(row);
            if (const int status = StatusCodeToIndex(now.status); status == dsCompleted || (status == dsTranscribed && IsAsInCommand(now, command)))
                StoreStatus(row, StatusIndexToCode(dsTranscribing));
        });
    return true;
}

#include "moc_dictate_view.cpp"
