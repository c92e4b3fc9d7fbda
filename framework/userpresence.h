#pragma once

// Whether lists may be read again now to show changes of colleagues. Only if keyboard or mouse were used lately: each reading counts as use,
// and would keep the session of an absent user open. Not under a menu, a dialog or a drag, which refer to the rows that are shown.
bool MayReadAgain();

// Whether somebody has typed, clicked or scrolled here since this was last asked.
bool WasUsed();
