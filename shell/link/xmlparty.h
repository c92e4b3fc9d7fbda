#pragma once

class TZVParty;

// What the client is doing, as the hub tells it to outside programs: who works, and for which patient.
struct TZVXMLParty {
    const TZVParty *Party = nullptr;        // none: nobody is logged in
    QString Status, PartyStatus;
    QString LoginName;                      // as typed at login

    QString GetXML() const;                 // holds the session ticket: it reaches no log and no window
};
