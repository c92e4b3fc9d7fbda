#pragma once
#include "controls/layout.h"
#include "framework/customsettings.h"
#include "framework/settingsframe.h"

// How the user reads casebooks.
struct TZVJourSettings {
    bool showDeleted = false, showSelectedCasebook = false, dateAsc = false;
    int monthFilter = 0;                // how many months back; 0: all
    bool showAge = false;
    int cbView = 0;                     // 1: by time
    QString compressedView;             // modules of whose records only the keyword is shown: "3,5"

    static auto Fields()
    {
        using S = TZVJourSettings;
        return std::tuple{Field{"ShowDeleted", &S::showDeleted}, Field{"ShowSelectedCasebook", &S::showSelectedCasebook}, Field{"DateAsc", &S::dateAsc},
                          Field{"MonthFilter", &S::monthFilter}, Field{"ShowAge", &S::showAge}, Field{"CBView", &S::cbView},
                          Field{"CompressedView", &S::compressedView}};
    }
    QSet<int> CompressedModules() const;
};

class TZVJournalSettingsFrame : public TZVSettingsFrame {
    Q_OBJECT

public:
    explicit TZVJournalSettingsFrame(QWidget *parent);

    void LoadSettings() override;
    void SaveSettings() override;
    void CancelSettings() override {}

private:
    TZVCustomSettings Node() const;
    Bind<TZVJourSettings> bind_;
    QListWidget *const clbModule_;
};
