#include "controls/autocorrection.h"
#include "core/base/guarded.h"

void TZVAutoCorrection::LoadFromDataSet(Recordset entries)
{
    entries_.clear();
    for (entries.First(); !entries.Eof(); entries.Next())
        if (const QString key = entries.Text("KeySequence").trimmed().toCaseFolded(); !key.isEmpty())
            entries_[key] = entries.Text("Substitute");
}

bool TZVAutoCorrection::FindSubstitute(const QString &word, QString &substitute) const
{
    const auto entry = entries_.find(word.toCaseFolded());
    if (entry == entries_.end())
        return false;
    substitute = *entry;
    return true;
}

namespace {
QString LastWord(const QString &text)
{
    const auto first = std::find_if(text.rbegin(), text.rend(), [](QChar c) { return c.isSpace(); });
    return text.right(first - text.rbegin());
}

template<class Memo> void CorrectMemo(Memo *memo, const TZVAutoCorrection &list)
{
    QTextCursor at = memo->textCursor();
    QString substitute;
    const QString word = LastWord(at.block().text().left(at.positionInBlock()));
    if (memo->isReadOnly() || at.hasSelection() || !list.FindSubstitute(word, substitute))
        return;
    at.setPosition(at.position() - int(word.size()), QTextCursor::KeepAnchor);
    at.insertText(substitute.replace("\r\n", "\n"));
    memo->setTextCursor(at);
}

void CorrectEdit(QLineEdit *edit, const TZVAutoCorrection &list)
{
    QString substitute;
    const QString word = LastWord(edit->text().left(edit->cursorPosition()));
    if (edit->isReadOnly() || edit->hasSelectedText() || !list.FindSubstitute(word, substitute))
        return;
    substitute.replace("\r\n", " ").replace('\n', ' ');
    edit->setSelection(edit->cursorPosition() - int(word.size()), int(word.size()));
    edit->insert(substitute);
}

class KeyFilter : public QObject {
public:
    using QObject::QObject;
    bool eventFilter(QObject *edit, QEvent *event) override
    {
        if (event->type() == QEvent::KeyPress)
            guarded(edit, [&] { SessionAutoCorrection().EditKeyDown(static_cast<QWidget *>(edit), *static_cast<QKeyEvent *>(event)); });
        return false;
    }
};

bool IsWordEnd(const QKeyEvent &key)
{
    const bool ends = key.key() == Qt::Key_Space || key.key() == Qt::Key_Return || key.key() == Qt::Key_Enter;
    return ends && !(key.modifiers() & (Qt::ControlModifier | Qt::AltModifier));
}
}

void TZVAutoCorrection::EditKeyDown(QWidget *edit, const QKeyEvent &key) const
{
    if (entries_.isEmpty() || !IsWordEnd(key))
        return;
    if (auto *line = qobject_cast<QLineEdit *>(edit))
        CorrectEdit(line, *this);
    else if (auto *memo = qobject_cast<QPlainTextEdit *>(edit))
        CorrectMemo(memo, *this);
    else if (auto *text = qobject_cast<QTextEdit *>(edit))
        CorrectMemo(text, *this);
}

const TZVAutoCorrection &SessionAutoCorrection()
{
    static const TZVAutoCorrection none;
    static DateTime tryAgain;                           // each key would wait for a server that does not answer
    TZVFrameData *session = FrameData();
    if (!session)
        return none;
    if (!session->autoCorrection && Now() >= tryAgain) {
        session->autoCorrection = std::make_unique<TZVAutoCorrection>();
        try {
            session->LoadAutoCorrection();
        } catch (const std::exception &) {
            session->autoCorrection.reset();
            tryAgain = Now().AddMinutes(1);
        }
    }
    const auto *list = dynamic_cast<TZVAutoCorrection *>(session->autoCorrection.get());
    return list ? *list : none;
}

void UseAutoCorrection(QWidget *edit)
{
    static auto *filter = new KeyFilter(qApp);
    edit->installEventFilter(filter);
}
