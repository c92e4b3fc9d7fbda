#pragma once
#define main MainOfTheClient
#include "main.cpp"
#undef main
constexpr int patientWithHistory = 514, patientWithoutRecords = 700;
