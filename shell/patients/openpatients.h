#pragma once

// Every open casebook shows and prints what is stored now, also that of who is, or was, registered as the same person. Pages that tell
// of a changed patient are read again; the window's caption is the caller's.
void ReadOpenPatients(bool changedByOthers = false);
