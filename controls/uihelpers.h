#pragma once
#include "core/base/datetime.h"

class Recordset;
class TZVDropDownMonthCalendar;

// No edit lets in more than its field can hold: "edtText" and "cmbText" take the size of the text field "Text".
void ApplyFieldSizesToEdits(const Recordset &rows, QWidget *frame);

// Opens the user's mail program with a new mail.
void SendMailTo(const QString &address, const QString &subject = {}, const QString &body = {});

// Asks before records are dated later than now and, when told to, more than three weeks back. False only when the user says No.
bool ConfirmDocumentationDate(bool askForOld, bool useTime, DateTime date);

// What the field shows; EmptyDate where that is no date.
DateTime DateOrEmpty(const TZVDropDownMonthCalendar *field);
