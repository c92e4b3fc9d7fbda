#pragma once
#include "frames/listframe.h"
#include "tests/support/casebooks.h"
#include "tests/support/run/run.h"

// Opens a list with at least that many rows and closes it, again and again.
inline void MeasureList(CaseBooks &desk, const char *command, int rows)
{
    QBENCHMARK {
        auto *const list = desk.Open<ListFrame>(command);
        list->grab();
        QVERIFY(list->TreeList->GetRowCount() >= rows);
        list->CloseFrame();
        QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
    }
}
