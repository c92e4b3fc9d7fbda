#pragma once
#include "framework/storedposform.h"
#include "modules/patients/contact/contact_data.h"
#include "modules/record/recordedit.h"

class TZvFrameContacts;

class TfrmKontaktEdit : public RecordEdit<TZVKontaktData> {
    Q_OBJECT

public:
    explicit TfrmKontaktEdit(QWidget *parent);

    void InitFrame() override;

protected:
    void FillChoices() override;
    void ShowRecord() override;
    bool MayBeSaved() override;
    void UpdateButtons() override;
    void Announce(DataRowID first) override;
    void Stored(DataRowID id) override;

private:
    void TypeChosen();
    TZvFrameContacts *const types_;
};

// Asks for the contact that a new record comes from. It stands below the pages of its casebook, and neither the keyboard nor any key gets there before
// the user has clicked into it: he is writing on.
class TZVContactNew : public TZVToolFrame {
    Q_OBJECT

public:
    TZVContactNew(QWidget *caseBook, const Recordset &types);

    // Stores the contact; while it throws, the reminder stays with what was typed.
    std::function<void(const TZVContactNew &chosen, bool isSigned)> store;
    TermID GetTermID() const;
    QString GetName() const;
    QString GetComment() const;
    bool Save() override;

protected:
    void keyPressEvent(QKeyEvent *event) override;

private:
    void Confirm(bool isSigned);
    TZvFrameContacts *const types_;
    QWidget *const memComment;
    QPushButton *const btnSave;
};
