#pragma once
#include "modules/drawing_dictation/drawing/drawtypes.h"

// How new lines, areas and texts look.
struct DrawStyle {
    QColor color = Qt::black;           // opaque
    int alpha = 255, penWidth = 4, penStyle = 0, areaPattern = -1;
    QString fontName = "Arial";
    int fontSize = 12, fontStyle = 0;

    QRgb Argb() const { return qRgba(color.red(), color.green(), color.blue(), alpha); }
};

// The user's own defaults.
struct TZVDrawSettings : DrawStyle {
    int symbolID = 0, symbolRotate = 0, acuArrowDirection = 0;
    bool useLargeNeedles = false, acuHertzCombine = false, rememberSettings = true;
    int acuStimuli = nsManual, acuCun = 10 /* tenths */, acuMinutes = 30, acuCount = 3, acuHertzLow = 50, acuHertzHigh = 100, acuMilliAmpere = 100;
    int tensFrequency = 100, tensPulse = 150, tensIntensity = 50, tensMinutes = 30, tensMode = 0;
    int ultraFrequency = 0, ultraPulsetype = 0, ultraMinutes = 1;
    int magnifyZoom = 2, magnifySize = 140, nodesToExpand = 2;

    static TZVDrawSettings Load();
    void Save() const;

    static auto Fields()
    {
        using S = TZVDrawSettings;
        return std::tuple{
            Field{"DefColor32", &S::color}, Field{"DefAlpha", &S::alpha}, Field{"DefPenWidth", &S::penWidth}, Field{"DefPenStyle", &S::penStyle},
            Field{"DefAreaPattern", &S::areaPattern}, Field{"DefFontName", &S::fontName}, Field{"DefFontSize", &S::fontSize},
            Field{"DefFontStyle", &S::fontStyle}, Field{"DefSymbolID", &S::symbolID}, Field{"DefSymbolRotate", &S::symbolRotate},
            Field{"DefAcuArrowDirection", &S::acuArrowDirection}, Field{"UseLargeNeedles", &S::useLargeNeedles},
            Field{"DefAcuStimuli", &S::acuStimuli}, Field{"DefAcuCun", &S::acuCun}, Field{"DefAcuMinutes", &S::acuMinutes},
            Field{"DefAcuCount", &S::acuCount}, Field{"DefAcuHertzLow", &S::acuHertzLow}, Field{"DefAcuHertzHigh", &S::acuHertzHigh},
            Field{"DefAcuHertzCombine", &S::acuHertzCombine}, Field{"DefAcuMilliAmpere", &S::acuMilliAmpere},
            Field{"DefTensFrequency", &S::tensFrequency}, Field{"DefTensPulse", &S::tensPulse}, Field{"DefTensIntensity", &S::tensIntensity},
            Field{"DefTensMinutes", &S::tensMinutes}, Field{"DefTensMode", &S::tensMode}, Field{"DefUltraFrequency", &S::ultraFrequency},
            Field{"DefUltraPulsetype", &S::ultraPulsetype}, Field{"DefUltraMinutes", &S::ultraMinutes}, Field{"DefMagnifyZoom", &S::magnifyZoom},
            Field{"DefMagnifySize", &S::magnifySize}, Field{"NodesToExpand", &S::nodesToExpand}, Field{"RememberSettings", &S::rememberSettings}};
    }
};

// The fields of a DrawStyle, in the editor and on the settings page.
class DrawStyleFields : public QWidget {
    Q_OBJECT

public:
    enum Part { Color, PenWidth, PenStyle, Pattern, FontName, FontSize, FontStyle };
    DrawStyleFields(const char *colorName, const char *penWidthName);

    void Show(const DrawStyle &style);
    DrawStyle Read() const;

signals:
    void Changed(DrawStyleFields::Part part);       // not by Show

private:
    void SelectColor(const QColor &color);
    void ColorChosen();
    void FontChosen();

    QComboBox *color_, *penWidth_, *penStyle_, *pattern_, *fontName_, *fontSize_;
    QSlider *alpha_;
    QButtonGroup *const fontStyle_ = new QButtonGroup(this);
    QColor shownColor_;
    int recentFonts_ = 0;               // at the top of the list
};
