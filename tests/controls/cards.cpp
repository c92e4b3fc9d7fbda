#include "controls/addresscards.h"
#include "controls/attatchmenttree.h"
#include "controls/popup.h"
#include "controls/versioninfo.h"
#include "tests/support/clinic/opencasebook.h"
#include "tests/support/run/run.h"

class TestCards : public QObject {
    Q_OBJECT

private slots:
    void aCardShowsItsPatientOnly()
    {
        OpenCaseBook book;
        QList<int> shown;
        SetShowPatientInformation([&](PatientID patient) { shown << patient.value; });
        TZVPatientAddressCard card;
        InitPatientCard(&card);
        QCOMPARE(card.GetPatientID(), PatientID(-1));
        TZVPatient karl = book.party.GetPatient();
        FillPatientCard(&card, karl);
        karl.name = "<b>another</b>";
        QCOMPARE(card.GetPatientName(), "Persson, Karl");
        QCOMPARE(card.GetCodeNumber(), "19510630-T055");
        QVERIFY(!card.GetMobile().isEmpty());
        card.show();
        auto *name = card.findChild<QAbstractButton *>("Name");
        QTest::keyClick(name, Qt::Key_Return);
        QCOMPARE(shown, QList<int>{516});

        // Nothing stays of him on the card of one who has neither phone nor address.
        TZVPatient child;
        child.patientID = PatientID(7);
        child.name = karl.name;
        child.birthDate = DateTime(QDate(2024, 6, 1));
        FillPatientCard(&card, child);
        QCOMPARE(card.findChild<QAbstractButton *>("Name")->text(), "<b>another</b>");
        QCOMPARE(card.GetCodeNumber(), "2024-06-01");
        QVERIFY(card.GetMobile().isEmpty() && card.GetValue("Address1").isEmpty());
        FillPatientCard(&card, TZVPatient());
        QVERIFY(card.GetPatientName().isEmpty());
        QCOMPARE(card.GetPatientID(), PatientID(-1));
        SetShowPatientInformation({});
    }

    void cardsAskHowAnItemLooks()
    {
        TZVAddressCard card;
        card.SetItems({"PatientGroup=A", "", "_Agreement=", "Status=open"});
        card.SetHideEmptyItems(true);
        card.SetOnCustomDrawItem([](AddressCardItem &item) { item.clickable = item.name == "Status"; });
        QStringList clicked;
        on(&card, &TZVCustomAddressCard::ItemClick, this, [&](const AddressCardItem &item) {
            clicked << item.name;
            card.SetValue("Status", "closed");          // the click's own line goes
        });
        card.findChild<QAbstractButton *>("Status")->click();
        QCOMPARE(clicked, QStringList{"Status"});
        QCOMPARE(card.findChild<QAbstractButton *>("Status")->text(), "closed");
        QVERIFY(!card.findChild<QLabel *>("_Agreement"));
    }

    void anOldVersionIsNotEdited()
    {
        OpenCaseBook book;
        Recordset versions({{"TmItemVersion", FieldType::Integer}, {"CreatedBy", FieldType::Integer}, {"Created", FieldType::DateTime},
                            {"Deleted", FieldType::Boolean}});
        for (int version : {1, 3, 2})
            versions.AddRow({version, 100012, QVariant::fromValue(Now()), version == 3});
        auto row = [&](int version) {
            Recordset one = versions;
            one.Locate("TmItemVersion", version);
            return one;
        };
        TfrmVersionInfo line;
        line.SetFieldNames("TmItemVersion", "CreatedBy", "Created");
        QVERIFY(line.CanEdit());                        // a new record
        line.OnNeedVersonRecord = [&] { return versions; };
        line.ShowVersion(row(2));
        QVERIFY(!line.CanEdit() && !line.IsDeleted());
        line.SetonVerChange([&](int version) { line.ShowVersion(row(version)); });
        line.show();
        auto *label = line.findChild<TZVDropFormLabel *>("lblVersion");
        QVERIFY(label->text().contains("2  Anna Berg  2024-06-15 08:05"));
        label->DropDown();
        auto *list = qobject_cast<QTreeWidget *>(label->GetPopUp()->GetContents());
        QCOMPARE(list->currentItem()->text(0), "2");
        QTest::keyClick(list, Qt::Key_Up);
        QTest::keyClick(list, Qt::Key_Return);
        QCOMPARE(line.GetVersion(), 3);
        QVERIFY(line.IsLatestVersion() && line.IsDeleted() && !line.CanEdit());
        line.SetViewState(vsEdit);
        label->DropDown();
        QVERIFY(!label->GetPopUp()->isVisible());
    }

    void linksStandBelowTheirCasebook()
    {
        OpenCaseBook book;
        TZVAttatchmentTree tree;
        auto add = [&](int caseBook, int row) { tree.AddLink({CaseBookID(caseBook), DataRowID(row), PatientID(516), miWarning, "Warning", {}}); };
        add(7, 1), add(7, 2), add(13, -1), add(7, 1), add(13, -1), add(7, 3);
        QCOMPARE(tree.GetNodeCount(), 5);
        QCOMPARE(tree.topLevelItem(0)->text(0), "Allmän");
        QCOMPARE(tree.GetNodeInfo(0).kind, TZVAttatchmentTree::CaseBookNode);
        QVERIFY(!tree.GetNodeInfo(0).isLink && !tree.GetNodeInfo(0).dataRowID);
        QCOMPARE(tree.GetNodeInfo(2).dataRowID, DataRowID(2));
        QVERIFY(tree.GetNodeInfo(4).isLink);            // the casebook itself
        for (int outside : {-1, 5})
            QCOMPARE(tree.GetNodeInfo(outside).kind, TZVAttatchmentTree::NoNode);
        QCOMPARE(tree.GetSelectedIndex(), -1);
        tree.topLevelItem(0)->child(1)->setSelected(true);
        QCOMPARE(tree.GetSelectedIndex(), 2);
        tree.DeleteNode(1);
        tree.DeleteNode(1);
        QCOMPARE(tree.GetNodeCount(), 3);
        tree.DeleteNode(1);
        QCOMPARE(tree.GetNodeCount(), 2);               // the casebook stays
        add(7, 1);
        tree.SetKeepCaseBooks(false);
        tree.DeleteNode(1);
        QCOMPARE(tree.GetNodeCount(), 1);
    }
};

TEST_CLASS(TestCards)
#include "cards.moc"
