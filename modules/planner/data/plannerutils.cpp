#include "modules/planner/data/plannerutils.h"
#include "core/base/dates.h"
#include "core/session/person.h"
#include "formats/xml/xmlnode.h"

QString FormatPatientName(const QString &name, const QString &mark)
{
    const QString digits = mark.trimmed() + "00";
    const int first = digits[0].digitValue(), count = digits[1].digitValue();
    const QStringList given = name.section(',', 1).simplified().split(' ', Qt::SkipEmptyParts);
    if (first < 1 || first > given.size() || count < 0)
        return name;
    return name.section(',', 0, 0).trimmed() + ", " + given.mid(first - 1, std::max(count, 1)).join(' ');
}

QString FormatPatientName(const TZVPatient &patient) { return FormatPatientName(patient.name, patient.nameMark); }
QString FormatPatientNameOf(const Recordset &row) { return FormatPatientName(row.Text("PatientName"), row.Text("NMark")); }

TZVPatient PatientOfAppointment(const Recordset &row)
{
    TZVPatient patient;
    patient.SetName(row.Text("PatientName"));
    patient.SetNameMark(row.Text("NMark"));
    patient.codeNumber = row.Text("CodeNumber");
    patient.codeNumberType = row.Text("CodeNumberType");
    patient.birthDate = row.Date("BirthDate");
    patient.mobilePhone = row.Text("MobilePhone");
    patient.deceased = row.Bool("Deceased");
    return patient;
}

QString ShortTimeFormatNoSeconds() { return RegionalFormats().shortTime; }
bool Uses24HourClock() { return !RegionalFormats().shortTime.contains('a', Qt::CaseInsensitive); }
QString NewGuidText() { return QUuid::createUuid().toString().toUpper(); }

QTime MakeTime(int hours, int minutes, int seconds, int milliseconds)
{
    return QTime(0, 0).addSecs(hours * 3600 + minutes * 60 + seconds).addMSecs(milliseconds);
}

int MinutesOfDay(DateTime time) { return time.ToQTime().msecsSinceStartOfDay() / 60000; }
QString DocumentXMLText(const TXMLNode &node) { return node.OwnerDocument().XML(); }

DateTime CalcSMSNotifyTime(const QString &patientName, QString &warning, int daysBefore, DateTime start)
{
    const DateTime earliest = Now().AddMinutes(60);
    // Nobody is woken for a morning appointment.
    const DateTime latest = MinutesOfDay(start) >= 9 * 60 ? start.AddMinutes(-3 * 60) : start.Day().AddMinutes(-2 * 60);
    if (earliest > latest) {
        warning = QCoreApplication::translate("Planner", " You can not send an SMS-message to %1 for this appointment .The last possible "
                                                         "notifytime for the appointment is %2. Continue anyway?")
                      .arg(patientName, DateToDisplayString(false, latest));
        return earliest;
    }
    const DateTime wanted = start.Day().AddDays(-daysBefore).AddMinutes(11 * 60);
    if (wanted < earliest || wanted.AddMinutes(60) >= latest)
        return std::clamp(wanted, earliest, latest);
    // Spread over the hour, so that not all of a day's reminders leave at once.
    return wanted.AddMinutes(QRandomGenerator::global()->bounded(60));
}

DateTime MovedNotifyTime(int daysBefore, DateTime start)
{
    QString warning;
    const DateTime time = CalcSMSNotifyTime({}, warning, std::max(1, daysBefore), start);
    return warning.isEmpty() ? time : EmptyDate;
}
