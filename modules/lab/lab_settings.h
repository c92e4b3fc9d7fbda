#pragma once
#include "modules/record/recordsettings.h"

struct TZVLabSettings {
    enum ResultView { byResult, bySample };

    bool navOrder = false, navResult = true;
    bool simpleResultMode = true;                       // a new result, and one opened from a tracking list, in quick entry
    bool miniToOrder = true;
    int defaResView = byResult, nodesToExp = 4;
    bool startInGroups = false, groupsCollapsed = false, infoSlideExpanded = true;
    bool savePrint = false, saveSend = false;
    AddressID defaLabAddrId;                            // chosen last
    int defaLabCatId = 0;
    int orderDaysThreshold = 1;
    bool orderWatchSort = true, resultWatchSort = true; // date descending

    static constexpr auto Fields()
    {
        using S = TZVLabSettings;
        return std::tuple{
            Field{"NavOrder", &S::navOrder}, Field{"NavResult", &S::navResult}, Field{"SimpleResultMode", &S::simpleResultMode},
            Field{"MiniToOrder", &S::miniToOrder}, Field{"DefaResView", &S::defaResView}, Field{"NodesToExp", &S::nodesToExp},
            Field{"StartInGroups", &S::startInGroups}, Field{"GroupsCollapsed", &S::groupsCollapsed}, Field{"InfoSlideExpanded", &S::infoSlideExpanded},
            Field{"SavePrint", &S::savePrint}, Field{"SaveSend", &S::saveSend}, Field{"DefaLabAddrId", &S::defaLabAddrId},
            Field{"DefaLabCatId", &S::defaLabCatId}, Field{"OrderDaysThreshold", &S::orderDaysThreshold},
            Field{"OrderWatchSort", &S::orderWatchSort}, Field{"ResultWatchSort", &S::resultWatchSort}};
    }

    // Nobody keeps them: what is read when it is needed is never out of date.
    static TZVLabSettings Load();
    void Save() const;                                  // of what was loaded just before: other frames write here too
};

class TZVLabSettingsFrame : public RecordSettings<TZVLabSettings> {
    Q_OBJECT

public:
    explicit TZVLabSettingsFrame(QWidget *parent);
};
