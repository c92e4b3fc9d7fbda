#include "core/base/ansi.h"
#include "core/base/blobstream.h"
#include "core/base/compress.h"
#include "tests/support/run/run.h"

class TestBlobStream : public QObject {
    Q_OBJECT

    Recordset rows_;

private slots:
    void init()
    {
        rows_ = Recordset({{"Setting", FieldType::Blob}});
        rows_.Append();
    }

    void packsAndUnpacks()
    {
        // What another program wrote with plain zlib.
        const QByteArray stored = QByteArray::fromHex("789c4b4c4ab64d4c4a06000a27028a");
        rows_.Set("Setting", QVariant(stored));
        TZVADOBlobCompressionStream stream;
        stream.LoadFromBlob(rows_, "Setting");
        QCOMPARE(stream.readAll(), QByteArray("abc=abc"));

        stream.write("\nd=e");
        stream.SaveToBlob(rows_, "Setting");
        TZVADOBlobCompressionStream again;
        again.LoadFromBlob(rows_, "Setting");
        QCOMPARE(again.readAll(), QByteArray("abc=abc\nd=e"));
        again.Clear();
        QCOMPARE(again.Size(), 0);

        TZVADOBlobStream raw;
        raw.LoadFromBlob(rows_, "Setting");
        QCOMPARE(raw.read(1), QByteArray("\x78"));
        rows_.Clear("Setting");
        again.LoadFromBlob(rows_, "Setting");
        QCOMPARE(again.Size(), 0);
    }

    void refusesDamagedData()
    {
        const QByteArray packed = Deflate(QByteArray(1 << 20, 'a'));
        QCOMPARE(Inflate(packed).size(), 1 << 20);
        QVERIFY_THROWS_EXCEPTION(Error, Inflate(packed, 1 << 19));
        QVERIFY_THROWS_EXCEPTION(Error, Inflate(packed.chopped(5)));
        QVERIFY_THROWS_EXCEPTION(Error, Inflate("abc=abc"));
    }

    void textsInTheCodePage()
    {
        SetAnsiCodePage(AnsiCodePageOf(QLocale::Swedish));
        QByteArray all;
        for (int i = 0; i < 256; ++i)
            all += char(i);
        QCOMPARE(ToAnsi(FromAnsi(all)), all);
        StringToBlobField("Åsa 5 €", rows_, "Setting");
        QCOMPARE(rows_.Bytes("Setting"), QByteArray("\xC5sa 5 \x80"));
        QCOMPARE(BlobFieldToBase64(rows_, "Setting"), "xXNhIDUggA==");
        QVERIFY_THROWS_EXCEPTION(ConvertError, StringToBlobField("Jānis", rows_, "Setting"));
        SetAnsiCodePage(AnsiCodePageOf(QLocale::Latvian));
        QCOMPARE(ToAnsi("Jānis"), QByteArray("J\xE2nis"));
        QVERIFY_THROWS_EXCEPTION(ConvertError, SetAnsiCodePage("WINDOWS-0"));
    }
};

TEST_CLASS(TestBlobStream)
#include "blobstream.moc"
