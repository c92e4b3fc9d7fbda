#pragma once
#include "frames/outputs.h"

// What the user hears of some drugs after he has changed, prescribed, sent, canceled or deleted them, in one text: what can still be dispensed, what became of the
// messages, whether the patient gets the drugs as he takes them now, and who still has to send them.
class DrugNews {
public:
    void AddChanged(DataRowID drug, const QString &name);               // on the medication list, also discontinued or deleted there
    void AddUnsent(const Sent &own, bool isDeleted = false);            // a record of any kind: its newest version was canceled or deleted, or stays here
    // A drug as the list had it, before this record gives it, or gives it otherwise. None: a new one.
    void WillPrescribe(DataRowID drug, const QString &name, DataRowID record, bool isChanged);
    // Then what became of these drugs, by the record that the user has heard of. None: several that were written at once, each alone.
    void AddPrescribed(DataRowID record);
    void AddFormer(const FormerDrugs &more);

    QString Text() const;
    void Show() const;
    // "Still to be sent, on the "To send" list of Strand, Bo: ...", below a first sentence. Drugs are named, also with another way where this one is closed.
    static QString WhoSends(const Sent &sent, const QString &first = {});
    static QString HowItLeaves();       // what can be put right

private:
    void AddPresent(const SentDrug &drug);              // whether he gets it as he takes it
    void AddWaiting(const SentDrug &drug);              // what is still to be sent of it, and of the drugs beside it

    struct Drug {
        DataRowID id;
        QString name;
        bool wasCalledBack;             // its last message, already
        bool isChanged;                 // the patient takes it otherwise now
    };
    QList<Drug> prescribed_;
    FormerDrugs former_;
    QStringList unsent_, mayStillLeave_, calledBack_, printed_, missing_, given_, waits_;
};
