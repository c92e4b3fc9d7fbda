#include "controls/richtext/richview.h"
#include "controls/crossedout.h"
#include "controls/richtext/copiedtext.h"
#include "core/base/guarded.h"

namespace {
bool IsLink(const QTextCharFormat &format, const RichStyleSheet &sheet)
{
    const int style = format.intProperty(RichDocument::StyleNumber);
    return format.hasProperty(RichDocument::Jump)
        || (format.hasProperty(RichDocument::Tag) && (format.isImageFormat() || (style >= 0 && style < sheet.text.size() && sheet.text[style].jump)));
}

// A copied part of a table can begin within a row. Without the cells before it, its days would stand above the results of the next ones.
int CellsBefore(const QTextCursor &selection)
{
    QTextCursor start(selection);
    start.setPosition(selection.selectionStart());
    const QString text = start.block().text(), rest = text.mid(start.positionInBlock()).section(QChar::LineSeparator, 0, 0);
    const bool isPartOfTable = !selection.hasComplexSelection() && rest.contains('\t') && selection.selectionEnd() > start.position() + rest.size();
    return isPartOfTable ? int(text.left(start.positionInBlock()).section(QChar::LineSeparator, -1).count('\t')) : 0;
}

QString PlainText(const QTextCursor &selection, const RichStyleSheet &sheet)
{
    const auto nameOf = [&](const QTextBlock &block) { return sheet.para.value(block.blockFormat().intProperty(RichDocument::StyleNumber)).name; };
    QTextDocument text;
    QTextCursor at(&text);
    at.insertFragment(selection.selection());
    // The first paragraph of a copied part has lost its style.
    QTextCursor start(selection);
    start.setPosition(selection.selectionStart());
    at.setPosition(0);
    at.setBlockFormat(start.blockFormat());
    at.insertText(QString(CellsBefore(selection), '\t'));
    // The tabs by which the casebook indents a name would lead its results below the next day.
    for (QTextBlock block = text.begin(); block.isValid(); block = block.next())
        if (block.blockFormat().intProperty(RichDocument::StyleNumber) == rpSubKeyword)
            for (at = QTextCursor(block); text.characterAt(at.position()) == '\t'; at.insertText("  "))
                at.deleteChar();
    // What belongs to a keyword stands behind it, also where it is too long for its column, and so do the rows below its results: on lines of their
    // own they would begin below the day before. A table without a keyword, or that begins below it, keeps its lines.
    const auto isHeading = [&](const QTextBlock &block) { return nameOf(block).startsWith("KeyWordName"); };
    const auto isOfKeyword = [&](const QTextBlock &block) { return nameOf(block) == "KeyWordInfo" || nameOf(block) == "KeyWordValue"; };
    const auto isTooLong = [&](const QTextBlock &block) { return isHeading(block) && !block.blockFormat().hasProperty(RichDocument::JoinedPara) && isOfKeyword(block.next()); };
    QTextBlock above = start.block();
    while (isOfKeyword(above))
        above = above.previous();
    bool isRow = isHeading(above) && (isTooLong(above) ? above.next().text().contains('\t') : above.text().count('\t') > 1);
    for (QTextBlock block = text.begin(); block.isValid(); block = block.next()) {
        if (isTooLong(block)) {
            at.setPosition(block.position() + block.length() - 1);
            at.deleteChar();
            at.insertText("\t");
        }
        if (isHeading(block) && block != text.begin())
            isRow = block.text().count('\t') > 1;
        else if (isRow && isOfKeyword(block) && block.text().contains('\t'))
            QTextCursor(block).insertText("\t");
    }
    // In the casebook that is read, the results stand in a cell beside their label.
    int firstRow, rows, firstColumn, columns;
    selection.selectedTableCells(&firstRow, &rows, &firstColumn, &columns);
    const bool hasLabels = columns != 1;            // results without them have a line each
    // a picture beside results is no label
    const auto isLabel = [](QChar end) { return end.isPrint() && !end.isSpace() && end != QChar::ObjectReplacementCharacter; };
    for (QTextBlock block = text.begin(); block.isValid() && hasLabels; block = block.next()) {
        if (constexpr QChar beginOfCell(0xfdd0); block.position() && text.characterAt(block.position() - 1) == beginOfCell)
            isRow = nameOf(block) == "KeyWordInfo_Journal" && block.text().contains('\t') && isLabel(text.characterAt(block.position() - 2));
        else if (isRow && nameOf(block) == "KeyWordInfo_Journal" && block.text().contains('\t'))
            QTextCursor(block).insertText("\t");
    }
    TellLook(text);
    // A row of results stays behind its label: on a line of its own it would begin a column too early, below another day. Each cell of a
    // table begins with the first of these signs; asking the table of a copied part for its cells writes beyond its memory.
    // Remarks and rows without a label can stand below the results, but a cell with other rows is a table of its own.
    static const QRegularExpression row("([^\\t\\s\\x{fdd0}\\x{fdd1}\\x{fffc}])\\x{fdd0}(?=[^\\x{2028}\\x{2029}\\x{fdd0}\\x{fdd1}]*\\t[^\\x{2028}\\x{2029}\\x{fdd0}\\x{fdd1}]*"
                                        "(?:[\\x{2028}\\x{2029}](?:\\t[^\\x{2028}\\x{2029}\\x{fdd0}\\x{fdd1}]*|[^\\t\\x{2028}\\x{2029}\\x{fdd0}\\x{fdd1}]*))*+[\\x{fdd0}\\x{fdd1}])");
    QString plain = text.toPlainText();
    for (auto found = row.globalMatch(text.toRawText()); hasLabels && found.hasNext();)
        plain[found.next().capturedEnd() - 1] = '\t';
    return plain.remove(QChar::ObjectReplacementCharacter);
}
}

TRichView::TRichView(QWidget *parent, RichStyleSheet *sheet) : QTextEdit(parent), document_(new RichDocument(this, sheet))
{
    setDocument(document_);
    installEventFilter(this);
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

void TRichView::keyPressEvent(QKeyEvent *e)
{
    if (!isReadOnly() || (e->key() != Qt::Key_Return && e->key() != Qt::Key_Enter))
        return QTextEdit::keyPressEvent(e);
    QTextCursor at = textCursor();
    at.setPosition(std::min(at.selectionStart() + 1, document_->characterCount() - 1));
    const QTextCharFormat format = at.charFormat();
    if (textCursor().hasSelection() && IsLink(format, document_->Sheet()))
        emit Jump(format.intProperty(RichDocument::Tag), format.stringProperty(RichDocument::Jump));
    else
        e->ignore();
}

// Links can be reached without a mouse: Tab goes from one to the next before it leaves the text, Enter follows it.
bool TRichView::focusNextPrevChild(bool forward)
{
    if (!isReadOnly() || !hasFocus())
        return QTextEdit::focusNextPrevChild(forward);
    QList<QPair<int, int>> links;
    for (QTextBlock block = document_->begin(); block.isValid(); block = block.next())
        for (auto i = block.begin(); !i.atEnd(); ++i)
            if (IsLink(i.fragment().charFormat(), document_->Sheet()))
                links << qMakePair(i.fragment().position(), i.fragment().length());
    const int now = textCursor().hasSelection() ? textCursor().selectionStart() : forward ? -1 : document_->characterCount();
    if (!forward)
        std::ranges::reverse(links);
    const auto next = std::ranges::find_if(links, [&](const auto &link) { return forward ? link.first > now : link.first < now; });
    if (next == links.end()) {
        QTextCursor at = textCursor();
        at.clearSelection();
        setTextCursor(at);
        return QTextEdit::focusNextPrevChild(forward);
    }
    QTextCursor at(document_);
    at.setPosition(next->first);
    at.setPosition(next->first + next->second, QTextCursor::KeepAnchor);
    setTextCursor(at);
    return true;
}

void TRichView::Clear()
{
    PlaceControls();                                // so that even those never shown are known
    document_->Clear();
    PlaceControls();
}

void TRichView::SetCrossedOut(bool on)
{
    crossedOut_ = on;
    viewport()->update();
}

void TRichView::paintEvent(QPaintEvent *e)
{
    PlaceControls();
    QTextEdit::paintEvent(e);
    if (!crossedOut_)
        return;
    QPainter painter(viewport());
    painter.setRenderHint(QPainter::Antialiasing);
    painter.setCompositionMode(QPainter::CompositionMode_Difference);      // the text below the lines stays readable
    painter.setPen(QPen(Qt::white, 3));
    const QRect area = viewport()->rect();
    painter.drawLine(area.topLeft(), area.bottomRight());
    painter.drawLine(area.bottomLeft(), area.topRight());
}

void TRichView::PlaceControls()
{
    const QList<QPointer<QWidget>> controls = document_->Controls();
    for (const QPointer<QWidget> &control : std::exchange(controls_, controls))
        if (control && !controls.contains(control)) {       // its place in the text is gone
            control->hide();
            control->deleteLater();
        }
    for (const QPointer<QWidget> &control : controls) {
        if (control->parentWidget() != viewport())
            control->setParent(viewport());
        control->installEventFilter(this);
        const QPoint place = document_->ControlRect(control).topLeft().toPoint() - QPoint(horizontalScrollBar()->value(), verticalScrollBar()->value());
        if (control->pos() != place)
            control->move(place);
        if (control->isHidden())
            control->show();
    }
}

bool TRichView::eventFilter(QObject *object, QEvent *e)
{
    if (e->type() == QEvent::ReadOnlyChange && object == this)      // the keys select here too, but a caret would invite to type
        setCursorWidth(isReadOnly() ? 0 : 1);
    if (e->type() == QEvent::Resize && controls_.contains(object))
        document_->ControlResized(static_cast<QWidget *>(object));
    return QTextEdit::eventFilter(object, e);
}

QMimeData *TRichView::createMimeDataFromSelection() const
{
    auto *data = new QMimeData;
    const QTextCursor at = textCursor();
    data->setText(PlainText(at, document_->Sheet()));
    if (crossedOut_) {                              // of a deleted record, as a whole
        data->setText(CrossedOut(data->text()));
        return data;
    }
    if (CellsBefore(at))                            // as RTF it would begin with another column
        return data;
    const QByteArray rtf = WriteRTF(document_->rootFrame(), at.selectionStart(), at.selectionEnd());
    data->setData("text/rtf", rtf);
    data->setData("application/rtf", rtf);
    return data;
}
