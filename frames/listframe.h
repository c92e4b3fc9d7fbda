#pragma once
#include "controls/lists/rowkey.h"
#include "controls/lists/treelist.h"
#include "controls/previewslide.h"
#include "core/base/msgdialogs.h"
#include "frames/reloader.h"
#include "frames/rowcommand.h"
#include "frames/slideframe.h"

class TfrmPreViewRich;

// A list below its tool bar, with a preview strip and, where there is something to select, a panel beside it.
// Records fill it through RecordOverview, all other rows through ListOf (listof.h).
class ListFrame : public TZVSlideFrame {
    Q_OBJECT

public:
    TZVTreeList *const TreeList;
    TZVPreViewSlide *const ZVPreViewSlide1;
    RowCommand rowCommand;
    RowKey storedRow;                           // by the user. It is selected next, and stays ticked: a command must not take other rows than he sees

    void InitFrame() override;
    bool MatchesCommand(const TZVModuleParamCommand &command) override;
    void Refresh() override;                    // keeps selection, ticks and headings
    void TogglePreView() override;
    void LoadLocalSettings(TRegItem *settings) override;
    void SaveLocalSettings(TRegItem *settings) override;
    void WorkForChanged() override { UpdateButtons(); }
    void UpdateRichView(TModuleID sender) override;
    void Notify(int message, TModuleID sender, int value) override;
    virtual TZVTreeListRow *Find(const RowKey &key) const;      // in whatever version

protected:
    // The tool bar has a button to close the frame. A rich preview scrolls, and its links are followed.
    ListFrame(QWidget *parent, const QString &caption, TfrmPreViewRich *preview, const char *close = "btnAvbryt");
    ListFrame(QWidget *parent, const QString &caption, QWidget *preview, const char *close = "btnAvbryt");

    // In the constructor
    void KeepPreViewOpen();
    void ReloadAlsoOn(AppMessageNumber message) { reloader_.AlsoOn(message); }      // amText, amPrivateUpdate
    TMsgDlgButtons deleteButtons = mbOK | mbCancel;

    virtual void Fill() = 0;                    // reads and shows the rows
    virtual void UpdateButtons() = 0;
    virtual void UpdatePreView() = 0;           // asked for when the strip is closed as well
    virtual void View() = 0;                    // Enter or a double click
    virtual void Reload() { Refresh(); }        // after a change, and when it is opened. The user's Refresh can do more
    // The key by which a row is found after the list was read again: selection and ticks are kept by it, and groups above such rows are opened.
    // Lists with a RowModel need none.
    virtual RowKey KeyOf(const TZVTreeListRow &row) const { return {}; }
    // Whether this row is named in the question before "chosen" is deleted. A record can have several rows, and others below them.
    virtual bool TellsOf(const TZVTreeListRow &row, const TZVTreeListRow &chosen) const { return &row == &chosen && row.GetRowKind() != rkGroup; }

    void ReloadSoon() { reloader_.Soon(); }     // once for all messages that come together
    TfrmPreViewRich *RichPreView() const { return rich_; }
    bool IsPreViewOpen() const;
    // Asks about the selected row or, with their number for "%s", about the ticked ones.
    bool Confirm(const QString &selected, const QString &ticked, TMsgDlgButtons buttons = mbOK | mbCancel) const;
    bool ConfirmDelete() const;
    // The list then shows what was done, also before a refusal, and the keyboard goes on from the neighbour of a row that has gone. After a refusal,
    // thrown or told by a message, nothing takes the place of a row that has gone or was changed by others: whoever presses the button once more would
    // mean the former one. A change that the user can break off answers false then.
    template<class Change> void ChangeRow(const Change &change) { Apply([&] { return IsDone(change); }, false); }
    template<class Change> void ChangeRows(const Change &change) { Apply([&] { return IsDone(change); }, true); }
    bool IsChanging() const { return isChanging_; }
    // The cards follow the first without a print dialog, until one is not printed. Without any the list is printed.
    static void PrintCards(int count, const std::function<bool(int card, bool direct)> &card, const std::function<void()> &list);
    void OpenCaseBook(PatientID patient);       // the user is asked which
    // The answer of CanCopy for a list whose rows can be copied. Away from its rows the focused control knows.
    std::optional<bool> CanCopyRow(bool isRow) const { return TreeList->SubTreeList->hasFocus() ? std::optional(isRow) : std::nullopt; }

private:
    template<class Change> static bool IsDone(const Change &change)
    {
        if constexpr (std::is_void_v<std::invoke_result_t<Change>>)
            return change(), true;
        else
            return change();
    }
    void Apply(const std::function<bool()> &change, bool takesTicked);
    QString TextOfChosen() const;

    bool isChanging_ = false;
    Reloader reloader_{this, Events(), [this] { Reload(); }};
    TfrmPreViewRich *rich_ = nullptr;
};
