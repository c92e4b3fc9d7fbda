#pragma once
#include "controls/lists/treelist.h"
#include "modules/national_billing/bills/economydk_data.h"
#include "tests/support/casebooks.h"
#include "tests/support/run/answers.h"
#include "tests/support/run/run.h"
#include "tests/support/window/window.h"

// Somebody at work with Danish billing, whose default agreement is "Nord".
struct DanishDesk : CaseBooks {
    explicit DanishDesk(const QString &login = "anna") : CaseBooks({}, login) { TEconomyDkSettings::SetDefaultAgreement(1); }

    // In "My work", unless a casebook is shown.
    template<class Frame> Frame *Run(const QString &command)
    {
        if (!active)
            Show(0, 0);
        window.activateWindow();
        return Open<Frame>("miEconomyDk;" + command);
    }
    QString Text(const QString &select) { return clinic.Value(select + Store::allRows).toString(); }
    int Count(const QString &of) { return Text("SELECT COUNT(*) FROM " + of).toInt(); }
};

inline bool IsOn(QWidget &frame, const char *action) { return frame.findChild<QAction *>(action)->isEnabled(); }

// Types into a cell as the user does; without a last key the cell stays open.
inline bool TypeCell(TZVTreeList &grid, int row, int column, const QString &text, Qt::Key last = Qt::Key_Return)
{
    if (!grid.EditCell(grid.GetRow(row), column))
        return false;
    QWidget *const editor = grid.SubTreeList->indexWidget(grid.SubTreeList->currentIndex());
    QTest::keyClick(editor, Qt::Key_A, Qt::ControlModifier);
    QTest::keyClick(editor, Qt::Key_Backspace);
    QTest::keyClicks(editor, text);
    if (last != Qt::Key_unknown)
        QTest::keyClick(editor, last);
    QTest::qWait(1);
    QTest::qWait(1);
    return true;
}
