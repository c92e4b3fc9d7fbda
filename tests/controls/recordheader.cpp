#include "controls/fields/monthcalendar.h"
#include "controls/recordheader.h"
#include "tests/support/clinic/opencasebook.h"
#include "tests/support/run/run.h"
#include "tests/support/window/window.h"

class TestRecordHeader : public QObject {
    Q_OBJECT

    static TZVfrmPopUp *Open(TfrmNotatInfo &header, const char *label)
    {
        auto *drop = header.findChild<TZVDropFormLabel *>(label);
        drop->DropDown();
        return drop->GetPopUp()->isVisible() ? drop->GetPopUp() : nullptr;
    }

private slots:
    void theUserGivesTheRecordAnotherDay()
    {
        OpenCaseBook book;
        book.clinic.Run("INSERT INTO WorkFor (UserID, UnitID, JournalTypeID, WorkForID) VALUES (12, 3, 7, 14)");       // Anna may write for Karin
        const DataRowID id = book.AddFinding("Hosta", DateTime(QDate(2024, 6, 14), QTime(9, 30)));
        TfrmNotatInfo header;
        header.SetParty(&book.party);
        int changes = 0, dates = 0;
        header.SetOnChange([&] { ++changes; });
        header.SetOnDateChange([&] { ++dates; });
        header.LoadFromRecordset(book.findings.GetDataRow(id));
        QVERIFY(header.isVisible());
        QVERIFY(!Open(header, "lblDate"));              // only while it is edited
        header.SetEditMode(true);

        TZVfrmPopUp *form = Open(header, "lblDate");
        QVERIFY(form && Trigger(*form, "btnOk"));
        QVERIFY(!header.GetChanged());                  // nothing was changed
        form = Open(header, "lblDate");
        QVERIFY(Type(*form, "edtDate", "-3") && Trigger(*form, "btnOk"));
        QCOMPARE(header.GetDataDate(), DateTime(QDate(2024, 6, 11)));
        QCOMPARE(header.GetLiableID(), book.session.user.userDataID);
        QVERIFY(header.GetChanged());
        QCOMPARE(changes, 1);
        QCOMPARE(dates, 1);

        form = Open(header, "lblLiable");
        auto *persons = form->findChild<QListWidget *>("lstWorkFor");
        persons->setCurrentItem(persons->findItems("Karin Ek", Qt::MatchStartsWith).value(0));
        QVERIFY(Trigger(*form, "chkUseTime") && Type(*form, "edtTime", "7:45") && Trigger(*form, "btnOk"));
        QCOMPARE(book.session.GetUser(header.GetLiableID()).name, "Karin Ek");
        QCOMPARE(header.GetDataDate(), DateTime(QDate(2024, 6, 11), QTime(7, 45)));
        header.LoadFromRecordset(book.findings.GetDataRow(id));
        QVERIFY(!header.GetChanged());
        QCOMPARE(header.GetDataDate(), DateTime(QDate(2024, 6, 14)));
    }

    void olderVersionsAreChosen()
    {
        OpenCaseBook book;
        const DataRowID id = book.AddFinding("Hosta", DateTime(QDate(2024, 6, 14)), true);
        book.ChangeFinding(id, "Torrhosta");
        TfrmNotatInfo header;
        header.SetParty(&book.party);
        header.LoadFromRecordset(book.findings.GetDataRow(id));
        QVERIFY(header.IsLatestVersion());
        int asked = 0;
        header.SetOnVersionChange([&] {
            if (asked++ == 0)
                throw Error("No connection");
            header.LoadFromRecordset(book.findings.GetDataRowVersion(id, header.GetVersion()));
        });
        auto choose = [&] {
            TZVfrmPopUp *form = Open(header, "lblVersion");
            auto *list = form->findChild<QTreeWidget *>();
            QCOMPARE(list->currentItem()->text(0), "2");
            QTest::keyClick(list, Qt::Key_Down);
            QTest::keyClick(list, Qt::Key_Return);
        };
        SetErrorHandler([](QObject *, std::exception_ptr) {});
        choose();
        QCOMPARE(header.GetVersion(), 2);               // the first version could not be shown
        choose();
        QCOMPARE(asked, 2);
        QCOMPARE(header.GetVersion(), 1);
        QVERIFY(!header.IsLatestVersion());
        QVERIFY(Open(header, "lblSign"));
        SetErrorHandler({});
    }
};

TEST_CLASS(TestRecordHeader)
#include "recordheader.moc"
