#pragma once
#include "core/facade/remote.h"

// Mail between users. Sender and receivers each have a copy of a message; the id, message or folder of another user: erWrongUser.
class IMail {
public:
    static constexpr char remoteName[] = "IMail";
    virtual ~IMail() = default;
    using Message = std::array<Recordset, 3>;           // the mail; its links: MailID, JournalTypeID, DataRowID, ModuleID; MailID, Receiver

    virtual Message NewMail(const Ticket &ticket) = 0;
    virtual Message GetMail(const Ticket &ticket, int mail) = 0;
    // Both make a new message of the mail row and the new rows of the other two. The one that it was read from stays, unless it is
    // a draft that is sent.
    virtual void SendMail(const Ticket &ticket, const Recordset &mail, const Recordset &links, const Recordset &receivers) = 0;
    virtual void SaveDraft(const Ticket &ticket, const Recordset &mail, const Recordset &links, const Recordset &receivers) = 0;
    virtual void UpdateDraft(const Ticket &ticket, const Recordset &mail, const Recordset &links, const Recordset &receivers) = 0;
    virtual void DeleteMail(const Ticket &ticket, int mail) = 0;
    virtual void MarkRead(const Ticket &ticket, int mail, const QString &receiptSubject, const QString &receiptText) = 0;

    // With AttachmentCount, PatientName, CodeNumber, CodeNumberType, BirthDate.
    virtual Recordset GetSentMails(const Ticket &ticket, UserID user) = 0;
    virtual Recordset GetReceivedMails(const Ticket &ticket, UserID user) = 0;                          // inbox, drafts and folders
    virtual int GetUnreadCount(const Ticket &ticket, UserID user, PatientID patient) = 0;               // no patient: all
    virtual Recordset GetUnreadMails(const Ticket &ticket, UserID user, PatientID patient) = 0;         // MailID, Sender, Importance, SendDate, Subject, CreatedDate
    virtual Recordset GetNewMails(const Ticket &ticket, int reserved) = 0;                              // MailID, PatientID, Importance; each once

    virtual Recordset NewFolder(const Ticket &ticket) = 0;
    virtual Recordset GetFolder(const Ticket &ticket, int folder) = 0;
    virtual Recordset GetFolders(const Ticket &ticket, UserID user) = 0;                                // by name
    virtual int SaveFolder(const Ticket &ticket, const Recordset &folders) = 0;                         // deletes too, but only empty ones
    virtual void MoveToFolder(const Ticket &ticket, const Recordset &moves) = 0;                        // MailID, FolderID
};

using CoMail = Remote<IMail>;
