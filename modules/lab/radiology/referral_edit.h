#pragma once
#include "formats/xml/generalreferral.h"
#include "modules/lab/radiology/structured.h"

class CodeComboBox;

class TZVGenRefOrder : public StructuredEditor {
    Q_OBJECT

public:
    TZVGenRefOrder(QWidget *owner, TZVParty *party);

    QString GetExtension() const override { return "~G1"; }
    // An empty one that is to be sent must be stored, or a plain document would go out in its place.
    bool IsModified() override { return StructuredEditor::IsModified() || (!WasLoaded() && Editor().IsSendChecked()); }
    QByteArray SaveToStream() override { return Written().OwnerDocument().Bytes(); }
    bool CanSave(QString &, bool &show) override { return show = false, CheckDiagnosisNames(*diagnoses_); }
    void SetAddressText(const QString &text) override { lblGenRef->setText(WithAddress(tr("General referral"), text)); }
    void Print() override;

private:
    void Load(const QByteArray &content) override;
    GeneralReferral::TXMLZRKGeneralReferral Written() const;
    std::array<std::pair<const char *, QPlainTextEdit *>, 4> Memos() const;

    QLabel *const lblGenRef;
    QPlainTextEdit *const MemoQuestion, *const MemoAnamnesis, *const MemoPreviousExam, *const MemoReferral;
    QCheckBox *const CheckUrgent;
    TypedRows *const diagnoses_;
};

class TZVGenRefAnswer : public StructuredEditor {
    Q_OBJECT

public:
    TZVGenRefAnswer(QWidget *owner, TZVParty *party);

    QString GetExtension() const override { return "~G2"; }
    QByteArray SaveToStream() override { return HasContent() ? Written().OwnerDocument().Bytes() : QByteArray(); }
    bool CanSave(QString &message, bool &show) override;
    bool CanSend() const override { return StructuredEditor::CanSend() && HasContent(); }
    void SetAddressText(const QString &text) override { lblGenRef->setText(WithAddress(tr("General Referral, answer"), text)); }
    void Print() override;

private:
    void Load(const QByteArray &content) override;
    bool HasContent() const { return !MemoAnswer->document()->isEmpty(); }
    GeneralReferral::TXMLZRKGeneralReferralAnswer Written() const;

    QLabel *const lblGenRef;
    QPlainTextEdit *const MemoQuestion, *const MemoAnswer;
    CodeComboBox *const cmbStatus;
};
