#pragma once
#include "framework/customsettings.h"

class TSPBasePlanner;

enum TSPTimeScale { ts5Minutes, ts10Minutes, ts15Minutes, ts20Minutes, ts30Minutes, ts1Hour };
enum TSPGroupBy { grNone, grDate, grResource };
constexpr int MinutesOf(TSPTimeScale scale) { return std::array{5, 10, 15, 20, 30, 60}[size_t(std::clamp<int>(scale, ts5Minutes, ts1Hour))]; }

enum PlannerDoubleClick { dcView, dcEdit, dcOpenCaseBook, dcSendToModule };
enum PatientCodeDisplay { pcCodeNumber, pcBirthDate, pcPhoneNumber, pcNothing };

struct TZVPlannerSettings {
    int doubleClickAction = dcView;
    int macroModuleID = -1;
    int overviewResolution = ts20Minutes;
    int patCodeDisplay = pcCodeNumber;
    bool patArrivedOnOpenCaseBook = false, patArrivedOnSendToModule = false, patNotifyByDefault = false;
    bool appOtherUnitShowGrayed = true, showPatAge = false, appShowToDo = false, appWhy = true;
    int workDayStart = 480, workDayEnd = 1020;          // minutes after midnight

    static auto Fields()
    {
        using S = TZVPlannerSettings;
        return std::tuple{
            Field{"DoubleClickAction", &S::doubleClickAction}, Field{"MacroModuleID", &S::macroModuleID},
            Field{"OverviewResolution", &S::overviewResolution}, Field{"PatCodeDisplay", &S::patCodeDisplay},
            Field{"PatArrivedOnOpenCaseBook", &S::patArrivedOnOpenCaseBook}, Field{"PatArrivedOnSendToModule", &S::patArrivedOnSendToModule},
            Field{"PatNotifyByDefault", &S::patNotifyByDefault}, Field{"AppOtherUnitShowGrayed", &S::appOtherUnitShowGrayed},
            Field{"ShowPatAge", &S::showPatAge}, Field{"AppShowToDO", &S::appShowToDo}, Field{"AppWhy", &S::appWhy},
            Field{"WorkDayStart", &S::workDayStart}, Field{"WorkDayEnd", &S::workDayEnd}};
    }
    static TRegItem *PlannerSettingsNode();
    static TZVPlannerSettings Load() { return TZVCustomSettings(PlannerSettingsNode()).Read<TZVPlannerSettings>(); }
    void Save() const { TZVCustomSettings(PlannerSettingsNode()).Write(*this); }

    QTime WorkDayStart() const;                         // 08:00 and 17:00 for what is no time
    QTime WorkDayEnd() const;
    TSPTimeScale TimeScale() const { return TSPTimeScale(std::clamp<int>(overviewResolution, ts5Minutes, ts1Hour)); }
};

enum PlannerType { ptDays, ptWeek, ptMonth, ptWorkWeek, ptOneDayStrip, ptFreeSlots, ptNoPlanner };

// What a planner shows, under a name.
class TzvStoredPlannerView {
public:
    struct Resource {
        UnitID unitID;
        int resourceID = -1;
        bool operator==(const Resource &) const = default;
    };

    QString name = "DefaultPlanner";
    PlannerType plannerType = ptDays;
    int dayCount = 3;           // -1 for months
    TSPGroupBy groupBy = grDate;
    TSPTimeScale timeScale = ts30Minutes;
    bool timeScaleAuto = false; // that of the settings instead
    QList<Resource> resources;

    void Clear();
    void AddResource(UnitID unit, int key) { resources << Resource{unit, key}; }
    void Assign(const TSPBasePlanner *planner);
    static PlannerType PlannerTypeOf(const TSPBasePlanner *planner);
};
