#include "modules/prescriptions/international/presc_templates.h"

TemplateServer InternationalTemplates()
{
    return TemplateServer::Of(&IPresc::GetTemplateItems);
}

// Another package has another number and price. Of two makers' that read the same the number tells which was kept.
int TZVPrescTemplateInt::FindArticle() const
{
    Recordset packages = Ask(&IPresc::FindTemplateArticle, drugName, strength, shortForm, prescRegID);
    const bool found = package.isEmpty() ? packages.RecordCount() == 1
                     : packages.Locate("Package;PackageID", {package, packageID}) || packages.Locate("Package", package);
    return found ? packages.Int("PrescItemID") : -1;
}

TZVFormManageTemplateInt::TZVFormManageTemplateInt(QWidget *owner, const std::optional<TZVPrescTemplateInt> &toStore)
    : ManageTemplatesDialog(owner, "ZVFormManageTemplateInt", InternationalTemplates(), Offered::Of(toStore))
{
    helpContext = HelpContext(1015);
    allMayAdd = true;
}
