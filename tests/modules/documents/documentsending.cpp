#include "formats/messages/zrkmessage.h"
#include "frames/outputs.h"
#include "modules/documents/document_overview.h"
#include "tests/support/casebooks.h"
#include "tests/support/run/answers.h"
#include "tests/support/run/run.h"

namespace {
struct Desk : CaseBooks {
    explicit Desk(const QString &login = "anna") : CaseBooks({}, login)
    {
        Show(515);
        module = static_cast<TZVDocumentData *>(Open<TfrmDocumentOverView>("miDocument;mcOverView;-1:")->GetDataModule());
    }
    // Before the attachments that the document has.
    void Attach(DataRowID id, const char *kind, const char *extension, const QByteArray &content, int address = 1)
    {
        DocumentRows rows = Ask(&IDocument::GetDocument, id);
        rows.attachments.Append();
        rows.attachments.Set("AttachmentName", "Först");
        rows.attachments.Set("AttachmentType", kind);
        rows.attachments.Set("Extension", extension);
        rows.attachments.Set("SortOrder", 0);
        rows.attachments.Set("Attachment", QVariant(content));
        rows.attachments.Post();
        Ask(&IDocument::SaveDocument, rows.document, rows.attachments, Ask(&IDocument::GetAddress, AddressID(address)), rows.person);
    }
    TXMLNode LastBody()
    {
        const QString text = clinic.Value("SELECT Msg FROM MessageOut WHERE MsgOutID = (SELECT MAX(MsgOutID) FROM MessageOut)").toString();
        return GetZRKMessage(LoadXMLText(text)).Body().ChildNodes().Items(0);
    }
    TZVDocumentData *module;
};

QString Names(const TXMLNode &node)
{
    QStringList names;
    for (const TXMLNode child : node.ChildNodes())
        names << child.NodeName();
    return names.join(' ');
}
}

class TestDocumentSending : public QObject {
    Q_OBJECT

private slots:
    void initTestCase() { RegisterModuleDataClass<TZVDocumentData>(); }

    void aPlainDocumentGoesWithAllItsAttachments()
    {
        Desk desk;
        Answers answers;
        desk.Attach(DataRowID(901), "T", "", "Hej");
        QVERIFY(desk.module->ProcessDataRow(DataRowID(901)));
        auto body = desk.LastBody().As<ZRKMessage::TXMLZRKDocumentType>();
        QCOMPARE(Names(body), "OurRef OurRefVer DocName TBConfirmed TBAnswered Attachment Attachment Attachment");
        QCOMPARE(body.Attachment().Items(0).XML(), "<Attachment><AttachmentName>Först</AttachmentName><AttachmentType>T</AttachmentType>"
                                                   "<Attachment>SGVq</Attachment><Extension></Extension></Attachment>");
        QCOMPARE(body.Attachment().Items(2).AttachmentName(), "Knä 2");
        QCOMPARE(GetSent(DataRowID(901), 2).state, Sent::thisVersion);
        QCOMPARE(GetSent(DataRowID(901), 3).state, Sent::formerVersion);

        QVERIFY(desk.module->ProcessDataRow(DataRowID(904)));
        body = desk.LastBody().As<ZRKMessage::TXMLZRKDocumentType>();
        QCOMPARE(body.AnswerBefore(), "2024-06-07T00:00:00.000");
        QVERIFY(desk.module->ProcessDataRow(DataRowID(903)));
        QCOMPARE(desk.LastBody().Child("YourRef").NodeText(), "CC-17");
    }

    void whatSomebodyElseMustSendOnlyWaits()
    {
        Desk desk("siv");
        Answers answers;
        QVERIFY(desk.module->ProcessDataRow(DataRowID(904)));
        QVERIFY(GetSent(DataRowID(904)).state == Sent::never);
        QCOMPARE(desk.clinic.Value("SELECT Description FROM ToSend WHERE DataRowID = 904").toString(), "Document to City Clinic");
        desk.Attach(DataRowID(901), "E", "~X9", "<x/>");
        QVERIFY(!desk.module->ProcessDataRow(DataRowID(901)));
        QCOMPARE(answers.texts, QStringList{"The document was not sent: its first attachment is of an unknown kind."});
    }

    void structuredKinds_data()
    {
        QTest::addColumn<QString>("extension");
        QTest::addColumn<QString>("type");
        QTest::addColumn<QString>("stored");
        QTest::addColumn<QString>("sent");
        const QString flags = "<Urgent>true</Urgent><Images>false</Images><PreliminaryAnswer>false</PreliminaryAnswer>";
        const QString patient = "<PatientInfo><Length>172</Length>%1<Creatinin><Value>80</Value></Creatinin></PatientInfo>";
        QTest::newRow("order") << "~R1" << "ZRKRadiologyOrder"
            << "<CatID>3</CatID><Anamnesis>Fall</Anamnesis><QuestionAtIssue/>" + flags + patient.arg("<Pregnant>false</Pregnant>")
                   + "<RequestedExamination><Name>Knä</Name><Code/><Location>R</Location><MaxCreatininAge>30</MaxCreatininAge></RequestedExamination>"
                     "<Medication><Medication>Warprov</Medication><Doasage>1x1</Doasage><EndDate/></Medication>"
            << "<Anamnesis>Fall</Anamnesis><Medication><Medication>Warprov</Medication><Dosage>1x1</Dosage></Medication>" + flags + patient.arg("")
                   + "<RequestedExamination><Name>Knä</Name><Location>R</Location></RequestedExamination>";
        const QString result = "<Status>CO</Status><PerformedExamination><Name>Knä</Name><ExamninationReference>7</ExamninationReference>"
                               "<Method><Name>CT</Name><Findings><Name>Fraktur</Name><Code>F</Code></Findings></Method></PerformedExamination>";
        QTest::newRow("result") << "~R2" << "ZRKRadiologyResult" << result + "<MedicalOpinion/>" << result;
        QTest::newRow("referral") << "~G1" << "ZRKGeneralReferral" << "<Urgent>false</Urgent><Diagnosis><Name>Astma</Name><Code>J45</Code></Diagnosis>"
                                  << "<Diagnosis><Code>J45</Code><Name>Astma</Name></Diagnosis><Urgent>false</Urgent>";
        QTest::newRow("answer") << "~G2" << "ZRKGeneralReferralAnswer" << "<Answer>Ja</Answer><Status>CO</Status>" << "<Status>CO</Status><Answer>Ja</Answer>";
    }
    void structuredKinds()
    {
        QFETCH(QString, extension);
        QFETCH(QString, type);
        QFETCH(QString, stored);
        QFETCH(QString, sent);
        Desk desk;
        Answers answers;
        desk.clinic.Run("INSERT INTO AddressMessageType (AddressID, MsgType) VALUES (12, ?)", {type});
        desk.Attach(DataRowID(904), "E", qPrintable(extension), QString("<%1>%2</%1>").arg(type, stored).toUtf8(), 12);
        QVERIFY(desk.module->ProcessDataRow(DataRowID(904)));
        const QString xml = desk.LastBody().XML();
        QCOMPARE(xml.count("<AttachmentType>"), 1);
        QCOMPARE(xml.section("</Extension></Attachment>", 1), sent + "</" + type + '>');
    }
};

TEST_CLASS(TestDocumentSending)
#include "documentsending.moc"
