#include "controls/richview.h"
#include "core/base/guarded.h"

namespace {
bool IsLink(const QTextCharFormat &format, const RichStyleSheet &sheet)
{
    const int style = format.intProperty(RichDocument::StyleNumber);
    return format.hasProperty(RichDocument::Jump)
        || (format.hasProperty(RichDocument::Tag) && (format.isImageFormat() || (style >= 0 && style < sheet.text.size() && sheet.text[style].jump)));
}
}

TRichView::TRichView(QWidget *parent, RichStyleSheet *sheet) : QTextEdit(parent), document_(new RichDocument(this, sheet))
{
    setDocument(document_);
    setReadOnly(true);
    setFrameStyle(QFrame::NoFrame);
    setMouseTracking(true);
    viewport()->setMouseTracking(true);
    setTextInteractionFlags(Qt::TextSelectableByMouse | Qt::TextSelectableByKeyboard);
    on(document_->documentLayout(), &QAbstractTextDocumentLayout::documentSizeChanged, this, &TRichView::PlaceControls);
    on(verticalScrollBar(), &QScrollBar::valueChanged, this, &TRichView::PlaceControls);
    on(horizontalScrollBar(), &QScrollBar::valueChanged, this, &TRichView::PlaceControls);
}

int TRichView::HeightFor(int width) const
{
    return document_->SizeFor(width - 2 * frameWidth()).height() + 2 * frameWidth();
}

QTextCharFormat TRichView::LinkAt(QPoint place) const
{
    const QPointF at(place.x() + horizontalScrollBar()->value(), place.y() + verticalScrollBar()->value());
    const int position = document_->documentLayout()->hitTest(at, Qt::ExactHit);
    if (position < 0)
        return {};
    QTextCursor cursor(document_);
    cursor.setPosition(std::min(position + 1, document_->characterCount() - 1));
    return IsLink(cursor.charFormat(), document_->Sheet()) ? cursor.charFormat() : QTextCharFormat();
}

void TRichView::mouseMoveEvent(QMouseEvent *e)
{
    QTextEdit::mouseMoveEvent(e);
    viewport()->setCursor(LinkAt(e->pos()).isValid() && !LinkAt(e->pos()).isEmpty() ? Qt::PointingHandCursor : Qt::IBeamCursor);
}

void TRichView::mousePressEvent(QMouseEvent *e)
{
    pressed_ = e->button() == Qt::LeftButton ? LinkAt(e->pos()) : QTextCharFormat();
    pressedAt_ = e->pos();
    QTextEdit::mousePressEvent(e);
}

void TRichView::mouseReleaseEvent(QMouseEvent *e)
{
    QTextEdit::mouseReleaseEvent(e);
    const QTextCharFormat link = std::exchange(pressed_, {});
    if (!link.isEmpty() && (e->pos() - pressedAt_).manhattanLength() < QApplication::startDragDistance() && LinkAt(e->pos()) == link)
        emit Jump(link.intProperty(RichDocument::Tag), link.stringProperty(RichDocument::Jump));
}

// Links can be reached without a mouse: Tab goes from one to the next, Enter follows it.
void TRichView::keyPressEvent(QKeyEvent *e)
{
    if (!isReadOnly() || (e->key() != Qt::Key_Tab && e->key() != Qt::Key_Backtab && e->key() != Qt::Key_Return && e->key() != Qt::Key_Enter))
        return QTextEdit::keyPressEvent(e);
    if (e->key() == Qt::Key_Return || e->key() == Qt::Key_Enter) {
        QTextCursor at = textCursor();
        at.setPosition(std::min(at.selectionStart() + 1, document_->characterCount() - 1));
        const QTextCharFormat format = at.charFormat();
        if (textCursor().hasSelection() && IsLink(format, document_->Sheet()))
            emit Jump(format.intProperty(RichDocument::Tag), format.stringProperty(RichDocument::Jump));
        else
            e->ignore();
        return;
    }
    QList<QPair<int, int>> links;
    for (QTextBlock block = document_->begin(); block.isValid(); block = block.next())
        for (auto i = block.begin(); !i.atEnd(); ++i)
            if (IsLink(i.fragment().charFormat(), document_->Sheet()))
                links << qMakePair(i.fragment().position(), i.fragment().length());
    const int now = textCursor().hasSelection() ? textCursor().selectionStart() : e->key() == Qt::Key_Tab ? -1 : document_->characterCount();
    const bool forward = e->key() == Qt::Key_Tab;
    if (!forward)
        std::ranges::reverse(links);
    const auto next = std::ranges::find_if(links, [&](const auto &link) { return forward ? link.first > now : link.first < now; });
    if (next == links.end()) {
        focusNextPrevChild(forward);
        return;
    }
    QTextCursor at(document_);
    at.setPosition(next->first);
    at.setPosition(next->first + next->second, QTextCursor::KeepAnchor);
    setTextCursor(at);
}

void TRichView::paintEvent(QPaintEvent *e)
{
    PlaceControls();
    QTextEdit::paintEvent(e);
}

void TRichView::PlaceControls()
{
    for (const QPointer<QWidget> &control : document_->Controls()) {
        if (!control)
            continue;
        if (control->parentWidget() != viewport())
            control->setParent(viewport());
        const QPoint place = document_->ControlRect(control).topLeft().toPoint() - QPoint(horizontalScrollBar()->value(), verticalScrollBar()->value());
        if (control->pos() != place)
            control->move(place);
        if (control->isHidden())
            control->show();
    }
}

QMimeData *TRichView::createMimeDataFromSelection() const
{
    auto *data = new QMimeData;
    const QTextCursor at = textCursor();
    data->setText(at.selection().toPlainText());
    const QByteArray rtf = WriteRTF(document_->rootFrame(), at.selectionStart(), at.selectionEnd());
    data->setData("text/rtf", rtf);
    data->setData("application/rtf", rtf);
    return data;
}
