#include "modules/prescriptions/international/presc_templates.h"
#include "core/facade/prescriptions/presc.h"

namespace {
std::optional<ManageTemplatesDialog::Offered> Offer(const std::optional<TZVPrescTemplateInt> &line)
{
    if (!line)
        return {};
    return {{line->name, line->itemID, line->parentItemID, [line](Recordset &item) { ToRow(*line, item); }}};
}
}

TemplateServer InternationalTemplates()
{
    return TemplateServer::Of(&IPresc::GetTemplateItems);
}

std::optional<TZVPrescTemplateInt> TZVPrescTemplateInt::Load(int itemID)
{
    const Recordset item = Ask(&IPresc::GetTemplateItem, itemID);
    if (item.RecordCount() != 1)
        return {};
    auto loaded = FromRow<TZVPrescTemplateInt>(item);
    loaded.itemID = itemID;
    loaded.parentItemID = item.Int("ParentItemID");
    loaded.isCommon = !item.Int("UserID");
    loaded.name = item.Text("Name");
    loaded.iteration = std::max(1, loaded.iteration);
    return loaded;
}

// Another package has another number and price.
int TZVPrescTemplateInt::FindArticle() const
{
    Recordset packages = Ask(&IPresc::FindTemplateArticle, drugName, strength, shortForm, prescRegID);
    const bool found = package.isEmpty() ? packages.RecordCount() == 1 : packages.Locate("Package", package);
    return found ? packages.Int("PrescItemID") : -1;
}

TZVFormManageTemplateInt::TZVFormManageTemplateInt(QWidget *owner, const std::optional<TZVPrescTemplateInt> &toStore)
    : ManageTemplatesDialog(owner, "ZVFormManageTemplateInt", InternationalTemplates(), Offer(toStore))
{
    helpContext = HelpContext(1015);
    allMayAdd = true;
}
