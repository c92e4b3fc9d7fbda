#include "core/base/recordset.h"
#include "tests/support/run/run.h"
#include <malloc.h>

// 10,000 rows of 20 fields: a long casebook.
class BenchRecordset : public QObject {
    Q_OBJECT

    static constexpr int rowCount = 10000;
    QList<FieldDef> fields_;
    QByteArrayList texts_;          // as a store has them
    Recordset rows_;

    Recordset Fill() const
    {
        Recordset rows(fields_);
        for (int i = 0; i < rowCount; ++i) {
            QVariantList values;
            values.reserve(fields_.size());
            for (int field = 0; field < 20; ++field) {
                switch (field % 5) {
                case 0:
                    values << i;
                    break;
                case 1:
                case 2:
                    values << QString::fromUtf8(texts_[(i * 7919 + field) % rowCount]);
                    break;
                case 3:
                    values << QVariant::fromValue(DateTime(40000 + i * 7919 % rowCount + 0.5));
                    break;
                default:
                    values << (i % 3 ? QVariant(i % 2 == 0) : QVariant());
                }
            }
            rows.AddRow(std::move(values));
        }
        return rows;
    }

private slots:
    void initTestCase()
    {
        // Keep freed memory: on a busy virtual machine fetching it again takes several times as long as all that is measured here.
        mallopt(M_TRIM_THRESHOLD, 1 << 30);
        mallopt(M_MMAP_MAX, 0);
        const FieldType types[] = {FieldType::Integer, FieldType::String, FieldType::Memo, FieldType::DateTime, FieldType::Boolean};
        for (int field = 0; field < 20; ++field)
            fields_ << FieldDef{QString("FieldName%1").arg(field), types[field % 5], 40};
        for (int i = 0; i < rowCount; ++i)
            texts_ << "Text " + QByteArray::number(i) + " of many";
        rows_ = Fill();
    }

    void fill()
    {
        Fill();
        QBENCHMARK { QCOMPARE(Fill().RecordCount(), rowCount); }
    }

    void readByName()
    {
        qint64 sum = 0;
        QBENCHMARK {
            for (rows_.First(); !rows_.Eof(); rows_.Next())
                sum += rows_.Int("FieldName15") + rows_.Text("fieldname16").size() + rows_.Date("FieldName18").IsEmpty() + rows_.Bool("FieldName19");
        }
        QVERIFY(sum > 0);
    }

    void filter_data()
    {
        QTest::addColumn<QString>("filter");
        for (const char *filter : {"FieldName0 >= 5000", "FieldName1 = 'text 77 of many'", "FieldName1 LIKE '%99%'",
                                   "FieldName4 = True AND FieldName3 >= '2015-01-01' AND FieldName6 <> null"})
            QTest::newRow(filter) << filter;
    }

    void filter()
    {
        QFETCH(QString, filter);
        Recordset rows = rows_;
        rows.SetFiltered(true);
        QBENCHMARK { rows.SetFilter(filter); }
        QVERIFY(!rows.IsEmpty() && rows.RecordCount() < rowCount);
    }

    void sort_data()
    {
        QTest::addColumn<QString>("sort");
        for (const char *sort : {"FieldName3 DESC", "FieldName1", "FieldName4 ASC, FieldName3 DESC, FieldName0"})
            QTest::newRow(sort) << sort;
    }

    void sort()
    {
        QFETCH(QString, sort);
        Recordset rows = rows_;
        QBENCHMARK { rows.SetSort(sort); }
    }

    void locateEach()
    {
        Recordset rows = rows_;
        QBENCHMARK {
            for (int i = 0; i < rowCount; i += 10)
                QVERIFY(rows.Locate("FieldName0", i));
        }
    }

    void saveAndLoad()
    {
        QBENCHMARK { QCOMPARE(Recordset::Load(rows_.Save()).RowCount(), rowCount); }
    }
};

TEST_CLASS(BenchRecordset)
#include "recordset.moc"
