#include "framework/macrodialogs.h"
#include "controls/layout.h"
#include "core/base/guarded.h"
#include "core/session/framedata.h"
#include "framework/macrostore.h"
#include "framework/module.h"

namespace {
QString StepCaption(const QString &step)
{
    if (step == "SplitH")
        return TfrmMacroEdit::tr("Split horizontally");
    if (step == "SplitV")
        return TfrmMacroEdit::tr("Split vertically");
    QString module, kind;
    ParseMacroCaption(step, module, kind);
    return module.isEmpty() ? DecodeCommandText(step) : kind.isEmpty() ? module : module + " - " + kind;
}

void Show(QListWidget *list, const QStringList &steps, int selected)
{
    list->clear();
    for (const QString &step : steps)
        list->addItem(StepCaption(step));
    list->setCurrentRow(qMin(selected, list->count() - 1));
}
}

void ParseMacroCaption(const QString &command, QString &moduleCaption, QString &kindCaption)
{
    moduleCaption.clear();
    kindCaption.clear();
    if (!command.startsWith("mi") || !FrameData())
        return;
    const TModuleClass kind = TZVOpenModuleCommand(command).GetFrameKind();
    moduleCaption = FrameData()->GetCommandCaption(command);
    kindCaption = kind == mcOverView ? TfrmMacroCommand::tr("OverView") : kind == mcNew ? TfrmMacroCommand::tr("New") : QString();
}

// The chooser

TfrmMacroCommand::TfrmMacroCommand(QWidget *owner) : TZVStoredPosForm(owner, "frmMacroCommand"), tree_(new QTreeWidget)
{
    setWindowTitle(tr("Module Command"));
    tree_->setObjectName("treeCommands");
    tree_->setHeaderHidden(true);
    setLayout(ui::column(tree_, ButtonRow({.helpName = nullptr})));
    OKButton()->setEnabled(false);
    on(tree_, &QTreeWidget::currentItemChanged, this, [this] { OKButton()->setEnabled(!GetSelectedCommand().isEmpty()); });
    on(tree_, &QTreeWidget::itemDoubleClicked, OKButton(), &QPushButton::click);
}

void TfrmMacroCommand::showEvent(QShowEvent *event)
{
    if (!event->spontaneous())
        guarded(this, [this] { Fill(); });
    TZVStoredPosForm::showEvent(event);
}

void TfrmMacroCommand::Fill()
{
    constexpr int flags[] = {0, mfMyWork, mfCaseBook, mfPatAdmin};
    tree_->clear();
    for (TZVdaModule *module : FrameData()->GetFirstContainerModules()) {
        if (!(module->GetModuleFlags() & flags[qBound(1, kind_, 3)]))
            continue;
        TZVOpenModuleCommandList commands;
        module->GetModuleCommands(kind_, caseBook_, commands);
        if (commands.Count() == 0)
            continue;
        auto *parent = new QTreeWidgetItem(tree_, {module->GetCaption()});
        for (int i = 0; i < commands.Count(); ++i) {
            TZVOpenModuleCommand &command = commands.GetItem(i).command;
            if (command.GetModuleID() == miNone)
                command.SetModuleID(module->GetModuleID());
            auto *item = new QTreeWidgetItem(parent, {commands.GetItem(i).caption});
            item->setData(0, Qt::UserRole, command.GetText());
        }
    }
    tree_->sortItems(0, Qt::AscendingOrder);
    tree_->setCurrentItem(tree_->topLevelItem(0));
}

QString TfrmMacroCommand::GetSelectedCommand() const
{
    const QTreeWidgetItem *item = tree_->currentItem();
    return item ? item->data(0, Qt::UserRole).toString() : QString();
}

QString TfrmMacroCommand::GetSelectedCaption() const
{
    QString module, kind;
    ParseMacroCaption(GetSelectedCommand(), module, kind);
    return kind;
}

QString TfrmMacroCommand::GetSelectedModule() const
{
    return GetSelectedCommand().isEmpty() ? QString() : tree_->currentItem()->parent()->text(0);
}

// The editor

TfrmMacroEdit::TfrmMacroEdit(QWidget *owner, const QString &name, bool startMacro, const QString &command, int kind, CaseBookID caseBook)
    : TZVStoredPosForm(owner, "frmMacroEdit"), kind_(kind), caseBook_(caseBook), macro_(command), edtMacroName_(new QLineEdit(name)),
      chkSetStartup_(new QCheckBox(tr("Use as start macro"))), chkHalt_(new QCheckBox(tr("Wait until each step is closed"))),
      lstSteps_(new QListWidget)
{
    setWindowTitle(tr("Macro"));
    edtMacroName_->setObjectName("edtMacroName");
    chkSetStartup_->setObjectName("chkSetStartup");
    chkHalt_->setObjectName("chkHalt");
    lstSteps_->setObjectName("lstSteps");
    chkSetStartup_->setChecked(startMacro);
    chkHalt_->setChecked(macro_.GetHaltBetweenSteps());
    auto *btnAdd = ui::button("btnAdd", tr("&Add..."));
    btnDelete_ = ui::button("btnDelete", tr("&Delete"));
    btnUp_ = ui::button("btnUp", tr("&Up"));
    btnDown_ = ui::button("btnDown", tr("D&own"));
    setLayout(ui::column(ui::line(tr("Macro &name:"), edtMacroName_), ui::row(lstSteps_, ui::column(btnAdd, btnDelete_, btnUp_, btnDown_, ui::stretch())),
                         chkHalt_, chkSetStartup_, ButtonRow({.onOK = [this] { return Store(); }, .helpName = nullptr})));
    on(btnAdd, &QPushButton::clicked, this, &TfrmMacroEdit::AddStep);
    on(btnDelete_, &QPushButton::clicked, this, [this] {
        const int row = lstSteps_->currentRow();
        macro_.Delete(row);
        ShowSteps(row);
    });
    on(btnUp_, &QPushButton::clicked, this, [this] { Move(-1); });
    on(btnDown_, &QPushButton::clicked, this, [this] { Move(1); });
    on(lstSteps_, &QListWidget::currentRowChanged, this, &TfrmMacroEdit::UpdateButtons);
    ShowSteps(0);
}

void TfrmMacroEdit::ShowSteps(int selected)
{
    QStringList steps;
    for (int i = 0; i < macro_.Count(); ++i)
        steps << macro_.GetStep(i);
    Show(lstSteps_, steps, selected);
    UpdateButtons();
}

void TfrmMacroEdit::UpdateButtons()
{
    const int row = lstSteps_->currentRow();
    btnDelete_->setEnabled(row >= 0);
    btnUp_->setEnabled(row > 0);
    btnDown_->setEnabled(row >= 0 && row < macro_.Count() - 1);
}

void TfrmMacroEdit::AddStep()
{
    TfrmMacroCommand chooser(this);
    chooser.SetFilterKind(kind_);
    chooser.SetCommandSource(caseBook_);
    if (chooser.ShowModal() != mrOk)
        return;
    const int row = lstSteps_->currentRow() + 1;
    macro_.Add(chooser.GetSelectedCommand());
    macro_.Move(macro_.Count() - 1, row);
    ShowSteps(row);
}

void TfrmMacroEdit::Move(int by)
{
    const int row = lstSteps_->currentRow();
    macro_.Move(row, row + by);
    ShowSteps(row + by);
}

bool TfrmMacroEdit::Store()
{
    const MacroPlace place = kind_ == 1 ? MacroPlace(FrameData()->unitID) : MacroPlace(caseBook_);
    macro_.SetHaltBetweenSteps(chkHalt_->isChecked());
    if (AddUserMacro(place, edtMacroName_->text(), macro_.GetText().section('#', 1), chkSetStartup_->isChecked()))       // without "MkMacro#"
        return true;
    edtMacroName_->setFocus();
    return false;
}

// The running macro

TfrmMacroRunView::TfrmMacroRunView(QWidget *parent) : QWidget(parent), lblName_(ui::title({})), lstSteps_(new QListWidget)
{
    lstSteps_->setObjectName("lstSteps");
    auto *btnContinue = ui::button("btnContinue", tr("Continue")), *btnUnload = ui::button("btnUnload", tr("Unload macro"));
    auto *btnClose = ui::button("btnClose", tr("Close"));
    setLayout(ui::column(lblName_, lstSteps_, ui::buttons(btnContinue, btnUnload, btnClose)));
    on(btnContinue, &QPushButton::clicked, this, [this] { Close(true, false); });
    on(btnUnload, &QPushButton::clicked, this, [this] { Close(false, true); });
    on(btnClose, &QPushButton::clicked, this, [this] { Close(false, false); });
}

void TfrmMacroRunView::SetMacro(const QString &name, const QString &id, const QStringList &steps, int current)
{
    name_ = name;
    id_ = id;
    steps_ = steps;
    lblName_->setText(name);
    Show(lstSteps_, steps, current);
}

QString TfrmMacroRunView::GetMacroCaption() const
{
    return steps_.isEmpty() ? QString() : TZVMacroHeader{name_, id_, qMax(0, lstSteps_->currentRow())}.GetText(true) + steps_.join('#');
}

void TfrmMacroRunView::Close(bool goOn, bool unload)
{
    continue_ = goOn;
    unload_ = unload;
    emit Closed();
}
