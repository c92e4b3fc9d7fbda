#pragma once

// The one place that knows all areas. Both once, before the main window is made.
void RegisterModules();
void ConnectDialogs();
