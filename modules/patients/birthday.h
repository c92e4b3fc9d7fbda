#pragma once

struct TZVPatient;
class DateTime;

bool IsBirthdayToday(DateTime birthDate);               // never without a birth date

// When the patient's casebook is opened on his birthday the greeting program beside the client, if there is one, gets his birth date
// and sex, and finds his photo on the clipboard.
void CongratulateOnBirthday(const TZVPatient &patient);
