#include "framework/frame.h"
#include "controls/fields/termeditors.h"
#include "controls/fields/typedfield.h"
#include "controls/textfield.h"
#include "core/base/guarded.h"
#include "core/base/msgdialogs.h"
#include "core/facade/errors.h"
#include "core/session/party.h"
#include "formats/messages/moduledataexchange.h"
#include "framework/customsettings.h"
#include "framework/module.h"

namespace {
TRegItem *SettingsRoot()
{
    return FrameData() ? FrameData()->settings.get() : nullptr;
}

bool IsInSight(const QWidget *field)
{
    QRect part = field->rect();
    for (; !field->isWindow(); field = field->parentWidget())
        part = part.translated(field->pos()) & field->parentWidget()->rect();
    return !part.isEmpty();
}

// Gives the focus back to the text after a click on a tool, so that the user can go on writing. The focus leaves the text for a moment, so that
// the tool finds the last words. A field that was scrolled out of sight does not get the focus back: the user would write there unseen.
class TextKeeper : public QObject {
public:
    explicit TextKeeper(QWidget *frame) : QObject(frame)
    {
        frame->installEventFilter(this);
        on(qApp, &QApplication::focusChanged, this, [this, frame](QWidget *, QWidget *now) {
            if (now != frame && frame->isAncestorOf(now))
                last_ = now;
        });
    }

protected:
    bool eventFilter(QObject *, QEvent *event) override
    {
        if (event->type() == QEvent::FocusIn && static_cast<QFocusEvent *>(event)->reason() == Qt::MouseFocusReason && IsTextField(last_) && last_->isVisible()
            && IsInSight(last_))
            last_->setFocus(Qt::MouseFocusReason);
        return false;
    }

private:
    QPointer<QWidget> last_;
};
}

TZVFrame::TZVFrame(QWidget *parent) : TZVModuleFrame(parent)
{
    setFocusPolicy(Qt::ClickFocus);         // a click beside the controls, too, makes this the active frame
    new TextKeeper(this);
}

TZVFrame::~TZVFrame() = default;

void TZVFrame::SetModuleID(TModuleID module)
{
    TZVModuleFrame::SetModuleID(module);
    Events().SetModuleID(module);
}

void TZVFrame::InitFrame()
{
    if (TRegItem *const root = SettingsRoot()) {
        TRegItem *const own = root->GetItem(ModuleSettingsPath(GetModuleID())), *const local = root->GetItem(LocalSettingsPath(GetModuleID()));
        if (own->Count() || (GetDataModule() && GetDataModule()->GetModuleFlags() & mfSettings))
            LoadUserSettings(own);
        if (local->Count())
            LoadLocalSettings(local);
    }
    show();
    initialised_ = true;
}

void TZVFrame::BeginSettings()
{
    if (SettingsRoot())
        shownSettings_.Begin(ModuleSettingsPath(GetModuleID()), [this](TRegItem *node) { SaveUserSettings(node); });
}

void TZVFrame::StoreSettings()
{
    // What was never loaded would overwrite what is stored.
    if (!SettingsRoot() || !std::exchange(initialised_, false))
        return;
    shownSettings_.Store([this](TRegItem *node) { SaveUserSettings(node); });
    SaveLocalSettings(SettingsRoot()->GetItem(LocalSettingsPath(GetModuleID())));
}

void TZVFrame::CloseFrame()
{
    CommitOpenCells(this);
    TypedField::Settle(this);
    if (HasUnsavedChanges()) {
        const QString question = IsEdited()
            ? tr("Data has changed. Do you want to close without saving?")
            : tr("What is to be %1 has not been done yet. Do you want to close without it?").arg(LeftToDo());
        if (MessageDlgHelp(question, mtConfirmation, mbYes | mbNo, {}, mbNo) != mrYes)
            return;
    }
    if (const auto close = owner.close)     // a copy: closing takes the owner away
        close();
}

void TZVFrame::DataChanged()
{
    if (!IsIdle() || std::exchange(modified_, true))
        return;
    NotifyOwner(nfContainer | nfMainWindow, nkStates);
}

void TZVFrame::DataSaved()
{
    if (std::exchange(modified_, false))
        NotifyOwner(nfContainer | nfMainWindow, nkStates);
}

bool TZVFrame::IsEdited() const
{
    // A number that does not fit has changed no value yet. A duration takes itself back, and what an option has hidden is not saved.
    const auto isTyped = [this](const QAbstractSpinBox *number) {
        return number->property("minimum").isValid() && number->isEnabled() && number->isVisibleTo(this) && !number->hasAcceptableInput();
    };
    return (viewState == vsEdit || viewState == vsNew) && (modified_ || std::ranges::any_of(findChildren<QAbstractSpinBox *>(), isTyped))
        && (!IsCaseBookModule(GetModuleID()) || (GetParty() && GetParty()->GetPatient()));
}

bool TZVFrame::Save()
{
    TypedField::Require(this);
    CommitOpenCells(this);
    if (viewState == vsNew && IsCaseBookModule(GetModuleID()) && GetParty())
        GetParty()->CheckDateChoice();
    return false;
}

// Who had to close this before he opens it again could take one field along in the clipboard, and of a drawing nothing.
bool TZVFrame::SaveUnlessOvertaken()
{
    try {
        return Save();
    } catch (const FacadeError &error) {
        if (error.Number() != erModifyNotLastVersion)
            throw;
        overtaken_ = true;
        throw FacadeError::RowChanged(tr("Somebody else has changed this since you opened it, so it was not saved. Open it again: "
                                         "this page stays open beside it, so that you can copy what you have written here."));
    }
}

void TZVFrame::SetState(bool &state, bool on)
{
    if (std::exchange(state, on) != on)
        NotifyOwner(nfContainer | nfMainWindow, nkStates);
}

void TZVFrame::NotifyOwner(int flags, NotifyKind kind)
{
    if (owner.notify)
        owner.notify(flags, kind);
}

bool TZVFrame::MatchesCommand(const TZVModuleParamCommand &command)
{
    const TZVModuleParamCommand own(GetCommandParams());
    return command.GetViewState() == own.GetViewState() && command.GetDataRowID() == own.GetDataRowID()
        && command.GetParamText() == own.GetParamText();
}

// The copied records. A casebook module gets only those of the patient of its casebook.
TZVFrame::Exchange TZVFrame::ReadClipboard() const
{
    const Exchange records = TZVFrameData::GetExchangeFromClipboard();
    const auto rows = records.Datarow();
    if (IsCaseBookModule(GetModuleID()))
        for (int i = rows.Count(); i-- > 0;) {
            const auto row = rows.Items(i);
            const bool isRecord = row.HasChild("PatientID") && row.HasChild("ModuleID");      // a copied case is none
            if (!isRecord || !GetParty() || PatientID(row.PatientID()) != GetParty()->GetPatient().patientID)
                rows.Delete(i);
        }
    return records;
}

bool TZVFrame::ClipboardHasOwnDataRow() const
{
    if (!TZVFrameData::HasExchangeOnClipboard())
        return false;
    try {
        for (const auto row : ReadClipboard().Datarow())
            if (row.ModuleID() == GetModuleID())
                return true;
    } catch (const std::exception &) {
        // Another program has copied damaged text in our format. This is not reported, since it also runs when menus are updated.
    }
    return false;
}

void TZVFrame::ClipboardCopy()
{
    if (!GetParty())
        return;
    const Exchange records = GetParty()->WriteExchangeParty();
    records.SetType("ClipBoardCopy");
    records.SetSourceModuleID(GetModuleID());
    FillTransferData(records);
    TZVFrameData::CopyExchangeToClipboard(records);
}

void TZVFrame::ClipboardPaste()
{
    if (!TZVFrameData::HasExchangeOnClipboard())
        return;
    const Exchange records = ReadClipboard();
    if (records.Datarow().Count())
        PasteDataRows(records);
}

bool TZVFrame::IsActive() const
{
    return isVisible() && (!owner.isActive || owner.isActive());
}

void TZVFrame::showEvent(QShowEvent *e)
{
    TZVModuleFrame::showEvent(e);
    Events().DeliverSoon();
}

void TZVFrame::keyPressEvent(QKeyEvent *e)
{
    if (e->key() != Qt::Key_Escape || e->modifiers())
        return TZVModuleFrame::keyPressEvent(e);
    guarded(this, [this] {
        bool handled = false;
        EscapePressed(handled);
        if (!handled)
            CloseFrame();
    });
}

void TZVFrame::contextMenuEvent(QContextMenuEvent *e)
{
    QMenu *const menu = FrameData() ? FrameData()->popupMenu.get() : nullptr;
    if (!menu)
        return TZVModuleFrame::contextMenuEvent(e);
    QWidget *const control = childAt(e->pos());
    menu->setProperty("control", QVariant::fromValue(control ? control : this));
    menu->popup(e->globalPos());
}

#include "moc_frame.cpp"
