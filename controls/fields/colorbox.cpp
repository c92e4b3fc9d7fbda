#include "controls/fields/colorbox.h"
#include "controls/layout.h"

ColorComboBox::ColorComboBox(const QString &name)
{
    setObjectName(name);
    setMinimumWidth(int(ui::Wide::LongChoice));
    setPlaceholderText(tr("No color choosed"));
    for (const QString &known : QColor::colorNames())
        if (const QColor color(known); color.alpha())
            Add(count(), color, known);
    addItem("...");
    on(this, &ChoiceBox::Picked, this, [this] {
        const QColor color = currentData().isValid() ? GetColor() : QColorDialog::getColor(chosen_, this);
        SetColor(color.isValid() ? color : chosen_);
    });
}

void ColorComboBox::Add(int place, const QColor &color, const QString &name)
{
    QPixmap patch(14, 14);
    patch.fill(color);
    insertItem(place, patch, name, color);
}

void ColorComboBox::SetColor(const QColor &color)
{
    if (color.isValid() && findData(color) < 0)
        Add(0, color, color.name());
    setCurrentIndex(findData(chosen_ = color));
}

#include "moc_colorbox.cpp"
