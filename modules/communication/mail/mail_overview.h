#pragma once
#include "core/session/ask.h"
#include "frames/listof.h"
#include "frames/minis.h"
#include "frames/rowfilters.h"
#include "framework/ofmodule.h"
#include "modules/communication/mail/mail_data.h"

struct ListedMail : PatientOfRow {
    int id = 0, folder = 0, attachmentCount = 0;
    UserID sender;
    PatientID patientID;
    QString senderText, receiverText, subject, importance, location;
    DateTime sendDate, readDate, createdDate;

    bool IsOwn() const { return location == MailLocation::draft || location == MailLocation::sent; }
    static constexpr auto CommonFields() { return PatientFields(); }
    static constexpr auto Fields()
    {
        using M = ListedMail;
        return std::tuple{Field{"MailID", &M::id}, Field{"FolderID", &M::folder}, Field{"AttachmentCount", &M::attachmentCount}, Field{"Sender", &M::sender},
                          Field{"PatientID", &M::patientID}, Field{"SenderAsText", &M::senderText}, Field{"ReceiverAsText", &M::receiverText},
                          Field{"Subject", &M::subject}, Field{"Importance", &M::importance}, Field{"Location", &M::location},
                          Field{"SendDate", &M::sendDate}, Field{"ReadDate", &M::readDate}, Field{"CreatedDate", &M::createdDate}};
    }
};

class TfrmMailOverView : public OfModule<TZVMailData, ListOf<ListedMail>> {
    Q_OBJECT

public:
    TfrmMailOverView(QWidget *parent, bool isMyWork);

    void InitFrame() override;
    void Refresh() override;            // the user's also looks for new mail
    void Notify(int message, TModuleID sender, int value) override;
    void OpenJournal(PartyKey) override { FillPatientFilter(cmbPatientSelect, Module().IsMyWork()); }
    std::optional<bool> CanCopy() override { return CanCopyRow(Current()); }
    std::optional<bool> CanPaste() override;
    bool ClipboardHasOwnDataRow() const override;
    void ClipboardPaste() override;
    void GetDataRowLinks(TZVDataRowLinkList &links) override;
    void FillTransferData(const Exchange &records) override;

protected:
    std::vector<ListedMail> Load() override;
    void Preview(const ListedMail &mail) override;
    void Open(const ListedMail &mail) override { OpenRow(mcEdit, vsView, mail); }
    void DeleteRows(const std::vector<ListedMail> &mails) override;
    bool PrintCard(const ListedMail &mail, bool direct) override { return Module().PrintMails("Mail_Card1", Ask(&IMail::GetMail, mail.id)[0], direct); }
    void PrintList() override;
    void UpdateButtons() override;
    void Reload() override;

private:
    static QList<Column<ListedMail>> Columns(bool isMyWork);
    bool ShowAsRead(int id);
    void btnCopyToFolderClick();

    QCheckBox *const chkShowSend;
    QComboBox *const cmbPatientSelect;
    QRadioButton *const rdTimeDec;
    QHash<int, QString> folderHeadings_;
    bool arriving_ = false;
};

class TfrmMailMini : public OfModule<TZVMailData, MiniBase> {
    Q_OBJECT

public:
    explicit TfrmMailMini(QWidget *parent);

protected:
    void Show() override;
    void mouseDoubleClickEvent(QMouseEvent *) override;

private:
    QLabel *const lblAntMsg;
    TZVMiniStringGrid *const grdData;
};
