#include "controls/imagelists.h"
#include "core/facade/frameset.h"
#include "framework/macrodialogs.h"
#include "shell/window/statusbar.h"
#include "tests/shell/note.h"
#include "tests/support/run/answers.h"
#include "tests/support/run/run.h"

namespace {
// Of the entries ">" has further ones, "*" is ticked, "+" and "!" are open and edited casebooks.
QString Marked(const QMenu *menu)
{
    const auto has = [](const QAction *entry, int mark) {
        return entry->icon().pixmap(16).toImage() == ImageModule2().cxMain_16.Get(mark).pixmap(16).toImage();
    };
    QStringList texts;
    for (const QAction *const entry : menu->actions())
        if (!entry->isSeparator())
            texts << QString(entry->menu() ? ">" : "") + (entry->isChecked() ? "*" : "") + entry->text().remove('&')
                         + (has(entry, 39) ? "+" : has(entry, 40) ? "!" : "");
    return texts.join(' ');
}

QMenu *Click(MainWindow &client, TZVStatusBarPlugin::Panel panel)
{
    auto *const button = client.window.findChild<QAbstractButton *>(QString("Panel%1").arg(panel));
    QTest::mousePress(button, Qt::LeftButton);
    return qobject_cast<QMenu *>(QApplication::activePopupWidget());
}

void Choose(QMenu *menu, const QString &text)
{
    for (QAction *const entry : menu->actions())
        if (entry->text() == text) {
            menu->close();
            entry->trigger();
            return;
        }
    QFAIL(qPrintable(text));
}
}

class TestStatusbar : public QObject {
    Q_OBJECT

private slots:
    void initTestCase() { RegisterModuleDataClass<NoteModule>(); }

    void openCasebooksStandUnderTheirPatient()
    {
        MainWindow client;
        QCOMPARE(Marked(Click(client, TZVStatusBarPlugin::Patients)), "Open casebook/Find patient...");
        QApplication::activePopupWidget()->close();
        client.clinic.Run("UPDATE Patient SET Name = 'Persson, Karl' WHERE PatientID = 514");
        for (const char *const command : {"Journal:7:4711#", "Journal:7:516#", "Journal:7:514#", "Journal:9:4711#"})
            client.Open(command);
        QMenu *menu = Click(client, TZVStatusBarPlugin::Patients);
        QCOMPARE(Marked(menu).section("... ", 1), ">*Holm, Per Persson, Karl  19510630-T055 Persson, Karl  19800214-T044");
        QMenu *const books = menu->actions().at(2)->menu();
        QCOMPARE(Marked(books), "Allmän *Barn");
        menu->close();
        Choose(books, "Allmän");
        QCOMPARE(client->GetActiveIndex(), 1);
    }

    void casebooksOfTheShownPatient()
    {
        MainWindow client;
        QVERIFY(!Click(client, TZVStatusBarPlugin::CaseBook));
        client.Open("Journal:7:516#");
        client.Open("Journal:9:4711#miDiagnose;mcNew;vsNew:-1:");
        QTRY_VERIFY(NoteFrame::In(client));
        QTest::keyClicks(NoteFrame::In(client)->edit, "Astma");

        // What the server cannot tell now it can tell the next time.
        const auto server = CoFrameSet::Provide([](const QString &) -> std::shared_ptr<IFrameSet> { throw FacadeError(2, "Not connected"); });
        Answers answers;
        QVERIFY(!Click(client, TZVStatusBarPlugin::CaseBook));
        QCOMPARE(answers.texts, QStringList{"Not connected ErrCode=2"});
        RemoteClasses::Provide(IFrameSet::remoteName, server);

        QMenu *const menu = Click(client, TZVStatusBarPlugin::CaseBook);
        QCOMPARE(Marked(menu), "Patientadministration Akut Allmän Arkiv Barn! Omvårdnad Psykiatri Samtal");
        Choose(menu, "Allmän");
        QTRY_COMPARE(client->containers->Count(), 4);
        QCOMPARE(client->windowTitle(), "ZRK:Anna Berg  Holm, Per");
        QVERIFY(Marked(Click(client, TZVStatusBarPlugin::CaseBook)).contains("Allmän+ Arkiv Barn!"));
        Answers no{mrNo};
        client->close();
    }

    void theRunningMacro()
    {
        MainWindow client;
        client.Open("Journal:7:4711#");
        client->GetActiveContainer()->StartMacroSteps({"MacroName=Rond", "Halt", "miDiagnose;mcNew;vsNew:-1:", "miDiagnose;mcOverView;-1:"});
        QTRY_COMPARE(client->statusPanels->GetText(TZVStatusBarPlugin::Macro), "Macro running: Rond");
        Click(client, TZVStatusBarPlugin::Macro);
        auto *const view = client.window.findChild<TfrmMacroRunView *>();
        QVERIFY(view && view->isVisible());
        QVERIFY(Trigger(*view, "btnUnload"));
        QVERIFY(!view->isVisible());
        QCOMPARE(client->statusPanels->GetText(TZVStatusBarPlugin::Macro), "");
    }
};

TEST_CLASS(TestStatusbar)
#include "statusbar.moc"
