#include "server/loader.h"
#include "core/base/resources.h"
#include "core/facade/drfacade.h"
#include "core/facade/economy/edkclient.h"
#include "core/facade/editpatient.h"
#include "core/facade/journal.h"
#include "server/areas/edkclient.h"
#include "server/datarows.h"
#include "tests/support/clinic/rows.h"
#include "tests/support/clinic/sampleclinic.h"
#include "tests/support/run/run.h"

class TestLoader : public QObject {
    Q_OBJECT

    QTemporaryDir folder_;

    QString File(const char *text)
    {
        QFile file(folder_.filePath("area.json"));
        return file.open(QFile::WriteOnly) && file.write(text) > 0 ? file.fileName() : QString();
    }

    // The reason of a refusal, or nothing.
    QString Load(SampleClinic &clinic, const QStringList &records)
    {
        const auto back = qScopeGuard([] { SetNow(DateTime(QDate(2024, 6, 15), QTime(8, 5))); });
        try {
            LoadFiles(clinic.server, clinic.store, {File(qPrintable("{\"records\": [" + records.join(", ") + "]}"))});
        } catch (const Error &e) {
            return e.Text().section(": ", 1);
        }
        return {};
    }

private slots:
    void anAreaAddsAndChangesRows()
    {
        SampleClinic clinic;
        LoadFiles(clinic.server, clinic.store, {File(R"({"rows": {
            "Unit": [{"UnitID": 3, "City": "Nystad"}],
            "EDkBill": [{"EDkBillID": 4, "Closed": null}],
            "Patient": [{"PatientID": 20000, "Name": "Å, Åsa", "CodeNumberType": "C", "CodeNumber": "r000999", "BirthDate": "=1990-01-02"}, {"Name": "Ä, Ärla", "BirthDate": "=1991-01-02"}],
            "UserAccount": [{"UserID": 12, "Password": "something else"}]}})")});
        const Ticket ticket = clinic.Login("anna");
        const auto patients = CoEditPatient::CreateRemote("localhost");
        const Recordset units = patients->GetUnits(ticket);
        QCOMPARE(units.Text("Name") + units.Text("City"), "Norra enhetenNystad");
        QCOMPARE(patients->FindPatientID(ticket, "R000999").Int("PatientID"), 20000);
        QCOMPARE(CoSessionFacade::CreateRemote("localhost")->Login("anna", "something else", "ZRKClient", "1.0").IsEmpty(), false);

        Recordset next = patients->GetPatient(ticket, PatientID());         // the next number lies above those of the file
        next.Edit();
        next.Set("Name", "Ö, Örjan");
        next.Set("CodeNumberType", "B");
        next.Set("BirthDate", DateTime(QDate(2000, 1, 1)));
        next.Post();
        QVERIFY(patients->SavePatient(ticket, next).value > 20000);
    }

    void patientsOfAFormerSystem()
    {
        SampleClinic clinic;
        const char list[] = R"({"rows": {"Patient": [
            {"PatientID": 19999, "Name": "Å, Åsa", "BirthDate": "=1990-01-02", "MasterPatientID": 20000},
            {"PatientID": 20000, "Name": "Å, Åsa", "CodeNumber": "19900102-T014", "PhoneNumber": "%1"},
            {"PatientID": 20001, "Name": "Ä, Ärla", "BirthDate": "=1991-01-02", "PhoneNumber": "%1"}]}})";
        for (const char *phone : {"11", "22"})
            LoadFiles(clinic.server, clinic.store, {File(qPrintable(QString(list).arg(phone)))});
        const Ticket ticket = clinic.Login("anna");
        const auto patients = CoEditPatient::CreateRemote("localhost");
        const Recordset asa = patients->GetPatient(ticket, PatientID(20000)), arla = patients->GetPatient(ticket, PatientID(20001));
        QCOMPARE(asa.Text("CodeNumberType") + asa.Text("CodeNumber") + asa.Text("Sex") + asa.Text("PhoneNumber"), "C19900102T014F22");
        QCOMPARE(asa.Date("BirthDate"), DateTime(QDate(1990, 1, 2)));
        QCOMPARE(arla.Text("CodeNumberType") + arla.Text("PhoneNumber"), "B22");
        QVERIFY(patients->GetPatient(ticket, PatientID(19999)).Bool("DoubleReg"));
        // Nobody's name, such as two empty columns that were joined, and one with an empty column; then a marriage and a divorce
        for (const auto &[name, kept] : {std::pair{", ", "Å, Åsa"}, {"-", "Å, Åsa"}, {"?", "Å, Åsa"}, {"Å,          ", "Å, Åsa"}, {"Å, ----", "Å, Åsa"}, {"Å, Å. M.", "Å, Åsa"},
                                         {"Åsa", "Å, Åsa"}, {"Å-Ö, Åsa Mia", "Å-Ö, Åsa Mia"}, {"Ö, Åsa Mia", "Ö, Åsa Mia"}}) {
            LoadFiles(clinic.server, clinic.store, {File(qPrintable(QString(R"({"rows": {"Patient": [{"PatientID": 20000, "CodeNumber": "19900102-T014", "Name": "%1"}]}})").arg(name)))});
            QCOMPARE(patients->GetPatient(ticket, PatientID(20000)).Text("Name"), kept);
        }

        clinic.Run("UPDATE Patient SET MasterPatientID = 4711 WHERE PatientID = 519");         // whom a user knows to be the same
        for (const char *const master : {"4711", "null", "0", "-1"})           // who is registered once has nothing in that column of a list
            LoadFiles(clinic.server, clinic.store, {File(qPrintable(QString(R"({"rows": {"Patient": [{"PatientID": 519, "MasterPatientID": %1}]}})").arg(master)))});
        QVERIFY_THROWS_EXCEPTION(Error, LoadFiles(clinic.server, clinic.store, {File(R"({"rows": {"Patient": [{"PatientID": 519, "MasterPatientID": 516}]}})")}));
        QCOMPARE(clinic.Value("SELECT MasterPatientID FROM Patient WHERE PatientID = 519"), 4711);
    }

    void whoMayBeAnotherIsNotLinked_data()
    {
        QTest::addColumn<QStringList>("people");        // name|number|birth date|the one to whom he is linked
        QTest::addColumn<bool>("isLinked");
        const char flicka[] = "Alm, Flicka|20240601T022|2024-06-01|", twin[] = "Alm, Flicka|20240601T042|2024-06-01|",
                   per[] = "Berg, Per Erik|19610417T039|1961-04-17|";
        const auto row = [](const char *what, const QStringList &people, bool isLinked = false) { QTest::newRow(what) << people << isLinked; };
        row("came without papers", {"Berg, Per Erik||1961-04-17|1", per}, true);
        row("in capitals", {"BERG PER ERIK|R000961|1961-04-17|1", per}, true);
        row("son and father", {"Berg, Per||2013-05-12|1", per});
        row("newborn twins", {"Alm, Flicka|20240601T042|2024-06-01|1", flicka});
        row("one of two newborn twins", {"Alm, Flicka||2024-06-01|1", flicka, twin});
        row("both newborn twins", {"Alm, Flicka||2024-06-01|1", flicka, "Alm, Flicka||2024-06-01|1"});
        row("got another number", {"Sarkis, Mona|19820304T022|1982-03-04|1", "Sarkis, Mona|19820304T042|1982-03-04|"});
        row("married", {"Lind, Eva||1990-05-06|1", "Berg, Eva|19900506T028|1990-05-06|"});
        row("unknown, and identified", {"Okänd, Man||1960-01-01|1", per});
    }
    void whoMayBeAnotherIsNotLinked()
    {
        QFETCH(QStringList, people);
        QFETCH(bool, isLinked);
        constexpr int first = 20000;
        SampleClinic clinic;
        for (const bool isDoubleFirst : {true, false}) {
            const auto load = [&](bool withLinks) {
                QStringList rows;
                for (int i = 0; i < people.size(); ++i) {
                    const QStringList parts = people[i].split('|');
                    const QString link = withLinks && !parts[3].isEmpty() ? QString(R"(, "MasterPatientID": %1)").arg(first + parts[3].toInt()) : QString();
                    rows.insert(isDoubleFirst ? i : 0, QString(R"({"PatientID": %1, "Name": "%2", "CodeNumber": "%3", "BirthDate": "=%4"%5})")
                                                           .arg(QString::number(first + i), parts[0], parts[1], parts[2], link));
                }
                try {
                    LoadFiles(clinic.server, clinic.store, {File(qPrintable(R"({"rows": {"Patient": [)" + rows.join(", ") + "]}}"))});
                } catch (const Error &e) {
                    return e.Text();
                }
                return QString();
            };
            const QString told = load(true);
            QCOMPARE(told.isEmpty(), isLinked);
            if (!isLinked) {
                QVERIFY2(told.contains(people[0].section('|', 0, 0)) && told.contains(people[1].section('|', 0, 0)), qPrintable(told));
                QCOMPARE(load(false), "");
                clinic.Run("UPDATE Patient SET MasterPatientID = 20001 WHERE PatientID = 20000");       // a user was asked
            }
            QCOMPARE(clinic.Value("SELECT MasterPatientID FROM Patient WHERE PatientID = 20000"), 20001);
            QCOMPARE(load(true), "");
            clinic.Run("DELETE FROM Patient WHERE PatientID >= 20000");
        }
    }

    void aNewNameStandsBelowNewRecordsOnly()
    {
        SampleClinic clinic;
        LoadFiles(clinic.server, clinic.store, {File(R"({"rows": {
            "UserData": [{"UserDataID": 100500, "UserID": 12, "Name": "Anna Ek", "Initial": "AE", "Title": "Läkare"}, {"UserDataID": 100012, "PhoneNumber": "1"}],
            "UserAccount": [{"UserID": 12, "UserDataID": 100500}]}})")});
        const DataRowID row = clinic.Add(rcSkeleton, {{"Name", "Note"}}, 514);
        QCOMPARE(clinic.Load(rcSkeleton, row).Int("CreatedBy"), 100500);
        QCOMPARE(clinic.Value("SELECT Name FROM UserData WHERE UserDataID = 100012").toString(), "Anna Berg");
    }

    void drawingsStayOnTheirPicture()
    {
        SampleClinic clinic;
        const char *const drawnOn = "SELECT d.Image FROM DrawingImage x JOIN DrawImage d ON d.ImageID = x.ImageID WHERE x.DataRowID = 2102",
                   *const drawn = "SELECT COUNT(*) FROM DrawingItem t JOIN DrawingImage x ON x.DataRowID = t.DataRowID AND x.Version = t.Version AND x.ImageID = t.ImageID";
        const QVariant picture = clinic.Value(drawnOn), items = clinic.Value(drawn);
        const int image = clinic.Value("SELECT ImageID FROM DrawingImage WHERE DataRowID = 2102").toInt();
        const QByteArray row = R"({"rows": {"DrawImage": [{"ImageID": )" + QByteArray::number(image) + R"(, "Image": "another"}]}})";
        LoadFiles(clinic.server, clinic.store, {File(row)});
        QVERIFY(clinic.Value("SELECT Image FROM DrawImage WHERE ImageID = ?", {image}) != picture);
        QCOMPARE(clinic.Value(drawnOn), picture);
        QCOMPARE(clinic.Value(drawn), items);

        const QVariant offered = clinic.Value("SELECT COUNT(*) FROM DrawSymbol WHERE Active = 1");
        const int symbol = clinic.Value("SELECT MIN(SymbolID) FROM DrawingItem").toInt(), all = clinic.Value("SELECT COUNT(*) FROM DrawSymbol").toInt();
        LoadFiles(clinic.server, clinic.store, {File(R"({"rows": {"DrawSymbol": [{"SymbolID": )" + QByteArray::number(symbol) + R"(, "Symbol": "another"}]}})")});
        QCOMPARE(clinic.Value("SELECT COUNT(*) FROM DrawSymbol"), all + 1);
        QCOMPARE(clinic.Value("SELECT COUNT(*) FROM DrawSymbol WHERE Active = 1"), offered);
    }

    void recordsAreWrittenByTheirUsers()
    {
        SampleClinic clinic;
        LoadFiles(clinic.server, clinic.store, {File(R"({"records": [
            {"id": 77, "class": 0, "patient": 514, "casebook": 7, "unit": 3, "user": 12, "fields": {"DataDate": "2024-05-02T10:00", "Name": "First", "SignedBy": 12}},
            {"id": 77, "class": 0, "patient": 514, "casebook": 7, "unit": 3, "user": 14, "fields": {"DataDate": "2024-05-03", "Name": "Second"}}]})")});
        SetNow(DateTime(QDate(2024, 6, 15)));
        const Ticket ticket = clinic.Login("anna");
        const auto facade = CreateDataRowFacade("{FB2CF37D-31F2-42D0-8963-94E0F3C546B7}", "localhost");
        const Recordset first = facade->GetDataRowVersion(ticket, DataRowID(77), 1), now = facade->GetDataRow(ticket, DataRowID(77));
        QCOMPARE(first.Date("SignedDate"), DateTime(QDate(2024, 5, 2), QTime(10, 0)));
        QCOMPARE(now.Text("Name"), "Second");
        QCOMPARE(now.Int("CreatedBy"), 100101);
        QVERIFY(now.IsNull("SignedBy"));
        Recordset other = facade->NewDataRow(ticket, PatientID(514), CaseBookID(7), UnitID(3));
        other.Set("Name", "Third");
        other.Post();
        QVERIFY(facade->SaveDataRows(ticket, other).value >= 10000);
    }

    void aFileDoesNotOverwriteWhatAUserHasWritten()
    {
        SampleClinic clinic;
        const QString record = R"({"id": %1, "class": 0, "patient": 514, "casebook": 7, "unit": 3, "user": 12, "fields": {"DataDate": "2024-05-02", "Name": "%2"}})";
        const auto load = [&](const QStringList &records) { return Load(clinic, records); };
        const auto said = [&](int id) { return clinic.Load(rcSkeleton, DataRowID(id)).Text("Name") + clinic.Load(rcSkeleton, DataRowID(id)).Text("Version"); };
        const QString refusal = "The record with the id %1 is there already and says something else. A file changes nothing that a user may have written. "
                                "To correct what a file wrote, leave it there as it was and add the corrected record after it";
        const QString first = record.arg(77).arg("First"), second = record.arg(77).arg("Second");
        QCOMPARE(load({first}), "");
        QCOMPARE(load({first, second}), "");            // the next version of what it names
        QCOMPARE(load({first, second}), "");
        QCOMPARE(load({record.arg(77).arg("Another record")}), refusal.arg(77));
        QCOMPARE(said(77), "Second2");

        Recordset row = clinic.Load(rcSkeleton, DataRowID(77));
        row.Set("Name", "Corrected");
        row.Post();
        CreateDataRowFacade("{FB2CF37D-31F2-42D0-8963-94E0F3C546B7}", "localhost")->SaveDataRows(clinic.Login("anna"), row);
        QCOMPARE(load({first, second}), "");
        QCOMPARE(load({first, second, record.arg(77).arg("Third")}), refusal.arg(77));
        QCOMPARE(said(77), "Corrected3");

        const int own = clinic.Add(rcSkeleton, {{"Name", "Written here"}}, 514).value;
        QCOMPARE(load({record.arg(own).arg("First")}), refusal.arg(own));
        QCOMPARE(said(own), "Written here1");
    }

    void aGrowingFileIsLoadedEveryMonth_data()
    {
        QTest::addColumn<QString>("formerly");
        QTest::addColumn<QString>("now");
        QTest::addColumn<QString>("done");              // by a user in between
        QTest::addColumn<QString>("result");            // name, version, private, signed, discontinued
        const QString first = R"("fields": {"DataDate": "2024-05-02", "Name": "First"%1})", second = R"("fields": {"DataDate": "2024-05-03", "Name": "Second"%1})";
        const QString last = R"(, "discontinued": {"date": "2024-06-03"})", loaded = first.arg(""), corrected = second.arg("");
        const auto twice = [](const QString &text) { return text + '|' + text; };
        QTest::newRow("the same") << loaded << loaded << "" << "First 1 0 0 0";
        QTest::newRow("written twice, corrected") << twice(loaded) << loaded + '|' + corrected << "" << "Second 3 0 0 0";
        QTest::newRow("correction written twice, ended") << twice(loaded + '|' + corrected) << loaded + '|' + corrected + last << "" << "Second 5 0 0 1";
        QTest::newRow("written twice, ended") << twice(loaded) << loaded + last << "" << "First 3 0 0 1";
        const QString odd = first.arg(R"(, "AddressID": 0, "PackageNum": null, "WhenNecessary": null, "Iteration": "", "StartDate": "2024-05-02T10:30")");
        QTest::newRow("values that are stored otherwise") << odd << odd << "" << "First 1 0 0 0";
        QTest::newRow("these corrected") << odd << odd + '|' + corrected << "" << "Second 2 0 0 0";
        const QString open = R"(, "Private": false)", draft = R"(, "Draft": true)";
        QTest::newRow("marked private") << first.arg(open) << first.arg(open) << "private" << "First 1 1 0 0";
        QTest::newRow("marked private, corrected") << first.arg(open) << first.arg(open) + '|' + second.arg(open) << "private" << "Second 2 1 0 0";
        QTest::newRow("private from the second on") << "" << first.arg(open) + '|' + second.arg(R"(, "Private": true)") << "" << "Second 2 1 0 0";
        QTest::newRow("no longer private") << "" << first.arg(R"(, "Private": true)") + '|' + second.arg(open) << "" << "Second 2 0 0 0";
        QTest::newRow("signed") << first.arg(draft) << first.arg(draft) << "sign" << "First 1 0 1 0";
        QTest::newRow("finished") << first.arg(draft) << first.arg(draft) + '|' + first.arg(R"(, "Draft": false)") << "" << "First 2 0 0 0";
    }
    void aGrowingFileIsLoadedEveryMonth()
    {
        QFETCH(QString, formerly);
        QFETCH(QString, now);
        QFETCH(QString, done);
        QFETCH(QString, result);
        SampleClinic clinic;
        const auto load = [&](const QString &texts) {
            QStringList records;
            for (const QString &text : texts.split('|', Qt::SkipEmptyParts))
                records << R"({"id": 77, "class": 160, "patient": 514, "casebook": 7, "unit": 3, "user": 12, )" + text + '}';
            return Load(clinic, records);
        };
        if (!formerly.isEmpty())
            QCOMPARE(load(formerly), "");
        if (done == "private")
            CoJournal::CreateRemote("localhost")->SetPrivate(clinic.Login("anna"), {DataRowID(77)}, true);
        if (done == "sign")
            SignRecord(clinic.store, clinic.Login("anna"), clinic.server.Class(rcPresc), DataRowID(77), 1);
        for (int month = 0; month < 2; ++month) {
            QCOMPARE(load(now), "");
            const Recordset row = clinic.Load(rcPresc, DataRowID(77));
            QCOMPARE(QString("%1 %2 %3 %4 %5").arg(row.Text("Name")).arg(row.Int("Version")).arg(row.Bool("Private")).arg(!row.IsNull("SignedBy"))
                         .arg(!row.IsNull("CancelDataRowID")), result);
        }
    }

    // A growing list of a former program. Else the region would be billed twice, or for what is no longer true.
    void aBillThatSomebodyHasWorkedOnIsLeftAlone_data()
    {
        QTest::addColumn<QString>("formerly");          // completed, collective bill
        QTest::addColumn<QString>("done");              // by a user in between
        QTest::addColumn<QString>("result");            // reimbursements, completed, claimed, invoiced
        const QString open = R"("Closed": null)", completed = R"("Closed": "=2024-06-03", "EDkCollectiveBillID": null)",
                      claimed = R"("Closed": "=2024-06-03", "EDkCollectiveBillID": 1)";
        QTest::newRow("nobody") << open << "" << "70+80 0 0 0";
        QTest::newRow("nobody, wrong collective bill") << claimed << "" << "70+80 0 0 0";
        QTest::newRow("claimed and refused") << completed << "refuse" << "70+80 0 0 0";
        QTest::newRow("edited") << open << "edit" << "55 0 0 0";
        QTest::newRow("completed") << open << "complete" << "120 1 0 0";
        QTest::newRow("opened again") << completed << "open" << "120 0 0 0";
        QTest::newRow("claimed") << completed << "claim" << "120 1 1 0";
        QTest::newRow("invoiced") << completed << "invoice" << "120 1 0 1";
        QTest::newRow("deleted") << completed << "delete" << " 0 0 0";
    }
    void aBillThatSomebodyHasWorkedOnIsLeftAlone()
    {
        QFETCH(QString, formerly);
        QFETCH(QString, done);
        QFETCH(QString, result);
        SampleClinic clinic;
        const auto load = [&](const QString &state, const QList<int> &amounts) {
            QStringList lines;
            for (const int amount : amounts)
                lines << QString(R"({"EDkBillID": 20, "ArticleNr": 2101, "Quantity": 1, "Reimbursement": %1, "PatientFee": 10, "Responsible": 100012})").arg(amount);
            const QString file = File(qPrintable(QString(R"({"rows": {
                "EDkBill": [{"EDkBillID": 20, "PatientID": 515, "AgreementID": 1, "Responsible": 100012, "BillDate": "=2024-06-03", %1}],
                "EDkPatientArticle": [%2]}})").arg(state, lines.join(", "))));
            return LoadFiles(clinic.server, clinic.store, {file, file});        // the lists of two months, which both have the bill
        };
        QCOMPARE(load(formerly, {120}), 4);
        const Ticket anna = clinic.Open();
        const auto dk = CoEDkClient::CreateRemote("localhost");
        Recordset bill = dk->GetBill(anna, 20);
        if (done == "edit")
            dk->SaveBill(anna, bill, With(dk->GetPatientArticles(anna, 20), {{"Reimbursement", 55}}));
        if (done == "complete" || done == "open")
            dk->SaveBill(anna, With(bill, {{"Closed", done == "open" ? QVariant() : QVariant::fromValue(Today())}}), {});
        if (done == "delete") {
            DeleteAllRecords(bill);
            dk->SaveBill(anna, bill, {});
        }
        if (done == "claim" || done == "refuse")
            dk->CreateCollectiveBill(anna, {}, Today(), 1);
        if (done == "refuse") {
            clinic.Run("UPDATE EDkCollectiveBill SET MsgOutID = 2601 WHERE MsgOutID IS NULL");
            clinic.store.Begin(true);
            ReleaseBills(clinic.store, 2601);
            clinic.store.Commit();
        }
        if (done == "invoice")
            dk->CreateInvoiceBatch(anna, Today(), {}, Today(), 1, UserDataID(100012));

        for (int month = 0; month < 2; ++month) {
            QCOMPARE(load(R"("Closed": null, "EDkCollectiveBillID": 0)", {70, 80}), result.startsWith("70+80") ? 6 : 0);
            const Recordset now = dk->GetBill(anna, 20);
            QStringList amounts;
            for (Recordset lines = dk->GetPatientArticles(anna, 20); !lines.Eof(); lines.Next())
                amounts << lines.Text("Reimbursement");
            QCOMPARE(QString("%1 %2 %3 %4").arg(amounts.join('+')).arg(!now.IsNull("Closed")).arg(!now.IsNull("EDkCollectiveBillID")).arg(!now.IsNull("InvoiceID")),
                     result);
        }
    }

    // The former program goes on with numbers that were given here meanwhile. Left alone, its next bill would be missing, or a line.
    void aNewBillWithANumberOfOursIsRefused()
    {
        SampleClinic clinic;
        const Ticket anna = clinic.Open();
        const auto dk = CoEDkClient::CreateRemote("localhost");
        const int ours = dk->SaveBill(anna, With(dk->NewBill(anna), {{"PatientID", 515}, {"AgreementID", 1}, {"Responsible", 100012}}),
                                      With(dk->NewPatientArticles(anna), {{"ArticleNr", 2101}, {"Reimbursement", 120}, {"Responsible", 100012}}));
        const auto load = [&](const QString &rows) { return LoadFiles(clinic.server, clinic.store, {File(qPrintable(QString(R"({"rows": {%1}})").arg(rows)))}); };
        const QString bill = QString(R"("EDkBill": [{"EDkBillID": %1, "PatientID": 515, "AgreementID": 1, "Responsible": 100012}])").arg(ours);
        QVERIFY_THROWS_EXCEPTION(Error, load(bill));
        QVERIFY_THROWS_EXCEPTION(Error, load(QString(R"("EDkPatientArticle": [{"EDkPatientArticleID": %1, "EDkBillID": 5}])")
                                                 .arg(dk->GetPatientArticles(anna, ours).Int("EDkPatientArticleID"))));
        Recordset deleted = dk->GetBill(anna, ours);
        DeleteAllRecords(deleted);
        dk->SaveBill(anna, deleted, {});
        QCOMPARE(load(bill), 1);
        QCOMPARE(dk->GetBill(anna, ours).Int("PatientID"), 515);
    }

    void receiptsAndInvoicesCountOnWhenTheirFileIsLoadedAgain()
    {
        SampleClinic clinic;
        for (const auto &[last, counted] : {std::pair(50, "50 50 50 50"), {20, "50 50 50 50"}, {70, "70 70 70 70"}}) {
            LoadFiles(clinic.server, clinic.store, {File(qPrintable(QString(R"({"rows": {
                "EcModule": [{"EcModuleID": 1, "LastNumber": %1}],
                "EDkAgreement": [{"AgreementID": 1, "LastInvoiceNr": %1}],
                "SickLeaveLvSequence": [{"UnitID": 3, "SequenceYear": 2024, "LastSequence": %1}],
                "TalonSerie": [{"Serie": "00", "LastNumber": %1, "UnitID": 3}]}})").arg(last)))});
            QCOMPARE(clinic.Value("SELECT (SELECT LastNumber FROM EcModule WHERE EcModuleID = 1) || ' ' || (SELECT LastInvoiceNr FROM EDkAgreement WHERE AgreementID = 1)"
                                  "|| ' ' || (SELECT LastSequence FROM SickLeaveLvSequence WHERE UnitID = 3) || ' ' || (SELECT LastNumber FROM TalonSerie WHERE UnitID = 3)")
                         .toString(), counted);
        }
    }

    void aRecordIsNotLeftOpenThatItsFileMakesPrivate()
    {
        SampleClinic clinic;
        const auto load = [&](const QStringList &marks) {
            QStringList records;
            for (const QString &mark : marks)
                records << R"({"id": 77, "class": 160, "patient": 514, "casebook": 7, "unit": 3, "user": 12, "fields": {"DataDate": "2024-05-02", "Name": "First", "Private": )"
                           + mark + "}}";
            return Load(clinic, records);
        };
        QCOMPARE(load({"false"}), "");
        QVERIFY(load({"true"}).contains("is not private"));
        CoJournal::CreateRemote("localhost")->SetPrivate(clinic.Login("anna"), {DataRowID(77)}, true);
        QCOMPARE(load({"true"}), "");
        CoJournal::CreateRemote("localhost")->SetPrivate(clinic.Login("anna"), {DataRowID(77)}, false);
        QCOMPARE(load({"true"}), "");           // opened on purpose
    }

    void theSampleRecordsLoadedAgainChangeNothing()
    {
        SampleClinic clinic;
        const auto versions = [&] { return clinic.Value("SELECT COUNT(*) FROM DataRowVersion").toInt(); };
        const int before = versions();
        const QDir folder(ResourceFile("sample"));
        for (const QString &name : folder.entryList({"*.json"}, QDir::Files, QDir::Name)) {
            QFile file(folder.filePath(name));
            QVERIFY(file.open(QFile::ReadOnly));
            const QJsonValue records = QJsonDocument::fromJson(file.readAll().replace("\"@", "\"@" + folder.path().toUtf8() + '/'))["records"];
            if (!name.endsWith("-history.json") && !records.toArray().isEmpty())
                LoadFiles(clinic.server, clinic.store, {File(QJsonDocument(QJsonObject{{"records", records}}).toJson())});
        }
        QCOMPARE(versions(), before);
    }

    void numbersOfAFileAreNeverGivenAgain()
    {
        SampleClinic clinic;
        const QString file = File(R"({"rows": {"Unit": [{"UnitID": 10000, "Name": "First"}, {"Name": "Second"}]}, "records": [
            {"id": 10001, "class": 0, "patient": 514, "casebook": 7, "unit": 3, "user": 12, "fields": {"DataDate": "2024-05-02"}}]})");
        const QString before = QDir::currentPath();
        const auto back = qScopeGuard([&] { QDir::setCurrent(before); });
        QDir::setCurrent(folder_.filePath(".."));
        LoadFiles(clinic.server, clinic.store, {QDir::current().relativeFilePath(file)});        // with a folder in its name
        QCOMPARE(clinic.Value("SELECT Name FROM Unit WHERE UnitID = 10000").toString(), "First");
        SetNow(DateTime(QDate(2024, 6, 15)));
        QVERIFY(clinic.Add(rcSkeleton, {{"Name", "Next"}}).value > 10001);
    }

    void aRecordIsDiscontinuedInTheFile()
    {
        SampleClinic clinic;
        LoadFiles(clinic.server, clinic.store, {File(R"({"records": [
            {"id": 77, "class": 30, "patient": 514, "casebook": 7, "unit": 3, "user": 12, "fields": {"DataDate": "2024-05-02", "Text": "Nuts"},
             "discontinued": {"date": "2024-06-03", "comment": "Tested", "user": 14}},
            {"id": 78, "class": 30, "patient": 514, "casebook": 7, "unit": 3, "user": 12, "fields": {"DataDate": "2024-05-02", "Text": "Egg", "Comment": "Rash"},
             "discontinued": {"date": "2024-06-04"}}]})")});
        SetNow(DateTime(QDate(2024, 6, 15)));
        for (const auto &[id, day, by, comment] : {std::tuple(77, 3, 100101, "Tested"), {78, 4, 100012, "Rash"}}) {
            const Recordset row = clinic.Load(rcWarning, DataRowID(id));
            QVERIFY(!row.IsNull("CancelDataRowID"));
            QCOMPARE(row.Date("CanceledDate"), DateTime(QDate(2024, 6, day)));
            QCOMPARE(row.Int("CanceledBy"), by);
            QCOMPARE(row.Text("Comment"), comment);
        }
    }

    // Whoever has only logged in so far can have his name corrected.
    void aNameStandsWhereverItIsNamed()
    {
        SampleClinic clinic;
        const QString rename = R"({"rows": {"UserData": [{"UserDataID": 100600, "UserID": 12, "Name": "%1", "Title": "Läkare"}]}})";
        const auto named = [&](const char *name) {
            try {
                LoadFiles(clinic.server, clinic.store, {File(rename.arg(name).toUtf8())});
            } catch (const Error &error) {
                return error.Text();
            }
            return QString();
        };
        QCOMPARE(named("Anna Ek"), "");
        clinic.Run("UPDATE Session SET UserDataID = 100600");
        QCOMPARE(named("Anna Eek"), "");
        for (const auto &[table, column] : {std::pair("LabOrder", "ReferredBy"), {"UnitAccessLog", "CreatedBy"}, {"PrintoutLog", "CreatedBy"}}) {
            clinic.Run(QString("UPDATE %1 SET %2 = 100600%3").arg(table, column, Store::allRows));
            QVERIFY2(named("Anna Ek").contains(table), table);
            clinic.Run(QString("UPDATE %1 SET %2 = 100012%3").arg(table, column, Store::allRows));
        }
        QCOMPARE(named("Anna Ek"), "");
    }

    void aFaultyFileChangesNothing_data()
    {
        QTest::addColumn<QByteArray>("text");
        QTest::addColumn<QString>("reason");
        QTest::newRow("no JSON") << QByteArray("{\"rows\": {\n  \"Unit\": [}}") << "line 2";
        QTest::newRow("table") << QByteArray(R"({"rows": {"Units": [{"UnitID": 3}]}})") << "Units 1: No such table";
        QTest::newRow("column") << QByteArray(R"({"rows": {"Unit": [{"UnitID": 3, "Name": "X"}, {"UnitID": 4, "Nam": "Y"}]}})") << "Unit 2: No column Nam";
        QTest::newRow("nothing in a row") << QByteArray(R"({"rows": {"UserUnit": [{}]}})") << "UserUnit 1: An empty row";
        QTest::newRow("date") << QByteArray(R"({"rows": {"Patient": [{"PatientID": 512, "BirthDate": "=2022-13-01"}]}})") << "No date";
        for (const char *const amount : {R"("125,50")", R"("1 250")", R"("gratis")", R"("")"})
            QTest::newRow(amount) << R"({"rows": {"EcItem": [{"EcItemID": 3, "Fee": "125.50"}, {"EcItemID": 3, "Fee": )" + QByteArray(amount) + "}]}}"
                                  << "EcItem 2: Fee: No number";
        QTest::newRow("key") << QByteArray(R"({"rows": {"Unit": [{"UnitID": "fel", "Name": "X"}]}})") << "Unit 1: UnitID: No number: fel";
        QTest::newRow("part of a number") << QByteArray(R"({"rows": {"Unit": [{"UnitID": 2.5, "Name": "X"}]}})") << "No number: 2.5";
        QTest::newRow("tick") << QByteArray(R"({"rows": {"UserAccount": [{"UserID": 12, "Active": "nej"}]}})") << "Active: Neither true nor false: nej";
        QTest::newRow("number as a text") << QByteArray(R"({"rows": {"UserAccount": [{"UserID": "12", "LoginName": "nina", "Password": "x"}]}})") << "that of anna";
        QTest::newRow("what is not there") << QByteArray(R"({"rows": {"UserUnit": [{"UserID": 12, "UnitID": 4}, {"UserID": 12, "UnitID": 99}]}})")
                                           << "UserUnit 2: UnitID: No row of Unit has the number 99";
        QTest::newRow("nobody's record") << QByteArray(R"({"records": [{"id": 5, "class": 0, "patient": 99, "casebook": 7, "unit": 3, "user": 12, "fields": {"DataDate": "2024-05-02"}}]})")
                                         << "records 1: PatientID: No row of Patient has the number 99";
        QTest::newRow("claimed or not") << QByteArray(R"({"rows": {"EDkBill": [{"PatientID": 4711, "AgreementID": 1, "Responsible": 100012, "Closed": "=2020-01-03"}]}})")
                                        << "EDkBill 1: This bill is completed";
        const auto patient = [](const char *fields) { return R"({"rows": {"Patient": [{)" + QByteArray(fields) + "}]}}"; };
        QTest::newRow("another patient") << patient(R"("PatientID": 512, "Name": "Holm, Per", "CodeNumber": "20130512-T018")") << "is that of Ek, Lisa";
        QTest::newRow("without number") << patient(R"("PatientID": 512, "Name": "Holm, Per", "CodeNumber": "", "BirthDate": "=2022-11-20")") << "is that of Ek, Lisa";
        QTest::newRow("born on another day") << patient(R"("PatientID": 519, "Name": "Persson, Karl", "BirthDate": "=1952-06-30")") << "is that of Persson, Karl";
        QTest::newRow("a twin") << patient(R"("PatientID": 519, "Name": "Persson, Bo", "BirthDate": "=1951-06-30")") << "is that of Persson, Karl";
        QTest::newRow("in small letters") << QByteArray(R"({"rows": {"patient": [{"patientid": 512, "name": "Holm, Per", "codenumber": "20130512-T018"}]}})") << "is that of Ek, Lisa";
        QTest::newRow("linked to another") << patient(R"("PatientID": 516, "MasterPatientID": 518)") << "may be another person than Lund, Olle";
        QTest::newRow("linked to a twin") << patient(R"("PatientID": 520, "MasterPatientID": 521)") << "may be another person than Alm, Rita";
        QTest::newRow("linked to his father") << patient(R"("PatientID": 4711, "MasterPatientID": 4712)") << "may be another person than Holm, Per Erik";
        QTest::newRow("linked to nobody") << patient(R"("PatientID": 4711, "MasterPatientID": 99999)") << "MasterPatientID: No row of Patient has the number 99999";
        QTest::newRow("linked to itself") << patient(R"("PatientID": 515, "MasterPatientID": 515)") << "Patient 1: MasterPatientID: Masterpatient cant";
        QTest::newRow("linked to a double") << patient(R"("Name": "Persson, Karl", "BirthDate": "=1951-06-30", "MasterPatientID": 519)") << "MasterPatientID: Masterpatient cant";
        QTest::newRow("a double with a double") << patient(R"("PatientID": 516, "MasterPatientID": 600000}, {"PatientID": 600000, "Name": "Persson, Karl", "BirthDate": "=1951-06-30")")
                                             << "MasterPatientID: Childpatient cant";
        QTest::newRow("only a name") << patient(R"("PatientID": 512, "Name": "Holm, Per")") << "is that of Ek, Lisa";
        QTest::newRow("number of another") << patient(R"("Name": "Holm, Per", "CodeNumber": "20130512-t011")") << "PatientID 4711";
        QTest::newRow("twice in the file") << patient(R"("Name": "A", "CodeNumber": "R000999"}, {"Name": "B", "CodeNumber": "r000999")") << "Patient 2: The identity number R000999";
        QTest::newRow("named as another") << patient(R"("PatientID": 512, "Name": "Holm, Per", "CodeNumber": "20221120-T022")") << "is that of Ek, Lisa";
        QTest::newRow("registered twice") << patient(R"("Name": "PERSSON KARL", "BirthDate": "=1951-06-30")") << "has the PatientID 516 already";
        QTest::newRow("nobody's birth date") << patient(R"("Name": "Ö, Örjan", "BirthDate": null)") << "needs a BirthDate";
        for (const char *const name : {" ", ", ", "-"})
            QTest::addRow("nobody's name \"%s\"", name) << patient(qPrintable(QString(R"("Name": "%1", "CodeNumber": "20130512-T033")").arg(name))) << "needs a Name";
        QTest::newRow("no number") << patient(R"("Name": "Holm, Per", "CodeNumber": "20131512-T011")") << "No CodeNumberType knows";
        QTest::newRow("only searched by") << patient(R"("Name": "Holm, Per", "CodeNumber": "G12345")") << "No CodeNumberType knows";
        QTest::newRow("name of who has signed") << QByteArray(R"({"rows": {"UserData": [{"UserDataID": 100012, "Name": "Anna Ek"}]}})") << "with the name Anna Berg";
        QTest::newRow("title of who has signed") << QByteArray(R"({"rows": {"UserData": [{"UserDataID": 100012, "Title": "Sköterska"}]}})") << "with the name Anna Berg";
        QTest::newRow("a colleague's account") << QByteArray(R"({"rows": {"UserAccount": [{"UserID": 12, "LoginName": "nina", "Password": "x"}]}})") << "that of anna";
        QTest::newRow("a colleague's name") << QByteArray(R"({"rows": {"UserData": [{"UserDataID": 100012, "UserID": 20, "Name": "Nina"}]}})") << "that of Anna Berg";
        QTest::newRow("signs as a colleague") << QByteArray(R"({"rows": {"UserAccount": [{"UserID": 12, "UserDataID": 100101}]}})") << "UserAccount 1: ";
        QTest::newRow("name of a colleague") << QByteArray(R"({"rows": {"UserAccount": [{"UserID": 12, "UserDataID": 100500}],
            "UserData": [{"UserDataID": 100500, "UserID": 14, "Name": "Anna Ek"}]}})") << "UserAccount 1: ";
        const auto note = [](const char *which) { return R"({"records": [{"unit": 3, "user": 12, "fields": {"DataDate": "2024-05-02"}, )" + QByteArray(which) + "}]}"; };
        QTest::newRow("no id") << note(R"("class": 50, "patient": 4711, "casebook": 7)") << "needs an id";
        QTest::newRow("another's id") << note(R"("id": 704, "class": 50, "patient": 512, "casebook": 7)") << "another patient";
        QTest::newRow("other casebook") << note(R"("id": 704, "class": 50, "patient": 4711, "casebook": 9)") << "another patient";
        QTest::newRow("other class") << note(R"("id": 704, "class": 0, "patient": 4711, "casebook": 7)") << "another patient";
        for (const char *const zone : {"Europe/Kopenhagen", "Copenhagen"})        // the second would be Greenwich without a word
            QTest::newRow(zone) << QString(R"({"rows": {"SystemSetting": [{"Name": "Clinic", "Setting": "TimeZone=%1"}]}})").arg(zone).toUtf8()
                                << QString("SystemSetting 1: No country has the time zone \"%1\"").arg(zone);
        QTest::newRow("no frame") << QByteArray(R"({"UserID": 12, "Active": false})") << "There is no row in this file";
        QTest::newRow("half a frame") << QByteArray(R"({"UserAccount": [{"UserID": 12, "Active": false}]})") << "There is no row in this file";
        QTest::newRow("nobody's account") << QByteArray(R"({"rows": {"UserAccount": [{"UserID": 99, "Active": false}]}})") << "Nobody has the UserID 99";
        QTest::newRow("login name") << QByteArray(R"({"rows": {"UserAccount": [{"UserID": 99, "LoginName": "Anna", "Password": "x"}]}})") << "The login name Anna is taken";
        QTest::newRow("module") << QByteArray(R"({"rows": {"UserModule": [{"UserID": 12, "ModuleID": 99}]}})") << "There is no module 99";
        QTest::newRow("setting") << QByteArray(R"({"rows": {"SystemSetting": [{"Name": "server", "Setting": "PasswordDays=90"}]}})") << "There is no setting server";
        QTest::newRow("line of a setting") << QByteArray(R"({"rows": {"SystemSetting": [{"Name": "Server", "Setting": "Sample=1\nPasswordDay=90"}]}})")
                                           << "The setting Server has no PasswordDay";
        QTest::newRow("minutes") << QByteArray(R"({"rows": {"SystemSetting": [{"Name": "Server", "Setting": "SessionMinutes=15 min"}]}})")
                                 << "SessionMinutes is a number, not 15 min";
        QTest::newRow("real over sample") << QByteArray(R"({"rows": {"SystemSetting": [{"Name": "Server", "Setting": "SessionMinutes=5"}]}})") << "sample clinic";
        QTest::newRow("record") << QByteArray(R"({"records": [{"id": 5, "class": 0, "patient": 512, "casebook": 11, "unit": 3, "user": 12, "fields": {"DataDate": "2024-05-02"}}]})")
                                << "records 1: User does not have write access";
    }
    void aFaultyFileChangesNothing()
    {
        QFETCH(QByteArray, text);
        QFETCH(QString, reason);
        SampleClinic clinic;
        QString told;
        try {
            LoadFiles(clinic.server, clinic.store, {File(text)});
        } catch (const Error &e) {
            told = e.Text();
        }
        QVERIFY2(told.contains(reason), qPrintable(told));
        SetNow(DateTime(QDate(2024, 6, 15)));
        QCOMPARE(CoEditPatient::CreateRemote("localhost")->GetUnits(clinic.Login("anna")).Text("Name"), "Norra enheten");
    }

    void allFaultsAreToldAtOnce()
    {
        SampleClinic clinic;
        try {
            LoadFiles(clinic.server, clinic.store, {File(R"({"rows": {
                "Unit": [{"UnitID": 90, "Nam": "X"}, {"UnitID": 3, "City": "Nystad"}, {"UnitID": 91, "Nam": "Y"}],
                "UserUnit": [{"UserID": 12, "UnitID": 90}, {"UserID": 12, "UnitID": 99}]}, "records": [
                {"id": 77, "class": 30, "patient": 4711, "casebook": 7, "unit": 3, "user": 12, "fields": {"DataDate": "now"}, "discontinued": {"date": "2024-06-03"}},
                {"id": 77, "class": 30, "patient": 4711, "casebook": 7, "unit": 3, "user": 12, "fields": {"DataDate": "2024-05-02"}}]})")});
            QFAIL("loaded");
        } catch (const Error &e) {
            const QStringList faults = e.Text().split('\n');
            QCOMPARE(faults.size(), 4);         // what follows from a faulty row is none of its own
            for (const auto &[fault, place] : {std::pair(0, "Unit 1"), {1, "Unit 3"}, {2, "records 1"}, {3, "UserUnit 2"}})
                QVERIFY2(faults[fault].contains(place), qPrintable(e.Text()));
        }
        QVERIFY(clinic.Value("SELECT City FROM Unit WHERE UnitID = 3") != "Nystad");
    }

    void theSampleMovesByWholeWeeksAndOnlyOnce()
    {
        const QString file = folder_.filePath("moved.db");
        Server server;
        const std::unique_ptr<Store> store = Store::OpenFile(file, server.Tables());
        const auto value = [&](const char *select) {
            store->Begin(false);
            const QVariant found = store->Value(select);
            store->Rollback();
            return found.toString().left(10);
        };
        SetNow(DateTime(QDate(2026, 3, 4)));        // a Wednesday
        LoadSample(server, *store, SampleDates::Moved);
        QCOMPARE(value("SELECT MAX(Created) FROM RecentPatient"), "2026-02-27");            // Friday, as 14 June 2024
        QCOMPARE(value("SELECT BirthDate FROM Patient WHERE PatientID = 4711"), "2013-05-12");
        store->Begin(true);
        store->Run("UPDATE Unit SET Name = 'Ours' WHERE UnitID = 3");
        store->Commit();
        LoadSample(server, *store, SampleDates::Moved);
        QCOMPARE(value("SELECT Name FROM Unit WHERE UnitID = 3"), "Ours");
    }
};

TEST_CLASS(TestLoader)
#include "loader.moc"
