#include "modules/child_health/childcare/childcare_view.h"

ChildCareViewer::ChildCareViewer(QWidget *parent, const QString &caption, const ChildCareKind &kind, int help)
: OfModule(parent, caption, childCareCommand), kind_(kind)
{
    helpContext = help;
    OfferVersions([this] { return Ask(kind_.versions, key.Text()); });
}

QList<MiniGroup> ChildCarePeriodsMini::Load(int)
{
    MiniGroup group{.widths = {18, 135, 200}};
    for (Recordset row = Ask(kind_.ofPatient, GetParty()->GetPatient().patientID); !row.Eof(); row.Next()) {
        const bool isOpen = row.IsNull("EndDate"), runs = isOpen || (row.Date("StartDate") <= Today() && Today() <= row.Date("EndDate"));
        group.rows << QStringList{runs ? "*" : "", row.Text("StartDate") + (isOpen ? QString() : " - " + row.Text("EndDate")), kind_.PlaceOf(row)};
    }
    return {group};
}

QList<MiniGroup> TfrmChildCareAdmint_Mini::Load(int)
{
    const Recordset row = Ask(&IChildCare::GetPatientAdmissions, GetParty()->GetPatient().patientID);
    MiniGroup group{.widths = {110, 100}};
    for (const auto &[label, field] : {std::pair(tr("Neonatalperiod u:a"), "NeonatalperionUA"), {tr("Neonatal ward"), "NeonatalWard"},
                                       {tr("OAE right ear u:a"), "OAERightEarUA"}, {tr("OAE left ear u:a"), "OAELeftEarUA"}})
        if (!row.IsNull(field))
            group.rows << QStringList{label, row.Bool(field) ? tr("Yes") : tr("No")};
    for (const auto &[label, field] : {std::pair(tr("Adopted"), "AdoptedChild"), {tr("Foster child"), "FosterChild"}})
        if (row.Bool(field))
            group.rows << QStringList{label, tr("Yes")};
    for (const auto &[label, field] : {std::pair(tr("PKU date"), "PKUDate"), {tr("Child in order"), "ChildInOrder"}})
        if (!row.IsNull(field))
            group.rows << QStringList{label, row.Text(field)};
    return {group};
}

#include "moc_childcare_view.cpp"
