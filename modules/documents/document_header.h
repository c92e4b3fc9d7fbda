#pragma once
#include "controls/layout.h"
#include "frames/docframe.h"
#include "frames/docwatch.h"
#include "frames/outputs.h"
#include "modules/record/documentrows.h"

class TZVTreeList;

// The first page of a document in the editor: all that is no attachment.
class TDocHeader : public TDocFrame {
    Q_OBJECT

public:
    enum AddressRow { arPerson, arTitle, arName, arAddress1, arAddress2, arZipCode, arCity };

    explicit TDocHeader(QWidget *owner);

    std::function<void()> OnAddressClick;
    bool AddressRequired = false;
    QLineEdit *const edtDocName;
    QComboBox *const cbDocHeadID, *const cmbType;
    QCheckBox *const cbxOut, *const cbxIn;
    TDocWatch *const Watch;

    void Show(const Document &document);                // but for its headline
    void Read(Document &document) const;
    void ShowSentStatus(const Sent &sent);
    bool Tells(const Sent &sent) const { return lblSentstatus->text() == StatusText(sent); }
    QString EvaluationLines(const QString &validated, const QString &priority) const;       // of the document that a confirmation answers

    QString AddressText(AddressRow row) const;
    void FillAddressTree(const Recordset &address, const Recordset &person);
    void WriteAddress(Recordset &address, Recordset &person) const;
    // An answer without one reaches nobody, while its question counts as answered.
    bool OughtToBeAddressed() const { return (AddressRequired || (cmbType->currentIndex() > 0 && cbxOut->isChecked())) && AddressText(arName).isEmpty(); }

    bool CanSend() const override;
    void SendCheckChanged(bool notSending) override;
    void AddressChanged(AddressID address, const Recordset &addressRow, const Recordset &personRow) override;

private:
    static QString StatusText(const Sent &sent);
    void SetAddressValue(AddressRow row, const QString &text);
    void DirectionChanged(QCheckBox *box);
    void DeleteAddress();
    bool LeavesOutPerson() const;

    TZVTreeList *const cxTAddr;
    QLabel *lblAddress, *lblSentstatus;
    QTabWidget *const PageControl1;
    QComboBox *cmbVPrio, *cmbValidation;
    QPlainTextEdit *memComment, *memVComment;
    QCheckBox *cbxIsConfirmed, *cbxIsAnswered, *cbxTBValidate, *cbxTBAnswer, *cbxTBConfirm;
    ui::Changes changes_;
    bool takesDocuments_ = false;                       // the recipient does
};
