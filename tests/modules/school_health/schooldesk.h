#pragma once
#include "controls/lists/minigrids.h"
#include "controls/lists/treelist.h"
#include "controls/richtext/richpreview.h"
#include "frames/listframe.h"
#include "framework/miniframe.h"
#include "modules/school_health/absence/absence_data.h"
#include "modules/school_health/classes/classadmin_data.h"
#include "tests/support/casebooks.h"
#include "tests/support/run/answers.h"
#include "tests/support/run/run.h"
#include "tests/support/window/window.h"

// The school nurse in "My work".
struct SchoolDesk : CaseBooks {
    explicit SchoolDesk(const QString &login = "lena") : CaseBooks({}, login), myWork(Registered().Show(0, 0)) {}

    TZVFramesetContainer &myWork;

    QString Periods(int pupil)          // "5A 0821-0614|5B 0615-0816"
    {
        QStringList periods;
        for (Recordset one = Ask(&IClassAdmin::GetAttendancesOfPupil, PatientID(pupil), {}); !one.Eof(); one.Next())
            periods.prepend(one.Text("Name") + one.Date("StartDate").ToQDate().toString(" MMdd-") + one.Date("EndDate").ToQDate().toString("MMdd"));
        return periods.join('|');
    }
    TZVMiniFrame &Mini(TModuleID module, const QString &key)        // in the shown container
    {
        auto *const mini = static_cast<TZVMiniFrame *>(active->FindModule(module)->CreateModuleFrame(active, TZVOpenModuleCommand(module, mcMini, TZVModuleParamCommand(key))));
        mini->owner.executeCommand = [container = active](QObject *, const QString &text) { container->ExecuteCommand(text); };
        mini->resize(780, 120);
        mini->show();
        mini->LoadData();
        return *mini;
    }

    static QString Cells(const TZVMiniFrame &mini)
    {
        QStringList cells;
        QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
        if (auto *const grid = mini.findChild<TZVMiniStringGrid *>())
            for (int row = 0; row < grid->GetRowCount(); ++row)
                for (int column = 0; column < grid->GetColCount(); ++column)
                    cells << grid->GetText(column, row);
        cells.removeAll(QString());
        return cells.join('|');
    }
    // Headings by their caption, other rows by that column.
    static QString Lines(const TZVTreeList *list, int column)
    {
        QStringList lines;
        for (int row = 0; row < list->GetRowCount(); ++row)
            lines << list->GetRow(row)->GetText(list->GetRow(row)->GetRowKind() == rkGroup ? 0 : column);
        return lines.join('|');
    }
    static TZVTreeListRow *Select(TZVTreeList *list, int column, const QString &text)
    {
        const int row = list->FindRow(column, text);
        if (row < 0)
            qFatal("The list has no row \"%s\": %s", qPrintable(text), qPrintable(Lines(list, column)));
        list->SetSelectedRow(row);
        return list->GetRow(row);
    }
    static QString PreviewText(QWidget &frame)
    {
        if (auto *const list = qobject_cast<ListFrame *>(&frame))
            list->ZVPreViewSlide1->PreViewButton->SetMiniMized(false);
        return frame.findChild<TfrmPreViewRich *>()->RichView1->toPlainText().simplified();
    }

private:
    CaseBooks &Registered()
    {
        RegisterModuleDataClass<TZVClassAdminData>();
        RegisterModuleDataClass<TZVAbsenceData>();
        return *this;
    }
};
