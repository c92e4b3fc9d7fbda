#pragma once
#include "controls/lists/treelist.h"
#include "framework/storedposform.h"
#include "modules/lab/lab_catalog.h"

// The samples of a result with their analyses below them, typed straight into the cells. Modified tells of a change.
class QuickResultGrid : public TZVTreeList {
    Q_OBJECT

public:
    explicit QuickResultGrid(const LabCatalog &catalog);
    void ShowCatalog(bool hasCatalog);                  // without one the analyses are given, and the rest is free text
    void Show(const std::vector<TSampleResultRec> &samples);
    std::vector<TSampleResultRec> Read() const;

    // New samples are taken on that day.
    void AddSample(DateTime day);                       // with a blank analysis
    void AddAnalysis(DateTime day);                     // a blank one, to the current sample
    void AddFromCatalog(const std::vector<TAnaCataRec> &offered, DateTime day);         // to the current sample, or beside it
    void DeleteCurrent();

    bool HasAnalyses() const;                           // more than the blank row of a new result
    void CleanUp();                                     // rows in which nothing was typed go
    bool Check();                                       // false: the user was told why

private:
    TZVTreeListRow *AppendSample(const TSampleResultRec &sample);
    TZVTreeListRow *AppendAnalysis(TZVTreeListRow *sample, const TAnaResultRec &analysis);
    void GoTo(TZVTreeListRow *row);
    void ShowCaptions();
    bool CanEditCell(const TZVTreeListRow *row, int column, CellInput &input) const;
    void TakeSampleCell(TZVTreeListRow *row, int column, const QString &before);
    void TakeAnalysisCell(TZVTreeListRow *row, int column);

    const LabCatalog &catalog_;
    QStringList names_;
    bool hasCatalog_ = false;
};

// Picks a group of analyses, or one of its members.
class TZVFormAnaGroups : public TZVStoredPosForm {
    Q_OBJECT

public:
    explicit TZVFormAnaGroups(QWidget *owner);
    TZVTreeList *const twAnaGroups;                     // the caller fills it
};
