#pragma once

// The whole of a program that the bus starts under this name. Its window is only shown when it is started with "-s".
int RunBusProgram(int argc, char **argv, const QString &name, const std::function<int(bool show)> &run);
