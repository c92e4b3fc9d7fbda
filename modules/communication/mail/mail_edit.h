#pragma once
#include "frames/linkededit.h"
#include "framework/ofmodule.h"
#include "modules/communication/mail/mail_data.h"

// Shows a message, or writes one: new, from a draft, or as an answer.
class TfrmMailEdit : public OfModule<TZVMailData, LinkedEdit<MailText, &MailText::body>> {
    Q_OBJECT

public:
    explicit TfrmMailEdit(QWidget *parent);

    void InitFrame() override;
    void Print() override;
    void GetDataRowLinks(TZVDataRowLinkList &links) override;

protected:
    Recordsets NewRows() override;
    Recordsets LoadRows() override;
    void ShowRows() override;
    void SetPatient(PatientID patient) override;
    bool MayBeSaved() override;
    void WriteRows(Recordsets &copies) override;
    std::optional<RowKey> StoreRows(const Recordsets &copies) override;
    void Announce(bool isNew) override;
    void UpdateButtons() override;
    bool eventFilter(QObject *object, QEvent *event) override;

private:
    bool IsDraft() const { return !rows.isEmpty() && rows.first().Text("Location") == MailLocation::draft; }
    void AddReceiver(UserID user);
    UserID Receiver(int index) const { return UserID(lbTo->item(index)->data(Qt::UserRole).toInt()); }
    void BuildReply(const QString &mode);
    void btnReceiverClick();
    void lbToDblClick();

    QTabWidget *const PageControl1;
    QLabel *const lblFrom, *const lblSendDate, *const lblPatient;
    QListWidget *const lbTo;
    QPushButton *const btnReceiver, *const btnOpenPatient;
    QLineEdit *edtSubject;
    QPlainTextEdit *memText;
    bool sending_ = false;                              // only while "Send" is at work: any other save keeps a draft
};
