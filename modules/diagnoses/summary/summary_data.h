#pragma once
#include "modules/record/recordmodule.h"

struct Summary : DataRow {
    QString text;

    static constexpr auto Fields() { return std::tuple{Field{"Text", &Summary::text}}; }
};

// What matters most of a patient, in one text for each casebook type and unit.
class TZVSummaryData : public RecordModule<Summary> {
    Q_OBJECT

public:
    static constexpr ModuleInfo module{miSummary, mfMini | mfCaseBook};
    explicit TZVSummaryData(QObject *container);

    bool IsOfUnit(const DataRow &summary) const;        // the one that this unit writes in this casebook

protected:
    void Preview(const Summary &summary, TfrmDataRowPreViewRich &preview) override;
    void Entry(const Summary &summary, IDataRow &entry) override;
};
