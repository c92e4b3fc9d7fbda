#pragma once
#include "core/base/datetime.h"

// Working times: how the template cycles of one user or room fall on the days of the calendar. The book and the server's count of
// free slots must agree on it.

struct TemplateBlock {          // slots of one type, one after the other
    int code = 0;
    int day = 0;                // of the cycle, from 0
    int start = 0;              // minutes after midnight
    int length = 0, count = 0;  // minutes of a slot; slots
};

struct TemplateCycle {
    DateTime from, to;
    int days = 7;
    int sortOrder = 0;          // the lowest wins a day, also when it has no block on it
    QList<TemplateBlock> blocks;
};

struct PlacedBlock {
    int cycle, block;           // places in what was given
    DateTime start, stop;
};

// The blocks that begin on the days from first to last, by their start. Blocks beyond the cycle's length and empty ones are left out.
QList<PlacedBlock> PlaceTemplateBlocks(const QList<TemplateCycle> &cycles, DateTime first, DateTime last);
