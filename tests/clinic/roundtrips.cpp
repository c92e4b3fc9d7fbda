#include "allmodules.h"
#include "controls/lists/treelist.h"
#include "core/base/dates.h"
#include "core/base/resources.h"
#include "frames/drugnews.h"
#include "modules/journal/keywordedit.h"
#include "server/loader.h"
#include "server/statementcount.h"
#include "tests/modules/planner/bookingdesk.h"
#include "tests/support/drawdesk.h"
#include "tests/support/prescribing.h"
#include "tests/support/print/testprinter.h"
#include "tests/support/run/answers.h"
#include "tests/support/run/run.h"
#include "tests/support/samplesil.h"
#include "tests/support/window/cells.h"
#include "tests/support/window/mainwindow.h"

namespace {
qint64 Statements(const std::function<void()> &work)
{
    const qint64 before = statementsRun;
    work();
    QTest::qWait(50);           // what follows from it
    return statementsRun - before;
}
}

// What a workstation waits for when the store is at the other end of a network.
class TestRoundTrips : public QObject {
    Q_OBJECT

private slots:
    void initTestCase() { RegisterModules(); }

    void doNotGrowWithTheCaseBook()
    {
        MainWindow client;
        const DateTime now = Now();
        LoadFiles(client.clinic.server, client.clinic.store, {ResourceFile("sample/30-history.json")});         // with the overview "Patienten"
        SetNow(now);
        client.LogIn("anna");
        for (const int patient : {516, 530}) {          // with the longest histories; the first one after the login reads registers and settings, too
            SetNow(Now().AddMinutes(2));                // so that the session's last use is written down as well
            QTest::keyClick(&client.window, Qt::Key_Shift);
            QCOMPARE_LE(Statements([&, patient] { client.Open(QString("Journal:7:%1#").arg(patient)); }), 145);
        }
        QList<qint64> opening, saving;
        for (const auto &[patient, records] : {std::pair{704, 10}, {702, 10}, {703, 120}}) {      // the first follows no save
            for (int i = 0; i < records; ++i) {
                client.clinic.Add(rcWarning, {{"Text", "Latex"}}, patient);
                client.clinic.Add(rcDiagnosis, {{"Code", "I10"}, {"Name", "Hypertoni"}}, patient);
                client.clinic.Add(rcContact, {{"TermID", 1201}, {"Name", "Besök"}}, patient);
            }
            opening << Statements([&, id = patient] { client.Open(QString("Journal:7:%1#").arg(id)); });
            TZVFramesetContainer &container = *client->GetActiveContainer();
            QCOMPARE(container.GetActiveFrame()->GetModuleID(), miOverView);
            container.CloseAllPages();
            container.ExecuteCommand("miWarning;mcNew;vsNew:-1:");
            QVERIFY(Type(*container.GetActiveFrame(), "edtText", "Nickel"));
            const qint64 before = statementsRun;
            QVERIFY(container.GetActiveFrame()->Save());
            saving << statementsRun - before;
            QTest::qWait(50);           // the reminder of a visit follows the save, it is no part of the next opening
        }
        // Nobody has read the 360 records yet: each by itself would take eight.
        TZVFramesetContainer &casebook = *client->GetActiveContainer();
        QCOMPARE_LE(Statements([&] {
            casebook.ExecuteCommand("miJournal;mcOverView;-1:");
            QTRY_VERIFY_WITH_TIMEOUT(casebook.GetActiveFrame()->CanPrint(), 60000);
        }), 360);
        QCOMPARE_LE(opening[1], 120);
        QCOMPARE_LE(opening[2], opening[1]);
        QCOMPARE_LE(saving[1], 15);
        QCOMPARE_LE(saving[2], saving[1]);
    }

    void areFewForEachRecord()
    {
        MainWindow client;
        const SampleSil sil(client.clinic);
        client.Open("Journal:7:4711#");         // with a health issue
        const Answers answers;                  // the order is not sent
        TZVFramesetContainer &container = *client->GetActiveContainer();
        const struct {
            QString command;
            std::function<bool(TZVFrame &)> write, change = [](TZVFrame &) { return true; };
            int records = 1, most = 28;         // statements for each
        } kinds[] = {
            {"miBookMemo;mcNew;vsNew:-1:", [](TZVFrame &note) {
                 auto &text = *note.findChild<TZVKeyWordRVEdit *>();
                 for (const char *const keyword : {"Anamnes", "Status", "Hals", "Lungor", "Buk", "Plan"}) {
                     QTest::keyClicks(text.RichViewEdit, keyword);
                     QTest::keyClick(text.RichViewEdit, Qt::Key_Return);
                 }
                 return text.ParagraphCount() > 5;
             }},
            {"miDiagnose;mcNew;vsNew:-1:", [](TZVFrame &editor) { return Type(editor, "edtDiaSeek", "J20.9") && Trigger(editor, "btnDiaSeek") && Trigger(editor, "btnAdd"); }},
            {"miContact;mcNew;vsNew:-1:", [](TZVFrame &editor) {
                 auto *const types = editor.findChild<TZVTreeList *>("cxTLContacts");
                 return types->SetSelectedRow(types->FindRow(0, "Telefon")), true;
             }},
            {"miMedicalAdvice;mcNew;vsNew:-1:", [](TZVFrame &editor) {
                 for (const char *const name : {"chkGivenTo", "chkGivenBy"}) {
                     auto *const terms = editor.findChild<TZVTreeList *>(name);
                     terms->SetSelectedRow(0);
                     QTest::keyClick(terms->SubTreeList, Qt::Key_Space);
                 }
                 return Type(editor, "memComment", "Inhalera före idrott.");
             }},
            {"miDraw;mcNew;vsNew:-1:", [](TZVFrame &editor) {
                 editor.findChild<QListWidget *>("lstImages")->setCurrentRow(0);
                 if (!Type(editor, "cxTextDrawName", "Knä") || !Trigger(editor, "btnAdd") || !Trigger(editor, "penarrow"))
                     return false;
                 for (int y = 460; y < 560; y += 20)
                     Stroke(*static_cast<TfrmDrawEdit &>(editor).Canvas(), {{20, y}, {250, y}});
                 return true;
             }},
            {"miLab;mcNew;vsNew:-1:", [](TZVFrame &order) {
                 order.findChild<TZVTreeList *>("dbgAnalysis")->SetSelectedRow(0);
                 return Trigger(order, "btnAddAna");
             }, [](TZVFrame &order) { return Trigger(order, "btnAddAna"); }},
            {"miLab;mcNew;vsNew:-1:Results|True:Simple|True", [](TZVFrame &result) {
                 auto &values = *result.findChild<TZVTreeList *>("AdvStringGrid1");
                 return Enter(values, 1, 0, "B-Hb") && Enter(values, 1, 1, "131");
             }, [](TZVFrame &result) { return Enter(*result.findChild<TZVTreeList *>("AdvStringGrid1"), 1, 1, "132"); }},
            {"miLab;mcNew;vsNew:-1:Results|True:FromOverView|True",
             [](TZVFrame &result) { return Type(result, "edtFind", "B-Hb") && Trigger(result, "btnAddAna"); },
             [](TZVFrame &result) { return Type(result, "edtFind", "P-Glucose") && Trigger(result, "btnAddAna"); }},
            // The drug on the medication list and the form that prescribes it
            {newPrescription, [](TZVFrame &form) {
                 return Type(form, "cmbOutput", "None") && Prescribe(form, "penprov") && Type(PageInFront(form), "edtDosage", "2x4");
             }, [](TZVFrame &form) { return Type(PageInFront(form), "edtDosage", "1x3"); }, 2, 35},       // and what the pharmacy has
        };
        for (const auto &[command, write, change, records, most] : kinds) {
            container.ExecuteCommand(command);
            TZVFrame &editor = *container.GetActiveFrame();
            for (const auto &step : {write, change}) {
                QVERIFY2(step(editor), qPrintable(command));
                const qint64 before = statementsRun;
                QVERIFY2(editor.Save(), qPrintable(command));
                const qint64 saving = statementsRun - before;
                QVERIFY2(saving > 10 && saving <= most * records, qPrintable(command + QString(" %1").arg(saving)));
                QTest::qWait(50);
            }
        }
    }

    void doNotGrowWithTheFormsOfADrug()
    {
        MainWindow client;
        client.Open("Journal:7:516#");
        auto &drugs = static_cast<MedicationModule &>(*client->GetActiveContainer()->GetParty()->FindModule(miPrescription));
        const PrescEntry drug = *FindIn(drugs.ReadList(), DataRowID(1101), &PrescEntry::id);
        const Answers told;
        const auto ask = [&] { return Statements([&] { DrugNews().AddChanged(drug.id, drug.DisplayName()), GetSent(DataRowID(1104)); }); };
        const auto write = [&] {
            client.clinic.Run("INSERT INTO PrescSVFormLine (DataRowID, Version, SortOrder, Name, PrescDataRowID) VALUES (?, 1, 1, 'Warprov', 1101)",
                              {client.clinic.Add(rcPrescSVForm, {{"DeliveryType", "P"}}, 516)});
        };
        write();
        const qint64 before = ask();
        for (int i = 0; i < 5; ++i)
            write();
        QVERIFY2(before > 0 && ask() <= before, qPrintable(QString::number(before)));
    }

    void stayFewWhereASavingDoesMore()
    {
        MainWindow client;
        const SampleSil sil(client.clinic);
        const TestPrinter printer;
        client.Open("Journal:7:4711#");
        TZVFramesetContainer &container = *client->GetActiveContainer();
        const auto request = container.GetParty()->WriteExchangeParty();
        request.Appointment().Unit().SetID(3);
        const AppointmentDetail detail = request.Appointment().AppointmentDetail().Add();
        detail.SetStartTime(DateTimeToXML(Now().AddMinutes(55)));
        detail.SetEndTime(DateTimeToXML(Now().AddMinutes(85)));
        AddDetailResource(detail, booking::anna);
        detail.Patient().Add().SetID(booking::per);
        TZVModuleParamCmdExchange appointment("vsNew:-1:EditType|ePlannerItem");
        appointment.SetExchangeXML(request);
        const struct {
            QString command;
            std::function<bool(TZVFrame &)> write;
            int most;
        } kinds[] = {
            {"miLab;mcNew;vsNew:-1:", [](TZVFrame &order) {
                 order.findChild<TZVTreeList *>("dbgAnalysis")->SetSelectedRow(0);
                 return Trigger(order, "btnAddAna") && Trigger(order, "cbSend");
             }, 72},
            {newPrescription, [](TZVFrame &form) {
                 AnswerDialog([](QWidget &forms) {
                     TestPrinter::Confirm();
                     static_cast<TZVStoredPosForm &>(forms).OKButton()->click();
                 });
                 return Prescribe(form, "penprov") && Type(PageInFront(form), "edtDosage", "2x4");
             }, 112},
            {TZVOpenModuleCommand(miPlanner, mcNew, appointment).GetText(), [](TZVFrame &editor) { return Type(editor, "MemoWhy", "Rethosta"); }, 62},
        };
        for (const auto &[command, write, most] : kinds) {
            container.ExecuteCommand(command);
            QTest::qWait(50);           // an appointment is written in "My work"
            TZVFrame &editor = *client->GetActiveContainer()->GetActiveFrame();
            QVERIFY2(write(editor), qPrintable(command));
            const qint64 before = statementsRun;
            QVERIFY2(editor.Save(), qPrintable(command));
            const qint64 saving = statementsRun - before;
            QVERIFY2(saving > 25 && saving <= most, qPrintable(command + QString(" %1").arg(saving)));
            QTest::qWait(50);
        }
        QCOMPARE(printer.jobs, 1);
    }
};

TEST_CLASS(TestRoundTrips)
#include "roundtrips.moc"
