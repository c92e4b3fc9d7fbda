#include "modules/journal/bookmemo_data.h"
#include "modules/journal/keywordedit.h"
#include "tests/support/casebooks.h"
#include "tests/support/run/run.h"

// The longest note: 300 keywords with values and free text.
class BenchKeywordEdit : public QObject {
    Q_OBJECT

    TZVKeyWordRVEdit edit_;
    TParaRecs records_;

    void Load()
    {
        int first = 0, after = 0;
        edit_.LoadTaggedParagraphs(records_, first, true, after);
    }

private slots:
    void initTestCase()
    {
        edit_.OnGetKeywordProp = [](TParagraph &, const QList<TKeywordParent> &, TKeywordProperties &prop) { prop.ValueType = kvtCustom; };
        edit_.OnIsValidValue = [](TParagraph &, const QString &text, bool &isValid) { isValid = text.startsWith("Lätt"); };
        edit_.KeywordTagStrings = NoteTagStrings;
        for (int i = 0; i < 300; ++i)
            records_ << TParaRec{"Keyword " + QString::number(i), i + 1, 1 + i % 3, i % 2 ? "Lätt" : "",
                                 "En <em>rad</em> med text som är lång nog för två rader i en vanlig anteckning, "
                                                                                                    "och lite till så att den verkligen blir det.\r\nEn rad till.", kvtCustom};
        edit_.resize(800, 600);
        edit_.show();
        Load();
        edit_.GotoParaValueStart(150);
    }
    void load() { QBENCHMARK { Load(); } }
    void type()
    {
        edit_.GotoParaValueStart(150);
        QBENCHMARK { QTest::keyClick(edit_.RichViewEdit, Qt::Key_A); edit_.grab(); }
    }
    void newKeyword()       // styles and levels change
    {
        edit_.SetCaretParaPos({3, 1});
        QBENCHMARK { QTest::keyClick(edit_.RichViewEdit, Qt::Key_Tab); QTest::keyClick(edit_.RichViewEdit, Qt::Key_Backspace); }
    }
    void undo() { QBENCHMARK { edit_.Undo(); edit_.Redo(); } }
    void typeInAnOpenNote()
    {
        RegisterModuleDataClass<TZVBookMemoData>();
        CaseBooks desk;
        desk.Show(601);
        auto &edit = *desk.Open<TZVFrame>("miBookMemo;mcNew;vsNew:-1:")->findChild<TZVKeyWordRVEdit *>();
        int first = 0, after = 0;
        edit.LoadTaggedParagraphs(records_, first, true, after);
        edit.GotoParaValueStart(150);
        QBENCHMARK { QTest::keyClick(edit.RichViewEdit, Qt::Key_A); edit.grab(); }
    }
};

TEST_CLASS(BenchKeywordEdit)
#include "keywordedit.moc"
