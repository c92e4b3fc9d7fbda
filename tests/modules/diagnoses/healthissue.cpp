#include "controls/modulebar.h"
#include "core/facade/healthissue.h"
#include "core/session/settings.h"
#include "framework/customsettings.h"
#include "modules/diagnoses/healthissue/healthissue_edit.h"
#include "modules/diagnoses/healthissue/healthissue_overview.h"
#include "modules/diagnoses/healthissue/healthissue_tracking.h"
#include "tests/support/casebooks.h"
#include "tests/support/paintedtexts.h"
#include "tests/support/recordlistener.h"
#include "tests/support/print/testprinter.h"
#include "tests/support/run/answers.h"
#include "tests/support/run/run.h"
#include "tests/support/treelines.h"
#include "tests/support/window/window.h"

namespace {
const char overview[] = "miHealthIssue;mcOverView;-1:", newOnes[] = "miHealthIssue;mcNew;vsNew:-1:";

void Pick(QWidget &editor, int item)
{
    editor.findChild<TZVTreeList *>("TreeList")->SetSelectedRow(item);
    QVERIFY(Trigger(editor, "btnAdd"));
}

bool HasBarButton()
{
    for (QWidget *const widget : QApplication::allWidgets())
        if (const auto *const bar = qobject_cast<TZVImageViewList *>(widget); bar && !bar->isHidden())
            return bar->GetButtonVisible(miHealthIssue);
    return false;
}

// A unit with schools: the pupils stand in classes of two years.
class School : public IHealthIssue {
public:
    explicit School(std::shared_ptr<IHealthIssue> clinic) : clinic_(std::move(clinic)) {}

    Recordset NewHealthIssue(const Ticket &t) override { return clinic_->NewHealthIssue(t); }
    Recordset GetLatestPatientHealthIssues(const Ticket &t, PatientID patient, CaseBookID caseBook, int limit) override { return clinic_->GetLatestPatientHealthIssues(t, patient, caseBook, limit); }
    void DiscontinueHealthIssue(const Ticket &, DataRowID, int, AnyUserID, DateTime, const QString &, const QString &) override {}
    Recordset GetHealthIssue(const Ticket &t, DataRowID row) override { return clinic_->GetHealthIssue(t, row); }
    Recordset GetIssueTypes(const Ticket &t) override { return clinic_->GetIssueTypes(t); }
    Recordset GetLatestUnitHealthIssues(const Ticket &t, UnitID unit, int limit) override { return clinic_->GetLatestUnitHealthIssues(t, unit, limit); }
    Recordset GetPatientHealthIssues(const Ticket &t, PatientID patient, CaseBookID caseBook) override { return clinic_->GetPatientHealthIssues(t, patient, caseBook); }

    Recordset GetSchools(const Ticket &t, UnitID unit) override { return With(clinic_->GetSchools(t, unit), {{6, "Norra skolan", true}, {7, "Stängda skolan", false}}); }
    Recordset GetSchoolYears(const Ticket &t) override { return With(clinic_->GetSchoolYears(t), {{1, "2022/2023"}, {2, "2023/2024"}}); }
    Recordset GetClasses(const Ticket &t, int year, AddressID school) override
    {
        return With(clinic_->GetClasses(t, year, school), year == 2 && school == AddressID(6) ? QList<QVariantList>{{21, "4A"}, {22, "4B"}}
                    : QList<QVariantList>());
    }
    Recordset GetTrackingHealthIssues(const Ticket &t, UnitID unit) override
    {
        const Recordset one = clinic_->GetTrackingHealthIssues(t, unit);
        Recordset rows(one.Fields());
        int id = 1;
        for (const auto &[name, issue, year, className, classID] : {std::tuple("Ek, Lisa", "Eksem", 2, "4A", 21),
                                                                    {"Alm, Rut", "Astma", 2, "4B", 22},
                                                                    {"Alm, Rut", "Astma", 1, "3B", 12}}) {
            QVariantList values;
            for (const FieldDef &field : one.Fields())
                values << one.Value(field.name);
            rows.AddRow(values);
            rows.Last();
            for (const auto &[field, value] : {std::pair<const char *, QVariant>("DataRowID", id++), {"PatientName", name}, {"Name", issue},
                                               {"SchoolYearID", year}, {"ClassName", className}, {"ClassID", classID}, {"AddressID", 6}})
                rows.Set(field, value);
            rows.Post();
        }
        return rows;
    }

private:
    static Recordset With(Recordset rows, const QList<QVariantList> &all)
    {
        for (const QVariantList &values : all)
            rows.AddRow(values);
        return rows;
    }
    const std::shared_ptr<IHealthIssue> clinic_;
};
}

class TestHealthIssue : public QObject {
    Q_OBJECT

private slots:
    void initTestCase() { RegisterModuleDataClass<TZVHealthIssuesData>(); }

    // Each picked one has its own details, whatever is done to the others.
    void pickedFromARegister()
    {
        CaseBooks desk;
        desk.Show(4711);
        auto *const list = desk.Open<TfrmHealthIssuesOverView>(overview);
        QCOMPARE(Texts(list->TreeList, 2), QStringList({"Current health issues", "Astma", "Previous health issues"}));
        auto *const edit = desk.Open<TfrmHealthIssuesEdit>(newOnes);
        QVERIFY(!edit->findChild<QWidget *>("edtDebut")->isEnabled());
        for (const char *date : {"edtDebut", "edtTo"})
            QCOMPARE(edit->findChild<QLineEdit *>(date)->property("fieldSize").toInt(), 50);
        QVERIFY(Type(*edit, "cmbRegisters", "Barn och ungdom"));
        Pick(*edit, 1);
        auto *const debut = edit->findChild<QLineEdit *>("edtDebut");
        QCOMPARE(debut->text(), "2024-06-15");
        QTest::mouseClick(debut, Qt::LeftButton, {}, {debut->width() - 4, 8});
        QTest::keyClicks(debut, "2019");
        QCOMPARE(debut->text(), "2019");
        QVERIFY(Type(*edit, "edtDebut", "Våren 2020") && Type(*edit, "cmbIssueType", "Sjukdom") && Trigger(*edit, "rdoPublic"));
        Pick(*edit, 2);
        QCOMPARE(edit->findChild<QComboBox *>("cmbIssueType")->currentText(), "");
        QVERIFY(edit->findChild<QRadioButton *>("rdoNoTracking")->isChecked());
        Pick(*edit, 3);
        QVERIFY(Type(*edit, "memComment", "Vintertid"));
        auto *const chosen = edit->findChild<TZVTreeList *>("GridView");
        chosen->SetSelectedRow(1);
        QTest::keyClick(chosen->SubTreeList, Qt::Key_Delete);
        chosen->SetSelectedRow(0);
        QCOMPARE(edit->findChild<QLineEdit *>("edtDebut")->text(), "Våren 2020");
        QVERIFY(Trigger(*edit, "btnSave"));
        QTRY_COMPARE(Texts(list->TreeList, 2), QStringList({"Current health issues", "Eksem", "Celiaki", "Astma", "Previous health issues"}));
        QCOMPARE(Texts(list->TreeList, 4), QStringList({"Current health issues", "2024-06-15", "Våren 2020", "Hösten 2019", "Previous health issues"}));
        QCOMPARE(list->TreeList->GetRow(1)->GetText(9), "Vintertid");
        const auto stored = [&](const char *field, const char *name) { return desk.clinic.Value(QString("SELECT %1 FROM HealthIssue WHERE Name = ?").arg(field), {name}); };
        QCOMPARE(stored("IssueTypeText", "Celiaki").toString(), "Sjukdom");
        QVERIFY(stored("HPrivate", "Celiaki").toBool());
        QVERIFY(stored("HPrivate", "Eksem").isNull() && stored("IssueType", "Eksem").isNull());
        // The register is offered again, and removing the last one leaves nothing to save.
        auto *const again = desk.Open<TfrmHealthIssuesEdit>(newOnes);
        QCOMPARE(again->findChild<QComboBox *>("cmbRegisters")->currentText(), "Barn och ungdom");
        Pick(*again, 0);
        QVERIFY(Trigger(*again, "btnDelete"));
        QVERIFY(!again->HasUnsavedChanges());
    }

    void discontinuingEndsIt()
    {
        CaseBooks desk;
        desk.Show(4711);
        auto *const list = desk.Open<TfrmHealthIssuesOverView>(overview);
        list->TreeList->SetSelectedRow(1);
        AnswerDialog([](QWidget &dialog) {
            QCOMPARE(dialog.findChild<QLineEdit *>("edtTo")->text(), "2024-06-15");
            QVERIFY(dialog.findChild<QPlainTextEdit *>("memComment")->toPlainText().endsWith("skolsköterskan."));
            Type(dialog, "edtTo", "Maj 2024");
            Trigger(dialog, "btnOK");
        });
        RecordListener others(desk.active->GetParty(), miHealthIssue);
        QVERIFY(Trigger(*list, "btnDiscontinue"));
        QCoreApplication::processEvents();
        QCOMPARE(others.heard, QStringList(QString("%1 1501").arg(amDataRowUpdated)));      // a new row would ask for a contact
        QCOMPARE(Texts(list->TreeList, 2), QStringList({"Current health issues", "Previous health issues", "Astma"}));
        QCOMPARE(Texts(list->TreeList, 5).last(), "Maj 2024");
        list->TreeList->GetRow(1)->SetExpanded(true);
        list->TreeList->ExpandRows();
        list->TreeList->SetSelectedRow(2);
        QVERIFY(!list->findChild<QAction *>("btnDiscontinue")->isEnabled());
        QCOMPARE(desk.clinic.Value("SELECT Comment FROM HealthIssue WHERE DataRowID = 1501 AND Version = 2").toString(),
                 "Tar luftrörsvidgande före idrott.\r\nHar extra inhalator hos skolsköterskan.");
    }

    // The button beside the patient's name says that there is something to know: neither too early gone nor left behind.
    void buttonWhileOneIsCurrent()
    {
        CaseBooks desk;
        desk.clinic.Add(220, {{"Name", "Eksem"}, {"DataDate", QVariant::fromValue(Today())}});
        desk.Show(4711);
        QVERIFY(HasBarButton());
        auto *const list = desk.Open<TfrmHealthIssuesOverView>(overview);
        QCOMPARE(Texts(list->TreeList, 2), QStringList({"Current health issues", "Eksem", "Astma", "Previous health issues"}));
        list->TreeList->SetSelectedRow(2);
        AnswerDialog([](QWidget &dialog) { Trigger(dialog, "btnOK"); });
        QVERIFY(Trigger(*list, "btnDiscontinue"));
        QTRY_COMPARE(Texts(list->TreeList, 2), QStringList({"Current health issues", "Eksem", "Previous health issues", "Astma"}));
        QVERIFY(HasBarButton());
        list->TreeList->SetSelectedRow(1);
        Answers yes{mrOk};
        QVERIFY(Trigger(*list, "btnDelete"));
        QTRY_VERIFY(!HasBarButton());
        // One that had ended when it was written is not current.
        for (const char *const ended : {"2020", ""}) {
            auto *const edit = desk.Open<TfrmHealthIssuesEdit>(newOnes);
            QVERIFY(Type(*edit, "cmbRegisters", "Barn och ungdom"));
            Pick(*edit, 2);
            QVERIFY(Type(*edit, "edtTo", ended) && Trigger(*edit, "btnSave"));
            QApplication::processEvents();
            QCOMPARE(HasBarButton(), !*ended);
        }
    }

    // Its register and type may be gone meanwhile.
    void editingAStoredOne()
    {
        CaseBooks desk;
        desk.clinic.Run("UPDATE HealthIssueList SET Active = 0");
        desk.clinic.Run("UPDATE TermUse SET Active = 0 WHERE TermUsageID = 152");
        desk.Show(4711);
        auto *const edit = desk.Open<TfrmHealthIssuesEdit>("miHealthIssue;mcEdit;vsEdit:1501:");
        QCOMPARE(edit->findChild<QComboBox *>("cmbRegisters")->currentText(), "Barn och ungdom");
        QCOMPARE(edit->findChild<QComboBox *>("cmbIssueType")->currentText(), "Sjukdom");
        QVERIFY(!edit->HasUnsavedChanges() && !edit->findChild<QWidget *>("btnDelete")->isEnabled());
        edit->findChild<QComboBox *>("cmbIssueType")->setCurrentIndex(0);
        QVERIFY(edit->Save());
        const Recordset stored = desk.clinic.Load(220, DataRowID(1501));
        QVERIFY(stored.IsNull("IssueType") && stored.Text("IssueTypeText").isEmpty());
        QCOMPARE(stored.Text("StartDate"), "Hösten 2019");
        QVERIFY(stored.Bool("HPrivate"));

        // One from another clinic has no term, but the text of one.
        desk.clinic.Run("UPDATE HealthIssue SET IssueTypeText = 'Allergi'");
        edit->CloseFrame();
        QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
        auto *const foreign = desk.Open<TfrmHealthIssuesEdit>("miHealthIssue;mcEdit;vsEdit:1501:");
        QCOMPARE(foreign->findChild<QComboBox *>("cmbIssueType")->currentText(), "Allergi");
        QVERIFY(Type(*foreign, "edtTo", "2021") && foreign->Save());
        QCOMPARE(desk.clinic.Load(220, DataRowID(1501)).Text("IssueTypeText"), "Allergi");
    }

    void printouts()
    {
        CaseBooks desk;
        desk.clinic.Add(220, {{"Name", "Eksem"}, {"EndDate", "2020"}, {"DataDate", QVariant::fromValue(Today())}});
        TestPrinter printer;
        desk.Show(4711);
        auto *const list = desk.Open<TfrmHealthIssuesOverView>(overview);
        TestPrinter::Confirm();
        list->Print();
        QVERIFY2(printer.text.indexOf("Astma") < printer.text.indexOf("Previous health issues")
                 && printer.text.indexOf("Previous health issues") < printer.text.indexOf("Eksem"), qPrintable(printer.text));
        list->TreeList->GetRow(1)->SetChecked(true);
        TestPrinter::Confirm();
        list->Print();
        for (const char *text : {"Holm, Per", "Barn och ungdom", "Hösten 2019", "Common", "extra inhalator"})
            QVERIFY2(printer.text.contains(text), qPrintable(printer.text));
        // Of a unit, in "My work"
        desk.clinic.Run("DELETE FROM UnitSchool");
        desk.Show(0, 0);
        auto *const tracking = desk.Open<TfrmHealthIssueTrackingOverView>(overview);
        TestPrinter::Confirm();
        tracking->Print();
        for (const char *text : {"20130512-T011", "Holm, Per", "Astma"})
            QVERIFY2(printer.text.contains(text), qPrintable(printer.text));
        tracking->TreeList->GetRow(0)->SetChecked(true);
        TestPrinter::Confirm();
        tracking->Print();
        for (const char *text : {"Holm, Per", "Astma", "Barn och ungdom"})
            QVERIFY2(printer.text.contains(text), qPrintable(printer.text));
    }

    void theFirstPageTellsWhatIsNotTolerated()
    {
        CaseBooks desk;
        desk.clinic.Run("UPDATE HealthIssue SET Name = 'Överkänslighet mot jordnötter'");
        desk.Show(4711);
        const std::unique_ptr<QWidget> mini(desk.active->FindModule(miHealthIssue)->CreateModuleFrame(&desk.window, TZVOpenModuleCommand("miHealthIssue;mcMini;")));
        mini->resize(230, 100);                 // in a window of 1024 pixels
        static_cast<TZVMiniFrame *>(mini.get())->LoadData();
        mini->grab();
        const QString seen = PaintedTexts(*mini).texts.join('|');
        QVERIFY2(seen.contains("mot jordnötter"), qPrintable(seen));
    }

    void trackingInMyWork()
    {
        CaseBooks desk({}, "lena");
        desk.clinic.Run("DELETE FROM UnitSchool");
        TZVFramesetContainer &myWork = desk.Show(0, 0);
        auto *const tracking = desk.Open<TfrmHealthIssueTrackingOverView>(overview);
        QCOMPARE(Texts(tracking->TreeList, 5), QStringList("Astma"));
        const auto *const count = tracking->findChild<QLabel *>("lblCount");
        QCOMPARE(count->text(), "1");
        QVERIFY(!tracking->findChild<QWidget *>("cboSchool")->isVisible() && !tracking->findChild<QAction *>("btnNew"));
        QVERIFY(!desk.Open<TfrmHealthIssuesEdit>(newOnes));                 // for whom?
        const std::unique_ptr<QWidget> mini(myWork.FindModule(miHealthIssue)->CreateModuleFrame(nullptr, TZVOpenModuleCommand(QString("miHealthIssue;mcMini;"))));
        mini->resize(470, 100);
        static_cast<TZVMiniFrame &>(*mini).LoadData();
        auto *const rows = mini->findChild<TZVMiniStringGrid *>();
        QCOMPARE(QStringList({rows->GetText(1, 0), rows->GetText(2, 0), rows->GetText(4, 0)}), QStringList({"20130512-T011", "Holm, Per", "Astma"}));
        QVERIFY(!static_cast<TZVMiniFrame &>(*mini).CanCreateNew());
        tracking->ToggleSlidePanel();
        QVERIFY(!tracking->findChild<QWidget *>("cmbHealthIssue")->isEnabled());
        QVERIFY(Type(*tracking, "cmbRegister", "Barn och ungdom") && Type(*tracking, "cmbHealthIssue", "Eksem"));
        QCOMPARE(count->text(), "0");
        // One that is written in a casebook joins it.
        desk.Show(514);
        auto *const edit = desk.Open<TfrmHealthIssuesEdit>(newOnes);
        QVERIFY(Type(*edit, "cmbRegisters", "Barn och ungdom"));
        Pick(*edit, 3);
        QVERIFY(Trigger(*edit, "rdoPublic") && Trigger(*edit, "btnSave"));
        desk.GoTo(myWork);
        QTRY_COMPARE(count->text(), "1");
        QCOMPARE(Texts(tracking->TreeList, 3), QStringList("Berg, Anna"));
        QVERIFY(Type(*tracking, "cmbRegister", "Show All"));
        QCOMPARE(count->text(), "2");
        QVERIFY(Trigger(*tracking, "rdoName"));
        QCOMPARE(Texts(tracking->TreeList, 3), QStringList({"Berg, Anna", "Holm, Per"}));
    }

    // The pupils of one school and year, and the same ones next time.
    void schoolHealth()
    {
        CaseBooks desk({}, "lena");
        for (const char *const table : {"UnitSchool", "SchoolAbsence", "SchoolAttendance", "ClassContact", "SchoolClass", "SchoolYear"})
            desk.clinic.Run(QString("DELETE FROM ") + table);       // the stand-in has two years
        const auto clinic = CoHealthIssue::Provide([](const QString &) { return std::shared_ptr<IHealthIssue>(); });
        const auto end = qScopeGuard([&] { RemoteClasses::Provide(IHealthIssue::remoteName, clinic); });
        CoHealthIssue::Provide([&](const QString &host) { return std::make_shared<School>(std::static_pointer_cast<IHealthIssue>(clinic(host))); });
        desk.Show(0, 0);
        auto *tracking = desk.Open<TfrmHealthIssueTrackingOverView>(overview);
        tracking->ToggleSlidePanel();
        QCOMPARE(tracking->findChild<QComboBox *>("cboSchool")->count(), 1);
        QCOMPARE(Texts(tracking->TreeList, 5), QStringList());
        QCOMPARE(tracking->TreeList->SubTreeList->WhyEmpty(), "Choose a school year at the right, in \"Selection\".");
        QVERIFY(Type(*tracking, "cboSchoolYear", "2022/2023") && Type(*tracking, "cboSchool", "Norra skolan"));
        QCOMPARE(Texts(tracking->TreeList, 5), QStringList());                       // no classes
        QVERIFY(Type(*tracking, "cboSchoolYear", "2023/2024"));
        QCOMPARE(tracking->findChild<QComboBox *>("cboSchool")->currentIndex(), -1);
        QVERIFY(Type(*tracking, "cboSchool", "Norra skolan") && Trigger(*tracking, "rdoClass"));
        QCOMPARE(Texts(tracking->TreeList, 3), QStringList({"Ek, Lisa", "Alm, Rut"}));
        QVERIFY(Type(*tracking, "cboClass", "4B"));
        QCOMPARE(Texts(tracking->TreeList, 2), QStringList("4B"));
        tracking->CloseFrame();
        QApplication::processEvents();
        tracking = desk.Open<TfrmHealthIssueTrackingOverView>(overview);
        QCOMPARE(Texts(tracking->TreeList, 2), QStringList("4B"));
        QCOMPARE(tracking->findChild<QLabel *>("lblCount")->text(), "1");
    }
};

TEST_CLASS(TestHealthIssue)
#include "healthissue.moc"
