#include "modules/planner/waiting/waitingplace.h"
#include "core/base/dates.h"
#include "core/base/msgdialogs.h"
#include "modules/planner/data/plannercalls.h"
#include "modules/planner/planner_exchange.h"

TZVplannerData::Exchange PlaceRequest(const TZVParty &party, const QString &place)
{
    const TZVplannerData::Exchange document = party.WriteExchangeParty();
    document.SetSourceModuleID(miWaitingList);
    document.SetRequestModuleID(miWaitingList);
    document.SetRequestIdent(place);
    if (IsPlannerID(place))
        TZVplannerData::FillWaitingTransfer(place, document);
    return document;
}

QString BookPlaceCommand(const TZVParty &party, const QString &place)
{
    TZVModuleParamCmdExchange param;
    param.SetViewState(vsNew);
    param.SetExchangeXML(PlaceRequest(party, place));
    param.params.Add("EditType", "ePlannerItem");
    return TZVOpenModuleCommand(miPlanner, mcNew, param).GetText();
}

bool CallPlace(TZVplannerData &module, const QString &place, int version)
{
    PlannerRows rows = GetWaitingItem(place);
    if (!rows)
        return false;
    const auto tell = [&](const QString &advice) {
        MessageDlgDefault(TZVplannerData::tr("This place on the waiting list has been changed by %1 meanwhile.").arg(CreatorOf(rows.items).name) + advice, mtWarning, mbOK);
    };
    const auto stand = [&] { return std::tuple(rows.items.Date("Called"), rows.items.Bool("Booked"), rows.items.Bool("Deleted")); };
    if (rows.items.Int("TmWItemVersion") != version) {          // he may be called, booked or taken off the list by now
        tell({});
        return false;
    }
    const auto before = stand();
    if (!module.PrintWaitingItems("Waiting_Call1", rows.items, rows.patients))
        return false;
    try {
        rows = GetWaitingItem(place);       // two desks may call from the same list, and each has its print dialog open for a while
        if (stand() != before) {
            tell(' ' + TZVplannerData::tr("Destroy the letter."));
            return true;
        }
        rows.items.Set("Called", Today());
        rows.items.Post();
        SaveWaitingItem(rows);
    } catch (...) {
        MessageDlgDefault(TZVplannerData::tr("The call letter is printed, but the place could not be marked as called. Edit "
                                             "the place and tick \"Called\", or destroy the letter."),
                          mtWarning, mbOK);
        throw;
    }
    return true;
}

bool PrintPlace(TZVplannerData &module, const QString &place)
{
    const PlannerRows rows = GetWaitingItem(place);
    return rows && module.PrintWaitingItems("Waiting_Card1", rows.items, rows.patients);
}

// It becomes the text of a task or a message, which colleagues in other countries read, too.
QString PlaceLinkText(TermID category, DateTime bookBefore)
{
    return (category ? FrameData()->GetTerm(category).termName : QString()) + ' ' + TZVplannerData::tr("Book before") + "  "
        + DateTimeToXMLDate(bookBefore);
}

QString PlaceNotice(bool isNew, const QString &list, const QString &place)
{
    return QString(isNew ? "New" : "Update") + ";Waiting;WLstID" + list + ';' + place;
}
