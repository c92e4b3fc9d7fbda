#include "shell/settings/shellsettings.h"
#include "controls/fields/choicebox.h"
#include "controls/style.h"
#include "core/base/guarded.h"
#include "core/facade/getpatient.h"
#include "core/session/framedata.h"
#include "framework/module.h"
#include "framework/settingsdialog.h"
#include "shell/settings/autocorrectionsettings.h"

namespace {
QListWidgetItem *AddTick(QListWidget *list, const QString &caption, int id, bool on)
{
    auto *const item = new QListWidgetItem(caption, list);
    item->setData(Qt::UserRole, id);
    item->setCheckState(on ? Qt::Checked : Qt::Unchecked);
    return item;
}

TZVCustomSettings Stored()
{
    return TZVCustomSettings(FrameData()->settings.get(), TUserModFramesetSettings::path);
}
}

QIcon TfrmFrameSet_Settings::GetImage() const { return Icon("navigator"); }
QIcon TZVOpenCaseBookSettingsFrame::GetImage() const { return Icon("casebook"); }
QIcon TfrmHideModulesSetting::GetImage() const { return Icon("hide"); }

// Workspace

TfrmFrameSet_Settings::TfrmFrameSet_Settings(TfrmSettings *dialog)
    : TZVSettingsFrame(dialog), frameset_(*new TSettingsFrameset(this)), toolBars_(*new TfrmSettingsPanel(this))
{
    setWindowTitle(tr("Workspace"));
    setLayout(ui::areas(&frameset_, &toolBars_));
    frameset_.hide();
    toolBars_.hide();
    subPages = 2;
    dialog->AddPage(this);
    dialog->AddPage(new TZVUserSettingsFrame(dialog));
    dialog->AddPage(new TZVZVMacroEventEditorSettingsFrame(dialog));
    dialog->AddPage(new TZVAutoCorrectionSettingsFrame(dialog));
    dialog->AddPage(new TZVOpenCaseBookSettingsFrame(dialog));
    dialog->AddPage(new TfrmHideModulesSetting(dialog));
}

QString TfrmFrameSet_Settings::GetPageCaption(int index) const
{
    return Page(index) ? Page(index)->windowTitle() : QString();
}

void TfrmFrameSet_Settings::ShowPage(int index)
{
    if (!Page(index))
        return;
    Page(1 - index)->hide();
    Page(index)->LoadSettings();
    Page(index)->show();
    helpContext = Page(index)->helpContext;
}

bool TfrmFrameSet_Settings::ValidateSettings()
{
    return frameset_.ValidateSettings() && toolBars_.ValidateSettings();
}

void TfrmFrameSet_Settings::SaveSettings()
{
    frameset_.SaveSettings();
    toolBars_.SaveSettings();
}

void TfrmFrameSet_Settings::CancelSettings()
{
    frameset_.CancelSettings();
    toolBars_.CancelSettings();
}

// Open casebook

TZVOpenCaseBookSettingsFrame::TZVOpenCaseBookSettingsFrame(QWidget *parent)
    : TZVSettingsFrame(parent), cmbUnits(new ChoiceBox), cmbDefaultTab(new ChoiceBox), chkList(new QListWidget)
{
    using S = TUserModFramesetSettings;
    helpContext = 36;
    setWindowTitle(tr("Open casebook"));
    cmbUnits->setObjectName("cmbUnits");
    cmbDefaultTab->setObjectName("cmbDefaultTab");
    chkList->setObjectName("chkList");
    setLayout(ui::areas(ui::page(
        ui::group(tr("Select default casebook"), ui::line(tr("&Unit:"), cmbUnits), ui::line(tr("&Casebook:"), chkList)),
        ui::group(tr("Default tab"), ui::line(tr("Default &tab:"), cmbDefaultTab)),
        bind_("chkShowPicture", tr("Include &picture in preview"), &S::showPictures),
        bind_("chkRunDefaultMacro", tr("Always run default &macro"), &S::runDefaultMacro))));
    on(cmbUnits, &QComboBox::currentIndexChanged, this, &TZVOpenCaseBookSettingsFrame::FillCaseBooks);
    on(chkList, &QListWidget::itemChanged, this, &TZVOpenCaseBookSettingsFrame::Choose);
    on(cmbDefaultTab, &QComboBox::activated, this, [this] {
        tabChosen_ = true;
        SetModified();
    });
    bind_.OnChanged(this, [this] { SetModified(); });
}

void TZVOpenCaseBookSettingsFrame::LoadSettings()
{
    if (!IsLoaded()) {
        const TZVFrameData &session = *FrameData();
        const auto stored = Stored().Read<TUserModFramesetSettings>();
        bind_.Show(stored);
        cmbDefaultTab->addItem(tr("Remember last tab"), 0);
        for (const TZVdaModule *const module : session.GetFirstContainerModules())
            if (module->GetModuleFlags() & mfGetPatient && module->GetModuleID() != miNone)
                cmbDefaultTab->addItem(module->GetCaption(), module->GetModuleID());
        cmbDefaultTab->setCurrentIndex(stored.useAutoTab ? 0 : std::max(0, cmbDefaultTab->findData(stored.defaultModuleTab)));
        const QSignalBlocker quiet(cmbUnits);
        Recordset units = CoGetPatient::CreateRemote(session.host)->GetUnits(session.ticket);
        for (units.First(); !units.Eof(); units.Next())
            cmbUnits->addItem(units.Text("Name"), units.Int("UnitID"));
        cmbUnits->setCurrentIndex(cmbUnits->findData(session.unitID.value));
        FillCaseBooks();
    }
    TZVSettingsFrame::LoadSettings();
}

void TZVOpenCaseBookSettingsFrame::FillCaseBooks()
{
    const QSignalBlocker quiet(chkList);
    chkList->clear();
    if (cmbUnits->currentIndex() < 0)
        return;
    const UnitID unit(cmbUnits->currentData().toInt());
    const auto chosen = SelectedCaseBookID.find(unit);
    const CaseBookID standard = chosen == SelectedCaseBookID.end()
        ? TUserModFramesetSettings::GetDefaultCaseBookID(FrameData()->settings.get(), unit) : chosen->second;
    AddTick(chkList, tr("[Patient administration]"), patientAdministration.value, standard == patientAdministration);
    Recordset types = CoGetPatient::CreateRemote(FrameData()->host)->GetPatientJournalTypes(FrameData()->ticket, unit);
    for (types.First(); !types.Eof(); types.Next())
        AddTick(chkList, types.Text("Name"), types.Int("JournalTypeID"), types.Get<CaseBookID>("JournalTypeID") == standard);
}

// One at most.
void TZVOpenCaseBookSettingsFrame::Choose(QListWidgetItem *item)
{
    const bool on = item->checkState() == Qt::Checked;
    const QSignalBlocker quiet(chkList);
    for (int i = 0; on && i < chkList->count(); ++i)
        if (chkList->item(i) != item)
            chkList->item(i)->setCheckState(Qt::Unchecked);
    SelectedCaseBookID[UnitID(cmbUnits->currentData().toInt())] = on ? CaseBookID(item->data(Qt::UserRole).toInt()) : CaseBookID(-1);
    SetModified();
}

void TZVOpenCaseBookSettingsFrame::SaveSettings()
{
    if (!IsModified())
        return;
    auto settings = Stored().Read<TUserModFramesetSettings>();
    bind_.Read(settings);
    if (tabChosen_) {
        settings.defaultModuleTab = cmbDefaultTab->currentData().toInt();
        settings.useAutoTab = settings.defaultModuleTab == 0;
    }
    Stored().Write(settings);
    for (const auto &[unit, caseBook] : SelectedCaseBookID)
        TUserModFramesetSettings::SetDefaultCaseBookID(FrameData()->settings.get(), unit, caseBook);
    SetModified(false);
}

// Hide modules

TfrmHideModulesSetting::TfrmHideModulesSetting(QWidget *parent) : TZVSettingsFrame(parent), chkModuleList(new QListWidget)
{
    setWindowTitle(tr("Hide modules"));
    chkModuleList->setObjectName("chkModuleList");
    setLayout(ui::column(chkModuleList));
    on(chkModuleList, &QListWidget::itemChanged, this, [this] { SetModified(); });
}

void TfrmHideModulesSetting::LoadSettings()
{
    if (!IsLoaded()) {
        const QList<int> hidden = Stored().Read<TUserModFramesetSettings>().hidedModules;
        for (const TZVdaModule *const module : FrameData()->GetFirstContainerModules())
            if (IsCaseBookModule(module->GetModuleID()))
                AddTick(chkModuleList, module->GetCaption(), module->GetModuleID(), hidden.contains(module->GetModuleID()));
    }
    TZVSettingsFrame::LoadSettings();
}

void TfrmHideModulesSetting::SaveSettings()
{
    if (!IsModified())
        return;
    auto settings = Stored().Read<TUserModFramesetSettings>();
    settings.hidedModules.clear();
    for (int i = 0; i < chkModuleList->count(); ++i)
        if (chkModuleList->item(i)->checkState() == Qt::Checked)
            settings.hidedModules << chkModuleList->item(i)->data(Qt::UserRole).toInt();
    Stored().Write(settings);
    SetModified(false);
}

#include "moc_shellsettings.cpp"
