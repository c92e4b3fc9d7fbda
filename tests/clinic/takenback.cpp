#include "allmodules.h"
#include "controls/lists/treelist.h"
#include "modules/diagnoses/warning/warning_edit.h"
#include "modules/drawing_dictation/dictation/dictate_overview.h"
#include "modules/drawing_dictation/dictation/dictate_view.h"
#include "tests/support/run/run.h"
#include "tests/support/window/mainwindow.h"

namespace {
template<class Frame> Frame *Show(MainWindow &client, const QString &command)
{
    client->GetActiveContainer()->ExecuteCommand(command);
    Frame *frame = nullptr;
    (void)QTest::qWaitFor([&] { return (frame = qobject_cast<Frame *>(client->GetActiveContainer()->GetActiveFrame())) != nullptr; });
    return frame;
}
}

// What one record says of another holds only as long as that other one stands.
class TestTakenBack : public QObject {
    Q_OBJECT

private slots:
    void initTestCase() { RegisterModules(); }

    void aTranscriptionEndsWithItsNoteAndCanBeTakenUpAgain()
    {
        MainWindow client("siv");
        const auto status = [&] { return client.clinic.Load(rcDictation, DataRowID(2111)).Text("Status"); };
        const auto takeUp = [&] {       // of the casebook
            auto *const list = Show<TfrmDictateOverView>(client, "miDictate;mcOverView;-1:");
            list->findChild<QCheckBox *>("chkbxShowAll")->setChecked(true);
            list->TreeList->SetSelectedRow(list->TreeList->FindRow(3, "00:35"));
            emit list->TreeList->SubTreeList->SelectRow();
            return Trigger(*list, "btnUse") && QTest::qWaitFor([&] { return status() == "T"; });
        };
        client.Open("Journal:7:516#");
        AnswerDialog([](QWidget &dialog) { QTest::keyClick(&dialog, Qt::Key_Return); });        // for whom and when
        QVERIFY(takeUp());
        TfrmDictateView *view = nullptr;
        QTRY_VERIFY((view = qobject_cast<TfrmDictateView *>(client->GetActiveContainer()->GetActiveFrame())));
        auto *const note = Show<TfrmWarningEdit>(client, "miWarning;mcNew;vsNew:-1:");
        QVERIFY(note && Type(*note, "edtText", "Latex"));

        for (const auto &[answer, after] : {std::pair(mrCancel, "T"), {mrYes, "X"}}) {
            client->GetActiveContainer()->ShowFrame(view);
            const Answers answers{answer};
            QVERIFY(Trigger(*view, "btnEndTranscription"));
            QCOMPARE(answers.texts, QStringList("The module: Warning is editing on patient Persson, Karl.\r\nDo you want to save?"));
            QCOMPARE(status(), after);
        }
        QCOMPARE(client.clinic.Value("SELECT COUNT(*) FROM Warning WHERE Text = 'Latex'").toInt(), 1);
        QVERIFY(takeUp());
    }
};

TEST_CLASS(TestTakenBack)
#include "takenback.moc"
