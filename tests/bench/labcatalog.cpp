#include "modules/lab/order/order_edit.h"
#include "tests/support/labdesk.h"
#include "tests/support/run/run.h"

// A catalogue of 5,000 analyses, 300 groups and 20,000 rows of categories opens in 1 s, and follows each typed letter in 50 ms.
class BenchLabCatalog : public QObject {
    Q_OBJECT

    std::unique_ptr<CaseBooks> desk_;
    TfrmLabOrderEdit *NewOrder() { return desk_->Open<TfrmLabOrderEdit>("miLab;mcNew;vsNew:-1:"); }

private slots:
    void initTestCase()
    {
        RegisterModuleDataClass<TZVLabData>();
        desk_ = std::make_unique<CaseBooks>();
        Store &store = desk_->clinic.store;
        Call call(store, desk_->clinic.Open(), 0, Call::Write);
        for (int group = 100; group < 400; ++group)
            store.Insert("LabGroup", {{"GroupID", group}, {"CatID", 1}, {"Name", QString("Grupp %1").arg(group)}, {"Active", true}, {"OrderGroup", true}});
        for (int i = 0; i < 5000; ++i) {
            const QString name = QString("S-Analys %1").arg(i);
            store.Insert("LabAnalysis", {{"CatID", 1}, {"Analysis", name}, {"Specimen", QString("Prov %1").arg(i % 20)}, {"Cost", 10.0}});
            store.Insert("LabGroupMember", {{"GroupID", 100 + i % 300}, {"SortOrder", i + 1}, {"Analysis", name}});
            for (const int term : {10001, 10002, 101, 102})
                store.Insert("LabAnalysisCategory", {{"CatID", 1}, {"Analysis", name}, {"TermID", term}});
        }
        call.Commit();
    }
    void open()
    {
        QBENCHMARK {
            auto *const edit = NewOrder();
            edit->grab();
            edit->CloseFrame();
            QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
        }
    }
    void typeALetter()
    {
        auto *const edit = NewOrder();
        QVERIFY(Type(*edit, "cmbSelCategory", "Hematologi"));
        auto *const find = edit->findChild<QLineEdit *>("edtFind");
        QBENCHMARK {
            find->setText(find->text() == "s" ? "s-" : "s");
            edit->grab();
        }
        QCOMPARE(lab::List(*edit, "dbgAnalysis").GetRowCount(), 5000);
    }
    void cleanupTestCase() { desk_.reset(); }
};

TEST_CLASS(BenchLabCatalog)
#include "labcatalog.moc"
