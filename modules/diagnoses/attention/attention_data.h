#pragma once
#include "modules/record/recordmodule.h"
#include "modules/record/warnsinboth.h"

struct Attention : DataRow {
    QString category, text, atcCode, atcCodeDesc, comment;

    static constexpr auto Fields()
    {
        return std::tuple{Field{"Category", &Attention::category}, Field{"Text", &Attention::text}, Field{"ATCCode", &Attention::atcCode},
                          Field{"ATCCodeDesc", &Attention::atcCodeDesc}, Field{"Comment", &Attention::comment}};
    }
};

// The types of attentions that are offered for a patient. Lists show all types, in the same order.
class TAttentionType {
public:
    explicit TAttentionType(const QString &sex = {}) : codes_(sex == "M" ? "AIBN" : "AIBPLN") {}
    int Count() const { return int(codes_.size()); }
    QString GetCode(int index) const { return codes_.mid(index, 1); }
    QString GetName(int index) const { return GetCaption(GetCode(index)); }
    static QString GetCaption(const QString &code);

private:
    const QString codes_;
};

class TZVAttentionData : public WarnsInBoth<RecordModule<Attention>> {
    Q_OBJECT

public:
    static constexpr ModuleInfo module{miAttention, mfMini | mfCaseBook};
    explicit TZVAttentionData(QObject *container);

    QSize GetMiniSize(const QString &) const override { return {380, 200}; }
    void DiscontinueRow(DataRowID id, int version, const QString &comment, const QString &endDate) override;

protected:
    bool HasCurrentRecords() override;
    void Preview(const Attention &attention, TfrmDataRowPreViewRich &preview) override;
    void Entry(const Attention &attention, IDataRow &entry) override;
    Recordset PrintFields(const RecordRows &records) const override;
    std::unique_ptr<QWidget> PrintOptions(Recordset &printed) override;
};
