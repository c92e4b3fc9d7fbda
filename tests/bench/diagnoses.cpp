#include "modules/diagnoses/diagnosis/diagnosis_edit.h"
#include "tests/support/casebooks.h"
#include "tests/support/run/run.h"
#include "tests/support/window/window.h"

// A register of 40,000 diagnoses in 3,000 folders.
class BenchDiagnoses : public QObject {
    Q_OBJECT

    std::unique_ptr<CaseBooks> desk_;

private slots:
    void initTestCase()
    {
        RegisterModuleDataClass<TZVDiagnoseData>();
        desk_ = std::make_unique<CaseBooks>();
        Store &store = desk_->clinic.store;
        store.Begin(true);
        store.Run("DELETE FROM JournalTypeDiagnosisList");
        store.Insert("DiagnosisList", {{"DiaListID", 3}, {"Name", "All"}, {"Active", true}});
        store.Insert("JournalTypeDiagnosisList", {{"JournalTypeID", 7}, {"DiaListID", 3}, {"SortOrder", 1}});
        for (int i = 0; i < 3000; ++i)
            store.Insert("DiagnosisFolder", {{"DiaFolderID", 10000 + i}, {"DiaListID", 3}, {"Code", QString::number(i)},
                                             {"Name", QString("Folder %1").arg(i)}});
        for (int i = 0; i < 40000; ++i)
            store.Insert("DiagnosisItem", {{"DiaItemID", 10000 + i}, {"DiaListID", 3}, {"DiaFolderID", 10000 + i % 3000},
                                           {"Code", QString("%1%2").arg(QChar('A' + i % 26)).arg(i)},
                                           {"Name", QString("Diagnosis %1 of the %2 kind").arg(i).arg(i % 7)}});
        store.Commit();
        desk_->Show(516);
    }

    void openTheEditor()
    {
        QBENCHMARK {
            QVERIFY(desk_->Open<TfrmDiagnoseNew>("miDiagnose;mcNew;vsNew:-1:"));
            desk_->active->GetActiveFrame()->CloseFrame();
        }
    }

    void search_data()
    {
        QTest::addColumn<QString>("text");
        QTest::newRow("code") << "A10";
        QTest::newRow("word") << "39999";
        QTest::newRow("nearly all") << "diagnosis";
    }
    void search()
    {
        QFETCH(const QString, text);
        auto *const edit = desk_->Open<TfrmDiagnoseNew>("miDiagnose;mcNew;vsNew:-1:");
        edit->findChild<QCheckBox *>("cbxFulltextSearch")->setChecked(true);
        QVERIFY(Type(*edit, "edtDiaSeek", text));
        QBENCHMARK { QVERIFY(Trigger(*edit, "btnDiaSeek")); }
    }

    void cleanupTestCase() { desk_.reset(); }
};

TEST_CLASS(BenchDiagnoses)
#include "diagnoses.moc"
