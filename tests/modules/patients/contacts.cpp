#include "formats/messages/modulemessage.h"
#include "frames/contactlist.h"
#include "modules/patients/contact/contact_edit.h"
#include "modules/patients/contact/contact_overview.h"
#include "tests/support/casebooks.h"
#include "tests/support/print/testprinter.h"
#include "tests/support/refusals.h"
#include "tests/support/run/answers.h"
#include "tests/support/run/run.h"
#include "tests/support/window/window.h"
#include "tests/support/run/questions.h"

namespace {
const char overview[] = "miContact;mcOverView;-1:", newOne[] = "miContact;mcNew;vsNew:-1:";

QStringList Rows(const TZVTreeList &list, int column = 0)
{
    QStringList texts;
    for (int i = 0; i < list.GetRowCount(); ++i)
        texts << list.GetRow(i)->GetText(column);
    return texts;
}

void Choose(QWidget &window, const QString &type)
{
    TZVTreeList &list = *window.findChild<TZVTreeList *>("cxTLContacts");
    list.SetSelectedRow(list.FindRow(0, type));
}

void TellOfRecord(CaseBooks &desk)
{
    const TZVParty &party = *desk.active->GetParty();
    PostAppMessage({.number = amDataRowNew, .sender = miWarning, .party = party.Key(), .patient = party.GetPatient().patientID});
}

// Another module of the shown casebook has stored a record. Answers what the reminder does then; false when there is none.
bool SaveRecord(CaseBooks &desk, const std::function<void(QWidget &dialog)> &answer = {})
{
    desk.contactReminders = true;
    bool shown = false;
    QTimer reminder;
    QObject::connect(&reminder, &QTimer::timeout, &reminder, [&] {
        QWidget *const dialog = QApplication::activeModalWidget();
        if (!dialog || std::exchange(shown, true))
            return;
        answer ? answer(*dialog) : void(Trigger(*dialog, "btnCancel"));
    });
    reminder.start(1);
    TellOfRecord(desk);
    QTest::qWait(30);
    return shown;
}
}

class TestContacts : public QObject {
    Q_OBJECT

private slots:
    void initTestCase() { RegisterModuleDataClass<TZVKontaktData>(); }

    void favouritesStandFirst()
    {
        CaseBooks desk;
        desk.Show(4711, 23);
        auto *const list = desk.Open<TfrmKontaktOverView>(overview);
        QString announced;
        list->Events().SetOnNewWithData([&](TModuleID, const QString &text) { announced = text; });
        auto *edit = desk.Open<TfrmKontaktEdit>(newOne);
        const auto &types = *edit->findChild<TZvFrameContacts *>();
        QCOMPARE(Rows(*types.cxTLContacts).join('|'), "Favorites|Besök|All|Besök|Telefon|Brev");
        {
            Answers answers;
            QVERIFY(Type(*edit, "memComment", "Ringer i morgon") && !edit->Save());
            QCOMPARE(answers.texts, QStringList("No contact type is selected"));
        }
        Choose(*edit, "Telefon");
        QVERIFY(Trigger(*edit, "cbxRemember") && Trigger(*edit, "btnSign"));
        QTRY_COMPARE(Rows(*list->TreeList, 1).first(), "Telefon");
        QVERIFY(list->TreeList->GetRow(0)->GetText(0).endsWith("08:05"));           // this casebook counts the time
        const auto told = GetZRKModuleMessage(LoadXMLText(announced));
        QVERIFY(told.Header().Signed() && told.Module().Contact().Items(0).Comment() == "Ringer i morgon");
        QCOMPARE(desk.clinic.Value("SELECT COUNT(*) FROM Contact c JOIN DataRowVersion v ON v.DataRowID = c.DataRowID "
                                   "WHERE c.TermID = 1202 AND v.SignedBy = 100012").toInt(), 1);

        // The next one begins with it; who cancels that with the tick set wants no standard any more.
        edit = desk.Open<TfrmKontaktEdit>(newOne);
        QVERIFY(edit->findChild<TZvFrameContacts *>()->GetSelectedName() == "Telefon" && edit->HasUnsavedChanges());
        Answers answers{mrYes};
        QVERIFY(Trigger(*edit, "cbxRemember") && Trigger(*edit, "btnAvbryt"));
        QVERIFY(!TZVContactSettings::Load().defaultContact);
    }

    void aTypeThatIsNotOfferedAnyMoreStays()
    {
        CaseBooks desk;
        desk.clinic.Run("UPDATE TermUse SET Active = 0 WHERE TermID = 1203");
        desk.Show(4711);
        auto *const edit = desk.Open<TfrmKontaktEdit>("miContact;mcEdit;vsEdit:803:");
        QCOMPARE(Rows(*edit->findChild<TZVTreeList *>("cxTLContacts")).join('|'), "Brev|Besök|Telefon");
        QVERIFY(!edit->HasUnsavedChanges() && Type(*edit, "memComment", "Kallelse") && Trigger(*edit, "btnSave"));
        QCOMPARE(desk.clinic.Load(60, DataRowID(803)).Text("Name") + desk.clinic.Load(60, DataRowID(803)).Text("Comment"), "BrevKallelse");
    }

    void severalAreDeletedAndPrinted()
    {
        CaseBooks desk;
        desk.Show(4711);
        auto *const list = desk.Open<TfrmKontaktOverView>(overview);
        QCOMPARE(Rows(*list->TreeList, 1).join('|'), "Brev|Telefon|Besök");
        list->findChild<QRadioButton *>("rdoAscending")->click();
        QCOMPARE(Rows(*list->TreeList, 1).join('|'), "Besök|Telefon|Brev");
        QCOMPARE(list->TreeList->GetRow(1)->GetText(5), "Mamman ringer: febern är borta. Han går till skolan i morgon.");
        TestPrinter printer;
        TestPrinter::Confirm();
        list->Print();
        QVERIFY2(printer.text.contains("Hosta sedan") && printer.text.indexOf("Brev") > printer.text.indexOf("Hosta sedan"), qPrintable(printer.text));
        for (int i = 0; i < 3; ++i)
            list->TreeList->GetRow(i)->SetChecked(true);
        Answers answers{mrOk};
        QVERIFY(Trigger(*list, "btnDelete"));
        QCOMPARE(Questions(answers), QStringList("Do you want to delete 3 registrations?"));
        QCOMPARE(list->TreeList->GetRowCount(), 0);
    }

    void anotherRecordAsksForAContactOnce()
    {
        CaseBooks desk;
        desk.Show(516);
        QVERIFY(SaveRecord(desk));
        QVERIFY(!SaveRecord(desk));                     // the user has declined
        desk.active->GetParty()->SetDate(DateTime(QDate(2024, 6, 14)));
        PostAppMessage({.number = amDateChanged, .party = desk.active->GetParty()->Key()});
        QVERIFY(SaveRecord(desk, [](QWidget &dialog) {
            QVERIFY(!Trigger(dialog, "btnSave") && dialog.windowTitle() == "Contact, reminder   Persson, Karl");
            Choose(dialog, "Besök");
            QVERIFY(Type(dialog, "memComment", "Hosta"));
            Answers answers{mrNo};                      // Esc does not take it away
            QTest::keyClick(&dialog, Qt::Key_Escape);
            QCOMPARE(answers.texts.size(), 1);
            QVERIFY(dialog.isVisible() && Trigger(dialog, "btnSave"));
        }));
        QVERIFY(!SaveRecord(desk));
        QCOMPARE(desk.clinic.Value("SELECT Comment FROM Contact c JOIN DataRowVersion v ON v.DataRowID = c.DataRowID "
                                   "WHERE v.DataDate LIKE '2024-06-14%' AND v.SignedBy IS NULL").toString(), "Hosta");

        desk.Show(516);                                 // opened again: the server knows of it, but not of today's
        desk.active->GetParty()->SetDate(DateTime(QDate(2024, 6, 14)));
        QVERIFY(!SaveRecord(desk));
        desk.Show(514);
        TZVKontaktSettingsFrame page(nullptr);
        page.SetModuleID(miContact);
        page.LoadSettings();
        QVERIFY(Trigger(page, "chkContact"));
        page.SaveSettings();
        QVERIFY(!SaveRecord(desk));
        desk.Show(514, 23);                             // this casebook wants it from everybody
        QVERIFY(SaveRecord(desk));
    }

    // It has given way.
    void whoGoesOnWithTheNextRecordIsRemindedAfterIt()
    {
        CaseBooks desk;
        desk.Show(516);
        const auto goOn = [](QWidget &dialog) { static_cast<QDialog &>(dialog).done(mrRetry); };
        QVERIFY(SaveRecord(desk, goOn) && SaveRecord(desk, goOn));
        QString shown;
        AnswerDialog([&](QWidget &dialog) {
            shown = dialog.objectName();
            Trigger(dialog, "btnCancel");
        });
        QVERIFY(desk.active->CanCloseContainer());
        QCOMPARE(shown, "frmContactNew");
        QVERIFY(!SaveRecord(desk));
    }

    void aCasebookClosesWhenTheServerIsAway()
    {
        CaseBooks desk;
        desk.Show(516);
        QVERIFY(SaveRecord(desk, [](QWidget &dialog) { static_cast<QDialog &>(dialog).done(mrRetry); }));
        int errors = 0;
        SetErrorHandler([&](QObject *, std::exception_ptr) { ++errors; });
        const auto noMore = qScopeGuard([] { SetErrorHandler({}); });
        const BrokenLine line(1);
        QVERIFY(desk.active->CanCloseContainer());
        QCOMPARE(errors, 1);
    }

    void theReminderWaitsUntilOtherDialogsHaveClosed()
    {
        CaseBooks desk;
        desk.Show(516);
        {
            QDialog printer;
            QTimer::singleShot(0, &printer, [&] {
                TellOfRecord(desk);
                QTest::qWait(30);
                printer.accept();
            });
            printer.exec();
        }
        desk.contactReminders = true;
        QString shown;
        AnswerDialog([&](QWidget &dialog) {
            shown = dialog.objectName();
            Trigger(dialog, "btnCancel");
        });
        QTRY_COMPARE(shown, "frmContactNew");
        QVERIFY(!SaveRecord(desk));
    }

    // A secretary cannot sign for the doctor: the comment must not be lost.
    void aRefusedSignatureKeepsTheReminder()
    {
        CaseBooks desk({}, "siv");
        desk.Show(516);
        desk.active->GetParty()->workFor = desk.session.GetUser(UserDataID(100012));
        QStringList errors;
        SetErrorHandler([&](QObject *, std::exception_ptr error) {
            try { std::rethrow_exception(error); } catch (const FacadeError &refused) { errors << QString::number(refused.Number()); }
        });
        QVERIFY(SaveRecord(desk, [](QWidget &dialog) {
            Choose(dialog, "Telefon");
            QVERIFY(Type(dialog, "memComment", "Recept förnyat") && Trigger(dialog, "btnSign") && dialog.isVisible());
            QVERIFY(Trigger(dialog, "btnSave"));
        }));
        SetErrorHandler({});
        QCOMPARE(errors, QStringList("8"));
        QCOMPARE(desk.clinic.Value("SELECT COUNT(*) FROM Contact WHERE Comment = 'Recept förnyat'").toInt(), 1);
    }
};

TEST_CLASS(TestContacts)
#include "contacts.moc"
