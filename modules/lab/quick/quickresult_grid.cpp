#include "modules/lab/quick/quickresult_grid.h"
#include "controls/fields/termeditors.h"
#include "controls/fields/timepicker.h"
#include "controls/lists/datecells.h"
#include "core/base/dates.h"
#include "modules/lab/lab_pages.h"

namespace {
// The two kinds of row share the columns.
enum { colSpecimen, colSampleDate, colSampleTime, colLocation, colReported };
enum { colAnalysis, colResult, colUnit = 3, colRange, colPathological, colComment };

// Each row holds its record; that of a sample is without the analyses.
TSampleResultRec SampleOf(const TZVTreeListRow *row)
{
    return std::any_cast<TSampleResultRec>(row->GetObject());
}

TAnaResultRec AnalysisOf(const TZVTreeListRow *row)
{
    return std::any_cast<TAnaResultRec>(row->GetObject());
}

bool IsSample(const TZVTreeListRow *row)
{
    return !row->GetParent();
}

QStringList PathologicalMarks()
{
    return {"", "*", QuickResultGrid::tr("N/S")};
}

void SetTexts(TZVTreeListRow *row, const QStringList &texts)
{
    for (int column = 0; column < texts.size(); ++column)
        row->GetCell(column)->SetText(texts[column]);
}

void ShowAnalysis(TZVTreeListRow *row, const TAnaResultRec &one)
{
    row->SetObject(one);
    SetTexts(row, {one.analysis, one.result, {}, one.unit, one.range, PathologicalMarks()[one.pathological ? *one.pathological : 2], one.analysisComment});
    row->GetFont().color = one.IsPathological() ? Look().warning : QColor();
}
}

QuickResultGrid::QuickResultGrid(const LabCatalog &catalog) : catalog_(catalog)
{
    setObjectName("AdvStringGrid1");
    SetOptions(tgoKeepOpen);
    SubTreeList->setFrameShape(QFrame::StyledPanel);
    SubTreeList->SetSortByHeader(false);
    for (const int width : {150, 96, 56, 76, 88, 36, 60})
        AddColumn({}, width).SetInput(CellInput::Text);
    GetColumn(colPathological)->SetAlignment(2);
    GetColumn(colComment)->SetAutoWidth(true);
    ShowCaptions();
    OnCanEdit = [this](const TZVTreeListRow *row, int column, CellInput &input) { return CanEditCell(row, column, input); };
    on(this, &TZVTreeList::CellEdited, this, [this](TZVTreeListRow *row, int column, const QString &before) {
        IsSample(row) ? TakeSampleCell(row, column, before) : TakeAnalysisCell(row, column);
    });
    on(SubTreeList, &TZVCustomcxTreeList::FocusedNodeChanged, this, [this] { ShowCaptions(); });
    // Values are typed one below the other. The rows of the samples between them have dates and places in these columns.
    const auto goOn = [this](int step) {
        const int column = SubTreeList->currentIndex().column();
        if (!GetFocusedRow() || IsSample(GetFocusedRow()) || column == colAnalysis || column == colComment)
            return false;
        int place = GetSelectedRow() + step;
        while (GetRow(place) && IsSample(GetRow(place)))
            place += step;
        if (!GetRow(place))
            return false;
        SetSelectedRow(place);
        SubTreeList->setCurrentIndex(SubTreeList->currentIndex().siblingAtColumn(column));
        return true;
    };
    on(SubTreeList->itemDelegate(), &QAbstractItemDelegate::closeEditor, this, [=, this](QWidget *editor, QAbstractItemDelegate::EndEditHint hint) {
        if (hint != QAbstractItemDelegate::SubmitModelCache)                // by Enter
            return;
        const QModelIndex cell = SubTreeList->currentIndex();
        if (qobject_cast<QLineEdit *>(editor))
            goOn(1);
        else if (cell.column() == colAnalysis && !IsSample(GetFocusedRow()))
            SubTreeList->setCurrentIndex(cell.siblingAtColumn(colResult));  // its value is typed next
    });
    on(SubTreeList, &TZVCustomcxTreeList::KeyDown, this, [=, this](QKeyEvent *key) {
        const bool goesDown = QList<int>{Qt::Key_Down, Qt::Key_Return, Qt::Key_Enter}.contains(key->key());
        if ((goesDown || key->key() == Qt::Key_Up) && !(key->modifiers() & (Qt::AltModifier | Qt::ControlModifier)))
            return key->setAccepted(goOn(goesDown ? 1 : -1));
        if (key->modifiers() != Qt::AltModifier || (key->key() != Qt::Key_Left && key->key() != Qt::Key_Right))
            return;
        key->accept();
        SubTreeList->setExpanded(SubTreeList->currentIndex().siblingAtColumn(0), key->key() == Qt::Key_Right);
    });
}

void QuickResultGrid::ShowCatalog(bool hasCatalog)
{
    hasCatalog_ = hasCatalog;
    names_.clear();
    for (const TAnaCataRec &one : catalog_.analyses)
        names_ << one.analysis;
}

void QuickResultGrid::ShowCaptions()
{
    const QStringList captions = !GetFocusedRow() || IsSample(GetFocusedRow())
        ? QStringList{tr("Specimen"), tr("Sample Date"), tr("Time"), tr("Location"), tr("Reported Date"), {}, tr("Comment")}
        : QStringList{tr("Analysis"), tr("Result"), {}, tr("Unit"), tr("Range"), tr("Pat."), tr("Comment")};
    for (int column = 0; column < captions.size(); ++column)
        GetColumn(column)->SetCaption(captions[column]);
    FitColumns();
}

bool QuickResultGrid::CanEditCell(const TZVTreeListRow *row, int column, CellInput &input) const
{
    if (column == colComment) {
        input = CellInput::Memo;
    } else if (IsSample(row) && (column == colSpecimen || column == colLocation)) {
        if (hasCatalog_)
            input = CellInput::OneOf(QStringList{""} + (column == colSpecimen ? catalog_.specimens : catalog_.locations), true);
        input.maxLength = 50;
    } else if (IsSample(row)) {
        input = column == colSampleTime ? CellInput::Time : CellInput::Date;
        return column != colPathological;
    } else if (column == colAnalysis) {
        input = CellInput::OneOf(names_);
        return hasCatalog_;
    } else if (column == colPathological) {
        input = CellInput::OneOf({tr("No"), tr("Yes"), tr("Not stated")});
        input.marks = PathologicalMarks();
    }
    return IsSample(row) || column != colSampleTime;
}

// What cannot be read stays in its cell, for Check to find.
void QuickResultGrid::TakeSampleCell(TZVTreeListRow *row, int column, const QString &before)
{
    TSampleResultRec sample = SampleOf(row);
    const QString text = row->GetText(column);
    DateTime day;
    QTime time;
    switch (column) {
    case colSpecimen: sample.specimen = text; break;
    case colLocation: sample.location = text; break;
    case colComment: sample.groupComment = text; break;
    case colReported: sample.reportedTime = TryParseDate(text, day) ? day : EmptyDate; break;
    default:
        if (column == colSampleDate && text.trimmed().isEmpty())
            row->GetCell(column)->SetText(before);      // a sample that has a day keeps one
        if (TZVTimePicker::TryReadTyped(row->GetText(colSampleTime), time))
            row->GetCell(colSampleTime)->SetText(time == QTime(0, 0) ? QString() : TimeToShortString(DateTime(Today().ToQDate(), time)));
        else
            time = QTime(0, 0);
        sample.sampleTime = TryParseDate(row->GetText(colSampleDate), day) ? DateTime(day.ToQDate(), time) : EmptyDate;
    }
    row->SetObject(sample);
}

void QuickResultGrid::TakeAnalysisCell(TZVTreeListRow *row, int column)
{
    TAnaResultRec one = AnalysisOf(row);
    const QString text = row->GetText(column);
    switch (column) {
    case colResult: one.result = text; break;
    case colUnit: one.unit = text; break;
    case colRange: one.range = text; break;
    case colComment: one.analysisComment = text; break;
    case colPathological: one.pathological = text == PathologicalMarks()[2] ? std::nullopt : std::optional(!text.isEmpty()); break;
    default:
        // A unit that the catalogue gave to the analysis picked before does not pass to this one; a typed one stays.
        const TAnaCataRec *const before = catalog_.Find(one.analysis), *const offered = catalog_.Find(text);
        one.analysis = text;
        one.externalCode = offered ? offered->externalCode : QString();
        if (before && one.unit == before->unit) {
            one.unit.clear();
            one.unitTaken = false;
        }
        if (offered && one.unit.isEmpty() && !one.unitTaken) {
            one.unit = offered->unit;
            one.unitTaken = true;
        }
    }
    ShowAnalysis(row, one);
}

TZVTreeListRow *QuickResultGrid::AppendSample(const TSampleResultRec &sample)
{
    TZVTreeListRow *const row = AddRow(0, true);
    TSampleResultRec alone = sample;
    alone.analyses.clear();
    row->SetObject(alone);
    row->GetFont().bold = true;
    const DateTime taken = sample.sampleTime;
    SetTexts(row, {sample.specimen, DateToDisplayString(false, taken), taken == taken.Day() ? QString() : TimeToShortString(taken), sample.location,
                   DateToDisplayString(false, sample.reportedTime), {}, sample.groupComment});
    for (const TAnaResultRec &one : sample.analyses)
        AppendAnalysis(row, one);
    return row;
}

TZVTreeListRow *QuickResultGrid::AppendAnalysis(TZVTreeListRow *sample, const TAnaResultRec &analysis)
{
    TZVTreeListRow *const row = sample->AddChild();
    ShowAnalysis(row, analysis);
    return row;
}

void QuickResultGrid::GoTo(TZVTreeListRow *row)
{
    FullExpand();
    if (row)
        SetSelectedRow(row->GetIndex());
    ShowCaptions();
}

void QuickResultGrid::Show(const std::vector<TSampleResultRec> &samples)
{
    CancelCell();
    Clear();
    for (const TSampleResultRec &sample : samples)
        AppendSample(sample);
    GoTo(GetRow(0));
}

std::vector<TSampleResultRec> QuickResultGrid::Read() const
{
    std::vector<TSampleResultRec> samples;
    for (const TZVTreeListRow *row = GetRow(0); row; row = row->GetNext())
        IsSample(row) ? samples.push_back(SampleOf(row)) : samples.back().analyses.push_back(AnalysisOf(row));
    return samples;
}

void QuickResultGrid::AddSample(DateTime day)
{
    CommitCell();
    GoTo(AppendAnalysis(AppendSample({.sampleTime = day}), {}));
}

void QuickResultGrid::AddAnalysis(DateTime day)
{
    CommitCell();
    TZVTreeListRow *const row = GetFocusedRow();
    row ? GoTo(AppendAnalysis(IsSample(row) ? row : row->GetParent(), {})) : AddSample(day);
}

void QuickResultGrid::AddFromCatalog(const std::vector<TAnaCataRec> &offered, DateTime day)
{
    CommitCell();
    if (offered.empty())
        return;
    if (!GetFocusedRow())
        AddSample(day);
    TZVTreeListRow *const chosen = IsSample(GetFocusedRow()) ? GetFocusedRow() : GetFocusedRow()->GetParent();
    TZVTreeListRow *first = nullptr;
    for (const TAnaCataRec &one : offered) {
        std::vector<TZVTreeListRow *> samples;
        for (TZVTreeListRow *row = GetRow(0); row; row = row->GetNext())
            if (IsSample(row))
                samples.push_back(row);
        const int place = SampleFor(Read(), int(std::ranges::find(samples, chosen) - samples.begin()), one.specimen);
        const bool isNew = place == int(samples.size());
        TZVTreeListRow *const sample = isNew ? AppendSample({.sampleTime = SampleOf(chosen).sampleTime}) : samples[place];
        if (isNew)
            for (const int column : {colSampleDate, colSampleTime})
                sample->GetCell(column)->SetText(chosen->GetText(column));          // also a slip, for Check to find
        for (int below = sample->GetChildCount(); below-- > 0;)
            if (AnalysisOf(sample->GetChild(below)).IsBlank())
                DeleteRow(sample->GetChild(below)->GetIndex());
        sample->GetCell(colSpecimen)->SetText(one.specimen);
        TakeSampleCell(sample, colSpecimen, {});
        TZVTreeListRow *const added = AppendAnalysis(sample, {.analysis = one.analysis, .unit = one.unit, .externalCode = one.externalCode});
        first = first ? first : added;
    }
    GoTo(first);
    SubTreeList->setCurrentIndex(SubTreeList->currentIndex().siblingAtColumn(colResult));       // the values are typed next
    emit Modified();
}

void QuickResultGrid::DeleteCurrent()
{
    CommitCell();
    const TZVTreeListRow *const row = GetFocusedRow();
    if (!row || (IsSample(row) && MessageDlgCaption(tr("Delete"), tr("Do you want to delete the sample and all its analysis"), mtConfirmation,
                                                    mbYes | mbNo, {}, mbNo) != mrYes))
        return;
    const int place = row->GetIndex();
    DeleteRow(place);
    GoTo(GetRow(std::max(0, place - 1)));
    emit Modified();
}

bool QuickResultGrid::HasAnalyses() const
{
    const TZVTreeListRow *const second = GetRow(1);
    return GetRowCount() > 2 || (second && (IsSample(second) || !AnalysisOf(second).IsBlank()));
}

void QuickResultGrid::CleanUp()
{
    CommitCell();
    for (int place = GetRowCount(); place-- > 0;)
        if (const TZVTreeListRow *const row = GetRow(place);
            IsSample(row) ? !row->GetChildCount() && row->GetText(colComment).trimmed().isEmpty() : AnalysisOf(row).IsBlank())
            DeleteRow(place);
    GoTo(GetFocusedRow() ? nullptr : GetRow(0));
}

bool QuickResultGrid::Check()
{
    TZVTreeListRow *nameless = nullptr;
    bool hasAny = false;
    for (TZVTreeListRow *row = GetRow(0); row; row = row->GetNext()) {
        if (!IsSample(row)) {
            hasAny = true;
            if (!nameless && row->GetText(colAnalysis).trimmed().isEmpty())
                nameless = row;
            continue;
        }
        if (!CheckDateCell(*this, row, colSampleDate) || !CheckDateCell(*this, row, colReported))
            return false;
        if (QTime time; !row->GetText(colSampleTime).trimmed().isEmpty() && !TZVTimePicker::TryReadTyped(row->GetText(colSampleTime), time)) {
            MessageDlgDefault(tr("'%1' is not a valid time").arg(row->GetText(colSampleTime)), mtError, mbOK);
            return EditCell(row, colSampleTime), false;
        }
    }
    if (hasAny && !nameless)
        return true;
    MessageDlgDefault(tr("Analysis required"), mtInformation, mbOK);
    EditCell(nameless, colAnalysis);
    return false;
}

TZVFormAnaGroups::TZVFormAnaGroups(QWidget *owner) : TZVStoredPosForm(owner, "ZVFormAnaGroups"), twAnaGroups(FramedList("twAnaGroups"))
{
    setWindowTitle(tr("Groups"));
    helpContext = HelpContext(4010);
    setLayout(ui::column(twAnaGroups, ButtonRow()));
    resize(340, 380);
    on(twAnaGroups->SubTreeList, &TZVCustomcxTreeList::DblClick, OKButton(), &QPushButton::click);
    OnKeys(twAnaGroups, {Qt::Key_Return, Qt::Key_Enter}, [this] { OKButton()->click(); });
    for (const auto folded : {&TZVCustomcxTreeList::Expanded, &TZVCustomcxTreeList::Collapsed})
        on(twAnaGroups->SubTreeList, folded, this, [this](TZVTreeListRow *row) { twAnaGroups->SetSelectedRow(row->GetIndex()); });
}

#include "moc_quickresult_grid.cpp"
