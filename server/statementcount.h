#pragma once

// The statements of all stores of this program. On PostgreSQL each is a trip through the network, so tests limit their number.
inline std::atomic<qint64> statementsRun = 0;
