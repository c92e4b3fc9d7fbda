#pragma once
#include "framework/storedposform.h"
#include "modules/patients/contact/contact_data.h"
#include "modules/record/recordedit.h"

class TZVEditDropDown;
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
    std::function<void(bool isSigned)> store;
    std::optional<DataRow> record;      // for which it could not be stored: another day may be chosen before the next attempt
    TermID GetTermID() const { return termID_; }
    QString GetName() const;
    QString GetComment() const;
    bool HasUnsavedChanges() const override { return isTaken_ || !GetComment().isEmpty(); }
    bool Save() override;
    void SaveWithRecord();              // what was chosen, or commented; fails without a message, which would take the next words

protected:
    bool eventFilter(QObject *watched, QEvent *event) override;
    void keyPressEvent(QKeyEvent *event) override;
    void EscapePressed(bool &handled) override { handled = true, GiveUp(); }

private:
    void Confirm(bool isSigned);
    void Store(bool isSigned);
    void GiveUp();
    TZvFrameContacts *const types_;
    TZVEditDropDown *const type_;
    QWidget *const memComment;
    QLabel *const lblState_;
    TermID termID_;                     // the type in the field; the list may be passing others
    bool isTaken_ = false;              // by the user: before, the standard is only proposed there
};
