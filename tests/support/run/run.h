#pragma once
#ifndef Q_MOC_RUN       // moc would read all of Qt for each test
#include <QtTest>
#endif

// TEST_CLASS(TestRecordset) at the end of recordset.cpp: './test recordset' runs it. The file's name is the test's name.
void AddTestClass(const char *file, std::function<QObject *()> make);

#define TEST_CLASS(Class) \
    static const bool added = (AddTestClass(__FILE__, [] { return new Class; }), true);
