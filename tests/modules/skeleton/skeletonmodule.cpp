#include "modules/skeleton/skeleton_edit.h"
#include "modules/skeleton/skeleton_overview.h"
#include "tests/support/casebooks.h"
#include "tests/support/run/answers.h"
#include "tests/support/run/run.h"
#include "tests/support/skeletonmodule.h"
#include "tests/support/window/window.h"

class TestSkeletonModule : public QObject {
    Q_OBJECT

private slots:
    void initTestCase() { RegisterModuleDataClass<TestRecords>(); }

    void aRecordIsWrittenAndSeenEverywhere()
    {
        CaseBooks desk;
        TZVFramesetContainer &other = desk.Show(516, 9);
        auto *const elsewhere = desk.Open<TfrmXXXXOverView>("miOphthalmology;mcOverView;-1:");
        QVERIFY(elsewhere);
        TZVFramesetContainer &own = desk.Show(516);
        const std::unique_ptr<QWidget> mini(own.FindModule(31)->CreateModuleFrame(&desk.window, TZVOpenModuleCommand("miOphthalmology;mcMini;")));
        mini->resize(300, 100);
        mini->show();
        auto *const overview = desk.Open<TfrmXXXXOverView>("miOphthalmology;mcOverView;-1:");
        QVERIFY(Trigger(*overview, "btnNew"));
        auto *const edit = qobject_cast<TfrmXXXXEdit *>(own.GetActiveFrame());
        QVERIFY(edit);
        QVERIFY(!edit->findChild<QAction *>("btnSave")->isEnabled());
        QVERIFY(Type(*edit, "edtName", "First"));
        QVERIFY(Trigger(*edit, "btnSave"));
        QCOMPARE(own.GetFrames().size(), 1);
        QTRY_COMPARE(overview->TreeList->GetRowCount(), 1);
        QCOMPARE(overview->TreeList->GetRow(0)->GetText(1), "First");
        QVERIFY(overview->findChild<QAction *>("btnSign")->isEnabled());
        QTRY_VERIFY(mini->findChild<TZVMiniStringGrid *>());
        QTRY_COMPARE(mini->findChild<TZVMiniStringGrid *>()->GetText(1, 0), "First");
        mini->resize(300, 20);                  // a panel can always be made smaller
        QTRY_COMPARE(mini->findChild<TZVMiniStringGrid *>()->height(), 20);
        desk.GoTo(other);
        QTRY_COMPARE(elsewhere->TreeList->GetRowCount(), 1);
        QVERIFY(!elsewhere->TreeList->GetRow(0)->GetEnabled());
    }

    void unsavedTextIsAskedFor()
    {
        CaseBooks desk;
        auto *const edit = desk.Open<TfrmXXXXEdit>("miOphthalmology;mcNew;vsNew:-1:");
        QVERIFY(Type(*edit, "edtName", "First"));
        Answers answers{mrNo};
        desk.active->GetTabControl()->tabCloseRequested(0);
        QCOMPARE(answers.texts, QStringList("Data has changed. Do you want to close without saving?"));
        QCOMPARE(desk.active->PageCount(), 1);
    }
};

TEST_CLASS(TestSkeletonModule)
#include "skeletonmodule.moc"
