#include "modules/worklists/attestation/attestation_data.h"
#include "core/base/dates.h"
#include "core/facade/attestation.h"
#include "core/session/ask.h"
#include "modules/worklists/attestation/attestation_overview.h"

TZVAttestationData::TZVAttestationData(QObject *container)
    : WorkListModule(container, module, {tr("Attestations"), "attestation", "act0BAttestation", tr("Attestation"), tr("Attestations")})
{
}

QWidget *TZVAttestationData::CreateFrame(QWidget *parent, const TZVOpenModuleCommand &command, QObject *)
{
    switch (command.GetFrameKind()) {
    case mcMini: return new TfrmAttestationMini(parent);
    case mcOverView: return new TfrmAttestationOverView(parent);
    default: return nullptr;
    }
}

// A number that stood still while its user wrote would tell him that nothing waits.
TfrmAttestationMini::TfrmAttestationMini(QWidget *parent) : GridMini(parent, tr("Attestations"))
{
    SetMessageFlags(hfOthersNew | hfOthersUpdated | hfOthersDeleted | hfOthersSigned | hfAnyParty);
    ReloadAlsoOn(amPrivateUpdate);
    ReloadAlsoOn(amDataRowSigned);
}

QList<MiniGroup> TfrmAttestationMini::Load(int)
{
    const int nameWidth = std::clamp(width() - 205, 120, 200);
    MiniGroup own{.widths = {nameWidth, 40, 120, 1}, .alignments = {0, 1, 1}, .least = 2};
    for (Recordset counts = Ask(&IAttestation::GetOwnSignCounts); !counts.Eof(); counts.Next()) {
        if (own.rows.isEmpty()) {
            own.rows << QStringList{tr("My own records to sign"), tr("Total"), tr("Written by others")};
            own.Cell(0).font.bold = true;
        }
        own.rows << QStringList{counts.Text("JournalTypeName"), counts.Text("SignCount"), counts.Text("CreatedByOther")};
    }
    hasOwn_ = !own.rows.isEmpty();
    const auto byPerson = [&](const QString &caption, Recordset counts) {
        MiniGroup group{.caption = caption, .widths = {nameWidth, 40, 80, 15, 70}, .alignments = {0, 1, 1, 2, 0}};
        for (; !counts.Eof(); counts.Next()) {
            const QString from = DateToDisplayString(false, counts.Date("FromDate")), to = DateToDisplayString(false, counts.Date("ToDate"));
            group.rows << QStringList{FrameData()->GetUserByUserID(counts.Get<UserID>("SignForID")).name, counts.Text("SignCount"), from,
                                      (from + to).isEmpty() ? "" : "-", to};
        }
        return group;
    };
    return {own, byPerson(tr("Sign for"), Ask(&IAttestation::GetSignForCounts)), byPerson(tr("Contrasign for"), Ask(&IAttestation::GetCountersignCounts))};
}

// The lowest table that is longer than another gives up a row, until all fit; each keeps one.
std::vector<int> TfrmAttestationMini::Share(int lines, const std::vector<int> &rows) const
{
    std::vector<int> shares = rows;
    if (shares.empty())
        return shares;
    shares[0] -= hasOwn_;               // its heads are a row of the table
    for (int over = std::reduce(shares.begin(), shares.end()) - std::max(lines - hasOwn_, int(rows.size())); over > 0; --over) {
        const int least = std::ranges::min(shares);
        const auto longer = std::find_if(shares.rbegin(), shares.rend(), [&](int share) { return share > least; });
        --(longer == shares.rend() ? shares.back() : *longer);
    }
    shares[0] += hasOwn_;
    return shares;
}

#include "moc_attestation_data.cpp"
