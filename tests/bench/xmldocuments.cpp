#include "core/base/library.h"
#include "formats/messages/clientstate.h"
#include "formats/messages/moduledataexchange.h"
#include "formats/messages/zrkmessage.h"
#include "formats/registers/zrkdata.h"
#include "formats/xml/xmlschema.h"
#include "tests/support/run/run.h"

// The largest documents that clinics exchange.
class BenchXMLDocuments : public QObject {
    Q_OBJECT

    static int Diagnoses(const ZRKData::TXMLDiaFolderList &folders)
    {
        int found = 0;
        for (int folder = 0; folder < folders.Count(); ++folder)
            for (int item = 0; item < folders.Items(folder).DiaItem().Count(); ++item)
                found += !folders.Items(folder).DiaItem().Items(item).Code().isEmpty();
        return found;
    }

private slots:
    void registerFile()
    {
        const auto root = NewZRKData();
        const auto folders = root.Data().RegDiagnose().Add().DiaFolder();
        for (int i = 0; i < 500; ++i) {
            const auto folder = folders.Add();
            for (int j = 0; j < 80; ++j) {
                const auto item = folder.DiaItem().Add();
                item.SetCode(QString("J%1.%2").arg(i).arg(j));
                item.SetName("Diagnosis of the lower airways, without further specification");
                item.SetSex("");
                item.SetDescription("Includes what has no code of its own");
                item.SetForceLink("N");
            }
        }
        const QTemporaryDir folder;
        const QString file = folder.filePath("a.xml");
        root.OwnerDocument().SaveToFile(file);
        QByteArray schema;
        QCOMPARE(ReadLibraryEntry("", "ZRKDataXsd", schema), LibraryRead);
        QBENCHMARK {
            const auto loaded = LoadZRKData(file);
            QCOMPARE(ValidateXML(loaded.OwnerDocument().XML().toUtf8(), schema), "");
        }
    }

    void everyItemByNumber()
    {
        const auto list = NewZRKData().Data().RegDiagnose().Add();
        for (int i = 0; i < 500; ++i) {
            const auto folder = list.DiaFolder().Add();
            for (int j = 0; j < 80; ++j)
                folder.DiaItem().Add().SetCode("J45");
        }
        QBENCHMARK {
            QCOMPARE(Diagnoses(list.DiaFolder()), 40000);
        }
    }

    void largeAttachment_data()
    {
        QTest::addColumn<int>("step");
        QTest::newRow("build") << 0;
        QTest::newRow("write") << 1;
        QTest::newRow("read") << 2;
    }

    void largeAttachment()
    {
        QFETCH(int, step);
        const QByteArray file(20000000, 'x');
        const auto build = [&] {
            const auto message = NewZRKMessage();
            message.Body().ZRKDocument().Attachment().Add().SetAttachment(file.toBase64());
            return message;
        };
        const auto message = build();
        const QString text = message.OwnerDocument().XML();
        QBENCHMARK {
            if (step == 0)
                build();
            else if (step == 1)
                QVERIFY(message.OwnerDocument().Bytes().size() > 26000000);
            else
                QCOMPARE(GetZRKMessage(LoadXMLText(text)).Body().ZRKDocument().Attachment().Items(0).Attachment().size(), 26666668);
        }
    }

    void collectiveBill()
    {
        QBENCHMARK {
            const auto message = NewZRKMessage();
            const auto collective = message.Body().ZRKEconomyDkCollectiveBill();
            for (int i = 0; i < 2000; ++i) {
                const auto bill = collective.Bill().Add();
                bill.SetBillNo(QString::number(i));
                for (int j = 0; j < 5; ++j) {
                    const auto article = bill.DkArticle().Add();
                    article.SetArticleNo("0101");
                    article.SetQuantity(1.5f);
                    article.SetFee("120,50");
                }
            }
            const auto read = GetZRKMessage(LoadXMLText(message.XML())).Body().ZRKEconomyDkCollectiveBill().Bill();
            float sum = 0;
            for (int i = 0; i < read.Count(); ++i)
                for (const auto &article : read.Items(i).DkArticle())
                    sum += article.Quantity();
            QCOMPARE(sum, 15000.f);
        }
    }

    void appointmentSeries()
    {
        QBENCHMARK {
            const auto exchange = NewZRKModuleDataExchange();
            for (int i = 0; i < 400; ++i) {
                const auto detail = exchange.Appointment().AppointmentDetail().Add();
                detail.SetStartTime("2024-06-15T08:00:00.000");
                detail.User().Add().SetID(12);
                detail.Patient().Add().SetID(514);
            }
            QCOMPARE(GetZRKModuleDataExchange(LoadXMLText(exchange.XML())).Appointment().AppointmentDetail().Items(399).Patient().Items(0).ID(), 514);
        }
    }

    void clientState()
    {
        QBENCHMARK {
            const auto state = NewZRKINSCOMDOC();
            state.SetDOCVER("1.04");
            state.HEAD().SetZRKSTATUS("IDLE");
            state.PARTY().PATIENT().SetID(514);
            QVERIFY(state.OwnerDocument().XML().contains("<DOCVER>1.04</DOCVER>"));
        }
    }
};

TEST_CLASS(BenchXMLDocuments)
#include "xmldocuments.moc"
