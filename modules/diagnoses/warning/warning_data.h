#pragma once
#include "modules/record/recordmodule.h"
#include "modules/record/warnsinboth.h"

struct Warning : DataRow {
    QString text, atcCode, atcCodeDesc, comment;

    static constexpr auto Fields()
    {
        return std::tuple{Field{"Text", &Warning::text}, Field{"ATCCode", &Warning::atcCode}, Field{"ATCCodeDesc", &Warning::atcCodeDesc},
                          Field{"Comment", &Warning::comment}};
    }
};

// What everybody must know before he treats the patient. It is shown when the casebook is opened.
class TZVWarningData : public WarnsInBoth<RecordModule<Warning>> {
    Q_OBJECT

public:
    static constexpr ModuleInfo module{miWarning, mfMini | mfCaseBook};
    explicit TZVWarningData(QObject *container);

    QWidget *CreateFrame(QWidget *parent, const TZVOpenModuleCommand &command, QObject *target) override;
    void Deactivate(bool popUpsAllowed) override;
    void DiscontinueRow(DataRowID id, int version, const QString &comment, const QString &endDate) override;
    void ShowWarningPopUp();                    // nothing without current warnings

protected:
    bool HasCurrentRecords() override;
    void Preview(const Warning &warning, TfrmDataRowPreViewRich &preview) override;
    void Entry(const Warning &warning, IDataRow &entry) override;
};
