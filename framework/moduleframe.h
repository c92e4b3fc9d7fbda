#pragma once
#include "core/base/messages.h"
#include "core/base/moduleid.h"

class TZVParty;
class TZVdaModule;

// Whom a notification is for (both is possible), and what it is about.
enum NotifyFlag { nfContainer = 4, nfMainWindow = 8 };
enum NotifyKind {
    nkStates = 1,           // print, refresh, split, links
    nkCaption,              // patient data has changed
    nkNavigator,
    nkMenus,                // the module's menus have changed
    nkColours,
    nkCloseCaseBook,        // at the next idle moment
};

// What a frame, mini frame or data class needs from its holder: a page, an overview panel or a container. The holder sets these functions;
// without one nothing happens.
struct ModuleOwner {
    std::function<void(QObject *sender, const QString &text)> executeCommand;
    std::function<void()> close;
    std::function<void(int flags, NotifyKind kind)> notify;
    std::function<void(const QString &parameters)> showSettings;
    std::function<bool()> isActive;
};

// Everything a module shows, patient-search and settings pages too. Its caption is the window title.
class TZVModuleFrame : public QWidget {
    Q_OBJECT

public:
    explicit TZVModuleFrame(QWidget *parent = nullptr);
    ~TZVModuleFrame() override;

    ModuleOwner owner;
    int helpContext = 0;

    virtual void SetModuleID(TModuleID module) { module_ = module; }
    TModuleID GetModuleID() const { return module_; }
    void SetDataModule(TZVdaModule *module) { dataModule_ = module; }
    TZVdaModule *GetDataModule() const { return dataModule_; }
    void SetParty(TZVParty *party) { party_ = party; }
    TZVParty *GetParty() const { return party_; }           // none in a settings page

    // Filling controls from data runs between the two; change handlers do nothing meanwhile. Better: const Busy busy(this);
    void BeginBusy();
    void EndBusy();
    bool IsIdle() const { return busy_ == 0; }

    // What the frame asks of its owner
    void ExecuteCommand(QObject *sender, const QString &text);
    void ExecuteCommand(const QString &text) { ExecuteCommand(this, text); }
    void OpenFrame(TModuleClass kind, TViewState state = vsNone, DataRowID id = DataRowID(-1), const QString &parameters = {});
    void ShowSettings(const QString &parameters = {});      // the settings dialog, on the page of the module

    // The user copies, pastes or cuts (amCopy, amPaste, amCut) in a control of this frame; the control does its own part after it.
    virtual void ClipboardCommand(AppMessageNumber message, QWidget *control) {}

private:
    TModuleID module_ = miNone;
    TZVdaModule *dataModule_ = nullptr;
    TZVParty *party_ = nullptr;
    int busy_ = 0;
};

class Busy {
public:
    explicit Busy(TZVModuleFrame *frame) : frame_(frame) { frame->BeginBusy(); }
    ~Busy() { if (frame_) frame_->EndBusy(); }
    Q_DISABLE_COPY_MOVE(Busy)

private:
    const QPointer<TZVModuleFrame> frame_;
};

// The command that opens a frame of a module.
QString OpenFrameText(TModuleID module, TModuleClass kind, TViewState state = vsNone, DataRowID id = DataRowID(-1), const QString &parameters = {});

// The nearest frame around the control.
bool FindParentModuleFrame(QWidget *control, TZVModuleFrame *&frame);
