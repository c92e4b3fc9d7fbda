#pragma once

// Scrolls all that stands around a field until it is seen. A long text or picture of which a part is seen stays where the user has scrolled it.
void ScrollTo(QWidget *field);

// The same for the line or row in which the next key acts. Text and list scroll to it only in themselves, and the page may show a part of them.
void ScrollToCurrent(QWidget *field);

// Qt scrolls after Tab only, not after Alt and a letter.
void ScrollAfterAlt(QWidget *around);
