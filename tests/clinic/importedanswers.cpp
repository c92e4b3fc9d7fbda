#include "controls/lists/minigrids.h"
#include "core/facade/document.h"
#include "core/facade/lab.h"
#include "modules/lab/lab_mini.h"
#include "modules/lab/result/result_overview.h"
#include "modules/measurements/timeseries/timeserie_data.h"
#include "modules/measurements/timeseries/timeserie_overview.h"
#include "tests/support/messagedesk.h"
#include "tests/support/run/run.h"

namespace {
constexpr PatientID karl(516);
constexpr CaseBookID general(7);

// Each with the time at which it was given, and that at which it came here.
struct Answer {
    const char *status, *ofValue, *value, *given, *came;
};
constexpr Answer preliminary{"PA", "P", "70", "2024-06-14T23:00:00", "08:10"}, corrected{"C", "C", "450", "2024-06-15T00:00:20", "08:20"},
    withdrawn{"D", "F", "450", "2024-06-15T07:00:00", "08:30"};

enum Times { reported, onlyDays, onlySent, none };

QByteArray Message(const Answer &answer, Times times)
{
    const QString given = answer.given, time = times == reported ? given : times == onlyDays ? given.left(10) : QString();
    QString text = MessageFolders::Message("ZRKLabResult",
        QString("<OurRef>L-1</OurRef><Status>%1</Status><Specimen>%2<SampleTime>2024-06-14T06:00:00</SampleTime><Specimen>Plasma</Specimen><Comment>%1</Comment>"
                "<Result><Analysis>P-Kreatinin</Analysis><Status>%3</Status><Value>%4</Value></Result></Specimen>")
            .arg(answer.status, time.isEmpty() ? time : "<ReportedTime>" + time + "</ReportedTime>", answer.ofValue, answer.value),
        "<Patient><CodeNumber>19510630-T055</CodeNumber></Patient><Receiver><ID>12</ID></Receiver>");
    return text.replace("Created=\"2024-05-06T07:08:09+02:00\"", times == none ? QString() : "Created=\"" + given + "+02:00\"").toUtf8();
}
}

// A laboratory answers several times for one sample, and the inbox has the newest answer on top.
class TestImportedAnswers : public QObject {
    Q_OBJECT

    // What the doctor sees: the first page, all columns of the time series, "Results by sample", and the value that goes with an order.
    static QString Seen(MessageDesk &desk)
    {
        desk.Show(karl.value);
        QStringList page, series, samples;
        const std::unique_ptr<QWidget> mini(desk.active->FindModule(miLab)->CreateModuleFrame(nullptr, TZVOpenModuleCommand("miLab;mcMini;2")));
        mini->resize(300, 200);
        static_cast<TZVMiniFrame &>(*mini).LoadData();
        auto *const grid = mini->findChild<TZVMiniStringGrid *>();
        for (int row = 0; row < grid->GetRowCount(); ++row)
            page << grid->GetText(2, row);
        auto &values = *desk.Open<TfrmTimeSerieOverView>("miTimeSerie;mcOverView;-1:FromLab|<a>P-Kreatinin</a>");
        Type(values, "cmbColMode", "All");
        for (int column = 0; column < int(values.StrGrid->Table().columns.size()); ++column)
            if (const auto *const value = values.StrGrid->Table().At(1, column))
                series << value->text;
        auto &list = *desk.Open<TfrmLabResultOverView>("miLab;mcOverView;vsNone:-1:Results|True");
        list.findChild<QRadioButton *>("rdoSample")->setChecked(true);
        for (const TZVTreeListRow *row = list.TreeList->GetRow(0); row; row = row->GetNext())
            if (!row->GetParent())
                samples << row->GetText(10);
        const Recordset ordered = Ask(&IDocument::GetLatestPatientValue, karl, general, Today().AddDays(-7), IDocument::pvCreatinine);
        return QStringList{page.join(", "), series.join(' '), samples.join(' '), ordered.Text("Value")}.join(" | ");
    }

private slots:
    void initTestCase()
    {
        RegisterModuleDataClass<TZVLabData>();
        RegisterModuleDataClass<TZVTimeSerieData>();
    }

    void areSeenAlikeWhicheverIsFiledFirst_data()
    {
        QTest::addColumn<int>("times");
        QTest::newRow("reported at a time") << int(reported);
        QTest::newRow("reported on a day") << int(onlyDays);
        QTest::newRow("sent at a time") << int(onlySent);
        QTest::newRow("without times") << int(none);
    }
    void areSeenAlikeWhicheverIsFiledFirst()
    {
        QFETCH(int, times);
        for (const auto &[answers, seen] : {std::pair(std::vector{preliminary, corrected}, QString("P-Kreatinin 450 Correction of previously transmitted results | 70 450 | C PA | 450")), {{preliminary, corrected, withdrawn}, "P-Kreatinin Delete previously transmitted observation | 70 450  | D C PA | "}}) {
            MessageDesk desk;
            desk.clinic.Run("UPDATE DataRow SET Deleted = 1 WHERE ModuleID = 4");
            const Ticket anna = desk.session.ticket, karin = desk.clinic.Login("karin");
            QStringList messages;
            for (const Answer &answer : answers) {
                SetNow(DateTime(Today().ToQDate(), QTime::fromString(answer.came, "HH:mm")));
                messages << desk.Receive(Message(answer, Times(times)));
            }
            TZVFramesetContainer &myWork = *desk.active;
            QStringList order = messages;
            do {
                desk.GoTo(myWork);
                for (const QString &message : std::as_const(order)) {
                    const Answers importAgain{mrOk, mrYes, mrYes};
                    SetNow(Now().AddMinutes(1));
                    TfrmCommunicationEdit &frame = *desk.Process(message);
                    QVERIFY(Type(frame, "cmbCaseBooks", "Allmän"));
                    frame.findChild<QListWidget *>()->item(0)->setCheckState(Qt::Checked);
                    desk.session.ticket = message == order.first() ? karin : anna;          // a colleague helps
                    QVERIFY(Trigger(frame, "btnSave"));
                    desk.session.ticket = anna;
                    frame.CloseFrame();
                }
                QCOMPARE(Seen(desk), seen);
                desk.clinic.Run("UPDATE DataRow SET Deleted = 1 WHERE ModuleID = 4");           // at the wrong patient, say
            } while (std::ranges::next_permutation(order).found);
        }
    }
};

TEST_CLASS(TestImportedAnswers)
#include "importedanswers.moc"
