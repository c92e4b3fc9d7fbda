#pragma once
#include "core/base/allday.h"
#include "core/base/recordset.h"
#include "core/session/person.h"
#include "formats/messages/moduledataexchange.h"

// Appointments in the documents that modules hand to each other. Reading a child creates it, so absent ones are asked for here.
using AppointmentDetail = ModuleDataExchange::TXMLZRKAppointmentDetailType;

QString ChildText(const TXMLNode &node, const char *name);                  // empty when absent
bool ChildFlag(const TXMLNode &node, const char *name, bool standard = false);
int ChildNumber(const TXMLNode &node, const char *name);                    // -1 when absent
DateTime ChildTime(const TXMLNode &node, const char *name);

// Requests from a cell name a room by its key, those from stored rows by its plain number.
int KeyOfRoom(int number);
QList<int> DetailResourceKeys(const AppointmentDetail &detail);             // users, then rooms
void AddDetailResource(const AppointmentDetail &detail, int key);
AppointmentDetail FillDetailFromAppointment(const AppointmentDetail &detail, const Recordset &item);

// Of the rows of appointments and waiting places
Recordset ParticipantRows(const Recordset &item);                           // itself, or all of its link
const TZVPerson &CreatorOf(const Recordset &item);
QString TermName(const Recordset &row, const char *field);
void SetRowResource(Recordset &item, int key);                              // a user or a room, never both
// Gives each participant a row: the former one, or else that of a participant who was taken out, since a place on the waiting list finds the
// appointment by its row. Answers the numbers of the rows that are left.
QList<int> ShareRows(Recordset &items, QList<int> keys);
// Whether a cancelled appointment takes place after all: it got another time, or a participant who did not take part before.
bool IsBookedAnew(const Recordset &items, QList<int> keys, DateTime start);
QString BookAgainQuestion(DateTime start);                                  // before that is stored
bool ConfirmBookedAnew(Recordset items, const QList<int> &keys, DateTime start);        // asks only where it is so

DateTime SlotStartAt(DateTime first, int minutes, DateTime time);           // of the slot in which the time lies
int DaysBetween(DateTime earlier, DateTime later);                          // by the calendar
int ReminderDays(const Recordset &patient, DateTime start);                 // before the visit; a day when it was too late for the reminder
