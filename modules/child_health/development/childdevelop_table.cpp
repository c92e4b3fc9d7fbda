#include "modules/child_health/development/childdevelop_table.h"
#include "controls/recordheader.h"
#include "controls/richtext/richpreview.h"

TfrmChildDevelopTable::TfrmChildDevelopTable(QWidget *parent) : OfModule(parent, tr("Child development")), StrGrid(new ExaminationGrid)
{
    helpContext = 25001;
    order = "ExamType ASC, DataDate ASC";
    Tool("btnAvbryt")->setObjectName("btnClose");
    delete TreeList->parentWidget()->layout()->replaceWidget(TreeList, StrGrid);
    TreeList->hide();
    setFocusProxy(StrGrid);

    TimerNodeChange.setSingleShot(true);
    on(&TimerNodeChange, &QTimer::timeout, this, [this] { UpdatePreView(); });
    on(StrGrid, &QTableWidget::currentCellChanged, this, [this] {
        if (!IsIdle())
            return;
        UpdateButtons();
        TimerNodeChange.start(300);
    });
    on(StrGrid, &ExaminationGrid::Open, this, [this] { Tool("btnView")->trigger(); });        // the same, and it has been read
}

TfrmChildDevelopTable::~TfrmChildDevelopTable()
{
    StrGrid->disconnect(this);
}

void TfrmChildDevelopTable::Notify(int message, TModuleID sender, int value)
{
    if (message == amDataRowNew && sender == GetModuleID())
        saved_ = DataRowID(value);
    OfModule::Notify(message, sender, value);
}

void TfrmChildDevelopTable::ShowRows(const RecordRows &rows)
{
    QList<ExaminationGrid::Block> blocks;
    for (const ChildExamination &examination : Module().Read(rows)) {
        if (!FindAgeStep(examination.examType))
            continue;
        const int sign = examination.signedBy ? SignImage(examination) : -1;
        blocks << ExaminationGrid::Block{examination, {}, IsInCaseBook(examination), sign >= 0 ? ImageModule2().Common_Sign14.Get(sign) : QIcon()};
        // A damaged one is reported, and does not keep the others out of sight.
        guarded(this, [&] { blocks.last().items = ReadItems(examination.Document()); });
    }
    StrGrid->Fill(blocks, std::exchange(saved_, {}), IsChanging());
}

void TfrmChildDevelopTable::UpdatePreView()
{
    if (const ExaminationGrid::Cell *const cell = StrGrid->Current(); cell && IsPreViewOpen())
        Module().FillItemPreview(*PreView, cell->examination, ExaminationGrid::GetCategoryTitle(StrGrid->currentColumn()), cell->item);
    else
        PreView->ClearPreview();
}

void TfrmChildDevelopTable::Print()
{
    RecordRows all = LoadRows();
    all.SetSort(order);
    Module().PrintItems(all, Module().Info().list);
}

void TfrmChildDevelopTable::LoadLocalSettings(TRegItem *settings)
{
    TZVSlideFrame::LoadLocalSettings(settings);
    ZVPreViewSlide1->PreViewButton->SetMiniMized(TZVCustomSettings(settings).ReadBool("TablePreView", true));
}

void TfrmChildDevelopTable::SaveLocalSettings(TRegItem *settings)
{
    TZVSlideFrame::SaveLocalSettings(settings);
    TZVCustomSettings(settings).WriteString("TablePreView", IsPreViewOpen() ? "0" : "-1");
}

void TfrmChildDevelopView::Print()
{
    Module().PrintItems(Module().GetRow(dataRowID, frmNotatInfo1->GetVersion()), Module().Info().card);
}

QList<MiniGroup> TfrmChildDevelopMini::Load(int)
{
    MiniGroup group{.widths = {70, 110}};
    for (const ChildExamination &examination : Module().Read(Module().GetRows()))
        group.rows << QStringList{ShownText(examination.dataDate.ToQDate()), GetExamTypeName(examination.examType)};
    return {group};
}

#include "moc_childdevelop_table.cpp"
