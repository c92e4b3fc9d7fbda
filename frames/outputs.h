#pragma once
#include "core/base/datetime.h"
#include "core/base/ids.h"
#include "core/base/msgdialogs.h"

class EditFrameBase;
class TfrmNotatInfo;

// Whether and when a record was sent. A message that was called back, or refused by its receiver, does not count. While the message folder does not answer
// nobody knows whether the receiver has what is to be called back.
struct Sent {
    enum State { never, unknown, formerVersion, thisVersion } state = never;
    DateTime time;                      // of the message of this version, else of the last one
    bool hasLeft = false;               // the network has fetched that message
    bool isCalledBack = false;          // there was a later one

    // What a form, a preview or a notice says of it, as a whole sentence where "hasBeenSent" is one. Empty when nothing is with the receiver or on its way.
    QString Text(const QString &hasBeenSent) const;
};
Sent GetSent(DataRowID row, int version);
bool WaitsToBeSent(DataRowID row);      // on its owner's "To send" list
bool IsLeftToOwner(DataRowID row);      // it waits there, and the user may not send it himself
bool IsToLeave(DataRowID row);          // it waits there or in the outbox, so a correction takes its place
QString WhoSends(DataRowID row);        // "What is still to be sent waits on the "To send" list of Strand, Bo."; empty when it does not

// The ticks "Send" and "Print" of an editor: what is still to go out of its record. Save and Sign carry out what is ticked, also where nothing
// else is to be saved, and take away each tick that is done; one that could not be carried out stays, and closing asks about it.
//     outputs(new Outputs(*this, *frmNotatInfo1, tr("Send"), tr("Print")))
class Outputs : public QObject {
    Q_OBJECT

public:
    Outputs(EditFrameBase &editor, TfrmNotatInfo &header, const QString &send = {}, const QString &print = {});

    // For the tool bar. Where the form has no ticks it chooses the way in a list, and sets the ones here when the user has agreed to go that way.
    QCheckBox *const cbSend, *const cbPrint;
    TfrmNotatInfo &header;                              // of the record
    void Propose(QCheckBox *tick, bool on);             // the form itself: closing does not ask about it
    // To be called once a stored record is shown. "Send" is ticked while the record is still to leave; for a receiver that has to hear of each change,
    // as a laboratory does, also later. "hasBeenSent" is told of this version when it has left.
    void ShowStored(const QString &hasBeenSent, TMsgDlgType kind = mtWarning, bool tellsEachChange = false);
    bool IsProposed(const QCheckBox *tick) const { return !touched_.contains(tick); }      // nobody has ticked it or taken it away

    bool Sends() const;                                 // a version that has left goes out again only when the user himself has ticked it
    bool Prints() const { return IsOn(cbPrint); }
    bool AreUnsaved() const;                            // closing would lose them
    // For the transaction that stores the record, when it Sends: the program may end before the record has left. Until then it stands on "To send".
    static void Queue(DataRowID record);
    Sent OutBox() const;                                // of the version that is shown
    bool LeavesList() const;                            // the user has taken the tick away from a record that waits to be sent
    // To be called before storing: asks before a record is sent a second time. Where the form says already that this version has been sent, it asks only
    // whoever has not ticked "Send" himself. What still waits then is called back.
    bool MayLeaveAgain(const QString &ofThisVersion, const QString &ofFormerVersion, bool isTold = false, const QString &caption = {},
                       TMsgDlgButton proposed = mbYes);
    void AskAgain(const QString &ofThisVersion, const QString &ofFormerVersion)         // the same, where No removes the tick
    {
        if (!MayLeaveAgain(ofThisVersion, ofFormerVersion))
            Propose(cbSend, false);
    }

private:
    friend EditFrameBase;
    static bool IsOn(const QCheckBox *tick) { return tick->isEnabled() && tick->isChecked(); }
    bool IsTakenAway() const;
    bool CarryOut();

    EditFrameBase &editor_;
    QWidget unplaced_;                                  // holds the ticks that the form does not show
    QSet<const QCheckBox *> touched_;
    std::function<bool()> mayFollow_;                   // asks about a former version that was not known to have left
};
