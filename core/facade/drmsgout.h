#pragma once
#include "core/facade/types.h"

// What can be dispensed of some drugs, though the patient takes them otherwise now, or that prescription was deleted. Each text says when it was given, which pharmacy is
// to be called, and the dosage; the newest first, since he may have called for the others.
struct FormerDrugs {
    QStringList there;                  // pharmacies go on with it
    QStringList toBeCorrected;          // the same, by a message that waits
    QStringList onPaper;
    QStringList toTelephone;            // the list of what is to be telephoned knows

    bool IsEmpty() const { return (there + toBeCorrected + onPaper + toTelephone).isEmpty(); }
};

// Whether and when a record was sent, and whether it still has to be. A message that was called back, or refused by its receiver, does not count. While the
// message folder does not answer nobody knows whether the receiver has what is to be called back.
struct Sent {
    enum State { never, unknown, formerVersion, thisVersion } state = never;
    DateTime time;                      // of the message of this version, else of the last one
    bool hasLeft = false;               // the network has fetched that message
    int lastLeft = 0;                   // the last message of the record that it has fetched
    bool isCalledBack = false;          // there was a later one
    bool mayStillLeave = false;         // one is to be called back, and the message folder does not answer; also when another has left
    bool mayBeHeld = false;             // what waits does not leave if such a one has left, also one of another form with the drug
    UserID waitsFor;                    // the record stands on the "To send" list of this user
    bool maySend = false;               // the caller may send it for its owner

    // Of a prescription
    struct Line {
        DataRowID entry;                // of the medication list, as the form has it; none: the drug stands on no list
        QString name;
        bool isOnPaper = false, isToTelephone = false;          // and can still be dispensed so, whatever becomes of the form
        bool isInAnother = false;       // prescription, which was sent since
        bool isOutdated = false;        // the patient takes the drug otherwise, or no more
        bool isNeeded = false;          // what has been sent is to keep it: the patient takes the drug, and nothing else gives it to him
    };
    QList<Line> lines;
    QString open;                       // drugs that it still has to bring
    QString given;                      // these he has in the present dosage by another one, and since when: they can still be renewed
    QString sentSince;                  // these are in another prescription: the patient would get them twice
    QString refusal;                    // why it is not sent as it stands, with the drugs
    bool canBePutRight = false;         // it leaves once new dosages are typed there, and what he takes no more, or gets by another one, is deleted
    FormerDrugs former;

    bool IsToLeave() const { return waitsFor || (state >= formerVersion && !hasLeft); }        // so a correction takes its place
    bool IsCanceled() const { return state == never && isCalledBack && !waitsFor; }            // so it is as if it had never been sent
};

// What has become of a drug, in whatever dosage it was prescribed. What has expired does not count.
struct SentDrug {
    FormerDrugs former;
    bool knowsPaper = false;            // else nobody knows whether it was printed
    bool mayStillLeave = false;         // it is to be called back, and the message folder does not answer
    bool isCalledBack = false;          // its last message was
    QList<Sent> toSend;                 // the records that still have to bring it
    bool isTaken = false;               // and then
    QString givenSo;                    // as he takes it, by another record, and when: "Dolprov 500 mg (2024-05-06, Apoteket Norr)"
    QString missing;                    // its name, when it is neither given so nor to be sent, as far as is known
    DateTime givenBeside;               // since when he gets it so by another record that begins later, too
    int versionThere = 0;               // of the record, by which the pharmacy has the drug as he takes it, or will
};

// Electronic messages made from a record. The objects of documents, lab, prescriptions, aids and sick-leave certificates answer it too:
//     std::dynamic_pointer_cast<IDRMsgOut>(CoLab::CreateRemote(host))
class IDRMsgOut {
public:
    virtual ~IDRMsgOut() = default;

    virtual Sent GetSentVersions(const Ticket &ticket, DataRowID row, int version = 0) = 0;
    // By an entry of the medication list. "beside" is a form, or a drug that is sent by itself: "another record" is another one than that, or its present dosage. Former
    // tells what it left with another receiver, too. Not "isChanged": it gives the drug as he took it before, so what can be dispensed otherwise is no news, once
    // somebody has given it so.
    virtual SentDrug GetSentDrug(const Ticket &ticket, DataRowID drug, DataRowID beside = {}, bool isChanged = true) = 0;
    // The owner is that of the record, the person is the receiver at the address or 0; answers the id of the message. "known" is below 0, or the last message of
    // which the user knew that it had left when he sent the record from the "To send" list. 0: it does not stand there any more, since a colleague has sent it;
    // or it stays there, since a colleague has changed it, or the receiver has got another message meanwhile. "again" is the sentSince that the user was told:
    // a drug that has left since is refused, or the patient would get it twice unasked.
    virtual int SendVersion(const Ticket &ticket, DataRowID row, int version, const QString &messageXml, AddressID address, UnitID unit, PatientID patient,
                            AnyUserID owner, int person, int known = -1, const QString &again = {}) = 0;
    // The record waits on the "To send" list under this description. Without one it leaves the list, and what still waits in the outbox is called back: that
    // needs the right to send for its owner, or to write a drug of "Prescription", which can be printed instead.
    virtual void SetToSend(const Ticket &ticket, DataRowID row, const QString &description) = 0;
};
