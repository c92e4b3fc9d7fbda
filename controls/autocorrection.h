#pragma once
#include "core/session/framedata.h"

// The user's abbreviations and their full texts. The session has one list, which is read from the server when it is first needed.
class TZVAutoCorrection : public IAutoCorrection {
public:
    void LoadFromDataSet(Recordset entries) override;
    bool FindSubstitute(const QString &word, QString &substitute) const;    // upper and lower case do not matter
    // Before Enter or Space is typed into an edit or memo: puts the substitute in place of the short word before the caret.
    void EditKeyDown(QWidget *edit, const QKeyEvent &key) const;

private:
    QHash<QString, QString> entries_;
};

const TZVAutoCorrection &SessionAutoCorrection();       // empty as long as the server does not answer: typing goes on
void UseAutoCorrection(QWidget *edit);                  // a QLineEdit, QPlainTextEdit or QTextEdit; memos of forms have it already
