#pragma once
#include "core/base/amount.h"
#include "modules/record/datarow.h"

// What a prescription and a template both say of a drug.
struct PrescDrugText {
    QString strength, form, shortForm, atc, dosage, shortDosage, package;
    int packageNum = 0, iteration = 0, reimbursment = 0, prescRegID = 0;
    bool whenNecessary = false, substitute = false;     // substitute: not interchangeable

    static constexpr auto Fields()
    {
        using R = PrescDrugText;
        return std::tuple{Field{"Strength", &R::strength}, Field{"Form", &R::form}, Field{"ShortForm", &R::shortForm}, Field{"ATC", &R::atc},
                          Field{"Dosage", &R::dosage}, Field{"ShortDosage", &R::shortDosage}, Field{"Package", &R::package},
                          Field{"PackageNum", &R::packageNum}, Field{"Iteration", &R::iteration}, Field{"Reimbursment", &R::reimbursment},
                          Field{"PrescRegID", &R::prescRegID}, Field{"WhenNecessary", &R::whenNecessary}, Field{"Substitute", &R::substitute}};
    }
};

// An international prescription: one drug.
struct PrescInt : DataRow, PrescDrugText {
    QString name, drugID, packageID, comment, diagnoseCode, diagnose;
    QDate startDate, endDate;
    bool external = false;
    AddressID addressID;

    static constexpr auto Fields()
    {
        using R = PrescInt;
        return std::tuple_cat(PrescDrugText::Fields(), std::tuple{
            Field{"Name", &R::name}, Field{"DrugID", &R::drugID}, Field{"PackageID", &R::packageID}, Field{"Comment", &R::comment},
            Field{"DiagnoseCode", &R::diagnoseCode}, Field{"Diagnose", &R::diagnose}, Field{"StartDate", &R::startDate},
            Field{"EndDate", &R::endDate}, Field{"ExternalPrescription", &R::external}, Field{"AddressID", &R::addressID}});
    }
};

// "100 tablets", and 84 for "3x28 tablets"; "30x25 mg" tells the strength, "10 plasters 10x14 cm" the size. 0 when the text has no number.
int UnitsInPackage(const QString &package);

// One package of a drug in a register.
struct PrescArticle {
    int prescItemID = 0, prescRegID = 0;
    QString name, strength, shortForm, formSingular, formPlural, atc, package, packageID, drugID, manufacturer, description, infoURL;
    double ddd = 0;                     // units a day
    std::optional<Amount> cost;

    static constexpr auto Fields()
    {
        using R = PrescArticle;
        return std::tuple{Field{"PrescItemID", &R::prescItemID}, Field{"PrescRegID", &R::prescRegID}, Field{"Name", &R::name},
                          Field{"Strength", &R::strength}, Field{"Form", &R::shortForm}, Field{"FormSingular", &R::formSingular},
                          Field{"FormPlural", &R::formPlural}, Field{"ATC", &R::atc}, Field{"Package", &R::package},
                          Field{"PackageID", &R::packageID}, Field{"DrugID", &R::drugID}, Field{"Manufacturer", &R::manufacturer},
                          Field{"Description", &R::description}, Field{"InfoURL", &R::infoURL}, Field{"DDD", &R::ddd}, Field{"Cost", &R::cost}};
    }
};

struct PreparationForm {
    QString shortForm, singular, plural;

    static constexpr auto Fields()
    {
        using R = PreparationForm;
        return std::tuple{Field{"Form", &R::shortForm}, Field{"FormSingular", &R::singular}, Field{"FormPlural", &R::plural}};
    }
};
