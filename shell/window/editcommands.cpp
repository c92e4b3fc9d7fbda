#include "shell/window/editcommands.h"
#include "controls/lists/treelist.h"
#include "controls/navigator.h"
#include "controls/style.h"
#include "core/base/guarded.h"
#include "core/session/newrecords.h"
#include "core/session/party.h"
#include "formats/messages/moduledataexchange.h"
#include "framework/actionscope.h"
#include "framework/container.h"
#include "framework/miniframe.h"
#include "framework/module.h"
#include "shell/window/actions.h"
#include "shell/window/messages.h"
#include "shell/window/toolbars.h"
#include "shell/window/window.h"

namespace {
struct EditState {
    bool copy = false, cut = false, paste = false, selectAll = false;
};

EditState StateOf(const QWidget *control)
{
    if (const auto *const list = qobject_cast<const TZVCustomcxTreeList *>(control))
        return {.copy = list->model()->rowCount() > 0};
    if (qobject_cast<const QAbstractItemView *>(control))
        return {.copy = true};
    // Text fields of every kind have this property. An editable choice is one; its list is not.
    const auto *const choice = qobject_cast<const QComboBox *>(control);
    const QVariant readOnly = choice ? choice->isEditable() ? QVariant(false) : QVariant() : control->property("readOnly");
    if (!readOnly.isValid())
        return {};
    const QMimeData *const clipboard = QGuiApplication::clipboard()->mimeData();
    return {true, !readOnly.toBool(), !readOnly.toBool() && clipboard && clipboard->hasText(), true};
}

// The small view that the control belongs to, or whose panel it is.
TZVMiniFrame *FindMiniFrame(QWidget *control)
{
    for (QWidget *around = control; around && !qobject_cast<TZVFrame *>(around); around = around->parentWidget()) {
        if (auto *const mini = qobject_cast<TZVMiniFrame *>(around))
            return mini;
        if (const auto inside = around->findChildren<TZVMiniFrame *>(); !inside.isEmpty())
            return inside.size() == 1 ? inside.first() : nullptr;
    }
    return nullptr;
}
}

EditCommands::EditCommands(TfrmMain &main)
    : main_(main), act00MakeNew_(new QAction(this)), PopupMenu_Navigator_(new QMenu(&main)), ofFrame_(main.actions->popupMenu),
      ofNavigator_(PopupMenu_Navigator_)
{
    QMenu &menu = *main.actions->popupMenu;
    menu.setObjectName("MainPopupMenu");
    PopupMenu_Navigator_->setObjectName("PopupMenu_Navigator");
    act00MakeNew_->setObjectName("act00MakeNew");
    on(act00MakeNew_, &QAction::triggered, this, [this] {
        if (mini_)
            mini_->NewDataRow();
    });
    menu.addAction(act00MakeNew_);
    menu.addSeparator();
    for (const char *const name : {"act02EditCut", "act02EditCopy", "act02EditPaste", "act02EditSelectAll"})
        menu.addAction(main.actions->Get(name));
    menu.addSeparator();
    for (const char *const name : {"act03CopyLink", "act03PasteLink"})
        menu.addAction(main.actions->Get(name));
    SendTo1_ = menu.addMenu(tr("Send to"));
    SendTo1_->menuAction()->setObjectName("act00SendTo");
    on(SendTo1_, &QMenu::aboutToShow, this, &EditCommands::FillSendTo);
    menu.addSeparator();
    for (const char *const name : {"act03SplitH", "act03SplitV", "act03NoSplit"})
        menu.addAction(main.actions->Get(name));
    main.actions->MakeEntry("act03ToggleSplit", tr("Shift contents"), &menu);
    for (const char *const name : {"act03SplitUp", "act00Refresh"}) {
        menu.addAction(main.actions->Get(name));
        menu.addSeparator();
    }
    on(&menu, &QMenu::aboutToShow, this, &EditCommands::MainPopupMenuPopup);
    on(main.messages.get(), &MainMessages::EditStateChanged, this, &EditCommands::UpdateEditActions);
}

// The edit commands

// The control does the same for the menu as for the key. Only that way is it done once: text fields take the key before any command does.
void EditCommands::Execute(QAction &action, Qt::Key key)
{
    QWidget *const focus = QApplication::focusWidget();
    QWidget *const control = focus && focus->window() != &main_ ? focus : main_.messages->FocusedControl();       // a pop-up form is a window too
    if (!control)
        return;
    QKeyEvent press(QEvent::KeyPress, key, Qt::ControlModifier), release(QEvent::KeyRelease, key, Qt::ControlModifier);
    const QPointer<QWidget> alive = control;
    const QKeySequence own = action.shortcut();             // it would come back here
    action.setShortcut({});
    QApplication::sendEvent(control, &press);
    action.setShortcut(own);
    if (alive)
        QApplication::sendEvent(control, &release);
}

// The frame around the control hears of it first.
bool EditCommands::eventFilter(QObject *object, QEvent *e)
{
    if (e->type() != QEvent::KeyPress)
        return false;
    const auto *const press = static_cast<QKeyEvent *>(e);
    const AppMessageNumber message = press->matches(QKeySequence::Copy) ? amCopy : press->matches(QKeySequence::Paste) ? amPaste
                                   : press->matches(QKeySequence::Cut) ? amCut : AppMessageNumber();
    auto *const control = static_cast<QWidget *>(object);
    if (TZVModuleFrame *frame = nullptr; message && FindParentModuleFrame(control, frame))
        guarded(frame, [&] { frame->ClipboardCommand(message, control); });
    return false;
}

void EditCommands::UpdateEditActions()
{
    QWidget *const control = main_.messages->FocusedControl();
    if (control != control_) {
        if (control_)
            control_->removeEventFilter(this);
        control_ = control;
        if (control)
            control->installEventFilter(this);
    }
    if (!control)
        return;
    EditState state = StateOf(control);
    // What a frame copies and pastes are records, which the control knows nothing of.
    if (TZVFrame *const frame = main_.GetActiveContainer() ? main_.GetActiveContainer()->GetActiveFrame() : nullptr; frame && frame->isAncestorOf(control)) {
        state.copy = frame->CanCopy().value_or(state.copy);
        state.cut = frame->CanCut().value_or(state.cut);
        state.paste = frame->CanPaste().value_or(state.paste);
    }
    const MainActions &actions = *main_.actions;
    actions.Get("act02EditCopy")->setEnabled(state.copy);
    actions.Get("act02EditCut")->setEnabled(state.cut);
    actions.Get("act02EditPaste")->setEnabled(state.paste);
    actions.Get("act02EditSelectAll")->setEnabled(state.selectAll);
}

void EditCommands::CopyLinks()
{
    if (const TZVFramesetContainer *const active = main_.GetActiveContainer()) {
        const auto links = active->GetParty()->WriteExchangeParty();
        WriteLinks(links, active->GetDataRowLinks());
        TZVFrameData::CopyExchangeToClipboard(links);
    }
    main_.UpdateActions();
}

// The pop-up menu of frames

void EditCommands::MainPopupMenuPopup()
{
    TZVFramesetContainer *const active = main_.GetActiveContainer();
    TZVFrame *const frame = active ? active->GetActiveFrame() : nullptr;
    auto *const control = main_.actions->popupMenu->property("control").value<QWidget *>();
    main_.UpdateActions();
    mini_ = control ? FindMiniFrame(control) : nullptr;
    act00MakeNew_->setVisible(mini_);
    act00MakeNew_->setEnabled(mini_ && mini_->CanCreateNew());
    act00MakeNew_->setText(tr("New ") + (act00MakeNew_->isEnabled() ? mini_->GetCaption() : QString()));
    act00MakeNew_->setIcon(mini_ && mini_->GetDataModule() ? mini_->GetDataModule()->GetImage() : QIcon());
    SendTo1_->menuAction()->setEnabled(frame && frame->CanCopyLink());
    QMenu *const more = frame ? frame->GetPopupMenu(control) : nullptr;
    ofFrame_.Fill(more ? QList{more} : QList<QMenu *>());
}

// The modules that take what is selected, each under the name of its own command.
void EditCommands::FillSendTo()
{
    SendTo1_->clear();
    TZVFramesetContainer *const active = main_.GetActiveContainer();
    TZVFrame *const frame = active ? active->GetActiveFrame() : nullptr;
    if (!frame)
        return;
    const auto records = active->GetParty()->WriteExchangeParty();
    frame->FillTransferData(records);
    for (QAction *const action : main_.toolBars->GetModuleActions()) {
        auto *const receiver = qobject_cast<TZVdaModule *>(action->parent());
        if (!receiver || !BelongsTo(action->objectName(), acSendTo))
            continue;
        QAction *const entry = SendTo1_->addAction(action->icon(), action->text());
        entry->setObjectName(action->objectName() + "_SendTo_");
        entry->setToolTip(action->toolTip());
        entry->setEnabled(action->isEnabled() && receiver->ReceiveSendTo(records, action->objectName()));
        on(entry, &QAction::triggered, action, [action] { action->trigger(); });
    }
}

// The pop-up menu of the navigator

void EditCommands::PopupNavigator(TZVNavigatorItem *item, const QPoint &at)
{
    TZVFramesetContainer *const active = main_.GetActiveContainer();
    ofNavigator_.Clear();
    PopupMenu_Navigator_->clear();
    if (!active || !item || item->GetKey() >= 0)
        return;
    TZVdaModule *const module = active->FindModule(item->GetModuleID());
    bool useDefault = true;
    QMenu *const more = module ? module->GetNavigatorPopupMenu(*item, useDefault) : nullptr;
    if (useDefault) {
        TZVCustomTreeNavigator *const navigator = active->GetNavigator();
        // The tree can be built anew while the menu is open.
        const auto add =
            [&, place = QPersistentModelIndex(navigator->indexFromItem(item))](const char *name, const QString &caption, const QIcon &icon,
                                                                               bool can,
                                                                                            void (TZVNavigatorItem::*execute)()) {
            QAction *const entry = PopupMenu_Navigator_->addAction(icon, caption);
            entry->setObjectName(name);
            entry->setEnabled(can);
            on(entry, &QAction::triggered, navigator, [=] {
                if (place.isValid())
                    (static_cast<TZVNavigatorItem *>(navigator->itemFromIndex(place))->*execute)();
            });
        };
        const bool mayWrite = MayCreate(*active->GetParty(), item->GetModuleID());
        add("PopNew", tr("New"), Icon("new"), item->HasNewAction() && mayWrite, &TZVNavigatorItem::ExecuteNewAction);
        add("PopOverview", tr("Overview"), item->HasMainAction() ? item->GetMainAction()->icon() : QIcon(), item->HasMainAction() && !item->IsClosed(),
            &TZVNavigatorItem::ExecuteMainAction);
    }
    if (more)
        ofNavigator_.Fill({more});
    PopupMenu_Navigator_->popup(at);
}

#include "moc_editcommands.cpp"
