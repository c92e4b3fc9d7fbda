#pragma once
#include "core/base/record.h"
#include "core/facade/prescriptions/dose.h"

// A number as the workstation writes it. Seven digits are all that a drug service's numbers have.
QString DecimalText(double number, int digits = 7);
QString StrengthText(const QString &strength, const QString &unit, double number);      // the text, else number and unit

// What an entry of the medication list and a line of a form both say of their drug.
struct PrescDrug {
    QString name, strengthUnit, strength, form, formCode, dosage, shortDosage, atcCode, comment, drugID, nplID;
    double strengthNum = 0;
    QString indication;

    QString DisplayName() const;                        // with strength and form: a depot tablet may be beside it
    bool IsSameDrug(const PrescDrug &other) const;      // to who reads it: a drug that was typed has no number

    static constexpr auto DrugFields()
    {
        using R = PrescDrug;
        return std::tuple{
            Field{"Name", &R::name}, Field{"StrengthNum", &R::strengthNum}, Field{"StrengthUnit", &R::strengthUnit},
            Field{"Strength", &R::strength}, Field{"Form", &R::form}, Field{"FormCode", &R::formCode}, Field{"Dosage", &R::dosage},
            Field{"ShortDosage", &R::shortDosage}, Field{"ATCCode", &R::atcCode}, Field{"Comment", &R::comment},
            Field{"DrugID", &R::drugID}, Field{"NplID", &R::nplID}, Field{"Indication", &R::indication}};
    }
};

// As the medication list has it.
struct TakenDrug : PrescDrug {
    bool whenNecessary = false;

    Dose Taken() const { return {dosage, shortDosage, whenNecessary}; }
    bool Says(const QString &written) const;            // as a form does, which has no tick
    bool IsTakenLike(const TakenDrug &other) const { return IsSameDrug(other) && IsSameDose(Taken(), other.Taken()); }

    static constexpr auto Fields() { return std::tuple_cat(DrugFields(), std::tuple{Field{"WhenNecessary", &TakenDrug::whenNecessary}}); }
};

// Each country's tables lack some of these fields; they stay empty. Older records have the short dosage alone: it is the dosage.
template<class R> std::vector<R> KnownOfRows(const Recordset &rows, bool currentOnly = false)
{
    struct Lenient : R {};
    auto read = FromRows<Lenient>(rows, currentOnly);
    if constexpr (std::is_base_of_v<PrescDrug, R>)
        for (R &drug : read)
            if (drug.dosage.trimmed().isEmpty())
                drug.dosage = drug.shortDosage;
    return {read.begin(), read.end()};
}
template<class R> R KnownOfRow(const Recordset &rows) { return KnownOfRows<R>(rows, true).front(); }
