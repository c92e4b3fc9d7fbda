#pragma once

// The text forms of values, the same at every desk.
QString XMLText(int value);
QString XMLText(bool value);
QString XMLText(double value);
inline QString XMLText(const QString &value) { return value; }
inline QString XMLText(qint16 value) { return XMLText(int(value)); }
inline QString XMLText(qint8 value) { return XMLText(int(value)); }
inline QString XMLText(float value) { return XMLText(double(value)); }

// Fail with a ConvertError on an empty text and on one that is no such value.
template<class Value> Value XMLValue(const QString &text);
template<> int XMLValue(const QString &text);
template<> bool XMLValue(const QString &text);
template<> double XMLValue(const QString &text);
template<> inline QString XMLValue(const QString &text) { return text; }
template<> inline qint16 XMLValue(const QString &text) { return qint16(XMLValue<int>(text)); }     // keeps the low bits
template<> inline qint8 XMLValue(const QString &text) { return qint8(XMLValue<int>(text)); }
template<> inline float XMLValue(const QString &text) { return float(XMLValue<double>(text)); }

[[noreturn]] void RefuseEmptyXML(const char *kind);
