#include "controls/lists/minigrids.h"
#include "controls/richtext/richpreview.h"
#include "controls/secondclick.h"
#include "formats/messages/zrkmessage.h"
#include "modules/lab/lab_mini.h"
#include "modules/lab/lab_settings.h"
#include "modules/lab/order/order_edit.h"
#include "modules/lab/order/order_overview.h"
#include "tests/support/labdesk.h"
#include "tests/support/messagefolders.h"
#include "tests/support/paintedtexts.h"
#include "tests/support/print/testprinter.h"
#include "tests/support/run/run.h"
#include "tests/support/run/questions.h"

using namespace lab;

namespace {
enum { tabAnalyses, tabInfo, tabAnamnesis, tabCopyTo };

TfrmLabOrderEdit &NewOrder(CaseBooks &desk)
{
    return *desk.Open<TfrmLabOrderEdit>("miLab;mcNew;vsNew:-1:");
}

TfrmLabOrderEdit &EditOrder(CaseBooks &desk, DataRowID id)
{
    return *desk.Open<TfrmLabOrderEdit>(QString("miLab;mcEdit;vsEdit:%1:").arg(id.value));
}

bool Add(QWidget &edit, const QStringList &analyses)
{
    TZVTreeList &offered = List(edit, "dbgAnalysis");
    return std::ranges::all_of(analyses, [&](const QString &name) {
        offered.SetSelectedRow(offered.FindRow(0, name));
        return offered.FindRow(0, name) >= 0 && Trigger(edit, "btnAddAna");
    });
}

bool Remove(QWidget &edit, const QString &analysis)
{
    TZVTreeList &selected = List(edit, "cxTlOrderItem");
    selected.SetSelectedRow(selected.FindRow(1, analysis));
    return Trigger(edit, "btnRemoveAna");
}

QStringList Selected(QWidget &edit) { return Lines(List(edit, "cxTlOrderItem"), {1}); }
QTabWidget &Tabs(QWidget &edit) { return *edit.findChild<QTabWidget *>("pgcOrder"); }
QString Label(QWidget &frame, const char *name) { return frame.findChild<QLabel *>(name)->text(); }
TZVLabData &Module(CaseBooks &desk) { return static_cast<TZVLabData &>(*desk.active->FindModule(miLab)); }
int Messages(CaseBooks &desk) { return desk.clinic.Value("SELECT COUNT(*) FROM MessageOut WHERE MsgType = 'ZRKLabOrder' AND AckRecv IS NULL").toInt(); }

QString Preview(CaseBooks &desk, DataRowID id)
{
    TfrmDataRowPreViewRich preview;
    Module(desk).FillPreview(preview, id);
    return preview.RichView1->toPlainText().simplified();
}

QStringList MiniLines(CaseBooks &desk, const QString &command)
{
    const std::unique_ptr<QWidget> mini(Module(desk).CreateModuleFrame(nullptr, TZVOpenModuleCommand(command)));
    mini->resize(300, 100);
    static_cast<TZVMiniFrame &>(*mini).LoadData();
    auto *const grid = mini->findChild<TZVMiniStringGrid *>();
    QStringList lines;
    for (int row = 0; row < grid->GetRowCount(); ++row)
        lines << (grid->GetCell(0, row)->GetText() + ' ' + grid->GetCell(1, row)->GetText() + ' ' + grid->GetCell(2, row)->GetText()).simplified();
    return lines;
}
}

class TestLabOrders : public QObject {
    Q_OBJECT

private slots:
    void initTestCase() { RegisterModuleDataClass<TZVLabData>(); }

    void findsAnalysesOfTheLaboratory()
    {
        CaseBooks desk;
        desk.clinic.Run("INSERT INTO LabAnalysis (CatID, Analysis, ResultOnly) VALUES (1, 'Anti-C', 0), (1, 'Anti-c', 0)");
        auto &edit = NewOrder(desk);
        const auto *const labs = edit.findChild<QComboBox *>("cmbLab");
        QCOMPARE(QStringList({labs->itemText(0), labs->itemText(1), labs->itemText(2), labs->itemText(3)}),
                 QStringList({"North Lab - Clinical", "North Lab - Micro", "West Lab", ""}));
        const auto offered = [&] { return Lines(List(edit, "dbgAnalysis"), {0}).join(';'); };
        for (const auto &[text, found] : {std::pair("gluc", "fP-Glucose;P-Glucose"), {"o'b", ""}, {"eGFR", ""}, {"%", ""}}) {
            QVERIFY(Type(edit, "edtFind", text));
            QCOMPARE(offered(), found);
        }
        QVERIFY(!Trigger(edit, "btnAddAna"));
        for (const auto &[text, selected] : {std::pair("gluc", "fP-Glucose"), {"p-glu", "P-Glucose"}, {"P-Glucose", "P-Glucose"},
                                           {"Anti-C", "Anti-C"}, {"Anti-c", "Anti-c"}}) {
            QVERIFY(Type(edit, "edtFind", text));
            QCOMPARE(List(edit, "dbgAnalysis").GetFocusedRow()->GetText(0), selected);
        }
        QVERIFY(Type(edit, "edtFind", "calc"));
        QTRY_COMPARE(Label(edit, "lblCode"), "4004");       // its name has a comma
        QVERIFY(Type(edit, "edtFind", "") && Type(edit, "cmbSelCategory", "Hematologi"));
        QCOMPARE(offered(), "B-Hb");
        QVERIFY(Type(edit, "cmbSelCategory", "Klinisk kemi") && Type(edit, "cmbSelSpeci", "Urin"));
        QCOMPARE(offered(), "U-Sticka");
        edit.findChild<QTabWidget *>("pgcAnaCat")->setCurrentIndex(1);
        QVERIFY(Trigger(edit, "btnAddAna"));
        QCOMPARE(Selected(edit), QStringList({"P-Glucose", "U-Sticka"}));
    }

    void analysesThatBeginAlikeAreToldApart()
    {
        CaseBooks desk;
        desk.window.resize(800, 700);               // beside the navigator, on a small screen
        const QString peanut = "S-Allergenspecifika IgE-antikroppar mot jordnöt";
        desk.clinic.Run("UPDATE LabAnalysis SET Analysis = ? WHERE Analysis = 'B-Hb'", {peanut});
        TfrmLabOrderEdit &edit = NewOrder(desk);
        QVERIFY(Add(edit, {peanut}));
        for (const char *const list : {"dbgAnalysis", "cxTlOrderItem"}) {
            QWidget &rows = *List(edit, list).SubTreeList->viewport();
            QTRY_VERIFY2(PaintedTexts(rows).texts.join(' ').contains("jordnöt"), qPrintable(PaintedTexts(rows).texts.join('|')));
        }
    }

    void laboratoriesOfOneNameAreToldApart()
    {
        CaseBooks desk;
        desk.clinic.Run("UPDATE Address SET Name = 'Kemlab' WHERE AddressID IN (2, 3)");
        const auto *const labs = NewOrder(desk).findChild<QComboBox *>("cmbLab");
        QCOMPARE(labs->itemText(0) + '|' + labs->itemText(2), "Kemlab, Norra vägen 20, Norrstad - Clinical|Kemlab, Västra allén 6, Västerby");
    }

    void aSecondEnterDoesNotOrderItTwice()
    {
        const SecondClickGuard guard;
        CaseBooks desk;
        auto &edit = NewOrder(desk);
        QVERIFY(Type(edit, "edtFind", "p-glu") && QTest::qWaitForWindowActive(edit.window()));
        edit.findChild<QWidget *>("edtFind")->setFocus();
        const auto enter = [&](int pause) {
            QTest::qWait(pause);
            for (const auto kind : {QEvent::KeyPress, QEvent::KeyRelease})
                qt_handleKeyEvent(edit.window()->windowHandle(), kind, Qt::Key_Return, {}, "\r");
            QApplication::processEvents();
            return Selected(edit).size();
        };
        QCOMPARE(enter(0), 1);
        QCOMPARE(enter(100), 1);
        QCOMPARE(enter(700), 2);            // two samples are wanted
    }

    // The second name is mistyped, or was not confirmed.
    void anAnalysisThatWasSearchedForIsNotMissingUnheard()
    {
        const QString question = "Nothing was chosen in the search.\r\nDo you want to save all the same?";
        CaseBooks desk;
        DataRowID order = Newest(desk);
        auto &edit = NewOrder(desk);
        for (const char *const typed : {"hb\n", "kraet\n", "krea"})
            QVERIFY(Type(edit, "edtFind", typed));
        for (const char *const button : {"btnSave", "btnSign"}) {
            const Answers no{mrNo};
            QVERIFY(Trigger(edit, button));
            QCOMPARE(no.texts, QStringList(question));
            QCOMPARE(Newest(desk), order);
        }
        QVERIFY(Type(edit, "edtFind", "krea\n") && Trigger(edit, "cbSend"));
        const Answers none;
        QVERIFY(Trigger(edit, "btnSave"));
        QCOMPARE(none.texts, QStringList());
        order = Newest(desk);
        QCOMPARE(Order(order).analyses.size(), 2u);

        auto &stored = EditOrder(desk, order);              // which no save would sign
        QVERIFY(Type(stored, "edtFind", "gluc"));
        const Answers no{mrNo};
        QVERIFY(Trigger(stored, "btnSign"));
        QCOMPARE(no.texts, QStringList(question));
        QVERIFY(!Order(order).signedBy);
    }

    void whoComesBackToTheOrderSearchesAnew()
    {
        CaseBooks desk;
        auto &edit = NewOrder(desk);
        QVERIFY(QTest::qWaitForWindowActive(edit.window()) && Type(edit, "edtFind", "hb\n"));
        auto *const other = desk.Open<TZVFrame>("miLab;mcOverView;-1:");
        QVERIFY(other && other != &edit);
        other->setFocus();
        other->CloseFrame();
        QVERIFY(edit.findChild<QLineEdit *>("edtFind")->hasFocus());
        QTest::keyClicks(QApplication::focusWidget(), "krea");
        QTest::keyClick(QApplication::focusWidget(), Qt::Key_Return);
        QCOMPARE(Selected(edit), QStringList({"B-Hb", "P-Kreatinin"}));
        // What he has half typed he finishes, also when he clicks there.
        auto *const find = edit.findChild<QLineEdit *>("edtFind");
        QTest::keyClicks(find, "glu");
        edit.findChild<QWidget *>("btnAddAna")->setFocus();
        QTest::mouseClick(find, Qt::LeftButton, {}, {find->width() - 5, find->height() / 2});
        QTest::keyClicks(find, "c");
        QCOMPARE(find->text(), "gluc");
    }

    void goesToTheLaboratoryThatIsShown()
    {
        CaseBooks desk;
        auto &edit = NewOrder(desk);
        QVERIFY(Add(edit, {"P-Glucose", "P-Glucose"}));
        QCOMPARE(Label(edit, "lblTotal"), MoneyText(Amount(80)));
        QVERIFY(Remove(edit, "P-Glucose"));
        QCOMPARE(Label(edit, "lblTotal"), MoneyText(Amount(40)));
        Answers answers{mrNo, mrNo, mrYes};
        for (const char *const before : {"North Lab - Clinical", "North Lab - Micro"}) {
            QVERIFY(Type(edit, "cmbLab", before) && Type(edit, "cmbLab", "West Lab"));
            QCOMPARE(edit.findChild<QComboBox *>("cmbLab")->currentText(), before);
            QCOMPARE(Selected(edit), QStringList{"P-Glucose"});
        }
        QVERIFY(Type(edit, "cmbLab", "West Lab"));
        QCOMPARE(answers.texts, QStringList(3, "All analyses will be deleted. Continue?"));
        QCOMPARE(Label(edit, "lblTotal"), "");
        QVERIFY(Add(edit, {"B-Hb"}) && Trigger(edit, "btnSave"));
        QCOMPARE(Order(Newest(desk)).lab->Text(), "West Lab, Västra allén 6");
        QCOMPARE(NewOrder(desk).findChild<QComboBox *>("cmbLab")->currentText(), "West Lab");
    }

    // The patient takes the paper along, and the laboratory would do its analyses twice.
    void anotherRegisterDoesNotSendWhatIsOnlyPrinted()
    {
        CaseBooks desk;
        desk.clinic.Run("INSERT INTO LabCatalog (CatID, AddressID, Name) VALUES (99, 3, 'Paper')");
        desk.clinic.Run("DELETE FROM AddressMessageType WHERE AddressID = 3");
        auto settings = TZVLabSettings::Load();
        settings.saveSend = true;
        settings.Save();
        auto &edit = NewOrder(desk);
        const auto *const send = edit.findChild<QCheckBox *>("cbSend");
        QVERIFY(send->isChecked() && Trigger(edit, "cbSend"));
        for (const char *const lab : {"North Lab - Micro", "West Lab - Paper", "North Lab - Micro"})
            QVERIFY(Type(edit, "cmbLab", lab) && !send->isChecked());
        QVERIFY(send->isEnabled());
    }

    void keepsAnswersWhileTheirAnalysisStays()
    {
        CaseBooks desk;
        auto &edit = NewOrder(desk);
        QVERIFY(!Tabs(edit).isTabVisible(tabInfo));
        QVERIFY(Add(edit, {"fP-Glucose", "fP-Glucose", "B-Hb"}));
        Answers answers{mrNo};
        QVERIFY(!edit.Save());
        QCOMPARE(answers.texts, QStringList{"There is empty additional info. Save anyway ?"});
        QCOMPARE(Tabs(edit).currentIndex(), tabInfo);
        QVERIFY(Enter(List(edit, "StrGrAddInfo"), 0, 1, "Yes") && Trigger(edit, "btnSave"));
        QCOMPARE(Order(Newest(desk)).info.at(0).value, "True");

        auto &stored = EditOrder(desk, Newest(desk));
        QVERIFY(Remove(stored, "B-Hb") && Remove(stored, "fP-Glucose"));
        QCOMPARE(Lines(List(stored, "StrGrAddInfo"), {0, 1}), QStringList{"Fasting|Yes"});
        QVERIFY(Remove(stored, "fP-Glucose"));
        QVERIFY(!Tabs(stored).isTabVisible(tabInfo));
    }

    // One has its own code for each drug: the time of the last dose of one is no answer for the other.
    void eachQuestionOfOneNameHasItsAnswer()
    {
        CaseBooks desk;
        desk.clinic.Run("INSERT INTO LabInfoType (InfoTypeID, CatID, Name, Code, InfoType) VALUES (99, 1, 'Fasting', 'FAST2', 'B')");
        desk.clinic.Run("INSERT INTO LabAnalysisInfoType (CatID, Analysis, InfoTypeID) VALUES (1, 'P-Glucose', 99)");
        auto &edit = NewOrder(desk);
        QVERIFY(Add(edit, {"fP-Glucose", "P-Glucose"}));
        TZVTreeList &info = List(edit, "StrGrAddInfo");
        QCOMPARE(Lines(info, {0}), (QStringList{"Fasting (fP-Glucose)", "Fasting (P-Glucose)"}));
        QVERIFY(Enter(info, 0, 1, "Yes"));
        info.CommitCell();
        TestPrinter printer;
        TestPrinter::Confirm();
        QVERIFY(Enter(info, 1, 1, "No") && Trigger(edit, "cbPrint") && Trigger(edit, "btnSave"));
        const LabOrder stored = Order(Newest(desk));
        QCOMPARE(stored.info.at(0).code + stored.info.at(0).value + stored.info.at(1).code + stored.info.at(1).value, "FASTTrueFAST2False");
        QVERIFY2(printer.words.contains("Fasting (FAST2): No"), qPrintable(printer.words));
    }

    void asksAboutANumberBeyondAGivenLimit_data()
    {
        QTest::addColumn<QString>("low");
        QTest::addColumn<QString>("high");
        QTest::addColumn<QString>("typed");
        QTest::addColumn<QString>("kept");
        QTest::newRow("no limits") << "" << "" << "12" << "12";
        QTest::newRow("inside") << "1" << "10" << "5" << "5";
        QTest::newRow("above") << "1" << "10" << "12" << "";
        QTest::newRow("only a lower limit") << "0,5" << "" << "12" << "12";
        QTest::newRow("below") << "0,5" << "" << "0" << "";
    }
    void asksAboutANumberBeyondAGivenLimit()
    {
        QFETCH(QString, low);
        QFETCH(QString, high);
        QFETCH(QString, typed);
        QFETCH(QString, kept);
        CaseBooks desk;
        desk.clinic.Run("UPDATE LabInfoType SET InfoType = 'V', LimitLow = ?, LimitHigh = ?", {low, high});
        auto &edit = NewOrder(desk);
        Answers answers;
        TZVTreeList &info = List(edit, "StrGrAddInfo");
        QVERIFY(Add(edit, {"fP-Glucose"}) && Enter(info, 0, 1, typed));
        info.CommitCell();
        QCOMPARE(answers.texts.size(), kept.isEmpty());
        QCOMPARE(Lines(info, {1}), QStringList{kept});
    }

    void aRefusedSignatureStoresNothingAndSignsNothingLater()
    {
        CaseBooks desk;
        auto &edit = NewOrder(desk);
        const DataRowID before = Newest(desk);
        Answers answers;
        TZVTreeList &drugs = List(edit, "AdvGrMedi");
        QVERIFY(Type(edit, "memComment", "Brådskar") && Trigger(edit, "btnSave"));
        QVERIFY(Add(edit, {"U-Sticka", "P-Glucose"}) && Enter(drugs, 0, 0, "Warprov") && Enter(drugs, 0, 2, "2024-06-10") && Enter(drugs, 0, 3, "2024-06-31"));
        drugs.CommitCell();
        QVERIFY(Trigger(edit, "btnSign") && Enter(drugs, 0, 3, "2024-06-01") && Trigger(edit, "btnSign"));
        QVERIFY(Enter(drugs, 0, 3, "2024-06-20") && Trigger(edit, "cbSend") && Trigger(edit, "btnSign"));
        QCOMPARE(answers.texts,
                 QStringList({"Analysis required", "'2024-06-31' is not a valid date",
                              "End date i earlier than start date.\nDo You wish to continue?",
                                             "Analysis code is missing for \nU-Sticka\nwhich is required for sending order."}));
        QCOMPARE(Newest(desk), before);
        QVERIFY(Trigger(edit, "cbSend") && Trigger(edit, "btnSave"));
        const LabOrder order = Order(Newest(desk));
        QVERIFY(!order.signedBy);
        QCOMPARE(MedicationText(order.medication), "Warprov from 2024-06-10 to 2024-06-20");
        QCOMPARE(Messages(desk), 0);
    }

    void anOrderThatTheLaboratoryHasNotGotSaysSoOnce()
    {
        CaseBooks desk;
        desk.Show(515);
        TestPrinter printer;
        for (const char *const way : {"", "cbSend", "cbPrint"}) {
            Answers answers;
            auto &edit = NewOrder(desk);
            if (QString(way) == "cbPrint")
                TestPrinter::Confirm();
            QVERIFY(Add(edit, {"B-Hb"}) && (!*way || Trigger(edit, way)) && edit.Save());
            QCOMPARE(answers.texts, QStringList(*way ? 0 : 1, "This has not been sent."));
            QVERIFY(Type(edit, "memComment", "Fastande") && edit.Save());
            QCOMPARE(answers.texts.count("This has not been sent."), *way ? 0 : 1);
            edit.CloseFrame();
        }
    }

    void sendsAndPrintsAllOfTheOrder()
    {
        CaseBooks desk;
        const MessageFolders folders(desk.clinic);
        desk.Show(515);
        auto &edit = NewOrder(desk);
        QCOMPARE(edit.findChild<QWidget *>("sbAttention")->toolTip(), "Pregnancy");
        QVERIFY(Add(edit, {"fP-Glucose", "B-Hb"}) && Enter(List(edit, "cxTlOrderItem"), 1, 3, "Ven") && Enter(List(edit, "StrGrAddInfo"), 0, 1, "No"));
        QVERIFY(Enter(List(edit, "AdvGrMedi"), 0, 0, "Järn <100 mg>") && Enter(List(edit, "AdvGrMedi"), 0, 2, "2024-05-01"));
        QVERIFY(Type(edit, "ddcWantedDate", "2024-06-17") && Type(edit, "memAnamnes", "Yrsel & trötthet") && Type(edit, "cmbPriority", "Urgent"));
        edit.findChild<QComboBox *>("tpWantedTime")->setEditText("07:30");
        Tabs(edit).setCurrentIndex(tabCopyTo);
        QVERIFY(Type(edit, "edtCTName", "MVC Norr") && Type(edit, "edtCTZip", "111 11") && Type(edit, "cmbReplyTo", "Karin Ek"));
        QTest::keyClick(List(edit, "cxtlCopyTo").SubTreeList, Qt::Key_Down);
        QVERIFY(Type(edit, "edtCTName", "Fel") && Type(edit, "edtCTZip", "999 99") && Trigger(edit, "btnCopyToRem"));
        QTest::keyClick(List(edit, "cxtlCopyTo").SubTreeList, Qt::Key_Down);
        QVERIFY(Type(edit, "edtCTReceiver", "Dr Ek"));
        TestPrinter printer;
        TestPrinter::Confirm();
        QVERIFY(Trigger(edit, "cbSend") && Trigger(edit, "cbPrint") && Trigger(edit, "btnSign"));

        const DataRowID id = Newest(desk);
        const QString xml = desk.clinic.Value("SELECT Msg FROM MessageOut WHERE MsgType = 'ZRKLabOrder' AND PatientID = 515 AND ToAddressID = 2").toString();
        const auto sent = GetZRKMessage(LoadXMLText(xml)).Body().ZRKLabOrder();
        QCOMPARE(sent.OurRef(), QString::number(id.value));
        QVERIFY(sent.Pregnant() && xml.contains("<ContagiousBlood>false<"));
        QCOMPARE(sent.Priority() + sent.RequestedSampleTime(), "S2024-06-17T07:30:00.000");
        QCOMPARE(sent.CopyTo().Count(), 2);
        QCOMPARE(sent.CopyTo().Items(1).Receiver(), "Dr Ek");
        QCOMPARE(sent.CopyTo().Items(0).Zipcode(), "111 11");
        QCOMPARE(sent.Medication().Items(0).Medication(), "Järn <100 mg>");
        QVERIFY(!xml.contains("EndDate"));
        QCOMPARE(sent.AdditionalInfo().Items(0).Value(), "False");
        QCOMPARE(sent.Analysis().Items(1).AnalysisCode() + sent.Analysis().Items(1).LocationCode(), "4005VEN");
        for (const char *const text : {"Nilsson, Maria", "Pregnancy Yes", "Urgent", "2024-06-17 07:30", "B-Hb 4005 Blod Ven", "Fasting: No",
                                       "Järn <100 mg> from 2024-05-01", "MVC Norr, 111 11", "Reply to Karin Ek", "Yrsel & trötthet"})
            QVERIFY2(printer.words.contains(text), text);
        QVERIFY(Preview(desk, id).contains("Sent: The message waits in the outbox (2024-06-15 08:05)"));

        Answers answers;
        QVERIFY(EditOrder(desk, id).findChild<QCheckBox *>("cbSend")->isChecked());         // a correction takes the place of what still waits
        QCOMPARE(answers.texts, QStringList{"The message waits in the outbox."});
        desk.active->GetActiveFrame()->CloseFrame();
        QVERIFY(!folders.Fetch().isEmpty());            // which the store learns when it is asked
        answers.texts.clear();
        auto &again = EditOrder(desk, id);
        QCOMPARE(answers.texts, QStringList{"This order has been sent."});
        QVERIFY(Preview(desk, id).contains("Sent: This order has been sent (2024-06-15 08:05)"));
        QCheckBox &send = *again.findChild<QCheckBox *>("cbSend");
        QVERIFY(send.isChecked() && !again.HasUnsavedChanges() && Remove(again, "B-Hb") && !again.Save());
        QCOMPARE(answers.texts.last(), "This order has been sent. The laboratory could do its analyses twice.\r\nDo You wish to continue?");
        QVERIFY(Trigger(again, "cbSend") && again.Save());
        QVERIFY(Preview(desk, id).contains("Previous version has been sent"));
        again.CloseFrame();
        // It does not read the clinic's own comment.
        answers.texts.clear();
        auto &third = EditOrder(desk, id);
        QVERIFY(Type(third, "memComment", "Ring patienten") && third.Save() && answers.texts.isEmpty());
        QVERIFY(Trigger(third, "cbSend") && !third.Save());
        QCOMPARE(answers.texts.last(), "Previous version has been sent.\r\nDo You wish to continue?");
        QCOMPARE(Messages(desk), 0);
        {
            Answers yes{mrYes};
            QVERIFY(third.Save());
        }
        QCOMPARE(Messages(desk), 1);
        third.CloseFrame();
        // What the laboratory has refused is to leave again, although it knows a former version.
        QVERIFY(!folders.Fetch().isEmpty() && GetSent(id).hasLeft);
        desk.clinic.Run("UPDATE MessageOut SET AppAckError = 1 WHERE MsgOutID = (SELECT MAX(MsgOutID) FROM MessageOut)");
        const auto putBack = [&] {
            desk.clinic.Run("INSERT INTO ToSend (DataRowID, Description, Created, CreatedBy) VALUES (?, 'Refused by North Lab', ?, 100012)", {id, Now()});
        };
        putBack();
        {
            const Answers untick;
            QVERIFY(Trigger(EditOrder(desk, id), "cbSend") && Trigger(*desk.active->GetActiveFrame(), "btnSave") && !GetSent(id).waitsFor);
            QCOMPARE(untick.texts, QStringList("This version has not been sent.\r\nPrevious version has been sent."));
        }
        putBack();
        {
            Answers yes{mrYes};
            auto &refused = EditOrder(desk, id);
            QVERIFY(refused.findChild<QCheckBox *>("cbSend")->isChecked() && Trigger(refused, "btnSave"));
            QVERIFY2(!GetSent(id).waitsFor, qPrintable(yes.texts.join('|')));
        }
        QCOMPARE(folders.Waiting(), 1);
        // As long as it waits, a change calls it back.
        auto &fourth = EditOrder(desk, id);
        QVERIFY(Add(fourth, {"P-Kreatinin"}) && Trigger(fourth, "cbSend") && fourth.Save());
        QCOMPARE(folders.Waiting(), 0);
        QCOMPARE(answers.texts.last(), "This version has not been sent.\r\nPrevious version has been sent.");
        fourth.CloseFrame();
        {
            desk.clinic.Run("UPDATE DataRowVersion SET DataDate = ? WHERE DataRowID IN (SELECT DataRowID FROM Attention WHERE Category = 'P')",
                            {DateTime(QDate(2021, 1, 5))});
            const Answers born{mrNo};
            QVERIFY(!desk.active->FindModule(miLab)->ProcessDataRow(id) && born.texts.value(0).contains("\"Pregnancy\" is of 2021-01-05"));
            const Answers isSo{mrYes};
            auto &module = *static_cast<TZVLabData *>(desk.active->FindModule(miLab));
            module.ProcessDataRow(id);
            const int asked = int(isSo.texts.size());
            QVERIFY(module.PrintLabOrder(module.GetRow(id), true));
            QCOMPARE(isSo.texts.size(), asked);
        }

        answers.texts.clear();
        auto &list = *desk.Open<TfrmLabOrderOverView>("miLab;mcOverView;-1:");
        list.TreeList->SetSelectedRow(0);
        QVERIFY(Trigger(list, "btnDelete"));
        QCOMPARE(Questions(answers),
                 QStringList({"This has been sent. Deleting withdraws it only if the receiver has not fetched it yet; "
                              "otherwise somebody must call there.",
                              "Do you want to delete selected registration?"}));
    }

    // The save calls back what still waits, but the network can be faster than the user who answers its questions, or its folder out of reach.
    void anOrderThatIsFetchedMeanwhileDoesNotLeaveTwiceUnasked()
    {
        for (const auto &[isKnown, isNoticed] : {std::pair(true, false), {true, true}, {false, false}}) {
            CaseBooks desk;
            const MessageFolders folders(desk.clinic);
            auto &edit = NewOrder(desk);
            QVERIFY(Add(edit, {"B-Hb"}) && Trigger(edit, "cbSend") && Trigger(edit, "btnSave"));
            QStringList asked;
            const Answerer before = SetAnswerer([&](const Question &question) {
                asked << question.text;
                if (asked.size() == 2)
                    isKnown ? !folders.Fetch().isEmpty() : folders.SetSilent(true);
                if (asked.size() == 2 && isNoticed)         // as each panel does that counts messages
                    GetSent(Newest(desk));
                return mrYes;
            });
            const auto restore = qScopeGuard([&] { SetAnswerer(before); });
            auto &changed = EditOrder(desk, Newest(desk));
            QVERIFY(Add(changed, {"fP-Glucose"}) && changed.Save());
            QCOMPARE(asked.value(1), "There is empty additional info. Save anyway ?");
            QCOMPARE(asked.value(2).section('.', 0, 0), isKnown ? "Another version has been sent meanwhile, so this one has not been"
                                                                : "The message folder does not answer");
            QVERIFY(isKnown || (!GetSent(Newest(desk)).waitsFor && !folders.Fetch().isEmpty() && folders.SetSilent(false)));
            QVERIFY(GetSent(Newest(desk), 1).hasLeft && GetSent(Newest(desk)).waitsFor);
            QCOMPARE(folders.Waiting(), 0);
        }
    }

    void anOrderThatCouldNotBeSentIsNotStoredTwice()
    {
        CaseBooks desk;
        auto &edit = NewOrder(desk);
        QVERIFY(Add(edit, {"P-Glucose"}) && Trigger(edit, "cbSend"));
        desk.clinic.Run("UPDATE MessageType SET Active = 0");
        QCOMPARE(ErrorOf([&] { edit.Save(); }), erMessageTypeInactive);
        const DataRowID id = Newest(desk);
        QVERIFY(!Type(edit, "cmbLab", "West Lab"));
        desk.clinic.Run("UPDATE MessageType SET Active = 1");
        QVERIFY(Trigger(edit, "btnSave"));
        QCOMPARE(Newest(desk), id);
        QCOMPARE(Messages(desk), 1);
        // It still waits, and a change without "Send" calls it back.
        Answers answers;
        auto &changed = EditOrder(desk, id);
        QVERIFY(Add(changed, {"B-Hb"}) && Trigger(changed, "cbSend") && changed.Save());
        QCOMPARE(answers.texts.last(), "Nothing of this is sent: what still waited is called back.");
    }

    void whatSomebodyElseMustSendOnlyWaits()
    {
        CaseBooks desk({}, "bo");
        desk.Show(516);
        QVERIFY(Module(desk).ProcessDataRow(DataRowID(1005)));
        QCOMPARE(desk.clinic.Value("SELECT Description FROM ToSend WHERE DataRowID = 1005").toString(), "Lab order to West Lab");
        QCOMPARE(Messages(desk), 0);
        QVERIFY(EditOrder(desk, DataRowID(1005)).findChild<QCheckBox *>("cbSend")->isChecked());
    }

    // The laboratory's limits depend on both, and a reserve number tells neither.
    void paperTellsBirthDateAndSex_data()
    {
        QTest::addColumn<int>("patient");
        QTest::addColumn<QString>("text");
        QTest::newRow("national number") << 515 << "Nilsson, Maria 19940107-T066";
        QTest::newRow("reserve number") << 517 << "Ozols, Jānis R000517, 1975-04-02, Male";
        QTest::newRow("no number") << 519 << "Persson, Karl 1951-06-30, Male";
    }
    void paperTellsBirthDateAndSex()
    {
        QFETCH(int, patient);
        CaseBooks desk;
        desk.Show(patient);
        auto &edit = NewOrder(desk);
        TestPrinter printer;
        TestPrinter::Confirm();
        QVERIFY(Add(edit, {"B-Hb"}) && Trigger(edit, "cbPrint") && Trigger(edit, "btnSign"));
        QFETCH(QString, text);
        QVERIFY2(printer.words.contains(text), qPrintable(printer.words));
    }

    void printingLeavesNoTraceInTheSave()
    {
        CaseBooks desk;
        for (const char *const infection : {"HIV", "Hepatit B"})
            desk.clinic.Add(rcAttention, {{"Category", "B"}, {"Text", infection}, {"Comment", "Smittad av sin bror"}}, 516);
        desk.clinic.Run("UPDATE LabOrder SET Priority = 'Z' WHERE DataRowID = 1001");
        desk.clinic.Run("UPDATE LabOrderAnalysis SET SampleTime = ? WHERE DataRowID = 1001", {Now()});
        auto &edit = EditOrder(desk, DataRowID(1001));
        TestPrinter printer;
        TestPrinter::Confirm();
        QVERIFY(Add(edit, {"U-Sticka"}) && Type(edit, "memComment", "Ska bort"));
        edit.Print();
        for (const char *const internal : {"Ska bort", "Smittad av"})       // the laboratory reads it
            QVERIFY2(!printer.words.contains(internal), internal);
        for (const char *const text : {"U-Sticka", "Sample time 2024-06-15 08:05", "Contagious blood Yes Hepatit B HIV"})
            QVERIFY2(printer.words.contains(text), text);
        QCOMPARE(Order(DataRowID(1001)).version, 1);
        QVERIFY(Remove(edit, "U-Sticka") && Type(edit, "memComment", "") && Trigger(edit, "btnSave"));
        const LabOrder order = Order(DataRowID(1001));
        QCOMPARE(QString("%1 %2 %3 %4").arg(order.version).arg(order.analyses.size()).arg(order.priority, order.comment), "2 2 Z ");
    }

    void opensNoOrderOfAnotherPatient()
    {
        CaseBooks desk;
        desk.Show(515);
        for (const char *const command : {"miLab;mcEdit;vsEdit:1001:", "miLab;mcNew;vsNew:-1:Results|True:DataRowId|1001:Simple|True"}) {
            const std::unique_ptr<QWidget> edit(Module(desk).CreateModuleFrame(nullptr, TZVOpenModuleCommand(QString(command))));
            QVERIFY_THROWS_EXCEPTION(Error, static_cast<TZVFrame &>(*edit).InitFrame());
        }
    }

    void listsSignsPrintsAndDeletes()
    {
        CaseBooks desk;
        auto &list = *desk.Open<TfrmLabOrderOverView>("miLab;mcOverView;-1:Results| ");
        QCOMPARE(Lines(*list.TreeList, {0, 2}), QStringList({"2024-06-10|West Lab", "2024-06-05|North Lab", "2024-05-20|North Lab"}));
        TestPrinter printer;
        TestPrinter::Confirm();
        list.Print();
        QVERIFY(printer.words.contains("North Lab Routine 1 Anna Berg Anna Berg") && printer.words.contains("Inför röntgen med kontrast."));
        const auto tick = [&] {
            for (const int row : {1, 2})
                list.TreeList->GetRow(row)->SetChecked(true);
        };
        tick();
        TestPrinter::Confirm();
        list.Print();
        QCOMPARE(printer.jobs, 3);
        QVERIFY(Trigger(list, "btnSign"));
        QVERIFY(Order(DataRowID(1001)).signedBy && Order(DataRowID(1003)).signedBy && !Order(DataRowID(1005)).signedBy);
        tick();
        Answers answers{mrOk};
        QVERIFY(Trigger(list, "btnDelete"));
        QCOMPARE(Questions(answers), QStringList{"Do you want to delete 2 registrations?"});
        QCOMPARE(Lines(*list.TreeList, {2}), QStringList{"West Lab"});

        TZVOrderLinc dialog(&list, Module(desk));
        QString told;
        AnswerDialog([&](QWidget &shown) {
            told = shown.findChild<TfrmDataRowPreViewRich *>()->RichView1->toPlainText();
            Trigger(shown, "btnOk");
        });
        QCOMPARE(dialog.ShowModal(), mrOk);
        QCOMPARE(dialog.SelectedOrderID, DataRowID(1005));
        QVERIFY2(told.contains("B-Hb"), qPrintable(told));         // two orders of one day differ in nothing else
    }

    void previewsAndMinisMarkWhatIsPathological()
    {
        CaseBooks desk;
        desk.Show(516);
        QVERIFY(Preview(desk, DataRowID(1002)).contains("Sample: 2024-05-21 08:10 Plasma Analysis: *P-Glucose 7,9 mmol/l (4,0-6,0) See attached text."));
        struct Entry : IDataRow {
            QString text;
            DataRowID GetDataRowID() const override { return DataRowID(1002); }
            void AddText(const QString &, bool, const QString &) override {}
            void AddRichText(const QString &, bool, const TRichView &more) override { text += more.toPlainText(); }
        } entry;
        Module(desk).GetDataRowPreview(entry);
        QVERIFY2(entry.text.contains("Kontrollera om med fasteprov."), qPrintable(entry.text));
        QCOMPARE(MiniLines(desk, "miLab;mcMini;1").mid(0, 3).last(), "2024-06-10 Order to West Lab, Västra allén 6");
        QCOMPARE(MiniLines(desk, "miLab;mcMini;2").mid(0, 2), QStringList({"2024-06-13 *B-Hb 98 g/l", "2024-06-11 P-Kreatinin 88 µmol/l"}));
        desk.clinic.Run("UPDATE LabResultAnalysis SET Analysis = 'PAD', Unit = '', Result = 'Melanom' WHERE Analysis = 'B-Hb'");
        desk.clinic.Run("UPDATE LabResultSample SET Specimen = 'Hud', Location = 'Vänster arm'");
        QCOMPARE(MiniLines(desk, "miLab;mcMini;2").value(0), "2024-06-13 *PAD Hud Vänster arm Melanom");
        desk.Show(0, 0);
        SetNow(DateTime(QDate(2024, 6, 13), QTime(15, 0)));
        QCOMPARE(MiniLines(desk, "miLab;mcMini;"),
                 QStringList({"Results today: 1 (1)", "Unattested: 2 (2)", "Orders unanswered: 2 (2)", "Partly answered: 1"}));
    }

    void theTrackingMiniHearsOfASignatureInACaseBook()
    {
        CaseBooks desk;
        SetNow(DateTime(QDate(2024, 6, 13), QTime(15, 0)));
        TZVFramesetContainer &myWork = desk.Show(0, 0);
        const std::unique_ptr<QWidget> mini(Module(desk).CreateModuleFrame(&myWork, TZVOpenModuleCommand(miLab, mcMini)));
        mini->resize(300, 100);
        mini->show();
        static_cast<TZVMiniFrame &>(*mini).LoadData();
        QCOMPARE(mini->findChild<TZVMiniStringGrid *>()->GetCell(1, 1)->GetText(), "2");
        desk.Show(516);
        QVERIFY(Trigger(*desk.Open<TZVFrame>("miLab;mcEdit;vsEdit:1006:Results|True:FromWatch|True"), "btnSign"));
        desk.GoTo(myWork);
        QTRY_COMPARE(mini->findChild<TZVMiniStringGrid *>()->GetCell(1, 1)->GetText(), "1");
    }

    void settingsDecideHowANewOrderBegins()
    {
        CaseBooks desk;
        desk.Show(516);
        const std::unique_ptr<QWidget> page(Module(desk).CreateModuleFrame(nullptr, TZVOpenModuleCommand(miLab, mcSettings)));
        auto &settings = static_cast<TZVSettingsFrame &>(*page);
        settings.LoadSettings();
        QVERIFY(!page->findChild<QWidget *>("spExpand")->isEnabled());
        QVERIFY(Type(*page, "cmbResView", "Results by sample") && Trigger(*page, "cbxSaveSend") && Trigger(*page, "rdbGroups"));
        QVERIFY(page->findChild<QWidget *>("spExpand")->isEnabled());
        settings.SaveSettings();
        QCOMPARE(TZVLabSettings::Load().defaResView, TZVLabSettings::bySample);
        auto &edit = NewOrder(desk);
        QVERIFY(edit.findChild<QCheckBox *>("cbSend")->isChecked() && !edit.HasUnsavedChanges());
        QCOMPARE(edit.findChild<QTabWidget *>("pgcAnaCat")->currentIndex(), 1);
    }
};

TEST_CLASS(TestLabOrders)
#include "laborders.moc"
