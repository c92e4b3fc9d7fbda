#include "frames/rowfilters.h"
#include "controls/layout.h"
#include "core/session/codenumber.h"
#include "core/session/framedata.h"

QString PatientOfRow::NumberText() const
{
    return FormatCodeNumber(codeNumber, codeNumberType, birthDate);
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
        box->addItem(NameAndNumber(patient), patient.patientID.value);
    if (chosen && box->findData(chosen) < 0)
        box->addItem(NameAndNumber(FrameData()->LoadPerson(PatientID(chosen))), chosen);
    box->setCurrentIndex(enabled ? std::max(box->findData(chosen), 0) : -1);
    EnableWithCaption(box, enabled && box->count() > 1);
}
