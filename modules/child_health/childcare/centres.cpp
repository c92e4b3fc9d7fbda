#include "modules/child_health/childcare/centres.h"
#include "core/facade/childcare.h"
#include "core/session/ask.h"
#include "core/session/codenumber.h"

QString CentreChild::Number() const
{
    return FormatCodeNumber(codeNumber.trimmed(), codeNumberType, birthDate);
}

Recordset CentresOfSession()
{
    const Recordset own = Ask(&IChildCare::GetUnitCentres, FrameData()->unitID);
    return own.IsEmpty() ? Ask(&IChildCare::GetAllCentres) : own;
}

Recordset ChildrenOfCentre(AddressID centre, int responsible, DateTime date)
{
    return responsible > 0 ? Ask(&IChildCare::GetResponsibleChildren, responsible, centre, date) : Ask(&IChildCare::GetCentreChildren, centre, date);
}

void FillCentres(QComboBox *list, DateTime date, AddressID chosen)
{
    Recordset centre = CentresOfSession();
    for (list->clear(); !centre.Eof(); centre.Next())
        if (centre.Bool("Active") || !ChildrenOfCentre(centre.Get<AddressID>("AddressID"), 0, date).IsEmpty())
            list->addItem(centre.Text("Name"), centre.Int("AddressID"));
    ChooseNumber(list, chosen.value);
}

void FillResponsibles(QComboBox *list, AddressID centre, const QStringList &first, int chosen, bool former)
{
    list->clear();
    for (const QString &text : first)
        list->addItem(text, 0);
    if (centre)
        for (Recordset person = Ask(&IChildCare::GetCentreResponsibles, centre); !person.Eof(); person.Next())
            if (former || person.Bool("Active"))
                list->addItem(person.Text("Name"), person.Int("PersonID"));
    ChooseNumber(list, chosen);
}
