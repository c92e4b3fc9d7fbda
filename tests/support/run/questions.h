#pragma once
#include "tests/support/run/answers.h"

// What was asked, without the rows that it was asked about.
inline QStringList Questions(const Answers &answers)
{
    QStringList questions;
    for (const QString &text : answers.texts)
        questions << text.section("\r\n\r\n", 0, 0);
    return questions;
}
