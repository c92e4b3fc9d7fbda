#include "controls/previewslide.h"
#include "core/session/likeness.h"
#include "modules/patients/patientfacade.h"
#include "modules/patients/patients_data.h"
#include "modules/patients/patients_search.h"
#include "modules/patients/patients_settings.h"
#include "shell/patients/registerpatient.h"
#include "tests/support/casebooks.h"
#include "tests/support/refusals.h"
#include "tests/support/run/run.h"
#include "tests/support/window/window.h"

namespace {
// The dialog around the page: it takes note of what the page tells.
class SelectionDialog : public QDialog {
public:
    explicit SelectionDialog(CaseBooks &desk, const PatientAttributes::TXMLPatientAttributes &data = {}) : button("OK")
    {
        const TZVOpenModuleCommand command("miPatAttributes;mcGetPatient;");
        page = qobject_cast<TZVGetPatientFrame *>(desk.session.GetContainers().first()->FindModule(miPatAttributes)->CreateModuleFrame(this, command));
        (new QVBoxLayout(this))->addWidget(page);
        layout()->addWidget(&button);
        button.setDefault(true);
        QObject::connect(page, &TZVGetPatientFrame::OnChange, page, [this] {
            if (page->IsCaseBookProposed())
                proposed = page->GetCaseBookID().value;
        });
        page->initialCaseBookID = CaseBookID(7);
        page->SetCaseBookID(CaseBookID(7));
        page->patientData = data;
        show();
        activateWindow();
        QApplication::processEvents();
        page->Activate();
        if (data)
            page->Search();
    }
    QString Rows() const
    {
        const auto *const list = page->findChild<TZVTreeList *>("TreeList");
        QStringList rows;
        for (int i = 0; i < list->GetRowCount(); ++i)
            rows << list->GetRow(i)->GetText(1) + ' ' + list->GetRow(i)->GetText(2) + ' ' + list->GetRow(i)->GetText(3);
        return rows.join('|');
    }
    QString Titles() const
    {
        QStringList titles;
        for (const auto *const group : page->findChildren<QGroupBox *>())
            titles << group->title();
        return titles.join('|');
    }
    bool Can(const char *name) const { return page->findChild<QWidget *>(name)->isEnabled(); }
    int Chosen() const { return page->IsSelectionValid() ? page->GetPatientIDs().value(0).value : -1; }

    TZVGetPatientFrame *page;
    QPushButton button;
    int proposed = 0;
};
}

class TestPatientSearch : public QObject {
    Q_OBJECT

private slots:
    void initTestCase() { RegisterModuleDataClass<TZVPatientattributes2Data>(); }
    void cleanup() { TRegNewPatient::dialog = {}; }

    void findsByCodeNumber()
    {
        CaseBooks desk;
        desk.Show(0, 0);
        SelectionDialog dialog(desk);
        QVERIFY(dialog.findChild<QRadioButton *>("rdoPrevPatients")->isChecked());      // no casebook is open
        QVERIFY(dialog.Rows().startsWith("20130512-T011 Holm, Per 2024-06-14|"));
        for (const char *text : {"20131312T011", "abc"}) {
            QVERIFY(Type(dialog, "edtIDcode", text));
            QVERIFY(!dialog.Can("btnSearch"));
        }
        QVERIFY(Type(dialog, "edtIDcode", "20130512T011"));
        QCOMPARE(dialog.Titles(), "Patient - Search for Provnummer|&List of patients");
        QCOMPARE(dialog.Chosen(), -1);
        QTest::keyClick(dialog.findChild<QWidget *>("edtIDcode"), Qt::Key_Return);      // searches, and does not take whom it finds
        QVERIFY(dialog.isVisible());
        QCOMPARE(dialog.Rows(), "20130512-T011 Holm, Per ");
        QCOMPARE(dialog.Chosen(), 4711);
        QVERIFY(dialog.button.isDefault());
        QVERIFY(!dialog.Can("btnSearch") && !dialog.Can("btnRegNewPat"));

        // The list has the keyboard now. Another number or name is looked for, and Enter does not take him.
        for (const auto &[typed, field, found] : {std::tuple("19510630T055 ", "edtIDcode", 516), {"Holm", "edtName", -1},
                                                  {"20130512T011", "edtIDcode", 4711}}) {
            for (const char *letter = typed; *letter; ++letter)
                QTest::keyClick(dialog.focusWidget(), *letter);
            QCOMPARE(dialog.findChild<QLineEdit *>(field)->text(), typed);
            QCOMPARE(dialog.Chosen(), -1);
            QTest::keyClick(dialog.focusWidget(), Qt::Key_Return);
            QVERIFY(dialog.isVisible());
            QCOMPARE(dialog.Chosen(), found);
        }
        QVERIFY(Type(dialog, "edtBirthDate", "19510630") && Trigger(dialog, "btnSearch"));
        QTest::keyClicks(dialog.findChild<TZVTreeList *>("TreeList")->SubTreeList, "H");
        QTest::keyClicks(dialog.focusWidget(), "olm, Per Erik");
        QTest::keyClick(dialog.focusWidget(), Qt::Key_Return);                          // not Holm among those of the former birth date
        QCOMPARE(dialog.Chosen(), 4712);

        QGuiApplication::clipboard()->setText("19510630T055");
        QTest::keyClick(dialog.focusWidget(), Qt::Key_V, Qt::ControlModifier);
        QCOMPARE(dialog.findChild<QLineEdit *>("edtIDcode")->text(), "19510630T055");
        QCOMPARE(dialog.Chosen(), -1);
        QVERIFY(Type(dialog, "edtIDcode", "20130512T011") && Trigger(dialog, "btnSearch"));

        // Of several nobody is chosen who need not be meant.
        for (const auto &[typed, chosen] : {std::pair("holm", -1), {"Holm, Per", -1}, {"Holm, Per Erik", 4712}, {"persson, karl", 516}}) {
            QVERIFY(Type(dialog, "edtName", typed) && Trigger(dialog, "btnSearch"));
            QCOMPARE(dialog.Chosen(), chosen);
        }
        QVERIFY(Type(dialog, "edtIDcode", "20130512T011") && Trigger(dialog, "btnSearch"));

        // Nothing to search for is not everybody.
        dialog.findChild<QLineEdit *>("edtIDcode")->clear();
        QVERIFY(Trigger(dialog, "btnRefresh"));
        QCOMPARE(dialog.Rows(), "20130512-T011 Holm, Per ");
        QTest::keyClick(&dialog, Qt::Key_E, Qt::AltModifier);
        QCOMPARE(dialog.Chosen(), 4711);                // the first of the list, with the focus in it
        QCOMPARE(dialog.focusWidget(), dialog.findChild<TZVTreeList *>("TreeList")->SubTreeList);
    }

    void whomAMessageNamesIsProposed()
    {
        CaseBooks desk;
        desk.Show(0, 0);
        desk.clinic.Run("UPDATE Patient SET BirthDate = (SELECT BirthDate FROM Patient WHERE PatientID = 4712) WHERE PatientID = 4711");
        for (const auto &[name, proposed] : {std::pair("Holm, Per Erik", 4712), {"Lind, Bo", -1}}) {
            const auto known = NewPatientAttributes();
            known.Patient().SetName(name);
            known.Patient().SetBirthDate("1961-04-17");
            const SelectionDialog dialog(desk, known);
            QVERIFY(dialog.Rows().contains("Holm, Per |"));
            QCOMPARE(dialog.Chosen(), proposed);
        }
        // Some write the surname last, so either may be meant.
        TZVPerson named;
        named.name = "Holm, Per";
        named.birthDate = DateTime(QDate(1961, 4, 17));
        for (const char *const mistyped : {"", "19610417T055"})
            for (const auto &[name, other, proposed] : {std::tuple("Holm, Per", "Per, Holm", 0), {"Holm, Per", "Per Holm", 0}, {"Per Holm", "Holm, Per", 0},
                                                        {"Holm, Per", "Lind, Bo", 4711}, {"Per Holm", "Lind, Bo", 4711}}) {
                named.codeNumber = mistyped;
                desk.clinic.Run("UPDATE Patient SET Name = CASE PatientID WHEN 4711 THEN ? ELSE ? END WHERE PatientID IN (4711, 4712)", {name, other});
                QCOMPARE(FindNamed(named, LoadPatientsByBirthDate(named.birthDate)).value, proposed);
            }
    }

    void enterRegistersNobodyASecondTime_data()
    {
        QTest::addColumn<QString>("name");
        QTest::addColumn<QString>("number");
        QTest::addColumn<QString>("born");
        QTest::addColumn<QString>("listed");
        QTest::addColumn<int>("chosen");
        // A number finds nobody when it is the other clinic's own, has the day of others by mistake, or was once that of others here.
        QTest::newRow("foreign number") << "Holm, Per Erik" << "R888888" << "1961-04-17" << "Holm, Per Erik|Holm, Per" << 4712;
        QTest::newRow("with the day of others") << "Holm, Per Erik" << "19510630T066" << "1961-04-17" << "Holm, Per Erik|Holm, Per" << 4712;
        QTest::newRow("once that of others") << "Holm, Per Erik" << "20000101T128" << "1961-04-17" << "Alm, Rita|Alm, Rut|Holm, Per Erik" << -1;
        // Karl has two registrations that are linked.
        QTest::newRow("mistyped, registered twice") << "Persson, Karl" << "19510630T033" << "1951-06-30" << "Persson, Karl|Persson, Karl" << 516;
        QTest::newRow("foreign, registered twice") << "Persson, Karl" << "R888885" << "1951-06-30" << "Persson, Karl|Persson, Karl" << 516;
        QTest::newRow("without birth date") << "Persson, Karl" << "R888885" << "" << "Persson, Karl|Persson, Karl" << 516;
        QTest::newRow("mistyped, without birth date") << "Persson, Karl" << "19510603T055" << "" << "Persson, Karl|Persson, Karl" << 516;
        QTest::newRow("one more given name, mistyped") << "Persson, Karl Erik" << "19510620T055" << "" << "Persson, Karl|Persson, Karl" << 516;
        QTest::newRow("one more given name, no number") << "Persson, Karl Erik" << "" << "" << "Persson, Karl|Persson, Karl" << 516;
        QTest::newRow("one more given name, born another day") << "PERSSON KARL ERIK" << "" << "1951-06-03" << "Persson, Karl|Persson, Karl" << -1;
        QTest::newRow("with the day of a namesake's number") << "Persson, Karl" << "19510629T033" << "" << "Persson, Karl|Persson, Karl" << -1;
        QTest::newRow("born another day") << "Persson, Karl" << "R888885" << "1951-06-03" << "Persson, Karl|Persson, Karl" << -1;
        QTest::newRow("born another day, no number") << "Persson, Karl" << "" << "1951-06-03" << "Persson, Karl|Persson, Karl" << -1;
        QTest::newRow("has another name by now") << "Lind, Karl" << "R888885" << "1951-06-30" << "Persson, Karl|Persson, Karl" << -1;
        // A common name hides nobody who was born on that day.
        QTest::newRow("common name") << "Provsson" << "R888885" << "1961-04-17" << "Holm, Per Erik" << -1;
        QTest::newRow("common name, no number") << "Provsson" << "" << "1961-04-17" << "Holm, Per Erik" << -1;
        QTest::newRow("born on the day of others") << "PERSSON KARL" << "R888885" << "1961-04-17" << "Holm, Per Erik|Persson, Karl|Persson, Karl" << -1;
        QTest::newRow("born on the day of others, no number") << "Persson, Karl" << "" << "1961-04-17" << "Holm, Per Erik|Persson, Karl|Persson, Karl" << -1;
        QTest::newRow("unknown") << "Lind, Bo" << "R888885" << "" << "" << -1;
        QTest::newRow("unknown, no number") << "Lind, Bo" << "" << "" << "" << -1;
    }
    void enterRegistersNobodyASecondTime()
    {
        QFETCH(QString, name);
        QFETCH(QString, number);
        QFETCH(QString, born);
        CaseBooks desk;
        desk.Show(0, 0);
        bool registers = false;
        TRegNewPatient::dialog = [&](const PatientAttributes::TXMLPatientAttributes &, PatientID &) { return registers = true, false; };
        const auto known = NewPatientAttributes();
        known.Patient().SetName(name);
        known.Patient().SetCodeNumber(number);
        known.Patient().SetBirthDate(born);
        QStringList listed;
        const auto read = [&](const QWidget &window, const char *name, int column) {
            const auto *const list = window.findChild<TZVTreeList *>(name);
            for (int i = 0; i < list->GetRowCount(); ++i)
                listed << list->GetRow(i)->GetText(column);
        };
        const bool isOffered = !number.isEmpty() && name != "Lind, Bo";
        if (isOffered)
            AnswerDialog([&](QWidget &offer) {
                read(offer, "ListView1", 1);
                QTest::keyClick(offer.focusWidget(), Qt::Key_Return);
            });
        const SelectionDialog dialog(desk, known);
        if (!isOffered)
            read(dialog, "TreeList", 2);
        QTEST(listed.join('|'), "listed");
        QTEST(dialog.Chosen(), "chosen");
        for (int i = 0; i < 3 && dialog.isVisible() && dialog.focusWidget(); ++i)
            QTest::keyClick(dialog.focusWidget(), Qt::Key_Return);
        QVERIFY(!registers);
    }

    void tellsHowManyNamesakesThereAre()
    {
        CaseBooks desk;
        desk.Show(0, 0);
        const auto known = NewPatientAttributes();
        known.Patient().SetName("Persson, Karl");
        known.Patient().SetBirthDate("1961-04-17");
        SelectionDialog dialog(desk, known);
        for (const auto &[limit, shown] : {std::pair("1", "1"), {"2", "2"}, {"50", "3"}}) {
            QVERIFY(Type(dialog, "spinhits", limit) && Trigger(dialog, "btnRefresh"));
            QVERIFY2(dialog.Titles().endsWith(QString("List of patients - %1 patients rendered of total 3  ").arg(shown)), qPrintable(dialog.Titles()));
        }
    }

    void findsByNameAndBirthDate()
    {
        CaseBooks desk;
        desk.Show(0, 0);
        SelectionDialog dialog(desk);
        QVERIFY(Type(dialog, "edtName", "Provsson"));
        QVERIFY(!dialog.Can("spinhits"));
        dialog.findChild<QLineEdit *>("spinhits")->clear();
        QVERIFY(Trigger(dialog, "btnSearch"));
        QCOMPARE(dialog.findChild<QLineEdit *>("spinhits")->text(), "50");
        QVERIFY(dialog.Titles().endsWith("|  List of patients - 50 patients rendered of total 120  "));
        QVERIFY(dialog.Can("btnRegNewPat"));
        QVERIFY(Type(dialog, "spinhits", "1") && Trigger(dialog, "btnRefresh"));
        QCOMPARE(dialog.Chosen(), -1);                  // another one may be meant
        QVERIFY(Type(dialog, "spinhits", "50"));

        // Each part of a date can be typed to its end.
        auto *const edit = dialog.findChild<QLineEdit *>("edtBirthDate");
        edit->setFocus();
        QTest::keyClicks(edit, "201501");
        QCOMPARE(edit->text(), "201501");
        QTest::keyClicks(edit, "99");
        QVERIFY(!dialog.Can("btnSearch"));
        QVERIFY(Type(dialog, "edtBirthDate", "330909") && Type(dialog, "edtName", "Persson"));
        QCOMPARE(edit->text(), "1933-09-09");
        QVERIFY(Type(dialog, "edtBirthDate", "19510630"));
        QVERIFY(Type(dialog, "edtName", "Persson"));
        QCOMPARE(edit->text(), "1951-06-30");
        QVERIFY(Trigger(dialog, "btnSearch"));
        QCOMPARE(dialog.Rows(), "19510630-T055 Persson, Karl |1951-06-30 Persson, Karl ");
        dialog.findChild<TZVTreeList *>("TreeList")->SetSelectedRow(1);
        QCOMPARE(dialog.page->GetPatientStatus(PatientID(519)), 3);
    }

    // The former result would pass for whoever is looked for now, and would be opened or registered anew.
    void whoeverCannotBeLookedForIsNeitherFoundNorNew()
    {
        SetErrorHandler([](QObject *, std::exception_ptr) {});
        const auto end = qScopeGuard([] { SetErrorHandler({}); });
        CaseBooks desk;
        desk.Show(0, 0);
        desk.Show(516, 7);
        SelectionDialog dialog(desk);
        const auto *const list = dialog.findChild<TZVTreeList *>("TreeList")->SubTreeList;
        const auto told = [&] { return list->WhyEmpty ? dialog.Rows() + list->WhyEmpty() : dialog.Rows(); };
        for (const auto &[field, text, calls] : {std::tuple("edtName", "Holm", 1), {"edtIDcode", "20130512T033", 3}, {"spinhits", "7", 1}})
            for (int call = 1; call <= calls; ++call) {
                QVERIFY(Type(dialog, "edtName", "Provsson") && Trigger(dialog, "btnSearch") && dialog.Can("btnRegNewPat"));
                const BrokenLine line(call);
                QVERIFY(Type(dialog, field, text) && Trigger(dialog, QByteArray(field) == "spinhits" ? "btnRefresh" : "btnSearch") && line.HasBroken());
                QCOMPARE(told(), "This could not be read.");
                QVERIFY(dialog.Chosen() == -1 && !dialog.Can("btnRegNewPat") && dialog.Can("btnSearch"));
                QVERIFY2(dialog.Titles().endsWith("|&List of patients"), qPrintable(dialog.Titles()));
            }
        for (int call = 4; !dialog.Can("btnRegNewPat"); ++call) {       // the population register may be silent for hours
            const BrokenLine line(call);
            QVERIFY(Type(dialog, "edtIDcode", "20130512T033") && Trigger(dialog, "btnSearch") && line.HasBroken());
        }
        QCOMPARE(told(), "");
        {
            const BrokenLine line(1);
            QVERIFY(Trigger(dialog, "rdoPrevPatients"));
            QCOMPARE(told(), "This could not be read.");
        }
        QVERIFY(Trigger(dialog, "rdoPrevPatients") && told().startsWith("20130512-T011 Holm, Per"));
    }

    void offersOthersForANumberThatNobodyHas()
    {
        CaseBooks desk;
        desk.Show(0, 0);
        // A number without its century fits two rules.
        for (const int century : {2000, 1900})
            desk.clinic.Run(QString("INSERT INTO CodeNumberType (CodeNumberTypeID, Name, Definition) VALUES (%1, 'Kort', '<CodeNumber><RegCodeNumber>^(\\d{6}T\\d{3})$"
                                    "</RegCodeNumber><GetCodeNumber>M1</GetCodeNumber><RegBirthDate>^(\\d\\d)(\\d\\d)(\\d\\d)</RegBirthDate>"
                                    "<GetBirthDate>DATE(%1 + VAL(M1), VAL(M2), VAL(M3))</GetBirthDate></CodeNumber>')").arg(century));
        desk.clinic.Run("UPDATE Patient SET BirthDate = ? WHERE PatientID = 513", {DateTime(QDate(1913, 5, 12))});
        SelectionDialog dialog(desk);
        QString caption;
        const auto find = [&](const char *number, std::function<void(QWidget &)> answer) {
            QVERIFY(Type(dialog, "edtIDcode", number));
            AnswerDialog([&caption, answer](QWidget &offer) {
                for (const auto *const label : offer.findChildren<QLabel *>())
                    if (label->buddy() && label->buddy()->objectName() == "ListView1")
                        caption = label->text();
                answer(offer);
            });
            QVERIFY(Trigger(dialog, "btnSearch"));
        };
        find("20000101T128", [](QWidget &offer) {
            QVERIFY(!Trigger(offer, "btnOK"));
            auto *const list = offer.findChild<TZVTreeList *>("ListView1");
            list->SetSelectedRow(list->FindRow(1, "Alm, Rut"));
            QVERIFY(Type(offer, "cmbCaseBook", "Barn"));
            auto *const casebook = offer.findChild<QWidget *>("cmbCaseBook");
            QApplication::setActiveWindow(&offer);
            casebook->setFocus();
            QTest::keyClick(casebook, Qt::Key_Return);              // takes her, and registers nobody
        });
        QCOMPARE(caption, "&List of patients - (2) patients has previously been identified by this Patient ID");
        QCOMPARE(dialog.Chosen(), 520);
        QCOMPARE(dialog.proposed, 9);
        QVERIFY(dialog.page->IsConfirmed());
        for (const auto &[number, patient] : {std::pair("20130512T033", "20130512-T011"), {"130512T099", "20200303-T033"}}) {
            QString told;           // a newborn twin can have the name and the birth date, too
            find(number, [&told](QWidget &offer) {
                told = offer.findChild<TZVTreeList *>("ListView1")->GetRow(0)->GetText(0);
                QVERIFY(Trigger(offer, "btnCancel"));
            });
            QCOMPARE(told, patient);
            QCOMPARE(caption, "&List of patients - No patient was found. (1) patients has the same birth date as the patient you searched for");
            QCOMPARE(dialog.Chosen(), -1);
        }

        // Whom the population register knows is registered with what it tells.
        QString registered;
        TRegNewPatient::dialog = [&](const PatientAttributes::TXMLPatientAttributes &data, PatientID &id) {
            registered = data.Patient().Name() + ", " + data.Patient().CodeNumber();
            id = PatientID(512);
            return true;
        };
        find("19880817T152", [](QWidget &offer) {
            offer.findChild<TZVTreeList *>("ListView2")->SelectFirstRow();
            QVERIFY(!Trigger(offer, "btnRegNew"));
            QVERIFY(Trigger(offer, "btnRegister"));
        });
        QCOMPARE(registered, "Sjö, Elsa, 19880817T152");
        QCOMPARE(dialog.Chosen(), 512);
        QCOMPARE(dialog.Rows(), "20221120-T022 Ek, Lisa ");
    }

    void registersWhomTheFieldsDescribe()
    {
        CaseBooks desk;
        desk.Show(0, 0);
        QStringList registered;
        TRegNewPatient::dialog = [&](const PatientAttributes::TXMLPatientAttributes &data, PatientID &) { return registered << data.Patient().XML(), false; };
        const auto known = NewPatientAttributes();
        known.Patient().SetName("Lind, Bo");
        known.Patient().SetPhoneNumber("08-465 004 99");
        known.Patient().SetBirthDate("1988-13-01");         // what cannot be read does not end the search
        SelectionDialog dialog(desk, known);
        QCOMPARE(dialog.Titles().section('|', 1), "  List of patients - 0 patients rendered of total 0  ");
        QVERIFY(Trigger(dialog, "btnRegNewPat"));
        QVERIFY(Type(dialog, "edtName", "Lind, Eva"));       // another one: Bo's number is not hers
        QVERIFY(Type(dialog, "edtBirthDate", "2010-05-12"));
        QVERIFY(Trigger(dialog, "btnRegNewPat"));
        QCOMPARE(registered, QStringList({"<Patient><Name>Lind, Bo</Name><PhoneNumber>08-465 004 99</PhoneNumber><BirthDate>1988-13-01</BirthDate><CodeNumber></CodeNumber></Patient>",
                                          "<Patient><Name>Lind, Eva</Name><BirthDate>2010-05-12</BirthDate></Patient>"}));
    }

    void goesToAnOpenCasebook()
    {
        CaseBooks desk;
        desk.Show(0, 0);
        desk.Show(516, 7);
        desk.Show(516, 9);
        desk.Show(519, 9);
        SelectionDialog dialog(desk);
        QCOMPARE(dialog.Rows(), "19510630-T055 Persson, Karl Allmän|19510630-T055 Persson, Karl Barn|1951-06-30 Persson, Karl Barn");
        dialog.findChild<TZVTreeList *>("TreeList")->SetSelectedRow(1);
        QCOMPARE(dialog.Chosen(), 516);
        QCOMPARE(dialog.proposed, 9);
        const auto *const header = dialog.findChild<TZVTreeList *>("TreeList")->SubTreeList->header();
        QTest::mouseClick(header->viewport(), Qt::LeftButton, {}, QPoint(header->sectionPosition(2) + 20, 8));
        QCOMPARE(dialog.Chosen(), -1);                  // another order, nobody's row
        QVERIFY(Trigger(dialog, "rdoPrevPatients"));
        QCOMPARE(dialog.Chosen(), -1);
        QCOMPARE(dialog.proposed, -1);
    }

    void beginsAsTheUserWants()
    {
        CaseBooks desk;
        desk.Show(0, 0);
        {
            TZVPatientattributesSettingsFrame page(nullptr);
            page.SetModuleID(miPatAttributes);
            page.LoadSettings();
            QVERIFY(Trigger(page, "rdoDefaultFocus2"));
            QVERIFY(Type(page, "edtPatList", "100"));
            page.SaveSettings();
            SelectionDialog dialog(desk);
            dialog.page->findChild<TZVPreViewButton *>()->SetMiniMized(false);
        }
        const SelectionDialog dialog(desk);
        QCOMPARE(dialog.focusWidget()->objectName(), "edtName");
        QCOMPARE(dialog.findChild<QLineEdit *>("spinhits")->text(), "100");
        QVERIFY(!dialog.findChild<TZVPreViewButton *>()->GetMiniMized());
    }
};

TEST_CLASS(TestPatientSearch)
#include "patientsearch.moc"
