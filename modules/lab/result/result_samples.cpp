#include "modules/lab/result/result_samples.h"
#include "controls/fields/monthcalendar.h"
#include "controls/fields/timepicker.h"
#include "controls/fields/typedfield.h"
#include "controls/richtext/copiedtext.h"
#include "controls/secondclick.h"
#include "frames/imageframe.h"
#include "modules/lab/lab_codes.h"
#include "modules/lab/lab_pages.h"

using namespace ui;

namespace {
enum { tabSample, tabAnalysis, tabText, tabImage };
constexpr std::optional<bool> pathologicalStates[] = {false, true, std::nullopt};       // as cmbPathological has them
}

LabSamplesPage::LabSamplesPage(const LabCatalog &catalog) : catalog_(catalog), cxTlSample(FramedList("cxTlSample"))
{
    cxTlSample->AddColumn(tr("Specimen"), 90).SetAutoWidth(true);
    cxTlSample->AddColumn(tr("Location"), 66);
    cxTlSample->AddColumn(tr("Sample date"), 104);
    cxTlSample->setMinimumWidth(380);
    MakeDetails();
    ConnectDetails();
    auto *const splitter = new QSplitter;
    splitter->setChildrenCollapsible(false);
    splitter->addWidget(cxTlSample);
    splitter->addWidget(pgcSample);
    splitter->setStretchFactor(1, 1);
    setLayout(areas(splitter));
    layout()->setContentsMargins(0, 8, 0, 0);
    setFocusProxy(cxTlSample);
    TypedField::KeepRow(cxTlSample->SubTreeList, pgcSample);
    on(cxTlSample->SubTreeList, &TZVCustomcxTreeList::FocusedNodeChanged, this, [this] { ShowFocused(); });
    ShowFocused();
}

void LabSamplesPage::MakeDetails()
{
    using S = TSampleResultRec;
    using A = TAnaResultRec;
    const auto pickList = [](const char *name) {
        QComboBox *const box = MakeField<QComboBox>(name);
        AllowTyping(box);
        return box;
    };
    const auto timeFields = [](const char *date, const char *time, DateTime S::*member) {
        const TimeFields fields{MakeField<TZVDropDownMonthCalendar>(date), new TZVTimePicker, member};
        fields.time->setObjectName(time);
        fields.time->SetAllowBlank(true);
        NeedDay(fields.date, fields.time);
        return fields;
    };
    cmbSpecimen = pickList("cmbSpecimen");
    cmbLocation = pickList("cmbLocation");
    times_ = {timeFields("ddcSampleDate", "tpSampleTime", &S::sampleTime), timeFields("ddcReportedDate", "tpReportedTime", &S::reportedTime)};
    cmbPathological = MakeField<QComboBox>("cmbPathological");
    cmbPathological->addItems({tr("No"), tr("Yes"), tr("Not stated")});
    cmbAnaStatus = new CodeComboBox("cmbAnaStatus", CoExamCodes::StatusCodes());
    cmbAnaStatus->setSizeAdjustPolicy(QComboBox::AdjustToMinimumContentsLengthWithIcon);
    cmbAnaStatus->setMinimumContentsLength(24);
    const Item text = bindAnalysis_("memResultText", {}, &A::resultText);
    static_cast<QPlainTextEdit *>(text.widget)->setFont(QFontDatabase::systemFont(QFontDatabase::FixedFont));     // as the view shows it
    auto *const image = new QWidget;
    image->setLayout(imagePage_ = areas());

    pgcSample->setObjectName("pgcSample");
    pgcSample->addTab(TabPage(column(bindSample_(cmbSpecimen, tr("Specimen:"), &S::specimen), bindSample_(cmbLocation, tr("Location:"), &S::location),
                                     line(tr("Sample date:"), times_[0].date, times_[0].time), line(tr("Reported:"), times_[1].date, times_[1].time),
                                     bindSample_("memSampleComment", tr("Sample comment:"), &S::groupComment))), tr("Sample"));
    pgcSample->addTab(TabPage(column(row(bindAnalysis_("lblAnaName", tr("Analysis:"), &A::analysis), bindAnalysis_("lblExternalCode", tr("Code:"), &A::externalCode)),
                                     bindAnalysis_("edtResult", tr("Result:"), &A::result, Wide::LongChoice),
                                     bindAnalysis_("edtUnit", tr("Unit:"), &A::unit, Wide::LongChoice),
                                     bindAnalysis_("edtRange", tr("Range:"), &A::range, Wide::LongChoice), line(tr("Pathological:"), cmbPathological),
                                     line(tr("Status:"), cmbAnaStatus), bindAnalysis_("memAnaComment", tr("Comment:"), &A::analysisComment))), tr("Analysis"));
    pgcSample->addTab(TabPage(column(text)), tr("Text"));
    pgcSample->addTab(image, tr("Image - scan"));
    for (QPlainTextEdit *const memo : pgcSample->findChildren<QPlainTextEdit *>()) {
        memo->setMinimumHeight(2 * 24);
        memo->setMaximumHeight(2000);   // a page for picking keeps low those that have no limit
    }
}

void LabSamplesPage::ConnectDetails()
{
    const auto toSample = [this](std::function<void(TSampleResultRec &)> write) {
        return [this, write] {
            if (!showing_ && FocusedSample())
                write(*FocusedSample()), Changed();
        };
    };
    const auto toAnalysis = [this](std::function<void(TAnaResultRec &)> write) {
        return [this, write] {
            if (!showing_ && FocusedAnalysis())
                write(*FocusedAnalysis()), Changed();
        };
    };
    bindSample_.OnChanged(this, toSample([this](TSampleResultRec &sample) {
        bindSample_.Read(sample);
        sample.location = sample.location.trimmed();    // the entry for none is a blank
    }));
    for (const TimeFields &fields : times_) {
        const auto write = toSample([fields](TSampleResultRec &sample) {
            sample.*fields.member = DateTime(FieldValue(fields.date, QMetaType::fromType<QDate>()).toDate(), fields.time->GetTime());
        });
        on(fields.date, &QLineEdit::textChanged, this, write);
        on(fields.time, &TZVTimePicker::Change, this, write);
    }
    bindAnalysis_.OnChanged(this, toAnalysis([this](TAnaResultRec &analysis) { bindAnalysis_.Read(analysis); }));
    on(cmbPathological, &QComboBox::currentIndexChanged, this,
       toAnalysis([this](TAnaResultRec &analysis) { analysis.pathological = pathologicalStates[cmbPathological->currentIndex()]; }));
    on(cmbAnaStatus, &QComboBox::currentIndexChanged, this, toAnalysis([this](TAnaResultRec &analysis) { analysis.status = cmbAnaStatus->GetCode(); }));
    on(pgcSample, &QTabWidget::currentChanged, this, [this] {
        if (!showing_)
            ShowImage();
    });
}

void LabSamplesPage::ApplySizes(const RecordRows &result)
{
    bindSample_.ApplySizes(result.children[lcSamples]);
    bindAnalysis_.ApplySizes(result.children[lcValues]);
}

void LabSamplesPage::Show(std::vector<TSampleResultRec> samples)
{
    samples_ = std::move(samples);
    FillTree(0);
}

// The data of a node is its place among the samples, or among the analyses of its sample.
void LabSamplesPage::FillTree(int focus)
{
    {
        const QScopedValueRollback showing(showing_, true);
        const UpdateLock lock(cxTlSample);
        cxTlSample->Clear();
        for (int place = 0; place < int(samples_.size()); ++place) {
            TZVTreeListRow *const sample = cxTlSample->AddRow(0, true);
            sample->SetData(place);
            sample->GetFont().bold = true;
            ShowRow(*sample);
            for (int below = 0; below < int(samples_[place].analyses.size()); ++below) {
                TZVTreeListRow *const analysis = sample->AddChild();
                analysis->SetData(below);
                ShowRow(*analysis);
            }
        }
        cxTlSample->SetSelectedRow(focus);
    }
    ShowFocused();
}

void LabSamplesPage::ShowRow(TZVTreeListRow &row)
{
    const TSampleResultRec &sample = samples_[(row.GetParent() ? *row.GetParent() : row).GetData()];
    const TAnaResultRec *const analysis = row.GetParent() ? &sample.analyses[row.GetData()] : nullptr;
    const QStringList texts = analysis ? QStringList{analysis->analysis, analysis->result, analysis->unit}
                                       : QStringList{sample.specimen, sample.location, FormatSampleTime(sample.sampleTime)};
    for (int column = 0; column < texts.size(); ++column)
        row.GetCell(column)->SetText(texts[column]);
}

TSampleResultRec *LabSamplesPage::FocusedSample()
{
    const TZVTreeListRow *const row = cxTlSample->GetFocusedRow();
    return row ? &samples_[(row->GetParent() ? row->GetParent() : row)->GetData()] : nullptr;
}

TAnaResultRec *LabSamplesPage::FocusedAnalysis()
{
    const TZVTreeListRow *const row = cxTlSample->GetFocusedRow();
    return row && row->GetParent() ? &FocusedSample()->analyses[row->GetData()] : nullptr;
}

void LabSamplesPage::Changed()
{
    for (TZVTreeListRow *row = cxTlSample->GetFocusedRow(); row; row = row->GetParent())
        ShowRow(*row);
    emit Modified();
}

void LabSamplesPage::ShowFocused()
{
    if (showing_)
        return;
    const QScopedValueRollback showing(showing_, true);
    const TSampleResultRec noSample, &sample = FocusedSample() ? *FocusedSample() : noSample;
    const TAnaResultRec noAnalysis, &analysis = FocusedAnalysis() ? *FocusedAnalysis() : noAnalysis;
    cmbSpecimen->clear();
    cmbSpecimen->addItem(sample.specimen);
    cmbLocation->clear();
    cmbLocation->addItems(QStringList{""} + catalog_.locations);
    bindSample_.Show(sample);
    for (const TimeFields &fields : times_) {
        const DateTime moment = sample.*fields.member;
        fields.date->SetDate(moment.Day());
        fields.time->SetTime(moment == moment.Day() ? QTime() : moment.ToQTime());
    }
    bindAnalysis_.Show(analysis);
    cmbPathological->setCurrentIndex(int(std::ranges::find(pathologicalStates, analysis.pathological) - pathologicalStates));
    cmbAnaStatus->SetCode(analysis.status);

    const int page = FocusedAnalysis() ? std::max<int>(tabAnalysis, pgcSample->currentIndex()) : tabSample;
    for (const int tab : {tabImage, tabText, tabAnalysis})
        pgcSample->setTabVisible(tab, FocusedAnalysis());
    pgcSample->setCurrentIndex(page);
    pgcSample->setEnabled(FocusedSample());
    ShowImage();
}

// Stored bytes stay as they are until the frame tells of a change: coded anew, an image loses a little each time.
void LabSamplesPage::ShowImage()
{
    delete std::exchange(image_, nullptr);
    if (const TAnaResultRec *const analysis = FocusedAnalysis(); analysis && pgcSample->currentIndex() == tabImage) {
        imagePage_->addWidget(image_ = new TZVImgFrame);
        image_->ShowLabSource();
        image_->edtAttaName->hide();
        image_->cmbImgType->setEnabled(analysis->resultImage.isEmpty());
        if (analysis->resultImage.isEmpty())
            image_->SetImageMode(imScanDocument);
        else
            image_->LoadImage(analysis->resultImage);
        on(image_, &TZVImgFrame::Modified, this, [this] {
            FocusedAnalysis()->resultImage = image_->SaveImageToStream();
            emit Modified();
            emit ShownChanged();
        });
    }
    emit ShownChanged();
}

bool LabSamplesPage::ShowsImage()
{
    return image_ && FocusedAnalysis() && !FocusedAnalysis()->resultImage.isEmpty();
}

void LabSamplesPage::DeleteImage()
{
    FocusedAnalysis()->resultImage.clear();
    ShowImage();
    emit Modified();
}

void LabSamplesPage::ShowPanes(bool structure, bool details)
{
    cxTlSample->setVisible(structure);
    pgcSample->setVisible(details);
}

void LabSamplesPage::Add(const TAnaCataRec &offered, DateTime day)
{
    const TSampleResultRec *const chosen = FocusedSample();
    const DateTime taken = chosen ? chosen->sampleTime : day;
    auto sample = samples_.begin() + (chosen ? SampleFor(samples_, int(chosen - samples_.data()), offered.specimen) : int(samples_.size()));
    if (sample == samples_.end())
        sample = samples_.insert(sample, {.specimen = offered.specimen, .sampleTime = taken});
    sample->analyses.push_back({.analysis = offered.analysis, .unit = offered.unit, .externalCode = offered.externalCode});
    int rows = 0;
    for (auto before = samples_.begin(); before <= sample; ++before)
        rows += 1 + int(before->analyses.size());
    FillTree(rows - 1);
    emit Modified();
}

void LabSamplesPage::Remove()
{
    const TZVTreeListRow *row = cxTlSample->GetFocusedRow();
    if (!row)
        return;
    if (row->GetParent() && row->GetParent()->GetChildCount() == 1)
        row = row->GetParent();
    if (row->GetParent() && !TypedField::Check(pgcSample))          // its sample stays, with what was typed
        return;
    if (row->GetParent())
        FocusedSample()->analyses.erase(FocusedSample()->analyses.begin() + row->GetData());
    else
        samples_.erase(samples_.begin() + row->GetData());
    SecondClickGuard::CommandDone();
    FillTree(std::max(0, row->GetIndex() - 1));
    emit Modified();
}

#include "moc_result_samples.cpp"
