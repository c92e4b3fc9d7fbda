#include "modules/prescriptions/aids/aid_search.h"
#include "controls/layout.h"
#include "controls/lists/fillanew.h"
#include "controls/lists/onpicked.h"
#include "controls/previewslide.h"
#include "controls/richtext/richpreview.h"
#include "core/base/text.h"
#include "modules/prescriptions/medication.h"

namespace {
bool IsNumber(const QString &text)
{
    bool is = false;
    text.toInt(&is);
    return is;
}

// "Y92AA01", or its beginning
std::optional<QString> AsGroupCode(const QString &text)
{
    return IsNumber(text.mid(1, 2)) ? std::optional(text.size() < 7 ? text + '%' : text) : std::nullopt;
}
}

TZVAidSearch::TZVAidSearch()
    : rows_(cxTreeList,
            {Column<TZVArticle>("Name", tr("Name"), 150, &TZVArticle::name).AutoWidth(),
             {"Size", tr("Size"), 80, &TZVArticle::size},
             {"Characteristic", tr("Characteristic"), 100, &TZVArticle::characteristic},
             {"Manufacturer", tr("Manufacturer"), 110, &TZVArticle::manufacturer},
             {"Price", tr("Price"), 80, &TZVArticle::price}},
            &TZVArticle::articleNo)
{
    using namespace ui;
    cxTreeList->setObjectName("cxTreeList");
    cxTreeList->SortBy(0);
    cxTreeList->SubTreeList->SetSelectRowTimer(true);
    cxTreeList->SubTreeList->SetIncSearch(0);           // or Enter would take the former article when another name was typed
    cxTreeList->SubTreeList->setUniformRowHeights(false);           // "right" and "left" stand at the end of a long name
    edtSearch = MakeField<QLineEdit>("edtSearch", {}, Wide::LongChoice);
    btnSearchDrug = button("btnSearchDrug", tr("Search"));
    btnSearchDrug->setEnabled(false);
    cmbRegisterCx = MakeField<QComboBox>("cmbRegisterCx", {}, Wide::LongChoice);
    preview_ = new TfrmPreViewRich;
    preview_->Head->hide();
    PreViewSlide = new TZVPreViewSlide(ScrollPreview(preview_));
    PreViewSlide->SetAutoHeight(35, 80);
    auto *const pnlTop = new QWidget;
    pnlTop->setLayout(column(line(tr("&Text:"), edtSearch, btnSearchDrug), line(tr("Register:"), cmbRegisterCx)));
    pnlTop->setSizePolicy(QSizePolicy::Preferred, QSizePolicy::Fixed);
    setLayout(areas(pnlTop, cxTreeList, PreViewSlide));
    setFocusProxy(edtSearch);

    const TZVCustomcxTreeList *const list = cxTreeList->SubTreeList;
    const auto forget = [this] {                // nothing was looked for yet
        FindAnew(*cxTreeList, [] {});
        ShowPreview();
        emit FocusedArticleChanged();
    };
    on(edtSearch, &QLineEdit::textChanged, this, [=, this](const QString &text) {
        btnSearchDrug->setEnabled(text.trimmed().size() > 2);
        forget();
    });
    on(edtSearch, &QLineEdit::returnPressed, this, [this] { btnSearchDrug->click(); });
    on(btnSearchDrug, &QPushButton::clicked, this, &TZVAidSearch::Search);
    on(cmbRegisterCx, &QComboBox::currentIndexChanged, this, forget);
    OnPicked(cxTreeList, this, [this] { Choose(); });
    on(list, &TZVCustomcxTreeList::FocusedNodeChanged, this, [this] { emit FocusedArticleChanged(); });
    on(list, &TZVCustomcxTreeList::SelectRow, this, &TZVAidSearch::ShowPreview);
    on(PreViewSlide, &TZVPreViewSlide::ChangeState, this, &TZVAidSearch::ShowPreview);
}

void TZVAidSearch::LoadRegisters(bool provisions, const SilClient &sil)
{
    provisions_ = provisions;
    sil_ = sil;
    if (sil)
        cmbRegisterCx->addItem(provisions ? "SIL Livsmedel" : "SIL Hjälpmedel", provisions ? -2 : -1);
    for (Recordset registers = Ask(&IAidProv::GetRegisters); !registers.Eof(); registers.Next())
        if (registers.Bool("Active") && registers.Text("RegType") == (provisions ? "P" : "A"))
            cmbRegisterCx->addItem(registers.Text("Name"), registers.Int("AidProvRegID"));
    if (!cmbRegisterCx->count())
        cmbRegisterCx->addItem(tr("[None]"), 0);
    cmbRegisterCx->setCurrentIndex(0);
}

bool TZVAidSearch::SelectRegister(bool isSil, int id)
{
    const int index = isSil && sil_ ? 0 : id > 0 ? cmbRegisterCx->findData(id) : -1;
    if (index >= 0)
        cmbRegisterCx->setCurrentIndex(index);
    return index >= 0;
}

void TZVAidSearch::Search()
{
    const WaitCursor wait;
    const auto tell = qScopeGuard([this] { emit FocusedArticleChanged(); });
    preview_->ClearPreview();
    FindAnew(*cxTreeList, [this] {
        const QString text = edtSearch->text().trimmed();
        std::vector<TZVArticle> found = GetSelectedRegisterID() < 0 ? SearchSil(text) : SearchLocal(text);
        for (TZVArticle &article : found)
            article.registerID = GetSelectedRegisterID();
        rows_.Load(std::move(found));
    });
    if (!cxTreeList->HasRecords())
        return;
    cxTreeList->SubTreeList->ResetSelectRow();
    if (cxTreeList->GetRowCount() == 1)         // of the right and the left one Enter pressed twice would take the first
        cxTreeList->SelectFirstRow();
    cxTreeList->setFocus();
}

std::vector<TZVArticle> TZVAidSearch::SearchSil(const QString &text) const
{
    const auto group = AsGroupCode(text);
    const QString assortments = provisions_ ? "24,27" : "22,23,26,29";
    std::vector<TZVArticle> found;
    for (const sil::NoneDrugArticle &offered : IsNumber(text.left(6)) ? sil_->getNoneDrugArticlesByArticleNoList({text}, true)
                                               : group                ? sil_->getNoneDrugArticlesByArticleGroupCode(*group, true)
                                                                      : sil_->getNoneDrugArticlesByArticleName(text + '%', true)) {
        if (offered.assortmentCode.isEmpty() || !assortments.contains(offered.assortmentCode))
            continue;
        TZVArticle &article = found.emplace_back();
        article.name = offered.articleName;
        article.size = StrengthText(offered.sizeText, offered.sizeUnit, offered.sizeNum);
        article.characteristic = offered.strengthText;
        article.manufacturer = offered.companySupplierName;
        article.price = Amount(StrengthOf(offered.sellingPrice));
        article.articleNo = offered.articleNo;
        article.package = offered.packDescription;
        article.groupCode = offered.articleGroupCode;
        article.assortmentCode = offered.assortmentCode;
    }
    return found;
}

std::vector<TZVArticle> TZVAidSearch::SearchLocal(const QString &text) const
{
    const auto group = AsGroupCode(text);
    const int id = GetSelectedRegisterID();
    std::vector<TZVArticle> found;
    for (Recordset rows = IsNumber(text.left(3)) ? Ask(&IAidProv::SearchArticlesByArticleNo, id, text + '%')
                          : group                ? Ask(&IAidProv::SearchArticlesByGroupCode, id, *group)
                                                 : Ask(&IAidProv::SearchArticlesByName, id, text + '%'); !rows.Eof(); rows.Next()) {
        TZVArticle &article = found.emplace_back();
        article.name = rows.Text("Name");
        article.size = rows.Text("Size");
        article.characteristic = rows.Text("Characteristic");
        article.manufacturer = rows.Text("Manufacturer");
        article.price = rows.Get<Amount>("Price");
        article.articleNo = rows.Text("ArticleNo");
        article.package = rows.Text("Description");
        article.groupCode = rows.Text("GroupCode");
    }
    return found;
}

void TZVAidSearch::Choose()
{
    if (const TZVArticle *const article = rows_.Current())
        emit OnArticleChosen(TZVArticle(*article));
}

void TZVAidSearch::ShowPreview()
{
    const TZVArticle *const article = rows_.Current();
    if (!article || PreViewSlide->PreViewButton->GetMiniMized())
        return preview_->ClearPreview();
    preview_->BeginUpdate();
    preview_->AddTextRow(tr("Name:"), article->name);
    preview_->AddTextRow(tr("Package:"), ReplaceLineBreaks(article->package, " "));
    preview_->AddTextRow({}, article->characteristic);
    preview_->AddTextRow(tr("Groupcode:"), article->groupCode);
    preview_->AddTextRow(tr("ArticleNo:"), article->articleNo);
    preview_->EndUpdate();
}

#include "moc_aid_search.cpp"
