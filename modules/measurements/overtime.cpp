#include "modules/measurements/overtime.h"
#include "controls/fields/monthcalendar.h"
#include "controls/layout.h"
#include "controls/richtext/richpreview.h"
#include "controls/uihelpers.h"
#include "core/session/party.h"
#include "framework/modulesettings.h"

OverTimeSettings::OverTimeSettings(TModuleID module) : TZVCustomSettings(ModuleSettings(module)) {}

QList<int> OverTimeSettings::GetTemplatesPrechoosen(CaseBookID caseBook) const
{
    TZVVarArray stored;
    ReadStrings("TemplatesPrechoosen" + QString::number(caseBook.value), stored);
    QList<int> ids;
    for (const QVariant &id : stored)
        ids << id.toInt();
    return ids;
}

void OverTimeSettings::SetTemplatesPrechoosen(CaseBookID caseBook, const QList<int> &ids) const
{
    WriteStrings("TemplatesPrechoosen" + QString::number(caseBook.value), TZVVarArray(ids.begin(), ids.end()));
}

TemplateTicks::TemplateTicks(const char *name)
{
    setObjectName(name);
    setAccessibleName(OverTimeFrame::tr("Templates:"));
    setSizePolicy(QSizePolicy::Ignored, QSizePolicy::Expanding);
}

void TemplateTicks::Add(const QString &name, int id, bool isTicked)
{
    const QSignalBlocker quiet(this);
    auto *const entry = new QListWidgetItem(name, this);
    entry->setData(Qt::UserRole, id);
    entry->setCheckState(isTicked ? Qt::Checked : Qt::Unchecked);
}

QList<std::pair<int, QString>> TemplateTicks::Ticked() const
{
    QList<std::pair<int, QString>> ticked;
    for (int i = 0; i < count(); ++i)
        if (item(i)->checkState() == Qt::Checked)
            ticked.emplace_back(item(i)->data(Qt::UserRole).toInt(), item(i)->text());
    return ticked;
}

OverTimeFrame::OverTimeFrame(QWidget *parent, const QString &caption, const char *close, const char *ticks, int nameWidth)
    : OverTimeFrame(parent, caption, close, ticks, nameWidth, new QWidget)
{
}

OverTimeFrame::OverTimeFrame(QWidget *parent, const QString &caption, const char *close, const char *ticks, int nameWidth, QWidget *previews)
    : TZVSlideFrame(parent), StrGrid(new ValueGrid(nameWidth)), ZVPreViewSlide1(new TZVPreViewSlide(ScrollPreview(previews))),
      templates(new TemplateTicks(ticks)),
      ZVDropDownFrom(ui::MakeField<TZVDropDownMonthCalendar>("ZVDropDownFrom")),
      ZVDropDownTo(ui::MakeField<TZVDropDownMonthCalendar>("ZVDropDownTo")), previews_(previews)
{
    setWindowTitle(caption);
    SetCanPrint(true);
    SetCanRefresh(true);
    reloader_.AlsoOn(amDataRowSigned);
    previews_->setLayout(ui::areas());
    auto *const workSpace = new QWidget;
    workSpace->setLayout(ui::areas(StrGrid, ZVPreViewSlide1));
    SetWorkSpace(ui::toolBar({ui::action(close, tr("Close"), "close"), nullptr}), workSpace);
    setFocusProxy(StrGrid);
    ZVDropDownFrom->SetAllowEmpty(true);
    ZVDropDownTo->SetAllowEmpty(false);
    ZVDropDownTo->SetDate(Today());
    Timer1.setSingleShot(true);

    on(Tool(close), &QAction::triggered, this, &TZVFrame::CloseFrame);
    on(&Timer1, &QTimer::timeout, this, &OverTimeFrame::ShowPreview);
    on(ZVPreViewSlide1, &TZVPreViewSlide::ChangeState, this, &OverTimeFrame::ShowPreview);
    on(StrGrid, &ValueGrid::CellSelected, this, [this] {
        delete preview_;
        Timer1.start();
        UpdateToolBar();
    });
    on(StrGrid, &ValueGrid::CellOpened, this, [this] { Tool("btnView")->trigger(); });
}

void OverTimeFrame::OfferSettings()
{
    AddTool("btnSettings", tr("Se&ttings..."), "settings", [this] { ShowSettings(QString::number(GetParty()->GetCaseBookID().value)); });
}

// Without ticks there is nothing to see, so the panel stands open.
void OverTimeFrame::ShowSelection(QLayout *more)
{
    using namespace ui;
    QPushButton *const btnUpdate = button("btnUpdate", tr("Update"));
    more->setContentsMargins(0, 0, 0, 0);
    auto *const columns = new QWidget;
    columns->setLayout(more);
    SetHidesRows(columns, false);           // a value that lies below another is marked
    ShowSlidePanel(column(title(tr("Selection")), templates, above(tr("From:"), ZVDropDownFrom), above(tr("To:"), ZVDropDownTo), columns, row(btnUpdate)));
    ZVSlidePanel->SetPanelState(spFixed);
    on(btnUpdate, &QPushButton::clicked, this, [this] {
        StrGrid->scrollTo(StrGrid->currentIndex());             // what was just chosen is to be seen
        Refresh();
        StrGrid->setFocus();
    });
}

void OverTimeFrame::InitFrame()
{
    const OverTimeSettings settings(GetModuleID());
    TZVSlideFrame::InitFrame();
    // Told as if the user had chosen it: an analysis without values in these months would pass for one that was never made.
    ZVDropDownFrom->SetDate(settings.GetGridStartFrom() > 0 ? Today().AddMonths(-settings.GetGridStartFrom()) : EmptyDate);
    {
        const Busy busy(this);
        FillTemplateList(settings.GetTemplatesPrechoosen(GetParty()->GetCaseBookID()));
    }
    Refresh();
}

DateTime OverTimeFrame::From() const
{
    return DateOrEmpty(ZVDropDownFrom);
}

DateTime OverTimeFrame::To() const
{
    return ZVDropDownTo->GetDate();
}

void OverTimeFrame::Refresh()
{
    if (!IsInitialised() || !IsIdle())
        return;
    const Busy busy(this);
    ReadAndTell([this] {
        ValueTable table = templates->Ticked().isEmpty() ? ValueTable() : BuildTable();
        SetHidesRows(templates, table.rows.empty());            // else its headings name them
        const auto told = TellOnPaper(*ZVSlidePanel->SlideScrollBox);
        table.selection = ToldOnPaper();
        StrGrid->Show(std::move(table));
    });
    FlushMessageQueue();
}

void OverTimeFrame::Notify(int message, TModuleID sender, int value)
{
    TZVSlideFrame::Notify(message, sender, value);
    reloader_.Notify(message, sender);
}

void OverTimeFrame::ShowPreview()
{
    delete preview_;
    if (IsPreViewOpen() && StrGrid->Current() && (preview_ = MakePreview(*StrGrid->Current())))
        previews_->layout()->addWidget(preview_);
}

void OverTimeFrame::LoadLocalSettings(TRegItem *settings)
{
    TZVSlideFrame::LoadLocalSettings(settings);
    ZVPreViewSlide1->LoadState(settings, GetViewName() + "PreView");
}

void OverTimeFrame::SaveLocalSettings(TRegItem *settings)
{
    TZVSlideFrame::SaveLocalSettings(settings);
    ZVPreViewSlide1->SaveState(settings, GetViewName() + "PreView");
}

OverTimeSettingsFrame::OverTimeSettingsFrame(QWidget *parent, TModuleID module, const QString &caption)
    : TZVSettingsFrame(parent), stored(module), cbxCaseBookNames(ui::MakeField<QComboBox>("cbxCaseBookNames", {}, ui::Wide::LongChoice)),
      GroupChkListBox(new TemplateTicks("GroupChkListBox")), spStart(ui::MakeField<QSpinBox>("spStart", {}, ui::Wide::Number))
{
    setWindowTitle(caption);
    spStart->setRange(0, 240);
    GroupChkListBox->setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Expanding);
    on(cbxCaseBookNames, &QComboBox::currentIndexChanged, this, [this] { ShowTemplates(); });
    on(spStart, &QSpinBox::valueChanged, this, [this] { SetModified(); });
    on(GroupChkListBox, &QListWidget::itemChanged, this, [this] {
        ticksChanged_ = true;
        SetModified();
    });
}

void OverTimeSettingsFrame::LoadSettings()
{
    if (!IsLoaded()) {
        const QSignalBlocker quiet(cbxCaseBookNames);
        for (Recordset types = GetCaseBooks(); !types.Eof(); types.Next())
            cbxCaseBookNames->addItem(types.Text("Name"), types.Int("JournalTypeID"));
        cbxCaseBookNames->setCurrentIndex(std::max(cbxCaseBookNames->findData(parameters.section(':', -1).toInt()), 0));
        ShowTemplates();
        spStart->setValue(stored.GetGridStartFrom());
    }
    TZVSettingsFrame::LoadSettings();
}

void OverTimeSettingsFrame::ShowTemplates()
{
    if (std::exchange(ticksChanged_, false)) {
        QList<int> ids;
        for (const auto &[id, name] : GroupChkListBox->Ticked())
            ids << id;
        stored.SetTemplatesPrechoosen(shown_, ids);
    }
    GroupChkListBox->clear();
    if ((shown_ = CaseBookID(cbxCaseBookNames->currentData().toInt())))
        AddTemplates(shown_, stored.GetTemplatesPrechoosen(shown_));
}

void OverTimeSettingsFrame::SaveSettings()
{
    if (!IsModified())
        return;
    stored.SetGridStartFrom(spStart->value());
    ShowTemplates();
    SetModified(false);
}

#include "moc_overtime.cpp"
