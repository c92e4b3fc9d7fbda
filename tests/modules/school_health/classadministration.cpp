#include "frames/addresses/addresslist.h"
#include "modules/school_health/classes/classadmin_edit.h"
#include "modules/school_health/classes/classadminframe.h"
#include "modules/school_health/classes/mentordialogs.h"
#include "modules/school_health/classes/pupilimport.h"
#include "tests/modules/school_health/schooldesk.h"

namespace {
struct Office : SchoolDesk {
    explicit Office(int schoolClass = 1, const QString &login = "lena") : SchoolDesk(login),
        frame(*Open<TfrmClassAdminEdit>(QString("miClassAdmin;mcNew;vsNew:-1:6:1:%1").arg(schoolClass))),
        main(*frame.findChild<TfrmClassAdmin *>("frmClassAdmin1")), source(*frame.findChild<TfrmClassAdmin *>("frmClassAdmin2")) {}

    TfrmClassAdminEdit &frame;
    TfrmClassAdmin &main, &source;

    static TZVTreeList *Pupils(QWidget &side) { return side.findChild<TZVTreeList *>("lstPupils"); }
    bool ChooseTarget(const QString &year, const QString &name)
    {
        return Type(main, "cboSchoolYear", year) && Type(main, "cboSchool", "Norra skolan") && Type(main, "cboClass", name);
    }
    void AddNextYear()
    {
        AnswerDialog([](QWidget &dialog) {
            QVERIFY(Type(dialog, "txtName", "Nästa") && Type(dialog, "ddFrom", "2024-08-19") && Type(dialog, "ddTo", "2025-08-15"));
            QVERIFY(Trigger(dialog, "chkInherit") && Type(dialog, "cboSchoolYear", "2023/2024") && Trigger(dialog, "btnOK"));
        });
        QVERIFY(Trigger(main, "btnNewSchoolYear"));
    }
};
}

class TestClassAdministration : public QObject {
    Q_OBJECT

private slots:
    void aNewYearInheritsTheClasses()
    {
        Office desk;
        Answers answers;
        AnswerDialog([](QWidget &dialog) {
            Type(dialog, "txtName", "Nästa");
            Trigger(dialog, "btnOK");
            Type(dialog, "ddTo", "2024-07-01");
            Trigger(dialog, "btnOK");
            dialog.close();
        });
        QVERIFY(Trigger(desk.main, "btnNewSchoolYear"));
        QCOMPARE(answers.texts, QStringList({"Please set a start date that is earlier then end date", "SchoolYears contains overlapping dates"}));
        desk.AddNextYear();
        QCOMPARE(desk.main.findChild<QLabel *>("lblSchoolYear")->text(), "School year: (2024-08-19  -  2025-08-15)");
        QVERIFY(Type(desk.main, "cboClass", "5B") && Type(desk.main, "cboClass", "5A"));
        QCOMPARE(Office::Pupils(desk.main)->GetRowCount(), 0);
    }

    void onlyAdministratorsKeepSchools()
    {
        {
            Office lena;
            QVERIFY(!Trigger(lena.main, "btnNewSchool") && !Trigger(lena.main, "btnDeleteSchool"));
        }
        Office desk(1, "nils");
        Answers answers{mrYes};
        QVERIFY(Trigger(desk.main, "btnDeleteSchool"));
        QCOMPARE(answers.texts.last(), "School contains classes, delete operation will be aborted.");
        AnswerDialog([](QWidget &book) {
            Type(book, "edtSearch", "Södra skolan");
            book.findChild<TZVAddressListFrame *>()->TreeList->SetSelectedRow(0);
            Trigger(book, "btnOK");
        });
        QVERIFY(Trigger(desk.main, "btnNewSchool"));
        QCOMPARE(desk.main.School(), AddressID(2301));
    }

    void aClassIsNamedOnceAndKeptWhileUsed()
    {
        Office desk(2);
        Answers answers{mrYes, mrOk, mrOk, mrYes};
        QVERIFY(Trigger(desk.main, "btnDeleteClass"));
        AnswerDialog([](QWidget &dialog) {
            QVERIFY(Type(dialog, "txtName", " 5A ") && Trigger(dialog, "btnOK") && dialog.isVisible());
            QVERIFY(Type(dialog, "txtName", "5'C") && Trigger(dialog, "btnOK"));
        });
        QVERIFY(Trigger(desk.main, "btnNewClass"));
        QCOMPARE(answers.texts.mid(1),
                 QStringList({"School class contains contact persons, delete operation will be aborted.",
                              "Class already exists this schoolyear and school."}));
        QCOMPARE(desk.main.findChild<QComboBox *>("cboClass")->currentText(), "5'C");
        QVERIFY(Trigger(desk.main, "btnDeleteClass"));
        QCOMPARE(desk.main.findChild<QComboBox *>("cboClass")->count(), 2);
    }

    void pupilsAreAddedAndMovedWithoutADialog()
    {
        Office desk;
        Answers answers;
        desk.frame.ToggleSlidePanel();
        QVERIFY(Trigger(desk.frame, "btnMove") && desk.ChooseTarget("2023/2024", "5B") && Trigger(desk.frame, "btnMove"));
        QCOMPARE(answers.texts, QStringList({"Choose class to move pupils to.", "Choose pupils to move."}));
        QVERIFY(desk.frame.AddPupilToClass(PatientID(707), desk.main.Class()));
        desk.Select(Office::Pupils(desk.source), 2, "Holm, Per");
        QVERIFY(Trigger(desk.frame, "btnMove"));
        QCOMPARE(desk.Periods(707), "5B 0615-0816");
        QCOMPARE(desk.Periods(4711), "5A 0821-0614|5B 0615-0816");
        QCOMPARE(desk.Lines(Office::Pupils(desk.main), 2), "Holm, Per|Provsson, Olivia");
        QVERIFY(Trigger(desk.frame, "btnMove"));            // a second click takes nobody else
        QCOMPARE(desk.Lines(Office::Pupils(desk.source), 2), "Provsson, Adam|Provsson, Nora|Provsson, Sara");

        desk.Select(Office::Pupils(desk.main), 2, "Holm, Per");
        AnswerDialog([](QWidget &dialog) {
            QVERIFY(Type(dialog, "ddStart", "2024-06-14") && Trigger(dialog, "btnOK"));
            dialog.close();
        });
        QVERIFY(Trigger(desk.main, "btnEditSchoolAddendance"));
        QCOMPARE(answers.texts.last(), "You have entered overlapping dates");
        QCOMPARE(desk.Periods(4711), "5A 0821-0614|5B 0615-0816");
    }

    void enterStoresADayThatWasTypedShort()
    {
        Office desk;
        desk.Select(Office::Pupils(desk.main), 2, "Provsson, Adam");
        AnswerDialog([](QWidget &dialog) {
            auto *const end = dialog.findChild<QLineEdit *>("ddEnd");
            end->setFocus();
            end->selectAll();
            QTest::keyClicks(end, "240701");
            QTest::keyPress(end, Qt::Key_Return);
        });
        QVERIFY(Trigger(desk.main, "btnEditSchoolAddendance"));
        QCOMPARE(desk.Periods(602), "5A 0821-0701");
    }

    void theClosedPanelGivesBackItsYearWithItsDates()
    {
        Office desk;
        desk.frame.ToggleSlidePanel();
        QVERIFY(Type(desk.main, "cboSchool", "Norra skolan"));
        desk.AddNextYear();
        QVERIFY(Type(desk.main, "cboClass", "5B") && Trigger(desk.frame, "btnMoveAll"));
        QCOMPARE(desk.Periods(715), "5A 0821-0816|5B 0819-0815");
        QVERIFY(Office::Pupils(desk.main)->FindRow(2, "Provsson, Sara") >= 0);          // though it is June
        desk.frame.ToggleSlidePanel();
        QVERIFY(desk.frame.AddPupilToClass(PatientID(707), desk.main.Class()));
        QCOMPARE(desk.Periods(707), "5A 0615-0816");
    }

    void whatAColleagueMakesOfAPeriodStays()
    {
        Office desk;
        desk.Select(Office::Pupils(desk.main), 2, "Provsson, Nora");
        AnswerDialog([&](QWidget &dialog) {
            desk.clinic.Run("UPDATE SchoolAttendance SET EndDate = ? WHERE PatientID = 705", {Today()});       // she has moved away
            Type(dialog, "txtGrade", "6");
            Trigger(dialog, "btnOK");
        });
        QVERIFY(Trigger(desk.main, "btnEditSchoolAddendance"));
        QCOMPARE(desk.Periods(705), "5A 0821-0615");
        QCOMPARE(desk.clinic.Value("SELECT Grade FROM SchoolAttendance WHERE PatientID = 705").toString(), "6");

        desk.Select(Office::Pupils(desk.main), 2, "Provsson, Adam");
        AnswerDialog([&](QWidget &dialog) {
            desk.clinic.Run("DELETE FROM SchoolAttendance WHERE SAID = 2");
            Trigger(dialog, "btnOK");
        });
        QVERIFY(Trigger(desk.main, "btnEditSchoolAddendance"));
        QCOMPARE(desk.Periods(602), "");
    }

    void aContactPersonBecomesMentor()
    {
        Office desk;
        desk.clinic.Run("INSERT INTO AddressPerson (PersonID, AddressID, Name, Active) VALUES (90, 6, 'Bo Alm', 1)");
        desk.clinic.Run("INSERT INTO PupilMentor (SchoolPupilMentorID, PatientID, PersonID, StartDate, EndDate) VALUES (1, 602, 4, ?, ?)", {Today(), Today()});
        // Sara comes in August. The mentors are entered before.
        desk.clinic.Run("UPDATE SchoolAttendance SET StartDate = ? WHERE PatientID = 715", {DateTime(QDate(2024, 8, 1))});
        QVERIFY(Type(desk.frame, "ddViewDate", "2024-08-05"));
        desk.main.findChild<QTabWidget *>()->setCurrentIndex(1);
        AnswerDialog([&](QWidget &dialog) {
            QVERIFY(Type(dialog, "cboPerson", "Bo Alm") && Type(dialog, "cboPerson", "Eva Lund") && Type(dialog, "txtDescription", "Klassföreståndare"));
            auto *const pupils = dialog.findChild<TZVTreeList *>();
            QVERIFY(desk.Select(pupils, 0, "Provsson, Adam")->GetChecked());
            desk.Select(pupils, 0, "Provsson, Adam")->SetChecked(false);        // his period does not begin with the year
            desk.Select(pupils, 0, "Holm, Per")->SetChecked(true);
            desk.Select(pupils, 0, "Provsson, Sara")->SetChecked(true);
            Trigger(dialog, "btnOK");
        });
        QVERIFY(Trigger(desk.main, "btnNewStudent"));
        QCOMPARE(desk.Lines(desk.main.findChild<TZVTreeList *>("lstContacts"), 0), "Eva Lund");
        QCOMPARE(Ask(&IClassAdmin::GetContactPersonPupils, 4, SchoolClassID(1)).RecordCount(), 3);

        desk.Show(4711);
        const QString preview = desk.PreviewText(*desk.Open<ListFrame>("miClassAdmin;mcOverView;-1:"));
        QVERIFY2(preview.endsWith("Contact persons: Eva Lund (Klassföreståndare) Mentors: Eva Lund (2023-08-21 - 2024-08-16)"), qPrintable(preview));
        QCOMPARE(desk.Cells(desk.Mini(miClassAdmin, "MMCurrent")), "5A Norra skolan|Contact persons:|Eva Lund|Mentors:|Eva Lund");
    }

    void whatWasWrittenGoesToThePersonWhoseWholeNameWasTyped()
    {
        Office desk;
        for (const auto &[id, name] : {std::pair(90, "Bo Alm"), {91, "Berit Ek"}})
            desk.clinic.Run("INSERT INTO AddressPerson (PersonID, AddressID, Name, Active) VALUES (?, 6, ?, 1)", {id, name});
        desk.main.findChild<QTabWidget *>()->setCurrentIndex(1);
        AnswerDialog([](QWidget &dialog) {
            QVERIFY(Type(dialog, "memComment", "Ring hem"));
            auto *const person = dialog.findChild<QWidget *>("cboPerson");
            person->setFocus();
            QTest::keyClicks(person, "bo");
            QTest::keyClick(person, Qt::Key_Return);                // OK
        });
        QVERIFY(Trigger(desk.main, "btnNewStudent"));
        const auto comment = [](int person) { return Ask(&IClassAdmin::GetContactPerson, SchoolClassID(1), person).Text("Comment"); };
        QCOMPARE(QStringList({comment(90), comment(91)}), QStringList({"Ring hem", ""}));
    }

    void whatColleaguesEnterWhileADialogIsOpenStays()
    {
        Office desk;
        const auto mentors = [](int pupil) {
            QStringList all;
            for (Recordset one = Ask(&IClassAdmin::GetPupilMentors, PatientID(pupil)); !one.Eof(); one.Next())
                all << one.Text("Name") + ' ' + one.Text("Comment");
            return all.join('|');
        };
        const auto add = [&](int id, int pupil) {
            desk.clinic.Run("INSERT INTO PupilMentor (SchoolPupilMentorID, PatientID, PersonID, StartDate, EndDate) VALUES (?, ?, 4, ?, ?)",
                            {id, pupil, DateTime(QDate(2023, 8, 21)), DateTime(QDate(2024, 8, 16))});
        };
        desk.main.findChild<QTabWidget *>()->setCurrentIndex(1);
        AnswerDialog([&](QWidget &dialog) {
            QVERIFY(Type(dialog, "cboPerson", "Eva Lund") && Type(dialog, "txtDescription", "Klassföreståndare"));
            add(1, 602);
            Trigger(dialog, "btnOK");
        });
        QVERIFY(Trigger(desk.main, "btnNewStudent"));
        QCOMPARE(mentors(602), "Eva Lund ");

        add(2, 4711);
        TSchoolPupilMentorNew dialog(nullptr, PatientID(4711), AddressID(6), Today(), Today().AddDays(30));
        dialog.show();
        desk.clinic.Run("UPDATE PupilMentor SET Comment = 'Torsdagar' WHERE SchoolPupilMentorID = 2");
        QVERIFY(Trigger(dialog, "btnNew") && Type(dialog, "cboMentor", "Eva Lund") && Trigger(dialog, "btnOK"));
        QCOMPARE(mentors(4711), "Eva Lund Torsdagar|Eva Lund ");
    }

    void theMentorDialogDeletesThePeriodThatWasLoaded()
    {
        SchoolDesk desk;
        const auto edit = [](const std::function<void(QWidget &)> &work) {
            TSchoolPupilMentorNew dialog(nullptr, PatientID(4711), AddressID(6), Today(), Today().AddDays(30));
            dialog.show();
            work(dialog);
            Trigger(dialog, "btnOK");
        };
        edit([](QWidget &dialog) {
            for (const char *const start : {"2024-06-01", "2024-06-02", "2024-06-02"})
                QVERIFY(Trigger(dialog, "btnNew") && Type(dialog, "cboMentor", "Eva Lund") && Type(dialog, "ddStart", start));
        });
        QCOMPARE(Ask(&IClassAdmin::GetPupilMentors, PatientID(4711)).RecordCount(), 2);
        edit([](QWidget &dialog) { QVERIFY(Type(dialog, "ddStart", "2024-06-02") && Trigger(dialog, "btnDelete")); });
        const Recordset left = Ask(&IClassAdmin::GetPupilMentors, PatientID(4711));
        QCOMPARE(QPair(left.RecordCount(), left.Text("StartDate")), QPair(1, QString("2024-06-02")));
    }

    void aFileOfPupilsPlacesThoseItCan()
    {
        SchoolDesk desk;
        desk.clinic.Run("UPDATE SchoolAttendance SET EndDate = ? WHERE PatientID = 602", {Today()});      // his casebook was sent
        const QString file = "5B;20200303T033;F\r\n5b;20130512-T011;5\n\n5A;R000602;6\n9Z;R000707;9\n5A;R999999;5\nrubbish";
        const Answers answers{mrNo, mrYes, mrYes};
        PupilImport::Run("localhost", desk.session.ticket, file);
        QVERIFY(answers.texts.first().contains("2023/2024"));
        QCOMPARE(desk.Periods(513), "");
        for (int twice = 0; twice < 2; ++twice) {
            const PupilImport done = PupilImport::Run("localhost", desk.session.ticket, file);
            QCOMPARE(done.refused,
                     QStringList({"Line 5: There is no such class.", "Line 6: Nobody has this code number.",
                                  "Line 7: It is not class;code number;grade."}));
            QCOMPARE(QStringList({desk.Periods(513), desk.Periods(4711), desk.Periods(602)}),
                     QStringList({"5B 0615-0816", "5A 0821-0614|5B 0615-0816", "5A 0821-0816"}));
        }
    }
};

TEST_CLASS(TestClassAdministration)
#include "classadministration.moc"
