#include "core/session/colours.h"
#include "core/base/files.h"

namespace {
// 0 to 255, as the eye weighs the three.
int Brightness(const QColor &c) { return qGray(c.rgb()); }

struct NamedColour {
    const char *name;
    QColor &(*in)(ColourScheme &);
};
constexpr NamedColour fileColours[] = {
    {"Window", [](ColourScheme &s) -> QColor & { return s.window; }},
    {"List", [](ColourScheme &s) -> QColor & { return s.base; }},
    {"ListStripe", [](ColourScheme &s) -> QColor & { return s.stripe; }},
    {"GridLine", [](ColourScheme &s) -> QColor & { return s.grid; }},
    {"ButtonFace", [](ColourScheme &s) -> QColor & { return s.heading; }},
    {"TabBackground", [](ColourScheme &s) -> QColor & { return s.tabGround; }},
    {"WindowText", [](ColourScheme &s) -> QColor & { return s.text; }},
    {"WindowTextHigLight", [](ColourScheme &s) -> QColor & { return s.warning; }},
    {"Selection", [](ColourScheme &s) -> QColor & { return s.selection; }},
    {"Info", [](ColourScheme &s) -> QColor & { return s.preview; }},
    {"MyWorkTab", [](ColourScheme &s) -> QColor & { return s.workspaces[0].tab; }},
    {"MyWorkTitle", [](ColourScheme &s) -> QColor & { return s.workspaces[0].title; }},
    {"CaseBookTab", [](ColourScheme &s) -> QColor & { return s.workspaces[1].tab; }},
    {"CaseBookTitle", [](ColourScheme &s) -> QColor & { return s.workspaces[1].title; }},
    {"PatientTab", [](ColourScheme &s) -> QColor & { return s.workspaces[2].tab; }},
    {"PatientTitle", [](ColourScheme &s) -> QColor & { return s.workspaces[2].title; }},
};
}

QColor TZVDivWorkSpaceColor::GetHighLightTextColor() const
{
    const bool readable = ContrastColor(scheme_.warning, scheme_.base, 100) == scheme_.warning;
    return readable ? scheme_.warning : scheme_.text;
}

QColor TZVDivWorkSpaceColor::GetBandColor(int row) const
{
    return scheme_.stripes && row % 2 != 0 ? scheme_.heading.darker(104) : scheme_.heading;
}

TZVFramesetColor::TZVFramesetColor()
    : scheme_(MakeScheme(csZRK, desktop)), workspaces_{{scheme_, 0}, {scheme_, 1}, {scheme_, 2}}, div_(scheme_)
{
}

void TZVFramesetColor::SetColorSchema(TColorSchema schema)
{
    if (schema == schema_)
        return;
    schema_ = schema;
    const bool stripes = scheme_.stripes;
    scheme_ = MakeScheme(schema, desktop);
    scheme_.stripes = stripes;
}

bool TZVFramesetColor::LoadColorFile()
{
    QFile file(FindFile(GetUserDataFolder(), "Color.txt"));
    if (!file.open(QIODevice::ReadOnly))
        return false;
    ColourScheme scheme = MakeScheme(csCustom, desktop);
    for (const QString &line : QString::fromUtf8(file.readAll()).split('\n')) {
        const QString name = line.section('=', 0, 0).trimmed(), value = line.section('=', 1).trimmed();
        bool isNumber = false;
        const int number = int(value.toUInt(&isNumber, 0));
        const QColor colour = isNumber ? IntToColor(number) : QColor(value);
        for (const auto &[known, in] : fileColours)
            if (colour.isValid() && name.compare(QLatin1String(known), Qt::CaseInsensitive) == 0)
                in(scheme) = colour;
    }
    schema_ = csCustom;
    scheme_ = scheme;
    return true;
}

const TZVWorkspaceColor &TZVFramesetColor::Workspace(int kind) const
{
    return workspaces_[std::clamp(kind, 1, 3) - 1];
}

QColor ContrastColor(const QColor &colour, const QColor &reference, int step)
{
    const int other = Brightness(reference);
    const int direction = other >= 128 ? -1 : 1;        // towards the end of the scale that is further away
    QColor moved = colour;
    while (std::abs(Brightness(moved) - other) < step) {
        const auto part = [&](int value) { return std::clamp(value + direction * std::max(1, step / 4), 0, 255); };
        const QColor next(part(moved.red()), part(moved.green()), part(moved.blue()));
        if (next == moved)
            break;
        moved = next;
    }
    return moved;
}

QColor GrayColor(const QColor &colour)
{
    const int mean = int(std::lround((colour.red() + colour.green() + colour.blue()) / 3.0));
    return {mean, mean, mean};
}

QColor IntToColor(int number)
{
    if (unsigned(number) >> 24 != 0xFF)
        return {number & 0xFF, number >> 8 & 0xFF, number >> 16 & 0xFF};
    const QPalette palette = QGuiApplication::palette();
    switch (number & 0xFF) {
    case 5: return palette.color(QPalette::Base);
    case 8: return palette.color(QPalette::Text);
    case 13: return palette.color(QPalette::Highlight);
    case 14: return palette.color(QPalette::HighlightedText);
    case 15: return palette.color(QPalette::Button);
    case 17: return palette.color(QPalette::Disabled, QPalette::Text);
    case 18: return palette.color(QPalette::ButtonText);
    case 23: return palette.color(QPalette::ToolTipText);
    case 24: return palette.color(QPalette::ToolTipBase);
    default: return palette.color(QPalette::Window);
    }
}
