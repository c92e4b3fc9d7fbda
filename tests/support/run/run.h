#pragma once
#include <QTest>

// TEST_CLASS(TestRecordset) at the end of recordset.cpp: './test recordset' runs it. The file's name is the test's name.
void AddTestClass(const char *file, std::function<QObject *()> make);

#define TEST_CLASS(Class) \
    static const bool added = (AddTestClass(__FILE__, [] { return new Class; }), true);
