#include "controls/richtext/richview.h"
#include "core/facade/getpatient.h"
#include "frames/patientstyles.h"
#include "modules/patients/patients_data.h"
#include "tests/support/casebooks.h"
#include "tests/support/run/run.h"

class BenchPatients : public QObject {
    Q_OBJECT

private slots:
    // At most 300 ms.
    void previewAPatientWithThirtyRelatives()
    {
        RegisterModuleDataClass<TZVPatientattributes2Data>();
        CaseBooks desk;
        for (int i = 0; i < 30; ++i)
            desk.clinic.Run("INSERT INTO PatientRelative (RelativeID, PatientID, RelativeTypeID, Name, CodeNumber, Address1, PhoneNumber, Email) VALUES (?, 516, 604, ?, ?, 'Vägen 1', '1', 'a@b.example')",
                            {1000 + i, QString("Persson, %1").arg(i), QString("R%1").arg(601 + i, 6, 10, QChar('0'))});
        TZVdaModule *const module = desk.Show(516).FindModule(miPatAttributes);
        TRichView view(nullptr, &PatientStyleSheet());
        view.resize(900, 700);
        view.show();
        QBENCHMARK {
            view.Clear();
            module->CreateModuleFrame(&view, TZVOpenModuleCommand("miPatAttributes;mcPatientPreView;"), &view);
            view.HeightFor(900);
        }
        QVERIFY(view.toPlainText().contains("Persson, 29"));
    }

    // 50 rows in at most 200 ms.
    void searchAmong300000Patients_data()
    {
        QTest::addColumn<QString>("name");
        QTest::newRow("one family") << "Efternamn17, F";
        QTest::newRow("without comma") << "Efternamn17 Förnamn3";
        QTest::newRow("many families") << "Efternamn1";
        QTest::newRow("everybody") << "E";
        QTest::newRow("nobody") << "Xylander";
    }
    void searchAmong300000Patients()
    {
        QFETCH(QString, name);
        if (!clinic_) {
            clinic_ = std::make_unique<SampleClinic>();
            clinic_->Run("INSERT INTO Patient (PatientID, Name, NameFold, Sex, BirthDate, CodeNumberType) WITH RECURSIVE n(i) AS (SELECT 20000 UNION ALL SELECT i + 1 FROM n WHERE i < 319999) "
                        "SELECT i, 'Efternamn' || (i % 600) || ', Förnamn' || (i / 600), 'efternamn' || (i % 600) || ', förnamn' || (i / 600), 'F', '1950-01-01', 'B' FROM n");
            QVERIFY(clinic_->Value("SELECT NameFold FROM Patient WHERE PatientID = 20000").toString() == Store::Fold("Efternamn200, Förnamn33"));
        }
        const Ticket ticket = clinic_->Login("anna");
        const auto server = CoGetPatient::CreateRemote("localhost");
        Recordset found;
        QBENCHMARK { found = server->SearchPatients(ticket, name, {}, 50); }
        QVERIFY(found.RecordCount() == 50 || name.startsWith('X') || name.contains("namn3"));
    }

private:
    std::unique_ptr<SampleClinic> clinic_;          // filled once
};

TEST_CLASS(BenchPatients)
#include "patients.moc"
