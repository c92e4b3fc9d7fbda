#include "modules/patients/container_tab.h"
#include "controls/layout.h"
#include "core/base/guarded.h"
#include "core/base/messages.h"
#include "core/base/msgdialogs.h"
#include "core/facade/types.h"
#include "frames/patientpropertyframe.h"
#include "framework/module.h"

TfrmPatientPropertyTab::TfrmPatientPropertyTab(QWidget *parent) : QWidget(parent), tabPropertyes(new QTabBar), stack_(new QStackedLayout)
{
    setLayout(ui::areas(tabPropertyes, stack_));
    tabPropertyes->setObjectName("tabPropertyes");
    tabPropertyes->setExpanding(false);
    on(tabPropertyes, &QTabBar::currentChanged, this, &TfrmPatientPropertyTab::SelectTab);
}

TfrmPatientPropertyTab::~TfrmPatientPropertyTab()
{
    if (!saved_ && !cancelled_)
        guarded(nullptr, [this] { CancelAll(); });
}

void TfrmPatientPropertyTab::BuildPages(const QList<TZVdaModule *> &modules, const TZVModuleParamCommand &command)
{
    const QSignalBlocker quiet(tabPropertyes);
    QList<TZVPatientPropertyFrame *> pages;
    for (TZVdaModule *const module : modules)
        if (module->GetModuleFlags() & mfPatAttributes && module->GetModuleID() != miNone)
            if (auto *const page = qobject_cast<TZVPatientPropertyFrame *>(module->CreateModuleFrame(this, TZVOpenModuleCommand(module->GetModuleID(), mcPatAttributes))))
                pages << page;
    std::stable_partition(pages.begin(), pages.end(), [](const TZVPatientPropertyFrame *page) { return page->CreatesPatient(); });
    for (TZVPatientPropertyFrame *const page : pages)
        AddPage(page);
    ShowPageOf(command);
}

void TfrmPatientPropertyTab::AddPage(TZVPatientPropertyFrame *page)
{
    on(page, &TZVPatientPropertyFrame::OnChange, this, [this] {
        MarkTabs();
        emit OnChange();
    });
    on(page, &TZVPatientPropertyFrame::OnShowTab, this, [this, page](int tab) { ShowPageTab(page, tab); });
    pages_ << page;
    stack_->addWidget(page);
    page->SetPatientID(patientID_);
    page->patientData = PatientData;
    page->LoadData();
    for (int tab = 0; tab < page->tabCount; ++tab) {
        tabs_ << Tab{page, tab};
        tabPropertyes->addTab(page->GetTabCaption(tab));
    }
    tabPropertyes->updateGeometry();    // while it is not shown it keeps the height of a bar without tabs
    MarkTabs();
}

void TfrmPatientPropertyTab::ShowPageOf(const TZVModuleParamCommand &command)
{
    if (tabs_.isEmpty())
        return;
    const TModuleID module = ModuleIDFromName(command.params.GetValue("ModuleID"));
    const auto wanted = std::find_if(tabs_.begin(), tabs_.end(), [&](const Tab &tab) { return tab.page->GetModuleID() == module; });
    TZVPatientPropertyFrame *const front = tabs_[tabPropertyes->currentIndex()].page, *const page = wanted == tabs_.end() ? front : wanted->page;
    if (page == front && page->IsShown())
        return;                         // who types there goes on
    ShowPageTab(page, 0);
    // Its first field; who goes through the tabs by keyboard stays among them.
    for (QWidget *field = page->nextInFocusChain(); page->isAncestorOf(field); field = field->nextInFocusChain())
        if (field->focusPolicy() & Qt::TabFocus && field->isEnabled() && field->isVisibleTo(page))
            return field->setFocus();
}

void TfrmPatientPropertyTab::SelectTab(int index)
{
    if (index < 0 || index >= tabs_.size())
        return;
    const auto [page, tab] = tabs_[index];
    stack_->setCurrentWidget(page);
    page->SetTabIndex(tab);
    page->Activate();
    emit OnPageSelected(page->helpContext);
}

void TfrmPatientPropertyTab::ShowPageTab(TZVPatientPropertyFrame *page, int tab)
{
    const auto found = std::find_if(tabs_.begin(), tabs_.end(), [&](const Tab &other) { return other.page == page && other.index == tab; });
    const QSignalBlocker quiet(tabPropertyes);
    tabPropertyes->setCurrentIndex(int(found - tabs_.begin()));
    SelectTab(tabPropertyes->currentIndex());
}

void TfrmPatientPropertyTab::MarkTabs()
{
    for (int i = 0; i < tabs_.size(); ++i)
        tabPropertyes->setTabText(i, (tabs_[i].page->IsTabModified(tabs_[i].index) ? "*" : "") + tabs_[i].page->GetTabCaption(tabs_[i].index));
}

bool TfrmPatientPropertyTab::IsModified() const
{
    return std::any_of(pages_.begin(), pages_.end(), [](const TZVPatientPropertyFrame *page) { return page->IsModified(); });
}

bool TfrmPatientPropertyTab::SaveAll()
{
    saved_ = true;
    for (TZVPatientPropertyFrame *const page : pages_)
        saved_ = page->Validate() && saved_;
    if (!saved_)
        return false;
    try {
        SavePages();
    } catch (const FacadeError &error) {
        saved_ = false;
        if (!error.IsRowChanged())
            throw;
        MessageDlgDefault(tr("Patient data has been changed by an other user, data cant be saved."), mtInformation, mbOK);
    } catch (...) {
        saved_ = false;
        throw;
    }
    return saved_;
}

void TfrmPatientPropertyTab::SavePages()
{
    const bool isNew = IsNewPatient();
    bool stored = false;
    // Others are told what has been stored, also when a later page fails.
    const auto announce = qScopeGuard([&] {
        if (stored && patientID_)
            PostAppMessage({.number = isNew ? amDataRowNew : amDataRowUpdated, .sender = miPatAttribContainer, .value = patientID_.value,
                            .patient = patientID_});
    });
    for (TZVPatientPropertyFrame *const page : pages_) {
        if (patientID_)
            page->SetPatientID(patientID_);
        const bool modified = page->IsModified();
        const auto keepID = qScopeGuard([&] {           // a page may fail after it has registered the patient
            if (page->CreatesPatient() && page->GetPatientID())
                patientID_ = page->GetPatientID();
            stored |= modified && (!isNew || patientID_);
        });
        if (modified || (isNew && page->CreatesPatient()))
            page->Save();
    }
}

void TfrmPatientPropertyTab::CancelAll()
{
    for (TZVPatientPropertyFrame *const page : pages_)
        page->Cancel();
    cancelled_ = true;
}

void TfrmPatientPropertyTab::ReloadCurrentTab()
{
    if (tabPropertyes->currentIndex() >= 0)
        tabs_[tabPropertyes->currentIndex()].page->Revert();
    MarkTabs();
}

void TfrmPatientPropertyTab::ReloadAllPages()
{
    for (TZVPatientPropertyFrame *const page : pages_) {
        page->patientData = PatientData;
        page->LoadData();
    }
}

bool TfrmPatientPropertyTab::ShowHelp()
{
    if (tabPropertyes->currentIndex() < 0)
        return false;
    tabs_[tabPropertyes->currentIndex()].page->ShowHelp();
    return true;
}

#include "moc_container_tab.cpp"
