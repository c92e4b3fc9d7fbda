#pragma once
#include "core/base/dates.h"
#include "core/base/templatefile.h"
#include "reports/page.h"

class TppReport;

// What templates are made of. The properties have the names of the template files, so that reading, writing, formulas and the designer
// need no code for each class; "Font.Size" is the property Font_Size. Places and sizes are in the report's units, and 0 means: as the
// content asks.
struct ReportFormula {              // a property that is a formula by itself: GroupBy := Sort
    QString text;
    bool operator==(const ReportFormula &) const = default;
};

class TppComponent : public QObject {
    Q_OBJECT
    Q_PROPERTY(double Left MEMBER left)
    Q_PROPERTY(double Top MEMBER top)
    Q_PROPERTY(double Width MEMBER width)
    Q_PROPERTY(double Height MEMBER height)
    Q_PROPERTY(QColor Color MEMBER color)
    Q_PROPERTY(bool Transparent MEMBER transparent)
    Q_PROPERTY(bool Visible MEMBER visible)
    Q_PROPERTY(QString UserName MEMBER userName)
    Q_PROPERTY(int Tag MEMBER tag)
    Q_PROPERTY(bool ShiftWithParent MEMBER shiftWithParent)
    Q_PROPERTY(bool ReprintOnOverFlow MEMBER reprintOnOverFlow)

public:
    static constexpr double unplaced = -1e6;            // a left or top that follows from the components before it, when the template is read
    double left = 0, top = 0, width = 0, height = 0;
    QColor color = Qt::white;
    bool transparent = false, visible = true;
    QString userName;
    int tag = 0;                                        // of a fillable component: its place in the order of filling in, from 1

    bool shiftWithParent = true;                        // moves down when a text above it grows
    bool reprintOnOverFlow = false;                     // again on each page to which its band goes on

    QMap<QString, QString> formulas;                    // "Visible" → "Comment <> ''", worked out each time the component prints
    QList<std::pair<QString, QVariant>> unknown;        // properties of another version, written back as they were

    QString GetUserName() const { return userName.isEmpty() ? objectName() : userName; }
    TppReport *Report() const;                          // none outside of a report
    template<class T> QList<T *> Parts() const { return findChildren<T *>(QString(), Qt::FindDirectChildrenOnly); }

    // In page units, within the band
    double Scale() const;
    virtual QSizeF Size() const { return QSizeF(width, height) * Scale(); }
    QRectF Box() const { return {QPointF(left, top) * Scale(), Size()}; }
    double Room() const;                                // from its left edge to the right margin
    virtual bool Grows() const { return false; }
    virtual bool Follows() const { return false; }      // its lower edge moves down with the end of a text beside it
    virtual bool Vanishes() const { return false; }     // now: what stands below moves up
    virtual double NeededHeight(double boxWidth) const { return 0; }        // of one that grows
    virtual void Draw(Page &page, const QRectF &box) const {}
};

// A class that this version does not know. It prints nothing and is written back whole.
class TppUnknown : public TppComponent {
    Q_OBJECT
public:
    TemplateObject object;
};

class TppBand : public TppComponent {
    Q_OBJECT
    Q_PROPERTY(BandKind Kind MEMBER kind)
    Q_PROPERTY(ReportFormula GroupBy MEMBER groupBy)
    Q_PROPERTY(bool NewPage MEMBER newPage)
    Q_PROPERTY(bool ResetPageNo MEMBER resetPageNo)
    Q_PROPERTY(bool Reprint MEMBER reprint)
    Q_PROPERTY(bool KeepTogether MEMBER keepTogether)
    Q_PROPERTY(bool Closing MEMBER closing)

public:
    enum BandKind { bkTitle, bkHeader, bkGroupHeader, bkDetail, bkGroupFooter, bkFooter, bkSummary };
    Q_ENUM(BandKind)
    BandKind kind = bkDetail;
    ReportFormula groupBy;              // a group begins where its value changes; its footer has the same formula. None: all rows
    bool newPage = false;
    bool resetPageNo = false;           // each group or row is a paper of its own: new page, own page numbers, own sums in header and footer
    bool reprint = true;                // the header of a group stands on its further pages too
    bool keepTogether = false;          // a group of up to half a page is not parted
    bool closing = false;               // the footer stands right below what the page has, so that nobody writes more above it
};

// Bands of its own inside a band: for the linked rows of the related dataset, or for all rows of another. Without a pipeline they print
// once, as the further pages of a form do.
class TppSubReport : public TppComponent {
    Q_OBJECT
    Q_PROPERTY(QString DataPipeline MEMBER dataPipeline)
    Q_PROPERTY(bool NewPage MEMBER newPage)

public:
    QString dataPipeline;
    bool newPage = false;
};

// Where a component takes its value from. Without a pipeline it is that of the report or subreport around it.
struct DataSource {
    QString dataPipeline, dataField;
    QVariant Value(const TppComponent *owner) const;    // of the current row; nothing for a null
};

// Texts

class TppTextual : public TppComponent {
    Q_OBJECT
    Q_PROPERTY(QString Font_Name MEMBER fontName)
    Q_PROPERTY(double Font_Size MEMBER fontSize)
    Q_PROPERTY(FontStyles Font_Style READ GetFontStyle WRITE SetFontStyle)
    Q_PROPERTY(QColor Font_Color MEMBER fontColor)
    Q_PROPERTY(Alignment TextAlignment MEMBER textAlignment)
    Q_PROPERTY(int MaxLength MEMBER maxLength)

public:
    enum FontStyle { fsBold = 1, fsItalic = 2, fsUnderline = 4, fsStrikeOut = 8 };
    Q_DECLARE_FLAGS(FontStyles, FontStyle)
    Q_FLAG(FontStyles)
    enum Alignment { taLeft, taCenter, taRight };
    Q_ENUM(Alignment)

    QString fontName;
    double fontSize = 10;
    FontStyles fontStyle;
    FontStyles GetFontStyle() const { return fontStyle; }
    void SetFontStyle(FontStyles style) { fontStyle = style; }
    QColor fontColor = Qt::black;
    Alignment textAlignment = taLeft;
    int maxLength = 0;                  // of a field that does not grow: the characters it was made for; shipped templates are tried with so many

    virtual QString GetText() const { return text; }    // as it prints now
    void SetText(const QString &value) { text = value; }
    QFont Font() const;
    QSizeF Size() const override;
    void Draw(Page &page, const QRectF &box) const override;

protected:
    virtual bool Wraps() const { return true; }
    QString Shown(const QVariant &value, const QString &format) const;
    TextBlock Block(const QString &now, double boxWidth) const;         // a figure is made smaller before it is broken
    Qt::Alignment Aligned() const;
    QString text;
};

class TppCustomText : public TppTextual {
    Q_OBJECT
    Q_PROPERTY(bool AutoSize MEMBER autoSize)
    Q_PROPERTY(bool WordWrap MEMBER wordWrap)

public:
    bool autoSize = false;              // as wide as its text, whatever Width says
    bool wordWrap = false;
    QSizeF Size() const override;

protected:
    bool Wraps() const override { return wordWrap && !autoSize; }
};

class TppLabel : public TppCustomText {
    Q_OBJECT
    Q_PROPERTY(QString Caption MEMBER text)
};

class TppVariable : public TppCustomText {
    Q_OBJECT
    Q_PROPERTY(ReportFormula Text MEMBER formula)
    Q_PROPERTY(QString DisplayFormat MEMBER displayFormat)

public:
    ReportFormula formula;
    QString displayFormat;
    QString GetText() const override;
};

class TppDBText : public TppCustomText, public DataSource {
    Q_OBJECT
    Q_PROPERTY(QString DataPipeline MEMBER dataPipeline)
    Q_PROPERTY(QString DataField MEMBER dataField)
    Q_PROPERTY(QString DisplayFormat MEMBER displayFormat)

public:
    QString displayFormat;              // see reports/format.h
    QString GetText() const override;
};

class TppCustomMemo : public TppTextual {
    Q_OBJECT
    Q_PROPERTY(bool Stretch MEMBER stretch)

public:
    bool stretch = true;                // grows with its text, and what stands below it moves down
    bool Grows() const override { return stretch; }
    double NeededHeight(double boxWidth) const override;
};

class TppMemo : public TppCustomMemo {
    Q_OBJECT
    Q_PROPERTY(QString Lines MEMBER text)
};

class TppDBMemo : public TppCustomMemo, public DataSource {
    Q_OBJECT
    Q_PROPERTY(QString DataPipeline MEMBER dataPipeline)
    Q_PROPERTY(QString DataField MEMBER dataField)
    Q_PROPERTY(QString DisplayFormat MEMBER displayFormat)

public:
    QString displayFormat;
    QString GetText() const override;
};

// A value with its caption, whole however long it is. The value is a field or a formula.
class TppCaptioned : public TppDBMemo {
    Q_OBJECT
    Q_PROPERTY(QString Caption MEMBER caption)
    Q_PROPERTY(ReportFormula Text MEMBER formula)

public:
    QString caption;
    ReportFormula formula;
    QString GetText() const override;
};

// Of a list. Columns stand side by side as they are written, those without a width share the rest, and their captions stand above the
// rows on each page.
class TppColumn : public TppCaptioned {
    Q_OBJECT

public:
    TppColumn();
    TextBlock Head() const;
    void DrawHead(Page &page, double headsHeight) const;
};

// Of a card: the caption at the left, one line below the other as they are written. One without a value takes no room.
class TppCardLine : public TppCaptioned {
    Q_OBJECT
    Q_PROPERTY(double CaptionWidth MEMBER captionWidth)

public:
    TppCardLine() { top = unplaced; }
    double captionWidth = 0;            // 0: 40 mm
    double Indent() const;              // of its value
    QSizeF Size() const override;
    bool Vanishes() const override { return !visible || GetText().trimmed().isEmpty(); }
    double NeededHeight(double boxWidth) const override;
    void Draw(Page &page, const QRectF &box) const override;

private:
    TextBlock Caption() const;
};

class TppCustomRichText : public TppComponent {
    Q_OBJECT
    Q_PROPERTY(bool Stretch MEMBER stretch)

public:
    bool stretch = true;
    virtual QByteArray GetRichText() const { return richText; }         // RTF, or a plain text
    QSizeF Size() const override;
    bool Grows() const override { return stretch; }
    double NeededHeight(double boxWidth) const override;
    void Draw(Page &page, const QRectF &box) const override;

protected:
    QByteArray richText;
};

class TppRichText : public TppCustomRichText {
    Q_OBJECT
    Q_PROPERTY(QByteArray RichText MEMBER richText)
};

class TppDBRichText : public TppCustomRichText, public DataSource {
    Q_OBJECT
    Q_PROPERTY(QString DataPipeline MEMBER dataPipeline)
    Q_PROPERTY(QString DataField MEMBER dataField)

public:
    QByteArray GetRichText() const override;
};

// Pictures and shapes

class TppCustomImage : public TppComponent {
    Q_OBJECT
    Q_PROPERTY(bool AutoSize MEMBER autoSize)
    Q_PROPERTY(bool Stretch MEMBER stretch)
    Q_PROPERTY(bool KeepAspect MEMBER keepAspect)
    Q_PROPERTY(bool Center MEMBER center)

public:
    bool autoSize = false, stretch = false, keepAspect = false, center = false;
    virtual QByteArray GetPicture() const { return picture; }
    void Draw(Page &page, const QRectF &box) const override;

protected:
    QByteArray picture;
};

class TppImage : public TppCustomImage {
    Q_OBJECT
    Q_PROPERTY(QByteArray Picture MEMBER picture)
};

class TppDBImage : public TppCustomImage, public DataSource {
    Q_OBJECT
    Q_PROPERTY(QString DataPipeline MEMBER dataPipeline)
    Q_PROPERTY(QString DataField MEMBER dataField)

public:
    QByteArray GetPicture() const override;
};

class TppShape : public TppComponent {
    Q_OBJECT
    Q_PROPERTY(ShapeType Shape MEMBER shape)
    Q_PROPERTY(QColor Pen_Color MEMBER penColor)
    Q_PROPERTY(double Pen_Width MEMBER penWidth)
    Q_PROPERTY(QColor Brush_Color MEMBER brushColor)
    Q_PROPERTY(bool StretchWithParent MEMBER stretchWithParent)

public:
    enum ShapeType { stRectangle, stRoundRect, stEllipse };
    Q_ENUM(ShapeType)
    ShapeType shape = stRectangle;
    QColor penColor = Qt::black, brushColor = Qt::white;
    double penWidth = 1;                // in screen pixels, as in every program; 0: no edge
    bool stretchWithParent = true;
    bool Follows() const override { return stretchWithParent; }
    void Draw(Page &page, const QRectF &box) const override;
};

class TppLine : public TppComponent {
    Q_OBJECT
    Q_PROPERTY(TppLinePositionType Position MEMBER position)
    Q_PROPERTY(TppLineStyleType Style MEMBER style)
    Q_PROPERTY(double Weight MEMBER weight)
    Q_PROPERTY(QColor Pen_Color MEMBER penColor)
    Q_PROPERTY(bool StretchWithParent MEMBER stretchWithParent)

public:
    enum TppLinePositionType { lpTop, lpBottom, lpLeft, lpRight, lpDiagLeft, lpDiagRight };
    Q_ENUM(TppLinePositionType)
    enum TppLineStyleType { lsSingle, lsDouble };
    Q_ENUM(TppLineStyleType)
    TppLinePositionType position = lpTop;       // the edge of its box along which it runs
    TppLineStyleType style = lsSingle;
    double weight = 1;                  // in points
    QColor penColor = Qt::black;
    bool stretchWithParent = true;
    bool Follows() const override { return stretchWithParent; }
    void Draw(Page &page, const QRectF &box) const override;
};

class TppCustomBarCode : public TppComponent {
    Q_OBJECT
    Q_PROPERTY(QString Data MEMBER data)
    Q_PROPERTY(Code BarCodeType MEMBER barCodeType)

public:
    enum Code { bcCode39, bcCode128, bcEAN13 };
    Q_ENUM(Code)
    QString data;
    Code barCodeType = bcCode39;
    void Draw(Page &page, const QRectF &box) const override;
};

class TppBarCode : public TppCustomBarCode {
    Q_OBJECT
};

// Widths of bars and gaps in turn, the first a bar; empty when the code cannot hold the text.
QList<int> BarCodeBars(TppCustomBarCode::Code code, const QString &text);

// Fillable components: the document module makes input fields of them, found by their user name.

class TZVppEdit : public TppCustomText {
    Q_OBJECT
    Q_PROPERTY(QString Text MEMBER text)
    Q_PROPERTY(QString Mask MEMBER mask)
    Q_PROPERTY(QString Hint MEMBER hint)

public:
    QString mask, hint;                 // the mask is an extended regular expression
};

class TZVppDate : public TppCustomText {
    Q_OBJECT
    Q_PROPERTY(QString Text READ GetText WRITE SetText)
    Q_PROPERTY(QString Hint MEMBER hint)

public:
    QString hint;
    DateTime day;                       // that was entered: paper and screen each write it in their form
    QString GetText() const override { return day.IsEmpty() ? text : DateToDisplayString(false, day); }
};

class TZVppDiagnose : public TppCustomText {
    Q_OBJECT
    Q_PROPERTY(QString Text MEMBER text)
    Q_PROPERTY(QString Hint MEMBER hint)
    Q_PROPERTY(bool ShowCode MEMBER showCode)

public:
    TZVppDiagnose() { text = "Diagnos picker"; }
    QString hint;
    bool showCode = false;
};

class TZVppMemo : public TppMemo {
    Q_OBJECT
    Q_PROPERTY(QString Hint MEMBER hint)

public:
    QString hint;
};

class TZVppFixMemo : public TppMemo {
    Q_OBJECT
    Q_PROPERTY(QString Hint MEMBER hint)

public:
    TZVppFixMemo() { stretch = false; }
    QString hint;
};

class TmyCustomCheckBox : public TppComponent {
    Q_OBJECT
    Q_PROPERTY(TmyCheckStyleType Style MEMBER style)

public:
    enum TmyCheckStyleType { csCheckInBox, csXInBox, csCheckMark, csXMark };
    Q_ENUM(TmyCheckStyleType)
    TmyCheckStyleType style = csCheckInBox;
    bool checked = true;
    virtual bool GetChecked() const { return checked; }
    QString Glyph() const;              // empty where an unchecked mark leaves nothing
    QSizeF Size() const override;
    void Draw(Page &page, const QRectF &box) const override;
};

class TmyCheckBox : public TmyCustomCheckBox {
    Q_OBJECT
    Q_PROPERTY(bool Checked MEMBER checked)
    Q_PROPERTY(QString Hint MEMBER hint)

public:
    QString hint;
};

class TmyDBCheckBox : public TmyCustomCheckBox, public DataSource {
    Q_OBJECT
    Q_PROPERTY(QString DataPipeline MEMBER dataPipeline)
    Q_PROPERTY(QString DataField MEMBER dataField)
    Q_PROPERTY(QString BooleanTrue MEMBER booleanTrue)
    Q_PROPERTY(QString BooleanFalse MEMBER booleanFalse)

public:
    QString booleanTrue = "True", booleanFalse = "False";
    bool GetChecked() const override;
};

// Template files

TppComponent *MakeComponent(const QString &className);          // nullptr for an unknown class
QList<QMetaProperty> ComponentProperties(const TppComponent &component);
QString PropertyName(const QMetaProperty &property);            // "Font.Size"
// From a template's value or the result of a formula; false when the property cannot take it.
bool SetComponentProperty(TppComponent &component, const QMetaProperty &property, const QVariant &value);
QVariant TemplateValue(const QMetaProperty &property, const QVariant &value);

void LoadComponent(TppComponent &component, const TemplateObject &object);      // with all that is in it
void PlaceComponents(TppBand &band);                            // gives places and widths to those that the template leaves without
TemplateObject SaveComponent(const TppComponent &component);
