#pragma once
#include "modules/planner/planner_data.h"

// What the waiting list, the view of a place and a patient's appointments do with a place.

TZVplannerData::Exchange PlaceRequest(const TZVParty &party, const QString &place);     // asks for its appointment; an empty id for none
QString BookPlaceCommand(const TZVParty &party, const QString &place);
bool CallPlace(TZVplannerData &module, const QString &place);           // prints the letters; only then is it called
bool PrintPlace(TZVplannerData &module, const QString &place);
QString PlaceLinkText(TermID category, DateTime bookBefore);
QString PlaceNotice(bool isNew, const QString &list, const QString &place);
