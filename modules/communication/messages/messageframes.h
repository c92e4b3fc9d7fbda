#pragma once
#include "core/base/recordset.h"
#include "formats/messages/zrkmessage.h"

// What is particular to a type of incoming message: its fields, when it is ready, and how it becomes a record. Its owner tells it
// patient, user and casebook as they become known.
class TZVMessageFrame : public QWidget {
    Q_OBJECT

public:
    static TZVMessageFrame *Create(const QString &type);        // none for a type that is filed in no casebook

    // Set by the owner before InitMessage
    ZRKMessage::TXMLZRKMessage Message;
    QString MsgType;
    AddressID FromAddressID;            // none: the address book does not know the sender
    DateTime Received;
    std::function<void()> OnReadyChange;

    QStringList Faults;                 // why the content cannot be filed at all
    bool HasWords = false;              // of the sender, also when nothing can be filed: "The tube was empty". Somebody has to read them

    virtual void InitMessage();
    bool Processable() const { return Faults.isEmpty(); }
    void SetPatient(PatientID id, bool isPrivate);              // forgets the record that was answered, which was another patient's
    void SetPlace(UserDataID owner, CaseBookID caseBook);
    PatientID GetPatientID() const { return patient_; }
    UserDataID GetUserID() const { return user_; }
    CaseBookID GetCaseBookID() const { return caseBook_; }
    bool IsReady() const { return ready_; }

    // The patient's record that the message answers.
    struct Reference {
        DataRowID row;
        CaseBookID caseBook;
        UserDataID owner, referredBy;
        bool isPrivate;
        UserDataID writer = {};         // of an order, who may have asked for the answer to go to a colleague: then that is the owner here
    };
    std::optional<Reference> FindReferencedRow();
    PatientID AnswersOther(PatientID patient) const;            // whom the record of ours that it names is about, when that is somebody else
    bool AnswersDeleted() const;                                // the patient's record that it names has been deleted
    virtual DataRowID ImportMessage() { return DataRowID(-1); }

protected:
    virtual bool HasAll() const { return Processable() && patient_ && user_ && caseBook_; }
    virtual std::optional<Reference> Search() const { return {}; }      // may throw what the server says of a record that is out of sight
    void UpdateReady();

    TXMLNode Body() const { return Message.Body().Child(MsgType); }
    DataRowID YourRef() const;                                  // none when it is no number
    std::optional<Recordset> NamedRow() const;                  // the record of ours that the message names, whomever it is about
    bool IsPatientsRow(const Recordset &row) const;             // there, not deleted, and his
    static bool IsPrivateHere(const Recordset &row);
    const Reference *Answered() const;                          // only in the casebook where the message is filed
    void AppendRecord(Recordset &record) const;                 // with patient, casebook, owner and date; private like what it answers
    void AppendSender(Recordset &address) const;

private:
    PatientID patient_;
    UserDataID user_;
    CaseBookID caseBook_;
    std::optional<Reference> reference_;
    bool private_ = false, ready_ = false;
};
