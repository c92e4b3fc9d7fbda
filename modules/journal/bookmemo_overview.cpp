#include "modules/journal/bookmemo_overview.h"
#include "controls/layout.h"
#include "controls/recordheader.h"

TfrmBookMemoOverView::TfrmBookMemoOverView(QWidget *parent) : RecordOverview(parent, tr("Casebook note"))
{
    helpContext = 5001;
    deleteButtons = mbYes | mbNo;
    SetColumns({DateColumn(tr("Date"), 110), Column<CaseBookMemo>("Title", tr("Headline"), 200, &CaseBookMemo::title).AutoWidth(),
                InitColumn(30), SignColumn(50)});
    Rows->group = [](const CaseBookMemo &note) { return note.draft ? tr("Draft") : tr("Completed"); };
    Rows->headings = {{tr("Draft")}, {tr("Completed")}};
    ShowSlidePanel(ui::column(DateOrder("rdTimeDec", "rdTimeInc")));
}

void TfrmBookMemoOverView::InitFrame()
{
    RecordOverview::InitFrame();
    SetCanPrint(false);
}

// Both headings stand there as soon as there is a note.
void TfrmBookMemoOverView::ShowRows(const RecordRows &rows)
{
    for (RowHeading &heading : Rows->headings)
        heading.always = !rows.IsEmpty();
    RecordOverview::ShowRows(rows);
}

TfrmBookMemoView::TfrmBookMemoView(QWidget *parent) : RecordView(parent, tr("View casebook note"))
{
    helpContext = 5004;
    QAction *const settings = ui::action("btnSettings", tr("Settings..."), "settings");
    ui::AddTool(ToolBar(), nullptr);
    ui::AddTool(ToolBar(), settings);
    on(settings, &QAction::triggered, this, [this] { ShowSettings(); });
}

// Columns and indents may have changed with the fonts.
void TfrmBookMemoView::UpdateRichView(TModuleID)
{
    ShowVersion(frmNotatInfo1->GetVersion());
}

QList<MiniGroup> TfrmBookMemoMini::Load(int limit)
{
    TZVFrameData &session = *GetParty()->GetFrameData();
    MiniGroup group{.widths = {70, 120, 100, 30}};
    for (const CaseBookMemo &note : FromRows<CaseBookMemo>(Module().OfPatient(&ICaseBookMemo::GetLatestCaseBookNotes, limit)))
        group.rows << QStringList{ShownText(note.dataDate.ToQDate()), note.title, session.GetCaseBookName(note.caseBookID), InitialsOf(note.ownedBy)};
    return {group};
}

#include "moc_bookmemo_overview.cpp"
