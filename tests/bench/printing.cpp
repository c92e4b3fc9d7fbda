#include "reports/report.h"
#include "tests/support/run/run.h"

// A list of 10,000 records on about 300 pages, some with a comment that takes several lines.
class BenchPrinting : public QObject {
    Q_OBJECT

    static constexpr int rowCount = 10000;
    Recordset rows_{QList<FieldDef>{{"Day", FieldType::DateTime}, {"Text", FieldType::String, 40}, {"Comment", FieldType::Memo},
                                    {"Owner", FieldType::String, 50}}};
    TppReport report_;

    static int PeakMegabytes()
    {
        QFile status("/proc/self/status");
        static const QRegularExpression peak("VmHWM:\\s*(\\d+)");
        return status.open(QIODevice::ReadOnly) ? peak.match(QString::fromLatin1(status.readAll())).captured(1).toInt() / 1024 : 0;
    }

private slots:
    void initTestCase()
    {
        for (int i = 0; i < rowCount; ++i)
            rows_.AddRow({QVariant::fromValue(DateTime(40000.0 + i)), QString("Finding number %1").arg(i),
                          i % 10
                          ? QVariant() : QVariant(QString("Seen again after some weeks, no change since the last visit. ").repeated(2)),
                          "Anna Berg, Läkare"});
        report_.mainPipeline = report_.AddPipeline(std::make_unique<TppDBPipeline>("MainDataSet", "Finding", rows_));
        report_.LoadTemplate("object Report: TppReport; UserName = 'Findings'\n  include 'Head'\n  object Row: TppBand; Height = 5\n"
                             "    object A: TppDBText; Width = 22; DataField = 'Day'; DisplayFormat = 'date'; end\n    object B: TppDBText; Left = 24; Width = 50; DataField = 'Text'; end\n"
                             "    object C: TppDBMemo; Left = 76; Width = 60; DataField = 'Comment'; end\n    object D: TppDBText; Left = 138; Width = 42; DataField = 'Owner'; end\n"
                             "  end\nend\n");
    }

    void firstPageOfThePreview()
    {
        QBENCHMARK
        {
            report_.Start();
            QVERIFY(report_.GetPage(1).items.size() > 100);
        }
        QVERIFY2(report_.PageCount() > 200, qPrintable(QString::number(report_.PageCount())));
    }

    void allPagesToPDF()
    {
        const QTemporaryDir folder;
        report_.device = TppProducer::PDFFile;
        report_.fileName = folder.filePath("findings.pdf");
        QBENCHMARK_ONCE { QVERIFY(report_.Print()); }
        qInfo("%d pages, %lld KB, at most %d MB of memory", report_.PageCount(), QFileInfo(report_.fileName).size() / 1024, PeakMegabytes());
        QVERIFY(PeakMegabytes() < 500);
    }
};

TEST_CLASS(BenchPrinting)
#include "printing.moc"
