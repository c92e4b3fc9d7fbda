#pragma once
#include "frames/listframe.h"
#include "modules/cases_groups/groups/groups_data.h"

// The groups of the unit, or in a casebook those of the patient. What stands below a group is added when it is unfolded.
class TfrmGroupsOverView : public OfModule<TZVGroupsData, ListFrame> {
    Q_OBJECT

public:
    explicit TfrmGroupsOverView(QWidget *parent);
    void InitFrame() override;
    void Refresh() override;

protected:
    void Fill() override;
    void UpdateButtons() override;
    void UpdatePreView() override;
    void View() override { Open(mcView, vsView); }
    bool eventFilter(QObject *object, QEvent *event) override;

private:
    // What a row stands for. A participant counts as his meeting, a member as his group.
    struct Line {
        enum Kind { Heading, Group, Members, Appoints, Meeting, Person } kind = Heading;
        int group = 0, meeting = 0;
        CaseBookID caseBook;
        PatientID patient;                      // of a member
        DateTime start;                         // of a meeting

        bool IsRecord() const { return group && kind != Appoints; }
    };
    static Line LineOf(const TZVTreeListRow *row);
    Line Current() const { return LineOf(TreeList->GetFocusedRow()); }
    bool IsMyWork() const;
    TZVTreeListRow *AddHeading(TZVTreeListRow *parent, const QString &text, bool isOpen, const Line &line);
    void AddGroupRows(TZVTreeListRow *parent, std::vector<TreatmentGroup> groups, bool byCategory);
    std::vector<TreatmentGroup> Take(const GroupRows &groups);
    void Unfold(TZVTreeListRow *row);
    void LoadAppointments(TZVTreeListRow *row, Line line);
    void LoadParticipants(TZVTreeListRow *row, Line line);
    void Restore(const Line &before);
    void Open(TModuleClass kind, TViewState state);
    void OpenItsCaseBook();
    void Delete();
    bool DeleteAppointment(const Line &line);
    bool DeleteGroup(int group);

    enum Order { ByName, LatestFirst, EarliestFirst, ByCategory };
    QButtonGroup *const order_;
    Recordset resources_;
    QHash<int, GroupRows> readWith_;            // for each group, the rows that hold its members
    QHash<int, int> versions_;                  // of the groups that are shown
};
