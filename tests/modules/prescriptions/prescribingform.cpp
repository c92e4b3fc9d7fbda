#include "controls/lists/rowmodel.h"
#include "controls/richtext/richview.h"
#include "core/base/clinicclock.h"
#include "core/facade/communication.h"
#include "core/facade/prescriptions/prescsvwatch.h"
#include "frames/drugnews.h"
#include "frames/web/webview.h"
#include "framework/errors.h"
#include "modules/prescriptions/classmark.h"
#include "modules/prescriptions/password.h"
#include "modules/prescriptions/swedish/prescription_dosech.h"
#include "modules/prescriptions/swedish/prescription_overview.h"
#include "modules/prescriptions/swedish/prescwatch.h"
#include "modules/record/sending.h"
#include "tests/support/messagefolders.h"
#include "tests/support/prescriber.h"
#include "tests/support/print/testprinter.h"
#include "tests/support/recordlistener.h"
#include "tests/support/run/run.h"

namespace {
// May send to a pharmacy, and is not asked for the password.
struct SendingPrescriber : Prescriber {
    SendingPrescriber()
    {
        clinic.Run("UPDATE PrescSetting SET PasswordRequired = ?", {false});
        Set(&TZVPrescriptionSettings::prescriberType, QString("LAK"));
    }
    // As a colleague, what the newest form says.
    DataRowID WriteAgain(const char *deliveryType)
    {
        const IPrescSV::Form former = Form();
        auto [head, lines, packages] = Ask(&IPrescSV::NewPrescriptionForm);
        head.Append();
        CopyFieldValues(head, former[0], {"PatientID", "UnitID", "JournalTypeID", "OwnedBy", "DataDate", "AddressID"});
        head.Set("DeliveryType", deliveryType);
        lines.Append();
        CopyFieldValues(lines, former[1], {"SortOrder", "PrescDataRowID", "DrugID", "Name", "Strength", "Form", "Dosage"});
        packages.Append();
        CopyFieldValues(packages, former[2], {"SortOrder", "ArticleNo", "Package", "Quantity", "NplPackID"});
        return Ask(&IPrescSV::SavePrescriptionForm, head, lines, packages);
    }
};

Amount Cost(QWidget &form) { return ReadAmount(form.findChild<QLineEdit *>("cxCurrencyAmount")->text()).value(); }

QString Mark(QWidget &form, const char *name)
{
    const auto *const mark = PageInFront(form).findChild<ClassMark *>(name);
    return mark->isHidden() ? QString() : mark->text() + (mark->GetLevel() == ClassMark::Danger ? " red" : mark->GetLevel() == ClassMark::Caution ? " yellow" : "");
}

QStringList Classes(QWidget &form)
{
    QStringList classes;
    for (const QRegularExpressionMatch &match : QRegularExpression("\\b[A-D]\\d\\b").globalMatch(form.findChild<TRichView *>("rvInter")->toPlainText()))
        classes << match.captured();
    return classes;
}

bool Send(QWidget &form)
{
    AnswerDialog([](QWidget &dialog) {
        if (!Type(dialog, "cmbReciver", "Apoteket Norr") || !Trigger(dialog, "btnOK"))
            dialog.close();
    });
    return Trigger(form, "btnSave");
}
}

class TestPrescribingForm : public QObject {
    Q_OBJECT

private slots:
    void initTestCase()
    {
        RegisterModuleDataClass<TZVPrescriptionData>();
        RegisterModuleDataClass<TZVPrescWatchData>();
    }

    void noStrengthIsCutOnASmallScreen()
    {
        Prescriber desk;
        QWidget &form = *desk.New();
        QVERIFY(Trigger(form, "miFreeDrug") && HasRoomForItsStrength(form));
        QVERIFY(Trigger(form, "cbSpecialDrug") && IsWhole(form));
    }

    // The second name is mistyped.
    void aDrugThatWasSearchedForIsNotMissingUnheard()
    {
        Prescriber desk;
        QWidget &form = *desk.New("Telephone prescription");
        QVERIFY(Prescribe(form, "dol", 1) && SearchDrug(form, "warprvo"));
        const Answers no{mrNo};
        QVERIFY(Trigger(form, "btnSave"));
        QCOMPARE(no.texts, QStringList("Nothing was chosen in the search.\r\nDo you want to save all the same?"));
    }

    void ofTwoStrengthsNoneIsTakenUnread()
    {
        Prescriber desk;
        QWidget &form = *desk.New();
        auto *const found = form.findChild<TZVTreeList *>("cxTreeList");
        for (int search = 0; search < 2; ++search) {
            QVERIFY(SearchDrug(form, "febri") && !Trigger(form, "btnPrescribe"));
            QTest::keyClick(found->SubTreeList, Qt::Key_Down);
            QCOMPARE(found->GetSelectedRow(), 0);
            QTest::keyClick(found->SubTreeList, Qt::Key_Down);
            QCOMPARE(found->GetSelectedRow(), 1);
        }
    }

    // The drug service did not answer when the first drug was taken. Who writes on without looking up is still in the list.
    void noDrugIsTakenWhenAnotherNameIsTyped()
    {
        Prescriber desk;
        QWidget &form = *desk.New();
        QVERIFY(SearchDrug(form, "dolprov"));
        auto *const found = form.findChild<TZVTreeList *>("cxTreeList")->SubTreeList;
        QTest::keyClicks(found, "warprov");
        for (int press = 0; press < 2; ++press)
            QTest::keyClick(found, Qt::Key_Return);
        QVERIFY(SearchDrug(form, "dolprov") && Type(form, "SearchTextDrug", "warprov") && !Trigger(form, "btnPrescribe"));
        QCOMPARE(form.findChild<TZVTreeList *>("TreeListDrugArt")->GetRowCount(), 0);
    }

    void aDrugIsFoundPrescribedAndStored()
    {
        Prescriber desk;
        QWidget &form = *desk.New("Telephone prescription");
        QVERIFY(!SearchDrug(form, "do "));
        QVERIFY(SearchDrug(form, "N02"));
        QCOMPARE(Texts(form, "cxTreeList", 0), (QStringList{"Barnprov", "Dolprov", "Febriprov", "Febriprov", "Morprov"}));
        form.findChild<TZVTreeList *>("cxTreeList")->SelectFirstRow();
        QVERIFY(Trigger(form, "miForm") && Trigger(form, "btnInterCh"));
        QCOMPARE(Texts(form, "cxTreeList", 0), QStringList{"Barnprov"});
        QVERIFY(Prescribe(form, "dol ", 1));
        QCOMPARE(Texts(form, "cxTreeList", 1), (QStringList{"500 mg", "20 st", "2x30 st"}));
        QCOMPARE(Cost(form), Amount(60));
        QCOMPARE(Mark(form, "sbInter"), "D3 red");
        QVERIFY(TypeInLine(form, "edtDosage", "1+0+2\n") && Trigger(form, "cbNecessary"));
        QCOMPARE(TextOf(form, "memDosage"), "1 tablett morgon  2 tabletter kväll when necessary");
        QVERIFY(Trigger(form, "cbCalculatePeriod"));
        QCOMPARE(TextOf(form, "CalendarTo"), ShownText(QDate(2024, 7, 15)));        // 60 tablets are 30 daily doses
        QVERIFY(Type(form, "SpinEditRepeat", "3") && Type(form, "SpinEditRepeatInter", "7") && Type(form, "cmbInterval", "months"));
        QCOMPARE(TextOf(form, "CalendarTo"), ShownText(QDate(2024, 9, 13)));        // and so three times
        const QString from = TextOf(form, "CalendarFrom");
        QVERIFY(Type(form, "CalendarFrom", ShownText(QDate(2024, 7, 1))));
        QCOMPARE(TextOf(form, "CalendarTo"), ShownText(QDate(2024, 9, 29)));
        QVERIFY(Type(form, "CalendarFrom", from) && Trigger(form, "cbCalculatePeriod") && TextOf(form, "CalendarTo").isEmpty());
        // What is typed stays, also the day that was calculated before.
        QVERIFY(Type(form, "CalendarTo", ShownText(QDate(2024, 9, 13))) && Type(form, "SpinEditRepeat", "2") && Type(form, "SpinEditRepeat", "3"));
        QCOMPARE(TextOf(form, "CalendarTo"), ShownText(QDate(2024, 9, 13)));
        QVERIFY(Type(form, "CalendarTo", ShownText(QDate(2024, 6, 22))) && Trigger(form, "cbCalculatePeriod") && Trigger(form, "cbCalculatePeriod"));
        QCOMPARE(TextOf(form, "CalendarTo"), ShownText(QDate(2024, 6, 22)));        // the tick was only tried
        QVERIFY(Type(form, "CalendarTo", ""));
        const Answers answers;
        QVERIFY(Trigger(form, "btnSave"));
        QCOMPARE(answers.texts, QStringList{"Dispense-interval exceeds one year."});
        QCOMPARE(desk.Count("PrescSV"), 3);

        // Neither the short dosage nor the cell is left before the button is pressed.
        QVERIFY(Type(form, "SpinEditRepeatInter", "6") && TypeInLine(form, "edtDosage", "½+0+1") && TypeQuantity(form, 0, "2"));
        QVERIFY(Trigger(form, "btnSign"));
        const auto [head, lines, packages] = desk.Form();
        const auto entry = FromRow<PrescEntry>(desk.Entry());
        const auto line = FromRow<PrescFormLine>(lines);
        QCOMPARE(entry.dosage, "½ tablett morgon  1 tablett kväll when necessary");
        QVERIFY(entry.patientID == PatientID(516) && entry.atcCode == "N02BE01" && entry.whenNecessary && entry.signedBy);
        QVERIFY(line.entry == entry.id && line.iteration == 3 && line.iterationInterval == 6 && line.iterationIntervalPeriod == "M");
        QCOMPARE(line.validPeriod, QDate(2025, 6, 15));
        QVERIFY(head.Text("DeliveryType") == "T" && head.Int("AddressID") == 7 && head.Int("SignedBy"));
        QCOMPARE(Texts(packages, "Package") + Texts(packages, "Quantity"), (QStringList{"20 st", "2x30 st", "2", "1"}));

        // What is changed after the call has to be telephoned again.
        desk.clinic.Run("UPDATE PrescSVForm SET Done = ?", {true});
        QWidget &again = *desk.Edit(desk.Newest("PrescSVForm"));
        QVERIFY(TypeInLine(again, "edtDosage", "1+0+1") && Trigger(again, "btnSave") && !desk.Form()[0].Bool("Done"));
    }

    void whatIsOnlyForTheListDoesNotStandOnTheForm()
    {
        Prescriber desk;
        QWidget &form = *desk.New("Telephone prescription");
        for (const char *const drug : {"dol", "lipi", "mag"})
            QVERIFY(Prescribe(form, drug) && TypeInLine(form, "edtDosage", "1x1") && (*drug != 'l' || Trigger(PageInFront(form), "cbPrescForm")));
        const int before = desk.Count("PrescSV");
        QVERIFY(Trigger(form, "btnSave") && desk.Count("PrescSV") == before + 3);
        QCOMPARE(Texts(desk.Form()[1], "Name"), (QStringList{"Dolprov", "Magprov"}));
        QCOMPARE(Texts(form, "TreeListDrugArt", 0), (QStringList{"Dolprov 500 mg Tablett", "Magprov 20 mg Kapsel, hård"}));        // saving again would put it there
    }

    // Without its form no pharmacy has the drug; with one that was not wanted the patient can fetch it a second time.
    void aWrongTickAtExternalLeavesTheFormAsItWas()
    {
        for (const bool isWanted : {true, false}) {
            Prescriber desk;
            QWidget &form = *desk.New();
            const int before = desk.Count("PrescSVForm");
            QVERIFY(Prescribe(form, "Dolprov") && (isWanted || Trigger(form, "cbPrescForm")));
            QVERIFY(Trigger(form, "cbExternal") && Trigger(form, "cbExternal") && Trigger(form, "btnSave"));
            QCOMPARE(desk.Count("PrescSVForm") - before, int(isWanted));
        }
    }

    // "None" took the place of the message, and the patient found nothing at the pharmacy.
    void whatIsRenewedBesideAFreeTextDrugGetsToThePatientOnPaper()
    {
        Prescriber desk;
        QWidget &form = *desk.New("Telephone prescription");
        QVERIFY(Trigger(form, "miFreeDrug") && Type(form, "edtName", "Salva") && Prescribe(form, "Dolprov") && TypeInLine(form, "edtDosage", "1x1"));
        QVERIFY(Trigger(form, "btnSave"));
        const DataRowID first(desk.Newest("PrescSVForm"));
        desk.Set(&TZVPrescriptionSettings::outputType, int(outElectronic));
        const Answers answers{mrYes};   // about the patient
        QWidget &renewal = *desk.Copy({{first, 1, "F"}, {first, 2, "F"}});
        QCOMPARE(answers.texts.last(), "Selected form output can not be used for prescription: Salva");
        QCOMPARE(renewal.findChild<QComboBox *>("cmbOutput")->currentText(), "Printer");
    }

    // The output became "Telephone prescription", and stayed so for the drugs that took its place: nobody phoned.
    void aFreeTextDrugDoesNotTurnAMessageIntoACallThatNobodyMakes()
    {
        Prescriber desk;
        QWidget &form = *desk.New("e-Prescription");
        QVERIFY(Trigger(form, "miFreeDrug") && Trigger(form, "btnDelete") && Prescribe(form, "Dolprov"));
        QCOMPARE(form.findChild<QComboBox *>("cmbOutput")->currentText(), "Printer");
    }

    // Seven days of an antibiotic became fifteen, on the paper, too, as soon as the package was typed below them.
    void theEndThatIsTypedStaysWhateverThePackagesWouldLastFor()
    {
        Prescriber desk;
        desk.Set(&TZVPrescriptionSettings::calculateDDD, true);
        QWidget &form = *desk.New();
        QVERIFY(Prescribe(form, "penprov", -1) && TypeInLine(form, "CalendarTo", "+7"));
        QVERIFY(TypeQuantity(form, 0, "1") && TypeInLine(form, "edtDosage", "1x3") && TypeInLine(form, "SpinEditRepeat", "2"));
        QCOMPARE(TextOf(form, "CalendarTo"), ShownText(Today().ToQDate().addDays(7)));
        QVERIFY(TypeInLine(form, "CalendarTo", "") && TypeInLine(form, "SpinEditRepeat", "1"));
        QCOMPARE(TextOf(form, "CalendarTo"), ShownText(Today().ToQDate().addDays(15)));
    }

    void refusesALine_data()
    {
        QTest::addColumn<QString>("drug");
        QTest::addColumn<QString>("output");
        QTest::addColumn<QStringList>("typed");
        QTest::addColumn<QStringList>("told");
        const auto row = [](const char *name, const QString &drug, const QString &output, const QStringList &typed, const QStringList &told) {
            QTest::newRow(name) << drug << output << typed << told;
        };
        row("narcotic", "sov", "Printer", {"SpinEditRepeat=2"}, {"Amount not specified.", "Strength not specified.", "Max one iteration allowed."});
        row("classified otherwise", "hostprov", "Printer", {"SpinEditRepeat=2", "CalendarValidTo=+400"}, {"Valid period is incorrect."});
        row("dates", "dol", "None", {"CalendarTo=-1", "CalendarDispense=-1"}, {"Invalid treatement period.", "Dispense before interval is incorrect."});
        row("no dosage", "dol", "e-Prescription", {"cbNecessary", "cbNecessary"}, {"Instruction for use misssing."});
        row("long dosage", "dol", "e-Prescription", {"memDosage=" + QString(255, 'x')}, {"The length of Instruction for use can not exeed 254 characters."});
        row("free", "miFreeDrug", "None", {"cbSpecialDrug"}, {"Name required.", "Strength text not specified.", "Amount text not specified."});
        row("licence", "miLicenceDrug", "e-Prescription", {"edtName=Utlandsprov"}, {"Instruction for use misssing."});
    }
    void refusesALine()
    {
        QFETCH(QString, drug);
        QFETCH(QString, output);
        QFETCH(QStringList, typed);
        Prescriber desk;
        TfrmPrescriptionEdit &form = *desk.New(output);
        QVERIFY(drug.startsWith("mi") ? Trigger(form, qPrintable(drug)) : Prescribe(form, drug));
        for (const QString &step : typed)
            QVERIFY(step.contains('=') ? TypeInLine(form, qPrintable(step.section('=', 0, 0)), step.section('=', 1)) : Trigger(form, qPrintable(step)));
        const QWidget *const faulty = &PageInFront(form);
        QVERIFY(Prescribe(form, "kardprov"));
        const Answers answers;
        QVERIFY(!form.Save());
        QTEST(answers.texts, "told");
        QCOMPARE(&PageInFront(form), faulty);
        QCOMPARE(desk.Count("PrescSV"), 3);
    }

    void theStepsOfACourseTellThePharmacyWhenTheyBegin()
    {
        // A pharmacy may read 7/5/2024 as the 7th of May. Formats are read once, so the American desk is a program of its own.
        if (!qEnvironmentVariableIsSet("ZRK_TEST_LOCALE")) {
            const auto reset = qScopeGuard([] { qunsetenv("ZRK_TEST_LOCALE"); });
            qputenv("ZRK_TEST_LOCALE", "en_US");
            QCOMPARE(QProcess::execute(QCoreApplication::applicationFilePath(), {"prescribingform", QTest::currentTestFunction(), "-silent"}), 0);
            return;
        }
        Prescriber desk;
        const QString later = "2024-07-05";
        QWidget &form = *desk.New("Telephone prescription");
        QVERIFY(Prescribe(form, "kard") && TypeInLine(form, "memDosage", "3 tabletter") && Prescribe(form, "kard"));
        QVERIFY(TypeInLine(form, "CalendarFrom", later));
        for (const char *const dosage : {"2 tabletter", "2 tabletter från 7/5/2024"}) {
            const Answers told;
            QVERIFY(TypeInLine(form, "memDosage", dosage) && Trigger(form, "btnSave"));
            QVERIFY(desk.Count("PrescSVForm") == 1 && told.texts.size() == 1 && told.texts[0].contains(later));
        }
        QVERIFY(TypeInLine(form, "memDosage", "2 tabletter från " + later) && Trigger(form, "btnSave") && desk.Count("PrescSVForm") == 2);
        // The former dosage does not begin earlier than the new one: no day is without any.
        desk.Set(&TZVPrescriptionSettings::lastPrescriptionPatID, PatientID(-1));
        QWidget &renewal = *desk.Copy({{DataRowID(desk.Newest("PrescSV")), -1, "A"}});
        QVERIFY(Type(renewal, "cmbOutput", "Telephone prescription") && TypeQuantity(renewal, 0, "1"));
        const Answers told;
        QVERIFY(TypeInLine(renewal, "memDosage", "1 tablett från " + later) && Trigger(renewal, "btnSave") && desk.Count("PrescSVForm") == 3);
    }

    void anUnreadableDateOnALineBehindIsNotDropped()
    {
        Prescriber desk;
        TfrmPrescriptionEdit &form = *desk.New();
        QVERIFY(Prescribe(form, "dol") && TypeInLine(form, "CalendarTo", "99999") && Prescribe(form, "pen"));
        const Answers answers;
        QVERIFY(!form.Save());
        QCOMPARE(desk.Count("PrescSV"), 3);
    }

    void aDrugThatWasTypedByHandIsNamedAsNotCompared()
    {
        Prescriber desk;
        desk.clinic.Run("UPDATE PrescSV SET NplID = NULL, DrugID = NULL WHERE Name = 'Warprov'");
        QWidget &form = *desk.New();
        QVERIFY(Prescribe(form, "dol"));
        QCOMPARE(Mark(form, "sbInter"), "");
        const auto &unknown = *form.findChild<QLabel *>("lblUnknown");
        QCOMPARE(unknown.text(), "Warprov");
        QVERIFY(Trigger(form, "miFreeDrug") && TypeInLine(form, "edtName", "Naproxen"));
        QCOMPARE(unknown.text(), "Warprov\nNaproxen");
        QVERIFY(Trigger(form, "btnDelete"));
        QCOMPARE(unknown.text(), "Warprov");
    }

    void interactionsFollowTheForm()
    {
        Prescriber desk;
        desk.Show(4711);
        QWidget &form = *desk.New();
        QVERIFY(SearchDrug(form, "warprov") && Trigger(form, "btnInter"));
        QCOMPARE(Classes(form), (QStringList{"D3", "D4", "C4"}));
        QVERIFY(Trigger(form, "rb2"));
        QCOMPARE(Classes(form), (QStringList{"D4", "D3", "C4"}));

        QVERIFY(Prescribe(form, "sov"));
        QCOMPARE(Mark(form, "sbInter"), "");
        QVERIFY(Prescribe(form, "war"));
        FocusLine(form, 0);
        QCOMPARE(Mark(form, "sbInter"), "C4 yellow");
        QVERIFY(Trigger(PageInFront(form), "sbInter"));
        QCOMPARE(Classes(form), QStringList{"C4"});
        QVERIFY(Prescribe(form, "dol"));
        FocusLine(form, 1);
        QCOMPARE(Mark(form, "sbInter"), "D3 red");      // there is no D4 among D3 and C4
        QVERIFY(Trigger(form, "btnDelete"));
        QCOMPARE(Mark(form, "sbInter"), "");
        FocusLine(form, 0);
        QVERIFY(Trigger(form, "btnDelete") && Prescribe(form, "war"));
        QCOMPARE(Mark(form, "sbInter"), "D3 red");
        FocusLine(form, 0);
        QVERIFY(Trigger(form, "btnDelete"));            // the first of the form, too, counts no longer
        QCOMPARE(Mark(form, "sbInter"), "");
        QVERIFY(Trigger(form, "btnDelete") && Prescribe(form, "sov"));
        for (const auto &[master, mark] : {std::pair("516", "C4 yellow"), {"NULL", ""}}) {         // for a while he is taken for Karl, who takes Warprov
            desk.clinic.Run(QString("UPDATE Patient SET MasterPatientID = %1 WHERE PatientID = 4711").arg(master));
            PostAppMessage({.number = amDataRowsChanged, .sender = miAll});
            QTRY_COMPARE(Mark(form, "sbInter"), mark);
        }

        desk.sil.OnCall = [](const SoapValue &call) {
            if (call.name.startsWith("getInteractions"))
                throw SoapFault("Out of order");
        };
        QVERIFY(SearchDrug(form, "war"));
        const Answers answers;
        QVERIFY(Trigger(form, "btnPrescribe"));
        QCOMPARE(Texts(form, "TreeListDrugArt", 0), QStringList{"Sovprov 5 mg Tablett"});
    }

    void marksDoNotWaitForTheDrugService()
    {
        Prescriber desk;
        desk.Show(4711);
        QWidget &form = *desk.New();
        QVERIFY(Prescribe(form, "sov") && Prescribe(form, "dol"));
        const auto marks = [&] {
            QList<int> images;
            for (TZVTreeListRow *row = form.findChild<TZVTreeList *>("TreeListDrugArt")->GetRow(0); row; row = row->GetNext())
                images << row->GetCell(0)->GetImageIndex();
            return images;
        };
        constexpr int none = -1, interaction = 1, warning = 2;
        QCOMPARE(marks(), QList({none, none}));
        std::atomic_int checks = 0;                     // that the service still answers
        desk.sil.OnCall = [&](const SoapValue &call) {
            if (call.name.startsWith("getInteractions") && --checks < 0)
                throw SoapFault("Out of order");
        };
        const qsizetype asked = desk.sil.calls.size();
        desk.clinic.Add(30, {{"Text", "Somnambulism"}, {"ATCCode", "N05"}}, 4711);
        PostAppMessage({amDataRowNew, miWarning, 0, desk.active->GetParty()->Key(), PatientID(4711)});
        QTRY_COMPARE(marks(), QList({warning, none}));
        QCOMPARE(desk.sil.calls.size(), asked);

        checks = 1;                                     // the second drug cannot be checked against what Karl takes
        desk.clinic.Run("UPDATE Patient SET MasterPatientID = 516 WHERE PatientID = 4711");
        PostAppMessage({.number = amDataRowsChanged, .sender = miAll});
        QTRY_COMPARE(marks(), QList({interaction, none}));
    }

    void asksAboutASimilarDrugThatTheServiceDoesNotKnow()
    {
        Prescriber desk;
        desk.Set(&TZVPrescriptionSettings::checkCurrentPrescriptions, true);
        desk.Show(514);
        desk.clinic.Add(rcPrescSV, {{"Name", "Alvprov"}, {"ATCCode", "n02ba01"}, {"Dosage", "1 tablett"}}, 514);
        QWidget &form = *desk.New();
        const Answers answers{mrYes, mrNo};
        QVERIFY(Prescribe(form, "dol"));
        QVERIFY2(answers.texts.value(0).startsWith("The patient got 1 preparations with similar ATC-code:\r\nAlvprov\r\n"), qPrintable(answers.texts.join('|')));
        QVERIFY(form.findChild<QLabel *>("lblUnknown")->text().contains("Alvprov"));
    }

    void asksAboutWarningsAndSimilarDrugs()
    {
        Prescriber desk;
        desk.Set(&TZVPrescriptionSettings::checkCurrentPrescriptions, true);
        const Answers answers{mrNo, mrNo, mrYes};
        QWidget &karl = *desk.New();
        QVERIFY(Prescribe(karl, "dol"));
        QVERIFY(answers.texts.value(0).startsWith("The patient got 1 preparations with similar ATC-code:\r\nDolprov\r\n"));
        QVERIFY(Texts(karl, "TreeListDrugArt", 0).isEmpty());

        desk.Show(514);
        QWidget &berg = *desk.New();
        QVERIFY(Prescribe(berg, "pen"));
        QVERIFY(answers.texts.value(1).contains("in conflict with \r\nJ01CE02"));
        const QString told = answers.texts.value(1).section("selected preparation ?", 1);       // which allergy, and which drug was chosen
        QVERIFY2(told.contains("Penprov 800 mg") && told.contains("Penicillin"), qPrintable(answers.texts.value(1)));
        QVERIFY(Texts(berg, "TreeListDrugArt", 0).isEmpty());
        QVERIFY(Prescribe(berg, "pen"));
        QVERIFY(!PageInFront(berg).findChild<QWidget *>("sbWarning")->isHidden());
        QVERIFY(PageInFront(berg).findChild<QWidget *>("sbWarning")->toolTip().contains("Penicillin"));
        QVERIFY(Prescribe(berg, "kard"));
        QCOMPARE(answers.texts.size(), 3);
        QWidget *const warning = PageInFront(berg).findChild<QWidget *>("sbWarning");
        QVERIFY(warning->isHidden());
        desk.clinic.Add(30, {{"Text", "Hosta"}, {"ATCCode", "C09"}}, 514);
        PostAppMessage({amDataRowNew, miWarning, 0, desk.active->GetParty()->Key(), PatientID(514)});
        QTRY_VERIFY(!warning->isHidden());

        // What the pharmacy is to make itself can be penicillin, too.
        QVERIFY(Trigger(berg, "miExtempore") && TypeInLine(berg, "edtAtc", "j01ce"));
        QVERIFY(!PageInFront(berg).findChild<QWidget *>("sbWarning")->isHidden() && berg.findChild<TZVTreeList *>("TreeListDrugArt")->GetCell(0, 2)->GetImageIndex() >= 0);
        auto *const code = PageInFront(berg).findChild<QWidget *>("edtAtc");
        code->setFocus();
        QTest::keyClick(code, Qt::Key_Tab);
        QCOMPARE(berg.window()->focusWidget()->objectName(), "edtDosage");         // and not the mark, which would swallow the dosage
        QVERIFY(TypeInLine(berg, "edtAtc", "a01") && PageInFront(berg).findChild<QWidget *>("sbWarning")->isHidden());
    }

    void aPregnantPatientsLineLeadsToFass()
    {
        Prescriber desk;
        desk.Show(515);
        QWidget &form = *desk.New();
        QVERIFY(Prescribe(form, "dol"));
        QCOMPARE(Mark(form, "sbPregnant"), "B:3 yellow");
        QCOMPARE(Mark(form, "sbBreastFeed"), "");
        QVERIFY(Trigger(form, "sbPregnant"));
        QVERIFY(PageInFront(form).findChild<WebView *>()->GetText().contains("Dolprov 500 mg"));
        QVERIFY(Trigger(form, "btnInter") && Trigger(form, "btnFass"));
        QCOMPARE(desk.sil.calls.count("getFassDocByNplId"), 1);
    }

    void anEmptyListDoesNotSayThatThereIsNoSuchDrug()
    {
        Prescriber desk;
        QWidget &form = *desk.New();
        const auto &why = form.findChild<TZVTreeList *>("cxTreeList")->SubTreeList->WhyEmpty;
        for (const bool answers : {false, true}) {
            desk.sil.OnCall = [=](const SoapValue &) {
                if (!answers)
                    throw SoapFault("Out of order");
            };
            QVERIFY(SearchDrug(form, "sov"));
            QCOMPARE(why ? why() : QString(), answers ? "" : "This could not be read.");
        }
    }

    void copiesRenewOrPrescribeAnew()
    {
        Prescriber desk;
        desk.Show(516);
        QWidget *const editor = desk.Edit(1104);
        TfrmPrescriptionEdit &form = *desk.Copy({{DataRowID(1101), -1, "A"}, {DataRowID(1103), -1, "E"}});
        QVERIFY(&form != editor);
        QCOMPARE(desk.Copy({{DataRowID(1104), 2, "F"}}), &form);
        QVERIFY(desk.Open<TfrmPrescritionDoseCh>("miPrescription;mcEdit;vsNew:1101:DoseCh"));
        QCOMPARE(desk.Open<TfrmPrescriptionEdit>(newPrescription), &form);
        QCOMPARE(Cost(form), Amount(50));
        for (const int line : {0, 1}) {
            FocusLine(form, line);
            QVERIFY(TypeQuantity(form, 0, "1"));
        }
        QVERIFY(Type(form, "cmbOutput", "None") && form.Save());
        QCOMPARE(desk.Count("PrescSV"), 4);             // the drug of the copied form is taken: it is renewed
        const auto renewed = [&] {
            QList<bool> marks;
            for (const PrescFormLine &line : FromRows<PrescFormLine>(desk.Form()[1]))
                marks << (line.formRenew && line.entry == DataRowID(1101));
            return marks;
        };
        QCOMPARE(renewed(), (QList<bool>{true, false, false}));
        QVERIFY(desk.Edit(desk.Newest("PrescSVForm"))->Save());
        QCOMPARE(renewed(), (QList<bool>{true, false, false}));
    }

    // Of five drugs nobody counts which are missing: all of them come, or none, and then they are still ticked.
    void copiesComeAllOrNotAtAll()
    {
        int told = 0;
        SetErrorHandler([&](QObject *, std::exception_ptr) { ++told; });
        const auto end = qScopeGuard([] { SetErrorHandler({}); });
        Prescriber desk;
        desk.Show(516);
        auto *const list = desk.Open<TfrmPrescriptionOverView>("miPrescription;mcOverView;-1:");
        list->TreeList->FullExpand();
        for (const char *const drug : {"Warprov 2,5 mg", "Dolprov 500 mg"})
            list->TreeList->GetRow(list->TreeList->FindRow(1, drug))->SetChecked(true);
        std::atomic_int left = 1;
        std::atomic_bool tellsInteractions = true;
        desk.sil.OnCall = [&](const SoapValue &call) {
            if ((call.name == "getDistributedDrugByNplId" && --left < 0) || (call.name == "getDistributedDrugsByNplIdList" && !tellsInteractions))
                throw SoapFault("Out of order");
        };
        const auto copy = [&] {
            desk.active->ShowFrame(list);
            Trigger(*list, "btnNewForm");
            return desk.active->GetActiveFrame();
        };
        QWidget &form = *copy();
        QVERIFY(&form != list);
        QCOMPARE(Texts(form, "TreeListDrugArt", 0), QStringList());
        QVERIFY(told == 1 && list->TreeList->GetCheckedCount() == 2);
        left = 100;
        QVERIFY(Prescribe(form, "sov"));
        left = 1;
        QCOMPARE(copy(), &form);
        QCOMPARE(Texts(form, "TreeListDrugArt", 0), QStringList("Sovprov 5 mg Tablett"));
        QVERIFY(told == 2 && list->TreeList->GetCheckedCount() == 2);
        left = 100;
        tellsInteractions = false;
        QCOMPARE(copy(), &form);
        QCOMPARE(Texts(form, "TreeListDrugArt", 0), QStringList("Sovprov 5 mg Tablett"));       // or the next try would bring them twice
        QVERIFY(told == 3 && list->TreeList->GetCheckedCount() == 2);
        tellsInteractions = true;
        QCOMPARE(copy(), &form);
        QCOMPARE(Texts(form, "TreeListDrugArt", 0).size(), 3);
        QCOMPARE(list->TreeList->GetCheckedCount(), 0);
    }

    // The patient would take both.
    void aCopiedFormDoesNotPutItsDrugOnTheListTwice()
    {
        Prescriber desk;
        desk.Show(516);
        desk.clinic.Run("UPDATE PrescSVFormLine SET StartPackage = ?", {true});
        QWidget &form = *desk.Copy({{DataRowID(1104), 1, "F"}});            // Warprov, 1+0+0
        const Answers told;
        QVERIFY(TypeInLine(form, "edtDosage", "2+0+0") && Type(form, "cmbOutput", "None") && Trigger(form, "btnSave"));
        const Recordset taken = Ask(&IPrescSV::GetCurrentPrescriptions, PatientID(516), CaseBookID(7));
        QVERIFY(Texts(taken, "Name").count("Warprov") == 1 && Texts(taken, "ShortDosage").contains("2+0+0"));
        const auto [head, lines, packages] = desk.Form();
        QVERIFY(lines.Bool("FormRenew") && lines.Int("Iteration") == 3 && !packages.IsEmpty());
        QVERIFY(!lines.Bool("StartPackage"));           // that was for the first time
        QCOMPARE(lines.Int("PrescDataRowID"), desk.Newest("PrescSV"));
    }

    void aFormCopiedAsItWasDoesNotGetTheTickOfTodaysDosage()
    {
        Prescriber desk;
        QWidget &change = *desk.Open<TfrmPrescritionDoseCh>("miPrescription;mcEdit;vsNew:1101:DoseCh");
        Answers answers{mrOk, mrYes};
        QVERIFY(Type(change, "edtDosage", "2x2") && Trigger(change, "cbNecessary") && Trigger(change, "btnSign"));
        answers.texts.clear();
        QWidget &form = *desk.Copy({{DataRowID(1104), 1, "F"}});
        QVERIFY(answers.texts.size() == 1 && TextOf(form, "memDosage") == "1 tablett morgon" && Type(form, "cmbOutput", "None") && Trigger(form, "btnSave"));
        QCOMPARE(desk.Form()[1].Text("Dosage"), "1 tablett morgon");
        QVERIFY(desk.Entry().Text("Dosage") == "1 tablett morgon" && !desk.Entry().Bool("WhenNecessary"));
    }

    void aRenewedDrugStaysOnTheListUntilItsNewEnd()
    {
        Prescriber desk;
        desk.Show(516);
        desk.clinic.Run("UPDATE PrescSV SET EndDate = '2024-06-25' WHERE DataRowID = 1101");
        QWidget &form = *desk.Copy({{DataRowID(1102), -1, "A"}, {DataRowID(1101), -1, "A"}});
        QVERIFY(TypeQuantity(form, 0, "1") && TypeInLine(form, "CalendarTo", ShownText(QDate(2024, 9, 25))));
        FocusLine(form, 0);
        QVERIFY(!TypeInLine(form, "CalendarTo", ShownText(QDate(2024, 9, 25))) && TypeQuantity(form, 0, "1"));      // it has no end
        RecordListener others(desk.active->GetParty(), miPrescription);
        QVERIFY(Type(form, "cmbOutput", "None") && Trigger(form, "btnSave"));
        QTRY_VERIFY(others.heard.contains(QString("%1 1101").arg(amDataRowUpdated)));
        const auto renewed = FromRow<PrescEntry>(desk.Entry());
        QVERIFY(desk.Count("PrescSV") == 4 && renewed.origin == DataRowID(1101) && renewed.endDate == QDate(2024, 9, 25));
        QCOMPARE(renewed.shortDosage + ' ' + renewed.dosage.trimmed(), "1+0+0 1 tablett morgon");
        QCOMPARE(Texts(desk.Form()[1], "PrescDataRowID"), (QStringList{"1102", QString::number(renewed.id.value)}));
    }

    void aCopyAsksAboutWarningsToo()
    {
        Prescriber desk;
        desk.Show(516);
        desk.clinic.Add(30, {{"Text", "Penicillin"}, {"ATCCode", "J01CE"}}, 516);
        const Answers answers{mrNo, mrYes};
        const TCopyPrescList copies{{DataRowID(1103), -1, "E"}, {DataRowID(1102), -1, "A"}};
        QWidget &form = *desk.Copy(copies);
        QCOMPARE(Texts(form, "TreeListDrugArt", 0), QStringList{"Dolprov 500 mg Tablett"});
        desk.Copy(copies);
        QCOMPARE(Texts(form, "TreeListDrugArt", 0).size(), 3);
        QVERIFY(answers.texts.size() == 2 && answers.texts[0].contains("in conflict with \r\nJ01CE02"));

        // Neither adds a drug to the list: also a line of an old form goes on with the one that is taken.
        desk.Set(&TZVPrescriptionSettings::checkCurrentPrescriptions, true);
        const Answers again;
        desk.Copy({{DataRowID(1104), 1, "F"}, {DataRowID(1101), -1, "A"}});
        QVERIFY(Texts(form, "TreeListDrugArt", 0).size() == 5 && again.texts.isEmpty());
    }

    void aFormWithTheFormerDosageIsCopiedOnlyOnPurpose()
    {
        Prescriber desk;
        desk.Show(516);
        desk.clinic.Add(10, {{"Name", "Warprov"}, {"Dosage", "2 tabletter"}, {"ChangesDataRowID", 1101}, {"OriginDataRowID", 1101}}, 516);
        const Answers answers{mrNo, mrYes};
        const TCopyPrescList copies{{DataRowID(1104), 2, "F"}, {DataRowID(1104), 1, "F"}};
        QWidget &form = *desk.Copy(copies);
        QCOMPARE(Texts(form, "TreeListDrugArt", 0), QStringList{"Dolprov 500 mg Tablett"});
        desk.Copy(copies);
        QCOMPARE(Texts(form, "TreeListDrugArt", 0).size(), 3);
        QVERIFY(answers.texts.size() == 2 && answers.texts[0].startsWith("Warprov 2,5 mg Tablett is not on the medication list"));
    }

    void aDrugStoppedInTheLastMomentDoesNotLeaveTheHouse_data()
    {
        QTest::addColumn<bool>("isRenewal");
        QTest::addColumn<QString>("output");
        QTest::addColumn<bool>("isDeleted");
        for (const char *const output : {"e-Prescription", "Printer"}) {
            QTest::addRow("renewal %s", output) << true << QString(output) << false;
            QTest::addRow("corrected %s", output) << false << QString(output) << false;
            QTest::addRow("corrected %s, deleted", output) << false << QString(output) << true;
        }
    }
    void aDrugStoppedInTheLastMomentDoesNotLeaveTheHouse()
    {
        QFETCH(bool, isRenewal);
        QFETCH(QString, output);
        QFETCH(bool, isDeleted);
        Prescriber desk;
        TestPrinter printer;
        desk.clinic.Run("UPDATE PrescSetting SET PasswordRequired = ?", {false});
        desk.clinic.Run("UPDATE PrescSVForm SET DeliveryType = ?", {output == "Printer" ? "P" : "E"});
        desk.clinic.Run("UPDATE PrescSVFormLine SET Dosage = (SELECT e.Dosage FROM PrescSV e WHERE e.DataRowID = PrescDataRowID)");
        desk.clinic.Run("INSERT INTO ToSend (DataRowID, Description, Created, CreatedBy) VALUES (1104, '', ?, 100012)", {Now()});
        desk.Set(&TZVPrescriptionSettings::prescriberType, QString("LAK"));
        desk.Show(516);
        QWidget &form = isRenewal ? *desk.Copy({{DataRowID(1102), -1, "A"}, {DataRowID(1101), -1, "A"}}) : *desk.Edit(1104);
        QVERIFY(isRenewal ? Type(form, "cmbOutput", output) && TypeQuantity(form, 0, "1") : TypeInLine(form, "memComment", "x"));
        FocusLine(form, 0);
        QVERIFY(!isRenewal || TypeQuantity(form, 0, "1"));
        FocusLine(form, 1);
        const auto stopAndConfirm = [&](QWidget &dialog) {
            if (isDeleted)
                desk.clinic.Run("UPDATE DataRow SET Deleted = 1 WHERE DataRowID = 1102");
            else
                Ask(&IPrescSV::DiscontinuePrescription, DataRowID(1102), 1, UserID(12), Now(), "INR 6");
            Type(dialog, "cmbReciver", "Apoteket Norr");
            if (!Trigger(dialog, "btnOK"))
                dialog.close();
        };
        AnswerDialog([&](QWidget &dialog) {
            if (output != "Printer")
                return stopAndConfirm(dialog);
            AnswerDialog(stopAndConfirm);               // behind the choice of printers
            Trigger(dialog, "btnOk");
        });
        const int messages = desk.clinic.Value("SELECT COUNT(*) FROM MessageOut").toInt();
        const Answers answers{output == "Printer" ? mrYes : mrNo, mrNo};
        QVERIFY(Trigger(form, "btnSave"));
        const QString told = answers.texts.value(answers.texts.size() - 1);
        const bool isStored = !isRenewal && output != "Printer";        // a form that is sent is refused after the save
        QVERIFY2(told.startsWith(isRenewal ? "Dolprov 500 mg Tablett has been discontinued" : !isStored ? "Dolprov 500 mg Tablett is not on the medication list"
                                 : isDeleted ? "Dolprov 500 mg Tablett is no longer on the medication list" : "Dolprov 500 mg Tablett has been discontinued"),
                 qPrintable(answers.texts.join('|')));
        QVERIFY(!isRenewal || form.findChild<TZVTreeList *>("TreeListDrugArt")->GetSelectedRow() == 0);         // "Delete" is for the stopped one
        QVERIFY(desk.Count("PrescSVForm") == 1 && desk.Form()[0].Int("Version") == 1 + isStored && !printer.jobs);
        QCOMPARE(desk.clinic.Value("SELECT COUNT(*) FROM MessageOut").toInt(), messages);
    }

    void aDrugThatAnotherUnitKeepsPrivateIsNamed()
    {
        Prescriber desk;
        desk.Show(516);
        QWidget &form = *desk.Copy({{DataRowID(1101), -1, "A"}, {DataRowID(1102), -1, "A"}});
        QVERIFY(Type(form, "cmbOutput", "None") && TypeQuantity(form, 0, "1"));
        FocusLine(form, 0);
        QVERIFY(TypeQuantity(form, 0, "1"));
        desk.clinic.Run("UPDATE DataRow SET UnitID = 4, OwnerID = 15, Private = 1 WHERE DataRowID = 1102");
        const Answers answers;
        QVERIFY(Trigger(form, "btnSave"));
        QVERIFY(answers.texts.size() == 1 && answers.texts[0].startsWith("Dolprov 500 mg Tablett is no longer on the medication list"));
        QVERIFY(Trigger(form, "btnDelete") && Trigger(form, "btnSave") && desk.Count("PrescSVForm") == 2);
        desk.Set(&TZVPrescriptionSettings::lastPrescriptionPatID, PatientID(-1));
        QVERIFY(desk.Copy({{DataRowID(1104), -1, "F"}}) && answers.texts.last().startsWith("Dolprov 500 mg Tablett is not on the medication list"));
    }

    void aDrugStoppedAtAnotherDeskIsNotRenewed()
    {
        Prescriber desk;
        desk.Show(516);
        Ask(&IPrescSV::DiscontinuePrescription, DataRowID(1101), 1, UserID(12), Now(), "Blödning");
        const Answers answers;
        QWidget &form = *desk.Copy({{DataRowID(1101), -1, "A"}, {DataRowID(1102), -1, "A"}});
        QCOMPARE(Texts(form, "TreeListDrugArt", 0), QStringList{"Dolprov 500 mg Tablett"});
        QCOMPARE(answers.texts, QStringList{"Warprov 2,5 mg Tablett has been discontinued since the list was read."});

        // The other one is changed on the page beside the renewal, and beside its editor.
        QWidget &entry = *desk.Edit(1102);
        QWidget &change = *desk.Open<TfrmPrescritionDoseCh>("miPrescription;mcEdit;vsNew:1102:DoseCh");
        QVERIFY(Type(change, "edtDosage", "2x2") && Trigger(change, "btnSign") && answers.texts.size() == 2);
        QVERIFY(Type(form, "cmbOutput", "None") && TypeQuantity(form, 0, "1") && Trigger(form, "btnSave"));
        QVERIFY(desk.Count("PrescSVForm") == 1 && answers.texts.size() == 3 && answers.texts[2].startsWith("Dolprov 500 mg Tablett has been changed"));
        QVERIFY(Type(entry, "memDosage", "En") && Trigger(entry, "btnSave") && answers.texts.size() == 4);
        QVERIFY(Ask(&IPrescSV::GetPrescription, DataRowID(1102)).Text("Dosage") != "En");

        desk.clinic.Run("UPDATE DataRow SET UnitID = 4, OwnerID = 18, Private = ? WHERE DataRowID = ?", {true, desk.Newest("PrescSV")});
        desk.Copy({{DataRowID(1102), -1, "A"}});
        QVERIFY2(answers.texts.last().startsWith("Dolprov 500 mg Tablett has another dosage now, which you may not read. Ask "), qPrintable(answers.texts.last()));
        // Why it was discontinued is no comment on what is prescribed anew.
        desk.clinic.Run("UPDATE PrescSV SET Comment = ? WHERE DataRowID = 1101", {"Till maten\r\n\r\nDiscontinue comment:\r\nBlödning"});
        QWidget &anew = *desk.Copy({{DataRowID(1101), -1, "E"}});
        QCOMPARE(TextOf(anew, "memComment"), "Till maten");
    }

    // Or his next dosage would be that of the drug he was asked about.
    void whoIsAskedAboutAnotherDrugHasHisOwnInFrontAfterwards()
    {
        Prescriber desk;
        QWidget &form = *desk.New();
        QVERIFY(Prescribe(form, "dol") && TypeInLine(form, "memDosage", "1 om dagen") && Prescribe(form, "lipi") && TypeInLine(form, "memDosage", "1 till natten"));
        QVERIFY(Trigger(form, "btnSave"));
        Recordset drug = Ask(&IPrescSV::GetPrescription, desk.Form()[1].Get<DataRowID>("PrescDataRowID"));
        drug.Set("Dosage", "2 om dagen");
        drug.Post();
        Ask(&IPrescSV::SavePrescription, drug);
        FocusLine(form, 0);
        QVERIFY(TypeInLine(form, "memDosage", "3 om dagen"));
        FocusLine(form, 1);
        const Answers answers{mrYes};
        QVERIFY(Trigger(form, "btnSave") && answers.texts.size() == 1 && answers.texts[0].contains("which then ends"));
        QCOMPARE(form.findChild<TZVTreeList *>("TreeListDrugArt")->GetSelectedRow(), 1);
    }

    void anEditedFormKeepsAllThatItHad()
    {
        Prescriber desk;
        QWidget &form = *desk.New();
        QVERIFY(Prescribe(form, "dol", 0) && Prescribe(form, "dol", 1) && Prescribe(form, "lipi"));
        QVERIFY(Prescribe(form, "sov") && TypeInLine(form, "edtStrengthStr", "fem") && TypeInLine(form, "edtAntStr", "trettio"));
        QVERIFY(Trigger(form, "miExtempore") && TypeInLine(form, "edtName", "Salva") && TypeInLine(form, "CalendarValidTo", ShownText(QDate(2024, 7, 15))));
        QVERIFY(TypeInLine(form, "memDosage", "2 gånger om dagen") && Trigger(PageInFront(form), "cbNecessary"));
        QVERIFY(Trigger(form, "miFreeDrug") && TypeInLine(form, "edtName", "Te") && TypeInLine(form, "cmbBenefit", "No") && Trigger(PageInFront(form), "cbStartPackage"));
        for (int click = 0; click < 2; ++click)
            QVERIFY(Trigger(PageInFront(form), "cbSpecialDrug"));
        QVERIFY(!Type(form, "cmbOutput", "e-Prescription"));
        QVERIFY(Type(form, "EditInfo", "Ring först") && Trigger(form, "btnSave"));
        desk.clinic.Run("UPDATE PrescSVFormPackage SET Benefit = ? WHERE SortOrder = 2", {false});
        const auto before = desk.Form();
        QCOMPARE(Texts(before[1], "Dosage")[4], "2 gånger om dagen when necessary");       // the pharmacy reads nothing else
        QCOMPARE(Texts(before[1], "StartPackage").last(), "True");
        QCOMPARE(Texts(before[2], "ArticleNo"), (QStringList{"100011", "100012", "100131", "100041", "660000", "6"}));

        desk.sil.data.packages.removeFirst();
        SetNow(Now().AddDays(3));
        desk.session.ticket = desk.clinic.Login("anna");
        TfrmPrescriptionEdit &again = *desk.Edit(desk.Newest("PrescSVForm"));
        again.PrivateUpdate(puPatientInfo);
        QTest::keyClick(again.findChild<TZVTreeList *>("TreeListDrugArt")->SubTreeList, Qt::Key_Delete);
        QVERIFY(!again.HasUnsavedChanges() && again.Save() && desk.Form()[0].Int("Version") == 1);
        again.DataChanged();
        QVERIFY(again.Save());
        const auto after = desk.Form();
        QCOMPARE(after[0].Int("Version"), 2);
        QCOMPARE(after[0].Text("PrescribersComment"), "Ring först");
        for (const int table : {1, 2})
            for (const FieldDef &field : before[table].Fields())
                if (field.name != "Version" && field.name != "PackageNo")
                    QCOMPARE(field.name + Texts(after[table], qPrintable(field.name)).join('|'),
                             field.name + Texts(before[table], qPrintable(field.name)).join('|'));

        // Its line has no box any more.
        TfrmPrescriptionEdit &last = *desk.Edit(desk.Newest("PrescSVForm"));
        auto *const lines = last.findChild<TZVTreeList *>("TreeListDrugArt");
        lines->SetSelectedRow(4);
        QCOMPARE(TextOf(last, "memDosage"), "2 gånger om dagen when necessary");
        const Answers answers{mrCancel, mrNo};
        QVERIFY(TypeInLine(last, "memDosage", "En om dagen") && !last.Save() && last.Save());
        QVERIFY(answers.texts.size() == 2 && answers.texts[0].startsWith("Is this drug taken only when necessary?"));
        QCOMPARE(Texts(desk.Form()[1], "Dosage")[4], "En om dagen");
        QVERIFY(desk.Entry().Text("Dosage") == "En om dagen" && !desk.Entry().Bool("WhenNecessary"));
    }

    void aRenewalTellsWhatOnlyTheListKnew()
    {
        Prescriber desk;
        desk.Show(516);
        const auto renew = [&](const char *words) {
            QWidget &form = *desk.Copy({{DataRowID(1102), -1, "A"}});
            const bool isSaved = TypeQuantity(form, 0, "1") && (!*words || TypeInLine(form, "memDosage", words)) && Type(form, "cmbOutput", "None")
                                 && Trigger(form, "btnSave");
            return isSaved ? desk.Form()[1].Text("Dosage") : QString();
        };
        FocusLine(*desk.Edit(1104), 1);
        QCOMPARE(TextOf(*desk.active->GetActiveFrame(), "memDosage"), "1 tablett 3 gånger om dagen when necessary");
        QCOMPARE(renew(""), "1 tablett 3 gånger om dagen when necessary");
        QCOMPARE(desk.Count("PrescSV"), 3);             // which is no other dosage
        const Answers answers{mrYes, mrYes};            // the first is about the patient
        QCOMPARE(renew("2 om dagen"), "2 om dagen when necessary");
        QVERIFY(answers.texts.size() == 3 && desk.Entry().Text("Dosage") == "2 om dagen when necessary" && desk.Entry().Bool("WhenNecessary"));
    }

    void aStrengthThatIsANumberIsSeenInEveryList()
    {
        Prescriber desk;
        for (sil::Drug &drug : desk.sil.data.drugs)
            drug.strengthText.clear();
        QWidget &form = *desk.New();
        QVERIFY(Prescribe(form, "war") && Trigger(form, "btnSave"));
        QCOMPARE(desk.Entry().Text("Name") + ' ' + desk.Entry().Text("Strength"), "Warprov 2,5 mg");
        QCOMPARE(desk.Form()[1].Text("Strength"), "2,5 mg");
    }

    void anEditedEntryLosesWhatWasEmptied()
    {
        Prescriber desk;
        QWidget &form = *desk.New();
        QVERIFY(Trigger(form, "miFreeDrug") && Type(form, "edtName", "Te") && Type(form, "edtStrength", "starkt") && Trigger(form, "cbExternal"));
        QVERIFY(Trigger(form, "btnSave"));
        QCOMPARE(desk.Count("PrescSVForm"), 1);
        QWidget &entry = *desk.Edit(desk.Newest("PrescSV"));
        QVERIFY(Type(entry, "edtStrength", "") && Type(entry, "CalendarTo", "+7") && Trigger(entry, "btnSave"));
        QVERIFY(desk.Entry().IsNull("Strength") && desk.Entry().Bool("ExternalPrescription"));
        QCOMPARE(desk.Entry().Date("EndDate").ToQDate(), QDate(2024, 6, 22));
    }

    void whatIsNotSoldAnyMoreKeepsNoOtherDrugFromARenewal()
    {
        Prescriber desk;
        desk.Show(516);
        desk.sil.data.products.removeFirst();
        const Answers answers;
        QWidget &form = *desk.Copy({{DataRowID(1102), -1, "A"}, {DataRowID(1101), -1, "A"}, {DataRowID(1103), -1, "A"}});
        QCOMPARE(answers.texts, QStringList{"Drug Dolprov 500 mg Tablett not found."});
        QCOMPARE(Texts(form, "TreeListDrugArt", 0), (QStringList{"Warprov 2,5 mg Tablett", "Penprov 800 mg Tablett"}));
    }

    void aFormWithAnUnknownDrugIsNotStored()
    {
        Prescriber desk;
        desk.sil.data.products.removeFirst();
        const Answers answers;
        TfrmPrescriptionEdit &form = *desk.Edit(1104);
        QVERIFY(Type(form, "memComment", "x") && !form.Save());
        QCOMPARE(answers.texts, QStringList(2, "Drug Dolprov 500 mg Tablett not found."));
        QCOMPARE(desk.Form(1104)[0].Int("Version"), 1);
    }

    void aSaveThatFailsHalfWayStoresNothingTwice()
    {
        Prescriber desk;
        QWidget &form = *desk.New();
        QVERIFY(Prescribe(form, "kard") && Prescribe(form, "beta"));
        desk.clinic.Run("CREATE TRIGGER full BEFORE INSERT ON PrescSVForm BEGIN SELECT RAISE(ABORT, 'full'); END");
        const Answers answers;
        QVERIFY(Trigger(form, "btnSign"));
        QCOMPARE(desk.Count("PrescSV"), 3);             // who gives up leaves no drug on the medication list
        desk.clinic.Run("DROP TRIGGER full");
        QVERIFY(Trigger(form, "btnDelete") && TypeInLine(form, "memDosage", "En om dagen") && Trigger(form, "btnSave"));
        const Recordset current = Ask(&IPrescSV::GetCurrentPrescriptions, PatientID(516), CaseBookID(7));
        QCOMPARE(Texts(current, "Name").count("Kardprov"), 1);
        QVERIFY(!Texts(current, "Name").contains("Betaprov") && Texts(current, "Dosage").contains("En om dagen"));
        QVERIFY(!desk.Form()[0].Int("SignedBy"));
    }

    void isSentAndSentAgain()
    {
        SendingPrescriber desk;
        const auto sendTo = [](const QString &location) {
            AnswerDialog([=](QWidget &dialog) {
                if (!Type(dialog, "cmbReciver", "Apoteket Norr") || !Type(dialog, "edtDeliveryLoc", location) || !Trigger(dialog, "btnOK"))
                    dialog.close();
            });
        };
        const auto messages = [&] {          // and the pharmacy gets them
            desk.clinic.Run("UPDATE MessageOut SET AckRecv = Created");
            return desk.clinic.Value("SELECT COUNT(*) FROM MessageOut").toInt();
        };
        const int before = messages();
        QWidget &form = *desk.New("e-Prescription");
        QVERIFY(Prescribe(form, "dol") && TypeInLine(form, "edtDosage", "1x3"));
        const Answers answers{mrOk, mrOk, mrYes, mrOk, mrNo, mrYes};
        QVERIFY(Trigger(form, "miFreeDrug"));
        sendTo("Affären");
        QVERIFY(Trigger(form, "btnSave"));
        QCOMPARE(desk.Form()[0].Text("DeliveryLocation"), "Affären");
        QCOMPARE(messages(), before + 1);

        sendTo("");
        for (const char *const comment : {"sent", "kept"}) {
            QWidget &again = *desk.Edit(desk.Newest("PrescSVForm"));
            QVERIFY(Type(again, "memComment", comment) && Trigger(again, "btnSave"));
            QCOMPARE(desk.Form()[1].Text("Comment"), comment);
            QCOMPARE(messages(), before + 2);
        }
        QVERIFY(desk.Form()[0].IsNull("DeliveryLocation") && desk.Form()[0].Int("AddressID") == 7);
        {
            // The pharmacy would go on with the former dosage.
            const Answers notSent{mrNo};
            QWidget &other = *desk.Edit(desk.Newest("PrescSVForm"));
            QVERIFY(TypeInLine(other, "memDosage", "En om dagen") && Trigger(other, "btnSave"));
            QVERIFY2(notSent.texts.size() == 2 && notSent.texts[1].startsWith("Former prescriptions can still be dispensed: Dolprov"), qPrintable(notSent.texts.join('|')));
            QCOMPARE(desk.Form()[1].Text("Dosage") + desk.Entry().Text("Dosage"), "En om dagenEn om dagen");
            QCOMPARE(messages(), before + 2);
        }
        // The fee with which it was stored goes out again, and needs an account.
        desk.clinic.Run("UPDATE PrescSVForm SET Fee = 120");
        QString fault;
        AnswerDialog([&](QWidget &dialog) {
            fault = dialog.findChild<QPlainTextEdit *>("MemoError")->toPlainText();
            dialog.close();
        });
        QWidget &charged = *desk.Edit(desk.Newest("PrescSVForm"));
        QVERIFY(Type(charged, "memComment", "charged") && Trigger(charged, "btnSave"));
        QCOMPARE(fault, "Setting for PlusGiro or Bankgiro missing.");
        const QStringList asked{"This prescriptionset has been sent.", "Would you like to send modified prescriptions ?"};
        QCOMPARE(answers.texts, QStringList{"Wrong type of prescription form output."} + asked + asked
                                    + QStringList{"Previous version has been sent.\r\nDo you wish to resend this version ?"});
    }

    // What else stands on it is still to reach the pharmacy.
    void aFormLosesAStoppedDrugBeforeItLeaves()
    {
        SendingPrescriber desk;
        const auto send = [] {
            AnswerDialog([](QWidget &dialog) {
                if (!Type(dialog, "cmbReciver", "Apoteket Norr") || !Trigger(dialog, "btnOK"))
                    dialog.close();
            });
        };
        QWidget &form = *desk.New("e-Prescription");
        QVERIFY(Prescribe(form, "dol") && TypeInLine(form, "edtDosage", "1x3") && Prescribe(form, "lipi") && TypeInLine(form, "edtDosage", "1x1"));
        const auto messages = [&] { return desk.clinic.Value("SELECT COUNT(*) FROM MessageOut WHERE Canceled = 0 AND AckRecv IS NULL").toInt(); };
        const int before = messages();
        send();
        QVERIFY(Trigger(form, "btnSave"));
        QVERIFY2(messages() == before + 1, qPrintable(desk.unexpected.texts.join('|')));
        const Recordset lines = desk.Form()[1];
        Ask(&IPrescSV::DiscontinuePrescription, lines.Get<DataRowID>("PrescDataRowID"), 1, AnyUserID(desk.session.user.userID), Today(), {});
        QCOMPARE(messages(), before);

        const int id = desk.Newest("PrescSVForm");
        {
            const Answers refused{mrOk};
            QVERIFY(!desk.active->GetParty()->FindModule(miPrescription)->ProcessDataRow(DataRowID(id)));
            QVERIFY2(refused.texts.value(0).startsWith("Dolprov 500 mg Tablett has been discontinued.") && refused.texts[0].contains("You still have to send: Lipiprov 20 mg Tablett."),
                     qPrintable(refused.texts.join('|')));
        }
        QWidget &again = *desk.Edit(id);
        again.findChild<TZVTreeList *>("TreeListDrugArt")->SetSelectedRow(0);
        QVERIFY(Trigger(again, "btnDelete") && !Trigger(again, "btnDelete"));
        send();
        QVERIFY(Trigger(again, "btnSave"));
        QVERIFY2(messages() == before + 1, qPrintable(desk.unexpected.texts.join('|') + QString::number(desk.Form()[0].Int("Version")) + Texts(desk.Form()[1], "Name").join(',')));
        QCOMPARE(Texts(desk.Form()[1], "Name"), QStringList("Lipiprov"));
        QVERIFY(!GetSent(DataRowID(id)).waitsFor);

        // The pharmacy has a version that could not be called back any more.
        desk.clinic.Run("UPDATE MessageOut SET AckRecv = ? WHERE Canceled = 0", {Now()});
        desk.clinic.Run("UPDATE SentVersion SET Version = 1 WHERE DataRowID = ?", {id});
        desk.clinic.Run("INSERT INTO ToSend (DataRowID, Description, Created, CreatedBy) VALUES (?, '', ?, 100012)", {id, Now()});
        const Answers no{mrNo};
        QVERIFY(Trigger(*desk.Edit(id), "btnSave"));
        QVERIFY(no.texts.size() == 2 && no.texts[0] == "Previous version has been sent.\r\nDo you wish to resend this version ?");
    }

    // It stands there twice, and the pharmacy gets one of them by another form. What he takes off does not hold back the rest, but what he leaves there does,
    // also for another reason.
    void onlyWhatStillStandsOnAFormIsRefused()
    {
        const QString changed = "Lipiprov 20 mg Tablett has another form, strength or dosage now. ", elsewhere = "%1 is already in another prescription. This one is not sent.";
        for (const auto &[second, renewed, before, told] : {
                 std::tuple("dol", 1, elsewhere.arg("Dolprov 500 mg Tablett"), QString()),
                 {"lipi", 2, elsewhere.arg("Dolprov 500 mg Tablett, Lipiprov 20 mg Tablett"), elsewhere.arg("Lipiprov 20 mg Tablett")},
                 {"lipi", 1, changed + elsewhere.arg("Dolprov 500 mg Tablett"), changed + "The prescription is not sent."}}) {
            SendingPrescriber desk;
            const MessageFolders folders(desk.clinic);
            QWidget &form = *desk.New("e-Prescription");
            for (const auto &[drug, dosage] : {std::pair("dol", "1x3"), {second, "1x1"}, {"mag", "1x1"}})
                QVERIFY(Prescribe(form, drug) && TypeInLine(form, "edtDosage", dosage));
            QVERIFY(Send(form) && folders.Waiting() == 1);
            const int both = desk.Newest("PrescSVForm");
            const QStringList drugs = Texts(desk.Form()[1], "PrescDataRowID");
            Answers answers;
            if (before.startsWith(changed)) {
                QWidget &change = *desk.Open<TfrmPrescritionDoseCh>("miPrescription;mcEdit;vsNew:" + drugs[1] + ":DoseCh");
                QVERIFY(Type(change, "edtDosage", "2x2") && Trigger(change, "btnSave"));
            }
            for (int i = 0; i < renewed; ++i) {
                desk.Set(&TZVPrescriptionSettings::lastPrescriptionPatID, PatientID(-1));
                QWidget &renewal = *desk.Copy({{DataRowID(drugs[i].toInt()), -1, "A"}});
                QVERIFY(Type(renewal, "cmbOutput", "e-Prescription") && TypeQuantity(renewal, 0, "1") && Send(renewal) && !folders.Fetch().isEmpty());
            }
            QCOMPARE(GetSent(DataRowID(both)).refusal, before);
            answers.texts.clear();
            QWidget &rest = *desk.Edit(both);
            FocusLine(rest, 0);
            QVERIFY(Trigger(rest, "btnDelete") && (told.isEmpty() ? Send(rest) : Trigger(rest, "btnSave")));
            QCOMPARE(answers.texts.value(0).section("\r\n", 0, 0), told);
            QCOMPARE(folders.Waiting(), int(told.isEmpty()));
        }
    }

    void whoMayNotReadTheNewDosageReadsWhomToAskAndTypesIt()
    {
        SendingPrescriber desk;
        const MessageFolders folders(desk.clinic);
        QWidget &form = *desk.New("e-Prescription");
        QVERIFY(Prescribe(form, "dol") && TypeInLine(form, "edtDosage", "1x3") && Send(form) && !folders.Fetch().isEmpty());
        const int sent = desk.Newest("PrescSVForm");
        const Answers answers{mrOk, mrYes, mrYes, mrYes, mrYes, mrYes, mrYes};
        QWidget &change = *desk.Open<TfrmPrescritionDoseCh>(QString("miPrescription;mcEdit;vsNew:%1:DoseCh").arg(desk.Newest("PrescSV")));
        QVERIFY(Type(change, "edtDosage", "2x2") && Trigger(change, "btnSave"));
        desk.clinic.Run("UPDATE DataRow SET UnitID = 4, OwnerID = 18, Private = ? WHERE DataRowID = ?", {true, desk.Newest("PrescSV")});
        QWidget &again = *desk.Edit(sent);
        QVERIFY(TypeInLine(again, "edtDosage", "2x2") && Send(again));
        QCOMPARE(answers.texts.filter("Dolprov 500 mg Tablett has another dosage now, which you may not read. Ask ").size(), 1);
        QVERIFY2(folders.Waiting() == 1, qPrintable(answers.texts.join('|')));
    }

    // The form is not private, though its dosage is.
    void whoCopiesAFormWithAPrivateDosageReadsWhomToAsk()
    {
        Prescriber desk;
        desk.Show(516);
        const Answers answers{mrYes, mrYes, mrYes, mrYes, mrYes};
        QWidget &change = *desk.Open<TfrmPrescritionDoseCh>("miPrescription;mcEdit;vsNew:1102:DoseCh");
        QVERIFY(Type(change, "edtDosage", "2x2") && Trigger(change, "btnSave"));
        const int dosage = desk.Newest("PrescSV");
        QWidget &renewal = *desk.Copy({{DataRowID(dosage), -1, "A"}});
        QVERIFY(Type(renewal, "cmbOutput", "None") && TypeQuantity(renewal, 0, "1") && Trigger(renewal, "btnSave"));
        desk.clinic.Run("UPDATE DataRow SET UnitID = 4, OwnerID = 18, Private = ? WHERE DataRowID = ?", {true, dosage});
        desk.Set(&TZVPrescriptionSettings::lastPrescriptionPatID, PatientID(-1));
        desk.Copy({{DataRowID(desk.Newest("PrescSVForm")), -1, "F"}});
        QVERIFY2(answers.texts.last().startsWith("Dolprov 500 mg Tablett has another dosage now, which you may not read. Ask "), qPrintable(answers.texts.join('|')));
    }

    // Its other drug is in no prescription, so correcting the one that has left would not bring it, unless he takes it no more.
    void whoSendsACanceledFormAnewReadsHowItsOtherDrugLeaves()
    {
        for (const bool isStopped : {false, true}) {
            SendingPrescriber desk;
            const MessageFolders folders(desk.clinic);
            QWidget &form = *desk.New("e-Prescription");
            QVERIFY(Prescribe(form, "dol") && TypeInLine(form, "edtDosage", "1x3") && Prescribe(form, "lipi") && TypeInLine(form, "edtDosage", "1x1") && Send(form));
            const int canceled = desk.Newest("PrescSVForm");
            const Recordset drugs = desk.Form()[1];
            desk.clinic.Run("UPDATE MessageOut SET Canceled = 1, FileID = NULL WHERE AckRecv IS NULL");
            folders.Fetch();
            desk.Set(&TZVPrescriptionSettings::lastPrescriptionPatID, PatientID(-1));
            QWidget &renewal = *desk.Copy({{drugs.Get<DataRowID>("PrescDataRowID"), -1, "A"}});
            QVERIFY(Type(renewal, "cmbOutput", "e-Prescription") && TypeQuantity(renewal, 0, "1") && Send(renewal) && !folders.Fetch().isEmpty());
            if (isStopped)
                Ask(&IPrescSV::DiscontinuePrescription, DataRowID(desk.Newest("PrescSV")), 1, UserID(12), Today(), QString());
            const Answers answers{mrOk, mrYes};
            QWidget &again = *desk.Edit(canceled);
            QVERIFY(Type(again, "EditInfo", "Ring") && Trigger(again, "btnSave"));
            QCOMPARE(answers.texts, QStringList(isStopped ? "Lipiprov 20 mg Tablett has been discontinued. Dolprov 500 mg Tablett is already in another prescription. This one is not sent.\r\n"
                                                            "Correct the other one if the pharmacy has to know of the change."
                                                          : "Dolprov 500 mg Tablett is already in another prescription. This one is not sent.\r\n"
                                                            "First type new dosages on the form (\"Edit\"), and delete there what is no longer taken or is in a newer prescription."));
            QWidget &rest = *desk.Edit(canceled);
            FocusLine(rest, 0);
            QVERIFY(isStopped || (Trigger(rest, "btnDelete") && Send(rest) && folders.Waiting() == 1));
        }
    }

    void aFormLeavesAsTheMedicationListHasItAndNotOtherwise()
    {
        enum Before { ChangedBack, Slip, ListCorrected, CorrectionDeleted, RenewalCorrected, ListTidied, FirstDeleted };
        enum End { Refused, Leaves, EndsTheOther };
        for (const auto &[before, typed, end] : {std::tuple(ChangedBack, "", Leaves), {ChangedBack, "2x2", Leaves}, {Slip, "1x3", Leaves}, {ListCorrected, "", Refused},
                                                 {ListCorrected, "1 tablett\n3 gånger om dagen", Refused}, {ListCorrected, "1 tablett 3 gånger om dagen.", EndsTheOther},
                                                 {CorrectionDeleted, "1x3", Leaves}, {RenewalCorrected, "1x3", Leaves}, {ListTidied, "", Leaves},
                                                 {FirstDeleted, "1x1", Leaves}}) {
            SendingPrescriber desk;
            const MessageFolders folders(desk.clinic);
            const Answers answers{mrYes, mrYes, mrYes, mrYes, mrYes, mrYes, mrYes};
            QWidget &form = *desk.New("e-Prescription");
            QVERIFY(Prescribe(form, "dol") && TypeInLine(form, "edtDosage", "1x3"));
            QVERIFY((before != ListTidied || TypeInLine(form, "memDosage", "1 tablett\n3 gånger om dagen")) && Send(form));
            const int drug = desk.Newest("PrescSV");
            for (const char *const dosage : before == ChangedBack ? QList{"1x1", "1x3"} : before == FirstDeleted ? QList{"1x1"} : QList<const char *>()) {
                QWidget &change = *desk.Open<TfrmPrescritionDoseCh>(QString("miPrescription;mcEdit;vsNew:%1:DoseCh").arg(desk.Newest("PrescSV")));
                QVERIFY(Type(change, "edtDosage", dosage) && Trigger(change, "btnSave"));
            }
            if (before == ListCorrected)
                QVERIFY(TypeInLine(*desk.Edit(drug), "edtDosage", "1x1") && Trigger(*desk.active, "btnSave"));
            if (before == ListTidied)
                QVERIFY(TypeInLine(*desk.Edit(drug), "memDosage", "1 tablett 3 gånger om dagen") && Trigger(*desk.active, "btnSave"));
            if (before == Slip || before == RenewalCorrected) {
                desk.Set(&TZVPrescriptionSettings::lastPrescriptionPatID, PatientID(-1));
                QWidget &renewal = *desk.Copy({{DataRowID(drug), -1, "A"}});
                QVERIFY(Type(renewal, "cmbOutput", "e-Prescription") && TypeQuantity(renewal, 0, "1"));
                QVERIFY((before != Slip || TypeInLine(renewal, "edtDosage", "1x1")) && Send(renewal));
            }
            if (before == CorrectionDeleted || before == RenewalCorrected) {
                folders.Fetch();
                QWidget &corrected = *desk.Edit(desk.Newest("PrescSVForm"));
                QVERIFY(TypeInLine(corrected, "edtDosage", "1x1") && Send(corrected));
            }
            if (before != ChangedBack && before != ListCorrected && before != ListTidied) {
                const int newest = desk.Newest("PrescSV");
                QVERIFY(newest > drug);
                Recordset wrong = Ask(&IPrescSV::GetPrescription, DataRowID(before == FirstDeleted ? drug : newest));
                wrong.Delete();
                Ask(&IPrescSV::SavePrescription, wrong);
            }
            QCOMPARE(folders.Waiting(), int(before == ListTidied));         // the pharmacy would learn nothing new
            QWidget &again = *desk.Edit(desk.Newest("PrescSVForm"));
            QVERIFY(Type(again, "EditInfo", "Ring") && (!*typed || TypeInLine(again, strlen(typed) > 3 ? "memDosage" : "edtDosage", typed)));
            end == Refused ? Trigger(again, "btnSave") : Send(again);           // he is asked for no pharmacy
            const QString asked = answers.texts.join('|');
            QVERIFY2(folders.Waiting() == (end != Refused) && asked.contains("which then ends") == (end == EndsTheOther)
                         && asked.contains("is not on the medication list") == (end == EndsTheOther), qPrintable(QString::number(before) + asked));
            QVERIFY(end != EndsTheOther || desk.Newest("PrescSV") > drug);          // the patient may have taken that
        }
    }

    void whatAColleagueWritesWhileTheUserIsAskedDoesNotEndUnseen()
    {
        SendingPrescriber desk;
        const MessageFolders folders(desk.clinic);
        QWidget &form = *desk.New("e-Prescription");
        QVERIFY(Prescribe(form, "dol") && TypeInLine(form, "edtDosage", "1x3") && Send(form));
        const DataRowID drug(desk.Newest("PrescSV"));
        const auto correct = [&](const char *dosage) {
            Recordset row = Ask(&IPrescSV::GetPrescription, drug);
            row.Edit();
            row.Set("Dosage", dosage);
            row.Post();
            Ask(&IPrescSV::SavePrescription, row);
        };
        correct("1 om dagen");
        QWidget &again = *desk.Edit(desk.Newest("PrescSVForm"));
        QVERIFY(TypeInLine(again, "edtDosage", "2x2"));
        QStringList told;
        const Answerer before = SetAnswerer([&](const Question &question) {
            told << question.text;
            if (question.text.contains("1 om dagen"))
                correct("5 om dagen");
            return question.buttons & mbYes ? mrYes : mrOk;
        });
        const auto restore = qScopeGuard([&] { SetAnswerer(before); });
        Send(again);
        QVERIFY2(!folders.Waiting() && desk.Newest("PrescSV") == drug.value, qPrintable(told.join('|')));
        QVERIFY(told.size() == 1 && told[0].contains("1 om dagen"));
        Send(again);
        QVERIFY2(folders.Waiting() && told.last().contains("5 om dagen"), qPrintable(told.join('|')));
    }

    // It cannot leave any more, and the list would say otherwise than the pharmacy.
    void whoCorrectsAFormThatWasReplacedHearsWhatThePharmacyHas()
    {
        SendingPrescriber desk;
        const MessageFolders folders(desk.clinic);
        QWidget &form = *desk.New("e-Prescription");
        QVERIFY(Prescribe(form, "dol") && TypeInLine(form, "edtDosage", "1x3") && Send(form));
        const int replaced = desk.Newest("PrescSVForm");
        desk.Set(&TZVPrescriptionSettings::lastPrescriptionPatID, PatientID(-1));
        const Answers told;
        QWidget &renewal = *desk.Copy({{DataRowID(desk.Newest("PrescSV")), -1, "A"}});
        QVERIFY(Type(renewal, "cmbOutput", "e-Prescription") && TypeQuantity(renewal, 0, "1") && TypeInLine(renewal, "edtDosage", "1x1") && Send(renewal));
        QVERIFY(!folders.Fetch().isEmpty());
        const Answers answers{mrOk, mrYes};
        QWidget &former = *desk.Edit(replaced);
        QVERIFY(TypeInLine(former, "edtDosage", "2x2") && Trigger(former, "btnSave"));
        QVERIFY2(answers.texts.filter("Former prescriptions can still be dispensed").size() == 1, qPrintable(answers.texts.join('|')));
        QVERIFY(answers.texts[0].startsWith("Dolprov 500 mg Tablett is already in another prescription."));         // before he chooses a pharmacy
    }

    // The patient could fetch it twice.
    void aRefusedFormDoesNotSendADrugAgainThatWasSentInAnother()
    {
        for (const auto &[hasOther, isFetched] : {std::pair(false, true), {true, true}, {true, false}}) {
            SendingPrescriber desk;
            const MessageFolders folders(desk.clinic);
            QWidget &form = *desk.New("e-Prescription");
            QVERIFY(Prescribe(form, "dol") && TypeInLine(form, "edtDosage", "1x3"));
            QVERIFY(!hasOther || (Prescribe(form, "lipi") && TypeInLine(form, "edtDosage", "1x1")));
            QVERIFY(Send(form));
            const DataRowID refused(desk.Newest("PrescSVForm"));
            folders.Refuse();
            QVERIFY(GetSent(refused).waitsFor);
            desk.Set(&TZVPrescriptionSettings::lastPrescriptionPatID, PatientID(-1));
            QWidget *const renewal = desk.Copy({{desk.Form(refused.value)[1].Get<DataRowID>("PrescDataRowID"), -1, "A"}});
            {
                const Answers told;
                QVERIFY(renewal && Type(*renewal, "cmbOutput", "e-Prescription") && TypeQuantity(*renewal, 0, "1") && Send(*renewal) && folders.Waiting() == 1);
                QVERIFY(!isFetched || !folders.Fetch().isEmpty());
                QCOMPARE(GetSent(refused).waitsFor.value, hasOther ? 12 : 0);
                QCOMPARE(told.texts.join('|'), hasOther ? "You still have to send: Lipiprov 20 mg Tablett. \"New form/Copy\" sends what you tick on the medication list." : "");
            }

            QWidget &again = *desk.Edit(refused.value);
            QCOMPARE(again.findChild<QAction *>("btnSave")->isEnabled(), hasOther);
            const Answers answers;
            const QString refusal = "Dolprov 500 mg Tablett is already in another prescription. This one is not sent.\r\n";
            Type(again, "EditInfo", "Ring");
            Trigger(again, "btnSave");          // he is asked for no pharmacy
            QCOMPARE(answers.texts, QStringList(refusal + (hasOther ? "You still have to send: Lipiprov 20 mg Tablett. \"New form/Copy\" sends what you tick on the medication list."
                                                                    : "Correct the other one if the pharmacy has to know of the change.")));
            QVERIFY(folders.Waiting() == !isFetched && desk.Form(refused.value)[0].Int("Version") == 2);
            QVERIFY(GetSent(refused).waitsFor.value == (hasOther ? 12 : 0));           // it could not leave from there
            const QueuedSending fromList{refused, 2, 0};
            QVERIFY(!desk.active->FindModule(miPrescription)->ProcessDataRow(refused));
            QCOMPARE(answers.texts.last(), hasOther ? answers.texts[0] : refusal.trimmed());
        }
    }

    // The form with both is called back, or was refused before, and its other drug would wait unseen.
    void whoRenewsOneDrugOfAWaitingFormHearsThatTheOtherIsStillToBeSent()
    {
        for (const auto &[output, dosage, isRefused] : {std::tuple("e-Prescription", "1x3", false), {"e-Prescription", "1x1", false}, {"None", "1x1", false},
                                                        {"Telephone prescription", "1x1", false}, {"Telephone prescription", "1x3", false},
                                                        {"Telephone prescription", "1x1", true}, {"e-Prescription", "1x1", true}}) {
            SendingPrescriber desk;
            const MessageFolders folders(desk.clinic);
            QWidget &form = *desk.New("e-Prescription");
            QVERIFY(Prescribe(form, "dol") && TypeInLine(form, "edtDosage", "1x3") && Prescribe(form, "lipi") && TypeInLine(form, "edtDosage", "1x1") && Send(form));
            const DataRowID both(desk.Newest("PrescSVForm"));
            if (isRefused)
                folders.Refuse();
            desk.Set(&TZVPrescriptionSettings::lastPrescriptionPatID, PatientID(-1));
            const Answers answers;
            QWidget *const renewal = desk.Copy({{desk.Form()[1].Get<DataRowID>("PrescDataRowID"), -1, "A"}});
            QVERIFY(renewal && renewal->findChild<QWidget *>("TreeListDrugArt")->isAncestorOf(renewal->focusWidget()));          // no tool gets the first keys
            QVERIFY(Type(*renewal, "cmbOutput", output) && TypeQuantity(*renewal, 0, "1") && TypeInLine(*renewal, "edtDosage", dosage));
            QVERIFY(*output == 'e' ? Send(*renewal) : Trigger(*renewal, "btnSave"));
            QVERIFY(GetSent(both).waitsFor && folders.Waiting() == (*output == 'e'));
            QCOMPARE(answers.texts, QStringList((isRefused ? "" : "The prescription of Dolprov 500 mg Tablett that waited does not leave any more.\r\n")
                                                + QString("You still have to send: ") + QString(*output == 'N' ? "Dolprov 500 mg Tablett, " : "")
                                                + "Lipiprov 20 mg Tablett. \"New form/Copy\" sends what you tick on the medication list."));
        }
    }

    void whoRenewsTwoDrugsOfAWaitingFormHearsOfTheThirdOnce()
    {
        SendingPrescriber desk;
        const MessageFolders folders(desk.clinic);
        QWidget &form = *desk.New("e-Prescription");
        for (const char *const drug : {"dol", "lipi", "kardprov"})
            QVERIFY(Prescribe(form, drug) && TypeInLine(form, "edtDosage", "1x1"));
        QVERIFY(Send(form));
        desk.Set(&TZVPrescriptionSettings::lastPrescriptionPatID, PatientID(-1));
        const DataRowID last(desk.Newest("PrescSV"));
        QWidget &renewal = *desk.Copy({{DataRowID(last.value - 2), -1, "A"}, {DataRowID(last.value - 1), -1, "A"}});
        QVERIFY(Type(renewal, "cmbOutput", "e-Prescription") && TypeQuantity(renewal, 0, "1"));
        FocusLine(renewal, 0);
        const Answers answers;
        QVERIFY(TypeQuantity(renewal, 0, "1") && Send(renewal) && answers.texts.size() == 1);
        QVERIFY2(answers.texts[0].count("You still have to send: Kardprov") == 1, qPrintable(answers.texts[0]));
    }

    // Older forms have the tick alone.
    void whatIsSeenOnAFormIsSentAlsoWhenNothingWasTyped()
    {
        SendingPrescriber desk;
        const MessageFolders folders(desk.clinic);
        QWidget &form = *desk.New("e-Prescription");
        QVERIFY(Prescribe(form, "dol") && TypeInLine(form, "edtDosage", "1x3") && Trigger(form, "cbNecessary") && Send(form));
        folders.Refuse();
        for (const char *const table : {"PrescSV", "PrescSVFormLine"})
            desk.clinic.Run(QString("UPDATE %1 SET Dosage = REPLACE(Dosage, ' when necessary', '') WHERE Name = 'Dolprov'").arg(table));
        const Answers yes{mrYes, mrYes};
        QVERIFY(Send(*desk.Edit(desk.Newest("PrescSVForm"))));
        QVERIFY(QString::fromUtf8(folders.Fetch()).contains("when necessary"));
    }

    // The folder was silent, so the doctor telephones what waits there. It answers during the call, which nobody has to make again.
    void whatIsTelephonedDoesNotLeaveAsAMessageToo()
    {
        for (const bool isSilent : {false, true}) {
            SendingPrescriber desk;
            const MessageFolders folders(desk.clinic);
            QWidget &form = *desk.New("e-Prescription");
            QVERIFY(Prescribe(form, "dol") && TypeInLine(form, "edtDosage", "1x3") && Send(form) && folders.Waiting() == 1 && (!isSilent || folders.SetSilent(true)));
            const DataRowID sent(desk.Newest("PrescSVForm"));
            desk.Set(&TZVPrescriptionSettings::lastPrescriptionPatID, PatientID(-1));
            const Answers answers;
            QWidget &renewal = *desk.Copy({{DataRowID(desk.Newest("PrescSV")), -1, "A"}});
            QVERIFY(Type(renewal, "cmbOutput", "Telephone prescription") && TypeQuantity(renewal, 0, "1") && Trigger(renewal, "btnSave"));
            QCOMPARE(answers.texts, QStringList(isSilent ? "The message folder does not answer. The prescription of Dolprov 500 mg Tablett that waits there is called back as soon as it "
                                                           "does, unless it has been sent already: look into the outbox later."
                                                         : "The prescription of Dolprov 500 mg Tablett that waited does not leave any more."));
            desk.Show(0, 0);
            auto *const calls = desk.Open<TfrmPrescWatchOverView>("miPrescWatch;mcOverView;-1:");
            QVERIFY((!isSilent || folders.SetSilent(false)) && !GetSent(sent).waitsFor && !folders.Waiting());
            calls->TreeList->SetSelectedRow(2);
            QVERIFY2(Trigger(*calls, "btnEdit") && !calls->TreeList->GetRowCount(), qPrintable(answers.texts.join('|')));
        }
    }

    // The pharmacy has the drug in one dosage, and a colleague's prescription of the next one waits.
    void whoPrescribesADrugAnewHearsOfAllThatIsThere()
    {
        for (const bool isSilent : {false, true}) {
            SendingPrescriber desk;
            const MessageFolders folders(desk.clinic);
            QWidget &form = *desk.New("e-Prescription");
            QVERIFY(Prescribe(form, "dol") && TypeInLine(form, "edtDosage", "1x3") && Send(form) && !folders.Fetch().isEmpty());
            const QString former = "Former prescriptions can still be dispensed: Dolprov 500 mg Tablett (2024-06-14, Apoteket Norr, 1x3). A call to the pharmacy can stop that.";
            const auto renew = [&](const char *output) -> QWidget * {
                desk.Set(&TZVPrescriptionSettings::lastPrescriptionPatID, PatientID(-1));
                QWidget *const renewal = desk.Copy({{DataRowID(desk.Newest("PrescSV")), -1, "A"}});
                return renewal && Type(*renewal, "cmbOutput", output) && TypeQuantity(*renewal, 0, "1") ? renewal : nullptr;
            };
            const Answers answers{mrOk};
            QWidget *const next = renew("e-Prescription");
            QVERIFY(next && TypeInLine(*next, "edtDosage", "1x2") && Send(*next) && folders.Waiting() == 1 && (!isSilent || folders.SetSilent(true)));
            QWidget *const telephoned = renew("Telephone prescription");
            QVERIFY(telephoned && Trigger(*telephoned, "btnSave"));
            QCOMPARE(answers.texts, QStringList({former, former + (isSilent ? "\r\nThe message folder does not answer. The prescription of Dolprov 500 mg Tablett that waits there is "
                                                                              "called back as soon as it does, unless it has been sent already: look into the outbox later."
                                                                            : "\r\nThe prescription of Dolprov 500 mg Tablett that waited does not leave any more.")}));
        }
    }

    // Neither a renewal that is newer than the telephoned form, nor the correction of what the pharmacy has.
    void whatIsTelephonedCallsBackNothingElse()
    {
        SendingPrescriber desk;
        const MessageFolders folders(desk.clinic);
        QWidget &form = *desk.New("e-Prescription");
        QVERIFY(Prescribe(form, "dol") && TypeInLine(form, "edtDosage", "1x3") && Send(form) && !folders.Fetch().isEmpty());
        const DataRowID drug(desk.Newest("PrescSV"));
        const int sent = desk.Newest("PrescSVForm");
        Answers answers{mrYes, mrYes, mrYes};
        QVERIFY(Type(*desk.Edit(sent), "EditInfo", "Ring") && Send(*desk.active->GetActiveFrame()) && folders.Waiting() == 1);
        const auto renew = [&](const char *output) {
            desk.Set(&TZVPrescriptionSettings::lastPrescriptionPatID, PatientID(-1));
            QWidget &renewal = *desk.Copy({{drug, -1, "A"}});
            return Type(renewal, "cmbOutput", output) && TypeQuantity(renewal, 0, "1") && (*output == 'e' ? Send(renewal) : Trigger(renewal, "btnSave"));
        };
        QVERIFY(renew("Telephone prescription") && folders.Waiting() == 1);
        const int telephoned = desk.Newest("PrescSVForm");
        QVERIFY(renew("e-Prescription") && folders.Waiting() == 2);
        QVERIFY(Type(*desk.Edit(telephoned), "EditInfo", "Ring") && Trigger(*desk.active->GetActiveFrame(), "btnSave"));
        QVERIFY(desk.Form(telephoned)[0].Int("Version") == 2 && folders.Waiting() == 2);
    }

    // One drug was corrected on a form that the pharmacy has, and then the other one on the medication list, so the form stays here. Who gave both on a new form read at once
    // that the first was still to be sent.
    void whatWasGivenOnANewFormIsNotStillToBeSent()
    {
        SendingPrescriber desk;
        const MessageFolders folders(desk.clinic);
        QWidget &form = *desk.New("e-Prescription");
        QVERIFY(Prescribe(form, "dol") && TypeInLine(form, "edtDosage", "1x3") && Prescribe(form, "lipi") && TypeInLine(form, "edtDosage", "1x1"));
        QVERIFY(Send(form) && !folders.Fetch().isEmpty());
        const int sent = desk.Newest("PrescSVForm");
        const Answers answers{mrOk, mrYes, mrOk};
        QWidget &correction = *desk.Edit(sent);
        FocusLine(correction, 0);
        QVERIFY(TypeInLine(correction, "edtDosage", "1x2") && Send(correction) && folders.Waiting() == 1);
        const Recordset lines = desk.Form(sent)[1];
        const QStringList drugs = Texts(lines, "PrescDataRowID");
        QVERIFY(TypeInLine(*desk.Edit(drugs[1].toInt()), "edtDosage", "1x3") && Trigger(*desk.active, "btnSave") && !folders.Waiting());
        QVERIFY2(answers.texts.last().contains("You still have to send: Dolprov 500 mg Tablett, Lipiprov 20 mg Tablett, as a new version."), qPrintable(answers.texts.join('|')));
        desk.Set(&TZVPrescriptionSettings::lastPrescriptionPatID, PatientID(-1));
        QWidget &renewal = *desk.Copy({{DataRowID(drugs[0].toInt()), -1, "A"}, {DataRowID(drugs[1].toInt()), -1, "A"}});
        QVERIFY(Type(renewal, "cmbOutput", "Telephone prescription") && TypeQuantity(renewal, 0, "1"));
        FocusLine(renewal, 0);
        QVERIFY(TypeQuantity(renewal, 0, "1") && Trigger(renewal, "btnSave"));
        QCOMPARE(GetSent(DataRowID(sent)).open, "");
    }

    // He has given the drug by telephone himself, and corrects something else. Who then said No kept that from the pharmacy.
    void whoCorrectsAFormIsNotAskedAboutWhatWasTelephonedBefore()
    {
        SendingPrescriber desk;
        const MessageFolders folders(desk.clinic);
        QWidget &form = *desk.New("e-Prescription");
        QVERIFY(Prescribe(form, "lipi") && TypeInLine(form, "edtDosage", "1x1") && Prescribe(form, "dol") && TypeInLine(form, "edtDosage", "1x3"));
        QVERIFY(Send(form) && !folders.Fetch().isEmpty());
        const int sent = desk.Newest("PrescSVForm");
        desk.Set(&TZVPrescriptionSettings::lastPrescriptionPatID, PatientID(-1));
        QWidget &renewal = *desk.Copy({{DataRowID(desk.Newest("PrescSV")), -1, "A"}});
        QVERIFY(Type(renewal, "cmbOutput", "Telephone prescription") && TypeQuantity(renewal, 0, "1") && Trigger(renewal, "btnSave"));
        const Answers answers{mrOk, mrYes};
        QWidget &correction = *desk.Edit(sent);
        FocusLine(correction, 0);
        QVERIFY(TypeInLine(correction, "edtDosage", "1x2") && Send(correction) && folders.Waiting() == 1);
        QVERIFY2(answers.texts.filter("prescribe that again").isEmpty(), qPrintable(answers.texts.join('|')));
    }

    void whoHasToCallReadsWhichOfTwoPharmaciesOfOneName()
    {
        SendingPrescriber desk;
        QWidget &form = *desk.New("Telephone prescription");
        QVERIFY(Prescribe(form, "dol") && TypeInLine(form, "edtDosage", "1x3") && Trigger(form, "btnSave"));
        desk.clinic.Run("UPDATE Address SET Name = 'Apoteket Norr', NameFold = 'apoteket norr' WHERE Name = 'Apoteket Söder'");
        const Answers answers;
        QWidget &change = *desk.Open<TfrmPrescritionDoseCh>(QString("miPrescription;mcEdit;vsNew:%1:DoseCh").arg(desk.Newest("PrescSV")));
        QVERIFY(Type(change, "edtDosage", "1x2") && Trigger(change, "btnSave"));
        QVERIFY2(answers.texts.join("").startsWith("If the prescription of Dolprov 500 mg Tablett (2024-06-15, Apoteket Norr, Norra torget 2, Norrstad, 1x3) has been telephoned"),
                 qPrintable(answers.texts.join('|')));
    }

    // The renewal says the former dosage, so it cannot leave any more.
    void whoCorrectsAFormHearsWhatBecomesOfItsRenewal()
    {
        for (const auto &[way, isFetched] : {std::pair("T", false), {"T", true}, {"P", false}}) {
            SendingPrescriber desk;
            TestPrinter printer;
            const MessageFolders folders(desk.clinic);
            QWidget &form = *desk.New("Telephone prescription");
            QVERIFY(Prescribe(form, "dol") && TypeInLine(form, "edtDosage", "1x3") && Trigger(form, "btnSave"));
            const int telephoned = desk.Newest("PrescSVForm");
            desk.Set(&TZVPrescriptionSettings::lastPrescriptionPatID, PatientID(-1));
            Answers answers{mrOk, mrYes, mrYes, mrYes};
            QWidget &renewal = *desk.Copy({{DataRowID(desk.Newest("PrescSV")), -1, "A"}});
            QVERIFY(Type(renewal, "cmbOutput", "e-Prescription") && TypeQuantity(renewal, 0, "1") && Send(renewal) && folders.Waiting() == 1);
            QVERIFY2(answers.texts.join("").startsWith("If the prescription of Dolprov 500 mg Tablett (2024-06-14, Apoteket Norr, 1x3) has been telephoned,"), qPrintable(answers.texts.join('|')));
            answers.texts.clear();
            QVERIFY(!isFetched || !folders.Fetch().isEmpty());
            const DataRowID renewed(desk.Newest("PrescSVForm"));
            desk.clinic.Run("UPDATE PrescSVForm SET DeliveryType = ? WHERE DataRowID = ?", {way, telephoned});
            if (*way == 'P')
                AnswerDialog([](QWidget &printers) {
                    AnswerDialog([](QWidget &paper) { Trigger(paper, "btnOK"); });
                    Trigger(printers, "btnOk");
                });
            QVERIFY(TypeInLine(*desk.Edit(telephoned), "edtDosage", "1x1") && Trigger(*desk.active->GetActiveFrame(), "btnSave") && !folders.Waiting());
            QCOMPARE(GetSent(renewed).open, "");
            const QString firstPaper = *way == 'P' ? "Former prescriptions on paper can still be dispensed: Dolprov 500 mg Tablett (2024-06-14, 1x3).\r\n" : "";
            QCOMPARE(answers.texts.mid(*way == 'P'),
                     QStringList(isFetched ? "Former prescriptions can still be dispensed: Dolprov 500 mg Tablett (2024-06-15, Apoteket Norr, 1x3). A call to the pharmacy can stop that."
                                           : firstPaper + "The prescription of Dolprov 500 mg Tablett that waited does not leave any more."));
        }
    }

    // He typed the dosage of the newer one into the old form, and the patient got both.
    void whoWritesAnOldFormAnewIsAskedAboutWhatHasGoneOutSince()
    {
        enum Fate { NotWritten, ByHand, Waits, Fetched, CalledBack, Refused, Deleted };
        const QString dol = "Dolprov 500 mg Tablett", both = "Lipiprov 20 mg Tablett, " + dol, none;
        // "K": he does not want the paper anew.
        for (const auto &[old, newer, fate, asked] : {
                 std::tuple('P', "E", Waits, dol), {'P', "E", Waits, both}, {'P', "E", Fetched, dol}, {'P', "T", ByHand, dol}, {'P', "P", ByHand, both},
                 {'P', "", NotWritten, none}, {'P', "E", CalledBack, none}, {'P', "E", Refused, none}, {'P', "P", Deleted, none}, {'K', "E", Waits, none},
                 {'E', "E", Waits, dol}, {'E', "E", Fetched, dol}, {'E', "E", CalledBack, none}}) {
            const QByteArray row = QString("%1, then %2 (%3), asked about %4").arg(old).arg(newer).arg(fate).arg(asked).toUtf8();
            SendingPrescriber desk;
            const TestPrinter printer;
            const MessageFolders folders(desk.clinic);
            const bool isSent = old == 'E';
            const auto write = [&](QWidget &form, const char *way) {
                const bool isWritten = *way == 'E' ? Type(form, "cmbOutput", "e-Prescription") && Send(form)
                                                   : Type(form, "cmbOutput", "Telephone prescription") && Trigger(form, "btnSave");
                const DataRowID written(desk.Newest("PrescSVForm"));
                desk.clinic.Run("UPDATE PrescSVForm SET DeliveryType = ? WHERE DataRowID = ?", {way, written});
                return isWritten ? written : DataRowID();
            };
            QWidget &form = *desk.New();
            QVERIFY(Prescribe(form, "lipi") && TypeInLine(form, "edtDosage", "1x1") && Prescribe(form, "dol") && TypeInLine(form, "edtDosage", "1x3"));
            const DataRowID former = write(form, isSent ? "E" : "P");
            QVERIFY2(former && (!isSent || !folders.Fetch().isEmpty()), row);
            const int drug = desk.Newest("PrescSV");
            const Answers told;
            QWidget &change = *desk.Open<TfrmPrescritionDoseCh>(QString("miPrescription;mcEdit;vsNew:%1:DoseCh").arg(drug));
            QVERIFY(Type(change, "edtDosage", "1x1") && Trigger(change, "btnSave"));
            if (fate != NotWritten) {
                TCopyPrescList copies{{DataRowID(desk.Newest("PrescSV")), -1, "A"}};
                if (asked == both)
                    copies << TPrescCopyRec{DataRowID(drug - 1), -1, "A"};
                desk.Set(&TZVPrescriptionSettings::lastPrescriptionPatID, PatientID(-1));
                QWidget &renewal = *desk.Copy(copies);
                for (int i = 0; i < copies.size(); ++i) {
                    FocusLine(renewal, i);
                    TypeQuantity(renewal, 0, "1");
                }
                const DataRowID since = write(renewal, newer);
                QVERIFY2(since && (fate != Fetched || !folders.Fetch().isEmpty()), row);
                if (fate == CalledBack)
                    std::dynamic_pointer_cast<IDRMsgOut>(CoPrescSV::CreateRemote("localhost"))->SetToSend(FrameData()->ticket, since, {});
                if (fate == Refused)
                    folders.Refuse();
                desk.clinic.Run("UPDATE DataRow SET Deleted = ? WHERE DataRowID = ?", {fate == Deleted, since});
            }

            QWidget &again = *desk.Edit(former.value);
            FocusLine(again, 1);
            QVERIFY(TypeInLine(again, "edtDosage", "1x1"));
            QTimer confirming;              // printer and paper
            connect(&confirming, &QTimer::timeout, this, [] {
                if (QWidget *const dialog = QApplication::activeModalWidget())
                    Trigger(*dialog, "btnOk") || Trigger(*dialog, "btnOK");
            });
            if (!isSent)
                confirming.start(5);
            const int waiting = folders.Waiting();
            const auto save = [&](TModalResult answer) {
                const Answers answers{old == 'K' ? mrNo : mrYes, answer};
                isSent ? Send(again) : Trigger(again, "btnSave");
                return answers.texts.filter("prescribe that again").join('|');
            };
            const auto gone = [&] { return std::pair(printer.jobs + folders.Waiting() - waiting, desk.Form(former.value)[0].Int("Version")); };
            const QString question = asked.isEmpty() ? none : "Already in another prescription: " + asked + ".\r\nDo you want to prescribe that again?";
            if (!asked.isEmpty())
                QVERIFY2(save(mrNo) == question && gone() == std::pair(0, 1), row);
            QVERIFY2(save(mrYes) == question && gone() == std::pair(old == 'K' ? 0 : 1, 2), row);
        }
    }

    // The dosage was changed before the call, or taken back again after it.
    void whatNobodyHasReadOutIsSentOnANewForm()
    {
        for (const bool isTakenBack : {false, true}) {
            SendingPrescriber desk;
            QWidget &form = *desk.New("Telephone prescription");
            QVERIFY(Prescribe(form, "lipi") && TypeInLine(form, "edtDosage", "1x1"));         // this one is read out
            QVERIFY(Prescribe(form, "dol") && TypeInLine(form, "edtDosage", "1x3") && Trigger(form, "btnSave"));
            const DataRowID telephoned(desk.Newest("PrescSVForm"));
            const Answers told{mrOk};
            QWidget &change = *desk.Open<TfrmPrescritionDoseCh>(QString("miPrescription;mcEdit;vsNew:%1:DoseCh").arg(desk.Newest("PrescSV")));
            QVERIFY(Type(change, "edtDosage", "1x1") && Trigger(change, "btnSave"));
            Ask(&IPrescSVWatch::SetPrescriptionReady, telephoned);
            QCOMPARE(GetSent(telephoned).open, "Dolprov 500 mg Tablett");
            if (isTakenBack) {
                Recordset entry = desk.Entry();
                entry.Delete();
                Ask(&IPrescSV::SavePrescription, entry);
            }
            const Sent sent = GetSent(telephoned);          // before "To send" asks for password and pharmacy
            QCOMPARE(DrugNews::WhoSends(sent, sent.refusal), "This is a telephone prescription. It is not sent.\r\n"
                                                  "You still have to send: Dolprov 500 mg Tablett. \"New form/Copy\" sends what you tick on the medication list.");
        }
    }

    // Nobody would read it out, whatever the prescriber agrees to.
    void aFormerDosageIsNotTelephonedAgain()
    {
        Prescriber desk;
        QWidget &form = *desk.New("Telephone prescription");
        QVERIFY(Prescribe(form, "dol") && TypeInLine(form, "edtDosage", "1x3") && Trigger(form, "btnSave"));
        const DataRowID drug(desk.Newest("PrescSV")), telephoned(desk.Newest("PrescSVForm"));
        Answers answers{mrOk, mrYes, mrYes};
        QWidget &change = *desk.Open<TfrmPrescritionDoseCh>(QString("miPrescription;mcEdit;vsNew:%1:DoseCh").arg(drug.value));
        QVERIFY(Type(change, "edtDosage", "1x1") && Trigger(change, "btnSave"));
        answers.texts.clear();
        QVERIFY(Type(*desk.Edit(telephoned.value), "EditInfo", "Ring") && Trigger(*desk.active->GetActiveFrame(), "btnSave"));
        QCOMPARE(answers.texts, QStringList("Dolprov 500 mg Tablett has another form, strength or dosage now. Type that here, or use \"New form/Copy\" on the medication list."));
        QCOMPARE(desk.Form()[0].Int("Version"), 1);
    }

    // Else the caller would go on reading out their former dosage: on a telephone form no drug can be deleted.
    void besideADiscontinuedDrugTheOthersAreCorrected()
    {
        Prescriber desk;
        QWidget &form = *desk.New("Telephone prescription");
        QVERIFY(Prescribe(form, "dol") && TypeInLine(form, "edtDosage", "1x3"));
        QVERIFY(Prescribe(form, "lipi") && TypeInLine(form, "edtDosage", "1x1") && Trigger(form, "btnSave"));
        const DataRowID telephoned(desk.Newest("PrescSVForm")), drug(desk.Form()[1].Int("PrescDataRowID"));
        Ask(&IPrescSV::DiscontinuePrescription, drug, 1, AnyUserID(desk.session.user.userID), Today(), {});
        const Answers answers{mrYes};
        QVERIFY(TypeInLine(*desk.Edit(telephoned.value), "edtDosage", "1x2") && Trigger(*desk.active->GetActiveFrame(), "btnSave"));
        QCOMPARE(answers.texts, QStringList());
        QCOMPARE(Texts(desk.Form()[1], "ShortDosage"), (QStringList{"1x3", "1x2"}));
        QCOMPARE(Texts(Ask(&IPrescSVWatch::GetStoppedDrugs, telephoned), "DataRowID"), QStringList(QString::number(drug.value)));
    }

    // The medication list has no words of its own for them.
    void everyKindOfDrugIsReadOutAsItWasWritten()
    {
        Prescriber desk;
        QWidget &form = *desk.New("Telephone prescription");
        QVERIFY(Prescribe(form, "dol") && TypeInLine(form, "edtDosage", "1x3") && Trigger(PageInFront(form), "cbNecessary"));
        QVERIFY(Prescribe(form, "sov") && TypeInLine(form, "memDosage", "1 till natten ") && TypeInLine(form, "edtStrengthStr", "fem") && TypeInLine(form, "edtAntStr", "tio"));
        QVERIFY(Trigger(form, "miExtempore") && TypeInLine(form, "edtName", "Salva") && TypeInLine(form, "memDosage", "2 gånger\n om dagen"));
        QVERIFY(Trigger(form, "miLicenceDrug") && TypeInLine(form, "edtName", "Utlandsprov") && TypeInLine(form, "edtStrength", "2,5 mg")
                && TypeInLine(form, "memDosage", "1 vid behov"));
        QVERIFY(Trigger(form, "miFreeDrug") && TypeInLine(form, "edtName", "Te") && Trigger(form, "btnSave"));
        const DataRowID written(desk.Newest("PrescSVForm"));
        QCOMPARE(desk.Form()[1].RecordCount(), 5);
        QCOMPARE(Texts(Ask(&IPrescSVWatch::GetStoppedDrugs, written), "DataRowID"), QStringList());
    }

    // The drug waited in the outbox when the form was written: is it lost with that, or does it leave twice? Nobody knows whether a call has stopped it.
    void aTelephonePrescriptionThatIsDeletedGivesTheDrugBack()
    {
        const QString waits = "\r\nStill to be sent, on the \"To send\" list of Anna Berg: Dolprov 500 mg Tablett.",
                      there = "Former prescriptions can still be dispensed: Dolprov 500 mg Tablett (2024-06-15, Apoteket Norr, deleted, 1x3). A call to the pharmacy can stop that.",
                      telephoned = "If the prescription of Dolprov 500 mg Tablett has been telephoned, the pharmacy goes on with it. A call can stop that.";
        for (const auto &[way, text] : {std::pair("T", telephoned + waits), {"P", "If the prescription of Dolprov 500 mg Tablett was printed, the paper can still be dispensed." + waits},
                                        {"done", there + waits}, {"expired", waits.trimmed()}}) {
            SendingPrescriber desk;
            const MessageFolders folders(desk.clinic);
            QWidget &form = *desk.New("e-Prescription");
            QVERIFY(Prescribe(form, "dol") && TypeInLine(form, "edtDosage", "1x3") && Send(form));
            const DataRowID sent(desk.Newest("PrescSVForm"));
            desk.Set(&TZVPrescriptionSettings::lastPrescriptionPatID, PatientID(-1));
            const Answers answers;
            QWidget &renewal = *desk.Copy({{DataRowID(desk.Newest("PrescSV")), -1, "A"}});
            QVERIFY(Type(renewal, "cmbOutput", "Telephone prescription") && TypeQuantity(renewal, 0, "1") && Trigger(renewal, "btnSave") && !folders.Waiting());
            const DataRowID renewed(desk.Newest("PrescSVForm"));
            if (*way == 'P')
                desk.clinic.Run("UPDATE PrescSVForm SET DeliveryType = 'P' WHERE DataRowID = ?", {renewed});
            else if (*way == 'd')
                Ask(&IPrescSVWatch::SetPrescriptionReady, renewed);
            else if (*way == 'e')
                desk.clinic.Run("UPDATE PrescSVFormLine SET ValidPeriod = (SELECT MIN(StartDate) FROM PrescSV)");
            auto *const list = desk.Open<TfrmPrescriptionOverView>("miPrescription;mcOverView;-1:");
            list->TreeList->FullExpand();
            list->TreeList->SetSelectedRow(list->TreeList->FindRow(1, "Dolprov 500 mg, 20 st"));        // the newer form
            const Answers told{mrOk};
            QVERIFY(Trigger(*list, "btnDelete"));
            QCOMPARE(told.texts.value(1), text);
            QCOMPARE(GetSent(sent).open, "Dolprov 500 mg Tablett");
            QCOMPARE(GetSent(sent).sentSince, *way == 'd' ? "Dolprov 500 mg Tablett" : "");            // so he is asked
        }
    }

    // The patient could fetch the former dosage, too, and only who knows that telephones.
    void whoRenewsADrugInAnotherDosageHearsThatThePharmacyHasTheFormer()
    {
        for (const auto &[hasOther, isCorrected, isOnList] : {std::tuple(false, false, false), {true, false, false}, {false, true, false}, {false, true, true}}) {
            SendingPrescriber desk;
            const MessageFolders folders(desk.clinic);
            QWidget &form = *desk.New("e-Prescription");
            QVERIFY(Prescribe(form, "dol") && TypeInLine(form, "edtDosage", "1x3"));
            QVERIFY(!hasOther || (Prescribe(form, "lipi") && TypeInLine(form, "edtDosage", "1x1")));
            QVERIFY(Send(form));
            const int first = desk.Newest("PrescSVForm");
            const DataRowID drug = desk.Form(first)[1].Get<DataRowID>("PrescDataRowID");
            const auto renew = [&](const char *dosage) {
                desk.Set(&TZVPrescriptionSettings::lastPrescriptionPatID, PatientID(-1));
                QWidget *const renewal = desk.Copy({{drug, -1, "A"}});
                return renewal && Type(*renewal, "cmbOutput", "e-Prescription") && TypeQuantity(*renewal, 0, "1") && TypeInLine(*renewal, "edtDosage", dosage)
                    && Send(*renewal);
            };
            const Answers answers{mrYes, mrYes, mrYes};
            QVERIFY(!folders.Fetch().isEmpty() && renew("1x3"));
            QCOMPARE(answers.texts, QStringList());
            QVERIFY(!folders.Fetch().isEmpty());
            const auto correct = [&](QWidget &renewed) { return TypeInLine(renewed, "edtDosage", "1x1") && Send(renewed); };       // the second form, beside the first
            if (isOnList) {
                QWidget &change = *desk.Open<TfrmPrescritionDoseCh>(QString("miPrescription;mcEdit;vsNew:%1:DoseCh").arg(desk.Newest("PrescSV")));
                QVERIFY(Type(change, "edtDosage", "1x1") && Trigger(change, "btnSave"));
            }
            QVERIFY(isCorrected ? correct(*desk.Edit(desk.Newest("PrescSVForm"))) : renew("1x1"));
            const QStringList told = answers.texts.filter("Former").mid(isOnList);
            QVERIFY2(told.size() == 1 && told[0].contains("Apoteket Norr, 1x3") && !told[0].contains("1x1"), qPrintable(told.join('|')));
            QVERIFY(!GetSent(DataRowID(first)).waitsFor);
        }
    }

    // Only the list of what is to be telephoned tells whether somebody has called there. What has expired nobody dispenses any more.
    void whoChangesADosageHearsWhoMayStillDispenseTheFormer()
    {
        const QString there = "Former prescriptions can still be dispensed: Dolprov 500 mg Tablett (%1, Apoteket Norr, 1x3). A call to the pharmacy can stop that.",
                      paper = "Former prescriptions on paper can still be dispensed: Dolprov 500 mg Tablett (%1, 1x3).",
                      maybe = "If the prescription of Dolprov 500 mg Tablett (%1, Apoteket Norr, 1x3) has been telephoned, the pharmacy goes on with it. A call can stop that.";
        for (const auto &[way, isRenewed, told] : {std::tuple("done", false, there), {"done", true, there}, {"T", false, maybe}, {"T", true, maybe}, {"P", false, paper}, {"P", true, paper}})
            for (const bool hasExpired : {false, true}) {
                Prescriber desk;
                QWidget &form = *desk.New("Telephone prescription");
                QVERIFY(Prescribe(form, "dol") && TypeInLine(form, "edtDosage", "1x3") && Trigger(form, "btnSave"));
                const DataRowID drug(desk.Newest("PrescSV"));
                if (*way == 'd')
                    Ask(&IPrescSVWatch::SetPrescriptionReady, DataRowID(desk.Newest("PrescSVForm")));
                else
                    desk.clinic.Run("UPDATE PrescSVForm SET DeliveryType = ? WHERE DataRowID = ?", {way, desk.Newest("PrescSVForm")});
                desk.clinic.Run("UPDATE PrescSVFormLine SET ValidPeriod = ?", {SqlValue::Of(Day("ValidPeriod"), QVariant::fromValue(Today().AddDays(hasExpired ? -1 : 0)))});
                desk.Set(&TZVPrescriptionSettings::lastPrescriptionPatID, PatientID(-1));
                const Answers answers;
                const auto renew = [&](const char *dosage) {
                    QWidget &renewal = *desk.Copy({{DataRowID(desk.Newest("PrescSV")), -1, "A"}});
                    return Type(renewal, "cmbOutput", "Telephone prescription") && TypeQuantity(renewal, 0, "1") && TypeInLine(renewal, "edtDosage", dosage)
                        && Trigger(renewal, "btnSave");
                };
                if (isRenewed) {
                    QVERIFY(renew("1x1"));
                } else {
                    QWidget &change = *desk.Open<TfrmPrescritionDoseCh>(QString("miPrescription;mcEdit;vsNew:%1:DoseCh").arg(drug.value));
                    QVERIFY(Type(change, "edtDosage", "1x1") && Trigger(change, "btnSave"));
                }
                QCOMPARE(answers.texts, hasExpired ? QStringList() : QStringList(told.arg(isRenewed ? "2024-06-14" : "2024-06-15")
                                                                                + (isRenewed ? "" : "\r\nNo valid prescription of Dolprov 500 mg Tablett in the present dosage is known.")));
            }
    }

    // The renewal that said so stands on "To send", and takes the notice with it.
    void whoSendsAgainWhatWasCalledBackHearsThatThePharmacyHasTheFormer()
    {
        SendingPrescriber desk;
        const MessageFolders folders(desk.clinic);
        QWidget &form = *desk.New("e-Prescription");
        QVERIFY(Prescribe(form, "dol") && TypeInLine(form, "edtDosage", "1x3") && Prescribe(form, "lipi") && TypeInLine(form, "edtDosage", "1x1"));
        QVERIFY(Send(form) && !folders.Fetch().isEmpty());
        const DataRowID other(desk.Newest("PrescSV"));
        Answers answers{mrOk, mrOk, mrOk};
        const auto renew = [&](const char *dosage, const QList<DataRowID> &drugs) {
            TCopyPrescList copies;
            for (const DataRowID drug : drugs)
                copies << TPrescCopyRec{drug, -1, "A"};
            desk.Set(&TZVPrescriptionSettings::lastPrescriptionPatID, PatientID(-1));
            QWidget &renewal = *desk.Copy(copies);
            for (int i = int(drugs.size()) - 1; i >= 0; --i) {
                renewal.findChild<TZVTreeList *>("TreeListDrugArt")->SetSelectedRow(i);
                TypeQuantity(renewal, 0, "1");
            }
            return TypeInLine(renewal, "edtDosage", dosage) && Type(renewal, "cmbOutput", "e-Prescription") && Send(renewal);
        };
        QVERIFY(renew("1x1", {DataRowID(other.value - 1), other}));
        Ask(&IPrescSV::DiscontinuePrescription, other, 1, AnyUserID(desk.session.user.userID), Today(), {});
        answers.texts.clear();
        QVERIFY(!folders.Waiting() && renew("1x1", {DataRowID(desk.Newest("PrescSV"))}));
        QCOMPARE(answers.texts, QStringList("Former prescriptions can still be dispensed: Dolprov 500 mg Tablett (2024-06-14, Apoteket Norr, 1x3). A call to the pharmacy can stop that."));
    }

    // Nobody has looked into the folder since the pharmacy has got the form, which then waited as if it were still to leave.
    void aFormThatThePharmacyHasIsNotToSendWhenADrugIsChanged()
    {
        SendingPrescriber desk;
        const MessageFolders folders(desk.clinic);
        QWidget &form = *desk.New("e-Prescription");
        QVERIFY(Prescribe(form, "dol") && TypeInLine(form, "edtDosage", "1x3") && Prescribe(form, "lipi") && TypeInLine(form, "edtDosage", "1x1") && Send(form));
        const DataRowID id(desk.Newest("PrescSVForm"));
        QWidget &change = *desk.Open<TfrmPrescritionDoseCh>(QString("miPrescription;mcEdit;vsNew:%1:DoseCh").arg(desk.Form()[1].Int("PrescDataRowID")));
        const Answers answers{mrOk, mrOk, mrNo};
        QVERIFY(Type(change, "edtDosage", "1x1") && !folders.Fetch().isEmpty() && Trigger(change, "btnSave"));
        QCOMPARE(answers.texts, QStringList("Former prescriptions can still be dispensed: Dolprov 500 mg Tablett (2024-06-15, Apoteket Norr, 1x3). A call to the pharmacy can stop that.\r\n"
                                            "No valid prescription of Dolprov 500 mg Tablett in the present dosage is known."));
        QVERIFY(!GetSent(id).waitsFor);

        // What stands there all the same goes from the list when the user does not want to send it.
        desk.clinic.Run("INSERT INTO ToSend (DataRowID, Description, Created, CreatedBy, AfterMsgOutID) SELECT ?, '', ?, 100012, MAX(MsgOutID) FROM MessageOut",
                        {id, Now()});
        QVERIFY(GetSent(id).waitsFor && Trigger(*desk.Edit(id.value), "btnSave"));
        QVERIFY2(!GetSent(id).waitsFor && answers.texts.size() == 4, qPrintable(answers.texts.join('|')));
    }

    // The pharmacy has the form. Whoever took another way than this one would give its drugs twice.
    void whoCorrectsAnAmountThatIsRefusedCanDoWhatHeReads()
    {
        const QString changed = "%1 has another form, strength or dosage now. ", stopped = "%1 has been discontinued. ", refused = "The prescription is not sent.",
                      edit = refused + "\r\nFirst type new dosages on the form (\"Edit\"), and delete there what is no longer taken or is in a newer prescription.",
                      waiting = QString(edit).replace("\r\n", "\r\nYou still have to send: %1, as a new version. "), dol = "Dolprov 500 mg Tablett", mag = "Magprov 20 mg Kapsel, hård";
        for (const auto &[second, happens, told] : {std::tuple("mag", "c ", changed.arg(dol) + edit), {"mag", "cc", changed.arg(dol) + changed.arg(mag) + edit},
                                                    {"dol", "c ", changed.arg(dol) + edit}, {"mag", "cs", changed.arg(dol) + stopped.arg(mag) + edit},
                                                    {"mag", " s", stopped.arg(mag) + edit}, {"mag", "r ", changed.arg(dol) + edit},
                                                    {"mag", "c w", changed.arg(dol) + waiting.arg("Dolprov 500 mg Tablett, Lipiprov 20 mg Tablett")},
                                                    {"mag", " sw", stopped.arg(mag) + waiting.arg("Lipiprov 20 mg Tablett")},
                                                    {"mag", "r w", changed.arg(dol) + waiting.arg("Lipiprov 20 mg Tablett")}}) {
            SendingPrescriber desk;
            const MessageFolders folders(desk.clinic);
            QWidget &form = *desk.New("e-Prescription");
            for (const char *const drug : {"dol", second, "lipi"})
                QVERIFY(Prescribe(form, drug) && TypeInLine(form, "edtDosage", "1x3"));
            QVERIFY(Send(form) && !folders.Fetch().isEmpty());
            const int id = desk.Newest("PrescSVForm");
            const QStringList drugs = Texts(desk.Form()[1], "PrescDataRowID");
            Answers answers{mrOk, mrNo, mrOk, mrOk};
            const auto correct = [&](const char *quantity) {
                QWidget &correction = *desk.Edit(id);
                FocusLine(correction, 2);
                return TypeQuantity(correction, 0, quantity) && Trigger(correction, "btnSave");
            };
            const bool waits = happens[2] == 'w';       // another amount, on the "To send" list
            if (waits) {
                QVERIFY(correct("3"));
                std::dynamic_pointer_cast<IDRMsgOut>(CoPrescSV::CreateRemote("localhost"))->SetToSend(FrameData()->ticket, DataRowID(id), "Not sent yet");
            }
            for (int i = 0; i < 2; ++i)
                if (const DataRowID drug(drugs[i].toInt()); happens[i] == 's') {
                    Ask(&IPrescSV::DiscontinuePrescription, drug, 1, AnyUserID(desk.session.user.userID), Today(), {});
                } else if (happens[i] == 'r') {         // the pharmacy has the new dosage by another form
                    desk.Set(&TZVPrescriptionSettings::lastPrescriptionPatID, PatientID(-1));
                    QWidget &renewal = *desk.Copy({{drug, -1, "A"}});
                    QVERIFY(Type(renewal, "cmbOutput", "e-Prescription") && TypeQuantity(renewal, 0, "1") && TypeInLine(renewal, "edtDosage", "1x1") && Send(renewal));
                    QVERIFY(!folders.Fetch().isEmpty());
                } else if (happens[i] == 'c') {
                    QWidget &change = *desk.Open<TfrmPrescritionDoseCh>(QString("miPrescription;mcEdit;vsNew:%1:DoseCh").arg(drug.value));
                    QVERIFY(Type(change, "edtDosage", "1x1") && Trigger(change, "btnSave"));
                }
            answers.texts.clear();
            QVERIFY(correct("4") && !folders.Waiting());
            QCOMPARE(answers.texts, waits ? QStringList{told} : (QStringList{"This prescriptionset has been sent.", told}));
            const Answers resends{mrYes};
            QWidget &again = *desk.Edit(id);
            for (const int i : {1, 0})
                if (happens[i] != ' ') {
                    FocusLine(again, i);
                    QVERIFY2(happens[i] == 'c' ? TypeInLine(again, "edtDosage", "1x1") : Trigger(again, "btnDelete"), happens);
                }
            QVERIFY(Send(again));
            QCOMPARE(resends.texts, QStringList("Previous version has been sent.\r\nDo you wish to resend this version ?"));
            QCOMPARE(folders.Waiting(), 1);
            QVERIFY(!GetSent(DataRowID(id)).waitsFor);
        }
    }

    // The pharmacy would stop the drug, though he has typed its new dosage on the medication list.
    void aDrugThatThePatientTakesStaysOnAFormThatThePharmacyHas()
    {
        SendingPrescriber desk;
        const MessageFolders folders(desk.clinic);
        QWidget &form = *desk.New("e-Prescription");
        for (const char *const drug : {"dol", "mag", "lipi"})
            QVERIFY(Prescribe(form, drug) && TypeInLine(form, "edtDosage", "1x3"));
        QVERIFY(Send(form) && !folders.Fetch().isEmpty());
        const int id = desk.Newest("PrescSVForm");
        const QStringList drugs = Texts(desk.Form()[1], "PrescDataRowID");
        const Answers answers{mrOk, mrOk};
        QWidget &change = *desk.Open<TfrmPrescritionDoseCh>(QString("miPrescription;mcEdit;vsNew:%1:DoseCh").arg(drugs[0]));
        QVERIFY(Type(change, "edtDosage", "1x1") && Trigger(change, "btnSave"));
        Ask(&IPrescSV::DiscontinuePrescription, DataRowID(drugs[1].toInt()), 1, AnyUserID(desk.session.user.userID), Today(), {});
        QWidget &again = *desk.Edit(id);
        for (const int line : {0, 2, 1}) {
            FocusLine(again, line);
            QCOMPARE(Trigger(again, "btnDelete"), line == 1);
        }
    }

    // The pharmacy may take the former prescription before the message folder answers again.
    void whoRenewsADrugMeanwhileHearsWhatMayBecomeOfIt()
    {
        const QString held = "The message folder does not answer. The former message is called back as soon as it does. If it has been sent already, what is new "
                             "waits on the \"To send\" list.";
        for (const auto &[dosage, isChangedAgain, other] : {std::tuple("1x3", false, ""), {"1x3", true, ""}, {"1x1", false, ""}, {"1x3", false, "Lipiprov 20 mg Tablett"}}) {
            SendingPrescriber desk;
            const MessageFolders folders(desk.clinic);
            QWidget &form = *desk.New("e-Prescription");
            QVERIFY(Prescribe(form, "dol") && TypeInLine(form, "edtDosage", "1x3") && Send(form) && folders.Waiting() == 1 && folders.SetSilent(true));
            const DataRowID drug(desk.Newest("PrescSV"));
            desk.Set(&TZVPrescriptionSettings::lastPrescriptionPatID, PatientID(-1));
            Answers answers;
            QWidget *const renewal = desk.Copy({{drug, -1, "A"}});
            QVERIFY2(renewal && Type(*renewal, "cmbOutput", "e-Prescription") && TypeQuantity(*renewal, 0, "1") && TypeInLine(*renewal, "edtDosage", dosage)
                         && (!*other || (Prescribe(*renewal, "lipi") && TypeInLine(*renewal, "edtDosage", "1x1"))) && Send(*renewal), qPrintable(answers.texts.join('|')));
            QCOMPARE(answers.texts, QStringList{held});
            if (isChangedAgain) {           // the renewal is called back, but maybe not the former one
                QWidget &change = *desk.Open<TfrmPrescritionDoseCh>(QString("miPrescription;mcEdit;vsNew:%1:DoseCh").arg(drug.value));
                QVERIFY(Type(change, "edtDosage", "1x1") && Trigger(change, "btnSave"));
                QVERIFY2(answers.texts.last().startsWith("The message folder does not answer."), qPrintable(answers.texts.last()));
                continue;
            }
            SetNow(Now().AddMinutes(1));
            QVERIFY(!folders.Fetch().isEmpty() && folders.SetSilent(false));
            const DataRowID renewed(desk.Newest("PrescSVForm"));
            QVERIFY(GetSent(renewed).waitsFor == desk.session.user.userID && !folders.Waiting());

            // Who sends it from the list hears that the patient can fetch the former dosage, too.
            answers.texts.clear();
            const QueuedSending fromList{renewed, 1, GetSent(renewed).lastLeft};
            const bool isSame = dosage == QString("1x3");           // it would leave twice, so he is asked
            const Answers no{mrNo};
            QVERIFY(desk.active->FindModule(miPrescription)->ProcessDataRow(renewed) != isSame && folders.Waiting() == !isSame);
            const QString rest = *other ? QString("You still have to send: %1. \"New form/Copy\" sends what you tick on the medication list.").arg(other) : QString();
            QStringList told(isSame ? "Already in another prescription: Dolprov 500 mg Tablett.\r\nDo you want to prescribe that again?"
                                    : "Former prescriptions can still be dispensed: Dolprov 500 mg Tablett (2024-06-14, Apoteket Norr, 1x3). A call to the pharmacy can stop that.");
            if (!rest.isEmpty())
                told << rest;
            QCOMPARE(no.texts, told);
            if (isSame) {
                QVERIFY(*other || no.proposed == mbNo);
                const Answers inEditor{mrNo};
                QVERIFY(Send(*desk.Edit(renewed.value)) && !folders.Waiting() && GetSent(renewed).waitsFor);
                QCOMPARE(inEditor.texts, QStringList({no.texts[0], QString("This version has not been sent.\r\n" + rest).trimmed()}));
            }
            const Answers yes{mrYes};
            QVERIFY(!isSame || (desk.active->FindModule(miPrescription)->ProcessDataRow(renewed) && folders.Waiting() == 1 && yes.texts.size() == 1));
        }
    }

    // He renews it since it does not leave, and the folder answers while he is writing. The former one would have been called back.
    void whoRenewsWhatHasLeftMeanwhileIsAsked()
    {
        for (const char *const output : {"e-Prescription", "Telephone prescription"}) {
            SendingPrescriber desk;
            const MessageFolders folders(desk.clinic);
            QWidget &form = *desk.New("e-Prescription");
            QVERIFY(Prescribe(form, "dol") && TypeInLine(form, "edtDosage", "1x3") && Prescribe(form, "lipi") && TypeInLine(form, "edtDosage", "1x1") && Send(form));
            const DataRowID lipi(desk.Newest("PrescSV")), dol(lipi.value - 1);
            QVERIFY(folders.SetSilent(true));
            desk.Set(&TZVPrescriptionSettings::lastPrescriptionPatID, PatientID(-1));
            QWidget &renewal = *desk.Copy({{dol, -1, "A"}, {lipi, -1, "A"}});
            QVERIFY(Type(renewal, "cmbOutput", output) && TypeQuantity(renewal, 0, "1"));
            FocusLine(renewal, 0);
            QVERIFY(TypeQuantity(renewal, 0, "1") && !folders.Fetch().isEmpty() && folders.SetSilent(false));
            const Answers answers{mrNo, mrYes};
            QVERIFY(Trigger(renewal, "btnSave") && desk.Count("PrescSVForm") == 2);
            QCOMPARE(answers.texts, QStringList("Already in another prescription: Dolprov 500 mg Tablett, Lipiprov 20 mg Tablett.\r\nDo you want to prescribe that again?"));
            QVERIFY(answers.proposed == mbNo && (*output == 'e' ? Send(renewal) : Trigger(renewal, "btnSave")));
            QVERIFY(answers.texts.size() == 2 && desk.Count("PrescSVForm") == 3 && folders.Waiting() == (*output == 'e'));
        }
    }

    // Both had seen the former one, which the patient has fetched long ago. Or both had read that the drug was still to be sent.
    void whoRenewsWhatAColleagueHasRenewedMeanwhileIsAsked_data()
    {
        QTest::addColumn<bool>("isFirst");
        QTest::newRow("while he writes") << false;
        QTest::newRow("before he begins") << true;
    }
    void whoRenewsWhatAColleagueHasRenewedMeanwhileIsAsked()
    {
        QFETCH(bool, isFirst);
        SendingPrescriber desk;
        const MessageFolders folders(desk.clinic);
        QWidget &form = *desk.New("e-Prescription");
        QVERIFY(Prescribe(form, "dol") && TypeInLine(form, "edtDosage", "1x3") && Send(form) && !folders.Fetch().isEmpty());
        desk.Set(&TZVPrescriptionSettings::lastPrescriptionPatID, PatientID(-1));
        if (isFirst)
            desk.WriteAgain("P");
        QWidget &renewal = *desk.Copy({{DataRowID(desk.Newest("PrescSV")), -1, "A"}}, !isFirst);
        QVERIFY(Type(renewal, "cmbOutput", "e-Prescription") && TypeQuantity(renewal, 0, "1"));
        if (!isFirst)
            desk.WriteAgain("P");
        const Answers answers{mrNo};
        QVERIFY(Trigger(renewal, "btnSave") && desk.Count("PrescSVForm") == 3);
        QCOMPARE(answers.texts, QStringList("Already in another prescription: Dolprov 500 mg Tablett.\r\nDo you want to prescribe that again?"));
        QVERIFY(TypeInLine(renewal, "edtDosage", "1x1") && Send(renewal) && folders.Waiting() == 1);          // which he has to get
        QCOMPARE(answers.texts.mid(1), QStringList("Former prescriptions can still be dispensed: Dolprov 500 mg Tablett (" + QString(isFirst ? "2024-06-15" : "2024-06-14") + ", Apoteket Norr, 1x3). A call to the pharmacy can stop that.\r\n"
                                                   "Former prescriptions on paper can still be dispensed: Dolprov 500 mg Tablett (2024-06-15, 1 tablett 3 gånger om dagen)."));
    }

    // He typed the dosage of the newer one yesterday, and did not send that.
    void whoSendsACorrectionLaterIsAskedAboutWhatElseGivesTheDrug()
    {
        SendingPrescriber desk;
        const MessageFolders folders(desk.clinic);
        QWidget &form = *desk.New("e-Prescription");
        QVERIFY(Prescribe(form, "dol") && TypeInLine(form, "edtDosage", "1x3") && Send(form) && !folders.Fetch().isEmpty());
        const int old = desk.Newest("PrescSVForm");
        const Answers answers{mrOk, mrYes, mrNo};
        desk.Set(&TZVPrescriptionSettings::lastPrescriptionPatID, PatientID(-1));
        QWidget &renewal = *desk.Copy({{DataRowID(desk.Newest("PrescSV")), -1, "A"}});
        QVERIFY(Type(renewal, "cmbOutput", "e-Prescription") && TypeInLine(renewal, "edtDosage", "1x1") && TypeQuantity(renewal, 0, "1") && Send(renewal)
                && !folders.Fetch().isEmpty());
        auto [head, lines, packages] = desk.Form(old);
        lines.Set("PrescDataRowID", desk.Newest("PrescSV"));
        lines.Set("Dosage", desk.Entry().Text("Dosage"));
        Ask(&IPrescSV::SavePrescriptionForm, head, lines, packages);
        QWidget &correction = *desk.Edit(old);
        QVERIFY(TypeQuantity(correction, 0, "4"));
        Send(correction);
        QVERIFY2(answers.texts.last().startsWith("Already in another prescription: Dolprov 500 mg Tablett.") && !folders.Waiting(), qPrintable(answers.texts.join('|')));
    }

    // What was written yesterday gives its drugs today when it is printed, telephoned or corrected today.
    void whatAnOldFormGivesTodayNobodyRenewsUnasked_data()
    {
        QTest::addColumn<QString>("way");
        for (const char *const way : {"printed", "printed anew", "telephoned", "more packages", "valid again", "another drug"})
            QTest::newRow(way) << way;
    }
    void whatAnOldFormGivesTodayNobodyRenewsUnasked()
    {
        QFETCH(QString, way);
        SendingPrescriber desk;
        const MessageFolders folders(desk.clinic);
        const bool isTelephoned = way == "telephoned", isPrinted = way.startsWith("printed");
        QWidget &form = *desk.New(isTelephoned ? "Telephone prescription" : "e-Prescription");
        QVERIFY(way != "another drug" || (Prescribe(form, "lipi") && TypeInLine(form, "edtDosage", "1x1")));
        QVERIFY(Prescribe(form, "dol") && TypeInLine(form, "edtDosage", "1x3") && (isTelephoned ? Trigger(form, "btnSave") : Send(form)));
        QVERIFY(isTelephoned || isPrinted || !folders.Fetch().isEmpty());
        if (way == "printed anew")
            desk.clinic.Run("UPDATE PrescSVForm SET DeliveryType = 'P' WHERE DataRowID = ?", {desk.Newest("PrescSVForm")});
        BecomeYesterdays(desk.clinic);
        const Answers answers{mrYes, mrYes, mrYes, mrYes};
        if (isTelephoned) {
            Ask(&IPrescSVWatch::SetPrescriptionReady, DataRowID(desk.Newest("PrescSVForm")));
        } else if (isPrinted) {
            auto [head, lines, packages] = desk.Form();
            head.Set("DeliveryType", "P");
            head.Set("PrescribersComment", "Igen");
            Ask(&IPrescSV::SavePrescriptionForm, head, lines, packages);
        } else {
            if (way == "valid again")
                desk.clinic.Run("UPDATE PrescSVFormLine SET ValidPeriod = ?", {SqlValue::Of(Day("ValidPeriod"), QVariant::fromValue(Today().AddDays(-1)))});
            QWidget &correction = *desk.Edit(desk.Newest("PrescSVForm"));
            if (way == "another drug")
                FocusLine(correction, 0);
            QVERIFY(way == "valid again" ? TypeInLine(correction, "CalendarValidTo", ShownText(Today().AddDays(90).ToQDate())) : TypeQuantity(correction, 0, "4"));
            QVERIFY(Send(correction) && !folders.Fetch().isEmpty());
        }
        desk.Set(&TZVPrescriptionSettings::lastPrescriptionPatID, PatientID(-1));
        QWidget &renewal = *desk.Copy({{DataRowID(desk.Newest("PrescSV")), -1, "A"}}, false);
        QVERIFY(Type(renewal, "cmbOutput", "e-Prescription") && TypeQuantity(renewal, 0, "1") && Send(renewal));
        QVERIFY2(answers.texts.filter("prescribe that again").size() == (way != "another drug"), qPrintable(answers.texts.join('|')));
    }

    // The correction waited when he was asked, and leaves while he chooses the pharmacy.
    void whoRenewsADrugIsAskedOnce()
    {
        SendingPrescriber desk;
        const MessageFolders folders(desk.clinic);
        QWidget &form = *desk.New("e-Prescription");
        QVERIFY(Prescribe(form, "dol") && TypeInLine(form, "edtDosage", "1x3") && Send(form) && !folders.Fetch().isEmpty());
        BecomeYesterdays(desk.clinic);
        const Answers answers{mrYes, mrYes, mrYes, mrYes};
        QWidget &correction = *desk.Edit(desk.Newest("PrescSVForm"));
        QVERIFY(TypeInLine(correction, "edtDosage", "1x2") && Send(correction) && folders.Waiting() == 1);
        desk.Set(&TZVPrescriptionSettings::lastPrescriptionPatID, PatientID(-1));
        QWidget &renewal = *desk.Copy({{DataRowID(desk.Newest("PrescSV")), -1, "A"}}, false);
        QVERIFY(Type(renewal, "cmbOutput", "e-Prescription") && TypeQuantity(renewal, 0, "1"));
        SetNow(Now().AddMinutes(1));
        AnswerDialog([&](QWidget &dialog) { QVERIFY(!folders.Fetch().isEmpty() && Type(dialog, "cmbReciver", "Apoteket Norr") && Trigger(dialog, "btnOK")); });
        QVERIFY(Trigger(renewal, "btnSave") && folders.Waiting() == 1);
        QVERIFY2(answers.texts.filter("prescribe that again").size() == 1, qPrintable(answers.texts.join('|')));
    }

    // Its first correction has not left yet, and he has telephoned the drug, too.
    void whoCorrectsAFormOnceMoreIsAskedOnce()
    {
        SendingPrescriber desk;
        const MessageFolders folders(desk.clinic);
        QWidget &form = *desk.New("e-Prescription");
        QVERIFY(Prescribe(form, "dol") && TypeInLine(form, "edtDosage", "1x3") && Send(form) && !folders.Fetch().isEmpty());
        BecomeYesterdays(desk.clinic);
        const int old = desk.Newest("PrescSVForm");
        Answers answers{mrYes, mrYes, mrYes, mrYes, mrYes, mrYes, mrYes};
        QVERIFY(TypeInLine(*desk.Edit(old), "edtDosage", "1x2") && Send(*desk.active->GetActiveFrame()) && folders.Waiting() == 1);
        SetNow(Now().AddMinutes(1));
        desk.Set(&TZVPrescriptionSettings::lastPrescriptionPatID, PatientID(-1));
        QWidget &renewal = *desk.Copy({{DataRowID(desk.Newest("PrescSV")), -1, "A"}}, false);
        QVERIFY(Type(renewal, "cmbOutput", "Telephone prescription") && TypeQuantity(renewal, 0, "1") && Trigger(renewal, "btnSave"));
        QCOMPARE(answers.texts.last(), "The pharmacy has Dolprov 500 mg Tablett (2024-06-14, Apoteket Norr, 1x3) until the correction leaves that waits in the outbox.");
        SetNow(Now().AddMinutes(1));
        answers.texts.clear();
        QVERIFY(TypeQuantity(*desk.Edit(old), 0, "4") && Send(*desk.active->GetActiveFrame()));
        QVERIFY2(answers.texts.filter("prescribe that again").size() == 1, qPrintable(answers.texts.join('|')));
        desk.Show(0, 0);                // who makes the call hears of the correction, too
        auto *const calls = desk.Open<TfrmPrescWatchOverView>("miPrescWatch;mcOverView;-1:");
        QStringList rows;
        for (int i = 0; i < calls->TreeList->GetRowCount(); ++i)
            rows << calls->TreeList->GetRow(i)->GetText(0);
        QCOMPARE(rows.mid(3), QStringList({"The pharmacy still has Dolprov 500 mg Tablett (2024-06-14, Apoteket Norr, 1x3)", "A correction of that prescription waits in the outbox"}));
        desk.clinic.Run("UPDATE MessageOut SET Canceled = 1, FileID = NULL WHERE AckRecv IS NULL");       // she has told the pharmacy of it
        calls->TreeList->SetSelectedRow(2);
        answers.texts.clear();
        QVERIFY(Trigger(*calls, "btnEdit"));
        QVERIFY2(answers.texts.join('|').contains(QRegularExpression("for \\d+-T\\d+ .* is no longer as the list had it")), qPrintable(answers.texts.join('|')));
    }

    // The doctor was asked when he wrote it, and the allergy has come since.
    void whoTelephonesADrugReadsThatThePatientIsWarnedAgainstIt()
    {
        SendingPrescriber desk;
        QWidget &form = *desk.New("Telephone prescription");
        QVERIFY(Prescribe(form, "dol") && TypeQuantity(form, 0, "1") && TypeInLine(form, "edtDosage", "1x3") && Trigger(form, "btnSave"));
        const int patient = desk.clinic.Value("SELECT PatientID FROM DataRow WHERE DataRowID = ?", {desk.Newest("PrescSVForm")}).toInt();
        desk.Show(0, 0);
        auto *const calls = desk.Open<TfrmPrescWatchOverView>("miPrescWatch;mcOverView;-1:");
        const int rows = calls->TreeList->GetRowCount();
        calls->TreeList->SetSelectedRow(2);
        desk.clinic.Add(rcAttention, {{"Category", "A"}, {"Text", "Anafylaxi"}, {"ATCCode", "N02"}}, patient);
        const Answers answers;
        QVERIFY(Trigger(*calls, "btnEdit"));
        QVERIFY2(answers.texts.join('|').contains("is no longer as the list had it."), qPrintable(answers.texts.join('|')));
        calls->Refresh();
        QCOMPARE(calls->TreeList->GetRowCount(), rows + 1);
        QCOMPARE(calls->TreeList->GetRow(rows)->GetText(0), "The patient is warned against this: Anafylaxi");
        calls->TreeList->SetSelectedRow(2);
        QVERIFY(Trigger(*calls, "btnEdit") && !calls->TreeList->GetRowCount());         // the pharmacy knows it now
    }

    // The pharmacy has the newer one, too. What is corrected otherwise gives him nothing more, and can still wait when the amount is raised.
    void whoRaisesTheAmountOfAnOldFormIsAskedAboutTheNewerOne()
    {
        for (const auto &[field, text, isMore] : {std::tuple("SpinEditRepeat", "4", true), {"", "4", true}, {"", "1", false}, {"memComment", "at night", false}}) {
            SendingPrescriber desk;
            const MessageFolders folders(desk.clinic);
            QWidget &form = *desk.New("e-Prescription");
            QVERIFY(Prescribe(form, "dol") && TypeQuantity(form, 0, "2") && TypeInLine(form, "edtDosage", "1x3") && Send(form) && !folders.Fetch().isEmpty());
            BecomeYesterdays(desk.clinic);
            const int old = desk.Newest("PrescSVForm");
            desk.Set(&TZVPrescriptionSettings::lastPrescriptionPatID, PatientID(-1));
            QWidget &renewal = *desk.Copy({{DataRowID(desk.Newest("PrescSV")), -1, "A"}});
            QVERIFY(Type(renewal, "cmbOutput", "e-Prescription") && TypeQuantity(renewal, 0, "1") && Send(renewal) && !folders.Fetch().isEmpty());
            const auto correct = [&](const char *field, const char *text) {
                const Answers answers{mrOk, mrYes, mrNo};
                QWidget &correction = *desk.Edit(old);
                const bool isTyped = *field ? TypeInLine(correction, field, text) : TypeQuantity(correction, 0, text);
                Send(correction);
                return QString::number(isTyped) + QString::number(answers.texts.filter("Already in another prescription: Dolprov 500 mg Tablett.").size());
            };
            SetNow(Now().AddMinutes(1));
            QCOMPARE(correct(field, text) + QString::number(folders.Waiting()), isMore ? "110" : "101");
            SetNow(Now().AddMinutes(1));
            QCOMPARE(isMore ? "11" : correct("", "5"), "11");
        }
    }

    // The patient fetches them elsewhere now, one in another dosage. The first pharmacy hears nothing of that.
    void whoSendsACorrectionToAnotherPharmacyHearsWhatTheFirstOneHas()
    {
        SendingPrescriber desk;
        const MessageFolders folders(desk.clinic);
        QWidget &form = *desk.New("e-Prescription");
        QVERIFY(Prescribe(form, "dol") && TypeInLine(form, "edtDosage", "1x2") && Prescribe(form, "lipi") && TypeInLine(form, "edtDosage", "1x1") && Send(form));
        QVERIFY(!folders.Fetch().isEmpty());
        for (const auto &[dosage, moves] : {std::pair("1x3", false), {"1x4", true}}) {
            desk.clinic.Run("UPDATE MessageOut SET ToAddressID = ?", {moves ? 8 : 7});
            const Answers answers{mrOk, mrYes};
            QWidget &correction = *desk.Edit(desk.Newest("PrescSVForm"));
            FocusLine(correction, 0);
            QVERIFY(TypeInLine(correction, "edtDosage", dosage));
            QVERIFY(Send(correction) && !folders.Fetch().isEmpty());
            QCOMPARE(answers.texts.mid(2), moves ? QStringList("Former prescriptions can still be dispensed: Dolprov 500 mg Tablett (2024-06-15, Apoteket Norr, 1x3), "
                                                               "Lipiprov 20 mg Tablett (2024-06-15, Apoteket Norr, 1x1). A call to the pharmacy can stop that.") : QStringList());
        }
    }

    // There it would be a second prescription of Dolprov.
    void whoCannotSendAFormToAnotherPharmacyReadsWhereItCanGo()
    {
        SendingPrescriber desk;
        const MessageFolders folders(desk.clinic);
        QWidget &form = *desk.New("e-Prescription");
        QVERIFY(Prescribe(form, "dol") && TypeInLine(form, "edtDosage", "1x2") && Prescribe(form, "lipi") && TypeInLine(form, "edtDosage", "1x1") && Send(form));
        QVERIFY(!folders.Fetch().isEmpty());
        const int old = desk.Newest("PrescSVForm");
        const auto renewed = desk.Form()[1].Get<DataRowID>("PrescDataRowID");
        BecomeYesterdays(desk.clinic);
        desk.Set(&TZVPrescriptionSettings::lastPrescriptionPatID, PatientID(-1));
        QWidget &renewal = *desk.Copy({{renewed, -1, "A"}});
        QVERIFY(Type(renewal, "cmbOutput", "e-Prescription") && TypeQuantity(renewal, 0, "1") && Send(renewal) && !folders.Fetch().isEmpty());
        desk.clinic.Run("UPDATE PrescSetting SET CentralPharmacyList = ''");
        const Answers answers{mrOk, mrYes, mrOk, mrYes};
        QWidget &moved = *desk.Edit(old);
        AnswerDialog([](QWidget &dialog) {
            QVERIFY(!dialog.findChild<QWidget *>("cbPrescFee")->isEnabled());          // the stored form keeps its own
            Type(dialog, "cmbReciver", "Apoteket Söder"), Trigger(dialog, "btnOK");
        });
        QVERIFY(Type(moved, "EditInfo", "Ring") && Trigger(moved, "btnSave") && !folders.Waiting());
        QCOMPARE(answers.texts.value(2), "Dolprov 500 mg Tablett is already in another prescription. This one is not sent. It can go to Apoteket Norr (\"Edit\").");
        QVERIFY(Send(moved) && folders.Waiting() == 1);
    }

    // He takes it as before again: the old prescription was there when this one was written.
    void whoCorrectsAFormIsNotAskedAboutAnOlderOne()
    {
        SendingPrescriber desk;
        const MessageFolders folders(desk.clinic);
        QWidget &form = *desk.New("e-Prescription");
        QVERIFY(Prescribe(form, "dol") && TypeInLine(form, "edtDosage", "1x3") && Send(form) && !folders.Fetch().isEmpty());
        BecomeYesterdays(desk.clinic);
        const Answers answers{mrOk, mrOk, mrOk, mrYes};         // and No
        desk.Set(&TZVPrescriptionSettings::lastPrescriptionPatID, PatientID(-1));
        QWidget &renewal = *desk.Copy({{DataRowID(desk.Newest("PrescSV")), -1, "A"}});
        QVERIFY(Type(renewal, "cmbOutput", "e-Prescription") && TypeInLine(renewal, "edtDosage", "1x2") && TypeQuantity(renewal, 0, "1"));
        QVERIFY(Send(renewal) && !folders.Fetch().isEmpty());
        SetNow(Now().AddMinutes(1));
        QWidget &change = *desk.Open<TfrmPrescritionDoseCh>(QString("miPrescription;mcEdit;vsNew:%1:DoseCh").arg(desk.Newest("PrescSV")));
        QVERIFY(Type(change, "edtDosage", "1x3") && Trigger(change, "btnSave"));
        QWidget &correction = *desk.Edit(desk.Newest("PrescSVForm"));
        QVERIFY(TypeInLine(correction, "edtDosage", "1x3") && Send(correction));
        QVERIFY2(folders.Waiting() == 1 && answers.texts.filter("prescribe that again").isEmpty(), qPrintable(answers.texts.join('|')));
    }

    // Before the call it would have been telephoned no more.
    void whoRenewsWhatIsTelephonedMeanwhileIsAsked()
    {
        SendingPrescriber desk;
        const MessageFolders folders(desk.clinic);
        QWidget &form = *desk.New("Telephone prescription");
        QVERIFY(Prescribe(form, "dol") && TypeInLine(form, "edtDosage", "1x3") && Trigger(form, "btnSave"));
        for (const bool isCalled : {true, false}) {
            desk.Set(&TZVPrescriptionSettings::lastPrescriptionPatID, PatientID(-1));
            QWidget &renewal = *desk.Copy({{DataRowID(desk.Newest("PrescSV")), -1, "A"}});
            QVERIFY(Type(renewal, "cmbOutput", "e-Prescription") && TypeQuantity(renewal, 0, "1"));
            if (isCalled)
                Ask(&IPrescSVWatch::SetPrescriptionReady, DataRowID(desk.Newest("PrescSVForm")));
            const Answers answers{mrYes};
            QVERIFY(Send(renewal) && folders.Waiting() == 1);
            QCOMPARE(answers.texts.filter("prescribe that again").size(), isCalled ? 1 : 0);
        }
    }

    // A colleague has asked for the renewal, and nobody has looked into the folder since. Or the former one leaves while he types his password.
    void whoSendsFromTheListWhatHasLeftSinceIsAsked()
    {
        for (const bool isTyping : {false, true}) {
            SendingPrescriber desk;
            const MessageFolders folders(desk.clinic);
            QWidget &form = *desk.New("e-Prescription");
            QVERIFY(Prescribe(form, "dol") && TypeInLine(form, "edtDosage", "1x3") && Send(form) && folders.Waiting() == 1);
            const DataRowID renewal = desk.WriteAgain("E");
            std::dynamic_pointer_cast<IDRMsgOut>(CoPrescSV::CreateRemote("localhost"))->SetToSend(FrameData()->ticket, renewal, "Not sent yet");
            SetNow(Now().AddMinutes(1));
            desk.clinic.Run("UPDATE PrescSetting SET PasswordRequired = ?", {isTyping});
            if (isTyping)
                AnswerDialog([&](QWidget &dialog) { QVERIFY(!folders.Fetch().isEmpty() && Type(dialog, "EditPassword", "prova") && Trigger(dialog, "btnOK")); });
            QVERIFY(isTyping || !folders.Fetch().isEmpty());

            const QString question = "Already in another prescription: Dolprov 500 mg Tablett.\r\nDo you want to prescribe that again?";
            const QueuedSending fromList{renewal, 1, 0};
            const Answers no{mrNo};
            const auto send = [&] { return desk.active->FindModule(miPrescription)->ProcessDataRow(renewal); };
            QVERIFY(!send() && !folders.Waiting() && GetSent(renewal).waitsFor);
            QCOMPARE(no.texts, QStringList(isTyping ? "Dolprov 500 mg Tablett is already in another prescription. This one is not sent." : question));
            desk.clinic.Run("UPDATE PrescSetting SET PasswordRequired = ?", {false});
            const Answers yes{mrYes};
            QVERIFY(send() && folders.Waiting() == 1);
            QCOMPARE(yes.texts, QStringList(question));
        }
    }

    // The pharmacy has got both drugs of the former prescription, and the question named one. Who agreed was refused all the same.
    void whoChangesOneDrugOfAHeldRenewalIsAskedAboutTheOther()
    {
        for (const auto &[isTakenOff, agrees] : {std::pair(true, false), {false, false}, {true, true}, {false, true}}) {
            SendingPrescriber desk;
            const MessageFolders folders(desk.clinic);
            QWidget &form = *desk.New("e-Prescription");
            QVERIFY(Prescribe(form, "dol") && TypeInLine(form, "edtDosage", "1x3") && Prescribe(form, "lipi") && TypeInLine(form, "edtDosage", "1x1") && Send(form));
            const DataRowID lipi(desk.Newest("PrescSV")), dol(lipi.value - 1);
            desk.Set(&TZVPrescriptionSettings::lastPrescriptionPatID, PatientID(-1));
            const Answers held;
            QWidget &renewal = *desk.Copy({{dol, -1, "A"}, {lipi, -1, "A"}});
            QVERIFY(Type(renewal, "cmbOutput", "e-Prescription") && TypeQuantity(renewal, 0, "1") && folders.SetSilent(true));
            FocusLine(renewal, 0);
            QVERIFY(TypeQuantity(renewal, 0, "1") && Send(renewal));
            SetNow(Now().AddMinutes(1));
            QVERIFY(!folders.Fetch().isEmpty() && folders.SetSilent(false));

            const DataRowID renewed(desk.Newest("PrescSVForm"));
            QWidget &editor = *desk.Edit(renewed.value);
            FocusLine(editor, 0);
            QVERIFY(isTakenOff ? Trigger(editor, "btnDelete") : TypeInLine(editor, "edtDosage", "1x1"));
            const Answers answers{agrees ? mrYes : mrNo};
            QVERIFY(Send(editor) && folders.Waiting() == agrees && !GetSent(renewed).waitsFor == agrees);
            QCOMPARE(answers.texts.value(0), "Already in another prescription: Lipiprov 20 mg Tablett.\r\nDo you want to prescribe that again?");
        }
    }

    void whatWasRenewedTwiceMeanwhileIsNamedOnceWhenItsDosageIsChanged()
    {
        SendingPrescriber desk;
        const MessageFolders folders(desk.clinic);
        QWidget &form = *desk.New("e-Prescription");
        QVERIFY(Prescribe(form, "dol") && TypeInLine(form, "edtDosage", "1x3") && Send(form) && folders.SetSilent(true));
        const DataRowID drug(desk.Newest("PrescSV"));
        const Answers answers;
        for (int i = 0; i < 2; ++i) {
            desk.Set(&TZVPrescriptionSettings::lastPrescriptionPatID, PatientID(-1));
            QWidget &renewal = *desk.Copy({{drug, -1, "A"}});
            QVERIFY(Type(renewal, "cmbOutput", "e-Prescription") && TypeQuantity(renewal, 0, "1") && Send(renewal));
        }
        QVERIFY(!folders.Fetch().isEmpty() && folders.SetSilent(false));
        QWidget &change = *desk.Open<TfrmPrescritionDoseCh>(QString("miPrescription;mcEdit;vsNew:%1:DoseCh").arg(drug.value));
        QVERIFY(Type(change, "edtDosage", "1x1") && Trigger(change, "btnSave"));
        QVERIFY2(answers.texts.last().count("You still have to send") == 1, qPrintable(answers.texts.last()));
    }

    // A drug that was stopped would be fetched all the same.
    void whoStopsARenewedDrugHearsThatThePharmacyHasTheFormerPrescription()
    {
        for (const bool isSilent : {false, true}) {
            SendingPrescriber desk;
            const MessageFolders folders(desk.clinic);
            QWidget &form = *desk.New("e-Prescription");
            QVERIFY(Prescribe(form, "dol") && TypeInLine(form, "edtDosage", "1x3") && Send(form) && !folders.Fetch().isEmpty());
            const DataRowID drug(desk.Newest("PrescSV"));
            desk.Set(&TZVPrescriptionSettings::lastPrescriptionPatID, PatientID(-1));
            const Answers answers;
            QWidget *const renewal = desk.Copy({{drug, -1, "A"}});
            QVERIFY(renewal && Type(*renewal, "cmbOutput", "e-Prescription") && TypeQuantity(*renewal, 0, "1") && Send(*renewal) && folders.Waiting() == 1);
            QVERIFY(!isSilent || folders.SetSilent(true));
            QWidget &change = *desk.Open<TfrmPrescritionDoseCh>(QString("miPrescription;mcEdit;vsNew:%1:DoseCh").arg(drug.value));
            QVERIFY(Type(change, "edtDosage", "1x1") && Trigger(change, "btnSave"));
            QVERIFY2(answers.texts.last().startsWith("Former prescriptions can still be dispensed: Dolprov 500 mg Tablett"), qPrintable(answers.texts.join('|')));
        }
    }

    // A call would stop the right prescription.
    void whoReturnsToTheDosageThatThePharmacyHasIsNotSentToTheTelephone()
    {
        enum Way { Changed, Renewed, Fetched, Corrected, Deleted, Noted };
        const QString given = "Already prescribed in the present dosage: Dolprov 500 mg Tablett (2024-06-14, Apoteket Norr), unless somebody has stopped that since.",
                      goesOn = "Former prescriptions can still be dispensed: Dolprov 500 mg Tablett (2024-06-15, Apoteket Norr, 1x1). A call to the pharmacy can stop that.\r\n";
        for (const auto &[there, back, told] : {std::tuple(Changed, Changed, given), {Changed, Corrected, given}, {Changed, Deleted, given}, {Renewed, Renewed, given},
                                                {Renewed, Corrected, given}, {Renewed, Deleted, given}, {Corrected, Corrected, given},
                                                {Fetched, Corrected, goesOn + given}, {Fetched, Changed, goesOn + given}, {Noted, Changed, given}}) {
            SendingPrescriber desk;
            const MessageFolders folders(desk.clinic);
            QWidget &form = *desk.New("e-Prescription");
            QVERIFY(Prescribe(form, "dol") && TypeInLine(form, "edtDosage", "1x3") && Send(form) && !folders.Fetch().isEmpty());
            QVERIFY(GetSent(DataRowID(desk.Newest("PrescSVForm"))).lastLeft);
            BecomeYesterdays(desk.clinic);
            Answers answers{mrOk, mrOk, mrOk};
            const auto go = [&](Way way, const char *dosage) {
                const int drug = desk.Newest("PrescSV");
                if (way == Changed) {
                    QWidget &page = *desk.Open<TfrmPrescritionDoseCh>(QString("miPrescription;mcEdit;vsNew:%1:DoseCh").arg(drug));
                    return Type(page, "edtDosage", dosage) && Trigger(page, "btnSave");
                }
                if (way == Corrected)
                    return TypeInLine(*desk.Edit(drug), "edtDosage", dosage) && Trigger(*desk.active, "btnSave");
                if (way == Deleted) {
                    auto *const list = desk.Open<TfrmPrescriptionOverView>("miPrescription;mcOverView;-1:");
                    list->TreeList->SetSelectedRow(list->TreeList->FindRow(1, "Dolprov 500 mg"));
                    return Trigger(*list, "btnDelete");
                }
                desk.Set(&TZVPrescriptionSettings::lastPrescriptionPatID, PatientID(-1));
                QWidget &renewal = *desk.Copy({{DataRowID(drug), -1, "A"}});
                if (way == Noted)       // on a form that stays here, and corrected there
                    return Type(renewal, "cmbOutput", "None") && TypeQuantity(renewal, 0, "1") && Trigger(renewal, "btnSave")
                        && TypeInLine(*desk.Edit(desk.Newest("PrescSVForm")), "edtDosage", dosage) && Trigger(*desk.active, "btnSave");
                return Type(renewal, "cmbOutput", "e-Prescription") && TypeQuantity(renewal, 0, "1") && TypeInLine(renewal, "edtDosage", dosage) && Send(renewal)
                    && (way == Renewed || !folders.Fetch().isEmpty());
            };
            QVERIFY(go(there, "1x1"));
            QVERIFY(answers.texts.size() == 1 && answers.texts.last().startsWith("Former prescriptions can still be dispensed: "));
            answers.texts.clear();
            QVERIFY(go(back, "1x3"));
            if (back == Deleted)
                answers.texts.removeFirst();
            QCOMPARE(answers.texts.join('|'), told);
            // It can have been the renewal of that, too.
            const Sent renewal = GetSent(DataRowID(desk.Newest("PrescSVForm")));
            QCOMPARE(DrugNews::WhoSends(renewal), there == Renewed && back != Renewed ? given : "");
        }
    }

    // A call about the former prescription would stop what the correction makes of it.
    void whatWaitsBesideAFormerPrescriptionIsTold()
    {
        for (const bool isToBeCorrected : {true, false}) {
            SendingPrescriber desk;
            const MessageFolders folders(desk.clinic);
            QWidget &form = *desk.New("e-Prescription");
            QVERIFY(Prescribe(form, "dol") && TypeInLine(form, "edtDosage", "1x3") && Send(form) && !folders.Fetch().isEmpty());
            const int first = desk.Newest("PrescSVForm");
            BecomeYesterdays(desk.clinic);
            desk.Set(&TZVPrescriptionSettings::lastPrescriptionPatID, PatientID(-1));
            const Answers answers{mrOk, mrOk, mrYes, mrYes, mrOk, mrOk, mrYes};
            QWidget &renewal = *desk.Copy({{DataRowID(desk.Newest("PrescSV")), -1, "A"}});
            QVERIFY(Type(renewal, "cmbOutput", isToBeCorrected ? "e-Prescription" : "Telephone prescription") && TypeQuantity(renewal, 0, "1") && TypeInLine(renewal, "edtDosage", "1x1"));
            if (isToBeCorrected) {
                QVERIFY(Send(renewal) && !folders.Fetch().isEmpty());
                QWidget &correction = *desk.Edit(first);
                QVERIFY(TypeInLine(correction, "edtDosage", "1x2") && Send(correction) && folders.Waiting());
                auto *const list = desk.Open<TfrmPrescriptionOverView>("miPrescription;mcOverView;-1:");
                list->TreeList->FullExpand();
                list->TreeList->SetSelectedRow(list->TreeList->FindRow(1, "Dolprov 500 mg, 20 st"));
                QVERIFY(Trigger(*list, "btnDelete"));
            } else {
                QVERIFY(Trigger(renewal, "btnSave"));
                QWidget &change = *desk.Open<TfrmPrescritionDoseCh>(QString("miPrescription;mcEdit;vsNew:%1:DoseCh").arg(desk.Newest("PrescSV")));
                QVERIFY(Type(change, "edtDosage", "1x2") && Trigger(change, "btnSave"));
            }
            QCOMPARE(answers.texts.last().section("\r\n", 0, 1), isToBeCorrected
                ? "Former prescriptions can still be dispensed: Dolprov 500 mg Tablett (2024-06-15, Apoteket Norr, deleted, 1x1). A call to the pharmacy can stop that.\r\n"
                  "The pharmacy has Dolprov 500 mg Tablett (2024-06-14, Apoteket Norr, 1x3) until the correction leaves that waits in the outbox."
                : "Former prescriptions can still be dispensed: Dolprov 500 mg Tablett (2024-06-14, Apoteket Norr, 1x3). A call to the pharmacy can stop that.\r\n"
                  "If the prescription of Dolprov 500 mg Tablett (2024-06-15, Apoteket Norr, 1x1) has been telephoned, the pharmacy goes on with it. A call can stop that.");
        }
    }

    // Nobody had reason to stop it while the other one was given up.
    void whoPrescribesADosageAgainHearsOfTheOneThatWasTakenMeanwhile()
    {
        for (const bool isRenewal : {true, false}) {
            SendingPrescriber desk;
            const MessageFolders folders(desk.clinic);
            QWidget &form = *desk.New("e-Prescription");
            QVERIFY(Prescribe(form, "dol") && TypeInLine(form, "edtDosage", "1x2") && Send(form) && !folders.Fetch().isEmpty());
            const int drug = desk.Newest("PrescSV");
            const auto renew = [&] {
                desk.Set(&TZVPrescriptionSettings::lastPrescriptionPatID, PatientID(-1));
                QWidget &renewal = *desk.Copy({{DataRowID(drug), -1, "A"}});
                return Type(renewal, "cmbOutput", "e-Prescription") && TypeQuantity(renewal, 0, "1") && TypeInLine(renewal, "edtDosage", "1x3") && Send(renewal);
            };
            const Answers answers{mrOk, mrOk, mrOk, mrYes, mrOk};
            QVERIFY(renew() && !folders.Fetch().isEmpty());
            BecomeYesterdays(desk.clinic);
            auto *const list = desk.Open<TfrmPrescriptionOverView>("miPrescription;mcOverView;-1:");
            list->TreeList->SetSelectedRow(list->TreeList->FindRow(1, "Dolprov 500 mg"));
            QVERIFY(Trigger(*list, "btnDelete"));
            if (isRenewal) {
                QVERIFY(renew());
            } else {
                QWidget &change = *desk.Open<TfrmPrescritionDoseCh>(QString("miPrescription;mcEdit;vsNew:%1:DoseCh").arg(drug));
                QVERIFY(Type(change, "edtDosage", "1x3") && Trigger(change, "btnSave"));
            }
            QVERIFY2(answers.texts.last().startsWith("Former prescriptions can still be dispensed: Dolprov 500 mg Tablett (2024-06-14, Apoteket Norr, 1x2). A call"), qPrintable(answers.texts.join('|')));
        }
    }

    // What else stands on that form is no affair of the drug any more.
    void whoDeletesADrugThatWasTakenOffAFormHearsNothingOfTheOthers()
    {
        SendingPrescriber desk;
        const MessageFolders folders(desk.clinic);
        QWidget &form = *desk.New("e-Prescription");
        QVERIFY(Prescribe(form, "dol") && TypeInLine(form, "edtDosage", "1x3") && Prescribe(form, "lipi") && TypeInLine(form, "edtDosage", "1x1") && Send(form));
        const int id = desk.Newest("PrescSVForm");
        {
            const Answers calledBack{mrOk};
            QWidget &change = *desk.Open<TfrmPrescritionDoseCh>(QString("miPrescription;mcEdit;vsNew:%1:DoseCh").arg(desk.Form()[1].Int("PrescDataRowID")));
            QVERIFY(Type(change, "edtDosage", "1x1") && Trigger(change, "btnSave") && calledBack.texts.size() == 1);
        }
        QWidget &again = *desk.Edit(id);
        again.findChild<TZVTreeList *>("TreeListDrugArt")->SetSelectedRow(0);
        QVERIFY(Trigger(again, "btnDelete") && Send(again));
        folders.Refuse();
        QCOMPARE(GetSent(DataRowID(id)).open, "Lipiprov 20 mg Tablett");
        auto *const list = desk.Open<TfrmPrescriptionOverView>("miPrescription;mcOverView;-1:");
        list->TreeList->SetSelectedRow(list->TreeList->FindRow(1, "Dolprov 500 mg"));
        const Answers answers{mrOk};
        QVERIFY(Trigger(*list, "btnDelete"));
        QVERIFY2(answers.texts.size() == 1, qPrintable(answers.texts.join('|')));
    }

    void whoDeletesTwoDrugsHearsOfBothAtOnce()
    {
        for (const bool areForms : {false, true}) {
            SendingPrescriber desk;
            const MessageFolders folders(desk.clinic);
            for (const char *const drug : {"dol", "lipi"}) {
                QWidget &form = *desk.New("e-Prescription");
                QVERIFY(Prescribe(form, drug) && TypeInLine(form, "edtDosage", "1x1") && Send(form) && !folders.Fetch().isEmpty());
            }
            auto *const list = desk.Open<TfrmPrescriptionOverView>("miPrescription;mcOverView;-1:");
            list->TreeList->FullExpand();
            for (const QString drug : {"Dolprov 500 mg", "Lipiprov 20 mg"})
                list->TreeList->GetRow(list->TreeList->FindRow(1, areForms ? drug + (drug[0] == 'D' ? ", 20 st" : ", 30 st") : drug))->SetChecked(true);
            const Answers answers{mrOk, mrYes};
            QVERIFY(Trigger(*list, "btnDelete"));
            QCOMPARE(answers.texts.size(), 2 + areForms);
            const QString last = answers.texts.last();
            QVERIFY2(last.count("Former prescriptions") == 1 && last.count("Apoteket Norr") == 2, qPrintable(last));
        }
    }

    // The row of the other drug does not tell that.
    void whoChangesADrugHearsThatItIsMissingThoughAnotherOneWaits()
    {
        SendingPrescriber desk;
        const MessageFolders folders(desk.clinic);
        QWidget &form = *desk.New("e-Prescription");
        QVERIFY(Prescribe(form, "lipi") && TypeInLine(form, "edtDosage", "1x1") && Prescribe(form, "dol") && TypeInLine(form, "edtDosage", "1x3") && Send(form));
        desk.Set(&TZVPrescriptionSettings::lastPrescriptionPatID, PatientID(-1));
        const Answers answers;
        const DataRowID drug(desk.Form()[1].Int("PrescDataRowID"));
        QWidget &renewal = *desk.Copy({{drug, -1, "A"}});
        QVERIFY(Type(renewal, "cmbOutput", "e-Prescription") && TypeQuantity(renewal, 0, "1") && Send(renewal) && !folders.Fetch().isEmpty());
        QWidget &change = *desk.Open<TfrmPrescritionDoseCh>(QString("miPrescription;mcEdit;vsNew:%1:DoseCh").arg(drug.value));
        QVERIFY(Type(change, "edtDosage", "1x5") && Trigger(change, "btnSave"));
        QVERIFY2(answers.texts.last().contains("No valid prescription of Lipiprov 20 mg Tablett in the present dosage is known.\r\nYou still have to send: Dolprov"), qPrintable(answers.texts.last()));
    }

    void whoDeletesWhatThePharmacyHasHearsThatNobodyPrescribesTheDrug()
    {
        SendingPrescriber desk;
        const MessageFolders folders(desk.clinic);
        QWidget &form = *desk.New("e-Prescription");
        QVERIFY(Prescribe(form, "dol") && TypeInLine(form, "edtDosage", "1x3") && Send(form) && !folders.Fetch().isEmpty());
        BecomeYesterdays(desk.clinic);
        auto *const list = desk.Open<TfrmPrescriptionOverView>("miPrescription;mcOverView;-1:");
        list->TreeList->FullExpand();
        list->TreeList->SetSelectedRow(list->TreeList->FindRow(1, "Dolprov 500 mg, 20 st"));
        const Answers told{mrOk, mrYes};
        QVERIFY(Trigger(*list, "btnDelete"));
        const QString there = "Former prescriptions can still be dispensed: Dolprov 500 mg Tablett (2024-06-14, Apoteket Norr, deleted, 1x3). A call to the pharmacy can stop that.";
        QCOMPARE(told.texts.last(), there + "\r\nNo valid prescription of Dolprov 500 mg Tablett in the present dosage is known.");
        desk.Set(&TZVPrescriptionSettings::lastPrescriptionPatID, PatientID(-1));
        QWidget &renewal = *desk.Copy({{DataRowID(desk.Newest("PrescSV")), -1, "A"}});
        QVERIFY(Type(renewal, "cmbOutput", "e-Prescription") && TypeQuantity(renewal, 0, "1") && Send(renewal));
        QCOMPARE(told.texts.last(), there);
    }

    // The new dosage stays on the medication list.
    void whoGivesUpAFormThatWasRefusedHearsThatThePharmacyHasTheFormer()
    {
        const QString goesOn = "Former prescriptions can still be dispensed: %1. A call to the pharmacy can stop that.",
                      notSent = "\r\nNo valid prescription of %1 in the present dosage is known.";
        for (const bool isDeleted : {true, false}) {            // or loses a drug, and leaves with the other one
            SendingPrescriber desk;
            const MessageFolders folders(desk.clinic);
            QWidget &form = *desk.New("e-Prescription");
            QVERIFY(Prescribe(form, "dol") && TypeInLine(form, "edtDosage", "1x3") && Prescribe(form, "lipi") && TypeInLine(form, "edtDosage", "1x2"));
            QVERIFY(Send(form) && !folders.Fetch().isEmpty());
            desk.Set(&TZVPrescriptionSettings::lastPrescriptionPatID, PatientID(-1));
            Answers answers{mrOk, mrYes};
            const int newest = desk.Newest("PrescSV");
            QWidget &renewal = *desk.Copy({{DataRowID(newest - 1), -1, "A"}, {DataRowID(newest), -1, "A"}});
            for (const int drug : {0, 1}) {
                renewal.findChild<TZVTreeList *>("TreeListDrugArt")->SetSelectedRow(drug);
                QVERIFY(TypeQuantity(renewal, 0, "1") && TypeInLine(renewal, "edtDosage", "1x1"));
            }
            QVERIFY(Type(renewal, "cmbOutput", "e-Prescription") && Send(renewal));
            const DataRowID refused(desk.Newest("PrescSVForm"));
            folders.Refuse();
            answers.texts.clear();
            const auto deleteForm = [&] {
                auto *const list = desk.Open<TfrmPrescriptionOverView>("miPrescription;mcOverView;-1:");
                list->TreeList->FullExpand();
                list->TreeList->SetSelectedRow(list->TreeList->FindRow(1, "Lipiprov 20 mg, 30 st"));
                return Trigger(*list, "btnDelete");
            };
            if (isDeleted) {
                QVERIFY(deleteForm());
            } else {
                QWidget &again = *desk.Edit(refused.value);
                again.findChild<TZVTreeList *>("TreeListDrugArt")->SetSelectedRow(0);
                QVERIFY(Trigger(again, "btnDelete") && Send(again));
            }
            QVERIFY(!GetSent(refused).waitsFor && folders.Waiting() == !isDeleted);
            QCOMPARE(answers.texts.size(), 1 + isDeleted);
            QCOMPARE(answers.texts.last(), goesOn.arg("Dolprov 500 mg Tablett (2024-06-14, Apoteket Norr, 1x3), Lipiprov 20 mg Tablett (2024-06-14, Apoteket Norr, 1x2)")
                                               + (isDeleted ? notSent.arg("Dolprov 500 mg Tablett, Lipiprov 20 mg Tablett") : QString()));
            const Answers later{mrOk, mrYes};       // what was taken off the form is no affair of it any more
            QVERIFY(isDeleted || (deleteForm() && later.texts.size() == 3 && later.texts.last() == goesOn.arg("Lipiprov 20 mg Tablett (2024-06-14, Apoteket Norr, 1x2)") + "\r\nThe prescription of Lipiprov 20 mg Tablett that waited does not leave any more." + notSent.arg("Lipiprov 20 mg Tablett")));
        }
    }

    // Nobody would notice that it does not leave.
    void whoCorrectsAWaitingFormAndDoesNotSendItHearsWhereItWaits()
    {
        SendingPrescriber desk;
        QWidget &form = *desk.New("e-Prescription");
        QVERIFY(Prescribe(form, "dol") && TypeInLine(form, "edtDosage", "1x3"));
        const auto choosePharmacy = [] {
            AnswerDialog([](QWidget &dialog) {
                if (!Type(dialog, "cmbReciver", "Apoteket Norr") || !Trigger(dialog, "btnOK"))
                    dialog.close();
            });
        };
        choosePharmacy();
        QVERIFY(Trigger(form, "btnSave"));
        const DataRowID id(desk.Newest("PrescSVForm"));
        QVERIFY(GetSent(id, 1).state == Sent::thisVersion);
        const Answers answers{mrOk, mrNo, mrOk};
        QVERIFY(Type(*desk.Edit(id.value), "EditInfo", "Ring") && Trigger(*desk.active->GetActiveFrame(), "btnSave"));
        QVERIFY2(answers.texts.size() == 3 && answers.texts[2].startsWith("This version has not been sent.\r\nStill to be sent"),
                 qPrintable(answers.texts.join('|')));
        QVERIFY(GetSent(id).waitsFor && GetSent(id).isCalledBack);

        // The pharmacy fetches it while the form is open that says that it waits.
        QWidget &again = *desk.Edit(id.value);
        choosePharmacy();
        const Answers later{mrYes, mrOk, mrYes, mrOk};
        QVERIFY(Trigger(again, "btnSave") && !GetSent(id).waitsFor);
        QWidget &third = *desk.Edit(id.value);
        QCOMPARE(later.texts.last(), "The message waits in the outbox.");
        desk.clinic.Run("UPDATE MessageOut SET AckRecv = ? WHERE Canceled = 0", {Now()});
        choosePharmacy();
        QVERIFY(Type(third, "EditInfo", "Ring 10") && Trigger(third, "btnSave"));
        QVERIFY2(later.texts.last().startsWith("Another version has been sent meanwhile"), qPrintable(later.texts.join('|')));
        QVERIFY(GetSent(id).waitsFor && GetSent(id).hasLeft);

        // Who reads that and does not send it may be another than who finds it on the list.
        const Answers no{mrNo, mrOk};
        QVERIFY(Type(*desk.Edit(id.value), "EditInfo", "Ring 11") && Trigger(*desk.active->GetActiveFrame(), "btnSave"));
        Recordset list = Ask(&ICommunication::GetOwnRowsToSend);
        QVERIFY(list.Locate("DataRowID", id));
        QCOMPARE(list.Text("Description"), "Previous version has been sent");
    }

    void staysWithItsPatientWhenAnotherCasebookComesToTheFront()
    {
        SendingPrescriber desk;
        TZVFramesetContainer &other = desk.Show(desk.clinic.Value("SELECT PatientID FROM Patient WHERE CodeNumber = '19940107T066'").toInt());
        desk.Show(516);
        QWidget &form = *desk.New("e-Prescription");
        QVERIFY(Prescribe(form, "dol") && TypeInLine(form, "edtDosage", "1x3"));
        AnswerDialog([&](QWidget &dialog) {
            desk.GoTo(other);
            if (!Type(dialog, "cmbReciver", "Apoteket Norr") || !Trigger(dialog, "btnOK"))
                dialog.close();
        });
        QVERIFY(Trigger(form, "btnSave"));
        QVERIFY(desk.active == &other && desk.Count("PrescSVForm") == 2);
        QVERIFY(desk.Form()[0].Int("PatientID") == 516 && desk.Entry().Int("PatientID") == 516);
        QVERIFY(desk.clinic.Value("SELECT Msg FROM MessageOut WHERE PatientID = 516 ORDER BY MsgOutID DESC").toString().contains("19510630T055"));
    }

    void isStoredOnlyWhenItWasPrinted()
    {
        Prescriber desk;
        SetClinicZone(QTimeZone("Europe/Riga"));            // the pharmacy reads dates as its country writes them
        TestPrinter printer;
        TfrmPrescriptionEdit &form = *desk.New("Printer");
        QVERIFY(Prescribe(form, "dol"));
        AnswerDialog([](QWidget &dialog) { Trigger(dialog, "btnCancel"); });
        {
            // Who may not sign is refused before the printers are asked for.
            const QScopedValueRollback prescriber(desk.active->GetParty()->workFor, desk.session.GetUser(UserDataID(100018)));
            QVERIFY(Trigger(form, "btnSign"));
        }
        QVERIFY(!form.Save());
        QCOMPARE(desk.Count("PrescSV") + desk.Count("PrescSVForm"), 4);

        for (int more = 0; more < 4; ++more)
            QVERIFY(Prescribe(form, "dol"));
        QVERIFY(TypeQuantity(form, 1, "2") && TypeInLine(form, "SpinEditRepeat", "13") && TypeInLine(form, "CalendarTo", ShownText(QDate(2024, 7, 1))));
        {
            // The first of three papers is out.
            const Answers told;
            AnswerDialog([](QWidget &printers) {
                AnswerDialog([](QWidget &first) {
                    AnswerDialog([](QWidget &second) { Trigger(second, "btnCancel"); });
                    Trigger(first, "btnOK");
                });
                Trigger(printers, "cbxSaveOpt"), Trigger(printers, "btnOk");
            });
            QVERIFY(!form.Save());
            QVERIFY(printer.jobs == 1 && told.texts.size() == 1 && told.texts[0].count("Dolprov") == 2);
            printer.jobs = 0;
        }
        QTimer confirming;
        connect(&confirming, &QTimer::timeout, this, [] {
            if (QWidget *const dialog = QApplication::activeModalWidget())
                Type(*dialog, "EditInfo", "Ring innan"), Trigger(*dialog, "btnOk") || Trigger(*dialog, "btnOK");
        });
        confirming.start(5);
        // The casebook asks for day and prescriber at the first record.
        desk.active->GetParty()->SetUseTime(true);
        desk.active->events.chooseDate = [&] { desk.active->GetParty()->workFor = desk.session.GetUser(UserDataID(100014)); };
        // The paper is out when the server refuses: the user is told, and the second attempt gives no other.
        desk.clinic.Run("CREATE TRIGGER full BEFORE INSERT ON PrescSVForm BEGIN SELECT RAISE(ABORT, 'full'); END");
        {
            const Answers told;
            QVERIFY(ErrorOf([&] { form.Save(); }) != -1);
            QVERIFY2(told.texts.size() == 1 && told.texts[0].contains("destroy the printed forms"), qPrintable(told.texts.join('|')));
        }
        desk.clinic.Run("DROP TRIGGER full");
        QVERIFY(form.Save());
        QCOMPARE(printer.jobs, 3);
        QCOMPARE(desk.Form()[0].Text("PrescribersComment"), "Ring innan");
        QVERIFY2(printer.words.contains("9000014") && desk.Form()[0].Int("OwnedBy") == 100014, qPrintable(printer.words));
        QVERIFY2(printer.words.contains("1x20 st, 2x2x30 st Article number 10") && printer.words.contains("Treatment period: 01.07.2024")
                 && printer.words.contains("Dispenses 13"), qPrintable(printer.words));
        QCOMPARE(desk.Form()[1].RecordCount(), 5);

        // Who corrects the form of a colleague has not prescribed it.
        desk.active->GetParty()->workFor = desk.session.GetUser(UserDataID(100012));
        const Answers reprints{mrYes};
        form.CloseFrame();
        Recordset lines = desk.Form()[1];
        QVERIFY(lines.Locate("Iteration", 13));
        Recordset next = Ask(&IPrescSV::NewPrescription);
        next.Append();
        for (const char *const field : {"PatientID", "JournalTypeID", "UnitID", "DataDate"})
            CopyFieldValues(next, desk.Form()[0], {field});
        next.Set("EndDate", QDate(2024, 7, 9));
        next.Post();
        Ask(&IPrescSV::SaveDoseChange, next, lines.Get<DataRowID>("PrescDataRowID"), 1);
        TfrmPrescriptionEdit &again = *desk.Edit(desk.Newest("PrescSVForm"));
        QVERIFY2(TypeInLine(again, "SpinEditRepeat", "2") && again.Save() && printer.jobs == 6, qPrintable(reprints.texts.join('|')));
        QVERIFY2(printer.words.contains("Prescriber Karin Lund") && printer.words.contains("9000014") && printer.words.contains("Treatment period: 09.07.2024"),
                 qPrintable(printer.words));
    }

    void theLongestTextsFitOnPaper()
    {
        const auto filled = [](int length) { return QString("Åtgärd <vid> behov, 1 gång ").repeated(40).left(length - 4) + "SLUT"; };
        QTimer confirming;
        connect(&confirming, &QTimer::timeout, this, [] {
            if (QWidget *const dialog = QApplication::activeModalWidget())
                Trigger(*dialog, "btnOk") || Trigger(*dialog, "btnOK");
        });
        for (const QString drug : {"dol", "sov"}) {
            Prescriber desk;
            TestPrinter printer;
            TfrmPrescriptionEdit &form = *desk.New("Printer");
            QVERIFY(Type(form, "EditInfo", filled(200)));
            for (int line = 0; line < (drug == "dol" ? 2 : 1); ++line)
                QVERIFY(Prescribe(form, drug) && TypeInLine(form, "memDosage", filled(600)));
            QStringList typed{filled(600), "9000012", "900003"};
            if (drug == "sov") {
                typed << filled(50).replace("Åtgärd", "Styrka") << filled(50).replace("Åtgärd", "Antal");
                QVERIFY(TypeInLine(form, "edtStrengthStr", typed[3]) && TypeInLine(form, "edtAntStr", typed[4]));
            }
            confirming.start(5);
            QVERIFY(form.Save());
            confirming.stop();
            QCOMPARE(printer.jobs, 1);
            for (const QString &text : std::as_const(typed))
                QVERIFY2(printer.words.contains(text), qPrintable(text + " | " + printer.words));
        }
    }

    void theSystemsPasswordIsNoFailedLogin()
    {
        Prescriber desk;
        desk.clinic.Run("UPDATE UserAccount SET SSOName = 'aberg' WHERE UserID = 12");
        const Answers answers;
        for (const auto &[password, accepted, failures] : {std::tuple("dator", true, 0), {"fel", false, 1}, {"dator", true, 1}, {"prova", true, 0}}) {
            TZVCheckPassword dialog(nullptr, [](const QString &name, const QString &typed) { return name == "aberg" && typed == "dator"; });
            dialog.show();
            QVERIFY(Type(dialog, "EditPassword", password) && Trigger(dialog, "btnOK"));
            QCOMPARE(!dialog.isVisible(), accepted);
            QCOMPARE(desk.clinic.Value("SELECT Failures FROM UserAccount WHERE UserID = 12").toInt(), failures);
        }
        TZVCheckPassword dialog(nullptr, [](const QString &, const QString &) { return QThread::sleep(4), true; });
        dialog.show();
        AnswerDialog([](QWidget &waiting) { waiting.findChild<QPushButton *>()->click(); });
        QVERIFY(Type(dialog, "EditPassword", "dator") && Trigger(dialog, "btnOK") && dialog.isVisible());
        QCOMPARE(answers.texts.size(), 1);          // none tells that it is wrong
    }

    void doesNotOpenWithoutSilOrAgainstApoDos()
    {
        Prescriber desk;
        desk.clinic.Run("UPDATE PrescSVPatient SET ApoDos = ?", {true});
        desk.Show(516);
        const Answers answers{mrNo, mrYes};
        auto *const list = desk.Open<TfrmPrescriptionOverView>("miPrescription;mcOverView;-1:");
        list->TreeList->GetRow(list->TreeList->FindRow(1, "Warprov 2,5 mg"))->SetChecked(true);
        QVERIFY(Trigger(*list, "btnNewForm") && desk.active->GetActiveFrame() == list && list->TreeList->GetCheckedCount() == 1);
        QWidget &form = *desk.New();
        QVERIFY(Texts(*desk.New(), "TreeListDrugArt", 0).isEmpty() && Trigger(form, "btnAvbryt"));
        desk.sil.Stop();
        QVERIFY(!desk.New());
        QCOMPARE(answers.texts.size(), 3);
        QCOMPARE(answers.texts.first(2), QStringList(2, "Patient is a regisitred Apodos patient. Despite this, do you want to continue ?"));
        QVERIFY(answers.texts[2].startsWith("SIL server connection failed."));
    }

    // What stood there would be prescribed in place of what was typed.
    void aSearchThatFailsLeavesNothingToPrescribe()
    {
        InstallErrorHandler();
        Prescriber desk;
        QWidget &form = *desk.New();
        QVERIFY(SearchDrug(form, "dol") && form.findChild<QAction *>("btnPrescribe")->isEnabled());
        desk.sil.Stop();
        const Answers answers;
        SearchDrug(form, "lug");
        QVERIFY2(answers.texts.size() == 1 && answers.texts[0].startsWith("The drug service at"), qPrintable(answers.texts.join('|')));
        QVERIFY(!form.findChild<TZVTreeList *>("cxTreeList")->GetRowCount() && !Trigger(form, "btnPrescribe"));
    }

    void theNextAddressAnswersForADeadOrAnOldSil()
    {
        Prescriber desk;
        SilThread old, dead;
        old.data.version = {9, 2, 6};
        dead.Stop();
        const Answers answers;
        for (const auto &[addresses, found] : {std::pair(QStringList{dead.address, old.address, desk.sil.address}, desk.sil.address),
                                               {{old.address, dead.address}, QString()}})
            for (const bool randomize : {false, true, true, true}) {
                desk.clinic.Run("UPDATE DrugService SET URLList = ?, Randomize = ?", {addresses.join("\r\n"), randomize});
                ForgetSilUrls();
                const SilClient sil = ConnectSil(false);
                QCOMPARE(sil ? sil->Address() : QString(), found);
            }
        QCOMPARE(answers.texts, QStringList(4, "Wrong SIL api-server version (< 2.7)."));
    }

    // A call is the only way to stop what a pharmacy still has in another dosage, however he changes his own.
    void whoCorrectsTheDosageOnAFormHearsWhatPharmaciesHaveOtherwise()
    {
        for (const bool isTelephoned : {true, false}) {
            SendingPrescriber desk;
            const MessageFolders folders(desk.clinic);
            const Answers answers{mrOk, mrOk, isTelephoned ? mrYes : mrNo, mrYes, mrYes};
            QWidget &form = *desk.New("e-Prescription");
            QVERIFY(Prescribe(form, "dol") && TypeInLine(form, "edtDosage", "1x2") && Send(form) && !folders.Fetch().isEmpty());
            const int drug = desk.Newest("PrescSV");
            const auto renew = [&](const char *way, const char *dosage) {
                desk.Set(&TZVPrescriptionSettings::lastPrescriptionPatID, PatientID(-1));
                QWidget &renewal = *desk.Copy({{DataRowID(drug), -1, "A"}});
                return Type(renewal, "cmbOutput", way) && TypeQuantity(renewal, 0, "1") && TypeInLine(renewal, "edtDosage", dosage)
                    && (*way == 'T' ? Trigger(renewal, "btnSave") : Send(renewal) && !folders.Fetch().isEmpty());
            };
            QVERIFY(renew("e-Prescription", "1x3"));
            if (isTelephoned) {
                BecomeYesterdays(desk.clinic);
                auto *const list = desk.Open<TfrmPrescriptionOverView>("miPrescription;mcOverView;-1:");
                list->TreeList->SetSelectedRow(list->TreeList->FindRow(1, "Dolprov 500 mg"));
                QVERIFY(Trigger(*list, "btnDelete") && renew("Telephone prescription", "1x2"));
            }
            const qsizetype before = answers.texts.size();
            QVERIFY(TypeInLine(*desk.Edit(desk.Newest("PrescSVForm")), "edtDosage", isTelephoned ? "1x3" : "1x1") && Trigger(*desk.active->GetActiveFrame(), "btnSave"));
            QVERIFY2(answers.texts.size() > before && answers.texts.last().startsWith("Former prescriptions") && answers.texts.last().contains("Dolprov 500 mg Tablett (2024-06-14, Apoteket Norr, 1x2). A call"),
                     qPrintable(answers.texts.join('|')));
        }
    }
};

TEST_CLASS(TestPrescribingForm)
#include "prescribingform.moc"
