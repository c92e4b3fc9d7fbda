#include "controls/fields/monthcalendar.h"
#include "core/facade/statuscheck.h"
#include "core/session/ask.h"
#include "modules/measurements/statuscheck/status_edit.h"
#include "modules/measurements/statuscheck/status_overview.h"
#include "modules/measurements/statuscheck/status_table.h"
#include "server/numbers.h"
#include "tests/support/casebooks.h"
#include "tests/support/print/testprinter.h"
#include "tests/support/run/answers.h"
#include "tests/support/run/run.h"
#include "tests/support/window/cells.h"

namespace {
QString Items(TZVTreeList &grid)
{
    QStringList items;
    for (const TZVTreeListRow *row = grid.GetRow(0); row; row = row->GetNext())
        items << (row->GetTicked(3) ? "*" : "") + row->GetText(1);
    return items.join('|');
}

TfrmStatusTable *OpenTable(CaseBooks &desk)
{
    auto *const table = desk.Open<TfrmStatusTable>("miStatus;mcCustom1;vsCustom1:-1:");
    table->findChild<QListWidget *>("chkGrpTemplates")->item(0)->setCheckState(Qt::Checked);
    Trigger(*table, "btnUpdate");
    return table;
}
}

class TestStatusChecks : public QObject {
    Q_OBJECT

private slots:
    void initTestCase() { RegisterModuleDataClass<TZVStatusData>(); }

    void writtenAfterATemplate()
    {
        CaseBooks desk;
        TZVOpenModuleCommandList commands;
        desk.Show(516).FindModule(miStatus)->GetModuleCommands(ckCaseBook, CaseBookID(7), commands);
        commands.GetItem(3).command.SetModuleID(miStatus);
        auto *const edit = desk.Open<TfrmStatusEdit1>(commands.GetItem(3).command.GetText());
        TZVTreeList &grid = *edit->findChild<TZVTreeList *>("StatusGrid");
        QCOMPARE(Items(grid), "|||");
        QVERIFY(!Trigger(*edit, "btnSave") && Trigger(*edit, "btnDefault"));
        QCOMPARE(Items(grid), "Gott|*Ja||");
        QVERIFY(Enter(grid, 0, 1, "Dåligt") && Trigger(*edit, "btnDefault") && Enter(grid, 2, 1, "88"));
        QVERIFY(Items(grid).startsWith("*Dåligt|*Ja|"));
        QVERIFY(Trigger(*edit, "btnSave"));             // with the pulse still open in its cell
        QCOMPARE(desk.clinic.Value("SELECT COUNT(*) FROM StatusCheckItem WHERE DataRowID = (SELECT MAX(DataRowID) FROM StatusCheck) AND "
                                   "(ItemID = 16103 AND ItemValue = '88' OR Remark = 1)").toInt(), 3);
    }

    void aRowInWhichSomethingIsWrittenGetsNoDefault()
    {
        CaseBooks desk;
        auto *const edit = desk.Open<TfrmStatusEdit1>("miStatus;mcNew;vsNew:-1:");
        TZVTreeList &grid = *edit->findChild<TZVTreeList *>("StatusGrid");
        QVERIFY(Type(*edit, "cmbTemplateList", "Inskrivning"));
        edit->findChild<QComboBox *>("cmbTemplateList")->hidePopup();
        QVERIFY(Enter(grid, 0, 2, "Blek och trött") && grid.EditCell(grid.GetRow(1), 1));
        QTest::keyClicks(grid.SubTreeList->indexWidget(grid.SubTreeList->currentIndex()), "nx");       // meant "Nej"
        QVERIFY(Trigger(*edit, "btnDefault"));
        QCOMPARE(Items(grid), "|||");
        grid.CancelCell();
        QVERIFY(Trigger(*edit, "btnDefault"));
        QCOMPARE(Items(grid), "|*Ja||");

        // What the user has marked stays so, unless the answer that is a remark by itself is taken away.
        grid.GetRow(0)->SetTicked(3, true);
        QVERIFY(Enter(grid, 0, 1, "Påverkat") && Enter(grid, 1, 1, "Nej"));
        QCOMPARE(Items(grid), "*Påverkat|Nej||");
    }

    void savedOnceAfterAFailure()
    {
        CaseBooks desk;
        auto *const edit = desk.Open<TfrmStatusEdit1>("miStatus;mcNew;vsNew:-1:");
        TZVTreeList &grid = *edit->findChild<TZVTreeList *>("StatusGrid");
        QVERIFY(Type(*edit, "cmbTemplateList", "Inskrivning") && Trigger(*edit, "btnDefault"));
        grid.GetRow(0)->SetTicked(3, true);
        QVERIFY(Trigger(*edit, "btnDefault") && Enter(grid, 2, 1, "88"));
        QVERIFY(grid.GetRow(0)->GetTicked(3));
        const auto count = [&] { return desk.clinic.Value("SELECT COUNT(*) FROM StatusCheckItem").toInt(); };
        const int before = count();
        desk.clinic.Run("ALTER TABLE StatusCheckItem RENAME TO Away");
        QVERIFY_THROWS_EXCEPTION(std::exception, edit->Save());
        desk.clinic.Run("ALTER TABLE Away RENAME TO StatusCheckItem");
        QVERIFY(edit->Save());
        QCOMPARE(count(), before + 4);
        QCOMPARE(desk.clinic.Value("SELECT COUNT(*) FROM StatusCheckItem WHERE ItemValue = '88'").toInt(), 1);
    }

    void enterGoesToTheNextItem()
    {
        CaseBooks desk;
        auto *const edit = desk.Open<TfrmStatusEdit1>("miStatus;mcEdit;vsEdit:1602:");
        TZVTreeList &grid = *edit->findChild<TZVTreeList *>("StatusGrid");
        QVERIFY(Enter(grid, 2, 1, "91"));
        QTest::keyClick(grid.SubTreeList->indexWidget(grid.SubTreeList->currentIndex()), Qt::Key_Return);
        QTRY_COMPARE(grid.GetSelectedRow(), 3);
        QCOMPARE(Items(grid), "Gott|Nej|91|");
        grid.SetSelectedRow(1);
        QTest::keyClick(grid.SubTreeList, Qt::Key_Return);      // stays as it is
        QCOMPARE(grid.GetSelectedRow(), 2);
        grid.SetSelectedRow(0);
        for (const char *const choice : {"d", "j"}) {
            QTest::keyClicks(grid.SubTreeList, choice);
            QTest::keyClick(grid.SubTreeList->indexWidget(grid.SubTreeList->currentIndex()), Qt::Key_Return);
            QTRY_COMPARE(grid.GetSelectedRow(), *choice == 'd' ? 1 : 2);
        }
        QCOMPARE(Items(grid), "*Dåligt|*Ja|91|");
    }

    void dateThatIsNone()
    {
        CaseBooks desk;
        const Answers told;
        auto *const edit = desk.Open<TfrmStatusEdit1>("miStatus;mcNew;vsNew:-1:");
        TZVTreeList &grid = *edit->findChild<TZVTreeList *>("StatusGrid");
        const auto cell = [&] { return grid.SubTreeList->indexWidget(grid.SubTreeList->currentIndex()); };
        QVERIFY(Type(*edit, "cmbTemplateList", "Sårkontroll") && Enter(grid, 2, 1, "5/1"));
        QVERIFY_THROWS_EXCEPTION(std::exception, edit->Save());
        grid.CommitCell();
        QVERIFY(!cell() && !edit->Save());
        QCOMPARE(told.texts, QStringList("'5/1' is not a valid date"));
        QVERIFY(cell());                                // to be corrected
        QVERIFY(Enter(grid, 2, 1, "2027-01-05") && edit->Save());
        const QString item = "FROM StatusCheckItem WHERE ItemID = 16107 AND DataRowID = (SELECT MAX(DataRowID) FROM StatusCheck)";
        QCOMPARE(desk.clinic.Value("SELECT ItemValue " + item), "2027-01-05");

        // Nobody has to clear what was written before the item asked for a date.
        desk.clinic.Run("UPDATE StatusCheckItem SET ItemValue = 'vecka 2' WHERE ItemID = 16107");
        auto *const later =
            desk.Open<TfrmStatusEdit1>("miStatus;mcEdit;vsEdit:" + desk.clinic.Value("SELECT MAX(DataRowID) FROM StatusCheck").toString()
                                       + ":");
        QVERIFY(Type(*later, "memComment", "Torrt") && later->Save());
        QCOMPARE(desk.clinic.Value("SELECT MIN(ItemValue) " + item), "vecka 2");
    }

    // The template has changed since: the rule is that of the item, and a mark set by hand outlives a visit to the cell.
    void remarksOfAnOlderCheck()
    {
        CaseBooks desk;
        desk.clinic.Run("UPDATE StatusTemplateItem SET SortOrder = 9 WHERE TermID = 16101");
        auto *const edit = desk.Open<TfrmStatusEdit1>("miStatus;mcEdit;vsEdit:1602:");
        TZVTreeList &grid = *edit->findChild<TZVTreeList *>("StatusGrid");
        grid.GetRow(1)->SetTicked(3, true);
        QVERIFY(Enter(grid, 0, 1, "Dåligt") && Enter(grid, 1, 1, "Nej") && Enter(grid, 2, 1, "70"));
        QCOMPARE(Items(grid), "*Dåligt|*Nej|70|");
    }

    void table()
    {
        CaseBooks desk;
        TestPrinter printer;
        TfrmStatusTable *const frame = OpenTable(desk);
        const ValueTable &table = frame->StrGrid->Table();
        QCOMPARE(table.columns.size(), 2);
        QVERIFY(table.At(3, 1)->text == "82" && table.At(3, 1)->coversOthers && table.At(3, 0)->ofOtherCaseBook);
        frame->StrGrid->setCurrentIndex(frame->StrGrid->model()->index(3, 0));
        QVERIFY(!Trigger(*frame, "btnEdit") && !Trigger(*frame, "btnDelete") && frame->findChild<QAction *>("btnView")->isEnabled());
        QVERIFY(Type(*frame, "cmbView", "All registrations") && Trigger(*frame, "btnUpdate"));
        QCOMPARE(table.At(3, 1)->text + table.At(3, 2)->text, "7082");
        const Answers kept{mrCancel};
        frame->StrGrid->setCurrentIndex(frame->StrGrid->model()->index(3, 2));
        QVERIFY(Trigger(*frame, "btnDelete"));
        QVERIFY2(kept.texts.value(0).endsWith(table.rows[0].name), qPrintable(kept.texts.join('|')));
        TestPrinter::Confirm();
        frame->Print();
        QVERIFY2(printer.words.contains("*Fallrisk Ja Yr på morgonen") && printer.words.contains("Puls 76"), qPrintable(printer.text));

        // A day shows one check, never the place of one wound with the size of another; its paper has both.
        desk.clinic.Run("UPDATE StatusCheckItem SET ItemValue = '' WHERE ItemValue = '82'");
        desk.clinic.Run("UPDATE DataRow SET Private = 1 WHERE DataRowID = 1603");
        QVERIFY(Type(*frame, "cmbView", "One registration/date") && Trigger(*frame, "btnUpdate"));
        QVERIFY(table.At(3, 1)->text.isEmpty() && table.At(3, 1)->coversOthers);
        TestPrinter::Confirm();
        frame->Print();
        QVERIFY2(printer.words.contains("Puls 70") && printer.words.count("Private") == 1, qPrintable(printer.text));

        desk.clinic.Run("INSERT INTO StatusTemplateItem (TemplateID, SortOrder, TermID) VALUES (16001, 9, 16103)");        // the pulse again, after exercise
        desk.clinic.Run("INSERT INTO StatusCheckItem (DataRowID, Version, SortOrder, ItemID, ItemName, ItemValue) VALUES (1603, 1, 4, 16103, 'Puls', '130')");
        QVERIFY(Trigger(*frame, "btnUpdate"));
        QCOMPARE(table.At(3, 1)->text + ' ' + table.At(5, 1)->text, " 130");

        const Answers told;
        auto *const from = frame->findChild<TZVDropDownMonthCalendar *>("ZVDropDownFrom");
        from->SetDate(Today().AddDays(3));
        emit from->editingFinished();
        QTRY_COMPARE(told.texts, QStringList{"From date cant be set later then to date"});
    }

    void aCheckThatAColleagueHasCorrectedIsNotSignedUnreadInTheTable()
    {
        CaseBooks desk;
        TfrmStatusTable *const frame = OpenTable(desk);
        const auto choose = [&] {
            frame->StrGrid->setCurrentIndex(frame->StrGrid->model()->index(3, 1));
            return frame->StrGrid->Current()->record;
        };
        const DataRowID check = choose();
        const auto correct = [&](const QString &pulse) {
            auto [head, items] = Ask(&IStatusCheck::GetStatusCheck, check);
            items.Locate("ItemID", 16103);
            items.Set("ItemValue", pulse);
            items.Post();
            Ask(&IStatusCheck::SaveStatusCheck, head, items);
        };
        const auto signState = [&] { return desk.clinic.Value("SELECT SignState FROM DataRow WHERE DataRowID = ?", {check}).toInt(); };
        correct("98");
        frame->Refresh();
        QVERIFY(!Trigger(*frame, "btnSign"));
        choose();
        correct("99");
        QVERIFY(Trigger(*frame, "btnSign"));
        QCOMPARE(signState(), int(ssWaiting));
        QVERIFY(frame->StrGrid->Table().At(3, 1)->text == "99" && !Trigger(*frame, "btnSign"));        // it is read as it is now, and then signed
        choose();
        QVERIFY(Trigger(*frame, "btnSign"));
        QCOMPARE(signState(), int(ssSigned));

        choose();
        desk.clinic.Run("UPDATE DataRow SET Deleted = 1 WHERE DataRowID = ?", {check});
        for (int i = 0; i < 2; ++i) {
            frame->Refresh();                   // nor is the one that stands in its place
            QVERIFY(!Trigger(*frame, "btnSign"));
        }
    }

    void groupedAndPrinted()
    {
        CaseBooks desk;
        TestPrinter printer;
        desk.clinic.Run("UPDATE DataRowVersion SET DataDate = SUBSTR(DataDate, 1, 10) || 'T00:00:00.000'");        // the last check of a day stays the last one
        auto *const list = desk.Open<TfrmStatusOverView>("miStatus;mcOverView;-1:");
        TestPrinter::Confirm();
        list->Print();
        QVERIFY2(printer.words.contains("Puls 76") && printer.words.contains("Puls 82"), qPrintable(printer.text));
        list->TreeList->GetRow(2)->SetChecked(true);
        TestPrinter::Confirm();
        list->Print();
        QVERIFY2(printer.words.contains("*Fallrisk Ja Yr på morgonen") && !printer.words.contains("Puls 76"), qPrintable(printer.text));

        list->ZVSlidePanel->SetPanelState(spFixed);
        QVERIFY(Trigger(*list, "chkItemFilter") && Type(*list, "cmbTemplates", "Inskrivning"));
        list->findChild<TZVTreeList *>("tlItemFilter")->SetSelectedRow(0);
        QVERIFY(Trigger(*list, "btnUpdate"));
        QCOMPARE(list->TreeList->GetRow(0)->GetText(0), "Allmäntillstånd   Gott");
        QCOMPARE(list->TreeList->GetRowCount(), 4);
        QVERIFY(Trigger(*list, "chkShowNoValue") && Trigger(*list, "btnUpdate"));
        QCOMPARE(list->TreeList->GetRowCount(), 6);

        // An empty list would say that the patient had no such check.
        auto *const items = list->findChild<TZVTreeList *>("tlItemFilter");
        items->SetSelectedRow(items->FindRow(0, "Hjälpmedel"));
        QVERIFY(Trigger(*list, "btnUpdate"));
        const auto &whyEmpty = list->TreeList->SubTreeList->WhyEmpty;
        QVERIFY(!list->TreeList->GetRowCount() && whyEmpty && !whyEmpty().isEmpty());
        QVERIFY(Trigger(*list, "chkItemFilter") && Trigger(*list, "btnUpdate"));
        QVERIFY(list->TreeList->GetRowCount() && !whyEmpty);
    }

    void longTextsArePrintedWhole()
    {
        CaseBooks desk;
        const QString comment = QString("Yr och trött. ").repeated(300);       // over two pages
        desk.clinic.Run("UPDATE StatusCheckItem SET ItemValue = ?, Comment = ? WHERE DataRowID = 1603 AND SortOrder = 1",
                        {QString("Värde <b>; ").repeated(22), comment});
        desk.clinic.Run("UPDATE StatusCheck SET Comment = ? WHERE DataRowID = 1603", {comment});
        TestPrinter printer;
        auto *const list = desk.Open<TfrmStatusOverView>("miStatus;mcOverView;-1:");
        const auto prints = [&](TZVFrame &frame) {
            TestPrinter::Confirm();
            frame.Print();
            return QList{int(printer.words.count("Värde")), int(printer.words.count("trött"))};
        };
        QCOMPARE(prints(*list), (QList{22, 600}));
        list->TreeList->GetRow(2)->SetChecked(true);
        QCOMPARE(prints(*list), (QList{22, 600}));
        QCOMPARE(prints(*OpenTable(desk)), (QList{22, 600}));
    }

    void miniOfCaseBook23()
    {
        CaseBooks desk;
        const TZVOpenModuleCommand command(miStatus, mcMini, TZVModuleParamCommand("Mini-16001:2+Inskrivning#"));
        QCOMPARE(StatusMiniParams::Split("Mini-16001:2+Nr #1#0").caseBook, CaseBookID(230));
        auto *const older = desk.Open<TfrmStatusEdit1>("miStatus;mcEdit;vsEdit:1602:");         // its correction makes it no newer
        QVERIFY(Enter(*older->findChild<TZVTreeList *>("StatusGrid"), 2, 1, "91") && older->Save());
        const std::unique_ptr<QWidget> mini(desk.Show(516).FindModule(miStatus)->CreateModuleFrame(nullptr, command));
        mini->resize(401, 96);
        static_cast<TZVMiniFrame &>(*mini).LoadData();
        QCOMPARE(mini->windowTitle(), "Inskrivning Remarks only");
        QCOMPARE(mini->findChild<TZVMiniStringGrid *>()->GetText(1, 0), "*Fallrisk");
    }

    // In the emergency room the arrival is often written down after what followed, and the ordinary casebook knows no time.
    void theNewestCheckOfADayIsTheLastOne()
    {
        CaseBooks desk;
        const auto set = [&](int check, const char *time, bool withTime, const char *pulse) {
            desk.clinic.Run("UPDATE DataRowVersion SET DataDate = '2024-05-17T' || ?, UseTime = ?, Created = '2024-05-17T16:00:00.000' WHERE DataRowID = ?",
                            {time, withTime, check});
            desk.clinic.Run("UPDATE StatusCheckItem SET ItemValue = ? WHERE ItemID = 16103 AND DataRowID = ?", {pulse, check});
        };
        const auto shown = [&] {
            const std::unique_ptr<QWidget> mini(desk.Show(516).FindModule(miStatus)->CreateModuleFrame(
                nullptr, TZVOpenModuleCommand(miStatus, mcMini, TZVModuleParamCommand("Mini-16001:1+Inskrivning#"))));
            mini->resize(401, 96);
            static_cast<TZVMiniFrame &>(*mini).LoadData();
            TfrmStatusTable &table = *OpenTable(desk);
            const auto last = [&] { return table.StrGrid->Table().At(3, int(table.StrGrid->Table().columns.size()) - 1)->text; };
            const QString ofDay = last();
            Type(table, "cmbView", "All registrations");
            auto *const list = desk.Open<TfrmStatusOverView>("miStatus;mcOverView;-1:");
            list->TreeList->SetSelectedRow(list->TreeList->GetRowCount() - 1);
            Trigger(*list, "btnView");
            return QStringList{mini->findChild<TZVMiniStringGrid *>()->GetText(2, 2), ofDay, last(),
                               QString::number(desk.active->GetActiveFrame()->dataRowID.value)}.join('|');
        };
        set(1602, "15:00:00.000", true, "70");
        set(1603, "09:00:00.000", true, "130");
        QCOMPARE(shown(), "70|70|70|1602");
        set(1603, "00:00:00.000", false, "64");
        QCOMPARE(shown(), "64|64|64|1603");
    }

    void settingsOutliveAnotherCaseBook()
    {
        CaseBooks desk;
        desk.Show(516);
        TZVStatusSettingsFrame page(nullptr);
        page.show();
        page.LoadSettings();
        QVERIFY(Type(page, "cbxCaseBookNames", "Allmän"));
        page.findChild<QSpinBox *>("spStart")->setValue(24);
        page.findChild<QListWidget *>("GroupChkListBox")->item(0)->setCheckState(Qt::Checked);
        QVERIFY(Type(page, "cbxCaseBookNames", "Barn"));
        page.SaveSettings();
        auto *const table = desk.Open<TfrmStatusTable>("miStatus;mcCustom1;vsCustom1:-1:");
        QCOMPARE(table->findChild<TZVDropDownMonthCalendar *>("ZVDropDownFrom")->GetDate(), Today().AddMonths(-24));
        QCOMPARE(table->StrGrid->Table().rows.size(), 5);
    }
};

TEST_CLASS(TestStatusChecks)
#include "statuschecks.moc"
