#include "controls/basics.h"
#include "controls/paint.h"
#include "controls/style.h"

TZVHyperLinkLabel::TZVHyperLinkLabel(QWidget *parent) : QLabel(parent)
{
    setTextFormat(Qt::PlainText);
}

void TZVHyperLinkLabel::SetHtmlATag(const QString &text)
{
    static const QRegularExpression anchor("<a\\b[^>]*?\\bhref\\s*=\\s*(?:\"([^\"]*)\"|'([^']*)'|([^\\s>]+))[^>]*>(.*?)</a>",
                                           QRegularExpression::CaseInsensitiveOption | QRegularExpression::DotMatchesEverythingOption);
    auto plain = [](const QString &html) { return QTextDocumentFragment::fromHtml(html).toPlainText().trimmed(); };
    const QRegularExpressionMatch match = anchor.match(text);
    url_.clear();
    caption_ = text.trimmed();
    if (match.hasMatch()) {
        url_ = plain(match.captured(1) + match.captured(2) + match.captured(3));
        caption_ = plain(match.captured(4));
        if (caption_.isEmpty())
            caption_ = url_;
        if (!QStringList({"http", "https", "mailto"}).contains(QUrl(url_).scheme().toLower()))
            url_.clear();               // no register may start a program here
    }
    const bool link = !url_.isEmpty();
    QFont drawn = font();
    drawn.setUnderline(link);
    setFont(drawn);
    setForegroundRole(link ? QPalette::Link : QPalette::NoRole);
    setCursor(link ? Qt::PointingHandCursor : Qt::ArrowCursor);
    setFocusPolicy(link ? Qt::TabFocus : Qt::NoFocus);
    setText(caption_);
}

void TZVHyperLinkLabel::mouseReleaseEvent(QMouseEvent *event)
{
    if (event->button() == Qt::LeftButton && rect().contains(event->pos()) && !url_.isEmpty())
        emit Click();
}

void TZVHyperLinkLabel::keyPressEvent(QKeyEvent *event)
{
    if ((event->key() == Qt::Key_Return || event->key() == Qt::Key_Enter || event->key() == Qt::Key_Space) && !url_.isEmpty())
        emit Click();
    else
        QLabel::keyPressEvent(event);
}

void TZVHyperLinkLabel::paintEvent(QPaintEvent *event)
{
    QLabel::paintEvent(event);
    if (hasFocus()) {
        QPainter painter(this);
        PaintBox(&painter, rect(), {}, Look().accent, 3, 1.5);
    }
}

namespace {
// Where the words of a text begin and end.
std::vector<std::pair<int, int>> Words(const QString &text)
{
    std::vector<std::pair<int, int>> words;
    static const QRegularExpression word("\\S+");
    for (auto match = word.globalMatch(text); match.hasNext();) {
        const auto next = match.next();
        words.emplace_back(next.capturedStart(), next.capturedEnd());
    }
    return words;
}
}

TzvCanvasEdit::TzvCanvasEdit(QWidget *parent) : QLineEdit(parent)
{
    connect(this, &QLineEdit::textChanged, this, &TzvCanvasEdit::Change);
}

void TzvCanvasEdit::SetMarkWordStart(int word)
{
    if (word == start_)
        return;
    start_ = word;
    update();
    emit Change();
}

void TzvCanvasEdit::SetMarkWordCount(int count)
{
    if (count == count_)
        return;
    count_ = count;
    update();
    emit Change();
}

void TzvCanvasEdit::Toggle(int position)
{
    const auto words = Words(text());
    for (int i = 0; i < int(words.size()); ++i) {
        if (position < words[i].first || position > words[i].second)
            continue;
        const int word = i + 1;
        if (count_ && word == start_ + count_) {
            ++count_;                   // a double name
        } else {
            const bool marked = word >= start_ && word < start_ + count_;
            start_ = marked ? 0 : word;
            count_ = marked ? 0 : 1;
        }
        update();
        emit Change();
        return;
    }
}

void TzvCanvasEdit::mousePressEvent(QMouseEvent *event)
{
    if (event->modifiers() == Qt::ControlModifier && event->button() == Qt::LeftButton && !isReadOnly())
        Toggle(cursorPositionAt(event->pos()));
    else
        QLineEdit::mousePressEvent(event);
}

void TzvCanvasEdit::keyPressEvent(QKeyEvent *event)
{
    if (event->key() == Qt::Key_Space && event->modifiers() == Qt::ControlModifier && !isReadOnly())
        Toggle(cursorPosition());
    else
        QLineEdit::keyPressEvent(event);
}

void TzvCanvasEdit::paintEvent(QPaintEvent *event)
{
    QLineEdit::paintEvent(event);
    const auto words = Words(text());
    if (count_ < 1 || start_ < 1 || start_ > int(words.size()))
        return;
    const int last = std::min<int>(start_ + count_ - 1, int(words.size()));
    // The text scrolls with the caret, whose place is known.
    const int origin = cursorRect().center().x() - fontMetrics().horizontalAdvance(text().left(cursorPosition()));
    auto at = [&](int position) { return std::clamp(origin + fontMetrics().horizontalAdvance(text().left(position)), 4, width() - 4); };
    const int from = at(words[start_ - 1].first), to = at(words[last - 1].second);
    QPainter(this).fillRect(QRect(from, height() - 5, to - from, 2), Look().accent);
}

TZVScrollBox::TZVScrollBox(QWidget *parent) : QScrollArea(parent)
{
    connect(horizontalScrollBar(), &QScrollBar::valueChanged, this, &TZVScrollBox::HorzScroll);
    connect(verticalScrollBar(), &QScrollBar::valueChanged, this, &TZVScrollBox::VertScroll);
}
