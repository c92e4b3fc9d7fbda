#include "core/base/error.h"
#include "formats/messages/clientstate.h"
#include "formats/messages/moduledataexchange.h"
#include "formats/messages/modulemessage.h"
#include "formats/messages/zrkmessage.h"
#include "formats/xml/patientattributes.h"
#include "tests/formats/allchildren.h"
#include "tests/support/run/run.h"

namespace {
template<class Root> void KeepsEveryChild(const Root &root, int atLeast)
{
    AllChildren all;
    all.Fill(root);
    const QString text = root.XML();
    const auto loaded = GetXMLRoot<Root>(LoadXMLText(text), root.NodeName());
    all.Rewrite(loaded);
    QCOMPARE(all.wrong, QStringList());
    QVERIFY2(all.values > atLeast, qPrintable(QString::number(all.values)));
    QCOMPARE(loaded.XML(), text);
}
}

class TestMessageDocuments : public QObject {
    Q_OBJECT

    using Build = std::function<TXMLNode()>;

private slots:
    void cleanup() { QLocale::setDefault(QLocale(QLocale::Swedish, QLocale::Sweden)); }

    void everyChildIsKept()
    {
        KeepsEveryChild(NewZRKMessage(), 600);
        KeepsEveryChild(NewZRKModuleDataExchange(), 70);
        KeepsEveryChild(NewZRKModuleMessage(), 50);
        KeepsEveryChild(NewZRKINSCOMDOC(), 25);
        KeepsEveryChild(NewPatientAttributes(), 60);
    }

    // The documents as their senders fill them; receivers elsewhere rely on each name and on what is left out.
    void sentTexts_data()
    {
        QTest::addColumn<Build>("build");
        QTest::addColumn<QString>("text");
        const auto row = [](const char *name, Build build, const char *text) { QTest::newRow(name) << build << QString::fromUtf8(text); };
        row("document with attachments", [] {
            const auto document = NewZRKMessage().Body().ZRKDocument();
            document.SetOurRef("7");
            document.SetTBConfirmed(false);
            for (const char *name : {"a", "b"}) {
                const auto attachment = document.Attachment().Add();
                attachment.SetAttachmentName(name);
                attachment.SetAttachment(QByteArray(name).toBase64());
            }
            return document;
        }, "<ZRKDocument><OurRef>7</OurRef><TBConfirmed>false</TBConfirmed><Attachment><AttachmentName>a</AttachmentName><Attachment>YQ==</Attachment>"
           "</Attachment><Attachment><AttachmentName>b</AttachmentName><Attachment>Yg==</Attachment></Attachment></ZRKDocument>");
        row("lab order", [] {
            const auto order = NewZRKMessage().Body().ZRKLabOrder();
            order.CopyTo().Add().SetZipcode("111 22");
            order.SetPregnant(true);
            order.Analysis().Add().SetAnalysis("Hb");
            return order;
        }, "<ZRKLabOrder><CopyTo><Zipcode>111 22</Zipcode></CopyTo><Pregnant>true</Pregnant><Analysis><Analysis>Hb</Analysis></Analysis></ZRKLabOrder>");
        row("Swedish prescription", [] {
            const auto prescription = NewZRKMessage().Body().ZRKPrescriptionSv();
            prescription.Fee().PaymentAccount().SetType("PGI");
            prescription.Fee().SetAmount(120);
            const auto item = prescription.Item().Add();
            item.Iteration().SetTimeUnit("V");
            item.SubstitutionType().Add("EBY");
            item.SubstitutionType().Add("PRO");
            return prescription;
        }, "<ZRKPrescriptionSv><Fee><PaymentAccount><Type>PGI</Type></PaymentAccount><Amount>120</Amount></Fee><Item><Iteration><TimeUnit>V</TimeUnit>"
           "</Iteration><SubstitutionType>EBY</SubstitutionType><SubstitutionType>PRO</SubstitutionType></Item></ZRKPrescriptionSv>");
        row("sick leave", [] {
            const auto certificate = NewZRKMessage().Body().ZRKSickLeaveSv();
            certificate.MedicalEstimation().Regulation().Other().SetChecked(true);
            certificate.MedicalEstimation().Status().InformationBasedOn().SetOther("x");
            certificate.Signature().Date().SetNodeText("2024-06-15");
            certificate.Signature().Date().Setformat("yyyy-mm-dd");
            return certificate;
        }, "<ZRKSickLeaveSv><MedicalEstimation><Regulation><Other><Checked>true</Checked></Other></Regulation><Status><InformationBasedOn><Other>x</Other>"
           "</InformationBasedOn></Status></MedicalEstimation><Signature><Date format=\"yyyy-mm-dd\">2024-06-15</Date></Signature></ZRKSickLeaveSv>");
        row("Danish bill", [] {
            const auto bill = NewZRKMessage().Body().ZRKEconomyDkCollectiveBill().Bill().Add();
            bill.DkArticle().Add().SetQuantity(1.5f);
            bill.DkArticle().Add().SetQuantity(0.3f);
            bill.ArticleCategory().Add().SetCount(3);
            return bill;
        }, "<Bill><DkArticle><Quantity>1.5</Quantity></DkArticle><DkArticle><Quantity>0.300000011920929</Quantity></DkArticle>"
           "<ArticleCategory><Count>3</Count></ArticleCategory></Bill>");
        row("addresses", [] {
            const auto addresses = NewZRKMessage().Body().ZRKAddress();
            addresses.Add().Address().SetID("9");
            addresses.ServiceAddress(0).Service().Add().SetZRKMessageType("ZRKSMS");
            return addresses;
        }, "<ZRKAddress><ServiceAddress><Address ID=\"9\"></Address><Service><ZRKMessageType>ZRKSMS</ZRKMessageType></Service></ServiceAddress></ZRKAddress>");
        row("patient overview", [] {
            const auto patients = NewZRKMessage().Body().ZRKPatientOverview().PatientIndex().CPSPatient();
            patients.Add("2");
            patients.Insert(0, "1");
            return patients;
        }, "<CPSPatient><PatientID>1</PatientID><PatientID>2</PatientID></CPSPatient>");
        row("module message", [] {
            const auto message = NewZRKModuleMessage();
            message.Module().Diagnose().Add().SetChronicDiagnose(false);
            message.Module().Contact().Add().SetName("Besök");
            return message;
        }, "<ZRKModuleMessage><Module><Diagnose><ChronicDiagnose>false</ChronicDiagnose></Diagnose><Contact><Name>Besök</Name></Contact></Module></ZRKModuleMessage>");
        row("exchange", [] {
            const auto exchange = NewZRKModuleDataExchange();
            exchange.SetRequestModuleID(-1);
            exchange.Datarow().Add().SetRowID(5);
            const auto detail = exchange.Appointment().AppointmentDetail().Add();
            detail.Patient().Add().SetID(514);
            detail.Patient().Items(0).SetCellPhoneNUmber("070");
            detail.DataRow().Add().SetRowID(5);
            return exchange;
        }, "<ZRKModuleDataExchange><RequestModuleID>-1</RequestModuleID><Datarow><RowID>5</RowID></Datarow><Appointment><AppointmentDetail><Patient><ID>514</ID>"
           "<CellPhoneNUmber>070</CellPhoneNUmber></Patient><DataRow><RowID>5</RowID></DataRow></AppointmentDetail></Appointment></ZRKModuleDataExchange>");
        row("client state", [] {
            const auto state = NewZRKINSCOMDOC();
            state.SetDOCVER("1.04");
            state.PARTY().Settype("J");
            state.PARTY().PATIENT().CODENUMBER().SetVALUE("19800214T044");
            return state;
        }, "<ZRKINSCOMDOC><DOCVER>1.04</DOCVER><PARTY type=\"J\"><PATIENT><CODENUMBER><VALUE>19800214T044</VALUE></CODENUMBER></PATIENT></PARTY></ZRKINSCOMDOC>");
    }

    void sentTexts()
    {
        QFETCH(Build, build);
        QTEST(build().XML(), "text");
    }

    void singlesHaveAPointAtEveryDesk()
    {
        const auto patient = NewZRKMessage().Body().ZRKRadiologyOrder().PatientInfo();
        patient.SetLength(72.3f);
        QCOMPARE(patient.XML(), "<PatientInfo><Length>72.3000030517578</Length></PatientInfo>");
        QCOMPARE(patient.Length(), 72.3f);
        patient.Child("Length").SetNodeText("72,5");        // written where the comma is decimal
        QCOMPARE(patient.Length(), 72.5f);
    }
};

TEST_CLASS(TestMessageDocuments)
#include "messagedocuments.moc"
