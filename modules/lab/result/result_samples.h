#pragma once
#include "controls/layout.h"
#include "modules/lab/lab_catalog.h"

class CodeComboBox;
class TZVImgFrame;
class TZVTimePicker;

// The samples of a result with their analyses, and the fields of the focused one. Each change goes to its record at once, so that no move
// of the focus, no removal and no failed save has anything to carry over.
class LabSamplesPage : public QWidget {
    Q_OBJECT

public:
    explicit LabSamplesPage(const LabCatalog &catalog);

    void ApplySizes(const RecordRows &result);
    void Show(std::vector<TSampleResultRec> samples);
    const std::vector<TSampleResultRec> &Samples() const { return samples_; }
    void Add(const TAnaCataRec &offered, DateTime day);                 // to the focused sample, or beside it; the first one is of that day
    void Remove();                                      // the focused one; a sample goes with its last analysis
    void ShowFocused();
    void ShowPanes(bool structure, bool details);
    bool ShowsImage();
    void DeleteImage();

signals:
    void Modified();
    void ShownChanged();                                // another node, page or image

private:
    struct TimeFields {
        TZVDropDownMonthCalendar *date;
        TZVTimePicker *time;
        DateTime TSampleResultRec::*member;
    };
    void MakeDetails();
    void ConnectDetails();
    void FillTree(int focus);
    void ShowRow(TZVTreeListRow &row);
    void ShowImage();
    void Changed();
    TSampleResultRec *FocusedSample();                  // also of an analysis
    TAnaResultRec *FocusedAnalysis();

    const LabCatalog &catalog_;
    std::vector<TSampleResultRec> samples_;
    TZVTreeList *const cxTlSample;
    QTabWidget *const pgcSample = new QTabWidget;
    Bind<TSampleResultRec> bindSample_;
    Bind<TAnaResultRec> bindAnalysis_;
    QComboBox *cmbSpecimen, *cmbLocation, *cmbPathological;
    CodeComboBox *cmbAnaStatus;
    std::array<TimeFields, 2> times_;
    QVBoxLayout *imagePage_;
    TZVImgFrame *image_ = nullptr;                      // only while its page is in front: making one looks for scanners
    bool showing_ = false;
};
