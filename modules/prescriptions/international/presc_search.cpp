#include "modules/prescriptions/international/presc_search.h"
#include "controls/lists/onpicked.h"
#include "controls/previewslide.h"
#include "controls/richtext/richpreview.h"
#include "core/facade/prescriptions/presc.h"
#include "modules/prescriptions/common.h"
#include "modules/prescriptions/drugsearch.h"
#include "modules/prescriptions/international/presc_settings.h"
#include "modules/prescriptions/international/presc_templates.h"
#include "modules/prescriptions/templatepicker.h"

using namespace ui;

namespace {
constexpr int shortestSearch = 3, colTemplateAtc = 5;

// A register may hold a whole anchor element in place of the address.
QString ExtractLinkTarget(const QString &infoURL)
{
    static const QRegularExpression anchor("<a href=\"(.*?)\">");
    const QRegularExpressionMatch match = anchor.match(infoURL);
    return match.hasMatch() ? match.captured(1) : infoURL;
}
}

TZVPrescSearch::TZVPrescSearch()
{
    setObjectName("PageControl1");
    setDocumentMode(true);
    addTab(MakeSearchPage(), tr("Search"));
    addTab(MakeTemplatePage(), tr("Drug templates"));
    TimerNodeChange.setSingleShot(true);
    TimerNodeChange.setInterval(500);
    on(&TimerNodeChange, &QTimer::timeout, this, [this] { ShowsTemplates() ? ShowTemplatePreview() : ShowSearchPreview(); });
    on(this, &QTabWidget::currentChanged, this, [this] {
        FocusMoved();
        if (ShowsTemplates() && !templates_->IsLoaded())
            templates_->LoadTemplates();
    });

    const auto settings = TZVPrescSettings::Load();
    FillPrescRegisterCombo(cbRegister, true);
    cbRegister->setCurrentIndex(std::max(0, cbRegister->findData(settings.rememberRegister ? settings.lastRegisterID : settings.preferedRegisterID)));
    cbRegisterChange();
    on(cbRegister, &QComboBox::currentIndexChanged, this, &TZVPrescSearch::cbRegisterChange);
    if (settings.startWithTemplate)
        setCurrentIndex(1);
    FocusMoved();
}

QWidget *TZVPrescSearch::MakeSearchPage()
{
    using Grid = TZVCustomcxTreeList;
    using A = PrescArticle;
    cbRegister = MakeField<QComboBox>("cbRegister", {}, Wide::LongChoice);
    SearchText = MakeField<QLineEdit>("SearchText");
    QPushButton *const btnSearch = button("btnSearch", tr("Search")), *const atc = button("atc", tr("ATC..."));
    btnSearch->setEnabled(false);
    btnSameAtc = button("btnSameAtc", tr("Generic"));
    cxTreeList = new TZVTreeList;
    cxTreeList->setObjectName("cxTreeList");
    cxTreeList->SubTreeList->SetIncSearch(0);
    found_ = std::make_unique<RowModel<A>>(cxTreeList, QList<Column<A>>{Column<A>("Name", tr("Name"), 140, &A::name).AutoWidth(),
                                                                        {"Strength", tr("Strength"), 110, &A::strength},
                                                                        {"Form", tr("Form"), 80, &A::shortForm},
                                                                        Column<A>("Package", tr("Package"), 110, &A::package).AutoWidth()},
                                           &A::prescItemID);
    RichViewSearch = new TfrmPreViewRich;
    RichViewSearch->OnJump = [this](TRichView *, int, const QString &address) { emit OnInfoJump(address, address.mid(address.indexOf('.') + 1)); };
    PreViewSlide = MakePreviewStrip("PreViewSlide", RichViewSearch, 30, [this] { FocusMoved(); });

    auto *const pnlTop = new QWidget, *const TabSearch = new QWidget;
    pnlTop->setLayout(column(line(tr("Register:"), cbRegister), line(tr("Text:"), SearchText, btnSearch, atc, btnSameAtc)));
    pnlTop->setSizePolicy(QSizePolicy::Preferred, QSizePolicy::Fixed);
    TabSearch->setLayout(areas(pnlTop, cxTreeList, PreViewSlide));

    on(SearchText, &QLineEdit::textChanged, this, [btnSearch](const QString &text) { btnSearch->setEnabled(text.size() >= shortestSearch); });
    on(SearchText, &QLineEdit::returnPressed, btnSearch, &QPushButton::click);
    on(btnSearch, &QPushButton::clicked, this, [this] { Search(); });
    on(atc, &QPushButton::clicked, this, [this] { AskForAtcCode(SearchText); });
    on(btnSameAtc, &QPushButton::clicked, this, [this] {
        if (const A *const article = found_->Current()) {
            SearchText->setText(article->atc);
            Search();
        }
    });
    on(cxTreeList->SubTreeList, &Grid::FocusedNodeChanged, this, &TZVPrescSearch::FocusMoved);
    OnPicked(cxTreeList, this, [this] { Prescribe(); });
    return TabSearch;
}

QWidget *TZVPrescSearch::MakeTemplatePage()
{
    const auto settings = TZVPrescSettings::Load();
    templates_ = new TemplatePicker(InternationalTemplates(), settings.selectedTemplateList, settings.showTemplateGroups);
    templates_->cxTreeListTemplate->AddColumn(tr("ATC Code"), 76);
    templates_->cxTreeListTemplate->SubTreeList->SetIncSearch(0, true);
    templates_->OnFillRow = [](TZVTreeListRow &row, const Recordset &item) { row.GetCell(colTemplateAtc)->SetText(item.Text("ATC")); };
    on(templates_, &TemplatePicker::FocusMoved, this, &TZVPrescSearch::FocusMoved);
    on(templates_, &TemplatePicker::Chosen, this, &TZVPrescSearch::Prescribe);
    RichViewTemplate = new TfrmPreViewRich;
    PreViewSlideTemplate = MakePreviewStrip("PreViewSlideTemplate", RichViewTemplate, 35, [this] { FocusMoved(); });
    auto *const TabTemplate = new QWidget;
    TabTemplate->setLayout(areas(templates_, PreViewSlideTemplate));
    return TabTemplate;
}

// For the editor

bool TZVPrescSearch::CanPrescribe() const
{
    return ShowsTemplates() ? templates_->FocusedTemplate().IsOpen() : found_->Current() != nullptr;
}

void TZVPrescSearch::Prescribe()
{
    if (ShowsTemplates()) {
        for (const int itemID : templates_->TakeChosen())
            emit OnTemplateSelected(itemID);
    } else if (const PrescArticle *const current = found_->Current()) {
        const PrescArticle listed = *current;
        // A register that was loaded meanwhile may have another drug under this number.
        const Recordset now = Ask(&IPresc::GetArticle, listed.prescItemID);
        if (now.IsEmpty() || !HasSameFields(FromRow<PrescArticle>(now), listed)) {
            found_->Load({});
            Search();
            throw Error(tr("%1 has been changed since the list was read. Choose it again.").arg(listed.name));
        }
        emit OnDrugSelected(listed);
    }
}

void TZVPrescSearch::FocusFirstField()
{
    (ShowsTemplates() ? static_cast<QWidget *>(templates_) : RegisterID() ? static_cast<QWidget *>(SearchText) : cbRegister)->setFocus(Qt::TabFocusReason);
}

void TZVPrescSearch::ReloadTemplates()
{
    templates_->ReloadTemplates();
}

void TZVPrescSearch::LoadPreviewSettings(TRegItem *node)
{
    for (TZVPreViewSlide *const strip : {PreViewSlide, PreViewSlideTemplate})
        strip->LoadState(node, "SearchPreview");
}

void TZVPrescSearch::SavePreviewSettings(TRegItem *node) const
{
    PreViewSlide->SaveState(node, "SearchPreview");
}

void TZVPrescSearch::SaveSettings() const
{
    auto settings = TZVPrescSettings::Load();
    settings.lastRegisterID = RegisterID();
    settings.showTemplateGroups = templates_->ShowsGroups();
    if (templates_->ChosenList() >= 0)
        settings.selectedTemplateList = templates_->ChosenList();
    settings.Save();
}

// Searching

void TZVPrescSearch::cbRegisterChange()
{
    SearchText->setEnabled(RegisterID());
    if (SearchText->isVisible())
        SearchText->setFocus(Qt::TabFocusReason);
}

void TZVPrescSearch::Search()
{
    static const QRegularExpression atcCode("^.[0-9][0-9]");
    const QString text = SearchText->text();
    if (RegisterID() < 1 || text.size() < shortestSearch)
        return;
    const WaitCursor wait;
    const auto whateverWasFound = qScopeGuard([this] { FocusMoved(); });
    found_->Load({});
    Recordset articles = text.contains(atcCode) ? Ask(&IPresc::SearchArticlesByATC, text, RegisterID())
                                                : Ask(&IPresc::SearchArticles, text, RegisterID(), IPresc::partOfName);
    articles.SetSort("Name ASC, Strength ASC");
    found_->Load(FromRows<PrescArticle>(articles));
    cxTreeList->SetSelectedRow(0);
    if (cxTreeList->GetRowCount())
        cxTreeList->setFocus();
}

// Previews

void TZVPrescSearch::FocusMoved()
{
    btnSameAtc->setEnabled(cxTreeList->GetRowCount());
    (ShowsTemplates() ? RichViewTemplate : RichViewSearch)->ClearRows();        // what it says of one drug must not stand below another
    TimerNodeChange.stop();
    if (!(ShowsTemplates() ? PreViewSlideTemplate : PreViewSlide)->PreViewButton->GetMiniMized())
        TimerNodeChange.start();
    emit SelectionChanged();
}

void TZVPrescSearch::ShowSearchPreview()
{
    const PrescArticle *const article = found_->Current();
    if (!article)
        return;
    const QString address = ExtractLinkTarget(article->infoURL);
    RichViewSearch->BeginUpdate();
    RichViewSearch->AddTextRow(tr("ATC code:"), article->atc);
    RichViewSearch->AddTextRow(tr("Cost:"), article->cost ? MoneyText(*article->cost, 2) : QString());
    RichViewSearch->AddTextRow(tr("Manufacturer:"), article->manufacturer);
    RichViewSearch->AddTableRow(tr("Information:")).AddText(address, rtLink, rpText, 0, address);
    RichViewSearch->AddTextRow(tr("Description:"), article->description);
    RichViewSearch->EndUpdate();
}

void TZVPrescSearch::ShowTemplatePreview()
{
    const Recordset row = templates_->FocusedTemplate();
    if (!row.IsOpen())
        return;
    const auto item = FromRow<TemplateItem>(row);
    RichViewTemplate->BeginUpdate();
    RichViewTemplate->AddTextRow(tr("Name:"), item.name);
    RichViewTemplate->AddTextRow(tr("Drug:"), QStringList{item.drugName, item.strength, row.Text("ShortForm"), item.form}.join(' '));
    RichViewTemplate->AddTextRow(tr("Dosage:"), DosageInOneLine(item.dosage));
    RichViewTemplate->AddTextRow(tr("Dispenses:"), row.Text("Iteration"));
    RichViewTemplate->EndUpdate();
}

#include "moc_presc_search.cpp"
