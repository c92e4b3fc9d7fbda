#pragma once
#include "core/base/record.h"

// What the lists of "My work" share, whose rows are about many patients.

// The fields of a row that name its patient.
struct PatientOfRow {
    QString patientName, codeNumber, codeNumberType;
    DateTime birthDate;

    QString NumberText() const;
    static constexpr auto PatientFields()
    {
        using P = PatientOfRow;
        return std::tuple{Field{"PatientName", &P::patientName}, Field{"CodeNumber", &P::codeNumber}, Field{"CodeNumberType", &P::codeNumberType},
                          Field{"BirthDate", &P::birthDate}};
    }
};

// A filter box: "All", and entries with numbers.
QComboBox *MakeFilterBox(const char *name, const QStringList &texts = {});
int ChosenNumber(const QComboBox *box);                 // 0 for "All"
void ChooseNumber(QComboBox *box, int number);          // "All" where it has none such
void EnableWithCaption(QWidget *field, bool on);
// "All" and the patients of the open casebooks. The chosen patient stays, also when the casebook was closed.
void FillPatientFilter(QComboBox *box, bool enabled = true);
