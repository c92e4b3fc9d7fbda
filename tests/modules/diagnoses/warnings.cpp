#include "controls/modulebar.h"
#include "controls/richtext/richview.h"
#include "controls/secondclick.h"
#include "core/facade/drfacade.h"
#include "core/facade/journalexport.h"
#include "core/facade/warning.h"
#include "modules/diagnoses/warning/warning_edit.h"
#include "modules/diagnoses/warning/warning_overview.h"
#include "modules/diagnoses/warning/warning_popup.h"
#include "tests/support/casebooks.h"
#include "tests/support/print/testprinter.h"
#include "tests/support/refusals.h"
#include "tests/support/run/answers.h"
#include "tests/support/run/run.h"
#include "tests/support/window/window.h"

namespace {
const char overview[] = "miWarning;mcOverView;-1:";

// The button beside the patient's name in the shown casebook.
bool HasBarButton()
{
    for (QWidget *const widget : QApplication::allWidgets())
        if (const auto *const bar = qobject_cast<TZVImageViewList *>(widget); bar && !bar->isHidden())
            return bar->GetButtonVisible(miWarning);
    return false;
}

QStringList Texts(const RecordOverviewBase &frame)
{
    QStringList texts;
    for (int i = 0; i < frame.TreeList->GetRowCount(); ++i)
        texts << frame.TreeList->GetRow(i)->GetText(0);
    return texts;
}
}

class TestWarnings : public QObject {
    Q_OBJECT

private slots:
    void initTestCase() { RegisterModuleDataClass<TZVWarningData>(); }

    void severalNewOnesAndDiscontinuing()
    {
        CaseBooks desk;
        desk.Show(515);
        auto *const list = desk.Open<TfrmWarningOverView>(overview);
        QCOMPARE(Texts(*list), QStringList({"Current", "Discontinued"}));
        QVERIFY(!HasBarButton());
        auto *const edit = desk.Open<TfrmWarningEdit>("miWarning;mcNew;vsNew:-1:");
        for (const char *text : {"Nickel", "Latex", "Jod", "Fel"}) {
            if (*text != 'N') {
                edit->findChild<QWidget *>("btnNewWarning")->setFocus();
                QVERIFY(Trigger(*edit, "btnNewWarning"));
            }
            QCOMPARE(edit->focusWidget()->objectName(), "edtText");
            QVERIFY(Type(*edit, "edtText", text));
        }
        QVERIFY(Trigger(*edit, "btnDeleteWarning"));
        QCOMPARE(edit->findChild<QLineEdit *>("edtText")->text(), "Nickel");
        auto *const records = edit->findChild<TZVTreeList *>("TreeList");
        records->SetSelectedRow(1);
        QCOMPARE(edit->findChild<QLineEdit *>("edtText")->text(), "Latex");
        QVERIFY(Type(*edit, "edtText", ""));
        QVERIFY(Trigger(*edit, "btnSave"));
        QTRY_COMPARE(Texts(*list), QStringList({"Current", "Jod", "Nickel", "Discontinued"}));
        QVERIFY(HasBarButton());

        // What a colleague has written since the list was read is shown, and nothing typed here is refused for it.
        const auto server = CreateDataRowFacade("{91E21717-56A3-4135-8498-ED7F69027940}", "localhost");
        Recordset changed = server->GetDataRows(desk.session.ticket, CaseBookID(7), PatientID(515));
        changed.Set("Comment", "");
        changed.Post();
        server->SaveDataRows(desk.session.ticket, changed);
        for (int left = 2; left > 0; --left) {
            list->TreeList->SetSelectedRow(1);
            AnswerDialog([](QWidget &dialog) {
                auto *const comment = dialog.findChild<QPlainTextEdit *>("memComment");
                QCOMPARE(comment->toPlainText(), "Comment to discontinue:");
                QTest::keyClicks(comment, " gone");
                Trigger(dialog, "btnOK");
            });
            QVERIFY(Trigger(*list, "btnCancelWarning"));
        }
        QCOMPARE(Texts(*list), QStringList({"Current", "Discontinued", "Jod", "Nickel"}));
        QVERIFY(!list->TreeList->GetRow(1)->GetExpanded());
        QVERIFY(!list->findChild<QAction *>("btnViewPopWarning")->isEnabled());
        QTRY_VERIFY(!HasBarButton());
        QCOMPARE(list->TreeList->GetRow(2)->GetText(6), "Comment to discontinue: gone");
        QCOMPARE(CoWarning::CreateRemote("localhost")->GetWarningCount(desk.session.ticket, PatientID(515), CaseBookID(7)), 0);
    }

    void whatIsWrittenBehindTabIsTheComment()
    {
        CaseBooks desk;
        desk.Show(516);
        auto *const edit = desk.Open<TfrmWarningEdit>("miWarning;mcNew;vsNew:-1:");
        edit->findChild<QWidget *>("edtText")->setFocus();
        QVERIFY(FocusNextField(&desk.window, true));
        QCOMPARE(desk.window.focusWidget(), edit->findChild<QWidget *>("memComment"));
    }

    // "Tål alla cefalosporiner" alone is the opposite.
    void theLastWordsOfALongOneAreReadEverywhere()
    {
        CaseBooks desk;
        TestPrinter printer;
        desk.Show(515);
        auto *const list = desk.Open<TfrmWarningOverView>(overview);
        auto *const edit = desk.Open<TfrmWarningEdit>("miWarning;mcNew;vsNew:-1:");
        const QString text = "Penicillin 1998: utslag, svullna läppar och andnöd inom en timme, vårdad på sjukhus i två dygn och utredd efteråt. "
                             "Tål alla cefalosporiner som har prövats sedan dess utom cefuroxim";
        QVERIFY(Type(*edit, "edtText", text + QString(201 - text.size(), '!')));
        QVERIFY_THROWS_EXCEPTION(Error, edit->Save());
        QCOMPARE(edit->findChild<QLineEdit *>("edtText")->text().size(), 201);
        QVERIFY(Type(*edit, "edtText", text) && Trigger(*edit, "btnSave"));
        QTRY_COMPARE(Texts(*list), QStringList({"Current", text, "Discontinued"}));
        const QTreeView &grid = *list->TreeList->SubTreeList;
        const QModelIndex row = grid.model()->index(0, 0, grid.model()->index(0, 0));
        const QFontMetrics metrics = grid.fontMetrics();
        QVERIFY(grid.visualRect(row).height() / metrics.lineSpacing() * grid.columnWidth(0) > metrics.horizontalAdvance(text));
        const auto heightWith = [&](const QString &comment) {
            desk.clinic.Run("UPDATE Warning SET Comment = ?", {comment});
            list->Refresh();
            return grid.visualRect(grid.model()->index(0, 0, grid.model()->index(0, 0))).height();
        };
        QCOMPARE(heightWith(text.repeated(9)), heightWith(text.repeated(2)));   // a comment keeps to its line

        const std::unique_ptr<QWidget> mini(desk.active->FindModule(miWarning)->CreateModuleFrame(nullptr, TZVOpenModuleCommand(QString("miWarning;mcMini;"))));
        mini->resize(401, 160);
        static_cast<TZVMiniFrame &>(*mini).LoadData();
        auto *lines = mini->findChild<TZVMiniStringGrid *>();
        QStringList shown;
        for (int line = 0; line < lines->GetRowCount(); ++line) {
            shown << lines->GetText(2, line);
            QVERIFY(lines->fontMetrics().horizontalAdvance(shown.last()) < 401 - 28);
        }
        QCOMPARE(shown.join(' ').trimmed(), text);
        desk.clinic.Add(30, {{"Text", "Sulfa"}}, 515);
        mini->resize(401, 48);
        static_cast<TZVMiniFrame &>(*mini).LoadData();
        shown.clear();
        lines = mini->findChild<TZVMiniStringGrid *>();
        for (int line = 0; line < lines->GetVisibleRowCount(); ++line)
            shown << lines->GetText(2, line);
        QCOMPARE(shown.join(' ').trimmed(), text + " Sulfa");
        QVERIFY(!mini->findChild<QScrollArea *>()->verticalScrollBar()->isHidden());
        desk.clinic.Add(30, {{"Text", "Acetylsalicylsyra"}, {"ATCCode", "N02BA01"}}, 515);
        mini->resize(100, 480);
        static_cast<TZVMiniFrame &>(*mini).LoadData();
        lines = mini->findChild<TZVMiniStringGrid *>();
        QString letters;
        for (int line = 0; line < lines->GetRowCount(); ++line) {
            letters += lines->GetText(2, line);
            QVERIFY2(lines->fontMetrics().horizontalAdvance(lines->GetText(2, line)) < 100 - 28, qPrintable(lines->GetText(2, line)));
        }
        QVERIFY2(letters.contains("Acetylsalicylsyra"), qPrintable(letters));
        TestPrinter::Confirm();
        list->Print();
        for (const QString &word : text.split(' '))
            QVERIFY2(printer.words.contains(word), qPrintable(printer.text));
    }

    void theCasebookOpensWithThem()
    {
        CaseBooks desk;
        QStringList shown;
        auto read = [&](QWidget &dialog) {
            shown << dialog.windowTitle();
            for (const QLabel *const text : dialog.findChildren<QLabel *>("lblText"))
                shown << text->text();
            Trigger(dialog, "btnOK");
        };
        AnswerDialog(read);
        desk.Show(514, 7, true);
        QCOMPARE(shown, QStringList({"Warning   Berg, Anna  19800214-T044", "Jordnötter", "Penicillin", "Influensavaccin"}));
        desk.Show(518, 7, true);                // deceased
        QCOMPARE(shown.size(), 4);
    }

    void whoTypesAheadWritesInACasebookWithoutThem()
    {
        const SecondClickGuard guard;
        CaseBooks desk;
        const auto type = [](ulong time) {
            QLineEdit field;
            field.show();
            field.activateWindow();
            if (!QTest::qWaitForWindowActive(&field))
                return QString();
            for (const auto kind : {QEvent::ShortcutOverride, QEvent::KeyPress}) {
                QKeyEvent key(kind, Qt::Key_F, {}, "f");
                key.setTimestamp(time);
                QCoreApplication::sendEvent(&field, &key);
            }
            return field.text();
        };
        QCOMPARE(type(1000), "f");
        desk.Show(515, 7, true);
        QCOMPARE(type(1200), "f");
    }

    // Karl Persson is registered twice, and here Maria's number was used for him too.
    void thePopUpAlsoShowsThoseOfTheOtherRegistration()
    {
        CaseBooks desk;
        desk.clinic.Run("UPDATE Patient SET MasterPatientID = 516 WHERE PatientID = 515");
        desk.clinic.Add(30, {{"Text", "Penicillin"}}, 519);
        desk.clinic.Add(30, {{"Text", "Latex"}}, 516);
        for (const int patient : {516, 519, 515}) {
            QStringList texts;
            AnswerDialog([&](QWidget &dialog) {
                for (const auto *const block : dialog.findChildren<QFormLayout *>()) {
                    QStringList values;
                    for (const char *name : {"lblText", "lblDouble"})
                        if (const auto *const value = block->parentWidget()->findChild<QLabel *>(name))
                            values << value->text();
                    texts << values.join(": ");
                }
                Trigger(dialog, "btnOK");
            });
            desk.Show(patient, 7, true);
            texts.sort();
            QCOMPARE(texts, QStringList({patient == 516 ? "Latex" : "Latex: 19510630-T055 Persson, Karl", patient == 519 ? "Penicillin" : "Penicillin: 1951-06-30 Persson, Karl"}));
        }
        QVERIFY(HasBarButton());                // of the one who has none of his own
        auto *const list = desk.Open<TfrmWarningOverView>(overview);
        QCOMPARE(Texts(*list), QStringList({"Current", "Double registered", "Latex", "Penicillin", "Discontinued"}));
        list->TreeList->SetSelectedRow(2);
        for (const char *button : {"btnEdit", "btnDelete"})
            QVERIFY2(!list->findChild<QAction *>(button)->isEnabled(), button);
        {
            const Answers answers;
            QVERIFY(Trigger(*list, "btnView"));
            QCOMPARE(answers.texts, QStringList{"Double registered: 19510630-T055 Persson, Karl"});
        }
        AnswerDialog([](QWidget &dialog) { Trigger(dialog, "btnOK"); });
        QVERIFY(Trigger(*list, "btnViewPopWarning"));
        TestPrinter printer;
        TestPrinter::Confirm();
        list->Print();
        QVERIFY2(printer.words.contains("Latex"), qPrintable(printer.text));
        AnswerDialog([](QWidget &dialog) { Trigger(dialog, "btnOK"); });
        QVERIFY(Trigger(*list, "btnCancelWarning"));
        QCOMPARE(Texts(*list), QStringList({"Current", "Double registered", "Penicillin", "Discontinued", "Latex"}));
        QCOMPARE(CoWarning::CreateRemote("localhost")->GetLatestWarnings(desk.session.ticket, PatientID(516), CaseBookID(7), 0).RecordCount(), 1);

        // Both casebooks are open
        TZVFramesetContainer &here = *desk.active, &there = desk.Show(516);
        const auto *const other = desk.Open<TfrmWarningOverView>(overview);
        desk.GoTo(here);
        auto *const edit = desk.Open<TfrmWarningEdit>("miWarning;mcNew;vsNew:-1:");
        QVERIFY(Type(*edit, "edtText", "Jod") && Trigger(*edit, "btnSave"));
        desk.GoTo(there);
        QTRY_VERIFY2(Texts(*other).contains("Jod"), qPrintable(Texts(*other).join('|')));
    }

    // Two men were taken for one, and a colleague has parted them since the list was read.
    void whatStandsThereByAWrongLinkIsNotEnded()
    {
        CaseBooks desk;
        desk.clinic.Run("UPDATE Patient SET MasterPatientID = 516 WHERE PatientID = 515");
        desk.clinic.Add(30, {{"Text", "Latex"}}, 516);
        desk.clinic.Add(30, {{"Text", "Jod"}}, 515);
        desk.Show(515);
        auto *const list = desk.Open<TfrmWarningOverView>(overview);
        list->TreeList->SetSelectedRow(list->TreeList->FindRow(0, "Latex"));
        desk.clinic.Run("UPDATE Patient SET MasterPatientID = NULL WHERE PatientID = 515");
        int refused = 0;
        SetErrorHandler([&](QObject *, std::exception_ptr) { ++refused; });
        const auto end = qScopeGuard([] { SetErrorHandler({}); });
        AnswerDialog([](QWidget &question) {
            Trigger(question, "btnOK");
            AnswerDialog([](QWidget &again) { Trigger(again, "btnCancel"); });
        });
        QVERIFY(Trigger(*list, "btnCancelWarning"));
        QCOMPARE(refused, 1);
        QCOMPARE(CoWarning::CreateRemote("localhost")->GetLatestWarnings(desk.session.ticket, PatientID(516), CaseBookID(7), 0).RecordCount(), 1);
        QTRY_COMPARE(Texts(*list), QStringList({"Current", "Jod", "Discontinued"}));
    }

    void aStoredWarningKeepsItsTextOrCode()
    {
        CaseBooks desk;
        desk.Show(514);
        auto *const edit = desk.Open<TfrmWarningEdit>("miWarning;mcEdit;vsEdit:3003:");
        QVERIFY(edit->findChild<QWidget *>("frmNotatInfo1")->isVisible());
        QVERIFY(!edit->HasUnsavedChanges());
        QVERIFY(Type(*edit, "edtText", ""));
        Answers answers;
        QVERIFY(!edit->Save());
        QCOMPARE(answers.texts, QStringList("Text or ATCCode required fields"));
        AnswerDialog([](QWidget &dialog) {
            auto *const found = dialog.findChild<TZVTreeList *>("ZVDBGrid1");
            Type(dialog, "edtDesc", "penicillin");
            QCOMPARE(found->GetFocusedRow()->GetText(0), "J01C");           // all of them
            Type(dialog, "edtDesc", "sulfonamid");          // diuretics and antibiotics
            QCOMPARE(found->GetFocusedRow()->GetText(2), "Hjärta och kretslopp");
            Type(dialog, "edtDesc", "");
            Type(dialog, "edtCode", "N02");
            QCOMPARE(found->GetRowCount(), 7);
            Type(dialog, "edtDesc", "o'brien");
            QVERIFY(!dialog.findChild<QPushButton *>("btnOK")->isEnabled());
            Type(dialog, "edtDesc", "Paraceta");
            Trigger(dialog, "btnOK");
        });
        QVERIFY(Trigger(*edit, "btnNewATC"));
        QCOMPARE(edit->findChild<QLabel *>("lblATC")->text(), "N02BE01");
        QVERIFY(edit->Save());
        QVERIFY(!edit->HasUnsavedChanges());
        const Recordset stored = desk.clinic.Load(30, DataRowID(3003));
        QCOMPARE(stored.Int("Version"), 2);
        QCOMPARE(stored.Text("ATCCode"), "N02BE01");
        QCOMPARE(stored.Text("Comment"), "Bär adrenalinpenna.");
    }

    void paperTellsWhatHoldsAndWhoSaysSo()
    {
        CaseBooks desk;
        TestPrinter printer;
        desk.Show(514);
        auto *const list = desk.Open<TfrmWarningOverView>(overview);
        TestPrinter::Confirm();
        list->Print();
        for (const char *text : {"Date Text ATC-code Comment", "J01CE Betalaktamaskänsliga penicilliner", "Signed 2023-09-05 10:00 by Anna Berg, Läkare",
                                 "adrenalinpenna. Responsible: Anna Berg, Läkare. Not signed"})
            QVERIFY2(printer.words.contains(text), qPrintable(printer.text));
        QVERIFY(!printer.words.contains("Discontinued"));
        list->TreeList->SetSelectedRow(1);
        AnswerDialog([](QWidget &dialog) { Trigger(dialog, "btnOK"); });
        QVERIFY(Trigger(*list, "btnCancelWarning"));
        TestPrinter::Confirm();
        list->Print();
        QVERIFY2(printer.words.contains("adrenalinpenna. Discontinued 2024-06-15 by Anna Berg, Läkare"), qPrintable(printer.text));
        desk.clinic.Run("UPDATE DataRow SET Private = 1 WHERE PatientID = 514");
        TestPrinter::Confirm();
        list->Print();
        QVERIFY2(printer.words.contains("by Anna Berg, Läkare, Private"), qPrintable(printer.text));
    }

    void tickedOnesArePrintedAsCards()
    {
        CaseBooks desk;
        TestPrinter printer;
        desk.Show(514);
        auto *const list = desk.Open<TfrmWarningOverView>(overview);
        TestPrinter::Confirm();
        list->Print();
        QCOMPARE(printer.jobs, 1);
        QVERIFY2(printer.text.contains("Jordnötter") && printer.text.contains("J01CE"), qPrintable(printer.text));
        for (int row : {1, 2, 3})
            list->TreeList->GetRow(row)->SetChecked(true);
        AnswerDialog([](QWidget &dialog) { Trigger(dialog, "btnCancel"); });
        list->Print();
        QCOMPARE(printer.jobs, 1);
        TestPrinter::Confirm();                 // once for all three
        list->Print();
        QCOMPARE(printer.jobs, 4);
        QVERIFY2(printer.text.contains("Influensavacciner"), qPrintable(printer.text));
    }

    void copiesGoToAnotherCasebookOfThePatient()
    {
        CaseBooks desk;
        desk.Show(514);
        auto *const source = desk.Open<TfrmWarningOverView>(overview);
        source->TreeList->SetSelectedRow(2);
        QCOMPARE(source->TreeList->GetRow(2)->GetText(0), "Penicillin");
        source->ClipboardCopy();
        desk.Show(515);
        auto *const stranger = desk.Open<TfrmWarningOverView>(overview);
        stranger->ClipboardPaste();
        QCoreApplication::processEvents();
        QCOMPARE(Texts(*stranger), QStringList({"Current", "Discontinued"}));
        desk.Show(514, 9);
        auto *const target = desk.Open<TfrmWarningOverView>(overview);
        target->ClipboardPaste();
        QTRY_COMPARE(Texts(*target), QStringList({"Current", "Penicillin", "Jordnötter", "Penicillin", "Influensavaccin", "Discontinued"}));
        QVERIFY(target->TreeList->GetRow(1)->GetEnabled());
        QVERIFY(!target->TreeList->GetRow(3)->GetEnabled());

        desk.Show(514);                         // the source is changed after it was copied
        auto *const edit = desk.Open<TfrmWarningEdit>("miWarning;mcEdit;vsEdit:3002:");
        QVERIFY(Type(*edit, "edtText", "Penicillin V") && edit->Save());
        desk.Show(514, 9);
        auto *const later = desk.Open<TfrmWarningOverView>(overview);
        Answers answers;
        later->ClipboardPaste();
        QTRY_COMPARE(answers.texts, QStringList("This data has been changed"));
        QTRY_COMPARE(Texts(*later).count("Penicillin V"), 2);

        // A copied mail names its linked records without a version, a copied case its patient alone.
        const auto document = TZVFrameData::GetExchangeFromClipboard(), links = NewZRKModuleDataExchange();
        links.Datarow().Add().SetPatientID(514);
        const auto link = links.Datarow().Add();
        link.SetPatientID(514);
        link.SetModuleID(miWarning);
        link.SetRowID(document.Datarow().Items(0).RowID());
        TZVFrameData::CopyExchangeToClipboard(links);
        QVERIFY(later->ClipboardHasOwnDataRow());
        later->ClipboardPaste();
        QTRY_COMPARE(Texts(*later).count("Penicillin V"), 3);
        QCOMPARE(answers.texts.size(), 1);
    }

    void aViewThatIsStillOpenShowsWhatWasSaved()
    {
        CaseBooks desk;
        const QString id = QString::number(desk.clinic.Add(30, {{"Text", "Penicillin"}}, 516).value);
        const auto *const view = desk.Open<TfrmWarningView>("miWarning;mcView;vsView:" + id + ':');
        auto *const edit = desk.Open<TfrmWarningEdit>("miWarning;mcEdit;vsEdit:" + id + ':');
        QVERIFY(Type(*edit, "edtText", "Latex") && Trigger(*edit, "btnSave"));
        QTRY_VERIFY(view->findChild<TRichView *>()->toPlainText().contains("Latex"));

        auto *const list = desk.Open<TfrmWarningOverView>(overview);
        list->TreeList->SetSelectedRow(1);
        const Answers answers{mrOk};
        QVERIFY(Trigger(*list, "btnDelete"));
        desk.active->GetTabControl()->setCurrentIndex(0);
        QTRY_COMPARE(view->findChild<QWidget *>("lblSign")->property("text").toString(), "Deleted");
    }

    // The clipboard has room for one field only.
    void whatAColleagueHasChangedOpensBesideThePageThatWasRefused()
    {
        CaseBooks desk;
        const DataRowID id = desk.clinic.Add(30, {{"Text", "Penicillin"}}, 516);
        const QString command = "miWarning;mcEdit;vsEdit:" + QString::number(id.value) + ':';
        auto *const refused = desk.Open<TfrmWarningEdit>(command);
        QVERIFY(Type(*refused, "edtText", "Latex") && Type(*refused, "memComment", "Svullnad") && desk.Open<TfrmWarningEdit>(command) == refused);
        Recordset row = desk.clinic.Load(30, id);
        row.Set("Text", "Nickel");
        row.Post();
        CreateDataRowFacade(desk.clinic.server.Class(30).classID, "localhost")->SaveDataRows(desk.clinic.Login("karin"), row);
        QVERIFY_THROWS_EXCEPTION(FacadeError, refused->SaveUnlessOvertaken());

        auto *const newest = desk.Open<TfrmWarningEdit>(command);
        QVERIFY(newest != refused && newest->findChild<QLineEdit *>("edtText")->text() == "Nickel" && refused->HasUnsavedChanges());
        QVERIFY(Type(*newest, "edtText", "Nickel, latex") && newest->SaveUnlessOvertaken());
    }

    void ofACopyAtTheWrongPatientTheUserIsAskedOnce()
    {
        CaseBooks desk;
        desk.Show(603);
        desk.clinic.Run("UPDATE MessageIn SET Status = 'P' WHERE MsgInID = 1403");
        Ask(&IJournalExport::ImportCasebook, "<CaseBook><Patient><Name>Provsson, Alice</Name><CodeNumber>R000603</CodeNumber></Patient>"
            "<Record ID='1' Class='30'><Text>Nickel</Text></Record><Record ID='2' Class='30'><Text>Latex</Text></Record>"
            "<Record ID='3' Class='30'><Text>Jod</Text></Record></CaseBook>", UnitID(3), CaseBookID(7), PatientID(603), QString("City Clinic"), 1403);
        const auto standing = [&] { return desk.clinic.Value("SELECT COUNT(*) FROM DataRow WHERE PatientID = 603 AND RecordClass = 30 AND Deleted = 0").toInt(); };
        auto *const list = desk.Open<TfrmWarningOverView>(overview);
        const auto remove = [&] {
            for (int i = 0; i < list->TreeList->GetRowCount(); ++i)
                list->TreeList->GetRow(i)->SetChecked(Texts(*list)[i] != "Jod");
            return Trigger(*list, "btnDelete");
        };
        Answers answers{mrOk, mrCancel, mrOk, mrYes};
        QVERIFY(remove() && answers.texts.size() == 2 && standing() == 3);
        QVERIFY2(answers.texts[1].contains("other records (2)"), qPrintable(answers.texts[1]));
        QVERIFY(remove() && answers.texts.size() == 4 && standing() == 1);
        QCOMPARE(desk.clinic.Value("SELECT Status FROM MessageIn WHERE MsgInID = 1403").toString(), "U");
    }

    // Whoever clicks away a message about the server takes the patient for one without warnings.
    void whenTheyCannotBeReadHeIsTold()
    {
        CaseBooks desk;
        desk.clinic.Add(30, {{"Text", "Latex"}}, 516);
        desk.Show(516);
        auto *const list = desk.Open<TfrmWarningOverView>(overview);
        const Answers answers;
        const BrokenLine line(1);
        QVERIFY(Trigger(*list, "btnViewPopWarning"));
        QVERIFY2(answers.texts.value(0).startsWith("The warnings of Persson, Karl could not be read."), qPrintable(answers.texts.join('|')));
    }

    void thePopUpGrowsUntilAllWarningsAreSeen()
    {
        CaseBooks desk;
        Warning warning;
        warning.text = warning.comment = QString("Överkänslig mot penicillin. ").repeated(3);
        for (const size_t count : {4, 40}) {
            TfrmWarningPopUp popUp(nullptr, {}, std::vector(count, warning));
            popUp.show();
            QApplication::processEvents();
            QCOMPARE(popUp.findChild<QScrollArea *>()->verticalScrollBar()->maximum() > 0, count == 40);
            QVERIFY(popUp.height() <= popUp.screen()->availableGeometry().height());
        }
    }
};

TEST_CLASS(TestWarnings)
#include "warnings.moc"
