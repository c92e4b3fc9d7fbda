#include "core/base/multistream.h"
#include "core/base/error.h"
#include "tests/support/run/run.h"

class TestMultiStream : public QObject {
    Q_OBJECT

private slots:
    void streamsTravelAsOne()
    {
        TZVMultiStream streams;
        for (const int size : {10, 0, 5})
            streams.Add(QByteArray(size, char('a' + size)));
        const QByteArray data = streams.SaveToStream();
        QCOMPARE(data.size(), 31);
        QCOMPARE(data.first(8), QByteArray("\3\0\0\0\12\0\0\0", 8));
        TZVMultiStream copy;
        copy.LoadFromStream(data + "more");
        QCOMPARE(copy.Count(), 3);
        QCOMPARE(copy.GetStream(0), QByteArray(10, 'k'));
        QCOMPARE(copy.GetStream(2), QByteArray(5, 'f'));
        copy.LoadFromStream(QByteArray(4, 0));
        QCOMPARE(copy.Count(), 0);
    }

    void sizesAreNotBelieved()
    {
        TZVMultiStream streams;
        streams.Add("kept");
        const QByteArray damaged[] = {"", "\1", QByteArray("\1\0\0\0", 4), QByteArray("\xff\xff\xff\xff", 4), QByteArray("\xff\xff\xff\x7f", 4),
                                      QByteArray("\1\0\0\0\5\0\0\0abcd", 12), QByteArray("\1\0\0\0\xfe\xff\xff\xff""abcd", 12)};
        for (const QByteArray &data : damaged)
            QVERIFY_THROWS_EXCEPTION(ConvertError, streams.LoadFromStream(data));
        QCOMPARE(streams.GetStream(0), "kept");
    }
};

TEST_CLASS(TestMultiStream)
#include "multistream.moc"
