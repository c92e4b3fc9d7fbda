#pragma once

// Scrolls all that stands around a field until it is seen.
void ScrollTo(QWidget *field);

// Qt scrolls after Tab only, not after Alt and a letter.
void ScrollAfterAlt(QWidget *around);
