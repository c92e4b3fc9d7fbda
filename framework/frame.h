#pragma once
#include "framework/messagehub.h"
#include "framework/modulecommand.h"
#include "framework/moduleframe.h"
#include "framework/usersettings.h"

class TZVDataRowLinkList;
namespace ModuleDataExchange { class TXMLZRKModuleDataExchange; }

// A frame on a container's tab page: an overview, an editor, a view. An override of a hook calls the inherited one first.
class TZVFrame : public TZVModuleFrame, public ModuleListener {
    Q_OBJECT

public:
    explicit TZVFrame(QWidget *parent = nullptr);
    ~TZVFrame() override;

    // Set from the command that opened it
    TViewState viewState = vsNone;
    DataRowID dataRowID{-1};
    TModuleClass frameKind = mcNone;
    QString commandText;                // the whole command; a frame that changes what it shows may change it, for the layout text
    bool wasOpen = false;               // the frame was open before the last command: an editor then keeps the typed text and its version
    void SetCommandParams(const QString &text) { commandParams_ = text; }
    const QString &GetCommandParams() const { return commandParams_; }
    void SetModuleID(TModuleID module) override;

    // Life: made by the module, prepared, placed on a page, then InitFrame, where the frame reads its parameters and its data.
    // A frame that finds nothing to show may close itself there.
    virtual void InitFrame();
    bool IsInitialised() const { return initialised_; }
    void CloseFrame();                  // asks when there are unsaved changes
    void BeginSettings();               // its holder calls it when the frame is open
    void StoreSettings();               // once, before the frame is deleted; its holder calls it
    virtual bool CanClose() { return true; }

    // Unsaved changes
    virtual void DataChanged();         // a change while the frame is busy is none of the user's
    virtual void DataSaved();
    bool IsEdited() const;
    virtual QString LeftToDo() const { return {}; }     // "sent or printed": what closing would lose beside that
    virtual bool HasUnsavedChanges() const { return IsEdited() || !LeftToDo().isEmpty(); }
    virtual bool Save();                // overrides call it first, ignore its answer, and answer true when all is stored
    bool SaveUnlessOvertaken();                 // what the user's commands call in place of Save
    bool IsOvertaken() const { return overtaken_; }         // a colleague was faster: what is shown here opens anew beside this frame

    // Commands of the container for this frame. All but Split are offered only after the frame has said that it can.
    void SetCanPrint(bool on) { SetState(canPrint_, on); }
    void SetCanRefresh(bool on) { SetState(canRefresh_, on); }
    void SetCanSplit(bool on) { SetState(canSplit_, on); }
    void SetCanCopyLink(bool on) { SetState(canCopyLink_, on); }
    void SetCanPasteLink(bool on) { SetState(canPasteLink_, on); }
    bool CanPrint() const { return canPrint_; }
    bool CanRefresh() const { return canRefresh_; }
    bool CanSplit() const { return canSplit_; }
    bool CanCopyLink() const { return canCopyLink_; }
    virtual bool CanPasteLink() const { return canPasteLink_; }
    virtual void Print() {}
    virtual void Refresh() {}
    virtual void TogglePreView() {}
    virtual void ToggleSlidePanel() {}
    virtual void GetDataRowLinks(TZVDataRowLinkList &links) {}      // adds one for each ticked or selected row
    virtual void PasteLinks(const TZVDataRowLinkList &links) {}     // those that were copied, or sent here

    // Clipboard. No answer leaves the command as the focused control has it.
    virtual std::optional<bool> CanCopy() { return {}; }
    virtual std::optional<bool> CanCut() { return {}; }
    virtual std::optional<bool> CanPaste() { return {}; }
    virtual bool ClipboardHasOwnDataRow() const;                    // a record of the frame's module that can be pasted here
    virtual void ClipboardCopy();
    virtual void ClipboardPaste();
    using Exchange = ModuleDataExchange::TXMLZRKModuleDataExchange;
    virtual void FillTransferData(const Exchange &records) {}              // the ticked rows or the current one
    virtual bool PasteDataRows(const Exchange &records) { return false; }  // true: taken. A casebook module gets rows of its patient only

    void NotifyOwner(int flags, NotifyKind kind);

    virtual bool MatchesCommand(const TZVModuleParamCommand &command);      // true: show this frame instead of a new one
    virtual QString GetViewName() const { return {}; }              // begins the names of its own settings
    // The main pop-up menu opens on every frame; its property "control" tells on what. This is what the frame adds to it.
    virtual QMenu *GetPopupMenu(QWidget *sender) { return nullptr; }
    virtual void EscapePressed(bool &handled) {}                    // otherwise Esc closes the frame
    virtual void BeforeClose() {}                                   // despite its name: the focus has come or gone
    virtual void ShownWithoutFocus() {}                             // it became visible beside the frame with the focus
    bool HasFocus() const { return hasFocus_; }
    virtual void SetHasFocus(bool on) { hasFocus_ = on; }

    // User settings hold at every desk, local ones on this computer. The nodes are those of the module. SaveUserSettings writes all settings that the
    // frame shows, and only into the given node: it is also called when the frame opens, and only what has changed since then is stored.
    virtual void LoadUserSettings(TRegItem *settings) {}
    virtual void SaveUserSettings(TRegItem *settings) {}
    virtual void LoadLocalSettings(TRegItem *settings) {}
    virtual void SaveLocalSettings(TRegItem *settings) {}

    bool AcceptsParty(const AppMessage &message) const override { return ModuleListener::AcceptsParty(message) || IsOwnRowOfPatient(message); }
    bool IsActive() const override;     // visible in the shown container

protected:
    TZVParty *OwnParty() const override { return GetParty(); }
    void showEvent(QShowEvent *e) override;
    void keyPressEvent(QKeyEvent *e) override;
    void contextMenuEvent(QContextMenuEvent *e) override;

private:
    void SetState(bool &state, bool on);
    Exchange ReadClipboard() const;

    QString commandParams_;
    ShownSettings shownSettings_;
    bool modified_ = false, initialised_ = false, hasFocus_ = false, overtaken_ = false;
    bool canPrint_ = false, canRefresh_ = false, canSplit_ = true, canCopyLink_ = false, canPasteLink_ = false;
};
