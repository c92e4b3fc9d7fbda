#pragma once
#include "modules/child_health/development/agesteps.h"

class TZVMemoField;

// The rows of an age step under the captions of their categories, each with a list of answers.
class AgeStepFrame : public QWidget {
    Q_OBJECT

public:
    const AgeStep &Step() const { return step_; }
    void SetValues(const TChildDevSettingValuesArray &values);      // as far as they reach; none: Reset
    void Reset();                                                   // the first answer; "R/U" has no default
    void FollowInTabOrder(QWidget *before);

signals:
    void OnChange();

protected:
    AgeStepFrame(int examType, bool withRU, int firstLine, int columns);
    int LineOf(int row) const { return lines_[row]; }

    const AgeStep &step_;
    QGridLayout *const grid_;
    QList<QComboBox *> answers_;

private:
    QList<int> lines_;
};

// The form of an examination: answer, comment and deviation mark in each row.
class TZVChildDevelopBase : public AgeStepFrame {
    Q_OBJECT

public:
    explicit TZVChildDevelopBase(int examType);

    const int ExamType;
    TXMLChildDevelopmentXSD SaveToDocument() const;                 // a new one each time
    void LoadFromDocument(const TXMLChildDevelopmentXSD &document);
    void ApplyDefaults(const TZVChildDevelopmentSettings &settings);        // to the rows in which nothing is written or marked
    static QString NormaliseValue(const QString &value) { return value == "O" ? "0" : value; }      // old examinations have the letter

private:
    QList<TZVMemoField *> comments_;
    QList<QCheckBox *> remarks_;
};

// The default answers of a step in the settings.
class TZVSettingsChildDevelopBase : public AgeStepFrame {
    Q_OBJECT

public:
    explicit TZVSettingsChildDevelopBase(int examType) : AgeStepFrame(examType, false, 0, 2) {}
    TChildDevSettingValuesArray GetValues() const;
};
