#include "modules/prescriptions/cautions.h"
#include "modules/prescriptions/common.h"

namespace {
bool AnyInForce(Recordset rows, const std::function<bool(const Recordset &)> &fits)
{
    for (rows.First(); !rows.Eof(); rows.Next())
        if (!rows.Int("CancelDataRowID") && fits(rows))
            return true;
    return false;
}

bool Conflicts(const Recordset &row, const QStringList &atcCodes)
{
    return std::ranges::any_of(atcCodes, [&](const QString &code) { return SameAtcPrefix(code, row.Text("ATCCode")); });
}
}

bool PatientCautions::HasWarning(const QStringList &atcCodes)
{
    if (!warnings_.IsOpen())
        warnings_ = readWarnings_();
    return AnyInForce(warnings_, [&](const Recordset &row) { return Conflicts(row, atcCodes); });
}

void PatientCautions::Forget()
{
    warnings_.Close();
    attentions_.Close();
}

const Recordset &PatientCautions::Attentions()
{
    if (!attentions_.IsOpen())
        attentions_ = readAttentions_();
    return attentions_;
}

bool PatientCautions::HasAttention(const QStringList &atcCodes)
{
    return AnyInForce(Attentions(), [&](const Recordset &row) { return row.Text("Category") == "A" && Conflicts(row, atcCodes); });
}

bool PatientCautions::FertileWomanHas(const QString &category)
{
    return mayBearChildren_() && AnyInForce(Attentions(), [&](const Recordset &row) { return row.Text("Category") == category; });
}
