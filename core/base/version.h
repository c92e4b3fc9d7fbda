#pragma once

// Of the client and the hub alike; the two only work together when it is the same text.
inline QString GetExeFileVersion() { return "1.0.0.0"; }
