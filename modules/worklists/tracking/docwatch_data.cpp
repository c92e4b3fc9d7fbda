#include "modules/worklists/tracking/docwatch_data.h"
#include "core/session/ask.h"
#include "frames/docwatch.h"
#include "modules/worklists/tracking/docwatch_overview.h"

TZVDocWatchData::TZVDocWatchData(QObject *container)
    : WorkListModule(container, module, {tr("Document tracking"), "tracking", "act0BViewDocWatch", tr("Document"), tr("Document tracking overview")})
{
}

QWidget *TZVDocWatchData::CreateFrame(QWidget *parent, const TZVOpenModuleCommand &command, QObject *)
{
    switch (command.GetFrameKind()) {
    case mcMini: return new TfrmDocWatchMini(parent);
    case mcOverView: return new TfrmDocWatchOverView(parent);
    default: return nullptr;
    }
}

void TZVDocWatchData::GetMiniOptions(int, TMiniInfo &info)
{
    info.options = {"Watch;" + tr("Watch"), "Status;" + tr("per Status")};
}

TfrmDocWatchMini::TfrmDocWatchMini(QWidget *parent) : GridMini(parent, tr("Document tracking"))
{
    SetMessageFlags(hfCaseBookRows | hfOthersSigned);
    ReloadAlsoOn(amDataRowSigned);
    Events().OnNotifyCode = [this](TModuleID, int code) {
        if (code == ncDocWatchChanged)
            ShowSoon();
    };
}

void TfrmDocWatchMini::LoadData()
{
    if (MiniOption() == "Status")
        setWindowTitle(tr("Document tracking") + ", " + tr("per status"));
    else
        SetMiniOption("Watch");
    GridMini::LoadData();
}

void TfrmDocWatchMini::Activate()
{
    TZVParamList view;
    view.SetValue(MiniOption(), "True");
    OpenFrame(mcOverView, vsNone, DataRowID(-1), view.GetText());
}

void TfrmDocWatchMini::Notify(int message, TModuleID sender, int value)
{
    if (message == amDataRowsChanged || sender == miDocument || sender == miDocWatch)
        GridMini::Notify(message, sender, value);
}

MiniGroup TfrmDocWatchMini::TrackingCounts()
{
    Recordset tracked = Ask(&IDocWatch::GetTrackingCounts, FrameData()->unitID), toSign = Ask(&IDocWatch::GetSignCounts);
    MiniGroup group{.widths = {80, 70, 60, 70}, .rows = {{{}, tr("To track"), tr("Due"), tr("To sign")}}, .alignments = {0, 2, 2, 2}};
    group.SetFont({.bold = true});
    for (const auto &[direction, caption] : {std::pair{"I", tr("Incoming")}, {"O", tr("Outgoing")}, {"N", tr("Other")}}) {
        const auto count = [&](Recordset &counts, const char *field) {
            return counts.Locate("Direction", direction) && counts.Int(field) > 0 ? counts.Text(field) : QString();
        };
        group.rows << QStringList{caption, count(tracked, "WatchFromCount"), count(tracked, "DoneBeforeCount"), count(toSign, "SignCount")};
        group.Cell(0).font.bold = true;
        group.Cell(2).font = {.color = OverdueColor(), .bold = true};
    }
    return group;
}

MiniGroup TfrmDocWatchMini::StatusCounts()
{
    Recordset counts = Ask(&IDocWatch::GetStatusCounts, FrameData()->unitID);
    MiniGroup group{.widths = {90, 100, 40, 40}, .alignments = {0, 0, 2, 2}};
    QString above;
    for (const auto &[type, caption] : {std::pair{dsToEvaluate, tr("to evaluate:")}, {dsToConfirm, tr("to confirm:")}, {dsToAnswer, tr("to answer:")},
                                        {dsNotAnswered, tr("unanswered:")}, {dsNotConfirmed, tr("unconfirmed:")}}) {
        if (!counts.Locate("RowType", int(type)) || counts.Int("AllCount") <= 0)
            continue;
        const QString direction = type <= dsToAnswer ? tr("Incoming:") : tr("Outgoing:");
        group.rows << QStringList{std::exchange(above, direction) == direction ? QString() : direction, caption, counts.Text("AllCount"),
                                  counts.Int("MyCount") > 0 ? '(' + counts.Text("MyCount") + ')' : QString()};
    }
    return group;
}

#include "moc_docwatch_data.cpp"
