#include "controls/lists/treelist.h"
#include "core/base/clinicclock.h"
#include "core/base/files.h"
#include "framework/settingsdialog.h"
#include "modules/reports/reportplugin_data.h"
#include "reports/viewer.h"
#include "tests/support/print/testprinter.h"
#include "tests/support/run/run.h"
#include "tests/support/window/mainwindow.h"

namespace {
struct Desk : MainWindow {
    explicit Desk(const char *user = "anna") : MainWindow(user) {}
    void Open(const QString &command)
    {
        window.GetActiveContainer()->ExecuteCommand(command);
        QApplication::processEvents();
    }
    TZVFrame &Frame() { return *window.GetActiveContainer()->GetActiveFrame(); }
    TZVFrame &OpenReport(const char *name, const QString &more = {})
    {
        const QString id = clinic.Value("SELECT PluginReportID FROM PluginReport WHERE Name = ?", {name}).toString();
        Open("miReport;mcEdit;vsEdit:-1:DllID|" + id + more);
        return Frame();
    }
};

bool IsEnabled(QWidget &frame, const char *name) { return frame.findChild<QAction *>(name)->isEnabled(); }
}

class TestReportPlugins : public QObject {
    Q_OBJECT

private slots:
    void initTestCase()
    {
        RegisterModuleDataClass<TZVReportPluginData>();
        IsHubConnected = [] { return true; };
    }

    // From the list to paper.
    void patientsByName()
    {
        Desk desk;
        Answers answers;
        desk.Open("miReport;mcOverView;-1:");
        auto *const list = desk.Frame().findChild<TZVTreeList *>("TreeList");
        list->SetSelectedRow(list->FindRow(0, "Patientlista"));
        QTest::keyClick(list->SubTreeList, Qt::Key_Return);
        QTRY_COMPARE(desk.Frame().windowTitle(), "Patientlista");
        TZVFrame &form = desk.Frame();
        QVERIFY(Trigger(form, "btnRun"));
        QCOMPARE(answers.texts, QStringList{"Wrong type of parameters:\r\nName="});
        QVERIFY(!IsEnabled(form, "btnEdit"));
        QVERIFY(Type(form, "edtName", QString("x").repeated(400)));         // more than the client has room for at first
        QVERIFY(Trigger(form, "btnRun"));
        QTRY_COMPARE(desk.Frame().windowTitle(), "Patientlista Report");
        desk.Frame().CloseFrame();
        QVERIFY(Type(form, "edtName", "PROVSSON"));
        QVERIFY(Trigger(form, "btnRun"));
        QTRY_COMPARE(desk.Frame().windowTitle(), "Patientlista Report");
        QCOMPARE(answers.texts.size(), 1);

        TZVFrame &result = desk.Frame();
        QCOMPARE(result.findChild<TppViewer *>()->GetPageCount(), 3);
        const QString file = TZVModuleParamCommand(result.GetCommandParams()).params.GetValue("RepFile");
        QCOMPARE(desk.window.GetActiveContainer()->GetLayoutCommand(true, false).count("miReport"), 2);      // saved work brings list and form back
        TestPrinter printer;
        const QTemporaryDir folder;
        for (const char *kind : {"PDF file", "Text file", ""}) {
            AnswerDialog([&](QWidget &dialog) {
                QVERIFY(!Trigger(dialog, "btnPrev"));
                QVERIFY(!*kind || (Trigger(dialog, "cbxPrintToFile") && Type(dialog, "cbxPrintToFileTypes", kind)
                                   && Type(dialog, "edtPrintToFileName", folder.filePath("list"))));
                Trigger(dialog, "btnOK");
            });
            result.Print();
        }
        QVERIFY(QFile::exists(folder.filePath("list.pdf")) && QFile::exists(folder.filePath("list.txt")));
        QCOMPARE(printer.jobs, 1);
        QCOMPARE(printer.text.count("Provsson, "), 120);
        QVERIFY(!printer.text.contains("Avliden"));
        QCOMPARE(desk.clinic.Value("SELECT COUNT(*) FROM PrintoutLog WHERE ReportName = 'ReportPlugin' "
                                   "AND ReportDefName = 'Patientlista-Lista' AND PatientID IS NULL").toInt(), 3);
        QVERIFY(QFile::exists(file));
        result.CloseFrame();
        QTRY_VERIFY(!QFile::exists(file));
        desk.clinic.Run("UPDATE Patient SET Deceased = 1 WHERE PatientID = 516");
        QVERIFY(Type(form, "edtName", "persson, karl"));
        TestPrinter::Confirm();
        form.Print();
        QVERIFY2(printer.text.contains("Persson, Karl [Avliden]"), qPrintable(printer.text));      // nobody rings his family to ask for him
        QVERIFY(Type(form, "edtName", "ozols, jā"));
        TestPrinter::Confirm();
        form.Print();
        QVERIFY2(printer.text.contains("Ozols, Jānis"), qPrintable(printer.text));
    }

    // At each hour the day of one of these clinics is not that of this computer.
    void aFormBeginsOnTheClinicsDay()
    {
        for (const char *const zone : {"Pacific/Kiritimati", "Pacific/Pago_Pago"}) {
            Desk desk;
            const QDateTime standing = UtcNow().ToQDateTime();          // sessions go by it
            SetClinicZone(QTimeZone(zone));
            SetNow(DateTime(standing.toTimeZone(QTimeZone(zone))));
            const QString day = QDateTime::currentDateTimeUtc().toTimeZone(QTimeZone(zone)).date().toString(Qt::ISODate);
            QCOMPARE(desk.OpenReport("Jourlista").findChild<QLineEdit *>("edtDate")->text(), day);
            QCOMPARE(desk.OpenReport("Diagnosstatistik").findChild<QLineEdit *>("edtTo")->text(), day);
        }
    }

    // Rows of the plug-in's own, and tool buttons that it switches.
    void dutiesThatTheUserTypes()
    {
        Desk desk;
        TZVFrame &form = desk.OpenReport("Jourlista");
        const auto states = [&] { return QList<bool>{IsEnabled(form, "btnRun"), IsEnabled(form, "btnAdd"), IsEnabled(form, "btnRemove")}; };
        QCOMPARE(states(), QList<bool>({false, false, false}));
        for (const char *name : {"Ek, Karin", "Åberg, Bo"}) {
            QVERIFY(Type(form, "edtName", name));
            QCOMPARE(states()[1], true);
            QVERIFY(Trigger(form, "btnAdd"));
        }
        QCOMPARE(states(), QList<bool>({true, false, false}));
        auto *const duties = form.findChild<QTreeWidget *>("lstDuties");
        duties->setCurrentItem(duties->topLevelItem(0));
        QCOMPARE(states(), QList<bool>({true, false, true}));
        QVERIFY(Trigger(form, "btnRemove"));
        TestPrinter printer;
        TestPrinter::Confirm();
        form.Print();
        QVERIFY2(printer.text.contains("Åberg, Bo") && !printer.text.contains("Ek, Karin"), qPrintable(printer.text));
    }

    // Two of the same kind do not share what was typed.
    void diagnosesOfAPeriod()
    {
        Desk desk("nils");
        TZVFrame &all = desk.OpenReport("Diagnosstatistik"), &chronic = desk.OpenReport("Diagnosstatistik", ":BtnState|LayoutHide");
        QVERIFY(&all != &chronic);
        QVERIFY(IsEnabled(all, "btnEdit") && !chronic.findChild<QAction *>("btnEdit")->isVisible());
        QVERIFY(Type(all, "edtFrom", "2000-01-02") && Type(chronic, "edtFrom", "20000102"));
        QVERIFY(Trigger(chronic, "chkChronic"));
        TestPrinter printer;
        TestPrinter::Confirm();
        all.Print();
        QVERIFY2(printer.text.contains("2000-01-02") && printer.text.contains("J06.9") && !printer.text.contains("Bara kroniska"), qPrintable(printer.text));
        TestPrinter::Confirm();
        chronic.Print();
        QVERIFY2(printer.text.contains("2000-01-02") && printer.text.contains("E11.9") && !printer.text.contains("J06.9"), qPrintable(printer.text));
        QVERIFY2(printer.text.contains("Bara kroniska"), qPrintable(printer.text));
        for (const char *const wrong : {"2090-01-01", "2000-01-0", "2000-13-01"}) {
            QVERIFY(IsEnabled(all, "btnRun") && Type(all, "edtFrom", wrong));
            QVERIFY2(!IsEnabled(all, "btnRun"), wrong);
            QVERIFY(Type(all, "edtFrom", "2000-01-02"));
        }
    }

    // Tab visits the fields as their author has numbered them, and goes on in the window; so does Shift+Tab.
    void theKeyboardWorksThroughTheForm()
    {
        Desk desk;
        TZVFrame &form = desk.OpenReport("Jourlista");
        const auto press = [&](Qt::Key key, Qt::KeyboardModifiers modifiers = {}) {
            QTest::keyClick(QApplication::focusWidget(), key, modifiers);
            return QApplication::focusWidget()->objectName();
        };
        QCOMPARE(QApplication::focusWidget()->objectName(), "edtName");
        QStringList visited;
        for (int i = 0; i < 5 && form.isAncestorOf(QApplication::focusWidget()); ++i)
            if (const QString name = press(Qt::Key_Tab); !visited.contains(name))
                visited << name;
        QCOMPARE(visited.mid(0, 2), (QStringList{"edtDate", "lstDuties"}));
        QVERIFY(!form.isAncestorOf(QApplication::focusWidget()));
        QCOMPARE(press(Qt::Key_Backtab), "lstDuties");
        QCOMPARE(press(Qt::Key_D, Qt::AltModifier), "edtDate");
        TZVFrame &patients = desk.OpenReport("Patientlista");       // its letter is that of the menu "New" too
        patients.findChild<QScrollArea *>()->setFocus();
        QCOMPARE(press(Qt::Key_N, Qt::AltModifier), "edtName");
    }

    void whatNobodyVouchesFor()
    {
        Desk desk;
        Answers answers;
        QByteArray library = desk.clinic.Value("SELECT DLL FROM PluginReport WHERE Name = 'Patientlista'").toByteArray();
        library.back() ^= 1;
        desk.clinic.Run("UPDATE PluginReport SET DLL = ? WHERE Name = 'Patientlista'", {library});
        desk.Open("miReport;mcOverView;-1:");
        TZVFrame *const list = &desk.Frame();
        QCOMPARE(&desk.OpenReport("Patientlista"), list);
        desk.Open("miReport;mcEdit;vsEdit:-1:DllID|-1");        // a library of the user's choice, outside of a debug session
        QCOMPARE(&desk.Frame(), list);
        QCOMPARE(answers.texts, QStringList(2, "Can´t load Report"));

        const QTemporaryDir folder;
        QFile own(folder.filePath("letter.rep"));
        QVERIFY(own.open(QFile::WriteOnly) && own.write("My own"));
        own.close();
        TZVParamList parameters;
        parameters.SetValue("RepFile", own.fileName());
        desk.Open("miReport;mcView;vsView:-1:" + parameters.GetText());
        QCOMPARE(answers.texts.last(), "Cant find report at: " + own.fileName());
        desk.Frame().CloseFrame();
        QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
        QVERIFY(own.exists());
    }
};

TEST_CLASS(TestReportPlugins)
#include "reportplugins.moc"
