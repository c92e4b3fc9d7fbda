#include "core/base/files.h"
#include "modules/journal/keywordedit.h"
#include "modules/journal/spellchecker.h"
#include "tests/support/run/answers.h"
#include "tests/support/run/run.h"

class TestSpellChecker : public QObject {
    Q_OBJECT

    std::unique_ptr<TZVKeyWordRVEdit> edit_;
    std::unique_ptr<TfrmModalSpellChecker> dialog_;

    template<class T> T *Find(const char *name) { return dialog_->findChild<T *>(name); }
    void Open()
    {
        dialog_.reset();
        dialog_ = std::make_unique<TfrmModalSpellChecker>(nullptr, edit_->RichViewEdit);
        QVERIFY(dialog_->IsConnected());
        dialog_->show();
        QTest::qWait(10);
    }
    void Click(const char *name) { Find<QPushButton>(name)->click(); }
    QString Selected() { return edit_->RichViewEdit->textCursor().selectedText(); }
    bool IsDone() { return Find<QPushButton>("Button1")->isVisible(); }

private slots:
    void init()
    {
        edit_ = std::make_unique<TZVKeyWordRVEdit>();
        edit_->show();
    }
    void cleanup() { dialog_.reset(); }

    void aWordIsCorrected()
    {
        edit_->InsertText("Smärta\tLätt\r\nOnt i vänsetr knä, EKG 12 mg");
        edit_->SetCaretParaPos({1, 16});
        Open();
        QCOMPARE(Selected(), "vänsetr");
        QVERIFY(dialog_->windowTitle().startsWith("Spellcheck : "));
        QVERIFY(Find<QListWidget>("ListBox1")->count() > 0);
        QCOMPARE(Find<QListWidget>("ListBox1")->item(0)->text(), "vänster");
        QTest::keyClick(Find<QTextEdit>("RichViewEdit1"), Qt::Key_Return);      // takes no suggestion that nobody has chosen
        QCOMPARE(Selected(), "vänsetr");
        QVERIFY(!Find<QPushButton>("btnChange")->isEnabled());
        Find<QListWidget>("ListBox1")->setCurrentRow(0);
        QTest::keyClick(Find<QListWidget>("ListBox1"), Qt::Key_Return);
        QCOMPARE(edit_->GetParaPlainText(1), "Ont i vänster knä, EKG 12 mg\r\n");
        QVERIFY(IsDone());
        Click("Button1");
        QCOMPARE(dialog_->result(), int(QDialog::Accepted));
        dialog_.reset();
        QCOMPARE(edit_->GetCaretParaPos(), (TParaPos{1, 16}));
        edit_->Undo();
        QCOMPARE(edit_->GetParaPlainText(1), "Ont i vänsetr knä, EKG 12 mg\r\n");
    }

    void typedCorrectionsStayInTheirPlace()
    {
        edit_->InsertText("Anamnes\tont i knäte och huvuded\r\nmen inte i fotne");
        Open();
        QCOMPARE(Selected(), "knäte");
        QTest::keyClicks(Find<QTextEdit>("RichViewEdit1"), "kn");
        QTest::keyClick(Find<QTextEdit>("RichViewEdit1"), Qt::Key_Tab);         // leaves the field
        Find<QTextEdit>("RichViewEdit1")->insertPlainText("\t\nät");
        Click("btnIgnore");                             // typed all the same
        QCOMPARE(edit_->ParagraphCount(), 2);
        QVERIFY(edit_->GetParaPlainText(0).startsWith("Anamnes\tont i kn ät och"));
        while (!IsDone())
            Click("btnIgnore");
        QVERIFY(edit_->GetParaPlainText(1).endsWith("fotne\r\n"));
    }

    void aSuggestionFindsItsWordAfterTyping()
    {
        edit_->InsertText("ont i knäte och fotne");
        Open();
        QTextEdit &text = *Find<QTextEdit>("RichViewEdit1");
        text.moveCursor(QTextCursor::Start);
        text.insertPlainText("Har ");
        auto &suggestions = *Find<QListWidget>("ListBox1");
        suggestions.setCurrentItem(suggestions.findItems("knäet", Qt::MatchExactly).value(0));
        Click("btnChange");
        QCOMPARE(edit_->GetParaPlainText(0), "Har ont i knäet och fotne\r\n");
        text.moveCursor(QTextCursor::End);
        text.insertPlainText("!");
        suggestions.setCurrentRow(0);
        Click("btnIgnore");                             // the typed sign stays, the word too
        QCOMPARE(edit_->GetParaPlainText(0), "Har ont i knäet och fotne!\r\n");
        QVERIFY(IsDone());
    }

    void wordsAreIgnoredAndAdded()
    {
        edit_->InsertText("ont i knäxa och knäxa\r\noch knäxa eller fotyx och fotyx");
        Open();
        Click("btnIgnore");
        QCOMPARE(edit_->GetCaretParaPos(), (TParaPos{0, 17}));
        Click("btnIgnoreAll");
        QCOMPARE(Selected(), "fotyx");
        Click("ZVButton3");
        QVERIFY(IsDone());
        Open();                                         // the added word is known, the ignored one is not
        QCOMPARE(Selected(), "knäxa");
        Click("btnIgnoreAll");
        QVERIFY(IsDone());
        QFile::remove(GetUserDataFolder() + "words.txt");
    }

    void onlyTheSelectionIsChecked()
    {
        edit_->InsertText("knäxa och fotyx eller handyx");
        edit_->SetParaSelection({0, 11}, {0, 16});
        Open();
        QCOMPARE(Selected(), "fotyx");
        Click("btnIgnore");
        QVERIFY(IsDone());
        dialog_.reset();
        QCOMPARE(Selected(), "fotyx");
    }

    void withoutLanguageOrDictionary()
    {
        Answers answers{mrOk, mrOk};
        edit_->InsertText("xqzt wvbn");
        Open();
        QVERIFY(!dialog_->isVisible());
        const QTemporaryDir empty;
        QVERIFY(!TfrmModalSpellChecker(nullptr, edit_->RichViewEdit, std::make_unique<Spelling>(empty.path() + "/")).IsConnected());
        QCOMPARE(answers.texts, QStringList({"Unable to detect language", "Can not connect to Microsoft Word"}));
    }

    void languages_data()
    {
        QTest::addColumn<QString>("text");
        QTest::newRow("Swedish") << "Patienten har ont i knäet sedan i går";
        QTest::newRow("Danish") << "Patienten har haft ondt i knæet siden i går og kan ikke gå";
        QTest::newRow("Latvian") << "Pacientam sāp celis kopš vakardienas";
        QTest::newRow("English") << "The patient has had pain in the knee since yesterday";
    }
    void languages()
    {
        QFETCH(QString, text);
        Spelling spelling;
        QVERIFY(spelling.DetectLanguage(text));
        QCOMPARE(spelling.Language(), QTest::currentDataTag());
    }
};

TEST_CLASS(TestSpellChecker)
#include "spellchecker.moc"
