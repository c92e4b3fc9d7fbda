#include "controls/autocorrection.h"
#include "controls/richtext/richview.h"
#include "modules/journal/bookmemo_edit.h"
#include "modules/journal/bookmemo_overview.h"
#include "modules/journal/bookmemo_settings.h"
#include "modules/journal/keywordhelp.h"
#include "modules/record/previews.h"
#include "tests/support/casebooks.h"
#include "tests/support/print/testprinter.h"
#include "tests/support/run/answers.h"
#include "tests/support/run/run.h"
#include "tests/support/window/window.h"
#include "tests/support/run/questions.h"

namespace {
const char newNote[] = "miBookMemo;mcNew;vsNew:-1:", list[] = "miBookMemo;mcOverView;-1:";
QString Editor(int id) { return OpenFrameText(miBookMemo, mcEdit, vsEdit, DataRowID(id)); }

TZVKeyWordRVEdit &NoteOf(QWidget &frame) { return *frame.findChild<TZVKeyWordRVEdit *>("ZVKeyWordRVEdit"); }

// As the keyboard gives it: a vertical tab is Shift+Enter.
void Write(QWidget &frame, const QString &text)
{
    for (const QChar c : text) {
        QKeyEvent key(QEvent::KeyPress, c == '\t' ? Qt::Key_Tab : c == '\n' || c == '\v' ? Qt::Key_Return : c == ' ' ? Qt::Key_Space : Qt::Key_unknown,
                      c == '\v' ? Qt::ShiftModifier : Qt::NoModifier, c == '\v' || c == '\n' ? QString('\r') : QString(c));
        QCoreApplication::sendEvent(NoteOf(frame).RichViewEdit, &key);
    }
}

// What the server has: the keywords with key, parent and term, then their value and text.
QStringList Stored(CaseBooks &desk, DataRowID id)
{
    auto [note, keywords, values] = CoCaseBookMemo::CreateRemote("localhost")->GetCaseBookNote(desk.session.ticket, id);
    QStringList stored{note.Text("Title")};
    for (keywords.First(); !keywords.Eof(); keywords.Next()) {
        stored << QString("%1<%2 %3 %4: %5; %6").arg(keywords.Text("CBMKeyID"), keywords.Text("ParentCBMKeyID"), keywords.Text("TermID"),
                                                     keywords.Text("TermName"),
                                                     keywords.Text("TermValue"), keywords.Text("Text"));
        for (values.First(); !values.Eof(); values.Next())
            if (values.Int("CBMKeyID") == keywords.Int("CBMKeyID"))
                stored.last() += " [" + values.Text("TermName") + ']';
    }
    return stored;
}

int Notes(CaseBooks &desk, int patient) { return desk.clinic.Value("SELECT COUNT(*) FROM DataRow WHERE RecordClass = 50 AND Deleted = 0 "
                                                                   "AND PatientID = ?", {patient}).toInt(); }

QStringList Rows(const TfrmBookMemoOverView &overview)
{
    QStringList rows;
    for (int i = 0; i < overview.TreeList->GetRowCount(); ++i) {
        const TZVTreeListRow &row = *overview.TreeList->GetRow(i);
        rows << (row.GetRowKind() == rkGroup ? row.GetText(0) : row.GetText(1));
    }
    return rows;
}
}

class TestCaseBookNotes : public QObject {
    Q_OBJECT

    QStringList errors_;

private slots:
    void initTestCase()
    {
        QLocale::setDefault(QLocale("sv_SE"));
        RegisterModuleDataClass<TZVBookMemoData>();
    }
    void init()
    {
        errors_.clear();
        SetErrorHandler([this](QObject *, std::exception_ptr error) {
            try {
                std::rethrow_exception(error);
            } catch (const std::exception &e) {
                errors_ << QString::fromUtf8(e.what());
            }
        });
    }
    void cleanup()
    {
        SetErrorHandler({});
    }

    void whatIsWrittenIsStored_data()
    {
        QTest::addColumn<QString>("text");
        QTest::addColumn<bool>("draft");
        QTest::addColumn<QStringList>("stored");
        QTest::newRow("value and text") << "Smärta\tLätt\vsedan i går" << false << QStringList{"0< 1103 Smärta: Lätt; sedan i går [Lätt]"};
        QTest::newRow("no value of the term") << "Temperatur\t38.5\nTemperatur\t38,5" << false
            << QStringList{"0< 1105 Temperatur: ; 38.5", "1< 1105 Temperatur: 38.5; "};
        QTest::newRow("blanks behind a value") << "Temperatur\t38,5 \nTemperatur\t38,5\t" << false
                                               << QStringList{"0< 1105 Temperatur: 38.5; ", "1< 1105 Temperatur: 38.5; "};
        QTest::newRow("several values, one twice") << "Symtom\tHosta,Feber,Hosta" << false
            << QStringList{"0< 1104 Symtom: Hosta,Feber,Hosta;  [Hosta] [Feber]"};
        QTest::newRow("levels") << "Anamnes\ta\nStatus\tb\n\tSmärta\tc\n\tEget\td\nPlan\te\n\tDos\tf" << false
                                << QStringList{"0< 1101 Anamnes: ; a", "1< 1102 Status: ; b", "2<1 1103 Smärta: ; c", "3<1  Eget: ; d",
                                               "4<  Plan: ; e", "5<4 1109 Dos: f; "};
        QTest::newRow("a gap between") << "Anamnes\ta\n\nfritt" << true << QStringList{"0< 1101 Anamnes: ; a", "2<  : ; fritt"};
        QTest::newRow("empty keyword of a draft") << "\nAnamnes\t\nStatus\tb" << true << QStringList{"1< 1101 Anamnes: ; ", "2< 1102 Status: ; b"};
        QTest::newRow("empty keyword") << "Anamnes\t\nStatus\tb" << false << QStringList{"0< 1102 Status: ; b"};
        QTest::newRow("a table") << "Status\t\v\tmån\ttis\vHb\t98\t120\nPlan\t  mån tis\vHb 98  120" << false
                                 << QStringList{"0< 1102 Status: ; \r\n\tmån\ttis\r\nHb\t98\t120", "1<  Plan: ;   mån tis\r\nHb 98  120"};
        QTest::newRow("text where a value could stand") << "Dos\t\vefter mat\vvid behov\nTemperatur\t\v38\nDos\t\v\tmån\ttis\vmg\t5\t10" << false
                                                        << QStringList{"0< 1109 Dos: ; \r\nefter mat\r\nvid behov", "1< 1105 Temperatur: ; \r\n38",
                                                                       "2< 1109 Dos: ; \r\n\tmån\ttis\r\nmg\t5\t10"};
        QTest::newRow("a value with cells") << "Dos\t5 mg\tkväll\v10 mg\tmorgon" << false << QStringList{"0< 1109 Dos: 5 mg\tkväll; 10 mg\tmorgon"};
        QTest::newRow("indented by blanks") << "  \tPuls\t80" << false << QStringList{"0<  : ;   \tPuls\t80"};
        QTest::newRow("signs that look like tags") << "Status\tx <sub> y </em> <link>\vp<0,05" << false
                                                   << QStringList{"0< 1102 Status: ; x <</sup>sub> y <</sup>/em> <</sup>link>\r\np<0,05"};
        QTest::newRow("line that ends in a Tab") << "Inga kända allergier.\t\nStatus\tb" << false
                                                 << QStringList{"0<  Inga kända allergier.: ; ", "1< 1102 Status: ; b"};
    }
    void whatIsWrittenIsStored()
    {
        QFETCH(QString, text);
        QFETCH(bool, draft);
        QFETCH(QStringList, stored);
        CaseBooks desk;
        desk.Show(601);
        auto *const edit = desk.Open<TfrmBookMemoEditRV>(newNote);
        QVERIFY(!edit->HasUnsavedChanges());
        Write(*edit, text);
        if (draft)
            QVERIFY(Trigger(*edit, "cbDraft"));
        QVERIFY(Type(*edit, "edtTitle", "Besök"));
        QVERIFY(edit->Save());
        stored.prepend("Besök");
        QCOMPARE(Stored(desk, edit->dataRowID), stored);
        const DataRowID id = edit->dataRowID;
        QCOMPARE(desk.clinic.Load(50, id).Bool("Draft"), draft);
        edit->CloseFrame();
        // Opened again it is the same note, and another save changes nothing in it.
        auto *const again = desk.Open<TfrmBookMemoEditRV>(Editor(id.value));
        QVERIFY(again != edit && !again->HasUnsavedChanges());
        QCOMPARE(NoteOf(*again).RichViewEdit->toPlainText().contains("x <sub> y </em> <link>"), text.contains("<sub>"));
        QVERIFY(!NoteOf(*again).CanUndo());
        QVERIFY(again->Save());
        const auto texts = [](QStringList rows) { return rows.replaceInStrings(QRegularExpression("^\\d+<\\d*"), {}).join('|'); };
        QCOMPARE(texts(Stored(desk, id)), texts(stored.replaceInStrings("Hosta,Feber,Hosta", "Hosta,Feber")));
    }

    void aSingleValueIsNeverSplit()
    {
        CaseBooks desk;
        desk.clinic.Run("UPDATE Term SET TermName = 'Lätt, ibland svår' WHERE TermName = 'Svår'");
        desk.Show(601);
        auto *const edit = desk.Open<TfrmBookMemoEditRV>(newNote);
        Write(*edit, "Smärta\tLätt, ibland svår");
        QVERIFY(edit->Save());
        QCOMPARE(Stored(desk, edit->dataRowID).last(), "0< 1103 Smärta: Lätt, ibland svår;  [Lätt, ibland svår]");
    }

    void anAntibodyIsNotTakenForAnother()
    {
        CaseBooks desk;
        for (const char *const name : {"UPDATE Term SET TermName = 'Anti-C' WHERE TermName = 'Lätt'", "UPDATE Term SET TermName = 'Anti-c' WHERE TermName = 'Svår'"})
            desk.clinic.Run(name);
        desk.Show(601);
        auto *const edit = desk.Open<TfrmBookMemoEditRV>(newNote);
        Write(*edit, "Smärta\tAnti-c");
        QVERIFY(edit->Save());
        QCOMPARE(Stored(desk, edit->dataRowID).last(), "0< 1103 Smärta: Anti-c;  [Anti-c]");
    }

    void aLongHeadingLeavesTheTextOnThePage()
    {
        CaseBooks desk;
        CaseBookMemo note;
        note.keywords = {{.key = 0, .termName = QString("En hel mening ").repeated(8), .text = "a"}, {.key = 1, .termName = "Status", .text = "b"}};
        TRichView view;
        WriteNote(view, note);
        QCOMPARE(view.Document().SizeFor(600).width(), 600);
        for (QTextBlock block = view.Document().begin(); block.isValid(); block = block.next())
            QVERIFY2(block.blockFormat().leftMargin() < 350, qPrintable(block.text()));
        QVERIFY(view.toPlainText().endsWith("mening \na\nStatus\tb"));
    }

    void aKeywordIsNotTakenForAnotherInCapitals()
    {
        CaseBooks desk;
        for (const char *const name : {"'Anti-C' WHERE TermID = 1103", "'Anti-c' WHERE TermID = 1104"})
            desk.clinic.Run(QString("UPDATE Term SET TermName = ") + name);
        desk.Show(601);
        auto *const edit = desk.Open<TfrmBookMemoEditRV>(newNote);
        Write(*edit, "Anti-c\tpos");
        QVERIFY(edit->Save());
        QVERIFY2(Stored(desk, edit->dataRowID).last().startsWith("0< 1104 Anti-c"), qPrintable(Stored(desk, edit->dataRowID).last()));
    }

    void ofTwoKeywordsOfOneNameTheOneThatIsOfferedIsTaken()
    {
        CaseBooks desk({}, "bo");
        desk.clinic.Run("UPDATE Term SET TermName = 'Temperatur' WHERE TermID = 1103");
        desk.Show(601, 13);
        auto *const edit = desk.Open<TfrmBookMemoEditRV>(newNote);
        Write(*edit, "Temperatur\t38,5");
        QVERIFY(edit->Save());
        QCOMPARE(Stored(desk, edit->dataRowID).last(), "0< 1105 Temperatur: 38.5; ");

        desk.clinic.Run("UPDATE TermUse SET Active = 0 WHERE TermID = 1103");
        desk.Show(602);
        auto *const other = desk.Open<TfrmBookMemoEditRV>(newNote);
        Write(*other, "Temperatur\t38,6");
        QVERIFY(other->Save());
        QCOMPARE(Stored(desk, other->dataRowID).last(), "0< 1105 Temperatur: 38.6; ");
    }

    // Yesterday's note is copied where it is read, and goes on in today's.
    void aNoteThatIsReadCanBeCopiedIntoAnother()
    {
        CaseBooks desk;
        CaseBookMemo note;
        note.keywords = {{.key = 0, .termName = "Status", .text = "\r\n\tmån\ttis\r\nHb\t98\t120\r\n<strike>Waran</strike>"},
                         {.key = 1, .text = "fritt\r\n\tons"},
                         {.key = 2, .termName = "Blodtryck", .termValue = "120/80", .text = "liggande"}};
        TRichView view;
        WriteNote(view, note);
        view.selectAll();
        view.copy();
        desk.Show(601);
        auto *const edit = desk.Open<TfrmBookMemoEditRV>(newNote);
        NoteOf(*edit).RichViewEdit->paste();
        QVERIFY(edit->Save());
        QCOMPARE(Stored(desk, edit->dataRowID).mid(1),
                 QStringList({"0< 1102 Status: ; \r\n\tmån\ttis\r\nHb\t98\t120\r\n<strike>Waran</strike>", "1<  : ; fritt\r\n\tons",
                                                                    "2< 1106 Blodtryck: 120/80; liggande"}));
    }

    // In the editor any label leaves the results in their column; where the note is read, the longest one must not push them below another day.
    void resultsStandBelowTheirDay()
    {
        CaseBooks desk;
        qreal &letters = TdmRichViewStyle::RVStyle().text[rtText].size;
        const QScopedValueRollback usual(letters);
        for (const auto &[size, keyword, text] : {std::tuple(10, "Status", "\r\n\t24/12\t25/12\r\nHb\t98\t120\r\nKreatinin\t88\t90"),
                                                  {13, "Status", "\r\n\t24/12\t25/12\r\nHb\t98\t120\r\nKreatinin\t88\t90"},
                                                  {10, "", "\t24/12\t25/12\r\nHb\t98\t120\r\nKreatinin i blodplasma\t88\t90"}}) {
            letters = size;
            CaseBookMemo note;
            note.keywords = {{.key = 0, .termName = keyword, .text = text}};
            TRichView view;
            WriteNote(view, note);
            view.Document().SizeFor(680);         // a printed page
            QList<int> days, results;
            for (const auto &[text, places] : {std::pair("24/12", &days), {"25/12", &days}, {"88", &results}, {"90", &results}}) {
                const QTextCursor at = view.document()->find(text);
                const int place = at.selectionStart() - at.block().position();
                *places << int(at.block().layout()->lineForTextPosition(place).cursorToX(place));
            }
            QCOMPARE(results, days);
        }
    }

    // Rows that wrap leave their days: the fourth result would begin the next line, below the first day.
    void aTableWiderThanThePageStandsInParts()
    {
        CaseBooks desk;
        CaseBookMemo note;
        note.keywords = {{.key = 0, .termName = "Status", .text = "\r\nProv\t2026-12-11\t2026-12-12\t2026-12-13\t2026-12-14\t2026-12-15\r\nHb\t1\t2\t3\t<strike>4\r\nCRP</strike>\t\t\t\t\t9 efter fasta\r\nBra"}};
        TRichView view;
        WriteNote(view, note);
        QVERIFY2(view.toPlainText().endsWith("Prov\t2026-12-11\t2026-12-12\t2026-12-13\t2026-12-14\nHb\t1\t2\t3\t4\nCRP\t\t\t\t\nProv\t\t2026-12-15\nCRP\t\t9 efter fasta\nBra"), qPrintable(view.toPlainText()));
        QStringList struck;
        for (const RichItem &item : view.Document().Items())
            if (item.style == rtStrikeOut && !item.text.isEmpty())
                struck << item.text;
        QCOMPARE(struck, QStringList({"4", "CRP", "CRP"}));
        // The same where each row is a keyword. Hb was taken on the first day.
        note.keywords =
            {{.key = 0, .termName = "Prov",
              .text = "2026-12-11\t2026-12-12\t2026-12-13\t2026-12-14\t2026-12-15\t2026-12-16\t2026-12-17\r\nfastande"},
                         {.key = 3, .termName = "Blod"}, {.key = 1, .termName = "CRP", .text = "1\t\t3\t\t5\t6\t7"},
                         {.key = 2, .termName = "Hb", .text = "98"}};
        view.Clear();
        WriteNote(view, note);
        QVERIFY2(view.toPlainText().endsWith("Prov\t2026-12-11\t2026-12-12\t2026-12-13\t2026-12-14\nfastande\nBlod\nCRP\t1\t\t3\t\nProv\t\t2026-12-15\t2026-12-16\t2026-12-17\nBlod\nCRP\t\t5\t6\t7\nHb\t98"), qPrintable(view.toPlainText()));
        view.Document().SizeFor(760);
        const auto places = [](const QTextBlock &block) {       // of its cells
            QList<int> places;
            for (int tab = int(block.text().indexOf('\t')); tab >= 0; tab = int(block.text().indexOf('\t', tab + 1)))
                places << int(block.layout()->lineForTextPosition(tab + 1).cursorToX(tab + 1));
            return places;
        };
        for (const auto &[day, result] : {std::pair("2026-12-11", "1\t\t3"), {"2026-12-15", "5\t6"}})
            QCOMPARE(places(view.document()->find(result).block()), places(view.document()->find(day).block()));
        // One that is too long for its column stands above its results, and is copied in front of them. Wherever a copy begins, all rows keep their columns.
        note.keywords = {{.key = 0, .termName = "Analys", .text = "12/1\t13/1\n08:00\t09:00"},
                         {.key = 1, .termName = "Leukocyter partikelkoncentration i blod, venöst prov, taget fastande på morgonen",
                          .text = "\t14,2"}, {.key = 2, .termName = "Hb", .text = "98\t99"}};
        view.Clear();
        WriteNote(view, note);
        const QString last = note.keywords[1].termName + "\t\t14,2\nHb\t98\t99";
        for (const auto &[from, copy] : {std::pair("Analys", "Analys\t12/1\t13/1\n\t08:00\t09:00\n" + last),
                                         {"12/1", "\t12/1\t13/1\n\t08:00\t09:00\n" + last}, {"13/1", "13/1\n\t08:00\t09:00\n" + last},
                                         {"09:00", "09:00\n" + last}, {"partikel", last.mid(11)}, {"14,2", "14,2\nHb\t98\t99"}, {"98", "98\t99"}}) {
            QTextCursor part(view.document());
            part.setPosition(view.document()->find(from).selectionStart());
            part.movePosition(QTextCursor::End, QTextCursor::KeepAnchor);
            view.setTextCursor(part);
            view.copy();
            QCOMPARE(QApplication::clipboard()->text(), copy);
            QCOMPARE(QApplication::clipboard()->mimeData()->hasFormat("text/rtf"), from != QString("12/1"));       // a note would make the first day a keyword
        }
        // A table without a keyword, below one that has no text, keeps its lines: its days would move to the next results.
        note.keywords = {{.key = 0, .termName = "Lab"}, {.key = 1, .text = "\tmån\ttis\nHb\t98\t99"}};
        view.Clear();
        WriteNote(view, note);
        view.selectAll();
        view.copy();
        QVERIFY2(QApplication::clipboard()->text().endsWith("Lab\n\tmån\ttis\nHb\t98\t99"), qPrintable(QApplication::clipboard()->text()));
        // A tab in a sentence makes no column that wide.
        for (const int sentences : {5, 20}) {
            note.keywords = {{.key = 0, .termName = "Anamnes", .text = QString("Ont i halsen. ").repeated(sentences) + "\tslut"},
                             {.key = 1, .termName = "Vikt", .text = "38\tkg"}};
            view.Clear();
            WriteNote(view, note);
            QVERIFY2(view.toPlainText().endsWith("Vikt\t38\tkg"), qPrintable(view.toPlainText()));
            view.Document().SizeFor(760);
            const QList<int> cells = places(view.document()->find("38\tkg").block());
            QVERIFY(cells[1] - cells[0] < 100);
        }
    }

    // A note that is attached to a message has less room than a page, and no scroll bar.
    void aTableIsWholeInsideAnotherRecord()
    {
        CaseBooks desk;
        desk.Show(601);
        auto *const edit = desk.Open<TfrmBookMemoEditRV>(newNote);
        Write(*edit, "Status\tbra\vProv\t2026-12-11\t2026-12-12\t2026-12-13\t2026-12-14\vHb\t1\t2\t3\t4");
        QVERIFY(edit->Save());
        TfrmPreViewRich message;
        message.resize(700, 400);
        message.show();
        TfrmPreViewRich *const note = PreviewOf(desk.active->GetParty()->FindModule(miBookMemo), edit->dataRowID);
        message.BeginPreview();
        message.AddControlRow("Casebook note", note);
        message.EndPreview();
        QVERIFY(note->width() < message.width());
        for (QTextBlock block = note->RichView1->document()->begin(); block.isValid(); block = block.next())
            QCOMPARE(block.layout()->lineCount(), 1);
    }

    void whatMayNotBeSaved()
    {
        CaseBooks desk(nullptr, "bo");
        desk.Show(601);
        auto *edit = desk.Open<TfrmBookMemoEditRV>(newNote);
        Answers answers;
        Write(*edit, "\n \n");
        QVERIFY(!edit->Save());
        Write(*edit, "Hej\tja\n\t\tDos\t1\n");
        QVERIFY(Trigger(*edit, "btnSave") && Trigger(*edit, "btnSign"));
        QCOMPARE(answers.texts, QStringList({"Nothing to save", "Keyword 'Dos' has no parent keyword!", "Keyword 'Dos' has no parent keyword!"}));
        QCOMPARE(NoteOf(*edit).CurrentParagraph(), 1);
        QVERIFY(edit->HasUnsavedChanges());

        desk.Show(601, 13);
        edit = desk.Open<TfrmBookMemoEditRV>(newNote);
        Write(*edit, "Anamnes\tbra\nHej\tja");
        QVERIFY(!edit->Save());
        QCOMPARE(answers.texts.last(),
                 "You can only use predefined keywords in this casebook, keyword 'Hej' is invalid.\n\rYou must change this before saving.");
        QCOMPARE(NoteOf(*edit).GetCaretParaPos(), TParaPos({1, 4}));
        QCOMPARE(Notes(desk, 601), 3);
    }

    void nothingTypedIsLost()
    {
        CaseBooks desk;
        TZVFramesetContainer &first = desk.Show(601);
        auto *const mine = desk.Open<TfrmBookMemoEditRV>(Editor(701));
        Write(*mine, "Mitt ");
        desk.Show(601);
        auto *const theirs = desk.Open<TfrmBookMemoEditRV>(Editor(701));
        Write(*theirs, "Deras ");
        QVERIFY(theirs->Save());
        desk.GoTo(first);
        QVERIFY(Trigger(*mine, "btnSave"));                     // somebody was faster
        QCOMPARE(errors_.size(), 1);
        QVERIFY(mine->HasUnsavedChanges());
        QVERIFY(NoteOf(*mine).GetFreeText(0).startsWith("Mitt Ont i"));
        QCOMPARE(Stored(desk, DataRowID(701))[1], "0< 1101 Anamnes: ; Deras Ont i vänster knä");
        Answers stay{mrNo};
        QVERIFY(Trigger(*mine, "btnAvbryt"));
        QCOMPARE(stay.texts.size(), 1);
        QCOMPARE(first.PageCount(), 1);

        // "New" does not bring the old note to the front. Its session ends while it is saved; after the next login it is saved once.
        auto *const edit = desk.Open<TfrmBookMemoEditRV>(newNote);
        QVERIFY(edit != mine);
        Write(*edit, "Anamnes\tRinger igen");
        desk.session.ticket = Ticket();
        QVERIFY(Trigger(*edit, "btnSave"));
        QCOMPARE(errors_.size(), 2);
        desk.session.ticket = desk.clinic.Login("anna");
        QVERIFY(edit->HasUnsavedChanges());
        QVERIFY(edit->Save());
        QCOMPARE(Notes(desk, 601), 4);
        QVERIFY(QTest::qWaitForWindowActive(edit->window()));
        NoteOf(*edit).RichViewEdit->setFocus();
        for (QToolBar *const tools = edit->findChild<QToolBar *>("tbEdit"); QAction *const tool : tools->actions().mid(tools->actions().size() - 2))
            QTest::mouseClick(tools->widgetForAction(tool), Qt::LeftButton);
        QCOMPARE(QApplication::focusWidget(), NoteOf(*edit).RichViewEdit);      // where the next words go
        Write(*edit, " i morgon");
        QVERIFY(edit->Save());
        QCOMPARE(Notes(desk, 601), 4);
        QCOMPARE(Stored(desk, edit->dataRowID)[1], "0< 1101 Anamnes: ; Ringer igen i morgon");
        QCOMPARE(desk.clinic.Load(50, edit->dataRowID).Int("Version"), 2);
    }

    void signingSavesWhatWasChanged()
    {
        CaseBooks desk;
        desk.Show(601);
        desk.clinic.Run("INSERT INTO SignFor (UserID, SignForID, Kind) VALUES (12, 13, 'S')");      // one of the notes is Bo's
        QVERIFY(Trigger(*desk.Open<TfrmBookMemoEditRV>(Editor(702)), "btnSign"));
        QCOMPARE(desk.clinic.Load(50, DataRowID(702)).Int("FirstSignedVersion"), 1);
        auto *const edit = desk.Open<TfrmBookMemoEditRV>(Editor(701));
        Write(*edit, "Värre. ");
        QVERIFY(Trigger(*edit, "btnSign"));
        QCOMPARE(desk.active->PageCount(), 0);
        const Recordset note = desk.clinic.Load(50, DataRowID(701));
        QCOMPARE(note.Int("Version"), 2);
        QVERIFY(!note.IsNull("SignedBy"));
    }

    // The clinic changes its terms. The note follows, and the user is told.
    void termsHaveChanged()
    {
        CaseBooks desk;
        desk.Show(601);
        {
            Answers answers;
            auto *const edit = desk.Open<TfrmBookMemoEditRV>(Editor(703));
            QCOMPARE(answers.texts,
                     QStringList("Term associated with keyword 'BT' has changed name to 'Blodtryck', the keyword has "
                                 "been automatically changed"));
            QVERIFY(edit->HasUnsavedChanges());
            QVERIFY(edit->Save());
            QCOMPARE(Stored(desk, DataRowID(703))[1], "0< 1106 Blodtryck: 120/80; ");
        }
        auto *const edit = desk.Open<TfrmBookMemoEditRV>(newNote);
        Write(*edit, "Symtom\tFeber,Hosta\nSmärta\tSvår\nDiet\tja");
        QVERIFY(edit->Save());
        const int id = edit->dataRowID.value;
        edit->CloseFrame();
        desk.clinic.Run("UPDATE Term SET TermName = 'Hög feber' WHERE TermID = 7004");
        desk.clinic.Run("UPDATE Term SET TermName = 'Diet' WHERE TermID = 1108");
        desk.clinic.Run("DELETE FROM TermValue WHERE ValueTermID = 7003");
        SampleSession later(desk.clinic);
        desk.active->GetParty()->SetFrameData(&later);
        Answers answers;
        QVERIFY(desk.Open<TfrmBookMemoEditRV>(Editor(id)));
        QCOMPARE(answers.texts, QStringList({"Due to changes in terms associated with keyword values for keyword 'Symtom', keyword values has been automatically changed from 'Feber,Hosta' to 'Hög feber,Hosta'",
                                             "Keyword value 'Svår' for keyword 'Smärta' is no longer valid", "Keyword 'Diet' is now associated with a term"}));
    }

    void keywordsAndValuesAreChosen()
    {
        CaseBooks desk;
        desk.Show(601);
        auto *const edit = desk.Open<TfrmBookMemoEditRV>(newNote);
        TZVKeyWordRVEdit &note = NoteOf(*edit);
        auto choose = [&](int downs) {
            QTest::keyClick(note.RichViewEdit, Qt::Key_Space, Qt::ControlModifier);
            QTest::qWait(1);
            QWidget *const input = QApplication::focusWidget();
            for (int i = 0; i < downs; ++i)
                QTest::keyClick(input, Qt::Key_Down);
            QTest::keyClick(input, Qt::Key_Return);
            QTest::qWait(1);
        };
        Write(*edit, "Sm");
        choose(0);
        QCOMPARE(note.GetTermID(0), 1103);
        choose(1);
        QCOMPARE(note.GetValidValueText(0), "Lätt");
        QVERIFY(note.GotoKeywordEnd(0));
        QTest::keyClick(note.RichViewEdit, Qt::Key_Backspace);
        choose(0);                                              // back to the keyword; its value is kept
        QCOMPARE(note.GetKeywordText(0) + ':' + note.GetValidValueText(0), "Smärta:Lätt");
        note.GotoTextEnd();
        Write(*edit, "\n\tTe");
        choose(0);
        QCOMPARE(note.GetKeywordText(1) + QString::number(note.GetLevel(1)), "Temperatur2");
        QVERIFY(Trigger(*edit, "actUndo"));
        QCOMPARE(note.GetFirstLineText(1), "\tTe");
        choose(0);
        QTest::keyClick(note.RichViewEdit, Qt::Key_Space, Qt::ControlModifier);
        QTest::qWait(1);
        QTest::keyClicks(QApplication::focusWidget(), "38");
        QVERIFY(Trigger(*edit, "actGotoPrevKeyword"));          // goes on without Enter
        QCOMPARE(note.GetValidValueText(1), "38");
    }

    // What is chosen takes the place of what was chosen before, or of its own first letters.
    void choosingTakesNoTextAway_data()
    {
        QTest::addColumn<QString>("text");
        QTest::addColumn<QString>("chosen");            // typed into what drops down
        QTest::addColumn<QString>("note");              // where the caret is: a "|"
        QTest::newRow("value before sentences") << "Smärta\tGår bra. Sover gott." << "ingen" << "Smärta\tIngen\nGår bra. Sover gott.|";
        QTest::newRow("another value") << "Smärta\tLätt" << "ingen" << "Smärta\tIngen|";
        QTest::newRow("the value that was begun") << "Smärta\tsv" << "" << "Smärta\tSvår|";
        QTest::newRow("number before a text") << "Temperatur\thög i går" << "38" << "Temperatur\t38\nhög i går|";
        QTest::newRow("another number") << "Temperatur\t38" << ",5" << "Temperatur\t38,5|";
        QTest::newRow("keyword before a sentence") << "Ont i knät." << "\bstatus" << "Status\tOnt i knät.|";
        QTest::newRow("keyword that was begun") << "\tsta" << "" << "\tStatus\t|";
        QTest::newRow("keyword before a heading of the user's own") << "Vänster knä\tsvullet<" << "\bstatus" << "Status\tVänster knä|\tsvullet";
        QTest::newRow("another keyword") << "Anamnes\tsvullet<" << "\bstatus" << "Status\t|svullet";
    }
    void choosingTakesNoTextAway()
    {
        QFETCH(QString, text);
        QFETCH(QString, chosen);
        CaseBooks desk;
        desk.Show(601);
        auto *const edit = desk.Open<TfrmBookMemoEditRV>(newNote);
        TZVKeyWordRVEdit &note = NoteOf(*edit);
        Write(*edit, QString(text).remove('<'));
        if (text.endsWith('<'))
            note.GotoKeywordEnd(0);
        QTest::keyClick(note.RichViewEdit, Qt::Key_Space, Qt::ControlModifier);
        QTest::qWait(1);
        if (chosen.startsWith('\b'))
            qobject_cast<QLineEdit *>(QApplication::focusWidget())->clear();
        QTest::keyClicks(QApplication::focusWidget(), chosen.remove('\b'));
        QTest::keyClick(QApplication::focusWidget(), Qt::Key_Return);
        QTest::qWait(1);
        QTEST(note.RichViewEdit->toPlainText().insert(note.RichViewEdit->textCursor().position(), '|'), "note");
        note.Undo();
        QCOMPARE(note.RichViewEdit->toPlainText(), QString(text).remove('<'));
    }

    void wordsAreFoundReplacedAndCorrected()
    {
        CaseBooks desk;
        desk.Show(601);
        TZVBookMemoSettings settings;
        settings.doAutoCorr = true;
        TZVBookMemoSettings::Node().Write(settings);
        Recordset words({{"KeySequence", FieldType::String}, {"Substitute", FieldType::String}});
        words.AddRow({"ua", "utan anmärkning"});
        SessionAutoCorrection();                                // reads the user's own
        desk.session.autoCorrection->LoadFromDataSet(words);
        auto *const edit = desk.Open<TfrmBookMemoEditRV>(newNote);
        Write(*edit, "Anamnes\tHjärta ua och lungor ua\nStatus\tua");
        QCOMPARE(NoteOf(*edit).GetFreeText(0), "Hjärta utan anmärkning och lungor ua");
        QVERIFY(Trigger(*edit, "actTextReplace"));
        const QPointer dialog = edit->findChild<TextFindDialog *>();
        QVERIFY(Type(*dialog, "edtFind", "ua") && Type(*dialog, "edtReplace", "u.a."));
        NoteOf(*edit).SetParaSelection({0, 9}, {0, 15});        // "Hjärta" is not what is looked for
        QVERIFY(Trigger(*dialog, "btnReplace"));
        QCOMPARE(NoteOf(*edit).RichViewEdit->textCursor().selectedText(), "ua");
        QCOMPARE(NoteOf(*edit).GetFreeText(0), "Hjärta utan anmärkning och lungor ua");
        Answers answers;
        QVERIFY(Trigger(*dialog, "btnReplaceAll"));
        QCOMPARE(answers.texts, QStringList("Finished searching"));
        QCOMPARE(NoteOf(*edit).GetFreeText(0) + '|' + NoteOf(*edit).GetFreeText(1), "Hjärta utan anmärkning och lungor u.a.|u.a.");
        QVERIFY(Trigger(*edit, "actUndo"));
        QCOMPARE(NoteOf(*edit).GetFreeText(0) + '|' + NoteOf(*edit).GetFreeText(1), "Hjärta utan anmärkning och lungor ua|ua");
        QVERIFY(dialog->isVisible());
        // A keyword whose name has the word stays one.
        QVERIFY(Type(*dialog, "edtFind", "na") && Type(*dialog, "edtReplace", "ej"));
        NoteOf(*edit).SetParaSelection({0, 0}, {0, 0});
        for (const char *const button : {"btnFindNext", "btnReplace", "btnReplaceAll"})
            QVERIFY(Trigger(*dialog, button));
        QCOMPARE(NoteOf(*edit).RichViewEdit->toPlainText(), "Anamnes\tHjärta utan anmärkning och lungor ua\nStatus\tua");
        desk.Show(516);
        QVERIFY(!dialog || !dialog->isVisible());
    }

    void newNotesBeginWithATemplate()
    {
        CaseBooks desk;
        desk.Show(601);
        TZVBookMemoSettings settings;
        settings.templateDialogBehaviour = settings.tmAsk;
        settings.defaultTitleType = settings.ttTemplate;
        TZVBookMemoSettings::Node().Write(settings);
        AnswerDialog([](QWidget &dialog) {
            QCOMPARE(dialog.findChild<QListWidget *>()->count(), 2);
            dialog.findChild<QListWidget *>()->setCurrentRow(0);
            Trigger(dialog, "btn_OK");
        });
        desk.Open<TfrmBookMemoEditRV>(newNote)->owner.close();
        settings.templateDialogBehaviour = settings.tmUseLast;  // now without a question
        TZVBookMemoSettings::Node().Write(settings);
        auto *const edit = desk.Open<TfrmBookMemoEditRV>(newNote);
        QCOMPARE(NoteOf(*edit).RichViewEdit->toPlainText().trimmed(), "Anamnes\t\nStatus\t\n\tSmärta\t\n\tTemperatur");
        QCOMPARE(edit->findChild<QLineEdit *>("edtTitle")->text(), "Besök");
        QCOMPARE(desk.Open<TfrmBookMemoEditRV>(newNote), edit);
        Answers stay{mrNo};
        QVERIFY(Trigger(*edit, "btnAvbryt"));
        QCOMPARE(stay.texts.size(), 1);
        // At the caret, between what stands there
        QTest::keyClick(NoteOf(*edit).RichViewEdit, Qt::Key_A, Qt::ControlModifier);
        Write(*edit, "Plan\tx\nMål\ty");
        NoteOf(*edit).GotoKeywordStart(1);
        AnswerDialog([](QWidget &dialog) {
            dialog.findChild<QListWidget *>()->setCurrentRow(1);
            Trigger(dialog, "btn_OK");
        });
        QVERIFY(Trigger(*edit, "actAddTemplate"));
        Write(*edit, "z");
        QCOMPARE(NoteOf(*edit).RichViewEdit->toPlainText(), "Plan\tx\nAnamnes\tz\nMål\ty");
    }

    void overview()
    {
        CaseBooks desk;
        desk.Show(516);
        auto *notes = desk.Open<TfrmBookMemoOverView>(list);
        QCOMPARE(Rows(*notes), QStringList());
        desk.Show(4711);
        notes = desk.Open<TfrmBookMemoOverView>(list);
        QCOMPARE(Rows(*notes), QStringList({"Draft", "Utkast", "Completed", "Telefon", "Besök", "Kontroll"}));
        QVERIFY(!notes->TreeList->GetRow(5)->GetEnabled() && !notes->CanPrint());
        notes->TreeList->GetRow(3)->SetChecked(true);
        notes->TreeList->GetRow(4)->SetChecked(true);
        desk.clinic.Run("INSERT INTO SignFor (UserID, SignForID, Kind) VALUES (12, 13, 'S')");      // one of the notes is Bo's
        QVERIFY(Trigger(*notes, "btnSign"));
        for (const int id : {705, 706})
            QVERIFY(!desk.clinic.Load(50, DataRowID(id)).IsNull("SignedBy"));
        QTRY_COMPARE(notes->TreeList->GetCheckedCount(), 0);
        for (const int row : {1, 3})
            notes->TreeList->GetRow(row)->SetChecked(true);
        Answers yes{mrYes};
        QVERIFY(Trigger(*notes, "btnDelete"));
        QCOMPARE(Questions(yes), QStringList("Do you want to delete 2 registrations?"));
        QTRY_COMPARE(Rows(*notes), QStringList({"Draft", "Completed", "Besök", "Kontroll"}));
    }

    void aDraftThatWasSignedMeanwhileStaysADraft()
    {
        CaseBooks desk;
        desk.Show(4711);
        auto *const edit = desk.Open<TfrmBookMemoEditRV>(Editor(704));
        CoCaseBookMemo::CreateRemote("localhost")->SignCaseBookNote(desk.session.ticket, DataRowID(704), 1);
        QVERIFY(!desk.clinic.Load(50, DataRowID(704)).Bool("Draft"));
        Write(*edit, "x");
        QVERIFY(edit->Save());
        QVERIFY(desk.clinic.Load(50, DataRowID(704)).Bool("Draft"));
        QVERIFY(Trigger(*edit, "cbDraft") && edit->Save());
        QVERIFY(!desk.clinic.Load(50, DataRowID(704)).Bool("Draft"));
    }

    // A draft of hers stood selected before.
    void signTakesWhatWasJustSaved()
    {
        CaseBooks desk;
        desk.Show(4711);
        auto *const notes = desk.Open<TfrmBookMemoOverView>(list);
        QCOMPARE(notes->TreeList->GetFocusedRow()->GetText(1), "Utkast");
        QVERIFY(Trigger(*notes, "btnNew"));
        auto *const edit = qobject_cast<TfrmBookMemoEditRV *>(desk.active->GetActiveFrame());
        QVERIFY(edit);
        Write(*edit, "Status\tb");
        QVERIFY(Type(*edit, "edtTitle", "Ny") && Trigger(*edit, "btnSave"));
        QTRY_COMPARE(notes->TreeList->GetFocusedRow()->GetText(1), "Ny");
        const DataRowID saved(desk.clinic.Value("SELECT MAX(DataRowID) FROM DataRow WHERE RecordClass = 50").toInt());
        QVERIFY(Trigger(*notes, "btnSign"));
        QVERIFY(!desk.clinic.Load(50, saved).IsNull("SignedBy"));
        QVERIFY(desk.clinic.Load(50, DataRowID(704)).Bool("Draft"));
    }

    void howANoteIsRead_data()
    {
        QTest::addColumn<QString>("text");
        QTest::addColumn<QString>("items");
        QTest::newRow("plain") << "a" << "a/6";
        QTest::newRow("emphasised") << "a<em>b</em>c" << "a/6 b/7 c/6";
        QTest::newRow("tab and lines") << "<sub>a\tb\r\nc</sub>" << "a/9 tab/9 b/9 | c/9";
        QTest::newRow("raised and struck out") << "<sup><strike>a</strike>b</sup>c" << "a/11 b/10 c/6";
        QTest::newRow("crossing") << "<em>a<sup>b</em>c</sup>d" << "a/7 bc/10 d/6";
        QTest::newRow("no tags") << "a < b, <x> & </sup>" << "a < b, <x> & /6";
    }
    void howANoteIsRead()
    {
        QFETCH(QString, text);
        QFETCH(QString, items);
        const TZVFrameData session;
        CaseBookMemo note;
        note.keywords = {{.termName = "K", .text = text}};
        TRichView view;
        WriteNote(view, note);
        QStringList shown;
        const QList<RichItem> all = view.Document().Items();
        for (const RichItem &item : all.mid(3)) {               // behind title, keyword and the way to its column
            if (item.paraStart)
                shown << "|";
            shown << (item.kind == RichItem::Tab ? "tab" : item.text) + '/' + QString::number(item.style);
        }
        QCOMPARE(shown.join(' '), items);
    }

    void printedAsACard()
    {
        CaseBooks desk;
        desk.Show(601);
        auto *const view = desk.Open<TfrmBookMemoView>(OpenFrameText(miBookMemo, mcView, vsView, DataRowID(701)));
        TestPrinter printer;
        TestPrinter::Confirm();
        view->Print();
        for (const char *text : {"Provsson", "Besök", "Ont i vänster knä", "Smärta", "Lätt"})
            QVERIFY2(printer.text.contains(text), qPrintable(printer.text));
        QVERIFY2(printer.words.contains("by Anna Berg") && !printer.words.contains("Deleted"), qPrintable(printer.text));
        desk.clinic.Run("UPDATE DataRow SET Deleted = 1 WHERE DataRowID = 701");
        TestPrinter::Confirm();
        view->Print();
        QVERIFY2(printer.words.contains("Deleted"), qPrintable(printer.text));
    }

    void settingsChangeTheLookOfOpenNotes()
    {
        CaseBooks desk;
        desk.Show(601);
        auto *const view = desk.Open<TfrmBookMemoView>(OpenFrameText(miBookMemo, mcView, vsView, DataRowID(701)));
        auto size = [view] {
            QTest::qWait(1);
            const TRichView &text = *view->findChild<TRichView *>("RichView1");
            return text.document()->find("knä").charFormat().fontPointSize();
        };
        for (const bool save : {false, true}) {
            TZVBookMemoSettingsFrame page(nullptr);
            page.SetModuleID(miBookMemo);
            page.LoadSettings();
            QVERIFY(!page.findChild<QWidget *>("cxSpinEdit1")->isEnabled());
            page.findChild<QComboBox *>("ZVComboBox1")->setCurrentIndex(rtText);
            QVERIFY(!page.IsModified());
            page.findChild<QSpinBox *>("cxSpinEdit1")->setValue(20);
            QCOMPARE(size(), 13);
            QVERIFY(page.IsModified());
            page.findChild<QComboBox *>("ZVComboBox1")->setCurrentIndex(rtLevel3);
            page.findChild<QComboBox *>("cxColorComboBox1")->setCurrentIndex(0);        // that of all texts
            page.findChild<QLineEdit *>("edtKeyWordIndent")->clear();
            page.findChild<QLineEdit *>("edtKeyWordValueIndent")->setText("300");
            save ? page.SaveSettings() : page.CancelSettings();
            QCOMPARE(size(), save ? 13 : 10);
        }
        TZVBookMemoSettings::LoadStyles();
        QVERIFY(!TdmRichViewStyle::RVStyle().text[rtLevel3].color.isValid());
        const auto settings = TZVBookMemoSettings::Load();
        QCOMPARE(settings.keyWordIndent, 10);
        QCOMPARE(settings.keyWordValueIndent, 300);
        QCOMPARE(TdmRichViewStyle::RVStyle().text[rtStrikeOut].size, 13);
        QCOMPARE(TdmRichViewStyle::RVStyle().text[rtSuperscript].size, 13);      // the 9 in 10⁹ stays readable
        SampleSession next(desk.clinic, "bo");                  // another user has his own
        TZVBookMemoSettings::LoadStyles();
        QCOMPARE(TdmRichViewStyle::RVStyle().text[rtText].size, 10);
    }
};

TEST_CLASS(TestCaseBookNotes)
#include "casebooknote.moc"
