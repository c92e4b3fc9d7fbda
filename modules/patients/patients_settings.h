#pragma once
#include "modules/record/recordsettings.h"

// How the patient search begins.
struct TZVPatientAttribSettings {
    int defaultFocus = 0;               // 0 code number, 1 birth date, 2 name
    int defaultSearchNumber = 0;        // of patients in the list; 0: all
    bool preView = true;                // the preview is closed

    static constexpr auto Fields()
    {
        using S = TZVPatientAttribSettings;
        return std::tuple{Field{"DefaultFocus", &S::defaultFocus}, Field{"DefaultSearchNumber", &S::defaultSearchNumber}, Field{"PreView", &S::preView}};
    }
};

class TZVPatientattributesSettingsFrame : public RecordSettings<TZVPatientAttribSettings> {
    Q_OBJECT

public:
    explicit TZVPatientattributesSettingsFrame(QWidget *parent);
};
