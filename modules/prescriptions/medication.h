#pragma once
#include "core/base/moduleid.h"
#include "core/facade/prescriptions/drug.h"
#include "modules/record/datarow.h"

// The records of the Swedish and the Danish prescriptions.

// An entry of the medication list.
struct PrescEntry : DataRow, TakenDrug {
    QDate startDate, endDate;
    bool external = false;
    DataRowID origin;                   // the first entry of its chain of dose changes
    DataRowID doseChangedRow;           // the entry that has changed its dosage; in a list only one that the user may read
    DateTime doseChangedDate;           // of any
    UserDataID doseChangedBy;

    bool IsOver() const { return deleted || IsDiscontinued() || doseChangedRow; }             // else the drug is taken
    bool IsStopped() const { return IsOver() || !doseChangedDate.IsEmpty(); }       // nobody goes on with it as it is
    bool GoesOnHidden() const { return IsStopped() && !IsOver(); }      // in a dosage that another unit keeps private: the list offers no other row of it
    bool IsCurrent() const { return !IsOver() && (!endDate.isValid() || endDate >= Today().ToQDate()); }

    static constexpr auto Fields()
    {
        using R = PrescEntry;
        return std::tuple_cat(TakenDrug::Fields(), std::tuple{
            Field{"StartDate", &R::startDate}, Field{"EndDate", &R::endDate},
            Field{"ExternalPrescription", &R::external}, Field{"OriginDataRowID", &R::origin},
            Field{"DoseChangedDataRowID", &R::doseChangedRow}, Field{"DoseChangedDate", &R::doseChangedDate},
            Field{"DoseChangedBy", &R::doseChangedBy}});
    }
};

// A medication list as it was read: what is decided together needs one of them.
using PrescEntries = std::vector<PrescEntry>;
std::optional<PrescEntry> FindIn(const PrescEntries &list, const auto &value, const auto &field)
{
    const auto found = std::ranges::find(list, value, field);
    return found == list.end() ? std::nullopt : std::optional(*found);
}

// Of DataRow it has what its recordset has: id and version, in the list of a patient's forms all.
struct PrescFormLine : DataRow, PrescDrug {
    int sortOrder = 0;
    DataRowID entry;
    int iteration = 0, iterationInterval = 0;
    QString iterationIntervalPeriod;
    bool substitute = false;            // despite its name: not interchangeable
    bool startPackage = false, formRenew = false;
    QDate validPeriod, dispenseBefore;
    QString strengthText, quantityText;

    static constexpr auto Fields()
    {
        using R = PrescFormLine;
        return std::tuple_cat(DrugFields(), std::tuple{
            Field{"SortOrder", &R::sortOrder}, Field{"PrescDataRowID", &R::entry}, Field{"Iteration", &R::iteration},
            Field{"IterationInterval", &R::iterationInterval}, Field{"IterationIntervalPeriod", &R::iterationIntervalPeriod},
            Field{"Substitute", &R::substitute}, Field{"StartPackage", &R::startPackage}, Field{"ValidPeriod", &R::validPeriod},
            Field{"DispenseBefore", &R::dispenseBefore}, Field{"StrengthText", &R::strengthText}, Field{"QuantityText", &R::quantityText},
            Field{"FormRenew", &R::formRenew}});
    }
};

struct PrescPackage {
    DataRowID form;
    int sortOrder = 0;                  // of its line
    QString articleNo, nplPackID, package;
    int quantity = 0;
    bool benefit = false;

    static constexpr auto CommonFields() { return std::tuple{Field{"DataRowID", &PrescPackage::form}}; }
    static constexpr auto Fields()
    {
        using R = PrescPackage;
        return std::tuple{Field{"SortOrder", &R::sortOrder}, Field{"ArticleNo", &R::articleNo}, Field{"NplPackID", &R::nplPackID},
                          Field{"Package", &R::package}, Field{"Quantity", &R::quantity}, Field{"Benefit", &R::benefit}};
    }
};

// "2x20 st" of each package of a line; below the least quantity only "20 st".
inline QStringList PackageTexts(const std::vector<PrescPackage> &packages, const PrescFormLine &line, int leastQuantity)
{
    QStringList texts;
    for (const PrescPackage &package : packages)
        if (package.form == line.id && package.sortOrder == line.sortOrder)
            texts << (package.quantity < leastQuantity ? package.package : QString("%1x%2").arg(package.quantity).arg(package.package));
    texts.removeAll(QString());
    return texts;
}

// What the printed lists of all countries tell of a drug beside what is copied from it: where it stands, and who has ended it.
void WritePrintedState(Recordset &printed, const PrescEntry &drug);

// Where a form goes: the data of the items of a combo box.
enum OutputType { outNone = 0, outPrinter, outTelephone, outElectronic };
OutputType DeliveryTypeToOutputType(const QString &code);
QString OutputTypeToDeliveryType(int outputType);

// Of [URLList, Randomize], in the order in which they are to be tried.
QStringList DrugServiceUrls(const Recordset &settings);
// A copy of the module's settings of a prescriber, who need not be the one who is logged in. None for a user who is unknown here.
class TRegItem;
std::unique_ptr<TRegItem> GetPrescriberSettingsNode(UserDataID prescriber, UnitID unit, TModuleID module);
double StrengthOf(float strengthNumeric);       // 0.1 as it was written, not as 32 bits hold it
