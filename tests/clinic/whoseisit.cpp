#include "core/facade/journalexport.h"
#include "core/session/likeness.h"
#include "modules/communication/messages/messageframes.h"
#include "modules/patients/container_data.h"
#include "modules/patients/patientfacade.h"
#include "modules/patients/patients_data.h"
#include "server/loader.h"
#include "tests/support/messagedesk.h"
#include "tests/support/run/run.h"

namespace {
// "Name|number|birth date|sex|former number"
TZVPerson Person(const QString &text)
{
    const QStringList parts = text.split('|');
    TZVPerson person;
    person.name = parts[0];
    person.codeNumber = parts.value(1);
    person.birthDate = DayFromXML(parts.value(2));
    person.sex = parts.value(3);
    return person;
}

QString Elements(const TZVPerson &person)
{
    return QString("<Name>%1</Name><CodeNumber>%2</CodeNumber><BirthDate>%3</BirthDate><Sex>%4</Sex>")
        .arg(person.name, person.codeNumber, person.birthDate.ToQDate().toString(Qt::ISODate), person.sex);
}

constexpr int here = 20000, other = 20001;

class Desk : public MessageDesk {
public:
    // As a list that is loaded would have it; answers the refusal.
    QString Load(int id, const TZVPerson &person)
    {
        const QJsonObject row{{"PatientID", id}, {"Name", person.name}, {"CodeNumber", person.codeNumber}, {"Sex", person.sex},
                              {"BirthDate", person.birthDate.IsEmpty() ? QString() : '=' + person.birthDate.ToQDate().toString(Qt::ISODate)}};
        const QTemporaryDir folder;
        QFile file(folder.filePath("list.json"));
        if (!file.open(QFile::WriteOnly) || !file.write(QJsonDocument(QJsonObject{{"rows", QJsonObject{{"Patient", QJsonArray{row}}}}}).toJson()))
            return "no file";
        file.close();
        const DateTime now = Now();
        const auto back = qScopeGuard([now] { SetNow(now); });
        return RefusalOf([&] { LoadFiles(clinic.server, clinic.store, {file.fileName()}); });
    }
    // A namesake without a number: the client registers him when its question is answered.
    QString Register(int id, TZVPerson person)
    {
        const DateTime born = person.birthDate;
        if (person.codeNumber.isEmpty())
            person.birthDate = DateTime(QDate(1900, 1, 1));
        const QString told = Load(id, person);
        if (person.codeNumber.isEmpty())
            clinic.Run("UPDATE Patient SET BirthDate = ? WHERE PatientID = ?", {born, id});
        return told;
    }
    QString FileCopy(const TZVPerson &person)
    {
        return RefusalOf([&] {
            Ask(&IJournalExport::ImportCasebook, "<CaseBook><Patient>" + Elements(person) + "</Patient></CaseBook>", UnitID(3), CaseBookID(7), PatientID(-1), QString("BVC"), 0);
        });
    }
    // These answer the question.
    QString FileResult(const TZVPerson &person)
    {
        const QString id = Receive(MessageFolders::Message("ZRKLabResult", "<Specimen><SampleTime>2024-05-06T06:00:00</SampleTime><Result><Analysis>Na</Analysis><Value>140</Value>"
                                                                           "</Result></Specimen>", "<Patient>" + Elements(person) + "</Patient><Receiver><ID>12</ID></Receiver>"));
        TfrmCommunicationEdit &frame = *Process(id);
        frame.findChild<TZVMessageFrame *>()->SetPatient(PatientID(here), false);
        Type(frame, "cmbCaseBooks", "Allmän");
        const Answers answers{mrNo};
        const bool isSaved = frame.Save();
        return isSaved == answers.texts.isEmpty() && isSaved == bool(Filed(id)) ? answers.texts.value(0) : "asked and filed: " + answers.texts.join('|');
    }
    QString ReadCard(const TZVPerson &person)
    {
        bool opened = false;
        QTimer closer;
        QObject::connect(&closer, &QTimer::timeout, &closer, [&] {
            if (QWidget *const dialog = QApplication::activeModalWidget())
                opened = dialog->close();
        });
        closer.start(5);
        const Answers answers{mrNo};
        PatientID patient(here);
        UpdatePatient(GetPatientAttributes(LoadXMLText("<PatientAttributes><Patient>" + Elements(person) + "</Patient></PatientAttributes>")), patient);
        return opened == answers.texts.isEmpty() ? answers.texts.join('|') : "asked and opened";
    }
    static QString FollowRelative(const TZVPerson &person)
    {
        Recordset relative(QList<FieldDef>{{"Name", FieldType::String, 50}, {"CodeNumber", FieldType::String, 16}, {"BirthDate", FieldType::DateTime}});
        relative.AddRow({person.name, person.codeNumber, QVariant::fromValue(person.birthDate)});
        relative.First();
        return TZVPatientattributes2Data::DoubtAbout(relative, PatientID(here));
    }

private:
    static QString RefusalOf(const std::function<void()> &work)
    {
        try {
            work();
        } catch (const Error &error) {
            return error.Text();
        }
        return {};
    }
};
}

// Whom a message, a copy, a list, a card or a relative's row names, with the patient in whose casebook it would end.
class TestWhoseIsIt : public QObject {
    Q_OBJECT

private slots:
    void initTestCase()
    {
        RegisterModuleDataClass<TZVPatientattributes2Data>();
        RegisterModuleDataClass<TZVPatientPropertyData>();
    }

    void onlyWhoIsSureIsTakenUnasked_data()
    {
        QTest::addColumn<QString>("named");
        QTest::addColumn<QString>("patient");
        QTest::addColumn<QString>("another");           // who was born on the same day, or has or had the number
        QTest::addColumn<QString>("unasked");           // copy and list are found by number, a relative is known by name
        QTest::addColumn<Likeness>("likeness");
        using enum Likeness;
        const auto row = [](const char *what, const char *named, const char *patient, const char *another, const char *unasked, Likeness likeness) {
            QTest::newRow(what) << QString::fromUtf8(named) << QString::fromUtf8(patient) << QString::fromUtf8(another) << unasked << likeness;
        };
        const char per[] = "Holm, Per Erik|20100305T021|2010-03-05|M", rut[] = "Alm, Anna Rut|20100305T022|2010-03-05|F", rita[] = "Alm, Anna Rita|20100305T042|2010-03-05|F",
                   girl[] = "Alm, Flicka||2024-06-01|F", numbered[] = "Alm, Flicka|20240601T022|2024-06-01|F", twin[] = "Alm, Flicka|20240601T042|2024-06-01|F",
                   ali[] = "Hassan, Ali||2010-01-01|M", plainAli[] = "Ali Hassan||2010-01-01|M", numberedAli[] = "Hassan, Ali|20100305T021|2010-03-05|M";
        row("as registered", per, per, "", "message card relative copy list", Same);
        row("new surname", "Lind, Per Erik|20100305-T021|2010-03-05|M", per, "", "message card copy list", Same);
        row("one given name", "PER HOLM|20100305T021|2010-03-05|", per, "", "message card copy list", Same);
        row("initial", "Holm, P.|20100305T021|2010-03-05|M", per, "", "message card copy list", Same);
        row("without century", "Holm, Per|100305-T021|2010-03-05|M", per, "", "message card", Same);
        row("no given name", "Holm|20100305T021|2010-03-05|M", per, "", "message card copy list", Same);
        row("no name", "|20100305T021|2010-03-05|M", per, "", "message card copy list", Same);
        row("no name, reserve number", "|R000901||", "Holm, Per|R000901|2010-03-05|M", "", "list", Another);
        row("reserve number elsewhere", "Holm, Per Erik|R000901|2010-03-05|M", per, "", "message card relative", Same);
        row("another's reserve number", "Lind, Eva|R000901||", "Holm, Ida|R000901|2010-03-05|F", "", "", Another);
        row("another country", "KALNINA ANNA-MARIJA|32012-34567|2010-03-05|F", "Kalniņa, Anna Marija||2010-03-05|F", "", "message card relative", Same);
        row("mistyped", "Holm, Per Erik|20100305T041|2010-03-05|M", per, "", "relative", ToBeAsked);
        row("mistyped, another day", "Lind, Per|20100321T021||M", "Lind, Per|20100312T021|2010-03-12|M", "", "relative", ToBeAsked);
        row("mistyped, a twin's", "Alm, Rita|20100305T022||", "Alm, Rut|20100305T022|2010-03-05|F", "", "", Another);
        row("mistyped, and the other twin is here", "Alm, Rita|20100305T022||", "Alm, Rut|20100305T022|2010-03-05|F", "Alm, Rita|20100305T042|2010-03-05|F", "", Another);
        row("twins who share a name", "Alm, Anna Rita|20100305T022|2010-03-05|F", rut, rita, "", ToBeAsked);
        row("the right one of them", rut, rut, rita, "message card relative copy list", Same);
        row("newborn twins", girl, girl, girl, "list", ToBeAsked);
        row("newborn twins with numbers", numbered, numbered, twin, "list", ToBeAsked);
        row("either of them, a digit is wrong", "Alm, Flicka|20240601T032|2024-06-01|F", numbered, twin, "", ToBeAsked);
        row("either, and the new name is not here yet", "Alm, Flicka Rut|20240601T032|2024-06-01|F", numbered, twin, "", ToBeAsked);
        row("unknown, with the number that somebody else had", "Okand, Man|R000901||M", "Okand, Man|R000902||M", "Lind, Sven|19480917T033|1948-09-17|M|R000901", "",
            ToBeAsked);
        row("one of them has a name now", numbered, numbered, "Alm, Rut|20240601T042|2024-06-01|F", "message card relative copy list", Same);
        row("namesake", "Holm, Per Erik||1975-03-05|M", per, "Holm, Per Erik||1975-03-05|M", "", Another);
        row("another sex", "Persson, Kim||2010-03-05|F", "Persson, Kim||2010-03-05|M", "", "relative", ToBeAsked);
        row("a number of somebody else here", "Alm, Rita|20100305T022|2010-03-05|F", "Alm, Rita||2010-03-05|F", "Lind, Rita|20100305T022|2010-03-05|F", "relative",
            ToBeAsked);
        row("a number of somebody born on another day", "Alm, Ida|20010203T022|2010-03-05|F", "Alm, Ida||2010-03-05|F", "Alm, Ida|20010203T022|2001-02-03|F", "relative",
            ToBeAsked);
        row("a number that somebody else had", "Okand, Man|R000901|1950-01-01|M", "Okand, Man|R000902|1950-01-01|M", "Lind, Sven|19480917T033|1948-09-17|M|R000901",
            "relative", ToBeAsked);
        row("a reserve number that was given out again", "Okand, Man|R000901|1950-01-01|M", "Okand, Man|R000901|1950-01-01|M",
            "Lind, Sven|19480917T033|1948-09-17|M|R000901", "relative list", ToBeAsked);
        row("his number, once mistyped at another", per, per, "Lind, Sven|19480917T033|1948-09-17|M|20100305T021", "message card relative copy list", Same);
        row("accents", "Wiren, Eva||2010-01-01|F", "Wirén, Eva||2010-01-01|F", "Wiren, Eva||2010-01-01|F", "", ToBeAsked);
        row("names the other way round", "Ali, Hassan||2010-01-01|M", "Hassan, Ali||2010-01-01|M", "", "", ToBeAsked);
        row("either may have it the other way round", ali, ali, "Ali, Hassan||2010-01-01|M", "list", ToBeAsked);
        row("either, and one has no comma", ali, ali, plainAli, "list", ToBeAsked);
        row("either, and he has no comma", plainAli, plainAli, ali, "list", ToBeAsked);
        row("either, and none has a comma", plainAli, plainAli, "Hassan Ali||2010-01-01|M", "list", ToBeAsked);
        row("without a comma", plainAli, ali, "Hassan, Omar||2010-01-01|M", "message card relative", Same);
        row("his number tells", numberedAli, numberedAli, "Ali, Hassan|20100305T041|2010-03-05|M", "message card copy list", Same);
        row("somebody else", "Persson, Karl|20100305T022|1951-06-30|M", rut, "", "", Another);
        row("his number, another's name", "Persson, Karl|20100305T021||", per, "", "", Another);
    }
    void onlyWhoIsSureIsTakenUnasked()
    {
        QFETCH(QString, named);
        QFETCH(QString, patient);
        QFETCH(QString, another);
        const TZVPerson person = Person(named);
        Desk desk;
        QCOMPARE(desk.Load(here, Person(patient)), "");
        TZVPerson candidate = Person(another);
        if (!another.isEmpty())
            QCOMPARE(desk.Register(other, candidate), "");
        if (const QString former = another.section('|', 4); !former.isEmpty()) {
            desk.clinic.Run("INSERT INTO CodeNumberHistory (CodeNumberHistoryID, PatientID, CodeNumber, CodeNumberKey) VALUES (99, ?, ?, ?)", {other, former, former});
            candidate.codeNumber = former;
        }
        QStringList unasked;
        for (const auto &[road, told] : {std::pair("message", desk.FileResult(person)), {"card", desk.ReadCard(person)}, {"relative", desk.FollowRelative(person)},
                                         {"copy", desk.FileCopy(person)}, {"list", desk.Load(here, person)}}) {
            if (told.isEmpty())
                unasked << road;
            else if (told != "PatientID missing")
                QVERIFY2(told.contains(person.name) && told.contains(Person(patient).name), qPrintable(told));
            if (!another.isEmpty() && !told.isEmpty() && QStringList{"message", "card"}.contains(road))
                QVERIFY2(told.section("Another patient", 1).contains(DescribePerson(FrameData()->LoadPerson(PatientID(other)))), qPrintable(told));
        }
        QTEST(unasked.join(' '), "unasked");
        TCodeNumberHandler().SetCodeNumber("0");        // loads the rules
        QTEST(Compare(*FrameData()->codeNumberRules, person, Person(patient), another.isEmpty() ? QList<TZVPerson>() : QList{candidate}), "likeness");
    }

    void whoIsRegisteredTwiceIsNamedOnce()
    {
        Desk desk;
        int id = here;
        for (const char *const text : {"Alm, Flicka|20240601T022|2024-06-01|F", "Alm, Rut|20240601T042|2024-06-01|F", "Alm, Flicka||2024-06-01|F", "Alm, Flicka||2024-06-01|F"})
            QCOMPARE(desk.Register(id++, Person(text)), "");
        desk.clinic.Run("UPDATE Patient SET MasterPatientID = PatientID - 2 WHERE PatientID IN (?, ?)", {here + 2, other + 2});
        for (const char *const number : {"20240601T022", "20240601T032"})
            QCOMPARE(desk.FileResult(Person(QString("Alm, Flicka|%1|2024-06-01|F").arg(number))).section("too: ", 1), DescribePerson(FrameData()->LoadPerson(PatientID(other))));
    }
};

TEST_CLASS(TestWhoseIsIt)
#include "whoseisit.moc"
