#include "modules/planner/settings/plannersettingspage.h"
#include "controls/fields/timepicker.h"
#include "core/session/framedata.h"
#include "modules/planner/data/plannersource.h"
#include "modules/planner/planner_data.h"
#include "modules/planner/settings/namelist.h"

namespace {
using S = TZVPlannerSettings;
enum { pageGeneral, pageAppearance, pageViews, pageCount };

int Minutes(const TZVTimePicker *field)
{
    return field->GetTime().msecsSinceStartOfDay() / 60000;
}
}

TZVplannerSettingsFrame::TZVplannerSettingsFrame(QWidget *parent)
    : TZVSettingsFrame(parent), pages_(new QStackedWidget), cxComboBox1(ui::MakeField<QComboBox>("cxComboBox1", {}, ui::Wide::LongChoice)),
      cxteTimeScale(ui::MakeField<QComboBox>("cxteTimeScale")), cxTimeEdit2(new TZVTimePicker), cxTimeEdit3(new TZVTimePicker),
      ListView1(new NameList(tr("Saved views"))), btnDelete(ui::button("btnDelete", tr("&Delete")))
{
    using namespace ui;
    setWindowTitle(tr("Planner"));
    subPages = pageCount;
    cxTimeEdit2->setObjectName("cxTimeEdit2");
    cxTimeEdit3->setObjectName("cxTimeEdit3");
    for (int scale = ts5Minutes; scale <= ts1Hour; ++scale)
        cxteTimeScale->addItem(tr("%1 min").arg(MinutesOf(TSPTimeScale(scale))));

    const auto addPage = [this](QLayout *contents) {
        auto *const page = new QWidget;
        page->setLayout(contents);
        contents->setContentsMargins(0, 0, 0, 0);
        pages_->addWidget(page);
    };
    const auto choice = [this](const char *name, const QString &caption, int S::*member, int value) { return bind(name, caption, member, value); };
    addPage(column(group(tr("Appointment/Waiting  double click  "), choice("rdoView", tr("View"), &S::doubleClickAction, dcView),
                         choice("rdoEdit", tr("Edit"), &S::doubleClickAction, dcEdit),
                         choice("rdoOpenCaseBook", tr("Open Casebook"), &S::doubleClickAction, dcOpenCaseBook),
                         choice("rdoMacro", tr("Macro"), &S::doubleClickAction, dcSendToModule), line(tr("&Module:"), cxComboBox1)),
                   group(tr("Set Patient(s) arrived when "), bind("cBoxPatArrWhenJorOpen", tr("Open a casebook"), &S::patArrivedOnOpenCaseBook),
                         bind("cBoxPatArrWhenSentToOtherModule", "  ", &S::patArrivedOnSendToModule)),
                   group(tr("Patient(s) notified"), bind("cBoxPatNofifiedByDefault", tr("Set patient notified by default"), &S::patNotifyByDefault)),
                   stretch()));
    addPage(column(line(tr("Workday &start:"), cxTimeEdit2), line(tr("Workday &end:"), cxTimeEdit3), line(tr("Default &timescale:"), cxteTimeScale),
                   group(tr("Preferred CodeNumber display "), choice("rdoCodeNumber", tr("Code Number"), &S::patCodeDisplay, pcCodeNumber),
                         choice("rdoBirthDate", tr("Birth Date"), &S::patCodeDisplay, pcBirthDate),
                         choice("rdoPhoneNumber", tr("Phone Number"), &S::patCodeDisplay, pcPhoneNumber),
                         choice("rdoNothing", tr("Show nothing"), &S::patCodeDisplay, pcNothing)),
                   group(tr("Additional appointment information "), bind("cboxDoShowWhy", tr("Show appointment reason"), &S::appWhy),
                         bind("cBoxShowPlannedProcedure", tr("Show planned procedures"), &S::appShowToDo),
                         bind("cboxShowPatAge", tr("Show patients age"), &S::showPatAge)),
                   group(tr("Other unit"), bind("cbkGrayOtherUnitApp", tr("Show appointments on other units as grayed"), &S::appOtherUnitShowGrayed)),
                   stretch()));
    addPage(column(ListView1, row(btnDelete, stretch())));
    setLayout(column(pages_));
    ShowPage(pageGeneral);

    const auto changed = [this] { SetModified(); };
    bind.OnChanged(this, changed);
    on(cxTimeEdit2, &TZVTimePicker::Change, this, changed);
    on(cxTimeEdit3, &TZVTimePicker::Change, this, changed);
    on(cxteTimeScale, &QComboBox::currentIndexChanged, this, changed);
    on(cxComboBox1, &QComboBox::currentIndexChanged, this, [this] {
        if (!IsLoaded())
            return;
        if (cxComboBox1->currentIndex() < 1)
            findChild<QRadioButton *>("rdoView")->setChecked(true);
        MacroModuleChosen();
        SetModified();
    });
    on(ListView1, &QListWidget::itemSelectionChanged, this, [this] { btnDelete->setEnabled(!ListView1->selectedItems().isEmpty()); });
    on(ListView1, &QListWidget::itemChanged, this, &TZVplannerSettingsFrame::Rename);
    on(btnDelete, &QPushButton::clicked, this, &TZVplannerSettingsFrame::DeleteView);
}

QString TZVplannerSettingsFrame::GetPageCaption(int index) const
{
    return QStringList{tr("Planner"), tr("Visual Appearance"), tr("Saved views")}.value(index);
}

void TZVplannerSettingsFrame::ShowPage(int index)
{
    pages_->setCurrentIndex(index);
    helpContext = index == pageViews ? 116007 : 116006;
}

void TZVplannerSettingsFrame::LoadSettings()
{
    if (!IsLoaded()) {
        const S settings = S::Load();
        bind.Show(settings);
        cxTimeEdit2->SetTime(settings.WorkDayStart());
        cxTimeEdit3->SetTime(settings.WorkDayEnd());
        cxteTimeScale->setCurrentIndex(settings.TimeScale());
        for (const TZVdaModule *const module : FrameData()->GetFirstContainerModules())
            if (module->GetModuleFlags() & mfMyWork)
                cxComboBox1->addItem(module->GetCaption(), int(module->GetModuleID()));
        cxComboBox1->model()->sort(0);
        cxComboBox1->insertItem(0, " ", -1);
        cxComboBox1->setCurrentIndex(std::max(0, cxComboBox1->findData(settings.macroModuleID)));
        MacroModuleChosen();
        FillViews();
    }
    TZVSettingsFrame::LoadSettings();
}

void TZVplannerSettingsFrame::MacroModuleChosen()
{
    const bool chosen = cxComboBox1->currentIndex() > 0;
    const QString caption = cxComboBox1->currentText().replace('&', "&&");
    auto *const macro = findChild<QRadioButton *>("rdoMacro");
    macro->setEnabled(chosen);
    macro->setText(chosen ? caption : tr("Macro"));
    auto *const sent = bind.FieldOf<QCheckBox>(&S::patArrivedOnSendToModule);
    sent->setEnabled(chosen);
    sent->setText(chosen ? tr("Sent to %1").arg(caption) : "  ");
    if (!chosen)
        sent->setChecked(false);
}

bool TZVplannerSettingsFrame::ValidateSettings()
{
    if (!IsModified() || Minutes(cxTimeEdit2) <= Minutes(cxTimeEdit3))
        return true;
    return ui::Refuse(cxTimeEdit3, tr("The workday cannot end before it starts."));      // no planner could show it
}

void TZVplannerSettingsFrame::SaveSettings()
{
    if (!IsModified())
        return;
    S settings = S::Load();
    bind.Read(settings);
    settings.workDayStart = Minutes(cxTimeEdit2);
    settings.workDayEnd = Minutes(cxTimeEdit3);
    settings.overviewResolution = cxteTimeScale->currentIndex();
    settings.macroModuleID = cxComboBox1->currentData().toInt();
    settings.Save();
    SetModified(false);
    TZVplannerData::GetPlannerSource()->ClearItems();       // their texts were made by the former settings
    PostPrivateUpdate(settingsSaved);
}

void TZVplannerSettingsFrame::FillViews()
{
    const QSignalBlocker quiet(ListView1);
    ListView1->clear();
    for (const TzvStoredPlannerView &view : TZVplannerData::GetStoredViews())
        ListView1->AddName(view.name)->setData(Qt::UserRole, view.name);
    ListView1->sortItems();
    btnDelete->setEnabled(false);
}

void TZVplannerSettingsFrame::Rename(QListWidgetItem *item)
{
    const QString former = item->data(Qt::UserRole).toString(), name = item->text().trimmed();
    QString why = tr("A view needs a name.");
    const auto show = qScopeGuard([&] {         // later: the list is still closing its editor
        QMetaObject::invokeMethod(this, [this, name, why] {
            FillViews();
            ListView1->setCurrentItem(ListView1->findItems(name, Qt::MatchExactly).value(0));
            if (!why.isEmpty())
                MessageDlgDefault(why, mtError, mbOK);
        }, Qt::QueuedConnection);
    });
    if (name.isEmpty())
        return;
    why.clear();
    if (const QString other = TZVplannerData::RenameStoredView(former, name); !other.isEmpty())
        why = tr("There is already a view named '%1'.").arg(other);
    TZVplannerData::RebuildStoredViewMenu();
}

void TZVplannerSettingsFrame::DeleteView()
{
    const int index = ListView1->currentRow();
    if (index >= 0)
        TZVplannerData::DeleteStoredView(ListView1->item(index)->data(Qt::UserRole).toString());
    FillViews();
    ListView1->setCurrentRow(std::min(index, ListView1->count() - 1));
    TZVplannerData::RebuildStoredViewMenu();
}

#include "moc_plannersettingspage.cpp"
