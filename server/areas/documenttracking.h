#pragma once
#include "server/people.h"

// The documents that wait for an evaluation, a confirmation or an answer. An index holds just these, and SQLite takes it only for a
// statement with the very same words.
#define DOCUMENT_IS_OUTSTANDING "(TBValidated = 1 AND Validated = 'U' OR TBConfirmed = 1 AND Confirmed = 0 OR TBAnswered = 1 AND Answered = 0)"

// Joins address da, person dp and tracking dw to a document c.
inline constexpr char documentPartners[] = "LEFT JOIN DocumentAddress da ON da.DataRowID = c.DataRowID AND da.Version = c.Version "
                                           "LEFT JOIN DocumentPerson dp ON dp.DataRowID = c.DataRowID AND dp.Version = c.Version "
                                           "LEFT JOIN DocWatch dw ON dw.DataRowID = c.DataRowID ";

// A patient can be referred to two departments of one hospital, and the answer is noted at one of them. Otherwise the name is that of its time.
inline const QString partnerName = "COALESCE((SELECT " + fields::calledAddress + " FROM Address a WHERE a.AddressID = da.AddressID AND a.Name = da.Name), "
                                   "da.Name) AS AddressName:text";

// The document, its attachments without their contents, address, person and tracking.
std::array<Recordset, 5> DocumentWithTracking(Call &call, DataRowID id);

// "Confirmed" and "Answered" of the questions that a document answers: it counts when it has left, in a message or on paper. To be called when it is put on
// the "To send" list or taken off it, and for the documents of a message that was written, canceled, restored or refused.
void FollowAnswer(Store &store, DataRowID row);
void FollowAnswers(Store &store, int message);
