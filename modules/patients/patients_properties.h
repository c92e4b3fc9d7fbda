#pragma once
#include "frames/patientpropertyframe.h"

class TAttrib_DoubleRegistred;
class TAttrib_OtherAddresses;
class TAttrib_Patient;
class TZVEditPropertyFrame;

// The patient's own data in his property container, one tab for each of its pages.
class TfrmPatientattributes2PatientAttributes : public TZVPatientPropertyFrame {
    Q_OBJECT

public:
    explicit TfrmPatientattributes2PatientAttributes(QWidget *parent);

    QString GetTabCaption(int tab) const override;
    bool IsTabModified(int tab) const override;
    bool IsModified() const override;
    void SetPatientID(PatientID id) override;
    void SetTabIndex(int tab) override;
    void Activate() override;
    void LoadData() override;
    void Revert() override;
    bool Validate() override;
    void Save() override;
    bool CreatesPatient() const override { return true; }

private:
    template<class Page> Page *Add();
    QStackedLayout *const stack_;
    QList<TZVEditPropertyFrame *> pages_;
    TAttrib_Patient *const patient_;
    TAttrib_OtherAddresses *const addresses_;
    TAttrib_DoubleRegistred *doubles_;
};
