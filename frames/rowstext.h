#pragma once

class TZVTreeList;
class TZVTreeListRow;

// The rows that a question is about, each on a line, as the list shows them: the user may have forgotten a tick.
QString TextOfRows(const TZVTreeList &list, const std::function<bool(const TZVTreeListRow &)> &isMeant);
