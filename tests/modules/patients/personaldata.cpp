#include "controls/richtext/richview.h"
#include "core/base/guarded.h"
#include "modules/patients/container_data.h"
#include "modules/patients/container_overview.h"
#include "modules/patients/patientfacade.h"
#include "modules/patients/patients_data.h"
#include "modules/patients/personal_page.h"
#include "tests/modules/patients/properties.h"
#include "tests/support/run/answers.h"
#include "tests/support/run/run.h"

namespace {
QString TextOf(QWidget &window, const char *name)
{
    return window.findChild<QLineEdit *>(name)->text();
}

// "0 Hamngatan 41*|2 Strandstugan 3": type, first line, and which one is active.
QString AddressesOf(int patient)
{
    QStringList all;
    Recordset rows = LoadPatientAddresses(PatientID(patient));
    for (rows.First(); !rows.Eof(); rows.Next())
        all << rows.Text("AddressType") + ' ' + rows.Text("Address1") + (rows.Bool("Active") ? "*" : "");
    return all.join('|');
}
}

class TestPersonalData : public QObject {
    Q_OBJECT

private slots:
    void initTestCase()
    {
        RegisterModuleDataClass<TZVPatientattributes2Data>();
        RegisterModuleDataClass<TZVPatientPropertyData>();
    }

    void registersAPatient()
    {
        CaseBooks desk;
        desk.Show(0, 0);
        const auto data = NewPatientAttributes();
        data.Patient().SetName("Lind, Bo");
        TfrmPatSetContainer_EditModal dialog(data, {});
        dialog.show();
        dialog.activateWindow();
        QApplication::processEvents();
        QCOMPARE(TextOf(dialog, "edtPatLastName") + '|' + TextOf(dialog, "edtPatFirstName"), "Lind|Bo");
        QVERIFY(Type(dialog, "edtBirthDate", "20100512"));
        Leave(dialog, "edtBirthDate");
        QCOMPARE(TextOf(dialog, "edtBirthDate"), "2010-05-12");
        QVERIFY(Trigger(dialog, "chkMale"));
        QVERIFY(Type(dialog, "cmbNationality", "Svensk"));
        QVERIFY(Type(On<TAttrib_Patient>(dialog), "edtZipCode", "111 11"));
        Leave(On<TAttrib_Patient>(dialog), "edtZipCode");
        QTRY_COMPARE(TextOf(On<TAttrib_Patient>(dialog), "edtCity"), "Norrstad");
        QTest::keyClick(dialog.findChild<QWidget *>("edtPatFirstName"), Qt::Key_Return);        // chooses no family doctor
        QVERIFY(!dialog.isVisible());
        const PatientID id = dialog.GetPatientID();
        const Recordset stored = LoadPatientRecord(id);
        QCOMPARE(stored.Text("Name") + stored.Text("Sex") + stored.Text("CodeNumberType") + stored.Text("CodeNumber")
                 + stored.Text("BirthDate"), "Lind, BoMBxxxxxxxxxxxxxxxx2010-05-12");
        QCOMPARE(stored.Int("NationalityID"), 301);
        QVERIFY(stored.IsNull("LanguageID"));
        const Recordset address = LoadPatientAddresses(id);
        QCOMPARE(address.Text("ZipCode") + address.Text("City") + address.Text("DistrictCode"), "111 11Norrstad01");
        QVERIFY(address.Bool("Active") && address.Bool("Domiciled"));
    }

    void aNewPatientIsBornAsHisNumberSays()
    {
        CaseBooks desk;
        desk.Show(0, 0);
        const auto data = NewPatientAttributes();
        data.Patient().SetName("Lind, Bo");
        data.Patient().SetCodeNumber(QString(16, 'x'));
        data.Patient().SetBirthDate("1951-00-00");          // as registers write what nobody knows
        TfrmPatSetContainer_EditModal dialog(data, {});
        dialog.show();
        QApplication::processEvents();
        QCOMPARE(TextOf(On<TAttrib_Patient>(dialog), "edtCodeNumber"), "");
        QVERIFY(Type(dialog, "edtBirthDate", "1951-06-30") && Type(On<TAttrib_Patient>(dialog), "edtCodeNumber", "19510701T044"));
        QVERIFY(dialog.findChild<QCheckBox *>("chkFemale")->isChecked());
        QVERIFY(Type(On<TAttrib_Patient>(dialog), "edtCodeNumber", "19510701T055") && dialog.findChild<QCheckBox *>("chkMale")->isChecked());
        QVERIFY(Trigger(dialog, "chkFemale"));          // some numbers tell another sex than the patient has
        QVERIFY(ShowTab(dialog, "Other addresses") && Type(dialog, "cmbAddressType", "Temporary"));
        QTest::keyClick(dialog.findChild<QWidget *>("cmbAddressType"), Qt::Key_Return);         // adds an address and registers nobody
        QVERIFY(dialog.isVisible() && Type(On<TAttrib_OtherAddresses>(dialog), "edtAddress1", "Båten 2"));
        Answers answers;
        QTest::keyClick(On<TAttrib_OtherAddresses>(dialog).findChild<QWidget *>("edtAddress1"), Qt::Key_Return);
        QCOMPARE(answers.texts, QStringList());
        const Recordset stored = LoadPatientRecord(dialog.GetPatientID());
        QCOMPARE(stored.Text("BirthDate") + stored.Text("Sex"), "1951-07-01F");
        QVERIFY(AddressesOf(dialog.GetPatientID().value).contains("Båten 2"));
    }

    void whoIsHereIsNotRegisteredAgainUnasked_data()
    {
        QTest::addColumn<QString>("name");
        QTest::addColumn<QString>("number");
        QTest::addColumn<QString>("born");
        QTest::addColumn<QString>("sex");
        QTest::addColumn<QString>("here");              // nobody: it is not asked
        QTest::newRow("no number") << "Nilsson, Maria" << "" << "1994-01-07" << "F" << "Nilsson, Maria";
        QTest::newRow("another number") << "Nilsson, Maria" << "19940107T108" << "" << "" << "Nilsson, Maria";
        QTest::newRow("one more given name") << "NILSSON, MARIA ELSA" << "" << "1994-01-07" << "F" << "Nilsson, Maria";
        QTest::newRow("one given name less") << "Holm, Per" << "" << "1961-04-17" << "M" << "Holm, Per Erik";
        QTest::newRow("surname last") << "Maria Nilsson" << "" << "1994-01-07" << "F" << "Nilsson, Maria";
        QTest::newRow("a twin") << "Nilsson, Eva" << "" << "1994-01-07" << "F" << "";
        QTest::newRow("a mistyped number, as of a woman") << "Persson, Karl" << "19510630T044" << "" << "M" << "Persson, Karl";
        QTest::newRow("a mistyped number, with another day") << "Persson, Karl" << "19510603T055" << "" << "" << "Persson, Karl";
        QTest::newRow("so, with one more given name") << "Persson, Karl Erik" << "19510620T055" << "" << "" << "Persson, Karl";
        QTest::newRow("a number that others had") << "Lind, Eva" << "20000101T128" << "" << "" << "Alm, Rita";
        QTest::newRow("accents and order") << "Mária, Nilsson" << "" << "1994-01-07" << "F" << "Nilsson, Maria";
        QTest::newRow("another day") << "Nilsson, Maria" << "" << "1994-01-08" << "F" << "";
    }
    void whoIsHereIsNotRegisteredAgainUnasked()
    {
        QFETCH(QString, name);
        QFETCH(QString, number);
        QFETCH(QString, born);
        QFETCH(QString, sex);
        QFETCH(QString, here);
        CaseBooks desk;
        desk.Show(0, 0);
        const auto data = NewPatientAttributes();
        data.Patient().SetName(name);
        data.Patient().SetCodeNumber(number);
        data.Patient().SetBirthDate(born);
        data.Patient().SetSex(sex);
        TfrmPatSetContainer_EditModal dialog(data, {});
        dialog.show();
        QVERIFY(Type(dialog, "memComment", "Kom i går"));
        Answers answers{mrNo, mrYes};
        QVERIFY(Trigger(dialog, "btnOk"));
        QCOMPARE(answers.texts.size(), here.isEmpty() ? 0 : 1);
        if (!here.isEmpty()) {
            QVERIFY2(answers.texts[0].contains(name) && answers.texts[0].contains(here), qPrintable(answers.texts[0]));
            QVERIFY(dialog.isVisible() && !dialog.GetPatientID());
            QVERIFY(Trigger(dialog, "btnOk"));
        }
        QVERIFY(!dialog.isVisible());
        const Recordset stored = LoadPatientRecord(dialog.GetPatientID());
        QCOMPARE(stored.Text("Name") + stored.Text("Comment"), name + "Kom i går");
    }

    void whatTheNumberDoesNotTellIsAskedFor()
    {
        CaseBooks desk;
        desk.Show(0, 0);
        const auto data = NewPatientAttributes();
        data.Patient().SetName("Nilsson, Maria");
        data.Patient().SetCodeNumber("R000901");
        TfrmPatSetContainer_EditModal dialog(data, {});
        dialog.show();
        QVERIFY(Trigger(dialog, "chkFemale"));
        Answers answers{mrNo, mrYes, mrNo, mrYes, mrYes};
        QVERIFY(Trigger(dialog, "btnOk") && dialog.isVisible());
        QVERIFY(Trigger(dialog, "btnOk") && dialog.isVisible());        // she may be the one who is here
        QVERIFY(answers.texts.last().contains("The patient here is 19940107-T066 Nilsson, Maria"));
        QVERIFY(Trigger(dialog, "btnOk") && !dialog.isVisible());
        QCOMPARE(answers.texts.count("Birth date or sex is missing. Save anyway?"), 3);
    }

    void refusesWhatCannotBeSavedAndKeepsTheInput_data()
    {
        QTest::addColumn<QString>("name");
        QTest::addColumn<QString>("number");
        QTest::addColumn<QString>("born");
        QTest::addColumn<QString>("message");
        QTest::newRow("no name") << "" << "" << "2010-05-12" << "Patient name may not be empty.";
        QTest::newRow("neither number nor date") << "Lind" << "" << "" << "Invalide birthdate";
        QTest::newRow("no date") << "Lind" << "" << "20100" << "Invalide birthdate";
        QTest::newRow("not born yet") << "Lind" << "" << "2024-06-17" << "Invalide birthdate";
        QTest::newRow("long ago") << "Lind" << "" << "1752-12-31" << "I´s not allow to save dates erlier then 1753-01-01.";
        QTest::newRow("no number") << "Lind" << "123" << "" << "Invalid patient ID";
        QTest::newRow("only to search with") << "Lind" << "G12345" << "" << "Invalid patient ID";
        QTest::newRow("of someone else") << "Lind" << "19510630T055" << ""
            << "There is already a patient named Persson, Karl registered with patient ID 19510630T055, patient id´s must be unique.";
    }
    void refusesWhatCannotBeSavedAndKeepsTheInput()
    {
        QFETCH(QString, name);
        QFETCH(QString, number);
        QFETCH(QString, born);
        CaseBooks desk;
        desk.Show(0, 0);
        Answers answers;
        TfrmPatSetContainer_EditModal dialog(NewPatientAttributes(), {});
        dialog.show();
        QVERIFY(!Trigger(dialog, "btnOk"));
        QVERIFY(Type(dialog, "edtPatLastName", name) && Type(dialog, "edtCodeNumber", number) && Type(dialog, "edtBirthDate", born)
                && Type(dialog, "memComment", "Kom i går"));
        QVERIFY(Trigger(dialog, "btnOk"));
        QTEST(answers.texts.join('|'), "message");
        QVERIFY(dialog.isVisible() && dialog.findChild<QWidget *>("btnOk")->isEnabled());
        QCOMPARE(TextOf(dialog, "edtPatLastName"), name);
        QVERIFY(!dialog.GetPatientID());
        dialog.reject();
        QCOMPARE(answers.texts.last(), "New registration of patient. Do you want to close without saving?");
        QVERIFY(dialog.isVisible());
    }

    void aPatientWhoseAddressIsRefusedIsRegisteredOnce()
    {
        CaseBooks desk;
        desk.Show(0, 0);
        QList<int> announced;
        connect(AppMessages::Instance(), &AppMessages::Received, &desk.window, [&](const AppMessage &message) {
            if (message.number == amDataRowNew)
                announced << message.value;
        });
        TfrmPatSetContainer_EditModal dialog(NewPatientAttributes(), {});
        dialog.show();
        QVERIFY(Type(dialog, "edtPatLastName", "Lind") && Type(dialog, "edtBirthDate", "2010-05-12") && Trigger(dialog, "chkMale")
                && Type(On<TAttrib_Patient>(dialog), "edtAddress1", "Vägen 1"));
        desk.clinic.Run("ALTER TABLE PatientAddress RENAME TO Away");
        QStringList errors;
        SetErrorHandler([&](QObject *, std::exception_ptr) { errors << "failed"; });
        QVERIFY(Trigger(dialog, "btnOk"));
        SetErrorHandler({});
        desk.clinic.Run("ALTER TABLE Away RENAME TO PatientAddress");
        QCOMPARE(errors.size(), 1);
        QVERIFY(dialog.isVisible());
        QCOMPARE(TextOf(On<TAttrib_Patient>(dialog), "edtAddress1"), "Vägen 1");
        QVERIFY(Trigger(dialog, "btnOk"));
        QVERIFY(!dialog.isVisible());
        QCOMPARE(desk.clinic.Value("SELECT COUNT(*) FROM Patient WHERE Name = 'Lind'").toInt(), 1);
        QCOMPARE(AddressesOf(dialog.GetPatientID().value), "0 Vägen 1*");
        QTRY_COMPARE(announced, QList<int>{dialog.GetPatientID().value});
    }

    void oneAddressIsActive()
    {
        CaseBooks desk;
        desk.clinic.Run("UPDATE PatientAddress SET Active = 1 - Active WHERE PatientID = 516");
        auto *edit = desk.Open<TfrmPatientPropertyEdit>(editCommand);
        QCOMPARE(AddressesOf(516), "0 Hamngatan 41|2 Strandstugan 3*");
        QVERIFY(Trigger(*edit, "chkActiveAddress"));
        QCOMPARE(Tabs(*edit).left(25), "*Patient|*Other addresses");
        QVERIFY(ShowTab(*edit, "Other addresses") && Trigger(*edit, "btnRefrech"));
        QVERIFY(Trigger(*edit, "btnSave"));
        QCOMPARE(AddressesOf(516), "0 Hamngatan 41*|2 Strandstugan 3");

        edit = desk.Open<TfrmPatientPropertyEdit>(editCommand);
        QVERIFY(ShowTab(*edit, "Other addresses"));
        QVERIFY(Type(*edit, "cmbAddressType", "Temporary"));
        QVERIFY(Trigger(On<TAttrib_OtherAddresses>(*edit), "btnAdd"));
        QVERIFY(!edit->findChild<QCheckBox *>("chkActive")->isChecked());
        QVERIFY(Type(On<TAttrib_OtherAddresses>(*edit), "edtAddress1", "Båten 2"));
        QVERIFY(Trigger(*edit, "chkActive"));
        QVERIFY(!Trigger(*edit, "chkActive"));              // it is given up only for another one
        QVERIFY(ShowTab(*edit, "Patient"));
        QVERIFY(!edit->findChild<QCheckBox *>("chkActiveAddress")->isChecked());
        QVERIFY(Trigger(*edit, "btnRefrech"));
        QVERIFY(!edit->findChild<QCheckBox *>("chkActiveAddress")->isChecked());
        QVERIFY(Trigger(*edit, "btnSave"));
        QCOMPARE(AddressesOf(516), "0 Hamngatan 41|2 Strandstugan 3|3 Båten 2*");
    }

    void aRefreshOfTheWindowKeepsWhatIsTyped()
    {
        CaseBooks desk;
        auto *const edit = desk.Open<TfrmPatientPropertyEdit>(editCommand);
        QWidget &page = On<TAttrib_Patient>(*edit);
        QVERIFY(Type(page, "edtMobilePhone", "070-1"));
        desk.active->RefreshActive(false);
        QCOMPARE(TextOf(page, "edtMobilePhone"), "070-1");
        QVERIFY(Trigger(*edit, "btnRefrech"));
        desk.clinic.Run("UPDATE Patient SET MobilePhone = '070-2' WHERE PatientID = 516");
        desk.active->RefreshActive(false);
        QCOMPARE(TextOf(page, "edtMobilePhone"), "070-2");
    }

    void anUntouchedPatientIsNotChanged_data()
    {
        QTest::addColumn<int>("patient");
        QTest::newRow("with everything") << 4712;
        QTest::newRow("without a number") << 519;
        QTest::newRow("deceased") << 518;
    }
    void anUntouchedPatientIsNotChanged()
    {
        QFETCH(int, patient);
        CaseBooks desk;
        desk.Show(patient);
        const auto row = [&] { return desk.clinic.Value("SELECT Name || COALESCE(NMark, '-') || CodeNumberType || COALESCE(CodeNumber, '-') || COALESCE(Sex, '-') || BirthDate "
                                                        "|| COALESCE(NationalityID, 0) || COALESCE(DeceasedDate, '-') FROM Patient WHERE PatientID = ?", {patient}).toString(); };
        const QString before = row();
        auto *const edit = desk.Open<TfrmPatientPropertyEdit>(editCommand);
        QVERIFY(!edit->HasUnsavedChanges());
        QVERIFY(Type(On<TAttrib_Patient>(*edit), "edtPhoneNumber", "1"));
        Answers answers;
        QVERIFY(Trigger(*edit, "btnSave"));
        QCOMPARE(answers.texts, QStringList());
        QCOMPARE(LoadPatientRecord(PatientID(patient)).Text("PhoneNumber"), "1");
        QCOMPARE(row(), before);
    }

    void aPostalCodeIsNotSavedWithTheFormerPlace()
    {
        CaseBooks desk;
        auto *const edit = desk.Open<TfrmPatientPropertyEdit>(editCommand);
        QWidget &page = On<TAttrib_Patient>(*edit);
        page.findChild<QWidget *>("edtZipCode")->setFocus();
        QVERIFY(Type(page, "edtZipCode", "111 11") && Trigger(*edit, "btnSave"));       // a tool button leaves the focus in the field
        Recordset addresses = LoadPatientAddresses(PatientID(516));
        QVERIFY(addresses.Locate("AddressType", 0));
        QCOMPARE(addresses.Text("ZipCode") + ' ' + addresses.Text("City"), "111 11 Norrstad");
    }

    void aDateThatCannotBeReadIsNotSavedAsAnother()
    {
        CaseBooks desk;
        auto *const edit = desk.Open<TfrmPatientPropertyEdit>(editCommand);
        QWidget &page = On<TAttrib_Patient>(*edit);
        QVERIFY(Trigger(page, "chkDeceased") && Type(page, "edtDeceasedDate", "2024-04-31"));
        Leave(page, "edtDeceasedDate");
        QVERIFY_THROWS_EXCEPTION(Error, edit->Save());
        QVERIFY(!LoadPatientRecord(PatientID(516)).Bool("Deceased"));
        QCOMPARE(edit->focusWidget()->objectName(), "edtDeceasedDate");
        QVERIFY(ShowTab(*edit, "Code"));
        const Answers answers;
        QVERIFY(!edit->Save());                         // nor from another tab
        QVERIFY(page.isVisible() && answers.texts == QStringList("'2024-04-31' is not a valid date"));
        QVERIFY(!LoadPatientRecord(PatientID(516)).Bool("Deceased"));
    }

    void numberAndBirthDateMayDiffer()
    {
        CaseBooks desk;
        auto *const edit = desk.Open<TfrmPatientPropertyEdit>(editCommand);
        QVERIFY(Type(*edit, "edtCodeNumber", "19510701t055"));
        Leave(*edit, "edtCodeNumber");
        QCOMPARE(TextOf(*edit, "edtCodeNumber"), "19510701T055");
        Answers answers{mrCancel, mrNo};
        QVERIFY(Trigger(*edit, "btnSave"));
        QCOMPARE(answers.texts, QStringList("Registred birth date is different from code number. Shall birthdate change?"));
        QCOMPARE(edit->focusWidget()->objectName(), "edtCodeNumber");       // it was mistyped
        QCOMPARE(LoadPatientRecord(PatientID(516)).Text("CodeNumber"), "19510630T055");
        QVERIFY(Trigger(*edit, "btnSave"));
        const Recordset stored = LoadPatientRecord(PatientID(516));
        QCOMPARE(stored.Text("CodeNumber") + ' ' + stored.Text("BirthDate"), "19510701T055 1951-06-30");
    }

    void whatHoldsForThePersonHoldsInBothCasebooks()
    {
        CaseBooks desk;
        const TZVParty &karlsDouble = *desk.Show(519).GetParty();
        TZVFramesetContainer &other = desk.Show(512);
        const TZVParty &lisa = *other.GetParty();
        const auto *const herPage = desk.Open<TfrmPatientPropertyOverView>("miPatAttribContainer;mcOverView;-1:")->findChild<TRichView *>("RichView1");
        desk.Show(516);
        desk.clinic.Run("UPDATE Patient SET Private = 1, Name = 'Alm, Lisa' WHERE PatientID = 512");       // a colleague
        for (const bool isPrivate : {true, false}) {
            auto *const edit = desk.Open<TfrmPatientPropertyEdit>(editCommand);
            QVERIFY(Trigger(*edit, "chkPrivate") && Trigger(On<TAttrib_Patient>(*edit), "chkDeceased") && Trigger(*edit, "btnSave"));
            QVERIFY(karlsDouble.isPrivate == isPrivate && karlsDouble.GetPatient().deceased == isPrivate);
            QCOMPARE(desk.session.LoadPatient(PatientID(519)).isPrivate, isPrivate);
            QVERIFY(lisa.isPrivate);            // what is written for her next
        }
        desk.GoTo(other);
        QTRY_VERIFY2(herPage->toPlainText().contains("Alm"), qPrintable(herPage->toPlainText()));
    }

    void aRefusedNumberLeavesTheBirthDate()
    {
        CaseBooks desk;
        desk.Show(601);
        auto *const edit = desk.Open<TfrmPatientPropertyEdit>(editCommand);
        const QString number = TextOf(*edit, "edtCodeNumber"), born = LoadPatientRecord(PatientID(601)).Text("BirthDate");
        Answers answers{mrYes, mrOk};
        QVERIFY(Type(*edit, "edtCodeNumber", "19510630T055") && Trigger(*edit, "btnSave"));
        QVERIFY(answers.texts.value(1).startsWith("There is already a patient named Persson, Karl"));
        QVERIFY(Type(*edit, "edtCodeNumber", number) && Trigger(*edit, "btnSave"));
        QCOMPARE(answers.texts.size(), 2);
        const Recordset stored = LoadPatientRecord(PatientID(601));
        QCOMPARE(stored.Text("CodeNumber") + ' ' + stored.Text("BirthDate"), number + ' ' + born);
    }

    void theSecondEditorIsTold_data()
    {
        QTest::addColumn<QByteArray>("field");
        QTest::newRow("patient") << QByteArray("edtPhoneNumber");
        QTest::newRow("address") << QByteArray("edtAddress1");
    }
    void theSecondEditorIsTold()
    {
        QFETCH(QByteArray, field);
        CaseBooks desk;
        TZVFramesetContainer &general = desk.Show(4711, 7);
        auto *const first = desk.Open<TfrmPatientPropertyEdit>(editCommand);
        desk.Show(4711, 9);
        auto *const second = desk.Open<TfrmPatientPropertyEdit>(editCommand);
        QVERIFY(Type(On<TAttrib_Patient>(*second), field, "2"));
        desk.GoTo(general);
        QVERIFY(Type(On<TAttrib_Patient>(*first), field, "1"));
        QVERIFY(Trigger(*first, "btnSave"));
        Answers answers;
        QVERIFY(!second->Save());
        QCOMPARE(answers.texts, QStringList("Patient data has been changed by an other user, data cant be saved."));
        QVERIFY(second->HasUnsavedChanges());
        QCOMPARE(TextOf(On<TAttrib_Patient>(*second), field), "2");
    }

    void everyOpenCasebookHasTheNewName()
    {
        CaseBooks desk;
        const TZVParty &other = *desk.Show(4711, 9).GetParty();
        desk.Show(4711, 7);
        auto *const edit = desk.Open<TfrmPatientPropertyEdit>(editCommand);
        QVERIFY(Type(On<TAttrib_Patient>(*edit), "edtPatLastName", "Ek") && Trigger(*edit, "btnSave"));
        QCOMPARE(other.GetPatient().name, "Ek, Per");
        const auto data = NewPatientAttributes();
        data.Patient().SetName("Alm, Per");
        data.Patient().SetCodeNumber("20130512T011");
        AnswerDialog([](QWidget &comparison) {
            AnswerDialog([](QWidget &dialog) { QVERIFY(Trigger(dialog, "btnOk")); });
            QVERIFY(Trigger(comparison, "btnUpdate") && Trigger(comparison, "btnOK"));
        });
        PatientID per(4711);
        QVERIFY(UpdatePatient(data, per));
        QCOMPARE(other.GetPatient().name, "Alm, Per");
    }

    void choosesTheFamilyDoctor()
    {
        CaseBooks desk;
        desk.Show(519);
        auto *const edit = desk.Open<TfrmPatientPropertyEdit>(editCommand);
        AnswerDialog([](QWidget &dialog) {
            QVERIFY(!Trigger(dialog, "btnOK"));
            QVERIFY(Type(dialog, "ComboBoxUnit", "Norra enheten"));
            QVERIFY(Type(dialog, "ComboBoxUser", "Anna Berg"));
            QVERIFY(Trigger(dialog, "btnOK"));
        });
        QVERIFY(Trigger(*edit, "btnDoctor"));
        QCOMPARE(TextOf(*edit, "edtDoctor"), "Anna Berg");
        QVERIFY(Trigger(*edit, "btnSave"));
        const Recordset stored = LoadPatientRecord(PatientID(519));
        QCOMPARE(stored.Text("FDUserID") + ' ' + stored.Text("FDUnitID") + ' ' + stored.Text("FDChanged"), "12 3 2024-06-15");
    }

    void aPassedUnitTakesNoFamilyDoctorAway()
    {
        for (const auto &[doctor, expected] : {std::pair("Anna Berg", "12 3 2020-02-03"), {"Karin Ek", "14 3 2024-06-15"}}) {       // his own, and a new one
            CaseBooks desk;
            desk.clinic.Run("UPDATE Patient SET FDChanged = '2020-02-03' WHERE PatientID = 516");
            desk.Show(516);
            auto *const edit = desk.Open<TfrmPatientPropertyEdit>(editCommand);
            AnswerDialog([doctor](QWidget &dialog) {
                Type(dialog, "ComboBoxUser", doctor);
                auto *const unit = dialog.findChild<QComboBox *>("ComboBoxUnit");
                const QString before = unit->currentText();
                QTest::keyClick(unit, Qt::Key_Down);
                QVERIFY(unit->currentText() != before);
                QTest::keyClick(unit, Qt::Key_Up);
                QVERIFY(Trigger(dialog, "btnOK"));
            });
            QVERIFY(Trigger(*edit, "btnDoctor") && Trigger(*edit, "btnSave"));
            const Recordset stored = LoadPatientRecord(PatientID(516));
            QCOMPARE(stored.Text("FDUserID") + ' ' + stored.Text("FDUnitID") + ' ' + stored.Text("FDChanged"), expected);
        }
    }
};

TEST_CLASS(TestPersonalData)
#include "personaldata.moc"
