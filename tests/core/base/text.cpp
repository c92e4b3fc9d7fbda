#include "core/base/text.h"
#include "core/base/dates.h"
#include "core/base/error.h"
#include "core/base/files.h"
#include "core/base/momenttext.h"
#include "core/base/storedtext.h"
#include "tests/support/run/run.h"

class TestText : public QObject {
    Q_OBJECT

private slots:
    void cleanup() { SetNow(EmptyDate); }

    void fieldsOfAText()
    {
        QCOMPARE(GetToken("a::c", 2, ':', "none"), "none");
        QCOMPARE(GetToken(":b", 1, ':', "none"), "none");
        QCOMPARE(GetToken("a:b:", 2, ':'), "b");
        QCOMPARE(GetToken("a", 0, ':', "none"), "none");
        QCOMPARE(CountTokens("a;", ';'), 2);
        QCOMPARE(CountTokens("", ';'), 0);
        const std::pair<int, const char *> deleted[] = {{1, "b;c"}, {2, "a;c"}, {3, "a;b"}, {0, "a;b;c"}, {4, "a;b;c"}};
        for (const auto &[n, rest] : deleted)
            QCOMPARE(DeleteToken("a;b;c", n, ';'), rest);
        QCOMPARE(GetIndexFromItemName("OverView[12]"), 12);
        QCOMPARE(GetIndexFromItemName("OverView"), -1);
    }

    void lineBreaksAndNumbers()
    {
        QCOMPARE(ReplaceLineBreaks("a\r\nb\rc\nd", " "), "a b cd");
        QCOMPARE(NormalizeLineBreaks("a\nb\rc\r\n\r\n"), "a\r\nb\r\nc\r\n");
        QCOMPARE(NormalizeLineBreaks(""), "");
        QCOMPARE(EscapeXML("<a b='1' c=\"&lt;\">"), "&lt;a b='1' c=&quot;&amp;lt;&quot;&gt;");
        QCOMPARE(ExtractLeadingNumber("ca 40 mg x 2"), 40);
        const std::pair<qint64, const char *> sizes[] = {{0, "0 B"}, {1023, "1 023 B"}, {1024, "1 KB"}, {1536, "1,5 KB"}, {1049000, "1 MB"},
                                                          {5LL << 40, "5 120 GB"}};
        for (const auto &[bytes, text] : sizes)
            QCOMPARE(FormatByteSize(bytes).replace(QChar::Nbsp, ' '), text);
        const std::pair<const char *, int> checks[] = {{"7992739871", 3}, {"0000", 10}, {"5", 9}, {"50", 5}, {"62", 0}, {"91", 9}, {"18", 2}, {"59", 6}};
        for (const auto &[digits, check] : checks)
            QCOMPARE(CheckDigitMod10(digits), check);
    }

    void uniqueNamesAreIdentifiers()
    {
        const QString name = CreateUniqueName("P");
        QVERIFY(QRegularExpression("^P[0-9A-F]{8}(_[0-9A-F]{4}){3}_[0-9A-F]{12}$").match(name).hasMatch());
        QVERIFY(name != CreateUniqueName("P"));
        QVERIFY(IsGUIDString("{00000555-0000-0010-8000-00AA006D2EA4}"));
        QVERIFY(!IsGUIDString("00000555-0000-0010-8000-00AA006D2EA4"));
    }

    void base64SurvivesLineBreaks()
    {
        QByteArray bytes;
        for (int i = 0; i < 40000; i++)
            bytes += char(i * 7);
        QByteArray text = Base64EncodeAnsi(bytes).toLatin1();
        QVERIFY(!text.contains('\n'));
        for (int at = 70; at < text.size(); at += 72)
            text.insert(at, "\r\n");
        QCOMPARE(Base64DecodeAnsi(text), bytes);
        QBuffer source(&text), target;
        source.open(QIODevice::ReadOnly);
        target.open(QIODevice::WriteOnly);
        Base64DecodeStream(source, target);
        QCOMPARE(target.data(), bytes);
        QVERIFY_THROWS_EXCEPTION(ConvertError, Base64DecodeAnsi("a picture!"));
    }

    void datesShowAndTravel()
    {
        const DateTime moment(QDate(2024, 6, 15), QTime(9, 5, 7, 8));
        QCOMPARE(DateToDisplayString(false, moment), "2024-06-15");
        QCOMPARE(DateToDisplayString(true, moment), "2024-06-15 09:05");
        QCOMPARE(TimeToShortString(moment), "09:05");
        QCOMPARE(DateTimeToXML(moment), "2024-06-15T09:05:07.008");
        QCOMPARE(DateTimeToXML(moment.Day()), "2024-06-15T00:00:00.000");
        QCOMPARE(DateTimeToXMLDate(moment), "2024-06-15");
        for (const QString &none : {DateToDisplayString(true, EmptyDate), TimeToShortString(EmptyDate), DateTimeToXML(EmptyDate)})
            QCOMPARE(none, "");
        for (const char *zone : {"", "Z", "+02:00", "-0500"})
            QCOMPARE(XMLToDateTime("2024-06-15T09:05:07.008" + QString(zone)), moment);
        QCOMPARE(XMLToDateTime("2024-06-15T09:05:07.0084999"), moment);
        QCOMPARE(XMLToDateTime("2024-06-15"), moment.Day());
        QCOMPARE(XMLToDateTime("2024-06-14T24:00:00"), moment.Day());
        for (const char *bad : {"", "2024-13-15", "2024-06-15T25:00:00", "15.6.2024", "2024-06-15T09:05:07 and more"})
            QVERIFY_THROWS_EXCEPTION(ConvertError, XMLToDateTime(bad));
        QCOMPARE(DiffMinutes(DateTime(QDate(2024, 1, 1), QTime(11, 40, 10)), DateTime(QDate(2024, 1, 1), QTime(10, 40, 30))), 60);
    }

    void typedDates()
    {
        SetNow(DateTime(QDate(2024, 6, 15)));
        const std::pair<const char *, QDate> typed[] = {
            {"2013-05-12", {2013, 5, 12}}, {"2013.5.12.", {2013, 5, 12}}, {"2013/05/12", {2013, 5, 12}}, {" 2013 05 12 ", {2013, 5, 12}},
            {"20130512", {2013, 5, 12}}, {"130512", {2013, 5, 12}}, {"12052013", {}}, {"340101", {2034, 1, 1}}, {"350101", {1935, 1, 1}},
            {"24-02-29", {2024, 2, 29}}, {"13/1-27", {}}, {"31/12-26", {}}, {"13.6.27", {}}, {"23-02-29", {}}, {"2013", {}}, {"2013-0", {}},
            {"2013-05-123", {}}, {"Holm", {}}, {"", {}}};
        for (const auto &[text, date] : typed) {
            DateTime parsed;
            QCOMPARE(TryParseDate(text, parsed), date.isValid());
            QCOMPARE(parsed.ToQDate(), date);
        }
        DateTime parsed;
        QVERIFY(TryParseDateTime(DateTimeToShortString(DateTime(QDate(2024, 6, 15), QTime(21, 5))), parsed));
        QCOMPARE(parsed, DateTime(QDate(2024, 6, 15), QTime(21, 5)));
        QVERIFY(TryParseDateTime("2024-06-15 9:05:30 pm", parsed));
        QCOMPARE(parsed, DateTime(QDate(2024, 6, 15), QTime(21, 5, 30)));
        QVERIFY(!TryParseDateTime("2024-06-15 24:05", parsed));
        QVERIFY(!TryParseDateTime("21:05", parsed));
        const std::pair<const char *, QTime> times[] = {{"8:30", {8, 30}}, {"0830", {8, 30}}, {" 830", {8, 30}}, {"8", {8, 0}}, {"8.30 pm", {20, 30}},
                                                        {"12 am", {0, 0}}, {"24", {}}, {"8:61", {}}, {"", {}}, {"morning", {}}};
        for (const auto &[text, time] : times) {
            QTime read;
            QCOMPARE(TryParseTime(text, read), time.isValid());
            QCOMPARE(read, time);
        }
    }

    // The formats are read once, so each country has a program of its own.
    void datesOfOtherCountries()
    {
        const QString country = qEnvironmentVariable("ZRK_TEST_LOCALE");
        if (country.isEmpty()) {
            const auto reset = qScopeGuard([] {
                qunsetenv("ZRK_TEST_LOCALE");
                qunsetenv("ZRK_TEST_ZONE");
            });
            for (const auto &[other, zone] : {std::pair("da_DK", "Europe/Copenhagen"), {"lv_LV", "Europe/Riga"}}) {
                qputenv("ZRK_TEST_LOCALE", other);
                qputenv("ZRK_TEST_ZONE", zone);
                QCOMPARE(QProcess::execute(QCoreApplication::applicationFilePath(), {"text", "datesOfOtherCountries", "-silent"}), 0);
            }
            return;
        }
        const DateTime day(QDate(2013, 5, 12));
        DateTime parsed;
        for (const QString &text : {DateToDisplayString(false, day), QString("12-05-2013"), QString("12.5.2013."), QString("12/05/13"), QString("12052013"),
                                    QString("120513"), QString("2013-05-12"), QString("20130512")}) {
            QVERIFY2(TryParseDate(text, parsed), qPrintable(text));
            QCOMPARE(parsed, day);
        }
        QVERIFY(DateToDisplayString(false, day).startsWith("12"));
        QCOMPARE(StoredDate(DateToDisplayString(false, day)), "2013-05-12");
        QCOMPARE(ShownDate("2013-05-12"), DateToDisplayString(false, day));
        QCOMPARE(StoredNumber("3,375"), "3.375");
        QCOMPARE(ShownNumber("3.375"), "3,375");
        for (const char *const text : {"", "05/12/2013", "omkring 12,5", "1.250,50", "-"}) {        // of earlier versions, or neither
            QCOMPARE(ShownDate(text), text);
            QCOMPARE(ShownNumber(text), text);
        }
        QVERIFY(DateToDisplayString(false, day).contains("2013"));
        QVERIFY(TryParseDateTime(DateTimeToShortString(DateTime(day.ToQDate(), QTime(21, 5))), parsed));
        const bool danish = country == "da_DK";
        QVERIFY(MomentText(DateTime(day.ToQDate(), QTime(21, 5, 9))).endsWith(danish ? "21.05.09" : "21:05:09"));
        // These days began with the hour that the clocks left out.
        const DateTime born(danish ? QDate(1940, 5, 15) : QDate(1982, 4, 1));
        QCOMPARE(DateToDisplayString(false, born), danish ? "15.05.1940" : "01.04.1982");
        QCOMPARE(DateTimeToXML(born), danish ? "1940-05-15T00:00:00.000" : "1982-04-01T00:00:00.000");
        QCOMPARE(parsed, DateTime(day.ToQDate(), QTime(21, 5)));
    }

    void ages()
    {
        const DateTime birth(QDate(2013, 5, 31));
        const std::pair<QDate, const char *> ages[] = {{{2013, 5, 31}, "0 days"}, {{2013, 6, 1}, "1 day"}, {{2013, 7, 30}, "60 days"},
            {{2013, 7, 31}, "2 months"}, {{2015, 5, 30}, "23 months"}, {{2015, 5, 31}, "2 years"}, {{2015, 6, 30}, "2 years"},
            {{2015, 7, 1}, "2 years 1 month"}, {{2024, 6, 15}, "11 years"}};
        for (const auto &[day, text] : ages) {
            QCOMPARE(FormatAgeBetween(DateTime(day), birth), text);
            QCOMPARE(FormatAgeBetween(birth, DateTime(day)), text);
        }
        QCOMPARE(FormatAgeBetween(EmptyDate, birth), "");
    }

    void temporaryFiles()
    {
        QString name;
        {
            TZVTempFile file("pdf");
            name = file.GetFileName();
            QVERIFY(QRegularExpression("/[0-9A-F]{8}\\.pdf$").match(name).hasMatch());
            QCOMPARE(QFile::permissions(name) & (QFile::ReadGroup | QFile::ReadOther | QFile::WriteGroup | QFile::WriteOther), QFile::Permissions());
            QCOMPARE(QFile::permissions(QFileInfo(name).path()) & (QFile::ReadOther | QFile::ExeOther | QFile::ReadGroup), QFile::Permissions());
            QByteArray text = "Holm, Per";
            QBuffer in(&text), out;
            in.open(QIODevice::ReadOnly);
            out.open(QIODevice::WriteOnly);
            file.LoadFromStream(in);
            file.SaveToStream(out);
            QCOMPARE(out.data(), text);
        }
        QCOMPARE(GetFileSizeOf(name), -1);
        QVERIFY_THROWS_EXCEPTION(EZVTempFileError, TZVTempFile("/no/such/folder", true, "xml"));
        const QString kept = NewRecordFileName("rs");
        QCOMPARE(GetFileSizeOf(kept), 0);
        QVERIFY(QDir(QFileInfo(kept).path()).removeRecursively());      // the computer has tidied up
        QVERIFY(QFileInfo::exists(TZVTempFile("rs").GetFileName()));
    }

    void temporaryFilesTakeOverNothing()
    {
        QTemporaryDir folder;
        const QString first = TZVTempFile(folder.path(), true, "xml").GetFileName();
        bool number = false;
        const unsigned next = QFileInfo(first).baseName().toUInt(&number, 16) + 1;
        QVERIFY(number);
        const auto name = [&](unsigned n) { return folder.filePath(QString::asprintf("%08X.xml", n)); };
        QFile there(name(next));
        QVERIFY(there.open(QIODevice::WriteOnly) && there.write("mine") == 4);
        there.close();
        QVERIFY(QFile::link(folder.filePath("elsewhere"), name(next + 1)));      // a link that leads nowhere yet
        TZVTempFile file(folder.path(), false, "xml");
        QCOMPARE(file.GetFileName(), name(next + 2));
        QCOMPARE(GetFileSizeOf(there.fileName()), 4);
        QVERIFY(!QFileInfo::exists(folder.filePath("elsewhere")));
    }

    void dataFilesAreFoundInAnyCase()
    {
        QTemporaryDir folder;
        QFile file(folder.filePath("Debug.txt"));
        QVERIFY(file.open(QIODevice::WriteOnly));
        QCOMPARE(FindFile(folder.path(), "debug.txt"), file.fileName());
        QCOMPARE(FindFile(folder.path(), "Color.txt"), folder.filePath("Color.txt"));
        QVERIFY(GetUserDataFolder().endsWith("/Zarvik/ZRK/"));
        QVERIFY(GetUserDataFolder() != GetCommonDataFolder());
    }
};

TEST_CLASS(TestText)
#include "text.moc"
