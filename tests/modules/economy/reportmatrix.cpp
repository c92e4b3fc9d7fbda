#include "modules/economy/reports/reportevaluation.h"
#include "modules/economy/reports/reportrun.h"
#include "tests/support/clinic/sampleclinic.h"
#include "tests/support/run/answers.h"
#include "tests/support/run/run.h"

namespace {
constexpr std::array<bool, 5> everything{true, true, true, true, true};

// One row that counts everything, and a column for each of these output types.
IXMLEcReport Definition(const QList<int> &outputs, const QList<int> &items = {})
{
    const IXMLEcReport report = EconomyReportXML::NewEcReport();
    InitEcReportCondition(report.RowCond().Add(), 1, 1, true);
    for (int id = 2; const int output : outputs) {
        InitEcReportCondition(report.ColCond().Add(), 1, id, true);
        const IXMLOutputCell cell = report.OutputCell().Add();
        cell.SetRow(1);
        cell.SetCol(id++);
        cell.SetOutputType(output);
        SetValues(cell.ItemID(), items);
    }
    return report;
}
}

class TestReportMatrix : public QObject {
    Q_OBJECT

private slots:
    void aFilterJoinsItsConditions()
    {
        TMatrixFilter filter;
        const auto accepts = [&](const std::vector<int> &items, int status = 0) { return filter.Accepts(101, 1, status, items); };
        QVERIFY(!accepts({}));
        filter.SetRefundCancelFlags({false, false, true});
        QVERIFY(accepts({}, 3) && !accepts({}, 1) && !accepts({}));
        filter.SetRefundCancelFlags(everything);
        filter.SetItemCond3({3}, false, true);
        QVERIFY(accepts({9}));
        filter.SetItemCond1({7, 1}, false);
        filter.SetItemCond2({2}, true);
        QVERIFY(accepts({3, 2}) && accepts({1}) && !accepts({1, 2}) && !accepts({9}));
        filter.SetItemCond3({3}, false, false);
        QVERIFY(!accepts({3}) && !accepts({1}) && accepts({3, 7}));
        filter.SetArticles({102}, false);
        QVERIFY(!accepts({3, 7}));
    }

    void anOldDefinitionKeepsItsCells()
    {
        const Answers answers;
        const IXMLEcReport report = EconomyReportXML::GetEcReport(LoadXMLText(
            "<EcReport><RowCond/><RowCond/><ColCond/><ColCond/><ColCond/><OutputCell><Row>0</Row><Col>0</Col></OutputCell>"
            "<OutputCell><Row>1</Row><Col>2</Col></OutputCell><OutputCell><Row>9</Row><Col>1</Col></OutputCell></EcReport>"));
        UpgradeEcReportIDs(report);
        UpgradeEcReportIDs(report);
        QStringList cells;
        for (const IXMLOutputCell &cell : report.OutputCell())
            cells << QString("%1:%2").arg(cell.Row()).arg(cell.Col());
        QCOMPARE(cells, QStringList({"1:3", "2:5", "9:4"}));
        QCOMPARE(answers.texts, QStringList{"err"});
    }

    void everyOutputTypeHasItsFigure()
    {
        SampleClinic clinic;
        const SampleSession session(clinic, "siv");
        clinic.Run("UPDATE TrArticle SET SubComp = -10000 WHERE TrArticleID = 2");
        clinic.Run("UPDATE TrArticleItem SET SubComp = 70000 WHERE TrArticleID = 2");
        const IXMLEcReport definition = Definition({0, 1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 1}, {2, 3});
        definition.OutputCell().Items(11).SetCol(99);
        TEcReport report(definition.OwnerDocument(), 1, {});
        QCOMPARE(report.RunSession(1), 4 * 12);
        const EcReportPrintData data(report);
        QStringList figures;
        for (int field = 1; field < data.items.FieldCount(); ++field)
            figures << data.items.Value(field).toString();
        QCOMPARE(figures.join(';'), ";4;552.5;-1;3;252.5;7;50.5;502;50.5;202;");
    }
};

TEST_CLASS(TestReportMatrix)
#include "reportmatrix.moc"
