#pragma once
#include "controls/layout.h"

namespace ui {
// For a page on which something is picked from a list: it may be wider than others, and the spare height is the list's, not the comment's.
QScrollArea *ForPicking(QScrollArea *page);
}
