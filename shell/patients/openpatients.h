#pragma once

class TZVParty;

// Every open casebook shows and prints what is stored now, also that of who is, or was, registered as the same person. Answers those whose
// patient has changed; the window's caption is the caller's.
QList<TZVParty *> ReadOpenPatients(bool changedByOthers = false);
