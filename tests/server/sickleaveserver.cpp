#include "core/base/moduleid.h"
#include "core/facade/drmsgout.h"
#include "core/facade/journalexport.h"
#include "core/facade/sickleavelv.h"
#include "core/facade/sicklist.h"
#include "tests/support/clinic/operations.h"
#include "tests/support/clinic/twoworkstations.h"
#include "tests/support/run/run.h"
#include "tests/support/sentcasebook.h"

namespace {
Operations SickLeave()
{
    using S = ISickList;
    using L = ISickLeaveLv;
    Operations all;
    all.Add<S>(miSickList, &S::NewSickList, &S::SaveSickList, &S::GetSickLists, &S::GetSickList, &S::SignSickList, &S::GetSickListVersion,
               &S::GetLatestSickLists, &IDRMsgOut::SendVersion);
    all.Add<L>(miSickLeaveLv, &L::NewSickLeave, &L::SaveSickLeave, &L::GetSickLeave, &L::GetSickLeaveVersion, &L::GetSickLeaves, &L::SignSickLeave,
               &L::GetLatestSickLeaves, &L::GetSickLeaveChain, &L::GetUserSickLeaves, &L::GetDiagnoses, &L::GetRelatives, &L::GetEmployers);
    return all;
}

Recordset Filled(Recordset rows, const QVariantMap &fields)
{
    rows.Append();
    rows.Set("PatientID", 517);
    rows.Set("JournalTypeID", 7);
    rows.Set("UnitID", 3);
    for (const auto &[name, value] : fields.toStdMap())
        rows.Set(name, value);
    rows.Post();
    return rows;
}

const QVariant first = QDate(2024, 6, 1), last = QDate(2024, 6, 9);
}

class TestSickLeaveServer : public QObject {
    Q_OBJECT

private slots:
    void rights()
    {
        QCOMPARE(UnguardedOperations(SickLeave), "");
        const QVariantMap fields{{"FormType", "A"}, {"StartDate25", first}, {"EndDate25", last}, {"Comment", "Hemligt"}};
        QCOMPARE(LeakingOperations(SickLeave, [&](SampleClinic &clinic) { return AddHiddenRecords(clinic, {rcSickList, rcSickLeaveLv}, fields); }), "");
    }

    void whatIsRefused()
    {
        SampleClinic clinic;
        const Ticket anna = clinic.Open();
        const auto certificates = CoSickList::CreateRemote("localhost");
        const auto sheets = CoSickLeaveLv::CreateRemote("localhost");
        const auto certificate = [&](const QVariantMap &fields) { return ErrorOf([&] { certificates->SaveSickList(anna, Filled(certificates->NewSickList(anna), fields)); }); };
        const auto sheet = [&](const QVariantMap &fields, int number = 1, int extended = -1) {
            return ErrorOf([&] { sheets->SaveSickLeave(anna, Filled(sheets->NewSickLeave(anna), fields), {}, DataRowID(extended), number); });
        };
        QCOMPARE(certificate({{"EndDate50", last}}), erCapacityStartMissing);
        QCOMPARE(certificate({{"StartDate25", first}, {"EndDate25", last}, {"StartDate75", first}}), erCapacityEndMissing);
        QCOMPARE(certificate({}), erCapacityPeriodMissing);
        QCOMPARE(sheet({}), erFormTypeMissing);
        QCOMPARE(sheet({{"FormType", "A"}, {"StartDate", last}, {"EndDate", first}}), erInvalidDateInterval);
        QCOMPARE(sheet({{"FormType", "A"}}, 0), erSequenceNotStated);
        QCOMPARE(sheet({{"FormType", "B"}, {"Extension", true}}), erOriginMissing);
        QCOMPARE(sheet({{"FormType", "B"}, {"Extension", true}, {"OriginDataRowID", 1811}, {"PatientID", 516}}, 1, 1813), erOriginMissing);
        QCOMPARE(clinic.Value("SELECT COUNT(*) FROM SickLeaveLv").toInt(), 4);
    }

    void aSheetKeepsItsNumberAndIsListedByTheDayItWasWritten()
    {
        SampleClinic clinic;
        Ticket anna = clinic.Open();
        const auto sheets = CoSickLeaveLv::CreateRemote("localhost");
        const auto add = [&](int number) {
            return sheets->SaveSickLeave(anna, Filled(sheets->NewSickLeave(anna), {{"FormType", "A"}}), {}, {}, number)[0];
        };
        const DataRowID one = add(12);
        QVERIFY_THROWS_EXCEPTION(FacadeError, add(500));        // typed while a colleague began the series
        const DataRowID two = add(0);
        QCOMPARE(sheets->GetSickLeave(anna, two).Int("Sequence"), 13);
        const auto takeNext = [](Call &call) {
            call.Alone("SickLeaveLv");
            call.store.Run("UPDATE SickLeaveLvSequence SET LastSequence = LastSequence + 1");
        };
        DataRowID three;
        if (WhileAnotherWrites(clinic, anna, miSickLeaveLv, takeNext, [&] { three = add(0); })) {
            QCOMPARE(sheets->GetSickLeave(anna, three).Int("Sequence"), 15);
            clinic.Run("UPDATE DataRow SET UnitID = 4 WHERE DataRowID = ?", {three});       // out of the lists below
        }

        SetNow(DateTime(QDate(2025, 1, 2)));
        anna = clinic.Open();
        QCOMPARE(ErrorOf([&] { add(0); }), erSequenceNotStated);
        Recordset changed = sheets->GetSickLeave(anna, one), deleted = sheets->GetSickLeave(anna, two);
        changed.Set("Sequence", 99);
        changed.Set("OriginDataRowID", 1811);
        changed.Post();
        sheets->SaveSickLeave(anna, changed, {}, {}, 0);
        deleted.Delete();
        sheets->SaveSickLeave(anna, deleted, {}, {}, 0);
        const DateTime written(QDate(2024, 6, 15));
        const auto listed = [&](int user, bool wholeUnit) { return sheets->GetUserSickLeaves(anna, UnitID(3), UserID(user), written, written, wholeUnit); };
        Recordset rows = listed(12, false);
        QCOMPARE(rows.RecordCount(), 2);
        QVERIFY(rows.Bool("Deleted"));
        rows.Next();
        QCOMPARE(rows.Int("Sequence"), 12);
        QCOMPARE(rows.Get<DataRowID>("OriginDataRowID"), one);
        QCOMPARE(listed(14, false).RecordCount(), 0);
        QCOMPARE(listed(14, true).RecordCount(), 2);
    }

    // Each time the editor of the extension was open before the colleague did it.
    void onlyTheLastSheetOfAChainIsExtendedAndOnlyWhileItIsOpen()
    {
        SampleClinic clinic;
        clinic.Run("INSERT INTO SickLeaveLvSequence (UnitID, SequenceYear, LastSequence) VALUES (3, 2024, 20)");
        const Ticket anna = clinic.Open();
        const auto sheets = CoSickLeaveLv::CreateRemote("localhost");
        const auto extend = [&](DataRowID former) {
            const QVariantMap fields{{"FormType", "B"}, {"Extension", true}, {"OriginDataRowID", 1814}, {"WorkStatus", 3}};
            return sheets->SaveSickLeave(anna, Filled(sheets->NewSickLeave(anna), fields), {}, former, 0)[0];
        };
        const DataRowID second = extend(DataRowID(1814));
        QVERIFY_THROWS_EXCEPTION(FacadeError, extend(DataRowID(1814)));
        Recordset closed = sheets->GetSickLeave(anna, second);
        closed.Set("WorkStatus", 1);
        closed.Post();
        sheets->SaveSickLeave(anna, closed, {}, {}, 0);
        QVERIFY_THROWS_EXCEPTION(FacadeError, extend(second));
        Recordset deleted = sheets->GetSickLeave(anna, second);
        deleted.Delete();
        sheets->SaveSickLeave(anna, deleted, {}, {}, 0);
        QVERIFY_THROWS_EXCEPTION(FacadeError, extend(second));
        QCOMPARE(sheets->GetSickLeave(anna, extend(DataRowID(1814))).Int("Sequence"), 22);
    }

    void aChainStaysOneInACopyOfTheCasebook()
    {
        QString copy;
        const auto send = [&] { return CoJournalExport::CreateRemote("localhost"); };
        {
            SampleClinic here;
            const int message = send()->SendCaseBook(here.Open(), CaseBookID(7), PatientID(517), "<i>29</i>", AddressID(5), -1, UnitID(3), {});
            copy = SentCaseBook(here, message);
        }
        SampleClinic there;
        there.Run("UPDATE DataRow SET Deleted = 1 WHERE PatientID = 517");
        const Ticket anna = there.Open();
        send()->ImportCasebook(anna, copy, UnitID(3), CaseBookID(7), PatientID(517), "Norra enheten");
        Recordset rows = CoSickLeaveLv::CreateRemote("localhost")->GetSickLeaves(anna, PatientID(517), CaseBookID(7));
        rows.SetSort("Sequence");
        QList<int> numbers, ids, origins;
        for (rows.First(); !rows.Eof(); rows.Next()) {
            numbers << rows.Int("Sequence");
            ids << rows.Int("DataRowID");
            origins << rows.Int("OriginDataRowID");
            QVERIFY(!rows.Text("EmployerName").isEmpty() && rows.IsNull("EmployerID"));
        }
        QCOMPARE(numbers, QList({1, 2, 3, 4}));
        QCOMPARE(origins, QList({ids[0], ids[0], ids[0], ids[3]}));
        QVERIFY(CoSickLeaveLv::CreateRemote("localhost")->GetUserSickLeaves(anna, UnitID(3), UserID(12), Today(), Today(), true).IsEmpty());
    }
};

TEST_CLASS(TestSickLeaveServer)
#include "sickleaveserver.moc"
