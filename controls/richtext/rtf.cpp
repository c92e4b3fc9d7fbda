#include "controls/richtext/copiedtext.h"
#include "controls/imagefile.h"

namespace {
int Twips(double pixels) { return int(std::lround(pixels * 15)); }     // 96 pixels and 1440 twips to the inch
int Pixels(int twips) { return std::clamp(int(std::lround(twips / 15.0)), -10000, 10000); }      // what a stream can hold

// A picture font has signs of its own in place of letters. They stand among the private characters.
constexpr int pictureSigns = 0xF000;
bool IsPictureFont(const QString &name) { return name.contains("dings", Qt::CaseInsensitive); }
bool IsPictureSign(QChar c) { return c.unicode() >= pictureSigns + 0x20 && c.unicode() <= pictureSigns + 0xFF; }

class RtfWriter {
public:
    QByteArray Write(const QTextFrame *frame, int from, int to)
    {
        from_ = from, to_ = to;
        Frame(frame->begin(), false);
        QByteArray fonts, colors;
        for (int i = 0; i < fonts_.size(); ++i)
            fonts += "{\\f" + QByteArray::number(i) + (IsPictureFont(fonts_[i]) ? "\\fcharset2 " : " ") + Text(fonts_[i]) + ";}";
        for (const QColor &c : colors_)
            colors += QString("\\red%1\\green%2\\blue%3;").arg(c.red()).arg(c.green()).arg(c.blue()).toLatin1();
        return "{\\rtf1\\ansi\\ansicpg1252\\uc1\\deff0{\\fonttbl" + fonts + "}{\\colortbl;" + colors + "}" + ownRTF + "\n" + body_ + "}";
    }

private:
    static QByteArray Text(const QString &text)
    {
        QByteArray out;
        for (QChar c : text) {
            if (c == '\\' || c == '{' || c == '}')
                out += '\\', out += char(c.unicode());
            else if (c == '\t')
                out += "\\tab ";
            else if (c == QChar::LineSeparator)
                out += "\\line ";
            else if (c.unicode() < 128)
                out += c.unicode() < 32 ? QByteArray() : QByteArray(1, char(c.unicode()));
            else
                out += "\\u" + QByteArray::number(short(c.unicode())) + "?";
        }
        return out;
    }

    int Number(QList<QColor> &list, const QColor &color)
    {
        const int found = int(list.indexOf(color));
        return found >= 0 ? found + 1 : (list << color, int(list.size()));
    }

    void Frame(QTextFrame::iterator i, bool inTable)
    {
        bool first = true;
        for (; !i.atEnd(); ++i) {
            if (auto *table = qobject_cast<QTextTable *>(i.currentFrame())) {
                if (table->lastPosition() < from_ || table->firstPosition() > to_)
                    continue;
                if (!inTable && !std::exchange(first, true))        // other programs drop a paragraph that is not ended
                    body_ += "\\par\n";
                Table(table, inTable);
                continue;
            }
            const QTextBlock block = i.currentBlock();
            if (!block.isValid() || block.position() + block.length() <= from_ || block.position() > to_)
                continue;
            if (!block.blockFormat().hasProperty(RichDocument::StyleNumber) && block.length() <= 1 && !i.atEnd() && !inTable)
                continue;
            if (!first)
                body_ += "\\par\n";
            Block(block, inTable);
            first = false;
        }
    }

    void Block(const QTextBlock &block, bool inTable)
    {
        const QTextBlockFormat f = block.blockFormat();
        body_ += "\\pard";
        if (inTable)
            body_ += "\\intbl";
        if (f.leftMargin())
            body_ += "\\li" + QByteArray::number(Twips(f.leftMargin()));
        if (f.rightMargin())
            body_ += "\\ri" + QByteArray::number(Twips(f.rightMargin()));
        if (f.textIndent())
            body_ += "\\fi" + QByteArray::number(Twips(f.textIndent()));
        if (f.topMargin())
            body_ += "\\sb" + QByteArray::number(Twips(f.topMargin()));
        if (f.bottomMargin())
            body_ += "\\sa" + QByteArray::number(Twips(f.bottomMargin()));
        body_ += f.alignment() & Qt::AlignHCenter ? "\\qc" : f.alignment() & Qt::AlignRight ? "\\qr" : f.alignment() & Qt::AlignJustify ? "\\qj" : "";
        for (const QTextOption::Tab &tab : f.tabPositions())
            body_ += "\\tx" + QByteArray::number(Twips(tab.position));
        body_ += ' ';
        for (auto i = block.begin(); !i.atEnd(); ++i) {
            const QTextFragment fragment = i.fragment();
            const int start = std::max(from_, fragment.position()), end = std::min(to_, fragment.position() + fragment.length());
            if (start >= end)
                continue;
            const QString text = fragment.text().mid(start - fragment.position(), end - start);
            if (fragment.charFormat().isImageFormat())
                Image(fragment.charFormat().toImageFormat(), block.document());
            else if (fragment.charFormat().objectType() != RichDocument::ControlObject)
                Run(text, fragment.charFormat());
        }
    }

    // A sign of a picture font goes out in such a font, or readers make a Greek letter or a "not" of it. Letters go out in another one.
    void Run(const QString &text, const QTextCharFormat &format)
    {
        const QFont font = format.font();
        const QString family = font.families().value(0, font.family());
        for (qsizetype from = 0, to; from < text.size(); from = to) {
            const bool isPicture = IsPictureSign(text[from]);
            for (to = from + 1; to < text.size() && IsPictureSign(text[to]) == isPicture;)
                ++to;
            Run(text.mid(from, to - from), IsPictureFont(family) == isPicture ? family : isPicture ? "Wingdings" : fonts_[0], font, format);
        }
    }

    void Run(const QString &text, const QString &family, const QFont &font, const QTextCharFormat &format)
    {
        int number = int(fonts_.indexOf(family));
        if (number < 0)
            fonts_ << family, number = int(fonts_.size()) - 1;
        body_ += "{\\f" + QByteArray::number(number);
        if (font.pointSizeF() > 0)
            body_ += "\\fs" + QByteArray::number(int(std::lround(font.pointSizeF() * 2)));
        body_ += font.bold() ? "\\b" : "";
        body_ += font.italic() ? "\\i" : "";
        body_ += font.underline() ? "\\ul" : "";
        body_ += font.strikeOut() ? "\\strike" : "";
        if (format.verticalAlignment() == QTextCharFormat::AlignSuperScript)
            body_ += "\\super";
        if (format.verticalAlignment() == QTextCharFormat::AlignSubScript)
            body_ += "\\sub";
        if (format.hasProperty(QTextFormat::ForegroundBrush))
            body_ += "\\cf" + QByteArray::number(Number(colors_, format.foreground().color()));
        if (format.hasProperty(QTextFormat::BackgroundBrush)) {
            const QByteArray color = QByteArray::number(Number(colors_, format.background().color()));
            body_ += "\\chcbpat" + color + "\\cb" + color;
        }
        body_ += ' ' + Text(text) + '}';
    }

    void Image(const QTextImageFormat &format, const QTextDocument *document)
    {
        const QImage image = document->resource(QTextDocument::ImageResource, QUrl(format.name())).value<QImage>();
        QByteArray png;
        QBuffer buffer(&png);
        buffer.open(QIODevice::WriteOnly);
        if (image.save(&buffer, "PNG"))
            body_ += "{\\pict\\pngblip\\picwgoal" + QByteArray::number(Twips(format.width())) + "\\pichgoal" + QByteArray::number(Twips(format.height()))
                   + ' ' + png.toHex() + '}';
    }

    void Table(QTextTable *table, bool nested)
    {
        // A table in a table has no place in the plain form; its cells follow each other.
        const int width = std::max(100, 9000 / std::max(1, table->columns()));         // also of very many columns each has a width
        for (int row = 0; row < table->rows(); ++row) {
            if (!nested) {
                body_ += "\\trowd";
                for (int column = 0; column < table->columns(); ++column) {
                    const QTextTableCell cell = table->cellAt(row, column);
                    if (cell.column() == column)
                        body_ += "\\cellx" + QByteArray::number(width * (column + cell.columnSpan()));
                }
            }
            for (int column = 0; column < table->columns(); ++column) {
                const QTextTableCell cell = table->cellAt(row, column);
                if (cell.column() != column)
                    continue;
                if (cell.row() == row)
                    Frame(cell.begin(), true);
                body_ += nested ? "\\tab " : "\\cell ";
            }
            body_ += nested ? "\\line " : "\\row\n";
        }
        if (!nested)
            body_ += "\\pard ";
    }

    int from_ = 0, to_ = 0;
    QStringList fonts_{QApplication::font().family()};
    QList<QColor> colors_;
    QByteArray body_;
};

// In the Symbol font the places of Latin letters hold Greek ones: its "m" is the micro of a dose.
QChar SymbolLetter(uchar code)
{
    static constexpr char16_t low[] = u" !∀#∃%&∋()∗+,−./0123456789:;<=>?≅ΑΒΧΔΕΦΓΗΙϑΚΛΜΝΟΠΘΡΣΤΥςΩΞΨΖ[∴]⊥_‾αβχδεφγηιϕκλμνοπθρστυϖωξψζ{|}∼";
    static constexpr char16_t high[] = u"€ϒ′≤⁄∞ƒ♣♦♥♠↔←↑→↓°±″≥×∝∂•÷≠≡≈…⏐⎯↵ℵℑℜ℘⊗⊕∅∩∪⊃⊇⊄⊂⊆∈∉∠∇®©™∏√⋅¬∧∨⇔⇐⇑⇒⇓"
                                       u"◊⟨®©™∑⎛⎜⎝⎡⎢⎣⎧⎨⎩⎪ ⟩∫⌠⎮⌡⎞⎟⎠⎤⎥⎦⎫⎬⎭";
    static_assert(std::size(low) == 96 && std::size(high) == 96);
    return code >= 0x20 && code < 0x7F ? low[code - 0x20] : code >= 0xA0 && code < 0xFF ? high[code - 0xA0] : char16_t(code);
}

// The code page of a character set; 0 stands for that of the document.
int CodePageOfCharSet(int charSet)
{
    static const QHash<int, int> pages{{0, 1252}, {77, 10000}, {128, 932}, {129, 949}, {134, 936}, {136, 950}, {161, 1253}, {162, 1254},
                                       {163, 1258}, {177, 1255}, {178, 1256}, {186, 1257}, {204, 1251}, {222, 874}, {238, 1250}};
    return pages.value(charSet);
}

class RtfReader {
public:
    RtfReader(const QByteArray &rtf, RichWriter &writer, RichStyleSheet &sheet, bool tablesAsLines = false)
        : rtf_(rtf), writer_(writer), sheet_(sheet), tablesAsLines_(tablesAsLines) {}

    void Read()
    {
        while (at_ < rtf_.size()) {
            const char c = rtf_[at_++];
            if (c == '{') {
                if (groups_.size() < 1000)
                    groups_.push_back(state_);
            } else if (c == '}') {
                Flush();
                if (state_.destination == Pict && (groups_.empty() || groups_.back().destination != Pict))
                    EndPicture();
                if (groups_.empty())
                    break;
                state_ = groups_.back();
                groups_.pop_back();
                if (groups_.empty())
                    break;
            } else if (c == '\\') {
                Control();
            } else if (c != '\r' && c != '\n') {
                Char(uchar(c));
            }
        }
        Flush();
        if (!row_.cells.isEmpty())
            EndRow();
        FlushTable();
    }

private:
    static constexpr int utf8 = 65001;
    enum Destination { Body, Skip, Fonts, Colors, Pict };
    struct State {
        RichTextStyle text;
        RichParaStyle para;
        Destination destination = Body;
        int skipAfterUnicode = 1, font = -1;            // -1: the document's usual one
        bool inTable = false, hidden = false, deleted = false, isLabel = false;
    };
    struct Font {
        QString name;
        int codePage = 0;
        bool isPictures = false;                        // it has signs of its own in place of letters

        bool IsSymbol() const { return name.contains("Symbol", Qt::CaseInsensitive) && (isPictures || name == "Symbol"); }
    };
    struct Piece { QString text; RichTextStyle style; RichParaStyle para; bool paraStart; QImage picture; };
    using Cell = QList<Piece>;
    struct Row { QList<Cell> cells; QList<int> ends; };     // where the cells end, in twips

    void Char(uchar c)
    {
        if (skip_ > 0) {
            --skip_;
            return;
        }
        if (state_.destination == Pict) {
            hex_ += char(c);
        } else if (state_.destination == Body) {
            const Font &font = CurrentFont();
            // An arrow or a box of a picture font must not pass for the letter in whose place it stands.
            Put(font.IsSymbol() ? SymbolLetter(c) : font.isPictures && c > ' ' ? QString(QChar(pictureSigns + c)) : Decoded(c, font.codePage));
        } else if (state_.destination != Skip) {
            Put(Decoded(c, 0));
        }
    }

    void Unicode(char16_t code)
    {
        const Font &font = CurrentFont();
        const bool isSymbol = IsPictureSign(code) && (font.IsSymbol() || !font.isPictures);
        Put(isSymbol ? SymbolLetter(uchar(code)) : QChar(code));
        skip_ = state_.skipAfterUnicode;
    }

    // Word processors write an inserted sign as a field and leave its result empty: without this, "50 µg" arrives as "50 g".
    void SymbolField()
    {
        static const QRegularExpression field(R"re(^(?:[{}\s]|\\[a-z]+-?\d*+)*+SYMBOL\s+(\d{1,5})(?:[^}]*?\\\\f\s*"([^"]*)")?)re");
        const QRegularExpressionMatch found = field.match(QString::fromLatin1(rtf_.mid(at_, 400)));
        resultIsPut_ = found.hasMatch();
        if (!resultIsPut_)
            return;
        const char16_t code = found.captured(1).toUShort();
        const QString font = found.captured(2);
        const bool isPictures = IsPictureFont(font);
        state_.destination = Body;
        if (font == "Symbol" || isPictures)
            Put(isPictures ? QChar(pictureSigns + uchar(code)) : SymbolLetter(uchar(code)));
        else
            Put(code < 256 ? Decoded(uchar(code), 0) : QChar(code));
        state_.destination = Skip;
    }

    const Font &CurrentFont() { return fonts_[state_.font < 0 ? usualFont_ : state_.font]; }

    QString Decoded(uchar c, int codePage)
    {
        const int page = codePage && codePage_ != utf8 ? codePage : codePage_;
        if (c < 128 && page >= 1250)                    // in the others it can be the second byte of a character
            return QChar(c);
        auto found = decoders_.find(page);
        if (found == decoders_.end())
            found = decoders_.emplace(page, Decoder(page)).first;
        return found->second.decode(QByteArrayView(reinterpret_cast<const char *>(&c), 1));
    }

    void Put(const QString &text)
    {
        if (state_.destination == Fonts) {
            for (QChar c : text)
                if (c == ';')
                    fonts_[font_].name = fontName_.trimmed(), fontName_.clear();
                else
                    fontName_ += c;
        } else if (state_.destination == Colors) {
            if (text.contains(';'))
                colors_ << (colorSet_ ? color_ : QColor()), color_ = QColor(0, 0, 0), colorSet_ = false;
        } else if (state_.destination == Body && !state_.hidden && !state_.deleted) {
            run_ += text;
        }
    }

    void Control()
    {
        if (at_ >= rtf_.size())
            return;
        const char c = rtf_[at_++];
        if (c == '\'') {
            bool ok = false;
            const int code = rtf_.mid(at_, 2).toInt(&ok, 16);
            at_ += 2;
            if (ok)
                Char(uchar(code));
            return;
        }
        if (!std::isalpha(uchar(c))) {
            if (c == '*')
                state_.destination = state_.destination == Pict ? Pict : Skip;
            else if (c == '~')
                Put(QChar(QChar::Nbsp));
            else if (c == '_')
                Put("-");
            else if (c == '\\' || c == '{' || c == '}')
                Char(uchar(c));
            else if (c == '\n' || c == '\r')
                Paragraph();
            return;
        }
        QByteArray word(1, c);
        while (at_ < rtf_.size() && std::isalpha(uchar(rtf_[at_])))
            word += rtf_[at_++];
        QByteArray digits;
        while (at_ < rtf_.size() && (std::isdigit(uchar(rtf_[at_])) || (digits.isEmpty() && rtf_[at_] == '-')))
            digits += rtf_[at_++];
        if (at_ < rtf_.size() && rtf_[at_] == ' ')
            ++at_;
        Word(word, digits.isEmpty() ? 1 : digits.toInt(), !digits.isEmpty());
    }

    template<class T> void Set(T &member, const T &value)
    {
        if (member != value) {
            Flush();
            member = value;
        }
    }

    void Word(const QByteArray &word, int n, bool numbered)
    {
        if (word == "bin") {        // raw bytes that may look like anything
            at_ += std::clamp<qsizetype>(n, 0, rtf_.size() - at_);
            return;
        }
        if (word == "fldinst" && !groups_.empty() && groups_.back().destination == Body)
            SymbolField();
        if (word == "fldrslt" && std::exchange(resultIsPut_, false))
            state_.destination = Skip;
        if (state_.destination == Skip)
            return;
        if (state_.destination == Pict) {
            if (word == "picwgoal") pictureWidth_ = Pixels(n);
            if (word == "pichgoal") pictureHeight_ = Pixels(n);
            return;
        }
        RichTextStyle &t = state_.text;
        RichParaStyle &p = state_.para;
        const bool on = n != 0;
        if (word == "par" || word == "sect") Paragraph();
        else if (word == "line") Put(QChar(QChar::LineSeparator));
        else if (word == "tab" || word == "nestcell") Put("\t");
        else if (word == "chftn") Put("*");             // the footnote is left out, which must be seen
        else if (word == "u") Unicode(char16_t(n));
        else if (word == "uc") state_.skipAfterUnicode = std::clamp(n, 0, 10);
        else if (word == "enspace" || word == "emspace" || word == "qmspace" || word == "page" || word == "column") Put(" ");
        else if (word == "emdash") Put(QChar(0x2014));
        else if (word == "endash") Put(QChar(0x2013));
        else if (word == "lquote") Put(QChar(0x2018));
        else if (word == "rquote") Put(QChar(0x2019));
        else if (word == "ldblquote") Put(QChar(0x201C));
        else if (word == "rdblquote") Put(QChar(0x201D));
        else if (word == "bullet") Put(QChar(0x2022));
        else if (word == "plain") { Flush(); t = {}; state_.font = -1; state_.hidden = state_.deleted = false; }
        else if (word == "b") Set(t.bold, on);
        else if (word == "i") Set(t.italic, on);
        else if (word == "ul") Set(t.underline, on);
        else if (word == "ulnone") Set(t.underline, false);
        else if (word == "strike" || word == "striked") Set(t.strikeOut, on);
        else if (word == "super") Set(t.shift, 1);
        else if (word == "sub") Set(t.shift, -1);
        else if (word == "up") Set(t.shift, n > 0 ? 1 : n < 0 ? -1 : 0);
        else if (word == "dn") Set(t.shift, n > 0 ? -1 : n < 0 ? 1 : 0);
        else if (word == "v") state_.hidden = on;
        else if (word == "deleted") state_.deleted = on;
        else if (word == "nosupersub") Set(t.shift, 0);
        else if (word == "fs") Set(t.size, std::clamp(n / 2.0, 1.0, 400.0));
        else if (word == "cf") Set(t.color, colors_.value(n));
        else if (word == "cb" || word == "highlight" || word == "chcbpat") Set(t.background, colors_.value(n));
        else if (word == "f") {
            if (state_.destination == Fonts) font_ = n;
            else state_.font = n, Set(t.font, CurrentFont().IsSymbol() ? QString() : CurrentFont().name);
        } else if (word == "pard") { Flush(); p = {}; state_.inTable = false; }
        else if (word == "li") p.left = Pixels(n);
        else if (word == "ri") p.right = Pixels(n);
        else if (word == "fi") p.first = Pixels(n);
        else if (word == "sb") p.before = Pixels(n);
        else if (word == "sa") p.after = Pixels(n);
        else if (word == "ql") p.alignment = Qt::AlignLeft;
        else if (word == "qc") p.alignment = Qt::AlignHCenter;
        else if (word == "qr") p.alignment = Qt::AlignRight;
        else if (word == "qj") p.alignment = Qt::AlignJustify;
        else if (word == "tx") p.tabs << Pixels(n);
        else if (word == "intbl") state_.inTable = true;
        else if (word == "listtext" || word == "pntext") { Flush(); state_.isLabel = true; }
        else if (word == "trowd") row_.ends.clear();
        else if (word == "cellx") row_.ends << std::clamp(n, 0, 1'000'000);         // far beyond all paper
        else if (word == "cell") { Flush(); PutLabel(); row_.cells << cell_; cell_.clear(); paraStart_ = true; }
        else if (word == "row") { Flush(); EndRow(); }
        else if (word == "ansicpg") codePage_ = n;
        else if (word == "deff") usualFont_ = n;
        else if (word == "fcharset") fonts_[font_].codePage = CodePageOfCharSet(n), fonts_[font_].isPictures = n == 2;
        else if (word == "cpg") fonts_[font_].codePage = n;
        else if (word == "red") color_.setRed(std::clamp(n, 0, 255)), colorSet_ = true;
        else if (word == "green") color_.setGreen(std::clamp(n, 0, 255)), colorSet_ = true;
        else if (word == "blue") color_.setBlue(std::clamp(n, 0, 255)), colorSet_ = true;
        else if (word == "fonttbl") state_.destination = Fonts;
        else if (word == "colortbl") state_.destination = Colors;
        else if (word == "pict") { Flush(); state_.destination = Pict; hex_.clear(); pictureWidth_ = pictureHeight_ = 0; }
        else if (word == "stylesheet" || word == "info" || word == "header" || word == "footer" || word == "headerl" || word == "headerr"
                 || word == "headerf" || word == "footerf" || word == "footerl" || word == "footerr" || word == "footnote"
                 || word == "object" || word == "fldinst" || word == "listtable"
                 || word == "generator" || word == "themedata" || word == "datastore")
            state_.destination = Skip;
        Q_UNUSED(numbered);
    }

    static QStringDecoder Decoder(int codePage)
    {
        QStringDecoder found(codePage == utf8 ? "UTF-8" : codePage == 10000 ? "macintosh" : ("windows-" + QByteArray::number(codePage)).constData());
        return found.isValid() ? std::move(found) : QStringDecoder(QStringDecoder::Latin1);
    }

    // Text of one style; what stands in a table waits until its row is whole.
    void Flush()
    {
        if (run_.isEmpty())
            return;
        const QString run = std::exchange(run_, {});
        if (state_.isLabel) {
            label_ += run;
            return;
        }
        PutLabel();
        Emit({run, state_.text, state_.para, paraStart_, {}});
        paraStart_ = false;
    }

    // The bullet or number of a list waits for its paragraph: only that tells whether both stand in a table.
    void PutLabel()
    {
        if (label_.isEmpty())
            return;
        Emit({std::exchange(label_, {}), {}, {}, paraStart_, {}});
        paraStart_ = false;
    }

    void Emit(const Piece &piece)
    {
        if (state_.inTable) {
            cell_ << piece;
            return;
        }
        FlushTable();
        Write(writer_, piece);
    }

    void Paragraph()
    {
        if (state_.destination != Body || state_.deleted)
            return;
        Flush();
        PutLabel();
        if (paraStart_)
            Emit({QString(), state_.text, state_.para, true, {}});
        paraStart_ = true;
    }

    void EndRow()
    {
        if (!cell_.isEmpty())
            row_.cells << cell_;
        cell_.clear();
        if (!rows_.isEmpty() && rows_.last().cells.size() != row_.cells.size() && !tablesAsLines_)
            FlushTable();
        rows_ << row_;
        row_.cells.clear();             // the next one may have the same columns
        paraStart_ = true;
    }

    void FlushTable()
    {
        const QList<Row> rows = std::exchange(rows_, {});
        if (tablesAsLines_)
            return WriteLines(rows);
        if (rows.isEmpty() || rows.first().cells.isEmpty())
            return;
        const RichTable table = writer_.AddTable(int(rows.size()), int(rows.first().cells.size()));
        table.SetBorder(1, QColor("#C5CED4"));
        for (int row = 0; row < rows.size(); ++row)
            for (int column = 0; column < rows[row].cells.size(); ++column) {
                RichWriter cell = table.Cell(row, column);
                for (const Piece &piece : rows[row].cells[column])
                    Write(cell, piece);
            }
    }

    // One tab a column. Below a cell that reaches over several ones, the others must not move to the left, nor behind one with columns of its own.
    void WriteLines(const QList<Row> &rows)
    {
        constexpr int hair = 60;        // cells of one column end in nearly the same place
        std::vector<int> begins;        // of the columns, but for the first
        for (const Row &row : rows)
            begins.insert(begins.end(), row.ends.begin(), row.ends.end() - !row.ends.isEmpty());
        std::ranges::sort(begins);
        begins.erase(std::unique(begins.begin(), begins.end(), [](int a, int b) { return b - a < hair; }), begins.end());
        const auto tabsOf = [](const Cell &line) {
            return std::accumulate(line.begin(), line.end(), qsizetype(0), [](qsizetype sum, const Piece &piece) { return sum + piece.text.count('\t'); });
        };
        std::vector<std::map<qsizetype, QList<Cell>>> lines;        // of each row, by their columns
        std::map<qsizetype, qsizetype> tabs;                        // within a column
        for (const auto &[cells, ends] : rows) {
            lines.emplace_back();
            for (qsizetype i = 0; i < cells.size(); ++i) {
                const qsizetype column = i && ends.size() == cells.size() ? std::ranges::upper_bound(begins, ends[i - 1]) - begins.begin() : i;
                QList<Cell> &cell = lines.back()[column];
                for (const Piece &piece : cells[i]) {
                    bool isNewLine = piece.paraStart || cell.isEmpty();
                    for (const QString &text : piece.text.split(QChar::LineSeparator)) {
                        if (std::exchange(isNewLine, true))
                            cell.emplaceBack();
                        cell.last() << Piece{text, piece.style, {}, false, {}};
                    }
                }
                for (const Cell &line : std::as_const(cell))
                    tabs[column] = std::max(tabs[column], tabsOf(line));
            }
        }
        const int para = int(sheet_.para.size());
        if (!rows.isEmpty())
            sheet_.para << RichParaStyle{.name = tableRow};
        for (const auto &row : lines) {
            qsizetype height = 0;
            for (const auto &[column, cell] : row)
                height = std::max(height, cell.size());
            for (qsizetype n = 0; n < height; ++n) {
                bool isStart = true;
                qsizetype place = 0;
                const auto add = [&](const QString &text, const RichTextStyle &style) {
                    writer_.AddText(text, sheet_.TextLike(style), std::exchange(isStart, false) ? para : -1);
                };
                for (const auto &[column, cell] : row) {
                    const Cell line = cell.value(n);
                    if (std::ranges::all_of(line, [](const Piece &piece) { return piece.text.isEmpty(); }))
                        continue;
                    qsizetype begin = column;
                    for (const auto &[before, count] : tabs)
                        begin += before < column ? count : 0;
                    if (begin > place)
                        add(QString(begin - place, '\t'), {});
                    for (const Piece &piece : line)
                        add(piece.text, piece.style);
                    place = begin + tabsOf(line);
                }
            }
        }
    }

    void Write(RichWriter &writer, const Piece &piece)
    {
        const int para = piece.paraStart ? sheet_.ParaLike(piece.para) : -1;
        if (!piece.picture.isNull())
            writer.AddPicture(piece.picture, para);
        else
            writer.AddText(piece.text, sheet_.TextLike(piece.style), para);
    }

    void EndPicture()
    {
        QImage image = PictureOf(QByteArray::fromHex(hex_));
        if (image.isNull())
            return;
        if (pictureWidth_ > 0)
            image.setDevicePixelRatio(double(image.width()) / pictureWidth_);
        Emit({QString(), state_.text, state_.para, paraStart_, image});
        paraStart_ = false;
    }

    const QByteArray &rtf_;
    RichWriter &writer_;
    RichStyleSheet &sheet_;
    qsizetype at_ = 0;
    State state_;
    std::vector<State> groups_;
    std::map<int, QStringDecoder> decoders_;
    std::map<int, Font> fonts_;
    int codePage_ = 1252, usualFont_ = 0;
    bool resultIsPut_ = false;
    QList<QColor> colors_;
    QColor color_{0, 0, 0};
    QString fontName_, run_, label_;
    QByteArray hex_;
    Cell cell_;
    Row row_;
    QList<Row> rows_;
    const bool tablesAsLines_;
    int font_ = 0, skip_ = 0, pictureWidth_ = 0, pictureHeight_ = 0;
    bool colorSet_ = false, paraStart_ = true;
};
}

QByteArray WriteRTF(const QTextFrame *frame, int from, int to)
{
    return RtfWriter().Write(frame, from, to);
}

void ReadRTF(const QByteArray &rtf, RichWriter writer, RichStyleSheet &sheet)
{
    RtfReader(rtf, writer, sheet).Read();
}

QByteArray RichDocument::SaveRTF() const
{
    return WriteRTF(rootFrame());
}

void RichDocument::LoadRTF(const QByteArray &rtf)
{
    Clear();
    QTextCursor block(this);
    block.beginEditBlock();
    ReadRTF(rtf, Writer(), *sheet_);
    block.endEditBlock();
}

void ReadRTFAsLines(const QByteArray &rtf, RichDocument &document)
{
    document.Clear();
    QTextCursor block(&document);
    block.beginEditBlock();
    RichWriter writer = document.Writer();
    RtfReader(rtf, writer, document.Sheet(), true).Read();
    block.endEditBlock();
}
