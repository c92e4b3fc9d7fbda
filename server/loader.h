#pragma once
#include "server/server.h"

// Fills a store from files of rows and records, in one transaction; what a file before it has written is changed by the columns named
// anew. See resources/sample/README.md.
void LoadFiles(Server &server, Store &store, const QStringList &files);

// The same with the sample clinic, as of 15 June 2024 or moved to the present. Nothing happens to a store that somebody uses already.
// The long history of one patient is there to be looked at: as written, for the tests, the clinic is without it.
enum class SampleDates { AsWritten, Moved };
void LoadSample(Server &server, Store &store, SampleDates dates);
