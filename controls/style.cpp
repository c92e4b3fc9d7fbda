#include "controls/style.h"

namespace {
ColourScheme &Current()
{
    static ColourScheme scheme = MakeScheme(csZRK, {});
    return scheme;
}
}

const ColourScheme &Look()
{
    return Current();
}

QFont TextFont(TextStyle style)
{
    QFont font(QStringList{"Open Sans", "DejaVu Sans"});
    const double points[] = {10, 9, 10, 11, 12, 18};
    font.setPointSizeF(points[int(style)]);
    font.setBold(style > TextStyle::Small);
    return font;
}

void SetLook(const ColourScheme &scheme)
{
    Current() = scheme;
    QApplication::setStyle("Fusion");
    QApplication::setFont(TextFont(TextStyle::Normal));
}
