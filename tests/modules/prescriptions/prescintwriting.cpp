#include "controls/fields/monthcalendar.h"
#include "controls/fields/typedfield.h"
#include "controls/previewslide.h"
#include "controls/richtext/richpreview.h"
#include "core/facade/communication.h"
#include "framework/errors.h"
#include "modules/prescriptions/international/presc_dosech.h"
#include "modules/prescriptions/international/presc_overview.h"
#include "modules/prescriptions/international/presc_search.h"
#include "modules/record/sending.h"
#include "reports/printdialog.h"
#include "shell/definedmacros.h"
#include "tests/support/casebooks.h"
#include "tests/support/messagefolders.h"
#include "tests/support/paintedtexts.h"
#include "tests/support/prescint.h"
#include "tests/support/prescribing.h"
#include "tests/support/print/testprinter.h"
#include "tests/support/recordlistener.h"
#include "tests/support/run/answers.h"
#include "tests/support/run/run.h"

namespace {
const QDate today(2024, 6, 15);
constexpr char changedMeanwhile[] = "A colleague has changed this meanwhile, so it was not sent. Read it before you send it.\r\n"
                                    "Still to be sent, on the \"To send\" list of Anna Berg: Kardprov 25 mg tablett.";

QString Editor(int id) { return QString("miPresc;mcEdit;vsEdit:%1:Edit").arg(id); }
QString DoseChange(int id) { return QString("miPresc;mcEdit;vsNew:%1:DoseCh").arg(id); }
PrescInt Stored(int id) { return FromRow<PrescInt>(Ask(&IPresc::GetPrescription, DataRowID(id))); }
PrescEntry Listed(DataRowID id) { return KnownOfRow<PrescEntry>(Ask(&IPresc::GetPrescription, id)); }
bool IsFormer(const PrescInt &drug) { return Listed(drug.id).IsStopped(); }
QString Shown(QWidget &page, const char *name) { return ui::FieldText(page.findChild<QWidget *>(name)); }
QSpinBox &Number(QWidget &page, const char *name) { return *page.findChild<QSpinBox *>(name); }

QString Names(const TZVTreeList *list)
{
    QStringList names;
    for (int i = 0; i < list->GetRowCount(); ++i)
        names << list->GetRow(i)->GetText(0);
    return names.join('|');
}

// Anna at the casebook of Jānis Ozols. Unless a test asks for it, she is not reminded of diagnoses and prints nothing.
struct Desk : CaseBooks {
    explicit Desk(const std::function<void(TZVPrescSettings &)> &choose = [](TZVPrescSettings &) {})
    {
        TZVPrescSettings settings;
        settings.remindNoDiagnosis = settings.savePrint = false;
        choose(settings);
        settings.Save();
        Show(517);
    }
    std::vector<PrescInt> Written()         // by the test, in its order
    {
        auto all = FromRows<PrescInt>(Ask(&IPresc::GetPrescriptions, PatientID(517), CaseBookID(7)));
        std::erase_if(all, [](const PrescInt &drug) { return drug.id.value >= 1251 && drug.id.value <= 1259; });
        std::ranges::sort(all, {}, &DataRow::id);
        return all;
    }
    int Sent() { return clinic.Value("SELECT COUNT(*) FROM MessageOut WHERE MsgType = 'ZRKPrescriptionInt'").toInt(); }
    QString LastMessage()
    {
        return clinic.Value("SELECT Msg FROM MessageOut ORDER BY MsgOutID DESC").toString().remove(QRegularExpression("(?<=>)\\s+(?=<)"));
    }
    void Tell(AppMessageNumber message, TModuleID sender)
    {
        active->GetActiveFrame()->Notify(message, sender, 0);
    }
};

bool ChooseTemplate(QWidget &editor, const QString &list, const QString &name)
{
    Trigger(*editor.findChild<QToolBar *>(), "btnSearch");
    editor.findChild<QTabWidget *>("PageControl1")->setCurrentIndex(1);
    auto *const templates = editor.findChild<TZVTreeList *>("cxTreeListTemplate");
    if (!Type(editor, "cmbTemplateGroupCx", list) || templates->FindRow(0, name) < 0)
        return false;
    templates->SetSelectedRow(0);
    while (templates->GetSelectedRow() < templates->FindRow(0, name))       // what he passes by is not prescribed
        QTest::keyClick(templates->SubTreeList, Qt::Key_Down);
    return Trigger(editor, "btnPrescribe");
}
}

class TestPrescIntWriting : public QObject {
    Q_OBJECT

private slots:
    void initTestCase()
    {
        InstallErrorHandler();
        RegisterModuleDataClass<TZVPrescData>();
    }

    void noStrengthIsCutOnASmallScreen()
    {
        Desk desk;
        auto *const editor = desk.Open<TfrmPrescEdit>(newPrescInt);
        QVERIFY(Trigger(*editor, "btnNew") && HasRoomForItsStrength(*editor));
        QVERIFY(IsWhole(*editor));
    }

    void strengthsThatBeginAlikeAreToldApart()
    {
        Desk desk;
        desk.window.resize(600, 700);               // beside the navigator, on a small screen
        desk.clinic.Run("UPDATE PrescRegItem SET Strength = '50 mikrogram/250 mikrogram/dos' WHERE Name = 'Kardprov'");
        auto *const editor = desk.Open<TfrmPrescEdit>(newPrescInt);
        QVERIFY(SearchRegister(*editor, "kardprov"));
        QWidget &found = *editor->findChild<TZVTreeList *>("cxTreeList")->SubTreeList->viewport();
        QTRY_VERIFY2(PaintedTexts(found).texts.join(' ').contains("250 mikrogram"), qPrintable(PaintedTexts(found).texts.join('|')));
    }

    void fromSearchToStoredRow()
    {
        Desk desk([](TZVPrescSettings &settings) { settings.remindNoDiagnosis = true; });
        auto *const editor = desk.Open<TfrmPrescEdit>(newPrescInt);
        const auto *const found = editor->findChild<TZVTreeList *>("cxTreeList");
        auto *const registers = editor->findChild<QComboBox *>("cbRegister");
        registers->setFocus();
        for (const char letter : {'l', 'm'})        // the second one is no search text
            if (QWidget *const focus = editor->focusWidget())
                QTest::keyClick(focus, letter);
        QCOMPARE(Shown(*editor, "SearchText"), "");
        registers->setCurrentIndex(0);
        QVERIFY(!Type(*editor, "SearchText", "dol") && !SearchRegister(*editor, "do") && SearchRegister(*editor, "dol"));
        QCOMPARE(Names(found), "Dolprov|Dolprov");
        QVERIFY(Trigger(*editor, "btnSameAtc"));
        registers->setCurrentIndex(0);
        Trigger(*editor, "btnSearch");          // nowhere: what was found stays
        QCOMPARE(Names(found), "Dolprov|Dolprov|Febriprov");
        QVERIFY(SearchRegister(*editor, "C09AA"));
        QCOMPARE(Names(found), "Kardprov|Tensprov");

        editor->findChild<TZVPreViewSlide *>("PreViewSlide")->PreViewButton->SetMiniMized(false);
        auto *const preview = LineInFront(*editor).findChild<TZVPreViewSlide *>("PreViewSlide")->findChild<TfrmPreViewRich *>();
        QTRY_VERIFY(preview->RichView1->toPlainText().contains("https://www.lakemedel.example/kardprov"));
        QVERIFY(!preview->RichView1->toPlainText().contains("href"));
        QString opened;
        editor->owner.executeCommand = [&](QObject *, const QString &command) { opened = command; };
        emit preview->RichView1->Jump(0, "https://www.lakemedel.example/kardprov");
        TZVURLMacroCommand expected;
        expected.URL = "https://www.lakemedel.example/kardprov";
        expected.Caption = "lakemedel.example/kardprov";
        QCOMPARE(opened, expected.GetCommandText());

        QVERIFY(Trigger(*editor, "btnPrescribe"));
        QWidget &line = LineInFront(*editor);
        QVERIFY(Type(line, "edtDosage", "1+0+2"));
        QTest::keyClick(line.findChild<QLineEdit *>("edtDosage"), Qt::Key_Return);
        QCOMPARE(Shown(line, "memDosage"), "1 tablett morgon  2 tabletter kväll");
        Number(line, "SpinEditPackageNum").setValue(2);
        Number(line, "SpinIterations").setValue(3);
        QVERIFY(Type(line, "edtATCcode", "c09aa01,c03aa03,c07ab02x"));
        {
            const Answers answers;
            QVERIFY(!TypedField::Check(&line));
            QCOMPARE(answers.texts.join(""), "ATC Code can contain at most 23 characters.");
        }
        QVERIFY(Type(line, "CalendarFrom", "+7") && Trigger(line, "btnDDDcalc"));
        QCOMPARE(Shown(line, "CalendarFrom"), ShownText(today.addDays(7)));         // after another drug has ended, and not today
        QVERIFY(Type(line, "CalendarFrom", ShownText(today)) && Type(line, "edtATCcode", "c09aa01, c03"));
        QCOMPARE(Shown(*editor, "cxCurrencyAmount"), MoneyText(Amount(169)));
        {
            const Answers esc;
            QVERIFY(Trigger(*editor, "btnSave") && desk.Written().empty());
        }
        Answers answers{mrYes, mrNo};
        QVERIFY(Trigger(*editor, "btnSign") && desk.Written().empty() && Trigger(*editor, "btnSave"));
        QCOMPARE(answers.texts, QStringList(2, "Diagnosis code not specified. Abort saving data?"));
        const PrescInt drug = desk.Written().at(0);
        QCOMPARE((QStringList{drug.name, drug.strength, drug.form, drug.shortForm, drug.atc, drug.package, drug.drugID, drug.packageID}.join('|')),
                 "Kardprov|25 mg|tablett|tabl|C09AA01,C03|100 tabletter|D101|P2001");
        QCOMPARE(std::tuple(drug.startDate, drug.endDate, drug.packageNum, drug.iteration, drug.prescRegID), std::tuple(today, today.addDays(299), 2, 3, 1));
        QVERIFY(!drug.signedBy && desk.clinic.Load(rcPresc, drug.id).IsNull("Reimbursment"));
        QTRY_COMPARE(TZVPrescSettings::Load().lastRegisterID, 1);
    }

    void aRegisterLoadedMeanwhileGivesNoOtherDrug()
    {
        Desk desk;
        auto *const editor = desk.Open<TfrmPrescEdit>(newPrescInt);
        const auto *const found = editor->findChild<TZVTreeList *>("cxTreeList"), *const lines = editor->findChild<TZVTreeList *>("TreeListDrugArt");
        for (const char *const change : {"UPDATE PrescRegItem SET Name = 'Warprov', NameFold = 'warprov' WHERE Name = 'Kardprov'",
                                         "DELETE FROM PrescRegItem WHERE Name = 'Tensprov'"}) {
            QVERIFY(SearchRegister(*editor, "C09AA"));
            const QString listed = found->GetRow(0)->GetText(0);
            desk.clinic.Run(change);
            const Answers answers;
            Trigger(*editor, "btnPrescribe");
            QCOMPARE(answers.texts, QStringList{listed + " has been changed since the list was read. Choose it again."});
            QCOMPARE(lines->GetRowCount(), 0);
            desk.clinic.Run("DELETE FROM PrescRegItem WHERE Name = 'Warprov'");
            QVERIFY(SearchRegister(*editor, "Dolprov"));
        }
        QVERIFY(Trigger(*editor, "btnPrescribe"));
        QCOMPARE(Shown(LineInFront(*editor), "edtName"), "Dolprov");
    }

    void numbersDoNotOutliveTheirWords_data()
    {
        QTest::addColumn<QString>("field");
        QTest::addColumn<QString>("text");
        QTest::addColumn<QString>("numbers");
        QTest::newRow("name") << "edtName" << "Annatprov" << "||0|";
        QTest::newRow("strength") << "edtStrength" << "50 mg" << "||0|C09AA01";
        QTest::newRow("form") << "cbForm" << "kapsel" << "||0|C09AA01";
        QTest::newRow("package") << "edtPackage" << "30 tabletter" << "D101||1|C09AA01";
        QTest::newRow("longer name") << "edtName" << "Kardprov Comp" << "||0|C09AA01";
        QTest::newRow("spelling") << "edtName" << "KARDPROV " << "D101|P2001|1|C09AA01";
    }
    void numbersDoNotOutliveTheirWords()
    {
        QFETCH(QString, field);
        QFETCH(QString, text);
        Desk desk;
        const Answers answers{mrYes, mrYes};           // the dosage follows the form
        for (const bool isNew : {true, false}) {
            auto *const editor = desk.Open<TfrmPrescEdit>(isNew ? newPrescInt : Editor(1251));
            QVERIFY(!isNew || PrescribeArticle(*editor, "Kardprov"));
            QVERIFY(Type(LineInFront(*editor), qPrintable(field), text) && Trigger(*editor, "btnSave"));
            const PrescInt drug = isNew ? desk.Written().at(0) : Stored(1251);
            QTEST((QStringList{drug.drugID, drug.packageID, QString::number(drug.prescRegID), drug.atc}.join('|')), "numbers");
        }
    }

    // The warnings go by it, also next year.
    void aRenewalKeepsTheCodeThatTheRegisterLacks()
    {
        Desk desk;
        desk.clinic.Run("UPDATE PrescRegItem SET ATC = NULL WHERE Name = 'Kardprov'");
        static_cast<TZVPrescData *>(desk.active->GetParty()->FindModule(miPresc))->CopyList = {{DataRowID(1251)}};
        QWidget &renewal = *desk.Open<TfrmPrescEdit>("miPresc;mcNew;vsNew:-1:Renew");
        QCOMPARE(Shown(LineInFront(renewal), "edtATCcode"), "C09AA01");
    }

    void theListDoesNotShowTheCodeOfAFormerDosage()
    {
        Desk desk;
        QVERIFY(!Stored(1251).shortDosage.isEmpty());
        auto *const editor = desk.Open<TfrmPrescEdit>(Editor(1251));
        QVERIFY(Type(*editor, "memDosage", "4 tabletter till natten") && Trigger(*editor, "btnSave"));
        QCOMPARE(Stored(1251).shortDosage, "");
    }

    void whatWasDiscontinuedWhileItWaitedIsNotSent()
    {
        Desk desk;
        desk.clinic.Run("UPDATE Presc SET AddressID = 7 WHERE DataRowID = 1251");
        TZVPrescData &module = *static_cast<TZVPrescData *>(desk.active->FindModule(miPresc));
        module.DiscontinueRow(DataRowID(1251), Stored(1251).version, {}, {});
        const Answers answers;
        QVERIFY(!module.ProcessDataRow(DataRowID(1251)) && !desk.Sent());
        QVERIFY(answers.texts.value(0).contains("discontinued"));
    }

    void dosageFollowsFormAndTick()
    {
        Desk desk;
        auto *const editor = desk.Open<TfrmPrescEdit>(newPrescInt);
        QVERIFY(Trigger(*editor, "btnNew"));
        QWidget &line = LineInFront(*editor);
        const auto chooseForm = [&](const char *form) {
            auto *const box = line.findChild<QComboBox *>("cbForm");
            box->setEditText(form);
            QTest::keyClick(box->lineEdit(), Qt::Key_Return);
            return Shown(line, "memDosage");
        };
        QVERIFY(Type(line, "edtName", "Egetprov") && Type(line, "memDosage", "10 Tabletter"));
        QCOMPARE(chooseForm("tablett"), "10 Tabletter");
        QCOMPARE(chooseForm("KAPSEL"), "10 kapslar");
        QVERIFY(Type(line, "memDosage", "1 kapsel morgon  2 kapslar kväll"));
        QCOMPARE(chooseForm("tablett"), "1 tablett morgon  2 tabletter kväll");
        QCOMPARE(chooseForm("kapsel"), "1 kapsel morgon  2 kapslar kväll");
        QVERIFY(Type(line, "memDosage", "1 kapsel When necessary ") && Trigger(line, "cbNecessary"));
        QCOMPARE(chooseForm("puff"), "1 puff When necessary when necessary");
        QVERIFY(Trigger(line, "cbNecessary"));
        QCOMPARE(Shown(line, "memDosage"), "1 puff");

        Answers answers{mrOk, mrYes};           // codes that are still being typed
        QVERIFY(Type(line, "edtDosage", "1?") && Trigger(*editor, "btnSave") && desk.Written().empty() && answers.texts.size() == 1);
        QVERIFY(Type(line, "edtDosage", "2x3") && Trigger(*editor, "btnSave"));
        QCOMPARE(desk.Written().at(0).dosage, "2 puff 3 gånger om dagen");
    }

    // No register tells which forms are counted alike.
    void aDosageThatFollowsTheFormIsAskedAbout()
    {
        Desk desk;
        auto *const editor = desk.Open<TfrmPrescEdit>(newPrescInt);
        QVERIFY(Trigger(*editor, "btnNew"));
        QWidget &line = LineInFront(*editor);
        const auto chooseForm = [&](const char *form) {
            line.findChild<QComboBox *>("cbForm")->setEditText(form);
            QTest::keyClick(line.findChild<QComboBox *>("cbForm")->lineEdit(), Qt::Key_Return);
        };
        QVERIFY(Type(line, "edtName", "Egetprov"));
        chooseForm("droppe");
        QVERIFY(Type(line, "memDosage", "20 droppar till kvällen"));
        chooseForm("tablett");
        QVERIFY(Trigger(line, "cbNecessary") && Trigger(line, "cbNecessary"));
        line.findChild<QWidget *>("memDosage")->setFocus(Qt::TabFocusReason);
        QTest::keyClick(line.findChild<QWidget *>("memDosage"), Qt::Key_Backspace, Qt::ControlModifier);       // nor does another word say that it is right
        QTest::keyClicks(line.findChild<QWidget *>("memDosage"), "natten");
        const Answers answers{mrNo, mrYes};
        QVERIFY(Trigger(*editor, "btnSave") && desk.Written().empty());
        QVERIFY2(answers.texts.value(0).contains("20 droppar till kvällen\r\n20 tabletter till natten"), qPrintable(answers.texts.join('|')));
        QVERIFY(Trigger(*editor, "btnSave") && answers.texts.size() == 2);
        QCOMPARE(desk.Written().at(0).dosage, "20 tabletter till natten");
        // Back at the form that it was written for, it is as it was.
        QWidget &stored = *desk.Open<TfrmPrescEdit>(Editor(1251));
        QWidget &drug = LineInFront(stored);
        for (const char *const form : {"kapsel", "tablett"}) {
            drug.findChild<QComboBox *>("cbForm")->setEditText(form);
            QTest::keyClick(drug.findChild<QComboBox *>("cbForm")->lineEdit(), Qt::Key_Return);
        }
        QVERIFY(Type(drug, "memComment", "x") && Trigger(stored, "btnSave") && answers.texts.size() == 2);
    }

    void endDates_data()
    {
        QTest::addColumn<int>("count");
        QTest::addColumn<QString>("unit");
        QTest::addColumn<QDate>("end");
        QTest::newRow("day") << 1 << "Day" << QDate(2024, 3, 1);
        QTest::newRow("days") << 14 << "Days" << QDate(2024, 3, 14);
        QTest::newRow("half a year") << 180 << "Days" << QDate(2024, 8, 27);
        QTest::newRow("weeks") << 2 << "Weeks" << QDate(2024, 3, 15);
        QTest::newRow("month") << 1 << "Month" << QDate(2024, 4, 1);
        QTest::newRow("no end") << 0 << "" << QDate();
    }
    void endDates()
    {
        QFETCH(int, count);
        QFETCH(QString, unit);
        Desk desk;
        for (const QString &command : {Editor(1254), DoseChange(1254)}) {
            auto *const frame = desk.Open<TZVFrame>(command);
            auto *const from = frame->findChild<TZVDropDownMonthCalendar *>("CalendarFrom");
            Number(*frame, "SpinEditPeriod").setValue(count);
            QVERIFY(!count || Type(*frame, "cmbPeriod", unit));
            from->SetDate(EmptyDate);
            emit from->editingFinished();               // left for its calendar
            from->SetDate(DateTime(QDate(2024, 3, 1)));
            for (const int passed : {0, count})
                Number(*frame, "SpinEditPeriod").setValue(passed);
            QVERIFY(Type(*frame, "memComment", command) && Trigger(*frame, "btnSave"));
        }
        QTEST(Stored(1254).endDate, "end");
        QTEST(desk.Written().at(0).endDate, "end");
    }

    void whatIsNotTouchedStays()
    {
        Desk desk([](TZVPrescSettings &settings) {
            settings.lastAddressID = AddressID(8);
            settings.saveSend = true;
            settings.maxIterations = 2;
        });
        desk.clinic.Run("UPDATE Presc SET AddressID = 7, Iteration = 9, PackageNum = 12, Reimbursment = 33 WHERE DataRowID = 1254");
        auto before = Stored(1254);
        before.dosage = before.dosage.trimmed();
        auto *const editor = desk.Open<TfrmPrescEdit>(Editor(1254));
        editor->PrivateUpdate(0);
        QVERIFY(!editor->HasUnsavedChanges());
        QVERIFY(Type(*editor, "memComment", before.comment = "Ny") && Trigger(*editor, "btnSave"));
        QVERIFY(HasSameFields(Stored(1254), before));
        QCOMPARE(std::tuple(desk.Sent(), TZVPrescSettings::Load().saveSend, TZVPrescSettings::Load().lastAddressID.value), std::tuple(0, true, 8));

        desk.clinic.Run("UPDATE Presc SET EndDate = StartDate WHERE DataRowID = 1253");
        auto *const change = desk.Open<TfrmPrescDoseCh>(DoseChange(1253));
        QCOMPARE(Shown(*change, "memDosage"), "1 tablett 3 gånger om dagen when necessary");
        QVERIFY(Type(*change, "edtDosage", "2x2") && Trigger(*change, "btnSign"));
        const PrescInt next = desk.Written().at(0);
        QCOMPARE(std::tuple(next.dosage, next.endDate, bool(next.signedBy)),
                 std::tuple("2 tabletter 2 gånger om dagen when necessary", QDate(2024, 6, 5), true));
    }

    void whatAColleagueHasChangedIsNotOverwritten()
    {
        Desk desk;
        auto *const editor = desk.Open<TfrmPrescEdit>(Editor(1251));
        auto *const change = desk.Open<TfrmPrescDoseCh>(DoseChange(1251));
        Recordset other = Ask(&IPresc::GetPrescription, DataRowID(1251));
        other.Set("Dosage", "Halv dos");
        other.Post();
        Ask(&IPresc::SavePrescription, other);
        QVERIFY(Type(*editor, "memComment", "Ny"));
        QCOMPARE(ErrorOf([&] { editor->Save(); }), erModifyNotLastVersion);
        QCOMPARE(ErrorOf([&] { editor->Save(); }), erModifyNotLastVersion);
        QCOMPARE(Shown(*editor, "memComment"), "Ny");
        QVERIFY(Type(*change, "edtDosage", "2x2"));
        QCOMPARE(ErrorOf([&] { change->Save(); }), erModifyNotLastVersion);
    }

    // The last one is proposed, and of two with one name only the address tells which it is.
    void thePharmacyIsReadWhole()
    {
        Desk desk;
        desk.clinic.Run("UPDATE Address SET Name = 'Apoteket Hjorten', NameFold = 'apoteket hjorten', City = 'Norra Sundby' WHERE Name = 'Apoteket Norr'");
        desk.clinic.Run("UPDATE Address SET Name = 'Apoteket Hjorten', NameFold = 'apoteket hjorten' WHERE Name = 'Apoteket Söder'");
        auto *const editor = desk.Open<TfrmPrescEdit>(newPrescInt);
        auto *const pharmacy = editor->findChild<QComboBox *>("ComboAddress");
        for (int chosen = 0; chosen < pharmacy->count(); ++chosen) {
            pharmacy->setCurrentIndex(chosen);
            QTRY_VERIFY2(PaintedTexts(*pharmacy).end < pharmacy->visibleRegion().boundingRect().right() - 20, qPrintable(pharmacy->currentText()));
        }
    }

    void printingAndSending()
    {
        Desk desk;
        const TZVCustomSettings here(FrameData()->settings.get(), LocalSettingsPath(miPresc));          // other rooms have other printers
        here.WriteString("LastPrinter", "Label printer");
        TestPrinter printer;
        TZVppPrintDialog::SetLastPrinterName("Laser");
        RecordListener listener(desk.active->GetParty(), miJournal);
        QString announced;
        listener.Events().SetOnNewWithData([&](TModuleID, const QString &xml) { announced += xml; });
        auto *editor = desk.Open<TfrmPrescEdit>(newPrescInt);
        QVERIFY(PrescribeArticle(*editor, "Lipiprov") && Trigger(LineInFront(*editor), "CheckExternal") && !Trigger(*editor, "cbPrint"));
        QVERIFY(PrescribeArticle(*editor, "Kardprov") && Type(LineInFront(*editor), "edtDosage", "1x2") && Trigger(LineInFront(*editor), "btnDDDcalc"));
        QVERIFY(Trigger(*editor, "btnNew") && Type(LineInFront(*editor), "edtName", "Salva <mild> & söt") && Type(LineInFront(*editor), "memDosage", "Tunt")
                && Type(LineInFront(*editor), "EditDiagnosisText", "Eksem") && Type(LineInFront(*editor), "memComment", "Glömmer ofta"));
        QVERIFY(!Trigger(*editor, "cbSend") && Type(*editor, "ComboAddress", "Apoteket Norr") && Trigger(*editor, "cbSend") && Trigger(*editor, "cbPrint"));
        TestPrinter::Confirm();
        QVERIFY(Trigger(*editor, "btnSave"));
        QCOMPARE(std::tuple(desk.Written().size(), printer.jobs, desk.Sent()), std::tuple(3u, 1, 2));
        editor = desk.Open<TfrmPrescEdit>(newPrescInt);
        QVERIFY(PrescribeArticle(*editor, "Kardprov"));
        for (const char *const pharmacy : {"Apoteket Norr", "[None]", "Apoteket Norr"})         // ticked as he has sent the last one
            QVERIFY(Type(*editor, "ComboAddress", pharmacy) && editor->findChild<QCheckBox *>("cbSend")->isChecked() == (*pharmacy == 'A'));
        editor->DataSaved();
        editor->CloseFrame();
        QCOMPARE(std::tuple(printer.printerName, TZVppPrintDialog::GetLastPrinterName()), std::tuple("Label printer", "Laser"));
        for (const char *const text : {"Kardprov 25 mg, tablett", "1 tablett 2 gånger om dagen", "100 tabletter Article number P2001", "50 Days", "Salva <mild> & söt"})
            QVERIFY2(printer.words.contains(text), text);
        QVERIFY(!printer.words.contains("Lipiprov") && !printer.words.contains("Glömmer"));
        QVERIFY2(desk.LastMessage().contains("<Name>Salva &lt;mild&gt; &amp; söt</Name><Dosage>Tunt</Dosage><Quantity>0</Quantity><Substitute>false</Substitute><Iteration>1</Iteration>"
                                             "<Reimbursment>0</Reimbursment><Diagnosis><Name>Eksem</Name></Diagnosis></ZRKPrescriptionInt>"), qPrintable(desk.LastMessage()));
        QTRY_COMPARE(announced.count("<Prescription>"), 3);
        QCOMPARE(std::tuple(announced.count("<DrugID>"), announced.count("<PackageID>")), std::tuple(2, 2));

        const int id = desk.Written()[1].id.value;
        const auto edit = [&] {
            desk.clinic.Run("UPDATE MessageOut SET AckRecv = Created");         // the pharmacy has what was sent
            return desk.Open<TfrmPrescEdit>(Editor(id));
        };
        Answers answers{mrOk, mrNo, mrYes};
        for (const char *const comment : {"Ett", "Två"}) {
            editor = edit();
            QVERIFY(Type(*editor, "memComment", comment) && Trigger(*editor, "cbSend") && Trigger(*editor, "btnSave"));
        }
        QCOMPARE(answers.texts, (QStringList{"This prescription has been sent.", "Would you like to send modified prescription?",
                                             "Previous version has been sent.\r\nDo you wish to resend this version?"}));
        QCOMPARE(desk.Sent(), 3);
        QVERIFY(desk.LastMessage().contains(QString("<OurRef>%1</OurRef><OurRefVer>3</OurRefVer>").arg(id)));       // the pharmacy knows what it corrects
        QVERIFY(desk.LastMessage().contains("<Strength>25 mg</Strength><Form>tablett</Form><ShortForm>tabl</ShortForm><AtcCode>C09AA01</AtcCode>"));

        desk.clinic.Run("UPDATE MessageOut SET AppAckError = 1");           // the pharmacy has refused it
        editor = edit();
        QVERIFY(Trigger(*editor, "cbSend") && Trigger(*editor, "btnSign"));
        QCOMPARE(desk.Sent(), 4);
        Answers again{mrOk, mrYes};                 // the pharmacy says that nothing has come
        editor = edit();
        QVERIFY(Trigger(*editor, "cbSend") && Trigger(*editor, "btnSave"));
        QCOMPARE(std::tuple(again.texts.last(), desk.Sent()), std::tuple("Would you like to send modified prescription?", 5));

        Answers corrected{mrOk, mrYes};             // the pharmacy gets the new dosage
        editor = edit();
        QVERIFY(Type(LineInFront(*editor), "edtDosage", "1x3") && Trigger(*editor, "cbSend") && Trigger(*editor, "btnSave"));
        QCOMPARE(std::tuple(corrected.texts.size(), desk.Sent()), std::tuple(2, 6));

        const Answers unsent;                       // it goes on with the former one
        editor = edit();
        QVERIFY(Type(LineInFront(*editor), "edtDosage", "2x3") && Trigger(*editor, "btnSave") && Stored(id).shortDosage == "2x3");
        QVERIFY2(unsent.texts.last().startsWith("Former prescriptions can still be dispensed"), qPrintable(unsent.texts.join('|')));

        desk.clinic.Run("UPDATE DataRowVersion SET OwnedBy = 14 WHERE DataRowID = ?", {id});
        TestPrinter::Confirm();
        desk.Open<TfrmPrescEdit>(Editor(id))->Print();
        QVERIFY2(printer.words.contains("Prescriber Karin Ek"), qPrintable(printer.words));

        Answers told;
        editor = desk.Open<TfrmPrescEdit>(newPrescInt);
        QVERIFY(PrescribeArticle(*editor, "Penprov"));
        TestPrinter::Confirm();
        editor->Print();
        QVERIFY(told.texts.size() == 1 && told.texts[0].contains("destroy the printed forms"));
    }

    // It is no other dosage, but the pharmacy goes on with the former amount.
    void whoCorrectsAnAmountHearsThatItWasNotSent()
    {
        Desk desk;
        auto *editor = desk.Open<TfrmPrescEdit>(newPrescInt);
        QVERIFY(PrescribeArticle(*editor, "Kardprov") && Type(LineInFront(*editor), "edtDosage", "1x2") && Type(LineInFront(*editor), "SpinEditPackageNum", "2"));
        QVERIFY(Type(*editor, "ComboAddress", "Apoteket Norr") && (editor->findChild<QCheckBox *>("cbSend")->isChecked() || Trigger(*editor, "cbSend")));
        QVERIFY(Trigger(*editor, "btnSave") && desk.Sent() == 1);
        desk.clinic.Run("UPDATE MessageOut SET AckRecv = Created");
        const Answers answers;
        editor = desk.Open<TfrmPrescEdit>(Editor(desk.Written().at(0).id.value));
        QVERIFY(Type(LineInFront(*editor), "SpinEditPackageNum", "1") && Trigger(*editor, "btnSave") && desk.Sent() == 1);
        QCOMPARE(answers.texts.last(), "This version has not been sent.\r\nPrevious version has been sent.");
    }

    // Each paper can be dispensed. One that says something else than the record is to be replaced.
    void aFormThatIsPrintedBeforeItsSaveComesOutOnce_data()
    {
        QTest::addColumn<QStringList>("after");         // what is done after printing
        QTest::addColumn<int>("forms");
        QTest::newRow("as printed") << QStringList() << 1;
        QTest::newRow("for colleagues") << QStringList{"memComment=Ring"} << 1;
        QTest::newRow("another dosage") << QStringList{"edtDosage=2x2"} << 2;
        QTest::newRow("back again") << QStringList{"edtDosage=2x2", "edtDosage=1x2"} << 1;
        QTest::newRow("a drug less") << QStringList{"btnDelete"} << 2;
        QTest::newRow("another prescriber") << QStringList{"Karin"} << 2;
    }
    void aFormThatIsPrintedBeforeItsSaveComesOutOnce()
    {
        QFETCH(QStringList, after);
        QFETCH(int, forms);
        Desk desk([](TZVPrescSettings &settings) { settings.savePrint = true; });
        const TestPrinter printer;
        auto *const editor = desk.Open<TfrmPrescEdit>(newPrescInt);
        QVERIFY(PrescribeArticle(*editor, "Lipiprov") && PrescribeArticle(*editor, "Kardprov") && Type(LineInFront(*editor), "edtDosage", "1x2"));
        const auto *const cbPrint = editor->findChild<QCheckBox *>("cbPrint");
        QVERIFY(cbPrint->isChecked());
        const Answers answers{mrOk};
        TestPrinter::Confirm();
        editor->Print();
        QVERIFY(printer.jobs == 1 && answers.texts.value(0).contains("Save it as it is") && !cbPrint->isChecked());
        const bool isDeleted = after.contains("btnDelete"), isByAnother = after.contains("Karin");
        for (const QString &step : after)
            QVERIFY(step.contains('=') ? Type(LineInFront(*editor), qPrintable(step.section('=', 0, 0)), step.section('=', 1)) : isByAnother || Trigger(*editor, qPrintable(step)));
        QCOMPARE(cbPrint->isChecked(), forms == 2 && !isByAnother);
        if (isByAnother) {              // the casebook asks for day and prescriber at the first record
            desk.active->GetParty()->SetUseTime(true);
            desk.active->events.chooseDate = [&] { desk.active->GetParty()->workFor = desk.session.GetUser(UserDataID(100014)); };
        }
        if (forms == 2)
            TestPrinter::Confirm();
        QVERIFY(Trigger(*editor, "btnSave"));
        QCOMPARE(std::tuple(int(desk.Written().size()), printer.jobs), std::tuple(isDeleted ? 1 : 2, forms));
    }

    void paperThatWasGivenUpIsStillToComeWhenTheMessagesHaveLeft()
    {
        Desk desk;
        TestPrinter printer;
        QPointer editor = desk.Open<TfrmPrescEdit>(newPrescInt);
        QVERIFY(PrescribeArticle(*editor, "Penprov") && Type(*editor, "ComboAddress", "Apoteket Norr"));
        QVERIFY(Trigger(*editor, "cbSend") && Trigger(*editor, "cbPrint"));
        AnswerDialog([](QWidget &dialog) { static_cast<QDialog &>(dialog).reject(); });
        QVERIFY(Trigger(*editor, "btnSave"));
        const auto isTicked = [&](const char *tick) { return editor->findChild<QCheckBox *>(tick)->isChecked(); };
        QCOMPARE(std::tuple(desk.Written().size(), printer.jobs, desk.Sent(), isTicked("cbSend"), isTicked("cbPrint")), std::tuple(1u, 0, 1, false, true));
        desk.clinic.Run("UPDATE MessageOut SET AckRecv = Created");
        Answers answers;
        editor->CloseFrame();           // nobody is to believe that the drugs are not on the list
        QVERIFY2(answers.texts.value(0).startsWith("What is to be printed has not been done yet."), qPrintable(answers.texts.join('|')));
        TestPrinter::Confirm();
        QVERIFY(Type(LineInFront(*editor), "edtDosage", "2x2") && Trigger(*editor, "btnSave"));
        QVERIFY2(answers.texts.size() == 2 && answers.texts[1].startsWith("Former prescriptions can still be dispensed"), qPrintable(answers.texts.join('|')));
        QCOMPARE(std::tuple(desk.Written().size(), printer.jobs, desk.Sent()), std::tuple(1u, 1, 1));
        QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
        QVERIFY(!editor);
    }

    // Who gives up after a failure leaves no drug on the medication list.
    void allIsStoredOrNothing()
    {
        Desk desk;
        auto *const editor = desk.Open<TfrmPrescEdit>(newPrescInt);
        QVERIFY(PrescribeArticle(*editor, "Penprov") && PrescribeArticle(*editor, "Kardprov") && PrescribeArticle(*editor, "Tensprov"));
        for (const char *const refused : {"Penprov", "Kardprov", "Tensprov"}) {
            desk.clinic.Run(QString("CREATE TRIGGER full BEFORE INSERT ON Presc WHEN NEW.Name = '%1' BEGIN SELECT RAISE(ABORT, 'full'); END").arg(refused));
            QVERIFY(ErrorOf([&] { editor->Save(); }) != -1 && desk.Written().empty());
            desk.clinic.Run("DROP TRIGGER full");
        }
        QVERIFY(Trigger(*editor, "btnSave"));
        QCOMPARE(desk.Written().size(), 3u);
    }

    // Else the patient takes both. Whoever closes the question has not said that he does.
    void aNewCopyAsksWhetherItTakesThePlaceOfTheFormer()
    {
        for (const bool ends : {true, false}) {
            Desk desk;
            static_cast<TZVPrescData *>(desk.active->GetParty()->FindModule(miPresc))->CopyList = {{DataRowID(1251)}};
            auto *const renewal = desk.Open<TfrmPrescEdit>("miPresc;mcNew;vsNew:-1:Renew");
            const Answers answers{ends ? mrYes : mrNo};
            QVERIFY(Type(LineInFront(*renewal), "edtDosage", "2x2"));
            if (!ends) {                // what waits of the former one goes on waiting, and nothing is to be told of it
                desk.clinic.Run("INSERT INTO ToSend (DataRowID, Description, Created, CreatedBy) VALUES (1251, '', ?, 100012)", {Now()});
                QVERIFY(Type(*renewal, "ComboAddress", "Apoteket Norr") && (renewal->findChild<QCheckBox *>("cbSend")->isChecked() || Trigger(*renewal, "cbSend")));
            }
            {
                const Answers closed;
                QVERIFY(Trigger(*renewal, "btnSave") && closed.texts.size() == 1 && desk.Written().empty());
            }
            QVERIFY(Trigger(*renewal, "btnSave"));
            QVERIFY2(answers.texts.size() == 1 && answers.texts[0].contains("Kardprov 25 mg tablett, 1 tablett morgon 1 tablett kväll"), qPrintable(answers.texts.join('|')));
            const PrescInt written = desk.Written().at(0), former = Stored(1251);
            QVERIFY(written.shortDosage == "2x2" && written.comment.isEmpty() && !IsFormer(written));
            QVERIFY(IsFormer(former) == ends && (!ends || Listed(former.id).doseChangedRow == written.id));
        }
    }

    // The message has the dosage alone: the patient would take it from today, or as he likes.
    void whoSendsADrugThatBeginsLaterOrHasNoDosageIsAsked()
    {
        Desk desk;
        auto *const editor = desk.Open<TfrmPrescEdit>(newPrescInt);
        QVERIFY(PrescribeArticle(*editor, "Kardprov") && Type(LineInFront(*editor), "edtDosage", "1x2"));
        QVERIFY(Type(LineInFront(*editor), "CalendarFrom", "2024-07-01") && Type(*editor, "ComboAddress", "Apoteket Norr") && Trigger(*editor, "cbSend"));
        const Answers answers{mrNo};
        Trigger(*editor, "btnSave");
        QVERIFY2(answers.texts.join('|').contains("begins 2024-07-01: the date has to stand in the dosage"), qPrintable(answers.texts.join('|')));
        QVERIFY(Type(LineInFront(*editor), "edtDosage", "") && Type(LineInFront(*editor), "memDosage", ""));
        const Answers withoutDosage{mrNo};
        Trigger(*editor, "btnSave");
        QVERIFY2(withoutDosage.texts.join('|').startsWith("The pharmacy is told no dosage of Kardprov"), qPrintable(withoutDosage.texts.join('|')));
        QVERIFY(desk.Written().empty() && !desk.Sent());
    }

    void aDrugFromAnotherClinicLeavesWhenItIsRenewedHere()
    {
        Desk desk;
        desk.clinic.Run("UPDATE Presc SET ExternalPrescription = ? WHERE DataRowID = 1253", {true});
        static_cast<TZVPrescData *>(desk.active->GetParty()->FindModule(miPresc))->CopyList = {{DataRowID(1253)}};
        auto *const renewal = desk.Open<TfrmPrescEdit>("miPresc;mcNew;vsNew:-1:Renew");
        const Answers answers{mrYes, mrYes};
        QVERIFY(Type(*renewal, "ComboAddress", "Apoteket Norr") && Trigger(*renewal, "cbSend") && Trigger(*renewal, "btnSave"));
        QVERIFY2(desk.Written().size() == 1 && !desk.Written()[0].external && desk.Sent() == 1, qPrintable(answers.texts.join('|')));
    }

    // Older records have the tick alone, or the short dosage.
    void whatIsSeenIsSentAlsoWhenNothingWasTyped()
    {
        for (const auto &[former, seen] : {std::pair("1 tablett 3 gånger om dagen", "1 tablett 3 gånger om dagen when necessary"), {"", "1x3 when necessary"}}) {
            Desk desk;
            desk.clinic.Run("UPDATE Presc SET AddressID = 7, Dosage = ? WHERE DataRowID = 1253", {former});
            QWidget &stored = *desk.Open<TfrmPrescEdit>(Editor(1253));
            QCOMPARE(Shown(stored, "memDosage"), seen);
            QVERIFY(Trigger(stored, "cbSend") && Trigger(stored, "btnSave") && desk.Sent() == 1);
            QVERIFY2(desk.LastMessage().contains(QString("<Dosage>%1</Dosage>").arg(seen)), qPrintable(desk.LastMessage()));
        }
        Desk desk;
        desk.clinic.Run("UPDATE Presc SET AddressID = 7, Dosage = NULL WHERE DataRowID = 1256");
        QVERIFY(Trigger(*desk.Open<TfrmPrescEdit>(Editor(1256)), "cbSend") && Trigger(*desk.active->GetActiveFrame(), "btnSave"));
        QVERIFY2(desk.LastMessage().contains("<Dosage>1x2</Dosage>"), qPrintable(desk.LastMessage()));
    }

    void whatIsTakenAwayOnARenewalDoesNotComeBack()
    {
        Desk desk;
        desk.clinic.Run("UPDATE Presc SET EndDate = '2025-06-01', Substitute = 1, PackageNum = 3, Reimbursment = 75 WHERE DataRowID = 1253");
        static_cast<TZVPrescData *>(desk.active->GetParty()->FindModule(miPresc))->CopyList = {{DataRowID(1253)}};
        auto *const renewal = desk.Open<TfrmPrescEdit>("miPresc;mcNew;vsNew:-1:Renew");
        QWidget &line = LineInFront(*renewal);
        QVERIFY(Trigger(line, "cbNecessary") && Trigger(line, "CheckSubstitute") && Type(line, "edtPackage", "") && Type(line, "EditDiagnosisCode", ""));
        Number(line, "SpinEditPackageNum").setValue(0);
        line.findChild<QComboBox *>("ComboReimbursment")->setEditText("0");
        line.findChild<TZVDropDownMonthCalendar *>("CalendarFrom")->SetDate(EmptyDate);
        const Answers answers{mrYes, mrYes};
        QVERIFY(Trigger(*renewal, "btnSave") && !desk.Written().empty());
        const PrescInt written = desk.Written().at(0);
        QCOMPARE(written.dosage.trimmed(), "1 tablett 3 gånger om dagen");
        QVERIFY(!written.whenNecessary && !written.substitute && !written.startDate.isValid() && !written.endDate.isValid());
        QVERIFY(written.package.isEmpty() && !written.packageNum && !written.reimbursment && Listed(DataRowID(1253)).doseChangedRow == written.id);
    }

    // Their editor could correct only one of them, and would send or print the others once more. One that is refused holds up nothing else.
    void severalThatAreStoredGoOutOnceOrWaitOnTheList()
    {
        for (const char *const refused : {"Penprov", "Kardprov", "prov"}) {
            Desk desk;
            TestPrinter printer;
            const QPointer editor = desk.Open<TfrmPrescEdit>(newPrescInt);
            QVERIFY(PrescribeArticle(*editor, "Penprov") && PrescribeArticle(*editor, "Kardprov"));
            QVERIFY(Type(*editor, "ComboAddress", "Apoteket Norr") && Trigger(*editor, "cbSend") && Trigger(*editor, "cbPrint"));
            desk.clinic.Run(QString("CREATE TRIGGER full BEFORE INSERT ON MessageOut WHEN NEW.Msg LIKE '%%1%' BEGIN SELECT RAISE(ABORT, 'full'); END").arg(refused));
            const Answers answers;
            TestPrinter::Confirm();
            QVERIFY(Trigger(*editor, "btnSave"));
            QVERIFY2(answers.texts.size() == 2 && answers.texts[0].contains("full") && answers.texts[1].contains("waits on the \"To send\" list"),
                     qPrintable(answers.texts.join('|')));
            const std::vector<PrescInt> written = desk.Written();
            const int left = refused == QByteArray("prov") ? 0 : 1;
            QCOMPARE(std::tuple(written.size(), desk.Sent(), printer.jobs), std::tuple(2u, left, 1));
            QCOMPARE(std::ranges::count_if(written, [](const PrescInt &drug) { return bool(GetSent(drug.id).waitsFor); }), 2 - left);
            QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
            QVERIFY(!editor);
        }
    }

    // A colleague deals with the second one while the sender reads about the first.
    void ofSeveralNoneLeavesTwice()
    {
        enum Deed { corrects, sends, fetches, removes, changesDosage, stops };         // the pharmacy fetches
        for (const auto &[deeds, left, answer] : {std::tuple(QList{corrects, sends}, 1, "Another version has been sent meanwhile, so this one has not been."),
                                                  {{corrects}, 0, changedMeanwhile},
                                                  {{sends, corrects}, 0, changedMeanwhile},
                                                  {{sends, fetches, corrects}, 1, "This has been sent meanwhile, so it has not been sent again."},
                                                  {{removes}, 0, "Datarow removed from to send list"},
                                                  {{changesDosage}, 0, "Kardprov 25 mg tablett has another form, strength or dosage now. The prescription is not sent."},
                                                  {{stops}, 0, "Kardprov 25 mg tablett has been discontinued. The prescription is not sent."}}) {
            Desk desk;
            const MessageFolders folders(desk.clinic);
            auto *const editor = desk.Open<TfrmPrescEdit>(newPrescInt);
            QVERIFY(PrescribeArticle(*editor, "Penprov") && PrescribeArticle(*editor, "Kardprov") && Type(*editor, "ComboAddress", "Apoteket Norr") && Trigger(*editor, "cbSend"));
            TZVCommunicationSettings{.confOutBox = true}.Save();
            const auto act = [&](Deed deed, DataRowID second) {
                Recordset drug = Ask(&IPresc::GetPrescription, second), next = Ask(&IPresc::NewPrescription);
                for (Recordset *const row : {&drug, &next})
                    row->Edit();
                drug.Set("Dosage", "1 tablett varannan dag");
                CopyFieldValues(next, drug, {"PatientID", "JournalTypeID", "UnitID", "OwnedBy", "DataDate", "Name", "Dosage", "AddressID"});
                switch (deed) {
                case corrects: Ask(&IPresc::SavePrescription, drug); break;
                case sends: desk.active->FindModule(miPresc)->ProcessDataRow(second); break;
                case fetches: folders.Fetch(); break;
                case removes: std::dynamic_pointer_cast<IDRMsgOut>(CoPresc::CreateRemote("localhost"))->SetToSend(FrameData()->ticket, second, {}); break;
                case changesDosage: Ask(&IPresc::ChangeDosage, next, second, 1); break;
                case stops: Ask(&IPresc::CancelPrescription, second, 1, UserID(14), Now(), QString()); break;
                }
            };
            QStringList told;
            const Answerer before = SetAnswerer([&](const Question &question) {
                told << editor->findChild<TZVTreeList *>("TreeListDrugArt")->GetFocusedRow()->GetText(0) + ": " + question.text;
                if (told.size() == 1) {
                    folders.Fetch();
                    for (const Deed deed : deeds)
                        act(deed, desk.Written().at(1).id);
                    told.resize(1);
                }
                return mrOk;
            });
            const auto restore = qScopeGuard([&] { SetAnswerer(before); });
            QVERIFY(Trigger(*editor, "btnSave"));
            QVERIFY2(told.size() == (deeds[0] == changesDosage ? 3 : 2) && told[0].startsWith("Penprov") && told[1].startsWith("Kardprov") && told[1].endsWith(answer),
                     qPrintable(told.join('|')));
            QCOMPARE(desk.clinic.Value("SELECT COUNT(*) FROM MessageOut WHERE MsgType = 'ZRKPrescriptionInt' AND Canceled = 0").toInt(), 1 + left);
        }
    }

    // It was stored before, so nothing that the sender has typed is lost.
    void whatAColleagueHasJustCorrectedWaitsAndIsNotSaidToBeUnsaved()
    {
        Desk desk;
        desk.clinic.Run("UPDATE Presc SET AddressID = 7 WHERE DataRowID = 1251");
        desk.clinic.Run("CREATE TRIGGER colleague AFTER INSERT ON ToSend BEGIN UPDATE DataRow SET LastVersion = 2 WHERE DataRowID = 1251; "
                        "UPDATE DataRowVersion SET Version = 2 WHERE DataRowID = 1251; UPDATE Presc SET Version = 2 WHERE DataRowID = 1251; END");
        const Answers answers;
        const QPointer editor = desk.Open<TfrmPrescEdit>(Editor(1251));
        QVERIFY(Trigger(*editor, "cbSend") && Trigger(*editor, "btnSave"));
        QCOMPARE(answers.texts, QStringList(changedMeanwhile));
        QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
        QVERIFY(!editor && !desk.Sent());
    }

    // The new ones wait for him.
    void whoRenewsForTheDoctorHearsWhatDoesNotLeaveAnyMore()
    {
        for (const auto &[drugs, isSent, isCanceled] : {std::tuple(2, false, false), {2, true, false}, {1, true, false}, {1, true, true}}) {
            CaseBooks desk({}, "siv");
            TZVPrescSettings settings;
            settings.remindNoDiagnosis = settings.savePrint = false;
            settings.Save();
            const MessageFolders folders(desk.clinic);
            TZVParty &party = *desk.Show(517).GetParty();
            party.workFor = desk.session.GetUser(UserDataID(100012));
            desk.clinic.Run("UPDATE Presc SET AddressID = 7 WHERE DataRowID = 1251");
            if (isSent) {
                const QScopedValueRollback doctor(desk.session.ticket, desk.clinic.Login("anna"));
                QVERIFY(party.FindModule(miPresc)->ProcessDataRow(DataRowID(1251)) && folders.Waiting() == 1);
                if (isCanceled)
                    std::dynamic_pointer_cast<IDRMsgOut>(CoPresc::CreateRemote("localhost"))->SetToSend(FrameData()->ticket, DataRowID(1251), {});
            }
            auto &copies = static_cast<TZVPrescData *>(party.FindModule(miPresc))->CopyList;
            copies = {{DataRowID(1251)}, {DataRowID(1252)}};
            copies.resize(drugs);
            const Answers answers{mrYes, mrYes};
            auto *const renewal = desk.Open<TfrmPrescEdit>("miPresc;mcNew;vsNew:-1:Renew");
            QVERIFY(Type(*renewal, "ComboAddress", "Apoteket Norr") && (renewal->findChild<QCheckBox *>("cbSend")->isChecked() || Trigger(*renewal, "cbSend")));
            const auto waiting = [&] { return CoCommunication::CreateRemote("localhost")->GetOwnRowsToSend(desk.clinic.Login("anna")).RecordCount(); };
            const int before = waiting();
            QVERIFY2(Trigger(*renewal, "btnSave") && waiting() == before + drugs && !folders.Waiting(), qPrintable(answers.texts.join('|')));
            QCOMPARE(answers.texts.filter("any more"), isSent && !isCanceled ? QStringList("The prescription of Kardprov 25 mg tablett that waited does not leave any more.\r\n"
                                                                             "Still to be sent, on the \"To send\" list of Anna Berg: Kardprov 25 mg tablett.") : QStringList());
        }
    }

    // He has left the tick "Send" as it was.
    void whoPrintsWhatWaitsInTheOutboxSaysWhetherItStillLeaves()
    {
        for (const bool byButton : {true, false})
            for (const TModalResult callsBack : {mrYes, mrNo}) {
                CaseBooks desk;
                TZVPrescSettings settings;
                settings.remindNoDiagnosis = settings.savePrint = false;
                settings.Save();
                const MessageFolders folders(desk.clinic);
                const TestPrinter printer;
                desk.Show(517);
                desk.clinic.Run("UPDATE Presc SET AddressID = 7 WHERE DataRowID = 1251");
                QVERIFY(static_cast<TZVPrescData *>(desk.active->GetParty()->FindModule(miPresc))->ProcessDataRow(DataRowID(1251)) && folders.Waiting() == 1);
                Answers answers{mrOk, callsBack, mrOk};
                auto *const edit = desk.Open<TfrmPrescEdit>("miPresc;mcEdit;vsEdit:1251:Edit");
                QVERIFY(edit->findChild<QCheckBox *>("cbSend")->isChecked());
                TestPrinter::Confirm();
                byButton ? edit->Print() : void(Trigger(*edit, "cbPrint") && Trigger(*edit, "btnSave"));
                QVERIFY2(printer.jobs == 1 && folders.Waiting() == (callsBack == mrNo), qPrintable(answers.texts.join('|')));
                QVERIFY(edit->LeftToDo().isEmpty());
                QVERIFY2(!answers.texts.last().contains("No valid prescription"), qPrintable(answers.texts.last()));       // he has just printed one
            }
    }

    // The patient would get it twice, also when the secretary has printed it. Paper that does not come out gives him nothing.
    void whatIsPrintedInPlaceOfBeingSentIsNotToBeSentAnyMore()
    {
        for (const char *const user : {"anna", "siv"})
            for (const bool isInOutbox : {true, false})
                for (const int drugs : {1, 2})
                    for (const QString paper : {"after Save", "before Save", "given up"}) {
                        CaseBooks desk({}, user);
                        TZVPrescSettings settings;
                        settings.remindNoDiagnosis = settings.savePrint = false;
                        settings.Save();
                        const MessageFolders folders(desk.clinic);
                        const TestPrinter printer;
                        TZVParty &party = *desk.Show(517).GetParty();
                        party.workFor = desk.session.GetUser(UserDataID(100012));
                        desk.clinic.Run("UPDATE Presc SET AddressID = 7 WHERE DataRowID = 1251");
                        auto &module = static_cast<TZVPrescData &>(*party.FindModule(miPresc));
                        const auto waiting = [&] { return CoCommunication::CreateRemote("localhost")->GetOwnRowsToSend(desk.clinic.Login("anna")).RecordCount(); };
                        const int before = waiting();
                        {
                            const QScopedValueRollback doctor(desk.session.ticket, desk.clinic.Login("anna"));
                            if (isInOutbox)
                                QVERIFY(module.ProcessDataRow(DataRowID(1251)) && folders.Waiting() == 1);
                            else
                                std::dynamic_pointer_cast<IDRMsgOut>(CoPresc::CreateRemote("localhost"))->SetToSend(FrameData()->ticket, DataRowID(1251), "Not sent yet");
                        }
                        module.CopyList = {{DataRowID(1251)}, {DataRowID(1252)}};
                        module.CopyList.resize(drugs);
                        Answers answers{mrOk, mrNo};
                        auto *const renewal = desk.Open<TfrmPrescEdit>("miPresc;mcNew;vsNew:-1:Renew");
                        QVERIFY(Type(*renewal, "ComboAddress", "Apoteket Norr") && !renewal->findChild<QCheckBox *>("cbSend")->isChecked());
                        const bool isGivenUp = paper == "given up";
                        isGivenUp ? AnswerDialog([](QWidget &dialog) { static_cast<QDialog &>(dialog).reject(); }) : TestPrinter::Confirm();
                        paper == "before Save" ? renewal->Print() : void(Trigger(*renewal, "cbPrint"));
                        QVERIFY(Trigger(*renewal, "btnSave"));
                        const QString told = QString("%1, %2, %3, %4: ").arg(user).arg(isInOutbox).arg(drugs).arg(paper) + answers.texts.join('|');
                        QVERIFY2(printer.jobs == !isGivenUp && waiting() == before + isGivenUp && !folders.Waiting(), qPrintable(told));
                        QVERIFY2(answers.texts.filter("Still to be sent").isEmpty() || isGivenUp, qPrintable(told));
                    }
    }

    // The new ones leave in their place.
    void whoRenewsWhatStillWaitsIsToldNothing()
    {
        for (const int drugs : {1, 2}) {
            Desk desk;
            const MessageFolders folders(desk.clinic);
            desk.clinic.Run("UPDATE Presc SET AddressID = 7 WHERE DataRowID IN (1251, 1252)");
            auto &module = static_cast<TZVPrescData &>(*desk.active->GetParty()->FindModule(miPresc));
            QVERIFY(module.ProcessDataRow(DataRowID(1251)) && module.ProcessDataRow(DataRowID(1252)) && folders.Waiting() == 2);
            module.CopyList = {{DataRowID(1251)}, {DataRowID(1252)}};
            module.CopyList.resize(drugs);
            const Answers answers{mrYes};
            auto *const renewal = desk.Open<TfrmPrescEdit>("miPresc;mcNew;vsNew:-1:Renew");
            QVERIFY(Type(*renewal, "ComboAddress", "Apoteket Norr") && (renewal->findChild<QCheckBox *>("cbSend")->isChecked() || Trigger(*renewal, "cbSend")));
            QVERIFY(Trigger(*renewal, "btnSave") && folders.Waiting() == 2);
            QCOMPARE(answers.texts.filter("dispensed"), QStringList());
        }
    }

    // The pharmacy has the former dosage still: he would give it twice. What he has just sent is not called so.
    void whoGoesBackToADosageWithSeveralDrugsHearsWhoHasIt()
    {
        for (const int drugs : {1, 2}) {
            Desk desk;
            const MessageFolders folders(desk.clinic);
            desk.clinic.Run("UPDATE Presc SET AddressID = 7 WHERE DataRowID IN (1251, 1252)");
            auto &module = static_cast<TZVPrescData &>(*desk.active->GetParty()->FindModule(miPresc));
            int drug = 1251;
            for (const char *const dosage : {"1x3", "1x1", "1x3"}) {
                BecomeYesterdays(desk.clinic);
                module.CopyList = {{DataRowID(drug)}};
                const bool isLast = dosage == QString("1x3") && drug != 1251;
                if (isLast && drugs == 2)
                    module.CopyList << TCopyPrescList::value_type{DataRowID(1252)};
                const Answers answers{mrYes, mrYes, mrYes, mrYes};
                auto *const renewal = desk.Open<TfrmPrescEdit>("miPresc;mcNew;vsNew:-1:Renew");
                QVERIFY(Type(*renewal, "ComboAddress", "Apoteket Norr"));
                if (isLast && drugs == 2)
                    FocusLine(*renewal, 0);
                QVERIFY(Type(LineInFront(*renewal), "edtDosage", dosage));
                QVERIFY((renewal->findChild<QCheckBox *>("cbSend")->isChecked() || Trigger(*renewal, "cbSend")) && Trigger(*renewal, "btnSave"));
                if (isLast)
                    QVERIFY2(answers.texts.last().endsWith("Already prescribed in the present dosage: Kardprov 25 mg tablett (2024-06-14, Apoteket Norr), unless somebody has stopped that since."),
                             qPrintable(QString::number(drugs) + answers.texts.join('|')));
                while (!folders.Fetch().isEmpty()) ;
                drug = desk.Written().back().id.value;
            }
        }
    }

    // Paper would tell a dosage that nobody here has seen, or that is taken no more.
    void whatAColleagueHasCorrectedMeanwhileIsNotPrintedUnseen()
    {
        Desk desk;
        TestPrinter printer;
        auto *const editor = desk.Open<TfrmPrescEdit>(newPrescInt);
        QVERIFY(PrescribeArticle(*editor, "Penprov") && PrescribeArticle(*editor, "Kardprov") && Trigger(*editor, "cbPrint"));
        QStringList asked;
        const Answerer before = SetAnswerer([&](const Question &question) {
            asked << question.text;
            if (asked.size() > 1)
                return mrNo;
            Recordset drug = Ask(&IPresc::GetPrescription, desk.Written().at(1).id);
            drug.Edit();
            drug.Set("Dosage", "1 tablett varannan dag");
            drug.Post();
            Ask(&IPresc::SavePrescription, drug);
            return mrYes;
        });
        const auto restore = qScopeGuard([&] { SetAnswerer(before); });
        AnswerDialog([](QWidget &dialog) { static_cast<QDialog &>(dialog).reject(); });
        QVERIFY(Trigger(*editor, "btnSave"));
        QVERIFY2(asked.size() == 3 && asked[0] == asked[2] && asked[1].startsWith("Kardprov 25 mg tablett is not on the medication list"), qPrintable(asked.join('|')));
        QCOMPARE(std::tuple(desk.Written().size(), printer.jobs), std::tuple(2u, 0));
    }

    // The box was empty when it could be ticked again, and the pharmacy had nothing.
    void whoTriesToDoWithoutAPharmacyStillSends()
    {
        Desk desk;
        const MessageFolders folders(desk.clinic);
        desk.clinic.Run("UPDATE Presc SET AddressID = 7 WHERE DataRowID = 1251");
        const Answers answers{mrOk, mrYes};
        QVERIFY(Trigger(*desk.Open<TfrmPrescEdit>(Editor(1251)), "cbSend") && Trigger(*desk.active->GetActiveFrame(), "btnSave") && folders.Waiting() == 1);
        auto *const editor = desk.Open<TfrmPrescEdit>(Editor(1251));
        QVERIFY(Trigger(*editor, "cbSend") && Trigger(*editor, "cbSend"));          // the last word was to send it
        QVERIFY(Type(*editor, "ComboAddress", "[None]") && Type(*editor, "ComboAddress", "Apoteket Norr") && Trigger(*editor, "btnSave"));
        QVERIFY2(folders.Waiting() == 1, qPrintable(answers.texts.join('|')));
    }

    void whoTakesThePharmacyAwayHearsWhereThePrescriptionWaits()
    {
        Desk desk;
        const MessageFolders folders(desk.clinic);
        desk.clinic.Run("UPDATE Presc SET AddressID = 7 WHERE DataRowID = 1251");
        Answers answers;
        QVERIFY(Trigger(*desk.Open<TfrmPrescEdit>(Editor(1251)), "cbSend") && Trigger(*desk.active->GetActiveFrame(), "btnSave") && folders.Waiting() == 1);
        auto *const editor = desk.Open<TfrmPrescEdit>(Editor(1251));
        answers.texts.clear();
        QVERIFY(Type(*editor, "ComboAddress", "[None]") && Trigger(*editor, "btnSave") && !folders.Waiting() && GetSent(DataRowID(1251)).waitsFor);
        QVERIFY2(answers.texts.size() == 1 && answers.texts[0].startsWith("This version has not been sent.\r\nStill to be sent"),
                 qPrintable(answers.texts.join('|')));
        QCOMPARE(CoCommunication::CreateRemote("localhost")->GetOwnRowsToSend(FrameData()->ticket).Text("Description"), "Not sent yet");       // not "To" the former one

        // It waits there in the new dosage, too.
        auto *const change = desk.Open<TfrmPrescDoseCh>(DoseChange(1251));
        QVERIFY(Type(*change, "edtDosage", "1x1") && Trigger(*change, "btnSave") && GetSent(desk.Written().back().id).waitsFor && !GetSent(DataRowID(1251)).waitsFor);
        QVERIFY2(answers.texts.last().contains("\r\nStill to be sent"), qPrintable(answers.texts.join('|')));

        // Also when the pharmacy never had any.
        std::dynamic_pointer_cast<IDRMsgOut>(CoPresc::CreateRemote("localhost"))->SetToSend(FrameData()->ticket, DataRowID(1252), "Not sent yet");
        auto *const first = desk.Open<TfrmPrescDoseCh>(DoseChange(1252));
        QVERIFY(Type(*first, "edtDosage", "1x1") && Trigger(*first, "btnSave"));
        QCOMPARE(answers.texts.last(), "Still to be sent, on the \"To send\" list of Anna Berg: Betaprov 50 mg tablett.");
    }

    void whoTicksBothSendsAndPrints()
    {
        Desk desk;
        const MessageFolders folders(desk.clinic);
        const TestPrinter printer;
        auto *const editor = desk.Open<TfrmPrescEdit>(newPrescInt);
        QVERIFY(PrescribeArticle(*editor, "Kardprov") && Type(*editor, "ComboAddress", "Apoteket Norr") && Trigger(*editor, "cbSend") && Trigger(*editor, "cbPrint"));
        TestPrinter::Confirm();
        const Answers answers;
        QVERIFY(Trigger(*editor, "btnSave"));
        QCOMPARE(std::tuple(printer.jobs, folders.Waiting(), answers.texts.join('|')), std::tuple(1, 1, QString()));
    }

    // Where no pharmacy gets it, nobody means the paper as a copy.
    void whoPrintsWithoutAPharmacyIsToSendNothingAnyMore()
    {
        for (const bool isStored : {true, false}) {
            Desk desk;
            const MessageFolders folders(desk.clinic);
            const TestPrinter printer;
            desk.clinic.Run("UPDATE Presc SET AddressID = 7 WHERE DataRowID = 1251");
            const Answers answers{mrOk, mrNo};
            QVERIFY(Trigger(*desk.Open<TfrmPrescEdit>(Editor(1251)), "cbSend") && Trigger(*desk.active->GetActiveFrame(), "btnSave") && folders.Waiting() == 1);
            QVERIFY(Type(*desk.Open<TfrmPrescEdit>(Editor(1251)), "ComboAddress", "[None]"));
            if (isStored)
                QVERIFY(Trigger(*desk.active->GetActiveFrame(), "btnSave") && GetSent(DataRowID(1251)).waitsFor);
            TestPrinter::Confirm();
            auto *const editor = isStored ? desk.Open<TfrmPrescEdit>(Editor(1251)) : qobject_cast<TfrmPrescEdit *>(desk.active->GetActiveFrame());
            isStored ? editor->Print() : void(Trigger(*editor, "cbPrint") && Trigger(*editor, "btnSave"));
            QVERIFY2(printer.jobs == 1 && !GetSent(DataRowID(1251)).waitsFor && answers.texts.filter("Do you want to call").isEmpty(),
                     qPrintable(answers.texts.join('|')));
        }
    }

    // The pharmacy has refused the first dosage and got another one. That is deleted, and the first taken again.
    void whoSendsARefusedPrescriptionAnewHearsThatThePharmacyHasAnotherDosage()
    {
        Desk desk;
        const MessageFolders folders(desk.clinic);
        desk.clinic.Run("UPDATE Presc SET AddressID = 7 WHERE DataRowID = 1251");
        Answers answers{mrOk, mrOk, mrNo};
        const auto send = [&](int id) {
            auto *const editor = desk.Open<TfrmPrescEdit>(Editor(id));
            return (editor->findChild<QCheckBox *>("cbSend")->isChecked() || Trigger(*editor, "cbSend")) && Trigger(*editor, "btnSave");
        };
        QVERIFY(send(1251));
        folders.Refuse();
        auto *const change = desk.Open<TfrmPrescDoseCh>(DoseChange(1251));
        QVERIFY(Type(*change, "edtDosage", "1x1") && Trigger(*change, "btnSave"));
        const DataRowID next = desk.Written().back().id;
        QVERIFY(send(next.value) && !folders.Fetch().isEmpty() && GetSent(next, 1).hasLeft);
        Recordset row = Ask(&IPresc::GetPrescription, next);
        row.Delete();
        Ask(&IPresc::SavePrescription, row);
        QVERIFY(desk.Open<TfrmPrescEdit>(Editor(1251))->findChild<QCheckBox *>("cbSend")->isChecked());
        answers.texts.clear();
        QVERIFY(send(1251) && folders.Waiting() == 1);
        QCOMPARE(answers.texts, QStringList("Former prescriptions can still be dispensed: Kardprov 25 mg tablett (2024-06-15, Apoteket Norr, deleted, 1x1). A call to the pharmacy can stop that."));
    }

    void whoRenewsADrugMeanwhileHearsThatTheFormerPrescriptionMayBeSent()
    {
        for (const bool isSent : {true, false}) {
            Desk desk;
            const MessageFolders folders(desk.clinic);
            desk.clinic.Run("UPDATE Presc SET AddressID = 7 WHERE DataRowID = 1251");
            Answers answers{mrYes};
            QVERIFY(Trigger(*desk.Open<TfrmPrescEdit>(Editor(1251)), "cbSend") && Trigger(*desk.active->GetActiveFrame(), "btnSave") && folders.Waiting() == 1);
            QVERIFY(folders.SetSilent(true));
            static_cast<TZVPrescData *>(desk.active->GetParty()->FindModule(miPresc))->CopyList = {{DataRowID(1251)}};
            auto *const renewal = desk.Open<TfrmPrescEdit>("miPresc;mcNew;vsNew:-1:Renew");
            QVERIFY(Type(*renewal, "ComboAddress", "Apoteket Norr") && (renewal->findChild<QCheckBox *>("cbSend")->isChecked() == isSent || Trigger(*renewal, "cbSend")));
            QVERIFY(Trigger(*renewal, "btnSave") && desk.Sent() == 1 + isSent);
            const QString former = isSent ? "former message" : "prescription of Kardprov 25 mg tablett that waits there";
            QVERIFY2(answers.texts.size() == 1 + !isSent
                         && answers.texts.last().startsWith("The message folder does not answer. The " + former + " is called back as soon as it does")
                         && answers.texts.last().contains("Still to be sent") == !isSent,
                     qPrintable(answers.texts.join('|')));
        }
    }

    void whoRenewsWhatHasLeftMeanwhileIsAsked()
    {
        Desk desk;
        const MessageFolders folders(desk.clinic);
        desk.clinic.Run("UPDATE Presc SET AddressID = 7 WHERE DataRowID = 1251");
        const Answers answers{mrNo, mrYes};
        QVERIFY(Trigger(*desk.Open<TfrmPrescEdit>(Editor(1251)), "cbSend") && Trigger(*desk.active->GetActiveFrame(), "btnSave") && folders.Waiting() == 1);
        static_cast<TZVPrescData *>(desk.active->GetParty()->FindModule(miPresc))->CopyList = {{DataRowID(1251)}};
        auto *const renewal = desk.Open<TfrmPrescEdit>("miPresc;mcNew;vsNew:-1:Renew");
        QVERIFY(Type(*renewal, "ComboAddress", "Apoteket Norr") && (renewal->findChild<QCheckBox *>("cbSend")->isChecked() || Trigger(*renewal, "cbSend")));
        QVERIFY(!folders.Fetch().isEmpty() && Trigger(*renewal, "btnSave") && !folders.Waiting());
        QCOMPARE(answers.texts.last(), "Already in another prescription: Kardprov 25 mg tablett.\r\nDo you want to prescribe that again?");
        QVERIFY(Trigger(*renewal, "btnSave") && folders.Waiting() == 1);
    }

    // Nothing tells that the colleague has printed it.
    void whoPrintsWhatAColleagueHasRenewedMeanwhileIsAsked()
    {
        Desk desk;
        const TestPrinter printer;
        static_cast<TZVPrescData *>(desk.active->GetParty()->FindModule(miPresc))->CopyList = {{DataRowID(1251)}};
        auto *const renewal = desk.Open<TfrmPrescEdit>("miPresc;mcNew;vsNew:-1:Renew");
        Recordset next = Ask(&IPresc::NewPrescription);
        next.Append();
        CopyFieldValues(next, Ask(&IPresc::GetPrescription, DataRowID(1251)), {"PatientID", "JournalTypeID", "UnitID", "OwnedBy", "DataDate", "Name", "Strength", "Form", "Dosage"});
        next.Post();
        Ask(&IPresc::ChangeDosage, next, DataRowID(1251), 1);
        const Answers answers{mrNo, mrYes};
        renewal->Print();
        QCOMPARE(answers.texts, QStringList("Already in another prescription: Kardprov 25 mg tablett.\r\nDo you want to prescribe that again?"));
        QCOMPARE(printer.jobs, 0);
        AnswerDialog([](QWidget &dialog) { dialog.close(); });          // he looks for the right paper first
        renewal->Print();
        AnswerDialog([](QWidget &dialog) { dialog.close(); });
        renewal->Print();
        QCOMPARE(answers.texts.size(), 2);
    }

    void whoPrintsSeveralThatHaveLeftMeanwhileIsAskedOnce()
    {
        Desk desk;
        const TestPrinter printer;
        const MessageFolders folders(desk.clinic);
        const Answers answers{mrNo};
        auto &toCopy = static_cast<TZVPrescData *>(desk.active->GetParty()->FindModule(miPresc))->CopyList;
        for (const int drug : {1251, 1254}) {
            desk.clinic.Run("UPDATE Presc SET AddressID = 7 WHERE DataRowID = ?", {drug});
            QVERIFY(Trigger(*desk.Open<TfrmPrescEdit>(Editor(drug)), "cbSend") && Trigger(*desk.active->GetActiveFrame(), "btnSave"));
            toCopy << TPrescCopyRec{DataRowID(drug)};
        }
        auto *const renewal = desk.Open<TfrmPrescEdit>("miPresc;mcNew;vsNew:-1:Renew");
        QVERIFY(!folders.Fetch().isEmpty() && !folders.Fetch().isEmpty());
        renewal->Print();
        QCOMPARE(answers.texts, QStringList("Already in another prescription: Kardprov 25 mg tablett, Tensprov 10 mg tablett.\r\nDo you want to prescribe that again?"));
        QCOMPARE(printer.jobs, 0);
    }

    // A question that proposes "No" would leave the patient with the former dosage.
    void aNewDosageThatIsTypedIntoAHeldRenewalLeavesUnasked()
    {
        Desk desk;
        const MessageFolders folders(desk.clinic);
        desk.clinic.Run("UPDATE Presc SET AddressID = 7 WHERE DataRowID = 1251");
        const Answers held{mrYes};
        QVERIFY(Trigger(*desk.Open<TfrmPrescEdit>(Editor(1251)), "cbSend") && Trigger(*desk.active->GetActiveFrame(), "btnSave") && folders.SetSilent(true));
        static_cast<TZVPrescData *>(desk.active->GetParty()->FindModule(miPresc))->CopyList = {{DataRowID(1251)}};
        auto *const renewal = desk.Open<TfrmPrescEdit>("miPresc;mcNew;vsNew:-1:Renew");
        QVERIFY(Type(*renewal, "ComboAddress", "Apoteket Norr") && (renewal->findChild<QCheckBox *>("cbSend")->isChecked() || Trigger(*renewal, "cbSend")));
        QVERIFY(Trigger(*renewal, "btnSave"));
        SetNow(Now().AddMinutes(1));
        QVERIFY(!folders.Fetch().isEmpty() && folders.SetSilent(false));

        const DataRowID renewed = desk.Written().back().id;
        QVERIFY(GetSent(renewed).waitsFor && !GetSent(renewed).sentSince.isEmpty());
        auto *const editor = desk.Open<TfrmPrescEdit>(Editor(renewed.value));
        const Answers answers;
        QVERIFY(Type(*editor, "edtDosage", "1x1") && Trigger(*editor, "btnSave"));
        QCOMPARE(answers.texts, QStringList("Former prescriptions can still be dispensed: Kardprov 25 mg tablett (2024-06-15, Apoteket Norr, 1+0+1). A call to the pharmacy can stop that."));
        QCOMPARE(folders.Waiting(), 1);
    }

    // The patient could fetch it, too.
    void whoSendsACorrectionLaterHearsThatThePharmacyHasTheFormerPrescription()
    {
        for (const auto &[field, text] : {std::pair("edtDosage", "1x1"), {"edtStrength", "50 mg"}}) {
            Desk desk;
            const MessageFolders folders(desk.clinic);
            desk.clinic.Run("UPDATE Presc SET AddressID = 7 WHERE DataRowID = 1251");
            Answers answers{mrYes, mrYes, mrYes, mrYes, mrYes};
            const auto save = [&](QWidget &editor, bool sends) {
                return (editor.findChild<QCheckBox *>("cbSend")->isChecked() == sends || Trigger(editor, "cbSend")) && Trigger(editor, "btnSave")
                    && folders.Fetch().isEmpty() != sends;
            };
            QVERIFY(save(*desk.Open<TfrmPrescEdit>(Editor(1251)), true));
            static_cast<TZVPrescData *>(desk.active->GetParty()->FindModule(miPresc))->CopyList = {{DataRowID(1251)}};
            auto *const renewal = desk.Open<TfrmPrescEdit>("miPresc;mcNew;vsNew:-1:Renew");
            QVERIFY(Type(*renewal, "ComboAddress", "Apoteket Norr") && save(*renewal, true));
            const int renewed = desk.Written().back().id.value;
            auto *const editor = desk.Open<TfrmPrescEdit>(Editor(renewed));
            QVERIFY(Type(*editor, field, text) && save(*editor, false));
            answers.texts.clear();
            auto *const later = desk.Open<TfrmPrescEdit>(Editor(renewed));
            QVERIFY(field != QString("edtDosage") || Type(*later, field, "1x2"));           // maybe in a third one
            QVERIFY(save(*later, true));
            QVERIFY2(answers.texts.filter("can stop that") == QStringList("Former prescriptions can still be dispensed: Kardprov 25 mg tablett (2024-06-15, Apoteket Norr, 1+0+1). A call to the pharmacy can stop that."),
                     qPrintable(answers.texts.join('|')));
        }
    }

    // A call would stop the right one, also when the new one leaves while he reads that it waits.
    void whoRenewsADrugAsThePharmacyHasItIsNotSentToTheTelephone()
    {
        Desk desk;
        const MessageFolders folders(desk.clinic);
        desk.clinic.Run("UPDATE Presc SET AddressID = 7 WHERE DataRowID = 1251");
        TZVCommunicationSettings{.confOutBox = true}.Save();
        bool isFetched = true;
        QStringList told;
        const Answerer before = SetAnswerer([&](const Question &question) {
            if (question.text.contains("can stop that"))
                told << question.text;
            if (isFetched && question.text.startsWith("The message waits"))
                folders.Fetch();
            return question.buttons & mbYes ? mrYes : mrOk;
        });
        const auto restore = qScopeGuard([&] { SetAnswerer(before); });
        const auto sends = [](QWidget &editor) { return (editor.findChild<QCheckBox *>("cbSend")->isChecked() || Trigger(editor, "cbSend")) && Trigger(editor, "btnSave"); };
        QVERIFY(sends(*desk.Open<TfrmPrescEdit>(Editor(1251))));
        int drug = 1251, calls = 0;
        for (const auto &[dosage, isThere] : {std::pair("1x1", true), {"1x2", false}, {"1x1", false}}) {
            isFetched = isThere;
            static_cast<TZVPrescData *>(desk.active->GetParty()->FindModule(miPresc))->CopyList = {{DataRowID(drug)}};
            auto *const renewal = desk.Open<TfrmPrescEdit>("miPresc;mcNew;vsNew:-1:Renew");
            QVERIFY(Type(LineInFront(*renewal), "edtDosage", dosage) && Type(*renewal, "ComboAddress", "Apoteket Norr") && sends(*renewal));
            drug = desk.Written().back().id.value;
            QCOMPARE(told.size(), ++calls);
            QVERIFY(!told.last().contains(' ' + QString(dosage) + ')'));
            QCOMPARE(folders.Waiting(), int(!isThere));
        }
    }

    // The former one is taken again, and no pharmacy has it, or another than he takes.
    void whoDeletesADosageHearsWhatBecomesOfTheDrug()
    {
        const char *const isToSend = "Still to be sent, on the \"To send\" list of Anna Berg: Kardprov 25 mg tablett.";
        const char *const isGiven = "unless somebody has stopped that since.";
        for (const auto &[first, second, told] : {std::tuple("waits", "waits", isToSend), {"refused", "", isToSend}, {"there", "waits", isGiven},
                                                  {"there", "", isGiven}, {"there", "there", isGiven}}) {
            Desk desk;
            const MessageFolders folders(desk.clinic);
            desk.clinic.Run("UPDATE Presc SET AddressID = 7 WHERE DataRowID = 1251");
            Answers answers{mrYes, mrYes, mrYes};
            const auto send = [&](int drug, const char *becomes) {
                auto *const editor = desk.Open<TfrmPrescEdit>(Editor(drug));
                return (editor->findChild<QCheckBox *>("cbSend")->isChecked() || Trigger(*editor, "cbSend")) && Trigger(*editor, "btnSave")
                    && (becomes != QString("there") || !folders.Fetch().isEmpty());
            };
            QVERIFY(send(1251, first));
            if (first == QString("refused"))
                folders.Refuse();
            auto *const change = desk.Open<TfrmPrescDoseCh>(DoseChange(1251));
            QVERIFY(Type(*change, "edtDosage", "1x1") && Trigger(*change, "btnSave") && (!*second || send(desk.Written().back().id.value, second)));
            auto *const list = desk.Open<TfrmPrescOverView>(prescIntOverview);
            list->TreeList->SetSelectedRow(list->TreeList->FindRow(1, "Kardprov, 25 mg"));
            const Answers deleted{mrOk, mrOk};
            QVERIFY(Trigger(*list, "btnDelete") && !folders.Waiting());
            QVERIFY2(deleted.texts.size() == 2 + bool(*second) && deleted.texts.last().endsWith(told), qPrintable(deleted.texts.join('|')));
        }
    }

    // A drug that was stopped would be fetched all the same, or dispensed from the paper.
    void whoChangesARenewedDrugHearsWhatCanStillBeDispensed()
    {
        for (const auto &[isFetched, isSilent, told] :
             {std::tuple(true, false, "Former prescriptions can still be dispensed: Kardprov 25 mg tablett (2024-06-15, Apoteket Norr, 1+0+1). A call to the pharmacy can stop that.\r\nStill to be sent"),
              {true, true, "Former prescriptions can still be dispensed: Kardprov 25 mg tablett (2024-06-15, Apoteket Norr, 1+0+1). A call to the pharmacy can stop that.\r\n"
                           "The message folder does not answer. The prescription of Kardprov 25 mg tablett that waits there is called back as soon as it does"},
              {false, false, "If the prescription of Kardprov 25 mg tablett was printed, the paper can still be dispensed.\r\n"}}) {
            Desk desk;
            const MessageFolders folders(desk.clinic);
            desk.clinic.Run("UPDATE Presc SET AddressID = 7 WHERE DataRowID = 1251");
            const Answers answers{mrYes};
            QVERIFY(Trigger(*desk.Open<TfrmPrescEdit>(Editor(1251)), "cbSend") && Trigger(*desk.active->GetActiveFrame(), "btnSave"));
            QVERIFY(!isFetched || !folders.Fetch().isEmpty());
            static_cast<TZVPrescData *>(desk.active->GetParty()->FindModule(miPresc))->CopyList = {{DataRowID(1251)}};
            auto *const renewal = desk.Open<TfrmPrescEdit>("miPresc;mcNew;vsNew:-1:Renew");
            QVERIFY(Type(*renewal, "ComboAddress", "Apoteket Norr") && (renewal->findChild<QCheckBox *>("cbSend")->isChecked() || Trigger(*renewal, "cbSend")));
            QVERIFY(Trigger(*renewal, "btnSave") && folders.Waiting() == 1 && (!isSilent || folders.SetSilent(true)));
            QCOMPARE(answers.texts.filter("dispensed"), QStringList());            // in the same dosage
            auto *const change = desk.Open<TfrmPrescDoseCh>(DoseChange(desk.Written().back().id.value));
            QVERIFY(Type(*change, "edtDosage", "1x1") && Trigger(*change, "btnSave") && folders.Waiting() == isSilent);
            QVERIFY2(answers.texts.last().startsWith(told), qPrintable(answers.texts.join('|')));
        }
    }

    // Its list has no "New form/Copy", which would give the drug once more.
    void whoDeletesACopyThatThePharmacyHasIsLedToTheListThatAsks()
    {
        Desk desk;
        const MessageFolders folders(desk.clinic);
        desk.clinic.Run("UPDATE Presc SET AddressID = 7 WHERE DataRowID = 1252");
        Answers answers{mrYes, mrYes, mrYes, mrYes};
        const auto send = [](QWidget &editor) { return (editor.findChild<QCheckBox *>("cbSend")->isChecked() || Trigger(editor, "cbSend")) && Trigger(editor, "btnSave"); };
        QVERIFY(send(*desk.Open<TfrmPrescEdit>(Editor(1252))));
        folders.Refuse();
        auto *const change = desk.Open<TfrmPrescDoseCh>(DoseChange(1252));
        QVERIFY(Type(*change, "edtDosage", "1x1") && Trigger(*change, "btnSave"));
        static_cast<TZVPrescData *>(desk.active->GetParty()->FindModule(miPresc))->CopyList = {{desk.Written().back().id}};
        auto *const copy = desk.Open<TfrmPrescEdit>("miPresc;mcNew;vsNew:-1:Renew");
        QVERIFY(Type(*copy, "ComboAddress", "Apoteket Norr") && send(*copy) && !folders.Fetch().isEmpty());
        auto *const list = desk.Open<TfrmPrescOverView>(prescIntOverview);
        list->TreeList->SetSelectedRow(list->TreeList->FindRow(1, "Betaprov, 50 mg"));
        answers.texts.clear();
        QVERIFY(Trigger(*list, "btnDelete"));
        QCOMPARE(answers.texts.last(), "Former prescriptions can still be dispensed: Betaprov 50 mg tablett (2024-06-15, Apoteket Norr, deleted, 1x1). A call to the pharmacy can stop that.\r\n"
                                       "Still to be sent, on the \"To send\" list of Anna Berg: Betaprov 50 mg tablett.");
    }

    // The medication list has the new dosage, and the patient would go on fetching the former one.
    void whoGivesUpANewDosageHearsThatThePharmacyHasTheFormer()
    {
        const QString goesOn = "Former prescriptions can still be dispensed: Betaprov 50 mg tablett (2024-06-15, Apoteket Norr, 1+0+0). A call to the pharmacy can stop that.";
        enum Fate { IsRefused, Waits, WasNotSent };
        for (const auto &[isRenewed, fate, told] : {std::tuple(true, IsRefused, goesOn), {false, IsRefused, goesOn}, {true, WasNotSent, goesOn},
                                                    {false, Waits, "Nothing of this is sent: what still waited is called back.\r\n" + goesOn
                                                                       + "\r\nIf the prescription of Betaprov 50 mg tablett was printed, the paper can still be dispensed.\r\n"
                                                                         "No valid prescription of Betaprov 50 mg tablett in the present dosage is known."}}) {
            Desk desk;
            const MessageFolders folders(desk.clinic);
            desk.clinic.Run("UPDATE Presc SET AddressID = 7 WHERE DataRowID = 1252");
            Answers answers{mrYes, mrYes};
            const auto save = [&](QWidget &editor, bool sends) {
                return (editor.findChild<QCheckBox *>("cbSend")->isChecked() == sends || Trigger(editor, "cbSend")) && Trigger(editor, "btnSave");
            };
            QVERIFY(save(*desk.Open<TfrmPrescEdit>(Editor(1252)), true) && !folders.Fetch().isEmpty());
            if (isRenewed) {
                static_cast<TZVPrescData *>(desk.active->GetParty()->FindModule(miPresc))->CopyList = {{DataRowID(1252)}};
                auto *const renewal = desk.Open<TfrmPrescEdit>("miPresc;mcNew;vsNew:-1:Renew");
                QVERIFY(Type(LineInFront(*renewal), "edtDosage", "1+0+1") && Type(*renewal, "ComboAddress", "Apoteket Norr") && save(*renewal, fate != WasNotSent));
            } else {
                auto *const change = desk.Open<TfrmPrescDoseCh>(DoseChange(1252));
                QVERIFY(Type(*change, "edtDosage", "1+0+1") && Trigger(*change, "btnSave"));
                QVERIFY(save(*desk.Open<TfrmPrescEdit>(Editor(desk.Written().back().id.value)), true));
            }
            const DataRowID next = desk.Written().back().id;
            if (fate == IsRefused)
                folders.Refuse();
            else if (fate == WasNotSent)
                std::dynamic_pointer_cast<IDRMsgOut>(CoPresc::CreateRemote("localhost"))->SetToSend(FrameData()->ticket, next, "Not sent yet");
            auto *const editor = desk.Open<TfrmPrescEdit>(Editor(next.value));
            answers.texts.clear();
            QVERIFY(fate != WasNotSent || Type(LineInFront(*editor), "edtDosage", "1+1+1"));
            QVERIFY(editor->findChild<QCheckBox *>("cbSend")->isChecked() && save(*editor, false) && !GetSent(next).waitsFor && !folders.Waiting());
            QCOMPARE(answers.texts, QStringList(told));
        }
    }

    void whatOnlyWaitsIsNotSent()
    {
        CaseBooks desk({}, "siv");
        auto *const module = desk.Show(517).FindModule(miPresc);
        Answers answers;
        QVERIFY(!module->ProcessDataRow(DataRowID(1251)));
        QCOMPARE(answers.texts, QStringList{"Address missing"});
        desk.clinic.Run("UPDATE Presc SET AddressID = 7 WHERE DataRowID = 1251");
        QVERIFY(module->ProcessDataRow(DataRowID(1251)));
        QVERIFY(GetSent(DataRowID(1251)).waitsFor);

        // Who tries to send it from the list does not hide from the doctor that the pharmacy has a former dosage.
        const auto waits = [&] { return desk.clinic.Value("SELECT Description FROM ToSend WHERE DataRowID = 1251").toString(); };
        desk.clinic.Run("UPDATE ToSend SET Description = 'Previous version has been sent' WHERE DataRowID = 1251");
        const QueuedSending fromList{DataRowID(1251), desk.clinic.Value("SELECT LastVersion FROM DataRow WHERE DataRowID = 1251").toInt(), 0};
        QVERIFY(module->ProcessDataRow(DataRowID(1251)));
        QCOMPARE(waits(), "Previous version has been sent");
    }

    void warningsAndDiagnosesOfThePatient()
    {
        Desk desk;
        desk.Show(514);
        const auto diagnose = [&](const char *code) {
            desk.clinic.Add(rcDiagnosis, {{"Code", code}, {"Name", "Sjuk"}, {"DataDate", QVariant::fromValue(Today())}}, 514);
            desk.Tell(amDataRowNew, miDiagnose);
        };
        auto *const editor = desk.Open<TfrmPrescEdit>(newPrescInt);
        QVERIFY(Trigger(*editor, "btnNew"));
        QWidget &line = LineInFront(*editor);
        const QWidget *const button = line.findChild<QWidget *>("sbWarning");
        const TZVTreeListCell &listed = *editor->findChild<TZVTreeList *>("TreeListDrugArt")->GetCell(0, 0);
        for (const auto &[codes, warns] : {std::pair("N02,", false), {"N02,J01", true}, {"J01CA", false}, {"j01ce02", true}}) {
            QVERIFY(Type(line, "edtATCcode", codes));
            QCOMPARE(button->isVisible(), warns);
            QVERIFY(!warns || button->toolTip().contains("Penicillin"));
            QCOMPARE(listed.GetImageIndex() >= 0, warns);       // there it stays while the next drug is written
        }
        desk.clinic.Run("UPDATE DataRow SET Deleted = 1 WHERE DataRowID = 3002");
        desk.Tell(amDataRowDeleted, miWarning);
        QVERIFY(!button->isVisible() && listed.GetImageIndex() < 0);

        for (const auto &[category, shows] : {std::pair("P", false), {"A", true}}) {
            desk.clinic.Add(rcAttention, {{"Category", category}, {"ATCCode", "J01"}, {"Text", "Obs"}}, 514);
            desk.Tell(amDataRowNew, miAttention);
            QCOMPARE(line.findChild<QWidget *>("sbAttention")->isVisible(), shows);
            QCOMPARE(listed.GetImageIndex() >= 0, shows);
        }

        diagnose("J02");
        QCOMPARE(Shown(line, "EditDiagnosisCode"), "J02");
        auto *const known = line.findChild<DiagnosisCombo *>();
        QTest::keyClicks(known, "I20");                         // which he does not have
        QCOMPARE(Shown(line, "EditDiagnosisCode") + Shown(line, "EditDiagnosisText"), "");      // nor is the drug for the proposed one
        QVERIFY(Type(*known->parentWidget(), "ComboDiagnosis", "J02 - Sjuk"));
        QTest::keyClicks(known, "I20");
        QCOMPARE(Shown(line, "EditDiagnosisCode"), "J02");      // chosen by the user
        QVERIFY(Type(line, "EditDiagnosisCode", "J42"));
        QCOMPARE(Shown(line, "EditDiagnosisText"), "");         // not the name of J02
        QVERIFY(Type(line, "EditDiagnosisText", "Bronkit") && Type(line, "EditDiagnosisCode", "J40"));
        QCOMPARE(Shown(line, "EditDiagnosisText"), "Bronkit");
        QVERIFY(Type(line, "EditDiagnosisCode", "") && Type(line, "EditDiagnosisText", ""));
        desk.Tell(amDataRowUpdated, miDiagnose);        // a colleague writes at another desk
        QCOMPARE(Shown(line, "EditDiagnosisCode"), "");
        QVERIFY(Type(line, "EditDiagnosisCode", "R50"));
        desk.Tell(amDataRowUpdated, miDiagnose);
        QCOMPARE(Shown(line, "EditDiagnosisCode"), "R50");
        diagnose("J03");
        QVERIFY(Trigger(*editor, "btnNew"));
        QCOMPARE(Shown(LineInFront(*editor), "EditDiagnosisCode"), "");
        auto *const choice = LineInFront(*editor).findChild<DiagnosisCombo *>();
        while (choice->currentText() != "J02 - Sjuk" && choice->currentIndex() + 1 < choice->count())
            QTest::keyClick(choice, Qt::Key_Down);
        QTest::keyClick(choice, Qt::Key_Return);
        QCOMPARE(std::tuple(Shown(LineInFront(*editor), "EditDiagnosisCode"), choice->currentIndex()), std::tuple("J02", 0));
    }

    void aRenewedDrugKeepsItsForm()
    {
        Desk desk;          // the same strength and package, and first in the register
        desk.clinic.Run("UPDATE PrescRegItem SET PrescFormID = 2 WHERE Name = 'Kardprov'");
        desk.clinic.Run("INSERT INTO PrescRegItem (PrescItemID, PrescRegID, PrescFormID, Name, NameFold, Strength, Package, DrugID) "
                        "VALUES (1000, 1, 1, 'Kardprov', 'kardprov', '25 mg', '100 tabletter', 'D0')");
        static_cast<TZVPrescData *>(desk.active->GetParty()->FindModule(miPresc))->CopyList = {{DataRowID(1251)}};
        QWidget &renewal = *desk.Open<TfrmPrescEdit>("miPresc;mcNew;vsNew:-1:Renew");
        QCOMPARE(Shown(LineInFront(renewal), "cbForm"), "tablett");
        desk.clinic.Run("UPDATE Presc SET ShortForm = NULL WHERE DataRowID = 1251");        // so in older records
        static_cast<TZVPrescData *>(desk.active->GetParty()->FindModule(miPresc))->CopyList = {{DataRowID(1251)}};
        const Answers unexpected;
        desk.Open<TfrmPrescEdit>("miPresc;mcNew;vsNew:-1:Renew");
        QCOMPARE(unexpected.texts, QStringList());
    }

    void aRenewalStaysWithItsMaker()
    {
        Desk desk;          // the first in the register reads the same
        desk.clinic.Run("INSERT INTO PrescRegItem (PrescItemID, PrescRegID, PrescFormID, Name, NameFold, Strength, Package, DrugID, PackageID) "
                        "VALUES (1000, 1, 1, 'Kardprov', 'kardprov', '25 mg', '100 tabletter', 'D0', 'P0')");
        desk.clinic.Run("UPDATE Presc SET DrugID = 'D0', PackageID = 'P0' WHERE DataRowID = 1251");
        static_cast<TZVPrescData *>(desk.active->GetParty()->FindModule(miPresc))->CopyList = {{DataRowID(1251)}};
        auto *const renewal = desk.Open<TfrmPrescEdit>("miPresc;mcNew;vsNew:-1:Renew");
        const Answers answers{mrYes, mrYes};
        QVERIFY(Trigger(*renewal, "btnSave") && desk.Written().size() == 1);
        QCOMPARE(desk.Written()[0].drugID + desk.Written()[0].packageID, "D0P0");
    }

    void copiesGoToANewEditorOnly()
    {
        Desk desk;
        auto *const stored = desk.Open<TfrmPrescEdit>(Editor(1254));
        auto *const list = desk.Open<TfrmPrescOverView>(prescIntOverview);
        const auto renew = [&](const QStringList &names) {
            desk.Open<TfrmPrescOverView>(prescIntOverview);
            for (const QString &name : names)
                list->TreeList->GetRow(list->TreeList->FindRow(1, name))->SetChecked(true);
            Trigger(*list, "btnRenNew");
            return qobject_cast<TfrmPrescEdit *>(desk.active->GetActiveFrame());
        };
        Answers answers{mrNo, mrYes, mrNo};             // the last: the former ones stay
        auto *const editor = renew({"Kardprov, 25 mg", "Betaprov, 50 mg", "Dolprov, 500 mg"});
        QVERIFY(editor && editor != stored && qobject_cast<TZVPrescDrug *>(&LineInFront(*editor)));
        QCOMPARE(Names(editor->findChild<TZVTreeList *>("TreeListDrugArt")), "Kardprov 25 mg tablett|Dolprov 500 mg tablett");      // "No" is said of one drug
        QVERIFY(desk.Open<TfrmPrescDoseCh>(DoseChange(1251)));
        desk.clinic.Run("UPDATE DataRow SET Private = ? WHERE DataRowID = ?", {true, 1254});
        QCOMPARE(renew({"Betaprov, 50 mg", "Tensprov, 10 mg"}), editor);
        QVERIFY(Trigger(*editor, "btnSave"));
        const auto copies = desk.Written();
        QCOMPARE(copies.size(), 4u);
        QVERIFY(std::ranges::all_of(copies, [](const PrescInt &copy) { return copy.isPrivate == (copy.name == "Tensprov"); }));
        QCOMPARE(std::tuple(copies[0].comment, copies[0].diagnoseCode, copies[0].packageNum, copies[0].reimbursment), std::tuple("", "I10", 2, 75));
        QCOMPARE(std::tuple(copies[2].package, copies[3].startDate, copies[3].endDate), std::tuple("98 tabletter", today, QDate()));
        QVERIFY(!stored->HasUnsavedChanges());

        desk.Show(514);
        for (const QString &command : {Editor(1251), DoseChange(1251)})
            QVERIFY_THROWS_EXCEPTION(Error, desk.Open<TZVFrame>(command));
    }

    void aFormerDosageIsCorrectedOnlyOnPurpose()
    {
        Desk desk;
        QWidget &change = *desk.Open<TfrmPrescDoseCh>(DoseChange(1252));
        QVERIFY(Type(change, "memDosage", "2 tabletter") && Trigger(change, "btnSave"));
        const Answers answers{mrNo, mrYes};
        QWidget &former = *desk.Open<TfrmPrescEdit>(Editor(1252));          // from a view that was left open
        QVERIFY(Type(LineInFront(former), "memDosage", "4 tabletter") && Trigger(former, "btnSave"));
        QVERIFY2(answers.texts.value(0).contains("has been replaced") && Stored(1252).dosage != "4 tabletter", qPrintable(answers.texts.join('|')));
        QVERIFY(Trigger(former, "btnSave") && answers.texts.size() == 2);
        QCOMPARE(Stored(1252).dosage, "4 tabletter");
    }

    void aDrugStoppedAtAnotherDeskIsRenewedOnlyOnPurpose()
    {
        Desk desk;
        auto *const list = desk.Open<TfrmPrescOverView>(prescIntOverview);
        list->TreeList->SetSelectedRow(list->TreeList->FindRow(1, "Kardprov, 25 mg"));
        Ask(&IPresc::CancelPrescription, DataRowID(1251), 1, UserID(12), Now(), "Hosta");
        const Answers answers{mrNo, mrYes};
        for (const QString kept : {"", "Kardprov 25 mg tablett"}) {
            desk.active->ShowFrame(list);               // not from the menu, which would read it again
            QVERIFY(Trigger(*list, "btnRenNew"));
            QCOMPARE(Names(desk.active->GetActiveFrame()->findChild<TZVTreeList *>("TreeListDrugArt")), kept);
        }
        QVERIFY(answers.texts.size() == 2 && answers.texts[0].startsWith("Kardprov 25 mg tablett is not on the medication list"));

        QWidget &entry = *desk.Open<TfrmPrescEdit>(Editor(1252)), &change = *desk.Open<TfrmPrescDoseCh>(DoseChange(1252));
        QVERIFY(Type(change, "memDosage", "2 tabletter") && Trigger(change, "btnSave"));
        QVERIFY(Type(LineInFront(entry), "memDosage", "3 tabletter") && Trigger(entry, "btnSave"));
        QVERIFY(answers.texts.last().contains("has been changed since the list was read") && Stored(1252).dosage != "3 tabletter");

        desk.Open<TfrmPrescOverView>(prescIntOverview);
        list->TreeList->SetSelectedRow(list->TreeList->FindRow(1, "Tensprov, 10 mg"));
        Ask(&IPresc::CancelPrescription, DataRowID(1254), 1, UserID(12), Now(), "Hosta");
        QVERIFY(Trigger(*list, "btnEdit") && desk.active->GetActiveFrame() == list);        // the editor would not show it
        const TestPrinter printer;
        auto *const stopped = desk.Open<TfrmPrescEdit>(Editor(1254));
        stopped->Print();
        QVERIFY(!printer.jobs && answers.texts.last().startsWith("Tensprov 10 mg tablett is not on the medication list"));

        // Or while it is being renewed.
        const DataRowID drug = desk.clinic.Add(160, {{"Name", "Lipiprov"}, {"Strength", "20 mg"}, {"Dosage", "1 tablett"}}, 517);
        static_cast<TZVPrescData *>(desk.active->GetParty()->FindModule(miPresc))->CopyList = {{drug}};
        auto *const renewal = desk.Open<TfrmPrescEdit>("miPresc;mcNew;vsNew:-1:Renew");
        Ask(&IPresc::CancelPrescription, drug, 1, UserID(12), Now(), "Hosta");
        const int written = int(desk.Written().size());
        const Answers again{mrNo, mrNo, mrYes};
        renewal->Print();
        FocusLine(*renewal, 0);
        QVERIFY(!printer.jobs && !renewal->Save() && int(desk.Written().size()) == written);
        QCOMPARE(renewal->findChild<TZVTreeList *>("TreeListDrugArt")->GetSelectedRow(), 1);        // "Delete" is for the stopped one
        QVERIFY(again.texts.size() == 2 && again.texts[1].startsWith("Lipiprov 20 mg is not on the medication list"));
        QVERIFY2(renewal->Save(), qPrintable(again.texts.join('|')));
        QCOMPARE(std::tuple(int(desk.Written().size()), again.texts.size()), std::tuple(written + 2, 3));       // with Kardprov
    }

    void aFormerDosageThatIsPrescribedAgainTakesThePlaceOfTheNewOne()
    {
        Desk desk;
        const DataRowID drug = desk.clinic.Add(160, {{"Name", "Lipiprov"}, {"Strength", "20 mg"}, {"Dosage", "1 tablett"}}, 517);
        for (const char *const dosage : {"2 tabletter", "3 tabletter"})
            QVERIFY(Type(*desk.Open<TfrmPrescDoseCh>(DoseChange(desk.Written().back().id.value)), "memDosage", dosage)
                    && Trigger(*desk.active->GetActiveFrame(), "btnSave"));
        const Answers answers{mrYes, mrYes};
        static_cast<TZVPrescData *>(desk.active->GetParty()->FindModule(miPresc))->CopyList = {{drug}};
        QVERIFY(desk.Open<TfrmPrescEdit>("miPresc;mcNew;vsNew:-1:Renew")->Save());
        QVERIFY2(answers.texts.size() == 2 && answers.texts[1].contains("Lipiprov 20 mg, 3 tabletter"), qPrintable(answers.texts.join('|')));
        auto written = desk.Written();
        std::erase_if(written, IsFormer);
        QVERIFY(written.size() == 1 && written[0].dosage == "1 tablett");
    }

    void aRenewalTakesThePlaceOfADosageThatWasChangedMeanwhile()
    {
        Desk desk;
        const DataRowID drug = desk.clinic.Add(160, {{"Name", "Lipiprov"}, {"Strength", "20 mg"}, {"Dosage", "1 tablett"}}, 517);
        static_cast<TZVPrescData *>(desk.active->GetParty()->FindModule(miPresc))->CopyList = {{drug}};
        auto *const renewal = desk.Open<TfrmPrescEdit>("miPresc;mcNew;vsNew:-1:Renew");
        QWidget &change = *desk.Open<TfrmPrescDoseCh>(DoseChange(drug.value));
        QVERIFY(Type(change, "memDosage", "2 tabletter") && Trigger(change, "btnSave"));
        const Answers answers{mrYes, mrYes};
        QVERIFY(renewal->Save());
        auto written = desk.Written();
        std::erase_if(written, IsFormer);
        QVERIFY2(written.size() == 1 && written[0].dosage == "1 tablett" && answers.texts[1].contains("2 tabletter"), qPrintable(answers.texts.join('|')));
    }

    // The patient would take both.
    void aRenewalTakesThePlaceOfTheDosageThatIsTakenAgain()
    {
        Desk desk;
        const DataRowID drug = desk.clinic.Add(160, {{"Name", "Lipiprov"}, {"Strength", "20 mg"}, {"Dosage", "1 tablett"}}, 517);
        QVERIFY(Type(*desk.Open<TfrmPrescDoseCh>(DoseChange(drug.value)), "memDosage", "2 tabletter") && Trigger(*desk.active->GetActiveFrame(), "btnSave"));
        const DataRowID changed = desk.Written().back().id;
        static_cast<TZVPrescData *>(desk.active->GetParty()->FindModule(miPresc))->CopyList = {{changed}};
        auto *const renewal = desk.Open<TfrmPrescEdit>("miPresc;mcNew;vsNew:-1:Renew");
        Recordset deleted = Ask(&IPresc::GetPrescription, changed);
        DeleteAllRecords(deleted);
        Ask(&IPresc::SavePrescription, deleted);
        const Answers answers{mrYes, mrYes};
        QVERIFY(renewal->Save());
        auto written = desk.Written();
        std::erase_if(written, IsFormer);
        QVERIFY2(written.size() == 1 && written[0].dosage == "2 tabletter" && answers.texts.value(1).contains("1 tablett"), qPrintable(answers.texts.join('|')));
    }

    void aSecondRenewalInTheNewDosageIsNotLost()
    {
        for (const bool isCorrected : {false, true}) {
            Desk desk;
            auto &toCopy = static_cast<TZVPrescData *>(desk.active->GetParty()->FindModule(miPresc))->CopyList;
            toCopy = {{desk.clinic.Add(160, {{"Name", "Lipiprov"}, {"Strength", "20 mg"}, {"Dosage", "1 tablett"}, {"AddressID", 7}}, 517)}};
            auto *const renewal = desk.Open<TfrmPrescEdit>("miPresc;mcNew;vsNew:-1:Renew");
            QWidget &change = *desk.Open<TfrmPrescDoseCh>(DoseChange(desk.Written()[0].id.value));
            QVERIFY(Type(change, "memDosage", "2 tabletter") && Trigger(change, "btnSave"));
            desk.clinic.Run("UPDATE Presc SET AddressID = NULL WHERE DataRowID = ?", {desk.Written()[1].id.value});       // it went to no pharmacy
            toCopy = {{desk.Written()[1].id}};
            QCOMPARE(desk.Open<TfrmPrescEdit>("miPresc;mcNew;vsNew:-1:Renew"), renewal);
            QVERIFY(!isCorrected || Type(LineInFront(*renewal), "memDosage", "1 tablett"));
            const Answers answers{mrYes, mrYes, mrYes};
            QVERIFY(renewal->Save());
            auto written = desk.Written();
            std::erase_if(written, IsFormer);
            const bool isAsked = answers.texts.last().startsWith("The same drug stands here twice");
            QVERIFY2(written.size() == (isCorrected ? 1 : 2) && isAsked != isCorrected, qPrintable(answers.texts.join('|')));
        }
    }

    void aDrugRenewedTwiceTakesThePlaceOfTheFormerOnce()
    {
        for (const bool ends : {true, false}) {         // who has said that the other dosage comes beside it is not asked that again
            Desk desk;
            const DataRowID drug = desk.clinic.Add(160, {{"Name", "Lipiprov"}, {"Strength", "20 mg"}, {"Dosage", "1 tablett"}}, 517);
            static_cast<TZVPrescData *>(desk.active->GetParty()->FindModule(miPresc))->CopyList = {{drug}, {drug}};
            auto *const renewal = desk.Open<TfrmPrescEdit>("miPresc;mcNew;vsNew:-1:Renew");
            QVERIFY(Type(LineInFront(*renewal), "memDosage", "2 tabletter"));
            const Answers answers{ends ? mrYes : mrNo, mrNo, mrYes, mrYes};
            QVERIFY(!ends || (!renewal->Save() && desk.Written().size() == 1));
            QVERIFY(renewal->Save());
            QVERIFY2(answers.texts.size() == (ends ? 4 : 1) && (!ends || answers.texts[3].contains("2 tabletter")), qPrintable(answers.texts.join('|')));
            const auto written = desk.Written();
            QVERIFY(written.size() == 3 && IsFormer(written[0]) && !IsFormer(written[1]) && !IsFormer(written[2]));
        }
    }

    void whatIsTypedIntoASecondRenewalOfADrugIsNotLost()
    {
        for (const auto &[field, text] : {std::pair("memComment", ""), {"memComment", "Efter mat"}, {"edtStrength", "40 mg"}, {"edtPackage", "30 tabletter"}}) {
            Desk desk;
            const DataRowID drug = desk.clinic.Add(160, {{"Name", "Lipiprov"}, {"Strength", "20 mg"}, {"Dosage", "1 tablett"}, {"Package", "98 tabletter"}}, 517);
            static_cast<TZVPrescData *>(desk.active->GetParty()->FindModule(miPresc))->CopyList = {{drug}, {drug}};
            auto *const renewal = desk.Open<TfrmPrescEdit>("miPresc;mcNew;vsNew:-1:Renew");
            const bool isOther = field == QString("edtStrength");
            const Answers answers{mrYes, mrYes};
            QVERIFY(Type(LineInFront(*renewal), field, text) && renewal->Save());
            QCOMPARE(answers.texts.filter("On the medication list").join('|'),
                     isOther ? "On the medication list stands already:\r\nLipiprov 20 mg, 1 tablett\r\nDoes the new prescription take its place?" : "");
            auto written = desk.Written();
            std::erase_if(written, IsFormer);
            const PrescInt &last = written.back();
            QVERIFY(QStringList({last.comment, last.strength, last.package, ""}).contains(text));
            QVERIFY2(written.size() == (*text ? 2 : 1) && answers.texts.size() == int(written.size()) - !isOther, qPrintable(answers.texts.join('|')));
        }
    }

    // He takes the former one again: whoever prescribed the drug anew would give it twice.
    void aDosageDeletedAtAnotherDeskHasBeenChanged()
    {
        Desk desk;
        Answers answers{mrOk, mrOk, mrOk, mrOk};
        auto *const change = desk.Open<TfrmPrescDoseCh>(DoseChange(1252));
        QVERIFY(Type(*change, "memDosage", "2 tabletter") && Trigger(*change, "btnSave"));
        const DataRowID next = desk.Written().back().id;
        auto *const list = desk.Open<TfrmPrescOverView>(prescIntOverview);
        list->Refresh();
        list->TreeList->SetSelectedRow(list->TreeList->FindRow(1, "Betaprov, 50 mg"));
        auto *const editor = desk.Open<TfrmPrescEdit>(Editor(next.value));
        QVERIFY(Type(LineInFront(*editor), "memDosage", "3 tabletter"));
        desk.clinic.Run("UPDATE DataRow SET Deleted = 1 WHERE DataRowID = ?", {next});
        answers.texts.clear();
        SetErrorHandler([&](QObject *, std::exception_ptr error) {
            try {
                std::rethrow_exception(error);
            } catch (const Error &refusal) {
                answers.texts << refusal.Text();
            }
        });
        const auto end = qScopeGuard([] { SetErrorHandler({}); });
        QVERIFY(Trigger(*list, "btnDoseCh") && Trigger(*editor, "btnSave"));
        QCOMPARE(answers.texts, QStringList({"This dosage of Betaprov, 50 mg has been deleted since the list was read.",
                                             "Betaprov 50 mg tablett has been changed since the list was read. Choose it again."}));
    }

    void aDrugCorrectedOrDeletedAtAnotherDeskIsRenewedOnlyOnPurpose()
    {
        const auto refuses = [](const std::function<void(Recordset &former)> &change, const QString &typed = "1 tablett") {
            Desk desk;
            const DataRowID drug = desk.clinic.Add(160, {{"Name", "Lipiprov"}, {"Strength", "20 mg"}, {"Dosage", "1 tablett"}}, 517);
            static_cast<TZVPrescData *>(desk.active->GetParty()->FindModule(miPresc))->CopyList = {{drug}};
            auto *const renewal = desk.Open<TfrmPrescEdit>("miPresc;mcNew;vsNew:-1:Renew");
            Recordset former = Ask(&IPresc::GetPrescription, drug);
            change(former);
            Ask(&IPresc::SavePrescription, former);
            const Answers answers{mrNo};
            Type(LineInFront(*renewal), "memDosage", typed);
            return !renewal->Save() && answers.texts.value(0).startsWith("Lipiprov 20 mg is not on the medication list");
        };
        QVERIFY(refuses([](Recordset &former) { former.Delete(); }));
        const auto correct = [](Recordset &former) { former.Set("Dosage", "1/2 tablett"), former.Post(); };
        QVERIFY(refuses(correct) && !refuses(correct, "1/2 tablett"));
        QVERIFY(!refuses([](Recordset &former) { former.Set("Comment", "Med mat"), former.Post(); }));

        Desk desk;
        const DataRowID drug = desk.clinic.Add(160, {{"Name", "Lipiprov"}, {"Strength", "20 mg"}, {"Dosage", "1 tablett"}}, 517);
        static_cast<TZVPrescData *>(desk.active->GetParty()->FindModule(miPresc))->CopyList = {{drug}};
        auto *const renewal = desk.Open<TfrmPrescEdit>("miPresc;mcNew;vsNew:-1:Renew");
        desk.clinic.Run("UPDATE DataRow SET UnitID = 4, OwnerID = 15, Private = 1 WHERE DataRowID = ?", {drug});       // another unit keeps it to itself
        const Answers answers{mrNo, mrYes};
        QVERIFY(!renewal->Save() && renewal->Save() && answers.texts.size() == 2);
    }

    void templates()
    {
        Desk desk;
        auto *const editor = desk.Open<TfrmPrescEdit>(newPrescInt);
        Answers answers{mrYes, mrYes, mrYes};
        QVERIFY(ChooseTemplate(*editor, "Mina", "Hudprov") && ChooseTemplate(*editor, "Allmänna", "Dolprov, stor förpackning"));
        QCOMPARE(answers.texts, QStringList{"Template not found in register. Continue as free ordination?"});
        QVERIFY(Type(LineInFront(*editor), "edtDosage", "2x2"));
        AnswerDialog([](QWidget &dialog) {
            auto *const folders = dialog.findChild<TZVTreeList *>("TreeListFolder");
            folders->SetSelectedRow(folders->FindRow(0, "Mina"));
            AnswerDialog([](QWidget &name) { Type(name, "edtName", "Värk") && Trigger(name, "btnOK"); });
            Trigger(dialog, "tbSaveItem");
            Trigger(dialog, "btnClose");
        });
        emit LineInFront(*editor).findChild<QLabel *>("lblAddDrugTemplate")->linkActivated({});
        desk.clinic.Run("UPDATE PrescRegItem SET Package = '100 tabletter' WHERE PackageID = 'P2003'");        // another maker's, and first in the register
        QVERIFY(ChooseTemplate(*editor, "Mina", "Värk"));
        Number(LineInFront(*editor), "SpinEditPeriod").setValue(2);
        QVERIFY(Type(LineInFront(*editor), "cmbPeriod", "Months"));
        emit LineInFront(*editor).findChild<QLabel *>("lblUpdateDrugTemplate")->linkActivated({});
        QCOMPARE(desk.clinic.Value("SELECT TreatmentPeriod FROM PrescTemplateItem WHERE Name = 'Värk'").toInt(), 60);
        QVERIFY(Type(LineInFront(*editor), "CalendarFrom", ""));         // the length is grey: this treatment has no end
        emit LineInFront(*editor).findChild<QLabel *>("lblUpdateDrugTemplate")->linkActivated({});
        QCOMPARE(desk.clinic.Value("SELECT TreatmentPeriod FROM PrescTemplateItem WHERE Name = 'Värk'").toInt(), 0);

        QVERIFY(Trigger(*editor, "btnSave"));
        const auto drugs = desk.Written();
        QCOMPARE(std::tuple(drugs.at(0).name, drugs[0].prescRegID, drugs[0].drugID, drugs[0].endDate), std::tuple("Hudprov", 0, "", today.addDays(13)));
        QCOMPARE((QStringList{drugs.at(2).form, drugs[2].shortForm, drugs[2].packageID, drugs[2].dosage}.join('|')),
                 "tablett|tabl|P2004|2 tabletter 2 gånger om dagen when necessary");
    }

    void aNewListTakesDraggedTemplates_data()
    {
        QTest::addColumn<QString>("command");
        QTest::newRow("private") << "miNewPrivateList";
        QTest::newRow("common") << "miNewCommonList";
    }
    void aNewListTakesDraggedTemplates()
    {
        QFETCH(QString, command);
        Desk desk;
        TZVFormManageTemplateInt dialog(&desk.window);
        dialog.show();
        auto *const folders = dialog.findChild<TZVTreeList *>("TreeListFolder"), *const items = dialog.findChild<TZVTreeList *>("TreeListItem");
        AnswerDialog([](QWidget &question) { static_cast<QDialog &>(question).accept(); });
        QVERIFY(dialog.findChild<QAction *>(command)->isEnabled());
        dialog.findChild<QAction *>(command)->trigger();
        folders->SetSelectedRow(folders->FindRow(0, "Mina"));
        items->SubTreeList->selectAll();
        bool allow = true;
        emit items->SubTreeList->StartDrag(allow);
        emit folders->SubTreeList->DragDrop(nullptr, folders->GetRow(folders->FindRow(0, "New template list")));
        QCOMPARE(Names(items), "");
        folders->SetSelectedRow(folders->FindRow(0, "New template list"));
        QCOMPARE(Names(items), "Kardprov|Hudprov");
    }
};

TEST_CLASS(TestPrescIntWriting)
#include "prescintwriting.moc"
