#include "controls/addresscards.h"
#include "core/base/clinicclock.h"
#include "framework/module.h"
#include "framework/toolframe.h"
#include "shell/window/actions.h"
#include "shell/window/messages.h"
#include "shell/window/statusbar.h"
#include "shell/window/workfor.h"
#include "tests/shell/note.h"
#include "tests/support/refusals.h"
#include "tests/support/run/answers.h"
#include "tests/support/run/run.h"

namespace {
struct PatientModule : NoteModule {
    static constexpr ModuleInfo module{miPatAttribContainer, mfCaseBook | mfPatAdmin};
    explicit PatientModule(QObject *container) : NoteModule(container, module) {}
};

struct AlarmModule : NoteModule {
    static constexpr ModuleInfo module{miWarning, mfCaseBook};
    explicit AlarmModule(QObject *container) : NoteModule(container, module) {}
    void AddNavigatorNode(TZVCustomTreeNavigator &navigator) override { navigator.AddModuleItem(ngCasebook, miWarning, nullptr, -1, AddAction("act07ViewWarning", "catVisa", "Warnings", {}, {}, [] {}), "Warnings"); }
    void Deactivate(bool popUps) override
    {
        if (popUps && pops)
            MessageDlgDefault("Penicillin", mtWarning, mbOK);
    }
    static inline bool pops = false;
};
}

class TestCasebooks : public QObject {
    Q_OBJECT

private slots:
    void initTestCase()
    {
        RegisterModuleDataClass<NoteModule>();
        RegisterModuleDataClass<PatientModule>();
        RegisterModuleDataClass<AlarmModule>();
    }
    void init() { NoteModule::stays = false; }

    void logsInAndOpensCasebooks()
    {
        MainWindow client;
        const auto panel = [&](TZVStatusBarPlugin::Panel panel) { return client->statusPanels->GetText(panel); };
        QCOMPARE(client->windowTitle(), "ZRK:Anna Berg");
        QCOMPARE(panel(TZVStatusBarPlugin::Unit), "Norra enheten");
        QCOMPARE(panel(TZVStatusBarPlugin::Patients), "0 Patients");
        QCOMPARE(panel(TZVStatusBarPlugin::Host), "localhost");
        QVERIFY(!client->form.TabPanel->Tabs.GetItem(1)->GetVisible());

        client.Open("Journal:7:4711#");
        QCOMPARE(client->windowTitle(), "ZRK:Anna Berg  Holm, Per");
        QCOMPARE(panel(TZVStatusBarPlugin::Patients), "1 Patients");
        QCOMPARE(panel(TZVStatusBarPlugin::CaseBook), "Allmän");
        QVERIFY(client->form.TabPanel->Tabs.GetItem(1)->GetVisible());

        QVERIFY(client->SwitchToContainer(0));
        QCOMPARE(client->windowTitle(), "ZRK:Anna Berg");
        client.Open("Journal:7:4711#");
        QCOMPARE(client->containers->Count(), 2);
        QCOMPARE(client->windowTitle(), "ZRK:Anna Berg  Holm, Per");

        client->form.lblContainerName->setText(QString(100, 'M'));      // leaves room for the warnings beside it
        QVERIFY(client->form.pnlContainerInfo->minimumSizeHint().width() < 1000);
    }

    void theCasebookStandsBehindItsWarnings()
    {
        MainWindow client;
        client.Open("Journal:7:516#");
        AlarmModule::pops = true;
        QString name, text;
        const Answerer before = SetAnswerer([&](const Question &question) {
            QApplication::processEvents();
            name = client->form.lblContainerName->text();
            for (auto *const navigator : client.window.findChildren<TZVCustomTreeNavigator *>())
                if (navigator->isVisible())
                    text += client->GetActiveContainer()->GetNavigator() == navigator ? client->GetActiveContainer()->GetNavigatorText() : "another's";
            return question.Harmless();
        });
        client.Open("Journal:7:4711#");
        SetAnswerer(before);
        AlarmModule::pops = false;
        QCOMPARE(name, "Holm, Per");
        QVERIFY2(text.contains("Warnings") && !text.contains("another's"), qPrintable(text));
    }

    void opensAsTheUnitMay_data()
    {
        QTest::addColumn<int>("casebook");
        QTest::addColumn<QString>("message");
        QTest::addColumn<bool>("opens");
        QTest::addColumn<bool>("mayWrite");
        QTest::newRow("all") << 7 << "" << true << true;
        QTest::newRow("read only") << 12 << "" << true << false;
        QTest::newRow("nothing") << 11 << "You don´t have read access to this type of casebook!" << false << false;
        QTest::newRow("without casebook") << -100 << "" << true << true;
    }
    void opensAsTheUnitMay()
    {
        QFETCH(int, casebook);
        QFETCH(QString, message);
        QFETCH(bool, opens);
        QFETCH(bool, mayWrite);
        MainWindow client;
        Answers answers;
        client.Open(QString("Journal:%1:4711#").arg(casebook));
        QCOMPARE(answers.texts.join('\n'), message);
        QCOMPARE(client->GetActiveIndex(), int(opens));
        if (!opens)
            return;
        const TZVParty &party = *client->GetActiveContainer()->GetParty();
        QCOMPARE(party.GetPatient().patientID, PatientID(4711));
        QCOMPARE(party.canNew, mayWrite);
        QCOMPARE(party.GetCanEdit(), mayWrite);
        QCOMPARE(client->actions->Get("act13SelectCareSupply")->isEnabled(), mayWrite);
    }

    // Anna may not write nursing notes of her own, only those that Bo is liable for.
    void asksForWhomTheUserDocuments()
    {
        MainWindow client;
        AnswerDialog([](QWidget &dialog) { Trigger(dialog, "btnCancel"); });
        client.Open("Journal:13:4711#");
        QCOMPARE(client->containers->Count(), 1);
        QCOMPARE(client->GetActiveIndex(), 0);

        QStringList offered;
        bool chosenInPassing = true;
        AnswerDialog([&](QWidget &dialog) {
            auto *const persons = dialog.findChild<QListWidget *>("lstWorkFor");
            for (int i = 0; i < persons->count(); ++i)
                offered << persons->item(i)->text();
            persons->setFocus();
            chosenInPassing = dialog.findChild<QWidget *>("btnOk")->isEnabled();
            QTest::keyClick(persons, Qt::Key_Down);
            Trigger(dialog, "btnOk");
        });
        client.Open("Journal:13:4711#");
        QCOMPARE(offered, QStringList{"Bo Strand, Sjuksköterska"});
        QVERIFY(!chosenInPassing);
        QCOMPARE(client->GetActiveContainer()->GetParty()->workFor.name, "Bo Strand");
        QVERIFY(client->GetActiveContainer()->GetParty()->canNew);
        QCOMPARE(client->GetMyWorkContainer()->GetParty()->workFor.name, "Anna Berg");
    }

    void opensFifteenAtMost()
    {
        MainWindow client;
        const int types[] = {7, 9, 10, 12, 23};
        for (const int patient : {514, 516, 4711})
            for (const int type : types)
                client.Open(QString("Journal:%1:%2#").arg(type).arg(patient));
        QCOMPARE(client->containers->Count(), 16);
        Answers answers;
        client.Open({});
        QCOMPARE(answers.texts, QStringList{"You can only have 15 open casebooks. Please close at least one before open a new."});
        QCOMPARE(client->containers->Count(), 16);
    }

    // What was meant for one patient must not open at the other, whose module does not let the user go.
    void aRefusedSwitchDropsItsCommands()
    {
        MainWindow client;
        client.Open("Journal:7:516#");
        client.Open("Journal:7:4711#");
        NoteModule::stays = true;
        client.Open("Journal:7:516#miDiagnose;mcNew;vsNew:-1:");
        client.Open("Journal:7:514#miDiagnose;mcNew;vsNew:-1:");
        QCOMPARE(client->windowTitle(), "ZRK:Anna Berg  Holm, Per");
        QCOMPARE(client->containers->Count(), 3);
        QCOMPARE(client->GetActiveContainer()->PageCount(), 0);
        NoteModule::stays = false;
        client.Open("Journal:7:516#miDiagnose;mcNew;vsNew:-1:");
        QTRY_COMPARE(client->GetActiveContainer()->PageCount(), 1);
        QCOMPARE(NoteFrame::In(client)->GetParty()->GetPatient().patientID, PatientID(516));
    }

    // The Enter that was meant for his warnings closes the message, and whatever stands behind it passes for his casebook.
    void whereOneCannotBeOpenedNoOtherPatientIsShown()
    {
        MainWindow client;
        const Answers answers;
        client.Open("Journal:7:4711#");
        int failed = 0;
        for (int call = 1; client->containers->Count() == 2; ++call) {
            QVERIFY(client->SwitchToContainer(1));
            const BrokenLine line(call);
            try {
                client.Open("Journal:7:516#");
            } catch (const FacadeError &) {
                ++failed;
                QCOMPARE(client->windowTitle(), client->containers->Count() == 2 ? "ZRK:Anna Berg" : "ZRK:Anna Berg  Persson, Karl");
            }
        }
        QVERIFY(failed > 3);
        QCOMPARE(client->windowTitle(), "ZRK:Anna Berg  Persson, Karl");
    }

    void aSlowServerIsAskedBehindTheNewName()
    {
        MainWindow client;
        client.Open("Journal:7:4711#");
        struct Painted : QObject {
            QString name;
            bool eventFilter(QObject *label, QEvent *event) override
            {
                name = event->type() == QEvent::Paint ? static_cast<QLabel *>(label)->text() : name;
                return false;
            }
        } painted;
        client->form.lblContainerName->installEventFilter(&painted);
        QStringList shown;
        beforeCall = [&] { shown << painted.name; };
        const auto done = qScopeGuard([] { beforeCall = nullptr; });
        client.Open("Journal:7:516#");
        QVERIFY2(shown.contains("Persson, Karl"), qPrintable(shown.join('|')));
    }

    void setsTheDocumentationDate()
    {
        MainWindow client;
        client.Open("Journal:7:4711#");
        const TZVParty &party = *client->GetActiveContainer()->GetParty();
        const auto choose = [&](const QString &date) {
            AnswerDialog([=](QWidget &dialog) {
                Type(dialog, "edtDate", date);
                Trigger(dialog, "btnOk");
            });
            Trigger(client.window, "act13SelectCareSupply");
        };
        Answers answers{mrNo, mrYes};
        choose("2024-05-16");
        QCOMPARE(party.GetDate(), DateTime(QDate(2024, 6, 15)));
        choose("2024-05-16");
        QCOMPARE(answers.texts, QStringList(2, "Do you want to change documentation date to: 2024-05-16 ?"));
        QCOMPARE(party.GetDate(), DateTime(QDate(2024, 5, 16)));
        QVERIFY(client->form.lblContainerText->text().endsWith("  [2024-05-16]"));
        choose("2024-06-07");
        QCOMPARE(answers.texts.size(), 2);
        QCOMPARE(client->GetMyWorkContainer()->GetParty()->GetDate(), DateTime(QDate(2024, 6, 15)));

        // The day chosen in "My work" is that of casebooks opened from now on.
        client->SwitchToContainer(0);
        choose("2024-06-10");
        client.Open("Journal:9:4711#");
        QCOMPARE(client->GetActiveContainer()->GetParty()->GetDate(), DateTime(QDate(2024, 6, 10)));
        QCOMPARE(party.GetDate(), DateTime(QDate(2024, 6, 7)));
    }

    // Drugs that are given in an emergency are listed in the order of these times.
    void aRecordIsOfTheTimeAtWhichItIsWritten()
    {
        const auto back = qScopeGuard([opened = Now()] { SetNow(opened); });
        MainWindow client;
        client.Open("Journal:23:4711#");
        TZVParty &party = *client->GetActiveContainer()->GetParty();
        const auto written = [&](int day, QTime time) {
            SetNow(DateTime(QDate(2024, 6, day), time));
            client.clinic.Run("UPDATE Session SET LastUse = ?", {UtcNow()});
            party.CheckDateChoice();
            return party.GetDate().ToQDateTime().toString("d hh:mm");
        };
        const auto choose = [&](const char *time) {
            AnswerDialog([=](QWidget &dialog) {
                QVERIFY(!time || Type(dialog, "edtTime", time));
                SetNow(Now().AddMinutes(1));            // he has thought about it
                Trigger(dialog, "btnOk");
            });
        };
        choose(nullptr);
        QCOMPARE(written(15, {8, 42, 30}), "15 08:43");
        QCOMPARE(written(15, {9, 30, 59}), "15 09:30");
        choose("08:15");                                // afterwards
        Trigger(client.window, "act13SelectCareSupply");
        QCOMPARE(written(15, {9, 40}), "15 08:15");
        QVERIFY(client->form.lblContainerText->text().endsWith("  [2024-06-15 08:15]"));
        choose("09:40");
        Trigger(client.window, "act13SelectCareSupply");
        QCOMPARE(written(16, {0, 10}), "16 00:10");
        choose("00:00");
        Trigger(client.window, "act13SelectCareSupply");
        QCOMPARE(written(16, {0, 20}), "16 00:00");
    }

    void choosesTheDateInTheToolBar()
    {
        MainWindow client;
        client.Open("Journal:7:4711#miDiagnose;mcNew;vsNew:-1:");
        QWidget *const note = NoteFrame::In(client)->edit;
        note->setFocus();
        QAction *const action = client->actions->Get("act13SelectCareSupply");
        auto *const bar = client->form.ControlBar_Top->addToolBar("");
        action->setProperty("tag", QVariant::fromValue<QObject *>(bar));
        action->trigger();
        action->setProperty("tag", {});
        auto *const field = bar->findChild<TZVEditDropDown *>();
        bar->show();
        QVERIFY(field && field->text().isEmpty());
        for (const char *const button : {"btnCancel", "btnOk"}) {
            QTest::mouseClick(field, Qt::LeftButton);
            QVERIFY(field->GetPopUp()->findChild<QLineEdit *>("edtDate")->hasSelectedText());       // or the typed one would be added to it
            Type(*field->GetPopUp(), "edtDate", "2024-06-07");
            Trigger(*field->GetPopUp(), button);
        }
        QCOMPARE(field->text(), "2024-06-07  Anna Berg");
        QVERIFY(note->hasFocus());
        client->SwitchToContainer(0);
        QCOMPARE(field->text(), "");

        // An outside program shows another patient while it is open.
        client.Open("Journal:7:4711#");
        field->DropDown();
        QVERIFY(field->GetPopUp()->isVisible());
        client->ExecuteCommandText("Journal:7:516#");
        QVERIFY(!field->GetPopUp()->isVisible());
    }

    // Siv writes for the physicians.
    void commandsAskForPersonAndDate_data()
    {
        QTest::addColumn<bool>("isOpen");
        QTest::addColumn<QString>("question");
        QTest::newRow("new") << false << "Open case book Allmän for patient 20130512-T011 Holm, Per with working date 2024-06-07 and document for Anna Berg? ";
        QTest::newRow("open") << true
                              << "This Casebook is already open!\r\n\r\nDo you want to switch to Casebook type Allmän for patient 20130512-T011 Holm, Per "
                                 "and set working date to 2024-06-07 and document for to Anna Berg?";
    }
    void commandsAskForPersonAndDate()
    {
        QFETCH(bool, isOpen);
        QFETCH(QString, question);
        const QString command = "Journal:7:4711#WorkFor:100012:45450:Silent#";
        MainWindow client("siv");
        if (isOpen)
            client.Open("Journal:7:4711#");
        const int open = client->containers->Count();
        client->SwitchToContainer(0);
        Answers answers{mrCancel, mrOk};
        client.Open(command);
        QCOMPARE(client->GetActiveIndex(), 0);
        QCOMPARE(client->containers->Count(), open);
        client.Open(command);
        QCOMPARE(answers.texts, QStringList(2, question));
        const TZVParty &party = *client->GetActiveContainer()->GetParty();
        QCOMPARE(party.workFor.name, "Anna Berg");
        QCOMPARE(party.GetDate(), DateTime(QDate(2024, 6, 7)));
        client.Open(command);          // nothing to change
        QCOMPARE(answers.texts.size(), 2);
    }

    void aCommandThatSaysShowAsksBeforeItOpens()
    {
        MainWindow client("siv");
        const QString command = "Journal:7:4711#WorkFor:100012:45450:Show#";
        AnswerDialog([](QWidget &dialog) { Trigger(dialog, "btnCancel"); });
        client.Open(command);
        QCOMPARE(client->containers->Count(), 1);
        AnswerDialog([](QWidget &dialog) { Trigger(dialog, "btnOk"); });
        client.Open(command);
        const TZVParty &party = *client->GetActiveContainer()->GetParty();
        QCOMPARE(party.GetDate().Day(), DateTime(QDate(2024, 6, 7)));
        // A month old, but the dialog names the day: it is asked for once. Another one is confirmed as always.
        Answers answers;
        AnswerDialog([](QWidget &dialog) { Trigger(dialog, "btnOk"); });
        client.Open("Journal:7:4711#WorkFor:100012:45420:Show#");
        QCOMPARE(answers.texts, QStringList());
        QCOMPARE(party.GetDate().Day(), DateTime(QDate(2024, 5, 8)));
        AnswerDialog([](QWidget &dialog) {
            Type(dialog, "edtDate", "2024-03-08");
            Trigger(dialog, "btnOk");
        });
        client.Open("Journal:7:4711#WorkFor:100012:45421:Show#");
        QCOMPARE(answers.texts.size(), 1);
        QCOMPARE(party.GetDate().Day(), DateTime(QDate(2024, 5, 8)));
    }

    // Siv transcribes for one physician after the other.
    void whatWasBegunForOnePhysicianIsNotSavedForTheNext()
    {
        MainWindow client("siv");
        client.Open("Journal:7:4711#miDiagnose;mcNew;vsNew:-1:");
        NoteFrame::In(client)->edit->setPlainText("for Siv");
        NoteFrame::saved.clear();
        client->SwitchToContainer(0);
        Answers answers{mrCancel, mrNo, mrYes, mrOk};
        for (int refused = 0; refused < 2; ++refused) {
            client.Open("Journal:7:4711#WorkFor:100012:45450:Silent#");
            QCOMPARE(client->GetActiveContainer()->GetParty()->workFor.name + NoteFrame::saved, "Siv Norén");
            QCOMPARE(NoteFrame::In(client)->edit->toPlainText(), "for Siv");
        }
        const TZVParty &party = *client->GetActiveContainer()->GetParty();
        client.Open("Journal:7:4711#WorkFor:100012:45450:Silent#");
        QCOMPARE(party.workFor.name + ' ' + NoteFrame::saved, "Anna Berg for Siv");
    }

    void closingHitsTheCasebookThatWasMeant()
    {
        MainWindow client;
        for (const bool menuIsOpen : {false, true}) {
            client.Open("Journal:7:4711#");
            QMenu menu;
            menu.addAction("entry");
            if (menuIsOpen)
                menu.popup({});
            client->ExecuteCommandText("[CLOSE_JOURNAL]");
            client->ExecuteCommandText("Journal:7:516#");
            menu.close();
            int index = 0;
            QTRY_VERIFY(!client->containers->FindContainer(PatientID(4711), CaseBookID(7), index) && !client->messages->GetBusyState());
            QCOMPARE(client->GetActiveContainer()->GetParty()->GetPatient().patientID, PatientID(516));
        }
    }

    void stepsForAnotherPatientDoNotRunHere()
    {
        MainWindow client;
        Answers answers;
        client.Open("Journal:7:4711#miDiagnose;mcOverView;-1:#Journal:7:516#miDiagnose;mcNew;vsNew:-1:");
        QCOMPARE(answers.texts.size(), 1);
        QCOMPARE(client->GetActiveContainer()->PageCount(), 1);
    }

    void closesTheCasebooksOfOnePatient()
    {
        MainWindow client;
        for (const char *const command : {"Journal:7:4711#", "Journal:9:4711#", "Journal:7:516#", "Journal:7:4711#"})
            client.Open(command);
        const auto close = [&](const char *button) {
            AnswerDialog([=](QWidget &dialog) {
                auto *const list = dialog.findChild<QListWidget *>("chkCaseBook");
                QCOMPARE(dialog.windowTitle(), "Close casebook");
                QCOMPARE(list->count(), 2);
                QCOMPARE(list->item(0)->text(), "Allmän");
                QCOMPARE(list->item(0)->checkState(), Qt::Checked);
                QCOMPARE(list->item(1)->checkState(), Qt::Unchecked);
                Trigger(dialog, button);
            });
            Trigger(client.window, "act03ClosePatient");
            QTRY_VERIFY(client->actions->IsUIEnabled() && !QApplication::activeModalWidget());
            QTest::qWait(20);
        };
        close("btnCancel");
        QCOMPARE(client->containers->Count(), 4);
        QCOMPARE(client->windowTitle(), "ZRK:Anna Berg  Holm, Per");
        close("btnNo");
        QCOMPARE(client->containers->Count(), 3);
        client.Open("Journal:7:4711#");
        QCOMPARE(client->containers->Count(), 4);
    }

    void goesBackAndForth()
    {
        MainWindow client;
        for (const int patient : {514, 516, 4711})
            client.Open(QString("Journal:7:%1#").arg(patient));
        const auto shown = [&](const char *action) {
            Trigger(client.window, action);
            return client->GetActiveIndex();
        };
        QCOMPARE(shown("act03PreviusPatient"), 2);
        QCOMPARE(shown("act03ToggleStart_patient"), 0);
        QCOMPARE(shown("act03ToggleStart_patient"), 2);
        QCOMPARE(shown("act03PreviusPatient"), 1);
        QCOMPARE(shown("act03PreviusPatient"), 3);
        for (int open = 3; open > 0; --open) {
            Trigger(client.window, "act03ClosePatient");
            QTRY_COMPARE(client->containers->Count(), open);
        }
        QCOMPARE(client->windowTitle(), "ZRK:Anna Berg");
        QVERIFY(!client->form.TabPanel->Tabs.GetItem(1)->GetVisible());
        QVERIFY(!client->actions->Get("act03ToggleStart_patient")->isEnabled());
    }

    void aClickOnTheNameTellsMoreOfThePatient()
    {
        MainWindow client;
        QTest::mouseClick(client->form.lblContainerName, Qt::LeftButton);
        QCOMPARE(client->containers->Count(), 1);
        client.Open("Journal:7:4711#");
        client.Open("Journal:-100:516#");
        client->SwitchToContainer(1);
        QTest::mouseClick(client->form.lblContainerName, Qt::LeftButton);
        QTRY_COMPARE(client->GetActiveContainer()->PageCount(), 1);
        QCOMPARE(NoteFrame::In(client)->GetModuleID(), miPatAttribContainer);
        QCOMPARE(NoteFrame::In(client)->GetParty()->GetPatient().patientID, PatientID(4711));

        TZVPatientAddressCard card;             // also of one whose casebook is behind
        InitPatientCard(&card);
        FillPatientCard(&card, client->frameData->LoadPatient(PatientID(516)));
        card.findChild<QAbstractButton *>("Name")->click();
        QTRY_COMPARE(client->GetActiveContainer()->PageCount(), 1);
        QCOMPARE(NoteFrame::In(client)->GetParty()->GetPatient().patientID, PatientID(516));
    }

    void aHiddenWorkspaceNamesNobody()
    {
        MainWindow client;
        client.Open("Journal:7:4711#");
        Trigger(client.window, "act01HideWorkSpace");
        QCOMPARE(client->windowTitle(), "ZRK");
        for (const QWidget *const part : client->findChildren<QWidget *>())
            QVERIFY(!part->isVisible() || !part->property("text").toString().contains("Holm"));
        QVERIFY(!client->actions->Get("act03GetPatient")->isEnabled() && !client->actions->overviews->menuAction()->isEnabled());
        QVERIFY(!client->statusBar()->isEnabled());
        client.Open("Journal:9:4711#");             // from an outside program
        QCOMPARE(client->windowTitle(), "ZRK");
        Trigger(client.window, "act01HideWorkSpace");
        QCOMPARE(client->windowTitle(), "ZRK:Anna Berg  Holm, Per");
        QVERIFY(client->GetActiveContainer()->isVisible());
    }

    void aRunningMacroIsStoppedFirst_data()
    {
        QTest::addColumn<bool>("exit");
        QTest::newRow("then Exit closes at once") << true;
        QTest::newRow("then the window closes a second later") << false;
    }
    void aRunningMacroIsStoppedFirst()
    {
        QFETCH(bool, exit);
        MainWindow client;
        client.Open("Journal:7:4711#miDiagnose;mcOverView;-1:#Halt#miDiagnose;mcNew;vsNew:-1:");
        QTRY_COMPARE(client->GetActiveContainer()->GetMacroIndex(), 1);
        QVERIFY(!client->close());
        QVERIFY(client->GetActiveContainer()->GetMacroSteps().isEmpty());
        QVERIFY(!client->close());              // a double click
        if (exit) {
            Trigger(client.window, "act00Close");
        } else {
            QTest::qWait(1100);
            client->close();
        }
        QVERIFY(!client->isVisible());
    }

    void closingKeepsWhatIsTyped()
    {
        MainWindow client;
        client.Open("Journal:7:4711#miDiagnose;mcNew;vsNew:-1:");
        QTRY_VERIFY(NoteFrame::In(client));
        QTest::keyClicks(NoteFrame::In(client)->edit, "Astma");
        client.Open("Journal:7:516#");          // is asked first, and stays open as well
        client->SwitchToContainer(0);
        Answers answers{mrCancel, mrYes};
        QVERIFY(!client->close());
        QCOMPARE(answers.texts.value(0), "The module: Notes is editing on patient Holm, Per.\r\nDo you want to save?");
        QCOMPARE(client->GetActiveIndex(), 1);
        QCOMPARE(client->containers->Count(), 3);
        QVERIFY(client->close());
        QCOMPARE(NoteFrame::saved, "Astma");
        QCOMPARE(client->containers->Count(), 0);
        QCOMPARE(client.clinic.Value("SELECT COUNT(*) FROM Session WHERE Ended IS NULL").toInt(), 0);
    }
};

TEST_CLASS(TestCasebooks)
#include "casebooks.moc"
