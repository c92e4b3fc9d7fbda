#pragma once
#include "frames/listframe.h"
#include "modules/cases_groups/cases/case_data.h"

// The patient's cases in this casebook, each with its occasions and their activities.
class TfrmCaseOverView : public OfModule<TZVCaseData, ListFrame> {
    Q_OBJECT

public:
    explicit TfrmCaseOverView(QWidget *parent);
    void Print() override;
    void FillTransferData(const Exchange &records) override;

protected:
    void Fill() override;
    void UpdateButtons() override;
    void UpdatePreView() override;
    void View() override;
    RowKey KeyOf(const TZVTreeListRow &row) const override;
    bool TellsOf(const TZVTreeListRow &row, const TZVTreeListRow &chosen) const override;

private:
    // What a row stands for. Commands work on a copy, because the list may be loaded again behind a dialog.
    struct Line {
        CaseItem item;
        int version = 0;
        CaseStep step;                          // of a case too: its name, status and comment
        std::vector<TActivity> activities;      // of an occasion, or the activity itself
        QString cause;                          // for an appointment
    };
    const Line *LineOf(const TZVTreeListRow *row) const;        // none for a heading
    std::optional<Line> Current() const;
    std::function<void()> WithCurrent(std::function<void(const Line &)> work);
    TZVTreeListRow *AddLine(TZVTreeListRow *parent, Line line);
    void AddCase(TZVTreeListRow *heading, const Case &one, const Occasions &plan, bool hasLinks);
    QStringList CheckedCases() const;

    void Change(const Line &line, const std::function<void(CaseRows &rows, Recordset &row)> &change);
    void SetStatus(const Line &line, int status);
    void EditComment(const Line &line);
    void Delete();
    void RunCommand(const Line &line);

    std::vector<Line> lines_;
};
