#pragma once

// Of all stores of this program. On PostgreSQL each is a trip through the network, so tests keep an eye on their number.
inline std::atomic<qint64> statementsRun = 0;
