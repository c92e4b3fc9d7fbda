#include "controls/lists/minigrids.h"
#include "controls/richtext/richview.h"
#include "frames/patientstyles.h"
#include "framework/miniframe.h"
#include "modules/patients/container_overview.h"
#include "modules/patients/patientfacade.h"
#include "modules/patients/personal_page.h"
#include "modules/patients/relatives_page.h"
#include "tests/modules/patients/properties.h"
#include "tests/support/print/testprinter.h"
#include "tests/support/refusals.h"
#include "tests/support/run/answers.h"
#include "tests/support/run/run.h"

namespace {
constexpr char overviewCommand[] = "miPatAttribContainer;mcOverView;-1:";

// Of another module: one line.
class OtherModule : public TZVdaModule {
public:
    static constexpr ModuleInfo module{miTalon, mfCaseBook | mfPatAttributes};
    explicit OtherModule(QObject *container) : TZVdaModule(container, module) { SetCaption("Talon"); }
    QWidget *CreateFrame(QWidget *, const TZVOpenModuleCommand &command, QObject *target) override
    {
        if (command.GetFrameKind() == mcPatientPreView)
            qobject_cast<TRichView *>(target)->Writer().AddText("Talon: 7", ptText, ppLine);
        return nullptr;
    }
};

QString PageOf(QWidget &frame) { return frame.findChild<TRichView *>("RichView1")->toPlainText(); }

// Presses on the text of a link.
void Follow(QWidget &frame, const QString &text)
{
    auto *const view = frame.findChild<TRichView *>("RichView1");
    view->setTextCursor(view->document()->find(text));
    view->ensureCursorVisible();
    const QPoint place = view->cursorRect().center() - QPoint(4, 0);
    QTest::mouseClick(view->viewport(), Qt::LeftButton, {}, place);
}
}

class TestPatientOverview : public QObject {
    Q_OBJECT

private slots:
    void initTestCase()
    {
        RegisterModuleDataClass<TZVPatientattributes2Data>();
        RegisterModuleDataClass<TZVPatientPropertyData>();
        RegisterModuleDataClass<OtherModule>();
    }

    void tellsAllInOrder()
    {
        CaseBooks desk;
        desk.clinic.Run("UPDATE Patient SET Deceased = 1, MasterPatientID = 513, Comment = 'Sover gott' WHERE PatientID = 512");
        desk.clinic.Run("INSERT INTO PatientEmployer (PatientEmployerID, PatientID, EmployerID, MainEmployer) VALUES (9, 512, 21, 1)");
        desk.clinic.Run("INSERT INTO CodeNumberHistory (CodeNumberHistoryID, PatientID, CodeNumber, CodeNumberKey, Created) "
                        "VALUES (9, 512, 'R000001', 'R000001', '2023-01-02T08:00:00.000')");
        TZVFramesetContainer &casebook = desk.Show(512);
        QStringList commands;
        casebook.events.command = [&](const QString &text) { commands << text; };
        auto *const frame = desk.Open<TfrmPatientPropertyOverView>(overviewCommand);
        const QString page = PageOf(*frame);
        qsizetype last = -1;
        for (const char *text : {"The patient is deceased since Unknown deceased date", "The patient is a double-registration of Ek, Hugo",
                                 "Demographics", "Ek, Lisa", "20221120-T022",
                                 "Domiciled Address:", "Ringvägen 12", "111 11 Norrstad Code:0111", "Family doctor", "Läkare Anna Berg",
                                 "Relatives", "Mor  Nilsson, Maria   In custody of",
                                 "Far  Ek, Johan", "Employer: ", "Byggbolaget    (main employer)", "The patients former Patient ID",
                                 "R000001", "Comments", "Sover gott", "Talon: 7"}) {
            const qsizetype place = page.indexOf(QString::fromUtf8(text), last + 1);
            QVERIFY2(place > last, text);
            last = place;
        }
        QVERIFY(!page.contains("There is no active adress"));
        Follow(*frame, "Nilsson, Maria");
        QTRY_COMPARE(commands, QStringList("Journal:-1:515#NoMacro#"));

        // The number is somebody else's now.
        desk.clinic.Run("UPDATE PatientRelative SET CodeNumber = '19510630T055' WHERE RelativeID = 1");
        frame->Refresh();
        Answers answers{mrNo, mrYes};
        Follow(*frame, "Nilsson, Maria");
        QCOMPARE(answers.texts, QStringList("The relative is 19510630-T055 Nilsson, Maria, 1994-01-07.\n"
                                            "The patient with this ID is 19510630-T055 Persson, Karl, 1951-06-30, Male.\nDo you want to open this casebook?"));
        QCOMPARE(commands.size(), 1);
        Follow(*frame, "Nilsson, Maria");
        QTRY_COMPARE(commands.value(1), "Journal:-1:516#NoMacro#");
    }

    // An empty page would say that a dead patient lives, and that a child has no custodian.
    void saysThatItCouldNotBeRead()
    {
        CaseBooks desk({}, "admin");
        desk.Show(512);
        auto *const frame = desk.Open<TfrmPatientPropertyOverView>(overviewCommand);
        const auto *const told = frame->findChild<QLabel *>("lblSelection");
        const QString page = PageOf(*frame);
        QVERIFY(page.contains("Relatives") && told->isHidden());
        {
            const BrokenLine line(2);
            QVERIFY_THROWS_EXCEPTION(FacadeError, frame->Refresh());
        }
        QVERIFY(!told->isHidden());
        QCOMPARE(told->text(), "This could not be read.");
        PostAppMessage({.number = amDataRowsChanged, .sender = miAll});         // the server answers again
        QTRY_COMPARE(PageOf(*frame), page);
        QVERIFY(told->isHidden());
    }

    void marksTheNameInUse_data()
    {
        QTest::addColumn<QString>("mark");
        QTest::addColumn<QString>("underlined");
        QTest::newRow("second") << "21" << "Erik";
        QTest::newRow("both") << "12" << "Per Erik";
        QTest::newRow("all from the first") << "10" << "Per Erik";
        QTest::newRow("none") << "00" << "";
        QTest::newRow("no number") << "x?" << "";
    }
    void marksTheNameInUse()
    {
        QFETCH(QString, mark);
        CaseBooks desk;
        desk.clinic.Run("UPDATE Patient SET NMark = ? WHERE PatientID = 4712", {mark});
        desk.Show(4712);
        auto *const frame = desk.Open<TfrmPatientPropertyOverView>(overviewCommand);
        QString underlined;
        const QTextDocument &page = *frame->findChild<TRichView *>("RichView1")->document();
        for (QTextBlock block = page.begin(); block.isValid(); block = block.next())
            for (auto part = block.begin(); !part.atEnd(); ++part)
                if (part.fragment().charFormat().intProperty(RichDocument::StyleNumber) == ptUnderlined)
                    underlined += part.fragment().text();
        QTEST(underlined, "underlined");
    }

    void administratorsOrderTheModulesForAll()
    {
        const auto order = [](QWidget &frame) { return PageOf(frame).startsWith("Talon: 7"); };
        CaseBooks desk({}, "admin");
        QVERIFY(!order(*desk.Open<TfrmPatientPropertyOverView>(overviewCommand)));
        QWidget &frame = *desk.active->GetActiveFrame();
        frame.findChild<QListWidget *>("lstSortedModules")->setCurrentRow(1);
        frame.findChild<QPushButton *>("btnMoveUp")->click();
        frame.findChild<QPushButton *>("btnSaveSortList")->click();
        frame.findChild<QPushButton *>("btnReload")->click();
        QVERIFY(order(frame));
        desk.Show(4711);
        QVERIFY(order(*desk.Open<TfrmPatientPropertyOverView>(overviewCommand)));
    }

    void printsThePatientCard()
    {
        CaseBooks desk;
        desk.Show(517);
        desk.clinic.Run("INSERT INTO PatientRelative (RelativeID, PatientID, RelativeTypeID, Name, Deceased) VALUES (99, 517, 601, 'Ozola, Ilze', 1)");
        desk.clinic.Run("UPDATE Patient SET Deceased = 1, DeceasedDate = '2026-02-03' WHERE PatientID = 517");
        desk.clinic.Run("INSERT INTO Code (OwnerKind, OwnerID, TermID, Code) VALUES ('P', 517, 701, 'K0517')");
        desk.clinic.Run("INSERT INTO CodeNumberHistory (CodeNumberHistoryID, PatientID, CodeNumber, CodeNumberKey, Created) "
                        "VALUES (99, 517, 'R000001', 'R000001', '2023-01-02T08:00:00.000')");
        desk.clinic.Run("UPDATE PatientAddress SET CareOf = 'Familjen Ek' WHERE PatientAddressID = 6");
        auto *const frame = desk.Open<TfrmPatientPropertyOverView>(overviewCommand);
        TestPrinter printer;
        TestPrinter::Confirm();
        frame->Print();
        for (const char *text : {"Ozols, Jānis", "1975-04-02", "Sjövägen 14", "Unspecified", "Industrivägen 8", "Anna Berg",
                                 "Norra enheten", "Mor", "Ozola, Ilze [Deceased]", "2026-02-03", "Byggbolaget (main employer)", "Snickare",
                                 "Patientkort", "K0517", "R000001", "Familjen Ek", "Lettiska", "Interpreter needed"})
            QVERIFY2(printer.text.contains(QString::fromUtf8(text)), qPrintable(text + ("\n" + printer.text)));
    }

    void showsWhatWasSaved()
    {
        CaseBooks desk;
        auto *const overview = desk.Open<TfrmPatientPropertyOverView>(overviewCommand);
        QVERIFY(Trigger(*overview, "btnEdit"));
        QWidget &edit = *desk.active->GetActiveFrame();
        QVERIFY(Type(edit, "edtPatFirstName", "Karl Otto"));
        QVERIFY(Trigger(edit, "btnSave"));
        QTRY_VERIFY(PageOf(*overview).contains("Persson, Karl Otto"));
        QCOMPARE(desk.active->GetParty()->GetPatient().name, "Persson, Karl Otto");
    }

    void smallViewsFollowEachChange()
    {
        CaseBooks desk;
        TZVdaModule *const module = desk.Show(512).FindModule(miPatAttributes);
        QVERIFY(!desk.session.GetContainers().isEmpty());
        std::map<int, std::unique_ptr<QWidget>> minis;
        for (int option = 0; option <= 5; ++option) {
            minis[option].reset(module->CreateModuleFrame(&desk.window, TZVOpenModuleCommand(QString("miPatAttributes;mcMini;%1").arg(option))));
            auto *const mini = qobject_cast<TZVMiniFrame *>(minis[option].get());
            QVERIFY2(mini, qPrintable(QString::number(option)));
            mini->resize(370, 160);
            mini->show();
            mini->LoadData();
        }
        const auto text = [&](int option) {
            if (auto *const view = minis[option]->findChild<TRichView *>())
                return view->toPlainText().simplified();
            auto *const grid = minis[option]->findChild<TZVMiniStringGrid *>();
            QStringList cells;
            for (int row = 0; grid && row < grid->GetRowCount(); ++row)
                cells << grid->GetText(0, row) + ':' + grid->GetText(1, row);
            return cells.join('|');
        };
        QCOMPARE(text(0), "Address:Ringvägen 12|:111 11 Norrstad|Phone:08-465 004 40");
        QCOMPARE(text(2), "Family doctor:Läkare Anna Berg|:Listad Norra enheten");
        QCOMPARE(text(3), "");
        QVERIFY2(text(1).startsWith("Mor (Custodian) Nilsson, Maria 08-465 004 40 (Home)"), qPrintable(text(1)));

        TfrmPatientPropertyEdit &edit = *desk.Open<TfrmPatientPropertyEdit>(editCommand);
        QVERIFY(Type(On<TAttrib_Patient>(edit), "edtMobilePhone", "070-1") && Type(edit, "memComment", "Sover gott"));
        QVERIFY(ShowTab(edit, "Relatives"));
        QVERIFY(Type(On<TAttrib_Relatives>(edit), "edtName", "Nilsson, Mia"));
        QVERIFY(edit.Save());
        QTRY_COMPARE(text(0), "Address:Ringvägen 12|:111 11 Norrstad|Phone:08-465 004 40|Mobilephone:070-1");
        QTRY_COMPARE(text(5), "Sover gott");
        QTRY_VERIFY(text(1).contains("Nilsson, Mia"));
        const Answers answers{mrNo};
        Follow(*minis[1], "Nilsson, Mia");      // who is called Maria by now
        QCOMPARE(answers.texts.size(), 1);
        desk.clinic.Run("UPDATE PatientAddress SET Active = 0 WHERE PatientID = 512");
        qobject_cast<TZVMiniFrame *>(minis[0].get())->Refresh();
        QVERIFY(text(0).startsWith(":No active adress registered!|Phone:"));
    }
};

TEST_CLASS(TestPatientOverview)
#include "patientoverview.moc"
