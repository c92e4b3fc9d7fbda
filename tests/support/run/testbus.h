#pragma once

// A session bus for this test program alone, with what is registered in its data folder. Call it before anything connects.
void StartTestBus();
