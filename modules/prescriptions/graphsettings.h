#pragma once
#include "core/base/record.h"

// How the medication graph looks; it stands among the settings of each prescription module.
struct GraphSettings {
    // Continuous, when necessary, temporary: of current prescriptions, then of expired ones
    QColor color1{0, 0, 255}, color2{255, 255, 0}, color3{0, 255, 0}, color4{0, 0, 128}, color5{128, 128, 0}, color6{0, 128, 0};
    int zoom = 0;                       // 0: "x 1"

    static auto Fields()
    {
        using S = GraphSettings;
        return std::tuple{Field{"GrafBarColor1", &S::color1}, Field{"GrafBarColor2", &S::color2}, Field{"GrafBarColor3", &S::color3},
                          Field{"GrafBarColor4", &S::color4}, Field{"GrafBarColor5", &S::color5}, Field{"GrafBarColor6", &S::color6},
                          Field{"GrafZoom", &S::zoom}};
    }
};
