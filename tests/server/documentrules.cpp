#include "core/base/compress.h"
#include "core/facade/communication.h"
#include "core/facade/document.h"
#include "core/facade/docwatch.h"
#include "core/facade/drmsgout.h"
#include "core/facade/journalexport.h"
#include "formats/messages/zrkmessage.h"
#include "tests/support/clinic/operations.h"
#include "tests/support/messagefolders.h"
#include "tests/support/pauseddesk.h"
#include "tests/support/run/run.h"

namespace {
const PatientID maria(515);
const CaseBookID general(7);
const DataRowID pictures(901), question(902), answer(903), referral(904), epicrisis(906);

std::shared_ptr<IDocument> Documents() { return CoDocument::CreateRemote("localhost"); }

Operations OfDocuments()
{
    using D = IDocument;
    Operations all;
    all.Add<D>(miDocument, &D::NewDocument, &D::GetDocument, &D::GetDocumentInfo, &D::GetDocumentVersion, &D::SaveDocument, &D::SignDocument,
               &D::GetDocumentList, &D::GetDocumentsWithAttachments, &D::GetAttachmentList, &D::GetLatestDocuments, &D::GetLinkedDocuments,
               &D::GetParentDocument, &D::SetParentDocument, &D::SetHeading, &D::MarkAnswered, &D::FindMessageDocuments,
               &D::GetDocumentTypes, &D::GetTemplateGroups, &D::GetGroupTemplates, &D::GetCaseBookDocTypes, &D::GetDocTemplate, &D::GetDocForms,
               &D::GetDocForm, &D::GetAddress, &D::GetAddressPerson, &D::GetMessageTypes, &D::GetPatientDiagnoses,
               &D::GetRadiologyAddresses, &D::GetRadiologyCatalogues, &D::GetCatalogueItems, &D::GetLatestPatientValue,
               &D::GetWatchUsers, &D::GetDocumentWatch, &D::SaveDocumentWatch, &IDRMsgOut::SendVersion);
    all.Add<IDocWatch>(miDocument, &IDocWatch::GetDocumentTracking);
    all.Add<IDocWatch>(miDocWatch, &IDocWatch::GetDocumentTracking);
    return all;
}

DataRowID Save(const Ticket &ticket, const IDocument::Tracked &rows) { return Documents()->SaveDocument(ticket, rows[0], rows[1], rows[2], rows[3]); }

DataRowID AddLinked(const Ticket &ticket, DataRowID parent, PatientID patient = maria)
{
    auto [document, attachments, address, person] = Documents()->NewDocument(ticket);
    document.Append();
    document.Set("PatientID", patient);
    document.Set("JournalTypeID", general);
    document.Set("UnitID", 3);
    document.Set("DataDate", Now());
    document.Set("ParentDataRowID", parent);
    document.Post();
    return Documents()->SaveDocument(ticket, document, attachments, address, person);
}
}

class TestDocumentRules : public QObject {
    Q_OBJECT

private slots:
    void rights()
    {
        QCOMPARE(UnguardedOperations(OfDocuments), "");
        QCOMPARE(LeakingOperations(OfDocuments, [](SampleClinic &clinic) {
            return AddHiddenRecords(clinic, {rcDocument}, {{"DocName", "P"}, {"MsgOurRef", "P"}, {"ContentID", 901}, {"AddressNo", 1}, {"PersonNo", 1}}, true);
        }), "");
    }

    void versionsShareTheirFiles()
    {
        SampleClinic clinic;
        const Ticket anna = clinic.Open();
        const auto files = [&] { return clinic.Value(QString("SELECT COUNT(*) FROM DocumentContent") + Store::allRows).toInt(); };
        const int before = files();
        auto rows = Documents()->GetDocument(anna, pictures);
        const QByteArray first = rows[1].Bytes("Attachment");
        QCOMPARE(Save(anna, rows), pictures);
        QCOMPARE(clinic.Load(rcDocument, pictures).Int("Version"), 1);

        rows[1].Set("AttachmentName", "Höger knä");
        rows[1].Set("Attachment", QVariant(first));
        rows[1].Next();
        rows[1].Delete();
        rows[1].Append();
        rows[1].Set("SortOrder", 0);
        rows[1].Set("AttSize", 99);
        rows[1].Set("Attachment", QVariant(QByteArray("ny")));
        rows[1].Post();
        rows[2] = Documents()->GetAddress(anna, AddressID(12));
        Save(anna, rows);
        QCOMPARE(files(), before + 1);
        QCOMPARE(ErrorOf([&] { Save(anna, rows); }), int(erModifyNotLastVersion));
        QCOMPARE(files(), before + 1);

        auto now = Documents()->GetDocument(anna, pictures);
        QCOMPARE(now[1].RecordCount(), 2);
        QCOMPARE(now[1].Bytes("Attachment"), "ny");
        QCOMPARE(now[1].Int("AttSize"), 2);
        now[1].Next();
        QCOMPARE(now[1].Text("AttachmentName"), "Höger knä");
        QCOMPARE(now[1].Bytes("Attachment"), first);
        QCOMPARE(now[2].Text("Name"), "Smyth");
        const auto former = Documents()->GetDocumentVersion(anna, pictures, 1);
        QCOMPARE(former[1].Text("AttachmentName"), "Knä 1");
        QVERIFY(former[2].IsEmpty());

        // What was read without contents keeps them.
        auto light = Documents()->GetDocumentInfo(anna, pictures);
        QVERIFY(!light[1].HasField(u"Attachment"));
        light[2].Delete();
        Save(anna, light);
        now = Documents()->GetDocument(anna, pictures);
        QCOMPARE(now[1].Bytes("Attachment"), "ny");
        QVERIFY(now[2].IsEmpty());
    }

    void marksAreSetInPlaceAndOutliveAnOpenEditor()
    {
        SampleClinic clinic;
        const Ticket anna = clinic.Open();
        clinic.Run("UPDATE Document SET Type = 'F' WHERE DataRowID = ?", {answer});
        Documents()->SignDocument(anna, question, 1);
        auto inEditor = Documents()->GetDocument(anna, question);
        Documents()->MarkAnswered(anna, question, answer, false);
        Documents()->SetHeading(anna, question, TermID(1302));
        const Recordset marked = clinic.Load(rcDocument, question);
        QVERIFY(marked.Int("Version") == 1 && marked.Int("SignedBy") && marked.Bool("Answered") && marked.Int("HeadingID") == 1302);
        inEditor[0].Set("Comment", "Sedd");
        inEditor[0].Post();
        Save(anna, inEditor);
        QVERIFY(clinic.Load(rcDocument, question).Bool("Answered"));
        QCOMPARE(Documents()->FindMessageDocuments(anna, "CC-17", AddressID(1), maria).Get<DataRowID>("DataRowID"), question);
        QVERIFY(Documents()->FindMessageDocuments(anna, "CC-17", AddressID(12), maria).IsEmpty());

        clinic.Run("UPDATE UnitJournalType SET AccessType = 1 WHERE UnitID = 3 AND JournalTypeID = 7");
        QCOMPARE(ErrorOf([&] { Documents()->MarkAnswered(anna, question, answer, true); }), int(erNoWriteAccess));
        Recordset tracking = Documents()->GetDocumentWatch(anna, referral);
        tracking.Delete();
        QCOMPARE(ErrorOf([&] { Documents()->SaveDocumentWatch(anna, tracking); }), int(erNoWriteAccess));
    }

    void aQuestionWaitsAgainWhenItLosesItsAnswer()
    {
        SampleClinic clinic;
        const Ticket anna = clinic.Open();
        const auto isAnswered = [&] { return clinic.Load(rcDocument, question).Bool("Answered"); };
        const auto remove = [&](DataRowID id) {
            auto rows = Documents()->GetDocument(anna, id);
            rows[0].Delete();
            Save(anna, rows);
        };
        const auto mark = [&](DataRowID by, DataRowID asked = question) { Documents()->MarkAnswered(anna, asked, by, true); };
        const QList<DataRowID> answers{AddLinked(anna, question), AddLinked(anna, question), AddLinked(anna, question)};
        clinic.Run("UPDATE Document SET Type = 'F' WHERE DataRowID IN (?, ?)", {answers[0], answers[1]});
        mark(answers[0]);
        for (const auto &[gone, stays] : {std::pair(answers[2], true), {answers[0], true}, {answers[1], false}}) {
            remove(gone);
            QCOMPARE(isAnswered(), stays);
        }
        const DataRowID mislaid = AddLinked(anna, question);
        clinic.Run("UPDATE Document SET Type = 'F' WHERE DataRowID = ?", {mislaid});
        mark(mislaid);
        Documents()->SetParentDocument(anna, mislaid, question);
        QVERIFY(isAnswered());
        Documents()->SetParentDocument(anna, mislaid, referral);
        QVERIFY(!isAnswered());
        Documents()->SetParentDocument(anna, mislaid, question);
        mark(mislaid);
        for (const auto &[type, stays] : {std::pair("F", true), {"P", false}}) {
            auto rows = Documents()->GetDocument(anna, mislaid);
            rows[0].Set("Type", type);
            rows[0].Set("Comment", type);
            rows[0].Post();
            Save(anna, rows);
            QCOMPARE(isAnswered(), stays);
        }
        // What we have answered to a counter-question is no answer to our own question.
        const QList<DataRowID> theirs{AddLinked(anna, question), AddLinked(anna, question)};
        clinic.Run("UPDATE Document SET Type = 'F', Direction = 'I' WHERE DataRowID IN (?, ?)", {theirs[0], theirs[1]});
        clinic.Run("UPDATE Document SET Type = 'F', Direction = 'O' WHERE DataRowID IN (?, ?)", {question, mislaid});
        mark(theirs[0]);
        for (const auto &[gone, stays] : {std::pair(theirs[0], true), {theirs[1], false}}) {
            remove(gone);
            QCOMPARE(isAnswered(), stays);
        }
        // Of two referrals that are linked, each waits for its own answer.
        const DataRowID second = AddLinked(anna, question);
        clinic.Run("UPDATE Document SET Direction = 'I', MsgOurRef = 'CC-18' WHERE DataRowID = ?", {second});
        clinic.Run("UPDATE Document SET Direction = 'I' WHERE DataRowID = ?", {question});
        const auto addFinal = [&](const char *direction, const char *reference) {
            const DataRowID id = AddLinked(anna, question);
            clinic.Run("UPDATE Document SET Type = 'F', Direction = ?, MsgOurRef = ? WHERE DataRowID = ?", {direction, reference, id});
            return id;
        };
        const DataRowID first = addFinal("O", "CC-17"), toSecond = addFinal("O", "CC-18"), withoutReference = addFinal("O", ""),
            toOurQuestion = addFinal("I", "");
        remove(mislaid);
        mark(first);
        mark(toSecond, second);
        for (const auto &[gone, stays] : {std::pair(withoutReference, true), {toOurQuestion, true}, {first, false}}) {
            remove(gone);
            QCOMPARE(isAnswered(), stays);
        }
        QVERIFY(clinic.Load(rcDocument, second).Bool("Answered"));
        // The second one is taken out, and its answer stays behind.
        mark(addFinal("O", "CC-17"));
        Documents()->SetParentDocument(anna, second, {});
        remove(toSecond);
        QVERIFY(isAnswered());
    }

    void aQuestionIsAnsweredOnceTheAnswerLeaves()
    {
        SampleClinic clinic;
        const MessageFolders network(clinic);
        const Ticket anna = clinic.Open(), siv = clinic.Login("siv");
        const auto sender = std::dynamic_pointer_cast<IDRMsgOut>(Documents());
        const auto outbox = CoCommunication::CreateRemote("localhost");
        const DataRowID reply = AddLinked(anna, question);
        const auto message = NewZRKMessage();
        message.Body().ZRKDocument();
        const auto send = [&](const Ticket &by) { return sender->SendVersion(by, reply, 1, message.XML(), AddressID(1), UnitID(3), maria, UserID(12), 0); };
        const auto isMarked = [&](const char *mark) { return clinic.Load(rcDocument, question).Bool(mark); };
        for (const auto &[type, mark] : {std::pair("C", "Confirmed"), {"F", "Answered"}}) {
            clinic.Run("UPDATE Document SET Type = ?, Direction = 'O', MsgOurRef = 'CC-17' WHERE DataRowID = ?", {type, reply});
            QCOMPARE(ErrorOf([&] { send(siv); }), erMustBeSentByOwner);
            sender->SetToSend(siv, reply, "To City Clinic");
            QVERIFY(!isMarked(mark));
            int sent = send(anna);
            QVERIFY(isMarked(mark));
            outbox->CancelOutMessage(anna, sent);
            QVERIFY(!isMarked(mark));
            outbox->RestoreOutMessage(anna, sent);
            QVERIFY(isMarked(mark));
            const QString id = GetZRKMessage(LoadXMLBytes(network.Fetch())).Envelope().Message().ID();
            network.Deliver(MessageFolders::Message("ZRKReceipt", "<Error>true</Error><OrgMessageID>" + id + "</OrgMessageID>"));
            outbox->GetInbox(anna, Now(), Now(), "U");
            QVERIFY(!isMarked(mark));
        }
        // Of two questions on paper nobody knows which one it answers.
        const DataRowID second = AddLinked(anna, question);
        clinic.Run("UPDATE Document SET MsgOurRef = '' WHERE DataRowID IN ?", {SqlValue::List(QList{question, reply})});
        for (const bool isAlone : {false, true}) {
            clinic.Run("UPDATE Document SET Direction = ? WHERE DataRowID = ?", {isAlone ? "N" : "I", second});
            send(anna);
            QCOMPARE(isMarked("Answered"), isAlone);
        }
        // Called back and taken off the list it goes on paper, also where the folder lets go of its message only later.
        QVERIFY(network.SetSilent(true));
        auto rows = Documents()->GetDocument(anna, reply);
        rows[0].Set("Comment", "Brev");
        rows[0].Post();
        rows[2].Append();
        rows[2].Set("AddressID", 1);
        rows[2].Post();
        Save(anna, rows);
        QVERIFY(!isMarked("Answered"));
        sender->SetToSend(anna, reply, {});
        QVERIFY(isMarked("Answered") && network.SetSilent(false));
        outbox->GetOutbox(anna, Now(), Now());
        QVERIFY(isMarked("Answered") && !network.Waiting());
        sender->SetToSend(siv, reply, "To City Clinic");        // after all
        QVERIFY(!isMarked("Answered"));
        // Out of reach it is fetched, though it was to be called back.
        QVERIFY(sender->SendVersion(anna, reply, 2, message.XML(), AddressID(1), UnitID(3), maria, UserID(12), 0, 0) && isMarked("Answered"));
        QVERIFY(network.SetSilent(true));
        rows = Documents()->GetDocument(anna, reply);
        rows[0].Set("Comment", "Nytt brev");
        rows[0].Post();
        Save(anna, rows);
        QVERIFY(!isMarked("Answered") && !network.Fetch().isEmpty() && network.SetSilent(false));
        outbox->GetOutbox(anna, Now(), Now());
        QVERIFY(isMarked("Answered"));
    }

    // On PostgreSQL. A colleague corrects the answer after a desk has read what waits, and before it finds that the network has fetched it.
    void anAnswerThatLeftWhileItWasCorrectedAnswersItsQuestion()
    {
        if (qgetenv("ZRK_TEST_STORE") != "postgres")
            return;
        SampleClinic clinic;
        const MessageFolders network(clinic);
        const Ticket anna = clinic.Open();
        const auto sender = std::dynamic_pointer_cast<IDRMsgOut>(Documents());
        const DataRowID other = AddLinked(anna, question), reply = AddLinked(anna, question);
        clinic.Run("UPDATE Document SET Type = 'O', Direction = 'O' WHERE DataRowID = ?", {other});
        clinic.Run("UPDATE Document SET Type = 'F', Direction = 'O', MsgOurRef = 'CC-17' WHERE DataRowID = ?", {reply});
        const auto message = NewZRKMessage();
        message.Body().ZRKDocument();
        const auto send = [&](DataRowID row) { return sender->SendVersion(anna, row, 1, message.XML(), AddressID(1), UnitID(3), maria, UserID(12), 0); };
        const auto isAnswered = [&] { return clinic.Load(rcDocument, question).Bool("Answered"); };
        const int first = send(other), sent = send(reply);
        QVERIFY(isAnswered() && !network.Fetch().isEmpty() && !network.Fetch().isEmpty());
        PausedDesk desk(clinic, anna, first);
        auto rows = Documents()->GetDocument(anna, reply);
        rows[0].Set("Comment", "Nytt brev");
        rows[0].Post();
        rows[2].Append();
        rows[2].Set("AddressID", 1);
        rows[2].Post();
        Save(anna, rows);
        QVERIFY(!isAnswered());
        desk.GoOn(sent);
        QVERIFY(isAnswered());
    }

    void linksStayOneLevelDeepAndWithThePatient()
    {
        SampleClinic clinic;
        const Ticket anna = clinic.Open();
        const auto parentOf = [&](DataRowID id) { return Documents()->GetParentDocument(anna, id); };
        const DataRowID reply = AddLinked(anna, answer);
        QCOMPARE(parentOf(reply), question);
        Documents()->SetParentDocument(anna, question, reply);
        QCOMPARE(parentOf(question), DataRowID());
        Documents()->SetParentDocument(anna, question, referral);
        QCOMPARE(parentOf(answer), referral);
        QCOMPARE(Documents()->GetLinkedDocuments(anna, referral).RecordCount(), 3);
        Documents()->SetParentDocument(anna, answer, {});
        QCOMPARE(parentOf(answer), DataRowID());
        QCOMPARE(ErrorOf([&] { AddLinked(anna, referral, PatientID(516)); }), int(erMultiplePatients));
    }

    void anUnseenParentReadsAsNoneAndStays()
    {
        SampleClinic clinic;
        const Ticket anna = clinic.Open(), olof = clinic.Open(18, 4);
        Documents()->SetParentDocument(anna, pictures, epicrisis);
        clinic.Run("UPDATE DataRow SET Private = 1 WHERE DataRowID = ?", {epicrisis});
        Recordset list = Documents()->GetDocumentList(anna, maria, general);
        QVERIFY(list.Locate("DataRowID", pictures) && list.IsNull("ParentDataRowID"));
        auto rows = Documents()->GetDocument(anna, pictures);
        QVERIFY(rows[0].IsNull("ParentDataRowID"));
        rows[0].Clear("ParentDataRowID");
        rows[0].Post();
        Save(anna, rows);
        QCOMPARE(Documents()->GetParentDocument(olof, pictures), epicrisis);

        clinic.Run("UPDATE DataRow SET Private = 1 WHERE DataRowID = ?", {pictures});
        QVERIFY(Documents()->GetLinkedDocuments(olof, epicrisis).IsEmpty());
        rows = Documents()->GetDocumentInfo(olof, epicrisis);
        rows[0].Delete();
        QCOMPARE(ErrorOf([&] { Save(olof, rows); }), int(erHasLinkedDocuments));
    }

    void aPrivateDraftStaysInItsUnit()
    {
        SampleClinic clinic;
        const Ticket anna = clinic.Open();
        auto rows = Documents()->GetDocument(anna, referral);
        rows[0].Set("Draft", true);
        rows[0].Post();
        Save(anna, rows);
        clinic.Run("UPDATE DataRow SET Private = 1 WHERE DataRowID = ?", {referral});
        rows = Documents()->GetDocument(anna, referral);
        const QByteArray scan = rows[1].Bytes("Attachment");
        rows[0].Set("Comment", "Ändrad");
        rows[0].Post();
        rows[4].Delete();
        const auto d = Documents();
        const Ticket olof = clinic.Open(18, 4), siv = clinic.Open(15, 3);
        const std::function<void()> attempts[] = {
            [&] { d->GetDocument(olof, referral); }, [&] { d->GetDocumentInfo(olof, referral); }, [&] { d->GetDocumentVersion(olof, referral, 1); },
            [&] { d->GetDocumentWatch(olof, referral); }, [&] { CoDocWatch::CreateRemote("localhost")->GetDocumentTracking(olof, referral); },
            [&] { d->GetLinkedDocuments(olof, referral); }, [&] { d->GetParentDocument(olof, referral); }, [&] { Save(olof, rows); },
            [&] { d->SignDocument(olof, referral, 2); }, [&] { d->SaveDocumentWatch(olof, rows[4]); }, [&] { d->SetHeading(olof, referral, {}); },
            [&] { d->MarkAnswered(olof, pictures, referral, true); },
            [&] { d->SetParentDocument(olof, referral, pictures); }, [&] { d->SetParentDocument(olof, pictures, referral); },
            [&] { dynamic_cast<IDRMsgOut &>(*d).SetToSend(olof, referral, "Remiss"); }};
        for (const auto &attempt : attempts) {
            const int error = ErrorOf(attempt);
            QVERIFY2(error == erNoReadAccess || error == erNoWriteAccess || error == erMayNotSign,
                     qPrintable(QString("attempt %1: %2").arg(&attempt - attempts).arg(error)));
        }
        for (Recordset list : {d->GetDocumentList(olof, maria, general), d->GetDocumentsWithAttachments(olof, maria, general),
                               d->GetAttachmentList(olof, maria, general)})
            QVERIFY(!list.IsEmpty() && !list.Locate("DataRowID", referral));
        QVERIFY(!d->GetLatestDocuments(olof, maria, general, 50).Locate("DocName", "Remiss"));

        // Nor can its file be named from another document.
        auto open = d->GetDocument(olof, pictures);
        open[1] = Recordset(QList<FieldDef>{{"DocAttachmentID", FieldType::Integer}, {"ContentID", FieldType::Integer}, {"Attachment", FieldType::Blob}});
        open[1].Append();
        open[1].Set("DocAttachmentID", rows[1].Int("DocAttachmentID"));
        open[1].Set("ContentID", clinic.Value("SELECT ContentID FROM DocumentAttachment WHERE DataRowID = ?", {referral}).toInt());
        open[1].Set("Attachment", QVariant(QByteArray("eget")));
        open[1].Post();
        Save(olof, open);
        QCOMPARE(d->GetDocument(olof, pictures)[1].Bytes("Attachment"), "eget");

        // The secretary belongs to its unit.
        QCOMPARE(d->GetDocument(siv, referral)[1].Bytes("Attachment"), scan);
        QCOMPARE(ErrorOf([&] { d->SignDocument(siv, referral, 2); }), int(erMayNotSign));
        Save(siv, rows);
        const Recordset saved = clinic.Load(rcDocument, referral);
        QVERIFY(saved.Bool("Private") && saved.Bool("Draft") && saved.Text("Comment") == "Ändrad");
    }

    void aCopyOfTheCasebookCarriesFilesAndLinks()
    {
        QString copy;
        QMap<QString, QByteArray> sent;
        const auto files = [](const Ticket &ticket, CaseBookID caseBook) {
            QMap<QString, QByteArray> all;
            for (Recordset list = Documents()->GetDocumentList(ticket, maria, caseBook); !list.Eof(); list.Next())
                if (list.Get<CaseBookID>("JournalTypeID") == caseBook)
                    for (Recordset each = Documents()->GetDocument(ticket, list.Get<DataRowID>("DataRowID"))[1]; !each.Eof(); each.Next())
                        all[list.Text("DocName") + '/' + each.Text("AttachmentName")] = each.Bytes("Attachment");
            return all;
        };
        {
            SampleClinic clinic;
            const Ticket anna = clinic.Open();
            sent = files(anna, general);
            const int message = CoJournalExport::CreateRemote("localhost")->SendCaseBook(anna, general, maria, "<i>8</i>", AddressID(1), -1, UnitID(3), {});
            const auto body = GetZRKMessage(LoadXMLText(clinic.Value("SELECT Msg FROM MessageOut WHERE MsgOutID = ?", {message}).toString())).Body();
            copy = QString::fromLatin1(Inflate(QByteArray::fromBase64(body.ZRKCasebook().Data().toLatin1())));
        }
        SampleClinic other;
        other.Run(QString("UPDATE DocumentContent SET Attachment = ?") + Store::allRows, {QByteArray("of another patient")});
        const Ticket anna = other.Open();
        const CaseBookID ofChildren(9);
        CoJournalExport::CreateRemote("localhost")->ImportCasebook(anna, copy, UnitID(3), ofChildren, maria, "Annan klinik");
        QCOMPARE(sent.size(), 7);
        QCOMPARE(files(anna, ofChildren), sent);
        Recordset list = Documents()->GetDocumentList(anna, maria, ofChildren);
        QVERIFY(list.Locate("JournalTypeID;DocName", QVariantList{9, "Fråga om EKG"}));
        const int imported = list.Int("DataRowID");
        QVERIFY(list.Locate("JournalTypeID;DocName", QVariantList{9, "Svar om EKG"}));
        QCOMPARE(list.Int("ParentDataRowID"), imported);
    }
};

TEST_CLASS(TestDocumentRules)
#include "documentrules.moc"
