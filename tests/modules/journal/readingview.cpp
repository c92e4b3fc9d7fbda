#include "controls/fields/monthcalendar.h"
#include "controls/richtext/richview.h"
#include "core/base/clinicclock.h"
#include "core/base/compress.h"
#include "core/facade/frameset.h"
#include "core/facade/journal.h"
#include "core/facade/sessionfacade.h"
#include "frames/listframe.h"
#include "modules/journal/journal_data.h"
#include "modules/journal/journal_mini.h"
#include "modules/journal/journal_overview.h"
#include "modules/journal/journal_settings.h"
#include "tests/support/casebooknotes.h"
#include "tests/support/casebooks.h"
#include "tests/support/copylinks.h"
#include "tests/support/print/testprinter.h"
#include "tests/support/refusals.h"
#include "tests/support/run/answers.h"
#include "tests/support/run/run.h"
#include "tests/support/window/window.h"

namespace {
const char view[] = "miJournal;mcOverView;-1:";

// The text as it stands there, cell by cell, when it is complete.
QString Text(TfrmJournalOverView &frame)
{
    for (int i = 0; i < 500 && !frame.CanClose(); ++i)
        QTest::qWait(1);
    QStringList cells = frame.findChild<TRichView *>("RVJournal")->toPlainText().split('\n', Qt::SkipEmptyParts);
    cells.removeAll(QString(QChar::ObjectReplacementCharacter));
    return cells.join('|');
}

QString Update(TfrmJournalOverView &frame)
{
    if (!frame.ZVSlidePanel->IsOpen())
        frame.ToggleSlidePanel();
    return Trigger(frame, "btnUpdate") ? Text(frame) : "no button";
}

bool IsFiltered(TfrmJournalOverView &frame) { return !frame.findChild<QLabel *>("ImageFilter")->isHidden(); }

TZVJournalData &Journal(CaseBooks &desk) { return *static_cast<TZVJournalData *>(desk.active->FindModule(miJournal)); }

void SaveNote(CaseBooks &desk, int id, const std::function<void(Recordset &note)> &change)
{
    const auto notes = CoCaseBookMemo::CreateRemote("localhost");
    auto [note, keywords, values] = notes->GetCaseBookNote(desk.session.ticket, DataRowID(id));
    change(note);
    if (note.IsEditing())
        note.Post();
    notes->SaveCaseBookNote(desk.session.ticket, note, keywords, values);
}
}

class TestReadingView : public QObject {
    Q_OBJECT

private slots:
    void initTestCase()
    {
        RegisterModuleDataClass<CaseBookNotes>();
        RegisterModuleDataClass<TZVJournalData>();
    }
    void init()
    {
        CaseBookNotes::asked = 0;
        CaseBookNotes::broken = {};
    }

    void entriesByDateAndByTime()
    {
        CaseBooks desk;
        desk.Show(601);
        auto *const frame = desk.Open<TfrmJournalOverView>(view);
        const QString anna = "2024-06-14|Anna Berg, Läkare, Norra enheten|Casebook note|Besök|Anamnes|Ont i vänster knä|Status|\tSmärta|Lätt|",
                      bo = "2024-06-14|Bo Strand, Sjuksköterska, Norra enheten|Casebook note|Telefon|Anamnes|Knäet är bättre|",
                      before = "2023-06-16|Anna Berg, Läkare, Norra enheten|Casebook note|Kontroll|BT|120/80";
        QCOMPARE(Text(*frame), anna + bo + before);
        QVERIFY(!IsFiltered(*frame));
        frame->ToggleSlidePanel();
        QVERIFY(Trigger(*frame, "rdoAscending"));
        QCOMPARE(Update(*frame), before + '|' + anna + bo.chopped(1));
        QVERIFY(Trigger(*frame, "rbDateTimeView"));
        QCOMPARE(Update(*frame), "2023-06-16|Norra enheten|No time|Anna Berg, Läkare|Casebook note|Kontroll|BT|120/80|"
                                 "2024-06-14|Norra enheten|No time|Anna Berg, Läkare|Casebook note|Besök|Anamnes|Ont i vänster knä|Status|\tSmärta|Lätt|"
                                 "Bo Strand, Sjuksköterska|Casebook note|Telefon|Anamnes|Knäet är bättre");
        QCOMPARE(CaseBookNotes::asked, 3);
    }

    // What wraps would stand below another day.
    void rowsOfATableStayWholeOnANarrowPage()
    {
        qreal &letters = TdmRichViewStyle::RVStyle().text[rtText].size;
        const QScopedValueRollback usual(letters);
        CaseBooks desk;
        desk.clinic.Run("UPDATE CaseBookMemo SET Title = ?", {"\t2026-12-11\t2026-12-12\t2026-12-13\r\nErytrocyter\t4\t5\t6"});
        desk.Show(601);
        auto *const frame = desk.Open<TfrmJournalOverView>(view);
        Text(*frame);
        auto *const text = frame->findChild<TRichView *>("RVJournal");
        for (const int size : {10, 18}) {
            letters = size;
            frame->UpdateRichView(miBookMemo);
            for (const int width : {900, 400, 1200}) {
                frame->window()->resize(width, 700);
                QTRY_COMPARE(text->horizontalScrollBar()->maximum() > 0, width == 400);
                int rows = 0;
                for (QTextBlock block = text->document()->begin(); block.isValid(); block = block.next())
                    if (block.text().count('\t') == 3 && ++rows)
                        QCOMPARE(block.layout()->lineCount(), 1);
                QCOMPARE(rows, 6);
            }
        }
        // Paper cannot be scrolled.
        TestPrinter printer;
        TestPrinter::Confirm();
        frame->Print();
        const QStringList lines = printer.text.split('\n');
        const qsizetype days = lines.indexOf(QRegularExpression(".*2026-12-13"));
        QVERIFY2(days > 0 && std::abs(lines[days].indexOf("2026-12-13") - lines[days + 1].indexOf('6')) < 2, qPrintable(printer.text));
    }

    // The screen has those of its desk, and keeps them for the next reader there.
    void paperHasTheDatesOfTheClinicsCountry()
    {
        const auto asBefore = qScopeGuard([zone = ClinicZone()] { SetClinicZone(zone); });
        CaseBooks desk;
        desk.clinic.Run("UPDATE CaseBookMemo SET Title = '2026-12-11'");
        SetClinicZone(QTimeZone("Europe/Riga"));
        desk.Show(601);
        auto *frame = desk.Open<TfrmJournalOverView>(view);
        TestPrinter printer;
        TestPrinter::Confirm();
        frame->Print();
        QVERIFY2(printer.words.contains("14.06.2024") && printer.words.count("11.12.2026") == 3 && !printer.words.contains("2026-12-11"), qPrintable(printer.words));
        for (int time = 0; time < 2; ++time) {
            QVERIFY2(Text(*frame).count("2026-12-11") == 3 && !Text(*frame).contains("11.12."), qPrintable(Text(*frame)));
            desk.Show(601);
            frame = desk.Open<TfrmJournalOverView>(view);
        }
    }

    void filters()
    {
        CaseBooks desk;
        desk.Show(601);
        auto *const frame = desk.Open<TfrmJournalOverView>(view);
        Text(*frame);
        frame->ToggleSlidePanel();
        QVERIFY(!frame->findChild<QWidget *>("EditFilterText")->isEnabled());
        QVERIFY(Trigger(*frame, "cbTextFilter") && Type(*frame, "EditFilterText", "KNÄ"));
        QTest::keyClick(frame->findChild<QWidget *>("EditFilterText"), Qt::Key_Return);
        QVERIFY(Text(*frame).contains("Telefon") && Text(*frame).contains("Besök") && !Text(*frame).contains("Kontroll"));
        QVERIFY(IsFiltered(*frame));
        QVERIFY(Trigger(*frame, "cbTextFilter") && Trigger(*frame, "cbDate") && Type(*frame, "ZVDropDownMonthCalendarFrom", "2023-06-16")
                && Type(*frame, "ZVDropDownMonthCalendarTo", "2023-06-16"));
        QVERIFY(Update(*frame).startsWith("2023-06-16") && !Text(*frame).contains("2024"));
        QVERIFY(Trigger(*frame, "cbDate"));
        AnswerDialog([](QWidget &dialog) {
            auto *const others = dialog.findChild<QListWidget *>("SrcList"), *const chosen = dialog.findChild<QListWidget *>("DstList");
            QCOMPARE(others->count(), 5);
            QVERIFY(!dialog.findChild<QWidget *>("ExcludeBtn")->isEnabled());
            QVERIFY(Trigger(dialog, "IncAllBtn") && !others->count());
            chosen->setCurrentItem(chosen->findItems("BT", Qt::MatchExactly).first());
            QVERIFY(Trigger(dialog, "ExcludeBtn") && Trigger(dialog, "ExAllBtn"));
            others->setCurrentItem(others->findItems("BT", Qt::MatchExactly).first());
            QVERIFY(Trigger(dialog, "IncludeBtn") && chosen->count() == 1);
            Trigger(dialog, "OKBtn");
        });
        QVERIFY(Trigger(*frame, "btnSelectKeyword") && Trigger(*frame, "cbKeywordFilter"));
        QVERIFY(Update(*frame).contains("Kontroll") && !Text(*frame).contains("Besök"));
        QCOMPARE(frame->findChild<QLabel *>("lblSelection")->text(), "Keyword filter: BT");

        // A "Send to" shows the days of the copied records in the same view.
        QVERIFY(Trigger(*frame, "cbKeywordFilter"));
        CopyLinks({{.dataRowID = DataRowID(703)}});
        QCOMPARE(desk.Open<TfrmJournalOverView>("miJournal;mcOverView;-1:Filter"), frame);
        QVERIFY(Text(*frame).contains("Kontroll") && !Text(*frame).contains("Besök"));
    }

    void whatOthersDoIsSeen()
    {
        CaseBooks desk;
        desk.Show(601);
        auto *const frame = desk.Open<TfrmJournalOverView>(view);
        Text(*frame);
        TZVdaModule &notes = *desk.active->FindModule(miBookMemo);
        SaveNote(desk, 702, [](Recordset &note) { note.Delete(); });
        notes.PostDataRowDeleted(DataRowID(702));
        QTRY_VERIFY(!Text(*frame).contains("Telefon"));
        SaveNote(desk, 701, [](Recordset &note) { note.Delete(); });     // signed: it stays, struck out
        notes.PostDataRowDeleted(DataRowID(701));
        QTRY_VERIFY(Text(*frame).contains("Casebook note (Deleted)|Besök"));
        SaveNote(desk, 703, [](Recordset &note) { note.Set("Title", "Uppföljning"); });
        notes.PostDataRowUpdated(DataRowID(703));
        QTRY_VERIFY(Text(*frame).contains("Uppföljning"));
        const int asked = CaseBookNotes::asked;
        desk.clinic.Add(50, {{"Title", "Ny"}, {"DataDate", QVariant::fromValue(Now())}}, 601);
        notes.PostDataRowNew();
        QTRY_VERIFY(Text(*frame).startsWith("2024-06-15|Anna Berg, Läkare, Norra enheten|Casebook note|Ny"));
        QCOMPARE(CaseBookNotes::asked, asked + 1);

        // Who reads stays where he is, also when they write several records.
        frame->window()->resize(900, 250);
        QScrollBar &place = *frame->findChild<TRichView *>("RVJournal")->verticalScrollBar();
        place.setValue(60);
        QCOMPARE(place.value(), 60);
        SaveNote(desk, 703, [](Recordset &note) { note.Set("Title", "Avslutad"); });
        for (const int changed : {703, 701})
            notes.PostDataRowUpdated(DataRowID(changed));
        QTRY_VERIFY(Text(*frame).contains("Avslutad"));
        QCOMPARE(place.value(), 60);
        // What he reads stays there also when a new record stands above it.
        const auto *const text = frame->findChild<TRichView *>("RVJournal");
        const auto read = [&] { return text->cursorForPosition({300, 0}).block().text() + '|' + text->cursorForPosition({300, 60}).block().text(); };
        const int below = place.maximum();
        place.setValue(below);
        const QString before = read();
        desk.clinic.Add(50, {{"Title", "Nyast"}, {"DataDate", QVariant::fromValue(Now())}}, 601);
        notes.PostDataRowNew();
        QTRY_VERIFY(Text(*frame).contains("Nyast"));
        QVERIFY(place.value() > below);
        QCOMPARE(read(), before);
    }

    // "Akut" is open beside "Allmän".
    void whatIsDeletedInAnotherOfHisCasebooksStandsHereNoMore()
    {
        CaseBooks desk;
        TZVFramesetContainer &here = desk.Show(601);
        auto *const frame = desk.Open<TfrmJournalOverView>(view);
        QVERIFY(Text(*frame).contains("Telefon"));
        desk.Show(601, 23);
        SaveNote(desk, 702, [](Recordset &note) { note.Delete(); });
        desk.active->FindModule(miBookMemo)->PostDataRowDeleted(DataRowID(702));
        desk.GoTo(here);
        QTRY_VERIFY(!Text(*frame).contains("Telefon"));
    }

    void contentsAreKeptOnTheServer()
    {
        CaseBooks desk;
        desk.Show(601);
        Text(*desk.Open<TfrmJournalOverView>(view));
        QCOMPARE(CaseBookNotes::asked, 3);
        desk.clinic.Run("UPDATE JournalCache SET Data = ? WHERE DataRowID = 702", {QByteArray("damaged")});
        // Written by an earlier version, whose tables are not as today's.
        TZVDataRow former;
        former.AddText("Casebook note", false, "Prov\t12/12");
        desk.clinic.Run("UPDATE JournalCache SET Form = 4, Data = ? WHERE DataRowID = 701", {Deflate(former.SaveToStream())});
        desk.clinic.Run("UPDATE JournalCache SET Form = 4 WHERE DataRowID = 703");
        desk.Show(601);
        auto *const frame = desk.Open<TfrmJournalOverView>(view);
        QVERIFY(Text(*frame).contains("Ont i vänster knä") && Text(*frame).contains("Knäet är bättre"));
        QCOMPARE(CaseBookNotes::asked, 5);
        frame->Refresh();                       // everything anew
        Text(*frame);
        QCOMPARE(CaseBookNotes::asked, 8);
    }

    // As for a user with few rights: what others have left of such a record is read, and without it nothing tells of the record.
    void recordsOfModulesThatAreMissing()
    {
        CaseBooks desk;
        const DataRowID warning = desk.clinic.Add(30, {{"Text", "Penicillin"}, {"DataDate", QVariant::fromValue(DateTime(QDate(2024, 1, 2)))}}, 601);
        desk.Show(601);
        auto *frame = desk.Open<TfrmJournalOverView>(view);
        QVERIFY(Text(*frame).contains("Kontroll") && !Text(*frame).contains("2024-01-02"));
        TZVDataRow content;
        content.AddText("Warning", false, "Penicillin\r\n");
        desk.clinic.Run("INSERT INTO JournalCache (DataRowID, Desk, Version, Data) VALUES (?, 'sv_SE yyyy-MM-dd', 1, ?)", {warning, Deflate(content.SaveToStream())});
        desk.Show(601);
        frame = desk.Open<TfrmJournalOverView>(view);
        for (int time = 0; time < 2; ++time) {
            QVERIFY(Text(*frame).contains("2024-01-02|Anna Berg, Läkare, Norra enheten|Warning|Penicillin|"));
            frame->Refresh();
        }
    }

    // Olof may not use vaccinations: who reads here whether the patient has had one must not take the text for the whole casebook.
    void whatTheUserMayNotSeeIsToldAsMissing()
    {
        CaseBooks desk({}, "olof");
        desk.Show(601);
        QVERIFY(!IsFiltered(*desk.Open<TfrmJournalOverView>(view)));
        desk.clinic.Add(180, {{"Name", "Trippelvaccin"}}, 601);
        desk.Show(601);
        QVERIFY(IsFiltered(*desk.Open<TfrmJournalOverView>(view)));
    }

    void oneBrokenRecordHidesNoOther()
    {
        CaseBooks desk;
        desk.Show(601);
        QStringList errors;
        SetErrorHandler([&](QObject *, std::exception_ptr error) {
            try {
                std::rethrow_exception(error);
            } catch (const Error &e) {
                errors << e.Text();
            }
        });
        const auto end = qScopeGuard([] { SetErrorHandler({}); });
        CaseBookNotes::broken = DataRowID(701);
        auto *const frame = desk.Open<TfrmJournalOverView>(view);
        QVERIFY(Text(*frame).contains("Knäet är bättre") && Text(*frame).contains("120/80") && !Text(*frame).contains("Besök"));
        QVERIFY(Text(*frame).contains("This could not be read."));
        QCOMPARE(errors, QStringList("The note is broken."));
        QCOMPARE(desk.clinic.Value("SELECT COUNT(*) FROM JournalCache WHERE DataRowID = 701").toInt(), 0);
        frame->ToggleSlidePanel();
        QVERIFY(Trigger(*frame, "cbTextFilter") && Type(*frame, "EditFilterText", "120/80 "));
        QVERIFY(Update(*frame).contains("This could not be read.") && !Text(*frame).contains("Knäet"));        // it may stand there
        CaseBookNotes::broken = {};
        QVERIFY(!Update(*frame).contains("This could not be read.") && !Text(*frame).contains("Besök"));
        QVERIFY(Trigger(*frame, "cbTextFilter") && Update(*frame).contains("Besök"));
    }

    // The text stays as it was, and would pass for what there is now.
    void whatCouldNotBeReadIsToldUntilItIsThere()
    {
        CaseBooks desk;
        desk.Show(601);
        auto *const frame = desk.Open<TfrmJournalOverView>(view);
        const auto told = [&] {
            const auto *const line = frame->findChild<QLabel *>("lblSelection");
            return line->isHidden() ? QString() : line->text();
        };
        const QString before = Text(*frame);
        desk.clinic.Add(50, {{"Title", "Ny"}, {"DataDate", QVariant::fromValue(Now())}}, 601);
        {
            const BrokenLine line(1);
            guarded(nullptr, [&] { frame->Refresh(); });
            guarded(nullptr, [&] { Update(*frame); });
            QCOMPARE(told(), "This could not be read.");
            QCOMPARE(Text(*frame), before);
        }
        desk.clinic.Add(50, {{"Title", "Nyast"}, {"DataDate", QVariant::fromValue(Now())}}, 601);
        desk.active->FindModule(miBookMemo)->PostDataRowNew();
        QTRY_VERIFY(Text(*frame).contains("Nyast") && Text(*frame).contains("|Ny|"));
        QCOMPARE(told(), "");
    }

    void whatCouldNotBeReadIsReadForPaper()
    {
        CaseBooks desk;
        desk.Show(601);
        auto *const frame = desk.Open<TfrmJournalOverView>(view);
        Text(*frame);
        desk.clinic.Add(50, {{"Title", "Ny"}, {"DataDate", QVariant::fromValue(Now())}}, 601);
        TestPrinter printer;
        {
            const BrokenLine line(1);
            guarded(nullptr, [&] { frame->Refresh(); });
            guarded(nullptr, [&] { frame->Print(); });
            QCOMPARE(printer.text, "");
        }
        TestPrinter::Confirm();
        frame->Print();
        QVERIFY2(printer.words.split(' ').contains("Ny"), qPrintable(printer.words));
    }

    // Whether the other casebook of a patient who is registered twice has records is asked last.
    void aNarrowedTextStaysToldWhenTheWholeOneFails()
    {
        CaseBooks desk;
        desk.clinic.Run("UPDATE Patient SET MasterPatientID = 601 WHERE PatientID = 602");
        desk.Show(601);
        auto *const frame = desk.Open<TfrmJournalOverView>(view);
        Update(*frame);
        QVERIFY(Trigger(*frame, "cbTextFilter") && Type(*frame, "EditFilterText", "120/80") && !Update(*frame).contains("Besök"));
        QVERIFY(Trigger(*frame, "cbTextFilter"));
        const BrokenLine line(1);
        guarded(nullptr, [&] { Update(*frame); });
        QVERIFY(line.HasBroken() && !Text(*frame).contains("Besök"));
        QCOMPARE(frame->findChild<QLabel *>("lblSelection")->text(), "This could not be read.");
    }

    void aChoiceCountsAlsoWhileTheTextIsWritten()
    {
        CaseBooks desk;
        desk.Show(601);
        auto *const frame = desk.Open<TfrmJournalOverView>(view);
        frame->ToggleSlidePanel();
        QVERIFY(!frame->CanClose() && Trigger(*frame, "cbTextFilter") && Type(*frame, "EditFilterText", "120/80") && Trigger(*frame, "btnUpdate"));
        QVERIFY(Text(*frame).contains("120/80") && !Text(*frame).contains("Besök"));
        QCOMPARE(frame->findChild<QLabel *>("lblSelection")->text(), "Textfilter: 120/80");
    }

    void otherUnitsEntriesComeAndGo()
    {
        CaseBooks desk;
        desk.Show(4711);
        auto *const frame = desk.Open<TfrmJournalOverView>(view);
        QVERIFY(!Text(*frame).contains("Olof Ström"));
        const auto frameSet = CoFrameSet::CreateRemote("localhost");
        Recordset units(QList<FieldDef>{{"UnitID", FieldType::Integer}, {"Private", FieldType::Boolean}});
        const auto choose = [&](const Recordset &chosen) {
            frameSet->SaveUnitViews(desk.session.ticket, PatientID(4711), CaseBookID(7), chosen);
            PostAppMessage({.number = amDataRowsChanged});
        };
        frameSet->SaveUnitPrivateReason(desk.session.ticket, PatientID(4711), CaseBookID(7), "C", "Mamma har sagt ja");
        const Recordset none = units.Clone();
        units.AddRow({4, true});
        choose(units);
        QTRY_VERIFY(Text(*frame).contains("Olof Ström, Läkare, Södra enheten"));
        frame->CloseFrame();
        choose(none);
        QApplication::processEvents();
        QVERIFY(!Text(*desk.Open<TfrmJournalOverView>(view)).contains("Olof Ström"));
    }

    void hiddenContentsAndPrintouts()
    {
        CaseBooks desk;
        desk.Show(601);
        auto *const frame = desk.Open<TfrmJournalOverView>(view);
        Text(*frame);
        TZVJournalSettingsFrame page(nullptr);
        page.SetModuleID(miJournal);
        page.LoadSettings();
        auto *const modules = page.findChild<QListWidget *>("clbModule");
        modules->findItems("Casebook note", Qt::MatchExactly).first()->setCheckState(Qt::Checked);
        page.SaveSettings();
        QCOMPARE(desk.session.settings->FindItem("dbUser\\Module\\miJournal\\CompressedView")->GetValueAsString(), "5");
        QTRY_COMPARE(Text(*frame), "2024-06-14|Anna Berg, Läkare, Norra enheten|Casebook note|More...|2024-06-14|Bo Strand, Sjuksköterska, Norra enheten|Casebook note|More...|"
                                   "2023-06-16|Anna Berg, Läkare, Norra enheten|Casebook note|More...");
        emit frame->findChild<TRichView *>("RVJournal")->Jump(702, {});
        QCOMPARE(desk.active->GetActiveFrame()->commandText, "miBookMemo;mcView;vsView:702:");

        TestPrinter printer;
        TestPrinter::Confirm();
        frame->Print();
        for (const char *text : {"Provsson", "Anna Berg", "Anamnes", "Ont i vänster knä", "Smärta", "Lätt", "Knäet är bättre", "120/80", "Not signed",
                                 "Signed 2024-06-14"})
            QVERIFY2(printer.text.contains(text), qPrintable(printer.text));
        const auto indent = [&](const char *keyword) { return printer.text.indexOf(keyword) - printer.text.lastIndexOf('\n', printer.text.indexOf(keyword)); };
        QVERIFY2(indent("Casebook note") < indent("Status") && indent("Status") < indent("Smärta"), qPrintable(printer.text));
        // Whoever reads a part of it takes it for no more.
        QVERIFY(!printer.words.contains("filtered out"));
        desk.Open<TfrmJournalOverView>(view);
        Update(*frame);
        QVERIFY(Trigger(*frame, "cbTextFilter") && Type(*frame, "EditFilterText", "Knäet"));
        TestPrinter::Confirm();
        frame->Print();
        for (const char *const text : {"Textfilter: Knäet", "Some records are filtered out"})
            QVERIFY2(printer.words.contains(text) && !printer.words.contains("120/80"), qPrintable(printer.words));
    }

    void settingsPage()
    {
        CaseBooks desk;
        TZVCustomSettings stored(desk.session.settings.get(), ModuleSettingsPath(miJournal));
        stored.WriteInteger("CBView", 2);
        stored.WriteInteger("MonthFilter", 12);
        TZVJournalSettingsFrame page(nullptr);
        page.SetModuleID(miJournal);
        page.LoadSettings();
        page.SaveSettings();
        QCOMPARE(stored.ReadInteger("CBView", 0), 2);           // nothing was changed
        auto *const months = page.findChild<QSpinBox *>("EditMonth");
        QVERIFY(page.findChild<QRadioButton *>("rbDate")->isChecked());
        months->clear();
        page.findChild<QCheckBox *>("cbShowAge")->setChecked(true);
        page.SaveSettings();
        QCOMPARE(stored.ReadInteger("MonthFilter", 0), 12);
        QCOMPARE(stored.ReadInteger("CBView", 5), 0);
        desk.Show(601);
        auto *const frame = desk.Open<TfrmJournalOverView>(view);
        QVERIFY(Text(*frame).contains("2024-06-14 (53 years 3 months)") && Text(*frame).contains("2023-06-16"));
        QVERIFY(IsFiltered(*frame));
    }

    void whatIsWrittenAfterMidnightIsSeen()
    {
        CaseBooks desk;
        TZVCustomSettings(desk.session.settings.get(), ModuleSettingsPath(miJournal)).WriteInteger("MonthFilter", 24);
        const auto wait = [&](int minutes) {        // the client watches all the time, or the session ends
            for (; minutes > 0; minutes -= 20) {
                SetNow(Now().AddMinutes(20));
                CoSessionFacade::CreateRemote("localhost")->Watch(desk.session.ticket);
            }
        };
        wait(15 * 60 + 40);
        desk.Show(601);
        auto *const frame = desk.Open<TfrmJournalOverView>(view);
        QVERIFY(Text(*frame).startsWith("2024-06-14"));
        wait(20);
        desk.clinic.Add(50, {{"Title", "Ny"}, {"DataDate", QVariant::fromValue(Now())}}, 601);
        desk.active->FindModule(miBookMemo)->PostDataRowNew();
        QTRY_VERIFY(Text(*frame).startsWith("2024-06-16"));
    }

    void manyRecordsArePrivateAtOnce()
    {
        CaseBooks desk;
        desk.Show(4711);
        auto *const frame = desk.Open<ListFrame>("miJournal;mcCustom1;-1:");
        QVERIFY(frame);
        frame->ToggleSlidePanel();
        const int all = frame->TreeList->GetRowCount();
        QVERIFY(all >= 4);                                      // three notes, a warning and whatever else he has
        QVERIFY(!frame->findChild<QWidget *>("btnSetSelectedPrivate")->isEnabled());
        QTest::keyClick(frame->TreeList->SubTreeList, Qt::Key_Space);
        for (int row = 1; row < 3; ++row)
            frame->TreeList->GetRow(row)->SetChecked(true);
        Answers answers{mrNo, mrYes};
        QVERIFY(Trigger(*frame, "btnSetSelectedPrivate"));
        QCOMPARE(desk.clinic.Value("SELECT COUNT(*) FROM DataRow WHERE Private = 1 AND UnitID = 3").toInt(), 0);
        desk.clinic.Run("UPDATE UnitJournalType SET AccessType = 1 WHERE UnitID = 3 AND JournalTypeID = 7");
        QVERIFY(Trigger(*frame, "btnSetSelectedPrivate"));
        QCOMPARE(frame->TreeList->GetCheckedCount(), 3);        // refused: nothing has changed
        desk.clinic.Run("UPDATE UnitJournalType SET AccessType = 3 WHERE UnitID = 3 AND JournalTypeID = 7");
        Answers yes{mrYes};
        QVERIFY(Trigger(*frame, "btnSetSelectedPrivate"));
        QCOMPARE(desk.clinic.Value("SELECT COUNT(*) FROM DataRow WHERE Private = 1 AND UnitID = 3").toInt(), 3);
        QTRY_COMPARE(frame->TreeList->GetCheckedCount(), 0);
        QVERIFY(Trigger(*frame, "rdoHidePublic"));
        QCOMPARE(frame->TreeList->GetRowCount(), 3);
        frame->TreeList->SetSelectedRow(0);
        QTest::keyClick(frame->TreeList->SubTreeList, Qt::Key_Space);
        {
            Answers again{mrYes};
            const BrokenLine line(2);                           // it is public now, and the list could not be read
            QVERIFY(Trigger(*frame, "btnUnSetPrivate"));
            QCOMPARE(frame->findChild<QLabel *>("lblSelection")->text(), "This could not be read.");
        }
        QVERIFY(Trigger(*frame, "rdoAll") && Trigger(*frame, "cbxGroup"));
        QCOMPARE(frame->TreeList->GetRow(0)->GetRowKind(), int(rkGroup));
        QVERIFY(frame->TreeList->GetRowCount() > all);          // with a heading for each module
    }

    void whatIsLostByMarkingItPrivateIsToldBefore()
    {
        CaseBooks desk;
        desk.clinic.Run("UPDATE DataRow SET UnitID = 4, OwnerID = 18 WHERE DataRowID = 3004");
        desk.clinic.Run("UPDATE DataRowVersion SET OwnedBy = 100018 WHERE DataRowID = 3004");
        desk.Show(4711);
        auto *const frame = desk.Open<ListFrame>("miJournal;mcCustom1;-1:");
        frame->ToggleSlidePanel();
        const auto asked = [&](const char *button) {
            Answers answers{mrNo};
            return Trigger(*frame, button) ? answers.texts.join('|') : QString();
        };
        QTest::keyClick(frame->TreeList->SubTreeList, Qt::Key_Space);
        for (int row = 1; row < frame->TreeList->GetRowCount(); ++row)
            frame->TreeList->GetRow(row)->SetChecked(true);
        const QString question = "Do you want to change privacy status for selected entries ?";
        QCOMPARE(asked("btnSetSelectedPrivate"),
                 question + "\r\n\r\nThese belong to Södra enheten, and only there can they be read then and be made public again:\r\n2023-11-20 Warning");
        QCOMPARE(asked("btnUnSetPrivate"), question);
    }

    void bars()
    {
        SetNow(DateTime(QDate(2012, 6, 15)));
        const auto end = qScopeGuard([] { SetNow(EmptyDate); });
        const auto day = [](int year, int month) { return DateTime(QDate(year, month, 10)); };
        TZVJournalGraph graph;
        graph.resize(395, 110);
        graph.startYear = 2003;
        const auto values = [&](TScaleType scale) {
            graph.scale = scale;
            graph.SetDates({day(2004, 1), day(2003, 11), day(2003, 5), day(2003, 5)});
            QString text;
            for (const TZVJournalGraph::Bar &bar : graph.GetBars())
                text += QString(" %1@%2").arg(bar.value).arg(bar.place.x() - 35);
            return text;
        };
        QCOMPARE(values(scYear), " 3@0 1@32");                  // 320 pixels for ten years
        QCOMPARE(values(scHalfYear), " 2@0 1@16 1@32");
        QCOMPARE(values(scMonth), " 2@13 1@29 1@35");
        QCOMPARE(values(scAuto), values(scMonth));
        QCOMPARE(graph.GetBars()[0].place.top(), 32);
        graph.startYear = 1993;                                 // twice the time has room for quarters
        QCOMPARE(values(scAuto), values(scQuarter));

        graph.startYear = 2003;
        graph.scale = scYear;
        graph.SetDates({day(2003, 1), day(2004, 1), day(2005, 1), day(2006, 1), day(2007, 1), day(2008, 1), day(2009, 1)});
        const auto click = [&](int bar) {
            QTest::mouseClick(&graph, Qt::LeftButton, {}, graph.GetBars()[size_t(bar)].place.center());
            QString selected;
            for (const TZVJournalGraph::Bar &bar : graph.GetBars())
                selected += bar.selected ? '1' : '0';
            return selected;
        };
        QCOMPARE(click(2), "0010000");
        QCOMPARE(click(5), "0011110");
        QCOMPARE(click(1), "0111110");
        QCOMPARE(click(2), "0001110");
        QCOMPARE(click(5), "0001100");
    }

    void miniCountsEntries()
    {
        CaseBooks desk;
        desk.Show(601);
        const std::unique_ptr<QWidget> mini(Journal(desk).CreateModuleFrame(&desk.window, TZVOpenModuleCommand("miJournal;mcMini;")));
        mini->resize(300, 110);
        mini->show();
        static_cast<TZVMiniFrame *>(mini.get())->LoadData();
        const auto &graph = *mini->findChild<TZVJournalGraph *>();
        const auto counts = [&] {
            QString text;
            for (const TZVJournalGraph::Bar &bar : graph.GetBars())
                text += QString::number(bar.value) + ' ';
            return text;
        };
        QCOMPARE(counts(), "1 2 ");
        QCOMPARE(graph.startYear, 2023);
        desk.clinic.Add(50, {{"DataDate", QVariant::fromValue(DateTime(QDate(2024, 6, 14)))}}, 601);
        desk.active->FindModule(miBookMemo)->PostDataRowNew();
        QTRY_COMPARE(counts(), "1 3 ");
    }
};

TEST_CLASS(TestReadingView)
#include "readingview.moc"
