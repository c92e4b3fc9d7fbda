#include "controls/richtext/richview.h"
#include "core/facade/journalexport.h"
#include "frames/listframe.h"
#include "modules/diagnoses/medicaladvice/medicaladvice_data.h"
#include "modules/diagnoses/warning/warning_data.h"
#include "modules/journal/journal_data.h"
#include "modules/journal/journal_overview.h"
#include "modules/journal/journalaccesslog.h"
#include "modules/journal/yellownote_data.h"
#include "modules/sickleave/latvian/sickleavelv_data.h"
#include "tests/support/print/testprinter.h"
#include "tests/support/run/answers.h"
#include "tests/support/run/run.h"
#include "tests/support/treelines.h"
#include "tests/support/window/mainwindow.h"

class TestReadCasebook : public QObject {
    Q_OBJECT

private slots:
    void initTestCase()
    {
        RegisterModuleDataClass<TZVMedicalAdviceData>();
        RegisterModuleDataClass<TZVSickLeaveLvData>();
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

    void anAllergyOfTheOtherRegistrationStandsThereToo()
    {
        MainWindow client;
        const DataRowID latex = client.clinic.Add(30, {{"Text", "Latex"}}, 519);
        client.clinic.Add(30, {{"Text", "Bistick"}}, 515);
        client.Open("Journal:7:516#miJournal;mcOverView;-1:");
        auto *const view = qobject_cast<TfrmJournalOverView *>(client->GetActiveContainer()->GetActiveFrame());
        auto *const page = view->findChild<TRichView *>("RVJournal");
        QTRY_VERIFY(view->CanClose());
        QVERIFY2(page->toPlainText().contains("Latex\nDouble registered") && !page->toPlainText().contains("Bistick"), qPrintable(page->toPlainText()));
        {
            const Answers answers;
            emit page->Jump(latex.value, {});
            QCOMPARE(answers.texts, QStringList{"Double registered: 1951-06-30 Persson, Karl"});
        }
        TestPrinter printer;
        printer.Confirm();
        view->Print();
        QVERIFY2(printer.words.contains("Latex") && printer.words.contains("Double registered"), qPrintable(printer.text));

        client.Open("Journal:7:516#miJournal;mcCustom1;-1:");         // where entries are made private
        QVERIFY(!Texts(qobject_cast<ListFrame *>(client->GetActiveContainer()->GetActiveFrame())->TreeList, 2).contains("Warning"));
    }

    void eachReadsWhatHeMayOfLinkedRecords_data()
    {
        QTest::addColumn<int>("patient");
        QTest::addColumn<int>("hidden");
        QTest::addColumn<QString>("open");
        QTest::addColumn<QString>("secret");
        QTest::newRow("the health issue of an advice") << 514 << 1502 << "Värktabletter" << "Huvudvärk";
        QTest::newRow("the sick leave before this one") << 517 << 1811 << "2024-04-30" << "2024-04-10";
    }
    void eachReadsWhatHeMayOfLinkedRecords()
    {
        QFETCH(int, patient);
        QFETCH(int, hidden);
        QFETCH(QString, open);
        QFETCH(QString, secret);
        MainWindow client;
        client.clinic.Run("DELETE FROM UserModule");
        client.clinic.Run("UPDATE DataRow SET Private = 1 WHERE DataRowID = ?", {hidden});
        const auto read = [&](const QString &user) {
            client->containers->CloseAllContainers();
            client->session->Logout();
            client.LogIn(user);
            client.Open(QString("Journal:7:%1#miJournal;mcOverView;-1:").arg(patient));
            auto *const view = qobject_cast<TfrmJournalOverView *>(client->GetActiveContainer()->GetActiveFrame());
            while (!view->CanClose())
                QTest::qWait(1);
            return view->findChild<TRichView *>("RVJournal")->toPlainText();
        };
        QVERIFY(read("anna").contains(secret));
        const QString text = read("olof");
        QVERIFY2(text.contains(open) && !text.contains(secret), qPrintable(text));
        QVERIFY(read("anna").contains(secret));
    }

    void anImportedRecordTellsWhoWroteIt()
    {
        MainWindow client;
        CoJournalExport::CreateRemote("localhost")->ImportCasebook(FrameData()->ticket,
            "<CaseBook><Patient><Name>Provsson, Alice</Name><CodeNumber>R000603</CodeNumber></Patient><Record ID='5' Class='30' Unit='Barn' Owner='Eva Lund' Signer='Bo Lind' "
            "SignedDate='2023-05-03T10:00:00' DataDate='2023-05-02T00:00:00'><Text>Nickel</Text></Record></CaseBook>",
            UnitID(3), CaseBookID(7), PatientID(603), "BVC Norr");
        const QString origin = "From BVC Norr: written by Eva Lund, Barn; signed by Bo Lind 2023-05-03.";
        client.Open("Journal:7:603#miJournal;mcOverView;-1:");
        auto *const container = client->containers->GetContainer(1);
        QTRY_VERIFY(container->GetActiveFrame()->findChild<TRichView *>("RVJournal")->toPlainText().contains(origin));

        TestPrinter printer;
        const auto printed = [&] {
            printer.words.clear();
            printer.Confirm();
            qobject_cast<TZVFrame *>(container->GetActiveFrame())->Print();
            return printer.words.contains(origin);
        };
        QVERIFY(printed());

        const QString id = client.clinic.Value("SELECT MAX(DataRowID) FROM DataRow").toString();
        container->ExecuteCommand("miWarning;mcView;vsView:" + id + ':');
        QTRY_VERIFY(container->GetActiveFrame()->findChild<TRichView *>()->toPlainText().contains(origin));
        QVERIFY(printed());
        container->ExecuteCommand("miWarning;mcEdit;vsEdit:" + id + ':');
        const auto *const label = container->GetActiveFrame()->findChild<QLabel *>("lblImportedFrom");
        QVERIFY(label->isVisible() && label->text() == origin);
    }
};

TEST_CLASS(TestReadCasebook)
#include "readcasebook.moc"
