#include "modules/worklists/common.h"
#include "controls/layout.h"
#include "core/session/codenumber.h"
#include "core/session/colours.h"
#include "core/session/framedata.h"
#include "framework/macrocommand.h"
#include "framework/moduleframe.h"

QString PatientOfRow::NumberText() const
{
    return FormatCodeNumber(codeNumber, codeNumberType, birthDate);
}

int DaysLeft(DateTime due)
{
    return due.IsEmpty() ? 0 : int(Today().ToQDate().daysTo(due.ToQDate()));
}

int UrgencyImage(const QString &priority)
{
    return priority == "H" ? 2 : priority == "L" ? 3 : -1;
}

QColor OverdueColor()
{
    return FrameData()->Colors().Div().GetHighLightTextColor();
}

QString OpenRecordCommand(PatientID patient, CaseBookID caseBook, TModuleID module, DataRowID row, TModuleClass kind)
{
    TZVMacroCommand step;
    step.journal.SetJournalTypeID(caseBook);
    step.journal.SetPatientID(patient);
    step.journal.SetShowPopUps(false);
    if (row)
        step.module = TZVOpenModuleCommand(OpenFrameText(module, kind, kind == mcEdit ? vsEdit : vsView, row));
    return step.GetText();
}

QString OpenCaseBookCommand(PatientID patient, CaseBookID caseBook, bool runMacro)
{
    TZVOpenJournalCommand journal;
    journal.SetJournalTypeID(caseBook);
    journal.SetPatientID(patient);
    journal.SetRunMacro(runMacro);
    return TZVMacroCommand(journal).GetText();
}

QComboBox *MakeFilterBox(const char *name, const QStringList &texts)
{
    auto *const box = ui::MakeField<QComboBox>(name, {}, ui::Wide::LongChoice);
    box->addItems(texts);
    return box;
}

int ChosenNumber(const QComboBox *box)
{
    return box->currentData().toInt();
}

void ChooseNumber(QComboBox *box, int number)
{
    box->setCurrentIndex(std::max(box->findData(number), 0));
}

void EnableWithCaption(QWidget *field, bool on)
{
    field->setEnabled(on);
    if (QLabel *const caption = ui::CaptionOf(field))
        caption->setEnabled(on);
}

void FillPatientFilter(QComboBox *box, bool enabled)
{
    const QSignalBlocker quiet(box);
    const int chosen = ChosenNumber(box);
    box->clear();
    box->addItem(QCoreApplication::translate("WorkLists", "All"));
    for (const TZVPerson &patient : FrameData()->GetOpenPatients())
        box->addItem(patient.name, patient.patientID.value);
    if (chosen && box->findData(chosen) < 0)
        box->addItem(FrameData()->LoadPerson(PatientID(chosen)).name, chosen);
    box->setCurrentIndex(enabled ? std::max(box->findData(chosen), 0) : -1);
    EnableWithCaption(box, enabled && box->count() > 1);
}
