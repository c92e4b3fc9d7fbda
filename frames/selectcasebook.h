#pragma once
#include "core/base/ids.h"
#include "framework/storedposform.h"

// One of the casebook types of the session's unit. The answer stands in the two fields after mrOk.
class TfrmSelectCasebook : public TZVStoredPosForm {
    Q_OBJECT

public:
    explicit TfrmSelectCasebook(QWidget *owner = nullptr);

    ::CaseBookID CaseBookID{-1};
    QString CaseBookName;

    void SetCaseBookID(::CaseBookID id) { CaseBookID = id; }        // selected at first

protected:
    void showEvent(QShowEvent *event) override;

private:
    void FillList();
    bool Accept();
    QListWidget *const lstCaseBook;
};
