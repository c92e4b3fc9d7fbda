#pragma once
#include "modules/planner/planner_data.h"

// What the waiting list, the view of a place and a patient's appointments do with a place.

TZVplannerData::Exchange PlaceRequest(const TZVParty &party, const QString &place);     // asks for its appointment; an empty id for none
QString BookPlaceCommand(const TZVParty &party, const QString &place);
// Prints the letters; only then is it called. Of a place that a colleague has changed since that version the user is told instead.
bool CallPlace(TZVplannerData &module, const QString &place, int version);
bool PrintPlace(TZVplannerData &module, const QString &place);
QString PlaceLinkText(TermID category, DateTime bookBefore);
QString PlaceNotice(bool isNew, const QString &list, const QString &place);
