#include "core/bus/bus.h"
#include "core/facade/cardreaderlogg.h"
#include "core/session/ask.h"
#include "formats/xml/cardreaderdk.h"
#include "frames/patientcards.h"
#include "modules/cases_groups/cardreader/cardreader_data.h"
#include "modules/cases_groups/cardreader/cardreader_overview.h"
#include "modules/patients/refresh.h"
#include "modules/planner/planner_data.h"
#include "shell/link/insconnect.h"
#include "shell/patients/registerpatient.h"
#include "shell/window/messages.h"
#include "tests/support/run/run.h"
#include "tests/support/run/testbus.h"
#include "tests/support/treelines.h"
#include "tests/support/window/mainwindow.h"

namespace {
const QString maria = "<CodeNumber>19940107T066</CodeNumber><Name>Maria</Name><LastName>Nilsson</LastName><Address>Nygatan 7</Address><ZipCode>222 22</ZipCode>";

struct Reception : MainWindow {
    Reception()
    {
        window.GetActiveContainer()->ExecuteCommand("miCardReader;mcOverView;-1:");
        overview = qobject_cast<TfrmCardReaderOverView *>(Front());
    }
    TZVFrame *Front() { return window.GetActiveContainer()->GetActiveFrame(); }
    void Read(const QString &card)
    {
        static_cast<TZVCardReaderData *>(FrameData()->FindModule(miCardReader, true))->HandleCardRead("<CardReaderDk>" + card + "</CardReaderDk>");
        overview->Refresh();
    }
    QString HeadingOf(const QString &patient)
    {
        const TZVTreeListRow *const row = Pick(overview->TreeList, patient);
        return row ? row->GetParent()->GetText(0) : QString();
    }
    Recordset Latest() { return Ask(&ICardReaderLoggDk::GetCardReaderLogg, clinic.Value("SELECT MAX(CRID) FROM CardReaderLogg").toInt()); }

    TfrmCardReaderOverView *overview;
};
}

class TestCardReader : public QObject {
    Q_OBJECT

private slots:
    void initTestCase()
    {
        StartTestBus();
        RegisterModuleDataClass<TZVCardReaderData>();
        RegisterModuleDataClass<TZVplannerData>();
    }

    void aCardComesWholeFromTheReadersProgram()
    {
        Reception client;
        client->messages->SetIntegrationLink(std::make_unique<TZVINSConnect>(client.window));
        BusConnection outside;
        QTRY_VERIFY_WITH_TIMEOUT(!outside.OwnerOf(bus::hub).isEmpty() && outside.Property(bus::hub, bus::hubWindow, "ZRK_CONNECTED").toInt() == 1, 20000);
        client.Open("Journal:7:4711#");
        const QString address = "c/o Ek; lgh 2|3] #4: <&> {EDATA} ¤20\nNygatan 7";
        QProcess reader;
        reader.start(QCoreApplication::applicationDirPath() + "/zrk-readcard", {"19880224T046", "Smyth", "Jane", address, "222 22"});
        QTRY_VERIFY_WITH_TIMEOUT(reader.state() == QProcess::NotRunning, 20000);
        QVERIFY2(reader.exitCode() == 0, reader.readAllStandardError());
        QCOMPARE(client->GetActiveContainer()->GetParty()->GetPatient().patientID, PatientID(4711));
        QCOMPARE(client.Latest().Text("PatientName"), "19880224-T046 Smyth, Jane");
        QCOMPARE(GetCardReaderDk(client.Latest().Text("XmlData")).Address(), address);
    }

    void aCardWithoutANameShowsItsNumber()
    {
        Reception client;
        client.Read("<CodeNumber>19880224T046</CodeNumber><Name>Jane</Name><LastName>Smyth</LastName><CardType>0</CardType>");
        QCOMPARE(client.HeadingOf("19880224-T046"), "Patient not found");
        QCOMPARE(client.Latest().Text("PatientName") + GetCardReaderDk(client.Latest().Text("XmlData")).Name(), "19880224-T046");
        QVERIFY(!Trigger(*client.overview, "btnHandle") && !Trigger(*client.overview, "btnPatientEdit"));
    }

    void handledIsWhatIsStored()
    {
        Reception client;
        client.Read(maria);
        QCOMPARE(client.HeadingOf("Nilsson, Maria"), "Waiting");
        QVERIFY(Trigger(*client.overview, "btnHandle"));
        QCOMPARE(client.HeadingOf("Anna Berg"), "Handled");

        Answers answers;
        QCOMPARE(client.HeadingOf("Provsson"), "Waiting");
        client.clinic.Run("DELETE FROM CardReaderLogg WHERE CRID < 100");
        QVERIFY(Trigger(*client.overview, "btnHandle"));
        QCOMPARE(answers.texts, QStringList{"Record not found"});
        QCOMPARE(client.HeadingOf("Provsson"), "");
    }

    void whomTheCardDoesNotNameIsAskedAbout()
    {
        Reception client;
        client.Read(QString(maria).replace("Maria", "Karl").replace("Nilsson", "Persson"));
        QVERIFY(Pick(client.overview->TreeList, "Nilsson"));
        for (const char *const tool : {"btnBook", "btnCaseBook"}) {
            const Answers answers{mrNo};
            QVERIFY(Trigger(*client.overview, tool));
            QVERIFY2(answers.texts.value(0).contains("Persson, Karl") && answers.texts[0].contains("Nilsson, Maria"), tool);
            QCOMPARE(client.Front(), client.overview);
        }
        QVERIFY(!client.overview->DragObject());
        QGuiApplication::clipboard()->clear();
        for (const TModalResult answer : {mrNo, mrYes}) {
            const Answers answers{answer};
            client.overview->ClipboardCopy();
            QCOMPARE(answers.texts.size(), 1);
            QCOMPARE(TZVFrameData::HasExchangeOnClipboard(), answer == mrYes);
        }
    }

    void aBookingComesBack()
    {
        Reception client;
        client.Read(maria);
        client.clinic.Run("UPDATE TmItem SET Deleted = 1 WHERE UserID = 12");       // no question about another patient at this hour
        Answers answers;
        QVERIFY(Pick(client.overview->TreeList, "Nilsson") && Trigger(*client.overview, "btnBook"));
        TZVFrame *const editor = client.Front();
        QVERIFY(editor != client.overview);
        SetChoosePatients([] { return QList{PatientID(516)}; });
        QVERIFY(Trigger(*editor->findChild<TfrmPatientCards *>(), "btnAddPatient"));
        client.clinic.Run("UPDATE CardReaderLogg SET HandledBy = 100013 WHERE CRID = (SELECT MAX(CRID) FROM CardReaderLogg)");      // at another desk
        QVERIFY(Trigger(*editor, "btnSave"));
        QCOMPARE(std::exchange(answers.texts, {}), QStringList{"This patient is already booked, handled or has arrived. Save anyway?"});
        client.clinic.Run("UPDATE CardReaderLogg SET HandledBy = NULL");
        QVERIFY(Trigger(*editor, "btnSave"));
        QCOMPARE(answers.texts, QStringList());
        QTRY_COMPARE(client.HeadingOf("Nilsson"), "Booked");
        QCOMPARE(client.clinic.Value("SELECT Arrived FROM TmItem WHERE Why = 'Booking from Cardreader'").toInt(), 1);

        auto &book = *static_cast<TZVplannerData *>(FrameData()->FindModule(miPlanner, true));
        book.DeleteAppointment(client.clinic.Value("SELECT TmItemID FROM TmItem WHERE Why = 'Booking from Cardreader'").toString());
        book.PostDataRowNew();
        QTRY_COMPARE(client.HeadingOf("Nilsson"), "Waiting");
    }

    void nobodyHasArrivedForAnotherDay()
    {
        Reception client;
        client.Read(maria);
        Pick(client.overview->TreeList, "Nilsson");
        const auto request = *client.overview->DragObject()->GetExchange();
        request.Appointment().AppointmentDetail().Items(0).SetStartTime("2024-06-22T12:00:00.000");
        TZVModuleParamCmdExchange param("vsNew:-1:EditType|ePlannerItem");
        param.SetExchangeXML(request);
        Answers answers{mrOk};
        client->GetActiveContainer()->ExecuteCommand(TZVOpenModuleCommand(miPlanner, mcNew, param).GetText());
        QVERIFY(Trigger(*client.Front(), "btnSave"));
        QCOMPARE(client.clinic.Value("SELECT Arrived FROM TmItem WHERE Why = 'Booking from Cardreader'"), 0);
    }

    void anUpdateOffersOnlyWhatTheCardHolds()
    {
        Reception client;
        QStringList ticked;
        const QScopedValueRollback<PatientDialog::Show> dialog(TUpdatePatient::dialog, [&](const PatientAttributes::TXMLPatientAttributes &data, PatientID &patient) {
            const TRefreshUserData update(nullptr, patient, data);
            for (const TZVTreeListRow *const row : ListNamed(update, "TreeList")->GetCheckedRows())
                ticked << row->GetText(0);
            return false;
        });
        const auto edit = [&](const QString &card) {
            client.Read(card);
            return Pick(client.overview->TreeList, "Nilsson") && Trigger(*client.overview, "btnPatientEdit") ? std::exchange(ticked, {}) : QStringList();
        };
        // The card has no town, and the former one does not belong to another postal code.
        const QStringList place{"City:", "Citycode:", "District:", "Districtcode:", "State:", "Statecode:"};
        QCOMPARE(edit(QString(maria).replace("222 22", "333 33")), QStringList({"Address 1:", "Zipcode:"}) + place);
        QCOMPARE(edit(QString(maria).replace("222 22", "11111") + "<CardType>0</CardType>"), (QStringList{"Address 1:", "Zipcode:"}));
    }
};

TEST_CLASS(TestCardReader)
#include "cardreader.moc"
