#include "controls/richtext/richview.h"
#include "modules/diagnoses/warning/warning_data.h"
#include "modules/journal/journal_data.h"
#include "modules/journal/journal_overview.h"
#include "modules/journal/journalaccesslog.h"
#include "modules/journal/yellownote_data.h"
#include "tests/support/run/run.h"
#include "tests/support/window/mainwindow.h"

class TestReadCasebook : public QObject {
    Q_OBJECT

private slots:
    void initTestCase()
    {
        RegisterModuleDataClass<TZVWarningData>();
        RegisterModuleDataClass<TZVJournalData>();
        RegisterModuleDataClass<TZVJournalAccessLogData>();
        RegisterModuleDataClass<TZVYellowNoteData>();
    }

    void whatAModuleStoresIsReadAtOnce()
    {
        MainWindow client;
        client.Open("Journal:7:515#miJournal;mcOverView;-1:");
        auto *const container = client->containers->GetContainer(1);
        const QPointer<TfrmJournalOverView> view = qobject_cast<TfrmJournalOverView *>(container->GetActiveFrame());
        QVERIFY(view);
        const auto text = [&] { return view->findChild<TRichView *>("RVJournal")->toPlainText(); };
        QTRY_VERIFY(view->CanClose());
        QVERIFY(!text().contains("Nickel"));
        container->ExecuteCommand("miWarning;mcNew;vsNew:-1:");
        QVERIFY(Type(*container->GetActiveFrame(), "edtText", "Nickel"));
        QVERIFY(Trigger(*container->GetActiveFrame(), "btnSave"));
        QCOMPARE(container->GetActiveFrame(), view);
        QTRY_VERIFY(text().contains("Nickel"));
        QVERIFY(text().contains("Anna Berg, Läkare, Norra enheten"));
        QTest::keyClick(view->findChild<TRichView *>("RVJournal"), Qt::Key_Escape);
        QTRY_VERIFY(!view);
    }
};

TEST_CLASS(TestReadCasebook)
#include "readcasebook.moc"
