#pragma once
#include "core/base/msgdialogs.h"
#include "core/facade/drmsgout.h"

class EditFrameBase;
class TfrmNotatInfo;

constexpr int ncOutBoxChanged = 2026;           // the code of amNotifyCode on which the outbox reads its list again

Sent GetSent(DataRowID row, int version = 0);
SentDrug GetSentDrug(DataRowID drug, DataRowID beside = {}, bool isChanged = true);
// What a form, a preview or a notice says of a record, as a whole sentence where "hasBeenSent" is one. Empty when nothing is with the receiver or on its way.
QString StateText(const Sent &sent, const QString &hasBeenSent);

// While it lives, this record is sent only if it still waits on the "To send" list, and only the version that the user saw: a dose that nobody but a colleague
// has seen must not reach the pharmacy. "known" is the last message of it of which he knows that it has left.
struct QueuedSending {
    const DataRowID row;
    const int version, known;
    const bool isFromList = true;       // else from its editor
    mutable QString again = {};         // the drugs of it that the patient has got meanwhile, and gets once more since he says so
    static inline const QueuedSending *current = nullptr;
    const QScopedValueRollback<const QueuedSending *> outer{current, this};
};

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
    QString again;                      // drugs that have gone out meanwhile, and are sent once more: he has been asked, and "No" takes the tick away
    void Propose(QCheckBox *tick, bool on);             // the form itself, as with setChecked: closing does not ask about it
    // To be called once a stored record is shown. "hasBeenSent" is told of this version when it has left.
    // "Send" is ticked while the record is still to leave; for a receiver that has to hear of each change, as a laboratory does, also later.
    Sent ShowStored(const QString &hasBeenSent, TMsgDlgType kind = mtWarning, bool tellsEachChange = false);
    bool IsProposed(const QCheckBox *tick) const { return !touched_.contains(tick); }      // nobody has ticked it or taken it away

    bool Sends() const;                                 // a version that has left goes out again only when the user himself has ticked it
    bool Prints() const { return IsOn(cbPrint); }
    QString LeftToDo() const;                           // "sent or printed": what the user wants and closing would lose
    // For the transaction that stores the record, when it Sends: the program may end before the record has left. Until then it stands on "To send".
    void Queue(DataRowID record, bool isToSend = true) const;          // false: it leaves the list, and what waits in the outbox is called back
    Sent OutBox() const;                                // of the version that is shown
    bool CallsBack() const;                             // the user has taken the tick away from a record that is to leave, or was when he was told
    // For records that wait for an answer, once a new one is stored or what was a draft until then: the lists cannot know what its receiver has.
    // A tick that is grey by then is told, too: he wanted to send it.
    void TellIfUnsent() const;
    void TellWhatIsCalledBack(bool isOnPaper = false) const;        // once nothing of the record is to be sent any more
    // One of them is to be called before storing: it asks before a record is sent a second time. What still waits is called back by the save; if it has left
    // since the user was told so, the new version stands on "To send". Where the form tells already what has become of this version, only who has not
    // ticked "Send" himself is asked.
    bool MayLeaveAgain(const QString &hasBeenSent, const std::function<bool(const Sent &sent)> &isTold);
    // No takes the tick away. "resend" is asked after what has been sent, "ofUnsent" where nothing has, unless a change of what stands on "To send" is saved,
    // or a drug of it has been sent since: that is asked when it leaves. A form that is refused, as it stands in the editor, is not offered.
    void AskAgain(const QString &ofThisVersion, const QString &resend, const QString &ofUnsent = {}, const std::function<QString(const Sent &sent)> &refusalOf = {});

private:
    friend EditFrameBase;
    static bool IsOn(const QCheckBox *tick) { return tick->isEnabled() && tick->isChecked(); }
    bool CarryOut();

    EditFrameBase &editor_;
    QWidget unplaced_;                                  // holds the ticks that the form does not show
    QSet<const QCheckBox *> touched_;                   // those that say what the user wants
    int told_ = 0;                                      // the last message of which the user knows that it has left
};
