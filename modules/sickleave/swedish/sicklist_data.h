#pragma once
#include "modules/record/recordmodule.h"

struct SickList : DataRow {
    QString type, certificateVersion, diagnosisCode, diagnosis, xmlData, comment;
    DateTime start25, end25, start50, end50, start75, end75, start100, end100;

    struct Period {
        int percent;
        DateTime start, end;
        QString Text() const;
    };
    QList<Period> Periods() const;              // those that have both days
    void SetPeriod(int percent, DateTime start, DateTime end);

    static constexpr auto Fields()
    {
        using S = SickList;
        return std::tuple{Field{"Type", &S::type}, Field{"CertificateVersion", &S::certificateVersion}, Field{"DiagnosisCode", &S::diagnosisCode},
                          Field{"Diagnosis", &S::diagnosis}, Field{"XMLData", &S::xmlData}, Field{"Comment", &S::comment},
                          Field{"StartDate25", &S::start25}, Field{"EndDate25", &S::end25}, Field{"StartDate50", &S::start50},
                          Field{"EndDate50", &S::end50}, Field{"StartDate75", &S::start75}, Field{"EndDate75", &S::end75},
                          Field{"StartDate100", &S::start100}, Field{"EndDate100", &S::end100}};
    }
};

// The Swedish medical statement for Försäkringskassan.
class TZVSickListData : public RecordModule<SickList> {
    Q_OBJECT

public:
    static constexpr ModuleInfo module{miSickList, mfMini | mfSettings | mfCaseBook | mfSendQueue};
    explicit TZVSickListData(QObject *container);

    bool ProcessDataRow(DataRowID id) override;

    Recordset MessageAddresses() const;

protected:
    void Preview(const SickList &certificate, TfrmDataRowPreViewRich &preview) override;
    void Entry(const SickList &certificate, IDataRow &entry) override;
    Recordset PrintFields(const RecordRows &records) const override;
};
