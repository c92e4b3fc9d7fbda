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

// Asks for the contact that a new record comes from.
class TZVContactNew : public TZVStoredPosForm {
    Q_OBJECT

public:
    TZVContactNew(QWidget *owner, const Recordset &types);

    // Stores the contact; while it throws, the dialog stays open with what was typed.
    std::function<void(const TZVContactNew &chosen, bool isSigned)> store;
    TermID GetTermID() const;
    QString GetName() const;
    QString GetComment() const;

private:
    void Confirm(bool isSigned);
    TZvFrameContacts *const types_;
    QWidget *const memComment;
};
