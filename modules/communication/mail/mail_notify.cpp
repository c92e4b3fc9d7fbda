#include "modules/communication/mail/mail_notify.h"
#include "controls/layout.h"
#include "controls/style.h"
#include "controls/textfield.h"
#include "core/base/guarded.h"
#include "core/base/resources.h"
#include <QSoundEffect>

namespace {
bool IsInCell()
{
    const QWidget *field = QApplication::focusWidget();
    while (field && !qobject_cast<const QAbstractItemView *>(field->parentWidget()))
        field = field->parentWidget();
    return field;
}

class WritingPause : public QObject {
public:
    WritingPause(QObject *owner, std::function<void()> work) : QObject(owner), work_(std::move(work))
    {
        qApp->installEventFilter(this);
        timer_.start(1000, this);
    }

private:
    bool eventFilter(QObject *, QEvent *event) override
    {
        if (event->type() == QEvent::KeyPress && timer_.isActive())
            timer_.start(1000, this);
        return false;
    }
    void timerEvent(QTimerEvent *) override
    {
        if (IsInCell())             // it closes when a window opens, and what is typed next would replace what stands there
            return;
        timer_.stop();
        deleteLater();
        guarded(parent(), work_);
    }

    const std::function<void()> work_;
    QBasicTimer timer_;
};
}

void InPauseOfWriting(QObject *owner, std::function<void()> work)
{
    if (const QWidget *const field = QApplication::focusWidget(); field && field->testAttribute(Qt::WA_InputMethodEnabled))
        new WritingPause(owner, std::move(work));
    else
        work();
}

QStringList SoundAliases()
{
    QStringList aliases;
    if (const QString folder = ResourceFile("sounds"); !folder.isEmpty())
        for (const QFileInfo &file : QDir(folder).entryInfoList({"*.wav"}, QDir::Files | QDir::CaseSensitive))
            aliases << file.completeBaseName();
    return aliases;
}

void PlaySoundAlias(const QString &alias)
{
    if (!SoundAliases().contains(alias))
        return;
    static QPointer<QSoundEffect> player;
    if (!player) {
        player = new QSoundEffect(qApp);
        on(qApp, &QCoreApplication::aboutToQuit, qApp, [] { delete player; });      // while the sound system is still there
    }
    player->setSource(QUrl::fromLocalFile(ResourceFile("sounds/" + alias + ".wav")));
    player->play();
}

TfrmNotifyPopUp::TfrmNotifyPopUp(QWidget *owner, bool mayOpen) : TZVStoredPosForm(owner, "frmNotifyPopUp")
{
    using namespace ui;
    setWindowTitle(tr("ZRK Message"));
    setWindowFlags(Qt::Dialog | Qt::CustomizeWindowHint | Qt::WindowTitleHint | Qt::WindowStaysOnTopHint);
    useStoredSize = false;
    auto *const image = new QLabel;
    image->setPixmap(Icon("mail").pixmap(32));
    QPushButton *const btnOpen = button("btnOpen", tr("Open"));
    btnOpen->setEnabled(mayOpen);
    auto *const text = new QLabel(tr("You have new message"));
    text->setMinimumWidth(241);
    setLayout(column(row(image, text), ButtonRow({.okName = "btnOk", .cancelName = nullptr, .helpName = nullptr, .beforeHelp = {btnOpen}})));
    on(btnOpen, &QPushButton::clicked, this, [this] { done(mrYes); });
    if (QWidget *const field = QApplication::focusWidget(); IsTextField(field)) {
        writing_ = field->window();
        setFocusPolicy(Qt::StrongFocus);        // and not a button
        setAttribute(Qt::WA_InputMethodEnabled);        // letters that take two keys, such as "é"
        setFocus();
    }
}

// Who writes goes on writing. The window took a word out of his text, and the blank behind it closed the message unread. Esc closes it.
// Nothing is answered behind it, though: Enter in a field of one line would press the "OK" of its dialog, a blank a button that Tab has reached.
bool TfrmNotifyPopUp::event(QEvent *event)
{
    QWidget *const field = writing_ ? writing_->focusWidget() : nullptr;
    if (event->type() == QEvent::InputMethod && IsTextField(field))
        return QCoreApplication::sendEvent(field, event);
    const bool isKey = event->type() == QEvent::KeyPress || event->type() == QEvent::KeyRelease;
    const int key = isKey ? static_cast<QKeyEvent *>(event)->key() : 0;
    if (!isKey || !field || key == Qt::Key_Escape)
        return TZVStoredPosForm::event(event);
    const bool hasLines = qobject_cast<QTextEdit *>(field) || qobject_cast<QPlainTextEdit *>(field);
    if (IsTextField(field) && (hasLines || (key != Qt::Key_Return && key != Qt::Key_Enter)))
        QCoreApplication::sendEvent(field, event);
    return true;
}

#include "moc_mail_notify.cpp"
