#pragma once
#include "frames/slideframe.h"

// What the editors of data rows and of all other rows share: Cancel and Save above a form, and buttons that follow what is unsaved.
class EditFrameBase : public TZVSlideFrame {
    Q_OBJECT

public:
    void InitFrame() override;
    void DataChanged() override;
    void DataSaved() override;
    void WorkForChanged() override { UpdateButtons(); }

protected:
    EditFrameBase(QWidget *parent, const QString &caption);

    void SetPage(QWidget *page);                        // in the constructor; further buttons come after it, by AddTool
    bool IsNew() const { return viewState == vsNew; }
    bool HasFocusedField() const { return page_->isAncestorOf(focusWidget()); }
    void FocusFirstField(QWidget *from = nullptr);      // of the page, or the first behind a part of it

    virtual void UpdateButtons() = 0;
    virtual void SaveAndClose();                        // the button
    // What is new or changed is signed by its save; an untouched record is signed as it is stored, and gets no new version.
    void SignAndClose(const std::function<void()> &signStored);
    bool IsSigning() const { return signing_; }         // the save that is under way

private:
    QWidget *page_ = nullptr;
    bool signing_ = false;
};

// Throws for a row of another patient than the party's. "My work" has none, and a row need not have one.
void CheckPatientOfRow(const TZVParty &party, const class Recordset &row);
