#pragma once

// Scrolls all that stands around a field until it is seen. A long text or picture of which a part is seen stays where the user has scrolled it.
void ScrollTo(QWidget *field);

// Qt scrolls after Tab only, not after Alt and a letter.
void ScrollAfterAlt(QWidget *around);
