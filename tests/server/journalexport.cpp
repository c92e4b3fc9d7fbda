#include "core/base/compress.h"
#include "core/facade/journalexport.h"
#include "core/facade/warning.h"
#include "formats/messages/zrkmessage.h"
#include "tests/support/clinic/sampleclinic.h"
#include "tests/support/run/run.h"

namespace {
const PatientID per(4711);
const CaseBookID general(7), ofChildren(9);
constexpr char allModules[] = "<i>3</i><i>5</i><i>6</i><i>2</i><i>22</i><i>24</i><i></i>";

QString Sent(SampleClinic &clinic, int message)
{
    const auto body = GetZRKMessage(LoadXMLText(clinic.Value("SELECT Msg FROM MessageOut WHERE MsgOutID = ?", {message}).toString())).Body();
    return QString::fromLatin1(Inflate(QByteArray::fromBase64(body.ZRKCasebook().Data().toLatin1())));
}
}

class TestJournalExport : public QObject {
    Q_OBJECT

private slots:
    void itIsSentAndLogged()
    {
        SampleClinic clinic;
        const auto server = CoJournalExport::CreateRemote("localhost");
        const Ticket anna = clinic.Login("anna"), olof = clinic.Login("olof");
        const auto send = [&](const Ticket &ticket, int address, int caseBook, int unit) {
            return ErrorOf([&] { server->SendCaseBook(ticket, CaseBookID(caseBook), per, allModules, AddressID(address), -1, UnitID(unit), "Flyttar"); });
        };
        QCOMPARE(send(anna, 5, 11, 3), 15);
        QCOMPARE(send(anna, 2, 7, 3), 154);
        QCOMPARE(send(anna, 4, 7, 3), 153);
        QCOMPARE(send(anna, 5, 7, 3), -1);
        QCOMPARE(clinic.Value("SELECT ExportedTo FROM CasebookExport WHERE PatientID = 4711 AND Comment = 'Flyttar'").toString(), "BVC Norr");
        const QString text = Sent(clinic, clinic.Value("SELECT MAX(MsgOutID) FROM MessageOut").toInt());
        QVERIFY2(text.contains("Hosta sedan tv&#229; veckor.") && text.contains("Owner=\"Bo Strand\"") && text.contains(">Bes&#246;k<"), qPrintable(text));
        QVERIFY(std::ranges::all_of(text, [](QChar sign) { return sign < QChar(128); }));

        // Who may not use a module gives away nothing of it.
        QCOMPARE(send(olof, 5, 7, 4), -1);
        QVERIFY(!Sent(clinic, clinic.Value("SELECT MAX(MsgOutID) FROM MessageOut").toInt()).contains("Class=\"220\""));
    }

    void whatArrivesIsWhatWasSent()
    {
        SampleClinic clinic;
        const auto server = CoJournalExport::CreateRemote("localhost");
        const Ticket anna = clinic.Login("anna");
        const DataRowID issue = clinic.Add(220, {{"Name", "Pollenastma"}, {"IssueType", 0}});
        clinic.Add(240, {{"Comment", "Motion\r\n\"varje\" dag & <lugnt>"}, {"HealthIssuesDataRowID", issue.value}});
        const DataRowID ended = clinic.Add(30, {{"Text", "Nickel"}});
        CoWarning::CreateRemote("localhost")->CancelWarning(anna, ended, 1, UserID(12), DateTime(QDate(2024, 5, 2)), "Test utan utslag");
        const int message = server->SendCaseBook(anna, general, per, allModules, AddressID(5), 2, UnitID(3), {});
        const QString text = Sent(clinic, message);

        // Elsewhere the numbers mean something else, one term is not known, and nobody else has the patient's number.
        clinic.Run("UPDATE Term SET TermName = 'Mottagning' WHERE TermID = 1201");
        const int before = clinic.Value("SELECT MAX(DataRowID) FROM DataRow").toInt();
        server->ImportCasebook(anna, text, UnitID(3), ofChildren, PatientID(-1), "BVC Söder");
        const auto count = [&](const char *what, int caseBook) {
            return clinic.Value(QString("SELECT COUNT(*) FROM DataRow r JOIN DataRowVersion v ON v.DataRowID = r.DataRowID AND v.Version = r.LastVersion WHERE r.PatientID = 4711 "
                                        "AND r.Deleted = 0 AND r.CancelsDataRowID IS NULL AND r.RecordClass IN (20, 30, 50, 60, 220, 240) AND r.JournalTypeID = ? AND %1").arg(what), {caseBook}).toInt();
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
        QCOMPARE(newest("Warning", "Comment", "Text = 'Nickel' ORDER BY Version DESC"), "Test utan utslag");
        QCOMPARE(newest("DataRow", "CanceledDate", "RecordClass = 30 AND CanceledDate IS NOT NULL").left(10), "2024-05-02");
        QCOMPARE(clinic.Value("SELECT ImportedFrom FROM CasebookImport WHERE PatientID = 4711 AND JournalTypeID = 9").toString(), "BVC Söder");

        // Keywords keep their places below each other.
        server->ImportCasebook(anna, Sent(clinic, server->SendCaseBook(anna, general, PatientID(601), "<i>5</i>", AddressID(5), -1, UnitID(3), {})), UnitID(3), ofChildren, PatientID(-1), "X");
        QCOMPARE(clinic.Value("SELECT k.TermValue FROM CaseBookMemoKeyword k JOIN DataRow r ON r.DataRowID = k.DataRowID WHERE r.PatientID = 601 AND r.JournalTypeID = 9 "
                              "AND k.ParentCBMKeyID = 1").toString(), "Lätt");
    }

    void nobodyElseGetsIt()
    {
        SampleClinic clinic;
        const auto server = CoJournalExport::CreateRemote("localhost");
        const Ticket anna = clinic.Login("anna");
        const auto file = [&](const char *patient) {
            return ErrorOf([&] { server->ImportCasebook(anna, QString("<CaseBook Name='x'>%1</CaseBook>").arg(patient), UnitID(3), general, PatientID(-1), "X"); });
        };
        QCOMPARE(file("<Patient><CodeNumber>20130512-t011</CodeNumber></Patient>"), -1);
        QCOMPARE(file("<Patient><CodeNumber>19990101T011</CodeNumber></Patient>"), 53);
        QCOMPARE(file("<Patient><Name>Holm, Per</Name></Patient>"), 53);
    }
};

TEST_CLASS(TestJournalExport)
#include "journalexport.moc"
