#pragma once
#include "controls/cursors.h"
#include "core/base/record.h"

// A tool, and the kind of object that it makes. The numbers are stored.
enum DrawTool {
    dtFreePen, dtRectangle, dtEllipse, dtLine, dtArrow, dtFreeArea, dtAreaRectangle, dtAreaEllipse, dtText,
    dtSymbol = 10, dtNeedle = 20, dtTens = 30, dtUltra = 31, dtSelect = 255
};
enum DrawFontStyle { dfBold = 1, dfItalic = 2, dfUnderline = 4, dfStrikeOut = 8 };
enum NeedleStimuli { nsNone, nsManual, nsElectric };
constexpr int acupunctureImage = 2;     // ImageType

// Values are stored, names only shown.
struct TZVNameArray {
    int value;
    QString name;
};
using DrawNames = QList<TZVNameArray>;

struct DrawTypes {
    Q_DECLARE_TR_FUNCTIONS(DrawTypes)

public:
    static DrawNames PainKindNames(), UltraFrequencyNames(), UltraPulseTypeNames(), TensModeNames(), AcuStimuliNames(), SideNames();
    static DrawNames MagnifyZoomNames(), MagnifySizeNames();
    static DrawNames Directions(), Rotations(), PenWidths(), PenStyles(), AreaPatterns(), FontSizes();
    static QString KindName(DrawTool kind);         // of the objects that lists show
};
QString NameOf(const DrawNames &names, int value);

// Fields of the drawing forms
QComboBox *NamesCombo(const char *name, const DrawNames &names);
void SelectValue(QComboBox *box, int value);        // the first item for one that it does not have
QSpinBox *RangeSpin(const char *name, int maximum, int step = 1);
QDoubleSpinBox *CunSpin(const char *name);

ScreenCursor GetGraphicTypeCursor(int tool);
QRgb HexTextToColor(const QString &text);           // "$AARRGGBB"; throws ConvertError
QString ColorToHexText(QRgb color);
QString CRLFToSpace(QString text);
QImage Turned(const QImage &picture, int rotateFlip);       // quarter turns to the right; from 4 on mirrored after it

// What lists and printouts say of an object: its DisplayStr, parted.
struct DrawItemText {
    QString kind, details, comment;
    static constexpr char separator[] = "#DRAW#";
    QString Line() const { return kind + ": " + details; }
    QString LineWithComment() const { return comment.isEmpty() ? Line() : Line() + " (" + CRLFToSpace(comment) + ')'; }
};
QList<DrawItemText> ItemTexts(Recordset items, int imageID);        // of those that have one, in the order of painting
QList<DrawItemText> SortedByKind(QList<DrawItemText> texts);

struct DrawSymbolRow {
    enum Type { Plain, BlackAndWhite, Transparent = 3 };
    int id = 0, type = Plain;
    QString name, description;
    bool active = false;
    QByteArray picture;

    bool IsBW() const { return type == BlackAndWhite; }
    bool IsTransparent() const { return type == BlackAndWhite || type == Transparent; }
    static constexpr auto Fields()
    {
        using S = DrawSymbolRow;
        return std::tuple{Field{"SymbolID", &S::id}, Field{"SymbolType", &S::type}, Field{"Name", &S::name}, Field{"Description", &S::description},
                          Field{"Active", &S::active}, Field{"Symbol", &S::picture}};
    }
};
const std::vector<DrawSymbolRow> &SymbolDataSet();          // read once for a login
std::optional<DrawSymbolRow> FindDrawSymbol(int id);        // one that has come since is fetched, and stays in the list
