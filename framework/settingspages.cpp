#include "framework/settingspages.h"
#include "controls/fields/choicebox.h"
#include "controls/style.h"
#include "core/base/guarded.h"
#include "core/facade/frameset.h"
#include "core/facade/levels.h"
#include "core/facade/sessionfacade.h"
#include "core/session/framedata.h"

using ui::Wide;

QIcon TZVUserSettingsFrame::GetImage() const { return Icon("user"); }
QIcon TZVZVMacroEventEditorSettingsFrame::GetImage() const { return Icon("macro"); }

// Workspace

TSettingsFrameset::TSettingsFrameset(QWidget *parent) : TZVSettingsFrame(parent)
{
    using S = TZVFramesetSettings;
    setWindowTitle(tr("Appearance"));
    auto *schemas = new ChoiceBox;
    schemas->setObjectName("cmbColorSchema");
    schemas->addItem(tr("ZRK"), csZRK);
    schemas->addItem(tr("ZRK, flat"), csZRK_Flat);
    schemas->addItem(tr("Colours of the desktop"), csWindow);
    schemas->addItem(tr("Theme of the desktop"), csXPTheme);
    schemas->addItem(tr("Own colours"), csCustom);
    setLayout(ui::areas(ui::page(
        ui::group(tr("Colours"),
            bind_(schemas, tr("&Colour scheme:"), &S::colorSchema),
            bind_("spnMainAplhaBlend", tr("&Dimming behind dialogs:"), &S::dimmer, Wide::Number),
            bind_("chkUseTablColor", tr("Alternate &row colours"), &S::stripes)),
        ui::group(tr("Navigator"),
            bind_("spnNavFontSiz", tr("Font si&ze:"), &S::navigatorFontSize, Wide::Number),
            bind_("rdoFixed", tr("&Fixed"), &S::slideState, "spFixed"),
            bind_("rdoSlide", tr("&Slides in and out"), &S::slideState, "spSlide")),
        ui::group(tr("Tabs"),
            bind_("rdoTabsUp", tr("&Above the page"), &S::tabPos, "Up"),
            bind_("rdoTabsDown", tr("&Below the page"), &S::tabPos, "Down"),
            bind_("chkDropTabSplit", tr("Dragging a tab s&plits the page"), &S::dropTabSplit)),
        ui::group(tr("Tool bars and menus"),
            bind_("spnHintHidePause", tr("Hide hints after (&ms):"), &S::hintHidePause, Wide::Number),
            bind_("chkLargeToolButtons", tr("&Large tool buttons"), &S::largeToolButtons),
            bind_("chkAddToolMenu", tr("&Tools menu"), &S::toolsMenu),
            bind_("chkSaveOnExit", tr("Store navigator and tool bars at &exit"), &S::saveOnExit)))));
    const std::tuple<const char *, int, int> ranges[] = {{"spnMainAplhaBlend", 0, 255}, {"spnNavFontSiz", 6, 24}, {"spnHintHidePause", 500, 60000}};
    for (const auto &[name, least, most] : ranges)
        if (auto *field = findChild<QSpinBox *>(name))
            field->setRange(least, most);
    bind_.OnChanged(this, [this] { SetModified(); });
}

void TSettingsFrameset::LoadSettings()
{
    if (!IsLoaded()) {
        settings_ = TZVCustomSettings(FrameData()->settings.get(), TZVFramesetSettings::path).Read<TZVFramesetSettings>();
        bind_.Show(settings_);
    }
    TZVSettingsFrame::LoadSettings();
}

void TSettingsFrameset::SaveSettings()
{
    if (!IsModified())
        return;
    bind_.Read(settings_);
    TZVCustomSettings(FrameData()->settings.get(), TZVFramesetSettings::path).Write(settings_);
    SetModified(false);
    saved_ = true;
}

// User

TZVUserSettingsFrame::TZVUserSettingsFrame(QWidget *parent) : TZVSettingsFrame(parent), form_(ui::form())
{
    setWindowTitle(tr("User"));
    setLayout(ui::areas(ui::page(form_)));
}

void TZVUserSettingsFrame::LoadSettings()
{
    if (!IsLoaded()) {
        const TZVFrameData &session = *FrameData();
        const QString levels[] = {tr("User"), tr("Unit administrator"), tr("System administrator")};
        const std::pair<QString, QString> values[] = {
            {tr("Name:"), session.user.name}, {tr("Title:"), session.user.title}, {tr("Initials:"), session.user.initial},
            {tr("Code number:"), session.user.GetCodeNumberText()}, {tr("Unit:"), session.unitName},
            {tr("Rights:"), levels[qBound<int>(adNone, session.adminLevel, adSystem)]}};
        for (const auto &[caption, value] : values) {
            auto *label = new QLabel(value);
            label->setTextFormat(Qt::PlainText);
            label->setTextInteractionFlags(Qt::TextSelectableByMouse);
            ui::AddRow(form_, ui::CaptionedField(label, caption));
        }
    }
    TZVSettingsFrame::LoadSettings();
}

// Macros

TZVZVMacroEventEditorSettingsFrame::TZVZVMacroEventEditorSettingsFrame(QWidget *parent)
    : TZVSettingsFrame(parent), tree_(new QTreeWidget), btnStart_(ui::button("btnStart", tr("Use as &start macro"))),
      btnNoStart_(ui::button("btnNoStart", tr("&No start macro"))), btnRemove_(ui::button("btnRemove", tr("&Remove")))
{
    setWindowTitle(tr("Macros"));
    tree_->setObjectName("treeMacros");
    tree_->setHeaderLabels({tr("Macro"), tr("Start macro"), tr("Offered to")});
    setLayout(ui::column(tree_, ui::buttons(btnStart_, btnNoStart_, btnRemove_)));
    on(tree_, &QTreeWidget::currentItemChanged, this, &TZVZVMacroEventEditorSettingsFrame::UpdateButtons);
    on(btnStart_, &QPushButton::clicked, this, [this] { Change([this](const Row &row) { store_->SetDefaultMacro(row.user, row.place, row.id); }); });
    on(btnNoStart_, &QPushButton::clicked, this, [this] { Change([this](const Row &row) { store_->SetDefaultMacro(row.user, row.place, {}); }); });
    on(btnRemove_, &QPushButton::clicked, this, [this] { Change([this](const Row &row) { store_->Detach(row.user, row.place, row.id); }); });
    UpdateButtons();
}

void TZVZVMacroEventEditorSettingsFrame::LoadSettings()
{
    if (!IsLoaded()) {
        const WaitCursor wait;
        const TZVFrameData &session = *FrameData();
        store_ = std::make_unique<TMactoListCommand>();
        tree_->clear();
        rows_.clear();
        Recordset units = CoSessionFacade::CreateRemote(session.host)->GetUnits(session.ticket);
        for (units.First(); !units.Eof(); units.Next())
            AddPlace(units.Text("Name"), units.Get<UnitID>("UnitID"));
        AddPlace(tr("Patientadministration"), patientAdministration);
        Recordset types = CoFrameSet::CreateRemote(session.host)->GetJournalTypes(session.ticket, session.unitID);
        for (types.First(); !types.Eof(); types.Next())
            AddPlace(types.Text("Name"), types.Get<CaseBookID>("JournalTypeID"));
        tree_->expandAll();
        tree_->resizeColumnToContents(0);
    }
    TZVSettingsFrame::LoadSettings();
}

void TZVZVMacroEventEditorSettingsFrame::AddPlace(const QString &caption, const MacroPlace &place)
{
    auto *item = new QTreeWidgetItem(tree_, {caption});
    rows_.insert({item, {place}});
    ShowMacros(item);
}

void TZVZVMacroEventEditorSettingsFrame::ShowMacros(QTreeWidgetItem *parent)
{
    const MacroPlace place = rows_.at(parent).place;
    for (QTreeWidgetItem *old : parent->takeChildren()) {
        rows_.erase(old);
        delete old;
    }
    for (const bool user : {true, false}) {
        for (const QString &id : store_->GetAttached(user, place)) {
            const bool starts = store_->GetDefaultMacro(user, place) == id;
            auto *item = new QTreeWidgetItem(parent, {store_->FindMacroByName(user, place.kind, id), starts ? tr("Yes") : QString(), user ? tr("Me") : tr("All users")});
            rows_.insert({item, {place, id, user}});
        }
    }
}

const TZVZVMacroEventEditorSettingsFrame::Row *TZVZVMacroEventEditorSettingsFrame::CurrentRow() const
{
    const auto found = rows_.find(tree_->currentItem());
    return found == rows_.end() || found->second.id.isEmpty() ? nullptr : &found->second;
}

void TZVZVMacroEventEditorSettingsFrame::UpdateButtons()
{
    const Row *row = CurrentRow();
    const bool mayChange = row && (row->user || FrameData()->adminLevel >= adLocal);
    const bool starts = mayChange && store_->GetDefaultMacro(row->user, row->place) == row->id;
    btnStart_->setEnabled(mayChange && !starts);
    btnNoStart_->setEnabled(starts);
    btnRemove_->setEnabled(mayChange);
}

void TZVZVMacroEventEditorSettingsFrame::Change(const std::function<void(const Row &row)> &change)
{
    QTreeWidgetItem *parent = tree_->currentItem()->parent();
    const int index = parent->indexOfChild(tree_->currentItem());
    change(*CurrentRow());
    SetModified();
    tree_->setCurrentItem(parent);
    ShowMacros(parent);
    if (parent->childCount() > 0)
        tree_->setCurrentItem(parent->child(qMin(index, parent->childCount() - 1)));
}

void TZVZVMacroEventEditorSettingsFrame::SaveSettings()
{
    if (!IsModified())
        return;
    store_->Save();
    SetModified(false);
}
