#include "controls/richtext/richview.h"
#include "modules/cases_groups/groups/groups_data.h"
#include "modules/cases_groups/procedures/measure_data.h"
#include "modules/journal/journal_data.h"
#include "tests/support/run/run.h"
#include "tests/support/window/mainwindow.h"

class TestGroupEntries : public QObject {
    Q_OBJECT

private slots:
    void anOpenCasebookShowsWhatAMeetingWrites()
    {
        RegisterModuleDataClass<TZVJournalData>();
        RegisterModuleDataClass<TZVGroupsData>();
        RegisterModuleDataClass<TZVMeasureData>();
        MainWindow client;
        client.Open("Journal:7:515#miJournal;mcOverView;-1:");
        TZVFrame *const casebook = client->GetActiveContainer()->GetActiveFrame();
        QTRY_VERIFY(casebook->CanClose());

        client.Open("Journal:0:0#" + presenceCommand.Text(miGroups, mcNew, vsNew, 1));
        TZVFrame *const editor = client->GetActiveContainer()->GetActiveFrame();
        client.popUps = true;
        AnswerDialog([](QWidget &dialog) { QVERIFY(Type(dialog, "edtMSeek", "T11") && Trigger(dialog, "btnSeek") && Trigger(dialog, "btnAdd")); });
        QVERIFY(Type(*editor, "cbxDataMod", "Procedure") && Trigger(*editor, "btnOpenData") && Trigger(*editor, "btnMarkAllData")
                && Trigger(*editor, "btnSave"));

        client.popUps = false;
        client.Open("Journal:7:515#");
        QTRY_VERIFY(casebook->findChild<TRichView *>("RVJournal")->toPlainText().contains("T11 Knäträning i grupp"));
    }
};

TEST_CLASS(TestGroupEntries)
#include "groupentries.moc"
