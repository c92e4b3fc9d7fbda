#pragma once
#include "modules/economy/dialogs/smalldialogs.h"
#include "tests/modules/economy/registerdesk.h"

// What a cashier does at her register again and again.
using Desk = RegisterDesk;
constexpr int karl = 516, maria = 515, janis = 517;
const Desk::Step pay = Desk::Press("ButtonRegister"), payQuietly = Desk::Press("ButtonNoPrint");

inline Desk::Step Enter(const char *field, const QString &text)
{
    return [=](QWidget &dialog) {
        Type(dialog, field, text);
        Desk::OK(dialog);
    };
}

inline Desk::Step Members(const QList<int> &patients)
{
    return [=](QWidget &dialog) {
        for (const int patient : patients)
            static_cast<TFormGroupRegistration &>(dialog).AddPatient(PatientID(patient));
        Desk::OK(dialog);
    };
}

inline double Fee(const Recordset &payment)
{
    return payment.Double("SubFee");
}

// An item of the step "Ålder", and an article "Prov" of "Läkarbesök" (300.00) and that item.
inline void AddArticleWith(Desk &d, const QString &columns, const QString &values)
{
    d.desk.clinic.Run("INSERT INTO EcItem (EcItemID, EcItemTypeID, EcItemName, Active, " + columns + ") VALUES (50, 2, 'Tillägg', 1, " + values + ")");
    d.desk.clinic.Run("INSERT INTO EcArticle (EcArticleID, EcModuleID, Name, EcArticleCode, Active) VALUES (150, 1, 'Prov', 'Px', 1)");
    d.desk.clinic.Run("INSERT INTO EcArticleItem (EcArticleID, EcItemID, SortOrder) VALUES (150, 1, 1), (150, 50, 2)");
}
