#include "core/facade/todo.h"
#include "modules/diagnoses/warning/warning_data.h"
#include "modules/worklists/attestation/attestation_data.h"
#include "modules/worklists/attestation/attestation_overview.h"
#include "modules/worklists/todo/todo_overview.h"
#include "tests/bench/openlist.h"
#include "tests/support/run/run.h"
#include "tests/support/window/window.h"

// 5,000 records to sign, of 400 patients, and 1,000 tasks.
class BenchWorkLists : public QObject {
    Q_OBJECT

    std::unique_ptr<CaseBooks> desk_;

private slots:
    void initTestCase()
    {
        RegisterModuleDataClass<TZVWarningData>();
        RegisterModuleDataClass<TZVAttestationData>();
        RegisterModuleDataClass<TZVToDoData>();
        desk_ = std::make_unique<CaseBooks>();
        SampleClinic &clinic = desk_->clinic;
        for (int i = 0; i < 400; ++i)
            clinic.Run("INSERT INTO Patient (PatientID, Name, CodeNumberType, CodeNumber) VALUES (?, ?, 'C', ?)",
                       {50000 + i, QString("Patient %1").arg(i), QString("19700101T%1").arg(100 + i)});
        for (int i = 0; i < 5000; ++i)
            clinic.Add(rcWarning, {{"Text", "Latex"}, {"DataDate", QDate(2024, 1, 1).addDays(i % 150)}}, 50000 + i % 400);
        for (int i = 0; i < 1000; ++i)
            clinic.Run("INSERT INTO ToDo (ToDoID, Owner, Subject, Priority, StartDate, DueDate, PatientID) VALUES (?, 12, 'Ring', 'M', ?, ?, ?)",
                       {100 + i, Today(), Today().AddDays(i % 40), 50000 + i % 400});
        desk_->Show(0, 0);
    }

    void recordsToSign() { MeasureList(*desk_, "miAttestation;mcOverView;-1:", 5400); }      // 1 s
    void tasks() { MeasureList(*desk_, "miToDo;mcOverView;-1:", 1000); }                 // 300 ms
    void groupedAnew()          // 1 s
    {
        auto *const list = desk_->Open<TfrmAttestationOverView>("miAttestation;mcOverView;-1:");
        list->ZVSlidePanel->SetPanelState(spFixed);
        QBENCHMARK_ONCE {
            QVERIFY(Trigger(*list, "rdoDescending"));
        }
        QVERIFY(Trigger(*list, "rdoName"));
    }
    void hundredSigned()
    {
        auto *const list = desk_->Open<TfrmAttestationOverView>("miAttestation;mcOverView;-1:");
        for (TZVTreeListRow *row = list->TreeList->GetRow(0); list->TreeList->GetCheckedCount() < 100; row = row->GetNext())
            if (row->GetCanCheck() && row->GetEnabled()) {
                row->SetChecked(true);
                list->TreeList->SetSelectedRow(row->GetIndex());
            }
        QBENCHMARK_ONCE {
            QVERIFY(Trigger(*list, "btnSign"));
        }
        QCOMPARE(list->TreeList->GetCheckedCount(), 0);
    }
};

TEST_CLASS(BenchWorkLists)
#include "worklists.moc"
