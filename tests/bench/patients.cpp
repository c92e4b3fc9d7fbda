#include "controls/frames/patientstyles.h"
#include "controls/richview.h"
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
};

TEST_CLASS(BenchPatients)
#include "patients.moc"
