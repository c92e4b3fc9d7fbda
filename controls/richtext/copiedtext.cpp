#include "controls/richtext/copiedtext.h"
#include "controls/crossedout.h"

// "10^9" must not arrive as 109, nor a drug that was crossed out as a valid one. The signs are of the kind that every code page has.
void TellLook(QTextDocument &text)
{
    const QStringList line = CrossedOut("\n").split('\n');
    QList<std::pair<int, QString>> signs;
    for (QTextBlock block = text.begin(); block.isValid(); block = block.next()) {
        bool raised = false, struck = false;
        int end = block.position();
        const auto mark = [&](bool isRaised, bool isStruck) {
            if (std::exchange(struck, isStruck) != isStruck)
                signs << std::pair(end, isStruck ? line.first() : line.last());
            if (!std::exchange(raised, isRaised) && isRaised)
                signs << std::pair(end, QString('^'));
        };
        for (auto i = block.begin(); !i.atEnd(); ++i) {
            const QTextCharFormat format = i.fragment().charFormat();
            const bool isBlank = i.fragment().text().trimmed().isEmpty();
            mark(!isBlank && format.verticalAlignment() == QTextCharFormat::AlignSuperScript, isBlank ? struck : format.fontStrikeOut());
            end = i.fragment().position() + i.fragment().length();
        }
        mark(false, false);
    }
    QTextCursor at(&text);
    std::ranges::reverse(signs);
    for (const auto &[place, sign] : std::as_const(signs)) {
        at.setPosition(place);
        at.insertText(sign);
    }
}

QByteArray CopiedRTF(const QMimeData &data)
{
    // The tab behind the bullet or number of a list would lead to the next column.
    static const QRegularExpression listLabel(R"re((\{\\(?:listtext|pntext)\b[^{}]*)\\tab\b ?)re");
    return QString::fromLatin1(data.data(data.hasFormat("text/rtf") ? "text/rtf" : "application/rtf")).replace(listLabel, "\\1\\'20").toLatin1();
}

QString CopiedText(const QMimeData &data)
{
    const QByteArray rtf = CopiedRTF(data);
    if (rtf.isEmpty() || rtf.contains(ownRTF))
        return data.text();
    RichStyleSheet sheet;
    sheet.text << RichTextStyle();
    sheet.para << RichParaStyle();
    RichDocument document(nullptr, &sheet);
    ReadRTFAsLines(rtf, document);
    TellLook(document);
    const QString text = document.toPlainText().remove(QChar::ObjectReplacementCharacter);
    return text.trimmed().isEmpty() ? data.text() : text;
}

void PlainMemo::insertFromMimeData(const QMimeData *data)
{
    QMimeData plain;
    plain.setText(CopiedText(*data));
    QPlainTextEdit::insertFromMimeData(&plain);
}
