#include "modules/lab/lab_mini.h"
#include "controls/imagelists.h"
#include "controls/style.h"
#include "core/base/dates.h"
#include "modules/lab/lab_codes.h"
#include "modules/lab/lab_settings.h"

namespace {
enum { moEvents = 1, moResults };

MiniGroup DateMarkAndText()
{
    return {.widths = {72, 20, 210}, .images = &ImageModule2().Common_Images16};
}
}

bool TfrmLabMini::LeadsToResults() const
{
    return MiniOption().toInt() == moResults || !TZVLabSettings::Load().miniToOrder;
}

void TfrmLabMini::Activate()
{
    OpenFrame(mcOverView, vsNone, DataRowID(-1), LeadsToResults() ? TZVLabData::results : "");
}

void TfrmLabMini::NewDataRow()
{
    OpenFrame(mcNew, vsNew, DataRowID(-1), LeadsToResults() ? TZVLabData::results : "");
}

QString TfrmLabMini::GetCaption() const
{
    return LeadsToResults() ? tr("lab result") : tr("lab order");
}

QList<MiniGroup> TfrmLabMini::Load(int limit)
{
    switch (MiniOption().toInt()) {
    case moEvents: return {LoadRecentEvents(limit)};
    case moResults: return {LoadRecentResults(limit)};
    default: return {};
    }
}

MiniGroup TfrmLabMini::LoadRecentEvents(int limit)
{
    setWindowTitle(tr("Lab recent events"));
    MiniGroup group = DateMarkAndText();
    for (Recordset row = Module().OfPatient(&ILab::GetRecentLabEvents, limit); !row.Eof(); row.Next()) {
        const QString what = row.Int("IsResult") ? tr("Result from ") : tr("Order to ");
        group.rows << QStringList{DateToDisplayString(false, row.Date("DataDate")), {},
                                  what + ' ' + JoinFilled({row.Text("AddressName"), row.Text("Address1")})};
        if (row.Text("Priority") == CoExamCodes::urgent)
            group.Cell(1).image = lpUrgent;
    }
    return group;
}

MiniGroup TfrmLabMini::LoadRecentResults(int limit)
{
    setWindowTitle(tr("Lab results"));
    MiniGroup group = DateMarkAndText();
    for (Recordset row = Module().OfPatient(&ILab::GetRecentLabResults, limit); !row.Eof(); row.Next()) {
        const QString text = JoinFilled({row.Text("Analysis"), UntoldSample(row.Text("Analysis"), row.Text("Specimen"), row.Text("Location"), row.Text("Unit")),
                                         row.Text("Result"), row.Text("Unit"), CoEdifactCodes::TextOf(row.Text("Changes"))}, " ");
        const bool isPathological = row.Bool("Pathological");
        group.rows << QStringList{DateToDisplayString(false, row.Date("SampleTime")), {}, isPathological ? '*' + text : text};
        if (!row.IsNull("ResultExtID"))
            group.Cell(1).image = lpExternalResult;
        if (isPathological)
            group.Cell(2).font.color = Look().warning;
    }
    return group;
}

TfrmLabWatch::TfrmLabWatch(QWidget *parent) : GridMini(parent, tr("Lab tracking"))
{
    ReloadAlsoOn(amDataRowSigned);
}

void TfrmLabWatch::LoadData()
{
    SetMessageFlags(hfAnyParty);                        // the lab's rows of every casebook
    GridMini::LoadData();
}

QList<MiniGroup> TfrmLabWatch::Load(int)
{
    const TZVFrameData &session = *FrameData();
    struct Count {
        int all = 0, own = 0;
        void Add(const Recordset &row) { ++all, own += row.Get<UserID>("UserID") == FrameData()->user.userID; }
        QString Own() const { return own ? QString("(%1)").arg(own) : QString(); }
    } today, unattested, unanswered, partly;
    // The list that a click opens: what nobody has signed stands there whatever its day.
    for (Recordset row = Ask(&ILab::GetResultWatchList, session.unitID, Today(), Today()); !row.Eof(); row.Next()) {
        if (row.Date("DataDate").Day() == Today())
            today.Add(row);
        if (row.IsNull("SignedBy"))
            unattested.Add(row);
    }
    for (Recordset row = Ask(&ILab::GetUnitOpenOrders, session.unitID, labEndStatuses); !row.Eof(); row.Next()) {
        unanswered.Add(row);
        if (!row.IsNull("ResultStatus"))
            partly.Add(row);
    }
    MiniGroup group{.widths = {200, 40, 40}};
    group.rows << QStringList{tr("Results today:"), QString::number(today.all), today.Own()};
    group.rows << QStringList{"    " + tr("Unattested:"), unattested.all ? QString::number(unattested.all) : QString(), unattested.Own()};
    group.Cell(1).font.color = group.Cell(2).font.color = Look().warning;
    group.rows << QStringList{tr("Orders unanswered:"), QString::number(unanswered.all), unanswered.Own()};
    group.rows << QStringList{"    " + tr("Partly answered:"), QString::number(partly.all)};
    return {group};
}

#include "moc_lab_mini.cpp"
