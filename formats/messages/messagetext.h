#pragma once

// What of a message's text may be shown or logged. The stored and the sent text stay whole.

// Both tags stay. The text need not be XML: an element that is never closed loses all that follows it.
QString StripElementContent(const QString &text, const QString &element);
QString WithoutCredentials(const QString &text);
// A parser quotes the line at which it gave up; the quotation is left out where it could be a piece of a credential.
QString ParserReason(const QString &reason, const QString &text);
