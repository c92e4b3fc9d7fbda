#pragma once
#include "core/base/recordset.h"

// What the user hears of some drugs after he has changed, prescribed or deleted them: one text, whatever he has done. Each list is a sentence of it.
class DrugNews {
public:
    QStringList former, toBeCorrected, toTelephone, printed;            // what can be dispensed beside what the patient takes, or perhaps can
    QStringList calledBack, mayStillLeave;
    QStringList waits;                  // who has to send what

    bool AddFormer(const QString &drug, const Recordset &sent, bool isHeld = false);        // GetSentDrug. The new one is held until the message folder answers
    void AddPresent(const Recordset &sent);                             // how the patient gets it as he takes it now
    void Show() const;

    static QStringList WhoSends(const Recordset &sentDrug);             // what still waits of it, and of the drugs beside it

private:
    QStringList onPaper_, missing_, given_;
};
