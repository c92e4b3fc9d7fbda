#pragma once
#include "modules/record/recordmodule.h"

// To whom advice was given, or by which means: a term with the name that it had then.
struct AdviceTerm {
    TermID id;
    QString text;
    bool operator==(const AdviceTerm &) const = default;
};
QString Join(const std::vector<AdviceTerm> &terms, const char *separator);

// What was said about one of the patient's health issues.
struct MedicalAdvice : DataRow {
    QString comment;
    DataRowID healthIssue;
    QString healthIssueName;                            // its newest one; not stored here
    std::vector<AdviceTerm> givenTo, givenBy;           // in rows of their own

    static constexpr auto Fields()
    {
        return std::tuple{Field{"Comment", &MedicalAdvice::comment}, Field{"HealthIssuesDataRowID", &MedicalAdvice::healthIssue}};
    }
};

class TZVMedicalAdviceData : public RecordModule<MedicalAdvice> {
    Q_OBJECT

public:
    static constexpr ModuleInfo module{miMedicalAdvice, mfMini | mfCaseBook};
    explicit TZVMedicalAdviceData(QObject *container);

    std::vector<MedicalAdvice> ReadLatest(int limit) const;

    RecordRows GetRows() override;
    std::vector<MedicalAdvice> Read(const RecordRows &rows) const override;
    static std::vector<MedicalAdvice> ReadUnnamed(const RecordRows &rows);          // without the names of the health issues

protected:
    void Preview(const MedicalAdvice &advice, TfrmDataRowPreViewRich &preview) override;
    void Entry(const MedicalAdvice &advice, IDataRow &entry) override;
    Recordset PrintFields(const RecordRows &records) const override;

private:
    RecordRows WithAllTerms(const Recordset &rows) const;
};
