#include "controls/richtext/copiedtext.h"
#include "controls/crossedout.h"
#include "core/base/guarded.h"

// "10^9" must not arrive as 109, nor a drug that was crossed out as a valid one. The signs are of the kind that every code page has.
void TellLook(QTextDocument &text)
{
    const QStringList line = CrossedOut("\n").split('\n');
    QList<std::pair<int, QString>> signs;
    for (QTextBlock block = text.begin(); block.isValid(); block = block.next()) {
        bool raised = false, struck = false;
        int end = block.position();         // of the words so far: the tab to the next cell is not crossed out
        const auto mark = [&](int start, bool isRaised, bool isStruck) {
            if (std::exchange(struck, isStruck) != isStruck)
                signs << (isStruck ? std::pair(start, line.first()) : std::pair(end, line.last()));
            if (!std::exchange(raised, isRaised) && isRaised)
                signs << std::pair(start, QString('^'));
        };
        for (auto i = block.begin(); !i.atEnd(); ++i) {
            const QTextFragment words = i.fragment();
            const QTextCharFormat format = words.charFormat();
            const QString said = words.text().trimmed();        // a line break beside it stays outside of the signs
            const int start = words.position() + int(words.text().indexOf(said));
            const bool isBlank = said.isEmpty(), isTradeMark = said == "®" || said == "™";
            mark(start, !isBlank && !isTradeMark && format.verticalAlignment() == QTextCharFormat::AlignSuperScript,
                 isBlank ? struck : format.fontStrikeOut());
            if (!isBlank)
                end = start + int(said.size());
        }
        mark(end, false, false);
    }
    QTextCursor at(&text);
    std::ranges::reverse(signs);
    for (const auto &[place, sign] : std::as_const(signs)) {
        at.setPosition(place);
        at.insertText(sign);
    }
}

namespace {
// Qt takes minutes for what is nested as deep as it is long. Browsers nest no deeper than this.
bool IsTooDeep(const QString &html)
{
    static const QRegularExpression tag("<(/?)(?!(?:br|col|hr|img|input|link|meta|wbr)\\b)[a-z]", QRegularExpression::CaseInsensitiveOption);
    int depth = 0;
    for (const QRegularExpressionMatch &match : tag.globalMatch(html))
        if (depth = match.capturedLength(1) ? std::max(depth - 1, 0) : depth + 1; depth > 600)
            return true;
    return false;
}

// A copied page may name files. They are not read.
class CopiedPage : public QTextDocument {
    QVariant loadResource(int, const QUrl &) override { return {}; }

public:
    explicit CopiedPage(QString html)
    {
        // of the ways to cross something out, Qt knows one tag and one property
        static const QRegularExpression tag("(?<=<|</)(del|strike)(?=[\\s>])", QRegularExpression::CaseInsensitiveOption);
        if (!IsTooDeep(html))
            setHtml(html.replace(tag, "s").replace("text-decoration-line:", "text-decoration:"));
    }
    bool HasLook() const        // that plain text would lose
    {
        return std::ranges::any_of(allFormats(), [](const QTextFormat &format) {
            const QTextCharFormat look = format.toCharFormat();
            return look.fontStrikeOut() || look.verticalAlignment() == QTextCharFormat::AlignSuperScript;
        });
    }
    QByteArray RTF() const { return WriteRTF(rootFrame()).replace(ownRTF, ""); }
};
}

QByteArray CopiedRTF(const QMimeData &data)
{
    // The tab behind the bullet or number of a list would lead to the next column.
    static const QRegularExpression listLabel(R"re((\{\\(?:listtext|pntext)\b[^{}]*)\\tab\b ?)re");
    const QByteArray rtf = data.data(data.hasFormat("text/rtf") ? "text/rtf" : "application/rtf");
    // A spreadsheet writes rows there that are filtered out, former doses for example, and no line through a cell. Its HTML is what was seen.
    if (data.hasHtml() && rtf.contains("\\trowd") && !data.formats().filter("sylk", Qt::CaseInsensitive).isEmpty())
        return CopiedPage(data.html()).RTF();
    if (data.hasHtml() && rtf.isEmpty())            // a web page
        if (const CopiedPage page(data.html()); page.HasLook())
            return page.RTF();
    return QString::fromLatin1(rtf).replace(listLabel, "\\1\\'20").toLatin1();
}

QString PlainText(const QMimeData &data)
{
    return data.text().replace('\v', '\n').replace('\f', '\n');
}

QString CopiedText(const QMimeData &data)
{
    const QByteArray rtf = CopiedRTF(data);
    if (rtf.isEmpty() || rtf.contains(ownRTF))
        return PlainText(data);
    RichStyleSheet sheet;
    sheet.text << RichTextStyle();
    sheet.para << RichParaStyle();
    RichDocument document(nullptr, &sheet);
    ReadRTFAsLines(rtf, document);
    TellLook(document);
    const QString text = document.toPlainText().remove(QChar::ObjectReplacementCharacter);
    return text.trimmed().isEmpty() ? PlainText(data) : text;
}

void PlainMemo::insertFromMimeData(const QMimeData *data)
{
    QMimeData plain;
    plain.setText(CopiedText(*data));
    PasteEvent paste(plain.text());
    QApplication::sendEvent(this, &paste);
    QPlainTextEdit::insertFromMimeData(&plain);
}

// What is dragged into another field stays where it was: Qt would take it out of the note, also when it is only searched for.
void PlainMemo::dropEvent(QDropEvent *e)
{
    QPlainTextEdit::dropEvent(e);
    if (e->source() != viewport())
        e->setDropAction(Qt::CopyAction);
}

void PlainLine::Paste(const QMimeData *copied)
{
    if (!copied)
        return;
    const QString words = CopiedText(*copied);
    PasteEvent paste(words);
    QApplication::sendEvent(this, &paste);
    // A move of the caret makes it a step of its own, which can be undone without what is typed before and after.
    const auto beginStep = [this](int place) {
        setCursorPosition(place ? 0 : int(text().size()));
        setCursorPosition(place);
    };
    if (!hasSelectedText())
        beginStep(cursorPosition());
    insert(words);
    beginStep(cursorPosition());
}

void PlainLine::keyPressEvent(QKeyEvent *e)
{
    if (e->matches(QKeySequence::Paste) && !isReadOnly())
        Paste(QApplication::clipboard()->mimeData());
    else
        QLineEdit::keyPressEvent(e);
}

void PlainLine::contextMenuEvent(QContextMenuEvent *e)
{
    QMenu *const menu = createStandardContextMenu();
    menu->setAttribute(Qt::WA_DeleteOnClose);
    for (QAction *const action : menu->actions())
        if (action->text().startsWith(QLineEdit::tr("&Paste"))) {
            action->disconnect(SIGNAL(triggered(bool)));
            on(action, &QAction::triggered, this, [this] { Paste(QApplication::clipboard()->mimeData()); });
        }
    menu->popup(e->globalPos());
}

// The middle button pastes what is marked, also in another program.
void PlainLine::mouseReleaseEvent(QMouseEvent *e)
{
    if (e->button() != Qt::MiddleButton || isReadOnly())
        return QLineEdit::mouseReleaseEvent(e);
    deselect();
    Paste(QApplication::clipboard()->mimeData(QClipboard::Selection));
}

void PlainLine::dropEvent(QDropEvent *e)
{
    QDragLeaveEvent leave;
    dragLeaveEvent(&leave);                 // the caret stands at the place already
    Paste(e->mimeData());
    e->setDropAction(Qt::CopyAction);
    e->accept();
}

void AllowTyping(QComboBox *choice)
{
    choice->setEditable(true);
    choice->setLineEdit(new PlainLine(choice));
    choice->setInsertPolicy(QComboBox::NoInsert);
    choice->setCompleter(nullptr);
    // Qt shows the end of a long text, and left or right stands before it.
    QObject::connect(choice->lineEdit(), &QLineEdit::textChanged, choice, [edit = choice->lineEdit()](const QString &text) {
        if (!edit->hasFocus() && edit->fontMetrics().horizontalAdvance(text) > edit->width())
            edit->setCursorPosition(0);
    });
}
