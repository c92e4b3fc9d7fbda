#include "modules/planner/controls/dayplanner.h"
#include "modules/planner/settings/namelist.h"
#include "modules/planner/templates/templateeditor.h"
#include "modules/planner/templates/templatesframe.h"
#include "tests/modules/planner/bookingdesk.h"
#include "tests/support/run/run.h"

using namespace booking;

namespace {
struct Templates : Desk {
    TfrmPlannerTemplates *const frame = Open<TfrmPlannerTemplates>("miPlanner;mcOverView;-1:OverViewType|TemplatesEdit");
    TframeTemplateEditor &editor = *frame->Editor;

    void Choose(const QString &name)
    {
        auto *const list = frame->findChild<QListWidget *>("cxLstAvailResources");
        QTest::mouseClick(list->viewport(), Qt::LeftButton, {}, list->visualItemRect(list->findItems(name, Qt::MatchExactly).first()).center());
    }
    bool NewSlot(QTime start, int cells)
    {
        editor.SetTimeScale(ts15Minutes);
        const int row = editor.WeekPlanner->RowOf(start);
        editor.WeekPlanner->ClearSelectedItems();
        editor.WeekPlanner->SetSelection({1, row}, {1, row + cells - 1});
        return Type(*frame, "cxColorComboBox1", "Återbesök") && Trigger(*frame, "btnSlotCreate");
    }
    void Step(const char *field, int steps) { frame->findChild<QAbstractSpinBox *>(field)->stepBy(steps); }
    bool CanSave() const { return frame->findChild<QAction *>("btnSave")->isEnabled(); }
    // Of Karin: type, day, start, length and count of each block
    QStringList Stored()
    {
        QStringList blocks;
        for (Recordset row = Ask(&ITmTemplateAdmin::GetUserPeriods, UnitID(3), UserID(14))[1]; !row.Eof(); row.Next())
            blocks << QStringList{row.Text(1), row.Text(2), row.Text(3), row.Text(4), row.Text(5)}.join(' ');
        blocks.sort();
        return blocks;
    }
};
}

class TestWorkingTimes : public QObject {
    Q_OBJECT

private slots:
    void blocksAreMadeMovedAndStoredOnce()
    {
        Templates t;
        t.Choose("Karin Ek");
        QCOMPARE(t.frame->findChild<QGroupBox *>("GroupBox1")->title(), "Template cycles for Karin Ek ");
        QVERIFY(Trigger(*t.frame, "btnNewPeriod") && !t.CanSave());
        QVERIFY(t.NewSlot({9, 0}, 4) && !t.NewSlot({8, 45}, 2) && t.NewSlot({8, 30}, 1) && t.CanSave());
        t.Step("SpinEditSlotCount", 1);
        QVERIFY(!t.CanSave());
        t.Step("cxteStarttime", -1);
        QVERIFY(t.CanSave() && t.NewSlot({23, 30}, 1));
        t.Step("SpinEditSlotCount", 1);     // neither goes beyond midnight
        t.Step("cxteStarttime", 1);
        t.Step("cxSpinEdit1", 1);
        QVERIFY(Type(*t.frame, "CalPeriodStartDate", DateToDisplayString(false, June(17))));
        QCOMPARE(t.editor.Source->ShownTemplateItems().first()->StartTime().Day(), June(18));

        Answers answers{mrYes};
        t.Choose("Bo Strand");
        QCOMPARE(answers.texts, QStringList{"You have changed the templates for Karin Ek, do you want to save?"});
        t.Choose("Karin Ek");
        QVERIFY(t.frame->Save());
        QCOMPARE(t.Stored(), QStringList({"2 1 495 20 2", "2 1 540 20 3", "2 2 1410 20 1"}));
    }

    void noDropsTheChanges()
    {
        Templates t;
        t.Choose("Anna Berg");
        t.editor.ListView1->setCurrentRow(0);
        QVERIFY(Trigger(*t.frame, "btnPerDelete") && t.CanSave());
        Answers answers{mrNo};
        t.Choose("Karin Ek");
        QVERIFY(!t.frame->HasUnsavedChanges());
        t.Choose("Anna Berg");
        QCOMPARE(t.editor.ListView1->count(), 1);
    }

    void whatAColleagueHasChangedSinceIsNotWrittenOver()
    {
        Templates t;
        t.Choose("Anna Berg");
        t.editor.ListView1->setCurrentRow(0);
        QVERIFY(t.NewSlot({20, 0}, 1));
        const auto change = [&] { t.clinic.Run("UPDATE TmPeriodItem SET NumSlots = NumSlots + 1 WHERE TmPeriodID = 1"); };
        const auto free = [&] { return t.clinic.Value("SELECT SUM(NumSlots) FROM TmPeriodItem WHERE TmPeriodID = 1").toInt(); };
        change();
        const int stored = free();
        QVERIFY_THROWS_EXCEPTION(FacadeError, t.frame->Save());
        QVERIFY(t.CanSave() && free() == stored);

        // Who chooses somebody works on what is stored now.
        Answers answers{mrNo};
        t.Choose("Karin Ek");
        change();
        t.Choose("Anna Berg");
        t.editor.ListView1->setCurrentRow(0);
        QVERIFY(t.NewSlot({20, 0}, 1) && t.frame->Save());
        QCOMPARE(free(), stored + 5 + 1);
    }

    void aCycleIsCopiedToAColleague()
    {
        Templates t;
        const TSPPlannerResource karin{.unitID = UnitID(3), .resourceID = 14};
        TZVPlannerSource &shared = *TZVplannerData::GetPlannerSource();
        shared.RequestTemplates(karin, false, June(17), June(17));
        t.Choose("Anna Berg");
        t.editor.ListView1->setCurrentRow(0);
        t.editor.ListView1->setFocus();
        t.frame->ClipboardCommand(amCopy, t.editor.ListView1);
        QTest::keyClick(t.editor.ListView1, Qt::Key_C, Qt::ControlModifier);
        t.Choose("Karin Ek");
        t.frame->ClipboardCommand(amPaste, t.editor.ListView1);
        QVERIFY(Trigger(*t.frame, "btnSave"));
        QCOMPARE(t.Stored().size(), 5);
        QCOMPARE(t.clinic.Value("SELECT COUNT(*) FROM TmPeriodItem WHERE TmPeriodID = 1"), 5);
        shared.RequestTemplates(karin, false, June(17), June(17));
        QVERIFY(shared.FindTemplateItemAt(karin, June(17, 9)));
    }
};

TEST_CLASS(TestWorkingTimes)
#include "workingtimes.moc"
