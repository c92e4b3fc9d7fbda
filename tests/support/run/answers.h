#pragma once
#include "core/base/msgdialogs.h"

// Answers the questions of a test in turn and keeps their texts:
//     Answers answers{mrYes, mrCancel};
//     ...
//     QCOMPARE(answers.texts, QStringList{"Do you want to save?", ...});
// A question too many gets the answer that changes nothing.
class Answers {
public:
    Answers(std::initializer_list<TModalResult> answers = {}) : answers_(answers)
    {
        before_ = SetAnswerer([this](const Question &question) {
            texts << question.text;
            proposed = question.defaultButton;
            return answers_.isEmpty() ? question.Harmless() : answers_.takeFirst();
        });
    }
    ~Answers() { SetAnswerer(before_); }
    Q_DISABLE_COPY_MOVE(Answers)

    QStringList texts;
    TMsgDlgButton proposed = mbOK;      // what Enter answers the last one

private:
    QList<TModalResult> answers_;
    Answerer before_;
};
