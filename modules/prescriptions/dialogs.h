#pragma once
#include "modules/record/discontinue.h"

// Asks why a drug is discontinued.
class TZVFormCancelDrug : public DiscontinueDialog {
    Q_OBJECT

public:
    TZVFormCancelDrug(QWidget *owner, const Recordset &record, const QString &drug, const QString &dosage, const QString &from, int help,
                      const QString &promptEnd);        // between its prompt and what is typed
    static QString CommentBefore(const QString &comment);       // without what this dialog has added
};

// Asks for what the patient reads on the list of his drugs.
class TZVFormPrComm : public TZVStoredPosForm {
    Q_OBJECT

public:
    TZVFormPrComm(QWidget *owner, int help);
    QString GetComment() const;

private:
    QPlainTextEdit *const memComment;
};
