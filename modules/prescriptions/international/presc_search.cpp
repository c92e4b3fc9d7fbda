#include "modules/prescriptions/international/presc_search.h"
#include "controls/richtext/richpreview.h"
#include "core/facade/prescriptions/presc.h"
#include "modules/prescriptions/common.h"
#include "modules/prescriptions/international/presc_settings.h"
#include "modules/prescriptions/international/presc_templates.h"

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
    : DrugSearch({"SearchText", "btnSearch", "atc", "btnSameAtc", "PreViewSlide"}, tr("Generic"), shortestSearch),
      cbRegister(MakeField<ChoiceBox>("cbRegister", {}, Wide::LongChoice))
{
    using A = PrescArticle;
    found_ = std::make_unique<RowModel<A>>(cxTreeList, QList<Column<A>>{Column<A>("Name", tr("Name"), 140, &A::name).AutoWidth(),
                                                                        {"Strength", tr("Strength"), 110, &A::strength},
                                                                        {"Form", tr("Form"), 80, &A::shortForm},
                                                                        Column<A>("Package", tr("Package"), 110, &A::package).AutoWidth()},
                                           &A::prescItemID);
    RichViewSearch->OnJump = [this](TRichView *, int, const QString &address) { emit OnInfoJump(address, address.mid(address.indexOf('.') + 1)); };
    AddSearchPage(tr("Search"), column(line(tr("Register:"), cbRegister), line(tr("Text:"), SearchText, btnSearch, btnAtc, btnSameAtc)));

    const auto settings = TZVPrescSettings::Load();
    AddTemplatePage(new TemplatePicker(InternationalTemplates(), settings.selectedTemplateList, settings.showTemplateGroups));
    templates->OnFillRow = [](TZVTreeListRow &row, const Recordset &item) { row.GetCell(colTemplateAtc)->SetText(item.Text("ATC")); };

    FillPrescRegisterCombo(cbRegister, true);
    cbRegister->setCurrentIndex(std::max(0, cbRegister->findData(settings.rememberRegister ? settings.lastRegisterID : settings.preferedRegisterID)));
    SearchText->setEnabled(RegisterID());
    on(cbRegister, &QComboBox::currentIndexChanged, this, [this] { SearchText->setEnabled(RegisterID()); });
    on(cbRegister, &ChoiceBox::Picked, this, [this] { SearchText->setFocus(Qt::TabFocusReason); });
    if (settings.startWithTemplate)
        setCurrentIndex(1);
    FocusMoved();
}

void TZVPrescSearch::PrescribeDrug()
{
    const PrescArticle listed = *found_->Current();
    // A register that was loaded meanwhile may have another drug under this number.
    const Recordset now = Ask(&IPresc::GetArticle, listed.prescItemID);
    if (now.IsEmpty() || !HasSameFields(FromRow<PrescArticle>(now), listed)) {
        cxTreeList->Clear();
        Search();
        throw Error(tr("%1 has been changed since the list was read. Choose it again.").arg(listed.name));
    }
    emit OnDrugSelected(listed);
}

void TZVPrescSearch::Find(const QString &text)
{
    const WaitCursor wait;
    Recordset articles = IsAtcCode(text) ? Ask(&IPresc::SearchArticlesByATC, text, RegisterID())
                                         : Ask(&IPresc::SearchArticles, text, RegisterID(), IPresc::partOfName);
    articles.SetSort("Name ASC, Strength ASC");
    found_->Load(FromRows<PrescArticle>(articles));
}

void TZVPrescSearch::ShowPreview()
{
    const PrescArticle &article = *found_->Current();
    const QString address = ExtractLinkTarget(article.infoURL);
    RichViewSearch->BeginUpdate();
    RichViewSearch->AddTextRow(tr("ATC code:"), article.atc);
    RichViewSearch->AddTextRow(tr("Cost:"), article.cost ? MoneyText(*article.cost, 2) : QString());
    RichViewSearch->AddTextRow(tr("Manufacturer:"), article.manufacturer);
    RichViewSearch->AddTableRow(tr("Information:")).AddText(address, rtLink, rpText, 0, address);
    RichViewSearch->AddTextRow(tr("Description:"), article.description);
    RichViewSearch->EndUpdate();
}

#include "moc_presc_search.cpp"
