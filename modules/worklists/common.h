#pragma once
#include "core/base/record.h"
#include "core/base/moduleid.h"

// The fields by which a work list tells whose a row is.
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

int DaysLeft(DateTime due);                             // calendar days; below 0 when it is overdue
int UrgencyImage(const QString &priority);             // of "H" and "L", in Common_Images16
QColor OverdueColor();

// From "My work" into a casebook: to a record there, without the pop-ups on the way; or as if the user had opened it himself.
QString OpenRecordCommand(PatientID patient, CaseBookID caseBook, TModuleID module, DataRowID row, TModuleClass kind = mcView);
QString OpenCaseBookCommand(PatientID patient, CaseBookID caseBook, bool runMacro);

// A filter box: "All", and entries with numbers.
QComboBox *MakeFilterBox(const char *name, const QStringList &texts = {});
int ChosenNumber(const QComboBox *box);                 // 0 for "All"
void ChooseNumber(QComboBox *box, int number);          // "All" where it has none such
void EnableWithCaption(QWidget *field, bool on);
// "All" and the patients of the open casebooks; one who is chosen stays, also when his casebook has been closed.
void FillPatientFilter(QComboBox *box, bool enabled = true);
