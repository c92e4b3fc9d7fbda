#include "modules/record/cautions.h"
#include "core/base/moduleid.h"
#include "core/facade/warning.h"
#include "core/session/framedata.h"

namespace {
bool AnyInForce(Recordset rows, const std::function<bool(const Recordset &)> &fits)
{
    for (rows.First(); !rows.Eof(); rows.Next())
        if (!rows.Int("CancelDataRowID") && fits(rows))
            return true;
    return false;
}
}

QStringList PatientCautions::WarningsAgainst(const QStringList &atcCodes)
{
    if (!warnings_.IsOpen())
        warnings_ = readWarnings_();
    return ::WarningsAgainst(warnings_, atcCodes);
}

void PatientCautions::MarkWarnings(QAbstractButton *mark, const QStringList &atcCodes)
{
    const QStringList warnings = WarningsAgainst(atcCodes);
    mark->setVisible(!warnings.isEmpty());
    mark->setToolTip(Qt::convertFromPlainText(FrameData()->GetModuleCaption(miWarning) + ":\n" + QString(warnings.join('\n')).remove('\r'), Qt::WhiteSpaceNormal));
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
    return AnyInForce(Attentions(), [&](const Recordset &row) {
        return row.Text("Category") == "A" && std::ranges::any_of(atcCodes, [&](const QString &code) { return TextsStartAlike(code, row.Text("ATCCode")); });
    });
}

QStringList PatientCautions::ObjectionsTo(const QString &drug, const QStringList &atcCodes)
{
    QStringList objections = WarningsAgainst(atcCodes) + ::WarningsAgainst(Attentions(), atcCodes);
    for (QString &text : objections)
        text = QCoreApplication::translate("PatientCautions", "The patient is warned against %1:").arg(drug) + ' ' + text.replace("\r\n", ", ");
    return objections;
}

bool PatientCautions::IsPregnantSince(DataRowID record)
{
    return AnyInForce(Attentions(), [&](const Recordset &row) {
        return QStringList{"P", "L"}.contains(row.Text("Category")) && row.Get<DataRowID>("DataRowID") > record;
    });
}

bool PatientCautions::FertileWomanHas(const QString &category)
{
    return mayBearChildren_() && AnyInForce(Attentions(), [&](const Recordset &row) { return row.Text("Category") == category; });
}
