#include "modules/planner/data/plannersource.h"
#include "modules/planner/controls/displayitems.h"
#include "modules/planner/data/plannercalls.h"
#include "modules/planner/data/plannerutils.h"
#include "tests/support/clinic/sampleclinic.h"
#include "tests/support/run/answers.h"
#include "tests/support/run/run.h"

namespace {
constexpr int anna = 12, room = firstRoomKey + 12;
const TSPPlannerResource annaNorth{UnitID(3), anna}, roomNorth{UnitID(3), room};

DateTime June(int day, int hour = 0, int minute = 0) { return {QDate(2024, 6, day), QTime(hour, minute)}; }

QString Book(int key, DateTime start, DateTime stop)
{
    PlannerRows rows = NewAppointment();
    rows.items.Append();
    rows.items.Set("UnitID", 3);
    rows.items.Set(IsRoomKey(key) ? "TmResourceID" : "UserID", key % firstRoomKey);
    rows.items.Set("AppStart", start);
    rows.items.Set("AppStop", stop);
    rows.items.Set("Description", "Jour");
    rows.items.Post();
    return SaveAppointment(rows);
}

int CountOf(const TZVPlannerSource &source, const QString &id) { return int(std::ranges::count(source.Items(), id, &TSPPlanItem::id)); }
}

class TestPlannerSource : public QObject {
    Q_OBJECT

private slots:
    void aFailedLoadLeavesNoDayThatLooksFree()
    {
        SampleClinic clinic;
        SampleSession session(clinic);
        TZVPlannerSource source;
        int rows = 0;
        source.OnFillItem = [&rows](TSPPlanItem *, const Recordset &) {
            if (++rows == 2)
                throw Error("broken row");
        };
        QVERIFY_THROWS_EXCEPTION(Error, source.RequestRange(anna, June(17), June(17)));
        QCOMPARE(source.Count(), 0);
        QVERIFY(!source.IsUpdating());
        source.RequestRange(anna, June(17), June(17));
        QCOMPARE(source.Count(), 2);
        // Only the days around it are read.
        source.RequestRange(anna, June(16), June(19));
        QCOMPARE(rows, 2 + 2 + 7);
    }

    void appointmentsAtMidnightStandThereOnce()
    {
        SampleClinic clinic;
        SampleSession session(clinic);
        const QString evening = Book(anna, June(19, 23), June(20)), night = Book(anna, June(20, 22), June(21, 2));
        TZVPlannerSource source;
        for (const int day : {19, 20, 21})
            source.RequestRange(anna, June(day), June(day));
        for (const int day : {20, 21}) {
            source.RefreshResource(anna, June(day), June(day));
            QCOMPARE(CountOf(source, evening), 1);
            QCOMPARE(CountOf(source, night), 1);
        }
        QVERIFY(source.IsTimeFree({}, anna, June(21, 2), June(21, 3)));
        QVERIFY(!source.IsTimeFree({}, anna, June(21, 1, 59), June(21, 3)));
        QVERIFY(source.IsTimeFree(night, anna, June(21, 1), June(21, 3)));
    }

    void theSearchKnowsEveryParticipant()
    {
        SampleClinic clinic;
        SampleSession session(clinic);
        Book(room, June(17, 8, 15), June(17, 9));
        TZVPlannerSource source;
        QVERIFY(source.HasWorkingTimes(annaNorth, 1) && !source.HasWorkingTimes(roomNorth, 1));
        const auto found = source.FindFreeTemplateSlots({}, {roomNorth, annaNorth}, true, 1, 15, June(17));
        QCOMPARE(found.first().start, June(17, 9));
        QCOMPARE(found.last().start, June(21, 11, 45));
        QCOMPARE(found.size(), 5 * 15 - 3 - 2);
        QVERIFY(source.FindFreeTemplateSlots({}, {annaNorth}, true, 1, 20, June(17)).isEmpty());
        QCOMPARE(source.FindFreeTemplateSlots({}, {annaNorth}, false, 1, 15, June(24)).first().start, June(17, 8, 15));
        // Both are there only where the hours of both have the type.
        clinic.Run("INSERT INTO TmPeriod (TmPeriodID, UnitID, TmResourceID, Name, FromDate, ToDate, NumDays, SortOrder, OneDayOverride) "
                   "VALUES (900, 3, 12, 'Rum', ?, ?, 7, 1, 0)", {June(17), June(30)});
        clinic.Run("INSERT INTO TmPeriodItem (TmPeriodID, SlotNo, TmCodeID, DayOfPeriod, StartTime, Length, NumSlots) VALUES (900, 1, 1, 1, 600, 30, 2)");
        TZVPlannerSource anew;
        const auto both = anew.FindFreeTemplateSlots({}, {annaNorth, roomNorth}, true, 1, 15, June(17));
        QCOMPARE(both.first().start, June(18, 10));
        QCOMPARE(both.size(), 4 + 4);
    }

    void freeSlotsAreFetchedInRunsAndExpire()
    {
        SetNow(June(15, 8));
        QStringList calls;
        TzvEmptySlotsCache cache([&](UnitID, int, DateTime from, DateTime to) {
            calls << QString("%1-%2").arg(from.ToQDate().day()).arg(to.ToQDate().day());
            return QList<TzvEmptySlotsCache::Slot>{{to.AddMinutes(480), 1}, {to.AddMinutes(500), 5}, {to.AddMinutes(520), 5}};
        });
        const UnitID unit(3);
        QVERIFY(!cache.GetDaySlots(unit, anna, June(7)));
        cache.FillPeriod(unit, anna, June(1), June(3));
        cache.FillPeriod(unit, anna, June(7), June(7));
        cache.FillPeriod(unit, anna, June(1), June(8));
        QCOMPARE(calls, QStringList({"1-3", "7-7", "4-6", "8-8"}));
        QCOMPARE(cache.GetDaySlots(unit, anna, June(8))->items.first().tmCodeID, 5);
        cache.Invalidate(anna, June(2, 10), June(2, 11));
        cache.FillPeriod(unit, anna, June(1), June(8));
        SetNow(June(15, 8, 11));
        cache.FillPeriod(unit, anna, June(1), June(8));
        QCOMPARE(calls.mid(4), QStringList({"2-2", "1-8"}));
    }

    void aSaveOfCyclesCanBeRepeated()
    {
        SampleClinic clinic;
        SampleSession session(clinic);
        TZVPlannerSource source;
        source.RequestTemplates(roomNorth, false, June(17), June(30));
        TzvTemplatePeriod *cycle = source.AddTemplatePeriod(UnitID(3), room);
        cycle->SetFromDate(June(17));
        cycle->SetToDate(June(30));
        cycle->AddItem(2, June(19, 9), 20, 3);
        QCOMPARE(source.FindTemplateItemAt(roomNorth, June(26, 9, 59))->Text(), "Återbesök");
        source.SaveTemplatePeriods(UnitID(3), room);
        source.SaveTemplatePeriods(UnitID(3), room);
        QCOMPARE(clinic.Value("SELECT COUNT(*) FROM TmPeriod WHERE TmResourceID = 12").toInt(), 1);
        source.ClearDayOverride(roomNorth, June(19, 10));
        source.LoadTemplatePeriods(roomNorth, true);
        QCOMPARE(source.TemplateItems().size(), 1);
        QCOMPARE(source.TemplateItems().first()->EndTime(), June(26, 10));
    }

    void whatMayNotBeReadNamesNoPatient()
    {
        SampleClinic clinic;
        SampleSession session(clinic);
        Answers answers;
        QCOMPARE(GetAppointmentPatientID("{0000000A-0000-4000-8000-000000000001}"), PatientID(-1));
        QCOMPARE(GetAppointmentPatientID(Book(anna, June(19, 15), June(19, 16))), PatientID(-1));
        QCOMPARE(answers.texts, QStringList{"Appointment is not avalible"});
    }

    void lanes_data()
    {
        QTest::addColumn<QList<QPoint>>("minutes");
        QTest::addColumn<QString>("expected");
        QTest::newRow("one after the other") << QList<QPoint>{{540, 570}, {570, 630}} << "18-18:0-0/0 19-20:0-0/0";
        QTest::newRow("in one row") << QList<QPoint>{{540, 550}, {560, 570}} << "18-18:0-1/2 18-18:1-2/2";
        QTest::newRow("a lane is used again") << QList<QPoint>{{540, 660}, {540, 600}, {600, 660}} << "18-19:0-1/2 18-21:1-2/2 20-21:0-1/2";
        QTest::newRow("widened") << QList<QPoint>{{540, 570}, {540, 570}, {540, 660}, {600, 630}} << "18-18:0-1/3 18-18:1-2/3 18-21:2-3/3 20-20:0-2/3";
        QTest::newRow("no length") << QList<QPoint>{{540, 540}} << "18-18:0-0/0";
    }
    void lanes()
    {
        QFETCH(QList<QPoint>, minutes);
        TSPCustomSource source;
        TSPDisplayItems list{June(17), 30};
        for (const QPoint span : minutes) {
            TSPPlanItem *item = source.NewItem();
            item->SetTimes(June(17).AddMinutes(span.x()), June(17).AddMinutes(span.y()));
            list.Add(item);
        }
        list.Arrange();
        QStringList places;
        for (const TSPDisplayItem &shown : list.items)
            places << QString("%1-%2:%3-%4/%5").arg(shown.firstRow).arg(shown.lastRow).arg(shown.lane).arg(shown.laneEnd).arg(shown.laneCount);
        QTEST(places.join(' '), "expected");
    }

    void namesByTheirMark()
    {
        const QString name = "Last , First Second Third";
        for (const auto &[mark, shown] : QMap<QString, QString>{{"1", "Last, First"}, {"22", "Last, Second Third"}, {"15", "Last, First Second Third"},
                                                                {"41", name}, {"", name}, {"x1", name}, {"1x", name}}.asKeyValueRange())
            QCOMPARE(FormatPatientName(name, mark), shown);
    }

    void remindersLeaveInTime()
    {
        SetNow(June(15, 8));
        QString warning;
        const DateTime spread = CalcSMSNotifyTime("Karl", warning, 1, June(18, 10));
        QVERIFY(spread >= June(17, 11) && spread < June(17, 12));
        QCOMPARE(CalcSMSNotifyTime("Karl", warning, 0, June(16, 15)), June(16, 11));
        QCOMPARE(CalcSMSNotifyTime("Karl", warning, 0, June(16, 10)), June(16, 7));
        QCOMPARE(CalcSMSNotifyTime("Karl", warning, 0, June(16, 8, 30)), June(15, 22));
        QCOMPARE(CalcSMSNotifyTime("Karl", warning, 3, June(16, 15)), June(15, 9));
        QVERIFY(warning.isEmpty());
        QCOMPARE(CalcSMSNotifyTime("Karl", warning, 1, June(15, 11)), June(15, 9));
        QVERIFY(warning.contains("to Karl for this appointment"));
    }
};

TEST_CLASS(TestPlannerSource)
#include "plannersource.moc"
