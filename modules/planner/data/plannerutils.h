#pragma once
#include "core/base/recordset.h"

struct TZVPatient;
class TXMLNode;

// Last name and the given names that the name mark picks; the stored name when it picks none.
QString FormatPatientName(const QString &name, const QString &mark);
QString FormatPatientName(const TZVPatient &patient);
QString FormatPatientNameOf(const Recordset &row);      // PatientName, NMark
TZVPatient PatientOfAppointment(const Recordset &row);  // as far as lists of appointments show him

QString ShortTimeFormatNoSeconds();                     // for QTime::toString
bool Uses24HourClock();
QString NewGuidText();
QTime MakeTime(int hours, int minutes, int seconds = 0, int milliseconds = 0);      // carries over, and wraps at midnight
int MinutesOfDay(DateTime time);
QString DocumentXMLText(const TXMLNode &node);

// When the reminder of an appointment is sent. The warning is set when it is too late for one.
DateTime CalcSMSNotifyTime(const QString &patientName, QString &warning, int daysBefore, DateTime start);
// The same for a visit that got another time; none when it is too late. One that was booked for the same day had no day left before it.
DateTime MovedNotifyTime(int daysBefore, DateTime start);
