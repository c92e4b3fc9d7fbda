#include "core/base/msgdialogs.h"
#include "core/base/warned.h"

namespace {
int warningsShown = 0;

struct Button {
    TMsgDlgButton button;
    TModalResult result;
    QMessageBox::StandardButton standard;
};
// In the order in which the harmless answer is looked for.
constexpr Button allButtons[] = {
    {mbCancel, mrCancel, QMessageBox::Cancel}, {mbAbort, mrAbort, QMessageBox::Abort}, {mbNo, mrNo, QMessageBox::No},
    {mbOK, mrOk, QMessageBox::Ok}, {mbRetry, mrRetry, QMessageBox::Retry}, {mbYes, mrYes, QMessageBox::Yes},
};

Answerer &CurrentAnswerer()
{
    static Answerer answerer;
    return answerer;
}

std::function<void(HelpContext)> &HelpViewer()
{
    static std::function<void(HelpContext)> viewer;
    return viewer;
}

// A long text scrolls: a box that is larger than the screen would have its buttons outside.
void MakeScroll(QMessageBox &box)
{
    auto *const text = new QPlainTextEdit(box.text());
    text->setReadOnly(true);
    text->setMinimumSize(560, 400);
    auto *const label = box.findChild<QLabel *>("qt_msgbox_label");
    delete box.layout()->replaceWidget(label, text);
    label->hide();
    box.setText({});
}

// A question comes up where the user may not expect one, and is answered by nobody who has not seen it, nor by what he goes on writing: keys count after
// half a second without any. Letters do only with Alt: the "y" of the next word would be "Yes", and the text would be gone. Esc is harmless at once.
class QuestionBox : public QMessageBox {
public:
    using QMessageBox::QMessageBox;

protected:
    void showEvent(QShowEvent *event) override
    {
        wrote_.start();
        windowHandle()->installEventFilter(this);
        QMessageBox::showEvent(event);
    }
    // The window gets each key first, and before that is asked about its shortcuts.
    bool eventFilter(QObject *, QEvent *event) override
    {
        constexpr int glance = 500;
        if (event->type() != QEvent::ShortcutOverride && event->type() != QEvent::KeyPress)
            return false;
        const auto &key = *static_cast<QKeyEvent *>(event);
        const bool isWriting = key.text() > " " && !(key.modifiers() & (Qt::AltModifier | Qt::ControlModifier | Qt::MetaModifier));
        if (key.key() == Qt::Key_Escape || (!isWriting && wrote_.elapsed() >= glance))
            return false;
        wrote_.start();
        event->accept();
        return true;
    }

private:
    QElapsedTimer wrote_;
};

TModalResult ShowBox(const Question &question)
{
    constexpr QMessageBox::Icon icons[] = {QMessageBox::Warning, QMessageBox::Critical, QMessageBox::Information, QMessageBox::Question,
                                           QMessageBox::NoIcon};
    // The window in front can close by itself meanwhile, as a notice does, and then deletes the question.
    const QPointer<QMessageBox> box = new QuestionBox(
        icons[question.type], question.caption.isEmpty() ? QGuiApplication::applicationDisplayName() : question.caption,
        QString(question.text).replace("\r\n", "\n"), QMessageBox::NoButton, QApplication::activeWindow());
    const auto done = qScopeGuard([&] { delete box; });
    box->setTextFormat(Qt::PlainText);
    box->setWindowModality(Qt::ApplicationModal);
    for (const Button &b : allButtons) {
        if (!(question.buttons & b.button))
            continue;
        box->addButton(b.standard);
        if (b.button == question.defaultButton)
            box->setDefaultButton(b.standard);
        if (b.result == question.Harmless())
            box->setEscapeButton(b.standard);
    }
    if (question.help.value > 0) {
        QPushButton *const help = box->addButton(QMessageBox::Help);
        QObject::connect(new QShortcut(QKeySequence::HelpContents, box), &QShortcut::activated, help, &QPushButton::click);
    }
    constexpr int width = 400;          // of the text in the box
    if (const QFontMetrics letters = box->fontMetrics();
        letters.boundingRect(0, 0, width, 0, Qt::TextWrapAnywhere, box->text()).height() > 25 * letters.lineSpacing())
        MakeScroll(*box);
    int pressed = box->exec();
    while (box && pressed == QMessageBox::Help) {
        ShowHelpTopic(question.help);
        pressed = box ? box->exec() : 0;
    }
    const auto *found = std::ranges::find(allButtons, pressed, [](const Button &b) { return int(b.standard); });
    return found == std::end(allButtons) ? question.Harmless() : found->result;
}
}

TModalResult Question::Harmless() const
{
    const auto *found = std::ranges::find_if(allButtons, [this](const Button &b) { return bool(buttons & b.button); });
    return found == std::end(allButtons) ? mrCancel : found->result;
}

TModalResult MessageDlgCaption(const QString &caption, const QString &text, TMsgDlgType type, TMsgDlgButtons buttons, HelpContext help,
                               TMsgDlgButton defaultButton)
{
    const Question question{caption, text, type, buttons ? buttons : TMsgDlgButtons(mbOK), help, defaultButton};
    const TModalResult answer = CurrentAnswerer() ? CurrentAnswerer()(question) : ShowBox(question);
    warningsShown += type != mtInformation && answer == question.Harmless();
    return answer;
}

TModalResult MessageDlgHelp(const QString &text, TMsgDlgType type, TMsgDlgButtons buttons, HelpContext help, TMsgDlgButton defaultButton)
{
    return MessageDlgCaption({}, text, type, buttons, help, defaultButton);
}

TModalResult MessageDlgDefault(const QString &text, TMsgDlgType type, TMsgDlgButtons buttons)
{
    return MessageDlgHelp(text, type, buttons, HelpContext(), buttons & mbOK ? mbOK : buttons & mbYes ? mbYes : mbRetry);
}

int WarningsShown() { return warningsShown; }

Answerer SetAnswerer(Answerer answerer)
{
    return std::exchange(CurrentAnswerer(), std::move(answerer));
}

void ShowHelpTopic(HelpContext help)
{
    if (HelpViewer())
        HelpViewer()(help);
}

void SetHelpViewer(std::function<void(HelpContext)> viewer)
{
    HelpViewer() = std::move(viewer);
}
