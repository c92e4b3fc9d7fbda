#pragma once
#include "controls/modulebar.h"
#include "controls/navigator.h"
#include "core/session/container.h"
#include "framework/containerpage.h"
#include "framework/modulemenus.h"

// What the container asks of the main window.
struct ContainerEvents {
    std::function<void(NotifyKind kind)> notify;
    std::function<void(const QString &text)> command;       // opens or closes a casebook; called when the handler that asked has returned
    std::function<void(TModuleID module, const QString &parameters)> showSettings;
    std::function<bool()> isActive;                 // whether this container is the shown one
    std::function<void()> macroChanged;
    std::function<void()> chooseDate;               // lets the user choose the documentation date and the person for whom to document
};

// One workspace of the main window: "My work" or one casebook, with its party, modules, tab pages and running macro.
class TZVFramesetContainer : public QWidget, public IFramesetContainer {
    Q_OBJECT

public:
    explicit TZVFramesetContainer(int kind, QWidget *parent = nullptr);
    ~TZVFramesetContainer() override;

    ContainerEvents events;

    // Set before the first activation
    void SetParty(std::unique_ptr<TZVParty> party);             // in place of its own
    void SetNavigatorPanel(QWidget *panel);                     // several containers share the panels; each shows its own with itself
    void SetImageViewPanel(QWidget *panel);
    void SetModuleMenus(QMenu *newMenu, QMenu *overviews);      // of the main menu bar
    void SetPopUpsOff(bool off) { popUpsOff_ = off; }
    // Any time
    void SetHideCaptions(bool hide);
    void SetNavigatorFontSize(int points);
    void SetTabsAtBottom(bool bottom);
    void SetDropTabSplit(bool on) { tabs_->dropSplits = on; }

    int GetKind() const override { return kind_; }
    TZVParty *GetParty() const override { return party_.get(); }
    TZVCustomTreeNavigator *GetNavigator() const { return navigator_; }
    QTabWidget *GetTabControl() const { return tabs_; }
    QWidget *GetToolBarHost() const { return toolBarHost_; }    // for tool bars that modules build themselves
    bool IsActivated() const { return activated_; }
    // Other units have entries, and private entries, that can be shown too.
    bool HasUnitEntries() const { return unitEntries_; }
    bool HasPrivateUnitEntries() const { return privateUnitEntries_; }
    void SaveCaseBookUnitPrivacy();                             // the party's choice of these units; again after a new login

    // Modules
    const QList<TZVdaModule *> &GetDataModules() override;
    TZVdaModule *FindModule(int module) override;
    QString GetModuleCaption(int module) override;
    int GetModuleFlags(int module) override;
    QString GetCommandCaption(const QString &command) override;
    void FirstActivation();                                     // once, when the container is already shown; throws when the server refuses
    void RebuildNavigator();
    QString GetNavigatorText() const;                           // for the support
    void ShowModuleMenu();
    void TimerTick();                                           // every module has its turn, then the first error passes on

    // Commands and macros
    void ExecuteCommand(const QString &text) override { Execute(this, text); }
    void Execute(QObject *sender, const QString &text);
    void StartMacroSteps(const QStringList &lines);
    int AbortMacro();                                           // the number of dropped steps, -1 without a macro
    const QString &GetMacroName() const { return macroName_; }
    const QString &GetMacroID() const { return macroID_; }
    const QStringList &GetMacroSteps() const { return steps_; }         // empty when none is running
    int GetMacroIndex() const { return nextStep_; }
    QString GetLayoutCommand(bool startList, bool all) const;   // opens the same pages tomorrow

    // Pages
    int PageCount() const { return tabs_->count(); }
    TZVFrame *GetActiveFrame() const;                           // none without a page
    QList<TZVFrame *> GetFrames() const;                        // in tab order
    bool IsSplit() const;
    bool IsSplitHorizontal() const;                             // one above the other
    bool HasTwoFrames() const;
    bool MaySplitUp() const;
    void SplitActivePage(bool horizontal);
    void UnsplitActivePage();                                   // not with two frames
    void ToggleSplitContents();
    void SplitUpActivePage();
    void ToggleSplitFocus();
    void ShowNextPage(int step);                                // 1 or -1, wrapping
    void ShowFrame(TZVFrame *frame);
    void TakeFocus();                                           // where the user was on the page in front
    void CloseAllPages();                                       // asks nothing

    // Passed on to the active frame
    void PrintActive();
    void RefreshActive(bool frameOnly);                         // or all of its page
    bool CanRefreshPage() const;
    void PasteLinks();
    void TogglePreView();
    void ToggleSlidePanel();
    TZVDataRowLinkList GetDataRowLinks() const;                 // to what is selected there

    // Leaving and closing
    bool CanChangeContainer();
    bool CanCloseContainer();
    bool AskSaveEditingFrames();                                // true: cancelled, a save has failed, or there is more to write
    bool HasUnsavedChanges() const override;
    void ChooseDate() override;

signals:
    void PagesChanged();                                        // one was opened or closed, or another one came to the front

protected:
    void showEvent(QShowEvent *e) override;
    void hideEvent(QHideEvent *e) override;

private:
    bool IsShown() const;                                       // the active container
    QList<TZVdaModule *> TakingPart();
    bool IsHidden(TZVdaModule *module) const;                   // by the user's choice
    void CreateDataModules();
    void OpenCasebook();
    void CollectMenus(QList<QMenu *> &create, QList<QMenu *> &overviews);
    void MergeMenus();
    void ShowCompanions(bool on);
    void OnNotify(int flags, NotifyKind kind, TZVFrame *frame);
    QList<TZVFrame *> FramesBeside() const;

    TZVFrame *FrameOf(QObject *sender) const;
    bool CloseSender(QObject *sender);
    void OpenModule(const QString &text);
    TZVFrame *FindOpenFrame(const TZVOpenModuleCommand &command) const;
    void ConnectFrame(TZVFrame *frame);
    void ScheduleStep();
    void RunNextStep();
    void RunStep(const QString &step);
    void EndMacro();

    FramesetPage *AddPage();
    FramesetPage *PageOf(const TZVFrame *frame) const;
    void PlaceFrame(TZVFrame *frame);
    void RemoveFrame(TZVFrame *frame);
    void ClosePage(int index);
    void UpdateTab(FramesetPage *page);
    void PageChanged();
    void ShowActiveModule();
    void FocusChanged(QWidget *old, QWidget *now);
    void SetFocusedFrame(TZVFrame *frame);
    void DropTab(FramesetPage *dragged, FramesetPage *target, Qt::Orientation orientation);

    const int kind_;
    std::unique_ptr<TZVParty> party_;
    QWidget *const toolBarHost_;
    FramesetTabs *const tabs_;
    QPointer<TZVCustomTreeNavigator> navigator_;
    QPointer<TZVImageViewList> moduleBar_;
    MergedMenu newMenu_, overviews_;
    QList<TZVdaModule *> modules_;
    QPointer<TZVFrame> focusedFrame_;
    bool modulesCreated_ = false, activated_ = false, popUpsOff_ = false, hideCaptions_ = false;
    bool unitEntries_ = false, privateUnitEntries_ = false;

    QString macroName_, macroID_;
    QStringList steps_;
    int nextStep_ = 0;
    bool stepIsDue_ = false;
    QPointer<TZVFrame> lastOpened_;
    std::optional<QPointer<TZVFrame>> halted_;                  // the macro waits until this frame is closed
};

TZVFramesetContainer &ContainerOf(const TZVParty &party);
