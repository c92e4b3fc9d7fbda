#include "core/base/moduleid.h"
#include "core/facade/attestation.h"
#include "core/facade/docwatch.h"
#include "core/facade/todo.h"
#include "core/facade/webbrowser.h"
#include "tests/support/clinic/operations.h"
#include "tests/support/clinic/rows.h"
#include "tests/support/run/run.h"

namespace {
Operations Lists()
{
    using A = IAttestation;
    using W = IDocWatch;
    Operations all;
    all.Add<A>(miAttestation, &A::GetOwnRecordsToSign, &A::GetRecordsToCountersign, &A::GetRecordsToSignForOthers, &A::GetOwnSignCounts,
               &A::GetCountersignCounts, &A::GetSignForCounts);
    all.Add<IDraft>(miDraft, &IDraft::GetDrafts, &IDraft::GetWrittenDraftCount, &IDraft::GetMyDraftCount);
    all.Add<W>(miDocWatch, &W::GetTrackedForUser, &W::GetTrackedAll, &W::GetTrackedUnassigned, &W::GetTrackers, &W::GetDocumentsToSign,
               &W::GetDocumentsToCountersign,
               &W::GetDocumentsToSignForOthers, &W::GetTrackingCounts, &W::GetSignCounts, &W::GetStatusList, &W::GetStatusCounts);
    return all;
}

Operations Personal()
{
    using T = IToDo;
    using B = IWebBrowserFacade;
    Operations all;
    all.Add<T>(miToDo, &T::GetToDoList, &T::GetToDo, &T::NewToDo, &T::SaveToDo, &T::DeleteToDo, &T::GetCategories, &T::NewCategory,
               &T::GetCategory, &T::SaveCategory,
               &T::HasToDos, &T::GetMiniToDoList);
    all.Add<B>(miWebBrowser, &B::GetWebAddresses, &B::SaveWebAddresses, &B::GetExtModules);
    return all;
}

QList<int> Numbers(Recordset rows, const char *field = "DataRowID")
{
    QList<int> numbers;
    for (; !rows.Eof(); rows.Next())
        numbers << rows.Int(field);
    return numbers;
}

}

class TestWorkListRules : public QObject {
    Q_OBJECT

private slots:
    void rights()
    {
        QCOMPARE(UnguardedOperations(Lists), "");
        QCOMPARE(UnguardedOperations(Personal), "");
        QCOMPARE(LeakingOperations(Lists, [](SampleClinic &clinic) {
            const QList<DataRowID> hidden = AddHiddenRecords(clinic, {rcDocument}, {{"DocName", "Hemligt"}, {"Direction", "I"}, {"TBConfirmed", true}});
            for (const DataRowID id : hidden)
                clinic.Run("INSERT INTO DocWatch (DataRowID, UserID) VALUES (?, 12)", {id});
            return hidden;
        }), "");
    }

    void tasksAndLinksBelongToTheirUser()
    {
        SampleClinic clinic;
        const Ticket anna = clinic.Open(), bo = clinic.Login("bo");
        const auto tasks = CoToDo::CreateRemote("localhost");
        const auto web = CoWebBrowser::CreateRemote("localhost");
        const auto [task, links] = tasks->GetToDo(anna, 3);
        Recordset deleted = task.Clone(), category = tasks->GetCategory(anna, 1);
        DeleteAllRecords(deleted);
        DeleteAllRecords(category);
        for (const std::function<void()> &work : std::initializer_list<std::function<void()>>{
                 [&] { tasks->GetToDoList(bo, UserID(12)); }, [&] { tasks->GetMiniToDoList(bo, UserID(12), {}); }, [&] { tasks->GetToDo(bo, 3); },
                 [&] { tasks->SaveToDo(bo, task, links); }, [&] { tasks->DeleteToDo(bo, deleted); }, [&] { tasks->SaveCategory(bo, category); },
                 [&] { tasks->SaveToDo(bo, With(tasks->NewToDo(bo)[0], {{"CategoryID", 1}}), {}); }})
            QCOMPARE(ErrorOf(work), erWrongUser);
        QCOMPARE(ErrorOf([&] { web->SaveWebAddresses(bo, With(web->GetWebAddresses(anna), {{"URL", "http://evil/"}})); }), erOthersWebAddress);
        QVERIFY(web->GetWebAddresses(bo).IsEmpty());

        const int id = tasks->SaveToDo(bo, With(tasks->NewToDo(bo)[0], {{"Owner", 12}, {"Subject", "Åt Anna"}}), {});
        QCOMPARE(clinic.Value("SELECT Owner FROM ToDo WHERE ToDoID = ?", {id}).toInt(), 13);
        QCOMPARE(ErrorOf([&] { tasks->SaveToDo(anna, With(task.Clone(), {{"PatientID", 516}}), links); }), erWrongLinkedDataRow);

        QCOMPARE(links.Int("ModuleID"), int(miBookMemo));
        QCOMPARE(Numbers(tasks->GetMiniToDoList(anna, UserID(12), {}), "PriorityOrder"), (QList{1, 2}));
        QCOMPARE(Numbers(tasks->GetMiniToDoList(anna, UserID(12), PatientID(516)), "PriorityOrder"), QList{1});
        const auto opened = tasks->GetToDo(anna, 1);
        tasks->SaveCategory(anna, category);
        tasks->SaveToDo(anna, With(opened[0], {{"CategoryID", 1}, {"Subject", "Ring igen"}}), opened[1]);
        QVERIFY(tasks->GetToDo(anna, 1)[0].IsNull("CategoryID"));
        tasks->DeleteToDo(anna, deleted);
        QCOMPARE(clinic.Value("SELECT COUNT(*) FROM DataRowLink WHERE OwnerKind = 'T' AND OwnerKey = '3'").toInt(), 0);
        QCOMPARE(ErrorOf([&] { tasks->SaveToDo(anna, task, links); }), erDataRowNotFound);
    }

    void whoSignsWhat()
    {
        SampleClinic clinic;
        const Ticket anna = clinic.Open(), karin = clinic.Login("karin"), siv = clinic.Login("siv");
        const auto lists = CoAttestation::CreateRemote("localhost");
        const DataRowID warning = clinic.Add(rcWarning, {{"Text", "Latex"}}), draft = clinic.Add(rcWarning, {{"Text", "Jod"}, {"Draft", true}}), note(2051);
        QVERIFY(Numbers(lists->GetOwnRecordsToSign(anna)).contains(warning.value));
        QVERIFY(!Numbers(lists->GetOwnRecordsToSign(anna)).contains(draft.value));
        QVERIFY(Numbers(CoDraft::CreateRemote("localhost")->GetDrafts(siv, UnitID(3))).contains(draft.value));
        clinic.Run("INSERT INTO UserUnit (UserID, UnitID) VALUES (12, 4)");
        const auto drafts = CoDraft::CreateRemote("localhost");
        const Ticket moved = clinic.Login("anna", 4), bo = clinic.Login("bo", 4);
        QVERIFY(Numbers(drafts->GetDrafts(moved, UnitID(4))).contains(draft.value));
        QCOMPARE(drafts->GetMyDraftCount(moved, UnitID(4)).Int("DraftCount"), drafts->GetMyDraftCount(anna, UnitID(3)).Int("DraftCount"));
        QVERIFY(!Numbers(drafts->GetDrafts(bo, UnitID(4))).contains(draft.value));
        QVERIFY(Numbers(lists->GetRecordsToSignForOthers(karin)).contains(warning.value));
        QCOMPARE(ErrorOf([&] { lists->Sign(siv, warning, 1); }), erMayNotSign);
        QCOMPARE(ErrorOf([&] { lists->Sign(anna, warning, 2); }), erVersionNotFound);
        QCOMPARE(ErrorOf([&] { CoDocWatch::CreateRemote("localhost")->SignDocument(siv, DataRowID(904), 1); }), erMayNotSign);

        clinic.Run("INSERT INTO SignFor (UserID, SignForID, Kind) VALUES (12, 18, 'S')");
        const QList<int> ofOlof = Numbers(lists->GetRecordsToSignForOthers(anna));
        for (const DataRowID hidden : AddHiddenRecords(clinic, {rcWarning}, {{"Text", "Hemligt"}}))
            QCOMPARE(ErrorOf([&] { lists->Sign(anna, hidden, 1); }), erMayNotSign);
        QCOMPARE(Numbers(lists->GetRecordsToSignForOthers(anna)), ofOlof);

        clinic.Run("UPDATE JournalType SET Active = 0 WHERE JournalTypeID = 7");
        QVERIFY(Numbers(lists->GetOwnRecordsToSign(anna)).contains(warning.value));             // what is no longer used still waits
        clinic.Run("UPDATE JournalType SET Active = 1 WHERE JournalTypeID = 7");

        clinic.Run("UPDATE UnitJournalType SET AccessType = 2 WHERE JournalTypeID = 7");        // secretaries write there, and he signs and sends
        QVERIFY(Numbers(lists->GetOwnRecordsToSign(anna)).contains(warning.value));
        clinic.Run("UPDATE UnitJournalType SET AccessType = 3 WHERE JournalTypeID = 7");

        clinic.Run("UPDATE UserAccount SET Active = 0 WHERE UserID = 12");
        QVERIFY(Numbers(lists->GetRecordsToSignForOthers(karin)).contains(warning.value));      // what a colleague who has left did not sign
        clinic.Run("UPDATE UserAccount SET Active = 1 WHERE UserID = 12");

        // To sign for somebody, the right has to hold today; to countersign, on the day of the record.
        clinic.Run("UPDATE SignFor SET ToDate = ?", {DateTime(QDate(2024, 6, 12))});
        QVERIFY(lists->GetRecordsToSignForOthers(karin).IsEmpty());
        QVERIFY(lists->GetSignForCounts(karin).IsEmpty());
        const QList<int> waiting = Numbers(lists->GetRecordsToCountersign(karin));
        QVERIFY(waiting.contains(note.value));
        const int count = lists->GetCountersignCounts(karin).Int("SignCount");
        clinic.Run("UPDATE SignFor SET ToDate = ?", {DateTime(QDate(2024, 6, 11))});
        QVERIFY(!Numbers(lists->GetRecordsToCountersign(karin)).contains(note.value));
        clinic.Run("UPDATE SignFor SET ToDate = ?", {DateTime(QDate(2024, 6, 12))});
        lists->Sign(karin, note, 1);
        QCOMPARE(lists->GetRecordsToCountersign(karin).RecordCount(), waiting.size() - 1);
        QCOMPARE(lists->GetCountersignCounts(karin).Int("SignCount"), count - 1);

        clinic.Run("INSERT INTO UserModule (UserID, ModuleID) VALUES (12, ?)", {int(miAttestation)});
        QCOMPARE(ErrorOf([&] { lists->Sign(clinic.Open(), warning, 1); }), erInsufficientRights);
        clinic.Run("DELETE FROM UserModule WHERE UserID = 12");
        clinic.Run("INSERT INTO UserModule (UserID, ModuleID) VALUES (12, ?), (12, ?)", {int(miWarning), int(miDocument)});
        QCOMPARE(ErrorOf([&] { lists->Sign(clinic.Open(), warning, 1); }), erInsufficientRights);
        QCOMPARE(ErrorOf([&] { CoDocWatch::CreateRemote("localhost")->SignDocument(clinic.Open(), DataRowID(904), 1); }), erInsufficientRights);
    }

    void trackedAndOutstandingDocuments()
    {
        SampleClinic clinic;
        const Ticket anna = clinic.Open();
        const UnitID north(3);
        const auto tracking = CoDocWatch::CreateRemote("localhost");
        clinic.Run("UPDATE Document SET TBValidated = 0, TBConfirmed = 0, TBAnswered = 0");
        clinic.Run("DELETE FROM DocWatch");
        const auto add = [&](const QString &direction, QVariantMap marks) {
            marks.insert({{"Direction", direction}, {"DocName", "Brev"}, {"Validated", marks.value("Validated", "U")}});
            return clinic.Add(rcDocument, marks).value;
        };
        const QList<int> outstanding{add("I", {{"TBValidated", true}, {"TBConfirmed", true}}),
                                     add("I", {{"TBValidated", true}, {"Validated", "A"}, {"TBConfirmed", true}}),
                                     add("I", {{"TBConfirmed", true}, {"Confirmed", true}, {"TBAnswered", true}}),
                                     add("O", {{"TBValidated", true}, {"TBConfirmed", true}}),
                                     add("O", {{"TBAnswered", true}})};
        add("O", {{"TBValidated", true}});
        add("N", {{"TBConfirmed", true}});
        add("I", {{"TBAnswered", true}, {"Answered", true}});
        clinic.Run("UPDATE DataRow SET ImportedFrom = 'Annan klinik' WHERE DataRowID = ?", {add("O", {{"TBAnswered", true}})});
        QCOMPARE(Numbers(tracking->GetStatusList(anna, north, 0, 0)), outstanding);
        QCOMPARE(Numbers(tracking->GetStatusCounts(anna, north), "RowType"), (QList{1, 2, 3, 4, 5}));
        QCOMPARE(Numbers(tracking->GetStatusCounts(clinic.Login("bo"), north), "MyCount"), QList<int>(5, 0));

        const auto track = [&](int id, int from, DateTime due) {
            clinic.Run("INSERT INTO DocWatch (DataRowID, UserID, WatchFrom, DoneBefore) VALUES (?, 12, ?, ?)", {id, Today().AddDays(from), due});
        };
        track(outstanding[0], 0, EmptyDate);
        track(outstanding[1], -5, Today());
        track(outstanding[2], -5, Today().AddDays(-1));
        track(outstanding[3], 1, Today().AddDays(9));
        QCOMPARE(Numbers(tracking->GetTrackedAll(anna, north, 3)), (QList{outstanding[2], outstanding[1], outstanding[3]}));
        const Recordset counts = tracking->GetTrackingCounts(anna, north);
        QCOMPARE((QList{counts.RecordCount(), counts.Int("WatchFromCount"), counts.Int("DoneBeforeCount")}), (QList{1, 3, 1}));
        clinic.Run("UPDATE DocWatch SET UserID = NULL WHERE DataRowID = ?", {outstanding[1]});
        clinic.Run("UPDATE DocWatch SET UserID = 16 WHERE DataRowID = ?", {outstanding[2]});
        QCOMPARE(Numbers(tracking->GetTrackedUnassigned(anna, north, 300)), QList{outstanding[1]});
        clinic.Run("UPDATE UserAccount SET Active = 0 WHERE UserID = 16");
        QCOMPARE(Numbers(tracking->GetTrackedUnassigned(anna, north, 300)), (QList{outstanding[2], outstanding[1]}));
        clinic.Run("UPDATE DataRow SET UnitID = 4 WHERE DataRowID = ?", {outstanding[0]});
        QVERIFY(Numbers(tracking->GetTrackedForUser(anna, north, 300, UserID(12))).contains(outstanding[0]));
    }
};

TEST_CLASS(TestWorkListRules)
#include "worklistrules.moc"
