#include "controls/richtext/richview.h"
#include "frames/web/webview.h"
#include "modules/prescriptions/danish/qvrweb.h"
#include "tests/support/casebooks.h"
#include "tests/support/prescribingdk.h"
#include "tests/support/run/answers.h"
#include "tests/support/run/run.h"
#include <QTcpServer>
#include <QTcpSocket>
#ifndef Q_MOC_RUN
#include <future>
#endif

namespace {
QString Names(const QList<qvr::Drug> &drugs)
{
    QStringList names;
    for (const qvr::Drug &drug : drugs)
        names << drug.TradeName;
    return names.join('|');
}

struct SampleService {
    SampleService()
    {
        process.start(QCoreApplication::applicationDirPath() + "/zrk-sil", {"0"});
        process.waitForReadyRead();
        address = "http://127.0.0.1:" + process.readAll().trimmed().split(':').last() + qvrweb::endpointPath;
    }
    ~SampleService() { Stop(); }
    void Stop()
    {
        process.kill();
        process.waitForFinished();
    }
    QProcess process;
    QString address;
};

// Knows what neither source does: interactions, and a drug with several product texts.
struct FullSource : qvrWebSoap {
    const DrugDatabase sample = MakeQVRDummy({});

    std::optional<qvr::QVRVersion> getQVRVersion() override { return {}; }
    QList<qvr::Drug> getDrugsByTradeName(const QString &name) override { return sample->getDrugsByTradeName(name); }
    QList<qvr::Drug> getDrugsByAtcCode(const QString &) override { return {}; }
    std::optional<qvr::Drug> getDrugByDrugId(const QString &id) override { return sample->getDrugByDrugId(id); }
    QList<qvr::Article> getArticlesByTradeName(const QString &) override { return {}; }
    QList<qvr::Article> getArticlesByAtcCode(const QString &) override { return {}; }
    QList<qvr::Article> getArticlesByQVRDrugID(const QString &) override { return {}; }
    QList<qvr::DosagePattern> getDosagePattern(const QString &) override { return {}; }
    QList<qvr::IndicationPattern> getIndicationPattern(const QString &) override { return {}; }
    QList<qvr::Drug> getDrugsByDrugIdList(const QStringList &ids) override { return sample->getDrugsByDrugIdList(ids); }
    QList<qvr::FassText> getFassTextsByDrugId(const QString &) override
    {
        return {{.TradeName = "Lugnprov", .CompanyName = "A", .Text = "<p>First</p>"},
                {.TradeName = "Lugnprov<br>oral", .CompanyName = "<b>", .Text = "<p>Second</p>"}};
    }
    QList<qvr::DrugInteraction> getInteractionsByDrugIdAgainstAll(const QString &, const QString &severity) override
    {
        if (severity == "D")
            return {{2, {"41", "123"}, 2, "D"}, {3, {"31", "41"}, 1, "D"}};
        return severity == "C" ? QList<qvr::DrugInteraction>{{1, {"12", "41"}, 1, "C"}} : QList<qvr::DrugInteraction>();
    }
    QList<qvr::ShortInteraction> getShortInteractionsByInteractionIdList(const QList<int> &) override
    {
        return {{1, {{"Effect", "Sleepy"}, {"Advice", "Wait"}}}};
    }
};
}

class TestDanishDrugs : public QObject {
    Q_OBJECT

private slots:
    void bothSourcesKnowTheSample_data()
    {
        QTest::addColumn<bool>("isService");
        QTest::newRow("workbook") << false;
        QTest::newRow("service") << true;
    }
    void bothSourcesKnowTheSample()
    {
        QFETCH(bool, isService);
        const Answers told;
        const SampleService service;
        const DrugDatabase source = isService ? MakeQVRObj(service.address) : MakeQVRDummy({});
        QCOMPARE(source->getQVRVersion()->VersionLMS, "LMS 2024-06");
        QCOMPARE(Names(source->getDrugsByTradeName("DOL%")), "Dolprov|Dolprov Forte");
        QCOMPARE(Names(source->getDrugsByAtcCode("N05BA01")), "Lugnprov|Lugnprov Forte");
        const qvr::Drug dolprov = *source->getDrugByDrugId("12");           // Morprov, 123, stands before it
        QVERIFY(dolprov.TradeName == "Dolprov" && dolprov.AtcCode == "N02BE01" && dolprov.StrengthNumeric == 500);
        QVERIFY(dolprov.DosDispensable && dolprov.BenefitClause && !dolprov.Narcotic && source->getDrugByDrugId("123")->Narcotic);
        QCOMPARE(source->getArticlesByQVRDrugID("12").size(), 3);
        const QList<qvr::Article> packages = source->PackagesOf("12");
        QVERIFY(packages.size() == 2 && packages[1].ArticleNo == 501202 && packages[1].PackageSizeText == "20 stk." && packages[1].PriceTotal == 20.25);
        QCOMPARE(source->getArticlesByTradeName("lugn%").size() + source->getArticlesByAtcCode("J01%").size(), 4);
        QCOMPARE(source->getDosagePattern("12").size(), 2);
        QCOMPARE(source->getIndicationPattern("123").value(0).IndicationText, "mod stærke smerter");
        if (isService)
            QVERIFY_THROWS_EXCEPTION(qvr::DrugNotFound, source->getDrugByDrugId("1"));
        else
            QVERIFY(!source->getDrugByDrugId("1"));
        QCOMPARE(told.texts, QStringList());
    }

    void aServiceThatIsGoneIsToldAndTimed()
    {
        QFile log(QCoreApplication::applicationDirPath() + "/QVR_FunctionTimes.txt");
        QVERIFY(log.open(QFile::ReadWrite | QFile::Truncate | QFile::Unbuffered));
        const auto remove = qScopeGuard([&] { log.remove(); });
        const Answers told;
        SampleService service;
        DrugDatabase source = MakeQVRObj(service.address);
        source->getQVRVersion();
        service.Stop();
        QVERIFY(source->getDrugsByAtcCode("N%").isEmpty() && !source->getDrugByDrugId("12"));
        QCOMPARE(told.texts.size(), 2);
        QVERIFY(told.texts[1].startsWith("Exception on call to QVR webservice!\r\n\r\nQVR-method:  getDrugsByDrugId\r\n\r\nError:  The drug service"));
        source.reset();
        QCOMPARE(QString(log.readAll()).remove(QRegularExpression("\t[0-9.,]+\r")),
                 "FunctionName\tTime (s)\r\nGetqvrWebSoap\nQVRVersion\ngetDrugsByAtcCode\ngetDrugByDrugId\n");
    }

    void theServiceIsAskedInItsOwnWords()
    {
        QByteArray request;
        std::promise<int> port;
        auto served = std::async(std::launch::async, [&] {
            QTcpServer server;
            server.listen(QHostAddress::LocalHost);
            port.set_value(server.serverPort());
            server.waitForNewConnection(5000);
            QTcpSocket *const socket = server.nextPendingConnection();
            while (!request.contains("</soapenv:Envelope>") && socket->waitForReadyRead(5000))
                request += socket->readAll();
            socket->write("HTTP/1.0 200 OK\r\n\r\n<Envelope><Body><r><list><i href='#a'/><i href='#a'/></list></r>"
                          "<Drug id='a'><QVRDrugID>7</QVRDrugID><TradeName>Twice</TradeName></Drug></Body></Envelope>");
            socket->waitForBytesWritten();
            socket->close();
        });
        QCOMPARE(Names(MakeQVRObj(QString("http://127.0.0.1:%1/").arg(port.get_future().get()))->getDrugsByAtcCode("N%")), "Twice");
        served.get();
        QVERIFY(request.contains("/ws/qvrWeb/getDrugsByATCCode\"\r\n") && request.contains(">N%</sATCCode>"));
    }

    // The sample clinic's service takes them from the same place as the client, and would agree with it on wrong ones.
    void theServiceAnswersInItsOwnWords()
    {
        const auto read = [](const QString &names, auto record) {           // the value of each is its place
            QByteArray fields;
            int place = 0;
            for (const QString &name : names.split(' '))
                fields += QString("<%1>%2</%1>").arg(name).arg(++place).toUtf8();
            soap::Read(ReadSoapMessage("<Envelope><Body><r>" + fields + "</r></Body></Envelope>"), record);
            return record;
        };
        const auto drug = read("QVRDrugID TradeName ATCCode FormTextShort FormText StrengthNumeric StrengthUnit StrengthText CompanyName", qvr::Drug());
        QCOMPARE((QStringList{drug.QVRDrugId, drug.TradeName, drug.AtcCode, drug.FormTextShort, drug.FormText, QString::number(drug.StrengthNumeric),
                              drug.StrengthUnit, drug.StrengthText, drug.CompanyName}.join(' ')), "1 2 3 4 5 6 7 8 9");
        for (const auto &[name, mark] : {std::pair("Narcotic", &qvr::Drug::Narcotic), {"WarningTraffic", &qvr::Drug::WarningTraffic},
                                         {"WarningLactation", &qvr::Drug::WarningLactation}, {"WarningPregnancy", &qvr::Drug::WarningPregnancy},
                                         {"Interaction", &qvr::Drug::Interaction}, {"PrescNotNeeded", &qvr::Drug::PrescNotNeeded},
                                         {"DosDispensable", &qvr::Drug::DosDispensable}, {"EuroMedic", &qvr::Drug::EuroMedic},
                                         {"BenefitClause", &qvr::Drug::BenefitClause}})
            QVERIFY2(read(name, qvr::Drug()).*mark, name);
        const auto a = read("QVRDrugID ArticleNo PackageSizeNumeric PackageSizeUnit PackageSizeText PackageText PriceGroup PriceTotal PriceUnit PriceDDD "
                            "PriceCheapest", qvr::Article());
        QCOMPARE((QStringList{a.QVRDrugId, a.PackageSizeUnit, a.PackageSizeText, a.PackageText, a.PriceGroup}.join(' ')), "1 4 5 6 7");
        QCOMPARE(std::tuple(a.ArticleNo, a.PackageSizeNumeric, a.PriceTotal, a.PriceUnit, a.PriceDDD, a.PriceCheapest), std::tuple(2, 3, 8, 9, 10, 11));
        const auto dosage = read("DosageID DosageText SortOrder", qvr::DosagePattern());
        QCOMPARE(std::tuple(dosage.DosageId, dosage.DosageText, dosage.SortOrder), std::tuple(1, "2", 3));
        const auto indication = read("IndicationID IndicationText SortOrder", qvr::IndicationPattern());
        QCOMPARE(std::tuple(indication.IndicationId, indication.IndicationText, indication.SortOrder), std::tuple(1, "2", 3));
    }

    void whatASourceMayKnowBesides()
    {
        const CaseBooks desk;
        const DrugDatabase source = std::make_shared<FullSource>();
        TZVPrescriptionDkInteraction page(source, {});
        const auto shown = [&] { return page.findChild<TRichView *>("rvInter")->toPlainText().simplified(); };
        page.Check("41", false);
        QCOMPARE(shown().section(' ', 0, 7), "C1 Dolprov, tabletter Effect Sleepy Advice Wait D2");
        page.findChild<QRadioButton *>("rb2")->click();
        QVERIFY2(shown().contains(QRegularExpression("^D2 Morprov.* D1 Penprov.* C1 Dolprov")), qPrintable(shown()));

        TZVPrescriptionDkFass fass(source);
        AnswerDialog([](QWidget &d) { d.findChild<QListWidget *>()->setCurrentRow(1), Trigger(d, "Button1"); });
        QVERIFY(fass.Load("41", {}));
        QVERIFY(fass.findChild<WebView *>()->GetText().contains("Second") && fass.findChild<QLabel *>("lblTradeName")->text() == "Lugnprov, oral");
        AnswerDialog([](QWidget &d) { static_cast<QDialog &>(d).reject(); });
        QVERIFY(!fass.Load("12", {}) && fass.findChild<WebView *>()->GetText().contains("Second"));
    }

    void aWorkbookOfTheClinicsOwn()
    {
        QStringList drugs{"Id"};
        for (int i = 0; i < 301; ++i)
            drugs << QString("7%1|Many|||2.5").arg(i);
        drugs << "7|Own|||2,5||2.5" << "8|Unreadable|||two" << "" << "9|Below the end";
        const QTemporaryDir folder;
        CaseBooks desk;
        const auto forget = qScopeGuard(ForgetQvrUrls);
        desk.clinic.Run("UPDATE DrugService SET URLList = ? WHERE Name = 'DK'", {QString("qvr.XLS//" + MakeWorkbook(folder, {{"Drugs", drugs}}))});
        QStringList errors;
        SetErrorHandler([&](QObject *, std::exception_ptr error) {
            try {
                std::rethrow_exception(error);
            } catch (const Error &caught) {
                errors << caught.Text();
            }
        });
        const auto restore = qScopeGuard([] { SetErrorHandler({}); });
        const DrugDatabase source = ConnectQvr();
        QCOMPARE(source->getDrugsByTradeName("many%").size(), 300);
        QCOMPARE(source->getDrugsByDrugIdList({"7"}).first().TradeName, "Own");
        QCOMPARE(source->getDrugByDrugId("7")->StrengthNumeric, 2.5f);
        QVERIFY(!source->getDrugByDrugId("9") && errors.isEmpty());
        QVERIFY(!source->getDrugByDrugId("8") && source->PackagesOf("7").isEmpty());
        QVERIFY(errors.size() == 2 && errors[0].contains("two") && errors[1].endsWith("Could not find worksheet Articles"));
        QVERIFY_THROWS_EXCEPTION(Error, source->getQVRVersion());
        QVERIFY_THROWS_EXCEPTION(Error, MakeQVRDummy(folder.filePath("Drugs.txt")));
        QFile book(folder.filePath("my drugs.xls"));
        QVERIFY(book.open(QFile::ReadWrite));
        const qsizetype size = book.readAll().indexOf(QByteArray("\0\2\x0e\0", 4));      // how many rows there are, as the sheet says
        QVERIFY(size > 0 && book.seek(size + 8) && book.write("\1\0\1\0", 4) == 4);
        book.close();
        QVERIFY_THROWS_EXCEPTION(Error, MakeQVRDummy(folder.filePath("my drugs.xls")));
        QVERIFY(QFile::resize(folder.filePath("my drugs.xls"), 3000));
        QVERIFY_THROWS_EXCEPTION(Error, MakeQVRDummy(folder.filePath("my drugs.xls")));
    }
};

TEST_CLASS(TestDanishDrugs)
#include "danishdrugs.moc"
