#include "modules/lab/radiology/referral_edit.h"
#include "modules/lab/lab_codes.h"
#include "modules/lab/radiology/structured_views.h"

using namespace ui;

TZVGenRefOrder::TZVGenRefOrder(QWidget *owner, TZVParty *party)
    : StructuredEditor(owner, party, "ZRKGeneralReferral"), lblGenRef(title(tr("General referral"))), MemoQuestion(MakeField<QPlainTextEdit>("MemoQuestion")),
      MemoAnamnesis(MakeField<QPlainTextEdit>("MemoAnamnesis")), MemoPreviousExam(MakeField<QPlainTextEdit>("MemoPreviousExam")),
      MemoReferral(MakeField<QPlainTextEdit>("MemoReferral")), CheckUrgent(MakeField<QCheckBox>("CheckUrgent", tr("Urgent"))),
      diagnoses_(MakeDiagnosisRows(*party))
{
    lblGenRef->setObjectName("lblGenRef");
    lblGenRef->setWordWrap(true);
    lblGenRef->setSizePolicy(QSizePolicy::Preferred, QSizePolicy::Maximum);
    setLayout(areas(page(lblGenRef, CaptionedField(MemoQuestion, tr("Question at issue:")), CheckUrgent, CaptionedField(MemoAnamnesis, tr("Anamnesis:")),
                         CaptionedField(MemoPreviousExam, tr("Previous examination:")), line(tr("Diagnosis:"), diagnoses_),
                         CaptionedField(MemoReferral, tr("Referral comment:")))));
    setFocusProxy(MemoQuestion);
    ShareHeight({MemoQuestion, MemoAnamnesis, MemoPreviousExam, MemoReferral}, 3);
    Watch({MemoQuestion, MemoAnamnesis, MemoPreviousExam, MemoReferral, CheckUrgent});
    on(diagnoses_, &TypedRows::Changed, this, [this] { SetModified(); });
}

std::array<std::pair<const char *, QPlainTextEdit *>, 4> TZVGenRefOrder::Memos() const
{
    return {{{"Anamnesis", MemoAnamnesis}, {"PreviousExamination", MemoPreviousExam}, {"QuestionAtIssue", MemoQuestion}, {"ReferralComment", MemoReferral}}};
}

void TZVGenRefOrder::Load(const QByteArray &content)
{
    const auto referral = GetZRKGeneralReferral(LoadXMLBytes(content));
    for (const auto &[name, memo] : Memos())
        memo->setPlainText(OptionalText(referral, name));
    CheckUrgent->setChecked(!IsAnew() && IsUrgentReferral(referral));
    for (const auto each : referral.Diagnosis())
        diagnoses_->Append({each.Name(), each.Code()});
}

GeneralReferral::TXMLZRKGeneralReferral TZVGenRefOrder::Written() const
{
    const auto referral = NewZRKGeneralReferral();
    referral.OwnerDocument().SetEncoding("UTF-8");
    for (const auto &[name, memo] : Memos())
        if (const QString text = FieldText(memo); !text.isEmpty())
            referral.Child(name).SetNodeText(text);
    referral.SetUrgent(CheckUrgent->isChecked());
    for (const QStringList &row : diagnoses_->Rows())
        if (!row.join("").isEmpty()) {
            const auto diagnosis = referral.Diagnosis().Add();
            diagnosis.SetName(row[0]);
            diagnosis.SetCode(row[1]);
        }
    return referral;
}

void TZVGenRefOrder::Print()
{
    PrintGeneralReferral(*this, Written());
}

TZVGenRefAnswer::TZVGenRefAnswer(QWidget *owner, TZVParty *party)
    : StructuredEditor(owner, party, "ZRKGeneralReferralAnswer"), lblGenRef(title(tr("General Referral, answer"))),
      MemoQuestion(MakeField<QPlainTextEdit>("MemoQuestion")), MemoAnswer(MakeField<QPlainTextEdit>("MemoAnswer")),
      cmbStatus(new CodeComboBox("cmbStatus", CoEdifactCodes::Create()))
{
    lblGenRef->setObjectName("lblGenRef");
    lblGenRef->setWordWrap(true);
    lblGenRef->setSizePolicy(QSizePolicy::Preferred, QSizePolicy::Maximum);
    setLayout(areas(page(lblGenRef, CaptionedField(MemoQuestion, tr("Question at issue:")), CaptionedField(MemoAnswer, tr("Answer:")),
                         line(tr("Status:"), cmbStatus))));
    setFocusProxy(MemoQuestion);
    ShareHeight({MemoQuestion, MemoAnswer}, 3);
    Watch({MemoQuestion, MemoAnswer, cmbStatus});
}

void TZVGenRefAnswer::Load(const QByteArray &content)
{
    const auto answer = GetZRKGeneralReferralAnswer(LoadXMLBytes(content));
    MemoQuestion->setPlainText(answer.QuestionAtIssue());
    MemoAnswer->setPlainText(answer.Answer());
    cmbStatus->SetCode(answer.Status());
}

bool TZVGenRefAnswer::CanSave(QString &message, bool &show)
{
    message = tr("Field Answer can not be empty.");
    show = true;
    return HasContent();
}

GeneralReferral::TXMLZRKGeneralReferralAnswer TZVGenRefAnswer::Written() const
{
    const auto answer = NewZRKGeneralReferralAnswer();
    answer.OwnerDocument().SetEncoding("UTF-8");
    if (const QString question = FieldText(MemoQuestion); !question.isEmpty())
        answer.SetQuestionAtIssue(question);
    answer.SetAnswer(FieldText(MemoAnswer));
    if (const QString status = cmbStatus->GetCode(); !status.isEmpty())
        answer.SetStatus(status);
    return answer;
}

void TZVGenRefAnswer::Print()
{
    PrintGeneralReferralAnswer(*this, Written());
}

#include "moc_referral_edit.cpp"
