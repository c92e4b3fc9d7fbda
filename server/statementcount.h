#pragma once

// The statements that this thread has run. On PostgreSQL each is a trip through the network, so tests limit their number.
inline thread_local qint64 statementsRun = 0;

// Run before each call of a client. A test lets the connection break there.
inline std::function<void()> beforeCall;
