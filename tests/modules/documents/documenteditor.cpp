#include "controls/fields/monthcalendar.h"
#include "controls/lists/treelist.h"
#include "controls/richtext/richpreview.h"
#include "core/facade/communication.h"
#include "core/facade/drmsgout.h"
#include "core/facade/report.h"
#include "framework/errors.h"
#include "modules/documents/document_edit.h"
#include "modules/documents/document_overview.h"
#include "modules/documents/document_settings.h"
#include "modules/documents/document_view.h"
#include "modules/record/sending.h"
#include "server/loader.h"
#include "tests/support/casebooks.h"
#include "tests/support/messagefolders.h"
#include "tests/support/print/testprinter.h"
#include "tests/support/refusals.h"
#include "tests/support/run/answers.h"
#include "tests/support/run/run.h"
#include "tests/support/window/window.h"

namespace {
struct Desk : CaseBooks {
    explicit Desk(const QString &login = "anna") : CaseBooks({}, login) { Show(515); }
    TfrmDocumentEdit &New(const QString &parameters, int copyOf = -1) { return *Open<TfrmDocumentEdit>(OpenFrameText(miDocument, mcNew, vsNew, DataRowID(copyOf), parameters)); }
    TfrmDocumentEdit &Edit(DataRowID id) { return *Open<TfrmDocumentEdit>(OpenFrameText(miDocument, mcEdit, vsEdit, id)); }
    DataRowID Newest() { return DataRowID(clinic.Value("SELECT MAX(DataRowID) FROM Document").toInt()); }
    AddressID Address(const char *name) { return AddressID(clinic.Value("SELECT AddressID FROM Address WHERE Name = ?", {name}).toInt()); }
    int Count(const char *what) { return clinic.Value(QString("SELECT COUNT(*) FROM ") + what).toInt(); }
};

DocumentRows Stored(DataRowID id) { return Ask(&IDocument::GetDocument, id); }

QStringList Names(DataRowID id)
{
    QStringList names;
    for (Recordset each = Stored(id).attachments; !each.Eof(); each.Next())
        names << each.Text("AttachmentName");
    return names;
}

void Choose(TfrmDocumentEdit &editor, int node) { editor.findChild<TZVTreeList *>("cxTLDoc")->SetSelectedRow(node); }
bool Write(TfrmDocumentEdit &editor, const QString &text)
{
    for (TZVDocText *const frame : editor.findChildren<TZVDocText *>())
        if (frame->isVisible())
            return Type(*frame, "memText", text);
    return false;
}

bool Attach(TfrmDocumentEdit &editor, const QString &kind)
{
    AnswerDialog([kind](QWidget &dialog) {
        auto *const list = dialog.findChild<TZVTreeList *>("cxTLAtt");
        QVERIFY(!Trigger(dialog, "btnOK"));
        list->SetSelectedRow(list->FindRow(0, kind));
        Trigger(dialog, "btnOK");
    });
    return Trigger(editor, "btnNewAtta");
}
}

class TestDocumentEditor : public QObject {
    Q_OBJECT

private slots:
    void initTestCase() { RegisterModuleDataClass<TZVDocumentData>(); }

    void aBlankOneKeepsWhatWasWrittenAndIsStoredOnce()
    {
        Desk desk;
        AnswerDialog([](QWidget &dialog) { Trigger(dialog, "btnCancel"); });
        TfrmDocumentEdit &editor = desk.New({});
        QTest::keyClick(editor.findChild<QLineEdit *>("edtDocName"), Qt::Key_Home);
        QTest::keyClicks(editor.findChild<QLineEdit *>("edtDocName"), "Nytt ");
        QVERIFY(Attach(editor, "Text") && Attach(editor, "Text") && Write(editor, "Hej ā"));
        const QTemporaryDir folder;
        QStringList files;
        for (const auto &[name, content] : {std::pair("a.txt", "a"), {"d.docx", "d"}, {"e.txt", ""}}) {
            QFile file(files.emplace_back(folder.filePath(name)));
            QVERIFY(file.open(QFile::WriteOnly) && file.write(content) >= 0);
        }
        {
            Answers answers;
            editor.AddFiles(files);
            QVERIFY2(answers.texts.size() == 1 && answers.texts[0].endsWith(":\r\nd.docx\r\ne.txt"), qPrintable(answers.texts.join('|')));
        }
        QVERIFY(Attach(editor, "Hälsointyg"));

        desk.clinic.Run("CREATE TRIGGER Fails BEFORE INSERT ON DocumentAttachment BEGIN SELECT RAISE(ABORT, 'full'); END");
        QVERIFY_THROWS_EXCEPTION(FacadeError, editor.Save());
        desk.clinic.Run("DROP TRIGGER Fails");
        QVERIFY(editor.Save() && !editor.HasUnsavedChanges());
        const DataRowID id = desk.Newest();
        QCOMPARE(Names(id), QStringList({"Attachment 2", "a", "Hälsointyg"}));
        QCOMPARE(Stored(id).Head().name, "Nytt Document");

        Choose(editor, 1);
        QVERIFY(Write(editor, ""));
        Choose(editor, 2);
        QVERIFY(Type(editor, "edtAttaName", "Anteckning"));
        Answers answers;
        QVERIFY(editor.Save());
        QCOMPARE(answers.texts, QStringList{"Can not save empty attachment"});
        QCOMPARE(desk.Newest(), id);
        QCOMPARE(Names(id), QStringList({"Anteckning", "Hälsointyg"}));
        QVERIFY(&desk.New("DisChooseBox|True") != &editor);
    }

    // Nothing is stored by then: the letter would stay here without a word.
    void aLetterBegunWithAnotherTemplateIsStillToLeave()
    {
        Desk desk;
        auto settings = TZVDocumentSettings::Load();
        settings.saveSend = true;
        settings.newStarts = false;
        settings.Save();
        TfrmDocumentEdit &editor = desk.New({});
        const Answers answers{mrYes};
        AnswerDialog([](QWidget &dialog) {
            auto *const list = dialog.findChild<TZVTreeList *>("cxTLDoc");
            for (int i = 0; i < list->GetRowCount(); ++i)
                if (list->GetRow(i)->GetParent() && list->GetRow(i)->GetTag() == 1)
                    list->SetSelectedRow(i);
            QVERIFY(Trigger(dialog, "btnOK"));
        });
        QVERIFY(Trigger(editor, "btnNewTemplate"));
        for (const bool takesMessages : {true, false, true}) {
            editor.SetAddressID(desk.Address(takesMessages ? "City Clinic" : "BVC Söder"));
            QCOMPARE(editor.IsSendChecked(), takesMessages);
        }
    }

    // The first words of a letter were lost on the pin of the panel beside it.
    void aNewOneBeginsWhereItIsWritten()
    {
        Desk desk;
        desk.Open<TfrmDocumentOverView>("miDocument;mcOverView;-1:");
        for (const auto &[parameters, field] : {std::pair("TemplateId|1", "memText"), {"DisChooseBox|True", "edtDocName"}}) {
            TfrmDocumentEdit &editor = desk.New(parameters);
            QVERIFY(QApplication::focusWidget());
            QCOMPARE(QApplication::focusWidget()->objectName(), field);
            editor.DataSaved();
            editor.CloseFrame();
        }
    }

    void aLetterIsAddressedTrackedAndSent()
    {
        Desk desk;
        TfrmDocumentEdit &editor = desk.New("TemplateId|1");
        const int sent = desk.Count("MessageOut");
        Answers answers;
        QVERIFY(Write(editor, "Bästa kollega") && Trigger(editor, "btnSave") && !Trigger(editor, "cbSend"));
        QCOMPARE(answers.texts, QStringList{"This document ought to be addressed.\r\nSave anyway?"});
        editor.SetAddressID(desk.Address("Old Lab"));
        QVERIFY(!Trigger(editor, "cbSend"));
        editor.SetAddressID(desk.Address("City Clinic"));
        QCOMPARE(editor.windowTitle(), "New document - Brev to City Clinic");
        QVERIFY(Trigger(editor, "cbDraft") && !Trigger(editor, "cbSend") && Trigger(editor, "cbDraft"));
        TestPrinter printer;
        TestPrinter::Confirm();
        editor.Print();
        QVERIFY2(printer.words.contains("Bästa kollega") && printer.words.contains("City Clinic") && printer.words.endsWith("Responsible: Anna Berg, Läkare. Not signed")
                 && !printer.words.contains("Casebook"), qPrintable(printer.words));
        QVERIFY(Trigger(editor, "cbSend") && Trigger(editor, "btnSave"));
        const DataRowID id = desk.Newest();
        QCOMPARE(desk.Count("MessageOut"), sent + 1);
        QCOMPARE(Stored(id).tracking.Date("DoneBefore"), Today().AddDays(14));

        desk.clinic.Run("UPDATE MessageOut SET AckRecv = ?", {Now()});          // the receiver has it
        answers.texts.clear();
        TfrmDocumentEdit &again = desk.Edit(id);
        QVERIFY(!again.HasUnsavedChanges());
        QVERIFY(Type(again, "edtAttaName", "Brev 2") && Trigger(again, "cbSend") && Trigger(again, "cbSend") && Trigger(again, "btnSave"));
        QCOMPARE(Stored(id).Head().name, "Brev 2");
        TfrmDocumentEdit &third = desk.Edit(id);
        QVERIFY(Trigger(third, "cbSend") && Trigger(third, "btnSave"));
        QCOMPARE(answers.texts, QStringList({"This document has been sent", "Previous version has been sent.\r\nDo You wish to continue?"}));
        QCOMPARE(desk.Count("MessageOut"), sent + 1);
    }

    // In the lists it looks like one that its receiver has, and everybody would wait for the answer.
    void aLetterThatNobodyHasSentSaysSoOnce()
    {
        Desk desk;
        Answers answers;
        for (const bool isDraftFirst : {false, true}) {
            TfrmDocumentEdit &editor = desk.New("TemplateId|1");
            editor.SetAddressID(desk.Address("City Clinic"));
            QVERIFY(Write(editor, "Bästa kollega") && (!isDraftFirst || Trigger(editor, "cbDraft")) && editor.Save());
            QCOMPARE(answers.texts, QStringList(isDraftFirst ? 0 : 1, "This has not been sent."));
            Choose(editor, 0);
            QVERIFY((!isDraftFirst || Trigger(editor, "cbDraft")) && Type(editor, "memComment", "Brådskar") && editor.Save());
            QVERIFY(Type(editor, "memComment", "Brådskar mycket") && editor.Save());
            QCOMPARE(answers.texts, QStringList{"This has not been sent."});
            editor.CloseFrame();
            answers.texts.clear();
        }
    }

    void aDraftThatWasSignedMeanwhileStaysADraft()
    {
        Desk desk;
        TfrmDocumentEdit &editor = desk.New("TemplateId|1");
        editor.SetAddressID(desk.Address("City Clinic"));
        QVERIFY(Write(editor, "Bästa") && Trigger(editor, "cbDraft") && editor.Save());
        const DataRowID id = desk.Newest();
        Ask(&IDocument::SignDocument, id, 1);
        QVERIFY(!Stored(id).Head().draft);
        Choose(editor, 0);
        QVERIFY(Type(editor, "memComment", "x") && editor.Save());
        QVERIFY(Stored(id).Head().draft);

        Ask(&IDocument::SignDocument, id, 2);
        editor.findChild<QPlainTextEdit *>("memWComm")->setPlainText("Ring");      // it is only tracked
        QVERIFY(editor.Save() && Stored(id).Head().signedBy);
        QVERIFY(Type(editor, "memComment", "y") && editor.Save());
        QVERIFY(!Stored(id).Head().draft);
    }

    void aLetterThatCouldNotLeaveIsSentByTheNextSave()
    {
        // After the second the editor would no longer offer it for sending either, when it shows what it has stored: a letter, a form.
        for (const auto &[refuse, allow, docTemplate, field] : {
                 std::tuple("CREATE TRIGGER Fails BEFORE INSERT ON MessageOut BEGIN SELECT RAISE(ABORT, 'full'); END", "DROP TRIGGER Fails", "TemplateId|1", "memText"),
                 {"UPDATE MessageType SET Active = 0", "UPDATE MessageType SET Active = 1", "TemplateId|1", "memText"},
                 {"UPDATE MessageType SET Active = 0", "UPDATE MessageType SET Active = 1", "TemplateId|2", "Purpose"}}) {
            Desk desk;
            TfrmDocumentEdit &editor = desk.New(docTemplate);
            const int sent = desk.Count("MessageOut");
            editor.SetAddressID(desk.Address("City Clinic"));
            editor.findChild<QCheckBox *>("cbxOut")->setChecked(true);
            QVERIFY(Type(editor, field, "Bästa kollega") && Trigger(editor, "cbSend"));
            desk.clinic.Run(refuse);
            QVERIFY_THROWS_EXCEPTION(FacadeError, editor.Save());
            desk.clinic.Run(allow);
            Answers answers;
            editor.CloseFrame();
            QCOMPARE(answers.texts, QStringList("What is to be sent has not been done yet. Do you want to close without it?"));
            const DataRowID id = desk.Newest();
            QVERIFY(Trigger(editor, "btnSave"));
            QCOMPARE(desk.Count("MessageOut"), sent + 1);
            QCOMPARE(desk.Newest(), id);
        }
    }

    // The message tells the receiver until when he is to answer, and somebody here notices when he does not.
    void aLetterIsStoredWithItsTrackingOrNotAtAll()
    {
        Desk desk;
        TfrmDocumentEdit &editor = desk.New("TemplateId|1");
        editor.SetAddressID(desk.Address("City Clinic"));
        QVERIFY(Write(editor, "Bästa kollega") && Trigger(editor, "cbSend"));
        const DataRowID last = desk.Newest();
        const int sent = desk.Count("MessageOut");
        desk.clinic.Run("CREATE TRIGGER Fails BEFORE INSERT ON DocWatch BEGIN SELECT RAISE(ABORT, 'full'); END");
        QVERIFY_THROWS_EXCEPTION(FacadeError, editor.Save());
        QVERIFY(desk.Newest() == last && desk.Count("MessageOut") == sent && editor.HasUnsavedChanges());
        desk.clinic.Run("DROP TRIGGER Fails");
        QVERIFY(editor.Save() && !editor.HasUnsavedChanges());
        QCOMPARE(Stored(desk.Newest()).tracking.Date("DoneBefore"), Today().AddDays(14));
        QVERIFY(desk.clinic.Value("SELECT Msg FROM MessageOut ORDER BY MsgOutID DESC LIMIT 1").toString().contains("<AnswerBefore>"));

        // A colleague has another day for it. What is typed here stays, and the user reads what his own would replace.
        Recordset others = Ask(&IDocument::GetDocumentWatch, desk.Newest());
        others.Set("DoneBefore", Today().AddDays(3));
        others.Post();
        Ask(&IDocument::SaveDocumentWatch, others);
        editor.findChild<QPlainTextEdit *>("memWComm")->setPlainText("Ring");
        Choose(editor, 0);
        QVERIFY(Type(editor, "memComment", "Brådskar"));
        try {
            editor.Save();
            QFAIL("The colleague's day is gone.");
        } catch (const FacadeError &error) {
            QVERIFY2(error.Text().contains(others.Text("DoneBefore")), qPrintable(error.Text()));
        }
        QVERIFY(Stored(desk.Newest()).Head().comment.isEmpty());
        const Answers answers;          // the letter is called back
        QVERIFY(editor.Save() && Stored(desk.Newest()).Head().comment == "Brådskar" && Stored(desk.Newest()).tracking.Text("Comment") == "Ring");
        QVERIFY(answers.texts.value(0).startsWith("This version has not been sent.") && answers.texts.size() == 1);
    }

    void anAnswerGoesBackAndItsMarkSurvivesAnOpenEditor()
    {
        Desk desk;
        const DataRowID question(902);
        desk.clinic.Run("UPDATE DataRow SET Private = 1 WHERE DataRowID = ?", {question});
        TfrmDocumentEdit &open = desk.Edit(question);
        {
            const Answers alsoPrivate{mrYes};
            static_cast<TZVDocumentData *>(desk.active->FindModule(miDocument))->OpenNewLinkedDocument(question, 4, BuildDocumentData(Stored(question)));
            QApplication::processEvents();
        }
        auto &answer = *qobject_cast<TfrmDocumentEdit *>(desk.active->GetActiveFrame());
        QVERIFY(&answer != &open && Trigger(answer, "cbSend"));
        desk.clinic.Run("UPDATE MessageType SET Active = 0");
        QVERIFY_THROWS_EXCEPTION(FacadeError, answer.Save());
        QVERIFY(!Stored(question).Head().answered);             // it is stored, and has not left
        desk.clinic.Run("UPDATE MessageType SET Active = 1");
        QVERIFY(Trigger(answer, "btnSave"));
        QVERIFY(Stored(desk.Newest()).Head().parent == question && Stored(desk.Newest()).Head().isPrivate);
        QCOMPARE(Stored(desk.Newest()).person.Text("Name"), Stored(question).person.Text("Name"));
        QVERIFY(desk.clinic.Value("SELECT Msg FROM MessageOut ORDER BY MsgOutID DESC LIMIT 1").toString().contains("<YourRef>CC-17<"));

        Answers answers{mrYes};
        QCOMPARE(&desk.Edit(question), &open);
        QVERIFY(Trigger(open, "btnDelAtta"));
        QCOMPARE(answers.texts.last(), "Cannot delete document ,\r\nthere are linked documents.");
        QVERIFY(Type(open, "memComment", "Läst") && Trigger(open, "btnSave"));
        const Document stored = Stored(question).Head();
        QVERIFY(stored.answered && !stored.deleted && stored.comment == "Läst");
    }

    void whatIsDeletedIsNoLongerToBeSent()
    {
        Desk desk;
        const QPointer editor = &desk.Edit(DataRowID(904));
        Answers answers{mrYes};
        QVERIFY(Trigger(*editor, "cbSend") && Trigger(*editor, "btnDelAtta"));
        QCOMPARE(answers.texts.size(), 1);
        QVERIFY(Stored(DataRowID(904)).Head().deleted && !editor->HasUnsavedChanges());
    }

    void whatStoodAtTheWrongPatientWaitsInTheInboxAgain()
    {
        Desk desk;
        desk.clinic.Run("UPDATE MessageIn SET Status = 'P' WHERE MsgInID = 1403");
        desk.clinic.Run("INSERT INTO MessageInLog (MsgInLogID, MsgInID, Created, Code, Comment) VALUES (1, 1403, '2024-06-14', 'DRID', '904')");
        const auto status = [&] { return desk.clinic.Value("SELECT Status FROM MessageIn WHERE MsgInID = 1403").toString(); };
        TfrmDocumentEdit &editor = desk.Edit(DataRowID(904));
        Answers answers{mrYes, mrCancel, mrYes, mrYes};
        QVERIFY(Trigger(editor, "btnDelAtta"));
        QVERIFY(!Stored(DataRowID(904)).Head().deleted && status() == "P");
        QVERIFY(Trigger(editor, "btnDelAtta"));
        QVERIFY(Stored(DataRowID(904)).Head().deleted && status() == "U");
    }

    void aReceiverWhoWasTypedIsStoredWithoutAnAddress_data()
    {
        QTest::addColumn<QStringList>("typed");         // by row
        QTest::addColumn<QString>("to");
        QTest::newRow("person") << QStringList{"Lisa Ek", "Kirurg"} << "Lisa Ek, Kirurg";
        QTest::newRow("title") << QStringList{"", "Kirurg"} << "Kirurg";
        QTest::newRow("town") << QStringList{"", "", "", "", "", "", "Lund"} << "Lund";
    }
    void aReceiverWhoWasTypedIsStoredWithoutAnAddress()
    {
        QFETCH(QStringList, typed);
        QFETCH(QString, to);
        Desk desk;
        TfrmDocumentEdit &editor = desk.New("TemplateId|1");
        for (int row = 0; row < typed.size(); ++row)
            editor.findChild<TZVTreeList *>("cxTAddr")->GetRow(row)->GetCell(1)->SetText(typed[row]);
        const Answers answers{mrYes};
        QVERIFY(Write(editor, "Bästa kollega") && editor.Save());
        QCOMPARE(answers.texts, QStringList{"This document ought to be addressed.\r\nSave anyway?"});
        const auto *const view = desk.Open<TfrmDocumentView>(OpenFrameText(miDocument, mcView, vsView, editor.dataRowID));
        const QString shown = view->findChild<TfrViewheader *>()->PreView->RichView1->toPlainText().simplified();
        QVERIFY2(shown.contains(": " + to) || shown.contains(' ' + to + ' '), qPrintable(shown));
        TfrmDocumentEdit &again = desk.Edit(editor.dataRowID);
        for (int row = 0; row < typed.size(); ++row)
            QCOMPARE(again.findChild<TZVTreeList *>("cxTAddr")->GetRow(row)->GetText(1), typed[row]);
    }

    // The line breaks while the stored letter is read again, and closing asked about "Send". "No" left the half of it open.
    void aLetterThatIsHalfReadIsNotStoredOverTheWhole()
    {
        for (int call = 5; call < 14; ++call) {
            Desk desk;
            const QPointer editor = &desk.New("TemplateId|1");
            editor->SetAddressID(desk.Address("City Clinic"));
            QVERIFY(Write(*editor, "Bästa kollega") && (editor->IsSendChecked() || Trigger(*editor, "cbSend")));
            const Answers answers;
            const int before = desk.Count("ToSend") + desk.Count("MessageOut");
            {
                const BrokenLine line(call);
                guarded(nullptr, [&] { Trigger(*editor, "btnSave"); });
            }
            QCOMPARE(desk.Count("ToSend") + desk.Count("MessageOut"), before + 1);         // it still waits
            if (editor && desk.active->GetActiveFrame() == editor) {
                Choose(*editor, 0);
                Type(*editor, "memComment", "Obs");
                guarded(nullptr, [&] { Trigger(*editor, "btnSave"); });
            }
            QCOMPARE(Stored(desk.Newest()).address.Text("Name"), "City Clinic");
        }
    }

    // A message names nobody whom the address book does not have, but a letter on paper does.
    void aTypedPersonStaysWhenSendWasOnlyTried()
    {
        Desk desk;
        TfrmDocumentEdit &editor = desk.New("TemplateId|1");
        editor.findChild<TZVTreeList *>("cxTAddr")->GetRow(0)->GetCell(1)->SetText("Lisa Ek");
        editor.SetAddressID(desk.Address("City Clinic"));               // where she works is looked up then
        for (int i = 0; i < 2; ++i)
            QVERIFY(Trigger(editor, "cbSend"));
        const Answers answers;                      // it has not been sent
        QVERIFY(Write(editor, "Bästa kollega") && editor.Save());
        QCOMPARE(Stored(editor.dataRowID).person.Text("Name"), "Lisa Ek");
        editor.SetAddressID(desk.Address("BVC Söder"));
        QCOMPARE(editor.findChild<TZVTreeList *>("cxTAddr")->GetRow(0)->GetText(1), "");
    }

    // In the casebook of another patient it brought the receiver and the remarks of this one, and could never be saved.
    void aMacroBeginsADocumentAndNoAnswer()
    {
        Desk desk;
        const DataRowID question(902);
        static_cast<TZVDocumentData *>(desk.active->FindModule(miDocument))->OpenNewLinkedDocument(question, 4, BuildDocumentData(Stored(question)));
        QApplication::processEvents();
        QVERIFY(qobject_cast<TfrmDocumentEdit *>(desk.active->GetActiveFrame()));
        QCOMPARE(desk.active->GetLayoutCommand(false, false), "miDocument;mcNew;vsNew:-1:TemplateId|4");
    }

    void anAnswerIsToItsOwnQuestion()
    {
        Desk desk;
        TfrmDocumentEdit &letter = desk.New("DisChooseBox|True");
        QCOMPARE(&desk.New("DId|902:DName|Remiss"), &letter);
        TfrmDocumentEdit &answer = desk.New("DId|902:DisChooseBox|True");
        QVERIFY(&answer != &letter);
        QCOMPARE(&desk.New("DId|902:DisChooseBox|True"), &answer);
        QVERIFY(&desk.New("DId|904:DisChooseBox|True") != &answer);
    }

    void anAnswerWithoutAReceiverIsAskedAbout()
    {
        Desk desk;
        const DataRowID question(902);
        desk.clinic.Run("DELETE FROM DocumentAddress WHERE DataRowID = ?", {question});
        static_cast<TZVDocumentData *>(desk.active->FindModule(miDocument))->OpenNewLinkedDocument(question, 4, BuildDocumentData(Stored(question)));
        QApplication::processEvents();
        auto &answer = *qobject_cast<TfrmDocumentEdit *>(desk.active->GetActiveFrame());
        Answers answers;
        QVERIFY(Trigger(answer, "btnSave"));
        QCOMPARE(answers.texts, QStringList{"This document ought to be addressed.\r\nSave anyway?"});
        QVERIFY(!Stored(question).Head().answered);
    }

    void anAnswerThatGoesOnPaperAfterAllAnswers()
    {
        for (const bool isRefused : {true, false}) {
            Desk desk;
            const MessageFolders folders(desk.clinic);
            desk.clinic.Run("UPDATE Document SET ParentDataRowID = 902, Type = 'F', Direction = 'O' WHERE DataRowID = 904");
            Answers answers;
            if (isRefused)
                desk.clinic.Run("INSERT INTO ToSend (DataRowID, Description, Created, CreatedBy) VALUES (904, 'Refused by City Clinic', ?, 100012)", {Now()});
            else
                QVERIFY(Trigger(desk.Edit(DataRowID(904)), "cbSend") && Trigger(*desk.active->GetActiveFrame(), "btnSave"));
            desk.clinic.Run("UPDATE Document SET Answered = 0 WHERE DataRowID = 902");
            TfrmDocumentEdit &editor = desk.Edit(DataRowID(904));
            QVERIFY(editor.IsSendChecked() && Trigger(editor, "cbSend") && Type(editor, "memComment", "Brev") && Trigger(editor, "btnSave"));
            QVERIFY2(Stored(DataRowID(902)).Head().answered, qPrintable(answers.texts.join('|')));
            QCOMPARE(folders.Waiting(), 0);
        }
    }

    void aTemplateThatCannotBeReadLeavesTheAnswerPrivate()
    {
        Desk desk;
        desk.clinic.Run("UPDATE DataRow SET Private = 1 WHERE DataRowID = 902");
        Answers answers{mrYes, mrYes};
        TfrmDocumentEdit &editor = desk.New("DId|902:DisChooseBox|True");
        QVERIFY(Type(editor, "memComment", "Läst"));
        desk.clinic.Run("ALTER TABLE DocType RENAME TO Away");
        InstallErrorHandler();
        Trigger(editor, "btnNewTemplate");
        desk.clinic.Run("ALTER TABLE Away RENAME TO DocType");
        QCOMPARE(answers.texts.size(), 3);              // private, replace, the failure
        QVERIFY(editor.Save());
        QVERIFY(Stored(desk.Newest()).Head().comment == "Läst" && Stored(desk.Newest()).Head().isPrivate);
    }

    void whatIsTypedIntoAFormAfterASaveIsSavedToo()
    {
        Desk desk;
        TfrmDocumentEdit &editor = desk.New("TemplateId|2");
        QVERIFY(Type(editor, "Purpose", "Körkort") && editor.Save() && !editor.HasUnsavedChanges());
        QVERIFY(Type(editor, "Purpose", "Sjömansintyg"));
        QVERIFY(editor.HasUnsavedChanges());
        QVERIFY(editor.Save());
        QVERIFY(Stored(desk.Newest()).attachments.Text("AttachmentData").contains("Sjömansintyg"));

        editor.CloseFrame();
        desk.clinic.Run("UPDATE DataRowVersion SET OwnedBy = 14 WHERE DataRowID = ?", {desk.Newest()});
        QCOMPARE(desk.Edit(desk.Newest()).findChild<QLabel *>("Doctor")->text(), "Karin Ek");
    }

    void aColleagueOfAnotherUnitWhoCorrectsACertificateDoesNotMoveItThere()
    {
        Desk desk;
        desk.clinic.Run("UPDATE DocType SET DocFormID = (SELECT DocFormID FROM DocForm WHERE FormName = 'Certificate') WHERE DocTypeID = 2");
        TfrmDocumentEdit &editor = desk.New("TemplateId|2");
        QVERIFY(Type(editor, "Employer", "Norra skolan") && editor.Save());
        QCOMPARE(editor.findChild<QLabel *>("HeadUnit")->text(), "Norra enheten");
        editor.CloseFrame();
        desk.clinic.Run("UPDATE DataRow SET UnitID = 4 WHERE DataRowID = ?", {desk.Newest()});
        QCOMPARE(desk.Edit(desk.Newest()).findChild<QLabel *>("HeadUnit")->text(), "Södra enheten");
    }

    void aCommentLeavesTheCertificateAsItWasWritten()
    {
        Desk desk;
        desk.clinic.Run("UPDATE DocType SET DocFormID = (SELECT DocFormID FROM DocForm WHERE FormName = 'Certificate') WHERE DocTypeID = 2");
        QVERIFY(desk.New("TemplateId|2").Save());
        const DataRowID written = desk.Newest();
        const auto editElsewhere = [&](int unit) -> TfrmDocumentEdit & {
            desk.active->GetActiveFrame()->CloseFrame();
            desk.clinic.Run("UPDATE DataRow SET UnitID = ? WHERE DataRowID = ?", {unit, written.value});
            return desk.Edit(written);
        };
        const auto pages = [written] { return Stored(written).attachments.Bytes("Attachment"); };
        const QByteArray before = pages();
        TfrmDocumentEdit &editor = editElsewhere(4);
        Choose(editor, 1);
        QVERIFY(!editor.HasUnsavedChanges());           // it was only looked at
        Choose(editor, 0);
        QVERIFY(Type(editor, "memComment", "Kopia till skolan") && editor.Save());
        QCOMPARE(pages(), before);
        Choose(editor, 1);
        QVERIFY(Type(editor, "Employer", "Norra skolan") && editor.Save());
        const QByteArray changed = pages();
        QVERIFY(changed != before);

        // A draft is completed with the names of that day.
        QVERIFY(Trigger(editor, "cbDraft") && editor.Save());
        QCOMPARE(pages(), changed);
        TfrmDocumentEdit &draft = editElsewhere(3);
        QVERIFY(Trigger(draft, "cbDraft") && draft.Save());
        QVERIFY(pages() != changed);

        // One that was loaded without its pages gets them.
        const QByteArray completed = pages();
        desk.clinic.Run("UPDATE DocumentContent SET Attachment = NULL");
        TfrmDocumentEdit &loaded = editElsewhere(3);
        QVERIFY(Type(loaded, "memComment", "Ring") && loaded.Save());
        QCOMPARE(pages(), completed);
    }

    // The screen shows the names of today. What is signed already stays.
    void whoSignsACertificateSignsWhatHeSees()
    {
        Desk desk;
        desk.clinic.Run("UPDATE DocType SET DocFormID = (SELECT DocFormID FROM DocForm WHERE FormName = 'Certificate') WHERE DocTypeID = 2");
        for (const bool isMoved : {false, true}) {
            QVERIFY(Type(desk.New("TemplateId|2"), "Employer", "Norra skolan") && Trigger(*desk.active, "btnSave"));
            const DataRowID written = desk.Newest();
            const auto sign = [&](int unit) {
                const QByteArray before = Stored(written).attachments.Bytes("Attachment");
                desk.clinic.Run("UPDATE DataRow SET UnitID = ? WHERE DataRowID = ?", {unit, written.value});
                return Trigger(desk.Edit(written), "btnSign") && Stored(written).Head().signedBy && Stored(written).attachments.Bytes("Attachment") != before;
            };
            QCOMPARE(sign(isMoved ? 4 : 3), isMoved);
            QVERIFY(!sign(isMoved ? 3 : 4));
            QCOMPARE(Stored(written).Head().version, isMoved ? 2 : 1);
            const QByteArray pages = Stored(written).attachments.Bytes("Attachment");
            QVERIFY(Type(desk.Edit(written), "memComment", "Kopia till skolan") && Trigger(*desk.active, "btnSign"));
            QCOMPARE(Stored(written).attachments.Bytes("Attachment"), pages);
        }
    }

    void aFormThatNamesWhoSignsItIsWrittenWhenItIsSigned()
    {
        Desk desk;
        const QByteArray form = CoReport::CreateRemote("localhost")->GetForm(desk.clinic.Login("admin"), 901).Bytes("Form");
        const QByteArray naming = QByteArray(form).replace("DataPipeline = 'Careliable'; DataField = 'Name'", "DataPipeline = 'DocumentInfo'; DataField = 'SignedByName'");
        QVERIFY(naming != form);
        desk.clinic.Run("UPDATE DocForm SET Form = ? WHERE DocFormID = 901", {naming});
        QVERIFY(desk.New("TemplateId|2").Save());
        const DataRowID written = desk.Newest();
        const QByteArray pages = Stored(written).attachments.Bytes("Attachment");
        QVERIFY(Trigger(desk.Edit(written), "btnSign"));
        QVERIFY(Stored(written).Head().signedBy && Stored(written).attachments.Bytes("Attachment") != pages);
        const int version = Stored(written).Head().version;
        QVERIFY(Trigger(desk.Edit(written), "btnSign"));            // as who countersigns does
        QCOMPARE(Stored(written).Head().version, version);
    }

    void aLetterGoesOnNamingWhomItWentTo()
    {
        Desk desk;
        const Answers answers;          // it is not sent
        TfrmDocumentEdit &editor = desk.New("TemplateId|1");
        editor.SetAddressID(desk.Address("City Clinic"));
        QVERIFY(Write(editor, "Bästa kollega") && editor.Save());
        const DataRowID letter = desk.Newest();
        editor.CloseFrame();
        desk.clinic.Run("UPDATE Address SET Name = 'Rehab City' WHERE Name = 'City Clinic'");
        TfrmDocumentEdit &again = desk.Edit(letter);
        QVERIFY(Type(again, "memComment", "Ring om svar saknas") && again.Save());
        QCOMPARE(Stored(letter).address.Text("Name"), "City Clinic");
        Choose(again, 1);
        QVERIFY(Write(again, "Ny bedömning") && again.Save());
        QCOMPARE(Stored(letter).address.Text("Name"), "Rehab City");
        // A draft has not gone anywhere yet.
        QVERIFY(Trigger(again, "cbDraft") && again.Save());
        again.CloseFrame();
        desk.clinic.Run("UPDATE Address SET Name = 'City Clinic' WHERE Name = 'Rehab City'");
        TfrmDocumentEdit &draft = desk.Edit(letter);
        QVERIFY(Trigger(draft, "cbDraft") && draft.Save());
        QCOMPARE(Stored(letter).address.Text("Name"), "City Clinic");
    }

    void fieldsOfAFormWithOneNameKeepWhatIsTyped()
    {
        Desk desk;
        QByteArray form = CoReport::CreateRemote("localhost")->GetForm(desk.clinic.Login("admin"), 901).Bytes("Form");
        form.replace("'Undersökt'", "'Avser'").replace("'Bedömning'", "'Avser'");
        desk.clinic.Run("UPDATE DocForm SET Form = ? WHERE DocFormID = 901", {form});
        TfrmDocumentEdit &editor = desk.New("TemplateId|2");
        QVERIFY(Type(editor, "Purpose", "Körkort") && Type(editor, "Findings", "Får inte köra bil") && editor.Save());         // the day between them is empty
        editor.CloseFrame();
        TfrmDocumentEdit &again = desk.Edit(desk.Newest());
        Choose(again, 1);
        QCOMPARE(ui::FieldText(again.findChild<QWidget *>("Purpose")), "Körkort");
        QCOMPARE(ui::FieldText(again.findChild<QWidget *>("Findings")), "Får inte köra bil");
    }

    void whatWasWrittenKeepsItsFormWhenThatIsRedrawn_data()
    {
        QTest::addColumn<bool>("isLoaded");
        QTest::newRow("in the designer") << false;
        QTest::newRow("by a file") << true;
    }
    void whatWasWrittenKeepsItsFormWhenThatIsRedrawn()
    {
        QFETCH(bool, isLoaded);
        Desk desk;
        desk.clinic.Run("INSERT INTO WorkFor (UserID, UnitID, JournalTypeID, WorkForID) VALUES (12, 3, 7, 14)");       // Anna may write for Karin
        TfrmDocumentEdit &open = desk.New("TemplateId|2");
        QVERIFY(Type(open, "Findings", "Får köra bil") && open.Save());
        const DataRowID written = desk.Newest();

        const Ticket admin = desk.clinic.Login("admin");
        Recordset form = CoReport::CreateRemote("localhost")->GetForm(admin, 901);
        const QByteArray redrawn = form.Bytes("Form").replace("UserName = 'Bedömning'", "UserName = 'Slutsats'");
        QVERIFY(redrawn != form.Bytes("Form"));
        if (isLoaded) {
            const QTemporaryDir folder;
            const auto write = [&](const char *name, const QByteArray &text) {
                QFile file(folder.filePath(name));
                return file.open(QFile::WriteOnly) && file.write(text) == text.size();
            };
            QVERIFY(write("form.rpt", redrawn) && write("form.json", R"({"rows": {"DocForm": [{"DocFormID": 901, "Form": "@form.rpt"}]}})"));
            LoadFiles(desk.clinic.server, desk.clinic.store, {folder.filePath("form.json")});
        } else {
            form.Set("Form", QVariant(redrawn));
            form.Post();
            CoReport::CreateRemote("localhost")->SaveForm(admin, form);
        }

        auto *const liable = open.findChild<TZVDropFormLabel *>("lblLiable");       // it was open all the time
        liable->DropDown();
        auto *const persons = liable->GetPopUp()->findChild<QListWidget *>("lstWorkFor");
        persons->setCurrentItem(persons->findItems("Karin Ek", Qt::MatchStartsWith).value(0));
        QVERIFY(Trigger(*liable->GetPopUp(), "btnOk"));
        QVERIFY(Type(open, "Purpose", "Körkort") && open.Save());
        QCOMPARE(open.findChild<QLabel *>("Doctor")->text(), "Karin Ek");
        open.CloseFrame();
        TfrmDocumentEdit &again = desk.Edit(written);
        Choose(again, 1);
        QVERIFY(Type(again, "Purpose", "Sjömansintyg") && again.Save());
        const QString values = Stored(written).attachments.Text("AttachmentData");
        for (const char *const text : {"Bedömning", "Får köra bil", "Sjömansintyg"})
            QVERIFY2(values.contains(text), qPrintable(values));
        again.CloseFrame();

        Answers answers;
        QVERIFY(desk.New({}, written.value).Save());
        QCOMPARE(answers.texts, QStringList());
        QVERIFY(desk.Newest() != written);
        QCOMPARE(Stored(desk.Newest()).attachments.Text("AttachmentData"), values);
        QVERIFY(desk.New("TemplateId|2").Save());
        QVERIFY(Stored(desk.Newest()).attachments.Text("AttachmentData").contains("Slutsats"));

        desk.clinic.Run("UPDATE DocForm SET Active = 0 WHERE DocFormID = 901");
        desk.New({}, written.value);
        QCOMPARE(answers.texts, QStringList{"The form is not active"});
    }

    void theFormNamesTheDoctorWhoIsChosenWhenItIsSaved()
    {
        Desk desk;
        TfrmDocumentEdit &editor = desk.New("TemplateId|2");
        QVERIFY(Type(editor, "Purpose", "Körkort"));
        desk.active->GetParty()->SetUseTime(true);          // the casebook asks for day and doctor at the first record
        desk.active->events.chooseDate = [&] { desk.active->GetParty()->workFor = desk.session.GetUser(UserDataID(100014)); };
        QVERIFY(editor.Save());
        const auto *const view = desk.Open<TfrmDocumentView>(OpenFrameText(miDocument, mcView, vsView, desk.Newest()));
        view->findChild<TZVTreeList *>("cxTLDoc")->SetSelectedRow(1);
        TestPrinter printer;
        TestPrinter::Confirm();
        desk.active->GetActiveFrame()->Print();
        QVERIFY2(printer.words.contains("Körkort") && printer.words.contains("Karin Lund"), qPrintable(printer.words));
    }

    void aDraftSaysSoOnEachPage()
    {
        Desk desk;
        TestPrinter printer;
        const auto marked = [&](TZVFrame &frame) {
            TestPrinter::Confirm();
            frame.Print();
            return printer.words.count("Draft") >= printer.pages;
        };
        TfrmDocumentEdit &editor = desk.New("TemplateId|2");        // a certificate, which has no line for it
        QVERIFY(Type(editor, "Purpose", "Körkort") && !marked(editor));
        QVERIFY(Trigger(editor, "cbDraft") && marked(editor));
        QCOMPARE(printer.pages, 2);
        QVERIFY(editor.Save());
        const DataRowID certificate = desk.Newest();

        desk.clinic.Run("UPDATE DataRowVersion SET Draft = 1 WHERE DataRowID IN (901, 902, 903, 904)");
        for (const DataRowID id : {certificate, DataRowID(901), DataRowID(902), DataRowID(903), DataRowID(904)}) {
            auto *const view = desk.Open<TfrmDocumentView>(OpenFrameText(miDocument, mcView, vsView, id));
            auto *const tree = view->findChild<TZVTreeList *>("cxTLDoc");
            for (int row = 0; row < tree->GetRowCount(); ++row) {
                tree->SetSelectedRow(row);
                QVERIFY2(marked(*view), qPrintable(tree->GetRow(row)->GetText(0) + ": " + printer.words));
            }
        }
        auto *const view = desk.Open<TfrmDocumentView>(OpenFrameText(miDocument, mcView, vsView, certificate));
        view->findChild<TZVTreeList *>("cxTLDoc")->SetSelectedRow(1);
        Ask(&IDocument::SignDocument, certificate, 1);              // at another desk
        QVERIFY(!marked(*view) && printer.words.contains("Körkort"));
    }

    void sendingOrTrackingASignedOneLeavesItSigned()
    {
        Desk desk;
        const DataRowID referral(904);
        Ask(&IDocument::SignDocument, referral, 1);
        TfrmDocumentEdit &editor = desk.Edit(referral);
        editor.findChild<QPlainTextEdit *>("memWComm")->setPlainText("Ring");
        QVERIFY(Trigger(editor, "cbSend") && Trigger(editor, "btnSave"));
        QCOMPARE(Stored(referral).tracking.Text("Comment"), "Ring");
        QCOMPARE(Stored(referral).Head().version, 1);
        QVERIFY(Stored(referral).Head().signedBy);

        Answers answers;
        desk.clinic.Run("UPDATE MessageOut SET AckRecv = ?", {Now()});          // the receiver has it
        const int sent = desk.Count("MessageOut");
        TfrmDocumentEdit &again = desk.Edit(referral);
        QVERIFY(Trigger(again, "cbSend") && again.Save());
        QCOMPARE(desk.Count("MessageOut"), sent + 1);

        // What a colleague has written meanwhile does not leave unseen.
        DocumentRows other = Stored(referral);
        other.document.Set("Comment", "Ändrad");
        other.document.Post();
        Ask(&IDocument::SaveDocument, other.document, other.attachments, other.address, other.person);
        QVERIFY(Trigger(again, "cbSend"));
        const Answers agreed{mrYes};        // the form says that the second message waits, but it was called back, and the receiver has the first
        QVERIFY_THROWS_EXCEPTION(FacadeError, again.Save());
        QCOMPARE(desk.Count("MessageOut"), sent + 1);
    }

    void aChangedAttachmentIsNotCoveredByTheFormerSignature()
    {
        Desk desk;
        const DataRowID certificate(905);
        Ask(&IDocument::SignDocument, certificate, 1);
        TfrmDocumentEdit &editor = desk.Edit(certificate);
        Choose(editor, 1);
        QVERIFY(Write(editor, "Ny text") && Trigger(editor, "btnSave"));
        QCOMPARE(Stored(certificate).Head().version, 2);
        QVERIFY(!Stored(certificate).Head().signedBy);
    }

    void whatWaitsOnTheListLeavesWithTheOwnersSave()
    {
        Desk desk;
        const DataRowID referral(904);
        dynamic_cast<IDRMsgOut &>(*CoDocument::CreateRemote("localhost")).SetToSend(FrameData()->ticket, referral, "Document to City Clinic");
        const int sent = desk.Count("MessageOut");
        TfrmDocumentEdit &editor = desk.Edit(referral);
        QVERIFY(editor.IsSendChecked() && Type(editor, "memComment", "Brådskar") && Trigger(editor, "btnSave"));
        QCOMPARE(desk.Count("MessageOut"), sent + 1);
        QCOMPARE(desk.Count("ToSend WHERE DataRowID = 904"), 0);
    }

    // Siv may not send for Anna, so taking the tick away leaves the answer on Anna's list.
    void aCorrectedAnswerThatStillWaitsDoesNotAnswerItsQuestion()
    {
        Desk desk("siv");
        const MessageFolders folders(desk.clinic);
        const DataRowID question(902), answer(904);
        desk.clinic.Run("UPDATE Document SET ParentDataRowID = 902, Type = 'F', Direction = 'O' WHERE DataRowID = 904");
        desk.clinic.Run("UPDATE Document SET Answered = 0 WHERE DataRowID = 902");
        desk.clinic.Run("INSERT INTO ToSend (DataRowID, Description, Created, CreatedBy) VALUES (904, 'Refused by City Clinic', ?, 100012)", {Now()});
        Answers answers;
        TfrmDocumentEdit &editor = desk.Edit(answer);
        QVERIFY(editor.IsSendChecked() && Trigger(editor, "cbSend") && Type(editor, "memComment", "Brådskar") && Trigger(editor, "btnSave"));
        QCOMPARE(answers.texts, QStringList{"This version has not been sent.\r\nWhat is still to be sent waits on the \"To send\" list of Anna Berg."});
        QVERIFY(!Stored(question).Head().answered);
    }

    // "Send" is grey there, also for the doctor on whose list it would wait.
    void whatIsRedirectedToAPaperAddressHasNothingToSend()
    {
        for (const char *const login : {"anna", "siv"}) {
            Desk desk(login);
            const MessageFolders folders(desk.clinic);
            const DataRowID referral(904);
            Answers answers;
            const auto messages = std::dynamic_pointer_cast<IDRMsgOut>(CoDocument::CreateRemote("localhost"));
            const DocumentRows rows = Stored(referral);
            const auto message = NewZRKMessage();
            message.Body().ZRKDocument();
            QVERIFY(messages->SendVersion(desk.clinic.Open(), referral, 1, message.XML(), AddressID(1), rows.Head().unitID, rows.Head().patientID,
                                          rows.Head().ownedBy, 0));
            for (const char *const address : {"BVC Söder", "North Lab"}) {
                TfrmDocumentEdit &editor = desk.Edit(referral);
                editor.SetAddressID(desk.Address(address));
                QVERIFY(!editor.findChild<QCheckBox *>("cbSend")->isEnabled() && Trigger(editor, "btnSave"));
                QVERIFY(!folders.Waiting() && !GetSent(referral).waitsFor);
            }
            QCOMPARE(answers.texts, QStringList({"The message waits in the outbox", "Nothing of this is sent: what still waited is called back."}));
        }
    }

    // City Clinic has taken the referral before it could be called back, and refuses it then. It has gone to another on paper.
    void whatIsRedirectedToAPaperAddressDoesNotComeBack()
    {
        Desk desk;
        const MessageFolders folders(desk.clinic);
        const DataRowID referral(904);
        Answers answers;
        const auto send = [&] { return Trigger(desk.Edit(referral), "cbSend") && Trigger(*desk.active->GetActiveFrame(), "btnSave"); };
        QVERIFY(send() && !folders.Fetch().isEmpty() && send());
        QVERIFY(folders.SetSilent(true));
        TfrmDocumentEdit &editor = desk.Edit(referral);
        editor.SetAddressID(desk.Address("BVC Söder"));
        QVERIFY(Trigger(editor, "btnSave"));
        QVERIFY2(answers.texts.last().startsWith("The message folder does not answer."), qPrintable(answers.texts.join('|')));
        const QString sent = GetZRKMessage(LoadXMLBytes(folders.Fetch())).Envelope().Message().ID();
        // From now on the other clinic takes messages, too. It has the paper.
        desk.clinic.Run("UPDATE Address SET EID = 'ZRK-2201' WHERE AddressID = ?", {desk.Address("BVC Söder")});
        desk.clinic.Run("INSERT INTO AddressMessageType (AddressID, MsgType, ReceiptWanted) VALUES (?, 'ZRKDocument', 0)", {desk.Address("BVC Söder")});
        QVERIFY(folders.SetSilent(false));
        for (const bool isRefused : {false, true}) {
            if (isRefused)
                folders.Deliver(MessageFolders::Message("ZRKReceipt", "<Error>true</Error><OrgMessageID>" + sent + "</OrgMessageID>"));
            Ask(&ICommunication::GetInboxSummary);
            QCOMPARE(desk.clinic.Value("SELECT AppAckError FROM MessageOut WHERE AckRecv IS NOT NULL AND MsgID = ?", {sent}), QVariant(isRefused ? 1 : 0));
            QVERIFY(!GetSent(referral).waitsFor);
        }
    }

    void aRefusedReferralWhoseReceiverTakesNoMessagesAnyMoreLeavesTheListAloud()
    {
        Desk desk;
        const MessageFolders folders(desk.clinic);
        const DataRowID referral(904);
        Answers answers;
        QVERIFY(Trigger(desk.Edit(referral), "cbSend") && Trigger(*desk.active->GetActiveFrame(), "btnSave"));
        folders.Refuse();
        QVERIFY(GetSent(referral).waitsFor);
        desk.clinic.Run("UPDATE Address SET EID = NULL WHERE AddressID = 1");
        answers.texts.clear();
        QVERIFY(Type(desk.Edit(referral), "memComment", "Brådskar") && Trigger(*desk.active->GetActiveFrame(), "btnSave") && !GetSent(referral).waitsFor);
        QCOMPARE(answers.texts, QStringList{"Nothing of this is sent: what still waited is called back."});
    }

    // Nobody else would notice that it has not left.
    void aRefusedReferralThatGetsAnElectronicReceiverAgainIsStillToLeave()
    {
        Desk desk;
        const MessageFolders folders(desk.clinic);
        const DataRowID referral(904);
        Answers answers;
        QVERIFY(Trigger(desk.Edit(referral), "cbSend") && Trigger(*desk.active->GetActiveFrame(), "btnSave"));
        folders.Refuse();
        const auto redirect = [&](const char *address) {
            desk.Edit(referral).SetAddressID(desk.Address(address));
            return Trigger(*desk.active->GetActiveFrame(), "btnSave");
        };
        QVERIFY(GetSent(referral).waitsFor && redirect("BVC Söder") && !GetSent(referral).waitsFor);
        QCOMPARE(answers.texts.last(), "Nothing of this is sent: what still waited is called back.");
        QVERIFY(redirect("North Lab") && !GetSent(referral).waitsFor);
        QVERIFY(redirect("Smyth") && GetSent(referral).waitsFor && !folders.Waiting());
        QCOMPARE(answers.texts.last(), "This version has not been sent.\r\nWhat is still to be sent waits on the \"To send\" list of Anna Berg.");
        QVERIFY(desk.Edit(referral).IsSendChecked() && Trigger(*desk.active->GetActiveFrame(), "btnSave") && folders.Waiting() == 1);
    }

    // City Clinic may take the referral before the folder answers again. Then the one to Smyth does not leave unasked.
    void whoSendsToAnotherReceiverHearsThatTheFormerOneMayGetIt()
    {
        Desk desk;
        const MessageFolders folders(desk.clinic);
        const DataRowID referral(904);
        Answers answers;
        const auto send = [&](const char *address) {
            TfrmDocumentEdit &editor = desk.Edit(referral);
            editor.SetAddressID(desk.Address(address));
            answers.texts.clear();
            return (editor.IsSendChecked() || Trigger(editor, "cbSend")) && Trigger(editor, "btnSave");
        };
        QVERIFY(send("City Clinic") && !folders.Fetch().isEmpty() && send("City Clinic"));
        QVERIFY(folders.SetSilent(true) && send("Smyth"));
        const QString told = "The message folder does not answer. The former message is called back as soon as it does. If it has been sent already, what is new "
                             "waits on the \"To send\" list.";
        QCOMPARE(answers.texts, QStringList{told});
        QVERIFY(!folders.Fetch().isEmpty() && folders.SetSilent(false));
        QVERIFY(GetSent(referral).waitsFor && !folders.Waiting());
    }

    // The box is grey meanwhile.
    void whoTriesADraftOrAnotherReceiverStillSends()
    {
        Desk desk;
        const MessageFolders folders(desk.clinic);
        const DataRowID referral(904);
        Answers answers;
        QVERIFY(Trigger(desk.Edit(referral), "cbSend") && Trigger(*desk.active->GetActiveFrame(), "btnSave"));
        for (const bool isDraft : {true, false}) {
            TfrmDocumentEdit &editor = desk.Edit(referral);
            if (isDraft)
                QVERIFY(Trigger(editor, "cbDraft") && Trigger(editor, "cbDraft"));
            else
                editor.SetAddressID(desk.Address("BVC Söder")), editor.SetAddressID(desk.Address("City Clinic"));
            QVERIFY(Type(editor, "memComment", isDraft ? "Brådskar" : "Brådskar mycket") && Trigger(editor, "btnSave"));
            QVERIFY2(folders.Waiting() == 1, qPrintable(answers.texts.join('|')));
        }
    }

    void aDraftDoesNotLeaveFromTheList()
    {
        Desk desk;
        const MessageFolders folders(desk.clinic);
        const DataRowID referral(904);
        Answers answers;
        QVERIFY(Trigger(desk.Edit(referral), "cbSend") && Trigger(*desk.active->GetActiveFrame(), "btnSave"));
        QVERIFY(Trigger(desk.Edit(referral), "cbDraft") && Trigger(*desk.active->GetActiveFrame(), "btnSave"));
        QCOMPARE(folders.Waiting(), 0);
        const QueuedSending sending{referral, 2, 0};
        QVERIFY(!desk.active->FindModule(miDocument)->ProcessDataRow(referral));
        QCOMPARE(answers.texts.last(), "This is a draft, so it is not sent. Complete it first.");
        QVERIFY(!folders.Waiting() && GetSent(referral).waitsFor);
        // Who completes it reads what has become of the message, also when it goes on paper by then.
        TfrmDocumentEdit &editor = desk.Edit(referral);
        editor.SetAddressID(desk.Address("BVC Söder"));
        QVERIFY(Trigger(editor, "btnSave") && GetSent(referral).waitsFor);
        QVERIFY(Trigger(desk.Edit(referral), "cbDraft") && Trigger(*desk.active->GetActiveFrame(), "btnSave") && !GetSent(referral).waitsFor);
        QCOMPARE(answers.texts.last(), "Nothing of this is sent: what still waited is called back.");
    }

    void whatStillWaitsIsNotSaidToHaveBeenSent()
    {
        Desk desk;
        const MessageFolders folders(desk.clinic);
        const DataRowID referral(904);
        QVERIFY(Trigger(desk.Edit(referral), "cbSend") && Trigger(*desk.active->GetActiveFrame(), "btnSave"));
        Answers answers;
        TfrmDocumentEdit &editor = desk.Edit(referral);
        const auto status = [&] { return editor.findChild<QLabel *>("lblSentstatus")->text(); };
        QCOMPARE(answers.texts, QStringList{"The message waits in the outbox"});
        QVERIFY2(status().startsWith("The message waits in the outbox. "), qPrintable(status()));
        QVERIFY(!folders.Fetch().isEmpty());
        // He has ticked it himself, but does not know that the receiver has the document.
        QVERIFY(Trigger(editor, "cbSend") && Trigger(editor, "cbSend") && !editor.Save());
        QCOMPARE(answers.texts.last(), "This document has been sent.\r\nDo You wish to continue?");
    }

    // Nobody knows then whether the receiver has the former version.
    void whileTheMessageFolderIsSilentNothingIsSaidToHaveBeenSent()
    {
        Desk desk;
        const MessageFolders folders(desk.clinic);
        const DataRowID referral(904);
        QVERIFY(Trigger(desk.Edit(referral), "cbSend") && Trigger(*desk.active->GetActiveFrame(), "btnSave"));
        QVERIFY(folders.SetSilent(true));
        DocumentRows changed = Stored(referral);
        changed.document.Set("Comment", "Ändrad");
        changed.document.Post();
        Ask(&IDocument::SaveDocument, changed.document, changed.attachments, changed.address, changed.person);
        Answers answers;
        TfrmDocumentEdit &editor = desk.Edit(referral);
        QVERIFY(editor.IsSendChecked() && editor.findChild<QLabel *>("lblSentstatus")->isHidden() && answers.texts.isEmpty());
        QVERIFY(Trigger(editor, "cbSend") && Trigger(editor, "btnSave"));
        QCOMPARE(answers.texts, QStringList{"The message folder does not answer. What still waits is called back as soon as it does, unless it has been sent "
                                            "already: look into the outbox later."});
        QVERIFY(!desk.Edit(referral).IsSendChecked());
        QVERIFY(folders.SetSilent(false) && GetSent(referral, 2).isCalledBack && !folders.Waiting());
    }

    void theViewShowsTheConfirmationThatWasWrittenFromIt()
    {
        Desk desk;
        auto *const view = desk.Open<TfrmDocumentView>("miDocument;mcView;vsView:903:");
        view->findChild<QMenu *>("PopupNew")->actions().first()->menu()->actions().first()->trigger();
        QApplication::processEvents();
        auto &editor = *qobject_cast<TfrmDocumentEdit *>(desk.active->GetActiveFrame());
        const Answers answers;
        QVERIFY(Write(editor, "Mottaget") && Trigger(editor, "btnSave"));
        QTRY_COMPARE(view->findChild<TZVTreeList *>("cxTLDoc")->GetFocusedRow()->GetText(0), Stored(desk.Newest()).Head().name);
        QVERIFY(Stored(DataRowID(902)).Head().confirmed);
    }

    void aScanWaitsUntilTheUserStartsIt()
    {
        const QTemporaryDir noScanners;
        qputenv("SANE_CONFIG_DIR", noScanners.path().toLocal8Bit());
        Desk desk;
        desk.clinic.Run("UPDATE DocType SET InputType = 5 WHERE DocTypeID = 1");
        const TfrmDocumentEdit *const editor = desk.Open<TfrmDocumentEdit>(OpenFrameText(miDocument, mcNew, vsNew, DataRowID(-1), "TemplateId|1"));
        QVERIFY(editor);
        QTRY_COMPARE(editor->findChild<QAction *>("btnScan")->toolTip(), "No twainsource installed.");
    }

    void aCopyTellsWhatItLeavesOut()
    {
        Desk desk;
        desk.clinic.Run("UPDATE DocumentAttachment SET AttachmentType = 'E', Extension = '~X9' WHERE AttachmentName = 'Knä 2'");
        Answers answers;
        QVERIFY(desk.New({}, 901).Save());
        QCOMPARE(answers.texts, QStringList{"The attachment \"Knä 2\" cannot be copied and is left out."});
        QCOMPARE(Names(desk.Newest()), QStringList{"Knä 1"});
    }

    void aCopiedCertificateIsSeenAndDatedAnew()
    {
        Desk desk;
        AnswerDialog([](QWidget &dialog) { Trigger(dialog, "btnCancel"); });
        TfrmDocumentEdit &editor = desk.New({});
        QVERIFY(Attach(editor, "Hälsointyg"));
        const auto examined = [](const QWidget &editor) { return editor.findChild<TFormInput *>()->findChild<TZVDropDownMonthCalendar *>(); };
        const auto known = [](const QWidget &editor) { return editor.findChild<TFormInput *>()->findChild<QCheckBox *>(); };
        const bool isProposed = known(editor)->isChecked();
        examined(editor)->SetDate(Today());
        known(editor)->setChecked(!isProposed);
        QVERIFY(editor.Save());
        const TfrmDocumentEdit &copy = desk.New({}, desk.Newest().value);
        QVERIFY(examined(copy)->isVisibleTo(&copy) && examined(copy)->IsDateEmpty());
        QCOMPARE(known(copy)->isChecked(), isProposed);
    }

    void aCopyIsNotForAReceiverWhoIsGone_data()
    {
        QTest::addColumn<QString>("gone");
        QTest::addColumn<QString>("name");
        QTest::newRow("clinic") << "Address" << "City Clinic";
        QTest::newRow("doctor") << "AddressPerson" << "Jane Smyth";
    }
    void aCopyIsNotForAReceiverWhoIsGone()
    {
        QFETCH(QString, gone);
        QFETCH(QString, name);
        Desk desk;
        desk.clinic.Run("INSERT INTO DocumentPerson (DataRowID, Version, PersonNo, PersonID, Name) VALUES (904, 1, 1, 1, 'Jane Smyth')");
        Answers answers;
        const auto maySend = [&](TfrmDocumentEdit &copy) {
            copy.findChild<TDocHeader *>()->cbxOut->setChecked(true);
            return Trigger(copy, "cbSend");
        };
        TfrmDocumentEdit &first = desk.New({}, 904);
        QVERIFY(maySend(first));
        first.DataSaved();
        first.CloseFrame();
        desk.clinic.Run(QString("UPDATE %1 SET Active = 0").arg(gone));
        TfrmDocumentEdit &copy = desk.New({}, 904);
        QVERIFY2(answers.texts.join('|').contains(name + " does not stand in the address book any more"), qPrintable(answers.texts.join('|')));
        QVERIFY(copy.findChild<TDocHeader *>()->AddressText(TDocHeader::arName).isEmpty() && !maySend(copy));
    }

    void anAnswerToACounterQuestionLeavesTheReferralWaiting()
    {
        Desk desk;
        Answers answers;
        const DataRowID referral(904), counterQuestion(902);
        Ask(&IDocument::SetParentDocument, DataRowID(903), DataRowID());
        Ask(&IDocument::SetParentDocument, counterQuestion, referral);
        for (const char *direction : {"I", "O"}) {          // also when it was linked to another referral of that clinic
            desk.clinic.Run("UPDATE Document SET Direction = ? WHERE DataRowID = ?", {direction, referral});
            auto &view = *desk.Open<TfrmDocumentView>(OpenFrameText(miDocument, mcView, vsView, counterQuestion));
            view.findChild<QMenu *>("PopupNew")->actions()[2]->menu()->actions().first()->trigger();
            QApplication::processEvents();
            QVERIFY(Trigger(*desk.active->GetActiveFrame(), "cbSend") && Trigger(*desk.active->GetActiveFrame(), "btnSave"));
            static_cast<TZVDocumentData *>(desk.active->FindModule(miDocument))->ProcessDataRow(desk.Newest());        // as from the "To send" list
            for (const char *const sent : {"0", "1"})
                QVERIFY(desk.clinic.Value(QString("SELECT Msg FROM MessageOut ORDER BY MsgOutID DESC LIMIT 1 OFFSET ")
                                          + sent).toString().contains("<YourRef>CC-17<"));
            QApplication::processEvents();
            const DataRowID stored = desk.Newest();
            TfrmDocumentEdit &answer = desk.Edit(stored);
            QVERIFY(Type(answer, "memComment", "Höger sida") && Trigger(answer, "btnSave"));
            QVERIFY(Stored(counterQuestion).Head().answered && !Stored(referral).Head().answered);
            // So does its copy.
            QVERIFY(desk.New("DId|904", stored.value).Save());
            QVERIFY(Stored(desk.Newest()).Head().messageReference == "CC-17" && !Stored(referral).Head().answered);
            // Below another document it answers that one.
            Ask(&IDocument::SetParentDocument, stored, DataRowID(901));
            QCOMPARE(Stored(stored).Head().messageReference, "");
        }

        // A colleague in the house answers the referral itself, also with an outgoing letter.
        static_cast<TZVDocumentData *>(desk.active->FindModule(miDocument))->OpenNewLinkedDocument(referral, 4, BuildDocumentData(Stored(referral)));
        QApplication::processEvents();
        QVERIFY(Trigger(*desk.active->GetActiveFrame(), "btnSave") && Stored(referral).Head().answered);
    }

    void nobodyHasAnsweredTheCopyOrADraftedAnswer()
    {
        Desk desk;
        Answers answers;
        const DataRowID question(902);
        desk.clinic.Run("UPDATE Document SET Confirmed = 1, Answered = 1, Validated = 'A', VComm = 'Bra' WHERE DataRowID = ?", {question});
        QVERIFY(desk.New({}, question.value).Save());
        const Document copy = Stored(desk.Newest()).Head();
        QVERIFY(copy.toBeAnswered && !copy.answered && !copy.confirmed && copy.validated == "U" && copy.evaluationComment.isEmpty());

        static_cast<TZVDocumentData *>(desk.active->FindModule(miDocument))->OpenNewLinkedDocument(desk.Newest(), 4, BuildDocumentData(Stored(desk.Newest())));
        QApplication::processEvents();
        auto &answer = *qobject_cast<TfrmDocumentEdit *>(desk.active->GetActiveFrame());
        for (const bool isDraft : {true, false}) {
            QVERIFY(Trigger(answer, "cbDraft") && answer.Save());
            QCOMPARE(Stored(copy.id).Head().answered, !isDraft);
        }
    }

    void anotherCasebookComesToTheFrontUnderADialog()
    {
        Desk desk;
        TZVFramesetContainer &marias = *desk.active, &karls = desk.Show(516);
        desk.GoTo(marias);
        TfrmDocumentEdit &editor = desk.New("TemplateId|1");
        QVERIFY(Write(editor, "Om Maria"));
        TestPrinter printer;
        AnswerDialog([&](QWidget &dialog) { desk.GoTo(karls), Trigger(dialog, "btnOK"); });
        editor.Print();
        QVERIFY2(printer.words.contains("Nilsson") && !printer.words.contains("Persson"), qPrintable(printer.words));
        desk.GoTo(marias);
        const Answerer before = SetAnswerer([&](const Question &) { return desk.GoTo(karls), mrYes; });
        const auto restore = qScopeGuard([&] { SetAnswerer(before); });
        QVERIFY(editor.Save() && desk.active == &karls);
        QCOMPARE(Stored(desk.Newest()).document.Int("PatientID"), 515);
        QVERIFY(Stored(desk.Newest()).attachments.Bytes("Attachment").contains("Om Maria"));
    }

    void theLongestTextsArePrinted()
    {
        Desk desk;
        const auto full = [](int size) { return QString("Wåāø långtext ").repeated(size).left(size - 4) + "SLUT"; };
        desk.clinic.Run("UPDATE Document SET DocName = ?, Comment = ?, VComm = ?, Validated = 'A' WHERE DataRowID IN (901, 902)",
                        {full(50), full(900), full(400)});
        desk.clinic.Run("UPDATE DocumentAttachment SET AttachmentName = ? WHERE DataRowID IN (901, 902)", {full(46) + "NAMN"});
        desk.clinic.Run("UPDATE DocumentAddress SET Name = ?, Address1 = ?, Address2 = ?, City = ? WHERE DataRowID = 902",
                        {full(100), full(50), full(50), full(50)});
        desk.clinic.Run("UPDATE DocumentPerson SET Name = ?, Title = ? WHERE DataRowID = 902", {full(100), full(50)});
        desk.clinic.Run("UPDATE DocumentContent SET Attachment = ? WHERE ContentID IN (SELECT ContentID FROM DocumentAttachment WHERE DataRowID = 902)",
                        {(full(6000) + '\n' + QString(300, 'W') + "\nSista raden").toUtf8()});
        TestPrinter printer;
        const auto print = [&](int id, int node) {
            auto *const view = desk.Open<TfrmDocumentView>(QString("miDocument;mcView;vsView:%1:").arg(id));
            view->findChild<TZVTreeList *>("cxTLDoc")->SetSelectedRow(node);
            TestPrinter::Confirm();
            view->Print();
            return printer.words;
        };
        QVERIFY(print(902, 0).contains(full(900)));
        QVERIFY(print(902, 1).contains("Sista raden"));
        QVERIFY(printer.words.contains("NAMN"));
        QVERIFY(print(901, 1).contains("NAMN"));
        TestPrinter::Confirm();
        desk.Open<TfrmDocumentOverView>("miDocument;mcOverView;-1:")->Print();
        QVERIFY(printer.words.contains(full(900)));
    }

    void damagedContentIsToldAndKept_data()
    {
        QTest::addColumn<QString>("type");
        QTest::addColumn<QByteArray>("content");
        QTest::addColumn<QString>("data");
        const auto sample = [](int id) {
            SampleClinic clinic;
            return clinic.Value("SELECT f.Attachment FROM DocumentContent f JOIN DocumentAttachment t ON t.ContentID = f.ContentID "
                                "WHERE t.DataRowID = ?", {id}).toByteArray();
        };
        const QByteArray jpeg = sample(901), tiff = sample(904), pdf = sample(903);
        QTest::newRow("half a JPEG") << "I" << jpeg.left(jpeg.size() / 2) << "";
        QTest::newRow("half a TIFF") << "I" << tiff.left(tiff.size() / 2) << "";
        QTest::newRow("a JPEG that claims 65000 x 65000") << "I" << QByteArray(jpeg).replace(jpeg.indexOf("\xFF\xC0") + 5, 4, "\xFD\xE8\xFD\xE8") << "";
        QTest::newRow("half a PDF") << "O" << pdf.left(pdf.size() / 2) << "";
        QTest::newRow("cut ink") << "I" << jpeg << "<DrawDoc><Ink>AAAA";
        QTest::newRow("nested ink") << "I" << jpeg << QString("<a>").repeated(100'000);
        QTest::newRow("cut form") << "F" << QByteArray("\2\0\0\0\xFF\xFF\xFF\x7F\1\0\0\0", 12) << "<AttachmentData><ReportPage><Da";
    }
    void damagedContentIsToldAndKept()
    {
        QFETCH(QString, type);
        QFETCH(QByteArray, content);
        QFETCH(QString, data);
        Desk desk;
        const DataRowID id(905);
        desk.clinic.Run("UPDATE DocumentAttachment SET AttachmentType = ?, AttachmentData = ?, DocFormID = 901 WHERE DataRowID = 905", {type, data});
        desk.clinic.Run("UPDATE DocumentContent SET Attachment = ? WHERE ContentID IN (SELECT ContentID FROM DocumentAttachment "
                        "WHERE DataRowID = 905)", {content});
        Answers answers;
        auto *const view = desk.Open<TfrmDocumentView>("miDocument;mcView;vsView:905:");
        view->findChild<TZVTreeList *>("cxTLDoc")->SetSelectedRow(1);
        const auto *const notice = view->findChild<QLabel *>("lblUnreadable");
        QVERIFY(!answers.texts.isEmpty() || (notice && notice->isVisible()));
        TfrmDocumentEdit &editor = desk.Edit(id);
        Choose(editor, 1);
        Choose(editor, 0);
        QVERIFY(Type(editor, "memComment", "Skadad") && editor.Save());
        QCOMPARE(Stored(id).attachments.Bytes("Attachment"), content);
        QCOMPARE(Stored(id).attachments.Text("AttachmentData"), data);
    }

    void signingCopyingAndAnotherPatient()
    {
        Desk desk;
        const DataRowID pictures(901);
        const int version = Stored(pictures).Head().version;
        QVERIFY(Trigger(desk.Edit(pictures), "btnSign"));
        QVERIFY(Stored(pictures).Head().signedBy && Stored(pictures).Head().version == version);
        QVERIFY(Trigger(desk.New({}, pictures.value), "btnSave"));
        QVERIFY(desk.Newest() != pictures && !Stored(desk.Newest()).Head().signedBy);
        QCOMPARE(Names(desk.Newest()), QStringList({"Knä 1", "Knä 2"}));
        QCOMPARE(Stored(desk.Newest()).attachments.Bytes("Attachment"), Stored(pictures).attachments.Bytes("Attachment"));

        desk.Show(516);
        const DataRowID last = desk.Newest();
        Answers answers;
        try {
            if (auto *const copy = desk.Open<TfrmDocumentEdit>(OpenFrameText(miDocument, mcNew, vsNew, pictures)))
                QVERIFY(!copy->Save());
        } catch (const Error &) {
        }
        QCOMPARE(desk.Newest(), last);
    }
};

TEST_CLASS(TestDocumentEditor)
#include "documenteditor.moc"
