#pragma once
#include <QtCore>

// Now, where the clinic is. This computer can stand in another time zone, where it is another day.
inline QDateTime ClinicTime()
{
    return QDateTime::currentDateTimeUtc().toTimeZone(QTimeZone(QCoreApplication::instance()->property("ClinicTimeZone").toByteArray()));
}
