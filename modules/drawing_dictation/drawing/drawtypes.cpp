#include "modules/drawing_dictation/drawing/drawtypes.h"
#include "controls/layout.h"
#include "core/facade/draw.h"
#include "core/session/ask.h"

namespace {
DrawNames Numbered(const QStringList &names)
{
    DrawNames numbered;
    for (const QString &name : names)
        numbered.append({int(numbered.size()), name});
    return numbered;
}

DrawNames WithUnit(const QString &format, std::initializer_list<int> values)
{
    DrawNames names;
    for (const int value : values)
        names.append({value, format.arg(value)});
    return names;
}

std::vector<DrawSymbolRow> &Symbols()
{
    static std::vector<DrawSymbolRow> symbols;
    static std::optional<Ticket> readFor;       // the next login may be at another site, where the numbers name other pictures
    if (readFor != FrameData()->ticket) {
        symbols = FromRows<DrawSymbolRow>(Ask(&IDraw::GetSymbols));
        readFor = FrameData()->ticket;
    }
    return symbols;
}
}

DrawNames DrawTypes::PainKindNames()
{
    return Numbered({tr("[Painkind not specified]"), tr("Aching"), tr("Burning"), tr("Fleeting"), tr("Slashing/Cutting"),
                     tr("Throbbing/Pulsating"), tr("Stabbing"), tr("Oppressive"), tr("Other")});
}
DrawNames DrawTypes::UltraFrequencyNames() { return Numbered({tr("[Frequency not specified]"), tr("1 MHz"), tr("3 MHz")}); }
DrawNames DrawTypes::UltraPulseTypeNames() { return Numbered({tr("[Pulsetype not specified]"), tr("Continous"), tr("Pulsating")}); }
DrawNames DrawTypes::TensModeNames() { return Numbered({tr("[Mode not specified]"), tr("Continous"), tr("Pulsating"), tr("Random")}); }
DrawNames DrawTypes::AcuStimuliNames() { return Numbered({tr("[None]"), tr("Manual"), tr("Electric")}); }
DrawNames DrawTypes::SideNames() { return Numbered({tr("[None]"), tr("Left"), tr("Right"), tr("Bilateral")}); }
DrawNames DrawTypes::MagnifyZoomNames() { return {{2, tr("200%")}, {3, tr("300%")}, {4, tr("400%")}}; }
DrawNames DrawTypes::MagnifySizeNames() { return {{140, tr("Small")}, {210, tr("Medium")}, {280, tr("Large")}}; }
DrawNames DrawTypes::Directions() { return {{0, tr("Left")}, {2, tr("Right")}, {1, tr("Up")}, {3, tr("Down")}}; }
DrawNames DrawTypes::Rotations() { return Numbered({tr("[None]"), "90", "180", "270"}); }
DrawNames DrawTypes::PenWidths() { return WithUnit(tr("%1 px"), {1, 2, 4, 8, 10, 12, 16, 20, 24}); }
DrawNames DrawTypes::PenStyles() { return Numbered({tr("Solid"), tr("Dotted"), tr("Circles"), tr("Squares")}); }
DrawNames DrawTypes::FontSizes() { return WithUnit(tr("%1 pt"), {8, 9, 10, 11, 12, 14, 18, 24, 32, 48, 56, 72}); }
DrawNames DrawTypes::AreaPatterns()
{
    return {{-1, tr("Solid")}, {27, tr("Horizontal")}, {26, tr("Vertical")}, {7, tr("10Percent")}, {9, tr("25Percent")}, {12, tr("50Percent")},
            {15, tr("75Percent")}, {36, tr("Zigzag")}, {40, tr("Weave")}, {42, tr("Divot")}, {18, tr("DiagonalDown")}, {19, tr("DiagonalUp")},
            {48, tr("Square")}, {51, tr("Diamond")}};
}

QString DrawTypes::KindName(DrawTool kind)
{
    return kind == dtSymbol ? tr("Symbol") : kind == dtNeedle ? tr("Needle") : kind == dtTens ? tr("Tens") : kind == dtUltra ? tr("Ultra") : tr("Area");
}

QString NameOf(const DrawNames &names, int value)
{
    const auto found = std::ranges::find(names, value, &TZVNameArray::value);
    return found == names.end() ? QString::number(value) : found->name;
}

QComboBox *NamesCombo(const char *name, const DrawNames &names)
{
    auto *const box = ui::MakeField<QComboBox>(name);
    for (const TZVNameArray &entry : names)
        box->addItem(entry.name, entry.value);
    return box;
}

void SelectValue(QComboBox *box, int value)
{
    box->setCurrentIndex(std::max(0, box->findData(value)));
}

QSpinBox *RangeSpin(const char *name, int maximum, int step)
{
    auto *const spin = ui::MakeField<QSpinBox>(name);
    spin->setRange(0, maximum);
    spin->setSingleStep(step);
    return spin;
}

QDoubleSpinBox *CunSpin(const char *name)
{
    auto *const spin = ui::MakeField<QDoubleSpinBox>(name);
    spin->setDecimals(1);
    spin->setRange(0.1, 2.5);
    spin->setSingleStep(0.1);
    return spin;
}

ScreenCursor GetGraphicTypeCursor(int tool)
{
    switch (tool) {
    case dtFreePen: case dtRectangle: case dtEllipse: case dtLine: case dtArrow: return crDrawPen;
    case dtFreeArea: case dtAreaRectangle: case dtAreaEllipse: return crDrawArea;
    case dtText: return crIBeam;
    case dtSymbol: return crDrawSymbol;
    case dtNeedle: return crDrawNeedle;
    case dtTens: return crDrawTens;
    case dtUltra: return crDrawUltra;
    default: return crDrawPointer;
    }
}

QRgb HexTextToColor(const QString &text)
{
    bool ok = false;
    const QRgb color = text.mid(1, 8).toUInt(&ok, 16);
    if (!ok || text.size() < 9)
        throw ConvertError(DrawTypes::tr("'%1' is not a valid integer value").arg(text));
    return color;
}

QString ColorToHexText(QRgb color)
{
    return QString::asprintf("$%08X", color);
}

QString CRLFToSpace(QString text)
{
    return text.replace("\r\n", " ");
}

QImage Turned(const QImage &picture, int rotateFlip)
{
    return picture.transformed(QTransform().rotate(90 * (rotateFlip & 3))).mirrored(rotateFlip & 4, false);
}

QList<DrawItemText> ItemTexts(Recordset items, int imageID)
{
    QList<DrawItemText> texts;
    for (items.First(); !items.Eof(); items.Next())
        if (const QString text = items.Text("DisplayStr"); items.Int("ImageID") == imageID && !text.isEmpty())
            texts.append({text.section(DrawItemText::separator, 0, 0), text.section(DrawItemText::separator, 1), items.Text("Comment")});
    return texts;
}

QList<DrawItemText> SortedByKind(QList<DrawItemText> texts)
{
    std::ranges::stable_sort(texts, {}, &DrawItemText::kind);
    return texts;
}

const std::vector<DrawSymbolRow> &SymbolDataSet()
{
    return Symbols();
}

std::optional<DrawSymbolRow> FindDrawSymbol(int id)
{
    std::vector<DrawSymbolRow> &symbols = Symbols();
    if (const auto found = std::ranges::find(symbols, id, &DrawSymbolRow::id); found != symbols.end())
        return *found;
    if (id < 1)
        return std::nullopt;
    const Recordset row = Ask(&IDraw::GetSymbol, id);
    return row.IsEmpty() ? std::nullopt : std::optional(symbols.emplace_back(FromRow<DrawSymbolRow>(row)));
}
