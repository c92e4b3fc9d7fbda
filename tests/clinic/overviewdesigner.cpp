#include "controls/navigator.h"
#include "framework/customsettings.h"
#include "modules/diagnoses/diagnosis/diagnosis_data.h"
#include "modules/diagnoses/warning/warning_data.h"
#include "shell/overviews/designpanel.h"
#include "shell/overviews/overviewdesigner.h"
#include "shell/overviews/overviewmodule.h"
#include "shell/overviews/overviewpanel.h"
#include "shell/overviews/overviewsettings.h"
#include "tests/support/run/run.h"
#include "tests/support/window/mainwindow.h"

namespace {
// A designer on the screen, as the settings page opens it.
class Designer : public TfrmPanelEdit {
public:
    explicit Designer(TOverviewKind kind, const OverviewEntry &overview = {-1}) : TfrmPanelEdit(nullptr, kind, overview)
    {
        show();
        QApplication::setActiveWindow(this);
        QApplication::processEvents();
    }
    TZVPanel *Draw(QPoint at)
    {
        if (!Trigger(*this, "btnNewPanel"))
            return nullptr;
        QTest::mouseClick(findChild<TDesignPanel *>(), Qt::LeftButton, {}, at);
        return findChild<TZVDesignComponent *>()->GetPanel();
    }
    // Chooses from the menu "Minimodules" of the selected panel; the answer is what cannot be chosen.
    QStringList Assign(const QString &caption)
    {
        QMenu *const modules = findChild<QMenu *>("popModuler");
        emit modules->aboutToShow();
        QStringList disabled;
        QAction *chosen = nullptr;
        for (QMenu *const menu : QList{modules} + modules->findChildren<QMenu *>())
            for (QAction *const action : menu->actions()) {
                if (!action->isEnabled())
                    disabled << action->text();
                if (action->text() == caption)
                    chosen = action;
            }
        if (chosen)
            chosen->trigger();
        return disabled;
    }
    QString Panels() const
    {
        QStringList panels;
        for (const TZVPanel *const panel : findChildren<TZVPanel *>())
            panels << QString("%1 %2,%3 %4x%5").arg(panel->GetText()).arg(panel->x()).arg(panel->y()).arg(panel->width()).arg(panel->height());
        panels.sort();
        return panels.join('|');
    }
};

void SaveUnderName(const QString &name, const char *button = "btnSave")
{
    AnswerDialog([=](QWidget &dialog) {
        QVERIFY(Type(dialog, "edtName", name));
        QVERIFY(Trigger(dialog, button));
        if (dialog.isVisible())
            Trigger(dialog, "btnCancel");
    });
}

void ChooseFile(const QString &name)
{
    AnswerDialog([=](QWidget &dialog) {
        ::ChooseFile(dialog, name);
    });
}
}

class TestOverviewDesigner : public QObject {
    Q_OBJECT

private slots:
    void initTestCase()
    {
        RegisterModuleDataClass<TZVOverWiev>();
        RegisterModuleDataClass<TZVDiagnoseData>();
        RegisterModuleDataClass<TZVWarningData>();
    }

    void drawsPanels()
    {
        MainWindow client;
        Designer designer(ovJournal);
        QVERIFY(!Trigger(designer, "muSaveAs"));
        TZVPanel *const panel = designer.Draw({25, 44});
        QCOMPARE(designer.Panels(), "Overview 20,40 200x100");
        QCOMPARE(designer.Assign("Warning"), QStringList());
        QCOMPARE(designer.Panels(), "Warning 20,40 300x100");
        QCOMPARE(designer.Assign(""), QStringList("Warning"));              // once is enough

        // The head moves it, on the grid and never out of sight, the keys too.
        const auto drag = [](QWidget *on, QPoint from, QPoint by) {
            QTest::mousePress(on, Qt::LeftButton, {}, from);
            const QPoint to = on->mapToGlobal(from) + by;
            QMouseEvent move(QEvent::MouseMove, on->mapFromGlobal(to), to, Qt::NoButton, Qt::LeftButton, {});
            QApplication::sendEvent(on, &move);
            QTest::mouseRelease(on, Qt::LeftButton, {}, on->mapFromGlobal(to));
        };
        drag(panel, {50, 10}, {104, -200});
        QCOMPARE(panel->pos(), QPoint(120, 20));
        QTest::keyClick(panel, Qt::Key_Down);
        QTest::keyClick(panel, Qt::Key_Right, Qt::ShiftModifier);
        QCOMPARE(panel->geometry(), QRect(120, 30, 310, 100));
        auto *const frame = designer.findChild<TZVDesignComponent *>();
        drag(frame, frame->rect().bottomRight() - QPoint(2, 2), {-13, 48});
        QCOMPARE(panel->geometry(), QRect(120, 30, 300, 150));

        QVERIFY(designer.Draw({500, 300}));
        designer.Assign("Diagnosis:Chronic diagnoses");
        QVERIFY(designer.Assign("").contains("Diagnosis:Chronic diagnoses") && !designer.Assign("").contains("Diagnosis:Contact diagnoses"));
        QVERIFY(Trigger(designer, "popDelete"));
        QCOMPARE(designer.Panels(), "Warning 120,30 300x150");
        Answers answers;
        for (int i = 0; i < 25; ++i)
            designer.Draw({10 * i, 10 * i});
        QCOMPARE(designer.findChildren<TZVPanel *>().size(), 20);
        QCOMPARE(answers.texts.value(0), "Max 20 panels can be added to one overview");
    }

    // Nothing drawn is lost on the way out.
    void asksBeforeItCloses()
    {
        MainWindow client;
        Designer designer(ovMyWork);
        designer.Draw({10, 10});
        Answers answers{mrCancel, mrYes, mrYes, mrOk, mrYes, mrNo};
        designer.close();
        QVERIFY(designer.isVisible());
        SaveUnderName("Start", "btnCancel");
        designer.close();
        QVERIFY(designer.isVisible());
        SaveUserOverview(ovMyWork, "start", -1, "", "ovMyWork");
        SaveUnderName("Start");
        designer.close();
        QCOMPARE(answers.texts.last(), "The name already exsists.");
        QVERIFY(designer.isVisible());
        SaveUnderName("Start 2");
        designer.close();
        QVERIFY(!designer.isVisible());
        const OverviewEntry saved = FillOverviewList(ovMyWork).last();
        QCOMPARE(saved.name, "Start 2");
        QVERIFY(ReadOverviewDefinition(ovMyWork, saved.number).Define.endsWith("0;10;10;200;100;0;0;0;0;0;;0#"));

        Designer again(ovMyWork, saved);
        QCOMPARE(again.Panels(), "Overview 10,10 200x100");
        again.close();
        QCOMPARE(answers.texts.size(), 5);

        Designer empty(ovMyWork, saved);
        QTest::mouseClick(empty.findChild<TZVPanel *>(), Qt::LeftButton);
        QVERIFY(Trigger(empty, "popDelete") && Trigger(empty, "muSave"));
        QCOMPARE(Designer(ovMyWork, saved).Panels(), "");
        for (const char *const look : {"muFrames", "muUseIcon"})
            QVERIFY(Trigger(again, look) && Trigger(again, "muSave"));
    }

    void travelsAsAFile()
    {
        MainWindow client;
        QTemporaryDir folder;
        const QString name = folder.filePath("Start.ovd");
        Designer anna(ovJournal);
        anna.Draw({40, 40});
        anna.Assign("Warning");
        anna.Draw({400, 40});
        QVERIFY(Trigger(anna, "btnSort"));
        const QString drawn = anna.Panels();
        ChooseFile(name);
        QVERIFY(Trigger(anna, "Exportera1"));
        QFile file(name);
        QVERIFY(file.open(QFile::ReadWrite));
        const QByteArray text = file.readAll();
        QVERIFY(text.startsWith("\xEF\xBB\xBFJOR\r\n40;40;") && text.endsWith("#\r\n"));
        QCOMPARE(text.count('\n'), 2);

        const auto import = [&](TOverviewKind kind, std::initializer_list<TModalResult> results) {
            Designer bo(kind);
            Answers answers(results);
            ChooseFile(name);
            Trigger(bo, "Importera1");
            return answers.texts.join('|') + bo.Panels();
        };
        QCOMPARE(import(ovJournal, {}), drawn);
        QCOMPARE(import(ovCommon, {}), drawn);
        QCOMPARE(import(ovMyWork, {}), "Wrong type of overview. It can´t be imported.");
        {
            Answers answers{mrYes};
            ChooseFile(name);
            QVERIFY(Trigger(anna, "Importera1"));
            QCOMPARE(answers.texts, QStringList("Do you want to clear the overview before import?"));
            QCOMPARE(anna.Panels(), drawn);
        }
        file.write("more");
        file.flush();
        QCOMPARE(import(ovJournal, {}), "Invalid file");
    }

    // An administrator offers a common overview to another unit.
    void administratorsOfferOverviews()
    {
        MainWindow client("anna");
        QCOMPARE(TfrmOverViewSettings(nullptr).subPages, 1);
        client->session->Logout();
        client.LogIn("admin");
        TfrmOverViewSettings page(nullptr);
        page.SetModuleID(miOverView);
        QCOMPARE(page.subPages, 3);
        page.show();
        page.LoadSettings();
        page.ShowPage(2);
        QWidget &common = *page.findChildren<TSettingsCommonMyWork *>()[1];
        auto *const units = common.findChild<QTreeWidget *>("treeOverViewConnectType");
        auto *const all = common.findChild<QListWidget *>("lstCommonOverView");
        QVERIFY(!Trigger(common, "btnLeft"));
        all->setCurrentRow(0);
        units->setCurrentItem(units->findItems("Södra enheten", Qt::MatchExactly).first());
        QVERIFY(Trigger(common, "btnLeft") && Trigger(common, "btnLeft"));
        QCOMPARE(units->currentItem()->childCount(), 1);

        // Somebody else has stored another assignment meanwhile.
        const std::unique_ptr<TRegItem> other = LoadDbSettings("dbCommonOverView");
        SaveMyWorkOverview(UnitID(3), {}, *other);
        SaveDbSettings(*other);
        page.SaveSettings();
        QCOMPARE(LoadMyWorkOverviews(UnitID(4)).value(0).name, "Min dag");
        QVERIFY(LoadMyWorkOverviews(UnitID(3)).isEmpty());
        QTRY_VERIFY(client->GetMyWorkContainer()->GetNavigator()->FindNode(ngCommonOverviews)->childCount() == 0);

        Answers answers{mrYes};
        QVERIFY(Trigger(common, "btnDeleteCommon"));
        QVERIFY(answers.texts.value(0).contains("\nNorra enheten\nSödra enheten\n"));
        QVERIFY(LoadMyWorkOverviews(UnitID(4)).isEmpty());
        QCOMPARE(all->count(), 0);
    }
};

TEST_CLASS(TestOverviewDesigner)
#include "overviewdesigner.moc"
