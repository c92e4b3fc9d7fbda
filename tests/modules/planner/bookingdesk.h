#pragma once
#include "controls/lists/treelist.h"
#include "core/base/dates.h"
#include "modules/planner/data/plannercalls.h"
#include "modules/planner/editor/planner_edit.h"
#include "tests/support/casebooks.h"
#include "tests/support/run/answers.h"
#include "tests/support/window/window.h"

namespace booking {
constexpr int anna = 12, bo = 13, room1 = 100012, karl = 516, maria = 515, olle = 518, per = 4711;
inline const QString persInRoom = "{0000000A-0000-4000-8000-000000000003}", karls = "{0000000A-0000-4000-8000-000000000005}",
                     karlsPlace = "{0000000C-0000-4000-8000-000000000001}";

inline DateTime June(int day, int hour = 0, int minute = 0) { return DateTime(QDate(2024, 6, day), QTime(hour, minute)); }

// "My work" with the planner module.
struct Desk : CaseBooks {
    using Exchange = TZVplannerData::Exchange;

    explicit Desk(const QString &login = "anna") : CaseBooks((RegisterModuleDataClass<TZVplannerData>(), nullptr), login), work(Show(0, 0)) {}

    TZVplannerData &Module() { return *static_cast<TZVplannerData *>(work.FindModule(miPlanner)); }
    Exchange Request(DateTime start, const QList<int> &keys = {anna}, const QList<int> &patients = {karl})
    {
        const Exchange document = work.GetParty()->WriteExchangeParty();
        document.Appointment().Unit().SetID(3);
        const AppointmentDetail detail = document.Appointment().AppointmentDetail().Add();
        detail.SetStartTime(DateTimeToXML(start));
        detail.SetEndTime(DateTimeToXML(start.AddMinutes(30)));
        for (const int key : keys)
            AddDetailResource(detail, key);
        for (const int patient : patients)
            detail.Patient().Add().SetID(patient);
        return document;
    }
    TfrmplannerEdit *New(const Exchange &request, const QString &more = {})
    {
        TZVModuleParamCmdExchange param("vsNew:-1:EditType|ePlannerItem" + more);
        param.SetExchangeXML(request);
        return Open<TfrmplannerEdit>(TZVOpenModuleCommand(miPlanner, mcNew, param).GetText());
    }
    TfrmplannerEdit *Edit(const QString &id)
    {
        Module().EditAppointment(nullptr, id);
        return qobject_cast<TfrmplannerEdit *>(work.GetActiveFrame());
    }
    // What was saved here and is not deleted, by time.
    Recordset Booked()
    {
        clinic.store.Begin(false);
        const auto end = qScopeGuard([this] { clinic.store.Rollback(); });
        return clinic.store.Read("SELECT * FROM TmItem WHERE UnitID = 3 AND Deleted = 0 AND Created = ? ORDER BY AppStart, COALESCE(TmResourceID, 0)", {Now()});
    }

    TZVFramesetContainer &work;
};

inline void BookPlace(const QString &place, const QString &item)
{
    PlannerRows rows = GetWaitingItem(place);
    rows.items.Set("Booked", true);
    rows.items.Set("TmItemID", item);
    rows.items.Post();
    SaveWaitingItem(rows);
}

inline void TypeCell(TZVTreeList *list, int row, int column, const QString &text)
{
    list->EditCell(list->GetRow(row), column);
    if (auto *const edit = qobject_cast<QLineEdit *>(list->SubTreeList->indexWidget(list->SubTreeList->currentIndex())))
        edit->setText(text);
    list->CommitCell();
}
}
