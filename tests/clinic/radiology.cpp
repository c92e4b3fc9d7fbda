#include "controls/basics.h"
#include "controls/fields/monthcalendar.h"
#include "controls/lists/treelist.h"
#include "controls/richtext/richpreview.h"
#include "core/facade/docwatch.h"
#include "formats/messages/zrkmessage.h"
#include "modules/documents/document_edit.h"
#include "modules/documents/document_view.h"
#include "modules/lab/radiology/kinds.h"
#include "modules/record/radiologynews.h"
#include "modules/record/sending.h"
#include "tests/support/casebooks.h"
#include "tests/support/paintedtexts.h"
#include "tests/support/print/testprinter.h"
#include "tests/support/run/answers.h"
#include "tests/support/run/run.h"
#include "tests/support/window/window.h"

namespace {
constexpr int karl = 516, maria = 515;
constexpr AddressID cityClinic(1), radiologyUnit(9);
constexpr DataRowID wristOrder(1011), wristResult(1012), referral(1013), answer(1014);

struct Desk : CaseBooks {
    explicit Desk(int patient = karl) { Show(patient); }

    template<class Frame> Frame &New(const QString &kind, AddressID to = {})
    {
        editor = Open<TfrmDocumentEdit>(OpenFrameText(miDocument, mcNew, vsNew, DataRowID(-1), "DisChooseBox|True"));
        editor->findChild<TDocHeader *>()->cbxOut->setChecked(true);
        AnswerDialog([kind](QWidget &dialog) {
            auto *const list = dialog.findChild<TZVTreeList *>("cxTLAtt");
            list->SetSelectedRow(list->FindRow(0, kind));
            Trigger(dialog, "btnOK");
        });
        Trigger(*editor, "btnNewAtta");
        if (to)
            editor->SetAddressID(to);
        return *editor->findChild<Frame *>();
    }
    template<class Frame> Frame &Edit(DataRowID id)
    {
        editor = Open<TfrmDocumentEdit>(OpenFrameText(miDocument, mcEdit, vsEdit, id));
        editor->findChild<TZVTreeList *>("cxTLDoc")->SetSelectedRow(1);
        return *editor->findChild<Frame *>();
    }
    StructuredView &View(DataRowID id)
    {
        auto *const view = Open<TfrmDocumentView>(OpenFrameText(miDocument, mcView, vsView, id));
        view->findChild<TZVTreeList *>("cxTLDoc")->SetSelectedRow(1);
        return *view->findChild<StructuredView *>();
    }
    DataRowID Newest() { return DataRowID(clinic.Value("SELECT MAX(DataRowID) FROM Document").toInt()); }
    QString Stored(DataRowID id) { return QString::fromUtf8(Ask(&IDocument::GetDocument, id)[1].Bytes("Attachment")); }
    void Replace(DataRowID id, const QString &from, const QString &to)
    {
        clinic.Run("UPDATE DocumentContent SET Attachment = ? WHERE ContentID = ?", {Stored(id).replace(from, to).toUtf8(), id.value});
    }
    TXMLNode LastBody()
    {
        const QString text = clinic.Value("SELECT Msg FROM MessageOut WHERE MsgOutID = (SELECT MAX(MsgOutID) FROM MessageOut)").toString();
        return GetZRKMessage(LoadXMLText(text)).Body().ChildNodes().Items(0);
    }
    TfrmDocumentEdit *editor = nullptr;
};

TZVTreeList &List(QWidget &frame, const char *name) { return *frame.findChild<TZVTreeList *>(name); }
QString Text(StructuredView &view) { return view.PreView->RichView1->toPlainText().simplified(); }

bool Pick(TZVRadiologyOrder1 &order, const QString &examination)
{
    return Type(order, "EditFilter", examination) && Trigger(order, "sbtnAddExamFromList");
}

QString Printed(TDocFrame &frame)
{
    TestPrinter printer;
    TestPrinter::Confirm();
    QWidget *host = &frame;
    while (host && !qobject_cast<TfrmDocumentView *>(host))
        host = host->parentWidget();
    host ? static_cast<TfrmDocumentView *>(host)->Print() : frame.Print();
    return printer.words;
}
}

class TestRadiology : public QObject {
    Q_OBJECT

private slots:
    void initTestCase()
    {
        RegisterModuleDataClass<TZVDocumentData>();
        TZVDocumentData::StructuredKinds = RadiologyAndReferralKinds<StructuredKind>();
    }

    void examinationsOfOneNameAreToldApart()
    {
        Desk desk;
        desk.clinic.Run("INSERT INTO RadiologyItem (ItemID, CatID, ParentItemID, Folder, Name, Code) VALUES (10, 1, 1, 0, 'Hjärna', '100'), (11, 1, 2, 0, 'Hjärna', '810')");
        auto &order = desk.New<TZVRadiologyOrder1>("Radiology order", radiologyUnit);
        QVERIFY(Pick(order, "hjärna, d"));
        const TZVTreeListRow &chosen = *List(order, "cxTLExam").GetRow(0);
        QCOMPARE(chosen.GetText(0) + ' ' + chosen.GetText(1), "Hjärna, Datortomografi 810");
    }

    void anOrderTakesTheCreatinineAndGoesOutWithoutItsCatalogue()
    {
        Desk desk;
        Answers answers;
        auto &order = desk.New<TZVRadiologyOrder1>("Radiology order", radiologyUnit);
        QCOMPARE(order.GetAllowedAddressIDs(), QList{radiologyUnit});
        QCOMPARE(order.findChild<QComboBox *>("ComboLists")->currentText(), "Röntgen");
        QVERIFY(!Trigger(*desk.editor, "btnNewAtta") && !Trigger(*desk.editor, "cbSend"));
        QVERIFY(!Pick(order, "o'b") && !Pick(order, "Skelett") && Pick(order, "kontrast"));
        desk.editor->SetAddressID(cityClinic);
        QCOMPARE(answers.texts, QStringList{"Order is edited, changing address not allowed"});

        order.findChild<QTabWidget *>("PageControl")->setCurrentIndex(1);
        QCOMPARE(order.findChild<QLineEdit *>("EditKreaValue")->text(), "88");
        QVERIFY(!Trigger(order, "CheckPregnant"));
        order.findChild<QDoubleSpinBox *>("cxSpinLength")->setValue(72.3);
        QVERIFY(Trigger(order, "ButtonAddMedi"));
        QTest::keyClicks(desk.editor->focusWidget(), "1 x 2");
        TZVTreeList &drugs = List(order, "cxTLMedi");
        drugs.CommitCell();
        drugs.GetRow(0)->GetCell(1)->SetText(drugs.GetRow(0)->GetText(0));
        drugs.GetRow(0)->GetCell(0)->SetText({});
        QVERIFY(Trigger(order, "ButtonAddMedi"));
        QTest::keyClicks(desk.editor->focusWidget(), "Metformin <500>");           // the cell stays open
        const QString paper = Printed(order).replace(',', '.');
        for (const char *const text : {"Buk med kontrast", "88 µMol", "72.3 cm", "Metformin <500>", "Röntgen Norr"})
            QVERIFY2(paper.contains(text), text);

        drugs.CommitCell();
        drugs.EditCell(drugs.GetRow(0), 2);
        QTest::keyClicks(desk.editor->focusWidget(), "26/12/15");
        QCOMPARE(Printed(order), QString());                                        // paper would have the drug without it
        drugs.CommitCell();
        QVERIFY(Trigger(*desk.editor, "cbSend"));
        QVERIFY(!desk.editor->Save());
        QCOMPARE(answers.texts.last(), "'26/12/15' is not a valid date");
        drugs.CommitCell();
        drugs.GetRow(0)->GetCell(2)->SetText("2024-06-10");
        QVERIFY(desk.editor->Save());
        const auto sent = desk.LastBody().As<ZRKMessage::TXMLZRKRadiologyOrder>();
        QCOMPARE(sent.Medication().Items(0).StartDate(), "2024-06-10");
        QCOMPARE(sent.NodeName(), "ZRKRadiologyOrder");
        QVERIFY(!sent.HasChild("CatID") && !sent.HasChild("Attachment") && !sent.PatientInfo().HasChild("Pregnant"));
        QCOMPARE(sent.RequestedExamination().Items(0).Name(), "Buk med kontrast");
        QCOMPARE(sent.Medication().Items(0).Dosage() + sent.Medication().Items(1).Medication(), "1 x 2Metformin <500>");
        QCOMPARE(sent.PatientInfo().Creatinin().Date(), "2024-06-11");
        QCOMPARE(sent.PatientInfo().Creatinin().Value() + ' ' + sent.PatientInfo().Creatinin().Unit(), "88 µMol");
        QCOMPARE(sent.PatientInfo().Child("Length").NodeText().replace(',', '.'), "72.3000030517578");
        QCOMPARE(desk.editor->findChild<QDoubleSpinBox *>("cxSpinLength")->value(), 72.3);
        StructuredView &stored = desk.View(desk.editor->dataRowID);
        QVERIFY2(Text(stored).contains("Value: 88 Unit: µMol"), qPrintable(Text(stored)));
        QVERIFY(Printed(stored).contains("88 µMol"));
    }

    // By the clinic's templates they are sent and followed up: an answer that does not come is missed.
    void missingAnswersStandInTheTrackingLists()
    {
        Desk desk;
        Answers answers;
        const auto write = [&](int docType, AddressID to) -> QWidget & {
            desk.editor = desk.Open<TfrmDocumentEdit>(OpenFrameText(miDocument, mcNew, vsNew, DataRowID(-1), QString("TemplateId|%1").arg(docType)));
            desk.editor->SetAddressID(to);
            return *desk.editor;
        };
        QWidget &referral = write(5, cityClinic);
        QVERIFY(Type(referral, "MemoQuestion", "Behöver han opereras?") && Trigger(referral, "cbSend") && Trigger(referral, "btnSave"));
        QWidget &order = write(6, radiologyUnit);
        QVERIFY(Pick(*order.findChild<TZVRadiologyOrder1 *>(), "Buk med kontrast") && Trigger(order, "cbSend") && Trigger(order, "btnSave"));
        QCOMPARE(answers.texts, QStringList());
        QCOMPARE(desk.clinic.Value("SELECT COUNT(*) FROM MessageOut WHERE MsgType IN ('ZRKGeneralReferral', 'ZRKRadiologyOrder')").toInt(), 2);

        const auto names = [](Recordset rows, const std::function<QString(const Recordset &)> &rest) {
            QStringList texts;
            for (; !rows.Eof(); rows.Next())
                if (rows.Date("DataDate") >= Today())
                    texts << rows.Text("DocName") + ' ' + rest(rows);
            return texts.join('|');
        };
        const QString missing = QString::number(dsNotAnswered);
        QCOMPARE(names(Ask(&IDocWatch::GetStatusList, UnitID(3), 0, 0), [](const Recordset &row) { return row.Text("RowType"); }),
                 "Remiss " + missing + "|Röntgenremiss " + missing);
        QCOMPARE(names(Ask(&IDocWatch::GetTrackedAll, UnitID(3), 0), [](const Recordset &row) { return row.Date("DoneBefore").ToQDate().toString(Qt::ISODate); }),
                 "Röntgenremiss 2024-06-29|Remiss 2024-07-15");
    }

    // The editor took the tick away by itself and closed without a word; only the tracking fell due, weeks later.
    void whoHasTickedSendReachesTheLastReceiverOrHearsThatNothingWasSent()
    {
        Desk desk;
        Answers answers;
        constexpr AddressID smyth(12), onPaper(4);
        desk.clinic.Run("INSERT INTO AddressMessageType (AddressID, MsgType, ReceiptWanted) VALUES (?, 'ZRKGeneralReferral', 0)", {smyth});
        for (const AddressID last : {onPaper, smyth}) {
            auto &question = desk.Edit<TZVGenRefOrder>(referral);
            desk.editor->SetAddressID(cityClinic);
            QVERIFY(Type(question, "MemoQuestion", "Hosta") && (desk.editor->IsSendChecked() || Trigger(*desk.editor, "cbSend")));
            for (const AddressID address : {smyth, AddressID(-1), last})
                desk.editor->SetAddressID(address);
            answers.texts.clear();
            QVERIFY(Trigger(*desk.editor, "btnSave"));
            QCOMPARE(answers.texts, QStringList(last == onPaper ? 1 : 0, "This has not been sent."));
        }
        QCOMPARE(desk.clinic.Value("SELECT ToAddressID FROM MessageOut ORDER BY MsgOutID DESC LIMIT 1").toInt(), smyth.value);
    }

    void whatAnExaminationNeedsIsAskedFor()
    {
        Desk desk(maria);
        auto &order = desk.New<TZVRadiologyOrder1>("Radiology order", radiologyUnit);
        Answers answers;
        const DataRowID before = desk.Newest();
        QVERIFY(!desk.editor->Save());
        QVERIFY(Pick(order, "Handled") && Pick(order, "Handled") && Pick(order, "Buk") && Trigger(*desk.editor, "btnSave"));
        QCOMPARE(answers.texts,
                 QStringList({"Examination required", "Location required\r\nCreatinin required\r\nCreatinin date "
                                                      "missing\r\n\r\nContinue anyway?"}));
        QCOMPARE(desk.Newest(), before);
        QTRY_COMPARE(order.focusWidget(), List(order, "cxTLExam").SubTreeList);

        order.findChild<QTabWidget *>("PageControl")->setCurrentIndex(1);
        QVERIFY(Type(order, "EditKreaValue", "70") && order.findChild<QCheckBox *>("CheckPregnant")->isChecked());
        order.findChild<TZVDropDownMonthCalendar *>("DateKreatinin")->SetDate(Today().AddDays(-90));
        Answers anyway{mrYes};
        QVERIFY(desk.editor->Save());
        QVERIFY(anyway.texts.first().contains("Examination Buk med kontrast. Creatinin date older than 90 days"));
        QVERIFY(Text(desk.View(desk.Newest())).contains("Pregnant: True"));
    }

    void whoIsKnownToBePregnantSinceIsNotLeftOutUnasked()
    {
        Desk desk(maria);
        const Answers anyway{mrYes};
        const auto setPregnant = [&](bool on) {
            desk.clinic.Run("UPDATE DataRow SET Deleted = ? WHERE DataRowID IN (SELECT DataRowID FROM Attention WHERE Category = 'P')", {!on});
        };
        setPregnant(false);
        desk.editor = desk.Open<TfrmDocumentEdit>(OpenFrameText(miDocument, mcNew, vsNew, DataRowID(-1), "TemplateId|6"));
        desk.editor->SetAddressID(radiologyUnit);
        QVERIFY(Pick(*desk.editor->findChild<TZVRadiologyOrder1 *>(), "Handled") && desk.editor->Save());
        desk.editor->CloseFrame();
        setPregnant(true);
        desk.Edit<TZVRadiologyOrder1>(desk.Newest());
        const Answers no{mrNo};
        QVERIFY(Trigger(*desk.editor, "cbSend") && !desk.editor->Save());
        QVERIFY2(no.texts.join('|').contains("\"Pregnant\" is not ticked"), qPrintable(no.texts.join('|')));

        const QueuedSending fromList{desk.Newest(), 1, 0};
        const Answers onList{mrNo};
        QVERIFY(!desk.editor->GetDataModule()->ProcessDataRow(desk.Newest()));
        QVERIFY2(onList.texts.join('|').contains("\"Pregnant\" is not ticked") && onList.proposed == mbNo, qPrintable(onList.texts.join('|')));

        // A former one that came later, with the copy of a casebook, raises no doubt.
        desk.clinic.Add(rcAttention, {{"Category", "P"}, {"Text", "Graviditet"}, {"DataDate", QDateTime(QDate(2019, 3, 1), QTime(0, 0))}}, maria);
        QCOMPARE(DoubtOfPregnancy(Ask(&IDocument::GetLatestPatientValue, PatientID(maria), CaseBookID(7), EmptyDate, int(IDocument::pvPregnancy))), "");

        // Nobody has ended it after the birth.
        desk.clinic.Run("UPDATE DataRowVersion SET DataDate = ? WHERE DataRowID IN (SELECT DataRowID FROM Attention WHERE Category = 'P')",
                        {DateTime(QDate(2021, 1, 5))});
        desk.editor->findChild<QCheckBox *>("CheckPregnant")->setChecked(true);
        const Answers longAgo{mrNo};
        QVERIFY(!desk.editor->Save());
        QVERIFY2(longAgo.texts.join('|').contains("\"Pregnancy\" is of 2021-01-05"), qPrintable(longAgo.texts.join('|')));
    }

    // The kidneys may have failed since, and he gets contrast medium.
    void whoHasALaterCreatinineDoesNotLeaveWithTheFormerOneUnasked()
    {
        Desk desk(karl);
        const TXMLDocument without = LoadXMLText(desk.Stored(wristOrder));
        KnownSince(GetZRKRadiologyOrder(without), PatientID(karl), CaseBookID(7));
        QVERIFY2(!without.XML().contains("<Creatinin"), qPrintable(without.XML()));
        desk.Replace(wristOrder, "</PatientInfo>", "<Creatinin><Value>61</Value><Date>2024-01-15</Date></Creatinin></PatientInfo>");
        const QueuedSending fromList{wristOrder, 1, 0};
        const Answers onList{mrNo};
        desk.Edit<TZVRadiologyOrder1>(wristOrder);
        QVERIFY(!desk.editor->GetDataModule()->ProcessDataRow(wristOrder));
        QVERIFY2(onList.texts.join('|').contains("2024-01-15: 61. There is a later answer, of 2024-06-11: 88 µmol/l"), qPrintable(onList.texts.join('|')));
        const Answers inEditor{mrNo};
        QVERIFY(Trigger(*desk.editor, "cbSend") && !desk.editor->Save());
        QVERIFY2(inEditor.texts.join('|').contains("later answer"), qPrintable(inEditor.texts.join('|')));
    }

    void anExaminationThatWasSearchedForIsNotMissingUnheard()
    {
        Desk desk(maria);
        auto &order = desk.New<TZVRadiologyOrder1>("Radiology order", radiologyUnit);
        QVERIFY(Pick(order, "Handled") && Type(order, "EditFilter", "armbaage"));
        const Answers no{mrNo};
        QVERIFY(!desk.editor->Save());
        QCOMPARE(no.texts, QStringList("Nothing was chosen in the search.\r\nDo you want to save all the same?"));
        QCOMPARE(order.focusWidget(), order.findChild<QWidget *>("EditFilter"));
    }

    void aCopySendsThePatientOfToday()
    {
        Desk desk(maria);
        Answers answers;
        desk.editor = desk.Open<TfrmDocumentEdit>(OpenFrameText(miDocument, mcNew, vsNew, DataRowID(-1), "TemplateId|6"));
        desk.editor->SetAddressID(radiologyUnit);
        auto &order = *desk.editor->findChild<TZVRadiologyOrder1 *>();
        auto *const pregnant = order.findChild<QCheckBox *>("CheckPregnant");
        QVERIFY(Pick(order, "Handled") && pregnant->isChecked() && Type(order, "MemoQuestion", "Fraktur?") && Trigger(order, "CheckUrgent"));
        pregnant->setChecked(false);            // as it was a year ago
        order.findChild<QDoubleSpinBox *>("cxSpinWeight")->setValue(12);
        order.findChild<QLineEdit *>("EditKreaValue")->setText("40");
        for (const char *const date : {"DatePicker", "DateLastMenstruation", "DateKreatinin"})
            order.findChild<TZVDropDownMonthCalendar *>(date)->SetDate(Today().AddDays(-365));
        desk.editor->findChild<TDocHeader *>()->findChild<QPlainTextEdit *>("memComment")->setPlainText("Gravid, vecka 14");
        order.findChild<QPlainTextEdit *>("MemoReferral")->setPlainText("Gravid, vecka 14");
        Answers anyway{mrYes, mrOk, mrYes};         // an old creatinine; it has not been sent
        QVERIFY(desk.editor->Save());
        desk.editor->CloseFrame();
        desk.editor = desk.Open<TfrmDocumentEdit>(OpenFrameText(miDocument, mcNew, vsNew, desk.Newest()));
        auto *const watch = desk.editor->findChild<TDocHeader *>()->Watch;
        QVERIFY(Type(*watch, "cbWatch", "Bo Strand"));
        for (const bool isTracked : {true, false, true}) {              // by mistake: who follows it, and when, stays
            QCOMPARE(watch->cbxWatch->isChecked(), isTracked);
            QVERIFY(watch->dtpReadyBef->GetDate() > Today() && watch->cbWatch->currentText() == "Bo Strand");
            watch->cbxWatch->click();
        }
        QVERIFY(Trigger(*desk.editor, "cbSend") && desk.editor->Save());
        const auto sent = desk.LastBody().As<ZRKMessage::TXMLZRKRadiologyOrder>();
        const auto patient = sent.PatientInfo();
        QVERIFY(sent.QuestionAtIssue() == "Fraktur?" && sent.RequestedExamination().Items(0).Name() == "Handled" && patient.Pregnant());
        QVERIFY(!sent.Urgent() && !sent.HasChild("RequestedExaminationDate") && !sent.HasChild("Comment") && !sent.HasChild("ReferralComment"));
        for (const char *const former : {"Weight", "LastMenstruation", "Creatinin"})
            QVERIFY2(!patient.HasChild(former), former);
    }

    void aTypedCreatinineIsOnlyReplacedWhenTheUserAgrees()
    {
        Desk desk;
        auto &order = desk.New<TZVRadiologyOrder1>("Radiology order", radiologyUnit);
        auto *const value = order.findChild<QLineEdit *>("EditKreaValue");
        value->setText("140");
        Answers answers{mrNo, mrYes};
        // It is older than a month, but the examination takes one of three.
        desk.clinic.Run("UPDATE LabResultSample SET SampleTime = '2024-04-20'");
        QVERIFY(Pick(order, "Buk"));
        QCOMPARE(value->text(), "140");
        QVERIFY(Pick(order, "Buk"));
        QCOMPARE(value->text(), "88");
        value->setText("140");                      // today's, which the laboratory has told by telephone
        order.findChild<QPushButton *>("ButtonGetValues")->click();
        QCOMPARE(value->text(), "140");
        for (const auto &[unit, shown] : {std::pair("mg/dl", "88 mg/dl"), {"umol/L", "88"}}) {
            value->clear();
            desk.clinic.Run("UPDATE LabResultAnalysis SET Unit = ?", {unit});
            order.findChild<QPushButton *>("ButtonGetValues")->click();
            QCOMPARE(value->text(), shown);
        }
        const auto latest = [](int patient, DateTime from) {
            return Ask(&IDocument::GetLatestPatientValue, PatientID(patient), CaseBookID(7), from, IDocument::pvCreatinine).RecordCount();
        };
        QCOMPARE(latest(karl, Today()) + latest(maria, Today().AddDays(-30)), 0);

        // The laboratory has answered the same sample once more, and tells no value.
        const int other = desk.clinic.Value("SELECT MAX(a.DataRowID) FROM LabResultAnalysis a JOIN DataRow r ON r.DataRowID = a.DataRowID "
                                            "WHERE r.PatientID = ? AND a.Result <> '88'", {karl}).toInt();
        desk.clinic.Run("UPDATE LabResultAnalysis SET Analysis = 'P-Kreatinin', Result = '' WHERE DataRowID = ?", {other});
        desk.clinic.Run("UPDATE LabResultSample SET SampleTime = '2024-06-11T07:45:00.000'");
        desk.clinic.Run("UPDATE LabResultSample SET ReportedTime = '2024-06-12T18:00:00.000' WHERE DataRowID = ?", {other});
        const auto update = [&](TZVRadiologyOrder1 &order, TModalResult answer) {
            Answers told{answer};
            order.findChild<QPushButton *>("ButtonGetValues")->click();
            return order.findChild<QLineEdit *>("EditKreaValue")->text()
                   + order.findChild<TZVDropDownMonthCalendar *>("DateKreatinin")->text() + told.texts.value(0).section(". ", -1);
        };
        QCOMPARE(update(order, mrNo), "882024-04-20See its results.\r\n\r\nClear the value 88 and its date?");
        Answers anyway{mrYes};
        QVERIFY(desk.editor->Save());
        desk.editor->CloseFrame();
        auto &saved = desk.Edit<TZVRadiologyOrder1>(desk.Newest());
        QCOMPARE(update(saved, mrYes), "See its results.\r\n\r\nClear the value 88 and its date?");
        QVERIFY(desk.editor->HasUnsavedChanges());
        QCOMPARE(update(saved, mrOk), "See its results.");
        // What he types then is his own: the laboratory's next value does not take its place unasked.
        saved.findChild<QLineEdit *>("EditKreaValue")->setText("140");
        desk.clinic.Run("UPDATE LabResultAnalysis SET Result = '88' WHERE DataRowID = ?", {other});
        QCOMPARE(update(saved, mrNo), "140Update registered values with latest values?");
    }

    void aCreatinineLeavesInItsOwnUnit_data()
    {
        QTest::addColumn<QString>("typed");
        QTest::addColumn<QString>("sent");
        QTest::newRow("as the laboratory told it") << "" << "5.1 in mg/dl";
        QTest::newRow("typed over") << "88" << "88 in µMol";
        QTest::newRow("typed over, with its unit") << "0,45mmol/l" << "0,45 in mmol/l";
        QTest::newRow("in words") << "under 40 mg/dl" << "under 40 mg/dl in ";
    }
    void aCreatinineLeavesInItsOwnUnit()
    {
        QFETCH(QString, typed);
        Desk desk;
        desk.clinic.Run("UPDATE LabResultAnalysis SET Result = '5.1', Unit = 'mg/dl' WHERE Analysis = 'P-Kreatinin'");
        auto &order = desk.New<TZVRadiologyOrder1>("Radiology order", radiologyUnit);
        Answers answers{mrYes, mrYes};
        QVERIFY(Pick(order, "Buk"));
        QCOMPARE(order.findChild<QLineEdit *>("EditKreaValue")->text(), "5.1 mg/dl");
        order.findChild<QTabWidget *>("PageControl")->setCurrentIndex(1);
        QVERIFY(typed.isEmpty() || Type(order, "EditKreaValue", typed));
        for (int saved = 0; saved < 2; ++saved) {           // it stays so when the order is opened and saved again
            QVERIFY(desk.editor->Save());
            desk.editor->CloseFrame();
            const auto creatinine = GetZRKRadiologyOrder(LoadXMLText(desk.Stored(desk.Newest()))).PatientInfo().Creatinin();
            QTEST(creatinine.Value() + " in " + creatinine.Unit(), "sent");
            desk.Edit<TZVRadiologyOrder1>(desk.Newest()).findChild<QPlainTextEdit *>("MemoReferral")->setPlainText("Brådskande");
        }
    }

    void lengthAndWeightAreThePatientsNewestOfAMonth()
    {
        Desk desk;
        Answers answers;
        desk.clinic.Run("UPDATE RadiologyItem SET RequiredLengthWeight = 1");
        const auto measure = [&](int daysAgo, QVariantMap values, int patient = karl) {
            values["DataDate"] = QVariant::fromValue(Today().AddDays(-daysAgo));
            return desk.clinic.Add(rcGrowth, values, patient);
        };
        measure(20, {{"Length", 51.5}, {"Weight", 4.0}});
        measure(5, {{"Weight", 3.415}});
        measure(1, {{"Length", 165.0}, {"Weight", 60.0}}, maria);
        desk.clinic.Run("UPDATE DataRow SET Deleted = 1 WHERE DataRowID = ?", {measure(2, {{"Weight", 8.0}})});
        auto &order = desk.New<TZVRadiologyOrder1>("Radiology order", radiologyUnit);
        QVERIFY(Pick(order, "Handled"));
        QCOMPARE(order.findChild<QDoubleSpinBox *>("cxSpinLength")->value(), 51.5);
        QCOMPARE(order.findChild<QDoubleSpinBox *>("cxSpinWeight")->value(), 3.415);
        const QString paper = Printed(order).replace(',', '.');
        QVERIFY(paper.contains("51.5 cm") && paper.contains("3.415 kg"));
        auto *const weight = order.findChild<QDoubleSpinBox *>("cxSpinWeight");
        for (const char *typed : {"0,8", "0.8"}) {
            weight->selectAll();
            QTest::keyClicks(weight, typed);
            QCOMPARE(weight->value(), 0.8);
        }
        QVERIFY(!desk.editor->Save());
        QCOMPARE(answers.texts, QStringList{"Location required\r\n\r\nContinue anyway?"});
        QVERIFY(Ask(&IDocument::GetLatestPatientValue, PatientID(karl), CaseBookID(7), Today().AddDays(-10), IDocument::pvLength).IsEmpty());

        weight->selectAll();
        QTest::keyClicks(weight, "3500");                                           // grams, and 350 fits
        TZVTreeList &contents = List(*desk.editor, "cxTLDoc");
        contents.SetSelectedRow(0);
        answers.texts.clear();
        const DataRowID before = desk.Newest();
        QVERIFY(!desk.editor->Save() && weight->isVisible());
        QCOMPARE(answers.texts.join('|').section(':', 0, 0), "Weight");
        QCOMPARE(QVariantList({weight->text(), desk.Newest().value}), QVariantList({"3500", before.value}));
    }

    void anotherCatalogueTakesTheExaminationsOnlyAfterAYes()
    {
        Desk desk;
        auto &order = desk.New<TZVRadiologyOrder1>("Radiology order", radiologyUnit);
        QVERIFY(Pick(order, "Handled"));
        Answers answers{mrNo, mrYes};
        for (const char *const left : {"Röntgen 1", "[None] 0"}) {
            Type(order, "ComboLists", "[None]");
            QCOMPARE(order.findChild<QComboBox *>("ComboLists")->currentText() + ' ' + QString::number(List(order, "cxTLExam").GetRowCount()), left);
        }
        QCOMPARE(answers.texts, QStringList(2, "All examinations will be deleted. Continue?"));
    }

    void anOrderSavedWithoutAnAddressGetsOneLater()
    {
        Desk desk;
        QVERIFY(Trigger(desk.New<TZVRadiologyOrder1>("Radiology order"), "ButtonExamNew"));
        QTest::keyClicks(desk.editor->focusWidget(), "Handled");
        QVERIFY(desk.editor->Save());
        auto &order = desk.Edit<TZVRadiologyOrder1>(desk.Newest());
        Answers answers{mrNo, mrYes, mrYes};            // the last one goes on without a side
        for (const AddressID left : {AddressID(-1), radiologyUnit}) {
            desk.editor->SetAddressID(radiologyUnit);
            QCOMPARE(desk.editor->GetAddressID(), left);
            QCOMPARE(List(order, "cxTLExam").GetRowCount(), left == radiologyUnit ? 0 : 1);
        }
        QVERIFY(Type(order, "ComboLists", "Röntgen") && Pick(order, "Handled") && desk.editor->Save());
        desk.editor->SetAddressID(cityClinic);
        QCOMPARE(answers.texts.size(), 4);
        QCOMPARE(answers.texts[1] + answers.texts[3], "All examinations will be deleted. Continue?Changing Address is not allowed in edit mode");
        QCOMPARE(desk.clinic.Value("SELECT AddressID FROM DocumentAddress WHERE DataRowID = ? ORDER BY Version DESC", {desk.Newest()}).toInt(), 9);
    }

    void aFixedCatalogueLeavesOnlyTheSideToChoose()
    {
        Desk desk;
        Answers answers;
        desk.clinic.Run("UPDATE RadiologyCatalogue SET ReadOnlyItems = 1");
        auto &order = desk.Edit<TZVRadiologyOrder1>(wristOrder);
        TZVTreeList &list = List(order, "cxTLExam");
        QVERIFY(!Trigger(order, "ButtonExamNew"));
        for (const int column : {0, 1, 2})
            QCOMPARE(list.EditCell(list.GetRow(0), column), column == 2);
    }

    void theSideAtTheEndOfALongNameIsRead()
    {
        Desk desk;
        Answers answers;
        desk.Replace(wristOrder, ">Handled<", ">Handled och hand i två plan med jämförelse, höger<");
        TZVTreeList &list = List(desk.Edit<TZVRadiologyOrder1>(wristOrder), "cxTLExam");
        QVERIFY(list.GetRow(0)->GetText(0).endsWith("höger"));
        QTRY_VERIFY2(PaintedTexts(*list.SubTreeList->viewport()).texts.join(' ').contains("höger"),
                     qPrintable(PaintedTexts(*list.SubTreeList->viewport()).texts.join('|')));
    }

    void aChangedSideAloneIsStored()
    {
        Desk desk;
        Answers answers;
        desk.Replace(wristOrder, ">false</Pregnant>", ">true</Pregnant>");
        TZVTreeList &list = List(desk.Edit<TZVRadiologyOrder1>(wristOrder), "cxTLExam");
        QVERIFY(!desk.editor->HasUnsavedChanges() && list.EditCell(list.GetRow(0), 2));
        list.findChild<QComboBox *>()->setCurrentText("Right");
        QVERIFY(desk.editor->Save());
        QCOMPARE(List(*desk.editor, "cxTLExam").GetRow(0)->GetText(2), "Right");
        StructuredView &view = desk.View(wristOrder);
        QVERIFY(Text(view).contains("Pregnant: True"));
        QVERIFY(Printed(view).contains("Handled 637 Right"));
    }

    void aResultKeepsEachTextAtItsNode()
    {
        Desk desk;
        Answers answers{mrOk, mrYes};
        auto &result = desk.New<TZVRadiologyResult>("Radiology result", radiologyUnit);
        QCOMPARE(result.GetAllowedAttachmentKinds(), akImageFile);
        TZVTreeList &tree = List(result, "cxTLExam");
        const auto write = [&](int node, const char *field, const QString &text) { return tree.SetSelectedRow(node), Type(result, field, text); };
        QVERIFY(!Type(result, "edtExName", "x") && Trigger(result, "btnAdd") && write(0, "edtExName", "Thorax") && write(0, "memExComment", "Sittande"));
        QVERIFY(write(1, "edtMethodName", "Slätröntgen") && Trigger(result, "btnAdd") && write(2, "edtFindingName", "Infiltrat"));
        QVERIFY(write(4, "edtFindingName", "Emboli") && Type(result, "cmbStatus", "Partial results") && !desk.editor->Save());
        QCOMPARE(answers.texts, QStringList{"Save not allowed, data is missing"});
        QVERIFY(Type(result, "edtMethodName", "DT"));
        tree.SetSelectedRow(0);
        QVERIFY(Trigger(result, "btnAdd") && Type(result, "edtExName", "Fel") && write(6, "edtMethodName", "Fel"));
        tree.SetSelectedRow(5);
        QVERIFY(Trigger(result, "btnRemove"));
        const QString paper = Printed(result);
        QVERIFY(paper.contains("Slätröntgen Infiltrat") && paper.contains("DT Emboli") && paper.contains("Sittande"));
        QVERIFY(desk.editor->Save());
        QCOMPARE(Text(desk.View(desk.Newest())),
                 "Examination: Thorax, None Sittande Method: Slätröntgen Findings: Infiltrat Method: DT Findings: Emboli Status: Partial results");
    }

    void whatIsWrittenAboutANamelessExaminationIsNotDropped()
    {
        Desk desk;
        Answers answers;
        auto &result = desk.New<TZVRadiologyResult>("Radiology result", radiologyUnit);
        QVERIFY(Trigger(result, "btnAdd") && Type(result, "memExComment", "Misstänkt tumör") && Type(result, "memMedOpinion", "Se ovan"));
        QVERIFY(!desk.editor->Save());
        QCOMPARE(answers.texts, QStringList{"Save not allowed, data is missing"});
        QVERIFY(Type(result, "edtExName", "Thorax") && desk.editor->Save());           // its method and finding are still blank
        QVERIFY(desk.Stored(desk.Newest()).contains("Misstänkt tumör"));
    }

    void paperCutsNoText()
    {
        Desk desk;
        Answers answers;
        const QString words = QString("lång text ").repeated(14) + "slut";
        const auto elements = [&](const QStringList &names) {
            QString xml;
            for (const QString &name : names)
                xml += QString("<%1>%2</%1>").arg(name, words);
            return xml;
        };
        const QString named = elements({"Name", "Code"}), memos = elements({"Anamnesis", "PreviousExamination", "QuestionAtIssue", "ReferralComment"});
        const std::tuple<DataRowID, QString, QString> cases[] = {
            {wristOrder, "ZRKRadiologyOrder",
             memos + "<Urgent>true</Urgent><Images>true</Images><PreliminaryAnswer>true</PreliminaryAnswer><RequestedExamination>" + named
                 + "</RequestedExamination><Diagnosis>" + named + "</Diagnosis><Medication>" + elements({"Medication", "Doasage"}) + "</Medication>"},
            {wristResult, "ZRKRadiologyResult",
             "<PerformedExamination>" + named + elements({"Comment"}) + "<Method>" + named + "<Findings>" + named
             + "</Findings></Method></PerformedExamination>"
                 + elements({"MedicalOpinion"})},
            {referral, "ZRKGeneralReferral", memos + "<Urgent>true</Urgent><Diagnosis>" + named + "</Diagnosis>"},
            {answer, "ZRKGeneralReferralAnswer", elements({"QuestionAtIssue", "Answer"})}};
        for (const auto &[id, root, content] : cases) {
            desk.Replace(id, desk.Stored(id), QString("<%1>%2</%1>").arg(root, content));
            QCOMPARE(Printed(desk.View(id)).count("slut"), content.count("slut"));
        }
    }

    void savingKeepsWhatTheEditorCannotChange()
    {
        Desk desk;
        Answers answers;
        for (const DataRowID id : {wristResult, answer})
            desk.Replace(id, ">CO<", ">ZZ<");
        auto &result = desk.Edit<TZVRadiologyResult>(wristResult);
        QCOMPARE(result.findChild<TZVHyperLinkLabel *>()->GetCaption(), "Bilder");
        QVERIFY(Type(result, "memExComment", "Ny") && desk.editor->Save());
        QVERIFY(desk.Stored(wristResult).contains("<Comment>Ny</Comment><ExamninationReference>&lt;a href"));
        QVERIFY(Type(desk.Edit<TZVGenRefAnswer>(answer), "MemoAnswer", "Nytt") && desk.editor->Save());
        for (const DataRowID id : {wristResult, answer})
            QVERIFY(desk.Stored(id).contains("<Status>ZZ</Status>"));
    }

    // An order that came from abroad: 5 mg/dl is kidney failure, 5 µmol is harmless.
    void theCreatinineOfAnotherClinicKeepsItsUnit()
    {
        Desk desk;
        Answers answers{mrYes};
        desk.Replace(wristOrder, "</PatientInfo>", "<Creatinin><Value>5</Value><Unit>mg/dl</Unit></Creatinin></PatientInfo>");
        auto &order = desk.Edit<TZVRadiologyOrder1>(wristOrder);
        QVERIFY(Type(order, "MemoQuestion", "Fraktur?!") && desk.editor->Save());
        QVERIFY2(desk.Stored(wristOrder).contains("<Value>5</Value><Unit>mg/dl</Unit>"), qPrintable(desk.Stored(wristOrder)));
        auto &again = *desk.editor->findChild<TZVRadiologyOrder1 *>();
        QVERIFY2(Printed(again).contains("5 mg/dl"), qPrintable(Printed(again)));
        again.findChild<QPushButton *>("ButtonGetValues")->click();
        QVERIFY(desk.editor->Save());
        QVERIFY2(desk.Stored(wristOrder).contains("<Value>88</Value><Unit>µMol</Unit>"), qPrintable(desk.Stored(wristOrder)));
    }

    void theAnswerGoesToTheUnitOfTheReferralWhoeverPrintsIt()
    {
        Desk desk;
        desk.clinic.Run("UPDATE DataRow SET UnitID = 4 WHERE DataRowID = ?", {referral.value});
        for (const QString &paper : {Printed(desk.View(referral)), Printed(desk.Edit<TZVGenRefOrder>(referral))})
            QVERIFY2(paper.contains("Södra torget 4") && !paper.contains("Norra vägen 3"), qPrintable(paper));
    }

    void referralsAndAnswers()
    {
        Desk desk;
        Answers answers;
        StructuredView &view = desk.View(referral);
        QVERIFY(Text(view).startsWith("Urgent! Question at issue:"));
        QVERIFY(Printed(view).contains("Bröstsmärta R07.4"));

        desk.New<TZVGenRefOrder>("General referral", cityClinic);
        QVERIFY(Trigger(*desk.editor, "cbSend"));
        QVERIFY(desk.editor->Save());
        QCOMPARE(desk.LastBody().NodeName(), "ZRKGeneralReferral");

        auto &reply = desk.New<TZVGenRefAnswer>("General referral, answer", cityClinic);
        QVERIFY(Type(reply, "MemoQuestion", "Astma?") && !Trigger(*desk.editor, "cbSend") && !desk.editor->Save());
        QCOMPARE(answers.texts, QStringList{"Field Answer can not be empty."});
        QVERIFY(Type(reply, "MemoAnswer", "Nej") && desk.editor->findChild<QCheckBox *>("cbSend")->isEnabled());
        QVERIFY(Printed(reply).contains("Answer Nej"));

        // Whoever has sent it wrote no name beside the second code.
        const QString nameless = "<Diagnosis><Name></Name><Code>J45</Code></Diagnosis>";
        desk.Replace(referral, "<Urgent>true</Urgent>", "");
        desk.Replace(referral, "</Diagnosis>", "</Diagnosis>" + nameless);
        TZVTreeList &diagnoses = List(desk.Edit<TZVGenRefOrder>(referral), "cxTLDia");
        QVERIFY(diagnoses.EditCell(diagnoses.GetRow(0), 1));
        QTest::keyClicks(desk.editor->focusWidget(), "I20");
        QVERIFY(!desk.editor->Save());                  // no chest pain
        QCOMPARE(answers.texts.last(), "Diagnosis name must not be empty.");
        QCoreApplication::processEvents();              // opens the cell of the name
        QTest::keyClicks(desk.editor->focusWidget(), "Angina pectoris");
        QVERIFY(desk.editor->Save());
        QVERIFY2(desk.Stored(referral).contains("<Name>Angina pectoris</Name><Code>I20</Code>") && desk.Stored(referral).contains("<Code>J45</Code>"),
                 qPrintable(desk.Stored(referral)));
        desk.Replace(wristOrder, "</PatientInfo>", "</PatientInfo>" + nameless);
        QVERIFY(Type(desk.Edit<TZVRadiologyOrder1>(wristOrder), "MemoQuestion", "Fraktur?!") && desk.editor->Save());
        QVERIFY2(desk.Stored(wristOrder).contains("<Code>J45</Code>"), qPrintable(desk.Stored(wristOrder)));
    }
};

TEST_CLASS(TestRadiology)
#include "radiology.moc"
