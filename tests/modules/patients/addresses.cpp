#include "controls/previewslide.h"
#include "controls/richtext/richview.h"
#include "core/base/cpscrypto.h"
#include "frames/addresses/addresslist.h"
#include "framework/errors.h"
#include "modules/patients/address/address_data.h"
#include "modules/patients/address/address_overview.h"
#include "modules/patients/address/address_settings.h"
#include "tests/support/casebooks.h"
#include "tests/support/paintedtexts.h"
#include "tests/support/print/testprinter.h"
#include "tests/support/run/answers.h"
#include "tests/support/run/run.h"
#include "tests/support/window/window.h"

namespace {
struct MyWork : CaseBooks {
    TfrmAddressOverview *overview;
    TZVAddressListFrame *list;

    explicit MyWork(const QString &login = "anna") : CaseBooks({}, login)
    {
        Show(0, 0);
        overview = Open<TfrmAddressOverview>("miAddress;mcOverView;-1:");
        list = overview->findChild<TZVAddressListFrame *>();
    }
    void Choose(const char *name)
    {
        Type(*overview, "edtSearch", name);
        list->TreeList->SetSelectedRow(0);
        list->TreeList->setFocus();
        emit list->OnAddressSelected(list->GetSelectedAddressID(), list->GetSelectedPersonID());
    }
};
}

class TestAddresses : public QObject {
    Q_OBJECT

private slots:
    void initTestCase() { RegisterModuleDataClass<TZVAddressData>(); }

    void anAddressIsFoundChangedAndPrinted()
    {
        MyWork work;
        QVERIFY(!Trigger(*work.overview, "btnEdit") && !work.overview->CanPrint());
        work.Choose("City");
        work.overview->findChild<TZVPreViewButton *>()->SetMiniMized(false);
        const auto preview = [&] { return work.overview->findChild<TRichView *>()->toPlainText(); };
        QVERIFY2(preview().contains("Centralplan 1"), qPrintable(preview()));
        work.list->TreeList->FullExpand(work.list->TreeList->GetRow(0));
        work.list->TreeList->SetSelectedRow(1);
        TestPrinter printer;
        TestPrinter::Confirm();
        work.overview->Print();
        QVERIFY2(printer.text.contains("Centralplan 1") && printer.text.contains("Jane Smyth"), qPrintable(printer.text));

        QTest::keyClick(work.list->TreeList->SubTreeList, Qt::Key_Return);
        QApplication::processEvents();
        auto *const edit = qobject_cast<TfrmAddressEdit *>(work.active->GetActiveFrame());
        QVERIFY(edit && edit->windowTitle() == "Edit address" && edit->helpContext == 111016);
        edit->findChild<QTabWidget *>()->setCurrentIndex(0);
        QVERIFY(!Trigger(*edit, "btnSave") && Type(*edit, "edtAddress1", "Centralplan 12") && Trigger(*edit, "btnSave"));
        QTRY_COMPARE(work.active->GetActiveFrame(), static_cast<TZVFrame *>(work.overview));
        QTRY_VERIFY2(preview().contains("Centralplan 12"), qPrintable(preview()));
    }

    void theLastWordsOfANameAreRead()
    {
        MyWork work;
        work.window.resize(700, 700);
        work.clinic.Run("UPDATE Address SET Name = 'City Clinic universitetssjukhuset, ögonmottagningen' WHERE AddressID = 1");
        work.list->RefreshList();
        Type(*work.overview, "edtSearch", "City");
        QWidget &found = *work.list->TreeList->SubTreeList->viewport();
        QTRY_VERIFY2(PaintedTexts(found).texts.join(' ').contains("ögonmottagningen"), qPrintable(PaintedTexts(found).texts.join('|')));
    }

    void aNewAddressComesIntoTheGroupInFront()
    {
        MyWork work("nils");
        work.list->GroupFrame->SelectGroup(2);
        QVERIFY(Trigger(*work.overview, "btnNew"));
        QApplication::processEvents();
        auto *const edit = qobject_cast<TfrmAddressEdit *>(work.active->GetActiveFrame());
        QWidget &page = *edit->findChild<QTabWidget *>()->currentWidget();
        QVERIFY(Type(page, "edtName", "Nya grannen") && edit->Save());
        QVERIFY(Type(page, "edtName", "Nya grannen AB") && Trigger(*edit, "btnSave"));
        const auto selected = [&] { return work.list->TreeList->GetFocusedRow() ? work.list->TreeList->GetFocusedRow()->GetText(0) : QString(); };
        QTRY_COMPARE(selected(), "Nya grannen AB");
        QCOMPARE(work.clinic.Value("SELECT COUNT(*) FROM Address WHERE Name LIKE 'Nya%'").toInt(), 1);
    }

    void groupsAreMadeInTheSettings()
    {
        MyWork work("nils");
        work.list->GroupFrame->SelectGroup(2);
        TZVAddressSettingsFrame page(nullptr);
        page.SetModuleID(miAddress);
        page.LoadSettings();
        auto &groups = *page.findChild<TZVAddressGroup *>();
        const auto name = [](const QString &text) {
            AnswerDialog([text](QWidget &dialog) {
                qobject_cast<QInputDialog *>(&dialog)->setTextValue(text);
                static_cast<QDialog &>(dialog).accept();
            });
        };
        groups.TreeList->SetSelectedRow(groups.TreeList->FindRow(0, "Nils Dahl"));
        QVERIFY(!Trigger(page, "btnEdit"));
        name("Mina");
        QVERIFY(Trigger(page, "btnNew"));
        QCOMPARE(work.clinic.Value("SELECT UserID FROM AddressGroup WHERE GroupName = 'Mina'").toInt(), 16);
        groups.TreeList->SetSelectedRow(groups.TreeList->FindRow(0, "Mina"));
        name("Mina egna");
        QVERIFY(Trigger(page, "btnEdit"));
        QCOMPARE(groups.GetFocusedNode()->GetText(0), "Mina egna");
        QTRY_VERIFY(work.list->GroupFrame->TreeList->FindRow(0, "Mina egna") >= 0);
        QCOMPARE(work.list->GetGroupID(), 2);
        Answers answers{mrYes, mrOk, mrYes};
        QVERIFY(Trigger(page, "btnDelete"));
        groups.SelectGroup(2);
        QVERIFY(Trigger(page, "btnDelete"));
        QCOMPARE(answers.texts, QStringList({"Do you want to delete group: Mina egna ?", "Do you want to delete group: Grannar ?"}));
    }

    // The link tells who asks, and only the service can read it.
    void addressesAreDownloadedInTheBrowser()
    {
        MyWork work;
        QString command;
        work.overview->owner.executeCommand = [&](QObject *, const QString &text) { command = text; };
        QVERIFY(Trigger(*work.overview, "mnuDownload"));
        const QString url = TZVOpenModuleCommand(command).param.params.GetValue("url");
        const QByteArray token = CPSEncryptText("<Info><UnitId>0000000000031</UnitId><UserId>12</UserId><UserIdType>docId</UserIdType></Info>",
                                                work.clinic.Value("SELECT AuthentTicket FROM Unit WHERE UnitID = 3").toByteArray());
        QVERIFY2(url.startsWith("https://adresser.example/hamta?UnitId=0000000000031&Info=")
                 && url.endsWith("&Client=ZRK&DecryptMethod=Ticket"), qPrintable(url));
        QCOMPARE(QByteArray::fromPercentEncoding(url.section("&Info=", 1).section('&', 0, 0).toLatin1()), token);

        QTemporaryDir folder;
        work.session.logCommands = true;
        WriteDebugLog(folder.filePath("log.txt"), command, false);
        QFile log(folder.filePath("log.txt"));
        QVERIFY(log.open(QIODevice::ReadOnly));
        const QString logged = QString::fromUtf8(log.readAll());
        QVERIFY2(logged.contains("adresser") && !logged.contains(QString::fromLatin1(token.left(20)))
                 && !logged.contains(url.section("&Info=", 1).left(20)), qPrintable(logged));

        MyWork south("bo");
        Answers answers;
        south.clinic.Run("UPDATE Unit SET AuthentTicket = NULL WHERE UnitID = 3");
        QVERIFY(Trigger(*south.overview, "mnuDownload"));
        QCOMPARE(answers.texts, QStringList("No authentication ticket is available, action will be aborted"));
    }
};

TEST_CLASS(TestAddresses)
#include "addresses.moc"
