#include "core/session/party.h"
#include "core/base/guarded.h"
#include "core/facade/drfacade.h"
#include "core/facade/getpatient.h"
#include "core/facade/sessionfacade.h"
#include "core/session/codenumber.h"
#include "core/session/datarows.h"
#include "core/session/newrecords.h"
#include "core/session/toolbuttons.h"
#include "core/session/userrights.h"
#include "formats/messages/moduledataexchange.h"
#include "formats/messages/modulemessage.h"
#include "tests/core/session/fakeserver.h"
#include "tests/core/session/workspace.h"
#include "tests/support/run/run.h"

namespace {
// One button of each kind, and two that no rule knows.
struct Buttons {
    QToolBar bar;
    Buttons()
    {
        for (int tag = 0; tag <= 9; tag++)
            SetToolTag(bar.addAction(QString::number(tag)), ToolTag(tag));
    }
    // The enabled ones after all were enabled or disabled before: a button without a rule shows in one and not in the other.
    QString After(const std::function<void(QWidget *)> &update)
    {
        QString result;
        for (const bool before : {true, false}) {
            for (QAction *action : bar.actions())
                action->setEnabled(before);
            update(&bar);
            for (const QAction *action : bar.actions())
                if (action->isEnabled())
                    result += action->text();
            result += before ? "/" : "";
        }
        return result;
    }
};

struct Header : IRecordHeader {
    bool editMode = false, latest = true, deleted = false;
    CaseBookID caseBook{7};
    UserDataID liable{100012};
    void SetEditMode(bool on) override { editMode = on; }
    bool IsLatestVersion() const override { return latest; }
    bool IsDeleted() const override { return deleted; }
    CaseBookID GetCaseBookID() const override { return caseBook; }
    UserDataID GetLiableID() const override { return liable; }
};

struct FakeRights : FakeSessionFacade {
    Recordset GetModuleRights(const Ticket &) override { return Rows({{"ModuleID", FieldType::Integer}}, {}); }
    Recordset GetJournalTypeModules(const Ticket &, CaseBookID) override { return Rows({{"ModuleID", FieldType::Integer}}, {{miWarning}}); }
};

struct FakeRecords : IDRFacade {
    QStringList calls;
    void Note(const QString &name, std::initializer_list<int> numbers)
    {
        QString call = name;
        for (const int number : numbers)
            call += ' ' + QString::number(number);
        calls << call;
    }
    Recordset Row() { return Rows({{"DataRowID", FieldType::Integer}}, {{5}}); }
    Recordset NewDataRow(const Ticket &, PatientID p, CaseBookID c, UnitID u) override { Note("New", {p.value, c.value, u.value}); return Row(); }
    DataRowID SaveDataRows(const Ticket &, const Recordset &rows) override { Note("Save", {rows.RowCount(), int(rows.State(0))}); return DataRowID(5); }
    Recordset GetDataRows(const Ticket &, CaseBookID c, PatientID p) override { Note("Rows", {c.value, p.value}); return Row(); }
    Recordset GetDataRow(const Ticket &, DataRowID id) override { Note("Row", {id.value}); return Row(); }
    void SignDataRow(const Ticket &, DataRowID id, int version) override { Note("Sign", {id.value, version}); }
    Recordset GetDataRowVersion(const Ticket &, DataRowID id, int version) override { Note("Version", {id.value, version}); return Row(); }
};

struct FakeCodeNumbers : IGetPatient {
    int asked = 0;
    Recordset rules;
    Recordset GetUnits(const Ticket &) override { return {}; }
    Recordset GetPatientJournalTypes(const Ticket &, UnitID) override { return {}; }
    Recordset GetCodeNumberTypes(const Ticket &) override { asked++; return rules; }
    Recordset FindPatientByCodeNumber(const Ticket &, const QString &) override { return {}; }
    Recordset FindPatientsByCodeNumberHistory(const Ticket &, const QString &) override { return {}; }
    Recordset FindPatientsByBirthDate(const Ticket &, DateTime) override { return {}; }
    Recordset SearchPatients(const Ticket &, const QString &, DateTime, int) override { return {}; }
    Recordset GetRecentPatients(const Ticket &, int, UnitID) override { return {}; }
    void AddRecentPatient(const Ticket &, PatientID, UnitID) override {}
    std::pair<bool, Recordset> IsPatientNamed(const Ticket &, const QString &, const QString &, DateTime, const QString &, PatientID, PatientID) override { return {}; }
    bool IsOnlineRegisterEnabled(const Ticket &) override { return false; }
    QString GetOnlineRegisterPatient(const Ticket &, const QString &) override { return {}; }
};

const char *const testNumber = R"(<CodeNumber><RegCodeNumber>^(\d{8})-?[Tt](\d{3})$</RegCodeNumber><GetCodeNumber>M1 + "T" + M2</GetCodeNumber>
<RegDisplay>^(\d{8})(T\d{3})$</RegDisplay><GetDisplay>M1 + "-" + M2</GetDisplay><RegSex>(\d)$</RegSex><GetSex>IIF(M1 $ "13579", "M", "F")</GetSex>
<RegBirthDate>^(\d{4})(\d\d)(\d\d)</RegBirthDate><GetBirthDate>DATE(VAL(M1), VAL(M2), VAL(M3))</GetBirthDate>
<CodeNumberCheck><RegCheck>^\d{4}(\d\d)</RegCheck><EvalCheck>VAL(M1) &gt;= 1 .AND. VAL(M1) &lt;= 12</EvalCheck></CodeNumberCheck>
<CodeNumberCheck><RegCheck>^9999</RegCheck><EvalCheck>NOSUCH(1)</EvalCheck></CodeNumberCheck></CodeNumber>)";

TZVPatient Patient(int id, const QString &name)
{
    TZVPatient patient;
    patient.patientID = PatientID(id);
    patient.SetName(name);
    return patient;
}
}

class TestParty : public QObject {
    Q_OBJECT

private slots:
    void cleanup() { SetNow(EmptyDate); }

    void buttonRules_data()
    {
        QTest::addColumn<int>("flags");
        QTest::addColumn<QString>("overview");
        QTest::addColumn<QString>("edit");
        QTest::addColumn<QString>("note");      // not allowed; allowed
        QTest::newRow("nothing") << 0 << "079/" << "0134569/" << "03569/ 03569/";
        QTest::newRow("may all, no row") << 0x03 << "0179/1" << "012345689/28" << "0135689/18 0135689/18";
        QTest::newRow("row") << 0x23 << "0123456789/1234568" << "012345689/28" << "0135689/18 0135689/18";
        QTest::newRow("no right") << 0x123 << "023479/234" << "012345689/28" << "035689/8 035689/8";
        QTest::newRow("new, unchanged") << 0x1A << "0179/1" << "01345689/8" << "0135689/18 0135689/18";
        QTest::newRow("new, changed") << 0x1E << "0179/1" << "013456789/78" << "0135689/18 013456789/1478";
        QTest::newRow("edited, own") << 0xD5 << "079/" << "012345679/27" << "0234569/24 02345679/247";
        QTest::newRow("edited, another's") << 0x95 << "079/" << "012345679/27" << "023569/2 0235679/27";
        QTest::newRow("read, newest") << 0x90 << "079/" << "0134569/" << "034569/4 034569/4";
        QTest::newRow("read, older") << 0x10 << "079/" << "0134569/" << "03569/ 03569/";
    }
    void buttonRules()
    {
        QFETCH(int, flags);
        Buttons buttons;
        const TToolBarFlags set(QFlag{flags});
        QTEST(buttons.After([&](QWidget *bar) { UpdateOverViewButtons(bar, set); }), "overview");
        QTEST(buttons.After([&](QWidget *bar) { UpdateEditButtons(bar, set); }), "edit");
        const QString refused = buttons.After([&](QWidget *bar) { UpdateNoteButtons(bar, false, set); });
        QTEST(refused + ' ' + buttons.After([&](QWidget *bar) { UpdateNoteButtons(bar, true, set); }), "note");
    }

    void overviewsKnowTheModulesOfTheCasebook()
    {
        Buttons buttons;
        TZVParty party;
        party.SetCaseBookID(CaseBookID(7));
        const auto enabled = [&](int module, int row) {
            return buttons.After([&](QWidget *bar) { party.UpdateOverViewToolBar(bar, true, module, row); }).section('/', 1);
        };
        QCOMPARE(enabled(miWarning, 5), "234");         // nobody has said that the module may be used
        CoSessionFacade::Provide([](const QString &) { return std::make_shared<FakeRights>(); });
        TZVUserRights rights;
        rights.Load("localhost", {}, {});
        QCOMPARE(enabled(miWarning, 5), "1234568");
        QCOMPARE(enabled(miWarning, -1), "1");
        QCOMPARE(enabled(miLab, 5), "234");
        party.canNew = false;
        party.SetCanEdit(false);
        QCOMPARE(enabled(miWarning, 5), "34");
        QCOMPARE(enabled(miToDo, 5), "1234568");        // belongs to no casebook
        QVERIFY(MayCreate(party, miToDo) && !MayCreate(party, miTalon) && !MayCreate(party, miCasePlan));          // Save would refuse them
        CoSessionFacade::Provide({});
    }

    void editorsOfARecord()
    {
        Buttons buttons;
        Header header;
        TZVParty party;
        party.SetCaseBookID(CaseBookID(7));
        party.workFor.userDataID = UserDataID(100012);
        const auto enabled = [&](TViewState state, bool modified) {
            return buttons.After([&](QWidget *bar) { party.UpdateNoteToolBar(bar, &header, miWarning, state, modified); }).section('/', 1);
        };
        QCOMPARE(enabled(vsEdit, true), "12478");
        QVERIFY(header.editMode);
        QCOMPARE(enabled(vsView, false), "1248");
        QVERIFY(!header.editMode);
        QCOMPARE(enabled(vsNew, true), "12478");
        header.liable = UserDataID(100013);
        QCOMPARE(enabled(vsEdit, true), "1278");
        header.caseBook = CaseBookID(9);
        QCOMPARE(enabled(vsEdit, true), "18");
        header.caseBook = CaseBookID(7);
        party.SetCanEdit(false);
        QCOMPARE(enabled(vsView, false), "148");        // what stands there may be signed
        header.deleted = true;
        QCOMPARE(enabled(vsView, false), "18");
        header.deleted = false;
        header.latest = false;
        QCOMPARE(enabled(vsView, false), "18");
        header.liable = {};
        party.workFor = {};
        QCOMPARE(enabled(vsEdit, true), "18");          // nobody is not the same person as nobody

        const auto plain = [&](TViewState state, bool allowed, bool modified) {
            return buttons.After([&](QWidget *bar) { party.UpdateEditToolBar(bar, allowed, miWarning, state, modified); }).section('/', 1);
        };
        QCOMPARE(plain(vsView, true, false), "2");
        QCOMPARE(plain(vsEdit, true, true), "");        // the party may not edit
        QCOMPARE(plain(vsNew, false, true), "78");
        QCOMPARE(plain(vsNew, false, false), "8");
    }

    void aPartyKeepsItsPatient()
    {
        TZVParty party;
        party.SetPatient(Patient(4711, "Holm, Per"));
        party.SetPatient(Patient(4711, "Holm-Ek, Per"));
        QCOMPARE(party.GetPatient().surname, "Holm-Ek");
        QVERIFY_THROWS_EXCEPTION(Error, party.SetPatient(Patient(4712, "Holm, Per Erik")));
        QVERIFY_THROWS_EXCEPTION(Error, party.SetPatient({}));
        QCOMPARE(party.GetPatient().patientID, PatientID(4711));
        QVERIFY(party.Key() != TZVParty().Key());
    }

    void documentationDate()
    {
        SetNow(DateTime(QDate(2024, 6, 15), QTime(10, 44, 59)));
        TZVParty party;
        QCOMPARE(party.GetDate(), DateTime(QDate(2024, 6, 15)));
        party.SetUseTime(true);
        QCOMPARE(party.GetDate(), DateTime(QDate(2024, 6, 15), QTime(10, 44)));
    }

    void givenNames_data()
    {
        QTest::addColumn<QString>("name");
        QTest::addColumn<QString>("mark");
        QTest::addColumn<QString>("surname");
        QTest::addColumn<QString>("firstName");
        QTest::newRow("second") << "Holm, Per Erik Olof" << "21" << "Holm" << "Erik";
        QTest::newRow("first two") << "Holm, Per Erik Olof" << "12" << "Holm" << "Per Erik";
        QTest::newRow("from the second") << "Holm, Per Erik Olof" << "20" << "Holm" << "Erik Olof";
        QTest::newRow("no mark") << " Holm , Per-Erik Olof " << "" << "Holm" << "Per-Erik Olof";
        QTest::newRow("mark 0") << "Holm, Per Erik" << "01" << "Holm" << "Per Erik";
        QTest::newRow("beyond the names") << "Holm, Per" << "31" << "Holm" << "Per";
        QTest::newRow("one word") << "Holm" << "11" << "Holm" << "";
        QTest::newRow("comma first") << ", Per" << "" << ", Per" << "";
    }
    void givenNames()
    {
        QFETCH(QString, name);
        QFETCH(QString, mark);
        TZVPatient patient;
        patient.SetName(name);
        patient.SetNameMark(mark);
        QTEST(patient.surname, "surname");
        QTEST(patient.firstName, "firstName");
    }

    void ageEndsWithTheLife()
    {
        SetNow(DateTime(QDate(2024, 6, 15)));
        TZVPerson olle;
        QCOMPARE(olle.GetAgeText(), "");
        olle.birthDate = DateTime(QDate(1933, 9, 9));
        QCOMPARE(olle.GetAgeText(), "90 years 9 months");
        olle.deceased = true;
        olle.deceasedDate = DateTime(QDate(2023, 11, 5));
        QCOMPARE(olle.GetAgeText(), "90 years 1 month");
        QCOMPARE(olle.GetBirthDateText(), "1933-09-09");
    }

    void codeNumbers()
    {
        const auto server = std::make_shared<FakeCodeNumbers>();
        server->rules = Rows({{"Name"}, {"SearchOnly", FieldType::Boolean}, {"Definition", FieldType::Memo}},
                             {{"broken", false, "<CodeNumber><RegCodeNumber>"}, {"number", false, testNumber},
                              {"plain", true, "<CodeNumber><RegCodeNumber>^g(\\d+)$</RegCodeNumber><GetCodeNumber>\"G\" + M1</GetCodeNumber></CodeNumber>"}});
        CoGetPatient::Provide([&](const QString &) { return server; });
        TCodeNumberHandler handler = GetCodeNumberHandler();
        QVERIFY(!handler.SetCodeNumber("20130512t011"));        // nobody is logged in
        int reported = 0;
        SetErrorHandler([&](QObject *, std::exception_ptr) { reported++; });
        TZVFrameData session;
        const std::tuple<const char *, bool, const char *> numbers[] = {{"20130512-t011", true, "20130512-T011"}, {"g123", true, "G123"},
            {"20131312T011", false, "20131312T011"}, {"99990101T011", false, "99990101T011"}, {"", false, ""}};
        for (const auto &[text, known, display] : numbers) {
            QCOMPARE(handler.SetCodeNumber(text), known);
            QCOMPARE(handler.GetDisplayText(), display);
        }
        SetErrorHandler({});
        QCOMPARE(reported, 1);
        QCOMPARE(server->asked, 1);

        CodeNumberRule rule(GetCodeNumberRoot(LoadXMLText(testNumber)));
        DateTime birthDate;
        QString sex;
        QVERIFY(rule.GetBirthDate("20130512T011", birthDate) && rule.GetSex("20130512T011", sex));
        QCOMPARE(birthDate, DateTime(QDate(2013, 5, 12)));
        QCOMPARE(sex, "M");

        TZVPerson person;
        person.codeNumber = "20130512T011";
        person.codeNumberType = "C";
        person.birthDate = birthDate;
        QCOMPARE(person.GetCodeNumberText(), "20130512-T011");
        person.codeNumberType = "FEL";
        QCOMPARE(person.GetCodeNumberText(), "2013-05-12");
        person.birthDate = EmptyDate;
        QCOMPARE(person.GetCodeNumberText(), "");
        CoGetPatient::Provide({});
    }

    void documentsSayWhoseDataTheyCarry()
    {
        SetNow(DateTime(QDate(2024, 6, 15), QTime(10, 44, 59)));
        const auto server = std::make_shared<FakeFrameSet>();
        server->journalTypeInfo = Rows({{"JournalTypeID", FieldType::Integer}, {"Name"}, {"UseTime", FieldType::Boolean},
                                        {"UnitPrivate", FieldType::Boolean}}, {});
        CoFrameSet::Provide([&](const QString &) { return server; });
        TZVFrameData session;
        session.user.userID = UserID(12);
        session.user.userDataID = UserDataID(100012);
        session.unitID = UnitID(3);
        session.unitName = "Norra enheten";
        FakeContainer container;
        TZVParty party;
        party.SetFrameData(&session);
        party.SetContainer(&container);
        party.SetCaseBookID(patientAdministration);
        party.SetPatient(Patient(4711, "Holm, Per"));
        party.workFor.userID = UserID(14);

        const auto exchange = party.WriteExchangeParty();
        QCOMPARE(exchange.RequestModuleID(), -1);
        QCOMPARE(exchange.Party().User().ID(), 12);
        QCOMPARE(exchange.Party().CareLiable().ID(), 14);
        QCOMPARE(exchange.Party().DataDate(), "2024-06-15T00:00:00.000");
        QCOMPARE(exchange.Party().Patient().ID(), 4711);
        container.kind = 1;
        QVERIFY(!party.WriteExchangeParty().Party().HasChild("Patient"));

        const auto header = party.WriteModuleMessageHeader().Header();
        QCOMPARE(header.Created(), "2024-06-15 10:44:59");
        QCOMPARE(header.DataDate(), "2024-06-15");
        QCOMPARE(header.JournalType().Name(), "Patientadministration");
        QCOMPARE(header.Patient().BirthDate(), "");
        QVERIFY(!header.Signed());

        // The clipboard keeps what lies there.
        QGuiApplication::clipboard()->setText("Penicillin");
        QVERIFY(!TZVFrameData::HasExchangeOnClipboard());
        TZVFrameData::CopyExchangeToClipboard(exchange);
        QVERIFY(TZVFrameData::HasExchangeOnClipboard());
        QCOMPARE(TZVFrameData::GetExchangeFromClipboard().Party().Patient().Name(), "Holm, Per");
        QCOMPARE(QGuiApplication::clipboard()->text(), "Penicillin");
        auto *const other = new QMimeData;
        other->setData(TZVFrameData::GetExchangeClipboardFormat(), "<Something/>");
        QGuiApplication::clipboard()->setMimeData(other);
        QVERIFY_THROWS_EXCEPTION(Error, TZVFrameData::GetExchangeFromClipboard());
        CoFrameSet::Provide({});
    }

    void recordsOfThePartysPatient()
    {
        const auto records = std::make_shared<FakeRecords>();
        RemoteClasses::Provide("{91E21717-56A3-4135-8498-ED7F69027940}", [&](const QString &) { return records; });
        TZVFrameData session;
        session.unitID = UnitID(3);
        TZVParty party;
        party.SetFrameData(&session);
        party.SetCaseBookID(CaseBookID(7));
        party.SetPatient(Patient(4711, "Holm, Per"));
        TZVDRFacade rows;
        rows.SetParty(&party);
        QVERIFY_THROWS_EXCEPTION(Error, rows.SaveDataRows({}));
        rows.SetClassID("{91E21717-56A3-4135-8498-ED7F69027940}");
        rows.NewDataRow();
        rows.GetDataRows();
        rows.GetDataRowVersion(DataRowID(5), 2);
        rows.SignDataRow(DataRowID(5), 3);
        QVERIFY(rows.DeleteDataRow(DataRowID(5)));
        QCOMPARE(records->calls, QStringList({"New 4711 7 3", "Rows 7 4711", "Version 5 2", "Sign 5 3", "Row 5",
                                              QString("Save 1 %1").arg(int(RowState::Deleted))}));
        RemoteClasses::Provide("{91E21717-56A3-4135-8498-ED7F69027940}", {});
    }
};

TEST_CLASS(TestParty)
#include "party.moc"
