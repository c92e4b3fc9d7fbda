#include "controls/lists/minigrids.h"
#include "controls/lists/rowmodel.h"
#include "core/facade/prescriptions/prescsvwatch.h"
#include "framework/miniframe.h"
#include "modules/prescriptions/swedish/prescription_dosech.h"
#include "tests/support/prescriber.h"
#include "tests/support/run/run.h"
#include <QSvgGenerator>

namespace {
// What the patients had on paper nobody dispenses any more, so no test hears of it.
struct LaterPrescriber : Prescriber {
    LaterPrescriber() { clinic.Run("UPDATE PrescSVFormLine SET ValidPeriod = ?", {SqlValue::Of(Day("ValidPeriod"), QVariant::fromValue(Today().AddDays(-1)))}); }
};
}

// The dosage that is typed, listed, printed and sent is the same.
class TestDosages : public QObject {
    Q_OBJECT

private slots:
    void initTestCase() { RegisterModuleDataClass<TZVPrescriptionData>(); }

    void theMedicationListFollowsTheDosageOfAForm()
    {
        Prescriber desk;
        desk.Show(516);
        desk.Set(&TZVPrescriptionSettings::calculateDDD, true);
        TfrmPrescriptionEdit &renewal = *desk.Copy({{DataRowID(1102), -1, "A"}, {DataRowID(1101), -1, "A"}});
        for (const auto &[line, code] : {std::pair(0, "2x3"), {1, "2+0+0"}}) {
            FocusLine(renewal, line);
            QVERIFY(TypeQuantity(renewal, 0, "1") && TypeInLine(renewal, "edtDosage", code));
            QCOMPARE(TextOf(renewal, "CalendarTo"), "");        // it is hidden, and would be printed
        }
        QVERIFY(Type(renewal, "cmbOutput", "None"));
        desk.clinic.Run("CREATE TRIGGER full BEFORE INSERT ON PrescSVForm BEGIN SELECT RAISE(ABORT, 'full'); END");
        const Answers answers;
        QVERIFY(Trigger(renewal, "btnSave"));
        desk.clinic.Run("DROP TRIGGER full");
        QVERIFY(Trigger(renewal, "btnSave"));
        QCOMPARE(desk.Count("PrescSV"), 5);
        auto entry = FromRow<PrescEntry>(desk.Entry());
        QVERIFY(entry.dosage.trimmed() == "2 tabletter morgon" && entry.shortDosage == "2+0+0" && entry.origin == DataRowID(1101));
        QCOMPARE(entry.startDate, FromRow<PrescEntry>(Ask(&IPrescSV::GetPrescription, DataRowID(1101))).startDate);
        QCOMPARE(Texts(desk.Form()[1], "PrescDataRowID").last().toInt(), entry.id.value);
        QCOMPARE(desk.Form()[1].Text("Dosage"), "2 tabletter 3 gånger om dagen when necessary");

        QWidget &form = *desk.Edit(desk.Newest("PrescSVForm"));
        QVERIFY(TypeInLine(form, "memDosage", "3 tabletter morgon") && Trigger(form, "btnSave"));
        entry = FromRow<PrescEntry>(desk.Entry());
        QVERIFY(entry.dosage == "3 tabletter morgon" && entry.shortDosage.isEmpty());
        QCOMPARE(Texts(Ask(&IPrescSV::GetCurrentPrescriptions, PatientID(516), CaseBookID(7)), "Name").count("Warprov"), 1);
    }

    // Anna (12) has to sign it, as long as the secretary can write for her.
    void aDosageCorrectedOnAPrescribersFormIsHersOnTheList()
    {
        CaseBooks desk({}, "siv");
        const SampleSil sil(desk.clinic);
        const Answers unexpected;
        desk.clinic.Run("UPDATE PrescSVForm SET DeliveryType = 'T', AddressID = 7");
        const auto ownerOf = [&](const QString &dosage) {
            auto *const form = desk.Open<TfrmPrescriptionEdit>("miPrescription;mcEdit;vsEdit:1104:Edit");
            const bool isSaved = TypeInLine(*form, "edtDosage", dosage) && Trigger(*form, "btnSave");
            return isSaved ? desk.clinic.Value("SELECT OwnerID FROM DataRow JOIN PrescSV USING (DataRowID) WHERE ShortDosage = ?", {dosage}).toInt() : 0;
        };
        QCOMPARE(ownerOf("2+0+0"), 12);
        desk.clinic.Run("DELETE FROM UserUnit WHERE UserID = 12");
        QCOMPARE(ownerOf("3+0+0"), 15);
        desk.clinic.Run("UPDATE UnitJournalType SET AccessType = 2 WHERE JournalTypeID = 7");
        desk.Show(516).GetParty()->workFor = desk.session.GetUser(UserDataID(100014));
        QCOMPARE(ownerOf("4+0+0"), 14);
    }

    void aDrugRenewedInTwoDosagesIsTakenInBothOnlyOnPurpose()
    {
        Prescriber desk;
        desk.Show(516);
        const auto taken = [&] { return Texts(Ask(&IPrescSV::GetCurrentPrescriptions, PatientID(516), CaseBookID(7)), "ShortDosage").join('|'); };
        const QString before = taken();
        QWidget &renewal = *desk.Copy({{DataRowID(1102), -1, "A"}, {DataRowID(1102), -1, "A"}});
        QVERIFY(Type(renewal, "cmbOutput", "None") && TypeQuantity(renewal, 0, "1") && TypeInLine(renewal, "edtDosage", "2x2"));
        FocusLine(renewal, 0);
        QVERIFY(TypeQuantity(renewal, 1, "1"));
        const Answers answers{mrNo, mrYes};
        QVERIFY(Trigger(renewal, "btnSave") && taken() == before && Trigger(renewal, "btnSave"));
        QCOMPARE(answers.texts, QStringList(2, "The same drug stands here twice:\r\nDolprov 500 mg Tablett, 1 tablett 3 gånger om dagen when necessary\r\n"
                                               "Dolprov 500 mg Tablett, 2 tabletter 2 gånger om dagen when necessary\r\nDoes the patient take both?"));
        QVERIFY2(taken().count("1x3") == 1 && taken().count("2x2") == 1, qPrintable(taken()));
        QCOMPARE(Texts(desk.Form()[1], "ShortDosage"), (QStringList{"1x3", "2x2"}));
    }

    void aFormerDosageThatIsPrescribedAgainTakesThePlaceOfTheNewOne()
    {
        for (const TPrescCopyRec &former : {TPrescCopyRec{DataRowID(1102), -1, "E"}, {DataRowID(1104), 2, "F"}}) {      // whose form lacks "when necessary"
            LaterPrescriber desk;
            desk.Show(516);
            QWidget &change = *desk.Open<TfrmPrescritionDoseCh>("miPrescription;mcEdit;vsNew:1102:DoseCh");
            QVERIFY(Type(change, "edtDosage", "2x2") && Trigger(change, "cbNecessary") && Trigger(change, "btnSign"));
            const Answers answers{mrYes};
            QWidget &copy = *desk.Copy({former});
            QVERIFY(answers.texts.size() == 1 && answers.texts[0].startsWith("Dolprov 500 mg Tablett is not on the medication list as a current drug with this strength and dosage"));
            QCOMPARE(TextOf(copy, "memDosage"), "1 tablett 3 gånger om dagen when necessary");
            QVERIFY(Type(copy, "cmbOutput", "None") && TypeQuantity(copy, 0, "1") && Trigger(copy, "btnSave"));
            const Recordset taken = Ask(&IPrescSV::GetCurrentPrescriptions, PatientID(516), CaseBookID(7));
            QVERIFY(Texts(taken, "Name").count("Dolprov") == 1 && Texts(taken, "ShortDosage").contains("1x3") && desk.Entry().Bool("WhenNecessary"));
        }
    }

    void aFormerFormEndsTheDosageThatIsTakenInstead()
    {
        Prescriber desk;
        desk.Show(516);
        Ask(&IPrescSV::DiscontinuePrescription, DataRowID(1102), 1, UserID(12), Now(), "");
        const auto former = FromRow<PrescEntry>(Ask(&IPrescSV::GetPrescription, DataRowID(1102)));
        desk.clinic.Add(10, {{"Name", former.name}, {"Strength", former.strength}, {"StrengthUnit", former.strengthUnit}, {"StrengthNum", former.strengthNum},
                             {"Form", former.form}, {"Dosage", "2 tabletter till natten"}}, 516);        // prescribed anew
        const Answers answers{mrYes};
        QWidget &copy = *desk.Copy({{DataRowID(1104), 2, "F"}});
        QVERIFY2(answers.texts.value(0).contains("then ends:\r\nDolprov 500 mg Tablett, 2 tabletter till natten\r\n"), qPrintable(answers.texts.join('|')));
        QVERIFY(Type(copy, "cmbOutput", "None") && TypeQuantity(copy, 0, "1") && Trigger(copy, "btnSave"));
        const Recordset taken = Ask(&IPrescSV::GetCurrentPrescriptions, PatientID(516), CaseBookID(7));
        QVERIFY(Texts(taken, "Name").count("Dolprov") == 1 && !Texts(taken, "Dosage").contains("2 tabletter till natten"));
    }

    void aCopiedDosageIsTakenAsItWas()
    {
        for (const auto &[dosage, isNeeded] : {std::pair("1 tablet twice a day, 1 more when necessary", false), {"2 tabletter till natten vid behov", true},
                                               {"1 tablett 3 gånger om dagen when necessary", true}})
            for (const QString since : {"stopped", "deleted", "changed", "corrected"}) {
                Prescriber desk;
                desk.Show(516);
                for (const char *const table : {"PrescSV", "PrescSVFormLine"})
                    desk.clinic.Run(QString("UPDATE %1 SET ShortDosage = NULL, Dosage = ? WHERE Name = 'Dolprov'").arg(table), {dosage});
                desk.clinic.Run("UPDATE PrescSV SET WhenNecessary = ? WHERE Name = 'Dolprov'", {isNeeded});
                const Answers answers{mrYes, mrYes, mrYes};
                if (since == "stopped") {
                    Ask(&IPrescSV::DiscontinuePrescription, DataRowID(1102), 1, UserID(12), Now(), "");
                } else if (since == "deleted") {
                    desk.clinic.Run("UPDATE DataRow SET Deleted = 1 WHERE DataRowID = 1102");
                } else {
                    QWidget &now = since == "changed" ? *desk.Open<QWidget>("miPrescription;mcEdit;vsNew:1102:DoseCh") : *desk.Edit(1102);
                    QWidget &page = since == "changed" ? now : PageInFront(now);
                    QVERIFY(page.findChild<QCheckBox *>("cbNecessary")->isChecked() == isNeeded && Trigger(page, "cbNecessary"));
                    QVERIFY(Type(page, "memDosage", isNeeded ? "1 tablett om dagen" : "1 tablett vid behov") && Trigger(now, "btnSign"));
                }
                QWidget &copy = *desk.Copy({{DataRowID(1104), 2, "F"}});
                QVERIFY(TypeQuantity(copy, 0, "1") && Type(copy, "cmbOutput", "None") && Trigger(copy, "btnSave"));
                const Recordset entry = desk.Entry();
                QVERIFY2(entry.Text("Dosage") == dosage && entry.Bool("WhenNecessary") == isNeeded,
                         qPrintable(since + ": " + entry.Text("Dosage") + '|' + answers.texts.join('|')));
            }
    }

    void aTickThatWasPutRightIsCopied()
    {
        Prescriber desk;
        desk.Show(516);
        for (const char *const table : {"PrescSV", "PrescSVFormLine"})
            desk.clinic.Run(QString("UPDATE %1 SET ShortDosage = NULL, Dosage = '1 tablett 3 ggr, 1 till vid behov' WHERE Name = 'Dolprov'").arg(table));
        const Answers answers;
        QWidget &change = *desk.Open<QWidget>("miPrescription;mcEdit;vsNew:1102:DoseCh");
        QVERIFY(Trigger(change, "cbNecessary") && Trigger(change, "btnSign"));
        QWidget &copy = *desk.Copy({{DataRowID(1104), 2, "F"}});
        QVERIFY(!PageInFront(copy).findChild<QCheckBox *>("cbNecessary")->isChecked());
    }

    void aDailyDosageIsCopiedAsSuchOnPurpose()
    {
        LaterPrescriber desk;
        desk.Show(516);
        QWidget &change = *desk.Open<QWidget>("miPrescription;mcEdit;vsNew:1101:DoseCh");
        QVERIFY(Trigger(change, "cbNecessary") && Trigger(change, "btnSign"));
        const Answers answers{mrYes};
        QWidget &copy = *desk.Copy({{DataRowID(1104), 1, "F"}});
        QVERIFY(!PageInFront(copy).findChild<QCheckBox *>("cbNecessary")->isChecked() && TextOf(copy, "memDosage") == "1 tablett morgon");
        QVERIFY2(answers.texts.join('|').contains("then ends:\r\nWarprov 2,5 mg Tablett, 1 tablett morgon when necessary"), qPrintable(answers.texts.join('|')));
    }

    void aDailyDosageOnAFormIsNotTheOneTakenWhenNecessary_data()
    {
        QTest::addColumn<bool>("isChanged");        // on the list, by "Change dosage"; else corrected there
        QTest::addColumn<QString>("taken");         // since then, with the tick
        QTest::addColumn<QString>("output");        // of the form; none: it is copied
        QTest::addColumn<QString>("typed");         // on the form, without the tick
        QTest::addColumn<bool>("isAsked");          // whether the former dosage is meant
        const QString daily = "1 tablett morgon", needed = "1 tablett morgon when necessary";
        QTest::newRow("stays here") << false << needed << "N" << daily << false;
        QTest::newRow("given out again") << true << needed << "T" << daily << true;
        QTest::newRow("given out again, corrected on the list") << false << needed << "T" << daily << true;
        QTest::newRow("typed in the other tick") << true << "1 tablett 3 ggr when necessary" << "N" << "1 tablett 3 ggr" << true;
        QTest::newRow("typed alike in the other tick") << true << "1 tablett vid behov" << "N" << "1 tablett vid behov" << true;
        QTest::newRow("copied") << false << needed << "" << daily << true;
    }
    void aDailyDosageOnAFormIsNotTheOneTakenWhenNecessary()
    {
        QFETCH(const bool, isChanged);
        QFETCH(const QString, taken);
        QFETCH(const QString, output);
        QFETCH(const QString, typed);
        QFETCH(const bool, isAsked);
        Prescriber desk;
        desk.Show(516);
        desk.clinic.Run("UPDATE PrescSVForm SET DeliveryType = ?, AddressID = 7", {output.isEmpty() ? "N" : output});
        const Answers onList{mrYes};
        QWidget &now = isChanged ? *desk.Open<QWidget>("miPrescription;mcEdit;vsNew:1101:DoseCh") : *desk.Edit(1101);
        QWidget &page = isChanged ? now : PageInFront(now);
        QVERIFY(Trigger(page, "cbNecessary") && Type(page, "memDosage", taken) && Trigger(now, "btnSign"));

        const Answers answers{mrYes, mrYes};
        QWidget &form = output.isEmpty() ? *desk.Copy({{DataRowID(1104), 1, "F"}}) : *desk.Edit(1104);
        FocusLine(form, 0);
        const bool isTicked = PageInFront(form).findChild<QCheckBox *>("cbNecessary")->isChecked();
        if (!output.isEmpty())
            QVERIFY(TypeInLine(form, "memDosage", typed) && TypeInLine(form, "memComment", "x") && Trigger(form, "btnSave"));
        const QString asked = answers.texts.join('|');
        QVERIFY2(asked.contains(output == "T" ? "has another form, strength or dosage now" : "is not on the medication list as a current drug") == isAsked, qPrintable(asked));
        QVERIFY(!isTicked);
        QCOMPARE(TextOf(form, "memDosage"), typed);
        QCOMPARE(desk.Form(1104)[1].Text("Dosage").trimmed(), typed);
        QVERIFY(Texts(Ask(&IPrescSV::GetCurrentPrescriptions, PatientID(516), CaseBookID(7)), "Dosage").contains(typed == "1 tablett morgon" ? taken : typed));
    }

    void anOlderFormWithoutTheWordsHasTheDosageOfTheList()
    {
        Prescriber desk;
        desk.Show(516);
        const Answers answers{mrYes};
        for (const auto &[field, typed, questions] : {std::tuple("memComment", "x", 0), {"edtDosage", "2x2", 1}}) {        // the first adds the words to the list
            QWidget &entry = *desk.Edit(1102);
            QVERIFY(TypeInLine(entry, field, typed) && Trigger(entry, "btnSave"));
            QCOMPARE(answers.texts.size(), questions);
        }
        QVERIFY(answers.texts[0].startsWith("Former prescriptions on paper can still be dispensed: Dolprov"));
    }

    void onlyTheUserChangesTheTick()
    {
        for (const bool isRenewal : {true, false})
            for (const bool wasNeeded : {true, false}) {
                Prescriber desk;
                desk.Show(516);
                desk.clinic.Run("UPDATE PrescSV SET WhenNecessary = ? WHERE Name = 'Dolprov'", {wasNeeded});
                desk.clinic.Run("UPDATE PrescSVForm SET DeliveryType = 'N'");
                TfrmPrescriptionEdit &form = isRenewal ? *desk.Copy({{DataRowID(1102), -1, "A"}}) : *desk.Edit(1104);
                QVERIFY(!isRenewal || (TypeQuantity(form, 0, "1") && Type(form, "cmbOutput", "None")));
                FocusLine(form, isRenewal ? 0 : 1);
                const QWidget &page = PageInFront(form);
                for (const char *const typed : {"1 tablett vid behov", "1 tablett 3 gånger om dagen, 1 till vid behov"}) {
                    QVERIFY(TypeInLine(form, "memDosage", typed));
                    QCOMPARE(page.findChild<QCheckBox *>("cbNecessary")->isChecked(), wasNeeded);
                }
                QVERIFY(form.Save() && desk.Entry().Text("Dosage").endsWith("1 till vid behov") && desk.Entry().Bool("WhenNecessary") == wasNeeded);
                // The tick alone is another dosage, too.
                const int former = desk.Newest("PrescSV");
                QVERIFY(Trigger(PageInFront(form), "cbNecessary") && form.Save());
                QVERIFY(desk.Entry().Int("ChangesDataRowID") == former && desk.Entry().Bool("WhenNecessary") != wasNeeded);
            }
    }

    // What nobody has typed here a colleague may have written since, or an older form says it.
    void aNewDosageHasTheCommentThatWasTypedWithIt()
    {
        const char *const untouched = nullptr;
        for (const auto &[from, typed, listed] : {std::tuple(TPrescCopyRec{DataRowID(1102), -1, "A"}, "Till natten", "Till natten"), {{DataRowID(1102), -1, "A"}, "", ""},
                                                  {{DataRowID(1102), -1, "A"}, untouched, "Till maten"}, {{DataRowID(1104), 2, "F"}, untouched, "Till maten"}}) {
            Prescriber desk;
            desk.Show(516);
            desk.clinic.Run("UPDATE PrescSVFormLine SET Comment = 'Ring'");
            const Answers answers{mrYes, mrYes};
            QWidget &renewal = *desk.Copy({from});
            Recordset colleagues = Ask(&IPrescSV::GetPrescription, DataRowID(1102));
            colleagues.Set("Comment", "Till maten");
            colleagues.Post();
            Ask(&IPrescSV::SavePrescription, colleagues);
            QVERIFY(Type(renewal, "cmbOutput", "None") && TypeQuantity(renewal, 0, "1") && TypeInLine(renewal, "edtDosage", "2x2"));
            QVERIFY((typed == untouched || TypeInLine(renewal, "memComment", typed)) && Trigger(renewal, "btnSave"));
            QCOMPARE(desk.Entry().Int("ChangesDataRowID"), 1102);
            QCOMPARE(desk.Entry().Text("Comment"), listed);
        }
    }

    void whatTheShortDosageStandsForIsStored()
    {
        for (const auto &[entry, stored] : {std::pair(1101, "1 tablett 2 gånger om dagen"), {1102, "1 tablett 2 gånger om dagen when necessary"}}) {
            LaterPrescriber desk;
            desk.Show(516);
            QWidget &renewal = *desk.Copy({{DataRowID(entry), -1, "A"}});
            QVERIFY(TypeQuantity(renewal, 0, "1") && Type(renewal, "cmbOutput", "None"));
            QVERIFY(TypeInLine(renewal, "memDosage", "1 tablett vid behov") && TypeInLine(renewal, "edtDosage", "1x2"));
            const Answers answers{mrYes};
            QVERIFY(Trigger(renewal, "btnSave"));
            QCOMPARE(answers.texts, QStringList{QString("The short dosage 1x2 stands for this dosage:\r\n%1\r\n"
                                                        "It replaces this dosage:\r\n1 tablett vid behov\r\nIs that right?").arg(stored)});
            QCOMPARE(desk.Entry().Text("Dosage"), stored);
            QCOMPARE(desk.Form()[1].Text("Dosage"), stored);
            QCOMPARE(desk.Entry().Bool("WhenNecessary"), entry == 1102);
        }
    }

    void aChangedDosageIsNotEmpty()
    {
        Prescriber desk;
        desk.Show(516);
        QWidget &change = *desk.Open<TfrmPrescritionDoseCh>("miPrescription;mcEdit;vsNew:1102:DoseCh");
        const Answers answers;
        QVERIFY(Type(change, "edtDosage", "") && Type(change, "memDosage", "") && Trigger(change, "btnSave"));
        QVERIFY(answers.texts == QStringList{"Instruction for use misssing."} && desk.Count("PrescSV") == 3);
    }

    void aDosageCorrectedOnTheListAloneIsNotThatOfThePharmacy()
    {
        Prescriber desk;
        desk.Show(516);
        const auto correct = [&](const char *code) {
            const Answers answers;
            QWidget &entry = *desk.Edit(1101);
            const bool isTyped = TypeInLine(entry, "edtDosage", code) && Trigger(entry, "btnSave");
            return isTyped ? answers.texts.join('|') + '|' + Ask(&IPrescSV::GetPrescription, DataRowID(1101)).Text("ShortDosage") : QString();
        };
        const QString told = correct("2+0+0");
        QVERIFY2(told.startsWith("Former prescriptions on paper can still be dispensed: Warprov 2,5 mg") && told.endsWith("|2+0+0"), qPrintable(told));
        QCOMPARE(correct("1+0+0"), "Already prescribed in the present dosage: Warprov 2,5 mg Tablett (2024-05-06, on paper), unless somebody has stopped that since.|1+0+0");
        QVERIFY(correct("2+0+0").endsWith("|2+0+0"));
        // Nor does a renewal that was begun before give it out.
        QWidget &renewal = *desk.Copy({{DataRowID(1101), -1, "A"}});
        QVERIFY(Type(renewal, "cmbOutput", "None") && TypeQuantity(renewal, 0, "1") && correct("1+0+0").startsWith("Already prescribed"));
        for (const int isNeeded : {0, 1}) {
            desk.clinic.Run("UPDATE PrescSV SET WhenNecessary = ? WHERE DataRowID = 1101", {isNeeded});
            const Answers answers;
            QVERIFY(Trigger(renewal, "btnSave") && desk.Count("PrescSVForm") == 1);
            QCOMPARE(answers.texts, QStringList{"Warprov 2,5 mg Tablett has been changed since the list was read. Choose it again."});
            desk.clinic.Run("UPDATE PrescSV SET WhenNecessary = 0 WHERE DataRowID = 1101");
            QVERIFY(correct("2+0+0").endsWith("|2+0+0"));      // as it is renewed
        }
        // Nobody has an electronic one once its message is canceled in the outbox.
        desk.clinic.Run("UPDATE PrescSVForm SET DeliveryType = 'E'");
        desk.clinic.Run("UPDATE MessageOut SET Canceled = 1, AckRecv = NULL WHERE MsgOutID = 1401");
        desk.clinic.Run("INSERT INTO SentVersion (DataRowID, Version, MsgOutID) VALUES (1104, 1, 1401)");
        for (const char *const code : {"1+0+0", "2+0+0"})
            QCOMPARE(correct(code), QString("No valid prescription of Warprov 2,5 mg Tablett in the present dosage is known.|") + code);
        desk.clinic.Run("UPDATE MessageOut SET Canceled = 0, AckRecv = Created WHERE MsgOutID = 1401");
        QVERIFY(correct("1+0+0").startsWith("Already prescribed"));
        QVERIFY(correct("2+0+0").endsWith("|2+0+0"));
        desk.clinic.Run("DELETE FROM SentVersion");
        // Another program has sent it, so there is no message.
        QVERIFY(correct("1+0+0") == "|1+0+0" && correct("2+0+0").startsWith("Former prescriptions can still be dispensed"));
        // Nobody telephones the former one. What the form is corrected to stands on the list.
        desk.clinic.Run("UPDATE PrescSVForm SET DeliveryType = 'T'");
        QCOMPARE(Texts(Ask(&IPrescSVWatch::GetStoppedDrugs, DataRowID(1104)), "DataRowID"), QStringList{"1101"});
        QVERIFY(correct("1+0+0").endsWith("(still to be telephoned), unless somebody has stopped that since.|1+0+0") && Ask(&IPrescSVWatch::GetStoppedDrugs, DataRowID(1104)).IsEmpty());
        QWidget &form = *desk.Edit(1104);
        FocusLine(form, 0);
        QVERIFY(TypeInLine(form, "edtDosage", "0+0+1") && Trigger(form, "btnSave"));
        QCOMPARE(desk.Form(1104)[1].Text("ShortDosage") + '|' + desk.Entry().Text("ShortDosage"), "0+0+1|0+0+1");
    }

    void thePharmacyIsToldWhatIsTakenWhenNecessary()
    {
        Prescriber desk;
        // Own words written over the dosage of a ticked drug: whether they are left or not, nothing is added to them unseen.
        for (const auto &[words, answer, told] : {std::tuple("1 tablett 3 ggr", mrYes, "1 tablett 3 ggr when necessary"),
                                                  {"1 tablett 3 ggr", mrNo, "1 tablett 3 ggr"},
                                                  {"1 tablett vid behov", mrNone, "1 tablett vid behov"},
                                                  {"1 tablett, vid ökat behov 2", mrYes, "1 tablett, vid ökat behov 2 when necessary"},
                                                  {"1 tablett 3 gånger om dagen", mrNo, "1 tablett 3 gånger om dagen"}}) {       // only they were deleted
            for (const bool isLeft : {false, true}) {
                QWidget &form = *desk.New();
                QVERIFY(Prescribe(form, "kard") && TypeInLine(form, "edtDosage", "1x3\n") && Trigger(PageInFront(form), "cbNecessary"));
                QVERIFY(TypeInLine(form, "memDosage", words) && (!isLeft || TypeInLine(form, "memComment", "x")));
                QCOMPARE(TextOf(form, "memDosage"), words);
                const Answers answers{mrCancel, answer};
                QCOMPARE(Trigger(form, "btnSave") && (answer == mrNone || Trigger(form, "btnSave")), true);
                QCOMPARE(answers.texts.size(), answer == mrNone ? 0 : 2);
                QCOMPARE(desk.Form()[1].Text("Dosage"), told);
                QCOMPARE(desk.Entry().Text("Dosage"), told);
                QCOMPARE(desk.Entry().Bool("WhenNecessary"), answer != mrNo);
            }
        }
        // Who ticks the box first types in front of the words, or behind them.
        QWidget &form = *desk.New();
        QVERIFY(Prescribe(form, "kard") && Trigger(PageInFront(form), "cbNecessary"));
        auto *const words = PageInFront(form).findChild<QPlainTextEdit *>("memDosage");
        words->setFocus(Qt::TabFocusReason);
        QTest::keyClicks(words, "En");
        words->moveCursor(QTextCursor::End);
        QTest::keyClicks(words, "till natten");
        QCOMPARE(words->toPlainText(), "En when necessary till natten");
        // Who deletes the words and then unticks the box as well does not tick it again.
        QVERIFY(TypeInLine(form, "edtDosage", "1x3\n"));
        words->setPlainText("En om dagen");
        QVERIFY(Trigger(PageInFront(form), "cbNecessary") && Trigger(PageInFront(form), "cbNecessary"));
        QCOMPARE(TextOf(form, "memDosage"), "En om dagen when necessary");
        words->setFocus();
        words->setPlainText("1 tablett 3 gånger om dagen ");
        auto *const box = PageInFront(form).findChild<QCheckBox *>("cbNecessary");
        QTest::mouseClick(box, Qt::LeftButton, {}, {8, box->height() / 2});
        QVERIFY(!box->isChecked() && TextOf(form, "memDosage") == "1 tablett 3 gånger om dagen" && Trigger(form, "btnSave"));
        QVERIFY(!desk.Entry().Bool("WhenNecessary") && !desk.Entry().Text("Dosage").contains("necessary"));

        // Taken every day, whatever is taken besides.
        const int id = desk.Newest("PrescSVForm");
        desk.clinic.Run("UPDATE PrescSVFormLine SET Dosage = '1 om dagen, vid behov ytterligare 1' WHERE DataRowID = ?", {id});
        const Answers answers{mrYes, mrYes};            // the list has another dosage
        QWidget &copy = *desk.Copy({{DataRowID(id), 1, "F"}});
        QVERIFY(TypeQuantity(copy, 0, "1") && Type(copy, "cmbOutput", "None") && Trigger(copy, "btnSave"));
        QVERIFY(desk.Entry().Text("Dosage").endsWith("ytterligare 1") && !desk.Entry().Bool("WhenNecessary"));
    }

    void anUnknownShortDosageIsNotStoredWithTheFormerDose()
    {
        Prescriber desk;
        for (QWidget *const form : QWidgetList{desk.Edit(1101), desk.Open<TfrmPrescritionDoseCh>("miPrescription;mcEdit;vsNew:1101:DoseCh")}) {
            const Answers answers;
            QVERIFY(Type(*form, "edtDosage", "1½+0+0") && Trigger(*form, "btnSign") && Trigger(*form, "btnSign"));
            QCOMPARE(answers.texts, QStringList(2, "The short dosage 1½+0+0 has no words for this drug. Write it into the dosage, then clear the short dosage."));
            // Nor with it and other words: the screen shows both.
            const QString dosage = form->findChild<QPlainTextEdit *>("memDosage")->toPlainText();
            for (const QString code : {"1,5+0+0", "2,5"}) {
                QVERIFY(Type(*form, "memDosage", dosage) && Type(*form, "edtDosage", code));
                QVERIFY(Type(*form, "memDosage", dosage + ", INR 2,5, nytt prov om 2 veckor") && Trigger(*form, "btnSign"));
                QVERIFY2(answers.texts.last().startsWith("The short dosage " + code + " has no words"), qPrintable(answers.texts.join('|')));
            }
            QVERIFY(Type(*form, "memDosage", dosage + ", nytt prov om 3 veckor") && Trigger(*form, "btnSign"));        // he has been told, and adds more
            QCOMPARE(answers.texts.size(), 5);
            QCOMPARE(desk.clinic.Value("SELECT COUNT(*) FROM PrescSV").toInt(), 3);
        }
    }

    void aDoseChangedInWordsLosesTheFormerShortDosage()
    {
        LaterPrescriber desk;
        for (const auto &[words, code] : {std::pair("1 tablett morgon 2 tabletter kväll", "1+0+2"), {"1 tablett morgon  2 tabletter kväll på onsdagar", ""},
                                          {"11 tabletter morgon", ""}}) {
            QWidget &form = *desk.New();
            QVERIFY(Prescribe(form, "kard") && TypeInLine(form, "edtDosage", "1+0+2\n") && TypeInLine(form, "memDosage", words) && Trigger(form, "btnSave"));
            QCOMPARE(desk.Entry().Text("ShortDosage"), code);
            QCOMPARE(desk.Form()[1].Text("ShortDosage"), code);
        }
        // The service has no words for a cream, and the label needs some.
        for (const auto &[step, dosage] : {std::pair("edtDosage=1x2", "1x2"), {"memDosage=Tunt lager", "Tunt lager"}}) {
            QWidget &form = *desk.New();
            const QString name = QString(step).section('=', 0, 0), text = QString(step).section('=', 1);
            QVERIFY(Prescribe(form, "hud") && TypeInLine(form, "edtDosage", "1x3\n") && TypeInLine(form, qPrintable(name), text) && Trigger(form, "btnSave"));
            QCOMPARE(desk.Form()[1].Text("Dosage").trimmed(), dosage);
            QCOMPARE(desk.Entry().Text("ShortDosage"), name == "edtDosage" ? dosage : "");
            if (name == "edtDosage") {
                QWidget &change = *desk.Open<TfrmPrescritionDoseCh>(QString("miPrescription;mcEdit;vsNew:%1:DoseCh").arg(desk.Newest("PrescSV")));
                QVERIFY(Type(change, "edtDosage", "2x2") && Trigger(change, "cbNecessary") && Trigger(change, "btnSign"));
                QCOMPARE(desk.Entry().Text("ShortDosage") + '|' + desk.Entry().Text("Dosage"), "2x2|2x2 when necessary");
            }
        }
        QWidget &words = *desk.Open<TfrmPrescritionDoseCh>("miPrescription;mcEdit;vsNew:1101:DoseCh");
        QVERIFY(Type(words, "memDosage", "2 tabletter morgon") && Trigger(words, "btnSign"));
        QCOMPARE(desk.Entry().Text("Dosage"), "2 tabletter morgon");
        QCOMPARE(desk.Entry().Text("ShortDosage"), "");

        const QString code = Ask(&IPrescSV::GetPrescription, DataRowID(1102)).Text("ShortDosage");
        QWidget &comment = *desk.Open<TfrmPrescritionDoseCh>("miPrescription;mcEdit;vsNew:1102:DoseCh");
        QVERIFY(!code.isEmpty() && Type(comment, "memComment", "Till maten") && Trigger(comment, "btnSign"));
        QCOMPARE(desk.Entry().Text("ShortDosage"), code);
    }

    void aDoseChangeIsANewEntry()
    {
        LaterPrescriber desk;
        QWidget &change = *desk.Open<TfrmPrescritionDoseCh>("miPrescription;mcEdit;vsNew:1102:DoseCh");
        QVERIFY(!Trigger(change, "btnSave"));
        {
            // The drug would be over before it begins, and off the list.
            const Answers told;
            QVERIFY(Type(change, "edtDosage", "2x2") && Type(change, "CalendarTo", ShownText(QDate(2024, 5, 5))) && Trigger(change, "btnSign"));
            QVERIFY(told.texts == QStringList{"Invalid treatement period."} && desk.Count("PrescSV") == 3);
            // Until the new dosage begins there would be none on the list.
            QVERIFY(Type(change, "CalendarTo", "") && Type(change, "CalendarFrom", ShownText(QDate(2024, 7, 1))) && Trigger(change, "btnSign"));
            QVERIFY(told.texts.size() == 2 && told.texts[1].contains("2024-07-01") && desk.Count("PrescSV") == 3);
        }
        QVERIFY(Type(change, "CalendarFrom", ShownText(QDate(2024, 5, 6))) && Trigger(change, "btnSign"));
        const auto entry = FromRow<PrescEntry>(desk.Entry());
        QCOMPARE(entry.dosage, "2 tabletter 2 gånger om dagen when necessary");
        QCOMPARE(entry.comment, "Mot ryggvärk.\r\nHögst 6 tabletter per dygn.");
        QVERIFY(entry.origin == DataRowID(1102) && entry.nplID == "N001" && entry.signedBy && entry.startDate == QDate(2024, 5, 6));
        QCOMPARE(Ask(&IPrescSV::GetPrescription, DataRowID(1102)).Int("DoseChangedDataRowID"), entry.id.value);
    }

    void aDosageOfSeveralLinesIsNotReadAsOne_data()
    {
        QTest::addColumn<QString>("dosage");
        QTest::addColumn<QString>("shown");
        QTest::newRow("lines") << "Ma on fr 2\r\n1 tabl övriga dagar\r\n" << "Ma on fr 2; 1 tabl övriga dagar";
        QTest::newRow("blank lines") << "4 tabl dag 1-3 \n\n 3 tabl dag 4-6" << "4 tabl dag 1-3; 3 tabl dag 4-6";
        QTest::newRow("marks of its own") << "Trappas ned: \r\n4 tabl dag 1-3,\r\n3 tabl dag 4-6." << "Trappas ned: 4 tabl dag 1-3, 3 tabl dag 4-6.";
    }

    void aDosageOfSeveralLinesIsNotReadAsOne()
    {
        QFETCH(const QString, dosage);
        QFETCH(const QString, shown);
        QCOMPARE(DosageInOneLine(dosage), shown);
        QCOMPARE(DosageInList({}, dosage), shown);
        QCOMPARE(DosageInMini(dosage, {}), shown);
    }

    void theFirstPageTellsWholeDosages()
    {
        QCOMPARE(DosageInMini("1 tablett 3 gånger om dagen", {}, true), "when necessary: 1 tablett 3 gånger om dagen");
        QCOMPARE(DosageInMini("1 tablett when necessary", QDate(2124, 1, 1)), "from 2124-01-01: when necessary: 1 tablett when necessary");
        for (const char *const own : {"1 tablett vid behov", "0,5-1 tablett efter behov.", "½ ved behov", "1 tablet when necessary"})
            QCOMPARE(DosageInMini(own, {}), QString("when necessary: ") + own);
        // Of which dose it is said, nobody can tell.
        QStringList drugs;
        Prescriber desk;
        desk.Show(516);
        for (const char *const own : {"1 tablett 2 gånger om dagen 1 till vid behov", "1 tablett 3 gånger om dagen vid behov mot smärta", "Morgon och vid behov",
                                      "2 tabletter till natten, kan upprepas en gång efter fyra timmar vid behov", "1x3, 1 vid behov", "1 om dagen, vid behov ytterligare 1",
                                      "1 tablet twice a day, 1 more when necessary"}) {
            QCOMPARE(DosageInMini(own, {}), own);
            drugs << QString("Medprov%1 retard 12,5 mg, ").arg(drugs.size()) + own;
            desk.clinic.Add(10, {{"Name", drugs.last().section(' ', 0, 1)}, {"Strength", "12,5 mg"}, {"Dosage", own}}, 516);
        }
        const TZVOpenModuleCommand command(QString("miPrescription;mcMini;1"));
        const std::unique_ptr<QWidget> mini(desk.active->FindModule(miPrescription)->CreateModuleFrame(nullptr, command));
        mini->resize(348, 64);
        static_cast<TZVMiniFrame &>(*mini).LoadData();
        auto &lines = *mini->findChild<TZVMiniStringGrid *>();
        QString shown;
        for (int line = 0; line < lines.GetVisibleRowCount(); ++line) {
            shown += lines.GetText(1, line) + ' ';
            QVERIFY(lines.fontMetrics().horizontalAdvance(lines.GetText(1, line)) < 348 - 28);
        }
        for (const QString &drug : drugs)
            QVERIFY2(shown.contains(drug), qPrintable(shown));
        // Nor is the end of a line cut that just fills its place.
        mini->show();
        for (int width = 300; width < 400; ++width) {
            mini->resize(width, 600);
            static_cast<TZVMiniFrame &>(*mini).LoadData();
            QApplication::processEvents();
            QBuffer svg;
            QSvgGenerator picture;
            picture.setOutputDevice(&svg);
            picture.setResolution(mini->logicalDpiX());
            mini->findChild<TZVMiniStringGrid *>()->render(&picture);
            const QString drawn = QString::fromUtf8(svg.data());
            QVERIFY(drawn.contains("Medprov"));
            QVERIFY2(!drawn.contains("…"), qPrintable(drawn.left(drawn.indexOf("…") + 1).right(60)));
        }
    }

    void whatWasWrongIsNoLongerRedWhenItIsRight()
    {
        Prescriber desk;
        QWidget &form = *desk.New("e-Prescription");
        const auto isRed = [&](const char *name) { return PageInFront(form).findChild<QWidget *>(name)->property("fault").toBool(); };
        const Answers answers;
        QVERIFY(Prescribe(form, "dol") && Trigger(form, "btnSave") && isRed("memDosage"));
        QVERIFY(Type(form, "cmbOutput", "None") && !isRed("memDosage"));            // nobody asks for it there
        QVERIFY(TypeInLine(form, "edtDosage", "7?") && Trigger(form, "btnSave") && isRed("edtDosage"));
        QVERIFY(TypeInLine(form, "edtDosage", "1x3") && !isRed("edtDosage") && !isRed("memDosage"));
    }

    void aFormerDosageIsCorrectedOnlyOnPurpose()
    {
        LaterPrescriber desk;
        QWidget &change = *desk.Open<TfrmPrescritionDoseCh>("miPrescription;mcEdit;vsNew:1102:DoseCh");
        QVERIFY(Type(change, "edtDosage", "2x2") && Trigger(change, "btnSign"));
        const auto stored = [] { return Ask(&IPrescSV::GetPrescription, DataRowID(1102)).Text("Dosage"); };
        const Answers answers{mrNo, mrYes};
        QVERIFY(TypeInLine(*desk.Edit(1102), "memComment", "Till maten") && Trigger(*desk.active->GetActiveFrame(), "btnSave") && answers.texts.isEmpty());
        QWidget &entry = *desk.Edit(1102);          // from a view that was left open
        QVERIFY(TypeInLine(entry, "memDosage", "En vid behov") && Trigger(entry, "btnSave"));
        QVERIFY2(answers.texts.value(0).startsWith("This dosage of Dolprov 500 mg Tablett has been replaced") && stored() != "En vid behov",
                 qPrintable(answers.texts.join('|')));
        QVERIFY(Trigger(entry, "btnSave") && answers.texts.size() == 2);
        QCOMPARE(stored(), "En vid behov");
    }

    void anOldFreeTextDrugKeepsTheShortDosageThatIsAllItHas()
    {
        Prescriber desk;
        desk.Show(516);
        const DataRowID old = desk.clinic.Add(10, {{"Name", "Hudprov"}, {"ShortDosage", "1x3"}}, 516);
        QWidget &entry = *desk.Edit(old.value);
        for (const char *const field : {"memDosage", "memComment"})
            PageInFront(entry).findChild<QWidget *>(field)->setFocus(Qt::TabFocusReason);
        QVERIFY(TypeInLine(entry, "memComment", "x") && Trigger(entry, "btnSave"));
        QCOMPARE(desk.Entry().Text("ShortDosage") + '|' + desk.Entry().Text("Dosage"), "1x3|1x3");

        desk.clinic.Run("UPDATE PrescSV SET Dosage = NULL WHERE DataRowID = ?", {old});
        QVERIFY(Type(*desk.Copy({{old, -1, "A"}}), "cmbOutput", "None") && Trigger(*desk.active->GetActiveFrame(), "btnSave"));
        QVERIFY(desk.Entry().Get<DataRowID>("DataRowID") == old && desk.Form()[1].Text("Dosage") == "1x3");        // it is no other dosage
    }

    void theListHasTheStrengthOfATypedDrugThatWasGivenOut()
    {
        Prescriber desk;
        desk.Show(516);
        const auto taken = [&] {
            const Recordset current = Ask(&IPrescSV::GetCurrentPrescriptions, PatientID(516), CaseBookID(7));
            QStringList drugs;
            for (const PrescEntry &drug : KnownOfRows<PrescEntry>(current))
                if (drug.drugID.isEmpty())
                    drugs << drug.name + ' ' + drug.strength + ' ' + drug.dosage;
            return drugs.join('|');
        };
        QWidget &form = *desk.New();
        QVERIFY(Trigger(form, "miExtempore"));
        for (const auto &[field, text] : {std::pair("edtName", "Hudprov"), {"edtStrength", "1 mg/g"}, {"memDosage", "1 om dagen"}})
            QVERIFY(TypeInLine(form, field, text));
        QVERIFY(Trigger(form, "btnSave") && taken() == "Hudprov 1 mg/g 1 om dagen");
        QWidget &stored = *desk.Edit(desk.Newest("PrescSVForm"));
        QVERIFY(TypeInLine(stored, "edtStrength", "10 mg/g") && Trigger(stored, "btnSave"));
        QCOMPARE(taken(), "Hudprov 10 mg/g 1 om dagen");
        desk.Set(&TZVPrescriptionSettings::lastPrescriptionPatID, PatientID(-1));
        QWidget &renewal = *desk.Copy({{DataRowID(desk.Newest("PrescSV")), -1, "A"}});
        QVERIFY(Type(renewal, "cmbOutput", "None") && TypeInLine(renewal, "edtStrength", "5 mg/g") && Trigger(renewal, "btnSave"));
        QCOMPARE(taken(), "Hudprov 5 mg/g 1 om dagen");

        // What is typed on a form gets onto the list with all that it says there, and not beside a strength or dosage that was corrected on the list: the user
        // hears what ends.
        const int last = desk.Newest("PrescSVForm");
        for (const auto &[way, onList, corrected, onForm, typed, expected] :
             {std::tuple("T", "edtStrength", "50 mg/g", "memDosage", "2 om dagen", "Hudprov 5 mg/g 2 om dagen"),
              {"T", "memDosage", "3 om dagen", "edtStrength", "20 mg/g", "Hudprov 20 mg/g 2 om dagen"},
              {"N", "edtStrength", "60 mg/g", "memDosage", "4 om dagen", "Hudprov 20 mg/g 4 om dagen"}}) {
            desk.clinic.Run("UPDATE PrescSVForm SET DeliveryType = ? WHERE DataRowID = ?", {way, last});
            const Answers answers{mrYes, mrYes, mrYes};
            QWidget &entry = *desk.Edit(desk.Newest("PrescSV"));
            QVERIFY(TypeInLine(entry, onList, corrected) && Trigger(entry, "btnSave"));
            QWidget &former = *desk.Edit(last);
            QVERIFY(TypeInLine(former, onForm, typed) && Trigger(former, "btnSave"));
            QCOMPARE(taken(), expected);
            QVERIFY2(answers.texts.size() == (*way == 'T' ? 2 : 1) && answers.texts.last().contains("which then ends"), qPrintable(answers.texts.join('|')));
        }
        // So it is when the dosage was changed there.
        QWidget &change = *desk.Open<TfrmPrescritionDoseCh>(QString("miPrescription;mcEdit;vsNew:%1:DoseCh").arg(desk.Newest("PrescSV")));
        QVERIFY(Type(change, "memDosage", "5 om dagen") && Trigger(change, "btnSave"));
        const Answers answers{mrNo};
        QWidget &former = *desk.Edit(last);
        QVERIFY(TypeInLine(former, "memDosage", "6 om dagen") && Trigger(former, "btnSave"));
        QVERIFY(answers.texts.size() == 1 && desk.Form(last)[1].Text("Dosage") == "4 om dagen");
    }

    void anotherNameOnARenewalEndsTheFormerDrugOnlyOnPurpose()
    {
        for (const auto &[name, answer, expected] : {std::tuple("Klorsalva", mrNo, "Hudprov|Klorsalva"), {"Klorsalva", mrYes, "Klorsalva"},
                                                     {"Hudprov mite", mrNone, "Hudprov mite"}}) {
            Prescriber desk;
            desk.Show(515);
            const DataRowID ointment = desk.clinic.Add(10, {{"Name", "Hudprov"}, {"Strength", "1 mg/g"}, {"Dosage", "1 om dagen"}}, 515);
            QWidget &renewal = *desk.Copy({{ointment, -1, "A"}});
            const Answers answers{answer};
            QVERIFY(Type(renewal, "cmbOutput", "None") && TypeInLine(renewal, "edtName", name) && Trigger(renewal, "btnSave"));
            QStringList taken = Texts(Ask(&IPrescSV::GetCurrentPrescriptions, PatientID(515), CaseBookID(7)), "Name");
            taken.sort();
            QCOMPARE(taken.join('|'), expected);
            QCOMPARE(answers.texts, answer == mrNone ? QStringList() : QStringList{"On the medication list stands already:\r\nHudprov 1 mg/g, 1 om dagen\r\n"
                                                                                   "Does the new prescription take its place?"});
        }
    }

    void aShortDosageTakesNoWordsAwayUnseen()
    {
        LaterPrescriber desk;
        const auto stored = [&] { return desk.Entry().Text("ShortDosage") + '|' + desk.Entry().Text("Dosage"); };
        {
            Answers answers{mrNo, mrYes};
            QWidget &form = *desk.New();
            QVERIFY(Prescribe(form, "kard") && TypeInLine(form, "memDosage", "En vid behov, högst 4 per dygn") && TypeInLine(form, "edtDosage", "1x2"));
            QVERIFY(Trigger(form, "btnSave") && answers.texts[0].contains("högst 4 per dygn") && desk.Count("PrescSV") == 3);
            QCOMPARE(TextOf(form, "edtDosage") + '|' + TextOf(form, "memDosage"), "|En vid behov, högst 4 per dygn");
            QVERIFY(TypeInLine(form, "edtDosage", "1x2") && Trigger(form, "btnSave"));
            QCOMPARE(stored(), "1x2|1 tablett 2 gånger om dagen");
        }
        // A dosage that was stored in words is there to be changed: nothing to ask.
        desk.clinic.Run("UPDATE PrescSV SET ShortDosage = NULL, Dosage = '1 tablett morgon med mat' WHERE DataRowID = 1101");
        QWidget &change = *desk.Open<TfrmPrescritionDoseCh>("miPrescription;mcEdit;vsNew:1101:DoseCh");
        QVERIFY(Type(change, "edtDosage", "1x2") && Trigger(change, "btnSign"));
        QCOMPARE(stored(), "1x2|1 tablett 2 gånger om dagen");
        // Where the code has no words, nobody but the user can say what of both is the dose.
        for (const bool isCream : {true, false}) {
            const Answers answers;
            QWidget &form = *desk.New();
            QVERIFY(isCream ? Prescribe(form, "hud") : Trigger(form, "miFreeDrug") && TypeInLine(form, "edtName", "Mixtur"));
            QVERIFY(TypeInLine(form, "memDosage", "10 ml till kvällen") && TypeInLine(form, "edtDosage", "1x2\n") && Trigger(form, "btnSave"));
            QVERIFY(answers.texts.size() == 1 && TextOf(form, "memDosage") == "10 ml till kvällen");
            // He leaves it to the code, or writes the dose as he likes and removes the code.
            QVERIFY(TypeInLine(form, "memDosage", isCream ? "" : "10 ml morgon och kväll") && Trigger(form, "btnSave"));
            QVERIFY(answers.texts.size() == (isCream ? 1 : 2) && (isCream || (TypeInLine(form, "edtDosage", "") && Trigger(form, "btnSave"))));
            QCOMPARE(stored(), isCream ? "1x2|1x2" : "|10 ml morgon och kväll");
        }
    }
};

TEST_CLASS(TestDosages)
#include "dosages.moc"
