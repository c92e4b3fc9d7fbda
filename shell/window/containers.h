#pragma once
#include "framework/container.h"

class TfrmMain;
class TZVMacroCommand;

// The open workspaces: "My work" is the first, every casebook is a further one, in the order of opening. One of them is shown.
class MainContainers : public QObject {
    Q_OBJECT

public:
    static constexpr int most = 16;

    explicit MainContainers(TfrmMain &main);
    ~MainContainers() override;

    int Count() const { return int(containers_.size()); }
    int ActiveIndex() const { return active_; }                 // -1 while none is shown
    int CurrentCasebookIndex() const { return std::min(casebook_, Count() - 1); }      // shown last; 0 when there is none, -1 before the first session
    TZVFramesetContainer *GetContainer(int index) const;        // none outside the list
    TZVFramesetContainer *GetActiveContainer() const { return GetContainer(active_); }
    const QList<TZVFramesetContainer *> &GetContainers() const { return containers_; }
    bool FindContainer(PatientID patient, CaseBookID caseBook, int &index) const;
    bool HasUnsavedChanges() const;

    // Without a party it is "My work". The new one is neither shown nor activated yet; none when it could not be made.
    TZVFramesetContainer *CreateContainer(std::unique_ptr<TZVParty> party, int &index);
    void ActivateContainer(int index);                          // shows it, whatever the shown one says
    void FocusActiveContainer();                                // its page in front, or the navigator
    bool SwitchToContainer(int index, TZVMacroCommand *command = nullptr);

    bool CloseContainer(int index);                             // the answer is false when a module or the user refuses
    void RemoveContainer(int index);                            // asks nobody
    bool CloseAllContainers();
    void RequestClose();                                        // of the casebook that is shown now, as soon as nothing else is going on
    bool IsCloseRequested() const { return closeRequested_; }
    bool CanCloseNow() const;
    void CloseActiveCasebook();
    void Terminate();                                           // all of them, and asks nobody

    void ToggleMyWorkCasebook();
    void ShowPreviousCasebook();
    void ToggleWorkspace();                                     // hides whose casebooks are open
    bool IsWorkspaceHidden() const { return hidden_; }

private:
    void FirstActivation(TZVFramesetContainer *container);
    bool CanCloseContainerAt(int index);
    void OnContainerNotify(NotifyKind kind);
    void ShowPatientCount();
    static void CloseDropDowns();

    TfrmMain &main_;
    QList<TZVFramesetContainer *> containers_;
    int active_ = -1, casebook_ = -1;
    bool hidden_ = false, closeRequested_ = false;
};
