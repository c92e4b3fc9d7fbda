#include "core/facade/journal.h"
#include "core/facade/together.h"
#include "core/facade/casebookmemo.h"
#include "core/facade/errors.h"
#include "core/facade/frameset.h"
#include "core/facade/journalaccesslog.h"
#include "core/facade/note.h"
#include "server/datarows.h"
#include "tests/support/clinic/sampleclinic.h"
#include "tests/support/run/run.h"

namespace {
constexpr TableColumn columns[] = {Text("Name", 100), Memo("Comment")};
constexpr RecordClass finding{209, "TestFinding", "", erDiagnosisCanceled, columns};
const PatientID per(4711), provsson(601);
const CaseBookID general(7);
const QString desk = "sv_SE";

QString Ids(Recordset rows, const char *field = "DataRowID")
{
    QStringList ids;
    for (rows.First(); !rows.Eof(); rows.Next())
        if (QString(field) != "DataRowID" || rows.Int(field) < 800)         // else of another area's sample
            ids << rows.Text(field);
    return ids.join(' ');
}

Recordset Texts(std::initializer_list<std::tuple<int, int, const char *>> texts)
{
    Recordset rows(QList<FieldDef>{{"DataRowID", FieldType::Integer}, {"Version", FieldType::Integer}, {"Data", FieldType::Blob}});
    for (const auto &[row, version, text] : texts)
        rows.AddRow({row, version, QByteArray(text)});
    return rows;
}
}

class TestJournal : public QObject {
    Q_OBJECT

private slots:
    void eachReadsWhatHeMay()
    {
        SampleClinic clinic;
        const auto journal = CoJournal::CreateRemote("localhost");
        const Ticket anna = clinic.Login("anna"), bo = clinic.Login("bo", 4);
        QCOMPARE(Ids(journal->GetJournal(anna, per, general, desk)), "704 705 706 707");
        QCOMPARE(Ids(journal->GetNewJournalRows(anna, per, general, DataRowID(705), desk)), "706 707");
        QCOMPARE(Ids(journal->GetEntryDates(anna, per, general)), "704 705 706");       // 707 stands in another casebook
        QCOMPARE(Ids(journal->GetNewEntryDates(anna, per, general, DataRowID(705))), "706");
        QCOMPARE(ErrorOf([&] { journal->GetJournalRow(anna, DataRowID(708)); }), 15);
        QVERIFY(journal->GetJournalRow(anna, DataRowID(1234)).IsEmpty());
        QCOMPARE(Ids(journal->GetJournal(bo, per, general, desk)), "704 705 706 707 708");

        // Private entries of another unit open after a reason, in the casebook for which it was given.
        const auto frameSet = CoFrameSet::CreateRemote("localhost");
        frameSet->SaveUnitPrivateReason(anna, per, general, "C", "Mamma har sagt ja");
        Recordset views(QList<FieldDef>{{"UnitID", FieldType::Integer}, {"Private", FieldType::Boolean}});
        views.AddRow({4, true});
        frameSet->SaveUnitViews(anna, per, general, views);
        QCOMPARE(Ids(journal->GetJournal(anna, per, general, desk)), "704 705 706 707 708");
        QCOMPARE(Ids(journal->GetJournal(anna, per, CaseBookID(9), desk)), "704 705 706 707");
    }

    void renderedTextsAreKeptForTheNewestVersion()
    {
        SampleClinic clinic([](Server &server) { server.Add(finding); });
        const auto journal = CoJournal::CreateRemote("localhost");
        const auto notes = CoCaseBookMemo::CreateRemote("localhost");
        const Ticket anna = clinic.Login("anna");
        const auto text = [&](const Ticket &ticket, int row) {
            Recordset rows = journal->GetJournal(ticket, per, general, desk);
            return rows.Locate("DataRowID", row) ? rows.Value("Data") : QVariant("no row");
        };
        const DataRowID ended = clinic.Add(finding.number, {{"Name", "Ended"}});
        {
            Call call(clinic.store, anna, 20, Call::Write);
            DataRows(call).Cancel(finding, ended, 1, call.user, Now().AddDays(1), "Over");
            call.Commit();
        }
        const int end = clinic.Value("SELECT CancelDataRowID FROM DataRow WHERE DataRowID = ?", {ended}).toInt();
        journal->SaveJournalCache(anna, desk, Texts({{704, 1, "draft"}, {705, 2, "a version that is not there"}, {708, 1, "not hers"},
                                                     {end, 1, "another record's"}}));
        journal->SaveJournalCache(anna, desk, Texts({{704, 1, "before its dosage was changed"}, {704, 1, "the draft"}}));
        QCOMPARE(text(anna, 704), QVariant(QByteArray("the draft")));
        QCOMPARE(text(anna, 705), QVariant());
        QCOMPARE(text(anna, end), QVariant());
        QCOMPARE(clinic.Value("SELECT COUNT(*) FROM JournalCache").toInt(), 1);
        journal->SaveJournalCache(anna, "en_GB", Texts({{704, 1, "with other dates"}}));
        QCOMPARE(text(anna, 704), QVariant(QByteArray("the draft")));

        clinic.Run("INSERT INTO UserModule (UserID, ModuleID) VALUES (13, 109)");     // reads the casebook, but no notes
        const Ticket bo = clinic.Login("bo", 3);
        QCOMPARE(text(bo, 704), QVariant());
        journal->SaveJournalCache(bo, desk, Texts({{704, 1, "not his module"}}));
        clinic.Run("UPDATE UnitJournalType SET AccessType = 1 WHERE UnitID = 3");
        journal->SaveJournalCache(anna, desk, Texts({{704, 1, "only read"}, {705, 1, "missing"}}));
        QCOMPARE(text(anna, 704), QVariant(QByteArray("the draft")));
        QCOMPARE(text(anna, 705), QVariant(QByteArray("missing")));
        clinic.Run("UPDATE UnitJournalType SET AccessType = 3 WHERE UnitID = 3");

        auto [note, keywords, values] = notes->GetCaseBookNote(anna, DataRowID(704));
        note.Set("Title", "Changed");
        note.Post();
        notes->SaveCaseBookNote(anna, note, keywords, values);
        QCOMPARE(text(anna, 704), QVariant());
    }

    // The reading view asks for the entries of a module twenty at a time. None may show what another one says, nor what its reader may not see.
    void entriesReadAheadAreThoseReadAlone()
    {
        SampleClinic clinic;
        clinic.Run("UPDATE DataRow SET Private = 1, UnitID = 4, OwnerID = 13 WHERE DataRowID % 7 = 0");
        const auto journal = CoJournal::CreateRemote("localhost");
        const auto together = CoTogether::CreateRemote("localhost");
        QMap<int, QList<DataRowID>> modules;
        QMap<int, QSet<int>> classes;
        clinic.store.Begin(false);
        for (Recordset row = clinic.store.Read("SELECT ModuleID, DataRowID, RecordClass FROM DataRow WHERE ModuleID > 0 ORDER BY DataRowID"); !row.Eof(); row.Next()) {
            modules[row.Int(0)] << row.Get<DataRowID>(1);
            classes[row.Int(0)] << row.Int(2);
        }
        clinic.store.Rollback();
        int shown = 0, refused = 0;
        for (const char *const user : {"anna", "olof", "siv"}) {
            const Ticket ticket = clinic.Login(user);
            for (auto module = modules.begin(); module != modules.end(); ++module) {
                const auto read = [&](const QList<DataRowID> &ids) {
                    QStringList texts;
                    Call call(clinic.store, ticket, 0);
                    for (const DataRowID id : ids)
                        for (const int number : classes[module.key()])
                            try {
                                const RecordClass &type = clinic.server.Class(number);
                                const Recordset record = DataRows(call).Get(type, id);
                                QList<Recordset> all = DataRows(call).Children(type, record);
                                all.prepend(record);
                                QString text;
                                for (const Recordset &rows : all)
                                    for (int row = 0; row < rows.RowCount(); ++row)
                                        for (int field = 0; field < rows.FieldCount(); ++field)
                                            text += rows.Fields()[field].name + '=' + QString::fromUtf8(rows.ValueAt(row, field).toByteArray()) + '|';
                                shown += !text.isEmpty();
                                texts << text;
                            } catch (const FacadeError &error) {
                                texts << QString::number(error.Number());
                                ++refused;
                            }
                    return texts;
                };
                for (int from = 0; from < module->size(); from += 20) {
                    const QList<DataRowID> ids = module->mid(from, 20);
                    const QStringList alone = read(ids);
                    together->Begin(ticket);
                    const auto end = qScopeGuard([&] { together->GiveUp(ticket); });
                    journal->ReadAhead(ticket, ids);
                    const QStringList ahead = read(ids);
                    for (int i = 0; i < alone.size(); ++i)
                        QCOMPARE(ahead[i], alone[i]);
                }
            }
        }
        QVERIFY2(shown > 500 && refused > 50, qPrintable(QString("%1 %2").arg(shown).arg(refused)));
    }

    void whatEndsOnItsDayStandsThereOnce()
    {
        SampleClinic clinic([](Server &server) { server.Add(finding); });
        const Ticket anna = clinic.Login("anna");
        const auto entries = [&] { return CoJournal::CreateRemote("localhost")->GetJournal(anna, per, general, desk).RecordCount(); };
        const int before = entries();
        for (const auto &[days, by, count] : {std::tuple(0, 12, 1), {0, 13, 3}, {1, 12, 5}}) {
            const DataRowID ended = clinic.Add(finding.number, {{"Name", "Ended"}, {"DataDate", QVariant::fromValue(Now())}});
            Call call(clinic.store, anna, 20, Call::Write);
            DataRows(call).Cancel(finding, ended, 1, UserID(by), Now().AddDays(days), "Over");
            call.Commit();
            QCOMPARE(entries() - before, count);
        }
    }

    void privateMarksAllOrNone()
    {
        SampleClinic clinic([](Server &server) { server.Add(finding); });
        const auto journal = CoJournal::CreateRemote("localhost");
        const Ticket anna = clinic.Login("anna");
        const DataRowID ended = clinic.Add(finding.number, {{"Name", "Ended"}});
        {
            Call call(clinic.store, anna, 20, Call::Write);
            DataRows(call).Cancel(finding, ended, 1, call.user, Now(), "Over");
            call.Commit();
        }
        const DataRowID end(clinic.Value("SELECT CancelDataRowID FROM DataRow WHERE DataRowID = ?", {ended}).toInt());
        const auto marked = [&] { return clinic.Value("SELECT COUNT(*) FROM DataRow WHERE Private = 1 AND PatientID = 4711 AND UnitID = 3").toInt(); };
        QCOMPARE(ErrorOf([&] { journal->SetPrivate(anna, {DataRowID(704), DataRowID(708)}, true); }), 15);
        QCOMPARE(ErrorOf([&] { journal->SetPrivate(anna, {DataRowID(704), DataRowID(1234)}, true); }), 9);
        clinic.Run("UPDATE UnitJournalType SET AccessType = 1 WHERE UnitID = 3 AND JournalTypeID = 9");
        QCOMPARE(ErrorOf([&] { journal->SetPrivate(anna, {DataRowID(704), DataRowID(707)}, true); }), 16);
        QCOMPARE(marked(), 0);
        journal->SetPrivate(anna, {DataRowID(704), end}, true);
        QCOMPARE(marked(), 3);      // the ended record with the row that tells of its end
        journal->SetPrivate(anna, {ended}, false);
        QCOMPARE(marked(), 1);
    }

    void modulesStandInTheOrderOfTheCasebook()
    {
        SampleClinic clinic;
        const auto journal = CoJournal::CreateRemote("localhost");
        const Ticket anna = clinic.Login("anna");
        QCOMPARE(journal->GetJournalModules(anna, myWork).RecordCount(), 31);
        clinic.Run("INSERT INTO JournalTypeModule (JournalTypeID, ModuleID, Sortorder) VALUES (9, 2, 7), (9, 5, 1)");
        QCOMPARE(Ids(journal->GetJournalModules(anna, CaseBookID(9)), "ModuleID"), "5 2");
    }

    void logs()
    {
        SampleClinic clinic;
        const auto log = CoJournalAccessLog::CreateRemote("localhost");
        const auto frameSet = CoFrameSet::CreateRemote("localhost");
        const Ticket anna = clinic.Login("anna");
        frameSet->OpenCasebook(anna, per, general);
        QCOMPARE(log->GetAccessLog(anna, general, per).Text("UserName"), "Anna Berg");
        QVERIFY(log->GetAccessLog(anna, general, per).IsNull("CloseDateTime"));
        // In his other casebooks the same notes are read, at every unit that may read them here.
        const Ticket bo = clinic.Login("bo", 4);
        frameSet->CloseCasebook(anna, per, general);
        SetNow(Now().AddMinutes(5));
        frameSet->OpenCasebook(bo, per, CaseBookID(11));
        SetNow(Now().AddMinutes(5));
        frameSet->OpenCasebook(anna, per, patientAdministration);
        SetNow(Now().AddMinutes(5));
        QCOMPARE(Ids(log->GetAccessLog(anna, general, per), "UnitName"), "Norra enheten (Patientadministration) Södra enheten Norra enheten");
        QCOMPARE(Ids(log->GetAccessLog(bo, CaseBookID(11), per), "UnitName"), "Norra enheten (Patientadministration) Södra enheten");
        // Of conversations each unit reads its own.
        QCOMPARE(Ids(log->GetAccessLog(anna, CaseBookID(10), per), "UnitName"), "Norra enheten (Patientadministration) Norra enheten");
        QCOMPARE(log->GetPrintouts(anna, general, per).Text("UnitName"), "Norra enheten");
        QCOMPARE(log->GetExportLog(anna, per, general).Text("ExportedTo"), "City Clinic");
        QCOMPARE(log->GetImportLog(anna, per, general).Text("ImportedByName"), "Siv Norén");
        // A reason given in another casebook opened the private notes of this one, too; one that she may not read stays hidden.
        frameSet->SaveUnitPrivateReason(anna, per, CaseBookID(9), "C", "");
        frameSet->SaveUnitPrivateReason(bo, per, CaseBookID(11), "E", "Hemligt");
        QCOMPARE(Ids(log->GetConsentLog(anna, per, general), "PrivateAccessType"), "C E C");
        QVERIFY(log->GetUnitAccessLog(anna, per, general).IsEmpty());
        QVERIFY(log->GetImportLog(anna, per, CaseBookID(9)).IsEmpty());
        const DateTime day(QDate(2024, 6, 3), QTime(23, 0));
        QCOMPARE(log->GetUnitPrintouts(anna, UnitID(3), day, DateTime(QDate(2024, 6, 3))).Text("PatientName"), "Holm, Per  20130512T011");
        QVERIFY(log->GetUnitPrintouts(anna, UnitID(3), day.AddDays(1), day.AddDays(9)).IsEmpty());
        QCOMPARE(ErrorOf([&] { log->GetUnitPrintouts(anna, UnitID(4), day, day); }), 121);
        QCOMPARE(ErrorOf([&] { log->GetAccessLog(anna, CaseBookID(11), per); }), 15);
    }

    void yellowNotes()
    {
        SampleClinic clinic;
        const auto notes = CoNote::CreateRemote("localhost");
        const Ticket anna = clinic.Login("anna"), olof = clinic.Login("olof");
        const PatientID patient(602);
        Recordset note = notes->NewNote(anna);
        const auto write = [&](int caseBook, int unit) {
            note.Edit();
            note.Set("PatientID", patient);
            note.Set("JournalTypeID", caseBook);
            note.Set("UnitID", unit);
            note.Set("CreatedBy", 13);          // a note is by whoever saves it
            note.Set("Text", "Hund hemma");
            note.Post();
            return notes->SaveNotes(anna, note);
        };
        const std::tuple<int, int, int> refused[] = {{0, 0, 43}, {7, 3, 44}, {0, 4, 121}, {11, 0, 15}};
        for (const auto &[caseBook, unit, error] : refused)
            QCOMPARE(ErrorOf([&] { write(caseBook, unit); }), error);
        Recordset left = notes->GetNote(anna, QString::number(write(12, 0)));       // the unit only reads there
        left.Set("Text", "Hund och katt hemma");
        left.Post();
        QVERIFY(notes->SaveNotes(anna, left));
        const QString id = QString::number(write(7, 0));
        QCOMPARE(Ids(notes->GetNotes(anna, patient, general, UnitID(3)), "NoteID"), id + " 1");
        QCOMPARE(notes->GetNoteCount(olof, patient, general, UnitID(4)), 1);
        QCOMPARE(notes->GetNote(anna, id).Get<UserDataID>("CreatedBy"), UserDataID(100012));
        QCOMPARE(notes->GetNote(anna, id).Date("CreatedDate"), Now());
        QCOMPARE(ErrorOf([&] { notes->GetNote(olof, "1"); }), 121);

        Recordset hers = notes->GetNote(anna, id), his = notes->GetNote(olof, id);
        hers.Set("Text", "Katt hemma");
        hers.Post();
        notes->SaveNotes(anna, hers);
        his.Delete();
        QVERIFY_THROWS_EXCEPTION(FacadeError, notes->SaveNotes(olof, his));     // he has not read what he would delete
        his = notes->GetNote(olof, id);
        his.Set("PatientID", 603);
        his.Post();
        QCOMPARE(ErrorOf([&] { notes->SaveNotes(olof, his); }), 20);
        his = notes->GetNote(olof, id);
        his.Delete();
        clinic.Run("UPDATE UnitJournalType SET AccessType = 1 WHERE UnitID = 4 AND JournalTypeID = 7");
        QCOMPARE(ErrorOf([&] { notes->SaveNotes(olof, his); }), 16);
        clinic.Run("UPDATE UnitJournalType SET AccessType = 2 WHERE UnitID = 4 AND JournalTypeID = 7");
        notes->SaveNotes(olof, his);
        QCOMPARE(notes->GetNoteCount(anna, patient, general, UnitID(3)), 1);
    }

    void notesKeepTheirKeywords()
    {
        SampleClinic clinic;
        const auto notes = CoCaseBookMemo::CreateRemote("localhost");
        const Ticket anna = clinic.Login("anna");
        auto [note, keywords, values] = notes->GetCaseBookNote(anna, DataRowID(701));
        QCOMPARE(Ids(keywords, "TermName"), "Anamnes Status Smärta");
        keywords.Last();
        QCOMPARE(keywords.Int("ParentCBMKeyID"), 1);
        QCOMPARE(values.Text("TermName"), "Lätt");

        // As the editor saves: all rows anew. Below the first keyword stands its sub-keyword, and 0 is its parent.
        DeleteAllRecords(keywords);
        DeleteAllRecords(values);
        for (int i = 0; i < 2; ++i) {
            keywords.Append();
            keywords.Set("CBMKeyID", i);
            keywords.Set("SortOrder", i);
            keywords.Set("TermName", i ? "Symtom" : "Anamnes");
            if (i)
                keywords.Set("ParentCBMKeyID", 0);
            keywords.Post();
            values.Append();
            values.Set("CBMKeyID", 1);
            values.Set("SortOrder", 1 - i);
            values.Set("TermID", 7004 + i);
            values.Set("TermName", i ? "Hosta" : "Feber");
            values.Post();
        }
        QCOMPARE(notes->SaveCaseBookNote(anna, note, keywords, values), DataRowID(701));
        const auto [now, keywordsNow, valuesNow] = notes->GetCaseBookNote(anna, DataRowID(701));
        QCOMPARE(now.Int("Version"), 2);
        QCOMPARE(Ids(keywordsNow, "TermName"), "Anamnes Symtom");
        QVERIFY(keywordsNow.IsNull("ParentCBMKeyID"));
        QCOMPARE(keywordsNow.ValueAt(1, keywordsNow.Field(u"ParentCBMKeyID")), QVariant(0));
        QCOMPARE(Ids(valuesNow, "TermName"), "Hosta Feber");
        QCOMPARE(Ids(notes->GetCaseBookNoteVersion(anna, DataRowID(701), 1)[1], "TermName"), "Anamnes Status Smärta");

        // The reading view still shows the text of a deleted note.
        auto [gone, goneKeywords, goneValues] = notes->GetCaseBookNote(anna, DataRowID(701));
        DeleteAllRecords(goneKeywords);
        DeleteAllRecords(gone);
        notes->SaveCaseBookNote(anna, gone, goneKeywords, goneValues);
        QVERIFY(notes->GetCaseBookNote(anna, DataRowID(701))[0].Bool("Deleted"));
        QCOMPARE(notes->GetCaseBookNote(anna, DataRowID(701))[1].RecordCount(), 2);
        QCOMPARE(Ids(notes->GetCaseBookNotes(anna, provsson, general)), "702 703");
        QCOMPARE(Ids(notes->GetLatestCaseBookNotes(anna, provsson, general, 1)), "702");
        QVERIFY(notes->GetNewCaseBookNote(anna)[1].HasField(u"ParentCBMKeyID"));
    }

    void keywordsAndTemplates()
    {
        SampleClinic clinic;
        const auto notes = CoCaseBookMemo::CreateRemote("localhost");
        const Ticket anna = clinic.Login("anna");
        clinic.Run("UPDATE TermUse SET Active = 0 WHERE TermID = 1102");
        QCOMPARE(notes->GetAvailableKeywords(anna).RecordCount(), 9);
        Recordset own = notes->GetCaseBookKeywords(anna, CaseBookID(13));
        QCOMPARE(Ids(own, "TermName"), "Anamnes Status Temperatur");
        QVERIFY(own.Locate("TermID", 1102) && !own.Bool("Active"));
        QVERIFY(notes->GetPredefinedKeywordsOnly(anna, CaseBookID(13)) && !notes->GetPredefinedKeywordsOnly(anna, general));
        const Recordset templates = notes->GetTemplates(anna, general);
        QCOMPARE(Ids(templates, "TemplateName"), "Besök Telefon");
        const Recordset terms = notes->GetTemplateTerms(anna, templates.Int("TemplateID"));
        QCOMPARE(Ids(terms, "TermID"), "1101 1102 1103 1105");
        QCOMPARE(terms.ValueAt(2, terms.Field(u"ParentTTermID")), QVariant(1));
    }
};

TEST_CLASS(TestJournal)
#include "journal.moc"
