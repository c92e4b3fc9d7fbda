#include "modules/patients/patients_properties.h"
#include "controls/fields/typedfield.h"
#include "core/session/likeness.h"
#include "modules/patients/codes_page.h"
#include "modules/patients/doubles_page.h"
#include "modules/patients/employers_page.h"
#include "modules/patients/patientfacade.h"
#include "modules/patients/personal_page.h"
#include "modules/patients/picture_page.h"
#include "modules/patients/relatives_page.h"

template<class Page> Page *TfrmPatientattributes2PatientAttributes::Add()
{
    auto *const page = new Page(this);
    stack_->addWidget(page);
    pages_ << page;
    on(page, &TZVEditPropertyFrame::OnChange, this, [this] { DoChange(); });
    return page;
}

TfrmPatientattributes2PatientAttributes::TfrmPatientattributes2PatientAttributes(QWidget *parent)
    : TZVPatientPropertyFrame(parent), stack_(new QStackedLayout(this)), patient_(Add<TAttrib_Patient>()), addresses_(Add<TAttrib_OtherAddresses>())
{
    Add<TAttrib_Relatives>();
    Add<TAttrib_Code>();
    doubles_ = Add<TAttrib_DoubleRegistred>();
    doubles_->patient = patient_;
    Add<TAttrib_Employer>();
    Add<TAttrib_Picture>();
    patient_->otherAddresses = addresses_;
    on(addresses_, &TAttrib_OtherAddresses::OnAddressChanged, patient_, &TAttrib_Patient::DeactivateDomicileAddress);
    tabCount = int(pages_.size());
}

QString TfrmPatientattributes2PatientAttributes::GetTabCaption(int tab) const
{
    return pages_[tab]->windowTitle();
}

bool TfrmPatientattributes2PatientAttributes::IsTabModified(int tab) const
{
    return pages_[tab]->IsModified();
}

bool TfrmPatientattributes2PatientAttributes::IsModified() const
{
    return std::any_of(pages_.begin(), pages_.end(), [](const TZVEditPropertyFrame *page) { return page->IsModified(); });
}

void TfrmPatientattributes2PatientAttributes::SetPatientID(PatientID id)
{
    TZVPatientPropertyFrame::SetPatientID(id);
    for (TZVEditPropertyFrame *const page : pages_)
        page->SetPatientID(id);
}

void TfrmPatientattributes2PatientAttributes::SetTabIndex(int tab)
{
    TZVPatientPropertyFrame::SetTabIndex(tab);
    stack_->setCurrentIndex(tab);
    helpContext = pages_[tab]->helpContext;
}

void TfrmPatientattributes2PatientAttributes::Activate()
{
    TZVPatientPropertyFrame::Activate();
    pages_[GetTabIndex()]->Activate();
}

void TfrmPatientattributes2PatientAttributes::LoadData()
{
    for (TZVEditPropertyFrame *const page : pages_) {
        page->SetModuleID(GetModuleID());
        page->SetDataModule(GetDataModule());
        page->SetParty(GetParty());
    }
    for (TZVEditPropertyFrame *const page : pages_) {
        page->patientData = patientData;
        page->LoadData();
    }
}

void TfrmPatientattributes2PatientAttributes::Revert()
{
    TZVEditPropertyFrame *const page = pages_[GetTabIndex()];
    page->Reload();
    if (page == patient_ && !addresses_->IsModified())
        addresses_->Reload();           // the domicile is stored among them
    // What was made the active address on the other page stays the only one.
    const auto domicile = patient_->GetChangedAddress();
    if (page == patient_ && addresses_->HasActiveAddress())
        patient_->DeactivateDomicileAddress();
    else if (page == addresses_ && domicile && domicile->active)
        addresses_->DeactivateAddresses();
}

bool TfrmPatientattributes2PatientAttributes::Validate()
{
    FinishZipCode(this);
    for (int i = 0; i < int(pages_.size()); ++i)
        if (!TypedField::Check(pages_[i]) || !pages_[i]->Validate()) {
            const QPointer<QWidget> refused = pages_[i]->focusWidget();         // the tab would give the focus to another field
            ShowTab(i);
            if (refused)
                refused->setFocus();
            return false;
        }
    return GetPatientID() || doubles_->IsDouble() || MayRegister(patient_->GetPerson());
}

void TfrmPatientattributes2PatientAttributes::Save()
{
    const auto domicile = patient_->GetChangedAddress();
    addresses_->SetDomicile(domicile);
    IEditPatient::Changes changes;
    QList<TZVEditPropertyFrame *> changed;
    for (TZVEditPropertyFrame *const page : pages_)
        if (page->IsModified() || (page == addresses_ && domicile)) {
            page->Write(changes);
            changed << page;
        }
    SetPatientID(Ask(&IEditPatient::SavePatientChanges, GetPatientID(), changes));
    // None of it must be stored once more, also when a page cannot be read again now: then it waits for its next chance.
    for (TZVEditPropertyFrame *const page : changed)
        page->Stored();
    for (TZVEditPropertyFrame *const page : changed)
        page->Activate();
}

#include "moc_patients_properties.cpp"
