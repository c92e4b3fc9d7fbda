#pragma once
#include "server/server.h"

// Fills a store from files of rows and records, in one transaction. A later file can change single columns of rows that an earlier one
// has written. See resources/sample/README.md. Answers how many rows and records the files have, without those that were left alone.
int LoadFiles(Server &server, Store &store, const QStringList &files);

// Loads the sample clinic, as of 15 June 2024 or moved to the present, into a store that is still empty. AsWritten is for the tests, and
// leaves out the long history that one patient has.
enum class SampleDates { AsWritten, Moved };
void LoadSample(Server &server, Store &store, SampleDates dates);
