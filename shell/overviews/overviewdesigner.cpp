#include "shell/overviews/overviewdesigner.h"
#include "controls/layout.h"
#include "controls/style.h"
#include "core/base/savefile.h"
#include "core/session/framedata.h"
#include "framework/module.h"
#include "shell/overviews/designpanel.h"
#include "shell/overviews/overviewpanel.h"

namespace {
constexpr int mostPanels = 20;
constexpr const char *fileCodes[] = {"", "PAD", "JOR", "UER", "COM", "PCO", "UCO"};         // by kind

TZVdaModule *FindModule(TModuleID id)
{
    return id == miNone ? nullptr : FrameData()->FindModule(id, true);
}
}

TfrmPanelEdit::TfrmPanelEdit(QWidget *owner, TOverviewKind kind, const OverviewEntry &overview)
    : TZVStoredPosForm(owner, "frmPanelEdit"), kind_(kind), number_(overview.number), name_(overview.name), area_(new QScrollArea), design_(new TDesignPanel),
      frame_(new TZVDesignComponent(design_)), panelMenu_(new QMenu(this)), popModuler_(new QMenu(tr("Minimodules"), this))
{
    helpContext = HelpContext(101002);
    popModuler_->setObjectName("popModuler");
    setWindowTitle(tr("Overview editor"));
    setWindowFlag(Qt::WindowMaximizeButtonHint);
    auto *const menus = new QMenuBar;
    QAction *const btnNewPanel = ui::action("btnNewPanel", tr("New panel"), "add"),
        *const btnAlignPanels = ui::action("btnAlignPanels", tr("Align panels"), "align"),
            *const btnSort = ui::action("btnSort", tr("Sort"), "sort");
    btnNewPanel->setCheckable(true);
    area_->setWidget(design_);
    area_->setWidgetResizable(true);
    area_->setFrameShape(QFrame::NoFrame);
    auto *const status = new QStatusBar;
    for (QLabel *&text : status_) {
        text = new QLabel;
        text->setTextFormat(Qt::PlainText);
        status->addWidget(text, &text == status_ ? 1 : 2);
    }
    status_[3]->setText(name_);
    setLayout(ui::areas(menus, ui::toolBar({btnNewPanel, nullptr, btnAlignPanels, btnSort}), area_, status));
    MakeMenus(*menus);

    on(btnNewPanel, &QAction::triggered, this, [=, this](bool placing) {
        if (placing && panels_.size() >= mostPanels) {
            btnNewPanel->setChecked(false);
            MessageDlgHelp(tr("Max 20 panels can be added to one overview"), mtWarning, mbOK, {}, mbOK);
        }
    });
    on(btnAlignPanels, &QAction::triggered, this, &TfrmPanelEdit::AlignPanels);
    on(btnSort, &QAction::triggered, this, &TfrmPanelEdit::Sort);
    on(design_, &TDesignPanel::MouseAt, this, [this](const QPoint &at) { status_[0]->setText(QString(" X:%1 Y:%2").arg(at.x()).arg(at.y())); });
    on(design_, &TDesignPanel::Pressed, this, [=, this](const QPoint &at) {
        SelectPanel(nullptr);
        if (btnNewPanel->isChecked())
            AddPanelAt(at);
    });
    on(frame_, &TZVDesignComponent::Selected, this, &TfrmPanelEdit::SelectPanel);
    on(frame_, &TZVDesignComponent::OnResized, this, [this] {
        SelectPanel(frame_->GetPanel());
        SetModified(true);
    });

    SetFilter(overview.type == OverviewKindToStr(ovPatAdmin) ? PatAdminModules : overview.type == OverviewKindToStr(ovJournal) ? CaseBookModules : FilterOff);
    SetModified(false);
    if (number_ != -1)
        LoadLayout(ReadOverviewDefinition(kind_, number_).Define);
    if (!PositionRestored())
        resize(760, 581);
}

QAction *TfrmPanelEdit::AddCommand(QWidget *menu, const char *name, const QString &caption, std::function<void()> execute, bool checkable)
{
    auto *const action = new QAction(caption, this);
    action->setObjectName(name);
    action->setCheckable(checkable);
    menu->addAction(action);
    on(action, &QAction::triggered, this, [execute = std::move(execute)] { execute(); });
    return action;
}

void TfrmPanelEdit::MakeMenus(QMenuBar &bar)
{
    QMenu *const file = bar.addMenu(tr("&File")), *const options = bar.addMenu(tr("&Options")), *const filter = bar.addMenu(tr("Fi&lter")),
        *const help = bar.addMenu(tr("&Help"));
    AddCommand(file, "Nytom1", tr("New empty"), [this] { Clear(); });
    AddCommand(file, "muSave", tr("Save"), [this] { Save(); })->setShortcut(QKeySequence::Save);
    AddCommand(file, "muSaveAs", tr("Save as"), [this] { SaveAs(); });
    file->addSeparator();
    AddCommand(file, "Exportera1", tr("Export..."), [this] { Export(); });
    AddCommand(file, "Importera1", tr("Import..."), [this] { Import(); });
    file->addSeparator();
    AddCommand(file, "muExit", tr("Exit"), [this] { reject(); });

    AddCommand(options, "muFrames", tr("Borderlines"), [this] {
        for (TZVPanel *const panel : panels_)
            panel->SetBorder(Command("muFrames")->isChecked());
        SetModified(true);
    }, true);
    AddCommand(options, "muUseIcon", tr("Icons"), [this] {
        for (TZVPanel *const panel : panels_)
            panel->SetIconVisible(Command("muUseIcon")->isChecked());
        SetModified(true);
    }, true)->setChecked(true);
    options->addSeparator();
    auto *const grids = new QActionGroup(this), *const filters = new QActionGroup(this);
    for (const int grid : {5, 10, 15, 20}) {
        QAction *const size = AddCommand(options, qPrintable(QString("muSnap%1").arg(grid)), tr("Grid %1x%1").arg(grid),
                                         [=, this] { design_->SetGrid(grid); }, true);
        size->setChecked(grid == design_->GetGrid());
        grids->addAction(size);
    }
    options->addSeparator();
    AddCommand(options, "muAutoGetBestSize", tr("Auto get best size"), [] {}, true)->setChecked(true);

    filter->menuAction()->setVisible(kind_ == ovJournal || kind_ == ovCommon);
    filters->addAction(AddCommand(filter, "muFilterOff", tr("Filter off"), [this] { SetFilter(FilterOff); }, true));
    filters->addAction(AddCommand(filter, "muFilterJournal", tr("Casebook modules only"), [this] { SetFilter(CaseBookModules); }, true));
    filters->addAction(AddCommand(filter, "muFilterPatAdmin", tr("Patient administration modules only"), [this] { SetFilter(PatAdminModules); }, true));
    AddCommand(help, "Hjlp2", tr("Help"), [this] { ShowHelp(); });

    QAction *const popDelete = AddCommand(panelMenu_, "popDelete", tr("Delete"), [this] { DeletePanel(); });
    popDelete->setShortcut(Qt::Key_Delete);
    addAction(popDelete);
    AddCommand(panelMenu_, "popProperty", tr("Properties"), [this] { ShowProperties(); });
    AddCommand(panelMenu_, "popSetDefaultSize", tr("Guess best size"), [this] {
        if (frame_->GetPanel())
            GuessBestSize();
    });
    panelMenu_->addMenu(popModuler_);
    on(popModuler_, &QMenu::aboutToShow, this, &TfrmPanelEdit::CheckModuleItems);
}

void TfrmPanelEdit::contextMenuEvent(QContextMenuEvent *event)
{
    if (!frame_->GetPanel())
        return;
    Command("popProperty")->setVisible(sorted_);
    panelMenu_->popup(event->globalPos());
}

// Modules

int TfrmPanelEdit::ContainerKind() const
{
    return kind_ == ovPatAdmin || kind_ == ovPatAdminCommon ? ckPatAdmin : kind_ == ovMyWork || kind_ == ovMyWorkCommon ? ckMyWork : ckCaseBook;
}

bool TfrmPanelEdit::IsOffered(int moduleFlags) const
{
    const int place = ContainerKind() == ckMyWork ? mfMyWork : ContainerKind() == ckPatAdmin || filter_ == PatAdminModules ? mfPatAdmin : mfCaseBook;
    return moduleFlags & mfMini && moduleFlags & place && !(filter_ == CaseBookModules && moduleFlags & mfPatAdmin);
}

void TfrmPanelEdit::SetFilter(Filter filter)
{
    filter_ = kind_ == ovJournal || kind_ == ovCommon ? filter : FilterOff;
    Command(filter_ == FilterOff ? "muFilterOff" : filter_ == CaseBookModules ? "muFilterJournal" : "muFilterPatAdmin")->setChecked(true);
    BuildModuleMenu();
}

void TfrmPanelEdit::BuildModuleMenu()
{
    entries_.clear();
    popModuler_->clear();
    for (QMenu *const menu : popModuler_->findChildren<QMenu *>(Qt::FindDirectChildrenOnly))
        delete menu;
    const auto add = [this](QMenu *menu, const QString &caption, TModuleID module, const QString &parameters, const QIcon &image) {
        QAction *const action = menu->addAction(image, caption);
        action->setCheckable(true);
        entries_ << MiniEntry{action, module, parameters};
        on(action, &QAction::triggered, this, [this, entry = entries_.last()] { AssignModule(entry); });
    };
    add(popModuler_, tr("Empty"), miNone, {}, {});
    // A menu that is higher than the screen cannot be read.
    const int pageLength = screen()->geometry().height() / 2 / 20;
    QMenu *page = popModuler_;
    int count = 1;
    for (TZVdaModule *const module : FrameData()->GetFirstContainerModules()) {
        if (!IsOffered(module->GetModuleFlags()))
            continue;
        const TMiniInfo info = module->GetMiniInfo(ContainerKind());
        if (!info.visible)
            continue;
        if (++count == pageLength) {
            page = page->addMenu(tr("More..."));
            count = 0;
        }
        QMenu *const options = info.options.size() > 1 ? page->addMenu(module->GetImage(), info.caption) : page;
        for (const QString &option : info.options)
            add(options, info.caption + ':' + option.section(';', 1), module->GetModuleID(), option.section(';', 0, 0),
                module->GetImage(option.section(';', 0, 0)));
        if (info.options.isEmpty())
            add(page, info.caption, module->GetModuleID(), {}, module->GetImage());
    }
}

// Each small view can stand there once.
void TfrmPanelEdit::CheckModuleItems()
{
    const TZVPanel *const current = frame_->GetPanel();
    for (const MiniEntry &entry : entries_) {
        const auto shows = [&](const TZVPanel *panel) {
            return panel->panel.module == entry.module && (entry.parameters.isEmpty() || panel->panel.parameters == entry.parameters);
        };
        entry.action->setChecked(current && shows(current));
        entry.action->setEnabled(current && (entry.module == miNone || std::ranges::none_of(panels_, shows)));
    }
}

void TfrmPanelEdit::AssignModule(const MiniEntry &entry)
{
    const QPointer<TZVPanel> panel = frame_->GetPanel();
    if (!panel)
        return;
    TMiniModuleParam chosen{entry.action->text().remove('&'), entry.parameters};
    if (TZVdaModule *const module = FindModule(entry.module))
        chosen = module->GetMiniModuleParams(ContainerKind(), chosen);          // it may ask the user for more
    if (!panel)
        return;
    panel->panel.module = entry.module;
    panel->panel.parameters = chosen.parameters;
    ShowModule(*panel);
    if (entry.module != miNone) {
        panel->SetText(chosen.caption);
        panel->SetNote(tr("This is module: ") + chosen.caption);
        if (Command("muAutoGetBestSize")->isChecked())
            GuessBestSize();
    }
    SetModified(true);
    SelectPanel(panel);
}

void TfrmPanelEdit::ShowModule(TZVPanel &panel)
{
    const TModuleID id = panel.panel.module;
    panel.SetNote({});
    panel.SetImage({});
    TZVdaModule *const module = FindModule(id);
    if (!module)
        return panel.SetText(id == miNone ? tr("Overview") : tr("The module is not enabled!"));
    const QString &parameters = panel.panel.parameters;
    const TMiniInfo info = module->GetMiniInfo(ContainerKind());
    QString text;
    for (const QString &option : info.options)
        if (option.section(';', 0, 0) == parameters)
            text = info.caption + ':' + option.section(';', 1);
    panel.SetText(text.isEmpty() ? module->GetCaption(parameters) : text);
    panel.SetImage(module->GetImage(parameters));
    const QPoint outermost = panel.Outermost();
    panel.move(std::max(panel.x(), outermost.x()), std::max(panel.y(), outermost.y()));
}

void TfrmPanelEdit::GuessBestSize()
{
    TZVPanel &panel = *frame_->GetPanel();
    if (const TZVdaModule *const module = FindModule(panel.panel.module)) {
        const QSize best = module->GetMiniSize(panel.panel.parameters);
        panel.resize(design_->Snapped(best.width()), design_->Snapped(best.height()));
        design_->FitToPanels();
    }
}

// Panels

TZVPanel *TfrmPanelEdit::AddPanel(const OverviewPanel &drawn)
{
    auto *const panel = new TZVPanel(design_, drawn);
    frame_->Watch(panel);
    panel->SetBorder(Command("muFrames")->isChecked());
    panel->SetIconVisible(Command("muUseIcon")->isChecked());
    ShowModule(*panel);
    panel->show();
    panels_ << panel;
    design_->FitToPanels();
    return panel;
}

void TfrmPanelEdit::AddPanelAt(QPoint at)
{
    TZVPanel *const panel = AddPanel({.place = {std::max(0, design_->Snapped(at.x())), std::max(0, design_->Snapped(at.y())), 200, 100}});
    Command("btnNewPanel")->setChecked(false);
    SetModified(true);
    panel->setFocus();
    SelectPanel(panel);
}

void TfrmPanelEdit::SelectPanel(TZVPanel *panel)
{
    frame_->SetPanel(panel);
    Command("popSetDefaultSize")->setEnabled(panel && panel->panel.module != miNone);
    QString text;
    if (panel)
        text = QString("L:%1 T:%2 W:%3 H:%4 SL:%5 SH:%6").arg(panel->x()).arg(panel->y()).arg(panel->width()).arg(panel->height()).arg(panel->panel.spaceL).arg(panel->panel.spaceT);
    status_[1]->setText(text);
}

void TfrmPanelEdit::DeletePanel()
{
    TZVPanel *const panel = frame_->GetPanel();
    SelectPanel(nullptr);
    SetModified(panels_.removeOne(panel) || modified_);
    delete panel;
    design_->FitToPanels();
}

void TfrmPanelEdit::Clear()
{
    SelectPanel(nullptr);
    qDeleteAll(std::exchange(panels_, {}));
    design_->FitToPanels();
}

// Below each other, in as many columns as the height asks for.
void TfrmPanelEdit::AlignPanels()
{
    sorted_ = false;
    const int gap = Command("muUseIcon")->isChecked() ? 30 : 10;
    int x = gap, bottom = 0, right = 0;
    for (TZVPanel *const panel : panels_) {
        if (bottom + gap + panel->height() > area_->viewport()->height() && bottom > 0) {
            x = right + gap;
            bottom = 0;
        }
        panel->move(x, bottom + gap);
        bottom = panel->y() + panel->height();
        right = std::max(right, x + panel->width());
    }
    design_->FitToPanels();
    SetModified(true);
}

void TfrmPanelEdit::Sort()
{
    Command("btnNewPanel")->setChecked(false);
    OverviewLayout layout = GetLayout();
    layout.Sort();
    margins_ = layout.margins;
    Clear();
    for (const OverviewPanel &panel : layout.panels)
        AddPanel(panel)->SetNote(QString::number(panel.number));
    sorted_ = true;
    SetModified(true);
    status_[2]->setText(QString("L%1  :R%2  :T%3  :B%4").arg(margins_.left()).arg(margins_.right()).arg(margins_.top()).arg(margins_.bottom()));
}

void TfrmPanelEdit::ShowProperties()
{
    const TZVPanel *const shown = frame_->GetPanel();
    if (!shown)
        return;
    const OverviewPanel &panel = shown->panel;
    const QStringList lines{tr("Panel name : ") + shown->GetText(), tr("ModuleID   : ") + ModuleIDToName(panel.module),
                            tr("Panel ID   : ") + QString::number(panel.number),
                            tr("Panel top  : ") + QString::number(panel.panelT), tr("Panel left : ") + QString::number(panel.panelL)};
    MessageDlgHelp(lines.join('\n'), mtInformation, mbOK, {}, mbOK);
}

// Storing

OverviewLayout TfrmPanelEdit::GetLayout() const
{
    OverviewLayout layout{.margins = margins_, .size = area_->viewport()->size(), .borders = Command("muFrames")->isChecked(),
                          .icons = Command("muUseIcon")->isChecked()};
    for (const TZVPanel *const panel : panels_)
        layout.panels << panel->GetPanel();
    return layout;
}

void TfrmPanelEdit::LoadLayout(const QString &text)
{
    const OverviewLayout layout = OverviewLayout::FromText(text);
    if (text.isEmpty())
        return;
    const WaitCursor wait;
    Command("muFrames")->setChecked(layout.borders);
    Command("muUseIcon")->setChecked(layout.icons);
    for (const OverviewPanel &panel : layout.panels)
        AddPanel(panel);
}

void TfrmPanelEdit::SetModified(bool on)
{
    modified_ = on;
    Command("muSave")->setEnabled(on && !name_.isEmpty());
    Command("muSaveAs")->setEnabled(on);
}

QString TfrmPanelEdit::GetTypeName() const
{
    if (kind_ != ovJournal && kind_ != ovCommon)
        return OverviewKindToStr(kind_);
    return filter_ == FilterOff ? QString() : OverviewKindToStr(filter_ == PatAdminModules ? ovPatAdmin : ovJournal);
}

bool TfrmPanelEdit::Save()
{
    return name_.isEmpty() ? SaveAs() : Store(name_, number_);
}

bool TfrmPanelEdit::SaveAs()
{
    TfrmSaveOverView dialog(this, kind_, name_);
    return dialog.ShowModal() == mrOk && Store(dialog.GetOverviewName(), -1);
}

bool TfrmPanelEdit::Store(const QString &name, int number)
{
    SaveUserOverview(kind_, name, number, GetLayout().GetText(), GetTypeName());
    SetModified(false);
    accept();
    return true;
}

void TfrmPanelEdit::reject()
{
    guarded(this, [this] {
        if (modified_)
            switch (MessageDlgHelp(tr("The overview has changed.\nDo you want to save before exit?"), mtConfirmation, mbYes | mbNo | mbCancel, {}, mbYes)) {
            case mrYes: Save(); return;             // cancelled there, the drawing stays
            case mrNo: break;
            default: return;
            }
        QDialog::reject();
    });
}

void TfrmPanelEdit::Export()
{
    QString name = QFileDialog::getSaveFileName(this, {}, name_.isEmpty() ? QString() : QString(name_).replace('/', '-') + ".ovd", "*.ovd (*.ovd)");
    if (name.isEmpty())
        return;
    if (QFileInfo(name).suffix().isEmpty())
        name += ".ovd";
    SaveFile(name, (QChar(QChar::ByteOrderMark) + QString(fileCodes[kind_]) + "\r\n" + GetLayout().GetText() + "\r\n").toUtf8());
}

void TfrmPanelEdit::Import()
{
    const QString name = QFileDialog::getOpenFileName(this, {}, {}, "*.ovd (*.ovd)");
    if (name.isEmpty())
        return;
    QFile file(name);
    if (!file.open(QFile::ReadOnly | QFile::Text))
        throw Error(name + ": " + file.errorString());
    QStringList lines = QTextStream(&file).readAll().split('\n');
    if (lines.last().isEmpty())
        lines.removeLast();
    const auto *const code = std::ranges::find(fileCodes, lines.size() == 2 && !lines[0].isEmpty() ? lines[0] : "?");
    try {
        OverviewLayout::FromText(lines.value(1));
    } catch (const ConvertError &) {
        lines.clear();
    }
    if (code == std::end(fileCodes) || lines.isEmpty()) {
        MessageDlgHelp(tr("Invalid file"), mtError, mbOK, {}, mbOK);
        return;
    }
    const auto isOfCaseBooks = [](int kind) { return kind == ovJournal || kind == ovCommon; };
    const int kind = int(code - fileCodes);
    if (kind != kind_ && !(isOfCaseBooks(kind) && isOfCaseBooks(kind_))) {
        MessageDlgHelp(tr("Wrong type of overview. It can´t be imported."), mtInformation, mbOK, {}, mbOK);
        return;
    }
    if (!panels_.isEmpty() && MessageDlgHelp(tr("Do you want to clear the overview before import?"), mtConfirmation, mbYes | mbNo, {}, mbNo) == mrYes)
        Clear();
    LoadLayout(lines[1]);
    SetModified(true);
}

// The name of a new overview

TfrmSaveOverView::TfrmSaveOverView(QWidget *owner, TOverviewKind kind, const QString &name)
    : TZVStoredPosForm(owner, "frmSaveOverView"), lstOverview(new QListWidget), edtName(new QLineEdit(name))
{
    using namespace ui;
    helpContext = HelpContext(101008);
    setWindowTitle(tr("Save overview"));
    lstOverview->setObjectName("lstOverview");
    edtName->setObjectName("edtName");
    SetFieldSize(edtName, 40);
    for (const OverviewEntry &entry : FillOverviewList(kind))
        lstOverview->addItem(entry.name);
    setLayout(column(lstOverview, line(tr("Overview &name:"), edtName),
                     ButtonRow({.onOK = [this] { return Save(); }, .okCaption = tr("Save"), .okName = "btnSave"})));
    const auto update = [this] { OKButton()->setEnabled(!GetOverviewName().isEmpty()); };
    update();
    on(edtName, &QLineEdit::textChanged, this, update);
    on(lstOverview, &QListWidget::currentTextChanged, edtName, &QLineEdit::setText);
    edtName->setFocus();
}

bool TfrmSaveOverView::Save()
{
    if (!lstOverview->findItems(GetOverviewName(), Qt::MatchFixedString).isEmpty()) {
        MessageDlgHelp(tr("The name already exsists."), mtInformation, mbOK, {}, mbOK);
        return false;
    }
    return true;
}

#include "moc_overviewdesigner.cpp"
