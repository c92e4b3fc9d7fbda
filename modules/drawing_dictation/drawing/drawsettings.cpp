#include "modules/drawing_dictation/drawing/drawsettings.h"
#include "controls/fields/choicebox.h"
#include "controls/layout.h"
#include "controls/style.h"
#include "core/session/framedata.h"
#include "framework/modulesettings.h"

namespace {
constexpr int mostRecentFonts = 5;

QIcon Swatch(const QColor &color)
{
    QPixmap swatch(16, 16);
    swatch.fill(Look().edge);
    QPainter(&swatch).fillRect(1, 1, 14, 14, color);
    return swatch;
}
}

TZVDrawSettings TZVDrawSettings::Load()
{
    auto settings = ModuleSettings(miDraw).Read<TZVDrawSettings>();
    if (settings.fontName.isEmpty())
        settings.fontName = DrawStyle().fontName;
    return settings;
}

void TZVDrawSettings::Save() const
{
    ModuleSettings(miDraw).Write(*this);
}

DrawStyleFields::DrawStyleFields(const char *colorName, const char *penWidthName)
    : color_(NamesCombo(colorName, {})), penWidth_(NamesCombo(penWidthName, DrawTypes::PenWidths())),
      penStyle_(NamesCombo("cxComboPenStyle", DrawTypes::PenStyles())), pattern_(NamesCombo("cxComboAreaPattern", DrawTypes::AreaPatterns())),
      fontName_(NamesCombo("cxFontName", {})), fontSize_(NamesCombo("cxComboFontSize", DrawTypes::FontSizes())), alpha_(new QSlider(Qt::Horizontal))
{
    using namespace ui;
    for (const auto &[name, rgb] : {std::pair(tr("Black"), 0x000000), {tr("Red"), 0xFF0000}, {tr("Maroon"), 0x800000}, {tr("Orange"), 0xFF8000},
                                    {tr("Yellow"), 0xFFFF00}, {tr("Lime"), 0x00FF00}, {tr("Green"), 0x008000}, {tr("Aqua"), 0x00FFFF},
                                    {tr("Blue"), 0x0000FF}, {tr("Navy"), 0x000080}, {tr("Fuchsia"), 0xFF00FF}, {tr("Purple"), 0x800080},
                                    {tr("Gray"), 0x808080}, {tr("White"), 0xFFFFFF}})
        color_->addItem(Swatch(QColor(rgb)), name, QColor(rgb));
    color_->addItem(tr("Other..."));
    for (const QString &family : QFontDatabase::families())
        if (QFontDatabase::isSmoothlyScalable(family))
            fontName_->addItem(family);
    fontName_->setSizeAdjustPolicy(QComboBox::AdjustToMinimumContentsLengthWithIcon);
    fontSize_->setMinimumWidth(int(Wide::Number));
    alpha_->setObjectName("cxTrackAlpha");
    alpha_->setRange(1, 255);
    auto *const percent = new QLabel;
    percent->setObjectName("cxLblAlpha");
    percent->setMinimumWidth(percent->fontMetrics().horizontalAdvance("100%"));
    on(alpha_, &QSlider::valueChanged, percent, [percent](int alpha) { percent->setText(QString::number(alpha * 100 / 255) + '%'); });
    percent->setText("0%");
    auto *const styles = new QHBoxLayout;
    styles->setSpacing(0);
    fontStyle_->setExclusive(false);
    for (const auto &[name, caption, icon, bit] : {std::tuple("sbtnFontBold", tr("B"), "bold", dfBold), {"sbtnFontItalic", tr("I"), "italic", dfItalic},
                                                   {"sbtnFontUnderline", tr("U"), "underline", dfUnderline},
                                                   {"sbtnFontStrike", tr("ABC"), "strikeout", dfStrikeOut}}) {
        auto *const button = new QToolButton;
        button->setObjectName(name);
        button->setText(caption);
        button->setIcon(Icon(icon));
        button->setCheckable(true);
        fontStyle_->addButton(button, bit);
        styles->addWidget(button);
    }
    styles->addStretch();
    setLayout(form(line(tr("Color"), color_), line(tr("Opacity"), alpha_, percent), line(tr("Pen width"), penWidth_), line(tr("Pen style"), penStyle_),
                   line(tr("Pattern"), pattern_), line(tr("Font settings"), fontName_), row(fontSize_, styles)));
    layout()->setContentsMargins(0, 0, 0, 0);

    on(ChoiceBox::Of(color_), &ChoiceBox::Settled, this, &DrawStyleFields::ColorChosen);
    on(ChoiceBox::Of(fontName_), &ChoiceBox::Picked, this, &DrawStyleFields::FontChosen);
    on(alpha_, &QSlider::valueChanged, this, [this] { emit Changed(Color); });
    on(fontStyle_, &QButtonGroup::idToggled, this, [this] { emit Changed(FontStyle); });
    for (const auto &[box, part] : {std::pair(penWidth_, PenWidth), {penStyle_, PenStyle}, {pattern_, Pattern}, {fontName_, FontName}, {fontSize_, FontSize}})
        on(box, &QComboBox::currentIndexChanged, this, [this, part] { emit Changed(part); });
}

void DrawStyleFields::SelectColor(const QColor &color)
{
    const QSignalBlocker quiet(color_);
    shownColor_ = color.toRgb();
    if (color_->findData(shownColor_) < 0)
        color_->insertItem(color_->count() - 1, Swatch(color), color.name().toUpper(), shownColor_);
    color_->setCurrentIndex(color_->findData(shownColor_));
}

void DrawStyleFields::ColorChosen()
{
    const QColor color = color_->currentData().isValid() ? color_->currentData().value<QColor>() : QColorDialog::getColor(shownColor_, this);
    SelectColor(color.isValid() ? color : shownColor_);
    if (color.isValid())
        emit Changed(Color);
}

void DrawStyleFields::FontChosen()
{
    const QSignalBlocker quiet(fontName_);
    const QString name = fontName_->currentText();
    if (fontName_->findText(name) < recentFonts_)
        return;
    if (!recentFonts_)
        fontName_->insertSeparator(0);
    fontName_->insertItem(0, name);
    fontName_->setCurrentIndex(0);
    if (++recentFonts_ > mostRecentFonts)
        fontName_->removeItem(--recentFonts_);
}

void DrawStyleFields::Show(const DrawStyle &style)
{
    const QSignalBlocker quiet(this);
    SelectColor(style.color);
    alpha_->setValue(style.alpha);
    SelectValue(penWidth_, style.penWidth);
    SelectValue(penStyle_, style.penStyle);
    SelectValue(pattern_, style.areaPattern);
    if (fontName_->findText(style.fontName) < 0)
        fontName_->addItem(style.fontName);         // another workstation may have it
    fontName_->setCurrentIndex(fontName_->findText(style.fontName));
    SelectValue(fontSize_, style.fontSize);
    for (QAbstractButton *const button : fontStyle_->buttons())
        button->setChecked(style.fontStyle & fontStyle_->id(button));
}

DrawStyle DrawStyleFields::Read() const
{
    DrawStyle style{shownColor_, alpha_->value(), penWidth_->currentData().toInt(), penStyle_->currentData().toInt(), pattern_->currentData().toInt(),
                    fontName_->currentText(), fontSize_->currentData().toInt()};
    for (QAbstractButton *const button : fontStyle_->buttons())
        style.fontStyle |= button->isChecked() ? fontStyle_->id(button) : 0;
    return style;
}

#include "moc_drawsettings.cpp"
