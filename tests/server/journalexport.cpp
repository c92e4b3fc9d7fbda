#include "core/base/compress.h"
#include "core/facade/communication.h"
#include "core/facade/drfacade.h"
#include "core/facade/journalexport.h"
#include "core/facade/prescriptions/prescsv.h"
#include "core/facade/timeserie.h"
#include "core/facade/warning.h"
#include "formats/messages/zrkmessage.h"
#include "tests/support/clinic/sampleclinic.h"
#include "tests/support/run/run.h"
#include "tests/support/sentcasebook.h"

namespace {
const PatientID per(4711);
const CaseBookID general(7), ofChildren(9);
constexpr char allModules[] = "<i>3</i><i>5</i><i>6</i><i>2</i><i>20</i><i>22</i><i>24</i><i></i>";

// It names another store, or its records would be known where it is filed.
QString Copy(SampleClinic &clinic, const Ticket &ticket, const char *modules, PatientID patient = per, bool withPrivate = false, CaseBookID caseBook = general,
             const char *store = "{Here}")
{
    const int message = CoJournalExport::CreateRemote("localhost")->SendCaseBook(ticket, caseBook, patient, modules, AddressID(5), -1,
                                                                                 UnitID(3), {}, withPrivate);
    return SentCaseBook(clinic, message).replace(QRegularExpression(" Store=\"[^\"]*\""), QString(" Store=\"%1\"").arg(store));
}

int Import(const Ticket &ticket, const QString &text, int patient = -1, const char *sender = "BVC Söder", int unit = 3, CaseBookID caseBook = ofChildren,
           int message = 0)
{
    return ErrorOf([&] { CoJournalExport::CreateRemote("localhost")->ImportCasebook(ticket, text, UnitID(unit), caseBook, PatientID(patient), sender, message); });
}

// A class with a sound of its own, and pages that are numbered by their pictures and speak of other records.
constexpr Table sketchTables[] = {{"SketchSound", {Key(Int("SketchSoundID")), Ref(Int("DataRowID"), "DataRow"), Blob("Audio")}},
                                  {"SketchPicture", {Key(Int("SketchPictureID")), Text("Name", 50), Bool("Active"), Blob("Image")}}};
constexpr TableColumn sketchColumns[] = {Text("Name", 50), Bool("Done"), Carried(OrNull(Int("SoundID")), "SketchSound")};
constexpr TableColumn pageColumns[] = {Ref(Int("AboutDataRowID"), "DataRow"), CarriedPicture(OrNull(Int("StampID")), "SketchPicture")};
constexpr ChildTable pages[] = {{.name = "SketchPage", .key = "PictureID", .columns = pageColumns, .firstID = 0, .keyPicture = "SketchPicture"}};
constexpr RecordClass sketch{.number = 990, .table = "Sketch", .columns = sketchColumns, .children = pages,
                             .importing = [](Recordset &row) { row.Set("Done", true); }};
}

class TestJournalExport : public QObject {
    Q_OBJECT

private slots:
    void itIsSentAndLogged()
    {
        SampleClinic clinic;
        const auto server = CoJournalExport::CreateRemote("localhost");
        clinic.Run("DELETE FROM UserModule WHERE ModuleID = 22");
        const Ticket anna = clinic.Login("anna"), olof = clinic.Login("olof");
        const auto send = [&](const Ticket &ticket, int address, int caseBook, int unit) {
            return ErrorOf([&] { server->SendCaseBook(ticket, CaseBookID(caseBook), per, allModules, AddressID(address), -1, UnitID(unit), "Flyttar"); });
        };
        QCOMPARE(send(anna, 5, 11, 3), 15);
        QCOMPARE(send(anna, 2, 7, 3), 154);
        QCOMPARE(send(anna, 4, 7, 3), 153);
        QCOMPARE(send(anna, 5, 7, 3), -1);
        QCOMPARE(clinic.Value("SELECT ExportedTo FROM CasebookExport WHERE PatientID = 4711 AND Comment = 'Flyttar'").toString(), "BVC Norr");
        const QString text = SentCaseBook(clinic, clinic.Value("SELECT MAX(MsgOutID) FROM MessageOut").toInt());
        QVERIFY2(text.contains("Hosta sedan tv&#229; veckor.") && text.contains("Owner=\"Bo Strand\"") && text.contains(">Bes&#246;k<"), qPrintable(text));
        QVERIFY(std::ranges::all_of(text, [](QChar sign) { return sign < QChar(128); }));

        // Who may not use a module gives away nothing of it.
        QCOMPARE(send(olof, 5, 7, 4), -1);
        QVERIFY(!SentCaseBook(clinic, clinic.Value("SELECT MAX(MsgOutID) FROM MessageOut").toInt()).contains("Class=\"220\""));
    }

    void paperGetsWhatMayLeaveAndIsLogged()
    {
        SampleClinic clinic;
        const auto server = CoJournalExport::CreateRemote("localhost");
        clinic.Run("DELETE FROM UserModule WHERE ModuleID = 22");
        const Ticket anna = clinic.Login("anna"), olof = clinic.Login("olof");
        const QHash<int, QString> names{{clinic.Add(30, {{"Text", "Nickel"}}).value, "plain"},
                                        {clinic.Add(30, {{"Text", "Latex"}, {"Private", true}}).value, "private"},
                                        {clinic.Add(30, {{"Text", "Jod"}, {"Draft", true}}).value, "draft"},
                                        {clinic.Add(30, {{"Text", "Gräs"}}, 4711, 9).value, "other casebook"},
                                        {clinic.Add(30, {{"Text", "Ägg"}}, 512).value, "other patient"},
                                        {clinic.Add(220, {{"Name", "Astma"}, {"IssueType", 0}}).value, "issue"}};
        const DataRowID deleted = clinic.Add(30, {{"Text", "Fel"}});
        clinic.Run("UPDATE DataRow SET Deleted = 1 WHERE DataRowID = ?", {deleted});
        const auto print = [&](const Ticket &ticket, const QList<PatientID> &patients, const char *modules, const QList<PatientID> &withPrivate) {
            QStringList found;
            for (Recordset rows = server->PrintCaseBooks(ticket, general, patients, modules, "Skolan", "Papper", withPrivate); !rows.Eof(); rows.Next())
                if (const int id = rows.Int("DataRowID"); names.contains(id) || id == deleted.value)
                    found << names.value(id, "deleted");
            return found.join(", ");
        };
        QCOMPARE(print(anna, {per}, allModules, {per}), "plain, private, issue");
        QCOMPARE(print(anna, {per, PatientID(512)}, "<i>3</i>", {PatientID(512)}), "plain, other patient");
        QCOMPARE(print(olof, {per}, allModules, {per}), "plain");
        QCOMPARE(ErrorOf([&] { server->PrintCaseBooks(anna, CaseBookID(11), {per}, allModules, "Skolan", "Papper", {}); }), 15);
        QCOMPARE(clinic.Value("SELECT COUNT(*) FROM CasebookExport WHERE ExportedTo = 'Skolan' AND Comment = 'Papper'").toInt(), 4);

        // Registered twice: his warnings and doses go along, whichever number they were written for.
        clinic.Run("UPDATE Patient SET MasterPatientID = 4711 WHERE PatientID = 512");
        const Recordset rows = server->PrintCaseBooks(anna, general, {per}, "<i>3</i>", "Skolan", {}, {});
        for (int row = 0; row < rows.RowCount(); ++row)
            QCOMPARE(rows.ValueAt(row, 0).toInt(), per.value);
        QCOMPARE(print(anna, {per}, "<i>3</i>", {}), "plain, other patient");
        QCOMPARE(print(anna, {per, PatientID(512)}, "<i>3</i>", {}), "plain, plain, other patient, other patient");
        clinic.Add(rcVaccination, {{"Name", "MPR-vaccin"}}, 512);
        const QString copy = Copy(clinic, anna, "<i>3</i><i>18</i>");
        QVERIFY2(copy.contains("&#196;gg") && copy.contains("MPR-vaccin"), qPrintable(copy));
    }

    // Whoever finds no allergy in the copy must know that there may be one. Paper says so too, but of private ones.
    void aCopyWithoutTheWarningsSaysThatSomethingIsMissing()
    {
        SampleClinic clinic;
        const Ticket anna = clinic.Login("anna");
        QByteArray all;
        for (int module = 1; module < 200; ++module)
            all += "<i>" + QByteArray::number(module) + "</i>";
        const auto saysSo = [&](const char *modules, bool withPrivate = false) {
            return Copy(clinic, anna, modules, per, withPrivate).contains("Some records are filtered out");
        };
        const auto paperSaysSo = [&] { return CoJournalExport::CreateRemote("localhost")->LeavesRecordsOut(anna, general, per, all); };
        clinic.Run("UPDATE DataRow SET Deleted = 1 WHERE Private = 1");
        QVERIFY(!saysSo(all) && saysSo("<i>5</i>"));
        const DataRowID hidden = clinic.Add(rcWarning, {{"Text", "Latex"}, {"Private", true}});
        QVERIFY(saysSo(all) && !saysSo(all, true));
        clinic.Run("UPDATE DataRow SET UnitID = 4, OwnerID = 18 WHERE DataRowID = ?", {hidden});
        QVERIFY(saysSo(all, true) && !paperSaysSo());           // which an employer may read
        clinic.Run("UPDATE DataRow SET Deleted = 1 WHERE DataRowID = ?", {hidden});
        for (const auto &[type, field] : {std::pair(rcWarning, "Text"), {rcAttention, "Text"}, {rcPrescSV, "Name"}, {rcPrescDk, "Name"}, {rcPresc, "Name"}}) {
            const DataRowID elsewhere = clinic.Add(type, {{field, "Warprov"}}, 4711, 9);
            QVERIFY2(saysSo(all) && paperSaysSo(), clinic.Value("SELECT RecordClass FROM DataRow WHERE DataRowID = ?", {elsewhere}).toByteArray());
            clinic.Run("UPDATE DataRow SET Deleted = 1 WHERE DataRowID = ?", {elsewhere});
        }
    }

    void whatArrivesIsWhatWasSent()
    {
        SampleClinic clinic;
        const auto server = CoJournalExport::CreateRemote("localhost");
        const Ticket anna = clinic.Login("anna");
        const DataRowID issue = clinic.Add(220, {{"Name", "Pollenastma"}, {"IssueType", 0}});
        clinic.Add(240, {{"Comment", "Motion\r\n\"varje\" dag & <lugnt>"}, {"HealthIssuesDataRowID", issue.value}});
        const DataRowID ended = clinic.Add(30, {{"Text", "Nickel" + QString(194, '!')}});
        CoWarning::CreateRemote("localhost")->CancelWarning(anna, ended, 1, UserID(12), DateTime(QDate(2024, 5, 2)), "Test utan utslag");
        clinic.Add(rcStatusCheck, {{"SectionID", 16002}, {"SectionName", "Sårkontroll"}});
        const int message = server->SendCaseBook(anna, general, per, allModules, AddressID(5), 2, UnitID(3), {});
        const QString text = SentCaseBook(clinic, message);

        // Elsewhere the numbers mean something else, two terms are not known, and nobody else has the patient's number.
        clinic.Run("UPDATE StoreName SET Store = '{There}'");
        clinic.Run("UPDATE Term SET TermName = 'Mottagning' WHERE TermID IN (1201, 16002)");
        const int before = clinic.Value("SELECT MAX(DataRowID) FROM DataRow").toInt();
        server->ImportCasebook(anna, text, UnitID(3), ofChildren, PatientID(-1), "BVC Söder");
        const auto count = [&](const char *what, int caseBook) {
            return clinic.Value(QString("SELECT COUNT(*) FROM DataRow r JOIN DataRowVersion v ON v.DataRowID = r.DataRowID AND v.Version = r.LastVersion WHERE r.PatientID = 4711 "
                                        "AND r.Deleted = 0 AND r.CancelsDataRowID IS NULL AND r.RecordClass IN (20, 30, 50, 60, 200, 220, 240) AND r.JournalTypeID = ? AND %1").arg(what), {caseBook}).toInt();
        };
        QCOMPARE(count(QString("r.DataRowID > %1").arg(before).toLatin1(), 9), text.count("<Record "));
        QCOMPARE(count(QString("r.DataRowID > %1 AND (v.SignedBy IS NOT NULL OR v.OwnedBy <> 100012)").arg(before).toLatin1(), 9), 0);
        const auto newest = [&](const char *table, const char *field, const char *where) {
            return clinic.Value(QString("SELECT %1 FROM %2 WHERE DataRowID > %3 AND %4").arg(field, table).arg(before).arg(where)).toString();
        };
        QCOMPARE(newest("Contact", "Comment", "Name = 'Telefon' AND TermID = 1202"), "Mamman ringer: febern är borta.\r\nHan går till skolan i morgon.");
        QCOMPARE(newest("Contact c JOIN Term t ON t.TermID = c.TermID", "t.TermName", "c.Name = 'Besök'"), "Besök");
        QCOMPARE(newest("MedicalAdvice", "Comment", "1 = 1"), "Motion\r\n\"varje\" dag & <lugnt>");
        QCOMPARE(newest("MedicalAdvice", "HealthIssuesDataRowID", "1 = 1"), newest("HealthIssue", "DataRowID", "Name = 'Pollenastma'"));
        QCOMPARE(newest("Warning", "Comment", "Text LIKE 'Nickel%' AND LENGTH(Text) = 200 ORDER BY Version DESC"), "Test utan utslag");
        QCOMPARE(newest("DataRow", "CanceledDate", "RecordClass = 30 AND CanceledDate IS NOT NULL").left(10), "2024-05-02");
        QCOMPARE(clinic.Value("SELECT ImportedFrom FROM CasebookImport WHERE PatientID = 4711 AND JournalTypeID = 9").toString(), "BVC Söder");

        // Keywords keep their places below each other.
        server->ImportCasebook(anna, Copy(clinic, anna, "<i>5</i>", PatientID(601)), UnitID(3), ofChildren, PatientID(-1), "X");
        QCOMPARE(clinic.Value("SELECT k.TermValue FROM CaseBookMemoKeyword k JOIN DataRow r ON r.DataRowID = k.DataRowID WHERE r.PatientID = 601 AND r.JournalTypeID = 9 "
                              "AND k.ParentCBMKeyID = 1").toString(), "Lätt");
    }

    void privateEntriesLeaveOnlyWhenAskedFor()
    {
        SampleClinic clinic;
        const Ticket anna = clinic.Login("anna");
        clinic.Add(rcWarning, {{"Text", "Open one"}});
        clinic.Add(rcWarning, {{"Text", "Own private"}, {"Private", true}});
        clinic.Add(rcWarning, {{"Text", "A draft"}, {"Draft", true}});
        const DataRowID others = clinic.Add(rcWarning, {{"Text", "Of the other unit"}, {"Private", true}});
        clinic.Run("UPDATE DataRow SET UnitID = 4, OwnerID = 18 WHERE DataRowID = ?", {others});
        clinic.Run("INSERT INTO UnitView (SessionID, PatientID, JournalTypeID, UnitID, Private) SELECT SessionID, 4711, 7, 4, 1 FROM Session");
        QVERIFY(CoWarning::CreateRemote("localhost")->GetLatestWarnings(anna, per, general, 0).Locate("DataRowID", others));

        QCOMPARE(CoJournalExport::CreateRemote("localhost")->CountPrivateEntries(anna, general, per, "<i>3</i>"), 1);
        for (const bool withPrivate : {false, true}) {
            const QString text = Copy(clinic, anna, "<i>3</i>", per, withPrivate);
            QVERIFY(text.contains("Open one") && !text.contains("A draft") && !text.contains("Of the other unit"));
            QCOMPARE(text.contains("Own private"), withPrivate);
        }
    }

    // Somebody goes on writing in a completed record: the copy has what was completed, and the paper says that it is a draft.
    void aCompletedRecordIsNotMissingWhileItIsWrittenOn()
    {
        SampleClinic clinic;
        const Ticket anna = clinic.Login("anna");
        const DataRowID id = clinic.Add(rcWarning, {{"Text", "Latex"}});
        Recordset row = clinic.Load(rcWarning, id);
        row.Edit();
        row.Set("Text", "Latex och jo");
        row.Set("Draft", true);
        row.Post();
        CreateDataRowFacade(clinic.server.Class(rcWarning).classID, "localhost")->SaveDataRows(anna, row);
        const QString text = Copy(clinic, anna, "<i>3</i>");
        QVERIFY2(text.contains(">Latex<") && !text.contains("och jo"), qPrintable(text));
        Recordset printed = CoJournalExport::CreateRemote("localhost")->PrintCaseBooks(anna, general, {per}, "<i>3</i>", "Skolan", {}, {});
        QVERIFY(printed.Locate("DataRowID", id) && printed.Bool("Draft"));
    }

    void entriesThatArePrivateToAnotherUnitStay()
    {
        SampleClinic clinic;
        const Ticket anna = clinic.Login("anna");
        clinic.Add(rcWarning, {{"Text", "Our own"}});
        const DataRowID others = clinic.Add(rcWarning, {{"Text", "Of the other unit"}});
        clinic.Run("UPDATE DataRow SET UnitID = 4, OwnerID = 18 WHERE DataRowID = ?", {others});
        QVERIFY(Copy(clinic, anna, "<i>3</i>").contains("Of the other unit"));

        clinic.Run("UPDATE JournalType SET UnitPrivate = 1 WHERE JournalTypeID = 7");
        clinic.Run("INSERT INTO UnitView (SessionID, PatientID, JournalTypeID, UnitID, Private) SELECT SessionID, 4711, 7, 4, 0 FROM Session");
        QVERIFY(CoWarning::CreateRemote("localhost")->GetLatestWarnings(anna, per, general, 0).Locate("DataRowID", others));
        const QString text = Copy(clinic, anna, "<i>3</i>", per, true);
        QVERIFY(text.contains("Our own") && !text.contains("Of the other unit"));
    }

    void theSendersCorrectionsArrive()
    {
        SampleClinic clinic;
        const Ticket anna = clinic.Login("anna");
        const auto import = [&](int version, const char *text, const char *more = "") {
            QCOMPARE(Import(anna, QString("<CaseBook><Patient><Name>Holm, Per</Name><CodeNumber>20130512-T011</CodeNumber></Patient>"
                                          "<Record ID='5' Class='30' Unit='BVC' Owner='Eva' DataDate='2024-01-02T00:00:00' Version='%1' %2>%3</Record></CaseBook>")
                                      .arg(QString::number(version), more, text)), -1);
        };
        const auto filed = [&] {
            QStringList found;
            const char *const next = "SELECT MIN(DataRowID) FROM DataRowOrigin WHERE DataRowID > ?";
            for (DataRowID id; (id = DataRowID(clinic.Value(next, {id.value}).toInt()));) {
                const Recordset row = clinic.Load(rcWarning, id);
                found << row.Text("Text") + '/' + row.Text("Comment") + (row.IsNull("CanceledDate") ? "" : " ended");
            }
            return found.join(", ");
        };
        import(1, "<Text>Nickel</Text><Comment>Eksem</Comment>");
        const DataRowID here(clinic.Value("SELECT MAX(DataRowID) FROM DataRow").toInt());
        import(2, "<Text>Latex</Text>");
        import(1, "<Text>Nickel</Text><Comment>Eksem</Comment>");      // the older copy is filed last
        QCOMPARE(filed(), "Latex/");
        QCOMPARE(clinic.Value("SELECT Text FROM Warning WHERE DataRowID = ? AND Version = 1", {here}), "Nickel");

        // What was signed here is not changed from outside.
        CreateDataRowFacade(clinic.server.Class(rcWarning).classID, "localhost")->SignDataRow(anna, here, 2);
        import(3, "<Text>Jod</Text>");
        import(3, "<Text>Jod</Text>");
        QCOMPARE(filed(), "Latex/, Jod/");
        import(4, "<Text>Jod</Text><Comment>Testad</Comment>", "CanceledDate='2024-05-02T00:00:00'");
        import(5, "<Text>Jod</Text><Comment>Testad igen</Comment>", "CanceledDate='2024-05-02T00:00:00'");
        QCOMPARE(filed(), "Latex/, Jod/Testad igen ended");
    }

    void aCorrectedNoteHasTheSendersKeywords()
    {
        SampleClinic clinic;
        const Ticket anna = clinic.Login("anna");
        const QString first = Copy(clinic, anna, "<i>5</i>", PatientID(601));
        const auto keywords = [&](const char *where) {
            return clinic.Value(QString("SELECT COUNT(*) FROM CaseBookMemoKeyword k JOIN DataRow r ON r.DataRowID = k.DataRowID AND r.LastVersion = k.Version "
                                        "WHERE r.PatientID = 601 AND r.JournalTypeID = 9 AND %1").arg(where)).toInt();
        };
        QCOMPARE(Import(anna, first), -1);
        const int count = keywords("1 = 1");
        QCOMPARE(Import(anna, QString(first).replace(QRegularExpression(" Version=\"\\d+\""), " Version=\"9\"").replace("L&#228;tt", "Stark")), -1);
        QCOMPARE(keywords("1 = 1"), count);
        QCOMPARE(keywords("k.ParentCBMKeyID = 1 AND k.TermValue = 'Stark'"), 1);
    }

    void aRecordIsFiledOnceAndKeepsItsOrigin()
    {
        SampleClinic clinic;
        const Ticket anna = clinic.Login("anna");
        const PatientID patient(602);
        const DataRowID warning = clinic.Add(rcWarning, {{"Text", "Nickel"}, {"OwnedBy", 100012}}, patient.value);
        CreateDataRowFacade(clinic.server.Class(rcWarning).classID, "localhost")->SignDataRow(clinic.Login("karin"), warning, 1);
        const DataRowID summary = clinic.Add(rcSummary, {{"Text", "Frisk"}}, patient.value);
        const QString first = Copy(clinic, anna, "<i>3</i><i>10</i>", patient);
        clinic.Add(rcWarning, {{"Text", "Latex"}}, patient.value);
        clinic.Run("UPDATE Summary SET Text = 'Astma' WHERE DataRowID = ?", {summary});
        const QString later = Copy(clinic, anna, "<i>3</i><i>10</i>", patient).replace("Version=\"1\"", "Version=\"2\"");

        clinic.Run("UPDATE Patient SET Private = 1, MasterPatientID = ? WHERE PatientID = 519", {patient});       // his former registration
        const Ticket bo = clinic.Login("bo");
        const auto filed = [&](const char *what, const char *where = "1 = 1") {
            return clinic.Value(QString("SELECT %1 FROM DataRow r LEFT JOIN Summary s ON s.DataRowID = r.DataRowID AND s.Version = r.LastVersion "
                                        "WHERE r.PatientID = 602 AND r.JournalTypeID = 9 AND %2").arg(what, where));
        };
        QCOMPARE(Import(bo, first), -1);
        QCOMPARE(Import(bo, first), -1);
        QCOMPARE(filed("COUNT(*)"), 2);
        const DataRowID here(filed("r.DataRowID", "r.RecordClass = 30").toInt());
        QCOMPARE(clinic.Load(rcWarning, here).Text("ImportedFrom"), "From BVC Söder: written by Anna Berg, Norra enheten; signed by Karin Ek 2024-06-15.");
        QCOMPARE(Import(bo, later), -1);
        QCOMPARE(Import(bo, later), -1);
        QCOMPARE(filed("COUNT(*)"), 3);
        QCOMPARE(filed("s.Text", "r.RecordClass = 100"), "Astma");
        QCOMPARE(filed("COUNT(*)", "(r.Private = 0 OR (r.RecordClass = 30 AND r.SignState <> 0))"), 0);

        // Another unit there sends the same records. The same number at another clinic is another record, whatever its name, and its draft is none of ours.
        QCOMPARE(Import(bo, first, -1, "BVC Väster"), -1);
        QCOMPARE(filed("COUNT(*)"), 3);
        QCOMPARE(Import(bo,
                        QString(first).replace("<Record ", "<Record Draft='true' ").replace(QRegularExpression(" Store=\"[^\"]*\""),
                                                                                            " Store=\"{Other}\""), -1, "BVC Väster"), -1);
        QCOMPARE(filed("COUNT(*)"), 4);
        const Recordset draft = clinic.Load(rcWarning, DataRowID(filed("MAX(r.DataRowID)").toInt()));
        QVERIFY(!draft.Bool("Draft") && draft.Text("ImportedFrom").startsWith("From BVC Väster"));

        // What was filed by an earlier version of the program is known by the sender's name.
        clinic.Run("UPDATE DataRowOrigin SET Store = NULL, Version = 0");
        QCOMPARE(Import(bo, later), -1);
        QCOMPARE(filed("COUNT(*)"), 4);
    }

    void whatComesBackIsNotFiledAgain()
    {
        SampleClinic clinic;
        const Ticket anna = clinic.Login("anna");
        const PatientID patient(602);
        const auto server = CoPrescSV::CreateRemote("localhost");
        const auto drugs = [&](CaseBookID caseBook) {
            QStringList all;
            for (Recordset rows = server->GetCurrentPrescriptions(anna, patient, caseBook); !rows.Eof(); rows.Next())
                if (rows.Get<CaseBookID>("JournalTypeID") == caseBook)
                    all << rows.Text("Name") + ' ' + rows.Text("ShortDosage");
            all.sort();
            return all.join(", ");
        };
        clinic.Add(rcPrescSV, {{"Name", "Warprov"}, {"ShortDosage", "1x1"}}, patient.value);
        clinic.Add(rcPrescSV, {{"Name", "Dolprov"}, {"ShortDosage", "1x3"}}, patient.value);
        const QString sent = Copy(clinic, anna, "<i>1</i>", patient);

        clinic.Run("UPDATE StoreName SET Store = '{There}'");
        QCOMPARE(Import(anna, sent), -1);
        const DataRowID changed(clinic.Value("SELECT MIN(DataRowID) FROM PrescSV WHERE DataRowID IN (SELECT DataRowID FROM DataRowOrigin)").toInt());
        Recordset entry = server->NewPrescription(anna);
        entry.Append();
        for (const auto &[field, value] : QVariantMap{{"ShortDosage", "2x1"}, {"PatientID", patient.value}, {"JournalTypeID", ofChildren.value}, {"UnitID", 3},
                                                      {"OwnedBy", 100012}, {"DataDate", QVariant::fromValue(Now())}}.asKeyValueRange())
            entry.Set(field, value);
        entry.Post();
        server->SaveDoseChange(anna, entry, changed, 1);
        QCOMPARE(drugs(ofChildren), "Dolprov 1x3, Warprov 2x1");
        const QString returned = Copy(clinic, anna, "<i>1</i>", patient, false, ofChildren, "{There}");

        clinic.Run("UPDATE StoreName SET Store = '{Here}'");
        QCOMPARE(Import(anna, returned, -1, "BVC Söder", 3, general), -1);
        QCOMPARE(drugs(general), "Dolprov 1x3, Warprov 2x1");
        QVERIFY_THROWS_EXCEPTION(Error, Import(anna, returned, -1, "BVC Söder", 3, CaseBookID(23)));       // nor does it stand twice in the wrong casebook

        // A clinic that began with a copy of this store has other records by these numbers.
        const DataRowID latex = clinic.Add(rcWarning, {{"Text", "Latex"}}, patient.value);
        const QString ours = Copy(clinic, anna, "<i>3</i>", patient), theirs = QString(ours).replace("Latex", "Penicillin");
        QCOMPARE(Import(anna, ours, -1, "BVC Söder", 3, general), -1);
        clinic.Run("UPDATE DataRowVersion SET DataDate = ? WHERE DataRowID = ?", {DateTime(QDate(2024, 6, 1)), latex});
        QCOMPARE(Import(anna, theirs, -1, "BVC Söder", 3, general), -1);
        QCOMPARE(clinic.Value("SELECT COUNT(*) || ' ' || MAX(Text) FROM Warning WHERE DataRowID >= ?", {latex}), "2 Penicillin");
    }

    void whoIsRegisteredTwiceHasEachDoseOnce()
    {
        SampleClinic clinic;
        const Ticket anna = clinic.Login("anna");
        clinic.Add(rcVaccination, {{"Name", "Provvaccin"}}, 512);
        clinic.Run("UPDATE Patient SET MasterPatientID = 602 WHERE PatientID = 512");
        const QString first = Copy(clinic, anna, "<i>18</i>", PatientID(602)), second = Copy(clinic, anna, "<i>18</i>", PatientID(512));
        clinic.Run("UPDATE StoreName SET Store = '{There}'");
        QCOMPARE(Import(anna, first), -1);
        QCOMPARE(Import(anna, second), -1);
        QCOMPARE(clinic.Value("SELECT COUNT(*) || ' ' || MAX(PatientID) FROM DataRow WHERE DataRowID IN (SELECT DataRowID "
                              "FROM Vaccination WHERE Name = 'Provvaccin')"), "2 602");
    }

    void aSummaryHoldsEachTextOnce_data()
    {
        QTest::addColumn<QString>("here");
        QTest::addColumn<QString>("sent");
        QTest::addColumn<QString>("filed");
        QTest::newRow("they went on with it") << "Astma" << "Astma\r\nDiabetes" << "Astma\r\nDiabetes";
        QTest::newRow("we went on with it") << "Astma\r\nDiabetes" << "Astma" << "Astma\r\nDiabetes";
        QTest::newRow("another statement") << "Astma" << "Inte Astma"
            << "Astma\r\n\r\nFrom BVC Söder: written by Anna Berg, Norra enheten; not signed.\r\nInte Astma";
    }
    void aSummaryHoldsEachTextOnce()
    {
        QFETCH(QString, here);
        QFETCH(QString, sent);
        SampleClinic clinic;
        const Ticket anna = clinic.Login("anna");
        const DataRowID own = clinic.Add(rcSummary, {{"Text", here}}, 602, ofChildren.value);
        clinic.Add(rcSummary, {{"Text", sent}}, 602);
        QCOMPARE(Import(anna, Copy(clinic, anna, "<i>10</i>", PatientID(602))), -1);
        QTEST(clinic.Load(rcSummary, own).Text("Text"), "filed");
    }

    // Two clinics have sent the same line. Whichever corrects its summary, the other one's text stays.
    void aSummaryOfTwoClinicsLosesNothing_data()
    {
        QTest::addColumn<QString>("clinic");
        QTest::addColumn<QString>("corrected");
        QTest::addColumn<QString>("stays");
        QTest::newRow("the first") << "{First}" << "Diabetes" << "Astma";
        QTest::newRow("the second") << "{Second}" << "Astma, vuxen" << "Diabetes";
    }
    void aSummaryOfTwoClinicsLosesNothing()
    {
        QFETCH(QString, clinic);
        QFETCH(QString, corrected);
        QFETCH(QString, stays);
        SampleClinic here;
        const Ticket anna = here.Login("anna");
        const auto import = [&](const QString &store, int version, const QString &text) {
            QCOMPARE(Import(anna, QString("<CaseBook Store='%1'><Patient><Name>Holm, Per</Name><CodeNumber>20130512-T011</CodeNumber></Patient>"
                                          "<Record ID='5' Class='100' Unit='BVC' Owner='Eva' Version='%2'><Text>%3</Text></Record></CaseBook>")
                                      .arg(store, QString::number(version), text)), -1);
        };
        import("{First}", 1, "Astma&#13;&#10;Diabetes");
        import("{Second}", 1, "Astma");
        import(clinic, 2, corrected);
        const QString text = here.Value("SELECT s.Text FROM Summary s JOIN DataRow r ON r.DataRowID = s.DataRowID AND r.LastVersion = s.Version "
                                        "WHERE r.PatientID = 4711 AND r.JournalTypeID = 9").toString();
        QVERIFY2(text.contains(corrected) && text.contains(stays), qPrintable(text));
    }

    void theWrongCaseBookIsNamed()
    {
        SampleClinic clinic;
        const Ticket anna = clinic.Login("anna");
        const DataRowID warning = clinic.Add(rcWarning, {{"Text", "Nickel"}}, 602);
        const QString copy = Copy(clinic, anna, "<i>3</i>", PatientID(602));
        QCOMPARE(Import(anna, copy), -1);
        QVERIFY_THROWS_EXCEPTION(Error, Import(anna, copy, -1, "BVC Söder", 3, CaseBookID(23)));
        clinic.Run("UPDATE DataRow SET Deleted = 1 WHERE DataRowID > ?", {warning});
        QCOMPARE(Import(anna, copy, -1, "BVC Söder", 3, CaseBookID(23)), -1);
        QCOMPARE(clinic.Value("SELECT JournalTypeID FROM DataRow ORDER BY DataRowID DESC LIMIT 1"), 23);
    }

    // A copy has the drugs of both registrations, and the first one was filed under the other.
    void newDosagesAndFormsFindADrugOfTheOtherRegistration()
    {
        SampleClinic clinic;
        const Ticket anna = clinic.Login("anna");
        clinic.Run("UPDATE Patient SET MasterPatientID = 602 WHERE PatientID = 512");
        const DataRowID former = clinic.Add(rcPrescSV, {{"Name", "Warprov"}, {"ShortDosage", "1x1"}}, 602);
        const QString early = Copy(clinic, anna, "<i>1</i>", PatientID(512));
        clinic.Add(rcPrescSV, {{"Name", "Warprov"}, {"ShortDosage", "2x1"}, {"ChangesDataRowID", former.value}, {"OriginDataRowID", former.value}}, 602);
        const DataRowID form = clinic.Add(rcPrescSVForm, {{"DeliveryType", "P"}}, 602);
        clinic.Run("INSERT INTO PrescSVFormLine (DataRowID, Version, SortOrder, PrescDataRowID, Name) VALUES (?, 1, 1, ?, 'Warprov')", {form, former});
        const QString later = Copy(clinic, anna, "<i>1</i>", PatientID(602));
        clinic.Run("UPDATE StoreName SET Store = '{There}'");
        QCOMPARE(Import(anna, early), -1);
        QCOMPARE(Import(anna, later), -1);
        QStringList current;
        for (Recordset rows = CoPrescSV::CreateRemote("localhost")->GetCurrentPrescriptions(anna, PatientID(512), ofChildren); !rows.Eof(); rows.Next())
            if (rows.Get<CaseBookID>("JournalTypeID") == ofChildren)
                current << rows.Text("ShortDosage");
        QCOMPARE(current, QStringList{"2x1"});
    }

    void theLastDosageOfADayIsReadLast()
    {
        SampleClinic clinic;
        const Ticket anna = clinic.Login("anna");
        const auto add = [&](const char *dosage, DateTime date, bool withTime) {
            return clinic.Add(rcPrescSV, {{"Name", "Warprov"}, {"ShortDosage", dosage}, {"DataDate", QVariant::fromValue(date)},
                                          {"UseTime", withTime}}, 602).value;
        };
        const QList<int> written{add("1x1", Today(), false), add("2x1", Now(), true), add("3x1", Today(), false)};
        clinic.Run("UPDATE DataRowVersion SET Created = ? WHERE DataRowID = ?", {Now().AddMinutes(-5), written[0]});
        QList<int> printed;
        for (Recordset rows = CoJournalExport::CreateRemote("localhost")->PrintCaseBooks(anna, general, {PatientID(602)}, "<i>1</i>", {},
                                                                                         {}, {}); !rows.Eof(); rows.Next())
            printed << rows.Int("DataRowID");
        QCOMPARE(printed, written);
        QCOMPARE(CoPrescSV::CreateRemote("localhost")->GetCurrentPrescriptions(anna, PatientID(602), general).Int("DataRowID"), written[2]);
        // When another clinic's was written nobody knows here: the time of its filing says nothing.
        clinic.Run("UPDATE DataRow SET ImportedFrom = 'BVC' WHERE DataRowID = ?", {written[2]});
        clinic.Run("UPDATE DataRowVersion SET Created = ? WHERE DataRowID = ?", {Now().AddDays(1), written[2]});
        Recordset filed = CoJournalExport::CreateRemote("localhost")->PrintCaseBooks(anna, general, {PatientID(602)}, "<i>1</i>", {}, {}, {});
        filed.Last();
        QCOMPARE(filed.Int("DataRowID"), written[1]);
        const QString copy = Copy(clinic, anna, "<i>1</i>", PatientID(602));
        QVERIFY2(copy.indexOf("2x1") < copy.indexOf("3x1"), qPrintable(copy));
    }

    void aMeasuredValueKeepsItsUnit()
    {
        SampleClinic clinic;
        const Ticket anna = clinic.Login("anna");
        const DataRowID waist = clinic.Add(rcMeasurement, {{"DataDate", QDateTime(QDate(2024, 6, 14), QTime(9, 30))}}, 602);
        clinic.Run("INSERT INTO MeasurementValue (DataRowID, Version, SortOrder, TermID, Value) VALUES (?, 1, 0, 16301, '94')", {waist});
        const QString text = Copy(clinic, anna, "<i>13</i>", PatientID(602));
        clinic.Run("UPDATE Term SET Unit = 'mm' WHERE TermID = 16301");         // at the other clinic
        QCOMPARE(Import(anna, text), -1);
        QCOMPARE(clinic.Value("SELECT t.TermName || ' ' || m.Value || ' ' || t.Unit FROM MeasurementValue m JOIN Term t ON t.TermID = m.TermID WHERE m.DataRowID > ?", {waist}),
                 "Midjemått 94 cm");
        // It stands among those of its name, or nobody would see it.
        const auto shown = [&] { return CoTimeSerie::CreateRemote("localhost")->GetTimeSerieValues(anna, PatientID(602), ofChildren, ",1,", EmptyDate, Now())[1].RecordCount(); };
        QCOMPARE(shown(), 2);
        // Where the clinic itself measures in both units, each has its own row.
        clinic.Run("INSERT INTO TimeSerieRowItem (RowID, ItemNo, TermID) SELECT 2, 2, TermID FROM Term WHERE TermName = 'Midjemått' AND Unit = 'cm'");
        QCOMPARE(shown(), 2);
        // Earlier senders did not say the unit.
        QCOMPARE(Import(anna, QString(text).remove(QRegularExpression(" (Unit|Store)=\"[^\"]*\"")), -1, "BVC Väster"), -1);
        QCOMPARE(clinic.Value("SELECT COUNT(*) FROM MeasurementValue WHERE TermID = 16301 AND DataRowID > ?", {waist}).toInt(), 1);
    }

    void filesAndPicturesGoAlong()
    {
        SampleClinic clinic([](Server &server) { server.Add(sketchTables).Add(sketch); });
        const Ticket anna = clinic.Login("anna");
        const QByteArray sound = QByteArray("\0\xFF\r\n", 4).repeated(100000);
        const DataRowID about = clinic.Add(rcWarning, {{"Text", "Nickel"}}, 602), hidden = clinic.Add(rcWarning, {{"Text", "Latex"}, {"Private", true}}, 602);
        const DataRowID id = clinic.Add(sketch.number, {{"Name", "Rygg"}}, 602);
        for (const auto &[number, image] : {std::pair(1, "back"), {2, "arm"}, {3, "leg"}})
            clinic.Run("INSERT INTO SketchPicture (SketchPictureID, Name, Active, Image) VALUES (?, ?, 1, ?)", {number, image, QByteArray(image)});
        clinic.Run("INSERT INTO SketchSound (SketchSoundID, DataRowID, Audio) VALUES (1, ?, ?)", {id, sound});
        clinic.Run("UPDATE Sketch SET SoundID = 1");
        clinic.Run("INSERT INTO SketchPage (DataRowID, Version, PictureID, AboutDataRowID, StampID) "
                   "VALUES (?, 1, 1, ?, 2), (?, 1, 3, ?, NULL)", {id, about, id, hidden});
        const QString text = Copy(clinic, anna, "<i>99</i><i>3</i>", PatientID(602));
        QVERIFY(!text.contains("leg"));

        // There number 1 is another picture and another patient's sound, and the arm has number 3.
        clinic.Run("UPDATE SketchPicture SET Image = ?", {QByteArray("head")});
        clinic.Run("UPDATE SketchPicture SET Image = ? WHERE SketchPictureID = 3", {QByteArray("arm")});
        clinic.Run("UPDATE SketchSound SET Audio = ?", {QByteArray("other")});
        QVERIFY_THROWS_EXCEPTION(Error, Import(anna, QString(text).replace("Table=\"SketchSound\"", "Table=\"Patient\"")));
        QCOMPARE(Import(anna, text), -1);
        const auto filed = [&](const char *what) {
            return clinic.Value(QString("SELECT %1 FROM Sketch k JOIN SketchSound s ON s.SketchSoundID = k.SoundID AND s.DataRowID = k.DataRowID "
                                        "JOIN SketchPage g ON g.DataRowID = k.DataRowID JOIN SketchPicture p ON p.SketchPictureID = g.PictureID "
                                        "JOIN DataRow a ON a.DataRowID = g.AboutDataRowID WHERE k.DataRowID <> ?").arg(what), {id});
        };
        QVERIFY(filed("s.Audio").toByteArray() == sound);
        QCOMPARE(filed("p.Image").toByteArray(), "back");
        QCOMPARE(filed("p.Active"), 0);
        QCOMPARE(filed("g.StampID"), 3);
        QCOMPARE(filed("a.JournalTypeID"), 9);
        QCOMPARE(filed("k.Done"), 1);
    }

    // Whoever deletes one record of it is told how many others stand there. Once the copy waits again, or stands at the right patient, nobody is asked.
    void aCopyAtTheWrongPatientWaitsAgain()
    {
        SampleClinic clinic;
        const Ticket anna = clinic.Login("anna");
        const auto messages = CoCommunication::CreateRemote("localhost");
        const auto status = [&] { return clinic.Value("SELECT Status FROM MessageIn WHERE MsgInID = 1403").toString(); };
        const auto file = [&](int patient, const char *name, const char *number) {
            QCOMPARE(Import(anna, QString("<CaseBook Store='{There}'><Patient><Name>%1</Name><CodeNumber>%2</CodeNumber></Patient><Record ID='1' Class='30'>"
                                          "<Text>Nickel</Text></Record><Record ID='2' Class='30'><Text>Latex</Text></Record><Record ID='3' Class='260'>"
                                          "<HeredityText>Diabetes</HeredityText></Record></CaseBook>").arg(name, number), patient, "BVC", 3, general, 1403), -1);
            clinic.Run("UPDATE MessageIn SET Status = 'P' WHERE MsgInID = 1403");
        };
        const auto standing = [&](int patient) {
            return clinic.Value("SELECT COUNT(*) FROM DataRow WHERE PatientID = ? AND ImportedFrom LIKE 'From BVC:%' AND Deleted = 0", {patient}).toInt();
        };
        const auto warning = [&](const char *text) {
            return DataRowID(clinic.Value("SELECT MIN(w.DataRowID) FROM Warning w JOIN DataRow r ON r.DataRowID = w.DataRowID AND r.Deleted = 0 "
                                          "WHERE w.Text = ? AND w.DataRowID > 10000", {text}).toInt());
        };
        const auto origin = [&](const char *text) {
            const auto [message, sender, others] = messages->GetOrigin(anna, warning(text));
            return QString("%1 %2 %3").arg(message).arg(sender).arg(others);
        };
        const auto erase = [&](const char *text) {
            const DataRowID id = warning(text);
            Recordset rows = clinic.Load(rcWarning, id);
            rows.Delete();
            CreateDataRowFacade(clinic.server.Class(rcWarning).classID, "localhost")->SaveDataRows(anna, rows);
            return id;
        };
        file(603, "Provsson, Alice", "R000603");
        QCOMPARE(origin("Nickel"), "1403 City Clinic 2");
        messages->ReturnMessage(anna, erase("Nickel"));
        QCOMPARE(status(), "U");
        QCOMPARE(origin("Latex"), "0  0");
        file(603, "Provsson, Alice", "R000603");        // it was hers after all
        QCOMPARE(standing(603), 3);
        messages->ReturnMessage(anna, erase("Nickel"));

        file(4711, clinic.Value("SELECT Name FROM Patient WHERE PatientID = 4711").toByteArray(), "20130512-T011");
        QCOMPARE(standing(4711), 3);
        QCOMPARE(origin("Latex"), "0  0");
        erase("Latex");
        QCOMPARE(status(), "P");
    }

    // Each letter is a step. 1, 2, 3: the sender's first, second and third text is filed, each with a message of its own. w: deleted, "Yes, the wrong
    // patient". d: deleted as such, the newest first. c: changed here.
    void aCorrectionArrivesAfterADeletion_data()
    {
        QTest::addColumn<QString>("steps");
        QTest::addColumn<QString>("shown");
        QTest::newRow("deleted as such") << "1d23" << "";
        QTest::newRow("deleted as such, and imported anyway") << "1d1" << "Text 1";
        QTest::newRow("deleted as such after it was filed again") << "1w1d2" << "";
        QTest::newRow("it was the right patient") << "1w12" << "Text 2";
        QTest::newRow("it was, and two texts wait") << "1w123" << "Text 3";
        QTest::newRow("it was, and the later one is filed first") << "1w21" << "Text 2";
        QTest::newRow("a corrected one was sent back") << "12w2" << "Text 2";
        QTest::newRow("a corrected one was sent back, and a later one is filed first") << "12w32" << "Text 3";
        QTest::newRow("changed here") << "1c2" << "Own, Text 2";
        QTest::newRow("changed here, and the correction taken over by hand") << "1c2d3" << "Own, Text 3";
    }
    void aCorrectionArrivesAfterADeletion()
    {
        QFETCH(QString, steps);
        SampleClinic clinic;
        const Ticket anna = clinic.Login("anna");
        const auto facade = CreateDataRowFacade(clinic.server.Class(rcWarning).classID, "localhost");
        const auto file = [&](int version) {
            clinic.Run("UPDATE MessageIn SET Status = 'P' WHERE MsgInID = ?", {1400 + version});
            QCOMPARE(Import(anna, QString("<CaseBook Store='{There}'><Patient><Name>Provsson, Alice</Name><CodeNumber>R000603</CodeNumber></Patient>"
                                          "<Record ID='1' Class='30' Version='%1'><Text>Text %1</Text></Record></CaseBook>").arg(version),
                            603, "BVC", 3, general, 1400 + version), -1);
        };
        const auto standing = [&] {
            Recordset rows = facade->GetDataRows(anna, general, PatientID(603));
            rows.SetSort("DataRowID");
            rows.First();
            return rows;
        };
        for (const QChar step : steps) {
            if (step.isDigit()) {
                file(step.digitValue());
                continue;
            }
            Recordset rows = standing();
            rows.Last();
            const auto id = rows.Get<DataRowID>("DataRowID");
            rows = clinic.Load(rcWarning, id);
            if (step == 'c')
                rows.Set("Text", "Own");
            else
                rows.Delete();
            facade->SaveDataRows(anna, rows);
            if (step == 'w')
                CoCommunication::CreateRemote("localhost")->ReturnMessage(anna, id);
        }
        QStringList shown;
        for (Recordset rows = standing(); !rows.Eof(); rows.Next())
            shown << rows.Text("Text");
        QTEST(shown.join(", "), "shown");
    }

    void nobodyElseGetsIt_data()
    {
        QTest::addColumn<QString>("person");
        QTest::addColumn<int>("patient");
        QTest::addColumn<int>("error");
        const auto row = [](const char *name, const char *number, const char *born, const char *sex, int patient, int error, const char *called = "Holm, Per") {
            QTest::newRow(name) << QString("<Name>%4</Name><CodeNumber>%1</CodeNumber><BirthDate>%2</BirthDate><Sex>%3</Sex>").arg(number, born, sex, called) << patient << error;
        };
        row("by number", "20130512-t011", "", "", -1, -1);
        row("another's reserve number, birth date unknown", "R000517", "", "M", -1, erPatientChanged, "Okänd, Man");
        row("all agree", "R000517", "1975-04-02T00:00:00", "M", 517, -1);
        row("unknown number", "19990101T011", "", "", -1, erPatientMissing);
        row("no number", "", "1951-06-30T00:00:00", "M", -1, erPatientMissing);
        row("other birth date", "R000517", "2019-04-02T00:00:00", "M", -1, erPatientChanged);
        row("other sex", "R000517", "1975-04-02T00:00:00", "F", -1, erPatientChanged);
        row("her twin", "20000101T088", "2000-01-01T00:00:00", "F", 521, erPatientChanged);
        row("both without number", "xxxxxxxxxxxxxxxx", "1951-06-30T00:00:00", "M", 519, -1);
        row("nothing to compare", "", "", "", 519, erPatientChanged);
    }
    void nobodyElseGetsIt()
    {
        QFETCH(QString, person);
        QFETCH(int, patient);
        QFETCH(int, error);
        SampleClinic clinic;
        QCOMPARE(Import(clinic.Login("anna"), "<CaseBook><Patient>" + person + "</Patient></CaseBook>", patient), error);
    }

    void whoHasNoNumberIsSentWithoutOne()
    {
        SampleClinic clinic;
        const QString text = Copy(clinic, clinic.Login("anna"), "<i>26</i>", PatientID(519));
        QVERIFY2(text.contains("<BirthDate>1951-06-30") && !text.contains("<CodeNumber>"), qPrintable(text));
    }

    void nobodyFilesWhatHeMayNotWrite()
    {
        SampleClinic clinic;
        clinic.Add(rcHeredity, {{"HeredityText", "Diabetes"}}, 602);
        const QString text = Copy(clinic, clinic.Login("anna"), "<i>26</i>", PatientID(602));
        QCOMPARE(Import(clinic.Login("olof"), text, -1, "X", 4, general), erInsufficientRights);
        QCOMPARE(Import(clinic.Login("bo", 4), text, -1, "X", 4, general), -1);
    }
};

TEST_CLASS(TestJournalExport)
#include "journalexport.moc"
