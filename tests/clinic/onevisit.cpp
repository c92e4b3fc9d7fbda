#include "allmodules.h"
#include "controls/richtext/richview.h"
#include "core/facade/economy/ecclient.h"
#include "core/facade/journalexport.h"
#include "frames/casebookprintout.h"
#include "frames/listframe.h"
#include "modules/communication/messages/communication_data.h"
#include "modules/economy/module/economy_data.h"
#include "modules/journal/keywordedit.h"
#include "tests/modules/planner/bookingdesk.h"
#include "tests/support/casebookpaper.h"
#include "tests/support/messagefolders.h"
#include "tests/support/prescribing.h"
#include "tests/support/print/testprinter.h"
#include "tests/support/run/run.h"
#include "tests/support/samplesil.h"
#include "tests/support/sentcasebook.h"
#include "tests/support/window/mainwindow.h"

namespace {
constexpr int karl = 516;
// A word of each record of the visit, which the casebook did not have before.
const QStringList written{"Hosta sedan midsommar", "Akut bronkit", "P-Calcium, joniserat", "2 tabletter 4 gånger om dagen", "Bronkit med feber", "1,27"};
const QString ofTheVisit = "FROM DataRow WHERE PatientID = 516 AND DataRowID > ";

QString Missing(const QString &text)
{
    QStringList missing = written;
    missing.removeIf([whole = text.simplified()](const QString &word) { return whole.contains(word); });
    return missing.join(", ");
}
}

// Karl Persson has a cough: from the telephone to the archive, in the main window with all modules.
class TestOneVisit : public QObject {
    Q_OBJECT

    std::unique_ptr<MainWindow> client_;

    SampleClinic &Clinic() { return client_->clinic; }
    TZVFrame &Open(const QString &command)
    {
        TZVFramesetContainer &container = *(*client_)->GetActiveContainer();
        QTest::qWait(20);           // what opens by itself comes first
        container.ExecuteCommand(command);
        QApplication::processEvents();
        if (!container.GetActiveFrame() || container.GetActiveFrame()->GetModuleID() != TZVOpenModuleCommand(command).GetModuleID())
            throw Error("Nothing opens for " + command);
        return *container.GetActiveFrame();
    }
    static bool Select(QWidget &frame, const char *name, const QString &text)
    {
        auto *const list = frame.findChild<TZVTreeList *>(name);
        for (int row = 0; row < list->GetRowCount(); ++row)
            for (int column = 0; column < list->SubTreeList->model()->columnCount(); ++column)
                if (list->GetRow(row)->GetText(column) == text)
                    return list->SetSelectedRow(row), true;
        return false;
    }
    static bool Saved(TZVFrame &editor)
    {
        const QPointer open = &editor;
        return Trigger(editor, "btnSave") && (!open || !open->HasUnsavedChanges());
    }
    void ChangeUser(const QString &name)
    {
        AnswerDialog([name](QWidget &login) { Type(login, "edtUser", name) && Type(login, "edtPassword", "prova") && Trigger(login, "btnOK"); });
        (*client_)->session->ChangeUser();
        QApplication::processEvents();
    }
    TZVFrame &Reception()
    {
        TZVFrame &reception = Open("miPlanner;mcOverView;-1:OverViewType|Reception");
        Select(reception, "TreeList", "Rethosta");
        return reception;
    }
    QString ReadingView()
    {
        TZVFrame &view = Open("miJournal;mcOverView;-1:");
        return QTest::qWaitFor([&] { return view.CanClose(); }) ? view.findChild<TRichView *>("RVJournal")->toPlainText() : QString();
    }

    void BookAndPay()
    {
        const auto request = (*client_)->GetActiveContainer()->GetParty()->WriteExchangeParty();
        request.Appointment().Unit().SetID(3);
        const AppointmentDetail detail = request.Appointment().AppointmentDetail().Add();
        detail.SetStartTime(DateTimeToXML(Now().AddMinutes(55)));
        detail.SetEndTime(DateTimeToXML(Now().AddMinutes(85)));
        AddDetailResource(detail, booking::anna);
        detail.Patient().Add().SetID(karl);
        TZVModuleParamCmdExchange param("vsNew:-1:EditType|ePlannerItem");
        param.SetExchangeXML(request);
        TZVFrame &appointment = Open(TZVOpenModuleCommand(miPlanner, mcNew, param).GetText());
        QVERIFY(Type(appointment, "MemoWhy", "Rethosta") && Saved(appointment));
        QVERIFY(Trigger(Reception(), "btnArrived"));
        QCOMPARE(Clinic().Value("SELECT COUNT(*) FROM TmItem WHERE Why = 'Rethosta' AND Arrived = 1").toInt(), 1);

        TZVFrame &cash = Open(EconomyCommand("CashRegister", {{"EcModuleID", "1"}, {"EcCashRegID", "1"}, {"EcPatientID", QString::number(karl)}}));
        AnswerDialog([](QWidget &dialog) { QVERIFY(Select(dialog, "cxGridPaymentType", "Kontant") && Trigger(dialog, "ButtonNoPrint")); });
        QVERIFY(Select(cash, "cxGridArticle", "Intyg"));
        QTest::keyClick(cash.findChild<TZVTreeList *>("cxGridArticle")->SubTreeList, Qt::Key_Return);
    }

    void Document()
    {
        TZVFrame &note = Open("miBookMemo;mcNew;vsNew:-1:");
        QTest::keyClicks(note.findChild<TZVKeyWordRVEdit *>()->RichViewEdit, written[0]);
        QVERIFY(Saved(note));

        TZVFrame &diagnosis = Open("miDiagnose;mcNew;vsNew:-1:");
        QVERIFY(Type(diagnosis, "edtDiaSeek", "J20.9") && Trigger(diagnosis, "btnDiaSeek") && Trigger(diagnosis, "btnAdd") && Saved(diagnosis));

        TZVFrame &order = Open("miLab;mcNew;vsNew:-1:");
        QVERIFY(Select(order, "dbgAnalysis", written[2]) && Trigger(order, "btnAddAna") && Trigger(order, "cbSend") && Saved(order));

        TZVFrame &prescription = Open(newPrescription);
        QVERIFY(Prescribe(prescription, "penprov") && Type(PageInFront(prescription), "edtDosage", "2x4"));
        QTest::keyClick(PageInFront(prescription).findChild<QWidget *>("edtDosage"), Qt::Key_Return);
        AnswerDialog([](QWidget &forms) {
            TestPrinter::Confirm();
            static_cast<TZVStoredPosForm &>(forms).OKButton()->click();
        });
        QVERIFY(Saved(prescription));

        TZVFrame &certificate = Open("miSickList;mcNew;vsNew:-1:");
        QVERIFY(Trigger(certificate, "chkSmL"));
        certificate.findChild<QPlainTextEdit *>("memDiagnos")->setPlainText(written[4]);
        certificate.findChild<QTabWidget *>()->setCurrentIndex(1);
        for (const char *const choice : {"rbtnMedbedNowork", "chkMedBed100", "rbtnPrognosYes", "rbtnTravelNo", "rbtnContactFKNo"})
            QVERIFY(Trigger(certificate, choice));
        QVERIFY(Type(certificate, "ddCalFrom100", "2024-06-15") && Type(certificate, "ddCalTom100", "2024-06-20") && Type(certificate, "memWorkCapacity", "-")
                && Type(certificate, "memOtherInfo", "-") && Saved(certificate));
    }

    void TakeTheAnswer(const MessageFolders &network)
    {
        const QString order = QString::fromUtf8(network.Fetch());
        QVERIFY2(order.contains(written[2]) && order.contains("19510630T055"), qPrintable(order));
        const QString reference = QRegularExpression("<OurRef>(\\d+)<").match(order).captured(1);
        network.Deliver(MessageFolders::Message("ZRKLabResult", "<YourRef>" + reference + "</YourRef><Specimen><SampleTime>2024-06-15T08:00:00</SampleTime><Specimen>Plasma</Specimen>"
                                                                "<Result><Analysis>" + written[2] + "</Analysis><Value>" + written[5]
                                                                + "</Value></Result></Specimen>",
                                                "<Patient><CodeNumber>19510630T055</CodeNumber></Patient><Receiver><ID>12</ID></Receiver>"));
        QVERIFY((*client_)->containers->SwitchToContainer(0));
        Open("miCommunication;mcOverView;-1:Inbox");
        TZVFrame &message = Open(TZVCommunicationData::InMessageCommand(vsNew, Clinic().Value("SELECT MAX(MsgInID) FROM MessageIn").toString()));
        QVERIFY(Trigger(message, "btnSave"));
        QCOMPARE(Clinic().Value("SELECT OrderDataRowID FROM LabResult ORDER BY DataRowID DESC").toString(), reference);
    }

private slots:
    void initTestCase() { RegisterModules(); }
    void cleanup() { client_.reset(); }

    void fromTheTelephoneToTheArchive()
    {
        QString copy;
        {
            client_ = std::make_unique<MainWindow>("siv");
            const MessageFolders network(Clinic());
            const SampleSil drugs(Clinic());
            const TestPrinter printer;
            const Answers told;
            const int before = Clinic().Value("SELECT MAX(DataRowID) FROM DataRow").toInt();
            const auto count = [&](const char *where) { return Clinic().Value("SELECT COUNT(*) " + ofTheVisit + QString::number(before) + where).toInt(); };
            const auto step = [&] { return !QTest::currentTestFailed() && (told.texts.isEmpty() || (QTest::qFail(qPrintable(told.texts.join('|')), __FILE__, __LINE__), false)); };

            BookAndPay();
            QVERIFY(step());
            ChangeUser("anna");
            AnswerDialog([](QWidget &which) { static_cast<TZVStoredPosForm &>(which).OKButton()->click(); });
            QVERIFY(Trigger(Reception(), "btnOpenCaseBook"));
            QTRY_COMPARE((*client_)->GetActiveContainer()->GetParty()->GetPatient().patientID, PatientID(karl));
            QCOMPARE(Missing(ReadingView()), written.join(", "));
            Document();
            QVERIFY(step());
            TakeTheAnswer(network);
            QVERIFY(step());

            QVERIFY(count(" AND SignState = 1") >= 6);
            auto &waiting = static_cast<ListFrame &>(Open("miAttestation;mcOverView;-1:"));
            for (TZVTreeListRow *row = waiting.TreeList->GetRow(0); row; row = row->GetNext())
                row->SetChecked(row->GetCanCheck() && row->GetText(0).startsWith("2024-06-15"));
            QVERIFY(Trigger(waiting, "btnSign"));
            QCOMPARE(count(" AND SignState = 1"), 0);

            client_->Open("Journal:7:516#");
            QCOMPARE(Missing(ReadingView()), "");
            const CaseBookPaper paper;
            AnswerDialog([](QWidget &dialog) {
                auto *const list = dialog.findChild<QListWidget *>();
                list->setCurrentItem(list->findItems("Allmän", Qt::MatchExactly).value(0));
                Trigger(dialog, "btnOK");
            });
            PrintCaseBooks(nullptr, tpPatient, {PatientID(karl)});
            QCOMPARE(Missing(paper.Text()), "");
            copy = SentCaseBook(Clinic(), Ask(&IJournalExport::SendCaseBook, CaseBookID(7), PatientID(karl),
                                              "<i>1</i><i>2</i><i>4</i><i>5</i><i>14</i>", AddressID(5), -1,
                                              UnitID(3), QString(), false));

            ChangeUser("siv");
            const int session = Clinic().Value("SELECT MAX(TrSessionID) FROM TrSession").toInt();
            const Recordset sums = Ask(&IEcClient::GetSessionArticleSums, session, 0, UserID(), QList<int>());
            QVERIFY(sums.RecordCount() == 1 && sums.Double("SubFee") == 252.5);
            client_.reset();
        }

        // Another clinic, which knows nothing of the visit
        client_ = std::make_unique<MainWindow>("anna");
        Ask(&IJournalExport::ImportCasebook, copy, UnitID(3), CaseBookID(7), PatientID(karl), QString("Norra enheten"), 0);
        client_->Open("Journal:7:516#");
        QCOMPARE(Missing(ReadingView()), "");
    }
};

TEST_CLASS(TestOneVisit)
#include "onevisit.moc"
