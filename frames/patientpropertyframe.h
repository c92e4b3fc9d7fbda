#pragma once
#include "formats/xml/patientattributes.h"
#include "framework/moduleframe.h"

// The page on which a module's data of a patient is edited, beside those of other modules. Modules with the flag mfPatAttributes make one
// for frames of the kind mcPatAttributes. A page may have several tabs, of which it shows one at a time; what it is called is its window
// title. All pages are stored together: first each is asked whether it can be, then each saves.
class TZVPatientPropertyFrame : public TZVModuleFrame {
    Q_OBJECT

public:
    explicit TZVPatientPropertyFrame(QWidget *parent = nullptr) : TZVModuleFrame(parent) {}

    int tabCount = 1;                                   // set by the page

    // Set by the container before LoadData
    PatientAttributes::TXMLPatientAttributes patientData;       // to fill the page with, or none
    virtual void SetPatientID(PatientID id) { patientID_ = id; }       // empty for a patient who is being registered: the id is set before Save
    PatientID GetPatientID() const { return patientID_; }

    virtual QString GetTabCaption(int tab) const { return tab ? QString() : windowTitle(); }
    virtual bool IsTabModified(int tab) const { return modified_; }
    virtual bool IsModified() const { return modified_; }
    virtual void SetTabIndex(int tab) { tabIndex_ = tab; }
    int GetTabIndex() const { return tabIndex_; }
    virtual void Activate() { shown_ = true; }          // after each SetTabIndex; a page reads its data here the first time
    bool IsShown() const { return shown_; }
    virtual void LoadData() {}                          // takes over patientData
    virtual void Revert() {}                            // reads the shown tab again
    virtual bool Validate() { return true; }            // tells the user what is wrong, on the tab where it is
    virtual void Save() = 0;                            // what was changed; afterwards the page is as stored. A failure throws
    virtual void Cancel() {}
    virtual bool CreatesPatient() const { return false; }       // saves first, and then has the new patient's id
    virtual void ShowHelp();

    // A private update for the page's module, or another one, in every open casebook
    void PostModuleMessage(int value) { PostModuleMessageTo(GetModuleID(), value); }
    void PostModuleMessageTo(TModuleID module, int value);

signals:
    void OnChange();
    void OnShowTab(int tab);

protected:
    void SetModified(bool on = true);                   // by the user; nothing while the page is busy
    void DoChange() { emit OnChange(); }
    void ShowTab(int tab) { emit OnShowTab(tab); }

private:
    PatientID patientID_;
    int tabIndex_ = 0;
    bool shown_ = false, modified_ = false;
};
