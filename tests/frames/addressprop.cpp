#include "core/facade/address.h"
#include "frames/addresses/addressformlist.h"
#include "frames/addresses/addressprop.h"
#include "tests/support/clinic/sampleclinic.h"
#include "tests/support/run/answers.h"
#include "tests/support/run/run.h"
#include "tests/support/window/window.h"

namespace {
struct Editor {
    SampleClinic clinic;
    SampleSession session;
    TZVAddressPropFrame frame;

    explicit Editor(const QString &login, int address = 0, int group = -1) : session(clinic, login)
    {
        frame.addressID = AddressID(address);
        frame.groupID = group;
        frame.LoadAddress();
        frame.show();
        QApplication::setActiveWindow(&frame);
    }
    QWidget &Page(int page)
    {
        auto &pages = *frame.findChild<QTabWidget *>();
        pages.setCurrentIndex(page);
        return *pages.widget(page);
    }
    bool Tick(const char *list, const QString &text, bool on)
    {
        QListWidgetItem *const item = frame.findChild<QListWidget *>(list)->findItems(text, Qt::MatchExactly).value(0);
        if (item)
            item->setCheckState(on ? Qt::Checked : Qt::Unchecked);
        return item;
    }
    QString Row(const char *select) { return clinic.Value(select).toString(); }
};
}

class TestAddressProp : public QObject {
    Q_OBJECT

private slots:
    void aDoubleAndAUsedIdentityAreNoticed()
    {
        Editor editor("nils", 0, 2);
        {
            Answers answers;
            QVERIFY(!editor.frame.SaveAddressData());
            QCOMPARE(answers.texts, QStringList("Addressname is missing"));
        }
        QWidget &page = editor.Page(0);
        QVERIFY(Type(page, "edtName", "North Lab") && Type(page, "edtEID", "ZRK-2"));
        QString similar;
        for (const char *answer : {"btnNo", "btnYes"}) {
            AnswerDialog([&, answer](QWidget &dialog) {
                similar = dialog.findChild<TZVTreeList *>()->GetRow(0)->GetText(1);
                Trigger(dialog, answer);
            });
            Answers answers;
            QVERIFY(!editor.frame.SaveAddressData());
            QCOMPARE(answers.texts.join('|'), answer == QByteArray("btnNo") ? "" : "Incorrect EID. Stated EID already exits.");
            QCOMPARE(similar, "Norra vägen 20");
        }
        QVERIFY(page.findChild<QLineEdit *>("edtName")->text() == "North Lab" && editor.frame.focusWidget() == page.findChild<QWidget *>("edtEID"));
        QVERIFY(Type(page, "edtEID", "") && Type(page, "edtZipCode", "111 11"));
        QTest::keyClick(page.findChild<QWidget *>("edtZipCode"), Qt::Key_Return);
        QTRY_COMPARE(page.findChild<QLineEdit *>("edtDistrict")->text(), "Centrum");
        AnswerDialog([](QWidget &dialog) { Trigger(dialog, "btnYes"); });
        const AddressID id = editor.frame.SaveAddressData();
        QVERIFY(id);
        QCOMPARE(editor.clinic.Value("SELECT City FROM Address WHERE AddressID = ? AND EID IS NULL AND Active = 1", {id}).toString(), "Norrstad");
        QCOMPARE(editor.clinic.Value("SELECT COUNT(*) FROM AddressGroupMember WHERE AddrGrpID = 2 AND AddressID = ?", {id}).toInt(), 1);
    }

    // The address is stored, its persons are not: the next try must not make a second address.
    void whatIsStoredIsNotStoredTwice()
    {
        Editor editor("anna");
        QVERIFY(Type(editor.Page(0), "edtName", "Ny klinik"));
        QWidget &persons = editor.Page(1);
        QVERIFY(Trigger(persons, "btnNew"));
        {
            Answers answers;
            QVERIFY(!editor.frame.SaveAddressData());
            QCOMPARE(answers.texts, QStringList("Name of person is missing"));
        }
        QVERIFY(Type(persons, "edtName", "Kim Berg"));
        editor.clinic.Run("ALTER TABLE AddressPerson RENAME TO Away");
        QVERIFY_THROWS_EXCEPTION(FacadeError, editor.frame.SaveAddressData());
        editor.clinic.Run("ALTER TABLE Away RENAME TO AddressPerson");
        const AddressID id = editor.frame.SaveAddressData();
        QVERIFY(id && editor.frame.SaveAddressData() == id);
        QCOMPARE(editor.Row("SELECT COUNT(*) FROM Address WHERE Name = 'Ny klinik'"), "1");
        QCOMPARE(editor.clinic.Value("SELECT Name FROM AddressPerson WHERE Active = 1 AND AddressID = ?", {id}).toString(), "Kim Berg");
        QCOMPARE(editor.Row("SELECT COUNT(*) FROM AddressPerson WHERE Name = 'Kim Berg'"), "1");

        // Nor is this street put into the town to which a colleague has moved it since.
        editor.clinic.Run("UPDATE Address SET City = 'Söderby', RowVersion = RowVersion + 1 WHERE AddressID = ?", {id});
        QVERIFY(Type(editor.Page(0), "edtAddress1", "Storgatan 1"));
        QVERIFY_THROWS_EXCEPTION(FacadeError, editor.frame.SaveAddressData());
    }

    // A colleague gives the place to somebody else, who would get the phone that is typed here.
    void noPersonGetsThePhoneOfAnother()
    {
        Editor editor("anna", 1);
        QVERIFY(Type(editor.Page(0), "edtAddress2", "Hus B") && Type(editor.Page(1), "edtMobilePhone", "070-1"));
        editor.clinic.Run("UPDATE AddressPerson SET Name = 'Per Lund' WHERE AddressID = 1");
        QVERIFY_THROWS_EXCEPTION(FacadeError, editor.frame.SaveAddressData());
        QCOMPARE(editor.Row("SELECT COUNT(*) FROM Address a JOIN AddressPerson p ON p.AddressID = a.AddressID WHERE a.Address2 = 'Hus B' OR p.MobilePhone = '070-1'"), "0");
        editor.frame.LoadAddress();
        QVERIFY(Type(editor.Page(1), "edtMobilePhone", "070-1") && editor.frame.SaveAddressData());
    }

    void messagesAndUsesAreForAdministrators()
    {
        Editor editor("nils", 2);
        editor.Page(3);
        const auto receipt = [&] { return editor.Row("SELECT ReceiptWanted FROM AddressMessageType WHERE AddressID = 2 AND MsgType = 'ZRKDocument'"); };
        QVERIFY(editor.Tick("lstMessageTypes", "ZRKDocument", true) && Trigger(editor.frame, "chkReceipt"));
        QVERIFY(editor.Tick("lstUsages", "Laboratory", false) && editor.Tick("lstUsages", "Debtor", true));
        editor.clinic.Run("INSERT INTO AddressUsage (AddressID, AddressUsageID) VALUES (2, 7)");          // a colleague's
        editor.clinic.Run("DELETE FROM AddressMessageType WHERE AddressID = 2 AND MsgType <> 'ZRKDocument'");
        QCOMPARE(editor.frame.SaveAddressData(), AddressID(2));
        QCOMPARE(receipt(), "1");
        QCOMPARE(editor.Row("SELECT GROUP_CONCAT(AddressUsageID) FROM (SELECT AddressUsageID FROM AddressUsage WHERE AddressID = 2 ORDER BY 1)"), "6,7");
        QCOMPARE(editor.Row("SELECT COUNT(*) FROM AddressMessageType WHERE AddressID = 2"), "1");
        QVERIFY(editor.Tick("lstMessageTypes", "ZRKDocument", false));
        QVERIFY(!Trigger(editor.frame, "chkReceipt"));
        QCOMPARE(editor.frame.SaveAddressData(), AddressID(2));
        QCOMPARE(receipt(), "");

        Editor user("anna", 2);
        QVERIFY(!user.frame.findChild<QTabWidget *>()->isTabVisible(3));
        QVERIFY(!Type(user.Page(0), "edtEID", "X"));
        QVERIFY(!user.Page(2).findChild<QWidget *>("cmbUserCodeSysID")->isEnabled());
    }

    void codesAreStoredWithTheAddress()
    {
        Editor editor("anna", 5);
        auto &codes = *editor.Page(2).findChild<QTableWidget *>("sgCodes");
        codes.item(0, 1)->setText("K 17");
        QCOMPARE(editor.frame.SaveAddressData(), AddressID(5));
        QCOMPARE(editor.frame.SaveAddressData(), AddressID(5));
        QCOMPARE(editor.Row("SELECT Code FROM Code WHERE OwnerKind = 'A' AND OwnerID = 5"), "K 17");
    }

    void aMissingAddressIsNotShown()
    {
        SampleClinic clinic;
        SampleSession session(clinic);
        Answers answers;
        QVERIFY(!TZVAddressFormEdit(nullptr, AddressID(4444)).InitDialog());
        QCOMPARE(answers.texts, QStringList("Cannot find selected address"));
    }
};

TEST_CLASS(TestAddressProp)
#include "addressprop.moc"
