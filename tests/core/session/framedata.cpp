#include "core/session/framedata.h"
#include "core/base/messages.h"
#include "core/session/party.h"
#include "tests/core/session/fakeserver.h"
#include "tests/core/session/workspace.h"
#include "tests/support/run/run.h"

class TestFrameData : public QObject {
    Q_OBJECT

    std::shared_ptr<FakeFrameSet> server_;
    std::shared_ptr<FakeTermCache> terms_;
    std::unique_ptr<TZVFrameData> session_;

private slots:
    void init()
    {
        server_ = std::make_shared<FakeFrameSet>();
        terms_ = std::make_shared<FakeTermCache>();
        CoFrameSet::Provide([this](const QString &) { return server_; });
        CoTermCache::Provide([this](const QString &) { return terms_; });
        server_->users = Rows({{"UserDataID", FieldType::Integer}, {"UserID", FieldType::Integer}, {"Name"}},
                              {{100014, 14, "Karin Lund"}, {100101, 14, "Karin Ek"}});
        server_->persons = Rows({{"PatientID", FieldType::Integer}, {"Name"}, {"NMark"}, {"BirthDate", FieldType::DateTime}},
                                {{4711, "Holm, Per  ", "", {}}, {4712, "Holm, Per Erik", "21", {}}});
        session_ = std::make_unique<TZVFrameData>();
        session_->unitID = UnitID(3);
    }
    void cleanup() { session_.reset(); }
    void cleanupTestCase()
    {
        CoFrameSet::Provide({});
        CoTermCache::Provide({});
    }

    void thereIsOneSession()
    {
        QCOMPARE(FrameData(), session_.get());
        session_.reset();
        QVERIFY(!FrameData());
    }

    void usersKeepTheNameOfTheirDay()
    {
        QCOMPARE(session_->GetUser(UserDataID(100014)).name, "Karin Lund");
        QCOMPARE(session_->GetUserByUserID(UserID(14)).name, "Karin Ek");       // though an older version is known
        QCOMPARE(session_->GetCurrentUserDataID(UserDataID(100014)), UserDataID(100101));
        for (const int none : {0, -1}) {
            QVERIFY(!session_->GetUser(UserDataID(none)));
            QCOMPARE(session_->GetUser(UserDataID(none)).name, "");
        }
        QVERIFY(!session_->GetUserByUserID(UserID(99)));
        for (int i = 0; i < 5; i++)
            session_->GetUser(UserDataID(100101));
        QCOMPARE(server_->calls["GetUser"], 1);
    }

    void aPatientDoesNotTurnIntoTheNextOne()
    {
        const TZVPatient &per = session_->LoadPatient(PatientID(4711));
        const TZVPerson &person = session_->LoadPerson(PatientID(4711));
        const TZVPatient erik = session_->LoadPatient(PatientID(4712));
        session_->LoadPerson(PatientID(4712));
        QCOMPARE(per.name, "Holm, Per");
        QCOMPARE(person.patientID, PatientID(4711));
        QCOMPARE(erik.firstName, "Erik");
        QVERIFY(!session_->LoadPatient(PatientID(1)));
    }

    void casebooksThatTheUnitMayNotRead()
    {
        server_->journalTypes = Rows({{"JournalTypeID", FieldType::Integer}, {"Name"}, {"AccessType", FieldType::SmallInt}},
                                     {{7, "a", 3}, {8, "b", 2}, {9, "c", 1}, {10, "d", 0}, {11, "e", 4}, {12, "f", {}}});
        const std::pair<int, int> access[] = {{7, 60}, {8, 12}, {9, 4}, {10, 2}, {11, 2}, {12, 2}, {99, 2}, {-100, 1}};
        for (const auto &[caseBook, flags] : access)
            QCOMPARE(session_->GetCaseBookAccess(CaseBookID(caseBook)), flags);
        QCOMPARE(server_->calls["GetJournalTypes"], 1);
        session_->unitID = UnitID(4);
        QCOMPARE(session_->GetCaseBookAccess(CaseBookID(7)), noReadAccess);     // each unit has its own rights
    }

    void casebookNames()
    {
        server_->journalTypeInfo = Rows({{"JournalTypeID", FieldType::Integer}, {"Name"}, {"UseTime", FieldType::Boolean}, {"UnitPrivate", FieldType::Boolean}},
                                        {{23, "Akut", true, false}, {10, "Samtal", false, true}});
        QCOMPARE(session_->GetCaseBookName(patientAdministration), "Patientadministration");
        QCOMPARE(session_->GetCaseBookName(CaseBookID(23)), "Akut");
        QVERIFY(session_->GetCaseBookUseTime(CaseBookID(23)) && !session_->GetCaseBookUnitPrivate(CaseBookID(23)));
        QVERIFY(session_->GetCaseBookUnitPrivate(CaseBookID(10)));
        QCOMPARE(session_->GetCaseBookName(CaseBookID(99)), "");
    }

    void terms()
    {
        terms_->terms = Rows({{"TermID", FieldType::Integer}, {"TermName"}, {"Description"}, {"RegExp"}, {"Unit"}, {"InputType"}, {"DataType"}},
                             {{501, "Smärta", "", "", "", "Multi", ""}, {502, "Puls", "", "", "/min", "Numeric", ""}});
        terms_->values = Rows({{"TermID", FieldType::Integer}, {"TermName"}}, {{1, "Huvud"}, {2, "Rygg"}});
        const TzvTerm &term = session_->GetTerm(TermID(501));
        QCOMPARE(term.inputType, TermInput::MultipleValues);
        QVERIFY(term.HasValue("huvud") && !term.HasValue("Huv"));
        QCOMPARE(term.GetValueStrings(), QStringList({"Huvud", "Rygg"}));
        const QList<TermValue> named = term.SplitValues("rygg, Knä,huvud,", ',');
        QCOMPARE(named.size(), 2);
        QCOMPARE(named[0].termID, TermID(2));
        QCOMPARE(term.GetUnknownValues("rygg, Knä,huvud,", ','), QStringList("Knä"));
        QCOMPARE(terms_->calls["GetTermValues"], 1);
        QVERIFY(!session_->GetTerm(TermID(99)));
        QCOMPARE(session_->GetTerm(TermID(99)).termName, "");
        session_->LoadModuleTerms(4, 5);
        session_->LoadModuleTerms(4, 5);
        QCOMPARE(session_->GetTerm(TermID(502)).inputType, TermInput::Number);
        QCOMPARE(terms_->calls, (std::map<QString, int>{{"GetTerm", 2}, {"GetTermValues", 1}, {"GetTermsByType", 1}, {"GetTermsByModule", 1}}));
    }

    void containers()
    {
        QCOMPARE(session_->GetActiveContainerIndex(), -1);
        QVERIFY(session_->GetActiveModules().isEmpty() && session_->GetFirstContainerModules().isEmpty());
        session_->ExecuteCommand("nobody there");
        FakeContainer work, first, second;
        first.party.SetCaseBookID(CaseBookID(7));
        second.party.SetCaseBookID(CaseBookID(9));
        first.party.SetPatient(session_->LoadPatient(PatientID(4711)));
        second.party.SetPatient(session_->LoadPatient(PatientID(4711)));
        session_->SetOnGetContainers([&] { return QList<IFramesetContainer *>{&work, &first, &second}; });
        session_->SetOnGetActiveContainer([] { return 2; });
        QCOMPARE(session_->GetActiveCaseBookID(), CaseBookID(9));
        session_->ExecuteCommand("open");
        QCOMPARE(second.commands, QStringList("open"));
        QCOMPARE(session_->GetOpenPatients().size(), 1);
        QCOMPARE(session_->GetModuleCaption(3), "3");
    }

    void theHourglassEnds()
    {
        TZVFrameData::EndWait();
        {
            const WaitCursor wait;
            const WaitCursor inner;
            QCOMPARE(QGuiApplication::overrideCursor()->shape(), Qt::WaitCursor);
        }
        QVERIFY(!QGuiApplication::overrideCursor());
        QGuiApplication::setOverrideCursor(Qt::CrossCursor);
        {
            const WaitCursor wait;
            QCOMPARE(QGuiApplication::overrideCursor()->shape(), Qt::CrossCursor);
        }
        QCOMPARE(QGuiApplication::overrideCursor()->shape(), Qt::CrossCursor);
        QGuiApplication::restoreOverrideCursor();
        TZVFrameData::BeginWait();
        TZVFrameData::BeginWait();
        TZVFrameData::ResetWait();
        QVERIFY(!QGuiApplication::overrideCursor());
        TZVFrameData::EndWait();
    }
};

TEST_CLASS(TestFrameData)
#include "framedata.moc"
