#pragma once

// What is chosen in the panel of a list, by the captions of its fields: each date, each tick, each choice but "All".
// For paper also what the list proposes: whoever does not see the panel takes thirty days, or what is still to be done, for all there is.
QString SelectionIn(const QWidget &panel, bool isForPaper = false);

// All that is printed while the answer lives has it below the head of each page.
[[nodiscard]] QScopedValueRollback<QString> TellOnPaper(const QWidget &panel);
[[nodiscard]] QScopedValueRollback<QString> TellOnPaper(const QString &text);
const QString &ToldOnPaper();

// What a list proposes by itself is left out, or everybody would learn to overlook the rest.
void Propose(QWidget *field);
void ProposeDatesAndTicks(const QWidget &panel);
void MoveDates(const QWidget &panel, QDate from, QDate to);         // but for what the user has chosen since the last call: he may mean yesterday

// A radio button mostly chooses an order, and a text hides no rows. Every other field does, unless it is said of it or of what it stands in.
void SetHidesRows(QWidget *part, bool on);
