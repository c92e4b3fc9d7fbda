#include "modules/sickleave/latvian/sickleavelv_overview.h"
#include "modules/sickleave/swedish/sicklist_overview.h"
#include "modules/sickleave/swedish/sicklist_view.h"
#include "tests/bench/openlist.h"
#include "tests/support/run/run.h"

// A patient with 300 certificates of two periods each, and a doctor who has written 5,000 sheets.
class BenchSickLeave : public QObject {
    Q_OBJECT

    std::unique_ptr<CaseBooks> desk_;
    SickList certificate_;

private slots:
    void initTestCase()
    {
        RegisterModuleDataClass<TZVSickListData>();
        RegisterModuleDataClass<TZVSickLeaveLvData>();
        desk_ = std::make_unique<CaseBooks>();
        const Recordset sample = desk_->clinic.Load(rcSickList, DataRowID(1801));
        certificate_ = FromRow<SickList>(sample);
        QVariantMap fields;
        for (const QString name : {"DiagnosisCode", "Diagnosis", "StartDate25", "EndDate25", "StartDate50", "EndDate50", "XMLData"})
            fields[name] = sample.Value(name);
        for (int i = 0; i < 300; ++i)
            desk_->clinic.Add(rcSickList, fields, 514);
        const QVariant first = QDate(2024, 6, 10), last = QDate(2024, 6, 14);
        for (int i = 0; i < 5000; ++i)
            desk_->clinic.Add(rcSickLeaveLv, {{"FormType", "A"}, {"Sequence", i + 1}, {"WorkStatus", i % 3 + 1}, {"StartDate", first},
                                              {"EndDate", last}, {"SecondaryCode", "J11"}}, 601 + i % 100);
    }
    void listCertificates()
    {
        desk_->Show(514);
        MeasureList(*desk_, "miSickList;mcOverView;-1:", 900);
    }
    void transformCertificate()
    {
        QBENCHMARK { QVERIFY(CertificateHtml(certificate_, false).contains("M54.5")); }
    }
    void listSheetsInMyWork()
    {
        desk_->Show(0, 0);
        MeasureList(*desk_, "miSickLeaveLv;mcOverView;-1:", 5000);
    }

    void cleanupTestCase() { desk_.reset(); }
};

TEST_CLASS(BenchSickLeave)
#include "sickleave.moc"
