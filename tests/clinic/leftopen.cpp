#include "allmodules.h"
#include "controls/layout.h"
#include "controls/lists/minigrids.h"
#include "controls/modulebar.h"
#include "controls/richtext/richview.h"
#include "core/base/clinicclock.h"
#include "core/base/compress.h"
#include "core/base/dates.h"
#include "core/base/resources.h"
#include "core/facade/diagnose.h"
#include "core/facade/document.h"
#include "core/facade/drfacade.h"
#include "core/facade/editpatient.h"
#include "core/facade/errors.h"
#include "core/facade/frameset.h"
#include "core/facade/journal.h"
#include "core/facade/lab.h"
#include "core/facade/planner/tmclient.h"
#include "core/facade/warning.h"
#include "modules/diagnoses/warning/warning_overview.h"
#include "modules/planner/minis/plannerminis.h"
#include "modules/record/documentrows.h"
#include "modules/record/recordmodule.h"
#include "server/loader.h"
#include "server/statementcount.h"
#include "shell/window/session.h"
#include "tests/modules/planner/chooseversion.h"
#include "tests/support/lostanswer.h"
#include "tests/support/run/answers.h"
#include "tests/support/run/run.h"
#include "tests/support/window/mainwindow.h"

namespace {
void SaveDocument(int id, const std::function<void(Recordset &document)> &change)
{
    DocumentRows rows = Ask(&IDocument::GetDocument, DataRowID(id));
    change(rows.document);
    if (rows.document.IsEditing())
        rows.document.Post();
    Ask(&IDocument::SaveDocument, rows.document, rows.attachments, rows.address, rows.person);
}

// Whether a casebook's buttons warn, and what its list says.
QString ShownWarnings(const QWidget &window, const TfrmWarningOverView &list)
{
    QStringList texts;
    for (QWidget *const widget : window.findChildren<QWidget *>())
        if (const auto *const bar = qobject_cast<TZVImageViewList *>(widget); bar && !bar->isHidden() && bar->GetButtonVisible(miWarning))
            texts << "button";
    for (int i = 0; i < list.TreeList->GetRowCount(); ++i)
        texts << list.TreeList->GetRow(i)->GetText(0);
    return texts.join('|');
}
}

// A client that nobody closes in the evening.
class TestLeftOpen : public QObject {
    Q_OBJECT

private slots:
    void initTestCase() { RegisterModules(); }

    void theNextDayHasItsOwnPatients_data()
    {
        QTest::addColumn<bool>("ended");
        QTest::newRow("the session goes on") << false;
        QTest::newRow("the session has ended") << true;
    }
    void theNextDayHasItsOwnPatients()
    {
        QFETCH(bool, ended);
        MainWindow client;
        const DateTime now = Now();
        LoadFiles(client.clinic.server, client.clinic.store, {ResourceFile("sample/30-history.json")});         // with a book
        SetNow(now);
        client.LogIn("anna");
        client->GetMyWorkContainer()->CloseAllPages();
        client.Open("Journal:0:0#miOverView;mcOverView;-1:Common:ovMyWorkCommon:1");
        auto *const mini = client->GetMyWorkContainer()->findChild<TfrmPlannerMiniMyWork *>();
        QVERIFY(mini);
        const auto shown = [&] {
            QStringList texts;
            for (auto *const grid : mini->findChildren<TZVCustomColorGrid *>())
                for (int row = 0; row < grid->GetRowCount(); ++row)
                    texts << grid->GetCell(1, row)->GetText() + ' ' + grid->GetCell(3, row)->GetText();
            return texts.join('|');
        };
        QVERIFY(shown().contains("Provsson, Annika"));
        SetNow(DateTime(QDate(2024, 6, 17), QTime(7, 0)));
        if (ended)
            AnswerDialog([](QWidget &dialog) {
                Type(dialog, "edtUser", "anna");
                Type(dialog, "edtPassword", "prova");
                Trigger(dialog, "btnOK");
            });
        else
            client.clinic.Run("UPDATE Session SET LastUse = ?", {UtcNow()});
        emit client->session->tmrNotify.timeout({});
        QTRY_VERIFY2(shown().contains("Provsson, Barbro") && !shown().contains("Provsson, Annika"), qPrintable(shown()));
    }

    void anAppointmentIsMovedAtAnotherDesk()
    {
        MainWindow client;
        const DateTime now = Now();
        LoadFiles(client.clinic.server, client.clinic.store, {ResourceFile("sample/30-history.json")});
        SetNow(now);
        client.LogIn("anna");
        client->GetMyWorkContainer()->CloseAllPages();
        const auto book = CoTmClient::CreateRemote("localhost");
        const Ticket bo = client.clinic.Login("bo", 3);
        const DateTime soon = now.AddMinutes(160);
        auto rows = book->BlankItem(bo);
        rows[0].Append();
        rows[1].Append();
        rows[1].Set("PatientID", 515);
        rows[1].Post();
        const auto save = [&](const char *field, auto value) {
            for (const auto &[name, always] : {std::pair<const char *, int>{"UnitID", 3}, {"UserID", 12}})
                rows[0].Set(name, always);
            rows[0].Set("AppStart", soon);
            rows[0].Set("AppStop", soon.AddMinutes(30));
            rows[0].Set(field, value);
            rows[0].Post();
            rows = book->GetItem(bo, book->SaveItem(bo, rows[0], rows[1], rows[2], {}));
            emit client->session->tmrNotify.timeout({});
        };
        const auto times = [&] {
            QStringList all;
            for (const QWidget *const mini : client->GetActiveContainer()->findChildren<QWidget *>())
                if (qobject_cast<const TfrmPlannerMiniMyWork *>(mini) || qobject_cast<const TfrmPlannerMiniCaseBook *>(mini))
                    for (auto *const grid : mini->findChildren<TZVCustomColorGrid *>())
                        for (int row = 0; row < grid->GetRowCount(); ++row)
                            all << grid->GetCell(1, row)->GetText();
            return all.join('|');
        };
        for (const char *const shown : {"Journal:0:0#miOverView;mcOverView;-1:Common:ovMyWorkCommon:1", "Journal:7:515#"}) {
            client.Open(shown);
            const QString before = times();
            save("Description", QString(shown).left(9));
            save("AppStart", soon.AddMinutes(7));
            QTRY_VERIFY2(times().contains(TimeToShortString(soon.AddMinutes(7))), qPrintable(before + " now " + times()));
        }
    }

    // Each call waits for seconds, and the user cannot even copy what he has written.
    void aSilentServerIsAskedOnceAMinute()
    {
        MainWindow client;
        client.LogIn("anna");
        for (const char *const caseBook : {"Journal:7:515#", "Journal:7:514#", "Journal:7:516#"})
            client.Open(caseBook);
        int asked = 0;
        const auto former = CoTmClient::Provide([&](const QString &) -> std::shared_ptr<ITmClient> {
            ++asked;
            throw ServerError(erNotConnected);
        });
        emit client->session->tmrNotify.timeout({});
        RemoteClasses::Provide(ITmClient::remoteName, former);
        QCOMPARE(asked, 1);
    }

    // The user is asked to look whether it was saved. The list must show it, or he saves it twice.
    void whatWasSavedIsListedWhenTheAnswerIsLost_data()
    {
        QTest::addColumn<bool>("silent");
        QTest::newRow("the server answers again") << false;
        QTest::newRow("the server is silent for a while") << true;
    }
    void whatWasSavedIsListedWhenTheAnswerIsLost()
    {
        QFETCH(const bool, silent);
        MainWindow client;
        client.LogIn("anna");
        client.Open("Journal:7:515#miWarning;mcOverView;-1:");
        auto *const list = qobject_cast<TfrmWarningOverView *>(client->GetActiveContainer()->GetActiveFrame());
        client.Open("Journal:7:515#miWarning;mcNew;vsNew:-1:");
        TZVFrame *const editor = client->GetActiveContainer()->GetActiveFrame();
        QVERIFY(list && editor && Type(*editor, "edtText", "Latex"));

        std::optional<LostAnswer> line(std::in_place, "{91E21717-56A3-4135-8498-ED7F69027940}");
        const auto session = CoSessionFacade::Provide({});
        const auto answerAgain = [&] {
            line.reset();
            RemoteClasses::Provide(ISessionFacade::remoteName, session);
        };
        const auto end = qScopeGuard(answerAgain);
        RemoteClasses::Provide(ISessionFacade::remoteName, [&](const QString &host) { return silent ? throw ServerError(erNotConnected) : session(host); });
        const Answers told;
        QVERIFY(Trigger(*editor, "btnSave"));
        client->GetActiveContainer()->ShowFrame(list);
        if (silent)
            QTest::qWait(100);
        const auto isListed = [&] { return list->TreeList->FindRow(0, "Latex") >= 0; };
        QTRY_COMPARE(isListed(), !silent);
        answerAgain();
        emit client->session->tmrNotify.timeout({});
        QTRY_VERIFY(isListed());
        QCOMPARE(told.texts.size(), 1);
        QVERIFY(editor->HasUnsavedChanges());
        QCOMPARE(ui::FieldText(editor->findChild<QWidget *>("edtText")), "Latex");
    }

    // The server is away for some seconds while a casebook opens. Without a button and with an empty panel the patient would have no allergy, for hours.
    void whatCouldNotBeReadDoesNotLookHealthyAndComesLater()
    {
        MainWindow client;
        client.LogIn("anna");
        const auto shown = [&](int patient) {
            client.Open(QString("Journal:7:%1#miOverView;mcOverView;-1:Common:ovJournal:2").arg(patient));
            TZVFramesetContainer &casebook = *client->GetActiveContainer();
            return [&] {
                QStringList texts;
                for (QWidget *const widget : client.window.findChildren<QWidget *>())
                    if (const auto *const bar = qobject_cast<TZVImageViewList *>(widget); bar && !bar->isHidden() && bar->GetButtonVisible(miWarning))
                        texts << "button";
                for (const QLabel *const label : casebook.findChildren<QLabel *>())
                    if (label->text() == "This could not be read.")
                        texts << "unread";
                return texts.join('|');
            };
        };
        const auto server = CoWarning::Provide([](const QString &) -> std::shared_ptr<IWarning> { throw ServerError(erNotConnected); });
        const Answers answers;
        const auto ofHealthy = shown(700);
        QCOMPARE(ofHealthy(), "button|unread");
        const auto ofWarned = shown(4711);
        QCOMPARE(ofWarned(), "button|unread");
        emit client->session->tmrNotify.timeout({});
        QApplication::processEvents();
        QCOMPARE(ofWarned(), "button|unread");

        const auto diagnoses = CoDiagnose::Provide([](const QString &) -> std::shared_ptr<IDiagnose> { throw ServerError(erNotConnected); });
        QTest::qWait(20);
        const qsizetype told = answers.texts.size();
        client->GetActiveContainer()->GetActiveFrame()->Refresh();
        RemoteClasses::Provide(IDiagnose::remoteName, diagnoses);
        QCOMPARE(ofWarned(), "button|unread|unread");
        QCOMPARE(answers.texts.size(), told + 1);
        RemoteClasses::Provide(IWarning::remoteName, server);
        emit client->session->tmrNotify.timeout({});
        QTRY_COMPARE(ofWarned(), "button");
        client.Open("Journal:7:700#");
        QTRY_COMPARE(ofHealthy(), "");
    }

    // Yellow notes, cases, Talons, absences and child health care are no records.
    void norIsWhatIsStoredBesideTheRecordsOld()
    {
        MainWindow client;
        client.LogIn("anna");
        for (const auto &[caseBook, module, table, change] : {
                 std::tuple(patientAdministration.value, "miYellowNote", "Note", "Text = 'Skriv', RowVersion = RowVersion"),
                 {7, "miYellowNote", "Note", "Text = 'Ring', RowVersion = RowVersion"},
                 {7, "miCasePlan", "CasePlan", "Name = 'Ring', Version = Version"},
                 {7, "miTalon", "Talon", "Number = 9, Version = Version"},
                 {7, "miAbsence", "SchoolAbsence", "StartDate = '2024-05-02T00:00:00.000', RowVersion = RowVersion"},
                 {7, "miChildCare", "CentreRegistration", "StartDate = '2024-05-02T00:00:00.000', Version = Version"}}) {
            const QString patient = client.clinic.Value(QString("SELECT MAX(PatientID) FROM %1").arg(table)).toString();
            client.Open(QString("Journal:%1:%2#%3;mcOverView;-1:").arg(caseBook).arg(patient, module));
            const auto *const list = client->GetActiveContainer()->GetActiveFrame()->findChild<TZVTreeList *>();
            QVERIFY2(list && list->GetRowCount(), module);
            const auto shown = [&] {
                QStringList texts;
                for (int row = 0; row < list->GetRowCount(); ++row)
                    for (int column = 0; column < list->GetColCount(); ++column)
                        texts << list->GetRow(row)->GetText(column);
                return texts;
            };
            const QStringList before = shown();
            client.clinic.Run(QString("UPDATE %1 SET %2 + 1 WHERE PatientID = %3").arg(table, change, patient));
            emit client->session->tmrNotify.timeout({});
            QTRY_VERIFY2(shown() != before, module);
        }

        // The buttons above the casebook tell of the first one.
        client.Open("Journal:7:601#");
        const auto isTold = [](TModuleID module) {
            return std::ranges::any_of(QApplication::allWidgets(), [&](const QWidget *widget) {
                const auto *const bar = qobject_cast<const TZVImageViewList *>(widget);
                return bar && bar->isVisible() && bar->GetButtonVisible(module);
            });
        };
        QVERIFY(!isTold(miYellowNote) && !isTold(miTalon));
        for (const char *const table : {"Note", "Talon"})
            client.clinic.Run(QString("UPDATE %1 SET PatientID = 601").arg(table));
        emit client->session->tmrNotify.timeout({});
        QTRY_VERIFY(isTold(miYellowNote) && isTold(miTalon));
    }

    // What a colleague writes, changes, ends or deletes at another desk, in a casebook that is open here.
    void anOpenCasebookHearsOfTheColleagues_data()
    {
        QTest::addColumn<QString>("colleague");
        for (const char *const name : {"bo", "anna"})           // she herself, in another room
            QTest::newRow(name) << name;
    }
    void anOpenCasebookHearsOfTheColleagues()
    {
        QFETCH(QString, colleague);
        MainWindow client;
        client.LogIn("anna");
        client.Open("Journal:7:515#miWarning;mcOverView;-1:");
        auto *const list = qobject_cast<TfrmWarningOverView *>(client->GetActiveContainer()->GetActiveFrame());
        QVERIFY(list);
        const auto shown = [&] { return ShownWarnings(client.window, *list); };
        QCOMPARE(shown(), "Current|Discontinued");

        const auto server = CreateDataRowFacade("{91E21717-56A3-4135-8498-ED7F69027940}", "localhost");
        const Ticket bo = client.clinic.Login(colleague);
        CoSessionFacade::CreateRemote("localhost")->SelectUnit(bo, UnitID(3));
        CoFrameSet::CreateRemote("localhost")->OpenCasebook(bo, PatientID(515), CaseBookID(7));
        const auto save = [&](Recordset rows, const char *text) {
            rows.Set("Text", text);
            rows.Post();
            return server->SaveDataRows(bo, rows);
        };
        const auto minute = [&] { emit client->session->tmrNotify.timeout({}); };
        // An administrator has taken the planner from her meanwhile: that must not keep the warnings away.
        const auto planner = CoTmClient::Provide([](const QString &) -> std::shared_ptr<ITmClient> { throw ServerError(erNoReadAccess); });
        const auto putBack = qScopeGuard([&] { RemoteClasses::Provide(ITmClient::remoteName, planner); });
        // She has opened the casebook, locked her screen at once and fetched the patient.
        auto *const desktop = client->session->findChild<TSessionEvent *>();
        emit desktop->OnSessionLock();
        const DataRowID id = save(server->NewDataRow(bo, PatientID(515), CaseBookID(7), UnitID(3)), "Latex");
        SetNow(Now().AddMinutes(30));
        emit desktop->OnSessionUnLock();
        minute();
        QTRY_COMPARE(shown(), "button|Current|Latex|Discontinued");
        save(server->GetDataRow(bo, id), "Nickel");
        minute();
        QTRY_COMPARE(shown(), "button|Current|Nickel|Discontinued");
        CoWarning::CreateRemote("localhost")->CancelWarning(bo, id, 2, client->frameData->user.userDataID, Today(), "");
        minute();
        QTRY_COMPARE(shown(), "Current|Discontinued|Nickel");

        if (colleague == "anna")
            return;                 // what she has written herself she may sign

        // So does what waits for her signature, which she signs as she has read it, or not at all.
        const auto others = CreateDataRowFacade("{5290F602-7BA9-41CA-BDC0-4F40664FEF1D}", "localhost");
        Recordset own = others->NewDataRow(client->frameData->ticket, PatientID(515), CaseBookID(7), UnitID(3));
        own.Set("HeredityText", "Astma");
        own.Post();
        const DataRowID unsignedID = others->SaveDataRows(client->frameData->ticket, own);
        client.Open("Journal:7:515#miHeredity;mcOverView;-1:");
        auto *const waiting = qobject_cast<RecordOverviewBase *>(client->GetActiveContainer()->GetActiveFrame());
        Recordset changed = others->GetDataRow(bo, unsignedID);
        changed.Set("HeredityText", "Ingen astma");
        changed.Post();
        others->SaveDataRows(bo, changed);
        waiting->TreeList->SetSelectedRow(1);
        minute();
        QTRY_COMPARE(waiting->TreeList->GetRow(1)->GetText(1), "Ingen astma");
        Answers answers{mrOk};
        QVERIFY(Trigger(*waiting, "btnSign"));
        QCOMPARE(answers.texts.filter("Somebody else has changed this").size(), 1);
        QVERIFY(!others->GetDataRow(bo, unsignedID).Int("SignedBy"));
    }

    void whatAnotherUnitMakesPrivateLeavesTheScreen()
    {
        MainWindow client;
        client.LogIn("anna");
        const auto server = CreateDataRowFacade("{91E21717-56A3-4135-8498-ED7F69027940}", "localhost");
        const Ticket olof = client.clinic.Login("olof", 4);
        Recordset warning = server->NewDataRow(olof, PatientID(515), CaseBookID(7), UnitID(4));
        warning.Set("Text", "Latex");
        warning.Post();
        const DataRowID id = server->SaveDataRows(olof, warning);
        SetNow(Now().AddMinutes(30));
        client.Open("Journal:7:515#miWarning;mcOverView;-1:");
        const QPointer<TfrmWarningOverView> list = qobject_cast<TfrmWarningOverView *>(client->GetActiveContainer()->GetActiveFrame());
        QVERIFY(list);
        client.Open(QString("Journal:7:515#miWarning;mcView;vsView:%1:").arg(id.value));
        const QPointer<TZVFrame> view = client->GetActiveContainer()->GetActiveFrame();
        QVERIFY(view && view != list && list->TreeList->FindRow(0, "Latex") >= 0);
        CoJournal::CreateRemote("localhost")->SetPrivate(olof, {id}, true);
        Answers answers;
        emit client->session->tmrNotify.timeout({});
        QTRY_VERIFY(!view && list && list->TreeList->FindRow(0, "Latex") < 0);

        for (const auto &[patient, module, record] : {std::tuple(515, "miDocument", 906), {516, "miDraw", 2102}, {516, "miLab", 1002}}) {
            client.clinic.Run("UPDATE DataRow SET UnitID = 4, OwnerID = 18 WHERE DataRowID = ?", {record});
            client.Open(QString("Journal:7:%1#%2;mcView;vsView:%3:").arg(patient).arg(module).arg(record));
            const QPointer<TZVFrame> page = client->GetActiveContainer()->GetActiveFrame();
            QCOMPARE(page->dataRowID, DataRowID(record));
            CoJournal::CreateRemote("localhost")->SetPrivate(olof, {DataRowID(record)}, true);
            emit client->session->tmrNotify.timeout({});
            QTRY_VERIFY2(!page, module);
        }
        QCOMPARE(answers.texts, QStringList());         // nobody tells her why
    }

    void aViewHearsThatItsRecordIsSigned()
    {
        MainWindow client;
        client.LogIn("anna");
        for (const auto &[patient, module, record] : {std::tuple(515, "miDocument", 903), {516, "miDraw", 2102}, {516, "miLab", 1002}, {515, "miAttention", 9001}}) {
            client.clinic.Run("UPDATE DataRow SET SignState = 2, FirstSignedVersion = 0, OwnerID = 12 WHERE DataRowID = ?", {record});
            client.clinic.Run("UPDATE DataRowVersion SET Draft = 1, SignedBy = NULL, SignedDate = NULL WHERE DataRowID = ?", {record});
            client.clinic.Run("DELETE FROM DataRowSignature WHERE DataRowID = ?", {record});
            client.Open(QString("Journal:7:%1#%2;mcOverView;-1:").arg(patient).arg(module));
            TZVFrame &list = *client->GetActiveContainer()->GetActiveFrame();
            client.Open(QString("Journal:7:%1#%2;mcView;vsView:%3:").arg(patient).arg(module).arg(record));
            const TZVFrame &view = *client->GetActiveContainer()->GetActiveFrame();
            const auto signature = [&] { return view.findChild<QAbstractButton *>("lblSign")->text(); };
            QVERIFY2(&view != &list && signature() == "Draft", qPrintable(module + (" " + signature())));
            dynamic_cast<RecordModuleBase &>(*list.GetDataModule()).SignRow(DataRowID(record), 1);
            list.PostDataRowSigned(DataRowID(record));
            QTRY_VERIFY2(signature().startsWith("Signed"), qPrintable(module + (" " + signature())));
        }
    }

    void whoReadsALongTextReadsOn()
    {
        MainWindow client;
        client.LogIn("anna");
        client.clinic.Run("UPDATE DocumentContent SET Attachment = ? WHERE ContentID = 903", {QByteArray("EKG\r\n").repeated(500)});
        for (const int record : {902, 903}) {
            client.clinic.Run("UPDATE DataRow SET SignState = 2, FirstSignedVersion = 0, OwnerID = 12 WHERE DataRowID = ?", {record});
            client.clinic.Run("UPDATE DataRowVersion SET Draft = 1, SignedBy = NULL, SignedDate = NULL WHERE DataRowID = ?", {record});
            client.clinic.Run("DELETE FROM DataRowSignature WHERE DataRowID = ?", {record});
        }
        client.Open("Journal:7:515#miDocument;mcOverView;-1:");
        TZVFrame &list = *client->GetActiveContainer()->GetActiveFrame();
        auto &data = dynamic_cast<RecordModuleBase &>(*list.GetDataModule());
        client.Open("Journal:7:515#miDocument;mcView;vsView:902:");
        const TZVFrame &view = *client->GetActiveContainer()->GetActiveFrame();
        auto *const tree = view.findChild<TZVTreeList *>("cxTLDoc");
        tree->SetSelectedRow(1);
        const QPointer<QPlainTextEdit> text = view.findChild<QPlainTextEdit *>("memText");
        QVERIFY(text);
        QTRY_VERIFY(text->verticalScrollBar()->maximum() > 200);
        text->verticalScrollBar()->setValue(200);
        text->setFocus();
        const auto isRead = [&] { return text && text->isVisible() && text->verticalScrollBar()->value() == 200 && view.window()->focusWidget() == text; };
        QVERIFY(isRead());
        data.SignRow(DataRowID(902), 1);
        list.PostDataRowSigned(DataRowID(902));
        QTRY_VERIFY(view.findChild<QAbstractButton *>("lblSign")->text().startsWith("Signed"));
        QVERIFY(isRead());

        // What is linked to it is signed, corrected, deleted, and written anew.
        data.SignRow(DataRowID(903), 1);
        list.PostDataRowSigned(DataRowID(903));
        SaveDocument(903, [](Recordset &answer) { answer.Set("DocName", "Svar"); });
        list.PostDataRowUpdated(DataRowID(903));
        QTRY_VERIFY(tree->FindRow(0, "Svar") > 0);
        QVERIFY(isRead());
        SaveDocument(903, DeleteAllRecords);
        list.PostDataRowDeleted(DataRowID(903));
        QTRY_VERIFY(tree->FindRow(0, "Svar") < 0);
        QVERIFY(isRead());
        Ask(&IDocument::SetParentDocument, DataRowID(905), DataRowID(902));
        list.PostDataRowUpdated(DataRowID(905));
        QTRY_COMPARE(tree->GetRowCount(), 4);
        QVERIFY(isRead());

        // He is given a new text where he reads.
        SaveDocument(902, [](Recordset &question) { question.Set("Comment", "Ny"); });
        SaveDocument(905, DeleteAllRecords);
        list.PostDataRowDeleted(DataRowID(905));
        QTRY_VERIFY(!text);
        const auto *const corrected = qobject_cast<QPlainTextEdit *>(view.window()->focusWidget());
        QVERIFY(corrected && corrected->isVisible() && corrected->toPlainText().startsWith("EKG"));
    }

    void aFormerDocumentHearsWhatBecomesOfItAndItsLinks()
    {
        MainWindow client;
        client.LogIn("anna");
        client.Open("Journal:7:515#miDocument;mcOverView;-1:");
        TZVFrame &list = *client->GetActiveContainer()->GetActiveFrame();
        for (const int record : {902, 903})
            SaveDocument(record, [](Recordset &document) { document.Set("DocName", document.Text("DocName") + " 2"); });
        client.Open("Journal:7:515#miDocument;mcView;vsView:902:");
        TZVFrame &view = *client->GetActiveContainer()->GetActiveFrame();
        auto *const tree = view.findChild<TZVTreeList *>("cxTLDoc");
        const auto documents = [&] {
            QStringList names;
            for (const TZVTreeListRow *row = tree->GetRow(0); row; row = row->GetNext())
                if (!row->GetParent())
                    names << row->GetText(0);
            return names.join('|');
        };
        const auto state = [&] { return view.findChild<QAbstractButton *>("lblSign")->text(); };
        QCOMPARE(documents(), "Fråga om EKG 2|Svar om EKG 2");
        ChooseVersion(view, 1);
        QCOMPARE(documents(), "Fråga om EKG|Svar om EKG 2");
        // Also while the answer is being read.
        tree->SetSelectedRow(tree->FindRow(0, "Svar om EKG 2"));
        Ask(&IDocument::SetParentDocument, DataRowID(905), DataRowID(902));
        list.PostDataRowUpdated(DataRowID(905));
        QTRY_COMPARE(documents(), "Fråga om EKG|Intyg 2023|Svar om EKG 2");
        QCOMPARE(tree->GetFocusedRow()->GetText(0), "Svar om EKG 2");
        tree->SetSelectedRow(0);
        SaveDocument(905, DeleteAllRecords);
        list.PostDataRowDeleted(DataRowID(905));
        QTRY_COMPARE(documents(), "Fråga om EKG|Svar om EKG 2");
        QVERIFY(state().startsWith("Older version"));

        // Whose document is deleted sees it so, and no other in its place.
        tree->SetSelectedRow(tree->FindRow(0, "Svar om EKG 2"));
        ChooseVersion(view, 1);
        SaveDocument(903, DeleteAllRecords);
        list.PostDataRowDeleted(DataRowID(903));
        QTRY_COMPARE(state(), "Older version - Deleted");
        QCOMPARE(documents(), "Svar om EKG");
    }

    // What has become of the record is told all the same.
    void whoHasChosenAFormerVersionKeepsIt()
    {
        MainWindow client;
        client.LogIn("anna");
        for (const auto &[patient, module, record, other] : {std::tuple(516, "miDraw", 2102, 2102), {516, "miLab", 1002, 1001}, {515, "miAttention", 9001, 9001}}) {
            client.Open(QString("Journal:7:%1#%2;mcOverView;-1:").arg(patient).arg(module));
            TZVFrame &list = *client->GetActiveContainer()->GetActiveFrame();
            client.Open(QString("Journal:7:%1#%2;mcView;vsView:%3:").arg(patient).arg(module).arg(record));
            TZVFrame &view = *client->GetActiveContainer()->GetActiveFrame();
            auto &data = dynamic_cast<RecordModuleBase &>(*list.GetDataModule());
            const auto shown = [&] { return view.findChild<QAbstractButton *>("lblVersion")->text().section(' ', 0, 0) + ' ' + view.findChild<QAbstractButton *>("lblSign")->text(); };
            RecordRows rows = data.GetRow(DataRowID(record));
            rows.Set("DataDate", rows.Date("DataDate").AddDays(1));
            rows.Post();
            data.SaveRows(rows);
            list.PostDataRowUpdated(DataRowID(record));
            QTRY_VERIFY2(shown().startsWith("2 "), qPrintable(module + (" " + shown())));
            ChooseVersion(view, 1);
            QTRY_VERIFY2(shown().startsWith("1 Older version"), qPrintable(module + (" " + shown())));
            auto *const images = view.findChild<TZVTreeList *>("cxTLDraw");
            if (images)
                images->SetSelectedRow(1);
            auto *const entries = view.findChild<TZVTreeList *>("cxTLViews");
            if (entries)                                    // also while the order is being read
                entries->SetSelectedRow(0);
            list.PostDataRowSigned(DataRowID(other));
            QTest::qWait(100);
            if (entries) {
                QCOMPARE(entries->GetRowCount(), 2);
                entries->SetSelectedRow(1);
                QVERIFY2(shown().startsWith("1 Older version"), qPrintable(shown()));
                rows = data.GetRow(DataRowID(other));
                DeleteAllRecords(rows);
                data.SaveRows(rows);
                list.PostDataRowDeleted(DataRowID(other));
                QTRY_COMPARE(entries->GetRowCount(), 1);
            }
            QVERIFY2(shown().startsWith("1 Older version"), qPrintable(module + (" " + shown())));
            rows = data.GetRow(DataRowID(record));
            DeleteAllRecords(rows);
            data.SaveRows(rows);
            list.PostDataRowDeleted(DataRowID(record));
            QTRY_VERIFY2(shown() == "1 Older version - Deleted", qPrintable(module + (" " + shown())));
            QVERIFY(!images || images->GetSelectedRow() == 1);
        }
    }

    // Each view shows what holds now. "Sign" takes what the user has read there, and no correction of a colleague that has taken its place since.
    void aViewSignsWhatWasRead_data()
    {
        QTest::addColumn<int>("patient");
        QTest::addColumn<QString>("module");
        QTest::addColumn<int>("record");
        QTest::newRow("laboratory result") << 516 << "miLab" << 1002;
        QTest::newRow("document") << 515 << "miDocument" << 903;
        QTest::newRow("drawing") << 516 << "miDraw" << 2102;
        QTest::newRow("attention") << 515 << "miAttention" << 9001;
    }
    void aViewSignsWhatWasRead()
    {
        QFETCH(int, patient);
        QFETCH(QString, module);
        QFETCH(int, record);
        MainWindow client;
        client.LogIn("anna");
        client.clinic.Run("UPDATE DataRow SET SignState = 1, FirstSignedVersion = 0, OwnerID = ? WHERE DataRowID = ?", {client->frameData->user.userID, record});
        client.clinic.Run("UPDATE DataRowVersion SET SignedBy = NULL, SignedDate = NULL WHERE DataRowID = ?", {record});
        client.clinic.Run("DELETE FROM DataRowSignature WHERE DataRowID = ?", {record});
        const auto open = [&] {
            client.Open(QString("Journal:7:%1#%2;mcView;vsView:%3:").arg(patient).arg(module).arg(record));
            return client->GetActiveContainer()->GetActiveFrame();
        };
        client.Open(QString("Journal:7:%1#%2;mcOverView;-1:").arg(patient).arg(module));
        TZVFrame *const list = client->GetActiveContainer()->GetActiveFrame();
        TZVFrame *const view = open();
        const auto shown = [&] { return view->findChild<QAbstractButton *>("lblVersion")->text().section(' ', 0, 0).toInt(); };
        auto &data = dynamic_cast<RecordModuleBase &>(*view->GetDataModule());
        const auto correct = [&](int by) {                  // by a colleague, or by herself
            const auto change = [](Recordset &rows) { rows.Set("DataDate", rows.Date("DataDate").AddDays(1)); };
            if (module == "miDocument") {
                SaveDocument(record, change);
            } else {
                RecordRows rows = data.GetRow(DataRowID(record));
                change(rows);
                rows.Post();
                data.SaveRows(rows);
            }
            client.clinic.Run("UPDATE DataRowVersion SET CreatedBy = ? WHERE DataRowID = ? AND Version = (SELECT LastVersion FROM DataRow r "
                              "WHERE r.DataRowID = DataRowVersion.DataRowID)", {by, record});
        };
        const auto isSigned = [&] { return client.clinic.Value("SELECT COUNT(*) FROM DataRowSignature WHERE DataRowID = ?", {record}).toInt() == 1; };
        const auto texts = view->findChildren<TRichView *>();
        TRichView *const text = *std::ranges::find_if(texts, &QWidget::isVisible);
        text->setFocus();
        QScrollArea *page = nullptr;
        for (QWidget *above = text; !page; above = above->parentWidget())
            page = qobject_cast<QScrollArea *>(above);
        page->widget()->setMinimumHeight(5000);
        QTRY_VERIFY(page->verticalScrollBar()->maximum() > 300);
        page->verticalScrollBar()->setValue(300);
        auto *const parts = view->findChild<TZVTreeList *>(module == "miDocument" ? "cxTLDoc" : "cxTLDraw");
        const int whole = parts ? parts->GetSelectedRow() : 0;
        const auto reads = [&] {                            // by keyboard: the focus is where the text is
            const auto *const text = qobject_cast<TRichView *>(view->window()->focusWidget());
            return text && text->isVisible() && view->isAncestorOf(text);
        };
        QVERIFY(reads());
        const int first = shown();
        correct(13);
        emit client->session->tmrNotify.timeout({});
        QTRY_COMPARE(shown(), first + 1);
        QVERIFY(reads());
        QCOMPARE(page->verticalScrollBar()->value(), 300);
        Answers answers{mrOk, mrOk, mrOk};
        const auto isRefused = [&](int times) {             // and what holds now is shown from its beginning
            return Trigger(*view, "btnSign") && answers.texts.filter("Somebody else has changed this").size() == times && !isSigned()
                && page->verticalScrollBar()->value() == 0 && (!parts || parts->GetSelectedRow() == whole);
        };
        QVERIFY(isRefused(1));
        page->verticalScrollBar()->setValue(300);
        correct(13);                                        // the view has not heard of it
        QVERIFY(isRefused(2));
        QCOMPARE(shown(), first + 2);
        QVERIFY(reads());
        if (parts)
            parts->SetSelectedRow(whole + 1);               // an attachment, or an image
        correct(13);
        QCOMPARE(open(), view);                             // so she has read it
        correct(client->frameData->user.userDataID.value);
        list->PostDataRowUpdated(DataRowID(record));
        QTRY_COMPARE(shown(), first + 4);
        correct(13);
        QVERIFY(isRefused(3));
        QVERIFY(Trigger(*view, "btnSign"));
        QCOMPARE(answers.texts.size(), 3);
        QVERIFY(isSigned());
    }

    // A death, a new name or number and "Private as default", which the reception enters while the doctor writes.
    void theNameAboveTheCasebookHearsOfThem()
    {
        MainWindow client;
        client.Open("Journal:7:519#");          // Karl Persson as well, in another registration
        client.Open("Journal:7:516#miPatAttribContainer;mcOverView;-1:");
        TZVFramesetContainer &casebook = *client->GetActiveContainer();
        auto *const page = casebook.GetActiveFrame()->findChild<TRichView *>("RichView1");
        casebook.ExecuteCommand("miWarning;mcNew;vsNew:-1:");
        TZVFrame *const editor = casebook.GetActiveFrame();
        QVERIFY(page && editor && Type(*editor, "edtText", "Latex"));
        const auto shown = [&] {
            const MainForm &form = client->form;
            return form.lblContainerName->text() + '|' + form.lblContainerText->text().left(16) + (form.imgPrivate->isHidden() ? "" : "|private");
        };
        const auto minute = [&] { emit client->session->tmrNotify.timeout({}); };
        const auto server = CoEditPatient::CreateRemote("localhost");
        const Ticket siv = client.clinic.Login("siv", 3);
        const auto change = [&](const char *field, const QVariant &value) {
            Recordset patient = server->GetPatient(siv, PatientID(516));
            patient.Set(field, value);
            patient.Post();
            server->SavePatient(siv, patient);
        };
        const QString before = shown();
        change("Name", "Alm, Karl");
        change("Private", true);
        AnswerDialog([&](QWidget &question) {
            minute();
            question.close();
        });
        QDialog(&client.window).exec();
        QCOMPARE(shown(), before);              // nothing moves behind a question
        minute();
        QVERIFY2(shown().startsWith("Alm, Karl|19510630") && shown().endsWith("|private"), qPrintable(shown()));
        QVERIFY(casebook.GetParty()->isPrivate && client->GetContainer(1)->GetParty()->isPrivate);
        QVERIFY(client->windowTitle().endsWith("Alm, Karl"));

        QVERIFY(casebook.GetActiveFrame() == editor && editor->HasUnsavedChanges());
        QCOMPARE(ui::FieldText(editor->findChild<QWidget *>("edtText")), "Latex");

        casebook.GetParty()->isPrivate = false;             // chosen for this note
        change("Deceased", true);
        casebook.ExecuteCommand("miPatAttribContainer;mcOverView;-1:");
        QTRY_VERIFY2(page->toPlainText().contains("Alm"), qPrintable(page->toPlainText()));
        QVERIFY(Trigger(client.window, "act00Refresh"));
        QCOMPARE(shown(), "Alm, Karl|Patient deceased");       // no padlock: other units read what is written now
        QVERIFY(!casebook.GetParty()->isPrivate && client->GetContainer(1)->GetParty()->GetPatient().deceased);

        casebook.GetParty()->isPrivate = true;
        change("Private", false);
        minute();
        QVERIFY(!casebook.GetParty()->GetPatient().isPrivate && casebook.GetParty()->isPrivate);        // a note was begun under the lock

        // A timer keeps no deserted session open, and asks once for all casebooks.
        const QVariant used = client.clinic.Value("SELECT MAX(LastUse) FROM Session");
        SetNow(Now().AddMinutes(10));
        const qint64 statements = statementsRun;
        client->session->ShowPatientsAsStored();
        QCOMPARE_LE(statementsRun - statements, 5);
        QCOMPARE(client.clinic.Value("SELECT MAX(LastUse) FROM Session"), used);
    }

    void isCoveredOnTimeWhileColleaguesWriteOn()
    {
        MainWindow client;
        client.clinic.Run("UPDATE SystemSetting SET Setting = ? WHERE Name = 'Server'", {Deflate("SessionMinutes=10")});
        client.Open("Journal:7:4711#miWarning;mcOverView;-1:");
        auto *const list = client->GetActiveContainer()->GetActiveFrame()->findChild<TZVTreeList *>();
        const auto server = CreateDataRowFacade("{91E21717-56A3-4135-8498-ED7F69027940}", "localhost");
        int minutes = 0, covered = 0, shown = 0;
        AnswerDialog([&](QWidget &login) {
            covered = minutes;
            shown = list->GetRowCount();
            Type(login, "edtUser", "anna");
            Type(login, "edtPassword", "prova");
            Trigger(login, "btnOK");
        });
        while (!covered && ++minutes < 20) {
            const Ticket bo = client.clinic.Open(13, 3);
            Recordset warning = server->NewDataRow(bo, PatientID(4711), CaseBookID(7), UnitID(3));
            warning.Set("Text", "Latex");
            warning.Post();
            server->SaveDataRows(bo, warning);
            SetNow(Now().AddMinutes(1));
            emit client->session->tmrNotify.timeout({});
            QTest::qWait(20);
        }
        QCOMPARE(covered, 11);
        QVERIFY2(shown >= 9, qPrintable(QString::number(shown)));
    }

    // The allergy of one man must not be missing in his other registration, nor stand at somebody who was taken for him.
    void warningsFollowTheLinksThatAColleagueMakes()
    {
        MainWindow client;
        client.LogIn("anna");
        client.clinic.Add(30, {{"Text", "Latex"}}, 512);
        client.Open("Journal:7:515#miWarning;mcOverView;-1:");
        auto *const list = qobject_cast<TfrmWarningOverView *>(client->GetActiveContainer()->GetActiveFrame());
        client.Open("Journal:7:515#miWarning;mcNew;vsNew:-1:");
        TZVFrame *const editor = client->GetActiveContainer()->GetActiveFrame();
        QVERIFY(list && editor && Type(*editor, "edtText", "Jod"));
        const auto shown = [&] { return ShownWarnings(client.window, *list); };
        const auto minute = [&] { emit client->session->tmrNotify.timeout({}); };
        for (const auto &[change, expected] : {std::pair("MasterPatientID = 515 WHERE PatientID = 512", "button|Current|Double registered|Latex|Discontinued"),
                                               {"MasterPatientID = NULL WHERE PatientID = 512", "Current|Discontinued"},
                                               {"MasterPatientID = 512 WHERE PatientID = 515", "button|Current|Double registered|Latex|Discontinued"},
                                               {"MasterPatientID = 4711 WHERE PatientID = 515", "button|Current|Double registered|Bistick|Discontinued"},
                                               {"MasterPatientID = NULL WHERE PatientID = 515", "Current|Discontinued"}}) {
            client.clinic.Run(QString("UPDATE Patient SET ") + change);
            minute();
            client.Open("Journal:7:515#miWarning;mcOverView;-1:");
            QTRY_COMPARE(shown(), expected);
        }
        QVERIFY(editor->HasUnsavedChanges());
        QCOMPARE(ui::FieldText(editor->findChild<QWidget *>("edtText")), "Jod");
    }

    // What the patient has wished at the reception holds for what is written in a casebook that was open before.
    void privateSinceTheCasebookWasOpened()
    {
        MainWindow client;
        client.LogIn("anna");
        client.Open("Journal:7:515#miWarning;mcNew;vsNew:-1:");
        TZVFrame *const editor = client->GetActiveContainer()->GetActiveFrame();
        client.clinic.Run("UPDATE Patient SET Private = 1 WHERE PatientID = 515");
        QVERIFY(editor && Type(*editor, "edtText", "Latex") && editor->Save());
        QCOMPARE(client.clinic.Value("SELECT Private FROM DataRow ORDER BY DataRowID DESC LIMIT 1").toInt(), 1);
    }

    // Nor has she read it when her list is read again because of another record.
    void whatAColleagueHasChangedIsNotSignedUnread()
    {
        MainWindow client;
        client.LogIn("anna");
        client.Open("Journal:7:515#miHeredity;mcOverView;-1:");
        auto *const list = qobject_cast<RecordOverviewBase *>(client->GetActiveContainer()->GetActiveFrame());
        QVERIFY(list);
        const auto server = CreateDataRowFacade("{5290F602-7BA9-41CA-BDC0-4F40664FEF1D}", "localhost");
        const Ticket anna = client->frameData->ticket, bo = client.clinic.Login("bo");
        CoSessionFacade::CreateRemote("localhost")->SelectUnit(bo, UnitID(3));
        const auto save = [&](const Ticket &user, Recordset rows, const char *text) {
            rows.Set("HeredityText", text);
            rows.Post();
            const DataRowID id = server->SaveDataRows(user, rows);
            list->Refresh();
            return id;
        };
        const auto write = [&](const char *text) { return save(anna, server->NewDataRow(anna, PatientID(515), CaseBookID(7), UnitID(3)), text); };
        const auto isSigned = [&](DataRowID id) { return server->GetDataRow(bo, id).Int("SignedBy") > 0; };
        const auto choose = [&](const char *text, bool tick) {
            const int row = list->TreeList->FindRow(1, text);
            tick ? list->TreeList->GetRow(row)->SetChecked(true) : list->TreeList->SetSelectedRow(row);
        };
        for (const auto [tick, command] : {std::pair{false, "btnSign"}, {true, "btnSign"}, {true, "btnDelete"}}) {
            const DataRowID id = write("Astma");
            choose("Astma", tick);
            save(bo, server->GetDataRow(bo, id), "Ingen astma");
            Answers answers({mrOk});
            QVERIFY(Trigger(*list, command));
            QCOMPARE(answers.texts.filter("Somebody else has changed this").size(), 1);
            QVERIFY(!isSigned(id) && !server->GetDataRow(bo, id).Bool("Deleted"));

            save(anna, server->GetDataRow(anna, id), "Allergi");        // her own correction she knows
            QVERIFY(Trigger(*list, "btnSign"));
            QVERIFY(isSigned(id));
            save(anna, server->GetDataRow(anna, id), "Signerad");
        }

        // What the server has refused is selected, and refused until she has seen it in the preview.
        const DataRowID waiting = write("Struma"), seen = write("Psoriasis");
        choose("Struma", true);
        choose("Psoriasis", false);
        Recordset changed = server->GetDataRow(bo, waiting);
        changed.Set("HeredityText", "Ingen struma");
        changed.Post();
        server->SaveDataRows(bo, changed);
        {
            Answers answers({mrOk, mrOk, mrOk});
            QVERIFY(Trigger(*list, "btnSign"));
            QTRY_COMPARE(list->TreeList->GetFocusedRow()->GetText(1), "Ingen struma");
            QVERIFY(Trigger(*list, "btnSign"));
            QVERIFY(!isSigned(waiting));
            QCOMPARE(answers.texts.size(), 2);
            list->TogglePreView();
            changed = server->GetDataRow(bo, waiting);          // and once more
            changed.Set("HeredityText", "Struma");
            changed.Post();
            server->SaveDataRows(bo, changed);
            list->Refresh();
            QVERIFY(Trigger(*list, "btnSign"));
            QVERIFY(!isSigned(waiting));
            QCOMPARE(answers.texts.size(), 3);
            QCoreApplication::processEvents();                  // the list is read again and shows it
            QVERIFY(Trigger(*list, "btnSign"));
            QVERIFY(isSigned(waiting) && !isSigned(seen));
            QCOMPARE(answers.texts.size(), 3);
        }

        // What she has ticked is gone: the selected one does not take its place.
        const DataRowID ticked = write("Glaukom"), selected = write("Gikt");
        choose("Glaukom", true);
        choose("Gikt", false);
        Recordset deleted = server->GetDataRow(bo, ticked);
        DeleteAllRecords(deleted);
        server->SaveDataRows(bo, deleted);
        list->Refresh();
        Trigger(*list, "btnSign");
        QVERIFY(!isSigned(selected));
    }

    // Who has opened it since has read it, also where a list opens its records in a way of its own.
    void whatWasReadAgainIsSigned()
    {
        MainWindow client;
        client.LogIn("anna");
        client.Open("Journal:7:515#miDocument;mcOverView;-1:");
        auto *const list = qobject_cast<RecordOverviewBase *>(client->GetActiveContainer()->GetActiveFrame());
        QVERIFY(list);
        list->TreeList->SetSelectedRow(list->TreeList->FindRow(0, "Bilder"));
        const DataRowID id(901);
        const Ticket bo = client.clinic.Login("bo");
        CoSessionFacade::CreateRemote("localhost")->SelectUnit(bo, UnitID(3));
        const auto server = CoDocument::CreateRemote("localhost");
        auto rows = server->GetDocumentInfo(bo, id);
        rows[0].Set("Comment", "Nya bilder");
        rows[0].Post();
        server->SaveDocument(bo, rows[0], rows[1], rows[2], rows[3]);
        list->Refresh();
        QVERIFY(Trigger(*list, "btnView"));
        Answers answers({mrOk});
        QVERIFY(Trigger(*list, "btnSign"));
        QCOMPARE(answers.texts, QStringList());
        QVERIFY(server->GetDocumentInfo(bo, id)[0].Int("SignedBy") > 0);
    }
};

TEST_CLASS(TestLeftOpen)
#include "leftopen.moc"
