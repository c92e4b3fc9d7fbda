#pragma once

// A program that the bus starts when somebody calls it. Modules of other makers are found by the id of their class.
QString ServiceOfClass(const QString &classID);         // "{A2252C08-AE4D-4482-9552-67EAC8C69E75}": "zarvik.CA2252C08_AE4D_4482_9552_67EAC8C69E75"
bool IsServiceRegistered(const QString &name);          // the bus can start it, or it runs
bool IsClassRegistered(const QString &classID);

// True when the program was started with "-REGSERVER" or "-UNREGSERVER", which is all that it then does. Needs no display.
bool HandleRegistration(int argc, char **argv, const QString &name);
