#include "modules/journal/bookmemo_edit.h"
#include "controls/autocorrection.h"
#include "controls/style.h"
#include "core/base/msgdialogs.h"
#include "modules/journal/bookmemo_settings.h"
#include "modules/journal/keywordhelp.h"
#include "modules/journal/spellchecker.h"
#include "modules/journal/termpopup.h"

namespace {
enum PositionKind { pkNone, pkHeading, pkValue, pkTypedValue, pkKeywordText, pkPlainLine, pkPlainText };

int LeadingTabs(const QString &text)
{
    int tabs = 0;
    while (tabs < text.size() && text[tabs] == '\t')
        ++tabs;
    return tabs;
}
}

TfrmBookMemoEditRV::TfrmBookMemoEditRV(QWidget *parent)
    : RecordEdit(parent, tr("New casebook note"), tr("Edit casebook note ")), ZVKeyWordRVEdit(new TZVKeyWordRVEdit), rvKeywordInfo(new KeywordHelp),
      popup_(new TTermPopupControl(this, ZVKeyWordRVEdit, [](TermID id) -> const TzvTerm & { return FrameData()->GetTerm(id); })), PopupMenu(new QMenu(this))
{
    using namespace ui;
    helpContext = 5003;
    ZVKeyWordRVEdit->setObjectName("ZVKeyWordRVEdit");
    ZVKeyWordRVEdit->KeywordTagStrings = NoteTagStrings;
    ZVKeyWordRVEdit->SetTabWidth(25);
    ZVKeyWordRVEdit->SmartPopupProperties()->setToolTip(KeywordHelp::InputHint());
    ZVKeyWordRVEdit->OnGetKeywordProp = [this](TParagraph &para, const QList<TKeywordParent> &, TKeywordProperties &keyword) {
        const TzvTerm &term = keywords_.FindTerm(std::abs(keyword.TermID), para.Keyword);
        if (!term) {
            keyword.TermID = -std::abs(keyword.TermID);
            return;
        }
        keyword.TermID = term.termID.value;
        if (term.inputType != TermInput::None)
            keyword.ValueType = kvtCustom;
    };
    ZVKeyWordRVEdit->OnIsValidValue = [this](TParagraph &para, const QString &text, bool &isValid) {
        const TzvTerm &term = keywords_.FindTerm(para.KeywordProp.TermID, para.Keyword);
        isValid = term && IsValidTermValue(TZVKeyWordRVEdit::WithoutBlanksBehind(text), term);
        if (term && term.inputType == TermInput::None)
            para.KeywordProp.ValueType = kvtNone;
    };
    ZVKeyWordRVEdit->OnKeyDown = [this](int &key, Qt::KeyboardModifiers shift) { KeyDown(key, shift); };
    on(ZVKeyWordRVEdit, &TZVKeyWordRVEdit::OnChanged, this, [this] {
        if (!IsIdle())
            return;
        DataChanged();
        UpdateActions();
        UpdateSmartPopup();
    });
    on(ZVKeyWordRVEdit, &TZVKeyWordRVEdit::OnCaretMove, this, [this] {
        if (!IsIdle())
            return;
        UpdateActions();
        UpdateKeywordInfo(false);
        UpdateSmartPopup();
    });
    on(ZVKeyWordRVEdit, &TZVKeyWordRVEdit::OnCurTextStyleChanged, this, &TfrmBookMemoEditRV::UpdateActions);
    on(ZVKeyWordRVEdit, &TZVKeyWordRVEdit::OnSmartPopupClick, this, &TfrmBookMemoEditRV::ShowInputControl);

    on(popup_, &TTermPopupControl::OnTermSelected, this, &TfrmBookMemoEditRV::TermSelected);
    on(popup_, &TTermPopupControl::OnValueSelected, this, &TfrmBookMemoEditRV::ValueSelected);
    on(popup_, &TTermPopupControl::OnItemChanged, this, [this](TermID id, int flag) {
        if (ZVSlidePanel->GetPanelState() != spFixed)
            return;
        if (id.value > 0)
            rvKeywordInfo->ShowTerm(FrameData()->GetTerm(id), !flag);
        else
            UpdateKeywordInfo(true);
    });
    on(popup_, &TTermPopupControl::OnPopupHidden, this, [this] {
        ZVSlidePanel->SetPanelState(panelState_);
        UpdateSmartPopup();
    });
    popup_->OnPopupKeyDown = [this](int &key, Qt::KeyboardModifiers shift) { PopupKeyDown(key, shift); };

    const Item title = bind("edtTitle", {}, &CaseBookMemo::title, Wide::Page), draft = bind("cbDraft", tr("&Draft"), &CaseBookMemo::draft);
    title.widget->setFont(TextFont(TextStyle::Title));
    title.widget->setAccessibleName(tr("Title"));
    QAction *const settings = action("btnSettings", tr("Se&ttings..."), "settings");
    on(settings, &QAction::triggered, this, [this] { ShowSettings(); });
    auto *const tbEdit = toolBar({});
    tbEdit->setObjectName("tbEdit");
    auto *const page = new QWidget, *const head = new QWidget;
    head->setLayout(column(title));
    head->layout()->setContentsMargins(8, 6, 8, 6);
    page->setLayout(areas(tbEdit, head, ZVKeyWordRVEdit));
    SetForm(page, {settings});
    ui::AddTool(ToolBar(), draft.widget);
    MakeActions();
    ZVSlidePanel->SetCaption(tr("Information"));
    ZVSlidePanel->setWindowIcon(Icon("info"));
    ShowSlidePanel(column(rvKeywordInfo));
}

void TfrmBookMemoEditRV::MakeActions()
{
    using Edit = TZVKeyWordRVEdit;
    Edit *const edit = ZVKeyWordRVEdit;
    auto run = [edit](auto command) { return [=] { (edit->*command)(); }; };
    const QString extra = tr("Delete this keyword paragraph"), empty = tr("Delete all empty keyword paragraphs"), all = tr("Delete all keyword paragraphs");
    AddEditAction("actForceAutoCorrection", tr("Force autocorrection"), {}, "Alt+X", nullptr, [this] { ForceAutoCorrection(); });
    AddEditAction("actTextSearch", tr("Search"), tr("Find text"), "Ctrl+F", "find", [this] { ShowFindDialog(false); });
    AddEditAction("actTextReplace", tr("Replace"), tr("Replace text"), "Ctrl+R", "replace", [this] { ShowFindDialog(true); });
    AddEditAction("actAddTemplate", tr("Templates"), tr("Add template(s) to the casebook note"), "Alt+T", "template", [this] { AddTemplate(true); });
    AddEditAction("actMoveKeywordUp", tr("Move up"), tr("Move selected keyword up"), "Ctrl+Alt+Up", "moveup",
                  [=] { edit->MoveParaTo(edit->CurrentParagraph(), edit->CurrentParagraph() - 1); });
    AddEditAction("actMoveKeywordDown", tr("Move down"), tr("Move selected keyword down"), "Ctrl+Alt+Down", "movedown",
                  [=] { edit->MoveParaTo(edit->CurrentParagraph(), edit->CurrentParagraph() + 1); });
    AddEditAction("actTextSpellCheck", tr("Spell check"), tr("Spellcheck"), "Alt+F1", "spellcheck", [this] { CheckSpelling(); });
    AddEditAction("actTextNormal", tr("Normal"), tr("Normal"), "Shift+Alt+N", "textnormal", run(&Edit::SetTextNormal));
    AddEditAction("actTextEmpahsize", tr("Emphasize text"), tr("Emphasize text"), "Shift+Alt+F", "emphasize",
                  [=, this] { ToggleAttribute(edit->CurEmphasized, &Edit::SetTextEmphasized); });
    AddEditAction("actTextSuperScript", tr("Superscript"), tr("Raised text"), "Shift+Alt+S", "superscript",
                  [=, this] { ToggleAttribute(edit->CurSuperscript, &Edit::SetTextSuperscript); });
    AddEditAction("actTextSubScript", tr("Subscript"), tr("Lowered text"), "Shift+Alt+U", "subscript",
                  [=, this] { ToggleAttribute(edit->CurSubscript, &Edit::SetTextSubscript); });
    AddEditAction("actTextStrikeout", tr("Strikeout"), tr("Crossed over"), "Shift+Alt+O", "strikeout",
                  [=, this] { ToggleAttribute(edit->CurStrikeout, &Edit::SetTextStrikeout); });
    AddEditAction("actDeleteKeyWord", extra, extra, "Alt+Del", "delete", run(&Edit::DeleteCurrentParagraph));
    AddEditAction("actDeleteEmptyKeywords", empty, empty, "", "deleteempty", run(&Edit::DeleteAllEmptyParagraphs));
    AddEditAction("actDeleteAllKeywords", all, all, "", "deleteall", [edit] {
        if (MessageDlgHelp(tr("Do you really want to delete all paragraphs?"), mtWarning, mbYes | mbNo, {}, mbNo) == mrYes)
            edit->DeleteAllParagraphs();
    });
    AddEditAction("actUndo", tr("Undo"), tr("Undo"), "Ctrl+Z", "undo", run(&Edit::Undo));
    AddEditAction("actRedo", tr("Redo"), tr("Redo"), "", "redo", run(&Edit::Redo));
    AddEditAction("actGotoTextStart", tr("Keyword text start"), {}, "Alt+Home", "first", run(&Edit::GotoTextStart));
    AddEditAction("actGotoTextEnd", tr("Keyword text end"), {}, "Alt+End", "last", run(&Edit::GotoTextEnd));
    AddEditAction("actGotoPrevKeyword", tr("Previous keyword text start"), {}, "Alt+Up", "up", run(&Edit::GotoPrevKeyword));
    AddEditAction("actGotoNextKeyword", tr("Next keyword text start"), {}, "Alt+Down", "down", run(&Edit::GotoNextKeyword));
    AddEditAction("actGotoPrevTextPos", tr("Previous keyword text position"), {}, "Alt+Left", "left", run(&Edit::GotoPrevTextPos));
    AddEditAction("actGotoNextTextPos", tr("Next keyword text position"), {}, "Alt+Right", "right", run(&Edit::GotoNextTextPos));

    // "-" parts the groups
    const QString attributes = "actTextNormal actTextEmpahsize actTextSuperScript actTextSubScript actTextStrikeout",
                  places = "actGotoTextStart actGotoTextEnd actGotoPrevKeyword actGotoNextKeyword actGotoPrevTextPos actGotoNextTextPos";
    auto fill = [this](QWidget *target, const QString &names) {
        for (const QString &name : names.split(' '))
            if (name == "-")
                target->addAction(PopupMenu->addSeparator());
            else
                target->addAction(actions_[name]);
    };
    auto *const tbEdit = findChild<QToolBar *>("tbEdit");
    tbEdit->setToolButtonStyle(Qt::ToolButtonIconOnly);
    fill(tbEdit, "actAddTemplate - actMoveKeywordUp actMoveKeywordDown - actUndo actRedo - actDeleteKeyWord actDeleteEmptyKeywords actDeleteAllKeywords - " + attributes
                     + " - actTextSearch actTextReplace - actTextSpellCheck - " + places);
    static_cast<QToolButton *>(tbEdit->widgetForAction(actions_["actAddTemplate"]))->setToolButtonStyle(Qt::ToolButtonTextBesideIcon);
    fill(PopupMenu,
         "actMoveKeywordUp actMoveKeywordDown - actDeleteKeyWord actDeleteEmptyKeywords - actTextReplace actTextSearch "
         "actForceAutoCorrection - actTextSpellCheck - "
                        + attributes + " - " + places);
    for (const char *attribute : {"actTextEmpahsize", "actTextSuperScript", "actTextSubScript", "actTextStrikeout"})
        actions_[attribute]->setCheckable(true);
}

QAction *TfrmBookMemoEditRV::AddEditAction(const char *name, const QString &caption, const QString &hint, const char *keys,
                                           const char *icon, std::function<void()> work)
{
    QAction *const action = ui::action(name, caption, icon);
    action->setParent(this);
    const QKeySequence shortCut(QString::fromLatin1(keys));
    action->setShortcut(shortCut);
    action->setShortcutContext(Qt::WidgetWithChildrenShortcut);
    action->setToolTip((hint.isEmpty() ? caption : hint) + (shortCut.isEmpty() ? QString() : " (" + shortCut.toString(QKeySequence::NativeText) + ')'));
    addAction(action);
    on(action, &QAction::triggered, this, [this, work = std::move(work)] {
        popup_->Leave();
        work();
    });
    return actions_[name] = action;
}

// Loading and saving

void TfrmBookMemoEditRV::LoadSettings()
{
    const auto settings = TZVBookMemoSettings::Load();
    autoCorrects_ = settings.doAutoCorr;
    showButtonForKeywords_ = settings.showInputControlButtonKeywords;
    showButtonForValues_ = settings.showInputControlButtonValues;
    ZVKeyWordRVEdit->SetLevelIndent(settings.keyWordIndent);
    ZVKeyWordRVEdit->SetKeywordTextStartPos(settings.keyWordValueIndent);
    ZVKeyWordRVEdit->SetKeywordValueColor(TdmRichViewStyle::RVStyle().text[rtValue].color);
}

void TfrmBookMemoEditRV::FillChoices()
{
    LoadSettings();
    TZVFrameData &session = *GetParty()->GetFrameData();
    session.LoadModuleTerms(4, miBookMemo);
    caseBookKeywords_ = Ask(&ICaseBookMemo::GetCaseBookKeywords, GetParty()->GetCaseBookID());
    keywords_ = TAvailableKeyWords(Ask(&ICaseBookMemo::GetAvailableKeywords), caseBookKeywords_);
}

void TfrmBookMemoEditRV::InitFrame()
{
    RecordEdit::InitFrame();
    if (rows.IsEmpty())
        return;
    if (IsNew()) {
        const auto settings = TZVBookMemoSettings::Load();
        const QString name = settings.templateDialogBehaviour > 0 ? AddTemplate(settings.templateDialogBehaviour == settings.tmAsk) : QString();
        const Busy busy(this);
        record.title = settings.defaultTitleType == settings.ttNone ? QString()
            : settings.defaultTitleType == settings.ttTemplate && !name.isEmpty() ? name : settings.defaultCaption;
        ToRow(record, rows);
        rows.Post();
        bind.Show(record);
    }
    ZVKeyWordRVEdit->setFocus();
    UpdateActions();
    UpdateKeywordInfo(true);
    UpdateSmartPopup();
    if (messages_.isEmpty())
        return;
    DataChanged();
    QTimer::singleShot(0, this, [messages = std::exchange(messages_, {})] {     // when the note can be seen
        for (const QString &message : messages)
            MessageDlgDefault(message, mtInformation, mbOK);
    });
}

void TfrmBookMemoEditRV::ShowRecord()
{
    RecordEdit::ShowRecord();
    if (keepsText_)
        return;
    LoadNoteIntoEditor(record, *ZVKeyWordRVEdit, keywords_, messages_);
    ZVKeyWordRVEdit->GotoParaValueStart(0);
    ZVKeyWordRVEdit->ClearUndo();
}

bool TfrmBookMemoEditRV::ValidateBeforeSave()
{
    TZVKeyWordRVEdit &edit = *ZVKeyWordRVEdit;
    auto refuse = [&](const QString &why) {
        MessageDlgDefault(why, mtWarning, mbOK);
        edit.setFocus();
        return false;
    };
    if (!bind.FieldOf<QCheckBox>(&CaseBookMemo::draft)->isChecked())
        edit.DeleteAllEmptyParagraphs();
    if (edit.RichViewEdit->toPlainText().trimmed().isEmpty())
        return refuse(tr("Nothing to save"));
    const bool predefinedOnly = Ask(&ICaseBookMemo::GetPredefinedKeywordsOnly, GetParty()->GetCaseBookID());
    int above = 0;                      // the level of the keyword before
    for (int i = 0; i < edit.ParagraphCount(); ++i) {
        const QString keyword = edit.GetKeywordText(i);
        // One that only looks as if it stood below another would be read there for ever.
        if (edit.GetLevel(i) > above + 1) {
            edit.GotoKeywordStart(i);
            return refuse(tr("Keyword '%s' has no parent keyword!").replace("%s", keyword));
        }
        above = edit.IsKeywordParagraph(i) ? edit.GetLevel(i) : above;
        if (predefinedOnly && edit.GetTermID(i) <= 0 && !(keyword + edit.GetFreeText(i)).trimmed().isEmpty()) {
            keyword.isEmpty() ? edit.GotoParaValueStart(i) : edit.GotoKeywordEnd(i);
            return refuse(tr("You can only use predefined keywords in this casebook, keyword '%s' is invalid.\n\rYou must change this before saving.").replace("%s", keyword));
        }
    }
    return true;
}

bool TfrmBookMemoEditRV::Save()
{
    if (!ValidateBeforeSave())
        return false;
    const QScopedValueRollback keeps(keepsText_, true);
    SaveEditorToNote(*ZVKeyWordRVEdit, rows);
    // Also when it is unchanged here: a colleague may have signed the draft, and it would be none any more.
    rows.Set("Draft", bind.FieldOf<QCheckBox>(&CaseBookMemo::draft)->isChecked());
    rows.Post();
    return RecordEdit::Save();
}

bool TfrmBookMemoEditRV::MatchesCommand(const TZVModuleParamCommand &command)
{
    const bool isForNew = command.GetViewState() == vsNew || command.GetViewState() == vsNone;
    return isForNew ? IsNew() : RecordEdit::MatchesCommand(command);
}

void TfrmBookMemoEditRV::PrivateUpdate(int value)
{
    RecordEdit::PrivateUpdate(value);
    if (value == TZVBookMemoSettings::saved && IsInitialised())
        LoadSettings();
}

std::optional<bool> TfrmBookMemoEditRV::CanCopy()
{
    return ZVKeyWordRVEdit->RichViewEdit->hasFocus() ? std::optional(ZVKeyWordRVEdit->HasSelection()) : std::nullopt;
}

std::optional<bool> TfrmBookMemoEditRV::CanPaste()
{
    return ZVKeyWordRVEdit->RichViewEdit->hasFocus() ? std::optional(ZVKeyWordRVEdit->CanPaste()) : std::nullopt;
}

// Commands

QString TfrmBookMemoEditRV::AddTemplate(bool ask)
{
    TfrmBookMemo_SelectTemplate dialog(this, GetParty()->GetCaseBookID());
    if ((ask && dialog.ShowModal() != mrOk) || dialog.GetTemplateID() < 0)
        return {};
    const WaitCursor wait;
    ApplyTemplateTerms(Ask(&ICaseBookMemo::GetTemplateTerms, dialog.GetTemplateID()), *ZVKeyWordRVEdit);
    return dialog.GetTemplateName();
}

void TfrmBookMemoEditRV::ToggleAttribute(bool isSet, bool (TZVKeyWordRVEdit::*apply)())
{
    ZVKeyWordRVEdit->RichViewEdit->Update([&] {
        if (ZVKeyWordRVEdit->SetTextNormal() && !isSet)
            (ZVKeyWordRVEdit->*apply)();
    });
}

void TfrmBookMemoEditRV::ForceAutoCorrection()
{
    const TParaPos caret = ZVKeyWordRVEdit->GetCaretParaPos();
    QString word, substitute;
    int start = 0, end = 0;
    ZVKeyWordRVEdit->GetWordAt(caret.Para, caret.Offset, word, " ", start, end);
    word.truncate(caret.Offset - start);
    if (ZVKeyWordRVEdit->GetReadOnly() || word.size() != caret.Offset - start || !SessionAutoCorrection().FindSubstitute(word, substitute))
        return;
    ZVKeyWordRVEdit->RichViewEdit->Update([&] {
        ZVKeyWordRVEdit->SetParaSelection({caret.Para, start}, caret);
        ZVKeyWordRVEdit->InsertKeywordTaggedText(substitute.replace("\r\n", "\n").replace("\n", "\r\n"));
    });
}

void TfrmBookMemoEditRV::CheckSpelling()
{
    TfrmModalSpellChecker checker(this, ZVKeyWordRVEdit->RichViewEdit);
    if (checker.IsConnected())
        checker.exec();
}

void TfrmBookMemoEditRV::ShowFindDialog(bool replaces)
{
    auto finished = [this] {
        MessageDlgDefault(tr("Finished searching"), mtInformation, mbOK);
        if (find_)
            find_->activateWindow();                    // what is typed next is meant for it, not for the note behind it
    };
    auto find = [=, this](const QString &text, int options) {
        if (!ZVKeyWordRVEdit->SearchText(text, options))
            finished();
    };
    delete find_;
    find_ = new TextFindDialog(this, replaces);
    find_->OnFind = find;
    find_->OnReplace = [=, this](const QString &text, int options, const QString &with, bool all) {
        TZVKeyWordRVEdit &edit = *ZVKeyWordRVEdit;
        const auto replace = [&] {
            const TParaPos found = std::min(edit.GetParaSelection().first, edit.GetParaSelection().second);
            const TParagraph &para = edit.Paragraphs(found.Para);
            if (para.KeywordProp.TermID <= 0 || found.Offset >= para.Level + para.Keyword.size())      // not in a keyword of the list
                edit.InsertText(with);
        };
        if (!all) {
            // What the user had selected for another reason is not what he wants replaced.
            const QString selected = edit.RichViewEdit->textCursor().selectedText();
            if (selected.compare(text, options & TZVRichViewEdit::soMatchCase ? Qt::CaseSensitive : Qt::CaseInsensitive) == 0)
                replace();
            return find(text, options);
        }
        const auto [start, end] = edit.GetParaSelection();
        edit.RichViewEdit->Update([&] {
            edit.SetCaretParaPos({0, 1});
            while (edit.SearchText(text, options))
                replace();
            edit.SetParaSelection(start, end);
        });
        finished();
    };
    find_->move(ZVKeyWordRVEdit->mapToGlobal(ZVKeyWordRVEdit->rect().center()) - QPoint(150, 70));
    find_->show();
    find_->activateWindow();
}

// Nothing may be replaced in a note that lies behind that of another patient.
void TfrmBookMemoEditRV::hideEvent(QHideEvent *event)
{
    if (find_ && !event->spontaneous())
        find_->close();
    RecordEdit::hideEvent(event);
}

void TfrmBookMemoEditRV::KeyDown(int &key, Qt::KeyboardModifiers shift)
{
    if (key == Qt::Key_Space && shift == Qt::ControlModifier)
        ShowInputControl();
    else if (key == Qt::Key_Backtab && !(shift & Qt::ControlModifier))
        focusNextPrevChild(false);
    else if (key == Qt::Key_Tab && shift == Qt::ControlModifier)
        focusNextPrevChild(true);
    else {
        if (key == Qt::Key_Space && !shift && autoCorrects_)
            ForceAutoCorrection();
        return;
    }
    key = 0;
}

void TfrmBookMemoEditRV::UpdateActions()
{
    const TZVKeyWordRVEdit &edit = *ZVKeyWordRVEdit;
    const int current = edit.CurrentParagraph();
    const bool single = !edit.HasSelection();
    auto enable = [this](const char *name, bool on) { actions_[name]->setEnabled(on); };
    const bool canSet = edit.CanSetFontAttribute();
    enable("actTextNormal", canSet);
    for (const auto &[name, isSet] : {std::pair("actTextEmpahsize", edit.CurEmphasized), {"actTextSuperScript", edit.CurSuperscript},
                                      {"actTextSubScript", edit.CurSubscript},
                                      {"actTextStrikeout", edit.CurStrikeout}}) {
        enable(name, canSet);
        actions_[name]->setChecked(isSet);
    }
    enable("actMoveKeywordDown", single && current < edit.ParagraphCount() - 1);
    enable("actMoveKeywordUp", single && current > 0);
    enable("actDeleteKeyWord", single);
    enable("actUndo", edit.CanUndo());
    enable("actRedo", edit.CanRedo());
    enable("actTextSpellCheck", edit.ParagraphCount() > 1 || edit.GetParaTextLength(0) > 0);
}

// Input under the caret

void TfrmBookMemoEditRV::ShowInputControl()
{
    const TZVKeyWordRVEdit &edit = *ZVKeyWordRVEdit;
    const int current = edit.CurrentParagraph(), kind = edit.GetCaretPositionKind();
    panelState_ = ZVSlidePanel->GetPanelState();
    if (kind == pkHeading)
        ShowKeywordList(QString(edit.GetLevel(current) - 1, '\t') + edit.GetKeywordText(current), kind);
    else if (kind == pkPlainLine || kind == pkNone)
        ShowKeywordList(kind == pkNone ? QString() : edit.GetFirstLineText(current), kind);
    else if ((kind == pkValue || kind == pkTypedValue) && edit.GetTermID(current) > 0)
        popup_->ShowValueInput(GetCaretScreenRect(edit.GetKeywordTextStartPos()), TermID(edit.GetTermID(current)), edit.GetFirstLineText(current));
    if (popup_->IsOpen())
        ZVKeyWordRVEdit->SetSmartPopupVisible(false);
}

void TfrmBookMemoEditRV::ShowKeywordList(const QString &text, int kind)
{
    const TZVKeyWordRVEdit &edit = *ZVKeyWordRVEdit;
    if (edit.HasSelection())
        return;
    const QString before = text.left(edit.GetCaretParaPos().Offset - 1);        // that is what the user looks for
    const int tabs = LeadingTabs(before), term = kind == pkHeading ? std::max(edit.GetTermID(edit.CurrentParagraph()), 0) : 0;
    popup_->ShowTermList(GetCaretScreenRect(tabs * edit.LevelIndent()), keywords_.rows, TermID(term), before.trimmed(), caseBookKeywords_);
}

QRect TfrmBookMemoEditRV::GetCaretScreenRect(int left) const
{
    const QRect caret = ZVKeyWordRVEdit->GetCaretRect();
    const int margin = int(ZVKeyWordRVEdit->RichViewEdit->document()->documentMargin());
    return {ZVKeyWordRVEdit->RichViewEdit->viewport()->mapToGlobal(QPoint(left + margin, caret.y())), QSize(1, caret.height())};
}

// What is chosen takes the place of a former choice or of its own beginning. All else that stands there is text, and goes on behind it.
void TfrmBookMemoEditRV::TermSelected(const QString &name, TermID id)
{
    TZVKeyWordRVEdit &edit = *ZVKeyWordRVEdit;
    const int current = edit.CurrentParagraph(), kind = edit.GetCaretPositionKind();
    const TParaPos caret = edit.GetCaretParaPos();
    const int behind = edit.GetParaTextLength(current) - caret.Offset;
    const TKeywordProperties keyword{kvtCustom, id.value};
    const auto begins = [&](const QString &typed) { return name.startsWith(typed.trimmed(), Qt::CaseInsensitive); };
    bool isReplaced = true;
    if (kind == pkHeading) {
        const QString heading = edit.GetKeywordText(current);
        isReplaced = edit.GetTermID(current) > 0 || begins(heading);
        edit.RichViewEdit->Update([&] {
            edit.SetKeywordAndKeywordProp(current, name, &keyword, std::min(edit.GetLevel(current), caret.Offset));
            if (!isReplaced)
                edit.InsertText(heading + '\t');
        });
    } else if (kind == pkPlainLine) {
        const QString before = edit.GetFirstLineText(current).left(caret.Offset - 1);
        const int level = 1 + LeadingTabs(before);
        isReplaced = begins(before);
        edit.RichViewEdit->Update([&] {
            edit.SetParaSelection({current, 1}, {current, isReplaced ? caret.Offset : level});
            edit.InsertText({});
            edit.SetKeywordAndKeywordProp(current, name, &keyword, level);
        });
    } else {
        return;
    }
    if (isReplaced)
        edit.GotoTextStart();
    else
        edit.SetCaretParaPos({current, edit.GetParaTextLength(current) - behind});
}

void TfrmBookMemoEditRV::ValueSelected(const QString &value, bool isBesideText)
{
    TZVKeyWordRVEdit &edit = *ZVKeyWordRVEdit;
    const int current = edit.CurrentParagraph(), behind = edit.GetParaTextLength(current) - edit.GetCaretParaPos().Offset;
    if (!isBesideText)
        return edit.SetTypedFirstLineText(current, value);
    edit.RichViewEdit->Update([&] {
        edit.GotoValueStart(current);
        edit.InsertText(value);
        edit.InsertLineBreak();
        edit.SetCaretParaPos({current, edit.GetParaTextLength(current) - behind});
    });
}

// A second Ctrl+Space explains what is highlighted.
void TfrmBookMemoEditRV::PopupKeyDown(int &key, Qt::KeyboardModifiers shift)
{
    if (key != Qt::Key_Space || shift != Qt::ControlModifier)
        return;
    key = 0;
    ZVSlidePanel->SetPanelState(spFixed);
    popup_->RepeatItemChanged();
}

void TfrmBookMemoEditRV::UpdateKeywordInfo(bool forced)
{
    const int current = ZVKeyWordRVEdit->CurrentParagraph();
    const TermID id(current < ZVKeyWordRVEdit->ParagraphCount() ? std::max(ZVKeyWordRVEdit->GetTermID(current), 0) : 0);
    if (!forced && id == shownTerm_)
        return;
    shownTerm_ = id;
    if (const TzvTerm &term = FrameData()->GetTerm(id))
        rvKeywordInfo->ShowTerm(term, true);
    else
        rvKeywordInfo->ShowEditingTips();
}

void TfrmBookMemoEditRV::UpdateSmartPopup()
{
    const TZVKeyWordRVEdit &edit = *ZVKeyWordRVEdit;
    const int kind = edit.GetCaretPositionKind();
    const bool forKeyword = kind == pkHeading || kind == pkPlainLine, forValue = kind == pkValue || kind == pkTypedValue;
    const QString icon =
        forKeyword
        ? "keywords" : KeywordHelp::InputIcon(FrameData()->GetTerm(TermID(std::max(edit.GetTermID(edit.CurrentParagraph()), 0))).inputType);
    const bool on = !edit.HasSelection() && !icon.isEmpty() && ((showButtonForKeywords_ && forKeyword) || (showButtonForValues_ && forValue));
    if (on)
        edit.SmartPopupProperties()->setIcon(Icon(icon));
    ZVKeyWordRVEdit->SetSmartPopupVisible(on);
}

#include "moc_bookmemo_edit.cpp"
