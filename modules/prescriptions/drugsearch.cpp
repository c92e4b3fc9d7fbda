#include "modules/prescriptions/drugsearch.h"
#include "controls/imagelists.h"
#include "controls/layout.h"
#include "controls/lists/fillanew.h"
#include "controls/lists/onpicked.h"
#include "controls/previewslide.h"
#include "controls/richtext/richpreview.h"
#include "core/session/framedata.h"
#include "frames/atcpicker.h"
#include "modules/prescriptions/common.h"

using namespace ui;
using Grid = TZVCustomcxTreeList;

DrugSearch::DrugSearch(const Names &names, const QString &sameAtcCaption, int shortestSearch)
    : SearchText(MakeField<QLineEdit>(names.text)), btnSearch(button(names.search, tr("Search"))), btnAtc(button(names.atc, tr("ATC..."))),
      btnSameAtc(button(names.sameAtc, sameAtcCaption)), cxTreeList(new TZVTreeList), RichViewSearch(new TfrmPreViewRich),
      shortestSearch_(shortestSearch), PreViewSlideSearch(MakeStrip(names.strip, RichViewSearch))
{
    setObjectName("PageControl1");
    setDocumentMode(true);
    setTabBarAutoHide(true);
    cxTreeList->setObjectName("cxTreeList");
    cxTreeList->SubTreeList->SetIncSearch(0);           // or Enter would take the former drug when another name was typed
    cxTreeList->SubTreeList->setUniformRowHeights(false);           // "50 microgram/100 microgram" and "50 microgram/250 microgram"
    btnSearch->setEnabled(false);
    TimerNodeChange.setSingleShot(true);
    TimerNodeChange.setInterval(500);
    on(&TimerNodeChange, &QTimer::timeout, this, [this] {
        if (ShowsTemplates())
            ShowTemplatePreview();
        else if (cxTreeList->GetFocusedRow())
            ShowPreview();
    });
    on(SearchText, &QLineEdit::textChanged, this, [this](const QString &text) {
        btnSearch->setEnabled(text.trimmed().size() >= shortestSearch_);
        Fill([] {});                                    // or "Prescribe" would take the former drug
    });
    on(SearchText, &QLineEdit::returnPressed, btnSearch, &QPushButton::click);
    on(btnSearch, &QPushButton::clicked, this, &DrugSearch::Search);
    on(btnAtc, &QPushButton::clicked, this, [this] {
        TfrmATC dialog(SearchText);
        dialog.SetSession(FrameData()->ticket);
        dialog.SetServerName(FrameData()->host);
        if (dialog.ShowModal() == mrOk)
            SearchText->setText(dialog.GetATCCode());
    });
    on(btnSameAtc, &QPushButton::clicked, this, [this] {
        if (const QString code = cxTreeList->GetFocusedRow() ? FocusedAtcCode() : QString(); !code.isEmpty()) {
            SearchText->setText(code);
            Search();
        }
    });
    on(cxTreeList->SubTreeList, &Grid::FocusedNodeChanged, this, [this] { FocusMoved(); });
    OnPicked(cxTreeList, this, [this] { Prescribe(); });
}

TZVPreViewSlide *DrugSearch::MakeStrip(const char *name, TfrmPreViewRich *preview)
{
    preview->Head->hide();
    auto *const strip = new TZVPreViewSlide(ScrollPreview(preview));
    strip->setObjectName(name);
    strip->SetAutoHeight(35, 80);
    on(strip, &TZVPreViewSlide::ChangeState, this, [this] { FocusMoved(); });
    return strip;
}

void DrugSearch::AddSearchPage(const QString &caption, QLayout *fields)
{
    auto *const top = new QWidget, *const page = new QWidget;
    top->setLayout(fields);
    top->setSizePolicy(QSizePolicy::Preferred, QSizePolicy::Fixed);
    page->setLayout(areas(top, cxTreeList, PreViewSlideSearch));
    addTab(page, caption);
}

void DrugSearch::AddTemplatePage(TemplatePicker *picker)
{
    templates = picker;
    picker->cxTreeListTemplate->AddColumn(tr("ATC Code"), 76);
    PreViewSlideTemplate = MakeStrip("PreViewSlideTemplate", RichViewTemplate = new TfrmPreViewRich);
    auto *const page = new QWidget;
    page->setLayout(areas(picker, PreViewSlideTemplate));
    addTab(page, tr("Drug templates"));
    on(picker, &TemplatePicker::FocusMoved, this, [this] { FocusMoved(); });
    on(picker, &TemplatePicker::Chosen, this, &DrugSearch::Prescribe);
    on(this, &QTabWidget::currentChanged, this, [this] {
        FocusMoved();
        if (ShowsTemplates() && !templates->IsLoaded())
            templates->LoadTemplates();
    });
}

bool DrugSearch::CanPrescribe() const
{
    return ShowsTemplates() ? templates->FocusedTemplate().IsOpen() : cxTreeList->GetFocusedRow() != nullptr;
}

void DrugSearch::Prescribe()
{
    if (!ShowsTemplates())
        return CanPrescribe() ? PrescribeDrug() : void();
    for (const int itemID : templates->TakeChosen())
        emit TemplateChosen(itemID);
}

QWidget *DrugSearch::FirstField() const
{
    return SearchText;
}

void DrugSearch::FocusFirstField()
{
    (ShowsTemplates() ? templates : FirstField())->setFocus(Qt::TabFocusReason);
}

void DrugSearch::LoadLocalSettings(TRegItem *node)
{
    PreViewSlideSearch->LoadState(node, "SearchPreview");
    if (templates)
        PreViewSlideTemplate->LoadState(node, "SearchPreview");
}

void DrugSearch::SaveLocalSettings(TRegItem *node) const
{
    PreViewSlideSearch->SaveState(node, "SearchPreview");
}

// "N02": a letter and the number of its group
bool DrugSearch::IsAtcCode(const QString &text)
{
    static const QRegularExpression begin("^.[0-9]([0-9]|$)");
    return text.contains(begin);
}

void DrugSearch::Search()
{
    const QString text = SearchText->text().trimmed();
    if (SearchText->isEnabled() && text.size() >= shortestSearch_)
        Fill([&] { Find(text); });
}

void DrugSearch::Fill(const std::function<void()> &find)
{
    const auto whateverWasFound = qScopeGuard([this] { FocusMoved(); });
    FindAnew(*cxTreeList, find);
    if (cxTreeList->GetRowCount() == 1)         // of several strengths Enter pressed twice would take the first
        cxTreeList->SetSelectedRow(0);
    if (cxTreeList->GetRowCount())
        cxTreeList->setFocus();
}

void DrugSearch::FocusMoved()
{
    btnSameAtc->setEnabled(cxTreeList->GetFocusedRow());
    (ShowsTemplates() ? RichViewTemplate : RichViewSearch)->ClearRows();        // what it says of one drug must not stand below another
    TimerNodeChange.stop();
    if (!(ShowsTemplates() ? PreViewSlideTemplate : PreViewSlideSearch)->PreViewButton->GetMiniMized())
        TimerNodeChange.start();
    emit SelectionChanged();
}

// What a country's templates lack is left out.
void DrugSearch::ShowTemplatePreview()
{
    const Recordset row = templates->FocusedTemplate();
    if (!row.IsOpen())
        return;
    const auto item = FromRow<TemplateItem>(row);
    QStringList drug{item.drugName, item.strength, item.form};
    if (row.HasField(u"ShortForm"))
        drug.insert(2, row.Text("ShortForm"));
    QString dispenses = row.Text("Iteration");
    if (const int interval = row.HasField(u"IterationInterval") ? row.Int("IterationInterval") : 0; interval > 0)
        dispenses += QString(", %1 %2 %3").arg(tr("interval")).arg(interval).arg(PeriodUnitText(row.Text("IterationIntervalPeriod"), interval));
    RichViewTemplate->BeginUpdate();
    RichViewTemplate->AddTextRow(tr("Name:"), item.name);
    RichViewTemplate->AddTextRow(tr("Drug:"), drug.join(' '));
    RichViewTemplate->AddTextRow(tr("Dosage:"), DosageInOneLine(item.dosage));
    RichViewTemplate->AddTextRow(tr("Dispenses:"), dispenses);
    RichViewTemplate->EndUpdate();
}

DrugServiceSearch::DrugServiceSearch(const QString &caption, const char *stripName, int shortestSearch, bool showsArticles, int makerColumn)
    : DrugSearch({"SearchTextDrug", "btnSearchDrug", "btnAtcDrug", "btnSameAtcDrug", stripName}, tr("Same ATC"), shortestSearch),
      btnInterCh(new QToolButton), cbSearchArticle(MakeField<QCheckBox>("cbSearchArticle", tr("Show articles"))),
      makerColumn_(makerColumn)
{
    cbSearchArticle->setChecked(showsArticles);
    btnInterCh->setObjectName("btnInterCh");
    btnInterCh->setText(tr("Interchangeable"));
    btnInterCh->setPopupMode(QToolButton::MenuButtonPopup);
    btnInterCh->setMenu(new QMenu(btnInterCh));
    auto *const kinds = new QActionGroup(btnInterCh);
    for (QAction *const kind : {miSubstance = action("miSubstance", tr("Substance")), miForm = action("miForm", tr("Form")),
                                action("miStrength", tr("Strength"))}) {
        kind->setParent(kinds);
        kind->setCheckable(true);
        btnInterCh->menu()->addAction(kinds->addAction(kind));
    }
    miSubstance->setChecked(true);
    cxTreeList->SetImages(&ImageModule2().Prescription_EditImages16);
    AddSearchPage(caption, column(line(tr("&Text:"), SearchText, btnSearch, btnAtc), row(cbSearchArticle, btnSameAtc, btnInterCh)));
    on(btnInterCh, &QToolButton::clicked, this, [this] {
        const QString drug = FocusedDrugID();           // asked first, since filling the list empties it
        Fill([&] { FindAndSort(byAlternative, drug); });
    });
    on(cxTreeList->SubTreeList, &Grid::Expanding, this, [this](TZVTreeListRow *row) {
        if (!row->GetChildCount())
            cxTreeListExpanding(row);
    });
}

void DrugServiceSearch::Find(const QString &text)
{
    constexpr int wholeAtcCode = 7;
    if (!IsAtcCode(text))
        return FindAndSort(cbSearchArticle->isChecked() ? byNameWithPackages : byName, text + '%');
    cbSearchArticle->setChecked(false);
    FindAndSort(byAtcCode, text.size() < wholeAtcCode ? text + '%' : text);
}

void DrugServiceSearch::FindAndSort(FindBy by, const QString &key)
{
    cxTreeList->GetColumn(makerColumn_)->SetCaption(by == byNameWithPackages ? tr("Size") : tr("Manufacturer"));
    FindDrugs(by, key);
    cxTreeList->SortBy(0);
}

void DrugServiceSearch::FocusMoved()
{
    btnInterCh->setEnabled(HasAlternatives());
    DrugSearch::FocusMoved();
}

#include "moc_drugsearch.cpp"
