#include "tests/modules/economy/registerdesk.h"
#include "tests/support/run/run.h"

namespace {
// 5,000 articles of four items each, half of them in a category.
void FillCatalogue(SampleClinic &clinic)
{
    const QString numbers = " WITH RECURSIVE n(i) AS (SELECT 1000 UNION ALL SELECT i + 1 FROM n WHERE i < 5999) ";
    clinic.Run("INSERT INTO EcItemType (EcItemTypeID, EcModuleID, Name, SortOrder, Active) VALUES (8, 1, 'Tid', 3, 1), (9, 1, 'Plats', 4, 1)");
    clinic.Run("INSERT INTO EcItem (EcItemID, EcItemTypeID, EcItemName, Active) VALUES (80, 8, 'Dag', 1), (90, 9, 'Hemma', 1)");
    clinic.Run("INSERT INTO EcItem (EcItemID, EcItemTypeID, EcItemName, Fee, Active)" + numbers + "SELECT i, 1, 'Besök ' || i, i * 1000, 1 FROM n");
    clinic.Run("INSERT INTO EcArticle (EcArticleID, EcModuleID, Name, EcArticleCode, Active)" + numbers + "SELECT i, 1, 'Artikel ' || i, i, 1 FROM n");
    for (int order = 0; const char *item : {"i", "11", "80", "90"})
        clinic.Run("INSERT INTO EcArticleItem (EcArticleID, EcItemID, SortOrder)" + numbers + QString("SELECT i, %1, %2 FROM n").arg(item).arg(++order));
    clinic.Run("INSERT INTO EcCategory (EcCategoryID, EcModuleID, Name, Active) VALUES (1, 1, 'Hälften', 1)");
    clinic.Run("INSERT INTO EcCashRegCategory (EcCashRegID, EcCategoryID) VALUES (1, 1)");
    clinic.Run("INSERT INTO EcArticleCategory (EcCategoryID, EcArticleID, SortOrder)" + numbers + "SELECT 1, i, i FROM n WHERE i % 2 = 0");
}
}

class BenchCashRegister : public QObject {
    Q_OBJECT

private slots:
    // At most 2 s.
    void open()
    {
        RegisterDesk d;
        FillCatalogue(d.desk.clinic);
        QBENCHMARK_ONCE { d.Open(516); }
        QCOMPARE(d.List("cxGridArticle")->GetRowCount(), 5006);
    }

    // At most 100 ms for each of the two.
    void typeAndTakeBack()
    {
        RegisterDesk d;
        FillCatalogue(d.desk.clinic);
        d.Open(516);
        QBENCHMARK {
            QTest::keyClicks(d.List("cxGridArticle")->SubTreeList, "a,");
            QApplication::processEvents();
        }
    }
    void changeCategoryAndBack()
    {
        RegisterDesk d;
        FillCatalogue(d.desk.clinic);
        d.Open(516);
        QBENCHMARK {
            QVERIFY(Trigger(*d.frame, "ActionArtList2"));
            QCOMPARE(d.List("cxGridArticle")->GetRowCount(), 2500);
            QVERIFY(Trigger(*d.frame, "ActionArtList1"));
            QApplication::processEvents();
        }
    }
};

TEST_CLASS(BenchCashRegister)
#include "cashregister.moc"
