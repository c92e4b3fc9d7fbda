#pragma once
#include "controls/lists/rowkey.h"
#include "controls/lists/treelist.h"

// What tells a row from the others, also when the list was read again. Rows with an empty key are not known again.
using RowKeyOf = std::function<RowKey(const TZVTreeListRow &row)>;
RowKey TagOf(const TZVTreeListRow &row);                // for rows whose tag is the number of what they show

// Fills a list by hand, as 'fill' does, and knows its rows again: the same one is selected, the same ones are ticked, and what is above them
// is open. None takes the place of a row that has gone: a colleague may have deleted it, and the next "Delete" would mean another one.
void FillAnew(TZVTreeList &list, const RowKeyOf &keyOf, const std::function<void()> &fill);

// Fills a list with what was asked for, as a search does. What it had before would pass for the answer to the new question, so it goes first. A list that
// could not be read says so: empty, it would tell that there is none.
void FindAnew(TZVCustomTreeList &list, const std::function<void()> &find);
