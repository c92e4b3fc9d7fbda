#include "controls/fields/monthcalendar.h"
#include "controls/lists/minigrids.h"
#include "controls/richtext/richpreview.h"
#include "core/facade/communication.h"
#include "formats/messages/zrkmessage.h"
#include "frames/web/webview.h"
#include "modules/prescriptions/danish/prescdk_overview.h"
#include "tests/support/casebooks.h"
#include "tests/support/messagefolders.h"
#include "tests/support/prescribingdk.h"
#include "tests/support/print/testprinter.h"
#include "tests/support/refusals.h"
#include "tests/support/run/answers.h"
#include "tests/support/run/run.h"
#include "tests/support/run/questions.h"

namespace {
struct Laege : CaseBooks {
    using CaseBooks::CaseBooks;
    Answers unexpected;
    ~Laege() { QCOMPARE(unexpected.texts, QStringList()); }

    template<class Frame> Frame *Open(const QString &command)       // of Per Erik Holm, unless the test has shown another casebook
    {
        if (!active)
            Show(4712);
        return CaseBooks::Open<Frame>(command);
    }
    TfrmPrescriptionDkEdit *New(const QString &output = "None")
    {
        auto *const form = Open<TfrmPrescriptionDkEdit>(newPrescriptionDk);
        return form && Type(*form, "cmbOutput", output) ? form : nullptr;
    }
    TfrmPrescriptionDkEdit *Edit(int id) { return Open<TfrmPrescriptionDkEdit>(QString("miPrescriptionDk;mcEdit;vsEdit:%1:Edit").arg(id)); }
    TfrmPrescriptionDkOverView *List() { return Open<TfrmPrescriptionDkOverView>("miPrescriptionDk;mcOverView;-1:"); }
    QWidget *Front()
    {
        QApplication::processEvents();
        return active->GetActiveFrame();
    }
    void BePrescriber()
    {
        auto settings = TZVPrescriptionDkSettings::Load();
        settings.prescriberType = "PHY";
        settings.Save();
    }
    int Count(const QString &table) { return clinic.Value("SELECT COUNT(DISTINCT DataRowID) FROM " + table).toInt(); }
    int Newest(const QString &table) { return clinic.Value("SELECT MAX(DataRowID) FROM " + table).toInt(); }
    IPrescDk::Set Set(int id = 0) { return Ask(&IPrescDk::GetPrescriptionSet, DataRowID(id ? id : Newest("PrescDkSet"))); }
    Recordset Entry(int id = 0) { return Ask(&IPrescDk::GetPrescription, DataRowID(id ? id : Newest("PrescDk"))); }
    int Messages() { return clinic.Value("SELECT COUNT(*) FROM MessageOut WHERE Msg LIKE '%ZRKPrescriptionDk%'").toInt(); }
    auto Message()
    {
        return GetZRKMessage(LoadXMLText(clinic.Value("SELECT Msg FROM MessageOut ORDER BY MsgOutID DESC LIMIT 1").toString())).Body().ZRKPrescriptionDk();
    }
};

void ChoosePharmacy(QWidget &dialog) { Type(dialog, "cmbReciver", "Apoteket Norr"), Trigger(dialog, "btnOK"); }

QString Joined(Recordset rows, const char *field)
{
    QStringList texts;
    for (rows.First(); !rows.Eof(); rows.Next())
        texts << rows.Text(field);
    return texts.join('|');
}

QString Joined(QWidget &form, const char *list, int column)
{
    QStringList texts;
    for (const TZVTreeListRow *row = form.findChild<TZVTreeList *>(list)->GetRow(0); row; row = row->GetNext())
        texts << row->GetText(column);
    return texts.join('|');
}

TZVTreeListRow *RowOf(QWidget &overview, const QString &text, int column = 2)
{
    auto *const list = overview.findChild<TZVTreeList *>("TreeList");
    list->FullExpand();
    list->SetSelectedRow(list->FindRow(column, text));
    return list->GetRow(list->FindRow(column, text));
}

bool InLine(QWidget &form, const char *name, const QString &text) { return Type(PageInFront(form), name, text); }
bool IsShown(QWidget &form, const char *name) { return !PageInFront(form).findChild<QWidget *>(name)->isHidden(); }
bool IsOn(QWidget &form, const char *tool) { return form.findChild<QAction *>(tool)->isEnabled(); }
}

class TestDanishPrescribing : public QObject {
    Q_OBJECT

private slots:
    void initTestCase() { RegisterModuleDataClass<TZVPrescriptionDkData>(); }

    void noStrengthIsCutOnASmallScreen()
    {
        Laege desk;
        QWidget &form = *desk.New();
        QVERIFY(Trigger(form, "btnFree") && HasRoomForItsStrength(form));
    }

    void drugsAreFoundPrescribedAndStored()
    {
        Laege desk;
        QWidget &form = *desk.New();
        QVERIFY(SearchDrugDk(form, "N05BA"));
        QCOMPARE(Joined(form, "cxTreeList", 0), "Lugnprov|Lugnprov Forte");
        QVERIFY(PrescribeDk(form, "dol"));
        QCOMPARE(Joined(form, "cxTreeList", 2), "500 mg|100 stk.|20 stk.|1 g");
        QVERIFY(TypeQuantity(form, 0, "2") && TypeQuantity(form, 1, "1") && InLine(form, "SpinEditRepeat", "3"));
        QVERIFY(Trigger(PageInFront(form), "cbxDosdispense"));
        QCOMPARE(ReadAmount(form.findChild<QLineEdit *>("cxCurrencyAmount")->text()), Amount(221.25));
        PageInFront(form).findChild<QComboBox *>("cmbDosage")->setCurrentIndex(1);

        QVERIFY(SearchDrugDk(form, "pen") && !IsOn(form, "btnSave") && PrescribeDk(form, "pen"));
        QCOMPARE(PageInFront(form).findChild<QComboBox *>("cmbDosage")->currentText().trimmed(), "1 tablet 3 gange daglig");
        QVERIFY(InLine(form, "cmbDosage", "1 tablet\n") && InLine(form, "SpinEditRepeat", "2") && InLine(form, "SpinEditRepeatInter", "180"));
        QVERIFY(Trigger(PageInFront(form), "cbxExchange") && TypeQuantity(form, 0, "4") && Trigger(form, "btnSign"));

        auto [head, lines, packages] = desk.Set();
        QVERIFY(head.Text("DeliveryType") == "N" && head.Text("LmsDbVersion") == "LMS 2024-06" && head.Int("SignedBy"));
        QCOMPARE(Joined(lines, "Dosage"), "2 tabletter 4 gange daglig|1 tablet");
        QCOMPARE(Joined(lines, "DosageCode"), "107|");
        QCOMPARE(Joined(lines, "Iteration") + ' ' + Joined(lines, "IterationIntervalPeriod") + ' ' + Joined(lines, "Substitute"), "1|2 |D 0|2");
        QCOMPARE(Joined(packages, "ArticleNo") + ' ' + Joined(packages, "Quantity"), "501201|501202|503101 2|1|4");
        const Recordset dolprov = desk.Entry(lines.Int("PrescDataRowID"));
        QVERIFY(dolprov.Bool("Dosdispense") && dolprov.Int("PatientID") == 4712 && dolprov.Int("SignedBy"));
        QCOMPARE(dolprov.Date("EndDate").ToQDate(), QDate(2026, 6, 15));

        // Opened and saved, neither loses what it does not show.
        QWidget &entry = *desk.Edit(dolprov.Int("DataRowID"));
        QVERIFY(!IsOn(entry, "btnSave") && Trigger(entry, "rbnTemporary") && Trigger(entry, "btnSave"));
        const Recordset edited = desk.Entry(dolprov.Int("DataRowID"));
        QVERIFY(edited.Int("PrescStatus") == 1 && edited.Bool("Dosdispense") && edited.Int("DosageCode") == 107);
        QWidget &set = *desk.Edit(head.Int("DataRowID"));
        QVERIFY(Type(set, "EditInfo", "Haster") && Trigger(set, "btnSave"));
        const Recordset saved = desk.Set()[1];
        QCOMPARE(saved.Int("Version"), 2);
        for (const FieldDef &field : lines.Fields())
            if (const QByteArray name = field.name.toLatin1(); !name.endsWith("Version"))        // of the entry, too
                QCOMPARE(field.name + Joined(saved, name), field.name + Joined(lines, name));
    }

    void refusesALine_data()
    {
        QTest::addColumn<int>("package");
        QTest::addColumn<QStringList>("typed");
        QTest::addColumn<QStringList>("told");
        QTest::newRow("nothing") << -1 << QStringList{"CalendarTo=2024-01-01"}
                                 << QStringList{"Invalid treatement period.", "No package selected.", "Instruction for use misssing."};
        QTest::newRow("characters") << 0 << QStringList{"cmbDosage=1|2", "cmbIndication=½ |$|"}
                                    << QStringList{"Dosage includes not allowed character (|).", "Indication includes not allowed character ($|½)."};
        QTest::newRow("too long") << 0 << QStringList{"cmbDosage=1", "cbxDosdispense", "CalendarTo=2026-06-16"}
                                  << QStringList{"If dosdispensed the treatment period can be maximum 2 years."};
        QTest::newRow("begins later") << 0 << QStringList{"cmbDosage=1", "CalendarFrom=2024-07-01"}
                                      << QStringList{"The pharmacy is not told that Dolprov 500 mg tabletter begins 2024-07-01: the date has to stand in the dosage.\r\n"
                                                     "Do you want to save all the same?"};
        QTest::newRow("no prescriber") << 0 << QStringList{"cmbDosage=1"} << QStringList{"Setting for prescriber type missing.\r\n"};
    }
    void refusesALine()
    {
        QFETCH(int, package);
        QFETCH(QStringList, typed);
        QFETCH(QStringList, told);
        Laege desk;
        QWidget &form = *desk.New("e-Prescription");
        QVERIFY(PrescribeDk(form, "dol", package));
        for (const QString &step : typed) {
            const QByteArray name = step.section('=', 0, 0).toLatin1();
            QVERIFY(step.contains('=') ? InLine(form, name, step.section('=', 1)) : Trigger(PageInFront(form), name));
        }
        const Answers answers;
        QVERIFY(Trigger(form, "btnSave"));
        QCOMPARE(answers.texts, told);
        QCOMPARE(desk.Count("PrescDkSet"), 1);
    }

    void theFormTellsWhichOfTwoPharmaciesOfOneNameItGoesTo()
    {
        Laege desk;
        desk.clinic.Run("UPDATE Address SET Name = 'Apoteket Norr', NameFold = 'apoteket norr' WHERE AddressID = 8");
        desk.clinic.Run("INSERT INTO PrescDkPatient (PatientID, AddressID) VALUES (4712, 8)");
        QCOMPARE(desk.New("e-Prescription")->findChild<QLabel *>("lblPharmacy")->text(), "Apoteket Norr, Södra torget 9, Söderby");
    }

    void aFormGoesToThePharmacy()
    {
        Laege desk;
        desk.BePrescriber();
        TestPrinter printer;
        QWidget &form = *desk.New("e-Prescription");
        const QString information(50, 'i');
        AnswerDialog([&](QWidget &d) { Type(d, "edtInfo", information), Type(d, "cmbReciver", "Apoteket Norr"), Trigger(d, "btnOK"); });
        QVERIFY(Trigger(form, "btnPatInfo"));
        QTRY_COMPARE(form.findChild<QLabel *>("lblPharmacy")->text(), "Apoteket Norr");
        for (const char *const drug : {"pen", "mor", "dol"})
            QVERIFY(PrescribeDk(form, drug) && InLine(form, "cmbDosage", "1 <daglig>"));
        QVERIFY(Trigger(PageInFront(form), "cbxDosdispense"));
        const auto send = [](QWidget &d) {
            Trigger(d, "rbByPost"), Trigger(d, "rbOtherAddress"), Type(d, "edDeliverToName", "Søren"), Type(d, "edDeliverToCity", "Århus");
            if (!d.findChild<QCheckBox *>("cbxWantCopy")->isChecked()) {
                Trigger(d, "cbxWantCopy"), Trigger(d, "cbReminder");
                TestPrinter::Confirm();
            }
            Trigger(d, "btnOK");
        };

        // The first attempt fails after all is stored.
        desk.clinic.Run("UPDATE Address SET EID = '' WHERE AddressID = 7");
        AnswerDialog(send);
        QVERIFY_THROWS_EXCEPTION(FacadeError, static_cast<TZVFrame &>(form).Save());
        QVERIFY(printer.words.contains("This is no prescription") && printer.words.contains("Morprov 10 mg"));
        desk.clinic.Run("UPDATE Address SET EID = 'ZRK-7' WHERE AddressID = 7");
        AnswerDialog(send);
        QVERIFY(Trigger(form, "btnSave"));
        QVERIFY(desk.Count("PrescDkSet") == 2 && desk.Count("PrescDk") == 8 && desk.Messages() == 1);

        const auto body = desk.Message();
        QVERIFY(body.DeliveryType() == "P" && body.DeliveryLocation().Type() == "O" && body.DoseSchemeCopy());
        QCOMPARE(body.DeliveryLocation().Address().remove('\r'), "Søren\n\n\nÅrhus");
        QCOMPARE(body.PrescribersComment(), information);
        QCOMPARE(body.PrescriberDk().ID() + body.PrescriberDk().AuthorizationID() + body.PrescriberDk().Type(), "9000039000012PHY");
        QStringList items;
        for (const auto item : body.ItemDk())
            for (const auto package : item.PackageDk())
                items << item.Name() + ' ' + package.ProductID() + ' ' + item.Dosage();
        QCOMPARE(items.join('|'), "Penprov 503101 1 <daglig>|Morprov 512301 1 <daglig>|Dolprov 501201 1 <daglig>");

        const int set = desk.Newest("PrescDkSet");
        {
            // It has not left yet, and must not be forgotten.
            const Answers answers{mrOk, mrNo, mrOk};
            QVERIFY(InLine(*desk.Edit(set), "cmbDosage", "3 <daglig>") && Trigger(*desk.Edit(set), "btnSave"));
            QVERIFY2(answers.texts.size() == 3 && answers.texts[2].startsWith("This version has not been sent."), qPrintable(answers.texts.join('|')));
            QVERIFY(GetSent(DataRowID(set)).waitsFor);
        }
        desk.clinic.Run("UPDATE MessageOut SET AckRecv = Created, Canceled = 0");
        desk.clinic.Run("UPDATE SentVersion SET Version = 2");
        desk.clinic.Run("DELETE FROM ToSend");
        const Answers answers{mrOk, mrNo, mrYes};
        QWidget &again = *desk.Edit(set);
        AnswerDialog([](QWidget &d) { Type(d, "edtInfo", "Other"), Trigger(d, "btnOK"); });
        QVERIFY(Trigger(again, "btnPatInfo"));
        QApplication::processEvents();
        QVERIFY(InLine(again, "cmbDosage", "2") && Trigger(again, "btnSave"));
        QCOMPARE(answers.texts.first(2), (QStringList{"This prescriptionset has been sent.", "Would you like to send modified prescriptions ?"}));
        QVERIFY2(answers.texts.size() == 3 && answers.texts[2].startsWith("Former prescriptions can still be dispensed"), qPrintable(answers.texts.join('|')));
        QVERIFY(desk.Messages() == 1 && desk.Set()[0].Text("PrescribersComment") == information && desk.Set()[0].Text("DeliveryCode") == "P");
    }

    void aCorrectionGoesWhereTheFormWent()
    {
        Laege desk;
        desk.BePrescriber();
        desk.clinic.Run("UPDATE PrescDkSet SET DeliveryType = 'E', DeliveryCode = 'C', AddressID = 7 WHERE DataRowID = 1206");
        desk.clinic.Run("DELETE FROM PrescDkPatient");
        desk.clinic.Run("INSERT INTO PrescDkPatient (PatientID, AddressID) VALUES (4712, 8)");
        desk.clinic.Run("INSERT INTO ToSend (DataRowID, Description, Created, CreatedBy) VALUES (1206, '', ?, 100012)", {Now()});
        QWidget &form = *desk.Edit(1206);
        QString proposed;
        AnswerDialog([&](QWidget &d) { proposed = d.findChild<QComboBox *>("cmbReciver")->currentText(), Trigger(d, "btnOK"); });
        // Its drug is taken in another dosage since.
        const Answers answers;
        QVERIFY(InLine(form, "cmbDosage", "2") && Trigger(form, "btnSave") && !desk.Messages() && desk.Set(1206)[0].Int("Version") == 1);
        QVERIFY(answers.texts.size() == 1 && answers.texts[0].startsWith("Lugnprov 5 mg tabletter is not on the medication list"));
        QCOMPARE(proposed, "Apoteket Norr");

        AnswerDialog([](QWidget &d) { Trigger(d, "btnOK"); });
        QVERIFY(InLine(form, "cmbDosage", "1 tablet daglig") && Trigger(form, "btnSave"));          // in which it is taken
        QVERIFY(answers.texts.size() == 1 && desk.Messages() == 1);
    }

    void whatThePharmacyRefusedGoesThereWhenItIsSignedAgain()
    {
        Laege desk;
        const MessageFolders folders(desk.clinic);
        desk.BePrescriber();
        QWidget &form = *desk.New("e-Prescription");
        QVERIFY(PrescribeDk(form, "pen"));
        AnswerDialog(ChoosePharmacy);
        QVERIFY(Trigger(form, "btnSign") && desk.Messages() == 1);
        const int set = desk.Newest("PrescDkSet");
        {
            const Answers told;
            QVERIFY(Trigger(*desk.Edit(set), "btnSign") && told.texts == QStringList{"The message waits in the outbox."} && desk.Messages() == 1);
        }
        folders.Refuse();
        const Answers answers{mrNo, mrOk, mrYes, mrYes};
        QVERIFY(Trigger(*desk.Edit(set), "btnSign") && desk.Messages() == 1 && desk.Set(set)[0].Int("Version") == 1);
        AnswerDialog([](QWidget &d) { Trigger(d, "btnCancel"); });
        QVERIFY(Trigger(*desk.Edit(set), "btnSign") && !desk.Edit(set)->HasUnsavedChanges() && desk.Messages() == 1);
        AnswerDialog(ChoosePharmacy);
        QVERIFY(Trigger(*desk.Edit(set), "btnSign"));
        QCOMPARE(desk.Messages(), 2);
        folders.Refuse();
        QWidget &open = *desk.Edit(set);
        AnswerDialog(ChoosePharmacy);
        QVERIFY(Type(open, "EditInfo", "Haster") && static_cast<TZVFrame &>(open).Save() && Trigger(open, "btnSign"));
        QCOMPARE(desk.Messages(), 3);
        const QString question = "The pharmacy does not have this prescription.\r\nDo you want to send it now?";
        QCOMPARE(answers.texts, (QStringList{question, "This version has not been sent.\r\nStill to be sent, on the \"To send\" list of Anna Berg: Penprov 800 mg filmovertrukne tabletter.",
                                             question, question}));
    }

    // The patient could fetch it twice.
    void aRefusedFormDoesNotSendADrugAgainThatWasSentInAnother()
    {
        Laege desk;
        const MessageFolders folders(desk.clinic);
        desk.BePrescriber();
        QWidget &form = *desk.New("e-Prescription");
        QVERIFY(PrescribeDk(form, "pen"));
        AnswerDialog(ChoosePharmacy);
        QVERIFY(Trigger(form, "btnSave"));
        const int refused = desk.Newest("PrescDkSet");
        folders.Refuse();
        QWidget &list = *desk.List();
        QVERIFY(RowOf(list, "Penprov 800 mg") && Trigger(list, "btnNewForm"));
        QWidget &renewal = *desk.Front();
        AnswerDialog(ChoosePharmacy);
        QVERIFY(Type(renewal, "cmbOutput", "e-Prescription") && TypeQuantity(renewal, 0, "1") && Trigger(renewal, "btnSave") && !folders.Fetch().isEmpty());
        const Answers answers;
        QWidget &again = *desk.Edit(refused);
        Type(again, "EditInfo", "Haster"), Trigger(again, "btnSave");
        QVERIFY2(answers.texts.last().startsWith("Penprov 800 mg filmovertrukne tabletter is already in another prescription. This one is not sent."), qPrintable(answers.texts.join('|')));
        QVERIFY(!folders.Waiting());

        // Nobody has to telephone when the pharmacy has it in the same dosage.
        BecomeYesterdays(desk.clinic);
        QVERIFY(RowOf(*desk.List(), "Penprov 800 mg") && Trigger(*desk.Front(), "btnNewForm"));
        QWidget &next = *desk.Front();
        AnswerDialog(ChoosePharmacy);
        QVERIFY(Type(next, "cmbOutput", "e-Prescription") && TypeQuantity(next, 0, "1") && Trigger(next, "btnSave") && folders.Waiting() == 1);
        QCOMPARE(answers.texts.filter("dispensed"), QStringList());
    }

    // He typed the dosage of the newer set into the old paper, and the patient got both.
    void whoWritesAnOldPaperAnewIsAskedAboutWhatHasGoneOutSince()
    {
        Laege desk;
        const TestPrinter printer;
        const MessageFolders folders(desk.clinic);
        desk.BePrescriber();
        QWidget &form = *desk.New();
        QVERIFY(PrescribeDk(form, "pen") && InLine(form, "cmbDosage", "1 tablet") && Trigger(form, "btnSave"));
        const int paper = desk.Newest("PrescDkSet");
        desk.clinic.Run("UPDATE PrescDkSet SET DeliveryType = 'P' WHERE DataRowID = ?", {paper});
        const Answers told;
        QWidget &change = *desk.Open<TfrmPrescriptionDkDoseChange>(QString("miPrescriptionDk;mcEdit;vsNew:%1:DoseCh").arg(desk.Newest("PrescDk")));
        QVERIFY(Type(change, "cmbDosage", "2 tabletter") && Trigger(change, "btnSave"));
        QVERIFY(RowOf(*desk.List(), "Penprov 800 mg") && Trigger(*desk.Front(), "btnNewForm"));
        QWidget &renewal = *desk.Front();
        AnswerDialog(ChoosePharmacy);
        QVERIFY(Type(renewal, "cmbOutput", "e-Prescription") && TypeQuantity(renewal, 0, "1") && Trigger(renewal, "btnSave") && folders.Waiting() == 1);

        AnswerDialog([](QWidget &printers) { TestPrinter::Confirm(), Trigger(printers, "btnOk"); });
        const Answers answers{mrYes, mrNo};
        QVERIFY(InLine(*desk.Edit(paper), "cmbDosage", "2 tabletter") && Trigger(*desk.Front(), "btnSave"));
        QCOMPARE(answers.texts.value(1), "Already in another prescription: Penprov 800 mg filmovertrukne tabletter.\r\nDo you want to prescribe that again?");
        QVERIFY(!printer.jobs && desk.Set(paper)[0].Int("Version") == 1);
    }

    // Else what is typed at once changes another drug of the form, and one that the patient must not have looks harmless.
    void aFormOpensAtTheChosenDrugWithItsWarnings()
    {
        Laege desk;
        desk.Show(514);
        QWidget &form = *desk.New();
        for (const char *const drug : {"pen", "dol", "mor"})
            QVERIFY(PrescribeDk(form, drug));
        QVERIFY(Trigger(form, "btnSave"));
        QWidget &list = *desk.List();
        const int column = 3;
        const auto open = [&](const QString &packages) {
            QVERIFY2(RowOf(list, packages, column) && Trigger(list, "btnEdit"), qPrintable(packages));
        };
        const Recordset packages = desk.Set()[2];
        QStringList texts;
        for (Recordset row = packages; !row.Eof(); row.Next())
            texts << "1x" + row.Text("Package");
        open(texts[0]);
        QWidget &edit = *desk.Front();
        QVERIFY(PageInFront(edit).findChild<QLabel *>("Label7")->text().startsWith("Penprov") && IsShown(edit, "sbWarning"));
        QVERIFY(edit.findChild<TZVTreeList *>("TreeListDrugArt")->GetCell(0, 0)->GetImageIndex() >= 0);
        open(texts[1]);
        QVERIFY(desk.Front() == &edit && PageInFront(edit).findChild<QLabel *>("Label7")->text().startsWith("Dolprov") && !IsShown(edit, "sbWarning"));
    }

    void dosdispenseTakesItsEndAwayAgain()
    {
        Laege desk;
        QWidget &form = *desk.New();
        QVERIFY(PrescribeDk(form, "dol"));
        const QDate twoYears = Today().ToQDate().addYears(2), own = Today().ToQDate().addMonths(1);
        const auto end = [&] { return PageInFront(form).findChild<TZVDropDownMonthCalendar *>("CalendarTo"); };
        for (int i = 0; i < 2; ++i) {
            QVERIFY(Trigger(PageInFront(form), "cbxDosdispense") && end()->GetDate().ToQDate() == twoYears);
            QVERIFY(Trigger(PageInFront(form), "cbxDosdispense") && end()->IsDateEmpty());
        }
        QVERIFY(Trigger(PageInFront(form), "cbxDosdispense") && InLine(form, "CalendarTo", ShownText(own)));
        QVERIFY(Trigger(PageInFront(form), "cbxDosdispense") && end()->GetDate().ToQDate() == own);
    }

    void whatIsBroughtNeedsAnAddress()
    {
        Laege desk;
        desk.BePrescriber();
        desk.clinic.Run("UPDATE PatientAddress SET CareOf = '', Address1 = '', Address2 = '', ZipCode = '', City = '' WHERE PatientID = 4712");
        QWidget &form = *desk.New("e-Prescription");
        QVERIFY(PrescribeDk(form, "pen"));
        const Answers answers;
        AnswerDialog([&](QWidget &d) {
            Type(d, "cmbReciver", "Apoteket Norr"), Trigger(d, "rbByPost"), Trigger(d, "btnOK");
            Trigger(d, "rbOtherAddress"), Trigger(d, "btnOK");
            if (answers.texts.size() == 2)
                Type(d, "edDeliverToCity", "Århus"), Trigger(d, "btnOK");
        });
        QVERIFY(Trigger(form, "btnSave"));
        QCOMPARE(answers.texts, QStringList(2, "There is no address to deliver to."));
        QCOMPARE(desk.Messages(), 1);
    }

    void whatCannotLeaveIsStoredAndCanBeDeletedInTheList()
    {
        Laege desk;
        desk.BePrescriber();
        const auto stored = [&] { return desk.clinic.Value("SELECT COUNT(*) FROM DataRow WHERE RecordClass IN (270, 271) AND Deleted = 0").toInt(); };
        const int before = stored();
        QWidget &form = *desk.New("e-Prescription");
        QVERIFY(PrescribeDk(form, "pen"));
        desk.clinic.Run("UPDATE Address SET EID = '' WHERE AddressID = 7");
        AnswerDialog(ChoosePharmacy);
        QVERIFY_THROWS_EXCEPTION(FacadeError, static_cast<TZVFrame &>(form).Save());
        QVERIFY(stored() == before + 2 && form.isVisible() && static_cast<TZVFrame &>(form).HasUnsavedChanges());       // closing asks: it has not left
        // Another attempt changes what is there.
        AnswerDialog([](QWidget &d) { Trigger(d, "btnOK"); });
        QVERIFY(InLine(form, "cmbDosage", "2 tabletter"));
        QVERIFY_THROWS_EXCEPTION(FacadeError, static_cast<TZVFrame &>(form).Save());
        const Recordset taken = Ask(&IPrescDk::GetCurrentPrescriptions, desk.active->GetParty()->GetPatient().patientID, CaseBookID(7));
        QVERIFY(Joined(taken, "Name").count("Penprov") == 1 && Joined(taken, "Dosage").contains("2 tabletter") && desk.Count("PrescDkSet") == 2);
        QCOMPARE(desk.Count("PrescDk"), 6);             // nobody has taken the first dosage: it has not expired
    }

    void aRenewalThatCannotLeaveKeepsWhatWasTakenBefore()
    {
        Laege desk;
        desk.BePrescriber();
        QWidget &list = *desk.List();
        QVERIFY(RowOf(list, "Dolprov 500 mg") && Trigger(list, "btnNewForm"));
        auto &form = static_cast<TZVFrame &>(*desk.Front());
        QVERIFY(Type(form, "cmbOutput", "e-Prescription") && TypeQuantity(form, 0, "1"));
        desk.clinic.Run("UPDATE Address SET EID = '' WHERE AddressID = 7");
        const QString former = desk.Entry(1204).Text("Dosage");
        for (const char *const dosage : {"", "2 tabletter", "3 tabletter"}) {       // the first time as it was
            QVERIFY(!*dosage || (InLine(form, "cmbDosage", dosage) && InLine(form, "cmbIndication", "mod feber")));
            AnswerDialog(ChoosePharmacy);
            QVERIFY_THROWS_EXCEPTION(FacadeError, form.Save());
        }
        QCOMPARE(desk.Entry().Text("Indication"), "mod feber");         // a new dosage can be for something else
        QVERIFY(desk.Entry(1204).Text("Dosage") == former && desk.Count("PrescDk") == 6 && desk.Entry().Text("Dosage") == "3 tabletter");
    }

    void aUnitWithoutCodesSendsNothing()
    {
        Laege desk(nullptr, "bo");
        desk.session.ticket = desk.clinic.Login("bo", 4);
        desk.session.unitID = UnitID(4);
        desk.Show(601);
        QWidget &form = *desk.New("e-Prescription");
        const Answers answers;
        QVERIFY(PrescribeDk(form, "pen") && Trigger(form, "btnSign"));
        QCOMPARE(answers.texts, QStringList{"Settings for prescriber code / workplace code missing.\r\nSetting for prescriber type missing.\r\n"});
        QCOMPARE(desk.Count("PrescDk"), 5);
        QVERIFY(Type(form, "cmbOutput", "None") && Trigger(form, "btnSave"));
        QVERIFY(desk.Entry().Int("PatientID") == 601 && desk.Entry().IsNull("SignedBy"));
    }

    void theSendListLearnsWhetherASetHasLeft()
    {
        Laege desk;
        TZVdaModule &module = *desk.Show(4712).FindModule(miPrescriptionDk);
        desk.clinic.Run("UPDATE PrescDkSet SET DeliveryType = 'E', DeliveryCode = 'C', AddressID = 7");
        const Answers answers;
        QVERIFY(!module.ProcessDataRow(DataRowID(1206)) && answers.texts.value(0).startsWith("Setting"));
        desk.BePrescriber();
        QVERIFY(!module.ProcessDataRow(DataRowID(1206)) && answers.texts.value(1).contains("another form, strength or dosage now"));
        desk.clinic.Run("UPDATE PrescDkSetLine SET PrescDataRowID = 1203");
        QVERIFY(!module.ProcessDataRow(DataRowID(1206)) && answers.texts.size() == 3);         // of an older form only the drug itself is known
        desk.clinic.Run("UPDATE PrescDk SET Dosage = '1 tablet 3 gange daglig', Strength = '10 mg' WHERE DataRowID = 1203");
        QVERIFY(!module.ProcessDataRow(DataRowID(1206)) && answers.texts.value(3).contains("another form, strength or dosage now"));
        desk.clinic.Run("UPDATE PrescDk SET Strength = '5 mg' WHERE DataRowID = 1203");
        desk.clinic.Run("UPDATE PrescDk SET EndDate = StartDate");              // they go on until somebody discontinues them
        {
            const QueuedSending fromList{DataRowID(1206), 1, 0};
            const Answers no{mrNo};
            module.ProcessDataRow(DataRowID(1206));
            QVERIFY2(!no.texts.join('|').contains(" ended "), qPrintable(no.texts.join('|')));
        }
        QVERIFY(!module.ProcessDataRow(DataRowID(1204)) && module.ProcessDataRow(DataRowID(1206)));
        QCOMPARE(desk.Messages(), 1);
        const QString xml = desk.Message().XML();
        QVERIFY2(xml.contains("<DeliveryType>C</DeliveryType><ItemDk><Dosage>1 tablet 3 gange daglig</Dosage><DosageCode>103</DosageCode><Indication>")
                     && xml.contains("</PackageDk><IterationDk><DispensingRepeat>3</DispensingRepeat><TimeInterval>4</TimeInterval><TimeUnit>W</TimeUnit>"),
                 qPrintable(xml));
    }

    void aSecretaryCorrectsAFormWithThePrescribersCodes()
    {
        Laege desk({}, "siv");
        const Answers answers;
        desk.clinic.Run("UPDATE PrescDkSet SET DeliveryType = 'N'");
        desk.clinic.Run("UPDATE PrescDkSetLine SET PrescDataRowID = 1203");
        desk.clinic.Run("UPDATE PrescDk SET Dosage = '1 tablet 3 gange daglig' WHERE DataRowID = 1203");
        QWidget &kept = *desk.Edit(1206);
        QVERIFY(InLine(kept, "cmbDosage", "2") && Trigger(kept, "btnSave"));
        QCOMPARE(desk.clinic.Value("SELECT OwnerID FROM DataRow WHERE DataRowID = ?", {desk.Newest("PrescDk")}).toInt(), 12);        // who has to sign it
        desk.clinic.Run("UPDATE PrescDkSet SET DeliveryType = 'E', DeliveryCode = 'C', AddressID = 7");
        desk.clinic.Run("INSERT INTO ToSend (DataRowID, Description, Created, CreatedBy) VALUES (1206, '', ?, 100012)", {Now()});
        auto *const form = desk.Edit(1206);
        QVERIFY(Type(*form, "EditInfo", "Ring patienten") && !form->Save());
        QCOMPARE(answers.texts, QStringList("Setting for prescriber type missing.\r\n"));          // Anna has an authorization
    }

    void whatHasEndedLeavesTheMiniButNotTheList()
    {
        Laege desk;
        desk.clinic.Run("UPDATE PrescDk SET EndDate = StartDate WHERE DataRowID = 1204");
        QVERIFY(RowOf(*desk.List(), "Dolprov 500 mg")->GetLevel() == 1);
        for (const auto &[option, shown] : {std::pair("1", "Lugnprov 5 mg, 1 tablet daglig"), {"2", "Lugnprov 5 mg tabletter, 1 tablet 3 gange daglig, 1x100 stk."}}) {
            const TZVOpenModuleCommand command(QString("miPrescriptionDk;mcMini;") + option);
            const std::unique_ptr<QWidget> mini(desk.active->FindModule(miPrescriptionDk)->CreateModuleFrame(nullptr, command));
            mini->resize(480, 100);
            static_cast<TZVMiniFrame &>(*mini).LoadData();
            QVERIFY(mini->findChild<TZVMiniStringGrid *>());
            QCOMPARE(mini->findChild<TZVMiniStringGrid *>()->GetText(1, 0), shown);
        }
    }

    void aNarcoticHasItsPageAlone()
    {
        Laege desk;
        TestPrinter printer;
        TfrmPrescriptionDkEdit &form = *desk.New("Printer");
        QVERIFY(PrescribeDk(form, "dol") && InLine(form, "cmbDosage", QString("2 tabletter ved smerter. ").repeated(8) + "Slut") && TypeQuantity(form, 1, "2"));
        QVERIFY(PrescribeDk(form, "mor") && Type(form, "EditInfo", "Haster"));
        QVERIFY(Trigger(form, "btnFree") && InLine(form, "edtName", "Salve") && InLine(form, "edtQuantity", "1 tube"));
        AnswerDialog([](QWidget &d) { Type(d, "edtInfo", "Other"), Trigger(d, "btnOK"); });
        QVERIFY(Trigger(form, "btnPatInfo"));
        QApplication::processEvents();
        bool keepsPrinter = true;
        AnswerDialog([&](QWidget &d) { keepsPrinter = d.findChild<QCheckBox *>("cbxSaveOpt")->isChecked(), Trigger(d, "btnCancel"); });
        QVERIFY(Trigger(form, "btnSave") && !keepsPrinter);
        QVERIFY(desk.Count("PrescDk") == 5 && !printer.jobs);
        // "Print" stores nothing, and the save that follows gives no second paper. The record says what the paper says.
        AnswerDialog([](QWidget &d) { Trigger(d, "cbxWantCopy"), Type(d, "EditInfo", "Haster meget"), TestPrinter::Confirm(), Trigger(d, "btnOk"); });
        {
            const Answers told;
            form.Print();
            QVERIFY(told.texts.size() == 1 && told.texts[0].contains("destroy the printed forms") && desk.Count("PrescDk") == 5);
        }
        QVERIFY(Trigger(form, "btnSave"));
        QVERIFY(printer.jobs == 1 && printer.pages == 2);
        QCOMPARE(desk.Set()[0].Text("PrescribersComment"), "Haster meget");
        QVERIFY2(printer.words.contains(QRegularExpression("9000012.*Wants copy Yes.*Morprov.*(- ){20}.*9000012.*900003.*Haster.*Dolprov.*Slut.*20 stk. "
                                                           "x 2.*Salve.*1 tube")),
                 qPrintable(printer.words));
        QCOMPARE(Joined(desk.Set()[1], "Name") + ' ' + Joined(desk.Set()[2], "ArticleNo"), "Dolprov|Morprov|Salve 501201|501202|512301|3");
    }

    // The paper names another prescriber than the one who is seen.
    void whoeverPrescribesInsteadGetsPaperOfHisOwn()
    {
        Laege desk;
        TestPrinter printer;
        TfrmPrescriptionDkEdit &form = *desk.New("Printer");
        QVERIFY(PrescribeDk(form, "dol") && TypeQuantity(form, 1, "1") && InLine(form, "CalendarTo", ShownText(QDate(2024, 7, 15))));
        const auto confirm = [] { AnswerDialog([](QWidget &d) { TestPrinter::Confirm(), Trigger(d, "btnOk"); }); };
        const Answers told;
        confirm();
        form.Print();
        desk.active->GetParty()->workFor = desk.session.GetUser(UserDataID(100014));
        confirm();
        QVERIFY(Trigger(form, "btnSave"));
        QVERIFY2(printer.jobs == 2 && printer.words.contains("9000014") && desk.Set()[0].Int("OwnedBy") == 100014, qPrintable(printer.words));
        const QString first = printer.words;
        form.CloseFrame();
        confirm();
        desk.Edit(desk.Newest("PrescDkSet"))->Print();
        QVERIFY(printer.jobs == 3 && first.contains("To 2024-07-15"));
        QCOMPARE(printer.words, first);
    }

    void freeTextCannotBeSent()
    {
        Laege desk;
        const Answers answers;
        QWidget &form = *desk.New("e-Prescription");
        QVERIFY(PrescribeDk(form, "dol") && Trigger(form, "btnFree") && Trigger(form, "btnDelete"));
        QCOMPARE(answers.texts, QStringList{"Wrong type of prescription form output."});
        QVERIFY(Trigger(form, "btnFree") && !Type(form, "cmbOutput", "e-Prescription"));
        QVERIFY(Trigger(form, "btnDelete") && Type(form, "cmbOutput", "e-Prescription") && Type(form, "cmbOutput", "None"));

        QVERIFY(Trigger(form, "btnFree") && InLine(form, "edtName", "Salve") && InLine(form, "edtStrength", "1 %") && Trigger(form, "btnSave"));
        desk.clinic.Run("UPDATE PrescDkSetLine SET Iteration = 2, IterationInterval = 180, IterationIntervalPeriod = 'D' WHERE Name = 'Salve'");
        QWidget &set = *desk.Edit(desk.Newest("PrescDkSet"));
        QVERIFY(InLine(set, "edtDosage", "Tyndt") && Trigger(set, "btnSave"));
        QCOMPARE(desk.Set()[1].Int("IterationInterval"), 180);
        QWidget &entry = *desk.Edit(desk.Newest("PrescDk"));
        QVERIFY(InLine(entry, "edtStrength", "") && Trigger(entry, "btnSave"));
        QCOMPARE(desk.Entry().Text("Name") + desk.Entry().Text("Strength"), "Salve");
    }

    void aWarningShowsAtItsDrug()
    {
        Laege desk;
        desk.Show(514);
        QWidget &form = *desk.New();
        QVERIFY(PrescribeDk(form, "dol") && !IsShown(form, "sbWarning"));
        QVERIFY(PrescribeDk(form, "pen") && IsShown(form, "sbWarning"));
        QVERIFY(PageInFront(form).findChild<QWidget *>("sbWarning")->toolTip().contains("Penicillin"));
        auto *const lines = form.findChild<TZVTreeList *>("TreeListDrugArt");
        QVERIFY(lines->GetCell(0, 0)->GetImageIndex() < 0 && lines->GetCell(0, 1)->GetImageIndex() >= 0);
        QVERIFY(Trigger(form, "btnFree") && InLine(form, "edtAtc", "j01ce") && IsShown(form, "sbWarning") && Trigger(form, "btnDelete"));
        desk.clinic.Run("UPDATE DataRow SET CancelDataRowID = DataRowID WHERE PatientID = 514 AND RecordClass = 30");
        const TZVParty beside;          // another casebook of hers that is open
        PostAppMessage({amDataRowUpdated, miWarning, 0, beside.Key(), PatientID(514)});
        QTRY_VERIFY(!IsShown(form, "sbWarning"));
        QVERIFY(lines->GetCell(0, 1)->GetImageIndex() < 0);
        for (const auto &[category, mark] : {std::pair("L", "imgBreastFeed"), {"P", "imgPregnant"}, {"A", "sbAttention"}}) {
            QVERIFY(!IsShown(form, mark));
            desk.clinic.Add(rcAttention, {{"Category", category}, {"ATCCode", "J01"}, {"Text", "Obs"}}, 514);
            static_cast<TZVFrame &>(form).Notify(amDataRowNew, miAttention, 0);
            QVERIFY(IsShown(form, mark));
        }
    }

    void renewsAndCopies()
    {
        Laege desk;
        QWidget &stored = *desk.Edit(1203);             // takes no copies
        QWidget &list = *desk.List();
        RowOf(list, "Dolprov 500 mg")->SetChecked(true);
        RowOf(list, "Penprov 800 mg")->SetChecked(true);
        QVERIFY(Trigger(list, "btnNewForm"));
        QWidget &form = *desk.Front();
        QVERIFY(&form != &stored && Type(form, "cmbOutput", "None") && TypeQuantity(form, 0, "1"));
        FocusLine(form, 0);
        QVERIFY(TypeQuantity(form, 1, "1") && Trigger(form, "btnSave"));
        const int set = desk.Newest("PrescDkSet");
        QCOMPARE(desk.Count("PrescDk"), 6);
        QVERIFY(desk.Entry().Date("StartDate") == Today() && desk.Entry().Int("PrescStatus") == 1 && desk.Entry().Int("IndicationCode") == 204);
        QCOMPARE(Joined(desk.Set()[1], "PrescDataRowID"), QString("1204|%1").arg(desk.Newest("PrescDk")));

        // One of its packages leaves the market, and a colleague saves first.
        desk.clinic.Run("UPDATE PrescDkSetPackage SET ArticleNo = '999' WHERE ArticleNo = '501202'");
        QWidget &edit = *desk.Edit(set);
        QVERIFY(Type(edit, "EditInfo", "Haster") && Trigger(edit, "btnSave"));
        QVERIFY(desk.Set()[1].Bool("FormRenew") && Joined(desk.Set()[2], "ArticleNo") == "999|503101");
        TfrmPrescriptionDkEdit &late = *desk.Edit(set);
        auto [head, lines, packages] = desk.Set();
        head.Set("PrescribersComment", "Colleague");
        head.Post();
        Ask(&IPrescDk::SavePrescriptionSet, head, lines, packages);
        QVERIFY(Type(late, "EditInfo", "Mine"));
        QCOMPARE(ErrorOf([&] { late.Save(); }), erModifyNotLastVersion);

        desk.clinic.Run("UPDATE PrescDk SET DrugID = '1' WHERE DataRowID = 1204");
        const Answers answers;
        const QPointer<QWidget> unknown = desk.Edit(1204);
        QVERIFY(!unknown || unknown == &late || unknown == &stored);
        QCOMPARE(answers.texts, QStringList{"Drug Dolprov 500 mg tabletter not found."});
    }

    void aRenewalAndANewDrugAreStoredTogetherOrNotAtAll()
    {
        Laege desk;
        QWidget &list = *desk.List();
        QVERIFY(RowOf(list, "Dolprov 500 mg") && Trigger(list, "btnNewForm"));
        QWidget &form = *desk.Front();
        QVERIFY(Type(form, "cmbOutput", "None") && TypeQuantity(form, 0, "1") && InLine(form, "cmbDosage", "2 tabletter") && PrescribeDk(form, "pen"));
        QCOMPARE(StoredInPart(desk.clinic, [&] { return static_cast<TZVFrame &>(form).Save(); }), "");
        QVERIFY(desk.Count("PrescDk") == 7 && desk.Count("PrescDkSet") == 2 && Joined(desk.Set()[1], "Dosage") == "2 tabletter|1 tablet 3 gange daglig");
    }

    // It is on the list past its end, but neither on paper nor among the drugs that interactions are looked up for.
    void aDrugThatGoesOnPastItsEndIsTakenAgain()
    {
        Laege desk;
        const auto current = [] { return Joined(Ask(&IPrescDk::GetCurrentPrescriptions, PatientID(4712), CaseBookID(7)), "Dosage"); };
        for (const auto &[tool, dosage] : {std::pair("btnNewForm", "2 tabletter"), {"btnDoseCh", "3 tabletter"}}) {
            desk.clinic.Run("UPDATE PrescDk SET StartDate = '2024-05-20', EndDate = '2024-06-01', Dosage = '1 ved behov' WHERE Name = 'Dolprov'");
            TfrmPrescriptionDkOverView &list = *desk.List();
            list.Refresh();
            QVERIFY(RowOf(list, "Dolprov 500 mg") && !current().contains("behov") && Trigger(list, tool));
            QWidget &form = *desk.Front();
            QVERIFY(form.findChild<QWidget *>("cmbOutput") ? Type(form, "cmbOutput", "None") && TypeQuantity(form, 0, "1") && InLine(form, "cmbDosage", dosage)
                                                           : Type(form, "cmbDosage", dosage));
            QVERIFY(Trigger(form, "btnSave"));
            QVERIFY2(current().contains(dosage) && desk.Entry().IsNull("EndDate") && desk.Entry().Date("StartDate") == Today(), qPrintable(current()));
        }
        // The list tells who has his drugs packed in doses.
        TfrmPrescriptionDkOverView &list = *desk.List();
        list.Refresh();
        QVERIFY(RowOf(list, "Dolprov 500 mg") && Trigger(list, "btnNewForm"));
        QWidget &form = *desk.Front();
        QVERIFY(Type(form, "cmbOutput", "None") && TypeQuantity(form, 0, "1") && TypeQuantity(form, 1, "1"));
        QVERIFY(Trigger(PageInFront(form), "cbxDosdispense") && Trigger(form, "btnSave") && desk.Set()[1].Bool("Dosdispense"));
        QVERIFY(desk.Entry().Bool("Dosdispense") && desk.Entry().Date("EndDate") == DateTime(Today().ToQDate().addYears(2)));
    }

    void aRenewalWhoseNewDosageBeginsLaterSaysSo()
    {
        Laege desk;
        QWidget &list = *desk.List();
        QVERIFY(RowOf(list, "Dolprov 500 mg") && Trigger(list, "btnNewForm"));
        QWidget &form = *desk.Front();
        QVERIFY(Type(form, "cmbOutput", "None") && TypeQuantity(form, 0, "1") && InLine(form, "CalendarFrom", ShownText(QDate(2024, 7, 1))));
        QVERIFY(InLine(form, "cmbDosage", "2 tabletter"));
        const Answers answers{mrNo, mrYes};
        QVERIFY(Trigger(form, "btnSave") && desk.Entry(1204).IsNull("DoseChangedDate") && Trigger(form, "btnSave"));
        QVERIFY(answers.texts.size() == 2 && desk.Entry().Text("Dosage") == "2 tabletter" && desk.Entry().Date("StartDate").ToQDate() == QDate(2024, 7, 1));
        desk.List()->Refresh();
        QVERIFY(RowOf(list, "Dolprov 500 mg") && Trigger(list, "btnNewForm"));
        QWidget &again = *desk.Front();
        QVERIFY(Type(again, "cmbOutput", "None") && TypeQuantity(again, 0, "1") && InLine(again, "CalendarFrom", ShownText(Today().ToQDate())));
        QVERIFY(Trigger(again, "btnSave") && answers.texts.size() == 2 && desk.Entry().Date("StartDate") == Today());
    }

    // Its editor does not show that it was stopped: a dosage typed there would go to a drug that nobody takes.
    void aDrugStoppedAtAnotherDeskIsNotEditedUnseen()
    {
        Laege desk;
        QWidget &list = *desk.List();
        QVERIFY(RowOf(list, "Dolprov 500 mg"));
        Ask(&IPrescDk::DiscontinuePrescription, DataRowID(1204), desk.Entry(1204).Int("Version"), UserID(12), Now(), "Udslæt");
        QVERIFY(Trigger(list, "btnEdit") && desk.Front() == &list);
        QTRY_VERIFY(RowOf(list, "Dolprov 500 mg")->GetLevel() == 2);
        QVERIFY(Trigger(list, "btnEdit") && desk.Front() != &list);
    }

    void aDosageIsChangedAndADrugDiscontinued()
    {
        Laege desk;
        desk.New();                                     // must not take the command
        QWidget &list = *desk.List();
        QVERIFY(RowOf(list, "1 tablet daglig", 3) && Trigger(list, "btnDoseCh"));
        QWidget &change = *desk.Front();
        QVERIFY(Type(change, "cmbDosage", "x") && IsOn(change, "btnSave") && Type(change, "cmbDosage", "1 tablet daglig") && !IsOn(change, "btnSave"));
        {
            const Answers told;
            QVERIFY(Type(change, "cmbDosage", "½ tablet daglig") && Type(change, "CalendarTo", ShownText(QDate(2020, 1, 1))) && Trigger(change, "btnSave"));
            QCOMPARE(told.texts, QStringList{"Invalid treatement period."});
        }
        {
            const Answers told;
            QVERIFY(RowOf(list, "Dolprov 500 mg") && Type(change, "CalendarTo", "") && Trigger(change, "btnSave"));
            QCOMPARE(told.texts, QStringList("Former prescriptions on paper can still be dispensed: Lugnprov 5 mg tabletter (2024-01-15, 1 tablet 3 gange daglig).\r\nNo valid prescription of Lugnprov 5 mg tabletter in the present dosage is known."));
        }
        QVERIFY(desk.Entry().IsNull("DosageCode") && desk.Entry().Int("IndicationCode") == 206 && desk.Entry().IsNull("SignedBy"));
        desk.List();
        const TZVTreeList &rows = *list.findChild<TZVTreeList *>("TreeList");
        QTRY_VERIFY(rows.GetFocusedRow() && rows.GetFocusedRow()->GetText(3) == "½ tablet daglig");          // else the next command would take another drug
        TZVTreeListRow *const old = RowOf(list, "1 tablet daglig", 3);
        QVERIFY(old->GetParent()->GetParent()->GetText(0).startsWith("Expired") && old->GetCell(3)->GetFont().strikeOut && !IsOn(list, "btnDoseCh"));

        QVERIFY(RowOf(list, "Dolprov 500 mg"));
        {
            const Answers told;         // on a day to come: the patient takes it until then
            desk.active->GetParty()->SetDate(Today().AddDays(7));
            QVERIFY(Trigger(list, "btnDiscont") && told.texts.size() == 1 && !desk.Entry(1204).Int("CancelDataRowID"));
            desk.active->GetParty()->SetDate(Today());
        }
        AnswerDialog([](QWidget &d) { Trigger(d, "btnOK"); });
        QVERIFY(Trigger(list, "btnDiscont"));
        QVERIFY(desk.Entry(1204).Int("CancelDataRowID") && desk.Entry(1204).Text("Comment").contains("rygsmerter.\r\nHøjst"));

        QTRY_VERIFY(RowOf(list, "½ tablet daglig", 3) && Trigger(list, "btnSign"));
        const int changed = desk.clinic.Value("SELECT MAX(DataRowID) FROM PrescDk WHERE Name = 'Lugnprov'").toInt();
        QVERIFY(desk.Entry(changed).Int("SignedBy"));
        QWidget &view = *desk.Open<TfrmPrescriptionDkView>(QString("miPrescriptionDk;mcView;vsView:%1:").arg(changed));
        const QString text = view.findChild<TfrmDataRowPreViewRich *>()->RichView1->toPlainText().simplified();
        QVERIFY2(text.contains(QRegularExpression("Dosage history.*AB 1 tablet daglig.*2 gange.*3 gange.*Prescription forms.*Dispenses: 3, interval 4 W")),
                 qPrintable(text));
    }

    void tickedRowsAreDeletedAtOneQuestion()
    {
        Laege desk;
        desk.clinic.Run("UPDATE DataRow SET FirstSignedVersion = 0 WHERE DataRowID IN (1203, 1204, 1206)");
        desk.clinic.Run("UPDATE DataRowVersion SET SignedBy = NULL WHERE DataRowID IN (1203, 1204, 1206)");
        QWidget &list = *desk.List();
        for (TZVTreeListRow *const row : {RowOf(list, "1 tablet daglig", 3), RowOf(list, "1x100 stk.", 3), RowOf(list, "Dolprov 500 mg")})
            row->SetChecked(true);
        const Answers answers{mrOk};
        QVERIFY(Trigger(list, "btnDelete"));
        QCOMPARE(Questions(answers), (QStringList{"Do you want to delete 3 registrations?", "If the prescription of Lugnprov 5 mg tabletter was printed, the paper can still be dispensed.\r\n"
                                                                    "No valid prescription of Lugnprov 5 mg tabletter in the present dosage is known."}));
        QCOMPARE(Joined(AskOfPatient(*desk.active->GetParty(), &IPrescDk::GetCurrentPrescriptions), "DataRowID"), "1202");
        QVERIFY(!RowOf(list, "1x100 stk.", 3));
    }

    void printsItsLists()
    {
        Laege desk;
        TestPrinter printer;
        TfrmPrescriptionDkOverView &list = *desk.List();
        desk.clinic.Run("UPDATE PrescDk SET Dosdispense = ? WHERE Name = 'Penprov'", {true});
        TestPrinter::Confirm();
        list.Print();
        QCOMPARE(printer.words.count("Dosdispense"), 1);
        QVERIFY(printer.words.contains("Penprov") && printer.words.contains("Dosage changed") && printer.words.contains("Indication mod halsbetændelse"));
        list.findChild<QComboBox *>("cbxPrints")->setCurrentIndex(1);
        AnswerDialog([](QWidget &d) { Trigger(d, "btnCancel"); });
        list.Print();
        QCOMPARE(printer.jobs, 1);
        AnswerDialog([](QWidget &d) { Type(d, "memComment", "Husk blodprøve"), TestPrinter::Confirm(), Trigger(d, "btnOk"); });
        list.Print();
        QVERIFY(printer.words.contains("Dolprov") && !printer.words.contains("Penprov") && printer.words.contains("Husk blodprøve"));
    }

    void aFileBesideTheProgramOffersMore()
    {
        Laege desk;
        QWidget &limited = *desk.New();
        QVERIFY(PrescribeDk(limited, "mor") && !Trigger(limited, "btnFass") && Trigger(limited, "imgInter") && IsOn(limited, "btnSave"));
        QFile file(QCoreApplication::applicationDirPath() + "/LimitPrescriptionDk.not");
        QVERIFY(file.open(QFile::WriteOnly));
        desk.Show(515);
        QWidget &form = *desk.New();
        file.remove();
        QVERIFY(SearchDrugDk(form, "lugnprov f") && Trigger(form, "btnSameAtcDrug"));
        QCOMPARE(Joined(form, "cxTreeList", 0), "Lugnprov|Lugnprov Forte");
        form.findChild<TZVTreeList *>("cxTreeList")->SelectFirstRow();
        QVERIFY(Trigger(form, "btnInter") && form.findChild<TRichView *>("rvDrug")->toPlainText().contains("Lugnprov"));
        QVERIFY(Trigger(form, "btnFass") && form.findChild<WebView *>()->GetText().contains("opdigtet lægemiddel"));
    }
};

TEST_CLASS(TestDanishPrescribing)
#include "danishprescribing.moc"
