#include "controls/richtext/richdocument.h"
#include "controls/richtext/columns.h"

namespace {
const QChar lineBreak(QChar::LineSeparator);

bool IsUsed(const QTextBlock &block)
{
    return block.blockFormat().hasProperty(RichDocument::StyleNumber);
}

// Keeps the place of an embedded control in the text. moc does not know Qt's interface here, so the cast is answered by hand.
class ControlPlace : public QObject, public QTextObjectInterface {
public:
    using QObject::QObject;
    void *qt_metacast(const char *name) override
    {
        return !strcmp(name, qobject_interface_iid<QTextObjectInterface *>()) ? static_cast<QTextObjectInterface *>(this) : QObject::qt_metacast(name);
    }
    QSizeF intrinsicSize(QTextDocument *, int, const QTextFormat &format) override
    {
        const auto widget = format.property(RichDocument::Widget).value<QPointer<QWidget>>();
        return widget ? QSizeF(widget->size()) : QSizeF(0, 0);
    }
    void drawObject(QPainter *, const QRectF &, QTextDocument *, int, const QTextFormat &) override {}
};
}

RichWriter::RichWriter(RichDocument *document, QTextFrame *frame) : document_(document), frame_(frame) {}
RichWriter::RichWriter(RichDocument *document, const QTextTableCell &cell) : document_(document), cell_(cell) {}

QTextCursor RichWriter::End() const
{
    return cell_ ? cell_->lastCursorPosition() : frame_ ? frame_->lastCursorPosition() : QTextCursor(document_);
}

void RichWriter::Clear()
{
    QTextCursor all = cell_ ? cell_->firstCursorPosition() : frame_->firstCursorPosition();
    all.setPosition(End().position(), QTextCursor::KeepAnchor);
    all.removeSelectedText();
    all.setBlockFormat({});
    if (!cell_)                         // in a cell this format is the cell's own, with its colour and the rows that it spans
        all.setBlockCharFormat({});
}

QTextCursor RichWriter::Begin(int para)
{
    QTextCursor at = End();
    if (para < 0)
        return at;
    const RichStyleSheet &sheet = document_->Sheet();
    const QTextBlock block = at.block();
    const QTextBlockFormat next = sheet.BlockFormat(para);
    if (!IsUsed(block)) {
        at.setBlockFormat(next);
        return at;
    }
    const int before = block.blockFormat().intProperty(RichDocument::StyleNumber);
    const bool joins = before >= 0 && before < sheet.para.size() && sheet.para[before].after < 0 && block.length() > 1
        && !block.blockFormat().hasProperty(RichDocument::JoinedPara);
    if (!joins) {
        at.insertBlock(next);
        return at;
    }
    // The heading keeps its place and the text begins at its own indent, on the same line.
    QTextBlockFormat format = next;
    const RichParaStyle &head = sheet.para[before];
    const int start = head.left + head.first, column = int(next.leftMargin() + next.textIndent());
    format.setProperty(RichDocument::StyleNumber, before);
    format.setProperty(RichDocument::JoinedPara, para);
    format.setTopMargin(block.blockFormat().topMargin());
    format.setTextIndent(start - next.leftMargin());
    if (column > start) {
        QList<QTextOption::Tab> tabs{QTextOption::Tab(column - start, QTextOption::LeftTab)};
        for (const QTextOption::Tab &tab : next.tabPositions())
            tabs << QTextOption::Tab(tab.position + column - start, tab.type);
        format.setTabPositions(tabs);
    }
    at.setBlockFormat(format);
    QTextCharFormat join = sheet.CharFormat(rtText);
    join.setProperty(RichDocument::JoinedPara, para);
    at.insertText("\t", join);
    return at;
}

void RichWriter::Insert(const QString &text, QTextCharFormat format, int para)
{
    Begin(para).insertText(text, format);
}

QString WithoutEndlessWords(const QString &text)
{
    static const QRegularExpression endless("(\\S{2000})(?=\\S)");
    return text.size() > 2000 ? QString(text).replace(endless, "\\1\n") : text;
}

void RichWriter::AddText(const QString &text, int style, int para, int tag, const QString &jump)
{
    QTextCharFormat format = document_->Sheet().CharFormat(style);
    if (tag)
        format.setProperty(RichDocument::Tag, tag);
    if (!jump.isEmpty())
        format.setProperty(RichDocument::Jump, jump);
    QString lines = WithoutEndlessWords(text);
    lines.replace("\r\n", "\n").replace('\r', '\n').replace(QChar::ParagraphSeparator, '\n').remove(QChar::ObjectReplacementCharacter);
    // Plain text has no tab stops of its own. In letters of one width it was lined up by whoever wrote it.
    if (RichStyleSheet &sheet = document_->Sheet(); para == rpText && lines.contains('\t') && sheet.text.value(style).font.isEmpty()) {
        RichParaStyle table = sheet.para.value(para);
        table.tabs = ColumnsOf(lines.split('\n'));
        para = sheet.ParaLike(table, para);
    }
    int inner = para;
    if (para < 0 && lines.contains('\n'))
        inner = std::max(0, End().blockFormat().intProperty(RichDocument::StyleNumber));
    bool first = true;
    for (const QString &line : lines.split('\n')) {
        Insert(line, format, first ? para : inner);
        if (line.isEmpty())     // an empty line is as high as its style
            End().setBlockCharFormat(format);
        first = false;
    }
}

void RichWriter::AddTab(int style, int para, int tag)
{
    QTextCharFormat format = document_->Sheet().CharFormat(style);
    if (tag)
        format.setProperty(RichDocument::Tag, tag);
    Insert("\t", format, para);
}

void RichWriter::AddPicture(const QImage &picture, int para, int tag, const QString &jump)
{
    QTextCursor at = Begin(para);
    const QString name = "picture:" + QString::number(picture.cacheKey());
    document_->addResource(QTextDocument::ImageResource, QUrl(name), picture);
    QTextImageFormat format;
    format.setName(name);
    format.setWidth(picture.width() / picture.devicePixelRatio());
    format.setHeight(picture.height() / picture.devicePixelRatio());
    format.setVerticalAlignment(QTextCharFormat::AlignMiddle);
    if (tag)
        format.setProperty(RichDocument::Tag, tag);
    if (!jump.isEmpty())
        format.setProperty(RichDocument::Jump, jump);
    at.insertImage(format);
}

void RichWriter::AddRule(const QColor &color, int para)
{
    QTextCursor at = Begin(para);
    QTextBlockFormat format = at.blockFormat();
    format.setProperty(QTextFormat::BlockTrailingHorizontalRulerWidth, QTextLength(QTextLength::PercentageLength, 100));
    format.setProperty(RichDocument::Rule, color);
    if (color.isValid())
        format.setBackground(color);
    at.setBlockFormat(format);
    QTextCharFormat tiny;
    tiny.setFontPointSize(2);
    at.setBlockCharFormat(tiny);
}

void RichWriter::AddControl(QWidget *control, int para)
{
    document_->hasControls_ = true;
    QTextCharFormat format;
    format.setObjectType(RichDocument::ControlObject);
    format.setProperty(RichDocument::Widget, QVariant::fromValue(QPointer<QWidget>(control)));
    Begin(para).insertText(QString(QChar::ObjectReplacementCharacter), format);
}

RichTable RichWriter::AddTable(int rows, int columns)
{
    QTextCursor at = End();
    QTextTableFormat format;
    format.setBorder(0);
    format.setCellPadding(2);
    format.setCellSpacing(0);
    format.setWidth(QTextLength(QTextLength::PercentageLength, 100));
    return {document_, at.insertTable(rows, columns, format)};
}

void RichTable::SetColor(int row, int column, const QColor &color) const
{
    QTextTableCell cell = table_->cellAt(row, column);
    QTextTableCellFormat format = cell.format().toTableCellFormat();
    color.isValid() ? format.setBackground(color) : format.clearBackground();
    cell.setFormat(format);
}

void RichTable::SetVerticalAlignment(int row, int column, QTextCharFormat::VerticalAlignment alignment) const
{
    QTextTableCell cell = table_->cellAt(row, column);
    QTextTableCellFormat format = cell.format().toTableCellFormat();
    format.setVerticalAlignment(alignment);
    cell.setFormat(format);
}

void RichTable::SetWidths(const QList<QTextLength> &widths) const
{
    QTextTableFormat format = table_->format();
    format.setColumnWidthConstraints(widths);
    table_->setFormat(format);
}

void RichTable::SetWidths(QTextLength::Type type, const QList<int> &widths) const
{
    QList<QTextLength> lengths;
    for (const int width : widths)
        lengths << (width ? QTextLength(type, width) : QTextLength());
    SetWidths(lengths);
}

void RichTable::SetBorder(int width, const QColor &color) const
{
    QTextTableFormat format = table_->format();
    format.setBorder(width);
    format.setBorderBrush(color);
    format.setBorderStyle(QTextFrameFormat::BorderStyle_Solid);
    format.setBorderCollapse(true);
    table_->setFormat(format);
}

void RichTable::SetSpacing(int padding, int spacing) const
{
    QTextTableFormat format = table_->format();
    format.setCellPadding(padding);
    format.setCellSpacing(spacing);
    table_->setFormat(format);
}

RichDocument::RichDocument(QObject *parent, RichStyleSheet *sheet) : QTextDocument(parent), sheet_(sheet)
{
    setUndoRedoEnabled(false);
    setDocumentMargin(4);
    setDefaultFont(QApplication::font());
    documentLayout()->registerHandler(ControlObject, new ControlPlace(this));
}

void RichDocument::Clear()
{
    clear();
    QTextCursor(this).setBlockFormat({});
}

bool RichDocument::IsBlank() const
{
    return blockCount() == 1 && characterCount() <= 1 && !IsUsed(begin());
}

QList<RichTable> RichDocument::Tables() const
{
    QList<RichTable> tables;
    for (QTextFrame *frame : rootFrame()->childFrames())
        if (auto *table = qobject_cast<QTextTable *>(frame))
            tables << RichTable(const_cast<RichDocument *>(this), table);
    return tables;
}

void RichDocument::Format()
{
    QTextCursor at(this);
    at.beginEditBlock();
    for (QTextBlock block = begin(); block.isValid(); block = block.next()) {
        const QTextBlockFormat old = block.blockFormat();
        if (!IsUsed(block) || old.hasProperty(Rule))
            continue;
        at.setPosition(block.position());
        if (!old.hasProperty(JoinedPara)) {
            const QTextBlockFormat format = sheet_->BlockFormat(old.intProperty(StyleNumber));
            if (format != old)
                at.setBlockFormat(format);
        }
        auto now = [this](const QTextCharFormat &run) {
            QTextCharFormat format = sheet_->CharFormat(run.intProperty(StyleNumber));
            for (int property : {Tag, Jump, JoinedPara})
                if (run.hasProperty(property))
                    format.setProperty(property, run.property(property));
            return format;
        };
        if (block.charFormat().hasProperty(StyleNumber))    // the style of the first letters in an empty paragraph
            at.setBlockCharFormat(now(block.charFormat()));
        struct Change { int position, length; QTextCharFormat format; };
        QList<Change> changes;
        for (auto i = block.begin(); !i.atEnd(); ++i) {
            const QTextCharFormat run = i.fragment().charFormat();
            if (!run.hasProperty(StyleNumber) || run.isImageFormat())
                continue;
            const QTextCharFormat format = now(run);
            if (format != run)
                changes << Change{i.fragment().position(), i.fragment().length(), format};
        }
        for (const Change &change : changes) {
            at.setPosition(change.position);
            at.setPosition(change.position + change.length, QTextCursor::KeepAnchor);
            at.setCharFormat(change.format);
        }
    }
    at.endEditBlock();
}

QSize RichDocument::SizeFor(int width)
{
    if (textWidth() != width)
        setTextWidth(width);
    const QSizeF size = this->size();
    return {int(std::ceil(size.width())), int(std::ceil(size.height()))};
}

QList<RichItem> RichDocument::Items() const
{
    QList<RichItem> items;
    for (QTextBlock block = begin(); block.isValid(); block = block.next()) {
        if (QTextCursor(block).currentTable())
            continue;
        const int para = std::max(0, block.blockFormat().intProperty(StyleNumber));
        RichItem next{.style = std::max(0, block.charFormat().intProperty(StyleNumber)), .para = para, .paraStart = true, .position = block.position()};
        bool open = true;               // the line has no item yet
        QTextCharFormat last;
        auto add = [&](RichItem::Kind kind, const QString &text, const QTextCharFormat &format, int position) {
            // What was typed at different times comes in pieces.
            if (!open && kind == RichItem::Text && items.last().kind == RichItem::Text && format == last) {
                items.last().text += text;
                return;
            }
            last = format;
            next.kind = kind;
            next.text = text;
            next.style = std::max(0, format.intProperty(StyleNumber));
            next.tag = format.intProperty(Tag);
            next.position = position;
            items << next;
            next = RichItem{.para = para};
            open = false;
        };
        for (auto i = block.begin(); !i.atEnd(); ++i) {
            const QTextFragment fragment = i.fragment();
            const QString text = fragment.text();
            const QTextCharFormat format = fragment.charFormat();
            int from = 0;
            for (int at = 0; at <= text.size(); ++at) {
                const QChar c = at < text.size() ? text[at] : QChar();
                const bool cuts = at == text.size() || c == '\t' || c == lineBreak || c == QChar::ObjectReplacementCharacter;
                if (!cuts)
                    continue;
                if (at > from)
                    add(RichItem::Text, text.mid(from, at - from), format, fragment.position() + from);
                from = at + 1;
                if (at == text.size())
                    break;
                if (c == '\t') {
                    add(RichItem::Tab, {}, format, fragment.position() + at);
                } else if (c == lineBreak) {
                    if (open && next.lineBreak)
                        items << next;              // an empty line looks like the break before it
                    else if (open)
                        add(RichItem::Text, {}, format, fragment.position() + at);
                    next = RichItem{.style = std::max(0, format.intProperty(StyleNumber)), .para = para, .lineBreak = true,
                                    .position = fragment.position() + at + 1};
                    open = true;
                } else {
                    add(format.objectType() == ControlObject ? RichItem::Control : RichItem::Picture, {}, format, fragment.position() + at);
                }
            }
        }
        if (open)
            items << next;
    }
    return items;
}

QTextCursor RichDocument::FindControl(QWidget *control) const
{
    for (QTextBlock block = begin(); block.isValid(); block = block.next())
        for (auto i = block.begin(); !i.atEnd(); ++i)
            if (i.fragment().charFormat().objectType() == ControlObject
                && i.fragment().charFormat().property(Widget).value<QPointer<QWidget>>() == control) {
                QTextCursor at(block);
                at.setPosition(i.fragment().position());
                return at;
            }
    return {};
}

QList<QPointer<QWidget>> RichDocument::Controls() const
{
    QList<QPointer<QWidget>> controls;
    for (QTextBlock block = hasControls_ ? begin() : QTextBlock(); block.isValid(); block = block.next())
        for (auto i = block.begin(); !i.atEnd(); ++i)
            if (i.fragment().charFormat().objectType() == ControlObject)
                if (const auto widget = i.fragment().charFormat().property(Widget).value<QPointer<QWidget>>())
                    controls << widget;
    return controls;
}

QRectF RichDocument::ControlRect(QWidget *control) const
{
    const QTextCursor at = FindControl(control);
    if (at.isNull())
        return {};
    const QTextBlock block = at.block();
    const QTextLine line = block.layout()->lineForTextPosition(at.positionInBlock());
    if (!line.isValid())
        return {};
    const QPointF corner = documentLayout()->blockBoundingRect(block).topLeft();
    return {corner.x() + line.cursorToX(at.positionInBlock()), corner.y() + line.y(), double(control->width()), double(control->height())};
}

void RichDocument::ControlResized(QWidget *control)
{
    if (const QTextCursor at = FindControl(control); !at.isNull())
        markContentsDirty(at.position(), 1);
}
