#include "modules/national_billing/talon/talon_overview.h"
#include "tests/bench/openlist.h"
#include "tests/support/run/run.h"

// A unit with 10,000 closed Talons that wait to be reported.
class BenchManyTalons : public QObject {
    Q_OBJECT

    std::unique_ptr<CaseBooks> desk_;
    QStringList talons_;

private slots:
    void initTestCase()
    {
        RegisterModuleDataClass<TZVTalonData>();
        desk_ = std::make_unique<CaseBooks>();
        Call call(desk_->clinic.store, desk_->session.ticket, miTalon, Call::Write);
        for (int i = 0; i < 10000; ++i) {
            const QString id = QUuid::createUuid().toString().toUpper();
            call.store.Insert("Talon", {{"TalonID", id}, {"Version", 1}, {"PatientID", 601 + i % 100}, {"JournalTypeID", 7}, {"UnitID", 3},
                                        {"OwnedBy", 100012}, {"CreatedBy", 100012}, {"Created", Now()}, {"Serie", "02"}, {"Number", i + 1},
                                        {"StartDate", Today().AddDays(-i % 60)}, {"EndDate", Today()}, {"DiagnoseCode", "J11"}});
            for (const char *code : {"01016", "06003"})
                call.store.Insert("TalonManipulation", {{"TalonID", id}, {"Version", 1}, {"Code", code}, {"Count", 1}});
            talons_ << id;
        }
        call.Commit();
        desk_->Show(0, 0);
    }
    void list()         // 1 s
    {
        MeasureList(*desk_, "miTalon;mcOverView;-1:", 10001);
    }
    void report()       // 3 s
    {
        const QTemporaryDir folder;
        TZVTalonSettings{.initFolder = folder.filePath("report.xml")}.Save();
        TalonReport report;
        ListedTalon talon;              // the codes are those of its owner, who has them all
        talon.ownedBy = UserDataID(100012);
        talon.sex = "F";
        QCOMPARE(report.CheckProviderCodes({talon}).size(), 1);
        QBENCHMARK_ONCE { report.Send(talons_.first(5000), UserID(12), true); }
        QVERIFY(QFileInfo(folder.filePath("report.xml")).size() > 5000 * 500);
    }
    void cleanupTestCase() { desk_.reset(); }
};

TEST_CLASS(BenchManyTalons)
#include "manytalons.moc"
