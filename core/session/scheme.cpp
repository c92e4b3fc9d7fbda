#include "core/session/scheme.h"

namespace {
const ColourScheme zrk{
    "#EEF1F3", "#FFFFFF", "#F6F8F9", "#E2E7EA", "#E6ECEE", "#D0D8DC", "#C5CED4", "#78868F", "#1C262B", "#5A6872", "#0F5FA6",
    "#D3E7F7", "#E1E7EB", "#A3211A", "#FBE4E1", "#744700", "#FFEBBF", "#C77F00", "#FDFBF3",
    {{"#DAE1F0", "#2D3F66"}, {"#C6E0E2", "#0B4F5C"}, {"#E9DEEC", "#5F3566"}}, false};
const ColourScheme flat{
    "#F4F5F6", "#FFFFFF", "#FAFBFB", "#E6E9EB", "#EFF1F2", "#DDE1E3", "#D2D7DA", "#78868F", "#1C262B", "#5A6872", "#0F5FA6",
    "#D3E7F7", "#E1E7EB", "#A3211A", "#FBE4E1", "#744700", "#FFEBBF", "#C77F00", "#FFFFFF",
    {{"#E6EAF3", "#2D3F66"}, {"#DCECED", "#0B4F5C"}, {"#F0E8F2", "#5F3566"}}, true};

QColor Mix(const QColor &one, const QColor &other, double share)
{
    auto part = [&](int a, int b) { return int(std::lround(a + (b - a) * share)); };
    return {part(one.red(), other.red()), part(one.green(), other.green()), part(one.blue(), other.blue())};
}
}

ColourScheme MakeScheme(TColorSchema schema, const QPalette &desktop)
{
    if (schema == csZRK_Flat)
        return flat;
    ColourScheme scheme = zrk;
    const QColor window = desktop.color(QPalette::Window);
    // The window colour of the desktop is only taken when it is light, since the colours of texts stay the same.
    if ((schema == csWindow || schema == csXPTheme) && window.lightness() >= 200) {
        scheme.window = window;
        scheme.stripe = Mix(scheme.base, window, 0.4);
        scheme.grid = window.darker(106);
        scheme.heading = window.darker(104);
        scheme.tabGround = window.darker(112);
        scheme.hairline = window.darker(118);
        scheme.idleSelection = window.darker(106);
    }
    return scheme;
}
