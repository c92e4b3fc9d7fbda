#include "modules/patients/birthday.h"
#include "controls/imagefile.h"
#include "core/base/dates.h"
#include "core/base/files.h"
#include "modules/patients/patientfacade.h"

namespace {
// Whom the client has greeted today, for the greeting program to read.
void UpdateBirthdayFlags(PatientID patient)
{
    QDir().mkpath(GetUserDataFolder());
    QSettings file(GetUserDataFolder() + "CKF.ini", QSettings::IniFormat);
    file.beginGroup("BirthDayFlag");
    DateTime last;
    if (!TryParseDate(file.value("Date").toString(), last) || last < Today()) {
        file.remove("");
        file.setValue("Date", DateToDisplayString(false, Today()));
    }
    file.setValue(QString::number(patient.value), "True");
}

void ShowBirthdayGreeting(const QString &program, const TZVPatient &patient)
{
    const QImage photo = PictureOf(Ask(&IEditPatient::GetPatientPhoto, patient.patientID).Bytes("Photo"));
    if (!photo.isNull())
        QGuiApplication::clipboard()->setImage(photo);
    QProcess::startDetached(program, {patient.GetBirthDateText() + ';' + (patient.sex.isEmpty() ? "F" : patient.sex)});
    UpdateBirthdayFlags(patient.patientID);
}
}

bool IsBirthdayToday(DateTime birthDate)
{
    const QDate born = birthDate.ToQDate(), today = Today().ToQDate();
    return born.isValid() && born.month() == today.month() && born.day() == today.day();
}

void CongratulateOnBirthday(const TZVPatient &patient)
{
    const QString program = QCoreApplication::applicationDirPath() + "/cakecard";
    if (IsBirthdayToday(patient.birthDate) && QFileInfo::exists(program))
        ShowBirthdayGreeting(program, patient);
}
