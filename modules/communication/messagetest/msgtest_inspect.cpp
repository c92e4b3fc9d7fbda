#include "controls/imagelists.h"
#include "controls/pane.h"
#include "core/base/savefile.h"
#include "core/session/party.h"
#include "core/session/userrights.h"
#include "framework/captions.h"
#include "framework/container.h"
#include "framework/module.h"
#include "modules/communication/messagetest/msgtest_pages.h"
#include "shell/window/actions.h"
#include "shell/window/toolbars.h"
#include "shell/window/window.h"

// The pages that look into the running program: its actions, pictures and modules.
using namespace ui;

namespace {
constexpr int casebookScope = 0x04, myWorkScope = 0x08;

TfrmMain &MainWindowOf(const QWidget *page)
{
    if (auto *const main = qobject_cast<TfrmMain *>(page->window()))
        return *main;
    throw Error("The frame is not in the main window.");
}

QString DescribeModuleFlags(int flags)
{
    QString text;
    for (const auto &[flag, name] : {std::pair{mfMyWork, "User, "}, {mfCaseBook, "Casebook, "}, {mfPatAdmin, "PatientAdm, "}, {mfGetPatient, "GetPatient, "},
                                     {mfMini, "Mini, "}, {mfSettings, "Settings, "}})
        if (flags & flag)
            text += name;
    return text;
}

void Mark(TZVTreeListRow *row, int column, bool isWrong)
{
    if (isWrong)
        row->GetCell(column)->GetFont().color = Look().warning;
}

class ActionsPage : public QWidget {
public:
    explicit ActionsPage(TZVFrame &frame) : frame_(frame)
    {
        tree_->SetImages(&images_);
        const auto lister = [this](const char *name, const QString &caption, std::function<void()> fill) {
            return TestButton(name, caption, [=, this] {
                const UpdateLock lock(tree_);
                tree_->Clear();
                images_ = ImageList();
                fill();
            });
        };
        memo_->setFixedHeight(4 * fontMetrics().lineSpacing());
        setLayout(column(row(lister("btnContainerAction", "ContainerAction", [this] { ListActions({frame_.GetParty()->GetContainerKind()}); }),
                             lister("btnFrameSetShortCut", "FrameSetShortCut", [this] { ListShortCuts(MainWindowOf(this).toolBars->GetMainShortCuts(), 0); }),
                             lister("btnModuleShortCut", "ModuleShortCut", [this] {
                                 ListShortCuts(MainWindowOf(this).toolBars->GetModuleShortCuts(), ScopeOf(frame_.GetParty()->GetContainerKind()));
                             }),
                             lister("btnAssignedActions", "AssignedActions", [this] {
                                 for (QAction *const action : MainWindowOf(this).actions->GetAll())
                                     AddAction(*action, 0);
                             }),
                             lister("btnDubbleParty", "DubbleParty", [this] { ListActions({ckMyWork, ckCaseBook}); }),
                             lister("btnToolbar", "Toolbar", [this] { ListToolBars(); })),
                         tree_, memo_));
        on(tree_->SubTreeList, &TZVCustomcxTreeList::RowDblClick, this, [this](TZVTreeListRow *row) { ShowScope(*row); });
        on(tree_->SubTreeList, &TZVCustomcxTreeList::ContextPopup, this, [this] { PopUp(); });
    }

protected:
    void contextMenuEvent(QContextMenuEvent *event) override { event->accept(); }       // the list has a menu of its own

private:
    enum { colEnabled, colCaption, colName, colCategory, colImage = 8 };
    static int ScopeOf(int containerKind) { return containerKind == ckMyWork ? myWorkScope : casebookScope; }

    TZVTreeListRow *AddRow(const TZVShortCutList::Entry &entry, int scope, int module = miNone, const QString &tag = {})
    {
        const int image = entry.image.isNull() ? -1 : images_.Add(entry.image);
        TZVTreeListRow *const row = FillTestRow(tree_->AddRow(),
                                                {entry.enabled ? "True" : "False", entry.caption, entry.name, entry.category,
                                                 entry.shortCut.toString(),
                                                                  module ? ModuleIDIntToName(module) : QString(),
                                                                  DescribeModuleFlags(FrameData()->GetModuleFlags(module)),
                                                                  tag, {}, QString::number(image)});
        row->GetCell(colImage)->SetImageIndex(image);
        if (!entry.enabled)
            row->GetCell(colEnabled)->SetColor(Look().dueFill);
        Mark(row, colName, !entry.name.startsWith("act"));
        if (entry.name.startsWith("act00"))
            row->GetCell(colName)->SetColor(Look().dueFill);
        else if (scope && !ActionMatchesScope(entry.name, scope))
            row->GetCell(colName)->SetColor(Look().warningFill);
        if (!QStringList{"catOverView", "catNew", "catSendTo"}.contains(entry.category))
            row->GetCell(colCategory)->SetColor(Look().dueFill);
        return row;
    }
    TZVTreeListRow *AddAction(QAction &action, int scope, int module = miNone)
    {
        TZVTreeListRow *const row = AddRow({action.objectName(), action.text(), action.property("category").toString(), action.shortcut(),
                                            action.isEnabled(), action.icon()},
                                           scope, module, action.property("tag").toString());
        row->SetObject(QPointer(&action));
        return row;
    }
    void ListActions(const QList<int> &containerKinds)
    {
        bool isShaded = false;
        for (TZVdaModule *const module : frame_.GetParty()->GetModules()) {
            isShaded = !isShaded;
            for (const int kind : containerKinds)
                for (QAction *const action : containerKinds.size() == 1 ? module->GetPermittedActionManager(kind) : module->GetActionManager(kind))
                    AddAction(*action, ScopeOf(kind), module->GetModuleID())->SetColor(isShaded ? Look().heading : Look().base);
        }
    }
    void ListShortCuts(const TZVShortCutList &list, int scope)
    {
        for (const TZVShortCutList::Entry &entry : list.Entries())
            AddRow(entry, scope);
    }
    void ListToolBars()
    {
        const QList<QToolBar *> bands = MainWindowOf(this).form.ControlBar_Top->findChildren<QToolBar *>(Qt::FindDirectChildrenOnly);
        for (int band = 0; band < bands.size(); ++band)
            for (int place = 0; QAction *const action : bands[band]->actions()) {
                const QString where = QString("%1:%2   %3   %4:%5").arg(band).arg(place++).arg(bands[band]->objectName(), bands[band]->windowTitle())
                                          .arg(bands[band]->property("tag").toInt());
                const char *const style = action->isSeparator() ? "separator" : action->menu() ? "DropDown" : action->isCheckable() ? "Check"
                                          : action->icon().isNull() ? "TxtBtn" : "Btn";
                TZVTreeListRow *const row = AddAction(*action, 0);
                row->GetCell(colEnabled)->SetText(where);
                row->GetCell(colCategory)->SetText(style);
            }
    }
    void ShowScope(const TZVTreeListRow &row)
    {
        const QString name = row.GetText(row.GetText(colName).startsWith("act") ? colName : colCategory);
        const QStringList scopes{"01:acShortCut", "02:acButton", "04:acPatient", "08:acUser", "xx:acFrameSet", "10:acComponent",
                                 "20:acPnlBotom", "40:acSendTo"};
        QStringList covered;
        for (int element = acShortCut; element <= acSendTo; ++element)
            if (GetActionScope(name).contains(ActionElement(element)))
                covered << scopes[element - 1];
        memo_->setPlainText(name + '\n' + covered.join("  "));
    }
    void PopUp()
    {
        const auto *const chosen = tree_->GetFocusedRow() ? std::any_cast<QPointer<QAction>>(&tree_->GetFocusedRow()->GetObject()) : nullptr;
        if (!chosen || !*chosen)
            return;
        QAction *const action = *chosen;
        auto *const menu = new QMenu(this);
        menu->setAttribute(Qt::WA_DeleteOnClose);
        on(menu->addAction("Execute"), &QAction::triggered, action, [action] { action->trigger(); });
        on(menu->addAction("Togle Enable"), &QAction::triggered, action, [action] { action->setEnabled(!action->isEnabled()); });
        menu->popup(QCursor::pos());
    }

    TZVFrame &frame_;
    ImageList images_;
    TZVTreeList *const tree_ = TestList("treAction", {{"Enabled", 70}, {"Caption", 160}, {"Name", 180}, {"Category", 100}, {"ShortCut", 80}, {"ModuleID", 110},
                                                      {"ModuleType", 180}, {"Tag", 40}, {"ICO", 40}, {"Index", 50}});
    QPlainTextEdit *const memo_ = MakeField<QPlainTextEdit>("Memo1");
};

class ImagesPage : public QWidget {
public:
    explicit ImagesPage(TZVFrame &frame) : frame_(frame)
    {
        tree_->SubTreeList->SetRowHeight(32);
        setLayout(column(row(TestButton("btnViewImages", "View Images", [this] { List(false); }),
                             TestButton("btnExportImages", "Export images", [this] { Export(); }),
                             TestButton("btnSizes", "16 24 32", [this] { List(true); }),
                             TestButton("btnChkUsed", "Chk Used", [this] { CheckImageUse(); })), tree_));
    }

private:
    enum { colIndex, colFirstSize, colUsed = 4 };
    static QList<std::pair<QString, ImageList *>> Lists() { return ImageModule2().Lists() + ZVImageModule().Lists(); }

    void List(bool sizes, const std::function<void(TZVTreeListRow *row, const QIcon &picture)> &describe = {})
    {
        const UpdateLock lock(tree_);
        tree_->Clear();
        for (int size = 0; size < 3; ++size)
            tree_->GetColumn(colFirstSize + size)->SetImages(&(shown_[size] = ImageList(16 + 8 * size)));
        const auto all = sizes ? ImageModule2().Lists() : Lists();
        for (const auto &[name, list] : all) {
            if (sizes && !name.contains("16"))
                continue;
            TZVTreeListRow *const heading = tree_->AddRow(0, false, name);
            heading->SetRowKind(rkGroup);
            for (int index = 0; index < list->Count(); ++index) {
                TZVTreeListRow *const row = heading->AddChild(QString::number(index));
                for (const auto &[otherName, other] : all)
                    if (other == list || (sizes && (otherName == QString(name).replace("16", "24") || otherName == QString(name).replace("16", "32")))) {
                        const int size = std::clamp((other->Size() - 16) / 8, 0, 2);
                        row->GetCell(colFirstSize + size)->SetImageIndex(shown_[size].Add(other->Get(index)));
                    }
                if (describe)
                    describe(row, list->Get(index));
            }
        }
    }
    // Actions hold their pictures themselves, so those that look the same count as the same.
    void CheckImageUse()
    {
        QList<std::pair<QImage, QString>> uses;
        const auto note = [&](const QString &module, const QList<QAction *> &actions) {
            for (const QAction *const action : actions)
                if (!action->icon().isNull())
                    uses.append({action->icon().pixmap(16).toImage(), module + '/' + action->objectName() + '/' + action->text() + ';'});
        };
        for (TZVdaModule *const module : FrameData()->GetFirstContainerModules())
            note(ModuleIDToName(module->GetModuleID()), module->GetActionManager(frame_.GetParty()->GetContainerKind()));
        note("Main", MainWindowOf(this).actions->GetAll());
        List(false, [&](TZVTreeListRow *row, const QIcon &picture) {
            const QImage image = picture.pixmap(16).toImage();
            for (const auto &[used, by] : uses)
                if (used == image)
                    row->AddChild(by);
            row->GetCell(colUsed)->SetText(row->HasChildren() ? "X" : "");
            Mark(row, colUsed, true);
            row->SetColor(row->HasChildren() ? Look().dueFill : Look().preview);
        });
    }
    void Export()
    {
        const QString chosen = QFileDialog::getSaveFileName(this, {}, "x.bmp");
        if (chosen.isEmpty())
            return;
        const QDir folder = QFileInfo(chosen).dir();
        for (const auto &[name, list] : ZVImageModule().Lists())
            for (int index = 0; index < list->Count(); ++index) {
                QImage bitmap(list->Size(), list->Size(), QImage::Format_RGB32);
                bitmap.fill(Qt::white);
                QPainter painter(&bitmap);
                list->Draw(&painter, {}, index);
                painter.end();
                if (const QString file = folder.filePath(QString("%1/%2.bmp").arg(name).arg(index)); !folder.mkpath(name) || !bitmap.save(file))
                    throw Error("Cannot write " + file);
            }
    }

    TZVFrame &frame_;
    ImageList shown_[3];
    TZVTreeList *const tree_ = TestList("treeImages", {{"Index", 420}, {"16", 50}, {"24", 50}, {"32", 50}, {"Used", 50}});
};

enum { colNumber, colCheck, colModule, colModuleCaption, colModuleType };

void LoadModules(TZVTreeList *list, CaseBookID caseBook)
{
    const UpdateLock lock(list);
    list->Clear();
    for (int number = 1; number < miAll; ++number) {
        const TModuleID module = IntToModuleID(number);
        if (module == miNone)
            continue;
        const QString name = ModuleIDToName(module), caption = FrameData()->GetModuleCaption(module);
        const QString errors = QString(name == "miNone" ? " Err:ModuleIDToStr" : "") + (ModuleIDFromName(name) != module ? " Err:StrToModuleID" : "");
        const bool isAllowed = TZVUserRights::Instance()->IsModuleAllowedForCaseBookType(caseBook, module), exists = FrameData()->FindModule(module, true);
        const QString listed = IsCaseBookModule(module) ? CaseBookModuleNames(module) : caption;
        TZVTreeListRow *const row = FillTestRow(list->AddRow(), {QString::number(number) + (isAllowed ? "" : ":disabled"), errors.isEmpty() ? "OK" : errors, name,
                                                                 IsCaseBookModule(module) ? caption + '/' + listed : caption,
                                                                 exists ? DescribeModuleFlags(FrameData()->GetModuleFlags(module))
                                                                 : "TDataModule -- MISSING!!"});
        Mark(row, colCheck, !errors.isEmpty());
        Mark(row, colModuleCaption, caption != listed);
        Mark(row, colModuleType, !exists);
    }
}

void ExportModules(TZVTreeList *list)
{
    const QString file = QFileDialog::getSaveFileName(list, {}, "Module_lst.txt");
    if (file.isEmpty())
        return;
    QString text;
    for (const TZVTreeListRow *row = list->GetRow(0); row; row = row->GetNext())
        text += QStringList{row->GetText(colNumber), row->GetText(colModule), row->GetText(colModuleCaption), row->GetText(colModuleType)}.join(';') + '\n';
    SaveFile(file, text.toUtf8());
}
}

QWidget *MakeActionsPage(TZVFrame &frame)
{
    return new ActionsPage(frame);
}

QWidget *MakeImagesPage(TZVFrame &frame)
{
    return new ImagesPage(frame);
}

QWidget *MakeModulesPage(TZVFrame &frame)
{
    TZVTreeList *const list = TestList("TreeModules", {{"ID", 70}, {"FunkTest", 30}, {"ModuleID", 150}, {"Caption", 200}, {"Moduletype", 300}});
    const auto load = [list, &frame] { LoadModules(list, frame.GetParty()->GetCaseBookID()); };
    return pane(column(row(TestButton("btnLoadModules", "Load", load), TestButton("btnExportModules", "Export Module List..", [=] {
        if (!list->GetRowCount())
            load();
        ExportModules(list);
    })), list));
}
