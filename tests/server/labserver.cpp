#include "core/base/moduleid.h"
#include "core/facade/drmsgout.h"
#include "core/facade/journalexport.h"
#include "core/facade/lab.h"
#include "core/facade/timeserie.h"
#include "server/areas/lab.h"
#include "tests/support/clinic/operations.h"
#include "tests/support/run/run.h"
#include "tests/support/sentcasebook.h"
#include <random>

namespace {
const PatientID karl(516), maria(515);
const CaseBookID general(7);
const UnitID north(3);

Operations LabOperations()
{
    Operations all;
    all.Add<ILab>(miLab, &ILab::NewLabOrder, &ILab::GetLabOrder, &ILab::GetLabOrderVersion, &ILab::SaveLabOrder, &ILab::GetLabOrders, &ILab::GetLabResult,
        &ILab::GetLabResultById, &ILab::GetLabResultVersion, &ILab::SaveLabResult, &ILab::GetLabResultList, &ILab::GetResultAnalyses, &ILab::GetLabRecord,
        &ILab::IsLabResult, &ILab::SignDataRow, &ILab::SignVersion, &ILab::LinkResultToOrder, &ILab::GetResultOrder, &ILab::GetOrderResults,
        &ILab::RemoveFromWatch,
        &ILab::GetLabs, &ILab::GetLabCatalogs, &ILab::CheckLabEID, &ILab::GetLabCatalog, &ILab::GetLabUsers, &ILab::GetPatientAttentions,
        &ILab::GetRecentLabEvents, &ILab::GetRecentLabResults, &ILab::GetOrderWatchList, &ILab::GetUnitOpenOrders, &ILab::GetResultWatchList,
        &IDRMsgOut::SendVersion);
    return all;
}

// "1005:-, 1003:PA": the fields of each row, null as "-".
QString Listed(Recordset rows, const QStringList &fields)
{
    QStringList lines;
    for (rows.First(); !rows.Eof(); rows.Next()) {
        QStringList values;
        for (const QString &field : fields)
            values << (rows.IsNull(field) ? "-" : rows.Value(field).toString());
        lines << values.join(':');
    }
    return lines.join(", ");
}

void AddRow(Recordset &rows, const QVariantMap &fields)
{
    rows.Append();
    for (const QString &name : fields.keys())
        rows.Set(name, fields[name]);
    rows.Post();
}

struct Lab {
    SampleClinic clinic;
    const Ticket anna = clinic.Open();
    const std::shared_ptr<ILab> server = CoLab::CreateRemote("localhost");

    static LabRows Begun(LabRows rows, QVariantMap head, PatientID patient = karl)
    {
        head.insert({{"PatientID", patient.value}, {"JournalTypeID", 7}, {"UnitID", 3}, {"DataDate", QVariant::fromValue(Now())}});
        AddRow(rows[0], head);
        return rows;
    }
    LabRows Result(const QVariantMap &head = {}, PatientID patient = karl)
    {
        LabRows rows = Begun(server->GetLabResult(anna), head, patient);
        AddRow(rows[1], {{"Specimen", "Blod"}});
        AddRow(rows[2], {{"GroupID", 1}, {"Analysis", "B-Hb"}, {"Result", "130"}});
        return rows;
    }
    QString Tracked() { return Listed(server->GetOrderWatchList(anna, north, labEndStatuses), {"DataRowID", "ResultStatus"}); }
};
}

class TestLabServer : public QObject {
    Q_OBJECT

private slots:
    void guardsEveryOperation() { QCOMPARE(UnguardedOperations(LabOperations), ""); }

    void tellsNothingOfHiddenRecords()
    {
        QCOMPARE(LeakingOperations(LabOperations, [](SampleClinic &clinic) {
            return AddHiddenRecords(clinic, {rcLabOrder, rcLabResult, rcAttention},
                                    {{"Analysis", "Hb"}, {"GroupID", 1}, {"SortOrder", 1}, {"Category", "P"}, {"Text", "Gravid"}}, true);
        }), "");
    }

    void keepsTheAnalysesOfEachVersionInOrder()
    {
        Lab lab;
        LabRows order = Lab::Begun(lab.server->NewLabOrder(lab.anna), {});
        QCOMPARE(ErrorOf([&] { lab.server->SaveLabOrder(lab.anna, order); }), erOrderItemRequired);
        for (const char *name : {"U-Sticka", "B-Hb", "B-Hb"})
            AddRow(order[1], {{"Analysis", name}});
        const DataRowID id = lab.server->SaveLabOrder(lab.anna, order);
        order = lab.server->GetLabOrder(lab.anna, id);
        QVERIFY(order[0].Bool("ToBeWatched"));
        DeleteAllRecords(order[1]);
        for (const char *name : {"P-Glucose", "B-Hb"})
            AddRow(order[1], {{"Analysis", name}});
        lab.server->SaveLabOrder(lab.anna, order);
        QCOMPARE(Listed(lab.server->GetLabOrder(lab.anna, id)[1], {"Analysis"}), "P-Glucose, B-Hb");
        QCOMPARE(Listed(lab.server->GetLabOrderVersion(lab.anna, id, 1)[1], {"Analysis"}), "U-Sticka, B-Hb, B-Hb");
        QCOMPARE(ErrorOf([&] { lab.server->SaveLabOrder(lab.anna, order); }), erModifyNotLastVersion);
    }

    void refusesAResultThatNobodyCouldReadRight()
    {
        Lab lab;
        const auto refusal = [&](const LabRows &rows) { return ErrorOf([&] { lab.server->SaveLabResult(lab.anna, rows); }); };
        for (const auto [emptied, error] : {std::pair(1, erResultGroupRequired), std::pair(2, erResultItemRequired)}) {
            LabRows rows = lab.Result();
            DeleteAllRecords(rows[emptied]);
            QCOMPARE(refusal(rows), error);
        }
        LabRows stray = lab.Result();
        AddRow(stray[2], {{"GroupID", 2}, {"Analysis", "P-Kalium"}});
        QCOMPARE(refusal(stray), erResultGroupRequired);
        QCOMPARE(refusal(lab.Result({{"OrderDataRowID", 1005}}, maria)), erOtherPatientInMessage);
        QCOMPARE(refusal(lab.Result({{"OrderDataRowID", 1006}})), erWrongLinkedDataRow);
        const DataRowID marias = lab.server->SaveLabResult(lab.anna, lab.Result({}, maria));
        QCOMPARE(ErrorOf([&] { lab.server->LinkResultToOrder(lab.anna, DataRowID(1005), marias); }), erOtherPatientInMessage);
        QVERIFY(lab.server->GetResultOrder(lab.anna, marias).IsEmpty());
    }

    void marksValuesThatHaveMoreToShow()
    {
        Lab lab;
        LabRows rows = lab.Result();
        AddRow(rows[2], {{"GroupID", 1}, {"Analysis", "EKG"}, {"ResultImage", QByteArray("picture")}});
        AddRow(rows[2], {{"GroupID", 1}, {"Analysis", "Diff"}, {"ResultText", "Normal"}});
        Recordset values = lab.server->GetResultAnalyses(lab.anna, lab.server->SaveLabResult(lab.anna, rows));
        for (const bool hasMore : {false, true, true}) {
            QCOMPARE(!values.IsNull("ResultExtID"), hasMore);
            values.Next();
        }
    }

    void tracksAnOrderUntilItsFinalResult()
    {
        Lab lab;
        QCOMPARE(lab.Tracked(), "1005:-, 1003:PA");
        QCOMPARE(Listed(lab.server->GetOrderWatchList(lab.anna, north, labEndStatuses), {"AddressName", "ReferredBy"}), "West Lab:12, North Lab:12");
        lab.server->SaveLabResult(lab.anna, lab.Result({{"OrderDataRowID", 1005}}));
        QCOMPARE(lab.Tracked(), "1005:, 1003:PA");
        const DataRowID last = lab.server->SaveLabResult(lab.anna, lab.Result({{"OrderDataRowID", 1003}, {"Status", "CO"}}));
        QCOMPARE(lab.Tracked(), "1005:");
        QVERIFY(!lab.server->GetLabOrder(lab.anna, DataRowID(1003))[0].Bool("ToBeWatched"));        // no list reads it again
        LabRows gone = lab.server->GetLabResultById(lab.anna, last);
        gone[0].Delete();
        lab.server->SaveLabResult(lab.anna, gone);
        QCOMPARE(Listed(lab.server->GetUnitOpenOrders(lab.anna, north, labEndStatuses), {"UserID", "ResultStatus"}), "12:, 12:PA");
        QCOMPARE(Listed(lab.server->GetLabOrders(lab.anna, karl, general), {"DataRowID", "ResultCount"}), "1005:1, 1003:1, 1001:1");
        QCOMPARE(ErrorOf([&] { lab.server->GetOrderWatchList(lab.clinic.Open(18, 4), north, labEndStatuses); }), erNoAccessToUnit);
    }

    void linksAndStopsTrackingWithoutANewVersion()
    {
        Lab lab;
        const DataRowID result(1002), order(1005);
        lab.server->LinkResultToOrder(lab.anna, order, result);
        QCOMPARE(Listed(lab.server->GetLabResultById(lab.anna, result)[0], {"Version", "SignedBy", "OrderDataRowID"}), "1:100012:1005");
        QCOMPARE(Listed(lab.server->GetOrderResults(lab.anna, order), {"DataRowID"}), "1002");
        QCOMPARE(lab.Tracked(), "1003:PA, 1001:-");
        lab.server->LinkResultToOrder(lab.anna, {}, result);
        QVERIFY(lab.server->GetResultOrder(lab.anna, result).IsEmpty());
        lab.server->RemoveFromWatch(lab.anna, order, 1, false);
        QCOMPARE(lab.Tracked(), "1003:PA, 1001:-");
        QCOMPARE(lab.server->GetLabOrder(lab.anna, order)[0].Int("Version"), 1);

        lab.clinic.Run("UPDATE UnitJournalType SET AccessType = 1 WHERE UnitID = 3 AND JournalTypeID = 7");
        QCOMPARE(ErrorOf([&] { lab.server->RemoveFromWatch(lab.anna, DataRowID(1003), 1, false); }), erNoWriteAccess);
        QCOMPARE(ErrorOf([&] { lab.server->LinkResultToOrder(lab.anna, order, result); }), erNoWriteAccess);
    }

    void aSecretaryWritesAResultButDoesNotSignIt()
    {
        Lab lab;
        const Ticket siv = lab.clinic.Open(15, 3);
        QCOMPARE(ErrorOf([&] { lab.server->SaveLabResult(siv, lab.Result({{"OwnedBy", 100012}, {"SignedBy", 100012}})); }), erMayNotSign);
        const DataRowID id = lab.server->SaveLabResult(siv, lab.Result({{"OwnedBy", 100012}}));
        QCOMPARE(ErrorOf([&] { lab.server->SignVersion(siv, id, 1); }), erMayNotSign);
    }

    void aCopyOfTheCaseBookKeepsSamplesAndLinks()
    {
        Lab lab;
        const auto copies = CoJournalExport::CreateRemote("localhost");
        const int message = copies->SendCaseBook(lab.anna, general, karl, "<i>4</i>", AddressID(5), -1, north, {}, false);
        lab.clinic.Run("UPDATE StoreName SET Store = '{There}'");
        copies->ImportCasebook(lab.anna, SentCaseBook(lab.clinic, message), north, CaseBookID(9), karl, "BVC Söder");
        const DataRowID id(lab.clinic.Value("SELECT MAX(DataRowID) FROM LabResult WHERE LID = 'N24-18211'").toInt());
        QVERIFY(id != DataRowID(1002));
        const LabRows result = lab.server->GetLabResultById(lab.anna, id);
        QCOMPARE(Listed(result[1], {"GroupID", "Specimen"}), "1:Plasma, 2:Blod");
        QCOMPARE(Listed(result[2], {"GroupID", "Result", "Pathological"}), "1:7,9:true, 2:142:false");
        QVERIFY(!result[2].IsNull("ResultExtID"));
        const LabRows order = lab.server->GetLabOrder(lab.anna, result[0].Get<DataRowID>("OrderDataRowID"));
        QCOMPARE(Listed(order[0], {"JournalTypeID"}) + ' ' + Listed(order[1], {"Analysis"}), "9 P-Glucose, B-Hb");
        QCOMPARE(Listed(order[3], {"AddressID", "Name"}), "-:North Lab");       // its number is that of the other clinic
        QCOMPARE(lab.Tracked(), "1005:-, 1003:PA");
        QVERIFY(!lab.server->GetResultWatchList(lab.anna, north, DateTime(QDate(2024, 5, 1)), Today()).Locate("DataRowID", id));
    }

    void listsResultsByDayAndValuesByAge()
    {
        Lab lab;
        lab.clinic.Run("UPDATE DataRow SET Deleted = 1 WHERE PatientID = 603");        // the weekly samples of a time series
        lab.server->SaveLabResult(lab.anna, lab.Result());          // today at 8:05
        const DateTime tuesday(QDate(2024, 6, 11));
        QCOMPARE(Listed(lab.server->GetResultWatchList(lab.anna, north, tuesday, Today()), {"AddressName", "PathologicalResult"}),
                 "-:false, West Lab:true, North Lab:false");
        // A period narrows only what is signed.
        const auto listed = [&](DateTime day) { return lab.server->GetResultWatchList(lab.anna, north, day, day); };
        const DateTime other(QDate(2020, 6, 1));
        const Recordset newest = listed(other);
        QCOMPARE(Listed(newest, {"AddressName"}), "-, West Lab, North Lab");
        lab.server->SignVersion(lab.anna, newest.Get<DataRowID>("DataRowID"), newest.Int("Version"));
        QCOMPARE(Listed(listed(other), {"AddressName"}) + '/' + Listed(listed(Today()), {"AddressName"}), "West Lab, North Lab/-, West Lab, North Lab");
        QCOMPARE(Listed(lab.server->GetRecentLabResults(lab.anna, karl, general, 3), {"Result"}), "130, 98, 88");
        QCOMPARE(Listed(lab.server->GetRecentLabEvents(lab.anna, karl, general, 4), {"IsResult", "AddressName"}), "1:-, 1:West Lab, 1:North Lab, 0:West Lab");
        QCOMPARE(Listed(lab.server->GetLabResultList(lab.anna, karl, general), {"Specimen"}), "Blod, Blod, Plasma, Plasma, Blod");
        const auto creatinineSince = [&](DateTime day) {
            Call call(lab.clinic.store, lab.anna, 0);
            return NewestLabValue(call, karl, general, {"S-Krea", "P-Kreatinin"}, day);
        };
        const Recordset creatinine = creatinineSince(tuesday);
        QCOMPARE(creatinine.Text("Value"), "88");
        QCOMPARE(creatinine.Date("ItemDate"), tuesday.AddMinutes(7 * 60 + 45));
        QVERIFY(creatinineSince(tuesday.AddDays(1)).IsEmpty());

        // The laboratory takes the value back, whatever number that has: only a comment comes, or the same value as withdrawn.
        struct TakenBack {
            const char *number, *status, *value;
            DateTime sample, again;
        };
        const DateTime morning = creatinine.Date("ItemDate");
        for (const auto &[number, status, value, sample, again] : {TakenBack{"N24-20467", "CO", "", morning, morning},
                                                                   {"", "CO", "", morning, morning},
                                                                   {"N24-20999", "D", "88", morning, morning},
                                                                   {"N24-20999", "D", "88", tuesday, tuesday},
                                                                   {"", "C", "98", morning, tuesday}}) {       // typed, with the day alone
            lab.clinic.Run("UPDATE LabResultSample SET SampleTime = ? WHERE DataRowID = ?", {sample, creatinine.Int("DataRowID")});
            QCOMPARE(creatinineSince(tuesday).Text("Value"), "88");
            LabRows takenBack = lab.Result({{"LID", number}, {"Status", status}});
            takenBack[1].Set("Specimen", "Plasma");
            takenBack[1].Set("SampleTime", again);
            takenBack[2].Set("Analysis", "P-Kreatinin");
            takenBack[2].Set("Result", value);
            takenBack[2].Set("AnalysisComment", "Samples mixed up");
            for (const int rows : {1, 2})
                takenBack[rows].Post();
            const DataRowID record = lab.server->SaveLabResult(lab.anna, takenBack);
            QVERIFY2(creatinineSince(tuesday).Text("Value").isEmpty(), status);
            lab.clinic.Run("UPDATE DataRow SET Deleted = 1 WHERE DataRowID = ?", {record});
        }
    }

    void theCreatinineOfUrineIsNoneForAnExaminationWithContrast()
    {
        Lab lab;
        const auto creatinine = [&] {
            Call call(lab.clinic.store, lab.anna, 0);
            return NewestLabValue(call, karl, general, {"Kreatinin"}, Today());
        };
        for (const auto &[specimen, hour, value] : {std::tuple{"Plasma", 7, "350"}, {"Urin", 8, "9"}, {"dU", 9, "11"}, {"Urīns", 10, "8"}}) {
            LabRows result = lab.Result();
            result[1].Set("Specimen", QString(specimen));
            result[1].Set("SampleTime", Today().AddMinutes(hour * 60));
            result[2].Set("Analysis", "Kreatinin");
            result[2].Set("Result", value);
            for (const int rows : {1, 2})
                result[rows].Post();
            lab.server->SaveLabResult(lab.anna, result);
            QCOMPARE(creatinine().Text("Value"), "350");
        }
    }

    void ofAnAnswerInDoubtNoValueIsTaken()
    {
        struct Answer {
            const char *number, *status, *ofAnalysis, *value;           // a pathological one begins with "*"
            const char *analysis = "S-Krea";
            int minutesLater = 1;
        };
        for (const bool hasTime : {true, false}) {
            Lab lab;
            lab.clinic.Run("UPDATE DataRow SET Deleted = 1 WHERE PatientID = 603");
            DateTime day = Today();
            for (const auto &[answers, shown] : std::initializer_list<std::pair<std::vector<Answer>, QString>>{
                     {{{"1", "CO", "F", "250"}, {"1", "CO", "A", ""}}, ""},
                     {{{"1", "CO", "F", "251"}, {"2", "CO", "I", ""}}, ""},
                     {{{"1", "CO", "F", "252"}, {"1", "PA", "P", ""}}, ""},
                     {{{"1", "CO", "F", "80"}, {"2", "CO", "F", "253"}, {"1", "D", "F", "80"}}, ""},
                     {{{"", "CO", "F", "80"}, {"1", "CO", "F", "80"}, {"1", "D", "F", "80"}}, ""},     // typed as said on the telephone
                     {{{"1", "CO", "F", "80"}, {"2", "CO", "F", ""}, {"3", "CO", "F", "81"}, {"3", "D", "F", ""}}, ""},
                     {{{"1", "CO", "F", "80"}, {"1", "CO", "F", ""}, {"1", "C", "F", "98"}}, "98"},
                     {{{"1", "CO", "F", ""}, {"2", "CO", "F", "81"}}, "81"},            // hemolysed, and taken again
                     {{{"1", "D", "F", "80"}, {"1", "CO", "F", "82"}}, "82"},
                     {{{"1", "CO", "F", "254"}, {"1", "CO", "P", "83"}}, ""},
                     {{{"1", "CO", "F", "80"}, {"2", "CO", "F", "255"}}, "255"},
                     {{{"1", "CO", "F", "80"}, {"2", "PA", "P", "256", "P-Kreatinin"}}, ""},
                     {{{"1", "CO", "F", "*130"}, {"2", "CO", "F", "257", "P-Kreatinin"}}, hasTime ? "" : "257"},
                     {{{"1", "PA", "P", "80"}, {"1", "CO", "F", "258", "S-Krea", 0}}, "258"},
                     {{{"1", "CO", "F", "134"}, {"1", "C", "F", "99", "S-Krea", 0}}, "99"},
                     {{{"1", "CO", "F", "80"}, {"1", "PA", "P", "261", "P-Kreatinin", 0}}, ""},
                     {{{"1", "CO", "F", "80"}, {"2", "CO", "F", "259", "S-Krea", 0}}, ""},
                     {{{"1", "CO", "F", "82"}, {"1", "CO", "A", "82"}}, "82"},
                     {{{"", "CO", "F", "80"}, {"", "PA", "P", "262", "S-Krea", 0}}, ""},          // both typed, with the day alone
                     {{{"1", "CO", "F", "82"}, {"1", "CO", "F", "82"}}, "82"},
                     {{{"1", "CO", "F", ""}}, "82"},                                    // hemolysed: the value of the day before holds
                     {{{"1", "D", "F", "260"}}, ""}}) {                                 // withdrawn in its own record
                day = day.AddDays(1);
                int reported = 12 * 60;
                for (const auto &[number, status, ofAnalysis, value, analysis, minutesLater] : answers) {
                    LabRows result = lab.Result({{"LID", number}, {"Status", status}});
                    result[1].Set("SampleTime", day.AddMinutes(hasTime ? 60 : 0));
                    result[1].Set("ReportedTime", day.AddMinutes(reported += minutesLater));
                    result[2].Set("Analysis", analysis);
                    result[2].Set("Status", ofAnalysis);
                    result[2].Set("Pathological", *value == '*');
                    result[2].Set("Result", value + (*value == '*'));
                    for (const int rows : {1, 2})
                        result[rows].Post();
                    lab.server->SaveLabResult(lab.anna, result);
                }
                Call call(lab.clinic.store, lab.anna, 0);
                const Recordset newest = NewestLabValue(call, karl, general, {"S-Krea", "P-Kreatinin"}, Today());
                QCOMPARE(newest.RecordCount(), 1);
                QVERIFY2(newest.Text("Value") == shown, qPrintable(newest.Text("Value") + " for " + answers.back().value));
            }
        }
    }

    // Two swabs of the same minute, or two bottles of blood, are called the same.
    void anAnswerHidesOnlyWhatItReplaces()
    {
        struct Answer {
            const char *number, *status, *ofAnalysis, *value;           // a pathological one begins with "*"
            int reported;
        };
        struct Case {
            std::vector<Answer> answers;
            QString listed, first, firstOfDay;                          // without a time the last report counts
        };
        Lab lab;
        const auto series = CoTimeSerie::CreateRemote("localhost");
        int number = 0;
        for (const auto &[answers, listed, first, firstOfDay] : std::initializer_list<Case>{
                 {{{"401", "CO", "F", "*Klebsiella", 13}, {"402", "CO", "F", "No growth", 15}}, "Klebsiella, No growth",
                  "Klebsiella", "No growth"},
                 {{{"", "CO", "F", "*MRSA", 13}, {"", "CO", "F", "No growth", 15}}, "MRSA, No growth", "MRSA", "No growth"},
                 {{{"1", "PA", "P", "*Cocci", 13}, {"1", "CO", "F", "MRSA", 13}}, "MRSA", "MRSA", "MRSA"},
                 {{{"1", "PCO", "", "No growth", 13}}, "No growth P", "No growth", "No growth"},
                 {{{"1", "PPA", "", "No growth", 13}, {"1", "CO", "", "*MRSA", 15}}, "MRSA", "MRSA", "MRSA"},
                 {{{"1", "CO", "F", "MRSA", 13}, {"1", "PA", "P", "No growth", 15}}, "MRSA, No growth P", "MRSA", "MRSA"},
                 {{{"1", "CO", "F", "*MRSA", 13}, {"1", "A", "P", "No growth", 15}}, "MRSA, No growth P", "MRSA", "MRSA"},
                 {{{"1", "CO", "F", "MRSA", 13}, {"1", "CO", "A", "Pseudomonas", 15}}, "Pseudomonas, MRSA", "Pseudomonas", "Pseudomonas"},
                 {{{"1", "A", "P", "Klebsiella", 13}, {"1", "CO", "F", "No growth", 13}}, "No growth, Klebsiella P",
                  "No growth", "No growth"},
                 {{{"1", "A", "P", "*Klebsiella", 13}, {"1", "PA", "P", "Cocci", 15}}, "Klebsiella P, Cocci P", "Klebsiella", "Cocci"},
                 {{{"1", "A", "P", "*6.9", 13}, {"1", "D", "F", "6.9", 13}}, "D", "", "6.9"},
                 {{{"1", "A", "P", "Klebsiella", 13}, {"1", "C", "F", "Cocci", 13}}, "Cocci C, Klebsiella P", "Cocci", "Cocci"},
                 {{{"1", "C", "F", "98", 15}, {"1", "CO", "F", "*134", 13}}, "98 C", "98", "98"},
                 {{{"1", "CO", "F", "*134", 13}, {"2", "CO", "C", "98", 15}}, "98 C, 134", "98", "98"},
                 {{{"2", "CO", "C", "98", 13}, {"1", "CO", "F", "134", 15}}, "98 C, 134", "98", "134"},
                 {{{"1", "CO", "F", "MRSA", 13}, {"2", "CO", "F", "Cocci", 13}, {"2", "C", "F", "No growth", 15}}, "No growth C, MRSA",
                  "No growth", "No growth"},
                 {{{"1", "CO", "F", "MRSA", 13}, {"1", "D", "F", "MRSA", 15}}, "D", "", "MRSA"},
                 {{{"1", "CO", "F", "No growth", 12}, {"1", "D", "F", "No growth", 13}, {"1", "CO", "F", "*MRSA", 13}}, "MRSA, D", "MRSA", "MRSA"},
                 {{{"1", "CO", "F", "No growth", 12}, {"1", "C", "F", "*MRSA", 13}, {"1", "D", "F", "No growth", 13}}, "D, MRSA C", "MRSA", "MRSA"},
                 {{{"1", "PA", "P", "No growth", 12}, {"1", "CO", "F", "*MRSA", 13}, {"1", "D", "F", "No growth", 13}}, "D, MRSA", "MRSA", "MRSA"},
                 {{{"1", "CO", "F", "Klebsiella", 12}, {"1", "A", "F", "Cocci", 13}, {"1", "D", "F", "Cocci", 15}}, "D, Klebsiella",
                  "Klebsiella", "Cocci"},
                 {{{"1", "CO", "F", "134", 12}, {"1", "C", "F", "98", 13}, {"1", "D", "F", "98", 13}}, "D", "", "98"},
                 {{{"1", "CO", "F", "*MRSA", 12}, {"1", "D", "F", "MRSA", 13}, {"1", "C", "F", "*MRSA", 13}}, "MRSA C, D", "MRSA", "MRSA"},
                 {{{"1", "PA", "P", "134", 12}, {"1", "D", "P", "134", 13}, {"1", "CO", "F", "134", 13}}, "134, D", "134", "134"},
                 {{{"1", "CO", "F", "Cocci", 12}, {"1", "D", "F", "Cocci", 13}, {"1", "D", "F", "Klebsiella", 15}}, "D, D", "", "Cocci"},
                 {{{"1", "CO", "F", "Klebsiella", 12}, {"1", "D", "F", "Cancelled", 13}, {"1", "CO", "F", "*MRSA", 13}}, "MRSA, D", "MRSA", "MRSA"},
                 {{{"1", "PA", "P", "Cocci", 12}, {"1", "CO", "F", "*MRSA", 13}, {"1", "D", "F", "Cocci", 15}}, "D, MRSA", "MRSA", "MRSA"},
                 {{{"1", "C", "F", "98", 13}, {"1", "D", "F", "Cancelled", 13}}, "D, 98 C", "98", "98"},
                 {{{"1", "D", "F", "80", 13}, {"1", "CO", "F", "80", 13}}, "D", "", "80"},         // filed from the newest on
                 {{{"1", "CO", "F", "*134", 13}, {"1", "D", "F", "Cancelled", 13}, {"1", "D", "F", "Cancelled", 13}}, "D, D", "", "134"},
                 {{{"1", "CO", "F", "134", 12}, {"1", "D", "F", "134", 13}, {"1", "CO", "F", "98", 15}}, "98", "98", "98"}}) {
            ++number;
            for (const bool hasTime : {true, false}) {
                const DateTime sample = Today().AddDays(-number).AddMinutes(hasTime ? 60 : 0);
                for (const auto &[laboratorys, status, ofAnalysis, value, reported] : answers) {
                    LabRows result = lab.Result({{"LID", laboratorys}, {"Status", status}});
                    result[1].Set("SampleTime", sample);
                    result[1].Set("ReportedTime", Today().AddMinutes(reported * 60));
                    result[2].Set("Status", ofAnalysis);
                    result[2].Set("Pathological", *value == '*');
                    result[2].Set("Result", value + (*value == '*'));
                    for (const int rows : {1, 2})
                        result[rows].Post();
                    lab.server->SaveLabResult(lab.anna, result);
                }
                QStringList seen;
                for (Recordset rows = lab.server->GetRecentLabResults(lab.anna, karl, general, 0); !rows.Eof(); rows.Next())
                    if (rows.Date("SampleTime") == sample)
                        seen << (rows.Text("Result") + ' ' + rows.Text("Changes")).trimmed();
                if (hasTime)
                    QCOMPARE(seen.join(", "), listed);
                else
                    QCOMPARE(seen.size(), answers.size());
                Recordset values = series->GetLabValues(lab.anna, karl, general, sample, sample, "<a>B-Hb</a>");
                values.SetSort("Place DESC");
                while (!values.Eof() && (values.Date("ItemDate") != sample || values.Text("Value").isEmpty() || values.Int("Place") < 0))
                    values.Next();
                QCOMPARE(values.Text("Value"), hasTime ? first : firstOfDay);
            }
        }
    }

    // Whatever answers come together on a day, the first page, the list and the time series begin with the same one, and an order takes no other.
    void ofRandomAnswersAllWhoAskGetTheSameOne()
    {
        Lab lab;
        const auto series = CoTimeSerie::CreateRemote("localhost");
        std::mt19937 random(7);
        const auto any = [&](auto... each) { return std::array{each...}[random() % sizeof...(each)]; };
        for (DateTime day = Today(); day > Today().AddDays(-80); day = day.AddDays(-1)) {
            lab.clinic.Run("UPDATE DataRow SET Deleted = 1 WHERE PatientID = ?", {karl});
            QStringList answers;
            for (int count = any(2, 3, 4); count--;) {
                const QString value = QString::number(100 + random() % 900);
                LabRows result = lab.Result({{"LID", any("", "1", "1", "2")}, {"Status", any("CO", "CO", "CO", "C", "D", "A", "PA")}});
                result[1].Set("SampleTime", day.AddMinutes(any(0, 0, 8, 8, 10) * 60));
                result[1].Set("ReportedTime", day.AddMinutes(any(11, 12, 13, 14) * 60));
                result[1].Set("GroupComment", value);
                result[2].Set("Status", any("F", "F", "P", "", "C"));
                result[2].Set("Pathological", any(true, false, false));
                result[2].Set("Result", value);
                for (const int rows : {1, 2})
                    result[rows].Post();
                answers << QStringList({result[0].Text("LID"), result[0].Text("Status"), result[1].Text("SampleTime"), result[1].Text("ReportedTime"),
                                        result[2].Text("Status"), result[2].Text("Pathological"), value}).join('/');
                lab.server->SaveLabResult(lab.anna, result);
            }
            const auto first = [](Recordset rows, const char *order, const char *value, auto isMeant) {
                for (rows.SetSort(order); !rows.Eof(); rows.Next())
                    if (isMeant(rows) && !rows.Text(value).isEmpty())
                        return rows.Text(value);
                return QString();
            };
            const auto holds = [](const Recordset &row) { return row.Int("Place") > 0; };
            const QString shown = first(series->GetLabValues(lab.anna, karl, general, day, day, {}), "Moment DESC, Place DESC", "Value", holds);
            const QString page = first(lab.server->GetRecentLabResults(lab.anna, karl, general, 0), "", "Result", holds);
            const QString listed = first(lab.server->GetLabResultList(lab.anna, karl, general), "Moment DESC, Place DESC", "GroupComment",
                                         [&](const Recordset &row) { return holds(row) && row.Text("Status") != "D"; });
            Call call(lab.clinic.store, lab.anna, 0);
            const QString ordered = NewestLabValue(call, karl, general, {"B-Hb"}, day).Text("Value");
            QVERIFY2(page == shown && listed == shown && (ordered.isEmpty() || ordered == shown),
                     qPrintable(QStringList({shown, page, listed, ordered}).join(", ") + " of\n" + answers.join('\n')));
        }
    }

    void aCorrectionThatWasFiledFirstStaysTheNewestValue()
    {
        Lab lab;
        for (const auto &[value, reported] : {std::pair("98", 15), {"134", 12}}) {
            LabRows result = lab.Result({{"LID", "N24-1"}});
            result[1].Set("SampleTime", DateTime(Today().ToQDate(), QTime(6, 0)));
            result[1].Set("ReportedTime", DateTime(Today().ToQDate(), QTime(reported, 0)));
            result[2].Set("Result", value);
            for (const int rows : {1, 2})
                result[rows].Post();
            lab.server->SaveLabResult(lab.anna, result);
        }
        QCOMPARE(Listed(lab.server->GetRecentLabResults(lab.anna, karl, general, 3), {"Result"}), "98, 98, 88");
    }

    void aRemarkOnACorrectedValueDoesNotBringItBack()
    {
        Lab lab;
        const auto file = [&](const char *value) {
            LabRows result = lab.Result({{"LID", "N24-1"}});
            result[1].Set("ReportedTime", Today());
            result[1].Set("SampleTime", Today().AddMinutes(6 * 60));
            result[2].Set("Result", value);
            for (const int rows : {1, 2})
                result[rows].Post();
            return lab.server->SaveLabResult(lab.anna, result);
        };
        const DataRowID first = file("134");
        SetNow(Now().AddMinutes(60));
        file("98");
        SetNow(Now().AddMinutes(60));
        LabRows again = lab.server->GetLabResultById(lab.anna, first);
        again[0].Set("Comment", "Corrected by telephone");
        again[0].Post();
        lab.server->SaveLabResult(lab.anna, again);
        QCOMPARE(Listed(lab.server->GetRecentLabResults(lab.anna, karl, general, 3), {"Result"}), "98, 98, 88");
    }
};

TEST_CLASS(TestLabServer)
#include "labserver.moc"
