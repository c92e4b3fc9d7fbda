#include "core/base/moduleid.h"
#include "core/facade/nutrition.h"
#include "core/facade/statuscheck.h"
#include "core/facade/timeserie.h"
#include "tests/support/clinic/operations.h"
#include "tests/support/run/run.h"

namespace {
Operations Measurements()
{
    using S = IStatusCheck;
    using T = ITimeSerie;
    Operations all;
    all.Add<S>(miStatus, &S::GetTemplates, &S::GetTemplateItems, &S::NewStatusCheck, &S::GetStatusCheck, &S::GetStatusCheckVersion, &S::GetPatientItemValues,
               &S::SaveStatusCheck, &S::SignStatusCheck, &S::GetStatusChecks, &S::GetCaseBookTypes);
    all.Add<T>(miTimeSerie, &T::GetGroups, &T::GetTimeSerieValues, &T::GetGroupRows, &T::GetCaseBooks, &T::GetRowContents, &T::GetLabValues,
               &T::GetMeasurementValues);
    all.Add<INutrition>(miNutrition, &INutrition::GetPatientNutrition);
    all.AddDataRows(miNutrition, "{13C34F45-385A-40A1-9A14-F1762C2499D4}");
    return all;
}
}

class TestMeasurementServer : public QObject {
    Q_OBJECT

private slots:
    void rights()
    {
        QCOMPARE(UnguardedOperations(Measurements), "");
        const QVariantMap fields{{"SectionID", 16001}, {"ItemID", 16101}, {"ItemValue", "Hemligt"}, {"Comment", "Hemligt"}};
        QCOMPARE(LeakingOperations(Measurements, [&](SampleClinic &clinic) { return AddHiddenRecords(clinic, {rcStatusCheck, rcNutrition}, fields, true); }), "");
    }

    // Lab, measurement, growth and keyword values of the template "Diabetes"
    void valuesThatMayBeSeen()
    {
        SampleClinic clinic;
        const auto series = CoTimeSerie::CreateRemote("localhost");
        const DataRowID waist = clinic.Add(rcMeasurement, {{"DataDate", QDateTime(QDate(2024, 6, 14), QTime(23, 30))}}, 603);
        clinic.Run("INSERT INTO MeasurementValue (DataRowID, Version, SortOrder, TermID, Value) "
                   "SELECT DataRowID, LastVersion, 0, 16301, '94' FROM DataRow WHERE DataRowID = ?", {waist});
        const auto counts = [&](DateTime from = {}) {
            QString found;
            for (const Recordset &values : series->GetTimeSerieValues(clinic.Open(), PatientID(603), CaseBookID(7), ",-100,1,", from,
                                                                      DateTime(QDate(2024, 6, 14))))
                found += QString::number(values.RecordCount()) + ' ';
            return found.trimmed();
        };
        QCOMPARE(counts(), "13 1 1 1");
        QCOMPARE(counts(DateTime(QDate(2024, 6, 7))), "2 1 1 1");
        QCOMPARE(series->GetMeasurementValues(clinic.Open(), PatientID(603), CaseBookID(7), {}, Today(), "<i>16301</i>").Text("Unit"), "cm");
        clinic.Run("UPDATE DataRow SET Deleted = 1 WHERE DataRowID = 1611");
        clinic.Run("UPDATE DataRow SET PatientID = 516 WHERE DataRowID = 1612");
        clinic.Run("UPDATE DataRow SET Private = 1, UnitID = 4, OwnerID = 13 WHERE DataRowID IN (1613, 1624, 1625, ?)", {waist});
        QCOMPARE(counts(), "10 0 0 0");
        QCOMPARE(series->GetLabValues(clinic.Open(), PatientID(603), CaseBookID(7), {}, Today(), {}).RecordCount(), 12);
    }
};

TEST_CLASS(TestMeasurementServer)
#include "measurementserver.moc"
