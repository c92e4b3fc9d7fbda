#pragma once
#include "controls/lists/treelist.h"
#include "modules/lab/lab_data.h"
#include "tests/support/casebooks.h"
#include "tests/support/run/answers.h"
#include "tests/support/window/cells.h"

// Work in the lab's editors, whose lists are edited in their cells.
namespace lab {
inline TZVTreeList &List(QWidget &frame, const char *name)
{
    return *frame.findChild<TZVTreeList *>(name);
}

// "Plasma|2024-06-15", a text for each row.
inline QStringList Lines(const TZVTreeList &list, const QList<int> &columns)
{
    QStringList lines;
    for (const TZVTreeListRow *row = list.GetRow(0); row; row = row->GetNext()) {
        QStringList cells;
        for (const int column : columns)
            cells << row->GetText(column);
        lines << cells.join('|');
    }
    return lines;
}

inline DataRowID Newest(CaseBooks &desk)
{
    return DataRowID(desk.clinic.Value("SELECT MAX(DataRowID) FROM DataRow WHERE ModuleID = 4").toInt());
}

inline LabOrder Order(DataRowID id)
{
    return LabOrder::Read(FromLabRows(Ask(&ILab::GetLabOrder, id)));
}

inline LabResult Result(DataRowID id)
{
    return LabResult::Read(FromLabRows(Ask(&ILab::GetLabResultById, id)));
}
}
