#include "modules/diagnoses/summary/summary_overview.h"

TfrmSummaryOverView::TfrmSummaryOverView(QWidget *parent) : RecordOverview(parent, tr("Summary"))
{
    using S = Summary;
    helpContext = 10001;
    SetColumns({DateColumn(tr("Date"), 80),
                Column<S>("Owner", tr("Last updated by responsible"), 250, &S::ownedBy,
                          [](const S &s) { return FrameData()->GetUser(s.ownedBy).name; }).ByText(),
                Column<S>("CaseBook", tr("Summary of casebook"), 200, &S::caseBookID,
                          [](const S &s) { return FrameData()->GetCaseBookName(s.caseBookID); }).ByText().AutoWidth(),
                InitColumn(),
                SignColumn(35)});
    Rows->group = [this](const S &summary) { return IsOwn(summary) ? QString() : doubleRegistered; };
    KeepPreViewOpen();
}

void TfrmSummaryOverView::UpdateButtons()
{
    RecordOverview::UpdateButtons();
    if (std::ranges::any_of(Rows->Records(), [this](const Summary &summary) { return IsInCaseBook(summary); }))
        Tool("btnNew")->setEnabled(false);
}

void TfrmSummaryOverView::Print()
{
    if (TreeList->GetCheckedCount())
        RecordOverview::Print();
    else if (const Summary *const summary = Current())
        Module().PrintCard(Module().GetRow(summary->id));
}

// That of the open casebook goes before newer ones of others.
QList<MiniText> TfrmSummaryMini::Load()
{
    std::vector<Summary> summaries = FromRows<Summary>(Module().GetRows());
    std::ranges::stable_partition(summaries, [this](const Summary &summary) { return summary.caseBookID == GetParty()->GetCaseBookID(); });
    QList<MiniText> texts;
    for (const Summary &summary : summaries)
        texts << MiniText{FrameData()->GetCaseBookName(summary.caseBookID), summary.text};
    return texts;
}

// Another unit's summary has its owner there, so what is written on it here could not be saved.
void TfrmSummaryView::UpdateButtons()
{
    RecordView::UpdateButtons();
    if (!static_cast<TZVSummaryData &>(Module()).IsOfUnit(FromRow<Summary>(Module().GetRow(dataRowID))))
        findChild<QAction *>("btnEdit")->setEnabled(false);
}

#include "moc_summary_overview.cpp"
