#include "core/facade/address.h"
#include "frames/addresses/addressformlist.h"
#include "framework/customsettings.h"
#include "tests/support/clinic/sampleclinic.h"
#include "tests/support/refusals.h"
#include "tests/support/run/answers.h"
#include "tests/support/run/run.h"
#include "tests/support/window/window.h"

namespace {
QString Names(const TZVTreeList &list)
{
    QStringList names;
    for (int i = 0; i < list.GetRowCount(); ++i)
        names << QString(list.GetRow(i)->GetLevel(), '-') + list.GetRow(i)->GetText(0);
    return names.join('|');
}

// The address book as a user has it in front of him.
struct Book {
    SampleClinic clinic;
    SampleSession session;
    TZVAddressListFrame frame;

    explicit Book(const QString &login) : session(clinic, login)
    {
        frame.InitAddressList();
        frame.resize(900, 500);
        frame.show();
        QApplication::setActiveWindow(&frame);
        frame.GroupFrame->setFocus();
        QApplication::processEvents();
    }
    bool Drop(const QString &group)         // what is selected, as far as the group takes it
    {
        TZVCustomcxTreeList &list = *frame.TreeList->SubTreeList, &groups = *frame.GroupFrame->TreeList->SubTreeList;
        TZVTreeListRow *const target = frame.GroupFrame->TreeList->GetRow(frame.GroupFrame->TreeList->FindRow(0, group));
        bool allow = true, accept = false;
        emit list.StartDrag(allow);
        emit groups.DragOver(nullptr, target, accept);
        if (accept)
            emit groups.DragDrop(nullptr, target);
        return accept;
    }
};
}

class TestAddressList : public QObject {
    Q_OBJECT

private slots:
    void soundsAlike_data()
    {
        QTest::addColumn<QString>("text");
        QTest::addColumn<QString>("name");
        QTest::addColumn<bool>("alike");
        QTest::newRow("one letter") << "Smith" << "Smyth" << true;
        QTest::newRow("others") << "Jones" << "Smith" << false;
        QTest::newRow("shorter") << "Lab" << "Laboratory" << true;
        QTest::newRow("longer") << "Laboratory" << "Lab" << true;
        QTest::newRow("nothing alike") << "abc" << "xyz" << false;
        QTest::newRow("single letters") << "a" << "z" << true;
        QTest::newRow("blank text") << "  " << "Lab" << false;
        QTest::newRow("no name") << "Lab" << "" << false;
    }
    void soundsAlike()
    {
        QFETCH(QString, text);
        QFETCH(QString, name);
        QTEST(GuthMatch(text, name), "alike");
    }

    void searchesWhileTyping()
    {
        Book book("anna");
        const QString all = Names(*book.frame.TreeList);
        QVERIFY(all.startsWith("Apoteket Norr|"));
        QVERIFY(Type(book.frame, "edtSearch", "lab"));
        QCOMPARE(Names(*book.frame.TreeList), "");
        book.frame.ActionSOFullText->trigger();
        QCOMPARE(Names(*book.frame.TreeList), "North Lab|Old Lab|West Lab");
        QVERIFY(Type(book.frame, "edtSearch", "%"));
        QCOMPARE(Names(*book.frame.TreeList), all);
        book.frame.ActionGuthMatch->trigger();
        QVERIFY(Type(book.frame, "edtSearch", "Smith"));
        QCOMPARE(Names(*book.frame.TreeList), "Smyth");
        QVERIFY(!book.frame.GetSelectedAddressID());
    }

    void saysThatItCouldNotBeRead()
    {
        SetErrorHandler([](QObject *, std::exception_ptr) {});
        const auto end = qScopeGuard([] { SetErrorHandler({}); });
        Book book("anna");
        TZVTreeList &list = *book.frame.TreeList;
        const auto told = [&] { return Names(list) + (list.SubTreeList->WhyEmpty ? list.SubTreeList->WhyEmpty() : QString()); };
        const QString all = told();
        list.SelectFirstRow();
        std::optional<BrokenLine> line(1);
        book.frame.GroupFrame->SelectGroup(1);          // the former addresses do not stand in this group
        QCOMPARE(told(), "This could not be read.");
        QVERIFY(!book.frame.GetSelectedAddressID());
        TZVAddressListFrame opened;                     // while the server goes away
        line.emplace(4);                                // its groups are there
        opened.InitAddressList();
        QVERIFY(line->HasBroken() && opened.TreeList->SubTreeList->WhyEmpty);
        line.reset();
        book.frame.GroupFrame->SelectGroup(TZVAddressGroup::searchGroupID);
        QCOMPARE(told(), all);
    }

    void tabStopsOnceAtTheGroups()
    {
        Book book("anna");
        const auto tab = [](Qt::KeyboardModifiers shift = {}) {
            QTest::keyClick(QApplication::focusWidget(), shift ? Qt::Key_Backtab : Qt::Key_Tab, shift);
            return QApplication::focusWidget();
        };
        QLineEdit *const field = book.frame.findChild<QLineEdit *>("edtSearch");
        QCOMPARE(QApplication::focusWidget(), field);
        QCOMPARE(tab(), book.frame.TreeList->SubTreeList);
        QCOMPARE(tab(Qt::ShiftModifier), field);
        QTest::keyClick(field, Qt::Key_Down);
        QTest::keyClick(QApplication::focusWidget(), Qt::Key_Down);
        QCOMPARE(book.frame.GetGroupID(), 1);
        QCOMPARE(tab(), book.frame.TreeList->SubTreeList);
        QCOMPARE(tab(Qt::ShiftModifier), book.frame.GroupFrame->TreeList->SubTreeList);
        QTest::mouseClick(field, Qt::LeftButton);
        const QPoint group = book.frame.GroupFrame->TreeList->SubTreeList->viewport()->rect().topLeft() + QPoint(60, 4 * 24 - 12);
        QTest::mouseClick(book.frame.GroupFrame->TreeList->SubTreeList->viewport(), Qt::LeftButton, {}, group);
        QApplication::processEvents();
        QCOMPARE(QApplication::focusWidget(), book.frame.GroupFrame->TreeList->SubTreeList);
        QCOMPARE(book.frame.GetGroupID(), 1);
    }

    void personsStandBelowTheirAddress()
    {
        Book book("anna");
        QVERIFY(Type(book.frame, "edtSearch", "BVC N"));
        TZVTreeList &list = *book.frame.TreeList;
        list.SetSelectedRow(0);
        QTest::keyClick(list.SubTreeList, Qt::Key_Right);
        QCOMPARE(Names(list), "BVC Norr|-Bo Lind|-Eva Lund");
        QCOMPARE(book.frame.GetSelectedPersonID(), -1);
        list.SetSelectedRow(1);
        QCOMPARE(book.frame.GetSelectedAddressID(), AddressID(5));
        QCOMPARE(book.frame.GetSelectedPersonID(), 3);
        Answers answers{mrYes};
        book.frame.ActionDeleteAddress->trigger();
        QCOMPARE(answers.texts, QStringList("Do you want to delete the person: Bo Lind ?"));
        QCOMPARE(book.frame.GetSelectedAddressID(), AddressID(5));
        QCOMPARE(book.clinic.Value("SELECT COUNT(*) FROM AddressPerson WHERE AddressID = 5").toInt(), 1);
    }

    void addressesAreDraggedIntoOnesOwnGroups()
    {
        Book book("anna");
        Recordset group = CoAddress::CreateRemote("localhost")->GetGroups(book.session.ticket);
        group.Append();
        group.Set("GroupName", "Mina");
        group.Set("UserID", 12);
        group.Post();
        CoAddress::CreateRemote("localhost")->SaveGroup(book.session.ticket, group);
        book.frame.GroupFrame->LoadAllGroups();
        QVERIFY(book.frame.GroupFrame->SelectGroup(TZVAddressGroup::searchGroupID));
        book.frame.TreeList->SetSelectedRow(0);
        QTest::keyClick(book.frame.TreeList->SubTreeList, Qt::Key_Down, Qt::ShiftModifier);
        QTest::keyClick(book.frame.TreeList->SubTreeList, Qt::Key_Down, Qt::ShiftModifier);
        QVERIFY(!book.Drop("Laboratorier") && !book.Drop("Grannar") && !book.Drop("Anna Berg"));
        QVERIFY(book.Drop("Mina"));
        book.frame.GroupFrame->TreeList->SetSelectedRow(book.frame.GroupFrame->TreeList->FindRow(0, "Mina"));
        QCOMPARE(Names(*book.frame.TreeList), "Apoteket Norr|Apoteket Söder|Apoteksombudet");
        QVERIFY(!book.frame.ActionDeleteAddress->isEnabled());
        book.frame.TreeList->SetSelectedRow(1);
        Answers answers{mrYes};
        book.frame.ActionRemoveFromGroup->trigger();
        QCOMPARE(Names(*book.frame.TreeList), "Apoteket Norr|Apoteksombudet");
        book.frame.GroupFrame->TreeList->SetSelectedRow(book.frame.GroupFrame->TreeList->FindRow(0, "Laboratorier"));
        book.frame.TreeList->SetSelectedRow(0);
        QVERIFY(!book.frame.ActionRemoveFromGroup->isEnabled() && book.frame.ActionAddToGroup->isEnabled());
    }

    void remembersWhatTheUserWants()
    {
        SampleClinic clinic;
        SampleSession session(clinic);
        const TZVCustomSettings node(session.settings.get(), ModuleSettingsPath(miAddress));
        const auto lookAt = [](int group) {
            TZVAddressListFrame frame;
            frame.InitAddressList();
            const QString was = QString("%1 %2").arg(frame.GetGroupID()).arg(frame.GetSearchOptionIndex());
            frame.SetSearchOption(2);
            frame.GroupFrame->SelectGroup(group);
            return was;
        };
        QCOMPARE(lookAt(1), "-5 0");
        QCOMPARE(lookAt(1), "-5 0");
        node.Write(TZVAddressSettings{.savePosOnExit = true, .saveSearchOption = true});
        QCOMPARE(lookAt(1), "-5 0");
        QCOMPARE(lookAt(1), "1 2");
    }

    void anAddressIsChosen()
    {
        SampleClinic clinic;
        SampleSession session(clinic);
        TZVAddressFormList dialog;
        dialog.AddressFilter = {AddressID(5), AddressID(6)};
        AnswerDialog([](QWidget &window) { Trigger(window, "btnOK"); });
        QCOMPARE(dialog.ShowModal(), mrCancel);         // nothing was chosen
        AnswerDialog([](QWidget &window) {
            auto &list = *window.findChild<TZVAddressListFrame *>();
            QCOMPARE(Names(*list.TreeList), "BVC Norr|Norra skolan");
            QVERIFY(Trigger(window, "chkShowAll"));
            QVERIFY(list.TreeList->GetRowCount() > 10);
            QVERIFY(Type(window, "edtSearch", "BVC"));
            QTest::keyClick(window.findChild<QLineEdit *>("edtSearch"), Qt::Key_Return);        // goes to what was found
            QTest::keyClick(QApplication::focusWidget(), Qt::Key_Right);
            QTest::keyClick(QApplication::focusWidget(), Qt::Key_Down);
            QTest::keyClick(QApplication::focusWidget(), Qt::Key_Return);
        });
        QCOMPARE(dialog.ShowModal(), mrOk);
        QCOMPARE(dialog.GetAddressField(dialog.ChosenAddressID, "Name") + ", " + dialog.GetPersonField(dialog.ChosenPersonID, "Name"), "BVC Norr, Bo Lind");
        QCOMPARE(dialog.GetPersonField(-1, "Name"), "");
    }
};

TEST_CLASS(TestAddressList)
#include "addresslist.moc"
