#include "modules/lab/catalogpage.h"
#include "controls/basics.h"
#include "controls/fields/searchfield.h"
#include "controls/lists/selectfound.h"
#include "controls/previewslide.h"
#include "controls/secondclick.h"
#include "modules/lab/lab_pages.h"
#include "modules/lab/lab_settings.h"
#include "shell/definedmacros.h"

using namespace ui;

LabCatalogPage::LabCatalogPage(const LabCatalog &catalog, bool withInformation)
    : catalog_(catalog), edtFind(MakeField<QLineEdit>("edtFind")), cmbSelCategory(MakeField<QComboBox>("cmbSelCategory", {}, Wide::Page)),
      cmbSelSpeci(MakeField<QComboBox>("cmbSelSpeci", {}, Wide::Page)), dbgAnalysis(FramedList("dbgAnalysis")), twAnaGroups(FramedList("twAnaGroups")),
      found_(dbgAnalysis, {Column<Found>("Analysis", tr("Analysis"), 100, &Found::analysis).AutoWidth(), {"Specimen", tr("Specimen"), 75, &Found::specimen}},
             &Found::place)
{
    for (QComboBox *const filter : {cmbSelCategory, cmbSelSpeci}) {
        filter->setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Fixed);
        filter->setMinimumWidth(64);
    }
    auto *const box = new QHBoxLayout;
    box->setSpacing(8);
    box->addWidget(cmbSelCategory, 1);
    box->addWidget(new QLabel(tr("Specimen:")));
    box->addWidget(cmbSelSpeci, 1);
    Item filters(box);
    filters.caption = tr("Category:");
    pgcAnaCat->setObjectName("pgcAnaCat");
    pgcAnaCat->addTab(TabPage(column(CompactForm({CaptionedField(edtFind, tr("Fi&nd:")), filters}), dbgAnalysis)), tr("&Analyses and examinations"));
    pgcAnaCat->addTab(TabPage(column(twAnaGroups)), tr("G&roups"));
    setLayout(areas(pgcAnaCat));
    setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Expanding);
    if (withInformation)
        AddInformation();
    dbgAnalysis->SubTreeList->SetMultiSelect(true);
    dbgAnalysis->SubTreeList->viewport()->installEventFilter(this);

    new SearchField(edtFind);
    on(edtFind, &QLineEdit::textChanged, this, &LabCatalogPage::FilterAnalysis);
    on(edtFind, &QLineEdit::returnPressed, this, &LabCatalogPage::Add);
    for (const QComboBox *const filter : {cmbSelCategory, cmbSelSpeci})
        on(filter, &QComboBox::currentIndexChanged, this, &LabCatalogPage::FilterAnalysis);
    for (const TZVTreeList *const list : {dbgAnalysis, twAnaGroups}) {
        on(list->SubTreeList, &TZVCustomcxTreeList::RowDblClick, this, &LabCatalogPage::Add);
        on(list->SubTreeList, &TZVCustomcxTreeList::FocusedNodeChanged, this, &LabCatalogPage::ChoiceChanged);
        OnKeys(list, {Qt::Key_Return, Qt::Key_Enter}, [this] { Add(); });
    }
    const auto showPage = [this] {
        setFocusProxy(IsOnGroups() ? static_cast<QWidget *>(twAnaGroups) : edtFind);
        emit ChoiceChanged();
    };
    pgcAnaCat->setCurrentIndex(TZVLabSettings::Load().startInGroups);
    showPage();
    on(pgcAnaCat, &QTabWidget::currentChanged, this, [=, this] {
        showPage();
        setFocus();
    });
}

void LabCatalogPage::AddInformation()
{
    lblCode = OneLine("lblCode");
    lblCost = OneLine("lblCost");
    lblDescription = MakeField<QLabel>("lblDescription");
    HyperLbl = new TZVHyperLinkLabel;
    HyperLbl->setObjectName("HyperLbl");
    HyperLbl->setMinimumWidth(1);
    auto *const panel = new QScrollArea;
    panel->setFrameShape(QFrame::NoFrame);
    panel->setFocusPolicy(Qt::NoFocus);
    panel->setWidgetResizable(true);
    panel->setWidget(TabPage(CompactForm({line(tr("Code:"), lblCode, line(tr("Cost:"), lblCost)), CaptionedField(lblDescription, tr("Description:")),
                                          CaptionedField(HyperLbl, tr("Info:"))})));
    strip_ = new TZVPreViewSlide(panel);
    strip_->setObjectName("PreViewSlideList");
    strip_->PreViewButton->SetMiniMized(!TZVLabSettings::Load().infoSlideExpanded);
    layout()->addWidget(strip_);

    Timer1.setSingleShot(true);
    Timer1.setInterval(500);                            // not for each row that the user passes
    on(&Timer1, &QTimer::timeout, this, &LabCatalogPage::ShowInformation);
    on(this, &LabCatalogPage::ChoiceChanged, this, [this] { Timer1.start(); });
    on(strip_, &TZVPreViewSlide::ChangeState, this, [this] {
        auto settings = TZVLabSettings::Load();
        settings.infoSlideExpanded = !strip_->PreViewButton->GetMiniMized();
        settings.Save();
    });
    on(HyperLbl, &TZVHyperLinkLabel::Click, this, [this] {
        TZVURLMacroCommand page;
        page.URL = HyperLbl->GetURL();
        page.Caption = HyperLbl->GetCaption();
        if (!page.URL.isEmpty())
            emit OpenCommand(page.GetCommandText());
    });
}

void LabCatalogPage::ShowInformation()
{
    const TZVTreeListRow *const node = twAnaGroups->GetFocusedRow();
    TAnaCataRec shown;
    if (!IsOnGroups() && found_.Current())
        shown = catalog_.analyses[found_.Current()->place];
    else if (IsOnGroups() && node && node->GetParent())
        shown = catalog_.analyses[node->GetData()];
    else if (IsOnGroups() && node)
        shown.description = catalog_.groups[node->GetData()].description;
    lblCode->setText(shown.externalCode);
    lblCost->setText(CostText(shown.cost));
    lblDescription->setText(shown.description);
    const bool isBare = !shown.infoURL.isEmpty() && !shown.infoURL.trimmed().startsWith('<');       // a catalogue may hold the whole anchor
    HyperLbl->SetHtmlATag(isBare ? QString("<a href=\"%1\">%1</a>").arg(shown.infoURL.toHtmlEscaped()) : shown.infoURL);
}

void LabCatalogPage::ShowCatalog()
{
    const QSignalBlocker quiet[] = {QSignalBlocker(edtFind), QSignalBlocker(cmbSelCategory), QSignalBlocker(cmbSelSpeci)};
    edtFind->clear();
    for (QComboBox *const filter : {cmbSelCategory, cmbSelSpeci}) {
        filter->clear();
        filter->addItem(tr("No selection"));
    }
    for (const auto &[term, name] : catalog_.categories.asKeyValueRange())
        cmbSelCategory->addItem(name, term);
    cmbSelSpeci->addItems(catalog_.specimens);
    catalog_.FillGroupTree(*twAnaGroups, TZVLabSettings::Load().groupsCollapsed);
    FilterAnalysis();
}

void LabCatalogPage::FilterAnalysis()
{
    const QString text = edtFind->text().trimmed(), specimen = cmbSelSpeci->currentIndex() > 0 ? cmbSelSpeci->currentText() : QString();
    const int category = cmbSelCategory->currentData().toInt();
    std::vector<Found> found;
    for (int place = 0; const TAnaCataRec &one : catalog_.analyses) {
        if (one.analysis.contains(text, Qt::CaseInsensitive) && (specimen.isEmpty() || one.specimen == specimen)
            && (!category || one.categories.contains(category)))
            found.push_back({place, one.analysis, one.specimen});
        ++place;
    }
    dbgAnalysis->Clear();
    found_.Load(std::move(found));
    SelectFound(*dbgAnalysis, text);
    emit ChoiceChanged();
}

bool LabCatalogPage::CanAdd() const
{
    return isEnabled() && (IsOnGroups() ? twAnaGroups : dbgAnalysis)->GetFocusedRow();
}

void LabCatalogPage::Add()
{
    if (!TypedField::Check(parentWidget()))             // Enter takes nothing that the arrow beside would not
        return;
    std::vector<TAnaCataRec> chosen;
    if (IsOnGroups()) {
        chosen = catalog_.AnalysesOf(twAnaGroups->GetFocusedRow());
    } else if (found_.Current()) {
        const std::vector<const Found *> marked = found_.Selected();
        for (const Found *const one : marked.size() > 1 ? marked : std::vector{found_.Current()})
            chosen.push_back(catalog_.analyses[one->place]);
        ClearMarks();
        edtFind->selectAll();
    }
    if (!chosen.empty())
        edtFind->setModified(false);
    for (const TAnaCataRec &analysis : chosen)
        emit Picked(analysis);
    SecondClickGuard::RowAdded();
}

void LabCatalogPage::ClearMarks()
{
    QItemSelectionModel *const marks = dbgAnalysis->SubTreeList->selectionModel();
    marks->select(marks->currentIndex(), QItemSelectionModel::ClearAndSelect | QItemSelectionModel::Rows);
}

// Marks that have scrolled out of sight would be added with the next row.
bool LabCatalogPage::eventFilter(QObject *object, QEvent *event)
{
    if (event->type() == QEvent::Wheel)
        ClearMarks();
    return QWidget::eventFilter(object, event);
}

#include "moc_catalogpage.cpp"
