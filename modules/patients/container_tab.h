#pragma once
#include "formats/xml/patientattributes.h"
#include "framework/modulecommand.h"

class TZVPatientPropertyFrame;
class TZVdaModule;

// The tabs of all modules that keep data of a patient. They are edited and saved together; the page that registers a new patient comes
// first and saves first.
class TfrmPatientPropertyTab : public QWidget {
    Q_OBJECT

public:
    explicit TfrmPatientPropertyTab(QWidget *parent = nullptr);
    ~TfrmPatientPropertyTab() override;                 // cancels what was not saved

    // Before BuildPages
    PatientAttributes::TXMLPatientAttributes PatientData;       // to fill the pages with, or none
    void SetPatientID(PatientID id) { patientID_ = id; }        // none: a new patient

    void BuildPages(const QList<TZVdaModule *> &modules, const TZVModuleParamCommand &command = {});
    // That of the module named by "ModuleID"; one that has no page here leaves the one in front.
    void ShowPageOf(const TZVModuleParamCommand &command);
    bool IsNewPatient() const { return !patientID_; }
    PatientID GetPatientID() const { return patientID_; }       // of a new patient as soon as he is stored
    bool IsModified() const;
    bool SaveAll();                                     // false: the user was told why not
    void CancelAll();
    void ReloadCurrentTab();
    void ReloadAllPages();                              // with PatientData
    bool ShowHelp();

signals:
    void OnChange();
    void OnPageSelected(int helpContext);

private:
    struct Tab {
        TZVPatientPropertyFrame *page;
        int index;
    };
    void AddPage(TZVPatientPropertyFrame *page);
    void SelectTab(int index);
    void ShowPageTab(TZVPatientPropertyFrame *page, int tab);
    void MarkTabs();
    void SavePages();

    QTabBar *const tabPropertyes;
    QStackedLayout *const stack_;
    QList<TZVPatientPropertyFrame *> pages_;
    QList<Tab> tabs_;
    PatientID patientID_;
    bool saved_ = false, cancelled_ = false;
};
