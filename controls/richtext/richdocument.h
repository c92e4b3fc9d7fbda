#pragma once
#include "controls/richtext/richstyle.h"

class RichDocument;
class RichTable;

// Qt compares each line of a word with all of it: one of a million letters would stop the program for minutes. It goes on in the next line.
QString WithoutEndlessWords(const QString &text);

// Appends items at the end of a document or of a table cell. Texts are taken literally. Paragraph style -1 continues the current
// paragraph. A tag above 0 on text in a jump style makes it a link; the jump text travels with it.
class RichWriter {
public:
    RichWriter(RichDocument *document, QTextFrame *frame);
    RichWriter(RichDocument *document, const QTextTableCell &cell);

    // Line breaks in the text start new paragraphs of the same style.
    void AddText(const QString &text, int style = rtText, int para = rpText, int tag = 0, const QString &jump = {});
    void AddTab(int style = rtText, int para = -1, int tag = 0);
    void AddPicture(const QImage &picture, int para = -1, int tag = 0, const QString &jump = {});
    void AddRule(const QColor &color, int para = rpText);             // a thin line across the page
    void AddControl(QWidget *control, int para = -1);                 // the view shows it at its own height and becomes its owner
    RichTable AddTable(int rows, int columns);
    void AddStream(const QByteArray &stream);                         // what RichDocument::Save gave
    void Clear();
    QTextCursor End() const;

private:
    QTextCursor Begin(int para);                                      // at the end, in a paragraph of that style
    void Insert(const QString &text, QTextCharFormat format, int para);
    RichDocument *document_;
    QPointer<QTextFrame> frame_;
    std::optional<QTextTableCell> cell_;
};

class RichTable {
public:
    RichTable() = default;
    RichTable(RichDocument *document, QTextTable *table) : document_(document), table_(table) {}
    explicit operator bool() const { return table_; }

    int Rows() const { return table_ ? table_->rows() : 0; }
    int Columns() const { return table_ ? table_->columns() : 0; }
    RichWriter Cell(int row, int column) const { return {document_, table_->cellAt(row, column)}; }
    void ClearCell(int row, int column) const { Cell(row, column).Clear(); }
    void SetColor(int row, int column, const QColor &color) const;
    void SetVerticalAlignment(int row, int column, QTextCharFormat::VerticalAlignment alignment) const;
    void Merge(int row, int column, int rows, int columns) const { table_->mergeCells(row, column, rows, columns); }
    void SetWidths(const QList<QTextLength> &widths) const;           // one a column: fixed, in percent, or as the content asks
    void SetWidths(QTextLength::Type type, const QList<int> &widths) const;           // 0: as the content asks
    void SetBorder(int width, const QColor &color) const;
    void SetSpacing(int padding, int spacing) const;
    void InsertRows(int row, int count) const { table_->insertRows(row, count); }
    void DeleteRows(int row, int count) const { table_->removeRows(row, count); }
    QTextTable *Table() const { return table_; }

private:
    RichDocument *document_ = nullptr;
    QPointer<QTextTable> table_;
};

// One piece of a text outside of tables: a run in one style, a tab or an object. Every line has at least one, if only an empty text.
struct RichItem {
    enum Kind { Text, Tab, Picture, Control };
    Kind kind = Text;
    QString text;                       // empty for all but Text
    int style = 0, para = 0, tag = 0;
    bool paraStart = false, lineBreak = false;      // begins a paragraph; begins a line inside its paragraph
    int position = 0;                   // of its first character in the document
    int Length() const { return kind == Text ? int(text.size()) : 1; }
    bool SameAs(const RichItem &other) const    // wherever it stands
    {
        return kind == other.kind && style == other.style && para == other.para && tag == other.tag && paraStart == other.paraStart
            && lineBreak == other.lineBreak && text == other.text;
    }
};

// A text made of items in the styles of a sheet, on the engine that lays out, edits and paints.
class RichDocument : public QTextDocument {
    Q_OBJECT

public:
    enum Property {
        StyleNumber = QTextFormat::UserProperty + 1, Tag, Jump, Widget, JoinedPara, Rule
    };
    static constexpr int ControlObject = QTextFormat::UserObject + 1;

    explicit RichDocument(QObject *parent = nullptr, RichStyleSheet *sheet = &TdmRichViewStyle::RVStyle());

    RichStyleSheet &Sheet() const { return *sheet_; }
    RichWriter Writer() { return {this, rootFrame()}; }
    void Clear();
    bool IsBlank() const;
    QList<RichTable> Tables() const;    // those that stand directly in the text

    void Format();                      // takes over what has changed in the sheet
    QSize SizeFor(int width);           // of the text laid out in that width

    QList<RichItem> Items() const;

    QByteArray Save() const;            // the native stream, which other clients and later versions read
    void Load(const QByteArray &stream);    // throws RichStreamError
    QByteArray SaveRTF() const;
    void LoadRTF(const QByteArray &rtf);

    QList<QPointer<QWidget>> Controls() const;
    QRectF ControlRect(QWidget *control) const;     // in document coordinates
    void ControlResized(QWidget *control);          // the text around it is laid out again

private:
    friend RichWriter;
    QTextCursor FindControl(QWidget *control) const;
    RichStyleSheet *sheet_;
    bool hasControls_ = false;          // most texts have none, and a long one is not searched for them at each painting
};

class RichStreamError : public std::runtime_error {
public:
    using std::runtime_error::runtime_error;
};

// RTF is what other programs and stored templates speak; Qt cannot read it. Styles it needs are found in the sheet or appended.
void ReadRTF(const QByteArray &rtf, RichWriter writer, RichStyleSheet &sheet);
QByteArray WriteRTF(const QTextFrame *frame, int from = 0, int to = std::numeric_limits<int>::max());
