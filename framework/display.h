#pragma once

// Called before the application is made. Without a display the programs show their windows over VNC, each at a port of its own, and only
// on this computer.
void PrepareDisplay();
