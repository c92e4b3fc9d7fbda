#include "modules/journal/spellchecker.h"
#include "controls/layout.h"
#include "core/base/msgdialogs.h"

TfrmModalSpellChecker::TfrmModalSpellChecker(QWidget *owner, TZVRichViewEdit *note, std::unique_ptr<Spelling> spelling)
    : TZVStoredPosForm(owner), note_(note), spelling_(std::move(spelling)), caret_(note->GetCaret()), at_(note->document()), end_(note->document()),
      back_(note->textCursor())
{
    using namespace ui;
    setWindowTitle(tr("Spellcheck"));
    helpContext = HelpContext(5003);
    if (!IsConnected())
        MessageDlgDefault(tr("Can not connect to Microsoft Word"), mtError, mbOK);
    const bool all = caret_.anchor == caret_.position;
    at_.setPosition(all ? 0 : caret_.From());
    end_.setPosition(all ? note->document()->characterCount() - 1 : caret_.To());

    RichViewEdit1 = new TZVRichViewEdit(nullptr, &note->Document().Sheet());
    RichViewEdit1->setObjectName("RichViewEdit1");
    RichViewEdit1->setFrameStyle(QFrame::StyledPanel);
    RichViewEdit1->setTabChangesFocus(true);
    RichViewEdit1->setFixedHeight(96);
    ListBox1 = new QListWidget;
    ListBox1->setObjectName("ListBox1");
    ListBox1->setMinimumSize(260, 120);
    btnChange = button("btnChange", tr("&Change"));
    auto *const btnIgnore = button("btnIgnore", tr("&Ignore"));
    auto *const btnIgnoreAll = button("btnIgnoreAll", tr("Ignore &all"));
    auto *const add = button("ZVButton3", tr("&Add"));
    auto *const btncancel = button("btncancel", tr("Cancel"));
    Button1 = button("Button1", tr("OK"));

    auto *const lists = new QHBoxLayout;
    lists->addWidget(ListBox1, 1);
    lists->addLayout(column(btnChange, btnIgnore, btnIgnoreAll, add, stretch()));
    lists->itemAt(1)->layout()->setContentsMargins(0, 0, 0, 0);
    auto *const word = new QLabel(tr("&Not in the thesaurus:")), *const suggestions = new QLabel(tr("&Suggestions:"));
    word->setBuddy(RichViewEdit1);
    suggestions->setBuddy(ListBox1);
    Panel1 = new QWidget;
    Panel1->setLayout(column(word, RichViewEdit1, suggestions, lists, buttons(btncancel)));
    Panel2 = new QWidget;
    Panel2->setLayout(column(tr("Spellchecking is done."), stretch(), buttons(Button1)));
    Panel2->hide();
    for (QWidget *panel : {Panel1, Panel2})             // the dialog has its own
        panel->layout()->setContentsMargins(0, 0, 0, 0);
    setLayout(column(Panel1, Panel2));

    on(btnChange, &QPushButton::clicked, this, &TfrmModalSpellChecker::Change);
    on(btnIgnore, &QPushButton::clicked, this, [this] { Leave([] {}); });
    on(btnIgnoreAll, &QPushButton::clicked, this, [this] { Leave([this] { spelling_->Ignore(word_.text); }); });
    on(add, &QPushButton::clicked, this, [this] { Leave([this] { spelling_->Add(word_.text); }); });
    on(btncancel, &QPushButton::clicked, this, &QDialog::reject);
    on(Button1, &QPushButton::clicked, this, &QDialog::accept);
    on(ListBox1, &QListWidget::itemSelectionChanged, this, [this] {
        typed_ = false;
        UpdateButtons();
    });
    on(ListBox1, &QListWidget::itemDoubleClicked, this, &TfrmModalSpellChecker::Change);
    btnChange->setDefault(true);
    on(RichViewEdit1, &TZVRichViewEdit::OnChange, this, [this] {
        if (filling_)
            return;
        edited_ = typed_ = true;
        UpdateButtons();
    });
    RichViewEdit1->OnKeyDown = [this](int &key, Qt::KeyboardModifiers) {
        if (key != Qt::Key_Return && key != Qt::Key_Enter)
            return;
        key = 0;
        if (btnChange->isEnabled())
            Change();
    };
}

TfrmModalSpellChecker::~TfrmModalSpellChecker()
{
    note_->SetCaret({back_.anchor(), back_.position()});
}

void TfrmModalSpellChecker::showEvent(QShowEvent *e)
{
    QDialog::showEvent(e);
    if (!std::exchange(started_, true))
        QMetaObject::invokeMethod(this, [this] { guarded(this, [this] { GetStarted(); }); }, Qt::QueuedConnection);
}

void TfrmModalSpellChecker::GetStarted()
{
    if (!spelling_->DetectLanguage(note_->toPlainText())) {
        MessageDlgDefault(tr("Unable to detect language"), mtInformation, mbOK);
        return reject();
    }
    setWindowTitle(tr("Spellcheck") + " : " + spelling_->Language());
    LoadNextItemForSpellCheck();
}

void TfrmModalSpellChecker::LoadNextItemForSpellCheck()
{
    std::optional<Spelling::Word> found;
    for (const RichItem &item : note_->Items())
        if (item.position + item.Length() > at_.position() && item.position < end_.position()) {
            found = spelling_->FindMisspelt(item.text, std::max(0, at_.position() - item.position));
            if (found) {
                item_ = item;
                break;
            }
        }
    if (!found || item_.position + found->start >= end_.position())
        return ShowDone();
    word_ = *found;
    const TZVRichViewEdit::Caret place{item_.position + word_.start, item_.position + word_.end};
    note_->SetCaret(place);
    note_->ensureCursorVisible();
    at_.setPosition(place.anchor);

    filling_ = true;
    RichItem shown = item_;
    shown.paraStart = true;
    shown.lineBreak = false;
    shown.para = 0;
    RichViewEdit1->ReplaceParagraphs(0, RichViewEdit1->document()->blockCount(), {shown});
    RichViewEdit1->ClearUndo();
    RichViewEdit1->SetCaret({word_.start, word_.end});
    RichViewEdit1->setFocus();
    from_ = to_ = QTextCursor(RichViewEdit1->document());
    from_.setKeepPositionOnInsert(true);
    from_.setPosition(word_.start);
    to_.setPosition(word_.end);
    // None is chosen before the user does: Enter must not make another drug of one that no dictionary knows.
    ListBox1->clear();
    ListBox1->addItems(spelling_->Suggestions(word_.text));
    filling_ = edited_ = typed_ = false;
    UpdateButtons();
}

void TfrmModalSpellChecker::UpdateButtons()
{
    btnChange->setEnabled(typed_ || !ListBox1->selectedItems().isEmpty());
}

void TfrmModalSpellChecker::ShowDone()
{
    Panel1->hide();
    Panel2->show();
    Button1->setDefault(true);
    Button1->setFocus();
    layout()->activate();
    resize(width(), sizeHint().height());
}

// What was typed in the dialog takes the place of the item. It is one run of text: line ends and tabs would change the note's keywords.
int TfrmModalSpellChecker::WriteBackItem()
{
    const auto inOneRun = [](QString text) { return text.replace(QRegularExpression("[\\n\\t]+"), " "); };
    const QString &before = item_.text, now = inOneRun(RichViewEdit1->toPlainText());
    // Only what differs is exchanged: the caret that is brought back at the end stays where it was.
    const int least = int(std::min(before.size(), now.size()));
    int first = 0, last = 0;
    while (first < least && before[first] == now[first])
        ++first;
    while (first + last < least && before[before.size() - 1 - last] == now[now.size() - 1 - last])
        ++last;
    note_->Update([&] {
        note_->SetCaret({item_.position + first, item_.position + int(before.size()) - last});
        note_->Insert({RichItem{.text = now.mid(first, now.size() - last - first), .style = item_.style, .tag = item_.tag}});
    });
    return item_.position + int(inOneRun(RichViewEdit1->toPlainText().left(to_.position())).size());
}

// The text is checked again from the word on.
void TfrmModalSpellChecker::Change()
{
    if (!typed_) {
        if (ListBox1->selectedItems().isEmpty())
            return;
        filling_ = true;
        RichViewEdit1->SetCaret({from_.position(), to_.position()});
        RichViewEdit1->Insert({RichItem{.text = ListBox1->currentItem()->text(), .style = item_.style, .tag = item_.tag}});
        filling_ = false;
    }
    WriteBackItem();
    at_.setPosition(item_.position + word_.start);
    LoadNextItemForSpellCheck();
}

// Goes on behind the word. What was typed meanwhile is kept.
void TfrmModalSpellChecker::Leave(std::function<void()> word)
{
    word();
    at_.setPosition(edited_ ? WriteBackItem() : item_.position + word_.end);
    LoadNextItemForSpellCheck();
}
