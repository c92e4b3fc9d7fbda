#pragma once

// What a web link tells an outside service about unit and user, readable only with the unit's authentication ticket (Base64, as the
// server keeps it). The answer is Base64 text. Throws Error for a ticket that is too short to be a key.
QByteArray CPSEncryptText(const QByteArray &text, const QByteArray &ticket);
