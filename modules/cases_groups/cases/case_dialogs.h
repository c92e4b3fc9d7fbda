#pragma once
#include "controls/layout.h"
#include "framework/storedposform.h"
#include "modules/cases_groups/cases/case_data.h"

// The dialogs for one line of a plan, in a case or in a template.
class CaseStepDialog : public TZVStoredPosForm {
    Q_OBJECT

public:
    bool Edit(CaseStep &step);                  // false, and the step as it was, when the user cancels

protected:
    CaseStepDialog(QWidget *owner, const char *name, const QString &caption, int help);
    // "refusal" is what is said when the name is missing; without one it may be.
    void SetForm(const char *okName, const QString &refusal, ui::Items fields);
    ui::Item NameField();
    ui::Item StatusField();
    // The command of an activity, chosen among those for this casebook
    ui::Item ModuleField(CaseBookID caseBook, bool kindFirst, QPushButton *add, QPushButton *clear);

    Bind<CaseStep> bind;

private:
    void ShowCommand(const QString &moduleCaption, const QString &kindCaption);

    QLineEdit *edtModule_ = nullptr;
    QString command_;
    bool kindFirst_ = false;
};

class TZVNewOccasion : public CaseStepDialog {
    Q_OBJECT

public:
    explicit TZVNewOccasion(QWidget *owner);
};

class TZVActivity : public CaseStepDialog {
    Q_OBJECT

public:
    TZVActivity(QWidget *owner, CaseBookID caseBook);
};

class TfrmTemplates : public CaseStepDialog {
    Q_OBJECT

public:
    explicit TfrmTemplates(QWidget *owner);
};

class TfrmOccasionTemplate : public CaseStepDialog {
    Q_OBJECT

public:
    explicit TfrmOccasionTemplate(QWidget *owner);
};

class TfrmActivityTemplate : public CaseStepDialog {
    Q_OBJECT

public:
    TfrmActivityTemplate(QWidget *owner, CaseBookID caseBook);
};

// It stays open, with the text, when storing fails.
class TfrmOverviewComment : public TZVStoredPosForm {
    Q_OBJECT

public:
    TfrmOverviewComment(QWidget *owner, const QString &comment, std::function<void(const QString &comment)> store);
};
