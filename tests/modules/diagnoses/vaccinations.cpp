#include "controls/modulebar.h"
#include "core/facade/drfacade.h"
#include "core/facade/vaccination.h"
#include "framework/customsettings.h"
#include "modules/diagnoses/vaccination/vaccination_edit.h"
#include "modules/diagnoses/vaccination/vaccination_overview.h"
#include "modules/diagnoses/vaccination/vaccination_settings.h"
#include "tests/support/casebooks.h"
#include "tests/support/paintedtexts.h"
#include "tests/support/print/testprinter.h"
#include "tests/support/run/answers.h"
#include "tests/support/run/run.h"
#include "tests/support/treelines.h"
#include "tests/support/window/window.h"

namespace {
const char overview[] = "miVaccination;mcOverView;-1:", editor[] = "miVaccination;mcNew;vsNew:-1:";

Recordset Stored(CaseBooks &desk, int patient)
{
    return CreateDataRowFacade("{3206AF82-7033-4199-8553-9D1DC7205E22}", "localhost")->GetDataRows(desk.session.ticket, CaseBookID(7), PatientID(patient));
}

void Focus(TfrmVaccinationEdit &edit, const QString &vaccine)
{
    auto *const list = edit.findChild<TZVTreeList *>("TreeList");
    list->SetSelectedRow(list->FindRow(0, vaccine));
}

// A click into the box in front of the vaccine.
void Tick(TfrmVaccinationEdit &edit, const QString &vaccine)
{
    Focus(edit, vaccine);
    edit.findChild<TZVTreeList *>("TreeList")->SubTreeList->setFocus();
    QTest::keyClick(edit.findChild<TZVTreeList *>("TreeList")->SubTreeList, Qt::Key_Space);
}
}

class TestVaccinations : public QObject {
    Q_OBJECT

private slots:
    void initTestCase() { RegisterModuleDataClass<TZVVaccinationData>(); }

    void anAllergyThatIsWrittenMeanwhileIsMarked()
    {
        CaseBooks desk;
        desk.Show(514);
        auto *const edit = desk.Open<TfrmVaccinationEdit>(editor);
        Tick(*edit, "MPR-vaccin");
        Focus(*edit, "Trippelvaccin");
        QVERIFY(Type(*edit, "edtBatch", "NV1"));
        const auto *const concerns = edit->findChild<TZVImageViewList *>();
        const TZVParty beside;          // another casebook of hers that is open
        for (const auto &[module, type, more] : {std::tuple(miWarning, rcWarning, "Comment"), {miAttention, rcAttention, "Category"}}) {
            QVERIFY(!concerns->GetButtonVisible(module));
            desk.clinic.Add(type, {{more, "A"}, {"ATCCode", "J07BD"}, {"Text", "Obs"}}, 514);
            PostAppMessage({amDataRowNew, module, 0, beside.Key(), PatientID(514)});
            QTRY_VERIFY(concerns->GetButtonVisible(module));
        }
        QCOMPARE(edit->findChild<QComboBox *>("edtBatch")->currentText(), "NV1");
    }

    void eachTickedVaccineHasItsOwnValues()
    {
        CaseBooks desk;
        desk.Show(514);
        auto *const edit = desk.Open<TfrmVaccinationEdit>(editor);
        QVERIFY(!edit->HasUnsavedChanges());
        const auto *const concerns = edit->findChild<TZVImageViewList *>();
        Focus(*edit, "Influensavaccin");
        QVERIFY(concerns->GetButtonVisible(miWarning));                                       // she has a warning on J07BB
        Focus(*edit, "Trippelvaccin");
        QVERIFY(!concerns->GetButtonVisible(miWarning));
        Tick(*edit, "Influensavaccin");
        QVERIFY(!concerns->GetButtonVisible(miAttention));
        QCOMPARE(edit->findChild<QLineEdit *>("edtQuantity")->text(), "0,5 ml");
        QVERIFY(Type(*edit, "edtDose", "-"));
        QVERIFY(Type(*edit, "edtBatch", "  SL77"));
        QVERIFY(Type(*edit, "cmbLocation", "v"));                               // as typed, nothing is completed
        QVERIFY(Trigger(*edit, "chkCounterYes"));
        QVERIFY(Trigger(*edit, "chkCounterNo"));
        QVERIFY(!edit->findChild<QCheckBox *>("chkCounterYes")->isChecked());
        Focus(*edit, "Trippelvaccin");
        QVERIFY(concerns->GetButtonVisible(miWarning));                                       // the ticked one is still to be stored
        QCOMPARE(edit->findChild<QAction *>("sbWarning")->text(), "Warning: Influensavaccin");
        QCOMPARE(edit->findChild<QSpinBox *>("edtDose")->text(), "");
        QCOMPARE(edit->findChild<QComboBox *>("cmbLocation")->currentText(), "Vänster lår");
        QVERIFY(Type(*edit, "edtDose", "2"));
        QVERIFY(Type(*edit, "edtBatch", "NV1"));
        Tick(*edit, "Trippelvaccin");
        Focus(*edit, "Hib-vaccin");
        QVERIFY(Type(*edit, "edtBatch", "NV1") && Type(*edit, "edtBatch", ""));     // at the wrong vaccine: it is not given for that
        Tick(*edit, "Koleravaccin");
        Tick(*edit, "Koleravaccin");
        Focus(*edit, "MPR-vaccin");
        QVERIFY(Type(*edit, "memComment", "Feber"));
        Focus(*edit, "Koleravaccin");
        Answers answers{mrNo, mrYes};
        QVERIFY(!edit->Save());                                                     // the comment would be lost
        QCOMPARE(edit->findChild<QPlainTextEdit *>("memComment")->toPlainText(), "Feber");
        QVERIFY(edit->Save());

        Recordset rows = Stored(desk, 514);
        rows.SetSort("Name");
        QCOMPARE(rows.RecordCount(), 2);
        const auto first = FromRow<Vaccination>(rows);
        QCOMPARE(first.name + first.batchNr + first.Dose() + first.location + first.counterIndication + first.disease, "InfluensavaccinSL77-vOInfluensa");
        rows.Next();
        const auto second = FromRow<Vaccination>(rows);
        QCOMPARE(second.name + second.batchNr + second.Dose() + second.counterIndication + second.atc, "TrippelvaccinNV12J07AJ52");
        QCOMPARE(second.disease, "Difteri\r\nStelkramp\r\nKikhosta");
        QCOMPARE(LotNumbers(), QStringList({"NV1", "SL77"}));
    }

    void theVaccineInFocusIsStoredWithoutATick()
    {
        CaseBooks desk;
        desk.Show(515);
        auto *const edit = desk.Open<TfrmVaccinationEdit>(editor);
        Focus(*edit, "Trippelvaccin");
        Focus(*edit, "Hib-vaccin");
        QCOMPARE(edit->findChild<QLabel *>("HyperLink")->text(), "No information available");
        Focus(*edit, "MPR-vaccin");
        QCOMPARE(edit->findChild<QLabel *>("HyperLink")->text(), "<a href=\"https://vaccin.example/mpr\">Om MPR-vaccin</a>");
        QVERIFY(Type(*edit, "edtDose", "1"));
        Focus(*edit, "Hib-vaccin");
        Answers answers{mrNo};
        QVERIFY(!edit->Save());                                                 // the other one was given too, as its dose tells
        QCOMPARE(edit->findChild<QSpinBox *>("edtDose")->text(), "1");
        QVERIFY(edit->Save());
        QCOMPARE(Stored(desk, 515).RecordCount(), 1);
        QCOMPARE(Stored(desk, 515).Text("Disease"), "Mässling\r\nPåssjuka\r\nRöda hund");
        Tick(*edit, "Koleravaccin");
        QVERIFY(edit->HasUnsavedChanges());
        Tick(*edit, "Koleravaccin");
        QVERIFY(!edit->HasUnsavedChanges());                                    // the last one was taken back

        // Nothing of an editor is lost when the store fails.
        Tick(*edit, "TBE-vaccin");
        QVERIFY(Type(*edit, "memComment", "Resa"));
        desk.clinic.Run("UPDATE UnitJournalType SET AccessType = 1 WHERE UnitID = 3 AND JournalTypeID = 7");
        QVERIFY_THROWS_EXCEPTION(FacadeError, edit->Save());
        desk.clinic.Run("UPDATE UnitJournalType SET AccessType = 3 WHERE UnitID = 3 AND JournalTypeID = 7");
        QCOMPARE(edit->findChild<QPlainTextEdit *>("memComment")->toPlainText(), "Resa");
        QVERIFY(edit->Save());
        QCOMPARE(Stored(desk, 515).RecordCount(), 2);

        // A dose number that does not fit keeps its vaccine, also when the next one is looked for by its first letter.
        auto *const dose = edit->findChild<QSpinBox *>("edtDose");
        dose->selectAll();
        QTest::keyClicks(dose, "25");
        QVERIFY(Trigger(*edit, "chkDoseTaken"));
        Answers told;
        QTest::keyClicks(edit->findChild<TZVTreeList *>("TreeList")->SubTreeList, "t");
        QCOMPARE(told.texts.size(), 1);
        QCOMPARE(dose->text(), "25");
    }

    void aDoseStaysWhenTheUserCorrectsHimself()
    {
        CaseBooks desk;
        desk.Show(515);
        auto *const edit = desk.Open<TfrmVaccinationEdit>(editor);
        const auto shown = [edit] { return edit->findChild<QLineEdit *>("edtQuantity")->text() + ", " + edit->findChild<QComboBox *>("cmbLocation")->currentText(); };
        Focus(*edit, "Trippelvaccin");
        QVERIFY(Type(*edit, "edtQuantity", "0,25 ml") && Type(*edit, "cmbLocation", "Höger arm"));
        QVERIFY(Trigger(*edit, "chkDoseTaken") && Trigger(*edit, "chkDoseTaken"));
        QCOMPARE(shown(), "0,25 ml, Höger arm");
        Tick(*edit, "TBE-vaccin");
        Answers answers{mrNo};
        QVERIFY(!edit->Save());                                                 // it was not that one, and has the dose and arm of the register
        QCOMPARE(shown(), "0,25 ml, Höger arm");
    }

    void noneIsStoredWhenTheTypedNameFindsNone()
    {
        CaseBooks desk;
        desk.Show(515);
        auto *const edit = desk.Open<TfrmVaccinationEdit>(editor);
        QTest::keyClicks(edit->findChild<TZVTreeList *>("TreeList")->SubTreeList, "hibx");
        const Answers answers;
        QVERIFY(!edit->Save());
        QTest::qWait(1000);                 // then another name begins
        QTest::keyClicks(edit->findChild<TZVTreeList *>("TreeList")->SubTreeList, "tbe hibx");
        QVERIFY(!edit->Save());
        QCOMPARE(answers.texts, QStringList({"Choose a vaccine.", "Nothing was chosen in the search.\r\nDo you want to save all the same?"}));
    }

    void aStoredOneIsChanged()
    {
        CaseBooks desk;
        desk.Show(4711);
        auto *const edit = desk.Open<TfrmVaccinationEdit>("miVaccination;mcEdit;vsEdit:9201:");
        auto *const dose = edit->findChild<QSpinBox *>("edtDose");
        QCOMPARE(dose->text(), "2");
        QVERIFY(!edit->findChild<TZVTreeList *>("TreeList")->isEnabled());
        QVERIFY(!edit->HasUnsavedChanges());
        QStringList steps;
        for (int i = 0; i < 4; ++i) {
            QTest::keyClick(dose, Qt::Key_Down);
            steps << dose->text();
        }
        QCOMPARE(steps, QStringList({"1", "-", "", ""}));
        QVERIFY(Trigger(*edit, "chkCounterYes"));
        QVERIFY(Trigger(*edit, "chkDoseTaken"));
        QVERIFY(!edit->findChild<QWidget *>("edtQuantity")->isEnabled());
        QVERIFY(edit->Save());
        auto stored = FromRow<Vaccination>(desk.clinic.Load(180, DataRowID(9201)));
        QVERIFY(!stored.iteration && stored.notTaken && stored.IsContraindicated());
        QCOMPARE(stored.quantity + stored.location + stored.batchNr, "NV2231");
        QVERIFY(Trigger(*edit, "chkDoseTaken"));
        QVERIFY(Trigger(*edit, "chkCounterYes"));
        QVERIFY(edit->Save());
        stored = FromRow<Vaccination>(desk.clinic.Load(180, DataRowID(9201)));
        QVERIFY(!stored.notTaken && stored.counterIndication.isEmpty());
        QCOMPARE(stored.disease, "Difteri\r\nStelkramp\r\nKikhosta");
    }

    void adverseReaction()
    {
        CaseBooks desk;
        TestPrinter printer;
        desk.Show(4711);
        auto *const list = desk.Open<TfrmVaccinationOverView>(overview);
        QCOMPARE(Texts(list->TreeList, 1), QStringList({"Trippelvaccin", "Not taken"}));
        AnswerDialog([](QWidget &dialog) {
            QCOMPARE(dialog.findChild<QLabel *>("lblDataInjNr")->text(), "2");
            QTRY_COMPARE(dialog.findChild<QLineEdit *>("calReportDate")->selectedText(), "2024-06-15");
            Trigger(dialog, "btnOK");
        });
        QVERIFY(Trigger(*list, "btnAdverse"));
        auto stored = FromRow<Vaccination>(desk.clinic.Load(180, DataRowID(9201)));
        QCOMPARE(stored.sideEffectReported, Today());
        desk.clinic.Run("UPDATE Vaccination SET CounterIndication = 'X' WHERE DataRowID = 9201");
        TestPrinter::Confirm();
        list->Print();
        QVERIFY2(printer.words.contains("Contraindication Yes"), qPrintable(printer.text));
        QVERIFY2(printer.text.contains("Trippelvaccin") && printer.text.contains("Adverse reaction 2024-06-15")
                 && printer.text.contains("NV2231"), qPrintable(printer.text));
        list->TreeList->GetRow(0)->SetChecked(true);
        TestPrinter::Confirm();
        list->Print();
        QVERIFY2(printer.text.contains("Stelkramp") && printer.text.contains("Intramuskulärt") && !printer.text.contains("Dose not taken"),
                 qPrintable(printer.text));
        AnswerDialog([](QWidget &dialog) {
            Trigger(dialog, "chkActive");
            Trigger(dialog, "btnOK");
        });
        QVERIFY(Trigger(*list, "btnAdverse"));
        QVERIFY(!FromRow<Vaccination>(desk.clinic.Load(180, DataRowID(9201))).HasSideEffect());
        desk.Show(4711, 9);                     // from another casebook it can only be read
        auto *const elsewhere = desk.Open<TfrmVaccinationOverView>(overview);
        QCOMPARE(Texts(elsewhere->TreeList, 1), QStringList({"Trippelvaccin", "Not taken"}));
        QVERIFY(elsewhere->findChild<QAction *>("btnView")->isEnabled() && !elsewhere->findChild<QAction *>("btnAdverse")->isEnabled());
    }

    void dosesNotTakenStandBelow()
    {
        CaseBooks desk;
        for (const auto &[name, day, notTaken] : {std::tuple("TBE-vaccin", 1, false), {"Koleravaccin", 3, true}, {"MPR-vaccin", 2, false}})
            desk.clinic.Add(180, {{"Name", name}, {"DataDate", QVariant::fromValue(DateTime(QDate(2024, 6, day)))}, {"NotTaken", notTaken}}, 516);
        desk.Show(516);
        auto *const list = desk.Open<TfrmVaccinationOverView>(overview);
        QCOMPARE(Texts(list->TreeList, 1), QStringList({"MPR-vaccin", "TBE-vaccin", "Not taken", "Koleravaccin"}));
        list->TreeList->SetSelectedRow(0);
        list->ToggleSlidePanel();
        QVERIFY(Trigger(*list, "rdoVaccineDesc"));
        QVERIFY(!list->findChild<QRadioButton *>("rdoDescending")->isChecked());
        QCOMPARE(Texts(list->TreeList, 1), QStringList({"TBE-vaccin", "MPR-vaccin", "Not taken", "Koleravaccin"}));
        QCOMPARE(list->TreeList->GetSelectedRow(), 1);
        list->TreeList->SortBy(1);
        QCOMPARE(Texts(list->TreeList, 1), QStringList({"MPR-vaccin", "TBE-vaccin", "Not taken", "Koleravaccin"}));
        QCOMPARE(CoVaccination::CreateRemote("localhost")->GetPatientVaccinations(desk.session.ticket, PatientID(516), CaseBookID(7), 5).RecordCount(), 2);
    }

    void twoVaccinesOfOneDiseaseAreToldApart()
    {
        CaseBooks desk;
        const QString name = "Pneumokockvaccin 23-valent polysackarid";
        desk.clinic.Add(180, {{"Name", name}, {"Disease", "Difteri\r\nStelkramp"}}, 516);
        desk.Show(516);
        const TZVTreeList &list = *desk.Open<TfrmVaccinationOverView>(overview)->TreeList;
        QCOMPARE(Texts(&list, 2).value(0), "Difteri, Stelkramp");           // side by side: six lines for each dose would fill the page
        QTRY_VERIFY2(PaintedTexts(*list.SubTreeList->viewport()).texts.join(' ').contains(name),
                     qPrintable(PaintedTexts(*list.SubTreeList->viewport()).texts.join('|')));
    }

    // Karl Persson (516) is registered twice (519).
    void dosesOfTheOtherRegistrationAreListedToo()
    {
        CaseBooks desk;
        desk.clinic.Add(180, {{"Name", "TBE-vaccin"}}, 516);
        desk.clinic.Add(180, {{"Name", "MPR-vaccin"}}, 519);
        desk.clinic.Add(180, {{"Name", "Koleravaccin"}, {"NotTaken", true}}, 519);
        desk.Show(516);
        auto *const list = desk.Open<TfrmVaccinationOverView>(overview);
        QCOMPARE(Texts(list->TreeList, 1), QStringList({"TBE-vaccin", "Double registered", "MPR-vaccin", "Not taken", "Koleravaccin"}));
        list->TreeList->SetSelectedRow(2);
        for (const char *button : {"btnEdit", "btnDelete", "btnAdverse"})
            QVERIFY2(!list->findChild<QAction *>(button)->isEnabled(), button);
        Answers answers;
        QVERIFY(Trigger(*list, "btnView"));
        QCOMPARE(answers.texts, QStringList{"Double registered: 1951-06-30 Persson, Karl"});
    }

    void entryInTheCasebook()
    {
        struct Entry : IDataRow {
            QString text;
            DataRowID GetDataRowID() const override { return DataRowID(9201); }
            void AddText(const QString &caption, bool, const QString &more) override { text += caption + ": " + more; }
            void AddRichText(const QString &, bool, const TRichView &) override {}
        } entry;
        CaseBooks desk;
        desk.Show(4711).FindModule(miVaccination)->GetDataRowPreview(entry);
        QCOMPARE(entry.text, "Vaccination: Trippelvaccin against Difteri, Stelkramp, Kikhosta, 0,5 ml given Intramuskulärt Vänster arm, Dose no 2");
        entry.text.clear();
        desk.clinic.Run("UPDATE Vaccination SET NotTaken = 1 WHERE DataRowID = 9201");
        desk.active->FindModule(miVaccination)->GetDataRowPreview(entry);
        QVERIFY(!entry.text.contains("given") && entry.text.contains("Dose not taken"));
    }

    void lotNumbersAreKept()
    {
        CaseBooks desk;
        TZVCustomSettings(desk.session.settings.get(), ModuleSettingsPath(miVaccination)).WriteString("Batch", "A1;;B2;");
        TZVVaccinationSettingsFrame page(nullptr);
        page.show();
        page.LoadSettings();
        auto *const list = page.findChild<QListWidget *>("memBatch");
        QCOMPARE(list->count(), 2);
        QVERIFY(!Trigger(page, "btnRename"));
        list->setCurrentRow(0);
        Answers answers;
        for (const char *text : {"A1", "  ", "a1"}) {
            AnswerDialog([text](QWidget &dialog) {
                dialog.findChild<QLineEdit *>()->setText(text);
                static_cast<QDialog &>(dialog).accept();
            });
            QVERIFY(Trigger(page, "btnRename"));
        }
        QCOMPARE(answers.texts, QStringList({"The inputed lot number does already exist", "The inputed lot number is empty"}));
        QCOMPARE(LotNumbers(), QStringList({"a1", "B2"}));
        QVERIFY(Trigger(page, "btnDelete"));
        QCOMPARE(LotNumbers(), QStringList("B2"));
        StoreLotNumbers({"C3;D4", "E5"});
        QCOMPARE(LotNumbers(), QStringList("E5"));
    }
};

TEST_CLASS(TestVaccinations)
#include "vaccinations.moc"
